// backup_commands.cpp: when backups are made, and how one comes back.
#include "app/backup_commands.h"

#include <string>
#include <vector>

#include "app/board_windows.h"
#include "app/dispatcher.h"
#include "app/file_commands.h"
#include "app/main_frame.h"
#include "boarddb/board.h"
#include "boarddb/extents.h"
#include "boarddb/open_boards.h"
#include "common/messages.h"
#include "common/progress.h"
#include "common/value_scope.h"
#include "files/auto_backup.h"
#include "files/board_files.h"
#include "files/rescued_list.h"
#include "netlist/clearance_check.h"
#include "netlist/net_editing.h"
#include "netlist/net_joining.h"
#include "netlist/netlist_output.h"
#include "platform/event_loop.h"
#include "platform/files.h"
#include "platform/input.h"
#include "platform/peers.h"
#include "view/interrupts.h"
#include "view/point_input.h"
#include "view/repaint.h"
#include "view/zoom.h"

namespace kdx {

namespace {

// A command that waits for a point has its board whole, unless it is dragging something.
bool AreBoardsWhole() {
  return !IsPaintingBoard() && !IsWorkInProgress() && (!IsCommandRunning() || IsInPointerLoop());
}

}  // namespace

// What runs is cut short first, as by Escape.
bool RescueBoards() {
  static bool isBusy = false;
  if (isBusy || !AreBoardsWhole()) {
    CancelDialogs();  // also a message of the backup
    if (isBusy) return false;
    if (IsInPointerLoop())
      WaitingInput().push_back({.kind = InputEvent::KeyPress, .key = KeyEscape, .at = {}});
    else
      StopWork();
    return false;
  }
  const ValueScope busy(isBusy, true);
  UnlistFinishedBoards();
  for (Board* board : std::vector<Board*>(OpenBoardList)) {
    const BoardScope scope(board);
    if (IsBoardModified()) RescueBoard();
  }
  LeaveBoardsListed();
  if (DefaultsWriter) DefaultsWriter();
  StopListeningToPeers();
  return true;
}

namespace {

// The open board stays as it is until the backup was read. Whether it was; a failure has been reported.
bool RestoreFrom(const std::string& backup) {
  Board* const open = CurrentBoard;
  Board* const restored = NewBoard();
  if (!restored) return ReportOutOfMemory(), false;
  restored->FileName = open->FileName;
  const LoadResult result = LoadBoardFile(backup);
  const bool isRead = result != LoadFailed;
  if (result == LoadedWithDamagedNetlist) SetDamagedNetlistAside();
  if (isRead) ComputeBoardExtents();
  CurrentBoard = open;
  if (!isRead) return FreeBoard(restored), false;
  GiveWindowTo(restored);
  CurrentBoard->Backup = backup;
  NoteBoardChecked(false);
  MarkBoardReady();
  MarkBoardModified();
  RescuedList().Put(backup);
  RedrawWholeView();
  JoinNetsLeftApart();
  JoinPinsLeftOut();
  return true;
}

}  // namespace

void StartAutoBackup() {
  ResetAutoBackupClock();
  StartTimer(10'000, [] {
    if (AreBoardsWhole()) BackUpWhenDue();
  });
  WhenToldToEnd(RescueBoards);
}

void BackUpWhenDue() {
  UnlistFinishedBoards();
  AutoBackupTick();
}

void ForgetBackups() { UnlistAllBoards(); }

namespace {

// Makes the board of that file the current one. Where there is no such file, or the changes of another program have
// come back to it already, a new one. False when it can't be opened.
bool GoToBoardOf(const std::string& fileName) {
  Board* const open = FindOpenBoard(fileName);
  if (open && !open->Modified) {
    CurrentBoard = open;
    return true;
  }
  if (!open && FileExists(fileName)) return OpenBoardFile(fileName);
  const std::size_t before = OpenBoardList.size();
  FileNewCommand();
  if (OpenBoardList.size() == before) return false;  // another board would give way
  if (const std::size_t mark = fileName.find(patternMark); mark != fileName.npos)
    SetBoardPattern(fileName.substr(0, mark), fileName.substr(mark + 1));
  return true;
}

}  // namespace

// Each stays on the list until it is refused, its backup was deleted, or what came back is saved or backed up anew.
void OfferRescuedBoards() {
  for (const RescuedBoard& rescued : TakeRescuedBoards()) {
    const bool isThere = FileExists(rescued.Backup);
    if (!isThere && !DirectoryExists(SplitFileName(rescued.Backup).directory)) continue;  // its disk may come back
    if (!isThere || !AskRestoreBackup(rescued.Backup, false)) {
      Unlist(rescued);
      continue;
    }
    if (!GoToBoardOf(rescued.FileName) || !RestoreFrom(rescued.Backup)) continue;
    ZoomToBoard();  // a new window shows another place
  }
  FollowActiveWindow();
}

void RestoreFromBackup() {
  if (!CurrentBoard) return;
  if (IsAutoPlacerOpen()) return Beep();  // its window works on this board
  // Another file may bear a later date.
  const std::string& own = CurrentBoard->Backup;
  const std::string name = FileExists(own) ? own : NewestBackupFile();
  if (name.empty()) return ShowStopMessage("There Is No Backup of " + GetBoardFileName());
  if (AskRestoreBackup(name, true)) RestoreFrom(name);  // what was saved since may be newer
}

}  // namespace kdx
