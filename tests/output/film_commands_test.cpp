// film_commands_test.cpp: films as a designer makes them, from the dialogs on.
#include "output/aperture_table.h"
#include "output/commands/output_options.h"
#include "output/gerber_run.h"
#include "output/output_layers.h"
#include "output/plot_shapes.h"
#include "platform/dialog.h"
#include "support/editing.h"
#include "support/files.h"

namespace kdx {
namespace {

// Runs the film, drill and aperture commands as a user does, by queueing answers for the dialogs
// and then starting the command. The answers have to be queued in the order in which the dialogs
// come up. The tests then read the files written, the board and the aperture table. That table is
// global, so TearDown empties it before the next test can see it.
struct FilmCommands : Editing {
  static Track* FirstTrackOnBoard() {
    Track* first = nullptr;
    // Each call overwrites the last, so this returns the final track that ForEachTrack visits, or
    // null when there is none.
    ForEachTrack([&](Track* track) { first = track; });
    return first;
  }
  void TearDown() override {
    ApertureTable.clear();
    Editing::TearDown();
  }
};

TEST_F(FilmCommands, FromTheDialogToTheFilm) {
  PlacePad(Mil(500), Mil(500));
  PlaceTrack(Mil(500), Mil(500), Mil(1500), Mil(1000));
  PlaceString(Mil(700), Mil(700), ".layer_name", TopLayer);
  const BoardImage before = TakeBoardImage();
  // Cleared after the placing, so that the flag found set at the end comes from the settings
  // chosen in the dialogs.
  CurrentBoard->Modified = false;
  ScriptDialog("SETUP_PHOTOPLOTTER", [](Dialog& dialog) {
    EXPECT_EQ(dialog.GetText(104), "No Apertures Loaded");
    dialog.Click(ButtonOk);
    EXPECT_TRUE(dialog.HasFocus(103)) << "it stays open";
    dialog.Click(103);
    dialog.Click(500);
    EXPECT_EQ(dialog.GetText(104), "Created Aperture List");
    dialog.Click(107);
    EXPECT_TRUE(dialog.IsChecked(134)) << "films without their apertures are of no use alone";
    dialog.Type(121, "0");
    dialog.Click(ButtonOk);
  });
  // One refusal is for OK without apertures, the other for OK in the output dialog after its first
  // two clicks.
  for (int refused = 0; refused < 2; ++refused) ScriptDialog("OK_STOP", ButtonOk);
  ScriptDialog("SETUP_OUTPUT", [](Dialog& dialog) {
    EXPECT_TRUE(dialog.IsChecked(101)) << "a new board starts with the used layers";
    dialog.Click(301);
    dialog.Click(320);
    dialog.Click(ButtonOk);  // which is refused
    dialog.Click(303);
    EXPECT_TRUE(dialog.IsChecked(101));
    EXPECT_FALSE(dialog.IsChecked(102));
    dialog.Click(320);
    dialog.Click(ButtonOk);
  });
  ScriptDialog("SETUP_DRILL", [](Dialog& dialog) {
    dialog.Click(301);
    dialog.Click(ButtonOk);
  });
  ScriptDialog("SETUP_DRILL", [](Dialog& dialog) {
    dialog.Click(301);
    dialog.Click(141);
    dialog.Click(ButtonOk);
  });
  ScriptDialog("APERTURE_LIBRARY", [](Dialog& dialog) {
    dialog.Click(110);
    EXPECT_EQ(dialog.GetEntries(101).size(), ApertureTable.size());
    EXPECT_EQ(dialog.GetEntries(101)[0].substr(0, 4), "D010");
    dialog.Click(ButtonOk);
  });
  ScriptDialog("GET_SAVE_AS_FILENAME", [](Dialog& dialog) {
    // The name has a dot of its own. Extensions must be added behind it, giving a.1.GTL, and must
    // not replace the last part.
    dialog.Type(100, TestPath("a.1"));
    dialog.Click(ButtonOk);
  });
  ScriptDialog("OK_INFO", ButtonOk);  // finished
  ASSERT_TRUE(StartCommand(500));
  Settle();
  EXPECT_EQ(ReadBytes(TestPath("a.1.GTL")).substr(0, 13), "%FSLAX24Y24*%");
  EXPECT_TRUE(FileExists(TestPath("a.1.GD1")));
  EXPECT_FALSE(FileExists(TestPath("a.1.GBO")));
  EXPECT_EQ(GetPhotoplotSettings().TolerancePlus, 5);
  EXPECT_TRUE(CurrentBoard->Modified) << "its file keeps the settings";
  // Making films must leave the board as it was, even with a special string on it that is replaced
  // by a layer name in the output.
  EXPECT_EQ(CompareBoards(before, TakeBoardImage()), "");
  ExpectFreshPicture();

  // Only the .pcb is taken off, so the films are named amp.P2.
  SetBoardFileName(TestPath("amp.P2.pcb"));  // what looks like a panel is the name of the board
  // The settings of the first run are still there, so three dialogs are enough and each is
  // accepted as it stands.
  for (const char* dialog : {"SETUP_PHOTOPLOTTER", "GET_SAVE_AS_FILENAME", "OK_INFO"}) ScriptDialog(dialog, ButtonOk);
  ASSERT_TRUE(StartCommand(500));
  Settle();
  EXPECT_TRUE(FileExists(TestPath("amp.P2.GTL")));

  // Those of another board are not replaced unasked. This one was never saved.
  for (const std::string& name : {TestPath("a.1"), TestPath("amp.P2")}) {
    // Even the name of the board itself is no permission while the board was never saved. The
    // question is answered with No, and the file has to keep its text.
    WriteWholeFile(name + ".GTL", "another's");
    ScriptDialog("SETUP_PHOTOPLOTTER", ButtonOk);
    ScriptDialog("GET_SAVE_AS_FILENAME", [&](Dialog& dialog) {
      dialog.Type(100, name);
      dialog.Click(ButtonOk);
    });
    ScriptDialog("YES_NO_CANCEL", ButtonNo);
    ASSERT_TRUE(StartCommand(500));
    Settle();
    EXPECT_EQ(ReadBytes(name + ".GTL"), "another's");
  }
  // From here the films count as the board's own. No answer to a replace question is queued,
  // because none is expected.
  MarkBoardNamed();
  for (const char* dialog : {"SETUP_PHOTOPLOTTER", "GET_SAVE_AS_FILENAME", "OK_INFO"}) ScriptDialog(dialog, ButtonOk);
  ASSERT_TRUE(StartCommand(500));
  Settle();
  EXPECT_NE(ReadBytes(TestPath("amp.P2.GTL")), "another's") << "its own";
}

TEST(FilmLayers, OfNewBoardsAreThoseInUse) {
  const TestBoard first;
  // Set on the first board only; the second must not take it over.
  GetOutputSettings().PlotLayers[TopLayer] = true;
  const TestBoard second;
  PlaceTrack(0, 0, Mil(500), 0, 2);
  EXPECT_EQ(ListPlottedCodes(), std::vector{2});
  // Accepting the dialog without a change is no choice of layers, so the list goes on following
  // the copper and gains layer 16 with the next track.
  ScriptDialog("SETUP_OUTPUT", ButtonOk);
  ShowOutputOptionsDialog();
  PlaceTrack(0, 0, Mil(500), 0, BottomLayer);
  EXPECT_EQ(ListPlottedCodes(), (std::vector{2, 16})) << "nobody has chosen others";
  ScriptDialog("SETUP_OUTPUT", [](Dialog& dialog) {
    // The boxes are numbered 100 plus the layer, so this clears layer 16. Now a choice has been
    // made, and the layer stays out although it has a track.
    dialog.Click(116);
    dialog.Click(ButtonOk);
  });
  ShowOutputOptionsDialog();
  EXPECT_EQ(ListPlottedCodes(), std::vector{2});
}

TEST_F(FilmCommands, ASmallerLargestApertureMakesRoomInAFullTable) {
  // The widths grow by 100 units, or 0.01 mil, from 60 to 70 mils. That makes 1001 different
  // apertures, one more than the table holds.
  for (int i = 0; i < 1001; ++i) PlacePad(0, 0, nullptr, TopLayer)->TopSizeX = Mil(60) + 100 * i;
  ScriptDialog("OK_STOP", [](Dialog& dialog) {
    EXPECT_NE(dialog.GetText(101).find("最大光圈大小"), std::string::npos);
    dialog.Click(ButtonOk);
  });
  CreateApertureListFromShapes();
  EXPECT_EQ(ApertureTable.size(), 1000u);
  // Each pad is wider than 40 mils, so none gets an aperture of its own size any more. They are
  // painted with a few small ones, and the films can be finished.
  GetPhotoplotSettings().LargestAperture = Mil(40);
  CreateApertureListFromShapes();
  EXPECT_LT(ApertureTable.size(), 10u);
  EXPECT_EQ(WriteGerberFiles(TestPath("a")), GerberResult::Finished);
}

TEST_F(FilmCommands, ANewBoardHasItsAperturesInTheFilmsWhateverAnotherOneWants) {
  GetPhotoplotSettings().EmbeddedApertures = false;
  // Declared before the new board, so it is destroyed after it.
  const BoardScope scope(CurrentBoard);
  const TestBoard next;
  EXPECT_TRUE(GetPhotoplotSettings().EmbeddedApertures);
}

TEST_F(FilmCommands, FilmsAreReadBack) {
  for (const bool imperial : {true, false}) {
    SetDisplayImperial(imperial);
    GetPhotoplotSettings().EmbeddedApertures = true;
    // Arcs must be written as arcs, or they would come back as short tracks.
    GetPhotoplotSettings().SoftwareArcs = false;
    // Centring would shift the film, and the coordinates checked below would no longer match.
    GetPhotoplotSettings().CentreOnFilm = false;
    GetOutputSettings().PlotLayers[1] = GetOutputSettings().PlotLayers[16] = true;
    PlacePad(Mil(500), Mil(500));
    PlaceTrack(Mil(500), Mil(500), Mil(1500), Mil(1000), TopLayer, Mil(12));
    PlaceArc(Mil(1000), Mil(1000), Mil(200), 90, 180, Mil(8), BottomLayer);
    PlaceFill({Mil(100), Mil(100), Mil(300), Mil(200)}, BottomLayer);
    CreateApertureListFromShapes();
    ASSERT_EQ(WriteGerberFiles(TestPath("a")), GerberResult::Finished);
    // The board and the table are emptied, so whatever is found afterwards was read from the films
    // and the apertures embedded in them.
    ClearBoard(CurrentBoard);
    InitBoard();
    ApertureTable.clear();
    ScriptDialog("FILE_OPEN", [](Dialog& dialog) {
      // Only the bottom film is named, yet the track and the pad of the top layer are expected
      // too: the films beside it are read along with it.
      dialog.Type(100, TestPath("a.GBL"));
      dialog.Click(ButtonOk);
    });
    ASSERT_TRUE(StartCommand(118));
    Settle();
    EXPECT_EQ(IsDisplayImperial(), imperial);
    const Track* track = FirstTrackOnBoard();
    ASSERT_TRUE(track);
    // Allows less than 300 units, or 0.03 mil, for the rounding of film coordinates.
    const auto near = [](Length a, double mils) { return std::abs(a - mils * 10000) < 300; };
    EXPECT_TRUE(near(track->X1, 500) && near(track->Y2, 1000) && near(track->Width, 12)) << track->X1;
    const Pad* pad = FirstLayerPad(TopLayer);
    EXPECT_TRUE(pad && near(pad->X, 500) && near(pad->TopSizeX, 60));
    const Arc* arc = FirstLayerArc(BottomLayer);
    ASSERT_TRUE(arc);
    EXPECT_TRUE(near(arc->X, 1000) && near(arc->Radius, 200));
    EXPECT_NEAR(arc->StartAngle, 90, 0.1);
    EXPECT_NEAR(arc->EndAngle, 180, 0.1);
    const Fill* fill = FirstLayerFill(BottomLayer);
    EXPECT_TRUE(fill && near(fill->X1, 100) && near(fill->Y2, 200));
    // Reading the films is a single undo step, which also leaves the board without them for the
    // second pass in the other unit.
    Undo();
    EXPECT_FALSE(FirstLayerArc(BottomLayer));
  }
}

TEST_F(FilmCommands, AperturesAreEnteredByHand) {
  const auto enter = [](const char* name, int id, const std::string& text) {
    // The values are copied because the script runs after enter has returned.
    ScriptDialog(name, [=](Dialog& dialog) {
      dialog.Type(id, text);
      dialog.Click(ButtonOk);
    });
  };
  ScriptDialog("APERTURE_LIBRARY", [&](Dialog& dialog) {
    // These answers are used up by the one click on 102 that follows: number 3 is refused, the
    // unit is asked for again, and 20 is accepted.
    enter("ENTER_UNIT", 101, "3");
    ScriptDialog("OK_STOP", ButtonOk);  // reserved
    enter("ENTER_UNIT", 101, "20");
    enter("CHANGE_APERTURE", 112, "70mil");
    dialog.Click(102);
    enter("GET_SAVE_AS_FILENAME", 100, TestPath("a.APT"));
    dialog.Click(106);
    // Empties the table, so that the single entry seen after loading must come from the file.
    dialog.Click(103);
    EXPECT_TRUE(ApertureTable.empty());
    enter("FILE_OPEN", 100, TestPath("a.APT"));
    dialog.Click(105);
    EXPECT_EQ(dialog.GetEntries(101).size(), 1u);
    dialog.Click(ButtonOk);
  });
  ASSERT_TRUE(StartCommand(6));
  Settle();
  ASSERT_EQ(ApertureTable.size(), 1u);
  EXPECT_EQ(ApertureTable[0].SizeX, Mil(70));
  EXPECT_EQ(ReadBytes(TestPath("a.APT")), "D20   ROUNDED            70.000      50.000       0.000 MULTI\r\n");
}

TEST_F(FilmCommands, ADrillFileAsksBeforeItTakesThePlaceOfNotes) {
  PlaceVia(Mil(500), Mil(500))->HoleSize = Mil(20);
  SetBoardFileName(TestPath("a.PCB"));
  WriteWholeFile(TestPath("a.TXT"), "Buy solder");
  const auto drill = [] {
    // The proposed name is accepted; it comes from the board's file name and so leads to a.TXT,
    // where the notes are.
    ScriptDialog("GET_SAVE_AS_FILENAME", ButtonOk);
    ASSERT_TRUE(StartCommand(218));
    Settle();
  };
  ScriptDialog("YES_NO_CANCEL", ButtonNo);
  drill();
  EXPECT_EQ(ReadBytes(TestPath("a.TXT")), "Buy solder");
  ScriptDialog("YES_NO_CANCEL", ButtonYes);
  // Queued for the second run only, as nothing is shown when the file was refused.
  ScriptDialog("SHOW_FILE", ButtonCancel);
  drill();
  EXPECT_TRUE(ReadBytes(TestPath("a.TXT")).starts_with("M72"));
}

}  // namespace
}  // namespace kdx
