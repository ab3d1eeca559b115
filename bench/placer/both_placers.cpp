// both_placers.cpp: places the components of real boards anew, from a heap, and compares with how they were placed.
// usage: bench_both_placers DIRECTORY [--route GRIDS] [--only NAME [--like JOB]] [--to OUTPUT] [--seed N] [--lock]
//   [--method METHOD] [--layers N]
// DIRECTORY holds NAME-open.pcb; --like tells whose rules a board takes that is no job itself; --route also tells what
// stays open on both placements, on so many grids, that of the job and finer ones; --lock leaves connectors where they
// are; --layers when tracks use others than those of the job; the placed boards go to OUTPUT/NAME-METHOD.pcb
#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <ctime>
#include <filesystem>
#include <initializer_list>
#include <string>
#include <string_view>
#include <unordered_map>
#include <utility>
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
#include "netlist/component_clearance.h"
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

// Measure compares it with the processor time of placing; routing afterwards is not counted.
constexpr double mostSeconds = 40;  // of all processors together

struct Job {
  const char* name;
  double grid, largeClearance, smallClearance;  // mil, of placing
  RoutingRules routing;
};
// The names are also those of the files, NAME-open.pcb, and what --only and --like are compared
// with.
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

// Turns the rules of placing from mil into units of the board. They have to be set before a placer
// runs.
void ApplyRules(const Job& job) {
  PlacementSettings& placement = GetPlacementSettings();
  placement.PlacementGrid = Mil(job.grid);
  placement.LargeComponentClearance = Mil(job.largeClearance);
  placement.SmallComponentClearance = Mil(job.smallClearance);
  ApplyRoutingRules(job.routing);
}

// The length of all connections, measured across plus up between their two pads. Pads 300 mil
// apart in x and 400 mil in y count as 0.7 inches. A thousand mil are an inch.
double TotalInches() {
  double total = 0;
  ForEachConnection([&](Connection* connection) {
    const Pad *a = GetConnectionPadA(connection), *b = GetConnectionPadB(connection);
    total += double(ManhattanDistance(a->X, a->Y, b->X, b->Y)) / Mil(1000);
  });
  return total;
}

// overlaps counts pairs of parts. The names and texts count once each, however many things cover
// them.
struct Faults {
  int overlaps = 0, tooNear = 0, outside = 0, coveredNames = 0, coveredTexts = 0;
};

