// move_commands.cpp: the commands that move primitives: what they ask for, or what lies under the last click.
#include "boarddb/undo.h"
#include "common/messages.h"
#include "edit/follow_cursor.h"
#include "edit/move_component.h"
#include "edit/move_items.h"
#include "edit/prompts.h"
#include "platform/input.h"
#include "view/location.h"
#include "view/point_input.h"

namespace kdx {

namespace {

template <class Item>
void MoveEach(std::string_view step, bool (*prompt)(), Item*& picked, void (*move)()) {
  BeginUndoGroup(step);
  while (!OperationAborted && prompt())
    if (picked) move();
}

template <class Item>
void MoveAtClick(void (*find)(), Item*& picked, void (*move)()) {
  find();
  SnapLastClickToGrid();
  picked ? move() : Beep();
}

}  // namespace

void SnapLastClickToGrid() {
  SetLocationX(LastClick.X);
  SetLocationY(LastClick.Y);
  SnapLocationToGrid();
}

bool PromptItemToMove(PickCode& code) {
  if (!GetLocation(GetMessageText(384), NoTabAction)) return false;
  code = PickItemForMove();
  return true;
}

void MoveByPickCode(PickCode code) {
  switch (code) {
    case PickCode::TrackEnd: return DragTrackEnd();
    case PickCode::Fill: return MoveFill();
    case PickCode::Pad: return MovePad();
    case PickCode::Via: return MoveVia();
    case PickCode::Track: return MoveTrack();
    case PickCode::String: return MoveString();
    case PickCode::Arc: return MoveArc();
    case PickCode::Component: {
      const UndoRecordingScope recording;
      MoveComponent();
      return;
    }
    case PickCode::Nothing: Beep();
  }
}

void MoveArcsCommand() { MoveEach("Move Arcs", PromptSelectArc, PickedArc, MoveArc); }
void MoveFillsCommand() { MoveEach("Move Fills", PromptSelectFill, PickedFill, MoveFill); }
void MovePadsCommand() { MoveEach("Move Pads", PromptSelectBoardPad, PickedPad, MovePad); }
void MoveStringsCommand() { MoveEach("Move Strings", PromptSelectAnyString, PickedString, MoveString); }
void MoveViasCommand() { MoveEach("Move Vias", PromptSelectVia, PickedVia, MoveVia); }
void MoveTracksCommand() { MoveEach("Move Tracks", PromptSelectTrack, PickedTrack, MoveTrack); }
void DragTrackEndsCommand() { MoveEach("Drag Ends", PromptSelectTrackForDrag, PickedTrack, DragTrackEnd); }

void MoveItemsCommand() {
  BeginUndoGroup("Move Items");
  for (PickCode code; !OperationAborted && PromptItemToMove(code);) MoveByPickCode(code);
}

void MoveArcCommand() { MoveAtClick(FindArcAtClick, PickedArc, MoveArc); }
void MoveFillCommand() { MoveAtClick(FindFillAtClick, PickedFill, MoveFill); }
void MovePadCommand() { MoveAtClick(FindBoardPadAtClick, PickedPad, MovePad); }
void MoveStringCommand() { MoveAtClick(FindStringAtClick, PickedString, MoveString); }
void MoveViaCommand() { MoveAtClick(FindViaAtClick, PickedVia, MoveVia); }
void MoveTrackCommand() { MoveAtClick(FindTrackAtClick, PickedTrack, MoveTrack); }
void DragTrackEndCommand() { MoveAtClick(FindTrackAtClick, PickedTrack, DragTrackEnd); }

void MoveItemCommand() {
  const PickCode code = PickItemForMove();
  SnapLastClickToGrid();
  MoveByPickCode(code);
}

}  // namespace kdx
