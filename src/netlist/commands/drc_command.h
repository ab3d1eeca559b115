// drc_command.h: the design-rule check of the whole board.
#pragma once

namespace kdx {

void RunDesignRuleCheck();  // command 203

}  // namespace kdx
