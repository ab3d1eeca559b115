// track_lines.h: tracks that lie on one line, and how much of it they cover together.
#pragma once

#include <array>
#include <compare>
#include <cstdint>
#include <optional>
#include <tuple>
#include <vector>

#include "boarddb/records.h"
#include "geometry/shapes.h"

namespace kdx {

struct LineOfTracks {
  const kdx::Net* Net;
  int Layer;
  Length Width;
  int Slope;            // 0 level, 1 upright, 2 rising, 3 falling
  std::int64_t Offset;  // across the line
  auto operator<=>(const LineOfTracks&) const = default;
};
std::optional<LineOfTracks> LineOf(const Track* track);  // nothing for other slopes

// Along its line a track counts from its lower end: the left one, or the lower one of an upright track.
struct SpanOnLine {
  Length Low, High;
  auto operator<=>(const SpanOnLine&) const = default;
};
bool BeginsAtLowEnd(const Track* track);
SpanOnLine GetSpanOnLine(const Track* track);

std::array<WorldPoint, 2> EndsOf(const Track* track);

// Net, layer and ends, whichever of them comes first: the same for tracks that lie on each other from end to end.
using PlaceOfTrack = std::tuple<const kdx::Net*, int, Length, Length, Length, Length>;
PlaceOfTrack GetPlace(const Track* track);

WorldPoint NearestOnTrack(const Track* track, WorldPoint to);
WorldPoint NearestToShape(const Track* track, const ClearanceShape& shape);
WorldPoint CentreOf(const PrimitiveHeader* padOrVia);

// Nobody sees what lies between two such places.
bool IsNear(WorldPoint a, WorldPoint b);

// The length of track that is left when nothing lies on each other.
double MeasureCover(const LineOfTracks& line, std::vector<SpanOnLine> spans);

}  // namespace kdx