// Parts without through holes may lie behind one another.
Faults CountFaults() {
  // The units are taken once for every part, as the loops below compare each part with every
  // other.
  std::vector<Component*> parts;
  std::unordered_map<const Component*, PlacedUnit> units;
  NetNumbers nets;
  ForEachComponent([&](Component* component) {
    parts.push_back(component);
    units.emplace(component, TakeUnit(component, 0, nets));
  });
  // A second test for pairs whose upright boxes already overlap. If both parts stand upright, that
  // has settled it. If one is aslant, the boxes along the slanted axes must overlap too, since two
  // slanted parts can be clear of each other while their upright boxes cross at a corner.
  const auto meetAslant = [&](const Component* a, const Component* b) {
    const PlacedUnit &one = units.at(a), &other = units.at(b);
    return !(one.IsAslant || other.IsAslant) ||
           BoxesOverlap(ShiftBox(one.Slant, SlantPoint(one.At)), ShiftBox(other.Slant, SlantPoint(other.At)));
  };
  // Tells whether a pad that goes through all layers touches the box. Only such pads matter to
  // what lies on the other side.
  const auto reaches = [](const Component* part, const WorldBox& box) {
    for (const Pad* pad = FirstComponentPad(part); pad; pad = NextPad(pad))
      if (pad->Layer == MultiLayer && BoxesOverlap(GetPadIndexBox(pad), box)) return true;
    return false;
  };
  Faults faults;
  faults.tooNear = int(FindTooNear(ListPlacedParts()).size());
  const auto outline = ComputeKeepOutExtents();
  for (const Component* a : parts) {
    const WorldBox box = GetOwnBox(a);
    // Joining a box that lies within the outline leaves the outline as it was; a box that sticks
    // out makes it larger, and the part counts.
    faults.outside += UnionBox(box, *outline) != *outline;
    const bool hasName = a->ShowDesignator;
    const WorldBox name = GetStringIndexBox(GetComponentDesignator(a));
    bool isCovered = false;
    for (const Component* b : parts) {
      const bool isSameSide = GetComponentLayer(a) == GetComponentLayer(b);
      const WorldBox other = GetOwnBox(b);
      // a < b takes each pair once and no part with itself. Parts on different sides only count
      // when a through pad of one reaches the box of the other.
      if (a < b && BoxesOverlap(box, other) && meetAslant(a, b))
        faults.overlaps += isSameSide || reaches(a, other) || reaches(b, box);
      // What follows needs both orders of a pair, as the name of a may be covered by b and that of
      // b by a. So it stands after the pair test and not under a < b.
      if (!hasName || !isSameSide) continue;
      // Skips the part's own name, which would cover itself. The loop over the pads below does not
      // skip it, so a name on the pads of its own part is covered as well.
      isCovered |= a != b && b->ShowDesignator && BoxesOverlap(name, GetStringIndexBox(GetComponentDesignator(b)));
      for (const Pad* pad = FirstComponentPad(b); pad; pad = NextPad(pad))
        isCovered |= BoxesOverlap(name, GetPadIndexBox(pad));
    }
    faults.coveredNames += isCovered;
  }
  // A part on the side of the text covers it with its box or its visible name, a part on the other
  // side only with a through pad.
  for (const PlacedUnit::Land& text : FindFreeTexts())
    faults.coveredTexts += std::any_of(parts.begin(), parts.end(), [&](const Component* part) {
      if (SideOfComponent(part) != text.Side) return reaches(part, text.Box);
      return BoxesOverlap(GetOwnBox(part), text.Box) ||
             (part->ShowDesignator && BoxesOverlap(GetStringIndexBox(GetComponentDesignator(part)), text.Box));
    });
  return faults;
}

// The beginning must be followed at once by the first digit. C12 matches C, but CN3 does not,
// because its first digit is at 2 and not at 1. A designator without digits matches nothing.
bool IsNamed(const Component* component, std::initializer_list<std::string_view> beginnings) {
  const std::string name = GetComponentDesignatorText(component);
  return std::any_of(beginnings.begin(), beginnings.end(), [&](std::string_view beginning) {
    return name.starts_with(beginning) && name.find_first_of("0123456789") == beginning.size();
  });
}

// How far supply capacitors and crystals stand from the nearest pins of chips on their nets: the median, in mil.
struct Ways {
  // 0 when the board has none that could be measured.
  double capacitors, crystals;
};
Ways MeasureWays() {
  struct OfNet {
    int pads = 0;
    std::vector<const Pad*> ofChips;
  };
  std::unordered_map<const Net*, OfNet> nets;
  // A pass of its own, because a chip may come after the capacitor beside it, and the ways need
  // all chip pins of a net.
  ForEachComponent([&](Component* component) {
    for (const Pad* pad = FirstComponentPad(component); pad; pad = NextPad(pad)) {
      // Pads without a net gather under the null key, which the second pass leaves out.
      OfNet& net = nets[GetNetOnBoard(pad)];
      ++net.pads;
      if (IsNamed(component, {"U", "IC"})) net.ofChips.push_back(pad);
    }
  });
  std::vector<double> capacitors, crystals;
  ForEachComponent([&](Component* component) {
    const bool isCrystal = IsNamed(component, {"X", "Y"});
    if (!isCrystal && !IsNamed(component, {"C"})) return;
    std::vector<std::pair<int, double>> ways;  // with the pads on each net: the fewest are not ground's
    for (const Pad* pad = FirstComponentPad(component); pad; pad = NextPad(pad)) {
      const OfNet& net = nets[GetNetOnBoard(pad)];
      if (!GetNetOnBoard(pad) || net.ofChips.empty()) continue;
      double nearest = maxCoordinate;
      // Straight distance to the closest chip pin on the same net, from a start that any real pin
      // undercuts.
      for (const Pad* pin : net.ofChips) nearest = std::min(nearest, Distance(pad->X, pad->Y, pin->X, pin->Y));
      ways.emplace_back(net.pads, nearest / Mil(1));
    }
    // A capacitor needs two pads on nets with chip pins, as between a supply and ground; one is
    // enough for a crystal. Pairs compare by their first value, so the pad on the net with the
    // fewest pads counts: of (40, 100) and (3, 250) the way is 250 mil.
    if (ways.size() < (isCrystal ? 1 : 2)) return;
    (isCrystal ? crystals : capacitors).push_back(std::min_element(ways.begin(), ways.end())->second);
  });
  // Sorts the vector in place. With an even number it takes the upper of the two in the middle,
  // and with none it gives 0.
  const auto median = [](std::vector<double>& values) {
    std::sort(values.begin(), values.end());
    return values.empty() ? 0 : values[values.size() / 2];
  };
  return {median(capacitors), median(crystals)};
}

