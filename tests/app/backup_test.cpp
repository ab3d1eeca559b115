// backup_test.cpp: a backup takes the place of the open board, or leaves it alone.
#include <gtest/gtest.h>
#include <sys/wait.h>
#include <unistd.h>

#include <filesystem>

#include "app/backup_commands.h"
#include "app/board_windows.h"
#include "app/main_frame.h"
#include "boarddb/open_boards.h"
#include "boarddb/undo.h"
#include "common/file_dialogs.h"
#include "files/auto_backup.h"
#include "files/commands/save_commands.h"
#include "files/rescued_list.h"
#include "platform/dialog.h"
#include "platform/peers.h"
#include "support/editing.h"
#include "support/files.h"
#include "support/screen.h"

namespace kdx {
namespace {

// Tests how backups are written, offered and restored. Answers to dialogs are scripted before the
// call that opens them, and the number of tracks afterwards tells which state is on the board: a
// backup made with one track brings back 1, though a second was placed later. LeaveBoardsListed
// stands for a session that was cut off, after which OfferRescuedBoards asks about its boards.
// Other tests take a number in a second process and rescue a board in the middle of a move.
int CountTracks() {
  int tracks = 0;
  ForEachTrack([&](Track*) { ++tracks; });
  return tracks;
}

TEST(Backup, ComesBackOnlyWhole) {
  StartScreen();
  OpenMainFrame();
  const std::string name = TestPath("restored.PCB"), backup = TestPath("restored.AB0");
  BoardWindow* const window = OpenBoardWindow("restored");
  SetBoardFileName(name);
  ScriptDialog("OK_STOP", ButtonOk);
  RestoreFromBackup();  // there is none
  MarkBoardNamed();
  ASSERT_TRUE(SaveBoard());
  PlaceTrack(0, 0, Mil(100), 0);
  MarkBoardModified();
  BackUpChangedBoards();
  ASSERT_TRUE(FileExists(backup));
  // Gives the undo stack something to hold, so that the test can tell a failed restore, which
  // keeps it, from a good one, which empties it.
  BeginUndoGroup("Place");
  PlaceTrack(0, Mil(50), Mil(100), Mil(50));

  const std::string bytes = *ReadWholeFile(backup);
  // Cut to 1000 bytes, the backup is no longer whole. The restore asks first and then stops with a
  // message; both tracks have to survive it.
  WriteWholeFile(backup, bytes.substr(0, 1000));
  ScriptDialog("YES_NO", ButtonYes);
  ScriptDialog("OK_STOP", ButtonOk);
  RestoreFromBackup();
  EXPECT_EQ(CountTracks(), 2);
  EXPECT_FALSE(IsUndoStackEmpty());

  WriteWholeFile(backup, bytes);
  // Set after the backup was written, so this location can't come from the file.
  SetLocationX(Mil(700));
  ClearScrollBarsShown();
  ScriptDialog("YES_NO", ButtonYes);
  RestoreFromBackup();
  EXPECT_EQ(CountTracks(), 1);
  EXPECT_TRUE(IsUndoStackEmpty());
  EXPECT_TRUE(IsBoardModified());
  EXPECT_EQ(GetBoardFileName(), name);
  EXPECT_EQ(GetLocationX(), Mil(700));  // the view stays
  EXPECT_FALSE(AreScrollBarsShown());
  // The restored board replaces the old one in the list and doesn't join it as a second.
  EXPECT_EQ(OpenBoardList, std::vector<Board*>{CurrentBoard});
  MarkBoardNamed();
  EXPECT_TRUE(SaveBoard()) << "the file is its own";
  Settle();
  window->Discard();
  EXPECT_TRUE(OpenBoardList.empty());
}

TEST_F(Editing, ASessionThatIsCutOffLeavesItsBackupsOnTheList) {
  SetBoardFileName(TestPath("cut.PCB"));
  MarkBoardNamed();
  ASSERT_TRUE(SaveBoard());
  PlaceTrack(0, 0, Mil(100), 0);
  MarkBoardModified();
  BackUpChangedBoards();
  BackUpWhenDue();  // as after each command
  PlaceTrack(0, Mil(50), Mil(100), Mil(50));
  MarkBoardModified();
  // Both rounds must end with 1 track: the second was placed after the backup. The second round
  // also shows that the entry outlasts a session that wrote no backup of its own.
  for (int session = 0; session < 2; ++session) {  // the next one is cut off before its first backup
    LeaveBoardsListed();
    CurrentBoard->Modified = false;
    ScriptDialog("YES_NO", ButtonYes);
    OfferRescuedBoards();
    EXPECT_EQ(CountTracks(), 1);
  }

  BackUpChangedBoards();
  BackUpWhenDue();
  ASSERT_TRUE(SaveBoard());
  // The board is saved by now, so this call has to take it off the list. No answer is scripted for
  // the offer below, because none may come.
  BackUpWhenDue();
  LeaveBoardsListed();
  OfferRescuedBoards();  // nothing is asked
}

TEST_F(Editing, TheBackupThatWasWrittenIsTheOneThatIsOffered) {
  SetBoardFileName(TestPath("own.PCB"));
  MarkBoardNamed();
  ASSERT_TRUE(SaveBoard());
  PlaceTrack(0, 0, Mil(100), 0);
  MarkBoardModified();
  // A foreign backup in a higher slot, dated an hour ahead below. A choice by file time alone
  // would offer this one in place of own.AB0.
  WriteWholeFile(TestPath("own.AB7"), "of somebody whose clock is fast");
  std::filesystem::last_write_time(TestPath("own.AB7"),
                                   std::filesystem::file_time_type::clock::now() + std::chrono::hours(1));
  BackUpChangedBoards();
  LeaveBoardsListed();
  CurrentBoard->Modified = false;
  // Checks the file named in the question before saying yes. It serves both the offer after a cut
  // session and the ordinary restore.
  const auto expectOwn = [](Dialog& dialog) {
    EXPECT_NE(dialog.GetText(101).find("own.AB0"), std::string::npos) << dialog.GetText(101);
    dialog.Click(ButtonYes);
  };
  ScriptDialog("YES_NO", expectOwn);
  OfferRescuedBoards();
  EXPECT_EQ(CountTracks(), 1);
  ScriptDialog("YES_NO", expectOwn);
  RestoreFromBackup();
}

// Two boards of one name in two programs, as far as this one can tell: neither takes the other's backup.
TEST_F(Editing, EachUnsavedBoardComesBackExactlyOnce) {
  // One slot, yet two files are expected: the first round's .AB0 stays reserved for the board left
  // on the list, so the second round goes to .AB1. Two backups in a row within a round use the
  // same file, or the number would be higher.
  Options->AutoBackupSlots = 1;
  SetFileDialogDirectory(TestPath());
  const std::string name = GetBoardFileName();
  // The first round backs up 1 track and the second 2, so the counts tell the two backups apart at
  // the end.
  for (int tracks : {1, 2}) {
    while (CountTracks() < tracks) PlaceTrack(0, Mil(50) * CountTracks(), Mil(100), 0);
    MarkBoardModified();
    BackUpChangedBoards();
    BackUpChangedBoards();
    LeaveBoardsListed();
  }
  EXPECT_FALSE(FileExists(TestPath(name + ".AB0"))) << "nobody looks in the folder of the last file dialog";
  EXPECT_EQ(NewestBackupFile(), ConfigurationDirectory() + name + ".AB1");
  // The length is given because the literal contains zero bytes, at which a conversion from a
  // plain C string would stop.
  WriteWholeFile(TestPath("config/kdx/rescued"), ReadBytes(TestPath("config/kdx/rescued")) + std::string("1\0\0", 3));
  CurrentBoard->Modified = false;
  StartCommand(107);
  Settle();
  std::vector<int> found;
  ScriptDialog("YES_NO", ButtonYes);
  ScriptDialog("YES_NO", ButtonYes);
  OfferRescuedBoards();
  for (Board* board : OpenBoardList) {
    const BoardScope scope(board);
    found.push_back(CountTracks());
    board->Modified = false;
  }
  // Sorted, so the test doesn't depend on the order in which the boards were opened.
  std::ranges::sort(found);
  EXPECT_EQ(found, (std::vector{1, 2}));
  BackUpWhenDue();
  EXPECT_FALSE(FileExists(TestPath("config/kdx/rescued"))) << "the entry without a file went, too";
}

TEST(NewBoards, OfTwoProgramsHaveOtherNumbers) {
  // Taken before the fork, so the other process asks while this one already has its number.
  const int own = TakeNumberAmongPeers(1);
  int pipes[2];
  ASSERT_EQ(pipe(pipes), 0);
  if (const pid_t other = fork(); other == 0) {
    const int number = TakeNumberAmongPeers(1);
    // _exit skips the exit handlers and buffers copied from the parent, and keeps the child from
    // running on into the remaining tests.
    _exit(write(pipes[1], &number, sizeof number) == sizeof number ? 0 : 1);
  } else {
    int number = own;
    ASSERT_EQ(read(pipes[0], &number, sizeof number), ssize_t(sizeof number));
    EXPECT_NE(number, own);
    waitpid(other, nullptr, 0);
  }
}

TEST_F(Editing, WhatIsBeingMovedIsNotLeftOutOfARescue) {
  SetBoardFileName(TestPath("rescued.PCB"));
  PlaceTrack(Mil(400), Mil(400), Mil(800), Mil(400));
  MarkBoardModified();
  Point(600, 400);
  Move(700, 700);
  // Starts as true, so the test also fails if the step below isn't run.
  bool isRescued = true;
  // Runs in the middle of command 198, while the moved track is off the board. This call has to
  // answer false and cut the move short; the track is then back in its old place, and the second
  // call can write the backup.
  steps.push_back([&] { isRescued = RescueBoards(); });
  RunCommand(198);
  EXPECT_FALSE(isRescued) << "the track is off the board";
  EXPECT_EQ(Copper(), std::vector<std::string>{"track 1 400,400 800,400"}) << "the move was cut short";
  EXPECT_TRUE(RescueBoards());
  EXPECT_TRUE(FileExists(TestPath("rescued.AB0")));
}

}  // namespace
}  // namespace kdx
