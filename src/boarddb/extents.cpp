// extents.cpp: boxes of records, of the board and of the selection, and which layers carry something.
#include "boarddb/extents.h"

#include <algorithm>
#include <array>
#include <new>

#include "boarddb/board.h"
#include "boarddb/component.h"
#include "boarddb/connection.h"
#include "boarddb/flags.h"
#include "boarddb/pad.h"
#include "boarddb/text_string.h"
#include "boarddb/via.h"
#include "boarddb/walks.h"
#include "common/strings.h"
#include "geometry/arcs.h"
#include "geometry/stroke_text.h"

namespace kdx {

namespace {

// Measures records and notes which layers and drill pairs they use. The board and selection
// measurements share one set of results: ResetExtents clears it, the adding functions widen the
// box and set marks, and GetExtents and the query functions read it until the next reset. Starting
// another measurement in between therefore loses the earlier result. The index boxes come from a
// record alone and leave the shared state untouched, and the painted and picture boxes build on
// them. Strings, components and polygons carry a stored box, which has to be computed again after
// a change.
struct Extents {
  WorldBox Box = noBox;
  bool Found = false;
  bool PadFound = false;
  // Layer numbers start at 1 and serve directly as the index, hence the extra slot.
  std::array<bool, displayLayerCount + 1> LayerUsed{};
  std::array<bool, 9> DrillPairUsed{};
} extents;

void AddBox(const WorldBox& box) { AddPointsToExtents(box.X1, box.Y1, box.X2, box.Y2); }

void MarkLayersOf(const PrimitiveHeader* primitive) {
  MarkLayerUsed(primitive->Layer);
  if (IsPrimitiveInError(primitive)) MarkLayerUsed(ErrorLayer);
}

void MarkDrillPairUsed(int pair) {
  // Pairs 0 to 8 have a slot; other numbers are passed over.
  if (pair >= 0 && pair < static_cast<int>(extents.DrillPairUsed.size())) extents.DrillPairUsed[pair] = true;
}

WorldBox BoxAround(Length x, Length y, std::int64_t halfX, std::int64_t halfY) {
  // The halves are 64 bits wide, so the sums cannot overflow before ToLength turns them back into
  // a Length.
  return {ToLength(x - halfX), ToLength(y - halfY), ToLength(x + halfX), ToLength(y + halfY)};
}

void AddMembersToExtents(Component* component) {
  // The order of the handlers matters: arc, fill, pad, string, track, via.
  ForEachComponentPrimitive(component, AddArcToExtents, AddFillToExtents, AddPadToExtents, AddStringToExtents,
                            AddTrackToExtents, AddViaToExtents);
}

void AddToExtents(const PrimitiveHeader* primitive) {
  switch (primitive->Kind) {
    case RecordKind::Track: return AddTrackToExtents(static_cast<const Track*>(primitive));
    case RecordKind::Via: return AddViaToExtents(static_cast<const Via*>(primitive));
    case RecordKind::Fill: return AddFillToExtents(static_cast<const Fill*>(primitive));
    case RecordKind::Arc: return AddArcToExtents(static_cast<const Arc*>(primitive));
    case RecordKind::Pad: return AddPadToExtents(static_cast<const Pad*>(primitive));
    case RecordKind::String: return AddStringToExtents(static_cast<const TextString*>(primitive));
    default: return;
  }
}

// All board-level primitives that count, then the components.
template <typename Counts>
void AddBoard(Counts counts, Procedure<Component> addComponent) {
  ResetExtents();
  // Primitives inside components are not visited here. They count only through addComponent, which
  // decides whether a component is measured by its stored box or by its members.
  ForEachFreePrimitive([&](const PrimitiveHeader* primitive) {
    if (counts(primitive)) AddToExtents(primitive);
  });
  ForEachComponent([&](Component* component) {
    if (counts(component)) addComponent(component);
  });
}

bool StoreBoardArea(Procedure<Component> addComponent) {
  AddBoard([](const PrimitiveHeader*) { return true; }, addComponent);
  // Connections are not visited above, so the presence of nets stands for their layer.
  if (BoardHasNets()) MarkLayerUsed(ConnectionLayer);
  const WorldBox box = GetExtents();
  // The area is stored for an empty board too, as the default box of GetExtents. Only the returned
  // false tells the two apart.
  SetBoardArea(box.X1, box.Y1, box.X2, box.Y2);
  return extents.Found;
}

// An empty result stays empty here, so callers do not mistake the default box for a measured one.
std::optional<WorldBox> Result() { return extents.Found ? std::optional(GetExtents()) : std::nullopt; }

void SurveyPad(Pad* pad) {
  if (IsProxyPad(pad)) return;
  extents.PadFound = true;
  MarkLayerUsed(pad->Layer);
  MarkLayerUsed(PlaneLayerOfCode(pad->PlaneConnection));
  const bool isThrough = pad->Layer == MultiLayer;
  for (const auto& [copper, solder, paste] : {std::array{TopLayer, TopSolderLayer, TopPasteLayer},
                                              std::array{BottomLayer, BottomSolderLayer, BottomPasteLayer}}) {
    // A through pad marks copper and solder mask on both sides but no paste. A pad on TopLayer
    // marks the three top layers and skips the bottom row.
    if (!isThrough && pad->Layer != copper) continue;
    MarkLayerUsed(copper);
    MarkLayerUsed(solder);
    if (!isThrough) MarkLayerUsed(paste);
  }
  // Here a through pad counts for pair 0 whatever its hole size, and a pad on one layer only when
  // it has a hole.
  if (isThrough || pad->HoleSize > 0) MarkDrillPairUsed(0);
}

void SurveyVia(Via* via) {
  MarkLayerUsed(GetViaFirstLayer(via));
  MarkLayerUsed(GetViaLastLayer(via));
  if (!IsBlindVia(via)) MarkLayerUsed(MultiLayer);
  MarkDrillPairUsed(via->DrillPair);
}

template <typename Visit>
void ForEachShownText(const Component* component, Visit visit) {
  for (TextString* text : {component->Designator, component->Comment})
    if (text && !IsHiddenText(text)) visit(text);
}

void SurveyLayer(PrimitiveHeader* primitive) { MarkLayerUsed(primitive->Layer); }

}  // namespace

// Needed before each new measurement, since adding only widens the box and sets marks.
void ResetExtents() {
  extents.Box = noBox;
  extents.Found = extents.PadFound = false;
  std::fill_n(extents.LayerUsed.begin(), layerCount + 1, false);  // the marks of the display layers stay
  extents.DrillPairUsed.fill(false);
}

void AddPointsToExtents(Length x1, Length y1, Length x2, Length y2) {
  extents.Found = true;
  // The corners may come in either order: (30,5) and (10,20) give X from 10 to 30 and Y from 5 to
  // 20. A single point is enough to count as found.
  extents.Box = UnionBox(extents.Box, NormaliseBox(WorldBox{x1, y1, x2, y2}));
}

WorldBox GetExtents() { return extents.Found ? extents.Box : WorldBox{0, 0, maxCoordinate, maxCoordinate}; }

void MarkLayerUsed(int layer) {
  // Callers may pass a number that is no layer; it leaves no mark.
  if (layer >= 1 && layer <= displayLayerCount) extents.LayerUsed[layer] = true;
}
bool IsLayerUsed(int layer) { return layer >= 1 && layer <= displayLayerCount && extents.LayerUsed[layer]; }
bool IsDrillPairUsed(int pair) {
  return pair >= 0 && pair < static_cast<int>(extents.DrillPairUsed.size()) && extents.DrillPairUsed[pair];
}
bool WasPadFound() { return extents.PadFound; }

void AddTrackToExtents(const Track* track) {
  AddBox(GetTrackIndexBox(track));
  MarkLayersOf(track);
}

void AddArcToExtents(const Arc* arc) {
  AddBox(GetArcIndexBox(arc));
  MarkLayersOf(arc);
}

void AddFillToExtents(const Fill* fill) {
  AddBox(GetFillIndexBox(fill));
  MarkLayersOf(fill);
}

void AddPadToExtents(const Pad* pad) {
  AddBox(GetPadIndexBox(pad));
  extents.PadFound = true;
  MarkLayersOf(pad);
  if (pad->HoleSize > 0) {
    MarkLayerUsed(PadHoleLayer);
    if (pad->Layer == MultiLayer) MarkDrillPairUsed(0);
  }
}

void AddViaToExtents(const Via* via) {
  AddBox(GetViaIndexBox(via));
  // Marked for blind vias too, so a component with a via among its members counts as through in
  // ComputeComponentLayerFromMembers.
  MarkLayerUsed(MultiLayer);
  if (IsPrimitiveInError(via)) MarkLayerUsed(ErrorLayer);
  if (via->HoleSize > 0) MarkLayerUsed(ViaHoleLayer);
  MarkDrillPairUsed(via->DrillPair);
}

void AddStringToExtents(const TextString* string) {
  AddBox(GetStringIndexBox(string));
  MarkLayersOf(string);
}

void AddComponentToExtents(const Component* component) {
  AddBox(GetOwnBox(component));
  if (IsPrimitiveInError(component)) MarkLayerUsed(ErrorLayer);
  // The own box of a component is made from its members, so designator and comment are added
  // separately, and only when shown.
  ForEachShownText(component, AddStringToExtents);
}

bool ComputeBoardExtents() { return StoreBoardArea(AddComponentToExtents); }
WorldBox MeasureBoard() {
  const Length x = GetOriginX(), y = GetOriginY();
  // An empty board measures as a single point at the origin, not as the default area that has just
  // been stored.
  return ComputeBoardExtents() ? CurrentBoard->BoardArea : WorldBox{x, y, x, y};
}
// Goes by the geometry of the members, so the result does not depend on the stored boxes of
// components.
bool ComputeBoardExtentsByMembers() { return StoreBoardArea(AddMembersToExtents); }

std::optional<WorldBox> ComputeSelectionExtents() {
  AddBoard(IsPrimitiveSelected, AddComponentToExtents);
  // AddBoard does not visit polygons, so the selected ones are joined in afterwards. They widen
  // the box but mark no layer.
  ForEachPolygon([](Polygon* polygon) {
    if (IsPrimitiveSelected(polygon)) AddBox(GetOwnBox(polygon));
  });
  return Result();
}

std::optional<WorldBox> ComputeKeepOutExtents() {
  ResetExtents();
  ForEachTrackOnLayer(AddTrackToExtents, KeepOutLayer);
  ForEachArcOnLayer(AddArcToExtents, KeepOutLayer);
  ForEachFillOnLayer(AddFillToExtents, KeepOutLayer);
  return Result();
}

bool LayerHasPrimitives(int layer) {
  if (LayerHasTracks(layer) || FirstLayerString(layer) || FirstLayerArc(layer) || FirstLayerPad(layer) ||
      FirstLayerFill(layer))
    return true;
  for (Component* component = FirstComponent(); component; AdvanceComponent(component))
    if (GetComponentLayer(component) == layer || FieldOf(component->Designator, &TextString::Layer) == layer)
      return true;
  return false;
}

void SurveyLayerUse() {
  // Clears the marks of the display layers as well, unlike ResetExtents. The box and its found
  // flag stay as they were, so GetExtents says nothing about this survey.
  extents.LayerUsed.fill(false);
  extents.DrillPairUsed.fill(false);
  extents.PadFound = false;
  ForEachTrack(SurveyLayer);
  ForEachFill(SurveyLayer);
  ForEachArc(SurveyLayer);
  ForEachString(SurveyLayer);
  ForEachVia(SurveyVia);
  ForEachPad(SurveyPad);
  ForEachComponent([](Component* component) {
    // The handlers stand for arc, fill, pad, string, track and via in that order; pads and vias
    // need their own because they can use several layers.
    ForEachComponentPrimitive(component, SurveyLayer, SurveyLayer, SurveyPad, SurveyLayer, SurveyLayer, SurveyVia);
    ForEachShownText(component, SurveyLayer);
  });
}

void ShowSignalLayersInUse() {
  SurveyLayerUse();
  // Only switches layers on; a visible layer without content stays visible.
  for (int layer = TopLayer; layer <= BottomLayer; ++layer)
    if (IsLayerUsed(layer)) SetLayerVisible(layer, true);
}

void ComputeComponentBox(Component* component) {
  if (!component) return;
  ResetExtents();
  AddMembersToExtents(component);
  // A component without members gets a small box around its own position: at (100,200) it runs
  // from (99,199) to (101,201), so it still has an area.
  SetOwnBox(component, extents.Found ? extents.Box : BoxAround(component->X, component->Y, 1, 1));
  component->Layer = static_cast<std::int16_t>(GetComponentLayer(component));
}

void ComputeComponentLayerFromMembers(Component* component) {
  if (!component) return;
  ResetExtents();
  AddMembersToExtents(component);
  const auto both = [](int a, int b) { return IsLayerUsed(a) && IsLayerUsed(b); };
  // Copper or overlay on both sides makes the part a through one: TopLayer with BottomOverlayLayer
  // gives MultiLayer. With the bottom alone it is BottomLayer, and without any of these marks
  // TopLayer.
  const bool isThrough = IsLayerUsed(MultiLayer) || both(TopLayer, BottomLayer) ||
                         both(TopOverlayLayer, BottomOverlayLayer) || both(TopLayer, BottomOverlayLayer) ||
                         both(TopOverlayLayer, BottomLayer);
  const bool isBottom = IsLayerUsed(BottomLayer) || IsLayerUsed(BottomOverlayLayer);
  component->Layer = isThrough ? MultiLayer : isBottom ? BottomLayer : TopLayer;
}

void ComputeStringBox(TextString& image) {
  // The box starts as the position of the text and stays so when the text is blank or measuring
  // runs out of memory.
  WorldBox box{image.X, image.Y, image.X, image.Y};
  try {
    if (!RemoveBlanks(image.Text).empty())
      box = MeasureStrokeText(image.Text, image.X, image.Y, image.Height, image.LineWidth, image.Rotation,
                              image.Mirrored, image.Font);
  } catch (const std::bad_alloc&) {  // whoever moves a part must come to its end
  }
  // A box without width or height is widened by 5 each way: X from 100 to 100 becomes 95 to 105.
  // Each axis is tested by itself, as a text can be flat in just one.
  if (box.X1 == box.X2) {
    box.X1 = ToLength(std::int64_t{box.X1} - 5);
    box.X2 = ToLength(std::int64_t{box.X2} + 5);
  }
  if (box.Y1 == box.Y2) {
    box.Y1 = ToLength(std::int64_t{box.Y1} - 5);
    box.Y2 = ToLength(std::int64_t{box.Y2} + 5);
  }
  SetOwnBox(&image, box);
  // Comes after the box is stored, because the index box of a string is read from it.
  ShapeChanged(&image);
}

void UpdateStringBox(TextString* string) {
  if (string) ComputeStringBox(*string);
}

void ComputePolygonBox(Polygon* polygon) {
  if (!polygon) return;
  WorldBox box = noBox;
  // LastVertex is the index of the last vertex, not a count, and is held within the array. With a
  // negative value the loop does not run and the box stays noBox.
  for (int vertex = 0; vertex <= std::min<int>(polygon->LastVertex, maxVertices - 1); ++vertex) {
    const WorldPoint& point = polygon->Vertices[vertex];
    box = UnionBox(box, {point.X, point.Y, point.X, point.Y});
    const Arc* const arc = vertex > 0 ? polygon->CornerArcs[vertex] : nullptr;
    if (!arc) continue;
    // An arc can bow out beyond the vertices it joins, so its whole box is added as well as the
    // corner.
    const RealBox bow = GetArcBoundingBox(arc->X, arc->Y, arc->Radius, arc->StartAngle, arc->EndAngle);
    const auto round = [](Real value) { return ToLength(std::nearbyint(value)); };
    box = UnionBox(box, {round(bow.X1), round(bow.Y1), round(bow.X2), round(bow.Y2)});
  }
  SetOwnBox(polygon, box);
}

namespace {

// A size below 0 counts as 0, so that every box is normalised.
Length Half(Length size) { return std::max(size, 0) / 2; }

}  // namespace

WorldBox GetPadIndexBox(const Pad* pad) {
  if (!pad) return {};
  const Length halfX = Half(GetPadMaxSizeX(pad)), halfY = Half(GetPadMaxSizeY(pad));
  if (pad->Rotation == 0 || pad->Rotation == 180) return BoxAround(pad->X, pad->Y, halfX, halfY);
  // A quarter turn swaps the sides: a pad of 600 by 200 reaches 100 to the left and right and 300
  // up and down.
  if (pad->Rotation == 90 || pad->Rotation == 270) return BoxAround(pad->X, pad->Y, halfY, halfX);
  const Length reach = std::max({GetPadMaxSizeX(pad), GetPadMaxSizeY(pad), 0});  // more than half the diagonal
  return BoxAround(pad->X, pad->Y, reach, reach);
}

WorldBox GetViaIndexBox(const Via* via) {
  if (!via) return {};
  // A hole wider than the copper still lies within the box.
  const Length half = Half(std::max(via->Diameter, via->HoleSize));
  return BoxAround(via->X, via->Y, half, half);
}

WorldBox GetTrackIndexBox(const Track* track) {
  // Half the width is added on every side, past the ends too: (10,40)-(10,20) with width 6 gives
  // (7,17) to (13,43).
  return track ? GrowBox(NormaliseBox(WorldBox{track->X1, track->Y1, track->X2, track->Y2}), Half(track->Width))
               : WorldBox();
}

WorldBox GetFillIndexBox(const Fill* fill) {
  return fill ? NormaliseBox(WorldBox{fill->X1, fill->Y1, fill->X2, fill->Y2}) : WorldBox();
}

// Reads the stored box, so ComputeStringBox must have run since the text, its size or its place
// last changed.
WorldBox GetStringIndexBox(const TextString* string) { return string ? NormaliseBox(GetOwnBox(string)) : WorldBox(); }

WorldBox GetIndexBox(const PrimitiveHeader* primitive) {
  switch (primitive->Kind) {
    case RecordKind::Pad: return GetPadIndexBox(static_cast<const Pad*>(primitive));
    case RecordKind::Via: return GetViaIndexBox(static_cast<const Via*>(primitive));
    case RecordKind::Track: return GetTrackIndexBox(static_cast<const Track*>(primitive));
    case RecordKind::Fill: return GetFillIndexBox(static_cast<const Fill*>(primitive));
    case RecordKind::String: return GetStringIndexBox(static_cast<const TextString*>(primitive));
    case RecordKind::Arc: return GetArcIndexBox(static_cast<const Arc*>(primitive));
    default: return {};
  }
}

WorldBox GetArcIndexBox(const Arc* arc) {
  if (!arc) return {};
  const RealBox box = GetArcBoundingBox(arc->X, arc->Y, arc->Radius, arc->StartAngle, arc->EndAngle);
  // Halved as a real number, so an odd width keeps its half unit until the corners are converted.
  const Real half = std::max(arc->Width, 0) * 0.5;
  return {ToLength(box.X1 - half), ToLength(box.Y1 - half), ToLength(box.X2 + half), ToLength(box.Y2 + half)};
}

namespace {

// Boxes joined one by one.
struct Cover {
  WorldBox Box = noBox;

