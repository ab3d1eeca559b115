// left_out.h: what a run has passed over, for the message at its end.
#pragma once

#include <map>
#include <set>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

namespace kdx {

std::string JoinNames(const std::vector<std::string>& names, std::string_view between = ", ");

class LeftOut {
 public:
  // Each name once, under why or what it is.
  void Add(const std::string& reason, const std::string& name);
  bool IsEmpty() const { return reasons_.empty(); }
  // For each reason a line: how many, and their names, of very many the first ones.
  std::string Text() const;

 private:
  std::vector<std::string> reasons_;  // in the order in which they came
  std::map<std::string, std::vector<std::string>> names_;
  std::set<std::pair<std::string, std::string>> known_;
};

}  // namespace kdx
