// foreign_boards_test.cpp: boards of other programs, whole and cut off.
#include "exchange/foreign_boards.h"

#include <gtest/gtest.h>

#include "boarddb/connection.h"
#include "boarddb/settings.h"
#include "platform/dialog.h"
#include "support/boards.h"
#include "support/files.h"

namespace kdx {
namespace {

struct ForeignBoards : testing::Test {
  TestBoard board;

  static void Import(bool (*import)(const std::string&), const std::string& text) {
    ClearBoard(CurrentBoard);
    WriteWholeFile(TestPath("in.pcb"), text);
    ScriptDialog("YES_NO", ButtonNo);  // no rotations from libraries
    EXPECT_TRUE(import(TestPath("in.pcb")));
    TakeUnusedScripts();
  }
  // Cut off anywhere, a file gives a part of the board.
  static void ImportCut(bool (*import)(const std::string&), const std::string& text) {
    for (size_t size = 0; size < text.size(); size += 17) Import(import, text.substr(0, size));
  }
  static int Count(auto forEach) {
    int count = 0;
    forEach([&](auto*) { ++count; });
    return count;
  }
};

TEST_F(ForeignBoards, TangoRecordsMayComeInAnyOrder) {
  const std::string text = R"(TANGO PCB 2.0
LINE 12 0 1000 1000 1100 1000 7 3 0
LINE 12 15 1000 1000 1100 1000 7 0 0
PAD SQ 60 60 30 ML GT "1" 1000 1000 7 3 0
PAD EL 60 80 30 ML NC 2 1100 1000 7 3 0
PAD EL 60 80 30 ML NC 3 1200 1000 7 3 0
PAD EL 60 60 0 BL NC 1 500 500 9 0 0
TEXT ".REFDES" 80 5 0 8 900 1200 0 0 0 0 3 0
TEXT "a \"b\" c" 50 0 0 8 100 100 0 0 0 0 0 0
POLY 0 4 0 0 0 PNT 10 10 PNT 90 10 PNT 90 50 PNT 10 50
ARC 100 300 90 10 1 2000 2000 0 0 0
VIA XX 50 28 XX 1500 1500 7 0 0
COMP U1 x NE555 DIP8 x 1000 1000 0 0 0 0 3 0
NET GND 7 0 0 0 NP
NET OTHER 9 0 0 0 XX
)";
  Import(ImportTango, text);
  const Component* part = FirstComponent();
  ASSERT_TRUE(part);
  EXPECT_EQ(part->Designator->Text, "U1");
  EXPECT_TRUE(part->Designator->Mirrored && part->Designator->Rotation == 90 && part->Designator->X == Mil(900));
  EXPECT_FALSE(part->Unlocked);
  const Net* net = CurrentBoard->Nets;
  ASSERT_TRUE(net);
  EXPECT_FALSE(net->Next);
  int connections = 0, routed = 0;
  ForEachConnection([&](Connection* c) {
    ++connections;
    routed += IsConnectionRouted(c);
  });
  EXPECT_EQ(connections, 2);
  EXPECT_EQ(routed, 1);  // what no line of the file joins
  ForEachOwnedTrack([&](Track* t) { EXPECT_TRUE(t->Net == net && t->Width == Mil(12)); });
  ForEachFill([](Fill* f) { EXPECT_TRUE(f->X2 == Mil(90) && f->Y2 == Mil(50)); });
  ForEachArc([](Arc* a) { EXPECT_TRUE(a->StartAngle == 300 && a->EndAngle == 30 && a->Layer == BottomLayer); });
  ForEachString([](TextString* s) { EXPECT_EQ(s->Text, "a \"b\" c"); });
  ForEachPad([](Pad* p) { EXPECT_TRUE(p->Layer == BottomLayer && !p->Net); });
  EXPECT_FALSE(CurrentBoard->UndoGroups);
  ImportCut(ImportTango, text);
}

TEST_F(ForeignBoards, ItemsOfNumbersBecomeWhatTheirCodesSay) {
  const std::string text = R"(10
30 100 300 200 200 1
20 500 2 500 0 1
20 600 2 600 5 1
20 700 276 700 1 129
20 800 20 700 2 129
15 10 30 10 20 262
15 10 30 10 20 6
11 900 50 900 5 1
50 100 5 100 33 135
0 16961 0 67 0 131
1
HELLO
5 1000 1000 7
0 0 0 0 0
1
U1
DIP8
NE555
0 0 0 0 4 2 700 700
)";
  Import(ImportPcb312, text);
  ForEachTrack([](Track* t) { EXPECT_TRUE(t->Width == Mil(12) && t->X2 == Mil(300) && t->Layer == TopLayer); });
  EXPECT_EQ(Count(ForEachTrack), 1);
  ForEachVia([](Via* via) { EXPECT_TRUE(via->Diameter == Mil(50) && via->HoleSize == Mil(32)); });
  std::vector<std::string> pads;
  const auto list = [&](Pad* p) {
    pads.push_back(p->Name + " " + std::to_string(p->TopSizeX / Mil(1)) + " " + std::to_string(p->TopSizeY / Mil(1)) +
                   " " + std::to_string(p->Layer));
  };
  ForEachPad(list);
  ForEachOwnedPad(list);
  std::sort(pads.begin(), pads.end());
  EXPECT_EQ(pads, (std::vector<std::string>{"1 120 50 34", "1 20 10 16", "2 50 120 34", "5 70 70 34"}));
  EXPECT_EQ(Count(ForEachFill), 1);
  EXPECT_EQ(Count(ForEachArc), 2);
  ForEachString([](TextString* s) { EXPECT_EQ(s->Text, "HELLO"); });
  ImportCut(ImportPcb312, text);

