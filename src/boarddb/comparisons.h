// comparisons.h: the orders in which reports list nets and components.
#pragma once

#include <string>
#include <string_view>

#include "boarddb/records.h"

namespace kdx {

struct DesignatorParts {
  std::string Prefix, Suffix;
  int Number = 0;
};

// The first 8 characters: what stands before the first digit, the number there, and the rest.
DesignatorParts SplitDesignator(std::string_view text);

// Whether `a` comes before `b`.
bool CompareNetNames(const Net* a, const Net* b);
bool CompareComments(const Component* a, const Component* b);
bool ComparePatterns(const Component* a, const Component* b);
bool CompareComponentDesignators(const Component* a, const Component* b);  // C2 before C10

void SortNetsByName();  // those of the current board

}  // namespace kdx
