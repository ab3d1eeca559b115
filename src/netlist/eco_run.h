// eco_run.h: carries out the netlist changes that an ECO file lists.
#pragma once

#include <string>
#include <vector>

namespace kdx {

// One step of the history; nothing of it goes into the board's own log. False when the file can't be read, which is
// said. Names that the board does not have are passed over. `unsure` gets the names of nets that are longer than the
// board keeps them, with those that were taken for them, and pins that could be one of several pads.
bool RunEcoFile(const std::string& fileName, std::vector<std::string>* unsure = nullptr);

}  // namespace kdx
