// waits.cpp: how long a person waits.
#include "support/waits.h"

#include <algorithm>
#include <ctime>

#include "platform/event_loop.h"
#include "support/measure.h"

namespace kdx {

namespace {

// Times acts by two clocks: processor time of the whole process for their cost, and time of the
// calling thread for the longest gap between two calls of a timer. Take appends one entry,
// KeepShorter merges a repeated series into the first, and Report judges the series of two board
// sizes. Entries are matched by position alone, so every series has to take the same acts in the
// same order.
double ProcessorTime() { return double(std::clock()) / CLOCKS_PER_SEC; }

// What other threads do meanwhile keeps nobody waiting.
double OwnTime() {
  timespec time{};
  clock_gettime(CLOCK_THREAD_CPUTIME_ID, &time);
  return double(time.tv_sec) + 1e-9 * double(time.tv_nsec);
}

// Lets the program hear the clock in place of a person, and notes how long it did not.
double LongestSilence(FunctionRef<void()> work) {
  double longest = 0, last = OwnTime();
  const auto note = [&] {
    const double now = OwnTime();
    longest = std::max(longest, now - last);
    last = now;
  };
  const int timer = StartTimer(0, note);
  work();
  // Counts the stretch since the last tick. Without it, work that never lets the timer run would
  // seem to have no silence at all.
  note();
  StopTimer(timer);
  return longest;
}

}  // namespace

void Waits::Take(const char* what, double limit, FunctionRef<void()> work) {
  const double start = ProcessorTime();
  const double silence = LongestSilence(work);
  waits_.push_back({what, limit, ProcessorTime() - start, silence});
}

void Waits::KeepShorter(const Waits& again) {
  // So a series may start out empty and be merged from the first round on.
  if (waits_.empty()) waits_ = again.waits_;
  for (std::size_t i = 0; i < waits_.size(); ++i) {
    waits_[i].Seconds = std::min(waits_[i].Seconds, again.waits_[i].Seconds);
    waits_[i].Silence = std::min(waits_[i].Silence, again.waits_[i].Silence);
  }
}

bool Waits::Report(const Waits& once, const Waits& twice) {
  constexpr double tooShortToCompare = 0.02, longWork = 0.5;
  bool kept = true;
  for (std::size_t i = 0; i < once.waits_.size(); ++i) {
    const Wait &first = once.waits_[i], &second = twice.waits_[i];
    kept &= kdx::Report(first.What, first.Seconds, "s", first.Limit);
    // Very short times make poor ratios: 0.015 after 0.005 seconds would be 3 times and MISSED.
    if (second.Seconds > tooShortToCompare)
      kept &= kdx::Report("  twice the board", second.Seconds / first.Seconds, "times", 2.3);
    if (second.Seconds > longWork) kept &= kdx::Report("  hears nobody for", second.Silence, "s", 0.2);
  }
  return kept;
}

}  // namespace kdx
