// lookups.h: components, pads, nets and nodes by name.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "boarddb/records.h"

namespace kdx {

// Null for an empty text and when there is no match. Designators are compared whole, first exactly, then without regard
// to case; so are the names of pads and nodes that the user gives, since the dialogs turn them into capitals.
Component* FindComponentByDesignator(std::string_view designator);
Component* FindComponentByExactDesignator(std::string_view designator);
bool DesignatorExists(std::string_view designator);

// `name` may be longer than what pads keep: it then means the one pad that begins so, and none of several. On a diode,
// whose pads are K and A, it may also be 1 or 2.
Pad* FindPadOfComponentByWholeName(const Component* component, std::string_view name);
std::vector<Pad*> FindPadsNamed(std::string_view name, Pad* first);  // in a list, from this one on
Pad* FindPadOfComponentByName(const Component* component, std::string_view name);
Pad* FindPadOfComponent(const Component* component, std::string_view name);  // without one: any pad, in any case
// Tells how the component lies: pin 1 or A1, without them the first by name, whatever order the records have.
const Pad* FindFirstPin(const Component* component);

struct ComponentPad {
  kdx::Component* Component = nullptr;
  kdx::Pad* Pad = nullptr;  // null when the component has no such pad
};
ComponentPad FindComponentPad(std::string_view designator, std::string_view padName);

Net* FindNetByName(std::string_view name);
void NumberNets();  // from 1, for lists of names; the pour settings, which name a net by its number, follow
// The net that is meant by a whole name, which may be longer than what nets keep. When `isSure` comes back false, only
// the beginning of the name tells.
Net* FindNetByWholeName(std::string_view name, bool* isSure = nullptr);
Net* FindNetInAnyCase(std::string_view name);           // when none has it exactly: as users type it
std::string NameForNewNet(std::string_view wholeName);  // with a mark when another net is kept alike
Net* FindNetByNumber(int number);

std::string FormatPinName(const Pad* pad);        // "U1-7"
std::string FormatNodeName(const NetNode* node);  // empty when the node has no component or pad
NetNode* FindNetNodeByName(std::string_view name, const Net* net);

}  // namespace kdx
