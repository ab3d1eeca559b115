// older_boards_test.cpp: boards of the earlier layout program, read and written, and the older binary files.
#include <gtest/gtest.h>

#include "boarddb/connection.h"
#include "files/board_files.h"
#include "files/packed_fields.h"
#include "files/quillbay_board.h"
#include "platform/dialog.h"
#include "support/board_list.h"
#include "support/files.h"

namespace kdx {
namespace {

// Loads boards in the older text and binary forms and compares what arrives in the current board
// with a listing or with single fields. Load writes the given bytes to a file, queues the answer
// to the question about rotations and reads the file; the tests then go through the global
// CurrentBoard and the ForEach functions. Text boards are written out literally, binary ones are
// put together from OldRecord, and one board is also saved again to see that its lines survive.
struct OlderBoards : testing::Test {
  TestBoard board;
  static bool Load(const std::string& bytes) {
    WriteWholeFile(TestPath("old.pcb"), bytes);
    ScriptDialog("YES_NO", ButtonNo);       // no rotations from libraries
    SetBoardFileName(TestPath("old.pcb"));  // beside it lies the log of what was repaired
    return LoadBoardFile(TestPath("old.pcb")) != LoadFailed;
  }
  static Component* First() { return FirstComponent(); }
};

TEST_F(OlderBoards, AQuillbayBoardIsReadAndWrittenAgain) {
  // The second line of six numbers after the names belongs to the designator: its 19 comes out as
  // 90 degrees and mirrored. The closing 1 of the component's own line makes it Unlocked. Layers
  // are renumbered, 6 to 16, 7 to 17 and 13 to 34.
  const std::string text =
      "PCB FILE 4\r\nCOMP\r\nU1\r\nDIP4\r\nNE555\r\n900 1100 60 0 6 7\r\n1000 1100 60 19 6 7\r\n1000 1000 1 0 1\r\n"
      "CP\r\n1000 1000 60 80 4 30 2 13\r\n1\r\nCP\r\n1100 1000 62 62 2 30 1 13\r\n2\r\nENDCOMP\r\n"
      "FA\r\n500 500 100 9 10 1\r\nFT\r\n100 100 900 100 12 6 1\r\nFV\r\n2000 2000 50 28 1\r\n"
      "FF\r\n600 300 700 400 6\r\nNETDEF\r\nGND\r\n1\r\n(\r\nU1-1\r\nU1-2\r\n)\r\n{\r\n1 2 1\r\n}\r\nENDPCB\r\n";
  ASSERT_TRUE(Load(text));
  const Component* part = First();
  ASSERT_TRUE(part);
  EXPECT_EQ(part->Designator->Text, "U1");
  EXPECT_TRUE(part->ShowDesignator && !part->ShowComment && part->Unlocked);
  // The 9 of the FA line has the bits of the first and last quadrant. They meet at 0 degrees, so
  // one arc from 270 to 90 is expected, not two.
  EXPECT_EQ(BoardList().Text(), R"(
'U1' 1000 1100 60 90° mirrored L17 of U1
DIP4 1000 1000 L1
arc 500 500 100 10 270° 90° L1
fill 600 300 700 400 L16
net GND 2 nodes 1 connections 1 routed
pad 1 1000 1000 60 80 30 plane 1 L34 GND of U1
pad 2 1100 1000 62 62 30 square L34 GND of U1
track 100 100 900 100 12 L16
via 2000 2000 50 28 L1
)");

  ASSERT_TRUE(WriteQuillbayBoardFile(TestPath("new.pcb")));
  const std::string written = ReadBytes(TestPath("new.pcb"));
  // Pieces are looked for rather than the whole text. The last one leaves open which node numbers
  // the connection gets but requires the 1 that marks it as routed.
  for (const char* part :
       {"U1\r\nDIP4\r\nNE555\r\n900 1100 60 0 6 7\r\n1000 1100 60 19 6 7\r\n1000 1000 1 0 1\r\n",
        "CP\r\n1000 1000 60 80 4 30 2 13\r\n1\r\n", "FA\r\n500 500 100 9 10 1\r\n", "FT\r\n100 100 900 100 12 6 1\r\n",
        "FF\r\n600 300 700 400 6\r\n", "{\r\n", " 1\r\n}\r\nENDPCB\r\n"})
    EXPECT_NE(written.find(part), std::string::npos) << part << written;
}

// As those of a shield or a switch.
TEST_F(OlderBoards, PadsOfOneNameKeepTheirNets) {
  ASSERT_TRUE(
      Load("PCB FILE 4\r\nCOMP\r\nSW1\r\nSW\r\n\r\n1 1 60 0 6 7\r\n1 1 60 0 6 99\r\n100 100 1 0 1\r\n"
           "CP\r\n100 100 60 60 1 30 1 13\r\n1\r\nCP\r\n300 100 60 60 1 30 1 13\r\n1\r\nENDCOMP\r\n"
           "NETDEF\r\nA\r\n1\r\n(\r\nSW1-1\r\nSW1-1\r\n)\r\n{\r\n1 2 0\r\n}\r\nENDPCB\r\n"));
  // Both nodes read SW1-1, so each has to take a pad of its own. If both found the first pad, the
  // second would be left without a net.
  for (Pad* pad = First()->Pads; pad; AdvancePad(pad)) EXPECT_EQ(pad->Net, CurrentBoard->Nets);
  EXPECT_TRUE(CurrentBoard->Nets && CurrentBoard->Nets->Connections);
}

// The node that isn't there keeps its number, two quadrants that face each other are two arcs, and marks for the film
// are no pads.
TEST_F(OlderBoards, AQuillbayBoardMayNameWhatIsNotThere) {
  ASSERT_TRUE(
      Load("PCB FILE 5\r\nCOMP\r\nR1\r\nAX\r\n\r\n100 100 60 0 6 7\r\n100 100 60 0 6 7\r\n100 100 1 0\r\n"
           "CP\r\n100 100 60 60 1 5 1 13\r\n1\r\n"
           "CP\r\n200 100 60 60 1 5 1 13\r\n2\r\nCP\r\n500 500 300 60 6 5 1 13\r\nX\r\nENDCOMP\r\n"
           "FA\r\n500 500 100 5 10 1\r\nFT\r\n1 1 2 2 3 77\r\nFP\r\n800 900 300 60 5 5 1 13\r\nX\r\n"
           "NETDEF\r\nA\r\n0\r\n(\r\nQ9-1\r\nR1-1\r\nR1-2\r\n)\r\n{\r\n1 2 0\r\n2 3 0\r\n9 1 0\r\n}\r\nENDPCB\r\n"));
  const Component* part = First();
  EXPECT_FALSE(part->Unlocked);
  // The 5 in the hole field comes out as 32 mil, not as 5.
  EXPECT_EQ(FirstComponentPad(part)->HoleSize, Mil(32));
  const Net* net = CurrentBoard->Nets;
  ASSERT_TRUE(net && net->Connections);
  // Of three connections one is left. Node 1 is Q9-1, which has no part, and there is no node 9,
  // so 1-2 and 9-1 go; 2-3 stays because the absent node still counts in the numbering.
  EXPECT_FALSE(net->Connections->Next);
  int arcs = 0;
  WorldBox cross = noBox;
  ForEachArc([&](Arc*) { ++arcs; });
  // The cross of the target at 800, 900 is 300 mil wide, so it reaches 150 to each side. The track
  // on layer 77 must have been dropped, or the box would stretch down to 1, 1.
  ForEachTrack([&](Track* track) { cross = UnionBox(cross, {track->X1, track->Y1, track->X2, track->Y2}); });
  EXPECT_EQ(arcs, 4);  // two quadrants and two rings of the target
  EXPECT_EQ(cross, (WorldBox{Mil(650), Mil(750), Mil(950), Mil(1050)}));
}

// Builds one record of the binary form. Offsets given to Words and Text count from behind the
// letter, which is put in front at the conversion to a string, so the same field lies one byte
// further on in the finished string. A '?' leaves out the layer word, for the settings have other
// fields there.
struct OldRecord {
  std::string bytes;
  OldRecord(char letter, size_t size, int layer = TopLayer) : bytes(size, '\0') {
    if (letter != '?') PutWord(bytes, 8, layer);
    letter_ = letter;
  }
  OldRecord& Words(size_t at, std::initializer_list<int> values) {
    for (int value : values) PutWord(bytes, at, value), at += 2;
    return *this;
  }
  OldRecord& Text(size_t at, size_t length, const char* text) {
    PutShortText(bytes, at, length, text);
    return *this;
  }
  operator std::string() const { return letter_ + bytes; }

