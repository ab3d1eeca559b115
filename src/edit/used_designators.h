// used_designators.h: the designators on the board, for commands that give out many at once.
#pragma once

#include <map>
#include <string>
#include <string_view>
#include <unordered_set>

namespace kdx {

class UsedDesignators {
 public:
  void AddAll();  // those on the board
  void Add(std::string_view designator);
  bool Contains(std::string_view designator) const;  // without regard to case
  std::string NextFree(const std::string& prefix);   // with the smallest number from 1 on

 private:
  std::unordered_set<std::string> used_;   // in capitals
  std::map<std::string, int> nextNumber_;  // by prefix: all below are taken
};

}  // namespace kdx
