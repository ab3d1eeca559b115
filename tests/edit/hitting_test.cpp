// hitting_test.cpp: on a crowded board, each click takes what lies under the pointer, whatever the grid: pads, tracks
// and parts, and the nets and connections of pads. KDX_BOARD=FILE asks the same of any other board.
#include <gtest/gtest.h>

#include <cstdlib>
#include <map>

#include "app/file_commands.h"
#include "boarddb/connection.h"
#include "boarddb/polygon.h"
#include "boarddb/searches.h"
#include "clearance/record_shapes.h"
#include "edit/component_choice.h"
#include "edit/net_choice.h"
#include "edit/picking.h"
#include "edit/prompts.h"
#include "pour/pour.h"
#include "support/editing.h"

namespace kdx {
namespace {

// Fills a board with overlapping parts, pads and tracks, clicks on the middle of them and counts
// the clicks that take something else. The fixture's SetUp builds that board or opens a given one,
// and Clicks lists what to aim at. For each grid the test zooms to one tile after another, then
// hands its clicks to TryPad, TryTrack or TryPart. These leave out what IsCovered finds ambiguous,
// run the prompts on the posted click and pass the outcome to Count, whose misses must be zero
// after each grid. Millimetres are turned into whole units, 10000 to a mil.
constexpr Length Metric(double millimetres) { return Length(millimetres * 393700.787 + 0.5); }

// Chips with capacitors below them and resistors beside them, whose outlines overlap; buses across all of it; and in
// each row a frame around everything that is one part with a few pins. All of it stands on no grid that one can set.
class CrowdedBoard {
 public:
  CrowdedBoard() {
    for (int row = 0; row < 7; ++row) {
      for (int column = 0; column < 8; ++column) PlaceCell(Metric(10 + 15.3 * column), Metric(10 + 12.7 * row));
      Component* const frame = NewComponentAndAdd({});
      const Length y = Metric(3.5 + 12.7 * row);
      for (int pin = 0; pin < 4; ++pin) PlacePad(Metric(4 + (pin % 2) * 126), y + Metric(12.1) * (pin / 2), frame);
      NameComponent(frame, "J" + std::to_string(row));
    }
    // A cell has 28 + 2 * 2 + 6 * 2 = 44 pads, so 56 cells give 2464. Net 0 takes pads 0, 90, 180
    // and so on; nets 0 to 33 get 28 pads and the others 27. The pads of the frames are not in
    // pads_ and get no net.
    for (std::size_t net = 0; net < 90; ++net) {
      std::vector<Pad*> joined;
      for (std::size_t pad = net; pad < pads_.size(); pad += 90) joined.push_back(pads_[pad]);
      PlaceNet("N" + std::to_string(net), joined);
    }
  }

 private:
  Component* PlacePart(const char* prefix, Length x, Length y, int layer, int pins, double pitch, double width,
                       double across, double along, double outline) {
    Component* const part = NewComponentAndAdd({});
    part->X = x, part->Y = y;
    const int perRow = pins / 2;
    for (int pin = 0; pin < pins; ++pin) {
      // The pins of one side are centred on y: 14 of them at a pitch of 0.65 mm run from -4.225 to
      // 4.225 mm. With two pins there is one on each side, and the offset is 0 whatever the pitch.
      const Length down = Metric(pitch) * (pin % perRow) - Metric(pitch * (perRow - 1)) / 2;
      Pad* const pad = PlacePad(x + (pin < perRow ? -1 : 1) * Metric(width / 2), y + down, part, layer);
      pad->HoleSize = 0;
      pad->TopSizeX = pad->MidSizeX = pad->BottomSizeX = Metric(across);
      pad->TopSizeY = pad->MidSizeY = pad->BottomSizeY = Metric(along);
      pads_.push_back(pad);
    }
    const Length dx = Metric((width + across) / 2 + outline), dy = Metric((pitch * (perRow - 1) + along) / 2 + outline);
    const int overlay = layer == TopLayer ? TopOverlayLayer : BottomOverlayLayer;
    const WorldPoint corners[] = {{x - dx, y - dy}, {x + dx, y - dy}, {x + dx, y + dy}, {x - dx, y + dy}};
    for (int side = 0; side < 4; ++side) {
      const WorldPoint from = corners[side], to = corners[(side + 1) % 4];
      Track line;
      line.X1 = from.X, line.Y1 = from.Y, line.X2 = to.X, line.Y2 = to.Y;
      line.Width = Mil(5);
      line.Layer = static_cast<std::int16_t>(overlay);
      AddOwnedTrack(NewTrack(line), part);
    }
    return NameComponent(part, prefix + std::to_string(++parts_), overlay);
  }

