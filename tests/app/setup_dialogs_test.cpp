// setup_dialogs_test.cpp: the set-up dialogs and the lists of the info menu, opened by their commands.
#include <gtest/gtest.h>

#include "app/memory_monitor.h"
#include "boarddb/flags.h"
#include "common/file_viewer.h"
#include "common/program_dialog.h"
#include "netlist/clearance_check.h"
#include "support/editing.h"
#include "support/files.h"
#include "view/draw_state.h"
#include "view/layer_colours.h"
#include "view/location.h"

namespace kdx {
namespace {

// Opens dialogs by command number, types and clicks in them as a user would, and checks the
// settings, the board or the shown texts afterwards. Answer queues the script, starts the command,
// lets it settle and then insists that no script is left over, so a dialog that did not open fails
// the test. Expectations inside a script see the dialog while it is open, those after it see what
// was stored. Options and several other settings are global, which is why some tests put values
// back at their end.
struct SetupDialogs : Editing {
  // Opens a dialog by its command; what the command asks for afterwards is scripted before.
  void Answer(int command, std::string_view dialog, DialogScript script) {
    // The script has to be queued before the command starts, because the dialog is answered while
    // the command runs.
    ScriptDialog(dialog, std::move(script));
    EXPECT_TRUE(StartCommand(command));
    Settle();
    // An empty list also covers follow-up dialogs that a test queued before calling Answer.
    EXPECT_EQ(TakeUnusedScripts(), std::vector<std::string>{});
  }
};

TEST_F(SetupDialogs, OptionsKeepTheirLimitsAndCancelChangesNothing) {
  Answer(498, "SETUP_OPTIONS", [](Dialog& dialog) {
    dialog.Type(202, "25");
    dialog.Type(204, "a.b.eco");
    // A negative interval is refused and leaves the dialog open, so the script can correct it to
    // 0, which is allowed.
    dialog.Type(201, "-3");
    dialog.Click(ButtonOk);
    EXPECT_TRUE(dialog.IsOpen());
    dialog.Type(201, "0");
    EXPECT_FALSE(dialog.IsChecked(122)) << "what nobody sees is not selected";
    dialog.Click(122);
    dialog.Choose(132, 1);
    dialog.Click(ButtonOk);
  });
  // 25 was typed, but no more than 10 is kept; unlike the negative interval, this does not hold
  // the dialog open.
  EXPECT_EQ(Options->AutoBackupSlots, 10);
  EXPECT_EQ(Options->AutoBackupInterval, 0);
  EXPECT_EQ(Options->CrosshairStyle, CrosshairDiagonal);
  EXPECT_EQ(GetEcoFileName(), "a.b.eco");
  // Box 122 is the reverse of this setting: it started unchecked, and checking it turned
  // RegionVisibleOnly off.
  EXPECT_FALSE(RegionVisibleOnly);
  // This is a copy, so the comparison below is with the values from before the second dialog.
  const OptionsRecord before = *Options;
  Answer(498, "SETUP_OPTIONS", [](Dialog& dialog) {
    EXPECT_TRUE(dialog.IsChecked(122));
    // Both clicks change something in the dialog, and Cancel has to drop both.
    dialog.Click(122);
    dialog.Click(108);
    dialog.Click(ButtonCancel);
  });
  EXPECT_EQ(Options->AutoVia, before.AutoVia);
  EXPECT_FALSE(RegionVisibleOnly);
  // The first dialog turned this off; it is turned on again for whatever runs next.
  RegionVisibleOnly = true;
}

TEST_F(SetupDialogs, WhatIsConfirmedAsItStandsIsNoChangeOfTheBoard) {
  const std::pair<int, const char*> dialogs[] = {
      {254, "SETUP_BACKPLANE"}, {296, "MEMORY_MONITOR_SETUP"}, {492, "SETUP_COMP_TEXT"},
      {493, "SETUP_COMP_TEXT"}, {494, "SETUP_DESIGN_RULES"},   {495, "SETUP_DIRECTORIES"},
      {496, "SETUP_DISPLAY"},   {497, "SETUP_LAYERS"},         {498, "SETUP_OPTIONS"}};
  // Both units are tried, since a length that is shown as text and read back must not come out
  // different through rounding in either of them.
  for (const bool inMil : {true, false}) {
    // Command 517 switches the unit over, so it is started only when the other unit is showing.
    if (IsDisplayImperial() != inMil) StartCommand(517);
    for (const auto& [command, dialog] : dialogs) {
      // Cleared before each dialog, so that a change made by one is not blamed on the next.
      CurrentBoard->Modified = false;
      Answer(command, dialog, [](Dialog& shown) { shown.Click(ButtonOk); });
      EXPECT_FALSE(IsBoardModified()) << dialog;
    }
  }
}

TEST_F(SetupDialogs, ThresholdsOfTheMemoryMonitorAreReadAsOtherNumbers) {
  Answer(296, "MEMORY_MONITOR_SETUP", [](Dialog& dialog) {
    // The blank after the number must not spoil it, and in the next field a decimal comma counts
    // as a point: 12,5 is read as 12.5.
    dialog.Type(101, "3000 ");
    dialog.Type(104, "12,5");
    dialog.Click(ButtonOk);
  });
  EXPECT_EQ(TheMemoryMonitor.MemoryThreshold, 3000);
  EXPECT_EQ(TheMemoryMonitor.ResourceThreshold, 12.5);
  // The monitor is a global object and would keep these thresholds after the test.
  TheMemoryMonitor = {};
}

TEST_F(SetupDialogs, ANewDefaultDirectoryIsThere) {
  // This directory does not exist, yet it must not stop the user from confirming a change to
  // another field.
  Options->LibraryDirectory = "/on/a/disk/that/is/gone";
  // Answers the refusal of the directory "none", which comes up while the set-up dialog is still
  // open.
  ScriptDialog("OK_STOP", ButtonOk);
  Answer(495, "SETUP_DIRECTORIES", [](Dialog& dialog) {
    dialog.Type(101, TestPath("none"));
    dialog.Click(ButtonOk);
    EXPECT_TRUE(dialog.IsOpen());
    dialog.Type(101, TestPath(""));
    dialog.Click(ButtonOk);
  });
  EXPECT_EQ(Options->PcbDirectory, TestPath(""));
  // The missing directory was not touched in the dialog and is kept as it was, neither refused nor
  // emptied.
  EXPECT_EQ(Options->LibraryDirectory, "/on/a/disk/that/is/gone");
  Options->PcbDirectory.clear();
  Options->LibraryDirectory.clear();
}

TEST_F(SetupDialogs, AnEcoLogElsewhereThanBesideTheBoardIsShownWhereItWillBe) {
  Answer(498, "SETUP_OPTIONS", [](Dialog& dialog) {
    // The first OK does not close the dialog, which gives the user a chance to see the corrected
    // place; the second OK accepts it.
    dialog.Type(204, "/elsewhere/changes.eco");
    dialog.Click(ButtonOk);
    EXPECT_TRUE(dialog.IsOpen());
    dialog.Click(ButtonOk);
  });
  // Only the last part of the typed name survives: /elsewhere/changes.eco becomes changes.eco in
  // the directory of the board.
  EXPECT_EQ(GetEcoFileName(), SplitFileName(GetBoardFileName()).directory + "changes.eco");
}

TEST_F(SetupDialogs, WhoeverTurnsTheCheckOnAgainIsOfferedOneOfTheBoard) {
  // The two pads belong to different nets and their centres are only 10 mil apart, so a check has
  // something to find.
  Pad* const pad = PlacePad(0, 0);
  PlaceNet("A", {pad});
  PlaceNet("B", {PlacePad(Mil(10), 0)});
  Options->LiveClearanceCheck = false;
  // The offer to check the board comes after OK, so its answer is queued first.
  ScriptDialog("YES_NO", ButtonYes);
  Answer(498, "SETUP_OPTIONS", [](Dialog& dialog) {
    dialog.Click(110);
    dialog.Click(ButtonOk);
  });
  // The pads were there before the option came on; the mark shows that existing copper was checked
  // too, not just later changes.
  EXPECT_TRUE(IsPrimitiveInError(pad));
}

TEST_F(SetupDialogs, OneButtonSetsEveryDisplayMode) {
  PlaceFill({Mil(100), Mil(100), Mil(900), Mil(900)});
  ZoomToArea(0, 0, Mil(1000), Mil(1000));
  // The point (300, 400) lies well inside the fill from 100 to 900 mil, so its pixel has the
  // layer's colour as long as the fill is drawn solid.
  const Pixel inside = WorldToScreenPoint(Mil(300), Mil(400));
  // Reads the canvas anew at each call, so the same expression serves before and after the dialog.
  const auto colour = [&] { return ViewCanvas().GetPixel(inside.x, inside.y); };
  EXPECT_EQ(colour(), GetLayerColour(TopLayer));
  Answer(496, "SETUP_DISPLAY", [](Dialog& dialog) {
    dialog.Click(802);
    dialog.Click(ButtonOk);
  });
  for (int mode : {Options->DisplayModeArcs, Options->DisplayModePads, Options->DisplayModePolygons})
    EXPECT_EQ(mode, DisplayDraft);
  EXPECT_NE(colour(), GetLayerColour(TopLayer)) << "drawn again";
}

TEST_F(SetupDialogs, APlaneOnAnInternalLayerHasNoHatch) {
  PlaceNet("GND", {PlacePad(0, 0), PlacePad(Mil(100), 0)});
  SetCurrentLayer(FirstPlaneLayer);
  // A reference, so the checks further down see what each dialog has written.
  PolygonPourSettings& pour = GetPolygonPourSettings();
  Answer(254, "SETUP_BACKPLANE", [](Dialog& dialog) {
    EXPECT_FALSE(dialog.IsChecked(110));
    // A grid of 0 is refused and the dialog stays open until a usable one is typed.
    dialog.Type(407, "0");
    dialog.Choose(172, "GND");
    dialog.Click(ButtonOk);
    EXPECT_TRUE(dialog.IsOpen());
    dialog.Type(407, "25");
    dialog.Click(ButtonOk);
  });
  EXPECT_EQ(pour.GridSize, Mil(25));
  EXPECT_EQ(pour.NetIndex, 1);
  EXPECT_TRUE(pour.ConnectToNet);
  EXPECT_TRUE(IsBoardModified());
  // AGND comes before GND in the alphabet. A pour that knew its net only by a position in a sorted
  // list would now show the wrong one.
  PlaceNet("AGND", {PlacePad(0, Mil(200)), PlacePad(Mil(100), Mil(200))});
  Answer(490, "SETUP_BACKPLANE", [](Dialog& dialog) {
    EXPECT_TRUE(dialog.IsChecked(110));
    // Box 110 follows the layer without being clicked: off for the top layer, on again for the
    // internal plane.
    dialog.Choose(301, "Top Layer");
    EXPECT_FALSE(dialog.IsChecked(110));
    dialog.Choose(301, "Internal Plane 1");
    EXPECT_TRUE(dialog.IsChecked(110));
    EXPECT_EQ(dialog.GetText(172), "GND") << "whatever nets have come since";
    dialog.Choose(172, "No Net");
    dialog.Click(ButtonOk);
    // Command 490 goes on after the dialog and waits for an outline, so an Escape is arranged to
    // end that wait.
    EscapeOnceWaiting();  // for the outline
  });
  EXPECT_EQ(pour.Layer, FirstPlaneLayer);
  // The plane has turned both hatch directions off, and the choice of "No Net" has undone the
  // connection made through the first dialog.
  EXPECT_FALSE(pour.HatchVertical || pour.HatchHorizontal || pour.ConnectToNet);
}

TEST_F(SetupDialogs, LengthsBeyondTheirRangeAreRefused) {
  PlaceNet("GND", {PlaceComponent(0, 0, 2)->Pads});
  GetPlacementSettings().GlobalPlacement = false;
  ScriptDialog("OK_STOP", ButtonOk);  // there is no outline to place anything in
  Answer(489, "SETUP_AUTOPLACE", [](Dialog& dialog) {
    // Half a mil is below the smallest grid and is refused, while 1 mil is just accepted.
    dialog.Type(101, "0.5");
    dialog.Click(500);
    EXPECT_TRUE(dialog.IsOpen());
    dialog.Type(101, "1");
    dialog.Type(601, "GMD");
    dialog.Click(500);
    EXPECT_TRUE(dialog.IsOpen()) << "no such net";
    dialog.Type(601, "GND");
    dialog.Click(500);
  });
  EXPECT_EQ(GetPlacementSettings().PlacementGrid, Mil(1));
  Options->LiveClearanceCheck = false;
  Answer(494, "SETUP_DESIGN_RULES", [](Dialog& dialog) {
    // A unit that is typed counts, whatever unit is on display.
    dialog.Type(105, "1 mm");
    // Each text fails for a reason of its own: below zero, beyond the upper limit, and a unit that
    // does not exist.
    for (const char* typed : {"-4", "1500", "0.2 mi"}) {
      dialog.Type(106, typed);
      dialog.Click(ButtonOk);
      EXPECT_TRUE(dialog.IsOpen()) << typed;
    }
    // Zero is within the range, unlike in the placement grid above.
    dialog.Type(106, "0");
    dialog.Click(ButtonOk);
  });
  EXPECT_EQ(GetDesignRuleSettings().TrackClearance, MmToUnits(1));
  EXPECT_EQ(GetDesignRuleSettings().ViaClearance, 0);
}

TEST_F(SetupDialogs, HidingTheCurrentLayerLeadsToTheNextOneInSight) {
  SetCurrentLayer(BottomLayer);
  Answer(497, "SETUP_LAYERS", [](Dialog& dialog) {
    dialog.Click(301);
    dialog.Click(101);
    // The colour dialog opens from the click on 235 while the layer dialog is still open, so its
    // script has to be queued inside this one, ahead of that click.
    ScriptDialog("COLOR_SELECT", [](Dialog& colours) {
      colours.Choose(101, 4);
      colours.Click(ButtonOk);
    });
    dialog.Click(235);
    dialog.Click(ButtonOk);
  });
  EXPECT_EQ(GetCurrentLayer(), TopLayer);
  EXPECT_EQ(GetLayerColour(BackgroundLayer), ColourTable[4]);
  // Sets the background to 0, so that the colour chosen here is not carried any further.
  SetLayerColour(BackgroundLayer, 0);
  Answer(497, "SETUP_LAYERS", [](Dialog& dialog) {
    // The same click as before, this time without 101, must still leave the top layer and the
    // multi layer visible.
    dialog.Click(301);
    dialog.Click(ButtonOk);
  });
  EXPECT_TRUE(IsLayerVisible(TopLayer) && IsLayerVisible(MultiLayer)) << "a board never vanishes altogether";
}

TEST_F(SetupDialogs, AnArrayTakesOnlyWhatCountsForItsForm) {
  Answer(505, "SETUP_REPEAT", [](Dialog& dialog) {
    // FieldsOf tells which fields are read as which kind of value. The form shown first takes two
    // lengths; after the click on 109 only the number in 108 counts.
    EXPECT_EQ(dialog.FieldsOf("length"), (std::vector<int>{103, 104}));
    EXPECT_EQ(dialog.FieldsOf("real"), std::vector<int>());
    dialog.Click(109);
    EXPECT_EQ(dialog.FieldsOf("length"), std::vector<int>());
    EXPECT_EQ(dialog.FieldsOf("real"), std::vector<int>{108});
    dialog.Click(ButtonCancel);
  });
}

// On a board in millimetres a number without a unit is one, also where mils are shown.
TEST_F(SetupDialogs, NumbersWithoutAUnitAreInTheUnitOfTheBoard) {
  SetDisplayImperial(false);
  // Once the array dialog is confirmed the command finds nothing to repeat and says so; that
  // message is answered here in advance.
  ScriptDialog("OK_STOP", [](Dialog& dialog) {
    EXPECT_TRUE(dialog.GetText(101).starts_with("The Clipboard Is Empty"));
    dialog.Click(ButtonOk);
  });
  Answer(505, "SETUP_REPEAT", [](Dialog& dialog) {
    // 25.4mm is 1000 mil, and the 0.508mm further down is 20 mil.
    EXPECT_EQ(dialog.GetText(103), "25.4mm");
    dialog.Type(103, "10");
    dialog.Click(ButtonOk);
  });
  // One unit of tolerance allows for rounding a metric length to whole units.
  EXPECT_NEAR(Options->ArraySpacingX, MmToUnits(10), 1);
  Answer(471, "ENTER_UNIT", [](Dialog& dialog) {
    EXPECT_EQ(dialog.GetText(101), "0.508mm");
    dialog.Type(101, "1");
    dialog.Click(ButtonOk);
  });
  EXPECT_NEAR(GetVisibleGrid1(), MmToUnits(1), 1);
}

TEST_F(SetupDialogs, SelectedPinsAreListedAndKept) {
  // With nothing selected the command ends in this message and asks for no file.
  ScriptDialog("OK_STOP", ButtonOk);
  StartCommand(143);  // nothing is selected
  // Names the four pins 1 to 4, so the order in the list can be told from the names.
  int pin = 0;
  ForEachPadInList(
      [&](Pad* pad) {
        SetPadName(pad, std::to_string(++pin));
        SelectPrimitive(pad);
      },
      NameComponent(PlaceComponent(Mil(500), Mil(500), 4), "U1")->Pads);
  const std::string file = TestPath("pins.DMP");
  ScriptDialog("GET_SAVE_AS_FILENAME", [&](Dialog& dialog) {
    dialog.Type(100, file);
    dialog.Click(ButtonOk);
  });
  Options->AsciiEditorName.clear();
  Answer(143, "INFO", [](Dialog& dialog) {
    dialog.Choose(101, 0);
    dialog.Click(ButtonOk);
  });
  // Names are padded to 20 characters and stand three to a line, so the fourth begins a new one.
  // The file starts with an empty line and has no line end after the last name.
  EXPECT_EQ(ReadBytes(file),
            "\r\nU1-1                U1-2                U1-3                \r\nU1-4                ");
}

TEST_F(SetupDialogs, AReportThatNothingShowsIsNotSilent) {
  // Copied into a string, because setenv may invalidate what getenv points to.
  const std::string path = getenv("PATH");
  // No viewer can be found along this path, so starting one has to fail.
  setenv("PATH", "/nowhere", 1);
  std::string text;
  ScriptDialog("OK_STOP", [&](Dialog& dialog) {
    text = dialog.GetText(101);
    dialog.Click(ButtonOk);
  });
  LaunchFileViewer("/tmp/a.REP");
  EXPECT_NE(text.find("/tmp/a.REP"), text.npos) << text;
  // The path belongs to the whole process and has to be restored for later tests.
  setenv("PATH", path.c_str(), 1);
}

TEST_F(SetupDialogs, TheBoardsPlaceCountsFromItsOrigin) {
  SetOrigin(Mil(300), Mil(2100));
  Answer(141, "INFO_BOARD", [](Dialog& dialog) {
    // An empty board shows zeros, not the distance from the origin, which would be -300 and -2100
    // mil.
    for (int i = 0; i < 4; ++i) EXPECT_EQ(dialog.GetText(101 + i), "0mil") << "nothing lies there yet";
    dialog.Click(ButtonOk);
  });
  PlaceFill({Mil(1000), Mil(2000), Mil(1500), Mil(2400)});
  Answer(141, "INFO_BOARD", [](Dialog& dialog) {
    // Left edge 1000 - 300 = 700, lower edge 2000 - 2100 = -100, then width 500 and height 400,
    // which do not depend on the origin.
    const char* const texts[] = {"700mil", "-100mil", "500mil", "400mil"};
    for (int i = 0; i < 4; ++i) EXPECT_EQ(dialog.GetText(101 + i), texts[i]);
    EXPECT_EQ(dialog.GetText(115), "0");
    dialog.Click(ButtonOk);
  });
  // Without a check the field must not show 0, which would read as a board without errors.
  NoteBoardChecked(false);
  Answer(141, "INFO_BOARD", [](Dialog& dialog) {
    EXPECT_EQ(dialog.GetText(115), "not checked");
    dialog.Click(ButtonOk);
  });
}

TEST_F(SetupDialogs, SelectedCopperIsMeasured) {
  SelectPrimitive(PlaceTrack(0, 0, Mil(1000), 0, TopLayer));
  std::string text;
  const auto read = [&](Dialog& dialog) {
    text = dialog.GetText(101);
    dialog.Click(ButtonOk);
  };
  Answer(180, "OK_INFO", read);
  EXPECT_EQ(text, "Distance Measured = 1.000 Inch");

  // The points are 300 mil apart across and 400 down, so the distance is 500.
  Point(500, 500);
  Point(800, 100);
  ScriptDialog("OK_INFO", read);
  // Measuring works with a grid of its own, so the user's grid is noted here and has to be back
  // afterwards.
  const double grid = GetSnapGrid();
  RunCommand(179);
  // Stops the test here if the text is another one, since std::stod throws where there is no
  // number. The opening words take 20 characters.
  ASSERT_TRUE(text.starts_with("Distance Measured = ")) << text;
  EXPECT_NEAR(std::stod(text.substr(20)), 500, 3) << "to a pixel";
  EXPECT_EQ(GetSnapGrid(), grid);

  // A grid chosen meanwhile counts from the origin, at both ends.
  SetOrigin(Mil(30), 0);
  // With the origin at 30, both 530 and 830 lie on this grid, 5 and 8 steps out. If one end
  // counted from 0 instead, the result would be 330 or 270.
  steps.push_back([] { SetSnapGrid(Mil(100)); });
  Point(530, 500);
  Point(830, 500);
  ScriptDialog("OK_INFO", read);
  RunCommand(179);
  EXPECT_TRUE(text.starts_with("Distance Measured = 300mil\r")) << text;

  // From one exact place to another. None of them lies on the grid of whole units that measuring uses.
  SetDisplayImperial(false);
  // Mil(1000) is 25.4 mm, so this turns millimetres into board lengths.
  const auto millimetres = [](double mm) { return ToLength(Mil(1000) * mm / 25.4); };
  SetLocationAndScroll(millimetres(10), millimetres(10));
  // Runs while the command waits for the second point: it moves there exactly, without a mouse and
  // its pixels, and confirms with Enter.
  steps.push_back([&] {
    SetLocationAndScroll(millimetres(20), millimetres(10));
    PostKey(KeyEnter);
  });
  ScriptDialog("OK_INFO", read);
  RunCommand(181);
  EXPECT_EQ(text, "Distance Measured = 10mm\rX Distance = 10mm\rY Distance = 0mm");
}

}  // namespace
}  // namespace kdx
