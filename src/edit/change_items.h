// change_items.h: changes single objects in their property dialogs, and what the user wants changed with them.
#pragma once

#include "boarddb/records.h"

namespace kdx {

// Within the open undo group. An object that is being placed or dragged is changed where it is.
void ChangeTrack(Track* track);
void ChangeVia(Via* via);
void ChangePad(Pad* pad);
void ChangeFill(Fill* fill);
void ChangeArc(Arc* arc);
void ChangeString(TextString* text);

// The same for the values that the next object of a kind is placed with (templates.h). The dialog begins with the
// current layer, width, via or text size, and what the user chooses there becomes current. False on Cancel.
template <class T>
bool ChangeDefaults(T& defaults);

}  // namespace kdx
