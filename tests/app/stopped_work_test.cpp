// stopped_work_test.cpp: who presses Escape amid long work has the board as it was.
#include <gtest/gtest.h>

#include <string>

#include "app/file_commands.h"
#include "boarddb/undo.h"
#include "common/value_scope.h"
#include "files/board_files.h"
#include "platform/clock.h"
#include "support/whole_program.h"

namespace kdx {
namespace {

// Gives commands long work, presses Escape in the middle and checks that the board is either
// untouched or, for a netlist, completely loaded. The functions below write small input files with
// enough entries to leave time for the key. A timer of zero delay gets its turn whenever events
// are let in, and it decides when Escape is given. StoppedWork compares the board before and
// after; StoppedNetlist repeats a load with the key at later and later moments.
constexpr int lines = 60, parts = 10;

// Each entry is an upright line from (n, 1) to (n, 2); codes 10 and 20 hold its start, 11 and 21
// its end.
std::string Drawing() {
  std::string text = "0\nSECTION\n2\nENTITIES\n";
  for (int n = 1; n <= lines; ++n) {
    const std::string x = std::to_string(n);
    text += "0\nLINE\n8\n0\n10\n" + x + "\n20\n1\n11\n" + x + "\n21\n2\n";
  }
  return text + "0\nENDSEC\n0\nEOF\n";
}

// The format has three decimals in inches, so X100 is 0.1 inch. Each line moves with D02 to Y1000
// and draws with D01 up to Y2000, that is from 1 to 2 inches.
std::string Film() {
  std::string text = "%FSLAX23Y23*%\n%MOIN*%\n%ADD10C,0.01*%\nD10*\n";
  for (int n = 1; n <= lines; ++n) {
    const std::string x = "X" + std::to_string(100 * n);
    text += x + "Y1000D02*\n" + x + "Y2000D01*\n";
  }
  return text + "M02*\n";
}

// The names U1 to U10 are those of the parts on the board, but the places differ from theirs, so
// there is something to move.
std::string Places() {
  std::string text = "Designator Pattern Mid X Mid Y Ref X Ref Y Pad X Pad Y TB Rotation\n\n";
  for (int n = 1; n <= parts; ++n) {
    const std::string place = std::to_string(100 * n) + "mil 900mil ";
    text += "U" + std::to_string(n) + " DIP " + place + place + place + "T 0\n";
  }
  return text;
}

// No part on the board is called X1 to X10, so all of them have to be added.
std::string NewParts() {
  std::string text = "*PART*\n";
  for (int n = 1; n <= parts; ++n) text += "X" + std::to_string(n) + " RES400\n";
  return text;
}

struct StoppedWork : WholeProgram {
  // Escape is pressed as soon as the command has changed something.
  void Stop(int command) {
    SCOPED_TRACE(command);
    const BoardImage before = TakeBoardImage();
    ClearBoardModified();
    bool isPressed = false;
    const int timer = StartTimer(0, [&] {
      // Waits until the running step has changed the board and the command is not waiting for
      // input. An earlier key would end a prompt and prove nothing about taking changes back.
      if (isPressed || IsCommandWaiting() || !HasStepChanges()) return;
      isPressed = true;
      GiveKey(KeyEscape);
    });
    ScriptDialog("YES_NO", ButtonYes);  // whether to stop
    {
      // Holds only while the command runs; the old value is back before Settle.
      const ValueScope everyPump(haste, std::int64_t{1000});
      StartCommand(command);
    }
    StopTimer(timer);
    Settle();
    // A command that finished before the key was given would say nothing about stopping.
    EXPECT_TRUE(isPressed) << "nobody was heard";
    EXPECT_EQ(CompareBoards(before, TakeBoardImage()), "");
    EXPECT_FALSE(IsBoardModified()) << "there is nothing to save";
    EXPECT_EQ(TakeUnusedScripts(), std::vector<std::string>());
  }
};

TEST_F(StoppedWork, LeavesTheBoardAsItWas) {
  for (int n = 1; n <= parts; ++n) {
    NameComponent(PlaceComponent(Mil(150 * n), Mil(200), 1), "U" + std::to_string(n));
    PlaceTrack(Mil(150 * n), Mil(200), Mil(150 * n), Mil(400));
  }
  WriteWholeFile(TestPath("a.DXF"), Drawing());
  WriteWholeFile(TestPath("a.GTL"), Film());
  WriteWholeFile(TestPath("a.PIK"), Places());
  WriteWholeFile(TestPath("a.ECO"), NewParts());
  for (const auto& [command, file] :
       {std::pair(140, "a.DXF"), {118, "a.GTL"}, {119, "a.GTL"}, {238, "a.PIK"}, {177, "a.ECO"}}) {
    // The name is copied into the script, which runs only later, inside Stop.
    ScriptDialog("FILE_OPEN", [name = TestPath(file)](Dialog& dialog) {
      dialog.Type(100, name);
      dialog.Click(ButtonOk);
    });
    Stop(command);
  }
  StartCommand(34);
  for (const int command : {4, 36, 37}) Stop(command);
  Options->ArrayCount = 10;
  // The command needs a point, so the click is queued before it starts. The same goes for 262
  // below, where Stop holds Escape back until the click has ended the waiting.
  PostSteps({[this] { PostClick(*window, At(200, 200)); }});
  StartCommand(29);
  PostSteps({[this] { PostClick(*window, At(300, 300)); }});
  Stop(262);
}

TEST_F(StoppedWork, WhoStopsABoardThatOpensHasNone) {
  PlaceTrack(Mil(100), Mil(100), Mil(200), Mil(100));
  ASSERT_TRUE(SaveBoardFile(TestPath("a.pcb"), SaveText));
  AnswerAnything();
  // Escape comes at the first turn of the timer, then at the second, and so on, until the board is
  // open before the key is due.
  int moment = 1;
  for (bool isAsked = true; isAsked; ++moment) {
    isAsked = false;
    ScriptDialog("YES_NO", [&](Dialog& dialog) {
      isAsked = true;
      dialog.Click(ButtonYes);
    });
    // The lambda keeps a countdown of its own, which starts anew in each round.
    const int timer = StartTimer(0, [left = moment]() mutable {
      if (--left == 0) GiveKey(KeyEscape);
    });
    const ValueScope everyPump(haste, std::int64_t{1000});
    // Opening succeeds exactly when nobody was asked whether to stop.
    EXPECT_NE(OpenBoardFile(TestPath("a.pcb")), isAsked) << moment;
    StopTimer(timer);
    TakeUnusedScripts();
  }
  // The count is raised after the last round too. Stops at 1 and 2 and a full opening at 3 leave
  // it at 4, so at least two stops are required.
  EXPECT_GT(moment, 3) << "nobody was heard";
}

struct StoppedNetlist : StoppedWork {
  std::string before, said;  // the board, and what the program said in the end

