// window_helpers.cpp: hands on to the platform.
#include "common/window_helpers.h"

#include "platform/code_page.h"
#include "platform/event_loop.h"
#include "platform/files.h"
#include "platform/menu.h"
#include "platform/windows.h"

namespace kdx {

int ShowPopupMenu(std::string_view resourceName) {
  const int number = OpenPopupMenu(resourceName);
  if (number == 0 || IsChoiceList(resourceName)) return number;
  PostCommand(number);
  return 0;
}

void TrackMenuBarPopup(int index) {
  if (const int command = OpenMenuBarPopup(index)) PostCommand(command);
}

void DispatchPendingMessages() { RepaintWindows(); }

void SetStatusField(int field, std::string_view text) { SetStatusText(field, CutText(text, 80)); }

void RestoreMainWindow() {
  EnableMenuBar(true);
  FocusFrame();
}

void ShowStartupPicture() { ShowSplash(); }
void RemoveStartupPicture() { RemoveSplash(); }

std::string GetCrossProbeFileName() { return RuntimeDirectory() + "MrlxCom.$$$"; }

}  // namespace kdx
