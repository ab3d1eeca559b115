// startup.cpp: brings the program up, runs it, and says why when that is not possible.
#include "app/startup.h"

#include <cstdio>
#include <new>
#include <string_view>

#include "app/cross_probe.h"
#include "app/defaults_file.h"
#include "app/file_commands.h"
#include "app/help_commands.h"
#include "app/main_frame.h"
#include "app/standard_files.h"
#include "common/messages.h"
#include "common/progress.h"
#include "exchange/foreign_boards.h"
#include "platform/event_loop.h"
#include "platform/programs.h"
#include "platform/resources.h"
#include "platform/windows.h"
#include "router/commands/router_dialog.h"
#include "shaperouter/commands/shape_router_commands.h"

namespace kdx {

namespace {

constexpr char noFont[] =
    "Menus and dialogs are in Chinese, and this system has no font for it.\nInstall one, such as WenQuanYi Micro Hei.";
constexpr char noDisplay[] =
    "KDX needs a display: start it from a desktop session, or under a virtual one with \"xvfb-run kdx\".\n";

constexpr char usage[] =
    "Usage: kdx [BOARD]...\n"
    "An interactive layout editor for printed circuit boards. It opens the boards named.\n\n"
    "  --help     says this\n"
    "  --version  says which version it is\n";

// Goes through the names in order and stops at the first that is not found, so one missing
// resource is enough to end the start.
bool HasResources() {
  for (const char* name : {"texts.txt", "menus.txt", "keys.txt", "pictures.txt"})
    if (!FindResource(name)) return false;
  return true;
}

// Takes the splash down before the message appears, and returns 1 so that RunProgram can pass it
// straight on as the exit code.
int Fail(const char* text, const char* caption) {
  RemoveSplash();
  ShowStopMessage(text, caption);
  return 1;
}

// A repaint or the like that finds no memory leaves the running command as it is.
void ReportLackAside() {
  const bool lacksCommand = TakeOutOfMemory();
  ReportOutOfMemory();
  // A lack noted before the report belongs to the running command, so the note is left for that
  // command to find. Otherwise the one that the report leaves behind is taken away again.
  if (!lacksCommand) TakeOutOfMemory();
}

}  // namespace

int RunProgram(int argc, char** argv) {
  const std::string_view option = argc > 1 ? argv[1] : "";
  // Both options are answered before StartApplication, so they work without a display. Only the
  // first argument is looked at: in "kdx a --help" the second counts as the name of a board. The
  // comma makes 0 the exit code.
  if (option == "--help") return std::fputs(usage, stdout), 0;
  if (option == "--version") return std::printf("KDX, %s\n", GetVersionText().c_str()), 0;
  StartApplication(argc, argv, noDisplay);
  whenOutOfMemory = ReportLackAside;
  for (int i = 1; i < argc; ++i) commandLineBoards.push_back(FileOfArgument(argv[i]));
  try {
    ShowSplash();
    if (!HasResources()) return Fail("Not Enough System Resource Space", "Aborted Marlix Design System");
    // The slots are filled before the frame opens, so that whatever runs from then on finds them
    // set.
    DefaultsReader = ReadDefaultsFile;
    DefaultsWriter = WriteDefaultsFile;
    RegisterForeignBoards();
    runShapeRouterDialog = RunSetupCctDialog;
    OpenMainFrame();
    StartCrossProbing();
    OpenStandardFiles();
    RemoveSplash();
    // A missing font is only reported, after the splash has gone, and the start goes on.
    if (!HasChineseFont()) ShowInfoMessage(noFont);
    // Boards come last, when the frame, the pad types and the library have had their turn.
    OpenStartupBoards();
  } catch (const std::bad_alloc&) {
    return Fail("Not Enough Memory To Start KDX", "Marlix Design System");
  }
  // The event loop runs outside the try: a bad_alloc that comes out of it is not reported as a
  // failed start.
  return RunApplication();
}

}  // namespace kdx
