// film_dialogs_test.cpp: the dialog of the apertures, and reading a film, as a designer uses them.
#include <gtest/gtest.h>

#include <string>
#include <vector>

#include "common/options.h"
#include "output/aperture_table.h"
#include "platform/dialog.h"
#include "support/editing.h"
#include "support/files.h"

namespace kdx {
namespace {

using Names = std::vector<std::string>;

// Scripted answers stand in for the user. A test queues them by the name of a dialog and then
// starts a command; answers for the same name are used in the order in which they were queued.
// ApertureTable outlives a test, so it is emptied before and after, and ConfirmDelete is off so
// that deleting needs no answer.
struct FilmDialogs : Editing {
  void SetUp() override {
    Editing::SetUp();
    Options->ConfirmDelete = false;
    ApertureTable.clear();
  }
  void TearDown() override {
    ApertureTable.clear();
    Editing::TearDown();
  }
  static void AnswerNumber(const char* number) {
    ScriptDialog("ENTER_UNIT", [=](Dialog& dialog) {
      dialog.Type(101, number);
      dialog.Click(ButtonOk);
    });
  }
  static void AnswerFile(const char* name, const std::string& path) {
    ScriptDialog(name, [=](Dialog& dialog) {
      dialog.Type(100, path);
      dialog.Click(ButtonOk);
    });
  }
};

TEST_F(FilmDialogs, AperturesAreMadeNumberedSavedAndLoaded) {
  // The click on 102 uses up 3, which is refused, and then 1000. The two clicks on 104 get 1000
  // and 12.
  AnswerNumber("3");  // reserved
  ScriptDialog("OK_STOP", ButtonOk);
  AnswerNumber("1000");
  ScriptDialog("CHANGE_APERTURE", ButtonCancel);
  AnswerNumber("1000");  // its own
  AnswerNumber("12");
  // Typed without an extension but opened as a.APT below, so saving has to add it.
  AnswerFile("GET_SAVE_AS_FILENAME", TestPath("a"));
  AnswerFile("FILE_OPEN", TestPath("bad.APT"));
  ScriptDialog("OK_STOP", ButtonOk);
  AnswerFile("FILE_OPEN", TestPath("none.APT"));
  ScriptDialog("OK_STOP", ButtonOk);
  AnswerFile("FILE_OPEN", TestPath("a.APT"));
  WriteWholeFile(TestPath("none.APT"), "Apertures of Ltd.\n10 ROUNDED 10 10 0\n");
  // The shape of D21 is unknown and ends the reading: D20 before it is kept, D22 after it is not.
  WriteWholeFile(TestPath("bad.APT"), "D20 ROUNDED 10 10 0\nD21 STAR 10 10 0\nD22 ROUNDED 10 10 0\n");
  ScriptDialog("APERTURE_LIBRARY", [](Dialog& dialog) {
    const auto numbers = [&] {
      Names result;
      for (const std::string& line : dialog.GetEntries(101)) result.push_back(line.substr(0, line.find(' ')));
      return result;
    };
    dialog.Click(102);
    EXPECT_EQ(numbers(), Names{"D1000"});
    dialog.Click(104);
    dialog.Click(104);
    EXPECT_EQ(numbers(), Names{"D012"});
    dialog.Click(106);
    dialog.Click(103);
    EXPECT_TRUE(numbers().empty());
    dialog.Click(105);
    EXPECT_EQ(numbers(), Names{"D020"});
    EXPECT_TRUE(dialog.GetEntries(101)[0].ends_with("X:10.00 Y:10.00 H:0.00")) << "with the digits of the films";
    dialog.Click(105);
    EXPECT_EQ(numbers(), Names{"D020"}) << "a file without any";
    dialog.Click(105);
    EXPECT_EQ(numbers(), Names{"D012"});
    dialog.Type(201, "77");
    dialog.Click(ButtonOk);
  });
  ASSERT_TRUE(StartCommand(6));
  Settle();
  EXPECT_EQ(GetPhotoplotSettings().LargestAperture, Mil(77));
  ASSERT_EQ(ApertureTable.size(), 1u);
  EXPECT_EQ(ApertureTable[0].SizeX, Mil(50));
}

TEST_F(FilmDialogs, AFilmIsOneStepOfTheHistory) {
  // With three decimals of an inch, X500 is 500 mils. D03 without coordinates flashes where the
  // stroke ended, at 900, 700, and makes the one pad.
  WriteWholeFile(TestPath("a.GTL"), "%FSLAX23Y23*%%ADD10C,0.05*%D10*X500Y500D02*X900Y700D01*D03*M02*");
  AnswerFile("FILE_OPEN", TestPath("a.GTL"));
  RunOneAct(119, 0);
  int pads = 0;
  ForEachPad([&](Pad*) { ++pads; });
  EXPECT_EQ(pads, 1);
}

}  // namespace
}  // namespace kdx
