// board_scaling.cpp: the lengths of every kind of record, multiplied.
#include "files/board_scaling.h"

#include <utility>

#include "boarddb/fields.h"
#include "boarddb/lists.h"
#include "boarddb/pad.h"
#include "boarddb/walks.h"

namespace kdx {
namespace {

class Scaler {
 public:
  explicit Scaler(double factor) : factor_(factor) {}

  template <typename T>
  void operator()(T* record) const {
    if (!record) return;
    ForEachField<T>([&](auto field) {
      if constexpr (field.isLength)
        if (!field.isSize || !IsProxy(record)) Scale(field(*record));
    });
    FollowLengths(record);
  }

 private:
  void Scale(Length& length) const { length = HoldToBoard(factor_ * length); }

  static bool IsProxy(const Record* record) {
    return record->Kind == RecordKind::Pad && IsProxyPad(static_cast<const Pad*>(record));
  }

  void FollowLengths(Net*) const {}
  void FollowLengths(PrimitiveHeader* primitive) const { ShapeChanged(primitive); }
  void FollowLengths(Arc* arc) const { NormalizeArcAngles(arc); }
  void FollowLengths(Component* component) const {
    (*this)(component->Designator);
    (*this)(component->Comment);
    ForEachComponentPrimitive(component, *this, *this, *this, *this, *this, *this);
    ShapeChanged(component);
  }
  void FollowLengths(Polygon* polygon) const {
    for (int i = 0; i <= polygon->LastVertex; ++i) {
      Scale(polygon->Vertices[i].X);
      Scale(polygon->Vertices[i].Y);
      (*this)(std::as_const(*polygon).CornerArcs[i]);
    }
    ShapeChanged(polygon);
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
