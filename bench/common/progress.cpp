// progress.cpp: what a step of long work costs.
#include "common/progress.h"

#include <chrono>
#include <cstdio>

int main() {
  using namespace kdx;
  constexpr int steps = 10'000'000;
  const ProgressPhase phase("measuring", steps);
  const auto start = std::chrono::steady_clock::now();
  for (int i = 0; i < steps; ++i) StepProgress();
  const std::chrono::duration<double, std::nano> time = std::chrono::steady_clock::now() - start;
  std::printf("progress step: %.1f ns\n", time.count() / steps);
}
