// random_use_test.cpp: somebody who uses the whole program without any sense: any command, any key, any answer, and
// Escape at any moment. KDX_RANDOM_SECONDS makes it longer, KDX_RANDOM_BOARD takes another board.
#include <gtest/gtest.h>

#include <cstdlib>
#include <filesystem>
#include <regex>
#include <sstream>

#include "app/command_table.h"
#include "app/file_commands.h"
#include "boarddb/undo.h"
#include "common/file_names.h"
#include "files/board_check.h"
#include "files/board_files.h"
#include "files/text_board.h"
#include "platform/clock.h"
#include "platform/event_loop.h"
#include "platform/menu.h"
#include "support/board_image.h"
#include "support/extremes.h"
#include "support/random_answers.h"
#include "support/whole_program.h"
#include "view/view_transform.h"

namespace kdx {
namespace {

// Plays commands and input at random on copies of a board, to find crashes, damaged boards and an
// Undo that does not lead back. RunCommands draws a command, TakeBoard sees to it that a board is
// open, and RunAtRandom runs the command while a timer feeds it clicks, keys and finally Escape.
// Afterwards the test checks what is left. The Undo test has a loop of its own, because it needs
// pictures of the board before and after. Settings come from the environment, and those for
// numbers must begin with digits, since the conversions throw otherwise.
std::string Setting(const char* name, const std::string& otherwise) {
  const char* const value = std::getenv(name);
  return value ? value : otherwise;
}

// Numbers that the loops pass over, because these commands would end the run.
constexpr int leaveTheProgram[] = {109, 112, 113, 283, 301, 305};

struct RandomUse : WholeProgram, RandomAnswers {
  const std::string original = Setting("KDX_RANDOM_BOARD", examplePath);
  int edges = 0;      // so many in a hundred values of the board lie at the edge of what files may say
  bool aims = false;  // at what is on the board, more often than not

  // The seed is 1 unless set, so the random numbers repeat from run to run; the time limits still
  // decide how far a run gets.
  RandomUse() : RandomAnswers(unsigned(std::stoul(Setting("KDX_RANDOM_SEED", "1")))) {}
  void SetUp() override {
    WholeProgram::SetUp();
    AnswerAnything();
  }

  // Needs at least one open window. Below(n) gives 0 to n - 1, so the seven cases are complete.
  void ActOnWindows() {
    BoardWindow& some = *BoardWindow::All()[size_t(Below(int(BoardWindow::All().size())))];
    switch (Below(7)) {
      case 0: return some.Activate();
      case 1: return some.SetPlace({.state = WindowPlace::Minimised});
      case 2: return some.SetPlace({.state = WindowPlace::Maximised});
      case 3: return some.SetPlace({Below(300), Below(300), 200 + Below(800), 150 + Below(600)});
      // Places begin at 0 to 299, with widths of 200 to 999 and heights of 150 to 749.
      case 4: return PostWheel(some, Below(9) - 4);
      case 5: return TileBoardWindows();
      case 6: return some.Close();
    }
  }

  Pixel SomePixel() {
    const Canvas& canvas = window->GetCanvas();
    std::vector<WorldPoint> places;
    if (aims && Chance(75)) {
      ForEachTrack([&](Track* track) {
        // Halves before adding: on a board at the edge of the legal range, the sum of two
        // coordinates could overflow.
        places.push_back({track->X1 / 2 + track->X2 / 2, track->Y1 / 2 + track->Y2 / 2});
      });
      ForEachOwnedPad([&](Pad* pad) { places.push_back({pad->X, pad->Y}); });
      ForEachVia([&](Via* via) { places.push_back({via->X, via->Y}); });
      ForEachComponent([&](Component* part) {
        places.push_back({part->BoxX1 / 2 + part->BoxX2 / 2, part->BoxY1 / 2 + part->BoxY2 / 2});
      });
    }
    // Without places to aim at, Below must not be asked for a number below zero, so an empty point
    // stands in and is ignored below.
    const WorldPoint place = places.empty() ? WorldPoint() : places[size_t(Below(int(places.size())))];
    const Pixel at = WorldToScreenPoint(place.X, place.Y);
    const bool isSeen = at.x >= 0 && at.x < canvas.Width() && at.y >= 0 && at.y < canvas.Height();
    // A place outside the window cannot be clicked. Then, and when there was nothing to aim at,
    // any pixel of the canvas will do.
    return isSeen && !places.empty() ? at : Pixel{Below(canvas.Width()), Below(canvas.Height())};
  }

