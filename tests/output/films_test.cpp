// films_test.cpp: what stands on the films of small boards.
#include <gtest/gtest.h>

#include <algorithm>
#include <utility>

#include "boarddb/settings.h"
#include "common/progress.h"
#include "output/aperture_files.h"
#include "output/aperture_table.h"
#include "output/gerber_import.h"
#include "output/gerber_numbers.h"
#include "output/gerber_run.h"
#include "output/output_layers.h"
#include "output/photoplot.h"
#include "output/plot_shapes.h"
#include "platform/dialog.h"
#include "support/boards.h"
#include "support/files.h"

using namespace kdx;

namespace {

// A test puts a small board together, writes films of it and compares their text. Write chooses
// the layers, makes the apertures and writes the files f.*; Drawn gives back what follows the
// header. The board is a member and lasts for one test, while the settings, ApertureTable and
// gerberStatus belong to the program and are set or cleared around it.
struct Films : testing::Test {
  TestBoard board;
  PhotoplotSettings& settings = GetPhotoplotSettings();

  void SetUp() override {
    settings.EmbeddedApertures = true;
    settings.CentreOnFilm = false;
    // Fails if the three decimals of an earlier test were left behind. With three decimals of an
    // inch, a number on the film is in whole mils: X1000 is 1000 mils.
    EXPECT_EQ(GetGerberDecimals(), 5);
    SetGerberDecimals(3);  // shorter to read
  }
  void TearDown() override {
    ApertureTable.clear();
    // Count may hold a lambda that refers to local variables of the test, so it must not outlive
    // them.
    gerberStatus = {};
  }

  // Writes the films of these output layers with the apertures that the board needs.
  GerberResult Write(std::initializer_list<int> codes, bool newApertures = true) {
    // Cleared first, or a second Write in a test would plot the layers of the first one as well.
    GetOutputSettings().PlotLayers.fill(false);
    for (const int code : codes) GetOutputSettings().PlotLayers[code] = true;
    // Tests that prepare ApertureTable themselves pass false, since their table would be replaced
    // here.
    if (newApertures) CreateApertureListFromShapes();
    return WriteGerberFiles(TestPath("f"));
  }

  // The film from its first aperture on.
  static std::string Drawn(const std::string& extension) {
    std::string film = ReadBytes(TestPath("f." + extension));
    // The lines of a film end with \r\n. Without the \r, the expectations can be written with \n
    // alone.
    std::erase(film, '\r');
    // The first line that begins with D chooses an aperture; those of the header begin otherwise.
    // A film without such a line is returned whole.
    const std::size_t start = film.find("\nD");
    return start == std::string::npos ? film : film.substr(start + 1);
  }
};

int Count(const std::string& text, std::string_view piece) {
  int count = 0;
  // The search goes on one character after the start of a match, so matches may overlap.
  for (std::size_t at = text.find(piece); at != std::string::npos; at = text.find(piece, at + 1)) ++count;
  return count;
}

}  // namespace

TEST_F(Films, BeginWithTheirApertures) {
  PlacePad(Mil(1000), Mil(1000));
  PlaceTrack(Mil(1000), Mil(1000), Mil(2000), Mil(1000), TopLayer, Mil(12.5));
  ASSERT_EQ(Write({1}), GerberResult::Finished);
  std::string film = ReadBytes(TestPath("f.GTL"));
  // The 34 characters are 15 for the format, 9 for the unit, 6 for G01 and 4 for the beginning of
  // the first aperture.
  EXPECT_EQ(film.substr(0, 34), "%FSLAX23Y23*%\r\n%MOIN*%\r\nG01*\r\n%ADD");
  EXPECT_NE(film.find("C,0.012500*%"), std::string::npos);
  // A coordinate that stays the same is left out: the stroke ends with X2000 alone, and the move
  // back to the pad has no Y.
  EXPECT_EQ(Drawn("GTL"), "D11*\nX1000Y1000D02*\nX2000D01*\nD13*\nX1000D02*\nD03*\nM02*\n");

  SetDisplayImperial(false);
  ASSERT_EQ(Write({1}), GerberResult::Finished);
  film = ReadBytes(TestPath("f.GTL"));
  // In millimetres there are five digits before the point. The width of 12.5 mils becomes 0.3175
  // mm, and the end at 2000 mils is 50.8 mm, written as 50800.
  EXPECT_EQ(film.substr(0, 24), "%FSLAX53Y53*%\r\n%MOMM*%\r\n");
  EXPECT_NE(film.find("C,0.317500*%"), std::string::npos);
  EXPECT_NE(film.find("X50800D01*"), std::string::npos);
}

