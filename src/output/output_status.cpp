// output_status.cpp: tells the slots, as far as they are filled.
#include "output/output_status.h"

#include "common/progress.h"
#include "common/strings.h"
#include "output/output_layers.h"

namespace kdx {

// Passes the progress of prints and pen plots on to the slots, where an empty slot makes its call
// do nothing, so output also runs without a status window.
OutputStatusSlots outputStatus;

void SetPrintItemText(const std::string& text) {
  if (outputStatus.ItemText) outputStatus.ItemText(text);
}

void SetPrintPageText(int page, int of) {
  if (outputStatus.PageText) outputStatus.PageText(LongToStr(page) + " of " + LongToStr(of));
}

void ResetPrintCounters() {
  if (outputStatus.ResetCounters) outputStatus.ResetCounters();
}

void ShowPrintCounters() {
  if (outputStatus.ShowCounters) outputStatus.ShowCounters();
}

void CountPrinted(const PrimitiveHeader* record) {
  // Runs even when no slot is filled, so events are handled during long output.
  PumpMessages();
  if (outputStatus.Count) outputStatus.Count(record->Kind);
  if (ShowAtOutput) ShowAtOutput(record);
}

}  // namespace kdx
