// libraries.cpp: what a full component library costs.
#include "files/libraries.h"

#include <cstdlib>

#include "boarddb/board.h"
#include "boarddb/templates.h"
#include "common/info_lists.h"
#include "files/commands/library_browser.h"
#include "files/pattern_records.h"
#include "platform/dialog.h"
#include "platform/event_loop.h"
#include "support/bench_window.h"
#include "support/measure.h"

using namespace kdx;

namespace {

// Builds a library file of 2,000 patterns, then times opening it, listing it, loading its
// patterns, showing them in the browse dialog and rewriting one. The file must be written first,
// and the library must stay open for the steps after that. Patterns are stored and looked up by
// the names made here.
std::string NameOf(int pattern) { return "PATTERN" + std::to_string(pattern); }

// 2,000 patterns of 8 pads and 6 lines: as many as a library can address.
void WriteFullLibrary(const std::string& path) {
  LibraryImage library;
  // The writer is filled once, with 14 records, and the same body is then stored under each of the
  // names.
  PatternWriter writer{WorldPoint()};
  for (int i = 0; i < 8; ++i) {
    Pad pad = PadTemplate;
    pad.X = i * 1'000'000;
    pad.Name = std::to_string(i + 1);
    writer.Write(&pad);
  }
  for (int i = 1; i <= 6; ++i) {
    Track track = TrackTemplate;
    track.X2 = i * 1'000'000;
    writer.Write(&track);
  }
  for (int i = 1; i <= 2000; ++i)
    if (!library.Store(NameOf(i), writer.Count(), writer.Body())) std::exit(1);
  if (!WriteWholeFile(path, library.Bytes())) std::exit(1);
}

// How long the picture of the library manager takes to show another pattern.
double SecondsToShow() {
  constexpr int patternList = 102, expand = 501;
  double longest = 0;
  // The script is only laid down here; it is meant to run when the dialog opens below.
  ScriptDialog("LIBRARY_BROWSE", [&](Dialog& dialog) {
    dialog.Click(expand);
    RepaintWindows();
    // Tries 20 places, 0 to 1900. The best of three steadies each one, and the maximum keeps the
    // slowest place.
    for (int place = 0; place < 2000; place += 100)
      longest = std::max(longest, BestOf(3, [&] {
                           dialog.Choose(patternList, place);
                           RepaintWindows();
                         }));
    dialog.Click(ButtonCancel);
  });
  RunLibraryBrowseDialog();
  return longest;
}

}  // namespace

int main(int argc, char** argv) {
  OpenBenchWindow(argc, argv);
  const std::string path = RuntimeDirectory() + "bench.lib";
  WriteFullLibrary(path);
  const double open = BestOf(10, [&] {
    // Emptied in each run so that the file is opened anew. The last run leaves the library that
    // the pointer below refers to, so the list must not be cleared after that.
    OpenLibraries.clear();
    if (!OpenLibrary(path)) std::exit(1);
  });
  ComponentLibrary* library = &OpenLibraries.front();
  const double list = BestOf(10, [&] {
    if (!ListLibraryPatterns(library) || GetInfoLineCount() != 2000) std::exit(1);
  });
  Board* board = NewBoard();
  const double all = BestOf(5, [&] {
    for (int i = 1; i <= 2000; ++i)
      if (!LoadLibraryPattern(NameOf(i))) std::exit(1);
  });
  const double store = BestOf(5, [&] {
    // The new name equals the old one, so the library keeps its names and the step can be
    // repeated.
    if (!RenameLibraryPattern(library, NameOf(2000), NameOf(2000))) std::exit(1);
  });
  FreeBoard(board);
  const double show = SecondsToShow();
  DeleteFileIfExists(path);
  bool isKept = Report("open a full library of 2,000 patterns", open * 1e3, "ms", 100);
  isKept &= Report("one pattern out of it", all / 2000 * 1e3, "ms", 1);
  isKept &= Report("list its patterns, sorted", list * 1e3, "ms", 50);
  isKept &= Report("show another pattern in the library manager", show * 1e3, "ms", 20);
  isKept &= Report("change it and write it", store * 1e3, "ms", 200);
  return isKept ? 0 : 1;
}
