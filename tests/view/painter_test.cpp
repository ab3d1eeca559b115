// painter_test.cpp: that what is on the board, and nothing else, is on its picture.
#include <functional>
#include <random>

#include "boarddb/settings.h"
#include "support/screen.h"
#include "view/sampler.h"

namespace kdx {
namespace {

// Paints boards into small pictures without a window and looks at single pixels, counts of a
// colour or differences between two pictures. The painters are handed no canvas: they draw on the
// Picture that exists at the time, so a test makes the board first and then the Picture, whose box
// and size set the scale. General rules, such as erasing what was drawn, are checked at many looks
// by AtEveryLook with ForAll as the painter; the other tests build a small scene whose pixels can
// be worked out by hand. Options are shared, so they are reset after each test.
class PainterTest : public testing::Test {
 protected:
  void SetUp() override { StartScreen(); }  // for the texts of pads
  void TearDown() override { *Options = OptionsRecord(); }
};

template <class Record>
using Painter = void (*)(const Record*);

// Calls the painters of one mode for every object of the board.
void ForAll(int mode) {
  ForEachTrack([&](Track* r) { PaintTrack(r, mode); });
  ForEachArc([&](Arc* r) { PaintArc(r, mode); });
  ForEachFill([&](Fill* r) { PaintFill(r, mode); });
  ForEachString([&](TextString* r) { PaintString(r, mode); });
  ForEachPad([&](Pad* r) { PaintPad(r, mode); });
  ForEachVia([&](Via* r) { PaintVia(r, mode); });
  ForEachConnection([&](Connection* r) { PaintConnection(r, mode); });
  ForEachComponent([&](Component* r) {
    // Components have no painter that takes a mode, so the mode picks one of three functions;
    // whatever is neither normal nor erase counts as highlighting.
    mode == NormalMode ? DrawComponent(r) : mode == EraseMode ? EraseComponent(r) : HighlightComponent(r);
  });
}

// At several scales, with the display modes and the current layers that change the looks most.
void AtEveryLook(const std::function<void(Picture&)>& check) {
  // On 300 by 200 pixels these boxes give 10, 1.33, 200, 1 and 1 mil per pixel, from close up to
  // far away. With two display modes and four layers a check runs 40 times, so it has to leave the
  // board fit for the next round.
  const WorldBox boxes[] = {{0, 0, Mil(3000), Mil(2000)},
                            {Mil(250), Mil(900), Mil(650), Mil(1200)},
                            {0, 0, Mil(60000), Mil(40000)},
                            {Mil(850), Mil(150), Mil(1150), Mil(350)},
                            {Mil(2500), Mil(800), Mil(2800), Mil(1000)}};
  for (const int mode : {DisplayFinal, DisplayDraft})
    for (const int layer : {int(TopLayer), int(BottomLayer), int(TopSolderLayer), int(FirstPlaneLayer)})
      for (const WorldBox& box : boxes) {
        SCOPED_TRACE(testing::Message() << "mode " << mode << " layer " << layer << " width " << box.X2 - box.X1);
        Options->DisplayModePads = Options->DisplayModeTracks = Options->DisplayModeVias = Options->DisplayModeArcs =
            Options->DisplayModeFills = Options->DisplayModeStrings = mode;
        SetCurrentLayer(layer);
        SetLayerVisible(layer, true);
        // Set anew in each round, so it is on for the bottom layer and off again for the layers
        // after it.
        Options->TransparentDrawing = layer == BottomLayer;
        Picture picture(box, 300, 200);
        check(picture);
      }
}

TEST_F(PainterTest, HighlightingTwiceLeavesEveryPixel) {
  Sampler board;
  AtEveryLook([](Picture& picture) {
    picture.Paint();
    const auto before = picture.Pixels();
    ForAll(HighlightMode);
    // Without this check the test would also pass if highlighting drew nothing, since a picture
    // left alone equals itself.
    EXPECT_NE(picture.Difference(before), "");
    ForAll(HighlightMode);
    EXPECT_EQ(picture.Difference(before), "");
  });
}

TEST_F(PainterTest, WhatFollowsTheCursorKeepsItsColourWhenSelected) {
  Sampler board;
  AtEveryLook([](Picture& picture) {
    const auto figures = [&] {
      picture.Clear();
      ForEachTrack(HighlightTrack);
      ForEachString(HighlightString);
      ForEachVia(HighlightVia);
      return picture.Pixels();
    };
    ForEachTrack(DeselectPrimitive);
    ForEachString(DeselectPrimitive);
    ForEachVia(DeselectPrimitive);
    const auto plain = figures();
    ForEachTrack(SelectPrimitive);
    ForEachString(SelectPrimitive);
    ForEachVia(SelectPrimitive);
    // The returned pixels aren't needed: the call leaves the highlighted figures on the canvas,
    // and Difference compares that with the plain ones.
    figures();
    EXPECT_EQ(picture.Difference(plain), "");
  });
}

TEST_F(PainterTest, ErasingTakesAllOfAnObjectAway) {
  Sampler board;
  AtEveryLook([](Picture& picture) {
    // Starts from a cleared picture, not a painted one, because erasing has to lead back to
    // exactly this state. It must cover at least the pixels that drawing touched, at each scale.
    picture.Clear();
    const auto empty = picture.Pixels();
    ForAll(NormalMode);
    EXPECT_NE(picture.Difference(empty), "");
    ForAll(EraseMode);
    EXPECT_EQ(picture.Difference(empty), "");
  });
}

// Whatever part is painted again, the picture stays the same: no object is missed and none reaches too far.
TEST_F(PainterTest, PartsFitTheWhole) {
  Sampler board;
  GetDesignRuleSettings().PadClearance = Mil(100);  // the marks of errors reach beyond the components
  ForEachOwnedPad([](Pad* pad) { SetFlag(pad, ErrorMarkFlag); });
  Pad* const ringed = FirstComponentPad(board.component);
  // A clearance this wide reaches far beyond the pad, so a part painted well away from it must
  // still find the pad. ShapeChanged has to follow, as the field was written directly.
  ringed->PlaneClearance = Mil(500);
  ShapeChanged(ringed);
  Options->ShowSpecialStrings = true;
  PlaceString(Mil(100), Mil(1800), ".LEGEND", BottomLayer);  // the screen says more
  std::mt19937 random(1);
  AtEveryLook([&](Picture& picture) {
    picture.Paint();
    const auto whole = picture.Pixels();
    for (int i = 0; i < 40; ++i) {
      const auto upTo = [&](int end) { return int(random() % unsigned(end)); };
      const PixelBox part{upTo(280), upTo(180), 0, 0};
      // The corner lies at 0 to 279 and 0 to 179, and the sides are 1 to 60 long, so a part is not
      // empty but may reach to 339 and 239, past the picture's edge. Braces evaluate from left to
      // right and the seed is fixed, so a failing part comes again in the next run.
      const PixelBox box{part.left, part.top, part.left + 1 + upTo(60), part.top + 1 + upTo(60)};
      picture.PaintPart(box);
      ASSERT_EQ(picture.Difference(whole), "")
          << box.left << "," << box.top << " to " << box.right << "," << box.bottom;
    }
  });
}

TEST_F(PainterTest, HiddenKindsAndLayersDoNotShow) {
  TestBoard board;
  for (const int grid : {VisibleGrid1Layer, VisibleGrid2Layer}) SetLayerVisible(grid, false);
  Polygon* polygon = NewPolygon();
  Track* poured = PlaceTrack(Mil(100), Mil(100), Mil(900), Mil(100), TopLayer, Mil(40));
  SetTrackPolygon(poured, polygon);
  PlaceTrack(Mil(100), Mil(300), Mil(900), Mil(300), BottomLayer, Mil(40));
  // At 200 pixels across, this makes 5 and 50 mil per pixel, so a track of 40 mil is 8 pixels wide
  // in the first round and less than one in the second.
  for (const int width : {1000, 10000}) {  // tracks are painted otherwise from far away
    Picture picture({0, 0, Mil(width), Mil(width / 2)}, 200, 100);
    const auto shown = [&] {
      picture.Paint();
      return std::pair(picture.CountOf(GetLayerColour(TopLayer)) > 0, picture.CountOf(GetLayerColour(BottomLayer)) > 0);
    };
    EXPECT_EQ(shown(), std::pair(true, true));
    Options->DisplayModePolygons = DisplayHidden;
    EXPECT_EQ(shown(), std::pair(false, true));
    Options->DisplayModePolygons = DisplayFinal;
    SetLayerVisible(BottomLayer, false);
    EXPECT_EQ(shown(), std::pair(true, false));
    SelectPrimitive(poured);
    picture.Paint();
    EXPECT_GT(picture.CountOf(GetLayerColour(SelectionLayer)), 0);
    DeselectPrimitive(poured);
    // The bottom layer is still hidden, so its false comes from there. The other shows that hiding
    // tracks takes the poured one away too, although polygons are shown again.
    Options->DisplayModeTracks = DisplayHidden;
    EXPECT_EQ(shown(), std::pair(false, false));
    Options->DisplayModeTracks = DisplayFinal;
    SetLayerVisible(BottomLayer, true);
  }
  FreePolygon(polygon);
}

TEST_F(PainterTest, HiddenTextsOfComponentsDoNotShow) {
  TestBoard board;
  Component* const part = NameComponent(PlaceComponent(Mil(150), Mil(50), 1), "U1");
  TextString text;
  text.X = Mil(50);
  text.Y = Mil(20);
  text.Text = "10k";
  text.Layer = TopOverlayLayer;
  SetComponentComment(part, NewString(text));
  UpdateStringBox(part->Comment);
  // The designator would be counted with the comment if it lay on the same layer, so it is hidden
  // and the comment alone decides.
  HideDesignator(part);
  Picture picture({0, 0, Mil(200), Mil(100)}, 200, 100);
  for (const bool shown : {true, false}) {
    part->ShowComment = shown;
    ComputeComponentBox(part);
    picture.Paint();
    EXPECT_EQ(picture.CountOf(GetLayerColour(TopOverlayLayer)) > 0, shown);
  }
}

TEST_F(PainterTest, TheCurrentLayerLiesOnTop) {
  TestBoard board;
  PlaceTrack(0, Mil(50), Mil(200), Mil(50), TopLayer, Mil(40));
  PlaceTrack(Mil(100), 0, Mil(100), Mil(100), BottomLayer, Mil(40));
  // One mil is one pixel here, so the two tracks cross at pixel (100, 50). Going back to the top
  // layer at the end shows that the order isn't changed for good.
  Picture picture({0, 0, Mil(200), Mil(100)}, 200, 100);
  for (const int layer : {TopLayer, BottomLayer, TopLayer}) {
    SetCurrentLayer(layer);
    picture.Paint();
    EXPECT_EQ(picture.canvas.GetPixel(100, 50), GetLayerColour(layer));
  }
}

TEST_F(PainterTest, EveryPadShowsItsHole) {
  TestBoard board;
  const Component* const part = NameComponent(PlaceComponent(Mil(150), Mil(50), 1), "U1");
  // One free pad and one owned by a component, since the two kinds are reached by different ways
  // when the board is painted.
  const Pad* const pads[] = {PlacePad(Mil(50), Mil(50)), part->Pads};
  Picture picture({0, 0, Mil(200), Mil(100)}, 200, 100);
  picture.Paint();
  for (const Pad* pad : pads) {
    const Pixel at = WorldToScreenPoint(pad->X, pad->Y);
    EXPECT_EQ(picture.canvas.GetPixel(at.x, at.y), GetLayerColour(PadHoleLayer)) << (pad->Owner ? "owned" : "free");
  }
}

// In the draft form a marked via is solid, and would hide that it is drilled.
TEST_F(PainterTest, SolidViasShowTheirHolesWhereHolesAreShown) {
  TestBoard board;
  Via* const through = PlaceVia(Mil(50), Mil(50));
  Via* const blind = PlaceVia(Mil(150), Mil(50));
  SetViaLayerPair(blind, 1, 2);
  for (Via* via : {through, blind}) {
    via->Diameter = Mil(60);
    via->HoleSize = Mil(30);
    ShapeChanged(via);
    SelectPrimitive(via);
  }
  Picture picture({0, 0, Mil(200), Mil(100)}, 200, 100);
  for (const int form : {DisplayFinal, DisplayDraft})
    for (const bool holes : {true, false}) {
      Options->DisplayModeVias = form;
      SetLayerVisible(ViaHoleLayer, holes);
      picture.Paint();
      for (const Via* via : {through, blind}) {
        // Five mil beside the centre is still well inside the hole, whose radius is 15 mil. There
        // the through via shows the colour of via holes and the blind one that of the top layer;
        // with holes hidden, both show the selection colour.
        const Pixel at = WorldToScreenPoint(via->X - Mil(5), via->Y);
        const int hole = via == through ? int(ViaHoleLayer) : int(TopLayer);
        EXPECT_EQ(picture.canvas.GetPixel(at.x, at.y), GetLayerColour(holes ? hole : int(SelectionLayer)))
            << form << holes;
      }
    }
}

// As on its film.
TEST_F(PainterTest, APlaneShowsTheDrillsThatGoThroughIt) {
  TestBoard board;
  MarkBoardReady();
  const Length y = Mil(500), wide = Mil(60);
  const auto widen = [&](auto* drilled) {
    drilled->HoleSize = Mil(30);
    drilled->PlaneClearance = wide;
    ShapeChanged(drilled);
  };
  widen(PlacePad(Mil(500), y));
  widen(PlacePad(Mil(1000), y, nullptr, TopLayer));
  widen(PlaceVia(Mil(1500), y));
  Via* const blind = PlaceVia(Mil(2000), y);
  widen(blind);
  SetViaLayerPair(blind, 1, 2);
  SetLayerVisible(FirstPlaneLayer, true);
  SetCurrentLayer(FirstPlaneLayer);
  Picture picture;
  picture.Paint();
  for (const auto& [xMil, isOpen] : {std::pair(500, true), {1000, true}, {1500, true}, {2000, false}}) {
    // A hole of 30 mil with 60 mil of clearance opens the plane to 15 + 60 = 75 mil from the
    // centre, so a point 50 mil away lies in the opening. The plane's colour marks what is left
    // open, not the copper. The via from layer 1 to 2 doesn't reach the plane, so its place stays
    // without colour.
    const Pixel at = WorldToScreenPoint(Mil(xMil + 50), y);
    EXPECT_EQ(picture.canvas.GetPixel(at.x, at.y) == GetLayerColour(FirstPlaneLayer), isOpen) << xMil;
  }
}

TEST_F(PainterTest, PadTextsAreReadableAndHideNothing) {
  TestBoard board;
  Pad* const pad = PlacePad(Mil(50), Mil(50));
  pad->TopSizeX = pad->TopSizeY = pad->MidSizeX = pad->MidSizeY = pad->BottomSizeX = pad->BottomSizeY = Mil(60);
  pad->HoleSize = Mil(30);
  pad->Name = "12";
  Picture picture({0, 0, Mil(100), Mil(100)}, 100, 100);
  const auto shown = [&] {
    picture.Paint();
    return std::pair(picture.CountOf(Rgb(255, 255, 255)), picture.CountOf(GetLayerColour(PadHoleLayer)));
  };
  Options->ShowPadNames = false;
  // The count without names serves as the base, as the picture may hold some white of its own.
  const auto [noWhite, wholeHole] = shown();
  Options->ShowPadNames = true;
  const auto [white, hole] = shown();
  EXPECT_GT(white, noWhite) << "an edge around the letters";
  EXPECT_GT(hole, wholeHole / 2);
  SetNet(pad, PlaceNet("GND", {}));
  EXPECT_GT(shown().first, white) << "the name of the net, too";
  // A name that doesn't fit is left out altogether, so the count falls back to that of the pad's
  // own name.
  SetNetName(pad->Net, "NET-(CONNECTOR-PIN1)");
  EXPECT_EQ(shown().first, white) << "too long for the smallest letters";
}

// As at the edge connector of a card.
TEST_F(PainterTest, APadBehindAnotherOneShowsNoTexts) {
  TestBoard board;
  Component* const component = PlaceComponent(0, 0, 0);
  const auto place = [&](int layer) {
    Pad* const pad = PlacePad(Mil(50), Mil(50), component, layer);
    pad->TopSizeX = pad->TopSizeY = pad->MidSizeX = pad->MidSizeY = pad->BottomSizeX = pad->BottomSizeY = Mil(60);
    pad->HoleSize = 0;
    ShapeChanged(pad);
    return pad;
  };
  Pad* const top = place(TopLayer);
  Pad* const bottom = place(BottomLayer);
  Picture picture({0, 0, Mil(100), Mil(100)}, 100, 100);
  // Pairs the current layer with the pad that lies behind: seen from the top or from an inner
  // layer it is the bottom pad, from the bottom the top one. Renaming that pad must not change a
  // single white pixel.
  for (const auto& [layer, behind] : {std::pair<int, Pad*>(TopLayer, bottom), {BottomLayer, top}, {2, bottom}}) {
    SetCurrentLayer(layer);
    top->Name = bottom->Name = "1";
    picture.Paint();
    const int white = picture.CountOf(Rgb(255, 255, 255));
    EXPECT_GT(white, 0);
    behind->Name = "88";
    picture.Paint();
    EXPECT_EQ(picture.CountOf(Rgb(255, 255, 255)), white) << layer;
  }
}

TEST_F(PainterTest, WideArcIsWholeAndLowTextsAreBoxes) {
  TestBoard board;
  for (const int grid : {VisibleGrid1Layer, VisibleGrid2Layer}) SetLayerVisible(grid, false);
  Arc* arc = PlaceArc(Mil(100), Mil(100), Mil(100), 10, 89.7, Mil(20));
  Picture picture({0, 0, Mil(250), Mil(250)}, 250, 250);
  DrawArc(arc);
  // Looks at the middle of the arc's line at each whole degree from 10 to 89, just short of its
  // end at 89.7. At 10 degrees that is near (198, 117) mil, and a gap between pieces would show
  // there.
  for (int angle = 10; angle < 90; ++angle) {
    const double turn = angle * 3.14159265 / 180;
    const Pixel at = WorldToScreenPoint(Mil(100 + 100 * std::cos(turn)), Mil(100 + 100 * std::sin(turn)));
    EXPECT_EQ(picture.canvas.GetPixel(at.x, at.y), GetLayerColour(TopLayer)) << angle;
  }

  TextString* string = PlaceString(Mil(100), Mil(100), "WWWW");
  const auto pixels = [&](Real rotation) {
    SetStringRotation(string, rotation);
    UpdateStringBox(string);
    Picture small({0, 0, Mil(3000), Mil(3000)}, 300, 300);
    DrawString(string);
    const WorldBox box{string->BoxX1, string->BoxY1, string->BoxX2, string->BoxY2};
    // Tells a box from strokes by one pixel, the upper left corner of the text's bounds. A box
    // upright or turned by 90 degrees covers it, while strokes leave it empty, which reads as 0.
    // The string is captured by reference, so the last check looks at the designator instead.
    const PixelBox area = ScreenRectOfBox(box, 0);
    const Pixel corner{area.left, area.top};
    return small.canvas.GetPixel(corner.x, corner.y) != 0;
  };
  EXPECT_TRUE(pixels(90));
  EXPECT_FALSE(pixels(45)) << "drawn in strokes";

  // 7 pixels high on this picture.
  const Component* const part = NameComponent(PlaceComponent(Mil(1500), Mil(1500), 2), "W");
  part->Designator->Height = Mil(70);
  UpdateStringBox(part->Designator);
  string = part->Designator;
  EXPECT_FALSE(pixels(0)) << "designators can be read as long as possible";
}

}  // namespace
}  // namespace kdx
