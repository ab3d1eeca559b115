// real_boards.cpp: routes real boards, and tells what stays open, the vias, the length and the time.
// usage: bench_real_boards DIRECTORY [OUTPUT [JOB...]]     DIRECTORY holds NAME-open.pcb; the routed boards go to
// OUTPUT/NAME-GRID.pcb. A job is such a NAME-GRID; without any, all are routed.
#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <ctime>
#include <filesystem>
#include <string>
#include <vector>

#include "boarddb/board.h"
#include "boarddb/walks.h"
#include "common/units.h"
#include "files/board_files.h"
#include "files/text_board.h"
#include "geometry/distances.h"
#include "platform/event_loop.h"
#include "router/auto_route.h"
#include "support/routing_rules.h"

using namespace kdx;

namespace {

// Results jump with the grid: each board is routed on several.
struct Job {
  // Shared by all jobs of one board; together with "-open.pcb" it names the file to load.
  const char* name;
  RoutingRules rules;
  int open, vias;  // wanted at most
  // Upper limits as well: inches of track and seconds of processor time.
  double inches, seconds;

  // A grid of 12.5 makes "ecc83-pp-12.5". This name selects the job on the command line and names
  // its output file, so two jobs of one board must differ in their grid.
  std::string Name() const { return std::string(name) + "-" + FormatNumber(rules.grid); }
  static std::string FormatNumber(double value) {
    char text[16];
    // The comma lets snprintf fill the buffer first; the return then copies it into a std::string
    // before the buffer goes. %g writes 25 without decimals, and its longest result fits in 16
    // characters.
    return std::snprintf(text, sizeof text, "%g", value), text;
  }
};
// A limit above zero for open accepts connections left unrouted: the StickHub jobs allow from 4 to
// 16.
constexpr Job jobs[] = {
    {"ecc83-pp", {2, 10, 10, 50, 25}, 0, 0, 10, 0.5},
    {"ecc83-pp", {2, 10, 10, 50, 12.5}, 0, 0, 10, 0.5},
    {"pic_programmer", {2, 10, 10, 50, 25}, 0, 0, 78, 1},
    {"pic_programmer", {2, 10, 10, 50, 16}, 0, 0, 78, 2},
    {"complex_hierarchy", {2, 10, 10, 50, 25}, 0, 0, 54, 1},
    {"complex_hierarchy", {2, 10, 10, 50, 20}, 0, 0, 54, 1},
    {"flat_hierarchy", {2, 10, 10, 50, 25}, 0, 0, 80, 1},
    {"flat_hierarchy", {2, 10, 10, 50, 20}, 0, 0, 80, 1},
    {"carte_test", {2, 10, 10, 50, 25}, 0, 8, 112, 2},
    {"interf_u", {2, 10, 10, 50, 25}, 0, 38, 189, 5},
    {"interf_u", {2, 10, 10, 50, 20}, 1, 88, 234, 8},
    {"interf_u", {2, 10, 10, 50, 16}, 0, 81, 213, 5},
    {"StickHub", {2, 6, 6, 24, 12}, 8, 50, 45, 8},
    {"StickHub", {2, 6, 6, 24, 10}, 16, 50, 45, 16},
    {"StickHub", {2, 6, 6, 24, 8}, 4, 50, 45, 8},
    {"kit-dev-coldfire-xilinx_5213", {2, 8, 8, 40, 20}, 20, 330, 440, 60},
    {"kit-dev-coldfire-xilinx_5213", {2, 8, 8, 40, 16}, 8, 330, 440, 40},
    {"video", {4, 8, 7.8, 40, 25}, 25, 620, 1500, 120},
};

bool Measure(const Job& job, const std::string& directory, const std::string& output) {
  const std::string name = directory + "/" + job.name + "-open.pcb";
  // The comma operator prints and then yields false, so a missing board fails its job instead of
  // being passed over.
  if (!std::filesystem::exists(name)) return std::printf("%s is missing\n", name.c_str()), false;
  Board* board = NewBoard();
  bool hasBoardRecord = false;
  if (LoadBoardFile(name, hasBoardRecord) == LoadFailed) return false;
  // Set after the load and right before the clock starts, so that the job's rules are the last
  // ones set before routing.
  ApplyRoutingRules(job.rules);
  const std::clock_t start = std::clock();
  AutoRouteAll();
  const double seconds = double(std::clock() - start) / CLOCKS_PER_SEC;  // of the processor: the machine may be busy
  const int open = CountOpenConnections();
  int vias = 0;
  double inches = 0;
  ForEachVia([&](Via*) { ++vias; });
  ForEachTrack([&](Track* track) {
    // Tracks placed by the user are left out of the length; the vias above are all counted,
    // whoever placed them.
    if (!track->UserPlaced) inches += Distance(track->X1, track->Y1, track->X2, track->Y2) / Mil(1000);
  });
  std::printf("%-34s open %4d  vias %4d  inches %7.1f  seconds %6.1f\n", job.Name().c_str(), open, vias, inches,
              seconds);
  // Reaching a limit exactly still passes, but all four must hold.
  const bool kept = open <= job.open && vias <= job.vias && inches <= job.inches && seconds <= job.seconds;
  std::fflush(stdout);
  // Written even when a limit was missed, so the result can be looked at. It comes after the clock
  // was read and before the board is freed.
  if (!output.empty()) WriteTextBoardFile(output + "/" + job.Name() + ".pcb");
  FreeBoard(board);
  return kept;
}

}  // namespace

int main(int argc, char** argv) {
  StartApplication(argc, argv);
  // Status 2 means a missing directory, 1 a job that failed.
  if (argc < 2) return 2;
  // With the directory alone argc is 2, and argv + 3 would lie beyond the end; min makes the range
  // empty, which selects all jobs. Job names start at argv[3].
  const std::vector<std::string> wanted(argv + std::min(argc, 3), argv + argc);
  bool kept = true;
  for (const Job& job : jobs)
    if (wanted.empty() || std::find(wanted.begin(), wanted.end(), job.Name()) != wanted.end())
      kept &= Measure(job, argv[1], argc > 2 ? argv[2] : "");
  return kept ? 0 : 1;
}