 private:
  char letter_;
};

TEST_F(OlderBoards, AnOlderBinaryBoardIsReadUpToWhereItEnds) {
  // A text field needs one byte more than its length: 32 characters at 31 end exactly at 64. The
  // record goes in twice below, as a component is followed by two texts, then its pads and an 'e'.
  const std::string text = OldRecord('x', 64, TopOverlayLayer).Words(20, {1000, 1100, 60, 1, 90}).Text(31, 32, "U1");
  std::string bytes = "\nPCB FILE 8";
  bytes += OldRecord('c', 84).Text(20, 12, "LONGPATTERN1").Words(35, {1000, 1000});
  bytes += text + text;
  for (int n : {1, 2}) {
    std::string pad =
        OldRecord('p', 30, MultiLayer).Words(12, {900 + n * 100, 1000, 60, 70, 30, 2}).Text(25, 4, n == 1 ? "1" : "2");
    PutLong(pad, 5, 1);
    bytes += pad;
  }
  bytes += "e";
  std::string track = OldRecord('t', 27).Words(12, {1000, 1000, 1100, 1000, 12});
  // The track names its net and its connection by number, although both records come later in the
  // file, so the links can be made only once those are read.
  PutLong(track, 5, 1);
  PutLong(track, 23, 1);
  bytes += track;
  bytes += OldRecord('f', 20, BottomLayer).Words(12, {600, 300, 700, 400});
  bytes += OldRecord('a', 36, BottomLayer).Words(12, {500, 500, 100, 0, 90}).Words(30, {12});
  std::string routedVia = OldRecord('v', 26).Words(12, {1100, 1000, 50, 28});
  PutLong(routedVia, 5, 1);
  PutLong(routedVia, 23, 1);
  bytes += routedVia;
  bytes += OldRecord('n', 37).Text(10, 20, "GND").Words(31, {15, 50});
  for (int n : {1, 2}) {
    // Nodes and the connection are plain strings with the letter at 0, so their sizes and offsets
    // include it.
    std::string node(11, '\0');
    node[0] = 'd';
    PutLong(node, 3, 1);
    PutLong(node, 7, n);
    bytes += node;
  }
  std::string connection(17, '\0');
  connection[0] = 'k';
  PutLong(connection, 3, 1);
  PutLong(connection, 7, 2);
  connection[15] = RoutedFlag;
  bytes += connection;
  OldRecord settings('?', 66);
  settings.Words(0, {500, 600, 700, 800}).Words(12, {50, 100, 40, 20, BottomLayer});
  PutByte(settings.bytes, 9, 1);
  // One visibility byte per layer starts at 23. Just the bottom layer's is set, so the top layer
  // has to come out hidden.
  PutByte(settings.bytes, 23 + BottomLayer, 1);
  bytes += std::string(settings) + '\0';

  ASSERT_TRUE(Load(bytes));
  EXPECT_EQ(GetOriginY(), Mil(600));
  EXPECT_EQ(GetLocationX(), Mil(700));
  EXPECT_EQ(GetVisibleGrid1(), Mil(100));
  EXPECT_EQ(GetSnapGrid(), Mil(20));
  EXPECT_EQ(GetCurrentLayer(), BottomLayer);
  EXPECT_TRUE(IsLayerVisible(BottomLayer) && !IsLayerVisible(TopLayer));
  const Component* part = First();
  ASSERT_TRUE(part);
  EXPECT_EQ(part->Designator->Text, "U1");
  EXPECT_EQ(part->Designator->Rotation, 90);
  const Net* net = CurrentBoard->Nets;
  ASSERT_TRUE(net && net->Connections);
  EXPECT_EQ(net->TrackWidth, Mil(15));
  ForEachTrack([&](Track* t) {
    EXPECT_EQ(t->Net, net);
    EXPECT_EQ(t->Connection, net->Connections);
  });
  ForEachVia([&](Via* via) { EXPECT_EQ(via->Connection, net->Connections); });
  EXPECT_EQ(BoardList().Text(), R"(
LONGPATTERN1 1000 1000 L1
arc 500 500 100 12 0° 90° L16
fill 600 300 700 400 L16
net GND 2 nodes 1 connections 1 routed
pad 1 1000 1000 60 70 30 square L34 GND of U1
pad 2 1100 1000 60 70 30 square L34 GND of U1
track 1000 1000 1100 1000 12 L1 GND
via 1100 1000 50 28 L1 GND
)");

  // The header is 11 bytes long, so the first cut leaves one byte of the first record. Steps of 7
  // then end the file at varied places within and between records.
  for (size_t size = 12; size < bytes.size(); size += 7) {
    ClearBoard(CurrentBoard);
    for (int left = 2; left > 0; --left) ScriptDialog("OK_STOP", ButtonOk);
    Load(bytes.substr(0, size));  // a message or what was there, and nothing worse
    // How many messages appear depends on the cut. Answers left over are removed so that they
    // can't serve the next round.
    TakeUnusedScripts();
  }
}

}  // namespace
}  // namespace kdx
