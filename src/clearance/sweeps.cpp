// sweeps.cpp: walks over everything on the board.
#include "clearance/sweeps.h"

#include <unordered_set>

#include "boarddb/component.h"
#include "boarddb/extents.h"
#include "boarddb/flags.h"
#include "boarddb/pad.h"
#include "boarddb/polygon.h"
#include "boarddb/recorders.h"
#include "boarddb/slots.h"
#include "boarddb/via.h"
#include "boarddb/walks.h"
#include "clearance/current_net.h"
#include "common/messages.h"

namespace kdx {

// Hands the board's primitives to a callback, and builds selecting, deselecting and unmarking on
// such walks. The general walk does not hand over components and polygons themselves, so the
// functions that clear the whole selection walk them separately. Changes to be painted are
// gathered in a ChangedArea, whose destructor redraws them. TakeSelectedComponents gathers what is
// selected and has MayTakeSelected ask about hidden objects before a command gets the list.
void ForEachPrimitive(FunctionRef<void(PrimitiveHeader*)> procedure) {
  const auto visit = [&](PrimitiveHeader* primitive) { procedure(primitive); };
  ForEachTrack(visit);
  ForEachPad(visit);
  ForEachVia(visit);
  ForEachArc(visit);
  ForEachFill(visit);
  ForEachString(visit);
  ForEachComponent([&](Component* component) {
    ForEachComponentPrimitive(component, visit);
    if (component->Designator) procedure(component->Designator);
    if (component->Comment) procedure(component->Comment);
  });
}

ChangedArea::~ChangedArea() {
  if (!IsNoBox(box_)) RedrawArea(box_);
}

// The box only grows, so two small changes at opposite corners of the board have all that lies
// between them redrawn.
void ChangedArea::Add(Record* record) { box_ = UnionBox(box_, GetPictureBox(record)); }

bool IsOnShownLayer(const PrimitiveHeader* primitive) {
  if (primitive->Kind != RecordKind::Via) return IsLayerVisible(primitive->Layer);
  const auto* via = static_cast<const Via*>(primitive);
  return IsLayerVisible(MultiLayer) && AnyLayerVisible(GetViaFirstLayer(via), GetViaLastLayer(via));
}

bool IsShown(const PrimitiveHeader* primitive) {
  if (primitive->Kind == RecordKind::Component) {
    bool isAnyShown = false;
    auto* const component = const_cast<Component*>(static_cast<const Component*>(primitive));  // is only looked at
    // The walk goes on past the first shown member, but the short circuit leaves the rest
    // untested. A component without members counts as hidden.
    ForEachMember(component, [&](const PrimitiveHeader* member) { isAnyShown = isAnyShown || IsShown(member); });
    return isAnyShown;
  }
  const RecordKind kind = primitive->Kind == RecordKind::Polygon ? RecordKind::Track : primitive->Kind;
  return IsKindShown(kind) && IsOnShownLayer(primitive);
}

bool MayTakeSelected(const std::vector<const PrimitiveHeader*>& selected) {
  if (!RegionVisibleOnly) return true;
  std::unordered_set<const PrimitiveHeader*> objects;
  int hidden = 0;
  for (const PrimitiveHeader* each : selected) {
    if (each->Kind == RecordKind::Pad && IsProxyPad(static_cast<const Pad*>(each))) continue;
    const Polygon* const polygon = PolygonOf(each);
    const PrimitiveHeader* const object = IsLinked(polygon) ? polygon : each;
    // The set counts each object once: a hidden polygon with 50 selected tracks adds 1 to the
    // hidden ones and 1 to the total, not 50.
    if (objects.insert(object).second && !IsShown(object)) ++hidden;
  }
  return hidden == 0 || AskTakeHidden(hidden, int(objects.size()));
}

std::vector<Component*> TakeSelectedComponents() {
  std::vector<Component*> selected;
  ForEachComponent([&](Component* component) {
    if (IsPrimitiveSelected(component)) selected.push_back(component);
  });
  if (selected.empty()) ShowNoneSelectedMessage("Components");
  // An empty list passes without a question, since nothing hidden is counted. A refusal empties
  // the list, so callers have one case to test.
  if (!MayTakeSelected({selected.begin(), selected.end()})) selected.clear();
  return selected;
}

void ToggleNetSelection(Net* net) {
  ChangedArea changed;
  ForEachPrimitiveOfNet(net, [&](PrimitiveHeader* primitive) {
    const bool freeText = primitive->Kind == RecordKind::String && !primitive->Owner;
    const bool select = !IsPrimitiveSelected(primitive);
    // What is hidden may still be deselected; only selecting it is held back.
    if (freeText || (select && RegionVisibleOnly && !IsShown(primitive))) return;
    if (UndoRecordingOn) RecordSelectionChange(primitive->Kind, primitive, select, !select);
    select ? SelectPrimitive(primitive) : DeselectPrimitive(primitive);
    changed.Add(primitive);
  });
  // The redraw comes after this, when `changed` goes out of scope.
  SetCurrentNet(nullptr);
}

void DeselectAll() {
  ForEachPrimitive([](PrimitiveHeader* primitive) { DeselectPrimitive(primitive); });
  ForEachComponent([](Component* component) { DeselectPrimitive(component); });
  ForEachPolygon([](Polygon* polygon) { DeselectPrimitive(polygon); });
}

void DeselectAllAndRedraw() {
  ChangedArea changed;
  ForEachPrimitive([&](PrimitiveHeader* primitive) {
    if (!IsPrimitiveSelected(primitive)) return;
    DeselectPrimitive(primitive);
    changed.Add(primitive);
  });
  ForEachComponent([](Component* component) { DeselectPrimitive(component); });
  ForEachPolygon([](Polygon* polygon) { DeselectPrimitive(polygon); });
}

SelectionAside::SelectionAside() {
  ForEachPrimitive([this](PrimitiveHeader* primitive) {
    if (IsPrimitiveSelected(primitive)) selected_.push_back(primitive);
  });
  for (PrimitiveHeader* primitive : selected_) DeselectPrimitive(primitive);
}

// Drops first whatever was selected meanwhile, then restores the old selection. The list holds
// bare pointers, so none of its primitives may be deleted while this object lives.
SelectionAside::~SelectionAside() {
  ForEachPrimitive(DeselectPrimitive);
  for (PrimitiveHeader* primitive : selected_) SelectPrimitive(primitive);
}

void ClearPadAndViaMarks() {
  const auto unmark = [](PrimitiveHeader* primitive) { ClearFlag(primitive, MarkedFlag); };
  ForEachVia(unmark);
  ForEachOwnedVia(unmark);
  ForEachPad(unmark);
  ForEachOwnedPad(unmark);
}

}  // namespace kdx
