// placement_search.cpp: what a place costs, and which places are tried.
#include "placer/placement_search.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <limits>
#include <map>
#include <numeric>

#include "common/units.h"
#include "geometry/distances.h"

namespace kdx {

namespace {

constexpr int smallNet = 3;                  // other pins: all of them count
constexpr int largeNet = 20;                 // units: it is everywhere, and counts only for those on no other one
constexpr std::size_t neighboursTried = 40;  // that a unit may come to lie beside
constexpr int passes = 3;

// Tracks need room around a unit: so many mils on each side for each pin that is to be connected, but no more than the
// most. Where the rooms of two units overlap, a square inch weighs as so many inches of connections. Between units that
// share nets each of these needs a lane, too.
constexpr double roomOfPin = 1.5, mostRoom = 50, crowdingWeight = 75;
constexpr double roomOfFinePin = 7, mostFineRoom = 350;
constexpr double finePins = 20;  // on each inch around a unit: no track runs between them
constexpr double laneWidth = 16, laneWeight = 50;
constexpr int leastLanes = 4;
constexpr double textWeight = Mil(3000);  // of a pad that lies on a text

constexpr double anyCost = std::numeric_limits<double>::max();

double OverlapOf(const WorldBox& a, const WorldBox& b) {
  const Length width = std::min(a.X2, b.X2) - std::max(a.X1, b.X1),
               height = std::min(a.Y2, b.Y2) - std::max(a.Y1, b.Y1);
  return double(std::max(width, 0)) * std::max(height, 0);
}

}  // namespace

void PlacementSearch::BoxList::Clear() {
  for (std::vector<float>* side : {&x1_, &y1_, &x2_, &y2_}) side->clear();
}

void PlacementSearch::BoxList::Add(const WorldBox& box) {
  x1_.push_back(float(box.X1));
  y1_.push_back(float(box.Y1));
  x2_.push_back(float(box.X2));
  y2_.push_back(float(box.Y2));
}

void PlacementSearch::BoxList::FillUp() {
  while (x1_.size() % atOnce != 0) Add({maxCoordinate, maxCoordinate, -maxCoordinate, -maxCoordinate});
}

double PlacementSearch::BoxList::OverlapWith(const WorldBox& box) const {
  const float x1 = float(box.X1), y1 = float(box.Y1), x2 = float(box.X2), y2 = float(box.Y2);
  std::array<float, atOnce> sums = {};
  for (std::size_t first = 0; first < x1_.size(); first += atOnce)
    for (std::size_t n = 0; n < atOnce; ++n) {
      const float width = std::min(x2, x2_[first + n]) - std::max(x1, x1_[first + n]),
                  height = std::min(y2, y2_[first + n]) - std::max(y1, y1_[first + n]);
      sums[n] += std::max(width, 0.0F) * std::max(height, 0.0F);
    }
  return std::accumulate(sums.begin(), sums.end(), 0.0);
}

PlacementSearch::PlacementSearch(const PlacementTask& task, std::span<PlacedUnit> units, unsigned seed)
    : task_(task), random_(seed) {
  units_.reserve(units.size());
  for (PlacedUnit& unit : units) TakeUnit(unit);
  for (int i = 0; i < int(units_.size()); ++i)
    for (const Pin& pin : units_[i].Pins[0]) {
      if (pin.Net >= int(owners_.size())) owners_.resize(pin.Net + 1);
      owners_[pin.Net].push_back(i);
    }
  for (std::vector<int>& owners : owners_) owners.erase(std::unique(owners.begin(), owners.end()), owners.end());
  for (Unit& unit : units_) {
    int pins = 0;  // that lead to others
    for (const Pin& pin : unit.Pins[0]) pins += owners_[pin.Net].size() > 1 && !IsLarge(pin.Net);
    unit.OnlyLargeNets =
        std::all_of(unit.Pins[0].begin(), unit.Pins[0].end(), [this](const Pin& pin) { return IsLarge(pin.Net); });
    const WorldBox& box = unit.Box[0];
    unit.IsFine =
        double(unit.Own.Lands.size()) * Mil(1000) > finePins * 2 * (double(box.X2) - box.X1 + box.Y2 - box.Y1);
    const double room =
        unit.IsFine ? std::min(roomOfFinePin * pins, mostFineRoom) : std::min(roomOfPin * pins, mostRoom);
    for (int turn = 0; turn < quarterTurns; ++turn) unit.Room[turn] = GrowBox(unit.Box[turn], Mil(room));
  }
  FindLanes();
  for (int i = 0; i < int(units_.size()); ++i)
    if (units_[i].Own.Movable && !units_[i].Pins[0].empty()) movable_.push_back(i);
}

void PlacementSearch::TakeUnit(PlacedUnit& source) {
  Unit& unit = units_.emplace_back(Unit{source});
  unit.Pins[0] = source.Pins;
  unit.Boxes[0] = source.Boxes;
  if (!task_.Texts.empty()) unit.Lands[0] = source.Lands;
  for (int turn = 0; turn < quarterTurns; ++turn) {
    if (turn > 0) {
      for (const Pin& pin : unit.Pins[turn - 1]) unit.Pins[turn].push_back({pin.Net, {-pin.Place.Y, pin.Place.X}});
      for (const WorldBox& box : unit.Boxes[turn - 1]) unit.Boxes[turn].push_back(TurnBox(box));
      for (const PlacedUnit::Land& land : unit.Lands[turn - 1])
        unit.Lands[turn].push_back({TurnBox(land.Box), land.Side, land.Net});
    }
    unit.Box[turn] = unit.Boxes[turn][0];
    for (const WorldBox& box : unit.Boxes[turn]) unit.Box[turn] = UnionBox(unit.Box[turn], box);
  }
}

void PlacementSearch::FindLanes() {
  std::map<std::pair<int, int>, int> shared;
  for (const std::vector<int>& owners : owners_)
    if (int(owners.size()) <= largeNet)
      for (int a : owners)
        for (int b : owners) shared[{a, b}] += a != b;
  for (const auto& [units, nets] : shared)
    if (nets >= leastLanes && (units_[units.first].IsFine || units_[units.second].IsFine))
      units_[units.first].Lanes.emplace_back(units.second, Mil(laneWidth * nets / 2));
}

bool PlacementSearch::PlaceAnew(double share, FunctionRef<bool()> goesOn) {
  std::vector<int> taken = movable_;
  if (share < 1) {
    const WorldPoint centre = MiddleOf(units_[movable_[random_() % movable_.size()]].BoxNow());
    const auto distance = [&](int unit) {
      const WorldPoint middle = MiddleOf(units_[unit].BoxNow());
      return ManhattanDistance(middle.X, middle.Y, centre.X, centre.Y);
    };
    std::stable_sort(taken.begin(), taken.end(), [&](int a, int b) { return distance(a) < distance(b); });
    taken.resize(std::max<std::size_t>(1, std::size_t(share * double(taken.size()))));
  }
  std::vector<std::pair<double, int>> order;
  for (int unit : taken) {
    units_[unit].IsAside = true;
    order.emplace_back(double(units_[unit].Pins[0].size()) * (1 + double(random_() % 1000) / 1000), unit);
  }
  std::sort(order.rbegin(), order.rend());
  for (const auto& [pins, unit] : order) {
    units_[unit].IsAside = false;
    MoveUnit(unit, true);
    if (!Fits(unit, units_[unit].Own.At, units_[unit].Own.Turn) || !goesOn()) return false;
  }
  return true;
}

bool PlacementSearch::Improve(FunctionRef<bool()> goesOn) {
  for (int pass = 0; pass < passes; ++pass)
    for (int unit : movable_) {
      MoveUnit(unit, false);
      if (!goesOn()) return false;
    }
  return true;
}

double PlacementSearch::TotalCost() {
  double length = 0, texts = 0;
  for (int unit : movable_) {
    const PlacedUnit& own = units_[unit].Own;
    Look(unit);
    length += LengthAt(unit, own.At, own.Turn, anyCost);
    texts += CostOfTextsAt(unit, own.At, own.Turn);
  }
  return length / 2 + texts;  // each connection was seen from both ends
}

bool PlacementSearch::Fits(int index, WorldPoint at, int turn) const {
  const Unit& unit = units_[index];
  const WorldBox around = ShiftBox(unit.Box[turn], at), &outline = task_.Outline;
  if (around.X1 < outline.X1 || around.X2 > outline.X2 || around.Y1 < outline.Y1 || around.Y2 > outline.Y2)
    return false;
  const auto meets = [&](const WorldBox& other) {
    if (!BoxesOverlap(around, other)) return false;
    return std::any_of(unit.Boxes[turn].begin(), unit.Boxes[turn].end(), [&](const WorldBox& box) {
      const WorldBox own = ShiftBox(box, at);
      return own.X1 < other.X2 && other.X1 < own.X2 && own.Y1 < other.Y2 && other.Y1 < own.Y2;
    });
  };
  if (std::any_of(task_.Obstacles.begin(), task_.Obstacles.end(), meets)) return false;
  return std::none_of(units_.begin(), units_.end(), [&](const Unit& other) {
    if (&other == &unit || other.IsAside) return false;
    if (unit.Own.Side * other.Own.Side != 0 && unit.Own.Side != other.Own.Side) return false;
    if (!BoxesOverlap(around, other.BoxNow())) return false;
    const std::vector<WorldBox>& boxes = other.Boxes[other.Own.Turn];
    return std::any_of(boxes.begin(), boxes.end(),
                       [&](const WorldBox& box) { return meets(ShiftBox(box, other.Own.At)); });
  });
}

bool PlacementSearch::IsLarge(int net) const { return int(owners_[net].size()) > largeNet; }

void PlacementSearch::Look(int index) {
  const Unit& unit = units_[index];
  around_.Links.clear();
  around_.Places.clear();
  for (int n = 0; n < int(unit.Pins[0].size()); ++n) {
    const int net = unit.Pins[0][n].Net;
    if (IsLarge(net) && !unit.OnlyLargeNets) continue;
    const auto same = std::find_if(around_.Links.begin(), around_.Links.end(),
                                   [&](const auto& link) { return unit.Pins[0][link.Pin].Net == net; });
    if (same != around_.Links.end()) {
      around_.Links.push_back({n, same->First, same->Count});
      continue;
    }
    const int first = int(around_.Places.size());
    for (int owner : owners_[net]) {
      const Unit& other = units_[owner];
      if (owner == index || other.IsAside) continue;
      for (const Pin& pin : other.Pins[other.Own.Turn])
        if (pin.Net == net) around_.Places.push_back({pin.Place.X + other.Own.At.X, pin.Place.Y + other.Own.At.Y});
    }
    if (const int count = int(around_.Places.size()) - first) around_.Links.push_back({n, first, count});
  }
  around_.Rooms.Clear();
  for (const Unit& other : units_)
    if (&other != &unit && !other.IsAside) around_.Rooms.Add(ShiftBox(other.Room[other.Own.Turn], other.Own.At));
  around_.Rooms.FillUp();
  around_.Lanes.clear();
  for (const auto& [other, room] : unit.Lanes)
    if (!units_[other].IsAside) around_.Lanes.emplace_back(GrowBox(units_[other].BoxNow(), room), room);
}

// How long the connections of the unit would be: of each pin to the nearest one of its net. What is above the limit
// need not be exact.
double PlacementSearch::LengthAt(int index, WorldPoint at, int turn, double limit) const {
  double total = 0;
  const Pin* const pins = units_[index].Pins[turn].data();
  for (const auto& [pin, first, count] : around_.Links) {
    if (total >= limit) return total;
    const Length x = pins[pin].Place.X + at.X, y = pins[pin].Place.Y + at.Y;
    Length nearest = std::numeric_limits<Length>::max();
    std::int64_t sum = 0;
    for (const WorldPoint *other = &around_.Places[first], *end = other + count; other != end; ++other) {
      const Length distance = std::abs(x - other->X) + std::abs(y - other->Y);
      nearest = std::min(nearest, distance);
      sum += distance;
    }
    total += count < smallNet ? double(sum) : double(nearest) + 0.02 * double(sum) / count;
  }
  return total;
}

double PlacementSearch::CrowdingAt(int index, WorldPoint at, int turn) const {
  const Unit& unit = units_[index];
  const WorldBox box = ShiftBox(unit.Box[turn], at);
  double lanes = 0;
  for (const auto& [other, room] : around_.Lanes) lanes += OverlapOf(GrowBox(box, room), other);
  const double rooms = around_.Rooms.OverlapWith(ShiftBox(unit.Room[turn], at));
  return (crowdingWeight * rooms + laneWeight * lanes) / Mil(1000) + CostOfTextsAt(index, at, turn);
}

double PlacementSearch::CostOfTextsAt(int index, WorldPoint at, int turn) const {
  const Unit& unit = units_[index];
  const WorldBox around = ShiftBox(unit.Box[turn], at);
  double cost = 0;
  for (const PlacedUnit::Land& text : task_.Texts) {
    if (!BoxesOverlap(around, text.Box)) continue;
    for (const PlacedUnit::Land& land : unit.Lands[turn])
      if ((land.Side == 0 || land.Side == text.Side) && BoxesOverlap(ShiftBox(land.Box, at), text.Box))
        cost += textWeight;
  }
  return cost;
}

Length PlacementSearch::SnapUp(Length value) const {
  return ToLength(std::ceil(double(value) / task_.Grid) * task_.Grid);
}
Length PlacementSearch::SnapDown(Length value) const {
  return ToLength(std::floor(double(value) / task_.Grid) * task_.Grid);
}

// To the best free place beside one of the nearest units, or where its connections lead.
void PlacementSearch::MoveUnit(int index, bool takesAnyPlace) {
  Unit& unit = units_[index];
  PlacedUnit& own = unit.Own;
  Look(index);
  double best =
      takesAnyPlace ? anyCost : LengthAt(index, own.At, own.Turn, anyCost) + CrowdingAt(index, own.At, own.Turn);
  WorldPoint bestAt = own.At;
  int bestTurn = own.Turn;
  const auto offer = [&](WorldPoint at, int turn) {
    if (at == own.At && turn == own.Turn) return;
    double cost = LengthAt(index, at, turn, best);
    if (cost >= best) return;
    cost += CrowdingAt(index, at, turn);
    if (cost < best && Fits(index, at, turn)) best = cost, bestAt = at, bestTurn = turn;
  };
  const WorldPoint wanted = FindWantedPlace();
  FindNeighbours(index, wanted);
  const Length grid = task_.Grid;
  for (int turn : {own.Turn, task_.MayTurn ? int(random_() % quarterTurns) : own.Turn}) {
    const WorldBox& box = unit.Box[turn];
    const WorldPoint middle = MiddleOf(box),
                     centred{NearestOnGrid(wanted.X - middle.X, 0, grid), NearestOnGrid(wanted.Y - middle.Y, 0, grid)};
    for (int x = -3; x <= 3; ++x)
      for (int y = -3; y <= 3; ++y) offer({centred.X + 4 * x * grid, centred.Y + 4 * y * grid}, turn);
    for (const auto& [distance, r] : neighbours_) {
      const Length right = SnapUp(r.X2 - box.X1), left = SnapDown(r.X1 - box.X2);
      const Length above = SnapUp(r.Y2 - box.Y1), below = SnapDown(r.Y1 - box.Y2);
      const Length alongX = std::clamp(centred.X, left, right), alongY = std::clamp(centred.Y, below, above);
      for (Length x : {left, right})
        for (Length y : {alongY, SnapUp(r.Y1 - box.Y1), SnapDown(r.Y2 - box.Y2)}) offer({x, y}, turn);
      for (Length y : {below, above})
        for (Length x : {alongX, SnapUp(r.X1 - box.X1), SnapDown(r.X2 - box.X2)}) offer({x, y}, turn);
    }
  }
  own.At = bestAt;
  own.Turn = bestTurn;
}

// In the middle of what the unit that is looked at is connected with.
WorldPoint PlacementSearch::FindWantedPlace() {
  xs_.clear();
  ys_.clear();
  for (const auto& [pin, first, count] : around_.Links)
    for (int n = first; n < first + count && count <= 8; ++n) {  // a supply net is everywhere
      xs_.push_back(around_.Places[n].X);
      ys_.push_back(around_.Places[n].Y);
    }
  if (xs_.empty()) return MiddleOf(task_.Outline);
  const std::size_t half = xs_.size() / 2;
  std::nth_element(xs_.begin(), xs_.begin() + half, xs_.end());
  std::nth_element(ys_.begin(), ys_.begin() + half, ys_.end());
  return {xs_[half], ys_[half]};
}

void PlacementSearch::FindNeighbours(int index, WorldPoint wanted) {
  neighbours_.clear();
  for (int i = 0; i < int(units_.size()); ++i) {
    if (i == index || units_[i].IsAside) continue;
    const WorldBox box = units_[i].BoxNow();
    const Length distance =
        std::max({box.X1 - wanted.X, wanted.X - box.X2, 0}) + std::max({box.Y1 - wanted.Y, wanted.Y - box.Y2, 0});
    neighbours_.emplace_back(distance, box);
  }
  if (neighbours_.size() <= neighboursTried) return;
  std::nth_element(neighbours_.begin(), neighbours_.begin() + neighboursTried, neighbours_.end(),
                   [](const auto& a, const auto& b) { return a.first < b.first; });
  neighbours_.resize(neighboursTried);
}

}  // namespace kdx
