// change_items_test.cpp: property dialogs as a person uses them: one object, all that match, and back.
#include "edit/change_items.h"

#include "boarddb/arc.h"
#include "boarddb/flags.h"
#include "boarddb/undo.h"
#include "platform/dialog.h"
#include "support/editing.h"

namespace kdx {
namespace {

// Exercises the property dialogs of tracks, pads, arcs, vias, fills and strings, for one object
// and for all that match it. The scripts are set up first, then ChangeAt puts the cursor on an
// object and starts the command, or a test calls ChangeArc or ChangePad for a piece it already
// holds. Afterwards the fields are compared in world units, 10000 to the mil, while the dialogs
// take mil or a typed unit. SetUp turns off the question before a global change and the live
// clearance check, and a test that needs one turns it on again. The numbers here are those of
// dialog controls.
enum {
  MatchWidth = 215,
  CopyWidth = 315,
  CopyLayer = 321,
  Membership = 253,
  More = 501,
  AllThatMatch = 402,
  OnlyThis = 401
};

// Keeps the board quiet: without these two options no dialog comes up beyond those a test has
// scripted.
struct ChangeItems : Editing {
  void SetUp() override {
    Editing::SetUp();
    Options->ConfirmGlobalChange = false;
    Options->LiveClearanceCheck = false;
  }

