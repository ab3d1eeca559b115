// connected_layers.cpp: looks for copper at each pad and via.
#include "output/connected_layers.h"

#include "boarddb/pad.h"
#include "boarddb/statistics.h"
#include "boarddb/via.h"
#include "boarddb/walks.h"
#include "clearance/record_shapes.h"
#include "clearance/spatial_index.h"
#include "common/progress.h"

namespace kdx {

namespace {

// Works out, as one bit per layer, where pads and vias meet copper. MarkConnectedLayers walks over
// free and owned pads and vias; the two Mark functions set the outer bits themselves and get the
// inner ones from FindCopperAt, which asks the spatial index. Layer 3 has the bit 4.
constexpr int Mark(int layer) { return 1 << (layer - 1); }

// The marks of the inner layers on which copper touches the shape.
int FindCopperAt(const ClearanceShape& shape) {
  if (shape.Layer == TopLayer || shape.Layer == BottomLayer) return 0;
  int marks = 0;
  for (const PrimitiveHeader* hit : QueryIndexWithShape(shape, false)) {
    if (OperationAborted) break;
    // Only tracks, arcs, fills and text join a layer; a pad or via at the same place does not.
    if (hit->Kind == RecordKind::Pad || hit->Kind == RecordKind::Via) continue;
    if (hit->Layer == TopLayer || hit->Layer == BottomLayer || !(IsSignalLayer(hit->Layer) || hit->Layer == MultiLayer))
      continue;
    // Copper on MultiLayer counts for all 16 layers at once.
    const int mark = hit->Layer == MultiLayer ? 0xFFFF : Mark(hit->Layer);
    // The bits are tested first, which saves the exact shape test on layers already found.
    if ((marks & mark) != mark && PrimitiveTouchesShape(hit, shape)) marks |= mark;
  }
  return marks;
}

}  // namespace

void MarkPadLayers(Pad* pad) {
  StepProgress();
  int marks = Mark(TopLayer) | Mark(BottomLayer);
  if (pad->Layer != MultiLayer || IsPadSameOnAllLayers(pad)) {
    marks |= FindCopperAt(BuildPadShape(pad, pad->Layer));
  } else {
    // A pad whose form differs between layers needs a search with its own shape for each inner
    // layer.
    for (int layer = TopLayer + 1; layer < BottomLayer; ++layer) marks |= FindCopperAt(BuildPadShape(pad, layer));
  }
  SetLayerMarks(pad, marks);
}

void MarkViaLayers(Via* via) {
  StepProgress();
  int marks = Mark(GetViaFirstLayer(via)) | Mark(GetViaLastLayer(via));
  // A blind via keeps just the marks of its two end layers.
  if (!IsBlindVia(via)) marks |= FindCopperAt(BuildViaShape(via));
  SetLayerMarks(via, marks);
}

bool MarkConnectedLayers() {
  // Counted first, because the phase takes its number of steps from the statistics.
  CountBoardStatistics();
  const ProgressPhase phase("Checking Internal Pad and Via Connections", boardStatistics.Pads + boardStatistics.Vias);
  ForEachPad(UntilAborted(MarkPadLayers));
  ForEachOwnedPad(UntilAborted(MarkPadLayers));
  ForEachVia(UntilAborted(MarkViaLayers));
  ForEachOwnedVia(UntilAborted(MarkViaLayers));
  return !OperationAborted;
}

}  // namespace kdx
