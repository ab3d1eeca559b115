// smoothing_pass.h: routes what is routed once more, with dearer vias and bends.
#pragma once

namespace kdx {

void RunSmoothingPass();  // net by net; also tries what is open

}  // namespace kdx
