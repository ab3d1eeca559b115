// crowded_cells.cpp: every connection takes the cheapest way; with each round, cells that were full cost more.
#include "placer/crowded_cells.h"

#include <algorithm>
#include <cstdint>
#include <cstdlib>
#include <functional>
#include <limits>
#include <queue>
#include <utility>
#include <vector>

#include "common/units.h"
#include "geometry/distances.h"
#include "netlist/nearest_points.h"

namespace kdx {

namespace {

constexpr int lanes = 6;        // of a cell: so many tracks run through it side by side
constexpr int mostCells = 250;  // along the longer side of the board

constexpr float againstLayer = 0.5F;  // what a step costs more against the direction of its layer
constexpr float viaCost = 6;          // of a change of layers, as so many lanes
constexpr float viaLanes = 3;         // that a via takes up, across and upright
constexpr float greed = 1.1F;         // so much does the rest of a way count: that is a little faster
constexpr float hastyGreed = 2;       // of very many ways: they are looked for hardly beside the straight line
constexpr std::size_t veryMany = 4000;

// What share of the free room in a cell is easily used; beyond, it gets dearer. From a little less on, it is crowded.
constexpr float usedByTracks = 0.8F, usedByVias = 0.5F, harmless = 0.7F;
constexpr float firstWeight = 1, growth = 1.7F;  // of what is too much in a cell, with each round
constexpr float remembered = 0.3F;               // of it, in all later rounds
constexpr int rounds = 3;

using Land = PlacedUnit::Land;

struct RoughRoute {
  Land From, To;
  std::int64_t Length;
  std::vector<int> Cells = {};  // that it runs through
};

struct Reached {
  float Cost;
  int Cell;
};

// Open ends of ways, by what the whole way costs at least, in coarse steps: among alike ones the last comes first.
class OpenEnds {
 public:
  void Clear() {
    for (; lowest_ <= highest_; ++lowest_) steps_[lowest_].clear();
    lowest_ = 0, highest_ = -1;
  }
  void Push(float total, Reached end) {
    const int step = int(std::min(total * stepsEach, mostSteps));
    if (step >= int(steps_.size())) steps_.resize(step + 1);
    steps_[step].push_back(end);
    lowest_ = std::min(lowest_, step);
    highest_ = std::max(highest_, step);
  }
  std::optional<Reached> Pop() {
    while (lowest_ <= highest_ && steps_[lowest_].empty()) ++lowest_;
    if (lowest_ > highest_) return std::nullopt;
    const Reached end = steps_[lowest_].back();
    steps_[lowest_].pop_back();
    return end;
  }

 private:
  static constexpr float stepsEach = 6, mostSteps = 1e5F;
  std::vector<std::vector<Reached>> steps_;
  int lowest_ = 0, highest_ = -1;
};

// Each cell has as many spots as lanes cross there, on each layer. Rows are as long as the next power of two, and cells
// without any way in lie around all others.
class RoutingMap {
 public:
  explicit RoutingMap(const PlacementTask& task)
      : area_(task.Outline),
        lane_(std::max(
            {task.Lane, (area_.X2 - area_.X1) / (mostCells * lanes), (area_.Y2 - area_.Y1) / (mostCells * lanes)})),
        via_(task.Via),
        trackSpots_(lanes * float(task.Lane) / float(lane_)),
        viaSpots_(viaLanes * viaLanes * float(task.Lane) / float(lane_) * float(task.Lane) / float(lane_)),
        layers_(task.Layers),
        columns_((area_.X2 - area_.X1) / lane_ / lanes + 1),
        rows_((area_.Y2 - area_.Y1) / lane_ / lanes + 1) {
    while ((1 << rowShift_) < columns_ + 2) ++rowShift_;
    while ((1 << layerShift_) < layers_ + 1) ++layerShift_;
    const int places = (rows_ + 2) << rowShift_, cells = CellAt(places, 0);
    isTaken_.resize(std::size_t(columns_) * lanes * rows_ * lanes * (layers_ + 1));
    room_.resize(cells, lanes * lanes);
    used_.resize(cells);
    history_.resize(cells);
    price_.resize(cells);
    cost_.resize(cells, noWay);
    from_.resize(cells);
    isInside_.resize(places);
    for (int row = 1; row <= rows_; ++row)
      for (int column = 1; column <= columns_; ++column) isInside_[(row << rowShift_) + column] = true;
    for (const WorldBox& obstacle : task.Obstacles) Block({obstacle, 0, -1});
  }

  // No track runs through a land, and no via stands on it.
  void Block(const Land& land) {
    for (int layer = 0; layer < layers_; ++layer)
      if (Has(land, layer)) TakeSpots(GrowBox(land.Box, Length(0.6 * lane_)), layer);
    TakeSpots(GrowBox(land.Box, via_ / 2 + lane_ / 4), layers_);
  }

