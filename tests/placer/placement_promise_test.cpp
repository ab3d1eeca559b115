// placement_promise_test.cpp: what both placers say after they have placed the components of any board is so.
#include <gtest/gtest.h>

#include <random>
#include <set>
#include <sstream>

#include "boarddb/component.h"
#include "boarddb/extents.h"
#include "boarddb/primitive.h"
#include "boarddb/transform.h"
#include "netlist/component_clearance.h"
#include "platform/dialog.h"
#include "support/editing.h"
#include "support/files.h"

namespace kdx {
namespace {

// Makes random boards from fixed seeds, has them placed by either method, and holds the result
// against the message the placer gave. A part may stick out of the outline or stand too near
// another only if that message names it. AnyPart draws from the shared generator, so the order of
// all draws belongs to the board: one more or one less changes everything after it.
struct AnyBoard : Editing, testing::WithParamInterface<int> {
  std::mt19937 random;
  // Both ends are included. The modulo is used on the raw generator, whose sequence the C++
  // standard fixes, so a seed gives the same numbers with any library.
  int Any(int from, int to) { return from + int(random() % unsigned(to - from + 1)); }

  // Flat ones on both sides, through-hole ones, and some that lie aslant, on a heap.
  Component* AnyPart(int number) {
    const bool isThrough = Any(0, 2) == 0;
    const int side = Any(0, 2) == 0 ? BottomLayer : TopLayer, pads = Any(2, 9), pitch = Any(40, 100);
    Component* const part = PlaceComponent(Mil(1500), Mil(1500), 0);
    for (int n = 0; n < pads; ++n) {
      Pad* const pad = PlacePad(Mil(1500 + pitch * (n / 2)), Mil(1500 + 2 * pitch * (n % 2)), part);
      // Through-hole parts keep the layer and hole that PlacePad gave them.
      if (isThrough) continue;
      pad->Layer = std::int16_t(side);
      pad->HoleSize = 0;
    }
    SetComponentLayer(part, side);
    if (Any(0, 5) == 0) RotateComponentBy(part, 45, part->X, part->Y, false);
    // The box has to follow the pads just changed and perhaps turned.
    ComputeComponentBox(part);
    return NameComponent(part, "P" + std::to_string(number));
  }

  // What the placer has said, or nothing.
  static std::string PlaceParts(unsigned board) {
    std::string told;
    const auto hear = [&](Dialog& dialog) {
      told = dialog.GetText(101);
      dialog.Click(ButtonOk);
    };
    // The answers are queued before the command starts, because its dialogs come up while it runs.
    ScriptDialog("GET_SAVE_AS_FILENAME", [&](Dialog& dialog) {
      dialog.Type(100, TestPath("placed" + std::to_string(board) + ".PCB"));
      dialog.Click(ButtonOk);
    });
    ScriptDialog("OK_STOP", hear);
    ScriptDialog("OK_INFO", ButtonOk);
    Options->ConfirmGlobalChange = false;
    EXPECT_TRUE(StartCommand(GetParam()));
    if (GetParam() == 285) {
      StartCommand(15);
      Settle();
    }
    // Which dialogs appear depends on the board; an answer left over would meet the next one.
    TakeUnusedScripts();
    return told;
  }
};
INSTANTIATE_TEST_SUITE_P(Methods, AnyBoard, testing::Values(249, 285));

TEST_P(AnyBoard, PartsStandInsideAndApartOrAreNamed) {
  for (const unsigned seed : {1, 3, 4, 8}) {
    SCOPED_TRACE("board " + std::to_string(seed));
    random.seed(seed);
    StartCommand(110);
    Settle();
    PlacementSettings& settings = GetPlacementSettings();
    settings.PlacementGrid = Mil(Any(5, 25));
    settings.SmallComponentClearance = Mil(Any(5, 40));
    settings.LargeComponentClearance = Mil(Any(5, 60));
    const WorldBox outline{Mil(1000), Mil(1000), Mil(1000 + Any(200, 1500)), Mil(1000 + Any(200, 1500))};
    // One slanting track is enough, since the rectangle around it counts as the outline.
    PlaceTrack(outline.X1, outline.Y1, outline.X2, outline.Y2, KeepOutLayer);
    std::vector<Component*> parts;
    for (int n = Any(3, 12); n > 0; --n) parts.push_back(AnyPart(n));
    // The nets form a ring from each first pad to the second pad of the next part. AnyPart makes
    // at least two pads, so that second one exists.
    for (std::size_t n = 0; n < parts.size(); ++n)
      PlaceNet("N" + std::to_string(n), {parts[n]->Pads, NextPad(parts[(n + 1) % parts.size()]->Pads)});

    std::istringstream told(PlaceParts(seed));
    std::set<std::string> named;
    // Cutting at the comma turns "P3," into "P3". Ordinary words get into the set too, but match
    // no designator.
    for (std::string word; told >> word;) named.insert(word.substr(0, word.find(',')));
    const auto isNamed = [&](const Component* part) { return named.contains(GetComponentDesignatorText(part)); };
    for (const Component* part : parts)
      EXPECT_TRUE(isNamed(part) || UnionBox(outline, GetOwnBox(part)) == outline) << GetComponentDesignatorText(part);
    const std::vector<PlacedPart> placed = ListPlacedParts();
    // Each pair comes up in both orders, so if only one of two close parts is named, the turn of
    // the other still fails.
    for (const PlacedPart& a : placed)
      for (const PlacedPart& b : placed)
        EXPECT_FALSE(a.Part != b.Part && !isNamed(a.Part) && AreTooNear(a, b))
            << GetComponentDesignatorText(a.Part) << " and " << GetComponentDesignatorText(b.Part);
  }
}

}  // namespace
}  // namespace kdx
