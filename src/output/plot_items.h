// plot_items.h: how each kind of record is drawn by a pen plotter.
#pragma once

#include "boarddb/records.h"

namespace kdx {

// From the board to the paper. Valid during a run.
struct PlotTransform {
  double PlotXScale = 1, PlotYScale = 1;
  Length PlotXShift = 0, PlotYShift = 0;
};
extern PlotTransform plotTransform;

// Registers the procedures. They pass over what belongs to another pen: in a composite plot that of the layer, else the
// one that suits the width.
void SetPlotProcs(bool composite);

bool AnyPenPresent();
bool IsPenPresent(int pen);
int BestPenForWidth(Length width);
int LayerPen(int layer);  // -1: the layer is not plotted
void SelectPen(int pen);  // also in the plotter's hand

// Whether any record that the procedures have met since the survey began asks for the pen.
void StartPenSurvey();
bool IsPenAskedFor(int pen);

void DrawDrillLegendsWith(int pen);  // whatever their line widths
void PlotConnection(Connection* connection);

// The holes that stay open, when the settings say so.
void BuildHoleList();
bool HoleAt(Length x, Length y);
void FreeHoleList();

}  // namespace kdx
