// drc_command.cpp: asks for the files of the check, runs it and shows its report.
#include "netlist/commands/drc_command.h"

#include <optional>
#include <string>

#include "boarddb/board.h"
#include "boarddb/settings.h"
#include "common/cursor.h"
#include "common/dates.h"
#include "common/file_dialogs.h"
#include "common/file_names.h"
#include "common/file_viewer.h"
#include "common/messages.h"
#include "common/options.h"
#include "common/progress.h"
#include "common/slots.h"
#include "common/texts.h"
#include "netlist/clearance_check.h"
#include "netlist/design_rule_check.h"
#include "netlist/design_rule_report.h"

namespace kdx {

namespace {

bool IsAnyCheckOn(const DesignRuleSettings& rules) {
  return rules.MissingComponentErrors || rules.MissingPinErrors || rules.ExtraPinErrors ||
         rules.ExtraUnnamedPinErrors || rules.ExtraNetErrors || rules.ExtraComponentErrors || rules.SplitNetErrors ||
         rules.ClearanceErrors || rules.ComponentClearances || rules.ComponentPatternErrors ||
         rules.ComponentValueErrors;
}

// The report must not take the place of the netlist.
bool AskReport(std::string& name, const std::string& netlistName) {
  do
    if (!AskDrcReportFileName(name)) return false;
  while (IsSameFile(name, netlistName));
  return true;
}

}  // namespace

void RunDesignRuleCheck() {
  const DesignRuleSettings& rules = GetDesignRuleSettings();
  if (!IsAnyCheckOn(rules)) return;
  // Offered is the board's own netlist, where there is one.
  std::string netlistName = ExistingSpelling(ChangeFileExtension(GetBoardFileName(), "NET"));
  if (!FileExists(netlistName)) netlistName.clear();
  std::string reportName = ChangeFileExtension(GetBoardFileName(), "DRC");
  if (!AskExistingFileName(GetMessageText(248), netlistName, "NET", 0)) return;
  if (rules.WriteReport && !AskReport(reportName, netlistName)) return;
  const std::optional<NetlistFile> netlist = LoadNetlistFile(netlistName);
  if (!netlist) return;

  bool written = false, stopped;
  int errors;
  {
    const BusyCursor busy;
    const ValueScope noLiveCheck(Options->LiveClearanceCheck, false);
    const TimeOfDay startTime = GetCurrentTime();
    const CalendarDate startDate = GetCurrentDate();
    TextFile report(TextEncoding::Utf8);
    const bool reporting = rules.WriteReport && report.Create(reportName);
    if (reporting) WriteDrcHeader(report, netlistName);
    errors = CheckBoardAgainstNetlist(*netlist, reporting ? &report : nullptr);
    stopped = OperationAborted;
    if (reporting) {
      if (stopped)
        report.WriteLine(checkStoppedText);
      else if (errors == 0)
        report.WriteLine("No Errors");
      report.WriteLine();
      report.WriteLine("Time Elapsed : " +
                       FormatTime(ElapsedTime(startTime, GetCurrentTime(), startDate, GetCurrentDate())));
      written = report.Close();
    }
    ClearDrcScratch();
    CheckIoError();
  }
  CallRedrawViewHook();
  UpdateStatusLine();
  if (stopped)
    ShowStopMessage(checkStoppedText);
  else
    ShowDrcFinishedMessage(errors);
  if (written) LaunchFileViewer(reportName);
}

}  // namespace kdx
