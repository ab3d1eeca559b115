// pour.cpp: the stages of a pour. All pieces are images until the last one: an aborted pour leaves the board as it was.
#include "pour/pour.h"

#include <algorithm>
#include <string_view>
#include <tuple>

#include "boarddb/board.h"
#include "boarddb/constructors.h"
#include "boarddb/extents.h"
#include "boarddb/layers.h"
#include "boarddb/lists.h"
#include "boarddb/pattern.h"
#include "boarddb/recorders.h"
#include "boarddb/settings.h"
#include "boarddb/slots.h"
#include "boarddb/walks.h"
#include "clearance/sweeps.h"
#include "common/cursor.h"
#include "common/progress.h"
#include "pour/cutting.h"
#include "pour/fills.h"
#include "pour/hatch.h"
#include "pour/net_copper.h"

namespace kdx {

namespace {

// Carries a pour from outline to finished copper. MakeCopper hatches the outline, lists the
// obstacles along the hatch, puts rings around them, cuts everything, and then adds spokes and
// removes dead copper. PourCopper turns the resulting images into records through NewCopper, and
// only then touches the board. The stages share the flag OperationAborted: they stop early once it
// is set and may leave half-finished lists, so their callers test it before they use a result.
// PourOutlines takes the same way with rings alone, without polygon or hatch.
struct PouredCopper {
  PourPieces Pieces;
  std::vector<Track> Spokes;
};

RingStyle RingStyleOf(const Polygon& polygon) {
  return {PieceStyleOf(polygon), polygon.SurroundWithOctagons, true, polygon.HatchAsFills};
}

// What was poured must still be sound when it comes back from a text file.
RuleClearances LoadPourClearances() {
  RuleClearances c = LoadRuleClearances();
  for (Length* clearance :
       {&c.ArcClearance, &c.FillClearance, &c.PadClearance, &c.TrackClearance, &c.TextClearance, &c.ViaClearance})
    *clearance += textFileStep;
  return c;
}

// All that the pour's copper and its rings can come near to.
void BuildObstacleList(PourObstacles& obstacles, const Hatch& hatch) {
  const ProgressPhase phase(
      "Building Obstacle List",
      static_cast<int>(hatch.Edges.Tracks.size() + hatch.HorizontalTracks.size() + hatch.VerticalTracks.size()));
  const auto findAlong = [&](const PrimitiveHeader& piece) {
    StepProgress();
    // Tested for each piece, so that after an abort the loops below run out without further
    // searches.
    if (!OperationAborted) obstacles.FindAlong(obstacles.ShapeOf(piece));
  };
  // The hatch is still uncut here, so it meets whatever lies across its lines. Copper that slips
  // between them can still be found later, by a ring that runs near it.
  for (const auto* list : {&hatch.HorizontalTracks, &hatch.VerticalTracks, &hatch.Edges.Tracks})
    for (const Track& track : *list) findAlong(track);
  for (const Arc& arc : hatch.Edges.Arcs) findAlong(arc);
}

// The rings of all obstacles. Where one runs near further copper, that becomes an obstacle, too.
PourPieces PrepareOutlinePieces(PourObstacles& obstacles, const WorldBox& region, const RingStyle& style) {
  const ProgressPhase phase("Preparing Outline Tracks", static_cast<int>(obstacles.GetList().size()));
  PourPieces rings;
  std::size_t tracks = 0, arcs = 0;
  const auto findAlong = [&](const PrimitiveHeader& piece) {
    const ClearanceShape shape = obstacles.ShapeOf(piece);
    // Rings beyond the region add nothing. Otherwise each new obstacle could bring in the next,
    // far across the board.
    if (BoxesOverlap(shape.Box(), RealBox{Real(region.X1), Real(region.Y1), Real(region.X2), Real(region.Y2)}))
      obstacles.FindAlong(shape);
  };
  // FindAlong lengthens this list during the loop, so it is walked by index and its size is read
  // anew each time; an iterator could become invalid. The loop ends because no primitive is listed
  // twice.
  for (std::size_t i = 0; i < obstacles.GetList().size() && !OperationAborted; ++i) {
    StepProgress();
    SurroundObstacle(rings, obstacles.GetList()[i], style);
    // The counters live on between obstacles, so only new pieces are searched. If the first ring
    // has 4 tracks, the second round starts at index 4.
    for (; tracks < rings.Tracks.size(); ++tracks) findAlong(rings.Tracks[tracks]);
    for (; arcs < rings.Arcs.size(); ++arcs) findAlong(rings.Arcs[arcs]);
  }
  return rings;
}

template <class Piece, class Cut>
void CutStage(std::string_view caption, std::vector<Piece>& list, Cut cut) {
  // After an abort the list stays as it was, uncut.
  if (OperationAborted || list.empty()) return;
  const ProgressPhase phase(caption, static_cast<int>(list.size()));
  list = cut(list);
}

// Without an outline the rings may lie anywhere.
void CutAll(Hatch& hatch, PourPieces& rings, const PourObstacles& obstacles, const PourOutline* outline,
            PieceStyle style) {
  // A copy, because the stages below replace the lists in `hatch` and `rings` one by one. Every
  // stage has to cut against the complete borders, not against what an earlier stage has left of
  // them.
  PourPieces borders = hatch.Edges;
  Append(borders.Tracks, rings.Tracks);
  Append(borders.Arcs, rings.Arcs);
  const PourCutter cutter(borders, obstacles, outline, style);
  const auto cutTracks = [&](const std::vector<Track>& list) { return cutter.CutTrackList(list, false); };
  const auto cutArcs = [&](const std::vector<Arc>& list) { return cutter.CutArcList(list, false); };
  const auto cutHatch = [&](const std::vector<Track>& list) { return cutter.CutHatchList(list, hatch.Shortest); };
  CutStage("Pour Horizontal Tracks", hatch.HorizontalTracks, cutHatch);
  CutStage("Pour Vertical Tracks", hatch.VerticalTracks, cutHatch);
  // The edges lie on the outline, give or take a unit.
  CutStage("Pour Outline Tracks", hatch.Edges.Tracks, cutTracks);
  CutStage("Pour Outline Arcs", hatch.Edges.Arcs, cutArcs);
  CutStage("Pour Outline Tracks", rings.Tracks,
           [&](const std::vector<Track>& list) { return cutter.CutTrackList(list, outline != nullptr); });
  CutStage("Pour Outline Arcs", rings.Arcs,
           [&](const std::vector<Arc>& list) { return cutter.CutArcList(list, outline != nullptr); });
}

PourPieces JoinPieces(const Hatch& hatch, PourPieces rings, const Polygon& polygon, const PourObstacles* obstacles) {
  PourPieces all = std::move(rings);
  Append(all.Tracks, hatch.Edges.Tracks);
  Append(all.Arcs, hatch.Edges.Arcs);
  // Only the hatch turns into fills; rings and edges remain tracks and arcs.
  if (polygon.HatchAsFills) {
    const HatchRules rules{obstacles, PourGridOf(polygon)};
    all.Fills = ConvertHorizontalTracks(hatch.HorizontalTracks, rules);
    Append(all.Fills, ConvertVerticalTracks(hatch.VerticalTracks, rules));
  } else {
    Append(all.Tracks, hatch.HorizontalTracks);
    Append(all.Tracks, hatch.VerticalTracks);
  }
  return all;
}

PouredCopper MakeCopper(const Polygon& polygon, const Polygon* replaced) {
  const PourOutline outline(polygon);
  Hatch hatch = GenerateHatch(outline, polygon);
  if (OperationAborted) return {};
  // Away from the copper layers there is nothing to keep clear of: the hatch stays uncut and gets
  // neither rings nor spokes.
  if (!LiesOnCopper(&polygon)) return {JoinPieces(hatch, {}, polygon, nullptr), {}};

  Net* const net = GetNetOnBoard(&polygon);
  HitList live;
  // Needed only when the pour may run over its own net. Otherwise the tracks of the net are
  // obstacles, and the pour keeps its distance from them.
  if (net && polygon.RemoveDeadCopper && polygon.PourOverSameNet) live = FindLiveCopper(net, polygon.Layer, replaced);
  const RingStyle style = RingStyleOf(polygon);
  PourObstacles obstacles({polygon.PourOverSameNet ? net : nullptr, replaced}, LoadPourClearances());
  BuildObstacleList(obstacles, hatch);
  PourPieces rings = PrepareOutlinePieces(obstacles, outline.GetBox(), style);
  CutAll(hatch, rings, obstacles, &outline, style.Piece);
  if (OperationAborted) return {};
  PouredCopper copper{JoinPieces(hatch, std::move(rings), polygon, &obstacles), {}};
  if (net && !OperationAborted) copper.Spokes = MakeSpokes(obstacles, outline, net, style);
  // Comes after the spokes, which are handed over along with the pieces. Without a net there are
  // no pads from which to tell live copper from dead.
  if (net && polygon.RemoveDeadCopper && !OperationAborted)
    RemoveDeadCopper(copper.Pieces, copper.Spokes, obstacles, net, polygon.Layer, live);
  return copper;
}

// As the lists of the board will hold them, so that walks go through the memory from one end to the other: strip by
// strip, and there line by line.
std::vector<const Track*> InOrderOfLists(const std::vector<Track>& tracks) {
  std::vector<const Track*> ordered;
  ordered.reserve(tracks.size());
  for (const Track& track : tracks) ordered.push_back(&track);
  // Within a strip, slanted tracks come first, then upright ones by X, then level ones by Y. A
  // level track from (500, 200) to (100, 200) is sorted by the strip of 100, then by 200 and 100.
  // Only pointers move, and equal keys keep their order.
  std::ranges::stable_sort(ordered, {}, [](const Track* track) {
    const Length x = std::min(track->X1, track->X2), y = std::min(track->Y1, track->Y2);
    const bool isLevel = track->Y1 == track->Y2, isUpright = track->X1 == track->X2;
    return std::tuple(BucketOf(x), isLevel, isUpright, isLevel ? y : x, isLevel ? x : y);
  });
  return ordered;
}

// Records of the polygon's net that are on no list yet; none when memory is exhausted.
class NewCopper {
 public:
  NewCopper(const PouredCopper& copper, Polygon* polygon) : polygon_(polygon) {
    for (const Track& image : copper.Spokes) Take(NewTrack(image));
    for (const Track* image : InOrderOfLists(copper.Pieces.Tracks)) Take(NewTrack(*image));
    for (const Arc& image : copper.Pieces.Arcs) Take(NewArc(image));
    for (const Fill& image : copper.Pieces.Fills) Take(NewFill(image));
    // All or nothing: after an abort the records made so far are freed, which is possible because
    // no list of the board holds them yet.
    if (!OperationAborted) return;
    for (PrimitiveHeader* piece : pieces_) FreeRecord(piece);
    pieces_.clear();
  }

