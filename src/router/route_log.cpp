// route_log.cpp: writes the route log. Columns are counted as they are seen: a Chinese character takes two.
#include "router/route_log.h"

#include <algorithm>

#include "boarddb/board.h"
#include "boarddb/connection.h"
#include "boarddb/lookups.h"
#include "boarddb/net.h"
#include "boarddb/settings.h"
#include "boarddb/statistics.h"
#include "boarddb/view_lengths.h"
#include "boarddb/walks.h"
#include "common/file_names.h"
#include "common/messages.h"
#include "common/progress.h"
#include "common/strings.h"
#include "common/text_lookups.h"
#include "common/texts.h"
#include "netlist/design_rule_report.h"
#include "platform/files.h"
#include "platform/menu.h"
#include "platform/text_file.h"
#include "router/route_run.h"

namespace kdx {

namespace {

// Writes the log of a run piece by piece, and holds the file open only while it writes.
// CreateRouteLog writes the header and keeps the path once that has worked; the later lines are
// appended to that path, or dropped while it is empty. The figures come from routeRun, so its
// start time must be set before the log is created. Each pass line prints the counters of the pass
// and then clears them, while the totals use those of the whole run.
std::string logFile;  // of the present run; empty when there is none

// Indexed by the hugging settings as they are, so these must lie from 0 to 2.
constexpr const char* huggingNames[] = {"No Hugging", "Hugging", "Spreading"};

// The label is only pointed at, so its text must outlive the line; the literals used here do.
struct LogLine {
  const char* label;
  std::string value;
};

void WriteSection(TextFile& file, const char* title, std::initializer_list<LogLine> lines) {
  file.WriteLine(title);
  for (const LogLine& line : lines) file.WriteLine(std::string(line.label) + ": " + line.value);
  file.WriteLine();
  file.WriteLine();
}

void WriteHeader(TextFile& file) {
  const RouterSettings& settings = GetRouterSettings();
  const DesignRuleSettings& rules = GetDesignRuleSettings();
  const CalendarDate date = routeRun.RunStart.Date;
  const TimeOfDay time = routeRun.RunStart.Time;
  for (const int text : {337, 338}) file.WriteLine(LoadResourceText(text));
  file.WriteLine(LoadResourceText(339) + settings.LogFileName);
  file.WriteLine("Date             : " + LongToStr(date.Day) + "-" + LongToStr(date.Month) + "-" +
                 LongToStr(date.Year));
  // Only the minutes are padded: five past nine reads 9:05.
  file.WriteLine("Time             : " + LongToStr(time.Hour) + ":" + PadLeftWith(LongToStr(time.Minute), '0', 2));
  file.WriteLine();
  file.WriteLine(LoadResourceText(340) + GetBoardFileName());
  file.WriteLine(LoadResourceText(341) + settings.ResultsFileName);
  file.WriteLine();
  file.WriteLine();
  WriteSection(file, "Clearances",
               {{"  Arc    ", FormatViewLength(rules.ArcClearance)},
                {"  Fill   ", FormatViewLength(rules.FillClearance)},
                {"  Pad    ", FormatViewLength(rules.PadClearance)},
                {"  Track  ", FormatViewLength(rules.TrackClearance)},
                {"  Text   ", FormatViewLength(rules.TextClearance)},
                {"  Via    ", FormatViewLength(rules.ViaClearance)}});
  WriteDistances(file);
  file.WriteLine();
  file.WriteLine();
  file.WriteLine("Layers");
  for (int layer = TopLayer; layer <= BottomLayer; ++layer) {
    const std::string name = "  " + LoadResourceText(5204 + layer);
    // The colons line up at 15 columns unless a name is too long for that. A name 20 wide is
    // padded to 21, so that a space still stands before the colon.
    file.WriteLine(PadRightTo(name, std::max(15, static_cast<int>(TextLength(name)) + 1)) + ": " +
                   GetMenuEntryText("POPUP_ROUTE_LAYER", settings.LayerDirection[layer] + 1));
  }
  file.WriteLine();
  file.WriteLine();
  WriteSection(file, "Hugging ",
               {{"  Before 100%  ", huggingNames[settings.HuggingBefore]},
                {"  After 100%   ", huggingNames[settings.HuggingAfter]}});
  WriteSection(file, "Other Settings",
               {{"  Route Grid  ", FormatViewRealLength(settings.RouteGrid)},
                {"  Route Track ", FormatViewLength(settings.TrackWidth)},
                {"  Route Via   ", FormatViewLength(settings.ViaSize)}});
  file.WriteLine(LoadResourceText(342));
  file.WriteLine(LoadResourceText(343));
  file.WriteLine(RepeatChar('-', 80));
}

// Closing is checked as well, because buffered text may fail to reach the disk only then.
void EndFile(TextFile& file) {
  if (!file.Close()) CheckIoError();
}

// The share of all connections, in percent with 2 decimals.
std::string Share(int routed, int width) {
  return PadLeftTo(FormatFixed(ShareInPercent(routed, routeRun.Connections), 2), width);
}

// Serves both the pass lines and the totals: the caller chooses the moment from which time is
// taken and the set of copper counts.
std::string Counts(int routed, int shareWidth, const RouteMoment& since, const CopperCounts& counts) {
  const RouteMoment now = GetRouteMoment();
  // Keeps the share at 100 percent or less: 12 routed of 10 connections would otherwise read
  // 120.00.
  routed = std::min(routed, routeRun.Connections);
  std::string line = PadLeftTo(LongToStr(routed), 4) + " (" + Share(routed, shareWidth) + "%)  " +
                     FormatTime(ElapsedTime(since.Time, now.Time, since.Date, now.Date)) + "  ";
  // The order is fixed, and each count gets 8 columns; a new one would have to be added to the
  // column titles, too.
  for (const int count : {counts.Arcs, counts.Pads, counts.Tracks, counts.Vias}) line += PadLeftTo(LongToStr(count), 8);
  return line;
}

// A failure to open leaves the path as it is, so the next line tries again.
void Append(const std::string& line) {
  if (logFile.empty()) return;
  TextFile file(TextEncoding::Utf8);
  if (!file.OpenForAppending(logFile)) return CheckIoError();
  file.WriteLine(line);
  EndFile(file);
}

// Goes by the state of the connections at the time of the call, so it must run after the last
// change to the board.
void WriteOpenConnections(TextFile& file) {
  file.WriteLine();
  file.WriteLine(LoadResourceText(344));
  file.WriteLine(LoadResourceText(345));
  ForEachNet([&](Net* net) {
    bool isNamed = false;
    for (const Connection* connection = net->Connections; connection; connection = NextConnection(connection)) {
      if (IsConnectionRouted(connection)) continue;
      // The name is written at the first open connection, so a net that is fully routed leaves no
      // trace. With two open ones of three, the name comes once and two lines follow.
      if (!isNamed) file.WriteLine("Net Name : " + GetNetName(net));
      isNamed = true;
      file.WriteLine("     " + FormatNodeName(connection->NodeA) + " to " + FormatNodeName(connection->NodeB));
    }
  });
}

}  // namespace

void CreateRouteLog() {
  // Cleared before any return, or a run without a log would append its lines to that of the run
  // before.
  logFile.clear();
  if (RunIsFiltered()) return;
  const std::string& name = GetRouterSettings().LogFileName;
  if (name.empty()) return;
  // A name with a slash is used as it stands.
  const std::string path = name.find('/') == name.npos ? StoredNameBeside(name, GetBoardFileName()) : name;
  TextFile file(TextEncoding::Utf8);
  if (!file.Create(path)) return CheckIoError();
  WriteHeader(file);
  // Kept only after a good close, so that no pass lines follow a broken header.
  if (file.Close())
    logFile = path;
  else
    CheckIoError();
}

// The counters are cleared even when there is no log, since Append returns quietly and the run
// goes on counting.
void WriteRoutePassLine() {
  Append(PadRightTo(GetRoutePassName(routeRun.Pass), 19) +
         Counts(routeRun.RoutedInPass, 6, routeRun.PassStart, routeRun.InPass));
  // Must come after the line is made, which measures the time since the old start.
  routeRun.PassStart = GetRouteMoment();
  routeRun.RoutedInPass = routeRun.FailedInPass = 0;
  routeRun.InPass = {};
}

void WritePassNotUsedLine(int pass) {
  Append(PadRightTo(GetRoutePassName(pass), 22) + "                                    Not Used");
  // Moves the start on, so that the next pass is not charged with the time up to here.
  routeRun.PassStart = GetRouteMoment();
}

void WriteRouteTotals() {
  if (logFile.empty()) return;
  TextFile file(TextEncoding::Utf8);
  if (!file.OpenForAppending(logFile)) return CheckIoError();
  file.WriteLine(RepeatChar('-', 80));
  // Takes the routed connections of the whole board, including those that were routed before the
  // run began.
  file.WriteLine(PadRightTo("Totals", 19) + Counts(routeRun.RoutedConnections, 5, routeRun.RunStart, routeRun.InRun));
  if (routeRun.IsTakenBack) file.WriteLine("The run left more open than before, and was taken back");
  if (OperationAborted) file.WriteLine("The run was stopped, and the output file not written");
  file.WriteLine();
  file.WriteLine();
  WriteOpenConnections(file);
  EndFile(file);
}

}  // namespace kdx
