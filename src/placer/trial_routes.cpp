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

constexpr int nobody = -1, everybody = -2;  // who owns a node
constexpr int noWay = std::numeric_limits<int>::max();
constexpr int margin = 2;  // nodes around the board, where nothing runs

constexpr int stepCost = 4, againstLayer = 2, ownCost = 3, viaCost = 24;
constexpr int rounds = 8;
constexpr double firstPrice = 2, growth = 1.6, lastPrice = 8;
constexpr int mostDearer = 6;
constexpr int longestDetour = 2, moreDetour = 400;  // a way that costs more than so many times the shortest is none

// What a via, a shared node and a missing way cost, in inches.
constexpr double inchesOfVia = 0.2, inchesOfShared = 0.15, inchesOfMissing = 1;

float Gap(const WorldBox& b, WorldPoint p) {
  const float dx = float(std::max({b.X1 - p.X, p.X - b.X2, 0})), dy = float(std::max({b.Y1 - p.Y, p.Y - b.Y2, 0}));
  return dx == 0 || dy == 0 ? dx + dy : std::sqrt(dx * dx + dy * dy);
}

}  // namespace

double TrialRoutes::CountNodes(const PlacementTask& task) {
  return AreaOf(task.Outline) / task.Lane / task.Lane * task.Layers;
}

TrialRoutes::TrialRoutes(const PlacementTask& task, std::span<const PlacedUnit> units)
    : task_(task),
      units_(units),
      layers_(task.Layers),
      columns_((task.Outline.X2 - task.Outline.X1) / task.Lane + 1 + 2 * margin),
      rows_((task.Outline.Y2 - task.Outline.Y1) / task.Lane + 1 + 2 * margin),
      plane_(std::size_t(columns_) * rows_),
      reach_(0.6F * float(task.Lane)),
      viaReach_(float(task.Via) / 2 + 0.25F * float(task.Lane)) {
  outline_.assign(plane_, everybody);
  for (int y = margin + 1; y < rows_ - margin - 1; ++y)
    for (int x = margin + 1; x < columns_ - margin - 1; ++x) outline_[PlaceAt(x, y)] = nobody;
  for (const WorldBox& obstacle : task.Obstacles)
    ForEachPlaceIn(GrowBox(obstacle, task.Lane / 2), [&](int x, int y) { outline_[PlaceAt(x, y)] = everybody; });
  viaOutline_.assign(plane_, everybody);
  for (int y = margin; y < rows_ - margin; ++y)
    for (int x = margin; x < columns_ - margin; ++x) {
      bool isFree = true;
      for (int dy : {-1, 0, 1})
        for (int dx : {-1, 0, 1}) isFree &= outline_[PlaceAt(x + dx, y + dy)] == nobody;
      if (isFree) viaOutline_[PlaceAt(x, y)] = nobody;
    }
  for (int layer = 0; layer < layers_; ++layer)
    for (int owner : outline_) nodes_.push_back({owner, std::numeric_limits<float>::max(), 0, 0, 0, noWay, -1});
  for (int owner : viaOutline_) vias_.push_back({owner});

  seen_.assign(units.size(), {{}, 0, false});
  for (const PlacedUnit& unit : units) {
    firstLand_.push_back(int(lands_.size()));
    for (const Land& land : unit.Lands) {
      if (land.Net >= int(nets_.size())) nets_.resize(land.Net + 1);
      if (land.Net >= 0) nets_[land.Net].Lands.push_back(int(lands_.size()));
      lands_.push_back(land);
    }
  }
  firstLand_.push_back(int(lands_.size()));
  isSaved_.assign(nets_.size(), false);
  for (int land : TakeMoved()) Block(lands_[land]);
  for (Net& net : nets_) OrderWays(net);
}

