// follow_copper_test.cpp: connections that follow the copper at the end of each step.
#include "netlist/follow_copper.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <array>
#include <random>
#include <set>

#include "boarddb/connection.h"
#include "boarddb/flags.h"
#include "boarddb/recorders.h"
#include "boarddb/slots.h"
#include "netlist/clearance_check.h"
#include "netlist/leaving_nets.h"
#include "netlist/netlist_start.h"
#include "netlist/plane_connections.h"
#include "netlist/unrouting.h"
#include "platform/dialog.h"
#include "platform/dialog_scripts.h"
#include "support/board_image.h"
#include "support/boards.h"
#include "support/copper_judge.h"
#include "support/random_editor.h"

namespace kdx {
namespace {

// Each test places pads and copper, makes a change inside Step and then counts with OpenLines the
// connections that still lack copper, or compares error marks or whole boards. The Record calls
// tell the end of a step what has changed. FollowAllCopper looks at everything, so it also serves
// for copper that was placed without a record.
struct FollowCopper : testing::Test {
  TestBoard test;

  void SetUp() override {
    InitNetlist();
    ForgetNetsOnOnePlane();
  }
  // A slot may hold a function that refers to a test's own variables, as RedrawBox does below, and
  // must not outlive them.
  void TearDown() override { boardSlots = {}; }

