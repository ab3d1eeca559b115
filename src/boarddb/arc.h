// arc.h: the accessors of arcs.
#pragma once

#include "boarddb/connection.h"
#include "boarddb/primitive.h"
#include "geometry/arcs.h"

namespace kdx {

inline constexpr Length maxArcRadius = 160'000'000;  // larger ones don't come back from a file

inline Length GetArcX(const Arc* arc) { return FieldOf(arc, &Arc::X); }
inline Length GetArcY(const Arc* arc) { return FieldOf(arc, &Arc::Y); }
inline Length GetArcRadius(const Arc* arc) { return FieldOf(arc, &Arc::Radius); }
inline Length GetArcWidth(const Arc* arc) { return FieldOf(arc, &Arc::Width); }
inline void SetArcX(Arc* arc, Length value) { SetShapeField(arc, &Arc::X, value); }
inline void SetArcY(Arc* arc, Length value) { SetShapeField(arc, &Arc::Y, value); }
inline void SetArcRadius(Arc* arc, Length value) { SetShapeField(arc, &Arc::Radius, value); }
inline void SetArcWidth(Arc* arc, Length value) { SetShapeField(arc, &Arc::Width, value); }
inline Real GetArcStartAngle(const Arc* arc) { return FieldOf(arc, &Arc::StartAngle); }
inline Real GetArcEndAngle(const Arc* arc) { return FieldOf(arc, &Arc::EndAngle); }
inline void SetArcStartAngle(Arc* arc, Real value) { SetShapeField(arc, &Arc::StartAngle, value); }
inline void SetArcEndAngle(Arc* arc, Real value) { SetShapeField(arc, &Arc::EndAngle, value); }
inline int GetArcLayer(const Arc* arc) { return FieldOf(arc, &Arc::Layer); }
inline void SetArcLayer(Arc* arc, int layer) { SetPrimitiveLayer(arc, layer); }
inline Connection* GetArcConnection(const Arc* arc) { return FieldOf(arc, &Arc::Connection); }
inline void SetArcConnection(Arc* arc, Connection* connection) { SetCopperConnection(arc, connection); }
bool IsArcOfConnection(const Arc* arc, const Connection* connection);
inline Polygon* GetArcPolygon(const Arc* arc) { return FieldOf(arc, &Arc::Polygon); }
inline void SetArcPolygon(Arc* arc, Polygon* polygon) { SetField(arc, &Arc::Polygon, polygon); }

// Brings the angles into [0, 360] and the end points up to date. Whoever changes an arc on the board runs it.
void NormalizeArcAngles(Arc* arc);

ArcGeometry GeometryOf(const Arc& arc);  // with its end points

Arc CopyArc(const Arc* arc);
void StoreArc(Arc* arc, const Arc& image);

}  // namespace kdx
