// main_frame.cpp: fills the event slots of the frame and of the parts below it.
#include "app/main_frame.h"

#include "app/backup_commands.h"
#include "app/bars.h"
#include "app/board_windows.h"
#include "app/dispatcher.h"
#include "app/file_commands.h"
#include "app/menu_state.h"
#include "app/presets.h"
#include "app/status_line.h"
#include "boarddb/board.h"
#include "boarddb/open_boards.h"
#include "boarddb/settings.h"
#include "boarddb/slots.h"
#include "common/commands.h"
#include "common/options.h"
#include "common/slots.h"
#include "common/status_line.h"
#include "common/texts.h"
#include "edit/place_tracks.h"
#include "files/commands/pad_library.h"
#include "files/pad_types.h"
#include "netlist/netlist_start.h"
#include "platform/menu.h"
#include "platform/peers.h"
#include "platform/windows.h"
#include "pour/commands/polygon_commands.h"
#include "router/commands/route_commands.h"
#include "router/commands/route_status.h"
#include "view/layer_colours.h"
#include "view/location.h"
#include "view/view_start.h"

namespace kdx {

// Connects the frame with the commands, the boards and the settings. OpenMainFrame sets factory
// values, fills the hooks and then opens the frame; OpenStartupBoards comes after it, reads the
// defaults over those values and sees to it that a board is opened or asked for. The reader and
// the writer of the defaults are slots that may stay empty, which is why they are tested before
// each call.
std::function<void()> DefaultsReader;
std::function<void()> DefaultsWriter;

namespace {

constexpr int openCommandLineBoard = 210, openBoard = 111;  // commands

FrameEvents MakeFrameEvents() {
  FrameEvents events;
  events.key = RunKey;
  // Each board window is asked; one that refuses keeps the program.
  events.mayClose = [] {
    // Works on a copy, as the answers may change the list of windows. The first refusal ends the
    // questions and keeps the frame open.
    for (BoardWindow* window : std::vector<BoardWindow*>(BoardWindow::All()))
      if (!window->MayClose()) return false;
    if (!ArePadTypesChanged()) return true;
    // Changed pad types need a question, and that can't be put while a command runs, so closing is
    // refused until it has ended.
    if (IsCommandRunning()) return false;
    // Keeps commands from starting while the question is open.
    const CommandPause pause;
    return MayLeavePadTypes();
  };
  events.closing = [] {
    // Comes before the backups are forgotten, while the boards are still there to be written down.
    if (DefaultsWriter) DefaultsWriter();
    ForgetBackups();
  };
  events.toolPressed = [](int command) { StartCommand(command); };
  // What a tool does stands in place of the location.
  events.toolPointed = [](int command) {
    // Command 0 means that the pointer is on no tool: the location returns, or an empty text when
    // no board is open.
    ShowStatusText1(command ? GetMessageText(firstHelpText + command) : CurrentBoard ? LocationText() : "");
  };
  // The frame counts layers from 0, the presets from 1.
  events.layerChosen = [](int index) { SelectLayerPreset(index + 1); };
  return events;
}

// Printers begin with the colours of the screen.
void SetFactoryValues() {
  SetFactoryDefaults();
  SetDefaultSettingsValues();
  // Filled after the factory values are set, and by copying, so a later change of a screen colour
  // doesn't reach the printer through this.
  LayerColours& colours = GetPlotterSettings().PrintColours;
  for (int layer = 1; layer <= displayLayerCount; ++layer)
    colours[layer] = static_cast<std::int32_t>(GetLayerColour(layer));
}

// Sets the mark or takes it away to match each board. The slot for a single window only ever sets
// it, so a saved board loses its mark here.
void MarkUnsavedBoards() {
  for (const Board* board : OpenBoardList)
    if (BoardWindow* const window = BoardWindow::Find(board->Window)) window->MarkUnsaved(board->Modified);
}

}  // namespace

void OpenMainFrame() {
  // Must come first: the defaults file, read later in OpenStartupBoards, replaces these values.
  SetFactoryValues();
  InitViewDefaults();
  InitNetlist();
  InitRouteStatus();
  InitPolygonItems();
  RouteRestOfConnection = RouteOneConnection;
  SetStatusLineHook(DrawStatusLine);
  boardSlots.SetWindowCaption = [](int window, const std::string& caption) {
    if (BoardWindow* const found = BoardWindow::Find(window)) found->SetTitle(caption);
  };
  boardSlots.MarkWindowUnsaved = [](int window) {  // at once, also while a command goes on
    if (BoardWindow* const found = BoardWindow::Find(window)) found->MarkUnsaved(true);
  };
  // Called when an outermost command or pause has ended. Following the active window comes first,
  // so the backup and the marks already see the board that is then current.
  SetDispatcherEvents({EnableFrameMenus, [] {
                         FollowActiveWindow();
                         BackUpWhenDue();
                         MarkUnsavedBoards();
                       }});
  SetMenuEvents(MakeMenuEvents());
  // The hooks are filled by now, so events of the new frame find them in place.
  OpenFrame(programTitle, MakeFrameEvents());
  ShowMenuBar("NoBoardMenu");
  SetupFrameBars();
  StartAutoBackup();
}

void OpenStartupBoards() {
  // Read before the choice below, because boards that are open by then make the question for a
  // file needless.
  if (DefaultsReader) DefaultsReader();
  OfferRescuedBoards();
  MarkUnsavedBoards();
  // Posted, not run at once, so it waits until input is free. Boards named on the command line go
  // before the question.
  if (!commandLineBoards.empty())
    PostCommand(openCommandLineBoard);
  else if (OpenBoardList.empty())
    PostCommand(openBoard);
}

}  // namespace kdx
