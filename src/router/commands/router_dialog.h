// router_dialog.h: the settings of the autorouter.
#pragma once

#include <functional>

namespace kdx {

void RunSetupRouterDialog();

// The settings of the outside router, behind a button of this dialog. Filled at start-up; while it is empty the button
// is grey.
extern std::function<void()> RunSetupShapeRouterDialog;

}  // namespace kdx
