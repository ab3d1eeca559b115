// angles.h: directions and turns. Angles are degrees, counter-clockwise from the positive X axis with Y up.
#pragma once

#include "geometry/types.h"

namespace kdx {

constexpr Real DegreesToRadians(Real degrees) { return degrees * 0.017453292519943295; }
constexpr Real RadiansToDegrees(Real radians) { return radians * 57.29577951308232; }
Real CosDegrees(Real degrees);
Real SinDegrees(Real degrees);

// The same direction in [0, 360]. 360 stays 360, so that an arc from 0 to 360 is a full circle;
// an angle that is not finite becomes 0.
Real NormaliseAngle(Real angle);
Real NormaliseTurn(Real angle);  // the same in [0, 360)

// How far it is counter-clockwise from one direction to another, in (0, 360].
Real SweepBetween(Real start, Real end);

// 1 to 4; 360 belongs to quadrant 4.
int QuadrantOfAngle(Real angle);

// The direction in [0, 360) of (x, y) seen from the centre; 270 for the centre itself.
Real AngleOfPoint(Real x, Real y, Real centreX, Real centreY);

// Whether `angle` lies in the range that runs counter-clockwise from `start` to `end`, with a margin of 0.001 degrees.
// All three are normalised; equal ends are a single direction.
bool AngleInArcRange(Real start, Real end, Real angle);

// (x, y) mirrored (x := -x) and turned about the origin. Quarter turns are exact.
WorldPoint MirrorThenRotatePoint(Length x, Length y, Real angle, bool mirror);

}  // namespace kdx
