// plot_lists.h: the records that an output run draws, layer by layer. They stay on the board, where they were.
#pragma once

#include <array>
#include <vector>

#include "boarddb/records.h"

namespace kdx {

struct LayerPlotLists {
  std::vector<Track*> Tracks;
  std::vector<Fill*> Fills;
  std::vector<Arc*> Arcs;
  std::vector<TextString*> Strings;
  std::vector<Pad*> Pads;
};

// Of the board itself; components bring their own primitives.
extern std::array<LayerPlotLists, layerCount + 1> PlotLists;  // by layer 1..34
extern std::vector<Via*> PlotVias;
extern std::vector<Component*> PlotComponents;

// Mode 1 takes the layers of the films that the output settings name, mode 0 those that the plotter settings include.
// `sort` puts the records in an order in which a machine travels little. False after an abort.
bool PreparePlotLists(int mode, bool sort);
void RestorePlotLists();

// Until they are restored, the plot lists pass over records that equal an earlier one, if the options say so.
void RemoveDuplicatePrimitives();
void RestoreDuplicatePrimitives();

}  // namespace kdx
