// whole_road_test.cpp: from a netlist to all that the factory gets, through commands and dialogs.
#include <gtest/gtest.h>

#include <sstream>

#include "boarddb/layers.h"
#include "common/options.h"
#include "support/whole_program.h"

namespace kdx {
namespace {

// Leads one small board from its netlist through placement and the design check to films, drill
// file and reports. Answers, clicks and keys are queued first, then Run starts the command that
// uses them up and fails if an answer is left. The test is one long chain in which each step needs
// the board or the files of those before it, so steps cannot change places. At the end the saved
// board is opened again and must have the same tracks.
struct WholeRoad : WholeProgram {
  static void Answer(const char* dialog, std::vector<std::pair<int, std::string>> values, std::vector<int> clicks) {
    // The answers are used only when the dialog comes, after this function has returned, so the
    // lambda holds copies. Typing goes before clicking, since a click may close the dialog.
    ScriptDialog(dialog, [=](Dialog& shown) {
      for (const auto& [id, text] : values) shown.Type(id, text);
      for (const int id : clicks) shown.Click(id);
    });
  }
  static void AnswerFileName(const char* dialog, const std::string& path) { Answer(dialog, {{100, path}}, {ButtonOk}); }
  void Run(int command) {
    RunCommand(command, 0);
    // A dialog that did not come is reported at its own command, and its answer cannot slip into a
    // later one.
    EXPECT_EQ(TakeUnusedScripts(), std::vector<std::string>{}) << "after command " << command;
  }

  // Whichever end a track begins at.
  static std::vector<std::string> CopperOfNets() {
    std::vector<std::string> found;
    ForEachTrack([&](const Track* t) {
      // Orders the ends by X and then by Y: a track from 200,100 to 100,100 and its reverse both
      // read "100,100 200,100". Sorting the texts afterwards does the same for the order of the
      // list.
      const auto [from, to] = std::minmax({std::pair(t->X1, t->Y1), std::pair(t->X2, t->Y2)});
      std::ostringstream text;
      text << GetNetName(t->Net) << ' ' << t->Layer << ' ' << from.first << ',' << from.second << ' ' << to.first << ','
           << to.second;
      found.push_back(text.str());
    });
    std::sort(found.begin(), found.end());
    return found;
  }

