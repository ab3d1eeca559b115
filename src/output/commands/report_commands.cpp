// report_commands.cpp: what all reports have in common: their form, their file and who shows it.
#include "output/commands/report_commands.h"

#include <string>

#include "boarddb/board.h"
#include "common/cursor.h"
#include "common/file_dialogs.h"
#include "common/file_names.h"
#include "common/file_viewer.h"
#include "common/messages.h"
#include "common/options.h"
#include "common/program_dialog.h"
#include "common/progress.h"
#include "output/reports.h"

namespace kdx {

namespace {

// Carries each report through the same steps: ask for the format, ask for the file name, write,
// close, show. A ReportKind holds what differs between reports, and RunReport calls its functions
// in that order. Refusing either question ends the run before a file is created.
bool AskReportFormat() {
  TProgramDialog dialog("SETUP_REPORT");
  dialog.BindRadio({102, 101}, Options->CsvReports);
  return dialog.Run() == ButtonOk;
}

struct ReportKind {
  const char* Extension;
  bool (*AskName)(std::string& name);
  const char* Heading;  // null: none
  void (*Body)(ReportFile& report);
  TextEncoding Encoding = TextEncoding::Utf8;
};

void RunReport(const ReportKind& kind) {
  if (!AskReportFormat()) return;
  std::string name = ChangeFileExtension(GetBoardFileName(), kind.Extension);
  if (!kind.AskName(name)) return;
  TextFile file(kind.Encoding);
  {
    // The block ends the busy cursor and the ReportFile before the file is closed and a viewer is
    // started.
    const BusyCursor busy;
    if (file.Create(name)) {
      ReportFile report(file, Options->CsvReports);
      if (kind.Heading) report.Heading(kind.Heading);
      kind.Body(report);
    }
  }
  // An aborted report is incomplete, so it is discarded and not shown.
  if (OperationAborted) return file.Discard();
  // The viewer starts only if closing succeeded; a failed Create also ends up here, with nothing
  // written.
  if (CloseWrittenFile(file)) LaunchFileViewer(name, Options->CsvReports);
}

}  // namespace

void WriteBillOfMaterials() { RunReport({"BOM", AskBomFileName, "Bill of Material for ", WriteBomBody}); }
void WriteNetsReport() { RunReport({"REP", AskNetsReportFileName, "Nets report for ", WriteNetsBody}); }
// Machines read it.
void WritePickAndPlaceFile() {
  RunReport({"PIK", AskPickAndPlaceFileName, nullptr, WritePickAndPlaceBody, TextEncoding::CodePage936});
}
void WriteBoardSpecification() {
  RunReport({"REP", AskStatisticsFileName, "Specifications for ", WriteSpecificationBody});
}

}  // namespace kdx
