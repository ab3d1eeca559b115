// router_dialog.h: the settings of the autorouter.
#pragma once

namespace kdx {

void RunSetupRouterDialog();

// What button 3 opens: the settings of the outside router. Set at the start of the program.
extern void (*runShapeRouterDialog)();

}  // namespace kdx
