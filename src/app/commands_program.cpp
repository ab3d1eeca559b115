// commands_program.cpp: the commands of boards, windows, set-up dialogs, information and help, one a line.
#include "app/bars.h"
#include "app/cascade.h"
#include "app/command_lists.h"
#include "app/cross_probe.h"
#include "app/file_commands.h"
#include "app/help_commands.h"
#include "app/info_commands.h"
#include "app/main_frame.h"
#include "app/memory_monitor.h"
#include "app/menu_popups.h"
#include "app/presets.h"
#include "app/setup_dialogs.h"
#include "netlist/commands/rule_dialogs.h"
#include "output/commands/gerber_commands.h"
#include "placer/commands/placement_dialog.h"
#include "platform/windows.h"
#include "pour/commands/polygon_dialogs.h"
#include "router/commands/router_dialog.h"
#include "view/layer_dialog.h"

namespace kdx {

// Binds command numbers to the functions that carry them out, for boards, windows, dialogs,
// information, cross-probing, help and menus. Each row joins a number, a text, a mask of flags and
// a handler; the handlers themselves live in other modules, so nothing runs when the table is
// asked for. The table is built once, on the first call, and every caller gets a view of that same
// array. Handlers take no arguments and get nothing from their row, so one that serves several
// numbers, such as ListPlanePins for 146 to 149, can't tell from its call which number was chosen.
std::span<const Command> ProgramCommands() {
  // The array has to be static: the span that is returned owns nothing, and rows on the stack
  // would be gone before the caller could read them. Rows stand by subject and not by number, as
  // 270 after 506 shows, so a row's place says nothing about its number and a search can't rely on
  // sorted order. Flags are joined with |, as in row 489, which sets three, and 0 sets none. The
  // text needn't match the handler: row 254 says RunBackplaneDialog but calls
  // RunPolygonSettingsDialog, and row 497 says RunSetupLayersCommand but calls
  // ShowLayerSetupDialog.
  static const Command commands[] = {
      // Boards and windows
      {96, "OpenStartupBoards", 0, OpenStartupBoards},
      {107, "FileCloseCommand", NotWhilePlacing, FileCloseCommand},
      {108, "CloseAllCommand", 0, CloseAllCommand},
      {109, "BrowseFilesCommand", 0, BrowseFilesCommand},
      {110, "FileNewCommand", WithoutBoard, FileNewCommand},
      {111, "FileOpenCommand", WithoutBoard, FileOpenCommand},
      {112, "ExitCommand", WithoutBoard | NotWhilePlacing, ExitCommand},
      {113, "RunProgramCommand", 0, RunProgramCommand},
      {210, "OpenCommandLineBoard", WithoutBoard, OpenCommandLineBoard},
      {519, "ToggleToolBoxCommand", 0, ToggleToolBoxCommand},
      {520, "ToggleScrollBarsCommand", 0, ToggleScrollBarsCommand},
      {529, "ToggleStatusBarCommand", 0, ToggleStatusBarCommand},

      // Set-up dialogs
      {141, "RunInfoBoardDialog", Interactive, RunInfoBoardDialog},
      {150, "RunSystemInfoCommand", Interactive | WithoutBoard, RunSystemInfoCommand},
      {160, "DoNothing", Interactive, DoNothing},
      {161, "DoNothing", Interactive, DoNothing},
      {162, "DoNothing", Interactive, DoNothing},
      {163, "DoNothing", Interactive, DoNothing},
      {164, "DoNothing", Interactive, DoNothing},
      {165, "DoNothing", Interactive, DoNothing},
      {166, "DoNothing", Interactive, DoNothing},
      {167, "DoNothing", Interactive, DoNothing},
      {168, "DoNothing", Interactive, DoNothing},
      {169, "DoNothing", Interactive, DoNothing},
      {170, "DoNothing", Interactive, DoNothing},
      {254, "RunBackplaneDialog", 0, [] { RunPolygonSettingsDialog(); }},
      {296, "EditMemoryMonitor", 0, EditMemoryMonitor},
      {489, "RunSetupAutoplaceDialog", Interactive | NeedsComponent | NotWhilePlacing, RunSetupAutoplaceDialog},
      {490, "RunPolygonPlaneDialog", Interactive, RunPolygonPlaneDialog},
      {491, "RunSetupDrcDialog", Interactive, RunSetupDrcDialog},
      {492, "EditCommentDefaults", Interactive, EditCommentDefaults},
      {493, "EditDesignatorDefaults", Interactive, EditDesignatorDefaults},
      {494, "RunSetupDesignRulesDialog", Interactive, RunSetupDesignRulesDialog},
      {495, "RunSetupDirectoriesDialog", Interactive, RunSetupDirectoriesDialog},
      {496, "RunSetupDisplayDialog", 0, RunSetupDisplayDialog},
      {497, "RunSetupLayersCommand", Interactive, ShowLayerSetupDialog},
      {498, "RunSetupOptionsDialog", Interactive, RunSetupOptionsDialog},
      {500, "ShowPhotoplotterDialog", Interactive, ShowPhotoplotterDialog},
      {505, "RunSetupRepeatDialog", Interactive, RunSetupRepeatDialog},
      {506, "RunSetupRouterDialog", Interactive, RunSetupRouterDialog},

      // The origin; the other current values stand in presets.cpp
      {270, "ResetOriginCommand", 0, ResetOriginCommand},
      {364, "NewOriginCommand", 0, NewOriginCommand},

      // Information
      {142, "ListComponentsCommand", Interactive | NeedsComponent, ListComponentsCommand},
      {143, "ListSelectedPinsCommand", Interactive, ListSelectedPinsCommand},
      {144, "DoNothing", Interactive, DoNothing},
      {145, "ListNetsCommand", Interactive | NeedsNet, ListNetsCommand},
      {146, "ListPlanePins", Interactive, ListPlanePins},
      {147, "ListPlanePins", Interactive, ListPlanePins},
      {148, "ListPlanePins", Interactive, ListPlanePins},
      {149, "ListPlanePins", Interactive, ListPlanePins},
      {179, "MeasureDistanceCommand", Interactive, MeasureDistanceCommand},
      {180, "SelectedLengthCommand", Interactive, SelectedLengthCommand},
      {181, "MeasureOnceCommand", Interactive, MeasureOnceCommand},
      {214, "DoNothing", Interactive, DoNothing},
      {215, "DoNothing", Interactive, DoNothing},
      {216, "DoNothing", Interactive, DoNothing},
      {217, "DoNothing", Interactive, DoNothing},
      {219, "DoNothing", Interactive, DoNothing},
      {220, "DoNothing", Interactive, DoNothing},
      {224, "DoNothing", Interactive, DoNothing},
      {227, "DoNothing", Interactive, DoNothing},

      // The schematic program
      {68, "ProbeNetInSchematic", 0, ProbeNetInSchematic},
      {69, "ProbeComponentInSchematic", 0, ProbeComponentInSchematic},
      {70, "ProbePinInSchematic", 0, ProbePinInSchematic},
      {283, "RunSchematicFromMenu", 0, RunSchematicFromMenu},
      {302, "RunSchematicCommand", WithoutBoard | KeepsFocus, RunSchematicCommand},

      // Help
      {120, "AboutCommand", WithoutBoard | KeepsFocus, AboutCommand},
      {121, "HelpTopicCommand", WithoutBoard | KeepsFocus, HelpTopicCommand},
      {122, "HelpTopicCommand", WithoutBoard | KeepsFocus, HelpTopicCommand},
      {123, "HelpOnHelpCommand", WithoutBoard | KeepsFocus, HelpOnHelpCommand},
      {124, "HelpIndexCommand", WithoutBoard | KeepsFocus, HelpIndexCommand},
      {125, "HelpTopicCommand", WithoutBoard | KeepsFocus, HelpTopicCommand},
      {126, "HelpTopicCommand", WithoutBoard | KeepsFocus, HelpTopicCommand},
      {127, "HelpTopicCommand", WithoutBoard | KeepsFocus, HelpTopicCommand},
      {128, "ShapeRouterHelpCommand", KeepsFocus, ShapeRouterHelpCommand},
      {129, "HelpTopicCommand", WithoutBoard | KeepsFocus, HelpTopicCommand},

      // Menus at the cursor
      {284, "MenuBarPopupCommand", 0, MenuBarPopupCommand},
      {286, "NamedPopupCommand", 0, NamedPopupCommand},
      {287, "MenuBarPopupCommand", 0, MenuBarPopupCommand},
      {288, "NamedPopupCommand", 0, NamedPopupCommand},
      {289, "NamedPopupCommand", 0, NamedPopupCommand},
      {290, "NamedPopupCommand", 0, NamedPopupCommand},
      {291, "MenuBarPopupCommand", 0, MenuBarPopupCommand},
      {292, "MenuBarPopupCommand", 0, MenuBarPopupCommand},
      {293, "MenuBarPopupCommand", 0, MenuBarPopupCommand},
      {294, "NamedPopupCommand", 0, NamedPopupCommand},
      {295, "MenuBarPopupCommand", 0, MenuBarPopupCommand},
      {297, "NamedPopupCommand", 0, NamedPopupCommand},
      {298, "MenuBarPopupCommand", 0, MenuBarPopupCommand},
      {299, "MenuBarPopupCommand", 0, MenuBarPopupCommand},
      {300, "NamedPopupCommand", 0, NamedPopupCommand},
      {303, "NamedPopupCommand", 0, NamedPopupCommand},
      {304, "NamedPopupCommand", 0, NamedPopupCommand},
      {306, "NamedPopupCommand", 0, NamedPopupCommand},
      {307, "MenuBarPopupCommand", 0, MenuBarPopupCommand},
      {308, "MenuBarPopupCommand", 0, MenuBarPopupCommand},

      // Windows; these stand in the menus alone
      {1001, "TileBoardWindows", WithoutBoard, TileBoardWindows},
      {1002, "CascadeBoardWindows", WithoutBoard, CascadeBoardWindows},
      {1003, "ArrangeBoardIcons", WithoutBoard, [] { ArrangeBoardIcons(); }},
  };
  // The array turns into a span that takes its length from the rows, so a new row needs no count
  // changed elsewhere. No number stands twice here, nor does one recur in the table of
  // ViewCommands; a new row should keep to that, since the number is what tells rows apart. The
  // text can't do so: DoNothing, HelpTopicCommand and the two popup commands each fill many rows.
  // Rows 254 and 1003 use a lambda without captures, which still fits a plain function pointer,
  // and which drops any result and fills in any default arguments of the function it calls.
  return commands;
}

}  // namespace kdx
