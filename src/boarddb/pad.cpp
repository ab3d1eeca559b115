// pad.cpp: the accessors of pads, and their geometry on each layer.
#include "boarddb/pad.h"

#include <algorithm>
#include <cmath>

#include "boarddb/copies.h"
#include "common/kept_names.h"
#include "common/strings.h"
#include "geometry/angles.h"

namespace kdx {

namespace {

// Works out how large a pad is and what shape it has on a given layer, from its three stored
// lands, its hole, its mask expansions and its plane connection. LandOnLayer makes that choice,
// and the sizes, shapes, axis ends and corners on a layer are all read from its result; only the
// maximum sizes go another way, through OwnSide. A land of size 0 and round shape stands for a pad
// that does not appear there. Sides stay 64 bits wide until ToLength, so that margins can be added
// first. Plane codes 1 to 12 come in threes for each plane: relief, direct, and one that joins
// nothing.
struct Land {
  std::int64_t X = 0, Y = 0;
  int Shape = RoundShape;
};

// The margin counts on both sides of the centre, hence twice: 60 with a margin of 4 becomes 68. A
// negative margin shrinks the land.
Land Grown(Land land, std::int64_t margin) { return {land.X + 2 * margin, land.Y + 2 * margin, land.Shape}; }
Land TopLand(const Pad* pad) { return {pad->TopSizeX, pad->TopSizeY, pad->TopShape}; }
Land MidLand(const Pad* pad) { return {pad->MidSizeX, pad->MidSizeY, pad->MidShape}; }
Land BottomLand(const Pad* pad) { return {pad->BottomSizeX, pad->BottomSizeY, pad->BottomShape}; }
Land HoleLand(const Pad* pad) { return {pad->HoleSize, pad->HoleSize, RoundShape}; }

// What is kept clear around the pad on a plane. A hole of 30 with a clearance of 20 gives a ring
// of 70. A direct connection needs no ring, so its size is 0; a relief keeps the size and changes
// only the shape. A code that belongs to another plane leaves the plain round ring, and a pad
// without a hole leaves nothing.
Land LandOnPlane(const Pad* pad, int layer) {
  // A pad that lies on the plane layer itself has a ring around its land but keeps its shape.
  if (pad->Layer == layer) return Grown(MidLand(pad), pad->PlaneClearance);
  const int relief = ReliefCodeOfPlane(layer), direct = relief + 1;
  if (pad->HoleSize == 0) return {};
  Land ring = Grown(HoleLand(pad), pad->PlaneClearance);
  if (pad->PlaneConnection == direct || pad->PlaneConnection > 12) ring.X = ring.Y = 0;
  if (pad->PlaneConnection == relief) ring.Shape = ReliefShape;
  return ring;
}

Land LandOnLayer(const Pad* pad, int layer) {
  if (!pad) return {};
  const int own = pad->Layer;
  const bool isOn = own == layer, isThrough = own == MultiLayer;
  if (own == KeepOutLayer && IsSignalLayer(layer)) return MidLand(pad);
  // Planes are settled before the switch, because there the hole and the connection code count and
  // not the copper lands.
  if (IsPlaneLayer(layer)) return LandOnPlane(pad, layer);
  switch (layer) {
    case TopLayer: return isOn || isThrough ? TopLand(pad) : Land();
    case BottomLayer: return isOn || isThrough ? BottomLand(pad) : Land();
    case TopOverlayLayer: return isOn ? TopLand(pad) : Land();
    case BottomOverlayLayer: return isOn ? BottomLand(pad) : Land();
    // Paste leaves out multilayer pads, unlike the solder layers below.
    case TopPasteLayer: return isOn || own == TopLayer ? Grown(TopLand(pad), pad->PasteMaskExpansion) : Land();
    case BottomPasteLayer: return isOn || own == BottomLayer ? Grown(BottomLand(pad), pad->PasteMaskExpansion) : Land();
    case TopSolderLayer:
      return isOn || isThrough || own == TopLayer ? Grown(TopLand(pad), pad->SolderMaskExpansion) : Land();
    case BottomSolderLayer:
      return isOn || isThrough || own == BottomLayer ? Grown(BottomLand(pad), pad->SolderMaskExpansion) : Land();
    case DrillGuideLayer:
    case DrillDrawingLayer: return isOn ? MidLand(pad) : HoleLand(pad);
    default: return isOn || (isThrough && IsSignalLayer(layer)) ? MidLand(pad) : Land();
  }
}

// One side of the land that the pad's own layer selects; of a multilayer pad the largest.
Length OwnSide(const Pad* pad, std::int64_t Land::*side) {
  if (!pad) return 0;
  // Each side is maximised by itself: with 60 by 20 on top and 20 by 60 in the middle, a
  // multilayer pad gives 60 for X and 60 for Y, a size that no single layer has.
  const std::int64_t top = TopLand(pad).*side, mid = MidLand(pad).*side, bottom = BottomLand(pad).*side;
  if (pad->Layer == MultiLayer) return ToLength(std::max({top, mid, bottom}));
  // In this range of layers an odd number is taken for the top side and an even one for the
  // bottom, so the parity of the layer numbers matters here.
  const bool isOuter = pad->Layer >= TopOverlayLayer && pad->Layer <= BottomSolderLayer;
  if (pad->Layer == TopLayer || (isOuter && pad->Layer % 2 == 1)) return ToLength(top);
  if (pad->Layer == BottomLayer || isOuter) return ToLength(bottom);
  return ToLength(mid);
}

struct Axis {
  WorldPoint Start, End;
};

// The ends lie as far from the centre as the half sides differ. A pad of 100 by 40 at 0 degrees
// has halves 50 and 20, so its ends are at X - 30 and X + 30. When Y is longer the direction is
// (sin, -cos), and at 0 degrees Start is the end with the larger Y. Equal sides give the centre
// twice.
Axis AxisOnLayer(const Pad* pad, int layer) {
  if (!pad) return {};
  const Length halfX = GetPadSizeXOnLayer(pad, layer) / 2, halfY = GetPadSizeYOnLayer(pad, layer) / 2;
  const Real excess = std::abs(Real(halfX) - halfY);
  const Real alongX = halfX > halfY ? CosDegrees(pad->Rotation) : SinDegrees(pad->Rotation);
  const Real alongY = halfX > halfY ? SinDegrees(pad->Rotation) : -CosDegrees(pad->Rotation);
  const Real x = alongX * excess, y = alongY * excess;
  return {{ToLength(pad->X - x), ToLength(pad->Y - y)}, {ToLength(pad->X + x), ToLength(pad->Y + y)}};
}

}  // namespace

void SetPadRotation(Pad* pad, Real angle) { SetShapeField(pad, &Pad::Rotation, NormaliseTurn(angle)); }

const std::string& GetPadName(const Pad* pad) { return TextOf(pad ? &pad->Name : nullptr); }

void SetPadName(Pad* pad, std::string_view name) {
  if (pad) pad->Name = CutText(name, padNameLength);
}

Length GetPadSizeXOnLayer(const Pad* pad, int layer) { return ToLength(LandOnLayer(pad, layer).X); }
Length GetPadSizeYOnLayer(const Pad* pad, int layer) { return ToLength(LandOnLayer(pad, layer).Y); }
int GetPadShapeOnLayer(const Pad* pad, int layer) { return LandOnLayer(pad, layer).Shape; }
// On its own layer a multilayer pad answers with its middle land, not with its largest;
// GetPadMaxSizeX is for that.
Length GetPadSizeX(const Pad* pad) { return GetPadSizeXOnLayer(pad, GetPadLayer(pad)); }
Length GetPadSizeY(const Pad* pad) { return GetPadSizeYOnLayer(pad, GetPadLayer(pad)); }
int GetPadShape(const Pad* pad) { return GetPadShapeOnLayer(pad, GetPadLayer(pad)); }

// The hole counts even on a layer where the pad has no land.
Length GetPadExtentXOnLayer(const Pad* pad, int layer) {
  return std::max(GetPadSizeXOnLayer(pad, layer), GetPadHoleSize(pad));
}
Length GetPadExtentYOnLayer(const Pad* pad, int layer) {
  return std::max(GetPadSizeYOnLayer(pad, layer), GetPadHoleSize(pad));
}
Length GetPadMaxSizeX(const Pad* pad) { return std::max(OwnSide(pad, &Land::X), GetPadHoleSize(pad)); }
Length GetPadMaxSizeY(const Pad* pad) { return std::max(OwnSide(pad, &Land::Y), GetPadHoleSize(pad)); }
Length GetPadMinSizeOnLayer(const Pad* pad, int layer) {
  return std::min(GetPadSizeXOnLayer(pad, layer), GetPadSizeYOnLayer(pad, layer));
}

Length GetPadAxisX1(int layer, const Pad* pad) { return AxisOnLayer(pad, layer).Start.X; }
Length GetPadAxisY1(int layer, const Pad* pad) { return AxisOnLayer(pad, layer).Start.Y; }
Length GetPadAxisX2(int layer, const Pad* pad) { return AxisOnLayer(pad, layer).End.X; }
Length GetPadAxisY2(int layer, const Pad* pad) { return AxisOnLayer(pad, layer).End.Y; }

std::array<WorldPoint, 4> GetPadCorners(const Pad* pad, int layer, Length growth) {
  if (!pad) return {};
  const Land land = Grown(LandOnLayer(pad, layer), growth);
  // Halved as reals, so that an odd size loses nothing before the corner is turned and rounded.
  const Real x = land.X / 2.0, y = land.Y / 2.0;
  const Real cosine = CosDegrees(pad->Rotation), sine = SinDegrees(pad->Rotation);
  const auto corner = [&](Real dx, Real dy) {
    return WorldPoint{ToLength(pad->X + cosine * dx - sine * dy), ToLength(pad->Y + sine * dx + cosine * dy)};
  };
  return {corner(-x, -y), corner(-x, y), corner(x, y), corner(x, -y)};
}

// Code 5 gives (5 - 1) / 3 = 1, the second plane; code 6 is a multiple of 3 and joins none.
int PlaneLayerOfCode(int code) {
  return code >= 1 && code <= 12 && code % 3 != 0 ? FirstPlaneLayer + (code - 1) / 3 : 0;
}

int ReliefCodeOfPlane(int layer) { return IsPlaneLayer(layer) ? 3 * (layer - FirstPlaneLayer) + 1 : 0; }

void ForEachReliefArc(const Pad& pad, Length size, FunctionRef<void(Length radius, Real start, Real end)> draw) {
  // The arcs run along the middle of the gap. For a size of 70 mil and a gap of 10 the radius is
  // 40.
  const Length gap = pad.ReliefAirGap, radius = std::max(ToLength((std::int64_t{size} + gap) / 2), Mil(1));
  const Real conductor = std::atan2((Real(gap) + pad.ReliefConductorWidth) / 2, radius);
  // Half the opening at a conductor, brought up to whole degrees. With a gap and a conductor of 10
  // mil at radius 40, the angle is 14.04 and half becomes 15.
  const Real half = std::nearbyint(RadiansToDegrees(conductor) + 0.5);
  const int arcs = pad.ReliefEntries == 2 ? 2 : 4;
  const Real sector = 360.0 / arcs;
  // The openings are centred on 45 degrees and each sector after it. With four arcs and a half of
  // 15 the first runs from 60 to 120 and the last ends at 390, so an end may exceed 360. Nothing
  // is drawn once the openings fill the sectors.
  for (int i = 0; i < arcs && 2 * half < sector; ++i)
    draw(radius, 45 + i * sector + half, 45 + (i + 1) * sector - half);
}

int NormalizePadPlaneCode(int code, int layer) {
  if (code < 1 || code > 12) return code;
  // The last code of the plane's three: 4, 5 and 6 all give 6. Off the multilayer that is the
  // result; on it, 6 turns back into the relief code 4, while 4 and 5 stay.
  const int assigned = (code + 2) / 3 * 3;
  if (layer != MultiLayer) return assigned;
  return code == assigned ? code - 2 : code;
}

void FlipPadSide(Pad* pad) {
  if (!pad) return;
  std::swap(pad->TopShape, pad->BottomShape);
  std::swap(pad->TopSizeX, pad->BottomSizeX);
  std::swap(pad->TopSizeY, pad->BottomSizeY);
  SetPadLayer(pad, FlipLayer(pad->Layer));
}

NetNode* GetProxyPadNode(const Pad* pad) { return IsProxyPad(pad) ? pad->ProxyNode : nullptr; }

// This does not make the pad a proxy: GetProxyPadNode returns null until the top shape is
// ProxyShape.
void SetProxyPadNode(Pad* pad, NetNode* node) {
  if (!pad) return;
  pad->Name.clear();
  pad->ProxyNode = node;
}

// Only place, sizes and layer are set; the round shape and the rest are the defaults of Pad.
Pad MakePadOfVia(const Via& via) {
  Pad pad;
  pad.X = via.X;
  pad.Y = via.Y;
  pad.TopSizeX = pad.TopSizeY = pad.MidSizeX = pad.MidSizeY = pad.BottomSizeX = pad.BottomSizeY = via.Diameter;
  pad.Layer = MultiLayer;
  return pad;
}

// The pad may not be null here, unlike in the accessors above.
bool IsPadSameOnAllLayers(const Pad* pad) {
  return pad->TopShape == pad->MidShape && pad->MidShape == pad->BottomShape && pad->TopSizeX == pad->MidSizeX &&
         pad->MidSizeX == pad->BottomSizeX && pad->TopSizeY == pad->MidSizeY && pad->MidSizeY == pad->BottomSizeY;
}

}  // namespace kdx
