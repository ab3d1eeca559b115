// photoplot.cpp: files the records of a layer under their apertures, then draws them with one after the other.
#include "output/photoplot.h"

#include <array>
#include <cmath>

#include "boarddb/board.h"
#include "boarddb/pad.h"
#include "boarddb/settings.h"
#include "common/lengths.h"
#include "common/messages.h"
#include "common/progress.h"
#include "common/text_lookups.h"
#include "geometry/stroke_text.h"
#include "output/drill_legend.h"
#include "output/drill_symbols.h"
#include "output/film_strokes.h"
#include "output/gerber_file.h"
#include "output/output_layers.h"
#include "output/special_strings.h"

namespace kdx {

// Draws one output layer in two passes. In the first, the Photoplot procs take the records of the
// layer, look up the place of each in ShapeList and file it under the D-code found there, without
// drawing. In the second, DrawItems goes through the D-codes one by one, so that an aperture is
// chosen once for all it draws. Both passes share itemsOf and textStrokes, which PlotFilmLayer
// clears at its start, and the D-codes in ShapeList must be set before it is called.
// OperationAborted, raised here by a shape without an aperture, ends the run.
GerberStatusSlots gerberStatus;

namespace {

struct Stroke {
  Length x1, y1, x2, y2;
};

// One thing to draw in the second pass. It points to the record and does not copy it, so the
// record must stay in place until the layer is drawn.
struct FilmItem {
  enum Way : std::uint8_t { AsShape, Inside, AsText, AsGuide, AsHole, AsSymbol };
  const PrimitiveHeader* record = nullptr;  // null for texts and symbols of a legend
  Way way = AsShape;
  std::int16_t layer = 0;    // of a text
  // For AsHole and AsSymbol this is an entry of the drill table instead. A hole has -1 until
  // NumberHoles has counted its size.
  int shape = -1;            // in the shape list
  // A range in textStrokes, kept as indices because the vector may move its strokes as it grows.
  int first = 0, count = 0;  // strokes of a text
  WorldPoint at{};           // of a symbol of a legend
};

// The layer being plotted.
std::array<std::vector<FilmItem>, lastDCode + 1> itemsOf;  // by D-code
std::vector<Stroke> textStrokes;

// Codes outside 1 to lastDCode are dropped without a message. Entry 0 of itemsOf therefore stays
// empty, and a drill aperture with code 0 draws nothing.
void File(int dCode, const FilmItem& item) {
  if (dCode > 0 && dCode <= lastDCode) itemsOf[dCode].push_back(item);
}

// Only the first missing shape gets a message: it sets OperationAborted, and later calls return at
// once.
void ReportMissingShape(const ShapeKey& key, const std::string& what) {
  if (OperationAborted) return;
  const auto size = [](Length value) { return FormatLengthIn(value, IsDisplayImperial()); };
  ShowStopMessage("Failed To Match " + GetApertureShapeName(key.Shape) + " Aperture (" + size(key.SizeX) + "," +
                  size(key.SizeY) + ")\nwhile Plotting " + what);
  OperationAborted = true;
}

// The place of the shape in the list; -1 and the end of the run without an aperture for it.
int FindMatched(const ShapeKey& key, auto what) {
  // The shape must be in the list and also have a D-code. The callable what is run only on
  // failure, so no text is built for records that match.
  const int place = FindPlotShape(key);
  if (place >= 0 && ShapeList[place].DCode > 0) return place;
  ReportMissingShape(key, what());
  return -1;
}

void FileShape(const PrimitiveHeader* record, const std::optional<ShapeKey>& key, auto what) {
  // No key or a side of zero means there is nothing to draw. It is passed over and does not end
  // the run as a missing aperture does.
  if (!key || key->SizeX <= 0 || key->SizeY <= 0) return;
  const int place = FindMatched(*key, what);
  if (place < 0) return;
  File(ShapeList[place].DCode, {record, FilmItem::AsShape, 0, place});
  // A shape with two apertures is filed twice, once for each. Which of the two is drawn first
  // depends on the D-codes and not on the order here.
  if (ShapeList[place].SecondDCode > 0) File(ShapeList[place].SecondDCode, {record, FilmItem::Inside, 0, place});
}

auto Called(const char* name) {
  return [name] { return std::string(name); };
}

// Whether the layer shows holes and not copper.
bool FileHole(const PrimitiveHeader* record, Length hole) {
  // True tells the caller that the record is dealt with, also when it has no hole and nothing was
  // filed. False sends it on to be filed as copper.
  const int code = GetCurrentOutputLayer();
  if (!IsDrillDrawingCode(code) && !IsDrillGuideCode(code)) return false;
  if (hole <= 0) return true;
  if (IsDrillGuideCode(code))
    File(drillApertures.GuideDCode, {record, FilmItem::AsGuide});
  else
    File(drillApertures.DrawingDCode, {record, FilmItem::AsHole});
  return true;
}

// --- Drawing

void DrawBox(const FilledBox& box, const PlotShape& shape, bool inside) {
  const Length size = GetCurrentBrush().size;
  // How far the centre of the aperture moves to either side. A box 100 long with a brush of 40
  // gives (100 - 40) / 2 = 30: the stroke is 60 long, and the brush adds 20 at each end. The limit
  // of 0 keeps a brush larger than the box from turning the stroke round.
  const Length alongX = std::max(0, (shape.SizeX - size) / 2), alongY = std::max(0, (shape.SizeY - size) / 2);
  // Comes before the match state, because that describes the main aperture and not the second one.
  if (inside) return FillInside(box);
  switch (shape.MatchState) {
    case OwnAperture: return GerberFlash(box.x, box.y);
    case StrokeAlongY: return GerberSegment(box.x, box.y - alongY, box.x, box.y + alongY);
    case StrokeAlongX: return GerberSegment(box.x - alongX, box.y, box.x + alongX, box.y);
    default: break;
  }
  const ApertureEntry* second = GetApertureByDCode(shape.SecondDCode);
  if (shape.Shape != RoundShape) return FillWithStrokes(box, second ? second->SizeX : 0);
  // A long round shape is one thick stroke between the centres of its round ends. For 100 by 60,
  // middleX is 20 and middleY 0: a stroke 40 long and 60 thick reaches 100. For a circle both are
  // 0.
  const Length middleX = std::max(0, (shape.SizeX - shape.SizeY) / 2);
  const Length middleY = std::max(0, (shape.SizeY - shape.SizeX) / 2);
  DrawThickStroke(box.x - middleX, box.y - middleY, box.x + middleX, box.y + middleY, shape.MinSize);
}

void DrawPad(const Pad* pad, const PlotShape& shape, bool inside) {
  const int layer = GetPadOutputLayer(pad), padShape = GetPadShapeOnLayer(pad, layer);
  const Length sizeX = GetPadSizeXOnLayer(pad, layer), sizeY = GetPadSizeYOnLayer(pad, layer);
  if (padShape == ReliefShape) {
    // A relief is flashed only if the aperture is a relief itself; with another one it is put
    // together from strokes.
    if (shape.MatchState == OwnAperture && shape.Shape == ReliefShape) return GerberFlash(pad->X, pad->Y);
    return DrawThermalRelief(pad, sizeX);
  }
  const bool isOctagon = padShape == OctagonalShape;
  // The box is passed with rotation 0, so the sizes of the shape must already include a quarter
  // turn. Other angles use the pad's own sizes together with its rotation.
  if (std::fmod(pad->Rotation, 90) == 0)
    return DrawBox({pad->X, pad->Y, shape.SizeX, shape.SizeY, 0, isOctagon}, shape, inside);
  if (padShape != RoundShape) return FillWithStrokes({pad->X, pad->Y, sizeX, sizeY, pad->Rotation, isOctagon});
  // A round pad at an oblique angle becomes a stroke between the two ends of its axis.
  DrawThickStroke(GetPadAxisX1(layer, pad), GetPadAxisY1(layer, pad), GetPadAxisX2(layer, pad),
                  GetPadAxisY2(layer, pad), shape.SizeX);
}

void DrawShape(const PrimitiveHeader* record, const PlotShape& shape, bool inside) {
  switch (record->Kind) {
    case RecordKind::Track: {
      const Track* track = static_cast<const Track*>(record);
      // An aperture of its own draws it in one stroke, also when it is a little smaller.
      return DrawThickStroke(track->X1, track->Y1, track->X2, track->Y2,
                             shape.MatchState == OwnAperture ? 0 : track->Width);
    }
    case RecordKind::Arc: {
      const Arc* arc = static_cast<const Arc*>(record);
      return DrawArcWithStrokes(arc->X, arc->Y, arc->Radius, arc->StartAngle, arc->EndAngle,
                                shape.MatchState == OwnAperture ? 0 : arc->Width);
    }
    case RecordKind::Fill: {
      const Fill* fill = static_cast<const Fill*>(record);
      // The sum is made in 64 bits, since two large coordinates could overflow before they are
      // halved.
      const auto middle = [](Length a, Length b) { return ToLength((std::int64_t{a} + b) / 2); };
      return DrawBox({middle(fill->X1, fill->X2), middle(fill->Y1, fill->Y2), shape.SizeX, shape.SizeY}, shape, inside);
    }
    case RecordKind::Via: {
      const Via* via = static_cast<const Via*>(record);
      return DrawBox({via->X, via->Y, shape.SizeX, shape.SizeY}, shape, inside);
    }
    case RecordKind::Pad: return DrawPad(static_cast<const Pad*>(record), shape, inside);
    default: return;
  }
}

void DrawText(const FilmItem& item) {
  const PlotShape& shape = ShapeList[item.shape];
  // A text item has no record to show in DrawItem, so each stroke is shown as a track made up for
  // the purpose.
  Track shown;
  shown.Layer = item.layer;
  shown.Width = shape.SizeX;
  for (int i = item.first; i < item.first + item.count; ++i) {
    const Stroke& stroke = textStrokes[i];
    shown.X1 = stroke.x1, shown.Y1 = stroke.y1, shown.X2 = stroke.x2, shown.Y2 = stroke.y2;
    if (ShowAtOutput) ShowAtOutput(&shown);
    DrawThickStroke(stroke.x1, stroke.y1, stroke.x2, stroke.y2, shape.MatchState == OwnAperture ? 0 : shape.SizeX);
  }
}

void DrawGuide(const PrimitiveHeader* record) {
  const bool isPad = record->Kind == RecordKind::Pad;
  const WorldPoint at = isPad ? WorldPoint{static_cast<const Pad*>(record)->X, static_cast<const Pad*>(record)->Y}
                              : WorldPoint{static_cast<const Via*>(record)->X, static_cast<const Via*>(record)->Y};
  if (drillApertures.GuideHasHole) return GerberFlash(at.X, at.Y);
  // Without an aperture that has a hole, the guide is a cross of two strokes. For a via the arm is
  // 10 mils, so the cross is 20 mils wide; for a pad it spans DrillGuideSize.
  const Length arm = isPad ? GetOutputSettings().DrillGuideSize / 2 : 10 * unitsPerMil;
  GerberSegment(at.X - arm, at.Y, at.X + arm, at.Y);
  GerberSegment(at.X, at.Y - arm, at.X, at.Y + arm);
}

void DrawItem(const FilmItem& item) {
  switch (item.way) {
    case FilmItem::AsText: DrawText(item); break;
    case FilmItem::AsGuide: DrawGuide(item.record); break;
    case FilmItem::AsHole:
    case FilmItem::AsSymbol: DrawDrillSymbol(item.at.X, item.at.Y, item.shape); break;
    default: DrawShape(item.record, ShapeList[item.shape], item.way == FilmItem::Inside);
  }
  // The same record is also filed as AsShape and counted there; going on would count and show it
  // twice.
  if (item.way == FilmItem::Inside) return;
  const RecordKind kind = item.way == FilmItem::AsText ? RecordKind::String
                          : item.record                ? item.record->Kind
                                                       : RecordKind::AnyPrimitive;
  if (gerberStatus.Count) gerberStatus.Count(kind);
  if (ShowAtOutput && item.record) ShowAtOutput(item.record);
}

void DrawItems(int dCode) {
  // An empty list leaves the current D-code alone, so apertures without work are not selected.
  if (itemsOf[dCode].empty()) return;
  CurrentDCode = dCode;
  if (gerberStatus.DCode) gerberStatus.DCode(dCode);
  for (const FilmItem& item : itemsOf[dCode]) {
    PumpMessages();
    // Checked after the messages are handled, so that a stop which arrives with them takes effect
    // before the next item.
    if (OperationAborted) return;
    DrawItem(item);
  }
}

// The holes get their symbols by size, and the legends list them.
void NumberHoles() {
  ClearDrillSizeTable();
  for (FilmItem& item : itemsOf[drillApertures.DrawingDCode]) {
    // Tracks and texts of the layer may share this aperture. Their shape is a place in ShapeList
    // and must not be overwritten.
    if (item.way != FilmItem::AsHole) continue;
    const Pad* pad = item.record->Kind == RecordKind::Pad ? static_cast<const Pad*>(item.record) : nullptr;
    // Only PhotoplotPad and PhotoplotVia file holes, so what is not a pad here is a via.
    const Via* via = pad ? nullptr : static_cast<const Via*>(item.record);
    item.at = pad ? WorldPoint{pad->X, pad->Y} : WorldPoint{via->X, via->Y};
    item.shape = CountDrillSize(pad ? pad->HoleSize : via->HoleSize);
  }
  // Must follow the loop: the legends need the finished counts, and their symbols are pushed onto
  // the very list that the loop walks through.
  DrawDrillLegends();
}

}  // namespace

void PhotoplotTrack(Track* track) { FileShape(track, RoundStroke(track->Width), Called("Track")); }
void PhotoplotArc(Arc* arc) { FileShape(arc, RoundStroke(arc->Width), Called("Arc")); }
void PhotoplotFill(Fill* fill) { FileShape(fill, GetFillShape(fill), Called("Fill")); }

void PhotoplotString(TextString* string) {
  const Length width = GetStringPenWidth(string);
  if (width <= 0) return;
  // Looked up before the text is taken apart, so a string without an aperture leaves no strokes
  // behind.
  const int shape = FindMatched(RoundStroke(width), Called("String"));
  if (shape < 0) return;
  const int first = static_cast<int>(textStrokes.size());
  // The text is expanded now, while the output layer is the current one, and only its strokes are
  // kept.
  DrawStrokeText(ExpandOutputString(string->Text, GetCurrentOutputLayer()), string->X, string->Y, string->Height,
                 string->LineWidth, string->Rotation, string->Mirrored, string->Font,
                 [](Length x1, Length y1, Length x2, Length y2, Length) {
                   // The width of the single stroke is dropped, as the whole string is drawn with
                   // the shape found above.
                   textStrokes.push_back({x1, y1, x2, y2});
                 });
  const int count = static_cast<int>(textStrokes.size()) - first;
  // A text that gives no strokes is not filed and so not counted.
  if (count) File(ShapeList[shape].DCode, {nullptr, FilmItem::AsText, string->Layer, shape, first, count});
}

void PhotoplotPad(Pad* pad) {
  if (IsProxyPad(pad)) return;
  const int layer = GetPadOutputLayer(pad);
  const bool isShown = layer != GetOutputBoardLayer() && pad->HoleSize <= 0;  // of a layer that is on all films
  // On a drill layer, a pad without a hole gets this far as copper only if isShown holds;
  // otherwise FileHole takes it and files nothing.
  if (!isShown && FileHole(pad, pad->HoleSize)) return;
  FileShape(pad, GetPadPlotShape(pad, layer), [&]() -> std::string {
    if (GetPadShapeOnLayer(pad, layer) == ReliefShape) return "Relief";
    const auto text = [](Length value) { return FormatLengthIn(value, IsDisplayImperial()); };
    return "Pad at " + text(pad->X) + "," + text(pad->Y);
  });
}

void PhotoplotVia(Via* via) {
  if (FileHole(via, via->HoleSize)) return;
  const int layer = GetOutputBoardLayer();
  FileShape(via, GetViaPlotShape(via, layer), Called(IsPlaneLayer(layer) ? "Via Power Plane Clearance" : "Via"));
}

void DrawDrillSymbol(Length x, Length y, int index) {
  // Draws at once with the current aperture, so it may run only in the second pass. While the
  // layer is collected, the proc set in PlotFilmLayer files symbols instead.
  DrawDrillMark(x, y, index, OutputMirror, GerberSegment, [](Length centreX, Length centreY, Length radius) {
    DrawArcWithStrokes(centreX, centreY, radius, 0, 360, 0);
  });
}

bool PlotFilmLayer(int code) {
  // The lists are not emptied after a run, so they still hold the items of the layer before.
  for (std::vector<FilmItem>& items : itemsOf) items.clear();
  textStrokes.clear();
  if (gerberStatus.LayerName) gerberStatus.LayerName(GetPlotLayerName(code));
  if (gerberStatus.ResetCounters) gerberStatus.ResetCounters();
  SetOutputProcs({PhotoplotArc, PhotoplotFill, PhotoplotPad, PhotoplotString, PhotoplotTrack, PhotoplotVia,
                  [](Length x, Length y, int index) {
                    File(drillApertures.DrawingDCode, {nullptr, FilmItem::AsSymbol, 0, index, 0, 0, {x, y}});
                  }});
  OutputMirror = GetOutputMirror(code);
  OutputLayer(code);
  const int drawingDCode = IsDrillDrawingCode(code) ? drillApertures.DrawingDCode : 0;
  // Between the two passes: the holes must be filed already, and their symbols must be known
  // before DrawItems reads them.
  if (IsDrillDrawingCode(code)) NumberHoles();
  if (drawingDCode) DrawItems(drawingDCode);
  // The aperture of the drill drawing has had its turn and is left out here, or its items would be
  // drawn twice. On other layers drawingDCode is 0 and nothing is skipped.
  for (int dCode = firstDCode; dCode <= lastDCode && !OperationAborted; ++dCode)
    if (dCode != drawingDCode) DrawItems(dCode);
  return !OperationAborted;
}

}  // namespace kdx