TEST_F(Films, GoBackToStraightStrokesAfterArcs) {
  settings.SoftwareArcs = false;
  PlaceArc(Mil(2000), Mil(1000), Mil(500), 0, 90, Mil(10));
  PlaceArc(Mil(2000), Mil(1000), Mil(300), 0, 360, Mil(10));
  // At a radius of 400 mils, 0.01 degrees are 0.07 mils, so both ends round to the same place.
  // After G75 equal ends mean a full circle, so this one must not be written as an arc.
  PlaceArc(Mil(2000), Mil(1000), Mil(400), 0, 0.01, Mil(10));  // its ends are the same on the film
  // From 0.02 degrees on to 0 are 359.98 degrees, so the full circle that equal ends stand for is
  // right here.
  PlaceArc(Mil(2000), Mil(1000), Mil(450), 0.02, 0, Mil(10));  // here, too, but it goes around
  PlaceString(Mil(100), Mil(100), "I", TopLayer);
  ASSERT_EQ(Write({1}), GerberResult::Finished);
  const std::string film = Drawn("GTL");
  EXPECT_NE(film.find("G75*\nG03*X2000Y1500I-500D01*"), std::string::npos) << film;
  EXPECT_NE(film.find("G03*X2300Y1000I-300D01*"), std::string::npos) << film;
  // Four arcs were placed, and the tiny one is not among these three.
  EXPECT_EQ(Count(film, "G03*"), 3) << film;
  EXPECT_EQ(Count(film, "D02*\nG75*"), 3) << film;
  EXPECT_EQ(Count(film, "D01*\nG01*\nG74*\nX"), 2) << film;
  EXPECT_NE(film.find("I-450D01*"), std::string::npos) << film;
  GetOutputSettings().FlipLayers[1] = true;
  ASSERT_EQ(Write({1}), GerberResult::Finished);
  EXPECT_NE(Drawn("GTL").find("I450D01*"), std::string::npos) << Drawn("GTL");
}

TEST_F(Films, AreMirroredWithinTheBoard) {
  PlacePad(Mil(1000), Mil(1000));
  PlacePad(Mil(3000), Mil(1500), nullptr, TopLayer);
  GetOutputSettings().FlipLayers[1] = true;
  ASSERT_EQ(Write({1, 16, 19}), GerberResult::Finished);
  // The pads stand at 1000 and 3000, so mirroring turns X into 4000 - X: they change places, and
  // each keeps its Y.
  EXPECT_NE(Drawn("GTL").find("X1000Y1500D02*\nD03*\nX3000Y1000D02*\nD03*"), std::string::npos) << Drawn("GTL");
  // Flipping is set for one layer at a time, so the bottom film still has X1000.
  EXPECT_NE(Drawn("GBL").find("X1000Y1000D02*\nD03*\nM02"), std::string::npos) << Drawn("GBL");
  EXPECT_NE(Drawn("GTP").find("X3000Y1500D02*"), std::string::npos) << "the film of the paste alone has the free pads";
}

TEST_F(Films, CountFromTheOriginAsDrillFilesDo) {
  SetOrigin(Mil(1000.4), Mil(1500));
  PlacePad(Mil(1500), Mil(1250));
  ASSERT_EQ(Write({1}), GerberResult::Finished);
  // 1500 - 1000.4 = 499.6 rounds to 500, and 1250 - 1500 makes Y negative. With the four decimals
  // below, the same place is X4996.
  EXPECT_NE(Drawn("GTL").find("X500Y-250D02*\nD03*"), std::string::npos) << Drawn("GTL");
  SetGerberDecimals(4);
  ASSERT_EQ(Write({1}), GerberResult::Finished);
  EXPECT_NE(Drawn("GTL").find("X4996Y-2500D02*\nD03*"), std::string::npos) << Drawn("GTL");
}

TEST_F(Films, AreDrawnWithoutOctagonalApertures) {
  Pad* pad = PlacePad(Mil(1000), Mil(1000));
  pad->TopShape = OctagonalShape;
  pad->TopSizeX = pad->TopSizeY = Mil(300);  // larger than any aperture
  PlaceTrack(Mil(1500), Mil(1000), Mil(2000), Mil(1000), TopLayer, Mil(50));
  ASSERT_EQ(Write({1}), GerberResult::Finished);
  // If the drawing starts with D10*, the definition to look for is %ADD10C,0.050000: the octagon
  // is filled with round strokes of the width of the track.
  const std::string drawn = Drawn("GTL"), code = drawn.substr(0, drawn.find('*'));
  EXPECT_NE(ReadBytes(TestPath("f.GTL")).find("%AD" + code + "C,0.050000"), std::string::npos) << drawn;
}

