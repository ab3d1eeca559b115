// searches.cpp: the check of a whole board and the tracing of copper.
#include "boarddb/constructors.h"
#include "boarddb/flags.h"
#include "boarddb/walks.h"
#include "clearance/clearance_search.h"
#include "clearance/sweeps.h"
#include "clearance/touch_search.h"
#include "support/bench_board.h"
#include "support/measure.h"

using namespace kdx;

namespace {

// Times the clearance check of all tracks, the tracing of one long chain of copper, and single
// searches, on a board and on one twice as large. Measure lays the chain beyond the board's upper
// edge, then gathers the tracks, so the chain is checked too. It also prints what was found and
// traced, which shows whether the figures stand for the whole work.
struct Figures {
  double check, trace, search;
};

// Pieces in rows back and forth, each touching the next.
std::vector<Track*> MakeChain(int pieces, Length x, Length y) {
  std::vector<Track*> chain;
  constexpr int row = 100;
  for (int i = 0; i < pieces; ++i) {
    Track image;
    // Piece 98 ends at x + 1,980 mil, and piece 99 stands there, from y to y + 30 mil. Piece 100
    // begins the row back, from 1,960 to 1,980 mil; piece 199 stands at x and leads up to the
    // third row.
    const bool turns = i % row == row - 1, backwards = i / row % 2;
    const int column = backwards ? row - 1 - i % row : i % row;
    image.Width = Mil(10);
    // X1 is the left end in both directions, hence one column less on the way back.
    image.X1 = x + Mil(20) * (turns ? (backwards ? 0 : row - 1) : column - (backwards ? 1 : 0));
    image.X2 = turns ? image.X1 : image.X1 + Mil(20);
    image.Y1 = y + Mil(30) * (i / row);
    image.Y2 = turns ? image.Y1 + Mil(30) : image.Y1;
    chain.push_back(NewTrackAndAdd(image));
  }
  return chain;
}

Figures Measure(double scale) {
  Board* board = MakeBenchBoard(scale);
  const int pieces = static_cast<int>(10'000 * scale);
  const std::vector<Track*> chain = MakeChain(pieces, Mil(1000), GetBoardMaxY() + Mil(1000));
  std::vector<Track*> tracks;
  ForEachTrack([&](Track* track) { tracks.push_back(track); });

  Figures figures;
  int violations = 0;
  // Each track is left out of its own search, and its net is passed along. The count runs on
  // through the rounds.
  figures.check = BestOf(10, [&] {
    for (const Track* track : tracks)
      violations +=
          FindClearanceViolation(BuildTrackShape(track, LoadRuleClearances()), {.Net = track->Net}, track) != nullptr;
  });
  std::size_t traced = 0;
  figures.trace = BestOf(20, [&] {
    // Has to hit the first piece, so GetBoardMaxY must still give the height used to place the
    // chain.
    const HitList touched = ProbePoint(Mil(1000), GetBoardMaxY() + Mil(1000), TopLayer, {});
    traced = touched.size();
    // Clears the marks of this round, so that the next one starts from the same state. It counts
    // in the time.
    DeselectTouched(touched);
  });
  constexpr int searches = 100;
  figures.search =
      BestOf(5,
             [&] {
               for (int i = 0; i < searches; ++i) {
                 // Evenly spread: 110,000 tracks give every 1,100th.
                 Track* track = tracks[tracks.size() / searches * i];
                 FindClearanceViolation(BuildTrackShape(track, LoadRuleClearances()), {.Net = track->Net}, track);
               }
             }) /
      searches;
  std::printf("scale %g: %zu tracks, %d violations, traced %zu of %d pieces\n", scale, tracks.size(), violations,
              traced, pieces);
  FreeBoard(board);
  return figures;
}

}  // namespace

int main() {
  const Figures one = Measure(1), two = Measure(2);
  bool kept = true;
  kept &= Report("Checking every track against the board", one.check, "s", 0.5);
  kept &= Report("Tracing a net of 10,000 pieces", one.trace * 1000, "ms", 50);
  kept &= Report("One search", one.search * 1000, "ms", 20);
  kept &= Report("Checking, twice the board", two.check / one.check, "times", 2.3);
  kept &= Report("Tracing, twice the net", two.trace / one.trace, "times", 2.3);
  kept &= Report("One search, twice the board", two.search / one.search, "times", 2.3);
  return kept ? 0 : 1;
}
