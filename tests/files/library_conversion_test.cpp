// library_conversion_test.cpp: libraries of the two older formats.
#include "files/library_conversion.h"

#include <gtest/gtest.h>

#include "files/libraries.h"
#include "files/packed_fields.h"
#include "platform/dialog.h"
#include "support/boards.h"
#include "support/files.h"
#include "support/screen.h"

namespace kdx {
namespace {

// Converts libraries of two older formats and checks the result, from byte images built by hand in
// 16-byte records. Words and Bytes make one record each, the two library builders put a directory
// in front of such records, and the fixture's Open writes the image, answers the dialogs and
// returns the converted library. Patterns are then looked up by name alone, so the fixture empties
// the shared OpenLibraries before and after each test.
std::string Words(std::initializer_list<int> words) {
  std::string record(16, '\0');
  size_t offset = 0;
  for (const int word : words) PutWord(record, std::exchange(offset, offset + 2), word);
  return record;
}

// Patterns in the entries 3 and 7 of 500, with one of each kind in the first and nothing convertible in the last.
std::string Format10Library() {
  std::string bytes(501 * 16, '\0');
  PutText(bytes, 0, 16, "MARLIX PCBLIB 10");
  // Takes the current end of the bytes as the pattern's first record, so it must run before those
  // records are appended: entry 3 starts at 501, entry 7 at 501 + 9 = 510. The count is of
  // primitives, not records: ALL KINDS has 7 in 9 records, as its pad and its string take a second
  // one.
  const auto enter = [&](size_t entry, const char* name, int count) {
    PutText(bytes, entry * 16, 12, name);
    PutWord(bytes, entry * 16 + 12, count);
    PutWord(bytes, entry * 16 + 14, static_cast<int>(bytes.size() / 16));
  };
  enter(3, "ALL KINDS", 7);
  bytes += Words({1, 17, 10, -20, 30, 0, 360, 8});
  bytes += Words({2, 1, 10, 20, 30, 40});
  bytes += Words({3, MultiLayer, 100, 200, 60, 40, 30, RectangularShape});
  std::string name(16, '\0');
  PutShortText(name, 0, 8, "A1");
  PutWord(name, 9, 2);
  bytes += name;
  bytes += Words({4, 1, 1, 1});  // no kind that is known
  bytes += Words({5, 17, 0, 0, 100, 0, 8});
  // The last word is the length of the text in the next record: 4 of the 16 characters give TEXT,
  // and the rest must not come through.
  bytes += Words({6, 17, 5, 6, 60, 0, 90, 4}) + "TEXT and the res";
  bytes += Words({8, 0, 7, 8, 50, 28, 0, 3});
  enter(7, "ONE", 1);
  bytes += Words({5, 17, 0, 0, 0, 100, 12});
  enter(9, "NOTHING", 1);
  return bytes + Words({4});
}

std::string Bytes(std::initializer_list<int> bytes) {
  std::string record(16, '\0');
  size_t offset = 0;
  for (const int byte : bytes) PutByte(record, offset++, byte);
  return record;
}

std::string Pcb4Library() {
  std::string bytes(401 * 16, '\0');
  PutShortText(bytes, 2, 13, "PCB 4 LIBRARY");
  // An entry takes two records, the name in the first, the count and the first record's number in
  // the second.
  PutShortText(bytes, 16 + 2, 13, "DIP8");
  PutWord(bytes, 32 + 2, 6);
  PutWord(bytes, 32 + 4, 401);
  // Byte 0 is the layer, byte 1 the kind. The 5 has the bits of two quadrants that don't touch,
  // hence two pieces. The width is a single byte that has to be read as unsigned for 200 to stay
  // 200.
  bytes += Bytes({7, 1, 10, 0, 20, 0, 30, 0, 5, 200});               // an arc in two pieces
  bytes += Bytes({13, 3, 10, 0, 20, 0, 60, 0, 40, 0, 30, 0, 3, 6});  // a pad
  std::string name(16, '\0');
  PutShortText(name, 2, 8, "12");
  bytes += name;
  bytes += Bytes({14, 5, 0, 0, 0, 0, 1, 0, 1, 0, 8});  // a layer that doesn't exist
  bytes += Bytes({11, 5, 0, 0, 0, 0, 100, 0, 0, 0, 8});
  bytes += Bytes({7, 6, 1, 0, 2, 0, 60, 0, 0, 0x21});
  PutShortText(name, 2, 13, "DIP");
  bytes += name;
  return bytes + Bytes({0, 8, 1, 0, 2, 0, 50, 0, 0, 0, 28, 0});
}

struct LibraryConversion : testing::Test {
  void SetUp() override {
    StartScreen();
    OpenLibraries.clear();
  }
  void TearDown() override { OpenLibraries.clear(); }

