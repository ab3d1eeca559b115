// design_rule_check.h: compares the board with a netlist file and with the design rules, and writes what it finds.
#pragma once

#include "netlist/netlist_file.h"
#include "platform/text_file.h"

namespace kdx {

// By the switches of the design rules. What violates them gets the error mark, without a record. `report` may be null.
// Stops at the abort flag; nothing stays selected. How many errors there are.
int CheckBoardAgainstNetlist(const NetlistFile& netlist, TextFile* report);

}  // namespace kdx
