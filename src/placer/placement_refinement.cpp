// placement_refinement.cpp: takes one unit after the other up, and puts it where its connections are shortest.
#include "placer/placement_refinement.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <cstdlib>
#include <limits>
#include <random>
#include <tuple>
#include <unordered_map>

#include "common/units.h"
#include "geometry/distances.h"

namespace kdx {

namespace {

constexpr int quarterTurns = 4;
constexpr int smallNet = 3;   // other pins: all of them count
constexpr int largeNet = 20;  // units: it is everywhere, and counts only for those that are on no other one
constexpr double leastMoves = 5000, rounds = 25;     // through all units, in each schedule
constexpr double startHeat = 0.25, endHeat = 0.002;  // inches

// Tracks need room around a unit: so many mils on each side for each pin that is to be connected, but no more than the
// most. Where the rooms of two units overlap, a square inch weighs as so many inches of connections.
constexpr double roomOfPin = 5, mostRoom = 250, crowdingWeight = 25;

using Pin = PlacedUnit::Pin;

struct Unit {
  PlacedUnit& Own;
  bool OnlyLargeNets = false;
  std::array<std::vector<Pin>, quarterTurns> Pins = {};
  std::array<std::vector<WorldBox>, quarterTurns> Boxes = {};
  std::array<WorldBox, quarterTurns> Box = {};   // around them
  std::array<WorldBox, quarterTurns> Room = {};  // with that for tracks
  bool IsAside = false;                          // while all are placed anew
};

WorldPoint Turned(WorldPoint p) { return {-p.Y, p.X}; }
WorldBox Turned(const WorldBox& b) { return {-b.Y2, b.X1, -b.Y1, b.X2}; }
WorldBox Shifted(const WorldBox& b, WorldPoint by) { return {b.X1 + by.X, b.Y1 + by.Y, b.X2 + by.X, b.Y2 + by.Y}; }

class Refinement {
 public:
  Refinement(std::span<PlacedUnit> sources, std::span<const WorldBox> obstacles, const WorldBox& outline, Length grid,
             bool mayTurn)
      : obstacles_(obstacles.begin(), obstacles.end()),
        outline_(outline),
        grid_(grid),
        turns_(mayTurn ? quarterTurns : 1) {
    for (PlacedUnit& source : sources) TakeUnit(source);
    for (int i = 0; i < int(units_.size()); ++i)
      for (const Pin& pin : units_[i].Pins[0]) {
        if (pin.Net >= int(pins_.size())) pins_.resize(pin.Net + 1);
        pins_[pin.Net].push_back(i);
      }
    for (std::vector<int>& owners : pins_) {
      std::sort(owners.begin(), owners.end());
      owners.erase(std::unique(owners.begin(), owners.end()), owners.end());
    }
    for (Unit& unit : units_)
      unit.OnlyLargeNets =
          std::all_of(unit.Pins[0].begin(), unit.Pins[0].end(), [this](const Pin& pin) { return IsLarge(pin.Net); });
    for (Unit& unit : units_) {
      const auto pins = std::count_if(unit.Pins[0].begin(), unit.Pins[0].end(), [this](const Pin& pin) {
        return pins_[pin.Net].size() > 1 && !IsLarge(pin.Net);
      });
      for (int turn = 0; turn < quarterTurns; ++turn)
        unit.Room[turn] = GrowBox(unit.Box[turn], Mil(std::min(roomOfPin * double(pins), mostRoom)));
    }
    for (int i = 0; i < int(units_.size()); ++i)
      if (units_[i].Own.Movable && !units_[i].Pins[0].empty()) movable_.push_back(i);
  }

  void Run(int schedules, FunctionRef<bool()> afterMove) {
    if (movable_.empty()) return;
    if (schedules == 0) return (void)RunOnce(0, afterMove);
    std::vector<std::pair<WorldPoint, int>> best(units_.size());
    double least = std::numeric_limits<double>::max();
    for (int i = 0; i < schedules; ++i) {
      if (i % 2 == 1 && !PlaceAnew())
        for (std::size_t n = 0; n < units_.size(); ++n) std::tie(units_[n].Own.At, units_[n].Own.Turn) = best[n];
      if (!RunOnce(std::max(leastMoves, rounds * movable_.size()), afterMove)) return;
      double cost = 0;
      for (int unit : movable_) cost += CostOf(unit);
      for (std::size_t n = 0; n < units_.size(); ++n) {
        PlacedUnit& own = units_[n].Own;
        if (cost < least)
          best[n] = {own.At, own.Turn};
        else
          std::tie(own.At, own.Turn) = best[n];
      }
      least = std::min(least, cost);
    }
    afterMove();
  }

