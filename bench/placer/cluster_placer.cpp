// cluster_placer.cpp: places the components of boards anew, from a heap, and compares with how they were placed.
#include "placer/cluster_placer.h"

#include <cstdlib>
#include <string>

#include "boarddb/board.h"
#include "boarddb/connection.h"
#include "boarddb/extents.h"
#include "boarddb/net.h"
#include "boarddb/primitive.h"
#include "boarddb/settings.h"
#include "boarddb/transform.h"
#include "boarddb/undo.h"
#include "boarddb/walks.h"
#include "common/file_names.h"
#include "files/board_files.h"
#include "geometry/distances.h"
#include "netlist/net_topology.h"
#include "netlist/unrouting.h"
#include "support/measure.h"

using namespace kdx;

namespace {

// Each board named on the command line is loaded, unrouted and placed again by RunClusterPlacer,
// and one line prints the new connection length and faults beside those of the placement it came
// with. TotalInches and CountFaults read whatever positions the current board has, so PlaceAnew
// calls both once before it moves anything and once after the placer has run. The exit status
// depends on the placer's time alone.
double TotalInches() {
  double total = 0;
  ForEachConnection([&](Connection* connection) {
    const Pad *a = GetConnectionPadA(connection), *b = GetConnectionPadB(connection);
    total += double(ManhattanDistance(a->X, a->Y, b->X, b->Y)) / 1e7;
  });
  return total;
}

struct Result {
  int overlaps = 0, outside = 0;
};
Result CountFaults() {
  std::vector<WorldBox> boxes;
  ForEachComponent([&](Component* component) { boxes.push_back(GetOwnBox(component)); });
  Result result;
  const auto outline = ComputeKeepOutExtents();
  // Each pair is tested once, as k stays below i: four boxes make six tests.
  for (std::size_t i = 0; i < boxes.size(); ++i) {
    for (std::size_t k = 0; k < i; ++k) result.overlaps += BoxesOverlap(boxes[i], boxes[k]);
    // The comparisons are strict, so a box that just reaches the outline is inside. One that
    // sticks out on two sides still counts once.
    result.outside += boxes[i].X1 < outline->X1 || boxes[i].X2 > outline->X2 || boxes[i].Y1 < outline->Y1 ||
                      boxes[i].Y2 > outline->Y2;
  }
  return result;
}

bool PlaceAnew(const std::string& name) {
  bool fitView = false;
  Board* board = NewBoard();
  SetBoardFileName(name);
  LoadBoardFile(name, fitView);
  SetEcoLogging(false);
  BeginUndoGroup("Unroute");
  UnrouteAllCopper();
  // Must come before byHand is taken: TotalInches here sums the connections as they stand and does
  // not order them.
  ForEachNet(OrderNetConnections);
  const double byHand = TotalInches();
  const Result before = CountFaults();
  int parts = 0;
  ForEachComponent([&](Component* component) {
    // All unlocked components go to one point, so nothing of their old placement is left to help
    // the placer. Locked ones stay, but are counted in parts.
    if (!IsLocked(component)) MoveComponentTo(component, Mil(1000), Mil(1000));
    ++parts;
  });
  GetPlacementSettings().PlacementGrid = Mil(25);
  const double seconds = SecondsOf(RunClusterPlacer);
  const Result after = CountFaults();
  std::printf("%-36s %3d parts in %.2f s: %.1f inches (by hand %.1f), %d overlaps (%d), %d outside (%d)\n",
              GetFileBaseName(name).c_str(), parts, seconds, TotalInches(), byHand, after.overlaps, before.overlaps,
              after.outside, before.outside);
  FreeBoard(board);
  return seconds < 5;
}

}  // namespace

int main(int argc, char** argv) {
  bool kept = true;
  for (int i = 1; i < argc; ++i) kept &= PlaceAnew(argv[i]);
  return kept ? 0 : 1;
}
