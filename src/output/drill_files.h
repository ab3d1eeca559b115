// drill_files.h: the programs of numerically controlled drills, one for each pair of layers, and their report.
#pragma once

#include <functional>
#include <string>

#include "geometry/types.h"

namespace kdx {

// Called for each hole that was written; for the picture. Empty at first.
extern std::function<void(WorldPoint)> drillHoleWritten;

// Writes the files beside the report, whose name is given. False when there was nothing to drill. The abort flag ends
// the present file; it is thrown away, and the report says what there is. Errors of files are reported.
bool WriteDrillFiles(const std::string& reportName);

}  // namespace kdx
