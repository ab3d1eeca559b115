// paint_pads.cpp: paints pads: their forms on each layer, holes, plane connections, numbers and net names.
#include <algorithm>
#include <cmath>

#include "boarddb/extents.h"
#include "boarddb/net.h"
#include "boarddb/pad.h"
#include "boarddb/settings.h"
#include "view/paint_parts.h"
#include "view/painter.h"
#include "view/shapes.h"

namespace kdx {
namespace {

// The inner layers are taken to share one form, which is read from this layer on behalf of them
// all.
constexpr int anyMidLayer = 2;

// Compares shape and both sizes. Rotation belongs to the pad as a whole and cannot differ between
// layers.
bool SameForm(const Pad* pad, int layerA, int layerB) {
  return GetPadShapeOnLayer(pad, layerA) == GetPadShapeOnLayer(pad, layerB) &&
         GetPadSizeXOnLayer(pad, layerA) == GetPadSizeXOnLayer(pad, layerB) &&
         GetPadSizeYOnLayer(pad, layerA) == GetPadSizeYOnLayer(pad, layerB);
}

// The two ways to draw the form of a pad.
struct PadPen {
  // The pens let DrawPadForm choose a shape once for both looks. The rectangle takes two corners,
  // whereas the oval and the octagon take a centre and half sizes.
  void (*rect)(Length, Length, Length, Length);
  void (*circle)(Length, Length, Length);
  void (*oval)(Length, Length, Length, Length);
  void (*octagon)(Length, Length, Length, Length, Real);
  void (*polygon)(const WorldCorners&);
  void (*line)(Length, Length, Length, Length, Length);
};
// Filled by position. The rectangle and the oval have the same signature, so exchanging them would
// still compile and draw wrong shapes.
constexpr PadPen solidPen = {DrawWorldRect, DrawWorldCircle,  DrawWorldOval,
                             DrawOctagon,   DrawWorldPolygon, DrawTrackLine};
constexpr PadPen outlinePen = {DrawWorldRectOutline, DrawWorldCircleOutline,  DrawWorldOvalOutline,
                               DrawOctagonOutline,   DrawWorldPolygonOutline, DrawTrackOutline};

// Draws one form in the colour and mode that are already set; the callers see to both. Growth is
// added on each side, and the pen decides between solid and outline except for reliefs, which are
// made of arcs either way.
void DrawPadForm(const Pad* pad, int layer, Length growth, const PadPen& pen) {
  // The layer is mapped first, so that shape, sizes and corners below are all read from the same
  // layer.
  layer = AsShownLayer(layer);
  const Length x = pad->X, y = pad->Y;
  // A size of 60 with a growth of 8 gives a half size of 38. Without any size on the layer, and
  // without growth, the result is zero and nothing is drawn.
  Length halfX = ToLength(GetPadSizeXOnLayer(pad, layer) / 2 + std::int64_t(growth));
  Length halfY = ToLength(GetPadSizeYOnLayer(pad, layer) / 2 + std::int64_t(growth));
  if (halfX <= 0 || halfY <= 0) return;

  const bool upright = std::remainder(pad->Rotation, 90) == 0;
  // At 270 degrees the remainder by 90 is 0 and by 180 is -90, so the pad is both upright and
  // lying; at 180 degrees it is upright only. Lying pads have their half sizes exchanged before an
  // unrotated shape is drawn.
  const bool lying = upright && std::remainder(pad->Rotation, 180) != 0;
  switch (GetPadShapeOnLayer(pad, layer)) {
    case OctagonalShape: return pen.octagon(x, y, halfX, halfY, pad->Rotation);
    case ReliefShape: {
      // The arcs are as wide as the air gap in the final display and of width 1 otherwise.
      const Length width = Options->DisplayModePads == DisplayFinal ? pad->ReliefAirGap : 1;
      return ForEachReliefArc(*pad, ToLength(2 * std::int64_t(halfX)), [=](Length radius, Real start, Real end) {
        DrawArcLine(x, y, start, end, radius, width);
      });
    }
    case RectangularShape:
      if (!upright) return pen.polygon(GetPadCorners(pad, layer, growth));
      if (lying) std::swap(halfX, halfY);
      return pen.rect(ToLength(std::int64_t(x) - halfX), ToLength(std::int64_t(y) - halfY),
                      ToLength(std::int64_t(x) + halfX), ToLength(std::int64_t(y) + halfY));
    case RoundShape:
      // Equal half sizes look the same at every angle, so this case needs no rotation.
      if (halfX == halfY) return pen.circle(x, y, halfX);
      // An oval at a slant is drawn as a thick line along its axis. The line is as wide as the
      // smaller size, and growth goes into that width twice while the ends of the axis stay.
      if (!upright)
        return pen.line(GetPadAxisX1(layer, pad), GetPadAxisY1(layer, pad), GetPadAxisX2(layer, pad),
                        GetPadAxisY2(layer, pad),
                        ToLength(GetPadMinSizeOnLayer(pad, layer) + 2 * std::int64_t(growth)));
      if (lying) std::swap(halfX, halfY);
      return pen.oval(x, y, halfX, halfY);
  }
}

bool IsPadPainted(const Pad* pad, int layer) {
  if (Options->DisplayModePads == DisplayHidden || !pad || IsProxyPad(pad) || !IsLayerVisible(layer)) return false;
  // The corner of a turned square moves out by about 1.41 times the clearance: 14.1 for a
  // clearance of 10. Twice the clearance, here 20, covers that.
  const std::int64_t mark = ErrorMargin(pad, GetDesignRuleSettings().PadClearance);
  return MeetsPaintRect(GetPaintedBox(pad), 2 * mark);  // to the corners of a turned pad
}

// Whether the copper on that layer takes all of the inner form in.
bool HoldsInnerForm(const Pad* pad, int layer) {
  // Neither size may be smaller than the inner one. Then equal shapes hold one another, a
  // rectangle holds whatever the inner shape is, and a round inner form counts as held by any
  // shape.
  const int shape = GetPadShapeOnLayer(pad, layer), inner = GetPadShapeOnLayer(pad, anyMidLayer);
  return IsLayerVisible(layer) && GetPadSizeXOnLayer(pad, layer) >= GetPadSizeXOnLayer(pad, anyMidLayer) &&
         GetPadSizeYOnLayer(pad, layer) >= GetPadSizeYOnLayer(pad, anyMidLayer) &&
         (shape == inner || shape == RectangularShape || inner == RoundShape);
}

// The inner form stands for all layers, unless those that are shown have less copper, or none.
bool ShowsInnerForm(const Pad* pad) {
  if (pad->Layer != MultiLayer || AsShownLayer(MultiLayer) != MultiLayer) return true;
  // With the top layer alone visible and its form smaller than the inner one, the answer is no,
  // and PaintPadBody leaves out an unmarked pad. When no signal layer is visible at all, the inner
  // form is shown.
  return HoldsInnerForm(pad, TopLayer) || HoldsInnerForm(pad, BottomLayer) ||
         AnyLayerVisible(TopLayer + 1, BottomLayer - 1) || !AnyLayerVisible(TopLayer, BottomLayer);
}

}  // namespace

bool IsBodyOnCurrentLayer(const Pad* pad) {
  const int current = GetCurrentLayer();
  return AsShownLayer(MultiLayer) == current || (IsSignalLayer(current) && SameForm(pad, anyMidLayer, current));
}

bool ShowsTopForm(const Pad* pad) {
  // When top and bottom are alike but differ from the inner form, and both layers are visible, the
  // last condition here and its counterpart in ShowsBottomForm pick one: the top form while the
  // top layer is current, the bottom form otherwise.
  return pad->Layer == MultiLayer && IsLayerVisible(TopLayer) && !SameForm(pad, anyMidLayer, TopLayer) &&
         !(GetCurrentLayer() != TopLayer && SameForm(pad, BottomLayer, TopLayer));
}

bool ShowsBottomForm(const Pad* pad) {
  return pad->Layer == MultiLayer && IsLayerVisible(BottomLayer) && !SameForm(pad, anyMidLayer, BottomLayer) &&
         !(GetCurrentLayer() == TopLayer && SameForm(pad, TopLayer, BottomLayer));
}

void PaintPadBody(const Pad* pad, int mode) {
  if (!pad || !IsPadPainted(pad, pad->Layer)) return;
  CheckRedrawInterrupt();
  SetDrawMode(mode);
  // Applies to normal painting of unmarked pads. Erasing and highlighting go on, and so do pads
  // with a mark, which needs a body to sit on. The mode must already be set, as the marks depend
  // on it.
  if (mode == NormalMode && !ShowsError(pad) && !ShowsSelection(pad) && !ShowsInnerForm(pad)) return;
  const int layer = pad->Layer;
  PaintMarked(
      pad, layer, std::min(GetPadSizeX(pad), GetPadSizeY(pad)) / 2, GetDesignRuleSettings().PadClearance,
      Options->DisplayModePads, [&](Length growth) { DrawPadForm(pad, layer, growth, solidPen); },
      [&](Length growth) { DrawPadForm(pad, layer, growth, outlinePen); },
      [&] { DrawPadForm(pad, layer, 0, outlinePen); });
}

void PaintPadOnLayer(const Pad* pad, int layer) {
  if (!IsPadPainted(pad, layer)) return;
  const Net* const net = GetNetOnBoard(pad);
  // On the plane that belongs to the pad's own net, the pad takes the colour of the net instead of
  // that of the layer.
  if (IsPlaneLayer(layer) && GetNetPlaneLayer(net) == layer) {
    SetDrawColour(GetNetColour(net));
    ForgetLayerColour();
  } else {
    SelectLayerColour(layer);
  }
  DrawPadForm(pad, layer, 0, Options->DisplayModePads == DisplayFinal ? solidPen : outlinePen);
}

void PaintPadPlane(const Pad* pad, int mode) {
  if (!IsPlaneLayer(GetCurrentLayer()) || !AnyLayerVisible(FirstPlaneLayer, LastPlaneLayer)) return;
  SetDrawMode(mode);
  PaintPadOnLayer(pad, GetCurrentLayer());
}

void PaintPadHole(const Pad* pad, int mode) {
  // Highlighting leaves the hole out, since a second figure in exclusive-or would undo the disc
  // below it.
  if (mode == HighlightMode || Options->DisplayModePads != DisplayFinal || !IsLayerVisible(PadHoleLayer)) return;
  if (!pad || WorldToScreenLength(pad->HoleSize) <= 5 || !IsPadPainted(pad, pad->Layer)) return;
  CheckRedrawInterrupt();
  SetDrawMode(mode == NormalMode ? CopyMode : mode);  // nothing shines through a hole
  SelectLayerColour(PadHoleLayer);
  DrawWorldCircle(pad->X, pad->Y, pad->HoleSize / 2);
  SetDrawMode(mode);  // that of the parts which follow
}

// Erasing a pad takes its texts away, too: they can reach beyond a round form.
void PaintPadTexts(const Pad* pad, int mode) {
  if (mode == HighlightMode || !pad || !(Options->ShowPadNames || Options->ShowPadNets)) return;
  Length sizeX = GetPadSizeX(pad), sizeY = GetPadSizeY(pad);
  // From here on the sizes are those seen on the screen: a pad of 60 by 20 turned by 90 degrees is
  // 20 wide and 60 high. At a slant they stay as they are.
  if (std::remainder(pad->Rotation, 180) != 0 && std::remainder(pad->Rotation, 90) == 0) std::swap(sizeX, sizeY);
  const double pixel = Canvas::PixelRatio();
  if (WorldToScreenLength(sizeX) <= 20 * pixel || WorldToScreenLength(sizeY) <= 10 * pixel) return;
  if (!IsPadPainted(pad, pad->Layer)) return;
  CheckRedrawInterrupt();
  SetDrawMode(mode);
  // The net above the number, close to the middle.
  const auto box = [&](std::int64_t low, std::int64_t high) {
    return WorldBox{ToLength(pad->X - std::int64_t(sizeX / 2)), ToLength(pad->Y + low),
                    ToLength(pad->X + std::int64_t(sizeX / 2)), ToLength(pad->Y + high)};
  };
  // A line takes at most half the height of the pad and at most 18 pixels: at a ratio of 1, a pad
  // 40 pixels high gets lines of 18, one of 24 gets lines of 12.
  const Length line = std::min(sizeY / 2, ScreenToWorldLength(int(18 * pixel)));
  const Net* const net = Options->ShowPadNets ? GetNetOnBoard(pad) : nullptr;
  const bool number = Options->ShowPadNames && !pad->Name.empty();
  // The net has to be tried first, because its result decides the place of the number: below the
  // middle when the net was drawn, across the middle when it was not.
  const bool netShown = net && DrawPadText(net->Name, number ? box(0, line) : box(-line, line));
  if (number) DrawPadText(pad->Name, netShown ? box(-line, 0) : box(-line, line));
}

void DrawPlaneConnectionMarks(const Pad* pad) {
  const int code = pad->PlaneConnection;
  // Each plane takes three codes in a row. Code 5 gives (5 - 1) / 3 = 1, the second plane, and 5 %
  // 3 = 2, a direct connection; code 12 gives the fourth plane and a remainder of 0, which is no
  // connection. Codes outside 1 to 12 draw nothing.
  if (code < 1 || code > 12) return;
  const int layer = FirstPlaneLayer + (code - 1) / 3;
  if (!IsLayerVisible(layer)) return;
  // With a hole of 30, an air gap of 10 and a clearance of 12 the radius is 20 + 12 = 32.
  const Length radius =
      ToLength((std::int64_t(pad->HoleSize) + pad->ReliefAirGap) / 2 + std::int64_t(pad->PlaneClearance));
  if (!MeetsPaintRect(pad->X, pad->Y, radius)) return;
  if (layer == GetCurrentLayer()) {
    SetDrawColour(GetNetColour(GetNetOnBoard(pad)));
    ForgetLayerColour();
  } else {
    SelectLayerColour(layer);
  }
  // A relief on a pad without a hole falls through to the circle, like a pad that is not
  // connected.
  const bool relief = code % 3 == 1, direct = code % 3 == 2;
  if (direct)
    DrawCrossMark(pad->X, pad->Y, radius);
  else if (relief && pad->HoleSize != 0)
    DrawPlusMark(pad->X, pad->Y, radius);
  else
    DrawWorldCircleOutline(pad->X, pad->Y, radius);
}

bool AppearsOnMask(const Pad* pad, int layer) {
  const bool solder = layer == TopSolderLayer || layer == BottomSolderLayer;
  // Expects one of the four mask layers; anything else would be counted to the bottom side. Pads
  // on all layers appear on the solder masks but not on the paste ones.
  const int side = layer == TopSolderLayer || layer == TopPasteLayer ? TopLayer : BottomLayer;
  return pad->Layer == side || pad->Layer == layer || (solder && pad->Layer == MultiLayer);
}

// Painted from below upwards: the outer forms, the body, the plane or mask shape, then the
// connection marks and the texts. The hole follows the body, which would otherwise cover it.
void PaintPad(const Pad* pad, int mode) {
  if (!pad) return;
  SetDrawMode(mode);
  if (mode != HighlightMode && ShowsTopForm(pad)) PaintPadOnLayer(pad, TopLayer);
  if (mode != HighlightMode && ShowsBottomForm(pad)) PaintPadOnLayer(pad, BottomLayer);
  PaintPadBody(pad, mode);
  PaintPadPlane(pad, mode);
  PaintPadHole(pad, mode);
  const int current = GetCurrentLayer();
  // Relies on the paste and solder layers being numbered without a gap between these two.
  if (current >= TopPasteLayer && current <= BottomSolderLayer) PaintPadOnLayer(pad, current);
  if (mode != HighlightMode) DrawPlaneConnectionMarks(pad);
  PaintPadTexts(pad, mode);
}

}  // namespace kdx
