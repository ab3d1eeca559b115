// statistical_placer.cpp: shifts, swaps and turns components; worse placements are taken the more rarely the cooler it
// gets.
#include "placer/statistical_placer.h"

#include <algorithm>
#include <cmath>
#include <map>
#include <set>

#include "boarddb/component.h"
#include "boarddb/extents.h"
#include "boarddb/lists.h"
#include "boarddb/lookups.h"
#include "boarddb/net.h"
#include "boarddb/pad.h"
#include "boarddb/settings.h"
#include "boarddb/transform.h"
#include "boarddb/walks.h"
#include "clearance/record_shapes.h"
#include "common/progress.h"
#include "common/units.h"
#include "netlist/component_clearance.h"
#include "placer/board_shape.h"
#include "placer/free_positions.h"
#include "placer/placement_refinement.h"

namespace kdx {

namespace {

// Searches for a cheaper placement by random moves on a cooling schedule and then hands the best
// result to a refinement. Build copies components, nets and obstacles from the current board; Run
// anneals from the same start one to four times and refines the cheapest outcome, while Reoptimize
// only refines. Parts are moved through ChangePart, which keeps boxes_, netBoxes_ and cost_ in
// step, so a rejected move is undone by a second ChangePart. An index means the same component in
// parts_, units_ and the owners in boxes_. The board isn't moved here: PlaceOf and TurnsLeft tell
// what is left to do there.
constexpr double connectionWeight = 6e-6, crowdingWeight = 0.4, leaderWeight = 3e-5, overlapWeight = 0.01;
constexpr double coolingFactor = 0.85, startTemperature = 100000;
// 70 steps of 0.85 bring the temperature from 100000 down to about 1.15.
constexpr int levels = 70;
constexpr double annealingShare = 0.1;  // of the time; the rest goes to the refinement
constexpr int largeClearanceFrom = 4;   // pads
constexpr int keepout = -1;             // in place of the number of a part

// Their names stand between blanks.
std::set<const Net*> NetsOf(const std::string& list) {
  std::set<const Net*> nets;
  for (std::size_t at = 0; (at = list.find_first_not_of(' ', at)) != std::string::npos;) {
    // After the last name find gives npos; held to the size, it makes the next search fail and
    // ends the loop.
    const std::size_t end = std::min(list.find(' ', at), list.size());
    nets.insert(FindNetInAnyCase(list.substr(at, end - at)));
    at = end;
  }
  return nets;
}

// Boxes that merely touch don't overlap, so parts may stand edge to edge: their clearance is
// already in the boxes.
bool Overlap(const WorldBox& a, const WorldBox& b) {
  return (a.X1 < b.X2) & (b.X1 < a.X2) & (a.Y1 < b.Y2) & (b.Y1 < a.Y2);
}

// Counts the pins, so they must all be in the part before this is asked.
Length ClearanceOf(const StatisticalPlacer::Part& part) {
  const Length large = GetPlacementClearance(true);
  if (part.Pins.size() >= largePartFrom) return large;
  const Length small = GetPlacementClearance(false);
  return part.Pins.size() >= largeClearanceFrom ? std::max(large, small) : small;
}

// `nets` numbers those that count.
StatisticalPlacer::Part MeasurePart(Component* component, const NetNumbers& nets) {
  ComputeComponentBox(component);
  StatisticalPlacer::Part part;
  part.Component = component;
  part.Designator = GetComponentDesignatorText(component);
  // Halving before adding keeps the sum from overflowing. 3 and 5 give 1 + 2 = 3, but nothing is
  // lost, since the offset to the reference point is taken from this same middle.
  part.X = component->BoxX1 / 2 + component->BoxX2 / 2;
  part.Y = component->BoxY1 / 2 + component->BoxY2 / 2;
  part.RefDX = component->X - part.X;
  part.RefDY = component->Y - part.Y;
  part.Rotation = component->Rotation;
  part.IsMovable = !IsLocked(component);
  part.IsOnTop = GetComponentLayer(component) == TopLayer;
  part.IsThrough = false;
  for (const Pad* pad = FirstComponentPad(component); pad; pad = NextPad(pad)) {
    const auto net = nets.find(pad->Net);
    part.Pins.push_back({pad->X - part.X, pad->Y - part.Y, net == nets.end() ? -1 : net->second});
    part.IsThrough |= pad->HoleSize > 0 || (pad->Layer != GetComponentLayer(component) && LiesOnCopper(pad));
  }
  // Half of the clearance falls on each side, so two parts with a clearance of 20 are 20 apart
  // when their boxes touch.
  part.Width = component->BoxX2 - component->BoxX1 + ClearanceOf(part);
  part.Height = component->BoxY2 - component->BoxY1 + ClearanceOf(part);
  return part;
}

// With room for the clearance around it.
bool IsAsSmallAsACapacitor(const StatisticalPlacer::Part& part) {
  // The clearance is added to the limits because Width and Height contain it. Comparing the longer
  // and the shorter side makes the answer independent of how the part is turned.
  const Length clearance = GetPlacementClearance(false);
  return part.Pins.size() == 2 && std::max(part.Width, part.Height) <= clearance + Mil(500) &&
         std::min(part.Width, part.Height) <= clearance + Mil(200);
}

bool ShareASide(const StatisticalPlacer::Part& a, const StatisticalPlacer::Part& b) {
  return a.IsOnTop == b.IsOnTop || a.IsThrough || b.IsThrough;
}

}  // namespace

// Gives back what Build kept with KeepRecord. The copies in start_ and best_ hold no claim of
// their own.
StatisticalPlacer::~StatisticalPlacer() {
  for (const Part& part : parts_) ReleaseRecord(part.Component);
}

bool StatisticalPlacer::Build() {
  const PlacementSettings& settings = GetPlacementSettings();
  const BoardSnapScope snapped(GetPlacementGrid());
  shift_ = CurrentBoard->Shift;
  grid_ = GetPlacementGrid();
  mayTurn_ = settings.RotateComponents;
  if (const auto outline = ComputeKeepOutExtents()) {
    area_ = *outline;
  } else {
    ComputeBoardExtents();
    area_ = CurrentBoard->BoardArea;
  }

  const std::set<const Net*> power1 = NetsOf(settings.BypassNet1), power2 = NetsOf(settings.BypassNet2);
  const auto joinsSupplies = [&](Component* component) {
    const Pad* const pad = FirstComponentPad(component);
    const Net *const a = GetNetOnBoard(pad), *const b = GetNetOnBoard(NextPad(pad));
    // Two pads without a net count as well; a single one without a net does not.
    if (!a || !b) return a == b;
    return (power1.count(a) && power2.count(b)) || (power2.count(a) && power1.count(b));
  };
  NetNumbers numbers, allNumbers;
  ForEachNet([&](Net* net) {
    // The size before the insertion is the next number, so numbers run from 0 without gaps and can
    // index nets_. Supply nets get none and therefore pull no parts together.
    if (net->Nodes && !power1.count(net) && !power2.count(net)) numbers.emplace(net, int(numbers.size()));
  });
  nets_.assign(numbers.size(), {});
  bool isAnyMovable = false;
  ForEachComponent([&](Component* component) {
    Part part = MeasurePart(component, numbers);
    // parts_.size() is the index that this part will get, so it must be pushed only after its pins
    // are entered.
    for (std::size_t pin = 0; pin < part.Pins.size(); ++pin)
      if (const int net = part.Pins[pin].Net; net >= 0) nets_[net].emplace_back(int(parts_.size()), int(pin));
    isAnyMovable |= part.IsMovable;
    // The order of the tests matters: joinsSupplies reads two pads, and the size test before it
    // has made sure that there are two.
    part.IsBypassCap = part.IsMovable && IsAsSmallAsACapacitor(part) && joinsSupplies(component);
    KeepRecord(component);
    units_.push_back(TakeUnit(component, ClearanceOf(part) / 2, allNumbers));
    parts_.push_back(std::move(part));
  });
  ForEachFillOnLayer(
      [this](Fill* fill) {
        // Only a fill shrunk to a point is left out; one without width or without height is kept.
        if (fill->X1 != fill->X2 || fill->Y1 != fill->Y2) keepouts_.push_back({fill->X1, fill->Y1, fill->X2, fill->Y2});
      },
      KeepOutLayer);
  for (const auto& boxes : {FindOutsideOfOutline(area_), FindFreePads()})
    keepouts_.insert(keepouts_.end(), boxes.begin(), boxes.end());
  fixed_ = BoxRaster(area_, parts_.size());
  // Keepouts share the number -1 and block both sides of the board. Parts that don't move are
  // entered under their index, so that IsLegal can look up which side they are on.
  for (const WorldBox& box : keepouts_) fixed_.Add(box, keepout);
  for (std::size_t part = 0; part < parts_.size(); ++part)
    if (!parts_[part].IsMovable) fixed_.Add(parts_[part].Box(), int(part));
  texts_ = FindCopperThatStays();
  freeTexts_ = FindFreeTexts();
  // Must come before MeasureAll, which adds up the ways between leaders and followers.
  if (settings.GroupComponents) FindLeaders();
  MeasureAll();
  return isAnyMovable && !OperationAborted;
}

// Each large part has one bypass capacitor. Any other small part serves the large one that it has most nets with; among
// equals the one that serves the fewest.
void StatisticalPlacer::FindLeaders() {
  // Counts only the parts given out by the second loop, not the bypass capacitors, and decides
  // ties there.
  std::vector<int> followers(parts_.size());
  auto cap = parts_.begin();
  for (std::size_t n = 0; n < parts_.size(); ++n) {
    if (parts_[n].Pins.size() < largePartFrom || !parts_[n].IsMovable) continue;
    cap = std::find_if(cap, parts_.end(), [](const Part& part) { return part.IsBypassCap; });
    if (cap == parts_.end()) break;
    // Stepping on past the capacitor keeps it from being given to a second large part.
    cap++->Leader = int(n);
  }
  for (Part& part : parts_) {
    if (part.Pins.size() >= largePartFrom || !part.IsMovable || part.Leader >= 0) continue;
    // Counts pairs of pins rather than nets: a large part with three pins on a net of this part
    // gets 3 from one pin. Nets with 50 or more pins are passed over.
    std::map<int, int> shared;
    for (const Pin& pin : part.Pins)
      if (pin.Net >= 0 && nets_[pin.Net].size() < 50)
        for (const auto& [other, otherPin] : nets_[pin.Net])
          if (parts_[other].Pins.size() >= largePartFrom) ++shared[other];
    // With equal counts and 2 against 1 followers the second wins; if those are equal too, the
    // lower index stays. Leader is already a key of shared when it is looked up, so the map
    // doesn't grow during the loop.
    for (const auto& [other, count] : shared)
      if (part.Leader < 0 || count > shared[part.Leader] ||
          (count == shared[part.Leader] && followers[other] < followers[part.Leader]))
        part.Leader = other;
    if (part.Leader >= 0) ++followers[part.Leader];
  }
  for (std::size_t n = 0; n < parts_.size(); ++n)
    if (parts_[n].Leader >= 0) parts_[parts_[n].Leader].Followers.push_back(int(n));
}

// Replaces the net's share of the cost: takes out that of the old box, rebuilds the box from the
// pins and adds the new one. A zeroed box takes out nothing, which is how MeasureAll starts.
void StatisticalPlacer::MeasureNet(int net) {
  Box& box = netBoxes_[net];
  cost_.Connections -= connectionWeight * (double(box.X2) - box.X1 + double(box.Y2) - box.Y1);
  // Also sets IsOld back to false, as the member's default applies.
  box = {maxCoordinate, maxCoordinate, -maxCoordinate, -maxCoordinate};
  for (const auto& [part, pin] : nets_[net]) {
    const Length x = parts_[part].X + parts_[part].Pins[pin].DX, y = parts_[part].Y + parts_[part].Pins[pin].DY;
    box = {std::min(box.X1, x), std::min(box.Y1, y), std::max(box.X2, x), std::max(box.Y2, y)};
  }
  cost_.Connections += connectionWeight * (double(box.X2) - box.X1 + double(box.Y2) - box.Y1);
}

// Reads boxes_ as well as parts_, so both must describe the same placement when it is called.
void StatisticalPlacer::AddTo(Terms& cost, int index, int sign) {
  const Part& part = parts_[index];
  const WorldBox box = boxes_[index];
  double area = 0;
  int neighbours = 0;
  for (const int n : boxes_.Raster().OwnersIn(box)) {
    const WorldBox& other = boxes_[n];
    if (!Overlap(box, other) || n == index || !ShareASide(part, parts_[n])) continue;
    const double width = double(std::min(box.X2, other.X2)) - std::max(box.X1, other.X1);
    const double height = double(std::min(box.Y2, other.Y2)) - std::max(box.Y1, other.Y1);
    // In square mils: an overlap of 100 by 50 mils is 5000 and costs 50, besides 0.4 for the pair.
    area += width * height / (double(unitsPerMil) * unitsPerMil);
    ++neighbours;
  }
  cost.Crowding += sign * crowdingWeight * neighbours;
  cost.Overlaps += sign * overlapWeight * area;
  if (part.Leader >= 0) cost.Leaders += sign * LeaderCost(part);
  for (int follower : part.Followers) cost.Leaders += sign * LeaderCost(parts_[follower]);
}

// Measures the gap between the two boxes along each axis, zero where they overlap. Middles 1000
// apart with widths of 300 and 500 leave 1000 - 400 = 600. The part must have a leader.
double StatisticalPlacer::LeaderCost(const Part& part) const {
  const Part& leader = parts_[part.Leader];
  const double dx = std::abs(double(part.X) - leader.X) - (double(part.Width) + leader.Width) / 2;
  const double dy = std::abs(double(part.Y) - leader.Y) - (double(part.Height) + leader.Height) / 2;
  // 3e-5 / 5 is 6e-6, the same as connectionWeight.
  return leaderWeight * (std::max(dx, 0.0) + std::max(dy, 0.0)) / 5;  // as an inch of connection
}

void StatisticalPlacer::MeasureAll() {
  cost_ = {};
  boxes_ = {area_, parts_.size()};
  // All boxes must be in before the first AddTo, which looks for neighbours among them.
  for (std::size_t part = 0; part < parts_.size(); ++part) boxes_.Set(int(part), parts_[part].Box());
  netBoxes_.assign(nets_.size(), {});
  for (std::size_t net = 0; net < nets_.size(); ++net) MeasureNet(int(net));
  for (std::size_t part = 0; part < parts_.size(); ++part) AddTo(cost_, int(part), 1);
  cost_.Crowding /= 2;  // each pair was seen from both sides
  cost_.Leaders /= 2;
  cost_.Overlaps /= 2;
}

// Updates the cost by difference: the part's old share is taken out while parts_ and boxes_ still
// show the old place, and the new one added once both are changed. `turns` must not be negative.
void StatisticalPlacer::ChangePart(int index, Length x, Length y, int turns) {
  Part& part = parts_[index];
  AddTo(cost_, index, -1);
  // A net is measured anew only when a pin leaves the edge of its box.
  for (Pin& pin : part.Pins) {
    if (pin.Net < 0) continue;
    Box& box = netBoxes_[pin.Net];
    const Length px = part.X + pin.DX, py = part.Y + pin.DY;
    // A pin inside the box doesn't hold any edge, so the box can only grow when it moves. A pin on
    // the edge may let it shrink, which only a new measurement finds.
    box.IsOld |= px == box.X1 || px == box.X2 || py == box.Y1 || py == box.Y2;
  }
  part.X = x;
  part.Y = y;
  part.QuarterTurns = (part.QuarterTurns + turns) % 4;
  for (; turns > 0; --turns) {
    std::swap(part.Width, part.Height);
    // Turns (dx, dy) into (-dy, dx): (30, 10) becomes (-10, 30). Four turns restore the offsets
    // exactly.
    const auto turn = [](Length& dx, Length& dy) { dx = std::exchange(dy, dx), dx = -dx; };
    turn(part.RefDX, part.RefDY);
    for (Pin& pin : part.Pins) turn(pin.DX, pin.DY);
  }
  boxes_.Set(index, part.Box());
  AddTo(cost_, index, 1);
  for (const Pin& pin : part.Pins) {
    if (pin.Net < 0) continue;
    Box& box = netBoxes_[pin.Net];
    // Part and pins are all in their new place by now. With several pins on one net the first
    // measures it and clears IsOld; the others then find themselves inside the box and add
    // nothing.
    if (box.IsOld) {
      MeasureNet(pin.Net);
      continue;
    }
    const Length px = x + pin.DX, py = y + pin.DY;
    const double before = double(box.X2) - box.X1 + double(box.Y2) - box.Y1;
    box = {std::min(box.X1, px), std::min(box.Y1, py), std::max(box.X2, px), std::max(box.Y2, py)};
    cost_.Connections += connectionWeight * (double(box.X2) - box.X1 + double(box.Y2) - box.Y1 - before);
  }
}

// Puts the reference point, not the middle, on the grid, rounding down. With a grid of 50, RefDX
// 20 and x 95, 115 becomes 100 and x 80.
void StatisticalPlacer::SnapToGrid(const Part& part, Length& x, Length& y) const {
  x = Length(std::floor((double(x) + part.RefDX) / grid_) * grid_) - part.RefDX;
  y = Length(std::floor((double(y) + part.RefDY) / grid_) * grid_) - part.RefDY;
}

// Looks at the area and at what doesn't move; overlaps with movable parts are allowed and only
// cost. The extent is passed separately so that Turn can ask before turning.
bool StatisticalPlacer::IsLegal(const Part& part, Length x, Length y, Length width, Length height) const {
  const WorldBox box{x - width / 2, y - height / 2, x + width / 2, y + height / 2};
  if (box.X1 < area_.X1 || box.Y1 < area_.Y1 || box.X2 > area_.X2 || box.Y2 > area_.Y2) return false;
  // The keepout test must stand first, as -1 is no index into parts_.
  return !fixed_.HasOverlap(box, [&](int other) { return other == keepout || ShareASide(part, parts_[other]); });
}

bool StatisticalPlacer::Accepts(double delta) {
  // A rise of up to 0.012 of the temperature is always taken, one of about 83 times the
  // temperature or more never, both without drawing a number. In between, a rise of 50 at 100 has
  // the chance exp(-0.5), about 0.61.
  counts_.Change = delta;
  counts_.Probability = delta <= 0 || delta / temperature_ <= 0.012 ? 1
                        : temperature_ / delta <= 0.012             ? 0
                                                                    : std::exp(-delta / temperature_);
  wasAccepted_ = counts_.Probability == 1 || (counts_.Probability > 0 && Uniform() <= counts_.Probability);
  return wasAccepted_;
}

// True means that a move was tried, even if it was taken back; wasAccepted_ tells which. False
// means that there was no room or no legal place.
bool StatisticalPlacer::Shift(int index) {
  const Part& part = parts_[index];
  const auto range = [&](Length now, Length size, Length low, Length high, Length& from, Length& to) {
    // At least one grid step, however small the window has become.
    const Length reach = std::max(Length(window_ * (double(high) - low)), grid_);
    from = std::max(HoldToBoard(double(now) - reach), low + size / 2);
    to = std::min(HoldToBoard(double(now) + reach), high - size / 2);
    return from < to;
  };
  Length x1, x2, y1, y2;
  if (!range(part.X, part.Width, area_.X1, area_.X2, x1, x2) || !range(part.Y, part.Height, area_.Y1, area_.Y2, y1, y2))
    return false;
  Length x = x1 + unitsPerMil * Random((x2 - x1) / unitsPerMil + 1),
         y = y1 + unitsPerMil * Random((y2 - y1) / unitsPerMil + 1);
  SnapToGrid(part, x, y);
  if (!IsLegal(part, x, y, part.Width, part.Height)) return false;
  const Length oldX = part.X, oldY = part.Y;
  const double before = cost_.Total();
  ChangePart(index, x, y, 0);
  if (!Accepts(cost_.Total() - before)) ChangePart(index, oldX, oldY, 0);
  return true;
}

bool StatisticalPlacer::Swap(int index) {
  int partner = index;
  // Gives up after 100 draws, so a board with a single movable part doesn't hang here.
  for (int tries = 0; tries < 100 && (partner == index || !parts_[partner].IsMovable); ++tries)
    partner = Random(int(parts_.size()));
  const Part &a = parts_[index], &b = parts_[partner];
  if (partner == index || !b.IsMovable) return false;
  const Length ax = a.X, ay = a.Y, bx = b.X, by = b.Y;
  Length newAx = bx, newAy = by, newBx = ax, newBy = ay;
  SnapToGrid(a, newAx, newAy);
  SnapToGrid(b, newBx, newBy);
  if (!IsLegal(a, newAx, newAy, a.Width, a.Height) || !IsLegal(b, newBx, newBy, b.Width, b.Height)) return false;
  // Both parts are moved before the cost is judged, since each affects the share of the other.
  const double before = cost_.Total();
  ChangePart(index, newAx, newAy, 0);
  ChangePart(partner, newBx, newBy, 0);
  if (Accepts(cost_.Total() - before)) return true;
  ChangePart(index, ax, ay, 0);
  ChangePart(partner, bx, by, 0);
  return true;
}

bool StatisticalPlacer::Turn(int index, int turns) {
  const Part& part = parts_[index];
  // An odd number of turns exchanges width and height; if that doesn't fit, a half turn keeps the
  // extent.
  if (turns != 2 && !IsLegal(part, part.X, part.Y, part.Height, part.Width)) turns = 2;
  const double before = cost_.Total();
  const Length oldX = part.X, oldY = part.Y;
  ChangePart(index, oldX, oldY, turns);
  // The turn has moved the reference point off its old offset, so the place is snapped again.
  Length x = part.X, y = part.Y;
  SnapToGrid(part, x, y);
  const bool isLegal = IsLegal(part, x, y, part.Width, part.Height);
  if (isLegal) ChangePart(index, x, y, 0);
  // turns and 4 - turns add up to a full circle, which restores the part.
  if (!isLegal || !Accepts(cost_.Total() - before)) ChangePart(index, oldX, oldY, 4 - turns);
  return true;
}

bool StatisticalPlacer::TryMove() {
  for (int tries = 0; tries < 2000; ++tries) {
    const int part = Random(int(parts_.size()));
    if (!parts_[part].IsMovable) continue;
    const double kind = Uniform();
    // About 60% shifts, 30% swaps and 10% turns; without turning, swaps take the 40%. After a
    // failed try another part and kind are drawn.
    if (kind > 0.4 ? Shift(part) : kind > 0.1 || !mayTurn_ ? Swap(part) : Turn(part, 1 + Random(3))) return true;
  }
  return false;
}

bool StatisticalPlacer::RunLevel(const std::function<bool()>& afterMove) {
  // With 20 parts a level ends after 2001 moves or 201 accepted ones, whichever comes first.
  const long most = 100 * long(parts_.size()), mostAccepted = 10 * long(parts_.size());
  counts_.LevelMoves = counts_.LevelAccepted = 0;
  while (counts_.LevelMoves <= most && counts_.LevelAccepted <= mostAccepted) {
    wasAccepted_ = false;
    // With no move to be found the level just ends, unless afterMove stops the whole run.
    if (!TryMove()) return afterMove();
    ++counts_.Moves;
    ++counts_.LevelMoves;
    counts_.Accepted += wasAccepted_;
    counts_.LevelAccepted += wasAccepted_;
    if ((counts_.Moves & 15) == 0 && !afterMove()) return false;
  }
  return true;
}

int StatisticalPlacer::CountOverlaps() const { return int(std::lround(cost_.Crowding / crowdingWeight)); }

// A board with few parts is soon done, and what comes out differs much: the best of several runs counts.
bool StatisticalPlacer::Run(const std::function<bool()>& afterMove) {
  start_ = parts_;
  best_.clear();
  double least = 0;
  done_ = 0;
  // Up to 25 parts get four runs, 30 get three, 50 two and more than 50 one. There must be a part,
  // which a true answer from Build ensures.
  const int runs = std::clamp(100 / int(parts_.size()), 1, 4);
  for (int run = 0; run < runs; ++run) {
    parts_ = start_;
    MeasureAll();
    if (!RunOnce(afterMove, annealingShare / runs)) return false;
    // RunOnce ends with MeasureAll, so totals are compared without rounding errors from the moves.
    if (!best_.empty() && cost_.Total() >= least) continue;
    best_ = parts_;
    least = cost_.Total();
  }
  parts_ = best_;
  // Cost and boxes still belong to the last run, which need not be the best.
  MeasureAll();
  if (!Refine(afterMove, true)) return false;
  done_ = 1;
  return true;
}

bool StatisticalPlacer::RunOnce(const std::function<bool()>& afterMove, double share) {
  temperature_ = startTemperature;
  window_ = 1;
  for (int level = 0; level < levels; ++level) {
    if (!RunLevel(afterMove)) return false;
    done_ += share / levels;
    temperature_ *= coolingFactor;
    // The reach of shifts shrinks with the logarithm: at 1000 it is (3 / 5) squared, 0.36 of the
    // area's side.
    const double scale = std::max(std::log10(temperature_) / std::log10(startTemperature), 0.0);
    window_ = scale * scale;
    MeasureAll();  // rounding errors don't add up
  }
  return true;
}

bool StatisticalPlacer::Reoptimize(const std::function<bool()>& afterMove) { return Refine(afterMove, false); }

// Hands the parts over as units, given by their reference points, and takes them back through
// ChangePart after each step, so afterMove sees places and cost that agree.
bool StatisticalPlacer::Refine(const std::function<bool()>& afterMove, bool farAround) {
  std::vector<PlacedUnit> units = units_;
  for (std::size_t n = 0; n < parts_.size(); ++n) {
    const Part& part = parts_[n];
    units[n].At = {part.X + part.RefDX, part.Y + part.RefDY};
    units[n].Turn = part.QuarterTurns;
    if (part.IsBypassCap) units[n].Leader = part.Leader;
  }
  const auto take = [&] {
    for (int n = 0; n < int(units.size()); ++n) {
      const PlacedUnit& unit = units[n];
      Part& part = parts_[n];
      part.HasPlace = unit.HasPlace;
      // Adding 4 avoids a negative remainder: from 3 to 0 is (0 - 3 + 4) % 4 = 1 turn. It must
      // precede the shift, because turning changes RefDX and RefDY.
      if (const int turns = (unit.Turn - part.QuarterTurns + 4) % 4) ChangePart(n, part.X, part.Y, turns);
      const Length x = unit.At.X - part.RefDX, y = unit.At.Y - part.RefDY;
      if (x != part.X || y != part.Y) ChangePart(n, x, y, 0);
    }
  };
  bool goesOn = true;
  const PlacementTask task{keepouts_,      area_,         grid_,      mayTurn_, texts_, CountRoutingLayers(),
                           GetLaneWidth(), GetViaWidth(), freeTexts_, seed_};
  const auto afterStep = [&] {
    take();
    ++counts_.Moves;
    return goesOn = afterMove();
  };
  if (farAround)
    RefinePlacement(units, task, [&](double done) {
      // Goes on where annealing ended: half of the refinement is 0.1 + 0.9 * 0.5 = 0.55.
      done_ = annealingShare + (1 - annealingShare) * done;
      return afterStep();
    });
  else
    ImprovePlacement(units, task, afterStep);
  // Done after a stop as well, so parts_ holds the last state of the units.
  take();
  MeasureAll();
  return goesOn;
}

// Adds how far the board was shifted since Build: 1000 + 50 with a shift of 200 then and 500 now
// gives 1350.
WorldPoint StatisticalPlacer::PlaceOf(const Part& part) const {
  const WorldPoint now = CurrentBoard->Shift;
  return {HoldToBoard(double(part.X) + part.RefDX + now.X - shift_.X),
          HoldToBoard(double(part.Y) + part.RefDY + now.Y - shift_.Y)};
}

int StatisticalPlacer::TurnsLeft(const Part& part, const Component* component) {
  // Reads the turns already made from the board's rotation, counted the other way round on the
  // bottom. With 3 wanted and 90 degrees done, 2 are left on top and 0 on the bottom.
  const int done = int(std::lround((component->Rotation - part.Rotation) / 90)) * (part.IsOnTop ? 1 : -1);
  return ((part.QuarterTurns - done) % 4 + 4) % 4;
}

}  // namespace kdx