  void Act() {
    if (Chance(5)) return ActOnWindows();
    constexpr int keys[] = {KeySpace, KeyTab, KeyBackspace, KeyEnter, KeyUp, KeyLeft, KeyPageUp, KeyPageDown, 'X', 'Y',
                            'S',      'N',    'L',          'V',      'T',   'R',     'M',       'C',         'J', 'D'};
    const Pixel at = SomePixel();
    // Of a hundred acts, 5 went to the windows above; of the other 95, about 57 are clicks, 19
    // moves and 19 keys.
    if (Chance(60))
      PostClick(*window, at, Chance(8) ? InputEvent::Right : InputEvent::Left, Chance(10) ? Shift : Nothing);
    else if (Chance(50))
      PostMove(*window, at);
    else
      PostKey(keys[Below(std::size(keys))], Chance(15) ? Shift : Nothing);
  }

  void RunAtRandom(int command) {
    AnswerDialogs();
    // Up to eight acts, then Escape at every further tick until the command gives in.
    int acts = Below(9);
    // Four times in five a long command is interrupted within 300 milliseconds; otherwise it may
    // work for up to five seconds, so that some get to their end.
    const std::int64_t patience = SteadyMilliseconds() + Below(Chance(80) ? 300 : 5000);
    const int timer = StartTimer(1, [&] {
      // An act may have closed the window, and its pointer is then stale. The number can still be
      // looked up.
      if (!BoardWindow::Find(number_)) return;
      // Sends something just when the command waits and the queue is empty, so input does not pile
      // up and run on into the next command.
      if (IsCommandWaiting() && WaitingInput().empty())
        acts-- > 0 ? Act() : PostKey(KeyEscape);
      else if (SteadyMilliseconds() > patience && WaitingInput().empty())
        PostKey(KeyEscape);
    });
    StartCommand(command);
    Settle();
    // The timer refers to the locals above, so it has to stop before the method returns.
    StopTimer(timer);
    // Answers that this command did not need must not be given to the next one.
    TakeUnusedScripts();
  }

  // For so many seconds, unless the settings say otherwise.
  void RunCommands(const std::string& seconds, FunctionRef<void(int)> checkAfter) {
    const std::int64_t end = SteadyMilliseconds() + 1000 * std::stoll(Setting("KDX_RANDOM_SECONDS", seconds));
    // Stops at the first failure, so that what is reported belongs to the last command and later
    // ones do not cover it.
    for (int runs = 0; SteadyMilliseconds() < end && !HasFailure(); ++runs) {
      const int command = 1 + Below(lastCommand);
      if (std::ranges::find(leaveTheProgram, command) != std::end(leaveTheProgram)) continue;
      TakeBoard();
      Tell(runs, command);
      RunAtRandom(command);
      checkAfter(command);
    }
  }

  // In long runs, what the last one was.
  static void Tell(int run, int command) {
    if (!std::getenv("KDX_RANDOM_SECONDS")) return;
    std::printf("%d: %d %s\n", run, command, FindCommand(command)->name);
    // Flushed at once, so that the line is there even if the command brings the program down.
    std::fflush(stdout);
  }

  // Whatever a command leaves behind opens without a complaint.
  static void ReadRepairs(int command) {
    const std::string log = ChangeFileExtension(GetBoardFileName(), "VLD");
    std::istringstream lines(ReadBytes(log));
    // Removed after reading, so the next check does not find old complaints.
    std::filesystem::remove(log);
    // A line counts as a complaint when it has a colon and begins neither with "Data Int" nor with
    // a digit. The colon is looked for first, so the line has a first character to test.
    for (std::string line; std::getline(lines, line);)
      if (line.find(':') != std::string::npos && !line.starts_with("Data Int") && !std::isdigit(line[0]))
        ADD_FAILURE() << "after " << command << ' ' << FindCommand(command)->name << ": " << line;
  }

  // Loads the copy into a spare board, pushes some of its values to their edges, writes it back as
  // text and frees the board. The program then opens the file like any other.
  void WriteExtremeBoard(const std::string& path) {
    const BoardScope scope(CurrentBoard);
    Board* const board = NewBoard();
    EXPECT_EQ(LoadBoardFile(path), Loaded);
    MakeExtreme(random, edges);
    EXPECT_TRUE(WriteTextBoardFile(path));
    FreeBoard(board);
  }

  // Every command begins with a board that can be worked on.
  void TakeBoard() {
    // Begins afresh when more than four boards are open, and now and then anyway. Without their
    // marks the boards close unasked.
    if (OpenBoardList.size() > 4 || Chance(2)) {
      for (Board* board : OpenBoardList) board->Modified = false;
      StartCommand(108);
      Settle();
    }
    if (!CurrentBoard) {
      // Each copy has a number of its own, so the original is not written to and a board does not
      // meet the files of an earlier one.
      const std::string copy = TestPath("board" + std::to_string(boards_++) + ".pcb");
      std::filesystem::copy_file(original, copy, std::filesystem::copy_options::overwrite_existing);
      if (edges > 0) WriteExtremeBoard(copy);
      ASSERT_TRUE(OpenBoardFile(copy));
    }
    // Looked up again before each command, as the last one may have changed which board is
    // current.
    window = BoardWindow::Find(CurrentBoard->Window);
    number_ = window->GetNumber();
    Options->AsciiEditorName = Options->CsvEditorName = "";  // reports open no program
  }

