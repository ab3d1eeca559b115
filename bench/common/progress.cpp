// progress.cpp: what a step of long work costs.
#include "common/progress.h"

#include "support/measure.h"

int main() {
  using namespace kdx;
  constexpr int steps = 10'000'000;
  const ProgressPhase phase("measuring", steps);
  const auto work = [] {
    for (int i = 0; i < steps; ++i) StepProgress();
  };
  return Report("progress step", 1e9 * SecondsOf(work) / steps, "ns", 100) ? 0 : 1;
}
