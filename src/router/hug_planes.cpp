// hug_planes.cpp: counts that grow towards copper.
#include "router/hug_planes.h"

#include <algorithm>
#include <cstdlib>

#include "boarddb/pad.h"
#include "boarddb/settings.h"
#include "router/grid_run.h"
#include "router/route_grid.h"
#include "router/route_run.h"

namespace kdx {

namespace {

// Keeps a count per cell that is higher near copper, in planes of the cell map that lie beside the
// layers' own. AddToHugPlane picks what counts and hands it to the track or pad part, which both
// write through AddCount; ReadHugCount gives the result back. The weight runs through unchanged,
// so a piece is taken back by the same walk with -1.
constexpr int hugReach = 3;            // cells to either side of a track
constexpr Length shortestTrack = 101;  // units

constexpr int PlaneOf(int layer) { return hugPlaneOf1 + layer - TopLayer; }

// Checks the place but not the plane: callers must have made sure that the layer has one. Counts
// stop at 0 and 255 instead of wrapping round.
void AddCount(int layer, int x, int y, int count) {
  if (!gridRun.Cells.Has(x, y)) return;
  std::uint8_t& cell = gridRun.Cells.Codes(PlaneOf(layer))[gridRun.Cells.IndexOf(x, y)];
  cell = static_cast<std::uint8_t>(std::clamp(cell + count, 0, 255));
}

void AddTrackCounts(const Track& track, int weight) {
  const int x = BoardToCell(track.X1), y = BoardToCell(track.Y1);
  const int dx = BoardToCell(track.X2) - x, dy = BoardToCell(track.Y2) - y;
  const int steps = std::max(std::abs(dx), std::abs(dy));
  const bool isShort = std::abs(std::int64_t{track.X2} - track.X1) < shortestTrack &&
                       std::abs(std::int64_t{track.Y2} - track.Y1) < shortestTrack;
  // In cells a track must run straight or at exactly 45 degrees; only then are `dx / steps` and
  // `dy / steps` exactly -1, 0 or 1.
  if (isShort || steps == 0 || (dx && dy && std::abs(dx) != std::abs(dy))) return;
  for (int i = 0; i <= steps; ++i)
    for (int side = -hugReach; side <= hugReach; ++side)
      AddCount(track.Layer, x + dx / steps * i + (dy ? side : 0), y + dy / steps * i + (dy ? 0 : side),
               (hugReach + 1 - std::abs(side)) * weight);
}

// A square by the larger side, with the same weight throughout.
void AddPadCounts(const Pad& pad, int weight) {
  const Length size = std::max(GetPadMaxSizeX(&pad), GetPadMaxSizeY(&pad));
  const Length reach = size / 2 + GetDesignRuleSettings().PadClearance;
  for (int layer = TopLayer; layer <= BottomLayer; ++layer) {
    if (!gridRun.Cells.HasPlane(PlaneOf(layer)) || (pad.Layer != MultiLayer && pad.Layer != layer)) continue;
    for (int y = BoardToCell(pad.Y - reach); y <= BoardToCell(pad.Y + reach); ++y)
      for (int x = BoardToCell(pad.X - reach); x <= BoardToCell(pad.X + reach); ++x) AddCount(layer, x, y, weight);
  }
}

}  // namespace

void AddToHugPlane(const PrimitiveHeader* primitive, int weight) {
  if (primitive->Kind == RecordKind::Track && IsSignalLayer(primitive->Layer)) {
    if (gridRun.Cells.HasPlane(PlaneOf(primitive->Layer)))
      AddTrackCounts(*static_cast<const Track*>(primitive), weight);
  } else if (primitive->Kind == RecordKind::Pad && gridRun.Habits.HuggingMode == 2 && routeRun.Pass != SmoothingPass) {
    AddPadCounts(*static_cast<const Pad*>(primitive), weight);
  }
}

int ReadHugCount(int layer, int x, int y) {
  return gridRun.Cells.HasPlane(PlaneOf(layer)) && gridRun.Cells.Has(x, y) ? gridRun.Cells.Read(PlaneOf(layer), x, y)
                                                                           : 0;
}

}  // namespace kdx
