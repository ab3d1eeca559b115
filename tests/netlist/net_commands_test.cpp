// net_commands_test.cpp: the commands of the net menu as a person uses them.
#include <gtest/gtest.h>

#include <chrono>
#include <cmath>
#include <thread>

#include "boarddb/connection.h"
#include "boarddb/flags.h"
#include "boarddb/lookups.h"
#include "boarddb/settings.h"
#include "boarddb/statistics.h"
#include "clearance/sweeps.h"
#include "common/progress.h"
#include "edit/change_net.h"
#include "netlist/clearance_check.h"
#include "platform/dialog.h"
#include "support/editing.h"
#include "support/files.h"
#include "support/own_commands.h"

namespace kdx {
namespace {

// U1 at the left and U2 at the right, two pads each, joined by the nets A (below) and B.
struct NetCommands : Editing {
  Component *left = nullptr, *right = nullptr;
  Net *a = nullptr, *b = nullptr;

  static Component* PlacePart(const char* name, int xMil) {
    Component* part = PlaceComponent(Mil(xMil), Mil(500), 0);
    // The pad at 500 mil is named 2 and the one at 600 is named 1. The one placed last heads the
    // part's list, so Pads is pad 1, on net B, and NextPad(Pads) is pad 2, on net A.
    for (int i = 1; i <= 2; ++i) SetPadName(PlacePad(Mil(xMil), Mil(400 + 100 * i), part), std::to_string(3 - i));
    return NameComponent(part, name);
  }
  void SetUp() override {
    Editing::SetUp();
    left = PlacePart("U1", 300);
    right = PlacePart("U2", 1300);
    a = PlaceNet("A", {NextPad(left->Pads), NextPad(right->Pads)});
    b = PlaceNet("B", {left->Pads, right->Pads});
    RefreshCommand();
  }

  // Scripts are given before the command runs and are used up in order. Only the pointer is kept
  // until the dialog opens, so the text must live that long, as a literal does.
  static void Answer(const char* net) {
    ScriptDialog("ENTER_UNIT", [net](Dialog& dialog) {
      dialog.Type(101, net);
      dialog.Click(ButtonOk);
    });
  }
  static void CancelNext() { ScriptDialog("ENTER_UNIT", ButtonCancel); }

