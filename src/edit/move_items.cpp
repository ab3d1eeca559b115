// move_items.cpp: moving a pad, via or fill alone.
#include "edit/move_items.h"

#include <cstdlib>

#include "boarddb/extents.h"
#include "boarddb/pad.h"
#include "boarddb/via.h"
#include "common/slots.h"
#include "edit/drag_set.h"
#include "edit/follow_cursor.h"
#include "platform/input.h"
#include "view/layer_steps.h"
#include "view/point_input.h"

namespace kdx {

// Moves a pad, via or fill without collecting the copper that touches it. Inside RunMove the
// object is attached to the drag set and taken off the board before the figure is made, so that
// the figure alone shows it. FollowCursor then changes the record itself at each step, and its
// result tells RunMove whether Enter or Escape ended the move. Pads and vias are placed at the
// cursor plus grip, while a fill shifts by cursor deltas, since its edges can move separately.
void MovePad(Pad* pad) {
  RunMove(pad, "Move Pad", [&] {
    const WorldPoint grip = GripAt(pad->X, pad->Y);
    Attach(pad);
    TakeAttachedOffBoard();
    ShowMoveStatus(pad, 229);
    MovingFigure figure(HighlightDragSet);
    return FollowCursor(figure, CursorRangeOf(GetPadIndexBox(pad)), [&](int key) {
      SetPadX(pad, ClampToArea(std::int64_t{GetLocationX()} + grip.X));
      SetPadY(pad, ClampToArea(std::int64_t{GetLocationY()} + grip.Y));
      if (key == KeySpace) SetPadRotation(pad, pad->Rotation + GetRotationStep());
    });
  });
}

void MoveVia(Via* via) {
  RunMove(via, "Move Via", [&] {
    const WorldPoint grip = GripAt(via->X, via->Y);
    Attach(via);
    TakeAttachedOffBoard();
    ShowMoveStatus(via, 232);
    MovingFigure figure(HighlightDragSet);
    return FollowCursor(figure, CursorRangeOf(GetViaIndexBox(via)), [&](int) {
      SetViaX(via, ClampToArea(std::int64_t{GetLocationX()} + grip.X));
      SetViaY(via, ClampToArea(std::int64_t{GetLocationY()} + grip.Y));
    });
  });
}

void MoveFill(Fill* fill) {
  RunMove(fill, "Move Fill", [&] {
    // The steps below give the fill the current layer, so that must start as the fill's own; a
    // layer change on the way then takes the fill along.
    ChangeCurrentLayer(fill->Layer);
    UpdateStatusLine();
    const auto isHit = [](Length edge, Length at) { return std::abs(std::int64_t{edge} - at) <= 10; };
    const Length x = GetLocationX(), y = GetLocationY();
    // Edges within 10 units of the cursor are dragged. For a fill from (100,200) to (500,400), the
    // cursor at (495,300) takes the right edge and at (497,405) the top right corner.
    bool left = isHit(fill->X1, x), right = isHit(fill->X2, x), bottom = isHit(fill->Y1, y), top = isHit(fill->Y2, y);
    WorldBox range{0, 0, maxCoordinate, maxCoordinate};
    // Away from the edges the whole fill moves, and its box limits the cursor. A dragged edge may
    // go anywhere on the board.
    if (!left && !right && !bottom && !top) {
      left = right = bottom = top = true;
      range = CursorRangeOf(GetFillIndexBox(fill));
    }
    Attach(fill);
    TakeAttachedOffBoard();
    ShowMoveStatus(fill, 228);
    MovingFigure figure(HighlightDragSet);
    return FollowCursor(figure, range, [&](int) {
      const WorldPoint delta = GetLastMoveDelta();
      const auto shift = [](Length& edge, Length by) { edge = ClampToArea(std::int64_t{edge} + by); };
      if (left) shift(fill->X1, delta.X);
      if (right) shift(fill->X2, delta.X);
      if (bottom) shift(fill->Y1, delta.Y);
      if (top) shift(fill->Y2, delta.Y);
      SetPrimitiveLayer(fill, GetCurrentLayer());
    });
  });
}

}  // namespace kdx
