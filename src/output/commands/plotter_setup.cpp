// plotter_setup.cpp: the settings of the plotter, its pens and its port.
#include "boarddb/board.h"
#include "boarddb/extents.h"
#include "boarddb/settings.h"
#include "common/commands.h"
#include "output/commands/plot_commands.h"
#include "output/commands/plot_modes.h"
#include "output/plotter.h"

namespace kdx {

namespace {

// Runs the dialogs that edit the plotter settings in place. SetUpPlot keeps a copy, runs the main
// dialog, marks the board as modified if anything differs, and then posts the plot command. The
// main dialog opens those for pens, layers and port from its buttons, and the pen and layer
// dialogs bind the same settings block.
constexpr int plotComposite = 222, plotFinal = 223, outputOptions = 499, penCount = 8;

class PlotterSetupDialog : public TProgramDialog {
 public:
  PlotterSetupDialog(PlotterSettings& settings, bool composite)
      : TProgramDialog(composite ? "SETUP_PLOTTER_COMPOSITE" : "SETUP_PLOTTER_FINAL") {
    BindChoice(101, settings.PlotPort);
    BindChoice(108, settings.PlotLanguage);
    // The lower bound keeps zero and negative factors out; the offsets below may be negative.
    BindReal(102, settings.PlotXCorrection, 0.001, 1000);
    BindReal(103, settings.PlotYCorrection, 0.001, 1000);
    BindReal(105, settings.PlotScale, 0.001, 1000);
    BindLength(106, settings.PlotXOffset, IsDisplayImperial(), -maxCoordinate, maxCoordinate);
    BindLength(107, settings.PlotYOffset, IsDisplayImperial(), -maxCoordinate, maxCoordinate);
    BindCheck(104, settings.PlotHoles);
    OnClick(205, ShowSerialSetup);
    OnClick(206, ShowPenSetup);
    if (composite) {
      BindPlotModes(*this, settings);
      OnClick(204, ShowCompositePlotLayers);
    } else {
      BindCheck(109, settings.PlotWaitBetweenSheets);
      OnClick(203, [] { SendCommand(outputOptions); });
    }
  }
};

void SetUpPlot(bool composite) {
  PlotterSettings& settings = GetPlotterSettings();
  const PlotterSettings before = settings;
  const int button = PlotterSetupDialog(settings, composite).Run();
  // Compared after Cancel too, because the pen and layer dialogs opened from here work on the same
  // settings by themselves.
  if (settings != before) MarkBoardModified();
  if (button != ButtonCancel) PostCommand(composite ? plotComposite : plotFinal);
}

class PenSetupDialog : public TProgramDialog {
 public:
  PenSetupDialog() : TProgramDialog("SETUP_PENS") {
    for (int pen = 1; pen <= penCount; ++pen) {
      // Pens count from 1, and so do their controls: pen 3 has its speed in 103 and its thickness
      // in 113.
      PlotterPen& settings = GetPlotterSettings().PlotterPens[pen];
      BindInt(100 + pen, settings.PenSpeed, 0, 32000);
      BindLength(110 + pen, settings.PenThickness, IsDisplayImperial(), 0, maxCoordinate);
    }
  }
};

// A combo for every display layer that can be plotted: off, or its pen.
class PlotLayersDialog : public TProgramDialog {
 public:
  PlotLayersDialog() : TProgramDialog("SETUP_PLOT_COMPOSITE_LAYERS") {
    // The dialog need not have a combo for each layer; numbers without a control are passed over.
    for (int layer = 1; layer <= ConnectionLayer; ++layer)
      if (HasControl(firstCombo + layer)) BindChoice(firstCombo + layer, GetPlotterSettings().PlotLayerPens[layer]);
    OnClick(301, [this] { ChoosePens([](int) { return 0; }); });
    for (int pen = 1; pen <= penCount; ++pen) {
      // One button puts all layers on this pen, the other only the used ones: for pen 2 these are
      // 322 and 332. The pen is captured by value, since the loop variable is gone when a button
      // is clicked.
      OnClick(320 + pen, [=, this] { ChoosePens([=](int) { return pen; }); });
      OnClick(330 + pen, [=, this] {
        // The survey comes first, as IsLayerUsed answers from it.
        SurveyLayerUse();
        ChoosePens([=](int layer) { return IsLayerUsed(layer) ? pen : 0; });
      });
    }
  }

 private:
  static constexpr int firstCombo = 200;

  // Changes the combos, not the settings. The entry number is the pen number, with 0 for off.
  void ChoosePens(const std::function<int(int layer)>& penOf) {
    for (int layer = 1; layer <= ConnectionLayer; ++layer)
      if (HasControl(firstCombo + layer)) SetChoice(firstCombo + layer, penOf(layer));
  }
};

class SerialSetupDialog : public TProgramDialog {
 public:
  SerialSetupDialog() : TProgramDialog("SETUP_SERIAL") {
    for (int port = 1; port <= 4; ++port) {
      SerialPortSettings& settings = SerialSettings[port];
      // Five controls in a row for each port: 100 to 104 for port 1, 130 to 134 for port 4.
      const int first = 90 + 10 * port;
      BindChoice(first, settings.BaudRate);
      BindChoice(first + 1, settings.Parity);
      BindChoice(first + 2, settings.DataBits);
      BindChoice(first + 3, settings.StopBits);
      BindChoice(first + 4, settings.Handshake);
    }
  }
};

}  // namespace

void ShowPlotterSettingsComposite() { SetUpPlot(true); }
void ShowPlotterSettingsFinal() { SetUpPlot(false); }
void ShowPenSetup() { PenSetupDialog().Run(); }
void ShowCompositePlotLayers() { PlotLayersDialog().Run(); }
void ShowSerialSetup() { SerialSetupDialog().Run(); }

}  // namespace kdx
