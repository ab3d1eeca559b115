// aperture_table.h: the apertures of the photoplotter.
#pragma once

#include <cstdint>
#include <vector>

#include "common/length.h"

namespace kdx {

struct ApertureEntry {
  std::int16_t DCode = 0;
  std::int16_t Shape = 1;  // 1 round, 2 rectangular, 3 octagonal, 4 thermal relief
  std::uint8_t Use = 1;    // 1 any, 2 for drawn lines only, 3 for flashes only
  Length SizeX = 0, SizeY = 0, HoleSize = 0;
  Length ReliefWidth = 0, ReliefGap = 0;
  std::int16_t ReliefEntries = 4;  // or 2
};

// One for the program, not for each board.
inline std::vector<ApertureEntry> ApertureTable;

}  // namespace kdx