  // Opens an old library as a user does who wants it converted.
  ComponentLibrary* Open(const std::string& bytes) {
    WriteWholeFile(TestPath("old.lib"), bytes);
    // The dialogs come up inside OpenLibrary, so the answers are queued before it. The first name
    // typed leads back to the source and is refused even after a yes; the second is taken.
    ScriptDialog("YES_NO", ButtonYes);
    ScriptDialog("GET_SAVE_AS_FILENAME", [](Dialog& dialog) {
      dialog.Type(100, TestPath("old"));
      dialog.Click(ButtonOk);
    });
    ScriptDialog("YES_NO_CANCEL", ButtonYes);
    ScriptDialog("OK_STOP", ButtonOk);  // not over the old one
    ScriptDialog("GET_SAVE_AS_FILENAME", [](Dialog& dialog) {
      dialog.Type(100, TestPath("new"));
      dialog.Click(ButtonOk);
    });
    ComponentLibrary* library = OpenLibrary(TestPath("old.lib"));
    EXPECT_EQ(ReadBytes(TestPath("old.lib")), bytes);
    return library;
  }
  TestBoard board;
};

TEST_F(LibraryConversion, Format10) {
  ComponentLibrary* library = Open(Format10Library());
  ASSERT_TRUE(library);
  EXPECT_EQ(library->FileName, TestPath("new.LIB"));
  EXPECT_EQ(library->Image.NameOf(1), "ALL KINDS");
  EXPECT_EQ(library->Image.NameOf(2), "ONE");
  // NOTHING holds just a record of an unknown kind, so it gets no place in the new library.
  EXPECT_FALSE(library->Image.IsUsed(3));
  const std::optional<PatternLists> all = LoadLibraryPattern("ALL KINDS");
  ASSERT_TRUE(all && all->Arcs && all->Fills && all->Pads && all->Tracks && all->Strings && all->Vias);
  EXPECT_EQ(all->Arcs->Y, -Mil(20));
  EXPECT_EQ(all->Arcs->EndAngle, 360);
  EXPECT_EQ(all->Fills->Y2, Mil(40));
  EXPECT_EQ(all->Pads->Name, "A1");
  EXPECT_EQ(all->Pads->BottomSizeY, Mil(40));
  EXPECT_EQ(all->Pads->PlaneConnection, 2);
  EXPECT_EQ(all->Tracks->Width, Mil(8));
  EXPECT_EQ(all->Pads->HoleSize, Mil(30));
  EXPECT_EQ(all->Strings->Text, "TEXT");
  EXPECT_EQ(all->Strings->Height, Mil(60));
  EXPECT_EQ(all->Strings->Rotation, 90);
  EXPECT_EQ(all->Vias->HoleSize, Mil(28));
  EXPECT_EQ(all->Vias->DrillPair, 3);
}

TEST_F(LibraryConversion, Pcb4) {
  ComponentLibrary* library = Open(Pcb4Library());
  ASSERT_TRUE(library);
  // Six went in and six come out, but not the same ones: the arc counts twice and the track on
  // layer 14 is dropped.
  EXPECT_EQ(library->Image.PrimitiveCountOf(1), 6);
  const std::optional<PatternLists> dip = LoadLibraryPattern("DIP8");
  ASSERT_TRUE(dip && dip->Arcs && dip->Pads && dip->Tracks && dip->Strings && dip->Vias);
  EXPECT_EQ(CountList(dip->Arcs), 2);
  EXPECT_EQ(dip->Arcs->StartAngle, 180);
  EXPECT_EQ(dip->Arcs->Width, Mil(200));
  EXPECT_EQ(dip->Pads->Layer, MultiLayer);
  EXPECT_EQ(dip->Pads->TopSizeY, Mil(60)) << "an octagon is as high as wide";
  EXPECT_EQ(dip->Pads->MidShape, OctagonalShape);
  EXPECT_EQ(dip->Pads->PlaneConnection, 3);
  EXPECT_EQ(CountList(dip->Tracks), 1);
  EXPECT_EQ(dip->Tracks->Layer, 29);
  EXPECT_EQ(dip->Strings->Rotation, 270);
  EXPECT_TRUE(dip->Strings->Mirrored);
  EXPECT_EQ(dip->Vias->Diameter, Mil(50));
}

TEST_F(LibraryConversion, NamesThatBecomeAlikeHideNoPattern) {
  std::string bytes(401 * 16, '\0');
  PutShortText(bytes, 2, 13, "PCB 4 LIBRARY");
  size_t entry = 16;
  // Names of 13 characters come out with 12, which makes both resistors RESISTOR-0.2, so the
  // second gets an underscore. Names that differ in case stay apart. All four entries share the
  // one track in record 401.
  for (const char* name : {"RESISTOR-0.25", "RESISTOR-0.24", "dip8", "DIP8"}) {
    PutShortText(bytes, entry + 2, 13, name);
    PutWord(bytes, entry + 16 + 2, 1);
    PutWord(bytes, entry + 16 + 4, 401);
    entry += 32;
  }
  ComponentLibrary* library = Open(bytes + Bytes({11, 5, 0, 0, 0, 0, 100, 0, 0, 0, 8}));
  ASSERT_TRUE(library);
  std::string names;
  for (int i = 1; library->Image.IsUsed(i); ++i) names += library->Image.NameOf(i) + ' ';
  EXPECT_EQ(names, "RESISTOR-0.2 RESISTOR-0_2 dip8 DIP8 ");
}

TEST_F(LibraryConversion, APatternThatIsCutOffCostsNoOther) {
  // The cut falls right behind the nine records of ALL KINDS, so the patterns at 510 and 511 begin
  // past the end. One message names both.
  WriteWholeFile(TestPath("old.lib"), Format10Library().substr(0, (501 + 9) * 16));
  ScriptDialog("OK_STOP", [](Dialog& dialog) {
    EXPECT_EQ(dialog.GetText(101), "File Corruption Error\r" + TestPath("old.lib") + "\rONE, NOTHING");
    dialog.Click(ButtonOk);
  });
  EXPECT_TRUE(ConvertLibraryFormat10(TestPath("old.lib"), TestPath("new.lib")));
  ComponentLibrary* library = OpenLibrary(TestPath("new.lib"));
  ASSERT_TRUE(library);
  EXPECT_EQ(library->Image.NameOf(1), "ALL KINDS");
}

}  // namespace
}  // namespace kdx