  // Hands the records over to the board. No destructor frees them, so an instance that was
  // completed has to get here, or they leak.
  void AddToBoard() const {
    for (PrimitiveHeader* piece : pieces_) AddRecorded(piece);
    MarkBoardModified();
  }

 private:
  template <class Piece>
  void Take(Piece* piece) {
    // Gives an abort the chance to be noticed between two records, while they can still be
    // discarded.
    PumpMessages();
    if (!piece) return;
    SetNet(piece, GetNetOnBoard(polygon_));
    piece->Polygon = polygon_;
    pieces_.push_back(piece);
  }

  Polygon* const polygon_;
  std::vector<PrimitiveHeader*> pieces_;
};

// Collects the pieces before anything is done with them, as removing records during the walk would
// change the lists being walked.
std::vector<PrimitiveHeader*> CopperOf(const Polygon* polygon) {
  std::vector<PrimitiveHeader*> pieces;
  const auto add = [&](auto* copper) {
    if (copper->Polygon == polygon) pieces.push_back(copper);
  };
  ForEachTrack(add);
  ForEachArc(add);
  ForEachFill(add);
  return pieces;
}

void RemoveWithCopper(Polygon* polygon, const std::vector<PrimitiveHeader*>& pieces) {
  WorldBox box = noBox;
  for (PrimitiveHeader* piece : pieces) {
    // The box has to be read before the piece leaves the board. The area is redrawn only after
    // everything is gone, and not at all when there were no pieces.
    box = UnionBox(box, GetIndexBox(piece));
    RemoveRecorded(piece);
  }
  RemoveRecorded(polygon);
  MarkBoardModified();
  if (!IsNoBox(box)) RedrawArea(box);
}

// The board changes only at the end, where nobody is heard: whatever can be done before is.
bool PourCopper(Polygon* polygon, Polygon* replaced) {
  const PouredCopper copper = MakeCopper(*polygon, replaced);
  if (OperationAborted) return false;
  // Gathered before the new copper is added, so it holds just what has to go.
  const auto old = replaced ? CopperOf(replaced) : std::vector<PrimitiveHeader*>();
  const NewCopper pieces(copper, polygon);
  // The last chance to give up. From here on the steps belong together, and leaving between them
  // would lose copper.
  if (OperationAborted) return false;
  DeselectAllAndRedraw();
  if (replaced) {
    RemoveWithCopper(replaced, old);
    // The polygon goes on the board ahead of the pieces that point to it. Without `replaced` this
    // is skipped, as the polygon is then taken to be there already.
    AddPolygonRecorded(polygon);
  }
  pieces.AddToBoard();
  return true;
}

}  // namespace

bool PourPolygon(Polygon* polygon, Polygon* replaced) {
  const BusyCursor busy;
  const bool isPoured = PourCopper(polygon, replaced);
  // Done after an abort as well. The box is widened because tracks along the outline stick out by
  // half their width.
  RedrawArea(GrowBox(PourOutline(*polygon).GetBox(), PieceStyleOf(*polygon).Width));  // it showed what was being made
  return isPoured;
}

Polygon* PourPolygonAnew(Polygon* polygon) {
  Polygon* const fresh = DuplicatePolygon(polygon);
  if (!fresh) return nullptr;
  SetNet(fresh, polygon->Net);
  // After success the old polygon is off the board, so callers have to go on with the one
  // returned.
  return PourPolygon(fresh, polygon) ? fresh : nullptr;
}

namespace {

// Copies of the primitives, moved to a layer.
class MovedCopies {
 public:
  // Stops at an abort or a failed copy; the destructor then frees the copies made until then.
  MovedCopies(std::span<PrimitiveHeader* const> primitives, int layer) {
    for (const PrimitiveHeader* primitive : primitives) {
      PumpMessages();
      if (OperationAborted) return;
      PrimitiveHeader* copy = DuplicatePrimitive(primitive);
      if (!copy) return;
      // Copies on MultiLayer stay there, since they are in the way on the target layer as they
      // are.
      if (copy->Layer != MultiLayer) copy->Layer = static_cast<std::int16_t>(layer);
      if (copy->Kind == RecordKind::Via) static_cast<Via*>(copy)->DrillPair = 0;
      Copies.push_back(copy);
    }
  }
  ~MovedCopies() {
    for (PrimitiveHeader* copy : Copies) FreeRecord(copy);
  }
  // Two holders of the same pointers would free each record twice.
  MovedCopies(const MovedCopies&) = delete;
  MovedCopies& operator=(const MovedCopies&) = delete;

