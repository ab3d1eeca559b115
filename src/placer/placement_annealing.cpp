// placement_annealing.cpp: arranges all components anew by their connections. At first they may lie on one another.
#include <algorithm>
#include <cmath>
#include <span>
#include <tuple>

#include "placer/placement_search.h"

namespace kdx {

namespace {

constexpr int movesAtOnce = 256;     // before it gets cooler
constexpr double coldest = 0.0005;   // in widths and heights of the board
constexpr double firstOverlap = 20;  // what a square inch weighs, in inches of connections

struct Effort {
  int MovesOfUnit, MostMoves;
  double Hottest = 0.1;                // the first temperature, like the coldest one
  double LastOverlap = 600;            // like the first one
  double Swaps = 0.25, Turns = 0.1;    // shares of the moves
  double LeastReach = 0.02;            // of a shift, in widths of the board
  double FirstRoom = 0, LastRoom = 0;  // around each unit, as a share of what its tracks need
  int Pushes = 0;
  bool KeepsPlaces = false;  // at first, of units that have one
};
constexpr double mostPairs = 2e7;  // of units that are pushed apart
constexpr Effort quick{.MovesOfUnit = 1500, .MostMoves = 300'000};
constexpr Effort thorough{.MovesOfUnit = 6000, .MostMoves = 1'200'000, .LastOverlap = 3000, .Pushes = 300};
constexpr Effort roomy{.MovesOfUnit = 900,
                       .MostMoves = 180'000,
                       .Hottest = 3,  // else large units hardly move
                       .Swaps = 0.55,
                       .Turns = 0.2,
                       .LeastReach = 0.05,
                       .FirstRoom = 0.7,
                       .LastRoom = 0.3,
                       .Pushes = 100};
constexpr Effort aroundOthers = [] {
  Effort effort = roomy;
  effort.Hottest = 0.1;
  effort.KeepsPlaces = true;
  return effort;
}();

constexpr WorldBox nowhere{maxCoordinate, maxCoordinate, -maxCoordinate, -maxCoordinate};

}  // namespace

class PlacementSearch::Annealing {
 public:
  Annealing(PlacementSearch& search, const Effort& effort)
      : search_(search),
        effort_(effort),
        units_(search.units_),
        outline_(search.task_.Outline),
        pins_(search.owners_.size()) {
    for (int i = 0; i < int(units_.size()); ++i) {
      Unit& unit = units_[i];
      for (int pin = 0; pin < int(unit.Pins[0].size()); ++pin) pins_[unit.Pins[0][pin].Net].emplace_back(i, pin);
      if (unit.Own.Movable && !(effort.KeepsPlaces && unit.Own.HasPlace)) {
        unit.Own.HasPlace = true;
        if (IsTooLong(unit, unit.Own.Turn) && search_.task_.MayTurn) unit.Own.Turn = (unit.Own.Turn + 1) % quarterTurns;
        MoveTo(unit, {outline_.X1 + Length(Uniform() * Width()), outline_.Y1 + Length(Uniform() * Height())});
      }
      for (int side : {1, 2}) sides_[side - 1].Add(IsOn(unit, side) ? unit.BodyNow() : nowhere);
    }
    for (BoxList& side : sides_) {
      for (const WorldBox& obstacle : search_.task_.Obstacles) side.Add(obstacle);
      side.FillUp();
    }
    for (int net = 0; net < int(pins_.size()); ++net) spans_.push_back(SpanOf(net));
  }

  void Run(FunctionRef<bool()> goesOn) {
    const int moves = std::min(effort_.MovesOfUnit * int(search_.movable_.size()), effort_.MostMoves);
    for (int move = 0; move < moves && goesOn(); move += movesAtOnce) {
      const double done = double(move) / moves;
      temperature_ = (Width() + Height()) * effort_.Hottest * std::pow(coldest / effort_.Hottest, done);
      reach_ = std::max(effort_.LeastReach, (1 - done) * (1 - done));
      overlapWeight_ = (firstOverlap + (effort_.LastOverlap - firstOverlap) * done) / Mil(1000);
      room_ = effort_.FirstRoom + (effort_.LastRoom - effort_.FirstRoom) * done;
      for (int n = 0; n < movesAtOnce; ++n) TryMove();
    }
    const double pairs = double(units_.size()) * double(units_.size());
    for (int push = 0; push < effort_.Pushes && push * pairs < mostPairs && goesOn(); ++push) PushApart();
  }

