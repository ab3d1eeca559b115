// eco_run.h: carries out the netlist changes that an ECO file lists.
#pragma once

#include <string>
#include <vector>

namespace kdx {

struct EcoRemarks {
  // Names of nets that are longer than the board keeps them, with those that were taken for them, and pins that could
  // be one of several pads.
  std::vector<std::string> Unsure;
  std::vector<std::string> LeftOut;  // parts that no library has a fitting pattern for
};

// One step of the history; nothing of it goes into the board's own log. False when the file can't be read, which is
// said. Names that the board does not have are passed over.
bool RunEcoFile(const std::string& fileName, EcoRemarks* remarks = nullptr);

}  // namespace kdx
