// move_copper.cpp: moving tracks, their ends and arcs; the copper that hangs on them comes along.
#include "boarddb/extents.h"
#include "boarddb/track.h"
#include "edit/drag_set.h"
#include "edit/follow_cursor.h"
#include "edit/move_items.h"
#include "geometry/distances.h"
#include "view/location.h"
#include "view/point_input.h"

namespace kdx {

namespace {

// Brings the drag set to the cursor until Enter (true) or Escape. `box` and all that moves stay on the board.
bool DragAlong(const PrimitiveHeader* moved, WorldBox box, int text) {
  // The attached copper narrows the range too. With the cursor at 500 and a box from 400 to 600,
  // the upper limit is maxCoordinate - 100; a part located at 900 lowers it to maxCoordinate -
  // 400.
  for (const DraggedPart& part : dragSet.Parts) {
    const WorldPoint at = GetPartLocation(part);
    box = UnionBox(box, {at.X, at.Y, at.X, at.Y});
  }
  ShowMoveStatus(moved, text);
  MovingFigure figure(HighlightDragSet);
  return FollowCursor(figure, CursorRangeOf(box), [](int) {
    // Shifts by the last cursor movement instead of setting positions, so the parts keep their
    // distances to the cursor and to one another.
    const WorldPoint delta = GetLastMoveDelta();
    TranslateDragSet(delta.X, delta.Y);
  });
}

// Goes by the click, not the location, which may have been snapped since. At equal distances the
// second end is taken.
bool IsFirstEndNearer(const Track& track) {
  const auto [x, y] = LastClick;
  return Distance(x, y, track.X1, track.Y1) < Distance(x, y, track.X2, track.Y2);
}

// By how much a point must move to lie on the grid.
WorldPoint WayToGrid(Length x, Length y) {
  // With origin 10 and grid 25, a point at 47 is 37 from the origin, rounds to 25 and gives -12:
  // it lands on 35.
  const auto way = [](Length at, Length origin) {
    const Length fromOrigin = ToLength(std::int64_t{at} - origin);
    return ToLength(RoundToSnapGrid(fromOrigin) - fromOrigin);
  };
  return {way(x, GetOriginX()), way(y, GetOriginY())};
}

}  // namespace

void MoveArc(Arc* arc) {
  RunMove(arc, "Move Arc", [&] {
    if (Options->SnapToCentre) SetLocationAndScroll(arc->X, arc->Y);
    Attach(arc);
    // What touches the ends must be collected while it is still on the board's lists, so before
    // TakeAttachedOffBoard.
    CollectAttachedAt(arc->StartX, arc->StartY, GetCurrentLayer());
    CollectAttachedAt(arc->EndX, arc->EndY, GetCurrentLayer());
    TakeAttachedOffBoard();
    return DragAlong(arc, GetArcIndexBox(arc), 225);
  });
}

void MoveTrack(Track* track) {
  RunMove(track, "Move Track", [&] {
    // Both ends are attached as parts of their own, so a shift of the drag set moves the whole
    // track.
    Attach(track, FirstEndAttachedFlag);
    Attach(track, SecondEndAttachedFlag);
    CollectAttachedAt(track->X1, track->Y1, GetCurrentLayer());
    CollectAttachedAt(track->X2, track->Y2, GetCurrentLayer());
    TakeAttachedOffBoard();
    if (Options->SnapToCentre) {
      const bool first = IsFirstEndNearer(*track);
      const WorldPoint way = first ? WayToGrid(track->X1, track->Y1) : WayToGrid(track->X2, track->Y2);
      // Follows TakeAttachedOffBoard, since it changes the records. A horizontal track shifts in Y
      // alone and a vertical one in X alone: just enough to put its line on the grid.
      TranslateDragSet(IsTrackHorizontal(track) ? 0 : way.X, IsTrackVertical(track) ? 0 : way.Y);
    }
    return DragAlong(track, GetTrackIndexBox(track), 231);
  });
}

void DragTrackEnd(Track* track) {
  RunMove(track, "Drag End", [&] {
    const bool first = IsFirstEndNearer(*track);
    const WorldPoint end = first ? WorldPoint{track->X1, track->Y1} : WorldPoint{track->X2, track->Y2};
    // The cursor goes to the end itself, so there is no grip to keep.
    SetLocationAndScroll(end.X, end.Y);
    Attach(track, first ? FirstEndAttachedFlag : SecondEndAttachedFlag);
    CollectAttachedAt(end.X, end.Y, GetCurrentLayer());
    TakeAttachedOffBoard();
    if (Options->SnapToCentre) {
      const WorldPoint way = WayToGrid(end.X, end.Y);
      TranslateDragSet(way.X, way.Y);
    }
    // The fixed end sets no limit: the box is the dragged end with half the width around it, 10 to
    // each side at a width of 20.
    return DragAlong(track, GrowBox({end.X, end.Y, end.X, end.Y}, track->Width / 2), 82);
  });
}

}  // namespace kdx
