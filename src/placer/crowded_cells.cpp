// crowded_cells.cpp: every connection takes the cheapest way; with each round, cells that were full cost more.
#include "placer/crowded_cells.h"

#include <algorithm>
#include <cstdint>
#include <cstdlib>
#include <limits>
#include <vector>

#include "common/units.h"
#include "geometry/distances.h"

namespace kdx {

namespace {

constexpr Length leastCell = Mil(64);
constexpr int mostCells = 250;                      // along the longer side of the board
constexpr Length margin = Mil(6);                   // around a land, where no track runs
constexpr int spots = 4;                            // along each side of a cell, where a via may stand or not
constexpr float viaCost = 4;                        // of a change of layers, as so many steps
constexpr float turned = 1;                         // what a step costs more against the direction of its layer
constexpr float firstWeight = 0.5F, growth = 1.7F;  // of what is too much in a cell, with each round
constexpr int rounds = 4;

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
  static constexpr float stepsEach = 2, mostSteps = 1e5F;
  std::vector<std::vector<Reached>> steps_;
  int lowest_ = 0, highest_ = -1;
};

// Rows are as long as the next power of two, and cells without any way in lie around all others.
class RoutingMap {
 public:
  explicit RoutingMap(const PlacementTask& task)
      : area_(task.Outline),
        cell_(std::max({leastCell, (area_.X2 - area_.X1) / mostCells, (area_.Y2 - area_.Y1) / mostCells})),
        outerLanes_(float(cell_) / task.Lane),
        lanes_(outerLanes_ * float(task.Layers) / 2),
        via_(task.Via),
        viaLanes_(float(task.Via) / float(task.Lane) * float(task.Via) / float(cell_) * float(task.Layers) / 2),
        columns_((area_.X2 - area_.X1) / cell_ + 1),
        rows_((area_.Y2 - area_.Y1) / cell_ + 1),
        spotRow_(columns_ * spots) {
    while ((1 << shift_) < columns_ + 2) ++shift_;
    layer_ = (rows_ + 2) << shift_;
    room_.resize(2 * layer_, lanes_);
    isTaken_.resize(std::size_t(spotRow_) * spots * rows_);
    viaRoom_.resize(layer_);
    vias_.resize(layer_);
    viaPrice_.resize(layer_, viaCost);
    used_.resize(2 * layer_);
    history_.resize(2 * layer_, 1);
    price_.resize(2 * layer_, noWay);
    cost_.resize(2 * layer_, noWay);
    from_.resize(2 * layer_);
  }

  // No track runs through a land, and no via stands on it.
  void Block(const Land& land) {
    const WorldBox near = GrowBox(land.Box, via_ / 2);
    const auto spot = [this](Length from, Length to, int cells) {
      return int(std::clamp<std::int64_t>((std::int64_t{to} - from) * spots / cell_, 0, cells * spots - 1));
    };
    for (int y = spot(area_.Y1, near.Y1, rows_); y <= spot(area_.Y1, near.Y2, rows_); ++y)
      for (int x = spot(area_.X1, near.X1, columns_); x <= spot(area_.X1, near.X2, columns_); ++x)
        isTaken_[std::size_t(y) * spotRow_ + x] = true;
    const WorldBox box = GrowBox(land.Box, margin);
    for (int row = RowOf(box.Y1); row <= RowOf(box.Y2); ++row)
      for (int column = ColumnOf(box.X1); column <= ColumnOf(box.X2); ++column) {
        const Length x = area_.X1 + (column - 1) * cell_, y = area_.Y1 + (row - 1) * cell_;
        const float width = float(std::min(box.X2, x + cell_) - std::max(box.X1, x)) / cell_,
                    height = float(std::min(box.Y2, y + cell_) - std::max(box.Y1, y)) / cell_;
        if (width <= 0 || height <= 0) continue;
        for (int side : {1, 2})
          if (ShareSide(land.Side, side)) {
            float& room = room_[(side - 1) * layer_ + (row << shift_) + column];
            room = std::max(room - (land.Side == 0 ? lanes_ : outerLanes_) * width * height, 0.0F);
          }
      }
  }

