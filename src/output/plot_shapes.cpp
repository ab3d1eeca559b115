// plot_shapes.cpp: collects the shapes of the board.
#include "output/plot_shapes.h"

#include <algorithm>
#include <cmath>
#include <numbers>
#include <unordered_map>

#include "boarddb/board.h"
#include "boarddb/pad.h"
#include "boarddb/settings.h"
#include "boarddb/statistics.h"
#include "boarddb/via.h"
#include "boarddb/walks.h"
#include "common/progress.h"
#include "common/status_line.h"
#include "common/strings.h"
#include "common/text_lookups.h"
#include "common/units.h"
#include "geometry/stroke_text.h"
#include "output/gerber_numbers.h"

namespace kdx {

// Builds the list of distinct shapes that the board needs from apertures, and finds a shape's
// place in it. CollectPlotShapes walks the records of the board and its components; each is turned
// into a ShapeKey, and AddPlotShape enters new keys into ShapeList and the places map together.
// The map stores indexes, so entries must keep their positions while FindPlotShape is in use.
// ThinnestStringStroke has to be set before collecting, as it decides the widths entered for
// texts.
std::vector<PlotShape> ShapeList;
Length ThinnestStringStroke = 0;

namespace {

struct KeyHash {
  std::size_t operator()(const ShapeKey& key) const {
    // Doubling the shape leaves the lowest bit for Draw, so a stroke and a flash of one shape
    // start from different values.
    std::uint64_t hash = key.Shape * 2 + key.Draw;
    for (const int value : {key.SizeX, key.SizeY, key.ReliefWidth, key.ReliefGap, key.ReliefEntries})
      hash = (hash ^ static_cast<std::uint32_t>(value)) * 0x9E3779B97F4A7C15u;
    // The shift binds before the exclusive or: the upper half is folded into the lower one.
    return hash ^ hash >> 32;
  }
};

std::unordered_map<ShapeKey, int, KeyHash> places;  // in the list

void AddPlotShape(const std::optional<ShapeKey>& key) {
  if (!key || places.count(*key)) return;
  // The size before the push is the index that the new entry will get.
  places.emplace(*key, static_cast<int>(ShapeList.size()));
  ShowShapeOnStatusLine(*key);
  PlotShape shape;
  // Copies only the key part; the matching fields keep their defaults, with no aperture assigned
  // yet.
  static_cast<ShapeKey&>(shape) = *key;
  shape.MinSize = std::min(key->SizeX, key->SizeY);
  ShapeList.push_back(shape);
}

void AddStroke(Length width) {
  // A width of zero draws nothing and must not ask for an aperture.
  if (width > 0) AddPlotShape(RoundStroke(width));
}

void CollectTrack(const Track* track) {
  StepProgress();
  AddStroke(track->Width);
}
void CollectArc(const Arc* arc) { AddStroke(arc->Width); }
void CollectString(const TextString* string) { AddStroke(GetStringPenWidth(string)); }
void CollectFill(const Fill* fill) { AddPlotShape(GetFillShape(fill)); }

void CollectVia(const Via* via) {
  for (const int layer : {int{MultiLayer}, int{TopSolderLayer}, int{BottomSolderLayer}, int{FirstPlaneLayer}})
    AddPlotShape(GetViaPlotShape(via, layer));
}

void CollectPad(const Pad* pad) {
  StepProgress();
  // Proxy pads add no shape, but they have already counted as a progress step.
  if (IsProxyPad(pad)) return;
  AddPlotShape(GetPadPlotShape(pad, pad->Layer));
  // Layers with the same size and shape cost nothing, since AddPlotShape keeps one entry of each.
  for (const int layer : {int{TopLayer}, TopLayer + 1, int{BottomLayer}}) AddPlotShape(GetPadPlotShape(pad, layer));
  for (int layer = TopOverlayLayer; layer <= LastPlaneLayer; ++layer) AddPlotShape(GetPadPlotShape(pad, layer));
}

// The square that draws a fill stroke by stroke; a large one in whole mils. A narrow fill needs one of its own width,
// as no smaller one is taken for it.
void CollectFillSquare(const Fill* fill) {
  const std::optional<ShapeKey> extent = GetFillShape(fill);
  if (!extent) return;
  Length width = std::min(extent->SizeX, extent->SizeY);
  // Rounding down keeps the square inside the fill: one of 50 by 12.7 mils gets 12, while one 3.5
  // mils wide keeps its exact width.
  if (width > 4 * unitsPerMil) width -= width % unitsPerMil;
  AddPlotShape(ShapeKey{true, RectangularShape, width, width});
}

}  // namespace

void ShowShapeOnStatusLine(const ShapeKey& key) {
  const auto size = [](Length value) {
    return FormatFixed(IsDisplayImperial() ? UnitsToMils(value) : UnitsToMm(value), GetDisplayDecimals());
  };
  ShowStatusText1(GetApertureShapeName(key.Shape) + " " + size(key.SizeX) + "x" + size(key.SizeY));
}

ShapeKey RoundStroke(Length width) { return {true, RoundShape, width, width}; }

std::optional<ShapeKey> GetFillShape(const Fill* fill) {
  // The corners may come in either order, and the 64-bit difference cannot overflow when they lie
  // far apart. A fill without extent in one direction has no shape.
  const Length sizeX = ToLength(std::abs(std::int64_t{fill->X2} - fill->X1));
  const Length sizeY = ToLength(std::abs(std::int64_t{fill->Y2} - fill->Y1));
  if (!sizeX || !sizeY) return std::nullopt;
  return ShapeKey{false, RectangularShape, sizeX, sizeY};
}

std::optional<ShapeKey> GetPadPlotShape(const Pad* pad, int layer) {
  const Length sizeX = GetPadSizeXOnLayer(pad, layer), sizeY = GetPadSizeYOnLayer(pad, layer);
  if (sizeX <= 0 || sizeY <= 0) return std::nullopt;
  const int shape = GetPadShapeOnLayer(pad, layer);
  if (shape == ReliefShape) {
    // Some programs fill the middle of an aperture whose conductors are so wide that they cover it.
    const bool isCovered = pad->ReliefConductorWidth * std::numbers::sqrt2 >= sizeX;
    if (isCovered || !GetPhotoplotSettings().GenerateReliefApertures) return RoundStroke(pad->ReliefAirGap);
    return ShapeKey{false, ReliefShape, sizeX, sizeY, pad->ReliefConductorWidth, pad->ReliefAirGap, pad->ReliefEntries};
  }
  if (std::fmod(pad->Rotation, 180) == 0) return ShapeKey{false, shape, sizeX, sizeY};
  // Half turns are already dealt with, so only odd quarter turns get here, and they swap the
  // sides: 60 by 30 at 270 degrees becomes 30 by 60.
  if (std::fmod(pad->Rotation, 90) == 0) return ShapeKey{false, shape, sizeY, sizeX};
  const Length size = std::min(sizeX, sizeY);
  constexpr Length widest = 10 * unitsPerMil;  // it rounds the corners
  // At any other angle the pad is drawn with a stroke. A round one takes its narrower side; others
  // take a quarter of it, from 1 unit up to 10 mils: 30 mils give 7.5, and 80 give 10 rather than
  // 20.
  return RoundStroke(shape == RoundShape ? size : std::clamp(size / 4, 1, widest));
}

std::optional<ShapeKey> GetViaPlotShape(const Via* via, int layer) {
  const Length size = GetViaSizeOnLayer(via, layer);
  if (size <= 0) return std::nullopt;
  return ShapeKey{false, RoundShape, size, size};
}

Length GetStringPenWidth(const TextString* string) { return std::max(string->LineWidth, ThinnestStringStroke); }

void CollectPlotShapes(bool forCreation) {
  ShapeList.clear();
  // Both must be emptied together, else old indexes would point into the new list.
  places.clear();
  // The progress phase below takes its length from these counts, so they must be fresh.
  CountBoardStatistics();
  const ProgressPhase phase(GetMessageText(30), boardStatistics.Tracks + boardStatistics.Pads);
  ForEachArc(CollectArc);
  ForEachFill(forCreation ? CollectFillSquare : CollectFill);
  ForEachTrack(CollectTrack);
  ForEachVia(CollectVia);
  ForEachString(CollectString);
  ForEachPad(CollectPad);
  ForEachOwnedArc(CollectArc);
  ForEachOwnedFill(CollectFill);
  ForEachOwnedPad(CollectPad);
  ForEachOwnedString(CollectString);
  ForEachOwnedTrack(CollectTrack);
  ForEachOwnedVia(CollectVia);
  ForEachComponent([](Component* component) {
    // Hidden texts are left out, so they ask for no stroke width.
    if (component->ShowDesignator && component->Designator) CollectString(component->Designator);
    if (component->ShowComment && component->Comment) CollectString(component->Comment);
  });
  // This width comes from a setting and not from a record, so no walk above would find it.
  AddStroke(StringStrokeWidth(GetOutputSettings().DrillDrawingSymbolSize));
}

int FindPlotShape(const ShapeKey& key) {
  auto found = places.find(key);
  if (found == places.end()) {
    ShapeKey other = key;
    // Falls back on the other kind with the same measures: a round flash of 10 mils can be served
    // by a round stroke of 10 mils if the list has no such flash.
    other.Draw = !key.Draw;
    found = places.find(other);
  }
  return found == places.end() ? -1 : found->second;
}

}  // namespace kdx
