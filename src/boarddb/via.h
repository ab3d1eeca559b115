// via.h: the accessors of vias. A change of place needs ReaddVia (lists.h).
#pragma once

#include "boarddb/connection.h"
#include "boarddb/primitive.h"

namespace kdx {

inline void SetViaX(Via* via, Length value) { SetShapeField(via, &Via::X, value); }
inline void SetViaY(Via* via, Length value) { SetShapeField(via, &Via::Y, value); }
inline void SetViaDiameter(Via* via, Length value) { SetShapeField(via, &Via::Diameter, value); }
inline void SetViaHoleSize(Via* via, Length value) { SetShapeField(via, &Via::HoleSize, value); }
inline void SetViaConnection(Via* via, Connection* connection) { SetCopperConnection(via, connection); }

// Drill pair 0 is a hole through the board, pair k = 1..8 one between the layers 2k - 1 and 2k.
int DrillPairFirstLayer(int pair);
int DrillPairLastLayer(int pair);
inline int GetViaDrillPair(const Via* via) { return FieldOf(via, &Via::DrillPair); }
inline bool IsBlindVia(const Via* via) { return GetViaDrillPair(via) != 0; }
inline void MakeViaThroughHole(Via* via) { SetField(via, &Via::DrillPair, 0); }
void SetViaLayerPair(Via* via, int layerA, int layerB);  // through the board when these are no pair
void SetViaDrillPairOfLayer(Via* via, int layer);        // the pair that holds a signal layer, else through the board
int GetViaFirstLayer(const Via* via);
int GetViaLastLayer(const Via* via);
bool IsViaOnPairLayer(const Via* via, int layer);  // a through via: on layer 34 only
Length GetViaSizeOnLayer(const Via* via, int layer);

}  // namespace kdx
