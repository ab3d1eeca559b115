// first_track_test.cpp: laying a track as a person does, with clicks and keys in the frame.
#include <gtest/gtest.h>

#include <filesystem>

#include "app/dispatcher.h"
#include "app/file_commands.h"
#include "boarddb/board.h"
#include "boarddb/connection.h"
#include "boarddb/flags.h"
#include "boarddb/open_boards.h"
#include "boarddb/settings.h"
#include "boarddb/walks.h"
#include "common/options.h"
#include "common/status_line.h"
#include "edit/place_tracks.h"
#include "edit/track_corner.h"
#include "files/board_files.h"
#include "platform/dialog.h"
#include "platform/menu.h"
#include "support/editing.h"
#include "support/files.h"
#include "view/view_transform.h"
#include "view/zoom.h"

namespace kdx {
namespace {

using Pieces = std::vector<std::string>;

// Clicks, keys and lambdas are queued as steps in the order written, and the command started
// afterwards takes them while it runs. Whatever has to be looked at in the middle of a run is
// therefore read by a lambda among the steps.
TEST_F(Editing, ARouteWithCornersAndALayerChangeIsLaidSavedAndFound) {
  const auto before = Picture();
  Point(200, 200);
  // The way is 300 across and 200 up: the diagonal uses up 200 of each and ends at 400,400, which
  // leaves a level leg of 100 for the second click.
  Point(500, 400);  // a diagonal to 400, 400
  Point(500, 400);  // and the leg to the cursor
  ScriptMenu("POPUP_LAYERS", BottomLayer);
  steps.push_back([] { PostKey('L', Ctrl); });
  Point(500, 900);
  RunCommand(248);
  const Pieces route = {"track 1 200,200 400,400", "track 1 400,400 500,400", "track 16 500,400 500,900",
                        "via 500,400"};
  EXPECT_EQ(Copper(), route);

  StartCommand(99);
  Settle();
  EXPECT_EQ(Copper(), Pieces{});
  // The run ended on the bottom layer. The picture depends on which layer is current, so the layer
  // is set back before comparing.
  SetCurrentLayer(TopLayer);
  EXPECT_TRUE(Picture() == before) << "neither copper nor a rubber band is left on the picture";
  StartCommand(98);
  EXPECT_EQ(Copper(), route);

  const std::string file = TestPath("first-track.PCB");
  ASSERT_TRUE(SaveBoardFile(file, SaveBinary));
  const std::string second = TestPath("second.PCB");
  std::filesystem::copy_file(file, second);
  commandLineBoards = {std::filesystem::relative(file), std::filesystem::relative(second)};
  OpenCommandLineBoard();
  EXPECT_EQ(GetBoardFileName(), second);
  EXPECT_TRUE(FindOpenBoard(file)) << "it is saved where it came from";
  EXPECT_EQ(OpenBoardList.size(), 3u);
  EXPECT_EQ(Copper(), route);
  OpenCommandLineBoard();
  EXPECT_EQ(OpenBoardList.size(), 3u) << "a file has one window";
}

TEST_F(Editing, AViaThatIsThereGetsNoSecondOne) {
  PlaceVia(Mil(500), Mil(400));
  Point(200, 400);
  Point(500, 400);
  steps.push_back([] { ChooseStatusLayer(BottomLayer); });
  Point(500, 900);
  // Two presses of V and a change of layer all ask for a via at 500,900, and one is expected.
  Key('V');
  Key('V');
  steps.push_back([] { ChooseStatusLayer(TopLayer); });
  Point(200, 900);
  RunCommand(248);
  // The list is sorted, not in the order of laying, and so are the ends of a track: the last one
  // ran from 500,900 to 200,900.
  EXPECT_EQ(Copper(), (Pieces{"track 1 200,400 500,400", "track 1 200,900 500,900", "track 16 500,400 500,900",
                              "via 500,400", "via 500,900"}));
}

TEST_F(Editing, ADrilledPadJoinsTheLayersByItself) {
  // The centre of this pad is 10 and 5 mil off the corner at 500,400: near enough to save the via,
  // while the corner stays where it was clicked. The other pad is 60 mil from 500,900, so a via is
  // needed there.
  PlacePad(Mil(510), Mil(405));  // off the grid, as on boards of other programs
  PlacePad(Mil(560), Mil(900));  // on the same height, but the track does not reach it
  Point(200, 400);
  Point(500, 400);
  steps.push_back([] { ChooseStatusLayer(BottomLayer); });
  Point(500, 900);
  steps.push_back([] { ChooseStatusLayer(TopLayer); });
  Point(200, 900);
  RunCommand(248);
  EXPECT_EQ(Copper(),
            (Pieces{"track 1 200,400 500,400", "track 1 200,900 500,900", "track 16 500,400 500,900", "via 500,900"}));
}

TEST_F(Editing, CopperBelongsToTheNetWhereItBeganAndItsLengthIsTold) {
  Net* const clock = PlaceNet("CLOCK", {PlacePad(Mil(200), Mil(200)), PlacePad(Mil(1500), Mil(1200))});
  RefreshCommand();
  Point(200, 200);
  Point(500, 200);
  steps.push_back([] { ChooseStatusLayer(BottomLayer); });
  Point(500, 600);
  Point(900, 600);
  // Takes back the 400 mil to 900,600, so the run goes on from 500,600. The message then tells the
  // 100 mil to the cursor at 500,700, and in brackets 300 + 400 + 100 = 800 for the whole run.
  Key(KeyBackspace);
  Move(500, 700);
  std::string message;
  steps.push_back([&] { message = GetStatusMessage(); });
  RunCommand(248);
  EXPECT_EQ(Copper(), (Pieces{"track 1 200,200 500,200", "track 16 500,200 500,600", "via 500,200"}));
  const auto check = [&](PrimitiveHeader* copper) { EXPECT_EQ(copper->Net, clock); };
  ForEachTrack(check);
  ForEachVia(check);
  EXPECT_EQ(message, "CLOCK, Place Track Length : 100mil (800mil)");
}

TEST_F(Editing, KeysChangeTheRunWhileItGoesOn) {
  Options->CornerMode = AnyAngleCorner;
  Point(200, 200);
  Point(300, 200);
  Point(400, 500);
  Key(KeyBackspace);  // takes the second track back
  Key(KeySpace);      // right angles
  // From 300,200 this is 100 across and 500 up, so the upright leg comes first, and the click lays
  // just that one, to 300,700.
  Point(400, 700);    // steep: up first
  Key('V');
  Key(KeySpace);
  Key(KeySpace);  // arcs
  // With 300 across and 200 up there is room for a quarter circle of radius 200 about 500,700. It
  // ends at 500,900, and the next track starts there, not at 600,900.
  Point(600, 900);
  ScriptMenu("POPUP_TRACK", 7);  // 70 mil
  Key(KeyTab);
  Point(1000, 900);
  RunCommand(248);
  EXPECT_EQ(Copper(), (Pieces{"arc 500,700 90 to 180", "track 1 200,200 300,200", "track 1 300,200 300,700",
                              "track 1 500,900 1000,900", "via 300,700"}));
  EXPECT_EQ(Options->CurrentTrackWidth, Mil(70));
}

TEST_F(Editing, AClickWhileTheViewScrollsCounts) {
  Options->CornerMode = AnyAngleCorner;
  Point(200, 200);
  Move(300, 200);
  // The click falls on the last pixel column, at the height of the start. Where that lies on the
  // board depends on the scrolling, so the check below asks for a lower bound and no exact place.
  steps.push_back([this] { PostClick(*window, {window->GetCanvas().Width() - 1, At(0, 200).y}); });
  RunCommand(248);
  ASSERT_EQ(Copper().size(), 1u);
  ForEachTrack([](Track* track) { EXPECT_GT(track->X2, Mil(1500)); });
}

TEST_F(Editing, OnlyTheBoardIsClickedForPoints) {
  Point(200, 200);
  Move(700, 200);
  bool taken = true;
  steps.push_back([&] {
    taken = IsMouseTaken();
    PressToolButton(539);
  });
  // Nothing has been laid yet, so this change of layer needs no via at 200,200.
  steps.push_back([] { ChooseStatusLayer(BottomLayer); });
  Point(700, 200);
  RunCommand(248);
  EXPECT_FALSE(taken) << "from other programs";
  EXPECT_EQ(Copper(), Pieces{"track 16 200,200 700,200"});

  // The window can be closed at any time.
  ScriptDialog("YES_NO_CANCEL", ButtonNo);
  Point(200, 300);
  steps.push_back([this] { window->Close(); });
  RunCommand(248, 0);
  EXPECT_TRUE(OpenBoardList.empty());
}

TEST_F(Editing, TheLocationStaysWhereTheMouseHasLeftTheView) {
  Point(200, 700);
  Move(700, 700);
  steps.push_back([this] { PostLeave(*window); });
  steps.push_back([this] { PostWheel(*window, -1); });
  // Enter stands for a click at 700,700, the last place the mouse had in the view; neither its
  // leaving nor the wheel may shift that.
  Key(KeyEnter);
  RunCommand(248);
  EXPECT_EQ(Copper(), Pieces{"track 1 200,700 700,700"});
}

TEST_F(Editing, WhatLiesUnderATrackComesBackWithBackspace) {
  PlaceTrack(Mil(500), Mil(100), Mil(500), Mil(900), BottomLayer);
  RefreshCommand();
  const auto before = Picture();
  Point(200, 500);
  Point(900, 500);
  Key(KeyBackspace);
  RunCommand(248);
  EXPECT_TRUE(Picture() == before);
}

TEST_F(Editing, AFreshTrackLiesUnderThePads) {
  PlacePad(Mil(900), Mil(500));
  PlaceVia(Mil(600), Mil(500));
  RefreshCommand();
  Point(200, 500);
  Point(900, 500);
  RunCommand(248);
  // What the command left on the screen is compared with a full repaint. A track painted over the
  // via at 600,500 or over the pad at its end would make a difference.
  const auto left = Picture();
  RefreshCommand();
  EXPECT_TRUE(Picture() == left);
}

TEST_F(Editing, WhatIsTypedAheadOutlivesTheTestOfOldMarks) {
  // Sixty rows of fifty short tracks, each with an error mark, give the program work while both
  // Escapes are waiting. Were one of them swallowed, the command would still be running at the
  // end.
  for (int i = 0; i < 3000; ++i)
    SetFlag(PlaceTrack(Mil(i % 50 * 20), Mil(1200 + i / 50), Mil(i % 50 * 20 + 10), Mil(1200 + i / 50)), ErrorMarkFlag);
  Point(200, 200);
  Point(900, 200);
  steps.push_back([] {
    PostKey(KeyEscape);
    PostKey(KeyEscape);  // leaves the command
  });
  RunCommand(248, 0);
  EXPECT_FALSE(IsCommandRunning());
}

TEST_F(Editing, TheRubberBandOutlivesZoomingAndRepaints) {
  Point(200, 200);
  Move(800, 600);
  Key(KeyPageUp);
  Key(KeyEnd);
  Key(KeyPageDown);
  Move(700, 600);
  RunCommand(248);
  const auto left = Picture();
  RefreshCommand();
  EXPECT_TRUE(Picture() == left);
}

TEST_F(Editing, AConnectionIsRoutedToItsNearestEnd) {
  Pad* const start = PlacePad(Mil(200), Mil(200));
  Pad* const far = PlacePad(Mil(1500), Mil(200));
  Pad* const near = PlacePad(Mil(900), Mil(700));
  Net* const net = PlaceNet("CLOCK", {near, start, far});
  Connection* const connection = FirstNetConnection(net);
  Options->CornerMode = AnyAngleCorner;
  const auto route = [&] {
    trackPlacement.LegStartX = GetConnectionPadA(connection)->X;
    trackPlacement.LegStartY = GetConnectionPadA(connection)->Y;
    // The steps are moved out, so the next call of route starts with an empty list.
    PostSteps(std::exchange(steps, {}));
    const HeldInput held;
    return kdx::PlaceTracks(connection);
  };

  Move(900, 650);
  Key(KeyEscape);
  EXPECT_FALSE(route());
  Options->DynamicReconnect = true;
  Point(900, 400);
  Point(900, 700);  // there the run ends by itself
  EXPECT_TRUE(route());
  EXPECT_EQ(Copper(), (Pieces{"track 1 200,200 900,400", "track 1 900,400 900,700"}));
  // The pad at 900,700 is about 860 mil from the start, against 1300 for the one at 1500,200, so
  // the connection has to end at it.
  EXPECT_EQ(GetConnectionPadB(connection), near);
  ForEachTrack([&](Track* track) {
    EXPECT_EQ(track->Net, net);
    EXPECT_EQ(track->Connection, connection);
  });
}

TEST_F(Editing, OtherWindowsHaveNoPartInARun) {
  BoardWindow* const other = window;
  const auto before = Picture();
  StartCommand(110);
  Settle();
  // The steps below are meant for the new board, so window must point to its window before they
  // are queued, and to the old one again for the last Picture().
  window = BoardWindow::Find(CurrentBoard->Window);
  ZoomToArea(0, 0, Mil(2000), Mil(1500));
  Point(200, 200);
  Move(700, 600);
  for (int notches : {3, -1}) steps.push_back([=] { PostWheel(*other, notches); });
  Move(600, 500);
  RunCommand(248);
  window = other;
  EXPECT_TRUE(Picture() == before);
}

TEST_F(Editing, AViolationIsMarkedAtOnceAndItsMarkGoesWithItsCause) {
  Track* const track = PlaceTrack(Mil(200), Mil(300), Mil(900), Mil(300));
  SetNet(track, NewNetAndAdd());
  // The clicks at 315 need a grid that 315 is a multiple of; a coarser one could shift them and
  // change the 15 mil between the centre lines.
  SetSnapGrid(Mil(5));
  Point(200, 315);
  Point(900, 315);
  bool marked = false;
  steps.push_back([] {});  // the click has been queued; the next step comes when the command waits again
  steps.push_back([&] { marked = IsPrimitiveInError(track); });
  Key(KeyBackspace);
  RunCommand(248);
  EXPECT_TRUE(marked);
  EXPECT_FALSE(IsPrimitiveInError(track));

  GetDesignRuleSettings().TrackClearance = Mil(40);  // wide marks
  // The centre lines are 30 mil apart, which is below the clearance of 40 whatever the widths are.
  Point(200, 330);
  Point(900, 330);
  RunCommand(248);
  EXPECT_TRUE(IsPrimitiveInError(track));
  StartCommand(99);
  Settle();
  const auto left = Picture();
  RefreshCommand();
  EXPECT_TRUE(Picture() == left) << "no mark is left on the picture";
}

}  // namespace
}  // namespace kdx
