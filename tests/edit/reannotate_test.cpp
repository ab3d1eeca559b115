// reannotate_test.cpp: new designators by position, the file for the schematic, and Undo.
#include <gtest/gtest.h>

#include "platform/dialog.h"
#include "support/editing.h"
#include "support/files.h"

namespace kdx {
namespace {

using Names = std::vector<std::string>;

// The parts are kept in the order of placing, so the names that Run returns can be compared place
// by place however the numbers were given.
struct Reannotating : Editing {
  std::vector<Component*> parts;
  const std::string file = TestPath("changes.WAS");

  void Place(const char* designator, int xMil, int yMil) {
    parts.push_back(NameComponent(PlaceComponent(Mil(xMil), Mil(yMil), 1), designator));
  }
  // The modes count from 0. Returns the designators in the order of placing.
  Names Run(int mode) {
    ScriptDialog("GET_SAVE_AS_FILENAME", [this](Dialog& dialog) {
      dialog.Type(100, file);
      dialog.End(ButtonOk);
    });
    // From the second run on the file exists and the command asks about it. In the first run this
    // answer would find no dialog.
    if (FileExists(file)) ScriptDialog("YES_NO_CANCEL", ButtonYes);
    ScriptDialog("SETUP_ANNOTATE", [=](Dialog& dialog) {
      for (int radio = 101; radio <= 105; ++radio) dialog.SetChecked(radio, radio == 101 + mode);
      dialog.End(ButtonOk);
    });
    RunOneAct(251, 0);
    Names names;
    for (const Component* part : parts) names.push_back(GetComponentDesignatorText(part));
    return names;
  }
};

TEST_F(Reannotating, NumbersFollowThePositionsOfEachPrefix) {
  Options->AsciiEditorName.clear();
  Place("R5", 100, 310);
  Place("R2", 700, 330);
  Place("r9", 1200, 310);
  Place("C7", 300, 900);
  Place("R1", 120, 900);
  RefreshCommand();
  EXPECT_EQ(Run(2), (Names{"R1", "R2", "r3", "C1", "R4"}));
  // The row near 310 mil comes first, from left to right, and 330 still belongs to it. R2 keeps
  // its name and has no line. The small r counts along with R but stays small.
  EXPECT_EQ(ReadBytes(file), "R5 R1\r\nr9 r3\r\nR1 R4\r\nC7 C1\r\n");
  EXPECT_EQ(Run(3), (Names{"R2", "R3", "r4", "C1", "R1"}));
  EXPECT_EQ(Run(1), (Names{"R2", "R3", "r4", "C1", "R1"}));
  EXPECT_EQ(Run(0), (Names{"R1", "R3", "r4", "C1", "R2"}));
}

TEST_F(Reannotating, ANameThatBeginsWithADigitIsMoreThanANumber) {
  Options->AsciiEditorName.clear();
  Place("5.0V/3.3V7", 100, 310);
  Place("12", 700, 330);
  RefreshCommand();
  // Just the digits at the end are the number, so 5.0V/3.3V is a prefix and 12 has none. Each
  // counts from 1.
  EXPECT_EQ(Run(2), (Names{"5.0V/3.3V1", "1"}));
}

TEST_F(Reannotating, NamesOfPositionsAreNeverGivenTwice) {
  Options->AsciiEditorName.clear();
  Place("U1", 1240, 560);
  Place("U2", 1250, 570);
  RefreshCommand();
  // Both positions give 012 and 005 when counted in steps of 100 mil. One part gets that name, the
  // other the next number, 6, without zeros.
  EXPECT_EQ(Run(4), (Names{"U012_6", "U012_005"}));
}

}  // namespace
}  // namespace kdx
