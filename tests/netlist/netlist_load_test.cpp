// netlist_load_test.cpp: netlist files over empty, placed and routed boards.
#include "netlist/netlist_load.h"

#include <gtest/gtest.h>

#include <filesystem>
#include <random>
#include <set>
#include <sstream>

#include "boarddb/connection.h"
#include "boarddb/designator_index.h"
#include "boarddb/flags.h"
#include "boarddb/lookups.h"
#include "boarddb/open_boards.h"
#include "boarddb/recorders.h"
#include "boarddb/settings.h"
#include "boarddb/slots.h"
#include "boarddb/statistics.h"
#include "boarddb/transform.h"
#include "common/kept_names.h"
#include "common/options.h"
#include "files/libraries.h"
#include "files/pattern_replacement.h"
#include "netlist/designators.h"
#include "netlist/eco_log.h"
#include "netlist/eco_run.h"
#include "netlist/follow_copper.h"
#include "netlist/leaving_nets.h"
#include "netlist/net_editing.h"
#include "netlist/netlist_output.h"
#include "netlist/netlist_start.h"
#include "netlist/plane_connections.h"
#include "platform/dialog.h"
#include "support/boards.h"
#include "support/files.h"

namespace kdx {
namespace {

// Lays netlist and ECO files over boards and checks the nets, parts and copper that result, and
// what the tally or the remarks report. The fixture makes a library of two patterns; Load writes a
// text to a file, parses it and reads it into the current board; Pins gives the pads of a net as
// sorted text. The tests share CurrentBoard and Options. Whoever makes a second TestBoard and goes
// on with the first has to set CurrentBoard back.
struct NetlistLoad : testing::Test {
  TestBoard board;
  ComponentLibrary* library = nullptr;

  void SetUp() override {
    // The edits of these tests would otherwise go to an ECO log. The session test turns logging on
    // for itself.
    SetEcoLogging(false);
    // Patterns of two and three pins.
    ASSERT_TRUE(WriteWholeFile(TestPath("parts.LIB"), LibraryImage().Bytes()));
    library = OpenLibrary(TestPath("parts.LIB"));
    ASSERT_TRUE(library);
    for (int pins : {2, 3}) {
      TestBoard pattern;
      // Pins are named from 1 on, so SIP2 has pins 1 and 2, which the netlists below name as R1-1
      // or R1-2.
      for (int pin = 1; pin <= pins; ++pin) SetPadName(PlacePad(Mil(100) * pin, 0), std::to_string(pin));
      ASSERT_TRUE(SaveBoardAsLibraryPattern(library, "SIP" + std::to_string(pins)));
    }
    // The boards of the patterns were current in the loop and are gone now, so the fixture's own
    // board must take over again.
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
    // Parsing comes before any change to the board. A file that is refused gives no netlist, and
    // ReadNetlist is not reached.
    const auto netlist = LoadNetlistFile(TestPath("board.NET"));
    return netlist ? std::optional(ReadNetlist(*netlist)) : std::nullopt;
  }
  static std::string Part(const std::string& designator, const std::string& pattern, const std::string& comment = "") {
    return "[\n" + designator + "\n" + pattern + "\n" + comment + "\n]\n";
  }
  static std::multiset<std::string> Lines(const std::string& text) {
    std::istringstream stream(text);
    // A multiset, so that the order of lines does not matter but a line that is missing or doubled
    // does.
    std::multiset<std::string> lines;
    for (std::string line; std::getline(stream, line);) lines.insert(line);
    return lines;
  }
  static std::string Pins(std::string_view netName) {
    std::vector<std::string> names;
    const Net* net = FindNetByName(netName);
    for (const NetNode* node = FirstNetNode(net); node; node = NextNode(node)) names.push_back(FormatNodeName(node));
    // Nodes come in the order of the list, which loading may change. A name that several pads
    // share stays in the text once for each pad.
    std::sort(names.begin(), names.end());
    std::string text;
    for (const std::string& name : names) text += (text.empty() ? "" : " ") + name;
    return text;
  }
};

TEST_F(NetlistLoad, BothFormsBringPartsAndNetsOntoAnEmptyBoard) {
  // Besides good parts this holds mixed line ends, a pattern that no library has, a pin that U1
  // lacks, an empty line within a net and a part that the file does not list.
  const std::string before =
      "[\nR1\nSIP2\n10k\n]\r\n[\nU1\nSIP3\n\n]\n[\nX1\nNONE\nQ\n]\n(\nGND\nR1-1\nU1-2\nU1-9\n\nY7-1\n)\n";
  // A byte order mark stands before the text, and pins are written with a comma, a blank and a
  // hyphen. R1-1 is named a second time.
  auto tally = Load("\xEF\xBB\xBF" + before + "(\nCLK\nR1,2\nU1 1\nR1-1\n)\n");
  ASSERT_TRUE(tally);
  // X1 stays out for want of its pattern NONE, which leaves R1 and U1.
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
      "(\nGND\nR2-1 R2-1 PASSIVE\nR1-2\n)\n{\nGND\nTRACK\n25\nVIA\n55\nNET TOPOLOGY\nSTAR POINT\n"
      "ROUTING PRIORITY\nHIGH\nLAYER\nPOWER PLANE 2\n}\n");
  ASSERT_TRUE(tally);
  // The file decides alone: U1-2 and R1-1 have left the net, and R1-2 has come over from CLK,
  // which the file no longer names.
  EXPECT_EQ(Pins("GND"), "R1-2 R2-1");
  const Net* const ground = FindNetByName("GND");
  EXPECT_TRUE(ground->TrackWidth == Mil(25) && ground->ViaSize == Mil(55));
  EXPECT_EQ(ground->Topology, StarPointTopology);
  EXPECT_EQ(ground->Priority, 1);
  // Planes count from 1 in the file, so POWER PLANE 2 is one past the first plane layer.
  EXPECT_EQ(ground->PlaneLayer, FirstPlaneLayer + 1);
  EXPECT_EQ(FindNetByName("CLK"), nullptr);
  Component* const part = FindComponentByDesignator("R2");
  EXPECT_EQ(part->Comment->Text, "4k7");

