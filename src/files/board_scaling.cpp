// board_scaling.cpp: the lengths of every kind of record, multiplied.
#include "files/board_scaling.h"

#include "boarddb/arc.h"
#include "boarddb/lists.h"
#include "boarddb/pad.h"
#include "boarddb/walks.h"

namespace kdx {
namespace {

class Scaler {
 public:
  explicit Scaler(double factor) : factor_(factor) {}

  void operator()(Track* track) const {
    Scale(track->X1, track->Y1, track->X2, track->Y2, track->Width);
    ShapeChanged(track);
  }
  void operator()(Via* via) const {
    Scale(via->X, via->Y, via->Diameter, via->HoleSize, via->SolderMaskExpansion, via->PlaneClearance);
    ShapeChanged(via);
  }
  void operator()(Pad* pad) const {
    Scale(pad->X, pad->Y);
    if (!IsProxyPad(pad))
      Scale(pad->TopSizeX, pad->TopSizeY, pad->MidSizeX, pad->MidSizeY, pad->BottomSizeX, pad->BottomSizeY,
            pad->HoleSize, pad->SolderMaskExpansion, pad->PasteMaskExpansion, pad->PlaneClearance,
            pad->ReliefConductorWidth, pad->ReliefAirGap);
    ShapeChanged(pad);
  }
  void operator()(Arc* arc) const {
    Scale(arc->X, arc->Y, arc->Width, arc->Radius);
    NormalizeArcAngles(arc);  // the end points follow
    ShapeChanged(arc);
  }
  void operator()(Fill* fill) const {
    Scale(fill->X1, fill->Y1, fill->X2, fill->Y2);
    ShapeChanged(fill);
  }
  void operator()(TextString* string) const {
    if (!string) return;
    Scale(string->X, string->Y, string->BoxX1, string->BoxY1, string->BoxX2, string->BoxY2, string->Height,
          string->LineWidth);
    ShapeChanged(string);
  }
  void operator()(Component* component) const {
    Scale(component->X, component->Y, component->BoxX1, component->BoxY1, component->BoxX2, component->BoxY2);
    (*this)(component->Designator);
    (*this)(component->Comment);
    ForEachComponentPrimitive(component, *this, *this, *this, *this, *this, *this);
    ShapeChanged(component);
  }
  void operator()(Net* net) const { Scale(net->TrackWidth, net->ViaSize); }
  void operator()(Polygon* polygon) const {
    Scale(polygon->BoxX1, polygon->BoxY1, polygon->BoxX2, polygon->BoxY2, polygon->TrackWidth, polygon->Grid);
    for (int i = 0; i <= polygon->LastVertex; ++i) {
      Scale(polygon->Vertices[i].X, polygon->Vertices[i].Y);
      if (polygon->CornerArcs[i]) (*this)(polygon->CornerArcs[i]);
    }
    ShapeChanged(polygon);
  }

 private:
  template <typename... Lengths>
  void Scale(Lengths&... lengths) const {
    ((lengths = HoldToBoard(factor_ * lengths)), ...);
  }

  double factor_;
};

}  // namespace

void ScaleBoard(double factor) {
  const Scaler scale(factor);
  ForEachTrack(scale);
  ForEachVia(scale);
  ForEachPad(scale);
  ForEachArc(scale);
  ForEachFill(scale);
  ForEachString(scale);
  ForEachComponent(scale);
  ForEachNet(scale);
  ForEachPolygon(scale);
  RebucketTracksAndVias();
}

}  // namespace kdx
