// routed_board.h: what must hold after every routing run.
#pragma once

#include <gtest/gtest.h>

#include <algorithm>
#include <iterator>
#include <set>
#include <string>

#include "boarddb/connection.h"
#include "boarddb/flags.h"
#include "boarddb/settings.h"
#include "boarddb/walks.h"
#include "clearance/current_net.h"
#include "clearance/sweeps.h"
#include "clearance/touch_search.h"
#include "netlist/clearance_check.h"
#include "support/board_image.h"
#include "support/boards.h"

namespace kdx {

// With its grid in mil, and the clearance between any two things.
struct BareBoard : TestBoard {
  explicit BareBoard(double grid, double clearance) {
    RouterSettings& settings = GetRouterSettings();
    settings.RouteGrid = Mil(grid);
    settings.ResultsFileName.clear();
    settings.LogFileName.clear();
    settings.PassMemory = false;
    DesignRuleSettings& rules = GetDesignRuleSettings();
    for (std::int32_t* kind : {&rules.ArcClearance, &rules.FillClearance, &rules.PadClearance, &rules.TrackClearance,
                               &rules.TextClearance, &rules.ViaClearance})
      *kind = Mil(clearance / 2);
  }
};

// No error marks, and the pads of every routed connection are joined by copper.
inline void ExpectSoundRoutes() {
  RunClearanceCheck();
  int errors = 0;
  ForEachPrimitiveInError([&](PrimitiveHeader*) { ++errors; });
  EXPECT_EQ(errors, 0);
  ForEachConnection([&](Connection* connection) {
    if (!IsConnectionRouted(connection)) return;
    const HitList touched = TouchSearchFromPad(GetConnectionPadA(connection), {.FollowContacts = true});
    EXPECT_TRUE(IsPrimitiveSelected(GetConnectionPadB(connection))) << GetNetName(GetConnectionNet(connection));
    DeselectTouched(touched);
  });
}

inline int CountOpenConnections() {
  int open = 0;
  ForEachConnection([&](Connection* connection) { open += !IsConnectionRouted(connection); });
  return open;
}

// All that the board holds but what the router makes and changes: its copper and the state of connections.
inline std::set<std::string> DescribeFixedThings() {
  std::set<std::string> things;
  for (const auto& [record, text] : TakeBoardImage()) {
    const bool isRouted = (record->Kind == RecordKind::Track && !static_cast<const Track*>(record)->UserPlaced) ||
                          (record->Kind == RecordKind::Via && !static_cast<const Via*>(record)->UserPlaced);
    if (!isRouted && record->Kind != RecordKind::Connection && record->Kind != RecordKind::Net) things.insert(text);
  }
  return things;
}

// What stands in one of them only, at most a few lines.
inline std::string CompareThings(const std::set<std::string>& before, const std::set<std::string>& after) {
  std::vector<std::string> changed;
  std::set_symmetric_difference(before.begin(), before.end(), after.begin(), after.end(), std::back_inserter(changed));
  std::string text;
  for (std::size_t i = 0; i < std::min<std::size_t>(changed.size(), 4); ++i) text += changed[i] + "\n";
  return text;
}

}  // namespace kdx
