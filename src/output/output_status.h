// output_status.h: what prints and pen plots tell about how far they are. The window that shows it fills the slots.
#pragma once

#include <functional>
#include <string>

#include "boarddb/records.h"

namespace kdx {

struct OutputStatusSlots {
  std::function<void(const std::string&)> ItemText, PageText;
  std::function<void()> ResetCounters, ShowCounters;
  std::function<void(RecordKind)> Count;
  std::function<void(Length width, Length height)> NewSheet;  // what all sheets together cover, from (0, 0) on
};
extern OutputStatusSlots outputStatus;

void SetPrintItemText(const std::string& text);
void SetPrintPageText(int page, int of);
void ResetPrintCounters();
void ShowPrintCounters();  // as they are; while records are drawn, the window is a little behind

// For every record that is drawn: lets events in, counts it and shows it at its place on the sheet.
void CountPrinted(const PrimitiveHeader* record);

}  // namespace kdx
