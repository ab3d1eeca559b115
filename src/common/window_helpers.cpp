// window_helpers.cpp: hands on to the platform.
#include "common/window_helpers.h"

#include "common/commands.h"
#include "common/slots.h"
#include "platform/files.h"
#include "platform/input.h"
#include "platform/menu.h"
#include "platform/windows.h"

namespace kdx {

namespace {

// Passes requests of commands for menus, the mouse and the frame on to the platform. Both menu
// functions share this step, which refreshes the status line even when nothing was chosen and
// sends a command only for a number other than 0.
void RunChoice(int command) {
  UpdateStatusLine();  // in place of the menu's help
  if (command) SendCommand(command);
}

}  // namespace

int ShowPopupMenu(std::string_view resourceName, int present) {
  const int number = OpenPopupMenu(resourceName, present);
  // The number from a choice list belongs to the caller. From another menu it is a command, which
  // runs here, so the caller gets 0.
  if (IsChoiceList(resourceName)) return number;
  RunChoice(number);
  return 0;
}

void TrackMenuBarPopup(int index) { RunChoice(OpenMenuBarPopup(index)); }

BoardWindowsDisabled::BoardWindowsDisabled() { AcceptBoardMouse(false); }
BoardWindowsDisabled::~BoardWindowsDisabled() { AcceptBoardMouse(true); }

void RestoreMainWindow() {
  EnableMenuBar(true);
  FocusFrame();
}

std::string GetCrossProbeFileName() { return RuntimeDirectory() + "MrlxCom.$$$"; }

}  // namespace kdx