  // All connections, then once more those that cross what is too full; that costs more. False when `goesOn` ended it.
  bool Route(std::vector<RoughRoute>& connections, int round, FunctionRef<bool()> goesOn) {
    if (round > 0)
      weight_ *= growth;
    else
      CountViaRoom();
    ForEachCell([&](int cell) {
      if (round > 0) history_[cell] += std::max(used_[cell] - room_[cell], 0.0F);
      SetPrice(cell);
    });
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
    ForEachCell([&](int cell) {
      excess += std::max(used_[cell] - room_[cell], 0.0F);
      if (cell < layer_) excess += std::max(vias_[cell] - viaRoom_[cell], 0.0F);
    });
    return excess;
  }

 private:
  static constexpr float noWay = std::numeric_limits<float>::max();

  bool IsTooFull(int cell) const { return used_[cell] > room_[cell] + 0.001F; }
  bool IsCrowded(const RoughRoute& connection) const {
    return std::any_of(connection.Cells.begin(), connection.Cells.end(), [this](int cell) { return IsTooFull(cell); });
  }
  int ColumnOf(Length x) const { return std::clamp((x - area_.X1) / cell_, 0, columns_ - 1) + 1; }
  int RowOf(Length y) const { return std::clamp((y - area_.Y1) / cell_, 0, rows_ - 1) + 1; }
  int CellOf(WorldPoint p) const { return (RowOf(p.Y) << shift_) + ColumnOf(p.X); }

  template <class Visit>
  void ForEachCell(const Visit& visit) const {
    for (int side : {0, 1})
      for (int row = 1; row <= rows_; ++row)
        for (int column = 1; column <= columns_; ++column) visit(side * layer_ + (row << shift_) + column);
  }

  void CountViaRoom() {
    const float most = float(cell_) * float(cell_) / (float(via_) * float(via_));
    for (int row = 1; row <= rows_; ++row)
      for (int column = 1; column <= columns_; ++column) {
        int free = 0;
        for (int y = (row - 1) * spots; y < row * spots; ++y)
          for (int x = (column - 1) * spots; x < column * spots; ++x) free += !isTaken_[std::size_t(y) * spotRow_ + x];
        const int cell = (row << shift_) + column;
        viaRoom_[cell] = free == 0 ? 0 : std::max(1.0F, most * float(free) / (spots * spots));
        SetViaPrice(cell);
      }
  }

  // Of one more via.
  void SetViaPrice(int cell) {
    const float excess = vias_[cell] + 1 - viaRoom_[cell];
    viaPrice_[cell] = viaCost * (excess > 0 ? 1 + weight_ * excess : 1);
  }

  // Of one more track.
  void SetPrice(int cell) {
    const float excess = used_[cell] + 1 - room_[cell];
    price_[cell] = history_[cell] * (excess > 0 ? 1 + weight_ * excess : 1);
  }

  // Its ends lie in cells of their lands and take nothing there.
  void Take(const RoughRoute& connection, float sign) {
    const std::vector<int>& cells = connection.Cells;
    const auto take = [&](int cell, float share) {
      used_[cell] += sign * share;
      SetPrice(cell);
    };
    for (std::size_t i = 1; i < cells.size(); ++i) {
      if (i + 1 < cells.size()) take(cells[i], 1);
      if (std::abs(cells[i] - cells[i - 1]) != layer_) continue;
      take(cells[i], viaLanes_);
      take(cells[i - 1], viaLanes_);
      const int place = std::min(cells[i], cells[i - 1]);
      vias_[place] += sign;
      SetViaPrice(place);
    }
  }

