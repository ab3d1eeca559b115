// follow_cursor.cpp: how objects follow the cursor.
#include "edit/follow_cursor.h"

#include <cmath>

#include "boarddb/component.h"
#include "boarddb/polygon.h"
#include "boarddb/undo.h"
#include "common/messages.h"
#include "platform/windows.h"
#include "view/draw_state.h"
#include "view/interrupts.h"
#include "view/location.h"
#include "view/point_input.h"
#include "view/redraw.h"

namespace kdx {

// Serves the interactive moves with a picture in exclusive-or, a cursor range that keeps it on the
// board, the status text and the lock checks. The band paints through PaintDrawn, which takes no
// arguments and so finds its figure through the static pointer `current`. Before a move, a caller
// asks GripAt and then CursorRangeOf, in this order, as the first may shift the location that the
// second reads.
const MovingFigure::Drawn* MovingFigure::current = nullptr;

namespace {

// What lies under a figure must be up to date before it is drawn. Keys that come meanwhile are for the command.
int UpdatePicture() {
  const UninterruptedRepaints whole;
  if (BoardWindow* window = ViewWindow()) window->PaintNow();
  return GetCurrentLayer();
}

}  // namespace

// Members are built as drawn_, current_, band_ and destroyed in reverse, so `current` stays valid
// as long as the band can call PaintDrawn. UpdatePicture runs while drawn_ is built, hence before
// there is a band.
MovingFigure::MovingFigure(std::function<void()> paint)
    : drawn_{std::move(paint), UpdatePicture()}, current_(current, &drawn_), band_(PaintDrawn) {}

// A picture in exclusive-or vanishes when it is painted again exactly alike. So the stored layer
// is used, not one that was chosen since.
void MovingFigure::PaintDrawn() {
  const ValueScope layer(CurrentBoard->CurrentLayer, current->Layer);
  current->Paint();
}

// With the cursor at 150 and a box from 100 to 300, the range is 50 to maxCoordinate - 150: there
// the box touches 0 or maxCoordinate. The sums need 64 bits.
WorldBox CursorRangeOf(const WorldBox& box) {
  const std::int64_t x = GetLocationX(), y = GetLocationY();
  return {ToLength(x - box.X1), ToLength(y - box.Y1), ToLength(x + maxCoordinate - box.X2),
          ToLength(y + maxCoordinate - box.Y2)};
}

int TrackCursorWithin(const WorldBox& range) {
  const double grid = GetSnapGrid();
  // Rounds inwards, on a grid that counts from the origin: with origin 10 and grid 25, a lower
  // edge of 40 becomes 60, and an upper edge of 40 becomes 35.
  const auto up = [&](Length edge, Length origin) {
    return ToLength(origin + std::ceil((double(edge) - origin) / grid) * grid);
  };
  const auto down = [&](Length edge, Length origin) {
    return ToLength(origin + std::floor((double(edge) - origin) / grid) * grid);
  };
  return TrackCursor(up(range.X1, GetOriginX()), up(range.Y1, GetOriginY()), down(range.X2, GetOriginX()),
                     down(range.Y2, GetOriginY()));
}

WorldPoint GripAt(Length x, Length y) {
  if (Options->SnapToCentre) {
    SetLocationAndScroll(x, y);
    return {};
  }
  return {x - GetLocationX(), y - GetLocationY()};
}

Real GetRotationStep() { return IsShiftDown() ? -Options->RotationStep : Options->RotationStep; }

void ShowMoveStatus(const PrimitiveHeader* moved, int text) {
  SetStatusMessage(NetNameOrNoNet(GetNetOnBoard(moved)) + ", " + OwnerNameOrFree(GetOwnerComponent(moved)) + ", " +
                   GetMessageText(text));
}

std::string NetNameOrNoNet(const Net* net) { return net ? net->Name : "No Net"; }

std::string OwnerNameOrFree(const Component* owner) {
  return owner ? GetComponentDesignatorText(owner) : "Free Primitive";
}

void TakeBackStep() {
  const UndoGroup* const step = GetUndoGroups();
  // When the open step has recorded nothing, Undo would reach an older one.
  if (!step || FirstWithChanges(step) != step) return;
  Undo();
  // Otherwise Redo could bring back the move that was given up.
  ClearRedoStack();
}

bool MayBeMoved(const PrimitiveHeader* primitive) {
  // The tests end at the first refusal, so the user gets one answer: polygon, then the primitive's
  // own lock, then that of its component.
  if (IsLinked(PolygonOf(primitive))) return Beep(), false;  // it goes with its polygon
  if (IsLocked(primitive)) {
    ShowPrimitiveLockedMessage();
    return false;
  }
  const Component* owner = GetOwnerComponent(primitive);
  if (!ArePrimitivesLocked(owner)) return true;
  ShowComponentPrimitivesLockedMessage();
  RedrawComponent(owner);
  return false;
}

}  // namespace kdx
