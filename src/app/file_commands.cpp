// file_commands.cpp: opens boards in windows and closes them.
#include "app/file_commands.h"

#include <algorithm>

#include "app/board_windows.h"
#include "app/dispatcher.h"
#include "boarddb/board.h"
#include "boarddb/extents.h"
#include "boarddb/open_boards.h"
#include "common/file_at_fault.h"
#include "common/file_dialogs.h"
#include "common/file_names.h"
#include "common/file_viewer.h"
#include "common/messages.h"
#include "files/board_files.h"
#include "netlist/clearance_check.h"
#include "netlist/eco_log.h"
#include "netlist/net_editing.h"
#include "netlist/net_joining.h"
#include "netlist/netlist_output.h"
#include "platform/files.h"
#include "platform/peers.h"
#include "view/interrupts.h"
#include "view/location.h"
#include "view/repaint.h"
#include "view/view_transform.h"
#include "view/zoom.h"

namespace kdx {

// Brings boards into windows and takes the windows away again. File Open and the command line go
// through OpenOrShowBoard, which raises a window that exists or hands over to OpenBoardFile;
// FileNewCommand makes an empty board under a title of its own. Both ways of making a window rely
// on its board being current afterwards, then name the board, compute its extents and mark it
// ready before the first zoom. Raising and closing windows is left to AfterCommand, so it waits
// for the end of the running command.
std::vector<std::string> commandLineBoards;

namespace {

constexpr Length newBoardStart = Mil(16000);

// The modified mark is cleared last, so that a board just named counts as unchanged whatever
// setting the two names did to it.
void NameBoard(const std::string& name) {
  SetBoardFileName(name);
  SetEcoFileName(ChangeFileExtension(name, "ECO"));
  ClearBoardModified();
}

// Who works in millimetres goes on in them, with the same grids.
void KeepMillimetres(const Board& before) {
  if (before.DisplayImperial) return;
  Board& board = *CurrentBoard;
  board.DisplayImperial = false;
  board.SnapGrid = before.SnapGrid;
  board.SnapGridImperial = before.SnapGridImperial;
  board.ComponentGrid = before.ComponentGrid;
  board.VisibleGrid1 = before.VisibleGrid1;
  board.VisibleGrid1Imperial = before.VisibleGrid1Imperial;
  board.VisibleGrid2 = before.VisibleGrid2;
  board.VisibleGrid2Imperial = before.VisibleGrid2Imperial;
}

// The menus are grey, and keys pressed while the file was read don't cut the first picture of the board short.
struct LoadingScope {
  LoadingScope() { EnableFrameMenus(false); }
  ~LoadingScope() { EnableFrameMenus(true); }
  // A member goes after the destructor's body, so the menus come back while repaints are still
  // kept whole.
  UninterruptedRepaints whole;
};

void ShowSavedView(const WorldBox& view, bool hasLocation) {
  // The edges must differ: a box of zeros, as from a caller that gives no view, fails 0 < 0 and
  // leads to the whole board.
  const bool valid = view.X1 >= 0 && view.Y1 >= 0 && view.X2 <= maxCoordinate && view.Y2 <= maxCoordinate &&
                     view.X1 < view.X2 && view.Y1 < view.Y2;
  MarkBoardReady();
  if (valid) {
    ZoomToRect(view.X1, view.Y1, view.X2, view.Y2);
    // Adding half the width to X1 never goes above X2, whereas X1 + X2 could reach twice
    // maxCoordinate. From 1000 to 5000 this gives 1000 + 2000 = 3000.
    SetLocationX(view.X1 + (view.X2 - view.X1) / 2);
    SetLocationY(view.Y1 + (view.Y2 - view.Y1) / 2);
    SnapLocationToGrid();
    RedrawWholeView();
    return;
  }
  // Only a file without a board record gets the middle of its extents as location, each bound
  // halved before the sum to keep that small too. The extents must be computed by then.
  if (!hasLocation) {
    SetLocationX(GetBoardMinX() / 2 + GetBoardMaxX() / 2);
    SetLocationY(GetBoardMinY() / 2 + GetBoardMaxY() / 2);
    SnapLocationToGrid();
  }
  ZoomToBoard();
}

// A board that is open already comes to the top: of two windows on one file, the last to save would undo the other.
void OpenOrShowBoard(const std::string& fileName) {
  const Board* const board = FindOpenBoard(fileName);
  if (!board) return void(OpenBoardFile(fileName));
  // The number is kept, not the window: if the window has gone by the time this runs, Find gives
  // null and nothing happens.
  AfterCommand([number = board->Window] {
    if (BoardWindow* const window = BoardWindow::Find(number)) window->Activate();
  });
}

// Reads the board to find its window, so the board must still exist when a deferred call gets
// here.
void CloseWindowOf(const Board* board) {
  if (BoardWindow* const window = BoardWindow::Find(board->Window)) window->Close();
}

}  // namespace

Board* FindOpenBoard(const std::string& fileName) {
  const auto isOfFile = [&](const Board* board) { return IsSameFile(board->FileName, fileName); };
  const auto found = std::ranges::find_if(OpenBoardList, isOfFile);
  return found == OpenBoardList.end() ? nullptr : *found;
}

bool OpenBoardFile(const std::string& fileName, const WindowPlace& place, const WorldBox& view) {
  // The window comes first because naming and loading work on the current board; a load that fails
  // has to discard it again.
  BoardWindow* const window = OpenBoardWindow(fileName, place);
  if (!window) return false;
  // Declared before the loading scope and so released after it: no command can start until the
  // menus are back and the function is done.
  const HeldInput held;
  const LoadingScope loading;
  MarkBoardNamed();
  NameBoard(fileName);
  SetZoomScale(0);
  bool hasBoardRecord;
  const LoadResult result = LoadBoardFile(fileName, hasBoardRecord);
  if (result == LoadFailed) {
    window->Discard();
    return false;
  }
  NoteBoardChecked(false);
  SetFileDialogDirectory(SplitFileName(fileName).directory);
  EcoLogFileOpened(fileName);
  if (result == LoadedWithDamagedNetlist) SetDamagedNetlistAside();
  window->ShowScrollBars(AreScrollBarsShown());
  // Must precede ShowSavedView, which falls back on the extents when the box is not valid.
  ComputeBoardExtents();
  ShowSavedView(view, hasBoardRecord);
  JoinNetsLeftApart();
  JoinPinsLeftOut();
  return true;
}

void FileNewCommand() {
  static int counter = 0;
  // The number may come back higher than asked. If 1 is asked for and 3 returned, the title is
  // PCB_3 and the next new board asks from 4. The number is used up even when no window opens.
  counter = TakeNumberAmongPeers(counter + 1);  // two programs would take each other's backups for their own
  const std::string title = "PCB_" + std::to_string(counter);
  // Taken before the new window opens, since CurrentBoard is the new board after that; null when
  // no board was open.
  const Board* const before = CurrentBoard;
  if (!OpenBoardWindow(title)) return;
  if (before) KeepMillimetres(*before);
  NameBoard(title);
  EcoLogFileOpened(title);
  ComputeBoardExtents();
  SetLocationX(newBoardStart);
  SetLocationY(newBoardStart);
  SnapLocationToGrid();
  MarkBoardReady();
  ZoomToBoard();
  // From so far away no grid can be seen, and parts are specks; Zoom Last leads back there.
  const Length half = ToLength(std::min(double(Mil(3000)), 15 * GetVisibleGrid2()));
  // The half side is 15 steps of the second visible grid, at most 3000 mil. A grid of 100 mil
  // gives 1500, so the view runs from 14500 to 17500 mil both ways; from 200 mil on the limit
  // holds.
  ZoomToArea(newBoardStart - half, newBoardStart - half, newBoardStart + half, newBoardStart + half);
}

void FileOpenCommand() {
  std::string name;
  if (AskBoardFileToOpen(name)) OpenOrShowBoard(name);
}

// Windows close when no command runs any more.
void FileCloseCommand() {
  // The board is noted now, because another one may be current when the deferred call runs.
  if (CurrentBoard) AfterCommand([board = CurrentBoard] { CloseWindowOf(board); });
}

void CloseAllCommand() {
  AfterCommand([last = CurrentBoard] {
    // Walks a copy, as closing windows can change OpenBoardList on the way. The board that was
    // current is left for the end.
    for (const Board* board : std::vector<Board*>(OpenBoardList))
      if (board != last) CloseWindowOf(board);
    if (last) CloseWindowOf(last);
  });
}

void ExitCommand() { AfterCommand(CloseFrame); }

void BrowseFilesCommand() {
  std::string name = "*";
  ExecFileOpenDialog(name, "");
}

void RunProgramCommand() {
  std::string name;
  // Leaving the dialog without a choice is silent; only a program that was chosen and did not
  // start brings the message.
  if (AskProgramToRun(name) && !LaunchProgram(name)) ShowFileNotFoundMessage(name);
}

void OpenCommandLineBoard() {
  // Each name is copied because LocateFile may change it. A file that isn't found gives a message,
  // and the loop goes on with the next.
  for (std::string name : commandLineBoards)
    if (LocateFile(name))
      OpenOrShowBoard(AbsolutePath(name));
    else
      ShowStopMessage(GetMessageText(126) + "\r" + name);
}

}  // namespace kdx
