// smoothing_pass.h: routes what is routed once more, with dearer vias and bends.
#pragma once

namespace kdx {

void RunSmoothingPass();  // the last run also tries what is still open

}  // namespace kdx