  template <typename Work>
  static void Step(Work work) {
    BeginUndoGroup("Step");
    work();
    CompleteUndoGroup();
  }
  // For use inside a step, as the record belongs to its undo group. The net is set before the
  // record is made, and null gives copper of no net.
  static void Lay(Net* net, const Pad* a, const Pad* b) {
    Track* const track = PlaceTrack(a->X, a->Y, b->X, b->Y);
    SetNet(track, net);
    RecordCreated(RecordKind::Track, track);
  }
  // On both sides, all over the pads. Each line is in pieces, of which some are missing.
  static void PourLines(Net* net) {
    for (const int layer : {TopLayer, BottomLayer})
      for (int line = 0; line < 20; ++line)
        for (int piece = 0; piece < 8; ++piece) {
          const Length across = Mil(920 + 40 * line), from = Mil(920 + 100 * piece), to = from + Mil(95 + line % 3 * 5);
          if ((line + piece) % 5) SetNet(PlaceTrack(from, across, to, across, layer, Mil(8)), net);
          if ((line * piece) % 7) SetNet(PlaceTrack(across, from, across, to, layer, Mil(8)), net);
        }
  }
  // Whether a check of the whole board finds the same errors.
  static bool AreMarksTrue() {
    const auto marked = [] {
      std::set<const PrimitiveHeader*> all;
      ForEachPrimitiveInError([&](PrimitiveHeader* primitive) { all.insert(primitive); });
      return all;
    };
    // Taken before the check, which puts its own marks in place of these. The next step therefore
    // starts from the marks of a whole check even when this comparison fails.
    const auto live = marked();
    BeginUndoGroup("Check");
    RunClearanceCheck();
    return live == marked();
  }
  // A net of n pads has n - 1 lines, so four pads without copper give 3.
  static int OpenLines(const Net* net) {
    int open = 0;
    for (const Connection* c = net->Connections; c; c = NextConnection(c)) open += !IsConnectionRouted(c);
    return open;
  }
};

TEST_F(FollowCopper, OneLineLeadsToWhatIsInOnePiece) {
  Pad* pads[4];
  for (int i = 0; i < 4; ++i) pads[i] = PlacePad(Mil(1000 + 500 * i), Mil(1000 + 300 * (i % 2)));
  Net* const net = PlaceNet("CLOCK", {pads[0], pads[1], pads[2], pads[3]});
  const BoardImage before = TakeBoardImage();
  Step([&] { Lay(nullptr, pads[0], pads[2]); });  // of no net, and no connection joins the two
  // Pads 0 and 2 are one piece now, so one of the three lines is done though none runs between
  // these two.
  EXPECT_EQ(OpenLines(net), 2);
  Step([&] { Lay(net, pads[1], pads[3]); });
  EXPECT_EQ(OpenLines(net), 1);
  const BoardImage after = TakeBoardImage();
  Undo();
  Undo();
  EXPECT_EQ(CompareBoards(before, TakeBoardImage()), "");
  Redo();
  Redo();
  EXPECT_EQ(CompareBoards(after, TakeBoardImage()), "");
}

TEST_F(FollowCopper, NoCopperLeadsToAPadOnAnOverlay) {
  Pad *const a = PlacePad(Mil(1000), Mil(1000)), *const b = PlacePad(Mil(2000), Mil(1000));
  Net* const net = PlaceNet("CLOCK", {a, b});
  Step([&] { Lay(net, a, b); });
  EXPECT_EQ(OpenLines(net), 0);
  Step([&] {
    RecordLayerChange(RecordKind::Pad, b, TopOverlayLayer, b->Layer);
    SetPadLayer(b, TopOverlayLayer);
  });
  EXPECT_EQ(OpenLines(net), 1);
}

TEST_F(FollowCopper, ARegionOfAPlaneCutsAPinOff) {
  Pad *const a = PlacePad(Mil(1000), Mil(1000)), *const b = PlacePad(Mil(2000), Mil(1000));
  for (Pad* pad : {a, b}) SetPadPlaneConnection(pad, 1);
  Net* const net = PlaceNet("GND", {a, b});
  FollowAllCopper();
  EXPECT_EQ(OpenLines(net), 0);
  // Hidden by hand, so that the test can see the step show the line again when it opens.
  HideConnection(net->Connections);
  Step([] {
    // The region holds b at 2000, 1000 but not a, so b loses the plane that joined them.
    RecordCreated(RecordKind::Polygon, PlacePolygon({Mil(1800), Mil(800), Mil(2200), Mil(1200)}, FirstPlaneLayer));
  });
  EXPECT_EQ(OpenLines(net), 1);
  EXPECT_TRUE(IsConnectionShown(net->Connections));
}

// A step may look at a net for the first time without changing its copper, as a netlist that is loaded again does.
TEST_F(FollowCopper, WhatAStepFindsJoinedStaysSo) {
  // At 10 mil apart the pads touch and are joined without a track, but the line of a new net is
  // open until the copper is looked at.
  Net* const net = PlaceNet("GND", {PlacePad(Mil(1000), Mil(1000)), PlacePad(Mil(1010), Mil(1000))});
  ASSERT_EQ(OpenLines(net), 1);
  Step(FollowAllCopper);
  EXPECT_EQ(OpenLines(net), 0);
}

// A fill for all layers is copper of its own on each of them.
TEST_F(FollowCopper, AFillOnAllLayersLeadsToNoOtherLayer) {
  Pad *const a = PlacePad(Mil(1000), Mil(1000), nullptr, TopLayer), *const b = PlacePad(Mil(2000), Mil(1000), nullptr,
                                                                                        BottomLayer);
  Net* const net = PlaceNet("GND", {a, b});
  Step([&] {
    Fill* const fill = PlaceFill({Mil(900), Mil(900), Mil(2100), Mil(1100)}, MultiLayer);
    SetNet(fill, net);
    RecordCreated(RecordKind::Fill, fill);
  });
  EXPECT_EQ(OpenLines(net), 1);
  // The via lies inside the fill and goes through both layers, so it joins the copper on top with
  // that on the bottom.
  Step([&] { RecordCreated(RecordKind::Via, PlaceVia(Mil(1500), Mil(1000))); });
  EXPECT_EQ(OpenLines(net), 0);
}

TEST_F(FollowCopper, AChangeThatBringsTwoNetsToOnePlaneWarns) {
  Pad *const a = PlacePad(Mil(1000), Mil(1000)), *const b = PlacePad(Mil(2000), Mil(1000));
  PlaceNet("A", {a});
  Net* const other = PlaceNet("B", {b});
  const auto tie = [](Pad* pad, int code) {
    RecordPlaneConnectionChange(RecordKind::Pad, pad, code, pad->PlaneConnection);
    SetPadPlaneConnection(pad, code);
  };
  Polygon* split = nullptr;
  // The cases run in order on one board and build on each other: the third makes the region that
  // the last two change and remove.
  struct {
    const char* what;
    std::function<void()> change;
    bool warns;
  } const cases[] = {
      {"one net on a plane", [&] { tie(a, 1); }, false},
      {"two nets", [&] { tie(b, 2); }, true},
      {"a region for the second",
       [&] {
         // Pad b lies inside, so its net has a part of the plane to itself and no longer meets net
         // A there.
         split = PlacePolygon({Mil(1800), Mil(800), Mil(2200), Mil(1200)}, FirstPlaneLayer);
         SetNet(split, other);
         RecordCreated(RecordKind::Polygon, split);
       },
       false},
      {"other copper", [&] { Lay(other, a, b); }, false},
      {"the region is another net's",
       [&] {
         RecordNetChange(RecordKind::Polygon, split, a->Net, other);
         SetNet(split, a->Net);
       },
       true},
      {"no region",
       [&] {
         RemovePolygon(split);
         RecordDeleted(RecordKind::Polygon, split);
       },
       true},
  };
  for (const auto& each : cases) {
    Step(each.change);
    bool warned = false;
    ScriptDialog("OK_STOP", [&](Dialog& dialog) {
      warned = true;
      dialog.Click(ButtonOk);
    });
    WarnOfNetsOnOnePlane();
    // If no dialog came, its script is still waiting and would answer in the next case.
    TakeUnusedScripts();
    EXPECT_EQ(warned, each.warns) << each.what;
  }
}

// What a step does not touch itself may follow from it, too.
TEST_F(FollowCopper, MarksAreThoseOfAWholeCheck) {
  std::vector<Pad*> pads;
  for (int i = 0; i < 5; ++i) pads.push_back(PlacePad(Mil(1000 + 500 * i), Mil(1000)));
  PlaceNet("GND", pads);
  for (Pad* pad : pads) SetPadPlaneConnection(pad, 1);
  FollowAllCopper();
  Component* const part = PlaceComponent(Mil(3000), Mil(3000), 2);
  // Holds pads 0 and 1, which stay joined to each other in it but lose the other three.
  Polygon* const region = PlacePolygon({Mil(800), Mil(800), Mil(1600), Mil(1200)}, FirstPlaneLayer);
  Step([&] { RecordCreated(RecordKind::Polygon, region); });
  EXPECT_TRUE(IsPrimitiveInError(pads[0]) && AreMarksTrue()) << "cut off";
  // Pad 0 gets back by way of the region to pad 1, this track to pad 2 and the plane from there.
  // Its mark has to go although the track doesn't touch it.
  Track* const way = PlaceTrack(pads[1]->X, pads[1]->Y, pads[2]->X, pads[2]->Y);  // of no net
  Step([&] { RecordCreated(RecordKind::Track, way); });
  EXPECT_TRUE(!IsPrimitiveInError(pads[0]) && AreMarksTrue()) << "joined";
  SetNet(region, PlaceNet("A", {part->Pads, NextPad(part->Pads)}));
  Step([&] { RecordNetChange(RecordKind::Polygon, region, region->Net, nullptr); });
  EXPECT_TRUE(IsPrimitiveInError(pads[0]) && AreMarksTrue()) << "in a region of another net";
  // These were the only pads of net A. Without them the region no longer counts as another net's,
  // so the mark on pad 0 goes although the step touches neither pad 0 nor the region.
  Step([&] { RemoveComponentFromNets(part); });
  EXPECT_TRUE(!IsPrimitiveInError(pads[0]) && AreMarksTrue()) << "which is there no more";
}

TEST_F(FollowCopper, MarksStayThoseOfAWholeCheckWhateverIsDone) {
  for (int seed = 1; seed < 4; ++seed) {
    const TestBoard board;
    RandomEditor editor(seed);
    bool isOdd = false;
    for (int step = 0; step < 70; ++step) {
      const std::string name = editor.Run(step < 20);
      CompleteUndoGroup();
      // These set marks by hand, or record moves of components as no command does.
      isOdd |= std::ranges::any_of(std::array{"flags", "grid", "move"},
                                   [&](const char* part) { return name.find(part) != name.npos; });
      if (!BoardHasNets()) continue;  // the check would only say so
      // The check has to come first in this condition: it then also runs after an odd step and
      // replaces the marks which that left, so that the next step is judged on its own.
      EXPECT_TRUE(AreMarksTrue() || isOdd) << name << ", seed " << seed << ", step " << step;
      isOdd = false;
    }
  }
}

TEST_F(FollowCopper, TheLastPadOfANetLeavesItsPlane) {
  Component *const first = PlaceComponent(Mil(1000), Mil(1000), 1), *const last =
                                                                        PlaceComponent(Mil(2000), Mil(1000), 1);
  ConnectNetToPlaneCode(PlaceNet("GND", {first->Pads, last->Pads}), 1);
  // The step also changes a pad it was not asked about: the one on last is now alone in its net
  // and loses the plane. That belongs to the same undo group, so one Undo brings it back.
  Step([&] { RemoveComponentFromNets(first); });
  EXPECT_EQ(last->Pads->PlaneConnection, 0);
  Undo();
  EXPECT_EQ(last->Pads->PlaneConnection, 1);
}

// Pads are drawn on a plane in the colour of its net, also those that a region keeps off it.
TEST_F(FollowCopper, AllPadsOfANetArePaintedWhenItGetsAPlane) {
  Pad *const a = PlacePad(Mil(1000), Mil(1000)), *const b = PlacePad(Mil(2000), Mil(1000));
  Net* const net = PlaceNet("GND", {a});
  SetNet(PlacePolygon({Mil(800), Mil(800), Mil(1200), Mil(1200)}, FirstPlaneLayer), PlaceNet("A", {b}));
  int planeWhenPainted = 0;
  boardSlots.RedrawBox = [&](const WorldBox& box) {
    if (box.X1 <= a->X && a->X <= box.X2) planeWhenPainted = net->PlaneLayer;
  };
  ScriptDialog("OK_STOP", ButtonOk);
  ConnectNetToPlaneCode(net, 1);
  EXPECT_EQ(planeWhenPainted, FirstPlaneLayer);
}

// Its file says that a net is routed where there is no copper.
TEST_F(FollowCopper, AnOpenedBoardIsLookedAtAgainAfterUndo) {
  std::vector<Pad*> pads;
  for (int i = 0; i < 4; ++i) pads.push_back(PlacePad(Mil(1000 + 500 * i), Mil(1000)));
  Net* const net = PlaceNet("CLOCK", pads);
  for (Connection* c = net->Connections; c; AdvanceConnection(c)) MarkConnectionRouted(c, 0);
  // Done twice, because Undo must also take back that the net has been looked at. Otherwise the
  // second step could trust the three lines marked as routed and not end at 2 open ones.
  for (int time = 0; time < 2; ++time) {
    Step([&] { Lay(net, pads[0], pads[1]); });
    EXPECT_EQ(OpenLines(net), 2);
    Undo();
    EXPECT_EQ(OpenLines(net), 0);
  }
}

TEST_F(FollowCopper, ATrackDraggedToNothingJoinsNothing) {
  Pad *const a = PlacePad(Mil(1000), Mil(1000)), *const b = PlacePad(Mil(2000), Mil(1000));
  Net* const net = PlaceNet("CLOCK", {a, b});
  Step([&] { Lay(net, a, b); });
  ASSERT_EQ(OpenLines(net), 0);
  Step([&] {
    ForEachTrack([](Track* track) {
      Placement before = CopyPlacement(RecordKind::Track, track);
      // Taken off the board while its end moves. The old placement is copied before that and
      // handed over afterwards, so the record covers both states.
      RemoveTrack(track);
      track->X2 = track->X1;
      AddTrack(track);
      RecordPlacement(RecordKind::Track, track, std::move(before));
    });
  });
  EXPECT_EQ(OpenLines(net), 1);
}

TEST_F(FollowCopper, LockedCopperStaysRouted) {
  Pad *const a = PlacePad(Mil(1000), Mil(1000)), *const b = PlacePad(Mil(2000), Mil(1000));
  Net* const net = PlaceNet("CLOCK", {a, b});
  Step([&] { Lay(net, a, b); });
  ForEachTrack([](Track* track) { LockPrimitive(track); });
  UnrouteNet(net);
  CompleteUndoGroup();
  EXPECT_EQ(OpenLines(net), 0);
}

// Lays, changes and deletes copper between 16 pads of two nets, at random.
struct CopperAtRandom {
  std::mt19937 random;
  std::vector<Pad*> pads;
  Net* nets[2];

