// used_designators.cpp: the designators on the board, for commands that give out many at once.
#include "edit/used_designators.h"

#include "boarddb/component.h"
#include "boarddb/walks.h"
#include "common/strings.h"

namespace kdx {

void UsedDesignators::AddAll() {
  ForEachComponent([this](Component* component) { Add(GetComponentDesignatorText(component)); });
}

bool UsedDesignators::Contains(std::string_view designator) const { return used_.contains(UpperCase(designator)); }

void UsedDesignators::Add(std::string_view designator) {
  if (!designator.empty()) used_.insert(UpperCase(designator));
}

std::string UsedDesignators::NextFree(const std::string& prefix) {
  int& number = nextNumber_.try_emplace(UpperCase(prefix), 1).first->second;
  while (Contains(prefix + std::to_string(number))) ++number;
  return prefix + std::to_string(number);
}

}  // namespace kdx
