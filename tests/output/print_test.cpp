// print_test.cpp: where the board comes out on paper, on which sheets, and the way there through the dialogs.
#include <gtest/gtest.h>

#include "boarddb/settings.h"
#include "common/messages.h"
#include "output/print_run.h"
#include "support/editing.h"
#include "support/files.h"

namespace kdx {
namespace {

// Paper that remembers its lines: 8 by 10 inches to print on.
struct RecordingSurface : PrintSurface {
  // Positions and widths are in thousandths of an inch on paper, so the sheet measures 8000 by
  // 10000. Sheets count from 1.
  struct Stroke {
    int sheet;
    SheetPoint from, to;
    double width;
    Colour colour;
  };
  std::vector<Stroke> lines;
  // As sheets count from 1, a refusedSheet of 0 refuses none.
  int sheets = 0, refusedSheet = 0;
  bool isEnded = false, isAborted = false;
  std::function<void()> whenDrawn;

  double WidthMm() const override { return 203.2; }
  double HeightMm() const override { return 254; }
  // Two colours stand for a printer without colours, on which a composite is told apart by greys.
  int ColourCount() const override { return 2; }
  bool Begin(const std::string&) override { return NewSheet(); }
  // Counts first and compares then, so the refused sheet is in the count as well. Begin comes
  // through here and makes sheet 1.
  bool NewSheet() override { return ++sheets != refusedSheet; }
  bool End() override { return isEnded = true; }
  void Abort() override { isAborted = true; }
  void Line(SheetPoint from, SheetPoint to, double width, Colour colour) override {
    lines.push_back({sheets, from, to, width, colour});
    // Runs after the line is stored, so a test can interfere in the middle of a sheet.
    if (whenDrawn) whenDrawn();
  }
  void Polygon(std::span<const SheetPoint>, Colour) override {}
  void Ellipse(SheetPoint, double, double, Colour) override {}
  void Arc(SheetPoint, double, double, double, double, double, Colour) override {}
};

struct Prints : testing::Test {
  TestBoard board;
  PlotterSettings& settings = GetPlotterSettings();
  RecordingSurface paper;

