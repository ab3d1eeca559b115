// print_items.cpp: records as shapes on the sheet.
#include "output/print_items.h"

#include <algorithm>
#include <cmath>

#include "boarddb/connection.h"
#include "boarddb/connection_ends.h"
#include "boarddb/pad.h"
#include "boarddb/settings.h"
#include "common/units.h"
#include "geometry/angles.h"
#include "geometry/stroke_text.h"
#include "output/drill_legend.h"
#include "output/drill_symbols.h"
#include "output/output_layers.h"
#include "output/output_status.h"
#include "output/pad_outlines.h"
#include "output/plot_modes.h"
#include "output/print_shapes.h"
#include "output/special_strings.h"

namespace kdx {

namespace {

// Draws tracks, arcs, fills, strings, pads and vias through the shape functions of the print page.
// SetPrintProcs registers the procedures and sets isComposite, which decides whose plot mode and
// which text expansion apply, so it has to run before the records are walked. Each procedure
// counts its record first, gives up on hidden mode, sets the colour and then draws: outlines or
// thin strokes in draft mode, solid shapes in final mode. Pads and vias share PrintPad, which also
// handles drill drawings and guides.
bool isComposite = false;

void PrintTrackItem(Track* track) {
  // Counting comes before the visibility test, so tracks outside the sheet are counted too.
  CountPrinted(track);
  if (!PrintSegmentVisible(track->X1, track->Y1, track->X2, track->Y2, track->Width)) return;
  const int mode = GetPlotMode(&PlotterSettings::TrackPlotMode, isComposite);
  if (mode == HiddenMode) return;
  SetPrintColour(track->Layer);
  const auto print = mode == DraftMode ? PrintTrackOutline : PrintThickLine;
  print(track->X1, track->Y1, track->X2, track->Y2, track->Width);
}

void PrintArcItem(Arc* arc) {
  CountPrinted(arc);
  // The test takes the full circle out to the outer edge of the stroke, whatever the arc's angles
  // are.
  const Length reach = ToLength(std::int64_t{arc->Radius} + arc->Width / 2);
  const int mode = GetPlotMode(&PlotterSettings::ArcPlotMode, isComposite);
  if (mode == HiddenMode || PrintCircleOutside(arc->X, arc->Y, reach, reach)) return;
  SetPrintColour(arc->Layer);
  const auto print = mode == DraftMode ? PrintArcOutline : PrintThickArc;
  print(arc->X, arc->Y, arc->StartAngle, arc->EndAngle, arc->Radius, arc->Width);
}

void PrintFillItem(Fill* fill) {
  CountPrinted(fill);
  const int mode = GetPlotMode(&PlotterSettings::FillPlotMode, isComposite);
  if (mode == HiddenMode) return;
  SetPrintColour(fill->Layer);
  // PrintFillRect tests visibility itself. Only final mode fills; the other modes that get here
  // draw the outline.
  PrintFillRect(fill->X1, fill->Y1, fill->X2, fill->Y2, mode == FinalMode);
}

void PrintStringItem(TextString* string) {
  CountPrinted(string);
  const int mode = GetPlotMode(&PlotterSettings::StringPlotMode, isComposite);
  if (mode == HiddenMode) return;
  // A composite sheet expands by the string's own layer, a single layer by the one being output.
  const std::string text = isComposite ? ExpandCompositeString(string->Text, string->Layer)
                                       : ExpandOutputString(string->Text, GetCurrentOutputLayer());
  // What stands for a special text may reach farther than its own box.
  if (text == string->Text && !PrintBoxVisible(string->BoxX1, string->BoxY1, string->BoxX2, string->BoxY2)) return;
  SetPrintColour(string->Layer);
  DrawStrokeText(text, string->X, string->Y, string->Height, string->LineWidth, string->Rotation, string->Mirrored,
                 string->Font, [&](Length x1, Length y1, Length x2, Length y2, Length width) {
                   // Draft mode keeps the strokes but draws them with width 0.
                   PrintThickLine(x1, y1, x2, y2, mode == DraftMode ? 0 : width);
                 });
}

// --- Pads

void PrintHole(const Pad& pad) {
  // Limits the diameter: a 30 mil hole is drawn 20 mils across, with a radius of 10.
  constexpr Length largestHole = Mil(20);
  if (!GetPlotterSettings().PrintHoles || pad.HoleSize <= 0) return;
  const Length radius = std::min(pad.HoleSize, largestHole) / 2;
  // The hole is painted in the white of the paper over the pad, so it must come after the pad's
  // shape. The colour stays white until the next SetPrintColour.
  SetPrintColour(-1);
  PrintRound(pad.X, pad.Y, radius, radius, true);
}

void PrintPadShape(const Pad& pad, int layer, bool filled) {
  const Length sizeX = GetPadSizeXOnLayer(&pad, layer), sizeY = GetPadSizeYOnLayer(&pad, layer);
  const int shape = GetPadShapeOnLayer(&pad, layer);
  // A relief is drawn as arcs as wide as the air gap, and returns before the hole is painted.
  if (shape == ReliefShape)
    return ForEachReliefArc(pad, sizeX, [&](Length radius, Real start, Real end) {
      PrintThickArc(pad.X, pad.Y, start, end, radius, pad.ReliefAirGap);
    });
  if (shape == OctagonalShape) {
    PrintOctagon(pad.X, pad.Y, sizeX / 2, sizeY / 2, pad.Rotation, filled);
  } else if (shape == RectangularShape) {
    PrintQuad(GetPadCorners(&pad, layer), filled);
  } else if (std::fmod(pad.Rotation, 90) == 0) {
    // Quarter turns need no slanted line, only an exchange of sizes: 100 by 60 at 90 degrees gets
    // half sizes 30 and 50.
    const bool isUpright = std::fmod(pad.Rotation, 180) == 0;
    PrintRound(pad.X, pad.Y, (isUpright ? sizeX : sizeY) / 2, (isUpright ? sizeY : sizeX) / 2, filled);
  } else {
    // At other angles the pad is a line along its axis, as thick as its smaller size.
    const auto print = filled ? PrintThickLine : PrintTrackOutline;
    print(GetPadAxisX1(layer, &pad), GetPadAxisY1(layer, &pad), GetPadAxisX2(layer, &pad), GetPadAxisY2(layer, &pad),
          std::min(sizeX, sizeY));
  }
  if (filled) PrintHole(pad);
}

// --- Drill drawings and guides

// The figures are eight; further sizes have them with thicker lines, and those from 16 on share the last.
void PrintDrillMark(Length x, Length y, int index) {
  constexpr int figures = 8;
  constexpr Length textWidth = Mil(6), thickWidth = Mil(4);
  const bool isFigure = GetOutputSettings().SymbolKind == 0, isThick = isFigure && index > figures;
  const Length width = !isFigure ? textWidth : isThick ? thickWidth : 0;
  SetPrintColour(DrillDrawingLayer);
  // With figures, size 11 becomes figure 3 with lines of 4 mils, and size 20 becomes figure 8.
  // Other symbol kinds get the index unchanged.
  DrawDrillMark(
      x, y, isThick ? std::min(index - figures, figures) : index, OutputMirror,
      [&](Length x1, Length y1, Length x2, Length y2) { PrintThickLine(x1, y1, x2, y2, width); },
      [&](Length atX, Length atY, Length radius) { PrintThickArc(atX, atY, 0, 360, radius, width); });
}

void PrintGuideCross(Length x, Length y, Length radius) {
  constexpr Length width = Mil(5);
  if (radius <= 0) return;
  PrintThickLine(x - radius, y, x + radius, y, width);
  PrintThickLine(x, y - radius, x, y + radius, width);
}

void PrintPad(const Pad& pad, int mode) {
  if (IsProxyPad(&pad) || mode == HiddenMode) return;
  const int code = isComposite ? 0 : GetCurrentOutputLayer(), layer = GetPadOutputLayer(&pad);
  SetPrintColour(pad.Layer);
  if (IsDrillDrawingCode(code)) {
    // Each pad with a hole that gets here is counted, inside the window or not. The count's result
    // selects the mark, which sets its own colour.
    if (pad.HoleSize > 0) PrintDrillMark(pad.X, pad.Y, CountDrillSize(pad.HoleSize));
    return;
  }
  if (IsDrillGuideCode(code)) return PrintGuideCross(pad.X, pad.Y, pad.HoleSize / 2);
  const Length sizeX = GetPadSizeXOnLayer(&pad, layer), sizeY = GetPadSizeYOnLayer(&pad, layer);
  // The sum of both sizes exceeds half the diagonal, so it covers the pad at any rotation: 160
  // against about 58 for 100 by 60.
  const Length reach = ToLength(std::int64_t{sizeX} + sizeY);
  if (sizeX <= 0 || sizeY <= 0 || PrintCircleOutside(pad.X, pad.Y, reach, reach)) return;
  PrintPadShape(pad, layer, mode == FinalMode);
}

void PrintPadItem(Pad* pad) {
  CountPrinted(pad);
  PrintPad(*pad, GetPlotMode(&PlotterSettings::PadPlotMode, isComposite));
}

void PrintViaItem(Via* via) {
  CountPrinted(via);
  // A via is drawn as a pad made for the output, but follows the via mode.
  PrintPad(MakeOutputPadOfVia(*via), GetPlotMode(&PlotterSettings::ViaPlotMode, isComposite));
}

}  // namespace

void SetPrintProcs(bool composite) {
  isComposite = composite;
  // The procedures go by position, so their order must match the fields they fill.
  SetOutputProcs(
      {PrintArcItem, PrintFillItem, PrintPadItem, PrintStringItem, PrintTrackItem, PrintViaItem, PrintDrillMark});
}

void PrintConnectionItem(Connection* connection) {
  // Connections are not registered with the others; the composite picture calls this directly.
  // Routed or hidden ones, and those without ends, draw nothing.
  if (IsConnectionRouted(connection) || !IsConnectionShown(connection)) return;
  const std::optional<ConnectionEnds> ends = GetConnectionEnds(connection, true);
  if (!ends || !PrintSegmentVisible(ends->EndAX, ends->EndAY, ends->EndBX, ends->EndBY, 0)) return;
  SetPrintColour(ConnectionLayer);
  PrintThickLine(ends->EndAX, ends->EndAY, ends->EndBX, ends->EndBY, Mil(1));
}

}  // namespace kdx
