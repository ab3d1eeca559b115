// mitre_pass.h: takes the right angles out of the routed tracks.
#pragma once

#include "boarddb/records.h"

namespace kdx {

// Corner after corner, until nothing changes any more.
void RunMitrePass();

// Whether there is room for a new arc of the current net.
bool IsArcClearForRoute(const Arc& arc);

}  // namespace kdx