  // The union with noBox gives the added box itself, so the first box needs no special case.
  void Add(const WorldBox& box) { Box = UnionBox(Box, box); }
  void Add(const Connection* connection) {
    for (const Pad* pad : {GetConnectionPadA(connection), GetConnectionPadB(connection)})
      if (pad) Add(WorldBox{pad->X, pad->Y, pad->X, pad->Y});
  }
};

std::int64_t RingsOf(const Pad* pad) {
  // The two masks overlap, so the larger counts; clearance and air gap lie one outside the other
  // and are summed. Solder 4, paste -2, clearance 10 and gap 10 make 24, which becomes 36 below.
  const std::int64_t rings = std::int64_t{std::max({pad->SolderMaskExpansion, pad->PasteMaskExpansion, 0})} +
                             std::max(pad->PlaneClearance, 0) + std::max(pad->ReliefAirGap, 0);
  return rings * 3 / 2;  // the corners of a turned pad go out by the square root of 2
}

// A via is round, so it needs no extra room for turned corners.
std::int64_t RingsOf(const Via* via) { return std::max({0, via->SolderMaskExpansion, via->PlaneClearance}); }

// The screen may show what a special text stands for: up to 80 characters, none wider than one and a half heights.
WorldBox ShownBox(const TextString* text) {
  const WorldBox own = GetStringIndexBox(text);
  if (!text->Text.starts_with('.')) return own;
  // 80 characters of one and a half heights make 120 heights. The square reaches that far in every
  // direction, so it holds however the text is turned or mirrored; a height of 60 gives 7200 each
  // way.
  const std::int64_t reach = std::int64_t{120} * text->Height;
  return UnionBox(own, BoxAround(text->X, text->Y, reach, reach));
}

}  // namespace

WorldBox GetPaintedBox(const PrimitiveHeader* primitive) {
  const WorldBox own = GetIndexBox(primitive);
  switch (primitive->Kind) {
    case RecordKind::Pad: return GrowBox(own, RingsOf(static_cast<const Pad*>(primitive)));
    case RecordKind::Via: return GrowBox(own, RingsOf(static_cast<const Via*>(primitive)));
    case RecordKind::String: return ShownBox(static_cast<const TextString*>(primitive));
    default: return own;
  }
}

WorldBox GetPictureBox(Record* record) {
  // A null record gives the empty box, which leaves a union unchanged.
  if (!record) return noBox;
  Cover cover;
  const auto addConnection = [&](Connection* connection) { cover.Add(connection); };
  switch (record->Kind) {
    case RecordKind::Pad: {
      auto* pad = static_cast<Pad*>(record);
      cover.Add(GetPaintedBox(pad));
      ForEachConnectionOfPad(pad, addConnection);
      break;
    }
    case RecordKind::Component: {
      auto* part = static_cast<Component*>(record);
      cover.Add(GetOwnBox(part));
      // The rings around a pad can go beyond the stored box of the component, so each pad is added
      // with them.
      for (const Pad* pad = part->Pads; pad; pad = NextPad(pad)) cover.Add(GetPaintedBox(pad));
      for (TextString* text : {part->Designator, part->Comment})
        if (text) cover.Add(GetPaintedBox(text));
      ForEachConnectionOfComponent(part, addConnection);
      break;
    }
    case RecordKind::Polygon: cover.Add(GetOwnBox(static_cast<Polygon*>(record))); break;
    case RecordKind::Connection: addConnection(static_cast<Connection*>(record)); break;
    case RecordKind::Node: {
      auto* node = static_cast<NetNode*>(record);
      ForEachConnectionOfNode(node, addConnection);
      if (node->Pad) cover.Add(GetPadIndexBox(node->Pad));  // shows the name of its net
      break;
    }
    case RecordKind::Net: {
      auto* net = static_cast<Net*>(record);
      ForEachConnectionInList(addConnection, net->Connections);
      // Nodes are walked as well as connections, because a pad shows the name of its net even
      // where no connection ends at it.
      for (const NetNode* node = net->Nodes; node; node = NextNode(node))
        if (node->Pad) cover.Add(GetPadIndexBox(node->Pad));
      break;
    }
    case RecordKind::Track:
    case RecordKind::Via:
    case RecordKind::String:
    case RecordKind::Fill:
    case RecordKind::Arc: cover.Add(GetPaintedBox(static_cast<PrimitiveHeader*>(record))); break;
    default: break;
  }
  return cover.Box;
}

}  // namespace kdx
