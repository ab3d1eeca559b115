// foreign_boards.h: boards of other programs, which File Open reads.
#pragma once

#include <string>

namespace kdx {

void RegisterForeignBoards();  // at the start of the program

// These read into the current board, which is empty. False when the failure was reported or the user stopped.
bool ImportTango(const std::string& fileName);
bool ImportPcb312(const std::string& fileName);
bool ImportPads(const std::string& fileName);  // asks first what its layers are here
bool ImportPdif(const std::string& fileName);  // likewise
bool IsPdifText(const std::string& fileName);

}  // namespace kdx
