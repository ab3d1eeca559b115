// layer_colours.cpp: the colours of the layers with their start values.
#include "view/layer_colours.h"

#include <algorithm>

#include "common/options.h"

namespace kdx {
namespace {

// No two of them are alike: a person tells every layer from every other, and each mark from all layers.
constexpr std::array<Colour, displayLayerCount> defaultColours = {
    0x0000FF,                                                              // Top Layer
    0x004090, 0x008000, 0x20C0B0, 0x605020, 0xFFFF00, 0x502090, 0xB070D0,  // Mid Layers 1 to 7
    0x40A070, 0x50D0FF, 0x0080FF, 0x90C0FF, 0x705070, 0xB0B000, 0xFFB060,  // Mid Layers 8 to 14
    0xFF0000,                                                              // Bottom Layer
    0x00FFFF, 0x008080,                                                    // overlays
    0x707090, 0x4040B0,                                                    // paste masks
    0x800080, 0xD050A0,                                                    // solder masks
    0x206050, 0x204050, 0x9000D0, 0xA08040,                                // internal planes
    0x5070C0,                                                              // Drill Guide
    0xFF00FF,                                                              // Keep Out Layer
    0xFF90D0, 0xFF6050, 0x608060, 0x0080B0,                                // mechanical layers
    0x6040FF,                                                              // Drill Drawing
    0x909090,                                                              // Multi-Layer
    0x000000,                                                              // background
    0x808000,                                                              // connections
    0x00FF00,                                                              // rule errors
    0xFFFFFF,                                                              // selection
    0x585858, 0x805040,                                                    // visible grids
    0x800000, 0x000080,                                                    // pad and via holes
};

std::array<Colour, displayLayerCount> layerColours = defaultColours;

std::array<Colour, 36> FirstCustomColours() {
  std::array<Colour, 36> colours;
  std::copy_n(defaultColours.begin(), colours.size(), colours.begin());
  return colours;
}

}  // namespace

std::array<Colour, 36> CustomColours = FirstCustomColours();

Colour GetLayerColour(int layer) { return layer >= 1 && layer <= displayLayerCount ? layerColours[layer - 1] : 0; }

void SetLayerColour(int layer, Colour colour) {
  if (layer >= 1 && layer <= displayLayerCount) layerColours[layer - 1] = colour;
}

}  // namespace kdx
