// netlist_files.cpp: netlists from copper and over routed copper, and the design-rule check of a whole board.
// With the names of text boards: what their netlists give on the boards without routes, and what the check finds.
#include <string>

#include "boarddb/board.h"
#include "boarddb/connection.h"
#include "boarddb/walks.h"
#include "common/file_names.h"
#include "files/board_files.h"
#include "netlist/design_rule_check.h"
#include "netlist/netlist_load.h"
#include "netlist/netlist_output.h"
#include "platform/files.h"
#include "support/bench_board.h"
#include "support/measure.h"

using namespace kdx;

namespace {

// The slash at the end is needed, because file names are appended as they are. main makes the
// directory before anything is written.
const std::string directory = "/tmp/kdx-bench-netlists/";

struct Figures {
  double generate, load, check;
};

Figures Measure(double scale) {
  Board* board = MakeBenchBoard(scale);
  // Keeps the ECO log out of what is timed.
  SetEcoLogging(false);
  Figures figures;
  std::vector<std::string> nodes;
  figures.generate = BestOf(3, [&] { GenerateNetlistFromCopper(directory + "copper.NET", nodes); });
  // The board is checked against a netlist of its own, and the loading below brings nets that it
  // already has over copper that is already routed.
  WriteNetlistFile(directory + "board.NET");
  const auto netlist = LoadNetlistFile(directory + "board.NET");
  // The netlist was parsed outside, so this times the check alone.
  figures.check = BestOf(3, [&] { CheckBoardAgainstNetlist(*netlist, nullptr); });
  // Includes parsing the file again. It comes last and only once, since reading a netlist works on
  // the board that the others measure.
  figures.load = SecondsOf([&] { ReadNetlist(*LoadNetlistFile(directory + "board.NET")); });
  FreeBoard(board);
  return figures;
}

int CountOpen() {
  int open = 0;
  // A connection without a route adds 1, a routed one 0.
  ForEachConnection([&](Connection* connection) { open += !IsConnectionRouted(connection); });
  return open;
}

// Judges a pair of files. The routed board yields a netlist and is checked against it; then the
// same netlist is loaded into the board without routes, in place of its own.
void JudgeBoard(const std::string& name) {
  Board* board = NewBoard();
  SetBoardFileName(name);
  LoadBoardFile(name);
  SetEcoLogging(false);
  WriteNetlistFile(directory + "real.NET");
  // Belongs to this function and not to the board, so it can still be read into the second board
  // after the first is freed.
  const auto netlist = LoadNetlistFile(directory + "real.NET");
  TextFile report(TextEncoding::Utf8);
  report.Create(directory + SplitFileName(name).baseName + ".DRC");
  CheckBoardAgainstNetlist(*netlist, &report);
  report.Close();
  int marked = 0;
  // The marks and the open connections are counted before the board is freed, though they are
  // printed at the very end.
  ForEachPrimitiveInError([&](PrimitiveHeader*) { ++marked; });
  const int open = CountOpen();
  FreeBoard(board);

  board = NewBoard();
  // Cuts the four characters of the extension: demo.pcb becomes demo-open.pcb in the same
  // directory. Both files have to exist in that form.
  const std::string unrouted = name.substr(0, name.size() - 4) + "-open.pcb";
  SetBoardFileName(unrouted);
  LoadBoardFile(unrouted);
  SetEcoLogging(false);
  // Empties the netlist that came with the file, so that what is counted afterwards comes from the
  // one loaded next.
  ClearNetlist();
  const NetlistLoadTally tally = ReadNetlist(*netlist);
  // CountOpen is called here on the second board, while open and marked are still those of the
  // first.
  std::printf("%-40s open %d, marked %d; loaded without routes: %d connections, %d parts, %zu equal designators\n",
              SplitFileName(name).baseName.c_str(), open, marked, CountOpen(), tally.ExistingComponents,
              tally.EqualDesignators.size());
  FreeBoard(board);
}

}  // namespace

int main(int argc, char** argv) {
  MakeDirectory(directory);
  for (int i = 1; i < argc; ++i) JudgeBoard(argv[i]);
  // With names nothing is timed, and the exit code does not depend on what was found.
  if (argc > 1) return 0;
  const Figures one = Measure(1), two = Measure(2);
  bool kept = Report("Netlist from copper", one.generate, "s", 0.2);
  kept &= Report("Checking the whole board against its netlist", one.check, "s", 0.4);
  kept &= Report("Loading a netlist over routed copper", one.load, "s", 0.3);
  kept &= Report("Netlist from copper, twice the board", two.generate / one.generate, "times", 2.3);
  kept &= Report("Checking, twice the board", two.check / one.check, "times", 2.3);
  kept &= Report("Loading, twice the board", two.load / one.load, "times", 2.3);
  return kept ? 0 : 1;
}
