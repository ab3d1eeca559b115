// backup_commands.cpp: when backups are made, and how one comes back.
#include "app/backup_commands.h"

#include "app/board_windows.h"
#include "app/dispatcher.h"
#include "boarddb/board.h"
#include "boarddb/extents.h"
#include "common/messages.h"
#include "common/progress.h"
#include "files/auto_backup.h"
#include "files/board_files.h"
#include "netlist/netlist_output.h"
#include "platform/event_loop.h"
#include "view/interrupts.h"
#include "view/point_input.h"
#include "view/repaint.h"

namespace kdx {

// A command that waits for a point has its board whole, unless it is dragging something.
void StartAutoBackup() {
  ResetAutoBackupClock();
  StartTimer(10'000, [] {
    if (!IsPaintingBoard() && (!IsCommandRunning() || IsInPointerLoop())) AutoBackupTick();
  });
}

// The open board stays as it is until the backup was read.
void RestoreFromBackup() {
  if (!CurrentBoard) return;
  if (IsAutoPlacerOpen()) return Beep();  // its window works on this board
  const std::string name = NewestBackupFile(GetBoardFileName());
  if (name.empty() || (IsBoardModified() && !AskRestoreBackup(name))) return;
  Board* const open = CurrentBoard;
  Board* const restored = NewBoard();
  if (!restored) return ReportOutOfMemory();
  restored->FileName = open->FileName;
  bool hasBoardRecord = false;
  const LoadResult result = LoadBoardFile(name, hasBoardRecord);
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

}  // namespace kdx
