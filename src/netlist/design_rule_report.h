// design_rule_report.h: how the report of the design rule check names things.
#pragma once

#include <string>

#include "boarddb/records.h"
#include "platform/text_file.h"

namespace kdx {

// What the report begins with.
void WriteDrcHeader(TextFile& report, const std::string& netlistName);

// Both corners of a box. Places count from the board's origin, as in the status line and where a jump asks for them.
std::string DescribeBox(const WorldBox& box);
// A piece of copper with its place and layer, and the name of its net.
std::string DescribeCopper(const PrimitiveHeader* copper, const std::string& net);

}  // namespace kdx
