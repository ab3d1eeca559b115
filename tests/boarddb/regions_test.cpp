// regions_test.cpp: the walks near a rectangle find what is there, in order, whatever happened to the board.
#include <gtest/gtest.h>

#include <limits>
#include <random>

#include "boarddb/copies.h"
#include "boarddb/extents.h"
#include "boarddb/searches.h"
#include "boarddb/text_string.h"
#include "common/options.h"
#include "geometry/distances.h"
#include "support/boards.h"

namespace kdx {
namespace {

// Checks that walks limited to a rectangle and to layers find the right records in the right
// order. Visited collects what a walk yields, and ExpectSameAsWholeWalk compares the limited walk
// with a filtered walk over the whole board, so the two must agree in order too. The main test
// applies random changes and compares at intervals. The others fix the order of layers,
// visibility, very large boxes, wide vias and holes, and records that vanish during a walk.
template <typename T>
std::vector<T*> Visited(void (*walk)(Procedure<T>, RegionIterator&), RegionIterator& it) {
  std::vector<T*> records;
  walk([&](T* record) { records.push_back(record); }, it);
  return records;
}

// The walk over the whole board, which knows no index, tells what the walk near the rectangle must find.
template <typename T>
void ExpectSameAsWholeWalk(void (*walk)(Procedure<T>, RegionIterator&), const WorldBox& rect, int first, int last) {
  RegionIterator near, whole;
  SetRegionIteratorRect(near, rect.X1, rect.Y1, rect.X2, rect.Y2, first, last);
  whole.FirstLayer = first;
  whole.LastLayer = last;
  std::vector<T*> expected = Visited(walk, whole);
  // Filters with the rectangle as the iterator holds it, so both sides judge by the same box.
  // Erasing keeps the order, which the comparison of the vectors includes.
  std::erase_if(expected, [&](T* record) { return !BoxesOverlap(GetPlaceBox(record), near.Rect); });
  EXPECT_EQ(Visited(walk, near), expected);
}

TEST(Regions, FindWhatIsThereAfterAnyChange) {
  TestBoard test;
  // A fixed seed, so a failing sequence of changes comes back on the next run.
  std::mt19937 random(3);
  const auto upTo = [&](int limit) { return static_cast<Length>(random() % limit); };
  const auto layer = [&] { return std::array{1, 2, 16, 17, 28, 34}[random() % 6]; };
  constexpr int area = 40 * bucketSize;
  std::vector<Track*> tracks;
  std::vector<Via*> vias;
  std::vector<Component*> components;
  std::vector<TextString*> texts;
  for (int i = 0; i < 60; ++i) {
    components.push_back(PlaceComponent(upTo(area), upTo(area), 3));
    SetPadLayer(components.back()->Pads, layer());
    TextString text;
    text.Text = "U1";
    text.Layer = TopOverlayLayer;
    texts.push_back(NewString(text));
    SetComponentDesignator(components.back(), texts.back());
    if (i % 4) ShowDesignator(components.back());
    // Every ninth via is Mil(2000) wide and reaches far beyond the place where its centre lies.
    vias.push_back(PlaceVia(upTo(area), upTo(area), i % 9 ? Mil(50) : Mil(2000)));
  }
  for (int round = 0; round < 300; ++round) {
    const Length x = upTo(area), y = upTo(area);
    // One round in seven may draw a track as long as the whole area, and about half of the tracks
    // are horizontal.
    tracks.push_back(PlaceTrack(x, y, x + upTo(round % 7 ? Mil(200) : area), random() % 2 ? y : y + upTo(Mil(300)),
                                layer(), Mil(1 + upTo(120))));
    // Any track so far, including ones that are off the board, so removing and adding also meet
    // records already in that state.
    Track* track = tracks[random() % tracks.size()];
    switch (random() % 8) {
      case 0: RemoveTrack(track); break;
      case 1: AddTrack(track); break;
      case 2: ReaddTrack(track); break;
      case 3: SetShapeField(track, &Track::X2, upTo(area)); break;  // stays in its bucket
      case 4: SetViaX(vias[random() % vias.size()], upTo(area)); break;
      case 5: {
        Component* component = components[random() % components.size()];
        SetPadX(component->Pads, upTo(area));
        // A component that is linked may be added once more, which must not make it appear twice.
        IsLinked(component) && random() % 2 ? UnlinkComponent(component) : AddComponent(component);
        break;
      }
      case 6: {
        TextString* text = texts[random() % texts.size()];
        SetStringX(text, upTo(area));
        UpdateStringBox(text);
        break;
      }
      case 7: {
        // Storing the newest track's image turns an older record into its likeness, here on the
        // older one's layer.
        Track image = *tracks.back();  // which no walk has met yet
        image.Layer = track->Layer;
        StorePrimitive(track, image);
      }
    }
    // Ten rounds of changes pile up between comparisons, which gives 30 comparisons in all.
    if (round % 10) continue;
    const Length left = upTo(area), low = upTo(area);
    const WorldBox rect{left, low, left + upTo(6 * bucketSize), low + upTo(area)};
    const int from = layer();
    ExpectSameAsWholeWalk(ForEachTrackInRegion, rect, from, random() % 2 ? from : 34);
    ExpectSameAsWholeWalk(ForEachPadInRegion, rect, from, from);
    ExpectSameAsWholeWalk(ForEachViaInRegion, rect, from, from);
    ExpectSameAsWholeWalk(ForEachStringInRegion, rect, from, from);
    ExpectSameAsWholeWalk(ForEachComponentInRegion, rect, from, from);
  }
}

TEST(Regions, LayersFollowOneAnother) {
  TestBoard test;
  Component* component = PlaceComponent(0, 0, 0);
  Track* own = PlaceTrack(0, 0, 9, 0);
  RemoveTrack(own);
  AddOwnedTrack(own, component);
  Track* through = PlaceTrack(0, 0, 9, 0, MultiLayer);
  Track* keepOut = PlaceTrack(0, 0, 9, 0, KeepOutLayer);
  Track* second = PlaceTrack(0, 0, 9, 0, 2);
  Track* top = PlaceTrack(0, 0, 9, 0, 1);
  RegionIterator it;
  InitRegionIterator(it, 1);
  // The layer's own tracks come first, then keep-out, then multilayer, and those owned by
  // components last. The track on layer 2 is not asked for.
  EXPECT_EQ(Visited(ForEachTrackInRegion, it), (std::vector{top, keepOut, through, own}));
  // The corners may be given in reverse order.
  SetRegionIteratorRect(it, 9, 9, 0, 0, 1, 1);
  EXPECT_EQ(Visited(ForEachTrackInRegion, it), (std::vector{top, keepOut, through, own}));
  it.VisibleOnly = true;
  SetLayerVisible(1, false);
  SetLayerVisible(2, true);
  InitRegionIteratorAllLayers(it);
  // With layer 1 hidden, the component's track goes as well as the free one.
  EXPECT_EQ(Visited(ForEachTrackInRegion, it), (std::vector{second, keepOut, through}));
  Options->DisplayModeTracks = DisplayHidden;
  EXPECT_EQ(Visited(ForEachTrackInRegion, it), std::vector<Track*>());
  Options->DisplayModeTracks = DisplayFinal;
  it.VisibleOnly = false;
  InitRegionIterator(it, 1);
  // The search stops at the first record that the condition accepts and leaves it in the iterator.
  // A search without success leaves null there.
  EXPECT_TRUE(FindTrackInRegion(it, [&](Track* track) { return track != top; }));
  EXPECT_EQ(it.Track, keepOut);
  EXPECT_FALSE(FindTrackInRegion(it, [](Track*) { return false; }));
  EXPECT_EQ(it.Track, nullptr);
}

TEST(Regions, WhatHasGoneIsNotFoundHoweverLargeTheBox) {
  TestBoard test;
  Track* const first = PlaceTrack(0, 0, 9, 0);
  Track* const second = PlaceTrack(0, 9, 9, 9);
  // The width of this box doesn't fit into a Length, so a search that subtracts its sides would go
  // wrong.
  constexpr Length low = std::numeric_limits<Length>::min(), high = std::numeric_limits<Length>::max();
  const auto found = [] {
    std::vector<PrimitiveHeader*> tracks;
    CurrentBoard->Pools.Boxes.Search(RecordKind::Track, TopLayer, {low, low, high, high},
                                     [&](PrimitiveHeader* track) { tracks.push_back(track); });
    return tracks;
  };
  EXPECT_EQ(found().size(), 2u);
  // Removes whichever track the search met first, so the test doesn't depend on the order in the
  // index.
  RemoveTrack(found().front() == first ? first : second);
  EXPECT_EQ(found().size(), 1u);
}

TEST(Regions, ALargeViaIsFoundAtItsRim) {
  TestBoard test;
  Via* via = PlaceVia(10 * bucketSize, Mil(500), Mil(3000));
  RegionIterator it;
  // The rectangle is a single point, 1499 mils from the centre of a via with a radius of 1500.
  SetRegionIteratorRect(it, via->X - Mil(1499), via->Y, via->X - Mil(1499), via->Y, 1, 1);
  EXPECT_TRUE(FindViaInRegion(it, [&](Via* found) { return found == via; }));
}

TEST(Regions, WalksBearTheRemovalOfWhatIsAhead) {
  TestBoard test;
  std::vector<Track*> tracks;
  for (int i = 0; i < 20; ++i) tracks.push_back(PlaceTrack(0, i, 9, i));
  RegionIterator it;
  SetRegionIteratorRect(it, 0, 0, 9, 9, 1, 1);
  int visited = 0;
  ForEachTrackInRegion(
      [&](Track*) {
        ++visited;
        for (int i = 0; i < 2; ++i) {  // the one that is visited and the next
          // The walk goes from the newest track to the oldest, so the back of the vector is the
          // one being visited. Two go per visit, and 20 tracks give 10 visits.
          FreeTrack(tracks.back());
          tracks.pop_back();
        }
      },
      it);
  EXPECT_EQ(visited, 10);
  PlaceTrack(0, 0, 9, 0);
  PlaceTrack(0, 0, 9, 0);
  visited = 0;
  ForEachTrackInRegion(
      [&](Track*) {
        ++visited;
        // The board is emptied under the walk, which must then end without touching the second
        // track.
        ClearBoard(test.board);
      },
      it);
  EXPECT_EQ(visited, 1);

  TextString text;
  for (int i = 0; i < 4; ++i) {
    Component* component = PlaceComponent(0, 0, 0);
    SetComponentDesignator(component, NewString(text));
    SetComponentComment(component, NewString(text));
    ShowDesignator(component);
    ShowComment(component);
  }
  InitRegionIteratorAllLayers(it);
  visited = 0;
  ForEachStringInRegion(
      [&](TextString* string) {
        ++visited;
        // Unlinking the owner takes its other text away too, so of eight texts four are met.
        UnlinkComponent(string->Owner);
      },
      it);
  EXPECT_EQ(visited, 4) << "one text of each";
}

TEST(Regions, FindWhatIsDrawnByItsHoleAlone) {
  TestBoard test;
  // The point lies one unit inside the hole's radius and far outside the via's 50 mils of copper,
  // so the box has to allow for the hole.
  const Length at = 40 * bucketSize, reach = 10 * bucketSize, beside = at + reach - 1;
  Via* const via = PlaceVia(at, at, Mil(50));
  Pad* const pad = PlacePad(at, at);
  SetViaHoleSize(via, 2 * reach);
  SetShapeField(pad, &Pad::HoleSize, 2 * reach);
  RegionIterator it;
  SetRegionIteratorRect(it, beside, at, beside, at, TopLayer, MultiLayer);
  EXPECT_EQ(Visited<Via>(ForEachViaInRegion, it), std::vector{via});
  EXPECT_EQ(Visited<Pad>(ForEachPadInRegion, it), std::vector{pad});
}

}  // namespace
}  // namespace kdx
