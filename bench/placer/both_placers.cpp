// both_placers.cpp: places the components of boards anew, from a heap, and compares with how they were placed.
// usage: bench_both_placers [--to DIRECTORY] BOARD...     the placed boards go to DIRECTORY/rules and
// DIRECTORY/annealing, for bench_real_boards
#include <chrono>
#include <cstdio>
#include <string>
#include <vector>

#include "boarddb/board.h"
#include "boarddb/component.h"
#include "boarddb/connection.h"
#include "boarddb/extents.h"
#include "boarddb/lists.h"
#include "boarddb/net.h"
#include "boarddb/primitive.h"
#include "boarddb/settings.h"
#include "boarddb/transform.h"
#include "boarddb/undo.h"
#include "boarddb/walks.h"
#include "common/file_names.h"
#include "files/board_files.h"
#include "files/text_board.h"
#include "geometry/distances.h"
#include "netlist/net_topology.h"
#include "netlist/unrouting.h"
#include "placer/cluster_placer.h"
#include "placer/statistical_placer.h"

using namespace kdx;

namespace {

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
// Parts without through holes may lie behind one another.
bool IsOnOneSide(const Component* component) {
  for (const Pad* pad = FirstComponentPad(component); pad; pad = NextPad(pad))
    if (pad->Layer == MultiLayer) return false;
  return true;
}

Result CountFaults() {
  struct Place {
    WorldBox box;
    int side;  // 0: both
  };
  std::vector<Place> places;
  ForEachComponent([&](Component* component) {
    places.push_back({GetOwnBox(component), IsOnOneSide(component) ? GetComponentLayer(component) : 0});
  });
  Result result;
  const auto outline = ComputeKeepOutExtents();
  for (std::size_t i = 0; i < places.size(); ++i) {
    const auto& [box, side] = places[i];
    for (std::size_t k = 0; k < i; ++k)
      result.overlaps += BoxesOverlap(box, places[k].box) && (side == places[k].side || side * places[k].side == 0);
    result.outside += box.X1 < outline->X1 || box.X2 > outline->X2 || box.Y1 < outline->Y1 || box.Y2 > outline->Y2;
  }
  return result;
}

void PlaceByRules() { RunClusterPlacer(); }

void PlaceByAnnealing() {
  StatisticalPlacer placer(1);
  if (placer.Build()) placer.Run([] { return true; });
  for (const auto& part : placer.Parts()) {
    const WorldPoint place = placer.PlaceOf(part);
    if (part.QuarterTurns != 0)
      RotateComponentBy(part.Component, part.QuarterTurns * 90, part.Component->X, part.Component->Y, false);
    MoveComponentTo(part.Component, place.X, place.Y);
  }
  ForEachNet(OrderNetConnections);
}

bool PlaceAnew(const std::string& name, const char* method, void (*place)(), const std::string& output) {
  bool fitView = false;
  Board* board = NewBoard();
  SetBoardFileName(name);
  LoadBoardFile(name, fitView);
  SetEcoLogging(false);
  BeginUndoGroup("Unroute");
  UnrouteAllCopper();
  ForEachNet(OrderNetConnections);
  const double byHand = TotalInches();
  const Result before = CountFaults();
  int parts = 0;
  ForEachComponent([&](Component* component) {
    if (!IsLocked(component)) MoveComponentTo(component, Mil(1000), Mil(1000));
    ++parts;
  });
  GetPlacementSettings().PlacementGrid = Mil(25);
  const auto start = std::chrono::steady_clock::now();
  place();
  const double seconds = std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count();
  const Result after = CountFaults();
  std::printf("%-36s %3d parts by %s in %.2f s: %.1f inches (by hand %.1f), %d overlaps (%d), %d outside (%d)\n",
              GetFileBaseName(name).c_str(), parts, method, seconds, TotalInches(), byHand, after.overlaps,
              before.overlaps, after.outside, before.outside);
  std::fflush(stdout);
  if (!output.empty()) WriteTextBoardFile(output + "/" + method + "/" + GetFileBaseName(name) + ".pcb");
  FreeBoard(board);
  return seconds < 5;
}

}  // namespace

int main(int argc, char** argv) {
  const bool hasOutput = argc > 2 && std::string(argv[1]) == "--to";
  const std::string output = hasOutput ? argv[2] : "";
  bool kept = true;
  for (int i = hasOutput ? 3 : 1; i < argc; ++i) {
    kept &= PlaceAnew(argv[i], "rules", PlaceByRules, output);
    kept &= PlaceAnew(argv[i], "annealing", PlaceByAnnealing, output);
  }
  return kept ? 0 : 1;
}
