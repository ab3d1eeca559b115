// component_choice.cpp: components by a click, by their designator or from a list.
#include "edit/component_choice.h"

#include <algorithm>
#include <charconv>
#include <functional>
#include <set>
#include <vector>

#include "boarddb/component.h"
#include "boarddb/lookups.h"
#include "boarddb/searches.h"
#include "boarddb/text_string.h"
#include "common/info_lists.h"
#include "common/kept_names.h"
#include "common/messages.h"
#include "common/options.h"
#include "common/strings.h"
#include "common/value_prompts.h"
#include "common/value_scope.h"
#include "edit/picking.h"
#include "edit/prompts.h"
#include "view/location.h"
#include "view/point_input.h"

namespace kdx {

namespace {

// Lists them in the order of their designators, each as `text` gives it; null when none was chosen.
Component* ChooseFrom(std::vector<Component*> components, std::string_view title,
                      std::string (*text)(const Component*)) {
  // The comparison asks for Before, so equal designators count as equal and keep the order in
  // which they came. The vector is a copy, and the caller's order is untouched.
  std::stable_sort(components.begin(), components.end(), [](const Component* a, const Component* b) {
    return CompareDesignators(GetComponentDesignatorText(a), GetComponentDesignatorText(b), DesignatorRelation::Before);
  });
  ClearInfoLists();
  for (const Component* component : components) AddInfoLine(text(component));
  SetInfoTitle(title);
  const int line = ShowInfoDialog();
  return line == 0 ? nullptr : components[std::size_t(line - 1)];
}

// Null stands both for a board without components, after a message, and for a list left without a
// choice.
Component* ChooseFromAll() {
  std::vector<Component*> components;
  ForEachComponent([&](Component* component) { components.push_back(component); });
  if (components.empty()) {
    ShowNoComponentsPlacedMessage();
    return nullptr;
  }
  return ChooseFrom(std::move(components), GetMessageText(159), [](const Component* component) {
    return GetComponentDesignatorText(component) + " (" + GetStringText(component->Comment) + ")";
  });
}

// Those to choose from: of parts on both sides the ones on the side of the current layer, and the one that is meant.
std::vector<Component*> WithoutOtherSide(std::vector<Component*> found) {
  // The first one found is kept whatever its side, as the erasing starts at the second. With the
  // top layer current, {bottom, top, bottom} becomes {bottom, top}. When none is on the current
  // side the list stays whole, so a click on parts of the other side still finds them.
  const auto isOnSide = [](const Component* component) { return GetComponentLayer(component) == GetCurrentLayer(); };
  if (std::ranges::any_of(found, isOnSide))
    found.erase(std::remove_if(found.begin() + 1, found.end(), std::not_fn(isOnSide)), found.end());
  return found;
}

}  // namespace

// False means that no point was given. After true the caller must still test the component, which
// is null when the designator was asked for and that question was left without an answer.
bool SelectComponentAt(std::string_view prompt, Component*& component) {
  component = nullptr;
  if (!GetLocation(prompt, NoTabAction)) return false;
  const std::vector<Component*> found = FindComponentsAt(LastClick.X, LastClick.Y);
  if (found.empty()) {
    // Nothing lies at the click, so the cursor is moved to the component that was named instead.
    component = AskComponent();
    if (component) SetLocationAndScroll(component->X, component->Y);
  } else if (Options->NearestComponent) {
    component = found.front();
  } else {
    const std::vector<Component*> likely = WithoutOtherSide(found);
    component =
        likely.size() == 1 ? likely.front() : ChooseFrom(likely, GetMessageText(378), GetComponentDesignatorText);
  }
  return true;
}

bool PromptSelectComponent(Component*& component) { return SelectComponentAt(GetMessageText(378), component); }
bool PromptSelectMasterComponent(Component*& component) {
  return SelectComponentAt("Select the Master Component", component);
}

bool PromptSelectComponentToAlign(Component*& component) {
  // Both values hold while the click is awaited and end with this scope.
  const ValueScope aligning(AlignMode, true), masterSet(AlignmentMasterSet, true);
  return SelectComponentAt("Select a Component to be aligned", component);
}

std::string PickComponentFromList() { return GetComponentDesignatorText(ChooseFromAll()); }

// Asks again after an unknown designator, starting from "?" each time. A leading "?" opens the
// list, so "?U" does and "U?" is looked up as a name.
Component* AskComponent() {
  for (;;) {
    std::string text = "?";
    if (!EnterNameById(text, 36, longestTypedName, 0)) return nullptr;
    if (text.starts_with('?')) return ChooseFromAll();
    if (text.empty()) return nullptr;
    if (Component* component = FindComponentByDesignator(text)) return component;
    ShowComponentNotFoundMessage();
  }
}

// Gathers the free strings, the designators and comments of components, and the owned strings in
// one list. Empty and null ones are left out, as they could not be told apart there.
std::string PickStringTextFromList() {
  ClearInfoLists();
  const auto add = [](const TextString* string) {
    if (string && !string->Text.empty()) AddInfoLine(string->Text);
  };
  ForEachString(add);
  ForEachComponent([&](Component* component) {
    add(component->Designator);
    add(component->Comment);
  });
  ForEachOwnedString(add);
  if (GetInfoLineCount() == 0) {
    ShowStringNotFoundMessage();
    return {};
  }
  SetInfoTitle("Strings");
  // Sorting moves the lines, so the answer is read back from the list by its number and not from
  // the order of adding.
  SortInfoLines();
  const int line = ShowInfoDialog();
  return line == 0 ? std::string() : GetInfoLine(line);
}

// The text is both the proposal and the result. False also comes back when the answer is empty or
// nothing was picked from the list.
bool AskJumpText(std::string& text) {
  if (text.empty()) text = "?";
  if (!EnterTextById(text, 173, 254, 1)) return false;
  if (text.starts_with('?')) text = PickStringTextFromList();
  return !text.empty();
}

// Gives the lowest number from 1 that no component with this prefix has. With R1, R2 and R4 on the
// board, "R" gives "R3". Case is ignored in the comparison, but the result keeps the prefix as it
// was passed.
std::string NextFreeDesignator(std::string_view prefix) {
  std::set<int> used;
  const std::string start = UpperCase(prefix);
  ForEachComponent([&](Component* component) {
    const std::string designator = UpperCase(GetComponentDesignatorText(component));
    if (!designator.starts_with(start)) return;
    const char* const end = designator.data() + designator.size();
    int number = 0;
    // The rest of the designator must be a number to its very end: R10A does not occupy 10. A
    // missing or overflowing number gives an error and is passed over, and the test for > 0 drops
    // R-1 and R0.
    const auto [rest, error] = std::from_chars(designator.data() + prefix.size(), end, number);
    if (error == std::errc() && rest == end && number > 0) used.insert(number);
  });
  int free = 1;
  while (used.contains(free)) ++free;
  return std::string(prefix) + std::to_string(free);
}

// Trailing digits and dots are cut so that sizes of one family match: DIP14 is searched as DIP. At
// least one character stays, so a pattern of digits does not shrink to nothing and match
// everything.
std::string DesignatorPrefixForPattern(std::string_view pattern) {
  while (pattern.size() > 1 && (IsDigit(pattern.back()) || pattern.back() == '.')) pattern.remove_suffix(1);
  std::string prefix;
  RegionIterator it;
  FindComponentAnywhere(it, [&](Component* component) {
    if (!component->Pattern.starts_with(pattern)) return false;
    prefix = GetComponentDesignatorText(component);
    while (!prefix.empty() && IsDigit(prefix.back())) prefix.pop_back();
    // A designator made of digits alone leaves no prefix, so the search goes on to the next
    // component.
    return !prefix.empty();
  });
  return prefix;
}

// With a U1 of pattern DIP14 on the board, DIP16 leads to the prefix U and so to U2.
std::string NormalizeDesignator(std::string_view pattern) {
  const std::string prefix = DesignatorPrefixForPattern(pattern);
  return prefix.empty() ? std::string() : NextFreeDesignator(prefix);
}

// The caller's designator is written when an answer is accepted, so Cancel leaves it as it was.
// After a duplicate the refused text is offered again for editing.
bool AskNewDesignator(std::string& designator) {
  std::string text = designator.empty() ? "?" : designator;
  for (;;) {
    if (!EnterNameById(text, 36, longestTypedName, 0)) return false;
    text = text.empty() ? "?" : UpperCase(text);
    // "R?" numbers with the prefix R. A bare "?" or an empty answer has no prefix, and A is taken.
    if (text.ends_with('?')) text = NextFreeDesignator(text == "?" ? "A" : text.substr(0, text.size() - 1));
    if (Options->DuplicateDesignatorsAllowed || !DesignatorExists(text)) break;
    ShowDesignatorUsedMessage();
  }
  designator = text;
  return true;
}

}  // namespace kdx
