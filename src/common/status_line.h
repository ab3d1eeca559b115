// status_line.h: the message on the status line, which otherwise shows the current values.
#pragma once

#include <string>
#include <string_view>

namespace kdx {

void SetStatusMessage(std::string_view text);  // at most 80 columns
std::string GetStatusMessage();
void ClearStatusMessage();

// The fields of the status bar: the location, the values or a message, the percentage. At most 80 columns each.
void ShowStatusText1(std::string_view text);
void ShowStatusText2(std::string_view text);
void ShowStatusText3(std::string_view text);
void ClearStatusTexts();
void ShowPercentage(double value);  // "33.3%"; nothing above 100

}  // namespace kdx
