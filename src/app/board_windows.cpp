// board_windows.cpp: what a board window does when it is painted, sized, scrolled, clicked and closed.
#include "app/board_windows.h"

#include <algorithm>

#include "app/board_mouse.h"
#include "app/dispatcher.h"
#include "boarddb/board.h"
#include "boarddb/open_boards.h"
#include "common/messages.h"
#include "common/progress.h"
#include "common/slots.h"
#include "files/board_files.h"
#include "platform/menu.h"
#include "view/repaint.h"
#include "view/scrolling.h"

namespace kdx {

namespace {

bool menusEnabled = true;

bool MayClose(Board& board) {
  const BoardScope scope(&board);
  if (IsCommandRunning() || IsAutoPlacerOpen() || IsBoardBusy()) return false;
  if (!IsBoardModified()) return true;
  const int answer = AskSaveChanges(GetBoardFileName());
  return answer == ButtonNo || (answer == ButtonYes && SaveBoardAs());
}

void Leave(Board* board) {
  std::erase(OpenBoardList, board);
  FreeBoard(board);
  if (!CurrentBoard) FollowActiveWindow();
}

BoardWindowEvents EventsOf(Board* board) {
  BoardWindowEvents events;
  events.paint = [board](const PixelBox& part) { return PaintBoardPart(board, part); };
  events.resized = [board] { FitViewToWindow(board); };
  events.activated = FollowActiveWindow;
  events.mouse = [board](const InputEvent& event) {
    if (board == CurrentBoard && !IsCommandRunning()) UseBoardMouse(event);
  };
  events.scrolled = [board](bool horizontal, ScrollAction action, int position) {
    const BoardScope scope(board);
    ScrollView(horizontal, action, position);
  };
  events.mayClose = [board] { return MayClose(*board); };
  events.closed = [board] { Leave(board); };
  return events;
}

}  // namespace

BoardWindow* OpenBoardWindow(std::string_view title, const WindowPlace& place) {
  Board* const board = NewBoard();
  if (!board) {
    ReportOutOfMemory();
    return nullptr;
  }
  InitBoard();
  BoardWindow* const window = BoardWindow::Open(title, place, EventsOf(board));
  board->Window = window->GetNumber();
  OpenBoardList.insert(OpenBoardList.begin(), board);
  FitViewToWindow(board);
  ShowMenuBar("BoardMenu");
  EnableFrameMenus(menusEnabled);
  if (place.state != WindowPlace::Minimised) window->Activate();
  return window;
}

void FollowActiveWindow() {
  if (IsCommandRunning()) return;
  const BoardWindow* const active = BoardWindow::Active();
  const auto found = std::find_if(OpenBoardList.begin(), OpenBoardList.end(), [active](const Board* board) {
    return active && board->Window == active->GetNumber();
  });
  CurrentBoard = found == OpenBoardList.end() ? nullptr : *found;
  ShowMenuBar(OpenBoardList.empty() ? "NoBoardMenu" : "BoardMenu");
  EnableFrameMenus(true);
  RedrawOldPicture();
  UpdateStatusLine();
}

void EnableFrameMenus(bool enable) {
  menusEnabled = enable;
  EnableMenuBar(enable);
  EnableToolBox(enable && !OpenBoardList.empty());
}

}  // namespace kdx
