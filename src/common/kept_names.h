// kept_names.h: names that are longer than what board files keep of them, and how these are told apart.
#pragma once

#include <cstddef>
#include <string>
#include <string_view>
#include <unordered_map>
#include <utility>

#include "platform/code_page.h"

namespace kdx {

// In characters, as TextLength counts them.
inline constexpr std::size_t netNameLength = 20, patternNameLength = 12, padNameLength = 4;
inline constexpr int longestTypedName = 80;  // names are typed whole where they are looked up

// What is kept of a name: its beginning, or where another name is kept alike, less of it and a mark, short or long:
// "USB_DIFFERENTIAL_PAI", "USB_DIFFERENTIA~K3F2". A mark is worked out from the whole name alone, so that it is always
// the same.
enum class NameForm { Cut, Marked, MarkedLong };
std::string MarkOfName(std::string_view name, std::size_t length);  // digits and capitals
std::string KeptName(std::string_view name, NameForm form, std::size_t length);

// Whether `kept` may stand for this whole name.
bool IsKeptName(std::string_view kept, std::string_view name, std::size_t length);

// Whether what is kept may have been another number: "PIN1" of PIN10.
bool MayBeCutNumber(std::string_view kept, std::size_t length);

// What `find` gives for the first form of a whole name that it knows, the surest first.
template <class Find>
auto FindByWholeName(std::string_view name, std::size_t length, Find find) {
  const std::string cut = KeptName(name, NameForm::Cut, length);
  const bool isWhole = cut == name;
  if (isWhole)
    if (auto found = find(cut); found || TextLength(name) + 1 < length) return found;  // no other is kept alike
  for (const NameForm form : {NameForm::MarkedLong, NameForm::Marked})
    if (auto found = find(KeptName(name, form, length))) return found;
  return isWhole ? decltype(find(cut))() : find(cut);
}

// The names of one file: of those that would be kept alike each gets a mark, in whatever order they come.
class KeptNames {
 public:
  explicit KeptNames(std::size_t length) : length_(length) {}
  void Add(std::string_view name, NameForm form = NameForm::Cut);  // in this form at least
  std::string Of(std::string_view name) const;
  bool IsMarked(std::string_view name) const;

 private:
  using Entry = std::pair<const std::string, NameForm>;
  struct Claim {
    Entry* Name = nullptr;
    NameForm Form = NameForm::Cut;
  };

  std::size_t length_;
  std::unordered_map<std::string, NameForm> forms_;  // by whole name
  std::unordered_map<std::string, Claim> owners_;    // by kept name; empty where several names met
};

}  // namespace kdx
