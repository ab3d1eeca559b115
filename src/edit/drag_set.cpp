// drag_set.cpp: collects, moves and puts down what follows the cursor.
#include "edit/drag_set.h"

#include <cstdlib>
#include <utility>

#include "boarddb/component.h"
#include "boarddb/extents.h"
#include "boarddb/pad.h"
#include "boarddb/polygon.h"
#include "boarddb/recorders.h"
#include "boarddb/slots.h"
#include "boarddb/via.h"
#include "boarddb/walks.h"
#include "clearance/record_shapes.h"
#include "common/cursor.h"
#include "common/lengths.h"
#include "edit/follow_cursor.h"
#include "edit/picking.h"
#include "view/painter.h"

namespace kdx {

// Holds what a move carries along, from the choice to the landing. RunMove frames the course:
// `drag` attaches primitives and moves them, then RecordDragMoves puts them down, or the end of
// DragSetScope puts them back. Items has a primitive once, with its placement before the drag;
// Parts has each end or whole that moves, so a track held at both ends is one item and two parts.
// Flags on the primitives tell what is in the set already, so Clear must reset them when the set
// is emptied.
DragSet dragSet;

namespace {

constexpr Length arcReach = Mil(2);  // the ends of arcs are rounded

// The layers that something at the point joins with this one.
LayerSpan JoinedLayers(WorldPoint at, int layer) {
  // A layer that is no signal layer joins nothing. A via is looked for before a pad and gives its
  // own span; a pad joins layers only when it is on MultiLayer.
  if (!IsSignalLayer(layer)) return {layer, layer};
  if (const Via* via = FindViaAtOnLayer(at.X, at.Y, layer)) return {GetViaFirstLayer(via), GetViaLastLayer(via)};
  const Pad* const pad = FindBoardPadAt(at.X, at.Y, layer);
  return GetPadLayer(pad) == MultiLayer ? LayerSpan{TopLayer, BottomLayer} : LayerSpan{layer, layer};
}

struct SearchedPoint {
  WorldPoint At;
  int Layer;
};

// The search at one point. The far ends of the arcs that it finds are searched next, on the layers of these.
void CollectAt(SearchedPoint point, std::vector<SearchedPoint>& next) {
  const WorldPoint at = point.At;
  const int layer = point.Layer;
  const LayerSpan layers = JoinedLayers(at, layer);
  const auto isJoined = [&](const PrimitiveHeader* p) {
    return p->Layer == MultiLayer || (p->Layer >= layers.First && p->Layer <= layers.Last);
  };
  const auto fits = [&](const PrimitiveHeader* p) { return CanGoAlong(p) && isJoined(p); };
  // A square around the point, not a circle. The differences are taken in 64 bits so that far
  // coordinates cannot overflow.
  const auto isWithin = [&](Length reach, Length x, Length y) {
    return std::abs(std::int64_t{x} - at.X) <= reach && std::abs(std::int64_t{y} - at.Y) <= reach;
  };
  // Points of one metric grid differ by so much once some of them were in a text file.
  const auto isAt = [&](Length x, Length y) { return isWithin(textFileStep, x, y); };
  const auto isHere = [&](Length x, Length y) { return isWithin(arcReach, x, y); };
  const auto track = [&](Track* t) {
    if (!fits(t)) return;
    // Both ends are tested: a very short track can have both here, and then it moves as a whole.
    if (isAt(t->X1, t->Y1)) Attach(t, FirstEndAttachedFlag);
    if (isAt(t->X2, t->Y2)) Attach(t, SecondEndAttachedFlag);
  };
  const auto arc = [&](Arc* a) {
    const bool starts = isHere(a->StartX, a->StartY);
    // One end here is enough, as an arc moves whole. The flag test also ends the search: two arcs
    // that share both ends would otherwise queue each other for ever.
    if (!fits(a) || TestFlag(a, SecondEndAttachedFlag) || (!starts && !isHere(a->EndX, a->EndY))) return;
    Attach(a);
    // An arc from (0, 0) to (100, 100) found at its start queues (100, 100). It is searched on the
    // arc's layer, or on the present one when the arc is on MultiLayer.
    next.push_back({starts ? WorldPoint{a->EndX, a->EndY} : WorldPoint{a->StartX, a->StartY},
                    a->Layer == MultiLayer ? layer : a->Layer});
  };
  const auto via = [&](Via* v) {
    // A via has a span, so it is tested whether that holds the searched layer, not with isJoined.
    const bool reaches = layer >= GetViaFirstLayer(v) && layer <= GetViaLastLayer(v);
    if (CanGoAlong(v) && reaches && isAt(v->X, v->Y)) Attach(v);
  };
  const auto pad = [&](Pad* p) {
    // A pad of a component is left alone; only free pads are attached.
    if (!p->Owner && isJoined(p) && isAt(p->X, p->Y)) Attach(p);
  };
  RegionIterator near;
  SetRegionIteratorRect(near, at.X, at.Y, at.X, at.Y, layers.First, layers.Last);
  ForEachTrackInRegion(track, near);
  ForEachArcInRegion(arc, near);
  if (!IsSignalLayer(layer)) return;
  // The region now covers all layers from TopLayer to BottomLayer; `via` and `pad` test the layer
  // themselves.
  SetRegionIteratorRect(near, at.X, at.Y, at.X, at.Y, TopLayer, BottomLayer);
  ForEachViaInRegion(via, near);
  ForEachPadInRegion(pad, near);
}

// The point of a part: an end, a corner or the centre.
struct PointFields {
  // References into the primitive: TranslatePart moves it by writing through them.
  Length &X, &Y;
};

template <class T>
PointFields CentreOf(PrimitiveHeader* primitive) {
  return {static_cast<T*>(primitive)->X, static_cast<T*>(primitive)->Y};
}

template <class T>
PointFields EndOf(PrimitiveHeader* primitive, StatusFlag end) {
  auto& p = static_cast<T&>(*primitive);
  return end == FirstEndAttachedFlag ? PointFields{p.X1, p.Y1} : PointFields{p.X2, p.Y2};
}

// A kind not named is read as a pad, so only tracks, fills, arcs, vias and pads may be attached.
PointFields FieldsOf(const DraggedPart& part) {
  switch (part.Primitive->Kind) {
    case RecordKind::Track: return EndOf<Track>(part.Primitive, part.Flag);
    case RecordKind::Fill: return EndOf<Fill>(part.Primitive, part.Flag);
    case RecordKind::Arc: return CentreOf<Arc>(part.Primitive);
    case RecordKind::Via: return CentreOf<Via>(part.Primitive);
    default: return CentreOf<Pad>(part.Primitive);
  }
}

// Open ends of connections that were joined anew during the drag.
bool HasLeftBoard(const PrimitiveHeader* primitive) {
  return primitive->Kind == RecordKind::Pad && IsProxyPad(static_cast<const Pad*>(primitive)) &&
         !static_cast<const Pad*>(primitive)->Nodes.First;
}

void Clear() {
  constexpr int flags =
      FirstEndAttachedFlag | SecondEndAttachedFlag | DragHorizontalFlag | DragVerticalFlag | DragDiagonalFlag;
  // Goes over the items, which hold each attached primitive once, and must run before the lists
  // are emptied.
  for (const DraggedItem& item : dragSet.Items)
    SetPrimitiveStatus(item.Primitive, GetPrimitiveStatus(item.Primitive) & ~flags);
  dragSet.Parts.clear();
  dragSet.Items.clear();
  dragSet.Connections.Release();
}

}  // namespace

// Does nothing on an empty set, so DragSetScope can call it after RecordDragMoves, too. Each
// primitive gets its old placement before it returns to the board. An open end without nodes gets
// its placement but stays off.
void RestoreDragPositions() {
  for (DraggedItem& item : dragSet.Items) {
    RestorePlacement(item.Primitive->Kind, item.Primitive, std::move(item.Before));
    if (!HasLeftBoard(item.Primitive)) AddAsItStands(item.Primitive);
    RedrawArea(GetPictureBox(item.Primitive));
  }
  Clear();
}

bool CanGoAlong(const PrimitiveHeader* primitive) {
  return !IsPoured(primitive) && !ArePrimitivesLocked(GetOwnerComponent(primitive));
}

// The placement is copied with the first flag only, so attaching the other end later adds a part
// but no second item. The test must come before SetFlag. The same part given again changes
// nothing.
void Attach(PrimitiveHeader* primitive, StatusFlag part) {
  if (TestFlag(primitive, part)) return;
  if (!TestFlag(primitive, FirstEndAttachedFlag) && !TestFlag(primitive, SecondEndAttachedFlag))
    dragSet.Items.push_back({primitive, CopyPlacement(primitive->Kind, primitive)});
  dragSet.Parts.push_back({primitive, part});
  SetFlag(primitive, part);
}

// Works off a list of points, which CollectAt extends by the far end of each arc it attaches. A
// chain of arcs is thus followed without recursion, and it ends because no arc is attached twice.
// The point is copied out first, as `next` grows meanwhile.
void CollectAttachedAt(Length x, Length y, int layer) {
  const BusyCursor busy;
  std::vector<SearchedPoint> next{{{x, y}, layer}};
  while (!next.empty()) {
    const SearchedPoint point = next.back();
    next.pop_back();
    CollectAt(point, next);
  }
}

// Takes back the latest choices. With the parts A first end, A second end and B, DetachFrom(1)
// frees B and the second end of A; item B goes, item A stays. Items stand in the order of their
// first parts, so the freed ones are at the back. Their placements are dropped, not restored, so
// this belongs before the moving.
void DetachFrom(std::size_t part) {
  for (; dragSet.Parts.size() > part; dragSet.Parts.pop_back())
    ClearFlag(dragSet.Parts.back().Primitive, dragSet.Parts.back().Flag);
  const auto isChosen = [](const PrimitiveHeader* primitive) {
    return TestFlag(primitive, FirstEndAttachedFlag) || TestFlag(primitive, SecondEndAttachedFlag);
  };
  while (!dragSet.Items.empty() && !isChosen(dragSet.Items.back().Primitive)) dragSet.Items.pop_back();
}

// What is off the board already is skipped, so after further choices a second call takes only the
// new ones. Pads hand their connections to the set.
void TakeAttachedOffBoard() {
  for (const DraggedItem& item : dragSet.Items) {
    PrimitiveHeader* const primitive = item.Primitive;
    if (!IsLinked(primitive)) continue;
    RemoveRecord(primitive);
    UndrawRecord(primitive);
    if (primitive->Kind == RecordKind::Pad) dragSet.Connections.AddOf(static_cast<Pad*>(primitive));
  }
}

WorldPoint GetPartLocation(const DraggedPart& part) {
  const PointFields at = FieldsOf(part);
  return {at.X, at.Y};
}

void TranslatePart(const DraggedPart& part, Length dx, Length dy) {
  const auto shift = [&](Length& x, Length& y) {
    x = ToLength(std::int64_t{x} + dx);
    y = ToLength(std::int64_t{y} + dy);
  };
  const PointFields at = FieldsOf(part);
  shift(at.X, at.Y);
  // An arc stores its two ends beside its centre, so all three points must shift by the same
  // amount.
  if (part.Primitive->Kind != RecordKind::Arc) return;
  auto& arc = static_cast<Arc&>(*part.Primitive);
  shift(arc.StartX, arc.StartY);
  shift(arc.EndX, arc.EndY);
}

// Goes over parts, not items: a track with one attached end is stretched, one with both is moved
// whole.
void TranslateDragSet(Length dx, Length dy) {
  for (const DraggedPart& part : dragSet.Parts) TranslatePart(part, dx, dy);
}

void HighlightDragSet() {
  for (const DraggedItem& item : dragSet.Items) HighlightRecord(item.Primitive);
  dragSet.Connections.Highlight();
}

// An empty set leaves the board unmodified. `Before` is moved out of each item, so Clear must
// follow before DragSetScope ends, or the spent placements would be restored.
void RecordDragMoves() {
  if (dragSet.Items.empty()) return;
  for (DraggedItem& item : dragSet.Items) {
    PrimitiveHeader* const primitive = item.Primitive;
    // Such an end gets its old placement back but is neither put on the board nor recorded.
    if (HasLeftBoard(primitive)) {
      RestorePlacement(primitive->Kind, primitive, std::move(item.Before));
      continue;
    }
    AddRecord(primitive);
    RecordPlacement(primitive->Kind, primitive, std::move(item.Before));
    ComputeComponentBox(GetOwnerComponent(primitive));
    RedrawArea(GetPictureBox(primitive));
  }
  Clear();
  MarkBoardModified();
}

// When `drag` returns false, the early return leaves it to `ending` to put everything back. The
// layer is kept only after a drag that is put down.
void RunMove(PrimitiveHeader* moved, std::string_view step, FunctionRef<bool()> drag) {
  if (!MayBeMoved(moved)) return;
  const MoveScope moving;
  BeginUndoGroup(step);
  if (!moved) return;
  const DragSetScope ending;
  PickedLayerScope layer(moved);
  if (!drag()) return;
  layer.Keep();
  RecordDragMoves();
}

}  // namespace kdx
