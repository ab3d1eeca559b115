// defaults_keys.h: the keys of the defaults file with the fields that their values fill.
#pragma once

#include <span>
#include <string_view>

#include "app/defaults_values.h"

namespace kdx {

struct DefaultsKey {
  std::string_view name;  // with its brackets
  void (*values)(DefaultsValues& values);
};

// In the order of the file.
std::span<const DefaultsKey> ListBoardKeys();        // the view, routing, clearances, planes
std::span<const DefaultsKey> ListShapeRouterKeys();  // the outside router
std::span<const DefaultsKey> ListOptionKeys();       // checks, placement and the user's options
std::span<const DefaultsKey> ListPrintPlotKeys();
std::span<const DefaultsKey> ListGerberKeys();
std::span<const DefaultsKey> ListRunKeys();      // routing passes, the memory monitor
std::span<const DefaultsKey> ListEarlierKeys();  // spellings that are only read

// One field of a block or of the options: as it stands, or a length that old files hold in mil.
template <auto block, auto field>
void OneValue(DefaultsValues& values) {
  values.Line(block().*field);
}
template <auto block, auto field>
void OneLength(DefaultsValues& values) {
  values.Line(OldMils{block().*field});
}

}  // namespace kdx
