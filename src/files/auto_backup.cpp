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
#include "files/rescued_list.h"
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

// The next one to write. A file from which other changes may still have to come back is none, and gives way to numbers
// beyond those of the options.
std::string ChooseSlot(const std::string& boardFileName, const RescuedList& list) {
  const int slots = std::clamp(Options->AutoBackupSlots, 1, slotCount);
  std::string oldest;
  FileStamp oldestStamp;
  for (int slot = 0; slot < slots || oldest.empty(); ++slot) {
    const std::string name = SlotName(boardFileName, slot);
    const std::optional<FileStamp> stamp = GetFileStamp(name);
    if (!stamp) return name;
    if (!FileExists(name) || list.IsTaken(name)) continue;  // no place where a directory is
    if (!oldest.empty() && *stamp >= oldestStamp) continue;
    oldest = name;
    oldestStamp = *stamp;
  }
  return oldest;
}

// Who may not read the board may not read its backup.
bool WriteBackup(const std::string& name) {
  Replacement replacement{.rightsOf = IsBoardNamed() ? GetBoardFileName() : ""};
  std::string bytes;
  return EncodeBinaryBoard(bytes) ? WriteWholeFile(name, bytes, &replacement)
                                  : WriteTextBoardFile(name, &replacement, false);
}

// Whether the board's file was read or saved in another directory of this name, whose disk is gone now.
bool HasLostItsDirectory() {
  const std::string& saved = CurrentBoard->Saved.Directory;
  return !saved.empty() && GetDirectoryIdentity(FollowOpenedLink(SavedBoardFileName(GetBoardFileName()))) != saved;
}

// As the file whose name is given to backups. A board that has none yet belongs to no directory of the user's.
std::string BackedUpName() {
  const std::string name = GetBoardFileName();
  return IsBoardNamed() || name.find('/') != name.npos ? name : ConfigurationDirectory() + name;
}

// Where the board's directory takes no file or has gone with its disk, the backup is among the user's settings. Answers
// the file; empty when there is no place at all: the I/O result says why.
std::string MakeBackup() {
  RescuedList list;
  std::string name = ChooseSlot(BackedUpName(), list);
  if (HasLostItsDirectory() || !IsWritable(name) || !WriteBackup(name)) {
    OperationAborted = false;
    TakeIoResult();
    name = ChooseSlot(ConfigurationDirectory() + ExtractFileName(SavedBoardFileName(GetBoardFileName())), list);
    if (!WriteBackup(name)) return {};
  }
  name = AbsolutePath(name);
  if (IsBoardModified()) list.Put(name);
  CurrentBoard->Backup = name;
  ClearModifiedSinceBackup();
  return name;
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
  const std::string name = MakeBackup();
  if (name.empty()) CheckIoError();
  return name;
}

std::string RescueBoard() {
  const AbortAside aside;
  const IoResultAside ofWhoeverWorks;
  const std::string name = MakeBackup();
  TakeIoResult();
  return name;
}

void BackUpChangedBoards() {
  for (Board* board : std::vector<Board*>(OpenBoardList)) {
    const BoardScope scope(board);
    if (IsModifiedSinceBackup() && !IsPatternBoard()) BackUpBoard();
  }
}

std::string BackupFileName(const std::string& boardFileName) { return ChooseSlot(boardFileName, RescuedList()); }

std::string NewestBackupFile() { return NewestBackupFile(BackedUpName()); }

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
