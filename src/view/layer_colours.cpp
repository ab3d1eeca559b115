// layer_colours.cpp: the colours of the layers with their start values.
#include "view/layer_colours.h"

#include <algorithm>

#include "common/options.h"

namespace kdx {
namespace {

constexpr std::array<Colour, displayLayerCount> defaultColours = {
    0x0000FF,                                                              // Top Layer
    0x000080, 0x008000, 0x00FF00, 0x800000, 0xFFFF00, 0x800080, 0xFF00FF,  // Mid Layers 1 to 7
    0x008080, 0x00FFFF, 0x808080, 0xFFFFFF, 0x800080, 0x808000, 0xC0C0C0,  // Mid Layers 8 to 14
    0xFF0000,                                                              // Bottom Layer
    0x00FFFF, 0x008080,                                                    // overlays
    0x808080, 0x000080,                                                    // paste masks
    0x800080, 0xFF00FF,                                                    // solder masks
    0x008000, 0x000080, 0x800080, 0x808000,                                // internal planes
    0x000080,                                                              // Drill Guide
    0xFF00FF,                                                              // Keep Out Layer
    0xFF00FF, 0x800080, 0x008000, 0x008080,                                // mechanical layers
    0x2A00FF,                                                              // Drill Drawing
    0xC0C0C0,                                                              // Multi-Layer
    0x000000,                                                              // background
    0x808000,                                                              // connections
    0x00FF00,                                                              // rule errors
    0xFFFFFF,                                                              // selection
    0x008080, 0x808000,                                                    // visible grids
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
