// reports_test.cpp: the reports in both forms.
#include "output/reports.h"

#include <gtest/gtest.h>

#include "boarddb/connection.h"
#include "boarddb/lookups.h"
#include "boarddb/recorders.h"
#include "common/options.h"
#include "output/commands/report_commands.h"
#include "platform/dialog.h"
#include "support/boards.h"
#include "support/files.h"

namespace kdx {
namespace {

// Builds small boards and compares the report bodies as text, both as aligned columns and as
// quoted fields.
struct Reports : testing::Test {
  TestBoard board;

  // Places a part at a height of 500 mil and names its pads backwards along the list: with 3 pads
  // the first record is pin 3 and the last is pin 1. Code that takes the first record for pin one
  // is found out this way.
  static Component* PlacePart(const std::string& name, const std::string& comment, int xMil, int pads = 2) {
    Component* part = NameComponent(PlaceComponent(Mil(xMil), Mil(500), pads), name);
    TextString text;
    text.Text = comment;
    SetComponentComment(part, NewString(text));
    SetComponentPattern(part, "AXIAL");
    int pin = pads;
    for (Pad* pad = part->Pads; pad; AdvancePad(pad)) SetPadName(pad, std::to_string(pin--));
    return part;
  }
  // Runs one report body into a file and returns its text. The file is closed before it is read,
  // so that everything has been written, and carriage returns are dropped to let the expected
  // texts use plain line ends.
  static std::string Write(void (*body)(ReportFile&), bool quoted) {
    TextFile file(TextEncoding::Utf8);
    file.Create(TestPath("report"));
    ReportFile report(file, quoted);
    body(report);
    file.Close();
    std::string text = ReadBytes(TestPath("report"));
    std::erase(text, '\r');
    return text;
  }
};

TEST_F(Reports, PartsThatAreAlikeStandInOneEntry) {
  // R10 is placed before R2 but must be listed after it, as numbers in names go by value and not
  // by character.
  PlacePart("R10", "10k", 0);
  PlacePart("R2", "10k", 100);
  // Six characters that are two columns wide each: 12 columns, so 8 spaces fill the field of 20.
  // Counting bytes or characters would shift the pattern.
  Component* const chinese = PlacePart("R1", "电阻一千欧姆", 200);
  EXPECT_EQ(Write(WriteBomBody, false), "\n Comment             Pattern   Quantity  Components\n" +
                                            std::string(78, '-') +
                                            "\n\n\n 10k                 AXIAL          2    R2, R10"
                                            "\n\n 电阻一千欧姆        AXIAL          1    R1\n\n");
  EXPECT_EQ(Write(WriteBomBody, true),
            "\n\"Comment\",\"Pattern\",\"Quantity\",\"Components\"\n\n\n\"10k\",\"AXIAL\",\"2\",\"R2 R10\"\n"
            "\"电阻一千欧姆\",\"AXIAL\",\"1\",\"R1\"\n\n");
  // Longer than its field of 20, the comment is written in full with a single space after it.
  SetStringText(chinese->Comment, "电阻一千欧姆电阻一千欧姆");  // 24 columns
  EXPECT_NE(Write(WriteBomBody, false).find("\n 电阻一千欧姆电阻一千欧姆 AXIAL          1    R1\n"), std::string::npos);
  SetStringText(chinese->Comment, "电阻一千欧姆");
  // The same comment with another pattern makes an entry of its own.
  SetComponentPattern(PlacePart("R4", "10k", 300), "0805");
  EXPECT_NE(Write(WriteBomBody, true).find("\n\"10k\",\"0805\",\"1\",\"R4\"\n"), std::string::npos);
  // Within a quoted field a quotation mark is written twice.
  PlacePart("R\"3", "1/4\"", 300);
  EXPECT_NE(Write(WriteBomBody, true).find("\n\"1/4\"\"\",\"AXIAL\",\"1\",\"R\"\"3\"\n"), std::string::npos);
  // Spreadsheets read a field beginning with = or @ as a formula, so an apostrophe goes in front.
  // The plain name +5V stays as it is, but the longer text after a minus gets one.
  PlacePart("+5V", "=HYPERLINK(\"x\")", 300);
  PlacePart("-U1|'x'!A0", "@A1", 300);
  for (const char* line :
       {"\"'=HYPERLINK(\"\"x\"\")\",\"AXIAL\",\"1\",\"+5V\"\n", "\"'@A1\",\"AXIAL\",\"1\",\"'-U1|'x'!A0\"\n"})
    EXPECT_NE(Write(WriteBomBody, true).find(line), std::string::npos) << Write(WriteBomBody, true);
  // Enough parts in one entry to break the list. The next line is indented by 41 columns, where
  // the components begin: 1 + 20 + 10 + 10.
  for (int i = 11; i < 30; ++i) PlacePart("R" + std::to_string(i), "10k", i * 100);
  EXPECT_NE(Write(WriteBomBody, false).find(",\n" + std::string(41, ' ') + "R"), std::string::npos);
}

TEST_F(Reports, MachinesLearnWhereEachPartGoes) {
  // Positions are told from this origin: the part at 500, 500 appears at 400, 400.
  SetOrigin(Mil(100), Mil(100));
  Component* const part = PlacePart("U1", "", 500, 3);
  // The angle is written between 0 and 360, so -90 becomes 270.000.
  SetComponentRotation(part, -90);
  EXPECT_EQ(Write(WritePickAndPlaceBody, true),
            "\"Designator\",\"Pattern\",\"Mid X\",\"Mid Y\",\"Ref X\",\"Ref Y\",\"Pad X\",\"Pad "
            "Y\",\"Layer\",\"Rotation\"\n\"\"\n"
            "\"U1\",\"AXIAL\",\"500mil\",\"400mil\",\"400mil\",\"400mil\",\"400mil\",\"400mil\",\"T\",\"270.000\"\n\n");
  SetComponentLayer(part, BottomLayer);
  EXPECT_NE(Write(WritePickAndPlaceBody, true).find("\"B\",\"270.000\""), std::string::npos);
  // Without pads there is neither a middle nor a first pin, and all three positions are that of
  // the part: 900 - 100 = 800 and 500 - 100 = 400.
  PlacePart("M1", "", 900, 0);
  const std::string text = Write(WritePickAndPlaceBody, true);
  EXPECT_NE(text.find("\"M1\",\"AXIAL\",\"800mil\",\"400mil\",\"800mil\",\"400mil\",\"800mil\",\"400mil\""),
            std::string::npos)
      << text;
}

TEST_F(Reports, TheFirstPadIsPinOneWhateverOrderTheRecordsHave) {
  // The names are in the order of the records, and first is the index of the pad that must be
  // found.
  struct Case {
    std::vector<const char*> names;
    int first;
  };
  // Plain numbers go by value, 9 before 11, and come before names with letters, 1 before A1 and 2
  // before S. Letters alone are not taken by alphabet: of A and K it is K, while of E, C and B it
  // is B.
  for (const Case& c : {Case{{"10", "2", "1", "A1"}, 2}, Case{{"B1", "A1", "A2"}, 1}, Case{{"A", "K"}, 1},
                        Case{{"E", "C", "B"}, 2}, Case{{"12", "11", "9"}, 2}, Case{{"S", "2"}, 1}}) {
    Component* const part = PlacePart("X1", "", 0, static_cast<int>(c.names.size()));
    std::vector<Pad*> pads;
    for (Pad* pad = part->Pads; pad; AdvancePad(pad)) {
      // The number of pads collected so far is the index of the next name.
      SetPadName(pad, c.names[pads.size()]);
      pads.push_back(pad);
    }
    EXPECT_EQ(FindFirstPin(part), pads[c.first]) << c.names[c.first];
  }
}

TEST_F(Reports, TheSpecificationCountsLayersPairsAndHoles) {
  PlacePart("U1", "", 0, 14);
  PlaceTrack(0, 0, Mil(6000), 0);
  // This pad lies on the top layer, yet the row for that layer must show nothing but the track.
  PlacePad(0, 0, nullptr, TopLayer)->TopShape = ProxyShape;  // the open end of a connection
  // One unit more than 30 mil still has to be counted with the 14 holes of 30 mil.
  PlaceVia(Mil(100), Mil(4000))->HoleSize = Mil(30) + 1;     // the pads were in a text file
  const std::string text = Write(WriteSpecificationBody, false);
  for (const char* line : {" Top Layer            Horizontal       0       1       0       0       0\n",
                           " Top Layer - Bottom Layer             1\n", " 30mil (0.762mm)             14       1\n",
                           "Components on board            1\n"})
    EXPECT_NE(text.find(line), std::string::npos) << text;
}

TEST_F(Reports, TheSpecificationTellsTheSizeOfTheBoard) {
  // An empty board has to give a size of zero.
  EXPECT_NE(Write(WriteSpecificationBody, false).find(" 0 x 0 sq in"), std::string::npos);
  // From 1000 to 2500 and from 2000 to 3000 mil, that is 1.5 by 1 inches.
  PlaceFill({Mil(1000), Mil(2000), Mil(2500), Mil(3000)});
  const std::string text = Write(WriteSpecificationBody, false);
  EXPECT_NE(text.find(" 1.5 x 1 sq in"), std::string::npos) << text;
}

TEST_F(Reports, NetsTellHowTheyWereRouted) {
  Component* const part = PlacePart("U1", "", 0, 3);
  // Three pads need two connections. As PlacePart names backwards, the first two are U1-3 and
  // U1-2.
  Net* const net = PlaceNet("CLK", {part->Pads, NextPad(part->Pads), PlacePad(Mil(900), 0)});
  // Only the first connection in the list is marked, with the kind that the report calls Maze
  // Route; the other must stay unrouted.
  SetConnectionRouted(net->Connections, 5);
  EXPECT_EQ(Write(WriteNetsBody, false),
            "\nCLK    Signal Layers Only  Length:0 mils\n"
            "   U1-2 to Free Pad            Routed         Maze Route\n"
            "   U1-3 to U1-2                Unrouted       \n\n");
}

TEST_F(Reports, TheCommandKeepsTheFormAndCancelWritesNothing) {
  // The name has two dots, and only the last part may be replaced: a.1.PCB becomes a.1.BOM.
  SetBoardFileName(TestPath("a.1.PCB"));
  PlacePart("R1", "2.5\" LCD, red", 0);
  Options->AsciiEditorName = Options->CsvEditorName = "";
  ScriptDialog("SETUP_REPORT", [](Dialog& dialog) {
    dialog.Click(101);
    dialog.Click(ButtonOk);
  });
  ScriptDialog("GET_SAVE_AS_FILENAME", [](Dialog& dialog) {
    EXPECT_EQ(dialog.GetText(100), "a.1.BOM");
    dialog.Click(ButtonOk);
  });
  WriteBillOfMaterials();
  // The form chosen in the dialog is kept in the options for the next report.
  EXPECT_TRUE(Options->CsvReports);
  const std::string written = ReadBytes(TestPath("a.1.BOM"));
  EXPECT_TRUE(written.starts_with("\"Bill of Material for " + TestPath("a.1.PCB") + "\"")) << written;
  EXPECT_NE(written.find("\"2.5\"\" LCD, red\","), written.npos) << written;
  // Cancelling this first dialog must end the command before a file is made.
  ScriptDialog("SETUP_REPORT", ButtonCancel);
  WriteNetsReport();
  EXPECT_FALSE(FileExists(TestPath("a.1.REP")));
  *Options = {};
}

}  // namespace
}  // namespace kdx
