// cluster_placer.h: places the components of the board by rules: small parts around the large ones that they belong to,
// then each group where its connections are shortest.
#pragma once

namespace kdx {

// Inside the outline on the keep-out layer, by the placement settings of the board, whose grid it lies on meanwhile.
// Locked components stay, and what fits nowhere ends above the board. One step of the history; nothing has changed
// after an abort. False when there is nothing to place or no outline, which is said.
bool RunClusterPlacer();

}  // namespace kdx
