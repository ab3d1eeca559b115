// rescued_list.h: the backups of changes that are in no file yet. The next session offers them, should this one be cut
// off. All running programs share the list.
#pragma once

#include <string>
#include <vector>

#include "platform/files.h"

namespace kdx {

struct Board;

struct RescuedBoard {
  std::string Backup, FileName;  // the second is empty for a board that has no file yet
  int Program = 0;               // that listed it, and works on it as long as it runs
  bool operator==(const RescuedBoard&) const = default;
};

// The other programs wait while it lives; what has changed is written at its end. One at a time.
class RescuedList {
 public:
  RescuedList();
  ~RescuedList();
  RescuedList(const RescuedList&) = delete;
  RescuedList& operator=(const RescuedList&) = delete;

  std::vector<RescuedBoard> Boards;

  // From now on the current board comes back from this file, and from no other one.
  void Put(const std::string& backup);
  // Whether the changes of another board would come back from that file.
  bool IsTaken(const std::string& backup) const;

 private:
  ChangeLock lock_;
  std::string before_;
};

void UnlistFinishedBoards();  // those that have been saved or closed
void UnlistAllBoards();       // of this program
void LeaveBoardsListed();     // the program ends, and they stay for the next session

// What no running program works on. It is this one's from now on, so that no other program asks for it, too.
std::vector<RescuedBoard> TakeRescuedBoards();
void Unlist(const RescuedBoard& board);

// Stands between the library and the name of a pattern that was being edited.
inline constexpr char patternMark = '\3';

}  // namespace kdx
