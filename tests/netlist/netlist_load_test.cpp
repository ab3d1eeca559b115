// netlist_load_test.cpp: netlist files over empty, placed and routed boards.
#include "netlist/netlist_load.h"

#include <gtest/gtest.h>

#include "boarddb/connection.h"
#include "boarddb/designator_index.h"
#include "boarddb/flags.h"
#include "boarddb/lookups.h"
#include "boarddb/open_boards.h"
#include "boarddb/recorders.h"
#include "boarddb/statistics.h"
#include "boarddb/transform.h"
#include "common/options.h"
#include "files/libraries.h"
#include "netlist/eco_run.h"
#include "platform/dialog.h"
#include "support/boards.h"
#include "support/files.h"

namespace kdx {
namespace {

struct NetlistLoad : testing::Test {
  TestBoard board;
  ComponentLibrary* library = nullptr;

  void SetUp() override {
    SetEcoLogging(false);
    // Patterns of two and three pins.
    ASSERT_TRUE(WriteWholeFile(TestPath("parts.LIB"), LibraryImage().Bytes()));
    library = OpenLibrary(TestPath("parts.LIB"));
    ASSERT_TRUE(library);
    for (int pins : {2, 3}) {
      TestBoard pattern;
      for (int pin = 1; pin <= pins; ++pin) SetPadName(PlacePad(Mil(100) * pin, 0), std::to_string(pin));
      ASSERT_TRUE(SaveBoardAsLibraryPattern(library, "SIP" + std::to_string(pins)));
    }
    CurrentBoard = board.board;
  }
  void TearDown() override {
    CloseLibrary(library);
    *Options = {};
    FreeDesignatorIndex();
  }