 private:
  // What still lies on one another goes a little apart. In a row of units, each push hands the room beside it on.
  void PushApart() {
    const auto bodyOf = [this](const Unit& unit) { return GrowBox(RoomNow(unit), search_.task_.Grid / 2); };
    for (std::size_t n = 0; n < units_.size(); ++n) {
      Unit& unit = units_[n];
      for (const WorldBox& obstacle : search_.task_.Obstacles) PushFrom(unit, bodyOf(unit), obstacle, 1);
      for (std::size_t k = n + 1; k < units_.size(); ++k) {
        Unit& other = units_[k];
        if (unit.Own.Side != other.Own.Side) continue;
        const WorldBox body = bodyOf(unit), theirs = bodyOf(other);
        const double share = !other.Own.Movable ? 1
                             : unit.Own.Movable ? AreaOf(theirs) / (AreaOf(body) + AreaOf(theirs))
                                                : 0;
        PushFrom(unit, body, theirs, share);
        PushFrom(other, theirs, body, 1 - share);
      }
    }
  }

  // So much of the shortest way out of the other box.
  void PushFrom(Unit& unit, const WorldBox& body, const WorldBox& other, double share) {
    const double left = double(body.X2) - other.X1, right = double(other.X2) - body.X1,
                 down = double(body.Y2) - other.Y1, up = double(other.Y2) - body.Y1;
    if (!unit.Own.Movable || std::min({left, right, down, up}) <= 0) return;
    const WorldPoint middle = MiddleOf(body);
    if (std::min(left, right) < std::min(down, up))
      MoveTo(unit, {middle.X + Length(share * (left < right ? -left : right)), middle.Y});
    else
      MoveTo(unit, {middle.X, middle.Y + Length(share * (down < up ? -down : up))});
  }

  double Uniform() { return double(search_.random_()) / 4294967296.0; }
  int AnyUnit() { return search_.movable_[search_.random_() % search_.movable_.size()]; }
  double Width() const { return double(outline_.X2) - outline_.X1; }
  double Height() const { return double(outline_.Y2) - outline_.Y1; }
  bool IsTooLong(const Unit& unit, int turn) const {
    const WorldBox& body = unit.Body[turn];
    return double(body.X2) - body.X1 > Width() || double(body.Y2) - body.Y1 > Height();
  }
  static bool IsOn(const Unit& unit, int side) { return unit.Own.Side == side || !unit.Own.Holes.empty(); }

  // The middle of its body, as far as it stays inside.
  void MoveTo(Unit& unit, WorldPoint middle) {
    const WorldBox& body = unit.Body[unit.Own.Turn];
    const WorldPoint own = MiddleOf(body);
    unit.Own.At = {std::max(std::min(middle.X - own.X, outline_.X2 - body.X2), outline_.X1 - body.X1),
                   std::max(std::min(middle.Y - own.Y, outline_.Y2 - body.Y2), outline_.Y1 - body.Y1)};
  }

  // Half the way around all pins of the net.
  double SpanOf(int net) const {
    if (search_.IsLarge(net)) return 0;
    WorldBox box = nowhere;
    for (const auto& [unit, pin] : pins_[net]) {
      const PlacedUnit& own = units_[unit].Own;
      const WorldPoint place = units_[unit].Pins[own.Turn][pin].Place;
      const Length x = own.At.X + place.X, y = own.At.Y + place.Y;
      box = UnionBox(box, {x, y, x, y});
    }
    return double(box.X2) - box.X1 + double(box.Y2) - box.Y1;
  }

  WorldBox RoomNow(const Unit& unit) const {
    const int turn = unit.Own.Turn;
    return GrowBox(unit.BodyNow(), Length(room_ * (unit.Room[turn].X2 - unit.Body[turn].X2)));
  }

  // With others on its side, and always the same with itself.
  double OverlapOf(int unit) const {
    return overlapWeight_ * sides_[units_[unit].Own.Side - 1].OverlapWith(RoomNow(units_[unit]));
  }

  void NoteBody(int unit) {
    for (int side : {1, 2})
      if (IsOn(units_[unit], side)) sides_[side - 1].Set(unit, RoomNow(units_[unit]));
  }

  std::pair<WorldPoint, int> PoseOf(int unit) const { return {units_[unit].Own.At, units_[unit].Own.Turn}; }

