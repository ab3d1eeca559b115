// gerber_import_test.cpp: films read back: the program's own, those of others, and damaged ones.
#include "output/gerber_import.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <fstream>
#include <initializer_list>
#include <string>
#include <vector>

#include "boarddb/lists.h"
#include "boarddb/settings.h"
#include "common/value_scope.h"
#include "output/aperture_table.h"
#include "output/gerber_numbers.h"
#include "output/gerber_run.h"
#include "output/plot_shapes.h"
#include "platform/dialog.h"
#include "support/boards.h"
#include "support/files.h"

using namespace kdx;

namespace {

// A film is read into a board, and the board is then compared as text. Read puts the film into a
// file and reads it to one layer; On lists what lies on that layer. The list is sorted and in
// whole mils, so the order of the records and tiny differences from rounding don't matter.
// ApertureTable belongs to the program and is emptied after a test.
struct GerberImport : testing::Test {
  TestBoard board;

  void TearDown() override { ApertureTable.clear(); }

  static void Read(const std::string& film, int layer = TopLayer) {
    std::ofstream(TestPath("a.GTL"), std::ios::binary) << film;  // many in a row: not flushed to the disk
    ReadGerberFile(TestPath("a.GTL"), layer);
  }

  // What lies on a layer, in whole mils, sorted.
  static std::vector<std::string> On(int layer) {
    std::vector<std::string> records;
    const auto add = [&](const char* kind, std::initializer_list<double> numbers) {
      // Angles and shapes are rounded like lengths. A round pad of 10 mils at 1000, 1000 gives
      // "pad 1000 1000 10 10 1".
      std::string text = kind;
      for (const double number : numbers) text += " " + std::to_string(std::lround(number));
      records.push_back(text);
    };
    // One mil is 10000 units.
    const auto mils = [](Length value) { return value / 10000.0; };
    for (const Track* t = FirstLayerTrack(layer); t; t = NextTrack(t)) Add(t, add, mils);
    // Tracks are not all in the list of the layer: horizontal, vertical and short ones lie in 512
    // buckets each. A list left out here would hide its tracks from the comparisons.
    for (int bucket = 0; bucket < 512; ++bucket) {
      for (const Track* t = GetHorizontalTrackHead(bucket, layer); t; t = NextTrack(t)) Add(t, add, mils);
      for (const Track* t = GetVerticalTrackHead(bucket, layer); t; t = NextTrack(t)) Add(t, add, mils);
      for (const Track* t = GetShortTrackHead(bucket, layer); t; t = NextTrack(t)) Add(t, add, mils);
    }
    for (const Fill* f = FirstLayerFill(layer); f; f = NextFill(f))
      add("fill", {mils(f->X1), mils(f->Y1), mils(f->X2), mils(f->Y2)});
    for (const Arc* a = FirstLayerArc(layer); a; a = NextArc(a))
      add("arc", {mils(a->X), mils(a->Y), mils(a->Radius), a->StartAngle, a->EndAngle, mils(a->Width)});
    for (const Pad* p = FirstLayerPad(layer); p; p = NextPad(p))
      add("pad", {mils(p->X), mils(p->Y), mils(p->TopSizeX), mils(p->TopSizeY), double(p->TopShape)});
    std::sort(records.begin(), records.end());
    return records;
  }
  static void Add(const Track* t, auto add, auto mils) {
    add("track", {mils(t->X1), mils(t->Y1), mils(t->X2), mils(t->Y2), mils(t->Width)});
  }
};

using Records = std::vector<std::string>;

}  // namespace

