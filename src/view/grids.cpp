// grids.cpp: draws the two visible grids.
#include <cmath>

#include "boarddb/board.h"
#include "common/options.h"
#include "view/painter.h"
#include "view/shapes.h"
#include "view/view_transform.h"

namespace kdx {
namespace {

// Draws each visible grid as lines or dots over the area being painted. DrawVisibleGrid drops
// grids that are hidden or too dense, then lets one GridAxis for each direction work out the
// positions from the relative origin.
constexpr int leastStep = 10;             // pixels
constexpr double metricPerUnit = 0.0254;  // in 1/10000 mm

// The lines of a grid along one axis, counted from the relative origin.
class GridAxis {
 public:
  // Metric steps are whole multiples of 0.025/10000 mm, so that rounding doesn't add up.
  GridAxis(Length origin, double step, bool imperial)
      : origin_(origin),
        step_(imperial ? step : std::nearbyint(step * metricPerUnit / 0.025) * 0.025 / metricPerUnit),
        imperial_(imperial) {}

  template <class Visit>
  void ForEachLine(Length from, Length to, Visit visit) const {
    // Whole line numbers inside the range: from -250 to 250 with origin 0 and step 100 they run
    // from -2 to 2. Multiplying the number by the step keeps errors from piling up.
    const double last = std::floor((double(to) - origin_) / step_);
    for (double line = std::ceil((double(from) - origin_) / step_); line <= last; ++line)
      visit(ToLength(origin_ + (imperial_ ? std::nearbyint(line * step_) : std::trunc(line * step_))));
  }

 private:
  Length origin_;
  double step_;
  bool imperial_;
};

void DrawVisibleGrid(int layer, double step, bool imperial) {
  // At a pixel ratio of 2 the lines must be 20 pixels apart. A step of 0 ends here too, before
  // GridAxis would divide by it.
  if (!IsLayerVisible(layer) || WorldToScreenLength(ToLength(step)) < leastStep * Canvas::PixelRatio()) return;
  const GridAxis columns(GetOriginX(), step, imperial), rows(GetOriginY(), step, imperial);
  const WorldBox paint{GetPaintMinX(), GetPaintMinY(), GetPaintMaxX(), GetPaintMaxY()};
  SetDrawMode(NormalMode);
  SelectLayerColour(layer);
  if (Options->DotGrid) {
    rows.ForEachLine(paint.Y1, paint.Y2,
                     [&](Length y) { columns.ForEachLine(paint.X1, paint.X2, [&](Length x) { DrawWorldDot(x, y); }); });
  } else {
    rows.ForEachLine(paint.Y1, paint.Y2, [&](Length y) { DrawTrackLine(paint.X1, y, paint.X2, y, 0); });
    columns.ForEachLine(paint.X1, paint.X2, [&](Length x) { DrawTrackLine(x, paint.Y1, x, paint.Y2, 0); });
  }
}

}  // namespace

void DrawVisibleGrids() {
  DrawVisibleGrid(VisibleGrid1Layer, GetVisibleGrid1(), IsVisibleGrid1Imperial());
  DrawVisibleGrid(VisibleGrid2Layer, GetVisibleGrid2(), IsVisibleGrid2Imperial());
}

}  // namespace kdx
