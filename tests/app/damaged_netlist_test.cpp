// damaged_netlist_test.cpp: a board whose nets name pads that it does not have.
#include <gtest/gtest.h>

#include "app/file_commands.h"
#include "boarddb/net.h"
#include "files/board_files.h"
#include "platform/dialog.h"
#include "support/editing.h"
#include "support/files.h"

namespace kdx {
namespace {

// Breaks the tie between nets and pads on one side only, then saves the board as text and opens it
// again, so that the reader meets the damage in a real file. A node without a pad costs the board
// its nets, while a pad that its net doesn't list is added to it.
TEST_F(Editing, ADamagedNetlistIsWrittenBesideTheBoardAndLeavesIt) {
  Pad *const a = PlacePad(Mil(100), Mil(100)), *const b = PlacePad(Mil(500), Mil(100));
  PlaceNet("CLK", {a, b});
  const std::string file = TestPath("damaged.PCB");
  SetNodePad(FirstNetNode(FirstNet()), nullptr);
  ASSERT_TRUE(SaveBoardFile(file, SaveText));
  std::vector<std::string> said;
  // Scripted before the file is opened, as the dialog appears during OpenBoardFile. Each text is
  // kept, so that a second message would show.
  ScriptDialog("OK_STOP", [&](Dialog& dialog) {
    said.push_back(dialog.GetText(101));
    dialog.Click(ButtonOk);
  });
  ASSERT_TRUE(OpenBoardFile(file));
  EXPECT_FALSE(BoardHasNets());
  EXPECT_TRUE(IsBoardModified());
  ASSERT_EQ(said.size(), 1u);
  EXPECT_NE(said[0].find("damaged.DMG"), std::string::npos) << said[0];
  EXPECT_NE(ReadBytes(TestPath("damaged.DMG")).find("***ERROR***"), std::string::npos);
}

TEST_F(Editing, PinsThatTheirNetDoesNotListJoinIt) {
  Component *const u1 = PlaceComponent(Mil(100), Mil(100), 2), *const u2 = PlaceComponent(Mil(500), Mil(100), 1);
  Net* const net = PlaceNet("CLK", {u1->Pads, NextPad(u1->Pads)});
  SetNet(u2->Pads, net);
  const std::string file = TestPath("pasted.PCB");
  ASSERT_TRUE(SaveBoardFile(file, SaveText));
  ScriptDialog("OK_INFO", ButtonOk);
  ASSERT_TRUE(OpenBoardFile(file));
  EXPECT_TRUE(IsBoardModified() && IsUndoStackEmpty());
  ForEachOwnedPad([](Pad* pad) { EXPECT_TRUE(FindNodeOfPad(pad)); });
  int connections = 0;
  ForEachConnection([&](Connection*) { ++connections; });
  // Three pins in one net need two connections, so u2's pin was joined to the other two.
  EXPECT_EQ(connections, 2);
}

}  // namespace
}  // namespace kdx
