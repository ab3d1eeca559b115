// pour_test.cpp: polygons are poured clear of everything and joined to their net, and one Undo takes it all back.
#include "pour/pour.h"

#include "boarddb/connection.h"
#include "boarddb/flags.h"
#include "boarddb/pattern.h"
#include "boarddb/settings.h"
#include "boarddb/undo.h"
#include "clearance/record_shapes.h"
#include "clearance/sweeps.h"
#include "common/value_scope.h"
#include "edit/selection.h"
#include "errors.h"
#include "netlist/clearance_check.h"
#include "netlist/follow_copper.h"
#include "platform/clock.h"
#include "platform/dialog.h"
#include "support/board_image.h"
#include "support/editing.h"

namespace kdx {
namespace {

std::vector<PrimitiveHeader*> PouredCopper() {
  std::vector<PrimitiveHeader*> poured;
  const auto take = [&](auto* copper) {
    if (copper->Polygon) poured.push_back(copper);
  };
  ForEachTrack(take);
  ForEachArc(take);
  ForEachFill(take);
  return poured;
}

using PlacingPolygons = Editing;

TEST_F(PlacingPolygons, APouredPlaneKeepsClearAndIsOneStep) {
  Pad* ground = PlacePad(Mil(600), Mil(600));
  Pad* other = PlacePad(Mil(1200), Mil(900));
  PlaceNet("VCC", {other, PlacePad(Mil(1200), Mil(600))});
  PlaceNet("GND", {ground, PlacePad(Mil(1700), Mil(1200))});
  GetPolygonPourSettings().NetIndex = 1;
  GetPolygonPourSettings().Layer = TopLayer;
  for (const auto& [x, y] : {std::pair{200, 200}, {1800, 200}, {1800, 1300}, {200, 1300}, {200, 200}}) {
    Move(x, y);
    Point(x, y);
  }
  ClearBoardModified();
  RunOneAct(229, 0);
  EXPECT_TRUE(IsBoardModified());
  EXPECT_GT(PouredCopper().size(), 100u);
  EXPECT_EQ(CountErrors(), 0);
  // The check sees what is wrong, too: the same copper as another net's.
  SetNet(PouredCopper().back(), other->Net);
  EXPECT_GT(CountErrors(), 0);
}

TEST_F(PlacingPolygons, EscapeBeforeTheFirstPointPlacesNothing) {
  const BoardImage before = TakeBoardImage();
  RunCommand(229, 1);
  EXPECT_EQ(CompareBoards(before, TakeBoardImage()), "");
  EXPECT_TRUE(IsUndoStackEmpty());
}

TEST_F(PlacingPolygons, AnOutlineHasRoundCornersAndItsLastOneCanBeTakenBack) {
  PlaceNet("GND", {PlacePad(Mil(600), Mil(600)), PlacePad(Mil(1700), Mil(1200))});
  RefreshCommand();
  ScriptDialog("SETUP_BACKPLANE", [](Dialog& dialog) {
    dialog.Choose(301, "Bottom Layer");
    dialog.Choose(172, "GND");
    dialog.Click(ButtonOk);
  });
  Point(300, 300);
  Point(1000, 300);
  Key(KeySpace);  // from diagonals to arcs
  Point(1200, 500);
  Key(KeyBackspace);
  Point(1400, 700);
  Key(KeySpace);
  Point(1400, 1000);
  Point(300, 1000);
  RunOneAct(490, 1);
  const Polygon* const polygon = FirstLayerPolygon(BottomLayer);
  ASSERT_TRUE(polygon);
  EXPECT_EQ(GetNetName(polygon->Net), "GND");
  EXPECT_EQ(GetCurrentLayer(), BottomLayer);
  std::string outline;
  for (int i = 0; i <= polygon->LastVertex; ++i) {
    const Arc* const arc = polygon->CornerArcs[i];
    outline += std::to_string(polygon->Vertices[i].X / Mil(1)) + ',' + std::to_string(polygon->Vertices[i].Y / Mil(1)) +
               (arc ? " round " + std::to_string(arc->Radius / Mil(1)) : "") + ' ';
  }
  EXPECT_EQ(outline, "300,300 1000,300 1400,700 round 400 1400,1000 300,1000 300,300 ");
  EXPECT_EQ(CountErrors(), 0);
}

struct ChangingPolygons : Editing {
  const ValueScope<std::int64_t> hurried{haste, 1000};  // events come in at each step of the work
  Net* ground = nullptr;
  Polygon* polygon = nullptr;

