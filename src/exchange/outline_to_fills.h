// outline_to_fills.h: solid copper in place of a closed outline.
#pragma once

#include <vector>

#include "boarddb/records.h"

namespace kdx {

bool IsRectangularOutline(const std::vector<WorldPoint>& outline);  // along the axes

// A rectangle along the axes becomes one fill, any other outline horizontal tracks of the current width, on the current
// layer. The tracks belong to the current polygon and net, the fill to none; the caller may change that in what was
// made, which is returned. An open outline is closed.
std::vector<PrimitiveHeader*> OutlineToFills(const std::vector<WorldPoint>& outline);

// The same with tracks of this width, all for this net, and for a component or none.
void FillOutline(const std::vector<WorldPoint>& outline, Length width, Net* net, Component* owner);

}  // namespace kdx
