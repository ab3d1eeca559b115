// turned_polygons.cpp: puts a polygon in the place of each one whose fills would lie across its outline.
#include "edit/turned_polygons.h"

#include <cmath>
#include <unordered_set>
#include <vector>

#include "boarddb/flags.h"
#include "boarddb/found_records.h"
#include "boarddb/recorders.h"
#include "boarddb/undo.h"
#include "boarddb/walks.h"
#include "clearance/sweeps.h"
#include "edit/selection.h"
#include "pour/pour.h"

namespace kdx {

// Pours selected polygons that own fills anew after a turn, and leaves the selection as it was.
// Angles such as 90, -90 or 180 leave no remainder and return at once, while 45 goes on. The
// selection is noted and cleared, the polygons are poured, and then what is still on the board is
// selected again, followed by the new polygons.
void PourTurnedPolygons(Real angle) {
  if (std::fmod(angle, 90) == 0) return;
  std::unordered_set<const Polygon*> withFills;
  ForEachFill([&](Fill* fill) {
    if (fill->Polygon) withFills.insert(fill->Polygon);
  });
  std::vector<Polygon*> turned;
  ForEachPolygon([&](Polygon* polygon) {
    if (IsPrimitiveSelected(polygon) && withFills.contains(polygon)) turned.push_back(polygon);
  });
  if (turned.empty()) return;

  std::vector<PrimitiveHeader*> selected;
  const auto keep = [&](PrimitiveHeader* primitive) {
    if (IsPrimitiveSelected(primitive)) selected.push_back(primitive);
  };
  ForEachFreePrimitive(keep);
  ForEachComponent(keep);
  const auto select = [&](bool isSelected) {
    // The list outlives the pouring, so each entry is checked for being on the board before its
    // kind is read.
    for (PrimitiveHeader* primitive : selected)
      if (!IsOnBoard(primitive))
        continue;  // poured copper that has gone
      else if (primitive->Kind == RecordKind::Component)
        SetComponentSelected(static_cast<Component*>(primitive), isSelected);
      else
        isSelected ? SelectPlain(primitive) : DeselectPlain(primitive);
  };
  select(false);  // recorded, as pouring doesn't do it
  // The reference puts the new polygon in the old one's place in the list, for the selecting
  // below. On a stop the function returns without selecting again.
  for (Polygon*& polygon : turned)
    if (polygon = PourPolygonAnew(polygon); !polygon) return AbandonUndoGroup();
  select(true);
  for (Polygon* polygon : turned) SelectPolygonWithUndo(polygon);
  ChangedArea changed;
  for (PrimitiveHeader* primitive : selected) changed.Add(primitive);
}

}  // namespace kdx
