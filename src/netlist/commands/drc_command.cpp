// drc_command.cpp: asks for the files of the check, runs it and shows its report.
#include "netlist/commands/drc_command.h"

#include <optional>
#include <string>
#include <vector>

#include "boarddb/board.h"
#include "boarddb/settings.h"
#include "common/cursor.h"
#include "common/dates.h"
#include "common/file_dialogs.h"
#include "common/file_names.h"
#include "common/file_viewer.h"
#include "common/left_out.h"
#include "common/messages.h"
#include "common/options.h"
#include "common/progress.h"
#include "common/slots.h"
#include "common/texts.h"
#include "netlist/clearance_check.h"
#include "netlist/design_rule_check.h"
#include "netlist/design_rule_report.h"
#include "platform/input.h"

namespace kdx {

namespace {

// The report must not take the place of the netlist.
bool AskReport(std::string& name, const std::string& netlistName) {
  // Asks again as long as the chosen name is that of the netlist; cancelling the dialog is the way
  // out and returns false.
  do
    if (!AskDrcReportFileName(name)) return false;
  while (IsSameFile(name, netlistName));
  return true;
}

}  // namespace

void RunDesignRuleCheck() {
  const DesignRuleSettings& rules = GetDesignRuleSettings();
  if (ListChecks(true).empty()) return ShowStopMessage("No Checks Are Switched On");
  // Offered is the board's own netlist, where there is one.
  std::string netlistName = ExistingSpelling(ChangeFileExtension(GetBoardFileName(), "NET"));
  // An empty name keeps the dialog from offering a file that does not exist.
  if (!FileExists(netlistName)) netlistName.clear();
  // Only the extension differs from the board's name: demo.brd would give demo.DRC here and
  // demo.NET above.
  std::string reportName = ChangeFileExtension(GetBoardFileName(), "DRC");
  if (!AskExistingFileName(GetMessageText(248), netlistName, "NET", 0)) return;
  if (rules.WriteReport && !AskReport(reportName, netlistName)) return;
  // Loaded before the report is created, so a netlist that cannot be read leaves an earlier report
  // untouched.
  const std::optional<NetlistFile> netlist = LoadNetlistFile(netlistName);
  if (!netlist) return;

  bool written = false, stopped;
  std::vector<std::string> results;
  {
    const BusyCursor busy;
    // Holds until the end of the block, so the user's setting is back before the messages appear.
    const ValueScope noLiveCheck(Options->LiveClearanceCheck, false);
    const TimeOfDay startTime = GetCurrentTime();
    // The date is needed as well, for a check that runs past midnight.
    const CalendarDate startDate = GetCurrentDate();
    TextFile report(TextEncoding::Utf8);
    // When the file cannot be created the check still runs, with a null report, and its results
    // appear in the message alone.
    const bool reporting = rules.WriteReport && report.Create(reportName);
    if (reporting) WriteDrcHeader(report, netlistName);
    results = SummariseCheck(CheckBoardAgainstNetlist(*netlist, reporting ? &report : nullptr));
    stopped = OperationAborted;
    if (reporting) {
      // A stopped check gets the notice in place of its results, which would look complete.
      if (stopped)
        report.WriteLine(checkStoppedText);
      else
        for (const std::string& line : results) report.WriteLine(line);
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
    Beep(), ShowInfoMessage(GetMessageText(93) + "\r" + JoinNames(results, "\r"));
  // Depends on the file having been closed without failure, not on the check: the report of a
  // stopped check is shown, too.
  if (written) LaunchFileViewer(reportName);
}

}  // namespace kdx
