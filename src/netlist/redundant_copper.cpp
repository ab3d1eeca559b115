// redundant_copper.cpp: finds and deletes old copper that has become needless.
#include "netlist/redundant_copper.h"

#include <algorithm>
#include <unordered_map>
#include <unordered_set>

#include "boarddb/pad.h"
#include "clearance/record_shapes.h"
#include "clearance/spatial_index.h"
#include "netlist/unrouting.h"

namespace kdx {

namespace {

using Primitives = std::vector<PrimitiveHeader*>;

// Ends of tracks and arcs are probed with a circle of this radius, so copper slightly off the
// exact point still counts as touching.
constexpr Real probeRadius = 4;

// Works on one net and the copper of it that counts as old. Each removal goes through
// DeleteWithDeadEnds, which follows what the removal leaves hanging. What touches what is asked of
// the spatial index each time, and no answer is kept between deletions.
class Tidying {
 public:
  // Needs at least one piece, as the net is taken from the first. An empty set would also turn
  // IsOld to all routed copper.
  explicit Tidying(const std::vector<RoutedPrimitive*>& old) : old_(old.begin(), old.end()), net_(old.front()->Net) {}
  explicit Tidying(const Net* net) : net_(net) {}  // all that was routed

  void Run(const CopperPoint& start, const CopperPoint& end) {
    // One piece is enough: taking it out opens the loop, and the rest of the old way follows as
    // dead ends as far as it may go.
    for (PrimitiveHeader* piece : FindOldWay(start, end)) {
      if (!MayGo(piece)) continue;
      DeleteWithDeadEnds(piece);
      return;
    }
  }

  // StaysJoinedWithout isn't asked for the pieces at the pad, since they must go even if the
  // former net comes apart. It is asked for the dead ends that follow.
  void ClearPad(const Pad* pad) {
    for (PrimitiveHeader* piece : Neighbours(pad))
      if (IsOld(piece) && !IsLocked(piece)) DeleteWithDeadEnds(piece);
  }

  void ClearDeadEnds(const Primitives& copper) {
    for (PrimitiveHeader* piece : copper)
      if (MayGo(piece) && HasDeadEnd(piece)) DeleteWithDeadEnds(piece);
  }

 private:
  bool IsOld(PrimitiveHeader* piece) const {
    // The link is tested first because lists of neighbours outlive deletions: a piece in one may
    // be off the board by its turn.
    return IsLinked(piece) && (old_.empty() ? IsRoutedCopper(piece) : old_.contains(piece));
  }

  Primitives Touching(const ClearanceShape& shape, const PrimitiveHeader* except = nullptr) const {
    Primitives found;
    for (PrimitiveHeader* near : QueryIndexWithShape(shape, false)) {
      const bool isProxy = near->Kind == RecordKind::Pad && IsProxyPad(static_cast<Pad*>(near));
      if (near == except || near->Net != net_ || near->Kind == RecordKind::String || isProxy) continue;
      if (PrimitiveTouchesShape(near, shape)) found.push_back(near);
    }
    return found;
  }
  Primitives Touching(const CopperPoint& point) const {
    return Touching(CircleShape(point.At.X, point.At.Y, probeRadius, point.Layer));
  }
  Primitives Neighbours(const PrimitiveHeader* piece) const {
    Primitives found;
    const LayerSpan layers = GetShapeLayers(piece);
    for (int layer = layers.First; layer <= layers.Last; ++layer)
      for (PrimitiveHeader* touching : Touching(BuildShape(piece, layer), piece)) found.push_back(touching);
    // A piece on several layers meets the same via once on each of them. Sorting puts the doubles
    // side by side for the erase.
    std::sort(found.begin(), found.end());
    found.erase(std::unique(found.begin(), found.end()), found.end());
    return found;
  }

  // The shortest one over old copper and pads; empty when there is none.
  Primitives FindOldWay(const CopperPoint& start, const CopperPoint& end) const {
    // Serves as the mark of what was seen and as the trail back to the start.
    std::unordered_map<PrimitiveHeader*, PrimitiveHeader*> cameFrom;
    Primitives open;
    const auto reach = [&](PrimitiveHeader* piece, PrimitiveHeader* from) {
      if ((piece->Kind == RecordKind::Pad || IsOld(piece)) && cameFrom.try_emplace(piece, from).second)
        open.push_back(piece);
    };
    for (PrimitiveHeader* piece : Touching(start)) reach(piece, nullptr);
    const Primitives goals = Touching(end);
    // Breadth first, so the first goal met ends a way of the fewest pieces, whatever their length.
    // The list grows during the loop, which is why it goes by index.
    for (std::size_t next = 0; next < open.size(); ++next) {
      PrimitiveHeader* piece = open[next];
      if (std::find(goals.begin(), goals.end(), piece) == goals.end()) {
        for (PrimitiveHeader* neighbour : Neighbours(piece)) reach(neighbour, piece);
        continue;
      }
      Primitives way;
      // Pieces at the start came from null, which ends the walk back. For a way A, B, C it yields
      // C, B, A until reversed.
      for (; piece; piece = cameFrom[piece]) way.push_back(piece);
      std::reverse(way.begin(), way.end());
      return way;
    }
    return {};
  }

