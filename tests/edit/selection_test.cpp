// selection_test.cpp: what the select commands take, as a person uses them, and that Undo gives the old selection back.
#include <gtest/gtest.h>

#include "boarddb/flags.h"
#include "clearance/sweeps.h"
#include "common/messages.h"
#include "support/editing.h"

namespace kdx {
namespace {

// One of each kind, within 600 mil of the origin if not told otherwise.
struct Selecting : Editing {
  Track* track = nullptr;
  Track* crossing = nullptr;  // its ends lie on both sides of the area
  Track* far = nullptr;
  Track* bottom = nullptr;
  Via* via = nullptr;
  Component* part = nullptr;
  Polygon* polygon = nullptr;

  void SetUp() override {
    Editing::SetUp();
    track = PlaceTrack(Mil(100), Mil(100), Mil(300), Mil(100));
    crossing = PlaceTrack(Mil(400), Mil(150), Mil(900), Mil(150));
    far = PlaceTrack(Mil(1200), Mil(1200), Mil(1500), Mil(1200));
    bottom = PlaceTrack(Mil(100), Mil(200), Mil(300), Mil(200), BottomLayer);
    via = PlaceVia(Mil(500), Mil(500));
    PlacePad(Mil(400), Mil(500));
    PlaceArc(Mil(300), Mil(500), Mil(50), 0, 90, Mil(10));
    PlaceFill({Mil(100), Mil(450), Mil(150), Mil(500)});
    PlaceString(Mil(100), Mil(520), "TEXT");
    part = NameComponent(PlaceComponent(Mil(200), Mil(300), 2), "U1");
    part->Layer = TopLayer;
    polygon = PlacePolygon({Mil(50), Mil(50), Mil(80), Mil(80)}, TopLayer);
    RefreshCommand();
  }

