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

void BeginSelecting(std::string_view undoGroup) {
  BeginUndoGroup(undoGroup);
  DeselectBeforeSelecting();
}

// What lies on the board itself.
void ForEachFreePrimitive(Procedure<PrimitiveHeader> procedure) {
  const auto visit = [&](PrimitiveHeader* primitive) { procedure(primitive); };
  ForEachTrack(visit);
  ForEachVia(visit);
  ForEachArc(visit);
  ForEachString(visit);
  ForEachFill(visit);
  ForEachPad(visit);
  ForEachPolygon(visit);
}

void ChangeFreePrims(ChangeSelection change) {
  const BusyCursor busy;
  ForEachFreePrimitive(change);
}

void ChangeLayer(ChangeSelection change) {
  const BusyCursor busy;
  const int layer = GetCurrentLayer();
  ForEachFreePrimitive([=](PrimitiveHeader* primitive) {
    const bool isVia = primitive->Kind == RecordKind::Via;
    if (isVia ? IsViaOnPairLayer(static_cast<Via*>(primitive), layer) : primitive->Layer == layer) change(primitive);
  });
}

void ChangeAll(std::string_view undoGroup, bool select) {
  {
    const BusyCursor busy;
    const AbortAside whole;
    BeginUndoGroup(undoGroup);
    const ChangeSelection change = select ? SelectPlain : DeselectPlain;
    ForEachComponent([=](Component* component) {
      if (IsPrimitiveSelected(component) != select) {
        RecordSelectionChange(RecordKind::Component, component, select, !select);
        return select ? SelectComponentWithMembers(component) : DeselectComponentWithMembers(component);
      }
      for (TextString* text : {component->Designator, component->Comment}) change(text);
      ForEachComponentPrimitive(component, change);
    });
    ForEachFreePrimitive(change);
  }
  RedrawWholeView();
}

template <class T>
void ToggleUntilEscape(std::string_view undoGroup, bool (*prompt)(), T*& picked) {
  BeginSelecting(undoGroup);
  while (!OperationAborted && prompt()) ToggleSelection(picked);
}

PrimitiveHeader* PickedItem(PickCode code) {
  switch (code) {
    case PickCode::TrackEnd:
    case PickCode::Track: return PickedTrack;
    case PickCode::Fill: return PickedFill;
    case PickCode::Pad: return PickedPad;
    case PickCode::Via: return PickedVia;
    case PickCode::String: return PickedString;
    case PickCode::Arc: return PickedArc;
    case PickCode::Component: return PickedComponent;
    case PickCode::Nothing: break;
  }
  return nullptr;
}

void SelectHoles(Length size) {
  const BusyCursor busy;
  ChangedArea changed;
  const auto select = [&](auto* primitive) {
    if (primitive->HoleSize != size || IsPrimitiveSelected(primitive) || IsOnHiddenLayer(primitive)) return;
    SelectPlain(primitive);
    changed.Add(primitive);
  };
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
  static Length SelectHoleSizeValue = 30;
  BeginSelecting("Select Hole Size");
  bool inMil = IsDisplayImperial();
  while (!OperationAborted && EnterLengthById(SelectHoleSizeValue, inMil, 0, 50'000'000, 121))
    SelectHoles(SelectHoleSizeValue);
}

void SelectItemCommand() {
  PrimitiveHeader* const item = PickedItem(PickItemForSelect());
  BeginSelecting("Select Item");
  item ? ToggleSelection(item) : Beep();
}

void ToggleArcsCommand() { ToggleUntilEscape("Toggle Arcs", PromptSelectArc, PickedArc); }
void ToggleComponentsCommand() { ToggleUntilEscape("Toggle Components", PromptSelectComponent, PickedComponent); }
void ToggleFillsCommand() { ToggleUntilEscape("Toggle Fills", PromptSelectFill, PickedFill); }
void TogglePadsCommand() { ToggleUntilEscape("Toggle Pads", PromptSelectBoardPad, PickedPad); }
void ToggleStringsCommand() { ToggleUntilEscape("Toggle Strings", PromptSelectString, PickedString); }
void ToggleTracksCommand() { ToggleUntilEscape("Toggle Tracks", PromptSelectTrack, PickedTrack); }
void ToggleViasCommand() { ToggleUntilEscape("Toggle Vias", PromptSelectVia, PickedVia); }

void TogglePolygonsCommand() {
  BeginSelecting("Toggle Polygons");
  while (!OperationAborted && PromptSelectPolygon()) {
    if (!PickedPolygon) continue;
    BeginUndoGroup("Toggle Polygon");
    ToggleSelection(PickedPolygon);
  }
}

}  // namespace kdx
