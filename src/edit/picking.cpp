// picking.cpp: the tests of whether a point lies on an object, and the searches built on them.
#include "edit/picking.h"

#include <cmath>

#include "boarddb/component.h"
#include "boarddb/extents.h"
#include "boarddb/pad.h"
#include "boarddb/polygon.h"
#include "boarddb/searches.h"
#include "boarddb/track.h"
#include "boarddb/via.h"
#include "clearance/planes.h"
#include "clearance/record_shapes.h"
#include "common/cursor.h"
#include "common/slots.h"
#include "geometry/distances.h"
#include "view/layer_steps.h"
#include "view/painter.h"
#include "view/point_input.h"
#include "view/view_transform.h"

namespace kdx {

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
  if (!PointInBox(x, y, GetViaIndexBox(via))) return false;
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
  return IsLayerVisible(string->Layer) && PointInBox(x, y, GetShownBox(string));
}

bool ComponentBoxContainsPoint(const Component* component, Length x, Length y) {
  return PointInBox(x, y, GetOwnBox(component));
}

// The search of one kind on one layer, or on all of them, as far from the point as the test reaches.
template <class T, class Test>
T* FindOnLayer(bool (*find)(RegionIterator&, Predicate<T>), Length x, Length y, int layer, Test test,
               Length reach = 0) {
  const bool all = layer == MultiLayer;
  RegionIterator near;
  near.VisibleOnly = RegionVisibleOnly;
  SetRegionIteratorRect(near, ToLength(std::int64_t{x} - reach), ToLength(std::int64_t{y} - reach),
                        ToLength(std::int64_t{x} + reach), ToLength(std::int64_t{y} + reach), all ? TopLayer : layer,
                        layer);
  T* found = nullptr;
  find(near, [&](T* record) {
    if (!IsOnLayer(record, layer) || !test(record)) return false;
    found = record;
    return true;
  });
  return found;
}

enum TrackTest { Exact, Near };

Track* FindTrack(Length x, Length y, int layer, TrackTest test, bool poured) {
  const auto isHere = [&](const Track* track) {
    return IsOfPolygon(track) == poured &&
           (test == Near ? TrackNearPoint(track, x, y) : TrackCentreLineHasPoint(track, x, y));
  };
  return FindOnLayer(FindTrackInRegion, x, y, layer, isHere, test == Near ? ScreenToWorldLength(nearTrack) : 0);
}

// Of exactly this layer; 0 takes any.
Pad* FindBoardPad(Length x, Length y, int layer) {
  return FindOnLayer(FindPadInRegion, x, y, MultiLayer, [&](const Pad* pad) {
    return !pad->Owner && (layer == 0 || pad->Layer == layer) && PadHasPoint(pad, x, y);
  });
}

Via* FindVia(Length x, Length y, int layer) {
  return FindOnLayer(FindViaInRegion, x, y, MultiLayer, [&](const Via* via) {
    const bool reaches = layer == MultiLayer || (layer >= GetViaFirstLayer(via) && layer <= GetViaLastLayer(via));
    return reaches && ViaHasPoint(via, x, y);
  });
}

Arc* FindArc(Length x, Length y, int layer, bool poured) {
  return FindOnLayer(FindArcInRegion, x, y, layer,
                     [&](const Arc* arc) { return IsOfPolygon(arc) == poured && ArcHasPoint(arc, x, y); });
}

Fill* FindFill(Length x, Length y, int layer, bool poured) {
  return FindOnLayer(FindFillInRegion, x, y, layer,
                     [&](const Fill* fill) { return IsOfPolygon(fill) == poured && FillHasPoint(fill, x, y); });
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
  RegionIterator all;
  all.VisibleOnly = RegionVisibleOnly;
  FindComponentAnywhere(all, [&](Component* component) {
    return holds(component->Designator, component->ShowDesignator) || holds(component->Comment, component->ShowComment);
  });
  return found;
}

