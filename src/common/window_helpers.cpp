// window_helpers.cpp: hands on to the platform.
#include "common/window_helpers.h"

#include "common/slots.h"
#include "platform/code_page.h"
#include "platform/event_loop.h"
#include "platform/files.h"
#include "platform/input.h"
#include "platform/menu.h"
#include "platform/windows.h"

namespace kdx {

namespace {

void RunChoice(int command) {
  UpdateStatusLine();  // in place of the menu's help
  if (command) SendCommand(command);
}

}  // namespace

int ShowPopupMenu(std::string_view resourceName, int present) {
  const int number = OpenPopupMenu(resourceName, present);
  if (IsChoiceList(resourceName)) return number;
  RunChoice(number);
  return 0;
}

void TrackMenuBarPopup(int index) { RunChoice(OpenMenuBarPopup(index)); }

void DispatchPendingMessages() { RepaintWindows(); }

void SetStatusField(int field, std::string_view text) { SetStatusText(field, CutText(text, 80)); }

void SetBoardWindowsEnabled(bool enable) { AcceptBoardMouse(enable); }

void RestoreMainWindow() {
  EnableMenuBar(true);
  FocusFrame();
}

std::string GetCrossProbeFileName() { return RuntimeDirectory() + "MrlxCom.$$$"; }

}  // namespace kdx
