// move_selection.cpp: moving, mirroring, turning and exporting what is selected.
#include "boarddb/board.h"
#include "boarddb/extents.h"
#include "boarddb/flags.h"
#include "boarddb/transform.h"
#include "boarddb/undo.h"
#include "boarddb/walks.h"
#include "clearance/sweeps.h"
#include "common/cursor.h"
#include "common/file_dialogs.h"
#include "common/messages.h"
#include "common/progress.h"
#include "common/value_prompts.h"
#include "edit/changed_objects.h"
#include "edit/clipboard_commands.h"
#include "edit/paste_outline.h"
#include "edit/prompts.h"
#include "edit/selection.h"
#include "edit/turned_polygons.h"
#include "files/text_board.h"
#include "platform/input.h"

namespace kdx {
namespace {

void ForEachSelected(Procedure<PrimitiveHeader> procedure) {
  const auto visit = [&](PrimitiveHeader* primitive) {
    if (IsPrimitiveSelected(primitive)) procedure(primitive);
  };
  ForEachFreePrimitive(visit);
  ForEachComponent(visit);
}

bool SelectionHasNoLocked() {
  bool locked = false;
  ForEachSelected([&](PrimitiveHeader* primitive) { locked |= IsLocked(primitive); });
  return !locked;
}

// The box of the selection, when it may be moved.
std::optional<WorldBox> MovableSelection() {
  const std::optional<WorldBox> box = ComputeSelectionExtents();
  if (!box) {
    ShowNothingSelectedMessage();
    return {};
  }
  if (!SelectionHasNoLocked()) {
    ShowSelectionLockedMessage();
    return {};
  }
  return MayTakeSelection() ? box : std::nullopt;
}

bool DoCentresStayOnBoard() {
  bool stay = true;
  ForEachArc([&](const Arc* arc) { stay &= !IsPrimitiveSelected(arc) || DoesCentreStayOnBoard(arc); });
  return stay;
}

// Moves it as `reference` comes to lie at its new place.
void TransformSelection(WorldPoint reference, const PastePlace& place) {
  const BusyCursor busy;
  SetPasteTransform(reference, place);
  if (!DoCentresStayOnBoard()) return Beep();
  {
    const UndoRecordingScope recording;
    RotateSelection();
  }
  MarkBoardModified();
  PumpMessages();
  if (TakeBackStoppedWork()) return;
  PourTurnedPolygons(place.Angle);
}

}  // namespace

void MoveSelectionCommand() {
  const auto box = MovableSelection();
  if (!box || !PromptReferencePoint()) return;
  const WorldPoint reference = GetLocationXY();
  if (const auto place = PlacePasteOutline(*box, reference)) TransformSelection(reference, *place);
}

void FlipSelectionCommand() {
  const auto box = MovableSelection();
  if (!box) return;
  // About the exact middle of the box, which may lie between two units: the selection stays where it is.
  // What hangs over the board's edge, such as a long text, comes in, or the rest would go out on the other side.
  const WorldPoint centre{MiddleOf(*box).X, box->Y1};
  const std::int64_t inside = ShiftIntoArea(box->X1, box->X2);
  const PastePlace place{{ToLength(inside + box->X1 + box->X2 - centre.X), centre.Y}, 0, true};
  TransformSelection(centre, place);
}

void RotateSelectionCommand() {
  const auto box = MovableSelection();
  double angle = 0;
  if (!box || !EnterRotationAngle(angle) || angle == 0 || angle == 360 || !PromptReferencePoint()) return;
  const WorldPoint centre = GetLocationXY();
  const PastePlace place{centre, angle};
  FitsOnBoard(*box, centre, place) ? TransformSelection(centre, place) : Beep();
}

void ExportSelectionCommand() {
  if (!ComputeSelectionExtents()) return ShowNothingSelectedMessage();
  if (!MayTakeSelection()) return;
  std::string name = "*.PCB";
  if (AskExportSelectionFileName(name)) WriteTextBoardPrimitivesOnly(name);
}

}  // namespace kdx
