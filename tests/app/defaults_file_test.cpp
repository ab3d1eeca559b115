// defaults_file_test.cpp: what the user set comes back at the next start, whatever state the file is in.
#include "app/defaults_file.h"

#include <gtest/gtest.h>

#include "app/file_commands.h"
#include "common/file_names.h"
#include "edit/setting_popups.h"
#include "files/libraries.h"
#include "platform/dialog.h"
#include "support/editing.h"
#include "support/files.h"
#include "view/layer_colours.h"

namespace kdx {
namespace {

struct Defaults : Editing {
  void SetUp() override {
    setenv("XDG_CONFIG_HOME", TestPath("config").c_str(), 1);
    Editing::SetUp();
  }
  void TearDown() override {
    Editing::TearDown();
    unsetenv("XDG_CONFIG_HOME");
  }
  // Reads a file of these lines, after the version line.
  static void Read(const std::string& lines, const std::string& version = "Version 2.5.4") {
    ASSERT_TRUE(WriteWholeFile(GetIniFileName(), "DEFAULT FILE " + version + "\r\n" + lines));
    ReadDefaultsFile();
  }
};

TEST_F(Defaults, EverythingComesBackAtTheNextStart) {
  OptionsRecord& o = *Options;
  o.CurrentTrackWidth = Mil(17);
  o.CsvEditorName = "表格 calc";
  o.LibraryDirectory = "/parts";
  o.ArraySpacingX = 1234.5;
  o.DisplayModeVias = DisplayHidden;
  o.CommentTextDefaults.Height = Mil(33);
  o.PadsLoaderLayers[30] = 4;
  SetLayerColour(TopLayer, 0x123456);
  CustomColours[35] = 0xABCDEF;
  SettingsBlocks& blocks = GetSettingsBlocks();
  blocks.Router.RouteGrid = 83333.33;
  blocks.Router.PassMitre = true;
  blocks.Plotter.PlotterPens[8] = {7, Mil(20)};
  blocks.Photoplot.GerberDecimals = 5;
  blocks.Photoplot.GerberScale = 100;
  blocks.ShapeRouter.LayerCosts[16] = 9;
  blocks.Placement.BypassNet2 = "VCC GND";
  ShowToolBox(false);
  SetFramePlace({10, 20, 600, 500});
  const OptionsRecord wanted = o;
  const SettingsBlocks wantedBlocks = blocks;
  WriteDefaultsFile();
  const std::string written = ReadBytes(GetIniFileName());

  *Options = {};
  blocks = {};
  SetLayerColour(TopLayer, 0);
  CustomColours[35] = 0;
  ShowToolBox(true);
  ReadDefaultsFile();
  EXPECT_EQ(GetLayerColour(TopLayer), 0x123456u);
  EXPECT_EQ(CustomColours[35], 0xABCDEFu);
  EXPECT_FALSE(IsToolBoxShown());
  EXPECT_EQ(o.CsvEditorName, wanted.CsvEditorName);
  EXPECT_EQ(o.CommentTextDefaults, wanted.CommentTextDefaults);
  EXPECT_TRUE(blocks == wantedBlocks);
  WriteDefaultsFile();
  EXPECT_TRUE(ReadBytes(GetIniFileName()) == written) << "every value of the file has been read";
  ShowToolBox(true);
}

TEST_F(Defaults, LinesAreReadInEveryForm) {
  struct {
    const char* lines;
    const char* version;
    std::function<double()> value;
    double wanted;
  } const cases[] = {
      {"[Track Width]\r\n12\r\n", "Version 1.12", [] { return Options->CurrentTrackWidth; }, Mil(12)},
      {"[Track Width]\n 12 \n", "Version 2.5.4", [] { return Options->CurrentTrackWidth; }, 12},
      {"[Track Width] \n99\n", "Version 2.5.4", [] { return Options->CurrentTrackWidth; }, 12},
      {"[Arc Clear]\n-5\n", "Version 2.5.4", [] { return GetDesignRuleSettings().ArcClearance; }, 0},
      {"[Arc Clear]\n10010000\n", "Version 2.5.4", [] { return GetDesignRuleSettings().ArcClearance; }, Mil(5)},
      {"[Display Mode]\n0 1 2 0 1 2\n", "Version 2.5.4", [] { return Options->DisplayModePolygons; }, DisplayDraft},
      {"[Route Passes]\n1 1 1\n", "Version 2.5.4", [] { return GetRouterSettings().PassMaze; }, true},
      {"[Plot Layers]\n1", "Version 2.5.4", [] { return GetOutputSettings().PlotLayers[1]; }, true},
      {"[Shape_Based Pin Setback]\n1 -25000000\n", "Version 2.5.4", [] { return GetShapeRouterSettings().PinSetback; },
       Mil(1000)},
      {"[Route Grid]\n 2.00000000000000E+0001\n", "Version 1.02", [] { return GetRouterSettings().RouteGrid; },
       Mil(20)},
  };
  for (const auto& c : cases) {
    Read(c.lines, c.version);
    EXPECT_EQ(c.value(), c.wanted) << c.lines;
  }
}

TEST_F(Defaults, WhatIsGoodInADamagedFileCountsAndTheUserIsToldOnce) {
  Options->CurrentViaSize = Mil(50);
  ScriptDialog("OK_STOP", ButtonOk);
  Read("[Via Size]\nlarge\n[Font]\n[Auto Via]\n0\n[Place Track Mode]\n77\n[Rotation Step Size]\n");
  EXPECT_EQ(TakeUnusedScripts(), std::vector<std::string>{});
  EXPECT_EQ(Options->CurrentViaSize, Mil(50));
  EXPECT_EQ(Options->CurrentFont, 1);
  EXPECT_EQ(Options->CornerMode, 3);
  EXPECT_FALSE(Options->AutoVia);
}

TEST_F(Defaults, OpenBoardsComeBackInTheirPlaces) {
  const std::string first = TestPath("a.1.PCB"), second = TestPath("b.PCB");
  for (const std::string& name : {first, second}) ASSERT_TRUE(WriteWholeFile(name, ReadBytes(examplePath)));
  OpenBoardFile(first, {30, 20, 500, 300});
  OpenBoardFile(second);
  WriteDefaultsFile();
  CloseAllCommand();
  Settle();
  ASSERT_TRUE(OpenBoardList.empty());
  DeleteFileIfExists(second);
  ReadDefaultsFile();
  ASSERT_EQ(OpenBoardList.size(), 1u) << "neither the lost board nor the new one that was never saved";
  EXPECT_EQ(GetBoardFileName(), first);
  EXPECT_EQ(BoardWindow::Active()->GetPlace().x, 30);
}

TEST_F(Defaults, LibrariesAreOpenedAgain) {
  for (const char* name : {"a.lib", "b.lib"}) {
    WriteWholeFile(TestPath(name), LibraryImage().Bytes());
    OpenLibrary(TestPath(name));
  }
  WriteDefaultsFile();
  std::string file = ReadBytes(GetIniFileName());
  const std::string list = "[Recent Library List]\r\n2\r\n" + TestPath("a.lib") + "\r\n" + TestPath("b.lib") + "\r\n[";
  ASSERT_NE(file.find(list), file.npos);
  OpenLibraries.clear();
  ReadDefaultsFile();
  ASSERT_EQ(OpenLibraries.size(), 2u);
  EXPECT_EQ(OpenLibraries.front().FileName, TestPath("b.lib")) << "in the same order as before";

  OpenLibraries.clear();
  file.replace(file.find(list) + 23, 1, "2000000000");
  WriteWholeFile(GetIniFileName(), file);
  ScriptDialog("OK_STOP", ButtonOk);  // damaged
  ReadDefaultsFile();
  EXPECT_EQ(OpenLibraries.size(), 2u);
  OpenLibraries.clear();
}

}  // namespace
}  // namespace kdx
