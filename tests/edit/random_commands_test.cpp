// random_commands_test.cpp: a person who runs the editing commands in any order, clicks and types at random and gives
// up at any point. The picture is always that of a repaint, and Undo and Redo lead through the very same boards.
#include <gtest/gtest.h>

#include <filesystem>

#include "app/command_lists.h"
#include "app/command_table.h"
#include "app/file_commands.h"
#include "boarddb/arc.h"
#include "boarddb/undo.h"
#include "clearance/sweeps.h"
#include "common/value_scope.h"
#include "platform/clock.h"
#include "platform/dialog.h"
#include "platform/event_loop.h"
#include "platform/menu.h"
#include "support/editing.h"
#include "support/files.h"
#include "support/random_editor.h"
#include "view/interrupts.h"
#include "view/layer_steps.h"

namespace kdx {
namespace {

// Undo, Redo, and one whose effect has no record by intention.
constexpr int passedOver[] = {98, 99, 272};
// Those of the netlist. They deselect and show connections without a record.
constexpr int netEdits[] = {1, 2, 3, 72, 81, 91, 92, 95, 204, 211, 212, 213, 257, 280, 516, 531, 532, 533, 534, 535};

// The order of this list is part of what a seed means, because commands are drawn by their index
// in it. Entries without a handler are left out, as there is nothing to run.
std::vector<const Command*> EditingCommands(bool withNets) {
  std::vector<const Command*> commands;
  for (const auto list : {PlacingCommands(), ChangingCommands()})
    for (const Command& command : list)
      if (command.handler && std::ranges::find(passedOver, command.number) == std::end(passedOver))
        commands.push_back(&command);
  for (const int number : netEdits)
    if (withNets) commands.push_back(FindCommand(number));
  return commands;
}

// Replaces the first occurrence alone, and leaves a text without one as it is.
void Replace(std::string& text, std::string_view from, std::string_view to) {
  if (const std::size_t at = text.find(from); at != std::string::npos) text.replace(at, from.size(), to);
}

// Without what changes without a record: the selection of polygons by areas, and what the netlist's commands do so.
BoardImage TakeComparableImage(bool withNets) {
  BoardImage image = TakeBoardImage();
  for (auto& [record, text] : image) {
    // Both pairs take away the same bit, 16, the mark of a selection: 32784 is 32768 + 16. The
    // image is a copy, so the board keeps its selection.
    if (withNets || record->Kind == RecordKind::Polygon) {
      Replace(text, "Status=16", "Status=0");
      Replace(text, "Status=32784", "Status=32768");
    }
    if (withNets && record->Kind == RecordKind::Connection) {
      Replace(text, "Flags=8", "Flags=0");
      Replace(text, "Flags=9", "Flags=1");
    }
  }
  return image;
}

// Groups without changes are not counted, so a command that was given up adds nothing, and the
// difference of two counts is the number of Undo calls that lead back.
int CountSteps() {
  int steps = 0;
  for (const UndoGroup* group = GetUndoGroups(); (group = FirstWithChanges(group)); group = group->Next) ++steps;
  return steps;
}

// The seed decides the board, the options, the commands and the places of the clicks. Even seeds
// open a copy of the example and odd ones build a board by 25 random edits; seeds above 4 run
// hurried; 2, 3, 6 and 7 take in the netlist commands. The eight seeds so cover each combination
// of the three once.
class RandomCommands : public Editing, public testing::WithParamInterface<int> {
 protected:
  // One generator serves all the choices, so a draw that is added, dropped or moved changes
  // everything that a seed does after it.
  RandomEditor editor{GetParam()};
  // Half of them on a machine so slow that whatever waits for its time comes at the first occasion.
  const ValueScope<std::int64_t> hurried{haste, GetParam() > 4 ? 1000 : 0};

  void SetUp() override {
    Editing::SetUp();
    // PrepareAnswers cannot foresee each dialog, so one without a script must not count as a
    // failure here. The former handler is kept for TearDown.
    complaint_ = std::exchange(whenScriptFails, [](const std::string&) {});  // unanswered dialogs are cancelled
    if (GetParam() % 2 == 0) {
      const std::string file = TestPath("sensor.pcb");
      // The commands work on a copy, so the example file stays as it is for other tests.
      std::filesystem::copy_file(examplePath, file);
      ASSERT_TRUE(OpenBoardFile(file));
      // The opened board may have another window than the one set up before, and clicks must go to
      // the window of the current board.
      window = BoardWindow::Find(CurrentBoard->Window);
      ZoomToBoard();
    } else {
      for (int i = 0; i < 25; ++i) editor.Run(true);
      ForEachOwnedArc([](Arc* arc) { NormalizeArcAngles(arc); });
      ZoomToArea(100'000'000, 100'000'000, 140'000'000, 140'000'000);
    }
    SetSnapGrid(Mil(1));
    ChooseOptions();
    RefreshCommand();
  }
  void TearDown() override {
    // More answers are prepared than a command takes. The rest is dropped before the strict
    // handler returns and before the base class cleans up.
    TakeUnusedScripts();
    whenScriptFails = complaint_;
    Editing::TearDown();
  }

