// change_component_test.cpp: components and nets in their dialogs, and components that get another pattern.
#include "boarddb/connection.h"
#include "boarddb/flags.h"
#include "boarddb/lookups.h"
#include "boarddb/pattern.h"
#include "boarddb/transform.h"
#include "common/strings.h"
#include "edit/change_net.h"
#include "files/libraries.h"
#include "platform/dialog.h"
#include "support/editing.h"
#include "support/files.h"

namespace kdx {
namespace {

// Drives the component and net dialogs as a user would and checks what they do to the board, to
// other parts that match, and to undo. A test first scripts the dialogs in the order in which they
// will open, then calls Change, which puts the cursor on a part and starts the command. The net
// test calls ChangeNet itself. Where one dialog opens another, the outer one is scripted a second
// time for its return. Edits that must be a single undo step run inside ExpectOneAct.
enum { Designator = 101, Pattern = 102, Side = 133, Rotation = 160, More = 501, AllThatMatch = 402, Wildcard = 603 };

// Starts with two parts that are alike in pattern, comment and side, so a change for all that
// match reaches both until a test makes one differ.
struct ChangeComponents : Editing {
  Component* u1 = nullptr;
  Component* u2 = nullptr;

  void SetUp() override {
    Editing::SetUp();
    // With this on, a change to several objects asks a YES_NO question, for which the tests here
    // have no script.
    Options->ConfirmGlobalChange = false;
    Options->LiveClearanceCheck = false;
    u1 = Place("U1", 400, 400);
    u2 = Place("U2", 1200, 400);
  }
  void TearDown() override {
    // The list of open libraries is global and would carry the library of one test into the next.
    OpenLibraries.clear();
    Editing::TearDown();
  }

  // Two pads, a line and a comment, on the top side.
  static Component* Place(const char* name, int xMil, int yMil) {
    Component* part = PlaceComponent(Mil(xMil), Mil(yMil), 2);
    // The head of the pad list becomes "2" and the one after it "1". The tests rely on this when
    // they put part->Pads or NextPad(part->Pads) on a net.
    part->Pads->Name = "2";
    NextPad(part->Pads)->Name = "1";
    part->Layer = TopLayer;
    part->Pattern = "TWO";
    // The image is only a pattern for NewTrack. The line runs 300 mil to the right of the
    // reference point, which is what reaches over the edge when APartStaysOnTheBoard turns the
    // part.
    Track image;
    image.X1 = part->X;
    image.X2 = part->X + Mil(300);
    image.Y1 = image.Y2 = part->Y + Mil(50);
    image.Width = Mil(10);
    image.Layer = TopOverlayLayer;
    AddOwnedTrack(NewTrack(image), part);
    TextString comment;
    comment.Text = "10k";
    comment.X = part->X;
    comment.Y = part->Y - Mil(150);
    comment.Layer = TopOverlayLayer;
    SetComponentComment(part, NewString(comment));
    UpdateStringBox(part->Comment);
    ShowComment(part);
    return NameComponent(part, name);
  }

