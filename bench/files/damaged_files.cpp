// damaged_files.cpp: opens thousands of damaged copies of a board file of any program, a library (.lib), pad types
// (.pad), a drawing (.dxf), a netlist (.net), a film (.gtl) or a defaults file (.ini); netlist changes (.eco) and
// routes
// (.rte) for the board beside them. With a COUNT of 0 the file is cut off at each of its bytes instead. To be built
// with the sanitizers:
//   cmake -B build/damaged -DKDX_SANITIZE=ON -DKDX_BENCH=ON && cmake --build build/damaged --target bench_damaged_files
//   build/damaged/bench/bench_damaged_files FILE COUNT [FIRST]
#include <sys/resource.h>
#include <sys/time.h>
#include <unistd.h>

#include <array>
#include <cstdlib>
#include <iterator>
#include <random>
#include <string>

#include "app/defaults_file.h"
#include "app/main_frame.h"
#include "app/standard_files.h"
#include "boarddb/constructors.h"
#include "boarddb/extents.h"
#include "boarddb/open_boards.h"
#include "boarddb/statistics.h"
#include "boarddb/undo.h"
#include "boarddb/walks.h"
#include "common/file_names.h"
#include "common/info_lists.h"
#include "common/options.h"
#include "common/progress.h"
#include "common/strings.h"
#include "exchange/dxf_export.h"
#include "exchange/dxf_import.h"
#include "exchange/foreign_boards.h"
#include "exchange/hyperlynx_export.h"
#include "files/binary_board.h"
#include "files/board_files.h"
#include "files/libraries.h"
#include "files/library_conversion.h"
#include "files/pad_types.h"
#include "files/text_board.h"
#include "netlist/eco_run.h"
#include "netlist/netlist_file.h"
#include "netlist/netlist_load.h"
#include "output/gerber_import.h"
#include "platform/code_page.h"
#include "platform/dialog.h"
#include "platform/event_loop.h"
#include "platform/files.h"
#include "platform/io_result.h"
#include "shaperouter/route_import.h"
#include "support/measure.h"

using namespace kdx;

