// record_shapes.cpp: builds the clearance shapes of records and tests them against others.
#include "clearance/record_shapes.h"

#include <cmath>

#include "boarddb/extents.h"
#include "boarddb/pad.h"
#include "boarddb/settings.h"
#include "boarddb/via.h"

namespace kdx {

RuleClearances LoadRuleClearances() {
  const DesignRuleSettings& rules = GetDesignRuleSettings();
  // A clearance of 10 becomes 3, and one of 7 or less becomes 0, so no shape shrinks below its
  // copper. The values below stand in the order of the fields in RuleClearances and must change
  // with it.
  const auto least = [](Length clearance) { return clearance > roundingLoss ? clearance - roundingLoss : 0; };
  return {least(rules.ArcClearance),   least(rules.FillClearance), least(rules.PadClearance),
          least(rules.TrackClearance), least(rules.TextClearance), least(rules.ViaClearance)};
}

Length RuleClearances::Largest() const {
  return std::max({ArcClearance, FillClearance, PadClearance, TrackClearance, TextClearance, ViaClearance});
}

namespace {

// A size of zero or less gives 0, so that a radius made from it cannot turn negative.
Real Half(Length size) { return size > 0 ? size * 0.5 : 0; }

// Sets what the kinds have in common. Points, radii and the box keep their defaults until the
// caller fills them in.
ClearanceShape StartShape(const PrimitiveHeader* primitive, ShapeKind kind, int layer) {
  ClearanceShape shape;
  shape.Kind = kind;
  shape.Layer = static_cast<std::uint8_t>(layer);
  shape.Group = primitive->Tag;
  return shape;
}

void SetPoints(ClearanceShape& shape, Real x1, Real y1, Real x2, Real y2) {
  shape.X1 = x1;
  shape.Y1 = y1;
  shape.X2 = x2;
  shape.Y2 = y2;
}

RealBox Grow(const RealBox& box, Real margin) {
  return {box.X1 - margin, box.Y1 - margin, box.X2 + margin, box.Y2 + margin};
}

// A box of the record as an unrounded or a rounded rectangle.
ClearanceShape BoxShape(const PrimitiveHeader* primitive, const RealBox& corners, Length clearance, bool rounded) {
  ClearanceShape shape =
      StartShape(primitive, rounded ? ShapeKind::RoundedRectangle : ShapeKind::Rectangle, primitive->Layer);
  // The corners are put in order before the box grows, since a margin added to reversed corners
  // would shrink it. With sides at 0 and 100 and a clearance of 8, the rounded shape keeps 0 and
  // 100 and takes R = 8, while the square one gets -8 and 108 and R = 0. Both have the box from -8
  // to 108.
  const RealBox inner = NormaliseBox(corners), outer = Grow(inner, clearance);
  const RealBox& points = rounded ? inner : outer;
  SetPoints(shape, points.X1, points.Y1, points.X2, points.Y2);
  shape.R = rounded ? clearance : 0;
  shape.SetBox(outer);
  return shape;
}

constexpr bool OnEveryLayer(int layer) { return layer == KeepOutLayer || layer == MultiLayer; }
constexpr bool ShareLayer(int a, int b) { return a == b || OnEveryLayer(a) || OnEveryLayer(b); }

}  // namespace

bool IsDrilledElsewhere(const PrimitiveHeader* primitive) {
  return primitive->Kind == RecordKind::Pad && !OnEveryLayer(primitive->Layer) &&
         static_cast<const Pad*>(primitive)->HoleSize > 0;
}

bool LiesOnCopper(const PrimitiveHeader* primitive) {
  return primitive->Kind == RecordKind::Via || IsSignalLayer(primitive->Layer) || OnEveryLayer(primitive->Layer) ||
         IsDrilledElsewhere(primitive);
}

namespace {

// The copper of a pad about its centre: half its sides, and how they are turned.
struct PadFrame {
  Real X, Y, W, H;
  Real Angle;  // 0 for every level and upright pad
  Real Cos = 1, Sin = 0;

