// drag_set.cpp: collects, moves and puts down what follows the cursor.
#include "edit/drag_set.h"

#include <cstdlib>
#include <utility>

#include "boarddb/arc.h"
#include "boarddb/component.h"
#include "boarddb/extents.h"
#include "boarddb/pad.h"
#include "boarddb/recorders.h"
#include "boarddb/slots.h"
#include "boarddb/transform.h"
#include "boarddb/walks.h"
#include "common/cursor.h"
#include "edit/follow_cursor.h"
#include "edit/picking.h"
#include "netlist/clearance_check.h"
#include "view/painter.h"

namespace kdx {

DragSet dragSet;

namespace {

constexpr Length arcReach = Mil(2);  // the ends of arcs are rounded

// Whether something at the point joins the signal layers.
bool JoinsLayers(Length x, Length y) {
  FindViaAt(x, y);
  if (PickedVia) return true;
  const int layer = GetCurrentLayer();
  FindBoardPadAt(x, y);  // makes its layer the current one
  SetCurrentLayer(layer);
  return GetPadLayer(PickedPad) == MultiLayer;
}

bool CanGoAlong(const PrimitiveHeader* primitive) { return !ArePrimitivesLocked(GetOwnerComponent(primitive)); }

// The search at one point. The far ends of the arcs that it finds are searched next.
void CollectAt(WorldPoint at, int layer, std::vector<WorldPoint>& next) {
  const bool onSignalLayer = IsSignalLayer(layer);
  const int attachLayer = onSignalLayer && JoinsLayers(at.X, at.Y) ? MultiLayer : layer;
  const auto fits = [&](const PrimitiveHeader* p) {
    return CanGoAlong(p) && (p->Layer == attachLayer || p->Layer == MultiLayer ||
                             (attachLayer == MultiLayer && IsSignalLayer(p->Layer)));
  };
  RegionIterator near;
  if (attachLayer == MultiLayer)
    SetRegionIteratorRect(near, at.X, at.Y, at.X, at.Y, TopLayer, BottomLayer);
  else
    SetRegionIteratorRect(near, at.X, at.Y, at.X, at.Y, attachLayer, attachLayer);

  const auto track = [&](Track* t) {
    if (!fits(t)) return;
    if (at == WorldPoint{t->X1, t->Y1}) Attach(t, FirstEndAttachedFlag);
    if (at == WorldPoint{t->X2, t->Y2}) Attach(t, SecondEndAttachedFlag);
  };
  const auto arc = [&](Arc* a) {
    const auto isHere = [&](Length x, Length y) {
      return std::abs(std::int64_t{x} - at.X) < arcReach && std::abs(std::int64_t{y} - at.Y) < arcReach;
    };
    if (!fits(a) || IsArcSecondEndAttached(a)) return;
    if (isHere(a->StartX, a->StartY))
      next.push_back({a->EndX, a->EndY});
    else if (isHere(a->EndX, a->EndY))
      next.push_back({a->StartX, a->StartY});
    else
      return;
    Attach(a);
  };
  ForEachTrackInRegion(track, near);
  ForEachArcInRegion(arc, near);
  if (!onSignalLayer) return;
  SetRegionIteratorRect(near, at.X, at.Y, at.X, at.Y, TopLayer, BottomLayer);
  const auto via = [&](Via* v) {
    if (CanGoAlong(v) && at == WorldPoint{v->X, v->Y}) Attach(v);
  };
  const auto pad = [&](Pad* p) {
    if (!p->Owner && at == WorldPoint{p->X, p->Y}) Attach(p);
  };
  ForEachViaInRegion(via, near);
  ForEachPadInRegion(pad, near);
}

void Clear() {
  for (const DraggedPart& part : dragSet.Parts) ClearFlag(part.Primitive, part.Flag);
  dragSet.Parts.clear();
  dragSet.Items.clear();
  dragSet.Connections.Release();
}

}  // namespace

void RestoreDragPositions() {
  for (DraggedItem& item : dragSet.Items) {
    RestorePlacement(item.Primitive->Kind, item.Primitive, std::move(item.Before));
    FileAsItStands(item.Primitive);
    RedrawArea(GetIndexBox(item.Primitive));
  }
  Clear();
}

void Attach(PrimitiveHeader* primitive, StatusFlag part) {
  if (TestFlag(primitive, part)) return;
  if (!TestFlag(primitive, FirstEndAttachedFlag) && !TestFlag(primitive, SecondEndAttachedFlag)) {
    const WorldBox box = GetIndexBox(primitive);
    dragSet.Left = dragSet.Items.empty() ? box : UnionBox(dragSet.Left, box);
    dragSet.Items.push_back({primitive, CopyPlacement(primitive->Kind, primitive)});
  }
  dragSet.Parts.push_back({primitive, part});
  SetFlag(primitive, part);
}

void CollectAttachedAt(Length x, Length y, int layer) {
  const BusyCursor busy;
  std::vector<WorldPoint> next{{x, y}};
  while (!next.empty()) {
    const WorldPoint at = next.back();
    next.pop_back();
    CollectAt(at, layer, next);
  }
}

void TakeAttachedOffBoard() {
  for (const DraggedItem& item : dragSet.Items) {
    PrimitiveHeader* const primitive = item.Primitive;
    if (!IsLinked(primitive)) continue;
    RemoveRecord(primitive);
    UndrawRecord(primitive);
    if (primitive->Kind == RecordKind::Pad) dragSet.Connections.AddOf(static_cast<Pad*>(primitive));
  }
  UpdateBoardWindow();
}

WorldPoint GetPartLocation(const DraggedPart& part) {
  switch (part.Primitive->Kind) {
    case RecordKind::Track: {
      const auto* track = static_cast<const Track*>(part.Primitive);
      const bool first = part.Flag == FirstEndAttachedFlag;
      return first ? WorldPoint{track->X1, track->Y1} : WorldPoint{track->X2, track->Y2};
    }
    case RecordKind::Arc: return {static_cast<Arc*>(part.Primitive)->X, static_cast<Arc*>(part.Primitive)->Y};
    case RecordKind::Via: return {static_cast<Via*>(part.Primitive)->X, static_cast<Via*>(part.Primitive)->Y};
    case RecordKind::Pad: return {static_cast<Pad*>(part.Primitive)->X, static_cast<Pad*>(part.Primitive)->Y};
    default: return GetLocationXY();
  }
}

void TranslatePart(const DraggedPart& part, Length dx, Length dy) {
  if (part.Primitive->Kind != RecordKind::Track) {
    SetTransformOffset(dx, dy);
    SetTransformRotation(0, false);
    return TransformRecord(part.Primitive);
  }
  Track* const track = static_cast<Track*>(part.Primitive);
  const bool first = part.Flag == FirstEndAttachedFlag;
  Length &x = first ? track->X1 : track->X2, &y = first ? track->Y1 : track->Y2;
  x = ToLength(std::int64_t{x} + dx);
  y = ToLength(std::int64_t{y} + dy);
}

void TranslateDragSet(Length dx, Length dy) {
  for (const DraggedPart& part : dragSet.Parts) TranslatePart(part, dx, dy);
}

void HighlightDragSet() {
  for (const DraggedItem& item : dragSet.Items) HighlightRecord(item.Primitive);
  dragSet.Connections.Highlight();
}

void RecordDragMoves() {
  std::vector<PrimitiveHeader*> moved;
  for (const DraggedItem& item : dragSet.Items) moved.push_back(item.Primitive);
  for (DraggedItem& item : dragSet.Items) {
    AddRecord(item.Primitive);
    RecordPlacement(item.Primitive->Kind, item.Primitive, std::move(item.Before));
    ComputeComponentBox(GetOwnerComponent(item.Primitive));
    RedrawArea(GetIndexBox(item.Primitive));
  }
  const WorldBox left = dragSet.Left;
  Clear();
  MarkBoardModified();
  for (PrimitiveHeader* primitive : moved)
    if (IsLinked(primitive)) CheckClearance(primitive);
  RecheckMarkedInRect(left.X1, left.Y1, left.X2, left.Y2);
}

void RunMove(PrimitiveHeader* moved, std::string_view step, FunctionRef<bool()> drag) {
  if (!CheckUnlocked(moved)) return;
  const MoveScope moving;
  BeginUndoGroup(step);
  if (!moved) return;
  const DragSetScope ending;
  if (drag()) RecordDragMoves();
}

}  // namespace kdx