  // Counts free primitives and components. Polygons and the primitives inside a component are left
  // out, so tests look at those one by one. With everything selected the count is 10.
  static int CountSelected() {
    int count = 0;
    const auto add = [&](PrimitiveHeader* primitive) { count += IsPrimitiveSelected(primitive); };
    ForEachTrack(add);
    ForEachVia(add);
    ForEachPad(add);
    ForEachArc(add);
    ForEachFill(add);
    ForEachString(add);
    ForEachComponent(add);
    return count;
  }
  // The click is queued, not made at once. It takes place when the command that is run next asks
  // for a point.
  void PointHolding(int xMil, int yMil, int held) {
    steps.push_back([=, this] { PostClick(*window, At(xMil, yMil), InputEvent::Left, held); });
  }
};

TEST_F(Selecting, AnAreaTakesWhatLiesWhollyOnItsSide) {
  const auto area = [&](int command, int held = Nothing) {
    Point(0, 0);
    PointHolding(600, 600, held);
    RunCommand(command, 0);
    ExpectFreshPicture();
  };
  area(32);
  // The ten objects less the crossing track, which lies partly outside, and the far one.
  EXPECT_EQ(CountSelected(), 8);
  EXPECT_FALSE(IsPrimitiveSelected(crossing));
  EXPECT_TRUE(IsPrimitiveSelected(polygon));
  EXPECT_TRUE(IsPrimitiveSelected(part->Pads));
  area(43);
  EXPECT_EQ(CountSelected(), 0);
  EXPECT_FALSE(IsPrimitiveSelected(polygon) || IsPrimitiveSelected(part->Pads));
  area(33);
  EXPECT_TRUE(CountSelected() == 1 && IsPrimitiveSelected(far));
  // The far track now belongs to a polygon inside the area, and the near one to a pour that
  // reaches to 900 mil. A piece of copper goes by its polygon and not by its own place, both when
  // selecting and when deselecting.
  far->Polygon = polygon;
  track->Polygon = PlacePolygon({Mil(50), Mil(50), Mil(900), Mil(900)}, TopLayer);
  area(32);
  EXPECT_TRUE(IsPrimitiveSelected(part) && !IsPrimitiveSelected(track)) << "a scrap of a larger pour";
  RunCommand(34, 0);
  area(43);
  EXPECT_TRUE(!IsPrimitiveSelected(part) && IsPrimitiveSelected(track)) << "as its polygon still is";
  // Without their polygons both count as free tracks again for the last part.
  far->Polygon = track->Polygon = nullptr;
  RunCommand(45, 0);
  // The second command adds to what the first one took, so the far track stays selected while the
  // near one joins it.
  area(33);
  area(32, Shift);  // of the current layer alone
  EXPECT_TRUE(IsPrimitiveSelected(far) && IsPrimitiveSelected(track));
  EXPECT_FALSE(IsPrimitiveSelected(via) || IsPrimitiveSelected(bottom) || IsPrimitiveSelected(part));
}

// Or the next Clear takes what nobody sees, and a component for the sake of its hidden texts.
TEST_F(Selecting, WhatIsHiddenIsDeselectedAllTheSame) {
  for (const int deselect : {43, 42, 46}) {  // an area, free primitives, a layer
    RunCommand(34, 0);
    // Hidden only after everything is selected, and shown again at the end of the round, because
    // the next round has to select it all once more.
    Options->DisplayModeStrings = Options->DisplayModeTracks = DisplayHidden;
    if (deselect == 43) Point(0, 0), Point(600, 600);
    RunCommand(deselect, 0);
    EXPECT_FALSE(IsPrimitiveSelected(track)) << deselect;
    EXPECT_EQ(IsPrimitiveSelected(part), deselect != 43) << deselect;
    Options->DisplayModeStrings = Options->DisplayModeTracks = DisplayFinal;
  }
}

TEST_F(Selecting, AHiddenPourIsAskedAboutAsOneObject) {
  // Two tracks of one pour count as one object and the via as the second, hence 1 of 2.
  track->Polygon = bottom->Polygon = PlacePolygon({Mil(50), Mil(50), Mil(900), Mil(900)}, 2);
  ScriptDialog("YES_NO", [](Dialog& dialog) {
    EXPECT_TRUE(dialog.GetText(101).starts_with("Hidden: 1 of 2 ")) << dialog.GetText(101);
    dialog.Click(ButtonNo);
  });
  EXPECT_FALSE(MayTakeSelected({track, bottom, via}));
  track->Polygon = bottom->Polygon = nullptr;
}

TEST_F(Selecting, UndoAndRedoRestoreASelectionOfSomeMembers) {
  // One pad is selected alone before the command takes the whole component, so Undo has to bring
  // back a mixed state and not just on or off.
  SelectPrimitive(part->Pads);
  Options->DisplayModeStrings = DisplayHidden;
  PlacePad(Mil(300), Mil(350), part, TopLayer);
  RefreshCommand();
  PrimitiveHeader* const hidden = PlacePolygon({Mil(50), Mil(50), Mil(80), Mil(80)}, 2);
  Point(0, 0);
  PointHolding(600, 600, Nothing);
  RunOneAct(32, 0);
  // The component is taken although its designator is hidden, and the hidden text stays out of the
  // selection.
  EXPECT_FALSE(IsPrimitiveSelected(part->Designator) || IsPrimitiveSelected(hidden));
  EXPECT_TRUE(IsPrimitiveSelected(polygon));
  EXPECT_TRUE(IsPrimitiveSelected(part));
}

TEST_F(Selecting, TheOldSelectionGoesWhenTheUserWantsThat) {
  Options->DeselectBeforeSelecting = true;
  SelectPrimitive(far);
  Point(0, 0);
  Point(600, 600);
  RunCommand(32, 0);
  EXPECT_FALSE(IsPrimitiveSelected(far));
  EXPECT_TRUE(IsPrimitiveSelected(track));
}

TEST_F(Selecting, WholeGroupsAreSelectedAndUndoneAtOnce) {
  SelectPrimitive(via);
  ClearBoardModified();
  // Each pair is a command and the count it must leave. A command that selects is followed by one
  // that clears, so no count rests on the selection before it. 9 is everything but the component.
  const std::pair<int, int> commands[] = {{34, 10}, {45, 0}, {31, 9}, {42, 0}, {35, 5}, {46, 0}};
  for (const auto& [command, count] : commands) {
    RunOneAct(command, 0);
    EXPECT_EQ(CountSelected(), count) << command;
  }
  // Selecting, with its Undo and Redo, does not make the board count as changed.
  EXPECT_FALSE(IsBoardModified());
}

TEST_F(Selecting, ItemsAreToggledByClicks) {
  // The first track is clicked twice and ends up deselected, the far one once. The last point hits
  // nothing, which gives the one beep.
  Point(200, 100);
  Point(1300, 1200);
  Point(200, 100);
  Point(1800, 1000);
  const int beeps = CountBeeps();
  RunOneAct(527, 1);
  EXPECT_EQ(CountBeeps(), beeps + 1);
  EXPECT_TRUE(CountSelected() == 1 && IsPrimitiveSelected(far));
  Point(250, 300);
  RunOneAct(522, 1);
  EXPECT_TRUE(IsPrimitiveSelected(part->Designator));

  // A polygon takes its copper along.
  SetPrimitiveStatus(far, 0);
  far->Polygon = polygon;
  Point(60, 60);
  RunOneAct(525, 1);
  EXPECT_TRUE(IsPrimitiveSelected(polygon) && IsPrimitiveSelected(far));

  // Both give way to what is selected next. With its copper deselected nobody would see that the polygon still was.
  Options->DeselectBeforeSelecting = true;
  // The pad is now the one thing counted; the polygon is asked for separately because
  // CountSelected passes over it.
  Point(400, 500);
  RunCommand(524, 1);
  EXPECT_EQ(CountSelected(), 1);
  EXPECT_FALSE(IsPrimitiveSelected(polygon));

  // With Shift, a click selects without a command.
  Click(*window, At(500, 500), InputEvent::Left, Shift);
  EXPECT_TRUE(IsPrimitiveSelected(via));
  // The pad is still selected although old selections are to go first, so a click with Shift adds
  // to them.
  EXPECT_EQ(CountSelected(), 2);
  // On poured copper it takes the polygon.
  Click(*window, At(1300, 1200), InputEvent::Left, Shift);
  EXPECT_TRUE(IsPrimitiveSelected(polygon) && IsPrimitiveSelected(far));
  Point(1300, 1200);
  RunOneAct(527, 1);
  EXPECT_EQ(IsPrimitiveSelected(polygon), IsPrimitiveSelected(far)) << "also where a track is asked for";

  // A line of a component means the whole, unless its primitives are free.
  Track image;
  image.X1 = Mil(180);
  image.X2 = Mil(320);
  image.Y1 = image.Y2 = Mil(340);
  image.Width = Mil(10);
  Track* const line = NewTrack(image);
  AddOwnedTrack(line, part);
  // The line was added by hand, so the component's box is computed again to take it in.
  ComputeComponentBox(part);
  for (const bool locked : {false, true}) {
    // A click toggles, so both rounds must start with the line and the component deselected.
    DeselectPrimitive(part);
    DeselectPrimitive(line);
    part->PrimitivesLocked = locked;
    Click(*window, At(250, 340), InputEvent::Left, Shift);
    EXPECT_TRUE(IsPrimitiveSelected(line));
    EXPECT_EQ(IsPrimitiveSelected(part), locked);
  }
}

TEST_F(Selecting, PadsOnAMetricGridStayOnItInATextFile) {
  SetSnapGrid(MmToRealUnits(0.5));
  // The grid of 0.5 mm has points at 1.5 and 2 mm, which are about 590,551.2 and 787,401.6 units.
  // The first pad is less than 2 units away, no more than rounding, and counts as on the grid. The
  // second lies about 49 units off in X and is selected.
  const Pad *const on = PlacePad(590'550, 787'400), *const off = PlacePad(590'550 + 50, 787'400);
  RunCommand(312, 0);
  EXPECT_TRUE(!IsPrimitiveSelected(on) && IsPrimitiveSelected(off));
}

TEST_F(Selecting, HolesOfOneSizeAreSelectedThoughTheirKindIsHidden) {
  Options->DisplayModePads = DisplayHidden;
  const auto drill = [](Pad* pad) { pad->HoleSize = 314'960; };  // 0.8 mm, as it comes back from a text file
  // Free pads and those of components are visited by separate loops, and both sorts need the hole
  // for the checks below.
  ForEachPad(drill);
  ForEachOwnedPad(drill);
  ScriptDialog("ENTER_UNIT", [](Dialog& dialog) {
    dialog.SetText(101, "0.8mm");
    dialog.End(ButtonOk);
  });
  // The command asks for a size again after each answer, and Cancel ends it.
  ScriptDialog("ENTER_UNIT", ButtonCancel);
  RunOneAct(311, 0);
  EXPECT_TRUE(IsPrimitiveSelected(part->Pads));
  // The free pad is the one counted; the pads of the component are selected without the component
  // itself.
  EXPECT_EQ(CountSelected(), 1);
  EXPECT_EQ(Options->DisplayModePads, DisplayHidden);
}

}  // namespace
}  // namespace kdx
