// rule_dialogs.h: the dialogs of the design rules and of their check.
#pragma once

namespace kdx {

void RunSetupDesignRulesDialog();  // command 494: the clearances
void RunSetupDrcDialog();          // command 491: what the check looks for; then runs it

}  // namespace kdx