TEST_F(Films, WarnOfTextsThatBecomeTooLong) {
  SetBoardFileName(TestPath("a.pcb"));
  // The name of the board replaces such a text on the film, and with its path it takes more room.
  PlaceString(Mil(1000), Mil(1000), ".PCB_FILE_NAME_NO_PATH", TopLayer);
  PlaceString(Mil(1000), Mil(2000), ".PCB_FILE_NAME", TopLayer);
  EXPECT_EQ(Write({1}), GerberResult::Finished);
  // Crosses the height of both texts at X 2000, but only the one with the path gets that far. The
  // bottom film has neither text, so writing it brings no message.
  PlaceTrack(Mil(2000), Mil(900), Mil(2000), Mil(2100));
  EXPECT_EQ(Write({16}), GerberResult::Finished);
  std::string warning;
  ScriptDialog("OK_STOP", [&](Dialog& dialog) {
    warning = dialog.GetText(101);
    dialog.Click(ButtonOk);
  });
  EXPECT_EQ(Write({1}), GerberResult::Finished);
  // A \r stands before each text that is named, so a single \r means that one text was too long.
  EXPECT_TRUE(warning.ends_with("a.pcb") && std::ranges::count(warning, '\r') == 1) << warning;

  // A text on the multi layer is also on the bottom film, where it meets the track placed next.
  PlaceString(Mil(1000), Mil(3000), ".PCB_FILE_NAME", MultiLayer);
  PlaceTrack(Mil(2000), Mil(2900), Mil(2000), Mil(3100), BottomLayer);
  ScriptDialog("OK_STOP", [&](Dialog& dialog) {
    warning = dialog.GetText(101);
    dialog.Click(ButtonOk);
  });
  EXPECT_EQ(Write({16}), GerberResult::Finished);
  EXPECT_TRUE(warning.find("\rBottom Layer : ") != std::string::npos && warning.ends_with("a.pcb")) << warning;
}

TEST_F(Films, ShowTextsWhereTheScreenDoes) {
  TextString* text = PlaceString(Mil(1000), Mil(1000), "I");
  ASSERT_EQ(Write({17}), GerberResult::Finished);
  const std::string withoutBlanks = Drawn("GTO");
  // Blanks in front move the letter, so two equal films would mean that the blanks were dropped.
  text->Text = "  I";
  ASSERT_EQ(Write({17}), GerberResult::Finished);
  EXPECT_NE(Drawn("GTO"), withoutBlanks);
}

TEST_F(Films, LeaveNoMiddleOpenWhereAnotherApertureServes) {
  PlaceTrack(Mil(1500), Mil(1000), Mil(2000), Mil(1000), TopLayer, Mil(50));
  CreateApertureListFromShapes();
  // It stands first, so a search that took the first aperture of 50 mils would choose it and leave
  // the middle of a flash open.
  ApertureTable.insert(ApertureTable.begin(), {.DCode = 500, .SizeX = Mil(50), .SizeY = Mil(50), .HoleSize = Mil(20)});
  ASSERT_EQ(Write({1}, false), GerberResult::Finished);
  EXPECT_FALSE(Drawn("GTL").starts_with("D500*")) << Drawn("GTL");
  // Now there is no solid aperture of 50 mils. Many strokes of 5 mils are preferred to one with
  // the aperture that has a hole.
  ApertureTable = {ApertureTable[0], {.DCode = 10, .SizeX = Mil(5), .SizeY = Mil(5)}};
  ASSERT_EQ(Write({1}, false), GerberResult::Finished);
  EXPECT_TRUE(Drawn("GTL").starts_with("D10*")) << "in strokes: " << Drawn("GTL");
}

TEST_F(Films, ShowTheirDrillSymbols) {
  PlacePad(Mil(1000), Mil(1000))->HoleSize = Mil(30);
  CreateApertureListFromShapes();
  // Ten units are 0.001 mil, so symbols drawn with this aperture could not be seen.
  ApertureTable.push_back({.DCode = 500, .SizeX = 10, .SizeY = 10});  // as of a film that gives its size as 0
  ASSERT_EQ(Write({firstDrillDrawingCode}, false), GerberResult::Finished);
  EXPECT_FALSE(Drawn("GD1").starts_with("D500*")) << Drawn("GD1");
}