std::vector<int> TrialRoutes::TakeMoved() {
  std::vector<int> moved;
  for (std::size_t n = 0; n < units_.size(); ++n) {
    const PlacedUnit& unit = units_[n];
    const Seen now{unit.At, unit.Turn, unit.HasPlace};
    if (now == seen_[n]) continue;
    seen_[n] = now;
    for (std::size_t i = 0; i < unit.Lands.size(); ++i) {
      const int number = firstLand_[n] + int(i);
      moved.push_back(number);
      lands_[number] = PlaceLand(unit, unit.Lands[i]);
    }
  }
  return moved;
}

float TrialRoutes::DistanceTo(const Land& land, int x, int y) const {
  const WorldPoint place{task_.Outline.X1 + (x - margin) * task_.Lane, task_.Outline.Y1 + (y - margin) * task_.Lane};
  const float gap = Gap(land.Box, place);
  return land.Slant == WorldBox() ? gap : std::max(gap, Gap(land.Slant, SlantPoint(place)));
}

template <class Visit>
void TrialRoutes::ForEachPlaceIn(const WorldBox& box, const Visit& visit) const {
  const auto from = [this](Length low, Length origin) {
    return std::max(int(std::ceil((double(low) - origin) / task_.Lane)), 0) + margin;
  };
  const auto to = [this](Length high, Length origin, int count) {
    return std::min(int(std::floor((double(high) - origin) / task_.Lane)) + margin, count - 1 - margin);
  };
  const int x1 = from(box.X1, task_.Outline.X1), x2 = to(box.X2, task_.Outline.X1, columns_);
  const int y1 = from(box.Y1, task_.Outline.Y1), y2 = to(box.Y2, task_.Outline.Y1, rows_);
  for (int y = y1; y <= y2; ++y)
    for (int x = x1; x <= x2; ++x) visit(x, y);
}

// The nearest place when none lies on it.
template <class Visit>
void TrialRoutes::ForEachSpotOn(const Land& land, const Visit& visit) const {
  bool isAny = false;
  const auto each = [&](int x, int y) {
    isAny = true;
    for (int layer = 0; layer < layers_; ++layer)
      if (Has(land, layer)) visit(Spot{x, y, layer});
  };
  ForEachPlaceIn(land.Box, [&](int x, int y) {
    if (DistanceTo(land, x, y) <= 0) each(x, y);
  });
  if (isAny) return;
  const WorldPoint middle = MiddleOf(land.Box);
  const auto nearest = [this](Length value, Length origin, int count) {
    return std::clamp(int(std::lround((double(value) - origin) / task_.Lane)) + margin, margin, count - 1 - margin);
  };
  each(nearest(middle.X, task_.Outline.X1, columns_), nearest(middle.Y, task_.Outline.Y1, rows_));
}

template <class Visit>
void TrialRoutes::ForEachVia(const Way& way, const Visit& visit) {
  for (std::size_t n = 1; n < way.Spots.size(); ++n)
    if (way.Spots[n].Layer != way.Spots[n - 1].Layer) visit(way.Spots[n].X, way.Spots[n].Y);
}

// Between two lands each one gets the nodes that are nearer to it, so that none is without a way out.
void TrialRoutes::Block(const Land& land) {
  const int net = land.Net < 0 ? everybody : land.Net;
  ForEachPlaceIn(GrowBox(land.Box, Length(std::max(reach_, viaReach_))), [&](int x, int y) {
    const float distance = DistanceTo(land, x, y);
    if (distance < viaReach_) {
      int& owner = vias_[PlaceAt(x, y)].Owner;
      owner = owner == nobody || owner == net ? net : everybody;
    }
    if (distance >= reach_) return;
    for (int layer = 0; layer < layers_; ++layer) {
      if (!Has(land, layer)) continue;
      Node& node = At({x, y, layer});
      if (distance >= node.FromOwner) continue;
      node.FromOwner = distance;
      node.Owner = net;
    }
  });
}

