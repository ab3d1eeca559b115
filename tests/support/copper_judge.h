// copper_judge.h: says plainly what copper joins, to hold the program's own answers against. It shares no geometry and
// no search with the program: every piece of a net is laid against every other one.
#pragma once

#include <string>
#include <vector>

namespace kdx {

// Where the connections of the current board say something else than its copper: routed ones whose pads are apart, open
// ones whose pads are joined, open ends in the air, more open lines than a net needs. What touches by less than a
// hundredth of a mil counts as either.
std::vector<std::string> FindFalseRoutes();

}  // namespace kdx
