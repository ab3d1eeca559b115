// tidy_tracks.cpp: opens loops and straightens wires, net by net.
#include "router/tidy_tracks.h"

#include <unordered_map>
#include <utility>
#include <vector>

#include "boarddb/walks.h"
#include "clearance/current_net.h"
#include "common/progress.h"
#include "netlist/net_utilities.h"
#include "router/net_wires.h"
#include "router/straight_wires.h"

namespace kdx {

namespace {

void ForEachRouted(FunctionRef<void(RoutedPrimitive*)> found) {
  ForEachSignalTrack([&](Track* track) {
    if (track->Net && track->Connection && !track->UserPlaced && !track->Polygon && IsUnlocked(track) &&
        GetCopperLength(track) > 0)
      found(track);
  });
  ForEachVia([&](Via* via) {
    if (via->Net && via->Connection && !via->UserPlaced && IsUnlocked(via)) found(via);
  });
}

void StraightenWires(NetWires& wires) {
  for (const Wire& wire : wires.FindWires()) {
    if (!HasOddAngles(wire)) continue;
    if (const std::vector<WorldPoint> way = FindStraighterWay(wire); !way.empty()) wires.Redraw(wire, way);
  }
}

}  // namespace

TrackTidier::TrackTidier() {
  ForEachRouted([this](const RoutedPrimitive* copper) { before_.insert(PlaceOf(copper)); });
}

PlaceOfTrack TrackTidier::PlaceOf(const RoutedPrimitive* copper) {
  if (copper->Kind == RecordKind::Track) return GetPlace(static_cast<const Track*>(copper));
  const Via* const via = static_cast<const Via*>(copper);
  return {via->Net, MultiLayer, via->X, via->Y, via->X, via->Y};
}

void TrackTidier::Tidy() const {
  const AbortAside whole;
  const CurrentNetScope scope;
  for (const bool straightens : {true, true, false}) {  // what one wire leaves is room for the next
    struct Copper {
      std::vector<Track*> Tracks;
      std::vector<Via*> Vias;
    };
    std::vector<std::pair<Net*, Copper>> nets;  // in the order of the board, so that the result is always the same
    std::unordered_map<const Net*, std::size_t> numbers;
    ForEachRouted([&](RoutedPrimitive* copper) {
      if (!IsNew(copper)) return;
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
