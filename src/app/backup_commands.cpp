// backup_commands.cpp: when backups are made, and how one comes back.
#include "app/backup_commands.h"

#include <algorithm>
#include <map>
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
#include "common/strings.h"
#include "common/value_scope.h"
#include "files/auto_backup.h"
#include "files/board_files.h"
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

struct RescuedBoard {
  std::string Backup, FileName;  // the second is empty for a board that has no file yet
  int Program = 0;               // that listed it, and works on it as long as it runs
  bool operator==(const RescuedBoard&) const = default;
};

// Stands between the library and the name of a pattern that was being edited.
constexpr char patternMark = '\3';

std::string NameToComeBackTo() {
  if (IsPatternBoard()) return CurrentBoard->PatternLibrary + patternMark + CurrentBoard->PatternName;
  return IsBoardNamed() ? AbsolutePath(GetBoardFileName()) : "";
}

std::string RescuedListName() { return ConfigurationDirectory() + "rescued"; }

// File names may hold every character but 0. Before the backup's, which is absolute, stands the program's number.
std::vector<RescuedBoard> ReadRescuedList() {
  const std::string list = FileExists(RescuedListName()) ? ReadWholeFile(RescuedListName()).value_or("") : "";
  std::vector<std::string> names{""};
  for (const char c : list) c ? names.back().push_back(c) : void(names.emplace_back());
  std::vector<RescuedBoard> boards;
  for (std::size_t i = 0; i + 2 < names.size(); i += 2) {
    const std::size_t start = std::min(names[i].find('/'), names[i].size());
    boards.push_back({names[i].substr(start), names[i + 1], ParseWholeNumber(names[i].substr(0, start)).value_or(0)});
  }
  return boards;
}

template <class Change>
void ChangeRescuedList(Change change) {
  const ChangeLock lock(RescuedListName());  // all programs are told at once
  std::vector<RescuedBoard> boards = ReadRescuedList();
  change(boards);
  std::string list;
  for (const RescuedBoard& board : boards)
    list += std::to_string(board.Program) + board.Backup + '\0' + board.FileName + '\0';
  list.empty() ? DeleteFileIfExists(RescuedListName()) : void(WriteWholeFile(RescuedListName(), list));
}

// What this program has on the list: the backups of changes that are in no file yet.
using Backups = std::map<const Board*, RescuedBoard>;
Backups listed;

void ListBackups(const Backups& backups) {
  if (backups == listed) return;
  ChangeRescuedList([&](auto& boards) {
    for (const auto& [board, before] : listed) std::erase(boards, before);
    for (const auto& [board, now] : backups) boards.push_back(now);
  });
  listed = backups;
}

// Without those of boards that have been saved or closed.
Backups StillWanted() {
  Backups backups = listed;
  std::erase_if(backups, [](const auto& entry) {
    return std::ranges::find(OpenBoardList, entry.first) == OpenBoardList.end() || !entry.first->Modified;
  });
  return backups;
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
      OperationAborted = true;
    return false;
  }
  const ValueScope busy(isBusy, true);
  Backups rescued = StillWanted();
  for (Board* board : std::vector<Board*>(OpenBoardList)) {
    const BoardScope scope(board);
    if (!IsBoardModified()) continue;
    if (const std::string backup = RescueBoard(); !backup.empty())
      rescued[board] = {AbsolutePath(backup), NameToComeBackTo(), GetProgramNumber()};
  }
  ListBackups(rescued);
  listed.clear();  // they stay there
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
  NoteBoardChecked(false);
  MarkBoardReady();
  MarkBoardModified();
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
  AutoBackupTick();
  Backups backups = StillWanted();
  for (Board* board : std::vector<Board*>(OpenBoardList)) {
    const BoardScope scope(board);
    if (IsBoardModified() && !IsModifiedSinceBackup() && !IsPatternBoard())
      backups[board] = {AbsolutePath(NewestBackupFile(GetBoardFileName())), NameToComeBackTo(), GetProgramNumber()};
  }
  ListBackups(backups);
}

void ForgetBackups() { ListBackups({}); }

namespace {

// Makes the board of that file the current one, or a new one when there is no such file. False when it can't be opened.
bool GoToBoardOf(const std::string& fileName) {
  if (Board* const open = FindOpenBoard(fileName)) {
    CurrentBoard = open;
    return true;
  }
  if (FileExists(fileName)) return OpenBoardFile(fileName);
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
  for (const RescuedBoard& rescued : ReadRescuedList()) {
    if (IsPeerRunning("kdx", rescued.Program)) continue;
    const bool isThere = FileExists(rescued.Backup);
    if (!isThere && !DirectoryExists(SplitFileName(rescued.Backup).directory)) continue;  // its disk may come back
    if (isThere && AskRestoreBackup(rescued.Backup)) {
      if (!GoToBoardOf(rescued.FileName) || !RestoreFrom(rescued.Backup)) continue;
      ZoomToBoard();  // a new window shows another place
      listed[CurrentBoard] = rescued;
      Backups taken = listed;
      taken[CurrentBoard].Program = GetProgramNumber();
      ListBackups(taken);
      continue;
    }
    ChangeRescuedList([&](auto& boards) { std::erase(boards, rescued); });
  }
  FollowActiveWindow();
}

void RestoreFromBackup() {
  if (!CurrentBoard) return;
  if (IsAutoPlacerOpen()) return Beep();  // its window works on this board
  const std::string name = NewestBackupFile(GetBoardFileName());
  if (name.empty()) return ShowStopMessage("There Is No Backup of " + GetBoardFileName());
  if (AskRestoreBackup(name)) RestoreFrom(name);  // what was saved since may be newer
}

}  // namespace kdx