TEST_F(Films, DrawOblongPadsWithAStrokeAlongThem) {
  PlacePad(Mil(1000), Mil(1000))->TopSizeY = Mil(120);
  PlacePad(Mil(2000), Mil(1000))->TopSizeX = Mil(120);
  CreateApertureListFromShapes();
  // Without the oblong apertures the two pads cannot be made with a single flash.
  std::erase_if(ApertureTable, [](const ApertureEntry& aperture) { return aperture.SizeX != aperture.SizeY; });
  // A pad of 60 by 120 mils needs a stroke of 120 - 60 = 60 mils with this aperture, 30 to either
  // side of its centre: from Y 970 to 1030.
  ApertureTable.push_back({.DCode = 500, .SizeX = Mil(60), .SizeY = Mil(60)});
  ASSERT_EQ(Write({1}, false), GerberResult::Finished);
  for (const char* stroke : {"X1000Y970D02*\nY1030D01*", "X1970Y1000D02*\nX2030D01*"})
    EXPECT_NE(Drawn("GTL").find(stroke), std::string::npos) << Drawn("GTL");
}

TEST_F(Films, FillWhatIsNarrowOrBent) {
  // Just 1.8 mils high, so a wider aperture would spill over its edges.
  PlaceFill({Mil(1000), Mil(1000), Mil(1030), Mil(1001.8)});
  EXPECT_EQ(Write({1}), GerberResult::Finished) << "with the apertures made for it";
  PlaceTrack(Mil(1500), Mil(1000), Mil(1600), Mil(1000), TopLayer, Mil(10));
  // Half the width is 17 mils and the radius is 8, so the copper covers the centre as well. The
  // flash at X2000 shows that it does.
  PlaceArc(Mil(2000), Mil(1000), Mil(8), 0, 90, Mil(34));                     // wider than its circle
  // With at most 20 mils, strokes 9.5 mils above and below the middle would overlap by 1 mil, so
  // another one along Y1200 is expected.
  PlaceTrack(Mil(1500), Mil(1200), Mil(1600), Mil(1200), TopLayer, Mil(39));  // two strokes would barely touch
  settings.LargestAperture = Mil(20);
  settings.SoftwareArcs = false;
  ASSERT_EQ(Write({1}), GerberResult::Finished);
  EXPECT_NE(Drawn("GTL").find("\nX2000D02*\nD03*"), std::string::npos) << Drawn("GTL");
  EXPECT_NE(Drawn("GTL").find("Y1200"), std::string::npos) << "in the middle: " << Drawn("GTL");
}

// Their sizes are those of nothing else.
TEST_F(Films, HaveAperturesForTheCopperOfComponents) {
  Component* const part = PlaceComponent(Mil(1500), Mil(1500), 0);
  const auto take = [&](PrimitiveHeader* record) {
    // The owner changes while the record is out of the board, between RemoveRecord and AddRecord.
    RemoveRecord(record);
    record->Owner = part;
    AddRecord(record);
  };
  take(PlaceTrack(Mil(1000), Mil(1000), Mil(2000), Mil(1000), TopLayer, Mil(17)));
  take(PlaceArc(Mil(1500), Mil(1500), Mil(100), 0, 90, Mil(19)));
  take(PlaceFill({Mil(1000), Mil(1500), Mil(1031), Mil(1533)}));
  take(PlaceVia(Mil(1800), Mil(1800), Mil(43)));
  TextString* const text = PlaceString(Mil(1000), Mil(1800), "T", TopLayer);
  text->LineWidth = Mil(7);
  take(text);
  ASSERT_EQ(Write({1}), GerberResult::Finished);
  const std::string film = ReadBytes(TestPath("f.GTL"));
  // A missing aperture tells which kind of record was passed over. The fill, for one, measures
  // 1031 - 1000 = 31 by 1533 - 1500 = 33 mils.
  for (const char* aperture : {"C,0.017000*", "C,0.019000*", "R,0.031000X0.033000*", "C,0.043000*", "C,0.007000*"})
    EXPECT_NE(film.find(aperture), std::string::npos) << aperture;
}

TEST_F(Films, AreNotWrittenWithoutAnApertureForEverything) {
  PlaceTrack(Mil(1000), Mil(1000), Mil(2000), Mil(1000), TopLayer, Mil(10));
  // A track of 10 mils cannot be drawn with 50. The run has to find this out before it touches the
  // old film, and f.MAT says which size has no aperture.
  ApertureTable = {{.DCode = 10, .SizeX = Mil(50), .SizeY = Mil(50)}};
  SetBoardFileName(TestPath("f.PCB"));
  WriteWholeFile(TestPath("f.GTL"), "old");
  ScriptDialog("OK_STOP", ButtonOk);
  EXPECT_EQ(Write({1}, false), GerberResult::Unmatched);
  EXPECT_EQ(ReadBytes(TestPath("f.GTL")), "old");
  EXPECT_NE(ReadBytes(TestPath("f.MAT")).find("10mil x 10mil"), std::string::npos) << ReadBytes(TestPath("f.MAT"));
}

