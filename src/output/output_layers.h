// output_layers.h: what belongs to a film, a plotted or a printed layer, in which order, and where it lies there.
// A driver registers its procedures with SetOutputProcs and prepares the plot lists (plot_lists.h) first.
#pragma once

#include <array>
#include <functional>
#include <string_view>
#include <vector>

#include "boarddb/records.h"
#include "boarddb/settings_blocks.h"

namespace kdx {

// Output layers are named by codes 1..51 (GetPlotLayerName); 0 has no output of its own.
inline constexpr int firstDrillGuideCode = 27, lastDrillGuideCode = 35;  // through holes, then the pairs 1..8
inline constexpr int firstDrillDrawingCode = 41, lastDrillDrawingCode = 49;
inline constexpr int topPadMaster = 50, bottomPadMaster = 51;  // the pads of a side alone
constexpr bool IsDrillGuideCode(int code) { return code >= firstDrillGuideCode && code <= lastDrillGuideCode; }
constexpr bool IsDrillDrawingCode(int code) { return code >= firstDrillDrawingCode && code <= lastDrillDrawingCode; }
// Also those of pads on other layers, since the drill goes through all.
constexpr bool ShowsAllHoles(int code) {
  return IsPlaneLayer(code) || code == firstDrillGuideCode || code == firstDrillDrawingCode;
}

// What stands in the extensions of the films, by output layer.
extern const std::array<std::string_view, 52> GerberLayerCodes;

int OutputCodeToLayer(int code);         // 0 for a code without a board layer
bool IsAddedMechanicalLayer(int layer);  // to every film, as the settings say
using OutputLayerSet = std::array<bool, outputLayerCodes + 1>;
OutputLayerSet GetUsedOutputLayers();  // for which the board has something
// The films, sheets and pages that the settings choose; until somebody has chosen any, all that the board uses.
OutputLayerSet GetPlottedLayers();
std::vector<int> ListPlottedCodes();
// Whether the board has anything to output, on the layers that the settings choose for films, sheets and pages of their
// own. Says what is missing.
bool HasOutput(bool composite);
bool AreLayersChosen();  // or says it

// --- The layer being output

int GetCurrentOutputLayer();
int GetOutputBoardLayer();                 // in composite mode that one; 34 where there is none
int GetPadOutputLayer(const Pad* pad);     // whose size and shape the pad has there
void SetOutputOffset(Length x, Length y);  // brought to whole mils
void CountOutputFromOrigin();              // exactly, as drill files do
bool GetOutputMirror(int code);            // from the settings
extern bool OutputMirror;                  // the drivers set it before they output a layer
Length OutputX(Length x);                  // mirrored within the board's area, then moved
Length OutputY(Length y);

// --- Registration and walks

struct OutputProcs {
  std::function<void(Arc*)> ArcProc;
  std::function<void(Fill*)> FillProc;
  std::function<void(Pad*)> PadProc;
  std::function<void(TextString*)> StringProc;
  std::function<void(Track*)> TrackProc;
  std::function<void(Via*)> ViaProc;
  // Draws the symbol of an entry of the drill table, for legends.
  std::function<void(Length x, Length y, int index)> DrillSymbolProc;
};
void SetOutputProcs(OutputProcs procs);
const OutputProcs& GetOutputProcs();

void OutputLayer(int code);
void OutputLayerLists(int code);
void OutputComponent(Component* component);

// These hand a record to its procedure when it belongs to the layer.
void OutputTrack(Track* track);
void OutputFill(Fill* fill);
void OutputArc(Arc* arc);
void OutputString(TextString* string);
void OutputPad(Pad* pad);
void OutputVia(Via* via);
void OutputConnectedPad(Pad* pad);  // only where it is joined to copper
void OutputConnectedVia(Via* via);
bool IsLayerInOutput(int layer);
constexpr bool HasLayerMark(int marks, int layer) { return marks >> (layer - 1) & 1; }

// --- Composite output: one board layer at a time, as the include flags of the plotter settings say

void CompositeOutputBoardLayer(int layer);
void CompositeOutputComponents();
void CompositeOutputVias();

// --- The picture of the output, on the board's window

// Paints a record at its place on the film or sheet; filled by the view, empty without one.
extern std::function<void(const PrimitiveHeader*)> ShowAtOutput;

}  // namespace kdx
