// whole_millimetres.cpp: completes the lengths of every kind of record that a text file has cut.
#include "files/whole_millimetres.h"

#include <cmath>
#include <utility>

#include "boarddb/board.h"
#include "boarddb/fields.h"
#include "boarddb/lists.h"
#include "boarddb/walks.h"
#include "common/lengths.h"

namespace kdx {
namespace {

// The whole micrometre, counted from `origin`, of which `cut` is what a text file keeps; else `cut`.
Length WholeMicrometre(Length cut, Length origin) {
  // Less than a step was lost, towards 0.
  const double middle = double(cut) - origin + (cut < 0 ? -textFileStep : textFileStep) / 2;
  // The file cut towards the absolute 0, but whole micrometres count from the origin, so the
  // origin is taken off before rounding and added again after it. Rounding from the middle of the
  // lost step keeps the error to half a step either way.
  const Length whole = HoldToBoard(origin + MmToRealUnits(std::nearbyint(RealUnitsToMm(middle) * 1000) / 1000));
  const Length more = cut < 0 ? cut - whole : whole - cut;
  // Cutting can only have brought the length nearer to 0, by less than a step. Were the step 10, a
  // cut of 1000 would accept 1004, but not 996 or 1012. A length that is whole already gives 0 and
  // stays, so a second pass changes nothing.
  return more > 0 && more < textFileStep ? whole : cut;
}

class Restorer {
 public:
  template <typename T>
  void operator()(T* record) const {
    // Lets FollowLengths pass on designators, comments and corner arcs without asking whether they
    // exist.
    if (!record) return;
    ForEachField<T>([&](auto field) {
      constexpr FieldRole role = decltype(field)::role;
      // Leans on the order of FieldRole: a role put before OutlineY would be treated as a length
      // here.
      if constexpr (role <= FieldRole::OutlineY || field.isSize) Restore(field(*record), role);
    });
    FollowLengths(record);
  }

 private:
  void Restore(Length& length, FieldRole role) const {
    const bool isX = role == FieldRole::X || role == FieldRole::OutlineX;
    const bool isY = role == FieldRole::Y || role == FieldRole::OutlineY;
    length = WholeMicrometre(length, isX ? originX_ : isY ? originY_ : 0);
  }

  void FollowLengths(Net*) const {}
  void FollowLengths(PrimitiveHeader* primitive) const { ShapeChanged(primitive); }
  void FollowLengths(Arc* arc) const { NormalizeArcAngles(arc); }
  void FollowLengths(Component* component) const {
    (*this)(component->Designator);
    (*this)(component->Comment);
    ForEachComponentPrimitive(component, *this, *this, *this, *this, *this, *this);
    // Comes after the component's primitives, whose lengths are final by now.
    ShapeChanged(component);
  }
  void FollowLengths(Polygon* polygon) const {
    // LastVertex is an index, not a count, so it is included.
    for (int i = 0; i <= polygon->LastVertex; ++i) {
      Restore(polygon->Vertices[i].X, FieldRole::X);
      Restore(polygon->Vertices[i].Y, FieldRole::Y);
      (*this)(std::as_const(*polygon).CornerArcs[i]);
    }
    ShapeChanged(polygon);
  }

  const Length originX_ = GetOriginX(), originY_ = GetOriginY();
};

}  // namespace

void RestoreWholeMillimetres() {
  const Restorer restore;
  ForEachTrack(restore);
  ForEachVia(restore);
  ForEachPad(restore);
  ForEachArc(restore);
  ForEachFill(restore);
  ForEachString(restore);
  ForEachComponent(restore);
  ForEachNet(restore);
  ForEachPolygon(restore);
  RebucketTracksAndVias();
}

}  // namespace kdx
