// drill_files_test.cpp: what the drill gets for each pair of layers.
#include "output/drill_files.h"

#include <gtest/gtest.h>

#include "common/progress.h"
#include "platform/dialog.h"
#include "support/boards.h"
#include "support/files.h"

namespace kdx {
namespace {

struct DrillFiles : testing::Test {
  TestBoard board;

  // Without a pair the via keeps the layers it was placed with. Pair n sets layers 2n - 1 and 2n,
  // so pair 3 means 5 and 6.
  static Via* Drill(double xMil, double yMil, double holeMil, int pair = 0) {
    Via* via = PlaceVia(Mil(xMil), Mil(yMil));
    SetViaHoleSize(via, Mil(holeMil));
    if (pair) SetViaLayerPair(via, 2 * pair - 1, 2 * pair);
    return via;
  }
  static std::string File(const std::string& extension) {
    std::string text = ReadBytes(TestPath("out." + extension));
    std::erase(text, '\r');
    return text;
  }
};

TEST_F(DrillFiles, ToolsAreNumberedOnceAndEachPairHasItsFiles) {
  Component* const part = PlaceComponent(Mil(1500), Mil(1000), 1);
  part->Pads->HoleSize = Mil(35);
  Via* const own = Drill(300, 300, 12, 1);
  // Taken off the board's list before the part gets it, so that it is in one list only. It must
  // still be drilled with the free vias of its pair.
  RemoveVia(own);
  AddOwnedVia(own, part);
  PlacePad(Mil(1500), Mil(1250))->HoleSize = Mil(35);
  // Nine units are 0.0009 mil. The via therefore falls on the same drill point as the pad there:
  // one hole in the file, and an entry in the report.
  Drill(1500, 1250, 35)->X -= 9;  // was in a text file
  Drill(1500, 1250, 40);          // where the tool before it has ended
  Drill(200, 300, 12, 1);
  Drill(5000, 5000, 1200);
  ASSERT_TRUE(WriteDrillFiles(TestPath("out.DRR")));
  // Tool 1 belongs to the other pair, so numbering starts at 2 here. Trailing zeros are dropped,
  // X015 being 1.5 inches, and an unchanged coordinate is left out except after a tool change.
  EXPECT_EQ(File("TXT"),
            "M72\nM48\nINCH,LZ\nT2F00S00C0.035\nT3F00S00C0.040\n%\nT02\nX015Y01\nY0125\nT03\nX015Y0125\nM30\n");
  EXPECT_EQ(File("TX1"), "M72\nM48\nINCH,LZ\nT1F00S00C0.012\n%\nT01\nX002Y003\nX003\nM30\n");
  EXPECT_EQ(File("DR1").substr(0, 8), "\x54\x07\x02\x80\x54\x04\x08\x80");
  EXPECT_NE(File("DR1").find("\x23\x01\x76\x20\x20\x32\x20\x20\x73\x20\x6B\x20\x01\x02\x80"), std::string::npos)
      << "T1F00S00C0.012";
  const std::string report = File("DRR");
  // The total of 5 is three holes in TXT and two in TX1; the doubled hole counts once and the huge
  // one not at all.
  for (const char* line :
       {"Two holes at same point : 1\n-----------------------\n1499.999mil,1250mil\n",
        "Holes not drilled : 1\n5000mil,5000mil,1200mil\n", "Totals                             5  "})
    EXPECT_NE(report.find(line), std::string::npos) << report;
}

TEST_F(DrillFiles, HolesThatCutIntoEachOtherAreNamed) {
  Drill(1000, 1000, 35);
  Drill(1000, 1030, 35);
  // 36 mils from the hole at 1030, more than the two radii of 17.5 together, so these do not
  // overlap.
  Drill(1000, 1066, 35);
  Drill(1002, 1001, 20);  // within the first
  Drill(1000, 970, 35, 2);
  // One mil from the hole before it, but on layers 5 and 6 instead of 3 and 4, so those two never
  // meet. Both cut into the first via.
  Drill(1000, 969, 35, 3);
  ASSERT_TRUE(WriteDrillFiles(TestPath("out.DRR")));
  EXPECT_NE(File("DRR").find("Holes that overlap : 3\n------------------\n1000mil,1000mil and 1000mil,1030mil\n"
                             "1000mil,1000mil and 1000mil,970mil\n1000mil,1000mil and 1000mil,969mil\n\n"),
            std::string::npos)
      << File("DRR");
}

TEST_F(DrillFiles, MillimetresHaveThreeDigitsOnEachSideOfThePoint) {
  SetDisplayImperial(false);
  SetOrigin(Mil(1000), Mil(1000));
  // 1000 mils from the origin are 25.4 mm, written as 0254 for 025.400.
  Drill(2000, 1000, 39.37);
  Drill(0, 1000, 39.37);
  ASSERT_TRUE(WriteDrillFiles(TestPath("out.DRR")));
  EXPECT_EQ(File("TXT"), "M48\nMETRIC,LZ\nM71\nT1F00S00C1.000\n%\nT01\nX-0254Y0\nX0254\nM30\n");
  // 41000 mils from the origin are 1041.4 mm, which needs four digits before the point, so the
  // file falls back to inches.
  Drill(42000, 1000, 39.37);  // more than a metre away
  ASSERT_TRUE(WriteDrillFiles(TestPath("out.DRR")));
  EXPECT_EQ(File("TXT").substr(0, 16), "M72\nM48\nINCH,LZ\n");
}

TEST_F(DrillFiles, AMetricToolIsAsWideAsTheWidestOfItsHoles) {
  SetDisplayImperial(false);
  // In millimetres 0.792, 0.800 and 0.782; one tool serves all three.
  for (const double mils : {31.2, 31.4961, 30.8}) Drill(mils * 10, 1000, mils);
  ASSERT_TRUE(WriteDrillFiles(TestPath("out.DRR")));
  EXPECT_NE(File("TXT").find("\nT1F00S00C0.800\n%"), std::string::npos) << File("TXT");
}

TEST_F(DrillFiles, AFullDiskLeavesTheOldFiles) {
  Drill(1500, 1000, 35);
  Drill(200, 300, 12, 1);
  for (const char* name : {"out.TXT", "out.TX1"}) WriteWholeFile(TestPath(name), "old");
  ScriptDialog("OK_STOP", ButtonOk);  // the disk
  std::string told;
  ScriptDialog("OK_STOP", [&](Dialog& dialog) {
    told = dialog.GetText(101);
    dialog.Click(ButtonOk);
  });
  ScriptDialog("OK_STOP", ButtonOk);  // the report
  // The disk fills up only after the old files have been written, as those writes need room too.
  const FullDisk full(20);
  WriteDrillFiles(TestPath("out.DRR"));
  // The flag is global and would otherwise still be set for the next test.
  OperationAborted = false;
  EXPECT_NE(told.find("out.TXT, out.DRL, out.TX1, out.DR1"), std::string::npos) << told;
  EXPECT_EQ(File("TXT") + File("TX1"), "oldold");
}

TEST_F(DrillFiles, ABoardWithoutHolesHasNoFiles) {
  // Too small to drill, as is the via of zero width. The run reports failure, yet it writes the
  // report and only names the old TX1 file.
  Drill(100, 100, 0.4);
  Drill(100, 300, 0);
  WriteWholeFile(TestPath("out.TX1"), "of a via that is gone");
  EXPECT_FALSE(WriteDrillFiles(TestPath("out.DRR")));
  EXPECT_FALSE(FileExists(TestPath("out.TXT")));
  EXPECT_EQ(File("DRR"),
            "\nHoles not drilled : 2\n100mil,300mil,0mil\n100mil,100mil,0.4mil\n"
            "\nFiles of an earlier run, not written now : out.TX1\n");
}

}  // namespace
}  // namespace kdx
