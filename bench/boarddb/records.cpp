// records.cpp: what the board database costs: memory, building, walks near a point, and the change of one record.
#include <cstdlib>
#include <random>
#include <string>
#include <vector>

#include "boarddb/constructors.h"
#include "boarddb/extents.h"
#include "boarddb/lookups.h"
#include "boarddb/searches.h"
#include "boarddb/track.h"
#include "support/bench_board.h"
#include "support/measure.h"

using namespace kdx;

namespace {

// Times building, freeing, changing and walking the records of boards at scales 1, 2 and 4.
// Measure fills the figures in seconds and leaves its board standing as CurrentBoard; the next
// call frees that board before it builds its own. Main holds scale 1 to fixed limits and compares
// 4 with 2 for growth. There 2.3 lets through work that doubles with the board, but not work that
// grows with its square, which would show about 4.
struct Figures {
  double build, free, rebucket, extents, walk, walkPerRecord, change, remove;
};

// Changes the ends of all tracks first and sorts them into their buckets once at the end. Until
// then the buckets still go by the old places, so no search by place may come between.
void MoveTracks(Length distance) {
  ForEachTrack([&](Track* track) {
    SetShapeField(track, &Track::X1, track->X1 + distance);
    SetShapeField(track, &Track::X2, track->X2 + distance);
    SetShapeField(track, &Track::Y1, track->Y1 + distance);
    SetShapeField(track, &Track::Y2, track->Y2 + distance);
  });
  RebucketTracksAndVias();
}

std::vector<Track*> AllTracks() {
  std::vector<Track*> tracks;
  ForEachTrack([&](Track* track) { tracks.push_back(track); });
  return tracks;
}

Figures Measure(double scale) {
  Figures figures{};
  figures.build = BestOf(3, [&] {
    // The first round of the program finds no board to free. Later rounds set the figure anew, so
    // the last value stays.
    if (CurrentBoard) figures.free = SecondsOf([] { FreeBoard(CurrentBoard); });
    MakeBenchBoard(scale);
  });
  // Two whole buckets away, a track can't stay in the bucket it was in. The way back restores the
  // board, so the figure holds two sortings.
  figures.rebucket = BestOf(4, [] {
    MoveTracks(2 * bucketSize);
    MoveTracks(-2 * bucketSize);
  });
  figures.extents = BestOf(8, [] { ComputeBoardExtents(); });

  // A fixed seed gives the same sequence of numbers in every run, so runs can be compared.
  std::mt19937 random(7);
  const std::vector<Track*> tracks = AllTracks();
  constexpr int rounds = 20000;
  const auto someTrack = [&] { return tracks[random() % tracks.size()]; };
  // The best of three rounds, divided by 20,000, is the time for one track. ReaddTrack has to
  // follow the two changes, so that the track is filed under its new place.
  figures.change = BestOf(3,
                          [&] {
                            for (int i = 0; i < rounds; ++i) {
                              Track* track = someTrack();
                              SetShapeField(track, &Track::Y1, track->Y1 + 1);
                              SetShapeField(track, &Track::Y2, track->Y2 + 1);
                              ReaddTrack(track);
                            }
                          }) /
                   rounds;
  // RemoveTrack leaves the record alive, so the same pointer can be added again and the list of
  // tracks stays valid.
  figures.remove = BestOf(3,
                          [&] {
                            for (int i = 0; i < rounds; ++i) {
                              Track* track = someTrack();
                              RemoveTrack(track);
                              AddTrack(track);
                            }
                          }) /
                   rounds;

  long found = 0;
  constexpr int walks = 1000;
  figures.walk = BestOf(3,
                        [&] {
                          // Starts again in each round, so that it counts the finds of 1,000 walks
                          // and not of 3,000.
                          found = 0;
                          for (int i = 0; i < walks; ++i) {
                            const Track* at = someTrack();
                            RegionIterator it;
                            SetRegionIteratorRect(it, at->X1, at->Y1, at->X1, at->Y1, TopLayer, TopLayer);
                            ForEachTrackInRegion([&](Track*) { ++found; }, it);
                            ForEachPadInRegion([&](Pad*) { ++found; }, it);
                          }
                        }) /
                 walks;
  // Turns the time per walk back into that of a round: 50 us times 1,000 walks with 20,000 finds
  // makes 2.5 us for each. The lower bound of 1 avoids a division by zero.
  figures.walkPerRecord = figures.walk * walks / std::max(found, 1L);
  return figures;
}

// As a netlist does it.
double FindEachNet() {
  // The names are copied beforehand, so that only the lookups are timed. A name that isn't found
  // ends the program, as the figure would mean nothing then.
  std::vector<std::string> names;
  ForEachNet([&](Net* net) { names.push_back(net->Name); });
  return BestOf(3, [&] {
    for (const std::string& name : names)
      if (!FindNetByName(name)) std::abort();
  });
}

// The best of several rounds, taken in turn, so that a busy moment of the machine strikes both boards.
std::pair<Figures, Figures> MeasureInTurn(double small, double large) {
  std::pair<Figures, Figures> best{Measure(small), Measure(large)};
  const auto keepBetter = [](Figures& kept, const Figures& other) {
    // Just the five figures that main compares between the two boards. The others keep the values
    // of the first round.
    for (double Figures::*figure :
         {&Figures::build, &Figures::rebucket, &Figures::extents, &Figures::change, &Figures::walk})
      kept.*figure = std::min(kept.*figure, other.*figure);
  };
  for (int round = 0; round < 3; ++round) {
    // Small before large, as in the first round; each call starts by freeing the board of the
    // other size.
    keepBetter(best.first, Measure(small));
    keepBetter(best.second, Measure(large));
  }
  return best;
}

}  // namespace

int main() {
  const Figures one = Measure(1);
  // Growth is measured on boards that no cache holds; a step from one that fits would show the cache.
  const auto [two, four] = MeasureInTurn(2, 4);
  bool isKept = Report("memory of a track", sizeof(Track), "bytes", 199);
  isKept &= Report("building the board", one.build * 1e3, "ms", 100);
  isKept &= Report("freeing it", one.free * 1e3, "ms", 100);
  isKept &= Report("changing the place of one track", one.change * 1e6, "us", 10);
  isKept &= Report("removing and adding one track", one.remove * 1e6, "us", 10);
  isKept &= Report("walk around a point, tracks and pads", one.walk * 1e6, "us", 100);
  isKept &= Report("the same, for each record found", one.walkPerRecord * 1e9, "ns", 1000);
  isKept &= Report("twice the board: building", four.build / two.build, "times", 2.3);
  isKept &= Report("twice the board: placing all tracks anew", four.rebucket / two.rebucket, "times", 2.3);
  isKept &= Report("twice the board: extents", four.extents / two.extents, "times", 2.3);
  // This figure is per track, so a ratio near 1 means that the size of the board doesn't matter.
  isKept &= Report("twice the board: changing one track", four.change / two.change, "times", 2.3);
  isKept &= Report("twice the board: walk around a point", four.walk / two.walk, "times", 2.3);
  MakeBenchBoard(4);
  isKept &= Report("finding each of 20,000 nets by name", FindEachNet() * 1e3, "ms", 10);
  return isKept ? 0 : 1;
}