  void SetUp() override {
    // With half the width of 20 mil added all round, the two tracks reach from 990 to 3010 and
    // from 990 to 2010.
    PlaceTrack(Mil(1000), Mil(1000), Mil(3000), Mil(1000), TopLayer, Mil(20));
    PlaceTrack(Mil(1000), Mil(1500), Mil(1500), Mil(2000), BottomLayer, Mil(20));
  }
  static void Choose(std::initializer_list<int> codes) {
    GetOutputSettings().PlotLayers.fill(false);
    for (const int code : codes) GetOutputSettings().PlotLayers[code] = true;
  }
  // Compares the ends in the order they were drawn, so a line drawn backwards fails; 2 mil are
  // left for rounding.
  static void ExpectLine(const RecordingSurface::Stroke& line, double x1, double y1, double x2, double y2) {
    EXPECT_NEAR(line.from.X, x1, 2);
    EXPECT_NEAR(line.from.Y, y1, 2);
    EXPECT_NEAR(line.to.X, x2, 2);
    EXPECT_NEAR(line.to.Y, y2, 2);
  }
};

// The board is 2020 by 1020 mil.
TEST_F(Prints, EachLayerStandsInTheMiddleOfItsSheetAtItsScale) {
  Choose({1, 16});
  GetOutputSettings().FlipLayers[16] = true;
  settings.PrintScale = 2;
  // The middle of the board, 2000, 1500, goes to the middle of the sheet, 4000, 5000. So x = 1000
  // lands at 4000 - 1000 * 2 = 2000, and y = 1000 at 5000 - 500 * 2 * 1.1 = 3900.
  settings.PrintYCorrection = 1.1;
  PrintBoard(false, paper);
  ASSERT_EQ(paper.lines.size(), 2u);
  ExpectLine(paper.lines[0], 2000, 3900, 6000, 3900);
  // The width follows the scale, 20 * 2, but not the correction in height.
  EXPECT_EQ(paper.lines[0].width, 40);
  EXPECT_EQ(paper.lines[1].sheet, 2);
  ExpectLine(paper.lines[1], 6000, 5000, 5000, 6100);  // mirrored, and longer upwards
  EXPECT_TRUE(paper.isEnded);
  EXPECT_FALSE(IsBoardModified());
}

TEST_F(Prints, AHighBoardIsMadeToFitTheSheet) {
  PlaceTrack(Mil(1000), Mil(1000), Mil(1000), Mil(9000), BottomLayer, Mil(20));
  // The height of 8020 mil decides: 0.95 * 10000 / 8020 is a scale of about 1.1845, which makes
  // 9476 of the track's 8000 mil.
  settings.PrintFitToPage = true;
  PrintBoard(true, paper);
  EXPECT_EQ(paper.sheets, 1);
  double highest = 0;
  for (const auto& line : paper.lines) highest = std::max(highest, std::abs(line.to.Y - line.from.Y));
  EXPECT_NEAR(highest, 9476, 5) << "19 parts of 20, less the width of the track";
}

TEST_F(Prints, SeveralLayersShareASheetWhenTheyFit) {
  // Layer 2 has nothing on it. It takes up a place on the sheet but draws no line, hence two lines
  // for three layers.
  Choose({1, 2, 16});
  settings.PrintFinalLayout = 1;
  settings.PrintLayerSpacing = Mil(500);
  PrintBoard(false, paper);
  EXPECT_EQ(paper.sheets, 1);
  ASSERT_EQ(paper.lines.size(), 2u);
  EXPECT_LT(paper.lines[0].to.X, 4000);
  EXPECT_GT(paper.lines[1].from.Y, 3000);  // two in a row, the third above them
}

TEST_F(Prints, ALargeBoardGoesOnOverlappingSheetsAndACompositeShowsGreysWithoutColours) {
  // About 14000 mil do not fit on 8000. A second sheet, 7500 further on, reaches to 15500 and is
  // enough.
  PlaceTrack(Mil(1000), Mil(1000), Mil(15000), Mil(1000), BottomLayer);
  PrintBoard(true, paper);
  EXPECT_EQ(paper.sheets, 2);
  std::vector<double> starts;
  // Only the long track passes the limit of 10000. Each sheet gets it with its full length, so its
  // start shows how far the sheets are shifted.
  for (const auto& line : paper.lines)
    if (std::abs(line.to.X - line.from.X) > 10'000) {
      starts.push_back(std::min(line.from.X, line.to.X));
      EXPECT_EQ(line.colour, Rgb(64, 64, 64));
    }
  ASSERT_EQ(starts.size(), 2u);
  EXPECT_NEAR(starts[0] - starts[1], 7500, 1);  // 8 inches less half an inch
}

TEST_F(Prints, NobodyPrintsHundredsOfSheetsUnawares) {
  // The board measures 89015 mil each way. Sheets advance by 7500 across and 9500 upwards, which
  // takes 12 by 10 of them.
  PlaceTrack(Mil(1000), Mil(1000), Mil(90'000), Mil(90'000), BottomLayer);
  StartScreen();
  ScriptDialog("YES_NO", [](Dialog& dialog) {
    EXPECT_EQ(dialog.GetText(101), "This takes 120 sheets. Print them all?");
    dialog.Click(ButtonNo);
  });
  PrintBoard(true, paper);
  // The question comes before the job begins, so No leaves the printer untouched.
  EXPECT_EQ(paper.sheets, 0);
}

TEST_F(Prints, ARefusalAndAnAbortCancelTheJob) {
  Choose({1, 16});
  // The first layer gets its sheet; the second is refused in the middle of the job, which must end
  // in Abort and a message.
  paper.refusedSheet = 2;
  StartScreen();
  ScriptDialog("OK_STOP", ButtonOk);
  PrintBoard(false, paper);
  EXPECT_TRUE(paper.isAborted);
  // The flag is global; if it were still set, the second job would be aborted before its first
  // line.
  OperationAborted = false;
  RecordingSurface other;
  // Raises the abort at the first line, so the sheet for the second layer must not be started.
  other.whenDrawn = [] { OperationAborted = true; };
  PrintBoard(false, other);
  EXPECT_EQ(other.sheets, 1);
  EXPECT_TRUE(other.isAborted);
}

using PrintCommands = Editing;

TEST_F(PrintCommands, TheSetUpChoosesThePrinterAndPrints) {
  PlaceTrack(Mil(1000), Mil(1000), Mil(2000), Mil(1000));
  SetBoardFileName(TestPath("a.PCB"));
  ScriptDialog("SETUP_PRINTER_COMPOSITE", [](Dialog& dialog) {
    dialog.Choose(999, "PDF on FILE");
    dialog.Type(121, "1.5");
    dialog.Click(1502);
    // Entered before the click on 410, which opens this dialog.
    ScriptDialog("SETUP_GRAY", [](Dialog& colours) {
      colours.Click(301);
      colours.Click(101);
      colours.Click(ButtonOk);
    });
    dialog.Click(410);
    dialog.Click(ButtonOk);
  });
  ScriptDialog("GET_SAVE_AS_FILENAME", [](Dialog& dialog) {
    EXPECT_EQ(dialog.GetText(100), "a.PDF");
    dialog.Click(ButtonOk);
  });
  ZoomToArea(Mil(50'000), 0, Mil(52'000), Mil(1500));  // far from the sheet
  // Kept for comparison: printing must leave both the cursor and the view where they were.
  const WorldPoint location = GetLocationXY();
  const WorldBox view = GetViewRect();
  StartCommand(503);
  Settle();
  EXPECT_EQ(GetLocationXY(), location);
  EXPECT_EQ(GetViewRect(), view);
  EXPECT_TRUE(ReadBytes(TestPath("a.PDF")).starts_with("%PDF"));
  const PlotterSettings& settings = GetPlotterSettings();
  EXPECT_EQ(settings.PrinterDevice, "PDF");
  EXPECT_EQ(settings.PrintScale, 1.5);
  EXPECT_EQ(settings.TrackPlotMode, 1);
  EXPECT_TRUE(settings.PrintLayerIncluded[1]);
  EXPECT_FALSE(settings.PrintLayerIncluded[16]);
  EXPECT_EQ(FindOpenDialog("PRINT_CANCEL"), nullptr);

  // A saved printer may not exist here. Confirming the dialog unchanged must put another one in
  // its place.
  GetPlotterSettings().PrinterDevice = "of another machine";
  // Clears what the first part of the test has changed, so the last check sees only the second
  // run.
  CurrentBoard->Modified = false;
  ScriptDialog("SETUP_PRINTER_COMPOSITE", ButtonOk);
  ScriptDialog("GET_SAVE_AS_FILENAME", ButtonCancel);
  StartCommand(503);
  Settle();
  EXPECT_NE(settings.PrinterDevice, "of another machine");
  EXPECT_FALSE(IsBoardModified()) << "by printing it";
}

}  // namespace
}  // namespace kdx
