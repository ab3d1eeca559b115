// whole_board_test.cpp: a board whose ground is poured on both sides is moved, turned, copied and deleted as a whole.
// After each command, after Undo and after Redo it is what its file would be: records, nets, marks, places and picture.
#include <gtest/gtest.h>

#include <random>

#include "boarddb/connection.h"
#include "boarddb/flags.h"
#include "boarddb/polygon.h"
#include "boarddb/recorders.h"
#include "boarddb/slots.h"
#include "clearance/sweeps.h"
#include "common/progress.h"
#include "common/status_line.h"
#include "edit/selection.h"
#include "files/board_files.h"
#include "netlist/clearance_check.h"
#include "netlist/follow_copper.h"
#include "platform/clock.h"
#include "platform/dialog.h"
#include "pour/pour.h"
#include "support/editing.h"
#include "support/files.h"
#include "view/layer_steps.h"

namespace kdx {
namespace {

// Runs commands on a whole board and checks that it stays equal to what saving and loading it
// would give. A board is told as sorted lines of text, once from walks over its records and once
// from searches in boxes, so the order of records does not count and the first difference can be
// shown. WholeBoard builds the board and clears the undo stack; Try then compares it after a
// command, after Undo and after Redo, and leaves it as it was for the next one. The tests that
// stop a command also look at board images and undo groups.
std::string Named(const Record* record) {
  if (!record) return {};
  const auto at = [](Length x, Length y) { return " at " + std::to_string(x) + ',' + std::to_string(y); };
  switch (record->Kind) {
    case RecordKind::Component: return GetComponentDesignatorText(static_cast<const Component*>(record));
    case RecordKind::Net: return static_cast<const Net*>(record)->Name;
    case RecordKind::Node: return Named(static_cast<const NetNode*>(record)->Pad);
    case RecordKind::Pad: {
      const auto* pad = static_cast<const Pad*>(record);
      return "pad" + at(pad->X, pad->Y);
    }
    case RecordKind::Polygon: {
      const auto* polygon = static_cast<const Polygon*>(record);
      return "polygon on " + std::to_string(polygon->Layer) + at(polygon->BoxX1, polygon->BoxY1);
    }
    // Other records are told only as being there. As a null pointer gives an empty text, a link
    // that is missing still differs from one that is set.
    default: return "one";
  }
}

using Lines = std::vector<std::string>;

std::string Described(const Record* record) {
  // Links are told through Named, by designator, net name or place, because pointers differ
  // between the board and its loaded twin.
  std::string text = DescribeRecord(record, Named);
  for (const char* onlyHere : {" RoutesKnown=1", " RoutesKnown=0"})
    if (const auto found = text.find(onlyHere); found != text.npos) text.erase(found, std::string(onlyHere).size());
  for (const std::string_view angle :
       {"Angle=", "Rotation="})  // turned there and back it is another in the last digits
    for (auto at = text.find(angle); at != text.npos; at = text.find(angle, at + 1)) {
      // Without a space behind the number, find gives npos and the end of the text is taken
      // instead.
      const auto from = at + angle.size(), to = std::min(text.find(' ', from), text.size());
      const double degrees = std::stod(text.substr(from, to - from));
      // std::to_string keeps six decimals, so 89.99999999 and 90 both become 90.000000. A full 360
      // is written as 0, being the same direction.
      text.replace(from, to - from, std::to_string(degrees == 360 ? 0 : degrees));
    }
  return text;
}

// Equal lines are all kept, so a record that is there twice on one board and once on the other
// still shows.
Lines AllRecords() {
  Lines lines;
  const auto add = [&](Record* record) { lines.push_back(Described(record)); };
  ForEachPrimitive(add);
  ForEachComponent(add);
  ForEachPolygon(add);
  ForEachNet(add);
  ForEachNode(add);
  // Which end is which, and which of equal lines is where, says nothing.
  ForEachConnection([&](Connection* connection) {
    const bool isOpen = !IsConnectionRouted(connection);
    std::string a = Named(connection->NodeA), b = Named(connection->NodeB);
    // Ordered by name, so that a connection from U1 to U2 and one from U2 to U1 give the same
    // line.
    if (b < a) std::swap(a, b);
    // Whether it is hidden is told for open connections only; for routed ones it is not compared.
    lines.push_back((isOpen ? "open " : "routed ") + a + " to " + b +
                    (isOpen && !IsConnectionShown(connection) ? " hidden" : ""));
  });
  std::ranges::sort(lines);
  return lines;
}

// What the walks find in boxes of all sizes.
Lines AllPlaces() {
  Lines lines;
  // The fixed seed gives the same 60 boxes at each call, without which the lists of two boards
  // could not be compared. The numbers are used directly, as the library's distributions may
  // differ between platforms.
  std::mt19937 random(1);
  for (int i = 0; i < 60; ++i) {
    const auto place = [&](int most) { return Mil(int(random() % unsigned(most))); };
    // Sizes alternate: box 0 may be up to 900 mils both ways, box 1 is small, box 2 narrow and
    // perhaps tall, box 3 low and perhaps wide.
    const Length x = place(3000), y = place(3000), width = place(i % 3 ? 60 : 900), height = place(i % 2 ? 60 : 900);
    RegionIterator near;
    SetRegionIteratorRect(near, x, y, x + width, y + height, TopLayer, MultiLayer);
    // The number of the box goes in front, so a record found in the wrong box is a difference too.
    const auto add = [&](Record* record) { lines.push_back(std::to_string(i) + ' ' + Described(record)); };
    ForEachTrackInRegion(add, near);
    ForEachPadInRegion(add, near);
    ForEachViaInRegion(add, near);
    ForEachFillInRegion(add, near);
    ForEachArcInRegion(add, near);
    ForEachStringInRegion(add, near);
    ForEachComponentInRegion(add, near);
  }
  std::ranges::sort(lines);
  return lines;
}

// Returns an empty text when both lists are equal. Both must be sorted: with a, b, c in the file
// and a, c here it shows b against c, and b is what is lacking here. Where one list ends first,
// its side stays blank.
std::string FirstDifference(const Lines& expected, const Lines& found) {
  const auto [a, b] = std::ranges::mismatch(expected, found);
  if (a == expected.end() && b == found.end()) return {};
  return "in the file: " + (a == expected.end() ? "" : *a) + "\nhere:        " + (b == found.end() ? "" : *b);
}

// Files hold no selection.
class WithoutSelection {
 public:
  // Keeps pointers to what is selected and selects it again at the end of the scope, so none of
  // these records may be deleted in between.
  WithoutSelection() {
    const auto keep = [this](PrimitiveHeader* primitive) {
      if (IsPrimitiveSelected(primitive)) selected_.push_back(primitive);
    };
    ForEachPrimitive(keep);
    ForEachComponent(keep);
    ForEachPolygon(keep);
    DeselectAll();
  }
  ~WithoutSelection() { std::ranges::for_each(selected_, SelectPrimitive); }