  // All connections, then once more those that cross what is too full; that costs more. False when `goesOn` ended it.
  bool Route(std::vector<RoughRoute>& connections, int round, FunctionRef<bool()> goesOn) {
    greed_ = connections.size() < veryMany ? greed : hastyGreed;
    if (round > 0) weight_ *= growth;
    for (int cell = 0; cell < int(used_.size()); ++cell) {
      if (round > 0 && !CountsVias(cell)) history_[cell] += remembered * std::max(ExcessOf(cell), 0.0F) / lanes;
      SetPrice(cell);
    }
    for (RoughRoute& connection : connections) {
      if (!goesOn()) return false;
      if (round > 0 && !IsCrowded(connection)) continue;
      Take(connection, -1);
      FindWay(connection);
      Take(connection, 1);
    }
    return true;
  }

  double Excess() const {
    double excess = 0;
    for (int cell = 0; cell < int(used_.size()); ++cell)
      if (!CountsVias(cell)) excess += std::max(used_[cell] - harmless * room_[cell], 0.0F);
    return excess;
  }

 private:
  static constexpr float noWay = std::numeric_limits<float>::max();

  int CellAt(int place, int layer) const { return (place << layerShift_) + layer; }
  int PlaceOf(int cell) const { return cell >> layerShift_; }
  int LayerOf(int cell) const { return cell & ((1 << layerShift_) - 1); }
  bool CountsVias(int cell) const { return LayerOf(cell) == layers_; }
  bool Has(const Land& land, int layer) const { return land.Side == 0 || layer == (land.Side == 1 ? 0 : layers_ - 1); }
  int CellOf(WorldPoint p) const {
    const auto number = [this](Length from, Length to, int count) {
      return std::clamp((to - from) / lane_ / lanes, 0, count - 1) + 1;
    };
    return (number(area_.Y1, p.Y, rows_) << rowShift_) + number(area_.X1, p.X, columns_);
  }

  // Vias have a layer of their own.
  void TakeSpots(const WorldBox& box, int layer) {
    const auto countUpTo = [this](Length from, std::int64_t to, int cells) {
      return int(std::clamp<std::int64_t>((to - from + lane_) / lane_, 0, cells * lanes));
    };
    const int firstX = countUpTo(area_.X1, box.X1 - 1, columns_), endX = countUpTo(area_.X1, box.X2, columns_),
              firstY = countUpTo(area_.Y1, box.Y1 - 1, rows_), endY = countUpTo(area_.Y1, box.Y2, rows_);
    for (int y = firstY; y < endY; ++y)
      for (int x = firstX; x < endX; ++x) {
        char& isTaken = isTaken_[(std::size_t(layer) * rows_ * lanes + y) * columns_ * lanes + x];
        if (!std::exchange(isTaken, true)) --room_[CellAt(((y / lanes + 1) << rowShift_) + x / lanes + 1, layer)];
      }
  }

  // Of what is easily used.
  float ExcessOf(int cell) const { return used_[cell] - (CountsVias(cell) ? usedByVias : usedByTracks) * room_[cell]; }
  bool IsCrowded(const RoughRoute& connection) const {
    const std::vector<int>& cells = connection.Cells;
    for (std::size_t i = 0; i < cells.size(); ++i) {
      if (ExcessOf(cells[i]) > 0) return true;
      if (i > 0 && PlaceOf(cells[i - 1]) == PlaceOf(cells[i]) && ExcessOf(CellAt(PlaceOf(cells[i]), layers_)) > 0)
        return true;
    }
    return false;
  }

  // Of one more track, or of one more via, as so many times what it costs at least.
  void SetPrice(int cell) {
    const float more = CountsVias(cell) ? viaSpots_ : trackSpots_;
    price_[cell] = history_[cell] + weight_ * std::max(ExcessOf(cell) + more, 0.0F) / more;
  }

  // Its ends lie in cells of their lands, and take nothing there.
  void Take(const RoughRoute& connection, float sign) {
    const std::vector<int>& cells = connection.Cells;
    const auto take = [&](int cell, float spots) {
      used_[cell] += sign * spots;
      SetPrice(cell);
    };
    for (std::size_t i = 1; i < cells.size(); ++i) {
      if (PlaceOf(cells[i - 1]) == PlaceOf(cells[i])) {
        for (int layer = 0; layer <= layers_; ++layer) take(CellAt(PlaceOf(cells[i]), layer), viaSpots_);
        continue;
      }
      if (i > 1) take(cells[i - 1], trackSpots_ / 2);
      if (i + 1 < cells.size()) take(cells[i], trackSpots_ / 2);
    }
  }

