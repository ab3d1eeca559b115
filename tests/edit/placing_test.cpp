// placing_test.cpp: placing arcs, fills, pads, vias, texts and components as a person does; conversions.
#include <gtest/gtest.h>

#include "boarddb/arc.h"
#include "boarddb/flags.h"
#include "boarddb/undo.h"
#include "common/value_prompts.h"
#include "edit/track_corner.h"
#include "files/board_check.h"
#include "files/pad_types.h"
#include "platform/dialog.h"
#include "support/editing.h"
#include "view/point_input.h"

namespace kdx {
namespace {

using Pieces = std::vector<std::string>;

// Plays the clicks and keys of the placing and converting commands and checks the objects they
// leave. The fixture puts two pads on the board, one without a net and one on net CLOCK at
// 300,500; objects started on the latter should take up its net. Tests queue points and keys,
// script dialogs where one will open, then run a command and read the board back. The last test
// needs no clicks: it takes the limits shown by the prompts and checks that the routines for
// loaded boards leave such values alone.
struct Placing : Editing {
  void SetUp() override {
    Editing::SetUp();
    SetSnapGrid(Mil(10));
    PlacePad(Mil(300), Mil(300));
    clock = PlaceNet("CLOCK", {PlacePad(Mil(300), Mil(500))});
    RefreshCommand();
  }
  Net* clock = nullptr;
};

TEST_F(Placing, ArcsByTheirCentreOrByAPointOnThem) {
  Point(1000, 700);  // the centre
  Point(1100, 700);  // the radius, and the fixed angle
  Point(1000, 900);
  // The second point is 100 to the right of the centre, which gives the radius and the angle 0.
  // The third, straight above, gives 90.
  RunOneAct(231, 2);
  Point(300, 500);  // a point on the arc, on a pad of a net
  Point(500, 500);  // the centre
  Key(KeySpace);    // now the start moves
  Point(500, 900);
  // From the centre 500,500 the first point lies at 180 degrees with radius 200. After Space the
  // start follows the cursor to 90, so the arc runs from 90 to 180.
  RunOneAct(232, 2);
  EXPECT_EQ(Copper(), (Pieces{"arc 1000,700 0 to 90", "arc 500,500 90 to 180"}));
  ForEachArc([&](Arc* arc) { EXPECT_EQ(arc->Net, arc->X == Mil(500) ? clock : nullptr); });
  Point(1500, 700);
  Point(1500, 703);  // nearer than the grid
  Point(1500, 500);  // no angle: the full circle
  RunOneAct(231, 2);
  ForEachArc([](Arc* arc) {
    if (arc->X != Mil(1500)) return;
    EXPECT_EQ(arc->EndAngle - arc->StartAngle, 360);
    // The 3 mil between the two points come up to one step of the grid, 10, so no arc without a
    // radius arises.
    EXPECT_EQ(arc->Radius, Mil(10));
  });
}

TEST_F(Placing, RoundCornersOfTracksAreOnTheirNet) {
  Options->CornerMode = ArcCorner;
  Point(300, 500);
  Point(700, 900);
  RunOneAct(248, 3);
  int arcs = 0;
  ForEachArc([&](const Arc* arc) {
    ++arcs;
    EXPECT_EQ(arc->Net, clock);
  });
  // Makes sure there was an arc at all; with none, the check inside the loop would never run.
  EXPECT_EQ(arcs, 1);
}

TEST_F(Placing, FillsNeedTwoCorners) {
  Point(300, 500);
  Point(600, 800);
  RunOneAct(234, 2);
  Fill* const fill = FirstLayerFill(TopLayer);
  ASSERT_TRUE(fill);
  EXPECT_EQ((WorldBox{fill->X1, fill->Y1, fill->X2, fill->Y2}), (WorldBox{Mil(300), Mil(500), Mil(600), Mil(800)}));
  // The first corner lies on the pad of CLOCK.
  EXPECT_EQ(fill->Net, clock);
  const int beeps = CountBeeps();
  Point(800, 500);
  Point(800, 800);  // a line
  RunOneAct(234, 2);
  // Corners with the same X enclose no area, so a beep comes in place of a second fill.
  EXPECT_EQ(NextFill(fill), nullptr);
  EXPECT_EQ(CountBeeps(), beeps + 1);
}

TEST_F(Placing, PadsCountTheirNamesOn) {
  PadTypeTable = {{"RECT", Mil(80), Mil(70), Mil(60), Mil(50), Mil(50), Mil(50), 2, 2, 2, 0, 0}};
  // Types count from 1 in the table; 0 stands for none, as the end of this test sets it.
  CurrentPadType = 1;
  Options->PlacePadStartValue = "9";
  Key(KeySpace);
  Point(700, 700);
  Point(900, 700);
  RunCommand(235, 1);
  std::vector<std::string> names;
  ForEachPadOnLayer(
      [&](Pad* pad) {
        names.push_back(pad->Name);
        EXPECT_EQ(pad->TopSizeX, Mil(80));
        // Space turned the first pad, and the second one starts unturned again.
        EXPECT_EQ(pad->Rotation, pad->Name == "9" ? 90 : 0);
      },
      TopLayer);
  // The newest pad comes first in the list.
  EXPECT_EQ(names, (std::vector<std::string>{"10", "9"}));
  EXPECT_EQ(Options->PlacePadStartValue, "11");
  // Two Undos take back 10 and 9, and Redo brings back 9. The pad placed next is therefore 10
  // again, and the start value ends at 11, not 12.
  Undo();
  Undo();
  Redo();
  Point(900, 900);
  RunCommand(235, 1);
  EXPECT_EQ(Options->PlacePadStartValue, "11") << "what was taken back is free again";
  PadTypeTable.clear();
  CurrentPadType = 0;
  // Without a pad type the command stops with a message and needs no points.
  ScriptDialog("OK_STOP", ButtonOk);
  RunCommand(235, 0);
}

TEST_F(Placing, AHoleDoesNotRunIntoAnother) {
  Pad* const mounting = PlacePad(Mil(700), Mil(700));
  for (Length* size : {&mounting->TopSizeX, &mounting->TopSizeY}) *size = Mil(300);
  // The hole reaches 60 from the centre and the copper 150. A via at 750 is 50 away and would run
  // into the hole; at 800 it is 100 away, clear of the hole but still on copper.
  mounting->HoleSize = Mil(120);
  RefreshCommand();
  Point(750, 700);
  Point(800, 700);  // beside the hole, through the same copper
  RunCommand(237, 1);
  EXPECT_EQ(Copper(), Pieces{"via 800,700"});
  // P puts a pad at the track's current point. At 700,700 it would fall on the mounting hole, so
  // just the one at 1000,700 is made.
  Point(700, 700);
  Key('P');
  Point(1000, 700);
  Key('P');
  RunCommand(248);
  int pads = 0;
  ForEachPad([&](Pad*) { ++pads; });
  EXPECT_EQ(pads, 4) << "those of the board, the mounting hole and the second one of the track";
}

TEST_F(Placing, AViaOnAViaResizesIt) {
  // A hole in this pad would keep the via off 300,500.
  FirstNetNode(clock)->Pad->HoleSize = 0;
  RefreshCommand();
  Options->CurrentViaSize = Mil(50);
  Point(700, 700);
  RunOneAct(237, 1);
  Options->CurrentViaSize = Mil(80);
  Options->BlindVias = true;
  // Lands on the via of 50, which takes over the new size, hole and drill pair instead of getting
  // a second via on top.
  Point(700, 700);
  Point(300, 500);
  RunCommand(237, 1);
  EXPECT_EQ(Copper(), (Pieces{"via 300,500", "via 700,700"}));
  ForEachVia([&](Via* via) {
    EXPECT_EQ(via->Diameter, Mil(80));
    EXPECT_EQ(via->HoleSize, Mil(28));
    EXPECT_EQ(via->DrillPair, 1);
    EXPECT_EQ(via->Net, via->X == Mil(300) ? clock : nullptr);
  });
  ExpectFreshPicture();
  // Two steps back remove the via on the pad and give the other its 50 again.
  Undo();
  Undo();
  ForEachVia([&](Via* via) { EXPECT_EQ(via->Diameter, Mil(50)); });
}

TEST_F(Placing, TextsHangAtTheCursor) {
  const auto answer = [](const char* text) {
    ScriptDialog("ENTER_UNIT", [=](Dialog& dialog) {
      dialog.Type(101, text);
      dialog.Click(ButtonOk);
    });
  };
  answer("Rev. 2");
  Move(600, 600);
  Key(KeySpace);
  Point(700, 600);
  RunOneAct(246, 0);
  TextString* const text = FirstLayerString(TopLayer);
  ASSERT_TRUE(text);
  EXPECT_EQ(text->Text, "Rev. 2");
  EXPECT_EQ(text->Rotation, 90);
  EXPECT_EQ(text->X, Mil(700));
  EXPECT_EQ(GetUndoGroups()->Description, "Place String \"Rev. 2\"");
  answer("Rev. 3");
  // Rev. 3 is moved about but gets no click, so nothing is placed.
  Move(600, 600);
  RunCommand(246, 1);
  EXPECT_EQ(NextString(text), nullptr);
}

TEST_F(Placing, ViasAndPadsBecomeEachOther) {
  Via* const via = PlaceVia(Mil(700), Mil(700));
  SetNet(via, clock);
  Via* const blind = PlaceVia(Mil(900), Mil(700));
  // Marks this via as blind; the conversion leaves it a via although it is selected.
  blind->DrillPair = 1;
  via->HoleSize = Mil(33);
  via->SolderMaskExpansion = Mil(7);
  via->PlaneClearance = Mil(21);
  LockPrimitive(via);
  SelectPrimitive(via);
  SelectPrimitive(blind);
  RefreshCommand();
  RunOneAct(264, 0);
  EXPECT_EQ(Copper(), Pieces{"via 900,700"});
  Pad* const pad = FirstLayerPad(MultiLayer);
  EXPECT_EQ(pad->Name, "0");
  EXPECT_EQ(pad->Net, clock);
  EXPECT_EQ(pad->TopSizeX, Mil(50));
  // Takes pads and vias alike, so the same values are checked after each direction.
  const auto expectAlike = [](const auto* made) {
    EXPECT_EQ(made->HoleSize, Mil(33));
    EXPECT_EQ(made->SolderMaskExpansion, Mil(7));
    EXPECT_EQ(made->PlaneClearance, Mil(21));
    EXPECT_TRUE(IsLocked(made));
  };
  expectAlike(pad);
  // The pad has 50 on top and 80 in the middle; the via made from it takes the larger, 80.
  SetShapeField(pad, &Pad::MidSizeY, Mil(80));
  // Selects the two pads of the fixture as well, which is why four vias are left at the end.
  ForEachPad([](Pad* each) { SelectPrimitive(each); });
  RunOneAct(263, 0);
  ForEachVia([&](const Via* each) {
    if (each->X != Mil(700)) return;
    expectAlike(each);
    EXPECT_EQ(each->Diameter, Mil(80));
  });
  EXPECT_EQ(Copper(), (Pieces{"via 300,300", "via 300,500", "via 700,700", "via 900,700"}));
}

TEST_F(Placing, AComponentFallsApart) {
  Component* const part = NameComponent(PlaceComponent(Mil(700), Mil(700), 2), "U1");
  Track image;
  image.X1 = Mil(700);
  image.X2 = Mil(800);
  image.Y1 = image.Y2 = Mil(750);
  image.Layer = TopOverlayLayer;
  AddOwnedTrack(NewTrack(image), part);
  ComputeComponentBox(part);
  Net* const data =
      PlaceNet("DATA", {FirstComponentPad(part), PlacePad(Mil(1200), Mil(700)), PlacePad(Mil(1500), Mil(700))});
  SetNet(FirstComponentTrack(part), data);
  RefreshCommand();
  // Both clicks hit the component: No leaves it whole, Yes to the second takes it apart.
  ScriptDialog("YES_NO_CANCEL", ButtonNo);
  ScriptDialog("YES_NO_CANCEL", ButtonYes);
  Point(750, 700);
  Point(750, 700);
  RunOneAct(174, 1);
  EXPECT_EQ(FirstComponent(), nullptr);
  EXPECT_EQ(Copper(), Pieces{"track 17 700,750 800,750"});
  // The track keeps the net it had, while the pads below lose theirs along with their nodes.
  ForEachTrack([&](Track* track) { EXPECT_EQ(track->Net, data); });
  int pads = 0;
  ForEachPad([&](Pad* pad) {
    // Leaves out the pads at 1200 and 1500 and those of the fixture; the component's own lie at
    // 700 and 800.
    if (pad->Y != Mil(700) || pad->X > Mil(800)) return;
    ++pads;
    EXPECT_EQ(pad->Net, nullptr);
    EXPECT_EQ(FindNodeOfPad(pad), nullptr);
  });
  EXPECT_EQ(pads, 2);
}

// What prompts let through comes back from a file as it was.
TEST_F(Placing, PromptsNameTheirLimitsAndWhatAFileKeepsLiesBetweenThem) {
  for (const bool most : {false, true}) {
    const auto enter = [&](auto& value, auto prompt) {
      ScriptDialog("ENTER_UNIT", [&](Dialog& dialog) {
        const std::string caption = dialog.GetCaption();
        // The caption ends in its limits, as in "Size (1..500)": least points at the 1, dots at
        // the first dot. The upper limit starts two behind dots and leaves off the closing
        // bracket.
        const std::size_t least = caption.find('(') + 1, dots = caption.find("..");
        ASSERT_NE(dots, caption.npos) << caption;
        // A value beyond the limit must not close the dialog, so the limit itself can be typed
        // into the same one.
        dialog.Type(101, most ? "99999mil" : "-1");
        dialog.Click(ButtonOk);
        ASSERT_TRUE(dialog.IsOpen()) << caption;
        dialog.Type(101,
                    most ? caption.substr(dots + 2, caption.size() - dots - 3) : caption.substr(least, dots - least));
        dialog.Click(ButtonOk);
      });
      bool inMil = true;
      EXPECT_TRUE(prompt(value, inMil));
    };
    Via via;
    Track track;
    TextString text;
    enter(via.Diameter, EnterViaSize);
    enter(via.HoleSize, EnterViaHole);
    enter(track.Width, EnterTrackWidth);
    enter(text.Height, EnterStringHeight);
    // Once with the lowest and once with the highest values: each call must return false, and ||
    // goes on to the next one just then.
    EXPECT_FALSE(HoldToRange(via, false) || HoldToRange(track, false) || HoldToRange(text, false)) << most;
    double visible = 0, snap = 0;
    enter(visible, EnterVisibleGrid);
    enter(snap, EnterSnapGrid);
    SetVisibleGrid1(visible);
    SetSnapGrid(snap);
    // Must leave both grids as entered, even at the very ends of their ranges.
    CheckBoardSettings();
    EXPECT_EQ(GetVisibleGrid1(), visible);
    EXPECT_EQ(GetSnapGrid(), snap);
  }
}

}  // namespace
}  // namespace kdx
