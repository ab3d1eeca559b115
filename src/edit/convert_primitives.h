// convert_primitives.h: vias become free pads, free pads become vias, and components fall apart into their primitives.
#pragma once

namespace kdx {

void ConvertViasToPadsCommand();  // the selected ones through the board
void ConvertPadsToViasCommand();  // the selected ones on all layers
void UngroupComponentsCommand();  // asks for components until Escape

}  // namespace kdx
