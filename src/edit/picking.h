// picking.h: the object under a point, and whatever the user points at by a fixed priority. These are questions: they
// answer null when nothing lies there, and change nothing.
#pragma once

#include <vector>

#include "boarddb/board.h"

namespace kdx {

// Each looks on one layer first, then on all. What a polygon has poured is found last.
// Tracks: the nearest of those that lie under the pointer, then of those that lie near it.
Track* FindTrackAt(Length x, Length y);
Arc* FindArcAt(Length x, Length y);
Fill* FindFillAt(Length x, Length y);
Pad* FindBoardPadAt(Length x, Length y, int layer = GetCurrentLayer());
Pad* FindAnyPadAt(Length x, Length y);  // also those of components
TextString* FindFreeStringAt(Length x, Length y);
TextString* FindStringAt(Length x, Length y);  // also designators and comments
Polygon* FindPolygonAt(Length x, Length y);

// These look on one layer alone.
Track* FindTrackNearAt(Length x, Length y);
Track* FindTrackThroughPoint(Length x, Length y);
Via* FindViaAtOnLayer(Length x, Length y, int layer = GetCurrentLayer());
Arc* FindArcAtOnLayer(Length x, Length y);
Fill* FindFillAtOnLayer(Length x, Length y);

Pad* FindPadAt(Length x, Length y);  // with copper on the current layer; also those of components
Via* FindViaAt(Length x, Length y);

// Those around the point, first the one that is meant: with a pad there on the current layer, or else a line on that
// side; or else the smallest around the point on that side, then on the other one.
std::vector<Component*> FindComponentsAt(Length x, Length y);
Component* FindComponentAt(Length x, Length y);

// The same at the last click.
Track* FindTrackAtClick();
Pad* FindBoardPadAtClick();
Pad* FindAnyPadAtClick();
Via* FindViaAtClick();
Arc* FindArcAtClick();
Fill* FindFillAtClick();
TextString* FindFreeStringAtClick();
TextString* FindStringAtClick();
Polygon* FindPolygonAtClick();
Component* FindComponentAtClick();

// Whether a drilled pad, or a via of the net, joins the copper of both layers at the point. Another via there is not
// wanted: two drills would meet.
bool IsDrilledAt(Length x, Length y, int layerA, int layerB, const Net* net);
bool MeetsHole(Length x, Length y, Length holeSize);  // whether a hole there would run into that of a pad or via

// What lies under the last click: on the current layer, else the component on that side, else on any layer; of the
// first kind that is shown and has something there. For poured copper its polygon.
PrimitiveHeader* PickItemForChange();  // pads of components, too
// Of a component whose primitives are locked, these take the whole.
PrimitiveHeader* PickItemForSelect();
PrimitiveHeader* PickItemForMove();       // designators and comments, too
PrimitiveHeader* PickItemForDelete();     // the same, but no component for a line of it
bool IsClickNearEnd(const Track* track);  // nearer than to its middle

// Of pads, copper and texts; null where there is none.
Net* NetOfItemAt(WorldPoint at);
Net* NetOfItemAtClick();
Net* NetOfLaidCopperAt(WorldPoint at);  // on the current layer, of no polygon

// A command that has done something with a picked object makes its layer the current one. Vias and components have
// none.
void FollowPicked(const PrimitiveHeader* picked);
void MakeLayerCurrent(int layer);  // unless that is Multi-Layer

// The same for objects that follow the cursor: the layer is current from the start, and unless the command was carried
// out, the layers are shown as before in the end.
class PickedLayerScope {
 public:
  explicit PickedLayerScope(const PrimitiveHeader* picked);
  ~PickedLayerScope();
  PickedLayerScope(const PickedLayerScope&) = delete;
  PickedLayerScope& operator=(const PickedLayerScope&) = delete;
  void Keep() { isKept_ = true; }

 private:
  const int before_, layer_;
  const bool wasShown_;
  bool isKept_ = false;
};

}  // namespace kdx
