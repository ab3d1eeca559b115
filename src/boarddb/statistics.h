// statistics.h: how many objects of each kind the current board holds.
#pragma once

namespace kdx {

struct BoardStatistics {
  int Connections = 0;
  int RoutedConnections = 0;
  int KeepOutFills = 0;
  int Nets = 0;
  int Arcs = 0;
  int Components = 0;
  int Fills = 0;  // with an area
  int Holes = 0;  // every via, and pads with a hole of at most 1000 mil
  int Pads = 0;
  int Strings = 0;  // without designators and comments
  int Tracks = 0;   // with a length
  int Vias = 0;
  int ErrorPrimitives = 0;
};

// Hold their values until the next count.
extern BoardStatistics boardStatistics;

void CountBoardStatistics();
// What lies on the signal layers, to size a progress line. Connections and errors are not counted.
void CountPrimitivesForProgress();
int CountComponents();
double ShareInPercent(int part, int whole);  // cut to two decimals, so that only all of them are 100

// On a layer; `boardLevel` counts what lies on the board itself, else what components own.
int CountPadsOnLayer(int layer, bool boardLevel);
int CountTracksOnLayer(int layer, bool boardLevel);
int CountFillsOnLayer(int layer, bool boardLevel);
int CountArcsOnLayer(int layer, bool boardLevel);
int CountStringsOnLayer(int layer, bool boardLevel);
int CountViasOfDrillPair(int pair, bool boardLevel);

}  // namespace kdx
