// design_names.cpp: names that the outside router can read.
#include "shaperouter/design_names.h"

#include <algorithm>
#include <cmath>
#include <set>

#include "boarddb/component.h"
#include "boarddb/lists.h"
#include "boarddb/net.h"
#include "boarddb/pad.h"
#include "boarddb/walks.h"
#include "common/kept_names.h"
#include "common/strings.h"
#include "common/text_lookups.h"
#include "common/units.h"

namespace kdx {

// Trailing zeros go, but three decimals stay: 0.0123450 becomes 0.012345, and 0.0100000 becomes
// 0.010. The blank in front lets numbers be strung together without further separators.
std::string FormatDesignNumber(Length length) {
  std::string text = FormatFixed(double(length) / (1000 * unitsPerMil), 7);
  const std::size_t least = text.find('.') + 4;  // thousandths stand in any case
  text.resize(std::max(text.find_last_not_of('0') + 1, least));
  return " " + text;
}

std::string DesignLayerName(int layer) {
  // Both stand for copper on all signal layers, so they share the word that names them all.
  if (layer == KeepOutLayer || layer == MultiLayer) return "signal";
  std::string name = GetLayerName(layer);
  std::replace(name.begin(), name.end(), ' ', '_');
  return name;
}

bool IsForRouter(int layer) { return layer <= BottomLayer || layer == KeepOutLayer || layer == MultiLayer; }

const char* DirectionWord(int direction) {
  constexpr const char* words[] = {"off", "horizontal", "vertical", "orthogonal"};
  // A value outside 0 to 3 gives the last word instead of a read beyond the table.
  return direction >= 0 && direction < 4 ? words[direction] : "DIRECTION";
}

bool HasTwoPins(const Net* net) {
  int pins = 0;
  // Counting stops at the second pin, so the result means two or more. Nodes without a pad and
  // proxy pads don't count.
  for (NetNode* node = net->Nodes; node && pins < 2; AdvanceNode(node)) pins += node->Pad && !IsProxyPad(node->Pad);
  return pins == 2;
}

std::string PlainName(std::string_view name, std::string_view signs) {
  std::string plain;
  bool isPlain = true;
  for (const char c : MakeSafeName(name)) {
    const auto byte = static_cast<unsigned char>(c);
    // A '#' counts as a sign only while nothing has been taken over yet; further on in the name it
    // stays.
    const bool isSign = c == '%' || (c == '#' && plain.empty()) || signs.find(c) != signs.npos;
    isPlain &= byte < 0x80 && !isSign;
    // A UTF-8 letter gives one underscore for its first byte, and its further bytes, 0x80 to 0xBF,
    // are dropped.
    if (byte < 0x80 && !isSign)
      plain += c;
    else if (byte >= 0xC0 || isSign)
      plain += '_';  // for the first byte of a letter
  }
  // The mark is made from the name as it came in, since two names such as Ä1 and Ö1 both end up as
  // _1 before it.
  return isPlain ? plain : plain + "~" + MarkOfName(name, 4);
}

namespace {

constexpr std::string_view dash = "-";  // parts the pin from the component

std::string NumberedPin(int number) { return "_z" + PadLeftWith(LongToStr(number), '0', 3); }

}  // namespace

std::string PinReferences::Safe(std::string_view name, std::string_view signs) const {
  return spelling_ == Plain ? PlainName(name, signs) : MakeSafeName(name);
}
// With Plain, a1 and A1 are one key and so count as alike; with Any they stay apart.
std::string PinReferences::Key(const std::string& safe) const { return spelling_ == Plain ? UpperCase(safe) : safe; }

// Where several names come to the same, all get a mark but one that needed no change.
void PinReferences::GiveNames(const std::vector<std::pair<const Record*, std::string>>& records,
                              std::string_view signs) {
  // Both members are views into the strings of `records`, which must stay unchanged until the
  // second loop is done.
  struct Alike {
    std::set<std::string_view> Names;
    std::string_view Unchanged;
  };
  std::unordered_map<std::string, Alike> known;
  // The first pass gathers all names behind each key, since whether a name needs a mark depends on
  // those that come later, too.
  for (const auto& [record, name] : records) {
    const std::string safe = Safe(name, signs);
    Alike& alike = known[Key(safe)];
    alike.Names.insert(name);
    // Of several unchanged names the least one wins, whatever the order of the records: of nets A
    // and a, A stays and a gets a mark.
    if (safe == name && (alike.Unchanged.empty() || name < alike.Unchanged)) alike.Unchanged = name;
  }
  for (const auto& [record, name] : records) {
    std::string safe = Safe(name, signs);
    if (const Alike& alike = known[Key(safe)]; alike.Names.size() > 1 && name != alike.Unchanged)
      safe += "~" + MarkOfName(name, 4);
    names_[record] = std::move(safe);
  }
}

PinReferences::PinReferences(Spelling spelling) : spelling_(spelling) {
  std::vector<std::pair<const Record*, std::string>> nets, components;
  ForEachNet([&](Net* net) { nets.emplace_back(net, net->Name); });
  ForEachComponent([&](Component* component) {
    components.emplace_back(component, GetComponentDesignatorText(component));
    NamePins(component);
  });
  GiveNames(nets);
  for (const auto& [net, name] : nets)
    if (names_[net].empty()) names_[net] = "_";
  GiveNames(components, dash);
  // Equal designators count as one name in GiveNames and come out alike, so the second and later
  // ones get their count behind them here. An empty name gets one at once.
  std::unordered_map<std::string, int> parts;
  for (const auto& [component, designator] : components)
    if (std::string& name = names_[component]; ++parts[name] > 1 || name.empty()) name += NumberedPin(parts[name]);
}

// A router joins only one pad of each name. Elsewhere those on one net may be one pin.
void PinReferences::NamePins(const Component* component) {
  std::unordered_map<std::string, std::vector<const Pad*>> pins;
  int unnamed = 0;
  for (const Pad* pad = FirstComponentPad(component); pad; pad = NextPad(pad)) {
    // These three count as no name. Such pads are numbered in their own series, in the order of
    // the pads.
    if (pad->Name.empty() || pad->Name == "0" || pad->Name == " ") {
      names_[pad] = NumberedPin(++unnamed);
      continue;
    }
    const std::string name = Safe(pad->Name, dash);
    std::vector<const Pad*>& alike = pins[Key(name)];
    alike.push_back(pad);
    // With Any, pads 1, 1 and 1 on nets A, A and B give one pin 1 and a third with the number 3,
    // as the count runs over all alike. Pads without a net count as being on the same one.
    const bool isFirst = spelling_ == Plain ? alike.size() == 1 : alike[0]->Net == pad->Net;
    names_[pad] = isFirst ? name : name + NumberedPin(int(alike.size()));
  }
}

const std::string& PinReferences::NameOf(const Record* record) const {
  static const std::string none;
  const auto found = names_.find(record);
  return found == names_.end() ? none : found->second;
}

std::string PinReferences::ReferenceOf(const NetNode* node) const {
  const Pad* pad = GetNodeRealPad(node);
  // The dash below parts the two names, so NamePins and the constructor pass it as a sign that may
  // not stand in a Plain name.
  if (!pad || !pad->Owner || IsProxyPad(pad)) return {};
  return PartName(pad->Owner) + "-" + PinName(pad);
}

PadstackEntry PadstackEntry::RoundVia(Length size, int firstLayer, int lastLayer) {
  PadstackEntry stack;
  stack.Sizes.fill(size);
  stack.FirstLayer = firstLayer;
  stack.LastLayer = lastLayer;
  return stack;
}

std::string PadstackTable::FindOrAddPadstack(PadstackEntry stack, bool* isNew) {
  // The stack is brought into one form first, so that equal ones meet in the map: layers in rising
  // order, and numbers beyond BottomLayer drawn in to the whole board.
  if (stack.LastLayer < stack.FirstLayer) std::swap(stack.FirstLayer, stack.LastLayer);
  if (stack.FirstLayer > BottomLayer) stack.FirstLayer = TopLayer;
  if (stack.LastLayer > BottomLayer) stack.LastLayer = BottomLayer;
  // Plane connections go in groups of three: 1, 2 and 3 become 1, and 4, 5 and 6 become 4. Zero
  // stays zero.
  if (stack.PlaneClass > 0) stack.PlaneClass = (stack.PlaneClass - 1) / 3 * 3 + 1;
  const auto [place, added] = numbers_.emplace(stack, int(stacks_.size()) + 1);
  if (isNew) *isNew = added;
  // The entry must go again, as its number would point beyond the end of stacks_. The name
  // returned merely lets the writing run to its end; IsFull tells that a stack is lacking.
  if (added && stacks_.size() == most) {
    isFull_ = true;
    numbers_.erase(place);
    return "v1";
  }
  if (added) stacks_.push_back(stack);
  return PadstackName(place->second);
}

std::string PadstackTable::PadstackName(int number) const {
  return (stacks_[number - 1].IsVia ? "v" : "p") + LongToStr(number);
}

}  // namespace kdx
