// eco_run.h: carries out the netlist changes that an ECO file lists.
#pragma once

#include <string>

namespace kdx {

// One step of the history; nothing of it goes into the board's own log. False when the file can't be read, which is
// said. Names that the board does not have are passed over.
bool RunEcoFile(const std::string& fileName);

}  // namespace kdx