TEST_F(Films, HaveTheBoardInTheirMiddleWhenWanted) {
  settings.CentreOnFilm = true;
  settings.FilmSizeX = Mil(10000);
  settings.FilmSizeY = Mil(8000);
  PlaceTrack(Mil(1000), Mil(1000), Mil(2000), Mil(1000), TopLayer, Mil(10));
  ASSERT_EQ(Write({1}), GerberResult::Finished);
  // The middle of the film is at 5000, 4000, and the track of 1000 mils reaches 500 to either side
  // of it.
  EXPECT_NE(Drawn("GTL").find("X4500Y4000D02*\nX5500D01*"), std::string::npos) << Drawn("GTL");
}

TEST_F(Films, ReadTheirListsOfAperturesBack) {
  ApertureTable = {{.DCode = 10, .SizeX = Mil(12.5), .SizeY = Mil(12.5), .HoleSize = Mil(5)},
                   {.DCode = 12, .Shape = OctagonalShape, .Use = FlashOnly, .SizeX = Mil(60), .SizeY = Mil(80)},
                   {.DCode = 13,
                    .Shape = ReliefShape,
                    .SizeX = Mil(50),
                    .SizeY = Mil(50),
                    .ReliefWidth = Mil(8),
                    .ReliefGap = Mil(11),
                    .ReliefEntries = 2}};
  const std::string list = ApertureListText();
  ASSERT_TRUE(SaveApertureFile(TestPath("a.APT")));
  ApertureTable.clear();
  LoadApertureFile(TestPath("a.APT"));
  EXPECT_EQ(ApertureListText(), list);
  // Equal texts say nothing about a value that the text itself leaves out, so the gap is checked
  // in the table too.
  EXPECT_TRUE(ApertureTable.size() == 3 && ApertureTable[2].ReliefGap == Mil(11)) << list;
}

TEST_F(Films, ShareAPanel) {
  settings.Panelize = true;
  settings.FilmBorder = Mil(1000);
  // This outline makes the board 8000 by 5000 mils, with its corner at 500, 500.
  PlaceFill({Mil(500), Mil(500), Mil(8500), Mil(5500)}, FirstMechanicalLayer);
  GetOutputSettings().IncludeMechWithPlots[1] = true;
  for (const int corner : {0, 1}) PlaceTrack(Mil(600), Mil(600 + corner), Mil(700), Mil(600 + corner));
  ASSERT_EQ(Write({1, 2, 3, 4, 5}), GerberResult::Finished);
  const std::string first = Drawn("P01"), second = Drawn("P02");
  // The corner moves from 500, 500 by 500 and 1000 mils, which takes the start of the track from
  // 600, 601 to 1100, 1601.
  EXPECT_NE(first.find("X1100Y1601D02*"), std::string::npos) << first;  // the board's corner at 1000, 1500
  // M02 ends a film, so layers that share a panel must have one between them; whatever followed an
  // earlier one would be lost.
  EXPECT_EQ(Count(first, "M02*"), 1);
  EXPECT_EQ(Count(second, "M02*"), 1);
  EXPECT_EQ(second.find("X1100Y160"), std::string::npos) << "the track is on the first layer only";

  settings.Panelize = false;
  ASSERT_EQ(Write({1, 2}), GerberResult::Finished);
  // f.G1 stays on the disk from the run before, but this run no longer makes it.
  GetOutputSettings().PlotLayers[2] = false;
  std::string older;
  ASSERT_EQ(WriteGerberFiles(TestPath("f"), &older), GerberResult::Finished);
  EXPECT_EQ(older, "f.G1, f.P01, f.P02") << "of a layer that is gone, and of panels";
  // The order matters: the run without embedded apertures leaves f.ATL behind, and the run after
  // it has no use for that file. What is checked below is the answer of the later run.
  for (const bool embedded : {false, true}) {
    settings.EmbeddedApertures = embedded;
    ASSERT_EQ(WriteGerberFiles(TestPath("f"), &older), GerberResult::Finished);
  }
  EXPECT_EQ(older, "f.ATL, f.G1, f.P01, f.P02") << "a list that the new film doesn't need";
}

