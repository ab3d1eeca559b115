// board_shape.cpp: floods the area from its edges up to the lines of the outline.
#include "placer/board_shape.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "boarddb/arc.h"
#include "boarddb/extents.h"
#include "boarddb/flags.h"
#include "boarddb/net.h"
#include "boarddb/pad.h"
#include "boarddb/settings.h"
#include "boarddb/walks.h"
#include "common/function_ref.h"
#include "geometry/distances.h"

namespace kdx {

namespace {

// Collects what the board itself puts in the way of the placer, as boxes, and the sizes of tracks
// and vias. For the outline, tracks and arcs of the keep-out layer go into a raster through
// Flood::AddLine; Finish then floods from a corner and joins the cells it reached into rectangles.
// Pads, lasting copper and texts are gathered by separate walks over the board that need no
// raster. Both the outline and the copper use ForEachChord, which turns arcs into straight pieces.
constexpr int mostCells = 200;  // along the longer side

// Serves for one outline: AddLine for its lines in whatever order, then Finish once, which moves
// the boxes out. A cell starts Free and becomes Line or Outside; Outside cells turn into Taken
// when a rectangle covers them.
class Flood {
 public:
  // With a longer side of 100000 a cell is 500 wide and there are 200 + 3 columns: 1 to 201 cover
  // the area, 0 and 202 are the ring around it. Taking at least mostCells as the side keeps the
  // cell from becoming 0 for a tiny area.
  explicit Flood(const WorldBox& area)
      : area_(area),
        cell_(Length(std::max({SizeOf(area.X1, area.X2), SizeOf(area.Y1, area.Y2), std::int64_t{mostCells}}) /
                     mostCells)),
        columns_(int(SizeOf(area.X1, area.X2) / cell_) + 3),  // with one more all around
        rows_(int(SizeOf(area.Y1, area.Y2) / cell_) + 3),
        cells_(std::size_t(columns_) * rows_, Free) {}

  void AddLine(Point from, Point to) {
    const Real length = Distance(from.X, from.Y, to.X, to.Y) / cell_;
    // Four samples to a cell, so that a line leaves no gap that the flood could slip through;
    // cells that touch at a corner still hold it. At least one step, since a line without length
    // would otherwise divide by 0. The upper limit bounds the work for very long lines.
    const int steps = int(std::clamp(std::ceil(length * 4), 1.0, 100.0 * mostCells));
    for (int i = 0; i <= steps; ++i) {
      const Real x = from.X + (to.X - from.X) * i / steps, y = from.Y + (to.Y - from.Y) * i / steps;
      // Rounded down, not towards 0, so that a point just left of the area falls into the ring.
      // The comparison is made before the cast because a far point may not fit an int.
      const Real column = std::floor((x - area_.X1) / cell_) + 1, row = std::floor((y - area_.Y1) / cell_) + 1;
      if (column >= 0 && row >= 0 && column < columns_ && row < rows_) At(int(column), int(row)) = Line;
    }
    // A line along an axis is one rectangle without a width.
    const int parts = from.X == to.X || from.Y == to.Y ? 1 : (steps + 3) / 4;
    // A slanted line of 10 cells has 40 steps and gives 10 small boxes instead of a big one around
    // it. Neighbouring parts compute their common end by the same formula, so they meet exactly.
    // These boxes are kept even if the outline turns out to be open.
    for (int i = 0; i < parts; ++i) {
      const auto place = [&](Real a, Real b, int part) { return ToLength(std::nearbyint(a + (b - a) * part / parts)); };
      AddBox(NormaliseBox(WorldBox{place(from.X, to.X, i), place(from.Y, to.Y, i), place(from.X, to.X, i + 1),
                                   place(from.Y, to.Y, i + 1)}));
    }
  }

  std::vector<WorldBox> Finish() {
    // The ring joins the sides of the area, so one corner is enough to reach whatever is open to
    // the outside. A stack instead of recursion keeps large areas from exhausting the call stack.
    std::vector<std::pair<int, int>> open = {{0, 0}};
    At(0, 0) = Outside;
    while (!open.empty()) {
      const auto [column, row] = open.back();
      open.pop_back();
      for (const auto& [x, y] : {std::pair{column - 1, row}, {column + 1, row}, {column, row - 1}, {column, row + 1}})
        if (x >= 0 && y >= 0 && x < columns_ && y < rows_ && At(x, y) == Free) {
          At(x, y) = Outside;
          open.emplace_back(x, y);
        }
    }
    // The flood got everywhere, so the lines enclose nothing and only their own boxes count.
    if (std::find(cells_.begin(), cells_.end(), Free) == cells_.end()) return std::move(boxes_);  // an open outline
    // The ring is left out, as it lies beyond the area.
    for (int row = 1; row + 1 < rows_; ++row)
      for (int column = 1; column + 1 < columns_; ++column)
        if (At(column, row) == Outside) TakeRectangle(column, row);
    return std::move(boxes_);
  }

