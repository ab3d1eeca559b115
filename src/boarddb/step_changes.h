// step_changes.h: what a step of the history has changed of copper and texts, and how it was before.
#pragma once

#include <cstddef>
#include <map>
#include <memory>
#include <memory_resource>
#include <set>
#include <vector>

#include "boarddb/records.h"
#include "common/numbering.h"

namespace kdx {

struct UndoChanges;
struct UndoRecord;

// A pad, track, via, arc, fill or text that has come, gone, or changed in shape, place, net or plane.
struct ChangedCopper {
  PrimitiveHeader* Primitive;  // as it is now, on the board or off it
  bool WasOnBoard;
  std::shared_ptr<PrimitiveHeader> Copy;  // how it was; null when only its being there has changed

  const PrimitiveHeader* Before() const { return !WasOnBoard ? nullptr : Copy ? Copy.get() : Primitive; }
};

class StepChanges {
 public:
  StepChanges(const UndoChanges& changes, std::size_t from);  // what was recorded from there on

 private:
  std::pmr::monotonic_buffer_resource memory_;  // of the copies: a step may need 100,000

 public:
  std::vector<ChangedCopper> Copper;
  std::set<Net*> Nets;                      // with other nodes or connections than before
  std::map<Connection*, bool> Connections;  // with other states or open ends; whether they were routed
  std::set<int> Planes;                     // with other polygons

 private:
  void TakeBack(const UndoRecord& record);
  void TakeBackCopper(const UndoRecord& record);
  void TakeBackComponent(const UndoRecord& record);
  ChangedCopper& Changed(PrimitiveHeader* primitive);
  PrimitiveHeader* CopyOf(PrimitiveHeader* primitive);

  Numbering<const PrimitiveHeader*> known_;  // as they stand in `Copper`
  std::set<const Net*> newNets_;             // what named them before had no net
};

}  // namespace kdx
