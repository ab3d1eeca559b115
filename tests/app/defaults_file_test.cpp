// defaults_file_test.cpp: what the user set comes back at the next start, whatever state the file is in.
#include "app/defaults_file.h"

#include <gtest/gtest.h>

#include <set>
#include <sstream>

#include "app/file_commands.h"
#include "app/memory_monitor.h"
#include "common/file_names.h"
#include "common/strings.h"
#include "edit/setting_popups.h"
#include "files/libraries.h"
#include "output/plotter.h"
#include "platform/dialog.h"
#include "platform/text_file.h"
#include "shaperouter/do_commands.h"
#include "support/editing.h"
#include "support/files.h"
#include "view/layer_colours.h"

namespace kdx {
namespace {

// Sends the program's settings through the defaults file and back. Tests either write a file by
// hand and read it, or let WriteDefaultsFile make one, change the state in memory and see what
// ReadDefaultsFile restores. That state is global (Options, the settings blocks, the lists of open
// boards and libraries), so it has to be reset or closed between writing and reading, or a value
// that was never read would pass. OtherDefaults builds on this with a file in which the free
// values differ from those of a new program.
struct Defaults : Editing {
  void SetUp() override {
    setenv("XDG_RUNTIME_DIR", TestPath("run").c_str(), 1);
    Editing::SetUp();
  }
  void TearDown() override {
    Editing::TearDown();
    unsetenv("XDG_RUNTIME_DIR");
  }
  // Reads a file of these lines, between the version line and an empty list of boards.
  static void Read(const std::string& lines, const std::string& version = "Version 2.5.4") {
    ASSERT_TRUE(WriteWholeFile(GetIniFileName(),
                               "DEFAULT FILE " + version + "\r\n" + lines + "\r\n[Current Boards List]\r\n0\r\n"));
    ReadDefaultsFile();
  }
  // What the program keeps now, but for the places of its windows, which depend on each other.
  static std::vector<std::string> Written() {
    // This overwrites the defaults file, so a test that wants to read its own file must do so
    // before it calls Written.
    WriteDefaultsFile();
    TextFile file(TextEncoding::Utf8);
    file.OpenForReading(GetIniFileName());
    std::vector<std::string> lines = file.ReadLines();
    const auto places = std::find(lines.begin(), lines.end(), "[Frame Rect]");
    // Takes out the lines from the one key up to the other, which stays. Without the first key
    // both searches give the end, and nothing is erased.
    lines.erase(places, std::find(places, lines.end(), "[Status Window]"));
    return lines;
  }
  // As a program that has just started.
  static void Forget() {
    *Options = {};
    GetSettingsBlocks() = {};
    // An empty value would make this false, and ShoveDepth below 0, so both are set by hand.
    RegionVisibleOnly = true;
    SerialSettings = {};
    TheMemoryMonitor = {};
    DoCommandList.clear();
    ShoveDepth = 2;
  }
};

// Another value of the same form that is within the limits of its key.
std::string AnotherValue(const std::string& word) {
  // Goes one step towards zero, or up from zero and below: 12 gives 11, 0 gives 1, 1 gives 0.
  // Flags therefore change over, and no positive value grows past an upper limit.
  const double number = std::stod(word), other = number > 0 ? number - 1 : number + 1;
  if (word.find('.') == word.npos) return std::to_string(int(other));
  if (word.find('E') != word.npos) return TrimBlanks(ScientificText(number > 0 ? other : 100));
  // Keeps as many decimals as the word had: in "12.50" the point is at 2, so 5 - 2 - 1 = 2 of
  // them.
  return FixedText(other, 5, int(word.size() - word.find('.') - 1));
}

// The file that the program writes now, line by line, with other values wherever one is free.
std::vector<std::string> OtherValuesThan(std::vector<std::string> lines) {
  // Lines below these keys stay as the program wrote them. Were the 0 of an empty board list made
  // a 1, for example, the file would announce a board that it doesn't name.
  const std::set<std::string> bound = {"[Recent Library List]", "[Pad Name]",      "[Shape_Based Advanced Do File]",
                                       "[ADAssign_Pin]",        "[Gerber Format]", "[Gerber Aperture File]",
                                       "[Current Boards List]"};
  std::string key;
  for (std::string& line : lines) {
    if (line.starts_with('[')) {
      key = line;
    } else if (key.empty() || bound.count(key)) {
      // The version line comes before the first key, while `key` is still empty, and so is kept
      // too.
      continue;
    } else if (line.empty() || std::isalpha(line[0])) {
      // An empty line is a text value that isn't set, so it becomes "x".
      line += "x";
    } else {
      // Takes the text out of the line and leaves it empty, to be built again word by word: "0 1
      // 2" becomes "1 0 1". Columns are lost in this, which is why the tests compare without
      // blanks.
      std::istringstream words(std::exchange(line, ""));
      for (std::string word; words >> word;) line += (line.empty() ? "" : " ") + AnotherValue(word);
    }
  }
  return lines;
}

std::string JoinLines(const std::vector<std::string>& lines) {
  std::string text;
  for (const std::string& line : lines) text += line + "\r\n";
  return text;
}

// SetUp takes both sets of lines from the running program and then forgets the changes, so that a
// test begins with start values and can get the others only from a file.
struct OtherDefaults : Defaults {
  std::vector<std::string> start, saved;  // the lines of a new program and of one with every value changed

