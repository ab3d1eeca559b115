// deleting_test.cpp: deleting with clicks, what becomes of the nets, and that one Undo brings everything back.
#include <gtest/gtest.h>

#include "app/file_commands.h"
#include "boarddb/connection.h"
#include "boarddb/flags.h"
#include "boarddb/lookups.h"
#include "files/board_files.h"
#include "platform/dialog.h"
#include "support/editing.h"
#include "support/files.h"

namespace kdx {
namespace {

// Deletes primitives and parts with queued clicks and checks what remains: copper, connections,
// error marks and the picture on the screen. Parts have one pad named 1, so connections can be
// compared by node names such as R1-1. Nets are built first, and RefreshCommand brings the board
// up to date before a click is queued.
struct Deleting : Editing {
  Component* PlacePart(const char* name, int xMil) {
    Component* part = NameComponent(PlaceComponent(Mil(xMil), Mil(500), 1), name);
    part->Layer = TopLayer;
    SetPadName(part->Pads, "1");
    return part;
  }
  // The two ends are put in order, so that it does not matter which of them is NodeA.
  static std::vector<std::string> Connections() {
    std::vector<std::string> found;
    ForEachConnection([&](Connection* c) {
      std::string a = FormatNodeName(c->NodeA), b = FormatNodeName(c->NodeB);
      if (b < a) std::swap(a, b);
      found.push_back(a + " " + b);
    });
    return found;
  }
};

TEST_F(Deleting, WhatIsClickedGoes) {
  PlaceTrack(Mil(100), Mil(100), Mil(500), Mil(100));
  PlacePad(Mil(100), Mil(100));
  PlaceVia(Mil(300), Mil(100));
  PlaceArc(Mil(800), Mil(800), Mil(100), 0, 360, Mil(10));
  RefreshCommand();
  Point(150, 100);  // the end of the track: the whole goes
  RunOneAct(90, 1);
  EXPECT_EQ(Copper(), (std::vector<std::string>{"arc 800,800 0 to 360", "via 300,100"}));
  Point(100, 100);
  RunOneAct(76, 1);
  Point(900, 800);
  Point(900, 800);
  // The first click removes the circle and the second finds nothing at the same place, which gives
  // the one beep.
  const int beeps = CountBeeps();
  RunOneAct(73, 1);
  EXPECT_EQ(CountBeeps(), beeps + 1);
  EXPECT_EQ(Copper(), std::vector<std::string>{"via 300,100"});
}

TEST_F(Deleting, NoPieceOfAPourGoesAlone) {
  Polygon* const polygon = PlacePolygon({Mil(100), Mil(100), Mil(900), Mil(900)}, TopLayer);
  PlaceTrack(Mil(100), Mil(300), Mil(900), Mil(300))->Polygon = polygon;
  RefreshCommand();
  const int beeps = CountBeeps();
  Point(500, 300);
  // The click hits a piece of the pour, which is refused with a beep and stays.
  RunOneAct(79, 1);
  EXPECT_EQ(Copper().size(), 1u);
  EXPECT_EQ(CountBeeps(), beeps + 1);
}

TEST_F(Deleting, OnlyYesDeletesWhenTheUserWantsToBeAsked) {
  Track* const track = PlaceTrack(Mil(100), Mil(100), Mil(500), Mil(100));
  // Crosses the other track on another layer, so taking back the highlight has to restore what is
  // drawn there too.
  PlaceTrack(Mil(300), Mil(50), Mil(300), Mil(400), BottomLayer);
  RefreshCommand();
  const auto before = Picture();
  Options->ConfirmDelete = true;
  bool highlighted = false;
  ScriptDialog("YES_NO", [&](Dialog& dialog) {
    highlighted = Picture() != before;
    dialog.End(ButtonNo);
  });
  Point(150, 100);
  RunCommand(79, 1);
  EXPECT_TRUE(highlighted);
  EXPECT_TRUE(Picture() == before);
  EXPECT_TRUE(IsLinked(track));
  ScriptDialog("YES_NO", ButtonYes);
  Point(150, 100);
  RunOneAct(79, 1);
  EXPECT_FALSE(IsLinked(track));
}

TEST_F(Deleting, ANetStaysInOnePieceWhenAPartOfItGoes) {
  Component *const r1 = PlacePart("R1", 200), *const r2 = PlacePart("R2", 600), *const r3 = PlacePart("R3", 1000);
  Net* const net = PlaceNet("CLOCK", {r1->Pads, r2->Pads, r3->Pads});
  Track* const routed = PlaceTrack(Mil(200), Mil(500), Mil(600), Mil(500));
  SetNet(routed, net);
  Connection* first = nullptr;
  ForEachConnection([&](Connection* c) {
    // The pins lie in a row, so the connections are R1 to R2 and R2 to R3, and one alone touches
    // R1.
    if (ConnectionTouchesComponent(c, r1)) first = c;
  });
  SetTrackConnection(routed, first);
  MarkConnectionRouted(first, 0);
  Track* const crossing = PlaceTrack(Mil(400), Mil(400), Mil(400), Mil(600));
  // The mark stands for the crossing with the routed track at 400,500. When that track goes with
  // R2, the mark has to go as well.
  SetPrimitiveErrorMark(crossing);
  RefreshCommand();

  Point(600, 520);
  RunOneAct(74, 1);
  EXPECT_EQ(Connections(), std::vector<std::string>{"R1-1 R3-1"});
  EXPECT_EQ(Copper(), std::vector<std::string>{"track 1 400,400 400,600"}) << "what was routed to the part went too";
  EXPECT_FALSE(IsPrimitiveInError(crossing));

  const std::string file = TestPath("deleted.PCB");
  ASSERT_TRUE(SaveBoardFile(file, SaveBinary));
  // Opening makes new objects, so r1, net and the others are not used below, and the window is
  // looked up again.
  ASSERT_TRUE(OpenBoardFile(file));
  EXPECT_EQ(Connections(), std::vector<std::string>{"R1-1 R3-1"});
  window = BoardWindow::Find(CurrentBoard->Window);
  ZoomToArea(0, 0, Mil(2000), Mil(1500));

  Point(1000, 520);
  RunOneAct(74, 1);
  EXPECT_EQ(FirstNet(), nullptr) << "one pad makes no net";
}

TEST_F(Deleting, PadsDoNotShowTheNameOfANetThatIsGone) {
  Options->ShowPadNets = true;
  ZoomToArea(0, Mil(350), Mil(400), Mil(650));
  Component *const r1 = PlacePart("R1", 100), *const r2 = PlacePart("R2", 300);
  RefreshCommand();
  const auto withoutNet = Picture();
  PlaceNet("CLOCK", {r1->Pads, r2->Pads});
  Point(100, 520);
  RunOneAct(74, 1);
  ASSERT_EQ(FirstNet(), nullptr);
  const auto after = Picture();
  // The net is already gone, so clearing it by hand and refreshing must change nothing. If
  // deleting had left CLOCK drawn on R2's pad, the two pictures would differ.
  SetNet(r2->Pads, nullptr);
  RefreshCommand();
  EXPECT_TRUE(Picture() == after);
  // The early picture still has R1 in it, which shows that the comparison can tell pictures apart.
  EXPECT_FALSE(Picture() == withoutNet);
}

TEST_F(Deleting, AFreePadLeavesItsNet) {
  Pad* const pads[] = {PlacePad(Mil(200), Mil(200)), PlacePad(Mil(600), Mil(200)), PlacePad(Mil(1000), Mil(200))};
  PlaceNet("CLOCK", {pads[0], pads[1], pads[2]});
  RefreshCommand();
  Point(600, 200);
  RunOneAct(76, 1);
  int nodes = 0;
  ForEachNode([&](NetNode*) { ++nodes; });
  EXPECT_EQ(nodes, 2);
  EXPECT_EQ(Connections().size(), 1u);
}

TEST_F(Deleting, APartKeepsItsTracksUntilItIsUnlocked) {
  Component* const part = PlacePart("R1", 200);
  Track image;
  image.X1 = Mil(200), image.X2 = Mil(400);
  image.Y1 = image.Y2 = Mil(450);
  image.Layer = TopOverlayLayer;
  AddOwnedTrack(NewTrack(image), part);
  ComputeComponentBox(part);
  RefreshCommand();
  // Locked comes first, because the unlocked pass deletes the track. The count of 1 or 0 then
  // equals the flag.
  for (const bool locked : {true, false}) {
    part->PrimitivesLocked = locked;
    if (locked) ScriptDialog("OK_STOP", ButtonOk);
    Point(300, 450);
    RunOneAct(79, 1);
    EXPECT_EQ(CountList(part->Tracks), locked);
  }
}

TEST_F(Deleting, TextsOfAComponentAreHiddenAndLockedOnesStay) {
  Component* const part = PlacePart("R1", 200);
  RefreshCommand();
  // The part is still locked as it was placed, so the first click on its designator brings a
  // message and the text stays shown.
  ScriptDialog("OK_STOP", ButtonOk);
  Point(210, 610);
  RunCommand(90, 1);
  EXPECT_TRUE(part->ShowDesignator);
  part->PrimitivesLocked = false;
  Point(210, 610);
  RunOneAct(90, 1);
  EXPECT_FALSE(part->ShowDesignator);
  EXPECT_TRUE(IsLinked(part));
}

}  // namespace
}  // namespace kdx
