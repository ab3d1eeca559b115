// paste_outline.cpp: lets the user place a box that stands for a part of a board.
#include "edit/paste_outline.h"

#include <algorithm>

#include "boarddb/board.h"
#include "common/status_line.h"
#include "common/texts.h"
#include "edit/follow_cursor.h"
#include "geometry/angles.h"
#include "platform/input.h"
#include "view/draw_state.h"
#include "view/shapes.h"

namespace kdx {
namespace {

// Lets the user drag, mirror and turn a box, and returns the place where it was put down.
// TurnedCorners gives the corners relative to the reference point, and OvershootOf measures how
// far they leave the board from a given point. PlacePasteOutline moves the place back by that
// amount at each step, and FitsOnBoard repeats the measurement at the end.
WorldCorners TurnedCorners(const WorldBox& box, WorldPoint reference, const PastePlace& place) {
  const auto turn = [&](Length x, Length y) {
    return MirrorThenRotatePoint(x - reference.X, y - reference.Y, place.Angle, place.Mirror);
  };
  return {turn(box.X1, box.Y1), turn(box.X2, box.Y1), turn(box.X2, box.Y2), turn(box.X1, box.Y2)};
}

// How far the corners go beyond the board when they start from `at`; negative to the left and below.
struct Overshoot {
  std::int64_t X, Y;
};

Overshoot OvershootOf(const WorldCorners& corners, WorldPoint at) {
  const auto beyond = [&](Length WorldPoint::*axis) {
    const auto [low, high] = std::minmax({corners[0].*axis, corners[1].*axis, corners[2].*axis, corners[3].*axis});
    // The overshoot is the shift needed to come back, with its sign reversed: 40 units beyond the
    // left edge need a shift of 40 and give -40.
    return -ShiftIntoArea(std::int64_t{at.*axis} + low, std::int64_t{at.*axis} + high);
  };
  return {beyond(&WorldPoint::X), beyond(&WorldPoint::Y)};
}

}  // namespace

bool FitsOnBoard(const WorldBox& box, WorldPoint reference, const PastePlace& place) {
  const auto [x, y] = OvershootOf(TurnedCorners(box, reference, place), place.Reference);
  return x == 0 && y == 0;
}

std::optional<PastePlace> PlacePasteOutline(const WorldBox& box, WorldPoint reference) {
  PastePlace place;
  WorldCorners corners;
  const auto follow = [&] {
    corners = TurnedCorners(box, reference, place);
    const WorldPoint at = GetLocationXY();
    const Overshoot over = OvershootOf(corners, at);
    // With the cursor at 100 and an overshoot of -40 the reference goes to 140, which puts the box
    // just inside.
    place.Reference = {ToLength(at.X - over.X), ToLength(at.Y - over.Y)};
    // Until here the corners are relative to the reference; the outline is drawn from board
    // coordinates.
    for (WorldPoint& corner : corners)
      corner = {ToLength(std::int64_t{corner.X} + place.Reference.X),
                ToLength(std::int64_t{corner.Y} + place.Reference.Y)};
  };
  // Fills the corners before the figure can be drawn for the first time.
  follow();
  SetStatusMessage(GetMessageText(308));
  MovingFigure outline([&] {
    SetDrawMode(HighlightMode);
    SelectLayerColour(SelectionLayer);
    DrawWorldPolygonOutline(corners);
  });
  // The cursor may go anywhere on the board, since the box is held back by `follow` and not by the
  // cursor.
  const bool placed = FollowCursor(outline, {0, 0, maxCoordinate, maxCoordinate}, [&](int key) {
    if (key == 'X') place.Mirror = !place.Mirror;
    if (key == 'Y') {
      place.Mirror = !place.Mirror;
      place.Angle = NormaliseTurn(place.Angle + 180);
    }
    if (key == KeySpace) place.Angle = NormaliseTurn(place.Angle + GetRotationStep());
    follow();
  });
  ClearStatusMessage();
  if (!placed) return std::nullopt;
  if (FitsOnBoard(box, reference, place)) return place;
  Beep();  // turned like this it is larger than the board area
  return std::nullopt;
}

}  // namespace kdx