  void SetUp() override {
    Defaults::SetUp();
    CloseAllCommand();
    Settle();
    Forget();
    start = Written();
    // Filled in after `start` was taken, so that only the changed file has commands in its list.
    DoCommandList = {NewCommandRecord(1), NewCommandRecord(11)};
    // AnotherValue makes 2 out of 3, which still differs from the start value; out of 1 it would
    // make 0.
    for (int* choice : {&Options->CrosshairStyle, &Options->CurrentFont, &Options->CommentTextDefaults.Font,
                        &Options->DesignatorTextDefaults.Font})
      *choice = 3;  // they begin with 1
    saved = OtherValuesThan(Written());
    Forget();
  }
  void TearDown() override {
    Forget();
    Defaults::TearDown();
  }
};

TEST_F(OtherDefaults, EveryValueOfEveryKeyComesBackAtTheNextStart) {
  // Makes sure that the comparison covers a full file and not a few lines.
  ASSERT_GT(saved.size(), 500u);
  WriteWholeFile(GetIniFileName(), JoinLines(saved));
  ReadDefaultsFile();
  const std::vector<std::string> now = Written();
  ASSERT_EQ(now.size(), saved.size());
  std::string key;
  for (std::size_t i = 0; i < now.size(); ++i) {
    if (saved[i].starts_with('[')) key = saved[i];
    EXPECT_EQ(RemoveBlanks(now[i]), RemoveBlanks(saved[i])) << key;
  }
}

// Cuts the changed file every 97 bytes, beginning with an empty one and stopping before the list
// of boards. Every line the program then writes must be one of the start lines or the changed
// ones. A number that lost its last digits would as a rule be neither.
TEST_F(OtherDefaults, AFileThatIsCutOffGivesWholeValuesOrStartValues) {
  std::set<std::string> whole;
  for (const auto* lines : {&start, &saved})
    for (const std::string& line : *lines) whole.insert(RemoveBlanks(line));
  const std::string text = JoinLines(saved);
  for (std::size_t length = 0; length < text.find("[Current Boards List]"); length += 97) {
    WriteWholeFile(GetIniFileName(), text.substr(0, length));
    // Otherwise values from the round before would stand in for those that this file fails to
    // give.
    Forget();
    ScriptDialog("OK_STOP", ButtonOk);
    ReadDefaultsFile();
    ASSERT_EQ(TakeUnusedScripts(), std::vector<std::string>{}) << "the user is told once; cut at " << length;
    for (const std::string& line : Written())
      ASSERT_TRUE(whole.count(RemoveBlanks(line))) << line << ", cut at " << length;
  }
}

TEST_F(Defaults, LinesAreReadInEveryForm) {
  // The version decides the unit: 12 under 1.12 is 12 mils, under 2.5.4 it is taken as it stands.
  // Line ends and blanks vary on purpose, and some lists are shorter than the program's own.
  struct {
    const char* lines;
    const char* version;
    std::function<double()> value;
    double wanted;
  } const cases[] = {
      {"[Track Width]\r\n12\r\n", "Version 1.12", [] { return Options->CurrentTrackWidth; }, Mil(12)},
      {"[Track Width]\n 12 \n", "Version 2.5.4", [] { return Options->CurrentTrackWidth; }, 12},
      {"[Track Width] \n99\n", "Version 2.5.4", [] { return Options->CurrentTrackWidth; }, 12},
      {"[Track Width]\n999990000\n", "Version 2.5.4", [] { return Options->CurrentTrackWidth; }, 12},
      {"[BackPlane Track Size]\n999990000\n", "Version 2.5.4", [] { return GetPolygonPourSettings().TrackWidth; },
       Mil(10)},
      {"[Arc Clear]\n-5\n", "Version 2.5.4", [] { return GetDesignRuleSettings().ArcClearance; }, 0},
      {"[Arc Clear]\n10010000\n", "Version 2.5.4", [] { return GetDesignRuleSettings().ArcClearance; }, Mil(5)},
      {"[Display Mode]\n0 1 2 0 1 2\n", "Version 2.5.4", [] { return Options->DisplayModePolygons; }, DisplayDraft},
      {"[Route Passes]\n1 1 1\n", "Version 2.5.4", [] { return GetRouterSettings().PassMaze; }, true},
      {"[Plot Layers]\n1", "Version 2.5.4", [] { return GetOutputSettings().PlotLayers[1]; }, true},
      {"[Shape_Based Pin Setback]\n1 -25000000\n", "Version 2.5.4", [] { return GetShapeRouterSettings().PinSetback; },
       Mil(1000)},
      {"[Route Grid]\n 2.00000000000000E+0001\n", "Version 1.02", [] { return GetRouterSettings().RouteGrid; },
       Mil(20)},
  };
  // The order of the cases counts, since nothing is reset between them. The 12 of the second case
  // must outlast the next two, where the key has a blank behind it or the number is too large.
  for (const auto& c : cases) {
    Read(c.lines, c.version);
    EXPECT_EQ(c.value(), c.wanted) << c.lines;
  }
}

TEST_F(Defaults, WhatIsGoodInADamagedFileCountsAndTheUserIsToldOnce) {
  // Set to a known size first, so that the unreadable "large" can be seen to leave it alone.
  Options->CurrentViaSize = Mil(50);
  ScriptDialog("OK_STOP", ButtonOk);
  // Several keys are damaged, yet one dialog is scripted for all. [Font] has no value and the next
  // key follows at once; [Auto Via] must still get its 0.
  Read("[Via Size]\nlarge\n[Font]\n[Auto Via]\n0\n[Place Track Mode]\n77\n[Rotation Step Size]\n");
  EXPECT_EQ(TakeUnusedScripts(), std::vector<std::string>{});
  EXPECT_EQ(Options->CurrentViaSize, Mil(50));
  EXPECT_EQ(Options->CurrentFont, 1);
  EXPECT_EQ(Options->CornerMode, 3);
  EXPECT_FALSE(Options->AutoVia);
}

TEST_F(Defaults, OpenBoardsComeBackInTheirPlaces) {
  const std::string first = TestPath("a.1.PCB"), second = TestPath("b.PCB");
  for (const std::string& name : {first, second}) ASSERT_TRUE(WriteWholeFile(name, ReadBytes(examplePath)));
  OpenBoardFile(first, {30, 20, 500, 300});
  BoardWindow* const shown = BoardWindow::Active();
  OpenBoardFile(second);
  WindowPlace place = shown->GetPlace();
  // Only the state changes. The window keeps the place it was opened with, and the file has to
  // carry both.
  place.state = WindowPlace::Maximised;
  shown->SetPlace(place);
  Settle();
  SetFramePlace({40, 60, 700, 650});
  WriteDefaultsFile();
  // Differs from the place just written, so that the 40 and 650 below can only come from the file.
  SetFramePlace({0, 30, 800, 700});
  CloseAllCommand();
  Settle();
  ASSERT_TRUE(OpenBoardList.empty());
  // The file still lists this board, so reading has to pass over a name that no longer exists.
  DeleteFileIfExists(second);
  ReadDefaultsFile();
  ASSERT_EQ(OpenBoardList.size(), 1u) << "neither the lost board nor the new one that was never saved";
  EXPECT_EQ(GetBoardFileName(), first);
  place = BoardWindow::Active()->GetPlace();
  EXPECT_EQ(place.state, WindowPlace::Maximised);
  EXPECT_EQ(place.x, 30) << "where it goes back to";
  EXPECT_EQ(place.width, 500);
  EXPECT_EQ(GetFramePlace().x, 40);
  EXPECT_EQ(GetFramePlace().height, 650);
  SetFramePlace({0, 30, 4000, 700});
  EXPECT_EQ(GetFramePlace().width, 4000) << "a screen with less room does not make it smaller for good";
}

TEST_F(Defaults, BoardsThatFilledASmallScreenFillALargeOne) {
  ASSERT_TRUE(WriteWholeFile(TestPath("a.PCB"), ReadBytes(examplePath)));
  // [Client Rect] tells how large the area was when the places were written: 400 by 300. The first
  // place leaves 3 pixels free on each side of it, and so counts as filling it.
  ASSERT_TRUE(WriteWholeFile(GetIniFileName(), "DEFAULT FILE Version 2.5.4\r\n[Client Rect]\r\n0 0 400 300\r\n" +
                                                   ("[Current Boards List]\r\n2\r\n" + TestPath("a.PCB")) +
                                                   "\r\n3 3 397 297 0 0 0 0 0\r\n" + TestPath("a.PCB") +
                                                   "\r\n9 9 200 200 0 0 0 0 0\r\n"));  // of an earlier program
  ReadDefaultsFile();
  const WindowPlace place = BoardWindow::Active()->GetPlace();
  const PixelBox area = GetFrameArea();
  // The margins are kept and not scaled: 397 - 3 is 400 - 6, so the width is now that of the
  // larger area less 6. The second entry for the same board, 9 9 200 200, has no effect.
  EXPECT_EQ(place.width, area.right - 6);
  EXPECT_EQ(place.height, area.bottom - 6);
}

TEST_F(Defaults, TheBoardInFrontComesBackInFront) {
  const std::string first = TestPath("a.PCB"), second = TestPath("b.PCB");
  for (const std::string& name : {first, second}) {
    ASSERT_TRUE(WriteWholeFile(name, ReadBytes(examplePath)));
    OpenBoardFile(name);
  }
  // Tries each board in front, so that neither the order of opening nor the order in the file can
  // give the right answer by chance.
  for (const std::string& inFront : {first, second}) {
    // Looked up anew in each round, because the boards were closed and opened again since.
    BoardWindow::Find(FindOpenBoard(inFront)->Window)->Activate();
    Settle();
    WriteDefaultsFile();
    CloseAllCommand();
    Settle();
    ReadDefaultsFile();
    EXPECT_EQ(GetBoardFileName(), inFront);
  }
}

TEST_F(Defaults, BoardsOfAProgramThatEndedEarlierComeBackOnce) {
  const std::string closed = TestPath("a.PCB"), kept = TestPath("b.PCB"), others = TestPath("c.PCB");
  for (const std::string& name : {closed, kept, others}) {
    ASSERT_TRUE(WriteWholeFile(name, ReadBytes(examplePath)));
    if (name != others) OpenBoardFile(name);
  }
  const auto restart = [] {
    WriteDefaultsFile();
    CloseAllCommand();
    Settle();
    ReadDefaultsFile();
  };
  restart();
  ASSERT_EQ(OpenBoardList.size(), 2u);
  std::string file = ReadBytes(GetIniFileName());
  // Puts two entries ahead of the closed board's, as another program would have left them: one for
  // a board that was never open here, one for a board that is.
  file.insert(file.find(closed), others + "\r\n0 0 500 300 0 0 0 0 0\r\n" + kept + "\r\n0 0 500 300 0 0 0 0 0\r\n");
  ASSERT_TRUE(WriteWholeFile(GetIniFileName(), file));
  // Goes through a copy, as closing a window takes its board out of the list.
  for (Board* board : std::vector<Board*>(OpenBoardList))
    if (board->FileName == closed) BoardWindow::Find(board->Window)->Close();
  Settle();
  // Nothing has read the edited file yet; the writing in here has to take over its entries. It
  // keeps c.PCB, which this program never opened, and drops a.PCB, which it closed.
  restart();
  std::set<std::string> open;
  for (const Board* board : OpenBoardList) open.insert(board->FileName);
  EXPECT_EQ(open, (std::set<std::string>{kept, others}));
  // The set above would hide a board that was opened twice; the count doesn't.
  EXPECT_EQ(OpenBoardList.size(), 2u);
}

TEST_F(Defaults, LibrariesAreOpenedAgain) {
  for (const char* name : {"a.lib", "b.lib"}) {
    WriteWholeFile(TestPath(name), LibraryImage().Bytes());
    OpenLibrary(TestPath(name));
  }
  WriteDefaultsFile();
  std::string file = ReadBytes(GetIniFileName());
  // The file names the libraries in the order they were opened, while the list in memory has the
  // latest in front. Reading them one after the other therefore restores the same order.
  const std::string list = "[Recent Library List]\r\n2\r\n" + TestPath("a.lib") + "\r\n" + TestPath("b.lib") + "\r\n[";
  ASSERT_NE(file.find(list), file.npos);
  OpenLibraries.clear();
  ReadDefaultsFile();
  ASSERT_EQ(OpenLibraries.size(), 2u);
  EXPECT_EQ(OpenLibraries.front().FileName, TestPath("b.lib")) << "in the same order as before";

  OpenLibraries.clear();
  // The key and its line end take 23 characters, so this replaces the count 2. Reading must stop
  // after the two names, at the next key, however many are announced.
  file.replace(file.find(list) + 23, 1, "2000000000");
  WriteWholeFile(GetIniFileName(), file);
  ScriptDialog("OK_STOP", ButtonOk);  // damaged
  ReadDefaultsFile();
  EXPECT_EQ(OpenLibraries.size(), 2u);
  // The list is global and would otherwise pass to the tests that follow.
  OpenLibraries.clear();
}

}  // namespace
}  // namespace kdx
