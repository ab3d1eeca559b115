// jumps_test.cpp: where the jumps take the cursor, also in the middle of another command.
#include <gtest/gtest.h>

#include "boarddb/flags.h"
#include "common/status_line.h"
#include "platform/dialog.h"
#include "platform/menu.h"
#include "support/editing.h"

namespace kdx {
namespace {

// Runs the jump commands and compares the place of the cursor, in whole mils, with the one
// expected. Dialogs are scripted before the command that opens them, by Answer or directly, and
// JumpBy then runs the command and reads the cursor. The last two tests queue their jumps as steps
// and keys instead, so that they happen while command 248 is waiting for the points of a track.
struct Jumps : Editing {
  static void Answer(const std::string& text, const char* dialog = "ENTER_UCASE_STR") {
    ScriptDialog(dialog, [=](Dialog& dialog) {
      dialog.SetText(101, text);
      dialog.End(ButtonOk);
    });
  }
  WorldPoint JumpBy(int command) {
    RunCommand(command, 0);
    const WorldPoint at = GetLocationXY();
    return {at.X / Mil(1), at.Y / Mil(1)};
  }
};

TEST_F(Jumps, NamedPlacesAreFound) {
  Component* const part = NameComponent(PlaceComponent(Mil(300), Mil(300), 2), "CONNECTOR12");
  SetPadName(part->Pads, "5");
  PlaceNet("CLOCK", {part->Pads, PlacePad(Mil(1800), Mil(300))});
  SetOriginX(Mil(100));
  SetOriginY(Mil(100));

  EXPECT_EQ(JumpBy(157), (WorldPoint{100, 100}));
  EXPECT_EQ(JumpBy(151), (WorldPoint{0, 0}));
  ScriptDialog("JUMP_LOCATION", [](Dialog& dialog) {
    EXPECT_EQ(dialog.GetText(101), "-100mil");
    // What is typed counts from the relative origin: 50 + 100 = 150. The field for Y is left as it
    // was, so the cursor stays at 0 there.
    dialog.SetText(101, "50");
    dialog.End(ButtonOk);
  });
  EXPECT_EQ(JumpBy(154), (WorldPoint{150, 0}));
  Answer("clock", "ENTER_UNIT");
  EXPECT_EQ(JumpBy(155), (WorldPoint{400, 300}));

  const int beeps = CountBeeps();
  Answer("CONNECTOR12-5");
  Answer("R1-5");  // says that there is none, and asks again
  ScriptDialog("OK_STOP", ButtonOk);
  ScriptDialog("ENTER_UCASE_STR", ButtonCancel);
  EXPECT_EQ(JumpBy(156), (WorldPoint{400, 300}));
  EXPECT_EQ(CountBeeps(), beeps + 1);
}

TEST_F(Jumps, TextsAreSoughtWholeFirstThenByTheirBeginning) {
  const auto jump = [&](const char* text) {
    Answer(text, "ENTER_UNIT");
    // The command asks again after a text was found, so a second dialog has to be scripted to end
    // it.
    ScriptDialog("ENTER_UNIT", ButtonCancel);
    return JumpBy(159).X;
  };
  PlaceString(Mil(100), Mil(100), "R12");
  PlaceString(Mil(200), Mil(100), "r1x", BottomOverlayLayer);
  PlaceString(Mil(300), Mil(100), "R1");
  SetLayerVisible(BottomOverlayLayer, false);
  EXPECT_EQ(jump("R1"), 300);
  // A beginning in the same case goes before a whole text in another: "r1" takes "r1x" at 200 and
  // not "R1" at 300. Case is ignored only when nothing else fits, as for "r12" below.
  EXPECT_EQ(jump("r1"), 200);
  EXPECT_TRUE(IsLayerVisible(BottomOverlayLayer) && GetCurrentLayer() == BottomOverlayLayer);
  EXPECT_EQ(jump("r12"), 100);
}

TEST_F(Jumps, TheSelectionAndTheErrorsAreVisitedOneByOne) {
  Track* const track = PlaceTrack(Mil(100), Mil(100), Mil(300), Mil(100));
  Component* const part = PlaceComponent(Mil(500), Mil(300), 1);
  TextString* const text = PlaceString(Mil(100), Mil(500), "TEXT");
  SelectPrimitive(track);
  SelectPrimitive(part->Pads);
  // The jump past the last selected item beeps and stays where it is, and the one after that
  // starts from the first again, which the second round shows.
  for (int round = 0; round < 2; ++round) {
    EXPECT_EQ(JumpBy(158), (WorldPoint{200, 100}));
    EXPECT_EQ(JumpBy(158), (WorldPoint{500, 300}));
    const int beeps = CountBeeps();
    EXPECT_EQ(JumpBy(158), (WorldPoint{500, 300}));
    EXPECT_EQ(CountBeeps(), beeps + 1);
  }
  SetPrimitiveErrorMark(text);
  for (const int layer : {int{ErrorLayer}, int{text->Layer}}) SetLayerVisible(layer, false);
  EXPECT_LT(JumpBy(153).X, 300);
  EXPECT_TRUE(IsLayerVisible(ErrorLayer) && IsLayerVisible(text->Layer));
  ClearPrimitiveErrorMark(text);
  SetPrimitiveErrorMark(part);  // it lies too near to another one
  EXPECT_EQ(JumpBy(153), (WorldPoint{500, 300}));
}

TEST_F(Jumps, ATypedPlaceHoldsOnACoarserGrid) {
  const auto jump = [&](const char* x, const char* y) {
    steps.push_back([=] {
      ScriptMenu("POPUP_JUMP", 154);
      ScriptDialog("JUMP_LOCATION", [=](Dialog& dialog) {
        dialog.Type(101, x);
        dialog.Type(102, y);
        dialog.Click(ButtonOk);
      });
      PostKey('J');
    });
    Key(KeyEnter);
  };
  Options->CornerMode = 1;
  SetOriginX(Mil(10));
  jump("200.5", "301");
  jump("610mil", "17.5mm");
  RunCommand(248);
  const Track* track = nullptr;
  ForEachTrack([&](Track* each) { track = each; });
  ASSERT_TRUE(track);
  // The origin is added to both typed places, 200.5 + 10 = 210.5 and 610 + 10 = 620, and neither
  // end is pulled to the grid.
  EXPECT_EQ(std::pair(track->X1, track->Y1), std::pair(Mil(210.5), Mil(301)));
  EXPECT_EQ(std::pair(track->X2, track->Y2), std::pair(Mil(620), MmToUnits(17.5)));
  Point(400, 300);  // the mouse keeps to the grid again
  steps.push_back([&] { EXPECT_EQ(GetLocationXY(), (WorldPoint{Mil(410), Mil(300)})); });
  RunCommand(248);
}

TEST_F(Jumps, ARunningCommandGoesOn) {
  Options->CornerMode = 1;
  SetOriginX(Mil(1000));
  SetOriginY(Mil(1000));
  Point(200, 200);
  Move(300, 300);
  // The key jumps to the relative origin while the track is being drawn, so Enter then sets its
  // end at 1000,1000. The message is read in between, when the status line must still speak of the
  // track.
  steps.push_back([] { PostKey(KeyEnd, Ctrl); });
  std::string message;
  steps.push_back([&] { message = GetStatusMessage(); });
  Key(KeyEnter);
  RunCommand(248);
  EXPECT_EQ(Copper(), std::vector<std::string>{"track 1 200,200 1000,1000"});
  EXPECT_NE(message.find("Place Track"), std::string::npos);
  ExpectFreshPicture();
}

}  // namespace
}  // namespace kdx
