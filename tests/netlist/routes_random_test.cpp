// routes_random_test.cpp: a person who routes by hand, moves parts and edits at random. What counts as routed has
// copper, and the error marks are always those that a check of the whole board gives.
#include <gtest/gtest.h>

#include <filesystem>
#include <random>
#include <set>

#include "app/file_commands.h"
#include "boarddb/connection.h"
#include "boarddb/flags.h"
#include "boarddb/lookups.h"
#include "boarddb/net.h"
#include "boarddb/pad.h"
#include "clearance/planes.h"
#include "clearance/record_shapes.h"
#include "clearance/sweeps.h"
#include "clearance/touch_search.h"
#include "netlist/clearance_check.h"
#include "netlist/unrouting.h"
#include "platform/dialog.h"
#include "support/editing.h"
#include "support/files.h"

namespace kdx {
namespace {

// Plays a user at the board window with clicks, keys and commands drawn from a seeded generator,
// so a failing seed can be run again. ClickAt and the helpers above it queue steps; RunToTheEnd
// then starts a command and waits until the queue has been used up. One test compares routed
// connections with the copper that is found from their pads, the other compares the live error
// marks with those of a full check.
class RoutesRandom : public Editing, public testing::WithParamInterface<int> {
 protected:
  void SetUp() override {
    Editing::SetUp();
    // The old handler is kept in complaint_ because whenScriptFails outlives the test; TearDown
    // puts it back after dropping the scripts nobody used.
    complaint_ = std::exchange(whenScriptFails, [](const std::string&) {});  // unanswered dialogs are cancelled
    const std::string file = TestPath("sensor.pcb");
    std::filesystem::copy_file(examplePath, file);
    ASSERT_TRUE(OpenBoardFile(file));
    window = BoardWindow::Find(CurrentBoard->Window);
    ZoomToBoard();
    SetSnapGrid(Mil(10));
    Options->ConfirmDelete = false;
    Options->DragTracksMode = DragConnectedTracks;
  }
  void TearDown() override {
    TakeUnusedScripts();
    whenScriptFails = complaint_;
    Editing::TearDown();
  }

  // Gives 0 to limit - 1. The limit must be above zero, so OneOf needs a list with at least one
  // entry.
  int Below(int limit) { return int(random_() % unsigned(limit)); }
  template <class T>
  const T& OneOf(const std::vector<T>& all) {
    return all[std::size_t(Below(int(all.size())))];
  }

  void ClickAt(double x, double y) {
    const Pixel at = WorldToScreenPoint(ClampToArea(std::int64_t(x)), ClampToArea(std::int64_t(y)));
    const Canvas& canvas = window->GetCanvas();
    // A place outside the view becomes a click near the border: on a canvas 800 pixels wide, x
    // ends up between 5 and 794. The pixel is worked out when the click is queued, not when it is
    // posted.
    const Pixel inside{std::clamp(at.x, 5, canvas.Width() - 6), std::clamp(at.y, 5, canvas.Height() - 6)};
    steps.push_back([=, this] { PostClick(*window, inside); });
  }
  // Each offset runs from -200 to 199 mils.
  void ClickNear(WorldPoint place) { ClickAt(place.X + Mil(Below(400) - 200), place.Y + Mil(Below(400) - 200)); }

  // Whatever the command has left of the steps comes before the next one.
  void RunToTheEnd(int command) {
    // The queued step holds a reference to this local, which stays valid because the loop below
    // does not return before the step has run.
    bool done = false;
    // The Escapes come behind the clicks already queued, so a command that still waits for input
    // gets them before the flag is set.
    for (int i = 0; i < 3; ++i) Key(KeyEscape);
    steps.push_back([&done] { done = true; });
    RunCommand(command, 0);
    while (!done) Settle();
  }

  // Along one of the connections, with detours, as far as its other end or not.
  void RouteByHand() {
    std::vector<const Connection*> all;
    ForEachConnection([&](Connection* connection) { all.push_back(connection); });
    const Connection* const connection = OneOf(all);
    const Pad *const a = GetConnectionPadA(connection), *const b = GetConnectionPadB(connection);
    // Part 0 is pad A and part 1 is pad B; from 1000 to 3000, part 0.2 gives 1400. Subtracting as
    // doubles keeps the difference from overflowing.
    const auto along = [&](double part) {
      return WorldPoint{Length(a->X + part * (double(b->X) - a->X)), Length(a->Y + part * (double(b->Y) - a->Y))};
    };
    const WorldPoint start = along(0.2);
    ClickAt(start.X, start.Y);
    for (int turns = Below(4); turns > 0; --turns) {
      if (Below(3) == 0) Key(OneOf<int>({KeySpace, KeyBackspace, 'V', 'P', 'C', KeyKeypadMultiply, KeyKeypadAdd}));
      ClickNear(along(Below(10) / 10.0));
    }
    // With no click at all on pad B the route may stay unfinished, which leaves an open end for
    // ExpectRoutesOfCopper to look at.
    for (int click = Below(3); click > 0; --click) ClickAt(b->X, b->Y);
    RunToTheEnd(280);
  }

