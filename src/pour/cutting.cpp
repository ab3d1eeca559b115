// cutting.cpp: cuts the pieces of a pour.
#include "pour/cutting.h"

#include <cmath>

#include "boarddb/slots.h"
#include "common/progress.h"
#include "geometry/intersections.h"

namespace kdx {

namespace {

// Pieces that go on from each other are not cut where they meet.
bool TracksShareEndPoint(const Track& a, const Track& b) {
  const WorldPoint a1{a.X1, a.Y1}, a2{a.X2, a.Y2}, b1{b.X1, b.Y1}, b2{b.X2, b.Y2};
  return a1 == b1 || a1 == b2 || a2 == b1 || a2 == b2;
}

template <class Piece, class Cut>
std::vector<Piece> CutList(const std::vector<Piece>& list, Cut cut) {
  // After an abort this holds only the pieces cut so far, so callers have to look at
  // OperationAborted before using it.
  std::vector<Piece> kept;
  for (const Piece& piece : list) {
    StepProgress();
    if (OperationAborted) break;
    cut(piece, kept);
  }
  return kept;
}

}  // namespace

PourCutter::PourCutter(PourPieces& borders, const PourObstacles& obstacles, const PourOutline* outline,
                       PieceStyle style)
    : borders_(AllPieces(borders), style.Layer), obstacles_(obstacles), outline_(outline), style_(style) {}

// Gathers the ends and crossings, sorts them along the track and tests each stretch between
// neighbours on its own. A track from X 0 to 100 crossed at 30 and 60 gives 0 to 30, 30 to 60 and
// 60 to 100; if only the middle one is blocked, the other two are kept. `insideTest` needs an
// outline that is not null.
void PourCutter::CutTrackPiece(const Track& track, bool insideTest, PieceStyle style, std::vector<Track>& kept) const {
  const Segment segment = SegmentOf(track);
  std::vector<WorldPoint> points = {{track.X1, track.Y1}, {track.X2, track.Y2}};
  for (const PrimitiveHeader* border : FindBorders(BuildTrackShape(&track))) {
    if (border->Kind == RecordKind::Track) {
      const Track& other = static_cast<const Track&>(*border);
      if (TracksShareEndPoint(track, other)) continue;
      if (const auto met = SegmentIntersectionPoint(segment, SegmentOf(other), 1)) points.push_back(RoundPoint(*met));
    } else {
      const Intersections met = ArcSegmentIntersections(GeometryOf(static_cast<const Arc&>(*border)), segment);
      if (met.Count > 0) points.push_back(RoundPoint(met.P1));
      if (met.Count > 1) points.push_back(RoundPoint(met.P2));
    }
  }
  // Sorted by the axis on which the track is longer, since the other may not tell points apart: on
  // a vertical one every X is equal.
  const bool alongX = std::abs(segment.X2 - segment.X1) > std::abs(segment.Y2 - segment.Y1);
  std::sort(points.begin(), points.end(), [=](WorldPoint a, WorldPoint b) { return alongX ? a.X < b.X : a.Y < b.Y; });
  std::vector<Track> pieces;
  for (std::size_t i = 1; i < points.size(); ++i) AddPourTrack(pieces, points[i - 1], points[i], style);
  for (const Track& piece : pieces) {
    // Added in 64 bits, so that two large coordinates don't overflow.
    const auto middle = [](Length a, Length b) { return static_cast<Length>((std::int64_t{a} + b) / 2); };
    // The piece was already cut where it meets the borders, so its middle speaks for all of it.
    if (insideTest && !outline_->PointInOutline(middle(piece.X1, piece.X2), middle(piece.Y1, piece.Y2))) continue;
    if (obstacles_.IsBlocked(piece)) continue;
    kept.push_back(piece);
    RedrawRecord(&kept.back());
  }
}

void PourCutter::CutArcPiece(const Arc& arc, bool insideTest, std::vector<Arc>& kept) const {
  const ArcGeometry geometry = GeometryOf(arc);
  const RealBox box = ArcBoundingBox(geometry);
  // The end is kept above the start, so an arc from 350 to 10 degrees runs from 350 to 370.
  const Real start = arc.StartAngle, end = arc.EndAngle + (arc.EndAngle < start ? 360 : 0);
  std::vector<Real> angles = {start, end};
  for (const PrimitiveHeader* border : FindBorders(BuildArcShape(&arc))) {
    Intersections met;
    if (border->Kind == RecordKind::Track) {
      met = ArcSegmentIntersections(geometry, SegmentOf(static_cast<const Track&>(*border)));
    } else {
      const ArcGeometry other = GeometryOf(static_cast<const Arc&>(*border));
      met = ArcArcIntersections(geometry, other, box, ArcBoundingBox(other));
    }
    for (int i = 0; i < met.Count; ++i) {
      const Point& point = i == 0 ? met.P1 : met.P2;
      const Real angle = AngleOfPoint(point.X, point.Y, arc.X, arc.Y);
      // Brought into the same range: on an arc from 350 to 370 a crossing at 5 degrees becomes 365
      // and cuts, one at 20 becomes 380 and is past the end.
      const Real along = angle < start ? angle + 360 : angle;
      if (along < end) angles.push_back(along);
    }
  }
  std::sort(angles.begin(), angles.end());
  for (std::size_t i = 1; i < angles.size(); ++i) {
    // A list of its own, because AddPourArc may add nothing.
    std::vector<Arc> piece;
    AddPourArc(piece, {arc.X, arc.Y}, arc.Radius, angles[i - 1], angles[i], style_);
    if (piece.empty()) continue;
    const Point middle = PointOnCircle(arc.X, arc.Y, arc.Radius, (angles[i - 1] + angles[i]) / 2);
    if (insideTest && !outline_->PointInOutline(RoundPoint(middle).X, RoundPoint(middle).Y)) continue;
    if (obstacles_.IsBlocked(piece[0])) continue;
    kept.push_back(piece[0]);
    RedrawRecord(&kept.back());
  }
}

std::vector<Track> PourCutter::CutTrackList(const std::vector<Track>& list, bool insideTest) const {
  return CutList(list,
                 [&](const Track& track, std::vector<Track>& kept) { CutTrackPiece(track, insideTest, style_, kept); });
}

// No inside test: hatch lines come from the outline's scan spans and so start out inside.
// `shortest` takes the place of the cutter's own limit, because pieces that become fills may be
// shorter than those that stay tracks.
std::vector<Track> PourCutter::CutHatchList(const std::vector<Track>& list, Length shortest) const {
  const PieceStyle style{style_.Layer, style_.Width, shortest};
  return CutList(list, [&](const Track& track, std::vector<Track>& kept) { CutTrackPiece(track, false, style, kept); });
}

std::vector<Arc> PourCutter::CutArcList(const std::vector<Arc>& list, bool insideTest) const {
  return CutList(list, [&](const Arc& arc, std::vector<Arc>& kept) { CutArcPiece(arc, insideTest, kept); });
}

}  // namespace kdx
