// track_corner.cpp: where the next segment bends between its start and the cursor.
#include "edit/track_corner.h"

#include <cmath>
#include <cstdlib>

#include "boarddb/arc.h"
#include "boarddb/board.h"

namespace kdx {

TrackPlacementState trackPlacement;

namespace {

// The quarter circle that leaves the leg start along one axis and meets the second leg without a bend.
CornerArc ArcOfFirstLeg(const TrackPlacementState& s, Length locationX) {
  const bool left = s.CornerX < s.LegStartX, below = s.CornerY < s.LegStartY;
  const auto arc = [](Length x, Length y, Length radius, int start) {
    return CornerArc{x, y, std::abs(radius), start, start + 90};
  };
  if (s.CornerX == locationX)  // the second leg runs along Y
    return arc(s.LegStartX, s.CornerY, s.CornerX - s.LegStartX, left ? (below ? 90 : 180) : (below ? 0 : 270));
  return arc(s.CornerX, s.LegStartY, s.CornerY - s.LegStartY, left ? (below ? 270 : 0) : (below ? 180 : 90));
}

}  // namespace

void ComputeTrackCorner() {
  TrackPlacementState& s = trackPlacement;
  const Length x = GetLocationX(), y = GetLocationY();
  const int mode = Options->CornerMode;
  s.Arc = {};
  s.CornerX = x;
  s.CornerY = y;
  if (mode == AnyAngleCorner) return;

  const double dx = double(x) - s.LegStartX, dy = double(y) - s.LegStartY;
  const double slope = dx == 0 ? 99 : dy / dx, steepness = std::abs(slope);
  if (steepness < 0.5) {  // along X first
    s.CornerY = s.LegStartY;
    return;
  }
  if (steepness > 2) {  // along Y first
    s.CornerX = s.LegStartX;
    return;
  }
  if (mode == RightAngleCorner) {
    steepness <= 1 ? s.CornerX = s.LegStartX : s.CornerY = s.LegStartY;
  } else if (steepness <= 1) {  // a diagonal, then along X
    s.CornerX = ToLength(s.LegStartX + (slope > 0 ? dy : -dy));
  } else {  // a diagonal, then along Y
    s.CornerY = ToLength(s.LegStartY + (slope > 0 ? dx : -dx));
  }
  if (mode == ArcCorner) s.Arc = ArcOfFirstLeg(s, x);
  if (s.Arc.Radius > maxArcRadius) s.Arc = {};
}

Arc MakeCornerArc(Length width) {
  const CornerArc& corner = trackPlacement.Arc;
  Arc image;
  image.X = corner.CentreX;
  image.Y = corner.CentreY;
  image.Radius = corner.Radius;
  image.StartAngle = corner.StartAngle;
  image.EndAngle = corner.EndAngle;
  image.Width = width;
  image.Layer = static_cast<std::int16_t>(GetCurrentLayer());
  return image;
}

void TakeDrawnValues() {
  TrackPlacementState& s = trackPlacement;
  s.DrawnCornerX = s.CornerX;
  s.DrawnCornerY = s.CornerY;
  s.DrawnCursorX = GetLocationX();
  s.DrawnCursorY = GetLocationY();
  s.DrawnArc = s.Arc;
  s.DrawnLayer = GetCurrentLayer();
  s.DrawnWidth = Options->CurrentTrackWidth;
}

}  // namespace kdx
