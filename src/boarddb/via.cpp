// via.cpp: the accessors of vias.
#include "boarddb/via.h"

#include <algorithm>

namespace kdx {

// Pair 3 starts at layer 5 and ends at layer 6. Pairs 0 and 1 both start at the top, and a number
// out of range gives the whole board.
int DrillPairFirstLayer(int pair) { return pair >= 2 && pair <= 8 ? 2 * pair - 1 : TopLayer; }
int DrillPairLastLayer(int pair) { return pair >= 1 && pair <= 7 ? 2 * pair : BottomLayer; }
int GetViaFirstLayer(const Via* via) { return DrillPairFirstLayer(GetViaDrillPair(via)); }
int GetViaLastLayer(const Via* via) { return DrillPairLastLayer(GetViaDrillPair(via)); }

void SetViaLayerPair(Via* via, int layerA, int layerB) {
  const int lower = std::min(layerA, layerB), upper = std::max(layerA, layerB);
  // The order of the two doesn't matter: 6 and 5 give pair 3. Layers 6 and 7 are neighbours but
  // start at an even one, so they give 0.
  const bool isPair = IsSignalLayer(lower) && lower % 2 == 1 && upper == lower + 1;
  SetField(via, &Via::DrillPair, isPair ? upper / 2 : 0);
}

void SetViaDrillPairOfLayer(Via* via, int layer) {
  // Layers 5 and 6 both give 3, as the division drops the remainder.
  SetField(via, &Via::DrillPair, IsSignalLayer(layer) ? (layer + 1) / 2 : 0);
}

bool IsViaOnPairLayer(const Via* via, int layer) {
  if (!via) return false;
  return layer == MultiLayer || (IsBlindVia(via) && layer >= GetViaFirstLayer(via) && layer <= GetViaLastLayer(via));
}

Length GetViaSizeOnLayer(const Via* via, int layer) {
  if (!via) return 0;
  // The margin counts on both sides: a hole of 30 with a clearance of 10 gives 50.
  const auto larger = [](std::int64_t size, std::int64_t margin) { return ToLength(size + 2 * margin); };
  if (IsSignalLayer(layer)) return layer >= GetViaFirstLayer(via) && layer <= GetViaLastLayer(via) ? via->Diameter : 0;
  if (IsPlaneLayer(layer)) return via->HoleSize ? larger(via->HoleSize, via->PlaneClearance) : 0;
  switch (layer) {
    // The mask opens only on a side that the via reaches.
    case TopSolderLayer: return GetViaFirstLayer(via) == TopLayer ? larger(via->Diameter, via->SolderMaskExpansion) : 0;
    case BottomSolderLayer:
      return GetViaLastLayer(via) == BottomLayer ? larger(via->Diameter, via->SolderMaskExpansion) : 0;
    case DrillGuideLayer:
    case DrillDrawingLayer: return via->HoleSize;
    case MultiLayer: return via->Diameter;
    default: return 0;
  }
}

}  // namespace kdx
