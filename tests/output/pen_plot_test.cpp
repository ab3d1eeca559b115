// pen_plot_test.cpp: what a pen plotter is told, through files and serial ports.
#include <fcntl.h>
#include <gtest/gtest.h>
#include <unistd.h>

#include <cstdlib>
#include <thread>

#include "boarddb/constructors.h"
#include "boarddb/settings.h"
#include "geometry/arcs.h"
#include "output/plot_run.h"
#include "output/plotter.h"
#include "platform/dialog.h"
#include "platform/serial_port.h"
#include "support/editing.h"
#include "support/files.h"

namespace kdx {
namespace {

// Plots small boards to a file and compares the commands as text. Most expected numbers are
// distances from the lower left corner of everything on the board, line widths included.
struct PenPlots : testing::Test {
  TestBoard board;
  PlotterSettings& settings = GetPlotterSettings();

  void SetUp() override {
    settings.PrintLayerSpacing = 0;
    // A pen of thickness 0 counts as absent, so pen 1 is the only one left unless a test gives
    // another pen a thickness.
    for (int pen = 2; pen <= 8; ++pen) settings.PlotterPens[pen].PenThickness = 0;
  }
  // Replaces the earlier choice rather than adding to it.
  static void Choose(std::initializer_list<int> codes) {
    GetOutputSettings().PlotLayers.fill(false);
    for (const int code : codes) GetOutputSettings().PlotLayers[code] = true;
  }
  // Returns what is in the file after the run. When PlotBoard gives up, that is still the previous
  // plot, which the test of aborted plots relies on.
  static std::string Plot(bool composite) {
    const std::string name = TestPath("a.PLT");
    PlotBoard(composite, {[&] { return OpenPlotFile(name); }, {}});
    return ReadBytes(name);
  }
};

// The corner of the board lies at 995, 995 mil.
TEST_F(PenPlots, ThinTracksAreStrokesAndWideOnesOutlinesInBothLanguages) {
  // The far end lies 2000 - 995 = 1005 mil from the corner. HP-GL has 1016 units to the inch, so
  // 1005 becomes 1021 and 5 stays 5; the second language takes the mils as they are.
  PlaceTrack(Mil(1000), Mil(1000), Mil(2000), Mil(1000));
  Choose({1});
  EXPECT_EQ(Plot(false), "IN;\x1b.P1:SP1;VS8 PA5,5;PD;PA1021,5;PU;SP0;SP0;");
  Choose({1, 16});
  // The same track on the other side gives the same strokes, so the two layers differ only by the
  // PG; between them.
  PlaceTrack(Mil(1000), Mil(1000), Mil(2000), Mil(1000), BottomLayer);
  EXPECT_EQ(Plot(false), "IN;\x1b.P1:SP1;VS8 PA5,5;PD;PA1021,5;PU;SP0;PG;SP1;VS8 PA5,5;PD;PA1021,5;PU;SP0;SP0;");
  Choose({1});
  settings.PlotLanguage = 1;
  EXPECT_EQ(Plot(false), ";: EC1 H P1 V3 A 5,5  D A 1005,5  U P0 P0 ");

  // 40 mil, with a pen of 13 mil: at 27 and at 6.2 mil.
  SetShapeField(PlaceTrack(Mil(1000), Mil(3000), Mil(2000), Mil(3000), BottomLayer), &Track::Width, Mil(40));
  Choose({16});
  const std::string wide = Plot(false);
  // Each of the two outlines has a round end at both ends of the track, which makes 4 arcs. The
  // thin track on this layer is a plain stroke and adds none.
  int arcs = 0;
  for (std::size_t at = wide.find("CA "); at != std::string::npos; at = wide.find("CA ", at + 1)) ++arcs;
  EXPECT_EQ(arcs, 4) << wide;
}

// The plotter turns by whole degrees only: 10 mil are lost on this arc, or 15 too many drawn.
TEST_F(PenPlots, ArcsEndWhereTheyShould) {
  // This layer is not plotted, but the track still holds the corner of the board at 995, 995,
  // which puts the centre of the arcs at 5, 5.
  PlaceTrack(Mil(1000), Mil(1000), Mil(1100), Mil(1000), BottomLayer);
  // From 10 degrees these are sweeps of 0.4 and 10.6 degrees, one just above a whole number and
  // one well past it. At a radius of 1400 mil, 0.4 degrees are about 10 mil.
  for (const double end : {10.4, 20.6}) {
    Arc arc;
    arc.X = arc.Y = Mil(1000);
    arc.Radius = Mil(1400);
    arc.Width = Mil(10);
    arc.StartAngle = 10;
    arc.EndAngle = end;
    NewArcAndAdd(arc);
  }
  Choose({1});
  settings.PlotLanguage = 1;
  const std::string plot = Plot(false);
  for (const double end : {10.4, 20.6}) {
    // The end is worked out in mils from the corner, as the second language writes it: for 10.4
    // degrees the plot must contain 1382,258.
    const Point at = PointOnCircle(5, 5, 1400, end);
    const std::string place = std::to_string(std::lround(at.X)) + "," + std::to_string(std::lround(at.Y));
    EXPECT_NE(plot.find(place), std::string::npos) << place << " in " << plot;
  }
}

TEST_F(PenPlots, ArcsMayBeWiderThanTheirCircle) {
  Arc arc;
  arc.X = arc.Y = Mil(1000);
  arc.Radius = Mil(10);
  arc.Width = Mil(40);
  arc.StartAngle = 0;
  arc.EndAngle = 90;
  NewArcAndAdd(arc);
  Choose({1});
  settings.PlotLanguage = 1;
  // The pen's middle runs (40 - 10) / 2 = 15 mil to each side of the circle. On the inside that
  // gives a radius of 10 - 15 = -5, so the start at 0 degrees falls at 20 - 5 = 15.
  settings.PlotterPens[1].PenThickness = Mil(10);
  // The outline, 15 mil from the circle, begins beyond the centre at 20, 20.
  EXPECT_NE(Plot(false).find("A 15,20  D CA 20,20 90 "), std::string::npos) << Plot(false);
}

TEST_F(PenPlots, NarrowPadsAreFilledBesideTheirOpenHoles) {
  Pad* pad = PlacePad(Mil(1000), Mil(1000));
  pad->TopSizeX = Mil(200);
  pad->TopSizeY = Mil(30);
  // Above and below the hole (30 - 20) / 2 = 5 mil of copper remain, just one pen width, while the
  // long sides of the pad still need filling.
  pad->HoleSize = Mil(20);
  settings.PlotHoles = true;
  settings.PlotLanguage = 1;
  settings.PlotterPens[1].PenThickness = Mil(5);
  Choose({1});
  const std::string plot = Plot(false);
  // D lowers the pen, so the number of D's tells how many separate strokes were made.
  EXPECT_GT(std::count(plot.begin(), plot.end(), 'D'), 10) << "not just the outline: " << plot;
}

TEST_F(PenPlots, EachRecordHasOnePen) {
  // Now two pens are there: pen 1 for the narrow track and pen 3 for the one of 30 mil.
  settings.PlotterPens[3].PenThickness = Mil(30);
  PlaceTrack(Mil(1000), Mil(1000), Mil(2000), Mil(1000));
  PlaceTrack(Mil(1000), Mil(2000), Mil(2000), Mil(2000), TopLayer, Mil(30));
  Choose({1});
  const std::string byWidth = Plot(false);
  // The wide track moves the corner to x = 985, so the narrow one begins at 15 and is written as
  // PA15. The height of the wide one, 2000 - 995 = 1005 mil, is written as 1021.
  EXPECT_LT(byWidth.find("PA15,"), byWidth.find("SP3;"));
  EXPECT_GT(byWidth.find(",1021;"), byWidth.find("SP3;"));

  PlaceTrack(Mil(1000), Mil(1500), Mil(2000), Mil(1500), BottomLayer);
  PlaceVia(Mil(1500), Mil(1500));
  // With 0 for the other layers, only what belongs to the bottom layer may be drawn.
  settings.PlotLayerPens.fill(0);
  settings.PlotLayerPens[BottomLayer] = 3;
  const std::string byLayer = Plot(true);
  // The first PA of the whole plot has to be the first one after SP3, so nothing was drawn with a
  // pen taken earlier.
  EXPECT_EQ(byLayer.find("PA"), byLayer.find("PA", byLayer.find("SP3;"))) << byLayer;
}

TEST_F(PenPlots, WithoutPensOrAfterAnAbortTheOldFileStays) {
  StartScreen();
  PlaceTrack(Mil(1000), Mil(1000), Mil(2000), Mil(1000));
  Choose({1});
  const std::string before = Plot(false);
  // Set before the plot begins; the file must keep the bytes of the plot before it.
  OperationAborted = true;
  EXPECT_EQ(Plot(true), before);
  OperationAborted = false;
  // Takes away the last pen, as SetUp has already cleared pens 2 to 8.
  settings.PlotterPens[1].PenThickness = 0;
  ScriptDialog("OK_STOP", ButtonOk);
  EXPECT_EQ(Plot(true), before);
}

// A plotter behind a pseudo-terminal that takes ten bytes at a time.
TEST_F(PenPlots, ASlowPortGetsEverythingAndIsOursAlone) {
  const int plotter = posix_openpt(O_RDWR | O_NOCTTY);
  // The other end of a pseudo-terminal can be opened only after grantpt and unlockpt.
  ASSERT_TRUE(plotter >= 0 && grantpt(plotter) == 0 && unlockpt(plotter) == 0);
  setenv("KDX_COM2", ptsname(plotter), 1);
  // At some twenty bytes or more for a track this makes thousands of bytes, far more than one read
  // takes, so the sender has to cope with a port that is not ready.
  for (int i = 0; i < 400; ++i) PlaceTrack(Mil(1000), Mil(1000 + 20 * i), Mil(2000), Mil(1000 + 20 * i));
  Choose({1});
  const std::string expected = Plot(false);

  std::string received;
  std::thread reader;
  StartScreen();
  {
    // Holds the port while OpenPlotPort tries it and must be refused. The block ends its life
    // before the plot opens the same port.
    SerialPort other;
    ASSERT_EQ(other.Open(2, {}), SerialPort::Opened);
    ScriptDialog("OK_STOP", ButtonOk);
    EXPECT_FALSE(OpenPlotPort(2));
  }
  const auto open = [&] {
    if (!OpenPlotPort(2)) return false;
    // Starts only once the port is open: with nobody at the other end, read on the plotter's side
    // fails and the loop would end at once. The same failure ends it when the plot closes the
    // port.
    reader = std::thread([&] {
      char bytes[10];
      for (ssize_t got; (got = read(plotter, bytes, sizeof bytes)) > 0;) received.append(bytes, got);
    });
    return true;
  };
  const bool isWhole = PlotBoard(false, {open, {}});
  // The thread appends to received, so it must have finished before the text is compared.
  reader.join();
  close(plotter);
  unsetenv("KDX_COM2");
  EXPECT_TRUE(isWhole);
  EXPECT_EQ(received, expected);
}

using PlotCommands = Editing;

TEST_F(PlotCommands, TheSetUpChoosesPensAndPlots) {
  PlaceTrack(Mil(1000), Mil(1000), Mil(2000), Mil(1000), BottomLayer);
  SetBoardFileName(TestPath("a.PCB"));
  // A script for a further dialog is entered before the click that opens that dialog.
  ScriptDialog("SETUP_PLOTTER_COMPOSITE", [](Dialog& dialog) {
    dialog.Choose(101, "File");
    ScriptDialog("SETUP_PLOT_COMPOSITE_LAYERS", [](Dialog& layers) {
      layers.Click(333);  // pen 3 for the layers in use
      layers.Click(ButtonOk);
    });
    dialog.Click(204);
    ScriptDialog("SETUP_PENS", [](Dialog& pens) {
      // 40000 is out of range, so OK leaves the dialog open; 32000 is accepted and closes it.
      pens.Type(103, "40000");
      pens.Click(ButtonOk);
      EXPECT_TRUE(pens.IsOpen());
      pens.Type(103, "32000");
      pens.Click(ButtonOk);
    });
    dialog.Click(206);
    ScriptDialog("SETUP_SERIAL", [](Dialog& ports) {
      ports.Choose(104, "None");
      ports.Click(ButtonOk);
    });
    dialog.Click(205);
    dialog.Click(ButtonOk);
  });
  ScriptDialog("GET_SAVE_AS_FILENAME", ButtonOk);
  StartCommand(501);
  Settle();
  const PlotterSettings& settings = GetPlotterSettings();
  EXPECT_EQ(settings.PlotLayerPens[BottomLayer], 3);
  // The only track is on the bottom layer, so the click for the layers in use leaves the top layer
  // without a pen.
  EXPECT_EQ(settings.PlotLayerPens[TopLayer], 0);
  EXPECT_EQ(settings.PlotterPens[3].PenSpeed, 32000);
  const std::string plot = ReadBytes(TestPath("a.PLT"));
  EXPECT_TRUE(plot.starts_with("IN;SP1;")) << plot;
  // The speed goes out multiplied by 2.54: 32000 becomes 81280.
  EXPECT_NE(plot.find("SP3;VS81280 PA"), std::string::npos) << plot;
  // These settings are global and would carry the changed port over to later tests.
  SerialSettings = {};
}

}  // namespace
}  // namespace kdx
