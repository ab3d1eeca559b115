// gerber_import_copper.cpp: strokes become tracks or fills, flashes become pads, thermal reliefs become arcs.
#include "output/gerber_import_copper.h"

#include <algorithm>
#include <cmath>
#include <cstdint>

#include "boarddb/constructors.h"
#include "boarddb/layers.h"
#include "boarddb/recorders.h"
#include "boarddb/templates.h"
#include "common/lengths.h"
#include "common/units.h"
#include "files/board_check.h"
#include "geometry/angles.h"

namespace kdx {

namespace {

// Turns what an aperture exposes into fills, tracks, arcs and pads. The functions that make
// records start from a template, set the geometry and the layer, hold the values to their range,
// and add the record for Undo if one could be made. A rectangle drawn along an axis sweeps a fill,
// other strokes become tracks, and a flash becomes a pad or, for a relief, the arcs of its gaps.
void AddSweptRectangle(const ApertureEntry& aperture, int layer, WorldPoint from, WorldPoint to) {
  const std::int64_t halfX = aperture.SizeX / 2, halfY = aperture.SizeY / 2;
  // An aperture of 40 by 20 drawn from (100, 100) to (300, 100) covers 80 to 320 by 90 to 110.
  AddFilmFill(layer, {ToLength(std::min(from.X, to.X) - halfX), ToLength(std::min(from.Y, to.Y) - halfY),
                      ToLength(std::max(from.X, to.X) + halfX), ToLength(std::max(from.Y, to.Y) + halfY)});
}

// The air gaps of a thermal relief, between its spokes.
void AddReliefGaps(const ApertureEntry& aperture, int layer, WorldPoint at) {
  const Length size = std::min(aperture.SizeX, aperture.SizeY);
  if (!aperture.ReliefWidth && !aperture.ReliefGap && !aperture.ReliefEntries)
    return AddFilmArc(Mil(10), layer, at, size / 2 - 5, 0, 360);
  // The middle of the gap: an inner size of 60 and a gap of 10 give 35, a band from 30 to 40.
  const Length radius = ToLength(std::int64_t{aperture.ReliefGap} / 2 + size / 2);
  if (radius <= 0) return;
  // The round ends of an arc reach half its width further, so half the gap is added to half the
  // spoke. With gap 10, spoke 10 and radius 35 the angle is 15.9 degrees, rounded to 16, and the
  // first arc runs from 61 to 119.
  const double halfSpoke = (double(aperture.ReliefGap) + aperture.ReliefWidth) / 2;
  const Real gap = std::nearbyint(RadiansToDegrees(std::atan(halfSpoke / radius)) + 0.5);
  const auto add = [&](Real start, Real end) {
    // Spokes so wide that they meet leave no arc between them.
    if (start < end) AddFilmArc(aperture.ReliefGap, layer, at, radius, start, end);
  };
  if (aperture.ReliefEntries == 4) {
    add(45 + gap, 135 - gap);
    add(135 + gap, 225 - gap);
    add(225 + gap, 315 - gap);
    add(315 + gap, 360);
  } else {
    add(45 + gap, 225 - gap);
    add(225 + gap, 360);
  }
  // The gap across 0 degrees is made of two arcs: this one, and the one that ends at 360.
  add(0, 45 - gap);
}

}  // namespace

void AddFilmFill(int layer, const WorldBox& box) {
  Fill image = FillTemplate;
  image.X1 = box.X1;
  image.Y1 = box.Y1;
  image.X2 = box.X2;
  image.Y2 = box.Y2;
  if (InFileSteps(image.X1) == InFileSteps(image.X2)) image.X2 += textFileStep;  // files keep no fill without a width
  if (InFileSteps(image.Y1) == InFileSteps(image.Y2)) image.Y2 += textFileStep;
  image.Layer = static_cast<std::int16_t>(layer);
  HoldToRange(image);
  if (Fill* fill = NewFill(image)) AddFillRecorded(fill);
}

void AddFilmStroke(const ApertureEntry& aperture, int layer, WorldPoint from, WorldPoint to) {
  // A slanted stroke of a rectangle leaves no upright box. It becomes a track as wide as SizeX.
  if (aperture.Shape == RectangularShape && (from.X == to.X || from.Y == to.Y))
    return AddSweptRectangle(aperture, layer, from, to);
  Track image = TrackTemplate;
  image.X1 = from.X;
  image.Y1 = from.Y;
  image.X2 = to.X;
  image.Y2 = to.Y;
  if (from.X == to.X && from.Y == to.Y) image.X2 += textFileStep;  // a dot; files keep no track without a length
  image.Width = aperture.SizeX;
  image.Layer = static_cast<std::int16_t>(layer);
  HoldToRange(image);
  if (Track* track = NewTrack(image)) AddTrackRecorded(track);
}

void AddFilmArc(Length width, int layer, WorldPoint centre, Length radius, Real start, Real end) {
  if (radius <= 0) return;
  Arc image = ArcTemplate;
  image.X = centre.X;
  image.Y = centre.Y;
  image.Radius = radius;
  image.Width = std::max(width, 1);
  // Angles run counterclockwise from start to end, so the ends of a clockwise arc must come
  // swapped.
  image.StartAngle = start;
  image.EndAngle = end;
  image.Layer = static_cast<std::int16_t>(layer);
  HoldToRange(image);
  if (Arc* arc = NewArc(image)) AddArcRecorded(arc);
}

void AddFilmFlash(const ApertureEntry& aperture, int layer, WorldPoint at, Real rotation) {
  if (aperture.Shape == ReliefShape) return AddReliefGaps(aperture, layer, at);
  Pad image = PadTemplate;
  image.X = at.X;
  image.Y = at.Y;
  image.TopSizeX = image.MidSizeX = image.BottomSizeX = aperture.SizeX;
  image.TopSizeY = image.MidSizeY = image.BottomSizeY = aperture.SizeY;
  image.TopShape = image.MidShape = image.BottomShape = aperture.Shape;
  image.Rotation = rotation;
  image.HoleSize = 0;
  image.Layer = static_cast<std::int16_t>(layer);
  // Opens no mask but the one that the film is of.
  const Length closed = -std::max(aperture.SizeX, aperture.SizeY) / 2;
  // For a pad of 60 by 40 `closed` is -30, which takes 30 from each side and leaves no opening.
  image.PasteMaskExpansion = layer == TopPasteLayer || layer == BottomPasteLayer ? 0 : closed;
  image.SolderMaskExpansion = layer == TopSolderLayer || layer == BottomSolderLayer ? 0 : closed;
  if (IsPlaneLayer(layer)) image.PlaneClearance = 0;  // the film has it already
  HoldToRange(image);
  if (Pad* pad = NewPad(image)) AddPadRecorded(pad);
}

}  // namespace kdx
