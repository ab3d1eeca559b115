// Polygons are poured clear of everything and joined to their net, and one Undo takes it all back.
#include "boarddb/flags.h"
#include "boarddb/settings.h"
#include "boarddb/undo.h"
#include "netlist/clearance_check.h"
#include "pour/pour.h"
#include "support/board_image.h"
#include "support/editing.h"

namespace kdx {
namespace {

int CountErrors() {
  RunClearanceCheck();
  int errors = 0;
  ForEachPrimitiveInError([&](PrimitiveHeader*) { ++errors; });
  return errors;
}

std::vector<PrimitiveHeader*> PouredCopper() {
  std::vector<PrimitiveHeader*> poured;
  const auto take = [&](auto* copper) {
    if (copper->Polygon) poured.push_back(copper);
  };
  ForEachTrack(take);
  ForEachArc(take);
  ForEachFill(take);
  return poured;
}

using PlacingPolygons = Editing;

TEST_F(PlacingPolygons, APouredPlaneKeepsClearAndIsOneStep) {
  Pad* ground = PlacePad(Mil(600), Mil(600));
  Pad* other = PlacePad(Mil(1200), Mil(900));
  PlaceNet("VCC", {other, PlacePad(Mil(1200), Mil(600))});
  PlaceNet("GND", {ground, PlacePad(Mil(1700), Mil(1200))});
  GetPolygonPourSettings().NetIndex = 1;
  GetPolygonPourSettings().Layer = TopLayer;
  for (const auto& [x, y] : {std::pair{200, 200}, {1800, 200}, {1800, 1300}, {200, 1300}, {200, 200}}) {
    Move(x, y);
    Point(x, y);
  }
  RunOneAct(229, 0);
  EXPECT_GT(PouredCopper().size(), 100u);
  EXPECT_EQ(CountErrors(), 0);
  // The check sees what is wrong, too: the same copper as another net's.
  SetNet(PouredCopper().back(), other->Net);
  EXPECT_GT(CountErrors(), 0);
}

TEST_F(PlacingPolygons, EscapeBeforeTheFirstPointPlacesNothing) {
  const BoardImage before = TakeBoardImage();
  RunCommand(229, 1);
  EXPECT_EQ(CompareBoards(before, TakeBoardImage()), "");
  EXPECT_TRUE(IsUndoStackEmpty());
}

}  // namespace
}  // namespace kdx
