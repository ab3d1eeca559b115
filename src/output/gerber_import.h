// gerber_import.h: reads films back as primitives of the current layer.
#pragma once

#include <string>

namespace kdx {

// Records what it makes in the open step of the history. The apertures that the film defines go into the table. False
// for a file that can't be read, which is said, and after an abort.
bool ReadGerberFile(const std::string& name);

}  // namespace kdx