 private:
  // The window by number, for the timer to ask whether it still exists, and the count of copies
  // made.
  int number_ = 0, boards_ = 0;
};

// Each value by itself is legal. KDX_RANDOM_EDGES: so many in a hundred are at their edges.
TEST_F(RandomUse, GoesOnWithAnyLegalBoard) {
  edges = std::stoi(Setting("KDX_RANDOM_EDGES", "5"));
  // Nothing is compared here: getting through without a crash or a failed check is the test.
  RunCommands("1", [](int) {});
}

TEST_F(RandomUse, LeavesEveryBoardSound) {
  RunCommands("3", [](int command) {
    // Goes over a copy, so that a change to the list of open boards cannot upset the loop. The
    // check works on the current board, hence the scope.
    for (Board* board : std::vector<Board*>(OpenBoardList)) {
      const BoardScope scope(board);
      if (CheckAndRepairBoard() != NothingRepaired) ReadRepairs(command);
    }
  });
}

// The board without its selection, its error marks, and which connections are shown: not all commands record these.
BoardImage TakeLastingImage() {
  static const std::regex status(" Status=[0-9]+"), flags("Flags=([0-9]+)");
  BoardImage image = TakeBoardImage();
  for (auto& [record, text] : image) {
    text = std::regex_replace(text, status, "");
    if (std::smatch found; std::regex_search(text, found, flags)) {
      // Keeps the two flags about routing and sets the other bits to zero, so that two pictures
      // differ only in what Undo has to restore.
      const int lasting = std::stoi(found[1]) & (RoutedFlag | RippedUpFlag);
      text.replace(size_t(found.position(1)), size_t(found.length(1)), std::to_string(lasting));
    }
  }
  return image;
}

// Steps with changes above `old`; -1 when the history was cleared since, or may have been.
int CountStepsSince(const UndoGroup* old) {
  int steps = 0;
  const UndoGroup* group = FirstWithChanges(GetUndoGroups());
  // Groups without changes are passed over, since they would add steps that alter nothing.
  for (; group && group != old; group = FirstWithChanges(group->Next)) ++steps;
  // Going from the newest group back, meeting old after three groups gives 3, and meeting it at
  // once gives 0. If old is not met, the history was cleared. With no old group, an empty history
  // proves nothing and gives -1 as well.
  return group == old && (old || steps > 0) ? steps : -1;
}

TEST_F(RandomUse, UndoLeadsBackToTheBoardThatWas) {
  // Parts of names, found anywhere in them: "oute" fits both Route and Unroute.
  const std::regex edits(
      "Place|Move|Delete|Change|Edit|oute|Add|Remove|Paste|Cut|Clear|Flip|Rotat|Align|Net|Break|"
      "Convert|Pour|Outline|Swap|Annot|Optim|Free|Space|Shove|Plane|Pin|SelectAll");
  // Most edits need something under the mouse; clicks on empty places would seldom leave a step to
  // undo.
  aims = true;
  const std::int64_t end = SteadyMilliseconds() + 1000 * std::stoll(Setting("KDX_RANDOM_SECONDS", "3"));
  while (SteadyMilliseconds() < end && !HasFailure()) {
    const int command = 1 + Below(lastCommand);
    const char* const name = FindCommand(command)->name;
    if (!std::regex_search(name, edits) || std::ranges::find(leaveTheProgram, command) != std::end(leaveTheProgram))
      continue;
    TakeBoard();
    const Board* const board = CurrentBoard;
    ClearRedoStack();
    // Marks where the history stood. It is compared by address later, so it is taken right before
    // the command.
    const UndoGroup* const old = FirstWithChanges(GetUndoGroups());
    const BoardImage before = TakeLastingImage();
    RunAtRandom(command);
    // If another board is current now, its history says nothing about this command, and the run is
    // skipped.
    const int steps = CurrentBoard == board ? CountStepsSince(old) : -1;
    if (steps < 0) continue;
    const BoardImage after = TakeLastingImage();
    // Goes back exactly as many steps as the command has added, so older edits stay out of the
    // comparison. The same number of Redo steps must then bring back the result of the command.
    for (int i = 0; i < steps; ++i) Undo();
    EXPECT_EQ(CompareBoards(before, TakeLastingImage()), "") << steps << " steps back after " << command << ' ' << name;
    for (int i = 0; i < steps; ++i) Redo();
    EXPECT_EQ(CompareBoards(after, TakeLastingImage()), "") << "after Redo of " << command << ' ' << name;
  }
}

}  // namespace
}  // namespace kdx