template <class Find>
auto CurrentLayerFirst(Find find) {
  auto* found = find(GetCurrentLayer());
  return found ? found : find(MultiLayer);
}

template <class Find>
auto PouredLast(Find find) {
  auto* found = find(false);
  return found ? found : find(true);
}

Track* FindTrackOnAnyLayer(Length x, Length y, bool poured) {
  return CurrentLayerFirst([&](int layer) {
    Track* const found = FindTrack(x, y, layer, Exact, poured);
    return found ? found : FindTrack(x, y, layer, Near, poured);
  });
}
Arc* FindArcOnAnyLayer(Length x, Length y, bool poured) {
  return CurrentLayerFirst([&](int layer) { return FindArc(x, y, layer, poured); });
}
Fill* FindFillOnAnyLayer(Length x, Length y, bool poured) {
  return CurrentLayerFirst([&](int layer) { return FindFill(x, y, layer, poured); });
}

// Poured copper stands for its polygon: no piece of it is changed, moved or deleted alone.
PrimitiveHeader* FindPouredAtClick() {
  if (Options->DisplayModePolygons == DisplayHidden) return nullptr;
  const auto [x, y] = LastClick;
  PrimitiveHeader* piece = FindTrackOnAnyLayer(x, y, true);
  if (!piece) piece = FindArcOnAnyLayer(x, y, true);
  if (!piece) piece = FindFillOnAnyLayer(x, y, true);
  Polygon* const polygon = piece ? PolygonOf(piece) : nullptr;
  return IsLinked(polygon) ? polygon : piece;
}

enum class Purpose { Change, Select, Move };

PrimitiveHeader* PickAnyItem(Purpose purpose) {
  const BusyCursor busy;
  const auto [x, y] = LastClick;
  const auto look = [&](RecordKind kind) -> PrimitiveHeader* {
    if (!IsKindShown(kind)) return nullptr;
    switch (kind) {
      case RecordKind::Track: return FindTrackOnAnyLayer(x, y, false);
      case RecordKind::Pad: return purpose == Purpose::Change ? FindAnyPadAt(x, y) : FindBoardPadAt(x, y);
      case RecordKind::Via: return FindViaAt(x, y);
      case RecordKind::Arc: return FindArcOnAnyLayer(x, y, false);
      case RecordKind::Fill: return FindFillOnAnyLayer(x, y, false);
      default: return purpose == Purpose::Move ? FindStringAt(x, y) : FindFreeStringAt(x, y);
    }
  };
  for (const RecordKind kind :
       {RecordKind::Track, RecordKind::Pad, RecordKind::Via, RecordKind::Arc, RecordKind::Fill, RecordKind::String})
    if (PrimitiveHeader* const found = look(kind)) return found;
  if (Component* const component = FindComponentAt(x, y)) return component;
  return FindPouredAtClick();
}

// What can't leave its component stands for it: a click on the outline means the part.
PrimitiveHeader* WholeOf(PrimitiveHeader* item) {
  Component* const owner = GetOwnerComponent(item);
  return owner && item->Kind != RecordKind::String && ArePrimitivesLocked(owner) ? owner : item;
}

}  // namespace

Track* FindTrackAt(Length x, Length y) {
  return PouredLast([&](bool poured) { return FindTrackOnAnyLayer(x, y, poured); });
}
Track* FindTrackNearAt(Length x, Length y) {
  return PouredLast([&](bool poured) { return FindTrack(x, y, GetCurrentLayer(), Near, poured); });
}
Track* FindTrackThroughPoint(Length x, Length y) {
  return PouredLast([&](bool poured) { return FindTrack(x, y, GetCurrentLayer(), Exact, poured); });
}

Pad* FindBoardPadAt(Length x, Length y, int layer) {
  for (const int each : {layer, int{MultiLayer}, 0})
    if (Pad* const found = FindBoardPad(x, y, each)) return found;
  return nullptr;
}

