// quillbay_board.h: board files of the earlier layout program, "PCB FILE 4" and "PCB FILE 5", in whole mils.
#pragma once

#include <string>

#include "platform/files.h"

namespace kdx {

// Reads into the current board, which is empty. False when the failure was reported or the user stopped.
bool ReadQuillbayBoardFile(const std::string& fileName, bool offersRotations = true);

// Writes the current board as "PCB FILE 4", without what that program doesn't know. Reports a failure and answers
// false; the file that was there before is then unchanged.
bool WriteQuillbayBoardFile(const std::string& fileName, Replacement* replacement = nullptr);

}  // namespace kdx
