// place_fills.cpp: placing fills with the mouse. The fill at the cursor is FillDefaults.
#include "edit/place_fills.h"

#include "boarddb/constructors.h"
#include "boarddb/templates.h"
#include "boarddb/undo.h"
#include "clearance/current_net.h"
#include "common/texts.h"
#include "edit/change_items.h"
#include "edit/changed_objects.h"
#include "edit/follow_cursor.h"
#include "edit/net_choice.h"
#include "view/painter.h"
#include "view/point_input.h"

namespace kdx {

// Lets the user span a rectangle and makes a fill of it. DragFillRectangle picks the net at the
// first corner, then keeps FillDefaults in step with the cursor as the figure on screen;
// CreateFill builds the fill from the returned corners and gives it the current net. The commands
// hold the net scope around both, since the net must last from one to the other.
bool DragFillRectangle(WorldBox& corners) {
  const MessageScope message;
  SetStatusMessage(GetMessageText(129));
  if (WaitForEnterOrEscape() == KeyEscape) return false;
  SetCurrentNet(GetNetUnderCursor(true));

  const WorldPoint first = GetLocationXY();
  const auto reach = [&](int key) {
    if (key == KeyTab && Options->TabPopsDialog) ChangeDefaults(FillDefaults);
    FillDefaults.X1 = first.X;
    FillDefaults.Y1 = first.Y;
    FillDefaults.X2 = GetLocationX();
    FillDefaults.Y2 = GetLocationY();
    FillDefaults.Layer = static_cast<std::int16_t>(GetCurrentLayer());
  };
  FillDefaults.Status = 0;
  // Sets corners and layer before the figure exists, so that it doesn't start with those of the
  // previous fill.
  reach(0);
  SetStatusMessage(GetMessageText(369));
  MovingFigure figure([] { HighlightFill(&FillDefaults); });
  const bool accepted = FollowCursor(figure, {0, 0, maxCoordinate, maxCoordinate}, reach);
  // Escape at the second corner still returns true: CreateFill turns the empty box down, and the
  // repeating command goes on with the next first corner.
  corners = accepted ? WorldBox{first.X, first.Y, GetLocationX(), GetLocationY()} : WorldBox{};
  return true;
}

void CreateFill(const WorldBox& corners) {
  // A box without width or height, such as from 10, 10 to 10, 50, makes no fill and opens no undo
  // step.
  if (corners.X1 == corners.X2 || corners.Y1 == corners.Y2) return Beep();
  BeginUndoGroup("Place Fill");
  Fill* const fill = NewDefaultFill(corners.X1, corners.Y1, corners.X2, corners.Y2);
  if (!fill) return;
  SetPrimitiveStatus(fill, 0);
  SetNet(fill, GetCurrentNet());
  FinishPlacing(fill);
}

void PlaceFillsCommand() {
  BeginUndoGroup("Place Fills");
  const CurrentNetScope netBefore;
  for (WorldBox corners; !OperationAborted && DragFillRectangle(corners);) CreateFill(corners);
}

void PlaceFillCommand() {
  const CurrentNetScope netBefore;
  WorldBox corners;
  if (DragFillRectangle(corners)) CreateFill(corners);
}

}  // namespace kdx
