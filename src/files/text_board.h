// text_board.h: the readable board file, "PCB FILE 6": its writers and the reader of all its versions.
#pragma once

#include <string>

#include "platform/files.h"

namespace kdx {

// Write the current board. They report a failure and answer false; the file that was there before is then unchanged.
bool WriteTextBoardFile(const std::string& fileName, Replacement* replacement = nullptr,
                        bool showProgress = true);  // version 2.70
bool WriteTextBoardFile110(const std::string& fileName,
                           Replacement* replacement = nullptr);  // version 1.10, in whole mils
bool WriteTextBoardPrimitivesOnly(const std::string& fileName);  // the selected primitives, without links

struct TextBoardResult {
  bool Read = false;            // else the failure was reported or the user stopped
  bool HasBoardRecord = false;  // the file carried origin, location, grids and view
};

// Reads into the current board, which is empty. `textVersion`: 0 is 1.0, 1 is 1.10, 2 to 9 are 2.00 to 2.70. Where a
// version has no rotations of components, the user may have them worked out.
TextBoardResult ReadTextBoardFile(const std::string& fileName, int textVersion, bool offersRotations = true);

}  // namespace kdx
