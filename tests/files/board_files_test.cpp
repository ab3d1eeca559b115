// board_files_test.cpp: recognising, opening and saving board files, and the backups beside them.
#include "files/board_files.h"

#include <gtest/gtest.h>
#include <sys/resource.h>

#include <csignal>
#include <filesystem>

#include "boarddb/open_boards.h"
#include "boarddb/recorders.h"
#include "boarddb/settings.h"
#include "boarddb/undo.h"
#include "common/options.h"
#include "common/progress.h"
#include "files/auto_backup.h"
#include "files/board_formats.h"
#include "files/commands/save_commands.h"
#include "files/format_losses.h"
#include "geometry/stroke_text.h"
#include "platform/clock.h"
#include "platform/dialog.h"
#include "support/boards.h"
#include "support/files.h"
#include "support/screen.h"

namespace kdx {
namespace {

namespace fs = std::filesystem;

// Every file of a test lies in one directory, and Path, Bytes and Write take names relative to it.
// The screen is started first because the scripted dialogs need it. Some tests put their local
// board into OpenBoardList; that board is gone when TearDown runs, so the list is emptied there
// before another test can go through it.
struct BoardFiles : testing::Test {
  void SetUp() override { StartScreen(); }
  void TearDown() override {
    *Options = {};
    OpenBoardList.clear();
  }

  std::string Path(const std::string& name) const { return TestPath(name); }
  std::string Bytes(const std::string& name) const { return ReadBytes(Path(name)); }
  void Write(const std::string& name, const std::string& bytes) const { WriteWholeFile(Path(name), bytes); }
  // Each name is followed by a space, so a comparison with the result also shows files that
  // shouldn't be there, such as a temporary file left behind.
  std::string Files() const {
    std::string names;
    for (const DirectoryEntry& entry : ListDirectory(directory).value_or(std::vector<DirectoryEntry>()))
      names += entry.name + ' ';
    return names;
  }

