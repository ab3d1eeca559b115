// property_dialogs_test.cpp: every field of every property dialog, in both units, with its copy box and its match box.
#include <map>

#include "boarddb/flags.h"
#include "boarddb/undo.h"
#include "edit/change_component.h"
#include "edit/change_items.h"
#include "edit/change_net.h"
#include "edit/change_tables.h"
#include "platform/dialog.h"
#include "support/editing.h"

using namespace std::string_view_literals;

namespace kdx {
namespace {

// Two like objects of each sort are laid out, and scripts work their property dialogs by control
// number. The first test changes a field of one object for all that match, then opens both dialogs
// again to see what each object holds. The second makes the other object differ in one field and
// checks that the match box for it decides whether a change spreads. The values to compare with
// are read in advance, so both tests lead the board and the tables back to their first state
// before they go on to the next field or box.
enum { More = 501, AllThatMatch = 402, FourSpokes = 351, TwoSpokes = 352 };
enum { Pattern = 102, FromLibrary = 135, Membership = 253 };
// The buttons 351 and 352 hold the value of these two, and the copy box, 378 or 388, tells Read
// that the dialog has the field.
constexpr int spokes[] = {178, 188};

constexpr int subjectCount = 13;

// Two objects that are alike, and how one comes to its dialog.
struct Subject {
  const char* dialog;
  std::function<void(int which)> change;
  const char* outer = nullptr;  // the dialog that leads to it by this button
  int button = 0;
};

struct PropertyDialogs : Editing, testing::WithParamInterface<int> {
  // The order is that of the place numbers in GetSubject: 0 is the track, 2 the pad, 5 the string.
  // A new object belongs at the end, or the casts there go to the wrong type.
  std::vector<PrimitiveHeader*> objects[2];
  Component* parts[2] = {};
  Net* nets[2] = {};

  void SetUp() override {
    Editing::SetUp();
    Options->ConfirmGlobalChange = false;
    Options->LiveClearanceCheck = false;
    // With the origin at 50 mil, a point at 100 mil lies 50 mil from it, so a dialog that mixed up
    // the two ways to count would store another place than was typed.
    SetOriginX(Mil(50));
    SetOriginY(Mil(50));
    for (int i = 0; i < 2; ++i) {
      const Length y = Mil(300 + i * 500);
      objects[i] = {PlaceTrack(Mil(100), y, Mil(300), y + Mil(50)),
                    PlaceVia(Mil(400), y),
                    PlacePad(Mil(500), y),
                    PlaceFill({Mil(600), y, Mil(700), y + Mil(100)}),
                    PlaceArc(Mil(900), y, Mil(50), 0, 90, Mil(10)),
                    PlaceString(Mil(1000), y, "TEXT")};
      parts[i] = NameComponent(PlaceComponent(Mil(1400), y, 2), i ? "U1" : "U2");
      parts[i]->Layer = TopLayer;
      parts[i]->Pattern = "TWO";
      TextString comment;
      comment.X = Mil(1400);
      comment.Y = y - Mil(100);
      comment.Text = "10K";
      comment.Layer = TopOverlayLayer;
      SetComponentComment(parts[i], NewString(comment));
      UpdateStringBox(parts[i]->Comment);
      ShowComment(parts[i]);
      ComputeComponentBox(parts[i]);
    }
    // A net joins one pad of each component, so both components must stand before the first net is
    // made. GND takes their first pads and VCC their second ones.
    for (int i = 0; i < 2; ++i) {
      nets[i] = PlaceNet(i ? "VCC" : "GND",
                         {i ? NextPad(parts[0]->Pads) : parts[0]->Pads, i ? NextPad(parts[1]->Pads) : parts[1]->Pads});
      nets[i]->StartNode = nets[i]->Nodes;
      nets[i]->EndNode = static_cast<NetNode*>(nets[i]->Nodes->Next);
    }
    ResetTables();
  }
  // Both entries of a table are equal again afterwards, as the tests need them to be at the start
  // of each field.
  static void ResetTables() {
    PadType drilled;
    drilled.HoleSize = Mil(30);
    PadTypeTable.assign(2, drilled);
    ApertureTable.assign(2, ApertureEntry());
  }
  void TearDown() override {
    PadTypeTable.clear();
    ApertureTable.clear();
    Editing::TearDown();
  }

