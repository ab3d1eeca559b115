// progress.cpp: counts the steps of long work and lets events in.
#include "common/progress.h"

#include <algorithm>
#include <cmath>
#include <memory>
#include <new>
#include <string>
#include <utility>
#include <vector>

#include "common/messages.h"
#include "common/options.h"
#include "common/status_line.h"
#include "platform/clock.h"
#include "platform/input.h"
#include "platform/windows.h"

namespace kdx {

// Tracks nested phases of long work, shows their percentage and lets events in between steps. The
// running phase is in `progress`, the ones around it wait in `outer`, and each begin needs its end
// to bring the outer one back. A step pumps messages, where Escape or a wish to close may lead to
// StopWork. That marks the innermost StopAtEnd, or sets the abort flag if there is none; the mark
// is passed outward when that object ends.
bool OperationAborted = false;

namespace {

struct Progress {
  bool active = false;
  bool noPump = false;
  bool workBefore = false;
  std::string messageBefore;
  std::size_t inputBefore = 0;  // events that waited already
  int count = 0;
  int total = 0;
  int shownTenths = -1;  // of a percent
} progress;
std::vector<Progress> outer;  // phases that the present one stands in

constexpr int pumpInterval = 40, firstMoment = 80;  // milliseconds
// Zero lets the next call pump at once.
std::int64_t nextPump = 0;
FollowUpWork* followUp = nullptr;
StopAtEnd* stopAtEnd = nullptr;

bool memoryRanOut = false;

// Given back when memory runs out, so that the message can be shown.
constexpr int reserveSize = 8000;
std::unique_ptr<char[]> emergencyReserve(new char[reserveSize]);

// What the user typed and clicked while the work runs, behind so many events, is for nobody else; only Escape counts.
bool TakeEscape(std::size_t before) {
  bool escape = false;
  while (IsInputHeld()) {
    // Goes on after an Escape, so that what was typed behind it is used up as well.
    const auto event = TakeInput(before);
    if (!event) break;
    if (event->kind != InputEvent::KeyPress) continue;
    if (event->key == KeyEscape)
      escape = true;
    else
      Beep();
  }
  return escape;
}

int TenthsDone() {
  // Without a total there is nothing to divide by, and the phase counts as done. Otherwise 1 step
  // of 3 gives 333, shown as 33.3%.
  if (progress.total <= 0) return 1000;
  return static_cast<int>(std::min(std::nearbyint(progress.count * 1000.0 / progress.total), 1000.0));
}

}  // namespace

ProgressPhase::ProgressPhase(std::string_view caption, int total, bool noPump) {
  BeginProgress(caption, noPump);
  SetProgressTotal(total);
}

ProgressPhase::~ProgressPhase() { EndProgress(); }

void BeginProgress(std::string_view caption, bool noPump) {
  if (progress.active) outer.push_back(progress);
  // The right side is complete before it is assigned, so it still reads the outer phase. An inner
  // phase keeps the outer count of waiting input, and a total set before the first phase is kept.
  progress = {.active = true,
              .noPump = noPump,
              .workBefore = Options->WorkInProgress,
              .messageBefore = outer.empty() ? "" : GetStatusMessage(),
              .inputBefore = outer.empty() ? WaitingInput().size() : progress.inputBefore,
              .count = 0,
              .total = progress.total,
              .shownTenths = -1};
  SetStatusMessage(caption);
  Options->WorkInProgress = true;
}

void EndProgress() {
  SetStatusMessage(progress.messageBefore);
  if (progress.active) Options->WorkInProgress = progress.workBefore;  // a drag may go on around the phase
  progress = {};
  if (outer.empty()) return;
  progress = std::move(outer.back());
  outer.pop_back();
  // The inner phase has drawn over the percentage; this makes the next step draw it again.
  progress.shownTenths = -1;
}

void SetProgressTotal(int total) { progress.total = total; }
void SetProgressCaption(std::string_view caption) { SetStatusMessage(caption); }

void StepProgress() {
  if (!progress.active) return;
  if (!progress.noPump) PumpMessages();
  ++progress.count;
  const int tenths = TenthsDone();
  // Spares the status bar: however many steps there are, it is repainted only when the tenth of a
  // percent changes.
  if (tenths == progress.shownTenths) return;
  progress.shownTenths = tenths;
  ShowPercentage(tenths / 10.0);
  RepaintStatusBar();
}

StopAtEnd::StopAtEnd() : outer_(std::exchange(stopAtEnd, this)) {}

StopAtEnd::~StopAtEnd() {
  // Must come before StopWork, which would otherwise mark this object again instead of the next
  // one out or the abort flag.
  stopAtEnd = outer_;
  if (isStopped_) StopWork();
}

bool IsWorkStopped() {
  for (const StopAtEnd* work = stopAtEnd; work; work = work->outer_)
    if (work->isStopped_) return true;
  return OperationAborted;
}

void StopWork() { (stopAtEnd ? stopAtEnd->isStopped_ : OperationAborted) = true; }

FollowUpWork::FollowUpWork(bool mayBeStopped)
    : MayBeStopped(mayBeStopped), work_(Options->WorkInProgress, true), present_(followUp, this) {
  nextPump = SteadyMilliseconds() + firstMoment;
}

FollowUpWork::~FollowUpWork() { nextPump = 0; }

void PumpMessages() {
  if (OperationAborted || IsWidgetPainting() || SteadyMilliseconds() < nextPump) return;
  std::size_t before = progress.active ? progress.inputBefore : WaitingInput().size();
  PollInput();
  // The first pump comes 80 ms after the start; whatever waits by then is counted and left for
  // later.
  if (followUp && !std::exchange(followUp->HasHeard, true)) followUp->InputBefore = WaitingInput().size();
  if (followUp) before = std::max(before, followUp->InputBefore);
  if (!IsWorkStopped() && (!followUp || followUp->MayBeStopped)) {
    // Both are asked in any case, so Escape and a wish to close lead to one question.
    const bool escape = TakeEscape(before), close = TakeWishToClose();
    if (escape || close) ConfirmAbort() ? StopWork() : ForgetWishToClose();
  }
  // Counted from the end of the handling, so time spent on the question does not use up the
  // interval.
  nextPump = SteadyMilliseconds() + pumpInterval;
}

void PumpFollowUp() {
  if (followUp || stopAtEnd) PumpMessages();
}

bool HasRunOutOfMemory() { return memoryRanOut; }

bool TakeOutOfMemory() { return std::exchange(memoryRanOut, false); }

void ReportOutOfMemory() {
  memoryRanOut = true;
  if (OperationAborted) return;
  emergencyReserve.reset();
  ShowOutOfMemoryMessage();
  emergencyReserve.reset(new (std::nothrow) char[reserveSize]);
  // Set directly and not through StopWork, so that a StopAtEnd cannot put it off.
  OperationAborted = true;
}

bool IsEnterOrEscape(int key) { return key == KeyEnter || key == KeyEscape; }

}  // namespace kdx
