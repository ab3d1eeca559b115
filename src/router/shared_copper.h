// shared_copper.h: routes of one net that run along each other share their tracks. Only while the grid router works
// each has its own, so that it can be taken off the board by itself.
#pragma once

#include "boarddb/records.h"

namespace kdx {

// Adds what a routed connection needs of the tracks of others.
void GiveOwnCopper(Connection* connection);

// Takes away what lies on other tracks of the net.
void JoinCopper();

}  // namespace kdx
