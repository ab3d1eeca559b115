// picking.cpp: the tests of whether a point lies on an object, and the searches built on them.
#include "edit/picking.h"

#include <cmath>

#include "boarddb/extents.h"
#include "boarddb/pad.h"
#include "boarddb/searches.h"
#include "boarddb/track.h"
#include "boarddb/via.h"
#include "clearance/planes.h"
#include "clearance/record_shapes.h"
#include "common/cursor.h"
#include "common/slots.h"
#include "geometry/distances.h"
#include "view/layer_steps.h"
#include "view/point_input.h"
#include "view/view_transform.h"

namespace kdx {

RegionIterator PickIterator;

namespace {

bool IsOnLayer(const PrimitiveHeader* primitive, int layer) { return layer == MultiLayer || primitive->Layer == layer; }

bool IsWithinSquare(Length x, Length y, Length centreX, Length centreY, double halfSide) {
  return std::abs(double(x) - centreX) <= halfSide && std::abs(double(y) - centreY) <= halfSide;
}

// Tracks that run at other angles are only ever near.
bool TrackCentreLineHasPoint(const Track* track, Length x, Length y) {
  const std::int64_t dx = std::int64_t{track->X2} - track->X1, dy = std::int64_t{track->Y2} - track->Y1;
  if (dx == 0 && dy == 0) return false;
  if ((x == track->X1 && y == track->Y1) || (x == track->X2 && y == track->Y2)) return true;
  if (dx != 0 && dy != 0 && dx != dy && dx != -dy) return false;
  const std::int64_t px = std::int64_t{x} - track->X1, py = std::int64_t{y} - track->Y1;
  const WorldBox box = NormaliseBox(WorldBox{track->X1, track->Y1, track->X2, track->Y2});
  const bool between = x >= box.X1 && x <= box.X2 && y >= box.Y1 && y <= box.Y2;
  if (!between) return false;
  return dx == 0 || dy == 0 || px * dy == py * dx;
}

constexpr int nearTrack = 2;  // pixels

bool TrackNearPoint(const Track* track, Length x, Length y) {
  if (track->X1 == track->X2 && track->Y1 == track->Y2) return false;
  const double reach = track->Width / 2.0 + ScreenToWorldLength(nearTrack);
  return PointNearSegment(x, y, track->X1, track->Y1, track->X2, track->Y2, reach);
}

bool PadHasPoint(const Pad* pad, Length x, Length y) {
  if (pad->TopShape == ProxyShape) return false;
  const WorldBox box = GetPadIndexBox(pad);
  if (x < box.X1 || x > box.X2 || y < box.Y1 || y > box.Y2) return false;
  const LayerSpan layers = GetShapeLayers(pad);
  for (int layer = layers.First; layer <= layers.Last; ++layer)
    if (PointInShape(BuildPadShape(pad, layer), x, y)) return true;
  return false;
}

bool ViaHasPoint(const Via* via, Length x, Length y) {
  if (!IsWithinSquare(x, y, via->X, via->Y, via->Diameter / 2.0)) return false;
  return PointInShape(BuildViaShape(via, LoadRuleClearances()), x, y);
}

bool ArcHasPoint(const Arc* arc, Length x, Length y) {
  const double halfWidth = arc->Width / 2.0;
  if (!IsWithinSquare(x, y, arc->X, arc->Y, arc->Radius + halfWidth)) return false;
  const double distance = std::nearbyint(Distance(x, y, arc->X, arc->Y));
  if (std::abs(distance - arc->Radius) > halfWidth + 5) return false;
  return PointInShape(BuildArcShape(arc, LoadRuleClearances()), x, y);
}

bool FillHasPoint(const Fill* fill, Length x, Length y) {
  return PointInBox(x, y, fill->X1, fill->Y1, fill->X2, fill->Y2);
}

bool StringBoxHasPoint(const TextString* string, Length x, Length y) {
  return IsLayerVisible(string->Layer) && PointInBox(x, y, GetOwnBox(string));
}

bool ComponentBoxContainsPoint(const Component* component, Length x, Length y) {
  return PointInBox(x, y, GetOwnBox(component));
}

// The search of one kind on one layer, or on all of them, as far from the point as the test reaches.
template <class T, class Test>
T* FindOnLayer(bool (*find)(RegionIterator&, Predicate<T>), Length x, Length y, int layer, Test test,
               Length reach = 0) {
  const bool all = layer == MultiLayer;
  SetRegionIteratorRect(PickIterator, ToLength(std::int64_t{x} - reach), ToLength(std::int64_t{y} - reach),
                        ToLength(std::int64_t{x} + reach), ToLength(std::int64_t{y} + reach), all ? TopLayer : layer,
                        layer);
  T* found = nullptr;
  find(PickIterator, [&](T* record) {
    if (!IsOnLayer(record, layer) || !test(record)) return false;
    found = record;
    return true;
  });
  return found;
}

enum TrackTest { Exact, Near };

Track* FindTrack(Length x, Length y, int layer, TrackTest test) {
  if (test == Near)
    return FindOnLayer(
        FindTrackInRegion, x, y, layer, [&](const Track* track) { return TrackNearPoint(track, x, y); },
        ScreenToWorldLength(nearTrack));
  return FindOnLayer(FindTrackInRegion, x, y, layer,
                     [&](const Track* track) { return TrackCentreLineHasPoint(track, x, y); });
}

// Of exactly this layer; 0 takes any.
Pad* FindBoardPad(Length x, Length y, int layer) {
  return FindOnLayer(FindPadInRegion, x, y, MultiLayer, [&](const Pad* pad) {
    return !pad->Owner && (layer == 0 || pad->Layer == layer) && PadHasPoint(pad, x, y);
  });
}

Via* FindVia(Length x, Length y, int layer) {
  SetRegionIteratorRect(PickIterator, x, y, x, y, TopLayer, BottomLayer);
  Via* found = nullptr;
  FindViaInRegion(PickIterator, [&](Via* via) {
    const bool reaches = layer == MultiLayer || (layer >= GetViaFirstLayer(via) && layer <= GetViaLastLayer(via));
    return reaches && ViaHasPoint(via, x, y) && (found = via);
  });
  return found;
}

Arc* FindArc(Length x, Length y, int layer) {
  return FindOnLayer(FindArcInRegion, x, y, layer, [&](const Arc* arc) { return ArcHasPoint(arc, x, y); });
}

Fill* FindFill(Length x, Length y, int layer) {
  return FindOnLayer(FindFillInRegion, x, y, layer, [&](const Fill* fill) { return FillHasPoint(fill, x, y); });
}

Polygon* FindPolygon(Length x, Length y, int layer) {
  return FindOnLayer(FindPolygonInRegion, x, y, layer,
                     [&](const Polygon* polygon) { return IsPointInPolygon(x, y, polygon); });
}

TextString* FindFreeString(Length x, Length y, int layer) {
  return FindOnLayer(FindStringInRegion, x, y, layer,
                     [&](const TextString* string) { return !string->Owner && StringBoxHasPoint(string, x, y); });
}

// A shown designator, else a shown comment.
TextString* FindComponentText(Length x, Length y, int layer) {
  TextString* found = nullptr;
  const auto holds = [&](TextString* text, bool shown) {
    if (!text || !shown || !IsOnLayer(text, layer) || !StringBoxHasPoint(text, x, y)) return false;
    found = text;
    return true;
  };
  FindComponentAnywhere(PickIterator, [&](Component* component) {
    return holds(component->Designator, component->ShowDesignator) || holds(component->Comment, component->ShowComment);
  });
  return found;
}

// The find becomes the result of its kind, its component the picked one, and its layer the current one.
template <class T>
void Settle(T*& slot, T* found, bool makeCurrent) {
  slot = found;
  PickedComponent = found ? found->Owner : nullptr;
  if (found && makeCurrent) MakeLayerCurrent(found->Layer);
}

template <class Find>
auto CurrentLayerFirst(Find find) {
  auto* found = find(GetCurrentLayer());
  return found ? found : find(MultiLayer);
}

double DistanceToClick(Length x, Length y) { return Distance(x, y, LastClick.X, LastClick.Y); }

// An end when the click is nearer to it than to the middle of the track.
PickCode TrackOrItsEnd(const Track* track) {
  const double middle = DistanceToClick(ToLength(std::nearbyint((double(track->X1) + track->X2) / 2)),
                                        ToLength(std::nearbyint((double(track->Y1) + track->Y2) / 2)));
  const double end = std::min(DistanceToClick(track->X1, track->Y1), DistanceToClick(track->X2, track->Y2));
  return end < middle ? PickCode::TrackEnd : PickCode::Track;
}

enum class Purpose { Change, Select, Move };

PickCode PickAnyItem(Purpose purpose) {
  const BusyCursor busy;
  if (IsKindShown(RecordKind::Track)) {
    FindTrackAtClick();
    if (PickedTrack) return TrackOrItsEnd(PickedTrack);
  }
  if (IsKindShown(RecordKind::Pad)) {
    purpose == Purpose::Change ? FindAnyPadAtClick() : FindBoardPadAtClick();
    if (PickedPad) return PickCode::Pad;
  }
  if (IsKindShown(RecordKind::Via)) {
    FindViaAtClick();
    if (PickedVia) return PickCode::Via;
  }
  if (IsKindShown(RecordKind::Arc)) {
    FindArcAtClick();
    if (PickedArc) return PickCode::Arc;
  }
  if (IsKindShown(RecordKind::Fill)) {
    FindFillAtClick();
    if (PickedFill) return PickCode::Fill;
  }
  if (IsKindShown(RecordKind::String)) {
    purpose == Purpose::Move ? FindStringAtClick() : FindFreeStringAtClick();
    if (PickedString) return PickCode::String;
  }
  FindComponentAtClick();
  return PickedComponent ? PickCode::Component : PickCode::Nothing;
}

}  // namespace

void MakeLayerCurrent(int layer) {
  if (layer == MultiLayer || layer == GetCurrentLayer()) return;
  ChangeCurrentLayer(layer);
  UpdateStatusLine();
}

void FindTrackAt(Length x, Length y) {
  Track* found = FindTrack(x, y, GetCurrentLayer(), Exact);
  if (!found) found = FindTrack(x, y, GetCurrentLayer(), Near);
  if (!found) found = FindTrack(x, y, MultiLayer, Exact);
  if (!found) found = FindTrack(x, y, MultiLayer, Near);
  Settle(PickedTrack, found, true);
}

void FindTrackAtOnLayer(Length x, Length y) {
  Track* found = FindTrack(x, y, GetCurrentLayer(), Exact);
  if (!found) found = FindTrack(x, y, GetCurrentLayer(), Near);
  Settle(PickedTrack, found, false);
}

void FindTrackNearAt(Length x, Length y) { Settle(PickedTrack, FindTrack(x, y, GetCurrentLayer(), Near), false); }
void FindTrackThroughPoint(Length x, Length y) {
  Settle(PickedTrack, FindTrack(x, y, GetCurrentLayer(), Exact), false);
}

void FindTrackOrViaTrackAt(Length x, Length y, bool useVia) {
  PickedVia = nullptr;
  FindTrackAt(x, y);
  if (useVia && !PickedTrack) FindViaAt(x, y);
}

void FindBoardPadAt(Length x, Length y) {
  Pad* found = FindBoardPad(x, y, GetCurrentLayer());
  if (!found) found = FindBoardPad(x, y, MultiLayer);
  if (!found) found = FindBoardPad(x, y, 0);
  Settle(PickedPad, found, true);
}

void FindComponentPadAt(Length x, Length y) {
  Pad* found = nullptr;
  const int current = GetCurrentLayer();
  FindComponentAnywhere(PickIterator, [&](Component* component) {
    if (!ComponentBoxContainsPoint(component, x, y)) return false;
    for (Pad* pad = component->Pads; pad; pad = NextPad(pad)) {
      if (!PadHasPoint(pad, x, y)) continue;
      const bool onCurrent = pad->Layer == current || pad->Layer == MultiLayer;
      if (onCurrent || !found) found = pad;
      if (onCurrent) return true;
    }
    return false;
  });
  Settle(PickedPad, found, false);
}

void FindPadAt(Length x, Length y) {
  Pad* found = FindBoardPad(x, y, GetCurrentLayer());
  if (!found) found = FindBoardPad(x, y, MultiLayer);
  if (!found) return FindComponentPadAt(x, y);
  Settle(PickedPad, found, false);
}

void FindAnyPadAt(Length x, Length y) {
  FindBoardPadAt(x, y);
  if (!PickedPad) FindComponentPadAt(x, y);
}

void FindViaAt(Length x, Length y) { Settle(PickedVia, FindVia(x, y, MultiLayer), false); }
void FindViaAtOnLayer(Length x, Length y) { Settle(PickedVia, FindVia(x, y, GetCurrentLayer()), false); }

void FindArcAt(Length x, Length y) {
  Settle(PickedArc, CurrentLayerFirst([&](int layer) { return FindArc(x, y, layer); }), true);
}
void FindArcAtOnLayer(Length x, Length y) { Settle(PickedArc, FindArc(x, y, GetCurrentLayer()), false); }
void FindFillAt(Length x, Length y) {
  Settle(PickedFill, CurrentLayerFirst([&](int layer) { return FindFill(x, y, layer); }), true);
}
void FindFillAtOnLayer(Length x, Length y) { Settle(PickedFill, FindFill(x, y, GetCurrentLayer()), false); }
void FindPolygonAt(Length x, Length y) {
  Settle(PickedPolygon, CurrentLayerFirst([&](int layer) { return FindPolygon(x, y, layer); }), true);
}

void FindFreeStringAt(Length x, Length y) {
  Settle(PickedString, CurrentLayerFirst([&](int layer) { return FindFreeString(x, y, layer); }), true);
}

void FindStringAt(Length x, Length y) {
  Settle(PickedString, CurrentLayerFirst([&](int layer) {
           TextString* found = FindFreeString(x, y, layer);
           return found ? found : FindComponentText(x, y, layer);
         }),
         true);
}

void FindComponentAt(Length x, Length y) {
  Component* found = nullptr;
  FindComponentAnywhere(PickIterator, [&](Component* component) {
    return ComponentBoxContainsPoint(component, x, y) && (found = component);
  });
  PickedComponent = found;
}

void FindTrackAtClick() { FindTrackAt(LastClick.X, LastClick.Y); }
void FindTrackOrViaTrackAtClick(bool useVia) { FindTrackOrViaTrackAt(LastClick.X, LastClick.Y, useVia); }
void FindBoardPadAtClick() { FindBoardPadAt(LastClick.X, LastClick.Y); }
void FindAnyPadAtClick() { FindAnyPadAt(LastClick.X, LastClick.Y); }
void FindViaAtClick() { FindViaAt(LastClick.X, LastClick.Y); }
void FindArcAtClick() { FindArcAt(LastClick.X, LastClick.Y); }
void FindFillAtClick() { FindFillAt(LastClick.X, LastClick.Y); }
void FindFreeStringAtClick() { FindFreeStringAt(LastClick.X, LastClick.Y); }
void FindStringAtClick() { FindStringAt(LastClick.X, LastClick.Y); }
void FindComponentAtClick() { FindComponentAt(LastClick.X, LastClick.Y); }

PickCode PickItemForChange() { return PickAnyItem(Purpose::Change); }
PickCode PickItemForSelect() { return PickAnyItem(Purpose::Select); }
PickCode PickItemForMove() { return PickAnyItem(Purpose::Move); }

Net* NetOfItemAtClick() {
  switch (PickItemForChange()) {
    case PickCode::TrackEnd:
    case PickCode::Track: return GetNetOnBoard(PickedTrack);
    case PickCode::Fill: return GetNetOnBoard(PickedFill);
    case PickCode::Pad: return GetNetOnBoard(PickedPad);
    case PickCode::Via: return GetNetOnBoard(PickedVia);
    case PickCode::String: return GetNetOnBoard(PickedString);
    case PickCode::Arc: return GetNetOnBoard(PickedArc);
    case PickCode::Component:
    case PickCode::Nothing: break;
  }
  return nullptr;
}

}  // namespace kdx
