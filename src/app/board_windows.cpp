// board_windows.cpp: what a board window does when it is painted, sized, scrolled, clicked and closed.
#include "app/board_windows.h"

#include <algorithm>
#include <memory>

#include "app/board_mouse.h"
#include "app/dispatcher.h"
#include "boarddb/board.h"
#include "boarddb/open_boards.h"
#include "common/messages.h"
#include "common/progress.h"
#include "common/slots.h"
#include "files/commands/save_commands.h"
#include "netlist/eco_log.h"
#include "platform/event_loop.h"
#include "platform/memory.h"
#include "platform/menu.h"
#include "view/interrupts.h"
#include "view/location.h"
#include "view/repaint.h"
#include "view/scrolling.h"

namespace kdx {

namespace {

// Ties each window to its board through a Seat and keeps the current board, menus and tools in
// step with the active window. The window's events reach the board through the seat, so
// GiveWindowTo can exchange the board while the window stays. Closing takes two steps: MayClose
// asks and perhaps saves, and only the closed event drops the seat and frees the board. No change
// of the current board is taken over from the active window while a command runs.
bool menusEnabled = true;

// The board of each window, which can give way to another one.
struct Seat {
  Board* board;
  bool leavesUnsaved = false;
};
// Shared with the events of the window: this list is for finding the seat of a board, the events
// for using it.
std::vector<std::shared_ptr<Seat>> seats;

bool MayClose(Seat& seat) {
  if (IsCommandRunning()) return false;
  const CommandPause pause;
  const BoardScope scope(seat.board);
  if (IsAutoPlacerOpen() || IsBoardBusy()) return Beep(), false;
  // An unchanged board counts as answered with No, so it closes without a question.
  const int answer = IsBoardModified() ? AskSaveChanges(GetBoardFileName()) : ButtonNo;
  seat.leavesUnsaved = answer == ButtonNo;
  // Yes closes the window only if saving succeeds; any other answer than Yes or No keeps it open.
  return answer == ButtonNo || (answer == ButtonYes && SaveBoardAs());
}

void Leave(const Seat& seat) {
  // Off the list before it is freed, so that no search of the open boards comes upon it.
  std::erase(OpenBoardList, seat.board);
  if (seat.leavesUnsaved) {  // only now: another window may have refused to close with this one
    const BoardScope scope(seat.board);
    EcoLogFileClosed("");
  }
  FreeBoard(seat.board);
  PostCall(GiveBackFreedMemory);  // once the window has gone, too
  if (!CurrentBoard) FollowActiveWindow();
}

BoardWindowEvents EventsOf(std::shared_ptr<Seat> seat) {
  BoardWindowEvents events;
  events.paint = [seat](const PixelBox& part) { return PaintBoardPart(seat->board, part); };
  events.resized = [seat] { FitViewToWindow(seat->board); };
  events.magnified = [seat](double times) {
    // The window need not be the active one, so its board is made current just for this change.
    const BoardScope scope(seat->board);
    SetZoomScale(GetZoomScale() * times);
  };
  events.activated = FollowActiveWindow;
  events.mouse = [seat](const InputEvent& event) {
    if (seat->board == CurrentBoard && !IsCommandRunning()) UseBoardMouse(event);
  };
  events.scrolled = [seat](bool horizontal, ScrollAction action, int position) {
    // The figures of a running command are in its own window only, and so is the location of the status line.
    const bool isCurrent = seat->board == CurrentBoard;
    if (IsCommandRunning() && !isCurrent) return;
    const BoardScope scope(seat->board);
    if (ScrollView(horizontal, action, position) && isCurrent && !IsCommandRunning()) FollowPointer();
  };
  events.mayClose = [seat] { return MayClose(*seat); };
  events.closed = [seat] {
    // The event holds a share of the seat itself, so the seat is still there for Leave.
    std::erase(seats, seat);
    Leave(*seat);
  };
  return events;
}

}  // namespace

BoardWindow* OpenBoardWindow(std::string_view title, const WindowPlace& place) {
  Board* const board = NewBoard();
  if (!board) {
    ReportOutOfMemory();
    return nullptr;
  }
  // The board is set up before its window opens, since the window may ask for painting or sizing
  // at once.
  InitBoard();
  BoardWindow* const window =
      BoardWindow::Open(title, place, EventsOf(seats.emplace_back(std::make_shared<Seat>(Seat{board}))));
  board->Window = window->GetNumber();
  OpenBoardList.insert(OpenBoardList.begin(), board);
  FitViewToWindow(board);
  ShowMenuBar("BoardMenu");
  // The menu bar just shown takes over the state last set, which may be disabled.
  EnableFrameMenus(menusEnabled);
  if (place.state != WindowPlace::Minimised) window->Activate();
  return window;
}

void GiveWindowTo(Board* board) {
  // The board that gives way is the current one, so a caller that has loaded another has to make
  // the old one current again first. Its window, names, view and save state pass on; the contents
  // don't.
  Board* const old = CurrentBoard;
  board->Window = old->Window;
  board->FileName = old->FileName;
  board->PatternLibrary = old->PatternLibrary;
  board->PatternName = old->PatternName;
  board->UnwrittenEcoRecords = old->UnwrittenEcoRecords;
  board->Saved = old->Saved;
  board->Backup = old->Backup;
  board->Named = old->Named;
  board->ViewRect = old->ViewRect;
  board->ZoomScale = old->ZoomScale;
  board->LocationX = old->LocationX;
  board->LocationY = old->LocationY;
  board->ScrollBarsShown = old->ScrollBarsShown;
  // The new board takes the same place in the list. List and seats are changed before the old
  // board is freed, or they would point to a board that is gone.
  std::replace(OpenBoardList.begin(), OpenBoardList.end(), old, board);
  for (const auto& seat : seats)
    if (seat->board == old) seat->board = board;
  FreeBoard(old);
  CurrentBoard = board;
}

void FollowActiveWindow() {
  // A running command works on CurrentBoard, which must not change under it. During painting the
  // call is put off instead of dropped.
  if (IsCommandRunning()) return;
  if (IsPaintingBoard()) return PostWhenFree(FollowActiveWindow);
  BoardWindow* const active = BoardWindow::Active();
  const auto found = std::find_if(OpenBoardList.begin(), OpenBoardList.end(), [active](const Board* board) {
    return active && board->Window == active->OfBoard().GetNumber();
  });
  // With no window active, or none that belongs to an open board, there is no current board.
  CurrentBoard = found == OpenBoardList.end() ? nullptr : *found;
  ShowMenuBar(!active ? "NoBoardMenu" : active->GetMenuBar());
  EnableFrameMenus(true);
  RedrawOldPictures();
  UpdateStatusLine();
}

void EnableFrameMenus(bool enable) {
  menusEnabled = enable;
  EnableMenuBar(enable);
  // Worked out once for each call, whereas CanCommandRun is asked anew for each command. So this
  // has to be called again when another window comes to the front, as FollowActiveWindow does.
  const bool toolsWork = enable && !IsPlacerInFront();
  EnableTools([toolsWork](int command) { return toolsWork && CanCommandRun(command); });
}

bool IsPlacerInFront() {
  const BoardWindow* const active = BoardWindow::Active();
  return active && active->GetMenuBar() == "PlacerMenu";
}

}  // namespace kdx
