// track_lines.cpp: the lines that tracks lie on.
#include "router/track_lines.h"

#include <algorithm>
#include <numbers>
#include <utility>

#include "common/units.h"
#include "geometry/distances.h"
#include "netlist/net_utilities.h"
#include "router/router_copper.h"

namespace kdx {

// Turns tracks into lines, spans and points that can be compared. Tracks with equal results of
// LineOf share net, layer, width and line, so their spans from GetSpanOnLine can go together into
// MeasureCover. The other functions find ends and nearest points, rounded back to whole board
// units by ToLength.
std::optional<LineOfTracks> LineOf(const Track* track) {
  // Widened before subtracting, so that ends far apart don't overflow.
  const std::int64_t dx = std::int64_t{track->X2} - track->X1, dy = std::int64_t{track->Y2} - track->Y1;
  const std::int64_t x = track->X1, y = track->Y1;
  const auto line = [&](int slope, std::int64_t offset) {
    return LineOfTracks{track->Net, track->Layer, track->Width, slope, offset};
  };
  if (dx == 0 && dy == 0) return std::nullopt;
  if (dy == 0) return line(0, y);
  if (dx == 0) return line(1, x);
  // On a rising line y - x is the same everywhere: (10, 30) and (50, 70) both give 20. On a
  // falling one it is y + x.
  if (dx == dy) return line(2, y - x);
  if (dx == -dy) return line(3, y + x);
  return std::nullopt;
}

bool BeginsAtLowEnd(const Track* track) {
  return track->X1 != track->X2 ? track->X1 < track->X2 : track->Y1 < track->Y2;
}

// A slanting track is measured along X alone; MeasureCover makes up for it with the root of 2.
SpanOnLine GetSpanOnLine(const Track* track) {
  const bool isUpright = track->X1 == track->X2;
  const auto [low, high] = std::minmax({isUpright ? track->Y1 : track->X1, isUpright ? track->Y2 : track->X2});
  return {low, high};
}

// Sorted by their low ends, spans add only what reaches past the farthest end so far: 0 to 10, 5
// to 8 and 8 to 20 give 10 + 0 + 10 = 20.
double MeasureCover(const LineOfTracks& line, std::vector<SpanOnLine> spans) {
  std::sort(spans.begin(), spans.end());
  double covered = 0;
  for (std::size_t i = 0, reach = 0; i < spans.size(); ++i) {  // `reach`: the one that ends farthest so far
    // Without the test for 0 the first span would be compared with itself and add nothing.
    if (i == 0 || spans[i].Low >= spans[reach].High)
      covered += double(spans[i].High) - spans[i].Low;
    else
      covered += std::max(double(spans[i].High) - spans[reach].High, 0.0);
    if (spans[i].High > spans[reach].High) reach = i;
  }
  return line.Slope >= 2 ? covered * std::numbers::sqrt2 : covered;
}

WorldPoint NearestOnTrack(const Track* track, WorldPoint to) {
  const double dx = double(track->X2) - track->X1, dy = double(track->Y2) - track->Y1;
  // The foot of the perpendicular as a part of the length. From (0, 0) to (100, 0), the point
  // (130, 40) gives 1.3, which is cut to 1, the far end.
  const double along = ((double(to.X) - track->X1) * dx + (double(to.Y) - track->Y1) * dy) / (dx * dx + dy * dy);
  const double part = std::clamp(along, 0.0, 1.0);  // a track has a length
  return {ToLength(track->X1 + part * dx), ToLength(track->Y1 + part * dy)};
}

std::array<WorldPoint, 2> EndsOf(const Track* track) { return {{{track->X1, track->Y1}, {track->X2, track->Y2}}}; }

PlaceOfTrack GetPlace(const Track* track) {
  const auto [low, high] = std::minmax({std::pair(track->X1, track->Y1), std::pair(track->X2, track->Y2)});
  return {track->Net, track->Layer, low.first, low.second, high.first, high.second};
}

WorldPoint CentreOf(const PrimitiveHeader* padOrVia) {
  const Circle hole = GetHole(padOrVia);
  return {ToLength(hole.X), ToLength(hole.Y)};
}

WorldPoint NearestToShape(const Track* track, const ClearanceShape& shape) {
  const auto at = [&](double part) {
    return Point{track->X1 + part * (double(track->X2) - track->X1),
                 track->Y1 + part * (double(track->Y2) - track->Y1)};
  };
  const auto distance = [&](double part) { return DistanceToShape(shape, at(part).X, at(part).Y); };
  double low = 0, high = 1;  // the distance only falls, and then only grows
  // Each round drops a third, until at most one unit is left: 18 rounds for a length of 1000.
  while ((high - low) * GetCopperLength(track) > 1) {
    const double third = (high - low) / 3;
    (distance(low + third) < distance(high - third) ? high -= third : low += third);
  }
  return {ToLength(at(low).X), ToLength(at(low).Y)};
}

bool IsNear(WorldPoint a, WorldPoint b) { return Distance(a.X, a.Y, b.X, b.Y) <= Mil(1) / 2.0; }

}  // namespace kdx
