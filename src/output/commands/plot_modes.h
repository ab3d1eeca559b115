// plot_modes.h: the choice of final, draft or hidden for each kind of record, in the set-up of printers and plotters.
#pragma once

#include "boarddb/settings_blocks.h"
#include "common/program_dialog.h"

namespace kdx {

inline void BindPlotModes(TProgramDialog& dialog, PlotterSettings& settings) {
  dialog.BindRadio({1101, 1102, 1103}, settings.ArcPlotMode);
  dialog.BindRadio({1201, 1202, 1203}, settings.FillPlotMode);
  dialog.BindRadio({1301, 1302, 1303}, settings.PadPlotMode);
  dialog.BindRadio({1401, 1402, 1403}, settings.StringPlotMode);
  dialog.BindRadio({1501, 1502, 1503}, settings.TrackPlotMode);
  dialog.BindRadio({1601, 1602, 1603}, settings.ViaPlotMode);
}

}  // namespace kdx
