// pad.h: the accessors of pads, and their geometry on each layer.
#pragma once

#include <string_view>

#include "boarddb/primitive.h"
#include "common/function_ref.h"

namespace kdx {

inline Length GetPadHoleSize(const Pad* pad) { return FieldOf(pad, &Pad::HoleSize); }
inline void SetPadX(Pad* pad, Length value) { SetShapeField(pad, &Pad::X, value); }
inline void SetPadY(Pad* pad, Length value) { SetShapeField(pad, &Pad::Y, value); }
inline int GetPadLayer(const Pad* pad) { return FieldOf(pad, &Pad::Layer); }
inline void SetPadLayer(Pad* pad, int layer) { SetPrimitiveLayer(pad, layer); }
inline int GetPadTopShape(const Pad* pad) { return FieldOf(pad, &Pad::TopShape, RoundShape); }
inline int GetPadPlaneConnection(const Pad* pad) { return FieldOf(pad, &Pad::PlaneConnection); }
inline void SetPadPlaneConnection(Pad* pad, int code) { SetField(pad, &Pad::PlaneConnection, code); }
void SetPadRotation(Pad* pad, Real angle);  // stored in [0, 360)
const std::string& GetPadName(const Pad* pad);
void SetPadName(Pad* pad, std::string_view name);

// Size and shape on a layer: 0 and round where the pad does not appear.
Length GetPadSizeXOnLayer(const Pad* pad, int layer);
Length GetPadSizeYOnLayer(const Pad* pad, int layer);
int GetPadShapeOnLayer(const Pad* pad, int layer);
Length GetPadSizeX(const Pad* pad);  // on its own layer
Length GetPadSizeY(const Pad* pad);
int GetPadShape(const Pad* pad);
Length GetPadExtentXOnLayer(const Pad* pad, int layer);  // at least the hole
Length GetPadExtentYOnLayer(const Pad* pad, int layer);
Length GetPadMaxSizeX(const Pad* pad);  // the largest size on the pad's layer or layers, at least the hole
Length GetPadMaxSizeY(const Pad* pad);
Length GetPadMinSizeOnLayer(const Pad* pad, int layer);  // the smaller of the X and the Y size

// The ends of the centre line of an oblong pad; both are the centre of any other.
Length GetPadAxisX1(int layer, const Pad* pad);
Length GetPadAxisY1(int layer, const Pad* pad);
Length GetPadAxisX2(int layer, const Pad* pad);
Length GetPadAxisY2(int layer, const Pad* pad);

// The air gap around a pad of this size on a plane: the arcs that the conductors leave of it, which may be none.
void ForEachReliefArc(const Pad& pad, Length size, FunctionRef<void(Length radius, Real start, Real end)> draw);

// The corners of its rectangle, larger by `growth` on each side, turned with the pad.
std::array<WorldPoint, 4> GetPadCorners(const Pad* pad, int layer, Length growth = 0);

int PlaneLayerOfCode(int code);    // the plane that a plane connection joins: 23 to 26, or 0 for none
int ReliefCodeOfPlane(int layer);  // 0 for other layers
// The same plane connection in the form that a pad on `layer` can have.
int NormalizePadPlaneCode(int code, int layer);
void FlipPadSide(Pad* pad);  // layer, sizes and shapes as seen from the other side of the board

// A proxy pad stands for the pad of another node at the open end of a partly routed connection.
inline bool IsProxyPad(const Pad* pad) { return GetPadTopShape(pad) == ProxyShape; }
NetNode* GetProxyPadNode(const Pad* pad);  // null for other pads
void SetProxyPadNode(Pad* pad, NetNode* node);

Pad MakePadOfVia(const Via& via);  // round, of its diameter, on all layers

// Whether all copper layers have the same shape of it.
bool IsPadSameOnAllLayers(const Pad* pad);

}  // namespace kdx