  // Edits whatever lies at the given place. Command 59 is used for single objects and 55 for a
  // component. The scripts must be in place before the call, and a failed ASSERT_TRUE leaves only
  // this function.
  void ChangeAt(int xMil, int yMil, int command = 59) {
    PostMove(*window, At(xMil, yMil));
    Settle();
    ASSERT_TRUE(StartCommand(command));
    Settle();
  }
};

TEST_F(ChangeItems, EveryFieldOfATrackFollowsTheDialog) {
  Net* net = PlaceNet("GND", {PlacePad(Mil(200), Mil(200)), PlacePad(Mil(600), Mil(200))});
  Track* track = PlaceTrack(Mil(300), Mil(500), Mil(700), Mil(500));
  SetNet(track, net);
  SetTrackConnection(track, net->Connections);
  // Dialogs count from the origin, so the start at 300 mil shows as "200mil", and a typed value
  // gets 100 mil added.
  SetOriginX(Mil(100));
  ExpectOneAct([&] {
    ScriptDialog("CHANGE_TRACK", [](Dialog& dialog) {
      EXPECT_EQ(dialog.GetCaption(), "修改导线 - GND Net");
      EXPECT_EQ(dialog.GetText(156), "200mil");
      EXPECT_EQ(dialog.GetText(172), "GND");
      // 0.5 mm is 19.685 mil, which makes 196850 units. A unit that is typed overrides mil.
      dialog.Type(115, "0.5mm");
      dialog.Type(156, "300");
      dialog.Type(158, "-5000");
      dialog.Click(ButtonOk);
      EXPECT_TRUE(dialog.IsOpen()) << "beyond the board";
      // With the origin at 100 this is 0 on the board, just on its edge. The other end was typed
      // as 300 and lies at 400, so the ends are now in the wrong order and must be exchanged.
      dialog.Type(158, "-100");
      dialog.Choose(121, 15);
      dialog.Choose(172, 0);
      dialog.Choose(134, 1);
      dialog.Click(179);
      // Nobody has clicked this box. Typing a new width ticks it by itself.
      EXPECT_TRUE(dialog.IsChecked(315));
      EXPECT_TRUE(dialog.IsChecked(379));
      dialog.Click(ButtonOk);
    });
    ChangeAt(500, 500);
  });
  EXPECT_EQ(track->Width, 196850);
  EXPECT_EQ(track->X1, 0) << "ends in order";
  EXPECT_EQ(track->X2, Mil(400));
  EXPECT_EQ(track->Layer, BottomLayer);
  EXPECT_EQ(track->Net, nullptr);
  // Only the net was taken away in the dialog. The connection belongs to that net and has to go
  // with it.
  EXPECT_EQ(track->Connection, nullptr);
  EXPECT_TRUE(IsPrimitiveSelected(track));
  EXPECT_TRUE(IsLocked(track));
}

TEST_F(ChangeItems, OkWithoutAChangeLeavesTheBoardAsItWasSaved) {
  PlaceTrack(Mil(300), Mil(500), Mil(700), Mil(500));
  NameComponent(PlaceComponent(Mil(500), Mil(900), 2), "U1");
  // Placing the objects counts as a change too, so the flag is cleared once they are there.
  CurrentBoard->Modified = false;
  ScriptDialog("CHANGE_TRACK", ButtonOk);
  ChangeAt(500, 500);
  ScriptDialog("CHANGE_COMPONENT", ButtonOk);
  ChangeAt(500, 900, 55);
  EXPECT_FALSE(IsBoardModified());
}

TEST_F(ChangeItems, ATrackThatLosesItsLengthIsAChangeToSave) {
  PlaceTrack(Mil(300), Mil(500), Mil(700), Mil(500));
  CurrentBoard->Modified = false;
  ScriptDialog("CHANGE_TRACK", [](Dialog& dialog) {
    // The second end is put on the first, which leaves a track without length. Only the board is
    // looked at afterwards, as the track itself may not be relied on.
    dialog.Type(158, "300");
    dialog.Click(ButtonOk);
  });
  ChangeAt(500, 500);
  EXPECT_TRUE(IsBoardModified());
}

TEST_F(ChangeItems, CancelChangesNothingAlsoAfterThePadStack) {
  Pad* pad = PlacePad(Mil(500), Mil(500));
  CurrentBoard->Modified = false;
  const BoardImage before = TakeBoardImage();
  // The hole is typed before the pad stack is opened and must still be there on return. OK in the
  // inner dialog only hands its values to the outer one, so Cancel there drops both changes and
  // the hole stays at 30 mil.
  ScriptDialog("CHANGE_PAD", [](Dialog& dialog) {
    dialog.Type(116, "20");
    dialog.Click(606);
  });
  ScriptDialog("CHANGE_PADSTACK", [](Dialog& dialog) {
    EXPECT_EQ(dialog.GetChoice(263), 0);
    dialog.Type(163, "99");
    dialog.Click(ButtonOk);
  });
  ScriptDialog("CHANGE_PAD", [](Dialog& dialog) {
    EXPECT_EQ(dialog.GetText(116), "20mil");
    dialog.Click(ButtonCancel);
  });
  ChangeAt(500, 500);
  EXPECT_EQ(CompareBoards(before, TakeBoardImage()), "");
  EXPECT_FALSE(CurrentBoard->Modified);
  EXPECT_EQ(pad->HoleSize, Mil(30));
}

TEST_F(ChangeItems, APadStackForAllThatMatch) {
  Pad* pad = PlacePad(Mil(500), Mil(500));
  Pad* like = PlacePad(Mil(800), Mil(500));
  // One unit is a ten thousandth of a mil, so sizes must be compared with some tolerance. The pad
  // of 70 mil below is a real difference.
  like->TopSizeX += 1;  // what was in a text file differs by so much
  Pad* other = PlacePad(Mil(1100), Mil(500));
  other->TopSizeX = Mil(70);
  Component* part = PlaceComponent(Mil(500), Mil(1000), 2);
  NameComponent(part, "U1");
  ExpectOneAct([&] {
    // The change for all is chosen in the pad stack, but the OK of the pad dialog that follows
    // belongs to the same undo step.
    ScriptDialog("CHANGE_PAD", [](Dialog& dialog) { dialog.Click(606); });
    ScriptDialog("CHANGE_PADSTACK", [](Dialog& dialog) {
      EXPECT_EQ(dialog.GetText(173), "+2mil");
      dialog.Type(163, "80");
      dialog.Type(173, "-3");
      dialog.Click(352);
      dialog.Choose(165, 1);
      dialog.Click(More);
      dialog.Click(AllThatMatch);
      dialog.Click(378);
      dialog.Click(ButtonOk);
    });
    ScriptDialog("CHANGE_PAD", ButtonOk);
    ChangeAt(500, 500);
  });
  for (const Pad* changed : {pad, like, static_cast<Pad*>(part->Pads)}) {
    EXPECT_EQ(changed->TopSizeX, Mil(80));
    EXPECT_EQ(changed->TopShape, RectangularShape);
    EXPECT_EQ(changed->SolderMaskExpansion, Mil(-3));
    EXPECT_EQ(changed->ReliefEntries, 2);
    // Only the top size was typed, so the middle one keeps its 60 mil in the pads that match, too.
    EXPECT_EQ(changed->MidSizeX, Mil(60));
  }
  EXPECT_EQ(other->TopSizeX, Mil(70));
}

// Which of a free track, one of U1 and one of U2 is changed, with an arc of the same width.
TEST_F(ChangeItems, MembershipDecidesWhoseTracksChange) {
  Track* free = PlaceTrack(Mil(100), Mil(100), Mil(500), Mil(100));
  Track* alike = PlaceTrack(Mil(100), Mil(200), Mil(500), Mil(200));
  // Twice as wide as the others, so it fails the match in all cases.
  Track* wide = PlaceTrack(Mil(100), Mil(300), Mil(500), Mil(300), TopLayer, Mil(20));
  Arc* arc = PlaceArc(Mil(1000), Mil(1000), Mil(100), 0, 360, Mil(10));
  Track* owned[2];
  for (int i = 0; i < 2; ++i) {
    Component* part = PlaceComponent(Mil(1000), Mil(300 * (i + 1)), 1);
    Track image;
    image.X1 = part->X;
    image.Y1 = image.Y2 = part->Y + Mil(100);
    image.X2 = part->X + Mil(300);
    image.Width = Mil(10);
    owned[i] = NewTrack(image);
    AddOwnedTrack(owned[i], part);
    NameComponent(part, i ? "U2" : "U1");
  }
  enum { OfSameComponent, Free, Any };
  // A membership of -1 leaves the choice as the dialog offers it, which is Free. A free track has
  // no component, so OfSameComponent finds the free ones as well. Any reaches the tracks of both
  // parts, and the arc comes along because of its option.
  const struct {
    int x, y, membership;
    bool arcs;
    std::vector<const PrimitiveHeader*> changed;
  } cases[] = {
      {300, 100, -1, false, {free, alike}},
      {300, 100, OfSameComponent, false, {free, alike}},
      {300, 100, Any, true, {free, alike, owned[0], owned[1], arc}},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.membership);
    Options->ArcsInTrackEdit = c.arcs;
    ExpectOneAct([&] {
      ScriptDialog("CHANGE_TRACK", [&](Dialog& dialog) {
        dialog.Click(More);
        dialog.Click(AllThatMatch);
        EXPECT_EQ(dialog.GetChoice(Membership), Free);
        if (c.membership >= 0) dialog.Choose(Membership, c.membership);
        dialog.Type(115, "15");
        dialog.Click(ButtonOk);
      });
      ChangeAt(c.x, c.y);
    });
    for (const Track* track : {free, alike, wide, owned[0], owned[1]}) {
      const bool isChanged = std::find(c.changed.begin(), c.changed.end(), track) != c.changed.end();
      EXPECT_EQ(track->Width, track == wide ? Mil(20) : isChanged ? Mil(15) : Mil(10));
    }
    EXPECT_EQ(arc->Width, c.arcs ? Mil(15) : Mil(10));
    // Puts the widths back to 10 mil, without which nothing in the next case would match as
    // expected.
    Undo();
  }
}

// On a board of another program there may be errors that nobody has looked for yet.
TEST_F(ChangeItems, OneUndoTakesBackAChangeOfAllThatWasChecked) {
  PlaceNet("A", {PlacePad(Mil(200), Mil(200)), PlacePad(Mil(600), Mil(200))});
  Track* const track = PlaceTrack(Mil(300), Mil(500), Mil(700), Mil(500));
  Track* const alike = PlaceTrack(Mil(300), Mil(800), Mil(700), Mil(800));
  Options->LiveClearanceCheck = true;
  // The pads are 5 mil apart and overlap, but only the first is on a net. That is the error that
  // has no mark yet when the change begins.
  for (const int x : {1000, 1005}) SetNet(PlacePad(Mil(x), Mil(1000)), x == 1000 ? FirstNet() : nullptr);
  ExpectOneAct([&] {
    ScriptDialog("CHANGE_TRACK", [](Dialog& dialog) {
      dialog.Click(More);
      dialog.Click(AllThatMatch);
      dialog.Type(115, "15");
      dialog.Click(ButtonOk);
    });
    // The confirmation of global changes is off here, so this is not the question about the number
    // of objects.
    ScriptDialog("YES_NO", ButtonYes);
    ChangeAt(500, 500);
    EXPECT_EQ(alike->Width, Mil(15));
    // Counted inside the act, so the marks on the two pads are part of what one undo must take
    // back.
    int marks = 0;
    ForEachPrimitiveInError([&](PrimitiveHeader*) { ++marks; });
    EXPECT_EQ(marks, 2);
  });
  EXPECT_EQ(track->Width, Mil(15));
}

TEST_F(ChangeItems, ThePiecesOfAComponentStayOnTheBoard) {
  Arc image;
  image.X = image.Y = Mil(1000);
  image.Radius = Mil(100);
  image.EndAngle = 360;
  image.Width = Mil(10);
  Arc* const arc = NewArc(image);
  AddOwnedArc(arc, PlaceComponent(Mil(1000), Mil(1000), 1));
  // Around 1000,1000 a radius of 5000 leaves the board and the old one stays, while 900 still
  // leaves 100 mil to the left and lower edges.
  for (const auto& [typed, radius] : {std::pair("5000", Mil(100)), {"900", Mil(900)}}) {
    ScriptDialog("CHANGE_ARC", [typed](Dialog& dialog) {
      dialog.Type(153, typed);
      dialog.Click(ButtonOk);
    });
    if (radius == Mil(100)) ScriptDialog("OK_INFO", ButtonOk);  // which says that it stays
    ChangeArc(arc);
    EXPECT_EQ(arc->Radius, radius);
  }
  ScriptDialog("CHANGE_ARC", [](Dialog& dialog) {
    // The radius is 900 by now, so a centre at 20,30 would reach far below zero. Here the place is
    // corrected, not refused: the arc stops where its box touches both edges.
    dialog.Type(151, "20");
    dialog.Type(152, "30");
    dialog.Click(ButtonOk);
  });
  ScriptDialog("OK_INFO", ButtonOk);
  ChangeArc(arc);
  const WorldBox box = GetArcIndexBox(arc);
  EXPECT_TRUE(box.X1 == 0 && box.Y1 == 0) << "as near to the edges as it can come";
  Pad* const pad = arc->Owner->Pads;
  ScriptDialog("CHANGE_PAD", [](Dialog& dialog) { dialog.Click(606); });
  ScriptDialog("CHANGE_PADSTACK", [](Dialog& dialog) {
    // A pad 9000 mil wide can't be brought onto the board by moving it, so the size is refused and
    // stays at 60.
    dialog.Type(163, "9000");
    dialog.Click(ButtonOk);
  });
  ScriptDialog("CHANGE_PAD", ButtonOk);
  ScriptDialog("OK_INFO", ButtonOk);
  ChangePad(pad);
  EXPECT_EQ(pad->TopSizeX, Mil(60));
}

TEST_F(ChangeItems, OtherKindsKeepTheirValuesInOrder) {
  Arc* arc = PlaceArc(Mil(500), Mil(1000), Mil(100), 0, 90, Mil(10));
  Via* via = PlaceVia(Mil(900), Mil(500));
  Fill* fill = PlaceFill({Mil(1200), Mil(400), Mil(1500), Mil(700)});
  TextString* text = PlaceString(Mil(1200), Mil(1000), "HELLO");
  ExpectOneAct([&] {
    ScriptDialog("CHANGE_ARC", [](Dialog& dialog) {
      // Angles are brought into one turn, so 370 is kept as 10, and an arc from 180 to 10 runs
      // through zero. The radius of 0 is refused by OK and has to be typed again.
      dialog.Type(155, "370");
      dialog.Type(154, "180");
      dialog.Type(153, "0");
      dialog.Click(ButtonOk);
      EXPECT_TRUE(dialog.IsOpen());
      dialog.Type(153, "50");
      dialog.Click(ButtonOk);
    });
    ChangeAt(600, 1000);
  });
  EXPECT_EQ(arc->EndAngle, 10);
  EXPECT_EQ(arc->Radius, Mil(50));
  // Angles that fall on the same direction mean a full circle, not an empty arc: 90 to 90 must
  // come out 360 apart, as must -90 to 270 and 360 to 0.
  for (const auto& [start, end] : {std::pair{"90", "90"}, {"-90", "270"}, {"360", "0"}}) {
    ScriptDialog("CHANGE_ARC", [&](Dialog& dialog) {
      dialog.Type(154, start);
      dialog.Type(155, end);
      dialog.Click(ButtonOk);
    });
    ChangeArc(arc);
    EXPECT_EQ(arc->EndAngle - arc->StartAngle, 360) << start << " to " << end;
  }
  ExpectOneAct([&] {
    ScriptDialog("CHANGE_VIA", [](Dialog& dialog) {
      dialog.Type(116, "0");
      dialog.Choose(126, 2);
      dialog.Type(151, "1000");
      dialog.Click(ButtonOk);
    });
    ChangeAt(900, 500);
  });
  EXPECT_EQ(via->HoleSize, 0);
  EXPECT_EQ(via->DrillPair, 2);
  EXPECT_EQ(via->X, Mil(1000));
  ExpectOneAct([&] {
    ScriptDialog("CHANGE_FILL", [](Dialog& dialog) {
      // The left edge is typed beyond the right one at 1500. The two change places, so X1 becomes
      // 1500.
      dialog.Type(156, "1600");
      dialog.Click(ButtonOk);
    });
    ChangeAt(1300, 500);
  });
  EXPECT_EQ(fill->X1, Mil(1500));
  ExpectOneAct([&] {
    ScriptDialog("CHANGE_STRING", [](Dialog& dialog) {
      // Picking a special string from the list fills in the text and ticks the box that goes with
      // it.
      dialog.Choose(180, ".PCB_FILE_NAME");
      EXPECT_EQ(dialog.GetText(101), ".PCB_FILE_NAME");
      EXPECT_TRUE(dialog.IsChecked(301));
      // 450 degrees is a turn and a quarter and is kept as 90.
      dialog.Type(160, "450");
      dialog.Click(161);
      // 0.012 mil is 120 units, so small heights keep their fraction.
      dialog.Type(111, "0.012");
      dialog.Click(ButtonOk);
    });
    ChangeAt(1250, 1020);
  });
  EXPECT_EQ(text->Text, ".PCB_FILE_NAME");
  EXPECT_EQ(text->Rotation, 90);
  EXPECT_EQ(text->Height, 120);
}

// A look at the options is no wish to change others, and what has another value than the old one is not meant.
TEST_F(ChangeItems, AChangeReachesWhatIsMeantAndSaysHowMany) {
  Options->ConfirmGlobalChange = true;
  Polygon* const polygon = PlacePolygon({Mil(100), Mil(700), Mil(1500), Mil(1400)}, TopLayer);
  // These tracks have the width and layer of the picked one. Only their polygon keeps them out of
  // the change and out of the number in the question.
  for (int y = 800; y < 1300; y += 100) PlaceTrack(Mil(200), Mil(y), Mil(1400), Mil(y))->Polygon = polygon;
  Track* const track = PlaceTrack(Mil(100), Mil(100), Mil(900), Mil(100));
  Track* const alike = PlaceTrack(Mil(100), Mil(200), Mil(900), Mil(200));
  Track* const hidden = PlaceTrack(Mil(100), Mil(300), Mil(900), Mil(300), BottomLayer);
  Track* const wide = PlaceTrack(Mil(100), Mil(400), Mil(900), Mil(400), TopLayer, Mil(20));
  // The track on the bottom layer still matches and is changed, but the question has to tell that
  // it can't be seen.
  SetLayerVisible(BottomLayer, false);
  // The ways through the options: opened only, one match box set, all that match chosen, and that
  // choice taken back.
  enum Scope { Looked, BoxSet, All, ThisAfterAll };
  // Widens the picked track to 15 mil and returns the question that came up. An answer of 0 means
  // that none is expected and none is scripted. Undo at the end gives the next call the same
  // board.
  const auto widen = [&](Scope scope, int answer) {
    ScriptDialog("CHANGE_TRACK", [=](Dialog& dialog) {
      dialog.Click(More);
      EXPECT_TRUE(dialog.IsChecked(OnlyThis));
      if (scope == BoxSet) dialog.Choose(252, 1);
      if (scope == All || scope == ThisAfterAll) dialog.Click(AllThatMatch);
      if (scope == ThisAfterAll) dialog.Click(OnlyThis);
      dialog.Type(115, "15");
      dialog.Click(ButtonOk);
    });
    std::string question;
    if (answer)
      ScriptDialog("YES_NO", [&, answer](Dialog& dialog) {
        question = dialog.GetText(101);
        dialog.Click(answer);
      });
    ChangeAt(500, 100);
    // Holds for No as well: the answer decides about the others, and the picked track changes
    // either way.
    EXPECT_EQ(track->Width, Mil(15));
    EXPECT_EQ(alike->Width, answer == ButtonYes ? Mil(15) : Mil(10));
    EXPECT_EQ(hidden->Width, alike->Width);
    EXPECT_EQ(wide->Width, Mil(20));
    ForEachTrack([&](Track* each) { EXPECT_TRUE(!each->Polygon || each->Width == Mil(10)) << "the pour has its own"; });
    Undo();
    return question;
  };
  EXPECT_EQ(widen(Looked, 0), "");
  EXPECT_EQ(widen(ThisAfterAll, 0), "");
  // The two are the track at 200 and the hidden one at 300. The wide track and those of the
  // polygon are not counted.
  EXPECT_EQ(widen(BoxSet, ButtonYes), "Confirm Global Change of 2 More Objects, 1 of Them Hidden");
  EXPECT_EQ(widen(All, ButtonNo), "Confirm Global Change of 2 More Objects, 1 of Them Hidden");
}

TEST_F(ChangeItems, NoHoleIsDrilledInASurfacePad) {
  Pad *const pad = PlacePad(Mil(500), Mil(500)), *const alike = PlacePad(Mil(800), Mil(500)),
             *const surface = PlacePad(Mil(1100), Mil(500), nullptr, TopLayer);
  // No hole and a single layer make this a surface pad. Otherwise it is like the other two and
  // would match.
  surface->HoleSize = 0;
  // First an ordinary pad is picked: the one like it gets the hole and the surface pad doesn't.
  // Then the surface pad is picked itself, and there the typed hole is accepted.
  for (Pad* const picked : {pad, surface}) {
    ScriptDialog("CHANGE_PAD", [](Dialog& dialog) {
      dialog.Type(116, "35");
      dialog.Click(More);
      dialog.Choose(216, 2);
      dialog.Click(ButtonOk);
    });
    ChangeAt(picked->X / Mil(1), 500);
    EXPECT_EQ(alike->HoleSize, Mil(35));
    EXPECT_EQ(surface->HoleSize, picked == surface ? Mil(35) : 0) << "by itself it may be";
  }
}

TEST_F(ChangeItems, TabWhilePlacingTracksEditsWhatIsPlacedNext) {
  // Tab opens the dialog for the track still being placed, starting from the current width of 13
  // mil.
  Options->TabPopsDialog = true;
  Options->CurrentTrackWidth = Mil(13);
  ScriptDialog("CHANGE_TRACK", [](Dialog& dialog) {
    EXPECT_EQ(dialog.GetText(115), "13mil");
    dialog.Type(115, "17");
    dialog.Choose(121, 15);
    dialog.Click(ButtonOk);
  });
  // The second Tab is cancelled, so the width and layer from the first one must hold for the next
  // track.
  ScriptDialog("CHANGE_TRACK", ButtonCancel);
  Point(300, 300);
  // Tab comes after the first point and before the second, so even the track that starts at
  // 300,300 gets the new width and layer.
  Key(KeyTab);
  Point(700, 300);
  Key(KeyTab);
  Point(900, 300);
  RunCommand(248, 3);
  EXPECT_EQ(Copper(), (std::vector<std::string>{"track 16 300,300 700,300", "track 16 700,300 900,300"}));
  ForEachTrack([](Track* track) { EXPECT_EQ(track->Width, Mil(17)); });
  EXPECT_EQ(GetCurrentLayer(), BottomLayer);
}

TEST_F(ChangeItems, AChangeOfAllFromTheNextTracksWidthIsAStepOfItsOwn) {
  Options->TabPopsDialog = true;
  Options->CurrentTrackWidth = Mil(10);
  // Has the current width, so the change for all that match, made from a track that isn't placed
  // yet, must reach it.
  Track* const old = PlaceTrack(Mil(300), Mil(500), Mil(700), Mil(500));
  ScriptDialog("CHANGE_TRACK", [](Dialog& dialog) {
    dialog.Type(115, "17");
    dialog.Click(More);
    dialog.Click(AllThatMatch);
    dialog.Click(ButtonOk);
  });
  Key(KeyTab);  // no step has begun yet
  Point(300, 300);
  Point(700, 300);
  RunCommand(248, 3);
  EXPECT_EQ(old->Width, Mil(17));
  // The first undo takes away the new track only and the old one keeps 17 mil. It takes a second
  // undo to bring back 10, which shows that the two were not joined into one step.
  Undo();
  EXPECT_EQ(Copper().size(), 1u);
  EXPECT_EQ(old->Width, Mil(17));
  Undo();
  EXPECT_EQ(old->Width, Mil(10));
}

}  // namespace
}  // namespace kdx
