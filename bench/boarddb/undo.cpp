// undo.cpp: what Undo and Redo cost: of a change of every track, and of one record on boards of any size.
#include <random>
#include <vector>

#include "boarddb/constructors.h"
#include "boarddb/flags.h"
#include "boarddb/recorders.h"
#include "boarddb/track.h"
#include "boarddb/transform.h"
#include "boarddb/walks.h"
#include "support/bench_board.h"
#include "support/measure.h"

using namespace kdx;

namespace {

// Times Undo and Redo on boards at scales 1, 2 and 4: for new widths of all tracks, for a turn of
// all tracks, and for 10,000 moves of one track each. Measure puts these on one undo history in
// that order, and each timing works on the newest steps, so the order can't be changed freely.
// Main checks fixed limits and the growth from scale 1 to 2.
struct Figures {
  double record, widths, turn, one;
};

// Half of an Undo and a Redo together. The step is done again at the end, so every round starts
// from the same board.
double TimeBothWays() {
  return BestOf(3,
                [] {
                  Undo();
                  Redo();
                }) /
         2;
}

Figures Measure(double scale) {
  Figures figures{};
  Board* board = MakeBenchBoard(scale);
  std::vector<Track*> tracks;
  ForEachTrack([&](Track* track) { tracks.push_back(track); });

  BeginUndoGroup("Widths");
  figures.record = SecondsOf([&] {
    for (Track* track : tracks) {
      RecordWidthChange(RecordKind::Track, track, track->Width + 1, track->Width);
      SetShapeField(track, &Track::Width, track->Width + 1);
    }
  });
  figures.widths = TimeBothWays();

  for (Track* track : tracks) SelectPrimitive(track);
  SetTransformCenter(Mil(5000), Mil(5000));
  SetTransformRotation(90, false);
  SetTransformOffset(0, 0);
  // Recording is on for the turn alone, which needs the selection and the transform to be set
  // beforehand.
  UndoRecordingOn = true;
  RotateSelection();
  UndoRecordingOn = false;
  figures.turn = TimeBothWays();
  // Takes back the turn, but not the widths, before the single moves begin.
  Undo();

  std::mt19937 random(7);
  constexpr int steps = 10'000;
  for (int i = 0; i < steps; ++i) {
    Track* track = tracks[random() % tracks.size()];
    BeginUndoGroup("Move");
    // The track leaves the board before its ends change and returns afterwards, so that it is
    // filed under its new place. Each pass is one undo step.
    RemoveTrack(track);
    SetShapeField(track, &Track::Y1, track->Y1 + 1);
    SetShapeField(track, &Track::Y2, track->Y2 + 1);
    RecordMove(RecordKind::Track, track, 0, 0, 1, 0);
    ReaddTrackRecorded(track);
  }
  figures.one = SecondsOf([] {
                  // Exactly as many as the steps above, so that only single moves are timed.
                  for (int i = 0; i < steps; ++i) Undo();
                }) /
                steps;
  FreeBoard(board);
  return figures;
}

}  // namespace

int main() {
  const Figures one = Measure(1), two = Measure(2), four = Measure(4);
  bool isKept = Report("recording a change of all tracks", one.record * 1e3, "ms", 100);
  isKept &= Report("undoing a change of all tracks", one.widths * 1e3, "ms", 200);
  isKept &= Report("undoing a turn of all tracks", one.turn * 1e3, "ms", 200);
  isKept &= Report("undoing the move of one track", one.one * 1e6, "us", 10);
  // The same limit as at scale 1, because undoing one move must not depend on the size of the
  // board.
  isKept &= Report("the same on a board four times as large", four.one * 1e6, "us", 10);
  isKept &= Report("twice the board: undoing a change of all tracks", four.widths / two.widths, "times", 2.3);
  isKept &= Report("twice the board: undoing a turn of all tracks", four.turn / two.turn, "times", 2.3);
  return isKept ? 0 : 1;
}
