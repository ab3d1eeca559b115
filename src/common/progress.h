// progress.h: long work: its percentage, the events let in meanwhile, and how the user stops it.
#pragma once

#include <string_view>

#include "common/value_scope.h"
#include "platform/input.h"

namespace kdx {

// Long work tests this after each step and returns when it is set, leaving the board whole.
// Cleared when an outermost command begins and ends.
extern bool OperationAborted;

// What long work does with each record that a walk finds: nothing more once it was stopped.
template <class Work>
auto UntilAborted(Work work) {
  return [work](auto* record) {
    if (!OperationAborted) work(record);
  };
}

// While it lives, the abort flag is put aside and clear: for what must run to its end to leave the board whole.
struct AbortAside : ValueScope<bool> {
  AbortAside() : ValueScope(OperationAborted, false) {}
};

// Puts a stop off to its end: for what takes long and must run to its end, too. Whoever stops it is asked at once.
class StopAtEnd {
 public:
  StopAtEnd();
  ~StopAtEnd();
  StopAtEnd(const StopAtEnd&) = delete;
  StopAtEnd& operator=(const StopAtEnd&) = delete;

 private:
  friend bool IsWorkStopped();
  friend void StopWork();
  StopAtEnd* const outer_;
  bool isStopped_ = false;
};

// Whether the user, or who else wants an end, has stopped what runs: it may go on to the end of a `StopAtEnd`.
bool IsWorkStopped();
void StopWork();

// A phase that ends on every way out. Inside another one it counts for itself; afterwards the outer one goes on.
class ProgressPhase {
 public:
  explicit ProgressPhase(std::string_view caption, int total = 0, bool noPump = false);
  ~ProgressPhase();
  ProgressPhase(const ProgressPhase&) = delete;
  ProgressPhase& operator=(const ProgressPhase&) = delete;
};

void BeginProgress(std::string_view caption, bool noPump = false);  // `noPump`: steps let no events in
void EndProgress();
void SetProgressTotal(int total);  // steps that make 100 percent, of the phase that runs
void SetProgressCaption(std::string_view caption);
void StepProgress();

// What follows from a command by itself. It also runs when that was stopped, with the abort flag clear. Whoever types
// in its first moment means what comes next; later on Escape stops it if it `MayBeStopped`, and else waits like the
// rest.
class FollowUpWork {
 public:
  explicit FollowUpWork(bool mayBeStopped);
  ~FollowUpWork();
  FollowUpWork(const FollowUpWork&) = delete;
  FollowUpWork& operator=(const FollowUpWork&) = delete;

  const bool MayBeStopped;
  bool HasHeard = false;        // whoever came in the first moment
  std::size_t InputBefore = 0;  // that has come until then

 private:
  const HeldInput held_;
  const AbortAside aside_;
  const ValueScope<bool> work_;
  const ValueScope<FollowUpWork*> present_;
};

// Lets events in, at most every 40 ms: windows repaint, those that the running work opened get their clicks, and
// Escape, or closing a window, asks whether to stop. What was typed before the phase began, or outside one before the
// call, waits for the end.
void PumpMessages();

// The same, but only for what follows from a command: others may do the same work amid a drag.
void PumpFollowUp();

// Reports exhausted memory once per operation and stops the operation.
void ReportOutOfMemory();
bool HasRunOutOfMemory();  // whether that was reported since it was last taken
bool TakeOutOfMemory();

bool IsEnterOrEscape(int key);

}  // namespace kdx
