// editing.h: how tests use a command as a person does: in the frame, with clicks and keys.
#pragma once

#include <gtest/gtest.h>

#include <algorithm>
#include <functional>
#include <string>
#include <utility>
#include <vector>

#include "app/dispatcher.h"
#include "app/main_frame.h"
#include "boarddb/board.h"
#include "boarddb/open_boards.h"
#include "boarddb/settings.h"
#include "boarddb/undo.h"
#include "boarddb/walks.h"
#include "common/options.h"
#include "platform/clock.h"
#include "support/board_image.h"
#include "support/boards.h"
#include "support/screen.h"
#include "view/point_input.h"
#include "view/repaint.h"
#include "view/view_transform.h"
#include "view/zoom.h"

namespace kdx {

// A board in the frame, 2000 by 1500 mil in sight, and the person in front of it.
struct Editing : testing::Test {
  BoardWindow* window = nullptr;

  void SetUp() override {
    StartScreen();
    OpenMainFrame();
    Settle();
    ASSERT_TRUE(StartCommand(110));
    Settle();
    window = BoardWindow::Find(CurrentBoard->Window);
    SetClearancesOfEarlierFiles();  // 5 mil each, as on a TestBoard
    Options->TabPopsDialog = false;
    Options->AutoBackupInterval = 0;  // where time is made to pass, half an hour is soon over
    Options->AutoPan = false;         // on a slow machine the pointer seems to rest at the edge
    ZoomToArea(0, 0, Mil(2000), Mil(1500));
    SetSnapGrid(Mil(50));
  }
  void TearDown() override {
    for (Board* board : OpenBoardList) board->Modified = false;
    CloseFrame();
    *Options = {};
  }

  Pixel At(int xMil, int yMil) const { return WorldToScreenPoint(Mil(xMil), Mil(yMil)); }

  // What the person does next, once the command runs.
  std::vector<std::function<void()>> steps;
  void Move(int xMil, int yMil) {
    steps.push_back([=, this] { PostMove(*window, At(xMil, yMil)); });
  }
  void Point(int xMil, int yMil) {
    steps.push_back([=, this] { PostClick(*window, At(xMil, yMil)); });
  }
  void Key(int key) {
    steps.push_back([=] { GiveKey(key); });
  }
  // Runs a command with these steps, and as many Escapes as it takes to leave it.
  void RunCommand(int command, int escapes = 2) {
    while (escapes-- > 0) Key(KeyEscape);
    PostSteps(std::exchange(steps, {}));
    EXPECT_TRUE(StartCommand(command));
    Settle();
  }

  // Does something that is one step of the history: afterwards the screen is what a repaint shows, Undo leads back to
  // the board and the picture that were, and Redo to what came out.
  void ExpectOneAct(const std::function<void()>& act) {
    Settle();
    RedrawWholeView();
    const BoardImage before = TakeBoardImage();
    const auto pictureBefore = Picture();
    act();
    CompleteUndoGroup();
    Settle();
    const BoardImage after = TakeBoardImage();
    const auto pictureAfter = Picture();
    RedrawWholeView();
    EXPECT_TRUE(Picture() == pictureAfter) << "the screen is not what a repaint shows";
    Undo();
    Settle();
    EXPECT_EQ(CompareBoards(before, TakeBoardImage()), "") << "after Undo";
    EXPECT_TRUE(Picture() == pictureBefore) << "Undo leaves something on the screen";
    Redo();
    Settle();
    EXPECT_EQ(CompareBoards(after, TakeBoardImage()), "") << "after Redo";
  }

  std::vector<std::uint32_t> Picture() const {
    const Canvas& canvas = window->GetCanvas();
    return {canvas.Data(), canvas.Data() + canvas.Width() * canvas.Height()};
  }

  // The same for a command that is one act: its picture is that of a repaint, one Undo leads back to the whole board as
  // it was, and Redo makes everything again.
  void RunOneAct(int command, int escapes = 2) {
    const BoardImage before = TakeBoardImage();
    RunCommand(command, escapes);
    const BoardImage after = TakeBoardImage();
    ExpectFreshPicture();
    if (CompareBoards(before, after).empty()) return;
    Undo();
    Settle();
    EXPECT_EQ(CompareBoards(before, TakeBoardImage()), "") << "after Undo of " << command;
    ExpectFreshPicture();
    Redo();
    Settle();
    EXPECT_EQ(CompareBoards(after, TakeBoardImage()), "") << "after Redo of " << command;
    ExpectFreshPicture();
  }
  void ExpectFreshPicture() {
    const auto left = Picture();
    RefreshCommand();
    const auto fresh = Picture();
    const auto differs = std::mismatch(left.begin(), left.end(), fresh.begin()).first;
    if (differs == left.end()) return;
    const int at = int(differs - left.begin()), width = window->GetCanvas().Width();
    ADD_FAILURE() << "The picture is old at pixel " << at % width << ", " << at / width;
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

}  // namespace kdx
