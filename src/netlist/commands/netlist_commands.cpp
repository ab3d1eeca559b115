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
#include "boarddb/lists.h"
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
#include "common/progress.h"
#include "common/slots.h"
#include "common/strings.h"
#include "common/texts.h"
#include "common/value_scope.h"
#include "edit/changed_objects.h"
#include "files/auto_backup.h"
#include "files/record_numbers.h"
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
  // The boxes are bound to the program's options themselves, so the load and the reports after it
  // find the choices there and nothing has to be handed back.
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
  // Fills the fields from the tally of a finished load. Some entries are plain counts, while
  // others are lists of names of which only the size is shown; the names themselves go into the
  // report file.
  TNetsLoadedDialog(const NetlistLoadTally& tally, const std::string& backup) : TProgramDialog("INFO_NETS_LOADED") {
    const auto show = [this](int id, std::size_t count) { SetText(id, LongToStr(std::int64_t(count))); };
    show(101, tally.ComponentsLoaded);
    show(102, tally.MissingPatterns.size());
    show(103, tally.ExistingComponents);
    show(104, tally.NetsLoaded);
    show(105, tally.MissingDesignators.size());
    show(106, tally.MissingPins.size());
    show(107, tally.AlternativeParts.size());
    show(108, tally.DeletedComponents.size());
    show(109, tally.DeletedNets.size());
    show(110, tally.DeletedPieces);
    SetText(111, ExtractFileName(backup));
  }
};

// Writes the heading with the number of names, a rule as long as the heading, then the names. Four
// columns are used only if each name is shorter than 20 characters; a single longer one puts the
// whole section in one column. An empty list leaves no trace in the file.
void WriteReportSection(TextFile& file, std::string_view heading, const std::vector<std::string>& names) {
  constexpr int width = 20;
  if (names.empty()) return;
  const bool areShort = std::ranges::all_of(names, [](const std::string& name) { return TextLength(name) < width; });
  const std::size_t columns = areShort ? 4 : 1;
  file.WriteLine(std::string(heading) + LongToStr(std::int64_t(names.size())));
  file.WriteLine(RepeatChar('-', int(TextLength(heading))));
  for (std::size_t i = 0; i < names.size(); ++i) {
    // Breaks the row before names 4, 8 and so on, or before each name but the first in a single
    // column. The last row stays open here.
    if (i && i % columns == 0) file.WriteLine();
    // The added space keeps names apart: one of 19 characters fills its column of 20 exactly.
    file.Write(PadRightTo(names[i] + " ", width));
  }
  // The first of these ends the open row, and the other three leave blank lines before the next
  // section.
  for (int i = 0; i < 4; ++i) file.WriteLine();
}

// Offers the board's name with the extension REP and writes nothing if the user declines. The
// sections come in two groups, because only the first decides whether something is missing.
void WriteNetlistLoadReport(const NetlistLoadTally& tally, const std::string& backup) {
  std::string name = ChangeFileExtension(GetBoardFileName(), "REP");
  if (!AskNetlistReportFileName(name)) return;
  // The pairs refer to the lists in the tally without copying them, so the tally must outlive both
  // arrays.
  const std::pair<std::string, const std::vector<std::string>&> missing[]{
      {GetMessageText(242), tally.MissingDesignators},
      {GetMessageText(244), tally.MissingPins},
      {GetMessageText(245), tally.MissingPatterns},
      {"Parts Without a Designator                   : ", tally.PartsWithoutName},
  };
  const std::pair<std::string, const std::vector<std::string>&> others[]{
      {"Alternative Parts were used in Netlist Load: ", tally.AlternativeParts},
      {"Designators of Several Components            : ", tally.SharedDesignators},
      {"Designators Equal in 8 Characters            : ", tally.EqualDesignators},
      {"Nets Equal in 20 Characters                  : ", tally.EqualNets},
      {"Pins in Several Nets                         : ", tally.PinsInSeveralNets},
      {"Pins Told Apart by the Order of Their Pads   : ", tally.EqualPins},
      {"Diodes of Which Pin 1 Was Taken for K        : ", tally.NumberedDiodes},
      {"Pins That Copper Joins With Another Net      : ", tally.JoinedPins},
      {"Deleted Components                           : ", tally.DeletedComponents},
      {"Components Not in the Netlist That Were Kept : ", tally.KeptComponents},
      {"Deleted Nets                                 : ", tally.DeletedNets},
      {"Nets With Deleted Copper                     : ", tally.DeletedCopper},
  };
  TextFile file(TextEncoding::Utf8);
  {
    const BusyCursor busy;
    if (file.Create(name)) {
      if (!backup.empty()) {
        file.WriteLine("The Board As It Was Before : " + backup);
        file.WriteLine("Restore Backup brings it back until another backup is made.");
        file.WriteLine();
      }
      for (const auto& [heading, names] : missing) WriteReportSection(file, heading, names);
      // Looks at the first group only. The line can therefore stand above sections about
      // alternative parts or deleted nets.
      if (std::ranges::all_of(missing, [](const auto& section) { return section.second.empty(); })) {
        file.WriteLine("Nothing Missing");
        file.WriteLine();
      }
      for (const auto& [heading, names] : others) WriteReportSection(file, heading, names);
    }
  }
  // Closing comes after the hourglass is gone, and the viewer starts only if the file was closed
  // successfully.
  if (CloseWrittenFile(file)) LaunchFileViewer(name);
}

