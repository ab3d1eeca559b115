// net_copper.cpp: spokes and dead copper.
#include "pour/net_copper.h"

#include <optional>

#include "boarddb/board.h"
#include "boarddb/flags.h"
#include "boarddb/polygon.h"
#include "boarddb/slots.h"
#include "boarddb/undo.h"
#include "boarddb/walks.h"
#include "clearance/sweeps.h"
#include "clearance/touch_search.h"
#include "common/progress.h"
#include "geometry/intersections.h"

namespace kdx {

namespace {

// Joins a pour to the pads of its net and removes the pieces that no pad reaches. MakeSpokes runs
// tracks from each pad to the ring around it. FindLiveCopper collects the copper on the board that
// the net's pads already reach; RemoveDeadCopper then searches the new pieces from the pads and
// from that copper. The searches mark what they reach by selecting it, so a piece left unselected
// is dead, and the marks are taken off afterwards.
template <class Visit>
void ForEachPadOfNet(const PourObstacles& obstacles, const Net* net, Visit visit) {
  for (PrimitiveHeader* obstacle : obstacles.GetList()) {
    StepProgress();
    if (OperationAborted) return;
    if (obstacle->Kind == RecordKind::Pad && obstacle->Net == net) visit(static_cast<Pad*>(obstacle));
  }
}

std::optional<WorldPoint> MeetRing(const PourPieces& ring, const Segment& ray) {
  // The first hit in list order counts, tracks before arcs.
  for (const Track& track : ring.Tracks)
    if (const auto met = SegmentIntersectionPoint(ray, SegmentOf(track), 1)) return RoundPoint(*met);
  for (const Arc& arc : ring.Arcs)
    if (const Intersections met = ArcSegmentIntersections(GeometryOf(arc), ray); met.Count > 0)
      return RoundPoint(met.P1);
  return std::nullopt;
}

}  // namespace

std::vector<Track> MakeSpokes(const PourObstacles& obstacles, const PourOutline& outline, const Net* net,
                              const RingStyle& style) {
  const ProgressPhase phase("Connecting to net " + net->Name, static_cast<int>(obstacles.GetList().size()));
  std::vector<Track> spokes;
  ForEachPadOfNet(obstacles, net, [&](const Pad* pad) {
    // A pad is left out if a spot at its centre does not touch it on this layer.
    const ClearanceShape middle = CircleShape(pad->X, pad->Y, 1, style.Piece.Layer);
    if (!PrimitiveTouchesShape(pad, middle) || !outline.PointInOutline(pad->X, pad->Y)) return;
    PourPieces ring;
    SurroundObstacle(ring, pad, style);
    // Long enough to leave the board from anywhere on it.
    const Real reach = 2.0 * maxCoordinate;
    for (const auto& [x, y] : {Point{1, 0}, Point{-1, 0}, Point{0, 1}, Point{0, -1}}) {
      const auto end = MeetRing(ring, {Real(pad->X), Real(pad->Y), pad->X + x * reach, pad->Y + y * reach});
      if (!end || !outline.PointInOutline(end->X, end->Y)) continue;
      const Track spoke = MakePourTrack({pad->X, pad->Y}, *end, style.Piece);
      // The net is passed over, or the pad that the spoke starts in would block it.
      if (obstacles.IsBlocked(spoke, net)) continue;
      spokes.push_back(spoke);
      RedrawRecord(&spokes.back());
    }
  });
  return spokes;
}

namespace {

// For searches that only look: they select what they reach.
struct SearchAside {
  const ValueScope<bool> Modified{CurrentBoard->Modified}, SinceBackup{CurrentBoard->ModifiedSinceBackup};
  const ValueScope<bool> Recording{UndoRecordingOn, false};
};

}  // namespace

HitList FindLiveCopper(Net* net, int layer, const Polygon* polygon) {
  const SearchAside aside;
  HitList live;
  const SelectionAside selection;
  // Selected pieces are not entered, so copper that hangs on a pad only through this polygon's own
  // pieces does not count as live.
  if (polygon)
    ForEachPrimitive([&](PrimitiveHeader* primitive) {
      if (PolygonOf(primitive) == polygon) SelectPrimitive(primitive);  // not entered
    });
  ForEachPrimitiveOfNet(net, [&](PrimitiveHeader* pad) {
    if (pad->Kind != RecordKind::Pad || OperationAborted) return;
    for (PrimitiveHeader* copper : TouchSearchFromPad(static_cast<Pad*>(pad), {.DrawTouched = false})) {
      const LayerSpan layers = GetShapeLayers(copper);
      const bool isOnLayer = layers.First == MultiLayer || (layers.First <= layer && layer <= layers.Last);
      // Pads are left out; RemoveDeadCopper starts from the pads among its obstacles anyway.
      if (copper->Kind != RecordKind::Pad && copper->Net == net && isOnLayer) live.push_back(copper);
    }
  });
  return live;
}

void RemoveDeadCopper(PourPieces& copper, std::vector<Track>& spokes, const PourObstacles& obstacles, const Net* net,
                      int layer, const HitList& live) {
  std::vector<PrimitiveHeader*> pieces = AllPieces(copper);
  const ProgressPhase phase("Removing dead copper from net " + net->Name,
                            static_cast<int>(pieces.size() + obstacles.GetList().size()));
  // Spokes lead the search from a pad to the ring, but are never erased themselves.
  for (Track& spoke : spokes) pieces.push_back(&spoke);
  {
    // These are pointers into the lists, so nothing may be added or erased before the searches are
    // done.
    const SpatialIndex index(pieces, layer);
    const TouchModes modes{.DrawTouched = false, .Among = &index};
    const SearchAside aside;
    ForEachPadOfNet(obstacles, net, [&](Pad* pad) { TouchSearchFromPad(pad, modes); });
    for (const PrimitiveHeader* touching : live) TouchSearchShape(BuildShape(touching, layer), modes);
  }
  const auto isDead = [](const PrimitiveHeader& piece) {
    StepProgress();
    return !IsPrimitiveSelected(&piece);
  };
  std::erase_if(copper.Tracks, isDead);
  std::erase_if(copper.Arcs, isDead);
  std::erase_if(copper.Fills, isDead);
  // AllPieces is asked again, since erasing has moved the pieces and `pieces` no longer fits.
  for (PrimitiveHeader* piece : AllPieces(copper)) DeselectPrimitive(piece);
  for (Track& spoke : spokes) DeselectPrimitive(&spoke);
}

}  // namespace kdx
