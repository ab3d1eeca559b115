// auto_backup.cpp: numbered backups beside the board files.
#include "files/auto_backup.h"

#include <algorithm>
#include <optional>

#include "boarddb/board.h"
#include "boarddb/open_boards.h"
#include "common/messages.h"
#include "common/names.h"
#include "common/options.h"
#include "common/progress.h"
#include "files/binary_board.h"
#include "files/board_files.h"
#include "files/text_board.h"
#include "platform/clock.h"
#include "platform/files.h"
#include "platform/io_result.h"

namespace kdx {

namespace {

constexpr int slotCount = 10;

std::int64_t lastBackup = SteadyMilliseconds();

std::string SlotName(const std::string& boardFileName, int slot) {
  return ExistingSpelling(ChangeFileExtension(SavedBoardFileName(boardFileName), "AB" + std::to_string(slot)));
}

bool WriteBackup(const std::string& name) {
  std::string bytes;
  return EncodeBinaryBoard(bytes) ? WriteWholeFile(name, bytes) : WriteTextBoardFile(name, nullptr, false);
}

// Whether the board's file was read or saved in another directory of this name, whose disk is gone now.
bool HasLostItsDirectory() {
  const std::string& saved = CurrentBoard->Saved.Directory;
  return !saved.empty() && GetDirectoryIdentity(FollowBoardLinks(SavedBoardFileName(GetBoardFileName()))) != saved;
}

}  // namespace

void ResetAutoBackupClock() { lastBackup = SteadyMilliseconds(); }

void AutoBackupTick() {
  if (IsWorkInProgress()) return;
  const std::int64_t interval = std::int64_t{Options->AutoBackupInterval} * 60'000;
  if (interval > 0 && SteadyMilliseconds() - lastBackup < interval) return;
  ResetAutoBackupClock();
  if (interval > 0 && !OperationAborted) BackUpChangedBoards();
}

std::string BackUpBoard() {
  const AbortAside aside;
  const std::string name = BackupFileName(GetBoardFileName());
  if (WriteBackup(name)) return ClearModifiedSinceBackup(), name;
  CheckIoError();
  return {};
}

void BackUpChangedBoards() {
  const AbortAside aside;
  for (Board* board : std::vector<Board*>(OpenBoardList)) {
    const BoardScope scope(board);
    OperationAborted = false;
    if (!IsModifiedSinceBackup() || IsPatternBoard()) continue;
    WriteBackup(BackupFileName(GetBoardFileName())) ? ClearModifiedSinceBackup() : CheckIoError();
  }
}

std::string RescueBoard() {
  const AbortAside aside;
  const IoResultAside ofWhoeverWorks;
  const std::string beside = BackupFileName(GetBoardFileName());
  if (!HasLostItsDirectory() && WriteBackup(beside)) return beside;
  OperationAborted = false;
  TakeIoResult();
  std::string name;
  int number = 0;
  do name = ChangeFileExtension(ConfigurationDirectory() + ExtractFileName(beside), "AB" + std::to_string(number++));
  while (FileExists(name));
  return WriteBackup(name) ? name : "";
}

std::string BackupFileName(const std::string& boardFileName) {
  const int slots = std::clamp(Options->AutoBackupSlots, 1, slotCount);
  int oldest = 0;
  std::optional<FileStamp> oldestStamp;
  for (int slot = 0; slot < slots; ++slot) {
    const std::string name = SlotName(boardFileName, slot);
    const std::optional<FileStamp> stamp = GetFileStamp(name);
    if (!stamp) return name;
    if (!FileExists(name) || (oldestStamp && *stamp >= *oldestStamp)) continue;  // no place where a directory is
    oldestStamp = stamp;
    oldest = slot;
  }
  return SlotName(boardFileName, oldest);
}

std::string NewestBackupFile(const std::string& boardFileName) {
  std::string newest;
  FileStamp newestStamp;
  for (int slot = 0; slot < slotCount; ++slot) {
    const std::string name = SlotName(boardFileName, slot);
    const std::optional<FileStamp> stamp = GetFileStamp(name);
    if (!stamp || !FileExists(name) || (!newest.empty() && *stamp <= newestStamp)) continue;
    newest = name;
    newestStamp = *stamp;
  }
  return newest;
}

}  // namespace kdx
