// standard_files_test.cpp: what a newcomer finds at the first start.
#include "app/standard_files.h"

#include <gtest/gtest.h>

#include <filesystem>

#include "common/info_lists.h"
#include "common/options.h"
#include "files/libraries.h"
#include "files/pad_types.h"
#include "support/boards.h"
#include "support/files.h"
#include "support/screen.h"

namespace kdx {
namespace {

// Starts with an empty configuration and checks that the standard library and pad types are put in
// place, that the patterns listed can be loaded, and that a later start keeps the user's changes.
// Clearing OpenLibraries before calling OpenStandardFiles again stands for a new start of the
// program.
TEST(StandardFiles, ANewcomerHasPatternsAndKeepsWhatHeChanges) {
  StartScreen();
  OpenStandardFiles();
  ASSERT_EQ(OpenLibraries.size(), 1u);
  ComponentLibrary* library = &OpenLibraries.front();
  EXPECT_EQ(library->FileName, TestPath("config/kdx/KDX.LIB"));
  ListLibraryPatterns(library);
  EXPECT_GT(GetInfoLineCount(), 100);
  TestBoard board;
  // Info lines count from 1 up to and including the line count.
  for (int i = GetInfoLineCount(); i > 0; --i) {
    const std::string name = GetInfoLine(i);
    const std::optional<PatternLists> pattern = LoadLibraryPattern(name);
    ASSERT_TRUE(pattern && pattern->Pads) << name;
  }
  const std::optional<PatternLists> dip = LoadLibraryPattern("DIP14");
  EXPECT_EQ(CountList(dip->Pads), 14);
  // The list begins with the last pin: pad 14, opposite pin 1 across 300 mil.
  EXPECT_EQ(dip->Pads->Name, "14");
  EXPECT_EQ(dip->Pads->X, Mil(300));
  EXPECT_EQ(dip->Pads->Y, 0);

  EXPECT_GT(PadTypeTable.size(), 20u);
  EXPECT_EQ(Options->CurrentPadTypeName, "ROUND50");

  // The deletion must outlast the restart; a fresh copy of the standard library would bring DIP14
  // back.
  DeleteLibraryPattern(library, "DIP14");
  OpenLibraries.clear();
  OpenStandardFiles();
  EXPECT_TRUE(LoadLibraryPattern("DIP16"));
  EXPECT_FALSE(LoadLibraryPattern("DIP14"));

  // Somebody else's, where the program was started, is none of it.
  const std::filesystem::path start = std::filesystem::current_path();
  // A KDX.LIB in the working directory must not be preferred to the configured one.
  std::filesystem::current_path(TestPath());
  WriteWholeFile("KDX.LIB", ReadBytes(TestPath("config/kdx/KDX.LIB")));
  OpenLibraries.clear();
  OpenStandardFiles();
  EXPECT_EQ(OpenLibraries.front().FileName, TestPath("config/kdx/KDX.LIB"));
  std::filesystem::current_path(start);
  OpenLibraries.clear();
  PadTypeTable.clear();
  ApplyCurrentPadType();
  *Options = {};
}

}  // namespace
}  // namespace kdx
