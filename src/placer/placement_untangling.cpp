// placement_untangling.cpp: changes at random, judged by trial routes; worse ones are taken the more rarely the cooler
// it gets.
#include <algorithm>
#include <limits>
#include <utility>

#include "geometry/distances.h"
#include "placer/placement_search.h"
#include "placer/trial_routes.h"

namespace kdx {

namespace {

constexpr double startHeat = 3;  // inches that a change may cost at first
constexpr double anyCost = std::numeric_limits<double>::max();
constexpr int farthestNudge = 4, farthestPush = 24;  // grid steps
constexpr double mostAlike = 2;  // the area of what is swapped, or pushed away, as a share of the unit's own
constexpr std::int64_t workOfChange = 1000;  // that has nothing to do with routes

}  // namespace

void PlacementSearch::Untangle(TrialRoutes& routes, std::int64_t work, FunctionRef<bool()> goesOn) {
  double now = CostWith(routes);
  const std::int64_t start = routes.Work();
  for (std::int64_t changes = 0; goesOn(); ++changes) {
    const double left = 1 - double(routes.Work() - start + changes * workOfChange) / double(work);
    if (left <= 0) return;
    const Places before = ChangeAny();
    if (before.empty()) continue;
    const double most = now + startHeat * Mil(1000) * left * double(random_() % 1000) / 1000;
    if (routes.Follow(most - TieLength())) {
      now = CostWith(routes);
      continue;
    }
    PutBack(before);
    routes.TakeBack();
  }
}

double PlacementSearch::CostWith(const TrialRoutes& routes) const { return routes.Cost() + TieLength(); }

double PlacementSearch::TieLength() const {
  double length = 0;
  for (int net = firstTie_; net < int(owners_.size()); ++net) length += LengthOf(net);
  return length;
}

PlacementSearch::Places PlacementSearch::ChangeAny() {
  const int index = movable_[random_() % movable_.size()];
  switch (random_() % 11) {
    case 0:
    case 1: return TurnAny(index);
    case 2:
    case 3: return Nudge(index);
    case 4: return SwapWithAny(index);
    case 5: return PlaceNeighboursAnew();
    default: return PushIn(index);
  }
}

WorldPoint PlacementSearch::SnapNearest(double x, double y) const {
  return {NearestOnGrid(ToLength(x), 0, task_.Grid), NearestOnGrid(ToLength(y), 0, task_.Grid)};
}

// Where the middle of its body comes to lie there.
WorldPoint PlacementSearch::CentredAt(int index, WorldPoint middle, int turn) const {
  const WorldPoint own = MiddleOf(units_[index].Body[turn]);
  return SnapNearest(double(middle.X) - own.X, double(middle.Y) - own.Y);
}

PlacementSearch::Places PlacementSearch::MoveIfFree(int index, WorldPoint at, int turn) {
  Look(index);
  if (!Fits(index, at, turn)) return {};
  Places before = PlacesOf({index});
  PutBack({{index, at, turn, true}});
  return before;
}

PlacementSearch::Places PlacementSearch::TurnAny(int index) {
  if (!task_.MayTurn) return {};
  const int turn = int((units_[index].Own.Turn + 1 + random_() % (quarterTurns - 1)) % quarterTurns);
  return MoveIfFree(index, CentredAt(index, MiddleOf(units_[index].BodyNow()), turn), turn);
}

WorldPoint PlacementSearch::AnyNear(WorldPoint place, int steps) {
  const auto offset = [&] { return double(task_.Grid) * (int(random_() % (2 * steps + 1)) - steps); };
  const double x = place.X + offset();
  return SnapNearest(x, place.Y + offset());
}

PlacementSearch::Places PlacementSearch::Nudge(int index) {
  const PlacedUnit& own = units_[index].Own;
  const WorldPoint at = AnyNear(own.At, farthestNudge);
  return at == own.At ? Places() : MoveIfFree(index, at, own.Turn);
}

PlacementSearch::Places PlacementSearch::SwapWithAny(int index) {
  const int other = movable_[random_() % movable_.size()];
  const PlacedUnit &a = units_[index].Own, &b = units_[other].Own;
  const double ratio = AreaOf(a.Body) / AreaOf(b.Body);
  if (other == index || ratio > mostAlike || ratio * mostAlike < 1) return {};
  Places before = PlacesOf({index, other});
  const WorldPoint middleA = MiddleOf(units_[index].BodyNow()), middleB = MiddleOf(units_[other].BodyNow());
  units_[other].Own.HasPlace = false;
  if (!MoveIfFree(index, CentredAt(index, middleB, a.Turn), a.Turn).empty() &&
      !MoveIfFree(other, CentredAt(other, middleA, b.Turn), b.Turn).empty())
    return before;
  PutBack(before);
  return {};
}

// Near its place, or near a unit that it is connected with. Smaller ones that lie there find others.
PlacementSearch::Places PlacementSearch::PushIn(int index) {
  const Unit& unit = units_[index];
  WorldPoint middle = MiddleOf(unit.BodyNow());
  if (!unit.Nets.empty() && random_() % 2 != 0) {
    const Numbers& owners = owners_[unit.Nets[random_() % unit.Nets.size()]];
    middle = MiddleOf(units_[owners[random_() % owners.size()]].BodyNow());
  }
  const int turn = task_.MayTurn && random_() % 2 != 0 ? int(random_() % quarterTurns) : unit.Own.Turn;
  const WorldPoint at = CentredAt(index, AnyNear(middle, farthestPush), turn);
  if (!FitsOnBoard(index, at, turn)) return {};
  Numbers pushed;
  double area = 0;
  for (int other = 0; other < int(units_.size()); ++other) {
    if (!Meets(index, at, turn, units_[other])) continue;
    pushed.push_back(other);
    area += units_[other].Own.Movable ? AreaOf(units_[other].Own.Body) : anyCost;
  }
  if (area > mostAlike * AreaOf(unit.Own.Body)) return {};
  SortBySize(pushed);
  Places before = PlacesOf(pushed);
  before.push_back(PlacesOf({index})[0]);
  for (int other : pushed) units_[other].Own.HasPlace = false;
  PutBack({{index, at, turn, true}});
  for (int other : pushed) MoveUnit(other);
  return KeepIfAllFit(std::move(before));
}

PlacementSearch::Places PlacementSearch::PlaceNeighboursAnew() {
  const Numbers units = PickNeighbours();
  Places before = PlacesOf(units);
  PlaceAll(units, [] { return true; });
  return KeepIfAllFit(std::move(before));
}

PlacementSearch::Places PlacementSearch::KeepIfAllFit(Places before) {
  if (std::all_of(before.begin(), before.end(), [this](const Place& place) { return units_[place.Unit].Own.HasPlace; }))
    return before;
  PutBack(before);
  return {};
}

}  // namespace kdx
