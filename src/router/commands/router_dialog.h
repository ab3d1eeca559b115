// router_dialog.h: the settings of the autorouter.
#pragma once

namespace kdx {

void RunSetupRouterDialog();

}  // namespace kdx