// The shortest tree between its lands. Ways that stay keep their spots.
void TrialRoutes::OrderWays(Net& net) {
  struct Open {
    int Land, Nearest = -1;
    std::int64_t Distance = std::numeric_limits<std::int64_t>::max();
  };
  std::vector<Open> open;
  for (int land : net.Lands) open.push_back({land});
  std::vector<Way> ways;
  while (open.size() > 1) {
    const int last = open.back().Land;
    open.pop_back();
    const WorldPoint from = MiddleOf(lands_[last].Box);
    auto next = open.begin();
    for (auto one = open.begin(); one != open.end(); ++one) {
      const WorldPoint to = MiddleOf(lands_[one->Land].Box);
      const std::int64_t distance = ManhattanDistance(from.X, from.Y, to.X, to.Y);
      if (distance < one->Distance) one->Distance = distance, one->Nearest = last;
      if (one->Distance < next->Distance) next = one;
    }
    const auto [a, b] = std::minmax(next->Land, next->Nearest);
    Way& way = ways.emplace_back(Way{a, b, {}});
    for (Way& old : net.Ways)
      if (old.From == way.From && old.To == way.To) way.Spots = std::move(old.Spots);
    std::iter_swap(next, open.end() - 1);
  }
  net.Ways = std::move(ways);
}

void TrialRoutes::Use(const Spot& spot, int sign) {
  Node& node = At(spot);
  shared_ += sign > 0 ? node.Used > 0 : -(node.Used > 1);
  node.Used = std::int16_t(node.Used + sign);
  for (int y : {-1, 0, 1})
    for (int x : {-1, 0, 1}) vias_[PlaceAt(spot.X + x, spot.Y + y)].Used += sign;
}

// Each node counts once for the net.
void TrialRoutes::Take(const Net& net, int sign) {
  ++take_;
  const auto use = [&](const Spot& spot) {
    if (std::exchange(At(spot).Taken, take_) == take_) return false;
    Use(spot, sign);
    return true;
  };
  for (const Way& way : net.Ways) {
    for (const Spot& spot : way.Spots) length_ += use(spot) ? sign : 0;
    ForEachVia(way, [&](int x, int y) {
      if (std::exchange(vias_[PlaceAt(x, y)].Taken, take_) == take_) return;
      viaCount_ += sign;
      for (int layer = 0; layer < layers_; ++layer)
        for (int dy : {-1, 0, 1})
          for (int dx : {-1, 0, 1}) use({x + dx, y + dy, layer});
    });
  }
}

bool TrialRoutes::IsClear(const Way& way, int net) const {
  const auto isOurs = [net](int owner) { return owner == nobody || owner == net; };
  bool isClear = std::all_of(way.Spots.begin(), way.Spots.end(), [&](const Spot& s) { return isOurs(At(s).Owner); });
  ForEachVia(way, [&](int x, int y) { isClear &= isOurs(vias_[PlaceAt(x, y)].Owner); });
  return isClear;
}

bool TrialRoutes::IsShared(const Way& way) const {
  return std::any_of(way.Spots.begin(), way.Spots.end(), [this](const Spot& spot) { return At(spot).Used > 1; });
}

template <class Drops>
void TrialRoutes::DropWays(int number, const Drops& drops) {
  Net& net = nets_[number];
  std::vector<Way*> dropped;
  for (Way& way : net.Ways)
    if (!way.Spots.empty() && drops(way)) dropped.push_back(&way);
  if (dropped.empty()) return;
  Save(number);
  Take(net, -1);
  for (Way* way : dropped) way->Spots.clear();
  Take(net, 1);
}

void TrialRoutes::Save(int net) {
  if (!std::exchange(isSaved_[net], true)) saved_.emplace_back(net, nets_[net]);
}

void TrialRoutes::RouteOpen(int number) {
  Net& net = nets_[number];
  if (std::none_of(net.Ways.begin(), net.Ways.end(), [](const Way& way) { return way.Spots.empty(); })) return;
  Take(net, -1);
  ++search_;
  const auto own = [this](const Way& way) {
    for (const Spot& spot : way.Spots) At(spot).Own = search_;
    ForEachVia(way, [this](int x, int y) { vias_[PlaceAt(x, y)].Own = search_; });
  };
  for (const Way& way : net.Ways) own(way);
  for (Way& way : net.Ways) {
    if (!way.Spots.empty()) continue;
    FindWay(way, number);
    own(way);
  }
  Take(net, 1);
}