  void FindWay(RoughRoute& connection) {
    for (int cell : reached_) cost_[cell] = noWay;
    reached_.clear();
    const int start = CellOf(MiddleOf(connection.From.Box)), end = CellOf(MiddleOf(connection.To.Box)),
              row = 1 << rowShift_;
    const int endX = end % row, endY = end / row;
    constexpr float via = viaCost / lanes, viaShare = viaLanes * viaLanes / (4 * lanes);
    // What is left costs at least so much: each layer has its direction, and a change costs a via.
    const auto rest = [&](int place, int layer) {
      const int across = std::abs((place & (row - 1)) - endX), upright = std::abs((place >> rowShift_) - endY);
      const float against = againstLayer * float(layer % 2 != 0 ? across : upright);
      return float(across + upright) +
             (Has(connection.To, layer) ? std::min(against, connection.To.Side == 0 ? via : 2 * via) : via);
    };
    open_.Clear();
    const auto offer = [&](int place, int layer, int before, float cost) {
      const int cell = CellAt(place, layer);
      if (cost >= cost_[cell]) return;
      if (cost_[cell] == noWay) reached_.push_back(cell);
      cost_[cell] = cost;
      from_[cell] = before;
      open_.Push(cost + greed_ * rest(place, layer), {cost, cell});
    };
    for (int layer = 0; layer < layers_; ++layer)
      if (Has(connection.From, layer)) offer(start, layer, -1, 0);
    connection.Cells.clear();
    while (const std::optional<Reached> now = open_.Pop()) {
      const int cell = now->Cell, layer = LayerOf(cell), place = PlaceOf(cell);
      if (now->Cost > cost_[cell]) continue;  // a cheaper way was found since
      if (place == end && Has(connection.To, layer)) {
        for (int c = cell; c >= 0; c = from_[c]) connection.Cells.push_back(c);
        return;
      }
      for (const auto& [by, isAcross] : {std::pair{-1, true}, {1, true}, {-row, false}, {row, false}})
        if (isInside_[place + by])
          offer(place + by, layer, cell,
                now->Cost + 1 + (isAcross == (layer % 2 != 0) ? againstLayer : 0) +
                    (price_[cell] + price_[CellAt(place + by, layer)]) / 2);
      if (from_[cell] >= 0 && PlaceOf(from_[cell]) == place) continue;  // it has just changed layers
      float prices = price_[CellAt(place, layers_)];
      for (int other = 0; other < layers_; ++other) prices += viaShare * price_[CellAt(place, other)];
      for (int other = 0; other < layers_; ++other)
        if (other != layer) offer(place, other, cell, now->Cost + via * (1 + prices));
    }
  }

  const WorldBox area_;
  const Length lane_, via_;            // from spot to spot; across a via with its clearance
  const float trackSpots_, viaSpots_;  // that they take of a cell
  const int layers_, columns_, rows_;
  int rowShift_ = 0, layerShift_ = 0;
  std::vector<char> isTaken_;       // spots
  std::vector<char> isInside_;      // cells of a layer
  std::vector<float> room_, used_;  // in spots
  std::vector<float> history_, price_, cost_;
  std::vector<int> from_, reached_;
  OpenEnds open_;
  float weight_ = firstWeight, greed_ = greed;
};

// The shortest tree between the lands of a net.
void ConnectNet(const std::vector<Land>& lands, std::vector<RoughRoute>& connections) {
  if (lands.size() < 2) return;
  std::vector<WorldPoint> places;
  for (const Land& land : lands) places.push_back(MiddleOf(land.Box));
  NearestPoints left(places);
  for (int land = 0; land < int(lands.size()); ++land) left.Add(land, land);

  struct Way {
    std::int64_t Length;
    int To;
    std::size_t From;  // as the tree grew
    auto operator<=>(const Way&) const = default;
  };
  std::priority_queue<Way, std::vector<Way>, std::greater<>> ways;  // to the nearest land left, from each in the tree
  std::vector<int> tree;
  const auto lookFrom = [&](std::size_t from) {
    const WorldPoint at = places[tree[from]];
    if (const int to = left.Find(at, AlongBoth); to >= 0)
      ways.push({ManhattanDistance(at.X, at.Y, places[to].X, places[to].Y), to, from});
  };
  const auto join = [&](int land) {
    left.Remove(land);
    tree.push_back(land);
    lookFrom(tree.size() - 1);
  };
  std::vector<bool> isJoined(lands.size());
  isJoined[0] = true;
  join(0);
  while (tree.size() < lands.size()) {
    const Way way = ways.top();
    ways.pop();
    if (!isJoined[way.To]) {
      isJoined[way.To] = true;
      connections.push_back({lands[tree[way.From]], lands[way.To], way.Length});
      join(way.To);
    }
    lookFrom(way.From);
  }
}

}  // namespace

std::optional<double> MeasureCrowding(std::span<const PlacedUnit> units, const PlacementTask& task,
                                      FunctionRef<bool()> goesOn) {
  RoutingMap map(task);
  std::vector<std::vector<Land>> nets;
  for (const PlacedUnit& unit : units)
    for (const PlacedUnit::Land& own : unit.Lands) {
      if (!unit.HasPlace) break;
      const Land land = PlaceLand(unit, own);
      map.Block(land);
      if (own.Net < 0) continue;
      if (own.Net >= int(nets.size())) nets.resize(own.Net + 1);
      nets[own.Net].push_back(land);
    }
  std::vector<RoughRoute> connections;
  for (const std::vector<Land>& net : nets) ConnectNet(net, connections);
  std::stable_sort(connections.begin(), connections.end(),
                   [](const RoughRoute& a, const RoughRoute& b) { return a.Length < b.Length; });
  for (int round = 0; round < rounds; ++round)
    if (!map.Route(connections, round, goesOn)) return std::nullopt;
  return map.Excess();
}

}  // namespace kdx