  const std::string directory = TestPath();
};

TEST_F(BoardFiles, FormatsAreKnownByTheirFirstLine) {
  // The table holds the cases that are easy to get wrong: small letters, an empty line or stray
  // bytes before the title, a title with no version or a version that belongs to another program,
  // a foreign word in front of the title, and a number alone between spaces.
  const struct {
    const char* line;
    BoardFormat format;
  } cases[] = {
      {"PCB FILE 6", TextFormat100},
      {"pcb file 6 version 1.10", TextFormat110},
      {"PCB FILE 6 VERSION 2.60", TextFormat260},
      {"PCB FILE 6 VERSION 3.00", NewestTextFormat},
      {"\nPCB FILE 8", OldBinaryFormat8},
      {"\x17\xA1PCB FILE 9 VERSION 2.50", BinaryFormat250},
      {"PCB FILE 9 VERSION 4.00", TangoFormat},
      {"*PADS-PCB FILE 9 VERSION 2.70", PadsFormat},
      {"PCB FILE 5", QuillbayFormat},
      {"  312 ", Pcb312Format},
  };
  for (const auto& [line, format] : cases) {
    // The title of another form follows on the next line and must not influence the result.
    Write("a.pcb", std::string(line) + "\r\nPCB FILE 4\r\n");
    EXPECT_EQ(DetectBoardFileFormat(Path("a.pcb")), format) << line;
  }
  TestBoard board;
  // A number counts as a title only when nothing follows it, so "312 a" is refused just like an
  // empty file. Each refusal shows one message.
  for (const char* line : {"312 a", ""}) {
    Write("a.pcb", line);
    ScriptDialog("OK_STOP", ButtonOk);
    EXPECT_EQ(LoadBoardFile(Path("a.pcb")), LoadFailed);
  }
  ScriptDialog("OK_STOP", ButtonOk);
  EXPECT_EQ(LoadBoardFile(Path("nothing.pcb")), LoadFailed);
  ScriptDialog("OK_STOP", ButtonOk);
  // The flag starts as true to show that a failed load resets it.
  bool hasBoardRecord = true;
  EXPECT_EQ(LoadBoardFile(directory, hasBoardRecord), LoadFailed);
  EXPECT_FALSE(hasBoardRecord);
}

TEST_F(BoardFiles, SavingKeepsTheOldFileAsBackup) {
  TestBoard board;
  bool hasBoardRecord = false;
  ASSERT_EQ(LoadBoardFile(examplePath, hasBoardRecord), Loaded);
  EXPECT_TRUE(hasBoardRecord);
  // Only the last ending is exchanged, so a.b.txt becomes a.b.PCB. There was no file before, and
  // so there is no backup either.
  ASSERT_TRUE(SaveBoardFile(Path("a.b.txt"), SaveBinary));
  EXPECT_EQ(Files(), "a.b.PCB ");
  const std::string first = Bytes("a.b.PCB");
  fs::rename(Path("a.b.PCB"), Path("a.b.pcb"));  // an existing spelling is kept
  fs::permissions(Path("a.b.pcb"), fs::perms(0640));
  ASSERT_TRUE(SaveBoardFile(Path("a.b.pcb"), SaveText));
  EXPECT_EQ(Files(), "a.b.BAK a.b.pcb ");
  EXPECT_EQ(Bytes("a.b.BAK"), first);
  // Saving the example as text gives back its bytes exactly, although the board was saved in the
  // binary form in between.
  EXPECT_EQ(Bytes("a.b.pcb"), ReadWholeFile(examplePath));
  // The new file takes over the permissions of the one that it replaces.
  EXPECT_EQ(fs::status(Path("a.b.pcb")).permissions(), fs::perms(0640));
  // With both spellings on the disk, the one that was asked for wins. The second file is removed
  // again so that the saves below find only one.
  Write("a.b.PCB", "");
  EXPECT_EQ(SavedBoardFileName(Path("a.b.pcb")), Path("a.b.pcb"));
  fs::remove(Path("a.b.PCB"));

  fs::create_directory(Path("elsewhere"));
  fs::rename(Path("a.b.pcb"), Path("elsewhere/real.pcb"));
  // A save through this link writes the file that it points to, and the link itself stays a link.
  fs::create_symlink("elsewhere/real.pcb", Path("a.b.pcb"));
  ASSERT_TRUE(SaveBoardFile(Path("a.b.pcb"), SaveBinary));
  EXPECT_TRUE(fs::is_symlink(Path("a.b.pcb")));
  EXPECT_EQ(Bytes("elsewhere/real.pcb"), first);
  Write("elsewhere/own.pcb", "another");  // the link to it came with the board; the program offers such names
  fs::create_symlink("elsewhere/own.pcb", Path("a.bR.pcb"));
  ASSERT_TRUE(SaveBoardFile(Path("a.bR.pcb"), SaveBinary));
  EXPECT_EQ(Bytes("elsewhere/own.pcb"), "another");
  EXPECT_EQ(Bytes("a.bR.pcb"), first);

  // The target doesn't exist. Writing through the link would create a file in a place that nobody
  // chose, so afterwards there must be none.
  fs::create_symlink("elsewhere/profile", Path("drawing.PCB"));  // as it came with the drawing
  ASSERT_TRUE(SaveBoardFile(Path("drawing.asc"), SaveBinary));
  EXPECT_FALSE(fs::exists(Path("elsewhere/profile")));
  EXPECT_EQ(Bytes("drawing.PCB"), first);
}

// The old file, the modified mark and the history stay.
TEST_F(BoardFiles, AFailedSaveChangesNothing) {
  TestBoard board;
  Write("a.PCB", "old");
  Write("a.BAK", "older");
  SetBoardFileName(Path("a.PCB"));
  // With its name, its stamp and the mark, the board looks as if it had come from a.PCB. SaveBoard
  // then asks nothing about replacing a file, and the only dialogs are the messages about failure.
  board.board->Saved.Stamp = *GetFileStamp(Path("a.PCB"));
  MarkBoardNamed();
  BeginUndoGroup("Edit");
  // Each call starts from a modified board and a cleared abort flag, so one failure can't affect
  // the next. The message must contain the given part, and the mark, the history and the old file
  // must be as before.
  const auto expectUnchanged = [&](const char* what, const std::string& message) {
    MarkBoardModified();
    OperationAborted = false;
    ScriptDialog("OK_STOP", [&](Dialog& dialog) {
      EXPECT_NE(dialog.GetText(101).find(message), std::string::npos) << what << ": " << dialog.GetText(101);
      dialog.Click(ButtonOk);
    });
    EXPECT_FALSE(SaveBoard()) << what;
    EXPECT_TRUE(IsBoardModified()) << what;
    EXPECT_FALSE(IsUndoStackEmpty()) << what;
    EXPECT_EQ(Bytes("a.PCB"), "old") << what;
  };
  Net* net = NewNetAndAdd();
  // The binary form refuses this class number. The message has to mention the text form.
  net->Class = static_cast<std::int16_t>(0xA000);
  expectUnchanged("a board that the binary form can't hold", "TEXT");
  net->Class = 0;

  // A limit of 100 bytes on the size of files makes writing fail halfway, as on a full disk.
  // SIGXFSZ has to be ignored before the limit is set, or the signal would end the program instead
  // of letting the write return an error. Only the soft limit is lowered, as a lowered hard limit
  // could not be raised again by an ordinary user.
  rlimit limit;
  getrlimit(RLIMIT_FSIZE, &limit);
  const rlimit small{100, limit.rlim_max};
  const auto before = std::signal(SIGXFSZ, SIG_IGN);
  setrlimit(RLIMIT_FSIZE, &small);
  expectUnchanged("a disk that is full", Path("a.PCB"));
  setrlimit(RLIMIT_FSIZE, &limit);
  std::signal(SIGXFSZ, before);
  // Neither a partly written file nor a changed backup is left behind.
  EXPECT_EQ(Files(), "a.BAK a.PCB ");
  EXPECT_EQ(Bytes("a.BAK"), "older");

  fs::remove(Path("a.BAK"));
  // A directory with something in it can't be replaced by a file, so the step that makes the
  // backup fails. By then the new file is complete; it is kept as a.$$$ and named in the message,
  // and a.PCB stays untouched.
  fs::create_directories(Path("a.BAK/full"));
  expectUnchanged("a backup that can't be replaced", Path("a.BAK") + "\rThe new file is kept as " + Path("a.$$$"));
  EXPECT_EQ(DetectBoardFileFormat(Path("a.$$$")), NewestBinaryFormat);
  if (IsWritable("/etc/passwd")) return;  // permissions mean nothing to root
  // The directory can be read but not written, so no new file can be created in it.
  fs::permissions(directory, fs::perms(0500));
  expectUnchanged("a directory that refuses", directory);
}

TEST_F(BoardFiles, NoBoardIsReplacedUnasked) {
  TestBoard board;
  OpenBoardList = {board.board};
  Write("a.PCB", "another");
  Write("a.brd", "this one");
  // The board comes from a.brd, but saving goes to a.PCB, which holds something else. Cancel must
  // leave that file alone. Yes replaces it, keeps it as a.BAK and gives the board the new name.
  SetBoardFileName(Path("a.brd"));
  board.board->Saved.Stamp = GetFileStamp(Path("a.brd")).value();
  MarkBoardNamed();
  ScriptDialog("YES_NO_CANCEL", ButtonCancel);
  EXPECT_FALSE(SaveBoard());
  EXPECT_EQ(Bytes("a.PCB"), "another");
  ScriptDialog("YES_NO_CANCEL", ButtonYes);
  EXPECT_TRUE(SaveBoard());
  EXPECT_EQ(Bytes("a.BAK"), "another");
  EXPECT_EQ(GetBoardFileName(), Path("a.PCB"));
  MarkBoardModified();
  // No dialog is scripted: a.PCB is now the board's own file, and replacing it needs no question.
  SaveAllBoards();
  EXPECT_FALSE(IsBoardModified());
  // Here the copy is saved under the offered name, which is the board's own file. The next
  // SaveBoard must still recognise that file and ask nothing.
  ScriptDialog("SAVE_PCB_FILE_AS", ButtonOk);
  ScriptDialog("YES_NO_CANCEL", ButtonYes);
  EXPECT_TRUE(SaveBoardCopyAs());
  EXPECT_TRUE(SaveBoard()) << "the copy took the place of the board's own file";
  ScriptDialog("SAVE_PCB_FILE_AS", [](Dialog& dialog) {
    dialog.Type(100, "copy");
    dialog.Click(ButtonOk);
  });
  // A recorded edit makes sure that there is a history to lose. Saving a copy under another name
  // must keep it, and a.PCB must still count as the board's file.
  BeginUndoGroup("Edit");
  RecordCreated(RecordKind::Track, PlaceTrack(0, 0, Mil(100), 0));
  EXPECT_TRUE(SaveBoardCopyAs());
  EXPECT_FALSE(IsUndoStackEmpty());
  EXPECT_TRUE(SaveBoard()) << "it is still the file that was saved last";
  // The name is the same but the content is no longer what the board saved, so the question comes
  // again.
  Write("a.PCB", "saved by another window");
  ScriptDialog("YES_NO_CANCEL", ButtonCancel);
  EXPECT_FALSE(SaveBoard());
  EXPECT_EQ(Bytes("a.PCB"), "saved by another window");

  // The file is missing and the directory noted at the last save is a different one. A first
  // question is answered with No, then the dialog for another name is cancelled, and nothing may
  // be written.
  fs::remove(Path("a.PCB"));
  board.board->Saved.Directory = "of a disk that is gone";
  ScriptDialog("YES_NO", ButtonNo);
  ScriptDialog("SAVE_PCB_FILE_AS", ButtonCancel);
  EXPECT_FALSE(SaveBoard());
  EXPECT_FALSE(fs::exists(Path("a.PCB")));
}

TEST_F(BoardFiles, SaveAsOffersTheBoardsOwnFileNotItsNamesakeInOtherLetters) {
  // Both orders of the spellings are tried, so the test can't pass merely because one of them is
  // preferred. It needs a file system that tells small and capital letters apart.
  for (const auto& [own, other] : {std::pair("a.PCB", "a.pcb"), {"b.pcb", "b.PCB"}}) {
    const TestBoard board;
    ASSERT_TRUE(SaveBoardFile(Path(own), SaveText));
    SetBoardFileName(Path(own));
    MarkBoardNamed();
    Write(other, "another");
    ScriptDialog("SAVE_PCB_FILE_AS", [own = own](Dialog& dialog) {
      EXPECT_EQ(dialog.GetText(100), own);
      dialog.Click(ButtonOk);
    });
    ScriptDialog("YES_NO_CANCEL", ButtonYes);
    EXPECT_TRUE(SaveBoardAs());
    EXPECT_EQ(GetBoardFileName(), Path(own));
    EXPECT_TRUE(Bytes(other) == "another") << other;
  }
}

TEST_F(BoardFiles, HalfABoardDoesNotReplaceItsFileUnasked) {
  const TestBoard board;
  PlaceTrack(Mil(100), Mil(100), Mil(300), Mil(100));
  ASSERT_TRUE(SaveBoardFile(Path("a.PCB"), SaveText));
  // The text is cut just before its closing ENDPCB. Such a file still counts as loaded, after a
  // message.
  const std::string half = Bytes("a.PCB").substr(0, Bytes("a.PCB").find("ENDPCB"));
  Write("a.PCB", half);
  const TestBoard read;
  SetBoardFileName(Path("a.PCB"));
  MarkBoardNamed();
  ScriptDialog("OK_STOP", ButtonOk);
  ASSERT_EQ(LoadBoardFile(Path("a.PCB")), Loaded);
  // Instead of writing, SaveBoard offers another name. When that is cancelled, the half file stays
  // as the only copy.
  ScriptDialog("SAVE_PCB_FILE_AS", ButtonCancel);
  EXPECT_FALSE(SaveBoard());
  EXPECT_EQ(Bytes("a.PCB"), half);
}

TEST_F(BoardFiles, SavingKeepsTheFormAndSaysWhatAnotherOneLoses) {
  TestBoard board;
  // Each record has one property that the other form can't express: an inner layer, a place 50
  // units off a whole mil, a drill pair, an arc that starts at 10°, a text turned by 30° and a
  // component whose text lies on a paste layer.
  PlaceTrack(Mil(100), Mil(100), Mil(300), Mil(100), 7);
  PlacePad(Mil(100) + 50, Mil(100));
  SetViaLayerPair(PlaceVia(Mil(500), Mil(500)), 1, 2);
  PlaceArc(Mil(800), Mil(800), Mil(100), 10, 90, Mil(10));
  PlaceString(Mil(100), Mil(800), "T", TopOverlayLayer, 30);
  NameComponent(PlaceComponent(Mil(1500), Mil(1500), 1), "U1", TopPasteLayer);
  ASSERT_TRUE(SaveBoardFile(Path("a.PCB"), SaveText));
  // The board is read back from the text file so that it takes on the form of that file. The plain
  // save that follows must keep it.
  ClearBoard(CurrentBoard);
  ASSERT_EQ(LoadBoardFile(Path("a.PCB")), Loaded);
  SetBoardFileName(Path("a.PCB"));
  MarkBoardNamed();
  EXPECT_TRUE(SaveBoard());
  EXPECT_EQ(DetectBoardFileFormat(Path("a.PCB")), NewestTextFormat);
  ScriptDialog("SAVE_PCB_FILE_AS", [](Dialog& dialog) {
    // The choice that is set when the dialog opens is the form of the current file. Clicking 113
    // selects the one that holds less.
    EXPECT_TRUE(dialog.IsChecked(112));
    dialog.Click(113);
    dialog.Type(100, "b");
    dialog.Click(ButtonOk);
  });
  MarkBoardModified();
  // The message has to name each loss with its count and field. After No, nothing is written and
  // the board still counts as modified.
  ScriptDialog("YES_NO", [](Dialog& dialog) {
    for (const char* loss : {"Place (Rounded)", "1 Tracks: Layer", "1 Vias: Drill Pair", "1 Arcs: Start Angle",
                             "Rotation", "1 Components: Left Out"})
      EXPECT_NE(dialog.GetText(101).find(loss), std::string::npos) << loss << " in " << dialog.GetText(101);
    dialog.Click(ButtonNo);
  });
  EXPECT_FALSE(SaveBoardAs());
  EXPECT_TRUE(IsBoardModified());
  EXPECT_FALSE(fs::exists(Path("b.PCB")));

  ASSERT_TRUE(SaveBoardFile(Path("a.PCB"), SaveQuillbay));
  ScriptDialog("SAVE_PCB_FILE_AS", ButtonCancel);
  EXPECT_FALSE(SaveBoard()) << "a form that holds less is not written unasked, nor replaced";
  EXPECT_EQ(DetectBoardFileFormat(Path("a.PCB")), QuillbayFormat);
}

// Whatever field a record has or gets, the question about an older form goes by what comes back.
TEST_F(BoardFiles, AnOlderFormNamesEachFieldThatItLacks) {
  // The functions in the table capture these pointers by reference. They are set anew for each
  // board in the loop, before the change is made.
  Pad* pad = nullptr;
  Track* track = nullptr;
  TextString* text = nullptr;
  Net* net = nullptr;
  // The text is compared as a whole, so a change must bring up exactly its own line and nothing
  // else.
  const struct {
    const char* loss;
    std::function<void()> change;
  } cases[] = {
      {"1 Pads: Solder Mask Expansion", [&] { pad->SolderMaskExpansion = Mil(3); }},
      {"1 Pads: Plane Clearance, Relief Air Gap", [&] { pad->PlaneClearance = pad->ReliefAirGap = Mil(7); }},
      {"1 Tracks: Width", [&] { track->Width = Mil(7.87); }},
      {"1 Texts: Line Width", [&] { text->LineWidth = Mil(20); }},
      {"1 Nets: Class, Colour, Plane Layer", [&] { net->Class = 3, net->Colour = 255, net->PlaneLayer = 24; }},
      {"1 Polygons: Left Out",
       [] {
         PlacePolygon({0, 0, Mil(100), Mil(100)}, TopLayer);
       }},
      {"The Origin", [] { SetOrigin(Mil(100), Mil(100)); }},
      {"The Design Rules", [] { GetDesignRuleSettings().TrackClearance = Mil(8); }},
  };
  for (const auto& [loss, change] : cases) {
    TestBoard board;
    pad = PlacePad(Mil(100), Mil(100));
    // These values are chosen so that the older form loses nothing, which the first check below
    // confirms with an empty list. What is listed after the change therefore comes from the change
    // alone.
    pad->SolderMaskExpansion = Mil(5);
    track = PlaceTrack(Mil(100), Mil(100), Mil(300), Mil(100));
    text = PlaceString(Mil(100), Mil(800), "T", TopOverlayLayer);
    text->LineWidth = StringStrokeWidth(text->Height);
    net = NewNetAndAdd();
    SetNetName(net, "N");
    DesignRuleSettings& rules = GetDesignRuleSettings();
    for (Length* const clearance : {&rules.ArcClearance, &rules.FillClearance, &rules.PadClearance,
                                    &rules.TrackClearance, &rules.TextClearance, &rules.ViaClearance})
      *clearance = Mil(5);  // what a file without them stands for
    EXPECT_EQ(ListWhatIsLost(SaveOldText), "");
    change();
    EXPECT_EQ(ListWhatIsLost(SaveOldText), loss);
  }
}

TEST_F(BoardFiles, SavingAllLeavesWhatHasNoChanges) {
  TestBoard board;
  OpenBoardList = {board.board};
  SetBoardFileName(Path("a.PCB"));
  MarkBoardNamed();
  ASSERT_TRUE(SaveBoard());
  const std::string first = Bytes("a.PCB");
  PlaceTrack(0, 0, Mil(100), 0);
  MarkBoardModified();
  // The first call saves and moves the old file to a.BAK. If the second one saved again without
  // need, the backup would hold the new board and the comparison would fail.
  SaveAllBoards();
  SaveAllBoards();
  EXPECT_EQ(Bytes("a.BAK"), first);
}

TEST_F(BoardFiles, ABackupHidesWhatItsBoardHides) {
  TestBoard board;
  OpenBoardList = {board.board};
  SetBoardFileName(Path("a.PCB"));
  MarkBoardNamed();
  ASSERT_TRUE(SaveBoard());
  // The backup is a new file and would otherwise get the usual permissions, which might let others
  // read a board that is closed to them.
  fs::permissions(Path("a.PCB"), fs::perms(0600));
  MarkBoardModified();
  BackUpChangedBoards();
  EXPECT_EQ(fs::status(Path("a.AB0")).permissions(), fs::perms(0600));
}

TEST_F(BoardFiles, BackupsGoRound) {
  TestBoard board;
  OpenBoardList = {board.board};
  // With two slots the backups alternate between a.AB0 and a.AB1.
  Options->AutoBackupSlots = 2;
  SetBoardFileName(Path("a.PCB"));
  EXPECT_EQ(NewestBackupFile(Path("a.PCB")), "");
  EXPECT_EQ(BackupFileName(Path("a.PCB")), Path("a.AB0"));
  fs::create_directory(Path("a.AB0"));  // somebody else's, which is no backup and no place for one
  EXPECT_EQ(NewestBackupFile(Path("a.PCB")), "");
  EXPECT_EQ(BackupFileName(Path("a.PCB")), Path("a.AB1"));
  fs::remove(Path("a.AB0"));
  Write("a.AB0", "");
  Write("a.AB1", "");
  // Both slots are taken now, and a.AB0 is made 30 hours older. The older one is the next to be
  // overwritten, while the other is the newest backup.
  fs::last_write_time(Path("a.AB0"), fs::file_time_type::clock::now() - std::chrono::hours(30));
  EXPECT_EQ(BackupFileName(Path("a.PCB")), Path("a.AB0"));
  EXPECT_EQ(NewestBackupFile(Path("a.PCB")), Path("a.AB1"));
  MarkBoardModified();
  const ValueScope inTime(haste, std::int64_t{0});
  AutoBackupTick();  // the interval has not passed
  EXPECT_TRUE(IsModifiedSinceBackup());

  Net* net = NewNetAndAdd();
  {
    // A backup must be written even while another operation is being aborted, and it must leave
    // the flag set for that operation.
    const ValueScope stopped(OperationAborted, true);
    BackUpChangedBoards();
    EXPECT_TRUE(OperationAborted);
  }
  // A backup clears only its own mark. The board still counts as modified because its own file is
  // out of date.
  EXPECT_FALSE(IsModifiedSinceBackup());
  EXPECT_TRUE(IsBoardModified());
  EXPECT_EQ(DetectBoardFileFormat(Path("a.AB0")), NewestBinaryFormat);
  net->Class = static_cast<std::int16_t>(0xA000);  // the binary form can't hold it
  MarkBoardModified();
  // a.AB0 was just written, so it is the turn of a.AB1. As the binary form refuses the class, the
  // backup falls back to the text form instead of failing.
  BackUpChangedBoards();
  EXPECT_EQ(DetectBoardFileFormat(Path("a.AB1")), NewestTextFormat);
  // Another backup would go to a.AB0, which is the older one now, and turn it into text. That it
  // is still binary shows that nothing was written.
  BackUpChangedBoards();
  EXPECT_EQ(DetectBoardFileFormat(Path("a.AB0")), NewestBinaryFormat) << "without changes the older ones stay";
}

}  // namespace
}  // namespace kdx
