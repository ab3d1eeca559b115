// hatch.cpp: the raw copper of a polygon.
#include "pour/hatch.h"

#include "common/progress.h"

namespace kdx {

// Builds the uncut copper of a polygon: GenerateHatch turns each scan span of the outline into a
// track, in the directions that the polygon asks for, and copies the outline's edges as tracks and
// arcs. Grid and width are raised to a minimum first, so that a zero grid is never divided by
// here.
Length PourGridOf(const Polygon& polygon) { return std::max(polygon.Grid, Mil(1)); }
PieceStyle PieceStyleOf(const Polygon& polygon) { return {polygon.Layer, std::max(polygon.TrackWidth, 10)}; }

namespace {

std::vector<Track> BuildTrackList(const PourOutline& outline, ScanDirection direction, const Polygon& polygon) {
  const bool horizontal = direction == ScanDirection::Horizontal;
  const WorldBox& box = outline.GetBox();
  const Length grid = PourGridOf(polygon);
  // Measured across the lines, for the number of steps: horizontal lines in a box 10000 high with
  // a grid of 2000 make 5.
  const std::int64_t extent = horizontal ? std::int64_t{box.Y2} - box.Y1 : std::int64_t{box.X2} - box.X1;
  const ProgressPhase phase(horizontal ? "Building Horizontal Track List" : "Building Vertical Track List",
                            static_cast<int>(extent / grid));
  std::vector<Track> tracks;
  outline.ForEachScanSpan(direction, grid, [&](Length line, Length from, Length to) {
    if (horizontal)
      AddPourTrack(tracks, {from, line}, {to, line}, PieceStyleOf(polygon));
    else
      AddPourTrack(tracks, {line, from}, {line, to}, PieceStyleOf(polygon));
  });
  return tracks;
}

}  // namespace

Hatch GenerateHatch(const PourOutline& outline, const Polygon& polygon) {
  Hatch hatch;
  if (polygon.VerticalHatch) hatch.VerticalTracks = BuildTrackList(outline, ScanDirection::Vertical, polygon);
  if (polygon.HorizontalHatch) hatch.HorizontalTracks = BuildTrackList(outline, ScanDirection::Horizontal, polygon);
  const PieceStyle style = PieceStyleOf(polygon);
  // A width of 100 allows fills down to 12 and tracks down to 100.
  hatch.Shortest = polygon.HatchAsFills ? std::max(style.Width / 8, 1) : style.Width;
  for (const OutlineEdge& edge : outline.GetEdges()) {
    if (!edge.Arc) {
      AddPourTrack(hatch.Edges.Tracks, edge.From, edge.To, style);
      continue;
    }
    const ArcGeometry arc = GeometryOf(*edge.Arc);
    // An end that is not above the start gets a full turn: 270 to 90 becomes 270 to 450, and equal
    // angles make a circle.
    const Real end = arc.EndAngle > arc.StartAngle ? arc.EndAngle : arc.EndAngle + 360;
    AddPourArc(hatch.Edges.Arcs, {edge.Arc->X, edge.Arc->Y}, edge.Arc->Radius, arc.StartAngle, end, style);
  }
  return hatch;
}

}  // namespace kdx
