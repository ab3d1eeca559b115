// memory_monitor.cpp: the memory warning, its set-up and the system information.
#include "app/memory_monitor.h"

#include <limits>

#include "common/dates.h"
#include "common/program_dialog.h"
#include "common/progress.h"
#include "common/strings.h"
#include "platform/clock.h"
#include "platform/files.h"

namespace kdx {

// Compares the memory still usable with a threshold and asks the user what to do when it falls
// short. The dispatcher calls CheckMemory ahead of a command's handler and then looks at
// OperationAborted, through which the answer Abort keeps the handler from running. The settings in
// this object are shared by the check, the warning and the set-up dialog, which replaces them as a
// whole.
MemoryMonitor TheMemoryMonitor;

namespace {

constexpr double freeResources = 100;  // percent; this system has no such limit

// Blocks that lie free in the heap count as well, since new requests can be met from them.
std::int64_t Usable(const MemoryState& memory) { return memory.available + memory.freeInHeap; }
// Rounds down: 1535 bytes show as 1KB.
std::string Kilobytes(std::int64_t bytes) { return LongToStr(bytes / 1024) + "KB"; }
std::string Percent(double value) { return PadLeftTo(FormatFixed(value, 2), 5) + "%"; }

// Shows the shortage and stays open until it is answered. Retry measures again and ends the dialog
// only if memory now suffices; otherwise the figures are refreshed and the question stands.
class WarningDialog : public Dialog {
 public:
  WarningDialog() : Dialog("MEMORY_MONITOR_WARNING") {
    Fill();
    OnClick(ButtonRetry, [this] {
      Fill();
      if (!low_) End(ButtonRetry);
    });
  }

 private:
  void Fill() {
    // Measured once for each filling, so that the verdict and the figures shown belong together.
    const MemoryState memory = GetMemoryState();
    low_ = IsMemoryLow(memory);
    // Memory can recover between the check that opened the dialog and this one; the text then says
    // so.
    SetText(106, low_ ? "Below memory threshold.\n"
                        "Close other applications and press \"Retry\" to try again or press \"Abort\" to abort the "
                        "current command or press \"Ignore\" to continue without further warnings."
                      : "False warning.");
    SetText(101, LongToStr(TheMemoryMonitor.MemoryThreshold) + "KB");
    SetText(102, Kilobytes(Usable(memory)));
    SetText(104, Percent(TheMemoryMonitor.ResourceThreshold));
    SetText(105, Percent(freeResources));
  }

  bool low_ = false;
};

}  // namespace

bool IsMemoryLow(const MemoryState& memory) {
  // Widened before multiplying, as a threshold of 4194304 KB is 2^32 bytes and overflows 32 bits.
  // Memory that exactly equals the threshold is not low.
  return TheMemoryMonitor.MemoryCheck && Usable(memory) < std::int64_t{TheMemoryMonitor.MemoryThreshold} * 1024;
}

void CheckMemory() {
  // Zero lets the first call measure at once.
  static std::int64_t nextCheck = 0;
  if (OperationAborted || !TheMemoryMonitor.MemoryCheck || SteadyMilliseconds() < nextCheck) return;
  if (IsMemoryLow(GetMemoryState())) {
    const int answer = WarningDialog().Run();
    // Abort and Ignore both switch the check off, so no warning follows until it is switched on
    // again. Retry, which is returned only once memory suffices, leaves it on.
    if (answer != ButtonRetry) TheMemoryMonitor.MemoryCheck = false;
    if (answer == ButtonAbort) OperationAborted = true;
  }
  // The clock is read anew, so the second of rest counts from the answer and not from the opening
  // of the dialog.
  nextCheck = SteadyMilliseconds() + 1000;
}

void EditMemoryMonitor() {
  // Refers to the live settings, which stay untouched until OK, so it still gives the old values
  // when the fields are read.
  const MemoryMonitor& monitor = TheMemoryMonitor;
  TProgramDialog dialog("MEMORY_MONITOR_SETUP");
  dialog.SetChecked(100, monitor.MemoryCheck);
  dialog.SetText(101, LongToStr(monitor.MemoryThreshold));
  dialog.SetText(102, Kilobytes(Usable(GetMemoryState())));
  dialog.SetChecked(103, monitor.ResourceCheck);
  dialog.SetText(104, RealToStr(monitor.ResourceThreshold));
  dialog.SetText(105, Percent(freeResources));
  dialog.SetText(111, LongToStr(monitor.CheckInterval));
  dialog.SetText(106,
                 "Memory Monitor continually checks the available memory and system resources. A warning message is "
                 "issued when either of these two fall below the warning thresholds. Monitoring can be turned off by "
                 "disabling the memory and system resources check boxes.");
  dialog.LimitNumber(101, 0, std::numeric_limits<std::int32_t>::max());
  dialog.LimitNumber(104, 0, 100);
  dialog.LimitNumber(111, 0, std::numeric_limits<std::int32_t>::max());
  if (dialog.Run() != ButtonOk) return;
  // A field that doesn't hold a whole number keeps its old value.
  const auto whole = [&](int id, int old) { return ParseWholeNumber(TrimBlanks(dialog.GetText(id))).value_or(old); };
  // The new set is complete before it is assigned, so the old values read through `monitor` are
  // not yet overwritten.
  TheMemoryMonitor = {
      .MemoryCheck = dialog.IsChecked(100),
      .ResourceCheck = dialog.IsChecked(103),
      .MemoryThreshold = whole(101, monitor.MemoryThreshold),
      .ResourceThreshold = GetRealEditValue(dialog, 104, monitor.ResourceThreshold),
      .CheckInterval = whole(111, monitor.CheckInterval),
  };
}

void RunSystemInfoCommand() {
  const MemoryState memory = GetMemoryState();
  Dialog dialog("SYSTEM_INFO");
  dialog.SetText(101, Kilobytes(memory.available));
  dialog.SetText(107, Kilobytes(memory.freeInHeap));
  dialog.SetText(108, Kilobytes(Usable(memory)));
  dialog.SetText(109, FormatByteSize(memory.swapSize));
  dialog.SetText(110, Kilobytes(memory.freePhysical));
  // Without an answer about the disk both fields stay as the dialog brings them.
  if (const auto disk = GetDiskSpace(".")) {
    dialog.SetText(102, FormatByteSize(disk->size) + " on " + disk->mountPoint);
    dialog.SetText(103, FormatByteSize(disk->available) + " on " + disk->mountPoint);
  }
  dialog.SetText(104, CurrentDateText());
  dialog.SetText(105, CurrentTimeText());
  dialog.SetText(106, Percent(freeResources));
  dialog.Run();
}

std::string FormatByteSize(std::int64_t bytes) {
  double size = static_cast<double>(bytes);
  const char* unit = "B";
  for (const char* next : {"KB", "MB", "GB"}) {
    // Moves to the next unit from 1000 on, though the step is 1024, so that less than GB never
    // shows four digits before the point: 999 stays in B, 1000 becomes a little under 1 KB, and
    // 1536 gives 1.5. GB is the last unit, however large the number.
    if (size < 1000) break;
    size /= 1024;
    unit = next;
  }
  return RealToStr(size) + unit;
}

}  // namespace kdx