  // Another user, another view.
  void ChooseOptions() {
    OptionsRecord& o = *Options;
    // Each kind is drawn in full with a chance of 75 in 100, as a draft with 17.5 and not at all
    // with 7.5, since the second draw is made only when the first one fails.
    for (int* mode : {&o.DisplayModeFills, &o.DisplayModeTracks, &o.DisplayModePads, &o.DisplayModeVias,
                      &o.DisplayModeStrings, &o.DisplayModeArcs, &o.DisplayModePolygons})
      *mode = editor.Chance(75) ? DisplayFinal : editor.Chance(70) ? DisplayDraft : DisplayHidden;
    for (bool* on : {&o.ArcsInTrackEdit, &o.LoopRemoval, &o.ConfirmDelete, &o.NearestComponent, &o.SnapToCentre,
                     &o.DuplicateDesignatorsAllowed, &o.BlindVias, &o.ArrayCircular, &o.ArrayRotateItems,
                     &o.TabPopsDialog, &o.MultiLayerInCurrentColour, &o.ShowSpecialStrings})
      *on = editor.Chance(50);
    o.ArrayCount = 1 + editor.Below(3);
    SetDisplayImperial(editor.Chance(50));
    SetCurrentLayer(1 + editor.Below(layerCount));
    ShowLayer(GetCurrentLayer());
    if (editor.Chance(60)) return;
    const auto [x, y] = ScreenToWorldPoint({editor.Below(600), editor.Below(400)});
    // The reach goes from 100 to 899 mil to each side, so the area is at least 200 mil wide.
    const Length reach = Mil(100 + editor.Below(800));
    ZoomToArea(x - reach, y - reach, x + reach, y + reach);
  }

  // A point of an object, mostly of the kind that the command is named after.
  Pixel SomePlace() {
    // With no object of the wanted kind, or by chance, any object will do. A fifth of the points
    // are taken from anywhere on the canvas, so that commands also meet clicks on nothing.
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
    // An object may lie outside the view. Its point is moved to at least 5 pixels inside the edge:
    // on a canvas 600 wide, x stays within 5 and 594.
    return {std::clamp(at.x, 5, canvas.Width() - 6), std::clamp(at.y, 5, canvas.Height() - 6)};
  }

  // The middle of a bent line's box need not lie on the line, so an arc is taken by its start
  // point.
  static WorldPoint PlaceOn(const PrimitiveHeader* primitive) {
    if (primitive->Kind == RecordKind::Arc)
      return {static_cast<const Arc*>(primitive)->StartX, static_cast<const Arc*>(primitive)->StartY};
    const WorldBox box = primitive->Kind == RecordKind::Component ? GetOwnBox(static_cast<const Component*>(primitive))
                         : primitive->Kind == RecordKind::Polygon ? GetOwnBox(static_cast<const Polygon*>(primitive))
                                                                  : GetIndexBox(primitive);
    // Each side is halved before adding, so the sum of two large coordinates cannot overflow.
    return {box.X1 / 2 + box.X2 / 2, box.Y1 / 2 + box.Y2 / 2};
  }

  // The first name in the table that occurs anywhere in the command's name wins, so the order
  // matters for a name that holds two of them. With none, Selection leaves SomePlace without a
  // preference.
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
    // Of 100 acts about 70 are clicks, 15 are moves and 15 are keys, as the second draw divides
    // what the first one leaves.
    if (editor.Chance(70))
      PostClick(*window, SomePlace(), editor.Chance(8) ? InputEvent::Right : InputEvent::Left,
                editor.Chance(10) ? Shift : Nothing);
    else if (editor.Chance(50))
      PostMove(*window, SomePlace());
    else
      GiveKey(keys[editor.Below(std::size(keys))], editor.Chance(15) ? Shift : Nothing);
  }

  // Types and chooses in a property dialog, whatever it shows.
  void FillIn(Dialog& dialog) {
    if (editor.Chance(50)) dialog.Click(501);  // for all that match
    for (int id = 101; id < 400; ++id) {
      // The control is looked for before the draw, so numbers that a dialog does not have use up
      // no random values.
      if (!dialog.HasControl(id) || !editor.Chance(15)) continue;
      const int entries = int(dialog.GetEntries(id).size());
      if (entries > 0)
        dialog.Choose(id, editor.Below(entries));
      else if (id < 300)
        dialog.Type(id, std::to_string(editor.Below(300)));
      else
        dialog.Click(id);
    }
    // Such a button ends this script. When the first dialog comes back, it takes the next of its
    // prepared answers.
    for (const int other : {601, 602, 606})  // leads to another dialog
      if (dialog.HasControl(other) && editor.Chance(20)) return dialog.Click(other);
    dialog.Click(editor.Chance(90) ? ButtonOk : ButtonCancel);
  }

