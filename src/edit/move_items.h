// move_items.h: moving single primitives with the mouse, with the copper that hangs on them.
// Each command opens a step of the history, follows the cursor until Enter or Escape, and leaves the board as it was on
// Escape.
#pragma once

#include "boarddb/records.h"

namespace kdx {

void MoveArc(Arc* arc);
void MoveTrack(Track* track);
void DragTrackEnd(Track* track);  // that next to the cursor
void MovePad(Pad* pad);
void MoveVia(Via* via);
void MoveFill(Fill* fill);  // or its edges that lie under the cursor
void MoveString(TextString* text);

void SnapLastClickToGrid();  // the location, for commands at the last click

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
