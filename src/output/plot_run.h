// plot_run.h: draws the current board on a pen plotter: on one sheet, or every output layer on its own.
#pragma once

#include <functional>

namespace kdx {

struct PlotChannel {
  std::function<bool()> open;      // false: nothing is drawn
  std::function<bool()> newPaper;  // before every sheet, when the settings want it; false passes over the sheet
};
// True when everything was drawn.
bool PlotBoard(bool composite, const PlotChannel& channel);

}  // namespace kdx
