// picking_test.cpp: what a click finds, by kind, layer and distance, and how components and designators are chosen.
#include "edit/picking.h"

#include <gtest/gtest.h>

#include "common/options.h"
#include "edit/component_choice.h"
#include "edit/net_choice.h"
#include "platform/dialog.h"
#include "support/screen.h"
#include "view/point_input.h"
#include "view/repaint.h"
#include "view/sampler.h"

namespace kdx {
namespace {

// Checks which item a click finds when several lie under it or near it, and how components, nets
// and designators are asked for. The fixture opens a real board window at a fixed zoom, because
// the reach of a click is measured in pixels. Tests place items and set the global LastClick,
// which the pick functions read in place of arguments. Prompts are answered by dialogs scripted
// beforehand, in the order in which they will open.
struct PickingTest : testing::Test {
  TestBoard board;
  BoardWindow* window = nullptr;

  void SetUp() override {
    StartScreen();
    OpenFrame("test", {});
    BoardWindowEvents events;
    events.paint = [this](const PixelBox& part) { return PaintBoardPart(board.board, part); };
    window = BoardWindow::Open("board", {0, 0, 640, 480}, events);
    SetBoardWindow(window->GetNumber());
    Settle();
    // Window and area are both 4 to 3, so 2000 by 1500 mil on 640 by 480 pixels makes about 3 mil
    // to a pixel.
    ZoomToRect(0, 0, Mil(2000), Mil(1500));
    SetSnapGrid(Mil(5));
  }
  // The window paints from this fixture's board, so it is closed before the board goes. Options is
  // global and would carry hidden kinds and other settings into the next test.
  void TearDown() override {
    CloseFrame();
    Settle();
    *Options = OptionsRecord();
  }

