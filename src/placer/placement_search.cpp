// placement_search.cpp: which places are tried, and who gives way.
#include "placer/placement_search.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <limits>

#include "geometry/distances.h"

namespace kdx {

namespace {

// The count that FindNeighbours keeps is 4000 divided by the number of units, held between 20 and
// 40: 100 units give 40, 150 give 26, and from 200 on it stays at 20.
constexpr std::size_t fewestNeighbours = 20, mostNeighbours = 40;  // that a unit may come to lie beside
constexpr std::size_t unitsTimesNeighbours = 4000;                 // on a large board fewer are tried
constexpr std::size_t manyPins = 16;  // such a unit tries all turns, others one of them at a time
constexpr int passes = 3;
constexpr std::size_t fewest = 2, most = 9;  // neighbours placed anew together

constexpr double anyCost = std::numeric_limits<double>::max();

// A place along one axis with its distance, worked out once, so that a whole row of offers can
// share it. The two distances of a point must not add up to more than its real cost, or
// FindBetterPlace would pass over better places.
struct Coordinate {
  Length Place;
  std::int64_t Far;  // from the other ends of all connections, along this axis
};

}  // namespace

// The largest come first. Units of equal area keep their order, so that the same input leads to
// the same result.
void PlacementSearch::SortBySize(Numbers& units) const {
  std::stable_sort(units.begin(), units.end(),
                   [this](int a, int b) { return AreaOf(units_[a].Own.Body) > AreaOf(units_[b].Own.Body); });
}

// A share of 1 or more takes all movable units. A smaller one takes those nearest to a unit picked
// at random, so that a whole region opens up; movable_ must not be empty then.
void PlacementSearch::PlaceAnew(double share, FunctionRef<bool()> goesOn) {
  Numbers taken = movable_;
  if (share < 1) {
    const WorldPoint centre = MiddleOf(units_[movable_[random_() % movable_.size()]].BodyNow());
    const auto distance = [&](int unit) {
      const WorldPoint middle = MiddleOf(units_[unit].BodyNow());
      return ManhattanDistance(middle.X, middle.Y, centre.X, centre.Y);
    };
    std::stable_sort(taken.begin(), taken.end(), [&](int a, int b) { return distance(a) < distance(b); });
    // At least one unit is taken: of 40 units a share of 0.05 takes 2, of 10 it would take none
    // without this. Of those farther away only the ones that still wait for a place stay in the
    // list.
    const auto rest = taken.begin() + std::max<std::ptrdiff_t>(1, std::ptrdiff_t(share * double(taken.size())));
    taken.erase(std::remove_if(rest, taken.end(), [this](int unit) { return units_[unit].Own.HasPlace; }), taken.end());
  }
  PlaceAll(taken, goesOn);
}

void PlacementSearch::PlaceAll(const Numbers& units, FunctionRef<bool()> goesOn) {
  // Drawn once for the whole call, so that sizes are compared by the same measure: the area or the
  // number of pins.
  const bool byArea = random_() % 2 != 0;  // fits more
  std::vector<std::pair<double, int>> order;
  for (int unit : units) {
    // All of them lose their places before the first one is moved, so that none blocks another.
    // When goesOn ends the loop below, the rest stay without a place.
    units_[unit].Own.HasPlace = false;
    const double size = byArea ? AreaOf(units_[unit].Own.Body) : double(units_[unit].Own.Pins.size());
    // The factor runs from 1 to 1.999. A unit of size 60 gets at most 119.94 and may go before one
    // of size 100, but a unit of half the size or less never does.
    order.emplace_back(size * (1 + double(random_() % 1000) / 1000), unit);
  }
  std::sort(order.rbegin(), order.rend());
  for (const auto& [size, unit] : order) {
    if (!goesOn()) return;
    MoveUnit(unit);
  }
}

void PlacementSearch::Explore(int steps, FunctionRef<bool()> goesOn) {
  for (int step = 0; step < steps && goesOn(); ++step) TryAnew(PickNeighbours(), goesOn);
}

// Units that are connected with one another, or that lie beside one another.
PlacementSearch::Numbers PlacementSearch::PickNeighbours() {
  // From 2 to 9 units, but no more than can move: the partial sort below relies on that limit.
  const std::size_t count = std::min(fewest + random_() % (most - fewest + 1), movable_.size());
  const int first = movable_[random_() % movable_.size()];
  Numbers picked = {first};
  if (random_() % 2 != 0) {
    // The tries are limited because a net may lead again and again to units that are picked
    // already or cannot move. So fewer than `count` may come back.
    for (std::size_t tries = 0; tries < 4 * count && picked.size() < count; ++tries) {
      const Numbers& nets = units_[picked[random_() % picked.size()]].Nets;
      if (nets.empty()) break;
      const Numbers& owners = owners_[nets[random_() % nets.size()]];
      const int other = owners[random_() % owners.size()];
      if (units_[other].Own.Movable && std::find(picked.begin(), picked.end(), other) == picked.end())
        picked.push_back(other);
    }
    return picked;
  }
  const WorldPoint centre = MiddleOf(units_[first].BodyNow());
  std::vector<std::pair<std::int64_t, int>> near;
  for (int unit : movable_) {
    const WorldPoint middle = MiddleOf(units_[unit].BodyNow());
    near.emplace_back(ManhattanDistance(middle.X, middle.Y, centre.X, centre.Y), unit);
  }
  // Equal distances are ordered by the unit's number, which keeps the choice repeatable.
  std::partial_sort(near.begin(), near.begin() + std::ptrdiff_t(count), near.end());
  picked.clear();
  for (std::size_t n = 0; n < count; ++n) picked.push_back(near[n].second);
  return picked;
}

// What is not better is taken back.
void PlacementSearch::TryAnew(const Numbers& units, FunctionRef<bool()> goesOn) {
  // Places and cost have to be taken before PlaceAll, which clears the places at once.
  const std::vector<Place> before = PlacesOf(units);
  const Cost old = CostOf(units);
  PlaceAll(units, goesOn);
  // A second round, because the units placed first could not yet take account of where the later
  // ones came to lie.
  for (int unit : units)
    if (units_[unit].Own.HasPlace) MoveUnit(unit);
  // An equal cost is taken back too, so a change stays only if it is a real gain.
  if (!(CostOf(units) < old)) PutBack(before);
}

std::vector<PlacementSearch::Place> PlacementSearch::PlacesOf(const Numbers& units) const {
  std::vector<Place> places;
  for (int unit : units) {
    const PlacedUnit& own = units_[unit].Own;
    places.push_back({unit, own.At, own.Turn, own.HasPlace});
  }
  return places;
}

PlacementSearch::Places PlacementSearch::PlacesNow(const Places& units) const {
  Numbers numbers;
  for (const Place& place : units) numbers.push_back(place.Unit);
  return PlacesOf(numbers);
}

// Serves for new places as well as old ones: FindBetterPlace and MakeRoom set theirs through it,
// so that these units are noted in moved_ too.
void PlacementSearch::PutBack(const std::vector<Place>& places) {
  for (const Place& place : places) {
    PlacedUnit& own = units_[place.Unit].Own;
    own.At = place.At;
    own.Turn = place.Turn;
    own.HasPlace = place.HasPlace;
    moved_.push_back(place.Unit);
  }
}

void PlacementSearch::Improve(FunctionRef<bool()> goesOn) {
  for (int pass = 0; pass < passes; ++pass) {
    // Asked again in each pass, since the moves of the pass before may have opened room for those
    // that wait.
    PlaceWaiting(goesOn);
    for (int index : movable_) {
      if (!goesOn()) return;
      const Unit& unit = units_[index];
      if (!unit.Own.HasPlace || unit.Own.Pins.empty()) continue;
      MoveUnit(index);
      if (unit.Followers.empty()) continue;
      // Its capacitors close it in; it can only move together with them.
      Numbers all = {index};
      for (int follower : unit.Followers)
        if (units_[follower].Own.Movable) all.push_back(follower);
      TryAnew(all, goesOn);
    }
  }
}

void PlacementSearch::PlaceWaiting(FunctionRef<bool()> goesOn) {
  Numbers waiting;
  for (int unit : movable_)
    if (!units_[unit].Own.HasPlace) waiting.push_back(unit);
  // Large units go first, while there is still room for them; small ones fit into the gaps that
  // are left.
  SortBySize(waiting);
  for (int unit : waiting) {
    if (!goesOn()) return;
    MoveUnit(unit);
    if (!units_[unit].Own.HasPlace) MakeRoom(unit, goesOn);
  }
}

// Puts the unit where the smallest ones lie, as long as these find other places.
void PlacementSearch::MakeRoom(int index, FunctionRef<bool()> goesOn) {
  PlacedUnit& own = units_[index].Own;
  const double size = AreaOf(own.Body);
  const WorldBox& outline = task_.Outline;
  // About a hundredth of width plus height, on the grid and never finer than it. An outline of
  // 10000 by 6000 with a grid of 25 gives 160, snapped up to 175.
  const Length step = std::max(task_.Grid, SnapUp((outline.X2 - outline.X1 + outline.Y2 - outline.Y1) / 100));
  BoxRaster placed(outline, units_.size());
  for (int other = 0; other < int(units_.size()); ++other)
    if (units_[other].Own.HasPlace) placed.Add(units_[other].BodyNow(), other);
  // What has to give way must cover less than twice the unit's own area, with the random part
  // below counted in.
  double least = 2 * size;
  Place best{index, own.At, own.Turn, false};
  for (int turn : {own.Turn, task_.MayTurn ? (own.Turn + 1) % quarterTurns : own.Turn}) {
    const WorldBox& body = units_[index].Body[turn];
    for (Length x = SnapUp(outline.X1 - body.X1); x + body.X2 <= outline.X2 && goesOn(); x += step)
      for (Length y = SnapUp(outline.Y1 - body.Y1); y + body.Y2 <= outline.Y2; y += step) {
        // Up to a fifth of the unit's area by chance, so that among similar spots it is not always
        // the same one that wins.
        double area = size * 0.2 * double(random_() % 1000) / 1000;
        for (const int number : placed.OwnersIn(ShiftBox(body, {x, y}))) {
          const Unit& other = units_[number];
          if (area >= least) break;
          if (!Meets(index, {x, y}, turn, other)) continue;
          // Only movable units of a smaller area may be driven out. Any other one makes the spot
          // too dear, and the loop ends at the next owner.
          area += other.Own.Movable && AreaOf(other.Own.Body) < size ? AreaOf(other.Own.Body) : anyCost;
        }
        if (area < least && FitsOnBoard(index, {x, y}, turn)) least = area, best = {index, {x, y}, turn, true};
      }
  }
  if (!best.HasPlace) return;
  Numbers gone;
  for (int other : movable_)
    if (Meets(index, best.At, best.Turn, units_[other])) gone.push_back(other);
  // The unit's own entry, still without a place, is added below, so that one PutBack can undo the
  // whole exchange.
  std::vector<Place> before = PlacesOf(gone);
  before.push_back(PlacesOf({index})[0]);
  PutBack({best});
  // The unit already lies in its new place here, so those driven out have to look elsewhere. They
  // all give up their places first and do not block one another.
  for (int other : gone) units_[other].Own.HasPlace = false;
  SortBySize(gone);
  double left = 0;
  for (int other : gone) {
    MoveUnit(other);
    if (!units_[other].Own.HasPlace) left += AreaOf(units_[other].Own.Body);
  }
  // The exchange stays only if less area waits than before. A unit of 100 that drives out 60 and
  // 50 is taken back if neither finds a place, as 110 wait; if only the 60 waits, it stays.
  if (left >= size) PutBack(before);
}

Length PlacementSearch::SnapUp(Length value) const {
  // Dividing as double makes negative values round the right way too: with a grid of 25, -30 goes
  // up to -25 here and down to -50 in SnapDown.
  return ToLength(std::ceil(double(value) / task_.Grid) * task_.Grid);
}
Length PlacementSearch::SnapDown(Length value) const {
  return ToLength(std::floor(double(value) / task_.Grid) * task_.Grid);
}

// To a better place, or to any when it has none.
void PlacementSearch::MoveUnit(int index) {
  const PlacedUnit& own = units_[index].Own;
  // Has to come first: the search for a place reads what lies around this unit and what it is
  // connected with.
  Look(index);
  double best = own.HasPlace ? LengthAt(index, own.At, own.Turn, anyCost) + CrowdingAt(index, own.At, own.Turn, anyCost)
                             : anyCost;
  // A unit that has a place is done after this one try, better or not. Only one without a place
  // goes on, looking four times as far each time, until all units have been nearby.
  if (FindBetterPlace(index, best, false) || own.HasPlace) return;
  std::size_t around = usuallyAround;
  while (!FindBetterPlace(index, best, true) && nearby_.size() < units_.size()) Look(index, around *= 4);
}

// Beside one of the nearest units, or where its connections lead. `everywhere` tries all that it could lie beside.
bool PlacementSearch::FindBetterPlace(int index, double& best, bool everywhere) {
  const Unit& unit = units_[index];
  const int ownTurn = unit.Own.Turn;
  // Without a place as long as nothing cheaper has turned up; the return value rests on that.
  Place found{index, unit.Own.At, ownTurn, false};
  const auto farAcross = [&](Length x) { return Coordinate{x, farX_.From(x)}; };
  const auto farUp = [&](Length y) { return Coordinate{y, farY_.From(y)}; };
  const auto offer = [&](Coordinate x, Coordinate y, int turn) {
    const WorldPoint at{x.Place, y.Place};
    // The cheap tests come first: most work is saved where the distances alone reach `best`. Both
    // costs are told how much is left to spend, so that they need not be counted to the end.
    if (double(x.Far + y.Far) >= best || !Fits(index, at, turn)) return;
    double cost = LengthAt(index, at, turn, best);
    if (cost >= best) return;
    cost += CrowdingAt(index, at, turn, best - cost);
    if (cost < best) best = cost, found = {index, at, turn, true};
  };
  const WorldPoint wanted = FindWantedPlace();
  FindNeighbours(index, wanted, everywhere);
  const Length grid = task_.Grid;
  const int other = int(random_() % quarterTurns);
  for (int turn = 0; turn < quarterTurns; ++turn) {
    // Units with fewer than 16 pins try their own turn and one drawn at random; when both are the
    // same, just that one.
    if (turn != ownTurn && (!task_.MayTurn || (turn != other && unit.Own.Pins.size() < manyPins))) continue;
    BoundLength(index, turn);
    const WorldBox& body = unit.Body[turn];
    const WorldPoint middle = MiddleOf(body),
                     centred{NearestOnGrid(wanted.X - middle.X, 0, grid), NearestOnGrid(wanted.Y - middle.Y, 0, grid)};
    // Seven by seven points around the wanted place, four grid steps apart: with a grid of 25 they
    // reach 300 to each side.
    std::array<Coordinate, 7> ys;
    for (int n = -3; n <= 3; ++n) ys[n + 3] = farUp(centred.Y + 4 * n * grid);
    for (int n = -3; n <= 3; ++n) {
      const Coordinate x = farAcross(centred.X + 4 * n * grid);
      for (const Coordinate& y : ys) offer(x, y, turn);
    }
    for (const auto& [distance, r] : neighbours_) {
      // Snapped away from the neighbour, so that the boxes do not overlap. If it ends at 118 and
      // the body begins at -40, 158 becomes 175 with a grid of 25, and the body begins at 135.
      const Coordinate right = farAcross(SnapUp(SubtractLengths(r.X2, body.X1))),
                       left = farAcross(SnapDown(SubtractLengths(r.X1, body.X2)));
      const Coordinate above = farUp(SnapUp(SubtractLengths(r.Y2, body.Y1))),
                       below = farUp(SnapDown(SubtractLengths(r.Y1, body.Y2)));
      // Along the side there are three choices: as near to the wanted place as the neighbour's
      // extent lets it, or level with one of its two ends. That makes twelve offers for each
      // neighbour.
      const std::array alongY = {farUp(std::clamp(centred.Y, below.Place, above.Place)),
                                 farUp(SnapUp(SubtractLengths(r.Y1, body.Y1))),
                                 farUp(SnapDown(SubtractLengths(r.Y2, body.Y2)))};
      const std::array alongX = {farAcross(std::clamp(centred.X, left.Place, right.Place)),
                                 farAcross(SnapUp(SubtractLengths(r.X1, body.X1))),
                                 farAcross(SnapDown(SubtractLengths(r.X2, body.X2)))};
      for (const Coordinate& x : {left, right})
        for (const Coordinate& y : alongY) offer(x, y, turn);
      for (const Coordinate& y : {below, above})
        for (const Coordinate& x : alongX) offer(x, y, turn);
    }
  }
  // From there step by step: between parts that lie aslant there is room that no edge leads to.
  BoundLength(index, found.Turn);
  // Starts from the best place found, or else from where the unit lies; one that has neither has
  // no point to start from.
  if (found.HasPlace || unit.Own.HasPlace)
    for (Length step = 8 * grid; step >= grid;) {
      // A copy, because offer changes `found` while the points around it are still being tried.
      // The step is halved only when none of them was better, and as each move lowers `best`, the
      // loop ends.
      const Place from = found;
      for (int x = -1; x <= 1; ++x)
        for (int y = -1; y <= 1; ++y) offer(farAcross(from.At.X + x * step), farUp(from.At.Y + y * step), from.Turn);
      if (found.At == from.At) step /= 2;
    }
  if (found.HasPlace) PutBack({found});
  return found.HasPlace;
}

// In the middle of what the unit that is looked at is connected with.
WorldPoint PlacementSearch::FindWantedPlace() {
  xs_.clear();
  ys_.clear();
  for (const auto& [pin, first, count, around] : around_.Links)
    for (int n = first; n < first + count && count <= 8; ++n) {  // a supply net is everywhere
      xs_.push_back(around_.Places[n].X);
      ys_.push_back(around_.Places[n].Y);
    }
  if (xs_.empty()) return MiddleOf(task_.Outline);
  // The median of each axis keeps the sum of the distances along it smallest, and one far pin
  // hardly shifts it: of 0, 100 and 1000 it takes 100.
  const std::size_t half = xs_.size() / 2;
  std::nth_element(xs_.begin(), xs_.begin() + half, xs_.end());
  std::nth_element(ys_.begin(), ys_.begin() + half, ys_.end());
  return {xs_[half], ys_[half]};
}

void PlacementSearch::FindNeighbours(int index, WorldPoint wanted, bool everywhere) {
  neighbours_.clear();
  for (const int other : nearby_) {
    if (other == index || !units_[other].Own.HasPlace) continue;
    const WorldBox body = units_[other].BodyNow();
    // The gap across plus the gap up, and 0 for a point inside the box. From (250, 80) to a box
    // over 100 to 200 and 0 to 50 it is 50 + 30 = 80.
    const Length distance =
        std::max({body.X1 - wanted.X, wanted.X - body.X2, 0}) + std::max({body.Y1 - wanted.Y, wanted.Y - body.Y2, 0});
    neighbours_.emplace_back(distance, body);
  }
  if (everywhere) {
    const WorldBox& o = task_.Outline;
    // The sides of the outline are boxes without width, so that units can be laid along them just
    // as beside other units.
    for (const WorldBox& edge : {WorldBox{o.X1, o.Y1, o.X1, o.Y2}, WorldBox{o.X2, o.Y1, o.X2, o.Y2},
                                 WorldBox{o.X1, o.Y1, o.X2, o.Y1}, WorldBox{o.X1, o.Y2, o.X2, o.Y2}})
      neighbours_.emplace_back(0, edge);
    for (const WorldBox& obstacle : task_.Obstacles) neighbours_.emplace_back(0, obstacle);
    for (const PlacedUnit::Land& text : task_.Texts) neighbours_.emplace_back(0, text.Box);
    // The sooner a good place is found, the fewer others are looked at.
    if (nearby_.size() < units_.size())
      std::ranges::sort(neighbours_, {}, [](const auto& neighbour) { return neighbour.first; });
    return;
  }
  const std::size_t tried = std::clamp(unitsTimesNeighbours / units_.size(), fewestNeighbours, mostNeighbours);
  if (neighbours_.size() <= tried) return;
  // Only parts the nearest ones from the rest, which the resize drops; they are not sorted among
  // themselves.
  std::nth_element(neighbours_.begin(), neighbours_.begin() + std::ptrdiff_t(tried), neighbours_.end(),
                   [](const auto& a, const auto& b) { return a.first < b.first; });
  neighbours_.resize(tried);
}

}  // namespace kdx
