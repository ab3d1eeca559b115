// split_track.h: cuts a track in two.
#pragma once

#include "boarddb/records.h"

namespace kdx {

// At the point of the track beside the given one, which takes that place. The track keeps its second end; the answer is
// the new piece at its first one, recorded. Null, with nothing changed, at an end.
Track* SplitTrackAtPoint(Track* track, Length& x, Length& y);

}  // namespace kdx
