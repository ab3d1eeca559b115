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

std::string FormatDesignNumber(Length length) {
  std::string text = FormatFixed(double(length) / (1000 * unitsPerMil), 7);
  const std::size_t least = text.find('.') + 4;  // thousandths stand in any case
  text.resize(std::max(text.find_last_not_of('0') + 1, least));
  return " " + text;
}

std::string DesignLayerName(int layer) {
  if (layer == KeepOutLayer || layer == MultiLayer) return "signal";
  std::string name = GetLayerName(layer);
  std::replace(name.begin(), name.end(), ' ', '_');
  return name;
}

bool IsForRouter(int layer) { return layer <= BottomLayer || layer == KeepOutLayer || layer == MultiLayer; }

const char* DirectionWord(int direction) {
  constexpr const char* words[] = {"off", "horizontal", "vertical", "orthogonal"};
  return direction >= 0 && direction < 4 ? words[direction] : "DIRECTION";
}

bool HasTwoPins(const Net* net) {
  int pins = 0;
  for (NetNode* node = net->Nodes; node && pins < 2; AdvanceNode(node)) pins += node->Pad && !IsProxyPad(node->Pad);
  return pins == 2;
}

std::string PlainName(std::string_view name) {
  std::string plain;
  bool isPlain = true;
  for (const char c : MakeSafeName(name)) {
    const auto byte = static_cast<unsigned char>(c);
    isPlain &= byte < 0x80;
    if (byte < 0x80)
      plain += c;
    else if (byte >= 0xC0)
      plain += '_';  // for the first byte of a letter
  }
  return isPlain ? plain : plain + "~" + MarkOfName(name, 4);
}

namespace {

std::string NumberedPin(int number) { return "_z" + PadLeftWith(LongToStr(number), '0', 3); }

}  // namespace

std::string PinReferences::Safe(std::string_view name) const {
  return letters_ == Plain ? PlainName(name) : MakeSafeName(name);
}

// Where several names come to the same, those that had to be changed for it get a mark.
void PinReferences::GiveNames(const std::vector<std::pair<const Record*, std::string>>& records) {
  std::unordered_map<std::string, std::set<std::string_view>> known;
  for (const auto& [record, name] : records) known[Safe(name)].insert(name);
  for (const auto& [record, name] : records) {
    std::string safe = Safe(name);
    if (safe != name && known[safe].size() > 1) safe += "~" + MarkOfName(name, 4);
    names_[record] = std::move(safe);
  }
}

PinReferences::PinReferences(Letters letters) : letters_(letters) {
  std::vector<std::pair<const Record*, std::string>> nets, components;
  ForEachNet([&](Net* net) { nets.emplace_back(net, net->Name); });
  ForEachComponent([&](Component* component) {
    components.emplace_back(component, GetComponentDesignatorText(component));
    NamePins(component);
  });
  GiveNames(nets);
  GiveNames(components);
}

// Pads of one name are one pin to the router, which is right as long as they are on one net.
void PinReferences::NamePins(const Component* component) {
  std::map<std::string, std::vector<const Pad*>> pads;
  int unnamed = 0;
  for (const Pad* pad = FirstComponentPad(component); pad; pad = NextPad(pad))
    if (!pad->Name.empty() && pad->Name != "0" && pad->Name != " ")
      pads[Safe(pad->Name)].push_back(pad);
    else
      names_[pad] = NumberedPin(++unnamed);
  for (const auto& [name, alike] : pads) {
    const bool isOnePin =
        std::all_of(alike.begin(), alike.end(), [net = alike[0]->Net](const Pad* pad) { return pad->Net == net; });
    for (std::size_t n = 0; n < alike.size(); ++n)
      names_[alike[n]] = n == 0 || isOnePin ? name : name + NumberedPin(int(n) + 1);
  }
}

const std::string& PinReferences::NameOf(const Record* record) const {
  static const std::string none;
  const auto found = names_.find(record);
  return found == names_.end() ? none : found->second;
}

std::string PinReferences::ReferenceOf(const NetNode* node) const {
  const Pad* pad = GetNodeRealPad(node);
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
  if (stack.LastLayer < stack.FirstLayer) std::swap(stack.FirstLayer, stack.LastLayer);
  if (stack.FirstLayer > BottomLayer) stack.FirstLayer = TopLayer;
  if (stack.LastLayer > BottomLayer) stack.LastLayer = BottomLayer;
  if (stack.PlaneClass > 0) stack.PlaneClass = (stack.PlaneClass - 1) / 3 * 3 + 1;
  const auto [place, added] = numbers_.emplace(stack, int(stacks_.size()) + 1);
  if (isNew) *isNew = added;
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
