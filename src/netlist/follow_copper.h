// follow_copper.h: makes the connections of a net say what its copper says.
#pragma once

#include <set>

#include "boarddb/records.h"

namespace kdx {

class StepChanges;

// A connection is routed exactly when copper or a plane joins its pads; what has come apart is shown. Where copper
// joins pads that no connection joins, a needless open line goes there. All of it is recorded.

// At the end of each step of the history: looks at the nets whose copper, pads, planes or connections it has changed,
// and answers them.
std::set<Net*> FollowStep(const StepChanges& step);
void FollowAllCopper();  // after steps that are not recorded

}  // namespace kdx