 private:
  std::vector<PrimitiveHeader*> selected_;
};

// Six chips of three pins in two rows. The outer pins are ground, the middle ones signals, so
// signals[n] belongs to chip U(n+1). S1 and S3 get tracks while S2 gets none, which leaves an open
// connection to compare.
struct WholeBoard : Editing {
  void SetUp() override {
    Editing::SetUp();
    Options->LiveClearanceCheck = true;
    Options->ConfirmDelete = false;
    ZoomToArea(0, 0, Mil(3200), Mil(2400));
    ShowLayer(3);  // or commands ask about what is hidden
    std::vector<Pad*> ground, signals;
    for (int row = 0; row < 2; ++row)
      for (int column = 0; column < 3; ++column) {
        Component* const chip = PlaceComponent(Mil(250 + 400 * column), Mil(250 + 400 * row), 3);
        chip->Layer = TopLayer;
        int pin = 0;
        for (Pad* pad = chip->Pads; pad; pad = NextPad(pad)) (pin++ == 1 ? signals : ground).push_back(pad);
        TextString comment;
        comment.X = chip->X;
        comment.Y = chip->Y - Mil(100);
        comment.Text = "chip";
        comment.Layer = TopOverlayLayer;
        SetComponentComment(chip, NewString(comment));
        UpdateStringBox(chip->Comment);
        NameComponent(chip, "U" + std::to_string(3 * row + column + 1));
      }
    Net* const net = PlaceNet("GND", ground);
    PlaceNet("S1", {signals[0], signals[1]});
    PlaceNet("S2", {signals[3], signals[4]});
    Net* const third = PlaceNet("S3", {signals[2], signals[5]});
    BeginUndoGroup("Route");
    const auto lay = [&](const Pad* from, const Pad* to, int layer) {
      Track* const track = PlaceTrack(from->X, from->Y, to->X, to->Y, layer);
      SetNet(track, from->Net);
      RecordCreated(RecordKind::Track, track);
    };
    lay(signals[2], signals[5], 3);
    lay(signals[0], signals[1], BottomLayer);  // over a pin of the ground: an error
    // Lies on the track of S3, 150 mils along the 400 between the two rows.
    SetNet(PlaceVia(signals[2]->X, signals[2]->Y + Mil(150)), third);
    for (const int layer : {TopLayer, BottomLayer}) {
      Polygon* const outline = PlacePolygon({Mil(120), Mil(130), Mil(1430), Mil(890)}, layer, true);
      // Taken off the board again, so that its settings and net are in place before
      // AddPolygonRecorded puts it back and it is poured.
      RemovePolygon(outline);
      outline->HatchAsFills = layer == BottomLayer;
      outline->PourOverSameNet = outline->RemoveDeadCopper = true;
      SetNet(outline, net);
      AddPolygonRecorded(outline);
      ASSERT_TRUE(PourPolygon(outline));
    }
    CompleteUndoGroup();
    CheckAllClearances();
    ComputeBoardExtents();
    // Undo in the tests must not reach back into the building of the board.
    ClearUndoStack();
    const Lines all = AllRecords();
    const auto has = [&](std::string_view part) {
      return std::ranges::any_of(all, [=](const std::string& line) { return line.find(part) != line.npos; });
    };
    // Makes sure that the board has something of each sort; otherwise the comparisons could pass
    // with nothing to compare.
    for (const char* part : {"Status=32768", "open ", "routed ", "Fill", "Arc", "Via"}) EXPECT_TRUE(has(part)) << part;
  }

