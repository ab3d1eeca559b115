// next_object_test.cpp: whatever the dialog of an object that hangs at the cursor lets the user change, holds for it.
#include <gtest/gtest.h>

#include <set>

#include "boarddb/undo.h"
#include "clearance/sweeps.h"
#include "edit/change_items.h"
#include "platform/dialog.h"
#include "support/editing.h"

namespace kdx {
namespace {

// Checks for each kind of object that what is entered in its dialog during placing is found in the
// dialog of the finished object. A Placing row gives the dialog, the command and the clicks around
// it. The test first places an object to learn the dialog's fields, then places one more for each
// field with just that field changed. ShowDialogOf opens the new object's dialog to read the field
// back, and Undo clears the board for the next round.
struct Placing {
  const char* dialog;
  int command;
  RecordKind kind;
  int pointsBefore;  // the dialog comes
  int pointsAfter;
  bool blindVias = false;
};

// ObjectsOf gives the objects of one kind as a set, so Place can tell the new one from those
// already there by comparing before and after.
struct NextObject : Editing, testing::WithParamInterface<Placing> {
  static std::set<PrimitiveHeader*> ObjectsOf(RecordKind kind) {
    std::set<PrimitiveHeader*> found;
    ForEachPrimitive([&](PrimitiveHeader* primitive) {
      if (primitive->Kind == kind) found.insert(primitive);
    });
    return found;
  }

  static std::vector<int> FieldsOf(const Dialog& dialog) {
    std::vector<int> fields;
    for (const char* kind : {"length", "real", "combo", "check", "edit", "capitals"})
      for (const int id : dialog.FieldsOf(kind))
        if (id < 200 && id != 180) fields.push_back(id);  // 180 puts words into the text
    return fields;
  }

  static std::string ShownIn(const Dialog& dialog, int id) {
    return dialog.GetText(id) + (dialog.IsChecked(id) ? " checked" : "");
  }

  // Fields with a list step to the next entry and wrap round after the last, so two entries or
  // more give a different choice. Check boxes are toggled, and what is left takes a number.
  static void Change(Dialog& dialog, int id) {
    if (const int entries = int(dialog.GetEntries(id).size()); entries > 0)
      dialog.Choose(id, (dialog.GetChoice(id) + 1) % entries);
    else if (const std::vector<int> checks = dialog.FieldsOf("check"); std::ranges::count(checks, id))
      dialog.Click(id);
    else
      dialog.Type(id, "43");
  }

  // Places one object whose dialog is answered like this.
  PrimitiveHeader* Place(DialogScript answer) {
    const Placing& placing = GetParam();
    const auto before = ObjectsOf(placing.kind);
    SetCurrentLayer(TopLayer);
    ScriptDialog(placing.dialog, std::move(answer));
    for (int i = 0; i < placing.pointsBefore; ++i) Point(900, 700);
    // The dialog of a string comes without Tab; for the other kinds Tab opens it while the object
    // hangs at the cursor.
    if (placing.kind != RecordKind::String) Key(KeyTab);
    // The first point after the dialog differs from 900,700 in both directions, so a fill gets an
    // area and a track a length. An arc needs the second point as well.
    for (int i = 0; i < placing.pointsAfter; ++i) i ? Point(1300, 700) : Point(1200, 1000);
    RunCommand(placing.command, 2);
    for (PrimitiveHeader* object : ObjectsOf(placing.kind))
      if (!before.contains(object)) return object;
    // Null when nothing new was placed, which the callers assert on.
    return nullptr;
  }

  static void ShowDialogOf(PrimitiveHeader* object) {
    switch (object->Kind) {
      case RecordKind::Pad: return ChangePad(static_cast<Pad*>(object));
      case RecordKind::Via: return ChangeVia(static_cast<Via*>(object));
      case RecordKind::Track: return ChangeTrack(static_cast<Track*>(object));
      case RecordKind::Fill: return ChangeFill(static_cast<Fill*>(object));
      case RecordKind::Arc: return ChangeArc(static_cast<Arc*>(object));
      default: return ChangeString(static_cast<TextString*>(object));
    }
  }
};

TEST_P(NextObject, IsWhatItsDialogSays) {
  Options->TabPopsDialog = true;
  Options->BlindVias = GetParam().blindVias;
  // These pads exist before Place looks, so the pad row does not take them for its own.
  PlaceNet("A", {PlacePad(Mil(100), Mil(100)), PlacePad(Mil(100), Mil(300))});
  std::vector<int> fields;
  ASSERT_TRUE(Place([&](Dialog& dialog) {
    fields = FieldsOf(dialog);
    if (dialog.HasControl(101)) dialog.Type(101, "1");
    dialog.Click(ButtonOk);
  }));
  Undo();
  // Without this, an empty list would skip the loop and the test would pass with nothing checked.
  EXPECT_FALSE(fields.empty());
  for (const int field : fields) {
    std::string chosen, found;
    PrimitiveHeader* const object = Place([&](Dialog& dialog) {
      if (dialog.HasControl(101)) dialog.Type(101, "1");
      // Comes after the text is typed into 101, so when 101 is itself the field under test, the
      // changed value is the one that stays.
      Change(dialog, field);
      chosen = ShownIn(dialog, field);
      dialog.Click(ButtonOk);
    });
    ASSERT_TRUE(object) << field;
    ScriptDialog(GetParam().dialog, [&](Dialog& dialog) {
      found = ShownIn(dialog, field);
      dialog.End(ButtonCancel);
    });
    // Must come before Undo, which takes the object off the board.
    ShowDialogOf(object);
    Undo();
    // The finished object's dialog may show a sign in front or a unit behind the number: typed
    // "43" agrees with "+43" and "43mil".
    if (found.starts_with('+')) found.erase(0, 1);
    EXPECT_TRUE(found.starts_with(chosen)) << "control " << field << " says " << chosen << ", then " << found;
  }
}

INSTANTIATE_TEST_SUITE_P(OfEachKind, NextObject,
                         testing::Values(Placing{"CHANGE_PAD", 235, RecordKind::Pad, 0, 1},
                                         Placing{"CHANGE_VIA", 237, RecordKind::Via, 0, 1},
                                         Placing{"CHANGE_VIA", 237, RecordKind::Via, 0, 1, true},
                                         Placing{"CHANGE_TRACK", 248, RecordKind::Track, 1, 1},
                                         Placing{"CHANGE_FILL", 234, RecordKind::Fill, 1, 1},
                                         Placing{"CHANGE_ARC", 231, RecordKind::Arc, 1, 2},
                                         Placing{"CHANGE_STRING", 246, RecordKind::String, 0, 1}));

}  // namespace
}  // namespace kdx