 private:
  // Arcs of an outline reach beyond the board, where the difference leaves 32 bits.
  static std::int64_t SizeOf(Length from, Length to) { return std::max(std::int64_t{to} - from, std::int64_t{0}); }
  // Undoes the 1 that AddLine adds for the ring: column 1 starts at the edge of the area. In 64
  // bits, because the last cell may end beyond the range of a Length.
  Length ColumnStart(int column) const { return ToLength(area_.X1 + std::int64_t{column - 1} * cell_); }
  Length RowStart(int row) const { return ToLength(area_.Y1 + std::int64_t{row - 1} * cell_); }

  enum Cell : char { Free, Line, Outside, Taken };
  Cell& At(int column, int row) { return cells_[std::size_t(row) * columns_ + column]; }

  void TakeRectangle(int column, int row) {
    const auto isOutside = [&](int y, int from, int to) {
      for (int x = from; x < to; ++x)
        if (At(x, y) != Outside) return false;
      return true;
    };
    int right = column, top = row;
    while (right + 1 < columns_ && At(right, row) == Outside) ++right;
    // Goes right first, then up as long as the full width is outside. The first pass marks the
    // starting row itself. If columns 1 to 4 are outside in rows 1 and 2, but only 1 and 2 in row
    // 3, the first rectangle takes 4 by 2 cells and row 3 starts another one.
    while (top + 1 < rows_ && isOutside(top, column, right)) {
      for (int x = column; x < right; ++x) At(x, top) = Taken;
      ++top;
    }
    AddBox({ColumnStart(column), RowStart(row), ColumnStart(right), RowStart(top)});
  }

  // But for what only touches the area.
  void AddBox(const WorldBox& box) {
    // Compares with the area alone, so a line's box without width still counts inside it.
    if (box.X1 < area_.X2 && box.X2 > area_.X1 && box.Y1 < area_.Y2 && box.Y2 > area_.Y1) boxes_.push_back(box);
  }

