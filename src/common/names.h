// names.h: the pieces of file names, and the names that follow one another when parts are placed in a row.
#pragma once

#include <string>
#include <string_view>

namespace kdx {

// Names are split at "/" only; an extension is what follows the last dot of the last component.
std::string ExtractFileName(std::string_view path);
std::string ExtractDirectory(std::string_view path);  // "/" for "/a.pcb", empty for "a.pcb"
bool HasExtension(std::string_view path);
std::string ChangeFileExtension(std::string_view path, std::string_view extension);  // given without its dot
// For names that the user gave: only an extension that this program writes is replaced, so that "rev 1.2" becomes
// "rev 1.2.PCB". The wanted one keeps its case. Without `extension` it is taken off.
std::string GiveExtension(std::string_view path, std::string_view extension);

// The next designator or pad name. A number as `step` counts the number part of `name` on (C9 to C10, 12AB to 13AB),
// a letter its last letter (U1A to U1B, Z to AA). A name without such a part stays.
std::string IncrementDesignator(std::string_view name, std::string_view step);

}  // namespace kdx
