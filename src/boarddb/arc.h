// arc.h: the accessors of arcs.
#pragma once

#include "boarddb/connection.h"
#include "boarddb/primitive.h"
#include "geometry/arcs.h"

namespace kdx {

inline constexpr Length maxArcRadius = 160'000'000;  // larger ones don't come back from a file

inline void SetArcConnection(Arc* arc, Connection* connection) { SetCopperConnection(arc, connection); }

// Two angles in the same direction, such as -90 and 270, make a full circle.
void CompleteCircle(Arc& arc);

// Brings the angles into [0, 360] and the end points up to date. Whoever changes an arc on the board runs it.
void NormalizeArcAngles(Arc* arc);

ArcGeometry GeometryOf(const Arc& arc);  // with its end points

}  // namespace kdx
