// board_scaling.cpp: changes the lengths of every kind of record.
#include "files/board_scaling.h"

#include <cmath>
#include <functional>
#include <utility>

#include "boarddb/board.h"
#include "boarddb/fields.h"
#include "boarddb/lists.h"
#include "boarddb/pad.h"
#include "boarddb/walks.h"

namespace kdx {
namespace {

// What takes the place of each length, a size or a place along X or Y.
using NewLength = std::function<Length(Length, FieldRole)>;

// One object serves as the callback of every walk over the board. It changes the length fields of
// a record and then calls the FollowLengths that fits its type, which brings along what depends on
// them.
class LengthChanger {
 public:
  // Keeps a reference only, so the function has to outlive this object, as it does in
  // ChangeLengths.
  explicit LengthChanger(const NewLength& change) : change_(change) {}

  template <typename T>
  void operator()(T* record) const {
    // The texts of a component and the corners of a polygon are passed on without a test, so null
    // ends here.
    if (!record) return;
    // Every field marked as a length is reached without being named. A proxy pad gets a new place
    // but keeps its sizes.
    ForEachField<T>([&](auto field) {
      if constexpr (field.isLength)
        if (!field.isSize || !IsProxy(record)) Change(field(*record), field.role);
    });
    FollowLengths(record);
  }

 private:
  void Change(Length& length, FieldRole role) const { length = change_(length, role); }

  static bool IsProxy(const Record* record) {
    return record->Kind == RecordKind::Pad && IsProxyPad(static_cast<const Pad*>(record));
  }

  void FollowLengths(Net*) const {}
  void FollowLengths(PrimitiveHeader* primitive) const { ShapeChanged(primitive); }
  void FollowLengths(Arc* arc) const { NormalizeArcAngles(arc); }
  void FollowLengths(Component* component) const {
    (*this)(component->Designator);
    (*this)(component->Comment);
    // The object stands in once for each kind of member. They change before ShapeChanged runs for
    // the component, so that it sees their new lengths.
    ForEachComponentPrimitive(component, *this, *this, *this, *this, *this, *this);
    ShapeChanged(component);
  }
  void FollowLengths(Polygon* polygon) const {
    // LastVertex is itself a valid index, hence the <=.
    for (int i = 0; i <= polygon->LastVertex; ++i) {
      Change(polygon->Vertices[i].X, FieldRole::X);
      Change(polygon->Vertices[i].Y, FieldRole::Y);
      (*this)(std::as_const(*polygon).CornerArcs[i]);
    }
    ShapeChanged(polygon);
  }

  const NewLength& change_;
};

void ChangeLengths(const NewLength& newLength) {
  const LengthChanger change(newLength);
  ForEachTrack(change);
  ForEachVia(change);
  ForEachPad(change);
  ForEachArc(change);
  ForEachFill(change);
  ForEachString(change);
  ForEachComponent(change);
  ForEachNet(change);
  ForEachPolygon(change);
  // Waits until every track and via has its new place, those in components included.
  RebucketTracksAndVias();
}

// The whole micrometre, counted from `origin`, of which `cut` is what a text file keeps; else `cut`.
Length WholeMicrometre(Length cut, Length origin) {
  constexpr Length lost = 10;  // less than this, towards 0
  // Half of the possible loss is added, away from 0, to aim at the middle of what the value may
  // have been. 10 units are 1/1000 mil or 0.0254 micrometres, so the nearest whole micrometre is
  // clear.
  const double middle = double(cut) - origin + (cut < 0 ? -lost : lost) / 2;
  const Length whole = HoldToBoard(origin + MmToRealUnits(std::nearbyint(RealUnitsToMm(middle) * 1000) / 1000));
  // A cut only moves towards 0, so the whole micrometre must lie further out, by 10 units at most.
  // For 6 mm the file has 236.220 mil, 2362200 units; the true value lies about 4.7 further out
  // and is taken. A length that was never a whole micrometre mostly fails this and stays.
  const Length more = cut < 0 ? cut - whole : whole - cut;
  return more > 0 && more <= lost ? whole : cut;
}

}  // namespace

void ScaleBoard(double factor) {
  ChangeLengths([=](Length length, FieldRole) { return HoldToBoard(factor * length); });
}

void RestoreMillimetres() {
  const Length x = GetOriginX(), y = GetOriginY();
  ChangeLengths([=](Length length, FieldRole role) {
    // Places are whole micrometres as seen from the board's origin, sizes by themselves, so only X
    // and Y roles get an origin.
    const bool isX = role == FieldRole::X || role == FieldRole::OutlineX;
    const bool isY = role == FieldRole::Y || role == FieldRole::OutlineY;
    return WholeMicrometre(length, isX ? x : isY ? y : 0);
  });
}

}  // namespace kdx