TEST_F(GerberImport, ReadsBackWhatWasWritten) {
  // Places on the film count from the origin, so the reader has to add it again to get the same
  // board.
  SetOrigin(Mil(2000.3), Mil(500));
  PlaceTrack(Mil(1000), Mil(1000), Mil(2000), Mil(1500), TopLayer, Mil(12));
  PlaceArc(Mil(3000), Mil(3000), Mil(500), 0, 360, Mil(10));
  PlaceArc(Mil(3000), Mil(3000), Mil(300), 270, 90, Mil(10));
  Pad* pad = PlacePad(Mil(2000), Mil(3000), nullptr, TopLayer);
  pad->TopShape = OctagonalShape;
  PlacePad(Mil(2500), Mil(3000), nullptr, TopLayer)->TopShape = RectangularShape;
  const Records expected = On(TopLayer);
  // One track, two arcs and two pads. If On missed a kind, the comparisons below would prove
  // little.
  ASSERT_EQ(expected.size(), 5u);
  GetPhotoplotSettings().EmbeddedApertures = true;
  GetPhotoplotSettings().SoftwareArcs = GetPhotoplotSettings().CentreOnFilm = false;
  GetPhotoplotSettings().FlashPadShapes = true;
  GetOutputSettings().PlotLayers.fill(false);
  GetOutputSettings().PlotLayers[TopLayer] = true;
  CreateApertureListFromShapes();
  // Nothing on the board uses this relief. It shows that the apertures of a film come back with
  // their sizes even when no shape needs them.
  ApertureEntry relief{.DCode = 500, .Shape = 4, .Use = 3, .SizeX = Mil(60), .SizeY = Mil(60)};
  relief.ReliefWidth = Mil(8);
  relief.ReliefGap = Mil(12);
  ApertureTable.push_back(relief);

  for (const bool inMil : {true, false}) {
    SCOPED_TRACE(inMil);
    SetDisplayImperial(inMil);
    ASSERT_EQ(WriteGerberFiles(TestPath("f.1")), GerberResult::Finished);
    // Emptied so that the sizes have to come out of the film. Reading fills the table again, and
    // the next round writes its film with what was read.
    ApertureTable.clear();
    // Each round reads to a layer of its own, so its records mix neither with the originals on the
    // top layer nor with those of the other round.
    const int layer = inMil ? 2 : 3;
    ReadGerberFile(TestPath("f.1.GTL"), layer);
    EXPECT_EQ(On(layer), expected) << ReadBytes(TestPath("f.1.GTL"));
    const ApertureEntry* read = GetApertureByDCode(500);
    ASSERT_TRUE(read);
    // Ten units are 0.000001 inch, the last of the six decimals that a size has in the film.
    EXPECT_NEAR(read->SizeX, Mil(60), 10);
    EXPECT_NEAR(read->ReliefGap, Mil(12), 10);
    EXPECT_NEAR(read->ReliefWidth, Mil(8), 10);
  }

  // Mirrored twice it is the same board again.
  GetOutputSettings().FlipLayers[TopLayer] = true;
  // The first film shows the board mirrored, and reading it replaces the original. Written through
  // the mirror once more, it has to equal the original again, so the comparison must fail in the
  // first round and hold in the second.
  for (const bool isBack : {false, true}) {
    SCOPED_TRACE(isBack);
    ASSERT_EQ(WriteGerberFiles(TestPath("m")), GerberResult::Finished);
    // The old records have to go first, or those of the film would be added to them.
    ForEachTrack([](Track* track) { FreeTrack(track); });
    ForEachArc([](Arc* arc) { FreeArc(arc); });
    ForEachPad([](Pad* pad) { FreePad(pad); });
    ReadGerberFile(TestPath("m.GTL"), TopLayer);
    EXPECT_EQ(On(TopLayer) == expected, isBack) << testing::PrintToString(On(TopLayer));
  }

  const TestBoard other;
  // The new board needs the origin with which the film was written, or everything would lie
  // somewhere else.
  SetOrigin(Mil(2000.3), Mil(500));
  ReadGerberFiles(TestPath("f.1.GTL"), [] { EXPECT_FALSE(On(TopLayer).empty()); });
  EXPECT_EQ(On(TopLayer), expected);
}

