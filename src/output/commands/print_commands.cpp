// print_commands.cpp: opens the printer, asks for the name of a PDF file, and prints.
#include "output/commands/print_commands.h"

#include "boarddb/board.h"
#include "boarddb/settings.h"
#include "common/file_dialogs.h"
#include "common/file_names.h"
#include "common/messages.h"
#include "output/commands/output_progress.h"
#include "output/print_run.h"

namespace kdx {

namespace {

void Print(bool composite) {
  const std::string device = GetPlotterSettings().PrinterDevice;
  std::string pdfName = ChangeFileExtension(GetBoardFileName(), "PDF");
  if (device == pdfPrinter && !AskSaveFileName(pdfName, "PDF", 0)) return;
  const std::unique_ptr<PrintSurface> surface = OpenPrinter(device, pdfName);
  if (!surface) return ShowNoPrinterMessage();
  const OutputProgress progress;
  PrintBoard(composite, *surface);
}

}  // namespace

void PrintComposite() { Print(true); }
void PrintFinal() { Print(false); }

}  // namespace kdx