TEST_F(Films, CopperWithoutAFilmIsNamed) {
  PlacePad(Mil(1500), Mil(1500))->PlaneConnection = 1;
  PlaceTrack(Mil(1000), Mil(1000), Mil(1500), Mil(1500), 3);
  PlaceString(Mil(1000), Mil(1000), "A", TopOverlayLayer);
  ASSERT_EQ(Write({TopLayer}), GerberResult::Finished);
  // The pad goes through to the bottom and connects to the first plane. Layer 3 is named Mid Layer
  // 2 because the top is layer 1, and a text on the overlay is no copper.
  EXPECT_EQ(ListCopperWithoutFilm(), (std::vector<std::string>{"Mid Layer 2", "Bottom Layer", "Internal Plane 1"}));
  ASSERT_EQ(Write({TopLayer, 3, BottomLayer, FirstPlaneLayer}), GerberResult::Finished);
  EXPECT_TRUE(ListCopperWithoutFilm().empty());
}

TEST_F(Films, CountHolesInALegend) {
  GetOutputSettings().SymbolKind = 2;
  PlaceString(Mil(3000), Mil(1000), ".LEGEND", DrillDrawingLayer);
  Via* blind = PlaceVia(Mil(1000), Mil(1000));
  // This pair has films of its own, with codes two after the first ones. The pad doesn't belong to
  // the pair, so pads has to stay 0.
  SetViaLayerPair(blind, 3, 4);
  blind->HoleSize = Mil(20);
  PlacePad(Mil(1500), Mil(1500));
  int vias = 0, pads = 0;
  gerberStatus.Count = [&](RecordKind kind) { vias += kind == RecordKind::Via, pads += kind == RecordKind::Pad; };
  ASSERT_EQ(Write({firstDrillGuideCode + 2}), GerberResult::Finished);
  // The exchange sets the count back to 0, so that the drill drawing below is counted alone.
  EXPECT_EQ(std::exchange(vias, 0), 1) << "the guide of its pair of layers";
  ASSERT_EQ(Write({firstDrillDrawingCode + 2}), GerberResult::Finished);
  EXPECT_EQ(vias, 1);
  EXPECT_EQ(pads, 0);
  EXPECT_GT(Count(Drawn("GD3"), "D01*"), 30) << "the legend";
}

TEST_F(Films, StayAsTheyWereWhenTheRunIsCutShort) {
  settings.EmbeddedApertures = false;
  // Each of the two films gets five tracks, so a stop at the seventh record falls into the second
  // film, after the first is complete.
  for (int i = 0; i < 10; ++i) PlaceTrack(Mil(1000), Mil(1000 + 100 * i), Mil(2000), Mil(1000 + 100 * i), 1 + i % 2);
  ASSERT_EQ(Write({1, 2}), GerberResult::Finished);
  // With EmbeddedApertures off, the sizes lie in a list beside the film. The two are compared
  // together, as a new list beside an old film would give it wrong widths.
  const auto filesOf = [](const char* layer) {
    return ReadBytes(TestPath(std::string("f.G") + layer)) + ReadBytes(TestPath(std::string("f.A") + layer));
  };
  const std::string first = filesOf("TL"), second = filesOf("1");
  ScriptDialog("OK_STOP", ButtonOk);
  int drawn = 0;
  gerberStatus.Count = [&](RecordKind) { OperationAborted = ++drawn == 7; };
  // With another width, a film that was replaced differs from what was there before.
  ForEachTrack([](Track* track) { track->Width = Mil(20); });
  EXPECT_EQ(Write({1, 2}), GerberResult::Stopped);
  OperationAborted = false;
  EXPECT_NE(filesOf("TL"), first);
  EXPECT_EQ(filesOf("1"), second) << "also the apertures that belong to the film";

  ScriptDialog("OK_STOP", ButtonOk);  // the disk
  std::string told;
  ScriptDialog("OK_STOP", [&](Dialog& dialog) {
    told = dialog.GetText(101);
    dialog.Click(ButtonOk);
  });
  // Takes the counter away. It sets OperationAborted at each record, also to false, and could undo
  // the stop that the full disk causes.
  gerberStatus = {};
  const FullDisk full(100);
  EXPECT_EQ(Write({1, 2}), GerberResult::Stopped);
  OperationAborted = false;
  EXPECT_NE(told.find("f.GTL, f.G1"), std::string::npos) << told;
  EXPECT_EQ(filesOf("1"), second);
}

