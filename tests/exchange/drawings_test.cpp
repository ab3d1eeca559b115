// drawings_test.cpp: drawings for mechanical programs, written and read back, and the file for signal simulation.
#include <gtest/gtest.h>

#include <cmath>
#include <fstream>

#include "boarddb/extents.h"
#include "boarddb/undo.h"
#include "boarddb/walks.h"
#include "common/options.h"
#include "common/units.h"
#include "exchange/dxf_export.h"
#include "exchange/dxf_import.h"
#include "exchange/hyperlynx_export.h"
#include "support/board_list.h"
#include "support/files.h"

namespace kdx {

// Whether so many entities were out of range.
static bool operator==(const std::optional<DxfLeftOut>& leftOut, int count) {
  // An empty result, from a file that could not be read, equals no count. Comparing with 0 thus
  // checks both that reading worked and that nothing was out of range; entities of unknown kinds
  // are not looked at.
  return leftOut && leftOut->OutOfRange == count;
}

namespace {

// Tests look at the board in two ways: Found gives sorted lines in whole mils without layers,
// BoardList a text with layers and marks. Read wraps entities in a small drawing, imports it and
// returns Found, which includes whatever was on the board before, so tests clear the board between
// cases.
struct Drawings : testing::Test {
  TestBoard board;
  // The options are shared by all tests, and one here changes the display modes.
  void TearDown() override { *Options = {}; }