  Subject GetSubject() {
    // T comes from the parameter of the change function, so the cast follows the function that is
    // named. Nothing checks that the object at that place is of this type.
    const auto of = [this]<class T>(int place, void (*change)(T*)) {
      return [this, place, change](int which) { change(static_cast<T*>(objects[which][place])); };
    };
    const auto component = [this](int which) { ChangeComponent(parts[which]); };
    const Subject subjects[] = {
        {"CHANGE_TRACK", of(0, ChangeTrack)},
        {"CHANGE_VIA", of(1, ChangeVia)},
        {"CHANGE_PAD", of(2, ChangePad)},
        {"CHANGE_PADSTACK", of(2, ChangePad), "CHANGE_PAD", 606},
        {"CHANGE_FILL", of(3, ChangeFill)},
        {"CHANGE_ARC", of(4, ChangeArc)},
        {"CHANGE_STRING", of(5, ChangeString)},
        {"CHANGE_COMPONENT", component},
        {"CHANGE_DESIGNATOR", component, "CHANGE_COMPONENT", 601},
        {"CHANGE_COMMENT", component, "CHANGE_COMPONENT", 602},
        {"CHANGE_NET", [this](int which) { ChangeNet(nets[which]); }},
        {"CHANGE_PADTYPE", [](int which) { ChangePadTypeRecord(PadTypeTable[which]); }},
        {"CHANGE_APERTURE", [](int which) { ChangeApertureRecord(ApertureTable[which]); }},
    };
    // The test range is made from subjectCount, so a row added here without raising it would never
    // be run. This stops the build instead.
    static_assert(std::size(subjects) == subjectCount);
    return subjects[GetParam()];
  }

  // Scripts are queued before the dialogs open, in the order they are met. For the pad stack that
  // is CHANGE_PAD with button 606, then CHANGE_PADSTACK, then CHANGE_PAD once more with OK, as
  // closing the inner dialog leads back to the outer one. A script left over means that a dialog
  // did not come, and fails the test.
  static void Run(const Subject& subject, int which, DialogScript script) {
    if (subject.outer) ScriptDialog(subject.outer, subject.button);
    ScriptDialog(subject.dialog, script);
    if (subject.outer) ScriptDialog(subject.outer, ButtonOk);
    BeginUndoGroup("Change");
    subject.change(which);
    EXPECT_EQ(TakeUnusedScripts(), std::vector<std::string>());
  }

  // What the dialog shows, by control.
  using Values = std::map<int, std::string>;
  static Values Read(const Subject& subject, int which) {
    Values values;
    Run(subject, which, [&](Dialog& dialog) {
      for (int id = 101; id <= 200; ++id)
        if (dialog.HasControl(id)) values[id] = ValueOf(dialog, id);
      for (const int id : spokes)
        if (dialog.HasControl(id + 200)) values[id] = ValueOf(dialog, id);
      dialog.Click(ButtonCancel);
    });
    return values;
  }
  static bool IsCheck(int id) { return id == 135 || id == 161 || id == 162 || id == 179 || id == 184 || id == 185; }
  static bool IsSpokes(int id) { return id == 178 || id == 188; }
  static std::string ValueOf(const Dialog& dialog, int id) {
    if (IsSpokes(id)) return dialog.IsChecked(TwoSpokes) ? "2" : "4";
    if (IsCheck(id)) return dialog.IsChecked(id) ? "on" : "off";
    return dialog.GetText(id);
  }