  void PlaceCell(Length x, Length y) {
    PlacePart("U", x, y, TopLayer, 28, 0.65, 5.6, 1.5, 0.4, 0.2);
    for (const double off : {-2.9, 1.3})
      PlacePart("C", x + Metric(0.4), y + Metric(off), BottomLayer, 2, 1, 1.6, 0.8, 0.9, 0.4);
    // Each outline is 0.9 + 2 * 0.4 = 1.7 mm high, but the next resistor is only 1.25 mm further
    // on, so neighbours overlap by 0.45 mm.
    for (int i = 0; i < 6; ++i)
      PlacePart("R", x + Metric(6.9), y + Metric(1.25 * i - 3.4), TopLayer, 2, 1, 1.6, 0.8, 0.9, 0.4);
    // Twelve tracks run down the bottom layer and twelve across the top. Those on top begin 0.05
    // mm apart and end 0.1 mm apart, less than their width of 6 mil (0.15 mm), so they lie partly
    // over each other, each at a slightly different slant.
    for (int i = 0; i < 12; ++i) {
      const Length at = Metric(0.4 * i - 2.2);
      PlaceTrack(x + at, y - Metric(5.5), x + at, y + Metric(5.1), BottomLayer, Metric(0.2));
      PlaceTrack(x - Metric(5.1), y + Metric(4.9) + at / 8, x + Metric(8),
                 y + Metric(5.1) + at / 8 + Metric(0.4 * i) / 8, TopLayer, Mil(6));
    }
  }

  std::vector<Pad*> pads_;
  int parts_ = 0;
};

struct Click {
  WorldPoint At;
  int Layer;
  PrimitiveHeader* Meant;
};

struct Hitting : Editing {
  std::map<std::string, std::pair<int, int>> counts;  // missed, of so many
  std::map<std::string, std::string> firstMiss;

  void SetUp() override {
    Editing::SetUp();
    if (const char* file = std::getenv("KDX_BOARD")) {
      ASSERT_TRUE(OpenBoardFile(file));
      window = BoardWindow::Find(CurrentBoard->Window);
    } else {
      // The constructor does all the work. The parts, nets and tracks belong to the board, so the
      // object itself may go at once.
      CrowdedBoard();
    }
    if (!std::getenv("KDX_BOARD") || std::getenv("KDX_POURED"))
      for (const int layer : {TopLayer, BottomLayer}) Pour(layer);
  }

  // Over everything, for the net with the most pins.
  static void Pour(int layer) {
    ASSERT_TRUE(ComputeBoardExtents());
    Net* ground = nullptr;
    int most = 0;
    ForEachNet([&](Net* net) {
      int pins = 0;
      ForEachNodeInList([&](NetNode*) { ++pins; }, FirstNetNode(net));
      // Among nets with equally many pins the first one met is kept.
      if (pins <= most) return;
      most = pins;
      ground = net;
    });
    Polygon* const polygon = PlacePolygon(GetExtents(), layer, true);
    SetNet(polygon, ground);
    BeginUndoGroup("Pour");
    ASSERT_TRUE(PourPolygon(polygon));
    CompleteUndoGroup();
  }

