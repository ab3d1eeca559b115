// plot_commands.h: draws the current board on a pen plotter.
#pragma once

namespace kdx {

void PlotComposite();                 // command 222: all layers on one sheet, each with its pen
void PlotFinal();                     // command 223: every output layer on its own sheet
void ShowPlotterSettingsComposite();  // commands 501 and 502: the settings before, and then the plot
void ShowPlotterSettingsFinal();

// Parts of the settings.
void ShowPenSetup();
void ShowCompositePlotLayers();
void ShowSerialSetup();

}  // namespace kdx
