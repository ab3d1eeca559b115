// fills.cpp: turns tracks into fills. Vertical tracks are looked at with X and Y exchanged.
#include "pour/fills.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <functional>
#include <tuple>
#include <utility>

#include "common/progress.h"
#include "pour/pieces.h"

namespace kdx {

namespace {

// Turns tracks that run exactly along one axis into rectangles and joins these into larger ones.
// Each track first becomes a box, or the clear parts of one; then the gaps between neighbouring
// hatch lines are filled, boxes of equal X extent are joined upwards, and boxes of equal Y extent
// sideways. The stages share one list of fills and depend on that order. Finish hands the list
// over, after which the object is spent.
void Transpose(Fill& fill) {
  std::swap(fill.X1, fill.Y1);
  std::swap(fill.X2, fill.Y2);
}

// Copper that may become one fill.
auto KindOf(const Fill& fill) {
  // Pointers are turned into numbers because the tuples get sorted, and < between unrelated
  // pointers has no specified order.
  return std::tuple(fill.Layer, reinterpret_cast<std::uintptr_t>(fill.Net),
                    reinterpret_cast<std::uintptr_t>(fill.Polygon));
}

// Inside, X runs along the lines and X1 is not above X2. The rules are held by reference and must
// outlive the object.
class Conversion {
 public:
  Conversion(const HatchRules& rules, bool vertical) : rules_(rules), vertical_(vertical) {}

  void TakeTracks(std::span<const Track> tracks);
  void CloseGaps();
  void Merge(Length Fill::*first1, Length Fill::*first2, Length Fill::*second1, Length Fill::*second2);
  std::vector<Fill> Finish();

 private:
  bool IsBlocked(Fill fill, const Net* passedOver) const;
  void AddClear(const Fill& fill, Length shortest, const Net* passedOver);
  void CloseGap(const Fill& lower, const Fill& upper);
  Length ReachBeyondEnd(Length difference, Length width) const;

