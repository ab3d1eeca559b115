// outline_to_fills.cpp: lays tracks across the inside, from one crossing with the outline to the next.
#include "exchange/outline_to_fills.h"

#include <algorithm>
#include <set>

#include "boarddb/board.h"
#include "boarddb/constructors.h"
#include "boarddb/fill.h"
#include "boarddb/flags.h"
#include "boarddb/primitive.h"
#include "boarddb/track.h"
#include "clearance/current_net.h"
#include "common/options.h"
#include "common/value_scope.h"
#include "router/route_grid.h"

namespace kdx {

namespace {

// Where the outline crosses a line, from left to right. Of an edge its upper end counts, so that a corner which only
// touches the line is crossed twice at the same place, and one where the outline goes on, once.
std::vector<Length> Crossings(const std::vector<WorldPoint>& outline, Length y) {
  std::vector<Length> xs;
  for (std::size_t i = 0; i < outline.size(); ++i) {
    const WorldPoint &a = outline[i], &b = outline[(i + 1) % outline.size()];
    if (y <= std::min(a.Y, b.Y) || y > std::max(a.Y, b.Y)) continue;
    xs.push_back(Length(b.X + (double(y) - b.Y) * (double(a.X) - b.X) / (double(a.Y) - b.Y)));
  }
  std::sort(xs.begin(), xs.end());
  return xs;
}

}  // namespace

bool IsRectangularOutline(const std::vector<WorldPoint>& outline) {
  std::set<Length> xs, ys;
  std::set<std::pair<Length, Length>> corners;
  for (const WorldPoint& p : outline) {
    xs.insert(p.X);
    ys.insert(p.Y);
    corners.insert({p.X, p.Y});
    if (xs.size() > 2 || ys.size() > 2) return false;
  }
  return corners.size() == 4;
}

std::vector<PrimitiveHeader*> OutlineToFills(const std::vector<WorldPoint>& outline) {
  std::vector<PrimitiveHeader*> made;
  if (outline.empty()) return made;
  WorldBox box{maxCoordinate, maxCoordinate, -maxCoordinate, -maxCoordinate};
  for (const WorldPoint& p : outline)
    box = {std::min(box.X1, p.X), std::min(box.Y1, p.Y), std::max(box.X2, p.X), std::max(box.Y2, p.Y)};
  if (IsRectangularOutline(outline)) {
    if (Fill* fill = NewDefaultFill(box.X1, box.Y1, box.X2, box.Y2)) made.push_back(fill);
    return made;
  }

  // Tracks overlap by a hair; finer ones than a mil would be millions.
  const bool isFine = Options->CurrentTrackWidth < Mil(1);
  const ValueScope width(Options->CurrentTrackWidth, isFine ? Mil(10) : Options->CurrentTrackWidth);
  const Length pitch = isFine ? Mil(10) : Options->CurrentTrackWidth - 4;
  Length top = SnapUpToRouteGrid(box.Y2, GetOriginY()), bottom = SnapDownToRouteGrid(box.Y1, GetOriginY());
  if (top == box.Y2) top -= pitch;
  if (bottom == box.Y1) bottom += pitch;
  for (std::int64_t y = top; y >= std::int64_t{bottom} - pitch; y -= pitch) {
    const std::vector<Length> xs = Crossings(outline, Length(y));
    for (std::size_t i = 0; i + 1 < xs.size(); i += 2) {
      Track* track = NewDefaultTrack(xs[i], Length(y), xs[i + 1], Length(y));
      if (!track) continue;
      SetNet(track, GetCurrentNet());
      SetTrackPolygon(track, GetCurrentPolygon());
      made.push_back(track);
    }
  }
  return made;
}

}  // namespace kdx
