// dxf_import.h: the entities of a drawing as primitives on the current layer.
#pragma once

#include <string>

namespace kdx {

// Everything that it makes is recorded in the open step of the history. Answers how many entities were left out because
// they lie beyond the board's range; -1 when the file can't be read, which is said.
int ReadDxfFile(const std::string& fileName);

}  // namespace kdx
