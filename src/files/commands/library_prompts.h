// library_prompts.h: asks for the names of libraries and of patterns in them. Nothing in a library changes here.
#pragma once

#include <string>

#include "files/libraries.h"

namespace kdx {

// A name that the library doesn't have, or one whose pattern the user wants to replace. False on Cancel, and for a
// library that may not be written, after a message.
bool AskNewPatternName(ComponentLibrary* library, std::string& name);
bool AskPatternName(ComponentLibrary* library, std::string& name);   // offers the old name, which may stay
bool HasPlaceFor(ComponentLibrary* library, std::string_view name);  // shows a message when it has none

// Makes an empty library under a name that the user gives, and opens it.
void CreateLibrary();

}  // namespace kdx