TEST_F(GerberImport, ReadsBlocks) {
  // With four decimals of an inch, X10000 is 1000 mils. The octagon D12 is given across its
  // corners: 108.239 mils times the cosine of 22.5 degrees are the 100 mils across its sides that
  // the pad gets.
  const std::string start = "%FSLAX24Y24*%%MOIN*%%ADD10C,0.010*%%ADD11R,0.020X0.040*%%ADD12P,0.108239X8X22.5*%D10*";
  // Arcs run counterclockwise on the board, so a G02 from 0 degrees to 90 comes out with its ends
  // exchanged, as 90 to 360. A region becomes fills that overlap by 2 mils, such as one up to 2000
  // and the next from 1998, so that no gap opens between them.
  const struct {
    // Each film goes on after the common start, with D10 chosen. A command stays in force until
    // another comes, so Y+20000* after a D01 draws as well. A last block without its * is dropped.
    const char* film;
    // A stroke with the rectangle D11 of 20 by 40 mils along X, from 1000 to 2000, covers half the
    // aperture more on each side: a fill from 990, 980 to 2010, 1020. A slanting one cannot be a
    // fill and becomes a track as wide as the shorter side, 20.
    Records expected;
  } cases[] = {
      {"X10000Y10000D02*X20000D01*Y+20000*", {"track 1000 1000 2000 1000 10", "track 2000 1000 2000 2000 10"}},
      {"X10000Y10000D02*X20000D01*X30000D03*", {"pad 3000 1000 10 10 1", "track 1000 1000 2000 1000 10"}},
      {"X10000Y10000D03*X20000*D11*Y20000*", {"pad 1000 1000 10 10 1", "pad 2000 1000 10 10 1"}},
      {"D11*X10000Y10000D02*X20000D01*Y20000X30000D01*", {"fill 990 980 2010 1020", "track 2000 1000 3000 2000 20"}},
      {"D99*X10000Y10000D02*X20000D01*", {"track 1000 1000 2000 1000 10"}},
      {"G54D12*X10000Y10000D03*", {"pad 1000 1000 100 100 3"}},
      {"G04 D11 X5Y5D03 100% *%LPD*%%TF.Part,X1Y1D03*%X10000Y10000D03*", {"pad 1000 1000 10 10 1"}},
      {"G75*X20000Y10000D02*G02X20000Y10000I-5000D01*", {"arc 1500 1000 500 0 360 10"}},
      {"G75*X20000Y10000D02*G02I-5000D01*", {"arc 1500 1000 500 0 360 10"}},
      {"G75*X20000Y10000D02*G03X15000Y15000I-5000J0D01*", {"arc 1500 1000 500 0 90 10"}},
      {"G75*X20000Y10000D02*G02X15000Y15000I-5000J0D01*", {"arc 1500 1000 500 90 360 10"}},
      {"G4 X5Y5D03*G75*X20000Y10000D02*G3X15000Y15000I-5000J0D01*", {"arc 1500 1000 500 0 90 10"}},
      {"G75*X50890Y1996D02*G03X49110Y1996I-890J-101996D01*",  // a flat one, with its centre below the board
       {"track 4911 200 5000 200 10", "track 5000 200 5089 200 10"}},
      {"X20000Y10000D02*G02X15000Y5000I5000J0D01*", {"arc 1500 1000 500 270 360 10"}},
      {"X10000Y10000D02*G03X15000Y5000I5000J0D01*", {"arc 1500 1000 500 180 270 10"}},
      {"X10000Y10000D02*G02X15000Y5000I5000D02*G01X20000D01*", {"track 1500 500 2000 500 10"}},
      {"G36*X10000Y10000D02*X30000D01*Y20000D01*X20000D01*Y30000D01*X10000D01*Y10000D01*G37*",
       {"fill 1000 1000 3000 2000", "fill 1000 1998 2000 3000"}},
      {"%AMRR*0 A box*4,1,4,$2,$3,$4,$5,$6,$7,$8,$9,$2,$3,0*1,1,$1+$1,$2,$3*1,1,$1x2,$4,$5*1,1,$1+$1,$6,$7*\n1,1,$1+$1,"
       "$8,$9*20,1,$1+$1,$2,$3,$4,$5,0*20,1,$1+$1,$4,$5,$6,$7,0*20,1,$1+$1,$6,$7,$8,$9,0*20,1,$1+$1,$8,$9,$2,$3,0*%"
       "%ADD30RR,0.005X-0.025X0.015X-0.025X-0.015X0.025X-0.015X0.025X0.015X0*%D30*X10000Y10000D03*",
       {"pad 1000 1000 60 40 2"}},
      {"%AMC*1,1,0.05,0.01,0*%%ADD30C_*%%AMD*21,1,0.1,0.1,0,0,0*21,1,0.1,0.1,0.2,0.2,0*%%ADD30D*%D30*X10000Y10000D03*",
       {"fill 1150 1150 1250 1250", "fill 950 950 1050 1050"}},
      {"%AMQ*4,1,3,-0.05,-0.02,0.05,-0.02,0.05,0.02,-0.05,0.02,0*%%ADD30Q*%D30*X10000Y10000D03*",  // not closed
       {"pad 1000 1000 100 40 2"}},
      {"%AMH*21,1,0.1,0.1,0,0,0*21,0,0.06,0.06,0,0,0*%%ADD30H*%D30*X10000Y10000D03*", {"fill 950 950 1050 1050"}},
      {"%FSLIX24Y24*%X10000Y10000D02*X10000D01*Y10000*",
       {"track 1000 1000 2000 1000 10", "track 2000 1000 2000 2000 10"}},
      {"%AMOC8*5,1,8,0,0,1.08239X$1,22.5*%%ADD30OC8,0.06*%D30*X10000Y10000D03*", {"pad 1000 1000 60 60 3"}},
      {"G71*D10*X254000Y254000D03*", {"pad 1000 1000 10 10 1"}},
      {"%LPC*%X10000Y10000D03*%LPD*%X20000D03*", {"pad 2000 1000 10 10 1"}},
      {"%SRX2Y1I1J0*%X10000Y10000D03*%SR*%", {"pad 1000 1000 10 10 1"}},
      {"%ABD20*%X10000Y10000D03*%AB*%D20*X30000D03*D10*X20000Y10000D03*", {"pad 2000 1000 10 10 1"}},
      {"%LR45.0*%X10000Y10000D03*%LR0*%", {"pad 1000 1000 10 10 1"}},
      {"%IPPOS*%%OFA0.0B0*%%SFA1.0B1.0*%%MIA0B0*%X10000Y10000D03*", {"pad 1000 1000 10 10 1"}},
      {"X10000Y10000D02*G91*X10000D01*G90*X30000D01*",
       {"track 1000 1000 2000 1000 10", "track 2000 1000 3000 1000 10"}},
      {"%ADD40000C,0.050*%D40000*X10000Y10000D03*", {"pad 1000 1000 50 50 1"}},
      {"X10000Y10000D02*X20000D01*X300", {"track 1000 1000 2000 1000 10"}},           // cut off
      {"%AMTHD1*\r\n7,0,0,0.062,0.050,0.010,45\r\n%%AD20THD1*%D20*X10000Y10000D03*",  // of older versions
       {"arc 1000 1000 31 0 25 12", "arc 1000 1000 31 155 205 12", "arc 1000 1000 31 245 295 12",
        "arc 1000 1000 31 335 360 12", "arc 1000 1000 31 65 115 12"}},
  };
  for (const auto& [film, expected] : cases) {
    SCOPED_TRACE(film);
    const std::string_view text = film;
    // These commands are not carried out, and the user is told so. The answer has to be queued
    // before the film is read, because the message opens during the reading.
    for (const char* leftOut : {"%LPC", "*21,0,", "%SRX2", "%AB", "%LR4"})
      if (text.find(leftOut) != text.npos) ScriptDialog("OK_STOP", ButtonOk);
    const TestBoard fresh;
    // Apertures of the film before would otherwise be found by the next one.
    ApertureTable.clear();
    Read(start + film);
    EXPECT_EQ(On(TopLayer), expected);
  }

  {
    const TestBoard fresh;
    // Zeros at the end are left out here, so 01 means 01.0000 inch. Y is -1000 mils, and the film
    // is moved up by 20000 mils to lie on the board, at 19000.
    Read("%FSTAX24Y24*%D10*X01Y-01D03*");  // without the zeros at the end, and below the board
    EXPECT_EQ(On(TopLayer), Records{"pad 1000 19000 10 10 1"});
    WriteWholeFile(TestPath("b-F_Cu.gtl"), "%FSTAX24Y24*%D10*X01Y-01D03*");
    WriteWholeFile(TestPath("b-B_Cu.gbl"), "%FSTAX24Y24*%D10*X01Y01D03*");
    // This film has nothing below zero, but the other film beside it has. Both must move by the
    // same 20000 mils or the layers would not fit together, so Y 1000 becomes 21000.
    ReadGerberFile(TestPath("b-B_Cu.gbl"), BottomLayer);
    EXPECT_EQ(On(BottomLayer), Records{"pad 1000 21000 10 10 1"}) << "as the others of its board";
  }
  const TestBoard fresh;
  // 25400 with three decimals is 25.4 mm, or 1000 mils, and 2.54 mm are 100 mils. The display
  // changes to millimetres along with the film.
  Read("%FSLAX53Y53*%%MOMM*%%ADD10C,2.54*%D10*X25400Y25400D03*", BottomLayer);
  EXPECT_EQ(On(BottomLayer), Records{"pad 1000 1000 100 100 1"});
  EXPECT_FALSE(IsDisplayImperial());
  // The user has a D10 with a hole, and the film defines its own D10. The pad takes its size from
  // the film, while this entry must stay as it is.
  ApertureTable = {{.DCode = 10, .Use = FlashOnly, .HoleSize = Mil(5)}};
  const TestBoard planes;
  Read(start + "X10000Y10000D03*", FirstPlaneLayer);
  EXPECT_EQ(GetPadSizeXOnLayer(FirstLayerPad(FirstPlaneLayer), FirstPlaneLayer), Mil(10)) << "no ring around it";
  EXPECT_EQ(ApertureTable[0].HoleSize, Mil(5)) << "the user's own films need it";
  const TestBoard thin;
  // The height of 0 becomes 10 units, or 0.001 mil, both for the flash and for the stroke, so that
  // no record is without a size.
  Read(start + "%ADD30R,0.06X0*%D30*X10000Y10000D03*X20000Y10000D02*X30000D01*");
  EXPECT_EQ(FirstLayerPad(TopLayer)->TopSizeY, 10) << "what is thinner has no size in files";
  ForEachFill([](Fill* fill) { EXPECT_EQ(fill->Y2 - fill->Y1, 10); });
}

