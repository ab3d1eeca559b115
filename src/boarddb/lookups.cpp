// lookups.cpp: components, pads, nets and nodes by name.
#include "boarddb/lookups.h"

#include <tuple>

#include "boarddb/board.h"
#include "boarddb/comparisons.h"
#include "boarddb/component.h"
#include "boarddb/lists.h"
#include "boarddb/net.h"
#include "boarddb/pad.h"
#include "boarddb/settings.h"
#include "boarddb/text_string.h"
#include "common/kept_names.h"
#include "common/strings.h"
#include "geometry/distances.h"

namespace kdx {

namespace {

template <typename Test>
Component* FirstComponentWith(Test test) {
  // The first match in list order is returned, and the loop runs off the end to null when there is
  // none.
  Component* component = FirstComponent();
  while (component && !test(GetStringText(component->Designator))) AdvanceComponent(component);
  return component;
}

Pad* FirstPadNamed(Pad* pad, std::string_view name) {
  while (pad && pad->Name != name) AdvancePad(pad);
  return pad;
}

// Names of different length are told apart before any upper-case copy is made.
bool IsAlike(std::string_view a, std::string_view b) { return a.size() == b.size() && UpperCase(a) == UpperCase(b); }

Pad* FirstPadAlike(Pad* pad, std::string_view name) {
  while (pad && !IsAlike(pad->Name, name)) AdvancePad(pad);
  return pad;
}

// The other way to name the pins of a diode.
std::string_view DiodePinOfNumber(std::string_view name) { return name == "1" ? "K" : name == "2" ? "A" : ""; }

// Of parts with more pads, as two diodes in one, nobody knows which number is which.
bool IsDiode(const Component* component) {
  // The second pad must exist and have no successor, so the part has exactly two pads; K and A may
  // come in either order.
  const Pad *const one = component->Pads, *const other = one ? NextPad(one) : nullptr;
  return other && !NextPad(other) &&
         ((one->Name == "K" && other->Name == "A") || (one->Name == "A" && other->Name == "K"));
}

}  // namespace

Component* FindComponentByExactDesignator(std::string_view designator) {
  if (designator.empty()) return nullptr;
  return FirstComponentWith([&](std::string_view text) { return text == designator; });
}

Component* FindComponentByDesignator(std::string_view designator) {
  if (designator.empty()) return nullptr;
  // An exact match anywhere in the list goes before an earlier one in another case: with u1 ahead
  // of U1, asking for U1 gives U1.
  if (Component* component = FindComponentByExactDesignator(designator)) return component;
  return FirstComponentWith([&](std::string_view text) { return IsAlike(text, designator); });
}

bool DesignatorExists(std::string_view designator) { return FindComponentByDesignator(designator) != nullptr; }

Pad* FindPadOfComponentByName(const Component* component, std::string_view name) {
  // The empty name is turned away here because FirstPadNamed would match it with a pad that has no
  // name.
  return name.empty() ? nullptr : FirstPadNamed(FirstComponentPad(component), name);
}

std::vector<Pad*> FindPadsNamed(std::string_view name, Pad* first) {
  std::vector<Pad*> pads;
  for (Pad* pad = first; pad; AdvancePad(pad))
    if (pad->Name == name) pads.push_back(pad);
  return pads;
}

Pad* FindPadOfComponentByWholeName(const Component* component, std::string_view name) {
  if (!component) return nullptr;
  if (Pad* pad = FirstPadNamed(component->Pads, name)) return pad;
  // 1 becomes K and 2 becomes A. A part that passes IsDiode has both pads, so this search succeeds
  // and the shortened name below is not tried.
  if (const std::string_view pin = DiodePinOfNumber(name); !pin.empty() && IsDiode(component))
    return FirstPadNamed(component->Pads, pin);
  const std::string_view start = CutText(name, padNameLength);
  // A name that is not changed by cutting was already searched for above, so it is not tried
  // again.
  Pad* const pad = start == name ? nullptr : FirstPadNamed(component->Pads, start);
  // A second pad with the same shortened name makes the request ambiguous, and the answer is then
  // null rather than the first of them.
  return pad && !FirstPadNamed(static_cast<Pad*>(pad->Next), start) ? pad : nullptr;
}

const Pad* FindFirstPin(const Component* component) {
  if (!component) return nullptr;
  const std::string_view firstOfDiode = IsDiode(component) ? DiodePinOfNumber("1") : "";
  // Of pads with one name, as the legs of a socket, the one that lies nearest to the reference point.
  const auto rank = [&](const Pad* pad) {
    const DesignatorParts name = SplitDesignator(pad->Name);
    // Tuples compare from left to right: the class 0, 1 or 2 decides first, then the parts of the
    // name, and the distance only between pads that are equal in all of these.
    return std::tuple(pad->Name == firstOfDiode || pad->Name == "1" ? 0
                      : pad->Name == "A1"                           ? 1
                                                                    : 2,
                      name.Prefix, name.Number, name.Suffix, Distance(pad->X, pad->Y, component->X, component->Y));
  };
  const Pad* first = component->Pads;
  // Only a strictly lower rank replaces the choice, so on a full tie the earlier pad stays. A
  // component without pads gives null.
  for (const Pad* pad = first; pad; pad = NextPad(pad))
    if (rank(pad) < rank(first)) first = pad;
  return first;
}

Pad* FindPadOfComponent(const Component* component, std::string_view name) {
  if (component) return FirstPadNamed(FirstComponentPad(component), name);
  // The exact round covers the whole board before the round that ignores case begins, so an exact
  // match on a component goes before a merely similar pad on a layer. Within a round the layer
  // lists come first.
  for (const auto first : {FirstPadNamed, FirstPadAlike}) {
    for (int layer = 1; layer <= layerCount; ++layer)
      if (Pad* pad = first(FirstLayerPad(layer), name)) return pad;
    for (Component* each = FirstComponent(); each; AdvanceComponent(each))
      if (Pad* pad = first(each->Pads, name)) return pad;
  }
  return nullptr;
}

ComponentPad FindComponentPad(std::string_view designator, std::string_view padName) {
  Component* component = FindComponentByDesignator(designator);
  Pad* pad = FindPadOfComponentByWholeName(component, padName);
  // Case is ignored only after the stricter search has failed. The component is returned even
  // without a pad, so callers can tell which of the two was not found.
  return {component, pad ? pad : FirstPadAlike(FirstComponentPad(component), padName)};
}

Net* FindNetByName(std::string_view name) {
  // The list head is passed along so that only nets linked in the list of this board count, not
  // others that the name table still holds.
  return CurrentBoard ? CurrentBoard->Pools.NetsByName.Find(name, CurrentBoard->Nets) : nullptr;
}

Net* FindNetByWholeName(std::string_view name, bool* isSure) {
  Net* const net = FindByWholeName(name, netNameLength, [](const std::string& form) { return FindNetByName(form); });
  // The match is unsure only when the name was too long and the net has just its cut form. With a
  // limit of 5, ABCDEFG found as ABCDE would be unsure.
  if (isSure) *isSure = !net || net->Name == name || net->Name != CutText(name, netNameLength);
  return net;
}

Net* FindNetInAnyCase(std::string_view name) {
  Net* net = FindNetByWholeName(name);
  // An empty name stops here, since the scan below would take a net without a name for a match.
  if (net || name.empty()) return net;
  for (net = FirstNet(); net && !IsAlike(net->Name, name);) AdvanceNet(net);
  return net;
}

std::string NameForNewNet(std::string_view wholeName) {
  std::string name;
  for (const NameForm form : {NameForm::Cut, NameForm::Marked, NameForm::MarkedLong}) {
    name = KeptName(wholeName, form, netNameLength);
    // A name that is kept unchanged ends the search even if a net already has it; the marked forms
    // are tried only for names that had to be altered.
    if (name == wholeName || !FindNetByName(name)) break;
  }
  return name;
}

void NumberNets() {
  // The net must be looked up before the loop, while the old numbers still hold. If the settings
  // say 3 and that net becomes the first in the list, they say 1 afterwards.
  const Net* const poured = FindNetByNumber(GetPolygonPourSettings().NetIndex);
  int number = 0;
  for (Net* net = FirstNet(); net; AdvanceNet(net)) net->Number = ++number;
  GetPolygonPourSettings().NetIndex = poured ? poured->Number : 0;
}

Net* FindNetByNumber(int number) {
  // 0 means no net and is not searched for.
  Net* net = number ? FirstNet() : nullptr;
  while (net && net->Number != number) AdvanceNet(net);
  return net;
}

std::string FormatPinName(const Pad* pad) {
  return GetComponentDesignatorText(GetOwnerComponent(pad)) + "-" + GetPadName(pad);
}

std::string FormatNodeName(const NetNode* node) {
  const Pad* pad = GetNodePad(node);
  const Component* component = GetNodeComponent(node);
  return pad && component ? GetComponentDesignatorText(component) + "-" + pad->Name : std::string();
}

NetNode* FindNetNodeByName(std::string_view name, const Net* net) {
  // One pass serves both searches: the first node that differs only in case is remembered, and an
  // exact match further on still wins. An empty name is refused because nodes without component or
  // pad format as empty text.
  NetNode *alike = nullptr, *node = name.empty() ? nullptr : FirstNetNode(net);
  for (; node && FormatNodeName(node) != name; AdvanceNode(node))
    if (!alike && IsAlike(FormatNodeName(node), name)) alike = node;
  return node ? node : alike;
}

}  // namespace kdx