// The extents are computed first and read afterwards. No value means that there was nothing to
// measure, which the callers take as a sign of an empty board.
std::optional<WorldBox> GetBoardExtents() {
  if (!ComputeBoardExtents()) return std::nullopt;
  return WorldBox{GetBoardMinX(), GetBoardMinY(), GetBoardMaxX(), GetBoardMaxY()};
}

// New parts stand beside what the board had, and come into sight with it. The first ones leave room for the board.
void ShowLoadedParts(const std::optional<WorldBox>& before) {
  // Equal extents, also two empty ones, need just a redraw and leave the view where it is. If the
  // board had extents before, the view goes to the whole board. If it had none, the view goes to
  // the new parts with a margin around them.
  const std::optional<WorldBox> now = GetBoardExtents();
  if (now == before) return CallRedrawViewHook();
  if (before || !now) return ZoomToBoard();
  // The margin is a quarter of the longer side: parts covering 4000 by 2000 get 1000.
  const WorldBox view = GrowBox(*now, std::max(now->X2 - now->X1, now->Y2 - now->Y1) / 4);
  ZoomToArea(view.X1, view.Y1, view.X2, view.Y2);
}

// The user decides where the file knows little of the board. One that knows nothing and brings nothing is refused.
bool IsMeantForBoard(const NetlistFile& netlist, const std::string& fileName) {
  const int known = CountNamedComponents(netlist), all = CountList(FirstComponent());
  if (OperationAborted) return true;  // it ends before the backup
  if (known == 0 && netlist.Parts.empty() && BoardHasNets()) {
    ShowStopMessage("No Net In This File Joins Parts of This Board\r" + fileName);
    return false;
  }
  // At least half of the components must be known to go on without a question: 5 of 10 pass, 4 of
  // 10 ask. A board without components passes, as 0 >= 0.
  return 2 * known >= all || AskYesNoBox("Only " + LongToStr(known) + " of the " + LongToStr(all) +
                                             " components of this board are in this netlist. Load it all the same?",
                                         ButtonNo);
}

// False when the user stops what the command was about, or there is no backup of a board that isn't empty.
bool BackUpBefore(const std::string& what, std::string& backup) {
  // Nets count as well as extents, so a board that has nets but nothing to measure is still backed
  // up.
  const bool isEmpty = !GetBoardExtents() && !BoardHasNets();
  if (!isEmpty && !OperationAborted) {
    const StopAtEnd end;
    const ProgressPhase phase("Backing Up The Board", CountBoardRecords().Total());
    backup = BackUpBoard();
  }
  // Catches a stop during the backup and also one from before the call, for which the backup was
  // skipped. The message holds only as long as callers change nothing on the board before they
  // call this.
  if (OperationAborted) {
    ShowStopMessage("The board is as it was: " + what + " was stopped");
    return false;
  }
  // An empty name means that the backup failed. An empty board has none either, but there it is no
  // reason to ask.
  return isEmpty || !backup.empty() ||
         AskYesNoBox("The board could not be backed up, and " + what + " can't be undone. Go on all the same?",
                     ButtonNo);
}

}  // namespace

