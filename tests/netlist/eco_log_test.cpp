// eco_log_test.cpp: the log of netlist changes beside a board.
#include "netlist/eco_log.h"

#include <gtest/gtest.h>

#include <regex>

#include "boarddb/recorders.h"
#include "boarddb/settings.h"
#include "boarddb/slots.h"
#include "netlist/netlist_start.h"
#include "platform/dialog.h"
#include "platform/io_result.h"
#include "support/boards.h"
#include "support/files.h"

namespace kdx {
namespace {

// Each test has a board of its own, with a file name in the test directory. It changes the board
// or calls the log directly, then reads the file that lands beside the board. Records reach a file
// only after MarkBoardNamed, so a test calls that before it expects any.
struct EcoLog : testing::Test {
  TestBoard test;
  void SetUp() override {
    InitNetlist();
    SetBoardFileName(TestPath("board.pcb"));
    // The tests look for board.ECO beside board.pcb, so the directory in this path must not count.
    SetEcoFileName("D:\\OLD\\board.ECO");
  }
  void TearDown() override { boardSlots = {}; }

  // With "(now)" for the times.
  static std::string Read(const std::string& name) {
    const std::regex time("[0-9]{1,2}-[A-Z][a-z]{2}-[0-9]{4} +[0-9]{2}:[0-9]{2}:[0-9]{2}");
    return std::regex_replace(ReadBytes(TestPath(name)), time, "(now)");
  }
};

TEST_F(EcoLog, RecordsWaitForAFileAndFollowItsHeader) {
  Component* part = NameComponent(PlaceComponent(Mil(100), Mil(100), 1), "U1");
  SetPadName(part->Pads, "7");
  Net* net = PlaceNet("GND", {});
  SetNet(part->Pads, net);
  GetRouterSettings().TrackWidth = Mil(12);
  NetNode* node = NewNode();
  SetNodePad(node, part->Pads);
  SetNodeComponent(node, part);
  AddNode(node);
  EXPECT_FALSE(FileExists(TestPath("board.ECO"))) << "a board without a file has no place for a log";
  MarkBoardNamed();
  // A change of width has no record of its own. It shows in the next *SIGNAL* line, in whole mils:
  // 25.4 becomes 25.
  SetNetTrackWidth(net, Mil(25.4));
  RemoveNode(node);
  AddNode(node);
  SetEcoLogging(false);
  // Dropped, not held back: the expected text has no such rename, although logging is on again
  // before the closing remark.
  EcoLogRenameNet("NONE", "OF THIS");
  SetEcoLogging(true);
  EcoLogFileClosed("");
  const std::string dots(79, '.');
  // The whole file is compared, as order matters: the header, then the pin added before the board
  // had a file, then what came later.
  EXPECT_EQ(Read("board.ECO"),
            "*MARLIX-ECO*\r\n"
            "\r\n*REMARK* (now)\r\n"
            "\r\n*REMARK* (now)\r\n*NET*\r\n*SIGNAL* GND 12\r\nU1.7\r\n"
            "\r\n*REMARK* (now)\r\n*DELPIN*\r\nU1.7 GND\r\n"
            "\r\n*REMARK* (now)\r\n*NET*\r\n*SIGNAL* GND 25\r\nU1.7\r\n"
            "\r\n*REMARK* (now)\r\n*REMARK* file closed but NOT saved!!!\r\n*REMARK* " +
                dots + "\r\n");
}

TEST_F(EcoLog, UndoIsLoggedAsWell) {
  MarkBoardNamed();
  Component* part = NameComponent(PlaceComponent(Mil(100), Mil(100), 1), "U1");
  Net* net = PlaceNet("OLD", {});
  BeginUndoGroup("Rename");
  RecordTextChange(RecordKind::String, part->Designator, "U1");
  SetStringText(part->Designator, "U2");
  RecordTextChange(RecordKind::Net, net, "OLD");
  SetNetName(net, "NEW");
  Undo();
  const std::string log = Read("board.ECO");
  // A rename is written as old name, new name. Only the way back gives NEW OLD, so finding it
  // shows that Undo wrote to the log.
  EXPECT_NE(log.find("*RENNET*\r\nNEW OLD\r\n"), log.npos) << log;
  EXPECT_NE(log.find("*RENPART*\r\nU2 U1\r\n"), log.npos) << log;
}

TEST_F(EcoLog, WaitsForTheEndOfACommandOrOfItsBoard) {
  MarkBoardNamed();
  const auto has = [](const char* part) {
    return FileExists(TestPath("board.ECO")) && Read("board.ECO").find(part) != std::string::npos;
  };
  for (const bool isClosed : {false, true}) {
    const char* const part = isClosed ? "R2" : "R1";
    // Lives until the end of the pass, so what makes the record appear is the call below and not
    // the end of the gathering.
    const EcoLogGathering gathering;
    EcoLogAddPart(part, "AXIAL0.4");
    EXPECT_FALSE(has(part));
    if (isClosed)
      EcoLogFileClosed("");
    else
      WriteEcoLog();
    EXPECT_TRUE(has(part));
  }
}

TEST_F(EcoLog, NeverGoesToAnythingButALog) {
  MarkBoardNamed();
  WriteWholeFile(TestPath("other.pcb"), "a board");
  SetEcoFileName("../other.pcb");
  // Logging does file work of its own and has to leave a result that still waits for its owner.
  SetIoResult(IoBadNumber);  // somebody else's
  EcoLogAddPart("R1", "AXIAL0.4");
  EXPECT_EQ(TakeIoResult(), IoBadNumber);
  EXPECT_EQ(Read("other.pcb"), "a board");
  WriteWholeFile(TestPath("board.ECO"), "*MARLIX-ECO*\n");  // as version control may hand it out
  EcoLogAddPart("R1", "AXIAL0.4");
  EXPECT_TRUE(Read("board.ECO").ends_with("*PART*\r\nR1 AXIAL0.4\r\n"));
  // From here R2 and R3 can't be written. They are kept and have to be in the log once the board
  // is back in a directory that exists.
  SetBoardFileName("/nowhere/board.pcb");
  EcoLogAddPart("R2", "AXIAL0.4");
  EXPECT_EQ(TakeIoResult(), 0) << "a log that can't be written stops nobody";
  EcoLogAddPart("R3", "AXIAL0.4");
  ScriptDialog("OK_INFO", ButtonOk);
  WarnOfEcoLog();
  WarnOfEcoLog();  // said once
  SetBoardFileName(TestPath("board.pcb"));
  for (const char* part : {"R4", "R5"}) EcoLogAddPart(part, "AXIAL0.4");
  const std::string log = Read("board.ECO");
  for (const char* part : {"R2", "R3", "R4", "R5"}) EXPECT_NE(log.find(part), std::string::npos) << part;
}

TEST_F(EcoLog, WhatAFullDiskDidNotTakeIsWrittenAtTheEnd) {
  MarkBoardNamed();
  EcoLogAddPart("R1", "AXIAL0.4");
  const std::string before = Read("board.ECO");
  {
    // Room for 20 bytes more. The lines *PART* and R2 AXIAL0.4 with their line ends take 21 by
    // themselves, so no record fits, and what was begun of one must not stay.
    const FullDisk disk(ReadBytes(TestPath("board.ECO")).size() + 20);
    for (const char* part : {"R2", "R3"}) EcoLogAddPart(part, "AXIAL0.4");
  }
  EXPECT_EQ(Read("board.ECO"), before) << "no part of a record";
  ScriptDialog("OK_INFO", ButtonOk);
  WarnOfEcoLog();
  EcoLogFileClosed("");
  const std::string log = Read("board.ECO");
  // The first and the last place being the same means that each text is there once: a record is
  // neither lost nor written twice when it is tried again.
  for (const char* text : {"R1 ", "R2 ", "R3 ", "file closed"}) {
    EXPECT_NE(log.find(text), log.npos) << text;
    EXPECT_EQ(log.find(text), log.rfind(text)) << text;
  }
}

TEST_F(EcoLog, GoesOnBesideAFileOfAnotherProgram) {
  MarkBoardNamed();
  WriteWholeFile(TestPath("board.ECO"), "*THEIRS*\r\n");
  // Rules out board_1 as well: a log of that name would seem to belong to this other board, so the
  // next choice is board_2.ECO.
  WriteWholeFile(TestPath("board_1.PCB"), "another board");
  EcoLogFileOpened(TestPath("board.pcb"));
  WarnOfEcoLog();  // nothing yet
  EcoLogAddPart("R1", "AXIAL0.4");
  EcoLogAddPart("R2", "AXIAL0.4");
  std::string shown;
  ScriptDialog("OK_INFO", [&](Dialog& dialog) {
    shown = dialog.GetText(101);
    dialog.Click(ButtonOk);
  });
  WarnOfEcoLog();
  EXPECT_NE(shown.find("logged in board_2.ECO"), std::string::npos) << shown;
  WarnOfEcoLog();
  EXPECT_EQ(Read("board.ECO"), "*THEIRS*\r\n");
  const std::string log = Read("board_2.ECO");
  EXPECT_NE(log.find("file opened"), std::string::npos);
  EXPECT_NE(log.find("R1 AXIAL0.4"), std::string::npos);
  EXPECT_NE(log.find("R2 AXIAL0.4"), std::string::npos);
}

}  // namespace
}  // namespace kdx
