// interim.cpp: what waits for the windows and messages that are being built.
#include "common/progress.h"
#include "common/status_line.h"

namespace kdx {

void ShowStatusText1(std::string_view) {}
void ShowStatusText2(std::string_view) {}
void ShowStatusText3(std::string_view) {}
void PumpMessages() {}
void ReportOutOfMemory() { OperationAborted = true; }

}  // namespace kdx
