// session_test.cpp: routers that take the design and answer with a session: wires and vias, and not a word on what they
// join.
#include <gtest/gtest.h>

#include <cmath>
#include <numbers>
#include <sstream>

#include "boarddb/connection.h"
#include "boarddb/flags.h"
#include "boarddb/settings.h"
#include "boarddb/slots.h"
#include "boarddb/undo.h"
#include "clearance/planes.h"
#include "common/strings.h"
#include "netlist/clearance_check.h"
#include "netlist/joined_copper.h"
#include "netlist/netlist_start.h"
#include "platform/dialog.h"
#include "pour/pour.h"
#include "shaperouter/bracket_lists.h"
#include "shaperouter/commands/shape_router_commands.h"
#include "shaperouter/design_file.h"
#include "shaperouter/design_names.h"
#include "shaperouter/route_import.h"
#include "support/board_image.h"
#include "support/boards.h"
#include "support/files.h"
#include "support/screen.h"

namespace kdx {
namespace {

// Board with one net of two pins that is written to a.dsn and read back from a.ses. Both files are
// overwritten by the next call, so a test that reads a.ses again gets the last session imported.
struct Session : testing::Test {
  TestBoard board;
  Pad *a = nullptr, *b = nullptr;
  Net* net = nullptr;

  void SetUp() override { InitNetlist(); }
  // Empties the slots, among them the RedrawBox that one test replaces, so that no handler
  // outlives its test.
  void TearDown() override { boardSlots = {}; }
  // Two pads above each other, an inch apart.
  void Join(const char* name, int layer = MultiLayer) {
    // The tuples carry the addresses of the members a and b, so the loop fills in the fixture's
    // own pads. U1 stands at y 1000 and J1 at y 2000, both at x 1000, and most sessions below rely
    // on these places.
    for (const auto& [designator, y, pad] : {std::tuple("U1", 1000, &a), {"J1", 2000, &b}}) {
      Component* const part = NameComponent(PlaceComponent(Mil(1000), Mil(y), 0), designator);
      *pad = PlacePad(Mil(1000), Mil(y), part, layer);
      SetPadName(*pad, "1");
      // A pad on one layer gets no hole, so it reaches other layers only through vias.
      if (layer != MultiLayer) (*pad)->HoleSize = 0;
      ComputeComponentBox(part);
    }
    net = PlaceNet(name, {a, b});
  }
  // EXPECT and not ASSERT, as a function that returns a value can't use the latter; after a failed
  // write the bytes may be those of an earlier design.
  static std::string Design() {
    EXPECT_TRUE(WriteDesignFile(TestPath("a.dsn")));
    return ReadBytes(TestPath("a.dsn"));
  }
  // The undo group is closed after reading, so that a later Undo takes back the whole import as
  // one step and nothing that the test does next.
  static RouteImport Import(const std::string& text) {
    WriteWholeFile(TestPath("a.ses"), text);
    const RouteImport result = ReadRouteFile(TestPath("a.ses"));
    CompleteUndoGroup();
    return result;
  }
  static RouteImport ImportSample(const char* name) {
    return Import(ReadBytes(ProjectPath(std::string("tests/shaperouter/sessions/") + name)));
  }
  // Looks at the first connection alone, which is enough for a net of two pins. A net without
  // connections counts as not routed.
  bool IsRouted() const { return FirstNetConnection(net) && IsConnectionRouted(FirstNetConnection(net)); }
};

// What a router answers that changes nothing: the wires and vias of nets, in whole units of the design's resolution, or
// in whole mils.
std::string Echo(const std::string& design, bool inMils = false) {
  // Walks the design once from front to end. Padstacks and wires are gathered in two strings,
  // because the session wants all padstacks in its library ahead of the routes, whatever their
  // order in the design.
  std::ostringstream session;
  std::string padstacks, wires;
  // Stays 1 until the resolution is met, so the design has to state it before the first padstack
  // or wire.
  double unit = 1;
  const auto number = [&](BracketLists& lists) {
    const std::string word = lists.Next();
    // An empty word is the end of a list and is handed on as it is, which stops the loop in
    // numbers. Anything else is scaled and rounded: 0.0314961 gives 314961 at a resolution of
    // 10000000, but 31 in mils. A word that is no number counts as 0.
    return word.empty() ? word : " " + LongToStr(std::llround(ParseNumber(word).value_or(0) * unit));
  };
  const auto numbers = [&](BracketLists& lists) {
    std::string all;
    for (std::string next = number(lists); !next.empty(); next = number(lists)) all += next;
    return all;
  };
  BracketLists lists(design);
  while (lists.Find()) {
    // Taken before the lists inside are entered, so that FindWithin below stops at the end of this
    // list and doesn't run into the next wire.
    const int depth = lists.Depth();
    const std::string word = lists.Next();
    if (word == "resolution") {
      lists.Next();
      // The word before this one is the unit, inches, which the session repeats; 1000 to the inch
      // therefore means whole mils.
      unit = inMils ? 1000 : ParseNumber(lists.Next()).value_or(0);
    } else if (word == "padstack" || word == "wire" || word == "via") {
      // This declares two strings: line, which starts with the bracket and the word, and an empty
      // net. Net is new for each list, so a wire without one can't inherit that of the wire
      // before.
      std::string line = "(" + word, net;
      if (const std::string name = lists.Next(); !name.empty()) line += " " + name;
      if (word == "via") line += numbers(lists);
      while (lists.FindWithin(depth)) {
        std::string kind = lists.Next();
        if (kind == "net") net = lists.Next();
        // A shape holds its circle or path one level further in, so that level is entered before
        // the kind is read. The brackets opened here are closed again at the end of the line that
        // is put together below.
        const bool isShape = kind == "shape" && lists.FindWithin(depth + 1);
        if (isShape) kind = lists.Next();
        // Types, nets and the like add nothing to the line; the net was already remembered above.
        if (kind != "path" && kind != "circle") continue;
        const std::string layer = lists.Next();
        line += (isShape ? " (shape (" : " (") + kind + " " + layer + numbers(lists) + (isShape ? "))" : ")");
      }
      // Wires and vias without a net are dropped, as a session has no place for them outside of a
      // net.
      if (word == "padstack")
        padstacks += line + ")\n";
      else if (!net.empty())
        wires += "(net " + net + " " + line + "))\n";
    }
  }
  session << "(session a (routes (resolution inch " << std::int64_t(unit) << ") (library_out " << padstacks
          << ") (network_out " << wires << ")))";
  return session.str();
}

// All that is on the board but for its connections.
std::string Copper() {
  // One line for each piece, sorted at the end, so that two boards compare equal whatever the
  // order in which their copper was placed.
  std::vector<std::string> lines;
  const auto add = [&](const PrimitiveHeader* copper, std::initializer_list<std::int64_t> numbers) {
    std::string line = std::to_string(int(copper->Kind)) + (IsLocked(copper) ? " locked" : "") + " on " +
                       std::to_string(copper->Layer) + (copper->Net ? " of " + copper->Net->Name : "");
    for (const std::int64_t number : numbers) line += " " + std::to_string(number);
    lines.push_back(line);
  };
  ForEachTrack([&](Track* t) {
    // The ends are put in order first, so a track from 5 0 to 1 0 gives the same line as one from
    // 1 0 to 5 0. A router may give the ends back either way.
    const auto [first, last] = std::minmax({std::pair(t->X1, t->Y1), std::pair(t->X2, t->Y2)});
    add(t, {t->Width, first.first, first.second, last.first, last.second, t->Polygon != nullptr});
  });
  ForEachVia([&](Via* v) { add(v, {v->Diameter, v->HoleSize, v->X, v->Y, v->DrillPair}); });
  ForEachPad([&](Pad* p) { add(p, {p->X, p->Y, p->TopSizeX, p->PlaneConnection}); });
  ForEachFill([&](Fill* f) { add(f, {f->X1, f->Y1, f->X2, f->Y2}); });
  ForEachArc([&](Arc* r) { add(r, {r->X, r->Y, r->Radius}); });
  std::sort(lines.begin(), lines.end());
  std::string text;
  for (const std::string& line : lines) text += line + "\n";
  return text;
}

// A mil is 0.0254 mm, so 25.4 mm come to 1000 mils, where U1 stands, and 50.8 mm to 2000, where J1
// stands.
constexpr Length Mm(double mm) { return Mil(mm / 0.0254); }

// The names try a blank, letters beyond ASCII, and brackets, which have a meaning of their own in
// the design. The metric sizes fall between whole mils, so any rounding on the way shows.
TEST_F(Session, WhatARouterLeavesAloneComesBackExactly) {
  for (const char* name : {"A NET", "时钟", "復位(低)"}) {
    SCOPED_TRACE(name);
    Join(name);
    const auto track = [&](double x1, double y1, double x2, double y2, double width, int layer = TopLayer) {
      Track* const made = PlaceTrack(Mm(x1), Mm(y1), Mm(x2), Mm(y2), layer, Mm(width));
      SetNet(made, net);
      return made;
    };
    // These three tracks and the via lead from U1 to J1: up to the via on the top layer and on
    // from there on the bottom layer, the middle track being locked.
    track(25.4, 25.4, 27.13, 27.13, 0.8);
    LockPrimitive(track(27.13, 27.13, 27.13, 40.07, 0.8));
    track(27.13, 40.07, 25.4, 50.8, 0.15, BottomLayer);
    Via* const via = PlaceVia(Mm(27.13), Mm(40.07), Mm(0.6));
    via->HoleSize = Mm(0.3);
    SetNet(via, net);
    SetNet(PlaceFill({Mm(30), Mm(30), Mm(31.7), Mm(33.3)}), net);
    SetNet(PlaceArc(Mm(40), Mm(40), Mm(5), 30, 200, Mm(0.3)), net);
    track(40.1, 45.1, 40.2, 45.1, 0.3);  // on the arc, but not of it
    PlaceFill({Mm(50), Mm(30), Mm(51.7), Mm(33.3)});
    CompleteUndoGroup();
    const std::string before = Copper(), design = Design();
    // Bytes from 128 up are negative as signed char, so this asks for plain ASCII without zero
    // bytes, even where the net's name has other letters.
    EXPECT_TRUE(std::all_of(design.begin(), design.end(), [](char c) { return static_cast<signed char>(c) > 0; }));
    // 0.8 mm are 0.0314961 inches: the width is written finer than a mil, while the start at 25.4
    // mm is a round 1.000.
    EXPECT_NE(design.find(" 0.0314961 1.000 1.000 "), design.npos) << design;
    EXPECT_NE(design.find("(resolution INCH 10000000)"), design.npos);
    // The second round gives back whole mils, so 0.8 mm, or 31.5 mils, returns as 31. The copper
    // must still be recognized and keep its exact size.
    for (const bool inMils : {false, true}) {
      Import(Echo(design, inMils));
      EXPECT_EQ(Copper(), before);
      EXPECT_TRUE(IsRouted());
    }
    // The first component is asked for anew each time, because the one before has just been
    // removed. The board has to be bare again, or the next name would meet the copper of this one.
    for (Component* part; (part = FirstComponent());) RemoveRecord(part);
    RemoveNet(net);
    ForEachTrack([](Track* t) { RemoveRecord(t); });
    ForEachVia([](Via* v) { RemoveRecord(v); });
    ForEachFill([](Fill* f) { RemoveRecord(f); });
    ForEachArc([](Arc* r) { RemoveRecord(r); });
  }
}

// A lock that was given back in two pieces and a little aside; a name in letters of its own.
TEST_F(Session, LockedTracksStayAndTheirNetIsFound) {
  Join("时钟");
  // The lock covers the lower half of the way from U1 to J1, which leaves the upper half to the
  // router.
  Track* const locked = PlaceTrack(Mil(1000), Mil(1000), Mil(1000), Mil(1500));
  SetNet(locked, net);
  LockPrimitive(locked);
  // The width that the new track is expected to have further down.
  GetRouterSettings().TrackWidth = Mm(0.8);
  CompleteUndoGroup();
  const BoardImage before = TakeBoardImage();
  EXPECT_EQ(ImportSample("split_locks.ses"), RouteImport::Done);
  EXPECT_TRUE(IsLinked(locked) && IsLocked(locked));
  // Of the session only the part beyond the lock may be added. Pieces that repeat the lock, even a
  // little beside it, would raise this count above 1.
  int others = 0;
  ForEachTrack([&](Track* track) {
    if (track == locked) return;
    ++others;
    EXPECT_FALSE(IsLocked(track));
    EXPECT_EQ(track->Width, Mm(0.8));
  });
  EXPECT_EQ(others, 1);
  EXPECT_TRUE(IsRouted());
  // The import has to be one step for Undo, which gives back the very board of before.
  Undo();
  EXPECT_EQ(CompareBoards(before, TakeBoardImage()), "");

  // The file stays as it is and the net gets another name, so the session now speaks of a net that
  // the board doesn't have.
  SetNetName(net, "OTHER");
  RouteStrangers strangers;
  EXPECT_EQ(ReadRouteFile(TestPath("a.ses"), &strangers, true), RouteImport::OtherBoard);
  EXPECT_EQ(strangers.Names, std::vector<std::string>{"net 时钟"});
  // Here the net is known and only U9 is not: a strange component is enough to take the file for
  // another board's.
  EXPECT_EQ(Import("(session a (placement (component X (place U9 0 0 front 0))) (network_out (net OTHER)))"),
            RouteImport::OtherBoard);
}

TEST_F(Session, OfAPartThatHasGoneSinceTheExportNoRoutesCome) {
  StartScreen();
  Join("A");
  // Old copper of the net that the session doesn't repeat; it has to go when the new routes come.
  SetNet(PlaceTrack(Mil(1000), Mil(1000), Mil(1500), Mil(1000)), net);
  WriteWholeFile(
      TestPath("a.ses"),
      "(session a (placement (component X (place U1 0 0 front 0) (place J1 0 0 front 0) (place U9 0 0 front 0))) "
      "(routes (resolution mil 1) (network_out (net GONE (wire (path Top_Layer 10 3000 3000 3000 4000)) (via v 3000 "
      "3000)) (net A (wire (path Top_Layer 10 1000 1000 1000 2000)) (wire (path Top_Layer 10 1000 1500 2000 1500)) "
      "(via v 2000 1500) (wire (path Bottom_Layer 10 2000 1500 2500 1500))))))");
  const BoardImage before = TakeBoardImage();
  // No comes first, as it must leave the board untouched for the second round. Only Yes imports.
  for (const int answer : {ButtonNo, ButtonYes}) {
    // In the second round this checks what the answer No did, namely nothing.
    EXPECT_EQ(CompareBoards(before, TakeBoardImage()), "");
    ScriptDialog("FILE_OPEN", [](Dialog& dialog) {
      dialog.Type(100, TestPath("a.ses"));
      dialog.Click(ButtonOk);
    });
    ScriptDialog("YES_NO", [=](Dialog& dialog) {
      // U1 and J1 are in the file as well, but only what the board lacks is listed, one name to a
      // line.
      EXPECT_NE(dialog.GetText(101).find("does not have:\rcomponent U9\rnet GONE\rImport the others"),
                std::string::npos);
      dialog.Click(answer);
    });
    ImportShapeBasedRoutes();
    CompleteUndoGroup();
  }
  EXPECT_TRUE(IsRouted());
  int copper = 0;
  ForEachTrack([&](Track*) { ++copper; });
  ForEachVia([&](Via*) { ++copper; });
  // Only the wire between the two pads is left. The branch from 1000 1500 through the via to 2500
  // 1500 ends at no pad of the board, and the old track has been replaced.
  EXPECT_EQ(copper, 1);
  Undo();
  EXPECT_EQ(CompareBoards(before, TakeBoardImage()), "");

  WriteWholeFile(
      TestPath("a.ses"),
      "(session a (placement (component X (place U1 0 0 front 0) (place J1 0 0 front 0))) (routes (resolution mil 1) "
      "(network_out (net GONE (wire (path Top_Layer 10 3000 3000 3000 4000))) (net A))))");
  // Net A is in the file, but without any wire, so once GONE is left out nothing remains to
  // import.
  EXPECT_EQ(ReadRouteFile(TestPath("a.ses"), nullptr, true), RouteImport::OtherBoard) << "there are no others";
  EXPECT_EQ(CompareBoards(before, TakeBoardImage()), "");
}

TEST_F(Session, LocksThatComeBackInOnePieceAreNotDoubled) {
  Join("A");
  // Two locked tracks end to end, from 1000 to 1500 and from 1500 to 2000, cover the whole way
  // between the pads.
  for (const double y : {1000, 1500}) {
    Track* const track = PlaceTrack(Mil(1000), Mil(y), Mil(1000), Mil(y + 500));
    SetNet(track, net);
    LockPrimitive(track);
  }
  CompleteUndoGroup();
  // Imports one wire that starts at U1 and ends at the given y, and returns how many tracks the
  // board has then.
  const auto import = [&](const std::string& end) {
    Import("(session a (resolution mil 1) (network_out (net A (wire (path Top_Layer 10 1000 1000 1000 " + end +
           ")))))");
    int tracks = 0;
    ForEachTrack([&](Track*) { ++tracks; });
    return tracks;
  };
  // The wire covers just what the two locks cover together, so it adds nothing.
  EXPECT_EQ(import("2000"), 2);
  // The wire runs 100 mils past the locks, so it is more than their copy and comes in as a third
  // track.
  EXPECT_EQ(import("2100"), 3) << "more than they are";
}

// Some routers say nothing of what they were to leave alone.
TEST_F(Session, ProtectedRoutesStay) {
  Join("A");
  SetNet(PlaceTrack(Mil(1000), Mil(1000), Mil(1000), Mil(2000)), net);
  CompleteUndoGroup();
  // The order matters: the round without protection takes the track off the board, and after it
  // there would be nothing left to protect.
  for (const bool isProtected : {true, false}) {
    GetShapeRouterSettings().ProtectPreRoutes = isProtected;
    EXPECT_EQ(Design().find("(type protect)") != std::string::npos, isProtected);
    // The session names the net but holds no wires. Unprotected, that means the net has no routes
    // any more; protected, the old track stays and the net is still routed.
    Import("(session a (network_out (net A)))");
    EXPECT_EQ(IsRouted(), isProtected);
  }
}

// The imports follow each other on one board, and each brings another way for the same net.
TEST_F(Session, OnlyCopperThatJoinsNothingIsUnmatched) {
  Join("GND");
  const auto routes = [](const std::string& path) {
    return "(session a (resolution mil 1) (network_out (net GND (wire (path Top_Layer 10 " + path + ")))))";
  };
  SetNet(PlaceVia(Mil(1500), Mil(1500)), net);  // which the router has taken away
  EXPECT_EQ(Import(routes("1000 1000 1000 2000")), RouteImport::Done);
  // The session has no via, so the one placed above must be gone; the lambda fails for any that is
  // found.
  ForEachVia([](Via*) { ADD_FAILURE(); });
  // The wire leaves U1 but ends halfway to J1, so the net stays open.
  EXPECT_EQ(Import(routes("1000 1000 1000 1500")), RouteImport::Unmatched);
  // This wire is far from both pads.
  EXPECT_EQ(Import(routes("3000 1000 3000 1500")), RouteImport::Unmatched);
  // A sharp corner is a way like any other.
  EXPECT_EQ(Import(routes("1000 1000 1500 1000 1000 2000")), RouteImport::Done);
}

TEST_F(Session, APourStaysAndGoesAroundTheNewRoutes) {
  Join("A");
  // The two pads stand to the left and the right of the line at x 1000 on which net A will be
  // routed, so the pour lies on both sides of the new track.
  Pad *const ground = PlacePad(Mil(700), Mil(1500), PlaceComponent(Mil(700), Mil(1500), 0)),
             *const other = PlacePad(Mil(1300), Mil(1500), PlaceComponent(Mil(1300), Mil(1500), 0));
  Net* const gnd = PlaceNet("GND", {ground, other});
  Polygon* const polygon = PlacePolygon({Mil(500), Mil(500), Mil(1500), Mil(2500)}, TopLayer, true);
  polygon->PourOverSameNet = true;
  SetNet(polygon, gnd);
  BeginUndoGroup("Pour");
  ASSERT_TRUE(PourPolygon(polygon));
  CompleteUndoGroup();
  const BoardImage before = TakeBoardImage();
  const std::string design = Design();
  // The tracks that fill the polygon aren't given to the router as wires; it would otherwise find
  // the way of net A blocked by them.
  EXPECT_EQ(design.find("(wire "), design.npos) << design;
  const char* const routes =
      "(session a (resolution mil 1) (network_out (net A (wire (path Top_Layer 10 1000 1000 1000 2000)))))";
  EXPECT_EQ(Import(routes), RouteImport::Done);
  int poured = 0, polygons = 0;
  // Counts only polygons that still belong to GND.
  ForEachPolygon([&](Polygon* now) { polygons += now->Net == gnd; });
  ForEachTrack([&](Track* track) {
    if (!track->Polygon) return;
    ++poured;
    // The first function picks the copper of net A, the second is called for each such piece that
    // touches the poured track. Any call means that the pour wasn't kept off the new route.
    ForEachTouching(
        track, [&](const PrimitiveHeader* near) { return near->Net == net; },
        [&](CopperPiece) { ADD_FAILURE() << "a short"; });
  });
  EXPECT_EQ(polygons, 1);
  // Without this the search for shorts would also pass on a board where no pour is left.
  EXPECT_GT(poured, 20);
  EXPECT_TRUE(IsRouted());
  Undo();
  EXPECT_EQ(CompareBoards(before, TakeBoardImage()), "");

  // Stopped amid the pours, nothing has come.
  SetNet(PlacePolygon({Mil(500), Mil(500), Mil(1500), Mil(2500)}, BottomLayer, true), gnd);
  // Taken with the second polygon on the board, as this is the state that the aborted import has
  // to give back.
  const BoardImage two = TakeBoardImage();
  // Raises the abort at the first redraw, so the import is stopped after it has begun to change
  // the board.
  boardSlots.RedrawBox = [](const WorldBox&) { OperationAborted = true; };
  EXPECT_EQ(Import(routes), RouteImport::Aborted);
  // The flag is global and would stop whatever runs next.
  OperationAborted = false;
  EXPECT_EQ(CompareBoards(two, TakeBoardImage()), "");
}

TEST_F(Session, SurfacePadsReachTheirPlane) {
  // Pads on the top layer have no holes, so the net is joined only if the vias of the session
  // reach the plane.
  Join("GND", TopLayer);
  net->PlaneLayer = FirstPlaneLayer;
  net->PlaneStyle = 1;
  const std::string design = Design();
  // A text that isn't found gives npos, the greatest value. The comparisons further down therefore
  // fail by themselves if a layer is absent, but a missing plane would pass as being last, which
  // is why it gets a check of its own.
  const std::size_t plane = design.find("(layer Internal_Plane_1 (type power)"),
                    rest = design.find("(layer Bottom_Layer");
  EXPECT_LT(design.find("(layer Top_Layer"), plane) << design;
  EXPECT_LT(plane, rest) << "the last layer is the other side";
  EXPECT_LT(rest, design.find("(plane GND (polygon Internal_Plane_1 "));
  EXPECT_NE(design.find("(plane GND (polygon Internal_Plane_1 "), design.npos);
  EXPECT_NE(design.find("(shape (circle Internal_Plane_1 0.050))"), design.npos) << "vias lead to it";
  EXPECT_EQ(ImportSample("plane.ses"), RouteImport::Done);
  EXPECT_TRUE(IsRouted());

  // A part of it is another net's.
  Pad *const c = PlacePad(Mil(3100), Mil(3100), PlaceComponent(Mil(3100), Mil(3100), 0)),
             *const d = PlacePad(Mil(3300), Mil(3100), PlaceComponent(Mil(3300), Mil(3100), 0));
  // An area of VCC is cut out of the GND plane, with both of its pads inside.
  SetNet(PlacePolygon({Mil(3000), Mil(3000), Mil(3500), Mil(3500)}, FirstPlaneLayer), PlaceNet("VCC", {c, d}));
  const std::string parted = Design();
  EXPECT_NE(parted.find("(plane VCC (polygon Internal_Plane_1 "), parted.npos) << parted;
  const std::size_t whole = parted.find("(plane GND (polygon Internal_Plane_1 ");
  ASSERT_NE(whole, parted.npos) << parted;
  // The search starts at the GND plane, so a window that stands before it doesn't count.
  EXPECT_NE(parted.find("(window (polygon Internal_Plane_1 ", whole), parted.npos) << parted;
  EXPECT_NE(parted.find("(via_keepout (polygon signal "), parted.npos) << "a via there joins neither, or both";
  EXPECT_EQ(std::count(parted.begin(), parted.end(), '('), std::count(parted.begin(), parted.end(), ')'));
}

// The circle of a rounded corner reaches far into the board.
TEST_F(Session, ThePadsWithinTheCircleOfAKeepoutArcCanBeReached) {
  Join("A");
  // The centre lies about 141 mils from U1, well within the radius of 500, so a keepout of the
  // whole circle would shut the pad in. The second arc has no pad near it.
  PlaceArc(Mil(1100), Mil(1100), Mil(500), 180, 270, Mil(10), KeepOutLayer);
  PlaceArc(Mil(5000), Mil(5000), Mil(500), 180, 270, Mil(10), KeepOutLayer);
  const std::string design = Design();
  // The first arc can't be written as a full circle; the second still is, as that hinders nothing.
  EXPECT_EQ(design.find("(keepout (circle signal 1.020 1.100 1.100))"), design.npos);
  EXPECT_NE(design.find("(keepout (circle signal 1.020 5.000 5.000))"), design.npos);
  int boxes = 0;
  // Goes through the keepout boxes that stand for the first arc. The 21 characters lead past the
  // opening words to the blank before the four numbers.
  for (std::size_t at = 0; (at = design.find("(keepout (rect signal ", at)) != design.npos; ++boxes) {
    BracketLists box(std::string_view(design).substr(at + 21));
    Length sides[4];
    for (Length& side : sides) side = Mil(1000 * ParseNumber(box.Next()).value_or(0));
    // The square from 950 to 1050 around U1 must stay free. A box misses it if it lies wholly
    // beyond one of its four sides, so one true condition is enough.
    EXPECT_TRUE(sides[0] > Mil(1050) || sides[1] > Mil(1050) || sides[2] < Mil(950) || sides[3] < Mil(950));
    at += 21;
  }
  // Makes sure that the arc is still kept out by a row of boxes and hasn't simply been left out.
  EXPECT_GT(boxes, 10);
}

// A via of the user's own is no contact with the plane, unless the router counted on that.
TEST_F(Session, OwnViasStayViasWherePlanesJoinNothingThroughThem) {
  Join("GND", TopLayer);
  net->PlaneLayer = FirstPlaneLayer;
  // The track joins both pads without the plane, so the vias placed on it at 1200 and 1400 aren't
  // needed as contacts.
  SetNet(PlaceTrack(Mil(1000), Mil(1000), Mil(1000), Mil(2000)), net);
  const auto via = [this](double y) {
    Via* const made = PlaceVia(Mil(1000), Mil(y));
    made->HoleSize = Mil(28);
    SetNet(made, net);
  };
  via(1200);
  via(1400);
  CompleteUndoGroup();
  const std::string before = Copper();
  // The router answers with just what it was given, so the vias have to be the same afterwards,
  // down to the hole of 28 mils.
  Import(Echo(Design()));
  EXPECT_EQ(Copper(), before);

  // Pads above each other, each with a via of its own and a spare one.
  ForEachTrack([](Track* track) { RemoveRecord(track); });
  for (const auto& [from, to] : {std::pair(1000, 1400), {1800, 2000}})
    SetNet(PlaceTrack(Mil(1000), Mil(from), Mil(1000), Mil(to)), net);
  // The tracks now leave a gap from 1400 to 1800, and there is a via on either side of it, so only
  // the plane can join the two pads.
  via(1800);
  CompleteUndoGroup();
  Import(Echo(Design()));
  EXPECT_TRUE(IsRouted());
  int contacts = 0;
  ForEachPad([&](Pad*) { ++contacts; });
  EXPECT_EQ(contacts, 2);
}

// Where only the net has the plane, as it does by a polygon, its pins are not tied to it yet; the router does not know.
TEST_F(Session, PinsOverTheirPlaneAreJoinedByIt) {
  Join("GND");
  net->PlaneLayer = FirstPlaneLayer;
  CompleteUndoGroup();
  // The session names the net but brings no copper, so whatever joins the pins has to come from
  // the plane.
  const char* const nothing = "(session a (routes (resolution mil 1) (network_out (net GND))))";
  const BoardImage before = TakeBoardImage();
  EXPECT_EQ(Import(nothing), RouteImport::Done);
  EXPECT_TRUE(IsRouted());
  // Ties to the plane that the import makes belong to its undo step, just as tracks do.
  Undo();
  EXPECT_EQ(CompareBoards(before, TakeBoardImage()), "");

  // A hole that stands across the edge of another net's part would join both.
  Polygon* const other = PlacePolygon({Mil(1005), Mil(1500), Mil(3000), Mil(2500)}, FirstPlaneLayer);
  // The area begins at x 1005, so its edge runs through the hole of J1 at 1000 2000. U1 at y 1000
  // lies outside of it.
  other->TrackWidth = Mil(5);
  SetNet(other, PlaceNet("VCC", {}));
  EXPECT_EQ(Import(nothing), RouteImport::Done);
  // The file was read without trouble, yet the net must not count as joined, because J1 would
  // touch both parts of the plane.
  EXPECT_FALSE(IsRouted());
}

// Routers lay tracks through areas of copper, but not through wires and keepouts.
TEST_F(Session, CopperAreasAreObstacles) {
  Join("A");
  // Three areas, told apart by their place: one of the net, one of no net and away from
  // everything, and one of no net that lies on U1.
  SetNet(PlaceFill({Mil(3000), Mil(1000), Mil(3300), Mil(1100)}), net);
  PlaceFill({Mil(4000), Mil(1000), Mil(4300), Mil(1100)});
  PlaceFill({Mil(950), Mil(950), Mil(1050), Mil(1050)});  // on a pad of the net
  TextString* const text = PlaceString(Mil(5000), Mil(1000), "GND", BottomLayer);
  const std::string design = Design();
  // Copper without a net becomes a keepout of the same size, here in inches.
  EXPECT_NE(design.find("(keepout (rect Top_Layer 4.000 1.000 4.300 1.100))"), design.npos) << design;
  // Some routers heed no keepouts, but all heed wires.
  EXPECT_NE(design.find("(path Top_Layer 0.050 4.025 1.025 4.275 1.025) (type protect)"), design.npos);
  EXPECT_NE(design.find("(wire (path Bottom_Layer"), design.npos) << "the letters";
  // The 18 characters are the opening words of the keepout around the text, so that its four
  // numbers come next.
  BracketLists keepout(std::string_view(design).substr(design.find("(rect Bottom_Layer") + 18));
  const auto next = [&] { return Mil(1000 * ParseNumber(keepout.Next()).value_or(0)); };
  // Values in braces are worked out from left to right, so the four calls take the numbers in the
  // order of the file. In a call with round brackets that order would not be certain.
  const WorldBox kept{next(), next(), next(), next()};
  // The union with the text's own box is no larger than the keepout, so the keepout covers the
  // text completely.
  EXPECT_EQ(UnionBox(kept, GetOwnBox(text)), kept);
  // As near to a corner as a router lays a track, it is clear of the text.
  const Length away = std::lround((Mil(10) + Mil(5)) / std::numbers::sqrt2) + 10;
  // A slanting track past the lower left corner of the keepout. Its middle is shifted by 15 mils
  // over the root of 2 in x and in y, so it passes the corner at 15 mils and a trace more.
  Track* const track = PlaceTrack(kept.X1 - away - Mil(50), kept.Y1 - away + Mil(50), kept.X1 - away + Mil(50),
                                  kept.Y1 - away - Mil(50), BottomLayer);
  CheckAllClearances();
  EXPECT_FALSE(IsPrimitiveInError(track));
  EXPECT_EQ(design.find("(keepout (rect Top_Layer 3.000"), design.npos);
  // The area on U1 has no net of its own, but as a keepout it would make the pad unreachable.
  EXPECT_EQ(design.find("(keepout (rect Top_Layer 0.950"), design.npos);
  // The net's own area is written as wires of the net instead. They are 50 mils wide and stay 25
  // mils inside the edge, so 3.000 to 3.300 becomes 3.025 to 3.275.
  EXPECT_NE(design.find("(path Top_Layer 0.050 3.025 1.025 3.275 1.025) (net A) (type protect)"), design.npos);
}

TEST_F(Session, TheDialogListsBothKindsOfFiles) {
  StartScreen();
  ASSERT_TRUE(MakeDirectory(TestPath("routes")));
  // Only the session and the route file may show up in the list; the design lies there to be
  // passed over.
  for (const char* name : {"a.ses", "b.rte", "c.dsn"}) WriteWholeFile(TestPath("routes/") + name, "");
  // The board's name leads the dialog to this directory; the script types no path.
  SetBoardFileName(TestPath("routes/a.PCB"));
  ScriptDialog("FILE_OPEN", [](Dialog& dialog) {
    EXPECT_EQ(dialog.GetEntries(102), (std::vector<std::string>{"a.ses", "b.rte"}));
    // The files are empty, so the dialog is left without choosing one.
    dialog.Click(ButtonCancel);
  });
  ImportShapeBasedRoutes();
}

}  // namespace
}  // namespace kdx
