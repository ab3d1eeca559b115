// layer_steps.h: walks the current layer through the layers, and brings its objects to the front.
#pragma once

namespace kdx {

// To the next or previous visible layer. While at most one layer is shown, the new one takes its place.
void NextLayer();
void PreviousLayer();
void NextSignalLayer();

// Draws the objects of the current layer over all others.
void RedrawCurrentLayer();
void RedrawCurrentLayerIfWanted();  // when the user wants that after every change of the layer

// Makes a layer current, which puts it on top and can change what pads and vias show: the view is painted again when
// the program is idle.
void ChangeCurrentLayer(int layer);

// The objects of a layer that comes or goes appear or vanish when the program is idle.
void ShowLayer(int layer);
void HideLayer(int layer);

// At most one layer is shown, not counting the mechanical layers and Multi-Layer.
bool IsSingleLayerView();
// Shows the current layer, and the others only as far as they go with it. Draws nothing.
void ShowCurrentLayerAlone();

}  // namespace kdx
