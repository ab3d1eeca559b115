// netlist_pins.cpp: gives each node of a netlist a pad of its own.
#include "netlist/netlist_pins.h"

#include <algorithm>
#include <set>
#include <unordered_map>

#include "boarddb/component.h"
#include "boarddb/lists.h"
#include "boarddb/net.h"
#include "boarddb/walks.h"
#include "common/kept_names.h"
#include "common/progress.h"

namespace kdx {

namespace {

struct PinUse {
  NetlistPin* Pin;
  const NetlistFile::NetBlock* Net;
};

// Of several with one designator the one with most pins on nets is meant.
std::unordered_map<std::string, Component*> ListByDesignator() {
  const auto countPins = [](const Component* component) {
    int count = 0;
    for (const Pad* pad = component->Pads; pad; pad = NextPad(pad)) count += GetNetOnBoard(pad) != nullptr;
    return count;
  };
  std::unordered_map<std::string, Component*> components;
  ForEachComponent([&](Component* component) {
    Component*& known = components.try_emplace(GetComponentDesignatorText(component), component).first->second;
    if (known != component && countPins(component) >= countPins(known)) known = component;
  });
  return components;
}

// Names that fit whole count first; else longer ones that all are the same. Whether any was left out.
bool LeaveOutLonger(const Pad* pad, std::vector<PinUse>& uses) {
  const auto longer =
      std::stable_partition(uses.begin(), uses.end(), [&](const PinUse& use) { return use.Pin->PinName == pad->Name; });
  std::set<std::string_view> names;
  for (auto use = longer; use != uses.end(); ++use) names.insert(use->Pin->PinName);
  if (longer == uses.begin() && names.size() < 2) return false;
  for (auto use = longer; use != uses.end(); ++use) use->Pin->Pad = nullptr;
  uses.erase(longer, uses.end());
  return !names.empty();
}

bool AreOfSeveralNets(const std::vector<PinUse>& uses) {
  return std::ranges::any_of(uses, [&](const PinUse& use) { return use.Net != uses[0].Net; });
}

// All pads are on the first net. What is left of `uses` has a pad each. Answers the names of the nets when there are
// others.
std::string TakeWhole(const std::vector<Pad*>& pads, std::vector<PinUse>& uses) {
  const NetlistFile::NetBlock* const net = uses[0].Net;
  std::string others;
  std::size_t given = 0;
  std::erase_if(uses, [&](const PinUse& use) {
    if (use.Net != net) others += ", " + use.Net->Name;
    use.Pin->IsTaken = use.Net != net || given == pads.size();
    if (!use.Pin->IsTaken) use.Pin->Pad = pads[given++];
    return use.Pin->IsTaken;
  });
  return others.empty() ? others : net->Name + others;
}

// For lines of several nets that name pads alike. Where there is a line for each pad, as files give pads whose names
// were cut, or where the nets have such pads now, each line gets one: that of its net, else in the order of the pads.
// `isSure` is false when it was the order. False when the lines mean one pin.
bool TellApart(std::vector<Pad*> pads, std::vector<PinUse> uses, bool& isSure) {
  const bool oneEach = pads.size() == uses.size();
  std::vector<std::pair<NetlistPin*, Pad*>> found;
  std::erase_if(uses, [&](const PinUse& use) {
    const auto own = std::ranges::find_if(
        pads, [&](const Pad* pad) { return IsKeptName(GetNetName(GetNetOnBoard(pad)), use.Net->Name, netNameLength); });
    if (own == pads.end()) return false;
    found.emplace_back(use.Pin, *own);
    pads.erase(own);
    return true;
  });
  isSure = uses.empty();
  if (!isSure && !oneEach) return false;
  for (const auto& [pin, pad] : found) pin->Pad = pad;
  for (std::size_t n = 0; n < uses.size(); ++n) uses[n].Pin->Pad = pads[n];
  return true;
}

}  // namespace

NetlistPins FindNetlistPins(const NetlistFile& netlist) {
  NetlistPins pins;
  const std::unordered_map<std::string, Component*> meant = ListByDesignator();
  const auto resolve = [&](const std::string& line) {
    PumpMessages();
    NetlistPin pin;
    pin.Text = netlist.NodeText(line);
    static_cast<ResolvedNode&>(pin) = ResolveNetNode(pin.Text);
    const auto twin = pin.Component ? meant.find(GetComponentDesignatorText(pin.Component)) : meant.end();
    if (twin != meant.end() && twin->second != pin.Component)
      pin.Pad = FindPadOfComponentByWholeName(pin.Component = twin->second, pin.PinName);
    return pin;
  };
  BuildDesignatorIndex();
  for (const NetlistFile::Part& part : netlist.Parts) ReserveDesignator(part.Designator);
  for (const NetlistFile::NetBlock& net : netlist.Nets)
    for (const std::string& line : net.Nodes) ReserveDesignator(resolve(line).Designator);

  std::vector<Pad*> found;  // the first of each name
  std::unordered_map<const Pad*, std::vector<PinUse>> uses;
  for (const NetlistFile::NetBlock& net : netlist.Nets) {
    std::vector<NetlistPin>& ofNet = pins.OfNets.emplace_back();
    for (const std::string& line : net.Nodes) ofNet.push_back(resolve(line));
    for (NetlistPin& pin : ofNet) {
      if (!pin.Pad) continue;
      std::vector<PinUse>& ofPad = uses[pin.Pad];
      if (ofPad.empty()) found.push_back(pin.Pad);
      ofPad.push_back({&pin, &net});
    }
  }
  std::vector<std::pair<std::size_t, NetlistPin>> further;
  for (Pad* pad : found) {
    std::vector<PinUse>& ofPad = uses[pad];
    const bool wereCut = LeaveOutLonger(pad, ofPad) || MayBeCutNumber(pad->Name, padNameLength);
    if (ofPad.empty()) continue;
    const std::vector<Pad*> pads = FindPadsNamed(pad->Name, pad);
    if (bool isSure; pads.size() > 1 && AreOfSeveralNets(ofPad) && TellApart(pads, ofPad, isSure)) {
      if (!isSure) pins.Alike.push_back(ofPad[0].Pin->Text);
      continue;
    }
    const NetlistPin first = *ofPad[0].Pin;
    const std::size_t net = std::size_t(ofPad[0].Net - netlist.Nets.data());
    if (const std::string others = TakeWhole(pads, ofPad); !others.empty())
      pins.InSeveralNets.push_back(first.Text + ": " + others);
    if (wereCut && pads.size() > ofPad.size()) {
      pins.Alike.push_back(first.Text);
      continue;
    }
    for (std::size_t n = ofPad.size(); n < pads.size(); ++n) further.emplace_back(net, first).second.Pad = pads[n];
  }
  for (auto& [net, pin] : further) pins.OfNets[net].push_back(std::move(pin));
  return pins;
}

}  // namespace kdx