  // A component may name items that aren't there; one of them is a text.
  Import(ImportPcb312, "2\n50 100 5 100 33 135\n0 16961 0 67 0 131\n0\n1\nU1\nX\nY\n0 0 0 0 -5 2000000000 0 0\n");
  ForEachOwnedString([](TextString* s) { EXPECT_TRUE(s->Text == "ABC" && s->Rotation == 270 && s->Mirrored); });
  EXPECT_EQ(Count(ForEachOwnedString), 1);
}

TEST_F(ForeignBoards, PadsSectionsBecomePartsNetsAndRoutes) {
  const std::string text = R"(*PADS2000-V1.0-MILS*
*PCB*        GENERAL PARAMETERS
UNITS 0
USERGRID 25 25
ORIGIN 1000 1000
PADTOPAD 13

*REMARK* a remark
*TEXT*       FREE TEXT
100 200 90 1 100 10 N M
HELLO WORLD
*LINES*      LINES ITEMS
L1 LINES 0 0 1
OPEN 3 10 1
0 0
100 0
100 100
C1 COPPER 500 500 1 GND
COPCLS 7 10 16
0 0
200 0
200 100
100 100
100 200
0 200
0 0
*PARTDECAL*  ITEMS
DIP2 I 0 0 0 100 0 1 2 1 0
OPEN 2 8 0
0 50
100 50
T0 0
T100 0
PAD 0 3
-2 60 S 30
-1 60 R 30
0 60 R 30
STANDARDVIA I 0 0 0 0 0 0 0 1 0
PAD 0 3
-2 40 R 20
-1 40 R 20
0 40 R 20
*PARTTYPE*   ITEMS
RES DIP2 I RES 0 0 0
*PART*       ITEMS
R1 RES 100 100 90 U N 0 0 0 0
R2 RES 1100 100 0 G M 0 0 0 0
*ROUTE*
*SIGNAL* GND 15
R1.2 R2.1 R
100 200 1 15
600 200 16 0
1100 100 31 0

*SIGNAL* VCC 0
R1.1 R2.2 U
100 100 1 0
1000 100 31 0

*END*     OF ASCII OUTPUT FILE
)";
  ScriptDialog("PADS_LAYERS", ButtonOk);
  Import(ImportPads, text);
  std::vector<std::string> found;
  const auto at = [](Length x, Length y) { return std::to_string(x / Mil(1)) + "," + std::to_string(y / Mil(1)); };
  ForEachComponent([&](Component* c) {
    found.push_back(c->Designator->Text + " " + at(c->X, c->Y) + " " + std::to_string(c->Layer) +
                    (c->Unlocked ? "" : " locked"));
    for (Pad* pad = FirstComponentPad(c); pad; pad = NextPad(pad))
      found.push_back(c->Designator->Text + "-" + pad->Name + " " + at(pad->X, pad->Y) + " " +
                      (pad->Net ? pad->Net->Name : ""));
  });
  ForEachVia(
      [&](Via* via) { found.push_back("via " + at(via->X, via->Y) + " " + std::to_string(via->HoleSize / Mil(1))); });
  ForEachString([&](TextString* s) {
    found.push_back(s->Text + " " + at(s->X, s->Y) + " " + std::to_string(s->Height / Mil(1)));
  });
  std::sort(found.begin(), found.end());
  EXPECT_EQ(found, (std::vector<std::string>{"HELLO WORLD 1100,1200 60", "R1 1100,1100 1", "R1-1 1100,1100 VCC",
                                             "R1-2 1100,1200 GND", "R2 2100,1100 16 locked", "R2-1 2100,1100 GND",
                                             "R2-2 2000,1100 VCC", "via 1600,1200 20"}));
  int routed = 0, copper = 0, filled = 0;
  ForEachConnection([&](Connection* c) { routed += IsConnectionRouted(c); });
  ForEachTrack([&](Track* t) {
    copper += t->Connection != nullptr;
    filled += t->Net && !t->Connection;
  });
  EXPECT_EQ(routed, 1);
  EXPECT_EQ(copper, 2);
  EXPECT_GT(filled, 20);  // the outline of an L, and strips inside
  EXPECT_EQ(GetDesignRuleSettings().PadClearance, Mil(6.5));
  for (int layer : {int(TopOverlayLayer), int(MultiLayer), int(ConnectionLayer), int(PadHoleLayer)})
    EXPECT_TRUE(IsLayerVisible(layer)) << layer;
  EXPECT_FALSE(IsLayerVisible(5));

  for (std::size_t size = 0; size < text.size(); size += 71) {
    ScriptDialog("PADS_LAYERS", ButtonOk);
    ScriptDialog("OK_STOP", ButtonOk);
    Import(ImportPads, text.substr(0, size));
  }
}

