// place_arcs.h: placing arcs with the mouse: first centre and radius, then the angles.
#pragma once

namespace kdx {

enum class ArcStart { Centre = 1, Edge };

// The arc begins at the location: with its centre, or with a point on it.
void PlaceArc(ArcStart start);

void PlaceArcsByCenterCommand();  // until Escape
void PlaceArcsByEdgeCommand();
void PlaceArcByCenterCommand();
void PlaceArcByEdgeCommand();

}  // namespace kdx
