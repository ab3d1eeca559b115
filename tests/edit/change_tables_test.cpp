// change_tables_test.cpp: pad types and apertures in their dialogs.
#include "edit/change_tables.h"

#include "platform/dialog.h"
#include "support/editing.h"

namespace kdx {
namespace {

// Scripts the pad type and aperture dialogs, runs the change functions on entries of the global
// tables and checks which entries took the new values. A script has to be queued before the call
// that opens its dialog. ConfirmGlobalChange is off, so no confirmation needs an answer, and
// TearDown empties the tables, which would otherwise carry entries into the next test.
struct ChangeTables : Editing {
  void SetUp() override {
    Editing::SetUp();
    Options->ConfirmGlobalChange = false;
  }
  void TearDown() override {
    PadTypeTable.clear();
    ApertureTable.clear();
    Editing::TearDown();
  }
};

TEST_F(ChangeTables, PadTypesThatMatchGetWhatIsTicked) {
  PadType type;
  type.TopSizeX = type.TopSizeY = Mil(60);
  type.HoleSize = Mil(30);
  PadTypeTable = {type, type, type};
  // Differs from the others in HoleSize alone, so it has to stay at 60 mil while entry 1 goes to
  // 80.
  PadTypeTable[2].HoleSize = Mil(40);
  ScriptDialog("CHANGE_PADTYPE", [](Dialog& dialog) {
    dialog.Type(101, "ROUND");
    dialog.Type(163, "80");
    dialog.Choose(130, 1);
    dialog.Click(501);
    dialog.Choose(216, 0);
    dialog.Click(330);  // not this one
    dialog.Click(ButtonOk);
  });
  ChangePadTypeRecord(PadTypeTable[0]);
  EXPECT_EQ(PadTypeTable[0].Name, "ROUND");
  EXPECT_EQ(PadTypeTable[0].ThroughHole, 0) << "as in the files: what matches is found by it";
  EXPECT_EQ(PadTypeTable[1].Name, "");
  EXPECT_EQ(PadTypeTable[1].TopSizeX, Mil(80));
  EXPECT_EQ(PadTypeTable[1].ThroughHole, 1);
  EXPECT_EQ(PadTypeTable[2].TopSizeX, Mil(60));
}

TEST_F(ChangeTables, AnApertureKeepsItsValuesOnCancel) {
  ApertureTable.resize(2);
  // Cancel comes first: OK changes the shared table, after which the untouched values 0, 1 and 4
  // could not be found.
  for (const int button : {ButtonCancel, ButtonOk}) {
    ScriptDialog("CHANGE_APERTURE", [=](Dialog& dialog) {
      dialog.Type(186, "12");
      dialog.Choose(123, 3);
      dialog.Click(501);
      dialog.Click(352);
      dialog.Click(388);
      dialog.Click(button);
    });
    ChangeApertureRecord(ApertureTable[0]);
    for (const ApertureEntry& entry : ApertureTable) {
      EXPECT_EQ(entry.ReliefWidth, button == ButtonOk ? Mil(12) : 0);
      EXPECT_EQ(entry.Shape, button == ButtonOk ? 4 : 1);
      EXPECT_EQ(entry.ReliefEntries, button == ButtonOk ? 2 : 4);
    }
  }
}

}  // namespace
}  // namespace kdx
