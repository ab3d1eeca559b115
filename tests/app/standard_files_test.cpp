// standard_files_test.cpp: what a newcomer finds at the first start.
#include "app/standard_files.h"

#include <gtest/gtest.h>

#include <filesystem>

#include "boarddb/flags.h"
#include "boarddb/pad.h"
#include "boarddb/transform.h"
#include "common/info_lists.h"
#include "common/options.h"
#include "files/component_building.h"
#include "files/libraries.h"
#include "files/pad_types.h"
#include "netlist/clearance_check.h"
#include "support/boards.h"
#include "support/files.h"
#include "support/screen.h"

namespace kdx {
namespace {

TEST(StandardFiles, ANewcomerHasPatternsAndKeepsWhatHeChanges) {
  StartScreen();
  OpenStandardFiles();
  ASSERT_EQ(OpenLibraries.size(), 1u);
  ComponentLibrary* library = &OpenLibraries.front();
  EXPECT_EQ(library->FileName, TestPath("config/kdx/KDX.LIB"));
  ListLibraryPatterns(library);
  EXPECT_GT(GetInfoLineCount(), 100);
  TestBoard board;
  for (int i = GetInfoLineCount(); i > 0; --i) {
    const std::string name = GetInfoLine(i);
    const std::optional<PatternLists> pattern = LoadLibraryPattern(name);
    ASSERT_TRUE(pattern && pattern->Pads) << name;
  }
  const std::optional<PatternLists> dip = LoadLibraryPattern("DIP14");
  EXPECT_EQ(CountList(dip->Pads), 14);
  EXPECT_EQ(dip->Pads->Name, "14");
  EXPECT_EQ(dip->Pads->X, Mil(300));
  EXPECT_EQ(dip->Pads->Y, 0);

  EXPECT_GT(PadTypeTable.size(), 20u);
  EXPECT_EQ(Options->CurrentPadTypeName, "ROUND50");

  DeleteLibraryPattern(library, "DIP14");
  OpenLibraries.clear();
  OpenStandardFiles();
  EXPECT_TRUE(LoadLibraryPattern("DIP16"));
  EXPECT_FALSE(LoadLibraryPattern("DIP14"));

  // Somebody else's, where the program was started, is none of it.
  const std::filesystem::path start = std::filesystem::current_path();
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

TEST(StandardFiles, PatternsKeepTheRulesOfANewBoard) {
  StartScreen();
  OpenStandardFiles();
  ListLibraryPatterns(&OpenLibraries.front());
  for (int i = GetInfoLineCount(); i > 0; --i) {
    const std::string name = GetInfoLine(i);
    TestBoard board;
    GetDesignRuleSettings() = {};
    Component* const part = MakeComponent(name, "X1", "", *LoadLibraryPattern(name));
    MoveComponentTo(part, Mil(5000), Mil(5000));
    AddComponent(part);
    CheckAllClearances();
    for (const Pad* pad = part->Pads; pad; pad = NextPad(pad)) {
      EXPECT_FALSE(IsPrimitiveInError(pad)) << name << '-' << pad->Name;
      const Length copper = std::min(GetPadSizeX(pad), GetPadSizeY(pad));
      const bool isPlated = pad->HoleSize > 0 && copper > pad->HoleSize;
      EXPECT_TRUE(!isPlated || copper - pad->HoleSize >= Mil(11)) << name << '-' << pad->Name << ": a thin ring";
    }
  }
  OpenLibraries.clear();
  PadTypeTable.clear();
  ApplyCurrentPadType();
  *Options = {};
}

}  // namespace
}  // namespace kdx