void PlaceByRules(unsigned seed) { RunClusterPlacer(seed); }

void PlaceByAnnealing(unsigned seed) {
  StatisticalPlacer placer(seed);
  // Runs only if Build succeeds. The parts are then brought from the placer to the board, as the
  // annealing works on its own places.
  if (placer.Build()) placer.Run([] { return true; });
  for (const StatisticalPlacer::Part& part : placer.Parts()) {
    const WorldPoint place = placer.PlaceOf(part);
    const int turns = StatisticalPlacer::TurnsLeft(part, part.Component);
    // Turns the part about its own reference point, 90 degrees for each turn left, before it is
    // moved. The place below is absolute, so where the part stood before does not matter.
    RotateComponentBy(part.Component, turns * 90, part.Component->X, part.Component->Y, false);
    MoveComponentTo(part.Component, place.X, place.Y);
  }
  // Labels come once all parts have their places. The connections are ordered last, since which
  // pads are near each other has changed.
  PlaceLabels();
  ForEachNet(OrderConnectionsOfPlacedNet);
}

// Removes the tracks, lets the nets follow the copper that is left, then orders their connections
// for the present places. The order matters, as the connections are chosen for what is no longer
// joined.
void Unroute() {
  UnrouteAllCopper();
  FollowAllCopper();
  ForEachNet(OrderConnectionsOfPlacedNet);
}

struct Arguments {
  std::string directory, only, like, output, method;
  // At 0 nothing is routed and the placement by hand is not listed.
  int grids = 0;   // to route on
  int layers = 0;  // of tracks, when not those of the job
  unsigned seed = 0;
  bool locksConnectors = false;
};

