// texts.h: the texts that the program shows, by number.
#pragma once

#include <string>

namespace kdx {

// Empty for 0 and for a number without a text. The help of command n is text 1000 + n.
std::string LoadResourceText(int number);
std::string GetMessageText(int number);  // at most 80 columns

}  // namespace kdx
