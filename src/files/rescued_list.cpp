// rescued_list.cpp: keeps the list in a file among the user's settings.
#include "files/rescued_list.h"

#include <algorithm>
#include <map>

#include "boarddb/board.h"
#include "boarddb/open_boards.h"
#include "common/strings.h"
#include "platform/io_result.h"
#include "platform/peers.h"

namespace kdx {

namespace {

// Keeps the shared list of backups in one file. A RescuedList locks and reads it, callers change
// Boards in memory, and the destructor writes back what differs. `listed` remembers which entry
// belongs to which board of this program; Put and UnlistOwn change both, so that they agree.
std::map<const Board*, RescuedBoard> listed;  // what this program has on the list

std::string ListName() { return ConfigurationDirectory() + "rescued"; }

std::string NameToComeBackTo() {
  if (IsPatternBoard()) return CurrentBoard->PatternLibrary + patternMark + CurrentBoard->PatternName;
  return IsBoardNamed() ? AbsolutePath(GetBoardFileName()) : "";
}

// File names may hold every character but 0. Before the backup's, which is absolute, stands the program's number.
// Without one there is nothing to come back from.
std::vector<RescuedBoard> BoardsOf(const std::string& list) {
  // Starts with one empty name, as back() needs one. Each 0 begins another, so "12/tmp/a", 0, "b",
  // 0 gives three names, the last one empty.
  std::vector<std::string> names{""};
  for (const char c : list) c ? names.back().push_back(c) : void(names.emplace_back());
  std::vector<RescuedBoard> boards;
  // The bound leaves out the empty name after the last 0, and also a pair whose closing 0 is
  // missing.
  for (std::size_t i = 0; i + 2 < names.size(); i += 2) {
    // Splits at the first slash: "12/tmp/a" gives program 12 and backup "/tmp/a". Without a slash,
    // start equals the size and the pair is skipped.
    const std::size_t start = std::min(names[i].find('/'), names[i].size());
    if (start < names[i].size() && !names[i].ends_with('/'))
      boards.push_back({names[i].substr(start), names[i + 1], ParseWholeNumber(names[i].substr(0, start)).value_or(0)});
  }
  return boards;
}

bool IsOfThisProgram(const RescuedBoard& board) {
  return std::ranges::any_of(listed, [&](const auto& entry) { return entry.second == board; });
}

template <typename IsFinished>
void UnlistOwn(IsFinished isFinished) {
  // Asked before the list is built, so that nothing is locked or read when there is nothing to
  // remove.
  if (std::ranges::none_of(listed, isFinished)) return;
  RescuedList list;
  for (const auto& entry : listed)
    if (isFinished(entry)) std::erase(list.Boards, entry.second);
  std::erase_if(listed, isFinished);
}

}  // namespace

RescuedList::RescuedList() : lock_(ListName()) {
  const IoResultAside ofWhoeverWorks;
  before_ = FileExists(ListName()) ? ReadWholeFile(ListName()).value_or("") : "";
  Boards = BoardsOf(before_);
}

// The body runs before lock_ is destroyed, so the file is written while other programs still wait.
RescuedList::~RescuedList() {
  std::string list;
  for (const RescuedBoard& board : Boards)
    list += std::to_string(board.Program) + board.Backup + '\0' + board.FileName + '\0';
  if (list == before_) return;
  const IoResultAside ofWhoeverWorks;
  list.empty() ? DeleteFileIfExists(ListName()) : void(WriteWholeFile(ListName(), list));
}

void RescuedList::Put(const std::string& backup) {
  const RescuedBoard now{AbsolutePath(backup), NameToComeBackTo(), GetProgramNumber()};
  // For a board not listed yet, the lookup adds a blank entry, which matches nothing in Boards; it
  // is filled in below.
  std::erase(Boards, listed[CurrentBoard]);
  // A board that came back has it from the one in whose place it is.
  std::erase_if(Boards, [&](const auto& board) { return board.Backup == now.Backup && board.Program == now.Program; });
  std::erase_if(listed, [&](const auto& entry) { return entry.second.Backup == now.Backup; });
  Boards.push_back(now);
  listed[CurrentBoard] = now;
}

bool RescuedList::IsTaken(const std::string& backup) const {
  const auto own = listed.find(CurrentBoard);
  return std::ranges::any_of(Boards, [&, path = AbsolutePath(backup)](const RescuedBoard& board) {
    return board.Backup == path && (own == listed.end() || own->second != board);
  });
}

void UnlistFinishedBoards() {
  UnlistOwn([](const auto& entry) {
    // The search comes first because a closed board's pointer may no longer be followed; Modified
    // is read only for boards still open.
    return std::ranges::find(OpenBoardList, entry.first) == OpenBoardList.end() || !entry.first->Modified;
  });
}

void UnlistAllBoards() {
  UnlistOwn([](const auto&) { return true; });
}

// Forgets the entries in memory only. With `listed` empty, a later UnlistAllBoards finds nothing
// to remove from the file.
void LeaveBoardsListed() { listed.clear(); }

std::vector<RescuedBoard> TakeRescuedBoards() {
  RescuedList list;
  std::vector<RescuedBoard> taken;
  for (RescuedBoard& board : list.Boards) {
    // An earlier program may have had this one's number.
    const bool isOwn = board.Program == GetProgramNumber();
    // An entry with this program's number that isn't in `listed` was left by an earlier program,
    // so it is taken.
    if (isOwn ? IsOfThisProgram(board) : IsPeerRunning("kdx", board.Program)) continue;
    // Changes the entry in the list itself, so the destructor writes the new owner. Unlist
    // compares the number too and needs the entry as returned here.
    board.Program = GetProgramNumber();
    taken.push_back(board);
  }
  return taken;
}

void Unlist(const RescuedBoard& board) {
  RescuedList list;
  std::erase(list.Boards, board);
}

}  // namespace kdx