// Loads the board anew for each method, so none sees what another left. Without a place function
// the parts stay where they are, and only routing tells something. The result says whether the
// placement keeps the limits, not how well it routes.
bool Measure(const Job& job, const char* method, void (*place)(unsigned), const Arguments& options) {
  const std::string name = options.directory + "/" + job.name + "-open.pcb";
  // A missing file counts as a failure of this job, and main goes on with the next.
  if (!std::filesystem::exists(name)) return std::printf("%s is missing\n", name.c_str()), false;
  bool fitView = false;
  Board* const board = NewBoard();
  if (LoadBoardFile(name, fitView) == LoadFailed) return false;
  SetEcoLogging(false);
  ApplyRules(job);
  // Done before the first figures, so that both placements are measured by connections without
  // copper.
  Unroute();
  // These three must be taken before the parts are moved, as the board itself keeps no second copy
  // of its old places.
  const double byHand = TotalInches();
  const Faults before = CountFaults();
  const Ways waysBefore = MeasureWays();
  int parts = 0;
  double seconds = 0;
  if (place) {
    ForEachComponent([&](Component* component) {
      // Locks before the next line asks, so that connectors stay out of the heap.
      if (options.locksConnectors && IsNamed(component, {"J", "P", "CN", "CON", "BUS"})) LockPrimitive(component);
      // All parts that may move go to one point, which hides the old placement from the placer.
      // Locked ones stay, but parts counts them too.
      if (!IsLocked(component)) MoveComponentTo(component, Mil(1000), Mil(1000));
      ++parts;
    });
    const std::clock_t start = std::clock();  // of the processor: the machine may be busy
    place(options.seed);
    seconds = double(std::clock() - start) / CLOCKS_PER_SEC;
  }
  // Taken before routing, like the figures by hand, so that tracks have no part in the comparison.
  const Faults after = CountFaults();
  const double inches = TotalInches();
  const Ways ways = MeasureWays();
  // Saved before the routing below, so the file shows the bare placement.
  if (!options.output.empty()) WriteTextBoardFile(options.output + "/" + job.name + "-" + method + ".pcb");
  // The figures in brackets are those of the placement by hand.
  std::printf(
      "%-28s %-9s %3d parts %5.2f s  %6.1f in (%6.1f)  %d overlaps (%d)  %d near (%d)  %d outside (%d)  %d names (%d)  "
      "%d texts (%d) "
      "capacitors %3.0f (%3.0f)  crystals %4.0f (%4.0f)",
      job.name, method, parts, seconds, inches, byHand, after.overlaps, before.overlaps, after.tooNear, before.tooNear,
      after.outside, before.outside, after.coveredNames, before.coveredNames, after.coveredTexts, before.coveredTexts,
      ways.capacitors, waysBefore.capacitors, ways.crystals, waysBefore.crystals);
  if (options.grids > 0) {
    std::printf("  open");
    // Each round starts without tracks and takes a grid 8 hundredths of the job's finer than the
    // last: from 10 mil it goes to 9.2 and 8.4.
    for (int n = 0; n < options.grids; ++n) {  // results jump with the grid
      Unroute();
      GetRouterSettings().RouteGrid = Mil((1 - 0.08 * n) * job.routing.grid);
      AutoRouteAll();
      std::printf(" %d", CountOpenConnections());
    }
  }
  std::printf("\n");
  // A job can take long, so its line is shown at once even when the output goes to a file.
  std::fflush(stdout);
  FreeBoard(board);
  // Overlaps and parts outside may not exceed those of the placement by hand. Lengths, near parts,
  // names, texts and open connections are printed only.
  return seconds < mostSeconds && after.overlaps <= before.overlaps && after.outside <= before.outside;
}

}  // namespace

int main(int argc, char** argv) {
  StartApplication(argc, argv);
  // 2 for a missing directory, apart from 1 for a placement that fails.
  if (argc < 2) return 2;
  Arguments options;
  options.directory = argv[1];
  // An option with a value takes the next word by moving i on. Without a next word, it is passed
  // over like an unknown one.
  for (int i = 2; i < argc; ++i) {
    const std::string option = argv[i];
    if (option == "--lock") options.locksConnectors = true;
    if (option == "--route" && i + 1 < argc) options.grids = std::atoi(argv[++i]);
    if (option == "--layers" && i + 1 < argc) options.layers = std::atoi(argv[++i]);
    if (option == "--seed" && i + 1 < argc) options.seed = unsigned(std::atoi(argv[++i]));
    if (option == "--method" && i + 1 < argc) options.method = argv[++i];
    if (option == "--only" && i + 1 < argc) options.only = argv[++i];
    if (option == "--like" && i + 1 < argc) options.like = argv[++i];
    if (option == "--to" && i + 1 < argc) options.output = argv[++i];
  }
  bool kept = true;
  // A copy, because the name and the layers may be replaced below while the table is constant.
  for (Job job : jobs) {
    // With --like the job is looked up by that name, and --only then just names the file. So
    // "--only mine --like video" loads mine-open.pcb under the rules of video.
    if (!options.only.empty() && (options.like.empty() ? options.only : options.like) != job.name) continue;
    // The pointer stays valid because options lives until the end of main.
    if (!options.like.empty()) job.name = options.only.c_str();
    if (options.layers > 0) job.routing.layers = options.layers;
    const auto isWanted = [&](const char* method) { return options.method.empty() || options.method == method; };
    // Without routing this line would only repeat the figures that the other methods show in
    // brackets.
    if (isWanted("hand") && options.grids > 0) kept &= Measure(job, "hand", nullptr, options);
    if (isWanted("rules")) kept &= Measure(job, "rules", PlaceByRules, options);
    if (isWanted("annealing")) kept &= Measure(job, "annealing", PlaceByAnnealing, options);
  }
  return kept ? 0 : 1;
}
