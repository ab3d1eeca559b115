// netlist_pins.cpp: gives each node of a netlist a pad of its own.
#include "netlist/netlist_pins.h"

#include <algorithm>
#include <set>
#include <unordered_map>

#include "boarddb/lists.h"
#include "boarddb/net.h"
#include "common/kept_names.h"

namespace kdx {

namespace {

struct PinUse {
  NetlistPin* Pin;
  const NetlistFile::NetBlock* Net;
};

std::vector<Pad*> PadsNamedAs(Pad* first) {
  std::vector<Pad*> pads;
  for (Pad* pad = first; pad; AdvancePad(pad))
    if (pad->Name == first->Name) pads.push_back(pad);
  return pads;
}

// A line each, in the order of the pads. False where nets share the name: each then gets the pad that it has now, and
// it was the order that told the others apart.
bool ShareOut(std::vector<Pad*> pads, std::vector<PinUse> uses) {
  const bool inOneNet =
      std::all_of(uses.begin(), uses.end(), [&](const PinUse& use) { return use.Net == uses[0].Net; });
  if (pads.size() > 1 && !inOneNet)
    std::erase_if(uses, [&](const PinUse& use) {
      const auto own = std::find_if(pads.begin(), pads.end(), [&](const Pad* pad) {
        return IsKeptName(GetNetName(GetNetOnBoard(pad)), use.Net->Name, netNameLength);
      });
      if (own == pads.end()) return false;
      use.Pin->Pad = *own;
      pads.erase(own);
      return true;
    });
  const bool isSure = pads.size() < 2 || inOneNet || uses.empty();
  for (std::size_t n = 0; n < uses.size(); ++n) {
    uses[n].Pin->IsTaken = n >= pads.size();
    if (n < pads.size()) uses[n].Pin->Pad = pads[n];
  }
  return isSure;
}

}  // namespace

NetlistPins FindNetlistPins(const NetlistFile& netlist) {
  NetlistPins pins;
  const auto resolve = [&](const std::string& line) {
    NetlistPin pin;
    pin.Text = netlist.NodeText(line);
    static_cast<ResolvedNode&>(pin) = ResolveNetNode(pin.Text);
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
  for (Pad* pad : found) {
    std::vector<PinUse>& ofPad = uses[pad];
    const auto isWhole = [&](const PinUse& use) { return use.Pin->PinName == pad->Name; };
    const auto longer = std::stable_partition(ofPad.begin(), ofPad.end(), isWhole);
    std::set<std::string_view> names;
    for (auto use = longer; use != ofPad.end(); ++use) names.insert(use->Pin->PinName);
    if (longer != ofPad.begin() || names.size() > 1) {
      for (auto use = longer; use != ofPad.end(); ++use) use->Pin->Pad = nullptr;
      ofPad.erase(longer, ofPad.end());
    }
    if (!ofPad.empty() && !ShareOut(PadsNamedAs(pad), ofPad)) pins.Alike.push_back(ofPad[0].Pin->Text);
  }
  return pins;
}

}  // namespace kdx