TEST_F(ForeignBoards, PdifBlocksBecomeComponentsAndNets) {
  const std::string text = R"(% a board {
{COMPONENT BOARD.PCB
 {ENVIRONMENT {LYRSTR PADCOM 1 SOLDER 2 SLKSCR 3 PADINT 4 PIN 5} {DBUNIT MIL} {DBGRID 10}}
 {DETAIL
  {ANNOTATE [LY SLKSCR][WD 1] {L 10 10 50 10 50 50} {T "two  words" 10 20} [TS 5][LY COMP] {C 100 100 10}}
  {PAD_DEF {PAD 3 ROUND60 R60}
   {PAD_STACK R60 {PIC [WD 0][LY PADCOM] {C 0 0 3} [LY SOLDER] {C 0 0 3} [LY PIN] {C 0 0 2}}}}
  {SUBCOMP
   {COMP_DEF DIP2 {PIN_DEF {P 1 {PT 3}{PLOC 0 0}} {P 2 {PT 3}{PLOC 10 0}}} {PIC [LY SLKSCR][WD 1] {R 0 0 10 5}}}
   {I DIP2 U1 {ATR {IN {PL 200 200}{RO 1}{NL 0 5}{PS T}}} {CN 1 GND 2 VCC}}
   {I DIP2 U2 {ATR {IN {PL 300 200}{PS B}}} {CN GND VCC}}
   {I NONE U3}}
  {NET_DEF {N GND {DG [LY PADCOM][WD 2] {W 200 200 300 200} {V 250 200 3}}} {N VCC}
   {N ? {DG [LY SOLDER]{POLY {POLYAP 1}{OL 4 400 400 500 400 500 500 400 500}}}}}}}
)";
  ScriptDialog("PDIF_LAYERS", ButtonOk);
  ScriptDialog("OK_STOP", ButtonOk);  // U3 has no definition
  Import(ImportPdif, text);
  EXPECT_TRUE(IsPdifText(TestPath("in.pcb")));
  std::vector<std::string> found;
  const auto at = [](Length x, Length y) { return std::to_string(x / Mil(1)) + "," + std::to_string(y / Mil(1)); };
  ForEachOwnedPad([&](Pad* pad) {
    found.push_back(pad->Owner->Designator->Text + "-" + pad->Name + " " + at(pad->X, pad->Y) + " " +
                    std::to_string(pad->TopSizeX / Mil(1)) + " " + std::to_string(pad->HoleSize / Mil(1)) + " " +
                    std::to_string(pad->Layer) + " " + (pad->Net ? pad->Net->Name : ""));
  });
  std::sort(found.begin(), found.end());
  EXPECT_EQ(found, (std::vector<std::string>{"U1-1 2000,2000 70 50 34 GND", "U1-2 2000,2100 70 50 34 VCC",
                                             "U2-1 3000,2000 70 50 34 GND", "U2-2 3100,2000 70 50 34 VCC"}));
  ForEachVia([&](Via* via) { EXPECT_TRUE(via->Diameter == Mil(70) && via->HoleSize == Mil(50) && via->Net); });
  ForEachFill([](Fill* fill) { EXPECT_TRUE(fill->X1 == Mil(4000) && fill->Layer == BottomLayer); });
  EXPECT_EQ(Count(ForEachFill), 1);
  EXPECT_EQ(Count(ForEachTrack), 3);
  EXPECT_EQ(Count(ForEachConnection), 2);
  ForEachString([](TextString* s) { EXPECT_EQ(s->Text, "two words"); });

  for (std::size_t size = 0; size < text.size(); size += 41) {
    WriteWholeFile(TestPath("cut.pcb"), text.substr(0, size));
    ClearBoard(CurrentBoard);
    ScriptDialog("PDIF_LAYERS", ButtonOk);
    for (const char* name : {"OK_STOP", "OK_STOP"}) ScriptDialog(name, ButtonOk);
    EXPECT_FALSE(ImportPdif(TestPath("cut.pcb")));
    OperationAborted = false;
    TakeUnusedScripts();
  }
}

}  // namespace
}  // namespace kdx
