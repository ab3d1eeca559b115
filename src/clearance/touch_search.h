// touch_search.h: finds the copper that is joined to a shape, piece after piece, through vias, pads and planes.
// What it reaches is selected, recorded while UndoRecordingOn is set; what was selected before is not entered.
// The modes are in search_modes.h. Clearances do not count.
#pragma once

#include "clearance/search_modes.h"
#include "clearance/spatial_index.h"

namespace kdx {

// Each answers what it selected.
HitList TouchSearchShape(const ClearanceShape& shape, PrimitiveHeader* origin = nullptr);
HitList TouchSearchFromPad(Pad* pad);
HitList ProbePoint(Length x, Length y, int layer);

// Whether the last search left something out: the depth limit, or an abort.
extern bool TouchOverflow;

// Clears the selection that searches made, for those who trace from pad after pad.
void DeselectTouched(const HitList& touched);

}  // namespace kdx
