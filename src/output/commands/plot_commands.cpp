// plot_commands.cpp: opens the port, or asks for the name of the plot file, and draws.
#include "output/commands/plot_commands.h"

#include "boarddb/board.h"
#include "boarddb/settings.h"
#include "common/file_dialogs.h"
#include "common/file_names.h"
#include "common/messages.h"
#include "output/commands/output_progress.h"
#include "output/plot_run.h"
#include "output/plotter.h"
#include "output/special_strings.h"

namespace kdx {

namespace {

constexpr int portCount = 4;

bool OpenPlotChannel() {
  const int port = GetPlotterSettings().PlotPort;
  if (port < portCount) return OpenPlotPort(port + 1);
  std::string name = ChangeFileExtension(GetBoardFileName(), "PLT");
  if (!AskPlotterFileName(name)) return false;
  SetPlotFileName(name);
  return OpenPlotFile(name);
}

void Plot(bool composite) {
  std::optional<OutputProgress> progress;  // not before the questions
  PlotBoard(composite, {[&] {
                          if (!OpenPlotChannel()) return false;
                          progress.emplace();
                          return true;
                        },
                        AskLoadPlotterPaper});
}

}  // namespace

void PlotComposite() { Plot(true); }
void PlotFinal() { Plot(false); }

}  // namespace kdx
