// placement_untangling.cpp: changes at random, judged by trial routes; worse ones are taken the more rarely the cooler
// it gets.
#include <algorithm>
#include <array>
#include <cmath>
#include <limits>
#include <optional>
#include <utility>

#include "geometry/distances.h"
#include "placer/placement_search.h"
#include "placer/trial_routes.h"

namespace kdx {

namespace {

// As the area of a unit that may not move, it alone exceeds what a push may displace.
constexpr double anyCost = std::numeric_limits<double>::max();
constexpr int farthestNudge = 4, farthestPush = 12;  // grid steps
// A unit of area 100 may send aside units of 200 together, not more.
constexpr double mostPushed = 2;                     // the area of what goes aside, as a share of the unit's own
// Charged for changes that came to nothing, too, so the work given to Untangle runs out even when
// no route is touched.
constexpr std::int64_t workOfChange = 200;           // that has nothing to do with routes
constexpr double tieWeight = 4;                      // as connections and their routes weigh together
constexpr double companionTieWeight = 12;            // of what belongs to a chip with two pins that are not fine

// Before there are any routes; the heat in inches.
constexpr int quickChanges = 500'000;
// The heat falls by a constant factor per step: 0.5 inches at first, about 0.07 half way, 0.01 at
// the end.
constexpr double quickStartHeat = 0.5, quickEndHeat = 0.01, quickTieWeight = 3;
// Five units get 50'000 changes; from ten units on, the upper bound holds.
constexpr int drawingChanges = 10'000, mostDrawingChanges = 100'000;  // of each unit that is drawn in, and of all
constexpr Length nearEnough = Mil(150);  // for supply capacitors: nearer, they shut fine pins in

// Of a square inch that lands take of the escapes of fine pins, as so many inches of connections. Trial routes know of
// what blocks their way, but not that others will need it, too.
constexpr double blockingWeight = 1000;
// Blocking worth 10 inches counts as 5 once there are routes, which already pay for a part of it.
constexpr double blockingBesideRoutes = 0.5;  // a share of it

}  // namespace

// In square units. The lands of others are taken as squares where the unit lies aslant. What belongs to its pins has to
// stand there.
double PlacementSearch::TakenOfEscape(const Unit& fine, const Unit& other) const {
  // The result depends on the order of the two: only the escape of `fine` is looked at, and only
  // the lands of `other`.
  if (!fine.IsFine || &fine == &other || !other.Own.HasPlace) return 0;
  if (Follows(other, fine) && BelongsToChip(other)) return 0;
  const Length reach = task_.Via + 2 * task_.Lane;
  // The bodies are compared first, which spares going through the lands of the many units that are
  // farther away.
  if (OverlapOf(GrowBox(fine.BodyNow(), reach), other.BodyNow()) == 0) return 0;
  // Both branches give the escape in board position, but the first one in slanted coordinates, so
  // the lands below have to be brought into the same ones before they are compared.
  const WorldBox escape = fine.Own.IsAslant
                              ? ShiftBox(GrowBox(fine.Slant[fine.Own.Turn], reach), SlantPoint(fine.Own.At))
                              : ShiftBox(fine.Escape[fine.Own.Turn], fine.Own.At);
  double area = 0;
  for (const PlacedUnit::Land& land : other.Lands[other.Own.Turn]) {
    WorldBox box = ShiftBox(land.Box, other.Own.At);
    if (fine.Own.IsAslant) {
      const WorldPoint middle = SlantPoint(MiddleOf(box));
      // The square keeps the middle and the area of the land: one of 4 by 9 has area 36, so it
      // grows by 3 to each side and becomes 6 by 6.
      box = GrowBox({middle.X, middle.Y, middle.X, middle.Y}, Length(std::sqrt(AreaOf(box)) / 2));
    }
    area += OverlapOf(escape, box);
  }
  return area;
}

// Counts both what these units take from others and what others take from them. When two listed
// units block each other, the pair is met from both sides, so compare results for the same list
// only.
double PlacementSearch::BlockingOf(const Places& units) const {
  double area = 0;
  for (const Place& place : units)
    for (const Unit& other : units_)
      area += TakenOfEscape(units_[place.Unit], other) + TakenOfEscape(other, units_[place.Unit]);
  // One division by an inch turns an area into a length: 0.01 square inches come to 1000 * 0.01 =
  // 10 inches of connections.
  return blockingWeight / Mil(1000) * area;
}

// Goes through all ordered pairs, so each fine unit is charged once for each other unit in its
// escape.
double PlacementSearch::BlockingOfAll() const {
  double area = 0;
  for (const Unit& fine : units_)
    for (const Unit& other : units_)
      if (fine.IsFine) area += TakenOfEscape(fine, other);
  return blockingWeight / Mil(1000) * area;
}

PlacementSearch::Numbers PlacementSearch::NetsOf(const Places& units) const {
  Numbers nets;
  for (const Place& place : units)
    nets.insert(nets.end(), units_[place.Unit].Nets.begin(), units_[place.Unit].Nets.end());
  // Units that were changed together often share nets; each net must count once, or its change in
  // length would be weighed several times.
  std::sort(nets.begin(), nets.end());
  nets.erase(std::unique(nets.begin(), nets.end()), nets.end());
  return nets;
}

void PlacementSearch::Shorten(FunctionRef<bool()> goesOn) {
  const auto costOf = [this](int net) { return (net < firstTie_ ? 1 : quickTieWeight) * LengthOf(net); };
  // The cost of each net as the units lie after the last accepted change. It spares measuring the
  // old lengths again, and must be written only when a change is kept.
  std::vector<double> costs;
  for (int net = 0; net < int(owners_.size()); ++net) costs.push_back(costOf(net));
  for (int n = 0; n < quickChanges && goesOn(); ++n) {
    const Places before = ChangeAny(movable_);
    // A change that was not possible still uses up a step, so the cooling does not wait for it.
    if (before.empty()) continue;
    // The new state is measured first, as ChangeAny has already moved the units. The old blocking
    // is not kept anywhere, so the units go back for it below.
    double change = BlockingOf(before);  // as they lie now
    const Numbers nets = NetsOf(before);
    std::vector<double> changed;
    for (int net : nets) change += changed.emplace_back(costOf(net)) - costs[net];
    const Places after = PlacesNow(before);
    PutBack(before);
    change -= BlockingOf(before);
    const double heat = Mil(1000) * quickStartHeat * std::pow(quickEndHeat / quickStartHeat, double(n) / quickChanges);
    // Takes what is better, and what is worse with a chance that falls with the heat. At 0.5
    // inches, a draw of one half allows 0.35 inches more; at 0.01 only 0.007. The added 0.5 keeps
    // the logarithm away from zero. When refused, the units already lie as before.
    if (change > -heat * std::log((double(random_() % 10000) + 0.5) / 10000)) continue;
    PutBack(after);
    for (std::size_t i = 0; i < nets.size(); ++i) costs[nets[i]] = changed[i];
  }
}

double PlacementSearch::CrowdingOf(const Places& units) {
  double sum = 0;
  for (const Place& place : units) {
    const PlacedUnit& own = units_[place.Unit].Own;
    // Fills `around_`, which holds the surroundings of one unit at a time, so it has to come right
    // before the crowding of that same unit.
    Look(place.Unit);
    sum += CrowdingAt(place.Unit, own.At, own.Turn, anyCost);
  }
  return sum;
}

void PlacementSearch::DrawIn(Drawn which, FunctionRef<bool()> goesOn) {
  drawn_ = which;
  const Length near = which == Drawn::All ? nearEnough : 0;
  // With all drawn in, a connection of 200 mil counts as 50, and one of 100 mil as nothing, so
  // there is no gain in going nearer still.
  const auto excessOf = [&](int tie) { return std::max(LengthOf(tie) - near, 0.0); };
  // Only those that are still too far away. Ties have the highest net numbers, so the last net of
  // a unit is its tie.
  Numbers drawn;
  for (int index : movable_)
    if (const int leader = units_[index].Own.Leader;
        leader >= 0 && IsDrawnTo(units_[index], units_[leader]) && excessOf(units_[index].Nets.back()) > 0)
      drawn.push_back(index);
  const auto costOf = [&](int net) { return net < firstTie_ ? LengthOf(net) : quickTieWeight * excessOf(net); };
  // With nobody to draw in this is 0, and the loop below never picks from an empty list.
  const int changes = int(std::min<std::size_t>(drawingChanges * drawn.size(), mostDrawingChanges));
  for (int n = 0; n < changes && goesOn(); ++n) {
    // Every other change aims at the pin; the ones between also turn, swap and nudge, which helps
    // where the direct way is shut.
    const Places before = n % 2 != 0 ? ChangeAny(drawn) : PushToPin(drawn[random_() % drawn.size()]);
    if (before.empty()) continue;
    const Numbers nets = NetsOf(before);
    double change = 0;
    for (int net : nets) change += costOf(net);
    const Places after = PlacesNow(before);
    PutBack(before);
    for (int net : nets) change -= costOf(net);
    // Only gains are taken here, without any heat. Crowding takes a look around each unit, so it
    // is measured only for changes that shorten something; the units already lie as before.
    if (change >= 0) continue;
    change -= CrowdingOf(before);
    PutBack(after);
    change += CrowdingOf(before);
    // A gain of 40 in length is lost when crowding grows by 50: the sum is 10, and the units go
    // back.
    if (change >= 0) PutBack(before);
  }
}

void PlacementSearch::Untangle(TrialRoutes& routes, double fromHeat, double toHeat, std::int64_t work,
                               FunctionRef<bool()> goesOn) {
  double now = CostWith(routes);
  const std::int64_t start = routes.Work();
  for (std::int64_t changes = 0; goesOn(); ++changes) {
    // The share of the work that is left, which sets both the end and the heat. Of 1'000'000,
    // after 1000 changes and 300'000 spent on routes, 0.5 is left, and the heat is half way
    // between the two.
    const double left = 1 - double(routes.Work() - start + changes * workOfChange) / double(work);
    if (left <= 0) return;
    const Places before = ChangeAny(movable_);
    if (before.empty()) continue;
    const double chance = (double(random_() % 1000) + 0.5) / 1000;
    // The highest cost that is still accepted, drawn before anything is routed. At heat 2 and a
    // chance of 0.5 it is about 1.4 above the present cost.
    const double most = now - std::lerp(toHeat, fromHeat, left) * std::log(chance);
    // The routes are judged by their own cost alone, so what the moved units cost besides is taken
    // off the limit first.
    if (routes.Follow(most - CostBesideRoutes())) {
      now = CostWith(routes);
      continue;
    }
    // Units and routes have to go back together, as the routes must stay those of these units.
    PutBack(before);
    routes.TakeBack();
  }
}

double PlacementSearch::CostWith(const TrialRoutes& routes) const { return routes.Cost() + CostBesideRoutes(); }

double PlacementSearch::CostBesideRoutes() const {
  double ties = 0, covering = 0;
  // Ties are not among the routed costs and are weighed by length: 100 units of it count 1200 at a
  // coarse pin, 400 elsewhere.
  for (int net = firstTie_; net < int(owners_.size()); ++net)
    ties += (IsAtCoarsePin(net) ? companionTieWeight : tieWeight) * LengthOf(net);
  for (int index : movable_) covering += CoveringAt(index, units_[index].Own.At, units_[index].Own.Turn);
  return ties + covering + blockingBesideRoutes * BlockingOfAll();
}

// The list must not be empty. Of ten changes, two turn, two nudge, one swaps and five push; for a
// unit with a leader, two of these five go towards its pin. Other units than the chosen one may
// move as well, so callers must work with the places returned.
PlacementSearch::Places PlacementSearch::ChangeAny(const Numbers& units) {
  const int index = units[random_() % units.size()];
  switch (random_() % 10) {
    case 0:
    case 1: return TurnAny(index);
    case 2:
    case 3: return Nudge(index);
    case 4: return SwapWithLike(index);
    case 5:
    case 6: return units_[index].Own.Leader >= 0 ? PushToPin(index) : PushIn(index);
    default: return PushIn(index);
  }
}

bool PlacementSearch::IsFree(int index, WorldPoint at, int turn) const {
  return std::none_of(units_.begin(), units_.end(), [&](const Unit& other) { return Meets(index, at, turn, other); }) &&
         FitsOnBoard(index, at, turn);
}

WorldPoint PlacementSearch::SnapNearest(double x, double y) const {
  return {NearestOnGrid(ToLength(x), 0, task_.Grid), NearestOnGrid(ToLength(y), 0, task_.Grid)};
}

// Where the middle of its body comes to lie there.
WorldPoint PlacementSearch::CentredAt(int index, WorldPoint middle, int turn) const {
  // A body need not be centred on the origin of its unit. With its middle 30 to the right of it, a
  // wanted middle of 130 puts the origin at 100, before snapping.
  const WorldPoint own = MiddleOf(units_[index].Body[turn]);
  return SnapNearest(double(middle.X) - own.X, double(middle.Y) - own.Y);
}

PlacementSearch::Places PlacementSearch::MoveIfFree(int index, WorldPoint at, int turn) {
  if (!IsFree(index, at, turn)) return {};
  // Noted before the move, as this is what the caller undoes it with.
  Places before = PlacesOf({index});
  PutBack({{index, at, turn, true}});
  return before;
}

PlacementSearch::Places PlacementSearch::TurnAny(int index) {
  if (!task_.MayTurn) return {};
  // Adds one to three quarter turns, so the present turn never comes out.
  const int turn = int((units_[index].Own.Turn + 1 + random_() % (quarterTurns - 1)) % quarterTurns);
  // Turns about the middle of the body, not about the origin, so that the unit stays over about
  // the same area.
  return MoveIfFree(index, CentredAt(index, MiddleOf(units_[index].BodyNow()), turn), turn);
}

WorldPoint PlacementSearch::AnyNear(WorldPoint place, int steps) {
  const auto offset = [&] { return double(task_.Grid) * (int(random_() % (2 * steps + 1)) - steps); };
  // Drawn in a statement of its own, so that x takes the first random number: the order in which
  // arguments are evaluated is not fixed, and the same seed should give the same places.
  const double x = place.X + offset();
  return SnapNearest(x, place.Y + offset());
}

PlacementSearch::Places PlacementSearch::Nudge(int index) {
  const PlacedUnit& own = units_[index].Own;
  const WorldPoint at = AnyNear(own.At, farthestNudge);
  return at == own.At ? Places() : MoveIfFree(index, at, own.Turn);
}

// So many quarter turns later, the other unit lies as this one did at first. Nothing when they are not of a kind.
std::optional<int> PlacementSearch::FindTurnTo(int index, int other) const {
  const Unit &a = units_[index], &b = units_[other];
  const auto isSame = [](const WorldBox& one, const WorldBox& two) {
    const auto isNear = [](Length x, Length y) { return std::abs(x - y) < Mil(0.5); };  // turning aslant rounds
    return isNear(one.X1, two.X1) && isNear(one.Y1, two.Y1) && isNear(one.X2, two.X2) && isNear(one.Y2, two.Y2);
  };
  // Nets are left out on purpose: units of a kind differ in what they connect, and that is why a
  // swap can help.
  const auto isSameLand = [&](const PlacedUnit::Land& one, const PlacedUnit::Land& two) {
    return one.Side == two.Side && isSame(one.Box, two.Box);
  };
  if (a.Own.Side != b.Own.Side) return std::nullopt;
  // Lands are compared in their order, and their number has to agree, too. Where several turns
  // match, the first one is taken.
  for (int turn = 0; turn < (task_.MayTurn ? quarterTurns : 1); ++turn)
    if (isSame(a.Body[0], b.Body[turn]) &&
        std::equal(a.Lands[0].begin(), a.Lands[0].end(), b.Lands[turn].begin(), b.Lands[turn].end(), isSameLand))
      return turn;
  return std::nullopt;
}

// With one of its kind. What is connected with each goes along when it has its like on the other one.
PlacementSearch::Places PlacementSearch::SwapWithLike(int index) {
  Numbers swapped;  // in pairs
  std::vector<int> turns;
  const auto take = [&](int a, int b) {
    const auto isTaken = [&](int unit) { return std::find(swapped.begin(), swapped.end(), unit) != swapped.end(); };
    // A unit may be in one pair only, as each pair is moved once, from the places noted before.
    if (a == b || !units_[a].Own.Movable || !units_[b].Own.Movable || isTaken(a) || isTaken(b)) return false;
    const std::optional<int> turn = FindTurnTo(a, b);
    if (!turn) return false;
    swapped.insert(swapped.end(), {a, b});
    turns.push_back(*turn);
    return true;
  };
  // Finding no like in 30 tries leaves the list empty; everything below then does nothing, and the
  // empty answer says that none has moved.
  for (int tries = 0; tries < 30 && swapped.empty(); ++tries) take(index, movable_[random_() % movable_.size()]);
  const auto isOn = [this](int unit, int net) {
    // Needs the owners of each net in ascending order.
    return std::binary_search(owners_[net].begin(), owners_[net].end(), unit);
  };
  // The list grows while it is gone through: pairs found here are visited in turn, so a swap
  // spreads along the connections from unit to unit.
  for (std::size_t n = 0; n < swapped.size(); n += 2) {
    const auto &a = units_[swapped[n]].Own.Lands, &b = units_[swapped[n + 1]].Own.Lands;
    for (std::size_t land = 0; land < a.size(); ++land) {
      const int netA = a[land].Net, netB = b[land].Net;
      // Large nets would draw in units that have little to do with the pair. Below, a unit that is
      // on both nets stays, since it is connected with either one.
      if (netA < 0 || netB < 0 || IsLarge(netA) || IsLarge(netB)) continue;
      for (int one : owners_[netA])
        for (int other : owners_[netB])
          if (!isOn(one, netB) && !isOn(other, netA) && take(one, other)) break;
    }
  }
  Places before = PlacesOf(swapped);
  for (std::size_t n = 0; n < before.size(); n += 2) {
    const Place &a = before[n], &b = before[n + 1];
    // Turned this much further, b lies as a did. With 1 here, a at turn 2 and b at turn 0, a takes
    // b's place at turn 3, and b takes a's place at turn 3.
    const int turn = turns[n / 2];
    PutBack({{a.Unit, b.At, (b.Turn + quarterTurns - turn) % quarterTurns, true},
             {b.Unit, a.At, (a.Turn + turn) % quarterTurns, true}});
  }
  // Tested only after all pairs have moved; before, partners would still lie in each other's way.
  const auto isFree = [this](int unit) { return IsFree(unit, units_[unit].Own.At, units_[unit].Own.Turn); };
  if (std::all_of(swapped.begin(), swapped.end(), isFree)) return before;
  PutBack(before);
  return {};
}

// Relative to the place of the unit. The net must have a pin on it, as the result of the search is
// used as it is.
WorldPoint PlacementSearch::PinOn(int net, const Unit& unit, int turn) {
  return std::ranges::find(unit.Pins[turn], net, &Pin::Net)->Place;
}

// Near its place, or to where one of its pins lies near another one of its net.
PlacementSearch::Places PlacementSearch::PushIn(int index) {
  const Unit& unit = units_[index];
  const WorldPoint old = MiddleOf(unit.BodyNow());
  // Half of the time the turn is kept, otherwise any of the four is drawn, the present one
  // included: 5 in 8 keep it.
  const int turn = task_.MayTurn && random_() % 2 != 0 ? int(random_() % quarterTurns) : unit.Own.Turn;
  WorldPoint at = CentredAt(index, old, turn);
  if (!unit.Nets.empty() && random_() % 2 != 0) {
    const int net = unit.Nets[random_() % unit.Nets.size()];
    // May be the unit itself; with its turn kept, it is then pushed to somewhere near its own
    // place.
    const Unit& other = units_[owners_[net][random_() % owners_[net].size()]];
    const WorldPoint own = PinOn(net, unit, turn), theirs = PinOn(net, other, other.Own.Turn);
    // Brings the two pins together: with the other unit at 1000, its pin at +50 and the own pin at
    // -20, the unit goes to 1070, and both pins lie at 1050. AnyNear then spreads the places
    // around this one.
    at = {other.Own.At.X + theirs.X - own.X, other.Own.At.Y + theirs.Y - own.Y};
  }
  return PushTo(index, AnyNear(at, farthestPush), turn);
}

// Somewhere between its place and the pin that it is tied to.
PlacementSearch::Places PlacementSearch::PushToPin(int index) {
  const Unit& unit = units_[index];
  // The nets of a unit are in ascending order, so its ties are at the end.
  const auto tie = std::lower_bound(unit.Nets.begin(), unit.Nets.end(), firstTie_);
  const int ties = int(unit.Nets.end() - tie);
  if (ties == 0) return {};
  const int net = tie[int(random_() % unsigned(ties))];
  const int turn = task_.MayTurn ? int(random_() % quarterTurns) : unit.Own.Turn;
  // Both callers pass only units with a leader, so the index is not negative.
  const Unit& leader = units_[unit.Own.Leader];
  const WorldPoint own = PinOn(net, unit, turn), theirs = PinOn(net, leader, leader.Own.Turn);
  // A random share of the present distance, at least one step: with a length of 600, a grid of 50
  // and a share of 0.5 it is 7. So places tend to get nearer, and ever finer ones are tried close
  // to the pin.
  const int steps = int(LengthOf(net) * (double(random_() % 1000) / 1000) / task_.Grid) + 1;
  return PushTo(index, AnyNear({leader.Own.At.X + theirs.X - own.X, leader.Own.At.Y + theirs.Y - own.Y}, steps), turn);
}

// Smaller units that lie there go aside.
PlacementSearch::Places PlacementSearch::PushTo(int index, WorldPoint at, int turn) {
  const Unit& unit = units_[index];
  // Noted before the move: the room that the unit leaves is one of the places for those that go
  // aside.
  const WorldPoint old = MiddleOf(unit.BodyNow());
  if (!FitsOnBoard(index, at, turn)) return {};
  Numbers pushed;
  double area = 0;
  for (int other = 0; other < int(units_.size()); ++other) {
    if (!Meets(index, at, turn, units_[other])) continue;
    pushed.push_back(other);
    // One fixed unit is enough to make the push fail, before anything has moved.
    area += units_[other].Own.Movable ? AreaOf(units_[other].Own.Body) : anyCost;
  }
  if (area > mostPushed * AreaOf(unit.Own.Body)) return {};
  SortBySize(pushed);
  // Holds all that may move, so putting it back restores places and turns, and callers measure the
  // pushed units as well.
  Places before = PlacesOf(pushed);
  before.push_back(PlacesOf({index})[0]);
  for (int other : pushed) units_[other].Own.HasPlace = false;
  // The unit takes its place first, so those that go aside find it occupied. Each of them then
  // counts for the next ones, and the first that finds no room undoes the whole push.
  PutBack({{index, at, turn, true}});
  if (std::all_of(pushed.begin(), pushed.end(), [&](int other) { return GoAside(other, unit.BodyNow(), old); }))
    return before;
  PutBack(before);
  return {};
}

// Out of the box, or to where there is room now: to the nearest free place.
bool PlacementSearch::GoAside(int index, const WorldBox& box, WorldPoint vacated) {
  PlacedUnit& own = units_[index].Own;
  const WorldBox body = units_[index].BodyNow();
  // Just beyond each edge of the box, snapped away from it so that rounding does not lead back in.
  // With the box from 100 to 200, a body from 180 to 220 and its origin at 200, these are 220 and
  // 80; a grid of 50 makes them 250 and 50.
  std::array places = {WorldPoint{SnapUp(own.At.X + (box.X2 - body.X1)), own.At.Y},
                       WorldPoint{SnapDown(own.At.X - (body.X2 - box.X1)), own.At.Y},
                       WorldPoint{own.At.X, SnapUp(own.At.Y + (box.Y2 - body.Y1))},
                       WorldPoint{own.At.X, SnapDown(own.At.Y - (body.Y2 - box.Y1))},
                       CentredAt(index, vacated, own.Turn)};
  const auto distance = [&](WorldPoint at) { return ManhattanDistance(at.X, at.Y, own.At.X, own.At.Y); };
  std::sort(places.begin(), places.end(), [&](WorldPoint a, WorldPoint b) { return distance(a) < distance(b); });
  const auto free =
      std::find_if(places.begin(), places.end(), [&](WorldPoint at) { return IsFree(index, at, own.Turn); });
  // The unit stays without a place here; PushTo restores it with the others.
  if (free == places.end()) return false;
  own.At = *free;
  // The place is written directly, so the move has to be noted here, or `bodies_` would keep the
  // old one.
  moved_.push_back(index);
  return own.HasPlace = true;
}

}  // namespace kdx
