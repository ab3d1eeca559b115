// design_rule_check_test.cpp: the board against a netlist file, netlists from copper, and two files compared.
#include "netlist/design_rule_check.h"

#include <gtest/gtest.h>

#include <set>

#include "boarddb/flags.h"
#include "boarddb/placement.h"
#include "boarddb/settings.h"
#include "boarddb/slots.h"
#include "boarddb/transform.h"
#include "boarddb/undo.h"
#include "common/options.h"
#include "files/libraries.h"
#include "netlist/clearance_check.h"
#include "netlist/design_rule_report.h"
#include "netlist/follow_copper.h"
#include "netlist/netlist_compare.h"
#include "netlist/netlist_output.h"
#include "netlist/netlist_start.h"
#include "platform/dialog.h"
#include "support/boards.h"
#include "support/files.h"
#include "support/screen.h"

namespace kdx {
namespace {

// The usual course of a test is to place parts and copper, call Check with a netlist as text, and
// compare the lines of the report. Errors and result hold what the latest Check found; they are
// static, so they outlast a single test and mean nothing before its first Check.
struct RuleCheck : testing::Test {
  TestBoard board;

  // A part with pins 1, 2, …, 100 mil apart.
  static Component* PlacePart(const std::string& name, int xMil, int yMil, int pins) {
    Component* part = PlaceComponent(Mil(xMil), Mil(yMil), 0);
    for (int pin = pins; pin >= 1; --pin)
      SetPadName(PlacePad(Mil(xMil + 100 * (pin - 1)), Mil(yMil), part), std::to_string(pin));
    return NameComponent(part, name);
  }
  // A netlist that cannot be loaded becomes an empty one, so a slip in the text shows up as odd
  // report lines and not as a failure here.
  static NetlistFile Parse(const std::string& text) {
    WriteWholeFile(TestPath("check.NET"), text);
    return LoadNetlistFile(TestPath("check.NET")).value_or(NetlistFile());
  }
  static inline int errors = 0;
  static inline RuleCheckResult result;
  // Runs the text through a real file and the report through another, then returns the report
  // without its empty lines. The report is closed before it is read back, so that its last lines
  // are in the file.
  static std::vector<std::string> Check(const std::string& netlist) {
    TextFile report(TextEncoding::Utf8);
    report.Create(TestPath("check.DRC"));
    result = CheckBoardAgainstNetlist(Parse(netlist), &report);
    errors = result.Errors;
    report.Close();
    std::vector<std::string> lines;
    std::string line;
    // A line counts only once its line feed is met, and carriage returns are dropped, so the
    // expected strings need no line ends.
    for (char c : ReadBytes(TestPath("check.DRC"))) {
      if (c == '\n') {
        if (!line.empty()) lines.push_back(std::exchange(line, ""));
      } else if (c != '\r') {
        line += c;
      }
    }
    return lines;
  }
};
using Lines = std::vector<std::string>;

TEST_F(RuleCheck, NamesEachDifferenceOnce) {
  PlacePart("U1", 0, 0, 4);
  PlacePart("U2", 0, 1000, 4);
  PlacePart("R9", 0, 2000, 2);
  GetDesignRuleSettings().ComponentClearances = false;
  // U2-4 is in net A of the file as well, but no copper reaches it, which gives the second subnet.
  PlaceTrack(0, 0, 0, Mil(1000));                 // U1-1 to U2-1: net A
  PlaceTrack(Mil(100), 0, Mil(100), Mil(1000));   // U1-2 to U2-2, which the file has on two nets
  PlaceTrack(0, Mil(2000), Mil(100), Mil(2000));  // R9, of no net
  EXPECT_EQ(
      Check(
          "[\nU1\nDIP\nlogic\n]\n(\nA\nU1-1\nU2-1\nU2-4\nU7-1\nU1-9\n)\n(\nB\nU1-2\n)\n(\nC\nU2-2\n)\n(\nD\nX-1\n)\n"),
      (Lines{"元件模式不同U1",
             "  \"\" instead of \"DIP\"",
             "元件说明不同 : U1",
             "  \"\" instead of \"logic\"",
             "元件从PCB上丢失 : U7",
             "管脚从PCB上丢失 : U1-9",
             "网络A拆成多个子网络",
             "子网络 1",
             "U2-1          U1-1          ",
             "子网络 2",
             "U2-4          ",
             "网络上有多余管脚B : U2-2 should be on net C",
             "元件从PCB上丢失 : X",
             "网络文件中有多余网络 : D",
             "板上有多余元件 :R9",
             "板上有多余网络 : ",
             "R9-1",
             "R9-2",
             "间距错误",
             "导线(100mil,0mil  100mil,1000mil)  Top Layer B",
             "焊盘(100mil,1000mil)  Multi-Layer C"}));
  // One for each heading: pattern, description, lost part U7, lost pin U1-9, split net A, extra
  // pin U2-2, lost part X, extra net D in the file, extra part R9, extra net on the board, and the
  // clearance error. Indented lines, subnets and pin lists belong to the heading above them and
  // are not counted.
  EXPECT_EQ(errors, 11);
}

TEST_F(RuleCheck, APlaneJoinsPadsOfOneSideToThoseThroughTheBoard) {
  GetDesignRuleSettings().ComponentClearances = false;
  // The way from U1-1 to U2-1 goes over the track to the loose pad at 200 mils, down to the plane
  // and up again at U2-1. The surface pad has no hole and no tie to the plane of its own.
  Pad* const surface = PlacePart("U1", 0, 0, 1)->Pads;
  surface->Layer = TopLayer;
  surface->HoleSize = 0;
  PlaceTrack(0, 0, 0, Mil(200));
  Pad* const through = PlacePart("U2", 0, 1000, 1)->Pads;
  for (Pad* pad : {PlacePad(0, Mil(200)), through}) SetPadPlaneConnection(pad, 1);
  EXPECT_EQ(Check("(\nGND\nU1-1\nU2-1\n)\n"), Lines{});
  // The same net with its pins swapped, so the search has to find the way from either end.
  EXPECT_EQ(Check("(\nGND\nU2-1\nU1-1\n)\n"), Lines{});
}

TEST_F(RuleCheck, ExtraNetsAreFoundByThemselves) {
  PlacePart("U1", 0, 0, 2);
  PlacePart("U2", 0, 1000, 2);
  PlaceTrack(0, 0, 0, Mil(1000));
  PlaceTrack(Mil(100), 0, Mil(100), Mil(1000));
  // Starts from default settings with only the rule for extra nets added, so that nothing else of
  // the check can lead to these lines.
  GetDesignRuleSettings() = {};
  GetDesignRuleSettings().ExtraNetErrors = true;
  EXPECT_EQ(Check("(\nA\nU1-1\nU2-1\n)\n"), (Lines{"板上有多余网络 : ", "U2-2", "U1-2"}));
}

TEST_F(RuleCheck, EveryPairThatIsTooNearIsReportedOnce) {
  GetDesignRuleSettings().ComponentClearances = false;
  PlacePart("U1", 0, 0, 3);
  PlacePart("U2", 0, 1000, 3);
  const std::string netlist = "(\nA\nU1-1\nU2-1\n)\n(\nB\nU1-2\nU2-2\n)\n(\nC\nU1-3\nU2-3\n)\n";
  for (int pin = 0; pin < 3; ++pin) PlaceTrack(Mil(100 * pin), 0, Mil(100 * pin), Mil(1000));
  EXPECT_EQ(Check(netlist), Lines{});
  // Three in a row, each too near to the next.
  for (int pin = 0; pin < 3; ++pin) {
    // The three upright pieces come to stand at 88, 100 and 112 mils, each led there from the
    // track of its own net. For the middle pin the lead has no length, as 88 + 12 is 100 already.
    PlaceTrack(Mil(100 * pin), Mil(500), Mil(88 + 12 * pin), Mil(500));
    PlaceTrack(Mil(88 + 12 * pin), Mil(500), Mil(88 + 12 * pin), Mil(700));
  }
  int pairs = 0;
  // Only the plain heading of a clearance error is counted, and the total below has to equal it,
  // so no other kind of error may slip in.
  for (const std::string& line : Check(netlist)) pairs += line == "间距错误";
  EXPECT_GE(pairs, 2);
  EXPECT_EQ(errors, pairs);
  bool anyMarked = false;
  ForEachTrack([&](Track* track) { anyMarked |= IsPrimitiveInError(track); });
  EXPECT_TRUE(anyMarked);
}

TEST_F(RuleCheck, EveryKindOfCopperKeepsItsDistance) {
  GetDesignRuleSettings().ComponentClearances = false;
  PlacePart("U1", 0, 0, 2);
  PlacePart("U2", 0, 1000, 2);
  for (int pin = 0; pin < 2; ++pin) PlaceTrack(Mil(100 * pin), 0, Mil(100 * pin), Mil(1000));
  const std::string netlist = "(\nA\nU1-1\nU2-1\n)\n(\nB\nU1-2\nU2-2\n)\n";
  ASSERT_EQ(Check(netlist), Lines{});
  // Each lies a mil beside the second track.
  const std::function<PrimitiveHeader*()> kinds[] = {
      [] { return PlaceTrack(Mil(111), Mil(500), Mil(111), Mil(600)); },
      [] { return PlaceVia(Mil(131), Mil(500)); },
      [] {
        return PlaceFill({Mil(106), Mil(500), Mil(200), Mil(600)});
      },
      [] { return PlaceArc(Mil(131), Mil(500), Mil(20), 0, 360, Mil(10)); },
      [] { return PlacePad(Mil(136), Mil(500)); },
  };
  for (const auto& place : kinds) {
    PrimitiveHeader* const copper = place();
    Check(netlist);
    EXPECT_EQ(errors, 1) << int(copper->Kind);
    // Removed again, so that the next kind is alone beside the track and the count of 1 is its
    // own.
    RemoveRecord(copper);
  }
}

TEST_F(RuleCheck, ComponentsMayStandAsNearAsTheirClearance) {
  GetPlacementSettings().SmallComponentClearance = Mil(20);
  const Component* const first = PlacePart("U1", 1000, 1000, 1);
  Component* const second = PlacePart("U2", 1000, 2000, 1);
  const Length height = first->BoxY2 - first->BoxY1;
  // The clearance itself is allowed: 20 mils pass, 19 give one error.
  for (const int gap : {20, 19}) {
    // Both parts have the same shape, so a shift by the height of the box plus the gap leaves just
    // that gap between the boxes.
    MoveComponentTo(second, first->X, first->Y + height + Mil(gap));
    EXPECT_EQ(std::ranges::count(Check("(\nA\nU1-1\n)\n(\nB\nU2-1\n)\n"), "间距错误"), gap < 20) << gap;
  }
}

TEST_F(RuleCheck, ComponentsMayStandBackToBack) {
  Component* const parts[] = {PlacePart("U1", 1000, 1000, 0), PlacePart("U2", 1000, 1000, 0)};
  for (Component* part : parts) {
    SetPadName(PlacePad(part->X, part->Y, part, TopLayer), "1");
    // The parts were made without pins and got their pad afterwards, so the box has to be computed
    // anew to take it in.
    ComputeComponentBox(part);
  }
  const auto collide = [] {
    // The heading may go on after these words, as it does with "(Un-Manufacturable)", so only its
    // beginning is compared.
    return std::ranges::any_of(Check("(\nA\nU1-1\nU2-1\n)\n"),
                               [](const std::string& line) { return line.starts_with("间距错误"); });
  };
  EXPECT_TRUE(collide());
  SetComponentLayer(parts[1], BottomLayer);
  // The pad is put on the bottom by hand, so that neither the bodies nor the pads of the two parts
  // share a side.
  parts[1]->Pads->Layer = BottomLayer;
  EXPECT_FALSE(collide());
}

TEST_F(RuleCheck, AShortIsReportedWhereItIs) {
  GetDesignRuleSettings().ComponentClearances = false;
  const Component *const u1 = PlacePart("U1", 1000, 1000, 2), *const u2 = PlacePart("U2", 1000, 2000, 2);
  SetNet(PlaceTrack(Mil(1000), Mil(1000), Mil(1000), Mil(2000)), PlaceNet("A", {u1->Pads, u2->Pads}));
  Net* const b = PlaceNet("B", {NextPad(u1->Pads), NextPad(u2->Pads)});
  SetNet(PlaceTrack(Mil(1100), Mil(1000), Mil(1100), Mil(2000)), b);
  // This branch of B ends on the track of A and is the short. The other track of B touches nothing
  // foreign and must not be named.
  SetNet(PlaceTrack(Mil(1100), Mil(1500), Mil(1000), Mil(1500)), b);
  SetOriginX(Mil(1000));
  SetOriginY(Mil(1000));
  // Places are given from the origin at (1000, 1000), so the branch at 1500 is listed at 500. It
  // was drawn from right to left, but is listed from the left.
  EXPECT_EQ(
      Check("(\nA\nU1-1\nU2-1\n)\n(\nB\nU1-2\nU2-2\n)\n"),
      (Lines{"网络上有多余管脚A : U2-2 should be on net B", "网络上有多余管脚A : U1-2 should be on net B", "间距错误",
             "导线(0mil,0mil  0mil,1000mil)  Top Layer A", "导线(0mil,500mil  100mil,500mil)  Top Layer B"}));
}

TEST_F(RuleCheck, AnIslandOfAPolygonIsOfItsNet) {
  Net* const net = PlaceNet("A", {PlacePart("U1", 0, 0, 1)->Pads, PlacePart("U2", 0, 1000, 1)->Pads});
  SetNet(PlaceTrack(0, 0, 0, Mil(1000)), net);
  // The piece is 12 mils from the centre of the track of A and touches no pin. Without a net it is
  // foreign copper that is too near.
  Track* island = PlaceTrack(Mil(12), Mil(300), Mil(12), Mil(600));
  const std::string netlist = "(\nA\nU1-1\nU2-1\n)\n";
  EXPECT_NE(Check(netlist), Lines{});
  SetNet(island, net);
  // It still touches nothing of A; belonging to the net and to a polygon is what makes it pass.
  island->Polygon = PlacePolygon({0, Mil(300), Mil(20), Mil(600)}, TopLayer);
  EXPECT_EQ(Check(netlist), Lines{});
}

TEST_F(RuleCheck, PlanesJoinAndRegionsPart) {
  GetDesignRuleSettings().ComponentClearances = false;
  GetDesignRuleSettings().SplitNetDetails = false;
  const std::string netlist = "(\nA\nU1-1\nU1-2\nU1-3\n)\n(\nB\nU2-1\nU2-2\n)\n";
  Component *const u1 = PlacePart("U1", 100, 100, 3), *const u2 = PlacePart("U2", 100, 1000, 2);
  for (Pad* pad = u1->Pads; pad; AdvancePad(pad)) pad->PlaneConnection = 1;
  PlaceTrack(Mil(100), Mil(1000), Mil(200), Mil(1000));
  EXPECT_EQ(Check(netlist), Lines{});
  // The region from 50 to 150 holds only U1-1, at (100, 100), and parts it from the plane that
  // U1-2 and U1-3 use.
  PlacePolygon({Mil(50), Mil(50), Mil(150), Mil(150)}, FirstPlaneLayer);
  EXPECT_EQ(Check(netlist), (Lines{"网络A拆成多个子网络", "  U1-1 is cut off on Internal Plane 1"}));
  EXPECT_EQ(errors, 1);
  EXPECT_TRUE(IsPrimitiveInError(u1->Pads));
  // A track to U1-2 heals the split, so the next check is left with the meeting of two nets alone.
  PlaceTrack(Mil(100), Mil(100), Mil(200), Mil(100));
  // Code 2 ties U2 to the same plane as code 1 does U1. Two pads of B meet it, but there is one
  // error for the plane.
  for (Pad* pad = u2->Pads; pad; AdvancePad(pad)) pad->PlaneConnection = 2;
  SetOrigin(Mil(100), Mil(50));
  // From the origin at (100, 50), U2-1 is listed at (0, 950). The pad named for A is U1-2, at
  // (200, 100): U1-1 lies within the region and so is not on the part of the plane that B meets.
  EXPECT_EQ(Check(netlist), (Lines{"间距错误 (Internal Plane 1)", "焊盘(0mil,950mil)  Multi-Layer B",
                                   "焊盘(100mil,50mil)  Multi-Layer A"}));
  EXPECT_EQ(errors, 1);
}

TEST_F(RuleCheck, HolesAndLinesPartThePlaneOfANet) {
  // Clearance errors are off because the tracks below run straight across loose pads, and only the
  // splitting of the net is of interest.
  GetDesignRuleSettings().ComponentClearances = GetDesignRuleSettings().ClearanceErrors = false;
  GetDesignRuleSettings().ExtraComponentErrors = GetDesignRuleSettings().ExtraNetErrors = false;
  const std::string netlist = "(\nA\nU1-1\nU1-2\nU1-3\n)\n";
  Component* const part = PlacePart("U1", 1000, 1000, 3);
  for (Pad* pad = part->Pads; pad; AdvancePad(pad)) pad->PlaneConnection = 1;
  PlaceTrack(Mil(500), Mil(500), Mil(1500), Mil(1500), KeepOutLayer);
  std::vector<Pad*> around;
  // Eight pads on a grid of 50 mils around U1-1; the place in the middle, i = 4, is its own. As
  // long as their clearances leave gaps, the plane reaches U1-1 between them.
  for (int i = 0; i < 9; ++i)
    if (i != 4) around.push_back(PlacePad(Mil(950 + i % 3 * 50), Mil(950 + i / 3 * 50)));
  for (Pad* pad : around)
    pad->TopSizeX = pad->MidSizeX = pad->BottomSizeX = pad->TopSizeY = pad->MidSizeY = pad->BottomSizeY = Mil(36);
  EXPECT_EQ(Check(netlist), Lines{});
  for (Pad* pad : around) pad->PlaneClearance = Mil(12);  // now the rings overlap
  const Lines cutOff{"网络A拆成多个子网络", "  U1-1 is cut off on Internal Plane 1"};
  EXPECT_EQ(Check(netlist), cutOff);
  // A track to U1-2 leads out of the closed ring, over copper instead of the plane.
  PlaceTrack(Mil(1000), Mil(1000), Mil(1100), Mil(1000));
  EXPECT_EQ(Check(netlist), Lines{});
  // The line at 1150 mils parts U1-3, at 1200, from U1-1 and U1-2. The two lines expected are the
  // heading and that pin.
  PlaceTrack(Mil(1150), Mil(500), Mil(1150), Mil(1500), FirstPlaneLayer);
  EXPECT_EQ(Check(netlist).size(), 2u) << "U1-3, beyond the line";
  Component* const beyond = PlacePart("U2", 1300, 1000, 2);
  for (Pad* pad = beyond->Pads; pad; AdvancePad(pad)) pad->PlaneConnection = 1;
  // U1-3 and both pins of U2 share the plane on the far side, so joining any one of them to the
  // near side joins them all.
  PlaceTrack(Mil(1100), Mil(1000), Mil(1200), Mil(1000));
  EXPECT_EQ(Check("(\nA\nU1-1\nU1-2\nU1-3\nU2-1\nU2-2\n)\n"), Lines{}) << "one track joins all beyond it";
}

TEST_F(RuleCheck, NarrowNecksOfThePlaneHoldOnLargeBoards) {
  GetDesignRuleSettings().ComponentClearances = GetDesignRuleSettings().ClearanceErrors = false;
  GetDesignRuleSettings().ExtraComponentErrors = GetDesignRuleSettings().ExtraNetErrors = false;
  std::string pins;
  for (int part = 0; part < 4; ++part) {
    const int x = 30000 + 1005 * part, y = 30000;  // nowhere the same to the squares of the search
    PlacePart("U" + std::to_string(part), x, y, 1)->Pads->PlaneConnection = 1;
    pins += "U" + std::to_string(part) + "-1\n";
    // A field of 5 by 5 places, 50 mils apart, with the pin of the part in the middle, at i = 12.
    // The plane has to reach it between two rings of holes.
    for (int i = 0; i < 25; ++i)
      if (i != 12) PlacePad(Mil(x - 100 + i % 5 * 50), Mil(y - 100 + i / 5 * 50))->HoleSize = Mil(25);
  }
  // Stretches the board to 60000 mils. If the search grew coarser with the size, the necks between
  // the holes would close and net A would be reported as split.
  PlaceTrack(Mil(10), Mil(10), Mil(60000), Mil(60000), KeepOutLayer);
  EXPECT_EQ(Check("(\nA\n" + pins + ")\n"), Lines{});
}

// As those of an edge connector do.
TEST_F(RuleCheck, PadsMayLieOnTheOutlineWhichTracksMayNot) {
  DesignRuleSettings& rules = GetDesignRuleSettings();
  rules.ComponentClearances = rules.ExtraNetErrors = false;
  PlaceTrack(Mil(1000), 0, Mil(1000), Mil(1000), KeepOutLayer);
  PlacePart("U1", 1000, 200, 1);
  PlacePart("U2", 900, 800, 1);
  const std::string netlist = "(\nA\nU1-1\n)\n(\nB\nU2-1\n)\n";
  EXPECT_EQ(Check(netlist), Lines{});
  // Starts at U2-1 and crosses the outline at 1000 mils, which the pad of U1 may touch but a track
  // may not.
  PlaceTrack(Mil(900), Mil(800), Mil(1100), Mil(800));
  Check(netlist);
  EXPECT_EQ(errors, 1);
  PlaceTrack(Mil(900), Mil(500), Mil(1100), Mil(500));
  Check(netlist);
  EXPECT_EQ(errors, 2) << "copper without a net leaves the board, too";
}

TEST_F(RuleCheck, PartsThatOverlapCannotBeMade) {
  GetDesignRuleSettings().ClearanceErrors = false;
  Component* const u1 = PlacePart("U1", 0, 0, 2);
  PlacePart("U2", 50, 40, 2);
  PlacePart("U3", 0, 5000, 2);
  // The boxes of U1 and U2 overlap, while U3 is far away. Clearance errors are off, so what is
  // reported comes from the rule for components alone.
  const Lines lines = Check("(\nA\nU1-1\nU2-1\nU3-1\n)\n");
  ASSERT_GE(lines.size(), 4u);
  // The entry fills the last four lines: heading, distance and the two parts. It is counted from
  // the end, as lines for the split net come before it.
  EXPECT_EQ(lines[lines.size() - 4], "间距错误 (Un-Manufacturable)");
  EXPECT_EQ(lines[lines.size() - 3], "  Distance between components : 0mil, to be at least 20mil");
  EXPECT_EQ(lines[lines.size() - 2].substr(0, 13), " Component U2") << "the head of the list comes first";

  const auto countMarked = [] {
    int marked = 0;
    ForEachComponent([&](Component* component) { marked += IsPrimitiveInError(component); });
    return marked;
  };
  EXPECT_EQ(countMarked(), 2);
  const NetlistFile netlist = Parse("(\nA\nU1-1\nU2-1\nU3-1\n)\n");
  ClearBoardModified();
  // A full check finds the same marks and a stopped one leaves them alone; neither may count as a
  // change of the board.
  for (const bool isStopped : {false, true}) {
    const ValueScope stopped(OperationAborted, isStopped);
    CheckBoardAgainstNetlist(netlist, nullptr);
    EXPECT_EQ(countMarked(), 2) << "a check that is stopped has not looked at them";
    EXPECT_FALSE(IsBoardModified()) << "it finds what was known";
  }
  InitNetlist();
  const ValueScope liveCheck(Options->LiveClearanceCheck, true);
  // The placement is copied before the move, as the record needs the old state, and closing the
  // group lets the live check look at the part.
  const auto move = [&](int x) {
    BeginUndoGroup("Move");
    const Placement before = CopyPlacement(RecordKind::Component, u1);
    MoveComponentTo(u1, Mil(x), 0);
    RecordPlacement(RecordKind::Component, u1, before);
    CompleteUndoGroup();
  };
  // At 60 mils U1 still overlaps U2, which stands at 50; at 1000 it is clear of both other parts.
  for (const auto& [x, marked] : {std::pair(60, 2), {1000, 0}}) {
    move(x);
    EXPECT_EQ(countMarked(), marked) << x;
    CheckAllClearances();
    EXPECT_EQ(countMarked(), marked) << "this check only clears them";
  }
  move(0);
  // Moving back into U2 does not set the marks again by itself, so the netlist check has to find
  // the overlap anew before Undo and Redo are tried.
  Check("(\nA\nU1-1\nU2-1\nU3-1\n)\n");
  EXPECT_EQ(countMarked(), 2);
  // Undo takes the part back to 1000 mils. The check of the replayed step then has to clear both
  // marks, which is a change of the board.
  Undo();
  ClearBoardModified();
  CheckReplayedStep(GetRedoGroups());
  EXPECT_EQ(countMarked(), 0) << "they are apart again";
  EXPECT_TRUE(IsBoardModified());
  Redo();
  CheckReplayedStep(GetUndoGroups());
  EXPECT_EQ(u1->X, 0);
  EXPECT_EQ(countMarked(), 2) << "as they were";
  // These slots belong to no test object, so they are emptied by hand before the next test.
  boardSlots = {};
}

TEST_F(RuleCheck, WhatOneCheckMarksTheOtherKeepsAndCounts) {
  DesignRuleSettings& rules = GetDesignRuleSettings();
  rules.ComponentClearances = false;
  Component *const u1 = PlacePart("U1", 1000, 1000, 2), *const u2 = PlacePart("U2", 1000, 2000, 2);
  Net* const vcc = PlaceNet("VCC", {u1->Pads, u2->Pads});
  Net* const gnd = PlaceNet("GND", {NextPad(u1->Pads), NextPad(u2->Pads)});
  SetNet(PlaceTrack(Mil(1000), Mil(1000), Mil(1000), Mil(2000)), vcc);
  for (Pad* pad : {NextPad(u1->Pads), NextPad(u2->Pads)}) SetPadPlaneConnection(pad, 1);
  PlaceTrack(Mil(500), Mil(500), Mil(3500), Mil(500), KeepOutLayer);
  PlaceTrack(Mil(3500), Mil(500), Mil(3500), Mil(2500), KeepOutLayer);
  FollowAllCopper();
  const std::string netlist = "(\nVCC\nU1-1\nU2-1\n)\n(\nGND\nU1-2\nU2-2\n)\n";
  // Collects the marked primitives themselves, not their number, so two checks can be compared
  // mark by mark. The set is sorted, as std::ranges::includes requires.
  const auto listMarks = [] {
    std::set<const PrimitiveHeader*> marks;
    ForEachPrimitiveInError([&](PrimitiveHeader* primitive) { marks.insert(primitive); });
    return marks;
  };
  // isFault tells whether RunClearanceCheck finds something, isSound whether the netlist check
  // after it is clean too. With both false, only the netlist check sees the fault.
  struct Case {
    const char* what;
    std::function<PrimitiveHeader*()> place;
    bool isFault = true, isSound = false;
  };
  // The pieces are placed into the same sound board, where VCC has a track at 1000 mils and GND
  // lives on the first plane. The two vias with equal holes and no plane clearance differ only in
  // their net: that of VCC is at fault there, that of GND is not.
  const Case cases[] = {
      {"nothing", [] { return PlaceVia(Mil(3000), Mil(1500)); }, false, true},
      {"a hole through a track",
       [] {
         Pad* const hole = PlacePad(Mil(1000), Mil(1500));
         hole->HoleSize = Mil(125);
         return hole;
       }},
      {"a via without room on the plane",
       [=] {
         Via* const via = PlaceVia(Mil(3000), Mil(1500));
         SetNet(via, vcc);
         via->HoleSize = Mil(28);
         via->PlaneClearance = 0;
         return via;
       }},
      {"a hole of the plane's own net",
       [=] {
         Via* const via = PlaceVia(Mil(3000), Mil(1500));
         SetNet(via, gnd);
         via->HoleSize = Mil(28);
         via->PlaneClearance = 0;
         return via;
       },
       false, true},
      {"copper of a net beside its own",
       [=] {
         Track* const track = PlaceTrack(Mil(1012), Mil(1400), Mil(1012), Mil(1600));
         SetNet(track, vcc);
         return track;
       },
       false, true},
      {"copper without a net on that of one", [] { return PlaceTrack(Mil(1000), Mil(1400), Mil(1200), Mil(1400)); }},
      {"a text on a track", [] { return PlaceString(Mil(990), Mil(1500), "TOP", TopLayer); }},
      {"a line across a plane, which only one of them sees",
       [] { return PlaceTrack(Mil(500), Mil(1500), Mil(3500), Mil(1500), FirstPlaneLayer); }, false},
  };
  for (const Case& each : cases)
    for (const bool isWanted : {true, false}) {
      SCOPED_TRACE(each.what);
      rules.ClearanceErrors = isWanted;
      PrimitiveHeader* const piece = each.place();
      RunClearanceCheck();
      const auto first = listMarks();
      EXPECT_EQ(!first.empty(), each.isFault);
      Check(netlist);
      const auto second = listMarks();
      EXPECT_TRUE(std::ranges::includes(second, first));
      // This holds with clearance errors switched off as well: a mark that the first check left
      // has to be counted, so that a marked board is never reported as free of errors.
      EXPECT_EQ(errors > 0, !second.empty()) << errors;
      EXPECT_EQ(second.empty(), each.isSound) << "either sees it";
      RunClearanceCheck();
      // RunClearanceCheck has to keep what only the netlist check can see, such as the plane that
      // a line cuts in two.
      EXPECT_EQ(listMarks(), second);
      // The board goes back to its sound state, without the piece and without marks, before the
      // next round.
      RemoveRecord(piece);
      ClearDrcErrorMarks();
    }

  // Where what it sees has been moved away, and back by Undo.
  PlaceTrack(Mil(500), Mil(1500), Mil(3500), Mil(1500), FirstPlaneLayer);
  Check(netlist);
  const auto marks = listMarks();
  // Owner serves as the test, so this finds a marked primitive that belongs to a part: a pad that
  // the line cuts off.
  const auto cutOff = std::ranges::find_if(marks, &PrimitiveHeader::Owner);
  ASSERT_NE(cutOff, marks.end());
  InitNetlist();
  const ValueScope liveCheck(Options->LiveClearanceCheck, true);
  Component* const part = (*cutOff)->Owner;
  BeginUndoGroup("Move");
  const Placement before = CopyPlacement(RecordKind::Component, part);
  // After the move the live check looks at the part and clears its mark, as it does not see the
  // cut itself. Undo has to bring the mark back, and the check after it has to leave it there.
  MoveComponentTo(part, part->X + Mil(10), part->Y);
  RecordPlacement(RecordKind::Component, part, before);
  CompleteUndoGroup();
  EXPECT_FALSE(listMarks().contains(*cutOff)) << "nobody has looked there";
  Undo();
  RunClearanceCheck();
  EXPECT_EQ(listMarks(), marks);
  boardSlots = {};
}

TEST_F(RuleCheck, TheNetsOfTheBoardCountWhateverTheFileSays) {
  DesignRuleSettings& rules = GetDesignRuleSettings();
  rules.ComponentClearances = false;
  Component *const u1 = PlacePart("U1", 1000, 1000, 3), *const u2 = PlacePart("U2", 1000, 2000, 3);
  // Looks a pin up by its name. The pin has to exist, as the loop has no other end.
  const auto pin = [](Component* part, int number) {
    Pad* pad = part->Pads;
    while (pad->Name != std::to_string(number)) AdvancePad(pad);
    return pad;
  };
  for (int n = 1; n <= 2; ++n) {
    Net* const net = PlaceNet(n == 1 ? "A" : "B", {pin(u1, n), pin(u2, n)});
    // Only A gets a track. Net B exists on the board without copper, and pins 3 stay without a
    // net.
    if (n == 1) SetNet(PlaceTrack(Mil(1000), Mil(1000), Mil(1000), Mil(2000)), net);
  }
  const std::string old = "(\nA\nU1-1\nU2-1\n)\n";
  // The file does not know B, yet B is tested as a net of the board and found split. That its two
  // pins differ from the file is listed and counted apart, so it adds nothing to the errors.
  EXPECT_EQ(Check(old), (Lines{"网络B拆成多个子网络", "  U2-2 is not connected to U1-2",
                               "Pins That Are on Other Nets in the File Than on the Board",
                               "  no net in the file, \"B\" on the board : U2-2 U1-2"}));
  EXPECT_EQ(errors, 1);
  EXPECT_EQ(result.PinsThatDiffer, 2);
  Check(old + "(\nB\nU1-2\nU2-2\n)\n");
  EXPECT_EQ(errors, 1) << "the same net is not counted twice";
  EXPECT_EQ(result.PinsThatDiffer, 0);
  // The file makes one net of what are two on the board, and copper joins them.
  PlaceTrack(Mil(1000), Mil(1000), Mil(1100), Mil(1000));
  PlaceTrack(Mil(1100), Mil(1000), Mil(1100), Mil(2000));
  // The file would allow this joint, but the board still has A and B as two nets, so it remains an
  // error.
  Check("(\nA\nU1-1\nU2-1\nU1-2\nU2-2\n)\n");
  EXPECT_GT(errors, 0);
  rules.SplitNetErrors = false;
  // Even an empty result names the rules that are switched off, so "No Errors" cannot be taken for
  // a full check.
  EXPECT_EQ(SummariseCheck({}), (Lines{"No Errors", "Not checked : Split Net Errors, Component Clearances"}));
}

TEST_F(RuleCheck, PinsThatAreMirroredAreNamed) {
  // The pins go round a rectangle of 100 by 300 mils: 1 at (1000, 1000), 2 at (1100, 1000), 3 at
  // (1100, 1300), 4 at (1000, 1300). Mirrored, the pads cover the same shape, but the numbers run
  // the other way round, and no turn can undo that.
  const auto place = [](const std::string& name) {
    Component* const part = PlaceComponent(Mil(1000), Mil(1000), 0);
    for (int n = 4; n >= 1; --n)
      SetPadName(PlacePad(Mil(n == 1 || n == 4 ? 1000 : 1100), Mil(n <= 2 ? 1000 : 1300), part), std::to_string(n));
    SetComponentPattern(part, "FOUR");
    SetComponentLayer(part, TopLayer);
    return NameComponent(part, name);
  };
  StartScreen();
  WriteWholeFile(TestPath("a.lib"), LibraryImage().Bytes());
  Component* const part = place("U1");
  Check("(\nA\nU1-1\n)\n");
  EXPECT_EQ(result.PartsNotCompared, 1) << "nobody knows its pattern";
  ScriptDialog("YES_NO", ButtonYes);
  // The part itself becomes the pattern in the library, so from here on it can be compared, and as
  // it stands it matches.
  ASSERT_TRUE(AddBoardComponentsToLibrary(OpenLibrary(TestPath("a.lib"))));
  const std::string line = "  The pins are mirrored against the pattern \"FOUR\"";
  for (const bool isOnBottom : {false, true}) {
    // A part that is properly flipped to the bottom is not a mirrored one; the three rounds have
    // to give the same results there.
    if (isOnBottom) FlipComponentAboutReference(part);
    // Each round ends by mirroring the part, so the state alternates: sound, mirrored, sound. The
    // turn by 30 degrees at its start shows that the angle has no say in it.
    for (const bool isMirrored : {false, true, false}) {
      RotateComponentBy(part, 30, part->X, part->Y, false);
      const Lines lines = Check("(\nA\nU1-1\n)\n");
      EXPECT_EQ(std::ranges::count(lines, line), isMirrored) << isOnBottom;
      EXPECT_EQ(errors, isMirrored);
      EXPECT_EQ(result.PartsNotCompared, 0);
      SetTransformRotation(180, true);  // as the keys X and Y do
      SetTransformCenter(part->X, part->Y);
      SetTransformOffset(0, 0);
      TransformComponent(part);
    }
    // The third round has left the part mirrored; once more makes it sound before it is flipped to
    // the other side.
    SetTransformRotation(180, true);
    TransformComponent(part);
  }
  OpenLibraries.clear();
}

TEST_F(RuleCheck, APinOnTwoNetsStaysInTheFirst) {
  GetDesignRuleSettings().ComponentClearances = false;
  for (int part = 1; part <= 3; ++part) PlacePart("U" + std::to_string(part), 0, 1000 * part, 1);
  PlaceTrack(0, Mil(1000), 0, Mil(2000));
  // U2-1 is named in both nets and keeps its place in A, so it is no extra pin there. For B it
  // appears with U1-1, to which copper joins it, and U3-1 stands alone.
  EXPECT_EQ(Check("(\nA\nU1-1\nU2-1\n)\n(\nB\nU2-1\nU3-1\n)\n"),
            (Lines{"网络B拆成多个子网络", "子网络 1", "U2-1          U1-1          ", "子网络 2", "U3-1          "}));
}

TEST_F(RuleCheck, PadsOnAPlaneWithoutANetAreWrittenAsOne) {
  Component* const part = PlacePart("U1", 0, 0, 3);
  // Starts at pin 2, so pin 1 has no tie to the plane and must not appear in the net made up for
  // it.
  for (Pad* pad = NextPad(part->Pads); pad; AdvancePad(pad)) pad->PlaneConnection = 2;
  ASSERT_TRUE(WriteNetlistFile(TestPath("out.NET")));
  const std::string file = ReadBytes(TestPath("out.NET"));
  EXPECT_NE(file.find("(\r\nPOWER_PLANE_1\r\nU1-2\r\nU1-3\r\n)"), std::string::npos) << file;
}

TEST_F(RuleCheck, TheNetlistOfTheCopperIsTheOneItWasRoutedFrom) {
  Component *const u1 = PlacePart("U1", 0, 0, 3), *const u2 = PlacePart("U2", 0, 1000, 3);
  PlaceNet("CLK", {u1->Pads, u2->Pads});
  PlaceTrack(0, 0, 0, Mil(1000));
  // Joins pins 3, which have no net, so the file has to invent the name NET1. Pins 2 have no
  // copper and are left out.
  PlaceTrack(Mil(200), 0, Mil(200), Mil(1000));
  std::vector<std::string> nodes;
  ASSERT_TRUE(GenerateNetlistFromCopper(TestPath("copper.NET"), nodes));
  const std::string text = ReadBytes(TestPath("copper.NET"));
  // With two parts called U1 a node such as U1-1 would stand for two pads, so no netlist can be
  // made. The name is put back before the board is written below.
  SetStringText(u2->Designator, "U1");
  ScriptDialog("OK_STOP", ButtonOk);
  EXPECT_FALSE(GenerateNetlistFromCopper(TestPath("twice.NET"), nodes)) << "two pads of one name";
  SetStringText(u2->Designator, "U2");
  EXPECT_NE(text.find("(\r\nCLK\r\nU2-1\r\nU1-1\r\n)\r\n(\r\nNET1\r\nU2-3\r\nU1-3\r\n)\r\n"), std::string::npos)
      << text;
  ASSERT_TRUE(WriteNetlistFile(TestPath("board.NET")));
  ASSERT_TRUE(CompareNetlistFiles(TestPath("board.NET"), TestPath("copper.NET"), TestPath("report.REP")));
  const std::string report = ReadBytes(TestPath("report.REP"));
  EXPECT_NE(report.find("Matched Nets             CLK and CLK"), std::string::npos);
  // The board itself knows only CLK, while the file from the copper has NET1 too, which makes that
  // net the extra one.
  EXPECT_NE(report.find("Extra Net NET1 In "), std::string::npos);
}

TEST_F(RuleCheck, NetsThatShareMoreThanHalfOfTheirNodesArePartners) {
  WriteWholeFile(TestPath("a.NET"), "(\nONE\nU1,1\nU2-1\nU3-1\nU4-1\n)\n(\nTWO\nR1-1\nR2-1\nR3-1\nR4-1\n)\n");
  WriteWholeFile(TestPath("b.NET"),
                 "(\nX\nU1-1 text\nU2-1\nU3-1\nU5-1\nU6-1\nU6-1\n)\n(\nY\nR1-1\nR2-1\nR5-1\nR6-1\nR7-1\n)\n");
  // ONE and X share three nodes, more than half of the four in ONE and of the five in X. TWO and Y
  // share two of four, which is just half and not enough, so TWO is an extra net.
  ASSERT_TRUE(CompareNetlistFiles(TestPath("a.NET"), TestPath("b.NET"), TestPath("c.REP")));
  const std::string report = ReadBytes(TestPath("c.REP"));
  EXPECT_NE(report.find("Partially Matched Nets                  ONE and X"), std::string::npos) << report;
  // U6-1 stands twice in the file, but is listed once.
  EXPECT_NE(report.find("            U5-1            U6-1\r\n"), std::string::npos);
  EXPECT_NE(report.find("Extra Net TWO In "), std::string::npos);
  // The ways to write a node that the board takes, too.
  WriteWholeFile(TestPath("a.NET"), "(\nONE\nU1 1\n U2 1\n)\n(\nTWO\nU1 2\n U2 2\n)\n");
  WriteWholeFile(TestPath("b.NET"), "(\nX\nU1-1\nU2,1\n)\n");
  ASSERT_TRUE(CompareNetlistFiles(TestPath("a.NET"), TestPath("b.NET"), TestPath("c.REP")));
  // The next entry follows directly on the pair, with no nodes listed as different: "U1 1" and "
  // U2 1" have been read as the same nodes as "U1-1" and "U2,1".
  EXPECT_NE(ReadBytes(TestPath("c.REP")).find("ONE and X\r\n\r\nExtra Net TWO"), std::string::npos)
      << ReadBytes(TestPath("c.REP"));
  ScriptDialog("OK_STOP", ButtonOk);
  EXPECT_FALSE(CompareNetlistFiles(TestPath("a.NET"), TestPath("none.NET"), TestPath("d.REP")));
}

}  // namespace
}  // namespace kdx