bool TrialRoutes::RouteAll(FunctionRef<bool()> goesOn) {
  std::vector<std::pair<std::int64_t, int>> order;  // the shortest first
  for (int n = 0; n < int(nets_.size()); ++n) {
    std::int64_t length = 0;
    for (const Way& way : nets_[n].Ways) {
      const WorldPoint a = MiddleOf(lands_[way.From].Box), b = MiddleOf(lands_[way.To].Box);
      length += ManhattanDistance(a.X, a.Y, b.X, b.Y);
    }
    order.emplace_back(length, n);
  }
  std::sort(order.begin(), order.end());
  double price = firstPrice;
  for (int round = 0; round < rounds && (round == 0 || shared_ > 0);
       ++round, price = std::min(price * growth, lastPrice)) {
    price_ = int(price);
    for (const auto& [length, net] : order) {
      if (!goesOn()) return false;
      if (round > 0)
        DropWays(net, [this](const Way& way) {
          if (!IsShared(way)) return false;
          for (const Spot& spot : way.Spots)
            if (Node& node = At(spot); node.Used > 1 && node.Dearer < mostDearer) ++node.Dearer;
          return true;
        });
      RouteOpen(net);
    }
  }
  price_ = int(lastPrice);
  return true;
}

void TrialRoutes::Follow() {
  for (const auto& [net, old] : saved_) isSaved_[net] = false;
  saved_.clear();
  std::vector<int> touched;
  std::vector<char> hasMoved(lands_.size());
  for (int land : BlockMoved()) {
    hasMoved[land] = true;
    if (lands_[land].Net >= 0) touched.push_back(lands_[land].Net);
  }
  std::sort(touched.begin(), touched.end());
  touched.erase(std::unique(touched.begin(), touched.end()), touched.end());
  for (int number : touched) {
    Save(number);
    DropWays(number, [&](const Way& way) { return hasMoved[way.From] || hasMoved[way.To]; });
    Net& net = nets_[number];
    Take(net, -1);
    OrderWays(net);
    Take(net, 1);
  }
  for (int number = 0; number < int(nets_.size()); ++number)
    DropWays(number, [&](const Way& way) { return !IsClear(way, number); });
  for (std::size_t n = 0; n < saved_.size(); ++n) RouteOpen(saved_[n].first);
}

void TrialRoutes::TakeBack() {
  BlockMoved();
  for (auto& [number, old] : saved_) {
    Take(nets_[number], -1);
    nets_[number] = std::move(old);
    Take(nets_[number], 1);
    isSaved_[number] = false;
  }
  saved_.clear();
}

// What lay, or lies now, under the lands that have moved gets its owners anew.
std::vector<int> TrialRoutes::BlockMoved() {
  std::vector<Land> before = lands_;
  std::vector<int> moved = TakeMoved();
  const Length reach = Length(std::max(reach_, viaReach_));
  WorldBox all{maxCoordinate, maxCoordinate, -maxCoordinate, -maxCoordinate};
  const auto clear = [&](const WorldBox& box) {
    const WorldBox area = GrowBox(box, reach);
    all = UnionBox(all, area);
    ForEachPlaceIn(area, [this](int x, int y) {
      const std::size_t place = PlaceAt(x, y);
      vias_[place].Owner = viaOutline_[place];
      for (int layer = 0; layer < layers_; ++layer) {
        Node& node = At({x, y, layer});
        node.Owner = outline_[place];
        node.FromOwner = std::numeric_limits<float>::max();
      }
    });
  };
  for (int land : moved) clear(before[land].Box), clear(lands_[land].Box);
  for (const Land& land : lands_)
    if (BoxesOverlap(GrowBox(land.Box, reach), all)) Block(land);
  return moved;
}

