// trial_routes.cpp: the cheapest ways through a grid whose nodes get dearer where several nets want them.
#include "placer/trial_routes.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <limits>

#include "common/units.h"
#include "geometry/distances.h"

namespace kdx {

namespace {

// Both are negative, so they never equal the number of a net.
constexpr int nobody = -1, everybody = -2;  // who owns a node
constexpr int noWay = std::numeric_limits<int>::max();
// The search looks at neighbours without testing for the edge. These nodes stay everybody's, and
// so keep it inside the arrays.
constexpr int margin = 2;  // nodes around the board, where nothing runs

// Even layers run across and odd ones upright: a step costs 4 along the layer and 6 against it.
// Copper of the same net costs less than a fresh step, so that its ways join.
constexpr int stepCost = 4, againstLayer = 2, ownCost = 3, viaCost = 24;
constexpr int rounds = 8;
// Cut to whole numbers, the rounds pay 2, 3, 5, 8, 13 and then 16 for each net on a node.
constexpr double firstPrice = 2, growth = 1.6, lastPrice = 16;
constexpr int mostDearer = 6;
constexpr int longestDetour = 2, moreDetour = 400;  // a way that costs more than so many times the shortest is none

// What a via, a shared node and a missing way cost, in inches.
constexpr double inchesOfVia = 1, inchesOfShared = 1, inchesOfMissing = 5;
constexpr double straightWeight = 3;  // of the length of connections, beside that of their routes

// A way that changed layers stores `fromLayer` plus the layer it left, so this must stay the last
// value.
enum Before : std::uint8_t { fromNowhere, fromLeft, fromRight, fromBelow, fromAbove, fromLayer };  // and its number

float Gap(const WorldBox& b, float x, float y) {
  const float dx = std::max({float(b.X1) - x, x - float(b.X2), 0.0F}),
              dy = std::max({float(b.Y1) - y, y - float(b.Y2), 0.0F});
  // Straight beside the box one of the two is 0 and the sum is the distance, without a root.
  return dx == 0 || dy == 0 ? dx + dy : std::sqrt(dx * dx + dy * dy);
}

WorldPoint OriginOf(int grid, const PlacementTask& task) {
  // The origin moves out by less than one lane, so the grid still covers the board. Grid 0 is not
  // shifted, grid 1 by 0.7549 and 0.5698 of a lane.
  const auto shift = [&](double share) { return Length(std::fmod(grid * share, 1) * task.Lane); };  // spread evenly
  return {task.Outline.X1 - shift(0.7549), task.Outline.Y1 - shift(0.5698)};
}

// The least power of two that holds `count`: 3 layers give 2, thus four slots. Places and layers
// can then be packed into one number and taken apart by shifts.
int ShiftFor(int count) {
  int shift = 0;
  while ((1 << shift) < count) ++shift;
  return shift;
}

}  // namespace

double TrialRoutes::CountNodes(const PlacementTask& task) {
  return AreaOf(task.Outline) / task.Lane / task.Lane * task.Layers;
}

// Lays out the empty board, lets the lands take their nodes and orders the ways of each net, but
// routes nothing: until `RouteAll` every way is missing. The shifts are computed from `layers_`
// and `columns_`, which must therefore be declared before them.
TrialRoutes::TrialRoutes(const PlacementTask& task, std::span<const PlacedUnit> units, int grid)
    : task_(task),
      units_(units),
      origin_(OriginOf(grid, task)),
      layers_(task.Layers),
      columns_((task.Outline.X2 - origin_.X) / task.Lane + 1 + 2 * margin),
      rows_((task.Outline.Y2 - origin_.Y) / task.Lane + 1 + 2 * margin),
      layerShift_(ShiftFor(layers_)),
      rowShift_(ShiftFor(columns_)),
      reach_(0.6F * float(task.Lane)),
      viaReach_(float(task.Via) / 2 + 0.25F * float(task.Lane)) {
  const std::size_t places = std::size_t(rows_) << rowShift_;
  outline_.assign(places, everybody);
  // Column and row `margin` lie on the origin, at or beyond the edge of the board. Starting one
  // further in keeps tracks off that edge.
  for (int y = margin + 1; y < rows_ - margin - 1; ++y)
    for (int x = margin + 1; x < columns_ - margin - 1; ++x) outline_[PlaceAt(x, y)] = nobody;
  for (const WorldBox& obstacle : task.Obstacles)
    ForEachPlaceIn(GrowBox(obstacle, task.Lane / 2), [&](int x, int y) { outline_[PlaceAt(x, y)] = everybody; });
  viaOutline_.assign(places, everybody);
  for (int y = margin; y < rows_ - margin; ++y)
    for (int x = margin; x < columns_ - margin; ++x) {
      bool isFree = true;
      // A via needs its own place and all eight around it.
      for (int dy : {-1, 0, 1})
        for (int dx : {-1, 0, 1}) isFree &= outline_[PlaceAt(x + dx, y + dy)] == nobody;
      if (isFree) viaOutline_[PlaceAt(x, y)] = nobody;
    }
  // The order must match `NodeAt`: all layers of a place, then the next place. Slots above the
  // last real layer belong to everybody.
  for (int owner : outline_)
    for (int layer = 0; layer < 1 << layerShift_; ++layer)
      nodes_.push_back({noWay, layer < layers_ ? owner : everybody, 0, 0, fromNowhere});
  for (int owner : viaOutline_) vias_.push_back({owner});
  fromOwner_.assign(nodes_.size(), std::numeric_limits<float>::max());
  taken_.assign(nodes_.size(), 0);
  viaTaken_.assign(places, 0);
  cleared_.assign(places, 0);

  for (const PlacedUnit& unit : units) {
    poses_.push_back({unit.At, unit.Turn});
    // Sites follow the order of units and their lands, so the first number is enough to find the
    // others of a unit.
    firstLand_.push_back(int(sites_.size()));
    for (const Land& land : unit.Lands) {
      if (land.Net >= int(nets_.size())) nets_.resize(land.Net + 1);
      if (land.Net >= 0) nets_[land.Net].Lands.push_back(int(sites_.size()));
      Measure(sites_.emplace_back(SiteOf(PlaceLand(unit, land))));
      Block(sites_.back(), [](int) { return true; });
    }
  }
  isSaved_.assign(nets_.size(), false);
  for (Net& net : nets_) Replace(net, OrderWays(net));
}

// `On` and `Around` stay empty until `Measure`. `OrderWays` takes an empty `On` as the sign that a
// land has moved.
TrialRoutes::Site TrialRoutes::SiteOf(const Land& land) const {
  return {land, MiddleOf(land.Box), GrowBox(land.Box, Length(std::max(reach_, viaReach_)))};
}

void TrialRoutes::TakeMoved() {
  for (int n = 0; n < int(units_.size()); ++n) {
    const PlacedUnit& unit = units_[n];
    const Pose now{unit.At, unit.Turn};
    if (now == poses_[n]) continue;
    // Old values are moved aside and not lost, as `TakeBack` needs them and `BlockMoved` must
    // clear what lay under the old site.
    oldPoses_.emplace_back(n, std::exchange(poses_[n], now));
    for (int i = 0; i < int(unit.Lands.size()); ++i) {
      const int land = firstLand_[n] + i;
      oldSites_.emplace_back(land, std::exchange(sites_[land], SiteOf(PlaceLand(unit, unit.Lands[i]))));
    }
  }
}

float TrialRoutes::DistanceTo(const Land& land, int x, int y) const {
  const float placeX = float(origin_.X + (x - margin) * task_.Lane),
              placeY = float(origin_.Y + (y - margin) * task_.Lane);
  const float gap = Gap(land.Box, placeX, placeY);
  constexpr float slant = 0.70710678F;
  // A land with cut corners is what its box and a box turned by 45 degrees have in common, so the
  // larger gap counts. For the turned one the point is turned as well.
  return land.Slant == WorldBox()
             ? gap
             : std::max(gap, Gap(land.Slant, slant * (placeX - placeY), slant * (placeX + placeY)));
}

template <class Visit>
void TrialRoutes::ForEachPlaceIn(const WorldBox& box, const Visit& visit) const {
  // Rounds inwards: with a lane of 10 and the origin at 0, a box from 12 to 38 gets steps 2 and 3,
  // which are columns 4 and 5. A box between two nodes or off the board gets none.
  const auto from = [this](Length low, Length origin) {
    return std::max(int(std::ceil((double(low) - origin) / task_.Lane)), 0) + margin;
  };
  const auto to = [this](Length high, Length origin, int count) {
    return std::min(int(std::floor((double(high) - origin) / task_.Lane)) + margin, count - 1 - margin);
  };
  const int x1 = from(box.X1, origin_.X), x2 = to(box.X2, origin_.X, columns_);
  const int y1 = from(box.Y1, origin_.Y), y2 = to(box.Y2, origin_.Y, rows_);
  for (int y = y1; y <= y2; ++y)
    for (int x = x1; x <= x2; ++x) visit(x, y);
}

void TrialRoutes::Measure(Site& site) const {
  const Land& land = site.At;
  const auto add = [&](int place) {
    for (int layer = 0; layer < layers_; ++layer)
      if (Has(land, layer)) site.On.push_back(NodeAt(place, layer));
  };
  ForEachPlaceIn(site.Area, [&](int x, int y) {
    const Near near{PlaceAt(x, y), DistanceTo(land, x, y)};
    if (near.Distance < std::max(reach_, viaReach_)) site.Around.push_back(near);
    if (near.Distance <= 0) add(near.Place);
  });
  // A small land may lie between the nodes. It takes the nearest place, so `On` is never empty
  // after this; `FindWay` relies on that for its start and its end.
  if (!site.On.empty()) return;
  const auto nearest = [this](Length value, Length origin, int count) {
    return std::clamp(int(std::lround((double(value) - origin) / task_.Lane)) + margin, margin, count - 1 - margin);
  };
  add(PlaceAt(nearest(site.Middle.X, origin_.X, columns_), nearest(site.Middle.Y, origin_.Y, rows_)));
}

template <class Visit>
void TrialRoutes::ForEachNodeAround(int place, const Visit& visit) const {
  for (int dy : {-1, 0, 1})
    for (int dx : {-1, 0, 1})
      for (int layer = 0; layer < layers_; ++layer) visit(NodeAt(place + PlaceAt(dx, dy), layer));
}

template <class Visit>
void TrialRoutes::ForEachVia(const Spots& nodes, const Visit& visit) const {
  // A change of layer is one jump between two nodes of the same place that follow each other,
  // however many layers it crosses.
  for (std::size_t n = 1; n < nodes.size(); ++n)
    if (PlaceOf(nodes[n]) == PlaceOf(nodes[n - 1])) visit(PlaceOf(nodes[n]));
}

// Between two lands each one gets the nodes that are nearer to it, so that none is without a way out.
template <class Takes>
void TrialRoutes::Block(const Site& site, const Takes& takes) {
  const int net = site.At.Net < 0 ? everybody : site.At.Net;
  for (const auto& [place, distance] : site.Around) {
    if (!takes(place)) continue;
    if (distance < viaReach_) {
      int& owner = vias_[place].Owner;
      // A place for vias near lands of two nets is lost to both, and stays so whichever land comes
      // next.
      owner = owner == nobody || owner == net ? net : everybody;
    }
    if (distance >= reach_) continue;
    for (int layer = 0; layer < layers_; ++layer) {
      const int node = NodeAt(place, layer);
      // The nearer land wins and on a tie the earlier one. Nodes of the empty board have the
      // greatest distance, so a land takes them even where an obstacle lies.
      if (!Has(site.At, layer) || distance >= fromOwner_[node]) continue;
      fromOwner_[node] = distance;
      nodes_[node].Owner = net;
    }
  }
}

// The shortest tree between its lands. Ways between lands that have not moved keep their nodes.
std::vector<TrialRoutes::Way> TrialRoutes::OrderWays(const Net& net) {
  std::vector<int> open = net.Lands, nearest(open.size());  // what the tree does not reach yet
  std::vector<float> xs, ys, distances(open.size(), std::numeric_limits<float>::max());
  for (int land : open) {
    xs.push_back(float(sites_[land].Middle.X));
    ys.push_back(float(sites_[land].Middle.Y));
  }
  std::vector<Way> ways;
  // Grows the tree from the first land by the nearest one each time. Lands at 0, 10 and 30 on a
  // line give ways of 10 and 20. With fewer than two lands there are no ways.
  for (std::size_t count = open.size(), next = 0; count > 1;) {
    const int last = open[next];
    const float x = xs[next], y = ys[next];
    --count;
    // The last entry fills the gap. All five lists must change alike, for they share their index.
    for (auto* each : {&xs, &ys, &distances}) (*each)[next] = (*each)[count];
    for (auto* each : {&open, &nearest}) (*each)[next] = (*each)[count];
    for (std::size_t n = 0; n < count; ++n) {
      const float distance = std::abs(xs[n] - x) + std::abs(ys[n] - y);
      nearest[n] = distance < distances[n] ? last : nearest[n];
      distances[n] = std::min(distance, distances[n]);
    }
    next =
        std::size_t(std::min_element(distances.begin(), distances.begin() + std::ptrdiff_t(count)) - distances.begin());
    // The lower number comes first, so the same pair of lands compares equal whichever was reached
    // first.
    const auto [from, to] = std::minmax(open[next], nearest[next]);
    ways.push_back({from, to, {}, distances[next]});
  }
  const auto isBefore = [](const Way& a, const Way& b) { return std::pair(a.From, a.To) < std::pair(b.From, b.To); };
  std::sort(ways.begin(), ways.end(), isBefore);
  auto way = ways.begin();
  // Both lists are sorted by their lands, so one pass finds the pairs in common. They share the
  // path itself and not a copy: `Replace` tells by it what stays.
  for (const Way& old : net.Ways) {
    while (way != ways.end() && isBefore(*way, old)) ++way;
    if (way == ways.end()) break;
    const bool hasMoved = sites_[old.From].On.empty() || sites_[old.To].On.empty();
    if (!isBefore(old, *way) && !hasMoved) way->Path = old.Path;
  }
  return ways;
}

void TrialRoutes::Use(int number, int sign) {
  Node& node = nodes_[number];
  // Counts every net beyond the first: a node with three nets adds 2.
  shared_ += sign > 0 ? node.Used > 0 : -(node.Used > 1);
  node.Used = std::int16_t(node.Used + sign);
  const int place = PlaceOf(number);
  // A via place sums up its row of three here. `FindWay` adds the rows above and below, and so
  // sees all nine places.
  for (int x : {-1, 0, 1}) vias_[place + x].Used = std::int16_t(vias_[place + x].Used + sign);
}

// The ways that `changes` names come or go. Each node counts once for the net.
template <class Changes>
void TrialRoutes::Take(const Net& net, int sign, const Changes& changes) {
  take_ += 2;  // taken around a via; one more: by a way
  // The ways that stay mark their nodes first, so that those which come or go leave them alone. If
  // a way of 10 nodes goes and 3 of them also lie on one that stays, 7 are given up.
  for (const bool isChange : {false, true})
    for (const Way& way : net.Ways) {
      if (!way.Path || changes(way) != isChange) continue;
      for (int node : way.Path->Nodes) {
        const int before = std::exchange(taken_[node], take_ + 1);
        if (!isChange) continue;
        // A node already marked around a via is in use, but is no track yet: then only the length
        // changes.
        if (before < take_) Use(node, sign);
        if (before <= take_) length_ += sign;
      }
      ForEachVia(way.Path->Nodes, [&](int place) {
        if (std::exchange(viaTaken_[place], take_) == take_) return;
        viaCount_ += isChange ? sign : 0;
        ForEachNodeAround(place, [&](int node) {
          // Vias block all layers around them, but what the net has there already is not counted
          // again.
          if (taken_[node] >= take_) return;
          taken_[node] = take_;
          if (isChange) Use(node, sign);
        });
      });
    }
}

void TrialRoutes::Take(const Net& net, int sign) {
  Take(net, sign, [](const Way&) { return true; });
}

bool TrialRoutes::IsClear(const Spots& nodes, int net) const {
  const auto isOurs = [net](int owner) { return owner == nobody || owner == net; };
  bool isClear = std::all_of(nodes.begin(), nodes.end(), [&](int node) { return isOurs(nodes_[node].Owner); });
  if (isClear) ForEachVia(nodes, [&](int place) { isClear &= isOurs(vias_[place].Owner); });
  return isClear;
}

bool TrialRoutes::IsShared(const Spots& nodes) const {
  // The net itself counts once, so more than 1 means that another one is here.
  return std::any_of(nodes.begin(), nodes.end(), [this](int node) { return nodes_[node].Used > 1; });
}

// What stays is not touched.
void TrialRoutes::Replace(Net& net, std::vector<Way> ways) {
  const auto replace = [this](const Net& old, int sign, const std::vector<Way>& others) {
    ++seen_;
    // Paths in both lists get the present number; those without it change. The first call takes
    // out what only the old list has, the second puts in what only the new one has.
    for (const Way& way : others)
      if (way.Path) way.Path->Seen = seen_;
    const auto isChange = [this](const Way& way) { return way.Path->Seen != seen_; };
    if (std::any_of(old.Ways.begin(), old.Ways.end(), [&](const Way& way) { return way.Path && isChange(way); }))
      Take(old, sign, isChange);
  };
  replace(net, -1, ways);
  for (const Way& way : net.Ways) straight_ -= way.Straight;
  for (const Way& way : ways) straight_ += way.Straight;
  std::swap(net.Ways, ways);
  replace(net, 1, ways);
}

template <class Drops>
void TrialRoutes::DropWays(int number, const Drops& drops) {
  Net& net = nets_[number];
  const auto isDropped = [&](const Way& way) { return way.Path && drops(way.Path->Nodes); };
  if (std::none_of(net.Ways.begin(), net.Ways.end(), isDropped)) return;
  // Must come before the change. In `Follow` it also puts the net on the list of those to route.
  Save(number);
  std::vector<Way> ways = net.Ways;
  for (Way& way : ways)
    if (isDropped(way)) way.Path.reset();
  Replace(net, std::move(ways));
}

void TrialRoutes::MakeSharedDearer(const Net& net) {
  for (const Way& way : net.Ways) {
    if (!way.Path) continue;
    // This outlasts the round: unlike `Used`, `Dearer` does not fall when ways leave, so nodes
    // that were fought over stay unattractive.
    for (int number : way.Path->Nodes)
      if (Node& node = nodes_[number]; node.Used > 1 && node.Dearer < mostDearer) ++node.Dearer;
  }
}

void TrialRoutes::Save(int net) {
  // Only the first state since the last `Follow` began is kept; later ones are steps on the way.
  if (!std::exchange(isSaved_[net], true)) oldWays_.emplace_back(net, nets_[net].Ways);
}

void TrialRoutes::RouteOpen(int number) {
  Net& net = nets_[number];
  if (std::all_of(net.Ways.begin(), net.Ways.end(), [](const Way& way) { return way.Path; })) return;
  // The net's own use must not raise its prices. It all comes back at the end, with the new ways.
  Take(net, -1);
  const auto own = [this](const Way& way, bool isOwn) {
    if (!way.Path) return;
    for (int node : way.Path->Nodes) nodes_[node].IsOwn = isOwn;
    ForEachVia(way.Path->Nodes, [&](int place) { vias_[place].IsOwn = isOwn; });
  };
  for (const Way& way : net.Ways) own(way, true);
  for (Way& way : net.Ways) {
    if (way.Path) continue;
    FindWay(way, number);
    // Marked at once, so that the next way of the net can join this one.
    own(way, true);
  }
  for (const Way& way : net.Ways) own(way, false);
  Take(net, 1);
}

bool TrialRoutes::RouteAll(FunctionRef<bool()> goesOn) {
  std::vector<std::pair<std::int64_t, int>> order;  // the shortest first
  for (int n = 0; n < int(nets_.size()); ++n) {
    std::int64_t length = 0;
    for (const Way& way : nets_[n].Ways) {
      const WorldPoint a = sites_[way.From].Middle, b = sites_[way.To].Middle;
      length += ManhattanDistance(a.X, a.Y, b.X, b.Y);
    }
    order.emplace_back(length, n);
  }
  std::sort(order.begin(), order.end());
  double price = firstPrice;
  // The first round routes everything. Later ones run only while nodes are shared, and take up
  // just the ways that share some and those still missing.
  for (int round = 0; round < rounds && (round == 0 || shared_ > 0);
       ++round, price = std::min(price * growth, lastPrice)) {
    price_ = int(price);
    for (const auto& [length, net] : order) {
      if (!goesOn()) return false;
      if (round > 0) {
        MakeSharedDearer(nets_[net]);
        DropWays(net, [this](const Spots& nodes) { return IsShared(nodes); });
      }
      RouteOpen(net);
    }
  }
  // Ways that `Follow` routes later pay the full price for sharing from the start.
  price_ = int(lastPrice);
  return true;
}

// However it runs.
double TrialRoutes::LeastCost(const Way& way) const {
  const Land &a = sites_[way.From].At, &b = sites_[way.To].At;
  // Only the gap between the boxes counts, and one via if the lands have no side in common.
  const double x = std::max({double(a.Box.X1) - b.Box.X2, double(b.Box.X1) - a.Box.X2, 0.0}),
               y = std::max({double(a.Box.Y1) - b.Box.Y2, double(b.Box.Y1) - a.Box.Y2, 0.0});
  return x + y + (ShareSide(a.Side, b.Side) ? 0 : Mil(1000) * inchesOfVia);
}

// How much less it may cost when its missing ways are found.
double TrialRoutes::CountSavings(const Net& net) const {
  // A missing way costs 5 inches. If its lands are 1.2 inches apart on the same side, finding it
  // may save 3.8; with a via, 2.8.
  double savings = 0;
  for (const Way& way : net.Ways)
    if (!way.Path) savings += std::max(Mil(1000) * inchesOfMissing - LeastCost(way), 0.0);
  return savings;
}

// Goes from cheap to dear: new ways first, then owners, then the searches, and gives up between
// them once even the hoped-for savings leave the cost above `most`. What changed until then is in
// the old lists, so `TakeBack` works from wherever it stopped.
bool TrialRoutes::Follow(double most) {
  for (const auto& [net, old] : oldWays_) isSaved_[net] = false;
  oldPoses_.clear();
  oldSites_.clear();
  oldWays_.clear();
  oldOwners_.clear();
  oldViaOwners_.clear();
  TakeMoved();
  for (const auto& [land, old] : oldSites_)
    if (old.At.Net >= 0) Save(old.At.Net);
  double savings = 0;
  for (const auto& [number, old] : oldWays_) {
    // Must run before `BlockMoved`, which measures the moved sites: after that they no longer look
    // moved and would keep their old paths.
    Replace(nets_[number], OrderWays(nets_[number]));
    savings += CountSavings(nets_[number]);
  }
  if (Cost() - savings > most) return false;
  BlockMoved();
  // Looks at all nets, as a moved land may lie on ways of others. Those join `oldWays_` and are
  // routed below.
  for (int number = 0; number < int(nets_.size()); ++number)
    DropWays(number, [&](const Spots& nodes) { return !IsClear(nodes, number); });
  savings = 0;
  for (const auto& [number, old] : oldWays_) savings += CountSavings(nets_[number]);
  for (std::size_t n = 0; n < oldWays_.size(); ++n) {
    if (Cost() - savings > most) return false;
    const int number = oldWays_[n].first;
    // The hope for this net goes before it is routed; from then on `Cost` has the real figure.
    savings -= CountSavings(nets_[number]);
    RouteOpen(number);
  }
  return Cost() <= most;
}

void TrialRoutes::TakeBack() {
  // The units must be back already, or the next `Follow` takes them for moved.
  for (const auto& [unit, old] : oldPoses_) poses_[unit] = old;
  for (auto& [land, old] : oldSites_) sites_[land] = std::move(old);
  // Each node is in the list once, with its owner from before the move, so the order does not
  // matter.
  for (const auto& [node, owner, distance] : oldOwners_) nodes_[node].Owner = owner, fromOwner_[node] = distance;
  for (const auto& [place, owner] : oldViaOwners_) vias_[place].Owner = owner;
  for (auto& [net, old] : oldWays_) {
    Replace(nets_[net], std::move(old));
    isSaved_[net] = false;
  }
  oldPoses_.clear();
  oldSites_.clear();
  oldWays_.clear();
  oldOwners_.clear();
  oldViaOwners_.clear();
}

// What lay, or lies now, under the lands that have moved gets its owners anew.
void TrialRoutes::BlockMoved() {
  ++clear_;
  WorldBox all{maxCoordinate, maxCoordinate, -maxCoordinate, -maxCoordinate};
  const auto clear = [&](const Site& site) {
    for (const Near& near : site.Around) {
      const int place = near.Place;
      // Lands may share places. A second visit would store the cleared owner as the old one.
      if (std::exchange(cleared_[place], clear_) == clear_) continue;
      oldViaOwners_.emplace_back(place, std::exchange(vias_[place].Owner, viaOutline_[place]));
      for (int layer = 0; layer < layers_; ++layer) {
        const int node = NodeAt(place, layer);
        oldOwners_.push_back({node, std::exchange(nodes_[node].Owner, outline_[place]),
                              std::exchange(fromOwner_[node], std::numeric_limits<float>::max())});
      }
    }
  };
  std::vector<WorldBox> areas;
  for (const auto& [land, old] : oldSites_) {
    // Fills `Around`, which the clearing below goes through.
    Measure(sites_[land]);
    for (const Site* site : {&old, &std::as_const(sites_[land])}) {
      clear(*site);
      areas.push_back(site->Area);
      all = UnionBox(all, site->Area);
    }
  }
  // Neighbours that stayed take their part of the cleared places again. The order is that of the
  // constructor, so ties between lands end the same way. `all` only spares most sites the long
  // test.
  for (const Site& site : sites_) {
    const auto meets = [&](const WorldBox& area) { return BoxesOverlap(site.Area, area); };
    if (meets(all) && std::any_of(areas.begin(), areas.end(), meets))
      Block(site, [this](int place) { return cleared_[place] == clear_; });
  }
}

double TrialRoutes::Cost() const {
  int missing = 0;
  for (const Net& net : nets_)
    missing += int(std::count_if(net.Ways.begin(), net.Ways.end(), [](const Way& way) { return !way.Path; }));
  // Two vias, one shared node and one missing way add 2 + 1 + 5 = 8 inches to the lengths.
  return double(length_) * task_.Lane + straightWeight * straight_ +
         Mil(1000) * (inchesOfVia * viaCount_ + inchesOfShared * shared_ + inchesOfMissing * missing);
}

// Searches from the nodes of one land to those of the other, the most promising first, and stores
// the path or leaves it nil. The caller must have taken the net's own use out and marked its
// copper.
void TrialRoutes::FindWay(Way& way, int net) {
  const Land& target = sites_[way.To].At;
  const Spots& goals = sites_[way.To].On;
  for (int goal : goals) nodes_[goal].IsGoal = true;
  const int rowMask = (1 << rowShift_) - 1;
  const int end = PlaceOf(goals.back()), endX = end & rowMask, endY = end >> rowShift_;
  const int across = 1 << layerShift_, upright = across << rowShift_;
  // What is left costs at least so much: each layer has its direction, and another one costs a via.
  const auto rest = [&](int node) {
    const int place = PlaceOf(node), layer = LayerOf(node);
    const int dx = std::abs((place & rowMask) - endX), dy = std::abs((place >> rowShift_) - endY);
    const int against = againstLayer * (layer % 2 != 0 ? dx : dy);
    return stepCost * (dx + dy) +
           (!Has(target, layer) ? viaCost : std::min(against, target.Side == 0 ? viaCost : 2 * viaCost));
  };
  int first = noWay, last = 0, limit = noWay;
  const auto offer = [&](int number, std::uint8_t before, int cost) {
    Node& node = nodes_[number];
    if (cost >= node.Cost) return;
    // The 58 becomes 65 and, halved, list 32 of `open_`. Halving makes for fewer lists to go
    // through.
    const int total = (cost + rest(number) * 9 / 8) / 2;  // a little greedy: that is much faster
    if (total > limit) return;
    if (node.Cost == noWay) reached_.push_back(number);
    node.Cost = cost;
    node.Before = before;
    if (total >= int(open_.size())) open_.resize(total + 1);
    open_[total].push_back({cost, number});
    // The estimate can fall along a way, so the search may have to go back to a lower list.
    first = std::min(first, total);
    last = std::max(last, total);
  };
  for (int start : sites_[way.From].On) offer(start, fromNowhere, 0);
  // Set only after the starts, which give the estimate. It is halved like the totals: 32 allows
  // 264.
  limit = longestDetour * first + moreDetour / 2;
  while (true) {
    while (first <= last && open_[first].empty()) ++first;
    if (first > last) break;
    const auto [reached, at] = open_[first].back();
    open_[first].pop_back();
    const Node& node = nodes_[at];
    // Entries are not removed when a node gets cheaper, so old ones turn up here.
    if (reached > node.Cost) continue;  // a cheaper way was found since
    if (node.IsGoal) {
      Spots nodes;
      // Runs back from the goal to the start, so the nodes stand in reverse.
      for (int number = at;;) {
        nodes.push_back(number);
        const int before = nodes_[number].Before;
        if (before == fromNowhere) break;
        if (before >= fromLayer)
          number = NodeAt(PlaceOf(number), before - fromLayer);
        else
          number += before == fromLeft    ? -across
                    : before == fromRight ? across
                    : before == fromBelow ? -upright
                                          : upright;
      }
      way.Path = std::make_shared<const Route>(Route{std::move(nodes)});
      break;
    }
    const auto step = [&, reached = reached](int next, std::uint8_t before, int price) {
      const Node& to = nodes_[next];
      if (to.Owner != nobody && to.Owner != net) return;
      // With a price of 5, a node two nets use and that is 2 dearer costs 4 + 2 + 10 = 16 along
      // the layer.
      offer(next, before, reached + (to.IsOwn ? ownCost : price + to.Dearer + price_ * to.Used));
    };
    const int layer = LayerOf(at), place = PlaceOf(at);
    const int acrossCost = stepCost + (layer % 2 != 0 ? againstLayer : 0),
              uprightCost = stepCost + (layer % 2 != 0 ? 0 : againstLayer);
    // The side is where the way comes from: who steps left comes from the right.
    step(at - across, fromRight, acrossCost);
    step(at + across, fromLeft, acrossCost);
    step(at - upright, fromAbove, uprightCost);
    step(at + upright, fromBelow, uprightCost);
    const ViaPlace& via = vias_[place];
    if (via.Owner != nobody && via.Owner != net) continue;
    const int row = 1 << rowShift_;
    const int cost =
        reached +
        (via.IsOwn ? ownCost : viaCost + price_ * (vias_[place - row].Used + via.Used + vias_[place + row].Used));
    for (int other = 0; other < layers_; ++other)
      if (other != layer) offer(NodeAt(place, other), std::uint8_t(fromLayer + layer), cost);
  }
  // Lists below `first` are empty already. They keep their memory for the next search.
  for (; first <= last; ++first) open_[first].clear();
  for (int goal : goals) nodes_[goal].IsGoal = false;
  work_ += std::int64_t(reached_.size());
  // Only nodes that were reached are reset, so a short way does not pay for the whole grid.
  for (int node : reached_) nodes_[node].Cost = noWay;
  reached_.clear();
}

}  // namespace kdx
