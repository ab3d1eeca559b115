// measure.h: how long something takes.
#pragma once

#include <algorithm>
#include <chrono>
#include <cstdio>

namespace kdx {

template <typename Work>
double SecondsOf(Work work) {
  const auto start = std::chrono::steady_clock::now();
  work();
  return std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count();
}

// The shortest of several runs: what the work costs without the rest of the machine.
template <typename Work>
double BestOf(int runs, Work work) {
  double best = SecondsOf(work);
  while (--runs > 0) best = std::min(best, SecondsOf(work));
  return best;
}

// A line of the report, with the limit that the figure must keep. Returns whether it does.
inline bool Report(const char* what, double value, const char* unit, double limit) {
  const bool isKept = value <= limit;
  std::printf("%-58s %10.4g %-6s limit %-8.4g %s\n", what, value, unit, limit, isKept ? "ok" : "MISSED");
  return isKept;
}

// The same for seconds, with what the work takes on twice the board.
inline bool ReportBoth(const char* what, double once, double twice, double limit) {
  const bool isKept = Report(what, once, "s", limit);
  return Report("  twice the board", twice / once, "times", 2.3) && isKept;
}

}  // namespace kdx