TEST_F(GerberImport, FindsTheSizesInTheListBesideTheFilm) {
  PlaceTrack(Mil(1000), Mil(1000), Mil(2000), Mil(1500), TopLayer, Mil(12));
  GetPhotoplotSettings().EmbeddedApertures = false;
  GetOutputSettings().PlotLayers.fill(false);
  GetOutputSettings().PlotLayers[TopLayer] = true;
  CreateApertureListFromShapes();
  ASSERT_EQ(WriteGerberFiles(TestPath("f")), GerberResult::Finished);
  // A table with another size: the 12 mils have to come from the list beside the film, and the
  // table must not change.
  ApertureTable = {{.DCode = 10, .SizeX = Mil(99), .SizeY = Mil(99)}};  // of another board
  ReadGerberFile(TestPath("f.GTL"), 2);
  EXPECT_EQ(On(2), Records{"track 1000 1000 2000 1500 12"});
  EXPECT_EQ(ApertureTable[0].SizeX, Mil(99));

  // With neither a list nor a table the widths are unknown. An answer that is still unused at the
  // end would mean that no message had opened.
  DeleteFileIfExists(TestPath("f.ATL"));
  ApertureTable.clear();
  ScriptDialog("OK_STOP", ButtonOk);
  ReadGerberFile(TestPath("f.GTL"), 3);
  EXPECT_TRUE(TakeUnusedScripts().empty()) << "nobody said that the widths are unknown";
}

