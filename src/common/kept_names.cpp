// kept_names.cpp: works out the marks of names.
#include "common/kept_names.h"

#include <algorithm>
#include <cstdint>
#include <utility>
#include <vector>

#include "common/strings.h"

namespace kdx {

// 4 characters tell a million names apart, 12 all.
std::string MarkOfName(std::string_view name, std::size_t length) {
  std::uint64_t hash = 0xcbf29ce484222325;
  // FNV-1a, with the product wrapping at 64 bits. Without the cast, bytes above 127 would give
  // other marks where char is signed.
  for (const char c : name) hash = (hash ^ static_cast<unsigned char>(c)) * 0x100000001b3;
  hash ^= hash >> 32;
  std::string mark;
  for (; mark.size() < length; hash /= 36) mark += "0123456789ABCDEFGHIJKLMNOPQRSTUVWXYZ"[hash % 36];
  return mark;
}

std::string KeptName(std::string_view name, NameForm form, std::size_t length) {
  if (form == NameForm::Cut) return std::string(CutText(name, length));
  // The mark takes at most `length` - 1 characters, as one goes to the "~". With 20, a short mark
  // leaves 15 of the name; with 4, both marks shrink to 3 and nothing of the name is left.
  // `length` must be at least 1.
  const std::size_t mark = std::min<std::size_t>(form == NameForm::Marked ? 4 : 12, length - 1);
  return std::string(CutText(name, length - 1 - mark)) + "~" + MarkOfName(name, mark);
}

bool IsKeptName(std::string_view kept, std::string_view name, std::size_t length) {
  return FindByWholeName(name, length, [=](std::string_view form) { return form == kept; });
}

bool MayBeCutNumber(std::string_view kept, std::size_t length) {
  return !kept.empty() && IsDigit(kept.back()) && TextLength(kept) >= length;
}

void KeptNames::Add(std::string_view name, NameForm form) {
  // Claims hold this pointer for good: entries of an unordered_map stay in place when it grows.
  Entry* const entry = &*forms_.try_emplace(std::string(name), NameForm::Cut).first;
  std::vector<Claim> claims;
  // The weaker forms are claimed as well, so that another name kept alike there has to give way
  // too.
  for (int each = 0; each <= int(form); ++each) claims.push_back({entry, NameForm(each)});
  const auto giveWay = [&](const Claim& claim) {
    if (claim.Form != NameForm::MarkedLong) claims.push_back({claim.Name, NameForm(int(claim.Form) + 1)});
  };
  while (!claims.empty()) {
    const Claim claim = claims.back();
    claims.pop_back();
    // A form only ever rises, which makes the result independent of the order of the names.
    claim.Name->second = std::max(claim.Name->second, claim.Form);
    const auto [owner, isFree] = owners_.try_emplace(KeptName(claim.Name->first, claim.Form, length_), claim);
    if (isFree || owner->second.Name == claim.Name) continue;
    // The emptied claim stays in the map. A third name that meets it finds the form taken and
    // moves on as well, though there is no owner left to push out.
    if (const Claim other = std::exchange(owner->second, {}); other.Name) giveWay(other);
    giveWay(claim);
  }
}

std::string KeptNames::Of(std::string_view name) const {
  const auto form = forms_.find(std::string(name));
  return KeptName(name, form == forms_.end() ? NameForm::Cut : form->second, length_);
}

bool KeptNames::IsMarked(std::string_view name) const { return Of(name) != CutText(name, length_); }

}  // namespace kdx
