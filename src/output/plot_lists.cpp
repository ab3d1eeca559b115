// plot_lists.cpp: gathers what a run draws, without duplicates, and orders it for short travel.
#include "output/plot_lists.h"

#include <algorithm>
#include <bit>
#include <unordered_set>

#include "boarddb/settings.h"
#include "boarddb/walks.h"
#include "common/options.h"
#include "common/progress.h"
#include "common/texts.h"
#include "netlist/nearest_points.h"
#include "output/connected_layers.h"
#include "output/output_layers.h"

namespace kdx {

// Collects pointers to the board's records into lists by layer and sorts each list so that a
// machine travels little between neighbours. PreparePlotLists empties the lists, chooses the
// layers, fills them through Into, and hands each list to Reorder, which goes greedily from one
// record to the nearest one left. Into passes over what stands in the shared set of duplicates, so
// RemoveDuplicatePrimitives has to run before the lists are prepared. The lists hold plain
// pointers, so the records must stay alive until RestorePlotLists.
std::array<LayerPlotLists, layerCount + 1> PlotLists;
std::vector<Via*> PlotVias;
std::vector<Component*> PlotComponents;

namespace {

// Holds the later copies by address. An empty set means that nothing is passed over.
std::unordered_set<const Record*> duplicates;

// --- Duplicates: records of the board itself that would draw exactly the same

struct Likeness {
  // A kind with fewer than five values leaves the rest zero, so they never make two records
  // differ.
  std::array<std::int64_t, 5> values;
  bool operator==(const Likeness&) const = default;
};

struct LikenessHash {
  std::size_t operator()(const Likeness& likeness) const {
    std::uint64_t hash = 0;
    for (const std::int64_t value : likeness.values) {
      hash = (hash ^ static_cast<std::uint64_t>(value)) * 0x9E3779B97F4A7C15u;
      // A multiplication carries changes only upwards; the shift brings the high bits down again
      // before the next value is mixed in.
      hash ^= hash >> 29;
    }
    return hash;
  }
};

// Without the unsigned cast a negative b would spread its sign over the half that holds a. Pair(1,
// -1) gives 0x00000001FFFFFFFF.
std::int64_t Pair(Length a, Length b) { return std::int64_t{a} << 32 | static_cast<std::uint32_t>(b); }
// Adding 0.0 turns -0.0 into +0.0, so both zeros get the same bits. Other angles must agree to the
// last bit: 0 and 360 differ.
std::int64_t Bits(Real value) { return std::bit_cast<std::int64_t>(value + 0.0); }

class DuplicateFinder {
 public:
  void Look(const Record* record, const Likeness& likeness) {
    PumpMessages();
    // The first record of a likeness stays out of the set; of three equal ones, the second and
    // third go in.
    if (!seen_.insert(likeness).second) duplicates.insert(record);
  }

