// statistical_placer.cpp: places the components of boards by annealing, from a heap, and compares with how they were
// placed.
#include "placer/statistical_placer.h"

#include <string>

#include "boarddb/board.h"
#include "boarddb/connection.h"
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

// Each board named on the command line is loaded and unrouted, its unlocked components are heaped
// on one point, and StatisticalPlacer finds new places for them. The placer's answer has to be
// carried over to the components before the new length can be measured. TotalInches orders the
// connections of each net anew on every call, so both lengths belong to the positions of that
// moment. Only the time decides the exit status.
double TotalInches() {
  double total = 0;
  ForEachNet(OrderNetConnections);
  ForEachConnection([&](Connection* connection) {
    const Pad *a = GetConnectionPadA(connection), *b = GetConnectionPadB(connection);
    total += double(ManhattanDistance(a->X, a->Y, b->X, b->Y)) / 1e7;
  });
  return total;
}

bool PlaceAnew(const std::string& name) {
  bool fitView = false;
  Board* board = NewBoard();
  SetBoardFileName(name);
  LoadBoardFile(name, fitView);
  SetEcoLogging(false);
  BeginUndoGroup("Unroute");
  UnrouteAllCopper();
  const double byHand = TotalInches();
  ForEachComponent([&](Component* component) {
    if (!IsLocked(component)) MoveComponentTo(component, Mil(1000), Mil(1000));
  });
  GetPlacementSettings().PlacementGrid = Mil(25);
  double seconds;
  {
    StatisticalPlacer placer(1);
    placer.Build();
    // Only Run is timed, neither Build nor the moving of components below.
    seconds = SecondsOf([&] { placer.Run([] { return true; }); });
    for (const auto& part : placer.Parts()) {
      const WorldPoint place = placer.PlaceOf(part);
      // Turned first, about the component's own reference point, then moved to its final place.
      // Three quarter turns make 270 degrees.
      if (part.QuarterTurns)
        RotateComponentBy(part.Component, part.QuarterTurns * 90, part.Component->X, part.Component->Y, false);
      MoveComponentTo(part.Component, place.X, place.Y);
    }
    // Printed inside the block, because the placer and its parts are gone after it, and before
    // FreeBoard, because TotalInches needs the board.
    std::printf("%-36s %3d parts in %.2f s: %.1f inches (by hand %.1f), overlaps cost %.1f\n",
                GetFileBaseName(name).c_str(), int(placer.Parts().size()), seconds, TotalInches(), byHand,
                placer.Cost()[3]);
  }
  FreeBoard(board);
  return seconds < 5;
}

}  // namespace

int main(int argc, char** argv) {
  bool kept = true;
  for (int i = 1; i < argc; ++i) kept &= PlaceAnew(argv[i]);
  return kept ? 0 : 1;
}
