// binary_board_test.cpp: the binary board file: what is written comes back, old versions are read, damage is noticed.
#include "files/binary_board.h"

#include <gtest/gtest.h>

#include "boarddb/flags.h"
#include "boarddb/settings.h"
#include "boarddb/undo.h"
#include "files/binary_words.h"
#include "files/legal_codes.h"
#include "files/text_board.h"
#include "platform/dialog.h"
#include "support/board_image.h"
#include "support/boards.h"
#include "support/files.h"
#include "support/random_editor.h"
#include "support/screen.h"

namespace kdx {
namespace {

// Builds files word by word.
struct Words {
  std::string bytes;

  // Each word takes two bytes with the low one first, so 500, which is 0x01F4, is written as F4
  // 01. Higher bits are dropped.
  Words& Put(std::initializer_list<int> words) {
    for (int word : words) {
      bytes += static_cast<char>(word);
      bytes += static_cast<char>(word >> 8);
    }
    return *this;
  }
  // A string is one word that holds its length on top of StringWord, then its bytes. An odd length
  // is filled up with one byte so that the next word starts at an even offset; the length doesn't
  // count that byte.
  Words& Text(const std::string& text) {
    Put({StringWord + static_cast<int>(text.size())});
    bytes += text;
    if (text.size() % 2) bytes += '\x5A';
    return *this;
  }
  std::string Write() {
    // Files consist of blocks of 4096 bytes. The size is rounded up and the rest filled with
    // zeros: 300 bytes become 4096, and 4096 stay as they are.
    bytes.resize((bytes.size() + 4095) / 4096 * 4096);
    const std::string path = TestPath("words.pcb");
    WriteWholeFile(path, bytes);
    return path;
  }
};

// Writes the current board, reads it into another one and writes that: the same board and the same bytes.
void ExpectRoundTrip() {
  const std::string first = TestPath("1.pcb"), second = TestPath("2.pcb");
  ASSERT_TRUE(WriteBinaryBoardFile(first));
  const std::string board = DescribeBoardInOrder();
  const SettingsBlocks settings = GetSettingsBlocks();
  TestBoard other;
  // The settings are wiped before reading, so the comparison further down can succeed only if they
  // came from the file.
  GetSettingsBlocks() = {};
  const BinaryBoardResult result = ReadBinaryBoardFile(first);
  EXPECT_TRUE(result.Read);
  EXPECT_TRUE(result.HasBoardRecord);
  ASSERT_TRUE(WriteBinaryBoardFile(second));
  const std::string bytes = ReadBytes(first);
  EXPECT_TRUE(bytes == ReadBytes(second)) << "the second writing differs";
  EXPECT_EQ(bytes.size() % 4096, 0u);
  EXPECT_TRUE(settings == GetSettingsBlocks());
  // Tracks stand by direction in the file, so the board only compares from the second reading on.
  const std::string again = DescribeBoardInOrder();
  TestBoard third;
  ReadBinaryBoardFile(second);
  EXPECT_TRUE(again == DescribeBoardInOrder());
  // The first board can't be compared text by text, as the order of its tracks may have changed.
  // An equal number of lines at least shows that no record was lost or added.
  EXPECT_EQ(std::count(board.begin(), board.end(), '\n'), std::count(again.begin(), again.end(), '\n'));
}

TEST(BinaryBoard, TheExampleComesBack) {
  TestBoard board;
  ASSERT_TRUE(ReadTextBoardFile(examplePath).Read);
  ExpectRoundTrip();
}

TEST(BinaryBoard, AnyBoardComesBack) {
  for (int seed = 1; seed <= 12; ++seed) {
    TestBoard board;
    RandomEditor editor(seed);
    for (int command = 0; command < 60; ++command) editor.Run(command < 20);
    ClearUndoStack();
    // One value in each of four settings blocks is set by hand, which gives the comparison of the
    // settings in ExpectRoundTrip something to find.
    GetSettingsBlocks().Router.LayerDirection[3] = 2;
    GetSettingsBlocks().Photoplot.CentreOnFilm = true;
    GetSettingsBlocks().ShapeRouter.SlantSetbackOn = false;
    GetSettingsBlocks().Plotter.PrintColours[7] = 0xFF8000;
    ExpectRoundTrip();
    // An ASSERT inside ExpectRoundTrip leaves only that function. This line ends the loop as well,
    // and names the seed that repeats the failure.
    if (HasFailure()) FAIL() << "seed " << seed;
  }
}

TEST(BinaryBoard, AnEmptyBoardIsOneBlock) {
  TestBoard board;
  const std::string path = TestPath("empty.pcb");
  ASSERT_TRUE(WriteBinaryBoardFile(path));
  // Even a board without records takes a whole block.
  EXPECT_EQ(GetFileSize(path), 4096);
}

// 500 mil in one word, counts with the low word first, one shape for all layers.
TEST(BinaryBoard, ReadsTheOldestVersion) {
  ScriptDialog("YES_NO", ButtonNo);  // no rotations from libraries
  Words file;
  file.Text("PCB FILE 9 VERSION 1.10").Put({1, 0, 1, 0, 2, 0, 1, 0, 0, 0, 0, 0, 1, 0, 0, 0, 2, 0, 0, 0});
  file.Text("M").Text("DIP2").Put({0x100, 500, 600, 0, 0, 0, 0, 1, 0, 1});
  file.Put({TagWord + 0x01, 18, TagWord + 0x12, 60, TagWord + 0x15, 9, 500, 700})
      .Text(" 0.0")
      .Put({0, 0, 0, 0})
      .Text("U1");
  file.Put({500, 700}).Text("90").Put({0, 0, 0, 0}).Text("");
  // The first pad gives its sizes and both coordinates under tags. The second gives only tag 0x0E
  // anew and leaves out the rest.
  file.Text("p").Put({TagWord + 0x09, 60, TagWord + 0x0A, 50, TagWord + 0x0E, 500, TagWord + 0x0F, 600, 2}).Text("1");
  file.Put({TagWord + 0x0E, 600, 2}).Text("2").Text("E");
  file.Text("TN").Put({TagWord + 0x01, 129, TagWord + 0x02, 1, TagWord + 0x03, 12, 1, 2, 3, 5, 1});
  // The nodes are pairs of component and pad, and the third one asks for pad 7 of a part that has
  // two. Of the connections on the next line, the first joins nodes 1 and 2, and the second joins
  // node 1 to that missing third, so it has to go too.
  file.Text("N").Text("GND").Put({10, 50, 2, 1}).Text("(").Put({1, 1, 1, 2, 1, 7}).Text(")");
  file.Text("{").Put({1, 2, 9, 0, 5, 1, 3, 9, 0, 5}).Text("}").Text("Z").Put({EndWord});
  TestBoard board;
  EXPECT_TRUE(ReadBinaryBoardFile(file.Write(), 0).Read);

  const Component* part = FirstComponent();
  ASSERT_TRUE(part);
  // A mil has 10000 units, so the 500 of the file becomes 500'0000.
  EXPECT_EQ(part->X, 500'0000);
  EXPECT_EQ(part->Layer, BottomLayer);
  EXPECT_FALSE(part->Unlocked);
  EXPECT_TRUE(IsPrimitiveSelected(part));
  EXPECT_EQ(part->Designator->Font, 1);
  const Pad* pad = part->Pads;
  ASSERT_TRUE(pad && pad->Next);
  EXPECT_EQ(pad->Name, "1");
  EXPECT_EQ((WorldPoint{pad->MidSizeX, pad->BottomSizeY}), (WorldPoint{60'0000, 50'0000}));
  EXPECT_EQ(pad->BottomShape, RectangularShape);
  const Net* net = FirstNet();
  ASSERT_TRUE(net);
  EXPECT_EQ(CountList(net->Nodes.First), 2);  // the third names a pad that isn't there, and so does a connection
  EXPECT_EQ(CountList(net->Connections.First), 1);
  EXPECT_EQ(net->StartNode, net->Nodes.First);
  const Track* track = nullptr;
  ForEachTrack([&](Track* t) { track = t; });
  ASSERT_TRUE(track);
  EXPECT_EQ(track->Layer, TopLayer);
  EXPECT_EQ(track->Net, net);
  EXPECT_EQ(track->Connection, net->Connections.First);
  EXPECT_EQ(track->X2, 3'0000);
}

// Vias lie on no layer, whatever layer is in force.
TEST(BinaryBoard, ABoardOfViasNeedsNoRepair) {
  Words file;
  // The twenty words are ten counts of two words each, and the sixth count is the one for vias.
  file.Text("PCB FILE 9 VERSION 1.10").Put({0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 1, 0, 0, 0, 0, 0, 0, 0, 0, 0});
  file.Text("V").Put({TagWord + 0x05, 50, TagWord + 0x06, 28, 500, 600, 0}).Text("Z").Put({EndWord});
  TestBoard board;
  EXPECT_TRUE(ReadBinaryBoardFile(file.Write(), 0).Read);
  int vias = 0;
  ForEachVia([&](Via* via) {
    ++vias;
    EXPECT_FALSE(HasReplacedCodes(via));
  });
  EXPECT_EQ(vias, 1);
}

TEST(BinaryBoard, DamageIsReported) {
  StartScreen();
  const std::string path = TestPath("cut.pcb");
  {
    TestBoard board;
    // A thousand tracks make the file longer than two blocks, which the cuts below need in order
    // to differ from one another.
    for (int i = 0; i < 1000; ++i) PlaceTrack(0, Mil(i), Mil(100 + i), Mil(i));
    ASSERT_TRUE(WriteBinaryBoardFile(path));
  }
  const std::string bytes = ReadBytes(path);
  ASSERT_GT(bytes.size(), 2 * 4096u);
  // The last two sizes are whole blocks, so a length that divides evenly proves nothing: the
  // reader has to miss the end of the data. Each cut brings one message and a refusal.
  for (size_t size : {size_t{0}, size_t{1}, size_t{4096}, bytes.size() - 4096}) {
    WriteWholeFile(path, bytes.substr(0, size));
    TestBoard board;
    ScriptDialog("OK_STOP", ButtonOk);
    EXPECT_FALSE(ReadBinaryBoardFile(path).Read) << size;
  }
  {
    TestBoard board;
    // The writer accepts a track below the board. It is the reader that reports it and moves it to
    // 0, and unlike a cut file this one still counts as read.
    PlaceTrack(0, -Mil(500), Mil(100), -Mil(500));
    ASSERT_TRUE(WriteBinaryBoardFile(path));
  }
  TestBoard board;
  ScriptDialog("OK_STOP", ButtonOk);
  EXPECT_TRUE(ReadBinaryBoardFile(path).Read);
  ForEachTrack([](Track* track) { EXPECT_EQ(track->Y1, 0) << "no board reaches further down"; });
}

TEST(BinaryBoard, ComponentsMayReachOverTheEdge) {
  const std::string path = TestPath("edge.pcb");
  {
    TestBoard board;
    PlaceComponent(Mil(10), Mil(1000), 3);
    ASSERT_TRUE(WriteBinaryBoardFile(path));
  }
  TestBoard board;
  // The stamp is set as if the board belonged to this file. That it is still the same after
  // reading is how the test sees that nothing was taken for damage, though the box of the
  // component reaches below 0.
  board.board->Saved.Stamp = GetFileStamp(path).value();
  EXPECT_TRUE(ReadBinaryBoardFile(path).Read);
  EXPECT_LT(FirstComponent()->BoxX1, 0);
  EXPECT_EQ(board.board->Saved.Stamp, GetFileStamp(path)) << "nothing is damaged";
}

// Mirrored texts of earlier boards have it; those that match a text without a turn are to be found.
TEST(BinaryBoard, AWholeTurnIsNone) {
  TestBoard board;
  Component* part = NameComponent(PlaceComponent(Mil(1000), Mil(1000), 1), "U1");
  part->Rotation = part->Designator->Rotation = 360;
  ASSERT_TRUE(WriteBinaryBoardFile(TestPath("turn.pcb")));
  TestBoard other;
  ASSERT_TRUE(ReadBinaryBoardFile(TestPath("turn.pcb")).Read);
  EXPECT_EQ(FirstComponent()->Rotation, 0);
  EXPECT_EQ(FirstComponent()->Designator->Rotation, 0);
}

// Numbers and words that a reader would take for something else: the old file stays.
TEST(BinaryBoard, WhatCannotBeReadBackIsNotWritten) {
  StartScreen();
  const std::string path = TestPath("old.pcb");
  WriteWholeFile(path, "old");
  TestBoard board;
  Net* net = NewNetAndAdd();
  // The class is a signed 16 bit number, so the cast keeps the bits of 0xA123 and the value itself
  // is -24285.
  net->Class = static_cast<std::int16_t>(0xA123);
  ScriptDialog("OK_STOP", ButtonOk);
  EXPECT_FALSE(WriteBinaryBoardFile(path));
  // The refusal must leave the target as it was, so a file under that name can't be emptied or
  // replaced before the board has proved writable.
  EXPECT_EQ(ReadBytes(path), "old");
}

}  // namespace
}  // namespace kdx