  // Another value than is shown; it.
  static std::string ChangeValue(Dialog& dialog, int id) {
    const std::string before = ValueOf(dialog, id);
    // The colour is chosen in a dialog of its own, which opens during the click, so its script has
    // to be there first.
    if (id == 181) {
      ScriptDialog("COLOR_SELECT", [](Dialog& colours) {
        colours.Type(105, std::to_string(std::stoi(colours.GetText(105)) + 7));
        colours.Click(ButtonOk);
      });
      dialog.Click(id);
    } else if (IsSpokes(id)) {
      dialog.Click(before == "2" ? FourSpokes : TwoSpokes);
    } else if (IsCheck(id)) {
      dialog.Click(id);
    } else if (const int entries = int(dialog.GetEntries(id).size())) {
      // The next entry, and after the last one the first: with four entries, choice 3 becomes 0.
      dialog.Choose(id, (dialog.GetChoice(id) + 1) % entries);
    } else if (before.ends_with("mil")) {
      dialog.Type(id, std::to_string(std::stoi(before) + 7) + "mil");
    } else if (before.ends_with("mm")) {
      // The fraction is dropped before 1 is added, so 1.27mm becomes 2mm, which is always larger
      // than what was shown.
      dialog.Type(id, std::to_string(int(std::stod(before)) + 1) + "mm");
    } else if (before.ends_with(".000")) {
      dialog.Type(id, "30.000");
    } else {
      dialog.Type(id, "7");
    }
    // A dialog shows a plus when it opens, but not while one types. Over +4mil this types 11mil,
    // and the plus is put back because the next Read is to find +11mil.
    return (dialog.GetText(id).starts_with('+') || !before.starts_with('+') ? "" : "+") + ValueOf(dialog, id);
  }