  std::vector<PrimitiveHeader*> Copies;
};

// What lies beyond the board is cut off; false when that is all.
bool CutAtBoard(Track& track) {
  const Segment whole = SegmentOf(track);
  Real from = 0, to = 1;
  for (const auto& [start, end] : {std::pair(whole.X1, whole.X2), std::pair(whole.Y1, whole.Y2)}) {
    // A track that runs square to this axis has no crossing with its limits: it lies wholly within
    // them or wholly outside.
    if (start == end && (start < 0 || start > maxCoordinate)) return false;
    if (start == end) continue;
    // The shares of the track at which it crosses the two limits, sorted because it may run either
    // way. From X = -50 to 150, it crosses 0 at 50 / 200 = 0.25, so the first quarter is cut off.
    const auto [first, last] = std::minmax({-start / (end - start), (maxCoordinate - start) / (end - start)});
    from = std::max(from, first);
    to = std::min(to, last);
  }
  const auto at = [&](Real part) {
    return RoundPoint({whole.X1 + part * (whole.X2 - whole.X1), whole.Y1 + part * (whole.Y2 - whole.Y1)});
  };
  const WorldPoint first = at(from), second = at(to);
  track.X1 = first.X;
  track.Y1 = first.Y;
  track.X2 = second.X;
  track.Y2 = second.Y;
  // When the ranges of the two axes do not overlap, nothing is left; the ends written above are
  // then meaningless, and the caller has to drop the track.
  return from < to;
}

}  // namespace

void PourOutlines(std::span<PrimitiveHeader* const> primitives, int layer, Length trackWidth) {
  const BusyCursor busy;
  const RingStyle style{{layer, std::max(trackWidth, 10)}, GetPolygonPourSettings().SurroundWithOctagons, false, false};
  PouredCopper copper;
  {
    // Declared before the obstacles, whose index points to these copies: destruction runs
    // backwards, so the index goes first. The block frees both before any records are made.
    const MovedCopies moved(primitives, layer);
    PourObstacles obstacles({}, LoadPourClearances());
    obstacles.AddImages(moved.Copies, layer);
    PourPieces rings;
    {
      const ProgressPhase phase("Preparing Outline Tracks", static_cast<int>(primitives.size()));
      // Passes over pieces of which cutting would leave nothing, before they become borders for
      // all the others.
      const auto isSeen = [&](const auto& piece) { return !obstacles.IsAmidImages(piece); };
      for (const PrimitiveHeader* primitive : primitives) {
        StepProgress();
        if (OperationAborted) return;
        PourPieces ring;
        // Rings are drawn around the original primitives; the moved copies serve only as obstacles
        // on the target layer.
        SurroundObstacle(ring, primitive, style);
        std::ranges::copy_if(ring.Tracks, std::back_inserter(rings.Tracks), isSeen);
        std::ranges::copy_if(ring.Arcs, std::back_inserter(rings.Arcs), isSeen);
      }
    }
    // With an empty hatch the stages for lines and edges are skipped, and only the rings are cut.
    Hatch none;
    CutAll(none, rings, obstacles, nullptr, style.Piece);
    for (Track& track : rings.Tracks)
      if (CutAtBoard(track)) copper.Pieces.Tracks.push_back(track);
    copper.Pieces.Arcs = std::move(rings.Arcs);
  }
  const NewCopper pieces(copper, nullptr);
  if (OperationAborted) return;
  pieces.AddToBoard();
}

void RemovePolygonWithCopper(Polygon* polygon) { RemoveWithCopper(polygon, CopperOf(polygon)); }

}  // namespace kdx
