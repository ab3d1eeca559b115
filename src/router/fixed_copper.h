// fixed_copper.h: what is joined whatever the router does: by hand, by copper without a net, or because pads touch.
#pragma once

#include <deque>
#include <unordered_map>
#include <utility>
#include <vector>

#include "boarddb/records.h"

namespace kdx {

// Pads and tracks of one net.
struct FixedCopper {
  std::vector<const Pad*> Pads;
  std::vector<const Track*> Tracks;
};

// Looks around a pad when somebody asks for it, and no second time in a run.
class FixedCopperOfBoard {
 public:
  const FixedCopper& Around(Pad* pad);  // the pad is among it

 private:
  std::unordered_map<const Pad*, std::size_t> numbers_;
  std::deque<FixedCopper> groups_;
};

bool IsJoinedAnyway(Pad* a, Pad* b);

// Where copper has joined pads and the connections do not say so yet, some have nothing left to join: they are routed.
void CompleteNeedlessConnections();

// An arc does not say who laid it, but its connection does. While this lives, those that were laid by hand are nobody's
// route: they stay whatever is ripped up.
class HandLaidArcsScope {
 public:
  HandLaidArcsScope();
  ~HandLaidArcsScope();
  HandLaidArcsScope(const HandLaidArcsScope&) = delete;
  HandLaidArcsScope& operator=(const HandLaidArcsScope&) = delete;

 private:
  std::vector<std::pair<Arc*, Connection*>> arcs_;
};

}  // namespace kdx
