// select_area.cpp: selecting what lies within a rectangle or outside of it.
#include "boarddb/board.h"
#include "boarddb/component.h"
#include "boarddb/flags.h"
#include "boarddb/polygon.h"
#include "boarddb/recorders.h"
#include "boarddb/walks.h"
#include "clearance/sweeps.h"
#include "common/cursor.h"
#include "common/texts.h"
#include "edit/select_commands.h"
#include "edit/selection.h"
#include "geometry/distances.h"
#include "platform/input.h"
#include "view/rectangle_picker.h"

namespace kdx {
namespace {

enum Side { Inside, Outside };

class SelectionArea {
 public:
  SelectionArea(const WorldBox& box, Side side, int layer, bool select)
      : box_(box), side_(side), layer_(layer), select_(select) {}

  void ChangeAll() const {
    const auto change = [this](auto* primitive) { Change(primitive); };
    ForEachTrack(change);
    ForEachVia(change);
    ForEachArc(change);
    ForEachString(change);
    ForEachFill(change);
    ForEachPad(change);
    ForEachComponent([this](Component* component) { Change(component); });
    ForEachPolygon(change);
  }

 private:
  // What counts is where these points lie: both must lie on the wanted side.
  template <class T>
  static WorldBox PointsOf(const T* record) {
    if constexpr (requires { record->BoxX1; })
      return GetOwnBox(record);
    else if constexpr (requires { record->X1; })
      return {record->X1, record->Y1, record->X2, record->Y2};
    else
      return {record->X, record->Y, record->X, record->Y};
  }

  template <class T>
  bool IsMeant(const T* record, int layer) const {
    if (layer_ != MultiLayer && (record->Kind == RecordKind::Via || layer != layer_)) return false;
    const WorldBox points = PointsOf(record);
    const bool wanted = side_ == Inside;
    return PointInBox(points.X1, points.Y1, box_) == wanted && PointInBox(points.X2, points.Y2, box_) == wanted;
  }

  // Copper that was poured stays with a polygon that isn't meant: scraps belong to no circuit that is copied or moved.
  template <class T>
  void Change(T* primitive) const {
    if (!primitive || !IsMeant(primitive, primitive->Layer)) return;
    const Polygon* const pour = PolygonOf(primitive);
    if (IsLinked(pour) && IsPrimitiveSelected(pour) != select_ && !IsMeant(pour, pour->Layer)) return;
    select_ ? SelectWithCheck(primitive) : DeselectWithCheck(primitive);
  }

  void Change(Component* component) const;

  const WorldBox box_;
  const Side side_;
  const int layer_;  // 34 for all
  const bool select_;
};

// The component is selected as long as one of its members is.
void SelectionArea::Change(Component* component) const {
  if (!IsMeant(component, GetComponentLayer(component))) return;
  const auto change = [this](auto* member) { Change(member); };
  change(component->Designator);
  change(component->Comment);
  ForEachComponentPrimitive(component, change, change, change, change, change, change);

  bool any = false;
  ForEachMember(component, [&](PrimitiveHeader* member) { any |= IsPrimitiveSelected(member); });
  if (any != select_ || IsPrimitiveSelected(component) == select_) return;
  RecordSelectionChange(RecordKind::Component, component, select_, !select_);
  // Undo and Redo take all members along: those that stay behind are to do so then, too.
  ForEachMember(component, [this](PrimitiveHeader* member) {
    if (IsPrimitiveSelected(member) != select_) RecordSelectionChange(member->Kind, member, !select_, select_);
  });
  select_ ? SelectPrimitive(component) : DeselectPrimitive(component);
  ChangedArea().Add(component);
}

void ChangeArea(std::string_view undoGroup, Side side, bool select) {
  BeginUndoGroup(undoGroup);
  if (select) DeselectBeforeSelecting();
  const auto box = PickRectangle(GetMessageText(129), GetMessageText(369));
  if (!box) return;
  const int layer = IsShiftDown() ? GetCurrentLayer() : int{MultiLayer};
  BeginUndoGroup("Select Area");
  const BusyCursor busy;
  if (select) DeselectBeforeSelecting();
  SelectionArea(*box, side, layer, select).ChangeAll();
}

}  // namespace

void SelectInsideCommand() { ChangeArea("Select Inside", Inside, true); }
void SelectOutsideCommand() { ChangeArea("Select Outside", Outside, true); }
void DeselectInsideCommand() { ChangeArea("Deselect Inside", Inside, false); }
void DeselectOutsideCommand() { ChangeArea("Deselect Outside", Outside, false); }

}  // namespace kdx
