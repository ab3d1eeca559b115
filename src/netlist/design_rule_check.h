// design_rule_check.h: compares the board with a netlist file and with the design rules, and writes what it finds.
#pragma once

#include "netlist/netlist_file.h"
#include "platform/text_file.h"

namespace kdx {

struct RuleCheckResult {
  int Errors = 0;
  int PinsThatDiffer = 0;    // on another net of the board than of the file
  int PartsNotCompared = 0;  // no open library has their patterns
};

// By the switches of the design rules. What violates them gets the error mark, without a record; what the clearance
// check has marked and would mark again keeps its mark and counts. Open connections and shorts of the board's own nets
// are errors, whatever the file says. `report` may be null. Stops at the abort flag; nothing stays selected.
RuleCheckResult CheckBoardAgainstNetlist(const NetlistFile& netlist, TextFile* report);

}  // namespace kdx
