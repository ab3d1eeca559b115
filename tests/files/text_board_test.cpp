// text_board_test.cpp: text board files of every version, read, written and damaged.
#include "files/text_board.h"

#include <gtest/gtest.h>
#include <unistd.h>

#include "boarddb/flags.h"
#include "boarddb/settings.h"
#include "common/progress.h"
#include "common/value_scope.h"
#include "platform/dialog.h"
#include "support/boards.h"
#include "support/files.h"
#include "support/screen.h"

namespace kdx {
namespace {

// Puts boards through the text file writer and reader and checks what comes back: whole files byte
// for byte, lengths and angles that the file can only hold in steps, older versions, damaged text
// and values out of range. Each test makes a TestBoard, and the reading, writing and placing calls
// work on that board without being handed it, so the order of scopes decides which board is meant.
// WriteLines supplies most of the hand-written input. It turns line feeds into CR LF and writes to
// one fixed path, so a later call replaces the earlier file.
std::string WriteLines(const std::string& lines) {
  std::string text;
  for (char c : lines) text += c == '\n' ? "\r\n" : std::string(1, c);
  const std::string path = TestPath("lines.pcb");
  WriteWholeFile(path, text);
  return path;
}

// A member of every kind of link: pads and their nodes, a proxy pad, a pour with a round corner, locked copper.
const std::string linked = R"(PCB FILE 6 VERSION 2.70
1 2 3 2 0 1 1 0 3 0
COMP
DIP2
0 0 1000000 1000000 1 0 0 940000 940000 1130000 1060000 90.000 1 1
CS
0 1 1000000 1040000 50000 0.000 0 1 17 992000 1032000 1082975 1097983 8000 1
U1
CS
0 0 1000000 1040000 50000 0.000 0 1 17 999999 1039999 1000000 1040000 8000 1

CP
0 0 1000000 1000000 60000 60000 2 60000 60000 1 60000 60000 1 32000 4 34 1 0 45.000 4000 0 10000 10000 20000 4 1
1
CP
0 0 1100000 1000000 60000 60000 1 60000 60000 1 60000 60000 1 32000 0 34 1 0 0.000 4000 0 10000 10000 20000 2 0
2
ENDCOMP
PG
1
 2
1 1 0 0 0 1
20000 10000
3
2000000 2000000
3000000 2000000
3000000 3000000
2000000 3000000
 0 0 1 0
FA
0 0 2900000 2900000 100000 0.000 90.000 10000 1 2 0
0 1
FT
1 1 2000000 2000000 3000000 2100000 10000 1 0 2 0
1 1 1
FT
0 0 1100000 1000000 1500000 1000000 12000 16 0 1 1
0 0 0
FV
0 0 1500000 1000000 50000 28000 0 3 1 1 4000 20000 1
FP
0 0 1500000 1000000 0 0 6 0 0 6 0 0 6 0 0 16 1 1 0.000 4000 0 10000 10000 20000 4 1

NETDEF
VCC
24000 0 7 4
(
 1 1 
 1 2 
 0 1 
)
{
 3 2 8 -5 0
}
2 0 9
24 8421376 1
NETDEF
GND
0 0 2 2
(
)
{
}
0 0 0
34 8421376 0
)";

TEST(TextBoard, FilesComeBackTheSame) {
  const std::string copy = TestPath("copy.pcb");
  {
    TestBoard test;
    const TextBoardResult result = ReadTextBoardFile(examplePath);
    EXPECT_TRUE(result.Read);
    EXPECT_TRUE(result.HasBoardRecord);
    ASSERT_TRUE(WriteTextBoardFile(copy));
    EXPECT_EQ(ReadBytes(copy), ReadBytes(examplePath));
  }
  {
    TestBoard test;  // as some editors leave a file
    // Everything after the last character that is not a line break is cut off, so the last line
    // has no end. The writer has to put the break back for the copy to equal the whole file.
    const std::string whole = ReadBytes(examplePath);
    ASSERT_TRUE(WriteWholeFile(copy, whole.substr(0, whole.find_last_not_of("\r\n") + 1)));
    EXPECT_TRUE(ReadTextBoardFile(copy).Read);
    ASSERT_TRUE(WriteTextBoardFile(copy));
    EXPECT_EQ(ReadBytes(copy), whole);
  }
  TestBoard test;
  const std::string path = WriteLines(linked + "ENDPCB\n");
  EXPECT_TRUE(ReadTextBoardFile(path).Read);
  ASSERT_TRUE(WriteTextBoardFile(copy));
  // Cuts a file at a marker so that only the records are compared. The written copy goes on with
  // settings from DEFAULTS, while the source text goes straight to ENDPCB. The match is byte for
  // byte, so any number or leading space changed in `linked` must keep the form that the writer
  // uses.
  const auto records = [](const std::string& file, const char* end) { return file.substr(0, file.find(end)); };
  EXPECT_EQ(records(ReadBytes(copy), "DEFAULTS"), records(ReadBytes(path), "ENDPCB"));

  // The checks from here on look at the board as it was read, since writing the copy came last and
  // a wrong link could still be written as the same text.
  const Net* net = FirstNet();
  const Connection* connection = FirstNetConnection(net);
  const Component* component = FirstComponent();
  EXPECT_EQ(GetNetStartNode(net)->Pad->Name, "2");
  EXPECT_EQ(GetProxyPadNode(connection->NodeA->Pad)->Pad->Name, "1");
  EXPECT_EQ(connection->NodeA->Component, component) << "of the pad that the proxy stands for";
  EXPECT_EQ(GetOwnerComponent(component->Designator), component);
  int routed = 0;
  // The walk wants a connection that is not const, though the callback only counts.
  ForEachPrimitiveOfConnection(const_cast<Connection*>(connection), [&](RoutedPrimitive*) { ++routed; });
  EXPECT_EQ(routed, 2);
  int marked = 0;
  ForEachPrimitiveInError([&](PrimitiveHeader*) { ++marked; });
  EXPECT_EQ(marked, 2) << "a track and the designator";
}

TEST(TextBoard, WhatIsShorterThanAStepOfTheFileStays) {
  const std::string path = TestPath("arc.pcb");
  TestBoard test;
  // The file holds angles to three decimals, so both ends of this arc would become 90.000 and the
  // arc would have no sweep left.
  PlaceArc(Mil(1000), Mil(1000), Mil(500), 90.0001, 90.0004, Mil(10));
  // Rounded to three decimals, these ends are 360.000 and 0.000, which is easily taken for a full
  // circle. The count below tells a circle by a difference of exactly 360.
  PlaceArc(Mil(1000), Mil(1000), Mil(500), 359.9998, 0.0003, Mil(10));
  PlaceArc(Mil(1000), Mil(1000), Mil(500), 0, 360, Mil(10));
  PlaceTrack(Mil(100), Mil(100), Mil(100) + 1, Mil(100));  // a dot
  // Nine units is the longest track that still falls short of the file's step of ten units, so
  // both ends get the same number in the file.
  PlaceTrack(0, 0, 0, 9);
  ASSERT_TRUE(WriteTextBoardFile(path));
  TestBoard other;
  EXPECT_TRUE(ReadTextBoardFile(path).Read);
  int circles = 0, arcs = 0, tracks = 0;
  ForEachArc([&](Arc* arc) { ++(arc->EndAngle - arc->StartAngle == 360 ? circles : arcs); });
  EXPECT_EQ(circles, 1);
  EXPECT_EQ(arcs, 2);
  ForEachTrack([&](Track*) { ++tracks; });
  EXPECT_EQ(tracks, 2);
}

// Metric lengths are no whole number of file steps, so they come back exactly only if the reader
// restores what the file cut off. That is expected when the display is metric. With an imperial
// display the cut values stay.
TEST(TextBoard, WholeMillimetresComeBack) {
  const std::string path = TestPath("metric.pcb");
  const auto origin = [] { return MmToUnits(300.52); };
  const auto at = [&](double mm) { return origin() + MmToUnits(mm); };
  // 0.127 mm is exactly 5 mils, or 50000 units, so `almost` is 49990. The file holds that in full,
  // and the reader must not pull it up to the round metric value nearby.
  const Length width = MmToUnits(0.35), mils = Mil(12.3), almost = MmToUnits(0.127) - 10;
  for (const bool imperial : {false, true}) {
    {
      TestBoard test;
      SetDisplayImperial(imperial);
      // The origin itself is 300.52 mm from zero. The metric positions are whole only when counted
      // from it, while those given in mils count from zero.
      SetOrigin(origin(), origin());
      PlaceTrack(at(-2.5), at(40), at(60), at(0.001), TopLayer, width);
      // This track lies on mils in position and width and has to come back exactly under either
      // display. Its width tells it from the metric track in the check below.
      PlaceTrack(Mil(7), Mil(100), Mil(200.1), Mil(100), TopLayer, mils);
      PlaceVia(Mil(7), Mil(100), almost);
      PlaceArc(at(10), at(20), MmToUnits(5.35), 0, 360, width);
      PlacePad(at(3.35), at(3.35), PlaceComponent(at(3.35), at(3.35), 0));
      ASSERT_TRUE(WriteTextBoardFile(path));
    }
    TestBoard test;
    EXPECT_TRUE(ReadTextBoardFile(path).Read);
    ForEachVia([&](const Via* via) { EXPECT_EQ(via->Diameter, almost) << "the file has cut nothing off"; });
    const Component* const part = FirstComponent();
    ASSERT_TRUE(part && part->Pads && FirstLayerArc(TopLayer));
    // The boxes serve only to compare four lengths at once: part, pad, arc centre and arc radius.
    // With an imperial display it is enough that one of them differs.
    const WorldBox lengths{part->X, part->Pads->X, FirstLayerArc(TopLayer)->X, FirstLayerArc(TopLayer)->Radius};
    const WorldBox whole{at(3.35), at(3.35), at(10), MmToUnits(5.35)};
    EXPECT_EQ(lengths == whole, !imperial) << lengths.X1 << " " << lengths.X2 << " " << lengths.Y1 << " " << lengths.Y2;
    ForEachTrack([&](const Track* track) {
      if (track->Width == mils) {
        EXPECT_EQ(track->X1, Mil(7));
        EXPECT_EQ(track->X2, Mil(200.1));
      } else if (imperial) {
        // Integer division drops the last digit, as the file does: 0.35 mm is 137795 units and
        // comes back as 137790.
        EXPECT_EQ(track->Width, width / 10 * 10);
      } else {
        EXPECT_EQ(track->Width, width);
        EXPECT_EQ(track->X1, at(-2.5));
        EXPECT_EQ(track->Y1, at(40));
        EXPECT_EQ(track->X2, at(60));
        EXPECT_EQ(track->Y2, at(0.001));
      }
    });
  }
}

// Version 1.10 cuts lengths toward zero, so 12.9 becomes 12 and -12.9 becomes -12. The arc's
// radius of 0.9 mil is written as 1, where cutting would leave 0. The pad record has no field for
// the angle, so the quarter turn shows as swapped sizes: the X size of 90 stands second.
TEST(TextBoard, Version110HoldsWholeMils) {
  TestBoard test;
  Pad* const pad = PlacePad(Mil(12.9), -Mil(12.9));
  pad->TopSizeX = pad->MidSizeX = pad->BottomSizeX = Mil(90);
  pad->Rotation = 90;
  PlaceTrack(0, 0, Mil(50), 0);
  PlaceArc(0, 0, Mil(0.9), 0, 360, Mil(10));
  const std::string path = TestPath("old.pcb");
  ASSERT_TRUE(WriteTextBoardFile110(path));
  EXPECT_EQ(ReadBytes(path),
            "PCB FILE 6 VERSION 1.10\r\n0 1 0 0 1 0 0 0 1 0\r\nFT\r\n0 0 0 0 50 0 10 1 1 0 0\r\n"
            "FA\r\n0 0 0 0 1 0.000 360.000 10 1 0 0\r\nFP\r\n0 0 12 -12 60 90 1 30 0 34 0 0\r\n\r\nENDPCB\r\n");
  // Only what is selected goes into this file, so the pad is there and the track is not. The pad's
  // first field is now 1, and its position is in thousandths of a mil again.
  SelectPrimitive(FirstLayerPad(MultiLayer));
  ASSERT_TRUE(WriteTextBoardPrimitivesOnly(path));
  const std::string text = ReadBytes(path);
  EXPECT_NE(text.find("FP\r\n1 0 12900 -12900 "), std::string::npos) << text;
  EXPECT_EQ(text.find("FT"), std::string::npos);
}

TEST(TextBoard, OldVersionsLackFields) {
  struct Case {
    int version;
    std::string lines;
    Length padX, solderMask, planeClearance, stringWidth;
    int topology;
  };
  // The first two cases give lengths in whole mils and one pad size for all layers. The last gives
  // thousandths and three sizes, of which the third, 70, is the bottom one. Fields that a version
  // lacks must get defaults: a topology of 2 where the net has no line for it, and plane layer 34
  // where none is named.
  const Case cases[] = {
      {0,
       "PCB FILE 6\nFP\n0 0 100 200 60 60 1 30 0 34 0 0\n1\nFS\n0 0 100 100 60 0.000 0 1 "
       "17\nHELLO\nNETDEF\nN\n(\n)\n{\n}\n",
       Mil(100), Mil(5), Mil(10), 0, 2},
      {1,
       "PCB FILE 6 VERSION 1.10\n0 0 0 1 0 0 0 0 1 1\nFP\n0 0 100 200 60 60 1 30 0 34 0 0\n1\n"
       "FS\n0 0 100 100 60 0.000 0 1 17 1 1 1 1\nHELLO\n my netdef line\nN\n0 0 3 1\n(\n)\n{\n}\n",
       Mil(100), Mil(5), Mil(10), 0, 3},
      {7,
       "PCB FILE 6 VERSION 2.50\n0 0 0 1 0 0 0 0 1 1\n"
       "FP\n0 0 100000 200000 60000 60000 1 50000 50000 1 70000 70000 1 30000 0 34 0 0 7 7\n1\n"
       "FS\n0 0 100000 100000 60000 0.000 0 1 17 1 1 1 1\nHELLO\nNETDEF\nN\n0 0 3 1\n(\n)\n{\n}\n0 0 0\n24\n",
       Mil(100), Mil(5), Mil(10), 0, 3},
  };
  for (const Case& c : cases) {
    SCOPED_TRACE(c.version);
    TestBoard test;
    EXPECT_TRUE(ReadTextBoardFile(WriteLines(c.lines + "ENDPCB\n"), c.version).Read);
    const Pad* pad = FirstLayerPad(MultiLayer);
    ASSERT_TRUE(pad);
    EXPECT_EQ(pad->X, c.padX);
    EXPECT_EQ(pad->BottomSizeX, c.version == 7 ? Mil(70) : Mil(60));
    EXPECT_EQ(pad->SolderMaskExpansion, c.solderMask);
    EXPECT_EQ(pad->PlaneClearance, c.planeClearance);
    const TextString* string = FirstLayerString(TopOverlayLayer);
    ASSERT_TRUE(string);
    EXPECT_GT(string->LineWidth, Mil(1));
    EXPECT_GT(string->BoxX2, Mil(200)) << "the box is measured";
    EXPECT_EQ(FirstNet()->Topology, c.topology);
    EXPECT_EQ(GetNetPlaneLayer(FirstNet()), c.version == 7 ? 24 : 34);
  }
}

TEST(TextBoard, DamagedFilesAreReported) {
  StartScreen();
  const std::string whole = linked + "ENDPCB\n";
  {
    TestBoard test;
    ScriptDialog("OK_STOP", ButtonOk);
    // The text ends inside a track record, after its first point. What came before is kept and the
    // reading counts as done, but the unfinished track must not reach the board.
    EXPECT_TRUE(ReadTextBoardFile(WriteLines(whole.substr(0, whole.find("1500000 1000000 12000")))).Read)
        << "what is left of a file that was cut off";
    EXPECT_TRUE(FirstComponent());
    EXPECT_FALSE(LayerHasTracks(BottomLayer)) << "half a track";
  }
  {
    TestBoard test;
    std::string text = whole;
    // The replacement is as long as the number, so only this word is wrong. Unlike a file that
    // ends early, a word that is no number makes the reading fail.
    text.replace(text.find("1500000 1000000 12000"), 7, "15x0000");
    ScriptDialog("OK_STOP", ButtonOk);
    EXPECT_FALSE(ReadTextBoardFile(WriteLines(text)).Read);
  }
  {
    TestBoard test;
    ScriptDialog("OK_STOP", ButtonOk);
    // The first line takes 24 characters with its break, so the cut falls six characters into the
    // board's own line, before any record.
    EXPECT_FALSE(ReadTextBoardFile(WriteLines(whole.substr(0, 30))).Read) << "an empty board in place of the file";
  }
  {
    TestBoard test;
    ScriptDialog("OK_STOP", ButtonOk);
    EXPECT_FALSE(ReadTextBoardFile(TestPath("none.pcb")).Read);
  }
  {
    TestBoard test;
    const std::string path = TestPath("missing/board.pcb");
    ScriptDialog("OK_STOP", ButtonOk);
    EXPECT_FALSE(WriteTextBoardFile(path));
  }
}

// In the records, the board's own values and the settings.
TEST(TextBoard, AWrongWordNeitherHangsNorLacksItsLine) {
  StartScreen();
  std::string whole;
  {
    TestBoard test;
    ASSERT_TRUE(ReadTextBoardFile(WriteLines(linked + "ENDPCB\n")).Read);
    ASSERT_TRUE(WriteTextBoardFile(TestPath("whole.pcb")));
    whole = ReadBytes(TestPath("whole.pcb"));
  }
  constexpr const char* values[] = {"l", "-1", "99999999999", "", "1 1", "\"", "0.5x", "ENDPCB"};
  std::string messages;
  // Dialogs that come up without a script report here for the length of the test. Their text is
  // collected in `messages` instead of failing the test, and is searched for the line number.
  const ValueScope<std::function<void(const std::string&)>> silent(
      whenScriptFails, [&](const std::string& message) { messages += message; });
  size_t turn = 0;
  // The walk starts at the first line break, so the line with the version is never changed.
  for (size_t start = whole.find('\n'), end; (start = whole.find_first_not_of(" \r\n", start)) != whole.npos;
       start = end) {
    end = whole.find_first_of(" \r\n", start);
    if (++turn % 3) continue;  // all of them take a minute: bench/files/damaged_words.cpp
    // Dividing by 3 steps through the values in turn: the 3rd word gets "-1", the 6th
    // "99999999999", the 24th "l" again. The empty value takes a word away from its line and "1 1"
    // adds one.
    const char* const value = values[turn / 3 % std::size(values)];
    SCOPED_TRACE("byte " + std::to_string(start) + ": " + value + " for " + whole.substr(start, end - start));
    WriteWholeFile(TestPath("word.pcb"), whole.substr(0, start) + value + whole.substr(end));
    TestBoard test;
    messages.clear();
    // A reader that hangs cannot be stopped from within, so the signal ends the whole process. The
    // call with 0 cancels it once the reader is back.
    alarm(60);  // ends the test
    const bool isRead = ReadTextBoardFile(TestPath("word.pcb"), int(turn % 10)).Read;
    alarm(0);
    EXPECT_TRUE(isRead || messages.find("Line ") != messages.npos) << messages;
    // The flag is global and would otherwise carry over into the next turn.
    OperationAborted = false;
  }
}

TEST(TextBoard, ARecordThatNobodyKnowsIsReported) {
  StartScreen();
  for (const char* tag : {"COMP\n", "CP\n", "PG\n", "FV\n", "NETDEF\n"}) {
    SCOPED_TRACE(tag);
    std::string text = linked + "ENDPCB\n";
    const size_t at = text.find(tag);
    // Two letters replace two, so `at` and the line count taken from it still hold. The first
    // match is meant: for "CP\n" that is the pad 1 of U1, which is why the message has to name
    // U1-1.
    text.replace(at, 2, "XX");
    TestBoard test;
    ScriptDialog("OK_STOP", [&](Dialog& dialog) {
      const auto line = 1 + std::count(text.begin(), text.begin() + std::ptrdiff_t(at), '\n');
      const std::string lost = "Line " + std::to_string(line) + (tag == std::string_view("CP\n") ? ", U1-1" : "");
      EXPECT_TRUE(dialog.GetText(101).ends_with(lost)) << dialog.GetText(101);
      dialog.Click(ButtonOk);
    });
    EXPECT_TRUE(ReadTextBoardFile(WriteLines(text)).Read);
    // The text is checked inside the callback, so without a dialog nothing would have been
    // compared. A script left over shows that case.
    EXPECT_TRUE(TakeUnusedScripts().empty());
  }
}

TEST(TextBoard, HostileValuesComeIntoRange) {
  TestBoard test;
  const std::string text =
      "PCB FILE 6 VERSION 2.70\n-5 2147483647 2147483647 0 0 0 0 0 0 0\n"
      "PG\n1\n 9\n1 1 0 0 0 1\n0 -3\n-1\nPG\n99\n 9\n1 1 0 0 0 1\n0 -3\n600\n" +
      [] {
        std::string vertices, flags;
        // Vertices 0 to 600 are more than a pour keeps, but the reader has to take in all of them
        // and their flags. If it stopped at 500, the rest would be read as the next records.
        for (int i = 0; i <= 600; ++i) vertices += std::to_string(i) + " 7\n", flags += i == 599 ? " 1" : " 0";
        return vertices + flags + "\nFA\n0 0 1 1 1 0.000 720.000 1 1 0 0\n0 1\n";
      }() +
      "FF\n0 0 2147483647 0 -2147483647 5 1 -1\n2 1\n"
      "FP\n0 0 9 9 9 9 1 9 9 1 9 9 1 0 0 34 0 0 -450.000 0 0 0 0 0 4 1\n1\n"
      "NETDEF\nN\n0 0 99 99\n(\n 70000 1 \n -1 -1 \n)\n{\n 1 2 0 0 0\n}\n9 9 9\n99 0 0\nENDPCB\n";
  EXPECT_TRUE(ReadTextBoardFile(WriteLines(text)).Read);
  const Polygon* polygon = FirstLayerPolygon(LastMechanicalLayer);
  ASSERT_TRUE(polygon);
  EXPECT_EQ(polygon->LastVertex, 500);
  EXPECT_EQ(polygon->Grid, Mil(20));
  const Fill* fill = FirstLayerFill(1);
  ASSERT_TRUE(fill);
  EXPECT_EQ(fill->X1, -maxCoordinate);
  // The pour with a last vertex of -1 is dropped, yet the fill still finds the second one, so the
  // links go by position in the file and not by what was kept.
  EXPECT_EQ(fill->Polygon, polygon) << "the dropped one keeps its number";
  int pads = 0;
  // -450 and two full turns make 270.
  ForEachPad([&](const Pad* pad) { pads += pad->Rotation == 270; });
  EXPECT_EQ(pads, 1);
  const Net* net = FirstNet();
  // No pads have the numbers that the nodes name, so neither nodes nor a connection may be made.
  EXPECT_FALSE(FirstNetNode(net) || FirstNetConnection(net));
  EXPECT_EQ(net->Topology, 2);
}

TEST(TextBoard, SettingsComeBack) {
  const std::string path = TestPath("settings.pcb");
  SettingsBlocks saved;
  {
    TestBoard test;
    SettingsBlocks& blocks = GetSettingsBlocks();
    blocks = {};
    blocks.Output.PlotLayers[51] = blocks.Output.FlipLayers[1] = true;
    blocks.Plotter.PrintColours[17] = 0xFF0000;
    blocks.Plotter.PlotterPens[8] = {-7, Mil(20)};
    blocks.Photoplot.ApertureFileName = "光圈.APT";
    blocks.Photoplot.CentreOnFilm = true;
    blocks.ShapeRouter.PinSetbackOn = blocks.ShapeRouter.BendSetbackOn = blocks.ShapeRouter.TJunctionSetbackOn = false;
    blocks.ShapeRouter.WireGrid = 83333.25;
    blocks.PolygonPour.GridSize = 0;
    saved = blocks;
    SetDisplayImperial(false);
    ASSERT_TRUE(WriteTextBoardFile(path));
    // The colour 0xFF0000 is written with its lowest byte first, hence 0 0 255.
    EXPECT_NE(ReadBytes(path).find("\r\n0 0 255\r\n"), std::string::npos);
  }
  TestBoard test;
  // Clears the settings, so that equal values afterwards can only have come from the file.
  GetSettingsBlocks() = {};
  EXPECT_TRUE(ReadTextBoardFile(path).Read);
  // A grid of 0 is not taken over by the reader, which puts 20 mils in its place. The other
  // settings must match exactly, the fraction of WireGrid included.
  saved.PolygonPour.GridSize = Mil(20);
  EXPECT_TRUE(GetSettingsBlocks() == saved);
  EXPECT_FALSE(IsDisplayImperial());
  EXPECT_TRUE(IsSnapGridImperial());
  EXPECT_EQ(GetEcoFileName(), ".ECO") << "what stands behind the unit";
}

}  // namespace
}  // namespace kdx
