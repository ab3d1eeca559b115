// status_line.cpp: keeps the message of the status line.
#include "common/status_line.h"

#include <new>

#include "common/slots.h"
#include "common/strings.h"
#include "platform/windows.h"

namespace kdx {

namespace {
std::string message;
}

void SetStatusMessage(std::string_view text) {
  message = CutText(text, 80);
  try {
    UpdateStatusLine();
  } catch (const std::bad_alloc&) {  // prompts and long work end with this, also when memory has run out
  }
}

std::string GetStatusMessage() { return message; }
void ClearStatusMessage() { SetStatusMessage(""); }

void ShowStatusText1(std::string_view text) { SetStatusText(1, CutText(text, 80)); }
void ShowStatusText2(std::string_view text) { SetStatusText(2, CutText(text, 80)); }
void ShowStatusText3(std::string_view text) { SetStatusText(3, CutText(text, 80)); }

void ShowPercentage(double value) {
  if (value <= 100) ShowStatusText3(FormatFixed(value, 1) + "%");
}

void ClearStatusTexts() {
  ShowStatusText1("");
  ShowStatusText2("");
  ShowStatusText3("");
}

}  // namespace kdx
