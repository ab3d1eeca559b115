// repaint.cpp: what painting and point input cost on a large board.
#include "view/repaint.h"

#include "boarddb/extents.h"
#include "boarddb/walks.h"
#include "support/bench_window.h"
#include "support/measure.h"
#include "view/point_input.h"
#include "view/scrolling.h"
#include "view/view_transform.h"
#include "view/zoom.h"

using namespace kdx;

namespace {

// Measures repaints, pointer moves and scrolling, first with the whole board in sight and then
// zoomed in on its centre. CountVisibleTracks compares the box around each track with the view, so
// a slanting track that passes just outside a corner may count too; ZoomToTracks uses that count
// to choose the scale. The view is shared state: each figure holds for the zoom set before it, so
// the order of the steps in main matters.
int CountVisibleTracks() {
  int count = 0;
  ForEachTrack([&](Track* track) {
    count += std::max(track->X1, track->X2) >= GetViewMinX() && std::min(track->X1, track->X2) <= GetViewMaxX() &&
             std::max(track->Y1, track->Y2) >= GetViewMinY() && std::min(track->Y1, track->Y2) <= GetViewMaxY();
  });
  return count;
}

// Where about `wanted` tracks are in sight.
void ZoomToTracks(int wanted) {
  const WorldPoint centre{(GetBoardMinX() + GetBoardMaxX()) / 2, (GetBoardMinY() + GetBoardMaxY()) / 2};
  SetLocationX(centre.X);
  SetLocationY(centre.Y);
  CentreViewOnLocation();
  // The scale grows by 5 percent a turn, so the count ends at or below what is wanted, seldom
  // exactly on it. Tracks across the centre stay in sight at any scale, so the number wanted must
  // not be smaller than theirs.
  while (CountVisibleTracks() > wanted) {
    SetZoomScale(GetZoomScale() * 1.05);
    CentreViewOnLocation();
  }
}

}  // namespace

int main(int argc, char** argv) {
  BoardWindow* window = OpenBenchWindow(argc, argv);

  bool kept = true;
  ZoomToBoard();
  std::printf("%d x %d pixels, %d tracks in sight\n", window->GetCanvas().Width(), window->GetCanvas().Height(),
              CountVisibleTracks());
  // Report stands on the right of &=, which evaluates both sides, so the later figures are still
  // taken after a miss. The factor turns seconds into milliseconds.
  kept &= Report("full repaint of 100,000 tracks", 1e3 * BestOf(5, RedrawWholeView), "ms", 150);
  kept &= Report("mouse move in point input, whole board in sight",
                 1e3 *
                     BestOf(5,
                            [&] {
                              // The pointer goes from (100, 300) to (1095, 499) and is at a new
                              // place each time. The sum is divided by the 200 moves.
                              for (int i = 0; i < 200; ++i) {
                                MovePointer(*window, {100 + 5 * i, 300 + i});
                                TrackCursor();
                              }
                            }) /
                     200,
                 "ms", 1);
  ZoomToTracks(1000);
  std::printf("%d tracks in sight\n", CountVisibleTracks());
  kept &= Report("repaint that shows 1,000 tracks", 1e3 * BestOf(20, RedrawWholeView), "ms", 5);
  kept &= Report("one step of scrolling",
                 1e3 *
                     BestOf(5,
                            [] {
                              // Forward and back, so that each run starts from the same view;
                              // hence the division by two.
                              ScrollView(true, ScrollAction::LineForward);
                              ScrollView(true, ScrollAction::LineBack);
                            }) /
                     2,
                 "ms", 5);
  return kept ? 0 : 1;
}
