// texts.cpp: texts by number.
#include "common/texts.h"

#include "platform/code_page.h"
#include "platform/resources.h"

namespace kdx {

// Looks up texts by number; the message variant cuts the found text to 80 columns.
std::string LoadResourceText(int number) { return FindResourceText(number); }

std::string GetMessageText(int number) { return std::string(CutText(LoadResourceText(number), 80)); }

}  // namespace kdx
