// waits.h: how long a person waits for each of several acts, and how long the program hears nobody meanwhile.
#pragma once

#include <vector>

#include "common/function_ref.h"

namespace kdx {

class Waits {
 public:
  // In processor time; the limit is in seconds.
  void Take(const char* what, double limit, FunctionRef<void()> work);

  // The same acts were taken once more: the shorter times count, without the rest of the machine.
  void KeepShorter(const Waits& again);

  // Whether all limits are kept, and those for twice the board: what grows by more than 2.3 is MISSED, and so is what
  // takes over half a second and hears nobody for a fifth.
  static bool Report(const Waits& once, const Waits& twice);

 private:
  struct Wait {
    const char* What;
    double Limit;
    double Seconds, Silence;
  };
  std::vector<Wait> waits_;
};

}  // namespace kdx
