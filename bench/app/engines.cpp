// engines.cpp: the autorouter and both placers on 1,000 parts and on 2,000: how long they take, how long they hear
// nobody meanwhile, and how soon the program is idle after an Escape.
#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <filesystem>
#include <string>

#include "support/measure.h"
#include "support/person.h"
#include "support/waits.h"

using namespace kdx;

namespace {

struct Work {
  int Command;
  const char* What;
  bool IsPoured;
  double Limit;  // seconds of all processors together
};
constexpr Work works[] = {{277, "Route All", false, 3},
                          {277, "Route All, with the ground poured on both sides", true, 15},
                          {249, "Local Placement", false, 60},
                          {285, "Auto Place", false, 60}};
constexpr double longestAfterEscape = 2;

}  // namespace

int main(int argc, char** argv) {
  const std::filesystem::path scratch = StartProgram(argc, argv, "kdx-bench-engines");
  bool kept = true;
  for (const Work& work : works) {
    Waits waits[2];
    double afterEscape = 0;
    for (const int times : {1, 2}) {
      const std::filesystem::path place = scratch / (std::to_string(times) + (work.IsPoured ? "-poured" : ""));
      std::filesystem::create_directories(place);
      std::filesystem::current_path(place);
      if (!std::filesystem::exists("board.PCB")) MakeFiles(1000 * times, work.IsPoured);
      Person person;
      person.TakeFreshBoard();
      waits[times - 1].Take(work.What, work.Limit, [&] { person.Run(work.Command); });
      for (const double seconds : {0.1, 0.3, 1.0, 3.0}) {
        person.TakeFreshBoard();
        afterEscape = std::max(afterEscape, person.Run(work.Command, seconds));
      }
    }
    kept &= Waits::Report(waits[0], waits[1]);
    kept &= Report("  goes on after an Escape for", afterEscape, "s", longestAfterEscape);
  }
  std::filesystem::remove_all(scratch);
  std::fflush(stdout);
  std::_Exit(kept ? 0 : 1);  // windows are still open
}
