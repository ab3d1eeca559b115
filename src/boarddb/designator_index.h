// designator_index.h: finds the pads that netlists and older board files name as "U1-7", thousands of them at a time.
#pragma once

#include <string>
#include <string_view>

#include "boarddb/lookups.h"

namespace kdx {

// The index serves the current board, and counts the first 8 characters of designators. Readers build it before their
// first node and free it at their end.
void BuildDesignatorIndex();
void FreeDesignatorIndex();
Component* LookupDesignator(std::string_view designator);  // exactly, or else without regard to case

Pad* FindComponentPadByName(const Component* component, std::string_view pinName);  // its first 4 characters

struct ResolvedNode {
  std::string Designator;  // 8 characters
  std::string PinName;     // 4 characters
  kdx::Component* Component = nullptr;
  kdx::Pad* Pad = nullptr;
  explicit operator bool() const { return Component && Pad; }
};

// Blanks and commas in `nodeText` become dashes; what follows the first one is the pin. Without an index, or for a
// designator that it does not hold, all components are searched, without regard to case.
ResolvedNode ResolveNetNode(std::string& nodeText);

}  // namespace kdx