  void MoveAPart() {
    std::vector<WorldPoint> places;
    ForEachComponent([&](Component* part) {
      // Each edge is halved before the addition, so the sum stays within the range of a
      // coordinate.
      places.push_back({part->BoxX1 / 2 + part->BoxX2 / 2, part->BoxY1 / 2 + part->BoxY2 / 2});
    });
    const WorldPoint place = OneOf(places);
    ClickAt(place.X, place.Y);
    if (Below(2)) Key(OneOf<int>({KeySpace, 'X', 'Y'}));
    ClickNear(place);
    RunToTheEnd(183);
  }

  // Whether copper leads from the pad to the place, or to the other pad.
  static bool IsJoined(Pad* from, const Pad* to) {
    // The search is a mere question, so undo recording is off meanwhile and the selection is
    // cleared before and after. The hit list is still read once its entries are deselected.
    const ValueScope unrecorded(UndoRecordingOn, false);
    DeselectAll();
    const HitList touched = TouchSearchFromPad(from, {.FollowContacts = true});
    DeselectTouched(touched);
    return std::ranges::any_of(touched, [&](PrimitiveHeader* copper) {
      // A proxy pad is only a place, so some touched copper must reach a tiny circle there on its
      // layer. A real pad has to be among the hits itself.
      return IsProxyPad(to) ? PrimitiveTouchesShape(copper, CircleShape(to->X, to->Y, 4, to->Layer)) : copper == to;
    });
  }

  // A route that was opened in its middle may have its two open ends the other way round.
  static void ExpectRoutesOfCopper() {
    ForEachConnection([](Connection* connection) {
      Pad *const a = GetConnectionRealPadA(connection), *const b = GetConnectionRealPadB(connection);
      const std::string name = FormatPinName(a) + " to " + FormatPinName(b);
      // Only one direction is checked: a connection that counts as open may still have copper.
      if (IsConnectionRouted(connection)) {
        EXPECT_TRUE(ArePadsJoinedByPlane(a, b) || IsJoined(a, b)) << name;
      }
      for (const Pad* end : {GetConnectionPadA(connection), GetConnectionPadB(connection)}) {
        if (IsProxyPad(end)) {
          EXPECT_TRUE(IsJoined(a, end) || IsJoined(b, end)) << "open end of " << name;
        }
      }
    });
  }

  static std::set<const PrimitiveHeader*> Marked() {
    std::set<const PrimitiveHeader*> marked;
    ForEachPrimitiveInError([&](PrimitiveHeader* primitive) { marked.insert(primitive); });
    return marked;
  }

 private:
  std::mt19937 random_{unsigned(GetParam())};
  std::function<void(const std::string&)> complaint_;
};

TEST_P(RoutesRandom, WhatCountsAsRoutedHasCopper) {
  Options->LiveClearanceCheck = false;
  BeginUndoGroup("Unroute All");
  UnrouteAllCopper();
  // Stops after the first step that fails, so later steps do not bury the one that broke the rule.
  for (int step = 0; step < 12 && !HasFailure(); ++step) {
    Options->CornerMode = 1 + Below(4);
    Options->DynamicReconnect = Below(2);
    Options->LoopRemoval = Below(2);
    // Three steps in four route, the fourth moves a part.
    Below(4) ? RouteByHand() : MoveAPart();
    ExpectRoutesOfCopper();
  }
}

TEST_P(RoutesRandom, MarksAreThoseOfTheWholeCheck) {
  RunClearanceCheck();
  for (int step = 0; step < 20 && !HasFailure(); ++step) {
    std::vector<WorldPoint> places;
    ForEachPrimitive([&](PrimitiveHeader* primitive) {
      const WorldBox box = GetIndexBox(primitive);
      places.push_back({box.X1 / 2 + box.X2 / 2, box.Y1 / 2 + box.Y2 / 2});
      // About one primitive in thirty is selected, which gives commands that work on a selection
      // something to do.
      if (Below(30) == 0) SelectPrimitive(primitive);
    });
    for (int click = 1 + Below(4); click > 0; --click) ClickNear(OneOf(places));
    // Answers for up to four questions. Those left over are dropped after the command, or they
    // would answer questions of the next step.
    for (int answer = 0; answer < 4; ++answer) ScriptDialog("YES_NO", ButtonYes);
    // Places, moves, breaks, deletes, copies, pastes and unroutes.
    const int command = OneOf<int>({248, 237, 234, 231, 198, 183, 199, 38, 49, 90, 29, 39, 536, 533, 81});
    RunToTheEnd(command);
    TakeUnusedScripts();
    // The live marks must be copied before the full check runs, since that check sets the marks
    // anew.
    const auto live = Marked();
    RunClearanceCheck();
    EXPECT_EQ(live, Marked()) << "after " << command;
  }
}

// The end of the range is left out, so the seeds are 1 to 5.
INSTANTIATE_TEST_SUITE_P(Seeds, RoutesRandom, testing::Range(1, 6));

}  // namespace
}  // namespace kdx
