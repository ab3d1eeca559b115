// first_track_test.cpp: laying a track as a person does, with clicks and keys in the frame.
#include <gtest/gtest.h>

#include <filesystem>

#include "app/dispatcher.h"
#include "app/file_commands.h"
#include "app/main_frame.h"
#include "boarddb/board.h"
#include "boarddb/extents.h"
#include "boarddb/flags.h"
#include "boarddb/open_boards.h"
#include "boarddb/track.h"
#include "boarddb/undo.h"
#include "boarddb/via.h"
#include "boarddb/walks.h"
#include "common/options.h"
#include "edit/picking.h"
#include "edit/track_corner.h"
#include "files/board_files.h"
#include "platform/dialog.h"
#include "support/boards.h"
#include "support/screen.h"
#include "view/point_input.h"
#include "view/rubber_bands.h"
#include "view/view_transform.h"
#include "view/zoom.h"

namespace kdx {
namespace {

struct Placing : testing::Test {
  BoardWindow* window = nullptr;

  void SetUp() override {
    StartScreen();
    whenScriptFails = [](const std::string& complaint) { ADD_FAILURE() << complaint; };
    OpenMainFrame();
    Settle();
    ASSERT_TRUE(StartCommand(110));
    Settle();
    window = BoardWindow::Find(CurrentBoard->Window);
    Options->TabPopsDialog = false;
    ZoomToArea(0, 0, Mil(2000), Mil(1500));
    SetSnapGrid(Mil(50));
  }
  void TearDown() override {
    for (Board* board : OpenBoardList) board->Modified = false;
    CloseFrame();
    *Options = {};
  }

  Pixel At(int xMil, int yMil) const { return WorldToScreenPoint(Mil(xMil), Mil(yMil)); }
  void Point(int xMil, int yMil) {
    PostMove(*window, At(xMil, yMil));
    PostClick(*window, At(xMil, yMil));
  }
  void Finish() {  // the run, then the command
    PostClick(*window, At(0, 0), InputEvent::Right);
    PostClick(*window, At(0, 0), InputEvent::Right);
  }

  std::vector<std::uint32_t> Picture() const {
    const Canvas& canvas = window->GetCanvas();
    return {canvas.Data(), canvas.Data() + canvas.Width() * canvas.Height()};
  }

  static std::vector<std::string> Copper() {
    std::vector<std::string> found;
    const auto point = [](Length x, Length y) { return std::to_string(x / Mil(1)) + "," + std::to_string(y / Mil(1)); };
    ForEachTrack([&](Track* t) {
      found.push_back("track " + std::to_string(t->Layer) + " " + point(t->X1, t->Y1) + " " + point(t->X2, t->Y2));
    });
    ForEachVia([&](Via* via) { found.push_back("via " + point(via->X, via->Y)); });
    ForEachArc([&](Arc* arc) {
      found.push_back("arc " + point(arc->X, arc->Y) + " " + std::to_string(int(arc->StartAngle)) + " to " +
                      std::to_string(int(arc->EndAngle)));
    });
    std::sort(found.begin(), found.end());
    return found;
  }
};

using Pieces = std::vector<std::string>;

TEST_F(Placing, ARouteWithCornersAndALayerChangeIsLaidSavedAndFound) {
  const auto before = Picture();
  Point(200, 200);
  Point(500, 400);                        // a diagonal to 400,400
  PostClick(*window, At(500, 400));       // and the leg to the cursor
  PostKey(KeyKeypadSubtract);             // to the bottom layer
  Point(500, 900);
  Finish();
  EXPECT_TRUE(StartCommand(248));
  Settle();
  const Pieces route = {"track 1 200,200 400,400", "track 1 400,400 500,400", "track 16 500,400 500,900",
                        "via 500,400"};
  EXPECT_EQ(Copper(), route);

  StartCommand(99);
  Settle();
  EXPECT_EQ(Copper(), Pieces{});
  EXPECT_TRUE(Picture() == before) << "neither copper nor a rubber band is left on the picture";
  StartCommand(98);
  EXPECT_EQ(Copper(), route);

  const std::string file = std::filesystem::temp_directory_path() / "first-track.pcb";
  ASSERT_TRUE(SaveBoardFile(file, SaveBinary));
  ClearBoard(CurrentBoard);
  EXPECT_EQ(Copper(), Pieces{});
  ASSERT_TRUE(OpenBoardFile(file));
  EXPECT_EQ(Copper(), route);
  std::filesystem::remove(file);
}

TEST_F(Placing, KeysChangeTheRunWhileItGoesOn) {
  Options->CornerMode = AnyAngleCorner;
  Point(200, 200);
  Point(300, 200);
  Point(400, 500);
  PostKey(KeyBackspace);  // takes the second track back
  PostKey(KeySpace);      // right angles
  Point(400, 700);
  PostKey('V');
  PostKey(KeySpace);
  PostKey(KeySpace);  // arcs
  Point(600, 900);
  ScriptMenu("POPUP_TRACK", 7);  // 70 mil
  PostKey(KeyTab);
  Point(1000, 900);
  Finish();
  EXPECT_TRUE(StartCommand(248));
  Settle();
  EXPECT_EQ(Copper(), (Pieces{"arc 300,900 270 to 360"}));
  EXPECT_EQ(Options->CurrentTrackWidth, Mil(70));
}

TEST_F(Placing, TheRubberBandOutlivesZoomingAndRepaints) {
  Point(200, 200);
  PostMove(*window, At(800, 600));
  PostKey(KeyPageUp);
  PostKey(KeyEnd);
  PostKey(KeyPageDown);
  PostKey(KeyEscape);
  PostKey(KeyEscape);
  EXPECT_TRUE(StartCommand(248));
  Settle();
  const auto left = Picture();
  RefreshCommand();
  EXPECT_TRUE(Picture() == left);
}

TEST_F(Placing, AViolationIsMarkedAtOnceAndItsMarkGoesWithItsCause) {
  Track* const track = PlaceTrack(Mil(200), Mil(300), Mil(900), Mil(300));
  SetNet(track, NewNetAndAdd());
  SetSnapGrid(Mil(5));
  Point(200, 315);
  Point(900, 315);
  bool marked = false;
  int looks = 0;
  const int timer = StartTimer(10, [&] {
    marked = IsPrimitiveInError(track);
    if (!marked && ++looks < 200) return;
    StopTimer(timer);
    PostKey(KeyBackspace);
    Finish();
  });
  EXPECT_TRUE(StartCommand(248));
  Settle();
  EXPECT_TRUE(marked);
  EXPECT_FALSE(IsPrimitiveInError(track));
}

}  // namespace
}  // namespace kdx
