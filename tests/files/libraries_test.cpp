// libraries_test.cpp: patterns on their way into library files and out of them.
#include "files/libraries.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <filesystem>

#include "boarddb/open_boards.h"
#include "boarddb/transform.h"
#include "clearance/sweeps.h"
#include "common/info_lists.h"
#include "files/auto_backup.h"
#include "files/commands/save_commands.h"
#include "files/packed_fields.h"
#include "platform/code_page.h"
#include "platform/dialog.h"
#include "support/board_image.h"
#include "support/boards.h"
#include "support/files.h"
#include "support/screen.h"

namespace kdx {
namespace {

using Lines = std::vector<std::string>;

// Links are described as empty text and the lines are sorted, so two lists compare equal when
// their records hold the same values, whatever their order or neighbours.
Lines DescribeList(const Record* record, Lines lines = {}) {
  for (; record; record = record->Next)
    lines.push_back(DescribeRecord(record, [](const Record*) { return std::string(); }));
  std::sort(lines.begin(), lines.end());
  return lines;
}

Lines Describe(const PatternLists& lists) {
  Lines lines;
  // The lines gathered so far go back in with each list and are sorted again, so the result is in
  // order across all kinds.
  for (const Record* record : lists.Heads()) lines = DescribeList(record, std::move(lines));
  return lines;
}

struct Libraries : testing::Test {
  void SetUp() override { StartScreen(); }
  // The list of open libraries outlives a test. One left in it could still be searched by a load
  // that names no library.
  void TearDown() override { OpenLibraries.clear(); }

