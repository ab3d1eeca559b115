// touch_search.h: finds the copper that is joined to a shape, piece after piece, through vias, pads and planes.
// What it reaches is selected, recorded while UndoRecordingOn is set; what was selected before is not entered.
// Clearances do not count.
#pragma once

#include <optional>

#include "clearance/spatial_index.h"

namespace kdx {

struct TouchModes {
  bool FollowContacts = false;       // goes on from the pads that it reaches; else it ends at them
  std::optional<int> PlaneTag = {};  // planes join no pads that bear other tags than 0 and this one
  bool PassOverPlanes = false;       // they join nothing
  bool PassOverHidden = false;       // what is not shown is neither reached nor selected
  bool DrawTouched = true;
  std::optional<int> DepthLimit = {};   // goes at most so many pieces beyond the first ones
  const SpatialIndex* Among = nullptr;  // looks at these pieces in place of the board's
};

// What a search selected.
struct TouchedCopper : HitList {
  bool Overflow = false;  // something was left out: by the depth limit, or by an abort
};
TouchedCopper TouchSearchShape(const ClearanceShape& shape, const TouchModes& modes);
TouchedCopper TouchSearchFromPad(Pad* pad, const TouchModes& modes);
TouchedCopper ProbePoint(Length x, Length y, int layer, const TouchModes& modes);

// Clears the selection that searches made, for those who trace from pad after pad.
void DeselectTouched(const HitList& touched);

}  // namespace kdx