  // Nothing when the file is refused.
  static std::optional<NetlistLoadTally> Load(const std::string& text) {
    EXPECT_TRUE(WriteWholeFile(TestPath("board.NET"), text));
    const auto netlist = LoadNetlistFile(TestPath("board.NET"));
    return netlist ? std::optional(ReadNetlist(*netlist)) : std::nullopt;
  }
  static std::string Part(const std::string& designator, const std::string& pattern, const std::string& comment = "") {
    return "[\n" + designator + "\n" + pattern + "\n" + comment + "\n]\n";
  }
  static std::string Pins(std::string_view netName) {
    std::vector<std::string> names;
    const Net* net = FindNetByName(netName);
    for (const NetNode* node = FirstNetNode(net); node; node = NextNode(node)) names.push_back(FormatNodeName(node));
    std::sort(names.begin(), names.end());
    std::string text;
    for (const std::string& name : names) text += (text.empty() ? "" : " ") + name;
    return text;
  }
};

TEST_F(NetlistLoad, BothFormsBringPartsAndNetsOntoAnEmptyBoard) {
  ASSERT_TRUE(WriteWholeFile(TestPath("KDX.XRF"), "*a comment\nBC547,SIP2,SIP3\n"));
  const std::string before =
      "[\nR1\nSIP2\n10k\n]\r\n[\nU1\nSIP3\n\n]\n[\nX1\nNONE\nQ\n]\n(\nGND\nR1-1\nU1-2\nU1-9\nY7-1\n)\n";
  auto tally = Load(before + "(\nCLK\nR1,2\nU1 1\nR1-1\n)\n");
  ASSERT_TRUE(tally);
  EXPECT_EQ(tally->ComponentsLoaded, 2);
  EXPECT_EQ(tally->NetsLoaded, 2);
  EXPECT_EQ(tally->MissingPatterns, std::vector<std::string>{"NONE"});
  EXPECT_EQ(tally->MissingDesignators, std::vector<std::string>{"Y7"});
  EXPECT_EQ(tally->MissingPins, std::vector<std::string>{"U1-9"});
  EXPECT_EQ(Pins("GND"), "R1-1 U1-2");
  EXPECT_EQ(Pins("CLK"), "R1-2 U1-1") << "a pad stays in the first net that names it";
  EXPECT_TRUE(FirstNetConnection(FindNetByName("CLK")));

  tally = Load(
      "MARLIX NETLIST 2.0\n[\nDESIGNATOR\nR2\nFOOTPRINT\nSIP2\nPARTTYPE\n4k7\nx\ny\nmore\n]\n"
      "(\nGND\nR2-1 R2-1 PASSIVE\nR1-2\n)\n{\nGND\nTRACK\n25\nNET TOPOLOGY\nSTAR POINT\nLAYER\nPOWER PLANE 2\n}\n");
  ASSERT_TRUE(tally);
  EXPECT_EQ(Pins("GND"), "R1-2 R2-1");
  EXPECT_EQ(FindNetByName("GND")->TrackWidth, Mil(25));
  EXPECT_EQ(FindNetByName("CLK"), nullptr);
  EXPECT_EQ(FindComponentByDesignator("R2")->Comment->Text, "4k7");
}

TEST_F(NetlistLoad, WhatTheFileStillKnowsStaysRouted) {
  const std::string parts = Part("R1", "SIP2") + Part("U1", "SIP3") + Part("R3", "SIP2");
  ASSERT_TRUE(Load(parts + "(\nA\nR1-1\nU1-1\n)\n(\nB\nR1-2\nU1-3\n)\n"));
  Component* const r1 = FindComponentByDesignator("R1");
  MoveComponentTo(r1, Mil(3000), Mil(2000));
  const auto route = [](const char* name) {
    Connection* connection = FirstNetConnection(FindNetByName(name));
    const Pad *a = GetConnectionPadA(connection), *b = GetConnectionPadB(connection);
    Track* track = PlaceTrack(a->X, a->Y, b->X, b->Y);
    SetNet(track, GetConnectionNet(connection));
    SetTrackConnection(track, connection);
    SetConnectionRouted(connection, 7);
    return track;
  };
  Track* const trackA = route("A");
  route("B");

  // A has another name and a third pin; the pins of B have come apart.
  auto tally = Load(parts + "(\nCLOCK\nR3-1\nR1-1\nU1-1\n)\n(\nB\nR1-2\nR3-2\n)\n(\nC\nU1-3\nU1-2\n)\n");
  ASSERT_TRUE(tally);
  EXPECT_EQ(tally->ExistingComponents, 3);
  EXPECT_EQ(r1->X, Mil(3000));
  Net* const clock = FindNetByName("CLOCK");
  ASSERT_TRUE(IsLinked(trackA));
  EXPECT_EQ(trackA->Net, clock);
  EXPECT_TRUE(IsConnectionRouted(trackA->Connection));
  EXPECT_EQ(trackA->Connection->RoutedBy, 7);
  EXPECT_EQ(CountList(clock->Connections), 2) << "the new pin is joined";
  EXPECT_EQ(CountTracksOnLayer(TopLayer, true), 1) << "the other one led to a pad of another net";
  EXPECT_TRUE(IsUndoStackEmpty());

  Options->NetlistLoadDeleteUnconnectedComponents = true;
  ASSERT_TRUE(Load(Part("R1", "SIP2") + Part("u1", "SIP3") + "(\nCLOCK\nR1-1\nU1-1\n)\n"));
  EXPECT_TRUE(IsConnectionRouted(trackA->Connection));
  EXPECT_EQ(CountComponents(), 2);
  ClearNetlist();
  EXPECT_FALSE(BoardHasNets());
  EXPECT_EQ(trackA->Net, nullptr);
  EXPECT_EQ(r1->Pads->Net, nullptr);
}

TEST_F(NetlistLoad, AChangedPatternTakesThePlaceOfTheOldOne) {
  ASSERT_TRUE(Load(Part("R1", "SIP3") + Part("R2", "SIP2") + "(\nA\nR1-1\nR2-2\n)\n"));
  Component* const r1 = FindComponentByDesignator("R1");
  MoveComponentTo(r1, Mil(3000), Mil(2000));
  ASSERT_TRUE(Load(Part("R1", "SIP2") + Part("R2", "GONE") + "(\nA\nR1-1\nR2-2\n)\n"));
  Component* const changed = FindComponentByDesignator("R1");
  EXPECT_EQ(CountList(changed->Pads), 2);
  EXPECT_EQ(changed->X, Mil(3000));
  EXPECT_EQ(Pins("A"), "R1-1 R2-2") << "a part whose new pattern no library has stays as it was";
}

TEST_F(NetlistLoad, DamagedFilesChangeNothingAndNameTheLine) {
  ASSERT_TRUE(Load(Part("R1", "SIP2") + "(\nA\nR1-1\nR1-2\n)\n"));
  for (const auto& [text, said] :
       std::vector<std::pair<std::string, std::string>>{{"(\nB\nR1-1\n(\nC\nR1-2\n)\n", "Line 4"},
                                                        {"[\nR9\n]\n(\nB\nR1-1\n)\n", "Line 3"},
                                                        {"PCB FILE 6 VERSION 2.70\nnothing else\n", "No Netlist"},
                                                        {"", "No Netlist"}}) {
    std::string shown;
    ScriptDialog("OK_STOP", [&](Dialog& dialog) {
      shown = dialog.GetText(101);
      dialog.Click(ButtonOk);
    });
    EXPECT_FALSE(Load(text));
    EXPECT_NE(shown.find(said), std::string::npos) << shown;
  }
  EXPECT_EQ(Pins("A"), "R1-1 R1-2");
}

TEST_F(NetlistLoad, DesignatorsThatNetlistsCannotTellApartAreNamed) {
  const auto tally = Load(Part("CONNECTOR1", "SIP2") + Part("CONNECTOR2", "SIP2"));
  ASSERT_TRUE(tally);
  EXPECT_EQ(tally->ComponentsLoaded, 1);
  EXPECT_EQ(tally->EqualDesignators, (std::vector<std::string>{"CONNECTO", "CONNECTOR1", "CONNECTOR2"}));
}

TEST_F(NetlistLoad, AnEcoFileGivesTheBoardThatItsLogWasWrittenFrom) {
  const std::string netlist = Part("R1", "SIP2") + Part("R2", "SIP2") + Part("U1", "SIP3") +
                              "(\nA\nR1-1\nU1-1\n)\n(\nB\nR1-2\nU1-2\n)\n(\nC\nR2-1\nU1-3\n)\n";
  ASSERT_TRUE(Load(netlist));
  ASSERT_TRUE(WriteWholeFile(
      TestPath("change.ECO"),
      "*MARLIX-ECO*\r\n*REMARK* x\r\n*NET*\r\n*SIGNAL* D 12\r\nR2.2 R1.2\r\nnothing\r\n"
      "*RENPART*\r\nR2 R1\r\nR1 R2\r\n*DELPIN*\r\nU1.1 A\r\n*RENNET*\r\nC CLK\r\n"
      "*JOINNET*\r\nB CLK\r\n*PART*\r\nR7 SIP2\r\n*DELPART*\r\nR9 SIP2\r\n*CHGPART*\r\nR7 SIP2 SIP3\r\n"));
  ASSERT_TRUE(RunEcoFile(TestPath("change.ECO")));
  EXPECT_EQ(Pins("D"), "R1-2 R2-2");
  EXPECT_EQ(Pins("A"), "R2-1") << "the two parts have exchanged their names";
  EXPECT_EQ(Pins("CLK"), "R1-1 U1-2 U1-3");
  ASSERT_TRUE(FindNetByName("B"));
  EXPECT_EQ(Pins("B"), "");
  EXPECT_EQ(CountList(FindComponentByDesignator("R7")->Pads), 3);
  EXPECT_FALSE(FileExists(TestPath("PCB.ECO")));
  Undo();
  EXPECT_EQ(Pins("A"), "R1-1 U1-1");
  EXPECT_EQ(Pins("B"), "R1-2 U1-2");
  EXPECT_EQ(Pins("C"), "R2-1 U1-3");
  EXPECT_FALSE(FindComponentByDesignator("R7"));
}

}  // namespace
}  // namespace kdx
