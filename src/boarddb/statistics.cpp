// statistics.cpp: counts the objects of the current board.
#include "boarddb/statistics.h"

#include <cstdint>

#include "boarddb/connection.h"
#include "boarddb/flags.h"
#include "boarddb/pad.h"
#include "boarddb/track.h"
#include "boarddb/walks.h"

namespace kdx {

// Totals of the current board, gathered by handing one `Counter` to the walks over each kind of
// primitive and over what each component owns. `CountBoardStatistics` clears the shared totals and
// counts everything into them. `CountPrimitivesForProgress` counts into a local set, takes over
// the two connection totals from the last count and then replaces the shared ones. The functions
// for a single layer or drill pair walk the board afresh and neither read nor change these totals.
BoardStatistics boardStatistics;

namespace {

bool HasArea(const Fill* fill) { return fill->X1 != fill->X2 || fill->Y1 != fill->Y2; }

// Counts primitives of every kind, or only those on the signal layers.
struct Counter {
  // A reference, so copies of the counter add to the same totals, and the const call operator can
  // still write to them.
  BoardStatistics& counts;
  bool signalOnly;

  // Vias and multilayer pads pass even when only signal layers are wanted, although their own
  // layer is not one of them.
  bool Takes(const PrimitiveHeader* p) const {
    if (!signalOnly || IsSignalLayer(p->Layer)) return true;
    return p->Kind == RecordKind::Via || (p->Kind == RecordKind::Pad && p->Layer == MultiLayer);
  }

  void operator()(PrimitiveHeader* p) const {
    if (!Takes(p)) return;
    switch (p->Kind) {
      // The test adds 0 or 1, so a track without length leaves the total as it is.
      case RecordKind::Track: counts.Tracks += HasLength(*static_cast<Track*>(p)); return;
      case RecordKind::Via:
        ++counts.Vias;
        ++counts.Holes;
        return;
      case RecordKind::Fill:
        counts.Fills += HasArea(static_cast<Fill*>(p));
        counts.KeepOutFills += HasArea(static_cast<Fill*>(p)) && p->Layer == KeepOutLayer;
        return;
      case RecordKind::Pad: {
        const auto* pad = static_cast<const Pad*>(p);
        counts.Pads += !IsProxyPad(pad);
        // Independent of the line above: the hole of a proxy pad counts although the pad does not.
        // A hole of exactly 1000 mil is still taken.
        counts.Holes += pad->HoleSize > 0 && pad->HoleSize <= Mil(1000);
        return;
      }
      case RecordKind::String: ++counts.Strings; return;
      case RecordKind::Arc: ++counts.Arcs; return;
      default: return;
    }
  }
};

// Only adds, so `counts` must come in with these totals at zero. Components and nets are counted
// whole in either mode; `signalOnly` narrows just the primitives.
void CountPrimitives(BoardStatistics& counts, bool signalOnly) {
  const Counter count{counts, signalOnly};
  ForEachTrack(count);
  ForEachVia(count);
  ForEachFill(count);
  ForEachPad(count);
  ForEachString(count);
  ForEachArc(count);
  // The walks above stay on the board itself, so what components own has to be reached through
  // them.
  ForEachComponent([&](Component* component) {
    ++counts.Components;
    ForEachComponentPrimitive(component, count);
  });
  ForEachNet([&](Net*) { ++counts.Nets; });
}

// The walk on the board picks out the layer itself; the one over owned primitives visits all
// layers, so the layer is compared here.
template <typename T>
int CountOnLayer(int layer, bool boardLevel, void (*onLayer)(Procedure<T>, int), void (*owned)(Procedure<T>)) {
  int count = 0;
  if (boardLevel)
    onLayer([&](T*) { ++count; }, layer);
  else
    owned([&](T* primitive) { count += primitive->Layer == layer; });
  return count;
}

}  // namespace

void CountBoardStatistics() {
  boardStatistics = {};
  ForEachConnection([](Connection* connection) {
    ++boardStatistics.Connections;
    boardStatistics.RoutedConnections += IsConnectionRouted(connection);
  });
  ForEachPrimitiveInError([](PrimitiveHeader*) { ++boardStatistics.ErrorPrimitives; });
  CountPrimitives(boardStatistics, false);
}

void CountPrimitivesForProgress() {
  // Starts from zeros, and `ErrorPrimitives` is not carried over: it reads 0 after this call.
  BoardStatistics counts;
  counts.Connections = boardStatistics.Connections;
  counts.RoutedConnections = boardStatistics.RoutedConnections;
  CountPrimitives(counts, true);
  boardStatistics = counts;
}

// In 64 bits, because `part` times 10,000 leaves the range of 32 from 214,749 on. The integer
// division cuts: 2 of 3 gives 6666 and so 66.66, and 99,999 of 100,000 gives 99.99. An empty whole
// gives 0.
double ShareInPercent(int part, int whole) { return whole > 0 ? double(std::int64_t{part} * 10'000 / whole) / 100 : 0; }

int CountComponents() { return CountList(FirstComponent()); }

// Does not use `CountOnLayer`, as proxy pads must be left out.
int CountPadsOnLayer(int layer, bool boardLevel) {
  int count = 0;
  (boardLevel ? ForEachPad : ForEachOwnedPad)([&](Pad* pad) { count += pad->Layer == layer && !IsProxyPad(pad); });
  return count;
}
int CountTracksOnLayer(int layer, bool boardLevel) {
  return CountOnLayer<Track>(layer, boardLevel, ForEachTrackOnLayer, ForEachOwnedTrack);
}
int CountFillsOnLayer(int layer, bool boardLevel) {
  return CountOnLayer<Fill>(layer, boardLevel, ForEachFillOnLayer, ForEachOwnedFill);
}
int CountArcsOnLayer(int layer, bool boardLevel) {
  return CountOnLayer<Arc>(layer, boardLevel, ForEachArcOnLayer, ForEachOwnedArc);
}
int CountStringsOnLayer(int layer, bool boardLevel) {
  return CountOnLayer<TextString>(layer, boardLevel, ForEachStringOnLayer, ForEachOwnedString);
}
int CountViasOfDrillPair(int pair, bool boardLevel) {
  int count = 0;
  (boardLevel ? ForEachVia : ForEachOwnedVia)([&](Via* via) { count += via->DrillPair == pair; });
  return count;
}

}  // namespace kdx
