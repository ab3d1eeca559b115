// alignment.h: how a component that is being moved keeps in line with another one, the master.
#pragma once

#include "boarddb/records.h"
#include "edit/prompts.h"

namespace kdx {

// The axis on which the reference point is locked, if any. It stays so after a move; the commands that align components
// set the master and clear all this at their end.
struct ComponentAlignment {
  Component* Master = nullptr;
  bool AlignX = false, AlignY = false;
  Length AlignedX = 0, AlignedY = 0;
};
extern ComponentAlignment componentAlignment;

// Locks the component to that side or centre line of the master's box. Without a master nothing changes.
void SetAlignToMasterMode(const Component* component, AlignmentSide side);

}  // namespace kdx
