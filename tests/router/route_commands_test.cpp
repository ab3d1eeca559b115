// route_commands_test.cpp: the route commands as a person uses them.
#include "router/commands/route_commands.h"

#include <gtest/gtest.h>

#include "app/dispatcher.h"
#include "boarddb/recorders.h"
#include "boarddb/undo.h"
#include "common/progress.h"
#include "platform/dialog.h"
#include "routed_board.h"
#include "router/auto_route.h"
#include "router/route_run.h"
#include "support/editing.h"
#include "support/files.h"

namespace kdx {
namespace {

// Drives the route commands on a small board with scripted dialogs, points and keys, then judges
// them by the connections still open, the copper laid, the files written and what Undo brings
// back. Answers and input are queued before a command starts, because it takes them while it runs.
// Several tests put a function of their own into the shared routeRunSlots.Refresh to look into a
// run or to stop it, and must put the former one back afterwards.
constexpr int routePicked = 5, routeSelected = 276, routeAll = 277, routeConnection = 279, routeManual = 280,
              routeNet = 281, routePadToPad = 282, setupRouter = 506;

// Both nets are a level pair of pads 1000 mil apart, so a test starts with two open connections,
// each of which one straight track can close. The board name is set but no such file is written;
// the names of the results and the log are derived from it.
struct RouteCommands : Editing {
  void SetUp() override {
    Editing::SetUp();
    PlaceNet("A", {PlacePad(Mil(500), Mil(500)), PlacePad(Mil(1500), Mil(500))});
    PlaceNet("B", {PlacePad(Mil(500), Mil(900)), PlacePad(Mil(1500), Mil(900))});
    SetBoardFileName(TestPath("board.pcb"));
    GetRouterSettings().PassMemory = false;
  }
};

TEST_F(RouteCommands, RouteAllSavesBesideTheSourceAndWritesItsLog) {
  // Gives the undo stack something to lose: the cancelled command must leave it alone, while the
  // completed run below empties it.
  BeginUndoGroup("Something");
  RecordCreated(RecordKind::Track, PlaceTrack(Mil(100), Mil(100), Mil(200), Mil(100)));
  // Cancel in the last dialog costs nothing.
  ScriptDialog("GET_SAVE_AS_FILENAME", ButtonOk);
  // This question comes between the two file dialogs here; the tests that record nothing for undo
  // script the file dialogs alone.
  ScriptDialog("YES_NO", ButtonYes);
  ScriptDialog("GET_SAVE_AS_FILENAME", ButtonCancel);
  RunCommand(routeAll, 0);
  EXPECT_FALSE(IsUndoStackEmpty());
  EXPECT_EQ(CountOpenConnections(), 2);

  ForEachPad([](Pad* pad) { SetPadX(pad, pad->X + Mil(7)); });  // during the run the board lies elsewhere
  ScriptDialog("GET_SAVE_AS_FILENAME", ButtonOk);
  ScriptDialog("YES_NO", ButtonYes);
  ScriptDialog("GET_SAVE_AS_FILENAME", ButtonOk);
  bool wasShown = false;
  const auto refresh = routeRunSlots.Refresh;
  // The status dialog is open during the run only, so it has to be looked for from within. The
  // former function is still called, to keep the picture up to date.
  routeRunSlots.Refresh = [&] {
    refresh();
    wasShown |= FindOpenDialog("ROUTE_STATUS") != nullptr;
  };
  RunCommand(routeAll, 0);
  // The function put in refers to locals of this test and must not outlive it.
  routeRunSlots.Refresh = refresh;
  EXPECT_TRUE(wasShown);
  ExpectFreshPicture();
  EXPECT_EQ(FindOpenDialog("ROUTE_STATUS"), nullptr);
  EXPECT_TRUE(IsUndoStackEmpty());
  EXPECT_EQ(CountOpenConnections(), 0);
  // The results get an R behind the source name, board.pcb becoming boardR.PCB, and the open board
  // takes that name. Nothing is written under the old one.
  EXPECT_EQ(GetBoardFileName(), TestPath("boardR.PCB"));
  EXPECT_FALSE(IsBoardModified());
  EXPECT_FALSE(FileExists(TestPath("board.pcb")));
  const std::string log = ReadBytes(TestPath("boardR.LOG"));
  EXPECT_NE(log.find("Totals                2 (100.00%)"), log.npos) << log;
}

TEST_F(RouteCommands, WhatStaysOpenIsToldAndListed) {
  // Two level and two upright tracks at 400 and 600 close a square around the pad at 500,500. The
  // first pad of net B, at 500,900, lies outside, so just one of the two connections is blocked.
  for (const int side : {400, 600}) {  // a wall around the first pad of net A
    PlaceTrack(Mil(400), Mil(side), Mil(600), Mil(side), KeepOutLayer);
    PlaceTrack(Mil(side), Mil(400), Mil(side), Mil(600), KeepOutLayer);
  }
  std::string told;
  for (int i = 0; i < 2; ++i) ScriptDialog("GET_SAVE_AS_FILENAME", ButtonOk);
  // The text has to be read before the click, which closes the dialog.
  ScriptDialog("OK_INFO", [&](Dialog& dialog) {
    told = dialog.GetText(101);
    dialog.Click(ButtonOk);
  });
  RunCommand(routeAll, 0);
  EXPECT_EQ(told, "1 of 2 Connections Are Still Open\rSee boardR.LOG");
  const std::string log = ReadBytes(TestPath("boardR.LOG"));
  EXPECT_NE(log.find("Net Name : A"), log.npos) << log;
  EXPECT_EQ(log.find("Net Name : B"), log.npos) << log;
}

TEST_F(RouteCommands, AStoppedRunIsNotSavedAndSaysWhereItStands) {
  std::string told;
  for (int i = 0; i < 2; ++i) ScriptDialog("GET_SAVE_AS_FILENAME", ButtonOk);
  ScriptDialog("OK_STOP", [&](Dialog& dialog) {
    told = dialog.GetText(101);
    dialog.Click(ButtonOk);
  });
  // The stop is held back until the maze pass, so that it meets a run under way and not one about
  // to start. The |= keeps a stop that was already set.
  const auto refresh = std::exchange(routeRunSlots.Refresh, [] { OperationAborted |= routeRun.Pass == MazePass; });
  RunCommand(routeAll, 0);
  routeRunSlots.Refresh = refresh;
  EXPECT_GT(CountOpenConnections(), 0);
  EXPECT_NE(told.find("0 of 2 connections are routed on board.pcb, not saved yet"), told.npos) << told;
  // A stopped run leaves its log but no results, and the board keeps its old name and counts as
  // modified, so the user can still decide about it.
  EXPECT_FALSE(FileExists(TestPath("boardR.PCB")));
  EXPECT_NE(ReadBytes(TestPath("boardR.LOG")).find("The run was stopped"), std::string::npos);
  EXPECT_EQ(GetBoardFileName(), TestPath("board.pcb"));
  EXPECT_TRUE(IsBoardModified());
}

TEST_F(RouteCommands, ABoardThatCannotBeSavedKeepsItsNameAndItsMark) {
  // The folder is never created, so saving fails after the routing is done: no connection is open
  // any more, yet name and mark must stay as they were.
  GetRouterSettings().ResultsFileName = TestPath("missing/boardR.pcb");
  ScriptDialog("OK_STOP", ButtonOk);
  AutoRouteAll();
  EXPECT_EQ(CountOpenConnections(), 0);
  EXPECT_EQ(GetBoardFileName(), TestPath("board.pcb"));
  EXPECT_TRUE(IsBoardModified());
}

TEST_F(RouteCommands, RouteNetIsAStepOfItsOwn) {
  // Halfway between the pads of net A, on the line of its open connection.
  Point(1000, 500);
  RunCommand(routeNet);
  EXPECT_EQ(CountOpenConnections(), 1);
  EXPECT_EQ(Copper().size(), 1u);
  Undo();
  EXPECT_EQ(CountOpenConnections(), 2);
  EXPECT_TRUE(Copper().empty());
}

// It would ask for the next one, and route nothing any more.
TEST_F(RouteCommands, AStopAlsoEndsTheCommandThatPicks) {
  for (const int command : {routeNet, routeConnection}) {
    const auto refresh = std::exchange(routeRunSlots.Refresh, [] { OperationAborted = true; });
    // Starts as true, so the test also fails if the step below never gets its turn.
    bool asksAgain = true;
    Point(1000, 500);
    // Queued behind the point, this runs when input is next wanted. By then the command must have
    // ended.
    steps.push_back([&] { asksAgain = IsCommandRunning(); });
    RunCommand(command);
    routeRunSlots.Refresh = refresh;
    EXPECT_FALSE(asksAgain) << command;
  }
}

TEST_F(RouteCommands, OneConnectionTwoPadsAndTheRestOfAManualRoute) {
  Point(1000, 500);
  RunCommand(routeConnection);
  EXPECT_EQ(Copper(), std::vector<std::string>{"track 1 500,500 1500,500"});
  EXPECT_EQ(CountOpenConnections(), 1);
  Undo();

  Point(500, 500);
  Point(1500, 500);
  RunCommand(routePadToPad);
  EXPECT_EQ(Copper(), std::vector<std::string>{"track 1 500,500 1500,500"});
  Undo();
  EXPECT_TRUE(Copper().empty());
  // Redo brings the track back, but must not leave the pads selected that were picked for the
  // command.
  Redo();
  ForEachPad([](const Pad* pad) { EXPECT_FALSE(IsPrimitiveSelected(pad)); });
  Undo();

  // By hand as far as the middle, then key C.
  const BoardImage before = TakeBoardImage();
  // Picks the connection of net B near its left pad; the track then starts at the pad itself, at
  // 500,900, not at the point.
  Point(600, 900);
  Point(1000, 900);
  Key('C');
  RunCommand(routeManual);
  // The half laid by hand ends at 1000,900 and the router adds the rest up to 1500,900.
  EXPECT_EQ(Copper(), (std::vector<std::string>{"track 1 1000,900 1500,900", "track 1 500,900 1000,900"}));
  EXPECT_EQ(CountOpenConnections(), 1);
  ExpectSoundRoutes();
  // A single Undo takes back both halves, the one laid by hand and the one routed.
  Undo();
  EXPECT_EQ(CompareBoards(before, TakeBoardImage()), "") << "the line of the connection is there again, too";
}

TEST_F(RouteCommands, KeyCFromAnOpenEndOrToAnotherPadIsTakenBackWhole) {
  // Runs the manual route with the input queued beforehand and counts the open connections before
  // Undo, as the count would otherwise be that of the old board. The image is taken after any
  // earlier track was laid, so that track has to survive.
  const auto runAndTakeBack = [this] {
    const BoardImage before = TakeBoardImage();
    RunCommand(routeManual);
    const int open = CountOpenConnections();
    Undo();
    Settle();
    EXPECT_EQ(CompareBoards(before, TakeBoardImage()), "");
    ExpectFreshPicture();
    return open;
  };
  RefreshCommand();
  Options->CornerMode = 1;
  Point(600, 900);
  Point(800, 900);
  // Leaves the track from the left pad with an open end, outside the helper, so it is there when
  // the next route starts from it.
  Key(KeyEscape);
  RunCommand(routeManual);
  Point(900, 900);
  Point(1000, 1000);
  Key('C');
  // Net B is joined and net A is the one left open.
  EXPECT_EQ(runAndTakeBack(), 1);

  // Meant for the far pad, led to the near one: the far one is still to be joined.
  Options->DynamicReconnect = true;
  Pad* const start = PlacePad(Mil(300), Mil(1300));
  PlaceNet("C", {PlacePad(Mil(1000), Mil(1400)), start, PlacePad(Mil(1800), Mil(1200))});
  RefreshCommand();
  Point(700, 1300);
  Point(600, 1350);
  Key('C');
  // A and B have one open connection each and C has two, four in all; joining the near pad closes
  // one and leaves three.
  EXPECT_EQ(runAndTakeBack(), 3);
}

TEST_F(RouteCommands, SelectedComponentsStaySelected) {
  Component* part = PlaceComponent(Mil(500), Mil(1200), 1);
  NameComponent(part, "U1");
  PlaceNet("C", {FirstComponentPad(part), PlacePad(Mil(1500), Mil(1200))});
  SelectComponentWithMembers(part);
  RunCommand(routeSelected, 0);
  // The one track belongs to net C: nets A and B have no selected pad and are left alone.
  EXPECT_EQ(Copper(), std::vector<std::string>{"track 1 500,1200 1500,1200"});
  EXPECT_TRUE(IsPrimitiveSelected(part));
  EXPECT_TRUE(IsPrimitiveSelected(FirstComponentPad(part)));
}

TEST_F(RouteCommands, PickedConnectionsAreRoutedOneByOne) {
  const WorldPoint origin{GetOriginX(), GetOriginY()};
  // The board lies elsewhere meanwhile, but looks as before.
  for (const Pixel at : {At(1000, 500), At(1000, 1300), At(1000, 900)})
    steps.push_back([=, this] { PostClick(*window, at); });
  RunCommand(routePicked, 1);
  EXPECT_EQ(CountOpenConnections(), 0);
  EXPECT_EQ(Copper(), (std::vector<std::string>{"track 1 500,500 1500,500", "track 1 500,900 1500,900"}));
  EXPECT_EQ((WorldPoint{GetOriginX(), GetOriginY()}), origin);
  Undo();
  Settle();
  // Taking back the last route reopens one connection, where a single step for the whole command
  // would have reopened both.
  EXPECT_EQ(CountOpenConnections(), 1) << "each is a step of the history";
}

// The origin stands half a step aside meanwhile, and the status line holds the location to the grid around it.
TEST_F(RouteCommands, TheLocationStaysWhereItWas) {
  Component* part = PlaceComponent(Mil(510), Mil(1210), 1);
  NameComponent(part, "U1");
  PlaceNet("C", {FirstComponentPad(part), PlacePad(Mil(1510), Mil(1210))});
  SelectComponentWithMembers(part);
  SetSnapGrid(Mil(20));
  SetLocationX(Mil(1000));
  SetLocationY(Mil(1000));
  RunCommand(routeSelected, 0);
  // Nets A and B are not selected and stay open, so the run did route C.
  EXPECT_EQ(CountOpenConnections(), 2);
  EXPECT_EQ(GetLocationXY(), (WorldPoint{Mil(1000), Mil(1000)}));
}

TEST_F(RouteCommands, SetupCompletesThirdsAndKeepsTheGridInItsRange) {
  // A mil is 10,000 units. 8.333mil would be 83,330 but is taken as a third of 25 mil, 83,333.3,
  // while 0.22mm is no third and stays 86,614.2. 5mil and 2.54mm, which is 100 mil, are both
  // accepted.
  for (const auto& [typed, expected] : {std::pair("8.333mil", 83'333.3),
                                        {"0.22mm", 86'614.2},
                                        {"5mil", 50'000.0},
                                        {"2.54mm", 1'000'000.0},
                                        {"12.5mil", 125'000.0}}) {
    ScriptDialog("SETUP_ROUTER", [typed = typed](Dialog& dialog) {
      // A grid out of range keeps the dialog open, so the next value can be typed into the same
      // one.
      for (const char* beyond : {"2mil", "250mil"}) {
        dialog.Type(407, beyond);
        dialog.Click(ButtonOk);
        EXPECT_TRUE(dialog.IsOpen()) << beyond;
      }
      dialog.Type(407, typed);
      dialog.Choose(122, 1);
      dialog.Click(ButtonOk);
    });
    RunCommand(setupRouter, 0);
    EXPECT_NEAR(GetRouterSettings().RouteGrid, expected, 0.1) << typed;
    EXPECT_TRUE(GetRouterSettings().BlindBuriedVias);
  }
}

}  // namespace
}  // namespace kdx
