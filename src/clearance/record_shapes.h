// record_shapes.h: the clearance shapes of records, and whether a record touches a shape.
#pragma once

#include "boarddb/records.h"
#include "common/function_ref.h"
#include "geometry/shapes.h"

namespace kdx {

// By how much the shapes of each kind are grown. Two shapes that are tested against each other both carry theirs.
struct RuleClearances {
  Length ArcClearance = 0, FillClearance = 0, PadClearance = 0, TrackClearance = 0, TextClearance = 0, ViaClearance = 0;

  Length Largest() const;
};
inline constexpr RuleClearances bareCopper;

// What keeps its distance exactly, in millimetres, comes out up to 13 units too near when places are rounded to whole
// units and cut to the steps of text files. Both that are compared give way to that by so much.
inline constexpr Length roundingLoss = 7;

// From the design rules of the board, each less that: what a shape for a clearance search is built with.
RuleClearances LoadRuleClearances();

// Whether the hole of a pad that lies on one layer goes through copper on others. Nothing joins the pad there, and all
// keeps its distance from the hole.
bool IsDrilledElsewhere(const PrimitiveHeader* primitive);

// Whether clearances matter where the primitive lies: on the signal layers, 28 and 34. For vias and holes they always
// do.
bool LiesOnCopper(const PrimitiveHeader* primitive);

// A pad counts with its copper or its hole, whichever is larger.
ClearanceShape BuildPadShape(const Pad* pad, int layer, const RuleClearances& clearances = bareCopper);
// On layer 34; the caller may set another.
ClearanceShape BuildViaShape(const Via* via, const RuleClearances& clearances = bareCopper);
ClearanceShape BuildTrackShape(const Track* track, const RuleClearances& clearances = bareCopper);
ClearanceShape BuildArcShape(const Arc* arc, const RuleClearances& clearances = bareCopper);
// With square corners; rounded, as the searches use it.
ClearanceShape BuildFillShapeRounded(const Fill* fill, const RuleClearances& clearances = bareCopper);
ClearanceShape BuildStringShape(const TextString* string, const RuleClearances& clearances = bareCopper);

// The layers on which a primitive has to be looked at one by one: a single one, or 34 alone where it is the same on
// all.
struct LayerSpan {
  int First, Last;
};
LayerSpan GetShapeLayers(const PrimitiveHeader* primitive);
ClearanceShape BuildShape(const PrimitiveHeader* primitive, int layer, const RuleClearances& clearances = bareCopper);

// All shapes from which others keep their distance: those of its copper, and the hole that goes through other layers.
void ForEachTakenShape(const PrimitiveHeader* primitive, const RuleClearances& clearances,
                       FunctionRef<void(const ClearanceShape&)> visit);

// Whether the primitive's own shape meets the given one on a common layer. Shapes on the layers 28 and 34 meet all
// layers, but nothing on layer 28 touches a pad. `padShape` receives the shape of the pad that touched.
bool PadTouchesShape(const Pad* pad, const ClearanceShape& shape, const RuleClearances& clearances = bareCopper,
                     ClearanceShape* padShape = nullptr);
bool PrimitiveTouchesShape(const PrimitiveHeader* primitive, const ClearanceShape& shape,
                           const RuleClearances& clearances = bareCopper);
// The same for what is not to touch: a hole stands in the way on all layers.
bool PrimitiveBlocksShape(const PrimitiveHeader* primitive, const ClearanceShape& shape,
                          const RuleClearances& clearances);

}  // namespace kdx
