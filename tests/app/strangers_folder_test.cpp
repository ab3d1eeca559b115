// strangers_folder_test.cpp: a board that somebody sent reaches nothing but itself, and nothing is lost when the
// program is told to end.
#include <gtest/gtest.h>

#include <filesystem>

#include "app/backup_commands.h"
#include "app/file_commands.h"
#include "files/auto_backup.h"
#include "files/board_files.h"
#include "netlist/eco_log.h"
#include "platform/dialog.h"
#include "platform/io_result.h"
#include "platform/peers.h"
#include "support/whole_program.h"

namespace kdx {
namespace {

namespace fs = std::filesystem;

// Opens boards whose folder holds misleading log names, links or leftover files, and checks that
// logging, backups and saving touch nothing else. The later tests end a session with unsaved
// changes: RescueBoards writes backups, command 107 closes the board, and OfferRescuedBoards
// brings the work back after a yes. MakeBoard has to come before OpenAndChange, which reopens the
// saved file and sets off the writes in turn.
struct StrangersFolder : WholeProgram {
  // A folder as an archive delivers it: its board names `log` as its ECO log.
  void MakeBoard(const std::string& log) {
    PlaceTrack(0, 0, Mil(100), 0);
    SetEcoLogging(true);
    SetEcoFileName(log);
    ASSERT_TRUE(SaveBoardFile(board, SaveBinary));
    // The board counts as unchanged from here on, so opening it again does not meet unsaved work.
    CurrentBoard->Modified = false;
  }
  void OpenAndChange() {
    ASSERT_TRUE(OpenBoardFile(board));
    EcoLogAddPart("R1", "AXIAL0.4");
    MarkBoardModified();
    BackUpChangedBoards();
    EXPECT_TRUE(SaveBoardFile(board, SaveBinary));
    ScriptDialog("OK_INFO", ButtonOk);  // where a stranger's file has the name of the log
    WarnOfEcoLog();
    // The warning comes only in some of the cases, so a script that was not needed is dropped.
    TakeUnusedScripts();
  }
  // As when the program is told to end. The name of the backup.
  static std::string RescueAndClose() {
    EXPECT_TRUE(RescueBoards());
    // The name is copied before the board closes, since CurrentBoard is another one afterwards.
    std::string backup = CurrentBoard->Backup;
    CurrentBoard->Modified = false;
    StartCommand(107);
    Settle();
    return backup;
  }
  const std::string board = TestPath("dusk.PCB");
};

TEST_F(StrangersFolder, TheLogOfABoardIsALogBesideIt) {
  const struct {
    // A null entry stands for a file that does not exist and must not be created; ReadBytes then
    // gives "no file".
    const char *name, *holds;
  } others[] = {{"build.sh", "make\n"}, {"dusk.GTL", "G04*\n"}, {"notes.ECO", "my notes\n"}, {"none.sh", nullptr}};
  for (const auto& other : others) {
    SCOPED_TRACE(other.name);
    if (other.holds) WriteWholeFile(TestPath(other.name), other.holds);
    MakeBoard(other.name);
    OpenAndChange();
    EXPECT_EQ(ReadBytes(TestPath(other.name)), other.holds ? other.holds : "no file");
  }
  EXPECT_TRUE(ReadBytes(TestPath("dusk.ECO")).starts_with("*MARLIX-ECO*")) << "instead of what is no log";
}

TEST_F(StrangersFolder, LinksLeadToNoFileOfTheReader) {
  const std::string own = TestPath("own/");
  MakeDirectory(own);
  // The file begins like a real log, so its contents give no reason to spare it; only the link
  // does.
  WriteWholeFile(own + "precious", "*MARLIX-ECO*\r\n");
  MakeBoard("dusk.ECO");
  for (const char* name : {"dusk.ECO", "dusk.AB0", "dusk.BAK", "dusk.VLD", "dusk.DRL", "dusk.LOG"})
    fs::create_symlink(own + "precious", TestPath(name));
  OpenAndChange();
  // Writing succeeds although the name is a link, and the last check shows that the file behind it
  // was not written to.
  EXPECT_TRUE(WriteWholeFile(TestPath("dusk.DRL"), "M48"));
  FileWriter log;
  // Appending would have to go on in the file behind the link, so it is refused.
  EXPECT_FALSE(log.OpenForAppending(TestPath("dusk.LOG")));
  TakeIoResult();
  EXPECT_EQ(ReadBytes(own + "precious"), "*MARLIX-ECO*\r\n");
}

TEST_F(StrangersFolder, LookingAtABoardWritesNothing) {
  MakeBoard("dusk.ECO");
  const auto count = [] { return std::distance(fs::directory_iterator(TestPath()), fs::directory_iterator()); };
  const auto before = count();
  ASSERT_TRUE(OpenBoardFile(board));
  StartCommand(107);
  Settle();
  EXPECT_EQ(count(), before);
}

TEST_F(StrangersFolder, LookingForOtherProgramsDeletesOnlySockets) {
  // The file lies where the search for other programs looks and begins with the name it looks for,
  // but it is an ordinary file.
  const std::string library = RuntimeDirectory() + "kdx.lib";
  WriteWholeFile(library, "patterns");
  CountPeers("kdx");
  EXPECT_EQ(ReadBytes(library), "patterns");
  DeleteFileIfExists(library);
}

TEST_F(StrangersFolder, ASessionThatEndsLosesNoChange) {
  // The line break in the name is deliberate: the board must come back under exactly this name.
  const std::string disk = TestPath("disk"), gone = TestPath("gone"), file = disk + "/dusk\n.PCB";
  fs::create_directory(disk);
  PlaceTrack(0, 0, Mil(100), 0);
  ASSERT_TRUE(SaveBoardFile(file, SaveBinary));
  CurrentBoard->Modified = false;
  for (const bool isDiskGone : {false, true}) {
    SCOPED_TRACE(isDiskGone);
    ASSERT_TRUE(OpenBoardFile(file));
    PlaceTrack(0, Mil(50), Mil(100), Mil(50));
    MarkBoardModified();
    if (isDiskGone) {
      // The board's folder is gone, but an empty one stands in its place, as when a disk is no
      // longer mounted.
      fs::rename(disk, gone);
      fs::create_directory(disk);  // its empty place
    }
    EXPECT_TRUE(RescueBoards());
    CurrentBoard->Modified = false;
    StartCommand(107);
    Settle();
    if (isDiskGone) {
      // A directory can be removed this way only when it is empty, so success proves that the
      // backup went elsewhere.
      EXPECT_TRUE(fs::remove(disk)) << "nothing was written there";
      fs::rename(gone, disk);
    }
    ScriptDialog("YES_NO", ButtonYes);
    OfferRescuedBoards();
    int tracks = 0;
    ForEachTrack([&](Track*) { ++tracks; });
    // One track comes from the saved file and one was never saved. The file itself stays as it
    // was, so the second round expects two again.
    EXPECT_EQ(tracks, 2);
    EXPECT_EQ(GetBoardFileName(), file);
    EXPECT_TRUE(IsBoardModified());
    CurrentBoard->Modified = false;
    BackUpWhenDue();
    OfferRescuedBoards();  // not once it is saved
    StartCommand(107);
    Settle();
  }
}

TEST_F(StrangersFolder, ABoardThatWasNeverSavedComesBackBesideTheOthers) {
  const Board* const other = CurrentBoard;
  ASSERT_TRUE(StartCommand(110));
  PlaceTrack(0, 0, Mil(100), 0);
  MarkBoardModified();
  const std::string backup = RescueAndClose();
  ASSERT_EQ(CurrentBoard, other);
  const std::string bytes = ReadBytes(backup);
  // A backup cut to 500 bytes can't be read. The failed attempt must not use it up, since the
  // whole one is offered again below.
  WriteWholeFile(backup, bytes.substr(0, 500));
  ScriptDialog("YES_NO", ButtonYes);
  ScriptDialog("OK_STOP", ButtonOk);
  OfferRescuedBoards();
  StartCommand(107);
  Settle();
  WriteWholeFile(backup, bytes);
  ScriptDialog("YES_NO", ButtonYes);
  OfferRescuedBoards();  // once more, since it has not come back
  EXPECT_NE(CurrentBoard, other);
  EXPECT_EQ(Copper().size(), 1u);
  CurrentBoard->Modified = false;
  StartCommand(107);
  Settle();
  EXPECT_EQ(CurrentBoard, other);
  EXPECT_TRUE(Copper().empty());
  DeleteFileIfExists(backup);
}

TEST_F(StrangersFolder, APatternThatWasBeingEditedComesBackForItsLibrary) {
  ASSERT_TRUE(StartCommand(110));
  SetBoardPattern(TestPath("own.LIB"), "R1/4W");
  // The pad lies far out, so finding it in view later shows that the view was moved to the
  // pattern.
  PlacePad(Mil(50000), Mil(50000));
  MarkBoardModified();
  const std::string backup = RescueAndClose();
  ScriptDialog("YES_NO", ButtonYes);
  OfferRescuedBoards();
  EXPECT_TRUE(FirstLayerPad(MultiLayer));
  EXPECT_TRUE(IsInView({Mil(50000), Mil(50000)}));
  // Without library and name the pattern would come back as a mere board and could not be returned
  // to its place.
  EXPECT_EQ(CurrentBoard->PatternLibrary, TestPath("own.LIB"));
  EXPECT_EQ(CurrentBoard->PatternName, "R1/4W");
  DeleteFileIfExists(backup);
}

}  // namespace
}  // namespace kdx
