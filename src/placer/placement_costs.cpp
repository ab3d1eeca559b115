// placement_costs.cpp: what a place costs, and whether a component may lie there.
#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <limits>
#include <map>
#include <numeric>

#include "geometry/distances.h"
#include "placer/placement_search.h"

namespace kdx {

namespace {

constexpr int smallNet = 3;   // other pins: all of them count
constexpr int largeNet = 20;  // units: it is everywhere, and counts only for those on no other one

// Tracks need room around a unit: so many mils on each side for each pin that is to be connected, but no more than the
// most. Where the rooms of two units overlap, a square inch weighs as so many inches of connections: most on an empty
// board, and the less of it is free, the less. Between units that share nets each of these needs a lane, too.
constexpr double roomOfPin = 1.5, mostRoom = 50, mostCrowdingWeight = 600, leastCrowdingWeight = 75;
constexpr double roomOfFinePin = 7, mostFineRoom = 350;
constexpr double finePins = 20;  // on each inch around a unit: no track runs between them
constexpr double laneWidth = 16, laneWeight = 50;
// No matter on which side they lie, lands keep vias away from fine pins.
constexpr double escapeWeight = 300;
constexpr int leastLanes = 4;
constexpr double textWeight = 2000;  // of covered texts, on an empty board

constexpr int unnumbered = -1;
constexpr unsigned seedsOfTask = 1'000'000;

constexpr double anyCost = std::numeric_limits<double>::max();

// Damaged components have pins all over the board. Held to this, the way between two pins fits into 32 bits.
constexpr Length farthestPin = maxCoordinate / 4;

std::uint32_t WayBetween(WorldPoint a, WorldPoint b) {
  return std::uint32_t(std::abs(a.X - b.X)) + std::uint32_t(std::abs(a.Y - b.Y));
}

bool Overlap(const WorldBox& a, const WorldBox& b) { return a.X1 < b.X2 && b.X1 < a.X2 && a.Y1 < b.Y2 && b.Y1 < a.Y2; }

bool ShareRoom(const PlacedUnit& a, const PlacedUnit& b) {
  return a.Side == b.Side || !a.Holes.empty() || !b.Holes.empty();
}

}  // namespace

void PlacementSearch::BoxList::Clear() {
  for (std::vector<float>* side : {&x1_, &y1_, &x2_, &y2_}) side->clear();
}

void PlacementSearch::BoxList::Add(const WorldBox& box) {
  for (std::vector<float>* side : {&x1_, &y1_, &x2_, &y2_}) side->push_back(0);
  Set(int(x1_.size()) - 1, box);
}

void PlacementSearch::BoxList::Set(int n, const WorldBox& box) {
  x1_[n] = float(box.X1);
  y1_[n] = float(box.Y1);
  x2_[n] = float(box.X2);
  y2_[n] = float(box.Y2);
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

double MeasureFreeRoom(const PlacementTask& task, std::span<const PlacedUnit> units) {
  double taken = 0;
  for (const WorldBox& obstacle : task.Obstacles) taken += OverlapOf(obstacle, task.Outline);
  for (const PlacedUnit& unit : units) taken += AreaOf(unit.Body);
  return std::max(1 - taken / AreaOf(task.Outline), 0.0);
}

PlacementSearch::PlacementSearch(const PlacementTask& task, std::span<PlacedUnit> units, unsigned seed)
    : task_(task),
      random_(seed + seedsOfTask * task.Seed),
      obstacles_(task.Outline),
      bodies_(task.Outline, units.size()) {
  const WorldBox &inner = task.Outline, outer = GrowBox(inner, Mil(mostFineRoom));
  beyondEdges_ = {{{outer.X1, outer.Y1, inner.X1, outer.Y2},
                   {inner.X2, outer.Y1, outer.X2, outer.Y2},
                   {inner.X1, outer.Y1, inner.X2, inner.Y1},
                   {inner.X1, inner.Y2, inner.X2, outer.Y2}}};
  for (const WorldBox& obstacle : task_.Obstacles) obstacles_.Add(obstacle, unnumbered);
  for (std::size_t n = 0; n < task_.Texts.size(); ++n) obstacles_.Add(task_.Texts[n].Box, int(n));
  units_.reserve(units.size());
  for (int i = 0; i < int(units.size()); ++i) {
    TakeTurns(units_.emplace_back(Unit{units[i]}));
    if (units[i].Movable) movable_.push_back(i);
    for (const PlacedUnit::Land& land : units[i].Lands) firstTie_ = std::max(firstTie_, land.Net + 1);
    for (const Pin& pin : units[i].Pins) {
      if (pin.Net >= int(owners_.size())) owners_.resize(pin.Net + 1);
      if (owners_[pin.Net].empty() || owners_[pin.Net].back() != i) owners_[pin.Net].push_back(i);
    }
  }
  for (int i = 0; i < int(units.size()); ++i)
    if (units[i].Leader >= 0) units_[units[i].Leader].Followers.push_back(i);
  for (Unit& unit : units_) {
    int pins = -int(unit.Followers.size());  // that lead to others
    for (const Pin& pin : unit.Own.Pins) {
      if (IsLarge(pin.Net) || owners_[pin.Net].size() < 2) continue;
      ++pins;
      unit.Nets.push_back(pin.Net);
    }
    std::sort(unit.Nets.begin(), unit.Nets.end());
    unit.Nets.erase(std::unique(unit.Nets.begin(), unit.Nets.end()), unit.Nets.end());
    unit.OnlyLargeNets =
        std::all_of(unit.Own.Pins.begin(), unit.Own.Pins.end(), [this](const Pin& pin) { return IsLarge(pin.Net); });
    const WorldBox& body = unit.Own.Body;
    unit.IsFine =
        double(unit.Own.Lands.size()) * Mil(1000) > finePins * 2 * (double(body.X2) - body.X1 + body.Y2 - body.Y1);
    const double room =
        unit.IsFine ? std::min(roomOfFinePin * pins, mostFineRoom) : std::min(roomOfPin * pins, mostRoom);
    for (int turn = 0; turn < quarterTurns; ++turn) {
      unit.Room[turn] = GrowBox(unit.Body[turn], Mil(room));
      if (unit.IsFine && !unit.Own.IsAslant) unit.Escape[turn] = GrowBox(unit.Body[turn], task_.Via + 2 * task_.Lane);
    }
  }
  const double free = MeasureFreeRoom(task, units);
  roomToSpare_ = free * free;
  if (roomToSpare_ > 0)
    for (const PlacedUnit::Land& text : task_.FreeTexts) freeTexts_[text.Side - 1].Add(text.Box);
  for (BoxList& texts : freeTexts_) texts.FillUp();
  FindLanes();
  // The smaller ones give way.
  Numbers order = movable_;
  SortBySize(order);
  std::vector<bool> hadPlace;
  for (int i : order) hadPlace.push_back(std::exchange(units[i].HasPlace, false));
  NoteAllMoved();
  NoteBodies();
  for (std::size_t n = 0; n < order.size(); ++n) {
    PlacedUnit& unit = units[order[n]];
    unit.HasPlace = hadPlace[n] && Fits(order[n], unit.At, unit.Turn);
  }
}

void PlacementSearch::TakeTurns(Unit& unit) {
  for (Pin& pin : unit.Own.Pins)
    for (Length* way : {&pin.Place.X, &pin.Place.Y}) *way = std::clamp(*way, -farthestPin, farthestPin);
  unit.Pins[0] = unit.Own.Pins;
  unit.Holes[0] = unit.Own.Holes;
  unit.Body[0] = unit.Own.Body;
  unit.Slant[0] = unit.Own.Slant;
  unit.Lands[0] = unit.Own.Lands;
  for (int turn = 1; turn < quarterTurns; ++turn) {
    for (const Pin& pin : unit.Pins[turn - 1]) unit.Pins[turn].push_back({pin.Net, {-pin.Place.Y, pin.Place.X}});
    for (const WorldBox& hole : unit.Holes[turn - 1]) unit.Holes[turn].push_back(TurnBox(hole));
    for (const PlacedUnit::Land& land : unit.Lands[turn - 1])
      unit.Lands[turn].push_back({TurnBox(land.Box), land.Side, land.Net});
    unit.Body[turn] = TurnBox(unit.Body[turn - 1]);
    unit.Slant[turn] = TurnBox(unit.Slant[turn - 1]);
  }
}

void PlacementSearch::FindLanes() {
  std::map<std::pair<int, int>, int> shared;
  for (const Numbers& owners : owners_)
    if (int(owners.size()) <= largeNet)
      for (int a : owners)
        for (int b : owners) shared[{a, b}] += a != b;
  for (const auto& [units, nets] : shared)
    if (nets >= leastLanes && (units_[units.first].IsFine || units_[units.second].IsFine))
      units_[units.first].Lanes.emplace_back(units.second, Mil(laneWidth * nets / 2));
}

bool PlacementSearch::IsLarge(int net) const { return int(owners_[net].size()) > largeNet; }

// With two pins, as a crystal does.
bool PlacementSearch::BelongsToChip(const Unit& unit) const {
  return std::ranges::count_if(unit.Nets, [this](int net) { return net >= firstTie_; }) > 1;
}

bool PlacementSearch::IsAtCoarsePin(int tie) const {
  return std::ranges::any_of(owners_[tie], [this](int number) {
    const Unit& unit = units_[number];
    return unit.Own.Leader >= 0 && !units_[unit.Own.Leader].IsFine && BelongsToChip(unit);
  });
}

bool PlacementSearch::IsDrawnTo(const Unit& unit, const Unit& leader) const {
  return drawn_ != Drawn::Nobody && Follows(unit, leader) && (drawn_ == Drawn::All || BelongsToChip(unit));
}

void PlacementSearch::Look(int index, std::size_t around) {
  const Unit& unit = units_[index];
  around_.Links.clear();
  around_.Places.clear();
  for (int n = 0; n < int(unit.Pins[0].size()); ++n) {
    const int net = unit.Pins[0][n].Net;
    if (IsLarge(net) && !unit.OnlyLargeNets) continue;
    const auto same = std::find_if(around_.Links.begin(), around_.Links.end(),
                                   [&](const auto& link) { return unit.Pins[0][link.Pin].Net == net; });
    if (same != around_.Links.end()) {
      around_.Links.push_back({n, same->First, same->Count, same->Around});
      continue;
    }
    const int first = int(around_.Places.size());
    for (int owner : owners_[net]) {
      const Unit& other = units_[owner];
      if (owner == index || !other.Own.HasPlace) continue;
      for (const Pin& pin : other.Pins[other.Own.Turn])
        if (pin.Net == net) around_.Places.push_back({pin.Place.X + other.Own.At.X, pin.Place.Y + other.Own.At.Y});
    }
    const int count = int(around_.Places.size()) - first;
    if (count == 0) continue;
    WorldBox around{maxCoordinate, maxCoordinate, -maxCoordinate, -maxCoordinate};
    for (const WorldPoint& place : std::span(around_.Places).subspan(first))
      around = UnionBox(around, {place.X, place.Y, place.X, place.Y});
    around_.Links.push_back({n, first, count, around});
  }
  for (BoxList* list : {&around_.Rooms, &around_.Escapes, &around_.Lands}) list->Clear();
  NoteBodies();
  FindNearby(index, around);
  for (const int number : nearby_) {
    const Unit& other = units_[number];
    if (&other == &unit || !other.Own.HasPlace) continue;
    const int turn = other.Own.Turn;
    const WorldPoint at = other.Own.At;
    if (ShareRoom(unit.Own, other.Own) && !IsDrawnTo(unit, other) && !IsDrawnTo(other, unit))
      around_.Rooms.Add(ShiftBox(other.Room[turn], at));
    if (other.IsFine) around_.Escapes.Add(ShiftBox(other.Escape[turn], at));
    if (unit.IsFine)
      for (const PlacedUnit::Land& land : other.Lands[turn]) around_.Lands.Add(ShiftBox(land.Box, at));
  }
  if (unit.IsFine)  // its tracks run around it on all sides
    for (const WorldBox& edge : beyondEdges_) around_.Rooms.Add(edge);
  for (BoxList* list : {&around_.Rooms, &around_.Escapes, &around_.Lands}) list->FillUp();
  around_.Lanes.clear();
  for (const auto& [other, room] : unit.Lanes)
    if (units_[other].Own.HasPlace) around_.Lanes.emplace_back(GrowBox(units_[other].BodyNow(), room), room);
}

// All units; on a large board those around its place, and around the one where its connections lead.
void PlacementSearch::FindNearby(int index, std::size_t around) {
  constexpr std::size_t smallBoard = 4 * usuallyAround, fewest = 30;
  if (units_.size() <= std::max(around, smallBoard)) {
    nearby_.resize(units_.size());
    std::iota(nearby_.begin(), nearby_.end(), 0);
    return;
  }
  ++looks_;
  seen_.resize(units_.size());
  nearby_.clear();
  const auto add = [&](const WorldBox& box) {
    bodies_.Raster().HasOverlap(box, [&](int unit) {
      if (std::exchange(seen_[unit], looks_) != looks_) nearby_.push_back(unit);
      return false;
    });
  };
  const WorldPoint wanted = FindWantedPlace();
  // The outline may be no more than a line.
  double reach = std::max(1.0, std::sqrt(AreaOf(task_.Outline) * double(around) / double(units_.size())) / 2);
  do {
    add(GrowBox({wanted.X, wanted.Y, wanted.X, wanted.Y}, std::int64_t(reach)));
    reach *= 2;
  } while (nearby_.size() < fewest && reach < maxCoordinate);
  if (units_[index].Own.HasPlace) add(GrowBox(bodies_[index], 2 * Mil(mostFineRoom)));
}

void PlacementSearch::NoteBodies() {
  for (const int unit : moved_)
    if (const WorldBox body = units_[unit].BodyNow(); body != bodies_[unit]) bodies_.Set(unit, body);
  moved_.clear();
}

// How long the connections of the unit would be: of each pin to the nearest one of its net. What is above the limit
// need not be exact.
double PlacementSearch::LengthAt(int index, WorldPoint at, int turn, double limit) const {
  double total = 0;
  const Pin* const pins = units_[index].Pins[turn].data();
  for (const auto& [pin, first, count, around] : around_.Links) {
    if (total >= limit) return total;
    const WorldPoint place{pins[pin].Place.X + at.X, pins[pin].Place.Y + at.Y};
    std::uint32_t nearest = std::numeric_limits<std::uint32_t>::max();
    std::int64_t sum = 0;
    for (const WorldPoint *other = &around_.Places[first], *end = other + count; other != end; ++other) {
      const std::uint32_t distance = WayBetween(place, *other);
      nearest = std::min(nearest, distance);
      sum += distance;
    }
    total += count < smallNet ? double(sum) : double(nearest) + 0.02 * double(sum) / count;
  }
  return total;
}

// A pin is at least as far from the nearest one as from the box around them; one or two are exact.
void PlacementSearch::BoundLength(int index, int turn) {
  farX_.Clear();
  farY_.Clear();
  const Pin* const pins = units_[index].Pins[turn].data();
  for (const auto& [pin, first, count, around] : around_.Links) {
    const WorldPoint own = pins[pin].Place;
    if (count >= smallNet) {
      farX_.Add(around.X1 - own.X, around.X2 - own.X);
      farY_.Add(around.Y1 - own.Y, around.Y2 - own.Y);
      continue;
    }
    for (const WorldPoint& place : std::span(around_.Places).subspan(first, count)) {
      farX_.Add(place.X - own.X, place.X - own.X);
      farY_.Add(place.Y - own.Y, place.Y - own.Y);
    }
  }
  farX_.Prepare();
  farY_.Prepare();
}

double PlacementSearch::CrowdingAt(int index, WorldPoint at, int turn, double limit) const {
  const Unit& unit = units_[index];
  const WorldBox body = ShiftBox(unit.Body[turn], at);
  double total = CoveringAt(index, at, turn);
  for (const auto& [other, room] : around_.Lanes)
    total += laneWeight / Mil(1000) * OverlapOf(GrowBox(body, room), other);
  const double weight = std::max(mostCrowdingWeight * roomToSpare_, leastCrowdingWeight);
  total += weight / Mil(1000) * around_.Rooms.OverlapWith(ShiftBox(unit.Room[turn], at));
  if (total >= limit) return total;
  double blocked = unit.IsFine ? around_.Lands.OverlapWith(ShiftBox(unit.Escape[turn], at)) : 0;
  if (!around_.Escapes.IsEmpty())
    for (const PlacedUnit::Land& land : unit.Lands[turn])
      blocked += around_.Escapes.OverlapWith(ShiftBox(land.Box, at));
  return total + escapeWeight / Mil(1000) * blocked;
}

double PlacementSearch::CoveringAt(int index, WorldPoint at, int turn) const {
  const Unit& unit = units_[index];
  const BoxList &own = freeTexts_[unit.Own.Side - 1], &other = freeTexts_[2 - unit.Own.Side];
  double area = own.OverlapWith(ShiftBox(unit.Body[turn], at));
  if (!other.IsEmpty())
    for (const WorldBox& hole : unit.Holes[turn]) area += other.OverlapWith(ShiftBox(hole, at));
  return textWeight * roomToSpare_ / Mil(1000) * area;
}

// Of the shortest tree between its pins.
double PlacementSearch::LengthOf(int net) const {
  std::vector<std::pair<std::uint32_t, WorldPoint>>
      open;  // the pins that the tree does not reach yet, and how far they are
  for (int owner : owners_[net]) {
    const Unit& unit = units_[owner];
    if (!unit.Own.HasPlace) continue;
    for (const Pin& pin : unit.Pins[unit.Own.Turn])
      if (pin.Net == net)
        open.push_back(
            {std::numeric_limits<std::uint32_t>::max(), {pin.Place.X + unit.Own.At.X, pin.Place.Y + unit.Own.At.Y}});
  }
  double length = 0;
  while (open.size() > 1) {
    const WorldPoint last = open.back().second;
    open.pop_back();
    auto nearest = open.begin();
    for (auto pin = open.begin(); pin != open.end(); ++pin) {
      pin->first = std::min(pin->first, WayBetween(pin->second, last));
      if (pin->first < nearest->first) nearest = pin;
    }
    length += nearest->first;
    std::iter_swap(nearest, open.end() - 1);
  }
  return length;
}

PlacementSearch::Cost PlacementSearch::Total() {
  Cost cost{};
  for (int index : movable_) {
    const PlacedUnit& own = units_[index].Own;
    if (!own.HasPlace) {
      cost.AreaWaiting += AreaOf(own.Body);
      continue;
    }
    Look(index);
    cost.Rest += roomToSpare_ * CrowdingAt(index, own.At, own.Turn, anyCost);
  }
  for (int net = 0; net < int(owners_.size()); ++net)
    if (!IsLarge(net)) cost.Rest += LengthOf(net);
  return cost;
}

PlacementSearch::Cost PlacementSearch::CostOf(const Numbers& units) {
  Cost cost{};
  Numbers nets;
  for (int index : units) {
    const PlacedUnit& own = units_[index].Own;
    nets.insert(nets.end(), units_[index].Nets.begin(), units_[index].Nets.end());
    if (!own.HasPlace) {
      cost.AreaWaiting += AreaOf(own.Body);
      continue;
    }
    Look(index);
    cost.Rest += CrowdingAt(index, own.At, own.Turn, anyCost);
  }
  std::sort(nets.begin(), nets.end());
  nets.erase(std::unique(nets.begin(), nets.end()), nets.end());
  for (int net : nets) cost.Rest += LengthOf(net);
  return cost;
}

bool PlacementSearch::FitsOnBoard(int index, WorldPoint at, int turn) const {
  const Unit& unit = units_[index];
  const WorldBox body = ShiftBox(unit.Body[turn], at), &outline = task_.Outline;
  if (body.X1 < outline.X1 || body.X2 > outline.X2 || body.Y1 < outline.Y1 || body.Y2 > outline.Y2) return false;
  return !obstacles_.HasOverlap(body, [&](int number) {
    if (number == unnumbered) return true;
    const PlacedUnit::Land& text = task_.Texts[number];
    return std::any_of(unit.Lands[turn].begin(), unit.Lands[turn].end(), [&](const auto& land) {
      return ShareSide(land.Side, text.Side) && BoxesOverlap(ShiftBox(land.Box, at), text.Box);
    });
  });
}

bool PlacementSearch::Meets(int index, WorldPoint at, int turn, const Unit& other) const {
  const Unit& unit = units_[index];
  if (!other.Own.HasPlace || &other == &unit) return false;
  const WorldBox body = ShiftBox(unit.Body[turn], at), theirs = other.BodyNow();
  if (!Overlap(body, theirs)) return false;
  if (task_.KeepsBoxesApart && (unit.Own.Side == other.Own.Side || unit.Own.IsThrough || other.Own.IsThrough))
    return true;
  if ((unit.Own.IsAslant || other.Own.IsAslant) &&
      !Overlap(ShiftBox(unit.Slant[turn], SlantPoint(at)),
               ShiftBox(other.Slant[other.Own.Turn], SlantPoint(other.Own.At))))
    return false;
  if (unit.Own.Side == other.Own.Side) return true;
  const auto reaches = [](const std::vector<WorldBox>& holes, WorldPoint from, const WorldBox& box) {
    return std::any_of(holes.begin(), holes.end(),
                       [&](const WorldBox& hole) { return Overlap(ShiftBox(hole, from), box); });
  };
  return reaches(unit.Holes[turn], at, theirs) || reaches(other.Holes[other.Own.Turn], other.Own.At, body);
}

bool PlacementSearch::Fits(int index, WorldPoint at, int turn) const {
  return FitsOnBoard(index, at, turn) &&
         !bodies_.Raster().HasOverlap(ShiftBox(units_[index].Body[turn], at),
                                      [&](int unit) { return Meets(index, at, turn, units_[unit]); });
}

}  // namespace kdx