TEST_F(Films, AskBeforeTheListOfAPadMasterReplacesALibrary) {
  settings.EmbeddedApertures = false;
  PlacePad(Mil(1000), Mil(1000));
  // A library of the user can have the same name as the list that film 50 writes, so the answer No
  // must leave its content alone.
  WriteWholeFile(TestPath("f.APT"), "D20 ROUNDED 10 10 0");
  ScriptDialog("YES_NO_CANCEL", ButtonNo);
  EXPECT_EQ(Write({50}), GerberResult::Stopped);
  EXPECT_EQ(ReadBytes(TestPath("f.APT")), "D20 ROUNDED 10 10 0");
  ScriptDialog("YES_NO_CANCEL", ButtonYes);
  EXPECT_EQ(Write({50}), GerberResult::Finished);
  // No answer is queued for this run: the file is now the list of the run before and may be
  // replaced without asking.
  EXPECT_EQ(Write({50}), GerberResult::Finished) << "its own list is no question";
}

TEST_F(Films, LeaveOutWhatIsNotWanted) {
  GetOutputSettings().IncludeUnconnectedPads = false;
  PlacePad(Mil(1000), Mil(1000));
  PlaceVia(Mil(2000), Mil(1000));
  for (int twice = 0; twice < 2; ++twice) PlaceTrack(Mil(1000), Mil(1000), Mil(1500), Mil(1000), 3);
  PlaceTrack(Mil(1500), Mil(1500), Mil(1800), Mil(1500), 4);
  ASSERT_EQ(Write({1, 3, 4, 16}), GerberResult::Finished);
  // The outer layers keep the lands of both the pad and the via, although no track joins them
  // there.
  EXPECT_EQ(Count(Drawn("GTL"), "D03*"), 2);
  EXPECT_EQ(Count(Drawn("GBL"), "D03*"), 2);
  EXPECT_EQ(Count(Drawn("G2"), "D03*"), 1) << "the pad, which the track joins";
  EXPECT_EQ(Count(Drawn("G2"), "D01*"), 1) << "one of two equal tracks";
  // The track on this layer touches neither the pad nor the via, so both lands are left out.
  EXPECT_EQ(Count(Drawn("G3"), "D03*"), 0);
}

// Each stands at an X of its own.
TEST_F(Films, HaveTheLandsMasksAndPasteOfTheirSide) {
  // Without a hole this pad belongs to the top side alone, and it is the one that gets paste.
  PlacePad(Mil(2000), Mil(1000), PlaceComponent(Mil(1000), Mil(1000), 1), TopLayer)->HoleSize = 0;
  PlaceVia(Mil(3000), Mil(1000));
  // This via joins the top to the layer below it, and the next one reaches the bottom. Each is
  // therefore missing from the solder mask of the side it doesn't reach.
  PlaceVia(Mil(4000), Mil(1000))->DrillPair = 1;
  PlaceVia(Mil(5000), Mil(1000))->DrillPair = 8;
  ForEachVia([](Via* via) { via->HoleSize = Mil(28); });
  ASSERT_EQ(Write({TopLayer, 2, 3, BottomLayer, TopPasteLayer, TopSolderLayer, BottomSolderLayer, FirstPlaneLayer}),
            GerberResult::Finished);
  // The digits are the places in thousands of mils: 134 means lands at X 1000, 3000 and 4000.
  const std::pair<const char*, const char*> films[] = {{"GTL", "1234"}, {"G1", "134"},   {"G2", "13"},   {"GBL", "135"},
                                                       {"GTP", "2"},    {"GTS", "1234"}, {"GBS", "135"}, {"GP1", "13"}};
  for (const auto& [extension, expected] : films) {
    const std::string film = Drawn(extension);
    std::string places;
    for (const char place : {'1', '2', '3', '4', '5'})
      if (film.find(std::string("X") + place + "000") != std::string::npos) places += place;
    EXPECT_EQ(places, expected) << extension << "\n" << film;
  }
}

TEST_F(Films, ShowNoHiddenTexts) {
  Component* const part = NameComponent(PlaceComponent(Mil(1000), Mil(1000), 1), "U1");
  // The comment gets the text of the designator, which is then hidden, so strokes on the overlay
  // can come from the comment alone.
  SetComponentComment(part, NewString(*part->Designator));
  HideDesignator(part);
  for (const bool shown : {true, false}) {
    part->ShowComment = shown;
    ASSERT_EQ(Write({TopOverlayLayer}), GerberResult::Finished);
    EXPECT_EQ(Count(Drawn("GTO"), "D01*") > 0, shown);
  }
}