  part->Designator->Text = "R2 ";  // as a board file may hold it
  // The blank at the end must not hide the part, or the file would bring in a second R2.
  EXPECT_EQ(Load(Part("R2", "SIP2"))->ComponentsLoaded, 0);
}

TEST_F(NetlistLoad, WithoutMemoryNobodySaysThatItIsLoaded) {
  // The limits let memory run out at different points of the load, from the first record on.
  for (const int records : {0, 5, 10}) {
    std::string said;
    // How many messages appear depends on the limit, so four answers are laid ready and those left
    // over are taken away below.
    for (int message = 0; message < 4; ++message)
      ScriptDialog("OK_STOP", [&](Dialog& dialog) {
        said += dialog.GetText(101) + "\n";
        dialog.Click(ButtonOk);
      });
    LimitRecordMemory(records);
    Load(Part("R1", "SIP2") + Part("R2", "SIP2") + "(\nA\nR1-1\nR2-1\n)\n(\nB\nR1-2\nR2-2\n)\n");
    // The limit has to go before anything else is built, since it holds for the next round too.
    LimitRecordMemory(-1);
    TakeUnusedScripts();
    EXPECT_TRUE(TakeOutOfMemory()) << records;
    EXPECT_EQ(said.find("netlist is loaded"), std::string::npos) << said;
    EXPECT_NE(said.find("not loaded as a whole"), std::string::npos) << records << said;
  }
}

// KDX.XRF names patterns by part types, for parts whose own pattern no library has.
TEST_F(NetlistLoad, APartTypeLeadsToItsPattern) {
  // KDX.XRF is read from the current directory. The former one is set back right after the load,
  // before its result is checked.
  const auto former = std::filesystem::current_path();
  std::filesystem::current_path(TestPath());
  // Q1 gets SIP3, the last name in the first BC547 line, and the later line with SIP2 alone
  // changes nothing. DIP8 is in no library either, so U1 is missing like U2.
  ASSERT_TRUE(WriteWholeFile("KDX.XRF", "*a comment,SIP2\r\nBC547,SIP2,SIP3,\r\n\r\nBC547,SIP2\r\nNE555,DIP8\r\n"));
  const auto tally = Load(Part("Q1", "TO92", "BC547") + Part("R1", "SIP2", "BC547") + Part("U1", "DIP", "NE555") +
                          Part("U2", "DIP", "other"));
  std::filesystem::current_path(former);
  ASSERT_TRUE(tally);
  EXPECT_EQ(FindComponentByDesignator("Q1")->Pattern, "SIP3");
  // R1 has the same part type as Q1, but its own pattern is in the library and comes first.
  EXPECT_EQ(FindComponentByDesignator("R1")->Pattern, "SIP2");
  EXPECT_EQ(tally->AlternativeParts, std::vector<std::string>{"Q1"});
  // Two parts lack DIP, and it is listed once under the name that the netlist gives.
  EXPECT_EQ(tally->MissingPatterns, std::vector<std::string>{"DIP"});
  EXPECT_EQ(tally->ComponentsLoaded, 2);
}

TEST_F(NetlistLoad, WhatTheFileStillKnowsStaysRouted) {
  const std::string parts = Part("R1", "SIP2") + Part("U1", "SIP3") + Part("R3", "SIP2");
  ASSERT_TRUE(Load(parts + "(\nA\nR1-1\nU1-1\n)\n(\nB\nR1-2\nU1-3\n)\n"));
  Component* const r1 = FindComponentByDesignator("R1");
  MoveComponentTo(r1, Mil(3000), Mil(2000));
  // Lays a straight track between the ends of a net's first connection and ties the two together.
  // The 7 is a mark that has to come through the loads unchanged.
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
  const Track* const trackB = route("B");
  SetNet(PlaceTrack(trackB->X1, trackB->Y1, trackB->X2, trackB->Y2, BottomLayer), trackB->Net);  // by hand

  const std::string comment = "longer than the 32 characters of a netlist";
  SetStringText(r1->Comment, comment);
  ASSERT_TRUE(Load(Part("R1", "SIP2", comment) + "(\nA\nR1-1\nU1-1\n)\n(\nB\nR1-2\nU1-3\n)\n"));
  // The file's comment may be cut to fewer characters than the board holds, and must then not
  // replace the longer text.
  EXPECT_EQ(r1->Comment->Text, comment);

  // A has another name and a third pin; the pins of B have come apart.
  auto tally = Load(parts + "(\nCLOCK\nR3-1\nR1-1\nU1-1\n)\n(\nB\nR1-2\nR3-2\n)\n(\nC\nU1-3\nU1-2\n)\n");
  ASSERT_TRUE(tally);
  EXPECT_EQ(tally->ExistingComponents, 3);
  // A part that is on the board already stays where it was moved to.
  EXPECT_EQ(r1->X, Mil(3000));
  Net* const clock = FindNetByName("CLOCK");
  ASSERT_TRUE(IsLinked(trackA));
  // R1-1 and U1-1 are still on one net, so the copper between them goes over to the net's new
  // name.
  EXPECT_EQ(trackA->Net, clock);
  EXPECT_TRUE(IsConnectionRouted(trackA->Connection));
  EXPECT_EQ(trackA->Connection->RoutedBy, 7);
  // Three pins need two connections: the old one, still routed, and one to R3-1.
  EXPECT_EQ(CountList(clock->Connections), 2) << "the new pin is joined";
  EXPECT_EQ(CountTracksOnLayer(TopLayer, true), 1) << "the other one led to a pad of another net";
  // R1-2 and U1-3 are on two nets now. The track drawn by hand had no connection but would short
  // them just as well, so it must go too.
  EXPECT_EQ(CountTracksOnLayer(BottomLayer, true), 0);
  EXPECT_TRUE(IsUndoStackEmpty());

  Options->NetlistLoadDeleteUnconnectedComponents = true;
  ASSERT_TRUE(Load(Part("R1", "SIP2") + "(\nCLOCK\nR1-1\nu1-1\n)\n"));
  EXPECT_TRUE(IsConnectionRouted(trackA->Connection));
  // R3 is in neither the parts nor the nets and goes. U1 is not among the parts but stays because
  // of its pin, which is found although the file writes u1-1.
  EXPECT_EQ(CountComponents(), 2);
  BeginUndoGroup("Change");
  ClearNetlist();
  EXPECT_TRUE(IsUndoStackEmpty()) << "it would bring back what names the old nets";
  EXPECT_FALSE(BoardHasNets());
  EXPECT_EQ(trackA->Net, nullptr);
  EXPECT_EQ(r1->Pads->Net, nullptr);
  ASSERT_TRUE(Load(Part("R1", "SIP2") + "(\nCLOCK\nR1-1\nu1-1\n)\n"));
  // ClearNetlist left the track without a net, and the load has to find it again by where it lies.
  EXPECT_TRUE(IsConnectionRouted(FindNetByName("CLOCK")->Connections)) << "by the copper that lies there";
}

TEST_F(NetlistLoad, PlanesAndCopperStayWithTheNetThatKeepsMostPads) {
  const std::string parts = Part("U1", "SIP2") + Part("U2", "SIP2") + Part("U3", "SIP2") + Part("U4", "SIP2");
  const std::string clock = "(\nCLK\nU2-2\nU4-2\n", ground = "(\nGND\nU2-1\nU3-1\nU3-2\n";
  ASSERT_TRUE(Load(parts + ground + "U1-1\n)\n" + clock + ")\n"));
  const auto pad = [](const char* part, const char* pin) { return FindComponentPad(part, pin).Pad; };
  Length x = 0;
  // The assignment inside the call moves on by 1000 mil for each part, which puts them in a row
  // without overlap.
  ForEachComponent([&](Component* part) { MoveComponentTo(part, x += Mil(1000), Mil(1000)); });
  // A pad on the top alone is out of reach for the inner plane, so one connection of GND stays
  // open for the track below.
  SetPadLayer(pad("U3", "2"), TopLayer);
  ConnectNetToPlaneCode(FindNetByName("GND"), 1);
  // This marks the connections that the plane makes as routed. The loop further down relies on it
  // to find what is left.
  FollowAllCopper();
  PrimitiveHeader* const fill = PlaceFill({0, 0, Mil(100), Mil(100)});
  SetNet(fill, FindNetByName("GND"));
  Track* track = nullptr;
  const auto openConnections = [](const char* name) {
    int open = 0;
    for (Connection* c = FindNetByName(name)->Connections; c; AdvanceConnection(c)) open += !IsConnectionRouted(c);
    return open;
  };
  for (Connection* c = FindNetByName("GND")->Connections; c; AdvanceConnection(c)) {
    if (IsConnectionRouted(c)) continue;  // from U3-2, which lies on the top only
    const Pad *const a = GetConnectionPadA(c), *const b = GetConnectionPadB(c);
    track = PlaceTrack(a->X, a->Y, b->X, b->Y);
    SetNet(track, FindNetByName("GND"));
    SetTrackConnection(track, c);
    SetConnectionRouted(c, 5);
  }
  NumberNets();
  // The settings keep a number and no pointer. The next file names the nets in the other order, so
  // the number has to be translated or the pour would go to CLK.
  GetPolygonPourSettings().NetIndex = FindNetByName("GND")->Number;
  ASSERT_TRUE(Load(parts + clock + ")\n" + ground + "U1-1\n)\n"));
  NumberNets();
  EXPECT_EQ(FindNetByNumber(GetPolygonPourSettings().NetIndex), FindNetByName("GND")) << "for the next pour";
  EXPECT_EQ(openConnections("GND"), 0);
  // The value shows that the old connection was kept, not made again from the copper.
  EXPECT_EQ(track->Connection->RoutedBy, 5);

  SetNetTopology(FindNetByName("CLK"), ManualTopology);
  SetNetPriority(FindNetByName("CLK"), 0);
  // U1-1 moves from GND to CLK. GND keeps U2-1, U3-1 and U3-2, three of its four pads, and with
  // them the plane and the fill.
  ASSERT_TRUE(Load(parts + ground + "U4-1\n)\n" + clock + "U1-1\n)\n"));
  EXPECT_EQ(fill->Net, FindNetByName("GND"));
  EXPECT_EQ(FindNetByName("GND")->PlaneLayer, FirstPlaneLayer);
  // MultiLayer stands for a net that has no plane.
  EXPECT_EQ(FindNetByName("CLK")->PlaneLayer, MultiLayer);
  EXPECT_EQ(FindNetByName("CLK")->Priority, 0);
  EXPECT_EQ(pad("U1", "1")->PlaneConnection, 0) << "it would short the two nets";
  // The new pin has to be joined to the plane of its net, without which GND would have a pad
  // apart.
  EXPECT_EQ(pad("U4", "1")->PlaneConnection, 1);
  // CLK has three pins and therefore two connections, neither of them with copper.
  EXPECT_EQ(openConnections("CLK"), 2) << "a new pin is joined in a MANUAL net, too";
  ClearNetlist();
  EXPECT_EQ(pad("U4", "1")->PlaneConnection, 0) << "the next netlist would be shorted";
}

TEST_F(NetlistLoad, AChangedPatternTakesThePlaceOfTheOldOne) {
  ASSERT_TRUE(Load(Part("R1", "SIP3") + Part("R2", "SIP2") + "(\nA\nR1-1\nR2-2\n)\n"));
  Component* const r1 = FindComponentByDesignator("R1");
  // Moved before the change, so that the check of the place cannot succeed by chance with a
  // default one.
  MoveComponentTo(r1, Mil(3000), Mil(2000));
  ASSERT_TRUE(Load(Part("R1", "SIP2") + Part("R2", "GONE", "4k7") + "(\nA\nR1-1\nR2-2\n)\n"));
  // Looked up anew, since the change of pattern may have replaced the record that r1 points to.
  Component* const changed = FindComponentByDesignator("R1");
  EXPECT_EQ(CountList(changed->Pads), 2);
  EXPECT_EQ(changed->X, Mil(3000));
  EXPECT_EQ(Pins("A"), "R1-1 R2-2") << "a part whose new pattern no library has stays as it was";
  EXPECT_EQ(FindComponentByDesignator("R2")->Comment->Text, "4k7") << "but for its value";
}

TEST_F(NetlistLoad, DamagedFilesChangeNothingAndNameTheLine) {
  ASSERT_TRUE(Load(Part("R1", "SIP2") + "(\nA\nR1-1\nR1-2\n)\n"));
  for (const auto& [text, said] :
       std::vector<std::pair<std::string, std::string>>{{"(\nB\nR1-1\n(\nC\nR1-2\n)\n", "Line 4"},
                                                        {"[\nR9\n]\n(\nB\nR1-1\n)\n", "Line 3"},
                                                        {"[\nR9\nSIP2\n1k\n]\nB\nR1-1\n)\n", "Line 8"},
                                                        {"(\nA\nR1-1\n)\n(\nB\nR1-2\n", "Line 7"},
                                                        {"(\nA\nR1-1\n)\n(", "Line 6"},
                                                        {"[\nR9\nSIP2\n1k\n", "Line 4"},
                                                        {"MARLIX NETLIST 2.0\n(\nA\nR1-1\n)\n{\nA\nTRACK\n1", "Line 9"},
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
  // Some of the texts hold a whole block for A before the damage, and not even that may reach the
  // board.
  EXPECT_EQ(Pins("A"), "R1-1 R1-2");
}

TEST_F(NetlistLoad, ANetMayHaveSeveralBlocks) {
  const auto tally =
      Load(Part("U1", "SIP3") + Part("U2", "SIP3") +
           "(\nGND\nU1-1\nU2-1\n)\n(\nB\nU1-2\nU2-2\nU2-1\n)\n(\nGND\nU1-3\nU2-3\n)\n(\n\nX\n)\n(\n\nY\n)\n");
  ASSERT_TRUE(tally);
  EXPECT_EQ(Pins("GND"), "U1-1 U1-3 U2-1 U2-3");
  // The two blocks of GND make one net of four pads, which needs three connections, not one for
  // each block.
  EXPECT_EQ(CountList(FindNetByName("GND")->Connections), 3);
  // GND, B and the two without a name, although no pad belongs to those.
  EXPECT_EQ(CountList(FirstNet()), 4);
  EXPECT_TRUE(FindNetByName("NET1") && FindNetByName("NET2")) << "nets without a name are not one net";
  // U2-1 stays in GND, the first net that names it, and the message lists the nets in the order of
  // the file.
  EXPECT_EQ(tally->PinsInSeveralNets, std::vector<std::string>{"U2-1: GND, B"});
}

// VCC in a row from part to part; then a bead comes between them.
TEST_F(NetlistLoad, CopperBetweenPinsThatStayTogetherStays) {
  const std::string parts = Part("U1", "SIP2") + Part("U2", "SIP3") + Part("L1", "SIP2");
  ASSERT_TRUE(Load(parts + "(\nVCC\nU1-1\nU1-2\nU2-1\nU2-2\nU2-3\n)\n"));
  const char* const pins[] = {"U1-1", "U1-2", "U2-1", "U2-2", "U2-3"};
  std::vector<Pad*> row;
  // The pads are kept by pointer, because the tracks are laid from pad to pad and the order in the
  // net's list is no help.
  for (std::string pin : pins) row.push_back(ResolveNetNode(pin).Pad);
  for (const char* part : {"U1", "U2", "L1"})
    MoveComponentTo(FindComponentByDesignator(part), Mil(part[0] == 'L' ? 3000 : 1000 * (part[1] - '0')), Mil(1000));
  std::vector<Track*> tracks;
  const auto lay = [&](WorldPoint from, WorldPoint to) {
    tracks.push_back(PlaceTrack(from.X, from.Y, to.X, to.Y));
    SetNet(tracks.back(), row[0]->Net);
  };
  const auto at = [&](int pad) { return WorldPoint{row[pad]->X, row[pad]->Y}; };
  // A joint without a pad. The way from U1-2 to U2-1 has two tracks, and neither of them touches
  // both pins.
  const WorldPoint corner{Mil(1500), Mil(1500)};
  lay(at(0), at(1));
  lay(at(1), corner);
  lay(corner, at(2));
  lay(at(2), at(3));
  lay(at(3), at(4));
  // Ties the tracks to the connections that they make. They were laid with a net alone.
  FollowAllCopper();
  const auto tally = Load(parts + "(\nVCC\nU1-1\nU1-2\nL1-1\n)\n(\nVCCF\nL1-2\nU2-1\nU2-2\nU2-3\n)\n");
  ASSERT_TRUE(tally);
  // The split lies between U1-2 and U2-1. Both tracks over the corner go, and the three that run
  // within one part stay.
  EXPECT_EQ(CountTracksOnLayer(TopLayer, true), 3);
  EXPECT_EQ(tally->DeletedCopper, std::vector<std::string>{"VCC: 2 tracks"});
  // The first track joins U1-1 and U1-2, which remain on VCC; the last two lie between pins of U2
  // and follow them to VCCF.
  EXPECT_EQ(tracks[0]->Net, FindNetByName("VCC"));
  EXPECT_EQ(tracks[3]->Net, FindNetByName("VCCF"));
  EXPECT_EQ(tracks[4]->Net, FindNetByName("VCCF"));
}

TEST_F(NetlistLoad, AllPadsOfAPinAreOnItsNet) {
  {
    TestBoard drawing;
    int x = 0;
    // Pads of one name need not stand side by side: S is the second, third and fifth pad.
    for (const char* pin : {"1", "S", "S", "2", "S", "EPAD", "EPAD"}) SetPadName(PlacePad(Mil(100) * ++x, 0), pin);
    ASSERT_TRUE(SaveBoardAsLibraryPattern(library, "USB"));
  }
  CurrentBoard = board.board;
  const std::string netlist =
      Part("J1", "USB") + Part("R1", "SIP2") + "(\nGND\nJ1-S\nR1-1\nJ1-EPAD\n)\n(\nD\nJ1-1\nR1-2\nJ1-S\n)\n";
  // The first round brings the parts in, the second finds them on the board. Both must give the
  // same nets and the same report.
  for (int time = 0; time < 2; ++time) {
    const auto tally = Load(netlist);
    ASSERT_TRUE(tally);
    // One J1-S in the file covers three pads and one J1-EPAD covers two. The later J1-S in net D
    // takes none of them away.
    EXPECT_EQ(Pins("GND"), "J1-EPAD J1-EPAD J1-S J1-S J1-S R1-1");
    EXPECT_EQ(tally->PinsInSeveralNets, std::vector<std::string>{"J1-S: GND, D"});
  }
}

TEST_F(NetlistLoad, PartsOfOneDesignatorStaySeveral) {
  const std::string nets = "(\nA\nC1-1\nR1-1\n)\n(\nB\nC1-2\nr1-1\n)\n";
  const std::string parts = Part("r1", "SIP2") + Part("R1", "SIP2");
  ASSERT_TRUE(Load(Part("C1", "SIP2") + Part("R1", "SIP2") + nets));
  Component *const c1 = FindComponentByDesignator("C1"), *const r1 = FindComponentByDesignator("R1");
  for (int time = 0; time < 3; ++time) {
    // The file has two parts C1 and two that differ in case, over a board with one of each, and
    // one part without a designator.
    const auto tally = Load(Part("C1", "SIP3") + Part("C1", "SIP2") + parts + Part("", "SIP2", "10k") + nets);
    ASSERT_TRUE(tally);
    // The first round adds a second C1 and a second R1. After that the four on the board answer to
    // the four in the file, and nothing more may come.
    EXPECT_EQ(tally->ComponentsLoaded, time ? 0 : 2);
    EXPECT_EQ(CountComponents(), 4);
    EXPECT_EQ(tally->SharedDesignators, (std::vector<std::string>{"C1", "r1", "R1"}));
    // Without a designator no net could name the part, so it is reported by pattern and comment
    // and not placed.
    EXPECT_EQ(tally->PartsWithoutName, std::vector<std::string>{"SIP2 10k"});
    // The first pads of the old parts stay on A. Net B names r1-1, and that must not draw the old
    // R1 away.
    EXPECT_EQ(c1->Pads->Net->Name + r1->Pads->Net->Name, "AA") << "the old ones keep their nets";
  }
}

// Mounting holes are in no netlist.
TEST_F(NetlistLoad, OnlyPartsThatHaveLeftTheNetsAreDeleted) {
  const std::string r1 = Part("R1", "SIP2"), gone = "(\nA\nR1-1\nR2-1\nR3-1\n)\n";
  ASSERT_TRUE(Load(r1 + Part("R2", "SIP2") + Part("R3", "SIP2") + Part("H1", "SIP2") + gone));
  // Like R2, this part leaves the nets with the next file, but the lock keeps it on the board.
  LockPrimitive(FindComponentByDesignator("R3"));
  Options->NetlistLoadDeleteUnconnectedComponents = true;
  const auto tally = Load(r1 + "(\nC\nR1-1\n)\n");
  ASSERT_TRUE(tally);
  EXPECT_EQ(tally->DeletedComponents, std::vector<std::string>{"R2"});
  // H1 was on no net before the load, so it has not left one and stays. Both kept parts are
  // reported.
  EXPECT_EQ(tally->KeptComponents, (std::vector<std::string>{"H1", "R3"}));
  EXPECT_EQ(tally->DeletedNets, std::vector<std::string>{"A"});
}

TEST_F(NetlistLoad, TheBytesTellTheEncoding) {
  // The first two names are the same word in two encodings. The bytes of the last one, CE BB,
  // would also make one character in UTF-8, and the expected name shows that the other reading has
  // to win.
  for (const auto& [bytes, name] : std::vector<std::pair<std::string, std::string>>{
           {"电源", "电源"}, {"\xB5\xE7\xD4\xB4", "电源"}, {"5µ", "5µ"}, {"8\xCE\xBB", "8位"}}) {
    WriteWholeFile(TestPath("board.NET"), "(\n" + bytes + "\nR1-1\n)\n");
    // Parsing alone shows the name, so R1 need not be on the board.
    const auto netlist = LoadNetlistFile(TestPath("board.NET"));
    ASSERT_TRUE(netlist);
    EXPECT_EQ(netlist->Nets[0].Name, name);
  }
}

// Some programs know only the first 8 characters.
TEST_F(NetlistLoad, LongDesignatorsAreOtherPartsUnlessOneWasCut) {
  const std::string netlist =
      Part("CONNECTOR1", "SIP2") + Part("CONNECTOR2", "SIP2") + "(\nA\nCONNECTOR1-1\nCONNECTOR2-2\n)\n";
  auto tally = Load(netlist);
  ASSERT_TRUE(tally);
  // The two designators agree in their first 8 characters and still are two parts.
  EXPECT_EQ(tally->ComponentsLoaded, 2);
  EXPECT_TRUE(tally->EqualDesignators.empty());
  EXPECT_EQ(Pins("A"), "CONNECTOR1-1 CONNECTOR2-2");
  tally = Load(Part("CONNECTO", "SIP2"));
  ASSERT_TRUE(tally);
  // CONNECTO has exactly 8 characters and may be either part, cut. Nothing is added on a guess,
  // and the report names all three.
  EXPECT_EQ(tally->ComponentsLoaded, 0);
  EXPECT_EQ(tally->EqualDesignators, (std::vector<std::string>{"CONNECTO", "CONNECTOR1", "CONNECTOR2"}));
}

// Some schematics call the anode pin 1. No netlist says so, and the board would be wrong.
TEST_F(NetlistLoad, DiodesThatAreNamedByNumberAreListed) {
  TestBoard drawing;
  SetPadName(PlacePad(Mil(100), 0), "K");
  SetPadName(PlacePad(Mil(400), 0), "A");
  ASSERT_TRUE(SaveBoardAsLibraryPattern(library, "DIODE"));
  CurrentBoard = board.board;
  const auto tally = Load(Part("D1", "DIODE") + Part("D2", "DIODE") + Part("R1", "SIP2") +
                          "(\nX\nD1-1\nD2-K\nR1-1\n)\n(\nY\nD1-2\nD2-A\nR1-2\n)\n");
  ASSERT_TRUE(tally);
  // D1-1 leads to the pad K and D1-2 to the pad A, since the pattern has no pads with numbers.
  EXPECT_EQ(Pins("X"), "D1-K D2-K R1-1");
  // D2 is named by the letters of its pads, and R1 really has numbered ones, so neither is
  // doubtful.
  EXPECT_EQ(tally->NumberedDiodes, std::vector<std::string>{"D1"});
}

// R_SENSE1 has 8 characters, /microcontroller/PA1 has 20.
TEST_F(NetlistLoad, NamesThatBeginAlikeStayApartAllTheWayRound) {
  // Pads keep four characters of a name, as D1-ANOD shows below. PIN1, PIN10 and PIN11 thus become
  // alike on the board, and ANODE and CATHODE stay distinct.
  for (const auto& [pattern, pins] : std::vector<std::pair<const char*, std::vector<const char*>>>{
           {"CONNECTOR_2X", {"PIN1", "PIN10", "PIN11", "2"}}, {"SOCKET", {"ANODE", "CATHODE"}}}) {
    TestBoard drawing;
    int x = 0;
    for (const char* pin : pins) SetPadName(PlacePad(Mil(100) * ++x, 0), pin);
    ASSERT_TRUE(SaveBoardAsLibraryPattern(library, pattern));
  }
  CurrentBoard = board.board;
  const std::string parts = Part("J1", "CONNECTOR_2X10") + Part("J2", "CONNECTOR_2X12") + Part("D1", "SOCKET") +
                            Part("R_SENSE10", "SIP2") + Part("R_SENSE1", "SIP2") + Part("U1", "SIP3");
  // The second name is the first with a 0 added. Cut to 20 characters the two would be one net, so
  // they need marks; the third is long as well but has no rival and is just cut.
  const std::string one = "/microcontroller/PA1", ten = one + "0", lone = "a name that nothing else begins like";
  const std::string netlist = parts + "(\n" + ten + "\nR_SENSE10-1\nD1-ANODE\nJ1-PIN10\n)\n(\n" + one +
                              "\nR_SENSE1-1\nJ1-PIN1\n)\n(\n" + lone + "\nR_SENSE1-2\nR_SENSE10-2\nD1-CATHODE\n)\n";
  const std::string settings = "{\n" + one + "\nTRACK\n30\n}\n";
  // Gives the marked form under which the board holds a long name, so the tests need not spell out
  // the mark.
  const auto kept = [](const std::string& name) { return KeptName(name, NameForm::Marked, netNameLength); };
  const auto expectAll = [&] {
    EXPECT_EQ(Pins(kept(ten)), "D1-ANOD R_SENSE10-1");
    EXPECT_EQ(Pins(kept(one)), "J1-PIN1 R_SENSE1-1");
    EXPECT_EQ(Pins("a name that nothing "), "D1-CATH R_SENSE1-2 R_SENSE10-2");
    // The whole name has to lead to the same net as the kept one, as files go on using the whole
    // name.
    EXPECT_EQ(FindNetByWholeName(ten), FindNetByName(kept(ten)));
  };
  auto tally = Load(netlist);
  ASSERT_TRUE(tally);
  expectAll();
  EXPECT_EQ(tally->ComponentsLoaded, 6);
  EXPECT_EQ(tally->MissingPins, std::vector<std::string>{"J1-PIN10"}) << "three pads begin so";
  // A long name that was merely cut is not listed. The two here were in danger of being taken for
  // each other.
  EXPECT_EQ(tally->EqualNets, (std::vector<std::string>{kept(ten) + " = " + ten, kept(one) + " = " + one}));
  EXPECT_EQ(tally->AlternativeParts,
            (std::vector<std::string>{"CONNECTOR_2X10 = CONNECTOR_2X", "CONNECTOR_2X12 = CONNECTOR_2X"}));
  EXPECT_TRUE(tally->MissingPatterns.empty());

  // Out, and in again, here and on an empty board.
  const std::string exported = TestPath("out.NET");
  ASSERT_TRUE(WriteNetlistFile(exported));
  const std::string text = ReadBytes(exported);
  // Over the same board, the exported text must change nothing.
  ASSERT_TRUE(Load(text));
  expectAll();
  {
    TestBoard fresh;
    tally = Load(text);
    expectAll();
    // On a new board nothing tells the three pads apart, so the choice for J1-PIN1 is reported.
    EXPECT_EQ(tally->EqualPins, std::vector<std::string>{"J1-PIN1"}) << "two more pads begin so";
    EXPECT_TRUE(tally->EqualNets.empty());
    ASSERT_TRUE(WriteNetlistFile(exported));
    // The second export may order its blocks in another way but has to hold the same lines.
    EXPECT_EQ(Lines(ReadBytes(exported)), Lines(text));
  }
  CurrentBoard = board.board;

  // Changed by whole names; a new one that begins alike is a net of its own.
  ASSERT_TRUE(WriteWholeFile(TestPath("change.ECO"), "*NET*\n*SIGNAL* " + ten + " 12\nU1.1\n*NET*\n*SIGNAL* " + one +
                                                         "1 12\nU1.2\n*DELPIN*\nR_SENSE1.2 " + lone +
                                                         "\n*NET*\n*SIGNAL* " + lone + "\nU1.3 J1.PIN11\n"));
  EcoRemarks remarks;
  ASSERT_TRUE(RunEcoFile(TestPath("change.ECO"), &remarks));
  EXPECT_EQ(Pins(kept(ten)), "D1-ANOD R_SENSE10-1 U1-1");
  EXPECT_EQ(Pins(kept(one)), "J1-PIN1 R_SENSE1-1");
  // The new net is cut to its first 20 characters, and these are free as a name because the two
  // older nets carry marks.
  EXPECT_EQ(Pins(one), "U1-2");
  // R_SENSE1-2 was taken out and U1-3 added. J1.PIN11 stays off, since it might be one of three
  // pads.
  EXPECT_EQ(Pins("a name that nothing "), "D1-CATH R_SENSE10-2 U1-3");
  EXPECT_EQ(remarks.Unsure, (std::vector<std::string>{lone + " = a name that nothing ", "J1.PIN11"}));

  // The settings are for one of the two, and the other keeps its mark when that one has gone.
  ASSERT_TRUE(
      Load("MARLIX NETLIST 2.0\n(\n" + ten + "\nR_SENSE10-1 x\n)\n(\n" + one + "\nR_SENSE1-1 x\n)\n" + settings));
  // The settings give the whole name of the shorter net, and its width must not reach the longer
  // one.
  EXPECT_EQ(FindNetByName(kept(one))->TrackWidth, Mil(30));
  EXPECT_EQ(FindNetByName(kept(ten))->TrackWidth, 0);
  ASSERT_TRUE(Load("(\n" + ten + "\nR_SENSE10-1\n)\n"));
  // The other net has gone and nothing could be confused any more, yet the mark remains, so the
  // name on the board does not change.
  EXPECT_EQ(Pins(kept(ten)), "R_SENSE10-1");
  EXPECT_FALSE(FindNetByWholeName(one));
}

TEST_F(NetlistLoad, AnyNameComesBackFromItsFile) {
  // Each of these means something in a netlist, such as a bracket that opens a block or the hyphen
  // before a pin. As a designator, a comment and a net name they must come back as plain text.
  const std::vector<std::string> names = {"(", ")", "[", "]", "{", "}", "*NET*", "A B", "A-1", "5V", "#", ",", "<"};
  int at = 0;
  for (const std::string& name : names) {
    Component* const part = NameComponent(PlaceComponent(Mil(300) * ++at, 0, 1), name);
    part->Pads->Name = "1";
    TextString comment;
    comment.Text = name;
    SetComponentComment(part, NewString(comment));
    PlaceNet(name, {part->Pads});
  }
  ASSERT_TRUE(WriteNetlistFile(TestPath("out.NET")));
  // What the file says is compared without loading it into a board, so nothing that a load would
  // do can hide a wrong name.
  const auto netlist = LoadNetlistFile(TestPath("out.NET"));
  ASSERT_TRUE(netlist);
  std::vector<std::string> parts, comments, nets;
  for (const auto& part : netlist->Parts) parts.push_back(part.Designator), comments.push_back(part.Comment);
  for (const auto& net : netlist->Nets) nets.push_back(net.Name);
  for (auto* const found : {&parts, &comments, &nets})
    EXPECT_TRUE(std::ranges::is_permutation(*found, names)) << testing::PrintToString(*found);
}

// Pads that a file keeps alike, on different nets: what is on the board tells them apart, else their order does.
TEST_F(NetlistLoad, PadsOfOneNameStayOnTheirNets) {
  Component* const j1 = NameComponent(PlaceComponent(0, 0, 3), "J1");
  for (Pad* pad = j1->Pads; pad; AdvancePad(pad)) SetPadName(pad, "PIN1");
  Pad *const first = j1->Pads, *const second = NextPad(first), *const third = NextPad(second);
  // One letter for each pad in the order of the part. It reads the net of every pad, so none of
  // the three may be without one when it is called.
  const auto nets = [&] { return first->Net->Name + second->Net->Name + third->Net->Name; };
  PlaceNet("A", {third});
  PlaceNet("B", {first});
  PlaceNet("C", {second});
  ASSERT_TRUE(WriteNetlistFile(TestPath("out.NET")));
  auto tally = Load(ReadBytes(TestPath("out.NET")));
  // The file names J1-PIN1 in three nets. Each net finds a pad that is on it already, so nothing
  // moves and nothing is doubtful.
  EXPECT_EQ(nets(), "BCA");
  EXPECT_TRUE(tally->EqualPins.empty());
  ClearNetlist();
  tally = Load("(\nA\nJ1-PIN1\n)\n(\nB\nJ1-PIN1\n)\n(\nC\nJ1-PIN1\n)\n");
  // With no nets on the board the order decides: the first net in the file takes the first pad,
  // and so on.
  EXPECT_EQ(nets(), "ABC");
  EXPECT_EQ(tally->EqualPins, std::vector<std::string>{"J1-PIN1"});
  tally = Load("(\nA\nJ1-PIN12\n)\n(\nB\nJ1-PIN1\nJ1-PIN1\n)\n");
  // PIN12 begins like three pads and is none of them for certain, so it is reported, not given to
  // one.
  EXPECT_EQ(tally->MissingPins, std::vector<std::string>{"J1-PIN12"});
  // Named twice, the pin takes two pads. Those are the first and the second, which leaves the
  // third without a net.
  EXPECT_EQ(Pins("B"), "J1-PIN1 J1-PIN1");

  // An ECO file names them alike, too: one that has no net yet goes before one that would lose its own.
  ASSERT_TRUE(WriteWholeFile(TestPath("change.ECO"), "*NET*\n*SIGNAL* D 12\nJ1.PIN1\n"));
  ASSERT_TRUE(RunEcoFile(TestPath("change.ECO")));
  // The third pad was free and goes to D, while the two on B keep their net.
  EXPECT_EQ(nets(), "BBD");
}

TEST_F(NetlistLoad, AnEcoFileGivesTheBoardThatItsLogWasWrittenFrom) {
  const std::string netlist = Part("R1", "SIP2") + Part("R2", "SIP2") + Part("U1", "SIP3") +
                              "(\nA\nR1-1\nU1-1\n)\n(\nB\nR1-2\nU1-2\n)\n(\nC\nR2-1\nU1-3\n)\n";
  ASSERT_TRUE(Load(netlist));
  // The sections work on the board as the ones before have left it, so later lines use the new
  // names: CLK is the former C, and after *RENPART* R1 means the old R2.
  ASSERT_TRUE(
      WriteWholeFile(TestPath("change.ECO"),
                     "*MARLIX-ECO*\r\n*REMARK* x\r\n*NET*\r\n*SIGNAL* D 12\r\nR2.2 R1.2\r\nnothing\r\n"
                     "*RENPART*\r\nR2 R1\r\nR1 R2\r\n*DELPIN*\r\nU1.1 A\r\n*RENNET*\r\nC CLK\r\n"
                     "*JOINNET*\r\nB CLK\r\n*SPLITNET*\r\nCLK E\r\nR1.1\r\n*SIGNAL* E 12\r\nU1.3\r\n*PART*\r\nR7 "
                     "SIP2\r\n*DELPART*\r\nR9 SIP2\r\n*CHGPART*\r\nR7 SIP2 SIP3\r\n*RENNET*\r\nE D\r\nD F\r\n"
                     "*PART*\r\nR8 GONE\r\n\r\nR10 NONE\r\n*CHGPART*\r\nR7 SIP3 LOST\r\n"));
  EcoRemarks remarks;
  ASSERT_TRUE(RunEcoFile(TestPath("change.ECO"), &remarks));
  EXPECT_EQ(remarks.LeftOut, (std::vector<std::string>{"R8 GONE", "R10 NONE", "R7 LOST"}));
  // R2.2 and R1.2 made the net D. The last *RENNET* takes its two lines together, so D becomes F
  // and E becomes D without meeting.
  EXPECT_EQ(Pins("F"), "R1-2 R2-2");
  EXPECT_EQ(Pins("A"), "R2-1") << "the two parts have exchanged their names";
  // The former C had R1-1 and U1-3, and *JOINNET* brought U1-2 from B. The split then moved U1-3
  // to E and left the other two.
  EXPECT_EQ(Pins("CLK"), "R1-1 U1-2");
  EXPECT_EQ(Pins("D"), "U1-3");
  // Joining takes the pins out of B but leaves the net itself.
  ASSERT_TRUE(FindNetByName("B"));
  EXPECT_EQ(Pins("B"), "");
  // The first *CHGPART* gave the part three pads. The second names a pattern that no library has
  // and leaves it so.
  EXPECT_EQ(CountList(FindComponentByDesignator("R7")->Pads), 3);
  // Running an ECO file must not write a log of its own.
  EXPECT_FALSE(FileExists(TestPath("PCB.ECO")));
  // One Undo takes back the whole file, with parts, names and nets together.
  Undo();
  EXPECT_EQ(Pins("A"), "R1-1 U1-1");
  EXPECT_EQ(Pins("B"), "R1-2 U1-2");
  EXPECT_EQ(Pins("C"), "R2-1 U1-3");
  EXPECT_FALSE(FindComponentByDesignator("R7"));
}

TEST_F(NetlistLoad, AnEcoFileLeavesNoTwoNetsOfOneNameAndSaysWhatItPassedOver) {
  ASSERT_TRUE(Load(Part("U1", "SIP3") + Part("U2", "SIP3") + "(\nA\nU1-1\nU2-1\n)\n(\nB\nU1-2\nU2-2\n)\n"));
  ASSERT_TRUE(WriteWholeFile(TestPath("change.ECO"),
                             "*OTHER-ECO*\r\n*RENNET*\r\nA B\r\n*NET*\r\n*SIGNAL* B 12\r\nU1.3 U9.1 U1.7\r\n"
                             "*DELPIN*\r\nU2.3 B\r\n*RENPART*\r\nR5 R1\r\n*SPLITNET*\r\nB "
                             "C\r\nU1.1\r\n*SWPGATE*\r\nU1.1 U1.2\r\n*NEW*\r\nx\r\n"
                             "*DELPART*\r\nR7 SIP2\r\n*CHGPART*\r\nR8 SIP2 SIP3\r\n*JOINNET*\r\nX B\r\n"));
  // The second run meets a board on which the file has already worked. It must leave the same nets
  // and not join anything twice.
  for (const bool again : {false, true}) {
    EcoRemarks remarks;
    ASSERT_TRUE(RunEcoFile(TestPath("change.ECO"), &remarks));
    // Renaming A to B joins the two nets. *SPLITNET* names C, but no *SIGNAL* for C follows, so no
    // pin leaves B.
    EXPECT_EQ(Pins("B"), "U1-1 U1-2 U1-3 U2-1 U2-2");
    EXPECT_EQ(CountList(FindNetByName("B")->Connections), 4);
    EXPECT_FALSE(FindNetByName("A"));
    // In the order of the file. U2.3 is a real pad but is not on B, so taking it off cannot be
    // done and is reported as well.
    std::vector<std::string> missing = {"U9.1", "U1.7", "U2.3 B", "R5 R1", "R7 SIP2", "R8 SIP2 SIP3", "X"};
    if (again) missing.insert(missing.begin(), "A B"), missing.pop_back();  // which made that net
    EXPECT_EQ(remarks.Missing, missing);
    EXPECT_EQ(remarks.Unknown, (std::vector<std::string>{"*SWPGATE*", "*NEW*"}));
    EXPECT_EQ(remarks.Joined.size(), again ? 0u : 1u);
  }
  const std::string whole = ReadBytes(TestPath("change.ECO"));
  // The cuts fall behind the last entry without its line end, behind a section's name, within a
  // line of pins, and behind another section's name with its line end.
  for (const std::size_t length : {whole.size() - 2, whole.size() - 6, whole.find("U9"), whole.find("\r\nU2.3") + 2}) {
    ASSERT_TRUE(WriteWholeFile(TestPath("change.ECO"), whole.substr(0, length)));
    std::string shown;
    // A file that stops in the middle of a line first brings a question, answered with No here.
    // One that stops at a line end goes straight to the message.
    if (whole[length - 1] > '\r') ScriptDialog("YES_NO", ButtonNo);
    ScriptDialog("OK_STOP", [&](Dialog& dialog) {
      shown = dialog.GetText(101);
      dialog.Click(ButtonOk);
    });
    EXPECT_FALSE(RunEcoFile(TestPath("change.ECO")));
    EXPECT_NE(shown.find("Breaks Off in Line"), std::string::npos);
  }
  // With the closing *END* the file is whole, even without a line end after it.
  ASSERT_TRUE(WriteWholeFile(TestPath("change.ECO"), "*MARLIX-ECO*\r\n*END*"));
  EXPECT_TRUE(RunEcoFile(TestPath("change.ECO"))) << "without a question";
}

TEST_F(NetlistLoad, AnEcoFileThatGivesTwoPartsOneNameSaysSo) {
  ASSERT_TRUE(Load(Part("U1", "SIP3") + Part("U2", "SIP3") + Part("U3", "SIP3") + "(\nA\nU1-1\nU2-1\n)\n"));
  ASSERT_TRUE(WriteWholeFile(TestPath("names.ECO"), "*RENPART*\r\nU1 U2\r\nU3 U4\r\nU4\r\n"));
  EcoRemarks remarks;
  ASSERT_TRUE(RunEcoFile(TestPath("names.ECO"), &remarks));
  // U1 took the name of a part that is still there. It is renamed all the same, and the name is
  // reported as shared.
  EXPECT_EQ(remarks.Shared, std::vector<std::string>{"U2"});
  // The last line gives no new name for U4.
  EXPECT_EQ(remarks.Missing, std::vector<std::string>{"U4"}) << "no part is left without a name";
}

TEST_F(NetlistLoad, NetsThatAnEcoFileJoinsShareOnePlane) {
  ASSERT_TRUE(Load(Part("U1", "SIP3") + "(\nA\nU1-1\n)\n(\nB\nU1-2\n)\n(\nC\nU1-3\n)\n"));
  ConnectNetToPlaneCode(FindNetByName("A"), 1);
  ConnectNetToPlaneCode(FindNetByName("B"), 5);
  // Two sections, so C has already taken over the plane of A when B comes with another one.
  ASSERT_TRUE(WriteWholeFile(TestPath("join.ECO"), "*JOINNET*\r\nA C\r\n*JOINNET*\r\nB C\r\n"));
  ASSERT_TRUE(RunEcoFile(TestPath("join.ECO")));
  const auto codes = [] {
    std::string text;
    ForEachOwnedPad([&](Pad* pad) { text += std::to_string(pad->PlaneConnection); });
    return text;
  };
  // The first plane wins. The pad from B must leave code 5, or the joined net would lie on two
  // planes.
  EXPECT_EQ(codes(), "111");
  Undo();
  // C had no plane before, and its pad goes back to 0.
  EXPECT_EQ(codes(), "150");
}

TEST_F(NetlistLoad, ADamagedPatternIsReportedOnce) {
  ASSERT_TRUE(Load(Part("R4", "SIP2") + Part("R5", "SIP2") + "(\nA\nR4-1\nR5-1\n)\n"));
  const std::string bytes = ReadBytes(TestPath("parts.LIB"));
  // The missing end belongs to SIP3, which was saved last; SIP2 can still be read.
  ASSERT_TRUE(WriteWholeFile(TestPath("parts.LIB"), bytes.substr(0, bytes.size() - 32)));
  // A single answer is laid ready, although two parts on the board and two new ones want the
  // damaged pattern.
  ScriptDialog("OK_STOP", ButtonOk);
  std::string parts = Part("R3", "SIP2");
  for (const char* name : {"R4", "R5", "R1", "R2"}) parts += Part(name, "SIP3");
  const auto tally = Load(parts + "(\nA\nR3-1\nR4-1\n)\n");
  ASSERT_TRUE(tally);
  // R3 comes in with SIP2. R4 and R5 were there before and do not count.
  EXPECT_EQ(tally->ComponentsLoaded, 1);
  EXPECT_EQ(tally->MissingPatterns, std::vector<std::string>{"SIP3"});
}

TEST_F(NetlistLoad, AnEcoFileBringsADeletedPartBackWithoutItsLibrary) {
  ASSERT_TRUE(Load(Part("R1", "SIP2") + Part("R2", "SIP2") + "(\nA\nR1-1\nR2-1\n)\n"));
  Component* const part = FindComponentByDesignator("R1");
  // With the pattern gone, R1 can come back only from what the file itself has just deleted.
  ASSERT_TRUE(DeleteLibraryPattern(library, "SIP2"));
  ASSERT_TRUE(WriteWholeFile(TestPath("undone.ECO"),
                             "*MARLIX-ECO*\r\n*DELPART*\r\nR1 SIP2\r\n*PART*\r\nR1 SIP2\r\n"
                             "*NET*\r\n*SIGNAL* A 12\r\nR1.1 R2.1\r\n"));
  ASSERT_TRUE(RunEcoFile(TestPath("undone.ECO")));
  // The same record returns, not a new part with the same name.
  EXPECT_EQ(FindComponentByDesignator("R1"), part);
  EXPECT_EQ(Pins("A"), "R1-1 R2-1");
}

// Parts and pins as the schematic knows them.
std::multiset<std::string> DescribeNetlist() {
  std::multiset<std::string> lines;
  ForEachComponent([&](Component* c) { lines.insert(GetComponentDesignatorText(c) + " is " + c->Pattern); });
  // A net without pins gives no line. Two boards that differ in empty nets alone therefore count
  // as equal.
  ForEachNet([&](Net* net) {
    for (const NetNode* node = net->Nodes; node; node = NextNode(node))
      lines.insert(FormatNodeName(node) + " on " + net->Name);
  });
  return lines;
}

TEST_F(NetlistLoad, TheLogOfAnySessionLeadsFromTheOldBoardToTheNewOne) {
  std::string parts;
  for (int i = 1; i <= 6; ++i) parts += Part("U" + std::to_string(i), "SIP3");
  // A star and a blank within net names are in use from the start, since both mean something in an
  // ECO file.
  const std::string netlist = parts + "(\nA\nU1-1\nU2-1\nU3-1\n)\n(\nRESET*\nU1-2\nU4-2\n)\n(\nDATA 5\nU5-3\nU6-3\n)\n";
  InitNetlist();
  for (int seed = 0; seed < 15 && !HasFailure(); ++seed) {
    // The log of the seed before would otherwise be continued, and it belongs to another session.
    DeleteFileIfExists(TestPath("session.ECO"));
    TestBoard session;
    // The load must stay out of the log, which is to hold just the edits made after it.
    SetEcoLogging(false);
    ASSERT_TRUE(Load(netlist));
    SetBoardFileName(TestPath("session.pcb"));
    SetEcoFileName("session.ECO");
    MarkBoardNamed();
    SetEcoLogging(true);
    std::mt19937 random(seed);
    // Gathers the records that forEach visits and draws one, or gives null when there are none.
    // The second argument serves for its type alone.
    const auto some = [&](auto forEach, auto* any) {
      std::vector<decltype(any)> all;
      forEach([&](auto* record) { all.push_back(record); });
      return all.empty() ? nullptr : all[random() % all.size()];
    };
    for (int step = 0; step < 25; ++step) {
      const std::string number = std::to_string(step);
      Net* const net = some(ForEachNet, static_cast<Net*>(nullptr));
      Pad* const pad = some(ForEachOwnedPad, static_cast<Pad*>(nullptr));
      const int act = int(random() % 11);
      // Undo and Redo run outside a group of their own. The log has to follow them, or it would
      // lead to edits that the board no longer has.
      if (act == 9) Undo();
      if (act == 10) Redo();
      if (act >= 9 || !net || !pad) continue;
      BeginUndoGroup("Step");
      if (act == 0) AddPadToNet(net, pad, pad->Owner);
      // The step number makes the new name unique within the session.
      if (act == 1) AddPadToNet(CreateNet("A " + number), pad, pad->Owner);
      if (act == 2) RemovePadFromNet(FindNodeOfPad(pad));
      if (act == 3) SwapPins(pad, some(ForEachOwnedPad, pad));
      if (act == 4) RenameComponent(pad->Owner, "R" + std::to_string(random() % 4) + "X" + number);
      if (act == 5) {
        // A copy, because the record and the log need the old name after the net has taken the new
        // one.
        const std::string before = net->Name;
        RecordTextChange(RecordKind::Net, net, before);
        SetNetName(net, random() % 2 ? "*N" + number : "NET " + number);
        EcoLogRenameNet(before, net->Name);
      }
      if (act == 6) {
        Component* const component = pad->Owner;
        // The pads leave their nets first, so that no net is left with a node of the removed part.
        RemoveComponentFromNets(component);
        RemoveComponent(component);
        RecordDeleted(RecordKind::Component, component);
      }
      if (act == 7) {
        NetlistLoadTally tally;
        PartShelf shelf;
        AddComponentFromLibrary("", "SIP2", "N" + number, shelf, tally);
      }
      if (act == 8) ReplaceComponentPattern(pad->Owner, random() % 2 ? "SIP2" : "SIP3");
    }
    // Taken while the session's board is current. The next TestBoard takes its place.
    const auto expected = DescribeNetlist();
    TestBoard old;
    SetEcoLogging(false);
    ASSERT_TRUE(Load(netlist));
    // A session in which nothing was logged has no file, and the old board must then match as it
    // is.
    ASSERT_TRUE(!FileExists(TestPath("session.ECO")) || RunEcoFile(TestPath("session.ECO")));
    EXPECT_EQ(DescribeNetlist(), expected) << "seed " << seed;
    // Set back while both boards still exist, as old goes before session at the end of the round.
    CurrentBoard = session.board;
  }
  boardSlots = {};
}

}  // namespace
}  // namespace kdx
