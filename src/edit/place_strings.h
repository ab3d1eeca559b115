// place_strings.h: placing free texts with the mouse.
#pragma once

#include <string>

namespace kdx {

bool AskPlaceStringText(std::string& text);   // false on Cancel
void PlaceStringAt(const std::string& text);  // at the location, from where it follows the cursor

void PlaceStringsCommand();  // until Cancel
void PlaceStringCommand();

}  // namespace kdx
