// net_choice.h: nets and connections by a click, by name or from a list.
#pragma once

#include <string>

#include "boarddb/records.h"

namespace kdx {

struct PickedLine {
  kdx::Net* Net = nullptr;
  kdx::Connection* Connection = nullptr;
};

// The unrouted, shown connection nearest to the last click, at most so many pixels away. On a pad only those of its net
// count, and those that end there come first.
PickedLine FindConnectionAt(int pixels = 20);

// That of the pad at the last click; beside pads that of the line or the copper under the pointer, else of the nearest
// line, else of whatever can be picked there.
Net* FindNetAtClick();

// These are true when a point was given.
bool PromptSelectConnection(PickedLine& line);
bool PromptSelectConnectionLoop(Net*& net);  // asks until there is a net; false on Escape

// At the location, for what is placed there. `through`: of what the point lies on exactly, on the current layer;
// otherwise of whatever can be picked there.
Net* GetNetUnderCursor(bool through);
std::string GetNetNameAtCursor();  // at the last click; empty where there is none

bool ChooseNetFromList(std::string& name);
// The net that was typed. One that only begins alike is it when the user says so; so is one that is written in other
// letters, where the name may be meant for a new net.
Net* FindTypedNet(const std::string& name, bool mayCreate);
bool PromptForNet(Net*& net);
bool PromptForNetOrCreate(Net*& net);  // with an undo record for a new one

// Shows the net of each item that the user clicks.
void IdentifyCommand();

}  // namespace kdx
