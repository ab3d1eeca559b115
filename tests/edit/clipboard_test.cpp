// clipboard_test.cpp: copying, cutting, pasting and moving selections with clicks and keys, also between boards.
#include "edit/clipboard.h"

#include <gtest/gtest.h>

#include <map>
#include <set>

#include "app/file_commands.h"
#include "boarddb/arc.h"
#include "boarddb/connection.h"
#include "boarddb/flags.h"
#include "boarddb/lookups.h"
#include "boarddb/polygon.h"
#include "platform/dialog.h"
#include "support/editing.h"
#include "view/layer_steps.h"

namespace kdx {
namespace {

using Pieces = std::vector<std::string>;

// Places small circuits, selects them, copies or cuts them at a reference point, and compares the
// board after pasting, moving, mirroring, arraying or clearing. Clicks and keys are queued as
// steps, so Point and Key come ahead of the command that consumes them, and dialogs are scripted
// in advance as well. Without turning or shifting, a copy lands at the paste point plus its old
// offset from the reference point, which is how many expected coordinates are worked out. Several
// tests also follow the nets, whose pins and connections have to be right again after a paste.
struct Clipboard : Editing {
  // The box is computed last, because it has to take in the track that the part has just been
  // given.
  Component* PlacePart(const char* name, int xMil, int yMil) {
    Component* part = NameComponent(PlaceComponent(Mil(xMil), Mil(yMil), 2), name);
    part->Layer = TopLayer;
    PlaceTrackOf(part, xMil, yMil);
    ComputeComponentBox(part);
    return part;
  }
  void PlaceTrackOf(Component* part, int xMil, int yMil) {
    Track image;
    image.X1 = Mil(xMil);
    image.X2 = Mil(xMil + 100);
    image.Y1 = image.Y2 = Mil(yMil - 50);
    image.Width = Mil(10);
    image.Layer = TopOverlayLayer;
    AddOwnedTrack(NewTrack(image), part);
  }
  void SelectAll() { StartCommand(34); }
  // The point becomes the reference that a later paste puts at the clicked place. Callers pass 30
  // instead of 29 to cut.
  void Copy(int xMil, int yMil, int command = 29) {
    Point(xMil, yMil);
    RunCommand(command, 0);
  }
  // Sorted as text, so that comparisons do not depend on the order of the component list.
  static Pieces Designators() {
    Pieces found;
    ForEachComponent([&](Component* component) { found.push_back(GetComponentDesignatorText(component)); });
    std::sort(found.begin(), found.end());
    return found;
  }
  // Vias are not counted, and ForEachPad does not visit the pads of parts: a pasted track, via and
  // part with selected pads give 2.
  static int CountSelected() {
    int count = 0;
    const auto add = [&](PrimitiveHeader* primitive) { count += IsPrimitiveSelected(primitive); };
    ForEachTrack(add);
    ForEachPad(add);
    ForEachComponent(add);
    return count;
  }
};

TEST_F(Clipboard, CopiesArePlacedMirroredAndTurnedAndBecomeTheSelection) {
  PlaceTrack(Mil(100), Mil(100), Mil(300), Mil(100));
  PlaceVia(Mil(300), Mil(100));
  PlacePart("R5", 200, 300);
  SelectAll();
  Copy(100, 100);
  // Three X and one Y leave one mirroring each way, which is half a turn, and Space adds a
  // quarter. The track's far end, 200 mil right of the reference, goes to 200 left and then to 200
  // below, so it lands at 1000,300. The part's offset 100,200 becomes -100,-200 and then 200,-100,
  // which gives 1200,400.
  Key('X');
  Key('X');
  Key('Y');
  Key('X');  // turned by 180 degrees
  Key(KeySpace);
  Point(1000, 500);
  RunOneAct(39, 0);
  EXPECT_EQ(Copper(), (Pieces{"track 1 100,100 300,100", "track 1 1000,300 1000,500", "via 1000,300", "via 300,100"}));
  EXPECT_EQ(Designators(), (Pieces{"R1", "R5"}));
  EXPECT_EQ(CountSelected(), 2);
  Component* const copy = FindComponentByExactDesignator("R1");
  EXPECT_TRUE(IsPrimitiveSelected(copy->Pads) && copy->X == Mil(1200) && copy->Y == Mil(400))
      << copy->X << "," << copy->Y;

  // With duplicates allowed the copy keeps R5, where the first paste had to take the free name R1.
  // The earlier copies must lose their selection, or the count would exceed 2.
  Options->DuplicateDesignatorsAllowed = true;
  Options->DeselectBeforeSelecting = true;  // without a record
  Point(1000, 1200);
  RunCommand(39, 0);
  EXPECT_EQ(CountSelected(), 2);
  EXPECT_EQ(Designators(), (Pieces{"R1", "R5", "R5"}));
}

TEST_F(Clipboard, PinsOfPastedPartsAreOnTheirNetsAndOpen) {
  Component *const r1 = PlacePart("R1", 200, 300), *const r2 = PlacePart("R2", 600, 300);
  // Only the first pad of each part is on the net. Pasting both parts makes four pins, which take
  // three open connections to join.
  Net* const net = PlaceNet("CLOCK", {r1->Pads, r2->Pads});
  SelectAll();
  Copy(200, 300);
  Point(1000, 600);
  RunOneAct(39, 0);
  const Component* const copy = FindComponentByExactDesignator("R3");
  ASSERT_TRUE(copy);
  EXPECT_EQ(GetNodeNet(FindNodeOfPad(copy->Pads)), net);
  EXPECT_EQ(CountList(net->Connections), 3);
}

TEST_F(Clipboard, WhatIsCutAndPastedIsOnItsNetsAgain) {
  Component *const r1 = PlacePart("R1", 200, 300), *const r2 = PlacePart("R2", 600, 300);
  SetNetTrackWidth(PlaceNet("CLOCK", {r1->Pads, r2->Pads}), Mil(25));
  // In the first pass R2 stays behind with a single pin, which is too few to keep the net; in the
  // second both parts are cut. Either way CLOCK is gone before the paste, so its track width of 25
  // mil has to come back from the clipboard.
  for (const bool both : {false, true}) {
    SelectAll();
    if (!both) DeselectComponentWithMembers(r2);
    // The selection was changed directly and not by a command, so it is brought up to date before
    // the cut.
    RefreshCommand();
    Copy(200, 300, 30);
    EXPECT_FALSE(BoardHasNets());
    Point(1000, 600);
    RunOneAct(39, 0);
    Net* const net = FindNetByName("CLOCK");
    ASSERT_TRUE(net);
    EXPECT_EQ(net->TrackWidth, Mil(25));
    EXPECT_EQ(CountList(net->Nodes), 2);
    EXPECT_EQ(CountList(net->Connections), 1);
  }
}

// What is left of a net that has gone is anybody's copper, until the net comes back with one of its parts.
TEST_F(Clipboard, CopperIsThatOfItsNetAgainWhenThatIsPasted) {
  Component *const r1 = PlacePart("R1", 200, 300), *const r2 = PlacePart("R2", 600, 300);
  Component *const r3 = PlacePart("R3", 200, 800), *const r4 = PlacePart("R4", 600, 800);
  Net *const clock = PlaceNet("CLOCK", {r1->Pads, r2->Pads}), *const other = PlaceNet("DATA", {r3->Pads, r4->Pads});
  // The track belongs to CLOCK but runs over the first pads of R3 and R4, at 200,800 and 600,800.
  // It cannot route DATA while it has another net.
  SetNet(PlaceTrack(Mil(200), Mil(800), Mil(700), Mil(800)), clock);
  SelectComponentWithMembers(r1);
  RefreshCommand();
  Copy(200, 300, 30);
  // Cutting R1 leaves CLOCK one pin, so the net goes and its track has no net. DATA then counts as
  // routed by it. The paste brings back the same Net object and gives it the track again, which
  // opens DATA once more.
  EXPECT_FALSE(IsLinked(clock));
  EXPECT_TRUE(IsConnectionRouted(other->Connections));
  Point(1000, 300);
  RunOneAct(39, 0);
  EXPECT_TRUE(IsLinked(clock));
  EXPECT_FALSE(IsConnectionRouted(other->Connections));
}

TEST_F(Clipboard, NetsThatAreCalledAfterAPartDoNotMeetThoseOfAnotherBoard) {
  const auto placeCircuit = [&] {
    Component *const d2 = PlacePart("D2", 200, 300), *const r1 = PlacePart("R1", 600, 300);
    PlaceNet("Net-(D2-Pad1)", {d2->Pads, r1->Pads});
    PlaceNet("LED2_ON", {NextPad(d2->Pads), NextPad(r1->Pads)});
    Component* const j1 = PlacePart("J1", 1000, 300);
    PlaceNet("J1_2", {j1->Pads, NextPad(j1->Pads)});
    Component* const j7 = PlacePart("J7", 1000, 400);
    PlaceNet("J1_2_2", {j7->Pads, NextPad(j7->Pads)});  // as one is called that was pasted before
  };
  placeCircuit();
  SelectAll();
  Copy(200, 300);
  SetBoardFileName("Another.PCB");
  Point(200, 600);
  RunOneAct(39, 0);
  EXPECT_EQ(CountList(FindNetByName("Net-(D2-Pad1)")->Nodes), 4) << "it is the same board after Save As";
  StartCommand(110);
  Settle();
  // The fixture still holds the window of the first board. Clicks would go there unless the new
  // board's window is looked up and given the same view and grid.
  window = BoardWindow::Find(CurrentBoard->Window);
  ZoomToArea(0, 0, Mil(2000), Mil(1500));
  SetSnapGrid(Mil(50));
  placeCircuit();
  RefreshCommand();
  for (const int y : {600, 900}) {
    Point(200, y);
    RunOneAct(39, 0);
  }
  std::map<std::string, int> pins;
  for (Net* net = FirstNet(); net; AdvanceNet(net)) pins[net->Name] = CountList(net->Nodes);
  // LED2_ON is not called after a part here, so both pastes join it: 2 + 2 + 2 pins. Names made
  // from a part get the next free suffix on the other board: J1_2 finds _2 taken and becomes
  // J1_2_3 and J1_2_4, while J1_2_2 becomes J1_2_2_2 and J1_2_2_3.
  EXPECT_EQ(pins, (std::map<std::string, int>{{"LED2_ON", 6},
                                              {"J1_2", 2},
                                              {"J1_2_2", 2},
                                              {"J1_2_2_2", 2},
                                              {"J1_2_2_3", 2},
                                              {"J1_2_3", 2},
                                              {"J1_2_4", 2},
                                              {"Net-(D2-Pad1)", 2},
                                              {"Net-(D2-Pad1)_2", 2},
                                              {"Net-(D2-Pad1)_3", 2}}));
}

TEST_F(Clipboard, PadsStayOnAPlaneThatNetsShare) {
  Net *const a = PlaceNet("A", {}), *const b = PlaceNet("B", {});
  for (Net* const net : {a, b}) {
    Pad* const pad = PlacePad(Mil(net == a ? 200 : 400), Mil(300));
    SetNet(pad, net);
    SetNetPlaneLayer(net, FirstPlaneLayer);
    SetPadPlaneConnection(pad, 2);
  }
  SelectAll();
  Copy(200, 300);
  // Placed after copying, so it is not in the clipboard. The copies land at 200,800 and 400,800,
  // B's inside this area and A's outside, and both have to keep their plane connection.
  SetNet(PlacePolygon({Mil(300), 0, Mil(700), Mil(1400)}, FirstPlaneLayer), b);
  Point(200, 800);
  RunOneAct(39, 0);
  ForEachPad([](Pad* pad) { EXPECT_EQ(pad->PlaneConnection, 2) << pad->Net->Name; });
}

TEST_F(Clipboard, ItOutlivesItsBoardAndItsNetsAreThoseOfTheNewOne) {
  Track* const track = PlaceTrack(Mil(100), Mil(100), Mil(300), Mil(100));
  Pad* const pads[] = {PlacePad(Mil(100), Mil(100)), PlacePad(Mil(300), Mil(100))};
  Component* const part = PlacePart("U1", 500, 300);
  SetNet(track, PlaceNet("GND", {pads[0], pads[1], part->Pads}));
  Track* const other = PlaceTrack(Mil(100), Mil(200), Mil(300), Mil(200));
  SetNet(other, PlaceNet("OLD", {}));
  Polygon* const polygon = PlacePolygon({Mil(50), Mil(50), Mil(400), Mil(300)}, TopLayer);
  // The arc is taken off the board's own list and stays reachable through the polygon alone, so a
  // copy of the polygon has to bring its corner arcs along.
  polygon->CornerArcs[2] = PlaceArc(Mil(200), Mil(200), Mil(10), 0, 90, Mil(1));
  RemoveArc(polygon->CornerArcs[2]);
  other->Polygon = polygon;
  PlaceFill({Mil(50), Mil(50), Mil(80), Mil(80)}, TopLayer + 1);
  SetPadPlaneConnection(pads[0], 1);
  SetPadPlaneConnection(pads[1], 4);
  SelectAll();
  ScriptDialog("YES_NO", ButtonYes);  // a fill lies on a layer that is not shown
  Copy(100, 100);

  Board* const first = CurrentBoard;
  StartCommand(110);
  Settle();
  // No answer to a question about saving is scripted, so the board is marked unmodified before it
  // is closed. From here on the pointers to its primitives must not be used.
  first->Modified = false;
  BoardWindow::Find(first->Window)->Close();
  Settle();
  ASSERT_EQ(OpenBoardList.size(), 1u);
  window = BoardWindow::Find(CurrentBoard->Window);
  ZoomToArea(0, 0, Mil(2000), Mil(1500));
  SetSnapGrid(Mil(50));
  // The pasted copper has to find this net by its name. There is no OLD on this board, so the copy
  // of that track ends up without a net.
  Net* const ground = PlaceNet("GND", {});
  SetNetPlaneLayer(ground, FirstPlaneLayer + 1);
  SetNetPlaneStyle(ground, 1);
  SetNetPlaneLayer(PlaceNet("VCC", {}), FirstPlaneLayer);
  EXPECT_FALSE(IsLayerVisible(TopLayer + 1));
  // Plain paste keeps the layers of the copies whatever the current layer is: the polygon is
  // looked for on TopLayer below.
  SetCurrentLayer(BottomLayer);
  for (const int y : {500, 1000}) {
    Point(100, y);
    RunOneAct(39, 0);
    for (const int layer : {1, 2}) {
      EXPECT_EQ(IsLayerVisible(layer), y == 500) << "shown when it comes into use, and not again";
      // Hidden again so that the second paste can show that a layer already in use is left as the
      // user set it.
      HideLayer(layer);
    }
  }
  int grounded = 0, poured = 0;
  // Taken after both pastes, and the newest polygon comes first in the list. Each paste pours its
  // own polygon, so just one of the two poured tracks may point to this one.
  const Polygon* newest = FirstLayerPolygon(TopLayer);
  ForEachTrack([&](Track* copy) {
    grounded += copy->Net == ground;
    poured += copy->Polygon && copy->Polygon == newest;
    EXPECT_TRUE(copy->Net == ground || !copy->Net);
    EXPECT_EQ(copy->Connection, nullptr);
  });
  ForEachPad([](Pad* pad) { EXPECT_EQ(pad->PlaneConnection, pad->X == Mil(100) ? 0 : 4) << "this plane is VCC's"; });
  ForEachComponent([](Component* copy) { EXPECT_EQ(copy->Pads->PlaneConnection, 4) << "as all pins of GND here"; });
  EXPECT_EQ(grounded, 2);
  EXPECT_EQ(poured, 1);
  ASSERT_NE(newest, nullptr);
  // The corner was 100 mil above the reference point, and the second paste was at 1000.
  EXPECT_EQ(newest->CornerArcs[2]->Y, Mil(1100));
  EXPECT_TRUE(IsPrimitiveSelected(newest)) << "or moving the selection would part it from its copper";
}

TEST_F(Clipboard, CutTakesAwayWhatWasCopiedAndEscapeKeepsIt) {
  Track* const track = PlaceTrack(Mil(100), Mil(100), Mil(300), Mil(100));
  Component *const r1 = PlacePart("R1", 200, 300), *const r2 = PlacePart("R2", 600, 300);
  PlaceNet("CLOCK", {r1->Pads, r2->Pads});
  Connection* const connection = FirstNetConnection(FirstNet());
  // Leaves an open end at 400,300, which is a free pad that belongs to the connection.
  MoveConnectionEndTo(Mil(400), Mil(300), TopLayer, FirstNet(), connection, true);  // partly routed
  SetTrackConnection(track, connection);
  RefreshCommand();
  SelectAll();
  DeselectComponentWithMembers(r2);
  RefreshCommand();
  // No point is queued here, so the command ends without a cut and the track has to stay.
  RunOneAct(30, 1);
  EXPECT_TRUE(IsLinked(track));
  Point(100, 100);
  RunOneAct(30, 0);
  EXPECT_FALSE(IsLinked(track) || IsLinked(r1));
  EXPECT_TRUE(IsLinked(r2));
  int pads = 0;
  // R2 is still on the board, but its pads are not visited here, so the open end is the one pad
  // that could be counted.
  ForEachPad([&](Pad*) { ++pads; });
  EXPECT_EQ(pads, 0) << "the open end went with its connection";
  EXPECT_TRUE(ClipboardHasData());
  ScriptDialog("OK_STOP", ButtonOk);
  RunCommand(29, 0);  // nothing is selected any more: this is said at once
  EXPECT_FALSE(ClipboardHasData());
  // Nothing is queued and no dialog is scripted, so with an empty clipboard the command has to end
  // by itself.
  RunOneAct(39, 0);
}

TEST_F(Clipboard, ClearTakesAPolygonWithAllOfItsCopperOrNoneOfIt) {
  Polygon* const polygon = PlacePolygon({Mil(100), Mil(100), Mil(900), Mil(900)}, TopLayer);
  // Three pieces, at 200, 300 and 400. Selecting one of them must not clear it, so after the first
  // clear the via is gone and all three remain.
  for (int y = 200; y < 500; y += 100) PlaceTrack(Mil(100), Mil(y), Mil(900), Mil(y))->Polygon = polygon;
  Via* const via = PlaceVia(Mil(300), Mil(300));
  SelectPrimitive(via);
  SelectPrimitive(FirstLayerTrack(TopLayer));
  RefreshCommand();
  RunOneAct(36, 0);
  EXPECT_FALSE(IsLinked(via));
  EXPECT_EQ(Copper().size(), 3u);
  SelectPrimitive(polygon);
  RunOneAct(36, 0);
  EXPECT_EQ(Copper().size(), 0u);
}

TEST_F(Clipboard, ClearLeavesTheOpenEndsOfConnections) {
  Component *const r1 = PlacePart("R1", 200, 300), *const r2 = PlacePart("R2", 600, 300);
  PlaceNet("CLOCK", {r1->Pads, r2->Pads});
  MoveConnectionEndTo(Mil(400), Mil(300), TopLayer, FirstNet(), FirstNetConnection(FirstNet()), true);
  PlaceTrack(Mil(400), Mil(300), Mil(400), Mil(600));
  StartCommand(31);
  RefreshCommand();
  RunOneAct(36, 0);
  EXPECT_EQ(Copper(), Pieces{});
  int ends = 0;
  // The open end at 400,300 belongs to its connection and is not selected, although the cleared
  // track began on it.
  ForEachPad([&](Pad* pad) { ends += !IsPrimitiveSelected(pad); });
  EXPECT_EQ(ends, 1);
}

TEST_F(Clipboard, ArraysCountOnAlongALineAndAroundACentre) {
  Component* const part = PlacePart("U1", 100, 100);
  Pad* const pad = PlacePad(Mil(100), Mil(200));
  SetPadName(pad, "7");
  SelectAll();
  Copy(100, 100);
  Options->ArrayCount = 4;
  Options->ArraySpacingX = Mil(300);
  Point(200, 400);
  // Copies stand at 200, 500, 800 and 1100, which is the X of U5. The pad name counts on from 7 to
  // 11, and sorting as text puts 10 and 11 first.
  RunOneAct(262, 0);
  EXPECT_EQ(Designators(), (Pieces{"U1", "U2", "U3", "U4", "U5"}));
  EXPECT_EQ(FindComponentByExactDesignator("U5")->X, Mil(1100));
  Pieces names;
  ForEachPad([&](Pad* each) { names.push_back(each->Name); });
  std::sort(names.begin(), names.end());
  EXPECT_EQ(names, (Pieces{"10", "11", "7", "8", "9"}));

  Undo();
  // The fourth copy would stand at 200 + 3 * 40,000 = 120,200 mil, beyond the board. It is left
  // out and reported, and the other three are placed.
  Options->ArraySpacingX = Mil(40'000);
  ScriptDialog("OK_INFO", [](Dialog& dialog) {
    EXPECT_TRUE(dialog.GetText(101).ends_with("left out : 1")) << dialog.GetText(101);
    dialog.Click(ButtonOk);
  });
  Point(200, 400);
  RunOneAct(262, 0);
  EXPECT_EQ(Designators(), (Pieces{"U1", "U2", "U3", "U4"}));

  Undo();
  Options->ArrayCircular = true;
  Options->ArrayAngle = 90;
  // A letter makes the names count through the alphabet, so the copies of U1 are UA to UD.
  Options->ArrayTextIncrement = "A";
  for (const bool turned : {true, false}) {
    Options->ArrayRotateItems = turned;
    // First the centre, then the place of the first copy, 300 mil to its right. UB is 90 degrees
    // further on, at 1000,1000, and is itself turned only if ArrayRotateItems is set.
    Point(1000, 700);
    Point(1300, 700);
    RunOneAct(262, 0);
    EXPECT_EQ(Designators(), (Pieces{"U1", "UA", "UB", "UC", "UD"}));
    const Component* const second = FindComponentByExactDesignator("UB");
    EXPECT_TRUE(second->X == Mil(1000) && second->Y == Mil(1000)) << second->X << "," << second->Y;
    EXPECT_EQ(second->Rotation, turned ? 90 : 0);
    Undo();
  }
  EXPECT_TRUE(IsLinked(part));
}

TEST_F(Clipboard, PasteOnCurrentTurnsPartsOverAndStaysOnTheBoard) {
  PlaceTrack(Mil(100), Mil(100), Mil(300), Mil(100));
  PlaceVia(Mil(300), Mil(100));
  PlaceVia(Mil(200), Mil(100))->DrillPair = 1;
  PlacePad(Mil(100), Mil(100));
  PlacePart("U1", 100, 200);
  SelectAll();
  Copy(100, 100);
  SetCurrentLayer(BottomLayer);
  ZoomToArea(maxCoordinate - Mil(2000), maxCoordinate - Mil(1500), maxCoordinate, maxCoordinate);
  // The view ends at the limit of the coordinates, so a click this close to its right edge leaves
  // little room for copies. The size of the canvas is read when the step runs.
  steps.push_back([this] { PostClick(*window, {window->GetCanvas().Width() - 60, 60}); });
  RunOneAct(40, 0);
  const Component* const copy = FindComponentByExactDesignator("U2");
  ASSERT_NE(copy, nullptr);
  EXPECT_EQ(GetComponentLayer(copy), BottomLayer);
  EXPECT_EQ(copy->Tracks->Layer, BottomOverlayLayer);
  EXPECT_LE(copy->BoxX2, maxCoordinate);
  int onBottom = 0;
  ForEachTrackOnLayer(
      [&](Track* each) {
        ++onBottom;
        EXPECT_EQ(each->X2 - each->X1, Mil(200)) << "what doesn't fit is shifted, not bent";
      },
      BottomLayer);
  EXPECT_EQ(onBottom, 1);
  std::multiset<int> drillPairs;
  ForEachVia([&](Via* via) { drillPairs.insert(via->DrillPair); });
  // The originals keep 0 and 1. Turned over, pair 0 stays 0 and pair 1 becomes 8.
  EXPECT_EQ(drillPairs, (std::multiset<int>{0, 0, 1, 8}));
  int through = 0;
  ForEachPadOnLayer([&](Pad*) { ++through; }, MultiLayer);
  EXPECT_EQ(through, 2);
}

TEST_F(Clipboard, TracksStillEndInTheirPadsOnTheOtherSide) {
  const Component* const part = PlacePart("U1", 100, 200);
  PlaceTrack(Mil(100), Mil(200), Mil(100), Mil(400));
  SelectAll();
  Copy(100, 200);
  SetCurrentLayer(BottomLayer);
  Point(1000, 500);
  RunOneAct(40, 0);
  Pad *pad = part->Pads, *copied = FindComponentByExactDesignator("U2")->Pads;
  // Both lists are walked in step, which relies on the copy having its pads in the same order. The
  // pad found is the one the track starts in.
  for (; pad->X != Mil(100); AdvancePad(pad)) AdvancePad(copied);
  ForEachTrackOnLayer([&](Track* each) { EXPECT_EQ(each->X1, copied->X); }, BottomLayer);
}

// At odd angles pads count as larger than they are, so that the first part is shifted.
TEST_F(Clipboard, APartThatIsShiftedOntoTheBoardTakesNoOtherAlong) {
  for (const int y : {300, 100}) HideDesignator(PlacePart(y == 300 ? "R1" : "R2", 200, y));
  SelectAll();
  Copy(200, 300);
  Options->RotationStep = 45;
  Key(KeySpace);
  Point(50, 500);
  RunOneAct(39, 0);
  const Component *const shifted = FindComponentByExactDesignator("R3"), *other = FindComponentByExactDesignator("R4");
  ASSERT_TRUE(shifted && other);
  EXPECT_EQ(shifted->X, Mil(60));
  // The part lay 200 mil below the reference. Turned by 45 degrees that is 141.42 right and 141.42
  // down from 50,500. Had it shared the 10 mil shift of the first part, X would be 201.42.
  EXPECT_NEAR(other->X, Mil(191.42), 100);
  EXPECT_NEAR(other->Y, Mil(358.58), 100);
}

TEST_F(Clipboard, WhatComesTooNearIsMarked) {
  Track* const track = PlaceTrack(Mil(100), Mil(100), Mil(300), Mil(100));
  Pad* const pad = PlacePad(Mil(1000), Mil(500));
  PlaceNet("A", {pad});
  SelectPrimitive(track);
  RefreshCommand();
  Copy(100, 100);
  Point(1000, 500);
  RunOneAct(39, 0);
  EXPECT_TRUE(IsPrimitiveInError(pad));
  Undo();
  Settle();
  EXPECT_FALSE(IsPrimitiveInError(pad));
  // Undo has also made the original track the selection again, and that is what is moved here,
  // from the first point to the second.
  Point(100, 100);
  Point(1000, 500);
  RunOneAct(38, 0);
  EXPECT_TRUE(IsPrimitiveInError(pad) && IsPrimitiveInError(track));
}

TEST_F(Clipboard, AnArcIsNotPastedWithItsCentreBeyondTheBoard) {
  SelectPrimitive(PlaceArc(Mil(1300), Mil(900), Mil(1200), 175, 185, Mil(10)));
  RefreshCommand();
  Copy(100, 900);
  const auto countAfterPaste = [this] {
    Point(100, 900);
    RunCommand(39, 0);
    int arcs = 0;
    ForEachArc([&](Arc*) { ++arcs; });
    return arcs;
  };
  // Mirrored about the reference at 100, the centre would go from 1300 to -1100, so nothing is
  // pasted. The key counts for one paste only: the next one is not mirrored and fits.
  Key('X');
  EXPECT_EQ(countAfterPaste(), 1);
  EXPECT_EQ(countAfterPaste(), 2);
}

TEST_F(Clipboard, TheSelectionIsMovedMirroredAndTurned) {
  PlaceTrack(Mil(100), Mil(100), Mil(300), Mil(100));
  PlacePart("U1", 100, 200);
  RefreshCommand();
  ScriptDialog("OK_STOP", ButtonOk);
  RunCommand(38, 0);
  SelectAll();
  Point(100, 100);
  Key(KeySpace);
  Point(1000, 500);
  RunOneAct(38, 0);
  EXPECT_EQ(Copper(), Pieces{"track 1 1000,500 1000,700"});
  ScriptDialog("ENTER_UNIT", [](Dialog& dialog) {
    // Turning by -90 degrees about 1000,500 undoes the quarter turn made while moving, so the
    // track lies flat again.
    dialog.SetText(101, "-90");
    dialog.End(ButtonOk);
  });
  Point(1000, 500);
  RunOneAct(41, 0);
  EXPECT_EQ(Copper(), Pieces{"track 1 1000,500 1200,500"});
  RunOneAct(37, 0);
  RunOneAct(37, 0);
  EXPECT_EQ(Copper(), Pieces{"track 1 1000,500 1200,500"});
  ForEachTrack(
      [](Track* track) { SetShapeField(track, &Track::X1, Mil(10) + 1); });  // the middle lies between two units
  // Mirroring about a middle that had been rounded would shift the selection by a unit, which
  // shows in its extents.
  const std::optional<WorldBox> box = ComputeSelectionExtents();
  RunOneAct(37, 0);
  EXPECT_EQ(ComputeSelectionExtents(), box);
  ClearBoardModified();
  RunCommand(37, 0);
  EXPECT_TRUE(IsBoardModified());
  Arc* const flat = PlaceArc(Mil(1300), Mil(900), Mil(1200), 175, 185, Mil(10));
  SelectPrimitive(flat);
  RefreshCommand();
  RunOneAct(37, 0);
  EXPECT_EQ(flat->X, Mil(1300)) << "its centre would leave the board";
  ForEachTrack(LockPrimitive);
  ScriptDialog("OK_STOP", ButtonOk);
  RunOneAct(37, 0);
}

}  // namespace
}  // namespace kdx
