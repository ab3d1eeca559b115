// printer_setup.cpp: the choice of the printer and how the board comes out on it.
#include <algorithm>

#include "boarddb/board.h"
#include "boarddb/settings.h"
#include "common/commands.h"
#include "common/messages.h"
#include "output/commands/plot_modes.h"
#include "output/commands/print_commands.h"
#include "output/print_run.h"
#include "platform/printing.h"

namespace kdx {

namespace {

// Offers the installed printers and the print settings, then posts the print command. The dialog
// fills its list from ListPrinters, and the position in that list is the index into printers_ by
// which the choice is read back. SetUpPrint compares the settings with a copy taken before, to
// tell whether the board has changed, and it posts nothing after Cancel or without a printer.
constexpr int printComposite = 225, printFinal = 226, outputOptions = 499;

enum Control {
  PrinterButton = 102,
  PrinterList = 999,
  FinalOutputButton = 400,
  CompositeOutputButton = 410,
};

// The one that the settings name; in another place or with another model, the device alone decides.
int FindPrinter(const std::vector<Printer>& printers, const PlotterSettings& settings) {
  const Printer wanted{settings.PrinterDevice, settings.PrinterDriver, settings.PrinterPort};
  // A match in device, driver and port goes first, so that of two entries with the same device the
  // exact one is found.
  auto found = std::find(printers.begin(), printers.end(), wanted);
  if (found == printers.end())
    found = std::find_if(printers.begin(), printers.end(),
                         [&](const Printer& printer) { return printer.Device == wanted.Device; });
  // With no match the first entry is proposed.
  return found == printers.end() ? 0 : static_cast<int>(found - printers.begin());
}

void SetPrinter(PlotterSettings& settings, const Printer& printer) {
  settings.PrinterDevice = printer.Device;
  settings.PrinterDriver = printer.Driver;
  settings.PrinterPort = printer.Port;
}

class PrinterSetupDialog : public TProgramDialog {
 public:
  PrinterSetupDialog(PlotterSettings& settings, bool composite)
      : TProgramDialog(composite ? "SETUP_PRINTER_COMPOSITE" : "SETUP_PRINTER_FINAL"), printers_(ListPrinters()) {
    std::vector<std::string> entries;
    for (const Printer& printer : printers_) entries.push_back(printer.Device + " on " + printer.Port);
    SetEntries(PrinterList, entries);
    Bind(
        [this, &settings] {
          SetChoice(PrinterList, FindPrinter(printers_, settings));
          // Read back from the list after the selection, so it is the printer the user sees at
          // first, not necessarily the one in the settings.
          Offered = GetPrinter();
        },
        [this, &settings] { SetPrinter(settings, GetPrinter()); });
    BindReal(121, settings.PrintScale, smallestPrintScale, largestPrintScale);
    BindReal(122, settings.PrintXCorrection, 0.001, 1000);
    BindReal(123, settings.PrintYCorrection, 0.001, 1000);
    BindCheck(404, settings.PrintHoles);
    BindCheck(412, settings.PrintFitToPage);
    OnClick(PrinterButton, [this] {
      // The printer now selected in the list, which may not be in the settings yet.
      const std::string device = GetPrinter().Device;
      if (device.empty())
        ShowNoPrinterMessage();
      else if (!SetUpPrinter(device))
        ShowStopMessage("The print server does not answer");
    });
    if (composite) {
      BindRadio({114, 113}, settings.PrintMonochrome);
      BindPlotModes(*this, settings);
      OnClick(CompositeOutputButton, [this] {
        // Opened without a file name, just to ask for its colours. A printer that cannot be
        // opened, or one with two colours, gets the greys.
        const std::unique_ptr<PrintSurface> surface = OpenPrinter(GetPrinter().Device, "");
        ShowPrintLayerColours(surface && surface->ColourCount() > 2);
      });
    } else {
      BindRadio({111, 112}, settings.PrintFinalLayout);
      BindLength(124, settings.PrintLayerSpacing, IsDisplayImperial(), 0, maxCoordinate);
      OnClick(FinalOutputButton, [] { SendCommand(outputOptions); });
    }
  }

  Printer Offered;

 private:
  Printer GetPrinter() const {
    const int choice = GetChoice(PrinterList);
    // A negative choice means that nothing is selected; the empty printer then stands for none.
    return choice >= 0 ? printers_[choice] : Printer{};
  }

  const std::vector<Printer> printers_;
};

void SetUpPrint(bool composite) {
  PlotterSettings& settings = GetPlotterSettings();
  PlotterSettings before = settings;
  PrinterSetupDialog dialog(settings, composite);
  const int button = dialog.Run();
  // If the settings name A, which is not installed, and the list proposes B, then accepting B puts
  // B into both sides of the comparison below. Picking C instead counts as a change.
  if (button != ButtonCancel) SetPrinter(before, dialog.Offered);  // taken as it stood, it is no change of the board
  // Done before Cancel is looked at, since the layer dialog opened from here writes to the same
  // settings.
  if (settings != before) MarkBoardModified();
  if (button == ButtonCancel) return;
  // The other settings are kept even when there is no printer to print on.
  if (settings.PrinterDevice.empty()) return ShowNoPrinterMessage();
  PostCommand(composite ? printComposite : printFinal);
}

}  // namespace

void ShowPrinterSetupComposite() { SetUpPrint(true); }
void ShowPrinterSetupFinal() { SetUpPrint(false); }

}  // namespace kdx
