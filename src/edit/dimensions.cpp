// dimensions.cpp: draws the distance of two points, or the coordinates of one, on the board.
#include "edit/dimensions.h"

#include <cmath>

#include "boarddb/board.h"
#include "boarddb/constructors.h"
#include "boarddb/extents.h"
#include "boarddb/templates.h"
#include "boarddb/undo.h"
#include "boarddb/view_lengths.h"
#include "common/options.h"
#include "common/progress.h"
#include "common/status_line.h"
#include "common/strings.h"
#include "common/texts.h"
#include "edit/changed_objects.h"
#include "edit/follow_cursor.h"
#include "edit/prompts.h"
#include "edit/setting_popups.h"
#include "geometry/angles.h"
#include "geometry/distances.h"
#include "view/draw_state.h"
#include "view/location.h"
#include "view/shapes.h"

namespace kdx {
namespace {

// Not on the board yet.
TextString* NewLabelString(WorldPoint at, std::string_view text) {
  // Starts from the template, so fields not set here keep its values. The box is computed at once,
  // since Dimension::Place reads the size of the text from it before the text has its final place.
  TextString image = StringTemplate;
  image.X = at.X;
  image.Y = at.Y;
  image.Text = CutText(text, 254);
  image.Font = static_cast<std::int16_t>(Options->CurrentFont);
  image.Height = Options->CurrentStringHeight;
  image.Layer = static_cast<std::int16_t>(GetCurrentLayer());
  TextString* const string = NewString(image);
  UpdateStringBox(string);
  return string;
}

// The string goes on the board here, so position, rotation and box must be final.
void PlaceLabel(TextString* string) {
  AddString(string);
  FinishPlacing(string);
}

// False when no track was made. PlaceCoordinate stops on that; Dimension::Place goes on with its
// other lines.
bool PlaceLine(WorldPoint from, WorldPoint to) {
  Track* const track = NewDefaultTrack(from.X, from.Y, to.X, to.Y);
  if (track) FinishPlacing(track);
  return track;
}

// A dimension is drawn as if it ran to the right from the start.
class Dimension {
 public:
  // Equal X is decided without AngleOfPoint: 90 when the end has the greater Y, else 270, also for
  // two equal points. From (100, 100) to (100, 400) the length is 300 and the angle 90.
  Dimension(WorldPoint start, WorldPoint end)
      : start_(start),
        end_(end),
        length_(ToLength(std::nearbyint(Distance(start.X, start.Y, end.X, end.Y)))),
        angle_(start.X != end.X  ? AngleOfPoint(end.X, end.Y, start.X, start.Y)
               : end.Y > start.Y ? 90
                                 : 270) {}

  // The text is made first because its size decides the layout; without it nothing is drawn. A
  // slanted length is in general no multiple of the grid, so only lines along an axis use the
  // snapped format.
  void Place() const {
    const bool upright = start_.X == end_.X || start_.Y == end_.Y;
    TextString* const text =
        NewLabelString(start_, upright ? FormatSnappedCoordinate(length_) : FormatViewLength(length_));
    if (!text) return;
    const double width = double(text->BoxX2) - text->BoxX1, height = double(text->BoxY2) - text->BoxY1;
    const double gap = Mil(10), grid = GetSnapGrid(), length = length_;

    // The pieces of the line beside the text; outside the two points where there is no room.
    double piece = std::trunc((length - (width + 2 * gap)) / 2);
    // In mils, with length 1000, text width 200 and grid 25, piece is (1000 - 220) / 2 = 390: the
    // line runs from 0 to 390 and from 610 to 1000. With length 240 it would be 10, less than 50,
    // so it becomes -75 and the line runs outwards from both points.
    if (piece < 2 * grid) piece = -std::nearbyint(3 * grid);
    // The tips stay on the two points; the sign of piece puts the legs inside or outside of them.
    const double arrow = piece >= 0 ? height : -height, half = std::trunc(height / 3);
    PlaceLine(start_, At(piece, 0));
    PlaceLine(end_, At(length - piece, 0));
    for (const double side : {half, -half}) PlaceLine(start_, At(arrow, side));
    for (const double side : {half, -half}) PlaceLine(end_, At(length - arrow, side));
    for (const double x : {0.0, length}) PlaceLine(At(x, grid), At(x, -grid));

    // Half the height below the line centres the text on it. In the example above the text starts
    // at 400, or at 10 for length 240. With length 150 it does not fit between the points: it
    // starts at (150 - 200) / 2 = -25 and goes below the line and the end bars.
    const double middle = -std::trunc(height / 2);
    const WorldPoint at = piece > 0                   ? At(piece + gap, middle)
                          : width + 2 * gap <= length ? At(gap, middle)
                                                      : At(std::trunc((length - width) / 2), -(height + grid + gap));
    text->X = at.X;
    text->Y = at.Y;
    // The box still belongs to the unturned text at the start point, so it is computed again
    // below.
    text->Rotation = std::nearbyint(angle_);
    UpdateStringBox(text);
    PlaceLabel(text);
  }

