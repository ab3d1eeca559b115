// arcs.h: circular arcs: their ends, boxes and distances, and where they meet segments and each other.
#pragma once

#include "geometry/angles.h"
#include "geometry/intersections.h"

namespace kdx {

// Runs counter-clockwise from StartAngle to EndAngle, through 0 when EndAngle < StartAngle.
// 0 to 360 is a full circle; equal angles are a single point.
struct ArcGeometry {
  Real CenterX = 0, CenterY = 0, Radius = 0;
  Real StartAngle = 0, EndAngle = 0;
  Real StartX = 0, StartY = 0, EndX = 0, EndY = 0;  // set by ComputeArcEndPoints
};

// Exact at the quarter turns.
Point PointOnCircle(Real centreX, Real centreY, Real radius, Real angle);

// Normalises the angles of `arc` and sets its end points.
void ComputeArcEndPoints(ArcGeometry& arc);

// The box of the arc's centre line.
RealBox ArcBoundingBox(ArcGeometry arc);
RealBox GetArcBoundingBox(Real centreX, Real centreY, Real radius, Real start, Real end);

// Distances to the centre line; beyond the arc's angles to the nearer end.
Real PointToArcDistance(Real px, Real py, const ArcGeometry& arc);
Real SegmentToArcDistance(const Segment& segment, const ArcGeometry& arc);
Real ArcToArcDistance(const ArcGeometry& a, const ArcGeometry& b);

Intersections ArcSegmentIntersections(const ArcGeometry& arc, const Segment& segment);

// Both arcs must have normalised angles; the boxes contain them.
Intersections ArcArcIntersections(const ArcGeometry& a, const ArcGeometry& b, const RealBox& boxA, const RealBox& boxB);

}  // namespace kdx
