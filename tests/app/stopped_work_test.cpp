// stopped_work_test.cpp: who presses Escape amid long work has the board as it was.
#include <gtest/gtest.h>

#include <string>

#include "boarddb/undo.h"
#include "common/value_scope.h"
#include "platform/clock.h"
#include "support/whole_program.h"

namespace kdx {
namespace {

constexpr int lines = 60, parts = 10;

std::string Drawing() {
  std::string text = "0\nSECTION\n2\nENTITIES\n";
  for (int n = 1; n <= lines; ++n) {
    const std::string x = std::to_string(n);
    text += "0\nLINE\n8\n0\n10\n" + x + "\n20\n1\n11\n" + x + "\n21\n2\n";
  }
  return text + "0\nENDSEC\n0\nEOF\n";
}

std::string Film() {
  std::string text = "%FSLAX23Y23*%\n%MOIN*%\n%ADD10C,0.01*%\nD10*\n";
  for (int n = 1; n <= lines; ++n) {
    const std::string x = "X" + std::to_string(100 * n);
    text += x + "Y1000D02*\n" + x + "Y2000D01*\n";
  }
  return text + "M02*\n";
}

std::string Places() {
  std::string text = "Designator Pattern Mid X Mid Y Ref X Ref Y Pad X Pad Y TB Rotation\n\n";
  for (int n = 1; n <= parts; ++n) {
    const std::string place = std::to_string(100 * n) + "mil 900mil ";
    text += "U" + std::to_string(n) + " DIP " + place + place + place + "T 0\n";
  }
  return text;
}

struct StoppedWork : WholeProgram {
  // Escape is pressed as soon as the command has changed something.
  void Stop(int command) {
    SCOPED_TRACE(command);
    const BoardImage before = TakeBoardImage();
    bool isPressed = false;
    const int timer = StartTimer(0, [&] {
      if (isPressed || IsCommandWaiting() || !HasStepChanges()) return;
      isPressed = true;
      GiveKey(KeyEscape);
    });
    ScriptDialog("YES_NO", ButtonYes);  // whether to stop
    {
      const ValueScope everyPump(haste, std::int64_t{1000});
      StartCommand(command);
    }
    StopTimer(timer);
    Settle();
    EXPECT_TRUE(isPressed) << "nobody was heard";
    EXPECT_EQ(CompareBoards(before, TakeBoardImage()), "");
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
  for (const auto& [command, file] : {std::pair(140, "a.DXF"), {118, "a.GTL"}, {119, "a.GTL"}, {238, "a.PIK"}}) {
    ScriptDialog("FILE_OPEN", [name = TestPath(file)](Dialog& dialog) {
      dialog.Type(100, name);
      dialog.Click(ButtonOk);
    });
    Stop(command);
  }
  StartCommand(34);
  Stop(4);
  Options->ArrayCount = 10;
  PostSteps({[this] { PostClick(*window, At(200, 200)); }});
  StartCommand(29);
  PostSteps({[this] { PostClick(*window, At(300, 300)); }});
  Stop(262);
}

}  // namespace
}  // namespace kdx
