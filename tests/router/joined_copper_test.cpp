// joined_copper_test.cpp: routes beside copper that is there already, and what is done to them in the end.
#include "netlist/joined_copper.h"

#include <gtest/gtest.h>

#include <cmath>
#include <random>
#include <set>

#include "boarddb/arc.h"
#include "boarddb/recorders.h"
#include "boarddb/track.h"
#include "netlist/follow_copper.h"
#include "netlist/net_utilities.h"
#include "routed_board.h"
#include "router/auto_route.h"
#include "router/router_copper.h"
#include "router/tidy_tracks.h"

namespace kdx {
namespace {

std::vector<const Track*> FindTracksOfRouter() {
  std::vector<const Track*> tracks;
  ForEachTrack([&](Track* track) {
    if (track->Connection && !track->UserPlaced) tracks.push_back(track);
  });
  return tracks;
}

double MeasureRoutes() {
  double length = 0;
  for (const Track* track : FindTracksOfRouter()) length += GetCopperLength(track);
  return length;
}

// The hand has joined two of three pads, with a track on no grid line: the third is led to its nearest point, whichever
// connections the net has, and whether they are up to date.
TEST(JoinedCopper, WhatTheHandHasJoinedIsATargetAsAWhole) {
  for (const std::array<int, 3> order : {std::array{0, 1, 2}, {0, 2, 1}, {1, 0, 2}})
    for (const bool isUpToDate : {true, false})
      for (const int layer : {TopLayer, BottomLayer}) {
        const BareBoard board(20, 10);
        GetRouterSettings().PassSmoothing = true;
        const std::array pads = {PlacePad(Mil(1007), Mil(1013)), PlacePad(Mil(3007), Mil(1013)),
                                 PlacePad(Mil(2011), Mil(1509))};
        Net* const net = PlaceNet("N", {pads[order[0]], pads[order[1]], pads[order[2]]});
        Track* const hand = PlaceTrack(Mil(1007), Mil(1013), Mil(3007), Mil(1013), layer);
        hand->UserPlaced = true;
        SetNet(hand, net);
        if (isUpToDate) FollowAllCopper();
        AutoRouteAll();
        const std::string what = std::to_string(order[0]) + std::to_string(order[1]) + " " + std::to_string(layer);
        EXPECT_EQ(CountOpenConnections(), 0) << what;
        EXPECT_LT(MeasureRoutes(), Mil(520)) << what;
        ForEachVia([&](Via*) { ADD_FAILURE() << "a needless via: " << what; });
        ExpectSoundRoutes();
      }
}

// Copper without a net lies all around a pad. Another one of its net touches it, or the hand has joined them.
TEST(JoinedCopper, APadThatIsShutInIsReachedByWhatIsJoinedToIt) {
  for (const bool isTouched : {true, false}) {
    const BareBoard board(20, 10);
    Pad* const inside = PlacePad(Mil(1000), Mil(1000), nullptr, TopLayer);
    SetShapeField(inside, &Pad::HoleSize, 0);
    for (const WorldBox& wall : {WorldBox{900, 900, 950, 1100}, {900, 1050, 1100, 1100}, {900, 900, 1100, 950}})
      PlaceFill({Mil(wall.X1), Mil(wall.Y1), Mil(wall.X2), Mil(wall.Y2)}, TopLayer);
    PlaceFill({Mil(1050), Mil(950), Mil(1100), Mil(985)}, TopLayer);
    PlaceFill({Mil(1050), Mil(1015), Mil(1100), Mil(1050)}, TopLayer);
    Pad* const outside = PlacePad(Mil(isTouched ? 1058 : 1200), Mil(1000), nullptr, TopLayer);
    SetShapeField(outside, &Pad::HoleSize, 0);
    SetShapeField(outside, &Pad::TopSizeY, Mil(10));
    Net* const net = PlaceNet("N", {outside, inside, PlacePad(Mil(2000), Mil(1500))});
    if (!isTouched) {
      Track* const hand = PlaceTrack(Mil(1000), Mil(1000), Mil(1200), Mil(1000));
      hand->UserPlaced = true;
      SetNet(hand, net);
    }
    FollowAllCopper();
    AutoRouteAll();
    EXPECT_EQ(CountOpenConnections(), 0) << isTouched;
  }
}

// The hand has laid a way with arcs, and taken its tracks away again.
TEST(JoinedCopper, ArcsThatTheHandHasLaidStay) {
  const BareBoard board(20, 10);
  GetRouterSettings().PassSmoothing = true;
  Net* const net = PlaceNet("N", {PlacePad(Mil(1000), Mil(1000)), PlacePad(Mil(2000), Mil(1500))});
  std::set<const Arc*> laid, left;
  for (int n = 0; n < 2; ++n) {  // they lie on each other
    Arc* const arc = PlaceArc(Mil(1500), Mil(1200), Mil(100), 90, 180, Mil(10));
    SetNet(arc, net);
    SetArcConnection(arc, net->Connections);
    laid.insert(arc);
  }
  for (int run = 0; run < 2; ++run) AutoRouteAll();
  EXPECT_EQ(CountOpenConnections(), 0);
  ForEachArc([&](const Arc* arc) { left.insert(arc); });
  EXPECT_EQ(left, laid);
}

// Some pads lie a hair's breadth beside the lines on which all others lie.
TEST(JoinedCopper, TracksEndInTheMiddleOfMostPads) {
  const BareBoard board(20, 10);
  Component* const part = NewComponentAndAdd(Component());
  const std::vector<Pad*> pads = {PlacePad(Mil(1005) - 1900, Mil(1005) - 1900, part),
                                  PlacePad(Mil(2005), Mil(1005), part), PlacePad(Mil(2005), Mil(1505), part),
                                  PlacePad(Mil(1405), Mil(2005), part)};
  PlaceNet("N", pads);
  AutoRouteAll();
  std::set<std::pair<Length, Length>> ends;
  for (const Track* track : FindTracksOfRouter()) ends.insert({{track->X1, track->Y1}, {track->X2, track->Y2}});
  for (const Pad* pad : {pads[1], pads[2], pads[3]}) EXPECT_TRUE(ends.contains({pad->X, pad->Y})) << pad->Y;
}

TEST(JoinedCopper, PadsBesideTheGridAreLeftAtHalfRightAngles) {
  const BareBoard board(20, 10);
  for (int n = 0; n < 8; ++n)
    PlaceNet("N" + std::to_string(n),
             {PlacePad(Mil(1003 + 7 * n), Mil(1000 + 211 * n)), PlacePad(Mil(3004 - 5 * n), Mil(1009 + 203 * n))});
  AutoRouteAll();
  EXPECT_EQ(CountOpenConnections(), 0);
  for (const Track* track : FindTracksOfRouter()) {
    const double dx = std::abs(double(track->X2) - track->X1), dy = std::abs(double(track->Y2) - track->Y1);
    EXPECT_TRUE(dx == 0 || dy == 0 || dx == dy) << dx << " " << dy;
  }
  ExpectSoundRoutes();
}

// Whether the pads of a net are joined without it.
bool IsNeedless(const Track* track) {
  const JoinedCopper::Records without{track};
  JoinedCopper copper(track->Net, &without);
  CopperPieces pads;
  ForEachNodeInList([&](NetNode* node) { pads.emplace_back(node->Pad); }, track->Net->Nodes);
  copper.Separate(pads);
  return std::ranges::all_of(pads, [&](CopperPiece pad) { return copper.PartOf(pad) == copper.PartOf(pads[0]); });
}

bool LiesOnPad(const Track* track) {
  bool lies = false;
  ForEachOwnedPad([&](Pad* pad) {
    lies |= std::ranges::all_of(EndsOf(track), [=](WorldPoint end) {
      return Distance(end.X, end.Y, pad->X, pad->Y) <= (pad->TopSizeX + track->Width) / 2;
    });
  });
  return lies;
}

// The hand has laid nets of several pads, most of them beside the grid, and taken some tracks away. What it has left
// stays, and each track that the router adds is needed.
TEST(JoinedCopper, WhatTheHandHasLeftIsCompletedWithoutDoubles) {
  for (int seed = 1; seed <= 6; ++seed) {
    SCOPED_TRACE(seed);
    std::mt19937 random(seed);
    const BareBoard board(20, 10);
    GetRouterSettings().PassSmoothing = true;
    Component* const part = NewComponentAndAdd(Component());
    for (int n = 0; n < 5; ++n) {
      std::vector<Pad*> pads;
      for (int column = 0; column < 4; ++column)
        pads.push_back(PlacePad(Mil(1000 + 350 * column) + Length(random() % Mil(90)),
                                Mil(1000 + 250 * n) + Length(random() % Mil(90)), part));
      std::shuffle(pads.begin(), pads.end(), random);
      PlaceNet("N" + std::to_string(n), pads);
    }
    AutoRouteAll();
    std::vector<Track*> laid;
    ForEachTrack([&](Track* track) { laid.push_back(track); });
    for (Track* track : laid) {
      MarkTrackUserPlaced(track);
      if (random() % 3 == 0) RemoveRouterCopper(track);
    }
    ForEachVia([](Via* via) { via->UserPlaced = true; });
    FollowAllCopper();
    const std::set<std::string> before = DescribeFixedThings();
    GetRouterSettings().PassLineProbe = seed % 2;
    GetRouterSettings().PassMaze = seed % 3;
    AutoRouteAll();
    EXPECT_EQ(CompareThings(before, DescribeFixedThings()), "");
    EXPECT_TRUE(CountOpenConnections() == 0 || !GetRouterSettings().PassMaze);
    ExpectSoundRoutes();
    for (const Track* track : FindTracksOfRouter())  // the rounded ends of others join what a short one does
      EXPECT_FALSE(GetCopperLength(track) > track->Width && IsNeedless(track) && !LiesOnPad(track))
          << track->X1 << ' ' << track->Y1 << ' ' << track->X2 << ' ' << track->Y2;
  }
}

// Two ways lead from one track to the next. The longer one goes, with what only belongs to it.
TEST(JoinedCopper, TinyLoopsAreOpened) {
  const BareBoard board(20, 10);
  PlaceNet("N", {PlacePad(Mil(1000), Mil(1000)), PlacePad(Mil(2000), Mil(1000))});
  const CurrentNetScope net;
  ForEachConnection([](Connection* connection) {
    SetCurrentConnection(connection);
    SetConnectionRouted(connection, 0);
  });
  const TrackTidier tidier;
  const auto add = [](int x1, int y1, int x2, int y2) {
    return AddRouterTrack(Mil(x1), Mil(y1), Mil(x2), Mil(y2), TopLayer);
  };
  const std::set<const Track*> needed{add(1000, 1000, 1500, 1000), add(1500, 1000, 1540, 1000),
                                      add(1540, 1000, 2000, 1000)};
  add(1500, 1000, 1500, 1040);
  add(1500, 1040, 1540, 1040);
  add(1540, 1040, 1540, 1000);
  tidier.Tidy();
  const std::vector<const Track*> left = FindTracksOfRouter();
  EXPECT_EQ(std::set(left.begin(), left.end()), needed);
  ExpectSoundRoutes();
}

}  // namespace
}  // namespace kdx
