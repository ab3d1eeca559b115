// selection.h: selects and deselects single objects, recorded for undo.
#pragma once

#include "boarddb/walks.h"

namespace kdx {

// These have what changed painted. What is hidden is deselected, but not selected while RegionVisibleOnly is set.
void SelectWithCheck(PrimitiveHeader* primitive);
void DeselectWithCheck(PrimitiveHeader* primitive);
void ToggleSelection(PrimitiveHeader* primitive);  // a component with its members, a polygon with its copper

// These change whatever they are given and paint nothing.
void SelectPlain(PrimitiveHeader* primitive);
void DeselectPlain(PrimitiveHeader* primitive);

// The copper that the polygon has poured goes along.
void SelectPolygonWithUndo(Polygon* polygon);

// Whether its layer keeps a primitive out of reach, while RegionVisibleOnly is set.
bool IsOnHiddenLayer(const PrimitiveHeader* primitive);

// What most select commands begin with: the old selection goes when the user wants that and doesn't hold Shift.
void DeselectBeforeSelecting();
void DeselectAllRecorded();

// Whether a command may go on with the whole selection, hidden objects included (MayTakeSelected).
bool MayTakeSelection();

// Whether it is selected. Poured copper is when its polygon is: no single piece of it is deleted or copied.
bool IsSelectedWhole(const PrimitiveHeader* primitive);

}  // namespace kdx
