// plot_items.cpp: records as shapes for the pen.
#include "output/plot_items.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <unordered_map>

#include "boarddb/board.h"
#include "boarddb/connection.h"
#include "boarddb/connection_ends.h"
#include "boarddb/pad.h"
#include "boarddb/settings.h"
#include "boarddb/walks.h"
#include "common/units.h"
#include "common/value_scope.h"
#include "geometry/angles.h"
#include "geometry/stroke_text.h"
#include "output/drill_legend.h"
#include "output/drill_symbols.h"
#include "output/output_layers.h"
#include "output/output_status.h"
#include "output/pad_outlines.h"
#include "output/pen_fill.h"
#include "output/plot_modes.h"
#include "output/plotter.h"
#include "output/special_strings.h"

namespace kdx {

// Turns the records of a layer into strokes on the paper, one pen at a time. SetPlotProcs installs
// the procs for the records; each asks first whether its record belongs to the pen that SelectPen
// put in hand, then counts it and draws it through plotTransform. The transform must be set
// beforehand, since it also decides which pen suits a width. Each question is noted in
// pensAskedFor, from which the caller can learn which pens a layer needs. Where holes stay open,
// BuildHoleList has to run before the tracks, because their ends are pulled back from the holes it
// lists.
PlotTransform plotTransform;

namespace {

// Real pens are numbered 1 to 8, which leaves 0 and -1 free for these two meanings.
constexpr int everyPen = 0, noPen = -1, penCount = 8;

// In a composite the layer of a record chooses the pen, otherwise its width does. During a legend,
// PenMatches lets everything through.
bool isComposite = false, isLegend = false;
int CurrentPen = 1;

WorldPoint PlotPoint(Length x, Length y) {
  // Mirrors about the middle of the board, before scale and shift: with a board from 100 to 500, x
  // = 150 becomes 450. The sum is made in double so that it cannot overflow.
  const double placed = OutputMirror ? double(GetBoardMinX()) + GetBoardMaxX() - x : x;
  return {HoldToBoard(placed * plotTransform.PlotXScale + plotTransform.PlotXShift),
          HoldToBoard(y * plotTransform.PlotYScale + plotTransform.PlotYShift)};
}

Length PlotLength(double length) { return HoldToBoard(length * plotTransform.PlotXScale); }

// --- Pens

unsigned pensAskedFor = 0;  // one bit each

bool IsInHand(int pen) {
  // Noted even if the pen is not in hand, as that is what the survey is for. noPen is left out
  // because a shift by -1 is undefined; everyPen sets bit 0.
  if (pen != noPen) pensAskedFor |= 1u << pen;
  return pen == CurrentPen || pen == everyPen;
}

bool PenMatches(const PrimitiveHeader* record, Length width) {
  // For a legend the test stops at once, so its records ask for no pen.
  return isLegend || IsInHand(isComposite ? LayerPen(record->Layer) : BestPenForWidth(width));
}

// The first layer of the via that has a pen. Without one every pen draws it.
int CompositeViaPen(const Via* via) {
  const auto& pens = GetPlotterSettings().PlotLayerPens;
  // Drill pair 1 joins layers 1 and 2, pair 2 layers 3 and 4. The last one is repeated below only
  // to fill an array of three.
  const int first = 2 * via->DrillPair - 1;
  const auto layers =
      via->DrillPair ? std::array{first, first + 1, first + 1} : std::array<int, 3>{MultiLayer, TopLayer, BottomLayer};
  for (const int layer : layers)
    if (pens[layer]) return LayerPen(layer);
  return everyPen;
}

// On a plane that the pad is joined to, the spokes decide.
bool PadPenMatches(const Pad* pad) {
  if (isComposite) return IsInHand(LayerPen(pad->Layer));
  const int code = GetCurrentOutputLayer();
  const bool isRelief =
      pad->Layer == MultiLayer && IsPlaneLayer(code) && pad->PlaneConnection == ReliefCodeOfPlane(code);
  // For a relief the narrow part is the spoke, otherwise the shorter side: a pad of 60 by 100 asks
  // for a pen that suits 60.
  return IsInHand(BestPenForWidth(isRelief ? pad->ReliefConductorWidth : std::min(GetPadSizeX(pad), GetPadSizeY(pad))));
}

// --- Holes

constexpr Length holeTolerance = 5, holeCell = 64;
// Filled by BuildHoleList and searched by HoleAt. Each hole is filed once, under the cell of its
// centre.
std::unordered_multimap<std::int64_t, WorldPoint> holeList;  // by cell

// Column in the upper half, row in the lower. Without the mask a negative row would spread its
// sign over the column.
std::int64_t HoleCell(std::int64_t column, std::int64_t row) { return column << 32 ^ (row & 0xffffffff); }

// --- Records

// Away from a hole at its end, as far as the direction allows to tell.
void PullEnds(Track& track) {
  const std::int64_t alongX = std::int64_t{track.X2} - track.X1, alongY = std::int64_t{track.Y2} - track.Y1;
  const Length pull =
      static_cast<Length>(std::min<std::int64_t>(Mil(10), std::max(std::abs(alongX), std::abs(alongY)) / 2));
  // Only level, upright and 45 degree tracks are shortened, as the same step on both axes keeps
  // their direction. The pull is at most 10 mils and half the length: a track of 12 mils gives 6
  // at each end, so the ends can meet but not pass.
  if (alongX && alongY && std::abs(alongX) != std::abs(alongY)) return;
  const Length x = alongX > 0 ? pull : alongX < 0 ? -pull : 0, y = alongY > 0 ? pull : alongY < 0 ? -pull : 0;
  // Both ends are tested before either is moved.
  const bool first = HoleAt(track.X1, track.Y1), second = HoleAt(track.X2, track.Y2);
  if (first) track.X1 += x, track.Y1 += y;
  if (second) track.X2 -= x, track.Y2 -= y;
}

void PlotTrack(Track* record) {
  const int mode = GetPlotMode(&PlotterSettings::TrackPlotMode, isComposite);
  if (!PenMatches(record, record->Width)) return;
  // Counted before the mode is looked at, so hidden records count too. The other procs keep the
  // same order.
  CountPrinted(record);
  if (mode == HiddenMode) return;
  // A copy, since PullEnds changes the ends and the record on the board must stay as it is.
  Track track = *record;
  PullEnds(track);
  const WorldPoint from = PlotPoint(track.X1, track.Y1), to = PlotPoint(track.X2, track.Y2);
  const auto draw = mode == DraftMode ? DraftTrack : FillTrack;
  draw(from.X, from.Y, to.X, to.Y, PlotLength(track.Width));
  LiftPen();
}

void DrawArcOnPaper(const Arc& arc, int mode) {
  const WorldPoint centre = PlotPoint(arc.X, arc.Y);
  // In a mirror an angle a becomes 180 - a and the direction turns round, so start and end change
  // places to stay counter-clockwise: 0 to 90 becomes 90 to 180. Equal angles stay equal, and so a
  // full circle.
  const Real start = OutputMirror ? 180 - arc.EndAngle : arc.StartAngle;
  const Real end = OutputMirror ? 180 - arc.StartAngle : arc.EndAngle;
  const auto draw = mode == DraftMode ? DraftArc : FillArc;
  draw(centre.X, centre.Y, start, end, PlotLength(arc.Radius), PlotLength(arc.Width));
}

void PlotArc(Arc* arc) {
  const int mode = GetPlotMode(&PlotterSettings::ArcPlotMode, isComposite);
  if (!PenMatches(arc, arc->Width)) return;
  CountPrinted(arc);
  if (mode == HiddenMode) return;
  DrawArcOnPaper(*arc, mode);
  LiftPen();
}

void PlotFill(Fill* fill) {
  const int mode = GetPlotMode(&PlotterSettings::FillPlotMode, isComposite);
  // The corners may come in any order, and their difference may not fit a Length. The shorter side
  // chooses the pen.
  const std::int64_t width = std::abs(std::int64_t{fill->X2} - fill->X1),
                     height = std::abs(std::int64_t{fill->Y2} - fill->Y1);
  if (!PenMatches(fill, ToLength(std::min(width, height)))) return;
  CountPrinted(fill);
  if (mode == HiddenMode) return;
  const WorldPoint a = PlotPoint(fill->X1, fill->Y1), b = PlotPoint(fill->X2, fill->Y2);
  // Each coordinate is halved before adding, so the sum cannot overflow: 100 and 300 give centre
  // 200 and half width 100. The absolute values are needed because mirroring swaps left and right.
  const PenBox box{BoxShape::Rectangle,         a.X / 2 + b.X / 2,           a.Y / 2 + b.Y / 2,
                   std::abs(a.X / 2 - b.X / 2), std::abs(a.Y / 2 - b.Y / 2), 0};
  if (mode == DraftMode)
    DraftBox(box);
  else
    FillBox(box);
  LiftPen();
}

void PlotString(TextString* string) {
  const int mode = GetPlotMode(&PlotterSettings::StringPlotMode, isComposite);
  if (!PenMatches(string, string->LineWidth)) return;
  CountPrinted(string);
  if (mode == HiddenMode) return;
  // A composite holds several layers, so special strings are expanded for the string's own layer
  // and not for the output layer.
  const std::string text = isComposite ? ExpandCompositeString(string->Text, string->Layer)
                                       : ExpandOutputString(string->Text, GetCurrentOutputLayer());
  DrawStrokeText(text, string->X, string->Y, string->Height, string->LineWidth, string->Rotation, string->Mirrored,
                 string->Font, [&](Length x1, Length y1, Length x2, Length y2, Length width) {
                   const WorldPoint from = PlotPoint(x1, y1), to = PlotPoint(x2, y2);
                   // In draft mode width 0 makes each piece of a letter a single stroke.
                   FillTrack(from.X, from.Y, to.X, to.Y, mode == DraftMode ? 0 : PlotLength(width));
                 });
  LiftPen();
}

// --- Pads

void DrillGuideCross(Length x, Length y, Length radius) {
  constexpr Length width = Mil(5);
  const WorldPoint centre = PlotPoint(x, y);
  // A pad without a hole gets no cross.
  if (radius <= 0) return;
  FillTrack(centre.X - radius, centre.Y, centre.X + radius, centre.Y, width);
  FillTrack(centre.X, centre.Y - radius, centre.X, centre.Y + radius, width);
}

// Beyond the eight figures each stands twice, beside itself; those from 16 on share the last.
void DrillSymbol(Length x, Length y, int index) {
  constexpr int figures = 8;
  constexpr Length textWidth = Mil(6), beside = Mil(5);
  // Index 9 is figure 1 drawn twice, 15 is figure 7 twice, and 16 and all above are figure 8
  // twice.
  const bool isFigure = GetOutputSettings().SymbolKind == 0, isDouble = isFigure && index > figures;
  const auto draw = [&](Length offset) {
    DrawDrillMark(
        x + offset, y + offset, isDouble ? std::min(index - figures, figures) : index, OutputMirror,
        [&](Length x1, Length y1, Length x2, Length y2) {
          const WorldPoint from = PlotPoint(x1, y1), to = PlotPoint(x2, y2);
          FillTrack(from.X, from.Y, to.X, to.Y, isFigure ? 0 : textWidth);
        },
        [](Length atX, Length atY, Length radius) {
          const WorldPoint centre = PlotPoint(atX, atY);
          FullCircle(centre.X, centre.Y, PlotLength(radius));
        });
  };
  // The two copies stand 5 mils to either side of the hole along the diagonal; a single figure
  // sits on its centre.
  if (isDouble) draw(-beside);
  draw(isDouble ? beside : 0);
  LiftPen();
}

void DrawPadOnPaper(const Pad& pad, int layer, int mode) {
  constexpr Length largestHole = Mil(20);
  const Length sizeX = GetPadSizeXOnLayer(&pad, layer), sizeY = GetPadSizeYOnLayer(&pad, layer);
  if (sizeX <= 0 || sizeY <= 0) return;
  const int shape = GetPadShapeOnLayer(&pad, layer);
  if (shape == ReliefShape)
    return ForEachReliefArc(pad, sizeX, [&](Length radius, Real start, Real end) {
      Arc arc;
      arc.X = pad.X, arc.Y = pad.Y, arc.Radius = radius, arc.Width = pad.ReliefAirGap;
      arc.StartAngle = start, arc.EndAngle = end;
      DrawArcOnPaper(arc, FinalMode);
    });
  PenBox box;
  box.Shape = shape == RectangularShape ? BoxShape::Rectangle
              : shape == OctagonalShape ? BoxShape::Octagon
                                        : BoxShape::Round;
  const WorldPoint centre = PlotPoint(pad.X, pad.Y);
  box.X = centre.X, box.Y = centre.Y;
  // Divided as real numbers, so an odd size does not lose its half unit before it is scaled.
  box.HalfX = PlotLength(sizeX / 2.0), box.HalfY = PlotLength(sizeY / 2.0);
  // Quarter turns need no rotation: at 90 or 270 the half sizes change places, at 0 or 180 nothing
  // happens. Other angles go to the box, with the sign turned round in a mirror.
  const bool isOblique = std::fmod(pad.Rotation, 90) != 0;
  if (isOblique)
    box.Rotation = OutputMirror ? -pad.Rotation : pad.Rotation;
  else if (std::fmod(pad.Rotation, 180) != 0)
    std::swap(box.HalfX, box.HalfY);
  // At an oblique angle only an octagon keeps its hole open. The opening is at most 20 mils wide:
  // a hole of 40 leaves 20, one of 12 leaves 12.
  const bool isOpen = GetPlotterSettings().PlotHoles && (!isOblique || shape == OctagonalShape);
  if (mode == DraftMode)
    DraftBox(box);
  else
    FillBox(box, isOpen ? PlotLength(std::min(pad.HoleSize, largestHole) / 2.0) : 0);
}

void DrawPad(const Pad& pad, int mode) {
  // A composite is not one output layer, so it passes code 0 and each pad is drawn on its own
  // layer.
  const int code = isComposite ? 0 : GetCurrentOutputLayer();
  if (mode == HiddenMode) return;
  if (IsDrillDrawingCode(code)) {
    // Counting the size also gives the index of its symbol. Pads without a hole leave no mark on a
    // drill drawing.
    if (pad.HoleSize > 0) DrillSymbol(pad.X, pad.Y, CountDrillSize(pad.HoleSize));
  } else if (IsDrillGuideCode(code)) {
    DrillGuideCross(pad.X, pad.Y, pad.HoleSize / 2);
  } else {
    DrawPadOnPaper(pad, isComposite ? int{pad.Layer} : GetPadOutputLayer(&pad), mode);
  }
  LiftPen();
}

void PlotPad(Pad* pad) {
  // The proxy test comes first, so that such a pad does not ask for a pen.
  if (IsProxyPad(pad) || !PadPenMatches(pad)) return;
  CountPrinted(pad);
  DrawPad(*pad, GetPlotMode(&PlotterSettings::PadPlotMode, isComposite));
}

void PlotVia(Via* via) {
  if (!IsInHand(isComposite ? CompositeViaPen(via) : BestPenForWidth(via->Diameter))) return;
  CountPrinted(via);
  // Drawn as a pad made from the via, so holes, drill symbols and guides follow the rules in
  // DrawPad.
  DrawPad(MakeOutputPadOfVia(*via), GetPlotMode(&PlotterSettings::ViaPlotMode, isComposite));
}

}  // namespace

void SetPlotProcs(bool composite) {
  // All procs read this flag, so it must be set anew for each kind of run.
  isComposite = composite;
  SetOutputProcs({PlotArc, PlotFill, PlotPad, PlotString, PlotTrack, PlotVia, DrillSymbol});
}

bool IsPenPresent(int pen) { return GetPlotterSettings().PlotterPens[pen].PenThickness > 0; }

bool AnyPenPresent() {
  for (int pen = 1; pen <= penCount; ++pen)
    if (IsPenPresent(pen)) return true;
  return false;
}

// The thickest that is not too thick, else the thinnest.
int BestPenForWidth(Length width) {
  const PlotterSettings& settings = GetPlotterSettings();
  // Pens are measured on the paper, so the width is scaled before it is compared.
  const Length wanted = ToLength(plotTransform.PlotXScale * width);
  int best = noPen;
  for (int pen = 1; pen <= penCount; ++pen) {
    if (!IsPenPresent(pen)) continue;
    const Length thickness = settings.PlotterPens[pen].PenThickness;
    const Length held = best == noPen ? 0 : settings.PlotterPens[best].PenThickness;
    // With pens 8, 12 and 9 and a wanted width of 10, 8 is taken, 12 is refused and 9 replaces 8.
    // For a wanted width of 5 none is thin enough, and 8 stays as the thinnest. Pens of thickness
    // 0 are skipped; if all are, the result is noPen.
    const bool isBetter = thickness <= wanted ? held > wanted || thickness > held : held > wanted && thickness < held;
    if (best == noPen || isBetter) best = pen;
  }
  return best;
}

int LayerPen(int layer) {
  const int pen = GetPlotterSettings().PlotLayerPens[layer];
  // A setting outside 1 to 8, such as 0, gives noPen, and records of that layer are not drawn in a
  // composite.
  return pen >= 1 && pen <= penCount ? pen : noPen;
}

// Call it before the pass whose pens are to be learnt, or the bits of earlier passes remain.
void StartPenSurvey() { pensAskedFor = 0; }
// A record for every pen counts as a request for each of them.
bool IsPenAskedFor(int pen) { return pensAskedFor & (1u << pen | 1u << everyPen); }

void SelectPen(int pen) {
  const PlotterPen& settings = GetPlotterSettings().PlotterPens[pen];
  // The fills must know the thickness of the new pen before anything is drawn with it.
  SetPenWidth(settings.PenThickness);
  CurrentPen = pen;
  SelectPenCommand(pen);
  SpeedCommand(settings.PenSpeed);
}

void DrawDrillLegendsWith(int pen) {
  SelectPen(pen);
  // Lets the records of the legend through whatever their width, and only until this function
  // returns. The pen was chosen above, so the whole legend is drawn with it.
  const ValueScope legend(isLegend, true);
  DrawDrillLegends();
}

void PlotConnection(Connection* connection) {
  if (IsConnectionRouted(connection) || !IsConnectionShown(connection)) return;
  const std::optional<ConnectionEnds> ends = GetConnectionEnds(connection, true);
  // A connection whose ends cannot be found is left out. No pen is asked for here: the one in hand
  // draws it, 1 mil wide.
  if (!ends) return;
  const WorldPoint from = PlotPoint(ends->EndAX, ends->EndAY);
  const WorldPoint to = PlotPoint(ends->EndBX, ends->EndBY);
  FillTrack(from.X, from.Y, to.X, to.Y, Mil(1));
  LiftPen();
}

void BuildHoleList() {
  holeList.clear();
  // With an empty list HoleAt is false everywhere, so tracks keep their full length when holes are
  // not plotted.
  if (!GetPlotterSettings().PlotHoles) return;
  const auto add = [](const auto* record) {
    // A hole within the tolerance of one already listed is not added, so stacked pads and vias
    // take one entry.
    if (record->HoleSize > 0 && !HoleAt(record->X, record->Y))
      holeList.emplace(HoleCell(record->X / holeCell, record->Y / holeCell), WorldPoint{record->X, record->Y});
  };
  ForEachPad(add);
  ForEachVia(add);
  ForEachOwnedPad(add);
  ForEachOwnedVia(add);
}

bool HoleAt(Length x, Length y) {
  if (holeList.empty()) return false;
  // A point near the edge of a cell looks into the next one too: x = 62 searches columns 57 / 64 =
  // 0 to 67 / 64 = 1, while x = 30 needs only column 0. The division must be the same as in
  // BuildHoleList.
  for (Length column = (x - holeTolerance) / holeCell; column <= (x + holeTolerance) / holeCell; ++column)
    for (Length row = (y - holeTolerance) / holeCell; row <= (y + holeTolerance) / holeCell; ++row) {
      const auto [first, last] = holeList.equal_range(HoleCell(column, row));
      // Sharing a cell is not enough, as it is 64 wide: the centre must lie within 5 units on each
      // axis.
      if (std::any_of(first, last, [&](const auto& hole) {
            return std::abs(hole.second.X - x) <= holeTolerance && std::abs(hole.second.Y - y) <= holeTolerance;
          }))
        return true;
    }
  return false;
}

// After this HoleAt finds nothing until the list is built again.
void FreeHoleList() { holeList.clear(); }

}  // namespace kdx