  void FindWay(RoughRoute& connection) {
    for (int cell : reached_) cost_[cell] = noWay;
    reached_.clear();
    const int start = CellOf(MiddleOf(connection.From.Box)), end = CellOf(MiddleOf(connection.To.Box)),
              mask = (1 << shift_) - 1;
    const int endX = end & mask, endY = end >> shift_;
    const float leastVia = viaCost + viaLanes_;
    // What is left costs at least so much: each layer has its direction, and a change costs a via.
    const auto rest = [&](int x, int y, bool isBottom) {
      const int across = std::abs(x - endX), upright = std::abs(y - endY);
      const float against = turned * float(isBottom ? across : upright);
      const bool mustChange = !ShareSide(connection.To.Side, isBottom ? 2 : 1);
      return float(across + upright) +
             (mustChange ? leastVia : std::min(against, connection.To.Side == 0 ? leastVia : 2 * leastVia));
    };
    open_.Clear();
    const auto offer = [&](int cell, int before, float cost, int x, int y, bool isBottom) {
      if (cost >= cost_[cell]) return;
      if (cost_[cell] == noWay) reached_.push_back(cell);
      cost_[cell] = cost;
      from_[cell] = before;
      open_.Push(cost + rest(x, y, isBottom), {cost, cell});
    };
    for (int side : {1, 2})
      if (ShareSide(connection.From.Side, side))
        offer((side - 1) * layer_ + start, -1, 0, start & mask, start >> shift_, side == 2);
    connection.Cells.clear();
    while (const std::optional<Reached> now = open_.Pop()) {
      const int cell = now->Cell;
      if (now->Cost > cost_[cell]) continue;  // a cheaper way was found since
      const bool isBottom = cell >= layer_;
      const int place = isBottom ? cell - layer_ : cell, x = place & mask, y = place >> shift_;
      if (place == end && ShareSide(connection.To.Side, isBottom ? 2 : 1)) {
        for (int c = cell; c >= 0; c = from_[c]) connection.Cells.push_back(c);
        return;
      }
      const float across = now->Cost + (isBottom ? turned : 0), upright = now->Cost + (isBottom ? 0 : turned);
      offer(cell - 1, cell, across + price_[cell - 1], x - 1, y, isBottom);
      offer(cell + 1, cell, across + price_[cell + 1], x + 1, y, isBottom);
      offer(cell - mask - 1, cell, upright + price_[cell - mask - 1], x, y - 1, isBottom);
      offer(cell + mask + 1, cell, upright + price_[cell + mask + 1], x, y + 1, isBottom);
      const int other = isBottom ? cell - layer_ : cell + layer_;
      offer(other, cell, now->Cost + price_[other] * viaLanes_ + viaPrice_[place], x, y, !isBottom);
    }
  }

  const WorldBox area_;
  const Length cell_;
  const float outerLanes_, lanes_;  // tracks side by side in a cell: on its outer layer, and on all that it stands for
  const Length via_;
  const float viaLanes_;  // that a via takes in its cell
  const int columns_, rows_;
  const int spotRow_;
  std::vector<char> isTaken_;                     // spots
  std::vector<float> viaRoom_, vias_, viaPrice_;  // of a cell on both layers
  int shift_ = 0, layer_ = 0;                     // of a row; the cells of one layer
  std::vector<float> room_, used_, history_, price_, cost_;
  std::vector<int> from_, reached_;
  OpenEnds open_;
  float weight_ = firstWeight;
};

// The shortest tree between the lands of a net.
void ConnectNet(const std::vector<Land>& lands, std::vector<RoughRoute>& connections) {
  struct Way {
    std::int64_t Length = std::numeric_limits<std::int64_t>::max();
    std::size_t From = 0;
    bool IsDone = false;
  };
  std::vector<Way> ways(lands.size());
  for (std::size_t count = 1, last = 0; count < lands.size(); ++count) {
    ways[last].IsDone = true;
    const WorldPoint from = MiddleOf(lands[last].Box);
    std::size_t best = 0;
    for (std::size_t n = 1; n < lands.size(); ++n) {
      if (ways[n].IsDone) continue;
      const WorldPoint to = MiddleOf(lands[n].Box);
      const std::int64_t length = ManhattanDistance(to.X, to.Y, from.X, from.Y);
      if (length < ways[n].Length) ways[n] = {length, last};
      if (best == 0 || ways[n].Length < ways[best].Length) best = n;
    }
    connections.push_back({lands[ways[best].From], lands[best], ways[best].Length});
    last = best;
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
