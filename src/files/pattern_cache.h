// pattern_cache.h: library patterns for those who compare many components with them.
#pragma once

#include <map>
#include <optional>
#include <string>

#include "boarddb/pattern.h"
#include "boarddb/pool.h"

namespace kdx {

// Reads each pattern once, from the first open library that has it.
class PatternCache {
 public:
  const PatternLists* Find(const std::string& name);  // null without one
  bool AnyLost = false;                               // a library has one and can't be read, which was reported

 private:
  RecordPools pools_;  // the patterns are on no board
  std::map<std::string, std::optional<PatternLists>> patterns_;
};

// How the pins of a component lie on its side.
enum class PinOrder { AsInPattern, Mirrored, Unknown };  // the last where no open library has the pattern
// Goes by the pads whose names tell them from all others. Pins in one row are never mirrored: they are turned.
PinOrder ComparePinOrder(const Component* component, PatternCache& patterns);

}  // namespace kdx
