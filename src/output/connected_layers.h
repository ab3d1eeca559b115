// connected_layers.h: on which signal layers pads and vias are joined to copper.
#pragma once

#include "boarddb/records.h"

namespace kdx {

// Sets the layer marks of every pad and via: the outer layers always, an inner one where a track, arc, fill or text
// touches it. False, and nothing to go by, after an abort.
bool MarkConnectedLayers();

// These need a spatial index.
void MarkPadLayers(Pad* pad);
void MarkViaLayers(Via* via);

}  // namespace kdx