  // A routed net A: a track from pad to pad.
  Track* RouteA() {
    Track* track = PlaceTrack(Mil(300), Mil(500), Mil(1300), Mil(500));
    SetNet(track, a);
    SetTrackConnection(track, a->Connections);
    MarkConnectionRouted(a->Connections, 0);
    RefreshCommand();
    return track;
  }
};

TEST_F(NetCommands, ConnectionsAreShownAndHidden) {
  const auto shown = [&] {
    return std::string(AreNetConnectionsShown(a) ? "A" : "") + (AreNetConnectionsShown(b) ? "B" : "");
  };
  const auto run = [&](int command, const char* expected) {
    RunCommand(command);
    EXPECT_EQ(shown(), expected) << "command " << command;
    ExpectFreshPicture();
  };
  // Each call starts from what the one before has left, so the order counts: 130 hides both nets,
  // 508 shows them, 132 hides them and 510 shows them again. The later ones act on what is pointed
  // at, selected or named.
  run(130, "");
  run(508, "AB");
  run(132, "");
  run(510, "AB");
  Point(800, 500);
  run(131, "B");
  SelectPrimitive(left);
  run(511, "AB");
  run(133, "");
  DeselectPrimitive(left);
  ScriptDialog("OK_STOP", ButtonOk);  // nothing is selected
  run(511, "");
  // Halfway between the two pads of U1, so the part is picked and not a pad. As it is on both
  // nets, both are shown.
  Point(300, 550);
  run(512, "AB");
  Point(1300, 550);
  run(134, "");
  Point(1300, 550);
  run(514, "AB");
  Point(300, 550);
  run(136, "");
  // The command asks for the next net until it is cancelled, so each answer needs a cancel after
  // it.
  Answer("B");
  CancelNext();
  run(515, "B");
  Answer("B");
  CancelNext();
  run(137, "");
}

TEST_F(NetCommands, UnroutingIsOneActForEachThingPicked) {
  RouteA();
  // Each command must take off the one track of A. Undo lays it again, so that the next command
  // starts from a routed net.
  const auto run = [&](int command) {
    RunOneAct(command);
    EXPECT_EQ(Copper().size(), 0u) << "command " << command;
    EXPECT_FALSE(IsConnectionRouted(a->Connections));
    Undo();
    Settle();
  };
  run(531);
  Point(800, 500);
  run(535);
  Point(800, 500);
  run(534);
  Point(300, 550);
  run(533);
  SelectPrimitive(left);
  SelectPrimitive(right);
  run(532);
  EXPECT_TRUE(IsConnectionRouted(a->Connections));
}

TEST_F(NetCommands, CopperThatGoesOpensTheConnection) {
  // For each case, act prepares the command: it queues the clicks and, for the cut, selects the
  // track first. The move shifts the copper by 500 mil, clear of both pads.
  struct {
    const char* what;
    int command;
    std::function<void(PrimitiveHeader*)> act;
  } const cases[] = {
      {"deleted", 90, [&](PrimitiveHeader*) { Point(800, 500); }},
      {"cut", 30,
       [&](PrimitiveHeader* copper) {
         SelectPrimitive(copper);
         RefreshCommand();
         Point(800, 500);
       }},
      {"moved", 199,
       [&](PrimitiveHeader*) {
         Point(800, 500);
         Point(800, 1000);
       }},
  };
  for (const auto& each : cases) {
    Track* const track = RouteA();
    each.act(track);
    RunOneAct(each.command);
    EXPECT_FALSE(IsConnectionRouted(a->Connections)) << each.what;
    EXPECT_TRUE(IsConnectionShown(a->Connections)) << each.what;
    Undo();
    Settle();
    // Undo has brought the track back, so it is taken off here and the next RouteA starts with an
    // empty net. Clearing the stack first leaves no recorded step that refers to it.
    ClearUndoStack();
    RemoveTrack(track);
  }
}

TEST_F(NetCommands, UnroutingTakesWhatWasLaidByHand) {
  // Lays a track between each two neighbouring points, so three points give two tracks. They get
  // the net but no connection, unlike the one from RouteA.
  const auto lay = [&](std::initializer_list<WorldPoint> way, int layer) {
    for (auto to = way.begin() + 1; to != way.end(); ++to)
      SetNet(PlaceTrack(to[-1].X, to[-1].Y, to->X, to->Y, layer), a);
  };
  for (const int command : {534, 533}) {
    RouteA();
    lay({{Mil(300), Mil(500)}, {Mil(800), Mil(200)}, {Mil(1300), Mil(500)}}, BottomLayer);
    lay({{Mil(800), Mil(200)}, {Mil(800), Mil(100)}}, BottomLayer);  // leads nowhere
    RefreshCommand();
    command == 534 ? Point(800, 500) : Point(300, 550);
    RunOneAct(command);
    EXPECT_FALSE(IsConnectionRouted(a->Connections)) << command;
    // The track on top and both halves of the way below go, as they lead from pad to pad. The stub
    // from 800,200 to 800,100 joins nothing and stays.
    EXPECT_EQ(Copper(), std::vector<std::string>{"track 16 800,100 800,200"}) << command;
    ClearUndoStack();
    ForEachTrack(RemoveTrack);
  }
}

TEST_F(NetCommands, ANetGoesToAPlaneAndBack) {
  Pad* const fanout = PlacePad(Mil(800), Mil(800));  // free, and tied to another plane so far
  SetNet(fanout, a);
  SetPadPlaneConnection(fanout, 4);
  RefreshCommand();
  Answer("A");
  RunOneAct(257);
  EXPECT_TRUE(IsConnectionRouted(a->Connections));
  EXPECT_EQ(fanout->PlaneConnection, 1);
  Answer("B");
  ScriptDialog("OK_STOP", ButtonOk);  // A is there already
  RunOneAct(91);
  // The message does not keep B off the plane: its pad on U1 gets its code all the same.
  EXPECT_EQ(left->Pads->PlaneConnection, 2);
  Answer("A");
  RunOneAct(95);
  EXPECT_FALSE(IsConnectionRouted(a->Connections));
  EXPECT_EQ(fanout->PlaneConnection, 0);
  // Puts the free pad out of step with its net, which is on no plane now. The dialog must bring it
  // back in line with the pads of the parts.
  SetPadPlaneConnection(fanout, 1);
  RefreshCommand();

  for (int plane : {3, 1, 0}) {  // the same in its dialog
    ScriptDialog("CHANGE_NET", [=](Dialog& dialog) {
      dialog.Choose(182, plane);
      dialog.Click(ButtonOk);
    });
    ExpectOneAct([&] {
      // ChangeNet is called directly here and not through a command, so the test opens the undo
      // group itself.
      BeginUndoGroup("Change Net");
      ChangeNet(a);
    });
    // The choices count planes from 1, and 0 means none: choice 3 gives FirstPlaneLayer + 2,
    // choice 1 gives FirstPlaneLayer.
    EXPECT_EQ(PlaneLayerOfCode(NextPad(left->Pads)->PlaneConnection), plane ? FirstPlaneLayer + plane - 1 : 0);
    EXPECT_EQ(IsConnectionRouted(a->Connections), plane > 0);
    EXPECT_EQ(fanout->PlaneConnection, NextPad(left->Pads)->PlaneConnection);
  }
}

TEST_F(NetCommands, ANetIsChangedWhereItIsPicked) {
  Point(800, 500);
  ScriptDialog("CHANGE_NET", [](Dialog& dialog) {
    dialog.Type(101, "C");
    dialog.Click(ButtonOk);
  });
  RunOneAct(204, 1);
  EXPECT_EQ(a->Name, "C");
}

TEST_F(NetCommands, OptimizingJoinsTheNearestPads) {
  Component* near = NameComponent(PlaceComponent(Mil(500), Mil(500), 1), "U3");
  SetNet(near->Pads, a);
  // Makes the pad a member of A without a connection, so A has three pads and one connection until
  // it is optimized. AddNode is given no net, so the pad needs its net and the node its pad before
  // that call.
  NetNode* node = NewNode();
  SetNodePad(node, near->Pads);
  SetNodeComponent(node, near);
  AddNode(node);
  RefreshCommand();
  const auto run = [&](int command) {
    RunOneAct(command);
    EXPECT_EQ(CountList(a->Connections), 2) << "command " << command;
    Undo();
    Settle();
  };
  run(211);
  Answer("A");
  run(213);
  Point(500, 500);
  run(212);
  // With all lines hidden, optimizing passes the net over, and the one connection stays as it was.
  RunCommand(130);
  RunCommand(211);
  EXPECT_EQ(CountList(a->Connections), 1) << "nobody sees it";
}

// Counts tracks, pads and parts only. Vias and polygons are left out, so tests that need them ask
// for them one by one.
int CountSelected() {
  int count = 0;
  const auto add = [&](PrimitiveHeader* primitive) { count += IsPrimitiveSelected(primitive); };
  ForEachTrack(add);
  ForEachPad(add);
  ForEachOwnedPad(add);
  ForEachComponent(add);
  return count;
}

TEST_F(NetCommands, CopperIsSelectedAsFarAsPadsOrBeyond) {
  RouteA();
  // These two have no net. The first goes on from U2's pad and is reached by 139, which makes four
  // with A's track and its two pads. The second lies on the other side and has no via at 1600,500,
  // so it is never reached.
  PlaceTrack(Mil(1300), Mil(500), Mil(1600), Mil(500));
  PlaceTrack(Mil(1600), Mil(500), Mil(1600), Mil(800), BottomLayer);
  RefreshCommand();
  ClearBoardModified();
  Point(800, 500);
  RunCommand(138, 1);
  EXPECT_EQ(CountSelected(), 3);
  EXPECT_FALSE(IsBoardModified());
  Point(800, 500);
  RunOneAct(139, 1);
  EXPECT_EQ(CountSelected(), 4) << "the way leads through what is selected already";
  Options->DeselectBeforeSelecting = true;
  Point(800, 500);
  RunCommand(139, 1);
  EXPECT_EQ(CountSelected(), 4);
  ExpectFreshPicture();
  Point(800, 500);
  RunCommand(518, 1);
  EXPECT_EQ(CountSelected(), 3);
  // Without deselecting first, 518 turns the selection round: what it has just selected is picked
  // again and let go, which leaves 0.
  Options->DeselectBeforeSelecting = false;
  Point(800, 500);
  RunOneAct(518, 1);
  EXPECT_EQ(CountSelected(), 0);
  // Starts at U2's pad, which leads to the bottom layer. It is the fifth thing selected, but only
  // when hidden layers count too.
  PlaceTrack(Mil(1300), Mil(500), Mil(1300), Mil(550), BottomLayer);
  SetLayerVisible(BottomLayer, false);
  RefreshCommand();
  for (const bool visibleOnly : {true, false}) {
    const ValueScope option(RegionVisibleOnly, visibleOnly);
    DeselectAllAndRedraw();
    Point(800, 500);
    RunOneAct(139, 1);
    EXPECT_EQ(CountSelected(), visibleOnly ? 4 : 5);
  }
  Via* const buried = PlaceVia(Mil(900), Mil(900));
  buried->DrillPair = 2;
  SetNet(buried, a);
  // 518 goes by net, so it can find this via although it touches nothing. The order of the rounds
  // counts: the first finds A's track selected and lets the net go, the second selects it again,
  // and only then may the via be taken.
  for (const bool visibleOnly : {true, false}) {
    const ValueScope option(RegionVisibleOnly, visibleOnly);
    Point(800, 500);
    RunOneAct(518, 1);
    EXPECT_EQ(IsPrimitiveSelected(buried), !visibleOnly) << "none of its layers is shown";
  }
}

// Moved or deleted without it, its copper would come back with the next pour.
TEST_F(NetCommands, APolygonIsSelectedWithItsCopper) {
  Polygon* const polygon = PlacePolygon({Mil(700), Mil(450), Mil(900), Mil(550)}, TopLayer, true);
  Track* const poured = PlaceTrack(Mil(700), Mil(500), Mil(900), Mil(500));
  poured->Polygon = polygon;
  SetNet(polygon, a);
  SetNet(poured, a);
  for (const int command : {139, 518}) {
    DeselectAllAndRedraw();
    Point(800, 500);
    RunOneAct(command, 1);
    EXPECT_TRUE(IsPrimitiveSelected(poured) && IsPrimitiveSelected(polygon)) << command;
  }
  // 40 mil above the poured track and without a net, so the copper does not lead to it. It is
  // selected only because its polygon is.
  Track* const island = PlaceTrack(Mil(700), Mil(540), Mil(900), Mil(540));
  island->Polygon = polygon;
  DeselectAllAndRedraw();
  Point(800, 500);
  RunOneAct(139, 1);
  EXPECT_TRUE(IsPrimitiveSelected(island) && IsPrimitiveSelected(polygon)) << "it stands for all that it has poured";
}

// The first one has stopped the router.
TEST_F(NetCommands, ASecondEscapeLeavesNoBoardUnchecked) {
  Track* const tracks[] = {PlaceTrack(Mil(300), Mil(900), Mil(800), Mil(900)),
                           PlaceTrack(Mil(300), Mil(912), Mil(800), Mil(912))};
  SetNet(tracks[0], a);
  SetNet(tracks[1], b);
  Options->LiveClearanceCheck = true;
  const OwnCommands own;
  ReplaceCommand({31, "Work", Interactive, [] {
                    std::this_thread::sleep_for(std::chrono::milliseconds(50));  // input is looked at that often
                    // The Escape is posted and not given at once, so it arrives while the check is
                    // running. Both tracks must still be marked, so the check has to go on to its
                    // end.
                    PostCall([] { GiveKey(KeyEscape); });
                    CheckAllClearances();
                  }});
  RunCommand(31, 0);
  EXPECT_TRUE(IsPrimitiveInError(tracks[0]) && IsPrimitiveInError(tracks[1]));
}

TEST_F(NetCommands, PadsOffTheGridAreSelected) {
  SetOrigin(Mil(1000), Mil(1000));
  const double grid = unitsPerMm / 2;  // no whole number of units
  SetSnapGrid(grid);
  // Rounds to whole units, so a pad on a grid step may lie up to half a unit beside it and must
  // still count as on the grid. A cast alone would cut towards zero.
  const auto place = [&](double steps) {
    return PlacePad(Mil(1000) + static_cast<Length>(std::nearbyint(steps * grid)), Mil(1000));
  };
  // Selected beforehand, so the command has to let these 15 go as well as find the one that is
  // off.
  for (int steps = -7; steps <= 7; ++steps) SelectPrimitive(place(steps));
  Pad* const off = place(-2.5);
  RefreshCommand();
  RunOneAct(312, 0);
  EXPECT_TRUE(IsPrimitiveSelected(off));
  EXPECT_EQ(CountSelected(), 5) << "that one and those of the parts";
}

TEST_F(NetCommands, LockedThingsAreSelected) {
  LockPrimitive(left);
  LockPrimitive(PlaceTrack(Mil(100), Mil(100), Mil(400), Mil(100)));
  SelectPrimitive(PlaceTrack(Mil(100), Mil(200), Mil(400), Mil(200)));
  SelectComponentWithMembers(right);
  // Selected but not locked, so polygon and copper must both be let go. CountSelected sees the
  // track but not the polygon, which is why that one is asked for by itself.
  Polygon* const polygon = PlacePolygon({Mil(100), Mil(300), Mil(400), Mil(400)}, TopLayer, true);
  Track* const poured = PlaceTrack(Mil(100), Mil(300), Mil(400), Mil(300));
  poured->Polygon = polygon;
  SelectPrimitive(polygon);
  SelectPrimitive(poured);
  RefreshCommand();
  RunOneAct(310, 0);
  EXPECT_EQ(CountSelected(), 4) << "a track, and a part with its pads";
  EXPECT_FALSE(IsPrimitiveSelected(polygon)) << "the next Delete would take it, unseen";
}

// A board file has lists of pins in parentheses, too.
TEST_F(NetCommands, AFileThatJoinsNothingHereTakesNoNets) {
  WriteWholeFile(TestPath("board.pcb"),
                 "PCB FILE 6 VERSION 2.70\r\nNETDEF\r\nA\r\n(\r\n 1 2 \r\n 2 2 \r\n)\r\nENDPCB\r\n");
  ScriptDialog("YES_NO", ButtonYes);
  ScriptDialog("FILE_OPEN", [](Dialog& dialog) {
    dialog.Type(100, TestPath("board.pcb"));
    dialog.Click(ButtonOk);
  });
  ScriptDialog("SETUP_NETLIST_LOAD", ButtonOk);
  ScriptDialog("OK_STOP", ButtonOk);
  RunCommand(207);
  // Compares the net itself and not just its name, as the file has a net A too.
  EXPECT_EQ(FindNetByName("A"), a);
}

// The netlist of another board, over one without unsaved changes.
TEST_F(NetCommands, AStrangeNetlistIsAskedAboutAndTheBoardBackedUp) {
  SetBoardFileName(TestPath("mine.PCB"));
  ClearBoardModified();
  CurrentBoard->ModifiedSinceBackup = false;
  RouteA();
  // Of the parts on the board, U1 to U3, this names only U1, which gives the 1 of 3 in the
  // question. Q9 is not on the board, and net A is not in the file.
  WriteWholeFile(TestPath("other.NET"), "[\nU1\n\n\n]\n[\nQ9\nNONE\n\n]\n(\nC\nU1-1\nQ9-1\n)\n");
  PlacePart("U3", 1500);
  const std::string backup = TestPath("mine.AB0"), report = TestPath("mine.REP");
  Options->NetlistLoadDeleteUnconnectedComponents = true;  // as an older version left it
  for (const int answer : {ButtonNo, ButtonYes}) {
    ScriptDialog("YES_NO", ButtonYes);
    ScriptDialog("FILE_OPEN", [](Dialog& dialog) {
      dialog.Type(100, TestPath("other.NET"));
      dialog.Click(ButtonOk);
    });
    ScriptDialog("SETUP_NETLIST_LOAD", [](Dialog& dialog) {
      EXPECT_FALSE(dialog.IsChecked(102)) << "it holds for one load";
      dialog.Click(ButtonOk);
    });
    ScriptDialog("YES_NO", [answer](Dialog& dialog) {
      EXPECT_NE(dialog.GetText(101).find("Only 1 of the 3 components"), std::string::npos) << dialog.GetText(101);
      dialog.Click(answer);
    });
    // These come up only when the load goes on. After a No it ends at the question, with net A in
    // place and no backup written.
    if (answer == ButtonYes) {
      ScriptDialog("INFO_NETS_LOADED", ButtonOk);
      ScriptDialog("GET_SAVE_AS_FILENAME", ButtonOk);
      ScriptDialog("SHOW_FILE", ButtonOk);
    }
    RunCommand(207);
    EXPECT_EQ(FindNetByName("A") == a, answer == ButtonNo);
    EXPECT_EQ(FileExists(backup), answer == ButtonYes);
  }
  const std::string text = ReadBytes(report);
  for (const char* line : {"mine.AB0", "Missing Library Patterns", "Deleted Nets", "A: 1 track"})
    EXPECT_NE(text.find(line), std::string::npos) << text;
  EXPECT_EQ(text.find("Nothing Missing"), std::string::npos);
  ScriptDialog("YES_NO", ButtonYes);
  RunCommand(273);
  // Asks only whether there is a net A again, as it need not be the same object as before.
  EXPECT_TRUE(FindNetByName("A"));
  EXPECT_EQ(CountTracksOnLayer(TopLayer, true), 1);
}

TEST_F(NetCommands, ARuleCheckThatWasStoppedIsNoCleanBoard) {
  WriteWholeFile(TestPath("a.NET"), "(\nA\nU1-1\n)\n");
  GetDesignRuleSettings().WriteReport = false;
  ScriptDialog("FILE_OPEN", [](Dialog& dialog) {
    dialog.Type(100, TestPath("a.NET"));
    dialog.Click(ButtonOk);
    // Set while the command is already running, so that what comes after the dialog meets the
    // flag.
    OperationAborted = true;  // as by Escape
  });
  ScriptDialog("OK_STOP", ButtonOk);  // not "No Errors"
  StartCommand(203);
  Settle();
}

}  // namespace
}  // namespace kdx