  PadFrame(const Pad* pad, int layer)
      : X(pad->X),
        Y(pad->Y),
        W(Half(GetPadExtentXOnLayer(pad, layer))),
        H(Half(GetPadExtentYOnLayer(pad, layer))),
        Angle(pad->Rotation) {
    // Quarter turns are done by swapping the sides, which keeps them free of rounding: a pad of 60
    // by 20 turned by 90 has W = 10 and H = 30. The swap must come before the angle is cleared.
    // Other angles, -90 among them, go through the sine and cosine.
    if (Angle == 90 || Angle == 270) std::swap(W, H);
    if (Angle == 90 || Angle == 180 || Angle == 270 || !std::isfinite(Angle)) Angle = 0;
    if (Angle == 0) return;
    Cos = CosDegrees(Angle);
    Sin = SinDegrees(Angle);
  }
  // Takes a place given along the pad's own sides, from its centre, to its place on the board.
  Point At(Real u, Real v) const { return {X + u * Cos - v * Sin, Y + u * Sin + v * Cos}; }
};

// All within half the shorter side of the pad's middle line. The box reaches `corner` further.
ClearanceShape LongPadShape(const Pad* pad, ShapeKind kind, int layer, const PadFrame& f, Real clearance, Real corner) {
  ClearanceShape shape = StartShape(pad, kind, layer);
  // At most one of the two is above 0. With W = 50 and H = 20 the line runs from -30 to 30 along
  // the pad, and a radius of 20 about it reaches 50 again. For equal sides the line is a single
  // point.
  const Real u = std::max(f.W - f.H, 0.0), v = std::max(f.H - f.W, 0.0);
  const Point a = f.At(-u, -v), b = f.At(u, v);
  SetPoints(shape, a.X, a.Y, b.X, b.Y);
  shape.R = std::min(f.W, f.H) + clearance;
  shape.SetBox(Grow(NormaliseBox(RealBox{a.X, a.Y, b.X, b.Y}), shape.R + corner));
  return shape;
}

ClearanceShape RoundPadShape(const Pad* pad, int layer, const PadFrame& f, Real clearance) {
  if (f.W != f.H) return LongPadShape(pad, ShapeKind::Capsule, layer, f, clearance, 0);
  // CircleShape is not given the record, so the group has to be set afterwards.
  ClearanceShape shape = CircleShape(f.X, f.Y, f.W + clearance, layer);
  shape.Group = pad->Tag;
  return shape;
}

ClearanceShape OctagonalPadShape(const Pad* pad, int layer, const PadFrame& f, Real clearance) {
  // The corners of a regular octagon lie 1 / cos 22.5° = 1.0824 times as far out as the middles of
  // its sides. Level pads turn their sides to the box and need nothing more; a turned one with a
  // half side of 100 needs 8.24.
  const Real corner = f.Angle == 0 ? 0 : std::min(f.W, f.H) * 0.0824;  // one may point that way
  ClearanceShape shape = LongPadShape(pad, ShapeKind::Octagon, layer, f, clearance, corner);
  // Here HalfWidth holds the clearance alone, though R already includes it, and X3 and Y3 hold the
  // cosine and sine of the turn instead of a point.
  shape.HalfWidth = clearance;
  shape.X3 = f.Cos;
  shape.Y3 = f.Sin;
  return shape;
}

ClearanceShape RectangularPadShape(const Pad* pad, int layer, const PadFrame& f, Length clearance) {
  if (f.Angle == 0) {
    ClearanceShape shape = BoxShape(pad, {f.X - f.W, f.Y - f.H, f.X + f.W, f.Y + f.H}, clearance, true);
    // BoxShape takes the layer from the pad, which may be 34 while the shape is asked for on a
    // single layer.
    shape.Layer = static_cast<std::uint8_t>(layer);
    return shape;
  }
  ClearanceShape shape = StartShape(pad, ShapeKind::RotatedRectangle, layer);
  const Real w = f.W + clearance, h = f.H + clearance;
  // The corners follow each other round the rectangle, so neighbours in this order share a side;
  // another order would make the sides cross. They already lie out by the clearance, which R holds
  // besides.
  const Point k1 = f.At(-w, -h), k2 = f.At(-w, h), k3 = f.At(w, h), k4 = f.At(w, -h);
  SetPoints(shape, k1.X, k1.Y, k2.X, k2.Y);
  shape.X3 = k3.X;
  shape.Y3 = k3.Y;
  shape.X4 = k4.X;
  shape.Y4 = k4.Y;
  shape.R = clearance;
  shape.SetBox({std::min({k1.X, k2.X, k3.X, k4.X}), std::min({k1.Y, k2.Y, k3.Y, k4.Y}),
                std::max({k1.X, k2.X, k3.X, k4.X}), std::max({k1.Y, k2.Y, k3.Y, k4.Y})});
  return shape;
}

}  // namespace

// The form is asked for by layer, as one pad may differ between layers. A form that is not listed
// gives a shape of kind None without points or a box.
ClearanceShape BuildPadShape(const Pad* pad, int layer, const RuleClearances& clearances) {
  const Length clearance = clearances.PadClearance;
  switch (GetPadShapeOnLayer(pad, layer)) {
    case RoundShape:
    case ReliefShape:
    case ProxyShape: return RoundPadShape(pad, layer, {pad, layer}, clearance);
    case RectangularShape: return RectangularPadShape(pad, layer, {pad, layer}, clearance);
    case OctagonalShape: return OctagonalPadShape(pad, layer, {pad, layer}, clearance);
    default: return StartShape(pad, ShapeKind::None, layer);
  }
}

ClearanceShape BuildViaShape(const Via* via, const RuleClearances& clearances) {
  // A hole wider than the ring decides the size: a diameter of 20 and a hole of 30 give a radius
  // of 15 before clearance.
  const Real radius = Half(std::max(via->Diameter, via->HoleSize));
  ClearanceShape shape = CircleShape(via->X, via->Y, radius + clearances.ViaClearance, MultiLayer);
  shape.Group = via->Tag;
  return shape;
}

ClearanceShape BuildTrackShape(const Track* track, const RuleClearances& clearances) {
  ClearanceShape shape = StartShape(track, ShapeKind::Capsule, track->Layer);
  SetPoints(shape, track->X1, track->Y1, track->X2, track->Y2);
  shape.R = Half(track->Width) + clearances.TrackClearance;
  shape.SetBox(Grow(NormaliseBox(RealBox{shape.X1, shape.Y1, shape.X2, shape.Y2}), shape.R));
  return shape;
}

ClearanceShape BuildArcShape(const Arc* arc, const RuleClearances& clearances) {
  ClearanceShape shape = StartShape(arc, ShapeKind::ArcBand, arc->Layer);
  // In an arc band the second point holds the start and end angles. The clearance goes into
  // HalfWidth while R stays the radius of the middle line, so the band grows inwards as well as
  // outwards.
  SetPoints(shape, arc->X, arc->Y, arc->StartAngle, arc->EndAngle);
  shape.R = arc->Radius;
  shape.HalfWidth = Half(arc->Width) + clearances.ArcClearance;
  ArcGeometry geometry;
  // The box is worked out from the shape itself, so this has to follow the lines that set its
  // points, R and HalfWidth.
  shape.SetBox(ArcShapeBox(shape, geometry));
  return shape;
}

namespace {

RealBox CornersOf(const Fill* fill) { return {Real(fill->X1), Real(fill->Y1), Real(fill->X2), Real(fill->Y2)}; }

}  // namespace

ClearanceShape BuildFillShapeRounded(const Fill* fill, const RuleClearances& clearances) {
  return BoxShape(fill, CornersOf(fill), clearances.FillClearance, true);
}

ClearanceShape BuildStringShape(const TextString* string, const RuleClearances& clearances) {
  const WorldBox box = GetStringIndexBox(string);
  return BoxShape(string, {Real(box.X1), Real(box.Y1), Real(box.X2), Real(box.Y2)}, clearances.TextClearance, false);
}

LayerSpan GetShapeLayers(const PrimitiveHeader* primitive) {
  if (primitive->Kind == RecordKind::Via) {
    const Via* via = static_cast<const Via*>(primitive);
    if (!IsBlindVia(via)) return {MultiLayer, MultiLayer};
    return {GetViaFirstLayer(via), GetViaLastLayer(via)};
  }
  // Such a pad can have another size or form on each layer, so the span runs over the signal
  // layers one by one instead of naming 34.
  if (primitive->Kind == RecordKind::Pad && primitive->Layer == MultiLayer &&
      !IsPadSameOnAllLayers(static_cast<const Pad*>(primitive)))
    return {TopLayer, BottomLayer};
  return {primitive->Layer, primitive->Layer};
}

ClearanceShape BuildShape(const PrimitiveHeader* primitive, int layer, const RuleClearances& clearances) {
  ClearanceShape shape;
  switch (primitive->Kind) {
    case RecordKind::Pad: return BuildPadShape(static_cast<const Pad*>(primitive), layer, clearances);
    case RecordKind::Via: shape = BuildViaShape(static_cast<const Via*>(primitive), clearances); break;
    case RecordKind::Track: shape = BuildTrackShape(static_cast<const Track*>(primitive), clearances); break;
    case RecordKind::Arc: shape = BuildArcShape(static_cast<const Arc*>(primitive), clearances); break;
    case RecordKind::Fill: shape = BuildFillShapeRounded(static_cast<const Fill*>(primitive), clearances); break;
    case RecordKind::String: shape = BuildStringShape(static_cast<const TextString*>(primitive), clearances); break;
    default: break;
  }
  // The builders put in the record's own layer, or 34 for a via. The layer asked for replaces it,
  // so that a blind via can be visited layer by layer. Pads have returned above with theirs set.
  shape.Layer = static_cast<std::uint8_t>(layer);
  return shape;
}

void ForEachTakenShape(const PrimitiveHeader* primitive, const RuleClearances& clearances,
                       FunctionRef<void(const ClearanceShape&)> visit) {
  const bool drilled = IsDrilledElsewhere(primitive);
  const LayerSpan layers = GetShapeLayers(primitive);
  // A blind via from layer 1 to 3 is visited three times. A drilled pad on one signal layer is
  // visited there with its copper and once more below on layer 34; if its layer is no signal
  // layer, the latter is the only visit.
  for (int layer = layers.First; layer <= layers.Last; ++layer)
    if (!drilled || IsSignalLayer(layer)) visit(BuildShape(primitive, layer, clearances));
  if (drilled) visit(BuildShape(primitive, MultiLayer, clearances));
}

bool PadTouchesShape(const Pad* pad, const ClearanceShape& shape, const RuleClearances& clearances,
                     ClearanceShape* padShape) {
  if (shape.Layer == KeepOutLayer || !ShareLayer(pad->Layer, shape.Layer)) return false;
  LayerSpan layers = GetShapeLayers(pad);
  // Against a shape on one layer, a pad that varies is tested there alone. Against one on layer 34
  // its layers are tried from the top down, and `padShape` gets the first that overlaps; it stays
  // as it was when none does.
  if (layers.First != layers.Last && shape.Layer != MultiLayer) layers = {shape.Layer, shape.Layer};
  for (int layer = layers.First; layer <= layers.Last; ++layer) {
    const ClearanceShape own = BuildPadShape(pad, layer, clearances);
    if (!ShapesOverlap(own, shape)) continue;
    if (padShape) *padShape = own;
    return true;
  }
  return false;
}

bool PrimitiveTouchesShape(const PrimitiveHeader* primitive, const ClearanceShape& shape,
                           const RuleClearances& clearances) {
  switch (primitive->Kind) {
    case RecordKind::Pad: return PadTouchesShape(static_cast<const Pad*>(primitive), shape, clearances);
    case RecordKind::Via: {
      const Via* via = static_cast<const Via*>(primitive);
      // Both ends of the span count: a via from layer 1 to 3 can meet a shape on 3 but not one on
      // 4.
      if (!OnEveryLayer(shape.Layer) && (shape.Layer < GetViaFirstLayer(via) || shape.Layer > GetViaLastLayer(via)))
        return false;
      return ShapesOverlap(BuildViaShape(via, clearances), shape);
    }
    case RecordKind::Track:
    case RecordKind::Arc:
    case RecordKind::Fill:
    case RecordKind::String:
      return ShareLayer(primitive->Layer, shape.Layer) &&
             ShapesOverlap(BuildShape(primitive, primitive->Layer, clearances), shape);
    default: return false;
  }
}

bool PrimitiveBlocksShape(const PrimitiveHeader* primitive, const ClearanceShape& shape,
                          const RuleClearances& clearances) {
  // For a pad on the top layer and a shape on the bottom one the first test fails, as they share
  // no layer. The second builds the pad's shape for layer 34 and finds the hole.
  return PrimitiveTouchesShape(primitive, shape, clearances) ||
         (IsDrilledElsewhere(primitive) && shape.Layer != KeepOutLayer &&
          ShapesOverlap(BuildShape(primitive, MultiLayer, clearances), shape));
}

}  // namespace kdx