namespace {

using Random = std::mt19937;

void DamageOnce(std::string& bytes, Random& random) {
  if (bytes.empty()) return;
  static const std::string values[] = {"0",  "-1",         "2147483647", "-2147483648", "99999999999", "255", "256",
                                       "35", "1e308",      "nan",        "-0.001",      "65536",       "",    "ENDCOMP",
                                       "(",  "\r\nNETDEF", "6",          "16001",       "\r\nCOMP\r\n"};
  const size_t at = random() % bytes.size(), length = 1 + random() % std::min<size_t>(400, bytes.size());
  switch (random() % 9) {
    case 0:  // one byte
      bytes[at] = static_cast<char>(random());
      break;
    case 1:  // one bit
      bytes[at] = static_cast<char>(bytes[at] ^ 1 << random() % 8);
      break;
    case 2:  // a piece is missing
      bytes.erase(at, length);
      break;
    case 3:  // a piece stands twice, or elsewhere
      bytes.insert(random() % bytes.size(), bytes.substr(at, length));
      break;
    case 4:  // cut off
      if (random() % 4 == 0) bytes.resize(at);
      break;
    case 5:  // a word that carries structure in binary files
      bytes[std::min(at | 1, bytes.size() - 1)] = static_cast<char>(0xA0 + random() % 4);
      break;
    default: {  // another value
      const size_t start = bytes.find_first_of(" \n", at);
      if (start == std::string::npos) break;
      const size_t end = std::min(bytes.find_first_of(" \r\n", start + 1), bytes.size());
      bytes.replace(start + 1, end - start - 1, values[random() % std::size(values)]);
    }
  }
}

int changedBySaving = 0;

// Whether a board that was saved comes back as it was seen.
bool ComesBack(const std::string& saved) {
  const std::string before = ReadWholeFile(saved).value_or("");
  Board* const seen = CurrentBoard;
  Board* const board = NewBoard();
  SetBoardFileName(saved);
  const bool isWhole = LoadBoardFile(saved) != LoadFailed && WriteTextBoardFile(saved);
  FreeBoard(board);
  CurrentBoard = seen;
  return isWhole && ReadWholeFile(saved) == before;
}

// What the program does next with a board that it has opened.
void Use(const std::string& copy) {
  ComputeBoardExtents();
  RegionIterator region;
  SetRegionIteratorRect(region, 0, 0, maxCoordinate, maxCoordinate, 1, layerCount);
  ForEachTrackInRegion([](Track*) {}, region);
  ForEachPadInRegion([](Pad*) {}, region);
  if (!WriteTextBoardFile(copy)) std::printf("not written\n");
  std::string bytes;
  EncodeBinaryBoard(bytes);
  WriteDxfFile(copy + ".export");
  WriteHyperLynxFile(copy + ".export");
}

LoadResult UseBoard(const std::string& path) {
  for (const char* layers : {"PADS_LAYERS", "PDIF_LAYERS"}) ScriptDialog(layers, ButtonOk);  // of other programs
  static int turn = 0;
  ScriptDialog("YES_NO", ++turn % 2 ? ButtonYes : ButtonNo);
  const LoadResult result = LoadBoardFile(path);
  if (result != LoadFailed) Use(path + ".copy");
  if (result == Loaded || result == LoadedAndRepaired) changedBySaving += !ComesBack(path + ".copy");
  return result;
}

// Takes every pattern, places it, and puts the board back as a new one.
LoadResult UseLibrary(const std::string& path) {
  const OldLibraryFormat format = OldFormatOf(ReadWholeFile(path).value_or(""));
  if (format == OldLibraryFormat::Format10) ConvertLibraryFormat10(path, path);
  if (format == OldLibraryFormat::Pcb4) ConvertPcb4Library(path, path);
  ComponentLibrary* library = OpenLibrary(path);
  if (!library) return LoadFailed;
  LoadResult result = Loaded;
  ListLibraryPatterns(library);
  for (int i = 1; i <= GetInfoLineCount(); ++i) {
    if (std::optional<PatternLists> pattern = ReadPatternFromLibrary(library, GetInfoLine(i)))
      AddToBoard(std::move(*pattern), maxCoordinate / 2, maxCoordinate / 2);
    else
      result = LoadedAndRepaired;  // without this one
  }
  Use(path + ".copy");
  SaveBoardAsLibraryPattern(library, "NEW");
  CloseLibrary(library);
  return result;
}

LoadResult UseDrawing(const std::string& path) {
  BeginUndoGroup("Import DXF");
  if (!ReadDxfFile(path)) return LoadFailed;
  Use(path + ".copy");
  changedBySaving += !ComesBack(path + ".copy");
  Undo();
  return Loaded;
}

LoadResult UsePadTypes(const std::string& path) {
  PadTypeTable.clear();
  LoadPadTypeFile(path);
  if (PadTypeTable.empty()) return LoadFailed;
  return SavePadTypeFile(path) ? Loaded : LoadFailed;
}

LoadResult UseNetlist(const std::string& path) {
  const std::optional<NetlistFile> netlist = LoadNetlistFile(path);
  if (!netlist) return LoadFailed;
  ReadNetlist(*netlist);
  Use(path + ".copy");
  changedBySaving += !ComesBack(path + ".copy");
  return Loaded;
}

std::array<int, 6> CountAll() {
  CountBoardStatistics();
  const BoardStatistics& s = boardStatistics;
  return {s.Tracks, s.Arcs, s.Vias, s.Components, s.Connections, s.RoutedConnections};
}

// What changes a board in steps of the history, and whether these can be undone.
LoadResult UseSteps(FunctionRef<bool()> change) {
  const std::array<int, 6> before = CountAll();
  const bool isDone = change();
  CompleteUndoGroup();
  while (!IsUndoStackEmpty()) Undo();
  if (CountAll() != before) std::printf("not undone\n");
  return isDone ? Loaded : LoadFailed;
}

LoadResult UseFilm(const std::string& path) {
  return UseSteps([&] {
    BeginUndoGroup("Import");
    ReadGerberFile(path, TopLayer);
    return CountAll() != std::array<int, 6>();
  });
}

std::string boardBeside;

LoadResult OnBoardBeside(FunctionRef<bool()> change) {
  if (LoadBoardFile(boardBeside) == LoadFailed) return LoadFailed;
  return UseSteps(change);
}
LoadResult UseChanges(const std::string& path) {
  return OnBoardBeside([&] { return RunEcoFile(path); });
}
LoadResult UseRoutes(const std::string& path) {
  return OnBoardBeside([&] { return ReadRouteFile(path) <= RouteImport::Unmatched; });
}

// Starts with it, shows the boards that it lists, and starts again with what was kept.
LoadResult UseDefaults(const std::string& path) {
  const std::string name = GetIniFileName();
  WriteWholeFile(name, ReadWholeFile(path).value_or(""));
  std::string kept[2];
  for (std::string& text : kept) {
    CurrentBoard = nullptr;
    OpenLibraries.clear();
    OpenMainFrame();
    ReadDefaultsFile();
    RepaintWindows();
    WriteDefaultsFile();
    text = ReadWholeFile(name).value_or("");
  }
  changedBySaving += kept[0] != kept[1];
  CurrentBoard = nullptr;
  return Loaded;
}

}  // namespace