  // Answers what the commands may ask; the rest is cancelled.
  void PrepareAnswers() {
    TakeUnusedScripts();
    // Three rounds let the same dialog come three times within one command. A fourth finds no
    // script and is cancelled.
    for (int i = 0; i < 3; ++i) {
      const bool yes = editor.Chance(80);
      ScriptDialog("YES_NO", [=](Dialog& dialog) {  // a check of the board deselects everything without a record
        dialog.Click(yes && !dialog.GetText(101).ends_with("Clearance Check?") ? ButtonYes : ButtonNo);
      });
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

  // StartCommand keeps control until the command is over, so the acts come from a timer that ticks
  // meanwhile. The kind must be set first, since SomePlace looks at it for the click before the
  // command as well as for the later ones.
  void RunAtRandom(const Command& command) {
    kind_ = KindOf(command.name);
    PrepareAnswers();
    // Acts whenever the command waits, and leaves it in the end.
    int acts = editor.Below(9);
    const int layer = GetCurrentLayer();
    layerChanged_ = false;
    const int timer = StartTimer(1, [&] {
      // A key that comes during a repaint is for that.
      if (!IsCommandWaiting() || IsPaintingBoard() || !WaitingInput().empty()) return;
      // Looked at before each act, because a command may change the layer and come back to the
      // first one before it ends.
      layerChanged_ |= GetCurrentLayer() != layer;
      // Once the acts are used up, each further tick sends Escape, so a command that waits at
      // several levels is left one level at a time.
      acts-- > 0 ? Act() : GiveKey(KeyEscape);
    });
    const Pixel at = SomePlace();
    PostClick(*window, at);
    Settle();
    StartCommand(command.number);
    // The timer's function refers to local variables of this call, so it must not outlive them.
    StopTimer(timer);
    Settle();
    layerChanged_ |= GetCurrentLayer() != layer;
  }

 protected:
  bool layerChanged_ = false;

 private:
  RecordKind kind_ = RecordKind::Selection;
  std::function<void(const std::string&)> complaint_;
};

TEST_P(RandomCommands, LeaveTheBoardAndItsPictureWhole) {
  const bool withNets = GetParam() % 4 > 1;
  const std::vector<const Command*> commands = EditingCommands(withNets);
  CompleteUndoGroup();  // what the board was made of
  const BoardImage first = TakeComparableImage(withNets);
  const int firstStep = CountSteps();
  // After a failure the board is no longer what the next comparison would start from, so the run
  // ends there.
  for (int i = 0; i < 40 && !HasFailure(); ++i) {
    const Command& command = *commands[editor.Below(int(commands.size()))];
    SCOPED_TRACE(command.name);
    const BoardImage before = TakeComparableImage(withNets);
    const int steps = CountSteps();
    RunAtRandom(command);
    const BoardImage after = TakeComparableImage(withNets);
    if (layerChanged_) RefreshCommand();  // another layer comes on top with the next repaint only
    ExpectFreshPicture();
    // A command may make no step, one or several. With 5 steps before and 7 after, two Undos must
    // give the board before it, and two Redos the one after it.
    const int made = CountSteps() - steps;
    for (int step = 0; step < made; ++step) Undo();
    EXPECT_EQ(CompareBoards(before, TakeComparableImage(withNets)), "") << "after Undo";
    for (int step = 0; step < made; ++step) Redo();
    EXPECT_EQ(CompareBoards(after, TakeComparableImage(withNets)), "") << "after Redo";
    // In half of the rounds up to two steps stay undone, so the next command may start with steps
    // waiting for Redo. The steps that made the board are not touched.
    for (int step = editor.Chance(50) ? editor.Below(3) : 0; step > 0 && CountSteps() > firstStep; --step) Undo();
    Settle();
    ExpectFreshPicture();
  }
  const BoardImage last = TakeComparableImage(withNets);
  // Counted anew, since the steps undone at random are no longer part of the way back to the first
  // board.
  const int made = CountSteps() - firstStep;
  for (int step = 0; step < made; ++step) Undo();
  EXPECT_EQ(CompareBoards(first, TakeComparableImage(withNets)), "") << "at the start";
  for (int step = 0; step < made; ++step) Redo();
  EXPECT_EQ(CompareBoards(last, TakeComparableImage(withNets)), "") << "at the end";
}

INSTANTIATE_TEST_SUITE_P(Seeds, RandomCommands, testing::Range(1, 9));

}  // namespace
}  // namespace kdx
