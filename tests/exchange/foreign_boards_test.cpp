// foreign_boards_test.cpp: the sample boards of other programs, which hold every kind of record, whole and cut off.
#include "exchange/foreign_boards.h"

#include <gtest/gtest.h>

#include <numeric>
#include <set>
#include <sstream>

#include "boarddb/settings.h"
#include "common/kept_names.h"
#include "common/options.h"
#include "common/value_scope.h"
#include "files/board_files.h"
#include "files/text_board.h"
#include "platform/dialog.h"
#include "support/board_list.h"
#include "support/files.h"

namespace kdx {
namespace {

// Each test starts with a board of its own and with the foreign readers registered, and the
// options are reset afterwards because a load can change them, as Pads shows for the text height.
// The static helpers all work on CurrentBoard: Open loads one text with scripted answers, Found
// builds on it to load a sample three ways and compare the lists, and OpenCut feeds it shortened
// samples. After Found, the current board is the one read back from the saved copy, not the one
// that was imported.
struct ForeignBoards : testing::Test {
  TestBoard board;
  ForeignBoards() { RegisterForeignBoards(); }
  void TearDown() override { *Options = {}; }

  static std::string Sample(const char* name) {
    return ReadBytes(ProjectPath(std::string("tests/exchange/samples/") + name));
  }
  // The text goes through a real file because LoadBoardFile takes a path. The board is cleared and
  // set up again first, so several calls within one test don't pile up their records.
  static LoadResult Open(const std::string& text, std::initializer_list<const char*> dialogs) {
    ClearBoard(CurrentBoard);
    InitBoard();
    WriteWholeFile(TestPath("in.pcb"), text);
    SetBoardFileName(TestPath("in.pcb"));
    // YES_NO is declined and other dialogs are accepted. A name that stands twice in the list is
    // scripted twice. A test that needs Yes scripts it before the call and leaves YES_NO out of
    // the list, as Pdif does.
    for (const char* name : dialogs) ScriptDialog(name, std::string_view(name) == "YES_NO" ? ButtonNo : ButtonOk);
    const LoadResult result = LoadBoardFile(TestPath("in.pcb"));
    // A load that fails early may never show some of the dialogs. Their scripts are dropped here,
    // or they would answer a dialog of the next load.
    TakeUnusedScripts();
    return result;
  }
  // Opens the sample, whole and unharmed, and again what is saved of it.
  static std::string Found(const char* name, std::initializer_list<const char*> dialogs) {
    EXPECT_EQ(Open(Sample(name), dialogs), Loaded);
    // Loading is not an edit, so it must not leave anything to undo.
    EXPECT_FALSE(CurrentBoard->UndoGroups);
    const std::string found = BoardList().Text();
    // From here to the end of the function the hook does nothing, so a dialog that doesn't match
    // its script in the two further loads is not reported through it. The first load above still
    // runs with the hook as it was.
    const ValueScope<decltype(whenScriptFails)> questions(whenScriptFails, [](const std::string&) {});
    std::string withoutEnd = Sample(name);  // as some programs leave it, and some editors
    // The index of the last character to keep, plus one, is where the erasing starts. For a text
    // of line ends alone, npos + 1 wraps to 0 and everything goes.
    withoutEnd.erase(withoutEnd.find_last_not_of("\r\n\x1A") + 1);
    EXPECT_EQ(Open(withoutEnd, dialogs), Loaded);
    EXPECT_EQ(BoardList().Text(), found) << "without its last line end";
    EXPECT_TRUE(WriteTextBoardFile(TestPath("saved.pcb")));
    // No dialogs are scripted, since the program's own text form needs no answers about layers or
    // nets.
    EXPECT_EQ(Open(ReadBytes(TestPath("saved.pcb")), {}), Loaded);
    EXPECT_EQ(BoardList().Text(), found);
    return found;
  }
  // Cut off anywhere, a file gives a part of the board, or a message.
  static void OpenCut(const char* name, std::initializer_list<const char*> dialogs) {
    const std::string text = Sample(name);
    const ValueScope<decltype(whenScriptFails)> messages(whenScriptFails, [](const std::string&) {});
    // The cuts fall at 0, 53, 106 and so on, beginning with an empty file and staying below the
    // whole size. The result of Open is ignored, as either outcome is allowed; what counts is that
    // each load returns.
    for (size_t size = 0; size < text.size(); size += 53) Open(text.substr(0, size), dialogs);
  }
};

TEST_F(ForeignBoards, Tango) {
  // The list starts with a line end and has one record per line, sorted as text, so the order of
  // records in the file plays no part. Places and sizes are in mil, L is the layer, and a net name
  // or "of R1" follows where the record belongs to a net or a component.
  EXPECT_EQ(Found("tango.pcb", {"YES_NO", "OK_STOP"}), R"(
'.TYPE' 100 300 60 0° L18
'10K' 2000 1000 60 0° L17 of R1
'R1' 2000 1000 60 0° L17 of R1
'U1' 900 1200 80 90° mirrored L17 of U1
'pin 1' 1000 900 40 90° L17 of U1
'电源 "A"' 100 100 60 0° L17
AXIAL0.4 2000 1000 locked L1
DIP4 1000 1000 locked L1
arc 1150 1350 50 10 0° 360° L17 of U1
arc 2000 2000 100 10 300° 30° L16 GND
fill 1600 1600 1700 1800 L1
fill 2500 100 2900 500 L16
fill 980 980 1020 1020 L21 of U1
net +5V 3 nodes 2 connections 1 routed
net GND 2 nodes 1 connections 1 routed
pad 1 1000 1000 60 60 30 square plane 1 L34 GND of U1
pad 1 2000 1000 60 60 30 plane 2 L34 GND of R1
pad 1 500 500 50 50 0 square L16 +5V
pad 2 1000 1300 60 80 30 L34 +5V of U1
pad 2 2400 1000 60 60 30 square plane 4 L34 +5V of R1
pad 3 1300 1300 60 60 0 L1 of U1
pad PIN1 2400 1500 60 60 30 plane 5 L34 +5V of R1
track 100 100 300 100 10 L14
track 1000 1000 2000 1000 12 L1 GND
track 2501.3 1496 2510 1496 2 L16 +5V
track 2503.8 1498 2510 1498 2 L16 +5V
track 2506.3 1500 2510 1500 2 L16 +5V
track 2508.8 1502 2510 1502 2 L16 +5V
track 950 950 1350 950 10 L17 of U1
via 1150 1150 40 20 L1 of U1
via 1500 1500 50 28 L1 GND
)");
  // The board checked here is the one read back from the saved file, so the links from both texts
  // to their component have to survive writing and reading as well.
  ForEachComponent([](Component* c) { EXPECT_TRUE(c->Designator->Owner == c && c->Comment->Owner == c); });
  OpenCut("tango.pcb", {"YES_NO"});
  // The two tracks share the corner -500, -300. The board is shifted by 605 in X and 405 in Y,
  // which puts that corner at 105, 105 and, with tracks 10 wide, their outer edge at 100. The end
  // at 5E2 lands at 1105 and the one at 200 lands at 605. The forms -500.0 and 5E2 check decimals
  // and exponents on the way.
  Open("TANGO\nTR 10 0 -500.0 -300 5E2 -300 0 0 0\nTR 10 0 -500 -300 -500 200 0 0 0\n", {});
  EXPECT_EQ(BoardList().Text(), "\ntrack 105 105 105 605 10 L1\ntrack 105 105 1105 105 10 L1\n") << "from below 0";
  // A byte that is no character takes nothing of what follows.
  Open("TANGO\nSTR \"5\xB5\" 60 0 0 8 100 200 0 0 0 0 0 0\n", {});
  // Only what follows the text is compared, because it is the place, height and angle that would
  // be wrong if the odd byte had swallowed the closing quote.
  EXPECT_NE(BoardList().Text().find(" 100 200 60 0° L17"), std::string::npos);
}

TEST_F(ForeignBoards, Numbers) {
  // This sample has no nets, so the list has no net lines and no record ends in a net name. Pads
  // without "of U1" stand free on the board.
  EXPECT_EQ(Found("pcb312.pcb", {"YES_NO"}), R"(
'ABC' 1500 1700 60 270° mirrored L17 of U1
'HELLO' 1000 1300 60 0° L17
'NE555' 1440 1888 60 0° L17 of U1
'U1' 1440 1974 60 0° L17 of U1
'电源' 1000 1400 60 270° mirrored L34
DIP8 1500 1500 L1
arc 1650 1600 20 10 270° 360° L17 of U1
arc 1650 1600 20 10 90° 180° L17 of U1
arc 900 900 50 10 0° 360° L17
arc 900 900 60 10 0° 90° L1
arc 900 900 60 10 180° 270° L1
fill 1000 1000 1200 1100 L16
fill 1600 1650 1640 1680 L17 of U1
pad 1 1316 1010 31 20 0 square L16
pad 1 1500 1600 120 50 32 L34 of U1
pad 1 700 700 120 50 32 L34
pad 2 1800 1600 150 150 32 square L34 of U1
pad 2 800 700 50 250 0 square L16
pad 5 600 600 70 70 32 L34
track 100 200 300 200 12 L1
track 100 250 300 250 30 L16
track 100 300 300 300 50 L17
track 100 400 300 400 100 L29
track 1500 1500 1800 1500 12 L17 of U1
via 500 500 50 32 L1
)");
  OpenCut("pcb312.pcb", {"YES_NO"});
  // A component may name items that aren't there.
  Open("2\n50 100 5 100 33 135\n0 16961 0 67 0 131\n0\n1\nU1\nX\nY\n0 0 0 0 -5 2000000000 0 0\n", {"YES_NO"});
  // The characters are packed two to a number, the first in the low byte: 16961 is 66 * 256 + 65,
  // which gives A and B, and 67 gives C. Finding the text shows that the item was kept although
  // the component refers to the items -5 and 2000000000.
  EXPECT_NE(BoardList().Text().find("'ABC'"), std::string::npos);
}

TEST_F(ForeignBoards, ATextThatIsNoBoardIsRefused) {
  // Each text starts much like a board of some kind, so the first line alone can't settle it. The
  // second one is even detected as TangoFormat in board_files_test.cpp, and the refusal has to
  // come from what follows. OK_STOP is scripted twice to cover a load that shows two messages;
  // Open drops what is left over.
  for (const char* text :
       {"Version 2 of my notes\n", "PCB FILE 9 VERSION 4.00\r\n", "42\n\n", "My schema\nof things\n"})
    EXPECT_EQ(Open(text, {"PADS_LAYERS", "OK_STOP", "OK_STOP"}), LoadFailed) << text;
}

TEST_F(ForeignBoards, Pads) {
  // R1, R2 and R3 share the pattern DIP2 and show how it is turned and mirrored. R3 stands at
  // 1100, 2100 without a turn, and its pad 2 lies 100, 10 away from it. For R1, turned by 90°,
  // that becomes -10, 100, and for R2, at 180° on the other side, -100, 10. A pad with two spaces
  // after the word has an empty name; those two also have no size.
  EXPECT_EQ(Found("pads.pcb", {"PADS_LAYERS", "OK_STOP"}), R"(
'K' 1080 1110 30 90° mirrored L1 of R1
'K' 1110 2120 30 0° mirrored L1 of R3
'K' 2090 1120 30 0° L16 of R2
'LEVEL 0' 1100 1600 60 0° L34
'NOTE' 1050 1050 30 0° L17
'Q1' 2100 2200 60 0° L17 of Q1
'R1' 1000 1100 60 90° L17 of R1
'R2' 2070 1140 60 0° mirrored L18 of R2
'R3' 1100 2200 60 0° L17 of R3
'电源 HELLO' 1100 1200 60 90° mirrored L1
DIP2 1100 1100 L1
DIP2 1100 2100 L1
DIP2 2100 1100 locked L16
SOT 2100 2100 L1
arc 1000 1300 100 8 0° 90° L17
arc 1100 1150 10 8 0° 360° L17 of R1
arc 1150 2100 10 8 0° 360° L17 of R3
arc 1250 1000 50 10 0° 360° L17
arc 2050 1100 10 8 0° 360° L18 of R2
fill 1120 1130 1130 1150 L17 of R1
fill 1130 2070 1150 2080 L17 of R3
fill 1900 1500 2100 1600 L16 GND
fill 2050 1070 2070 1080 L18 of R2
net GND 5 nodes 2 connections 1 routed
net VCC 3 nodes 2 connections 1 routed
pad  2100 1600 0 0 0 L34 GND
pad  2150 2100 0 0 0 L34 GND
pad 1 1100 1100 60 60 30 90° L34 VCC of R1
pad 1 1100 2100 60 60 30 L34 of R3
pad 1 2100 1100 60 60 30 180° L34 GND of R2
pad 2 1090 1200 40 70 0 90° L1 GND of R1
pad 2 1200 2110 40 70 0 L1 of R3
pad 2 2000 1110 40 70 0 180° L16 VCC of R2
pad BASE 2100 2100 40 30 0 square L1 of Q1
pad COLL 2125 2150 40 30 0 square L1 VCC of Q1
pad EMIT 2150 2100 40 30 0 square L1 GND of Q1
track 1000 1000 1000 2500 10 L28
track 1000 1000 1100 1000 10 L1
track 1000 1000 3500 1000 10 L28
track 1000 2500 3500 2500 10 L28
track 1020 1200 1050 1200 8 L17 of R1
track 1050 1100 1050 1200 8 L17 of R1
track 1100 1000 1100 1100 10 L1
track 1100 1200 1600 1200 15 L1 GND
track 1100 1400 1200 1400 8 L17
track 1100 2150 1200 2150 8 L17 of R3
track 1200 2150 1200 2180 8 L17 of R3
track 1500 1500 1500 1700 50 L16 GND
track 1500 1500 1700 1500 50 L16 GND
track 1500 1500 1700 1500 50 L16 GND
track 1500 1550 1700 1550 50 L16 GND
track 1500 1600 1600 1600 50 L16 GND
track 1500 1650 1600 1650 50 L16 GND
track 1500 1700 1600 1700 50 L16 GND
track 1500 1800 1700 1800 20 L16 GND
track 1600 1200 1900 1200 15 L16 GND
track 1600 1600 1600 1700 50 L16 GND
track 1600 1600 1700 1600 50 L16 GND
track 1700 1500 1700 1600 50 L16 GND
track 1900 1200 2000 1200 15 L1 GND
track 1900 1500 1900 1600 10 L16 GND
track 1900 1500 2100 1500 10 L16 GND
track 1900 1600 2100 1600 10 L16 GND
track 2000 1100 2125 2150 12 L16 VCC
track 2000 1150 2000 1180 8 L18 of R2
track 2000 1150 2100 1150 8 L18 of R2
track 2000 1200 2100 1100 15 L3 GND
track 2100 1100 2100 1600 10 L16 GND
track 2100 1500 2100 1600 10 L16 GND
track 3500 1000 3500 2500 10 L28
via 1600 1200 40 20 L1 GND
via 1900 1200 30 12 L1 GND
via 2000 1200 30 12 L1 GND
)");
  // Found left the board that was read from the saved copy. The sample is loaded again so that the
  // settings below are those that the import itself makes.
  Open(Sample("pads.pcb"), {"PADS_LAYERS", "OK_STOP"});
  EXPECT_EQ(Options->CurrentStringHeight, Mil(60)) << "new texts are like those of the board";
  EXPECT_EQ(GetDesignRuleSettings().PadClearance, Mil(6.5));
  EXPECT_EQ(GetRouterSettings().LayerDirection[BottomLayer], 2);
  EXPECT_EQ(GetRouterSettings().ViaType, 1) << "its dialog says what the router does";
  for (int layer : {int(TopOverlayLayer), int(MultiLayer), int(ConnectionLayer), int(PadHoleLayer)})
    EXPECT_TRUE(IsLayerVisible(layer)) << layer;
  // No line of the list above lies on layer 5.
  EXPECT_FALSE(IsLayerVisible(5));
  // Without the type of a part, and without a pin, the others are there.
  std::string text = Sample("pads.pcb");
  // Only the first match is replaced, by a name of the same length. The sample has to contain it,
  // since replace throws when find returns npos.
  text.replace(text.find("NONE@RES"), 8, "NONE@ANY");
  // The search takes in the neighbouring pin to hit the right place, but just the first four
  // characters change: R1.2 becomes R1.9, and R2.1 stays.
  text.replace(text.find("R1.2 R2.1"), 4, "R1.9");
  ScriptDialog("OK_STOP", [](Dialog& shown) {
    // Text 101 of the dialog holds the whole message. Its lines are separated by \r: a heading
    // with its count, the names indented by two spaces, and the path of the file at the end.
    EXPECT_EQ(shown.GetText(101),
              "Components whose part type is missing : 1\r  R3 (NONE@ANY)\r"
              "Pins of nets that no component has, or that are in another net : 1\r  R1.9\r" +
                  TestPath("in.pcb"));
    shown.Click(ButtonOk);
  });
  Open(text, {"PADS_LAYERS", "OK_STOP", "OK_STOP"});
  // R1.2 belonged to GND, so that net drops from 5 nodes and 2 connections to 4 and 1, while VCC
  // keeps its 3 and 2. The track that starts at this pin stays in GND although the node is gone.
  // The line ends around the texts make sure that whole lines match.
  for (const char* line : {"\nSOT 2100 2100 L1\n", "\nnet GND 4 nodes 1 connections", "\nnet VCC 3 nodes 2 connections",
                           "\ntrack 1100 1200 1600 1200 15 L1 GND\n"})
    EXPECT_NE(BoardList().Text().find(line), std::string::npos) << BoardList().Text();
  OpenCut("pads.pcb", {"PADS_LAYERS"});
}

TEST_F(ForeignBoards, Pdif) {
  EXPECT_EQ(Found("pdif.pcb", {"PDIF_LAYERS", "OK_STOP", "YES_NO"}), R"(
'2' 3205 2075 50 0° L1 of U2A
'GND' 2605 2005 50 0° L1
'MAKER A B' 2005 2105 50 90° L1 of U1
'MAKER A B' 3105 2205 50 0° L1 of U2A
'U1' 2055 2105 50 90° L1 of U1
'centre' 478.6 772.7 50 0° L17
'right top' 744.9 821.3 50 0° L17
'two words' 205 905 60 0° L17
'电源 "A' 269.7 1005 50 90° mirrored L17
DIP2PACK 2105 2105 locked L1
DIP2PACK 3105 2105 locked L16
FRAME 105 105 locked L1
SOT 4105 2105 locked L1
arc 1105 1105 100 10 0° 90° L17
arc 1405 1105 100 10 0° 360° L17
arc 1705 1105 100 10 0° 90° L17
arc 2055 2155 20 10 90° 270° L17 of U1
arc 3155 2155 20 10 0° 180° L17 of U2A
fill 1005 205 1105 405 L17
fill 2085 2115 2095 2135 L1 of U1
fill 2095 2145 2105 2165 L1 of U1
fill 2105 205 2305 305 L17
fill 3115 2115 3135 2125 L16 of U2A
fill 3145 2105 3165 2115 L16 of U2A
fill 4105 4105 5105 5105 L16
net +5V 2 nodes 1 connections 0 routed
net GND 3 nodes 2 connections 0 routed
net OUT 1 nodes 0 connections 0 routed
pad + 2105 2105 70 70 50 90° L34 GND of U1
pad + 3105 2105 70 70 50 L34 GND of U2A
pad 2 2105 2205 50 50 40 square 90° L34 +5V of U1
pad 2 3205 2105 50 50 40 square L34 +5V of U2A
pad B 4105 2105 100 40 0 square 270° L1 GND of Q1
pad C 4205 2145 100 100 0 270° L1 OUT of Q1
pad E 4105 2205 100 40 0 square 270° L1 of Q1
polygon 2505 1605 2705 1805 50 L1 GND
track 105 105 305 5105 10 L17 of SYMBOL
track 205 205 605 205 10 L17
track 2055 2105 2055 2205 10 L17 of U1
track 2055 2105 2105 2105 10 L17 of U1
track 2055 2205 2105 2205 10 L17 of U1
track 2105 2105 2105 2205 10 L17 of U1
track 2105 2105 2605 2105 20 L1 GND
track 2105 2205 3205 2205 20 L16 +5V
track 2505 1605 2605 1805 50 L1 GND
track 2505 1605 2705 1605 50 L1 GND
track 2530 1655 2680 1655 50 L1 GND
track 2555 1705 2655 1705 50 L1 GND
track 2580 1755 2630 1755 50 L1 GND
track 2605 1805 2705 1605 50 L1 GND
track 2605 2105 3105 2105 20 L1 GND
track 3105 2105 3105 2155 10 L17 of U2A
track 3105 2105 3205 2105 10 L17 of U2A
track 3105 2155 3205 2155 10 L17 of U2A
track 3205 2105 3205 2155 10 L17 of U2A
track 605 205 605 605 10 L17
track 705 205 705 405 10 L17
track 705 205 905 205 10 L17
track 705 405 905 405 10 L17
track 905 205 905 405 10 L17
via 2025 2155 50 30 pair 1 L1 of U1
via 2605 2105 70 50 L1 GND
via 2705 2105 50 30 pair 1 L1 GND
via 3155 2185 50 30 pair 1 L1 of U2A
)");
  OpenCut("pdif.pcb", {"PDIF_LAYERS"});

  // Nets by their copper: one that has none gets no nodes.
  ScriptDialog("YES_NO", ButtonYes);
  // YES_NO is missing from the list because Open would answer it with No, and here the Yes
  // scripted above is wanted.
  Open(Sample("pdif.pcb"), {"PDIF_LAYERS", "OK_STOP"});
  const std::string found = BoardList().Text();
  // OUT had one node, pad C of Q1, in the list above, where the question was declined. It has no
  // tracks or vias, so it ends up with none now, while +5V and GND come out as before.
  for (const char* net : {"net +5V 2 nodes 1", "net GND 3 nodes 2", "net OUT 0 nodes 0"})
    EXPECT_NE(found.find(net), std::string::npos) << net << found;
}

// Nothing but the names is another board, and these stay apart.
TEST_F(ForeignBoards, NamesThatBeginAlikeStayApart) {
  using Pairs = std::vector<std::pair<std::string, std::string>>;
  // The pairs are applied one after another, each to what the ones before it left. The search goes
  // on behind the inserted text, so a new name that contains the old one is not replaced again.
  // The text to look for must not be empty, or the loop would never end.
  const auto replaced = [](std::string text, const Pairs& pairs) {
    for (const auto& [from, to] : pairs)
      for (size_t at = 0; (at = text.find(from, at)) != text.npos; at += to.size()) text.replace(at, from.size(), to);
    return text;
  };
  // Changed names change the order of the sorted list, so both sides are sorted anew. A multiset
  // is needed because equal lines occur: pads.pcb has the same track from 1500 1500 to 1700 1500
  // twice.
  const auto sorted = [](const std::string& text) {
    std::istringstream stream(text);
    std::multiset<std::string> lines;
    for (std::string line; std::getline(stream, line);) lines.insert(line + "\n");
    return std::accumulate(lines.begin(), lines.end(), std::string());
  };
  // The nets and patterns are names as the sample has them, two of each, which the loop exchanges
  // for long ones. The pin pairs stand apart because a pin is written differently in the file and
  // in the list. In pdif.pcb the pins B and C become BASE1 and BASE2, which both show as BASE on
  // the board, yet each must still get its own net.
  struct Case {
    const char* file;
    std::initializer_list<const char*> dialogs;
    std::string nets[2], patterns[2];
    Pairs pinsInFile, pinsOnBoard;
  };
  for (const Case& c : {Case{"tango.pcb", {"YES_NO", "OK_STOP"}, {"GND", "+5V"}, {"AXIAL0.4", "DIP4"}, {}, {}},
                        {"pads.pcb", {"PADS_LAYERS", "OK_STOP"}, {"GND", "VCC"}, {"DIP2", "SOT"}, {}, {}},
                        {"pdif.pcb",
                         {"PDIF_LAYERS", "OK_STOP", "YES_NO"},
                         {"OUT", "+5V"},
                         {"DIP2PACK", "SOT"},
                         {{"{P B {", "{P BASE1 {"}, {"{P C {", "{P BASE2 {"}, {"B GND C ", "BASE1 GND BASE2 "}},
                         {{"pad B ", "pad BASE "}, {"pad C ", "pad BASE "}}}}) {
    Pairs inFile = c.pinsInFile, onBoard = c.pinsOnBoard;
    for (int n : {0, 1}) {
      // The two names of a kind differ in their last character alone, as in PORT_A10 and PORT_A11.
      // Simply cutting them off at the greatest length would make one net or pattern out of two.
      const std::string net = "/microcontroller/PORT_A1" + std::to_string(n),
                        pattern = "CONNECTOR_2X1" + std::to_string(n);
      inFile.emplace_back(c.nets[n], net);
      inFile.emplace_back(c.patterns[n], pattern);
      // On the board the names appear in the form that KeptName gives them, so the expected list
      // goes through the same function.
      onBoard.emplace_back(c.nets[n], KeptName(net, NameForm::Marked, netNameLength));
      onBoard.emplace_back(c.patterns[n], KeptName(pattern, NameForm::Marked, patternNameLength));
    }
    // How polygons are filled depends on what was filled before.
    const std::string sample = replaced(Sample(c.file), {{"{POLY {POLYAP 5}{OL 3 240 150 260 150 250 170}}", ""}});
    ASSERT_EQ(Open(sample, c.dialogs), Loaded);
    // The expectation is the board under its old names with the new ones put into the list
    // afterwards. It has to be taken before the next Open, which clears the board.
    const std::string expected = replaced(BoardList().Text(), onBoard);
    ASSERT_EQ(Open(replaced(sample, inFile), c.dialogs), Loaded);
    EXPECT_EQ(sorted(BoardList().Text()), sorted(expected)) << c.file;
  }
}

}  // namespace
}  // namespace kdx
