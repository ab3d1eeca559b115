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
  std::vector<std::string> Missing;  // what the board does not have: pins, nets and parts, or the whole line
  std::vector<std::string> Unknown;  // records that are not carried out
  std::vector<std::string> Joined;   // nets that another one was given the name of
  std::vector<std::string> Shared;   // designators that a part was given and another one bears, too
};

// One step of the history; nothing of it goes into the board's own log. False when the file can't be read
// or breaks off, which is said; then nothing has changed.
bool RunEcoFile(const std::string& fileName, EcoRemarks* remarks = nullptr);

}  // namespace kdx