 private:
  bool RunOnce(double moves, FunctionRef<bool()> afterMove) {
    for (double move = 0; move < moves; ++move) {
      heat_ = startHeat * std::pow(endHeat / startHeat, move / moves) * 1000 * unitsPerMil;
      const int unit = movable_[random_() % movable_.size()];
      random_() % 3 ? MoveUnit(unit) : ExchangeUnits(unit, movable_[random_() % movable_.size()]);
      if (!afterMove()) return false;
    }
    heat_ = 0;
    for (int pass = 0; pass < 3; ++pass)
      for (int unit : movable_) {
        MoveUnit(unit);
        if (!afterMove()) return false;
      }
    return true;
  }

  // One unit after the other, large ones rather first, each where it is best among those already there: a start that
  // owes nothing to the last places. False when one finds no room.
  bool PlaceAnew() {
    std::vector<std::pair<double, int>> order;
    for (int unit : movable_) {
      units_[unit].IsAside = true;
      order.emplace_back(double(units_[unit].Pins[0].size()) * (1 + double(random_() % 1000) / 1000), unit);
    }
    std::sort(order.rbegin(), order.rend());
    heat_ = std::numeric_limits<double>::max();  // any place is better than none
    bool isPlaced = true;
    for (const auto& [pins, unit] : order) {
      units_[unit].IsAside = false;
      MoveUnit(unit);
      const PlacedUnit& own = units_[unit].Own;
      isPlaced = isPlaced && Fits(unit, own.At, own.Turn);
    }
    return isPlaced;
  }

  void TakeUnit(PlacedUnit& source) {
    Unit& unit = units_.emplace_back(Unit{source});
    unit.Pins[0] = source.Pins;
    unit.Boxes[0] = source.Boxes;
    for (int turn = 0; turn < quarterTurns; ++turn) {
      if (turn > 0) {
        for (const Pin& pin : unit.Pins[turn - 1]) unit.Pins[turn].push_back({pin.Net, Turned(pin.Place)});
        for (const WorldBox& box : unit.Boxes[turn - 1]) unit.Boxes[turn].push_back(Turned(box));
      }
      unit.Box[turn] = unit.Boxes[turn][0];
      for (const WorldBox& box : unit.Boxes[turn])
        unit.Box[turn] = {std::min(unit.Box[turn].X1, box.X1), std::min(unit.Box[turn].Y1, box.Y1),
                          std::max(unit.Box[turn].X2, box.X2), std::max(unit.Box[turn].Y2, box.Y2)};
    }
  }

  bool Fits(int index, WorldPoint at, int turn, int without = -1) const {
    const Unit& unit = units_[index];
    const WorldBox around = Shifted(unit.Box[turn], at);
    if (around.X1 < outline_.X1 || around.X2 > outline_.X2 || around.Y1 < outline_.Y1 || around.Y2 > outline_.Y2)
      return false;
    const auto meets = [&](const WorldBox& other) {
      if (!BoxesOverlap(around, other)) return false;
      return std::any_of(unit.Boxes[turn].begin(), unit.Boxes[turn].end(), [&](const WorldBox& box) {
        const WorldBox own = Shifted(box, at);
        return own.X1 < other.X2 && other.X1 < own.X2 && own.Y1 < other.Y2 && other.Y1 < own.Y2;
      });
    };
    if (std::any_of(obstacles_.begin(), obstacles_.end(), meets)) return false;
    for (int i = 0; i < int(units_.size()); ++i) {
      const Unit& other = units_[i];
      if (i == index || i == without || other.IsAside) continue;
      if (unit.Own.Side * other.Own.Side != 0 && unit.Own.Side != other.Own.Side) continue;
      if (!BoxesOverlap(around, Shifted(other.Box[other.Own.Turn], other.Own.At))) continue;
      for (const WorldBox& box : other.Boxes[other.Own.Turn])
        if (meets(Shifted(box, other.Own.At))) return false;
    }
    return true;
  }

  bool IsLarge(int net) const { return int(pins_[net].size()) > largeNet; }

