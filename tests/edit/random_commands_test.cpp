// random_commands_test.cpp: a person who runs the editing commands in any order, clicks and types at random and gives
// up at any point. The picture is always that of a repaint, and Undo and Redo lead through the very same boards.
#include <gtest/gtest.h>

#include "app/command_lists.h"
#include "app/command_table.h"
#include "boarddb/undo.h"
#include "clearance/sweeps.h"
#include "platform/dialog.h"
#include "platform/event_loop.h"
#include "platform/menu.h"
#include "support/editing.h"
#include "support/random_editor.h"

namespace kdx {
namespace {

// Commands that are no editing, or whose effect has no record by intention.
constexpr int passedOver[] = {98, 99, 272};

std::vector<const Command*> EditingCommands() {
  std::vector<const Command*> commands;
  for (const auto list : {PlacingCommands(), ChangingCommands()})
    for (const Command& command : list)
      if (command.handler && std::ranges::find(passedOver, command.number) == std::end(passedOver))
        commands.push_back(&command);
  return commands;
}

// Without the selection of polygons: areas select them without a record.
BoardImage TakeComparableImage() {
  BoardImage image = TakeBoardImage();
  for (auto& [record, text] : image)
    if (record->Kind == RecordKind::Polygon)
      if (const auto at = text.find("status=16"); at != std::string::npos) text.replace(at, 9, "status=0");
  return image;
}

int CountSteps() {
  int steps = 0;
  for (const UndoGroup* group = GetUndoGroups(); (group = FirstWithChanges(group)); group = group->Next) ++steps;
  return steps;
}

class RandomCommands : public Editing, public testing::WithParamInterface<int> {
 protected:
  RandomEditor editor{GetParam()};

  void SetUp() override {
    Editing::SetUp();
    complaint_ = std::exchange(whenScriptFails, [](const std::string&) {});  // unanswered dialogs are cancelled
    for (int i = 0; i < 25; ++i) editor.Run(true);
    ZoomToArea(100'000'000, 100'000'000, 140'000'000, 140'000'000);
    SetSnapGrid(Mil(1));
    RefreshCommand();
  }
  void TearDown() override {
    TakeUnusedScripts();
    whenScriptFails = complaint_;
    Editing::TearDown();
  }

  // A point of an object, mostly of the kind that the command is named after.
  Pixel SomePlace() {
    std::vector<WorldPoint> wanted, all;
    const auto add = [&](PrimitiveHeader* primitive) {
      const WorldPoint place = PlaceOn(primitive);
      all.push_back(place);
      if (primitive->Kind == kind_) wanted.push_back(place);
    };
    ForEachPrimitive(add);
    ForEachComponent(add);
    ForEachPolygon(add);
    const std::vector<WorldPoint>& places = wanted.empty() || editor.Chance(30) ? all : wanted;
    const Canvas& canvas = window->GetCanvas();
    if (places.empty() || editor.Chance(20)) return {editor.Below(canvas.Width()), editor.Below(canvas.Height())};
    const auto [x, y] = places[editor.Below(int(places.size()))];
    const Pixel at = WorldToScreenPoint(x, y);
    return {std::clamp(at.x, 5, canvas.Width() - 6), std::clamp(at.y, 5, canvas.Height() - 6)};
  }

  static WorldPoint PlaceOn(const PrimitiveHeader* primitive) {
    if (primitive->Kind == RecordKind::Arc)
      return {static_cast<const Arc*>(primitive)->StartX, static_cast<const Arc*>(primitive)->StartY};
    const WorldBox box = primitive->Kind == RecordKind::Component ? GetOwnBox(static_cast<const Component*>(primitive))
                         : primitive->Kind == RecordKind::Polygon ? GetOwnBox(static_cast<const Polygon*>(primitive))
                                                                  : GetIndexBox(primitive);
    return {box.X1 / 2 + box.X2 / 2, box.Y1 / 2 + box.Y2 / 2};
  }

  static RecordKind KindOf(std::string_view command) {
    constexpr std::pair<const char*, RecordKind> kinds[] = {
        {"Track", RecordKind::Track},   {"Via", RecordKind::Via},     {"Pad", RecordKind::Pad},
        {"Fill", RecordKind::Fill},     {"Arc", RecordKind::Arc},     {"Component", RecordKind::Component},
        {"String", RecordKind::String}, {"Poly", RecordKind::Polygon}};
    for (const auto& [name, kind] : kinds)
      if (command.find(name) != command.npos) return kind;
    return RecordKind::Selection;
  }