Pad* FindComponentPadAt(Length x, Length y) {
  Pad* found = nullptr;
  const int current = GetCurrentLayer();
  RegionIterator all;
  all.VisibleOnly = RegionVisibleOnly;
  FindComponentAnywhere(all, [&](Component* component) {
    if (!ComponentBoxContainsPoint(component, x, y)) return false;
    for (Pad* pad = component->Pads; pad; pad = NextPad(pad)) {
      if (!PadHasPoint(pad, x, y)) continue;
      const bool onCurrent = pad->Layer == current || pad->Layer == MultiLayer;
      if (onCurrent || !found) found = pad;
      if (onCurrent) return true;
    }
    return false;
  });
  return found;
}

Pad* FindPadAt(Length x, Length y) {
  for (const int layer : {GetCurrentLayer(), int{MultiLayer}})
    if (Pad* const found = FindBoardPad(x, y, layer)) return found;
  return FindComponentPadAt(x, y);
}

Pad* FindAnyPadAt(Length x, Length y) {
  Pad* const found = FindBoardPadAt(x, y);
  return found ? found : FindComponentPadAt(x, y);
}

Via* FindViaAt(Length x, Length y) { return FindVia(x, y, MultiLayer); }
Via* FindViaAtOnLayer(Length x, Length y, int layer) { return FindVia(x, y, layer); }

Arc* FindArcAt(Length x, Length y) {
  return PouredLast([&](bool poured) { return FindArcOnAnyLayer(x, y, poured); });
}
Arc* FindArcAtOnLayer(Length x, Length y) {
  return PouredLast([&](bool poured) { return FindArc(x, y, GetCurrentLayer(), poured); });
}
Fill* FindFillAt(Length x, Length y) {
  return PouredLast([&](bool poured) { return FindFillOnAnyLayer(x, y, poured); });
}
Fill* FindFillAtOnLayer(Length x, Length y) {
  return PouredLast([&](bool poured) { return FindFill(x, y, GetCurrentLayer(), poured); });
}
Polygon* FindPolygonAt(Length x, Length y) {
  return CurrentLayerFirst([&](int layer) { return FindPolygon(x, y, layer); });
}

TextString* FindFreeStringAt(Length x, Length y) {
  return CurrentLayerFirst([&](int layer) { return FindFreeString(x, y, layer); });
}

TextString* FindStringAt(Length x, Length y) {
  return CurrentLayerFirst([&](int layer) {
    TextString* const found = FindFreeString(x, y, layer);
    return found ? found : FindComponentText(x, y, layer);
  });
}

Component* FindComponentAt(Length x, Length y) {
  RegionIterator all;
  all.VisibleOnly = RegionVisibleOnly;
  const auto isHere = [&](const Component* component) { return ComponentBoxContainsPoint(component, x, y); };
  return FindComponentAnywhere(all, isHere) ? all.Component : nullptr;
}

Track* FindTrackAtClick() { return FindTrackAt(LastClick.X, LastClick.Y); }
Pad* FindBoardPadAtClick() { return FindBoardPadAt(LastClick.X, LastClick.Y); }
Pad* FindAnyPadAtClick() { return FindAnyPadAt(LastClick.X, LastClick.Y); }
Via* FindViaAtClick() { return FindViaAt(LastClick.X, LastClick.Y); }
Arc* FindArcAtClick() { return FindArcAt(LastClick.X, LastClick.Y); }
Fill* FindFillAtClick() { return FindFillAt(LastClick.X, LastClick.Y); }
TextString* FindFreeStringAtClick() { return FindFreeStringAt(LastClick.X, LastClick.Y); }
TextString* FindStringAtClick() { return FindStringAt(LastClick.X, LastClick.Y); }
Polygon* FindPolygonAtClick() { return FindPolygonAt(LastClick.X, LastClick.Y); }
Component* FindComponentAtClick() { return FindComponentAt(LastClick.X, LastClick.Y); }

