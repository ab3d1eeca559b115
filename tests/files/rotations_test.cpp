// rotations_test.cpp: how components are turned, found out from their patterns.
#include "files/rotations.h"

#include <gtest/gtest.h>

#include "boarddb/flags.h"
#include "boarddb/transform.h"
#include "boarddb/undo.h"
#include "common/file_at_fault.h"
#include "common/value_scope.h"
#include "files/libraries.h"
#include "platform/dialog.h"
#include "support/boards.h"
#include "support/files.h"
#include "support/screen.h"

namespace kdx {
namespace {

// Recalculates component rotations by comparing pads on the board with those of the library
// pattern. SetUp stores a row of three pads as the pattern ROW in a library that stays open; each
// test places parts with Place, sets a false Rotation and lets the recalculation find the true
// one. Selection matters too, since it picks the parts and afterwards shows those that couldn't be
// worked out.
struct Rotations : testing::Test {
  TestBoard board;

  void SetUp() override {
    StartScreen();
    WriteWholeFile(TestPath("a.lib"), LibraryImage().Bytes());
    ComponentLibrary* library = OpenLibrary(TestPath("a.lib"));
    Component* component = Place({"1", "2", "3"});
    ScriptDialog("YES_NO", ButtonYes);
    ASSERT_TRUE(AddBoardComponentsToLibrary(library));
    FreeComponent(component);
  }
  void TearDown() override { OpenLibraries.clear(); }

  // In a row, 100 mil apart.
  static Component* Place(std::initializer_list<const char*> padNames, const char* pattern = "ROW") {
    Component* component = PlaceComponent(Mil(1000), Mil(1000), 0);
    // The number of pads so far gives the position: 1000, 1100, 1200 and so on. SetUp and the
    // tests share this spacing, so an unturned part lies just as its pattern does.
    for (const char* name : padNames)
      PlacePad(Mil(1000 + 100 * CountList(component->Pads)), Mil(1000), component)->Name = name;
    SetComponentPattern(component, pattern);
    SetComponentLayer(component, TopLayer);
    NameComponent(component, "U1");
    return component;
  }
  static void Turn(Component* component, Real angle) {
    RotateComponentBy(component, angle, component->X, component->Y, false);
  }
};

TEST_F(Rotations, TheyFollowFromTwoPadsOnBothSides) {
  for (const Real angle : {0, 90, 180, 270}) {
    SCOPED_TRACE(angle);
    Component* top = Place({"1", "2", "3"});
    Turn(top, angle);
    Component* bottom = Place({"1", "2", "3"});
    Turn(bottom, angle);
    // Flipping changes Rotation as well, so the value it leaves is kept as the expected one.
    FlipComponentAboutCenter(bottom);
    const Real turnedOver = bottom->Rotation;
    Component* repeated = Place({"1", "1", "2", "3"});  // its third and fourth pads count
    Turn(repeated, angle);
    // Only the field changes and the pads stay where they are, so the right angle can come from
    // nowhere but the pads.
    for (Component* component : {top, bottom, repeated}) component->Rotation = 12;
    SelectPrimitive(top);
    RecalculateAllRotations();
    EXPECT_EQ(top->Rotation, angle);
    EXPECT_EQ(bottom->Rotation, turnedOver);
    EXPECT_EQ(repeated->Rotation, angle);
    EXPECT_FALSE(IsPrimitiveSelected(top));
    // One step of undo has to bring back both the old rotation and the selection that the run
    // cleared.
    Undo();
    EXPECT_EQ(top->Rotation, 12);
    EXPECT_TRUE(IsPrimitiveSelected(top));
    for (Component* component : {top, bottom, repeated}) FreeComponent(component);
  }
}

TEST_F(Rotations, WithoutPadsOrPatternTheyAreGuessedOrShown) {
  Component* single = Place({"1"});
  // One pad gives no direction, so the designator's rotation is taken instead.
  single->Designator->Rotation = 270;
  Component* unknown = Place({"1", "2"}, "UNKNOWN");
  // ROW has no pad 9, which leaves one pad in common, too few for an angle.
  Component* lacking = Place({"1", "9"});
  Component* other = Place({"1", "2"});
  for (Component* component : {single, unknown, lacking, other}) {
    component->Rotation = 12;
    SelectComponentWithMembers(component);
  }
  DeselectComponentWithMembers(other);
  // A no must leave everything as it is.
  ScriptDialog("YES_NO", ButtonNo);
  RecalculateSelectedRotations();
  EXPECT_EQ(unknown->Rotation, 12);
  ScriptDialog("YES_NO", ButtonYes);
  ScriptDialog("OK_STOP", ButtonOk);
  RecalculateSelectedRotations();
  EXPECT_EQ(single->Rotation, 270);
  EXPECT_EQ(unknown->Rotation, 0);
  EXPECT_EQ(lacking->Rotation, 0);
  EXPECT_EQ(other->Rotation, 12);
  EXPECT_FALSE(IsPrimitiveSelected(single));
  // Parts that couldn't be worked out stay selected, pads included, so the user can find them. The
  // one solved by its designator is deselected.
  EXPECT_TRUE(IsPrimitiveSelected(unknown));
  EXPECT_TRUE(IsPrimitiveSelected(lacking->Pads));
  for (Component* component : {unknown, lacking}) DeselectComponentWithMembers(component);
  SelectComponentWithMembers(single);
  ClearBoardModified();
  ScriptDialog("YES_NO", ButtonYes);
  RecalculateSelectedRotations();
  // The rotation is 270 already, and finding the same value again doesn't count as a change.
  EXPECT_FALSE(IsBoardModified());
}

TEST_F(Rotations, ALibraryThatFailsEndsTheRunOnce) {
  Component* first = Place({"1", "2"});
  Component* second = Place({"1", "2"});
  first->Rotation = second->Rotation = 12;
  const std::string bytes = ReadBytes(TestPath("a.lib"));
  // The library is already open, so the damage shows only when the pattern is fetched.
  WriteWholeFile(TestPath("a.lib"), bytes.substr(0, bytes.size() - 64));
  // One answer is queued for two parts, so the first failure has to end the run. The message must
  // name the library and the pattern, not the board that fileAtFault holds at the time.
  ScriptDialog("OK_STOP", [](Dialog& dialog) {
    EXPECT_TRUE(dialog.GetText(101).ends_with("\r" + TestPath("a.lib") + "\rROW")) << dialog.GetText(101);
    dialog.Click(ButtonOk);
  });
  const ValueScope reading(fileAtFault, std::string("old.pcb"));  // a board for which they are worked out
  RecalculateAllRotations();
  // The flag must be clear again afterwards, and both parts keep the rotation they had.
  EXPECT_FALSE(OperationAborted);
  EXPECT_EQ(first->Rotation, 12);
  EXPECT_EQ(second->Rotation, 12);
}

}  // namespace
}  // namespace kdx
