// move_items.h: moving single primitives with the mouse, with the copper that hangs on them.
// Each command opens a step of the history, follows the cursor until Enter or Escape, and leaves the board as it was on
// Escape.
#pragma once

#include "boarddb/records.h"
#include "edit/picking.h"

namespace kdx {

// These move the picked item of their kind (picking.h).
void MoveArc();
void MoveTrack();
void DragTrackEnd();  // that next to the cursor
void MovePad();
void MoveVia();
void MoveFill();  // or its edges that lie under the cursor
void MoveString();
void MoveByPickCode(PickCode code);  // beeps when nothing was picked

bool PromptItemToMove(PickCode& code);  // false on Escape
void SnapLastClickToGrid();             // the location, for commands at the last click

// Follows the cursor with a text that is on no list. True on Enter. While `UndoRecordingOn` is set the change is
// recorded.
bool DragString(TextString* string);

// Until Escape: asks for items of a kind and moves each.
void MoveArcsCommand();
void MoveFillsCommand();
void MovePadsCommand();
void MoveStringsCommand();
void MoveViasCommand();
void MoveTracksCommand();
void DragTrackEndsCommand();
void MoveItemsCommand();

// The item under the last click.
void MoveArcCommand();
void MoveFillCommand();
void MovePadCommand();
void MoveStringCommand();
void MoveViaCommand();
void MoveTrackCommand();
void DragTrackEndCommand();
void MoveItemCommand();

}  // namespace kdx