  // A grid of 4 by 4 pads, 200 mil apart, about a third of them on the top layer only. Pads 0 to 9
  // are net A and 10 to 15 net B, so neighbours can belong to different nets.
  explicit CopperAtRandom(unsigned seed) : random(seed) {
    for (int i = 0; i < 16; ++i)
      pads.push_back(PlacePad(Mil(1000 + 200 * (i % 4)), Mil(1000 + 200 * (i / 4)), nullptr,
                              Below(3) ? int{MultiLayer} : int{TopLayer}));
    nets[0] = PlaceNet("A", {pads.begin(), pads.begin() + 10});
    nets[1] = PlaceNet("B", {pads.begin() + 10, pads.end()});
  }
  // The numbers of mt19937 are the same everywhere and a plain remainder keeps them so, while the
  // standard distributions differ between libraries. The limit must be above 0.
  int Below(int limit) { return int(random() % unsigned(limit)); }

  void Change() {
    std::vector<Track*> tracks;
    ForEachTrack([&](Track* track) { tracks.push_back(track); });
    Track* const track = tracks.empty() ? nullptr : tracks[Below(int(tracks.size()))];
    Pad* const pad = pads[Below(16)];
    // Cases 5 to 7 need a track, so without one only 0 to 4 are drawn. Numbers 2 to 4 lay a new
    // one.
    switch (Below(track ? 8 : 5)) {
      case 0: {
        const int code = pad->PlaneConnection ? 0 : 1;
        RecordPlaneConnectionChange(RecordKind::Pad, pad, code, pad->PlaneConnection);
        return SetPadPlaneConnection(pad, code);
      }
      case 1: {
        Via* const via = PlaceVia(Mil(950 + Below(700)), Mil(950 + Below(700)));
        SetNet(via, Below(3) ? pad->Net : nullptr);
        return RecordCreated(RecordKind::Via, via);
      }
      case 5:
      case 6: RemoveTrack(track); return RecordDeleted(RecordKind::Track, track);
      case 7: {
        Placement before = CopyPlacement(RecordKind::Track, track);
        RemoveTrack(track);
        // Moves one end sideways and the other up or down, by -100, 0 or 100 mil each, so the
        // track may tilt, shrink or leave its pads.
        track->X1 += Mil(100 * Below(3) - 100);
        track->Y2 += Mil(100 * Below(3) - 100);
        AddTrack(track);
        return RecordPlacement(RecordKind::Track, track, std::move(before));
      }
      default: {
        // A step of 1 leads to the next pad and 4 to the one in the next row. The start stays
        // below 16 - step: with 4 it is at most 11, which leads to 15, the last pad. From 9 to 10
        // the copper joins the two nets.
        const int step = Below(2) ? 1 : 4, from = Below(16 - step);
        return FollowCopper::Lay(Below(5) ? pads[from]->Net : nullptr, pads[from], pads[from + step]);
      }
    }
  }
};

// What a step needs to look at gives the same as a look at everything, on open boards and on poured ones.
TEST_F(FollowCopper, NothingIsLeftForALookAtTheWholeNet) {
  for (unsigned seed = 0; seed < 15 && !HasFailure(); ++seed) {
    const TestBoard board;
    CopperAtRandom copper(seed);
    if (seed % 8 == 0) PourLines(copper.nets[0]);
    FollowAllCopper();
    for (int step = 0; step < 40 && !HasFailure(); ++step) {
      Step([&] {
        // About half the steps make one change. The others make 1 to 12, the most being 1 + 1 *
        // 11.
        for (int changes = 1 + copper.Below(2) * copper.Below(12); changes > 0; --changes) copper.Change();
      });
      const BoardImage followed = TakeBoardImage();
      for (Net* net : copper.nets) EXPECT_TRUE(net->RoutesKnown);
      FollowAllCopper();
      ASSERT_EQ(CompareBoards(followed, TakeBoardImage()), "") << "seed " << seed << ", step " << step;
    }
  }
}

// So many pieces of all kinds that they are looked at together.
TEST_F(FollowCopper, ANetOfMuchCopperIsRoutedWhereItIsJoined) {
  for (unsigned seed = 0; seed < 3; ++seed) {
    TestBoard board;
    std::mt19937 random(seed);
    const auto below = [&](int limit) { return int(random() % unsigned(limit)); };
    const auto place = [&] { return Mil(1000 + below(3000)); };
    const auto layer = [&] { return below(9) ? TopLayer + below(3) : int{MultiLayer}; };
    PlacePolygon({Mil(1000), Mil(1000), Mil(2500), Mil(4000)}, FirstPlaneLayer);
    std::vector<Pad*> pads;
    for (int i = 0; i < 250; ++i) {
      pads.push_back(PlacePad(place(), place(), nullptr, below(4) ? int{MultiLayer} : layer()));
      if (!below(20)) SetPadPlaneConnection(pads.back(), 1);
    }
    Net *const net = PlaceNet("GND", pads), *const other = PlaceNet("VCC", {PlacePad(0, 0), PlacePad(0, Mil(500))}),
               *const gone = PlaceNet("GONE", {PlacePad(0, Mil(1000))});
    for (int i = 0; i < 900; ++i) {
      const Length x = place(), y = place(), width = Mil(below(200)), height = Mil(below(200));
      PrimitiveHeader* piece = nullptr;
      switch (below(8)) {
        case 0: piece = PlaceVia(x, y); break;
        case 1: piece = PlaceArc(x, y, width + Mil(5), below(360), below(360), Mil(10), layer()); break;
        case 2: piece = PlaceFill({x, y, x + width / 2, y + height / 2}, layer()); break;
        default: piece = PlaceTrack(x, y, x + width, y + height, layer()); break;
      }
      Net* const nets[] = {nullptr, other, gone};
      // About three in four belong to GND. The rest are of no net, of VCC or of a net that is
      // removed before the copper is looked at.
      SetNet(piece, below(4) ? net : nets[below(3)]);
    }
    RemoveNet(gone);
    FollowAllCopper();
    EXPECT_EQ(FindFalseRoutes(), std::vector<std::string>()) << "seed " << seed;
    // 250 pads give 249 lines. The two bounds make sure that the copper joined many pads and left
    // others apart, so that the judge above had both to look at.
    EXPECT_GT(OpenLines(net), 20);
    EXPECT_LT(OpenLines(net), 180);
  }
}

}  // namespace
}  // namespace kdx
