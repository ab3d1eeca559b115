// hard_places_test.cpp: pads and passages as boards of other programs have them.
#include <gtest/gtest.h>

#include <numbers>
#include <random>
#include <set>
#include <sstream>

#include "boarddb/recorders.h"
#include "common/value_scope.h"
#include "netlist/net_utilities.h"
#include "routed_board.h"
#include "router/auto_route.h"
#include "router/path_commit.h"
#include "router/route_run.h"
#include "router/router_copper.h"
#include "router/shared_copper.h"
#include "router/tidy_tracks.h"
#include "support/files.h"

namespace kdx {
namespace {

// Runs the router on small boards with awkward pads, narrow gaps and shared routes. The early
// tests place pads, nets and walls in mil, call AutoRouteAll and then count what is open and check
// the routes. Later ones lay routes by hand inside a CurrentNetScope, mark them routed and call
// single steps such as GiveOwnCopper, JoinCopper, CommitPath or the tidier. Several then take one
// route off the board to see whether the other stands by itself. The router settings are global,
// so each test changes them after its board is made and before the run.
Pad* PlaceSurfacePad(double x, double y, double sizeX, double sizeY) {
  Pad* const pad = PlacePad(Mil(x), Mil(y), nullptr, TopLayer);
  SetShapeField(pad, &Pad::TopSizeX, Mil(sizeX));
  SetShapeField(pad, &Pad::TopSizeY, Mil(sizeY));
  pad->TopShape = RectangularShape;
  // Without a hole, the pad offers copper on the top layer and no way to another one except
  // through a via.
  SetShapeField(pad, &Pad::HoleSize, 0);
  return pad;
}

// Counts the primitives marked by a fresh clearance check, not the pairs that are too close.
int CountErrors() {
  RunClearanceCheck();
  int errors = 0;
  ForEachPrimitiveInError([&](PrimitiveHeader*) { ++errors; });
  return errors;
}

TEST(HardPlaces, APadWithCopperAcrossItsMiddleIsLeftBesideIt) {
  for (const double offset : {0.0, 7.0}) {
    const BareBoard board(20, 10);
    PlaceNet("N", {PlaceSurfacePad(1000 + offset, 1000, 200, 60), PlacePad(Mil(2000), Mil(1000))});
    PlaceTrack(Mil(1000 + offset), Mil(900), Mil(1000 + offset), Mil(1100));
    // The foreign track already touches the pad, so there are errors before the run. What matters
    // is that the router adds none.
    const int before = CountErrors();
    AutoRouteAll();
    EXPECT_EQ(CountOpenConnections(), 0) << offset;
    EXPECT_EQ(CountErrors(), before) << offset;
  }
}

TEST(HardPlaces, PadsOnEachOtherNeedNoTrack) {
  for (const int layer : {TopLayer, BottomLayer})
    for (const double offset : {0.0, 7.0}) {
      const BareBoard board(20, 10);
      // Both pads have the same centre, one on a single layer and one on the layers that its hole
      // joins, so they touch already and the connection has to count as routed.
      PlaceNet("N", {PlacePad(Mil(1000 + offset), Mil(1000), nullptr, layer), PlacePad(Mil(1000 + offset), Mil(1000))});
      AutoRouteAll();
      EXPECT_EQ(CountOpenConnections(), 0) << layer << " " << offset;
      ExpectSoundRoutes();
    }
}

TEST(HardPlaces, AnEndBesideAPadNeedsNoVia) {
  for (const int layer : {TopLayer, BottomLayer}) {
    const BareBoard board(20, 10);
    Pad* const end = PlacePad(Mil(1012), Mil(1107), nullptr, layer);
    // The end pad has no hole, but its partner has one that joins top and bottom. The track can
    // therefore stay on the layer of the end pad, whichever that is, for the 107 mil between them.
    SetShapeField(end, &Pad::HoleSize, 0);
    PlaceNet("N", {end, PlacePad(Mil(1007), Mil(1000))});
    AutoRouteAll();
    EXPECT_EQ(CountOpenConnections(), 0) << layer;
    ForEachVia([&](Via*) { ADD_FAILURE() << layer; });
  }
}

// Between its neighbours there is room for a track straight along the middle of a pad only, and that is on no grid
// line.
TEST(HardPlaces, AFinePitchIsLeftBeyondTheNeighbours) {
  const BareBoard board(5, 20);
  for (int i = -2; i <= 2; ++i) {
    // The pads stand at 942.5, 972.5, 1002.5, 1032.5 and 1062.5 mil. The neighbours of the middle
    // one leave 977.5 to 1027.5 free, 50 mil for a track and its clearance on both sides. The
    // others belong to no net.
    Pad* const pad = PlaceSurfacePad(1002.5 + 30 * i, 1000, 10, 60);
    if (i == 0) PlaceNet("N", {pad, PlacePad(Mil(1000), Mil(2000))});
  }
  AutoRouteAll();
  EXPECT_EQ(CountOpenConnections(), 0);
  ExpectSoundRoutes();
}

// The grid meets the line through the middle of the pad nowhere.
TEST(HardPlaces, ASlantingFinePitchIsLeftAlongItsPads) {
  const BareBoard board(20, 20);
  for (int i = -2; i <= 2; ++i) {
    // The row climbs to the left, at right angles to the pads, which are turned by 45 degrees. A
    // step of 22 mil both ways puts them about 31 mil apart.
    Pad* const pad = PlaceSurfacePad(1010 - 22 * i, 1000 + 22 * i, 60, 10);
    SetPadRotation(pad, 45);
    if (i == 0) PlaceNet("N", {pad, PlacePad(Mil(1000), Mil(2000))});
  }
  AutoRouteAll();
  EXPECT_EQ(CountOpenConnections(), 0);
  ExpectSoundRoutes();
}

// With the pads on the grid, no line of it would lead between them.
TEST(HardPlaces, TheGridLeadsBetweenThePadsOfARow) {
  for (const auto& [turned, width] : {std::pair(false, 0), {true, 0}, {false, 17}}) {  // 0: the router's own
    const BareBoard board(20, 10);
    GetRouterSettings().MazePasses = 1;
    // Swaps x and y for the turned case, so that the same board is tried with an upright row.
    const auto at = [&](int x, int y) { return turned ? WorldPoint{Mil(y), Mil(x)} : WorldPoint{Mil(x), Mil(y)}; };
    const auto pad = [&](int x, int y, Component* owner) { return PlacePad(at(x, y).X, at(x, y).Y, owner); };
    Component* const row = PlaceComponent(Mil(1000), Mil(1000), 0);
    // Eleven pads, 100 mil apart. The one at 1500 stands right in the straight line between the
    // two pads of the net.
    for (int x = 1000; x <= 2000; x += 100) pad(x, 1000, row);
    SetNetTrackWidth(PlaceNet("N", {pad(1500, 500, nullptr), pad(1500, 1500, nullptr)}), Mil(width));
    // Walls on three sides of the upper pad, on both layers. What remains is the way through the
    // row.
    for (const int layer : {TopLayer, BottomLayer})
      for (const auto& [from, to] : {std::pair(at(1000, 1050), at(1000, 2000)),
                                     {at(1000, 2000), at(2000, 2000)},
                                     {at(2000, 2000), at(2000, 1050)}})
        PlaceTrack(from.X, from.Y, to.X, to.Y, layer);
    AutoRouteAll();
    EXPECT_EQ(CountOpenConnections(), 0) << turned << width;
    ExpectSoundRoutes();
  }
}

// A short way to a cell that has no room must not keep a longer one from it.
TEST(HardPlaces, ATightPassageIsFoundFromBothEnds) {
  for (const bool turned : {false, true}) {
    const BareBoard board(10, 10);
    GetRouterSettings().LayerDirection = {};
    GetRouterSettings().LayerDirection[TopLayer] = 3;
    // Mirrors walls and obstacles about 200 mil. The pads at 100 and 300 would just change places,
    // so they stay put, and the net then begins at the other end of the same passage.
    const auto at = [&](int x) { return Mil(turned ? 400 - x : x); };
    PlaceNet("N", {PlaceSurfacePad(100, 100, 20, 20), PlaceSurfacePad(300, 100, 20, 20)});
    for (const int y : {50, 150}) PlaceTrack(at(50), Mil(y), at(350), Mil(y));
    for (const int x : {50, 350}) PlaceTrack(at(x), Mil(50), at(x), Mil(150));
    // Two slanting pieces reach into the channel between the walls at 50 and 150 mil, one from the
    // middle upwards and one from below, and make the tight place.
    PlaceTrack(at(245), Mil(99), at(230), Mil(124), TopLayer, Mil(4));
    PlaceTrack(at(212), Mil(74), at(218), Mil(54), TopLayer, Mil(4));
    AutoRouteAll();
    EXPECT_EQ(CountOpenConnections(), 0) << turned;
    ExpectSoundRoutes();
  }
}

TEST(HardPlaces, ALongWayRoundIsBetterThanTwoVias) {
  const BareBoard board(25, 20);
  GetRouterSettings().PassSmoothing = true;
  PlaceNet("N", {PlaceSurfacePad(1000, 1000, 50, 50), PlaceSurfacePad(2000, 1000, 50, 50)});
  // The wall starts on the lower line at 900 and ends at 2100 mil, so a way on the top layer must
  // climb 1100 mil over it and come down again, for pads that are 1000 mil apart.
  PlaceTrack(Mil(1500), Mil(900), Mil(1500), Mil(2100));
  for (const int y : {900, 2700}) PlaceTrack(Mil(900), Mil(y), Mil(2100), Mil(y));
  AutoRouteAll();
  EXPECT_EQ(CountOpenConnections(), 0);
  ForEachVia([](Via*) { ADD_FAILURE(); });
  ExpectSoundRoutes();
}

TEST(HardPlaces, AHeapOfPadsOnFourLayersIsRoutedSoundly) {
  const BareBoard board(25, 20);
  GetRouterSettings().LayerDirection[2] = 2;
  GetRouterSettings().LayerDirection[3] = 1;
  // A fixed seed gives the same heap each time. About one pad in three lies on the top layer
  // alone.
  std::mt19937 random(4);
  std::vector<std::vector<Pad*>> nets(12);
  for (int y = 0; y < 8; ++y)
    for (int x = 0; x < 8; ++x)
      nets[random() % nets.size()].push_back(
          PlacePad(Mil(1000 + 100 * x), Mil(1000 + 100 * y), nullptr, random() % 3 ? int{MultiLayer} : int{TopLayer}));
  for (std::size_t i = 0; i < nets.size(); ++i) PlaceNet("N" + std::to_string(i), nets[i]);
  AutoRouteAll();
  // Open connections are not counted here; what has been laid must be sound, however much of it
  // there is.
  ExpectSoundRoutes();
}

// Walls on both layers, the right one with a gap; in mil.
void PlaceBoxWithGap(const WorldBox& box, int gapLow, int gapHigh) {
  const auto placeWall = [](int x1, int y1, int x2, int y2) {
    for (const int layer : {TopLayer, BottomLayer}) PlaceTrack(Mil(x1), Mil(y1), Mil(x2), Mil(y2), layer);
  };
  // The right wall comes in two pieces around the gap. With the numbers 989 and 1031, the gap is
  // 42 mil wide between the ends of the centre lines.
  placeWall(box.X2, box.Y1, box.X2, gapLow);
  placeWall(box.X2, gapHigh, box.X2, box.Y2);
  placeWall(box.X2, box.Y1, box.X1, box.Y1);
  placeWall(box.X2, box.Y2, box.X1, box.Y2);
  placeWall(box.X1, box.Y1, box.X1, box.Y2);
}

// A box with one gap, through which no line of the grid runs.
TEST(HardPlaces, WhatIsOpenPassesBetweenTheLinesOfTheGrid) {
  // Tries each mix of one or five maze passes, with and without smoothing.
  for (const auto& [runs, smooths] : {std::pair(1, false), {5, false}, {1, true}, {5, true}}) {
    const BareBoard board(20, 10);
    GetRouterSettings().MazePasses = runs;
    GetRouterSettings().PassSmoothing = smooths;
    PlaceNet("N", {PlacePad(Mil(1000), Mil(1000)), PlacePad(Mil(1600), Mil(1000))});
    PlaceBoxWithGap({800, 800, 1200, 1200}, 989, 1031);
    AutoRouteAll();
    // A single maze pass without smoothing misses the gap and leaves the connection open; a
    // further maze pass or the smoothing finds it.
    EXPECT_EQ(CountOpenConnections(), runs == 1 && !smooths ? 1 : 0) << runs << smooths;
    ExpectSoundRoutes();
  }
}

// A box with a gap for three tracks on each layer. On this grid a track takes two steps, and two would fill it.
TEST(HardPlaces, WhatIsOpenLiesAsCloseAsTracksMay) {
  const BareBoard board(19, 10);
  RouterSettings& settings = GetRouterSettings();
  settings.MazePasses = 2;
  settings.PassSmoothing = true;
  settings.SmoothingPasses = 1;
  // Six nets start inside the box and end outside, and all have to come through the gap from 949
  // to 1051 mil: three tracks on each of two layers, with 102 mil to share.
  for (int i = 0; i < 6; ++i)
    PlaceNet("N" + std::to_string(i),
             {PlacePad(Mil(1000), Mil(750 + 100 * i)), PlacePad(Mil(1500), Mil(750 + 100 * i))});
  PlaceBoxWithGap({900, 650, 1250, 1350}, 949, 1051);
  AutoRouteAll();
  EXPECT_EQ(CountOpenConnections(), 0);
  ExpectSoundRoutes();
}

// Pads in eight columns, each on one of the nets.
struct RandomCrowd : BareBoard {
  // Each pad draws its net at random, so the sizes of the nets differ, and the seed decides the
  // whole board. The number of nets must not be zero, as it is the divisor of the draw.
  RandomCrowd(unsigned seed, int rows, std::size_t netCount) : BareBoard(25, 10) {
    std::mt19937 random(seed);
    std::vector<std::vector<Pad*>> nets(netCount);
    for (int y = 0; y < rows; ++y)
      for (int x = 0; x < 8; ++x)
        nets[random() % nets.size()].push_back(PlacePad(Mil(1000 + 100 * x), Mil(1000 + 100 * y)));
    for (std::size_t i = 0; i < nets.size(); ++i) PlaceNet("N" + std::to_string(i), nets[i]);
  }
};

// On one layer there is not room for all of them.
struct CrowdedBoard : RandomCrowd {
  // Gives a direction to the layer with index 1 and allows one pass of each kind. A test that
  // needs more passes raises the numbers after the board is made.
  CrowdedBoard() : RandomCrowd(1, 4, 8) {
    RouterSettings& settings = GetRouterSettings();
    settings.LayerDirection = {0, 3};
    settings.MazePasses = settings.SmoothingPasses = 1;
  }
};

// Some of them find a way only when those around them are routed anew in another order.
TEST(HardPlaces, ACrowdIsRoutedInAnotherOrder) {
  const CrowdedBoard board;
  GetRouterSettings().PassSmoothing = true;
  AutoRouteAll();
  // An upper limit, not an exact number: some stay open for want of room.
  EXPECT_LE(CountOpenConnections(), 6);
  ExpectSoundRoutes();
}

// Laid one after the other, the first ones take the places that others need more.
TEST(HardPlaces, ACrowdSharesOutItsRoom) {
  // Adds up what is open over three boards, so that one hard board may leave more if the others
  // leave less.
  int open = 0;
  for (unsigned seed = 1; seed <= 3; ++seed) {
    const RandomCrowd board(seed, 5, 12);
    GetRouterSettings().MazePasses = 1;
    AutoRouteAll();
    open += CountOpenConnections();
    ExpectSoundRoutes();
  }
  EXPECT_LE(open, 3);
}

TEST(HardPlaces, WhatWasLaidBeforeAStopStays) {
  const RandomCrowd board(1, 5, 12);
  const int all = CountOpenConnections();
  static int searches;
  // A static keeps its value when the test is run again in the same process, so it is set back
  // here.
  searches = 0;
  // Counts the searches and asks for the stop at the 50th. The flag is joined by or, so a later
  // call cannot clear it again.
  const ValueScope<std::function<void()>> stop(routeRunSlots.ShowCells, [] { OperationAborted |= ++searches == 50; });
  AutoRouteAll();
  // The flag is global; left set, it would stop the runs of the tests that follow.
  OperationAborted = false;
  EXPECT_LT(searches, 50 + all / 2) << "one more for each that has lost its place";
  // The stop must not throw away what is already laid: fewer than a tenth of the connections may
  // be open.
  EXPECT_LT(CountOpenConnections(), all / 10);
  ExpectSoundRoutes();
}

// Connections that gave way to others, and tracks that were joined in the end, are not counted.
TEST(HardPlaces, TheLinesOfTheLogAddUpToItsTotals) {
  const CrowdedBoard board;
  RouterSettings& settings = GetRouterSettings();
  settings.MazePasses = 3;
  settings.PassMitre = true;
  settings.LogFileName = TestPath("crowd.LOG");
  AutoRouteAll();
  std::istringstream log(ReadBytes(settings.LogFileName));
  int routed = 0, tracks = 0;
  for (std::string line; std::getline(log, line);) {
    const std::size_t share = line.find(" ("), time = line.find("%)  0");
    // Lines without a share in percent followed by a time are headings or messages and are passed
    // over.
    if (time == line.npos) continue;
    // Reads by column: the number routed ends just before the bracket and is taken from up to 4
    // places, where stoi skips blanks and stops at the next one; the number of tracks follows 30
    // places after the percent sign.
    const int routedHere = std::stoi(line.substr(share - 4)), tracksHere = std::stoi(line.substr(time + 30));
    if (line.starts_with("Totals")) {
      EXPECT_EQ(routed, routedHere);
      EXPECT_EQ(tracks, tracksHere);
      // The line of totals ends the test. Leaving the loop without one is a failure and prints the
      // whole log.
      return;
    }
    routed += routedHere;
    tracks += tracksHere;
  }
  ADD_FAILURE() << log.str();
}

// They run along each other; only while the router works each has tracks of its own and can go without the other.
TEST(HardPlaces, RoutesOfANetShareTheirTracks) {
  const BareBoard board(25, 20);
  PlaceNet("N", {PlacePad(Mil(1000), Mil(1000)), PlacePad(Mil(3000), Mil(1000)), PlacePad(Mil(1000), Mil(1200))});
  for (const int y : {900, 1100})  // the only way from the right
    for (const int layer : {TopLayer, BottomLayer}) PlaceTrack(Mil(1200), Mil(y), Mil(3200), Mil(y), layer);
  const auto measure = [] {
    double length = 0;
    // Walls have no connection and do not count towards the length.
    ForEachTrack([&](Track* track) { length += track->Connection ? GetCopperLength(track) : 0; });
    return length;
  };
  AutoRouteAll();
  AutoRouteAll();
  EXPECT_EQ(CountOpenConnections(), 0);
  EXPECT_LT(measure(), Mil(2400));
  // Each route now has a full set of tracks, and the long way of 2000 mil is counted more than
  // once. That is why the length rises from under 2400 to over 3600 mil, and falls again when the
  // copper is joined.
  ForEachConnection(GiveOwnCopper);
  EXPECT_GT(measure(), Mil(3600));
  JoinCopper();
  EXPECT_LT(measure(), Mil(2400));
  // The first route can be taken away only after the others have been given copper of their own;
  // while they share, its tracks are theirs too.
  ForEachConnection(GiveOwnCopper);
  Connection* first = nullptr;
  ForEachConnection([&](Connection* connection) { first = first ? first : connection; });
  ForEachPrimitiveOfConnection(first, [](RoutedPrimitive* copper) { RemoveRecord(copper); });
  // Removing the records leaves the flag of the connection as it is, so it is cleared by hand;
  // otherwise a routed connection without copper would be left.
  SetConnectionFlag(first, RoutedFlag, false);
  ExpectSoundRoutes();
}

// Two routes go the same long way round: one alone would gain nothing by leaving it.
TEST(HardPlaces, RoutesThatShareADetourLeaveItTogether) {
  const BareBoard board(25, 20);
  PlaceNet("N", {PlacePad(Mil(1000), Mil(1000)), PlacePad(Mil(3000), Mil(1000)), PlacePad(Mil(1000), Mil(1200))});
  {
    const CurrentNetScope net;
    ForEachConnection([](Connection* connection) {
      SetCurrentConnection(connection);
      // Up, across and down again: 1000 + 2000 + 1000 = 4000 mil, laid once for each connection in
      // the same place. Moving one route alone would save nothing, as the other would still need
      // the detour.
      AddRouterTrack(Mil(3000), Mil(1000), Mil(3000), Mil(2000), TopLayer);
      AddRouterTrack(Mil(3000), Mil(2000), Mil(1000), Mil(2000), TopLayer);
      AddRouterTrack(Mil(1000), Mil(2000), Mil(1000), Mil(1000), TopLayer);
      SetConnectionRouted(connection, MazePass);
    });
  }
  // The maze pass is off, so the shortening has to come from the smoothing.
  GetRouterSettings().PassMaze = false;
  GetRouterSettings().PassSmoothing = true;
  AutoRouteAll();
  EXPECT_EQ(CountOpenConnections(), 0);
  double length = 0;
  ForEachTrack([&](Track* track) { length += GetCopperLength(track); });
  EXPECT_LT(length, Mil(2400));
  ExpectSoundRoutes();
}

// One route comes up through a via on the other, or just beside it. It must stand when the other is taken off the
// board.
TEST(HardPlaces, ARouteThatBeginsAtAViaOnAnotherStaysWhole) {
  for (const int beside : {0, 20}) {
    const BareBoard board(20, 10);
    Pad *const left = PlacePad(Mil(1000), Mil(1000), nullptr, BottomLayer), *const right =
                                                                                PlacePad(Mil(2000), Mil(1000), nullptr,
                                                                                         BottomLayer);
    PlaceNet("N", {left, right, PlacePad(Mil(1500), Mil(2000), nullptr, TopLayer)});
    Connection *straight = nullptr, *up = nullptr;
    // Tells the two connections apart by their first pad: the one that starts at the left pad runs
    // straight across, the other goes up.
    ForEachConnection([&](Connection* each) { (GetConnectionRealPadA(each) == left ? straight : up) = each; });
    const CurrentNetScope net;
    SetCurrentConnection(straight);
    // For the via beside it, the straight route is made of two tracks that meet at 1500, where the
    // short piece to the via begins. Otherwise it is one track that passes under the via without
    // an end there.
    if (beside)
      for (const int x : {1000, 1500}) AddRouterTrack(Mil(x), Mil(1000), Mil(x + 500), Mil(1000), BottomLayer);
    else
      AddRouterTrack(Mil(1000), Mil(1000), Mil(2000), Mil(1000), BottomLayer);
    SetConnectionRouted(straight, 0);
    SetCurrentConnection(up);
    AddRouterTrack(Mil(1500), Mil(1000 + beside), Mil(1500), Mil(2000), TopLayer);
    Via* const via = AddRouterVia(Mil(1500), Mil(1000 + beside), TopLayer, BottomLayer);
    if (beside) AddRouterTrack(Mil(1500), Mil(1000), Mil(1500), Mil(1000 + beside), BottomLayer);
    SetConnectionRouted(up, 0);
    // Sharing comes first, then the upper route gets copper of its own, so that it still reaches a
    // pad when the straight one is removed.
    JoinCopper();
    GiveOwnCopper(up);
    ForEachPrimitiveOfConnection(straight, [](RoutedPrimitive* copper) { RemoveRecord(copper); });
    SetConnectionFlag(straight, RoutedFlag, false);
    ExpectSoundRoutes();
    bool endsInVia = false;
    ForEachTrack([&](Track* track) {
      // Looks at both ends of each bottom track: one of them has to lie exactly in the centre of
      // the via, not just touch its copper.
      for (const WorldPoint end : {WorldPoint{track->X1, track->Y1}, {track->X2, track->Y2}})
        endsInVia |= track->Layer == BottomLayer && end == WorldPoint{via->X, via->Y};
    });
    EXPECT_TRUE(endsInVia) << beside;
  }
}

// A mitre of one route is the corner of another.
TEST(HardPlaces, ARouteThatTurnsOnTheArcOfAnotherStaysWhole) {
  const BareBoard board(25, 20);
  Pad* const begin = PlacePad(Mil(1000), Mil(1000));
  PlaceNet("N", {PlacePad(Mil(2000), Mil(2000)), begin, PlacePad(Mil(2500), Mil(1500))});
  std::vector<Connection*> routes;
  ForEachConnection([&](Connection* connection) { routes.push_back(connection); });
  // Makes routes[0] the one that is to get the copper from the first pad around the corner.
  if (GetConnectionRealPadA(routes[0]) == begin) std::swap(routes[0], routes[1]);
  const CurrentNetScope net;
  SetCurrentConnection(routes[0]);
  AddRouterTrack(Mil(1000), Mil(1000), Mil(1900), Mil(1000), TopLayer);
  // The centre is at 1900, 1100 and the radius is 100 mil, so the arc runs from 1900, 1000 to
  // 2000, 1100 and joins the two tracks without a corner.
  AddRouterArc(Mil(1900), Mil(1100), Mil(100), 270, 360, TopLayer);
  AddRouterTrack(Mil(2000), Mil(1100), Mil(2000), Mil(2000), TopLayer);
  SetCurrentConnection(routes[1]);
  // Branches off halfway up the second track of the other route, so this one depends on the arc as
  // well.
  AddRouterTrack(Mil(2000), Mil(1500), Mil(2500), Mil(1500), TopLayer);
  for (Connection* connection : routes) SetConnectionRouted(connection, MazePass);
  GiveOwnCopper(routes[1]);
  JoinCopper();
  int arcs = 0;
  ForEachArc([&](Arc*) { ++arcs; });
  // The copy of the arc made for the second route must fall together again with the first, not lie
  // on top of it.
  EXPECT_EQ(arcs, 1);
  GiveOwnCopper(routes[1]);
  ForEachPrimitiveOfConnection(routes[0], [](RoutedPrimitive* copper) { RemoveRecord(copper); });
  SetConnectionFlag(routes[0], RoutedFlag, false);
  ExpectSoundRoutes();
}

// A track crosses the pad far from its middle, and joins it for another route, too.
TEST(HardPlaces, ASlantingPadIsLeftWhereATrackCrossesIt) {
  const BareBoard board(25, 20);
  Pad* const slanting = PlaceSurfacePad(1020, 1500, 100, 20);
  SetPadRotation(slanting, 45);
  PlaceNet("N", {PlacePad(Mil(1000), Mil(1000)), slanting, PlacePad(Mil(1000), Mil(2000))});
  std::vector<Connection*> routes;
  ForEachConnection([&](Connection* connection) { routes.push_back(connection); });
  const CurrentNetScope net;
  SetCurrentConnection(routes[0]);
  // The pad has its centre at 1020, 1500 and points up to the right, so the track at 1000 crosses
  // it at about 1000, 1480, some 28 mil from the centre along the pad.
  AddRouterTrack(Mil(1000), Mil(1000), Mil(1000), Mil(2000), TopLayer);
  // The second route counts as routed without a track of its own, since the one just laid passes
  // through its pads.
  for (Connection* connection : routes) SetConnectionRouted(connection, 0);
  GiveOwnCopper(routes[1]);
  ForEachPrimitiveOfConnection(routes[0], [](RoutedPrimitive* copper) { RemoveRecord(copper); });
  SetConnectionFlag(routes[0], RoutedFlag, false);
  ExpectSoundRoutes();
}

// Holds the records themselves, not their places, so a track that was replaced by an equal one
// shows up as a difference.
std::set<const Track*> AllTracks() {
  std::set<const Track*> tracks;
  ForEachTrack([&](Track* track) { tracks.insert(track); });
  return tracks;
}

// Adds up all tracks, walls and hand-laid ones included, so it suits boards where nothing but
// routes was placed.
double MeasureTracks() {
  double length = 0;
  ForEachTrack([&](Track* track) { length += GetCopperLength(track); });
  return length;
}

// The filter is put back when the scope ends, so a later run covers all nets again.
void RouteAlone(Net* net) {
  const ValueScope<RouteFilter> filter(routeRun.Filter, {.Net = net});
  AutoRouteAll();
}

void RouteOnLargeTop() {
  PlacePad(Mil(500), Mil(500));  // the board is as large as what lies on it
  PlacePad(Mil(9000), Mil(9000));
  // Switches off the layers below the top one, so that nets which cross cannot dodge each other by
  // a via.
  for (int layer = TopLayer + 1; layer <= BottomLayer; ++layer) GetRouterSettings().LayerDirection[layer] = 0;
}

// A run over one net looks near its pads first.
TEST(HardPlaces, AWayThatLeadsFarAroundIsFoundForOneNetToo) {
  const BareBoard board(25, 20);
  PlacePad(Mil(1000), Mil(1000));
  PlacePad(Mil(9000), Mil(9000));
  Net* const net = PlaceNet("N", {PlacePad(Mil(5000), Mil(5000)), PlacePad(Mil(5400), Mil(5000))});
  // The pads are 400 mil apart, but the wall between them reaches 3000 mil up and down from there.
  // A way around its end is at least 6000 mil long and leaves the area near the pads.
  PlaceTrack(Mil(5200), Mil(2000), Mil(5200), Mil(8000), KeepOutLayer);
  RouteAlone(net);
  EXPECT_EQ(CountOpenConnections(), 0);
  EXPECT_EQ(CountErrors(), 0);
}

TEST(HardPlaces, WhatEndsFarAwayGivesWayToOneNet) {
  const BareBoard board(25, 20);
  RouteOnLargeTop();
  PlaceNet("LONG", {PlacePad(Mil(1000), Mil(5000)), PlacePad(Mil(9000), Mil(5000))});
  AutoRouteAll();
  // The new net has to cross the long one, whose pads lie 4000 mil away on either side. On a
  // single layer the long net must be taken up and led around, and both have to be routed in the
  // end.
  RouteAlone(PlaceNet("N", {PlacePad(Mil(5000), Mil(4900)), PlacePad(Mil(5000), Mil(5100))}));
  EXPECT_EQ(CountOpenConnections(), 0);
  ExpectSoundRoutes();
}

// Its pad is shut in but for a track that somebody has laid, to a place far away.
TEST(HardPlaces, OneNetIsRoutedFromTheFarEndOfItsCopper) {
  const BareBoard board(25, 20);
  RouteOnLargeTop();
  Net* const net = PlaceNet("N", {PlacePad(Mil(5000), Mil(5000)), PlacePad(Mil(5400), Mil(5000))});
  // Each entry is the start and end of a line. They shut the pad in from 4800 to 5200 mil, except
  // for an opening of 80 mil on the left that leads on as a channel to 2600.
  for (const WorldBox& wall : {WorldBox{4800, 4800, 5200, 4800},
                               {5200, 4800, 5200, 5200},
                               {5200, 5200, 4800, 5200},
                               {4800, 5200, 4800, 5040},
                               {4800, 4960, 4800, 4800},
                               {4800, 5040, 2600, 5040},
                               {4800, 4960, 2600, 4960}})
    PlaceTrack(Mil(wall.X1), Mil(wall.Y1), Mil(wall.X2), Mil(wall.Y2), KeepOutLayer);
  // Leaves the channel and ends 100 mil beyond its mouth, at 2500. The track fills the channel, so
  // the route has to begin at that end.
  Track* const hand = PlaceTrack(Mil(5000), Mil(5000), Mil(2500), Mil(5000));
  hand->UserPlaced = true;
  SetNet(hand, net);
  RouteAlone(net);
  EXPECT_EQ(CountOpenConnections(), 0);
  ExpectSoundRoutes();
}

// Two routes share the track that leads into a pour, and the one whose track it is gives way to another net.
TEST(HardPlaces, ARouteThatSharesTheWayIntoAPourStaysWhole) {
  const BareBoard board(25, 20);
  RouteOnLargeTop();
  Net* const ground =
      PlaceNet("GND", {PlacePad(Mil(1000), Mil(1000)), PlacePad(Mil(2400), Mil(2000)), PlacePad(Mil(1000), Mil(3000))});
  Polygon* const polygon = NewPolygon({});
  AddPolygon(polygon);
  // Three lines and two ends, marked as part of the polygon, stand for the hatch of the pour
  // around the middle pad.
  for (const WorldBox& line : {WorldBox{2000, 1900, 2800, 1900},
                               {2000, 2000, 2800, 2000},
                               {2000, 2100, 2800, 2100},
                               {2000, 1900, 2000, 2100},
                               {2800, 1900, 2800, 2100}}) {
    Track* const poured = PlaceTrack(Mil(line.X1), Mil(line.Y1), Mil(line.X2), Mil(line.Y2));
    SetNet(poured, ground);
    poured->Polygon = polygon;
  }
  std::vector<Connection*> routes;
  ForEachConnection([&](Connection* connection) { routes.push_back(connection); });
  const auto lay = [&](Connection* connection, const std::vector<WorldPoint>& way) {
    const CurrentNetScope net;
    SetCurrentConnection(connection);
    for (std::size_t i = 1; i < way.size(); ++i)
      AddRouterTrack(Mil(way[i - 1].X), Mil(way[i - 1].Y), Mil(way[i].X), Mil(way[i].Y), TopLayer);
    SetConnectionRouted(connection, MazePass);
  };
  // The first route owns the piece from 1500 to 2100 that leads into the pour; the second ends at
  // 1500, 2000 and relies on it.
  lay(routes[0], {{1000, 1000}, {1500, 1500}, {1500, 2000}, {2100, 2000}});
  lay(routes[1], {{1000, 3000}, {1500, 2500}, {1500, 2000}});
  ExpectSoundRoutes();
  // A frame around the new net, with openings from 1960 to 2040 on both sides through which the
  // shared piece runs. The net has to cross that piece inside the frame, so the piece must give
  // way.
  for (const int x : {1600, 1900}) {
    PlaceTrack(Mil(x), Mil(1700), Mil(x), Mil(1960), KeepOutLayer);
    PlaceTrack(Mil(x), Mil(2040), Mil(x), Mil(2300), KeepOutLayer);
  }
  for (const int y : {1700, 2300}) PlaceTrack(Mil(1600), Mil(y), Mil(1900), Mil(y), KeepOutLayer);
  RouteAlone(PlaceNet("N", {PlacePad(Mil(1750), Mil(1850)), PlacePad(Mil(1750), Mil(2150))}));
  EXPECT_EQ(CountOpenConnections(), 0);
  ExpectSoundRoutes();
}

// Each routed connection would trace the hatch of the ground, whatever net is routed.
TEST(HardPlaces, RoutesGetNoOwnCopperAlongAPour) {
  const BareBoard board(25, 20);
  PlaceNet("GND", {PlacePad(Mil(1000), Mil(1000)), PlacePad(Mil(2000), Mil(1000))});
  PlaceTrack(Mil(1000), Mil(1000), Mil(2000), Mil(1000), TopLayer);
  Polygon* const polygon = NewPolygon({});
  AddPolygon(polygon);
  // Turns the one track on the board into a piece of the pour, which now joins both pads.
  ForEachTrack([&](Track* track) {
    SetNet(track, FirstNet());
    track->Polygon = polygon;
  });
  const std::set<const Track*> before = AllTracks();
  SetConnectionRouted(FirstNet()->Connections, 0);
  GiveOwnCopper(FirstNet()->Connections);
  EXPECT_EQ(AllTracks(), before);
  // The same track no longer belongs to the pour, so this time the route does get a copy of it,
  // which makes two.
  ForEachTrack([](Track* track) { track->Polygon = nullptr; });
  GiveOwnCopper(FirstNet()->Connections);
  EXPECT_EQ(AllTracks().size(), 2u) << "but along a track that somebody laid";
}

TEST(HardPlaces, LayersChangeWithoutAViaOnlyOnThePad) {
  const BareBoard board(25, 20);
  Pad* const pad = PlacePad(Mil(1000), Mil(1000));
  SetShapeField(pad, &Pad::TopSizeX, Mil(200));
  SetShapeField(pad, &Pad::BottomSizeX, Mil(200));
  SetPadRotation(pad, 45);
  const CurrentNetScope net;
  SetCurrentNet(PlaceNet("N", {pad, PlacePad(Mil(2000), Mil(1000))}));
  // The pad is 200 mil long and turned by 45 degrees. The point 50 mil along both axes is about 71
  // mil from the centre and still on the pad. The next one is nearer, but lies 35 mil off the long
  // axis and misses it.
  EXPECT_EQ(FindOwnHole(Mil(1050), Mil(1050), TopLayer, BottomLayer), pad);
  EXPECT_EQ(FindOwnHole(Mil(1050), Mil(1000), TopLayer, BottomLayer), nullptr);
  // Only the top and bottom sizes were made longer, so on layer 2 the same point lies outside the
  // pad.
  EXPECT_EQ(FindOwnHole(Mil(1050), Mil(1050), TopLayer, 2), nullptr);
}

TEST(HardPlaces, AWayThatTurnsBackLeavesNoEndInTheAir) {
  const BareBoard board(25, 20);
  PlaceNet("N", {PlacePad(Mil(1000), Mil(1000)), PlacePad(Mil(1000), Mil(2000))});
  const CurrentNetScope net;
  ForEachConnection(SetCurrentConnection);
  Path path;
  WorldPoint from{Mil(1000), Mil(1000)};
  // Goes down 200 mil, out to the side and back the same way before it turns up. The dead end must
  // vanish, and what remains is one track from 1000 to 2000.
  for (const WorldPoint to :
       {WorldPoint{Mil(1000), Mil(800)}, {Mil(900), Mil(700)}, {Mil(1000), Mil(800)}, {Mil(1000), Mil(2000)}}) {
    path.push_back({from.X, from.Y, to.X, to.Y, TopLayer});
    from = to;
  }
  EXPECT_TRUE(CommitPath(path));
  EXPECT_EQ(AllTracks().size(), 1u);
  ExpectSoundRoutes();
}

TEST(HardPlaces, AViaNeedsRoomOnEveryLayerAndBesideTheNextOne) {
  const BareBoard board(25, 20);
  PlaceNet("N", {PlacePad(Mil(1000), Mil(1000)), PlacePad(Mil(1500), Mil(2000))});
  const CurrentNetScope net;
  ForEachConnection(SetCurrentConnection);
  const Length x = Mil(1500), y = Mil(1000);
  const Path path = {{Mil(1000), y, x, y, TopLayer}, {x, y, x, Mil(2000), 2}};
  // Lies on layer 5, which the path does not use, 40 mil from the place of the via. It still stops
  // the path, because the via goes through that layer too.
  Track* const between = PlaceTrack(Mil(1400), y + Mil(40), Mil(1600), y + Mil(40), 5);
  EXPECT_FALSE(CommitPath(path));
  RemoveTrack(between);
  const Length back = y + Mil(10);
  // Returns to the top layer after 10 mil, which would set two vias almost on each other.
  EXPECT_FALSE(CommitPath({path[0], {x, y, x, back, 2}, {x, back, x, Mil(2000), TopLayer}}));
  // The path refused at first is accepted once the track is gone, so it was that track which stood
  // in its way, and the refused attempts have left nothing behind.
  EXPECT_TRUE(CommitPath(path));
  ExpectSoundRoutes();
}

// A second run from a pad to a track that the pad has reached already.
TEST(HardPlaces, WhatATrackJoinsNeedsNoOther) {
  const BareBoard board(25, 20);
  PlaceNet("N", {PlacePad(Mil(1000), Mil(1000)), PlacePad(Mil(1100), Mil(2000))});
  const TrackTidier tidier;
  const CurrentNetScope net;
  ForEachConnection(SetCurrentConnection);
  const auto add = [](double x1, double y1, double x2, double y2) {
    return AddRouterTrack(Mil(x1), Mil(y1), Mil(x2), Mil(y2), TopLayer);
  };
  // Ends on the upright track at 1140, above the place where the second run joins it. Either would
  // do, and the shorter one is to stay.
  add(1000, 1000, 1100, 1140);
  PlaceString(Mil(1090), Mil(1130), "X", TopLayer);  // over its end
  add(1000, 1000, 1100, 1100);
  add(1100, 1100, 1100, 2000);
  tidier.Tidy();
  EXPECT_EQ(AllTracks().size(), 2);
  // The upright track of 900 mil plus a slanting one over 100 mil both ways, about 141, is what is
  // left.
  EXPECT_NEAR(MeasureTracks(), Mil(900 + 100 * std::numbers::sqrt2), Mil(1));
}

// The middle of the first one ends in the open.
TEST(HardPlaces, WideTracksThatTouchByTheirEdgesStay) {
  const BareBoard board(25, 20);
  GetRouterSettings().TrackWidth = Mil(30);
  PlaceNet("N", {PlacePad(Mil(1000), Mil(1000)), PlacePad(Mil(2000), Mil(1000))});
  const TrackTidier tidier;
  const CurrentNetScope net;
  ForEachConnection([](Connection* connection) {
    SetCurrentConnection(connection);
    SetConnectionRouted(connection, 0);
  });
  AddRouterTrack(Mil(1000), Mil(1000), Mil(1000), Mil(1020), TopLayer);
  AddRouterTrack(Mil(1000), Mil(1010), Mil(1400), Mil(1010), TopLayer);
  // Starts 25 mil above the end of the one before. With tracks 30 mil wide, each reaches 15 mil
  // from its middle, so their copper overlaps by 5 although the centre lines do not meet.
  AddRouterTrack(Mil(1400), Mil(1035), Mil(2000), Mil(1000), TopLayer);
  tidier.Tidy();
  ExpectSoundRoutes();
}

// A track joins a pad that it crosses beside its centre: but for the shortest run to the centre, what else leads there
// from that track, or from the centre to nowhere, is too much.
TEST(HardPlaces, ATrackThatCrossesAPadJoinsIt) {
  const BareBoard board(25, 20);
  PlaceNet("N", {PlacePad(Mil(1000), Mil(1000)), PlacePad(Mil(1005), Mil(1500)), PlacePad(Mil(1000), Mil(2000))});
  const TrackTidier tidier;
  const CurrentNetScope net;
  // Makes each connection current in turn, so the tracks below go to the last one.
  ForEachConnection(SetCurrentConnection);
  AddRouterTrack(Mil(1000), Mil(1000), Mil(1000), Mil(2000), TopLayer);
  AddRouterTrack(Mil(1000), Mil(1600), Mil(1005), Mil(1500), TopLayer);
  AddRouterTrack(Mil(1005), Mil(1500), Mil(1015), Mil(1505), TopLayer);
  AddRouterTrack(Mil(1005), Mil(1500), Mil(1000), Mil(1505), TopLayer);
  AddRouterTrack(Mil(1000), Mil(1485), Mil(1020), Mil(1505), TopLayer);  // leads to the next one only
  AddRouterTrack(Mil(1020), Mil(1505), Mil(1020), Mil(1495), TopLayer);
  tidier.Tidy();
  // The long track of 1000 mil plus 5 mil straight across to the centre of the pad at 1005. None
  // of the short pieces laid above is that short, so the tidier has to lay this one itself.
  EXPECT_EQ(MeasureTracks(), Mil(1005));
}

}  // namespace
}  // namespace kdx
