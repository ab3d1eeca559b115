// rectangle_picker.cpp: picks a rectangle with a rubber band.
#include "view/rectangle_picker.h"

#include <cmath>

#include "boarddb/board.h"
#include "common/messages.h"
#include "common/progress.h"
#include "common/status_line.h"
#include "view/draw_state.h"
#include "view/point_input.h"
#include "view/rubber_bands.h"
#include "view/shapes.h"

namespace kdx {
namespace {

// Lets the user open a rectangle from a fixed point to the moving location and returns it as a
// world box. The public functions differ only in the shape function they hand to Pick, which turns
// the two points into a box; Pick does the prompting, tracking and retrying. The box under way is
// kept at file level because a rubber band painter is a plain function without arguments. It may
// change only while the band is off the picture.
WorldBox picked;

void DrawPickRectangle() {
  SetDrawMode(HighlightMode);
  SelectLayerColour(SelectionLayer);
  DrawWorldFocusRect(picked.X1, picked.Y1, picked.X2, picked.Y2);
}

template <class Shape>
std::optional<WorldBox> Pick(std::string_view firstPrompt, std::string_view secondPrompt, Shape shape) {
  SetStatusMessage(firstPrompt);
  const int first = WaitForEnterOrEscape();
  ClearStatusMessage();
  if (first == KeyEscape) return {};
  const WorldPoint from = GetLocationXY();
  // A box without area starts this loop again: the first point stays and only the second is asked
  // anew.
  for (;;) {
    picked = {from.X, from.Y, from.X, from.Y};
    int key;
    {
      // The inner scope takes the frame off the picture before the result is judged or a message
      // appears.
      RubberBand band(DrawPickRectangle);
      SetStatusMessage(secondPrompt);
      do {
        key = TrackCursor();
        const WorldBox next = shape(from, GetLocationXY());
        // Around erases with the old corners before they change; assigning directly would leave
        // the old frame behind.
        if (next != picked) band.Around([&] { picked = next; });
      } while (!IsEnterOrEscape(key));
      ClearStatusMessage();
    }
    if (key == KeyEscape) return {};
    if (picked.X1 != picked.X2 && picked.Y1 != picked.Y2) return NormaliseBox(picked);
    ShowEmptyRectangleMessage();
  }
}

struct Offset {
  double x, y;
};

// The offset of the smallest frame with the proportions of the window that holds both points.
Offset InProportion(WorldPoint from, WorldPoint to) {
  const Canvas& canvas = ViewCanvas();
  // A canvas without size counts as square, which avoids a division by zero.
  const double aspect = canvas.Width() > 0 && canvas.Height() > 0 ? double(canvas.Width()) / canvas.Height() : 1;
  const double dx = double(to.X) - from.X, dy = double(to.Y) - from.Y;
  double width = std::abs(dx), height = std::abs(dy);
  // With an aspect of 2, distances 100 and 30 give 100 by 50, while 100 and 80 give 160 by 80.
  if (height * aspect < width)
    height = width / aspect;
  else
    width = height * aspect;
  return {dx < 0 ? -width : width, dy < 0 ? -height : height};
}

}  // namespace

std::optional<WorldBox> PickRectangle(std::string_view firstPrompt, std::string_view secondPrompt) {
  return Pick(firstPrompt, secondPrompt, [](WorldPoint from, WorldPoint to) {
    return WorldBox{from.X, from.Y, to.X, to.Y};
  });
}

std::optional<WorldBox> PickZoomWindowByCorners(std::string_view firstPrompt, std::string_view secondPrompt) {
  return Pick(firstPrompt, secondPrompt, [](WorldPoint from, WorldPoint to) {
    const Offset offset = InProportion(from, to);
    return WorldBox{from.X, from.Y, ToLength(from.X + offset.x), ToLength(from.Y + offset.y)};
  });
}

std::optional<WorldBox> PickZoomWindowByCentre(std::string_view firstPrompt, std::string_view secondPrompt) {
  return Pick(firstPrompt, secondPrompt, [](WorldPoint from, WorldPoint to) {
    const Offset offset = InProportion(from, to);
    const double x = std::abs(offset.x), y = std::abs(offset.y);
    return WorldBox{ToLength(from.X - x), ToLength(from.Y - y), ToLength(from.X + x), ToLength(from.Y + y)};
  });
}

}  // namespace kdx
