// change_items.h: changes single objects in their property dialogs, and what the user wants changed with them.
#pragma once

#include "boarddb/records.h"

namespace kdx {

// These change the picked object of their kind (picking.h), within the open undo group. One that is being placed or
// dragged is changed where it is.
void ChangeTrack();
void ChangeVia();
void ChangePad();
void ChangeFill();
void ChangeArc();
void ChangeString();

// The same for the values that the next object of a kind is placed with (templates.h). The dialog begins with the
// current layer, width, via or text size, and what the user chooses there becomes current. False on Cancel.
template <class T>
bool ChangeDefaults(T& defaults);

}  // namespace kdx