  void Fix(const char* designator, const char* x, const char* y, const char* rotation) {
    Point(4900, 1900);  // nothing lies there: the program asks which one is meant
    Answer("ENTER_UCASE_STR", {{101, designator}}, {ButtonOk});
    Answer("CHANGE_COMPONENT", {{151, x}, {152, y}, {160, rotation}}, {179, ButtonOk});
    Key(KeyEscape);
    Run(51);
  }
};

TEST_F(WholeRoad, LeadsFromANetlistToTheFactory) {
  const std::string board = TestPath("dusk.pcb");
  ZoomToArea(0, 0, Mil(20000), Mil(15000));
  AnswerFileName("FILE_OPEN", "dusk.net");
  Answer("SETUP_NETLIST_LOAD", {}, {104, ButtonOk});
  ScriptDialog("INFO_NETS_LOADED", [](Dialog& shown) {
    EXPECT_EQ(shown.GetText(101) + " " + shown.GetText(104), "18 11");
    shown.Click(ButtonOk);
  });
  Run(207);
  // The view was 15000 mil high before, so this only holds if loading has brought it close to the
  // parts.
  EXPECT_LT(GetViewMaxY() - GetViewMinY(), Mil(4000)) << "the parts are as small as dots";

  Run(336);  // the Keep Out Layer
  // The fifth point is the first again and closes the outline, from 2200, 100 to 4600, 1800 mil.
  for (const auto& [x, y] : {std::pair{2200, 100}, {4600, 100}, {4600, 1800}, {2200, 1800}, {2200, 100}}) Point(x, y);
  ZoomToArea(0, 0, Mil(5000), Mil(2000));
  Key(KeyEscape), Key(KeyEscape);
  Run(248);
  AnswerFileName("SAVE_PCB_FILE_AS", board);
  Run(114);

  Fix("J1", "2430", "1400", "270");
  Fix("J2", "2430", "800", "270");
  Fix("J3", "4500", "450", "90");
  Fix("D2", "4400", "1500", "0");
  Answer("SETUP_AUTOPLACE", {{101, "20"}, {103, "60"}, {104, "40"}, {601, "VCC"}, {602, "GND"}}, {302, 500});
  Run(489);
  // Each part, fixed or placed by the program, has to lie wholly within the outline drawn above.
  ForEachComponent([](Component* c) {
    EXPECT_TRUE(c->BoxX1 > Mil(2200) && c->BoxY1 > Mil(100) && c->BoxX2 < Mil(4600) && c->BoxY2 < Mil(1800))
        << GetComponentDesignatorText(c);
  });

  AnswerFileName("GET_SAVE_AS_FILENAME", board);
  ScriptDialog("YES_NO_CANCEL", ButtonYes);  // replace the file
  ScriptDialog("YES_NO", ButtonYes);         // and forget what could be undone
  ScriptDialog("GET_SAVE_AS_FILENAME", ButtonOk);
  Run(277);

  Run(330);  // the Bottom Layer
  ScriptDialog("SETUP_BACKPLANE", [](Dialog& shown) {
    shown.Type(407, "20");
    shown.Type(408, "20");
    shown.Choose(172, "GND");
    shown.Click(ButtonOk);
  });
  // The corners of the plane lie 50 mil inside the outline: 2200 + 50 is 2250, and 1800 - 50 is
  // 1750.
  for (const auto& [x, y] : {std::pair{2250, 150}, {4550, 150}, {4550, 1750}, {2250, 1750}}) Point(x, y);
  Key(KeyEscape);
  Run(490);

  Answer("SETUP_DRC", {}, {400});
  AnswerFileName("FILE_OPEN", "dusk.net");
  ScriptDialog("GET_SAVE_AS_FILENAME", ButtonOk);
  ScriptDialog("OK_INFO", [](Dialog& shown) {
    EXPECT_TRUE(shown.GetText(101).ends_with("No Errors"));
    shown.Click(ButtonOk);
  });
  Run(491);
  const std::string report = ReadBytes(TestPath("dusk.DRC"));
  const auto end = report.find("Component Value Errors   : On");
  ASSERT_NE(end, std::string::npos);
  // The heading is 29 characters long. The first text after it that is not a line end must be the
  // first "No Errors" of the report, so nothing can be listed between them.
  EXPECT_EQ(report.find_first_not_of("\r\n", end + 29), report.find("No Errors")) << report;

  Answer("APERTURE_LIBRARY", {}, {110, ButtonOk});
  Run(6);
  Answer("SETUP_PHOTOPLOTTER", {}, {500, ButtonOk});
  Answer("SETUP_OUTPUT", {}, {303, ButtonOk});
  ScriptDialog("GET_SAVE_AS_FILENAME", ButtonOk);
  ScriptDialog("OK_INFO", ButtonOk);
  Run(500);
  for (const char* film : {"GTL", "GBL", "GTO", "GTS", "GBS", "GKO", "GPT", "GPB"})
    EXPECT_TRUE(FileExists(TestPath("dusk.") + film)) << film;
  ScriptDialog("GET_SAVE_AS_FILENAME", ButtonOk);
  Run(218);
  EXPECT_NE(ReadBytes(TestPath("dusk.TXT")).find("M48"), std::string::npos);
  for (const int command : {265, 267}) {
    Answer("SETUP_REPORT", {}, {ButtonOk});
    ScriptDialog("GET_SAVE_AS_FILENAME", ButtonOk);
    Run(command);
  }
  EXPECT_NE(ReadBytes(TestPath("dusk.BOM")).find("LM358"), std::string::npos);
  EXPECT_NE(ReadBytes(TestPath("dusk.PIK")).find("DIP8"), std::string::npos);

  Run(114);
  // Kept as text and not as pointers, so that it can still be compared when the board has been
  // read anew.
  const auto saved = CopperOfNets();
  Run(107);
  AnswerFileName("FILE_OPEN", board);
  Run(111);
  EXPECT_EQ(CopperOfNets(), saved);
}

}  // namespace
}  // namespace kdx
