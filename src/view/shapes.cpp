// shapes.cpp: turns shapes of the board's world into figures of pixels.
#include "view/shapes.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "boarddb/board.h"
#include "common/strings.h"
#include "geometry/arcs.h"
#include "geometry/stroke_text.h"
#include "view/draw_state.h"
#include "view/layer_colours.h"
#include "view/view_transform.h"

namespace kdx {
namespace {

// Converts shapes given in world units to pixels and draws them on the canvas for the present draw
// mode. The public functions turn centres and corners into screen points and sizes into pixel
// lengths, then pick a canvas figure that still looks right at that size. Tracks, arcs, ovals and
// octagons are drawn as outlines in HighlightMode, which their filled versions check first. World
// Y grows upwards and screen y downwards, so offsets computed here are subtracted from the
// centre's y. Strings take the track path, as each of their strokes is handed to DrawTrackLine.
bool IsFullCircle(Real startAngle, Real endAngle) { return std::abs(endAngle - startAngle) >= 360; }

// Angles run counterclockwise on the screen: radius 10 at 90 degrees lands 10 pixels above the
// centre.
Pixel OnCircle(Pixel centre, double radius, Real angle) {
  const Point offset = PointOnCircle(0, 0, radius, angle);
  return {centre.x + ToLength(offset.X), centre.y - ToLength(offset.Y)};
}

// A line of no length, drawn with the pen width already set on the canvas, marks a single place as
// wide as the pen.
void Dot(Canvas& canvas, Pixel at) { canvas.Line(at.x, at.y, at.x, at.y); }

// The corners of a box cut off at 45 degrees, turned counterclockwise.
std::array<Pixel, 8> OctagonCorners(Pixel centre, int halfX, int halfY, Real rotation) {
  // The same cut on both axes gives the 45 degrees. Halves of 40 and 20 give a cut of 10, so the
  // first corners are (-30, 20), (30, 20) and (40, 10).
  const int cut = std::min(halfX, halfY) / 2;
  const std::array<Pixel, 8> offsets = {{{cut - halfX, halfY},
                                         {halfX - cut, halfY},
                                         {halfX, halfY - cut},
                                         {halfX, cut - halfY},
                                         {halfX - cut, -halfY},
                                         {cut - halfX, -halfY},
                                         {-halfX, cut - halfY},
                                         {-halfX, halfY - cut}}};
  // The point on the unit circle holds the cosine and sine of the rotation. At 90 degrees it is
  // (0, 1), which takes the offset (30, 20) to (-20, 30).
  const Point turn = PointOnCircle(0, 0, 1, rotation);
  std::array<Pixel, 8> corners;
  for (std::size_t i = 0; i < corners.size(); ++i)
    corners[i] = {centre.x + ToLength(offsets[i].x * turn.X - offsets[i].y * turn.Y),
                  centre.y - ToLength(offsets[i].x * turn.Y + offsets[i].y * turn.X)};
  return corners;
}

template <std::size_t count>
void ClosedLine(Canvas& canvas, const std::array<Pixel, count>& corners) {
  for (std::size_t i = 0; i < count; ++i) {
    const Pixel& from = corners[i];
    // The remainder leads from the last corner back to the first, which closes the figure.
    const Pixel& to = corners[(i + 1) % count];
    canvas.Line(from.x, from.y, to.x, to.y);
  }
}

std::array<Pixel, 4> ToPixels(const WorldCorners& corners) {
  std::array<Pixel, 4> pixels;
  std::transform(corners.begin(), corners.end(), pixels.begin(),
                 [](const WorldPoint& corner) { return WorldToScreenPoint(corner.X, corner.Y); });
  return pixels;
}

}  // namespace

void DrawTrackLine(Length x1, Length y1, Length x2, Length y2, Length width) {
  if (GetDrawMode() == HighlightMode) return DrawTrackOutline(x1, y1, x2, y2, width);
  const Pixel from = WorldToScreenPoint(x1, y1), to = WorldToScreenPoint(x2, y2);
  DrawingCanvas(WorldToScreenLength(width)).Line(from.x, from.y, to.x, to.y);
}

// Draws two parallel edges joined by a half circle around each end point.
void DrawTrackOutline(Length x1, Length y1, Length x2, Length y2, Length width) {
  const Pixel from = WorldToScreenPoint(x1, y1), to = WorldToScreenPoint(x2, y2);
  const int half = WorldToScreenLength(ToLength(width / 2.0));
  Canvas& canvas = DrawingCanvas();
  // So close together the two edges would run into each other, so one line stands for both.
  if (half <= 1) return canvas.Line(from.x, from.y, to.x, to.y);

  // Up is taken as from minus to because screen y grows downwards; the angle then fits those that
  // Arc and OnCircle use.
  const double right = double(to.x) - from.x, up = double(from.y) - to.y;
  const Real direction = std::atan2(up, right) * 180 / std::numbers::pi;
  // For a track running right the direction is 0, so this offset points straight up. The cap at
  // its end spans -90 to 90 and the one at its start 90 to 270. A track of no length also gets
  // direction 0, and its caps form a full circle.
  const Pixel side = OnCircle({}, half, direction + 90);
  canvas.Line(from.x + side.x, from.y + side.y, to.x + side.x, to.y + side.y);
  canvas.Line(from.x - side.x, from.y - side.y, to.x - side.x, to.y - side.y);
  canvas.Arc(to.x, to.y, half, direction - 90, direction + 90);
  canvas.Arc(from.x, from.y, half, direction + 90, direction + 270);
}

void DrawArcLine(Length x, Length y, Real startAngle, Real endAngle, Length radius, Length width) {
  if (GetDrawMode() == HighlightMode) return DrawWideArc(x, y, startAngle, endAngle, radius, width);
  const Pixel centre = WorldToScreenPoint(x, y);
  // The radius stays a fraction of pixels here and is not rounded as the width is.
  const double pixelRadius = radius * GetZoomScale();
  // However far the view is zoomed out, an arc keeps a pen of at least one pixel.
  const int pixelWidth = std::max(WorldToScreenLength(width), 1);
  Canvas& canvas = DrawingCanvas(pixelWidth);
  canvas.Arc(centre.x, centre.y, pixelRadius, startAngle, endAngle);
  // The dots mark the two ends of a wide arc. A thin pen hardly needs them, and a full circle has
  // no ends.
  if (pixelWidth < 3 || IsFullCircle(startAngle, endAngle)) return;
  Dot(canvas, OnCircle(centre, pixelRadius, startAngle));
  Dot(canvas, OnCircle(centre, pixelRadius, endAngle));
}

// Draws an outer and an inner edge half the width away from the centre line, and a full circle at
// each end of an open arc.
void DrawWideArc(Length x, Length y, Real startAngle, Real endAngle, Length radius, Length width) {
  const Pixel centre = WorldToScreenPoint(x, y);
  const double pixelRadius = radius * GetZoomScale();
  const int pixelWidth = WorldToScreenLength(width);
  Canvas& canvas = DrawingCanvas();
  // Below two pixels there is no room between the edges, so the centre line is drawn alone.
  if (pixelWidth < 2) return canvas.Arc(centre.x, centre.y, pixelRadius, startAngle, endAngle);
  const int half = pixelWidth / 2;
  canvas.Arc(centre.x, centre.y, pixelRadius + half, startAngle, endAngle);
  // When half the width reaches the centre, there is no inner edge: radius 3 with half 5 would
  // give -2.
  if (pixelRadius > half) canvas.Arc(centre.x, centre.y, pixelRadius - half, startAngle, endAngle);
  if (IsFullCircle(startAngle, endAngle)) return;
  for (const Real angle : {startAngle, endAngle}) {
    const Pixel end = OnCircle(centre, pixelRadius, angle);
    canvas.Arc(end.x, end.y, half, 0, 360);
  }
}

void DrawWorldRect(Length x1, Length y1, Length x2, Length y2) {
  const Pixel first = WorldToScreenPoint(x1, y1), second = WorldToScreenPoint(x2, y2);
  DrawingCanvas().Box(first.x, first.y, second.x, second.y);
}

void DrawWorldRectOutline(Length x1, Length y1, Length x2, Length y2) {
  const Pixel first = WorldToScreenPoint(x1, y1), second = WorldToScreenPoint(x2, y2);
  DrawingCanvas().BoxOutline(first.x, first.y, second.x, second.y);
}

void DrawWorldFocusRect(Length x1, Length y1, Length x2, Length y2) {
  const Pixel first = WorldToScreenPoint(x1, y1), second = WorldToScreenPoint(x2, y2);
  DrawingCanvas().DottedFrame(first.x, first.y, second.x, second.y);
}

void DrawWorldPolygon(const WorldCorners& corners) { DrawingCanvas().ConvexPolygon(ToPixels(corners)); }
void DrawWorldPolygonOutline(const WorldCorners& corners) { ClosedLine(DrawingCanvas(), ToPixels(corners)); }

void DrawWorldCircle(Length x, Length y, Length radius) {
  const Pixel centre = WorldToScreenPoint(x, y);
  const int r = WorldToScreenLength(radius);
  Canvas& canvas = DrawingCanvas();
  // Very small circles are put together by hand: below 1 a single spot, at 1 a small plus. The
  // spots lie above and below the span, so no pixel is drawn twice, which would undo it in an
  // exclusive-or mode.
  if (r > 1) return canvas.Ellipse(centre.x - r, centre.y - r, centre.x + r, centre.y + r);
  if (r < 1) return canvas.Spot(centre.x, centre.y);
  canvas.HorizontalSpan(centre.x - 1, centre.x + 1, centre.y);
  canvas.Spot(centre.x, centre.y - 1);
  canvas.Spot(centre.x, centre.y + 1);
}

void DrawWorldCircleOutline(Length x, Length y, Length radius) {
  const Pixel centre = WorldToScreenPoint(x, y);
  const int r = WorldToScreenLength(radius);
  Canvas& canvas = DrawingCanvas();
  if (r > 1) return canvas.Arc(centre.x, centre.y, r, 0, 360);
  if (r < 1) return canvas.Spot(centre.x, centre.y);
  // At radius 1 the four neighbours are set and the centre stays open, unlike in the filled
  // circle.
  canvas.Spot(centre.x - 1, centre.y);
  canvas.Spot(centre.x + 1, centre.y);
  canvas.Spot(centre.x, centre.y - 1);
  canvas.Spot(centre.x, centre.y + 1);
}

void DrawWorldOval(Length x, Length y, Length halfX, Length halfY) {
  if (GetDrawMode() == HighlightMode) return DrawWorldOvalOutline(x, y, halfX, halfY);
  const Pixel centre = WorldToScreenPoint(x, y);
  const int hx = WorldToScreenLength(halfX), hy = WorldToScreenLength(halfY);
  // From -h to h there are 2h + 1 pixels. Halves of 10 and 4 make a box of 21 by 9, and a corner
  // size of 9 rounds its short sides completely.
  DrawingCanvas().RoundBox(centre.x - hx, centre.y - hy, centre.x + hx, centre.y + hy, 2 * std::min(hx, hy) + 1);
}

void DrawWorldOvalOutline(Length x, Length y, Length halfX, Length halfY) {
  const Pixel centre = WorldToScreenPoint(x, y);
  const int hx = WorldToScreenLength(halfX), hy = WorldToScreenLength(halfY);
  Canvas& canvas = DrawingCanvas();
  // Equal halves in pixels make a circle, even if the world lengths differ slightly before
  // rounding.
  if (hx == hy) return canvas.Arc(centre.x, centre.y, hx, 0, 360);
  canvas.RoundBoxOutline(centre.x - hx, centre.y - hy, centre.x + hx, centre.y + hy, 2 * std::min(hx, hy) + 1);
}

void DrawOctagon(Length x, Length y, Length halfX, Length halfY, Real rotation) {
  if (GetDrawMode() == HighlightMode) return DrawOctagonOutline(x, y, halfX, halfY, rotation);
  DrawingCanvas().ConvexPolygon(
      OctagonCorners(WorldToScreenPoint(x, y), WorldToScreenLength(halfX), WorldToScreenLength(halfY), rotation));
}

void DrawOctagonOutline(Length x, Length y, Length halfX, Length halfY, Real rotation) {
  ClosedLine(DrawingCanvas(), OctagonCorners(WorldToScreenPoint(x, y), WorldToScreenLength(halfX),
                                             WorldToScreenLength(halfY), rotation));
}

void DrawHalfDisc(Length x, Length y, Length radius, bool leftHalf) {
  const Pixel centre = WorldToScreenPoint(x, y);
  const int r = WorldToScreenLength(radius);
  Canvas& canvas = DrawingCanvas();
  // Below one pixel there is no half to show, so both sides come down to the same spot.
  if (r < 1) return canvas.Spot(centre.x, centre.y);
  canvas.HalfEllipse(centre.x - r, centre.y - r, centre.x + r, centre.y + r, leftHalf);
}

void DrawCrossMark(Length x, Length y, Length radius) {
  const Pixel centre = WorldToScreenPoint(x, y);
  const int r = WorldToScreenLength(radius);
  Canvas& canvas = DrawingCanvas();
  canvas.Line(centre.x - r, centre.y - r, centre.x + r, centre.y + r);
  canvas.Line(centre.x - r, centre.y + r, centre.x + r, centre.y - r);
}

void DrawPlusMark(Length x, Length y, Length radius) {
  const Pixel centre = WorldToScreenPoint(x, y);
  const int r = WorldToScreenLength(radius);
  Canvas& canvas = DrawingCanvas();
  canvas.HorizontalSpan(centre.x - r, centre.x + r, centre.y);
  canvas.VerticalSpan(centre.x, centre.y - r, centre.y + r);
}

void DrawWorldDot(Length x, Length y) {
  const Pixel at = WorldToScreenPoint(x, y);
  DrawingCanvas().Spot(at.x, at.y);
}

// Fits a text into the box at a height of 6 to 12 pixels and draws it centred, or in EraseMode
// fills the area it takes up with background. The result is false for an empty text or one that
// would need a smaller height; nothing is drawn then.
bool DrawPadText(std::string_view text, const WorldBox& box) {
  constexpr int largest = 12, smallest = 6;  // pixels
  text = CutText(text, 80);
  if (text.empty()) return false;
  const PixelBox area = ScreenRectOfBox(box, 0);
  Canvas& canvas = ViewCanvas();
  // Gives the share of this height at which the text would fit, at most 1, and leaves the canvas
  // set to that height.
  const auto fits = [&](int height) {
    canvas.SetTextHeight(height);
    const Pixel size = canvas.TextSize(text);
    return std::min({1.0, double(area.Width()) / size.x, double(area.Height()) / size.y});
  };
  // A text 96 pixels wide at height 12, in a box 72 wide and high enough, gives 0.75 and so starts
  // at 9. Widths need not shrink evenly with the height, so each candidate is measured again and
  // lowered until it fits.
  int height = int(largest * fits(largest));
  while (height >= smallest && fits(height) < 1) --height;
  // Past this point the last measurement was made at the chosen height, so the canvas is already
  // set to it for the size and the text below.
  if (height < smallest) return false;

  // Shifted, not divided: halves go the same way on both sides of the view's edge, or scrolling would part a text.
  const Pixel centre{(area.left + area.right) >> 1, (area.top + area.bottom) >> 1}, size = canvas.TextSize(text);
  canvas.SetMode(PixelMode::Copy);
  // The erased area is measured from the same text at the same height, so erasing needs the text
  // and box that were used for drawing.
  if (GetDrawMode() == EraseMode) {
    canvas.SetColour(GetLayerColour(BackgroundLayer));
    canvas.Box(centre.x - size.x / 2, centre.y - size.y / 2, centre.x + size.x / 2, centre.y + size.y / 2);
  } else {
    canvas.SetColour(Rgb(0, 0, 0));
    canvas.Text(centre.x, centre.y, text, Rgb(255, 255, 255));
  }
  return true;
}

void DrawTextString(std::string_view text, Length x, Length y, Length height, Length lineWidth, Real rotation,
                    bool mirrored, int font) {
  // Strokes drawn as tracks follow the draw mode too, so a highlighted text consists of track
  // outlines.
  DrawStrokeText(text, x, y, height, lineWidth, rotation, mirrored, font, DrawTrackLine);
}

void DrawTextStringThin(std::string_view text, Length x, Length y, Length height, Length lineWidth, Real rotation,
                        bool mirrored, int font) {
  // The line width still goes to DrawStrokeText, but the callback ignores the width it receives
  // and passes 0. In HighlightMode each stroke then becomes a single line, as half of 0 is below
  // the limit for two edges.
  DrawStrokeText(text, x, y, height, lineWidth, rotation, mirrored, font,
                 [](Length x1, Length y1, Length x2, Length y2, Length) { DrawTrackLine(x1, y1, x2, y2, 0); });
}

}  // namespace kdx
