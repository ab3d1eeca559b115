// select_commands.cpp: selecting by kind, layer and hole size, all at once, and one by one.
#include "edit/select_commands.h"

#include "boarddb/board.h"
#include "boarddb/component.h"
#include "boarddb/flags.h"
#include "boarddb/recorders.h"
#include "boarddb/via.h"
#include "boarddb/walks.h"
#include "clearance/sweeps.h"
#include "common/cursor.h"
#include "common/lengths.h"
#include "common/progress.h"
#include "common/value_prompts.h"
#include "edit/component_choice.h"
#include "edit/picking.h"
#include "edit/prompts.h"
#include "edit/selection.h"
#include "platform/input.h"
#include "view/repaint.h"

namespace kdx {
namespace {

using ChangeSelection = void (*)(PrimitiveHeader*);

// Opens the undo group before DeselectBeforeSelecting runs, so that what this changes belongs to
// the command's own group. The commands that deselect open their group directly and skip this
// step.
void BeginSelecting(std::string_view undoGroup) {
  BeginUndoGroup(undoGroup);
  DeselectBeforeSelecting();
}

void ChangeFreePrims(ChangeSelection change) {
  const BusyCursor busy;
  ForEachFreePrimitive(change);
}

void ChangeLayer(ChangeSelection change) {
  const BusyCursor busy;
  // Read once, so the whole walk compares with the same layer.
  const int layer = GetCurrentLayer();
  ForEachFreePrimitive([=](PrimitiveHeader* primitive) {
    // A via joins layers, so it is judged by its layer pair and not by its Layer field.
    const bool isVia = primitive->Kind == RecordKind::Via;
    if (isVia ? IsViaOnPairLayer(static_cast<Via*>(primitive), layer) : primitive->Layer == layer) change(primitive);
  });
}

// Sets one state everywhere, so nothing needs deselecting first. Components go through
// SetComponentSelected, since the second walk covers free primitives only. The view is redrawn as
// a whole instead of gathering a changed area.
void ChangeAll(std::string_view undoGroup, bool select) {
  {
    const BusyCursor busy;
    BeginUndoGroup(undoGroup);
    const ChangeSelection change = select ? SelectPlain : DeselectPlain;
    ForEachComponent([=](Component* component) { SetComponentSelected(component, select); });
    ForEachFreePrimitive(change);
  }
  RedrawWholeView();
}

void TogglePicked(PrimitiveHeader* picked) {
  ToggleSelection(picked);
  FollowPicked(picked);
}

// T follows from the type of the prompt, so one loop serves arcs, components, pads and the rest.
// It ends when the prompt returns false or OperationAborted is set, and the toggles of a run come
// under the one undo group opened here.
template <class T>
void ToggleUntilEscape(std::string_view undoGroup, bool (*prompt)(T*&)) {
  BeginSelecting(undoGroup);
  for (T* found = nullptr; !OperationAborted && prompt(found);) TogglePicked(found);
}

void SelectHoles(Length size) {
  const BusyCursor busy;
  ChangedArea changed;
  const auto select = [&](auto* primitive) {
    // Sizes are compared in file steps, so two that differ by less than a step can count as the
    // same. What is already selected is skipped, which keeps it out of the changed area.
    if (InFileSteps(primitive->HoleSize) != InFileSteps(size) || IsPrimitiveSelected(primitive) ||
        IsOnHiddenLayer(primitive))
      return;
    SelectPlain(primitive);
    changed.Add(primitive);
  };
  // Owned vias and pads have walks of their own, so four walks are needed to reach the free and
  // the owned ones.
  ForEachVia(select);
  ForEachOwnedVia(select);
  ForEachPad(select);
  ForEachOwnedPad(select);
}

}  // namespace

void SelectFreePrimsCommand() {
  BeginSelecting("Select Free Prims");
  ChangeFreePrims(SelectWithCheck);
}

void DeselectFreePrimsCommand() {
  BeginUndoGroup("Deselect Free Prims");
  ChangeFreePrims(DeselectWithCheck);
}

void SelectLayerCommand() {
  BeginSelecting("Select Layer");
  ChangeLayer(SelectWithCheck);
}

void DeselectLayerCommand() {
  BeginUndoGroup("Deselect Layer");
  ChangeLayer(DeselectWithCheck);
}

void SelectAllCommand() { ChangeAll("Select All", true); }
void DeselectAllCommand() { ChangeAll("Deselect All", false); }

void SelectHoleSizeCommand() {
  // Static, so the prompt starts from the size entered last, and from 30 mil the first time.
  static Length SelectHoleSizeValue = Mil(30);
  BeginSelecting("Select Hole Size");
  bool inMil = IsDisplayImperial();
  // Asks again after each size without deselecting in between, so entering 30 and then 40 mil
  // leaves the holes of both sizes selected.
  while (!OperationAborted && EnterLengthById(SelectHoleSizeValue, inMil, 0, 50'000'000, 121))
    SelectHoles(SelectHoleSizeValue);
}

void SelectItemCommand() {
  // Picked before BeginSelecting, so the pick still meets the selection as the user sees it.
  PrimitiveHeader* const item = PickItemForSelect();
  BeginSelecting("Select Item");
  item ? TogglePicked(item) : Beep();
}

void ToggleArcsCommand() { ToggleUntilEscape("Toggle Arcs", PromptSelectArc); }
void ToggleComponentsCommand() { ToggleUntilEscape("Toggle Components", PromptSelectComponent); }
void ToggleFillsCommand() { ToggleUntilEscape("Toggle Fills", PromptSelectFill); }
void TogglePadsCommand() { ToggleUntilEscape("Toggle Pads", PromptSelectBoardPad); }
void ToggleStringsCommand() { ToggleUntilEscape("Toggle Strings", PromptSelectString); }
void ToggleTracksCommand() { ToggleUntilEscape("Toggle Tracks", PromptSelectTrack); }
void ToggleViasCommand() { ToggleUntilEscape("Toggle Vias", PromptSelectVia); }

void TogglePolygonsCommand() {
  BeginSelecting("Toggle Polygons");
  for (Polygon* polygon = nullptr; !OperationAborted && PromptSelectPolygon(polygon);) {
    // The prompt can succeed without a polygon; it is then simply asked again.
    if (!polygon) continue;
    // Each polygon gets an undo group of its own, unlike the toggles of ToggleUntilEscape.
    BeginUndoGroup("Toggle Polygon");
    TogglePicked(polygon);
  }
}

}  // namespace kdx
