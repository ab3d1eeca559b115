// designator_index.h: finds the components and pads that netlists and older board files name, thousands of them at a
// time.
#pragma once

#include <map>
#include <string>
#include <string_view>
#include <unordered_set>

#include "boarddb/lookups.h"

namespace kdx {

// Components by their designators. Some programs know only the first 8 characters: a name of that length also stands
// for one that begins with it, and the other way round.
class DesignatorTable {
 public:
  DesignatorTable();  // of the current board
  void Add(Component* component);
  // By the whole name, exactly or else without regard to case, before one that was cut.
  Component* Find(std::string_view designator) const;
  // The component of this very name stands for no other from now on.
  void Reserve(std::string_view designator);
  // It is not found any more.
  void Take(const Component* component) { taken_.insert(component); }

 private:
  Component* FindWhole(std::string_view designator) const;
  bool MayStandForAnother(const Component* component) const;

  std::multimap<std::string, Component*> byCapitals_;
  std::unordered_set<const Component*> reserved_, taken_;
};

inline constexpr std::size_t cutDesignatorLength = 8;

// The index serves the current board. Readers build it before their first node and free it at their end.
void BuildDesignatorIndex();
void FreeDesignatorIndex();
Component* LookupDesignator(std::string_view designator);
void ReserveDesignator(std::string_view designator);  // in the index

struct ResolvedNode {
  std::string Designator;
  std::string PinName;
  kdx::Component* Component = nullptr;
  kdx::Pad* Pad = nullptr;
  explicit operator bool() const { return Component && Pad; }
};

// The designator ends at the first dash, blank or comma, or at a later one when only that names a pad. Afterwards
// `nodeText` has dashes in place of blanks and commas.
ResolvedNode ResolveNetNode(std::string& nodeText);

}  // namespace kdx
