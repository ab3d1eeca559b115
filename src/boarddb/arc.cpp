// arc.cpp: the accessors of arcs.
#include "boarddb/arc.h"

#include "geometry/angles.h"

namespace kdx {

void CompleteCircle(Arc& arc) {
  // An end of 0 is taken as the end of the turn, so 90 to 0 becomes 90 to 360. Angles of 45 and
  // 405 have the same direction and become 0 to 360.
  if (arc.EndAngle == 0) arc.EndAngle = 360;
  if (NormaliseAngle(arc.StartAngle) != NormaliseAngle(arc.EndAngle)) return;
  arc.StartAngle = 0;
  arc.EndAngle = 360;
}

void NormalizeArcAngles(Arc* arc) {
  if (!arc) return;
  arc->StartAngle = NormaliseAngle(arc->StartAngle);
  arc->EndAngle = NormaliseAngle(arc->EndAngle);
  // The sum is made in 64 bits, so that a centre near the limit of Length cannot overflow before
  // ToLength converts it. With the centre at Y 1000, a radius of 500 and a start of 90 degrees,
  // StartY is 1500.
  const auto place = [](Length centre, Real offset) { return ToLength(std::int64_t{centre} + ToLength(offset)); };
  arc->StartX = place(arc->X, CosDegrees(arc->StartAngle) * arc->Radius);
  arc->StartY = place(arc->Y, SinDegrees(arc->StartAngle) * arc->Radius);
  arc->EndX = place(arc->X, CosDegrees(arc->EndAngle) * arc->Radius);
  arc->EndY = place(arc->Y, SinDegrees(arc->EndAngle) * arc->Radius);
  ShapeChanged(arc);
}

// Computes the end points anew in a copy, so it does not depend on the stored ones and leaves the
// arc as it is.
ArcGeometry GeometryOf(const Arc& arc) {
  ArcGeometry geometry{Real(arc.X), Real(arc.Y), Real(arc.Radius), arc.StartAngle, arc.EndAngle};
  ComputeArcEndPoints(geometry);
  return geometry;
}

}  // namespace kdx