TEST_F(GerberImport, SurvivesDamage) {
  // Damaged films can bring up messages for which no answer is queued, and here that is no
  // failure.
  const ValueScope<decltype(whenScriptFails)> messages(whenScriptFails, [](const std::string&) {});
  // It holds numbers out of range or not numbers at all, negative sizes, a D code that is too
  // large, a division by zero, brackets that don't close and empty commands.
  const std::string film =
      "%FSLAX99Y99*%\n%MOMM*%\n%AMTHD1*\n7,0,0,9e99,-5,nan,45*\n%\n%ADD10THD1*%\n%ADD11C,1e999*%\n%ADD99999C,1*%\n%AD*%"
      "\n"
      "%ADD12R,-5*%\nD10*\nX99999999999999999999Y-99999999999999999999D03*\nD11*\nX1Y1D01*\nG75*\n"
      "G02X-999999999999Y999999999999I-999999999999J999999999999D01*\nD12*\nXYD01*\nD*\nG*\n%\n*%*\n"
      "%AMQ*$3=$1x(2-$2)/0*4,1,9,0,0,$1,0,1,$3x1e9*5,1,8,0,0,1,45*20,1,9e99,0,0,$9,1,0*((((1,1,2*%\n%ADD13Q,1X2*%\n"
      "D13*\nX1Y1D03*\nG36*\nX0Y0D02*\nX900000000Y0D01*\nG03X900000000Y900000000I0J450000000D01*\n"
      "X999999999Y-5D01*\nG37*\nM02*\n";
  // Each step reads two films: one cut off at this place, and one of full length with a single
  // character exchanged. Records pile up on the same board and are checked together after the
  // loop.
  for (std::size_t end = 0; end <= film.size(); end += 3) {
    Read(film.substr(0, end));
    std::string changed = film;
    // When end equals the length there is no character to exchange.
    if (end < film.size()) changed[end] = "*%,XD-"[end % 6];
    Read(changed);
  }
  // Counted because the checks inside would also pass if no pad had been read.
  int pads = 0;
  ForEachPad([&](Pad* pad) {
    ++pads;
    // The film asks for sizes of -5 and for places with twenty digits, and neither may get onto
    // the board as it stands.
    EXPECT_TRUE(pad->TopSizeX > 0 && pad->TopSizeY > 0 && std::abs(pad->X) <= maxCoordinate);
  });
  EXPECT_GT(pads, 0);
  ForEachTrack([](Track* track) { EXPECT_GT(track->Width, 0); });
}