  // The pins of other units on the nets of this one, and the rooms of all others.
  struct Surroundings {
    std::unordered_map<int, std::vector<WorldPoint>> Pins;
    std::vector<WorldBox> Rooms;
  };
  Surroundings Look(int index) const {
    Surroundings around;
    for (const Pin& pin : units_[index].Pins[0]) {
      std::vector<WorldPoint>& places = around.Pins[pin.Net];
      if (!places.empty()) continue;
      if (IsLarge(pin.Net) && !units_[index].OnlyLargeNets) continue;
      for (int owner : pins_[pin.Net]) {
        const Unit& other = units_[owner];
        if (owner == index || other.IsAside) continue;
        for (const Pin& theirs : other.Pins[other.Own.Turn])
          if (theirs.Net == pin.Net)
            places.push_back({theirs.Place.X + other.Own.At.X, theirs.Place.Y + other.Own.At.Y});
      }
    }
    around.Rooms.reserve(units_.size());
    for (int i = 0; i < int(units_.size()); ++i)
      if (const PlacedUnit& own = units_[i].Own; i != index && !units_[i].IsAside)
        around.Rooms.push_back(Shifted(units_[i].Room[own.Turn], own.At));
    return around;
  }

  double CrowdingAt(int index, WorldPoint at, int turn, const Surroundings& around) const {
    const WorldBox own = Shifted(units_[index].Room[turn], at);
    double area = 0;
    for (const WorldBox& other : around.Rooms) {
      const Length width = std::min(own.X2, other.X2) - std::max(own.X1, other.X1),
                   height = std::min(own.Y2, other.Y2) - std::max(own.Y1, other.Y1);
      area += double(std::max(width, 0)) * std::max(height, 0);
    }
    return crowdingWeight * area / Mil(1000);
  }

  double CostOf(int index) const {
    const PlacedUnit& own = units_[index].Own;
    const Surroundings around = Look(index);
    return CostAt(index, own.At, own.Turn, around) + CrowdingAt(index, own.At, own.Turn, around);
  }

  // How long the connections of the unit would be: of each pin to the nearest one of its net.
  double CostAt(int index, WorldPoint at, int turn, const Surroundings& around,
                double limit = std::numeric_limits<double>::max()) const {
    double cost = 0;
    for (const Pin& pin : units_[index].Pins[turn]) {
      if (cost >= limit) return cost;
      const std::vector<WorldPoint>& others = around.Pins.at(pin.Net);
      if (others.empty()) continue;
      std::int64_t nearest = std::numeric_limits<std::int64_t>::max(), sum = 0;
      for (const WorldPoint& other : others) {
        const std::int64_t distance = ManhattanDistance(pin.Place.X + at.X, pin.Place.Y + at.Y, other.X, other.Y);
        nearest = std::min(nearest, distance);
        sum += distance;
      }
      cost +=
          int(others.size()) < smallNet ? double(sum) : double(nearest) + 0.02 * double(sum) / double(others.size());
    }
    return cost;
  }

  bool Takes(double gain) {
    return gain > 0 || (heat_ > 0 && std::exp(gain / heat_) * 4294967296.0 > double(random_()));
  }

  Length Snap(Length value) const { return ToLength(std::nearbyint(double(value) / grid_) * grid_); }
  Length SnapUp(Length value) const { return ToLength(std::ceil(double(value) / grid_) * grid_); }
  Length SnapDown(Length value) const { return ToLength(std::floor(double(value) / grid_) * grid_); }

