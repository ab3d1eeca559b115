// angles.cpp: directions and turns.
#include "geometry/angles.h"

#include <cmath>

#include "geometry/distances.h"

namespace kdx {

// Brings angles into one range, measures directions and sweeps, and turns points about the origin.
// NormaliseTurn and QuadrantOfAngle build on NormaliseAngle and differ in what they make of 360.
// AngleInArcRange and MirrorThenRotatePoint take their angles as they are, so a turn of 450 misses
// the exact branch for 90 unless the caller normalises it first.
Real CosDegrees(Real degrees) { return std::cos(DegreesToRadians(degrees)); }
Real SinDegrees(Real degrees) { return std::sin(DegreesToRadians(degrees)); }

Real NormaliseAngle(Real angle) {
  if (!std::isfinite(angle)) return 0;
  // Up to 720, whole turns are subtracted, so 720 ends as 360, while fmod makes 1080 a 0.
  if (angle > 720 || angle < 0) angle = std::fmod(angle, 360);
  while (angle > 360) angle -= 360;                  // twice at most
  return angle < 0 ? angle + 360 : std::abs(angle);  // a whole turn backwards leaves -0
}

Real NormaliseTurn(Real angle) {
  const Real turn = NormaliseAngle(angle);
  return turn == 360 ? 0 : turn;
}

Real SweepBetween(Real start, Real end) {
  // From 350 to 10 gives -340, hence 20. Equal directions give a whole turn.
  const Real sweep = std::fmod(end - start, 360);
  return sweep <= 0 ? sweep + 360 : sweep;
}

int QuadrantOfAngle(Real angle) {
  angle = NormaliseAngle(angle);
  return angle == 360 ? 4 : static_cast<int>(angle / 90) + 1;
}

Real AngleOfPoint(Real x, Real y, Real centreX, Real centreY) {
  const Real dx = x - centreX, dy = y - centreY;
  if (dx == 0) return dy > 0 ? 90 : 270;
  // The angle to the X axis, 0 to 90, which the signs then place: (-1, 1) has 45 and becomes 135.
  const Real steep = std::abs(RadiansToDegrees(std::atan(dy / dx)));
  if (dx < 0) return dy < 0 ? 180 + steep : 180 - steep;
  const Real angle = dy < 0 ? 360 - steep : steep;
  return angle == 360 ? 0 : angle;
}

bool AngleInArcRange(Real start, Real end, Real angle) {
  if (angle == start || angle == end) return true;
  const bool afterStart = angle >= start - tolerance, beforeEnd = angle <= end + tolerance;
  // A range from 350 to 10 passes 0, so meeting either bound is enough.
  return start <= end ? afterStart && beforeEnd : afterStart || beforeEnd;
}

namespace {

WorldPoint Rotate(Length x, Length y, Real angle) {
  const auto negative = [](Length value) { return ToLength(-std::int64_t{value}); };
  if (angle == 0) return {x, y};
  if (angle == 90) return {negative(y), x};
  if (angle == 180) return {negative(x), negative(y)};
  if (angle == 270) return {y, negative(x)};
  const Real c = CosDegrees(angle), s = SinDegrees(angle);
  return {ToLength(x * c - y * s), ToLength(x * s + y * c)};
}

}  // namespace

WorldPoint MirrorThenRotatePoint(Length x, Length y, Real angle, bool mirror) {
  return Rotate(mirror ? ToLength(-std::int64_t{x}) : x, y, angle);
}

}  // namespace kdx