  // The names are compared as string views, since == on two char pointers would compare addresses.
  static bool IsTable(const Subject& subject) {
    return subject.dialog == "CHANGE_PADTYPE"sv || subject.dialog == "CHANGE_APERTURE"sv;
  }
  // What was undone before is a part of the history, too.
  static void UndoBackTo(const BoardImage& board) {
    // The limit of 20 ends the loop when no step leads back. The assertion then leaves this
    // function alone, and the calling test goes on.
    for (int steps = 0; steps < 20 && CompareBoards(board, TakeBoardImage()) != ""; ++steps) Undo();
    ASSERT_EQ(CompareBoards(board, TakeBoardImage()), "");
  }
};

// Some say what is to be done, and the patterns of components need a library.
bool IsStored(std::string_view dialog, int id) {
  // 102 is passed over in CHANGE_COMPONENT alone; elsewhere that number is a field like the
  // others.
  return id != FromLibrary && id != 180 && id != 184 && (id != Pattern || dialog != "CHANGE_COMPONENT");
}
bool IsOfOneNet(int id) { return id == 182 || id == 183; }  // its plane
// For 151 and 152 the sum gives 351 and 352, the numbers of the spoke buttons, so a control found
// there is no proof of a copy box.
bool IsCopied(const Dialog& dialog, int id) { return dialog.HasControl(id + 200) && (id < 151 || id > 159); }

TEST_P(PropertyDialogs, EachFieldIsStoredAndCopied) {
  const BoardImage board = TakeBoardImage();
  const Subject subject = GetSubject();
  for (const bool inMil : {true, false}) {
    SetDisplayImperial(inMil);
    const Values before = Read(subject, 0), other = Read(subject, 1);
    for (const auto& [id, old] : before) {
      SCOPED_TRACE(std::string(subject.dialog) + " " + std::to_string(id));
      // The second round, in millimetres, takes just the fields that show a length, as the others
      // read the same in both units.
      if (!IsStored(subject.dialog, id) || (!inMil && !old.ends_with("mm"))) continue;
      Values expected = before, expectedOfOther = other;
      const auto act = [&] {
        Run(subject, 0, [&, id = id](Dialog& dialog) {
          dialog.Click(More);
          dialog.Click(AllThatMatch);
          expected[id] = ChangeValue(dialog, id);
          // Other fields tick their copy box when they are changed, but these wait for a click.
          // The check of the box below holds for both sorts.
          if (IsSpokes(id) || IsOfOneNet(id)) dialog.Click(id + 200);
          const bool copied = IsCopied(dialog, id);
          if (copied || id == 162) expectedOfOther[id] = expected[id];
          EXPECT_EQ(dialog.IsChecked(id + 200), copied);
          for (int box = 201; box <= 300; ++box)
            if (dialog.HasControl(box)) dialog.Choose(box, 2);  // anything matches
          dialog.Click(ButtonOk);
        });
      };
      // The table entries and field 162 are put back by hand below, not by Undo, so they are not
      // tested as one act. Lengths in millimetres have been through that test in mil.
      IsTable(subject) || id == 162 || !inMil ? act() : ExpectOneAct(act);
      Values now = Read(subject, 0), too = Read(subject, 1);
      // Changing either field also moves what 151 and 152 show, so these two are taken out of all
      // four maps before the comparison.
      if (id == 133 || id == 160)  // the reference point goes along
        for (Values* values : {&now, &too, &expected, &expectedOfOther}) values->erase(151), values->erase(152);
      EXPECT_EQ(now, expected);
      EXPECT_EQ(too, expectedOfOther);
      EXPECT_TRUE(id != 181 || (nets[0]->Colour == nets[1]->Colour && nets[0]->Colour != Net().Colour));
      UndoBackTo(board);
      Options->ArcsInTrackEdit = false;
      ResetTables();
    }
  }
}

TEST_P(PropertyDialogs, EachMatchBoxComparesItsField) {
  const BoardImage board = TakeBoardImage();
  const Subject subject = GetSubject();
  const Values fields = Read(subject, 0);
  std::vector<int> boxes;
  Run(subject, 0, [&](Dialog& dialog) {
    for (int box = 201; box <= 300; ++box)
      if (dialog.HasControl(box) && box != Membership) boxes.push_back(box);
    dialog.Click(ButtonCancel);
  });
  for (const int box : boxes) {
    SCOPED_TRACE(std::string(subject.dialog) + " " + std::to_string(box));
    // A match box is numbered 100 above its field, 203 for 103, with these two exceptions.
    const int field = box == 252 ? 134 : box == 254 ? 172 : box - 100;
    if (!fields.contains(field) || !IsStored(subject.dialog, field)) continue;
    // Without AllThatMatch this changes the second object alone, so from here on the two differ in
    // the field under test.
    Run(subject, 1, [&](Dialog& dialog) {
      ChangeValue(dialog, field);
      dialog.Click(ButtonOk);
    });
    // Another field is copied, or not.
    const int mode = box % 2;
    int copied = 0;
    std::string value;
    Run(subject, 0, [&](Dialog& dialog) {
      dialog.Click(More);
      dialog.Click(AllThatMatch);
      // The map is sorted, so this finds the lowest number that can be copied and is not the field
      // under test. 0 means that none is found yet.
      for (const auto& [id, old] : fields)
        if (!copied && id != field && IsStored(subject.dialog, id) && IsCopied(dialog, id)) copied = id;
      value = ChangeValue(dialog, copied);
      if (IsSpokes(copied)) dialog.Click(copied + 200);
      // The other boxes accept anything, so the one under test alone decides whether the second
      // object matches.
      for (const int each : boxes) dialog.Choose(each, each == box ? mode : 2);
      if (dialog.HasControl(Membership)) dialog.Choose(Membership, 2);
      dialog.Click(ButtonOk);
    });
    // The objects differ in the field, so choice 1, different, fits and choice 0, the same, does
    // not. Box 203 therefore expects the copy and box 204 expects none. Box 252 asks for the
    // selection, where 0 is the choice that fits.
    const bool fits = box == 252 ? mode == 0 : mode == 1;  // the other one is selected, or different
    EXPECT_EQ(Read(subject, 1)[copied] == value, fits) << copied << " " << mode;
    UndoBackTo(board);
    ResetTables();
  }
}

INSTANTIATE_TEST_SUITE_P(Dialogs, PropertyDialogs, testing::Range(0, subjectCount));

}  // namespace
}  // namespace kdx