TEST_F(Films, LeaveSpokesOnPlanes) {
  // Connection 0 is kept clear of the plane, 1 has spokes and 2 lies in the copper. The pads stand
  // at X 1000, 1200 and 1400, and the first two are flashed.
  for (const int code : {0, 1, 2}) PlacePad(Mil(1000 + 200 * code), Mil(1000))->PlaneConnection = code;
  ASSERT_EQ(Write({23}), GerberResult::Finished);
  // The relief is 70 mils wide outside and 50 inside, with gaps of 10 mils, turned by 45 degrees.
  EXPECT_NE(ReadBytes(TestPath("f.GP1")).find("7,0,0,0.070000,0.050000,0.010000,45*\r\n%\r\n"), std::string::npos);
  EXPECT_EQ(Count(Drawn("GP1"), "D03*"), 2) << "nothing where the pad is part of the plane";
  // This is less than the 70 mils of the relief, which then has to be made of strokes.
  settings.LargestAperture = Mil(40);
  EXPECT_EQ(Write({23}), GerberResult::Finished) << "larger reliefs are drawn";
  settings.LargestAperture = Mil(250);
  settings.GenerateReliefApertures = false;
  settings.SoftwareArcs = false;
  ASSERT_EQ(Write({23}), GerberResult::Finished);
  // Four spokes leave four arcs. They run in the middle of the ring between radius 25 and 35: an
  // end 14 beside and 27 above the centre is about 30 away from it.
  EXPECT_EQ(Count(Drawn("GP1"), "G03*"), 4);
  // Strokes have round ends: they stop before the spoke.
  EXPECT_NE(Drawn("GP1").find("X1214Y1027D02*\nG75*\nG03*X1186Y1027"), std::string::npos) << Drawn("GP1");
}

TEST_F(Films, HaveAsManySpokesAsThePad) {
  Pad* const pad = PlacePad(Mil(1000), Mil(1000));
  pad->PlaneConnection = 1;
  pad->ReliefEntries = 2;
  ASSERT_EQ(Write({23}), GerberResult::Finished);
  // A macro with primitive 7 has four gaps, so a pad with two spokes cannot be flashed with it and
  // has to be drawn.
  EXPECT_EQ(ReadBytes(TestPath("f.GP1")).find("\r\n7,0,0"), std::string::npos) << "which has four";
  // The film is read into a new board, so that the arcs counted below come from the film.
  const TestBoard read;
  ApertureTable.clear();
  ReadGerberFile(TestPath("f.GP1"), TopLayer);
  int arcs = 0, degrees = 0;
  ForEachArc([&](Arc* arc) { ++arcs, degrees += int(arc->EndAngle - arc->StartAngle); });
  // Two spokes leave two arcs, and the one that passes 0 degrees is read as two pieces.
  EXPECT_EQ(arcs, 3) << "one is cut where the circle begins";
  EXPECT_GT(degrees, 270);
}

TEST_F(Films, ShowEveryHoleOnPlanesAndForTheDrill) {
  // The number of the layer gives each pad an X of its own. Whatever its layer, its hole has to
  // appear on all three films.
  for (const int layer : {int{TopLayer}, int{BottomLayer}, int{FirstMechanicalLayer}, int{MultiLayer}})
    PlacePad(Mil(1000 + 100 * layer), Mil(1000), nullptr, layer);
  for (const int code : {int{FirstPlaneLayer}, firstDrillGuideCode, firstDrillDrawingCode}) {
    int holes = 0;
    gerberStatus.Count = [&](RecordKind) { ++holes; };
    ASSERT_EQ(Write({code}), GerberResult::Finished);
    EXPECT_EQ(holes, 4) << code;
  }
}

TEST_F(Films, AreNotSaidToBeFinishedWithoutALayer) {
  PlaceTrack(Mil(1000), Mil(1000), Mil(2000), Mil(1000), DrillDrawingLayer);  // the one that needs to be chosen
  // The run has to say that there is nothing to write, instead of ending as if films had been
  // made.
  ScriptDialog("OK_STOP", ButtonOk);
  EXPECT_EQ(Write({}), GerberResult::Stopped);
}

TEST(FilmNames, LoseOnlyWhatFilmsEndWith) {
  // The dot in the folder a.1 is no extension. Upper and lower case both count, .P01 with two
  // digits is a panel while .P2 is not, and .GND stays because films don't end with it.
  const std::pair<const char*, const char*> names[] = {{"a.1/amp.pcb", "a.1/amp"}, {"amp.gtl", "amp"},
                                                       {"amp.ATL", "amp"},         {"amp.P01", "amp"},
                                                       {"amp.P2", "amp.P2"},       {"amp.GND", "amp.GND"}};
  for (const auto& [name, base] : names) EXPECT_EQ(GetFilmBaseName(name), base);
}
