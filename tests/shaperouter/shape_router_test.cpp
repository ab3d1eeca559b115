// shape_router_test.cpp: a board out to the shape-based router and its routes back.
#include <gtest/gtest.h>

#include <fstream>
#include <sstream>

#include "boarddb/connection.h"
#include "boarddb/designator_index.h"
#include "boarddb/settings.h"
#include "boarddb/slots.h"
#include "boarddb/statistics.h"
#include "boarddb/transform.h"
#include "boarddb/undo.h"
#include "common/kept_names.h"
#include "common/strings.h"
#include "netlist/netlist_start.h"
#include "platform/dialog.h"
#include "shaperouter/commands/shape_router_commands.h"
#include "shaperouter/design_file.h"
#include "shaperouter/design_names.h"
#include "shaperouter/do_commands.h"
#include "shaperouter/route_import.h"
#include "shaperouter/script_file.h"
#include "support/board_image.h"
#include "support/boards.h"
#include "support/files.h"
#include "support/screen.h"

namespace kdx {
namespace {

// Two components of two pads each, U1 at y 1000 and J1-A at y 2000. The first pad in each list
// stands at x 1100 and the second at x 1000, which matters wherever a wire has to touch its pad.
struct ShapeRouter : testing::Test {
  TestBoard board;
  Net* net = nullptr;

