// statistics.cpp: counts the objects of the current board.
#include "boarddb/statistics.h"

#include "boarddb/connection.h"
#include "boarddb/flags.h"
#include "boarddb/walks.h"

namespace kdx {

BoardStatistics boardStatistics;

namespace {

bool HasLength(const Track* track) { return track->X1 != track->X2 || track->Y1 != track->Y2; }
bool HasArea(const Fill* fill) { return fill->X1 != fill->X2 || fill->Y1 != fill->Y2; }

// Counts primitives of every kind, or only those on the signal layers.
struct Counter {
  BoardStatistics& counts;
  bool signalOnly;

  bool Takes(const PrimitiveHeader* p) const {
    if (!signalOnly || IsSignalLayer(p->Layer)) return true;
    return p->Kind == RecordKind::Via || (p->Kind == RecordKind::Pad && p->Layer == MultiLayer);
  }

  void operator()(PrimitiveHeader* p) const {
    if (!Takes(p)) return;
    counts.ErrorPrimitives += IsPrimitiveInError(p);
    switch (p->Kind) {
      case RecordKind::Track: counts.Tracks += HasLength(static_cast<Track*>(p)); return;
      case RecordKind::Via:
        ++counts.Vias;
        ++counts.Holes;
        return;
      case RecordKind::Fill:
        counts.Fills += HasArea(static_cast<Fill*>(p));
        counts.KeepOutFills += HasArea(static_cast<Fill*>(p)) && p->Layer == KeepOutLayer;
        return;
      case RecordKind::Pad: {
        const Length hole = static_cast<Pad*>(p)->HoleSize;
        ++counts.Pads;
        counts.Holes += hole > 0 && hole <= Mil(1000);
        return;
      }
      case RecordKind::String: ++counts.Strings; return;
      case RecordKind::Arc: ++counts.Arcs; return;
      default: return;
    }
  }
};

void CountPrimitives(BoardStatistics& counts, bool signalOnly) {
  const Counter count{counts, signalOnly};
  ForEachTrack(count);
  ForEachVia(count);
  ForEachFill(count);
  ForEachPad(count);
  ForEachString(count);
  ForEachArc(count);
  ForEachComponent([&](Component* component) {
    ++counts.Components;
    ForEachComponentPrimitive(component, count);
  });
  ForEachNet([&](Net*) { ++counts.Nets; });
}

// How many primitives of a kind a test takes, on the board or in components.
template <typename T, typename Test>
int Count(int& counter, bool boardLevel, void (*onBoard)(Procedure<T>), void (*owned)(Procedure<T>), Test test) {
  counter = 0;
  (boardLevel ? onBoard : owned)([&](T* primitive) { counter += test(primitive); });
  return counter;
}

auto OnLayer(int layer) {
  return [layer](const PrimitiveHeader* p) { return p->Layer == layer; };
}

}  // namespace

void CountBoardStatistics() {
  boardStatistics = {};
  ForEachConnection([](Connection* connection) {
    ++boardStatistics.Connections;
    boardStatistics.RoutedConnections += IsConnectionRouted(connection);
  });
  CountPrimitives(boardStatistics, false);
}

void CountPrimitivesForProgress() {
  BoardStatistics counts;
  counts.Connections = boardStatistics.Connections;
  counts.RoutedConnections = boardStatistics.RoutedConnections;
  CountPrimitives(counts, true);
  boardStatistics = counts;
}

int CountComponents() {
  boardStatistics.Components = 0;
  ForEachComponent([](Component*) { ++boardStatistics.Components; });
  return boardStatistics.Components;
}

int CountPadsOnLayer(int layer, bool boardLevel) {
  return Count<Pad>(boardStatistics.Pads, boardLevel, ForEachPad, ForEachOwnedPad, OnLayer(layer));
}
int CountTracksOnLayer(int layer, bool boardLevel) {
  return Count<Track>(boardStatistics.Tracks, boardLevel, ForEachTrack, ForEachOwnedTrack, OnLayer(layer));
}
int CountFillsOnLayer(int layer, bool boardLevel) {
  return Count<Fill>(boardStatistics.Fills, boardLevel, ForEachFill, ForEachOwnedFill, OnLayer(layer));
}
int CountArcsOnLayer(int layer, bool boardLevel) {
  return Count<Arc>(boardStatistics.Arcs, boardLevel, ForEachArc, ForEachOwnedArc, OnLayer(layer));
}
int CountStringsOnLayer(int layer, bool boardLevel) {
  return Count<TextString>(boardStatistics.Strings, boardLevel, ForEachString, ForEachOwnedString, OnLayer(layer));
}
int CountViasOfDrillPair(int pair, bool boardLevel) {
  return Count<Via>(boardStatistics.Vias, boardLevel, ForEachVia, ForEachOwnedVia,
                    [pair](const Via* via) { return via->DrillPair == pair; });
}

}  // namespace kdx
