// net_copper.h: joins a pour to the pads of its net, and takes away what stays cut off from them.
#pragma once

#include "pour/obstacles.h"
#include "pour/outline.h"
#include "pour/pieces.h"
#include "pour/surrounds.h"

namespace kdx {

// Up to four spokes for each pad of the net inside the outline, from its middle to the ring around it.
std::vector<Track> MakeSpokes(const PourObstacles& obstacles, const PourOutline& outline, const Net* net,
                              const RingStyle& style);

// The copper of the net on the layer, vias among it, that pads of the net reach without that of the polygon.
HitList FindLiveCopper(Net* net, int layer, const Polygon* polygon);

// Keeps what touches the pads of the net or its live copper, piece after piece. Spokes stay, whatever they reach.
void RemoveDeadCopper(PourPieces& copper, std::vector<Track>& spokes, const PourObstacles& obstacles, const Net* net,
                      int layer, const HitList& live);

}  // namespace kdx