  // LastClick keeps its value afterwards, and several tests go on to ask other questions about the
  // same click.
  PrimitiveHeader* Pick(PrimitiveHeader* (*pick)(), int xMil, int yMil) {
    LastClick = {Mil(xMil), Mil(yMil)};
    return pick();
  }
  // Puts both pads and the name on the side asked for, the name on that side's overlay.
  static Component* PlaceNamed(const char* name, int xMil, int yMil, int layer = TopLayer) {
    Component* component = PlaceComponent(Mil(xMil), Mil(yMil), 2);
    for (Pad* pad = FirstComponentPad(component); pad; pad = NextPad(pad)) SetPrimitiveLayer(pad, layer);
    return NameComponent(component, name, layer == TopLayer ? TopOverlayLayer : BottomOverlayLayer);
  }
};

TEST_F(PickingTest, TheFirstKindThatIsShownDecides) {
  // Everything lies on one point.
  const std::pair<int OptionsRecord::*, PrimitiveHeader*> kinds[] = {
      {&OptionsRecord::DisplayModeTracks, PlaceTrack(Mil(400), Mil(500), Mil(600), Mil(500))},
      {&OptionsRecord::DisplayModePads, PlacePad(Mil(500), Mil(500))},
      {&OptionsRecord::DisplayModeVias, PlaceVia(Mil(500), Mil(500))},
      {&OptionsRecord::DisplayModeArcs, PlaceArc(Mil(500), Mil(400), Mil(100), 0, 360, Mil(10))},
      {&OptionsRecord::DisplayModeFills, PlaceFill({Mil(450), Mil(450), Mil(550), Mil(550)}, TopLayer)},
      {&OptionsRecord::DisplayModeStrings, PlaceString(Mil(480), Mil(480), "HHHH")},
  };
  PlaceNamed("U1", 450, 500);
  // Each round hides the kind just found, so the next in the list has to come up. The order of the
  // list is thus the order of precedence: tracks, pads, vias, arcs, fills, strings.
  for (const auto& [mode, expected] : kinds) {
    EXPECT_EQ(Pick(PickItemForSelect, 500, 500), expected);
    (*Options).*mode = DisplayHidden;
  }
  EXPECT_EQ(Pick(PickItemForSelect, 500, 500), nullptr) << "nothing is seen of the component, either";
}

TEST_F(PickingTest, PadsAndTextsOfComponentsAreFoundWhereTheyAreMeant) {
  Component* component = PlaceNamed("U1", 500, 500);
  const PrimitiveHeader* const pad = Pick(PickItemForChange, 500, 500);
  EXPECT_TRUE(pad && pad->Kind == RecordKind::Pad && pad->Owner == component);
  // The same click means the pad when something is to be changed and the whole component when it
  // is to be moved.
  EXPECT_EQ(Pick(PickItemForMove, 500, 500), component);
  EXPECT_EQ(Pick(PickItemForMove, 510, 610), component->Designator);
  EXPECT_NE(Pick(PickItemForSelect, 510, 610), component->Designator);
  EXPECT_EQ(Pick(PickItemForChange, 1500, 1000), nullptr);

  PlaceNamed("U2", 500, 500, BottomLayer);
  // Two components now lie on the same spot, one on each side, and the current layer decides
  // between their pads.
  for (const int side : {TopLayer, BottomLayer}) {
    SetCurrentLayer(side);
    const Pad* const pad = FindPadAt(Mil(500), Mil(500));
    ASSERT_TRUE(pad);
    EXPECT_EQ(pad->Layer, side);
  }
}

TEST_F(PickingTest, TextsAreFoundWhereTheyAreShown) {
  TextString* const text = PlaceString(Mil(100), Mil(500), ".LEGEND");
  // Taken while the text is shown as the short ".LEGEND". The point lies 800 mil past its end,
  // where just the longer shown text reaches.
  const Length middle = Mil(530), behind = text->BoxX2 + Mil(800);
  EXPECT_EQ(FindFreeStringAt(behind, middle), nullptr);
  Options->ShowSpecialStrings = true;  // "Legend is not Interpreted until Output"
  EXPECT_EQ(FindFreeStringAt(behind, middle), text);
}

TEST_F(PickingTest, TracksAreFoundOnTheCurrentLayerFirstAndNearThem) {
  Track* top = PlaceTrack(Mil(100), Mil(100), Mil(500), Mil(100));
  Track* bottom = PlaceTrack(Mil(100), Mil(100), Mil(500), Mil(100), BottomLayer);
  Track* slanted = PlaceTrack(Mil(100), Mil(200), Mil(500), Mil(300), BottomLayer);
  SetCurrentLayer(BottomLayer);
  EXPECT_EQ(Pick(PickItemForChange, 300, 100), bottom);
  EXPECT_FALSE(IsClickNearEnd(bottom));
  // The track runs from 100 to 500 with its middle at 300. A click at 110 is nearer to the end;
  // one at 200 is 100 from both, and a tie does not count as near.
  LastClick.X = Mil(110);
  EXPECT_TRUE(IsClickNearEnd(bottom));
  LastClick.X = Mil(200);
  EXPECT_FALSE(IsClickNearEnd(bottom)) << "as far from the end as from the middle";
  SetCurrentLayer(TopLayer);
  EXPECT_EQ(FindTrackAt(Mil(300), Mil(100)), top);
  // The slanted track passes exactly through 300,250 but lies on the bottom layer.
  // FindTrackThroughPoint does not look there while the top layer is current; FindTrackAt does.
  EXPECT_EQ(FindTrackThroughPoint(Mil(300), Mil(250)), nullptr);
  EXPECT_EQ(FindTrackAt(Mil(300), Mil(250)), slanted);
  EXPECT_EQ(GetCurrentLayer(), TopLayer) << "a question changes nothing";

  // Two pixels are 500 mil here.
  SetZoomScale(0);
  // The click is 450 mil above the slanted track, which is within reach at this zoom.
  EXPECT_NE(FindTrackAt(Mil(300), Mil(700)), nullptr);
}

TEST_F(PickingTest, WhatAPolygonHasPouredIsFoundWhereNothingElseIs) {
  Polygon* const polygon = PlacePolygon({0, 0, Mil(2000), Mil(1500)}, TopLayer);
  Net* const net = PlaceNet("GND", {});
  SetNet(polygon, net);
  // Makes a piece part of the polygon, as pouring would. It takes tracks and fills alike.
  const auto pour = [&](auto* piece) {
    piece->Polygon = polygon;
    SetNet(piece, net);
    return piece;
  };
  pour(PlaceTrack(0, Mil(500), Mil(2000), Mil(500)));
  pour(PlaceFill({0, Mil(450), Mil(2000), Mil(550)}, TopLayer));
  Component* const component = PlaceNamed("U1", 500, 500);
  Track* const laid = PlaceTrack(Mil(1000), Mil(500), Mil(1200), Mil(500), BottomLayer);
  EXPECT_EQ(Pick(PickItemForMove, 540, 500), component);
  // Still the click at 540,500: the component wins for moving, while the net comes from the poured
  // copper.
  EXPECT_EQ(NetOfItemAtClick(), net);
  EXPECT_EQ(Pick(PickItemForChange, 1100, 500), laid) << "on another layer";
  EXPECT_EQ(FindTrackAtClick(), laid);
  // Here nothing lies but poured pieces, and the answer is the whole polygon.
  EXPECT_EQ(Pick(PickItemForMove, 1500, 500), polygon) << "no stroke of it leaves it";
}

TEST_F(PickingTest, APadIsMeantBeforeTheLineAcrossIt) {
  PlaceNet("A", {PlacePad(Mil(100), Mil(500)), PlacePad(Mil(900), Mil(500))});
  PlaceNet("B", {PlacePad(Mil(500), Mil(500)), PlacePad(Mil(500), Mil(900))});
  // The line of net A from 100 to 900 runs across the pad of B at 500. A click 10 beside that
  // pad's centre means B; at 300 there is just the line.
  LastClick = {Mil(490), Mil(500)};
  EXPECT_EQ(GetNetNameAtCursor(), "B");
  LastClick = {Mil(300), Mil(500)};
  EXPECT_EQ(GetNetNameAtCursor(), "A");
}

TEST_F(PickingTest, ANetThatLeftTheBoardIsNone) {
  Net* net = NewNetAndAdd();
  SetNetName(net, "GND");
  SetNet(PlaceTrack(Mil(100), Mil(100), Mil(500), Mil(100)), net);
  LastClick = {Mil(300), Mil(100)};
  EXPECT_EQ(GetNetNameAtCursor(), "GND");
  EXPECT_EQ(NetOfItemAtClick(), net);
  // The track stays on the board, so the lookups have to notice that its net is gone and not
  // answer with it.
  RemoveRecord(net);
  EXPECT_EQ(GetNetNameAtCursor(), "");
  EXPECT_EQ(NetOfItemAtClick(), nullptr);
}

TEST_F(PickingTest, ConnectionsAreFoundWithinTwentyPixels) {
  Component *a = PlaceNamed("U1", 200, 500), *b = PlaceNamed("U2", 1200, 500);
  Net* net = PlaceNet("GND", {FirstComponentPad(a), FirstComponentPad(b)});
  const Length pixel = ScreenToWorldLength(1);
  // The click is 19 pixels above the line between the two components, then 22. Keeping off 20
  // itself leaves room for rounding.
  LastClick = {Mil(800), Mil(500) + 19 * pixel};
  EXPECT_EQ(FindConnectionAt().Net, net);
  LastClick.Y = Mil(500) + 22 * pixel;
  EXPECT_EQ(FindConnectionAt().Connection, nullptr);
}

TEST_F(PickingTest, OfComponentsThatOverlapOneIsChosen) {
  Component* bottom = PlaceNamed("C10", 500, 500, BottomLayer);
  Component* first = PlaceNamed("C2", 500, 500);
  const HeldInput command;
  // The click is posted before the prompt starts, because the prompt does not return until it has
  // one.
  const auto select = [&] {
    PostClick(*window, WorldToScreenPoint(Mil(550), Mil(500)));
    Component* component = nullptr;
    EXPECT_TRUE(PromptSelectComponent(component));
    return component;
  };
  EXPECT_EQ(select(), first) << "the one on the current side";
  SetCurrentLayer(TopOverlayLayer);
  Options->NearestComponent = false;
  ScriptDialog("INFO", [](Dialog& dialog) {
    // Entries count from 0, so this takes the second. Sorted as plain text, C10 would come first
    // and the choice would be C2.
    dialog.Choose(101, 1);
    dialog.Click(ButtonOk);
  });
  EXPECT_EQ(select(), bottom) << "C2 stands before C10";
}

TEST_F(PickingTest, NetsAreChosenByNameOrMade) {
  Net* const clock = PlaceNet("Clock", {});
  Net* const data = PlaceNet("DATA", {});
  const auto answer = [](const char* name) {
    ScriptDialog("ENTER_UNIT", [=](Dialog& dialog) {
      dialog.Type(101, name);
      dialog.Click(ButtonOk);
    });
  };
  Net* net = nullptr;
  // The start of a name is not enough: this is refused with a message, then the prompt asks again.
  // "clock" finds "Clock", as case does not matter.
  answer("cloc");  // is none
  ScriptDialog("OK_STOP", ButtonOk);
  answer("clock");
  EXPECT_TRUE(PromptForNet(net));
  EXPECT_EQ(net, clock);

  answer("?");
  ScriptDialog("INFO", [](Dialog& dialog) {
    dialog.Choose(101, 1);
    dialog.Click(ButtonOk);
  });
  EXPECT_TRUE(PromptForNet(net));
  EXPECT_EQ(net, data);

  // An empty name is refused too. RESET is unknown, and after a Yes it is made, which also marks
  // the board as modified.
  answer("");
  ScriptDialog("OK_STOP", ButtonOk);
  answer("RESET");
  ScriptDialog("YES_NO", ButtonYes);
  EXPECT_TRUE(PromptForNetOrCreate(net));
  EXPECT_EQ(GetNetName(net), "RESET");
  EXPECT_TRUE(IsBoardModified());
}

TEST_F(PickingTest, DesignatorsTakeTheNextFreeNumber) {
  for (const char* name : {"R1", "R2", "R4", "a1"}) PlaceNamed(name, 500, 500);
  // "R?" fills the gap between R2 and R4. Without letters the answer starts with A, and the
  // lower-case a1 already takes A1. Nothing is placed between the cases, so R3 stays free for the
  // second one.
  const std::pair<const char*, const char*> cases[] = {
      {"R?", "R3"}, {"r?", "R3"}, {"?", "A2"}, {"", "A2"}, {"x7", "X7"}};
  for (const auto& [typed, expected] : cases) {
    std::string designator;
    ScriptDialog("ENTER_UCASE_STR", [&](Dialog& dialog) {
      dialog.Type(101, typed);
      dialog.Click(ButtonOk);
    });
    EXPECT_TRUE(AskNewDesignator(designator));
    EXPECT_EQ(designator, expected) << typed;
  }
}

}  // namespace
}  // namespace kdx
