// status_line.cpp: keeps the message of the status line.
#include "common/status_line.h"

#include <new>

#include "common/slots.h"
#include "common/strings.h"
#include "common/window_helpers.h"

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

void ShowStatusText1(std::string_view text) { SetStatusField(1, text); }
void ShowStatusText2(std::string_view text) { SetStatusField(2, text); }
void ShowStatusText3(std::string_view text) { SetStatusField(3, text); }

void ShowPercentage(double value) {
  if (value <= 100) ShowStatusText3(FormatFixed(value, 1) + "%");
}

void ClearStatusTexts() {
  ShowStatusText1("");
  ShowStatusText2("");
  ShowStatusText3("");
}

}  // namespace kdx
