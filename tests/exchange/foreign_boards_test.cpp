// foreign_boards_test.cpp: boards of other programs, whole and cut off.
#include "exchange/foreign_boards.h"

#include <gtest/gtest.h>

#include "boarddb/connection.h"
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
    for (size_t size = 0; size < text.size(); size += 11) Import(import, text.substr(0, size));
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

}  // namespace
}  // namespace kdx