// Everything that can be refused comes before ReadNetlist: the confirmation, the file name, the
// setup dialog, the reading of the file, the check that it fits the board, and the backup. Only
// then is the board changed, and the view and the reports follow.
void LoadNetlistCommand() {
  if (BoardHasNets() && !ConfirmReloadNetlist()) return;
  // Check box 102 of the setup dialog is bound to this same option. The scope must therefore begin
  // before the dialog and last through ReadNetlist, or the user's choice would not hold for this
  // load.
  const ValueScope onlyThisTime(Options->NetlistLoadDeleteUnconnectedComponents, false);
  std::string name, backup;
  if (!AskNetlistFileToLoad(name) || TNetlistLoadSetupDialog().Run() != ButtonOk) return;
  // Must be taken before the load, since ShowLoadedParts compares it with the extents afterwards.
  const std::optional<WorldBox> before = GetBoardExtents();
  NetlistLoadTally tally;
  {
    const BusyCursor busy;
    const std::optional<NetlistFile> netlist = LoadNetlistFile(name);
    // The order matters: the file must be readable before it can be compared with the board, and a
    // backup is made only for a file that is accepted.
    if (!netlist || !IsMeantForBoard(*netlist, name) || !BackUpBefore("loading a netlist", backup)) return;
    tally = ReadNetlist(*netlist);
  }
  ShowLoadedParts(before);
  if (Options->NetlistLoadReportDialog) TNetsLoadedDialog(tally, backup).Run();
  if (Options->NetlistLoadReportFile) WriteNetlistLoadReport(tally, backup);
}

// The board is marked as modified only after the user has confirmed and the backup is settled, so
// a refusal leaves it untouched.
void ClearNetlistCommand() {
  if (!RequireNetsLoaded()) return;
  std::string backup;
  if (!ConfirmClearConnections() || !BackUpBefore("clearing the netlist", backup)) return;
  MarkBoardModified();
  ClearNetlist();
  CallRedrawViewHook();
}

void ShowConnectionLengthCommand() {
  int open = 0;
  // Adds 1 for each connection that isn't routed, as the negated bool counts as 0 or 1.
  ForEachConnection([&](Connection* connection) { open += !IsConnectionRouted(connection); });
  // One division serves both units, so the total has to be in mils for inches and in millimetres
  // for metres. A total of 12345 is shown as 12.345, padded on the left to seven characters.
  ShowStopMessage(GetMessageText(238) + ": " + PadLeftTo(FormatFixed(double(GetTotalUnroutedLength()) / 1000, 3), 7) +
                  (IsDisplayImperial() ? " inches" : " m") + "\rOf Connections That Are Open : " + LongToStr(open));
}

void ExportNetlistCommand() {
  // A board with components can be exported without nets; nets are required only when there is no
  // component.
  if (!FirstComponent() && !RequireNetsLoaded()) return;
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
  // Stands before the test of the result, so that the lost selection is redrawn after a failed run
  // too.
  CallRedrawViewHook();  // nothing is selected any more
  if (!generated) return;
  ClearInfoLists();
  for (const std::string& node : nodes) AddInfoLine(node);
  // The lines must all be in the list before it is sorted, and sorted before the dialog shows
  // them.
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
  // The derived name can hit an input: comparing A.REP with B.NET gives A.Rep, the first file
  // itself where case doesn't count. The question is repeated until the name differs from both,
  // and declining it ends the command before anything is written.
  while (IsSameFile(report, first) || IsSameFile(report, second))
    if (!AskNetlistReportFileName(report)) return;
  const BusyCursor busy;
  if (CompareNetlistFiles(first, second, report)) LaunchFileViewer(report);
}

// Runs the file against the board, then lists what could not be carried out or was doubtful. The
// remarks are shown even if the board did not change, as they may tell why.
void RunEcoFileCommand() {
  std::string name;
  if (!AskExistingFileName("", name, "ECO", 0)) return;
  const std::optional<WorldBox> before = GetBoardExtents();
  EcoRemarks remarks;
  {
    const BusyCursor busy;
    // TakeBackStoppedWork is asked only after a run that succeeded. If it reports true, the
    // command ends without marking the board or showing remarks.
    if (!RunEcoFile(name, &remarks) || TakeBackStoppedWork()) return;
  }
  if (HasStepChanges()) {
    MarkBoardModified();
    ShowLoadedParts(before);
  } else {
    ShowStopMessage("No Changes For This Board In " + name);
  }
  const std::pair<const char*, const std::vector<std::string>&> sections[]{
      {"Not On This Board", remarks.Missing},
      {"Records That Are Not Carried Out", remarks.Unknown},
      {"Parts Without A Fitting Pattern In The Libraries", remarks.LeftOut},
      {"Nets Joined With One Of The Same Name", remarks.Joined},
      {"Designators That Several Components Bear", remarks.Shared},
      {"Names Known Only By Their Beginning", remarks.Unsure},
  };
  ClearInfoLists();
  for (const auto& [heading, lines] : sections) {
    if (lines.empty()) continue;
    AddInfoLine(std::string(heading) + " : " + LongToStr(std::int64_t(lines.size())));
    for (const std::string& line : lines) AddInfoLine("    " + line);
  }
  SetInfoTitle(ExtractFileName(name));
  // Empty sections added no lines, so a run without remarks opens no dialog.
  if (GetInfoLineCount()) ShowInfoDialog();
}

}  // namespace kdx
