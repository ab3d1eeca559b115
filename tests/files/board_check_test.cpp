// board_check_test.cpp: boards that no editor could have made, and what the check after loading leaves of them.
#include "files/board_check.h"

#include <gtest/gtest.h>

#include <utility>

#include "boarddb/extents.h"
#include "common/options.h"
#include "files/legal_codes.h"
#include "files/text_board.h"
#include "platform/dialog.h"
#include "support/boards.h"
#include "support/files.h"
#include "support/screen.h"

namespace kdx {
namespace {

// A board whose log lies in the directory for tests, and no viewer that would open it.
struct CheckedBoard : TestBoard {
  // The log takes the name of the board, which the constructor sets to board.pcb, with another
  // ending. The two names have to stay in step.
  const std::string log = TestPath("board.VLD");
  // The exchange empties the option and keeps the former value, which the destructor puts back.
  // Without that, the change would reach later tests through the global options.
  std::string viewer = std::exchange(Options->AsciiEditorName, "");

  CheckedBoard() {
    SetBoardFileName(TestPath("board.pcb"));
    StartScreen();
  }
  ~CheckedBoard() { Options->AsciiEditorName = viewer; }

  // A log that doesn't exist reads as an empty text, so a search in it simply finds nothing.
  std::string Log() const { return ReadWholeFile(log).value_or(""); }
};

TEST(BoardCheck, ASoundBoardStaysAsItIs) {
  CheckedBoard test;
  Component* component = PlaceComponent(Mil(1000), Mil(1000), 2);
  // One of the two pads needs a name, because two pads with the same empty name would be logged as
  // duplicates and the log must not exist here.
  SetPadName(FirstComponentPad(component), "1");
  PlaceNet("N", {FirstComponentPad(component), NextPad(FirstComponentPad(component))});
  // Both ends of the range are legal: 0 and maxCoordinate itself.
  PlaceTrack(0, 0, maxCoordinate, 0);
  EXPECT_EQ(CheckAndRepairBoard(), NothingRepaired);
  EXPECT_FALSE(FileExists(test.log));
}

TEST(BoardCheck, FieldsComeIntoRangeAndAreLogged) {
  CheckedBoard test;
  // The track reaches 50 mil below 0. It is shifted as a whole by that much, so its ends go from
  // -50 and 20 to 0 and 70 instead of the first one alone being cut off.
  const Track* moved = PlaceTrack(-Mil(50), Mil(10), Mil(20), Mil(10));
  const Track* wide = PlaceTrack(0, 0, Mil(100), 0, TopLayer, Mil(10000));
  const Via* via = PlaceVia(Mil(100), Mil(100), 0);
  Fill flat;
  // The fill has no width and lies at the upper edge. It can't grow beyond that, so the repair
  // moves X1 down by 10 units.
  flat.X1 = flat.X2 = maxCoordinate;
  flat.Y2 = 10;
  const Fill* fill = NewFillAndAdd(flat);
  Pad* pad = PlacePad(Mil(500), Mil(500));
  pad->TopSizeX = pad->MidSizeX = pad->BottomSizeX = 0;
  TextString text;
  text.Text = "标签";
  // A record holds only legal codes, so LegalCode supplies a substitute for layer 0.
  // KeepReplacedCodes, called once the record exists, keeps the original with it; that is why the
  // log can name layer 0 and, for the via below, layer pair 99.
  text.Layer = LegalCode(CodeField::Layer, 0);
  text.Rotation = -90;
  const TextString* string = NewStringAndAdd(text);
  KeepReplacedCodes(string);
  Via blind;
  blind.X = Mil(300);
  blind.Diameter = Mil(50);
  blind.DrillPair = static_cast<std::uint8_t>(LegalCode(CodeField::DrillPair, 99));
  KeepReplacedCodes(NewViaAndAdd(blind));

  ScriptDialog("OK_STOP", ButtonOk);
  EXPECT_EQ(CheckAndRepairBoard(), RecordsRepaired);
  EXPECT_EQ(moved->X1, 0);
  EXPECT_EQ(moved->X2, Mil(70)) << "its length stays";
  EXPECT_EQ(GetHorizontalTrackHead(0, 1) == wide, false) << "wide tracks are kept elsewhere";
  EXPECT_EQ(wide->Width, Mil(9999));
  EXPECT_EQ(via->Diameter, 20);
  EXPECT_EQ(fill->X1, maxCoordinate - 10) << "as wide as text files keep it";
  // A negative angle is brought into range by a full turn: -90 + 360 = 270.
  EXPECT_EQ(string->Rotation, 270);
  const std::string log = test.Log();
  // An entry gives the old values first and the repaired ones after "New Values". The text of the
  // label must come through unchanged.
  for (const char* line : {
           "Free Text : 标签 (X:0mil) (Y:0mil) (Size :60mil) (Angle :-90.000) (Font :1) (Layer :0)\r\n"
           "New Values: 标签 (X:0mil) (Y:0mil) (Size :60mil) (Angle :270.000) (Font :1) (Layer :32)\r\n\r\n",
           "Free Track : (X1:-50mil) (Y1:10mil) (X2:20mil) (Y2:10mil) (Width :10mil) (Layer :1)\r\n",
           "(Size :50mil) (Hole Size :0mil) (Layer Pair:99)",
           "Free Pad   : (X:500mil) (Y:500mil) (XSize :0mil) (YSize :60mil) (Shape:1)",
           "End of Data Integrity Report\r\n",
       })
    EXPECT_NE(log.find(line), std::string::npos) << line << "\n" << log;
}

TEST(BoardCheck, ComponentsMoveAsAWhole) {
  CheckedBoard test;
  // The extra 3 units put the component off the steps of 10 units that a text file keeps. The
  // second half of the test needs this to show that a repaired board is still sound after it was
  // saved and read again.
  Component* component = PlaceComponent(-Mil(20) - 3, Mil(1000), 3);
  ComputeComponentBox(component);
  // This is how far the box reaches below 0, and so the distance by which the repair has to move
  // the component with its pads.
  const Length outside = -component->BoxX1;
  const Pad* pad = FirstComponentPad(component);
  const Length x = pad->X;
  ScriptDialog("OK_STOP", ButtonOk);
  EXPECT_EQ(CheckAndRepairBoard(), RecordsRepaired);
  EXPECT_EQ(pad->X, x + outside);
  EXPECT_EQ(component->BoxX1, 0);
  ASSERT_TRUE(WriteTextBoardFile(TestPath("repaired.pcb")));
  TestBoard again;
  SetBoardFileName(TestPath("repaired.pcb"));
  ASSERT_TRUE(ReadTextBoardFile(TestPath("repaired.pcb")).Read);
  EXPECT_EQ(CheckAndRepairBoard(), NothingRepaired) << "the file cuts off what is finer than 10 units";
  size_t pairs = 0;
  const std::string log = test.Log();
  for (size_t at = 0; (at = log.find("Duplicate pads \"\"\"\" in component", at)) != std::string::npos; ++at) ++pairs;
  // Three pads without names make three pairs: first and second, first and third, second and
  // third.
  EXPECT_EQ(pairs, 3u);
}

TEST(BoardCheck, ADamagedMemberMovesNothingButItself) {
  // Each case spoils one field of one pad with a value of 200000 mil, above or below 0. A
  // component box that takes in such a pad is far too large, and moving the component by it would
  // carry off the sound pads too.
  const struct {
    const char* what;
    void (*damage)(Pad*);
  } cases[] = {
      {"hole", [](Pad* pad) { pad->HoleSize = 2'000'000'000; }},
      {"size", [](Pad* pad) { pad->TopSizeX = 2'000'000'000; }},
      {"place", [](Pad* pad) { pad->X = -2'000'000'000; }},
  };
  for (const auto& [what, damage] : cases) {
    CheckedBoard test;
    Component* component = PlaceComponent(Mil(200), Mil(200), 3);
    Pad* const damaged = FirstComponentPad(component);
    const Pad* const sound = NextPad(damaged);
    const Length x = sound->X;
    damage(damaged);
    // The fields were changed directly, so the pad and then the box are brought up to date. The
    // check therefore starts from a box that already contains the damage.
    ShapeChanged(damaged);
    ComputeComponentBox(component);
    for (int round = 0; round < 2; ++round) {  // what was repaired once stays so
      if (round == 0) ScriptDialog("OK_STOP", ButtonOk);
      EXPECT_EQ(CheckAndRepairBoard(), round ? NothingRepaired : RecordsRepaired) << what;
      EXPECT_EQ(sound->X, x) << what;
      EXPECT_GE(damaged->X, 0) << what;
    }
  }
}

// Switches and connectors have them.
TEST(BoardCheck, EqualPadNamesAreForTheLogAlone) {
  CheckedBoard test;
  PlaceComponent(Mil(1000), Mil(1000), 2);
  // No dialog is scripted, since equal names are neither repaired nor announced. They only reach
  // the log.
  EXPECT_EQ(CheckAndRepairBoard(), NothingRepaired);
  EXPECT_NE(test.Log().find("Duplicate pads"), std::string::npos);
}

TEST(BoardCheck, RepairsAreToldWhereNoLogCanBeWritten) {
  CheckedBoard test;
  // The directory doesn't exist, so the log beside the board can't be created. The repair must
  // still happen and still be announced.
  SetBoardFileName(TestPath("missing/board.pcb"));
  PlaceTrack(0, 0, Mil(100), 0, TopLayer, Mil(10000));
  std::string message;
  ScriptDialog("OK_STOP", [&](Dialog& dialog) {
    message = dialog.GetText(101);
    dialog.End(ButtonOk);
  });
  EXPECT_EQ(CheckAndRepairBoard(), RecordsRepaired);
  EXPECT_EQ(message, "Out of Range Data found");
}

TEST(BoardCheck, DamagedNetlistsAreFound) {
  CheckedBoard test;
  Component* component = PlaceComponent(Mil(1000), Mil(1000), 1);
  PlaceNet("N", {FirstComponentPad(component)});
  // The connection gets a first node but no second one, which is enough for the netlist to count
  // as damaged.
  Connection* connection = NewConnection();
  SetConnectionNodeA(connection, FirstNetNode(FirstNet()));
  AddConnection(connection);
  EXPECT_EQ(CheckAndRepairBoard(), NetlistDamaged);
  RemoveNet(FirstNet());
  Pad* proxy = PlacePad(0, 0);
  // A pad in the proxy shape is taken off the board when there are no nets. This is not counted as
  // a repair, and no message is scripted for it.
  proxy->TopShape = proxy->MidShape = proxy->BottomShape = ProxyShape;
  EXPECT_EQ(CheckAndRepairBoard(), NothingRepaired);
  EXPECT_FALSE(IsLinked(proxy)) << "without nets there is nothing to stand for";
}

}  // namespace
}  // namespace kdx
