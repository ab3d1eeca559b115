// copper_meetings.h: where the new tracks and vias of a net meet each other, and what else the net has.
#pragma once

#include <vector>

#include "boarddb/records.h"

namespace kdx {

// Two pieces by their numbers, and the place on each: a hair may lie between these.
struct CopperMeeting {
  int One, Other;
  WorldPoint AtOne, AtOther;
  bool IsApart = false;  // a run could join the two places
  bool IsTouch = true;   // the copper is one anyway
};

struct CopperMeetings {
  std::vector<CopperMeeting> All;
  int Pieces = 0;           // first the tracks, then the vias, then what is joined without any of these, each as one
  std::vector<int> Adrift;  // of the last ones: that no pad belongs to
};

// What merely touches by its edge counts only where nothing else joins it. From a track that misses the middle of a pad
// a run could lead there, and from the loose end of older copper to a track that passes by.
CopperMeetings FindCopperMeetings(Net* net, const std::vector<Track*>& tracks, const std::vector<Via*>& vias);

}  // namespace kdx
