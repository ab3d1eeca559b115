// copper_strokes.cpp: an arc is a wire with many corners; a fill is hatched, within a fine border.
#include "shaperouter/copper_strokes.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "common/units.h"
#include "geometry/arcs.h"

namespace kdx {

namespace {

constexpr Length corner = Mil(0.1);    // how far the corners of an arc's wire may stand out
constexpr Length border = Mil(1);      // its ends are round: the finer, the sharper the corners of a fill
constexpr Length widestRow = Mil(50);  // between the round ends of two rows no via has room
constexpr Length borderInset = 3535;   // the round end of the border reaches the very corner of the fill

void AddPoint(CopperStroke& stroke, double x, double y) {
  const WorldPoint point{HoldToBoard(x), HoldToBoard(y)};
  if (stroke.Points.empty() || !(stroke.Points.back() == point)) stroke.Points.push_back(point);
}

void AddStroke(std::vector<CopperStroke>& strokes, CopperStroke stroke) {
  if (stroke.Points.size() > 1) strokes.push_back(std::move(stroke));
}

}  // namespace

std::vector<CopperStroke> StrokesOf(const Arc& arc) {
  const double radius = std::max<double>(arc.Radius, 1), sweep = arc.EndAngle - arc.StartAngle;
  const double turn = sweep < 0 ? sweep + 360 : sweep;
  const double most = 2 * std::acos(std::max(1 - corner / radius, 0.0)) * 180 / std::numbers::pi;
  const int steps = std::max(int(std::ceil(turn / most)), turn > 180 ? 3 : 1);
  // The middles of the edges lie as far within the arc as the corners beyond it.
  const double reach = radius * 2 / (1 + std::cos(turn / steps / 2 * std::numbers::pi / 180));
  CopperStroke stroke{arc.Width, {}};
  for (int n = 0; n <= steps; ++n) {
    const Point point = PointOnCircle(arc.X, arc.Y, reach, arc.StartAngle + turn * n / steps);
    AddPoint(stroke, point.X, point.Y);
  }
  std::vector<CopperStroke> strokes;
  AddStroke(strokes, std::move(stroke));
  return strokes;
}

std::vector<CopperStroke> StrokesOf(const Fill& fill) {
  const auto [x1, x2] = std::minmax(fill.X1, fill.X2);
  const auto [y1, y2] = std::minmax(fill.Y1, fill.Y2);
  const double sizeX = double(x2) - x1, sizeY = double(y2) - y1, across = std::min(sizeX, sizeY);
  std::vector<CopperStroke> strokes;
  const double inset = std::min<double>(borderInset, across / 4);
  const double left = x1 + inset, right = x2 - inset, low = y1 + inset, high = y2 - inset;
  for (const bool isFirst : {true, false}) {
    CopperStroke half{std::min(border, std::max(Length(across), 1)), {}};
    AddPoint(half, left, low);
    isFirst ? AddPoint(half, left, high) : AddPoint(half, right, low);
    AddPoint(half, right, high);
    AddStroke(strokes, std::move(half));
  }
  const int rows = std::max(int(std::ceil(across / widestRow)), 2);
  const double width = across / rows;
  for (int n = 0; n < rows; ++n) {
    CopperStroke row{std::max(Length(std::ceil(width)), 1), {}};
    const double middle = (n + 0.5) * width;
    const bool isLevel = sizeX >= sizeY;
    for (const double end : {width / 2, std::max(sizeX, sizeY) - width / 2})
      isLevel ? AddPoint(row, x1 + end, y1 + middle) : AddPoint(row, x1 + middle, y1 + end);
    AddStroke(strokes, std::move(row));
  }
  return strokes;
}

}  // namespace kdx
