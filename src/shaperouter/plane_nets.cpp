// plane_nets.cpp: a polygon gives its net a part of the plane, and no other.
#include "shaperouter/plane_nets.h"

#include <unordered_set>

#include "boarddb/net.h"
#include "boarddb/walks.h"

namespace kdx {

const Net* NetOfPlaneRest(int plane) {
  std::unordered_set<const Net*> ofPolygons;
  ForEachPolygonOnLayer([&](Polygon* polygon) { ofPolygons.insert(GetNetOnBoard(polygon)); }, plane);
  const Net* rest = nullptr;
  int others = 0;
  ForEachNet([&](Net* net) {
    if (net->PlaneLayer != plane || ofPolygons.contains(net)) return;
    rest = net;
    ++others;
  });
  return others == 1 ? rest : nullptr;
}

}  // namespace kdx
