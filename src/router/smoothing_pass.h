// smoothing_pass.h: routes what is routed once more, with dearer vias and bends.
#pragma once

namespace kdx {

void RunSmoothingPass();
// Between the smoothing runs: what is still open. `isGridFine`: finer than the route grid.
void RouteRemaining(bool isGridFine);

}  // namespace kdx