  const HatchRules& rules_;
  const bool vertical_;
  std::vector<Fill> fills_;
};

bool Conversion::IsBlocked(Fill fill, const Net* passedOver) const {
  if (!rules_.Obstacles) return false;
  // The obstacles lie in board coordinates, so the copy is turned back before the test.
  if (vertical_) Transpose(fill);
  return rules_.Obstacles->IsBlocked(fill, passedOver);
}

// Of a fill that comes too near to something, the parts that don't.
void Conversion::AddClear(const Fill& fill, Length shortest, const Net* passedOver) {
  PumpMessages();
  const Length length = fill.X2 - fill.X1;
  if (length < textFileStep) return;  // it would be none when it is read again
  if (OperationAborted) return;
  if (!IsBlocked(fill, passedOver)) {
    fills_.push_back(fill);
    return;
  }
  // Halving stops before a part gets shorter than `shortest`: with 50, a blocked fill 100 long is
  // tried as two of 50, and a blocked one of 50 is dropped.
  if (length / 2 < shortest) return;
  Fill left = fill, right = fill;
  left.X2 = right.X1 = fill.X1 + length / 2;
  AddClear(left, shortest, passedOver);
  AddClear(right, shortest, passedOver);
}

void Conversion::TakeTracks(std::span<const Track> tracks) {
  for (const Track& track : tracks) {
    if (vertical_ ? track.X1 != track.X2 : track.Y1 != track.Y2) continue;
    Fill fill;
    fill.Layer = track.Layer;
    fill.Net = track.Net;
    fill.Polygon = track.Polygon;
    fill.X1 = track.X1;
    fill.Y1 = track.Y1;
    fill.X2 = track.X2;
    fill.Y2 = track.Y2;
    if (vertical_) Transpose(fill);
    if (fill.X1 > fill.X2) std::swap(fill.X1, fill.X2);
    // Done after the exchange, so the width lies across the line in both directions. Halves are
    // rounded down: 25 wide gives 12 to each side.
    fill.Y1 -= track.Width / 2;
    fill.Y2 += track.Width / 2;
    AddClear(fill, std::max(track.Width / 4, 1), fill.Net);  // a spoke may reach its pad
  }
}

// Where one of the lines ends earlier, a border runs aslant from end to end: the gap is closed as far as the width of
// that border reaches between the lines.
Length Conversion::ReachBeyondEnd(Length difference, Length width) const {
  // For a difference of 100, a grid of 100 and a width of 20 the slope is 1 and the reach 20 * 0.5
  // * (1 + 1.414), about 24.
  const Real slope = Real(difference) / rules_.Grid;
  if (slope > 2) return 0;  // the lines end at different things
  return std::min(difference, ToLength(width * 0.5 * (slope + std::sqrt(1 + slope * slope))));
}

void Conversion::CloseGap(const Fill& lower, const Fill& upper) {
  const Length width = lower.Y2 - lower.Y1;
  Fill gap = lower;
  gap.X1 = std::max(lower.X1, upper.X1) - ReachBeyondEnd(std::abs(lower.X1 - upper.X1), width);
  gap.X2 = std::min(lower.X2, upper.X2) + ReachBeyondEnd(std::abs(lower.X2 - upper.X2), width);
  if (lower.Y2 >= upper.Y1) return;
  // At least textFileStep high; a narrower gap starts inside the lower line.
  gap.Y1 = std::min(lower.Y2, upper.Y1 - textFileStep);
  gap.Y2 = upper.Y1;
  AddClear(gap, std::max(width / 4, 1), nullptr);
}

// Between lines that lie one grid apart. Both lines are walked from left to right.
void Conversion::CloseGaps() {
  // A copy, because CloseGap adds to fills_ while the lines are walked.
  std::vector<Fill> lines = fills_;
  const auto place = [](const Fill& fill) { return std::tuple(KindOf(fill), fill.Y1, fill.X1); };
  std::sort(lines.begin(), lines.end(), [&](const Fill& a, const Fill& b) { return place(a) < place(b); });
  std::size_t upper = 0;
  for (const Fill& lower : lines) {
    const auto start = std::tuple(KindOf(lower), ToLength(std::int64_t{lower.Y1} + rules_.Grid));
    const auto lineOf = [](const Fill& fill) { return std::tuple(KindOf(fill), fill.Y1); };
    while (upper < lines.size() &&
           (lineOf(lines[upper]) < start || (lineOf(lines[upper]) == start && lines[upper].X2 <= lower.X1)))
      ++upper;
    // `upper` stays where it is, as a neighbour can reach over several lower lines: one from 50 to
    // 250 closes gaps with both 0 to 100 and 200 to 300.
    for (std::size_t i = upper; i < lines.size() && lineOf(lines[i]) == start && lines[i].X1 < lower.X2; ++i)
      CloseGap(lower, lines[i]);
  }
}

// Joins fills that touch and have the same first sides.
void Conversion::Merge(Length Fill::*first1, Length Fill::*first2, Length Fill::*second1, Length Fill::*second2) {
  const auto sides = [=](const Fill& fill) { return std::tuple(KindOf(fill), fill.*first1, fill.*first2); };
  std::sort(fills_.begin(), fills_.end(), [&](const Fill& a, const Fill& b) {
    return std::tuple(sides(a), a.*second1) < std::tuple(sides(b), b.*second1);
  });
  std::vector<Fill> merged;
  for (const Fill& fill : fills_) {
    // Touching is enough, and the larger end wins: 0 to 40, 10 to 20 and 40 to 90 become 0 to 90.
    if (!merged.empty() && sides(merged.back()) == sides(fill) && fill.*second1 <= merged.back().*second2)
      merged.back().*second2 = std::max(merged.back().*second2, fill.*second2);
    else
      merged.push_back(fill);
  }
  fills_ = std::move(merged);
}

std::vector<Fill> Conversion::Finish() {
  if (vertical_) std::for_each(fills_.begin(), fills_.end(), Transpose);
  return std::move(fills_);
}

std::vector<Fill> Convert(std::span<const Track> tracks, const HatchRules& rules, bool vertical) {
  const ProgressPhase phase(vertical ? "Converting vertical tracks to fills" : "Converting horizontal tracks to fills",
                            5);
  Conversion conversion(rules, vertical);
  const std::function<void()> stages[] = {
      [&] { conversion.TakeTracks(tracks); },
      [&] {
        // ReachBeyondEnd divides by the grid.
        if (rules.Grid > 0) conversion.CloseGaps();
      },
      [&] { conversion.Merge(&Fill::X1, &Fill::X2, &Fill::Y1, &Fill::Y2); },
      [&] { conversion.Merge(&Fill::Y1, &Fill::Y2, &Fill::X1, &Fill::X2); },
  };
  for (const auto& stage : stages) {
    StepProgress();
    // Drops the partial list that an abort in one of the first two stages leaves.
    if (OperationAborted) return {};
    stage();
  }
  return conversion.Finish();
}

}  // namespace

std::vector<Fill> ConvertHorizontalTracks(std::span<const Track> tracks, const HatchRules& rules) {
  return Convert(tracks, rules, false);
}

std::vector<Fill> ConvertVerticalTracks(std::span<const Track> tracks, const HatchRules& rules) {
  return Convert(tracks, rules, true);
}

}  // namespace kdx