bool IsDrilledAt(Length x, Length y, int layerA, int layerB, const Net* net) {
  const auto pad = [&](const Pad* p) {
    return p->Layer == MultiLayer && p->HoleSize != 0 && !IsProxyPad(p) &&
           PointInShape(BuildPadShape(p, layerA), x, y) && PointInShape(BuildPadShape(p, layerB), x, y);
  };
  const auto via = [&](const Via* v) {
    const auto [first, last] = std::minmax(layerA, layerB);
    return GetNetOnBoard(v) == net && GetViaFirstLayer(v) <= first && GetViaLastLayer(v) >= last &&
           PointInShape(BuildViaShape(v), x, y);
  };
  RegionIterator near;
  SetRegionIteratorRect(near, x, y, x, y, MultiLayer, MultiLayer);
  return FindPadInRegion(near, pad) || FindViaInRegion(near, via);
}

bool MeetsHole(Length x, Length y, Length holeSize) {
  const auto meets = [&](const auto* drilled) {
    return drilled->HoleSize > 0 && Distance(x, y, drilled->X, drilled->Y) < (Real(holeSize) + drilled->HoleSize) / 2;
  };
  const Length reach = holeSize / 2;
  RegionIterator near;
  SetRegionIteratorRect(near, x - reach, y - reach, x + reach, y + reach, TopLayer, MultiLayer);
  return FindPadInRegion(near, [&](const Pad* pad) { return !IsProxyPad(pad) && meets(pad); }) ||
         FindViaInRegion(near, meets);
}

PrimitiveHeader* PickItemForChange() { return PickAnyItem(Purpose::Change); }
PrimitiveHeader* PickItemForSelect() { return WholeOf(PickAnyItem(Purpose::Select)); }
PrimitiveHeader* PickItemForMove() { return WholeOf(PickAnyItem(Purpose::Move)); }
PrimitiveHeader* PickItemForDelete() { return PickAnyItem(Purpose::Move); }

bool IsClickNearEnd(const Track* track) {
  const auto distanceTo = [](Length x, Length y) { return Distance(x, y, LastClick.X, LastClick.Y); };
  const double middle = distanceTo(ToLength(std::nearbyint((double(track->X1) + track->X2) / 2)),
                                   ToLength(std::nearbyint((double(track->Y1) + track->Y2) / 2)));
  return std::min(distanceTo(track->X1, track->Y1), distanceTo(track->X2, track->Y2)) < middle;
}

Net* NetOfItemAtClick() {
  const PrimitiveHeader* item = PickItemForChange();
  if (item && item->Kind == RecordKind::Component) item = FindPouredAtClick();
  return item ? GetNetOnBoard(item) : nullptr;
}

void MakeLayerCurrent(int layer) {
  if (layer == MultiLayer || layer == GetCurrentLayer()) return;
  ChangeCurrentLayer(layer);
  UpdateStatusLine();
}

namespace {

int LayerToFollow(const PrimitiveHeader* picked) {
  const bool hasLayer = picked && picked->Kind != RecordKind::Via && picked->Kind != RecordKind::Component;
  return hasLayer ? picked->Layer : int{MultiLayer};
}

}  // namespace

void FollowPicked(const PrimitiveHeader* picked) { MakeLayerCurrent(LayerToFollow(picked)); }

PickedLayerScope::PickedLayerScope(const PrimitiveHeader* picked)
    : before_(GetCurrentLayer()), layer_(LayerToFollow(picked)), wasShown_(IsLayerVisible(layer_)) {
  MakeLayerCurrent(layer_);
}

PickedLayerScope::~PickedLayerScope() {
  if (isKept_) return;
  if (GetCurrentLayer() != before_) {
    ChangeCurrentLayer(before_);
    UpdateStatusLine();
  }
  if (!wasShown_) HideLayer(layer_);
}

}  // namespace kdx