  static std::vector<Click> Clicks() {
    std::vector<Click> clicks;
    const auto pad = [&](Pad* p) {
      if (!IsProxyPad(p)) clicks.push_back({{p->X, p->Y}, p->Layer == MultiLayer ? int{TopLayer} : p->Layer, p});
    };
    ForEachPad(pad);
    ForEachOwnedPad(pad);
    ForEachSignalTrack([&](Track* track) {
      // Tracks of a polygon or of a part are no targets of their own; for those of a part, the
      // click on the part stands in.
      if (!IsOfPolygon(track) && !track->Owner)
        clicks.push_back({MiddleOf({track->X1, track->Y1, track->X2, track->Y2}), track->Layer, track});
    });
    ForEachComponent([&](Component* part) {
      clicks.push_back({MiddleOf(GetOwnBox(part)), GetComponentLayer(part), part});
    });
    return clicks;
  }

  // Whether something else lies under the pointer on that layer (34: on any), of the kinds that the command takes.
  static bool IsCovered(const Click& click, int layer, FunctionRef<bool(const PrimitiveHeader*)> counts) {
    // The size of the pointer follows from the current zoom, so the answer holds only for the view
    // in which the click is then posted.
    const ClearanceShape pointer = CircleShape(click.At.X, click.At.Y, ScreenToWorldLength(1), layer);
    bool found = false;
    const auto look = [&](const PrimitiveHeader* p) {
      // Members of the part that is meant do not cover it, and poured copper is left out as well,
      // or hardly a place under a pour would remain to be tried.
      if (p == click.Meant || p->Owner == click.Meant || IsPoured(p)) return;
      if (p->Kind == RecordKind::Pad && IsProxyPad(static_cast<const Pad*>(p))) return;
      found = found || (counts(p) && PrimitiveTouchesShape(p, pointer));
    };
    RegionIterator near;
    SetRegionIteratorRect(near, click.At.X, click.At.Y, click.At.X, click.At.Y, 1, MultiLayer);
    ForEachTrackInRegion(look, near);
    ForEachArcInRegion(look, near);
    ForEachViaInRegion(look, near);
    ForEachPadInRegion(look, near);
    ForEachFillInRegion(look, near);
    ForEachStringInRegion(look, near);
    return found;
  }

  void Count(const char* what, const Click& click, bool isHit) {
    auto& [missed, all] = counts[what];
    ++all;
    if (isHit) return;
    if (missed++ == 0)
      firstMiss[what] = "at " + std::to_string(click.At.X / 10000.0) + ", " + std::to_string(click.At.Y / 10000.0) +
                        " on layer " + std::to_string(click.Layer);
  }

  // The click is posted before the prompt runs, so that it is already waiting when the prompt asks
  // for a point. A failed assertion here returns from Ask alone: the caller goes on and counts
  // whatever its variables hold.
  template <class Prompt>
  void Ask(const Click& click, Prompt prompt) {
    PostClick(*window, WorldToScreenPoint(click.At.X, click.At.Y));
    ASSERT_TRUE(prompt());
  }

  void TryPad(const Click& click) {
    auto* const meant = static_cast<Pad*>(click.Meant);
    const auto isPad = [](const PrimitiveHeader* p) { return p->Kind == RecordKind::Pad; };
    if (IsCovered(click, click.Layer, isPad)) return;
    Pad* pad = nullptr;
    Ask(click, [&] { return PromptSelectPad(pad); });
    Count("pad", click, pad == meant);
    PickedLine line;
    Ask(click, [&] { return PromptSelectConnection(line); });
    // Finding no connection is no miss, since the pad may have none; a connection of another net
    // is.
    Count("connection of a pad", click, !line.Net || line.Net == meant->Net);
    Ask(click, [] { return GetLocation("", NoTabAction); });
    Count("net of a pad", click, GetNetNameAtCursor() == (meant->Net ? meant->Net->Name : ""));
    if (meant->Owner) {
      Component* part = nullptr;
      Ask(click, [&] { return PromptSelectComponent(part); });
      Count("part of a pad", click, part == meant->Owner);
    }
    TryItem("item at a pad", click, PickItemForChange);
  }

