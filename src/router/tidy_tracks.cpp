// tidy_tracks.cpp: opens loops and straightens wires, net by net.
#include "router/tidy_tracks.h"

#include <unordered_map>
#include <utility>
#include <vector>

#include "boarddb/board.h"
#include "boarddb/walks.h"
#include "clearance/current_net.h"
#include "common/progress.h"
#include "netlist/net_utilities.h"
#include "router/net_wires.h"
#include "router/straight_wires.h"

namespace kdx {

namespace {

// Opens loops and straightens wires among the copper that came after a TrackTidier was made. The
// constructor notes the places of the routed tracks and vias, and Tidy passes over what still
// matches a noted place and groups the rest by net. Each such net goes through a NetWires, which
// gathers the changes until Apply. IsRouted decides for both walks what counts, so they must go on
// sharing it: a primitive it refuses is neither noted nor tidied.
bool IsRouted(const PrimitiveHeader* copper) {
  if (!copper->Net || copper->Owner || !IsUnlocked(copper)) return false;
  if (copper->Kind == RecordKind::Via)
    return static_cast<const Via*>(copper)->Connection && !static_cast<const Via*>(copper)->UserPlaced;
  if (copper->Kind != RecordKind::Track || !IsSignalLayer(copper->Layer)) return false;
  const Track* const track = static_cast<const Track*>(copper);
  return track->Connection && !track->UserPlaced && !track->Polygon && GetCopperLength(track) > 0;
}

void StraightenWires(NetWires& wires) {
  for (const Wire& wire : wires.FindWires()) {
    if (!HasOddAngles(wire)) continue;
    if (const std::vector<WorldPoint> way = FindStraighterWay(wire); !way.empty()) wires.Redraw(wire, way);
  }
}

}  // namespace

// The cast holds because IsRouted lets only tracks and vias through.
void TrackTidier::ForEachRouted(FunctionRef<void(RoutedPrimitive*)> found) const {
  const auto visit = [&](PrimitiveHeader* copper) {
    if (IsRouted(copper)) found(static_cast<RoutedPrimitive*>(copper));
  };
  if (only_) return ForEachPrimitiveOfNet(only_, visit);
  ForEachSignalTrack(visit);
  ForEachVia(visit);
}

TrackTidier::TrackTidier(Net* only) : only_(only) {
  ForEachRouted([this](const RoutedPrimitive* copper) { before_.insert(PlaceOf(copper)); });
}

// Places are taken relative to SnapShift, so that they still match after a move: a via at X 1500
// under a shift of 500 has the place 1000, and so it has at 1700 under 700. A via fills both ends
// with its centre.
PlaceOfTrack TrackTidier::PlaceOf(const RoutedPrimitive* copper) {
  const auto [shiftX, shiftY] = CurrentBoard->SnapShift;
  if (copper->Kind == RecordKind::Via) {
    const Via* const via = static_cast<const Via*>(copper);
    const Length x = via->X - shiftX, y = via->Y - shiftY;
    return {via->Net, MultiLayer, x, y, x, y};
  }
  auto [net, layer, x1, y1, x2, y2] = GetPlace(static_cast<const Track*>(copper));
  return {net, layer, x1 - shiftX, y1 - shiftY, x2 - shiftX, y2 - shiftY};
}

void TrackTidier::Tidy() const {
  const AbortAside whole;
  const CurrentNetScope scope;
  // The third round only opens loops, and so gets those that the second straightening may leave.
  for (const bool straightens : {true, true, false}) {  // what one wire leaves is room for the next
    struct Copper {
      std::vector<Track*> Tracks;
      std::vector<Via*> Vias;
    };
    std::vector<std::pair<Net*, Copper>> nets;  // in the order of the board, so that the result is always the same
    std::unordered_map<const Net*, std::size_t> numbers;
    // A fresh copy for each round, as every match uses up one entry.
    std::multiset<PlaceOfTrack> before = before_;
    ForEachRouted([&](RoutedPrimitive* copper) {
      if (const auto old = before.find(PlaceOf(copper)); old != before.end()) {
        before.erase(old);  // another one there is new
        return;
      }
      // The number is the index the net gets in `nets`, so the entry must be pushed at once when
      // it is new.
      const auto [number, isNew] = numbers.try_emplace(copper->Net, nets.size());
      if (isNew) nets.push_back({copper->Net, {}});
      Copper& own = nets[number->second].second;
      if (copper->Kind == RecordKind::Track)
        own.Tracks.push_back(static_cast<Track*>(copper));
      else
        own.Vias.push_back(static_cast<Via*>(copper));
    });
    for (const auto& [net, copper] : nets) {
      NetWires wires(net, copper.Tracks, copper.Vias);
      wires.OpenLoops();
      if (straightens) StraightenWires(wires);
      wires.Apply();
    }
  }
}

}  // namespace kdx
