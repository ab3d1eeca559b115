// backup_commands.cpp: when backups are made, and how one comes back.
#include "app/backup_commands.h"

#include <algorithm>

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
#include "netlist/netlist_output.h"
#include "platform/event_loop.h"
#include "platform/files.h"
#include "platform/input.h"
#include "platform/peers.h"
#include "platform/text_file.h"
#include "view/interrupts.h"
#include "view/point_input.h"
#include "view/repaint.h"

namespace kdx {

namespace {

// A command that waits for a point has its board whole, unless it is dragging something.
bool AreBoardsWhole() {
  return !IsPaintingBoard() && !IsWorkInProgress() && (!IsCommandRunning() || IsInPointerLoop());
}

// Two lines for each board: its backup, and its file, which is empty for a board that has none yet.
std::string RescuedListName() { return ConfigurationDirectory() + "rescued"; }

void ListRescuedBoards() {
  std::string list;
  for (Board* board : OpenBoardList) {
    const BoardScope scope(board);
    if (!IsBoardModified() || IsPatternBoard()) continue;
    const std::string backup = NewestBackupFile(GetBoardFileName());
    if (backup.empty()) continue;
    list += AbsolutePath(backup) + "\n" + (IsBoardNamed() ? AbsolutePath(GetBoardFileName()) : "") + "\n";
  }
  if (list.empty()) return;
  const ChangeLock lock(RescuedListName());  // all programs are told at once
  const std::string others = FileExists(RescuedListName()) ? ReadWholeFile(RescuedListName()).value_or("") : "";
  WriteWholeFile(RescuedListName(), others + list);
}

}  // namespace

// What runs is cut short first, as by Escape.
bool RescueBoards() {
  static bool isBusy = false;
  if (isBusy) return false;  // a message of the backup is open
  if (!AreBoardsWhole()) {
    CancelDialogs();
    if (IsInPointerLoop())
      WaitingInput().push_back({.kind = InputEvent::KeyPress, .key = KeyEscape});
    else
      OperationAborted = true;
    return false;
  }
  const ValueScope busy(isBusy, true);
  BackUpChangedBoards();
  ListRescuedBoards();
  if (DefaultsWriter) DefaultsWriter();
  StopListeningToPeers();
  return true;
}

namespace {

// The open board stays as it is until the backup was read.
void RestoreFrom(const std::string& backup) {
  Board* const open = CurrentBoard;
  Board* const restored = NewBoard();
  if (!restored) return ReportOutOfMemory();
  restored->FileName = open->FileName;
  bool hasBoardRecord = false;
  const LoadResult result = LoadBoardFile(backup, hasBoardRecord);
  const bool isRead = result != LoadFailed;
  if (result == LoadedWithDamagedNetlist) SetDamagedNetlistAside();
  if (isRead) ComputeBoardExtents();
  CurrentBoard = open;
  if (!isRead) return FreeBoard(restored);
  GiveWindowTo(restored);
  MarkBoardReady();
  MarkBoardModified();
  RedrawWholeView();
}

Board* FindOpenBoard(const std::string& fileName) {
  const auto found =
      std::ranges::find_if(OpenBoardList, [&](const Board* board) { return IsSameFile(board->FileName, fileName); });
  return found == OpenBoardList.end() ? nullptr : *found;
}

}  // namespace

void StartAutoBackup() {
  ResetAutoBackupClock();
  StartTimer(10'000, [] {
    if (AreBoardsWhole()) AutoBackupTick();
  });
  WhenToldToEnd(RescueBoards);
}

void OfferRescuedBoards() {
  const std::string name = RescuedListName();
  if (!FileExists(name)) return;
  TextFile file(TextEncoding::Utf8);
  std::vector<std::string> lines;
  if (file.OpenForReading(name)) lines = file.ReadLines();
  CheckIoError();
  DeleteFileIfExists(name);
  for (std::size_t i = 0; i + 1 < lines.size(); i += 2) {
    const std::string &backup = lines[i], &fileName = lines[i + 1];
    if (!FileExists(backup) || !AskRestoreBackup(backup)) continue;
    const bool hasFile = FileExists(fileName);
    if (!hasFile) FileNewCommand();
    Board* const board = hasFile ? FindOpenBoard(fileName) : CurrentBoard;
    if (board)
      CurrentBoard = board;
    else if (!OpenBoardFile(fileName))
      continue;
    RestoreFrom(backup);
  }
  FollowActiveWindow();
}

void RestoreFromBackup() {
  if (!CurrentBoard) return;
  if (IsAutoPlacerOpen()) return Beep();  // its window works on this board
  const std::string name = NewestBackupFile(GetBoardFileName());
  if (!name.empty() && (!IsBoardModified() || AskRestoreBackup(name))) RestoreFrom(name);
}

}  // namespace kdx
