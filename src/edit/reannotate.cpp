// reannotate.cpp: gives the components new designators in the order in which they lie on the board.
#include "edit/reannotate.h"

#include <algorithm>
#include <map>
#include <string>
#include <tuple>
#include <vector>

#include "boarddb/board.h"
#include "boarddb/component.h"
#include "boarddb/lists.h"
#include "boarddb/undo.h"
#include "clearance/sweeps.h"
#include "common/cursor.h"
#include "common/file_dialogs.h"
#include "common/file_viewer.h"
#include "common/messages.h"
#include "common/names.h"
#include "common/program_dialog.h"
#include "common/slots.h"
#include "common/strings.h"
#include "edit/used_designators.h"
#include "netlist/designators.h"
#include "platform/text_file.h"

namespace kdx {
namespace {

// Renumbers the components by where they lie on the board and writes the pairs of old and new
// designators to a file. ReannotateCommand asks for the file and then for the mode, which stays in
// AnnotateMode for OrderOf and ChooseDesignators to read. ChooseDesignators works out the new
// names without changing a component. Only once the file is written does the command rename the
// components, under one undo group.
enum AnnotateModes { ColumnsUp, ColumnsDown, RowsUp, RowsDown, ByPosition };
int AnnotateMode = ColumnsUp;

bool AskAnnotateMode() {
  TProgramDialog dialog("SETUP_ANNOTATE");
  dialog.BindRadio({101, 102, 103, 104, 105}, AnnotateMode);
  return dialog.Run() == ButtonOk;
}

// The cell of 100 mil that the middle of the component lies in, as the mode orders them.
std::tuple<Length, Length> OrderOf(const Component* component) {
  // 100 mil are 1,000,000 units, so a middle at X 2,500,000 and Y 1,900,000 lies in cell (2, 1).
  // Components in the same cell compare equal, however they lie within it.
  constexpr Length cell = 1'000'000;
  const WorldPoint middle = MiddleOf(GetOwnBox(component));
  const Length x = middle.X / cell, y = middle.Y / cell;
  // The first value decides and the second breaks ties: for RowsDown cell (2, 1) becomes (-1, 2),
  // so rows with greater Y come first, each in order of rising X.
  switch (AnnotateMode) {
    case ColumnsUp: return {x, y};
    case ColumnsDown: return {x, -y};
    case RowsUp: return {y, x};
    case RowsDown: return {-y, x};
    default: return {0, 0};
  }
}

// "R" of "R12" and "R12A"; of "5.0V/3.3V1" all but the number at its end.
std::string PrefixOf(const std::string& designator) {
  const auto digit = std::ranges::find_if(designator, IsDigit);
  if (digit != designator.begin()) return {designator.begin(), digit};
  // A name that starts with a digit is cut from its end instead. "12" leaves an empty prefix, so
  // its new name is the bare number or position.
  return {designator.begin(), std::find_if_not(designator.rbegin(), designator.rend(), IsDigit).base()};
}

std::string PositionName(const Component* component) {
  const auto part = [](Length coordinate) {
    // In mils a step is 100 mil, so 2350 mil gives 23 and the part "023"; otherwise it is a whole
    // millimetre.
    const Length steps = IsDisplayImperial() ? UnitsToWholeMils(coordinate) / 100 : UnitsToWholeMm(coordinate);
    return PadLeftWith(std::to_string(steps), '0', 3);
  };
  return part(component->X) + "_" + part(component->Y);
}

struct Renaming {
  kdx::Component* Component;
  std::string Old, New;
};

std::vector<Renaming> ChooseDesignators() {
  std::vector<Renaming> renamings;
  for (Component* component = FirstComponent(); component; AdvanceComponent(component))
    if (component->Designator) renamings.push_back({component, GetComponentDesignatorText(component), {}});
  // Stable, so components of one cell, and all of them in ByPosition, keep the order of the walk.
  std::stable_sort(renamings.begin(), renamings.end(),
                   [](const Renaming& a, const Renaming& b) { return OrderOf(a.Component) < OrderOf(b.Component); });

  UsedDesignators used;
  std::map<std::string, int> counters;
  for (Renaming& renaming : renamings) {
    const std::string prefix = PrefixOf(renaming.Old);
    // "r1" and "R2" share one counter, though each keeps its own spelling of the prefix.
    const int number = ++counters[UpperCase(TrimBlanks(prefix))];
    renaming.New = prefix + (AnnotateMode == ByPosition ? PositionName(renaming.Component) : std::to_string(number));
    while (used.Contains(renaming.New)) renaming.New = IncrementDesignator(renaming.New, "1");
    used.Add(renaming.New);
  }
  // Done last, so that names which stay as they are were still counted and marked as used.
  std::erase_if(renamings, [](const Renaming& renaming) { return renaming.New == renaming.Old; });
  return renamings;
}

// For the schematic. False when it could not be written whole, which has been reported.
bool WriteChangeFile(const std::string& fileName, const std::vector<Renaming>& renamings) {
  TextFile file;
  if (file.Create(fileName))
    for (const Renaming& renaming : renamings) file.WriteLine(renaming.Old + " " + renaming.New);
  return CloseWrittenFile(file);
}

}  // namespace

void ReannotateCommand() {
  if (!FirstComponent()) return ShowNoComponentsPlacedMessage();
  std::string fileName = ChangeFileExtension(GetBoardFileName(), "WAS");
  if (!AskBackAnnotationFileName(fileName) || !AskAnnotateMode()) return UpdateStatusLine();
  {
    const BusyCursor busy;
    const std::vector<Renaming> renamings = ChooseDesignators();
    // Nothing on the board has changed yet, so a failed write leaves the designators as they were.
    if (!WriteChangeFile(fileName, renamings)) return;
    BeginUndoGroup("Reannotate");
    ChangedArea changed;
    for (const Renaming& renaming : renamings) {
      // Added before and after the renaming, as the new text may cover a different area than the
      // old one.
      changed.Add(renaming.Component->Designator);
      RenameComponent(renaming.Component, renaming.New);
      changed.Add(renaming.Component->Designator);
    }
    if (!renamings.empty()) MarkBoardModified();
  }
  LaunchFileViewer(fileName);
  UpdateStatusLine();
}

}  // namespace kdx