  // The search through the copper comes last, as it costs far more than the two tests before it.
  bool MayGo(PrimitiveHeader* piece) const { return IsOld(piece) && !IsLocked(piece) && StaysJoinedWithout(piece); }

  // Whether all that touches the piece is joined by other copper, too.
  bool StaysJoinedWithout(PrimitiveHeader* piece) const {
    const Primitives neighbours = Neighbours(piece);
    // The piece counts as reached from the outset, so the search can't lead through it.
    std::unordered_set<const PrimitiveHeader*> reached{piece};
    Primitives open;
    const auto reach = [&](PrimitiveHeader* next) {
      if (reached.insert(next).second) open.push_back(next);
    };
    if (!neighbours.empty()) reach(neighbours[0]);
    const auto isReached = [&](PrimitiveHeader* neighbour) { return reached.contains(neighbour); };
    for (std::size_t next = 0; next < open.size(); ++next) {
      // Asked before each step, so the search ends once the last neighbour is met. With no
      // neighbour, or with one, the answer is true at once.
      if (std::all_of(neighbours.begin(), neighbours.end(), isReached)) return true;
      for (PrimitiveHeader* neighbour : Neighbours(open[next])) reach(neighbour);
    }
    return std::all_of(neighbours.begin(), neighbours.end(), isReached);
  }

  bool IsFree(const PrimitiveHeader* piece, Length x, Length y) const {
    return Touching(CircleShape(x, y, probeRadius, piece->Layer), piece).empty();
  }
  bool HasDeadEnd(const PrimitiveHeader* piece) const {
    if (piece->Kind == RecordKind::Track) {
      const auto* track = static_cast<const Track*>(piece);
      return IsFree(track, track->X1, track->Y1) || IsFree(track, track->X2, track->Y2);
    }
    if (piece->Kind == RecordKind::Arc) {
      const auto* arc = static_cast<const Arc*>(piece);
      return IsFree(arc, arc->StartX, arc->StartY) || IsFree(arc, arc->EndX, arc->EndY);
    }
    const Primitives neighbours = Neighbours(piece);  // a via is needed between two layers
    // A via without neighbours counts as a dead end, too: all_of is true for an empty list, and
    // neighbours[0] isn't read then.
    return std::all_of(neighbours.begin(), neighbours.end(),
                       [&](const PrimitiveHeader* other) { return other->Layer == neighbours[0]->Layer; });
  }

  void DeleteWithDeadEnds(PrimitiveHeader* first) {
    for (Primitives needless{first}; !needless.empty();) {
      PrimitiveHeader* const piece = needless.back();
      needless.pop_back();
      // The first piece was judged by the caller. The others are judged at their turn, since
      // deletions in between may have made them needed or taken them away.
      if (piece != first && !MayGo(piece)) continue;
      // Asked before the deletion, while the piece still has its place on the board.
      const Primitives neighbours = Neighbours(piece);
      DeleteCopper(piece);
      for (PrimitiveHeader* neighbour : neighbours)
        if (IsOld(neighbour) && HasDeadEnd(neighbour)) needless.push_back(neighbour);
    }
  }

  const std::unordered_set<PrimitiveHeader*> old_;
  const Net* const net_;
};

}  // namespace

void RemoveRedundantCopper(const std::vector<RoutedPrimitive*>& old, const CopperPoint& start, const CopperPoint& end) {
  // The list must be tested before Tidying reads its first piece.
  if (old.empty() || start.At == end.At) return;
  Tidying(old).Run(start, end);
}

void RemoveCopperAtPad(const Pad* pad, const Net* former) { Tidying(former).ClearPad(pad); }

void RemoveDeadEnds(const Net* net, const std::vector<PrimitiveHeader*>& copper) { Tidying(net).ClearDeadEnds(copper); }

}  // namespace kdx