  void Act() {
    constexpr int keys[] = {KeySpace, KeyTab, KeyBackspace, KeyEnter, 'X', 'Y', 'S', 'N', 'L', 'V', 'T', 'R'};
    if (editor.Chance(70))
      PostClick(*window, SomePlace(), editor.Chance(8) ? InputEvent::Right : InputEvent::Left,
                editor.Chance(10) ? Shift : Nothing);
    else if (editor.Chance(50))
      PostMove(*window, SomePlace());
    else
      PostKey(keys[editor.Below(std::size(keys))], editor.Chance(15) ? Shift : Nothing);
  }

  // Types and chooses in a property dialog, whatever it shows.
  void FillIn(Dialog& dialog) {
    for (int id = 101; id < 400; ++id) {
      if (!dialog.HasControl(id) || !editor.Chance(15)) continue;
      const int entries = int(dialog.GetEntries(id).size());
      if (entries > 0)
        dialog.Choose(id, editor.Below(entries));
      else if (id < 300)
        dialog.Type(id, std::to_string(editor.Below(300)));
      else
        dialog.Click(id);
    }
    dialog.Click(editor.Chance(90) ? ButtonOk : ButtonCancel);
  }

  // Answers what the commands may ask; the rest is cancelled.
  void PrepareAnswers() {
    TakeUnusedScripts();
    for (int i = 0; i < 3; ++i) {
      if (editor.Chance(80)) ScriptDialog("YES_NO", ButtonYes);
      ScriptDialog("OK_STOP", ButtonOk);
      if (editor.Chance(50)) ScriptMenu("POPUP_TRACK", 1 + editor.Below(8));
      for (const char* name :
           {"TRACK", "VIA", "PAD", "PADSTACK", "FILL", "ARC", "STRING", "COMPONENT", "DESIGNATOR", "COMMENT", "NET"})
        ScriptDialog(std::string("CHANGE_") + name, [this](Dialog& dialog) { FillIn(dialog); });
      for (const char* name : {"ENTER_UNIT", "ENTER_UCASE_STR"})
        ScriptDialog(name, [this](Dialog& dialog) {
          dialog.Type(101, std::to_string(editor.Below(400)));
          dialog.Click(ButtonOk);
        });
    }
  }

  void RunAtRandom(const Command& command) {
    kind_ = KindOf(command.name);
    PrepareAnswers();
    // Acts whenever the command waits, and leaves it in the end.
    int acts = editor.Below(9);
    const int timer = StartTimer(1, [&] {
      if (!IsCommandWaiting() || !WaitingInput().empty()) return;
      acts-- > 0 ? Act() : PostKey(KeyEscape);
    });
    const Pixel at = SomePlace();
    PostClick(*window, at);
    Settle();
    StartCommand(command.number);
    StopTimer(timer);
    Settle();
  }

 private:
  RecordKind kind_ = RecordKind::Selection;
  std::function<void(const std::string&)> complaint_;
};

TEST_P(RandomCommands, LeaveTheBoardAndItsPictureWhole) {
  const std::vector<const Command*> commands = EditingCommands();
  const BoardImage first = TakeComparableImage();
  const int firstStep = CountSteps();
  for (int i = 0; i < 40 && !HasFailure(); ++i) {
    const Command& command = *commands[editor.Below(int(commands.size()))];
    SCOPED_TRACE(command.name);
    const BoardImage before = TakeComparableImage();
    const int steps = CountSteps();
    const int layer = GetCurrentLayer();
    RunAtRandom(command);
    const BoardImage after = TakeComparableImage();
    if (GetCurrentLayer() != layer) RefreshCommand();  // another layer comes on top with the next repaint only
    ExpectFreshPicture();
    const int made = CountSteps() - steps;
    for (int step = 0; step < made; ++step) Undo();
    EXPECT_EQ(CompareBoards(before, TakeComparableImage()), "") << "after Undo";
    for (int step = 0; step < made; ++step) Redo();
    EXPECT_EQ(CompareBoards(after, TakeComparableImage()), "") << "after Redo";
    for (int step = editor.Chance(50) ? editor.Below(3) : 0; step > 0 && CountSteps() > firstStep; --step) Undo();
    Settle();
    ExpectFreshPicture();
  }
  const BoardImage last = TakeComparableImage();
  const int made = CountSteps() - firstStep;
  for (int step = 0; step < made; ++step) Undo();
  EXPECT_EQ(CompareBoards(first, TakeComparableImage()), "") << "at the start";
  for (int step = 0; step < made; ++step) Redo();
  EXPECT_EQ(CompareBoards(last, TakeComparableImage()), "") << "at the end";
}

INSTANTIATE_TEST_SUITE_P(Seeds, RandomCommands, testing::Range(1, 9));

}  // namespace
}  // namespace kdx