  void ExpectAsFromFile(const std::string& when) {
    SCOPED_TRACE(when);
    const std::string file = TestPath("whole.PCB");
    // Must come before the redraw and the lists, as the loaded board has no selection to show.
    const WithoutSelection selection;
    RedrawWholeView();
    const Lines records = AllRecords(), places = AllPlaces();
    const auto picture = Picture();
    ASSERT_TRUE(SaveBoardFile(file, SaveBinary));
    Board* const here = CurrentBoard;
    {
      const BoardScope scope(here);
      Board* const fresh = NewBoard();
      EXPECT_EQ(LoadBoardFile(file), Loaded);
      // Copies only the ViewSettings part of the board. With the same ViewRect and Window, both
      // pictures show the same area in the same way.
      static_cast<ViewSettings&>(*fresh) = *here;
      fresh->ViewRect = here->ViewRect;
      fresh->Window = here->Window;
      MarkBoardReady();
      // Works out from the loaded records alone what the edited board has kept up to date through
      // its commands, so the connections and error marks compared below are fresh ones.
      FollowAllCopper();
      CheckAllClearances();
      EXPECT_EQ(FirstDifference(AllRecords(), records), "");
      EXPECT_EQ(FirstDifference(AllPlaces(), places), "");
      // Paints over the same canvas, which is why the picture of the edited board was taken before
      // and is drawn anew at the end.
      PaintBoardPart(fresh, window->GetCanvas().Area());
      const auto painted = Picture();
      EXPECT_TRUE(painted == picture) << "another picture";
      FreeBoard(fresh);
    }
    RedrawWholeView();
  }

