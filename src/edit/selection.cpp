// selection.cpp: selects and deselects single objects, recorded for undo.
#include "edit/selection.h"

#include <vector>

#include "boarddb/component.h"
#include "boarddb/flags.h"
#include "boarddb/polygon.h"
#include "boarddb/recorders.h"
#include "clearance/sweeps.h"
#include "common/options.h"
#include "platform/input.h"

namespace kdx {
namespace {

// Selecting and deselecting single objects comes down to one helper, which passes over null and
// objects that already have the wanted state, and records the change before it alters the flag. On
// top of it sit the plain forms, the forms that also collect the area to paint, and the one that
// takes a polygon with its copper. Components go through SetComponentSelected instead. The tests
// at the end treat poured copper as part of its polygon.
bool Change(PrimitiveHeader* primitive, bool select) {
  if (!primitive || IsPrimitiveSelected(primitive) == select) return false;
  RecordSelectionChange(primitive->Kind, primitive, select, !select);
  select ? SelectPrimitive(primitive) : DeselectPrimitive(primitive);
  return true;
}

void ChangeWithCheck(PrimitiveHeader* primitive, bool select) {
  // RegionVisibleOnly holds back selecting only, so a hidden object that is still selected can be
  // deselected. Change comes last in the test because it does the work, and an object that didn't
  // change isn't added to the area.
  if (!primitive || (select && RegionVisibleOnly && !IsShown(primitive)) || !Change(primitive, select)) return;
  ChangedArea().Add(primitive);
}

void ToggleComponent(Component* component) {
  SetComponentSelected(component, !IsPrimitiveSelected(component));
  ChangedArea().Add(component);
}

void ChangePolygon(Polygon* polygon, bool select) {
  ChangedArea changed;
  Change(polygon, select);
  const auto change = [&](auto* copper) {
    // Pieces that already have the wanted state are neither recorded again nor added to the area.
    if (copper->Polygon == polygon && Change(copper, select)) changed.Add(copper);
  };
  ForEachTrack(change);
  ForEachArc(change);
  ForEachFill(change);
}

}  // namespace

bool IsOnHiddenLayer(const PrimitiveHeader* primitive) { return RegionVisibleOnly && !IsOnShownLayer(primitive); }

void SelectWithCheck(PrimitiveHeader* primitive) { ChangeWithCheck(primitive, true); }
void DeselectWithCheck(PrimitiveHeader* primitive) { ChangeWithCheck(primitive, false); }
void SelectPlain(PrimitiveHeader* primitive) { Change(primitive, true); }
void DeselectPlain(PrimitiveHeader* primitive) { Change(primitive, false); }
void SelectPolygonWithUndo(Polygon* polygon) { ChangePolygon(polygon, true); }

void ToggleSelection(PrimitiveHeader* primitive) {
  if (!primitive) return;
  // A piece of poured copper stands for its polygon. This comes before the state is read below, so
  // a click on an unselected track of a selected polygon deselects the whole polygon.
  if (Polygon* const polygon = PolygonOf(primitive); IsLinked(polygon)) primitive = polygon;
  if (primitive->Kind == RecordKind::Component) return ToggleComponent(static_cast<Component*>(primitive));
  const bool select = !IsPrimitiveSelected(primitive);
  if (primitive->Kind == RecordKind::Polygon) return ChangePolygon(static_cast<Polygon*>(primitive), select);
  ChangeWithCheck(primitive, select);
}

void DeselectAllRecorded() {
  ChangedArea changed;
  const auto add = [&](PrimitiveHeader* primitive) {
    if (IsPrimitiveSelected(primitive)) changed.Add(primitive);
  };
  ForEachComponent([&](Component* component) {
    // Members must be added before the component is deselected, since add looks at their flags.
    ForEachMember(component, add);
    SetComponentSelected(component, false);
  });
  ForEachFreePrimitive([&](PrimitiveHeader* primitive) {
    add(primitive);
    DeselectPlain(primitive);
  });
}

bool MayTakeSelection() {
  std::vector<const PrimitiveHeader*> selected;
  const auto add = [&](const PrimitiveHeader* primitive) {
    // Goes by the polygon's flag for poured copper, so a piece counts even if its own flag is
    // clear.
    if (IsSelectedWhole(primitive)) selected.push_back(primitive);
  };
  ForEachFreePrimitive(add);
  ForEachComponent(add);
  return MayTakeSelected(selected);
}

bool IsSelectedWhole(const PrimitiveHeader* primitive) {
  const Polygon* const polygon = PolygonOf(primitive);
  return IsPrimitiveSelected(IsLinked(polygon) ? polygon : primitive);
}

void DeselectBeforeSelecting() {
  if (Options->DeselectBeforeSelecting && !IsShiftDown()) DeselectAllAndRedraw();
}

}  // namespace kdx
