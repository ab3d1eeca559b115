// part_shelf.h: where new parts wait until the user places them.
#pragma once

#include "boarddb/records.h"

namespace kdx {

// Room beside what the board holds, at first on an empty one from the location on. The parts stand on the snap grid,
// one below the other in columns, clear of all copper and of each other. The more there are, the higher the columns.
class PartShelf {
 public:
  PartShelf();
  WorldPoint PlaceFor(const Component* part);  // for its reference point, which is at (0, 0) now

 private:
  WorldPoint next_;
  Length bottom_, top_, left_, right_;
};

}  // namespace kdx
