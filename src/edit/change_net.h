// change_net.h: changes nets in their dialog, and what the user wants changed with them.
#pragma once

#include "boarddb/records.h"

namespace kdx {

void ChangeNet(Net* net);  // within the open undo group

}  // namespace kdx
