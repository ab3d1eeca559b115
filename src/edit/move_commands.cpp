// move_commands.cpp: the commands that move primitives: what they ask for, or what lies under the last click.
#include "boarddb/undo.h"
#include "common/progress.h"
#include "common/texts.h"
#include "edit/move_component.h"
#include "edit/move_items.h"
#include "edit/picking.h"
#include "edit/polygon_items.h"
#include "edit/prompts.h"
#include "platform/input.h"
#include "view/location.h"
#include "view/point_input.h"

namespace kdx {

namespace {

// Runs the move commands in two manners: the plural ones open a history step and ask for one
// object after another, the singular ones take what lies under the last click. MoveEach and
// MoveAtClick hold these two courses and get the search and the move as function pointers, so a
// command is just a pair of them. The commands for items of any kind use PickItemForMove instead,
// and MoveItem then chooses the move by the record's kind.
template <class Item>
void MoveEach(std::string_view step, bool (*prompt)(Item*&), void (*move)(Item*)) {
  BeginUndoGroup(step);
  // A prompt can succeed with a null item, when nothing was hit; the loop then asks again. It ends
  // when the prompt returns false or the operation is aborted.
  for (Item* item = nullptr; !OperationAborted && prompt(item);)
    if (item) move(item);
}

// Searches before the location is snapped, so that the hit is judged by the click and not by the
// grid point. The move itself starts from the snapped location. Without a hit it beeps.
template <class Item>
void MoveAtClick(Item* (*find)(), void (*move)(Item*)) {
  Item* const item = find();
  SnapLastClickToGrid();
  item ? move(item) : Beep();
}

// A track is moved whole, or by its end when the click was near that.
void MoveItem(PrimitiveHeader* item) {
  if (!item) return Beep();
  switch (item->Kind) {
    case RecordKind::Track: {
      auto* const track = static_cast<Track*>(item);
      return IsClickNearEnd(track) ? DragTrackEnd(track) : MoveTrack(track);
    }
    case RecordKind::Fill: return MoveFill(static_cast<Fill*>(item));
    case RecordKind::Pad: return MovePad(static_cast<Pad*>(item));
    case RecordKind::Via: return MoveVia(static_cast<Via*>(item));
    case RecordKind::String: return MoveString(static_cast<TextString*>(item));
    case RecordKind::Component: {
      // MoveComponent makes a history step only while recording is on, so it is switched on here,
      // as in the component commands.
      const UndoRecordingScope recording;
      MoveComponent(static_cast<Component*>(item));
      return;
    }
    case RecordKind::Polygon: return polygonItemSlots.Move(static_cast<Polygon*>(item));
    // Whatever has no case above is cast to an arc, so a further kind from PickItemForMove needs
    // its own case.
    default: return MoveArc(static_cast<Arc*>(item));
  }
}

}  // namespace

// Changes the location but not LastClick, which the track moves still read to tell which end was
// meant.
void SnapLastClickToGrid() {
  SetLocationX(LastClick.X);
  SetLocationY(LastClick.Y);
  SnapLocationToGrid();
}

void MoveArcsCommand() { MoveEach("Move Arcs", PromptSelectArc, MoveArc); }
void MoveFillsCommand() { MoveEach("Move Fills", PromptSelectFill, MoveFill); }
void MovePadsCommand() { MoveEach("Move Pads", PromptSelectBoardPad, MovePad); }
void MoveStringsCommand() { MoveEach("Move Strings", PromptSelectAnyString, MoveString); }
void MoveViasCommand() { MoveEach("Move Vias", PromptSelectVia, MoveVia); }
void MoveTracksCommand() { MoveEach("Move Tracks", PromptSelectTrack, MoveTrack); }
// Same prompt as for whole tracks; DragTrackEnd takes the end nearer to the click.
void DragTrackEndsCommand() { MoveEach("Drag Ends", PromptSelectTrack, DragTrackEnd); }

void MoveItemsCommand() {
  BeginUndoGroup("Move Items");
  while (!OperationAborted && GetLocation(GetMessageText(384), NoTabAction)) MoveItem(PickItemForMove());
}

void MoveArcCommand() { MoveAtClick(FindArcAtClick, MoveArc); }
void MoveFillCommand() { MoveAtClick(FindFillAtClick, MoveFill); }
void MovePadCommand() { MoveAtClick(FindBoardPadAtClick, MovePad); }
void MoveStringCommand() { MoveAtClick(FindStringAtClick, MoveString); }
void MoveViaCommand() { MoveAtClick(FindViaAtClick, MoveVia); }
void MoveTrackCommand() { MoveAtClick(FindTrackAtClick, MoveTrack); }
void DragTrackEndCommand() { MoveAtClick(FindTrackAtClick, DragTrackEnd); }

void MoveItemCommand() {
  // Picked before the snap, for the same reason as in MoveAtClick. MoveItem deals with null.
  PrimitiveHeader* const item = PickItemForMove();
  SnapLastClickToGrid();
  MoveItem(item);
}

}  // namespace kdx
