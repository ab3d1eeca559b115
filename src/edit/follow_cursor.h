// follow_cursor.h: how objects follow the cursor: their picture, their way, and what the status line says meanwhile.
#pragma once

#include <functional>
#include <string>

#include "boarddb/board.h"
#include "common/options.h"
#include "common/progress.h"
#include "platform/input.h"
#include "view/rubber_bands.h"

namespace kdx {

// The picture of what moves, in exclusive-or, as long as this lives; one at a time. It is always drawn as on the layer
// that was the current one when it was last changed.
class MovingFigure {
 public:
  explicit MovingFigure(std::function<void()> paint);

  template <class Change>
  void Around(Change change) {
    band_.Around([&] {
      change();
      drawn_.Layer = GetCurrentLayer();
    });
  }

 private:
  struct Drawn {
    std::function<void()> Paint;
    int Layer;
  };
  static void PaintDrawn();
  static const Drawn* current;

  Drawn drawn_;
  const ValueScope<const Drawn*> current_;
  RubberBand band_;
};

// The cursor's range in which a box that goes with it stays on the board.
WorldBox CursorRangeOf(const WorldBox& box);

// TrackCursor on the grid points within the range: what lies beside the grid can't leave the board either.
int TrackCursorWithin(const WorldBox& range);

// Lets `step` bring the objects to the cursor after each key or move, until Enter (true) or Escape (false).
template <class Step>
bool FollowCursor(MovingFigure& figure, const WorldBox& range, Step step) {
  for (;;) {
    const int key = TrackCursorWithin(range);
    figure.Around([&] { step(key); });
    if (IsEnterOrEscape(key)) return key == KeyEnter;
  }
}

// What a command says on the status line goes when this ends.
struct MessageScope {
  MessageScope() = default;
  ~MessageScope() { ClearStatusMessage(); }
  MessageScope(const MessageScope&) = delete;
  MessageScope& operator=(const MessageScope&) = delete;
};

// The same for moves: no automatic backup runs while objects are off their lists.
class MoveScope {
  const MessageScope message_{};
  const ValueScope<bool> work_{Options->WorkInProgress, true};
};

// The way from the location to a point that the cursor holds. With the option SnapToCentre the location jumps there.
WorldPoint GripAt(Length x, Length y);

// Degrees of one press of Space, backwards with Shift.
Real GetRotationStep();

// Net and owner of what is moved, and text `text`.
void ShowMoveStatus(const PrimitiveHeader* moved, int text);
std::string NetNameOrNoNet(const Net* net);
std::string OwnerNameOrFree(const Component* owner);

// After Escape: takes back what the open step of the history has recorded on the way, as if it had never been.
void TakeBackStep();

// Whether a primitive may be moved, or taken apart. Says so when it is locked, or all primitives of its component are.
// No piece of a pour moves alone.
bool MayBeMoved(const PrimitiveHeader* primitive);

}  // namespace kdx
