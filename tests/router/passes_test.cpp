// passes_test.cpp: the passes that route by patterns, each by itself.
#include <gtest/gtest.h>

#include <functional>

#include "boarddb/undo.h"
#include "routed_board.h"
#include "router/auto_route.h"
#include "router/probes.h"
#include "router/route_run.h"
#include "router/router_copper.h"

namespace kdx {
namespace {

// The board starts with the memory and maze passes off, between two keep-out lines at 0 and 4000
// mil. The constructor writes to the shared router settings, so a test must build its board first
// and turn on the passes it wants afterwards, or they are overwritten.
struct PatternBoard : TestBoard {
  PatternBoard() {
    RouterSettings& settings = GetRouterSettings();
    settings.RouteGrid = Mil(25);
    settings.ResultsFileName.clear();
    settings.LogFileName.clear();
    settings.PassMemory = settings.PassMaze = false;
    PlaceTrack(0, 0, Mil(6000), 0, KeepOutLayer);
    PlaceTrack(0, Mil(4000), Mil(6000), Mil(4000), KeepOutLayer);
  }
};

int CountVias() {
  int vias = 0;
  ForEachVia([&](Via*) { ++vias; });
  return vias;
}

// Two rows of chips: equal pins are joined, over spans that repeat.
TEST(Passes, MemoryRoutesWhatRepeatsAndLeavesTheRest) {
  const PatternBoard board;
  GetRouterSettings().PassMemory = true;
  // Each net has two spans of 1000 mil in a row, so the same span comes eight times.
  for (int i = 0; i < 4; ++i)
    PlaceNet("D" + std::to_string(i),
             {PlacePad(Mil(1000), Mil(1000 + 100 * i)), PlacePad(Mil(2000), Mil(1000 + 100 * i)),
              PlacePad(Mil(3000), Mil(1000 + 100 * i))});
  // A span of 730 mil comes only once on this board. The pass has no like of it to go by, and this
  // is the one connection that the test expects to stay open.
  PlaceNet("ALONE", {PlacePad(Mil(1000), Mil(3000)), PlacePad(Mil(1730), Mil(3000))});
  PlacePad(Mil(2500), Mil(1000));  // a hump leads around it
  AutoRouteAll();
  EXPECT_EQ(CountOpenConnections(), 1);
  EXPECT_EQ(CountVias(), 0);
  ExpectSoundRoutes();
}

TEST(Passes, LineProbeFindsRowsSlantsCornersAndDetours) {
  struct Case {
    const char* what;
    int x, y;  // of the second pad, in mil; the first one stands at 1000, 1000
    int vias;
  };
  // The slanting case is 75 mil off the row and still has to do without a via. Only the corner may
  // have one, where its way changes layers.
  for (const Case& c : {Case{"row", 3000, 1000, 0}, Case{"column", 1000, 3000, 0}, Case{"nearly a row", 3000, 1075, 0},
                        Case{"corner", 3000, 3000, 1}}) {
    const PatternBoard board;
    GetRouterSettings().PassLineProbe = true;
    PlaceNet("N", {PlacePad(Mil(1000), Mil(1000)), PlacePad(Mil(c.x), Mil(c.y))});
    AutoRouteAll();
    EXPECT_EQ(CountOpenConnections(), 0) << c.what;
    EXPECT_EQ(CountVias(), c.vias) << c.what;
    ExpectSoundRoutes();
  }
}

// Long runs count as meeting when one of them ends a little before the other.
TEST(Passes, ProbesAreFollowedToWhereTheyMeet) {
  const Length far = Mil(3000), beyond = 150;
  ProbeList level, upright;
  // The upright run passes 150 units beyond the end of the level one, so the two never cross
  // exactly. It then turns left along the line at far, which gives it a second segment behind the
  // meeting.
  upright.Start = {far + beyond, -far};
  ASSERT_TRUE(AddProbeSegment(level, {far, 0}));
  ASSERT_TRUE(AddProbeSegment(upright, {far + beyond, far}));
  ASSERT_TRUE(AddProbeSegment(upright, {0, far}));
  const std::optional<WorldPoint> meeting = IntersectProbeLists(level, upright);
  ASSERT_TRUE(meeting);
  for (const ProbeList& probe : {level, upright}) {
    const Path path = ConnectPadToPoint(probe, *meeting);
    // One segment is left of each probe: the second one of the upright probe lies past the meeting
    // and must not come along. Both paths have to end on the very same point, or a gap would stay
    // between them.
    ASSERT_EQ(path.size(), 1);
    EXPECT_EQ((WorldPoint{path[0].X2, path[0].Y2}), *meeting);
  }
}

// No line of the grid meets both of them.
TEST(Passes, LineProbeJoinsNarrowPadsOfARowStraight) {
  for (const int rotation : {0, 45}) {
    const PatternBoard board;
    GetRouterSettings().PassLineProbe = true;
    GetRouterSettings().RouteGrid = Mil(50);
    // The second pad is 10 mil wide before it is turned and reaches from 3020 to 3030, between the
    // multiples of 50 at 3000 and 3050.
    std::vector<Pad*> pads{PlacePad(Mil(1000), Mil(1000), nullptr, TopLayer),
                           PlacePad(Mil(3025), Mil(1000), nullptr, TopLayer)};
    for (Pad* pad : pads) {
      SetShapeField(pad, &Pad::HoleSize, 0);
      SetShapeField(pad, &Pad::TopSizeX, Mil(10));
      SetPadRotation(pad, rotation);
    }
    PlaceNet("N", pads);
    AutoRouteAll();
    EXPECT_EQ(CountOpenConnections(), 0) << rotation;
    // A single track means that the way has no step aside onto the grid and back.
    EXPECT_EQ(routeRun.InRun.Tracks, 1) << rotation;
  }
}

// A pad on one side is reached on that side only, also where it lies in the row of the other one.
TEST(Passes, LineProbeReachesSurfacePadsFromTheirSide) {
  // The second pad stands in the row of the first, then 50 mil off it, then 1000 mil off it, so
  // straight, nearly straight and cornered ways each have to end on the layer of the pad.
  for (const int layer : {TopLayer, BottomLayer})
    for (const int y : {1000, 1050, 2000}) {
      const PatternBoard board;
      GetRouterSettings().PassLineProbe = true;
      PlaceNet("N", {PlacePad(Mil(1000), Mil(1000)), PlacePad(Mil(2000), Mil(y), nullptr, layer)});
      AutoRouteAll();
      EXPECT_EQ(CountOpenConnections(), 0) << layer << " " << y;
      ExpectSoundRoutes();
    }
}

TEST(Passes, LineProbeStepsAsideAroundObstacles) {
  const PatternBoard board;
  GetRouterSettings().PassLineProbe = true;
  PlaceNet("N", {PlacePad(Mil(1000), Mil(1000)), PlacePad(Mil(3000), Mil(3000))});
  // Three pads stand on each side of the square between the two ends. That blocks both ways with a
  // single corner, and the probe has to leave the rows and columns of the pads.
  for (const int place : {1500, 2000, 2500}) {
    PlacePad(Mil(place), Mil(1000));
    PlacePad(Mil(place), Mil(3000));
    PlacePad(Mil(1000), Mil(place));
    PlacePad(Mil(3000), Mil(place));
  }
  AutoRouteAll();
  EXPECT_EQ(CountOpenConnections(), 0);
  ExpectSoundRoutes();
}

TEST(Passes, APlaceToAvoidIsAnObstacle) {
  const PatternBoard board;
  const auto isClear = [] { return IsTrackSegmentClear(Mil(500), Mil(500), Mil(600), Mil(500), TopLayer); };
  SetExtraObstacleCircle(Mil(500), Mil(530), Mil(26));
  EXPECT_FALSE(isClear());
  // The obstacle stays in force until it is cleared, so whoever sets one has to clear it before
  // checks that are not meant to see it.
  ClearExtraObstacle();
  EXPECT_TRUE(isClear());
}

// Copper of no net joins two of three pads.
TEST(Passes, PreRouteTakesOverWhatCopperJoins) {
  const PatternBoard board;
  GetRouterSettings().PassPreRoute = true;
  Net* net =
      PlaceNet("N", {PlacePad(Mil(1000), Mil(1000)), PlacePad(Mil(3000), Mil(1000)), PlacePad(Mil(1000), Mil(2000))});
  // This track has no net yet and joins the first and third pad. The pass has to give it the net
  // and count that connection as routed, which leaves only the one to the pad at 3000, 1000 open.
  Track* track = PlaceTrack(Mil(1000), Mil(1000), Mil(1000), Mil(2000));
  Track* island = PlaceTrack(Mil(2000), Mil(1500), Mil(2000), Mil(1800));
  island->Polygon = PlacePolygon({Mil(1900), Mil(1400), Mil(2100), Mil(1900)}, TopLayer);
  Track* loose = PlaceTrack(Mil(1025), Mil(1500), Mil(1025), Mil(1800));  // too near for copper of another net
  for (Track* copper : {island, loose}) SetNet(copper, net);
  AutoRouteAll();
  for (const Track* copper : {track, island, loose}) EXPECT_EQ(copper->Net, net);
  EXPECT_EQ(CountOpenConnections(), 1);
  EXPECT_EQ(routeRun.RoutedConnections, 1);
  // The net keeps one node for each of its three pads: taking over copper neither adds nor drops
  // any.
  int nodes = 0;
  ForEachNode([&](NetNode*) { ++nodes; });
  EXPECT_EQ(nodes, 3);
  ExpectSoundRoutes();
}

// A short joins them; each keeps its own copper, and neither is routed anew.
TEST(Passes, PreRouteLeavesTheCopperOfShortedNetsWithThem) {
  const PatternBoard board;
  GetRouterSettings().PassPreRoute = GetRouterSettings().PassLineProbe = true;
  std::vector<std::pair<Track*, Net*>> routes;
  for (const int x : {1000, 2000}) {
    Net* net = PlaceNet("N" + std::to_string(x), {PlacePad(Mil(x), Mil(1000)), PlacePad(Mil(x), Mil(2000))});
    Track* track = PlaceTrack(Mil(x), Mil(1000), Mil(x), Mil(2000));
    SetNet(track, net);
    routes.emplace_back(track, net);
  }
  // This track has no net and touches the tracks of both nets at 1500, so a walk along the copper
  // gets from one net into the other.
  PlaceTrack(Mil(1000), Mil(1500), Mil(2000), Mil(1500));
  AutoRouteAll();
  for (const auto& [track, net] : routes) EXPECT_EQ(track->Net, net);
  EXPECT_EQ(CountOpenConnections(), 0);
  // The line probe is on as well, so no new track means that both connections were found to be
  // done before it had its turn.
  EXPECT_EQ(routeRun.InRun.Tracks, 0);
}

TEST(Passes, PreRouteJoinsNothingThroughPadsOfOtherNets) {
  const PatternBoard board;
  GetRouterSettings().PassPreRoute = GetRouterSettings().PassMaze = true;
  PlaceNet("N", {PlacePad(Mil(1000), Mil(1000)), PlacePad(Mil(3000), Mil(1000))});
  PlaceNet("M", {PlacePad(Mil(2000), Mil(1000)), PlacePad(Mil(2000), Mil(3000))});
  // Each track stops 20 mil short of the middle of the pad of M, so what lies between the two
  // halves of the way is a pad of another net.
  PlaceTrack(Mil(1000), Mil(1000), Mil(1980), Mil(1000));
  PlaceTrack(Mil(2020), Mil(1000), Mil(3000), Mil(1000));
  AutoRouteAll();
  EXPECT_EQ(CountOpenConnections(), 0);
}

TEST(Passes, PreRouteOfOneNetIsOneStepForUndo) {
  const PatternBoard board;
  GetRouterSettings().PassPreRoute = true;
  Net* net = PlaceNet("N", {PlacePad(Mil(1000), Mil(1000)), PlacePad(Mil(1000), Mil(2000))});
  Net* other = PlaceNet("M", {PlacePad(Mil(3000), Mil(1000)), PlacePad(Mil(3000), Mil(2000))});
  Track* track = PlaceTrack(Mil(1000), Mil(1000), Mil(1000), Mil(2000));
  // The track lies between the pads of N but is booked on M, with its connection too. The pass has
  // to move it, and the image taken below holds the wrong booking, which undo must bring back.
  SetNet(track, other);
  SetCopperConnection(track, other->Connections);
  const BoardImage before = TakeBoardImage();
  BeginUndoGroup("Route");
  {
    const ValueScope<bool> recording(UndoRecordingOn, true);
    routeRun.Filter.Net = net;
    AutoRouteAll();
    // The filter is shared by all runs and does not reset itself; left as it is, it would point
    // later runs at a net of this board.
    routeRun.Filter = {};
  }
  EXPECT_EQ(track->Net, net);
  // The open one belongs to M, whose pads at 3000 no copper joins and which the filter keeps out
  // of the run.
  EXPECT_EQ(CountOpenConnections(), 1);
  Undo();
  EXPECT_EQ(CompareBoards(before, TakeBoardImage()), "");
}

TEST(Passes, FanoutTakesPadsToVias) {
  const PatternBoard board;
  GetRouterSettings().PassSmdFanout = true;
  PlaceNet("N",
           {PlacePad(Mil(1000), Mil(1000), nullptr, TopLayer), PlacePad(Mil(3000), Mil(1000), nullptr, BottomLayer)});
  AutoRouteAll();
  // One via for each of the two surface pads; fanning out alone doesn't join them, so the
  // connection is still open.
  EXPECT_EQ(CountVias(), 2);
  EXPECT_EQ(CountOpenConnections(), 1);
  // The connection now goes from via to via, and the next run completes it.
  GetRouterSettings().PassSmdFanout = false;
  GetRouterSettings().PassMaze = true;
  AutoRouteAll();
  EXPECT_EQ(CountOpenConnections(), 0);
  ExpectSoundRoutes();
}

TEST(Passes, StringersJoinPadsToTheirPlane) {
  const PatternBoard board;
  GetRouterSettings().PassSmd = true;
  Component* part = PlaceComponent(Mil(1000), Mil(1000), 0);
  Pad* smd = PlacePad(Mil(1000), Mil(1000), part, TopLayer);
  Pad* through = PlacePad(Mil(3000), Mil(1000), part);
  ComputeComponentBox(part);
  PlaceNet("GND", {smd, through});
  SetPadPlaneConnection(smd, 3);
  SetPadPlaneConnection(through, 1);
  // Pads need 20 mil here and vias nothing, so a place that suits a via may still be too tight for
  // a pad.
  GetDesignRuleSettings().PadClearance = Mil(20);
  GetDesignRuleSettings().ViaClearance = 0;
  PlacePad(Mil(875), Mil(1085));  // a via would fit beside it, the pad that leads to the plane doesn't
  AutoRouteAll();
  EXPECT_EQ(smd->PlaneConnection, 1);
  EXPECT_EQ(CountOpenConnections(), 0);
  ExpectSoundRoutes();
}

// Nothing on the plane joins a hole inside a hatched polygon: its copper is drawn piece by piece.
TEST(Passes, StringersEndOnThePlaneItself) {
  for (const bool isHatched : {false, true}) {
    const PatternBoard board;
    GetRouterSettings().PassSmd = true;
    Component* part = PlaceComponent(Mil(1000), Mil(1000), 0);
    Pad* smd = PlacePad(Mil(1000), Mil(1000), part, TopLayer);
    ComputeComponentBox(part);
    Net* net = PlaceNet("GND", {smd, PlacePad(Mil(3000), Mil(1000), part)});
    SetPadPlaneConnection(smd, 1);
    // The polygon ends at 2000 mil, so it lies under the surface pad but not under the other pad
    // at 3000.
    SetNet(PlacePolygon({0, 0, Mil(2000), Mil(2000)}, FirstPlaneLayer, isHatched), net);
    AutoRouteAll();
    int pads = 0;
    // The two pads of the part are not among those visited here. What is counted is the free pad
    // that a stringer adds: one above solid copper, none above hatched copper.
    ForEachPad([&](Pad*) { ++pads; });
    EXPECT_EQ(pads, isHatched ? 0 : 1);
  }
}

TEST(Passes, MitreTakesRightAnglesOut) {
  enum Way { Slants, Arcs, ArcsAlone };
  for (const Way way : {Slants, Arcs, ArcsAlone}) {
    const bool arcs = way != Slants;
    const PatternBoard board;
    RouterSettings& settings = GetRouterSettings();
    settings.PassLineProbe = true;
    // Slants and Arcs come from the mitre pass, which UseArcs switches between the two. ArcsAlone
    // leaves that pass off and has AddArcs round the corner instead.
    settings.PassMitre = way != ArcsAlone;
    settings.AddArcs = way == ArcsAlone;
    settings.LayerDirection = {};
    settings.LayerDirection[TopLayer] = 3;
    settings.UseArcs = way == Arcs;
    settings.ArcRadius = Mil(50);
    PlaceNet("N", {PlacePad(Mil(1000), Mil(1000)), PlacePad(Mil(3000), Mil(3000))});
    AutoRouteAll();
    int tracks = 0, found = 0, upright = 0;
    ForEachArc([&](Arc*) { ++found; });
    ForEachTrackOnLayer(
        [&](Track* track) {
          ++tracks;
          upright += track->X1 == track->X2 && track->Y2 == Mil(3000);
        },
        TopLayer);
    EXPECT_EQ(found, arcs ? 1 : 0);
    // Two legs meet at the corner. A slant between them is a third track, while an arc is counted
    // apart and leaves two.
    EXPECT_EQ(tracks, arcs ? 2 : 3);
    EXPECT_EQ(CountOpenConnections(), 0);
    ExpectSoundRoutes();
  }
}

// Copper laid by hand joins a pad to the way that a mitre would cut off, or ends as near as rounding brings it.
TEST(Passes, MitreLeavesWhatOthersEndOn) {
  const auto track = [](Length end) {
    Track* const track = PlaceTrack(Mil(2900), Mil(500), Mil(2900), end);
    track->UserPlaced = true;
    return track;
  };
  // These are only called once the board of their round stands, since each places its copper on
  // it. All of them lead from the pad at 2900, 500 up to 2900, 1000, or 2 units short of it; the
  // arc does so as a half circle of radius 250 around 2900, 750.
  const std::function<PrimitiveHeader*()> ways[] = {
      [&] { return track(Mil(1000)); },
      [&] { return track(Mil(1000) - 2); },
      [] { return PlaceArc(Mil(2900), Mil(750), Mil(250), 90, 270, Mil(10)); },
      [] {
        return PlaceFill({Mil(2890), Mil(500), Mil(2910), Mil(1000)});
      },
  };
  for (const auto& way : ways) {
    const PatternBoard board;
    RouterSettings& settings = GetRouterSettings();
    settings.PassLineProbe = settings.PassMitre = true;
    settings.LayerDirection = {};
    settings.LayerDirection[TopLayer] = 3;
    settings.UseArcs = false;
    settings.ArcRadius = Mil(50);
    Net* net =
        PlaceNet("N", {PlacePad(Mil(1000), Mil(1000)), PlacePad(Mil(3000), Mil(3000)), PlacePad(Mil(2900), Mil(500))});
    PrimitiveHeader* const copper = way();
    SetNet(copper, net);
    // The copper of the hand already does the work of a connection, so the first one of the net is
    // marked as routed before the run and isn't laid again.
    MarkConnectionRouted(net->Connections, 0);
    AutoRouteAll();
    EXPECT_EQ(CountOpenConnections(), 0) << static_cast<int>(copper->Kind);
    int slanting = 0;
    ForEachTrack([&](Track* piece) { slanting += piece->X1 != piece->X2 && piece->Y1 != piece->Y2; });
    // The corner is still cut, but just once. Together with no open connection this shows that the
    // cut keeps clear of the spot where the copper of the hand ends.
    EXPECT_EQ(slanting, 1) << static_cast<int>(copper->Kind);
    ExpectSoundRoutes();
  }
}

}  // namespace
}  // namespace kdx
