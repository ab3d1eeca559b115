// copper_cells.cpp: draws copper into the cell map.
#include "router/copper_cells.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <cstdlib>
#include <numbers>
#include <optional>
#include <utility>

#include "boarddb/board.h"
#include "boarddb/component.h"
#include "boarddb/connection.h"
#include "boarddb/extents.h"
#include "boarddb/pad.h"
#include "boarddb/polygon.h"
#include "boarddb/settings.h"
#include "boarddb/via.h"
#include "boarddb/walks.h"
#include "clearance/record_shapes.h"
#include "clearance/sweeps.h"
#include "common/progress.h"
#include "geometry/distances.h"
#include "router/grid_run.h"
#include "router/hug_planes.h"
#include "router/pad_exits.h"
#include "router/route_grid.h"
#include "router/route_run.h"
#include "router/router_copper.h"

namespace kdx {

// Turns copper into taken cells of the router's map and keeps the two in step. BuildCellMap blocks
// the margins and draws the pieces; DrawCopper and EraseCopper then follow single changes. Erasing
// must match the drawing, with the same shape, sizes and removable state. OpenNet gives the cells
// of the last net back and lifts those of the next one out, with the help of the notes in
// gridRun.Noted, and ClaimSharedCells enters owners from these notes.
RouteMemory& MemoryOf(const Connection* connection) {
  const int number = IsLinked(connection) ? connection->Number : 0;
  // Entry 0 stands in for a connection that isn't linked or whose number is out of range, so the
  // list must never be empty.
  return gridRun.Memory[number > 0 && number < static_cast<int>(gridRun.Memory.size()) ? number : 0];
}

// Null means that the copper is fixed. Only tracks, vias and arcs are cast to RoutedPrimitive;
// other kinds are turned away before the cast.
Connection* RemovableOwner(const PrimitiveHeader* primitive) {
  if (primitive->Kind != RecordKind::Track && primitive->Kind != RecordKind::Via && primitive->Kind != RecordKind::Arc)
    return nullptr;
  Connection* const connection = static_cast<const RoutedPrimitive*>(primitive)->Connection;
  return connection && MemoryOf(connection).Removable ? connection : nullptr;
}

namespace {

// The columns of a row in which cells can lie within `reach` of the shape.
std::pair<Real, Real> ReachInRow(const ClearanceShape& shape, Real atY, Real reach) {
  if (shape.Kind != ShapeKind::Capsule || shape.Y1 == shape.Y2 || shape.X1 == shape.X2)
    return {shape.BoxX1 - reach, shape.BoxX2 + reach};
  // Of a slanting line only the part that is as high as the row.
  const Real far = shape.R + reach, slope = (shape.X2 - shape.X1) / (shape.Y2 - shape.Y1);
  const auto at = [&](Real height) {
    // Held between the ends of the line. For a line from (0, 0) to (100, 100) with R 5 and reach
    // 5, `far` is 10: the row at 50 looks at heights 40 and 60 and gets the columns from 30 to 70.
    const Real held = std::clamp(height, std::min(shape.Y1, shape.Y2), std::max(shape.Y1, shape.Y2));
    return shape.X1 + (held - shape.Y1) * slope;
  };
  const auto [left, right] = std::minmax({at(atY - far), at(atY + far)});
  return {left - far, right + far};
}

// Visits the rows of cells that the shape comes near to, with the columns in which cells can lie within `reach` of it.
template <typename Visit>
void ForEachRow(const ClearanceShape& shape, Real reach, Visit visit) {
  const Real grid = GetRouterSettings().RouteGrid;
  const CellBox& area = gridRun.Cells.Area();
  // The first cell not below `low`: with a grid of 10, 23 gives cell 3, and `last` turns 47 into
  // 4. The limit is applied before the cast, so far-off values can't overflow an int.
  const auto first = [&](Real low, int limit) {
    return static_cast<int>(std::max<Real>(std::ceil(low / grid), limit));
  };
  const auto last = [&](Real high, int limit) {
    return static_cast<int>(std::min<Real>(std::floor(high / grid), limit));
  };
  reach += tolerance;
  for (int y = first(shape.BoxY1 - reach, area.Y1), top = last(shape.BoxY2 + reach, area.Y2); y <= top; ++y) {
    const auto [left, right] = ReachInRow(shape, y * grid, reach);
    visit(y, first(left, area.X1), last(right, area.X2));
  }
}

// Visits the cells whose centres lie within `reach` of the shape, with their distance.
template <typename Visit>
void ScanShape(const ClearanceShape& shape, Real reach, Visit visit) {
  const Real grid = GetRouterSettings().RouteGrid;
  ForEachRow(shape, reach, [&](int y, int first, int last) {
    for (int x = first; x <= last; ++x) {
      const Real distance = DistanceToShape(shape, x * grid, y * grid);
      if (distance <= reach + tolerance) visit(x, y, distance);
    }
  });
}

// A width of 10 and a clearance of 8 give 5 + 7 = 12. The clamp keeps a clearance of 0 from
// shrinking the reach below half the width.
Real TrackReach() { return gridRun.Sizes.TrackWidth / 2 + std::max(GetDesignRuleSettings().TrackClearance - 1, 0); }
Real ViaReach() { return Real(gridRun.Sizes.ViaSize / 2) + GetDesignRuleSettings().ViaClearance; }

// The moves to a free cell that come too near to the shape on their way.
void NoteTightMoves(int plane, const ClearanceShape& shape, Real reach, int x, int y, Real distance) {
  const Real grid = GetRouterSettings().RouteGrid;
  const std::optional<Point> away = LeadAway(shape, x * grid, y * grid);
  // Bit d - 1 stands for the step in direction d that ends in this cell, so the step starts at x -
  // directionX[d], y - directionY[d].
  std::uint8_t& moves = gridRun.Cells.TightMoves(plane)[gridRun.Cells.IndexOf(x, y)];
  for (int d = 1; d <= directionCount; ++d) {
    // Estimates the distance at the start of the step from the direction that leads away from the
    // shape. Only steps that this can't rule out, or all if there is no such direction, get the
    // exact overlap test below.
    const bool comesNear =
        !away || distance - grid * (directionX[d] * away->X + directionY[d] * away->Y) <= reach + 2 * tolerance;
    if (!comesNear || (moves >> (d - 1) & 1)) continue;
    const ClearanceShape move =
        CapsuleShape(x * grid, y * grid, (x - directionX[d]) * grid, (y - directionY[d]) * grid, reach, plane);
    if (ShapesOverlap(move, shape)) moves |= 1 << (d - 1);
  }
}

constexpr std::size_t mostNoted = 20'000;  // pieces whose cells are kept

// Draw and Erase change the map. Note and NoteFreed leave it alone and append to gridRun.Notes,
// NoteFreed with a count of -1, which PaintNoted applies the other way round.
enum class Brush { Draw, Erase, Note, NoteFreed };

// Pieces overlap: each cell is kept once for each way in which it is taken.
void MergeCells(std::vector<TakenCell>& cells) {
  // Sorting puts equal places side by side, so one pass can merge them in place: three pieces on a
  // cell become one entry with times 3. Counts stop at 255 either way.
  std::sort(cells.begin(), cells.end(), [](const TakenCell& a, const TakenCell& b) { return a.Place() < b.Place(); });
  std::size_t kept = 0;
  for (const TakenCell& cell : cells) {
    if (kept > 0 && cells[kept - 1].Place() == cell.Place())
      cells[kept - 1].times = static_cast<std::int16_t>(std::clamp(cells[kept - 1].times + cell.times, -255, 255));
    else
      cells[kept++] = cell;
  }
  cells.resize(kept);
}

bool StaysAsItIs(const PrimitiveHeader* copper) { return copper->Kind == RecordKind::Fill || IsPoured(copper); }

// The same for the same copper, however often it comes back.
std::uint32_t SignOf(const ClearanceShape& shape, const Connection* owner) {
  std::uint64_t sign = owner ? owner->Number : 0;
  for (const Real value : {shape.X1, shape.Y1, shape.X2, shape.Y2, shape.R})
    sign = (std::rotl(sign, 23) ^ std::bit_cast<std::uint64_t>(value)) * 0x9E3779B97F4A7C15;
  return static_cast<std::uint32_t>(sign >> 32);
}

// In the cells from which a move may come within `reach` of the shape.
void ChangeSurroundings(int plane, const ClearanceShape& shape, Real reach, std::uint32_t change) {
  const Real grid = GetRouterSettings().RouteGrid;
  std::uint32_t* const surroundings = gridRun.Cells.Surroundings(plane);
  // A diagonal step is grid times the root of 2 long, so a cell that far beyond the reach can
  // still be the start of a step into it.
  ForEachRow(shape, reach + grid * std::numbers::sqrt2, [&](int y, int first, int last) {
    if (first > last) return;
    std::uint32_t* const row = surroundings + gridRun.Cells.IndexOf(first, y);
    // Unsigned sums wrap, so the negative sign added on erasing restores the former value exactly,
    // in whatever order pieces come and go.
    for (int i = 0; i <= last - first; ++i) row[i] += change;
  });
}

void TakeCells(int plane, const ClearanceShape& shape, Real reach, Brush brush, const Connection* owner) {
  if (!gridRun.Cells.HasPlane(plane) || shape.Kind == ShapeKind::None) return;
  const Real grid = GetRouterSettings().RouteGrid;
  if (plane != viaPlane && (brush == Brush::Draw || brush == Brush::Erase)) {
    const std::uint32_t sign = SignOf(shape, owner);
    ChangeSurroundings(plane, shape, reach, brush == Brush::Draw ? sign : -sign);
  }
  const bool notesMoves = plane != viaPlane && brush == Brush::Draw;
  // A diagonal step can pass too near with both its ends outside the reach. Its middle is half a
  // diagonal from each end, so the search goes out to the root of reach squared plus half of grid
  // squared: for reach 12 and grid 10 about 13.9.
  ScanShape(shape, notesMoves ? std::sqrt(reach * reach + grid * grid / 2) : reach, [&](int x, int y, Real distance) {
    // In this outer ring the cell itself stays free; only moves into it are noted as too tight.
    if (distance > reach + tolerance) {
      if (notesMoves) NoteTightMoves(plane, shape, reach, x, y, distance);
      return;
    }
    const Cover cover = owner ? Cover::Removable : Cover::Fixed;
    const int index = gridRun.Cells.IndexOf(x, y);
    switch (brush) {
      case Brush::Draw: gridRun.Cells.Add(plane, index, cover, owner ? owner->Number : 0); break;
      case Brush::Erase: gridRun.Cells.Remove(plane, index, cover); break;
      case Brush::Note: gridRun.Notes->Cells.push_back({index, static_cast<std::uint8_t>(plane), cover}); break;
      case Brush::NoteFreed:
        gridRun.Notes->Cells.push_back({index, static_cast<std::uint8_t>(plane), cover, -1});
        break;
    }
  });
}

struct PlaneSpan {
  int first, last;
};

PlaneSpan PlanesOf(int layer) {
  return IsSignalLayer(layer) ? PlaneSpan{layer, layer} : PlaneSpan{TopLayer, BottomLayer};
}

// Hidden texts and the pads at open ends are nowhere.
bool TakesRoom(const PrimitiveHeader* primitive) {
  if (!LiesOnCopper(primitive)) return false;
  if (primitive->Kind == RecordKind::String) return !IsHiddenText(primitive);
  return primitive->Kind != RecordKind::Pad || !IsProxyPad(static_cast<const Pad*>(primitive));
}

void PaintLayers(const PrimitiveHeader* primitive, Brush brush, Length growth = 0) {
  ForEachTakenShape(primitive, LoadRuleClearances(), [&](const ClearanceShape& shape) {
    const PlaneSpan planes = PlanesOf(shape.Layer);
    for (int plane = planes.first; plane <= planes.last; ++plane)
      TakeCells(plane, shape, TrackReach() + growth, brush, RemovableOwner(primitive));
  });
}

// A via goes through all layers. The inner layers of a pad have one shape, and a blind via has one in all.
void PaintViaSites(const PrimitiveHeader* primitive, Brush brush, Length growth = 0) {
  const int first = GetShapeLayers(primitive).First;
  ForEachTakenShape(primitive, LoadRuleClearances(), [&](const ClearanceShape& shape) {
    // There is a single via plane, so an outline that repeats from layer to layer is drawn there
    // once. A pad adds the shapes of layer 2 and from BottomLayer on, as these may differ from its
    // first.
    if (shape.Layer == first ||
        (primitive->Kind == RecordKind::Pad && (shape.Layer == 2 || shape.Layer >= BottomLayer)))
      TakeCells(viaPlane, shape, ViaReach() + growth, brush, RemovableOwner(primitive));
  });
}

// The count of -1 makes the mark appear when the net is opened and vanish when it is closed, the
// opposite of the cells under the copper.
void NoteMark(int plane, int x, int y, Cover mark) {
  if (gridRun.Cells.HasPlane(plane) && gridRun.Cells.Has(x, y))
    gridRun.Notes->Cells.push_back({gridRun.Cells.IndexOf(x, y), static_cast<std::uint8_t>(plane), mark, -1});
}

bool IsOnGrid(Length x, Length y) { return IsOnRouteGrid(x) && IsOnRouteGrid(y); }

// The centre line, where it runs from cell to cell.
void NoteMarks(const Track& track) {
  if (!IsOnGrid(track.X1, track.Y1) || !IsOnGrid(track.X2, track.Y2)) return;
  const int x = BoardToCell(track.X1), y = BoardToCell(track.Y1);
  const int dx = BoardToCell(track.X2) - x, dy = BoardToCell(track.Y2) - y;
  // Only level, upright and 45 degree lines meet a cell centre at each step. From (2, 8) to (8, 2)
  // there are six steps of (1, -1) and seven marks.
  if (dx && dy && std::abs(dx) != std::abs(dy)) return;
  const int steps = std::max({std::abs(dx), std::abs(dy), 1});
  for (int i = 0; i <= steps; ++i) NoteMark(track.Layer, x + dx / steps * i, y + dy / steps * i, Cover::OwnCopper);
}

void NoteMarks(const Via& via) {
  if (!IsOnGrid(via.X, via.Y)) return;
  for (int layer = GetViaFirstLayer(&via); layer <= GetViaLastLayer(&via); ++layer)
    NoteMark(layer, BoardToCell(via.X), BoardToCell(via.Y), IsBlindVia(&via) ? Cover::OwnCopper : Cover::OwnVia);
}

// A cross through the middle, or a line along the longer side.
void NoteMarks(const Pad& pad) {
  if (IsDrilledElsewhere(&pad) && !IsSignalLayer(pad.Layer)) return;
  const PlaneSpan planes = PlanesOf(pad.Layer);
  const int x = BoardToCell(pad.X), y = BoardToCell(pad.Y);
  const Real grid = GetRouterSettings().RouteGrid;
  for (int layer = planes.first; layer <= planes.last; ++layer) {
    const auto [sizeX, sizeY] = GetPadSides(&pad, layer);
    // On a grid of 10 a pad of 60 by 20 gets 3 and 0, a line of seven cells; one of 40 by 40 gets
    // 2 and 2, a cross.
    const int reachX = sizeX >= sizeY ? static_cast<int>(sizeX / 2 / grid) : 0;
    const int reachY = sizeY >= sizeX ? static_cast<int>(sizeY / 2 / grid) : 0;
    for (int i = -reachX; i <= reachX; ++i) NoteMark(layer, x + i, y, Cover::OwnCopper);
    for (int i = -reachY; i <= reachY; ++i) NoteMark(layer, x, y + i, Cover::OwnCopper);
    if (pad.Layer == MultiLayer) NoteMark(layer, x, y, Cover::OwnPad);
  }
}

void NoteMarks(const PrimitiveHeader* copper) {
  if (copper->Kind == RecordKind::Track) NoteMarks(*static_cast<const Track*>(copper));
  if (copper->Kind == RecordKind::Via) NoteMarks(*static_cast<const Via*>(copper));
  if (copper->Kind == RecordKind::Pad) NoteMarks(*static_cast<const Pad*>(copper));
}

// A new via may stand on copper of its net, but not on a pad of one layer, nor in a hole.
void NoteOwnViaSites(const PrimitiveHeader* copper) {
  // With nothing noted, its via sites stay taken while the net is open.
  if (copper->Kind == RecordKind::Pad && copper->Layer != MultiLayer) return;
  PaintViaSites(copper, Brush::Note);
  const Circle hole = GetHole(copper);
  // Opening the net frees the via sites on its copper, so those around the hole have to be taken
  // anew: up to half of the new via's hole plus holeDistance from the edge of this one.
  if (hole.Radius > 0)
    TakeCells(viaPlane, CircleShape(hole.X, hole.Y, hole.Radius, MultiLayer),
              GetRouterSettings().ViaHole * 0.5 + holeDistance, Brush::NoteFreed, nullptr);
}

TakenCells& NoteCells(const PrimitiveHeader* copper) {
  const auto [noted, isNew] = gridRun.Noted.try_emplace(copper);
  // The earlier notes are used as they are, so the entry must go when the copper changes.
  // EraseCopper sees to that.
  if (!isNew) return noted->second;
  gridRun.Notes = &noted->second;
  if (const Connection* owner = RemovableOwner(copper)) noted->second.Owner = owner->Number;
  PaintLayers(copper, Brush::Note);
  NoteOwnViaSites(copper);
  NoteMarks(copper);
  return noted->second;
}

// Gives the noted cells back to the copper, or frees them.
void PaintNoted(const TakenCells& noted, bool draw) {
  // With `draw` true, a cell with times 2 is added twice and a mark with -1 removed once; with
  // false it is the reverse.
  for (const TakenCell& cell : noted.Cells)
    for (int i = std::abs(cell.times); i > 0; --i)
      if ((cell.times > 0) == draw)
        gridRun.Cells.Add(cell.plane, cell.index, cell.cover, 0);
      else
        gridRun.Cells.Remove(cell.plane, cell.index, cell.cover);
}

bool IsOfOpenNet(const PrimitiveHeader* copper) { return gridRun.OpenNet && copper->Net == gridRun.OpenNet; }

constexpr std::size_t manyPieces = 8000;  // of a net, which then claims anew only cells where something has changed

void NoteUnclaimed(const PrimitiveHeader* copper) {
  if (gridRun.OpenPieces > manyPieces) gridRun.Unclaimed.push_back(GetIndexBox(copper));
}

}  // namespace

void DrawCopper(const PrimitiveHeader* primitive) {
  if (!TakesRoom(primitive)) return;
  NoteUnclaimed(primitive);
  PaintLayers(primitive, Brush::Draw);
  PaintViaSites(primitive, Brush::Draw);
  // Copper of the open net is first drawn like any other and then lifted out; EraseCopper undoes
  // both in the opposite order.
  if (IsOfOpenNet(primitive)) PaintNoted(NoteCells(primitive), false);
  AddToHugPlane(primitive, 1);
  gridRun.Obstacles.Add(primitive);
}

void EraseCopper(const PrimitiveHeader* primitive) {
  if (!TakesRoom(primitive)) return;
  NoteUnclaimed(primitive);
  if (IsOfOpenNet(primitive)) PaintNoted(NoteCells(primitive), true);
  // The key is an address: an old entry would be handed to whatever copper is drawn there next.
  gridRun.Noted.erase(primitive);
  PaintLayers(primitive, Brush::Erase);
  PaintViaSites(primitive, Brush::Erase);
  AddToHugPlane(primitive, -1);
  gridRun.Obstacles.Remove(primitive);
}

void SetConnectionRemovable(Connection* connection, bool removable) {
  RouteMemory& memory = MemoryOf(connection);
  if (memory.Connection != connection || memory.Removable == removable) return;
  // Erased under the old flag and drawn under the new one. RemovableOwner reads the flag, so with
  // it changed first the cells would lose a kind of cover that was never put there.
  ForEachPrimitiveOfConnection(connection, [](RoutedPrimitive* copper) { EraseCopper(copper); });
  memory.Removable = removable;
  ForEachPrimitiveOfConnection(connection, [](RoutedPrimitive* copper) { DrawCopper(copper); });
}

void DrawBlockerLarger(const PrimitiveHeader* blocker, Length growth, bool onlyForVias) {
  if (!onlyForVias) PaintLayers(blocker, Brush::Draw, growth);
  PaintViaSites(blocker, Brush::Draw, growth);
}

// Takes back one DrawBlockerLarger and needs the same growth and choice; the normal drawing of the
// blocker stays.
void DrawBlockerBack(const PrimitiveHeader* blocker, Length growth, bool onlyForVias) {
  if (!onlyForVias) PaintLayers(blocker, Brush::Erase, growth);
  PaintViaSites(blocker, Brush::Erase, growth);
}

namespace {

// Nothing may lie beyond the board, from one step outside of its area on, nor where no board reaches, nor on the frame
// of a map that holds a part.
void BlockMargins() {
  const Real grid = GetRouterSettings().RouteGrid;
  const CellBox& area = gridRun.Cells.Area();
  // With a grid of 10 and a board from 103 to 197, and no other limit nearer, the bounds are 9 and
  // 21, so cells 10 to 20 stay open.
  const auto below = [&](Length low, Length edge) {
    return static_cast<int>(std::max(std::floor(low / grid), std::ceil(edge / grid))) - 1;
  };
  const auto above = [&](Length high, Length edge) {
    return static_cast<int>(std::min(std::ceil(high / grid), std::floor((Real(maxCoordinate) + edge) / grid))) + 1;
  };
  const WorldPoint edge = CurrentBoard->SnapShift;
  constexpr int frame = mapMargin - 1;
  const int left = std::max(below(GetBoardMinX(), edge.X), area.X1 + frame);
  const int right = std::min(above(GetBoardMaxX(), edge.X), area.X2 - frame);
  const int bottom = std::max(below(GetBoardMinY(), edge.Y), area.Y1 + frame);
  const int top = std::min(above(GetBoardMaxY(), edge.Y), area.Y2 - frame);
  for (int plane = viaPlane; plane <= BottomLayer; ++plane) {
    if (!gridRun.Cells.HasPlane(plane)) continue;
    for (int y = area.Y1; y <= area.Y2; ++y)
      for (int x = area.X1; x <= area.X2; ++x) {
        // Jumps over the open middle of the row to its right bound, which is blocked itself.
        if (y > bottom && y < top && x > left && x < right) x = right;
        gridRun.Cells.Add(plane, gridRun.Cells.IndexOf(x, y), Cover::Fixed, 0);
      }
  }
}

// What lies so near to the map that it takes cells there.
WorldBox RoomOfMap() {
  const Real grid = GetRouterSettings().RouteGrid;
  const CellBox& area = gridRun.Cells.Area();
  const Real reach = TrackReach() + ViaReach() + LoadRuleClearances().Largest() + mapMargin * grid;
  return {ToLength(area.X1 * grid - reach), ToLength(area.Y1 * grid - reach), ToLength(area.X2 * grid + reach),
          ToLength(area.Y2 * grid + reach)};
}

}  // namespace

bool BuildCellMap() {
  // Notes refer to cells of the map before, and with a net still open DrawCopper would lift its
  // pieces out at once.
  gridRun.Noted.clear();
  gridRun.OpenNet = nullptr;
  gridRun.OpenPieces = 0;
  int count = 0;
  ForEachPrimitive([&](PrimitiveHeader*) { ++count; });
  const ProgressPhase phase("Building Cell Map", count);
  PumpMessages();
  gridRun.Obstacles.Reset();
  gridRun.Moves.Reset();
  BlockMargins();
  const WorldBox room = RoomOfMap();
  ForEachPrimitive([&](PrimitiveHeader* primitive) {
    // The walk goes on after an abort but draws nothing more; the false answer then tells that the
    // map is incomplete.
    if (OperationAborted) return;
    if (!gridRun.Part || BoxesOverlap(GetIndexBox(primitive), room)) DrawCopper(primitive);
    StepProgress();
  });
  return !OperationAborted;
}

namespace {

// Thousands of pieces may lie on each other, and stay as they are while the map lasts.
TakenCells& NotePouredCells(const Net* net, const std::vector<const PrimitiveHeader*>& poured) {
  const auto [noted, isNew] = gridRun.Noted.try_emplace(net);
  if (!isNew) return noted->second;
  gridRun.Notes = &noted->second;
  std::size_t merged = 0;
  for (const PrimitiveHeader* copper : poured) {
    NoteMarks(copper);
    PaintLayers(copper, Brush::Note);
    PaintViaSites(copper, Brush::Note);
    // Merges only once the list has grown well past its last merged size, so the sorting isn't
    // repeated for each piece: after 300,000 merged cells it waits for 1,600,000.
    if (gridRun.Notes->Cells.size() < 2 * merged + 1'000'000) continue;
    MergeCells(gridRun.Notes->Cells);
    merged = gridRun.Notes->Cells.size();
  }
  MergeCells(gridRun.Notes->Cells);
  return noted->second;
}

// All but texts. Answers the number of pieces.
std::size_t PaintNet(Net* net, bool draw) {
  std::vector<const PrimitiveHeader*> poured;
  std::size_t pieces = 0;
  ForEachPrimitiveOfNet(net, [&](const PrimitiveHeader* copper) {
    ++pieces;
    if (copper->Kind == RecordKind::Polygon || copper->Kind == RecordKind::String || !TakesRoom(copper)) return;
    StaysAsItIs(copper) ? poured.push_back(copper) : PaintNoted(NoteCells(copper), draw);
  });
  PaintNoted(NotePouredCells(net, poured), draw);
  return pieces;
}

}  // namespace

void OpenNet(Net* net) {
  if (net == gridRun.OpenNet) return;
  PaintNet(gridRun.OpenNet, true);
  // Notes can be dropped only between the two paintings: the last net has been given back with
  // them, and the next isn't lifted out yet.
  if (gridRun.Noted.size() > mostNoted) gridRun.Noted.clear();
  gridRun.OpenPieces = PaintNet(net, false);
  gridRun.OpenNet = net;
  // One box over everything, so the first claim of a large net covers all of it.
  gridRun.Unclaimed = {{-maxCoordinate, -maxCoordinate, maxCoordinate, maxCoordinate}};
}

void ClaimSharedCells() {
  const auto claim = [](const PrimitiveHeader* copper) {
    const auto noted = gridRun.Noted.find(copper);
    if (noted == gridRun.Noted.end() || !noted->second.Owner) return;
    for (const TakenCell& cell : noted->second.Cells)
      if (cell.times > 0) gridRun.Cells.SetOwner(cell.plane, cell.index, noted->second.Owner);
  };
  if (gridRun.OpenPieces <= manyPieces) return ForEachPrimitiveOfNet(gridRun.OpenNet, claim);
  const Length reach = ToLength(2 * (TrackReach() + ViaReach()));
  for (const WorldBox& box : std::exchange(gridRun.Unclaimed, {})) {
    const WorldBox around = GrowBox(box, reach);
    const ClearanceShape shape =
        RectangleShape({Real(around.X1), Real(around.Y1), Real(around.X2), Real(around.Y2)}, MultiLayer);
    gridRun.Obstacles.ForEachNear(shape, [&](const PrimitiveHeader* copper, const ClearanceShape&) {
      if (copper->Net == gridRun.OpenNet) claim(copper);
      return true;
    });
  }
}

}  // namespace kdx
