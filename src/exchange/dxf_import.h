// dxf_import.h: the entities of a drawing as primitives on the current layer.
#pragma once

#include <map>
#include <optional>
#include <string>

namespace kdx {

// What a drawing holds and the board doesn't.
struct DxfLeftOut {
  int OutOfRange = 0;                   // entities that don't lie on the board
  std::map<std::string, int> NotKnown;  // and others, by their name
};

// Drawings count from the origin of the board. Where one reaches below the board, an origin that is still 0 moves to
// where the drawing fits, and so the next one fits to it. Everything that is made is recorded in the open step of the
// history. Nothing when the file can't be read, which is said.
std::optional<DxfLeftOut> ReadDxfFile(const std::string& fileName);

}  // namespace kdx
