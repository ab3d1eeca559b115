// comparisons.cpp: the orders in which reports list nets and components.
#include "boarddb/comparisons.h"

#include <algorithm>
#include <tuple>

#include "boarddb/board.h"
#include "boarddb/component.h"
#include "boarddb/net.h"
#include "boarddb/text_string.h"
#include "common/lists.h"

namespace kdx {

// These are strict "comes before" tests for sorting. Nets, comments and patterns are compared as
// plain text, while designators are first split into prefix, number and suffix, which then decide
// in that order.
DesignatorParts SplitDesignator(std::string_view text) {
  constexpr std::string_view digits = "0123456789";
  DesignatorParts parts;
  const size_t number = std::min(text.find_first_of(digits), text.size());
  const size_t suffix = std::min(text.find_first_not_of(digits, number), text.size());
  parts.Prefix = text.substr(0, number);
  parts.Suffix = text.substr(suffix);
  // Seven digits at most are read, so the largest value, 9999999, fits an int; later digits go
  // into neither the number nor the suffix. Without a digit the number stays 0.
  for (char digit : text.substr(number, std::min<size_t>(suffix - number, 7)))
    parts.Number = parts.Number * 10 + (digit - '0');
  return parts;
}

bool CompareNetNames(const Net* a, const Net* b) { return GetNetName(a) < GetNetName(b); }

bool CompareComments(const Component* a, const Component* b) {
  return GetStringText(GetComponentComment(a)) < GetStringText(GetComponentComment(b));
}

bool ComparePatterns(const Component* a, const Component* b) { return GetComponentPattern(a) < GetComponentPattern(b); }

bool CompareComponentDesignators(const Component* a, const Component* b) {
  const DesignatorParts left = SplitDesignator(GetStringText(GetComponentDesignator(a)));
  const DesignatorParts right = SplitDesignator(GetStringText(GetComponentDesignator(b)));
  // R9 and R9A tie on prefix and number, so the empty suffix puts R9 first.
  return std::tie(left.Prefix, left.Number, left.Suffix) < std::tie(right.Prefix, right.Number, right.Suffix);
}

// Sorting may bring another net to the front, so the new head is stored.
void SortNetsByName() { SetFirstNet(SortList(FirstNet(), CompareNetNames)); }

}  // namespace kdx
