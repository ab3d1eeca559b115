// design_rule_report.h: how the report of the design rule check names things.
#pragma once

#include <string>
#include <vector>

#include "boarddb/records.h"
#include "netlist/design_rule_check.h"
#include "platform/text_file.h"

namespace kdx {

// What the report begins with.
void WriteDrcHeader(TextFile& report, const std::string& netlistName);

// What the clearances come to: both things have theirs, so that the sum of the two lies between them.
void WriteDistances(TextFile& report);

// The names of the checks that the switches of the design rules turn on, or off.
std::vector<std::string> ListChecks(bool on);
// What came of it, a line each: how many errors, and what was left out.
std::vector<std::string> SummariseCheck(const RuleCheckResult& result);

// Both corners of a box. Places count from the board's origin, as in the status line and where a jump asks for them.
std::string DescribeBox(const WorldBox& box);
// A piece of copper with its place and layer, and the name of its net.
std::string DescribeCopper(const PrimitiveHeader* copper, const std::string& net);

}  // namespace kdx
