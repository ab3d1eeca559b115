// placement_test.cpp: the placement by rules, and the tools for selected components.
#include <gtest/gtest.h>

#include "boarddb/board.h"
#include "boarddb/connection.h"
#include "boarddb/flags.h"
#include "boarddb/lists.h"
#include "boarddb/primitive.h"
#include "boarddb/settings.h"
#include "boarddb/transform.h"
#include "common/lists.h"
#include "geometry/distances.h"
#include "netlist/clearance_check.h"
#include "output/reports.h"
#include "placer/cluster_placer.h"
#include "placer/statistical_placer.h"
#include "platform/dialog.h"
#include "platform/event_loop.h"
#include "platform/menu.h"
#include "support/editing.h"
#include "support/files.h"

namespace kdx {
namespace {

// Drives the placers and the tools for selected parts through the same commands and dialogs a user
// would meet, then measures the board. The helpers make parts on a heap, outlines are drawn on the
// keep-out layer, and answers to dialogs are queued before the command that opens them. Tests with
// a parameter run once for each of the two placing commands, 249 and 285; the others call one
// placer or tool directly. Results are compared by boxes and pad positions, often against the
// starting place in whole mils.
struct Placement : Editing {
  static Component* Part(const std::string& name, int xMil, int yMil, int pads) {
    Component* part = PlaceComponent(Mil(xMil), Mil(yMil), 0);
    // Pads fill two rows 300 mil apart, column by column: pad 3 of a part at 200, 200 lies at 300,
    // 500 mil.
    for (int i = 0; i < pads; ++i) PlacePad(Mil(xMil + 100 * (i / 2)), Mil(yMil + 300 * (i % 2)), part);
    return NameComponent(part, name);
  }
  // With two pads on one side of the board, and a name.
  static Component* FlatPart(const std::string& name, int side, int lengthMil) {
    Component* const part = PlaceComponent(Mil(3000), Mil(3000), 0);
    for (int x : {3000, 3000 + lengthMil}) PlacePad(Mil(x), Mil(3000), part)->Layer = std::int16_t(side);
    SetComponentLayer(part, side);
    ShowDesignator(part);
    return NameComponent(part, name);
  }
  // Integer division drops fractions of a mil, so this suits places expected on whole mils.
  static std::vector<int> At(const Component* part) { return {part->X / Mil(1), part->Y / Mil(1)}; }
  // Sides are not looked at: two parts that lie behind one another count as an overlap here.
  static bool AnyOverlap() {
    std::vector<WorldBox> boxes;
    ForEachComponent([&](Component* component) { boxes.push_back(GetOwnBox(component)); });
    for (std::size_t i = 0; i < boxes.size(); ++i)
      for (std::size_t k = 0; k < i; ++k)
        if (BoxesOverlap(boxes[i], boxes[k])) return true;
    return false;
  }
};

// By rules, and by annealing in a window of its own.
struct EitherPlacement : Placement, testing::WithParamInterface<int> {
  // Command 285 asks for a file name before it works and is left by command 15; command 249 needs
  // neither. With allFit the closing OK_INFO is answered here. A test that expects a complaint
  // passes false and queues its own OK_STOP.
  static void PlaceParts(bool allFit = true) {
    if (GetParam() == 285)
      ScriptDialog("GET_SAVE_AS_FILENAME", [](Dialog& dialog) {
        dialog.Type(100, TestPath("placed.PCB"));
        dialog.Click(ButtonOk);
      });
    if (GetParam() == 285 && allFit) ScriptDialog("OK_INFO", ButtonOk);
    Options->ConfirmGlobalChange = false;
    EXPECT_TRUE(StartCommand(GetParam()));
    if (GetParam() == 285) {
      StartCommand(15);
      Settle();
    }
  }
};
INSTANTIATE_TEST_SUITE_P(Methods, EitherPlacement, testing::Values(249, 285));

TEST_P(EitherPlacement, PartsFindTheirPlacesInsideTheOutlineAndUndoLeadsBack) {
  // Two edges are enough: together they span 1003 to 5000 mil both ways.
  PlaceTrack(Mil(1003), Mil(1003), Mil(5000), Mil(1003), KeepOutLayer);
  PlaceTrack(Mil(5000), Mil(1003), Mil(5000), Mil(5000), KeepOutLayer);
  PlaceFill({Mil(2800), Mil(2800), Mil(3400), Mil(3400)}, KeepOutLayer);
  Component* const connector = Part("J1", 1100, 1100, 20);
  // Locked, the connector has to stay at 1100, 1100 while its name may still be turned.
  SetUnlocked(connector, false);
  ShowDesignator(connector);
  connector->Designator->Rotation = 180;
  // Rotation was written directly, so the box of the string must be brought up to date by hand.
  UpdateStringBox(connector->Designator);
  std::vector<Component*> parts;
  // U0, U3, U6 and U9 get 14 pads, the others two, so large and small parts are mixed.
  for (int i = 0; i < 12; ++i) parts.push_back(Part("U" + std::to_string(i), 2000, 2000, i % 3 ? 2 : 14));
  for (int i = 0; i < 12; ++i)
    PlaceNet("N" + std::to_string(i),
             {parts[i]->Pads, parts[(i + 1) % 12]->Pads->Next ? NextPad(parts[(i + 1) % 12]->Pads) : nullptr});
  Track* const track = PlaceTrack(Mil(1111), Mil(1234), Mil(1333), Mil(1234));
  std::vector<TextString*> texts;
  // The two columns of text take turns in height, at 1400, 2000 and so on against 1700, 2300 and
  // so on. Both the parts and their names have to find room between them.
  for (int y = 1400; y < 5000; y += 600) texts.push_back(PlaceString(Mil(1800), Mil(y), "TEXT ON COPPER", TopLayer));
  for (int y = 1700; y < 5000; y += 600) texts.push_back(PlaceString(Mil(3800), Mil(y), "LABEL", TopOverlayLayer));
  PlacePad(Mil(4000), Mil(2000))->TopSizeX = Mil(300);  // a mounting hole
  LockPrimitive(PlaceTrack(Mil(1100), Mil(4000), Mil(4900), Mil(3500)));
  PlaceParts();
  if (GetParam() == 285) {
    EXPECT_TRUE(FileExists(TestPath("placed.PCB")));
    EXPECT_TRUE(IsBoardNamed());
    EXPECT_FALSE(IsAutoPlacerOpen());
  }
  EXPECT_FALSE(AnyOverlap());
  EXPECT_EQ(At(connector), (std::vector{1100, 1100}));
  EXPECT_EQ(connector->Designator->Rotation, 0);
  // Turning the name upright must not lay it across the connector's own pads.
  for (const Pad* pad = connector->Pads; pad; pad = NextPad(pad))
    EXPECT_FALSE(BoxesOverlap(GetPadIndexBox(pad), GetStringIndexBox(connector->Designator)));
  EXPECT_EQ(track->X1, Mil(1111)) << "the board is back where it was";
  const WorldBox keepOut{Mil(2800), Mil(2800), Mil(3400), Mil(3400)};
  for (const Component* part : parts) {
    const WorldBox box = GetOwnBox(part);
    EXPECT_TRUE(box.X1 >= Mil(1003) && box.X2 <= Mil(5000) && box.Y1 >= Mil(1003) && box.Y2 <= Mil(5000));
    EXPECT_FALSE(BoxesOverlap(box, keepOut));
    for (const TextString* text : texts)
      for (const WorldBox& other : {box, GetStringIndexBox(part->Designator)})
        EXPECT_FALSE(BoxesOverlap(other, GetStringIndexBox(text))) << GetComponentDesignatorText(part);
  }
  // The check marks the primitives it finds at fault, so it has to run before the pads are asked.
  RunClearanceCheck();
  for (const Component* part : parts)
    for (const Pad* pad = part->Pads; pad; pad = NextPad(pad))
      EXPECT_FALSE(IsPrimitiveInError(pad)) << GetComponentDesignatorText(part) << " lies on other copper";
  // It takes the command twice to get back to the start, with the parts on their heap and the
  // connector's name at 180 degrees again.
  StartCommand(99);
  StartCommand(99);
  for (const Component* part : parts) EXPECT_EQ(At(part), (std::vector{2000, 2000}));
  EXPECT_EQ(connector->Designator->Rotation, 180);
}

TEST_P(EitherPlacement, PartsStandOnWholeMillimetres) {
  const auto mm = [](double millimetres) { return MmToUnits(millimetres); };
  const Length origin = mm(20);
  // An origin at 20 mm shows that the grid is counted from there and not from zero.
  SetOrigin(origin, origin);
  PlaceTrack(origin, origin, origin + mm(150), origin, KeepOutLayer);
  PlaceTrack(origin, origin, origin, origin + mm(150), KeepOutLayer);
  PlaceTrack(origin + mm(150), origin, origin + mm(150), origin + mm(150), KeepOutLayer);
  GetPlacementSettings().PlacementGrid = mm(0.5);
  Component* const connector = Part("J1", 6000, 6000, 4);
  // At 6000 mil the connector is 132.4 mm from the origin, off the grid. Being locked it stays
  // there, and it is left out of the list checked below.
  SetUnlocked(connector, false);
  std::vector<Component*> parts;
  for (int i = 0; i < 4; ++i) parts.push_back(Part("U" + std::to_string(i), 2000, 2000, 4));
  for (int i = 0; i < 4; ++i) PlaceNet("N" + std::to_string(i), {parts[i]->Pads, connector->Pads});
  PlaceParts();
  // The nearest count of half millimetres is converted as one length: 74 steps as 37 mm.
  // Multiplying a converted step instead would let its rounding add up with the distance, where
  // here one unit is allowed.
  for (const Component* part : parts)
    for (const Length place : {part->X - origin, part->Y - origin})
      EXPECT_NEAR(place, mm(std::nearbyint(place / double(mm(0.5))) / 2), 1);
}

// One side alone is too small for them.
TEST_P(EitherPlacement, PartsOfBothSidesLieBehindOneAnotherUnderReadableNames) {
  PlaceTrack(Mil(1000), Mil(1000), Mil(2000), Mil(2000), KeepOutLayer);
  std::vector<Component*> parts;
  for (int i = 0; i < 12; ++i) parts.push_back(FlatPart("C" + std::to_string(i), i % 2 ? BottomLayer : TopLayer, 340));
  // Odd and even numbers lie on different sides, and i and i + 3 always differ in that, so each
  // net joins a top part to a bottom one and pulls the two behind each other.
  for (int i = 0; i < 12; ++i) PlaceNet("N" + std::to_string(i), {parts[i]->Pads, NextPad(parts[(i + 3) % 12]->Pads)});
  PlaceParts();
  for (const Component* part : parts) {
    const WorldBox box = GetOwnBox(part), name = GetStringIndexBox(part->Designator);
    EXPECT_TRUE(box.X1 >= Mil(1000) && box.X2 <= Mil(2000) && box.Y1 >= Mil(1000) && box.Y2 <= Mil(2000));
    EXPECT_TRUE(part->Designator->Rotation == 0 || part->Designator->Rotation == 90) << "upside down";
    for (const Component* other : parts) {
      // Only parts of one side can be in each other's way here.
      if (GetComponentLayer(other) != GetComponentLayer(part)) continue;
      EXPECT_FALSE(other != part && BoxesOverlap(box, GetOwnBox(other)));
      EXPECT_FALSE(other != part && BoxesOverlap(name, GetStringIndexBox(other->Designator)));
      // The loop over the others includes the part itself, so its name must also keep off its own
      // pads.
      for (const Pad* pad = other->Pads; pad; pad = NextPad(pad))
        EXPECT_FALSE(BoxesOverlap(name, GetPadIndexBox(pad))) << GetComponentDesignatorText(part);
    }
  }
}

// Such as a plug at the edge of the board.
TEST_P(EitherPlacement, PadsOnTheOtherSideTakeRoomThere) {
  PlaceTrack(Mil(1000), Mil(1000), Mil(2000), Mil(2000), KeepOutLayer);
  Component* const plug = FlatPart("J1", TopLayer, 300);
  // These four give the plug pads on the bottom as well, though its layer is the top.
  for (int x : {3000, 3100, 3200, 3300}) PlacePad(Mil(x), Mil(3000), plug, BottomLayer);
  Component* const other = FlatPart("C1", BottomLayer, 100);
  // Both nets pull the small part towards the plug, so it would end up on those bottom pads if
  // they took no room.
  PlaceNet("A", {plug->Pads, other->Pads});
  PlaceNet("B", {NextPad(plug->Pads), NextPad(other->Pads)});
  PlaceParts();
  for (const Pad* a = plug->Pads; a; a = NextPad(a))
    for (const Pad* b = other->Pads; b; b = NextPad(b))
      EXPECT_FALSE(a->Layer == b->Layer && BoxesOverlap(GetPadIndexBox(a), GetPadIndexBox(b)));
}

TEST_P(EitherPlacement, SolderPasteTakesNoRoomOnTheOtherSide) {
  // The strip is 500 mil long and 150 high. Two parts with pads 300 mil apart fit neither end to
  // end nor one above the other, only back to back.
  for (int y : {1000, 1150}) PlaceTrack(Mil(1000), Mil(y), Mil(1500), Mil(y), KeepOutLayer);  // no room for two rows
  const std::vector<Component*> parts = {FlatPart("Y1", TopLayer, 300), FlatPart("C1", BottomLayer, 300)};
  for (int x : {3000, 3100, 3200, 3300}) PlacePad(Mil(x), Mil(3000), parts[0], TopPasteLayer);
  // Without holes the pads are on their own side alone, which leaves the paste pads as the only
  // thing in question.
  for (const Component* part : parts)
    for (Pad* pad = part->Pads; pad; pad = NextPad(pad)) pad->HoleSize = 0;
  PlaceParts();
  for (const Component* part : parts) EXPECT_LT(GetOwnBox(part).Y2, Mil(1150)) << GetComponentDesignatorText(part);
}

// Side by side they fit where two of the boxes around them would not.
TEST_P(EitherPlacement, PartsThatLieAslantTakeNoMoreRoomThanTheyNeed) {
  PlaceTrack(Mil(1000), Mil(1000), Mil(2200), Mil(1000), KeepOutLayer);
  PlaceTrack(Mil(1000), Mil(1000), Mil(1000), Mil(2200), KeepOutLayer);
  std::vector<Component*> parts;
  // Otherwise the placer could turn the parts and the slant would be lost. At 45 degrees pads 800
  // mil apart span about 566 mil each way, and the pad size comes on top.
  GetPlacementSettings().RotateComponents = false;
  for (int i = 0; i < 3; ++i) {
    parts.push_back(FlatPart("R" + std::to_string(i), TopLayer, 800));
    RotateComponentBy(parts[i], 45, parts[i]->X, parts[i]->Y, false);
    ComputeComponentBox(parts[i]);
  }
  // Only the fixed first 44 characters are compared; what follows may differ between the methods.
  ScriptDialog("OK_STOP", [](Dialog& dialog) {
    EXPECT_EQ(dialog.GetText(101).substr(0, 44), "Too near to others for the design rule check")
        << "which compares boxes";
    dialog.Click(ButtonOk);
  });
  PlaceParts(false);
  for (const Component* part : parts) {
    const WorldBox box = GetOwnBox(part);
    EXPECT_TRUE(box.X1 >= Mil(1000) && box.X2 <= Mil(2200) && box.Y1 >= Mil(1000) && box.Y2 <= Mil(2200));
    // A pad of another part must keep at least a pad's width from the line between this part's two
    // pads. This measures the slanting shape itself, where boxes would overlap.
    const Pad *const a = part->Pads, *const b = NextPad(a);
    for (const Component* other : parts)
      for (const Pad* pad = other->Pads; pad && other != part; pad = NextPad(pad))
        EXPECT_GE(PointToSegmentDistance(pad->X, pad->Y, a->X, a->Y, b->X, b->Y), pad->TopSizeX)
            << GetComponentDesignatorText(part);
  }
}

// What was undone is done again, turns included.
TEST_F(Placement, TheBoardIsUpdatedAgainAfterAnUndo) {
  PlaceTrack(Mil(1000), Mil(1000), Mil(3000), Mil(3000), KeepOutLayer);
  std::vector<Component*> parts;
  for (int i = 0; i < 9; ++i) parts.push_back(Part("U" + std::to_string(i), 2000, 2000, 6));
  for (int i = 0; i < 9; ++i) PlaceNet("N" + std::to_string(i), {parts[i]->Pads, NextPad(parts[(i + 1) % 9]->Pads)});
  // Pads are recorded and not reference points, since a turn about the reference would not show in
  // the latter.
  const auto pads = [&] {
    std::vector<WorldPoint> places;
    for (const Component* part : parts)
      for (const Pad* pad = part->Pads; pad; pad = NextPad(pad)) places.push_back({pad->X, pad->Y});
    return places;
  };
  ScriptDialog("GET_SAVE_AS_FILENAME", [](Dialog& dialog) {
    dialog.Type(100, TestPath("again.PCB"));
    dialog.Click(ButtonOk);
  });
  ScriptDialog("OK_INFO", ButtonOk);
  StartCommand(285);
  const auto placed = pads();
  Undo();
  // Without this the comparison after command 28 would also hold if the undo had done nothing.
  EXPECT_NE(pads(), placed);
  StartCommand(28);
  EXPECT_EQ(pads(), placed);
  StartCommand(15);
  Settle();
}

TEST_P(EitherPlacement, WhatFindsNoRoomStandsAboveTheBoardAndIsNamed) {
  PlaceTrack(Mil(1000), Mil(1000), Mil(2000), Mil(1500), KeepOutLayer);
  // With pads 1100 mil apart it is longer than either side of the 1000 by 500 mil board, turned or
  // not.
  Component* const large = FlatPart("LARGE", TopLayer, 1100);
  Component* const small = FlatPart("SMALL", TopLayer, 300);
  std::string told;
  ScriptDialog("OK_STOP", [&](Dialog& dialog) {
    told = dialog.GetText(101);
    dialog.Click(ButtonOk);
  });
  PlaceParts(false);
  // The whole text is compared, so a mention of SMALL would fail as well.
  EXPECT_EQ(told, "No Room on the Board for LARGE");
  EXPECT_GE(GetOwnBox(large).Y1, Mil(1500));
  EXPECT_LE(GetOwnBox(small).Y2, Mil(1500));
}

// The chip has a supply pin at each corner.
TEST_P(EitherPlacement, EachSupplyCapacitorStandsAtAPinOfItsOwn) {
  PlaceTrack(Mil(1000), Mil(1000), Mil(5000), Mil(5000), KeepOutLayer);
  Component* const chip = Part("U1", 2000, 2000, 40);
  std::vector<Pad*> pins, supply, ground;
  for (Pad* pad = chip->Pads; pad; pad = NextPad(pad)) pins.push_back(pad);
  // Forty pads make two rows of twenty: 0 and 1 are the pair at one end, 38 and 39 the pair at the
  // other, 1900 mil away. The ground pins 15 to 24 lie in the middle, so ground pulls away from
  // the corners.
  for (int n : {0, 1, 38, 39}) supply.push_back(pins[n]);
  for (int n = 15; n < 25; ++n) ground.push_back(pins[n]);
  std::vector<Component*> capacitors;
  for (int i = 0; i < 4; ++i) {
    capacitors.push_back(FlatPart("C" + std::to_string(i), TopLayer, 100));
    supply.push_back(capacitors[i]->Pads);
    ground.push_back(NextPad(capacitors[i]->Pads));
  }
  PlaceNet("VCC", supply);
  PlaceNet("GND", ground);
  PlaceParts();
  for (int n = 0; n < 4; ++n) {
    // Measured from each supply pin to the nearest capacitor's supply pad. As the ends are 1900
    // mil apart, capacitors gathered at one of them would leave the other above 500 mil.
    Length nearest = maxCoordinate;
    for (const Component* capacitor : capacitors)
      nearest = std::min<Length>(nearest,
                                 ManhattanDistance(supply[n]->X, supply[n]->Y, capacitor->Pads->X, capacitor->Pads->Y));
    EXPECT_LT(nearest, Mil(500)) << n;
  }
}

// In any other order there is no room for all. For such fine tracks the board is a large one.
TEST_F(Placement, LongPartsStandInARow) {
  GetRouterSettings().TrackWidth = Mil(4);
  GetDesignRuleSettings().TrackClearance = Mil(1);
  GetPlacementSettings().SmallComponentClearance = GetPlacementSettings().PlacementGrid = Mil(20);
  PlaceTrack(Mil(1000), Mil(1000), Mil(9000), Mil(1000), KeepOutLayer);
  PlaceTrack(Mil(9000), Mil(1000), Mil(9000), Mil(2900), KeepOutLayer);
  std::vector<Component*> parts;
  for (int i = 0; i < 5; ++i) parts.push_back(FlatPart("J" + std::to_string(i), TopLayer, 7000));
  // A third pad 260 mil up gives the parts height. On a board of 8000 by 1900 mil no two parts of
  // 7000 mil fit end to end, and none fits upright, so they have to be stacked.
  for (Component* part : parts) PlacePad(Mil(3000), Mil(3260), part);
  // Steps of two around five parts reach them all, 0, 2, 4, 1, 3, so the nets contradict the order
  // of the numbers.
  for (int i = 0; i < 5; ++i) PlaceNet("N" + std::to_string(i), {parts[i]->Pads, NextPad(parts[(i + 2) % 5]->Pads)});
  EXPECT_TRUE(RunClusterPlacer());
  EXPECT_FALSE(AnyOverlap());
  // Parts without room are put above the outline, so staying below 2900 mil shows that all five
  // fitted.
  for (const Component* part : parts) EXPECT_LE(GetOwnBox(part).Y2, Mil(2900)) << GetComponentDesignatorText(part);
}

TEST_F(Placement, ARoundOutlineHoldsThePartsTogether) {
  PlaceArc(Mil(3000), Mil(3000), Mil(1000), 0, 360, Mil(10), KeepOutLayer);
  std::vector<Component*> parts;
  for (int i = 0; i < 6; ++i) parts.push_back(Part("U" + std::to_string(i), 500, 500, 8));
  EXPECT_TRUE(RunClusterPlacer());
  // Distance from the centre is what counts: a corner of the square around the circle is 1414 mil
  // away and would pass a test by box.
  for (const Component* part : parts)
    for (const Pad* pad = part->Pads; pad; pad = NextPad(pad))
      EXPECT_LT(Distance(pad->X, pad->Y, Mil(3000), Mil(3000)), Mil(1000)) << GetComponentDesignatorText(part);
}

// An outline in the form of an L: nothing is placed where the board is not.
TEST_F(Placement, PartsKeepToTheOutlineWhateverItsForm) {
  const WorldPoint corners[] = {{1000, 1000}, {4000, 1000}, {4000, 2000}, {2000, 2000}, {2000, 4000}, {1000, 4000}};
  for (int i = 0; i < 6; ++i) {
    // The remainder leads from the last corner back to the first and closes the outline.
    const WorldPoint &a = corners[i], &b = corners[(i + 1) % 6];
    PlaceTrack(Mil(a.X), Mil(a.Y), Mil(b.X), Mil(b.Y), KeepOutLayer);
  }
  std::vector<Component*> parts;
  // The heap lies at 3000, 3000, in the notch of the L where there is no board, so parts left
  // there fail.
  for (int i = 0; i < 10; ++i) parts.push_back(Part("U" + std::to_string(i), 3000, 3000, 14));
  EXPECT_TRUE(RunClusterPlacer());
  for (const Component* part : parts) {
    // A box must lie wholly left of 2000 mil or wholly below it. One that reaches into the notch
    // has both its right and its upper edge beyond that.
    for (const WorldBox& box : {GetOwnBox(part), GetStringIndexBox(part->Designator)})
      EXPECT_TRUE(box.X2 <= Mil(2000) || box.Y2 <= Mil(2000)) << box.X2 / Mil(1) << ", " << box.Y2 / Mil(1);
  }
  EXPECT_FALSE(AnyOverlap());
}

// One above the other they would be higher than the world.
TEST_F(Placement, PartsWithoutRoomLieSideBySideAboveTheOutline) {
  PlaceTrack(Mil(1000), Mil(1000), Mil(1300), Mil(1300), KeepOutLayer);
  for (int i = 0; i < 20; ++i) {
    Component* const part = PlaceComponent(Mil(2000), Mil(2000), 0);
    // Each part is 30000 mil high and the outline only 300, so none of the twenty fits on the
    // board.
    for (int y : {2000, 32000}) PlacePad(Mil(2000), Mil(y), part);
  }
  // Parts left over do not make the run fail; it still returns true.
  EXPECT_TRUE(RunClusterPlacer());
  EXPECT_FALSE(AnyOverlap());
}

TEST_F(Placement, AtWorkThePlacerObeysItsOwnMenu) {
  PlaceTrack(Mil(1000), Mil(1000), Mil(5000), Mil(5000), KeepOutLayer);
  std::vector<Component*> parts;
  for (int i = 0; i < 12; ++i) parts.push_back(Part("U" + std::to_string(i), 2000, 2000, 14));
  ScriptDialog("GET_SAVE_AS_FILENAME", [](Dialog& dialog) {
    dialog.Type(100, TestPath("stopped.PCB"));
    dialog.Click(ButtonOk);
  });
  bool isAsked = false;
  // Command 285 returns only when its work is over, so the menu has to be used from a timer that
  // fires during it. The timer waits for the placer's own menu bar and acts once.
  const int timer = StartTimer(20, [&] {
    if (isAsked || GetMenuBarName() != "PlacerMenu") return;
    isAsked = true;
    // The answer must be ready before the commands are chosen, since the question comes up inside
    // them.
    ScriptDialog("YES_NO", ButtonYes);
    EXPECT_TRUE(ChooseMenuCommand(24));
    EXPECT_TRUE(ChooseMenuCommand(15));
  });
  StartCommand(285);
  // The callback refers to locals of the test, so the timer must not outlive them.
  StopTimer(timer);
  Settle();
  // Shows that the menu was really reached while the placer worked, without which the checks below
  // would prove little.
  EXPECT_TRUE(isAsked);
  EXPECT_FALSE(IsAutoPlacerOpen());
  EXPECT_FALSE(FileExists(TestPath("stopped.PCB")));
  for (const Component* part : parts) EXPECT_EQ(At(part), (std::vector{2000, 2000}));
}

TEST_F(Placement, WithoutAnOutlineOrPartsNothingHappens) {
  ScriptDialog("OK_STOP", ButtonOk);
  EXPECT_FALSE(RunClusterPlacer());
  Part("U1", 500, 500, 4);
  // Now there is a part but still no outline, which has to be refused as well.
  ScriptDialog("OK_STOP", ButtonOk);
  EXPECT_FALSE(RunClusterPlacer());
  // An empty list means that each of the two refusals did show its dialog.
  EXPECT_EQ(TakeUnusedScripts(), std::vector<std::string>{});
}

TEST_F(Placement, SelectedPartsComeIntoLineAndApart) {
  GetPlacementSettings().PlacementGrid = Mil(10);
  Component *const a = Part("A", 200, 200, 4), *const b = Part("B", 600, 330, 4), *const c = Part("C", 1500, 260, 4);
  // A is left out of the selection, since it is the one the others are lined up with.
  for (Component* part : {b, c}) SelectPrimitive(part);
  Point(200, 200);
  RunCommand(8, 0);  // to the bottom of A
  EXPECT_EQ(At(b), (std::vector{600, 200}));
  EXPECT_EQ(At(c), (std::vector{1500, 200}));
  SelectPrimitive(a);
  StartCommand(21);
  // Halfway between 200 and 1500 is 850: the outer two stay and the middle one moves.
  EXPECT_EQ(At(b), (std::vector{850, 200}));
  StartCommand(18);
  // Each step widens both gaps by the 10 mil grid: B moves by 10 and C by 20, while A stays.
  EXPECT_EQ(At(b), (std::vector{860, 200}));
  EXPECT_EQ(At(c), (std::vector{1520, 200}));
  // Two hundred steps of 10 mil are far more than the gaps of 660 mil, so the command has to stop
  // by itself once the parts are close.
  for (int i = 0; i < 200; ++i) StartCommand(16);
  EXPECT_FALSE(AnyOverlap());
  EXPECT_LT(c->X, Mil(700));
  StartCommand(99);
}

TEST_F(Placement, ShovedPartsLieOnNothing) {
  // The way of C1 leads to where U2 goes; on the right stands a locked part.
  Component *const centre = Part("U1", 500, 500, 14), *const locked = Part("J1", 1250, 500, 8);
  // The locked part limits the room on the right: it may neither move nor be covered.
  locked->Unlocked = false;
  Part("U2", 500, 600, 14);
  Part("C1", 600, 850, 2);
  // The command works on the part under the pointer, which stays while others make way.
  Point(500, 500);
  RunCommand(507);
  EXPECT_EQ(At(centre), (std::vector{500, 500}));
  EXPECT_EQ(At(locked), (std::vector{1250, 500}));
  EXPECT_FALSE(AnyOverlap());
}

TEST_F(Placement, PartsAreNotShovedOverTheEdgeOfTheBoardArea) {
  Part("U1", 500, 250, 14);
  // Its lower pad is only 100 mil above zero, so there is little room to push it downwards.
  Part("C1", 800, 100, 2);
  Point(500, 250);
  RunCommand(507);
  EXPECT_FALSE(AnyOverlap());
}

TEST_F(Placement, WhatLiesBehindAPartIsNotShoved) {
  Component *const front = FlatPart("C1", TopLayer, 200), *const behind = FlatPart("C2", BottomLayer, 200);
  for (Component* part : {front, behind}) {
    // Without holes neither part reaches through to the other side.
    for (Pad* pad = part->Pads; pad; pad = NextPad(pad)) pad->HoleSize = 0;
    MoveComponentTo(part, Mil(500), Mil(500));
  }
  Point(600, 500);
  RunCommand(507);
  // Both were put on the same spot, so equal places mean that neither was pushed.
  EXPECT_EQ(At(behind), At(front));
}

TEST_F(Placement, ThePlacerIsDoneOnlyAtItsEnd) {
  PlaceTrack(Mil(1000), Mil(1000), Mil(5000), Mil(5000), KeepOutLayer);
  for (int i = 0; i < 3; ++i) Part("U" + std::to_string(i), 2000, 2000, 4);
  StatisticalPlacer placer;
  ASSERT_TRUE(placer.Build());
  double done = 0;
  // The callback asks to go on while Done is below 1. Were 1 reported too early, the run would be
  // told to stop before its end. The tiny allowance is for rounding, as progress must not fall
  // back.
  EXPECT_TRUE(placer.Run([&] {
    EXPECT_GE(placer.Done(), done - 1e-9);
    done = placer.Done();
    return done < 1;
  }));
  EXPECT_EQ(placer.Done(), 1);
}

TEST_F(Placement, AFileOfPlacesPutsScatteredPartsBack) {
  // Places in the file are counted from the origin, so writing and reading have to agree on this
  // shift.
  SetOrigin(Mil(100), Mil(100));
  // Equal names, with a blank, cut in the plain form.
  Component *const a = Part("CONNECTOR 1", 200, 200, 4), *const b = Part("CONNECTOR 1", 900, 330, 2);
  // One part is flipped and turned by 90 degrees, so that side and angle have to survive the file
  // too.
  FlipComponentAboutReference(b);
  RotateComponentBy(b, 90, b->X, b->Y, false);
  std::vector<std::vector<WorldPoint>> before;
  const auto pads = [](Component* part) {
    std::vector<WorldPoint> places;
    for (const Pad* pad = part->Pads; pad; pad = NextPad(pad)) places.push_back({pad->X, pad->Y});
    return places;
  };
  // Taken before the first file is written; each of the three forms has to lead back to exactly
  // these pads.
  const auto padsA = pads(a), padsB = pads(b);
  enum { Plain, Quoted, FromSpreadsheet };
  for (const int form : {Plain, Quoted, FromSpreadsheet}) {
    const std::string name = TestPath("places.PIK");
    TextFile file;
    file.Create(name);
    ReportFile report(file, form != Plain);
    WritePickAndPlaceBody(report);
    file.Close();
    // Without quotes and with semicolons for commas, the quoted form looks as a spreadsheet may
    // save it.
    if (form == FromSpreadsheet) {
      std::string text = ReadBytes(name);
      std::erase(text, '"');
      std::ranges::replace(text, ',', ';');
      WriteWholeFile(name, text);
    }
    // Place, angle and side are all spoilt, so the file has to restore each of them.
    for (Component* part : {a, b}) {
      MoveComponentTo(part, Mil(1500), Mil(900));
      RotateComponentBy(part, 180, part->X, part->Y, false);
      FlipComponentAboutReference(part);
    }
    ScriptDialog("FILE_OPEN", [&](Dialog& dialog) {
      dialog.Type(100, name);
      dialog.Click(ButtonOk);
    });
    // Both parts bear the same name, so only their order in the file can tell them apart, and the
    // user is told so.
    ScriptDialog("OK_INFO", [](Dialog& dialog) {
      EXPECT_EQ(dialog.GetText(101), "Names of several components, placed in the order of the file : 1\r  CONNECTOR 1");
      dialog.Click(ButtonOk);
    });
    StartCommand(238);
    EXPECT_EQ(pads(a), padsA) << form;
    EXPECT_EQ(pads(b), padsB) << form;
  }
}

TEST_F(Placement, LongNamesInAFileOfPlacesMeanTheirOwnParts) {
  // The first two names differ only in their eleventh character, which a reader that cuts them at
  // ten would miss.
  Component* const parts[] = {Part("LED_STATUS1", 200, 200, 2), Part("LED_STATUS2", 900, 330, 2),
                              Part("R1", 500, 500, 2), Part("CONNECTOR_OF_POWER", 1200, 1200, 2)};
  const auto places = [&] {
    std::vector<WorldPoint> all;
    for (const Component* part : parts) all.push_back({part->X, part->Y});
    return all;
  };
  const std::vector<WorldPoint> before = places();
  const std::string name = TestPath("places.PIK");
  TextFile file;
  file.Create(name);
  ReportFile report(file, false);
  WritePickAndPlaceBody(report);
  file.Close();
  const auto load = [&] {
    // Sorting the list by X changes its order after the file was written, so parts must be matched
    // by name and not by position in the list.
    SetFirstComponent(SortList(FirstComponent(), [](const Component* a, const Component* b) { return a->X > b->X; }));
    for (Component* part : parts) MoveComponentTo(part, Mil(1500), Mil(900));
    ScriptDialog("FILE_OPEN", [&](Dialog& dialog) {
      dialog.Type(100, name);
      dialog.Click(ButtonOk);
    });
    StartCommand(238);
  };
  load();
  EXPECT_EQ(places(), before);

  // As files had it when designators were cut to 10 characters.
  std::string old = "Designator Pattern Mid X Mid Y Ref X Ref Y Pad X Pad Y TB Rotation\r\n\r\n";
  // The short name is filled up with blanks to ten characters, which the reader has to drop.
  for (const char* part : {"LED_STATUS", "LED_STATUS", "R1        ", "CONNECTOR_"})
    old += std::string(part) + " AXIAL 0mil 0mil 700mil 600mil 0mil 0mil T 0.000\r\n";
  WriteWholeFile(name, old);
  ScriptDialog("OK_INFO", [](Dialog& dialog) {
    EXPECT_EQ(dialog.GetText(101),
              "Names that are short for several components, left where they are : 1\r  LED_STATUS");
    dialog.Click(ButtonOk);
  });
  load();
  // LED_STATUS fits two parts, so both stay where they were scattered. CONNECTOR_ fits only one
  // and is placed like R1.
  const WorldPoint left{Mil(1500), Mil(900)}, placed{Mil(700), Mil(600)};
  EXPECT_EQ(places(), (std::vector{left, left, placed, placed}));
}

TEST_F(Placement, AFileOfPlacesNamesWhatItLeavesOut) {
  Component *const moved = Part("U1", 200, 200, 4), *const locked = Part("U2", 900, 330, 2);
  LockPrimitive(locked);
  // By line: 4 holds only an empty field, 5 is good, 6 names the locked part, 7 a part not on the
  // board, 8 has letters for zeros in "5oomil", and 10 ends too early. Blank lines count, or the
  // numbers reported below would be others.
  const std::string places =
      "Places of a board\n\nDesignator,Pattern,Mid X,Mid Y,Ref X,Ref Y,Pad X,Pad Y,Layer,Rotation\n\"\"\n"
      "U1,P,0,0,500mil,700mil,0,0,T,0\nU2,P,0,0,500mil,700mil,0,0,T,0\nU7,P,0,0,500mil,700mil,0,0,T,0\n"
      "U3,P,0,0,5oomil,700mil,0,0,T,0\n\nU4,P,0,0,500\n";
  const auto open = [](Dialog& dialog) {
    dialog.Type(100, TestPath("places.PIK"));
    dialog.Click(ButtonOk);
  };
  WriteWholeFile(TestPath("places.PIK"), places + "U1,P,0,0,900mil,700mil,0,0,T,9");
  ScriptDialog("FILE_OPEN", open);
  ScriptDialog("YES_NO", ButtonNo);  // it may have been 90 degrees
  ScriptDialog("OK_STOP", [](Dialog& dialog) {
    EXPECT_NE(dialog.GetText(101).find("Breaks Off in Line 11"), std::string::npos) << dialog.GetText(101);
    dialog.Click(ButtonOk);
  });
  StartCommand(238);
  EXPECT_EQ(moved->X, Mil(200));
  // One line with neither heading nor line end is accepted once the question is answered with Yes.
  WriteWholeFile(TestPath("places.PIK"), "U1,P,0,0,900mil,700mil,0,0,T,0");  // by hand
  ScriptDialog("FILE_OPEN", open);
  ScriptDialog("YES_NO", ButtonYes);
  StartCommand(238);
  EXPECT_EQ(moved->X, GetOriginX() + Mil(900));
  WriteWholeFile(TestPath("places.PIK"), places);
  ScriptDialog("FILE_OPEN", open);
  ScriptDialog("OK_INFO", [](Dialog& dialog) {
    EXPECT_EQ(dialog.GetText(101),
              "Locked components, left where they are : 1\r  U2\rComponents that the board does not have : 1\r  U7\r"
              "Lines that could not be read : 2\r  8, 10");
    dialog.Click(ButtonOk);
  });
  StartCommand(238);
  // The good line is carried out in spite of the others, and the dialog lists those by reason.
  EXPECT_EQ(moved->X, GetOriginX() + Mil(500));
}

}  // namespace
}  // namespace kdx
