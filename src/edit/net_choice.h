// net_choice.h: nets and connections by a click, by name or from a list.
#pragma once

#include <string>

#include "boarddb/records.h"

namespace kdx {

struct PickedLine {
  kdx::Net* Net = nullptr;
  kdx::Connection* Connection = nullptr;
};

// The unrouted, shown connection nearest to the last click, at most 20 pixels away.
PickedLine FindConnectionAt();

// These are true when a point was given.
bool PromptSelectConnection(PickedLine& line);
bool PromptSelectConnectionLoop(Net*& net);  // asks until there is a net; false on Escape

// At the last click. `through`: of what the point lies on exactly, on the current layer; otherwise of whatever can be
// picked there.
Net* GetNetUnderCursor(bool through);
std::string GetNetNameAtCursor();

bool ChooseNetFromList(std::string& name);
bool PromptForNet(Net*& net);
bool PromptForNetOrCreate(Net*& net);  // with an undo record for a new one

// Shows the net of each item that the user clicks.
void IdentifyCommand();

}  // namespace kdx
