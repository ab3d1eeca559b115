// help_commands.cpp: opens help pages with the reader of the desktop.
#include "app/help_commands.h"

#include <map>

#include "common/file_at_fault.h"
#include "common/messages.h"
#include "common/program_dialog.h"
#include "platform/files.h"
#include "platform/programs.h"

namespace kdx {

namespace {

// Turns each help command into the name of a page, looks for that page on disk and hands it to the
// desktop. All help commands meet in ShowHelp, which falls back on this page and reports a missing
// file only when this one can't be found either.
constexpr char indexPage[] = "kdx.html";

// The program's own directory wins over the data directory; an empty result means that neither has
// the page. Both directories must end with a separator, as none is added here.
std::string FindPage(const std::string& page) {
  for (const std::string& directory : {ProgramDirectory(), DataDirectory()})
    if (std::string path = directory + "help/" + page; FileExists(path)) return path;
  return {};
}

// Without the page that was asked for the index has to do.
void ShowHelp(const std::string& page) {
  std::string path = FindPage(page);
  if (path.empty()) path = FindPage(indexPage);
  if (path.empty()) return ShowFileNotFoundMessage(indexPage);
  if (!OpenWithDesktop(path)) ShowStopMessage("No program on this desktop shows the help :\r" + path);
}

}  // namespace

std::string GetVersionText() { return "Version 2.5.4"; }

void AboutCommand() {
  TProgramDialog dialog("ABOUTBOX");
  dialog.SetText(101, "KDX");
  dialog.SetText(102, GetVersionText());
  dialog.SetText(203, "Printed circuit board layout");
  dialog.SetPainter(300, [](Canvas& canvas) { canvas.Picture("STARTUP"); });
  dialog.Run();
}

void HelpTopicCommand(int command) {
  // The page numbers don't follow the command numbers: 125 opens kdx-4.html and 126 opens
  // kdx-3.html. A command that isn't in the map makes at() throw, so a new one needs its entry
  // here.
  static const std::map<int, int> pages = {{121, 1}, {122, 2}, {126, 3}, {125, 4}, {129, 5}, {127, 6}};
  ShowHelp("kdx-" + std::to_string(pages.at(command)) + ".html");
}

void HelpIndexCommand() { ShowHelp(indexPage); }
void HelpOnHelpCommand() { ShowHelp(indexPage); }
void ShapeRouterHelpCommand() { ShowHelp("veltway.html"); }

}  // namespace kdx
