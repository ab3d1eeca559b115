// real_boards.cpp: routes real boards, and tells what stays open, the vias, the length and the time.
// usage: bench_real_boards DIRECTORY [OUTPUT]     DIRECTORY holds NAME-open.pcb; the routed boards go to
// OUTPUT/NAME.pcb
#include <cstdio>
#include <cstdlib>
#include <ctime>
#include <filesystem>
#include <string>

#include "boarddb/board.h"
#include "boarddb/connection.h"
#include "boarddb/net.h"
#include "boarddb/settings.h"
#include "boarddb/walks.h"
#include "common/units.h"
#include "files/board_files.h"
#include "files/text_board.h"
#include "geometry/distances.h"
#include "platform/event_loop.h"
#include "router/auto_route.h"
#include "support/measure.h"

using namespace kdx;

namespace {

struct Job {
  const char* name;
  double track, clearance, via, grid;  // mil
  int open, vias;                      // wanted at most
  double inches, seconds;
};
constexpr Job jobs[] = {
    {"ecc83-pp", 10, 10, 50, 25, 0, 2, 11, 0.5},
    {"pic_programmer", 10, 10, 50, 25, 0, 8, 86, 1},
    {"interf_u", 10, 10, 50, 25, 0, 60, 200, 5},
    {"kit-dev-coldfire-xilinx_5213", 8, 7.8, 40, 16, 15, 400, 500, 60},
};

void ApplyRules(const Job& job) {
  RouterSettings& router = GetRouterSettings();
  router.TrackWidth = Mil(job.track);
  router.ViaSize = Mil(job.via);
  router.ViaHole = Mil(job.via) / 2;
  router.RouteGrid = Mil(job.grid);
  router.PassMaze = router.PassSmoothing = true;
  router.PassMemory = false;
  router.LogFileName.clear();
  router.ResultsFileName.clear();
  DesignRuleSettings& rules = GetDesignRuleSettings();
  rules.ArcClearance = rules.FillClearance = rules.PadClearance = rules.TrackClearance = rules.TextClearance =
      rules.ViaClearance = Mil(job.clearance / 2);
  ForEachNet([](Net* net) {
    SetNetTrackWidth(net, 0);
    SetNetViaSize(net, 0);
  });
}

bool Measure(const Job& job, const std::string& directory, const std::string& output) {
  const std::string name = directory + "/" + job.name + "-open.pcb";
  if (!std::filesystem::exists(name)) return std::printf("%s is missing\n", name.c_str()), false;
  Board* board = NewBoard();
  bool hasBoardRecord = false;
  if (LoadBoardFile(name, hasBoardRecord) == LoadFailed) return false;
  ApplyRules(job);
  const std::clock_t start = std::clock();
  AutoRouteAll();
  const double seconds = double(std::clock() - start) / CLOCKS_PER_SEC;  // of the processor: the machine may be busy
  int open = 0, vias = 0;
  double inches = 0;
  ForEachConnection([&](Connection* connection) { open += !IsConnectionRouted(connection); });
  ForEachVia([&](Via*) { ++vias; });
  ForEachTrack([&](Track* track) {
    if (!track->UserPlaced) inches += Distance(track->X1, track->Y1, track->X2, track->Y2) / Mil(1000);
  });
  std::printf("%s\n", job.name);
  bool kept = Report("  open connections", open, "", job.open);
  kept &= Report("  vias", vias, "", job.vias);
  kept &= Report("  length", inches, "in", job.inches);
  kept &= Report("  time", seconds, "s", job.seconds);
  std::fflush(stdout);
  if (!output.empty()) WriteTextBoardFile(output + "/" + job.name + ".pcb");
  FreeBoard(board);
  return kept;
}

}  // namespace

int main(int argc, char** argv) {
  StartApplication(argc, argv);
  if (argc < 2) return 2;
  bool kept = true;
  for (const Job& job : jobs) kept &= Measure(job, argv[1], argc > 2 ? argv[2] : "");
  return kept ? 0 : 1;
}
