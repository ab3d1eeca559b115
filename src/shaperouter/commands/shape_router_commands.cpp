// shape_router_commands.cpp: hands the board to the router, starts it, and takes the routes back.
#include "shaperouter/commands/shape_router_commands.h"

#include <optional>
#include <string>
#include <unordered_set>
#include <vector>

#include "boarddb/board.h"
#include "boarddb/lists.h"
#include "boarddb/settings.h"
#include "boarddb/statistics.h"
#include "boarddb/walks.h"
#include "common/cursor.h"
#include "common/file_dialogs.h"
#include "common/file_names.h"
#include "common/file_viewer.h"
#include "common/messages.h"
#include "common/names.h"
#include "common/program_dialog.h"
#include "common/progress.h"
#include "common/slots.h"
#include "common/status_line.h"
#include "common/texts.h"
#include "common/window_helpers.h"
#include "platform/programs.h"
#include "shaperouter/commands/do_list_dialog.h"
#include "shaperouter/design_file.h"
#include "shaperouter/design_names.h"
#include "shaperouter/route_import.h"
#include "shaperouter/script_file.h"

namespace kdx {

namespace {

// Hands the board to an outside router and takes its routes back. ExportShapeBasedDesign writes
// the design with its script and batch file, RunShapeBasedRouter or RunRouterBatch starts the
// router, and ImportShapeBasedRoutes reads what it has routed. The two paths here link the
// commands: what one of them used is offered by the next. Every command asks for its file, so none
// depends on another having run before.
std::string designPath, rememberedBatch;  // of the last export or run

// RouterProgram is an index into this list: 1 means sp10.exe. The order must match the entries of
// choice box 120, and ExportShapeBasedDesign checks against the same count of 5.
constexpr const char* routerPrograms[] = {"sp4p.exe", "sp10.exe", "sp20.exe", "sp50.exe", "spDOS.exe"};

// Compares the names as PinReferences gives them. A double name only brings up a message; the
// export goes on.
void CheckNetNamesUnique() {
  std::unordered_set<std::string> names;
  bool isUnique = true;
  const PinReferences references;
  // The insert stands to the right of &=, so it runs for every net, also after the first double
  // one.
  ForEachNet([&](Net* net) { isUnique &= names.insert(references.NetName(net)).second; });
  if (!isUnique) ShowStopMessage("Net names are not unique. Veltway will merge them.");
}

// The controls are bound to the settings handed in, not to a copy, so these must outlive the
// dialog. The unit is settled once, when the dialog is made, and holds for all its lengths.
class TSetupCctDialog : public TProgramDialog {
 public:
  explicit TSetupCctDialog(ShapeRouterSettings& s) : TProgramDialog("SETUP_CCT") {
    const bool inMil = IsDisplayImperial();
    BindLength(401, s.PinSetback, inMil, 0, maxCoordinate);
    BindLength(402, s.SlantSetback, inMil, 0, maxCoordinate);
    BindLength(403, s.BendSetback, inMil, 0, maxCoordinate);
    BindLength(404, s.TJunctionSetback, inMil, 0, maxCoordinate);
    BindLength(408, s.SeedViaDistance, inMil, 0, maxCoordinate);
    // The grids go through the helpers for real lengths, so they get their own binding. Each
    // lambda keeps copies of the number and the pointer, as the loop variables are gone when it
    // runs.
    for (const auto& [id, grid] : {std::pair(406, &s.WireGrid), {407, &s.ViaGrid}}) {
      LimitLength(id, inMil, 0, maxCoordinate);
      Bind([=, this, id = id, grid = grid] { SetRealLengthEditValue(*this, id, *grid, inMil); },
           [=, this, id = id, grid = grid] { *grid = GetRealLengthEditValue(*this, id, *grid, inMil).value; });
    }
    BindInt(409, s.RoutePasses, 0, 32767);
    BindInt(410, s.CleanPasses, 0, 32767);
    BindInt(411, s.FanoutPasses, 0, 32767);
    BindInt(412, s.FilterPasses, 0, 32767);
    for (const auto& [id, flag] : std::initializer_list<std::pair<int, bool*>>{{201, &s.PinSetbackOn},
                                                                               {202, &s.SlantSetbackOn},
                                                                               {203, &s.BendSetbackOn},
                                                                               {204, &s.TJunctionSetbackOn},
                                                                               {205, &s.BusPass},
                                                                               {206, &s.QuitWhenDone},
                                                                               {208, &s.SeedVias},
                                                                               {209, &s.CriticPass},
                                                                               {210, &s.FanoutPass},
                                                                               {211, &s.MiterPass},
                                                                               {212, &s.RecornerPass},
                                                                               {213, &s.FanoutPowerPins},
                                                                               {214, &s.FanoutSignalPins},
                                                                               {215, &s.BusDiagonal},
                                                                               {216, &s.FanoutIn},
                                                                               {217, &s.FanoutOut},
                                                                               {218, &s.FanoutShareVias},
                                                                               {219, &s.FanoutSharePads},
                                                                               {220, &s.ForceVias},
                                                                               {221, &s.SpreadPass},
                                                                               {222, &s.RemoveConflicts},
                                                                               {223, &s.UseAdvancedDo},
                                                                               {224, &s.ReorderNets},
                                                                               {225, &s.ProtectPreRoutes},
                                                                               {226, &s.Adv10},
                                                                               {227, &s.Hyb10},
                                                                               {228, &s.Dfm10},
                                                                               {229, &s.MinimizePins}})
      BindCheck(id, *flag);
    BindRadio({301, 302, 303, 304}, s.SortMethod);
    BindRadio({305, 306}, s.SortDirection);
    BindChoice(120, s.RouterProgram);
    // What the list of commands depends on holds at once.
    OnClick(3, [this, &s] {
      // Written before the list of commands opens, because that dialog enables its controls by
      // these flags.
      s.Adv10 = IsChecked(226);
      s.Hyb10 = IsChecked(227);
      s.Dfm10 = IsChecked(228);
      s.RouterProgram = static_cast<std::int16_t>(GetChoice(120));
      RunAdvDoDialog();
    });
  }
};

}  // namespace

// Compares the settings instead of asking which button closed the dialog, since the button for the
// list of commands writes some of them before OK. Values that end up as they were don't mark the
// board.
void RunSetupCctDialog() {
  ShapeRouterSettings& settings = GetShapeRouterSettings();
  const ShapeRouterSettings before = settings;
  TSetupCctDialog(settings).Run();
  if (settings != before) MarkBoardModified();  // Cancel keeps what the list of commands depends on
}

namespace {

struct Companions {
  bool Script = true, Batch = true;  // which are written
};

// The files beside the design may have been changed by hand. Nothing when the user wants none of it.
std::optional<Companions> AskAboutCompanions(const std::string& design) {
  // Here the two flags mean that a file is there, not that it is to be written; the answer below
  // turns them round.
  Companions there{false, false};
  std::string names;
  const auto look = [&](const char* extension, bool& isThere) {
    const std::string name = ChangeFileExtension(design, extension);
    if (!FileExists(name)) return;
    isThere = true;
    names += name + '\r';
  };
  look("do", there.Script);
  // Both count as part of the script: one of them alone is enough for No to hold back the script.
  if (GetShapeRouterSettings().UseAdvancedDo) look("ado", there.Script), look("pdl", there.Script);
  look("bat", there.Batch);
  // Nothing would be overwritten, so there is no question and both are written.
  if (names.empty()) return Companions();
  const int answer = AskOverwriteFile(names);
  if (answer == ButtonYes) return Companions();
  // No keeps what is there and writes the rest: with only a batch file present, the script is
  // written and the batch file is not.
  if (answer == ButtonNo) return Companions{!there.Script, !there.Batch};
  // With any other answer the export ends before it has written anything.
  return std::nullopt;
}

}  // namespace

void ExportShapeBasedDesign() {
  const int choice = GetShapeRouterSettings().RouterProgram;
  // A number outside the list gives no program, and the batch file is then written for the name
  // VELTWAY.
  std::string program = choice >= 0 && choice < 5 ? routerPrograms[choice] : "";
  const bool isFound = !program.empty() && SearchOnPath(program);
  std::string name = ChangeFileExtension(GetBoardFileName(), "dsn");
  // The design is offered beside the router when that directory can be written to; the x is only a
  // name to try it with. Otherwise it stays beside the board.
  if (isFound && IsWritable(ExtractDirectory(program) + "/x"))
    name = ExtractDirectory(program) + "/" + ExtractFileName(name);
  if (!AskDesignFileName(name)) return;
  const std::optional<Companions> wanted = AskAboutCompanions(name);
  // Both questions come before the paths are remembered and the records renumbered, so giving up
  // here changes neither.
  if (!wanted) return;
  designPath = name;
  rememberedBatch = ChangeFileExtension(name, "bat");
  CheckNetNamesUnique();
  RenumberBoardRecords();
  {
    // The block ends the busy cursor and gives the windows back before the status line is drawn
    // anew.
    const BoardWindowsDisabled disabled;
    const BusyCursor busy;
    CountPrimitivesForProgress();
    const BoardStatistics& s = boardStatistics;
    // The length of the progress bar, one step for each record counted: 100 tracks, 20 pads and 3
    // nets alone make 128 with the 5 added.
    const int lines = s.Arcs + s.Components + s.Fills + s.Nets + s.Pads + s.Strings + s.Tracks + s.Vias + 5;
    const ProgressPhase phase(LoadResourceText(368) + " " + name + " (Shape Based design file)", lines, true);
    // The order matters: the script is written only after the design has succeeded, and the batch
    // file only after both. A script that isn't wanted counts as done and doesn't hold back the
    // batch file.
    if (WriteDesignFile(name) && (!wanted->Script || WriteScriptFile(name)) && wanted->Batch)
      WriteBatchFile(isFound ? ExtractFileName(program) : "VELTWAY", name);
  }
  ClearStatusTexts();
  UpdateStatusLine();
}

void RunShapeBasedRouter() {
  // Before the first export or run there is no path, and the pattern lets the user look for a
  // file.
  std::string name = designPath.empty() ? "*.dsn" : designPath;
  if (!AskExistingFileName("Command line:", name, "DSN", 0)) return;
  designPath = name;
  std::string program = "SPECCTRA.EXE";
  const bool isFound = SearchOnPath(program);
  std::vector<std::string> line = RouterCommandLine(program, name);
  // Only a program that was found has a directory to take this file from. Without one the start is
  // still tried, and its failure brings the message below.
  if (isFound) line.insert(line.end(), {"-p", ExtractDirectory(program) + "/sp.pas"});
  if (GetShapeRouterSettings().QuitWhenDone) line.push_back("-quit");
  // The first entry is the program and the rest are its arguments, so RouterCommandLine must give
  // at least one entry.
  if (!LaunchProgram(line[0], {line.begin() + 1, line.end()}))
    ShowStopMessage("The router SPECCTRA.EXE was not found on the PATH");
}

void RunRouterBatch() {
  std::string name = rememberedBatch.empty() ? "*.bat" : rememberedBatch;
  if (!AskExistingFileName("Command line:", name, "BAT", 0)) return;
  // Remembered before the start, so a file that can't be run is offered again, and the import
  // begins in its directory.
  rememberedBatch = name;
  if (!StartProgram(name, {}, ExtractDirectory(name))) ShowStopMessage("This file can't be run here\r" + name);
}

namespace {

// Keeps the busy cursor to the reading itself, so that it is gone when a question or message
// follows.
RouteImport ReadRoutes(const std::string& name, RouteStrangers& strangers, bool mayTakeRest) {
  const BusyCursor busy;
  return ReadRouteFile(name, &strangers, mayTakeRest);
}

// Shows at most ten names, to keep the box small: with 13 strangers it lists ten and adds "and 3
// more".
bool AskTakeOtherRoutes(const RouteStrangers& strangers, const std::string& fileName) {
  constexpr std::size_t most = 10;
  std::string names;
  for (std::size_t i = 0; i < std::min(strangers.Names.size(), most); ++i) names += "\r" + strangers.Names[i];
  if (strangers.Names.size() > most) names += "\rand " + std::to_string(strangers.Names.size() - most) + " more";
  return AskYesNoBox("These routes name what this board does not have:" + names +
                         "\rImport the others, in place of the present routes?\r" + fileName,
                     ButtonYes);
}

}  // namespace

void ImportShapeBasedRoutes() {
  std::string router = "sp10.exe";
  // Looks first beside the last batch file, then beside the router if it is on the path, and last
  // beside the board. SearchOnPath runs only when no batch file is remembered.
  const std::string directory = ExtractDirectory(!rememberedBatch.empty() ? rememberedBatch
                                                 : SearchOnPath(router)   ? router
                                                                          : GetBoardFileName());
  const std::string files = "*.ses;*.rte";
  // Without a directory the pattern stands alone, as a slash before it would mean the root.
  std::string name = directory.empty() ? files : directory + "/" + files;
  if (!AskExistingFileName("Shape Based Routes File", name, "rte", 0)) return;
  RouteStrangers strangers;
  // The first reading doesn't accept strangers. Only when they are few and the user agrees is the
  // file read again, this time taking the rest, and the second result goes through the same checks
  // below.
  RouteImport result = ReadRoutes(name, strangers, false);
  if (result == RouteImport::OtherBoard && strangers.AreFew) {
    if (!AskTakeOtherRoutes(strangers, name)) return;
    result = ReadRoutes(name, strangers, true);
  }
  if (result == RouteImport::Aborted) return CallRedrawViewHook();
  if (result == RouteImport::Unreadable) return;
  // This result must come with at least one name, as the first one is shown.
  if (result == RouteImport::OtherBoard)
    return ShowStopMessage("These routes don't fit this board: it has no " + strangers.Names[0] + "\r" + name);
  if (result == RouteImport::CutOff) return ShowStopMessage(GetMessageText(124) + "\r" + name);
  if (result == RouteImport::NoRoutes) return ShowStopMessage("No Routes Found In " + name);
  // Only results that brought routes get this far. Unmatched is one of them, so the board is
  // marked and redrawn before its message comes up.
  MarkBoardModified();
  CallRedrawViewHook();
  if (result == RouteImport::Unmatched) ShowUnmatchedShapeRoutesMessage();
}

}  // namespace kdx
