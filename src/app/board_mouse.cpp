// board_mouse.cpp: the location follows the mouse; clicks with a key held are shortcuts for commands.
#include "app/board_mouse.h"

#include "app/dispatcher.h"
#include "boarddb/board.h"
#include "common/options.h"
#include "view/location.h"

namespace kdx {

namespace {

// Commands.
constexpr int deleteItem = 87, breakTrack = 48, moveItem = 194, selectItem = 313, changeItem = 59;

// Both keys together are tested before either alone, or Control with Shift would count as Shift. 0
// stands for a plain click.
int ClickCommand(const InputEvent& event) {
  if (event.control && event.shift) return breakTrack;
  if (event.shift) return selectItem;
  if (event.control) return moveItem;
  return IsKeyDown(KeyDelete) ? deleteItem : 0;
}

}  // namespace

void UseBoardMouse(const InputEvent& event) {
  // Kept between calls, because a double click goes back to the place of the release before it.
  static WorldPoint clicked;
  if (event.kind == InputEvent::Move) {
    const bool drags = event.button == InputEvent::Left || event.button == InputEvent::Right;
    // Moves are handled even while the board is busy; the test for that below holds back clicks
    // only.
    if (drags || Options->LockCursor) SetLocationFromMouse();
  } else if (IsBoardBusy()) {
    return;
  } else if (event.kind == InputEvent::Release && event.button == InputEvent::Left) {
    clicked = MouseToWorld();
    SetLocationAndScroll(clicked.X, clicked.Y);
    // The location is set first, so that the command starts from the place clicked.
    if (const int command = ClickCommand(event)) StartCommand(command);
  } else if (event.kind == InputEvent::DoubleClick && event.button == InputEvent::Left && ClickCommand(event) == 0) {
    SetLocationAndScroll(clicked.X, clicked.Y);
    StartCommand(changeItem);
  }
}

}  // namespace kdx