  // Shifts, turns or swaps; what is worse stays the more rarely the cooler it is.
  void TryMove() {
    const int one = AnyUnit();
    const double kind = Uniform();
    const std::array both{one, kind < effort_.Swaps ? AnyUnit() : one};
    const int other = both[1];
    const std::span moved(both.data(), other == one ? 1 : 2);
    const std::array before{PoseOf(one), PoseOf(other)};
    double change = 0;
    for (int unit : moved) change -= OverlapOf(unit);
    Unit& unit = units_[one];
    const WorldPoint middle = MiddleOf(unit.BodyNow());
    if (kind < effort_.Swaps) {
      MoveTo(unit, MiddleOf(units_[other].BodyNow()));
      MoveTo(units_[other], middle);
    } else if (kind < effort_.Swaps + effort_.Turns) {
      const int turn = int(search_.random_() % quarterTurns);
      if (!search_.task_.MayTurn || IsTooLong(unit, turn)) return;
      unit.Own.Turn = turn;
      MoveTo(unit, middle);
    } else {
      MoveTo(unit, {middle.X + Length((Uniform() - 0.5) * reach_ * Width()),
                    middle.Y + Length((Uniform() - 0.5) * reach_ * Height())});
    }
    for (int each : moved) NoteBody(each);
    oldSpans_.clear();
    for (int each : moved) {
      change += OverlapOf(each);
      for (int net : units_[each].Nets) {
        const double span = SpanOf(net);
        change += span - spans_[net];
        oldSpans_.emplace_back(net, std::exchange(spans_[net], span));
      }
    }
    if (change <= 0 || Uniform() < std::exp(-change / temperature_)) return;
    for (auto old = oldSpans_.rbegin(); old != oldSpans_.rend(); ++old) spans_[old->first] = old->second;
    for (std::size_t n = 0; n < moved.size(); ++n) {
      std::tie(units_[moved[n]].Own.At, units_[moved[n]].Own.Turn) = before[n];
      NoteBody(moved[n]);
    }
  }

  PlacementSearch& search_;
  const Effort& effort_;
  std::vector<Unit>& units_;
  const WorldBox outline_;
  std::vector<std::vector<std::pair<int, int>>> pins_;  // units and their pins, on each net
  std::vector<double> spans_;                           // of the nets
  std::vector<std::pair<int, double>> oldSpans_;
  std::array<BoxList, 2> sides_;
  double temperature_ = 0, reach_ = 1, overlapWeight_ = 0, room_ = 0;
};

void PlacementSearch::Arrange(Arrangement how, FunctionRef<bool()> goesOn) {
  constexpr std::array efforts = {quick, thorough, roomy, aroundOthers};
  Annealing(*this, efforts[std::size_t(how)]).Run(goesOn);
  NoteAllMoved();
  Numbers order = movable_;
  SortBySize(order);
  for (int unit : order) units_[unit].Own.HasPlace = false;
  for (int unit : order) {
    if (!goesOn()) return;
    PutNear(unit);
  }
}

// At the nearest free place.
void PlacementSearch::PutNear(int index) {
  NoteBodies();
  PlacedUnit& own = units_[index].Own;
  const WorldBox& outline = task_.Outline;
  const Length step = std::max(task_.Grid, SnapUp((outline.X2 - outline.X1 + outline.Y2 - outline.Y1) / 1000));
  const WorldPoint from{NearestOnGrid(own.At.X, 0, task_.Grid), NearestOnGrid(own.At.Y, 0, task_.Grid)};
  const WorldBox& body = units_[index].Body[own.Turn];
  const WorldBox room{outline.X1 - body.X1, outline.Y1 - body.Y1, outline.X2 - body.X2, outline.Y2 - body.Y2};
  if (room.X1 > room.X2 || room.Y1 > room.Y2) return;
  const int rings = std::max({from.X - room.X1, room.X2 - from.X, from.Y - room.Y1, room.Y2 - from.Y}) / step + 1;
  for (int ring = 0; ring <= rings; ++ring)
    for (int n = -ring; n <= ring; ++n)
      for (const WorldPoint& by : {WorldPoint{n, ring}, {n, -ring}, {ring, n}, {-ring, n}}) {
        const WorldPoint at{from.X + by.X * step, from.Y + by.Y * step};
        if (!Fits(index, at, own.Turn)) continue;
        own.At = at;
        own.HasPlace = true;
        moved_.push_back(index);
        return;
      }
}

}  // namespace kdx
