// lists_test.cpp: where records are kept, and that removing them harms nothing.
#include <gtest/gtest.h>

#include <random>
#include <set>

#include "support/boards.h"

namespace kdx {
namespace {

// Checks which list a track or via is filed in, and that removing records leaves the other lists
// whole. Every test places its records on a fresh TestBoard and reads the filing back through list
// heads such as GetHorizontalTrackHead. The removals start with single tracks and go on to walks
// whose callbacks free tracks that are still to come.
TEST(Lists, TracksAreFiledByDirectionSizeAndLayer) {
  TestBoard test;
  struct Case {
    Length x1, y1, x2, y2, width;
    int layer;
    Track* (*head)(int, int);
    int bucket;
  };
  // Ignores the bucket, so that the layer's own list fits the same function pointer as the
  // bucketed heads.
  constexpr auto layerList = [](int, int layer) { return FirstLayerTrack(layer); };
  // Width counts as well as direction: an upright track of Mil(100) goes to vertical bucket 1, and
  // one unit more sends it to the layer's own list. A start at -Mil(900) falls into bucket 0.
  const Case cases[] = {
      {5, 10, 1, 10, Mil(10), 1, GetHorizontalTrackHead, 0},
      {bucketSize, 9, bucketSize, 0, Mil(100), 1, GetVerticalTrackHead, 1},
      {bucketSize, 9, bucketSize, 0, Mil(100) + 1, 1, layerList, 0},
      {3 * bucketSize, 0, 3 * bucketSize + Mil(50), Mil(50), Mil(10), 3, GetShortTrackHead, 3},
      {0, 0, Mil(50), Mil(50), Mil(10), TopOverlayLayer, layerList, 0},
      {0, 0, Mil(101), Mil(50), Mil(10), 3, layerList, 0},
      {-Mil(900), 0, -Mil(900), 9, Mil(10), 1, GetVerticalTrackHead, 0},
  };
  for (const Case& c : cases) {
    Track* track = PlaceTrack(c.x1, c.y1, c.x2, c.y2, c.layer, c.width);
    EXPECT_EQ(c.head(c.bucket, c.layer), track) << c.x1 << " " << c.layer;
    EXPECT_LE(track->X1, track->X2);
    EXPECT_TRUE(track->X1 != track->X2 || track->Y1 <= track->Y2);
  }
  Track* track = PlaceTrack(0, 0, 9, 0);
  SetShapeField(track, &Track::X2, 0);
  ReaddTrack(track);
  EXPECT_FALSE(IsLinked(track)) << "without length";
  const Via *last = PlaceVia(maxCoordinate, 0), *first = PlaceVia(-Mil(900), 0);
  EXPECT_EQ(GetViaBucket(511), last);
  EXPECT_EQ(GetViaBucket(0), first);
}

TEST(Lists, RemovingTwiceAndAfterChangesHarmsNoNeighbour) {
  TestBoard test;
  Track* third = PlaceTrack(0, 5, 9, 5);
  Track* second = PlaceTrack(0, 5, 9, 5);
  Track* first = PlaceTrack(0, 5, 9, 5);
  // Layer and Y1 change while the track is filed, so its removal can't rely on the fields to tell
  // which list it is in.
  first->Layer = 5;
  SetShapeField(first, &Track::Y1, maxCoordinate);
  RemoveTrack(first);
  EXPECT_EQ(GetHorizontalTrackHead(0, 1), second);
  RemoveTrack(second);
  Track* other = PlaceTrack(0, 5, 9, 5);
  // Already out. Its old place at the head now belongs to other, which a second unlinking must not
  // disturb.
  RemoveTrack(second);
  RemoveTrack(first);
  EXPECT_EQ(GetHorizontalTrackHead(0, 1), other);
  EXPECT_EQ(NextTrack(other), third);
  EXPECT_EQ(PrevRecord(third), other);
  AddTrack(third);  // moves to the head
  EXPECT_EQ(GetHorizontalTrackHead(0, 1), third);
  EXPECT_EQ(CountList(third), 2);
}

TEST(Lists, WalksBearTheRemovalOfAnyRecord) {
  TestBoard test;
  std::mt19937 random(1);
  std::vector<Track*> tracks;
  for (int i = 0; i < 400; ++i) tracks.push_back(PlaceTrack(i % 5 * bucketSize, 0, i % 5 * bucketSize, 9, 1 + i % 3));
  std::set<Track*> visited;
  int removed = 0;
  ForEachTrack([&](Track* track) {
    EXPECT_TRUE(visited.insert(track).second);
    for (int i = 0; i < 2; ++i) {
      Track*& victim = tracks[random() % tracks.size()];
      if (!victim || visited.count(victim)) continue;
      FreeTrack(victim);  // gone before its turn
      victim = nullptr;
      ++removed;
    }
    int inner = 0;
    ForEachTrackOnLayer([&](Track*) { ++inner; }, 1);
    EXPECT_GT(inner, 0);
  });
  // Visited tracks are spared, so each of the 400 was either met once or freed before its turn.
  EXPECT_EQ(visited.size() + removed, tracks.size());
  ForEachTrack([&](Track*) { ClearBoard(test.board); });
  EXPECT_FALSE(LayerHasTracks(1));
}

TEST(Lists, WalksThroughAChainBearTheFreeingOfWhatIsAhead) {
  TestBoard test;
  Track* chain = nullptr;
  for (int i = 0; i < 9; ++i) {
    Track image;
    image.X2 = 9;
    NewTrackPush(image, chain);
  }
  int visited = 0;
  ForEachTrackInList(
      [&](Track* track) {
        ++visited;
        FreeTrack(NextTrack(track));
      },
      chain);
  // Tracks 1, 3, 5, 7 and 9 are met, the first four of them freeing the one behind.
  EXPECT_EQ(visited, 5);
}

}  // namespace
}  // namespace kdx
