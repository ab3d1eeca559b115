// photoplot.h: draws the records of a film, aperture by aperture.
#pragma once

#include <functional>
#include <string>

#include "output/plot_shapes.h"

namespace kdx {

// These take the records of a layer; each is noted with the apertures that draw it.
void PhotoplotTrack(Track* track);
void PhotoplotArc(Arc* arc);
void PhotoplotFill(Fill* fill);
void PhotoplotString(TextString* string);
void PhotoplotPad(Pad* pad);
void PhotoplotVia(Via* via);
void DrawDrillSymbol(Length x, Length y, int index);  // of an entry of the drill table

// Draws one output layer into the open film. False when it was cut short.
bool PlotFilmLayer(int code);

// What the run tells the window that shows its progress; empty without one.
struct GerberStatusSlots {
  std::function<void(const std::string&)> LayerName, FileName;
  std::function<void(int dCode)> DCode;
  std::function<void(RecordKind)> Count;
  std::function<void()> ResetCounters;
  std::function<void()> NewPanel;  // the next film of several layers is begun
};
extern GerberStatusSlots gerberStatus;

}  // namespace kdx
