// close_routes.cpp: all connections haggle over the room; who is then still in the way of others looks for what is
// left.
#include "placer/close_routes.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <limits>

#include "geometry/distances.h"
#include "placer/trial_routes.h"

namespace kdx {

namespace {

// Estimates how many connections of a placement find no room, by routing them on a grid of nodes
// per layer. The constructor marks who owns the nodes, finds where paths can leave the lands and
// orders each net into ways between two lands. CountOpen then lets nets share nodes at a rising
// price, round after round, and RouteLeft takes out what still conflicts and retries it without
// sharing. The counts in nodes_ tie this together: a net is withdrawn by Use before its paths
// change and entered again afterwards.
constexpr int nobody = -1, everybody = -2;  // who owns a node
constexpr int noWay = std::numeric_limits<int>::max();

// Thus a lane of 20 gives a pitch of 10, and parallel tracks run two nodes apart.
constexpr double nodesOfLane = 2;
constexpr double mostNodes = 50'000;  // of trial routes
constexpr int largestVia = 4;         // lanes
constexpr double slack = 0.1;         // of the way between two nodes: a router is not bound to them

// 14 is about 10 times the root of 2. Following copper of the same net costs almost nothing, so
// that branches join it instead of running beside it.
constexpr int straightCost = 10, slantCost = 14, againstLayer = 3, ownCost = 1, viaCost = 100;
// Costs are sorted into steps of 4, and the detour is limited in the same steps.
constexpr int longestDetour = 4, moreDetour = 8000, costStep = 4;
constexpr int rounds = 12;
// Over the rounds, cut to whole numbers, the price goes 5, 7, 11, 16, 25, 37, 56, 85, 128, 192,
// 200, 200. Low at first, so that nets take their best way and show where it gets tight.
constexpr double firstPrice = 5, growth = 1.5, lastPrice = 200;
constexpr int dearer = 3, mostDearer = 2000;
constexpr int viaPrice = 3;  // times that of a node

struct Move {
  int X, Y;
};
// A node remembers the move that led to it by its index here, and TraceBack takes it back by the
// same table.
constexpr Move moves[] = {{1, 0}, {-1, 0}, {0, 1}, {0, -1}, {1, 1}, {1, -1}, {-1, 1}, {-1, -1}};
// What a node has as Before: 0 to 7 is a move, 8 and up the layer that a via came from, 255 the
// start of the path.
constexpr int fromLayer = 8, fromNowhere = 255;  // after the moves

// Inside the box the gap is 0.
double SquaredGap(const WorldBox& b, double x, double y) {
  const double dx = std::max({b.X1 - x, x - b.X2, 0.0}), dy = std::max({b.Y1 - y, y - b.Y2, 0.0});
  return dx * dx + dy * dy;
}

// Moves the grid by a part of a pitch, so that another grid number tries the same placement with
// nodes elsewhere. Grid 0 starts at the edge; grid 1 with a share of 0.7549 starts that part of a
// pitch before it.
double OriginOf(Length edge, int grid, double share, double pitch) { return edge - std::fmod(grid * share, 1) * pitch; }

}  // namespace

// Keeps both the grid and the offset tables small: at 4 lanes a via spans 8 nodes.
bool CloseRoutes::Suit(const PlacementTask& task) {
  return TrialRoutes::CountNodes(task) <= mostNodes && task.Via <= largestVia * task.Lane;
}

// Nodes begin as everybody's, and the margin around the board stays so. Paths cannot enter it, and
// it is wider than the farthest offset, so that adding offsets to a path's node stays within the
// arrays. The offset tables need columns_ and margin_ and therefore come after them.
CloseRoutes::CloseRoutes(const PlacementTask& task, std::span<const PlacedUnit> units, int grid)
    : task_(task),
      pitch_(task.Lane / nodesOfLane),
      margin_(int(task.Via / pitch_) + 2),
      layers_(task.Layers),
      originX_(OriginOf(task.Outline.X1, grid, 0.7549, pitch_)),
      originY_(OriginOf(task.Outline.Y1, grid, 0.5698, pitch_)),
      columns_(int((task.Outline.X2 - originX_) / pitch_) + 1 + 2 * margin_),
      rows_(int((task.Outline.Y2 - originY_) / pitch_) + 1 + 2 * margin_),
      slack_(slack * pitch_),
      nodes_(std::size_t(columns_) * rows_ * layers_, {everybody, noWay}),
      viaOwners_(std::size_t(columns_) * rows_, everybody),
      betweenTracks_(OffsetsWithin(task.Lane)),
      trackToVia_(OffsetsWithin((double(task.Lane) + task.Via) / 2)),
      betweenVias_(OffsetsWithin(task.Via)) {
  // Has to come before the lands: Block gives a free node to a net, and this would free it again.
  TakeOutline();
  for (const PlacedUnit& unit : units)
    for (const Land& land : unit.Lands) {
      const Land placed = PlaceLand(unit, land);
      Block(placed);
      if (land.Net >= int(nets_.size())) nets_.resize(land.Net + 1);
      if (land.Net >= 0) nets_[land.Net].Sites.push_back(int(sites_.size()));
      sites_.push_back({placed, MiddleOf(placed.Box)});
    }
  // Only now, since an exit depends on the owners and lands of the other nets as well. A net with
  // fewer than two lands needs no way.
  for (Net& net : nets_) {
    if (net.Sites.size() < 2) continue;
    for (int site : net.Sites) FindExits(site);
    OrderWays(net);
  }
}

// Returns fractions of nodes, counted with the margin.
std::pair<double, double> CloseRoutes::GridPlaceOf(WorldPoint point) const {
  return {(point.X - originX_) / pitch_ + margin_, (point.Y - originY_) / pitch_ + margin_};
}

// A land with a slant is the overlap of its box and a second box in axes turned by 45 degrees, so
// the point has to be near both. An empty Slant stands for a plain box.
bool CloseRoutes::IsNear(const Land& land, double x, double y, double reach) const {
  constexpr double slant = 0.70710678;
  const double atX = originX_ + (x - margin_) * pitch_, atY = originY_ + (y - margin_) * pitch_;
  return SquaredGap(land.Box, atX, atY) < reach * reach &&
         (land.Slant == WorldBox() || SquaredGap(land.Slant, slant * (atX - atY), slant * (atX + atY)) < reach * reach);
}

int CloseRoutes::NearestColumn(double x) const {
  return int(std::lround(std::clamp(x, double(margin_), double(columns_ - 1 - margin_))));
}

int CloseRoutes::NearestRow(double y) const {
  return int(std::lround(std::clamp(y, double(margin_), double(rows_ - 1 - margin_))));
}

// Goes through the nodes around the land's box and lets IsNear decide. Limiting the range to the
// board may bring in edge nodes that are far from a land outside, which IsNear drops.
template <class Visit>
void CloseRoutes::ForEachPlaceNear(const Land& land, double reach, const Visit& visit) const {
  const auto [x1, y1] = GridPlaceOf({land.Box.X1, land.Box.Y1});
  const auto [x2, y2] = GridPlaceOf({land.Box.X2, land.Box.Y2});
  const double more = reach / pitch_;
  for (int y = NearestRow(std::ceil(y1 - more)), endY = NearestRow(std::floor(y2 + more)); y <= endY; ++y)
    for (int x = NearestColumn(std::ceil(x1 - more)), endX = NearestColumn(std::floor(x2 + more)); x <= endX; ++x)
      if (IsNear(land, x, y, reach)) visit(x, y);
}

// Gives differences of node numbers, some negative, that lead from a node to its neighbours on the
// same layer. For two tracks the reach is 2 pitches less the slack, thus 1.9: this takes the node
// itself and the 8 around it, and a track two nodes away is still allowed.
CloseRoutes::Nodes CloseRoutes::OffsetsWithin(double reach) const {
  Nodes offsets;
  for (int y = -margin_; y <= margin_; ++y)
    for (int x = -margin_; x <= margin_; ++x)
      if (std::hypot(x, y) * pitch_ < reach - slack_) offsets.push_back(NodeAt(PlaceAt(x, y), 0));
  return offsets;
}

void CloseRoutes::TakeOutline() {
  const double toTrack = task_.Lane / 2.0 - slack_, toVia = task_.Via / 2.0 - slack_;
  const auto own = [this](int place, int owner) {
    for (int layer = 0; layer < layers_; ++layer) nodes_[NodeAt(place, layer)].Owner = owner;
  };
  // The distance is already taken off the outline here. The reach of 1 is needed because IsNear
  // compares strictly, and even a point inside would fail with a reach of 0.
  const auto inside = [&](double reach, const auto& visit) {
    ForEachPlaceNear({GrowBox(task_.Outline, -Length(reach)), 0, nobody}, 1, visit);
  };
  inside(toTrack, [&](int x, int y) { own(PlaceAt(x, y), nobody); });
  inside(toVia, [&](int x, int y) { viaOwners_[PlaceAt(x, y)] = nobody; });
  // After the inside has been freed, or the obstacles would be lost.
  for (const WorldBox& obstacle : task_.Obstacles) {
    const Land land{obstacle, 0, nobody};
    ForEachPlaceNear(land, toTrack, [&](int x, int y) { own(PlaceAt(x, y), everybody); });
    ForEachPlaceNear(land, toVia, [&](int x, int y) { viaOwners_[PlaceAt(x, y)] = everybody; });
  }
}

// Pads are about as far from tracks as these are wide.
void CloseRoutes::Block(const Land& land) {
  const int net = land.Net < 0 ? everybody : land.Net;
  // A node near lands of two nets is of use to neither and becomes everybody's; near lands of one
  // net it stays open to that net.
  const auto take = [net](int& owner) { owner = owner == nobody || owner == net ? net : everybody; };
  // With a track of 10 and a gap of 10 the lane is 20, and the middle of a track keeps 5 + 10 = 15
  // from the pad, which is 0.75 lanes.
  ForEachPlaceNear(land, 0.75 * task_.Lane - slack_, [&](int x, int y) {
    for (int layer = 0; layer < layers_; ++layer)
      if (Has(land, layer)) take(nodes_[NodeAt(PlaceAt(x, y), layer)].Owner);
  });
  // A via goes through the board, so a land on whichever layer counts and one owner per place is
  // enough.
  ForEachPlaceNear(land, task_.Via / 2.0 + 0.25 * task_.Lane - slack_,
                   [&](int x, int y) { take(viaOwners_[PlaceAt(x, y)]); });
}

// Straight from the middle of the land, and clear of all others.
void CloseRoutes::FindExits(int number) {
  Site& site = sites_[number];
  // Looks two nodes farther than the land's own surroundings, as the nearest ones may belong to
  // everybody between narrow pads although a straight track would fit.
  const double reach = 0.75 * task_.Lane - slack_, past = reach + 2 * pitch_;
  const WorldBox around = GrowBox(site.At.Box, Length(past + reach));
  std::vector<const Land*> others;
  for (const Site& other : sites_)
    if ((other.At.Net < 0 || other.At.Net != site.At.Net) && BoxesOverlap(other.At.Box, around))
      others.push_back(&other.At);
  const auto [middleX, middleY] = GridPlaceOf(site.Middle);
  ForEachPlaceNear(site.At, past, [&, middleX = middleX, middleY = middleY](int x, int y) {
    const double length = std::hypot(x - middleX, y - middleY);
    const int parts = std::max(1, int(std::lround(length)));
    for (int layer = 0; layer < layers_; ++layer) {
      const int node = NodeAt(PlaceAt(x, y), layer), owner = nodes_[node].Owner;
      if (!Has(site.At, layer) || (owner != nobody && owner != site.At.Net)) continue;
      // Measures against the lands themselves instead of asking for owners, which would be too
      // coarse this close to a pad.
      const auto isTaken = [&](double atX, double atY) {
        return std::any_of(others.begin(), others.end(),
                           [&](const Land* other) { return Has(*other, layer) && IsNear(*other, atX, atY, reach); });
      };
      Exit exit{node, int(straightCost * length), {}};
      bool isClear = true;
      // The exit itself is not tested, as its owner was checked above. The run lists the nodes
      // passed from the middle outwards, without repeating one.
      for (int part = 0; part < parts && isClear; ++part) {
        const double share = double(part) / parts, atX = std::lerp(middleX, x, share),
                     atY = std::lerp(middleY, y, share);
        isClear = !isTaken(atX, atY);
        const int near = NodeAt(PlaceAt(NearestColumn(atX), NearestRow(atY)), layer);
        if (exit.Run.empty() || exit.Run.back() != near) exit.Run.push_back(near);
      }
      if (isClear) site.Exits.push_back(std::move(exit));
    }
  });
}

// The shortest tree between its lands.
void CloseRoutes::OrderWays(Net& net) const {
  struct Open {
    int Site, Nearest;
    std::int64_t Distance;
  };
  // Grows the tree from the last site by the open one nearest to it, each new way leading from the
  // tree to a new site. Sites at 0, 10 and 30 on a line give two ways and a length of 30, by which
  // CountOpen orders the nets.
  std::vector<Open> open;
  for (int site : net.Sites) open.push_back({site, -1, std::numeric_limits<std::int64_t>::max()});
  for (auto next = open.end() - 1; open.size() > 1;) {
    const int last = next->Site;
    *next = open.back();
    open.pop_back();
    const WorldPoint from = sites_[last].Middle;
    // Only the site added last can have brought the others closer.
    for (Open& each : open) {
      const WorldPoint to = sites_[each.Site].Middle;
      const std::int64_t distance = ManhattanDistance(from.X, from.Y, to.X, to.Y);
      if (distance < each.Distance) each.Distance = distance, each.Nearest = last;
    }
    next = std::ranges::min_element(open, {}, &Open::Distance);
    net.Ways.push_back({next->Nearest, next->Site});
    net.Length += double(next->Distance);
  }
}

// Each node counts once for the net.
void CloseRoutes::Use(const Net& net, int sign) {
  // Marks what this call has counted, without clearing the nodes in between. A net has to be
  // withdrawn with the same paths that it was entered with, or its counts remain behind.
  ++take_;
  const auto useForTracks = [&](int at, const Nodes& offsets) {
    for (int offset : offsets) {
      Node& node = nodes_[at + offset];
      if (std::exchange(node.Taken, take_) != take_) node.Used = std::uint16_t(node.Used + sign);
    }
  };
  const auto useForVias = [&](int at, const Nodes& offsets) {
    for (int offset : offsets) {
      Node& node = nodes_[at + offset];
      if (std::exchange(node.ViaTaken, take_) != take_) node.ViaUsed = std::uint16_t(node.ViaUsed + sign);
    }
  };
  // A track keeps other tracks and vias off its own layer. A via does so on each layer, with the
  // wider distances.
  for (const Way& way : net.Ways)
    for (std::size_t n = 0; n < way.Path.size(); ++n) {
      useForTracks(way.Path[n], betweenTracks_);
      useForVias(way.Path[n], trackToVia_);
      if (n == 0 || !IsVia(way.Path[n - 1], way.Path[n])) continue;
      for (int layer = 0; layer < layers_; ++layer) {
        const int at = NodeAt(PlaceOf(way.Path[n]), layer);
        useForTracks(at, trackToVia_);
        useForVias(at, betweenVias_);
      }
    }
}

int CloseRoutes::CountConflicts(const Way& way) const {
  int conflicts = 0;
  for (std::size_t n = 0; n < way.Path.size(); ++n) {
    // The net itself counts as 1, so more than that means another one. It has to be entered at the
    // time.
    conflicts += nodes_[way.Path[n]].Used > 1;
    if (n > 0 && IsVia(way.Path[n - 1], way.Path[n]))
      for (int layer = 0; layer < layers_; ++layer)
        conflicts += nodes_[NodeAt(PlaceOf(way.Path[n]), layer)].ViaUsed > 1;
  }
  return conflicts;
}

// What is added here stays for later rounds. Places that are fought over again and again become
// dear even while empty, which makes nets with an alternative move away.
void CloseRoutes::MakeSharedDearer(const Way& way) {
  for (std::size_t n = 0; n < way.Path.size(); ++n) {
    Node& node = nodes_[way.Path[n]];
    const bool isVia = n > 0 && IsVia(way.Path[n - 1], way.Path[n]);
    if (node.Used > 1 || (isVia && node.ViaUsed > 1))
      node.Dearer = std::uint16_t(std::min(node.Dearer + dearer, mostDearer));
  }
}

// FindWay sets the marks for its search and takes them off at the end.
void CloseRoutes::MarkOwn(const Net& net, bool isOwn) {
  for (const Way& way : net.Ways)
    for (int node : way.Path) nodes_[node].IsOwn = isOwn;
}

// False when there is nothing to do.
bool CloseRoutes::RouteAnew(int number) {
  Net& net = nets_[number];
  const auto isOpen = [](const Way& way) { return way.Path.empty() && !way.IsShutIn; };
  std::vector<Way*> shared;
  for (Way& way : net.Ways)
    if (CountConflicts(way) > 0) shared.push_back(&way);
  if (shared.empty() && std::ranges::none_of(net.Ways, isOpen)) return false;
  // While the net is still entered, as sharing shows by a count above 1.
  for (const Way* way : shared) MakeSharedDearer(*way);
  // The whole net goes out, so that the counts met by the search are those of other nets. Its
  // paths without conflicts stay and serve as own copper.
  Use(net, -1);
  for (Way* way : shared) way->Path.clear();
  for (Way& way : net.Ways) {
    if (!isOpen(way)) continue;
    FindWay(way, number);
    // No path even with sharing allowed: later rounds do not try it again.
    way.IsShutIn = way.Path.empty();
  }
  Use(net, 1);
  return true;
}

int CloseRoutes::CountOpen(FunctionRef<bool()> goesOn) {
  std::vector<int> order;  // the shortest first
  // Nets without ways have nothing to route.
  for (int net = 0; net < int(nets_.size()); ++net)
    if (!nets_[net].Ways.empty()) order.push_back(net);
  std::ranges::stable_sort(order, {}, [this](int net) { return nets_[net].Length; });
  double price = firstPrice;
  bool anyOpen = true;
  // Ends early after a round in which no net had a conflict or an untried way.
  for (int round = 0; round < rounds && anyOpen; ++round, price = std::min(price * growth, lastPrice)) {
    price_ = int(price);
    anyOpen = false;
    for (int net : order) {
      // The 0 then says nothing about the routes; whoever stops the run has to know that it did.
      if (!goesOn()) return 0;
      anyOpen |= RouteAnew(net);
    }
  }
  RouteLeft();
  int open = 0;
  for (const Net& net : nets_) open += int(std::ranges::count_if(net.Ways, &Nodes::empty, &Way::Path));
  return open;
}

// Whoever is in the way of most leaves first, and is the last to come back where there is room.
void CloseRoutes::RouteLeft() {
  struct Shared {
    int Conflicts, Net;
    Way* Which;
  };
  std::vector<Shared> shared;
  for (int net = 0; net < int(nets_.size()); ++net)
    for (Way& way : nets_[net].Ways)
      if (const int conflicts = CountConflicts(way)) shared.push_back({conflicts, net, &way});
  std::ranges::stable_sort(shared, {}, &Shared::Conflicts);
  std::vector<Shared> left;
  // Sorted upwards and taken from the end. Counted anew each time, since those removed before may
  // have made room for this one.
  for (; !shared.empty(); shared.pop_back()) {
    const Shared& last = shared.back();
    if (CountConflicts(*last.Which) == 0) continue;
    // A node counts once for a net, however many of its ways use it, so a single way cannot be
    // subtracted: the net goes out and comes back without it.
    Use(nets_[last.Net], -1);
    last.Which->Path.clear();
    Use(nets_[last.Net], 1);
    left.push_back(last);
  }
  // From here on a used node is closed, so whatever is found now conflicts with nobody.
  isShared_ = false;
  for (; !left.empty(); left.pop_back()) {
    Use(nets_[left.back().Net], -1);
    FindWay(*left.back().Which, left.back().Net);
    Use(nets_[left.back().Net], 1);
  }
}

int CloseRoutes::PriceOf(const Exit& exit) const {
  int price = exit.Cost;
  for (int number : exit.Run) {
    const Node& node = nodes_[number];
    // Tells the callers that the exit cannot be used.
    if (!isShared_ && node.Used > 0) return -1;
    if (!node.IsOwn) price += price_ * node.Used + node.Dearer;
  }
  return price;
}

void CloseRoutes::FindWay(Way& way, int net) {
  const Site &from = sites_[way.From], &to = sites_[way.To];
  // The path stays empty, which counts as open.
  if (to.Exits.empty()) return;
  MarkOwn(nets_[net], true);
  const auto [toX, toY] = GridPlaceOf(to.Middle);
  const int endX = NearestColumn(toX), endY = NearestRow(toY);
  // Estimates what is left: 5 nodes across and 2 up make 3 straight and 2 slanted moves, 58. A via
  // is added when the land is not on this layer.
  const auto rest = [&](int node) {
    const int place = PlaceOf(node), dx = std::abs(place % columns_ - endX), dy = std::abs(place / columns_ - endY);
    return straightCost * std::abs(dx - dy) + slantCost * std::min(dx, dy) + (Has(to.At, LayerOf(node)) ? 0 : viaCost);
  };
  int first = noWay, last = 0, limit = noWay;
  // Notes a node if this way to it is cheaper than the last, and puts it in the list for its
  // estimated total. An older entry may remain in another list; it is dropped when its turn comes.
  const auto offer = [&](int number, int before, int cost) {
    Node& node = nodes_[number];
    if (cost >= node.Cost) return;
    const int total = (cost + rest(number)) / costStep;
    if (total > limit) return;
    if (node.Cost == noWay) reached_.push_back(number);
    node.Cost = cost;
    node.Before = std::uint8_t(before);
    if (total >= int(open_.size())) open_.resize(total + 1);
    open_[total].emplace_back(cost, number);
    first = std::min(first, total);
    last = std::max(last, total);
  };
  // Set before the search, so that reaching an exit shows at once what the rest costs. -1 means
  // that it is no goal.
  for (const Exit& exit : to.Exits) nodes_[exit.At].ToGoal = PriceOf(exit);
  for (const Exit& exit : from.Exits) {
    const int price = PriceOf(exit), used = nodes_[exit.At].Used;
    // The exit is not priced as part of its run, so its own use is added here.
    if (price >= 0 && (isShared_ || used == 0)) offer(exit.At, fromNowhere, price + price_ * used);
  }
  // With the best start at step 100, nothing beyond step 2400 is followed, a cost of about 9600.
  // This bounds the search for a land that is shut in.
  if (first != noWay) limit = longestDetour * first + moreDetour / costStep;
  int goal = -1, least = noWay;
  while (true) {
    while (first <= last && open_[first].empty()) ++first;
    if (first > last) break;
    const auto [reached, at] = open_[first].back();
    open_[first].pop_back();
    if (reached > nodes_[at].Cost) continue;  // a cheaper way was found since
    // The first exit reached need not be the best, since its run may be dear. The search ends when
    // the next estimate is no better than the whole way found.
    if (goal >= 0 && reached + rest(at) >= least) break;
    if (const int more = nodes_[at].ToGoal; more >= 0 && reached + more < least) least = reached + more, goal = at;
    const int layer = LayerOf(at), place = PlaceOf(at);
    for (int n = 0; n < fromLayer; ++n) {
      const auto [x, y] = moves[n];
      const int next = at + NodeAt(PlaceAt(x, y), 0);
      const Node& node = nodes_[next];
      if ((node.Owner != nobody && node.Owner != net) || (!isShared_ && node.Used > 0)) continue;
      // Even layers favour moves along X and odd ones along Y. Slanted moves pay nothing extra.
      const bool isAgainst = x == 0 || y == 0 ? (layer % 2 != 0 ? x : y) != 0 : false;
      const int cost = (x == 0 || y == 0 ? straightCost : slantCost) + (isAgainst ? againstLayer : 0);
      offer(next, n, reached + (node.IsOwn ? ownCost : cost + price_ * node.Used + node.Dearer));
    }
    if (viaOwners_[place] != nobody && viaOwners_[place] != net) continue;
    int used = 0, more = 0;
    bool isOwn = true;
    // A via stands in the way on each layer, even on those that the path does not use.
    for (int each = 0; each < layers_; ++each) {
      const Node& node = nodes_[NodeAt(place, each)];
      used += node.ViaUsed;
      more += node.Dearer;
      isOwn &= node.IsOwn;
    }
    if (!isShared_ && used > 0 && !isOwn) continue;
    // At a price of 7, with 2 uses and 3 of lasting dearness, a via costs 100 + 3 * 17 = 151.
    const int cost = reached + (isOwn ? ownCost : viaCost + viaPrice * (price_ * used + more));
    for (int other = 0; other < layers_; ++other)
      if (other != layer) offer(NodeAt(place, other), fromLayer + layer, cost);
  }
  // The lists are shared by the searches and have to be empty for the next one.
  for (; first <= last; ++first) open_[first].clear();
  MarkOwn(nets_[net], false);
  if (goal >= 0) way.Path = TraceBack(way, goal);
  // Nodes keep their values between searches, so just those touched are reset instead of the whole
  // grid.
  for (const Exit& exit : to.Exits) nodes_[exit.At].ToGoal = -1;
  for (int node : reached_) nodes_[node].Cost = noWay;
  reached_.clear();
}

// With the runs at both ends.
CloseRoutes::Nodes CloseRoutes::TraceBack(const Way& way, int goal) const {
  // The node has to be an exit of the site, as the goal and the start of a search are.
  const auto runTo = [](const Site& site, int node) { return std::ranges::find(site.Exits, node, &Exit::At)->Run; };
  Nodes path = runTo(sites_[way.To], goal);
  int node = goal;
  while (true) {
    path.push_back(node);
    const int before = nodes_[node].Before;
    if (before == fromNowhere) break;
    // A 10 leads back to layer 2 at the same place; a smaller number than 8 is a move to be
    // subtracted.
    node = before >= fromLayer ? NodeAt(PlaceOf(node), before - fromLayer)
                               : node - NodeAt(PlaceAt(moves[before].X, moves[before].Y), 0);
  }
  // Turned around, because runs are stored from the middle outwards. The path thus leads from the
  // middle of one land to that of the other.
  const Nodes run = runTo(sites_[way.From], node);
  path.insert(path.end(), run.rbegin(), run.rend());
  return path;
}

}  // namespace kdx
