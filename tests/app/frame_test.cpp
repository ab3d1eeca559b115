// frame_test.cpp: boards in their windows: which one is current, when a window may close, clicks and scroll bars.
#include <gtest/gtest.h>

#include <algorithm>
#include <filesystem>

#include "app/cascade.h"
#include "app/command_table.h"
#include "app/dispatcher.h"
#include "app/file_commands.h"
#include "app/main_frame.h"
#include "app/startup.h"
#include "boarddb/board.h"
#include "boarddb/open_boards.h"
#include "common/commands.h"
#include "common/options.h"
#include "common/progress.h"
#include "platform/clock.h"
#include "platform/dialog.h"
#include "platform/menu.h"
#include "support/boards.h"
#include "support/files.h"
#include "support/own_commands.h"
#include "support/screen.h"
#include "view/location.h"
#include "view/point_input.h"
#include "view/repaint.h"
#include "view/view_transform.h"
#include "view/zoom.h"

namespace kdx {
namespace {

// Drives board windows as a user would, by commands, posted input and scripted dialogs, and then
// looks at which boards are open and which one is current. The tests on Frame share one pattern:
// New opens a board, something is posted or started, Settle lets it run, and OpenBoardList,
// CurrentBoard or the menu bar is checked. Code that has to run inside a command is put into work
// first and started as command 31. The Cascade test is plain arithmetic without a window, and the
// Start tests run the program in a child process, because they end it.
std::function<void()> work;  // of the command that the tests put into the table
// An empty std::function throws when it is called, so a test must fill work before it starts
// command 31. The lambdas refer to locals of their test and must not be called after it.
void Work() { work(); }

// Every test begins with a main frame that has no board, and must leave boards that TearDown can
// close without a question.
struct Frame : testing::Test {
  OwnCommands commands;
  void SetUp() override {
    StartScreen();
    ReplaceCommand({31, "Work", Interactive, Work});
    OpenMainFrame();
    Settle();
  }
  void TearDown() override {
    // A changed board asks before it closes. With the marks taken away, CloseFrame needs no
    // scripted answer, whatever the test has done to its boards.
    for (Board* board : OpenBoardList) board->Modified = false;
    CloseFrame();
    EXPECT_TRUE(OpenBoardList.empty());
    *Options = {};
  }