  // To the best free place beside one of the other units, or where its connections lead.
  void MoveUnit(int index) {
    Unit& unit = units_[index];
    const Surroundings around = Look(index);
    const double present =
        CostAt(index, unit.Own.At, unit.Own.Turn, around) + CrowdingAt(index, unit.Own.At, unit.Own.Turn, around);
    double best = std::numeric_limits<double>::max();
    WorldPoint bestAt = unit.Own.At;
    int bestTurn = unit.Own.Turn;
    const auto offer = [&](WorldPoint at, int turn) {
      if (at == unit.Own.At && turn == unit.Own.Turn) return;
      double cost = CostAt(index, at, turn, around, best);
      if (cost >= best) return;
      cost += CrowdingAt(index, at, turn, around);
      if (cost < best && Fits(index, at, turn)) best = cost, bestAt = at, bestTurn = turn;
    };
    const WorldPoint wanted = MiddleOf(around);
    const int firstTurn = turns_ > 1 ? int(random_() % quarterTurns) : unit.Own.Turn;
    for (int turn : {unit.Own.Turn, firstTurn}) {
      const WorldBox& box = unit.Box[turn];
      const WorldPoint centred{Snap(wanted.X - box.X1 / 2 - box.X2 / 2), Snap(wanted.Y - box.Y1 / 2 - box.Y2 / 2)};
      for (int x = -3; x <= 3; ++x)
        for (int y = -3; y <= 3; ++y) offer({centred.X + 4 * x * grid_, centred.Y + 4 * y * grid_}, turn);
      const auto beside = [&](const WorldBox& r) {
        const Length right = SnapUp(r.X2 - box.X1), left = SnapDown(r.X1 - box.X2);
        const Length above = SnapUp(r.Y2 - box.Y1), below = SnapDown(r.Y1 - box.Y2);
        const Length alongX = std::clamp(centred.X, left, right), alongY = std::clamp(centred.Y, below, above);
        for (Length x : {left, right})
          for (Length y : {alongY, SnapUp(r.Y1 - box.Y1), SnapDown(r.Y2 - box.Y2)}) offer({x, y}, turn);
        for (Length y : {below, above})
          for (Length x : {alongX, SnapUp(r.X1 - box.X1), SnapDown(r.X2 - box.X2)}) offer({x, y}, turn);
      };
      for (int i = 0; i < int(units_.size()); ++i)
        if (i != index && !units_[i].IsAside) beside(Shifted(units_[i].Box[units_[i].Own.Turn], units_[i].Own.At));
    }
    if (best == std::numeric_limits<double>::max() || !Takes(present - best)) return;
    unit.Own.At = bestAt;
    unit.Own.Turn = bestTurn;
  }

  WorldPoint MiddleOf(const Surroundings& around) const {
    std::vector<Length> x, y;
    for (const auto& [net, places] : around.Pins)
      for (const WorldPoint& place : places) {
        if (places.size() > 8) break;  // a supply net is everywhere
        x.push_back(place.X);
        y.push_back(place.Y);
      }
    if (x.empty()) return {outline_.X1 / 2 + outline_.X2 / 2, outline_.Y1 / 2 + outline_.Y2 / 2};
    std::nth_element(x.begin(), x.begin() + x.size() / 2, x.end());
    std::nth_element(y.begin(), y.begin() + y.size() / 2, y.end());
    return {x[x.size() / 2], y[y.size() / 2]};
  }

  // The middles of their boxes change places.
  void ExchangeUnits(int a, int b) {
    if (a == b) return;
    Unit &unitA = units_[a], &unitB = units_[b];
    const auto middle = [](const Unit& unit) {
      const WorldBox box = Shifted(unit.Box[unit.Own.Turn], unit.Own.At);
      return WorldPoint{box.X1 / 2 + box.X2 / 2, box.Y1 / 2 + box.Y2 / 2};
    };
    const WorldPoint middleA = middle(unitA), middleB = middle(unitB), atA = unitA.Own.At, atB = unitB.Own.At;
    const WorldPoint newA{Snap(atA.X + middleB.X - middleA.X), Snap(atA.Y + middleB.Y - middleA.Y)};
    const WorldPoint newB{Snap(atB.X + middleA.X - middleB.X), Snap(atB.Y + middleA.Y - middleB.Y)};
    if (!Fits(a, newA, unitA.Own.Turn, b)) return;
    const double before = CostOf(a) + CostOf(b);
    unitA.Own.At = newA;
    if (Fits(b, newB, unitB.Own.Turn)) {
      unitB.Own.At = newB;
      if (Takes(before - CostOf(a) - CostOf(b))) return;
    }
    unitA.Own.At = atA;
    unitB.Own.At = atB;
  }

  const std::vector<WorldBox> obstacles_;
  const WorldBox outline_;
  const Length grid_;
  const int turns_;
  std::vector<Unit> units_;
  std::vector<int> movable_;
  std::vector<std::vector<int>> pins_;  // the units on each net
  std::mt19937 random_;                 // with its own start: the same board gives the same places
  double heat_ = 0;
};

}  // namespace

void RefinePlacement(std::span<PlacedUnit> units, std::span<const WorldBox> obstacles, const WorldBox& outline,
                     Length grid, bool mayTurn, int schedules, FunctionRef<bool()> afterMove) {
  Refinement(units, obstacles, outline, grid, mayTurn).Run(schedules, afterMove);
}

}  // namespace kdx
