// foreign_names.h: the nets and patterns of other programs, whose names may be longer than what a board keeps of them.
#pragma once

#include <string>
#include <string_view>
#include <unordered_map>
#include <utility>
#include <vector>

#include "boarddb/records.h"

namespace kdx {

class ForeignNames {
 public:
  Net* NewNet(std::string_view name);
  Net* NetOf(std::string_view name);  // a new one where none has this name
  void SetPattern(Component* component, std::string_view name);
  void TellApart();  // once all are known

 private:
  std::unordered_map<std::string, Net*> nets_;
  std::vector<std::pair<Net*, std::string>> netNames_;
  std::vector<std::pair<Component*, std::string>> patternNames_;
};

}  // namespace kdx
