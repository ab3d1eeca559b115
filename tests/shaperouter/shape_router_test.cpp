// shape_router_test.cpp: a board out to the shape-based router and its routes back.
#include <gtest/gtest.h>

#include <fstream>

#include "boarddb/connection.h"
#include "boarddb/undo.h"
#include "shaperouter/design_file.h"
#include "shaperouter/do_commands.h"
#include "shaperouter/route_import.h"
#include "support/board_image.h"
#include "support/boards.h"
#include "support/files.h"

namespace kdx {
namespace {

struct ShapeRouter : testing::Test {
  TestBoard board;
  Net* net = nullptr;

  // One designator holds a dash, and its pads have no names.
  void SetUp() override {
    Component* u1 = NameComponent(PlaceComponent(Mil(1000), Mil(1000), 2), "U1");
    Component* j1 = NameComponent(PlaceComponent(Mil(1000), Mil(2000), 2), "J1-A");
    int name = 0;
    for (Pad* pad = FirstComponentPad(u1); pad; pad = NextPad(pad)) SetPadName(pad, std::to_string(++name));
    net = PlaceNet("A NET", {FirstComponentPad(u1), FirstComponentPad(j1)});
  }
  static RouteImport Import(const std::string& text) {
    std::ofstream(TestPath("a.rte")) << text;
    BeginUndoGroup("Import Shape Based Routes");
    return ReadRouteFile(TestPath("a.rte"));
  }
};

TEST_F(ShapeRouter, RoutesComeBackToTheirPins) {
  ASSERT_TRUE(WriteDesignFile(TestPath("a.dsn")));
  const std::string design = ReadBytes(TestPath("a.dsn"));
  EXPECT_EQ(std::count(design.begin(), design.end(), '('), std::count(design.begin(), design.end(), ')'));
  ASSERT_NE(design.find("(net ANET (pins J1-A-_z001 U1-1)"), std::string::npos) << design;

  Track* old = PlaceTrack(0, 0, Mil(100), 0);
  SetNet(old, net);
  const BoardImage before = TakeBoardImage();
  const std::string routes =
      "(routes\n (resolution INCH 1000000)\n (padstack v1\n  (shape (circle signal 50000 0 0))\n )\n (network_out\n"
      "  (Net ANET\n   (wire (path Top_Layer 10000 1000000 1000000 1000000 1500000))\n   (via v1 1000000 1500000)\n"
      "   (wire (path Bottom_Layer 10000 1000000 1500000 1000000 2000000))\n"
      "   (connect\n    (terminal (pin U1-1))\n    (terminal (pin J1-A-_z001))\n   )\n  )\n )\n)\n";
  Import(routes);
  int connections = 0, tracks = 0, vias = 0;
  ForEachConnection([&](Connection* c) {
    ++connections;
    EXPECT_TRUE(IsConnectionRouted(c));
  });
  ForEachTrack([&](Track* t) {
    ++tracks;
    EXPECT_TRUE(t->Net == net && t->Width == Mil(10));
  });
  ForEachVia([&](Via* via) {
    ++vias;
    EXPECT_TRUE(via->Diameter == Mil(50) && via->Net == net);
  });
  EXPECT_EQ(connections, 1);
  EXPECT_EQ(tracks, 2);
  EXPECT_EQ(vias, 1);
  Undo();
  EXPECT_EQ(CompareBoards(before, TakeBoardImage()), "");
  for (std::size_t size = 0; size < routes.size(); size += 5) {
    if (Import(routes.substr(0, size)) != RouteImport::NoRoutes) Undo();
    ASSERT_EQ(CompareBoards(before, TakeBoardImage()), "") << routes.substr(0, size);
  }
}

TEST_F(ShapeRouter, AFileWithoutRoutesLeavesTheBoardAlone) {
  SetNet(PlaceTrack(0, 0, Mil(100), 0), net);
  EXPECT_EQ(Import("PCB FILE 6 VERSION 2.70\nCOMP\n"), RouteImport::NoRoutes);
  int tracks = 0;
  ForEachTrack([&](Track*) { ++tracks; });
  EXPECT_EQ(tracks, 1);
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
  for (const auto& [kind, text] : texts) EXPECT_EQ(TextOfDoCommand(NewDoCommand(kind)).at(0), text);
  EXPECT_TRUE(TextOfDoCommand(NewDoCommand(10)).empty());

  std::vector<DoCommand> list, read;
  for (int kind = 1; kind <= lastDoKind; ++kind) {
    list.push_back(NewDoCommand(kind));
    for (DoOption& option : list.back().Options)
      option.Type == DoOptionType::Text ? void(option.Text = "A b") : void(option.Number = -1);
  }
  const std::vector<std::string> lines = WriteDoCommandList(list);
  std::span<const std::string> left = lines, half = left.first(lines.size() / 2);
  EXPECT_TRUE(ReadDoCommandList(left, read));
  EXPECT_TRUE(left.empty());
  EXPECT_EQ(read, list);
  EXPECT_FALSE(ReadDoCommandList(half, read));
  EXPECT_EQ(read, list);
}

}  // namespace
}  // namespace kdx
