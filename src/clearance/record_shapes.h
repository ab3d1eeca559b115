// record_shapes.h: the clearance shapes of records, and whether a record touches a shape.
#pragma once

#include "boarddb/records.h"
#include "common/value_scope.h"
#include "geometry/shapes.h"

namespace kdx {

// By how much the shapes of each kind are grown. Two shapes that are tested against each other both carry theirs.
struct RuleClearances {
  Length ArcClearance = 0, FillClearance = 0, PadClearance = 0, TrackClearance = 0, TextClearance = 0, ViaClearance = 0;
};
extern RuleClearances ruleClearances;

// From the design rules of the board, each one unit less. Whoever builds a shape for a clearance search does this
// first.
void LoadRuleClearances();
void ClearRuleClearances();  // for questions about bare copper
Length LargestRuleClearance();

// While it lives, shapes are those of the bare copper.
struct BareCopperScope : ValueScope<RuleClearances> {
  BareCopperScope() : ValueScope(ruleClearances, {}) {}
};

// Whether clearances matter where the primitive lies: on the signal layers, 28 and 34. Vias always do.
bool LiesOnCopper(const PrimitiveHeader* primitive);

// A pad counts with its copper or its hole, whichever is larger.
ClearanceShape BuildPadShape(const Pad* pad, int layer);
ClearanceShape BuildViaShape(const Via* via);  // on layer 34; the caller may set another
ClearanceShape BuildTrackShape(const Track* track);
ClearanceShape BuildArcShape(const Arc* arc);
ClearanceShape BuildFillShape(const Fill* fill);         // with square corners
ClearanceShape BuildFillShapeRounded(const Fill* fill);  // as the searches use it
ClearanceShape BuildStringShape(const TextString* string);

// The layers on which a primitive has to be looked at one by one: a single one, or 34 alone where it is the same on
// all.
struct LayerSpan {
  int First, Last;
};
LayerSpan GetShapeLayers(const PrimitiveHeader* primitive);
ClearanceShape BuildShape(const PrimitiveHeader* primitive, int layer);

// Whether the primitive's own shape meets the given one on a common layer. Shapes on the layers 28 and 34 meet all
// layers, but nothing on layer 28 touches a pad. `padShape` receives the shape of the pad that touched.
bool PadTouchesShape(const Pad* pad, const ClearanceShape& shape, ClearanceShape* padShape = nullptr);
bool ViaTouchesShape(const Via* via, const ClearanceShape& shape);
bool TrackTouchesShape(const Track* track, const ClearanceShape& shape);
bool ArcTouchesShape(const Arc* arc, const ClearanceShape& shape);
bool FillTouchesShape(const Fill* fill, const ClearanceShape& shape);
bool StringTouchesShape(const TextString* string, const ClearanceShape& shape);
bool PrimitiveTouchesShape(const PrimitiveHeader* primitive, const ClearanceShape& shape);

}  // namespace kdx
