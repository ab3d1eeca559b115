// netlist_output.h: netlist files from the nets of the board, or from what its copper joins.
#pragma once

#include <string>
#include <vector>

namespace kdx {

// These are false when the file was not written; why has been said.
bool WriteNetlistFile(const std::string& fileName);

// One net for each group of pads that copper joins. The nodes of all of them come back in `nodes`. Nothing stays
// selected.
bool GenerateNetlistFromCopper(const std::string& fileName, std::vector<std::string>& nodes);

// For a board whose nets name pads that it does not have: they are written beside the board, with the bad nodes marked,
// which is said, and leave it.
void SetDamagedNetlistAside();
void WriteDamagedNetlistFile();

}  // namespace kdx
