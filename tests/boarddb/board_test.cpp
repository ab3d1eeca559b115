// board_test.cpp: the life of boards, their answers while none is open, their extents, and exhausted memory.
#include <gtest/gtest.h>

#include "boarddb/arc.h"
#include "boarddb/connection.h"
#include "boarddb/extents.h"
#include "boarddb/flags.h"
#include "boarddb/settings.h"
#include "boarddb/slots.h"
#include "boarddb/text_string.h"
#include "support/boards.h"

namespace kdx {
namespace {

// Tests boards and their records without the windows of the program: defaults, ranges, extents,
// what constructors make of an image, and what is left when memory runs out. A TestBoard makes a
// board current for as long as it lives, and this first test needs that there is none. Abort flag,
// memory limit and slots are shared by all tests, so a test that changes one puts it back before
// it ends.
TEST(Boards, AnswersWithoutABoard) {
  ASSERT_EQ(CurrentBoard, nullptr);
  EXPECT_EQ(GetSnapGrid(), 10.0);
  EXPECT_EQ(GetCurrentLayer(), 1);
  EXPECT_EQ(GetZoomScale(), 0.0001);
  EXPECT_EQ(GetViewMaxX(), maxCoordinate);
  EXPECT_FALSE(IsLayerVisible(1));
  EXPECT_TRUE(IsDisplayImperial());
  EXPECT_EQ(GetEcoFileName(), "ECO.ECO");
  EXPECT_EQ(FirstLayerPad(1), nullptr);
  // With no board there is nothing to set or sort, so these two have only to return.
  SetLocationX(5);
  RebucketTracksAndVias();
}

TEST(Boards, SettersHoldValuesInTheirRange) {
  TestBoard test;
  SetLocationX(-5);
  SetLocationY(1'000'000'000);
  EXPECT_EQ(GetLocationXY(), (WorldPoint{0, maxCoordinate}));
  SetZoomScale(1);
  EXPECT_EQ(GetZoomScale(), 0.032);
  SetZoomScale(0);
  EXPECT_EQ(GetZoomScale(), 0.0000004);
  SetSnapGrid(3);
  EXPECT_EQ(GetSnapGrid(), 10);
  // NaN compares as false with every number, so a range check can miss it. It has to end at 10
  // like the 3 above.
  SetSnapGrid(NAN);
  EXPECT_EQ(GetSnapGrid(), 10);
  SetSnapGridImperial(false);
  EXPECT_FALSE(IsDisplayImperial());
  // One past the last layer: the loop shows that 1, 16 to 18 and 27 to 42 are visible and the
  // others are not.
  SetLayerVisible(43, true);
  for (int layer = 1; layer <= 42; ++layer)
    EXPECT_EQ(IsLayerVisible(layer), layer == 1 || (layer > 15 && layer < 19) || layer > 26) << layer;
  std::string caption;
  int marks = 0;
  boardSlots.MarkWindowUnsaved = [&](int) { ++marks; };
  MarkBoardModified();
  MarkBoardModified();
  // Only the first change tells the window, the second finds the board marked already.
  EXPECT_EQ(marks, 1);
  boardSlots.SetWindowCaption = [&](int, const std::string& text) { caption = text; };
  SetBoardFileName(std::string(100, 'n'));
  // The slots hold lambdas that refer to locals of this test, so they must be gone before it ends.
  boardSlots = {};
  EXPECT_EQ(caption.size(), 100u);
}

TEST(Boards, ANewBoardInheritsSettingsAndLeavesTheOther) {
  TestBoard outer;
  GetRouterSettings().TrackWidth = Mil(17);
  {
    TestBoard inner;
    EXPECT_EQ(GetRouterSettings().TrackWidth, Mil(17));
    GetRouterSettings().LogFileName = "OTHER.LOG";
  }
  // The end of the inner board does not bring back the outer one, which has to be made current by
  // hand. Its log name is unchanged, so the inner board had a copy of the settings.
  EXPECT_EQ(CurrentBoard, nullptr);
  BoardScope scope(outer.board);
  EXPECT_EQ(GetRouterSettings().LogFileName, "KDX.LOG");
}

TEST(Extents, CoverWhatIsOnTheBoard) {
  TestBoard test;
  EXPECT_FALSE(ComputeBoardExtents());
  EXPECT_EQ(GetBoardMaxX(), maxCoordinate);
  PlaceTrack(Mil(100), Mil(100), Mil(200), Mil(100), 3, Mil(20));
  Via* via = PlaceVia(Mil(300), Mil(300), Mil(40));
  SelectPrimitive(via);
  Component* component = PlaceComponent(Mil(500), Mil(500), 1);
  OperationAborted = true;  // what is stored is whole all the same
  ComputeComponentBox(component);
  EXPECT_TRUE(ComputeBoardExtents());
  OperationAborted = false;
  // The 90 is the start of the track at 100 less half its width of 20. The 530 comes from the
  // component at 500.
  EXPECT_EQ((WorldBox{GetBoardMinX(), GetBoardMinY(), GetBoardMaxX(), GetBoardMaxY()}),
            (WorldBox{Mil(90), Mil(90), Mil(530), Mil(530)}));
  // Only the via is selected: 300 less and plus half of its 40.
  EXPECT_EQ(ComputeSelectionExtents(), (WorldBox{Mil(280), Mil(280), Mil(320), Mil(320)}));
  EXPECT_EQ(ComputeKeepOutExtents(), std::nullopt);
}

TEST(Extents, LayersInUseAreThoseWithSomethingOnThem) {
  const auto used = [] {
    // Asking for a layer reads the result of the last survey, so each list needs a new one.
    SurveyLayerUse();
    std::vector<int> layers;
    for (int layer = 1; layer <= 42; ++layer)
      if (IsLayerUsed(layer)) layers.push_back(layer);
    return layers;
  };
  TestBoard test;
  EXPECT_EQ(used(), std::vector<int>());
  PlaceVia(Mil(300), Mil(300), Mil(40));
  EXPECT_EQ(used(), (std::vector{1, 16, 34}));
  EXPECT_FALSE(WasPadFound());
  Pad* const pad = PlacePad(Mil(100), Mil(100), nullptr, BottomLayer);
  EXPECT_EQ(used(), (std::vector{1, 16, 20, 22, 34}));
  SetPadLayer(pad, MultiLayer);
  SetPadPlaneConnection(pad, 4);
  // On all layers and joined to a plane, the pad no longer uses 20 but 21 and 24. The survey thus
  // starts from nothing and does not add to the last one.
  EXPECT_EQ(used(), (std::vector{1, 16, 21, 22, 24, 34}));
  EXPECT_TRUE(WasPadFound() && IsDrillPairUsed(0));
  Component* const part = NameComponent(PlaceComponent(Mil(500), Mil(500), 0), "R1");
  EXPECT_EQ(used(), (std::vector{1, 16, 17, 21, 22, 24, 34})) << "the designator alone";
  HideDesignator(part);
  EXPECT_EQ(used(), (std::vector{1, 16, 21, 22, 24, 34}));
}

TEST(Extents, AComponentKeepsTheSideThatItHas) {
  TestBoard test;
  TextString text;
  text.Text = "C1";
  text.Layer = BottomOverlayLayer;
  struct Case {
    int side, padLayer, result;
  };
  // A side that is set stays. With 0 a pad on one side decides, even against the designator on the
  // bottom overlay. A pad on all layers says nothing, and then the designator decides.
  const Case cases[] = {{TopLayer, MultiLayer, TopLayer},
                        {0, MultiLayer, BottomLayer},
                        {0, TopLayer, TopLayer},
                        {0, BottomLayer, BottomLayer}};
  for (const Case& c : cases) {
    Component* component = PlaceComponent(0, 0, 0);
    component->Layer = static_cast<std::int16_t>(c.side);
    SetComponentDesignator(component, NewString(text));
    PlacePad(0, 0, component, c.padLayer);
    EXPECT_EQ(GetComponentLayer(component), c.result) << c.side << " " << c.padLayer;
    ComputeComponentBox(component);
    // Computing the box also stores the side that was found.
    EXPECT_EQ(component->Layer, c.result);
  }
  Component* empty = PlaceComponent(1000, 2000, 0);
  ComputeComponentBox(empty);
  // Without pads the box is one unit around the place of the component, so it is never without
  // size. A blank string gets five units below.
  EXPECT_EQ((WorldBox{empty->BoxX1, empty->BoxY1, empty->BoxX2, empty->BoxY2}), (WorldBox{999, 1999, 1001, 2001}));
  TextString blank;
  blank.Text = "  ";
  blank.X = 1000;
  blank.Y = 2000;
  ComputeStringBox(blank);
  EXPECT_EQ(GetStringIndexBox(&blank), (WorldBox{995, 1995, 1005, 2005}));
}

TEST(Constructors, PutImagesInOrder) {
  TestBoard test;
  Track track;
  track.Layer = 129;
  track.X1 = track.X2 = 10;
  track.Y1 = 20;
  track.Y2 = 5;
  EXPECT_EQ(NewTrack(track)->Layer, 1);
  // The ends of an upright track are put in rising order, 20 and 5 become 5 and 20.
  EXPECT_EQ(NewTrack(track)->Y1, 5);
  track.X2 = 5;
  EXPECT_EQ(NewTrack(track)->X1, 10) << "sloping tracks keep their ends";
  EXPECT_EQ(NewTrack(Track()), nullptr);
  // Equal angles make a full circle, and so do -90 and 270, which are 360 apart. An end of 0 after
  // a start of 90 is read as 360.
  const double angles[][4] = {{90, 90, 0, 360}, {90, 0, 90, 360}, {10, 20, 10, 20}, {-90, 270, 0, 360}};
  for (const auto& [start, end, newStart, newEnd] : angles) {
    Arc arc;
    arc.StartAngle = start;
    arc.EndAngle = end;
    const Arc* made = NewArc(arc);
    EXPECT_EQ(made->StartAngle, newStart);
    EXPECT_EQ(made->EndAngle, newEnd);
  }
  TextString text;
  // Blanks, tabs and line ends go at both ends only. The space inside and the characters beyond
  // ASCII stay.
  text.Text = " \t中文 U1\r\n ";
  EXPECT_EQ(GetStringText(NewString(text)), "中文 U1");
  text.Text = "  ";
  EXPECT_EQ(GetStringText(NewString(text)), "");
  Component part;
  part.Rotation = 90;
  part.PrimitivesLocked = false;
  const Component* made = NewComponent(part);
  // A new component is unturned and locked, whatever the image says.
  EXPECT_TRUE(made->Rotation == 0 && made->PrimitivesLocked);
  const Connection* connection = NewConnection();
  EXPECT_TRUE(IsConnectionShown(connection) && !IsConnectionRouted(connection));
}

TEST(Constructors, PushedRecordsBecomeTheListOfAComponent) {
  TestBoard test;
  Pad* head = nullptr;
  // Each pad goes in front of the one before, so the head is the newest.
  for (int i = 0; i < 3; ++i) NewPadPush(Pad(), head);
  Pad* second = NextPad(head);
  Component* component = PlaceComponent(0, 0, 0);
  SetFirstComponentPad(component, head);
  FreePad(head);
  // Freeing the first pad also takes it out of the component's list, which now begins with the
  // second.
  EXPECT_EQ(FirstComponentPad(component), second);
  EXPECT_EQ(CountList(second), 2);
  EXPECT_EQ(GetOwnerComponent(second), component);
}

TEST(Memory, RecordsNamedByTheHistoryOutliveTheirFreeing) {
  TestBoard test;
  Component* component = PlaceComponent(0, 0, 2);
  Track* track = PlaceTrack(0, 0, 9, 0);
  // A kept record is not given back when it is freed, so its fields and pads can still be read
  // until it is released.
  KeepRecord(component);
  KeepRecord(track);
  RemoveComponent(component);
  FreeComponent(component);
  FreeTrack(track);
  EXPECT_EQ(CountList(FirstComponentPad(component)), 2);
  EXPECT_EQ(track->X2, 9);
  AddTrack(track);  // undone
  ReleaseRecord(track);
  // Released while it is on the board again, the track stays there. The component was not put
  // back, so its release gives up its pads as well.
  EXPECT_TRUE(IsLinked(track));
  ReleaseRecord(component);
  EXPECT_EQ(FirstComponentPad(component), nullptr);
}

// Runs the work with less and less memory missing; each time the board must still be one that can be walked and saved.
TEST(Memory, ExhaustedAnywhereLeavesTheBoardWhole) {
  // The number is how many records may still be made, so the first failure comes one request later
  // in each round.
  for (int records = 0; records < 8; ++records) {
    TestBoard test;
    Net* net = PlaceNet("A", {PlacePad(0, 0), PlacePad(Mil(100), 0)});
    Connection* connection = FirstNetConnection(net);
    NetNode* node = connection->NodeB;
    LimitRecordMemory(records);
    OperationAborted = true;  // as if it had been reported
    MoveConnectionEndTo(5, 5, 1, net, connection, false);
    TextString text;
    text.Text = "U1";
    Component* component = NewComponentAndAdd(Component());
    SetComponentDesignator(component, NewStringAndAdd(text));
    NewNetAndAdd();
    // The limit is lifted before the board is judged, so that the judging is not hampered by it.
    LimitRecordMemory(-1);
    OperationAborted = false;
    EXPECT_EQ(GetConnectionRealPadB(connection), node->Pad) << records;
    EXPECT_EQ(IsProxyPad(GetConnectionPadB(connection)), FirstLayerPad(1) != nullptr) << records;
    // The net is asked for last and comes about only when at least five records are granted.
    EXPECT_EQ(FirstNet() != net, records >= 5);
    ForEachNode([](NetNode* each) { EXPECT_TRUE(IsLinked(each->Pad)); });
  }
}

}  // namespace
}  // namespace kdx
