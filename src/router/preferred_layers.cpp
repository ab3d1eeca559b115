// preferred_layers.cpp: spreads the connections over the layers by their directions.
#include "router/preferred_layers.h"

#include <cmath>
#include <utility>

#include "boarddb/settings.h"
#include "router/grid_run.h"
#include "router/route_run.h"

namespace kdx {

namespace {

enum LineClass { Upright, Level, Falling, Rising };  // falling and rising from left to right
constexpr int horizontalLayer = 1, verticalLayer = 2, anyDirection = 3;

int DirectionOf(int layer) { return GetRouterSettings().LayerDirection[layer]; }

bool IsTaken(int layer) {
  for (const int other : gridRun.PreferredLayers)
    if (other == layer) return true;
  return false;
}

// The first free layer of a direction, else one of any direction; counted from the bottom or from the top layer.
int FindLayer(int direction, bool fromBottom) {
  for (const int wanted : {direction, anyDirection})
    for (int i = TopLayer; i <= BottomLayer; ++i) {
      const int layer = fromBottom ? BottomLayer + TopLayer - i : i;
      if (DirectionOf(layer) == wanted && !IsTaken(layer)) return layer;
    }
  return 0;
}

// Straight lines keep the outer layers, where most pads are.
void PreferOuterLayer(LineClass straight, LineClass slanting) {
  int &first = gridRun.PreferredLayers[straight], &second = gridRun.PreferredLayers[slanting];
  const bool isInner = first > TopLayer && first < BottomLayer;
  if (isInner && second && DirectionOf(first) == DirectionOf(second)) std::swap(first, second);
}

}  // namespace

void ChoosePreferredLayers() {
  gridRun.PreferredLayers = {};
  int layers = 0;
  for (int layer = TopLayer; layer <= BottomLayer; ++layer) layers += IsRoutingLayer(layer);
  if (layers <= 2) return;
  gridRun.PreferredLayers[Level] = FindLayer(horizontalLayer, true);
  gridRun.PreferredLayers[Upright] = FindLayer(verticalLayer, false);
  gridRun.PreferredLayers[Falling] = FindLayer(horizontalLayer, true);
  gridRun.PreferredLayers[Rising] = FindLayer(verticalLayer, false);
  PreferOuterLayer(Level, Falling);
  PreferOuterLayer(Upright, Rising);
}

int GetPreferredLayer(const Pad& from, const Pad& to) {
  const double dx = double(to.X) - from.X, dy = double(to.Y) - from.Y;
  if (std::abs(dx) <= 0.1 * std::abs(dy)) return gridRun.PreferredLayers[Upright];
  if (std::abs(dx) > 10 * std::abs(dy)) return gridRun.PreferredLayers[Level];
  return gridRun.PreferredLayers[(dx > 0) == (dy > 0) ? Rising : Falling];
}

}  // namespace kdx