  // One designator holds a dash, and its pads have no names.
  void SetUp() override {
    InitNetlist();
    Component* u1 = NameComponent(PlaceComponent(Mil(1000), Mil(1000), 2), "U1");
    Component* j1 = NameComponent(PlaceComponent(Mil(1000), Mil(2000), 2), "J1-A");
    int name = 0;
    // Only the pads of U1 are named, 1 and 2. Those of J1-A stay nameless and appear in the files
    // as _z001 and so on.
    for (Pad* pad = FirstComponentPad(u1); pad; pad = NextPad(pad)) SetPadName(pad, std::to_string(++name));
    net = PlaceNet("A NET", {FirstComponentPad(u1), FirstComponentPad(j1)});
  }
  void TearDown() override { boardSlots = {}; }
  // In mils.
  static std::string Copper() {
    // The board counts 10000 units to the mil, hence the divisions by 1e4.
    std::ostringstream text;
    // The safe name has no blank, so A NET is printed as ANET, just as the router writes it.
    const auto name = [](const PrimitiveHeader* p) { return p->Net ? MakeSafeName(p->Net->Name) : "no net"; };
    ForEachVia([&](Via* v) {
      text << "via of " << name(v) << ", " << v->Diameter / 1e4 << " at " << v->X / 1e4 << " " << v->Y / 1e4 << "\n";
    });
    ForEachTrack([&](Track* t) {
      text << "track of " << name(t) << ", " << t->Width / 1e4 << " on " << t->Layer << " from " << t->X1 / 1e4 << " "
           << t->Y1 / 1e4 << " to " << t->X2 / 1e4 << " " << t->Y2 / 1e4 << (t->Connection ? ", connected\n" : "\n");
    });
    // The connections come last, so the text also tells whether the net is joined, not only what
    // copper there is.
    ForEachConnection([&](Connection* c) { text << (IsConnectionRouted(c) ? "routed\n" : "open\n"); });
    return text.str();
  }
  static RouteImport Import(const std::string& text) {
    // The stream is a temporary and closes at the end of this statement, so the file is complete
    // before it is read.
    std::ofstream(TestPath("a.rte")) << text;
    return ReadRouteFile(TestPath("a.rte"));
  }
};

TEST_F(ShapeRouter, RoutesComeBackToTheirPins) {
  // The name has a blank and an opening bracket without its partner. The count of brackets below
  // shows whether it upsets the lists.
  SetBoardFileName("/my boards/a (1.pcb");
  ASSERT_TRUE(WriteDesignFile(TestPath("a.dsn")));
  const std::string design = ReadBytes(TestPath("a.dsn"));
  EXPECT_EQ(std::count(design.begin(), design.end(), '('), std::count(design.begin(), design.end(), ')'));
  const std::string part = "J1_A~" + MarkOfName("J1-A", 4);  // else it would be pin A-_z001 of J1
  ASSERT_NE(design.find("(net ANET (pins " + part + "-_z001 U1-1)"), std::string::npos) << design;

  // A track of the net that the router doesn't give back. It is missing from the expected text
  // after the import and has to return with Undo.
  Track* old = PlaceTrack(0, 0, Mil(100), 0);
  SetNet(old, net);
  const BoardImage before = TakeBoardImage();
  // At 1000000 units to the inch a mil is 1000 units: the wires are 10000 units or 10 mils wide,
  // the via 50000 or 50 mils, and U1 is at 1000000 or 1000 mils.
  const std::string routes =
      "(routes\n (resolution INCH 1000000)\n (padstack v1\n  (shape (circle signal 50000 0 0))\n )\n (network_out\n"
      "  (Net ANET\n   (wire (path Top_Layer 10000 1000000 1000000 1000000 1500000))\n   (via v1 1000000 1500000)\n"
      "   (wire (path Bottom_Layer 10000 1000000 1500000 1000000 2000000))\n"
      "   (connect\n    (terminal (pin U1-1))\n    (terminal (pin J1-A-_z001))\n   )\n  )\n )\n)\n";
  Import(routes);
  // The wires end at x 1000, while the net's pads stand at 1100. What ties them to the pins is the
  // list of terminals, and that is why the last track is marked as connected.
  const std::string routed =
      "via of ANET, 50 at 1000 1500\ntrack of ANET, 10 on 1 from 1000 1000 to 1000 1500\n"
      "track of ANET, 10 on 16 from 1000 1500 to 1000 2000, connected\nrouted\n";
  EXPECT_EQ(Copper(), routed);
  Undo();
  EXPECT_EQ(CompareBoards(before, TakeBoardImage()), "");

  // However another router lays it out.
  Import(routes);
  for (
      const char* same :
      {"(session \"a (b\" (routes (resolution um 1) (parser (string_quote \") (host_cad \"x\")) (library_out (padstack "
       "\"v1\" (shape (circle Top_Layer 1270)) (shape (circle Bottom_Layer 1270)) (attach off))) (network_out (net "
       "\"ANET\" (wire (path Top_Layer 254 25400 25400 25400 38100)) (via \"v1\" 25400 38100)\n(wire(path Bottom_Layer "
       "254\n25400 38100\n25400 50800)(type route))(connect (terminal (pin \"U1\"-\"1\")) (terminal (pin "
       "\"J1-A\"-_z001)))))))",
       "(routes (resolution MIL 1) (padstack v1 (shape (circle signal 50))) (wire (net ANET) (path Top_Layer 10.0 1000 "
       "1000 1000 1500.0)) (via v1 1000 1500 (net ANET)) (wire (path Bottom_Layer 10 1000 1500 1000 2000) (net ANET)) "
       "(connect (terminal (pin U1-1)) (terminal (pin J1-A-_z001))))"}) {
    // Each layout replaces the routes of the one before, so the same text means the same copper
    // and nothing doubled. The first is in micrometres, where 254 are 10 mils and 25400 are 1000;
    // the second puts wires and nets the other way round and needs no list of nets.
    Import(same);
    EXPECT_EQ(Copper(), routed) << same;
  }
}

// Turned pads and shown names as the router has to see them.
TEST_F(ShapeRouter, ObstaclesLieAsOnTheBoard) {
  GetShapeRouterSettings().MinimizePins = true;
  // With no clearance the keepout of the name is exactly its box, 0.300 by 0.060 inches.
  GetDesignRuleSettings().TextClearance = 0;
  // Gives the pad the same rectangle of 100 by 40 mils on all of its layers, so that only the
  // rotation makes a difference.
  const auto shape = [](Pad* pad, Real rotation) {
    pad->TopShape = pad->MidShape = pad->BottomShape = RectangularShape;
    pad->TopSizeX = pad->MidSizeX = pad->BottomSizeX = Mil(100);
    pad->TopSizeY = pad->MidSizeY = pad->BottomSizeY = Mil(40);
    SetPadRotation(pad, rotation);
  };
  Component* const part = LookupDesignator("U1");
  // 30 degrees can't be written as an upright rectangle, so this pin keeps its rotation in the
  // design. Quarter turns, as on the other two pads, can be done by swapping the sides.
  shape(FirstComponentPad(part), 30);
  shape(NextPad(FirstComponentPad(part)), 90);
  Pad* const free = PlacePad(Mil(3000), Mil(3000), nullptr, TopLayer);
  shape(free, 270);
  TextString comment;
  comment.Text = "SHOWN";
  // The box begins at 0 0, as the fields that aren't set here keep their starting values.
  comment.Layer = TopLayer;
  comment.BoxX2 = Mil(300);
  comment.BoxY2 = Mil(60);
  SetComponentComment(part, NewString(comment));
  // The second round has the name hidden and the part turned over. The lines in the list have to
  // be the same in both, and only the keepout of the name may disappear.
  for (const bool isShown : {true, false}) {
    part->ShowComment = isShown;
    ASSERT_TRUE(WriteDesignFile(TestPath("a.dsn")));
    const std::string design = ReadBytes(TestPath("a.dsn"));
    // The pad at 1.000 1.000 is turned by 90 degrees, so it is 40 mils wide and 100 high: from
    // 0.980 to 1.020 and from 0.950 to 1.050. The free pad, at 270, becomes -0.020 to 0.020 by
    // -0.050 to 0.050 in the same way.
    for (const char* line : {"1 0.100 0.000 (rotate 30))", "(shape (rect Top_Layer -0.020 -0.050 0.020 0.050))",
                             "(keepout (circle Bottom_Layer 0.030 3.000 3.000))", "(via v2 3.000 3.000",
                             "(keepout (rect signal 0.980 0.950 1.020 1.050))"})
      EXPECT_NE(design.find(line), std::string::npos) << line << "\n" << design;
    EXPECT_EQ(design.find("(keepout (rect Top_Layer 0.000 0.000 0.300 0.060))") != std::string::npos, isShown)
        << design;
    FlipComponentAboutReference(part);  // the router turns it over itself
  }
}

TEST_F(ShapeRouter, WhatTheCopperJoinsIsRoutedThoughTheFileDoesNotSaySo) {
  // There is no list of terminals here. The wire runs at x 1100, right through the net's pads, and
  // the import has to find that out from the copper.
  Import("(routes (resolution MIL 1) (Net ANET (wire (path Top_Layer 10 1100 1000 1100 2000))))");
  CompleteUndoGroup();
  EXPECT_EQ(Copper(), "track of ANET, 10 on 1 from 1100 1000 to 1100 2000\nrouted\n");
}

// The router hears of no net with one pin. One that has left the board with its parts is still named by its copper.
TEST_F(ShapeRouter, CopperOfNetsThatTheRouterDoesNotKnowStays) {
  Net* const gone = PlaceNet("GONE", {});
  // Neither track belongs to a net that the router is told of: one gets a net that is about to
  // leave the board, the other a net with a single pin.
  Track *const track = PlaceTrack(0, Mil(3000), Mil(100), Mil(3000)), *const stub = PlaceTrack(0, 0, Mil(100), 0);
  SetNet(track, gone);
  SetNet(stub, PlaceNet("TEST", {NextPad(FirstComponentPad(LookupDesignator("U1")))}));
  SetNet(PlacePolygon({0, 0, Mil(4000), Mil(4000)}, FirstPlaneLayer), gone);
  // Removed only after the copper was given to it, so that the track and the polygon still point
  // to a net that is no longer on the board.
  RemoveNet(gone);
  ASSERT_TRUE(WriteDesignFile(TestPath("a.dsn")));
  const std::string design = ReadBytes(TestPath("a.dsn"));
  // A plane of that net would name something that the list of nets doesn't have.
  EXPECT_EQ(design.find("(plane "), design.npos) << design;
  Import("(routes (resolution MIL 1) (Net ANET (wire (path Top_Layer 10 1000 1000 1000 2000))))");
  // The import clears the old routes of the nets in the design. These two tracks aren't in the
  // file, but the router couldn't have known of them, so they must still be on the board.
  EXPECT_TRUE(IsLinked(track));
  EXPECT_TRUE(IsLinked(stub));
}

TEST_F(ShapeRouter, ABlindViaComesBackAsOne) {
  // The padstack has a circle on the top layer and on the second layer and on no other, so the via
  // doesn't go through the whole board.
  Import("(routes (resolution MIL 1) (padstack v1 (shape (circle Top_Layer 25)) (shape (circle " + DesignLayerName(2) +
         " 25))) (Net ANET (via v1 1000 1500)))");
  int vias = 0;
  ForEachVia([&](Via* via) {
    ++vias;
    // The drill pair is worked out from the layers of the padstack.
    EXPECT_EQ(via->DrillPair, 1);
  });
  EXPECT_EQ(vias, 1);
}

TEST_F(ShapeRouter, WhatStaysOnTheBoardIsProtected) {
  // With this off, ordinary routes may be moved, and protection is left to what the import can't
  // replace or mustn't touch.
  GetShapeRouterSettings().ProtectPreRoutes = false;
  // The four tracks lie at y 1000, 2000, 3000 and 4000, so each can be found in the design by its
  // ends. In turn they are ordinary, locked, owned by a component, and without a net.
  SetNet(PlaceTrack(0, Mil(1000), Mil(3000), Mil(1000)), net);
  Track* const locked = PlaceTrack(0, Mil(2000), Mil(3000), Mil(2000));
  SetNet(locked, net);
  LockPrimitive(locked);
  PlaceTrack(0, Mil(4000), Mil(3000), Mil(4000));
  // A free pad belongs to no component and so can't be a pin; it is looked for below with the net
  // written behind its place.
  SetNet(PlacePad(Mil(3000), Mil(5000)), net);
  Track own;
  own.X2 = Mil(3000);
  own.Y1 = own.Y2 = Mil(3000);
  own.Layer = TopLayer;
  // The track belongs to U1 and not to the board's own tracks.
  AddOwnedTrack(NewTrack(own), LookupDesignator("U1"));
  ASSERT_TRUE(WriteDesignFile(TestPath("a.dsn")));
  const std::string design = ReadBytes(TestPath("a.dsn"));
  const std::pair<const char*, std::string> wires[] = {{" 0.000 1.000 3.000 1.000)", "normal"},
                                                       {" 0.000 2.000 3.000 2.000)", "protect"},
                                                       {" 0.000 3.000 3.000 3.000)", "protect"},
                                                       {" 0.000 4.000 3.000 4.000)", "protect"},
                                                       {" 3.000 5.000 (net ANET)", "protect"}};
  for (const auto& [place, type] : wires) {
    // The place of the copper comes first in its list, so the next type after it is its own. The 6
    // characters skip the bracket, the word and the blank.
    const std::size_t found = design.find(place);
    ASSERT_NE(found, design.npos) << place << "\n" << design;
    EXPECT_EQ(design.substr(design.find("(type ", found) + 6, type.size()), type) << place;
  }
}

// To the router "A NET" and "ANET" would be one net, and two pads of one name one pin.
TEST_F(ShapeRouter, NamesThatTheRouterTakesForOneAreToldApart) {
  // The pad is taken by way of the net's first node, so it is sure to belong to A NET.
  Pad* const first = FirstComponentPad(GetOwnerComponent(GetNodePad(net->Nodes)));
  Net* const other = PlaceNet("ANET", {});
  std::vector<Pad*> pads;
  ForEachComponent([&](Component* component) {
    // The second pad of each component goes to the other net, so both nets have one pin on U1 and
    // one on J1-A.
    pads.push_back(NextPad(FirstComponentPad(component)));
    // Afterwards both pads of a component have the same name, and only their order can tell them
    // apart.
    ForEachPadInList([](Pad* pad) { SetPadName(pad, "PIN1"); }, component->Pads);
  });
  ASSERT_EQ(pads.size(), 2u);
  for (Pad* pad : pads) {
    SetNet(pad, other);
    // The net was placed without pins, so a pad needs a node as well as the net itself; without
    // nodes the net would have no pins to write.
    NetNode* const node = NewNode();
    SetNodePad(node, pad);
    SetNodeComponent(node, pad->Owner);
    AddNode(node);
  }
  ASSERT_TRUE(WriteDesignFile(TestPath("a.dsn")));
  // ANET is spelled that way already and stays plain; the net whose name had to be changed carries
  // the mark.
  const std::string design = ReadBytes(TestPath("a.dsn")), marked = "ANET~" + MarkOfName("A NET", 4);
  EXPECT_NE(design.find("(net " + marked + " (pins J1_A~"), std::string::npos) << design;
  for (const auto& [name, pin, pad] :
       {std::tuple(marked, "PIN1", first), {std::string("ANET"), "PIN1_z002", pads[0]}}) {
    // Each net is routed by the name and the pins that the design gave it: the first pads are
    // PIN1, the second pads PIN1_z002. A mix-up would join the pins of the wrong net.
    Import("(routes (resolution MIL 1) (Net " + name +
           " (wire (path Top_Layer 10 1000 1000 1000 2000)) (connect (terminal (pin U1-" + pin +
           ")) (terminal (pin J1-A-" + pin + ")))))");
    Connection* const connection = FirstNetConnection(pad->Net);
    EXPECT_TRUE(connection && IsConnectionRouted(connection)) << name;
    // In the second round this also shows that the track of the first net has gone, as the file
    // doesn't hold it.
    EXPECT_EQ(CountTracksOnLayer(TopLayer, true), 1);
  }
}

// The design says little about copper, and some routers give it back to the mil only.
TEST_F(ShapeRouter, WhatComesBackUnchangedStaysWhatItWas) {
  // The ends lie off the whole mils. The file gives them as 1001 and 1200, and in the opposite
  // order, and still has to be taken for this very track.
  Track* track = PlaceTrack(Mil(1000), Mil(1000.5), Mil(1000), Mil(1200.2));
  SetNet(track, net);
  LockPrimitive(track);
  Via* via = PlaceVia(Mil(1000), Mil(1200.2));
  SetNet(via, net);
  via->Diameter = Mil(25);
  // The padstack in the file has a diameter but no hole, so the size of 16 mils can only survive
  // if the old via is kept.
  via->HoleSize = Mil(16);
  // The router sees this pad as a via and gives it back as one, at 1000 1500. It must not turn
  // into a via on the board.
  Pad* free = PlacePad(Mil(1000), Mil(1500));
  SetNet(free, net);
  const auto lines = [] {
    std::string text = Copper();
    ForEachTrack([&](Track* t) { text += IsLocked(t) ? "locked" : "free"; });
    ForEachVia([&](Via* v) { text += " " + std::to_string(v->HoleSize); });
    // Proxy pads are left out, so that only pads of the board itself are compared.
    ForEachPad([&](Pad* p) { text += IsProxyPad(p) ? "" : " pad"; });
    return text;
  };
  const std::string before = lines();
  Import(
      "(routes (resolution MIL 1) (padstack v1 (shape (circle signal 25))) (Net ANET (wire (path Top_Layer 10 1000 "
      "1200 "
      "1000 1001)) (via v1 1000 1200 1000 1500)))");
  EXPECT_EQ(lines(), before);
}

TEST_F(ShapeRouter, FilesWithoutWholeRoutesForTheBoardLeaveItAlone) {
  // A route that would be lost if one of the bad files were taken for an answer without wires.
  SetNet(PlaceTrack(0, 0, Mil(100), 0), net);
  ASSERT_TRUE(WriteDesignFile(TestPath("a.dsn")));
  const std::string routes = "(routes (Net ANET (wire (path Top_Layer 10 0 0 9 9))))";
  const BoardImage before = TakeBoardImage();
  // A board file, the design itself and a list without content: none of them holds routes, though
  // the design is written in the same kind of lists.
  for (const std::string& text :
       {std::string("PCB FILE 6 VERSION 2.70\nCOMP\n"), ReadBytes(TestPath("a.dsn")), std::string("(routes)")})
    EXPECT_EQ(Import(text), RouteImport::NoRoutes);
  // The first file has a net that the board lacks; in the second the net is right but the pin
  // belongs to an unknown component.
  for (const char* other : {"(routes (Net OTHER (wire (path Top_Layer 10 0 0 9 9))))",
                            "(routes (Net ANET (wire (path Top_Layer 10 0 0 9 9)) (connect (terminal (pin U7-1)))))"})
    EXPECT_EQ(Import(other), RouteImport::OtherBoard);
  // Tries every length short of the whole text, so even a file that lacks just its last bracket is
  // refused.
  for (std::size_t size = 0; size < routes.size(); ++size) {
    const RouteImport result = Import(routes.substr(0, size));
    EXPECT_TRUE(result == RouteImport::CutOff || result == RouteImport::NoRoutes) << size;
  }
  // One comparison for all files above: none of them may have changed anything, not even the old
  // route.
  EXPECT_EQ(CompareBoards(before, TakeBoardImage()), "");
  // The whole text is accepted, but its wire ends at 9 9, far from both pads, so it joins nothing.
  EXPECT_EQ(Import(routes), RouteImport::Unmatched);
}

TEST_F(ShapeRouter, FilesBesideADesignAreReplacedOnlyWhenAsked) {
  StartScreen();
  SetBoardFileName(TestPath("a.PCB"));
  // Runs the export with the suggested name. With 0 no question is expected; otherwise the button
  // answers it. The design is deleted each time, so that only the files beside it are there at the
  // next export.
  const auto exportDesign = [](int button) {
    ScriptDialog("GET_SAVE_AS_FILENAME", ButtonOk);
    if (button) ScriptDialog("YES_NO_CANCEL", button);
    ExportShapeBasedDesign();
    DeleteFileIfExists(TestPath("a.dsn"));
  };
  exportDesign(0);
  // Kept to show later that a batch file written anew is the same as this one.
  const std::string batch = ReadBytes(TestPath("a.bat"));
  WriteWholeFile(TestPath("a.do"), "my own");
  // One file is now changed and the other gone, so that the answer No can be seen to act on the
  // first alone.
  DeleteFileIfExists(TestPath("a.bat"));
  // No spares what is there but doesn't keep the absent file from being written.
  exportDesign(ButtonNo);
  EXPECT_EQ(ReadBytes(TestPath("a.do")), "my own");
  EXPECT_EQ(ReadBytes(TestPath("a.bat")), batch) << "that was not there";
  exportDesign(ButtonYes);
  EXPECT_NE(ReadBytes(TestPath("a.do")), "my own");
}

// A board's name says nothing to the program that runs the batch file.
TEST(BatchFile, TakesEveryPathForOneWord) {
  // The ampersand parts two commands in a batch file, so this directory has to stand in quotes.
  const std::string directory = TestPath("R&D");
  ASSERT_TRUE(MakeDirectory(directory));
  // The name holds a quote, a blank, a percent sign and a line break, each of which would end or
  // change the word in the batch file.
  ASSERT_TRUE(WriteBatchFile("VELTWAY", directory + "/a\" 5%\n.dsn"));
  ASSERT_TRUE(WriteBatchFile("VELTWAY", directory + "/plain.dsn"));
  const std::string quoted = '"' + directory + '"', end = "\r\nPAUSE\r\n";
  // Inside the file the quote becomes an underscore, the percent sign is doubled and the line
  // break turns into a blank. The batch file itself keeps the name as it was given.
  EXPECT_EQ(ReadBytes(directory + "/a\" 5%\n.bat"), "VELTWAY " + quoted + " -design \"a_ 5%% .dsn\" -do \"" +
                                                        directory + "/a_ 5%% .do\" -noclean  -did \"" + directory +
                                                        "/a_ 5%% .did\"" + end);
  // A name without special characters is written without quotes, even though the directory beside
  // it needs them.
  EXPECT_NE(ReadBytes(directory + "/plain.bat").find(quoted + " -design plain.dsn -do"), std::string::npos);
}

TEST(DoCommands, SayWhatTheRouterReadsAndComeBackFromFiles) {
  const std::pair<int, const char*> texts[] = {
      {32, "route 25 1"},
      {9, "clean 1"},
      {16, "fanout 1 (direction in_out) (pin_share off) (via_share off) (pin_type active) (max_len 0.000000)"},
      {26, "order starburst all Nets"},
      {24, "limit cross -1"},
      {34, "seedvia 1.000000"},
      {37, "set update_interval -1"},
      {38, "sort smart"},
      {33, "rule pcb (width 0.000000)"},
      {20, "force_via (pin_allow off)"},
      {25, "miter"},
      {51, "write wire "},
      {48, "view  off"},
      {12, "define (class  )"},
      {11, "critic"}};
  // Compares the first line of the untouched record. The call to at throws if a command gives no
  // line, so that can't pass unnoticed.
  for (const auto& [kind, text] : texts) EXPECT_EQ(CommandLines(NewCommandRecord(kind)).at(0), text);
  // This command has nothing to say until its options are filled in.
  EXPECT_TRUE(CommandLines(NewCommandRecord(10)).empty());

  std::vector<DoCommandItem> list, read;
  for (int kind = 1; kind <= lastDoKind; ++kind) {
    // Each kind is taken once with values unlike those of a new record, so an option that is lost
    // on the way shows up in the comparison.
    list.push_back(NewCommandRecord(kind));
    for (DoOption& option : list.back().Options)
      option.Type == DoOptionType::Text ? void(option.Text = "A b") : void(option.Number = -1);
  }
  const std::vector<std::string> lines = WriteDoCommandList(list);
  // Two views of the same lines. Reading moves the start of a view forward, so the half is cut off
  // before the whole is read.
  std::span<const std::string> left = lines, half = left.first(lines.size() / 2);
  EXPECT_TRUE(ReadDoCommandList(left, read));
  // The reader has taken exactly the lines that were written, with none left over.
  EXPECT_TRUE(left.empty());
  EXPECT_EQ(read, list);
  // A list that breaks off is refused, and what was read before stays in place instead of being
  // half replaced.
  EXPECT_FALSE(ReadDoCommandList(half, read));
  EXPECT_EQ(read, list);

  // The writer takes its commands from this global list, so it is filled for the test and emptied
  // again at the end.
  DoCommandList = {NewCommandRecord(12)};
  for (DoOption& option : DoCommandList[0].Options)
    if (option.Type == DoOptionType::Text) option.Text = std::string(200, 'A');
  ASSERT_TRUE(WriteAdvancedDoFile(TestPath("a.ado")));
  EXPECT_TRUE(ReadBytes(TestPath("a.ado")).ends_with("A)\r\n")) << "a long line, whole";
  DoCommandList.clear();
}

}  // namespace
}  // namespace kdx