  // The command must make a single undo step, as one Undo has to bring the former board back.
  void Try(const std::string& what, int command) {
    const BoardImage before = TakeBoardImage();
    RunCommand(command, 0);
    const BoardImage after = TakeBoardImage();
    // An empty text means equal boards. A command without effect would let all that follows pass.
    EXPECT_NE(CompareBoards(before, after), "") << what << " did nothing";
    ExpectAsFromFile("after " + what);
    Undo();
    EXPECT_EQ(CompareBoards(before, TakeBoardImage()), "") << "after Undo of " << what;
    ExpectAsFromFile("after Undo of " + what);
    Redo();
    EXPECT_EQ(CompareBoards(after, TakeBoardImage()), "") << "after Redo of " << what;
    ExpectAsFromFile("after Redo of " + what);
    Undo();
  }
};

TEST_F(WholeBoard, IsWhatItsFileWouldBeWhateverIsDoneToIt) {
  ExpectAsFromFile("at first");
  StartCommand(34);
  Try("mirroring", 37);
  // Points and keys are given before the command that uses them, in the order in which it takes
  // them. These two move everything by 1280 and 1000 mils.
  Point(120, 130);
  Point(1400, 1130);
  Try("moving", 38);
  Point(120, 130);
  Key(KeySpace);
  Point(1400, 1130);
  Try("turning", 38);
  Options->RotationStep = 30;
  Point(120, 130);
  Key(KeySpace);
  Point(1400, 1130);
  Try("turning by 30 degrees", 38);
  Point(120, 130);
  // Not run through Try, which demands a change of the board. Both pastings below use what it
  // copies.
  RunCommand(29, 0);
  Point(1500, 1130);
  Try("pasting", 39);
  SetCurrentLayer(BottomLayer);
  Point(1500, 1130);
  Try("pasting on the other side", 40);
  Try("deleting", 36);
  ScriptDialog("CHANGE_TRACK", [](Dialog& dialog) {
    dialog.Click(501);  // more
    dialog.Click(402);  // all that match
    dialog.Choose(121, 4);
    dialog.Click(ButtonOk);
  });
  SetCurrentLayer(3);
  // With layer 3 current, the pointer is put between the two rows, where the track of S3 runs,
  // before command 60 starts.
  PostMove(*window, At(1150, 450));
  Settle();
  Try("moving all tracks to another layer", 60);
}

void TypeEscape() {
  InputEvent escape;
  escape.kind = InputEvent::KeyPress;
  escape.key = KeyEscape;
  WaitingInput().push_back(escape);
}

// What follows from a command lasts until it is stopped, or a second.
TEST_F(WholeBoard, WhatFollowsFromACommandMayBeStoppedWhichTakesAllOfItBack) {
  const ValueScope inTime(haste, std::int64_t{0});
  StartCommand(34);
  ForEachVia(DeselectPrimitive);  // nothing would follow if everything moved
  const auto follow = boardSlots.FollowStep;
  // Yes comes first and must leave the board as it was, so No begins from the same one.
  for (const int answer : {ButtonYes, ButtonNo}) {
    SCOPED_TRACE(answer);
    ScriptDialog("YES_NO", answer);
    boardSlots.FollowStep = [&](const StepChanges& step) {
      TypeEscape();  // means what comes next
      follow(step);
      const std::int64_t start = SteadyMilliseconds();
      bool late = false;
      while (!OperationAborted && SteadyMilliseconds() < start + 1000) {
        // Posted once, after 400 milliseconds. If the earlier Escape had ended the operation, the
        // loop would stop before this and late would stay false.
        if (SteadyMilliseconds() > start + 400 && !std::exchange(late, true)) PostKey(KeyEscape);
        PumpMessages();
      }
      EXPECT_TRUE(late);
      EXPECT_EQ(OperationAborted, answer == ButtonYes);
    };
    const BoardImage before = TakeBoardImage();
    const UndoGroup* const last = FirstWithChanges(GetUndoGroups());
    EXPECT_TRUE(StartCommand(37));
    Settle();
    // The step set above refers to variables of this loop and must not outlive them.
    boardSlots.FollowStep = follow;
    EXPECT_FALSE(OperationAborted);
    EXPECT_EQ(CompareBoards(before, TakeBoardImage()).empty(), answer == ButtonYes);
    // The same last group means that the stopped command left no undo step; after No there has to
    // be a new one.
    EXPECT_EQ(FirstWithChanges(GetUndoGroups()) == last, answer == ButtonYes);
    ExpectFreshPicture();
    ExpectAsFromFile("afterwards");
  }
}

TEST_F(WholeBoard, PastingMayBeStoppedAmidItsPieces) {
  StartCommand(34);
  Point(120, 130);
  RunCommand(29, 0);
  const BoardImage before = TakeBoardImage();
  const UndoGroup* const last = FirstWithChanges(GetUndoGroups());
  ScriptDialog("YES_NO", ButtonYes);
  const ValueScope hurry(haste, std::int64_t{1000});
  int pieces = 0;
  // Runs whenever messages are handled during the command. From the 50th turn on it types Escape
  // each time until the pasting ends.
  const int timer = StartTimer(0, [&] {
    if (GetStatusMessage() == "Paste" && ++pieces >= 50) TypeEscape();  // a repaint may take one for itself
  });
  Point(1500, 1130);
  RunCommand(39, 0);
  StopTimer(timer);
  // Shows that the pasting was under way when it was stopped, not finished before the key came.
  EXPECT_GE(pieces, 50);
  EXPECT_EQ(CompareBoards(before, TakeBoardImage()), "");
  EXPECT_EQ(FirstWithChanges(GetUndoGroups()), last);
  ExpectFreshPicture();
}

}  // namespace
}  // namespace kdx
