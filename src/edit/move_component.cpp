// move_component.cpp: a component at the cursor.
#include "edit/move_component.h"

#include "boarddb/board.h"
#include "boarddb/lists.h"
#include "boarddb/placement.h"
#include "boarddb/slots.h"
#include "boarddb/transform.h"
#include "common/progress.h"
#include "edit/picking.h"
#include "view/painter.h"
#include "view/point_input.h"
#include "view/rubber_bands.h"

namespace kdx {

namespace {

Component* moving = nullptr;

void DrawMovingComponent() { HighlightComponent(moving); }

}  // namespace

bool MoveComponent() {
  moving = PickedComponent;
  if (!moving) return false;
  const Placement before = CopyPlacement(RecordKind::Component, moving);
  const WorldPoint offset{moving->X - GetLocationX(), moving->Y - GetLocationY()};
  UndrawRecord(moving);
  UnlinkComponent(moving);
  int key = 0;
  {
    RubberBand band(DrawMovingComponent);
    while (!IsEnterOrEscape(key = TrackCursor()))
      band.Around([&] { MoveComponentTo(moving, GetLocationX() + offset.X, GetLocationY() + offset.Y); });
  }
  if (key == KeyEscape) RestorePlacement(RecordKind::Component, moving, before);
  AddComponent(moving);
  RedrawRecord(moving);
  return key == KeyEnter;
}

}  // namespace kdx
