// net_utilities.cpp: measures of nets, and the pads that a search has touched.
#include "netlist/net_utilities.h"

#include <algorithm>
#include <cmath>

#include "boarddb/connection.h"
#include "boarddb/flags.h"
#include "boarddb/pad.h"
#include "boarddb/polygon.h"
#include "boarddb/walks.h"
#include "clearance/record_shapes.h"
#include "clearance/spatial_index.h"
#include "common/messages.h"
#include "geometry/angles.h"
#include "geometry/distances.h"

namespace kdx {

namespace {

// Rounds to the nearest whole number. Callers add up in units and convert the sum once: a thousand
// pieces of 0.4 mil give 400, where rounding each piece would give 0.
std::int64_t InDisplayUnit(double length) {
  return std::llrint(length / (IsDisplayImperial() ? unitsPerMil : unitsPerMm));
}

}  // namespace

double GetCopperLength(const PrimitiveHeader* copper) {
  if (copper->Kind == RecordKind::Track) {
    const auto* track = static_cast<const Track*>(copper);
    // The subtraction is done in double, so far apart coordinates can't overflow.
    return std::hypot(double(track->X2) - track->X1, double(track->Y2) - track->Y1);
  }
  if (copper->Kind != RecordKind::Arc) return 0;
  const auto* arc = static_cast<const Arc*>(copper);
  // Radius times the angle in radians: a quarter circle of radius 1000 is about 1571 long.
  return arc->Radius * DegreesToRadians(SweepBetween(arc->StartAngle, arc->EndAngle));
}

bool RequireNetsLoaded() {
  if (!BoardHasNets()) ShowNoNetsMessage();
  return BoardHasNets();
}

std::int64_t GetTotalUnroutedLength() {
  double length = 0;
  ForEachConnection([&](Connection* connection) {
    if (!IsConnectionRouted(connection)) length += static_cast<double>(GetConnectionManhattanLength(connection));
  });
  return InDisplayUnit(length);
}

std::int64_t GetNetRoutedLength(Net* net) {
  double length = 0;
  ForEachPrimitiveOfNet(net, [&](PrimitiveHeader* primitive) { length += GetCopperLength(primitive); });
  return InDisplayUnit(length);
}

// The selection serves as the mark of the search and is used up here, so a second call finds
// nothing until something is selected again.
std::vector<Pad> CollectTouchedPads() {
  std::vector<Pad> pads;
  const auto collectPad = [&](Pad* pad) {
    if (!IsPrimitiveSelected(pad)) return;
    // Comes before the copy is taken, so the copies aren't selected either.
    DeselectPrimitive(pad);
    pads.push_back(*pad);
  };
  ForEachOwnedPad(collectPad);
  ForEachPad(collectPad);
  const auto collectVia = [&](Via* via) {
    if (!IsPrimitiveSelected(via)) return;
    DeselectPrimitive(via);
    pads.push_back(MakePadOfVia(*via));
  };
  ForEachOwnedVia(collectVia);
  ForEachVia(collectVia);
  return pads;
}

// Goes by the straight distance, with the limit included: offsets of 12 and 16 are exactly 20 and
// count, 15 and 15 are about 21 and don't.
bool IsSamePlace(WorldPoint a, WorldPoint b) { return Distance(a.X, a.Y, b.X, b.Y) <= 20; }

// One connection needs the via when two of its tracks end there on different layers, or when one
// ends there and a pour of the net touches the via on another layer. Tracks on a single layer
// don't need it.
Connection* FindOtherViaUser(const Via* via) {
  const WorldPoint centre{via->X, via->Y};
  std::vector<const Track*> ending;
  std::vector<int> poured;  // layers
  for (const PrimitiveHeader* near :
       QueryIndexWithShape(CircleShape(via->X, via->Y, via->Diameter * 0.5, MultiLayer), false)) {
    if (near->Net != via->Net) continue;
    // The via is tested with its shape on the layer of the pour. There is no skip after this, so a
    // track of a pour is still looked at as a track.
    if (IsOfPolygon(near) && PrimitiveTouchesShape(near, BuildShape(via, near->Layer))) poured.push_back(near->Layer);
    if (near->Kind != RecordKind::Track) continue;
    const Track* track = static_cast<const Track*>(near);
    const bool endsHere = IsSamePlace({track->X1, track->Y1}, centre) || IsSamePlace({track->X2, track->Y2}, centre);
    // Passes over tracks that merely run by, those without a connection and those of the via's own
    // connection.
    if (!endsHere || !IsLinked(track->Connection) || track->Connection == via->Connection) continue;
    for (const Track* other : ending)
      if (other->Connection == track->Connection && other->Layer != track->Layer) return track->Connection;
    ending.push_back(track);
  }
  // Waits until all neighbours are known, as a pour may turn up after the track that it meets.
  for (const Track* track : ending)
    if (std::ranges::any_of(poured, [=](int layer) { return layer != track->Layer; })) return track->Connection;
  return nullptr;
}

}  // namespace kdx
