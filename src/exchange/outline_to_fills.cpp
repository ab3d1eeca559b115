// outline_to_fills.cpp: lays tracks across the inside, from one crossing with the outline to the next.
#include "exchange/outline_to_fills.h"

#include <algorithm>
#include <set>

#include "boarddb/board.h"
#include "boarddb/constructors.h"
#include "boarddb/primitive.h"
#include "boarddb/track.h"
#include "clearance/current_net.h"
#include "common/options.h"
#include "common/progress.h"
#include "common/value_scope.h"
#include "exchange/foreign_records.h"
#include "router/route_grid.h"

namespace kdx {

namespace {

// Goes through an outline from top to bottom.
class OutlineScan {
 public:
  explicit OutlineScan(const std::vector<WorldPoint>& outline) {
    for (std::size_t i = 0; i < outline.size(); ++i) {
      const WorldPoint &a = outline[i], &b = outline[(i + 1) % outline.size()];
      if (a.Y != b.Y) below_.push_back(a.Y > b.Y ? Edge{a, b} : Edge{b, a});
    }
    std::sort(below_.begin(), below_.end(), [](const Edge& a, const Edge& b) { return a.Top.Y < b.Top.Y; });
  }

  // Where the outline crosses a line, from left to right. Of an edge its upper end counts, so that a corner which only
  // touches the line is crossed twice at the same place, and one where the outline goes on, once.
  const std::vector<Length>& Crossings(Length y) {
    for (; !below_.empty() && below_.back().Top.Y >= y; below_.pop_back()) crossed_.push_back(below_.back());
    std::erase_if(crossed_, [=](const Edge& edge) { return edge.Bottom.Y >= y; });
    xs_.clear();
    for (const auto& [a, b] : crossed_)
      xs_.push_back(Length(b.X + (double(y) - b.Y) * (double(a.X) - b.X) / (double(a.Y) - b.Y)));
    std::sort(xs_.begin(), xs_.end());
    return xs_;
  }

 private:
  struct Edge {
    WorldPoint Top, Bottom;
  };
  std::vector<Edge> below_, crossed_;
  std::vector<Length> xs_;
};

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
  OutlineScan scan(outline);
  for (std::int64_t y = top; y >= std::int64_t{bottom} - pitch && !OperationAborted; y -= pitch) {
    StepProgress();
    const std::vector<Length>& xs = scan.Crossings(Length(y));
    for (std::size_t i = 0; i + 1 < xs.size(); i += 2) {
      CountForeignRecord();
      Track* track = NewDefaultTrack(xs[i], Length(y), xs[i + 1], Length(y));
      if (!track) continue;
      SetNet(track, GetCurrentNet());
      SetTrackPolygon(track, GetCurrentPolygon());
      made.push_back(track);
    }
  }
  return made;
}

void FillOutline(const std::vector<WorldPoint>& outline, Length width, Net* net, Component* owner) {
  const ValueScope current(Options->CurrentTrackWidth, width);
  for (PrimitiveHeader* made : OutlineToFills(outline)) {
    SetNet(made, net);
    if (!owner) continue;
    RemoveRecord(made);
    made->Owner = owner;
    AddRecord(made);
  }
}

}  // namespace kdx
