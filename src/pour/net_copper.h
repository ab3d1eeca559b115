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

// Keeps what a pad of the net reaches through touching pieces. Spokes stay, whatever they reach.
void RemoveDeadCopper(PourPieces& copper, std::vector<Track>& spokes, const PourObstacles& obstacles, const Net* net,
                      int layer);

}  // namespace kdx
