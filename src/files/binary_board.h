// binary_board.h: the compact board file, "PCB FILE 9": its writer and the reader of all its versions.
#pragma once

#include <string>

#include "platform/files.h"

namespace kdx {

// Writes the current board. Reports a failure and answers false; the file that was there before is then unchanged.
// A board with a value that would not read back is such a failure: the text form holds it.
bool WriteBinaryBoardFile(const std::string& fileName, Replacement* replacement = nullptr);

// The same bytes without a file, a message or any sign of progress. False when a value would not read back.
bool EncodeBinaryBoard(std::string& bytes);

inline constexpr int newestBinaryVersion = 8;  // 0 is 1.10, 1 to 8 are 2.00 to 2.70

struct BinaryBoardResult {
  bool Read = false;            // else the failure was reported or the user stopped
  bool HasBoardRecord = false;  // the file carried origin, location, grids and view
};

// Reads into the current board, which is empty. `version`: 0 is 1.10, 1 to 8 are 2.00 to 2.70.
BinaryBoardResult ReadBinaryBoardFile(const std::string& fileName, int version = newestBinaryVersion);

}  // namespace kdx