  // The primitives that a drawing gives, in mils.
  static std::vector<std::string> Read(const std::string& entities, const std::string& header = "") {
    // The stream is a temporary that closes the file at the end of this statement, before it is
    // read. Binary mode keeps the bytes and line ends as given.
    std::ofstream(TestPath("in.dxf"), std::ios::binary) << "  0\nSECTION\n  2\nHEADER\n"
                                                        << header << "  0\nENDSEC\n  0\nSECTION\n  2\nENTITIES\n"
                                                        << entities << "  0\nENDSEC\n  0\nEOF\n";
    BeginUndoGroup("Import DXF");
    // value() throws if the file could not be read, which fails the test.
    leftOut = ReadDxfFile(TestPath("in.dxf")).value();
    return Found();
  }
  static std::vector<std::string> Found() {
    std::vector<std::string> found;
    const auto add = [&](const char* kind, std::initializer_list<double> numbers) {
      std::string line = kind;
      // Rounded to whole mils, so small losses from the decimals in the file do not count.
      for (double n : numbers) line += " " + std::to_string(std::lround(n));
      found.push_back(line);
    };
    const double mil = Mil(1);
    ForEachTrack([&](Track* t) { add("track", {t->X1 / mil, t->Y1 / mil, t->X2 / mil, t->Y2 / mil, t->Width / mil}); });
    ForEachArc([&](Arc* a) {
      // Angles are taken modulo 360: a full circle from 0 to 360 reads as 0 0.
      add("arc", {a->X / mil, a->Y / mil, a->Radius / mil, a->Width / mil, double(std::lround(a->StartAngle) % 360),
                  double(std::lround(a->EndAngle) % 360)});
    });
    ForEachFill([&](Fill* f) { add("fill", {f->X1 / mil, f->Y1 / mil, f->X2 / mil, f->Y2 / mil}); });
    ForEachString([&](TextString* s) { add(s->Text.c_str(), {s->X / mil, s->Y / mil, s->Height / mil, s->Rotation}); });
    // Sorted as text, not by number, and expected lists must follow that: "track 0 0 1000" comes
    // before "track 0 0 500".
    std::sort(found.begin(), found.end());
    return found;
  }
  // Read returns only the lines; what it left out is kept here for the test to look at afterwards.
  // Each call of Read overwrites it.
  inline static DxfLeftOut leftOut;
};

TEST_F(Drawings, WhatIsWrittenWithItsWidthsIsReadBack) {
  PlaceTrack(Mil(100), Mil(100), Mil(900), Mil(400), TopLayer, Mil(12));
  // Passes through 0 degrees and comes back as two arcs, 350 to 360 and 0 to 100.
  PlaceArc(Mil(500), Mil(500), Mil(200), 350, 100, Mil(10));
  PlaceFill({Mil(50), Mil(50), Mil(80), Mil(80)});
  TextString* const mirrored = PlaceString(Mil(1000), Mil(1000), "电源", TopOverlayLayer, 90);
  SetShapeField(mirrored, &TextString::Height, Mil(100));
  SetShapeField(mirrored, &TextString::Mirrored, true);
  SetShapeField(PlaceString(Mil(2000), Mil(1000), "5µ Öl"), &TextString::Height, Mil(100));
  ASSERT_TRUE(WriteDxfFile(TestPath("out.dxf")));
  // The Chinese characters are written as two bytes each, while the µ and Ö of the other text
  // become \U+ with their code in four hexadecimal digits.
  EXPECT_NE(ReadBytes(TestPath("out.dxf")).find("\xB5\xE7\xD4\xB4\r\n"), std::string::npos);
  EXPECT_NE(ReadBytes(TestPath("out.dxf")).find("5\\U+00B5 \\U+00D6l"), std::string::npos);

  // Cleared so that what is found below can only come from the file.
  ClearBoard(CurrentBoard);
  BeginUndoGroup("Import DXF");
  EXPECT_EQ(ReadDxfFile(TestPath("out.dxf")), 0);
  EXPECT_EQ(BoardList().Text(), R"(
'5µ Öl' 2000 1000 90 0° L1
'电源' 1000 1000 90 90° mirrored L1
arc 500 500 200 10 0° 100° L1
arc 500 500 200 10 350° 0° L1
fill 50 50 80 80 L1
track 100 100 900 400 12 L1
)");
  // The whole import is one undo step and leaves nothing behind.
  Undo();
  EXPECT_TRUE(Found().empty());
}

TEST_F(Drawings, WhatWasMirroredLiesWhereItIsSeen) {
  const std::string fromBelow = "230\n-1.0\n";
  // The direction -1 in group 230 turns the x axis of an entity round. The arc with its centre at
  // -1 inch therefore lies at 1000 mils, and its 0 to 90 degrees become 90 to 180. The half circle
  // from -1 to -2 runs from 1000 to 2000 and keeps its upper side. The coordinates of a LINE are
  // those of the drawing itself and stay.
  EXPECT_EQ(Read("  0\nARC\n 10\n-1\n 20\n1\n 40\n0.2\n 50\n0\n 51\n90\n" + fromBelow +
                 "  0\nLWPOLYLINE\n 90\n2\n 70\n0\n 10\n-1\n 20\n1\n 42\n1\n 10\n-2\n 20\n1\n" + fromBelow +
                 "  0\nLINE\n 10\n1\n 20\n2\n 11\n2\n 21\n2\n" + fromBelow),  // always from above
            (std::vector<std::string>{"arc 1000 1000 200 1 90 180", "arc 1500 1000 500 1 0 180",
                                      "track 1000 2000 2000 2000 1"}));
}

TEST_F(Drawings, WhatIsShownInOutlineIsWrittenInOutline) {
  // In this mode tracks and arcs are written as centre lines without their width, and pads and
  // vias as outlines. They are read back 1 mil wide: the via of 50 mils becomes a circle of radius
  // 25.
  Options->DisplayModeArcs = Options->DisplayModePads = Options->DisplayModeTracks = Options->DisplayModeVias =
      DisplayDraft;
  PlaceTrack(Mil(100), Mil(100), Mil(900), Mil(400), TopLayer, Mil(12));
  PlaceArc(Mil(500), Mil(500), Mil(200), 350, 100, Mil(10));
  PlaceArc(Mil(500), Mil(500), Mil(300), 0, 360, Mil(10));
  PlaceVia(Mil(2000), Mil(2000), Mil(50));
  int x = 1000;
  // All are 60 mils high. The first is a circle of two halves; the second has half circles around
  // 1980 and 2020, as 100 less 60 leaves 40 between them, joined by two tracks. The octagon
  // reaches from 2950 to 3050 with its corners cut by 15 mils.
  for (const auto& [shape, sizeX] :
       {std::pair(RoundShape, 60), std::pair(RoundShape, 100), std::pair(OctagonalShape, 100)}) {
    Pad* pad = PlacePad(Mil(x), Mil(1000), nullptr, TopLayer);
    pad->TopShape = shape;
    SetShapeField(pad, &Pad::TopSizeX, Mil(sizeX));
    x += 1000;
  }
  // A pad on an inner layer takes its middle size: 80 wide and 60 high gives half circles 20 mils
  // apart, around 3990 and 4010.
  SetShapeField(PlacePad(Mil(x), Mil(1000), nullptr, TopLayer + 1), &Pad::MidSizeX, Mil(80));
  ASSERT_TRUE(WriteDxfFile(TestPath("out.dxf")));
  ClearBoard(CurrentBoard);
  EXPECT_EQ(ReadDxfFile(TestPath("out.dxf")), 0);
  EXPECT_EQ(BoardList().Text(), R"(
arc 1000 1000 30 1 0° 180° L1
arc 1000 1000 30 1 180° 360° L1
arc 1980 1000 30 1 90° 270° L1
arc 2000 2000 25 1 0° 360° L1
arc 2020 1000 30 1 270° 90° L1
arc 3990 1000 30 1 90° 270° L1
arc 4010 1000 30 1 270° 90° L1
arc 500 500 200 1 350° 100° L1
arc 500 500 300 1 0° 360° L1
track 100 100 900 400 1 L1
track 1980 1030 2020 1030 1 L1
track 1980 970 2020 970 1 L1
track 2950 1015 2965 1030 1 L1
track 2950 985 2950 1015 1 L1
track 2950 985 2965 970 1 L1
track 2965 1030 3035 1030 1 L1
track 2965 970 3035 970 1 L1
track 3035 1030 3050 1015 1 L1
track 3035 970 3050 985 1 L1
track 3050 985 3050 1015 1 L1
track 3990 1030 4010 1030 1 L1
track 3990 970 4010 970 1 L1
)");
}

TEST_F(Drawings, TurnedPadsLieAsOnTheBoard) {
  // The pad is 100 by 40 mils. A round one is drawn as a track 40 wide whose ends are 60 apart:
  // turned by 30 degrees, they lie 30 times the cosine, 26, and 30 times the sine, 15, from the
  // centre, thus at 974 985 and 1026 1015.
  const struct {
    int shape;
    Real rotation;
    const char *drawing, *sizes;
  } cases[] = {
      {RectangularShape, 0, "fill 950 980 1050 1020", " SX=0.1000 SY=0.0400"},
      {RectangularShape, 90, "fill 980 950 1020 1050", " SX=0.0400 SY=0.1000"},
      {RoundShape, 270, "track 1000 970 1000 1030 40", " SX=0.0400 SY=0.1000"},
      {RoundShape, 30, "track 974 985 1026 1015 40", " SX=0.1000 SY=0.0400"},
  };
  for (const auto& c : cases) {
    ClearBoard(CurrentBoard);
    Pad* pad = PlacePad(Mil(1000), Mil(1000), nullptr, TopLayer);
    pad->TopShape = c.shape;
    SetShapeField(pad, &Pad::TopSizeX, Mil(100));
    SetShapeField(pad, &Pad::TopSizeY, Mil(40));
    SetPadRotation(pad, c.rotation);
    PlaceNet("CLOCK", {pad, PlacePad(Mil(3000), Mil(1000), nullptr, TopLayer)});
    ASSERT_TRUE(WriteHyperLynxFile(TestPath("out.hyp")));
    // Quarter turns swap the two sizes in this file; at 30 degrees they stay as they are, 0.1000
    // and 0.0400.
    EXPECT_NE(ReadBytes(TestPath("out.hyp")).find(c.sizes), std::string::npos) << c.drawing;
    ASSERT_TRUE(WriteDxfFile(TestPath("out.dxf")));
    ClearBoard(CurrentBoard);
    EXPECT_EQ(ReadDxfFile(TestPath("out.dxf")), 0);
    const std::vector<std::string> found = Found();
    // Searched for, not compared as a whole, because the second pad of the net is in the drawing
    // too.
    EXPECT_NE(std::find(found.begin(), found.end(), c.drawing), found.end()) << testing::PrintToString(found);
  }
}

TEST_F(Drawings, EveryKindOfEntity) {
  EXPECT_EQ(ReadDxfFile(ProjectPath("tests/exchange/samples/drawing.dxf")), 0);
  // What is read goes to layer 1. A line without length, from 1000 500 to the same point, is kept
  // as a track.
  EXPECT_EQ(BoardList().Text(), R"(
'电源 5V' 100 3000 100 90° mirrored L1
'电源' 500 3000 100 0° L1
arc 0 4250 250 10 270° 90° L1
arc 1000 1000 500 1 0° 360° L1
arc 1100 1000 100 1 0° 360° L1
arc 2000 1000 500 1 270° 45° L1
arc 3000 1000 25 0 0° 360° L1
arc 3000 4500 500 10 270° 360° L1
arc 5000 1500 500 8 270° 90° L1
fill 2000 2000 2500 2200 L1
track 0 2050 1000 2050 1 L1
track 0 4000 3000 4000 10 L1
track 0 4500 3500 4500 20 L1
track 100 100 200 100 12 L1
track 1000 500 1000 500 1 L1
track 2975 1025 3025 975 0 L1
track 2975 975 3025 1025 0 L1
track 3000 2000 3100 2200 1 L1
track 3000 2000 3500 2000 1 L1
track 3100 2200 3400 2200 1 L1
track 3400 2200 3500 2000 1 L1
track 4000 1000 5000 1000 8 L1
track 4000 1000 5000 2000 8 L1
)");
}

TEST_F(Drawings, TakesWhatOtherProgramsWrite) {
  // Without a unit in the header, numbers are inches: 0.1 is 100 mils, and a comma may stand for
  // the point. Group 42 is the tangent of a quarter of the arc's angle, negative when clockwise: 1
  // is a half circle, -0.414213562 a quarter. The flat arc of radius 10.2 inches spans one degree,
  // so its ends lie 10.2 times the sine of half a degree, 89 mils, beside 5000, and it becomes two
  // tracks. The corners of a SOLID go crosswise: the fourth lies next to the second.
  const std::pair<const char*, std::vector<std::string>> cases[] = {
      // A value 0 and an unknown entity before the one that counts.
      {"  0\nDIMENSION\n 70\n0\n  0\nLINE\n  8\n0\n 10\n0,1\n 20\n0.1\n 11\n0.2\n 21\n0.1\n",
       {"track 100 100 200 100 1"}},
      {"  0\nTEXT\n  1\n\\U+7535A\n 10\n1\n 20\n1\n 40\n0.1\n", {"电A 1000 1000 100 0"}},
      {"  0\nTEXT\n  1\n电\n 10\n1\n 20\n1\n 40\n0.1\n", {"电 1000 1000 100 0"}},
      // Half a circle, and a quarter the other way round.
      {"  0\nPOLYLINE\n 40\n0.01\n  0\nVERTEX\n 10\n1\n 20\n1\n 42\n1\n  0\nVERTEX\n 10\n2\n 20\n1\n 42\n-0.414213562\n"
       "  0\nVERTEX\n 10\n3\n 20\n2\n  0\nSEQEND\n",
       {"arc 1500 1000 500 10 180 0", "arc 3000 1000 1000 10 90 180"}},
      // Flat arcs: the centre is below the board, the radius larger than that of any arc.
      {"  0\nARC\n 10\n5\n 20\n-10\n 40\n10.2\n 50\n89.5\n 51\n90.5\n",
       {"track 4911 200 5000 200 1", "track 5000 200 5089 200 1"}},
      {"  0\nARC\n 10\n5\n 20\n30\n 40\n29\n 50\n269.5\n 51\n270.5\n",
       {"track 4747 1001 4916 1000 1", "track 4916 1000 5084 1000 1", "track 5084 1000 5253 1001 1"}},
      {"  0\nLWPOLYLINE\n 43\n0.0\n 10\n1\n 20\n1\n 10\n2\n 20\n1\n", {"track 1000 1000 2000 1000 1"}},
      {"  0\nSOLID\n 10\n0\n 20\n0\n 11\n1\n 21\n0\n 12\n0\n 22\n1\n 13\n1\n 23\n1\n", {"fill 0 0 1000 1000"}},
      // A triangle, whose last corner may stand twice.
      {"  0\nSOLID\n 10\n0\n 20\n0\n 11\n1\n 21\n0\n 12\n0.5\n 22\n1\n",
       {"track 0 0 1000 0 1", "track 0 0 500 1000 1", "track 500 1000 1000 0 1"}},
      {"  0\nTRACE\n 10\n0\n 20\n0\n 11\n0\n 21\n0.1\n 12\n1\n 22\n0\n 13\n1\n 23\n0.1\n", {"track 0 50 1000 50 1"}},
  };
  for (const auto& [entities, expected] : cases) {
    // Each case is compared with all that is on the board, so the one before has to go.
    ClearBoard(CurrentBoard);
    EXPECT_EQ(Read(entities), expected) << entities;
    EXPECT_EQ(leftOut.OutOfRange, 0);
  }
  ClearBoard(CurrentBoard);
  // Numbers far beyond the board, even 1e300, must not be converted: the entity is left out whole
  // and counted, though one end of the line would fit.
  for (const char* entities :
       {"  0\nCIRCLE\n 10\n1e9\n 20\n0\n 40\n1\n", "  0\nLINE\n 10\n100\n 20\n0\n 11\n1e300\n 21\n0\n"}) {
    EXPECT_TRUE(Read(entities).empty());
    EXPECT_EQ(leftOut.OutOfRange, 1);
  }
  const std::string line = "  0\nLINE\n 10\n25.4\n 20\n0\n 11\n50.8\n 21\n0\n";
  // Either entry makes the unit millimetres, so 25.4 gives 1000 mils.
  for (const char* unit : {"  9\n$INSUNITS\n 70\n4\n", "  9\n$MEASUREMENT\n 70\n1\n"}) {
    EXPECT_EQ(Read(line, unit), std::vector<std::string>{"track 1000 0 2000 0 1"}) << unit;
    ClearBoard(CurrentBoard);
  }
  // When both stand in the header, $INSUNITS counts: 1 means inches, and 25.4 becomes 25400 mils
  // in spite of the metric $MEASUREMENT.
  EXPECT_EQ(Read(line, "  9\n$MEASUREMENT\n 70\n1\n  9\n$INSUNITS\n 70\n1\n"),
            std::vector<std::string>{"track 25400 0 50800 0 1"});
  ClearBoard(CurrentBoard);
  // Group 67 with 1 marks what belongs to the sheet around the drawing, not to the drawing itself.
  const std::string inMils = "  0\nLINE\n 10\n1000\n 20\n0\n 11\n2000\n 21\n0\n", ofSheet = " 67\n1\n";
  const std::string polyline = "  0\nLWPOLYLINE\n 10\n0\n 20\n0\n 10\n9\n 20\n9\n",
                    guide = "  0\nVERTEX\n 10\n9\n 20\n9\n 70\n16\n";  // of a curve
  // Unit 9 is mils, so 1000 stays 1000. Only the first line counts: the second and the LWPOLYLINE
  // belong to the sheet, and the POLYLINE has only guide points, flag 16, which are not corners of
  // its course.
  EXPECT_EQ(Read(inMils + inMils + ofSheet + polyline + ofSheet + "  0\nPOLYLINE\n" + guide + guide,
                 "  9\n$MEASUREMENT\n 70\n1\n  9\n$INSUNITS\n 70\n9\n"),
            std::vector<std::string>{"track 1000 0 2000 0 1"});
  ClearBoard(CurrentBoard);
  // Checked in the units of the board, since the whole mils of Found would hide a small error over
  // 100 mm.
  Read("  0\nLINE\n 10\n0.1\n 20\n0\n 11\n100\n 21\n0\n", "  9\n$INSUNITS\n 70\n4\n");
  ForEachTrack([](Track* track) { EXPECT_NEAR(track->X2, MmToUnits(100), 10) << "100 mm"; });
  ClearBoard(CurrentBoard);
  // The header names the code page of the text. 96 and 9F are a dash and Ÿ in ANSI_1252 but
  // control characters in Latin-1, so the two are told apart here.
  EXPECT_EQ(
      Read("  0\nTEXT\n  1\n\xD8 5 \xB0 \x96 \x9F\n 10\n1\n 20\n1\n 40\n0.1\n", "  9\n$DWGCODEPAGE\n  3\nANSI_1252\n"),
      std::vector<std::string>{"Ø 5 ° – Ÿ 1000 1000 100 0"});
  ClearBoard(CurrentBoard);
  // A text that reaches to the left of the board from its place on it.
  EXPECT_EQ(Read("  0\nTEXT\n  1\nTitle\n 10\n0.2\n 20\n1\n 40\n0.1\n 50\n180\n"),
            std::vector<std::string>{"Title 1200 1000 100 180"});
}

TEST_F(Drawings, CountFromTheOriginOfTheBoard) {
  PlaceTrack(Mil(100), Mil(100), Mil(300), Mil(100));
  // One that reaches below the board moves the origin, not the board, and the next one fits to it.
  const std::string below = "  0\nLINE\n 10\n-1\n 20\n0.2\n 11\n0\n 21\n0.2\n 39\n0.01\n";
  // The line begins at -1 inch but is put at 1000 mils, which moves the origin to 2000. The track
  // that was there stays at 100. Group 39, the thickness, gives the width of 10.
  EXPECT_EQ(Read(below), (std::vector<std::string>{"track 100 100 300 100 10", "track 1000 200 2000 200 10"}));
  Undo();
  // The origin belongs to the undo step, and Redo has to bring it back for the next import.
  EXPECT_EQ(GetOriginX(), 0);
  Redo();
  // Its centre at 0 falls on the moved origin, at 2000. The arc is the first line because "arc"
  // sorts before "track".
  EXPECT_EQ(Read("  0\nCIRCLE\n 10\n0\n 20\n0.2\n 40\n0.1\n")[0], "arc 2000 200 100 1 0 0");
  ASSERT_TRUE(WriteDxfFile(TestPath("out.dxf")));
  // Written from the origin too: 1000 less 2000 mils is -1 inch, so the file has the numbers that
  // were read.
  EXPECT_NE(ReadBytes(TestPath("out.dxf")).find(" 10\r\n-1.000000\r\n 20\r\n0.200000\r\n"), std::string::npos);
  // An origin that the user has set stays where it is.
  ClearBoard(CurrentBoard);
  // From this origin, -1 inch would lie at -900 mils, off the board. Since the origin may not
  // move, the line is left out and counted.
  SetOrigin(Mil(100), 0);
  EXPECT_TRUE(Read(below + "  0\nSPLINE\n  0\nINSERT\n  2\nA\n  0\nINSERT\n  2\nB\n").empty());
  EXPECT_EQ(leftOut.OutOfRange, 1);
  // Kinds that cannot be read are counted by name, apart from those out of range.
  EXPECT_EQ(leftOut.NotKnown, (std::map<std::string, int>{{"INSERT", 2}, {"SPLINE", 1}}));
}

TEST_F(Drawings, TheFileForSimulationTellsDevicesApart) {
  // All parts lie at the same place, as only their designators and comments matter here.
  const auto part = [](const char* designator, const char* text, int pads) {
    Component* component = NameComponent(PlaceComponent(Mil(1000), Mil(1000), pads), designator);
    TextString comment;
    comment.Text = text;
    SetComponentComment(component, NewString(comment));
  };
  // The letter stands where the decimal point would: 4K7 is 4700, 0R5 is 0.5 and 4µ7 is 0.0000047.
  // From "10 k 1%" the space and the tolerance are dropped, which leaves 10000.
  part("R1", "4K7", 2);
  part("R2", "10 k 1%", 2);
  part("R3", "0R5", 2);
  part("C2", "4µ7", 2);
  part("C1", "100nF", 2);
  part("U1", "NE 555", 8);
  part("J1", "CONN", 8);
  // The comment outweighs the designator: C9 is written as BD and not as a capacitor, with its
  // name in capitals.
  part("C9", "Hyperlynx BD, Ferrite", 2);
  // An arc on the keep-out layer becomes part of the board's outline. In inches, it runs from 1.5
  // 1.0 at 0 degrees to 1.0 1.5 at 90 around the centre 1.0 1.0.
  PlaceArc(Mil(1000), Mil(1000), Mil(500), 0, 90, Mil(10), KeepOutLayer);
  ASSERT_TRUE(WriteHyperLynxFile(TestPath("out.hyp")));
  const std::string text = ReadBytes(TestPath("out.hyp"));
  // These lines end at L=, so the layer of a part is not checked.
  for (const char* line : {"(R REF=R1 VAL=4700.000 L=", "(R REF=R2 VAL=10000.000 L=", "(R REF=R3 VAL=0.500 L=",
                           "(C REF=C2 VAL=0.000004700000 L=", "(C REF=C1 VAL=0.000000100000 L=",
                           "(IC REF=U1 NAME=NE555 L=", "(J REF=J1 NAME=CONN L=", "(BD REF=C9 NAME=FERRITE L=",
                           "(PERIMETER_ARC X1=1.5000 Y1=1.0000 X2=1.0000 Y2=1.5000 XC=1.0000 YC=1.0000 R=0.5000)"})
    EXPECT_NE(text.find(line), std::string::npos) << line << "\n" << text;
}

}  // namespace
}  // namespace kdx