  const std::string path = TestPath("Mine.lib");
  // Writes the file anew before opening it, by default as a library without patterns.
  ComponentLibrary* Open(const std::string& bytes = LibraryImage().Bytes()) const {
    WriteWholeFile(path, bytes);
    return OpenLibrary(path);
  }
  std::string Names(ComponentLibrary* library) const {
    std::string names;
    // The names arrive in the shared info list, whose lines count from 1. Each gets a blank behind
    // it, so the expected texts end in one.
    ListLibraryPatterns(library);
    for (int i = 1; i <= GetInfoLineCount(); ++i) names += GetInfoLine(i) + ' ';
    return names;
  }
};

// One of each kind, with every field that a library holds, around (1000, 1000) mil.
void PlaceOneOfEach() {
  // Patterns are stored relative to the origin, so the pad at (1000, 990) mil becomes (0, -10) in
  // the library.
  SetOrigin(Mil(1000), Mil(1000));
  PlaceTrack(Mil(900), Mil(1100), Mil(1300), Mil(1100), TopOverlayLayer, Mil(8));
  PlaceArc(Mil(1000), Mil(1200), Mil(50), 0, 360, Mil(7), TopOverlayLayer);
  PlaceArc(Mil(1000), Mil(1300), Mil(50), 33.25, 180, Mil(7), BottomLayer);
  PlaceFill({Mil(700), Mil(800), Mil(750), Mil(900)}, 29);
  PlaceVia(Mil(1000), Mil(1000))->DrillPair = 2;
  PlaceString(Mil(1000), Mil(1400), "电阻 and thirty-two characters or so", TopOverlayLayer, 90);
  // Exactly 32 characters, the size of one record, are the edge case for how many records a text
  // takes; the text above is longer than that.
  PlaceString(Mil(1000), Mil(1500), "12345678901234567890123456789012");
  Pad* pad = PlacePad(Mil(1000), Mil(990));
  pad->Name = "A12";
  pad->Rotation = 45.5;
  pad->TopShape = RectangularShape;
  pad->MidSizeX = Mil(61);
  pad->BottomSizeY = Mil(62);
  pad->BottomShape = OctagonalShape;
  pad->PlaneConnection = 3;
}

TEST_F(Libraries, APatternComesBackAsItWasInEveryVersion) {
  for (const auto& [signature, directory] :
       {std::pair("MARLIX PCBLIB 20", 500), std::pair("MARLIX PCBLIB 21", 500), std::pair("MARLIX PCBLIB 22", 2000)}) {
    SCOPED_TRACE(signature);
    // One record for the signature and one for each directory entry, all of 32 bytes: 501 records
    // for a directory of 500, 2001 for one of 2000.
    std::string empty(size_t(directory + 1) * 32, '\0');
    PutText(empty, 0, 16, signature);
    ComponentLibrary* library = Open(empty);
    ASSERT_TRUE(library);
    Lines expected;
    {
      TestBoard board;
      PlaceOneOfEach();
      ASSERT_TRUE(SaveBoardAsLibraryPattern(library, "one of each"));
      // Saved in small letters and asked for in capitals, since the case of a name does not count.
      std::optional<PatternLists> lists = LoadLibraryPattern("ONE OF EACH");
      ASSERT_TRUE(lists);
      EXPECT_EQ(lists->Pads->X, 0);
      EXPECT_EQ(lists->Pads->Y, -Mil(10));
      expected = Describe(*lists);
      EXPECT_EQ(expected.size(), 8u);
    }
    const std::string bytes = ReadBytes(path);
    EXPECT_EQ(bytes.substr(0, 16), signature);
    // Entry 1 of the directory starts at byte 32 and holds the number of its first body record at
    // 14. Records count from 0, so with 500 entries the first body is record 501.
    EXPECT_EQ(NumberAt(bytes, 32 + 14), directory + 1) << "the first body follows the directory";
    TestBoard board;
    // The second round goes through a fresh board at another place. With the origin moved to that
    // same place the offsets cancel out, and the pattern saved again must equal the first.
    AddToBoard(std::move(*LoadPatternFromLibrary(library, "one of each")), Mil(5000), Mil(5000));
    ASSERT_TRUE(IsLinked(FirstLayerPad(MultiLayer)));
    SetOrigin(Mil(5000), Mil(5000));
    ASSERT_TRUE(SaveBoardAsLibraryPattern(library, "again"));
    EXPECT_EQ(Describe(*LoadLibraryPattern("again")), expected);
    EXPECT_EQ(Names(library), "again one of each ");
    CloseLibrary(library);
  }
}

TEST_F(Libraries, NothingOfAPrimitiveIsLost) {
  ComponentLibrary* library = Open();
  TestBoard board;
  PlaceOneOfEach();
  // With the origin at zero the stored coordinates equal those on the board, so both can be
  // compared without shifting.
  SetOrigin(0, 0);
  ForEachPad([](Pad* pad) {
    pad->SolderMaskExpansion = -Mil(3);
    pad->PasteMaskExpansion = -Mil(7);
    pad->ReliefConductorWidth = Mil(11);
    pad->ReliefAirGap = Mil(12);
    pad->PlaneClearance = Mil(13);
    pad->ReliefEntries = 2;
  });
  ForEachVia([](Via* via) {
    via->SolderMaskExpansion = -Mil(30);
    via->PlaneClearance = 0;
  });
  ForEachString([](TextString* text) {
    text->LineWidth = Mil(5);
    // Blanks at either end belong to the text and must survive. The box is part of the comparison,
    // so it has to be brought up to date after the text and its line width change.
    text->Text = ' ' + text->Text + "  ";
    UpdateStringBox(text);
  });
  Lines placed;
  ForEachPrimitive([&](PrimitiveHeader* primitive) {
    placed.push_back(DescribeRecord(primitive, [](const Record*) { return std::string(); }));
  });
  std::sort(placed.begin(), placed.end());
  ASSERT_TRUE(SaveBoardAsLibraryPattern(library, "whole"));
  Lines stored = Describe(*LoadLibraryPattern("whole"));
  std::sort(stored.begin(), stored.end());
  EXPECT_EQ(stored, placed);
}

TEST_F(Libraries, RecordsHaveTheirFixedLayout) {
  ComponentLibrary* library = Open();
  EXPECT_EQ(GetFileSize(path), 2001 * 32);
  TestBoard board;
  PlaceString(0, 0, "12345678901234567890123456789012", TopOverlayLayer, 45.6);
  ASSERT_TRUE(SaveBoardAsLibraryPattern(library, "longer than twelve"));
  std::string bytes = ReadBytes(path);
  // A name takes 12 characters of its entry, followed by the count of primitives, here 1.
  EXPECT_EQ(TextAt(bytes, 32, 12), "longer than ");
  EXPECT_EQ(NumberAt(bytes, 32 + 12), 1);
  EXPECT_EQ(GetFileSize(path), (2001 + 3) * 32) << "32 characters take a second record of zeros";
  // The angle of a text is stored in whole degrees, so 45.6 becomes 46.
  EXPECT_EQ(RealAt(bytes, 2001 * 32 + 18), 46);
  // The search does not shorten the name it is given, so the full name does not match the 12
  // characters in the directory.
  EXPECT_FALSE(LoadLibraryPattern("longer than twelve"));

  // A pad with one size for all layers, as older programs wrote it.
  std::string pad(64, '\0');
  // The first record holds kind, layer, both sizes, hole and shape. Its position stays zero, and
  // the name follows in the second record.
  PutWord(pad, 0, 3);
  PutWord(pad, 2, MultiLayer);
  PutLong(pad, 12, Mil(60));
  PutLong(pad, 16, Mil(40));
  PutLong(pad, 20, Mil(30));
  PutWord(pad, 24, OctagonalShape);
  PutShortText(pad, 32, 8, "12345678");
  ASSERT_TRUE(library->Image.Store("old", 1, pad));
  // Store changes only the image in memory, while the load goes by the file, so the file has to be
  // written here.
  WriteWholeFile(path, library->Image.Bytes());
  const std::optional<PatternLists> lists = LoadLibraryPattern("old");
  ASSERT_TRUE(lists && lists->Pads);
  // Four characters are kept of the eight stored. The single size and shape must reach the layers
  // below as well.
  EXPECT_EQ(lists->Pads->Name, "1234");
  EXPECT_EQ(lists->Pads->BottomSizeY, Mil(40));
  EXPECT_EQ(lists->Pads->MidShape, OctagonalShape);
  EXPECT_EQ(lists->Pads->HoleSize, Mil(30));
}

TEST_F(Libraries, RealsOfSixBytes) {
  const struct {
    double value;
    const char* bytes;
  } cases[] = {
      {0, "\0\0\0\0\0\0"},      {1, "\x81\0\0\0\0\0"},     {-1.5, "\x81\0\0\0\0\xC0"},
      {90, "\x87\0\0\0\0\x34"}, {360, "\x89\0\0\0\0\x34"}, {0.1, "\x7D\xCD\xCC\xCC\xCC\x4C"},
  };
  for (const auto& [value, expected] : cases) {
    std::string bytes(6, '\0');
    PutReal(bytes, 0, value);
    // The length is given because the expected bytes contain zeros, at which a plain C string
    // would end.
    EXPECT_EQ(bytes, std::string(expected, 6)) << value;
    // 0.1 has no exact binary form, so reading back is checked within a tolerance.
    EXPECT_NEAR(RealAt(bytes, 0), value, 1e-12);
  }
}

TEST_F(Libraries, ComponentsAreStoredUprightAndTheBoardStays) {
  ComponentLibrary* library = Open();
  TestBoard board;
  Component* upright = PlaceComponent(Mil(1000), Mil(1000), 3);
  SetComponentPattern(upright, "ROW3");
  SetComponentLayer(upright, TopLayer);
  // One pad that is wider than the others on top makes a turn or flip that was not taken back
  // visible in the comparison.
  upright->Pads->TopSizeX = Mil(80);
  // This track belongs to no component and must not turn up as a pattern.
  PlaceTrack(0, 0, Mil(10), 0);
  ComputeComponentBox(upright);
  Component* turned = DuplicateComponent(upright);
  SetComponentPattern(turned, "TURNED");
  AddComponent(turned);
  // The copy is both flipped and rotated, so storing it upright has to take back both. That must
  // not show on the board, which is compared before and after.
  FlipComponentAboutCenter(turned);
  RotateComponentBy(turned, 90, turned->X, turned->Y, false);
  const BoardImage before = TakeBoardImage();
  ScriptDialog("YES_NO", ButtonYes);
  EXPECT_TRUE(AddBoardComponentsToLibrary(library));
  EXPECT_EQ(CompareBoards(before, TakeBoardImage()), "");
  EXPECT_EQ(Names(library), "ROW3 TURNED ");
  EXPECT_EQ(Describe(*LoadLibraryPattern("TURNED")), Describe(*LoadLibraryPattern("ROW3")));
  ScriptDialog("YES_NO", ButtonYes);
  EXPECT_FALSE(AddBoardComponentsToLibrary(library)) << "patterns that are there stay";
}

TEST_F(Libraries, NamesAreRemovedRenamedAndReplaced) {
  ComponentLibrary* library = Open();
  TestBoard board;
  PlacePad(0, 0);
  for (const char* name : {"A", "b", "C10", "C9"}) EXPECT_TRUE(SaveBoardAsLibraryPattern(library, name));
  // Digits within a name are ordered by their value, so C9 comes before C10, and capitals come
  // before small letters.
  EXPECT_EQ(Names(library), "A C9 C10 b ");
  EXPECT_TRUE(DeleteLibraryPattern(library, "a")) << "whatever the case";
  EXPECT_FALSE(DeleteLibraryPattern(library, "A"));
  EXPECT_TRUE(RenameLibraryPattern(library, "b", "B"));
  // C10 exists already. Renaming onto it replaces it, which leaves two names.
  EXPECT_TRUE(RenameLibraryPattern(library, "C9", "C10"));
  EXPECT_EQ(Names(library), "B C10 ");
  PlacePad(Mil(100), 0);
  EXPECT_TRUE(SaveBoardAsLibraryPattern(library, "C10"));
  EXPECT_EQ(CountList(LoadLibraryPattern("C10")->Pads), 2);

  // B and C10 hold two of the 2000 places in the directory, and the names 3 to 2000 fill the other
  // 1998.
  for (int i = 3; i <= 2000; ++i) ASSERT_TRUE(library->Image.Store(std::to_string(i), 1, std::string(32, '\0')));
  WriteWholeFile(path, library->Image.Bytes());
  EXPECT_TRUE(SaveBoardAsLibraryPattern(library, "B")) << "a replaced pattern needs no new place";
  ScriptDialog("OK_STOP", ButtonOk);
  EXPECT_FALSE(SaveBoardAsLibraryPattern(library, "new"));
  // Two pads show that B was replaced above, and that the refused save did not harm it.
  EXPECT_EQ(CountList(LoadLibraryPattern("B")->Pads), 2);
}

TEST_F(Libraries, ALibraryOfFullSizeLosesOnlyWhatNoPatternHas) {
  LibraryImage image;
  // The old pad takes records 0 and 1, the text 2 to 4 with its 40 characters spread over two, and
  // what there is of the last pad 5 and 6.
  std::string mixed(7 * 32, '\0');  // a pad of the old kind, a text of 40 characters, a pad
  PutWord(mixed, 0, 3);
  PutWord(mixed, 2 * 32, 6);
  PutWord(mixed, 2 * 32 + 24, 40);
  PutWord(mixed, 5 * 32, 9);  // its last record is missing
  const std::string large(10'000 * 32, 'x');
  ASSERT_TRUE(image.Store("mixed", 3, mixed));
  // Each round replaces the one before. Were the old bodies kept, these alone would come to
  // 200,000 records.
  for (int i = 0; i < 20; ++i) ASSERT_TRUE(image.Store("large", 10'000, large)) << i;
  for (const char* name : {"2", "3", "4", "5", "6", "7"}) ASSERT_TRUE(image.Store(name, 10'000, large));
  const std::string before = image.Bytes();
  // Packed end to end, the seventh large body begins at record 62,008 and still fits. An eighth
  // would begin at 72,008 and is refused, with the image left as it was.
  EXPECT_FALSE(image.Store("8", 10'000, large));
  EXPECT_EQ(image.Bytes(), before);
  EXPECT_TRUE(image.Store("7", 10'000, large)) << "the place of the old one is free";
  // Only the beginning is compared, as the bytes handed out may run on past the pattern.
  EXPECT_TRUE(image.BodyOf(image.Find("mixed")).starts_with(mixed));
  EXPECT_TRUE(image.BodyOf(image.Find("3")).starts_with(large));
}

TEST_F(Libraries, WhatFailsLeavesTheFile) {
  ComponentLibrary* library = Open();
  TestBoard board;
  ScriptDialog("OK_STOP", ButtonOk);
  EXPECT_FALSE(SaveBoardAsLibraryPattern(library, "empty"));
  PlacePad(0, 0);
  ASSERT_TRUE(SaveBoardAsLibraryPattern(library, "A"));
  EXPECT_EQ(OpenLibrary(path), nullptr) << "it is open";
  // An open library is recognised by the file itself, so another path that leads to it finds the
  // same one.
  std::filesystem::create_symlink(path, TestPath("link.lib"));
  EXPECT_EQ(FindOpenLibrary(TestPath("link.lib")), library);

  // Set beforehand to show at the end that neither loads nor saves touch this flag, whether they
  // fail or not.
  OperationAborted = true;
  const std::string bytes = ReadBytes(path);
  // Without its last record the body is shorter than its directory entry promises.
  WriteWholeFile(path, bytes.substr(0, bytes.size() - 32));
  ScriptDialog("OK_STOP", [&](Dialog& dialog) {
    EXPECT_EQ(dialog.GetText(101), "File Corruption Error\r" + path + "\rA");
    dialog.Click(ButtonOk);
  });
  EXPECT_FALSE(LoadLibraryPattern("A")) << "cut off";
  std::string astray = bytes;
  // Record 2001 is the first of the body, and its position starts at byte 4. A pad centred on the
  // largest coordinate reaches beyond it.
  PutLong(astray, 2001 * libraryRecordSize + 4, maxCoordinate);
  WriteWholeFile(path, astray);
  ScriptDialog("OK_STOP", ButtonOk);
  EXPECT_FALSE(LoadLibraryPattern("A")) << "larger than any board";
  WriteWholeFile(path, "something else");
  ScriptDialog("OK_STOP", ButtonOk);
  EXPECT_FALSE(LoadLibraryPattern("A"));
  // No answer is scripted here, so a second message for the same trouble would have nobody to
  // close it. The save below does report again, and must not write over a file that is no library.
  EXPECT_FALSE(LoadLibraryPattern("A")) << "reported once";
  ScriptDialog("OK_STOP", ButtonOk);
  EXPECT_FALSE(SaveBoardAsLibraryPattern(library, "A"));
  EXPECT_EQ(ReadBytes(path), "something else");
  WriteWholeFile(path, bytes);
  EXPECT_TRUE(LoadLibraryPattern("A")) << "it is back";
  EXPECT_TRUE(OperationAborted);
  OperationAborted = false;

  if (IsWritable("/etc/passwd")) return;  // permissions mean nothing to root
  // In a folder without write permission no new file can be made, so the save must fail and leave
  // the old bytes. The permission is given back at the end so that the folder can be used and
  // removed again.
  std::filesystem::permissions(TestPath(), std::filesystem::perms(0500));
  ScriptDialog("OK_STOP", [](Dialog& dialog) {
    EXPECT_NE(dialog.GetText(101).find("Mine.lib"), std::string::npos);
    dialog.End(ButtonOk);
  });
  EXPECT_FALSE(SaveBoardAsLibraryPattern(library, "B"));
  EXPECT_EQ(ReadBytes(path), bytes);
  std::filesystem::permissions(TestPath(), std::filesystem::perms(0700));
}

TEST_F(Libraries, APatternBoardIsSavedInItsLibrary) {
  ComponentLibrary* library = Open();
  TestBoard board;
  // SaveAllBoards goes through this list, so the board has to be entered by hand.
  OpenBoardList = {board.board};
  SetBoardPattern(path, "R1/4W");
  PlacePad(0, 0);
  // The plus turns each lambda into a plain function pointer, which gives all three the one type
  // that the list needs.
  for (const auto save : {+[] { SaveBoard(); }, +[] { SaveBoardAs(); }, +SaveAllBoards}) {
    // Without the old pattern, finding it afterwards proves that this very save wrote it.
    DeleteLibraryPattern(library, "R1/4W");
    MarkBoardModified();
    save();
    EXPECT_TRUE(LoadLibraryPattern("R1/4W"));
    EXPECT_FALSE(IsBoardModified());
  }
  MarkBoardModified();
  BackUpChangedBoards();
  // The backup passes over a board that belongs to a library pattern, so it still counts as
  // changed since then.
  EXPECT_TRUE(IsModifiedSinceBackup());

  CloseLibrary(library);
  ScriptDialog("OK_STOP", ButtonOk);
  EXPECT_FALSE(SaveBoard());
  EXPECT_TRUE(IsBoardModified());
  // With its library closed, the board first brings up the message and then the ordinary dialog.
  // The name it offers has the slash replaced, as a file name cannot hold one.
  ScriptDialog("OK_STOP", ButtonOk);
  ScriptDialog("SAVE_PCB_FILE_AS", [this](Dialog& dialog) {
    EXPECT_EQ(UpperCase(dialog.GetText(100)), "R1_4W.PCB");
    dialog.Type(100, TestPath("board"));
    dialog.Click(ButtonOk);
  });
  EXPECT_TRUE(SaveBoardAs());
  EXPECT_TRUE(FileExists(TestPath("board.PCB")));
  EXPECT_TRUE(SaveBoard()) << "it is an ordinary board now";
  // The list is shared and would otherwise keep a pointer to a board that ends with this test.
  OpenBoardList.clear();
}

}  // namespace
}  // namespace kdx