  // The constructor computes each of these from those before it, so their order here matters.
  const WorldBox area_;
  const Length cell_;
  const int columns_, rows_;
  std::vector<Cell> cells_;
  std::vector<WorldBox> boxes_;
};

void ForEachChord(const Arc* arc, FunctionRef<void(Point, Point)> visit) {
  // An arc from 270 to 90 degrees passes through 0 and is taken as 270 to 450, in chords of 11.25
  // degrees. Equal angles give a full circle.
  const Real end = arc->EndAngle > arc->StartAngle ? arc->EndAngle : arc->EndAngle + 360;
  constexpr int parts = 16;
  const auto place = [&](int part) {
    return PointOnCircle(arc->X, arc->Y, arc->Radius, arc->StartAngle + (end - arc->StartAngle) * part / parts);
  };
  for (int part = 0; part < parts; ++part) visit(place(part), place(part + 1));
}

}  // namespace

std::vector<WorldBox> FindOutsideOfOutline(const WorldBox& area) {
  Flood flood(area);
  ForEachTrackOnLayer(
      [&](const Track* track) {
        flood.AddLine({Real(track->X1), Real(track->Y1)}, {Real(track->X2), Real(track->Y2)});
      },
      KeepOutLayer);
  ForEachArcOnLayer([&](const Arc* arc) { ForEachChord(arc, [&](Point from, Point to) { flood.AddLine(from, to); }); },
                    KeepOutLayer);
  return flood.Finish();
}

std::vector<WorldBox> FindFreePads() {
  // A negative setting would shrink the boxes.
  const Length clearance = std::max(GetDesignRuleSettings().PadClearance, 0);
  std::vector<WorldBox> boxes;
  ForEachPad([&](const Pad* pad) {
    if (!IsProxyPad(pad)) boxes.push_back(GrowBox(GetPadIndexBox(pad), clearance));
  });
  return boxes;
}

namespace {

// Boxes along a line that is not level, so that they take no more than its neighbourhood.
void AddAlong(Point from, Point to, Length reach, int side, std::vector<PlacedUnit::Land>& lands) {
  constexpr int mostBoxes = 100;
  const bool isSlanted = from.X != to.X && from.Y != to.Y;
  // A slanted track 500 mil long with a reach of 20 mil gives 25 boxes. Mil(1) keeps a reach of 0
  // from dividing by zero.
  const int count =
      isSlanted ? std::clamp(int(Distance(from.X, from.Y, to.X, to.Y) / std::max(reach, Mil(1))), 1, mostBoxes) : 1;
  const auto at = [&](int part) {
    return WorldPoint{ToLength(from.X + (to.X - from.X) * part / count),
                      ToLength(from.Y + (to.Y - from.Y) * part / count)};
  };
  for (int part = 0; part < count; ++part) {
    const WorldPoint a = at(part), b = at(part + 1);
    // The -1 says that the land belongs to no net.
    lands.push_back({GrowBox(NormaliseBox(WorldBox{a.X, a.Y, b.X, b.Y}), reach), side, -1});
  }
}

}  // namespace

std::vector<PlacedUnit::Land> FindCopperThatStays() {
  std::vector<PlacedUnit::Land> lands;
  const Length clearance = GetDesignRuleSettings().PadClearance + GetLargestClearance();
  const auto sideOf = [](const PrimitiveHeader* copper) {
    constexpr int inside = 3;  // the board, where pads of one side are not
    // Side 0 is copper that goes through the board and so counts for both sides.
    if (copper->Layer == MultiLayer || copper->Kind == RecordKind::Via) return 0;
    return copper->Layer == TopLayer ? 1 : copper->Layer == BottomLayer ? 2 : inside;
  };
  const auto stays = [](const PrimitiveHeader* copper) { return IsLocked(copper) || !GetNetOnBoard(copper); };
  const auto add = [&](const PrimitiveHeader* copper) {
    if (stays(copper)) lands.push_back({GrowBox(GetIndexBox(copper), clearance), sideOf(copper), -1});
  };
  ForEachSignalString(add);
  ForEachVia(add);
  ForEachSignalFill([&](const Fill* fill) {
    // Fills, tracks and arcs that are part of a polygon are left out, locked or not.
    if (!fill->Polygon) add(fill);
  });
  ForEachSignalTrack([&](const Track* track) {
    if (!track->Polygon && stays(track))
      AddAlong({Real(track->X1), Real(track->Y1)}, {Real(track->X2), Real(track->Y2)}, track->Width / 2 + clearance,
               sideOf(track), lands);
  });
  ForEachSignalArc([&](const Arc* arc) {
    // Each chord is split again by AddAlong, so that a large arc does not block what it encloses.
    const auto addChord = [&](Point from, Point to) {
      AddAlong(from, to, arc->Width / 2 + clearance, sideOf(arc), lands);
    };
    if (!arc->Polygon && stays(arc)) ForEachChord(arc, addChord);
  });
  return lands;
}

std::vector<PlacedUnit::Land> FindFreeTexts() {
  std::vector<PlacedUnit::Land> texts;
  // These boxes get no clearance, unlike the copper above.
  for (const auto& [layer, side] :
       {std::pair{TopOverlayLayer, 1}, {TopLayer, 1}, {BottomOverlayLayer, 2}, {BottomLayer, 2}})
    ForEachStringOnLayer(
        [&, side = side](const TextString* text) {
          texts.push_back({GetStringIndexBox(text), side, -1});
        },
        layer);
  return texts;
}

Length GetLaneWidth() {
  // A track of 10 mil with a clearance of 8 mil takes 26. The lower limit keeps the width above 0,
  // since CloseRoutes divides by a pitch derived from it.
  return std::clamp(GetRouterSettings().TrackWidth + 2 * GetDesignRuleSettings().TrackClearance, Mil(4), Mil(100));
}

Length GetViaWidth() {
  return std::clamp(GetRouterSettings().ViaSize + 2 * GetDesignRuleSettings().ViaClearance, Mil(4), Mil(200));
}

int CountRoutingLayers() {
  // A layer with direction 0 does not count.
  const auto& directions = GetRouterSettings().LayerDirection;
  return std::max(2, int(directions.size() - std::count(directions.begin(), directions.end(), 0)));
}

}  // namespace kdx
