// drill_and_reports.cpp: drill files and reports of a large board.
// With the names of boards: writes theirs into the present directory, to be looked at with other programs.
#include <string>

#include "boarddb/board.h"
#include "common/file_names.h"
#include "files/board_files.h"
#include "output/drill_files.h"
#include "output/reports.h"
#include "support/bench_board.h"
#include "support/measure.h"

using namespace kdx;

namespace {

// The first of each pair becomes the file extension. WriteAll and Measure both go through this
// table, so a new entry is written and timed without further changes.
const std::pair<const char*, void (*)(ReportFile&)> reports[] = {
    {"BOM", WriteBomBody}, {"PIK", WritePickAndPlaceBody}, {"STA", WriteSpecificationBody}, {"NTS", WriteNetsBody}};

// The report writes through the text file, so the file is created before the body runs and closed
// after it.
void WriteReport(const std::string& name, void (*body)(ReportFile&)) {
  TextFile file(TextEncoding::Utf8);
  file.Create(name);
  ReportFile report(file, false);
  body(report);
  file.Close();
}

void WriteAll(const std::string& boardFile) {
  Board* board = NewBoard();
  SetBoardFileName(boardFile);
  LoadBoardFile(boardFile);
  // The directory is left out, which brings the results into the present one.
  const std::string base = SplitFileName(boardFile).baseName;
  WriteDrillFiles(base + ".DRR");
  for (const auto& [extension, body] : reports) WriteReport(base + "." + extension, body);
  FreeBoard(board);
}

struct Figures {
  // report starts at 0 because it is raised to the slowest of all reports; drill is simply set.
  double drill, report = 0;
};
Figures Measure(double scale) {
  Board* board = MakeBenchBoard(scale);
  Figures figures;
  figures.drill = BestOf(3, [] { WriteDrillFiles("/tmp/kdx-bench.DRR"); });
  // All reports write to the same name, one over the other. Each counts with its best of three
  // runs, and the highest of these is kept. The lambda copies body under its own name to capture
  // it from the binding.
  for (const auto& [extension, body] : reports)
    figures.report = std::max(figures.report, BestOf(3, [body = body] { WriteReport("/tmp/kdx-bench.REP", body); }));
  FreeBoard(board);
  return figures;
}

}  // namespace

int main(int argc, char** argv) {
  for (int i = 1; i < argc; ++i) WriteAll(argv[i]);
  if (argc > 1) return 0;
  const Figures one = Measure(1), two = Measure(2);
  bool kept = Report("Drill files", one.drill, "s", 0.05);
  kept &= Report("The slowest report", one.report, "s", 0.2);
  kept &= Report("Drill files, twice the board", two.drill / one.drill, "times", 2.3);
  // The slowest report need not be the same one at both sizes.
  kept &= Report("The slowest report, twice the board", two.report / one.report, "times", 2.3);
  return kept ? 0 : 1;
}
