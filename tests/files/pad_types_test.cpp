// pad_types_test.cpp: the table of pad types and its files.
#include "files/pad_types.h"

#include <gtest/gtest.h>

#include <filesystem>

#include "boarddb/templates.h"
#include "common/options.h"
#include "common/units.h"
#include "platform/dialog.h"
#include "support/files.h"
#include "support/screen.h"

namespace kdx {
namespace {

// Reads pad type files in their several forms, saves and merges them, and checks what damaged ones
// leave behind. Load puts a text through a file into the shared PadTypeTable, and Describe turns a
// type into one line for comparison. Table, options and pad defaults are global, so TearDown
// resets them for the next test.
struct PadTypes : testing::Test {
  void SetUp() override { StartScreen(); }
  void TearDown() override {
    PadTypeTable.clear();
    ApplyCurrentPadType();
    *Options = {};
    PadDefaults = Pad();
  }
  static void Load(const std::string& text) {
    WriteWholeFile(TestPath("a.PAD"), text);
    LoadPadTypeFile(TestPath("a.PAD"));
  }
  // "NAME top x,y/shape … hole", sizes in mil.
  static std::string Describe(const PadType& t) {
    const auto group = [](Length x, Length y, int shape) {
      // The division leaves whole mils, so smaller differences don't show in the description.
      return " " + std::to_string(x / Mil(1)) + "," + std::to_string(y / Mil(1)) + "/" + std::to_string(shape);
    };
    return t.Name + group(t.TopSizeX, t.TopSizeY, t.TopShape) + group(t.MidSizeX, t.MidSizeY, t.MidShape) +
           group(t.BottomSizeX, t.BottomSizeY, t.BottomShape) + " hole " + std::to_string(t.HoleSize / Mil(1)) +
           (t.ThroughHole == 1 ? "" : " smd");
  }
};

TEST_F(PadTypes, EveryFormIsRead) {
  const struct {
    const char* text;
    const char* expected;
  } cases[] = {
      {"PADTYPEFILE\r\nround60\r\n1 1 60 60 35\r\n", "ROUND60 60,60/1 60,60/1 60,60/1 hole 35"},
      {"PADTYPEFILE 2.0\nA\n2 0 600000 1000000 0\n", "A 60,100/2 60,100/2 60,100/2 hole 0 smd"},
      {"PADTYPEFILE 3.0\r\n\r\nB\r\n     1   600000   610000     2   620000   630000     3   640000   650000     1   "
       "350000\r\n",
       "B 60,61/1 62,63/2 64,65/3 hole 35"},
      {"PADMACROFILE\r\nX\r\n9 1 60 100 35\r\nC\r\n4 1 60 100 35\r\n", "C 60,100/1 60,100/1 60,100/1 hole 35"},
      {"PADMACROFILE\r\nD\r\n3 1 60 100 35\r\n", "D 60,60/3 60,60/3 60,60/3 hole 35"},
  };
  for (const auto& [text, expected] : cases) {
    Load(text);
    ASSERT_EQ(PadTypeTable.size(), 1u) << text;
    EXPECT_EQ(Describe(PadTypeTable[0]), expected);
    EXPECT_EQ(Options->CurrentPadTypeName, PadTypeTable[0].Name);
    PadType placed = GetCurrentPadType();  // as the next pad will be
    // The name is copied over because only shapes, sizes and hole are compared here.
    placed.Name = PadTypeTable[0].Name;
    EXPECT_EQ(Describe(placed), expected);
  }
}

TEST_F(PadTypes, WhatIsSavedComesBack) {
  Load("PADTYPEFILE\nA\n1 1 60 60 35\nA\n3 0 50 50 0\n");
  // Nine digits fill a size column of the 3.0 text above completely, so the neighbouring numbers
  // must still be kept apart. Describe would round the odd units away, hence the exact check
  // further down.
  PadTypeTable[0].TopSizeX = 123'456'789;
  PadTypeTable[0].HoleSize = 999'990'000;
  std::string before;
  for (const PadType& type : PadTypeTable) before += Describe(type) + "\n";
  ASSERT_TRUE(SavePadTypeFile(TestPath("b.PAD")));
  LoadPadTypeFile(TestPath("b.PAD"));
  std::string after;
  for (const PadType& type : PadTypeTable) after += Describe(type) + "\n";
  EXPECT_EQ(after, before);
  EXPECT_EQ(PadTypeTable[0].TopSizeX, 123'456'789);
  std::filesystem::create_symlink("b.PAD", TestPath("own.PAD"));
  // The target doesn't exist, and saving has to succeed without creating it, while the link to
  // b.PAD is written and stays a link.
  std::filesystem::create_symlink("profile", TestPath("sent.PAD"));  // as it came with a board
  EXPECT_TRUE(SavePadTypeFile(TestPath("own.PAD")) && SavePadTypeFile(TestPath("sent.PAD")));
  EXPECT_TRUE(std::filesystem::is_symlink(TestPath("own.PAD")));
  EXPECT_FALSE(std::filesystem::exists(TestPath("profile")));
  SelectPadTypeByName("A");
  // CurrentPadType counts from 1, so 2 is the table's element 1, the one with shape 3.
  EXPECT_EQ(CurrentPadType, 2) << "the later one of a name";
  Options->TabPopsDialog = false;
  EXPECT_EQ(GetCurrentPadType().TopShape, 3);
  Options->TabPopsDialog = true;
  EXPECT_EQ(GetCurrentPadType().Name, "Global Pad");

  MergePadType(TestPath("b.PAD"), "A");
  // The file has two types called A, but merging adds a single one: 2 + 1 = 3.
  EXPECT_EQ(PadTypeTable.size(), 3u);
  ScriptDialog("OK_STOP", ButtonOk);
  MergePadType(TestPath("b.PAD"), "NONE");
  EXPECT_EQ(PadTypeTable.size(), 3u);
}

TEST_F(PadTypes, DamageCostsWhatFollowsIt) {
  Load("PADTYPEFILE\nA\n1 1 60 60 35\n");
  ScriptDialog("OK_STOP", ButtonOk);
  Load("something else");
  // A file with an unknown first line leaves the table as it was.
  EXPECT_EQ(PadTypeTable.size(), 1u);
  std::string said;
  for (const char* damaged : {"B\n1 1 60", "B", "B\n1 1 60 x 35\nC\n1 1 60 60 35\n"}) {
    ScriptDialog("OK_STOP", [&](Dialog& dialog) {
      said = dialog.GetText(101);
      dialog.Click(ButtonOk);
    });
    Load(std::string("PADTYPEFILE\nA\n1 1 60 60 35\n") + damaged);
    EXPECT_EQ(PadTypeTable.size(), 1u) << damaged;
    EXPECT_NE(said.find(".PAD"), said.npos) << damaged;
  }
  EXPECT_TRUE(said.ends_with(".PAD\rLine 5")) << said;
  std::string many = "PADTYPEFILE\n";
  for (int i = 0; i < 250; ++i) many += "T" + std::to_string(i) + "\n1 1 60 60 35\n";
  ScriptDialog("OK_STOP", ButtonOk);
  Load(many);
  // The table holds 200 types; the other 50 are given up with a message.
  EXPECT_EQ(PadTypeTable.size(), 200u);
}

}  // namespace
}  // namespace kdx