  // Command 110 leaves the new board current, and its window number leads to the window. The
  // reference is good until that window closes.
  static BoardWindow& New() {
    EXPECT_TRUE(StartCommand(110));
    Settle();
    return *BoardWindow::Find(CurrentBoard->Window);
  }
  // The result is null when no open board has this window number.
  static Board* BoardOf(const BoardWindow& window) {
    for (Board* board : OpenBoardList)
      if (board->Window == window.GetNumber()) return board;
    return nullptr;
  }
};

// Moving the focus during a command must not change the board it works on, and a request to close
// that board has to wait until the command is over.
TEST_F(Frame, TheBoardOfARunningCommandStays) {
  EXPECT_EQ(GetMenuBarName(), "NoBoardMenu");
  BoardWindow& first = New();
  Board* const firstBoard = CurrentBoard;
  BoardWindow& second = New();
  Board* const secondBoard = CurrentBoard;
  EXPECT_NE(firstBoard, secondBoard);
  first.Activate();
  Settle();
  EXPECT_EQ(CurrentBoard, firstBoard);
  work = [&] {
    second.Activate();
    Settle();
    EXPECT_EQ(CurrentBoard, firstBoard) << "the focus has gone, the command goes on with its board";
    // Both requests mean the first board: one comes through its window, the other through
    // CurrentBoard, which has not changed. Afterwards one board is gone, so the second request
    // must not fall on the board that has become current.
    first.Close();
    FileCloseCommand();
    Settle();
    EXPECT_EQ(OpenBoardList.size(), 2u);
  };
  EXPECT_TRUE(StartCommand(31));
  Settle();
  EXPECT_EQ(OpenBoardList, std::vector<Board*>{secondBoard}) << "the asked for closing came after the command";
  EXPECT_EQ(CurrentBoard, secondBoard);
  EXPECT_TRUE(StartCommand(107));
  Settle();
  EXPECT_EQ(CurrentBoard, nullptr);
  EXPECT_EQ(GetMenuBarName(), "NoBoardMenu");
}

// Covers the three ways out: command 108 for several boards, closing the frame, and closing a
// single window.
TEST_F(Frame, AChangedBoardAsksBeforeItCloses) {
  BoardWindow& kept = New();
  MarkBoardModified();
  New();
  // One script is enough for two boards, since the second is unchanged and closes unasked. Cancel
  // keeps the changed one, which becomes current again.
  ScriptDialog("YES_NO_CANCEL", ButtonCancel);
  EXPECT_TRUE(StartCommand(108));
  Settle();
  ASSERT_EQ(OpenBoardList.size(), 1u);
  EXPECT_EQ(CurrentBoard, BoardOf(kept));
  ScriptDialog("YES_NO_CANCEL", [](Dialog& dialog) {
    // The command is posted while the question is open, and even Settle does not start it there.
    // It runs after Cancel, which makes the count 2 below.
    PostCommand(110);
    Settle();
    EXPECT_EQ(OpenBoardList.size(), 1u) << "commands wait for the answer";
    dialog.Click(ButtonCancel);
  });
  PostCloseFrame();
  Settle();
  EXPECT_EQ(OpenBoardList.size(), 2u);
  // The board from the posted command is current and unchanged, so it goes without a question. The
  // script that follows is for the kept board, whose changes are dropped by No.
  EXPECT_TRUE(StartCommand(107));
  ScriptDialog("YES_NO_CANCEL", ButtonNo);
  kept.Close();
  Settle();
  EXPECT_TRUE(OpenBoardList.empty());
}

// The pass with No leaves its board open, so 1 is expected. The next pass adds a second one, and
// Yes stops the work and closes both, so 0 is expected.
TEST_F(Frame, ClosingDuringLongWorkAsksWhetherToStopIt) {
  for (const bool stop : {false, true}) {
    New();
    work = [stop] {
      const ProgressPhase phase("Work", 0);
      ScriptDialog("YES_NO", stop ? ButtonYes : ButtonNo);
      PostCloseFrame();
      // The request to close is already posted, and the work notices it through StepProgress. The
      // 200 milliseconds give the question time to appear and be answered.
      for (const auto end = SteadyMilliseconds() + 200; SteadyMilliseconds() < end;) StepProgress();
      EXPECT_EQ(OperationAborted, stop);
    };
    EXPECT_TRUE(StartCommand(31));
    Settle();
    // A script left over would mean that the question was not asked.
    EXPECT_TRUE(TakeUnusedScripts().empty());
    EXPECT_EQ(OpenBoardList.size(), stop ? 0u : 1u);
  }
}

// A failed save must leave the board open and still changed, so that the next attempt to close
// asks the same questions from the beginning.
TEST_F(Frame, AfterASaveThatFailedClosingSavesAgain) {
  BoardWindow& window = New();
  MarkBoardModified();
  WriteWholeFile(TestPath("a.PCB"), "old");
  // A directory with something in it stands where the backup of a.PCB belongs, so the old file
  // cannot be moved there and the save fails.
  MakeDirectory(TestPath("a.BAK/full"));
  const auto closeWithYes = [&] {
    ScriptDialog("YES_NO_CANCEL", ButtonYes);
    ScriptDialog("SAVE_PCB_FILE_AS", [](Dialog& dialog) {
      dialog.Type(100, TestPath("a"));
      dialog.Click(ButtonOk);
    });
    ScriptDialog("YES_NO_CANCEL", ButtonYes);  // over the old file
    window.Close();
    Settle();
  };
  // Scripts are found by the name of their dialog, so this one may be set up first although its
  // message comes last.
  ScriptDialog("OK_STOP", ButtonOk);
  closeWithYes();
  EXPECT_EQ(OpenBoardList.size(), 1u);
  std::filesystem::remove_all(TestPath("a.BAK"));
  closeWithYes();
  EXPECT_EQ(OpenBoardList.size(), 0u);
  // The backup holds what was in a.PCB before, which shows that the second attempt went through
  // the whole save.
  EXPECT_EQ(ReadBytes(TestPath("a.BAK")), "old");
}

// Painting looks at waiting input to see whether it should hurry. Whatever it finds there has to
// stay in the queue until the painting is done.
TEST_F(Frame, NothingStartsDuringARepaint) {
  BoardWindow& window = New();
  BoardWindow& other = New();
  window.Activate();
  Settle();
  // Forty columns 300 mil apart and a hundred rows 100 mil apart: the last string, i = 3999,
  // stands at 11700, 9900. The area of the zoom below takes them all in, so the painting has
  // plenty to do.
  for (int i = 0; i < 4000; ++i) PlaceString(Mil(i % 40 * 300), Mil(i / 40 * 100), "WWWWWWWWWWWWWWWWWWWW");
  ZoomToArea(0, 0, Mil(12000), Mil(10000));
  const WorldBox view = GetViewRect();
  PostToolButton(539);
  window.Invalidate();
  window.PaintNow();  // it looks at what the user does meanwhile
  EXPECT_EQ(GetViewRect(), view);
  Settle();
  EXPECT_FALSE(GetViewRect() == view) << "the click on the tool has not been lost";

  // Neither the command nor the call may run inside PaintNow: the first would close the board that
  // is being painted, the second would make another one current.
  PostCommand(107);
  PostCall([&] { other.Activate(); });
  window.Invalidate();
  window.PaintNow();
  EXPECT_EQ(CurrentBoard, BoardOf(window));
  ASSERT_EQ(OpenBoardList.size(), 2u);
  Settle();
  EXPECT_EQ(OpenBoardList.size(), 1u) << "the command has not been lost";
}

// The mouse rests while the view moves beneath it, once by the wheel and once by a key, and the
// location has to follow without a new mouse event.
TEST_F(Frame, ThePositionFollowsTheViewUnderTheMouse) {
  BoardWindow& window = New();
  PostMove(window, {200, 100});
  Settle();
  for (const auto& change :
       std::vector<std::function<void()>>{[&] { PostWheel(window, 1); }, [] { PostKey(KeyPageDown, Ctrl); }}) {
    change();
    Settle();
    const WorldPoint under = ScreenToWorldPoint({200, 100});
    // The location is snapped to the grid, so it may lie half a step from the point under the
    // mouse; the 1 allows for rounding.
    EXPECT_NEAR(GetLocationX(), under.X, GetSnapGrid() / 2 + 1);
    EXPECT_NEAR(GetLocationY(), under.Y, GetSnapGrid() / 2 + 1);
  }
}

// Small keyboards have no keypad, and most want Shift for some of the signs.
TEST_F(Frame, SignsGoThroughTheLayersOnAnyKeyboard) {
  // The sign counts, not whether Shift was needed for it: '*' arrives once with Shift and once
  // without. It leads to BottomLayer at first, and from TopOverlayLayer to TopLayer.
  New();
  PressKey('*', Shift);
  EXPECT_EQ(GetCurrentLayer(), BottomLayer);
  PressKey('+', Shift);
  EXPECT_EQ(GetCurrentLayer(), TopOverlayLayer);
  PressKey('*');
  EXPECT_EQ(GetCurrentLayer(), TopLayer);
}

TEST_F(Frame, AClosedWindowScrollsNoMore) {
  BoardWindow& window = New();
  PostWheel(window, -1);
  // The wheel event is still waiting when its window goes. Settle then has to drop it rather than
  // deliver it to a window that no longer exists.
  window.Discard();
  Settle();
  EXPECT_TRUE(OpenBoardList.empty());
}

TEST_F(Frame, TheWheelScrollsByLinesOfTheView) {
  BoardWindow& window = New();
  SetZoomScale(largestZoomScale);
  CentreAndRedraw();
  const double height = GetViewMaxY() - GetViewMinY(), before = GetViewMinY();
  PostWheel(window, -1);
  Settle();
  // A line is a tenth of the height of the view, so three lines make 0.3. Dividing by the height
  // makes the check independent of the size of the window.
  EXPECT_NEAR((before - GetViewMinY()) / height, 0.3, 0.01) << "three lines";
}

TEST_F(Frame, EscapeLeavesTheMenuBarAtOnce) {
  New();
  OpenMenuByKey(0);
  PressKey(KeyEscape);
  // A new board shows mils, and Q changes the unit. Were the menu bar still holding the keyboard,
  // the key would not get through and the unit would stay.
  PressKey('Q');
  EXPECT_FALSE(IsDisplayImperial());
}

// A window opened beside a board belongs to that board: it has its own menu bar, makes the board
// current and closes together with it.
TEST_F(Frame, AWindowBesideABoardKeepsItCurrent) {
  BoardWindow& first = New();
  Board* const board = CurrentBoard;
  New();
  int closed = 0;
  BoardWindowEvents events;
  events.closed = [&] { ++closed; };
  events.menuBar = "PlacerMenu";
  // The second board is current when this runs, yet afterwards the first one is, because the
  // report was opened beside it.
  work = [&] { BoardWindow::OpenBeside(first, "report", {}, events); };
  EXPECT_TRUE(StartCommand(31));
  Settle();
  EXPECT_EQ(CurrentBoard, board);
  EXPECT_EQ(GetMenuBarName(), "PlacerMenu");
  EXPECT_TRUE(StartCommand(517));
  EXPECT_EQ(CurrentBoard, board);
  EXPECT_EQ(GetMenuBarName(), "PlacerMenu");
  BoardWindow* const report = BoardWindow::Active();
  first.Activate();
  Settle();
  EXPECT_EQ(GetMenuBarName(), "BoardMenu");
  report->Activate();
  Settle();
  EXPECT_EQ(GetMenuBarName(), "PlacerMenu");
  // Closing the board takes the report with it, so the pointer to the report must not be used from
  // here on. The event must come exactly once, and the second board stays.
  first.Close();
  Settle();
  EXPECT_EQ(closed, 1);
  EXPECT_EQ(OpenBoardList.size(), 1u);
}

TEST_F(Frame, AClickMakesTheBoardOfItsWindowTheCurrentOne) {
  BoardWindow& first = New();
  BoardWindow& second = New();
  // The second board is current at this point, so the first click really has to change the board.
  SetLocationX(0);
  for (BoardWindow* window : {&first, &second}) {
    Click(*window, {200, 100});
    EXPECT_EQ(CurrentBoard, BoardOf(*window));
    EXPECT_NE(GetLocationX(), 0);
  }
}

// Looks for a pixel that is not opaque black by counting the black ones. Canvas rows follow one
// another without gaps, so width times height covers the picture; an empty canvas gives false.
bool ShowsAnything(BoardWindow& window) {
  const Canvas& canvas = window.GetCanvas();
  const auto* const end = canvas.Data() + canvas.Width() * canvas.Height();
  return std::count(canvas.Data(), end, 0xff000000u) < end - canvas.Data();
}

TEST_F(Frame, ANewBoardShowsItsGrid) { EXPECT_TRUE(ShowsAnything(New())); }

TEST_F(Frame, MillimetresAndTheirGridsGoOnToTheNextBoard) {
  New();
  EXPECT_TRUE(IsDisplayImperial());
  SetSnapGridImperial(false);
  // 1000 / 25.4 is about 39.37 mil, or 1 mm; the other two are 2.5 mm and 0.5 mm. The values are
  // not round in mils, so a grid that fell back to its default would be noticed.
  SetSnapGrid(Mil(1000 / 25.4));
  SetVisibleGrid2(Mil(2500 / 25.4));
  SetComponentGrid(Mil(500 / 25.4));
  EXPECT_TRUE(ShowsAnything(New())) << "the grid";
  EXPECT_FALSE(IsDisplayImperial() || IsSnapGridImperial());
  EXPECT_EQ(GetSnapGrid(), Mil(1000 / 25.4));
  EXPECT_EQ(GetComponentGrid(), Mil(500 / 25.4));
}

TEST_F(Frame, AMinimisedWindowComesBackWhenACommandAsksForAPoint) {
  BoardWindow& window = New();
  window.SetPlace({.state = WindowPlace::Minimised});
  // This command asks for no point, so it must leave the window minimised. The one below waits for
  // input, and its window has to be visible for that.
  EXPECT_TRUE(StartCommand(541));
  Settle();
  EXPECT_EQ(window.GetPlace().state, WindowPlace::Minimised);
  work = [] {
    // Posted before the wait begins, so that the wait finds it and ends; otherwise the command
    // would go on waiting.
    PostKey(KeyEscape);
    WaitForEnterOrEscape();
  };
  EXPECT_TRUE(StartCommand(31));
  EXPECT_EQ(window.GetPlace().state, WindowPlace::Normal);
}

TEST_F(Frame, TheLocationFollowsTheMouse) {
  BoardWindow& window = New();
  SetLocationX(0);
  PostMove(window, {200, 100});
  Settle();
  EXPECT_NE(GetLocationX(), 0);
  // With this off, a move alone leaves the location where it is, and a click is needed to set it.
  Options->LockCursor = false;
  const Length before = GetLocationX();
  PostMove(window, {300, 100});
  Settle();
  EXPECT_EQ(GetLocationX(), before);
  Click(window, {300, 100});
  EXPECT_GT(GetLocationX(), before);
  EXPECT_EQ(GetStatusText(1), LocationText());
}

// Moves and wheel turns over a window in the background must not put the location of its board
// into the status line.
TEST_F(Frame, TheStatusLineStaysWithTheCurrentBoard) {
  BoardWindow& behind = New();
  New();
  PostMove(behind, {200, 100});
  PostWheel(behind, 2);
  Settle();
  EXPECT_EQ(GetStatusText(1), LocationText());
}

TEST_F(Frame, CascadingMakesMaximisedWindowsSmaller) {
  BoardWindow& behind = New();
  BoardWindow& window = New();
  window.SetPlace({.state = WindowPlace::Maximised});
  CascadeBoardWindows();
  Settle();
  for (const BoardWindow* each : {&behind, &window}) EXPECT_EQ(each->GetPlace().state, WindowPlace::Normal);
}

// The metrics are a border of 4, a title of 24 and a smallest size of 160 by 120. Each window
// stands 4 further right and 4 + 24 = 28 further down, so three begin at (3, 3), (7, 31) and (11,
// 59).
TEST(Cascade, StepsDownAndBeginsNewColumns) {
  const FrameMetrics metrics{4, 24, 160, 120};
  const auto three = CascadePlaces(3, 1000, 700, metrics);
  ASSERT_EQ(three.size(), 3u);
  for (int i = 0; i < 3; ++i) {
    EXPECT_EQ(three[i].x, 3 + 4 * i);
    EXPECT_EQ(three[i].y, 3 + 28 * i);
  }
  EXPECT_LE(three[2].y + three[2].height, 700 - 3);
  EXPECT_LE(three[2].x + three[2].width, 1000 - 3);
  // A height of 100 is less than the smallest window, so nothing fits below the first one and each
  // window begins a column 12 further right. The smallest size wins over staying inside the area.
  const auto many = CascadePlaces(5, 300, 100, metrics);  // no room: one window for each column
  ASSERT_EQ(many.size(), 5u);
  EXPECT_EQ(many[1].x, many[0].x + 12);
  for (const WindowPlace& place : many) EXPECT_TRUE(place.width >= 160 && place.height >= 120);
}

TEST(Start, WithoutADisplayTheProgramSaysSo) {
  // In this style the child runs the test program anew instead of going on from a fork, so it does
  // not inherit an application that other tests have started.
  testing::FLAGS_gtest_death_test_style = "threadsafe";
  const auto start = [](const char* display) {
    // Either variable could give Qt a way to start without DISPLAY, so both must go before the
    // program runs.
    unsetenv("QT_QPA_PLATFORM");
    unsetenv("WAYLAND_DISPLAY");
    setenv("DISPLAY", display, true);
    // Qt goes on using the argument array while the application exists, hence static.
    static char name[] = "kdx", *names[] = {name, nullptr};
    std::exit(RunProgram(1, names));
  };
  EXPECT_EXIT(start(""), testing::ExitedWithCode(1), "^KDX needs a display: [^\n]*\n$");
  EXPECT_EXIT(start(":12345"), testing::ExitedWithCode(1), "^KDX needs a display: [^\n]*\n$");
}

// The second screen has twice the pixels for the same nominal size. A frame moved there must get a
// canvas twice as wide while the part of the board in view stays the same.
TEST(Start, ABoardLooksTheSameOnAFinerScreen) {
  testing::FLAGS_gtest_death_test_style = "threadsafe";
  const std::string screens = TestPath("screens.json");
  WriteWholeFile(screens, R"({"screens": [
    {"name": "usual", "x": 0, "y": 0, "width": 1000, "height": 800, "logicalDpi": 96, "logicalBaseDpi": 96, "dpr": 1},
    {"name": "fine", "x": 1000, "y": 0, "width": 1000, "height": 800, "logicalDpi": 96, "logicalBaseDpi": 96, "dpr": 2}
  ]})");
  const auto move = [&] {
    // Qt reads this when the application is made, so it has to be set before StartApplication.
    setenv("QT_QPA_PLATFORM", ("offscreen:configfile=" + screens).c_str(), true);
    static int count = 1;
    static char name[] = "kdx", *names[] = {name, nullptr};
    StartApplication(count, names);
    OpenMainFrame();
    SetFramePlace({0, 0, 900, 600});
    StartCommand(110);
    Settle();
    const Canvas& canvas = BoardWindow::Find(CurrentBoard->Window)->GetCanvas();
    const int width = canvas.Width();
    const WorldBox view = CurrentBoard->ViewRect;
    // The first screen ends at x = 1000, so 1050 puts the whole frame, up to 1950, on the second
    // one.
    SetFramePlace({1050, 0, 900, 600});
    Settle();
    // EXPECT_EXIT compares what the child writes to stderr, so the result goes there as text; a
    // failed EXPECT inside the child would not reach the parent.
    std::fprintf(stderr, "%d times the pixels, %s view\n", canvas.Width() / width,
                 CurrentBoard->ViewRect == view ? "the same" : "another");
    // Ends at once, without running the destructors of static objects or exit handlers while the
    // application still exists.
    std::_Exit(0);
  };
  EXPECT_EXIT(move(), testing::ExitedWithCode(0), "^2 times the pixels, the same view\n$");
}

}  // namespace
}  // namespace kdx