  void TryTrack(const Click& click) {
    const auto isTrack = [](const PrimitiveHeader* p) { return p->Kind == RecordKind::Track; };
    if (IsCovered(click, click.Layer, isTrack)) return;
    Track* track = nullptr;
    Ask(click, [&] { return PromptSelectTrack(track); });
    Count("track", click, track == click.Meant);
    TryItem("item at a track", click, PickItemForChange);
  }

  void TryPart(const Click& click) {
    // Other parts cover this one through their pads and outlines, but not through their texts,
    // which are not taken for the part.
    const auto isOfPart = [](const PrimitiveHeader* p) { return p->Owner && p->Kind != RecordKind::String; };
    if (IsCovered(click, click.Layer, isOfPart)) return;
    Component* part = nullptr;
    Ask(click, [&] { return PromptSelectComponent(part); });
    Count("part", click, part == click.Meant);
    for (const auto pick : {PickItemForMove, PickItemForDelete, PickItemForSelect})
      TryItem("item in a part", click, pick);
  }

  void TryItem(const char* what, const Click& click, PrimitiveHeader* (*pick)()) {
    // These commands take records of many kinds, so here anything else under the pointer rules the
    // click out, not only a record of the same kind as in the callers.
    if (IsCovered(click, click.Layer, [](const PrimitiveHeader*) { return true; })) return;
    Ask(click, [] { return GetLocation("", NoTabAction); });
    PrimitiveHeader* const item = pick();
    // For a part, one of its own pads or tracks is as good as the part itself, but one of its
    // texts is a miss.
    Count(what, click,
          item == click.Meant || (click.Meant->Kind == RecordKind::Component && item && item->Owner == click.Meant &&
                                  item->Kind != RecordKind::String));
  }
};

TEST_F(Hitting, WhatLiesUnderThePointerIsTaken) {
  constexpr Length tileWidth = Mil(800), tileHeight = Mil(600);
  std::map<std::pair<Length, Length>, std::vector<Click>> tiles;
  // Division to whole numbers groups the clicks: x = 1000 mil falls into column 1, which reaches
  // from 800 to 1600. Each tile is shown with 50 mil more on every side, so that no click lies at
  // the very edge of the view.
  for (const Click& click : Clicks()) tiles[{click.At.X / tileWidth, click.At.Y / tileHeight}].push_back(click);
  const HeldInput command;
  const bool all = std::getenv("KDX_BOARD");  // else each is tried at one of the grids
  // On the built board, clicks 0, 3, 6 and so on are tried at 5 mil, 1, 4, 7 at 20 and 2, 5, 8 at
  // 50. This shares them out without gaps because turn starts again at 0 for each grid and the map
  // yields the tiles in the same order.
  for (const auto& [grid, share] : {std::pair(5, 0), std::pair(20, 1), std::pair(50, 2)}) {
    int turn = 0;
    SetSnapGrid(Mil(grid));
    counts.clear();
    firstMiss.clear();
    for (const auto& [tile, clicks] : tiles) {
      const Length x = tile.first * tileWidth, y = tile.second * tileHeight;
      ZoomToArea(x - Mil(50), y - Mil(50), x + tileWidth + Mil(50), y + tileHeight + Mil(50));
      for (const Click& click : clicks) {
        if (!all && turn++ % 3 != share) continue;
        SetCurrentLayer(click.Layer);
        if (click.Meant->Kind == RecordKind::Pad) TryPad(click);
        if (click.Meant->Kind == RecordKind::Track) TryTrack(click);
        if (click.Meant->Kind == RecordKind::Component) TryPart(click);
      }
    }
    for (const auto& [what, count] : counts) {
      EXPECT_EQ(count.first, 0) << what << ", of " << count.second << " at a grid of " << grid << " mil, first "
                                << firstMiss[what];
      if (std::getenv("KDX_BOARD")) printf("%2d mil %-22s %5d of %5d\n", grid, what.c_str(), count.first, count.second);
    }
  }
}

}  // namespace
}  // namespace kdx
