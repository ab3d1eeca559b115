// design_names.cpp: names that the outside router can read.
#include "shaperouter/design_names.h"

#include <algorithm>
#include <cmath>

#include "boarddb/component.h"
#include "boarddb/lists.h"
#include "boarddb/net.h"
#include "boarddb/pad.h"
#include "boarddb/walks.h"
#include "common/strings.h"
#include "common/text_lookups.h"
#include "common/units.h"

namespace kdx {

std::string FormatDesignNumber(Length length) { return " " + FormatFixed(UnitsToMils(length) / 1000, 3); }

int DesignMils(Length length) {
  const Length rest = std::abs(length % unitsPerMil);
  if (std::abs(rest - unitsPerMil / 2) > 10) return int(std::lround(double(length) / unitsPerMil));
  return int(std::lround(ParseNumber(FormatDesignNumber(length)).value_or(0) * 1000));  // the text decides about halves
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

PinReferences::PinReferences() {
  ForEachComponent([this](Component* component) {
    int unnamed = 0;
    for (const Pad* pad = FirstComponentPad(component); pad; pad = NextPad(pad)) {
      if (!pad->Name.empty() && pad->Name != "0" && pad->Name != " ") {
        names_[pad] = MakeSafeName(pad->Name);
        continue;
      }
      const std::string number = LongToStr(++unnamed);
      names_[pad] = "_z" + PadLeftWith(number, '0', 3);
    }
  });
}

const std::string& PinReferences::PinName(const Pad* pad) const {
  static const std::string none;
  const auto found = names_.find(pad);
  return found == names_.end() ? none : found->second;
}

std::string PinReferences::ReferenceOf(const NetNode* node) const {
  const Pad* pad = GetNodeRealPad(node);
  if (!pad || !pad->Owner || IsProxyPad(pad)) return {};
  return MakeSafeName(GetComponentDesignatorText(pad->Owner)) + "-" + PinName(pad);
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
