// commands_test.cpp: commands one at a time, their keys, menu states and preset values.
#include "common/commands.h"

#include <gtest/gtest.h>

#include <chrono>
#include <optional>
#include <thread>

#include "app/command_table.h"
#include "app/dispatcher.h"
#include "app/memory_monitor.h"
#include "app/menu_state.h"
#include "app/presets.h"
#include "boarddb/constructors.h"
#include "boarddb/recorders.h"
#include "boarddb/undo.h"
#include "common/progress.h"
#include "common/status_line.h"
#include "common/units.h"
#include "edit/prompts.h"
#include "platform/clock.h"
#include "platform/dialog.h"
#include "support/boards.h"
#include "support/own_commands.h"
#include "support/screen.h"

namespace kdx {
namespace {

// Tests which commands may start, wait, nest or be stopped, what state they leave behind, and how
// keys, menus and presets reach them. The fixture opens a frame that passes keys and tools on, and
// makes a new board for each test. Many tests put their own bodies into commands 31 and 32, which
// log to steps; the log and the two counters are checked after the run. Answers to dialogs and
// menus are scripted before the call that opens them, and Settle lets posted input arrive before
// its effect is checked.
int closeRequests, menusOff;
std::vector<std::string> steps;

struct Commands : testing::Test {
  void SetUp() override {
    StartScreen();
    closeRequests = menusOff = 0;
    steps.clear();
    FrameEvents frame;
    frame.key = RunKey;
    frame.toolPressed = [](int command) { StartCommand(command); };
    // Counts the request and refuses it, so the frame stays open for the rest of the test.
    frame.mayClose = [] {
      ++closeRequests;
      return false;
    };
    OpenFrame("test", frame);
    SetMenuEvents(MakeMenuEvents());
    ShowMenuBar("BoardMenu");
    Settle();
    // Adds 1 when the menus are turned off and 0 when they are turned on again.
    SetDispatcherEvents({.enableMenus = [](bool enable) { menusOff += !enable; }, .ended = {}});
    board.emplace();
  }
  void TearDown() override {
    // These options outlive the fixture, so they go back to their defaults here, once the board is
    // gone; otherwise one test would hand its settings to the next.
    board.reset();
    *Options = {};
  }
  std::optional<TestBoard> board;
  OwnCommands commands;
};

// The body of a long command that posts input to itself: a command, a key, a request to close and
// at last Escape. It then steps its phase until it is aborted or ten seconds have passed, and logs
// whatever got through in the meantime. A log of just "stopped" means that only Escape had an
// effect.
void Work() {
  PostCommand(517);
  PostKey('Q');
  PostCall(PostCloseFrame);  // after the key, which takes as long
  PostKey(KeyEscape);
  const std::int64_t end = SteadyMilliseconds() + 10000;
  const ProgressPhase phase("working", 1000);
  while (!OperationAborted && SteadyMilliseconds() < end) StepProgress();
  steps.push_back(OperationAborted ? "stopped" : "never stopped");
  // Command 517 switches the display units, which start as imperial, so metric units here would
  // mean that it ran too early.
  if (!IsDisplayImperial()) steps.push_back("another command ran");
  if (StartCommand(517)) steps.push_back("another command started");
  if (closeRequests) steps.push_back("the frame was closed");
}

TEST_F(Commands, RunOneAtATime) {
  ReplaceCommand({31, "Work", Interactive, Work});
  // Answers the question that Escape raises.
  ScriptDialog("YES_NO", ButtonYes);
  const int beeps = CountBeeps();
  EXPECT_TRUE(StartCommand(31));
  EXPECT_EQ(steps, std::vector<std::string>{"stopped"});
  EXPECT_FALSE(OperationAborted);
  EXPECT_FALSE(IsCommandRunning());
  EXPECT_EQ(menusOff, 1);
  EXPECT_EQ(CountBeeps(), beeps + 1);  // for the key
  Settle();
  // Q switches the units as well. Had the key been kept rather than refused with a beep, it would
  // have switched them back after the posted command.
  EXPECT_FALSE(IsDisplayImperial()) << "the posted command runs, once";
  EXPECT_EQ(closeRequests, 1);
}

// As when somebody types faster than the router goes.
TEST_F(Commands, AreNotStoppedByWhatWasTypedBeforeTheirWork) {
  // The body pumps messages for 100 ms without a progress phase. Escape has to stay in the waiting
  // input; a question whether to stop would find no scripted answer.
  ReplaceCommand({31, "Work", Interactive, [] {
                    PostKey(KeyEscape);
                    Settle();
                    for (const auto end = SteadyMilliseconds() + 100; SteadyMilliseconds() < end;) PumpMessages();
                    EXPECT_EQ(WaitingInput().size(), 1u);  // for the next question; and nothing asks whether to stop
                  }});
  EXPECT_TRUE(StartCommand(31));
  Settle();
}

TEST_F(Commands, FromAMenuWaitForTheOneThatRuns) {
  ReplaceCommand({31, "Work", 0, [] {
                    Settle();
                    if (!IsDisplayImperial()) steps.push_back("another command ran");
                  }});
  // The choice only queues 517. The Settle inside command 31 must not run it, the one after
  // StartCommand must.
  EXPECT_TRUE(ChooseMenuCommand(517));
  StartCommand(31);
  Settle();
  EXPECT_EQ(steps, std::vector<std::string>{});
  EXPECT_FALSE(IsDisplayImperial());
}

// The inner command starts with OperationAborted cleared, though its caller has set it, and the
// caller finds it set again afterwards. The exception ends in the scripted message without taking
// the outer command along. What AfterCommand was given waits for the outermost command, so "after"
// comes last.
TEST_F(Commands, MaySendOthersWhichLeaveTheirStateAlone) {
  ReplaceCommand({31, "Outer", 0, [] {
                    OperationAborted = true;
                    SendCommand(32);
                    steps.push_back(OperationAborted && menusOff == 1 ? "outer" : "outer changed");
                  }});
  ReplaceCommand({32, "Inner", Interactive, [] {
                    steps.push_back(OperationAborted ? "aborted" : "inner");
                    AfterCommand([] { steps.push_back("after"); });
                    throw std::bad_alloc();
                  }});
  ScriptDialog("OK_STOP", ButtonOk);
  StartCommand(31);
  EXPECT_EQ(steps, (std::vector<std::string>{"inner", "outer", "after"}));
  EXPECT_FALSE(OperationAborted);
}

// A command that is sent sees the modes of its caller, hence "recording". Once the outermost one
// has ended, here by an exception, all three modes must be off.
TEST_F(Commands, BeginAndEndWithAllModesAtRest) {
  ReplaceCommand({31, "Fails", 0, [] {
                    UndoRecordingOn = AlignMode = Options->WorkInProgress = true;
                    SendCommand(32);
                    throw std::bad_alloc();
                  }});
  ReplaceCommand(
      {32, "Inner", 0, [] { steps.push_back(UndoRecordingOn ? "recording" : "its caller's modes are gone"); }});
  ScriptDialog("OK_STOP", ButtonOk);
  StartCommand(31);
  EXPECT_EQ(steps, std::vector<std::string>{"recording"});
  EXPECT_FALSE(UndoRecordingOn || AlignMode || Options->WorkInProgress);
}

TEST_F(Commands, GoOnWhenMemoryRunsOutAfterAQuestion) {
  // The pause calls this event outside any command. Its exception has to turn into the scripted
  // message, and an empty list of unused scripts shows that it did.
  SetDispatcherEvents({.enableMenus = {}, .ended = [] { throw std::bad_alloc(); }});
  ScriptDialog("OK_STOP", ButtonOk);
  { const CommandPause question; }
  EXPECT_TRUE(TakeUnusedScripts().empty()) << "it is reported";
  EXPECT_FALSE(IsCommandRunning());
}

// The track is recorded in an undo group before memory runs out. The failed command has to take
// back both, so neither a track nor an undo step remains.
TEST_F(Commands, TakeTheirStepBackWhenMemoryRunsOut) {
  ReplaceCommand({31, "Work", 0, [] {
                    BeginUndoGroup("Work");
                    RecordCreated(RecordKind::Track, PlaceTrack(0, 0, Mil(100), 0));
                    throw std::bad_alloc();
                  }});
  ScriptDialog("OK_STOP", ButtonOk);
  StartCommand(31);
  Settle();
  int tracks = 0;
  ForEachTrack([&](Track*) { ++tracks; });
  EXPECT_EQ(tracks, 0);
  EXPECT_TRUE(IsUndoStackEmpty());
}

TEST_F(Commands, ThatDragStayInProgressAfterAPhase) {
  Options->WorkInProgress = true;
  {
    const ProgressPhase phase("working", 7);
    for (int step = 0; step < 3; ++step) StepProgress();
    // 3 of 7 steps are 42.857 percent, shown with one decimal.
    EXPECT_EQ(GetStatusText(3), "42.9%");
  }
  EXPECT_TRUE(Options->WorkInProgress) << "no backup while records are off their lists";
}

TEST_F(Commands, CountTheirPhasesApart) {
  const ProgressPhase outer("outer", 10);
  StepProgress();
  {
    // The inner phase counts from zero: 1 of 4 is 25.0%. When it ends, the outer one still stands
    // at 1 of 10, so its next step shows 20.0%.
    const ProgressPhase inner("inner", 4);
    StepProgress();
    EXPECT_EQ(GetStatusText(3), "25.0%");
  }
  EXPECT_EQ(GetStatusMessage(), "outer");
  StepProgress();
  EXPECT_EQ(GetStatusText(3), "20.0%");
}

TEST_F(Commands, WithoutABoardAreFew) {
  board.reset();
  EXPECT_TRUE(CanCommandRun(150));
  EXPECT_FALSE(CanCommandRun(517));
  EXPECT_FALSE(StartCommand(517));
}

// Q, Shift+Q and F2, which is KeyF1 + 1, each switch the units, so the expectation alternates;
// Ctrl+Q leaves them as they are. J and O open menus, and the empty list of unused scripts proves
// that both came up.
TEST_F(Commands, AreStartedByKeys) {
  PressKey('Q');
  EXPECT_FALSE(IsDisplayImperial());
  PressKey('Q', Shift);
  EXPECT_TRUE(IsDisplayImperial());
  PressKey(KeyF1 + 1);
  EXPECT_FALSE(IsDisplayImperial());
  PressKey('Q', Ctrl);
  EXPECT_FALSE(IsDisplayImperial());
  ScriptMenu("POPUP_JUMP", 0);
  PressKey('J');
  ScriptMenu("BoardMenu 6", 0);
  PressKey('O');
  EXPECT_TRUE(TakeUnusedScripts().empty());
}

TEST_F(Commands, ThatSetAValueAreCheckedAfterwards) {
  for (const PresetCommand& preset : ListPresets()) {
    const int number = preset.number;
    // Leaves 314 to 324 and the numbers from 373 on, less those that ask the user something.
    const bool hasNoMark = number < 314 || (number >= 325 && number <= 372);
    if (preset.flags & Interactive || hasNoMark) continue;
    StartCommand(number);
    bool checked = false;
    // A preset may have its mark in only one of the two units, so one hit in either is enough.
    for (const bool inMil : {true, false}) {
      SetDisplayImperial(inMil);
      RefreshMenuStates();
      checked |= GetMenuState(number).checked;
    }
    EXPECT_TRUE(checked) << number;
  }
  // Set directly and not by a command: the mark has to follow the stored value. 0.3 mm, about 11.8
  // mil, keeps its mark while the display is in mils.
  Options->CurrentTrackWidth = MmToUnits(0.3);
  SetDisplayImperial(true);
  RefreshMenuStates();
  EXPECT_TRUE(GetMenuState(424).checked);
  EXPECT_FALSE(GetMenuState(433).checked);
  Options->CurrentTrackWidth = Mil(13);
  RefreshMenuStates();
  EXPECT_TRUE(GetMenuState(430).checked) << "another value";
}

TEST_F(Commands, LayerPresetsKeepASingleLayerAlone) {
  StartCommand(361);
  EXPECT_EQ(GetCurrentLayer(), 17);
  // Layer 17 is now the only visible one. The preset for layer 1 then has to show 1 and hide 17,
  // so that a single layer stays in view.
  for (int layer = 1; layer <= 34; ++layer) SetLayerVisible(layer, layer == 17);
  StartCommand(360);
  EXPECT_EQ(GetCurrentLayer(), 1);
  EXPECT_TRUE(IsLayerVisible(1));
  EXPECT_FALSE(IsLayerVisible(17));
}

TEST_F(Commands, MoveTheOriginToAPickedPoint) {
  BoardWindow* const window = BoardWindow::Open("board", {}, {});
  board->board->Window = window->GetNumber();
  SetViewRect(0, 0, Mil(10000), Mil(10000));
  // One pixel is 100000 units at this scale, so a click 100 pixels into the window lies well away
  // from the origin at 0.
  SetZoomScale(0.00001);
  // Posted before the command starts, so that the click is waiting when it asks for the point.
  PostClick(*window, {100, 100});
  StartCommand(364);
  EXPECT_NE(GetOriginX(), 0);
  EXPECT_EQ(GetOriginX(), GetLocationX());
  EXPECT_EQ(GetOriginY(), GetLocationY());
  EXPECT_TRUE(IsBoardModified());
  StartCommand(270);
  EXPECT_EQ(GetOriginX(), 0);
}

TEST_F(Commands, AreGreyWhereTheyCannotWork) {
  RefreshMenuStates();
  EXPECT_FALSE(GetMenuState(99).enabled);
  EXPECT_EQ(GetMenuState(99).text, "&Undo");
  BeginUndoGroup("Nothing");
  EXPECT_FALSE(GetMenuState(99).enabled);
  BeginUndoGroup("Cut & Paste");
  RecordCreated(RecordKind::Track, NewDefaultTrack(0, 0, Mil(100), 0));
  RefreshMenuStates();
  // The & in the name is doubled, since a single one in a menu text would underline the next
  // letter.
  EXPECT_EQ(GetMenuState(99).text, "&Undo Cut && Paste");
  EXPECT_TRUE(GetMenuState(99).enabled);
}

TEST_F(Commands, WarnOnceOfLowMemory) {
  // With this threshold the memory counts as low whatever the machine has. Abort holds back the
  // first 517; the second runs without a question, because the check has been switched off by
  // then.
  TheMemoryMonitor.MemoryThreshold = INT32_MAX;
  std::this_thread::sleep_for(std::chrono::seconds(1));  // between two looks at the memory
  ScriptDialog("MEMORY_MONITOR_WARNING", ButtonAbort);
  StartCommand(517);
  EXPECT_TRUE(IsDisplayImperial()) << "aborted";
  StartCommand(517);
  EXPECT_FALSE(IsDisplayImperial());
  EXPECT_FALSE(TheMemoryMonitor.MemoryCheck);
  // The monitor is global, so its defaults are put back for the tests that follow.
  TheMemoryMonitor = {};
  EXPECT_EQ(FormatByteSize(999), "999.000B");
  // The unit changes at 1000 but the divisor is 1024: 1000 / 1024 is 0.977, while 999 is still
  // given in bytes.
  EXPECT_EQ(FormatByteSize(1000), "0.977KB");
  EXPECT_EQ(FormatByteSize(1 << 20), "1.000MB");
}

}  // namespace
}  // namespace kdx
