// commands_output.cpp: the commands of films, drill files, plots and reports, one a line.
#include "app/command_lists.h"
#include "output/commands/aperture_library.h"
#include "output/commands/drill_command.h"
#include "output/commands/gerber_commands.h"
#include "output/commands/gerber_import_commands.h"
#include "output/commands/output_options.h"
#include "output/commands/plot_commands.h"
#include "output/commands/print_commands.h"
#include "output/commands/report_commands.h"
#include "output/plot_shapes.h"

namespace kdx {

// Supplies the rows for manufacturing files, plots, prints and reports, along with the dialogs
// that set them up. All of them are Interactive, so the menus and the tool box are greyed until
// the procedure returns. None has WithoutBoard, so a board must be open even for the settings
// dialogs.
std::span<const Command> OutputCommands() {
  // Composite and final output have separate procedures throughout, for the output itself (222 and
  // 223, 225 and 226) as well as for its settings (501 to 504). Row 265 is greyed on a board
  // without components and 266 on one without nets.
  static const Command commands[] = {
      {6, "ShowApertureLibraryDialog", Interactive, ShowApertureLibraryDialog},
      {67, "CreateApertureListFromShapes", Interactive, CreateApertureListFromShapes},
      {118, "ImportBatchGerber", Interactive, ImportBatchGerber},
      {119, "ImportGerberFile", Interactive, ImportGerberFile},
      {218, "GenerateNcDrillFiles", Interactive, GenerateNcDrillFiles},
      {221, "GenerateGerberFiles", Interactive, GenerateGerberFiles},
      {222, "PlotComposite", Interactive, PlotComposite},
      {223, "PlotFinal", Interactive, PlotFinal},
      {225, "PrintComposite", Interactive, PrintComposite},
      {226, "PrintFinal", Interactive, PrintFinal},
      {265, "WriteBillOfMaterials", Interactive | NeedsComponent, WriteBillOfMaterials},
      {266, "WriteNetsReport", Interactive | NeedsNet, WriteNetsReport},
      {267, "WritePickAndPlaceFile", Interactive, WritePickAndPlaceFile},
      {268, "WriteBoardSpecification", Interactive, WriteBoardSpecification},
      {499, "ShowOutputOptionsDialog", Interactive, ShowOutputOptionsDialog},
      {501, "ShowPlotterSettingsComposite", Interactive, ShowPlotterSettingsComposite},
      {502, "ShowPlotterSettingsFinal", Interactive, ShowPlotterSettingsFinal},
      {503, "ShowPrinterSetupComposite", Interactive, ShowPrinterSetupComposite},
      {504, "ShowPrinterSetupFinal", Interactive, ShowPrinterSetupFinal},
  };
  return commands;
}

}  // namespace kdx
