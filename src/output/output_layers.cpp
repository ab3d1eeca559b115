// output_layers.cpp: which records a layer takes, and where they lie on it.
#include "output/output_layers.h"

#include <algorithm>

#include "boarddb/board.h"
#include "boarddb/extents.h"
#include "boarddb/settings.h"
#include "boarddb/track.h"
#include "boarddb/via.h"
#include "boarddb/walks.h"
#include "common/messages.h"
#include "common/progress.h"
#include "common/units.h"
#include "output/plot_lists.h"

namespace kdx {

// Decides which records of the board belong to an output layer and hands them to the procedures
// that the driver has registered. OutputLayer stores its code in the shared state and walks the
// plot lists, and the Output filters judge each record by that code. The composite walks store a
// board layer instead and have filters of their own. Because there is a single state, one output
// has to end before another begins. While they draw, drivers ask GetOutputBoardLayer, OutputX and
// OutputY for the layer and the place.
const std::array<std::string_view, 52> GerberLayerCodes = {
    "ML", "TL", "1",  "2",  "3",  "4",  "5",  "6",  "7",  "8",  "9",  "10", "11", "12", "13", "14", "BL", "TO",
    "BO", "TP", "BP", "TS", "BS", "P1", "P2", "P3", "P4", "G1", "G2", "G3", "G4", "G5", "G6", "G7", "G8", "G9",
    "KO", "M1", "M2", "M3", "M4", "D1", "D2", "D3", "D4", "D5", "D6", "D7", "D8", "D9", "PT", "PB"};

bool OutputMirror = false;
std::function<void(const PrimitiveHeader*)> ShowAtOutput;

namespace {

constexpr int firstMechanicalCode = 37;

// `code` counts for single layers and `compositeLayer` for composite output; `composite` tells
// GetOutputBoardLayer which of them to answer with. The offset and the procedures stay until they
// are set again.
struct State {
  int code = 0;
  bool composite = false;
  int compositeLayer = 0;
  bool isNetPlane = false;  // the composite layer, for some net
  WorldPoint offset;
  OutputProcs procs;
} state;

// True on signal layers alone, so masks, planes and drill layers take unconnected pads whatever
// the setting says.
bool OnlyConnectedCopper(int code) { return IsSignalLayer(code) && !GetOutputSettings().IncludeUnconnectedPads; }

bool IsPadInOutput(const Pad* pad) {
  const int code = state.code, layer = pad->Layer;
  const bool isThrough = layer == MultiLayer;
  // Comes first, so that a pad on the layer itself or on an added mechanical layer passes whether
  // or not it has a hole.
  if (IsLayerInOutput(layer)) return true;
  if (IsSignalLayer(code)) return isThrough;
  // A pad of another layer matters here only for its hole, so one with a hole size of 0 is left
  // out.
  if (ShowsAllHoles(code)) return pad->HoleSize > 0;
  switch (code) {
    case TopSolderLayer:
    case topPadMaster: return isThrough || layer == TopLayer;
    case BottomSolderLayer:
    case bottomPadMaster: return isThrough || layer == BottomLayer;
    // Paste takes the pads of its own side but, unlike the masks above, not those on MultiLayer.
    case TopPasteLayer: return layer == TopLayer;
    case BottomPasteLayer: return layer == BottomLayer;
    default: return false;
  }
}

// Pair 0 goes through the whole board, and pair n joins the signal layers 2n - 1 and 2n. Layers 3
// and 4 both give pair 2, since (3 + 1) / 2 and (4 + 1) / 2 are both 2. The top mask therefore
// takes pair 1 and the bottom mask pair 8. Drill codes count from their first: code 44 draws pair
// 3.
bool IsViaInOutput(const Via* via) {
  const int code = state.code, pair = via->DrillPair;
  if (IsSignalLayer(code)) return pair == 0 || pair == (code + 1) / 2;
  if (IsPlaneLayer(code)) return pair == 0;
  if (code == TopSolderLayer) return pair == 0 || pair == 1;
  if (code == BottomSolderLayer) return pair == 0 || pair == 8;
  if (IsDrillDrawingCode(code)) return pair == code - firstDrillDrawingCode;
  if (IsDrillGuideCode(code)) return pair == code - firstDrillGuideCode;
  return false;
}

template <typename Records, typename Filter>
void OutputAll(const Records& records, Filter filter) {
  for (auto* record : records) {
    // Only this walk ends. The caller goes on to its next one, which ends at once as long as the
    // flag is set.
    if (OperationAborted) return;
    filter(record);
  }
}

template <typename T, typename Filter>
void OutputList(const ListOf<T>& list, Filter filter) {
  // Next is read after the filter returns, so a procedure must not free or unlink the record it is
  // given.
  for (T* record = list; record && !OperationAborted; record = static_cast<T*>(record->Next)) filter(record);
}

template <typename T>
void HandOver(const std::function<void(T*)>& procedure, T* record) {
  // A driver may leave a procedure empty; records of that kind are then passed over.
  if (procedure) procedure(record);
}

void OutputComponentWith(Component* component, auto arcs, auto fills, auto pads, auto strings, auto tracks, auto vias) {
  OutputList(component->Arcs, arcs);
  OutputList(component->Fills, fills);
  OutputList(component->Pads, pads);
  OutputList(component->Strings, strings);
  OutputList(component->Tracks, tracks);
  OutputList(component->Vias, vias);
  // These two hang on the component outside its list of strings. They pass the same filter, so
  // being shown is not enough: their layer must match too.
  if (component->ShowComment && component->Comment) strings(component->Comment);
  if (component->ShowDesignator && component->Designator) strings(component->Designator);
}

// --- Composite filters

bool IsLayerIncluded(int layer) { return IsBoardLayer(layer) && GetPlotterSettings().PrintLayerIncluded[layer]; }
// The component walk offers records of every layer, hence the comparison. The include flag is
// asked as well because CompositeOutputBoardLayer does not check it.
bool IsOnCompositeLayer(const PrimitiveHeader* record) {
  return record->Layer == state.compositeLayer && IsLayerIncluded(record->Layer);
}
void CompositeTrack(Track* track) {
  if (IsOnCompositeLayer(track) && HasLength(*track)) HandOver(state.procs.TrackProc, track);
}
void CompositeFill(Fill* fill) {
  if (IsOnCompositeLayer(fill)) HandOver(state.procs.FillProc, fill);
}
void CompositeArc(Arc* arc) {
  if (IsOnCompositeLayer(arc)) HandOver(state.procs.ArcProc, arc);
}
void CompositeString(TextString* string) {
  if (IsOnCompositeLayer(string)) HandOver(state.procs.StringProc, string);
}
void CompositePad(Pad* pad) {
  // The include flag tested below is that of the pad's own layer, so a through pad on a plane
  // depends on the flag of MultiLayer and not on that of the plane.
  const bool isOnPlane = pad->Layer == MultiLayer && state.isNetPlane;
  if ((pad->Layer == state.compositeLayer || isOnPlane) && IsLayerIncluded(pad->Layer))
    HandOver(state.procs.PadProc, pad);
}
// Asks for no include flag, so the walks that use it check the flags before they start.
void CompositeVia(Via* via) {
  if (IsViaOnPairLayer(via, state.compositeLayer)) HandOver(state.procs.ViaProc, via);
}

// On a plane that no net has, the rings around the holes of pads would only hide the pads.
void SetCompositeLayer(int layer) {
  state.composite = true;
  state.compositeLayer = layer;
  state.isNetPlane = false;
  // The flag is cleared first and then gathered over the nets, so one net on this plane is enough
  // and nothing remains from the layer before.
  if (IsPlaneLayer(layer)) ForEachNet([&](const Net* net) { state.isNetPlane |= net->PlaneLayer == layer; });
}

}  // namespace

bool HasOutput(bool composite) {
  if (!ComputeBoardExtents()) {
    ShowNothingToPlotMessage();
    return false;
  }
  // Composite output goes by the include flags of the plotter settings, so the layers chosen for
  // films do not matter to it.
  return composite || AreLayersChosen();
}

bool AreLayersChosen() {
  // An empty choice falls back to the layers in use, so this fails for an empty choice only when
  // the board uses none either.
  if (!ListPlottedCodes().empty()) return true;
  ShowStopMessage("No Layers Selected. Choose Them in the Output Options");
  return false;
}

OutputLayerSet GetUsedOutputLayers() {
  OutputLayerSet used{};
  SurveyLayerUse();
  // Drill codes are judged by their pair, code 30 by pair 3 for example, because the nine guide
  // codes share one board layer and so do the nine drawing codes.
  for (int code = 1; code <= outputLayerCodes; ++code)
    used[code] = IsDrillGuideCode(code)     ? IsDrillPairUsed(code - firstDrillGuideCode)
                 : IsDrillDrawingCode(code) ? IsDrillPairUsed(code - firstDrillDrawingCode)
                 : code < topPadMaster      ? IsLayerUsed(OutputCodeToLayer(code))
                                            : WasPadFound();
  return used;
}

OutputLayerSet GetPlottedLayers() {
  const OutputLayerSet& chosen = GetOutputSettings().PlotLayers;
  return chosen == OutputLayerSet{} ? GetUsedOutputLayers() : chosen;
}

std::vector<int> ListPlottedCodes() {
  std::vector<int> codes;
  const OutputLayerSet plotted = GetPlottedLayers();
  for (int code = 1; code <= outputLayerCodes; ++code)
    if (plotted[code]) codes.push_back(code);
  return codes;
}

int OutputCodeToLayer(int code) {
  if (code < 1 || code > bottomPadMaster) return 0;
  // Up to the last plane, codes and board layers have the same numbers. The layer marks of pads
  // and vias can therefore be tested with a signal code directly.
  if (code <= LastPlaneLayer) return code;
  if (IsDrillGuideCode(code)) return DrillGuideLayer;
  if (IsDrillDrawingCode(code)) return DrillDrawingLayer;
  if (code == topPadMaster) return TopLayer;
  if (code == bottomPadMaster) return BottomLayer;
  // Code 37 gives the first mechanical layer and code 36 the layer just before it.
  return code - firstMechanicalCode + FirstMechanicalLayer;  // and the keep-out layer before them
}

bool IsAddedMechanicalLayer(int layer) {
  return layer >= FirstMechanicalLayer && layer <= LastMechanicalLayer &&
         GetOutputSettings().IncludeMechWithPlots[layer - FirstMechanicalLayer + 1];
}

int GetCurrentOutputLayer() { return state.code; }

int GetOutputBoardLayer() {
  if (state.composite) return state.compositeLayer;
  const int layer = OutputCodeToLayer(state.code);
  return layer ? layer : int{MultiLayer};
}

int GetPadOutputLayer(const Pad* pad) {
  // A pad on an added mechanical layer keeps the size of its own layer, since the film's layer
  // says nothing about it. Composite output adds no such layers.
  return !state.composite && IsAddedMechanicalLayer(pad->Layer) ? int{pad->Layer} : GetOutputBoardLayer();
}

void SetOutputOffset(Length x, Length y) {
  state.offset = {MilsToUnits(UnitsToWholeMils(x)), MilsToUnits(UnitsToWholeMils(y))};
}

// The origin itself comes out at 0 when the output is not mirrored.
void CountOutputFromOrigin() { state.offset = {-GetOriginX(), -GetOriginY()}; }

bool GetOutputMirror(int code) { return code >= 1 && code <= outputLayerCodes && GetOutputSettings().FlipLayers[code]; }

Length OutputX(Length x) {
  // Mirroring swaps the edges of the board: with a range of 100 to 500, 100 becomes 500 and 150
  // becomes 450. The sum is made in 64 bits, so that it is narrowed only once, in ToLength.
  const std::int64_t placed = OutputMirror ? std::int64_t{GetBoardMinX()} + GetBoardMaxX() - x : x;
  return ToLength(placed + state.offset.X);
}

Length OutputY(Length y) { return ToLength(std::int64_t{y} + state.offset.Y); }

void SetOutputProcs(OutputProcs procs) { state.procs = std::move(procs); }
const OutputProcs& GetOutputProcs() { return state.procs; }

bool IsLayerInOutput(int layer) {
  return layer == OutputCodeToLayer(state.code) || (layer == MultiLayer && IsSignalLayer(state.code)) ||
         IsAddedMechanicalLayer(layer);
}

void OutputTrack(Track* track) {
  // A track without length is not handed over, even on the right layer.
  if (HasLength(*track) && IsLayerInOutput(track->Layer)) HandOver(state.procs.TrackProc, track);
}
void OutputFill(Fill* fill) {
  if (IsLayerInOutput(fill->Layer)) HandOver(state.procs.FillProc, fill);
}
void OutputArc(Arc* arc) {
  if (IsLayerInOutput(arc->Layer)) HandOver(state.procs.ArcProc, arc);
}
void OutputString(TextString* string) {
  if (IsLayerInOutput(string->Layer)) HandOver(state.procs.StringProc, string);
}
void OutputPad(Pad* pad) {
  if (IsPadInOutput(pad)) HandOver(state.procs.PadProc, pad);
}
void OutputVia(Via* via) {
  if (IsViaInOutput(via)) HandOver(state.procs.ViaProc, via);
}
void OutputConnectedPad(Pad* pad) {
  // The marks hold one bit for each layer from bit 0 on, so layer 3 is tested at bit 2. The
  // ordinary filter still decides afterwards.
  if (HasLayerMark(pad->LayerMarks, state.code)) OutputPad(pad);
}
void OutputConnectedVia(Via* via) {
  if (HasLayerMark(via->LayerMarks, state.code)) OutputVia(via);
}

void OutputAllButPads(const LayerPlotLists& lists) {
  OutputAll(lists.Tracks, OutputTrack);
  OutputAll(lists.Fills, OutputFill);
  OutputAll(lists.Strings, OutputString);
  OutputAll(lists.Arcs, OutputArc);
}

// `code` picks the list, but the filters judge by the state, so the current code must have been
// set before.
void OutputLayerLists(int code) {
  const int layer = OutputCodeToLayer(code);
  if (!layer) return;
  OutputAll(PlotLists[layer].Pads, OnlyConnectedCopper(code) ? OutputConnectedPad : OutputPad);
  OutputAllButPads(PlotLists[layer]);
}

void OutputComponent(Component* component) {
  const bool connected = OnlyConnectedCopper(state.code);
  OutputComponentWith(component, OutputArc, OutputFill, connected ? OutputConnectedPad : OutputPad, OutputString,
                      OutputTrack, connected ? OutputConnectedVia : OutputVia);
}

void OutputLayer(int code) {
  // Both are set before the first walk, because the filters and GetOutputBoardLayer read them.
  state.composite = false;
  state.code = code;
  const auto pads = [](int layer) { OutputAll(PlotLists[layer].Pads, OutputPad); };
  const auto vias = [] { OutputAll(PlotVias, OutputVia); };
  // The lists offered here may hold more than the layer takes; the pad and via filters make the
  // choice.
  switch (code) {
    case TopSolderLayer:
      pads(MultiLayer), pads(TopLayer), vias();
      OutputLayerLists(code);
      break;
    case BottomSolderLayer:
      OutputLayerLists(code);
      pads(MultiLayer), pads(BottomLayer), vias();
      break;
    case TopPasteLayer:
    case BottomPasteLayer:
      OutputLayerLists(code);
      pads(code == TopPasteLayer ? TopLayer : BottomLayer);
      break;
    case topPadMaster:
    case bottomPadMaster: pads(MultiLayer), pads(OutputCodeToLayer(code)); break;
    default:
      OutputLayerLists(code);
      if (IsPlaneLayer(code) || IsDrillGuideCode(code) || IsDrillDrawingCode(code)) pads(MultiLayer), vias();
      // Skips the layer whose list has just been output and the mechanical layers that follow at
      // the end, so that their pads are not drawn twice.
      for (int layer = 1; ShowsAllHoles(code) && layer < MultiLayer; ++layer)
        if (layer != OutputCodeToLayer(code) && !IsAddedMechanicalLayer(layer)) pads(layer);
      if (!IsSignalLayer(code)) break;
      if (OnlyConnectedCopper(code)) {
        OutputAll(PlotVias, OutputConnectedVia);
        OutputAll(PlotLists[MultiLayer].Pads, OutputConnectedPad);
      } else {
        vias(), pads(MultiLayer);
      }
      // Tracks, fills, strings and arcs on MultiLayer belong to every signal layer, joined to
      // copper or not.
      OutputAllButPads(PlotLists[MultiLayer]);
  }
  OutputAll(PlotComponents, OutputComponent);
  for (int layer = FirstMechanicalLayer; layer <= LastMechanicalLayer; ++layer) {
    // When the film is that mechanical layer itself, its lists are already out and would be drawn
    // again.
    if (!IsAddedMechanicalLayer(layer) || OutputCodeToLayer(code) == layer) continue;
    pads(layer);
    OutputAllButPads(PlotLists[layer]);
  }
}

// Takes the free records of the layer except vias; those and the components have walks of their
// own.
void CompositeOutputBoardLayer(int layer) {
  SetCompositeLayer(layer);
  if (!IsBoardLayer(layer)) return;
  OutputAll(PlotLists[layer].Pads, CompositePad);
  OutputAll(PlotLists[layer].Tracks, CompositeTrack);
  OutputAll(PlotLists[layer].Fills, CompositeFill);
  OutputAll(PlotLists[layer].Strings, CompositeString);
  OutputAll(PlotLists[layer].Arcs, CompositeArc);
}

void CompositeOutputComponents() {
  state.composite = true;
  // Goes through the components once for each included layer, so that a driver can ask
  // GetOutputBoardLayer which layer a record is drawn for.
  for (int layer = 1; layer <= layerCount; ++layer) {
    if (!IsLayerIncluded(layer)) continue;
    SetCompositeLayer(layer);
    OutputAll(PlotComponents, [](Component* component) {
      OutputComponentWith(component, CompositeArc, CompositeFill, CompositePad, CompositeString, CompositeTrack,
                          CompositeVia);
    });
  }
}

void CompositeOutputVias() {
  state.composite = true;
  // Steps over the layers in pairs, so a via that joins 3 and 4 is drawn once even when both are
  // included; either flag is enough.
  for (int layer = 1; layer <= BottomLayer; layer += 2) {
    if (!IsLayerIncluded(layer) && !IsLayerIncluded(layer + 1)) continue;
    // A pair goes by its odd layer, except the last, 15 and 16, which counts as the bottom layer.
    SetCompositeLayer(layer + 1 == BottomLayer ? int{BottomLayer} : layer);
    OutputAll(PlotVias, CompositeVia);
  }
  if (!IsLayerIncluded(MultiLayer)) return;
  SetCompositeLayer(MultiLayer);
  OutputAll(PlotVias, CompositeVia);
}

}  // namespace kdx