  // Loads other.net over a.pcb, and presses Escape when events are let in for the n-th time. False when all was over by
  // then.
  bool Load(int moment) {
    // Each call opens the saved board afresh, so no round builds on the one before.
    EXPECT_TRUE(OpenBoardFile(TestPath("a.pcb")));
    before = DescribeBoardInOrder();
    ScriptDialog("YES_NO", ButtonYes);  // to load over the nets that are there
    ScriptDialog("FILE_OPEN", [](Dialog& dialog) {
      dialog.Type(100, TestPath("other.net"));
      dialog.Click(ButtonOk);
    });
    // Counting begins only when the last settings are confirmed, so that Escape meets the loading
    // and not a dialog before it.
    bool isWorking = false;
    ScriptDialog("SETUP_NETLIST_LOAD", [&](Dialog& dialog) {
      dialog.Click(ButtonOk);
      isWorking = true;
    });
    ScriptDialog("INFO_NETS_LOADED", ButtonOk);
    ScriptDialog("YES_NO", ButtonYes);  // to stop
    said.clear();
    ScriptDialog("OK_STOP", [this](Dialog& dialog) {
      said = dialog.GetText(101);
      dialog.Click(ButtonOk);
    });
    const int timer = StartTimer(0, [&] {
      if (isWorking && --moment == 0) GiveKey(KeyEscape);
    });
    {
      const ValueScope everyPump(haste, std::int64_t{1000});
      StartCommand(207);
    }
    StopTimer(timer);
    Settle();
    TakeUnusedScripts();
    // The countdown reaches 0 only if the key was given; if loading ended sooner, it is still
    // positive.
    return moment <= 0;
  }
};

// The board can't go back to what it was: loading is stopped before anything has changed, or stands when all has.
TEST_F(StoppedNetlist, IsLoadedWholeOrNotAtAll) {
  std::string netlist = ReadBytes(ProjectPath("examples/dusk/dusk.net"));
  const std::size_t one = netlist.find("R6-1"), other = netlist.find("U1-7");
  // Swaps two pins between their nets. Both names have four characters, so the second position is
  // still right after the first replacement.
  netlist.replace(one, 4, "U1-7").replace(other, 4, "R6-1");
  WriteWholeFile(TestPath("other.net"), netlist);
  std::filesystem::copy_file(ProjectPath("examples/dusk/dusk.pcb"), TestPath("a.pcb"));
  AnswerAnything();
  // So late a moment is never reached, which makes this the undisturbed load that the others are
  // compared with.
  EXPECT_FALSE(Load(1'000'000));
  const std::string loaded = DescribeBoardInOrder();
  // If both boards were alike, the comparison in the loop could not tell a stopped load from a
  // finished one.
  ASSERT_NE(loaded, before);
  int asItWas = 0, isLoaded = 0;
  // The steps grow with the moment: 1, 2, 3, 4, 5, 7, 9, 11, 14. Early moments are tried closely
  // without making the whole run too long.
  for (int moment = 1; Load(moment); moment += 1 + moment / 5) {
    const bool isAsItWas = said.find("as it was") != std::string::npos;
    // The message must claim one of the two outcomes and not both, and the board must then match
    // that claim.
    EXPECT_EQ(isAsItWas, said.find("is loaded") == std::string::npos) << said;
    EXPECT_TRUE(DescribeBoardInOrder() == (isAsItWas ? before : loaded)) << moment << ": " << said;
    ++(isAsItWas ? asItWas : isLoaded);
  }
  // Both outcomes have to occur, or one half of the rule was never tried.
  EXPECT_TRUE(asItWas && isLoaded) << asItWas << ", " << isLoaded;
}

}  // namespace
}  // namespace kdx
