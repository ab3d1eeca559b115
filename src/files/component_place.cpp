// component_place.cpp: brings components that reach over the edge onto the board.
#include "files/component_place.h"

#include <algorithm>
#include <cstdlib>
#include <vector>

#include "boarddb/extents.h"
#include "boarddb/transform.h"
#include "boarddb/walks.h"
#include "common/lengths.h"

namespace kdx {
namespace {

// What text files cut off may lie over the edge: a board that was repaired would need it again.
bool IsInside(const WorldBox& box) {
  // Each axis is judged by the shift it would still need, so a box that lies fully on the board
  // gives 0 twice, and one that hangs over by no more than textFileStep still counts as inside.
  return std::abs(ShiftIntoArea(box.X1, box.X2)) <= textFileStep &&
         std::abs(ShiftIntoArea(box.Y1, box.Y2)) <= textFileStep;
}

// Sizes that no part has. Damaged ones were brought to their limits, which are beyond these.
bool HasSoundSize(const PrimitiveHeader* member) {
  constexpr Length largest = Mil(1000);
  switch (member->Kind) {
    case RecordKind::Track: return static_cast<const Track*>(member)->Width < largest;
    case RecordKind::String: return static_cast<const TextString*>(member)->Height < largest;
    case RecordKind::Fill: return true;
    case RecordKind::Arc: {
      const auto* arc = static_cast<const Arc*>(member);
      return arc->Width < largest && arc->Radius < Mil(16000);
    }
    default: {
      // The extents are taken in 64 bits, since the difference of two far-apart coordinates may
      // not fit a Length.
      const WorldBox box = GetIndexBox(member);
      return std::int64_t(box.X2) - box.X1 < largest && std::int64_t(box.Y2) - box.Y1 < largest;
    }
  }
}

// Without its size.
WorldBox PlaceOf(const PrimitiveHeader* member) {
  // A box without extent at the reference point, so that a damaged width or height can't make the
  // member look as if it reached over the edge.
  const auto at = [](const auto* record) { return WorldBox{record->X, record->Y, record->X, record->Y}; };
  switch (member->Kind) {
    case RecordKind::Pad: return at(static_cast<const Pad*>(member));
    case RecordKind::Via: return at(static_cast<const Via*>(member));
    case RecordKind::String: return at(static_cast<const TextString*>(member));
    case RecordKind::Arc: return at(static_cast<const Arc*>(member));
    case RecordKind::Track: {
      const auto* track = static_cast<const Track*>(member);
      // The ends of a track may come in either order, while the shift is worked out from the low
      // and the high side of a box.
      return NormaliseBox(WorldBox{track->X1, track->Y1, track->X2, track->Y2});
    }
    default: return GetIndexBox(member);
  }
}

// The box of the members that tell where the component stands: most of them lie together, inside the board or outside,
// and those around them belong to them.
WorldBox StandsAt(Component* component) {
  // Members with a damaged size are left out of both lists, because their boxes would say nothing
  // about where the component is.
  std::vector<WorldBox> inside, outside;
  ForEachComponentPrimitive(component, [&](PrimitiveHeader* member) {
    if (!HasSoundSize(member)) return;
    const WorldBox box = GetIndexBox(member);
    (IsInside(box) ? inside : outside).push_back(box);
  });
  // From here on `inside` holds the larger group, wherever it lies, and `outside` the smaller one.
  // A tie keeps the group on the board. If `inside` is empty now, both are, and the result stays
  // noBox, which BringInside tests for.
  if (inside.size() < outside.size()) inside.swap(outside);
  WorldBox place = noBox;
  for (const WorldBox& box : inside) place = UnionBox(place, box);
  const auto width = std::int64_t(place.X2) - place.X1, height = std::int64_t(place.Y2) - place.Y1;
  // The reach is the longer side of the main group, but at least 1000 mils: a group of 300 by 400
  // mils gathers boxes within 1000 mils around it, one of 300 by 2500 within 2500.
  const std::int64_t around = std::max({width, height, std::int64_t(Mil(1000))});
  // Measured against a fixed copy, the reach doesn't grow with each box that joins, and the order
  // of the members doesn't matter.
  const WorldBox core = place;
  for (const WorldBox& box : outside)
    if (box.X1 >= core.X1 - around && box.X2 <= core.X2 + around && box.Y1 >= core.Y1 - around &&
        box.Y2 <= core.Y2 + around)
      place = UnionBox(place, box);
  return place;
}

// Both ends come in by themselves: one of them may be sound.
template <typename T>
bool BringEndsInside(T* record, Length margin) {
  bool moved = false;
  // The four coordinates are held separately. With a margin of 6, an X1 of -50 becomes 6 while the
  // other three stay, so the record changes its length or slope instead of being shifted.
  for (Length* end : {&record->X1, &record->Y1, &record->X2, &record->Y2}) {
    const Length held = std::clamp(*end, margin, maxCoordinate - margin);
    moved |= held != *end;
    *end = held;
  }
  if (moved) ShapeChanged(record);
  return moved;
}

// A member of sound size is judged by its whole box, a damaged one by its place alone. Tracks and
// fills are clamped at their ends; the other kinds are shifted as they are.
bool BringMemberInside(PrimitiveHeader* member) {
  const bool isSound = HasSoundSize(member);
  const WorldBox box = isSound ? GetIndexBox(member) : PlaceOf(member);
  if (IsInside(box)) return false;
  if (member->Kind == RecordKind::Track) {
    auto* track = static_cast<Track*>(member);
    // Half the width, plus one for what the division drops, keeps the edge of the track on the
    // board and not just its centre line. A damaged width is not used as a margin, since it could
    // exceed the board.
    return BringEndsInside(track, isSound ? track->Width / 2 + 1 : 0);
  }
  if (member->Kind == RecordKind::Fill) return BringEndsInside(static_cast<Fill*>(member), 0);
  // TransformRecord works from settings made beforehand, so rotation and centre are set to nothing
  // here; otherwise values of an earlier transformation would be applied along with the offset.
  SetTransformRotation(0, false);
  SetTransformCenter(0, 0);
  SetTransformOffset(ToLength(ShiftIntoArea(box.X1, box.X2)), ToLength(ShiftIntoArea(box.Y1, box.Y2)));
  TransformRecord(member);
  return true;
}

// Only the text's own point is held inside, so its letters may still reach over the edge. Null is
// allowed and counts as not moved.
bool BringTextInside(TextString* text) {
  if (!text || IsInside(PlaceOf(text))) return false;
  text->X = ClampToArea(text->X);
  text->Y = ClampToArea(text->Y);
  UpdateStringBox(text);
  return true;
}

}  // namespace

bool BringInside(Component* component) {
  bool moved = false;
  if (const WorldBox place = StandsAt(component); !IsNoBox(place) && !IsInside(place)) {
    // The call takes the new reference point, not a distance, so the shift is added to the present
    // one.
    MoveComponentTo(component, ToLength(component->X + ShiftIntoArea(place.X1, place.X2)),
                    ToLength(component->Y + ShiftIntoArea(place.Y1, place.Y2)));
    moved = true;
  }
  // This has to follow the move of the whole: members that came in with it are left alone now, and
  // only strays are moved one by one. The `|=` here and below doesn't short-circuit, so the calls
  // run even when something has moved already.
  ForEachComponentPrimitive(component, [&](PrimitiveHeader* member) { moved |= BringMemberInside(member); });
  moved |= BringTextInside(component->Designator);
  moved |= BringTextInside(component->Comment);
  // The reference point is clamped last and by itself, without taking the members along; they have
  // been placed by now.
  const WorldPoint reference{ClampToArea(component->X), ClampToArea(component->Y)};
  moved |= reference != WorldPoint{component->X, component->Y};
  component->X = reference.X;
  component->Y = reference.Y;
  return moved;
}

void ShiftOntoBoard(Component* component) {
  // The box must be computed anew first, since the shift is derived from it. Unlike BringInside,
  // this allows no tolerance: a shift of one unit is carried out.
  ComputeComponentBox(component);
  const WorldBox box = GetOwnBox(component);
  const std::int64_t dx = ShiftIntoArea(box.X1, box.X2), dy = ShiftIntoArea(box.Y1, box.Y2);
  if (dx || dy) MoveComponentTo(component, ToLength(component->X + dx), ToLength(component->Y + dy));
  BringTextInside(component->Designator);
  BringTextInside(component->Comment);
}

}  // namespace kdx
