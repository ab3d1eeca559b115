// net_selection.cpp: the commands that select by what is connected, off the grid or locked.
#include "netlist/commands/net_selection.h"

#include <cmath>
#include <set>

#include "boarddb/flags.h"
#include "boarddb/pad.h"
#include "boarddb/polygon.h"
#include "boarddb/undo.h"
#include "boarddb/walks.h"
#include "clearance/sweeps.h"
#include "clearance/touch_search.h"
#include "common/cursor.h"
#include "common/lengths.h"
#include "common/progress.h"
#include "common/slots.h"
#include "common/status_line.h"
#include "edit/net_choice.h"
#include "edit/prompts.h"
#include "edit/selection.h"
#include "view/point_input.h"

namespace kdx {

namespace {

// Each round takes one point, probes for the copper there and selects what the probe returns. The
// loop goes on until the prompt is refused, and each point gets an undo group of its own. The two
// commands below differ only in followContacts, which goes into the probe's modes.
void SelectCopperFromPoints(const char* undoName, bool followContacts) {
  while (PromptPhysicalNetStart()) {
    BeginUndoGroup(undoName);
    DeselectBeforeSelecting();
    ClearStatusTexts();
    const AbortAside once;  // Escape ends this search, not the command
    const BusyCursor busy;
    const TouchModes modes{.FollowContacts = followContacts, .PassOverHidden = RegionVisibleOnly, .DrawTouched = false};
    // The lambda ends the life of SelectionAside with the probe. The loop below reads and changes
    // selection, so it must not run while that object still lives.
    const HitList touched = [&] {
      const SelectionAside selection;
      return ProbePoint(LastClick.X, LastClick.Y, GetCurrentLayer(), modes);
    }();
    ChangedArea changed;
    std::set<Polygon*> polygons;  // that stand for what they have poured
    for (PrimitiveHeader* copper : touched) {
      if (Polygon* const polygon = PolygonOf(copper); IsLinked(polygon)) {
        // Twenty touched tracks of one polygon select it once: insert reports true only for the
        // first of them.
        if (polygons.insert(polygon).second) SelectPolygonWithUndo(polygon);
      } else if (!IsPrimitiveSelected(copper)) {
        SelectPlain(copper);
        changed.Add(copper);
      }
    }
  }
  UpdateStatusLine();
}

bool IsOffGrid(Length coordinate, Length origin) {
  // std::remainder measures to the nearest grid line on either side. With a grid of 25, offsets of
  // 49 and 51 give -1 and 1, where fmod would give 24 for the first.
  return std::abs(std::remainder(double(coordinate) - origin, GetSnapGrid())) > textFileStep;
}

}  // namespace

void HighlightConnectionCommand() { SelectCopperFromPoints("Highlight Connection", false); }
void SelectPhysicalNetCommand() { SelectCopperFromPoints("Select Physical Net", true); }

void ToggleNetSelectionCommand() {
  for (Net* net = nullptr; PromptSelectConnectionLoop(net);) {
    BeginUndoGroup("Toggle " + net->Name);
    DeselectBeforeSelecting();
    const UndoRecordingScope recording;
    ToggleNetSelection(net);
  }
}

void SelectOffGridPadsCommand() {
  BeginUndoGroup("Select Off Grid Pads");
  DeselectBeforeSelecting();
  const auto select = [](Pad* pad) {
    if (IsProxyPad(pad)) return;
    // A pad on a hidden layer counts as on the grid, so it is deselected and not just passed over.
    const bool isOff = !IsOnHiddenLayer(pad) && (IsOffGrid(pad->X, GetOriginX()) || IsOffGrid(pad->Y, GetOriginY()));
    (isOff ? SelectPlain : DeselectPlain)(pad);
  };
  ForEachPad(select);
  ForEachOwnedPad(select);
  CallRedrawViewHook();
}

void SelectLockedCommand() {
  BeginUndoGroup("Select Locked");
  const BusyCursor busy;
  const auto select = [](PrimitiveHeader* primitive) {
    if (IsLinked(PolygonOf(primitive))) return;  // goes with its polygon
    // Toggling only where the two states differ makes the selection equal to the locks. A selected
    // primitive that isn't locked is dropped, so no deselecting is needed beforehand.
    if (IsLocked(primitive) != IsPrimitiveSelected(primitive)) ToggleSelection(primitive);
  };
  ForEachPolygon(select);
  ForEachTrack(select);
  ForEachFill(select);
  ForEachPad(select);
  ForEachArc(select);
  ForEachVia(select);
  ForEachString(select);
  ForEachComponent(select);
}

}  // namespace kdx
