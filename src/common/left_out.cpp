// left_out.cpp: lists of names by reason.
#include "common/left_out.h"

#include "common/strings.h"

namespace kdx {

std::string JoinNames(const std::vector<std::string>& names, std::string_view between) {
  std::string joined;
  for (std::size_t i = 0; i < names.size(); ++i) (i ? joined += between : joined) += names[i];
  return joined;
}

void LeftOut::Add(const std::string& reason, const std::string& name) {
  // The pair is what counts: a name may stand under two reasons, but once under each.
  if (!known_.emplace(reason, name).second) return;
  std::vector<std::string>& names = names_[reason];
  // An empty list means a new reason. The map sorts its keys, so the order of arrival is kept
  // apart.
  if (names.empty()) reasons_.push_back(reason);
  names.push_back(name);
}

std::string LeftOut::Text() const {
  constexpr std::size_t most = 100;  // a message has room for
  std::vector<std::string> lines;
  for (const std::string& reason : reasons_) {
    std::vector<std::string> names = names_.at(reason);
    // Counted before the list is cut: of 250 names the text says 250, then shows the first 100 and
    // "...".
    const std::string count = LongToStr(std::int64_t(names.size()));
    if (names.size() > most) {
      names.resize(most);
      names.push_back("...");
    }
    lines.push_back(reason + " : " + count + "\r  " + JoinNames(names));
  }
  return JoinNames(lines, "\r");
}

}  // namespace kdx