 private:
  // Takes x along the dimension and y across it, both from the start. With the start at (100, 100)
  // and angle 90, At(50, 0) is (100, 150). The sum is made in 64 bits and then clamped, so pieces
  // outside the points end at the edge of the area.
  WorldPoint At(double x, double y) const {
    const WorldPoint turned =
        MirrorThenRotatePoint(ToLength(std::nearbyint(x)), ToLength(std::nearbyint(y)), angle_, false);
    return {ClampToArea(std::int64_t{start_.X} + turned.X), ClampToArea(std::int64_t{start_.Y} + turned.Y)};
  }

  const WorldPoint start_, end_;
  const Length length_;
  const Real angle_;
};

void PlaceDimension() {
  const WorldPoint start = GetLocationXY();
  WorldPoint end = start;
  Length width = Options->CurrentTrackWidth;
  SetStatusMessage(GetMessageText(370));
  bool placed;
  {
    // The block ends the moving figure before the dimension is put on the board; `placed` outlives
    // it.
    MovingFigure line([&] {
      SetDrawMode(HighlightMode);
      SelectLayerColour(SelectionLayer);
      DrawTrackOutline(start.X, start.Y, end.X, end.Y, width);
    });
    placed = FollowCursor(line, {0, 0, maxCoordinate, maxCoordinate}, [&](int key) {
      // Tab can change the width, so it is read again below. The figure draws from these locals
      // and follows each change.
      if (key == KeyTab) TrackWidthPopupCommand();
      end = GetLocationXY();
      width = Options->CurrentTrackWidth;
    });
  }
  ClearStatusMessage();
  if (placed) Dimension(start, end).Place();
}

void PlaceCoordinate() {
  const WorldPoint at = GetLocationXY();
  // Adds in double, rounds once and clamps, so a cross near the edge is cut short there.
  const auto beside = [&](double dx, double dy) {
    return WorldPoint{ClampToArea(std::llrint(at.X + dx)), ClampToArea(std::llrint(at.Y + dy))};
  };
  const double grid = GetSnapGrid();
  // A cross reaching one grid step to each side. When one track fails, neither the rest nor the
  // label is placed.
  if (!PlaceLine(beside(-grid, 0), beside(grid, 0)) || !PlaceLine(beside(0, -grid), beside(0, grid))) return;
  // Measured from the origin: the point (1200, 700) with the origin at (1000, 500) gives 200 and
  // 200.
  const std::string text = FormatSnappedCoordinate(ToLength(std::int64_t{at.X} - GetOriginX())) + "," +
                           FormatSnappedCoordinate(ToLength(std::int64_t{at.Y} - GetOriginY()));
  if (TextString* label = NewLabelString(beside(grid, 0), text)) PlaceLabel(label);
}

}  // namespace

void PlaceDimensionCommand() {
  BeginUndoGroup("Place Dimension");
  while (!OperationAborted && GetLocation(GetMessageText(130), SnapGridPopupCommand)) PlaceDimension();
}

void PlaceCoordinateCommand() {
  BeginUndoGroup("Place Coordinate");
  while (!OperationAborted && PromptReferencePoint()) PlaceCoordinate();
}

}  // namespace kdx
