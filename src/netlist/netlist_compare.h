// netlist_compare.h: which nets two netlist files have in common, without a board.
#pragma once

#include <string>

namespace kdx {

// Writes a report. False when a file can't be found or the report can't be written, which is said.
bool CompareNetlistFiles(const std::string& firstFile, const std::string& secondFile, const std::string& reportFile);

}  // namespace kdx