  // A poured plane with a pad of its net on both sides of the middle and a foreign one in between.
  void SetUp() override {
    Editing::SetUp();
    PlaceNet("VCC", {PlacePad(Mil(900), Mil(700)), PlacePad(Mil(1900), Mil(1400))});
    ground = PlaceNet("GND", {PlacePad(Mil(500), Mil(700)), PlacePad(Mil(1300), Mil(700))});
    polygon = PlacePolygon({Mil(300), Mil(400), Mil(1500), Mil(1000)}, TopLayer, true);
    SetNet(polygon, ground);
    polygon->RemoveDeadCopper = polygon->PourOverSameNet = true;
    ASSERT_TRUE(PourPolygon(polygon));
    RefreshCommand();
    Settle();
  }

  static void EscapeWhilePouring() { Options->WorkInProgress ? PostKey(KeyEscape) : PostCall(EscapeWhilePouring); }

  // Where a pad stands in the polygon's way, the pointer is on plain copper.
  void Pick() {
    Move(1100, 900);
    Point(1100, 900);
  }
};

TEST_F(ChangingPolygons, RepouringIsOneStepAndCancelLeavesAllAsItWas) {
  PlaceTrack(Mil(1000), Mil(300), Mil(1000), Mil(1100), BottomLayer);
  RefreshCommand();
  const BoardImage before = TakeBoardImage();
  Pick();
  ScriptDialog("SETUP_BACKPLANE", ButtonCancel);
  RunCommand(269);
  EXPECT_EQ(CompareBoards(before, TakeBoardImage()), "");
  ExpectFreshPicture();

  Pick();
  ScriptDialog("SETUP_BACKPLANE", [](Dialog& dialog) {
    dialog.Choose(301, "Bottom Layer");
    dialog.Click(101);
    dialog.Click(ButtonOk);
  });
  RunOneAct(269);
  ASSERT_NE(FirstLayerPolygon(BottomLayer), nullptr);
  EXPECT_EQ(FirstLayerPolygon(TopLayer), nullptr);
  for (const PrimitiveHeader* copper : PouredCopper()) EXPECT_EQ(copper->Layer, BottomLayer);
  EXPECT_EQ(CountErrors(), 0);
}

TEST_F(ChangingPolygons, EachValueOfTheDialogHoldsForThePolygon) {
  std::vector<int> fields;
  const auto change = [&](int field) {
    std::string chosen, found;
    const auto show = [=](const Dialog& dialog) {
      return dialog.GetText(field) + (dialog.IsChecked(field) ? " checked" : "");
    };
    Pick();
    ScriptDialog("SETUP_BACKPLANE", [&](Dialog& dialog) {
      if (const int entries = int(dialog.GetEntries(field).size()); entries > 0)
        dialog.Choose(field, dialog.GetChoice(field) == 0 ? 15 % entries : 0);  // top and bottom, or two nets
      else if (dialog.GetText(field).ends_with("mil"))
        dialog.Type(field, "17");
      else
        dialog.Click(field);
      chosen = show(dialog);
      dialog.Click(ButtonOk);
    });
    RunCommand(269);
    SetCurrentLayer(FirstLayerPolygon(TopLayer) ? TopLayer : BottomLayer);
    Pick();
    ScriptDialog("SETUP_BACKPLANE", [&](Dialog& dialog) {
      found = show(dialog);
      dialog.End(ButtonCancel);
    });
    RunCommand(269);
    EXPECT_TRUE(found.starts_with(chosen)) << "control " << field << " says " << chosen << ", then " << found;
  };
  Pick();
  ScriptDialog("SETUP_BACKPLANE", [&](Dialog& dialog) {
    for (const char* kind : {"length", "combo", "check", "radio"})
      for (const int field : dialog.FieldsOf(kind)) fields.push_back(field);
    dialog.End(ButtonCancel);
  });
  RunCommand(269);
  EXPECT_GT(fields.size(), 10u);
  std::ranges::for_each(fields, change);
}

TEST_F(ChangingPolygons, EscapeInTheMiddleLeavesAllAsItWas) {
  // So large that pouring it anew with fine lines takes seconds, also without the sanitizers.
  for (int corner : {1, 2}) polygon->Vertices[corner].X = Mil(30000);
  for (int corner : {2, 3}) polygon->Vertices[corner].Y = Mil(30000);
  ComputePolygonBox(polygon);
  ShapeChanged(polygon);
  RefreshCommand();
  CurrentBoard->Modified = false;
  const BoardImage before = TakeBoardImage();
  Pick();
  ScriptDialog("SETUP_BACKPLANE", [](Dialog& dialog) {
    dialog.Type(407, "1 mil");
    dialog.Type(408, "1 mil");
    dialog.Click(ButtonOk);
    EscapeWhilePouring();
  });
  ScriptDialog("YES_NO", ButtonYes);
  RunCommand(269, 0);
  EXPECT_EQ(CompareBoards(before, TakeBoardImage()), "");
  EXPECT_FALSE(IsBoardModified());
  ExpectFreshPicture();
}

TEST_F(ChangingPolygons, WhatFailsLeavesTheOldCopper) {
  const BoardImage before = TakeBoardImage();
  const std::size_t pieces = PouredCopper().size();
  Polygon* changed = DuplicatePolygon(polygon);
  changed->Net = ground;
  ScriptDialog("OK_STOP", ButtonOk);  // "Out Of Memory"
  LimitRecordMemory(20);
  EXPECT_FALSE(PourPolygon(changed, polygon));
  LimitRecordMemory(-1);
  OperationAborted = false;
  EXPECT_EQ(PouredCopper().size(), pieces);
  EXPECT_EQ(CompareBoards(before, TakeBoardImage()), "");
}

TEST_F(ChangingPolygons, ItsNetIsRoutedAsFarAsItsCopperReaches) {
  FollowAllCopper();
  ASSERT_TRUE(IsConnectionRouted(ground->Connections));
  const auto pour = [](int control = 0, const char* entry = "") {
    ScriptDialog("SETUP_BACKPLANE", [=](Dialog& dialog) {
      if (control) dialog.Choose(control, entry);
      dialog.Click(ButtonOk);
    });
  };
  struct {
    const char* what;
    int command;
    std::function<void()> act;
    bool routed;
  } const cases[] = {{"poured on the other side", 269, [&] { pour(301, "Bottom Layer"); }, true},
                     {"poured for another net", 269, [&] { pour(172, "VCC"); }, false},
                     {"moved off a pad", 188,
                      [&] {
                        Move(1500, 900);
                        Point(1500, 900);
                        pour();
                      },
                      false},
                     {"deleted", 77, [] {}, false}};
  for (const auto& each : cases) {
    Pick();
    each.act();
    RunOneAct(each.command);
    EXPECT_EQ(IsConnectionRouted(ground->Connections), each.routed) << each.what;
    Undo();
    Settle();
    EXPECT_TRUE(IsConnectionRouted(ground->Connections)) << "after Undo, " << each.what;
  }
}

TEST_F(ChangingPolygons, AMovedPolygonIsPouredWhereItLies) {
  const BoardImage before = TakeBoardImage();
  Pick();
  Move(1200, 1000);
  Key(KeySpace);
  RunCommand(188);
  EXPECT_EQ(CompareBoards(before, TakeBoardImage()), "") << "Escape";

  Pick();
  Move(1200, 1000);
  Point(1200, 1000);
  ScriptDialog("SETUP_BACKPLANE", ButtonOk);
  RunOneAct(188);
  EXPECT_EQ(GetOwnBox(FirstLayerPolygon(TopLayer)), (WorldBox{Mil(400), Mil(500), Mil(1600), Mil(1100)}));
  EXPECT_EQ(CountErrors(), 0);
}

TEST_F(ChangingPolygons, WhatIsHatchedWithFillsIsPouredAnewWhenItIsTurnedAslant) {
  polygon->HatchAsFills = true;
  Polygon* const filled = PourPolygonAnew(polygon);
  ASSERT_TRUE(filled);
  SelectPolygonWithUndo(filled);
  ScriptDialog("ENTER_UNIT", [](Dialog& dialog) {
    dialog.SetText(101, "30");
    dialog.End(ButtonOk);
  });
  Point(900, 700);
  RunOneAct(41, 0);
  const Polygon* const turned = FirstLayerPolygon(TopLayer);
  EXPECT_TRUE(IsPrimitiveSelected(turned));
  EXPECT_EQ(turned->Net, ground);
  for (const PrimitiveHeader* piece : PouredCopper()) {
    const WorldBox box = GetIndexBox(piece);
    EXPECT_TRUE(box.X1 > turned->BoxX1 - Mil(10) && box.X2 < turned->BoxX2 + Mil(10) && IsPrimitiveSelected(piece));
  }
  EXPECT_EQ(CountErrors(), 0);
}

TEST_F(ChangingPolygons, TheirHatchBecomesFillsThatKeepClear) {
  SelectPolygonWithUndo(polygon);
  int vertical = 0;
  ForEachTrack([&](Track* track) { vertical += track->X1 == track->X2; });
  EXPECT_GT(vertical, 0);
  Track* const locked = PlaceTrack(Mil(1700), Mil(200), Mil(1900), Mil(200), BottomLayer);
  LockPrimitive(locked);
  SelectPrimitive(locked);
  RefreshCommand();
  RunOneAct(530, 0);
  ASSERT_NE(FirstLayerFill(BottomLayer), nullptr);
  EXPECT_TRUE(IsLocked(FirstLayerFill(BottomLayer)));
  ForEachTrack([&](Track* track) { EXPECT_TRUE(track->X1 != track->X2 && track->Y1 != track->Y2); });
  ASSERT_NE(FirstLayerFill(TopLayer), nullptr);
  EXPECT_TRUE(IsPrimitiveSelected(FirstLayerFill(TopLayer))) << "as their polygon still is";
  EXPECT_EQ(CountErrors(), 0);
  Pick();
  RunOneAct(77);
  EXPECT_EQ(FirstLayerFill(TopLayer), nullptr) << "they go with their polygon";
}

TEST_F(ChangingPolygons, TheOptionSaysWhetherCopperOfTheirNetIsCovered) {
  Track* const track = PlaceTrack(Mil(700), Mil(900), Mil(1100), Mil(900));
  SetNet(track, ground);
  for (const bool covers : {true, false}) {
    Polygon* const changed = DuplicatePolygon(polygon);
    SetNet(changed, ground);
    changed->PourOverSameNet = covers;
    ASSERT_TRUE(PourPolygon(changed, polygon));
    polygon = changed;
    const auto touches = [&](const PrimitiveHeader* copper) {
      return PrimitiveTouchesShape(copper, BuildShape(track, TopLayer));
    };
    const std::vector<PrimitiveHeader*> poured = PouredCopper();
    EXPECT_GT(poured.size(), 50u);
    EXPECT_EQ(std::ranges::any_of(poured, touches), covers);
  }
}

TEST_F(ChangingPolygons, DeletingTakesThePolygonWithItsCopperOnly) {
  SetNet(PlaceTrack(Mil(500), Mil(700), Mil(500), Mil(1200)), ground);
  RefreshCommand();
  Pick();
  RunOneAct(77);
  EXPECT_EQ(FirstLayerPolygon(TopLayer), nullptr);
  EXPECT_EQ(Copper(), std::vector<std::string>{"track 1 500,700 500,1200"});
}

TEST_F(ChangingPolygons, ACommandForAnyItemTakesThemWholeByTheirCopper) {
  const auto clickOnCopper = [] { LastClick = {Mil(1100), Mil(900)}; };
  clickOnCopper();
  ScriptDialog("SETUP_BACKPLANE", [](Dialog& dialog) {
    dialog.Choose(301, "Bottom Layer");
    dialog.Click(ButtonOk);
  });
  RunOneAct(59, 0);
  ASSERT_NE(FirstLayerPolygon(BottomLayer), nullptr);

  clickOnCopper();
  Point(1100, 850);  // from the middle of the view, where the pointer stands
  ScriptDialog("SETUP_BACKPLANE", ButtonOk);
  RunOneAct(194, 0);
  EXPECT_EQ(GetOwnBox(FirstLayerPolygon(BottomLayer)), (WorldBox{Mil(400), Mil(500), Mil(1600), Mil(1100)}));

  clickOnCopper();
  RunOneAct(87, 0);
  EXPECT_EQ(FirstLayerPolygon(BottomLayer), nullptr);
  EXPECT_EQ(Copper(), std::vector<std::string>{});
}

TEST_F(ChangingPolygons, VerticesAreEditedWithSingleKeys) {
  Pick();
  Move(900, 1000);  // a new vertex in the upper edge, drawn up
  Key(KeyInsert);
  Move(900, 1200);
  Point(900, 1200);
  Move(300, 400);  // the lower left corner goes
  Key(KeyDelete);
  Move(1500, 400);
  Key('A');
  Key(KeyEscape);
  ScriptDialog("SETUP_BACKPLANE", ButtonOk);
  RunOneAct(102);
  const Polygon* edited = FirstLayerPolygon(TopLayer);
  ASSERT_EQ(edited->LastVertex, 5);
  EXPECT_EQ(edited->Vertices[0], edited->Vertices[5]);
  EXPECT_EQ(edited->BoxY2, Mil(1200));
  int arcs = 0;
  for (int i = 1; i <= edited->LastVertex; ++i) arcs += edited->CornerArcs[i] != nullptr;
  EXPECT_EQ(arcs, 1);
  EXPECT_EQ(CountErrors(), 0);
}

// Rings run around all that is selected and nothing else, but where something is in their way.
TEST_F(PlacingPolygons, TheSelectionIsOutlined) {
  Track* wide = PlaceTrack(Mil(300), Mil(300), Mil(900), Mil(600), TopLayer, Mil(50));
  Track* below = PlaceTrack(Mil(300), Mil(800), Mil(900), Mil(800), BottomLayer);
  Pad* pad = PlacePad(Mil(920), Mil(600));
  PlaceTrack(Mil(600), Mil(900), Mil(600), Mil(830));
  Track* edge = PlaceTrack(Mil(1200), Mil(10), Mil(1500), Mil(10));
  for (PrimitiveHeader* selected : std::initializer_list<PrimitiveHeader*>{wide, below, pad, edge})
    SelectPrimitive(selected);
  RefreshCommand();
  const std::size_t before = Copper().size();
  RunOneAct(240, 0);
  EXPECT_GT(Copper().size(), before + 8);
  ForEachTrack([](Track* track) {
    EXPECT_TRUE(track->Layer == TopLayer || track->Y1 == Mil(800));
    EXPECT_GE(std::min(track->Y1, track->Y2), 0) << "beside the board";
  });
  DeselectAll();
  PlaceNet("A", {pad, PlacePad(Mil(1800), Mil(200))});
  SetNet(wide, pad->Net);
  EXPECT_EQ(CountErrors(), 0);
  SelectPrimitive(PlacePad(Mil(20), Mil(2000)));  // its outline would leave the board
  RefreshCommand();
  const std::size_t outlined = Copper().size();
  RunOneAct(240, 0);
  EXPECT_GT(Copper().size(), outlined);
  ForEachTrack([](Track* track) { EXPECT_GE(track->X1, 0); });
}

}  // namespace
}  // namespace kdx
