// netlist_commands.cpp: the dialogs and reports around netlist files.
#include "netlist/commands/netlist_commands.h"

#include <algorithm>
#include <optional>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "boarddb/board.h"
#include "boarddb/connection.h"
#include "boarddb/extents.h"
#include "boarddb/undo.h"
#include "boarddb/walks.h"
#include "common/cursor.h"
#include "common/file_dialogs.h"
#include "common/file_names.h"
#include "common/file_viewer.h"
#include "common/info_lists.h"
#include "common/messages.h"
#include "common/options.h"
#include "common/program_dialog.h"
#include "common/slots.h"
#include "common/strings.h"
#include "common/texts.h"
#include "files/auto_backup.h"
#include "netlist/eco_run.h"
#include "netlist/net_utilities.h"
#include "netlist/netlist_compare.h"
#include "netlist/netlist_load.h"
#include "netlist/netlist_output.h"
#include "platform/text_file.h"
#include "view/zoom.h"

namespace kdx {

namespace {

class TNetlistLoadSetupDialog : public TProgramDialog {
 public:
  TNetlistLoadSetupDialog() : TProgramDialog("SETUP_NETLIST_LOAD") {
    BindCheck(101, Options->NetlistLoadCheckPatterns);
    BindCheck(102, Options->NetlistLoadDeleteUnconnectedComponents);
    BindCheck(103, Options->NetlistLoadDeleteInvalidPrimitives);
    BindCheck(104, Options->NetlistLoadReportFile);
    BindCheck(105, Options->NetlistLoadReportDialog);
  }
};

class TNetsLoadedDialog : public TProgramDialog {
 public:
  explicit TNetsLoadedDialog(const NetlistLoadTally& tally) : TProgramDialog("INFO_NETS_LOADED") {
    const auto show = [this](int id, std::size_t count) { SetText(id, LongToStr(std::int64_t(count))); };
    show(101, tally.ComponentsLoaded);
    show(102, tally.MissingPatterns.size());
    show(103, tally.ExistingComponents);
    show(104, tally.NetsLoaded);
    show(105, tally.MissingDesignators.size());
    show(106, tally.MissingPins.size());
    show(107, tally.AlternativeParts.size());
  }
};

void WriteReportSection(TextFile& file, std::string_view heading, const std::vector<std::string>& names) {
  constexpr int columns = 4, width = 20;
  if (names.empty()) return;
  file.WriteLine(std::string(heading) + LongToStr(std::int64_t(names.size())));
  file.WriteLine(RepeatChar('-', int(TextLength(heading))));
  for (std::size_t i = 0; i < names.size(); ++i) {
    if (i && i % columns == 0) file.WriteLine();
    file.Write(PadRightTo(names[i] + " ", width));
  }
  for (int i = 0; i < 4; ++i) file.WriteLine();
}

void WriteNetlistLoadReport(const NetlistLoadTally& tally) {
  std::string name = ChangeFileExtension(GetBoardFileName(), "REP");
  if (!AskNetlistReportFileName(name)) return;
  const std::pair<std::string, const std::vector<std::string>&> sections[]{
      {GetMessageText(242), tally.MissingDesignators},
      {GetMessageText(244), tally.MissingPins},
      {GetMessageText(245), tally.MissingPatterns},
      {"Alternative Parts were used in Netlist Load: ", tally.AlternativeParts},
      {"Designators Equal in 8 Characters            : ", tally.EqualDesignators},
      {"Nets Equal in 20 Characters                  : ", tally.EqualNets},
      {"Pins Told Apart by the Order of Their Pads   : ", tally.EqualPins},
  };
  TextFile file(TextEncoding::Utf8);
  {
    const BusyCursor busy;
    if (file.Create(name)) {
      bool any = false;
      for (const auto& [heading, names] : sections) {
        any |= !names.empty();
        WriteReportSection(file, heading, names);
      }
      if (!any) file.WriteLine("Nothing Missing");
    }
  }
  if (CloseWrittenFile(file)) LaunchFileViewer(name);
}

std::optional<WorldBox> GetBoardExtents() {
  if (!ComputeBoardExtents()) return std::nullopt;
  return WorldBox{GetBoardMinX(), GetBoardMinY(), GetBoardMaxX(), GetBoardMaxY()};
}

// New parts stand beside what the board had, and come into sight with it. The first ones leave room for the board.
void ShowLoadedParts(const std::optional<WorldBox>& before) {
  const std::optional<WorldBox> now = GetBoardExtents();
  if (now == before) return CallRedrawViewHook();
  if (before || !now) return ZoomToBoard();
  const WorldBox view = GrowBox(*now, std::max(now->X2 - now->X1, now->Y2 - now->Y1) / 4);
  ZoomToArea(view.X1, view.Y1, view.X2, view.Y2);
}

}  // namespace

void LoadNetlistCommand() {
  if (BoardHasNets() && !ConfirmReloadNetlist()) return;
  std::string name;
  if (!AskNetlistFileToLoad(name) || TNetlistLoadSetupDialog().Run() != ButtonOk) return;
  const std::optional<WorldBox> before = GetBoardExtents();
  NetlistLoadTally tally;
  {
    const BusyCursor busy;
    const std::optional<NetlistFile> netlist = LoadNetlistFile(name);
    if (!netlist) return;
    if (BoardHasNets() && !FitsBoard(*netlist))
      return ShowStopMessage("No Net In This File Joins Parts of This Board\r" + name);
    if (BoardHasNets()) BackUpUnlessOff();
    tally = ReadNetlist(*netlist);
  }
  ShowLoadedParts(before);
  if (Options->NetlistLoadReportDialog) TNetsLoadedDialog(tally).Run();
  if (Options->NetlistLoadReportFile) WriteNetlistLoadReport(tally);
}

void ClearNetlistCommand() {
  if (!ConfirmClearConnections()) return;
  if (BoardHasNets()) {
    BackUpUnlessOff();
    MarkBoardModified();
  }
  ClearNetlist();
  CallRedrawViewHook();
}

void ShowConnectionLengthCommand() {
  int open = 0;
  ForEachConnection([&](Connection* connection) { open += !IsConnectionRouted(connection); });
  ShowStopMessage(GetMessageText(238) + ": " + PadLeftTo(FormatFixed(double(GetTotalUnroutedLength()) / 1000, 3), 7) +
                  (IsDisplayImperial() ? " inches" : " m") + "\rOf Connections That Are Open : " + LongToStr(open));
}

void ExportNetlistCommand() {
  std::string name = ChangeFileExtension(GetBoardFileName(), "NET");
  if (!AskNetlistFileToSave(name)) return;
  WriteNetlistFile(name);
  UpdateStatusLine();
}

void GenerateNetlistCommand() {
  std::string name = ChangeFileExtension(GetBoardFileName(), "NET");
  if (!AskNetlistFileToSave(name)) return;
  std::vector<std::string> nodes;
  const bool generated = GenerateNetlistFromCopper(name, nodes);
  CallRedrawViewHook();  // nothing is selected any more
  if (!generated) return;
  ClearInfoLists();
  for (const std::string& node : nodes) AddInfoLine(node);
  SortInfoLines();
  SetInfoTitle(ExtractFileName(name));
  ShowInfoDialog();
  LaunchFileViewer(name);
}

void CompareNetlistsCommand() {
  std::string first, second;
  const std::string prompt = GetMessageText(248);
  if (!AskExistingFileName(prompt, first, "NET", 0) || !AskExistingFileName(prompt, second, "NET", 0)) return;
  // Both files are read before the report is written, but it must not take the place of one of them.
  std::string report = ChangeFileExtension(first, "Rep");
  while (IsSameFile(report, first) || IsSameFile(report, second))
    if (!AskNetlistReportFileName(report)) return;
  const BusyCursor busy;
  if (CompareNetlistFiles(first, second, report)) LaunchFileViewer(report);
}

void RunEcoFileCommand() {
  std::string name;
  if (!AskExistingFileName("", name, "ECO", 0)) return;
  const std::optional<WorldBox> before = GetBoardExtents();
  EcoRemarks remarks;
  {
    const BusyCursor busy;
    if (!RunEcoFile(name, &remarks)) return;
  }
  if (HasStepChanges()) {
    MarkBoardModified();
    ShowLoadedParts(before);
  } else if (remarks.LeftOut.empty()) {
    return ShowStopMessage("No Changes For This Board In " + name);
  }
  const auto show = [](const char* title, const std::vector<std::string>& lines) {
    if (lines.empty()) return;
    ClearInfoLists();
    for (const std::string& line : lines) AddInfoLine(line);
    SetInfoTitle(title);
    ShowInfoDialog();
  };
  show("Parts Without A Fitting Pattern In The Libraries", remarks.LeftOut);
  show("Names Known Only By Their Beginning", remarks.Unsure);
}

}  // namespace kdx
