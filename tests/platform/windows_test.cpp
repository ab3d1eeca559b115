// windows_test.cpp: the frame and its board windows, used with mouse and keys.
#include "platform/windows.h"

#include <gtest/gtest.h>

#include "support/screen.h"

namespace kdx {
namespace {

struct Windows : testing::Test {
  std::vector<int> keys, clicks;
  std::vector<PixelBox> painted;
  std::function<void(int)> whenKey;
  bool mayClose = true;
  bool memoryLeft = true;
  int closed = 0;

  void SetUp() override {
    StartScreen();
    FrameEvents frame;
    frame.key = [this](const InputEvent& event) {
      keys.push_back(event.key);
      if (whenKey) whenKey(event.key);
      return true;
    };
    frame.mayClose = [this] { return mayClose; };
    OpenFrame("test", frame);
  }

  void TearDown() override {
    mayClose = true;
    CloseFrame();
  }

  BoardWindow* Open() {
    BoardWindowEvents events;
    events.paint = [this](const PixelBox& part) {
      if (!memoryLeft) throw std::bad_alloc();
      painted.push_back(part);
      return true;
    };
    events.mouse = [this](const InputEvent& event) {
      if (event.kind != InputEvent::Move) clicks.push_back(event.kind);
    };
    events.mayClose = [this] { return mayClose; };
    events.closed = [this] { ++closed; };
    BoardWindow* const window = BoardWindow::Open("board", {}, events);
    window->Activate();
    Settle();
    return window;
  }
};

TEST_F(Windows, PaintWhatIsInvalidWhenIdle) {
  BoardWindow* const window = Open();
  ASSERT_FALSE(painted.empty());
  painted.clear();
  window->Invalidate({10, 10, 20, 20});
  window->Invalidate({15, 15, 30, 30});
  window->Invalidate({50, 50, 60, 60});
  EXPECT_TRUE(painted.empty());
  Settle();
  EXPECT_EQ(painted, (std::vector<PixelBox>{{10, 10, 30, 30}, {50, 50, 60, 60}}));
  painted.clear();
  window->Scroll(0, -7);
  window->PaintNow();
  const Canvas& canvas = window->GetCanvas();
  EXPECT_EQ(painted, (std::vector<PixelBox>{{0, canvas.Height() - 7, canvas.Width(), canvas.Height()}}));
}

TEST_F(Windows, PaintAgainAfterMemoryRanOut) {
  BoardWindow* const window = Open();
  memoryLeft = false;
  window->Invalidate();
  window->PaintNow();  // destructors do that, too: nothing is thrown
  memoryLeft = true;
  painted.clear();
  window->Invalidate({10, 10, 20, 20});
  window->PaintNow();
  EXPECT_EQ(painted, (std::vector<PixelBox>{{10, 10, 20, 20}}));
}

TEST_F(Windows, HeldInputIsTakenOrDeliveredLater) {
  BoardWindow* const window = Open();
  PressKey('A');
  Click(*window, {20, 20});
  EXPECT_EQ(keys, (std::vector<int>{'A'}));
  EXPECT_EQ(clicks, (std::vector<int>{InputEvent::Press, InputEvent::Release}));
  keys.clear();
  clicks.clear();
  AcceptBoardMouse(false);
  Click(*window, {20, 20});
  AcceptBoardMouse(true);
  EXPECT_TRUE(clicks.empty());
  {
    HeldInput held;
    PostClick(*window, {30, 40}, InputEvent::Left, Shift);
    PostKey('B');
    PostKey(KeyDelete);
    InputEvent event = WaitForInput();
    EXPECT_EQ(event.kind, InputEvent::Move);
    EXPECT_EQ(PointerIn(*window), (Pixel{30, 40}));
    event = WaitForInput();
    EXPECT_EQ(event.kind, InputEvent::Press);
    EXPECT_TRUE(IsShiftDown());
    Settle();
    EXPECT_EQ(WaitForInput().key, 'B');
    EXPECT_FALSE(IsShiftDown());
    EXPECT_TRUE(keys.empty());
  }
  Settle();
  EXPECT_EQ(keys, (std::vector<int>{KeyDelete}));
  EXPECT_TRUE(clicks.empty()) << "the release of a press that was taken";
  keys.clear();
  whenKey = [this](int key) {
    if (key == 'A') PressKey('C');
  };
  {
    HeldInput held;
    PressKey('A');
    PressKey('B');
  }
  Settle();
  EXPECT_EQ(keys, (std::vector<int>{'A', 'B', 'C'})) << "a new key stays behind those that wait";
  {
    HeldInput held;
    EXPECT_EQ(WaitForInput(5).kind, InputEvent::None);
  }
}

TEST_F(Windows, ClosingWaitsForTheCommand) {
  BoardWindow* const window = Open();
  {
    HeldInput held;
    PostCloseFrame();
    EXPECT_EQ(WaitForInput().key, KeyEscape);
    EXPECT_EQ(WaitForInput().key, KeyEscape);
    window->Close();
    EXPECT_EQ(closed, 0);
  }
  mayClose = false;
  Settle();
  window->Close();
  EXPECT_EQ(closed, 0);
  EXPECT_EQ(BoardWindow::Active(), window);
  mayClose = true;
  window->Close();
  Settle();
  EXPECT_EQ(closed, 1);
  EXPECT_TRUE(BoardWindow::All().empty());
}

}  // namespace
}  // namespace kdx
