// moving_random_test.cpp: a person who moves, breaks and places things at random, and then takes it all back.
#include <gtest/gtest.h>

#include "boarddb/undo.h"
#include "support/editing.h"
#include "support/random_editor.h"

namespace kdx {
namespace {

struct MovingRandom : Editing, testing::WithParamInterface<int> {
  std::mt19937 random{static_cast<unsigned>(GetParam())};
  bool sameLayer = true;

  int Below(int limit) { return static_cast<int>(random() % limit); }

  // Components with copper of their own, nets, and free copper that often meets.
  void FillBoard() {
    RandomEditor editor(GetParam());
    for (int i = 0; i < 30; ++i) editor.Run(true);
    ForEachComponent([](Component* part) { part->PrimitivesLocked = false; });
    ComputeBoardExtents();
    ZoomToBoard();
    std::vector<WorldPoint> ends;
    ForEachTrack([&](Track* track) { ends.push_back({track->X1, track->Y1}); });
    for (std::size_t i = 1; i < ends.size(); ++i)
      PlaceTrack(ends[i - 1].X, ends[i - 1].Y, ends[i].X, ends[i].Y, TopLayer + Below(2));
    ClearUndoStack();
    ClearRedoStack();
    RefreshCommand();
  }

  // Mostly where something lies.
  Pixel Somewhere() {
    std::vector<WorldPoint> places;
    ForEachTrack([&](Track* track) {
      places.push_back({track->X1 / 2 + track->X2 / 2, track->Y1 / 2 + track->Y2 / 2});
    });
    ForEachVia([&](Via* via) { places.push_back({via->X, via->Y}); });
    ForEachComponent([&](Component* part) { places.push_back({part->X, part->Y}); });
    const Canvas& canvas = window->GetCanvas();
    if (places.empty() || Below(4) == 0) return {Below(canvas.Width()), Below(canvas.Height())};
    const WorldPoint at = places[Below(static_cast<int>(places.size()))];
    return WorldToScreenPoint(at.X, at.Y);
  }

  // Some clicks, moves and keys; the Escapes at the end catch the command wherever it is.
  void RunSomeCommand() {
    constexpr int commands[] = {49, 182, 184, 186, 187, 197, 198, 198, 198, 199, 200, 231, 232, 234, 237, 253};
    constexpr int keys[] = {KeySpace, 'X', 'Y', 'S', 'N', KeyLeft, KeyUp, KeyPageUp, KeyPageDown, KeyKeypadAdd};
    for (int i = 3 + Below(9); i > 0; --i) {
      steps.push_back([this] { sameLayer = sameLayer && GetCurrentLayer() == TopLayer; });
      const Pixel at = Somewhere();
      if (Below(3) == 0)
        Key(keys[Below(std::size(keys))]);
      else
        steps.push_back([=, this, click = Below(2)] { click ? PostClick(*window, at) : PostMove(*window, at); });
    }
    const int command = commands[Below(std::size(commands))];
    SCOPED_TRACE(command);
    SetCurrentLayer(TopLayer);
    RefreshCommand();
    sameLayer = true;
    RunCommand(command, 3);
    // Another layer comes to the top with the next repaint only.
    if (sameLayer && GetCurrentLayer() == TopLayer) ExpectFreshPicture();
  }
};

TEST_P(MovingRandom, EverythingCanBeTakenBackAndMadeAgain) {
  FillBoard();
  Options->DragTracksMode = GetParam() % 3;
  Options->SnapToCentre = GetParam() % 2;
  const BoardImage start = TakeBoardImage();
  for (int i = 0; i < 25 && !HasFailure(); ++i) {
    RunSomeCommand();
  }
  const BoardImage end = TakeBoardImage();
  while (FirstWithChanges(GetUndoGroups())) Undo();
  EXPECT_EQ(CompareBoards(start, TakeBoardImage()), "");
  while (FirstWithChanges(GetRedoGroups())) Redo();
  EXPECT_EQ(CompareBoards(end, TakeBoardImage()), "");
}

INSTANTIATE_TEST_SUITE_P(Seeds, MovingRandom, testing::Range(1, 5));

}  // namespace
}  // namespace kdx