// The font library keeps what it has read until the process ends.
extern "C" const char* __lsan_default_suppressions() { return "leak:libfontconfig\n"; }

int main(int argc, char** argv) {
  if (argc < 3) return 2;
  StartApplication(argc, argv);
  const std::string original = ReadWholeFile(argv[1]).value_or("");
  const std::string extension = UpperCase(SplitFileName(argv[1]).extension);
  const auto use = extension == ".LIB"   ? UseLibrary
                   : extension == ".PAD" ? UsePadTypes
                   : extension == ".DXF" ? UseDrawing
                   : extension == ".INI" ? UseDefaults
                   : extension == ".NET" ? UseNetlist
                   : extension == ".GTL" ? UseFilm
                   : extension == ".ECO" ? UseChanges
                   : extension == ".RTE" ? UseRoutes
                                         : UseBoard;
  if (extension == ".INI") setenv("XDG_CONFIG_HOME", (RuntimeDirectory() + "damaged").c_str(), 1);
  if (extension == ".NET" || extension == ".ECO") OpenStandardFiles();
  boardBeside = ChangeFileExtension(argv[1], "pcb");
  const std::string path = RuntimeDirectory() + "damaged" + std::to_string(getpid()) + ".pcb", copy = path + ".copy";
  const bool isCutOnly = std::atoi(argv[2]) == 0;
  const unsigned count = isCutOnly ? original.size() : std::atoi(argv[2]), first = argc > 3 ? std::atoi(argv[3]) : 0;
  const itimerval mostTime{{}, {30, 0}};  // of the processor, for one copy: the program ends then
  int messages = 0, results[4] = {};
  double longest = 0;
  whenScriptFails = [&](const std::string&) { ++messages; };  // dialogs close at once
  Options->AsciiEditorName.clear();
  RegisterForeignBoards();
  for (unsigned seed = first; seed < first + count; ++seed) {
    Random random(seed);
    std::string bytes = original;
    if (isCutOnly) bytes.resize(std::min<size_t>(seed, bytes.size()));
    for (int i = isCutOnly ? 0 : 1 + random() % 4; i > 0; --i) DamageOnce(bytes, random);
    WriteWholeFile(path, bytes);
    Board* board = NewBoard();
    SetBoardFileName(path);
    std::printf("\r%u ", seed);  // the last one named is the one that failed
    std::fflush(stdout);
    setitimer(ITIMER_PROF, &mostTime, nullptr);
    const double seconds = SecondsOf([&] { ++results[use(path)]; });
    longest = std::max(longest, seconds);
    OperationAborted = false;
    TakeIoResult();
    TakeUnusedScripts();
    FreeBoard(board);
  }
  const itimerval noLimit{};
  setitimer(ITIMER_PROF, &noLimit, nullptr);
  rusage usage{};
  getrusage(RUSAGE_SELF, &usage);
  std::printf(
      "\r%u copies: %d opened, %d repaired, %d with a damaged netlist, %d refused, %d changed by saving; %d messages, "
      "longest %.2f s, "
      "%ld MB\n",
      count, results[Loaded], results[LoadedAndRepaired], results[LoadedWithDamagedNetlist], results[LoadFailed],
      changedBySaving, messages, longest, usage.ru_maxrss / 1024);
  DeleteFileIfExists(path);
  DeleteFileIfExists(copy);
  DeleteFileIfExists(copy + ".export");
}
