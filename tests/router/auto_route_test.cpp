// auto_route_test.cpp: routing runs on small boards, without a window.
#include "router/auto_route.h"

#include <gtest/gtest.h>

#include "boarddb/extents.h"
#include "boarddb/open_boards.h"
#include "boarddb/pool.h"
#include "boarddb/recorders.h"
#include "boarddb/undo.h"
#include "platform/dialog.h"
#include "routed_board.h"
#include "router/grid_run.h"
#include "router/route_changes.h"
#include "router/route_run.h"
#include "router/router_copper.h"
#include "support/files.h"

namespace kdx {
namespace {

// Two rows of pads, each joined to the pad that lies opposite in the other order: all lines cross.
struct CrossedRows : TestBoard {
  // In the order of the left pads, from the lowest up. The tests reach the single connection of
  // each net through these.
  std::vector<Net*> nets;

  // Writes the global router settings, so a test that wants other values has to set them after the
  // board is built. A count of 0 gives the settings and the two keep-out lines without any net.
  explicit CrossedRows(int count, Length originX = 0) {
    GetRouterSettings().RouteGrid = Mil(25);
    GetRouterSettings().ResultsFileName.clear();
    GetRouterSettings().LogFileName.clear();
    GetRouterSettings().PassMemory = false;
    SetOrigin(originX, 0);
    Component* left = NewComponentAndAdd(Component());
    Component* right = NewComponentAndAdd(Component());
    // With 10 nets, the left pads go up from 1000 to 1900 mil and the right ones down from 2000 to
    // 1100, so net 0 climbs by 1000 mil while net 9 falls by 800.
    for (int i = 0; i < count; ++i)
      nets.push_back(
          PlaceNet("N" + std::to_string(i), {PlacePad(originX + Mil(1000), Mil(1000 + 100 * i), left),
                                             PlacePad(originX + Mil(3000), Mil(1000 + 100 * (count - i)), right)}));
    // The boxes come after the pads, since they are to enclose them.
    for (Component* component : {left, right}) {
      component->Layer = TopLayer;
      ComputeComponentBox(component);
    }
    // These lines close the board below and above the rows but leave its sides open. The right row
    // reaches up to 1000 + 100 * count mil, so a count of 20 would put a pad on the upper line.
    // They do not move with originX.
    PlaceTrack(Mil(500), Mil(500), Mil(5000), Mil(500), KeepOutLayer);
    PlaceTrack(Mil(500), Mil(3000), Mil(5000), Mil(3000), KeepOutLayer);
  }
};

TEST(AutoRoute, RoutesCrossingLinesAndChangesNothingElse) {
  for (const double grid : {250'000.0, 83'333.33}) {
    const CrossedRows board(10, 333'333);
    // Has to follow the board, whose constructor sets a grid of its own. The second value is no
    // whole number, and the origin lies at an odd place too, so rounding gets its chance to go
    // wrong.
    GetRouterSettings().RouteGrid = grid;
    SetLocationX(Mil(1234));
    SetLocationY(Mil(2345));
    const std::set<std::string> before = DescribeFixedThings();
    // A copy, taken before the run, so that the cursor and origin can be compared with what they
    // were and not with themselves.
    const ViewSettings view = *board.board;
    AutoRouteAll();
    EXPECT_EQ(CountOpenConnections(), 0);
    ExpectSoundRoutes();
    EXPECT_EQ(CompareThings(before, DescribeFixedThings()), "");
    EXPECT_EQ(GetLocationXY(), (WorldPoint{view.LocationX, view.LocationY}));
    EXPECT_EQ((WorldPoint{GetOriginX(), GetOriginY()}), (WorldPoint{view.OriginX, view.OriginY}));
    // The second run finds each connection routed. Clearing the mark first shows whether that run
    // alone touches the board.
    ClearBoardModified();
    AutoRouteAll();
    EXPECT_FALSE(IsBoardModified()) << "nothing was left to do";
  }
}

TEST(AutoRoute, NoWayLeadsBeyondTheEdgeOfAllBoards) {
  const CrossedRows board(1);
  Component* const part = NewComponentAndAdd(Component());
  PlaceNet("EDGE", {PlacePad(Mil(10), Mil(1000), part), PlacePad(Mil(10), Mil(1200), part)});
  // This pad belongs to no net and stands halfway between the two of EDGE, so the straight way up
  // is blocked.
  PlacePad(Mil(10), Mil(1100), part);
  part->Layer = TopLayer;
  ComputeComponentBox(part);
  // The fills shut off the right side on both layers from 60 mil on. The pads stand at 10 mil, so
  // a way around the middle one would have to pass left of zero, where no track may lie.
  for (const int layer : {TopLayer, BottomLayer}) PlaceFill({Mil(60), Mil(900), Mil(900), Mil(1300)}, layer);
  AutoRouteAll();
  ForEachTrack([](Track* track) { EXPECT_GE(std::min(track->X1, track->X2), 0); });
}

TEST(AutoRoute, SmoothingShortensAndTakesViasAway) {
  const auto measure = [](bool smooth) {
    // Each call builds its own board, so both runs start from the same 12 crossed nets and differ
    // in the smoothing alone.
    const CrossedRows board(12);
    GetRouterSettings().PassSmoothing = smooth;
    AutoRouteAll();
    EXPECT_EQ(CountOpenConnections(), 0);
    ExpectSoundRoutes();
    int vias = 0;
    ForEachVia([&](Via*) { ++vias; });
    return vias;
  };
  EXPECT_LT(measure(true), measure(false));
}

TEST(AutoRoute, ANetThatDisplacesAnotherIsOneStepForUndo) {
  const CrossedRows board(5);
  GetRouterSettings().MazePasses = 1;
  GetRouterSettings().LayerDirection = {};
  GetRouterSettings().LayerDirection[TopLayer] = 3;
  // The two pieces leave a gap from 1900 to 2000 mil in the line at 2000, and all five nets have
  // to come through it. With the top layer alone they do not all fit.
  PlaceTrack(Mil(2000), Mil(500), Mil(2000), Mil(1900), KeepOutLayer);
  PlaceTrack(Mil(2000), Mil(2000), Mil(2000), Mil(3000), KeepOutLayer);
  AutoRouteAll();
  const int open = CountOpenConnections();
  EXPECT_GT(open, 0);
  GetRouterSettings().LayerDirection[BottomLayer] = 3;
  const BoardImage before = TakeBoardImage();
  Net* openNet = nullptr;
  // Ends with the net of the last open connection that is found; the check above makes sure that
  // there is one.
  ForEachConnection([&](Connection* connection) {
    if (!IsConnectionRouted(connection)) openNet = GetConnectionNet(connection);
  });
  // The group is begun before the first recorded change, so that what is ripped up, laid anew and
  // laid for the first time comes back with a single Undo.
  BeginUndoGroup("Route");
  {
    const ValueScope<bool> recording(UndoRecordingOn, true);
    routeRun.Filter.Net = openNet;
    AutoRouteAll();
    routeRun.Filter = {};
  }
  // Exactly one fewer: the net that had to give way must have been routed again, or the count
  // would be the same as before.
  EXPECT_EQ(CountOpenConnections(), open - 1);
  ExpectSoundRoutes();
  Undo();
  EXPECT_EQ(CompareBoards(before, TakeBoardImage()), "");
}

// Here something takes the routes away before the last pass.
TEST(AutoRoute, ARunThatLeavesMoreOpenIsTakenBack) {
  const CrossedRows board(5);
  AutoRouteAll();
  ASSERT_EQ(CountOpenConnections(), 0);
  const BoardImage before = TakeBoardImage();
  GetRouterSettings().PassMitre = true;
  GetRouterSettings().LogFileName = TestPath("lost.LOG");
  std::vector<Track*> lost;
  // Runs inside the router. It acts once, at the first refresh of the mitre pass, because after
  // that the list is no longer empty. The tracks are collected first and removed afterwards, so
  // the board does not change under the loop that walks over it.
  routeRunSlots.Refresh = [&] {
    if (routeRun.Pass != MitrePass || !lost.empty()) return;
    ForEachTrack([&](Track* track) {
      if (track->Connection) lost.push_back(track);
    });
    for (Track* track : lost) RemoveRouterCopper(track);
  };
  AutoRouteAll();
  // The function refers to a local list, so it must be gone before the test returns.
  routeRunSlots.Refresh = {};
  EXPECT_FALSE(lost.empty());
  EXPECT_EQ(CompareBoards(before, TakeBoardImage()), "");
  EXPECT_TRUE(IsUndoStackEmpty());
  EXPECT_NE(ReadBytes(GetRouterSettings().LogFileName).find("taken back"), std::string::npos);
}

TEST(AutoRoute, ConnectionsThatWereMissingAreNoLoss) {
  const CrossedRows board(2);
  GetRouterSettings().PassPreRoute = true;
  // Together with the lines of the board these make two closed rooms, left and right of 2000 mil.
  // The crossed nets lead from one to the other and cannot be routed, while LATE has both pads in
  // the left one.
  for (const int x : {500, 2000, 5000}) PlaceTrack(Mil(x), Mil(500), Mil(x), Mil(3000), KeepOutLayer);
  // With their connections gone, these nets do not count as open when the run begins. It starts
  // with 1 open connection and ends with 2, since the missing ones are made again, and must still
  // be kept for the one it has routed.
  for (Net* net : board.nets) RemoveConnection(net->Connections);
  const Net* const late = PlaceNet("LATE", {PlacePad(Mil(1000), Mil(2000)), PlacePad(Mil(1500), Mil(2500))});
  AutoRouteAll();
  EXPECT_EQ(CountOpenConnections(), 2) << "beyond the wall";
  EXPECT_TRUE(IsConnectionRouted(late->Connections));
}

// What was routed stays, and no step of the history is left over.
TEST(AutoRoute, ARunWithoutMemoryEndsLikeOneThatWasStopped) {
  // Different limits let the memory run out at different points of the run, from the first record
  // on.
  for (const int records : {0, 1, 7, 20}) {
    const CrossedRows board(6);
    ScriptDialog("OK_STOP", ButtonOk);  // "Out Of Memory"
    LimitRecordMemory(records);
    AutoRouteAll();
    LimitRecordMemory(-1);
    EXPECT_TRUE(OperationAborted && TakeOutOfMemory()) << records;
    // The flag is global and would stop the run of the next round.
    OperationAborted = false;
    EXPECT_TRUE(IsUndoStackEmpty());
    ExpectSoundRoutes();
  }
}

// A via that two routes of a net share goes with the last of them, also when that one was open before.
TEST(AutoRoute, ASharedViaGoesWithItsLastRoute) {
  const CrossedRows board(0);
  PlaceNet("A", {PlacePad(Mil(1000), Mil(1000)), PlacePad(Mil(2000), Mil(1000)), PlacePad(Mil(3000), Mil(1000))});
  ComputeBoardExtents();
  // The trials below are used without a routing run around them, so the grid memory and the cell
  // map that a run would have set up are made by hand here.
  gridRun.Memory.assign(1, {});
  ASSERT_TRUE(gridRun.Cells.Choose({0, 0, 100, 100}, [](int) { return true; }) && BuildCellMap());
  std::vector<Connection*> routes;
  ForEachConnection([&](Connection* connection) { routes.push_back(connection); });
  ASSERT_EQ(routes.size(), 2u);
  const auto route = [&](Connection* connection) {
    SetCurrentConnection(connection);
    const Length at = Mil(1500) + (connection == routes[1] ? 2 : 0);  // as another run may round it
    AddRouterTrack(at, at, Mil(1600), at, TopLayer);
    AddRouterTrack(at, at, at, Mil(1600), BottomLayer);
  };
  const CurrentNetScope net;
  route(routes[0]);
  // Stands where the two tracks of routes[0] meet. The second route turns 2 units beside it and
  // lays no via of its own, so it depends on this one.
  AddRouterVia(Mil(1500), Mil(1500), TopLayer, BottomLayer);
  SetConnectionRouted(routes[0], MazePass);

  {
    // Not accepted, so the board goes back to what it was when the trial ends, and the next block
    // again finds routes[0] with its via and routes[1] open.
    RouteTrial trial;
    trial.Include(routes[1]);
    route(routes[1]);
    trial.MarkRouted(routes[1], MazePass);
    const auto countVias = [] {
      int vias = 0;
      ForEachVia([&](Via*) { ++vias; });
      return vias;
    };
    trial.RipUp(routes[0]);
    EXPECT_EQ(countVias(), 1);
    trial.RipUp(routes[1]);
    EXPECT_EQ(countVias(), 0);
  }
  {  // what was open before is just open again
    RouteTrial trial;
    trial.Include(routes[1]);
    trial.MarkRouted(routes[1], MazePass);
    trial.RipUp(routes[1]);
    trial.Accept();
    EXPECT_FALSE(IsConnectionRippedUp(routes[1]));
  }
  {  // another route has bends on both layers where a new via stands: the via does not stay with that one
    SetCurrentConnection(routes[1]);
    AddRouterTrack(Mil(1500), Mil(1600), Mil(1600), Mil(1600), TopLayer);
    AddRouterTrack(Mil(1500), Mil(1600), Mil(1600), Mil(1600), BottomLayer);
    const BoardImage before = TakeBoardImage();
    {
      RouteTrial trial;
      trial.RipUp(routes[0]);
      SetCurrentConnection(routes[0]);
      AddRouterVia(Mil(1500), Mil(1600), TopLayer, BottomLayer);
      trial.RipUp(routes[0]);
    }
    EXPECT_EQ(CompareBoards(before, TakeBoardImage()), "");
  }
  // This time the second route is laid for good, so that the via is shared again when the first
  // one is ripped up and the change accepted.
  route(routes[1]);
  SetConnectionRouted(routes[1], MazePass);
  const BoardImage before = TakeBoardImage();
  BeginUndoGroup("Route");
  {
    const ValueScope<bool> recording(UndoRecordingOn, true);
    const TrialRecordingScope trials;
    RouteTrial trial;
    trial.RipUp(routes[0]);
    trial.Accept();
  }
  // Makes sure that the trial did change the board; otherwise the comparison after Undo would
  // prove nothing.
  EXPECT_NE(CompareBoards(before, TakeBoardImage()), "");
  Undo();
  EXPECT_EQ(CompareBoards(before, TakeBoardImage()), "");
  gridRun = {};
}

TEST(AutoRoute, WhatIsChosenIsNotRoutedInPlaceOfTheRest) {
  const CrossedRows board(2);
  Connection *const chosen = board.nets[0]->Connections, *const other = board.nets[1]->Connections;
  SetConnectionRouted(other, MazePass);
  // Each round routes one connection and loses another, so the number of open ones stays the same.
  // With the filter set, the lost one lies outside what was chosen and the exchange is refused;
  // without a net in the filter it is accepted. The refused trial leaves the board as it was for
  // the second round.
  for (Net* filter : {board.nets[0], static_cast<Net*>(nullptr)}) {
    const ValueScope<RouteFilter> only(routeRun.Filter, {.Net = filter});
    RouteTrial trial;
    trial.RipUp(other);
    trial.Include(chosen);
    trial.MarkRouted(chosen, MazePass);
    EXPECT_EQ(trial.AcceptWithoutLoss(), !filter);
  }
}

// Walls on the top layer leave no other way than down to another layer.
struct WalledIn : CrossedRows {
  // Builds a closed frame at the given distance around the line from left to right at a height of
  // 1000 mil. For 1000, 2000 and 46 it runs from 954 to 2046 mil across and from 954 to 1046 mil
  // up.
  WalledIn(Length left, Length right, Length reach) : CrossedRows(0) {
    DesignRuleSettings& rules = GetDesignRuleSettings();
    rules.TrackClearance = rules.ViaClearance = rules.PadClearance = Mil(5);
    for (const Length y : {Mil(1000) - reach, Mil(1000) + reach}) PlaceTrack(left - reach, y, right + reach, y);
    for (const Length x : {left - reach, right + reach}) PlaceTrack(x, Mil(1000) - reach, x, Mil(1000) + reach);
  }
};

TEST(AutoRoute, ARouteMayChangeItsLayerRightAtAnOpenEnd) {
  const WalledIn board(Mil(1000), Mil(2000), Mil(46));
  Pad* pad = PlacePad(Mil(1000), Mil(1000), nullptr, TopLayer);
  Net* net = PlaceNet("N", {pad, PlacePad(Mil(3000), Mil(1000), nullptr, BottomLayer)});
  Track* begun = PlaceTrack(Mil(1000), Mil(1000), Mil(2000), Mil(1000));
  SetNet(begun, net);
  // The begun track belongs to the connection, whose end is then moved to the far end of the
  // track. The router has to go on from 2000 mil, still inside the frame, and change its layer
  // there.
  SetCopperConnection(begun, net->Connections);
  MoveConnectionEndTo(Mil(2000), Mil(1000), TopLayer, net, net->Connections, true);
  AutoRouteAll();
  EXPECT_EQ(CountOpenConnections(), 0);
  ExpectSoundRoutes();
}

TEST(AutoRoute, NoBlindViaStandsOnASurfacePad) {
  // A frame of 92 mil around a single pad: a via would have to stand on the pad or close to it, so
  // the connection is expected to stay open.
  const WalledIn board(Mil(1000), Mil(1000), Mil(46));
  RouterSettings& settings = GetRouterSettings();
  settings.ViaType = 1;
  settings.BlindBuriedVias = true;
  settings.LayerDirection[2] = 3;
  PlaceNet("N", {PlacePad(Mil(1000), Mil(1000), nullptr, TopLayer), PlacePad(Mil(3000), Mil(1000))});
  AutoRouteAll();
  EXPECT_EQ(CountOpenConnections(), 1);
  ExpectSoundRoutes();
}

TEST(AutoRoute, LockedTracksStayWhereTheyAre) {
  const CrossedRows board(4);
  AutoRouteAll();
  std::vector<std::pair<Track*, WorldPoint>> locked;
  ForEachTrack([&](Track* track) {
    LockPrimitive(track);
    locked.push_back({track, {track->X1, track->Y1}});
  });
  // The new net runs up the middle, from 900 to 1800 mil, across the routes just locked. Both the
  // maze and the smoothing would have reason to move them.
  PlaceNet("LATE", {PlacePad(Mil(2000), Mil(900)), PlacePad(Mil(2000), Mil(1800))});
  GetRouterSettings().PassSmoothing = true;
  AutoRouteAll();
  for (const auto& [track, place] : locked) {
    // Looks first whether the track is still on the board, since one that was ripped up and laid
    // again would be another record.
    EXPECT_TRUE(IsLinked(track));
    EXPECT_EQ(track->X1, place.X);
  }
  ExpectSoundRoutes();
}

}  // namespace
}  // namespace kdx
