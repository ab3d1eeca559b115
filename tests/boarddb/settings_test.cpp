// settings_test.cpp: whose settings blocks are read and changed, and what a damaged block becomes.
#include "boarddb/settings.h"

#include <gtest/gtest.h>

#include "support/boards.h"

namespace kdx {
namespace {

TEST(Settings, EveryBoardHasItsOwn) {
  // No board is alive yet, so this writes to the default blocks, from which the first TestBoard
  // below takes its copy.
  GetRouterSettings().TrackWidth = Mil(33);
  {
    TestBoard test;
    EXPECT_EQ(GetRouterSettings().TrackWidth, Mil(33)) << "copied from the default blocks";
    GetRouterSettings().TrackWidth = Mil(44);
    TestBoard second;
    EXPECT_EQ(GetRouterSettings().TrackWidth, Mil(44)) << "copied from the current board";
  }
  EXPECT_EQ(GetRouterSettings().TrackWidth, Mil(33));
  // The defaults outlive the test, so 33 must not stay in them for the tests that follow.
  SetDefaultSettingsValues();
  EXPECT_EQ(GetRouterSettings().TrackWidth, Mil(10));
}

TEST(Settings, ChoicesOutOfRangeTakeTheirFactoryValue) {
  TestBoard test;
  SettingsBlocks& blocks = GetSettingsBlocks();
  blocks = {};
  blocks.Output.SymbolKind = 7;
  blocks.Plotter.PlotLayerPens[3] = 9;
  // Four decimals are a permitted choice and are kept; GerberScale is then brought into line with
  // them, hence the 10 expected below.
  blocks.Photoplot.GerberDecimals = 4;
  blocks.PolygonPour.TrackWidth = blocks.PolygonPour.Layer = 0;
  blocks.Router.LayerDirection[16] = 4;
  CheckSettingsBlocks();
  SettingsBlocks expected;
  expected.Photoplot.GerberDecimals = 4;
  expected.Photoplot.GerberScale = 10;
  expected.Plotter.PlotLayerPens[3] = 0;
  EXPECT_TRUE(blocks == expected);
  // NAN compares false with everything, so a check that only asks for too small or too large would
  // let it through.
  blocks.Router.RouteGrid = NAN;
  CheckSettingsBlocks();
  EXPECT_EQ(blocks.Router.RouteGrid, 10);
}

}  // namespace
}  // namespace kdx
