// both_placers.cpp: places the components of real boards anew, from a heap, and compares with how they were placed.
// usage: bench_both_placers DIRECTORY [--route] [--only NAME] [--to OUTPUT]     DIRECTORY holds NAME-open.pcb;
// --route also tells what stays open on both placements, on the grid of the job and two finer ones; the placed boards
// go to OUTPUT/NAME-METHOD.pcb
#include <algorithm>
#include <chrono>
#include <cstdio>
#include <ctime>
#include <filesystem>
#include <string>
#include <unordered_map>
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
#include "boarddb/walks.h"
#include "common/units.h"
#include "files/board_files.h"
#include "files/text_board.h"
#include "geometry/distances.h"
#include "netlist/follow_copper.h"
#include "netlist/net_topology.h"
#include "netlist/unrouting.h"
#include "placer/board_shape.h"
#include "placer/cluster_placer.h"
#include "placer/label_places.h"
#include "placer/placed_unit.h"
#include "placer/statistical_placer.h"
#include "platform/event_loop.h"
#include "router/auto_route.h"
#include "support/routing_rules.h"

using namespace kdx;

namespace {

struct Job {
  const char* name;
  double grid, largeClearance, smallClearance;  // mil, of placing
  RoutingRules routing;
};
constexpr Job jobs[] = {
    {"ecc83-pp", 25, 50, 20, {2, 10, 10, 50, 25}},
    {"carte_test", 25, 50, 20, {2, 10, 10, 50, 25}},
    {"complex_hierarchy", 25, 50, 20, {2, 10, 10, 50, 25}},
    {"flat_hierarchy", 25, 50, 20, {2, 10, 10, 50, 25}},
    {"pic_programmer", 25, 50, 20, {2, 10, 10, 50, 25}},
    {"interf_u", 25, 50, 20, {2, 10, 10, 50, 25}},
    {"StickHub", 5, 10, 8, {2, 6, 6, 24, 12}},
    {"kit-dev-coldfire-xilinx_5213", 10, 30, 15, {2, 8, 7.8, 40, 16}},
    {"video", 10, 20, 10, {4, 8, 7, 35, 15}},
};

void ApplyRules(const Job& job) {
  PlacementSettings& placement = GetPlacementSettings();
  placement.PlacementGrid = Mil(job.grid);
  placement.LargeComponentClearance = Mil(job.largeClearance);
  placement.SmallComponentClearance = Mil(job.smallClearance);
  ApplyRoutingRules(job.routing);
}

double TotalInches() {
  double total = 0;
  ForEachConnection([&](Connection* connection) {
    const Pad *a = GetConnectionPadA(connection), *b = GetConnectionPadB(connection);
    total += double(ManhattanDistance(a->X, a->Y, b->X, b->Y)) / Mil(1000);
  });
  return total;
}

struct Faults {
  int overlaps = 0, outside = 0, coveredNames = 0, coveredTexts = 0;
};

// Parts without through holes may lie behind one another.
Faults CountFaults() {
  std::vector<Component*> parts;
  std::unordered_map<const Component*, PlacedUnit> units;
  NetNumbers nets;
  ForEachComponent([&](Component* component) {
    parts.push_back(component);
    units.emplace(component, TakeUnit(component, 0, nets));
  });
  const auto meetAslant = [&](const Component* a, const Component* b) {
    const PlacedUnit &one = units.at(a), &other = units.at(b);
    return !(one.IsAslant || other.IsAslant) ||
           BoxesOverlap(ShiftBox(one.Slant, SlantPoint(one.At)), ShiftBox(other.Slant, SlantPoint(other.At)));
  };
  const auto reaches = [](const Component* part, const WorldBox& box) {
    for (const Pad* pad = FirstComponentPad(part); pad; pad = NextPad(pad))
      if (pad->Layer == MultiLayer && BoxesOverlap(GetPadIndexBox(pad), box)) return true;
    return false;
  };
  Faults faults;
  const auto outline = ComputeKeepOutExtents();
  for (const Component* a : parts) {
    const WorldBox box = GetOwnBox(a);
    faults.outside += UnionBox(box, *outline) != *outline;
    const bool hasName = a->ShowDesignator;
    const WorldBox name = GetStringIndexBox(GetComponentDesignator(a));
    bool isCovered = false;
    for (const Component* b : parts) {
      const bool isSameSide = GetComponentLayer(a) == GetComponentLayer(b);
      const WorldBox other = GetOwnBox(b);
      if (a < b && BoxesOverlap(box, other) && meetAslant(a, b))
        faults.overlaps += isSameSide || reaches(a, other) || reaches(b, box);
      if (!hasName || !isSameSide) continue;
      isCovered |= a != b && b->ShowDesignator && BoxesOverlap(name, GetStringIndexBox(GetComponentDesignator(b)));
      for (const Pad* pad = FirstComponentPad(b); pad; pad = NextPad(pad))
        isCovered |= BoxesOverlap(name, GetPadIndexBox(pad));
    }
    faults.coveredNames += isCovered;
  }
  for (const PlacedUnit::Land& text : FindFreeTexts())
    faults.coveredTexts += std::any_of(parts.begin(), parts.end(), [&](const Component* part) {
      if (SideOfComponent(part) != text.Side) return reaches(part, text.Box);
      return BoxesOverlap(GetOwnBox(part), text.Box) ||
             (part->ShowDesignator && BoxesOverlap(GetStringIndexBox(GetComponentDesignator(part)), text.Box));
    });
  return faults;
}

void PlaceByRules() { RunClusterPlacer(); }

void PlaceByAnnealing() {
  StatisticalPlacer placer;
  if (placer.Build()) placer.Run([] { return true; });
  for (const StatisticalPlacer::Part& part : placer.Parts()) {
    const WorldPoint place = placer.PlaceOf(part);
    const int turns = StatisticalPlacer::TurnsLeft(part, part.Component);
    RotateComponentBy(part.Component, turns * 90, part.Component->X, part.Component->Y, false);
    MoveComponentTo(part.Component, place.X, place.Y);
  }
  PlaceLabels();
  ForEachNet(OrderConnectionsOfPlacedNet);
}

void Unroute() {
  UnrouteAllCopper();
  FollowAllCopper();
  ForEachNet(OrderConnectionsOfPlacedNet);
}

struct Arguments {
  std::string directory, only, output;
  bool routes = false;
};

bool Measure(const Job& job, const char* method, void (*place)(), const Arguments& options) {
  const std::string name = options.directory + "/" + job.name + "-open.pcb";
  if (!std::filesystem::exists(name)) return std::printf("%s is missing\n", name.c_str()), false;
  bool fitView = false;
  Board* const board = NewBoard();
  if (LoadBoardFile(name, fitView) == LoadFailed) return false;
  SetEcoLogging(false);
  ApplyRules(job);
  Unroute();
  const double byHand = TotalInches();
  const Faults before = CountFaults();
  int parts = 0;
  double seconds = 0;
  if (place) {
    ForEachComponent([&](Component* component) {
      if (!IsLocked(component)) MoveComponentTo(component, Mil(1000), Mil(1000));
      ++parts;
    });
    const auto start = std::chrono::steady_clock::now();
    place();
    seconds = std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count();
  }
  const Faults after = CountFaults();
  const double inches = TotalInches();
  if (!options.output.empty()) WriteTextBoardFile(options.output + "/" + job.name + "-" + method + ".pcb");
  std::printf(
      "%-28s %-9s %3d parts %5.2f s  %6.1f in (%6.1f)  %d overlaps (%d)  %d outside (%d)  %d names (%d)  %d texts (%d)",
      job.name, method, parts, seconds, inches, byHand, after.overlaps, before.overlaps, after.outside, before.outside,
      after.coveredNames, before.coveredNames, after.coveredTexts, before.coveredTexts);
  if (options.routes) {
    std::printf("  open");
    for (double share : {1.0, 0.92, 0.84}) {  // results jump with the grid
      Unroute();
      GetRouterSettings().RouteGrid = Mil(share * job.routing.grid);
      AutoRouteAll();
      std::printf(" %d", CountOpenConnections());
    }
  }
  std::printf("\n");
  std::fflush(stdout);
  FreeBoard(board);
  return seconds < 5 && after.overlaps <= before.overlaps && after.outside <= before.outside;
}

}  // namespace

int main(int argc, char** argv) {
  StartApplication(argc, argv);
  if (argc < 2) return 2;
  Arguments options{argv[1], "", ""};
  for (int i = 2; i < argc; ++i) {
    const std::string option = argv[i];
    if (option == "--route") options.routes = true;
    if (option == "--only" && i + 1 < argc) options.only = argv[++i];
    if (option == "--to" && i + 1 < argc) options.output = argv[++i];
  }
  bool kept = true;
  for (const Job& job : jobs) {
    if (!options.only.empty() && options.only != job.name) continue;
    if (options.routes) kept &= Measure(job, "as it was", nullptr, options);
    kept &= Measure(job, "rules", PlaceByRules, options);
    kept &= Measure(job, "annealing", PlaceByAnnealing, options);
  }
  return kept ? 0 : 1;
}
