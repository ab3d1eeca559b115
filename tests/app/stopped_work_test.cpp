// stopped_work_test.cpp: who presses Escape amid long work has the board as it was.
#include <gtest/gtest.h>

#include <string>

#include "common/value_scope.h"
#include "platform/clock.h"
#include "support/whole_program.h"

namespace kdx {
namespace {

constexpr int lines = 60;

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

struct StoppedWork : WholeProgram {
  int CountTracks() const {
    int count = 0;
    ForEachTrack([&](Track*) { ++count; });
    return count;
  }

  // Escape is pressed as soon as the number of tracks on the board has changed by ten.
  void Stop(int command) {
    const BoardImage before = TakeBoardImage();
    const int tracks = CountTracks();
    bool isPressed = false;
    const int timer = StartTimer(0, [&] {
      if (isPressed || std::abs(CountTracks() - tracks) < 10) return;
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
  PlaceTrack(Mil(100), Mil(100), Mil(200), Mil(100));
  WriteWholeFile(TestPath("a.DXF"), Drawing());
  WriteWholeFile(TestPath("a.GTL"), Film());
  for (const auto& [command, file] : {std::pair(140, "a.DXF"), {118, "a.GTL"}, {119, "a.GTL"}}) {
    SCOPED_TRACE(command);
    ScriptDialog("FILE_OPEN", [name = TestPath(file)](Dialog& dialog) {
      dialog.Type(100, name);
      dialog.Click(ButtonOk);
    });
    Stop(command);
  }
}

}  // namespace
}  // namespace kdx