 private:
  std::unordered_set<Likeness, LikenessHash> seen_;
};

// --- Order

struct Travel {
  std::vector<WorldPoint> ends;  // one or two for each record
  int perRecord = 1;
};

// The places of the records in the order in which each is the nearest to the one before it. A record with two ends is
// left at the one that is farther away.
std::vector<int> OrderByTravel(const Travel& travel) {
  const int count = static_cast<int>(travel.ends.size()) / travel.perRecord;
  std::vector<int> order;
  NearestPoints left(travel.ends);
  for (int i = 0; i < static_cast<int>(travel.ends.size()); ++i) left.Add(i, i);
  WorldPoint at{0, 0};
  while (static_cast<int>(order.size()) < count && !OperationAborted) {
    const int end = left.Find(at, AlongBoth);
    if (end < 0) break;
    const int record = end / travel.perRecord, first = record * travel.perRecord;
    // All ends of a record leave together, else its other end could bring it up a second time.
    for (int i = first; i < first + travel.perRecord; ++i) left.Remove(i);
    // Goes on from the opposite end. Record 3 with two ends owns places 6 and 7: entered at 7, it
    // is left at 6 + 2 - 1 - 1 = 6. With one end this is the same point.
    at = travel.ends[first + travel.perRecord - 1 - (end - first)];
    order.push_back(record);
    StepProgress();
  }
  return order;
}

template <typename T>
void Reorder(std::vector<T*>& records, int captionId, bool lastFirst, auto endsOf) {
  if (OperationAborted || records.empty()) return;
  const ProgressPhase phase(GetMessageText(captionId), static_cast<int>(records.size()));
  Travel travel;
  for (const T* record : records) endsOf(record, travel.ends);
  // Works only if endsOf adds the same number of points for every record: 10 tracks with 20 points
  // give 2.
  travel.perRecord = static_cast<int>(travel.ends.size() / records.size());
  std::vector<T*> ordered;
  for (const int place : OrderByTravel(travel)) ordered.push_back(records[place]);
  // After an abort the new order may lack records, so the old list stays as it was.
  if (OperationAborted) return;
  if (lastFirst) std::reverse(ordered.begin(), ordered.end());
  records = std::move(ordered);
}

const auto placeOf = [](const auto* record, std::vector<WorldPoint>& ends) { ends.push_back({record->X, record->Y}); };

void ReorderLayer(LayerPlotLists& lists) {
  Reorder(lists.Tracks, 404, false, [](const Track* track, std::vector<WorldPoint>& ends) {
    ends.push_back({track->X1, track->Y1});
    ends.push_back({track->X2, track->Y2});
  });
  Reorder(lists.Fills, 401, true, [](const Fill* fill, std::vector<WorldPoint>& ends) {
    ends.push_back({fill->X1, fill->Y1});
  });
  Reorder(lists.Strings, 403, true, placeOf);
  Reorder(lists.Arcs, 399, true, placeOf);
  Reorder(lists.Pads, 402, true, placeOf);
}

// --- Gathering

template <typename T>
auto Into(std::vector<T*>& list) {
  return UntilAborted([&list](T* record) {
    PumpMessages();
    // The test for an empty set spares a lookup for each record when there are no duplicates.
    if (duplicates.empty() || !duplicates.count(record)) list.push_back(record);
  });
}

void TakeLayer(int layer) {
  LayerPlotLists& lists = PlotLists[layer];
  ForEachTrackOnLayer(Into(lists.Tracks), layer);
  ForEachFillOnLayer(Into(lists.Fills), layer);
  ForEachStringOnLayer(Into(lists.Strings), layer);
  ForEachArcOnLayer(Into(lists.Arcs), layer);
  ForEachPadOnLayer(Into(lists.Pads), layer);
}

using Codes = std::vector<int>;  // of the films, from 1 on

bool IsOnFilms(int layer, const Codes& codes) {
  // Codes from topPadMaster on are never turned into a layer here; ArePadsOnFilms deals with them.
  return layer == MultiLayer || IsAddedMechanicalLayer(layer) ||
         std::ranges::any_of(codes, [=](int code) { return code < topPadMaster && OutputCodeToLayer(code) == layer; });
}

// The masks, pastes and pad masters show the pads of the outer layers, others the holes of all pads.
bool ArePadsOnFilms(int layer, const Codes& codes) {
  const bool isOuter = layer == TopLayer || layer == BottomLayer;
  return std::ranges::any_of(codes, [=](int code) {
    const bool showsPads = (code >= TopPasteLayer && code <= BottomSolderLayer) || code >= topPadMaster;
    return ShowsAllHoles(code) || (isOuter && showsPads);
  });
}

}  // namespace

bool PreparePlotLists(int mode, bool sort) {
  RestorePlotLists();
  if (mode == 1 && !GetOutputSettings().IncludeUnconnectedPads && !MarkConnectedLayers()) return false;
  ForEachVia(Into(PlotVias));
  ForEachComponent(Into(PlotComponents));
  // Mode 0 leaves the codes empty, so ArePadsOnFilms is false for every layer and no pads are
  // added from layers that the settings leave out.
  const Codes codes = mode == 1 ? ListPlottedCodes() : Codes();
  for (int layer = 1; layer <= layerCount; ++layer)
    if (mode == 1 ? IsOnFilms(layer, codes) : GetPlotterSettings().PrintLayerIncluded[layer])
      TakeLayer(layer);
    else if (ArePadsOnFilms(layer, codes))
      ForEachPadOnLayer(Into(PlotLists[layer].Pads), layer);
  if (!sort) return !OperationAborted;
  Reorder(PlotVias, 405, false, placeOf);
  Reorder(PlotComponents, 400, true, placeOf);
  for (LayerPlotLists& lists : PlotLists) ReorderLayer(lists);
  return !OperationAborted;
}

void RestorePlotLists() {
  PlotVias.clear();
  PlotComponents.clear();
  PlotLists.fill({});
}

void RemoveDuplicatePrimitives() {
  duplicates.clear();
  // The set is already empty here, so a switched-off option also drops the marks of an earlier
  // run.
  if (!Options->RemoveDuplicatesOnOutput) return;
  // One finder for each kind keeps a track from passing for a via whose packed values happen to
  // agree.
  DuplicateFinder tracks, arcs, vias;
  ForEachTrack([&](Track* t) { tracks.Look(t, {Pair(t->X1, t->Y1), Pair(t->X2, t->Y2), Pair(t->Width, t->Layer)}); });
  ForEachArc([&](Arc* a) {
    arcs.Look(a, {Pair(a->X, a->Y), Pair(a->Radius, a->Width), a->Layer, Bits(a->StartAngle), Bits(a->EndAngle)});
  });
  ForEachVia([&](Via* v) {
    vias.Look(v, {Pair(v->X, v->Y), Pair(v->Diameter, v->HoleSize), v->DrillPair,
                  Pair(v->SolderMaskExpansion, v->PlaneClearance)});
  });
}

void RestoreDuplicatePrimitives() { duplicates.clear(); }

}  // namespace kdx
