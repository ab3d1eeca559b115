// interrupts.h: lets the user cut a long repaint short.
#pragma once

#include "common/progress.h"
#include "common/value_scope.h"
#include "platform/input.h"

namespace kdx {

// Called before every object that is painted; does nothing outside a repaint. Looks at the waiting input now and then:
// Escape and Space stop the repaint for good, a click or a zoom key until the program is idle again.
void CheckRedrawInterrupt();

// Lives as long as a repaint runs. The abort flag is clear meanwhile and has its old value again afterwards.
class RunningRepaint {
 public:
  RunningRepaint();

 private:
  HeldInput held_;
  AbortAside aside_;
  ValueScope<bool> painting_;
};

bool IsPaintingBoard();
bool WasRepaintPutOff();  // the last one was cut short and has to be finished later

// While it lives, repaints run to their end: for strips that scrolling uncovers.
struct UninterruptedRepaints : ValueScope<bool> {
  UninterruptedRepaints();
};

}  // namespace kdx
