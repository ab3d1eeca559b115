// move_tests.h: what is in the way of moves between neighbouring cells. The searches ask about the same moves over and
// over, for one net after the other: the answers are kept while the copper about a move stays as it is.
#pragma once

#include <cstddef>
#include <cstdint>
#include <vector>

#include "boarddb/records.h"
#include "router/path_commit.h"

namespace kdx {

class MoveTests {
 public:
  void Reset();
  // For a track of the current net, as narrow as any. The move leads to the cell `index`; `mayDisplace` as in FindRoom.
  RoomForRun FindRoom(int plane, int index, int direction, const PathSegment& move, bool mayDisplace);

 private:
  // Whose copper comes too near: nobody's, that of one net, or of several.
  struct Owners {
    const Net* Only = nullptr;
    bool AreSeveral = false;
    void Add(const Net* net);
    bool Block(const Net* net) const { return AreSeveral || (Only && Only != net); }
  };
  struct Answer {
    std::uint64_t Move = 0;
    std::uint32_t Surroundings = 0;
    Owners Staying, Removable;
    bool IsAnyNear = false;  // also of what leaves enough room
  };
  static void Ask(Answer& answer, const PathSegment& move);

  std::vector<Answer> answers_;  // a later move may take the place of an earlier one
};

}  // namespace kdx
