// cluster_placer.h: places the components of the board by rules: small parts around the large ones that they belong to,
// then each group where its connections are shortest.
#pragma once

#include <optional>
#include <string>
#include <vector>

namespace kdx {

// Inside the outline on the keep-out layer, by the placement settings of the board, whose grid it lies on meanwhile.
// Locked components stay, and what fits nowhere ends above the board. One step of the history; nothing has changed
// after an abort. Answers the designators of what fits nowhere; nothing when there is nothing to place or no outline,
// which is said, and after an abort. Placements with the same seed are the same.
std::optional<std::vector<std::string>> RunClusterPlacer(unsigned seed = 0);

}  // namespace kdx
