// paint_lines.cpp: paints tracks, arcs, fills, strings and connections.
#include <algorithm>
#include <cmath>

#include "boarddb/connection.h"
#include "boarddb/extents.h"
#include "boarddb/net.h"
#include "boarddb/settings.h"
#include "common/strings.h"
#include "geometry/distances.h"
#include "output/special_strings.h"
#include "view/paint_parts.h"
#include "view/painter.h"
#include "view/shapes.h"

namespace kdx {
namespace {

// What a pour has made follows the display mode of polygons.
int ModeOf(const Polygon* polygon, int ownMode) { return polygon ? Options->DisplayModePolygons : ownMode; }

// Whether everything that is painted lies in the hole of the arc's ring.
bool SurroundsPaintRect(const Arc* arc, Length margin) {
  // A disc is convex, so four corners inside the hole prove that the whole rectangle lies in it.
  // CurrentBoard must not be null here; PaintArc sees to that by calling MeetsPaintRect first,
  // which fails without a board.
  const WorldBox& paint = CurrentBoard->PaintRect;
  // With radius 100, width 20 and margin 5 the hole reaches to 85, so a corner 90 from the centre
  // makes the answer false. A ring too wide to have a hole gives zero or less, which no distance
  // is below.
  const Real hole = Real(arc->Radius) - arc->Width / 2 - margin;
  const auto inHole = [&](Length x, Length y) { return Distance(x, y, arc->X, arc->Y) < hole; };
  return inHole(paint.X1, paint.Y1) && inHole(paint.X1, paint.Y2) && inHole(paint.X2, paint.Y1) &&
         inHole(paint.X2, paint.Y2);
}

// In pixels. Designators are what people look for on a board.
double LeastTextHeight(const TextString* string) {
  constexpr int readable = 7;
  const bool designator = string->Owner && string->Owner->Designator == string;
  // With a threshold of 12, designators are still written out at 7 and other strings from 12 on;
  // with a threshold of 5 both use 5. The result is then scaled by the pixel ratio.
  const int least = designator ? std::min(Options->TextDraftThreshold, readable) : Options->TextDraftThreshold;
  return least * Canvas::PixelRatio();
}

// The result can differ from the stored text in both cases, by expansion or by the cut at 80, so a
// box that belongs to the record need not fit it. GetShownBox compares the two for that reason.
std::string ShownText(const TextString* string) {
  return Options->ShowSpecialStrings ? ExpandSpecialStringOnScreen(string->Text, string->Layer)
                                     : std::string(CutText(string->Text, 80));
}

}  // namespace

void PaintTrack(const Track* track, int mode) {
  if (!track) return;
  const int displayMode = ModeOf(track->Polygon, Options->DisplayModeTracks);
  if (displayMode == DisplayHidden || !IsLayerVisible(track->Layer)) return;
  // A track without length leaves nothing on the picture, in any mode.
  if (track->X1 == track->X2 && track->Y1 == track->Y2) return;
  // The box runs along the centre line, so half the width has to be added, and for a track in
  // error also the clearance, or its outline would be missed at the edge of the paint rectangle.
  if (!MeetsPaintRect({track->X1, track->Y1, track->X2, track->Y2},
                      std::int64_t(track->Width / 2) + ErrorMargin(track, GetDesignRuleSettings().TrackClearance)))
    return;
  CheckRedrawInterrupt();
  // Must come before PaintMarked: ShowsError and ShowsSelection read the mode that is set here and
  // answer no in highlight mode.
  SetDrawMode(mode);
  // Growth counts on every side, so the width takes it twice: width 10 with a clearance of 8
  // becomes 26. The sum is formed in 64 bits before ToLength turns it back.
  const auto grown = [&](Length growth) { return ToLength(track->Width + 2 * std::int64_t(growth)); };
  PaintMarked(
      track, track->Layer, track->Width, GetDesignRuleSettings().TrackClearance, displayMode,
      [&](Length growth) { DrawTrackLine(track->X1, track->Y1, track->X2, track->Y2, grown(growth)); },
      [&](Length growth) { DrawTrackOutline(track->X1, track->Y1, track->X2, track->Y2, grown(growth)); },
      [&] {
        // In draft, tracks up to the threshold become a line of width 1, and wider ones an outline
        // of their true width.
        if (track->Width <= Options->DraftTrackThreshold)
          DrawTrackLine(track->X1, track->Y1, track->X2, track->Y2, 1);
        else
          DrawTrackOutline(track->X1, track->Y1, track->X2, track->Y2, track->Width);
      });
}

void PaintArc(const Arc* arc, int mode) {
  if (!arc) return;
  const int displayMode = ModeOf(arc->Polygon, Options->DisplayModeArcs);
  if (displayMode == DisplayHidden || !IsLayerVisible(arc->Layer)) return;
  const Length margin = ErrorMargin(arc, GetDesignRuleSettings().ArcClearance);
  // Tests the square around the full circle, whatever the angles of the arc are, so an arc can
  // pass although its drawn part lies elsewhere.
  if (!MeetsPaintRect(arc->X, arc->Y, std::int64_t(arc->Radius) + arc->Width / 2 + margin)) return;
  // A view deep inside a large ring passes the test above although nothing of the ring shows. The
  // order matters, as this call reads CurrentBoard unchecked.
  if (SurroundsPaintRect(arc, margin)) return;
  CheckRedrawInterrupt();
  SetDrawMode(mode);
  // Both arc functions take the same arguments, so the choice between a plain line and a wide arc
  // is left to the caller, together with the width.
  const auto line = [&](auto draw, std::int64_t width) {
    draw(arc->X, arc->Y, arc->StartAngle, arc->EndAngle, arc->Radius, ToLength(width));
  };
  PaintMarked(
      arc, arc->Layer, arc->Width, GetDesignRuleSettings().ArcClearance, displayMode,
      [&](Length growth) { line(DrawArcLine, arc->Width + 2 * std::int64_t(growth)); },
      [&](Length growth) { line(DrawWideArc, arc->Width + 2 * std::int64_t(growth)); },
      [&] {
        const bool thin = arc->Width <= Options->DraftTrackThreshold;
        line(thin ? DrawArcLine : DrawWideArc, thin ? 1 : arc->Width);
      });
}

void PaintFill(const Fill* fill, int mode) {
  if (!fill) return;
  const int displayMode = ModeOf(fill->Polygon, Options->DisplayModeFills);
  // The corners are kept as the record has them. MeetsPaintRect takes them in any order; drawing
  // puts them in order first.
  const WorldBox box{fill->X1, fill->Y1, fill->X2, fill->Y2};
  if (displayMode == DisplayHidden || !IsLayerVisible(fill->Layer)) return;
  if (!MeetsPaintRect(box, ErrorMargin(fill, GetDesignRuleSettings().FillClearance))) return;
  CheckRedrawInterrupt();
  SetDrawMode(mode);
  const auto rect = [&](auto draw, Length growth) {
    const WorldBox grown = GrowBox(NormaliseBox(box), growth);
    draw(grown.X1, grown.Y1, grown.X2, grown.Y2);
  };
  // The shorter side serves as the width by which PaintMarked decides between outline and solid: a
  // fill of 400 by 3 counts as 3 wide. The differences are taken in 64 bits, since the corners can
  // lie far apart.
  const std::int64_t width = std::abs(std::int64_t(fill->X2) - fill->X1);
  const std::int64_t height = std::abs(std::int64_t(fill->Y2) - fill->Y1);
  PaintMarked(
      fill, fill->Layer, ToLength(std::min(width, height)), GetDesignRuleSettings().FillClearance, displayMode,
      [&](Length growth) { rect(DrawWorldRect, growth); }, [&](Length growth) { rect(DrawWorldRectOutline, growth); },
      [&] { rect(DrawWorldRectOutline, 0); });
}

WorldBox GetShownBox(const TextString* string) {
  const std::string text = ShownText(string);
  if (text == string->Text) return GetOwnBox(string);
  // The box is computed on a copy that carries the shown text, so the record keeps its own text
  // and box.
  TextString shown = *string;
  shown.Text = text;
  ComputeStringBox(shown);
  return GetOwnBox(&shown);
}

void PaintString(const TextString* string, int mode) {
  if (!string || Options->DisplayModeStrings == DisplayHidden || !IsLayerVisible(string->Layer)) return;
  const WorldBox box = GetOwnBox(string);
  if (!MeetsPaintRect(GetPaintedBox(string), ErrorMargin(string, GetDesignRuleSettings().TextClearance))) return;
  CheckRedrawInterrupt();
  SetDrawMode(mode);
  SelectLayerColour(string->Layer);
  // Both depend on the draw mode, so they are read after SetDrawMode.
  const bool selected = ShowsSelection(string), error = ShowsError(string);
  const bool withoutMarks = paintedParts == PaintedParts::WithoutMarks;

  // Too low to be read.
  if (WorldToScreenLength(string->Height) < LeastTextHeight(string) &&
      std::remainder(std::nearbyint(string->Rotation), 90) == 0) {
    // Comes into play at quarter turns after rounding: 89.7 becomes 90 and gets a rectangle, while
    // a string at 45 degrees goes on to its strokes however low it is. A selected one is left for
    // the pass of the marks.
    if (selected && withoutMarks) return LeaveMark(string);
    if (selected) SelectLayerColour(SelectionLayer);
    return DrawWorldRectOutline(box.X1, box.Y1, box.X2, box.Y2);
  }

  const std::string text = ShownText(string);
  const auto strokes = [&](auto draw) {
    draw(text, string->X, string->Y, string->Height, string->LineWidth, string->Rotation, string->Mirrored,
         string->Font);
  };
  const bool draft = Options->DisplayModeStrings == DisplayDraft;
  const bool marked = selected || error;
  // A marked string gets its full strokes below the mark even in draft. The pass of the marks
  // skips them, and an unmarked draft string gets thin strokes further down instead.
  if (paintedParts != PaintedParts::Marks && (marked || !draft)) strokes(DrawTextString);
  if (marked && withoutMarks) return LeaveMark(string);
  // Selection goes before error here, whereas PaintMarked lets the error win.
  if (selected) {
    SelectLayerColour(SelectionLayer);
    strokes(DrawTextStringThin);
  } else if (error) {
    SelectLayerColour(ErrorLayer);
    strokes(DrawTextStringThin);
    const WorldBox grown = GrowBox(box, GetDesignRuleSettings().TextClearance);
    DrawWorldRectOutline(grown.X1, grown.Y1, grown.X2, grown.Y2);
  } else if (draft) {
    strokes(DrawTextStringThin);
  }
}

void PaintConnection(const Connection* connection, int mode) {
  if (!IsLayerVisible(ConnectionLayer) || !IsConnectionShown(connection) || IsConnectionRouted(connection)) return;
  const Pad* from = GetConnectionPadA(connection);
  const Pad* to = GetConnectionPadB(connection);
  // A connection lacking either pad is passed over, as it has no two ends to draw between.
  if (!from || !to || !MeetsPaintRect({from->X, from->Y, to->X, to->Y}, ScreenToWorldLength(2))) return;
  CheckRedrawInterrupt();
  SetDrawMode(mode);
  // The net's colour is set past SelectLayerColour, so the remembered layer colour no longer holds
  // and has to be dropped before the next layer is selected.
  SetDrawColour(GetNetColour(GetConnectionNet(connection)));
  ForgetLayerColour();
  DrawTrackOutline(from->X, from->Y, to->X, to->Y, 1);
  for (const Pad* end : {from, to}) {
    const Pixel at = WorldToScreenPoint(end->X, end->Y);
    // Measured in pixels, so the boxes at the ends keep their size at every zoom. The fraction is
    // cut off: a ratio of 1.25 gives 2, a ratio of 1.5 gives 3.
    const int reach = int(2 * Canvas::PixelRatio());
    DrawingCanvas().Box(at.x - reach, at.y - reach, at.x + reach, at.y + reach);
  }
}

}  // namespace kdx