  // Picks the part 50 mil to the right of its reference point. The dialogs must be scripted before
  // this is called. A failed ASSERT_TRUE leaves only this function, and the test goes on after it.
  void Change(Component* part) {
    PostMove(*window, WorldToScreenPoint(part->X + Mil(50), part->Y));
    Settle();
    ASSERT_TRUE(StartCommand(55));
    Settle();
  }
};

TEST_F(ChangeComponents, APartStaysOnTheBoard) {
  ExpectOneAct([&] {
    ScriptDialog("CHANGE_COMPONENT", [](Dialog& dialog) {
      // With the reference point at 0 and a half turn, the line that ran 300 mil to the right
      // would reach to -300. The part is moved back until its box begins at 0.
      dialog.Type(151, "0");
      dialog.Type(Rotation, "180");
      dialog.Click(ButtonOk);
    });
    ScriptDialog("OK_INFO", ButtonOk);  // which tells the place
    Change(u1);
  });
  EXPECT_EQ(u1->BoxX1, 0);
}

TEST_F(ChangeComponents, ATypedPlaceHoldsWhateverElseIsTyped) {
  ScriptDialog("CHANGE_COMPONENT", [&](Dialog& dialog) {
    // Place, side and angle are typed together. Flipping and turning must leave the reference
    // point on the typed place, to the fraction of a mil.
    dialog.Type(151, "800.5");
    dialog.Type(152, "900.25");
    dialog.Choose(Side, 1);
    dialog.Type(Rotation, "90");
    dialog.Click(ButtonOk);
  });
  Change(u1);
  EXPECT_EQ(u1->X, Mil(800.5));
  EXPECT_EQ(u1->Y, Mil(900.25));
}

TEST_F(ChangeComponents, PlaceSideAndRotationComeBackExactly) {
  ExpectOneAct([&] {
    ScriptDialog("CHANGE_COMPONENT", [](Dialog& dialog) {
      dialog.Type(151, "500");
      dialog.Choose(Side, 1);
      // An angle that is no right angle. It must still read 33 after the flip to the bottom, not
      // its mirror image.
      dialog.Type(Rotation, "33");
      dialog.Choose(134, 1);
      dialog.Click(185);
      dialog.Type(103, "22k");
      dialog.Click(ButtonOk);
    });
    Change(u1);
  });
  EXPECT_EQ(u1->Layer, BottomLayer);
  EXPECT_EQ(u1->Rotation, 33);
  // The line was drawn on the top overlay, so the flip has to move a part's drawing to the other
  // overlay as well as the part itself.
  EXPECT_EQ(u1->Tracks->Layer, BottomOverlayLayer);
  EXPECT_TRUE(IsPrimitiveSelected(u1->Pads));
  EXPECT_FALSE(u1->PrimitivesLocked);
  EXPECT_EQ(u1->Comment->Text, "22k");
}

TEST_F(ChangeComponents, ATextDialogIsTakenBackByCancelButNotWhatItDidToOthers) {
  const BoardImage before = TakeBoardImage();
  // Goes through three dialogs: the component, its designator with a change for all that match,
  // and the component again, which is closed with the given button. The new text must already show
  // in the last one, though the part itself may not have changed yet.
  const auto edit = [&](int button) {
    ScriptDialog("CHANGE_COMPONENT", [](Dialog& dialog) { dialog.Click(601); });
    ScriptDialog("CHANGE_DESIGNATOR", [](Dialog& dialog) {
      dialog.Type(111, "80");
      dialog.Type(101, "U7");
      dialog.Choose(132, 0);
      dialog.Click(More);
      dialog.Click(AllThatMatch);
      dialog.Click(ButtonOk);
    });
    ScriptDialog("CHANGE_COMPONENT", [=](Dialog& dialog) {
      EXPECT_EQ(dialog.GetText(Designator), "U7");
      dialog.Click(button);
    });
    Change(u1);
  };
  // Cancel gives U1 its old text, height and visibility. What the inner dialog did to U2 was done
  // with its own OK and stays, as a step that Undo can take back.
  edit(ButtonCancel);
  EXPECT_EQ(u1->Designator->Text, "U1");
  EXPECT_EQ(u1->Designator->Height, Mil(60));
  EXPECT_TRUE(u1->ShowDesignator);
  EXPECT_EQ(u2->Designator->Height, Mil(80));
  EXPECT_FALSE(u2->ShowDesignator);
  Undo();
  EXPECT_EQ(CompareBoards(before, TakeBoardImage()), "");

  ExpectOneAct([&] { edit(ButtonOk); });
  EXPECT_EQ(u1->Designator->Text, "U7");
  // Height and visibility go to the others, but the text does not, since two parts may not share a
  // designator.
  EXPECT_EQ(u2->Designator->Text, "U2");
}

TEST_F(ChangeComponents, ADesignatorInUseIsRefusedAndSoIsNone) {
  // A name in use is found regardless of case and of blanks at the end, so "u2 " clashes with U2.
  // "U1" is the part's own name and no clash, and " U3 " is taken without its blanks.
  for (const char* name : {"u2", "u2 ", "", " ", "U1", " U3 "}) {
    ScriptDialog("CHANGE_COMPONENT", [=](Dialog& dialog) {
      dialog.Type(Designator, name);
      dialog.Click(ButtonOk);
      // The names that clash are the ones written with a small u. A refused name leaves the dialog
      // open, and it has to be cancelled or the command would not end.
      EXPECT_EQ(dialog.IsOpen(), name[0] == 'u' || TrimBlanks(name).empty()) << "with what was typed";
      if (dialog.IsOpen()) dialog.Click(ButtonCancel);
    });
    Change(u1);
  }
  EXPECT_EQ(u1->Designator->Text, "U3");
}

TEST_F(ChangeComponents, AllThatMatchTurnWithIt) {
  // R1 has the right pattern but fails the wildcard "U*", and U3 passes the wildcard but has
  // another pattern. Only U2 meets both conditions.
  Component* r1 = Place("R1", 400, 1000);
  Component* other = Place("U3", 1200, 1000);
  other->Pattern = "THREE";
  ExpectOneAct([&] {
    ScriptDialog("CHANGE_COMPONENT", [](Dialog& dialog) {
      dialog.Type(Rotation, "90");
      dialog.Click(More);
      dialog.Click(AllThatMatch);
      dialog.Type(Wildcard, "U*");
      dialog.Click(ButtonOk);
    });
    Change(u1);
  });
  EXPECT_EQ(u1->Rotation, 90);
  EXPECT_EQ(u2->Rotation, 90);
  EXPECT_EQ(r1->Rotation, 0);
  EXPECT_EQ(other->Rotation, 0);
}

TEST_F(ChangeComponents, ACommentIsThatOfOthersWithTheSameOne) {
  Component *const r1 = Place("R1", 400, 1000), *const r2 = Place("R2", 1200, 1000);
  // R2 differs from the picked part in its comment alone. U1 has another kind of designator but
  // the same "10k", and so it changes along with R1.
  SetStringText(r2->Comment, "22k");
  ScriptDialog("CHANGE_COMPONENT", [](Dialog& dialog) { dialog.Click(602); });
  ScriptDialog("CHANGE_COMMENT", [](Dialog& dialog) {
    dialog.Click(More);
    dialog.Click(AllThatMatch);
    dialog.Type(103, "47k");
    dialog.Click(ButtonOk);
  });
  ScriptDialog("CHANGE_COMPONENT", ButtonOk);
  Change(r1);
  EXPECT_EQ(r1->Comment->Text + u1->Comment->Text + r2->Comment->Text, "47k47k22k");
}

TEST_F(ChangeComponents, AnotherPatternTakesTheNodesAndTheCopper) {
  Net* net = PlaceNet("A", {u1->Pads, u2->Pads});
  u1->PrimitivesLocked = true;
  // In the library: the pads of "WIDE" lie 200 mil apart, "ONE" has a single pad.
  WriteWholeFile(TestPath("Mine.lib"), LibraryImage().Bytes());
  ComponentLibrary* library = OpenLibrary(TestPath("Mine.lib"));
  {
    // Patterns are drawn on a board of their own. The scope is declared before the drawing and so
    // ends after it, which puts CurrentBoard back once the drawing is gone.
    const ValueScope current(CurrentBoard);
    TestBoard drawing;
    for (const char* name : {"ONE", "Wide"}) {
      // The drawing is not emptied between the two rounds. "ONE" is saved with pad 1 alone, and
      // "Wide" with that pad and pad 2 at 200 mil.
      PlacePad(name[0] == 'O' ? 0 : Mil(200), 0)->Name = name[0] == 'O' ? "1" : "2";
      ASSERT_TRUE(SaveBoardAsLibraryPattern(library, name));
    }
  }
  Component* const bottom = u2;
  // One of the two parts lies on the bottom, so the new pattern has to be mirrored for it.
  FlipComponentAboutReference(bottom);
  ScriptDialog("OK_STOP", ButtonOk);  // a pad of a net would be missing
  ScriptDialog("OK_STOP", ButtonOk);  // no such pattern
  // Pad 2 of U1 is on the net and "ONE" has no such pad, so the exchange is refused before
  // anything of the part is touched.
  for (const char* name : {"ONE", "NOWHERE"}) {
    ScriptDialog("CHANGE_COMPONENT", [=](Dialog& dialog) {
      dialog.Type(Pattern, name);
      dialog.Click(ButtonOk);
    });
    Change(u1);
    EXPECT_EQ(u1->Pattern, "TWO");
    EXPECT_EQ(CountList(u1->Pads), 2);
  }
  ExpectOneAct([&] {
    ScriptDialog("CHANGE_COMPONENT", [](Dialog& dialog) {
      dialog.Type(Pattern, "wide");
      dialog.Click(More);
      dialog.Click(AllThatMatch);
      dialog.Click(ButtonOk);
    });
    Change(u1);
  });
  for (const Component* part : {u1, bottom}) {
    EXPECT_EQ(part->Pattern, "Wide") << "as netlists have it, too";
    EXPECT_EQ(CountList(part->Pads), 2);
    // The new pattern has no line, so the old one must have gone with the old pads.
    EXPECT_FALSE(part->Tracks);
    const Pad* pad = FindPadOfComponentByName(part, "2");
    // The pads are new objects. The net, its node and the end of its connection must all have
    // moved from the old pad 2 to the new one.
    EXPECT_EQ(pad->Net, net);
    // On the bottom the pattern is mirrored, so the pad at 200 mil lies at -200 from the reference
    // point.
    EXPECT_EQ(pad->X - part->X, part == bottom ? Mil(-200) : Mil(200));
    EXPECT_EQ(FindNodeOfPad(pad)->Pad, pad);
  }
  EXPECT_EQ(GetConnectionPadA(net->Connections)->Owner, u1);

  {
    const ValueScope current(CurrentBoard);
    TestBoard drawing;
    // The pattern is replaced by one of the same name with only pad 2, now at 300 mil. Leaving out
    // pad 1 is allowed here, since no net uses it.
    PlacePad(Mil(300), 0)->Name = "2";
    ASSERT_TRUE(DeleteLibraryPattern(library, "WIDE"));
    ASSERT_TRUE(SaveBoardAsLibraryPattern(library, "WIDE"));
  }
  ScriptDialog("CHANGE_COMPONENT", [](Dialog& dialog) {
    dialog.Click(More);
    dialog.Click(AllThatMatch);
    dialog.Click(335);
    dialog.Click(ButtonOk);
  });
  Change(u1);
  EXPECT_EQ(FindPadOfComponentByName(bottom, "2")->X - bottom->X, Mil(-300)) << "its tick alone updates the others";
}

TEST_F(ChangeComponents, NetsKeepToTheirPlaneAndTheirName) {
  Net* ground = PlaceNet("GND", {u1->Pads, u2->Pads});
  Net* other = PlaceNet("VCC", {NextPad(u1->Pads), NextPad(u2->Pads)});
  ground->StartNode = other->StartNode = ground->Nodes;
  // Runs the change and then presses OK, so a change must leave the dialog in a state that OK
  // accepts. ChangeNet is called without a command around it, so the undo group is begun here.
  const auto edit = [&](std::function<void(Dialog&)> change) {
    ScriptDialog("CHANGE_NET", [=](Dialog& dialog) {
      change(dialog);
      dialog.Click(ButtonOk);
    });
    BeginUndoGroup("Change Net");
    ChangeNet(ground);
  };
  ExpectOneAct([&] {
    edit([](Dialog& dialog) {
      EXPECT_EQ(dialog.GetText(182), "Signal Layers Only");
      dialog.Type(101, "EARTH");
      dialog.Choose(182, "Internal Plane 3");
      dialog.Choose(183, 2);
      dialog.Type(115, "20");
      // This value is refused and OK leaves the dialog open. It is emptied again so that the OK in
      // edit goes through.
      dialog.Type(556, "nothing");
      dialog.Click(ButtonOk);
      EXPECT_TRUE(dialog.IsOpen());
      dialog.Type(556, "");
    });
  });
  EXPECT_EQ(ground->Name, "EARTH");
  EXPECT_EQ(ground->PlaneLayer, 25);
  EXPECT_EQ(ground->EndNode, nullptr);
  EXPECT_EQ(u1->Pads->PlaneConnection, 8);
  // Pads on a plane are joined by the plane, so the connection counts as routed without a track.
  EXPECT_TRUE(IsConnectionRouted(ground->Connections));

  edit([=](Dialog& dialog) {
    // The name of the other net and a blank one are refused, with or without a blank at the end.
    // The net's own name is accepted, and its blank is cut off.
    for (const char* name : {"VCC", "VCC ", " ", ""}) {
      dialog.Type(101, name);
      dialog.Click(ButtonOk);
      EXPECT_TRUE(dialog.IsOpen()) << name;
    }
    dialog.Type(101, "EARTH ");
  });
  EXPECT_EQ(ground->Name, "EARTH");
  SetNetName(other, "Vcc");  // the wildcard can only be typed in capitals
  ExpectOneAct([&] {
    edit([](Dialog& dialog) {
      dialog.Type(114, "44");
      // A width of 300 mil is refused and 255 is still taken.
      dialog.Type(115, "300");
      dialog.Click(ButtonOk);
      EXPECT_TRUE(dialog.IsOpen()) << "wider ones would not come back from the file";
      dialog.Type(115, "255");
      dialog.Click(More);
      dialog.Click(AllThatMatch);
      // The widths go to the net that matches "V*", but the plane goes to the edited net alone.
      dialog.Choose(182, "Internal Plane 1");
      dialog.Choose(215, 2);
      dialog.Type(Wildcard, "V*");
    });
  });
  EXPECT_EQ(ground->PlaneLayer, FirstPlaneLayer);
  EXPECT_EQ(other->PlaneLayer, MultiLayer) << "two nets on one plane are a short";
  EXPECT_EQ(other->ViaSize, Mil(44));
  EXPECT_EQ(other->TrackWidth, Mil(255));
}

}  // namespace
}  // namespace kdx