double TrialRoutes::Cost() const {
  int missing = 0;
  for (const Net& net : nets_)
    missing += int(std::count_if(net.Ways.begin(), net.Ways.end(), [](const Way& way) { return way.Spots.empty(); }));
  return double(length_) * task_.Lane +
         Mil(1000) * (inchesOfVia * viaCount_ + inchesOfShared * shared_ + inchesOfMissing * missing);
}

void TrialRoutes::FindWay(Way& way, int net) {
  for (Node* node : reached_) node->Cost = noWay;
  reached_.clear();
  ++goal_;
  const Land& target = lands_[way.To];
  Spot end{};
  ForEachSpotOn(target, [&](const Spot& spot) { At(end = spot).Goal = goal_; });
  // What is left costs at least so much: each layer has its direction, and another one costs a via.
  const auto rest = [&](const Spot& s) {
    const int dx = std::abs(s.X - end.X), dy = std::abs(s.Y - end.Y);
    const int against = againstLayer * (s.Layer % 2 != 0 ? dx : dy);
    return stepCost * (dx + dy) +
           (!Has(target, s.Layer) ? viaCost : std::min(against, target.Side == 0 ? viaCost : 2 * viaCost));
  };
  int first = noWay, last = 0;
  const auto offer = [&](const Spot& spot, int before, int cost) {
    Node& node = At(spot);
    if (cost >= node.Cost) return;
    if (node.Cost == noWay) reached_.push_back(&node);
    node.Cost = cost;
    node.Before = before;
    const int total = (cost + rest(spot) * 9 / 8) / 2;  // a little greedy: that is much faster
    if (total >= int(open_.size())) open_.resize(total + 1);
    open_[total].push_back({cost, spot});
    first = std::min(first, total);
    last = std::max(last, total);
  };
  ForEachSpotOn(lands_[way.From], [&](const Spot& spot) { offer(spot, -1, 0); });
  const int limit = longestDetour * first + moreDetour / 2;
  while (true) {
    while (first <= last && open_[first].empty()) ++first;
    if (first > std::min(last, limit)) break;
    const End now = open_[first].back();
    open_[first].pop_back();
    const Spot& at = now.At;
    const Node& node = At(at);
    if (now.Cost > node.Cost) continue;  // a cheaper way was found since
    if (node.Goal == goal_) {
      for (Spot s = at;;) {
        way.Spots.push_back(s);
        const int before = At(s).Before;
        if (before < 0) break;
        const int place = int(std::size_t(before) % plane_);
        s = {place % columns_, place / columns_, int(std::size_t(before) / plane_)};
      }
      break;
    }
    const int own = int(&node - nodes_.data());
    const auto step = [&](const Spot& next, bool isAgainst) {
      const Node& to = At(next);
      if (to.Owner != nobody && to.Owner != net) return;
      const int cost =
          to.Own == search_ ? ownCost : stepCost + (isAgainst ? againstLayer : 0) + to.Dearer + price_ * to.Used;
      offer(next, own, now.Cost + cost);
    };
    const bool isUpright = at.Layer % 2 != 0;
    for (int side : {-1, 1}) {
      step({at.X + side, at.Y, at.Layer}, isUpright);
      step({at.X, at.Y + side, at.Layer}, !isUpright);
    }
    const ViaPlace& via = vias_[PlaceAt(at.X, at.Y)];
    if (via.Owner != nobody && via.Owner != net) continue;
    const int cost = now.Cost + (via.Own == search_ ? ownCost : viaCost + price_ * via.Used);
    for (int layer = 0; layer < layers_; ++layer)
      if (layer != at.Layer) offer({at.X, at.Y, layer}, own, cost);
  }
  for (; first <= last; ++first) open_[first].clear();
  work_ += std::int64_t(reached_.size());
}

}  // namespace kdx
