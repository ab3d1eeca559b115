// picking.cpp: the tests of whether a point lies on an object, and the searches built on them.
#include "edit/picking.h"

#include <algorithm>
#include <cmath>
#include <optional>
#include <utility>

#include "boarddb/component.h"
#include "boarddb/extents.h"
#include "boarddb/pad.h"
#include "boarddb/polygon.h"
#include "boarddb/searches.h"
#include "boarddb/track.h"
#include "boarddb/via.h"
#include "clearance/planes.h"
#include "clearance/record_shapes.h"
#include "clearance/sweeps.h"
#include "common/cursor.h"
#include "common/slots.h"
#include "geometry/distances.h"
#include "view/layer_steps.h"
#include "view/painter.h"
#include "view/point_input.h"
#include "view/view_transform.h"

namespace kdx {

namespace {

// Finds the record that is meant by a point on the board. Small tests decide whether a single
// record has the point; FindOnLayer runs them over the records of a kind and takes the first hit,
// while FindLeast takes the one with the least rank. FindItem sets the order of the kinds, and
// PickAnyItem the order of current layer, component, other layers and poured copper. The public
// functions mostly choose the point, the layers and whether poured pieces count. `MultiLayer` as a
// layer to search means all of them, and `RegionVisibleOnly` narrows the searches to what is
// shown.
bool IsOnLayer(const PrimitiveHeader* primitive, int layer) { return layer == MultiLayer || primitive->Layer == layer; }

// The subtraction is done in double, so that far apart coordinates can't overflow.
bool IsWithinSquare(Length x, Length y, Length centreX, Length centreY, double halfSide) {
  return std::abs(double(x) - centreX) <= halfSide && std::abs(double(y) - centreY) <= halfSide;
}

// Tracks that run at other angles are only ever near.
bool TrackCentreLineHasPoint(const Track* track, Length x, Length y) {
  const std::int64_t dx = std::int64_t{track->X2} - track->X1, dy = std::int64_t{track->Y2} - track->Y1;
  // A track without length has no centre line to lie on.
  if (dx == 0 && dy == 0) return false;
  // The two ends count whatever the angle of the track.
  if ((x == track->X1 && y == track->Y1) || (x == track->X2 && y == track->Y2)) return true;
  // Beyond the ends only horizontal, vertical and 45 degree tracks are tested: one with dx 30 and
  // dy 20 stops here.
  if (dx != 0 && dy != 0 && dx != dy && dx != -dy) return false;
  const std::int64_t px = std::int64_t{x} - track->X1, py = std::int64_t{y} - track->Y1;
  const WorldBox box = NormaliseBox(WorldBox{track->X1, track->Y1, track->X2, track->Y2});
  const bool between = x >= box.X1 && x <= box.X2 && y >= box.Y1 && y <= box.Y2;
  if (!between) return false;
  // For a horizontal or vertical track the box is the line itself. For a diagonal the products
  // must agree: on a track from (0, 0) to (10, 10) the point (4, 4) gives 40 and 40, but (4, 5)
  // gives 40 and 50.
  return dx == 0 || dy == 0 || px * dy == py * dx;
}

// How far beside a line the pointer may be, in pixels: `under` it the middle of a pixel falls, whatever is meant there.
constexpr int underPointer = 1, nearTrack = 2;

// From the centre line; nothing when the pointer is farther beside the track than so many pixels.
std::optional<Real> DistanceToTrack(const Track* track, Length x, Length y, int pixels) {
  if (track->X1 == track->X2 && track->Y1 == track->Y2) return {};
  const Real distance = PointToSegmentDistance(x, y, track->X1, track->Y1, track->X2, track->Y2);
  // The allowance is in pixels, so it covers more of the board the farther the view is zoomed out.
  // With 0 pixels the pointer has to be on the copper itself.
  if (distance > track->Width / 2.0 + ScreenToWorldLength(pixels)) return {};
  return distance;
}

bool PadHasPoint(const Pad* pad, Length x, Length y) {
  if (pad->TopShape == ProxyShape) return false;
  const WorldBox box = GetPadIndexBox(pad);
  // A quick test that spares building a shape for each layer; points on the border pass.
  if (x < box.X1 || x > box.X2 || y < box.Y1 || y > box.Y2) return false;
  const LayerSpan layers = GetShapeLayers(pad);
  // One layer with copper at the point is enough, so a pad whose shapes differ is met by its
  // largest. Callers test the layer themselves.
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
  // Only a ring about the centre line goes on to the exact shape. With radius 100 and width 20,
  // distances from 85 to 115 pass; the 5 units of slack admit more points to the exact test but
  // decide nothing.
  if (std::abs(distance - arc->Radius) > halfWidth + 5) return false;
  return PointInShape(BuildArcShape(arc, LoadRuleClearances()), x, y);
}

bool FillHasPoint(const Fill* fill, Length x, Length y) {
  return PointInBox(x, y, fill->X1, fill->Y1, fill->X2, fill->Y2);
}

bool StringBoxHasPoint(const TextString* string, Length x, Length y) {
  // A text on a hidden layer is passed over here, whatever `RegionVisibleOnly` says.
  return IsLayerVisible(string->Layer) && PointInBox(x, y, GetShownBox(string));
}

// The hand means what it sees, unless the options say otherwise.
bool IsWithinReach(const PrimitiveHeader* primitive) { return !RegionVisibleOnly || IsShown(primitive); }

// Whether a pad of it with copper on that layer, 34 for any, lies there, as far as it can be seen.
bool HasPadAt(const Component* component, Length x, Length y, int layer) {
  for (const Pad* pad = FirstComponentPad(component); pad; pad = NextPad(pad)) {
    const bool lies = layer == MultiLayer || pad->Layer == MultiLayer || pad->Layer == layer;
    if (lies && IsShown(pad) && PadHasPoint(pad, x, y)) return true;
  }
  return false;
}

bool HasLineAt(Component* component, Length x, Length y) {
  bool found = false;
  ForEachComponentPrimitive(component, [&](const PrimitiveHeader* p) {
    // The walk goes on after a hit, so the later primitives have to be skipped or they would
    // overwrite the result. Pads and texts are not looked at; HasPadAt answers for the pads.
    if (found || !IsShown(p)) return;
    switch (p->Kind) {
      case RecordKind::Track:
        found = DistanceToTrack(static_cast<const Track*>(p), x, y, underPointer).has_value();
        break;
      case RecordKind::Via: found = ViaHasPoint(static_cast<const Via*>(p), x, y); break;
      case RecordKind::Arc: found = ArcHasPoint(static_cast<const Arc*>(p), x, y); break;
      case RecordKind::Fill: found = FillHasPoint(static_cast<const Fill*>(p), x, y); break;
      default: break;
    }
  });
  return found;
}

// That of the current layer: 1 or 16, or another one within the board.
int CurrentSide() {
  switch (const int layer = GetCurrentLayer()) {
    case TopOverlayLayer:
    case TopPasteLayer:
    case TopSolderLayer: return TopLayer;
    case BottomOverlayLayer:
    case BottomPasteLayer:
    case BottomSolderLayer: return BottomLayer;
    // Any other layer stands for itself, so callers have to expect values that are neither top nor
    // bottom.
    default: return layer;
  }
}

// The search of one kind on one layer, or on all of them, as far from the point as the test reaches.
template <class T, class Test>
T* FindOnLayer(bool (*find)(RegionIterator&, Predicate<T>), Length x, Length y, int layer, Test test,
               Length reach = 0) {
  const bool all = layer == MultiLayer;
  RegionIterator near;
  near.VisibleOnly = RegionVisibleOnly;
  // For all layers the span runs from `TopLayer` to `MultiLayer`, otherwise it is the one layer.
  // The sums are made in 64 bits and then brought back into the range of a length.
  SetRegionIteratorRect(near, ToLength(std::int64_t{x} - reach), ToLength(std::int64_t{y} - reach),
                        ToLength(std::int64_t{x} + reach), ToLength(std::int64_t{y} + reach), all ? TopLayer : layer,
                        layer);
  T* found = nullptr;
  find(near, [&](T* record) {
    // Returning false makes the search go on, and true ends it at this record.
    if (!IsOnLayer(record, layer) || !test(record)) return false;
    found = record;
    return true;
  });
  return found;
}

// The same for the one with the least rank; what has none does not count.
template <class T, class Rank>
T* FindLeast(bool (*find)(RegionIterator&, Predicate<T>), Length x, Length y, int layer, Rank rank, Length reach = 0) {
  T* found = nullptr;
  Real least = 0;
  // It refuses every record, so that FindOnLayer goes through all of them and its own result is of
  // no use; the best one is kept in `found`. On equal ranks the first one stays.
  const auto look = [&](T* record) {
    const std::optional<Real> next = rank(record);
    if (!next || (found && *next >= least)) return false;
    found = record;
    least = *next;
    return false;
  };
  FindOnLayer(find, x, y, layer, look, reach);
  return found;
}

constexpr bool laid = false, ofPolygons = true;

// The one whose centre line is nearest.
Track* FindTrack(Length x, Length y, int layer, int pixels, bool poured) {
  const auto distance = [&](const Track* track) {
    return IsOfPolygon(track) == poured ? DistanceToTrack(track, x, y, pixels) : std::nullopt;
  };
  // The region is widened by the same pixels that DistanceToTrack allows, or tracks just beside
  // the point might not be offered to it.
  return FindLeast(FindTrackInRegion, x, y, layer, distance, ScreenToWorldLength(pixels));
}

enum PadOwner { OnBoard, Anywhere };

// With copper on that layer; 34 takes any. One can lie within another: that whose centre is nearest is meant.
Pad* FindPad(Length x, Length y, int layer, PadOwner owner) {
  // All layers are searched even when one is given, because a pad on `MultiLayer` has copper on
  // that one, too, and IsOnLayer would drop it. The layer is tested in the rank instead.
  return FindLeast(FindPadInRegion, x, y, MultiLayer, [&](const Pad* pad) -> std::optional<Real> {
    const bool lies = layer == MultiLayer || pad->Layer == MultiLayer || pad->Layer == layer;
    if (!lies || (owner == OnBoard && pad->Owner) || !PadHasPoint(pad, x, y)) return {};
    return Distance(x, y, pad->X, pad->Y);
  });
}

// Who places or drags copper meets hidden vias, too.
constexpr bool withinReach = true, whateverIsThere = false;

Via* FindVia(Length x, Length y, int layer, bool isClicked) {
  return FindLeast(FindViaInRegion, x, y, MultiLayer, [&](const Via* via) -> std::optional<Real> {
    // A via counts on each layer of its span: one from 1 to 16 is found on layer 5. That is why
    // the search itself is not limited to the layer.
    const bool reaches = layer == MultiLayer || (layer >= GetViaFirstLayer(via) && layer <= GetViaLastLayer(via));
    if (!reaches || !ViaHasPoint(via, x, y) || (isClicked && !IsWithinReach(via))) return {};
    return Distance(x, y, via->X, via->Y);
  });
}

// Arcs are not ranked: the first one with the point is taken.
Arc* FindArc(Length x, Length y, int layer, bool poured) {
  return FindOnLayer(FindArcInRegion, x, y, layer,
                     [&](const Arc* arc) { return IsOfPolygon(arc) == poured && ArcHasPoint(arc, x, y); });
}

// Converted before multiplying, as the area of a large box would not fit the integer type of its
// sides.
Real AreaOf(const WorldBox& box) { return (Real(box.X2) - box.X1) * (Real(box.Y2) - box.Y1); }

// The smaller the box, the likelier it is meant; where boxes of like sizes overlap, that in whose middle the point
// lies.
Real RankWithin(const WorldBox& box, Length x, Length y) {
  const auto fromMiddle = [](Length at, Length low, Length high) {  // 0 to 1
    // The middle gives 0 and the border 1: in a box from 0 to 100 the point 75 gives |150 - 100| /
    // 100 = 0.5. The lower limit of 1 avoids dividing by zero for a flat box.
    return std::abs(2 * Real(at) - low - high) / std::max(Real(high) - low, 1.0);
  };
  const Real off = std::max(fromMiddle(x, box.X1, box.X2), fromMiddle(y, box.Y1, box.Y2));
  // The factor grows from 1 in the middle to 5 at the border, and is 2 at an offset of 0.5. A box
  // more than five times as large as another therefore never ranks before it.
  return AreaOf(box) * (1 + 4 * off * off);
}

// The smallest: it would never be found within a larger one. The same holds for polygons.
Fill* FindFill(Length x, Length y, int layer, bool poured) {
  return FindLeast(FindFillInRegion, x, y, layer, [&](const Fill* fill) -> std::optional<Real> {
    if (IsOfPolygon(fill) != poured || !FillHasPoint(fill, x, y)) return {};
    return AreaOf(GetFillIndexBox(fill));
  });
}

Polygon* FindPolygon(Length x, Length y, int layer) {
  return FindLeast(FindPolygonInRegion, x, y, layer, [&](const Polygon* polygon) -> std::optional<Real> {
    // The exact outline decides whether the polygon counts at all; its box only serves to rank it.
    if (!IsPointInPolygon(x, y, polygon)) return {};
    return AreaOf(GetOwnBox(polygon));
  });
}

TextString* FindFreeString(Length x, Length y, int layer) {
  // Texts with an owner are left to FindComponentText, which also has to look at the show flags.
  return FindOnLayer(FindStringInRegion, x, y, layer,
                     [&](const TextString* string) { return !string->Owner && StringBoxHasPoint(string, x, y); });
}

// A shown designator, else a shown comment.
TextString* FindComponentText(Length x, Length y, int layer) {
  TextString* found = nullptr;
  const auto holds = [&](TextString* text, bool shown) {
    // A component may lack the text or hide it; both mean there is nothing to hit.
    if (!text || !shown || !IsOnLayer(text, layer) || !StringBoxHasPoint(text, x, y)) return false;
    found = text;
    return true;
  };
  // No rectangle is set: a text can lie well away from its component, so all components are asked.
  RegionIterator all;
  all.VisibleOnly = RegionVisibleOnly;
  FindComponentAnywhere(all, [&](Component* component) {
    return holds(component->Designator, component->ShowDesignator) || holds(component->Comment, component->ShowComment);
  });
  return found;
}

template <class Find>
auto CurrentLayerFirst(Find find) {
  // The second search covers all layers, and matters only when the current one has nothing.
  auto* found = find(GetCurrentLayer());
  return found ? found : find(MultiLayer);
}

template <class Find>
auto PouredLast(Find find) {
  // Copper that was laid by itself comes before poured copper, even if the poured piece would suit
  // the point better.
  auto* found = find(false);
  return found ? found : find(true);
}

Track* FindTrackOnAnyLayer(Length x, Length y, bool poured) {
  // The pixels form the outer loop, so a track under the pointer on another layer comes before one
  // that is only near it on the current layer.
  for (const int pixels : {underPointer, nearTrack})
    for (const int layer : {GetCurrentLayer(), int{MultiLayer}})
      if (Track* const found = FindTrack(x, y, layer, pixels, poured)) return found;
  return nullptr;
}
Arc* FindArcOnAnyLayer(Length x, Length y, bool poured) {
  return CurrentLayerFirst([&](int layer) { return FindArc(x, y, layer, poured); });
}
Fill* FindFillOnAnyLayer(Length x, Length y, bool poured) {
  return CurrentLayerFirst([&](int layer) { return FindFill(x, y, layer, poured); });
}

// Poured copper stands for its polygon: no piece of it is changed, moved or deleted alone.
PrimitiveHeader* FindPouredAt(Length x, Length y) {
  if (Options->DisplayModePolygons == DisplayHidden) return nullptr;
  PrimitiveHeader* piece = FindTrackOnAnyLayer(x, y, ofPolygons);
  if (!piece) piece = FindArcOnAnyLayer(x, y, ofPolygons);
  if (!piece) piece = FindFillOnAnyLayer(x, y, ofPolygons);
  Polygon* const polygon = piece ? PolygonOf(piece) : nullptr;
  // A piece whose polygon is not on the board any more, or that has none, is returned itself.
  return IsLinked(polygon) ? polygon : piece;
}

enum class Purpose { Net, Change, Select, Move };

// On one layer, or 34 for all: of the first kind that is shown and has something there. What only lies near the pointer
// comes after a pad under it.
PrimitiveHeader* FindItem(Purpose purpose, Length x, Length y, int layer) {
  PrimitiveHeader* found = nullptr;
  const auto look = [&](RecordKind kind, auto find) {
    // The first hit closes the search for all later kinds, so the order of the calls below is the
    // order of preference. Kinds that are not shown are skipped.
    if (!found && IsKindShown(kind)) found = find();
  };
  // For selecting and moving, pads of components are left out here, as the component is picked in
  // their place.
  const bool alsoOfComponents = purpose == Purpose::Net || purpose == Purpose::Change;
  // Without any allowance a track comes before the pads; the second call, after the pads, accepts
  // one beside the pointer. Otherwise a track next to a small pad would take the click meant for
  // the pad.
  look(RecordKind::Track, [&] { return FindTrack(x, y, layer, 0, laid); });
  look(RecordKind::Pad, [&] { return FindPad(x, y, layer, alsoOfComponents ? Anywhere : OnBoard); });
  look(RecordKind::Track, [&] { return FindTrack(x, y, layer, underPointer, laid); });
  look(RecordKind::Via, [&] { return FindVia(x, y, layer, withinReach); });
  look(RecordKind::Arc, [&] { return FindArc(x, y, layer, laid); });
  look(RecordKind::Fill, [&] { return FindFill(x, y, layer, laid); });
  if (purpose == Purpose::Net && layer != MultiLayer) return found;  // copper on any layer before a text
  look(RecordKind::String, [&] {
    TextString* const text = FindFreeString(x, y, layer);
    // The designator or comment of a component is offered for moving only, and after the free
    // texts.
    return text || purpose != Purpose::Move ? text : FindComponentText(x, y, layer);
  });
  return found;
}

// A free text that is written over what lies on the current side.
TextString* FindTextOnSide(Length x, Length y) {
  if (!IsKindShown(RecordKind::String)) return nullptr;
  // Inner layers count as the top side here, since only the bottom has a case of its own.
  return FindFreeString(x, y, CurrentSide() == BottomLayer ? BottomOverlayLayer : TopOverlayLayer);
}

// What lies on the current layer comes first, then the component on its side, then what lies on the other layers.
PrimitiveHeader* PickAnyItem(Purpose purpose, WorldPoint at) {
  const BusyCursor busy;
  const auto [x, y] = at;
  PrimitiveHeader* found = FindItem(purpose, x, y, GetCurrentLayer());
  // A net is not looked for in a text on the overlay before copper on the other layers has had its
  // turn.
  if (!found && purpose != Purpose::Net) found = FindTextOnSide(x, y);
  if (found) return found;
  Component* const component = purpose == Purpose::Net ? nullptr : FindComponentAt(x, y);
  // A component from the other side also counts as being on this one where a pad of it has copper
  // on the current layer under the point.
  const bool isOnSide =
      component && (GetComponentLayer(component) == CurrentSide() || HasPadAt(component, x, y, GetCurrentLayer()));
  PrimitiveHeader* const other = FindItem(purpose, x, y, MultiLayer);
  // A primitive of the component itself is more exact than the component, so it is preferred even
  // when the component is on this side. Its texts are not.
  const bool isLineOfIt = other && other->Owner == component && other->Kind != RecordKind::String;
  if (other && (!isOnSide || isLineOfIt)) return other;
  // A foreign item on another layer loses to the component on this side, which covers it.
  if (isOnSide) return component;
  // What remains is vaguer with each step: a track near the pointer, then a component of the other
  // side, then poured copper.
  if (IsKindShown(RecordKind::Track))
    if (Track* const near = FindTrackOnAnyLayer(x, y, laid)) return near;
  return component ? component : FindPouredAt(x, y);
}

// What can't leave its component stands for it: a click on the outline means the part.
PrimitiveHeader* WholeOf(PrimitiveHeader* item) {
  Component* const owner = GetOwnerComponent(item);
  // Texts are exempt because they can be moved apart from their component. Where the primitives
  // are not locked, the item is returned itself.
  return owner && item->Kind != RecordKind::String && ArePrimitivesLocked(owner) ? owner : item;
}

}  // namespace

Track* FindTrackAt(Length x, Length y) {
  return PouredLast([&](bool poured) { return FindTrackOnAnyLayer(x, y, poured); });
}
Track* FindTrackNearAt(Length x, Length y) {
  return PouredLast([&](bool poured) { return FindTrack(x, y, GetCurrentLayer(), nearTrack, poured); });
}
Track* FindTrackThroughPoint(Length x, Length y) {
  return PouredLast([&](bool poured) {
    // The region is the bare point, as no allowance is made: the centre line has to pass through
    // it.
    return FindOnLayer(FindTrackInRegion, x, y, GetCurrentLayer(), [&](const Track* track) {
      return IsOfPolygon(track) == poured && TrackCentreLineHasPoint(track, x, y);
    });
  });
}

Pad* FindBoardPadAt(Length x, Length y, int layer) {
  // The second search, on all layers, only runs when the given layer has no free pad at the point.
  Pad* const found = FindPad(x, y, layer, OnBoard);
  return found ? found : FindPad(x, y, MultiLayer, OnBoard);
}

Pad* FindPadAt(Length x, Length y) { return FindPad(x, y, GetCurrentLayer(), Anywhere); }

Pad* FindAnyPadAt(Length x, Length y) {
  Pad* const found = FindPadAt(x, y);
  return found ? found : FindPad(x, y, MultiLayer, Anywhere);
}

Via* FindViaAt(Length x, Length y) { return FindVia(x, y, MultiLayer, whateverIsThere); }
Via* FindViaAtOnLayer(Length x, Length y, int layer) { return FindVia(x, y, layer, whateverIsThere); }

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

std::vector<Component*> FindComponentsAt(Length x, Length y) {
  struct Hit {
    Component* Found;
    // Compared from left to right: the class of the hit comes first, and the size only decides
    // within one class.
    std::pair<int, Real> Rank;  // the least is meant
  };
  std::vector<Hit> hits;
  const int side = CurrentSide();
  const auto rankOf = [&](Component* component, const WorldBox& box) -> std::pair<int, Real> {
    const Real size = RankWithin(box, x, y);
    // A pad on the current layer is the surest sign, so it comes before everything that follows.
    if (HasPadAt(component, x, y, GetCurrentLayer())) return {0, size};
    // On a layer that is neither top nor bottom no side is preferred, and all components count as
    // being on it.
    const bool isOnSide = GetComponentLayer(component) == side || (side != TopLayer && side != BottomLayer);
    // A line under the pointer gives 1, the mere box 2. The far side shares class 2 through its
    // pads, at four times the size: against a part of size 900 on this side, one of size 200 wins
    // with 800 and one of size 300 loses with 1200.
    if (isOnSide) return {HasLineAt(component, x, y) ? 1 : 2, size};
    // A pad on the other side is meant within a large part on this one, not in the middle of one of its own size.
    return HasPadAt(component, x, y, MultiLayer) ? std::pair(2, 4 * size) : std::pair(3, size);
  };
  RegionIterator all;
  all.VisibleOnly = RegionVisibleOnly;
  FindComponentAnywhere(all, [&](Component* component) {
    const WorldBox box = GetOwnBox(component);
    if (PointInBox(x, y, box) && IsWithinReach(component)) hits.push_back({component, rankOf(component, box)});
    // Never true, so that the walk reaches every component and all hits are collected.
    return false;
  });
  // Hits of equal rank stay in the order of the walk, which keeps the answer the same for repeated
  // clicks.
  std::ranges::stable_sort(hits, {}, &Hit::Rank);
  std::vector<Component*> components;
  for (const Hit& hit : hits) components.push_back(hit.Found);
  return components;
}

Component* FindComponentAt(Length x, Length y) {
  const std::vector<Component*> found = FindComponentsAt(x, y);
  return found.empty() ? nullptr : found.front();
}

Track* FindTrackAtClick() { return FindTrackAt(LastClick.X, LastClick.Y); }
Pad* FindBoardPadAtClick() { return FindBoardPadAt(LastClick.X, LastClick.Y); }
Pad* FindAnyPadAtClick() { return FindAnyPadAt(LastClick.X, LastClick.Y); }
// Unlike FindViaAt, a click passes over vias that are not shown while `RegionVisibleOnly` is set.
Via* FindViaAtClick() { return FindVia(LastClick.X, LastClick.Y, MultiLayer, withinReach); }
Arc* FindArcAtClick() { return FindArcAt(LastClick.X, LastClick.Y); }
Fill* FindFillAtClick() { return FindFillAt(LastClick.X, LastClick.Y); }
TextString* FindFreeStringAtClick() { return FindFreeStringAt(LastClick.X, LastClick.Y); }
TextString* FindStringAtClick() { return FindStringAt(LastClick.X, LastClick.Y); }
Polygon* FindPolygonAtClick() { return FindPolygonAt(LastClick.X, LastClick.Y); }
Component* FindComponentAtClick() { return FindComponentAt(LastClick.X, LastClick.Y); }

bool IsDrilledAt(Length x, Length y, int layerA, int layerB, const Net* net) {
  const auto pad = [&](const Pad* p) {
    // The pad must go through the board, have a hole and have copper at the point on both layers;
    // copper on one of them is not enough.
    return p->Layer == MultiLayer && p->HoleSize != 0 && !IsProxyPad(p) &&
           PointInShape(BuildPadShape(p, layerA), x, y) && PointInShape(BuildPadShape(p, layerB), x, y);
  };
  const auto via = [&](const Via* v) {
    // The layers may be given in either order: 16 and 1 ask for the same span as 1 and 16.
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
    // Two holes meet when their centres are closer than the sum of their radii. Sizes 40 and 20
    // give 30, and at exactly 30 they only touch, which doesn't count. A size of zero means there
    // is no hole to meet.
    return drilled->HoleSize > 0 && Distance(x, y, drilled->X, drilled->Y) < (Real(holeSize) + drilled->HoleSize) / 2;
  };
  const Length reach = holeSize / 2;
  RegionIterator near;
  SetRegionIteratorRect(near, x - reach, y - reach, x + reach, y + reach, TopLayer, MultiLayer);
  return FindPadInRegion(near, [&](const Pad* pad) { return !IsProxyPad(pad) && meets(pad); }) ||
         FindViaInRegion(near, meets);
}

PrimitiveHeader* PickItemForChange() { return PickAnyItem(Purpose::Change, LastClick); }
PrimitiveHeader* PickItemForSelect() { return WholeOf(PickAnyItem(Purpose::Select, LastClick)); }
PrimitiveHeader* PickItemForMove() { return WholeOf(PickAnyItem(Purpose::Move, LastClick)); }
// Picks as for a move but without WholeOf, so a primitive of a component is returned itself even
// when the component's primitives are locked.
PrimitiveHeader* PickItemForDelete() { return PickAnyItem(Purpose::Move, LastClick); }

bool IsClickNearEnd(const Track* track) {
  const auto distanceTo = [](Length x, Length y) { return Distance(x, y, LastClick.X, LastClick.Y); };
  const double middle = distanceTo(ToLength(std::nearbyint((double(track->X1) + track->X2) / 2)),
                                   ToLength(std::nearbyint((double(track->Y1) + track->Y2) / 2)));
  // On a track from 0 to 100 a click at 20 is 20 from the end and 30 from the middle, so it is
  // near; at 30 it is not. Along the line each end thus claims a quarter of the length.
  return std::min(distanceTo(track->X1, track->Y1), distanceTo(track->X2, track->Y2)) < middle;
}

Net* NetOfItemAt(WorldPoint at) {
  const PrimitiveHeader* const item = PickAnyItem(Purpose::Net, at);
  return item ? GetNetOnBoard(item) : nullptr;
}

Net* NetOfItemAtClick() { return NetOfItemAt(LastClick); }

Net* NetOfLaidCopperAt(WorldPoint at) {
  // Asks FindItem directly for the current layer, so the later choices of PickAnyItem, such as
  // poured copper, play no part.
  const PrimitiveHeader* const item = FindItem(Purpose::Net, at.X, at.Y, GetCurrentLayer());
  return item ? GetNetOnBoard(item) : nullptr;
}

void MakeLayerCurrent(int layer) {
  // `MultiLayer` is also what LayerToFollow gives for an item without a layer of its own, and then
  // the current layer stays.
  if (layer == MultiLayer || layer == GetCurrentLayer()) return;
  ChangeCurrentLayer(layer);
  UpdateStatusLine();
}

namespace {

int LayerToFollow(const PrimitiveHeader* picked) {
  // A via spans several layers and a component has its primitives on various ones, so neither
  // names a layer to go to. The same holds when nothing was picked.
  const bool hasLayer = picked && picked->Kind != RecordKind::Via && picked->Kind != RecordKind::Component;
  return hasLayer ? picked->Layer : int{MultiLayer};
}

}  // namespace

void FollowPicked(const PrimitiveHeader* picked) { MakeLayerCurrent(LayerToFollow(picked)); }

PickedLayerScope::PickedLayerScope(const PrimitiveHeader* picked)
    : before_(GetCurrentLayer()), layer_(LayerToFollow(picked)), wasShown_(IsLayerVisible(layer_)) {
  // The former layer and whether the new one was shown must be known before this call, as it may
  // change both.
  MakeLayerCurrent(layer_);
}

PickedLayerScope::~PickedLayerScope() {
  if (isKept_) return;
  // The layer may have been changed again in the meantime, so the present one is compared and not
  // the one that was picked.
  if (GetCurrentLayer() != before_) {
    ChangeCurrentLayer(before_);
    UpdateStatusLine();
  }
  // Comes after the way back, so that a layer opened just for the pick is no longer current when
  // it is hidden.
  if (!wasShown_) HideLayer(layer_);
}

}  // namespace kdx
