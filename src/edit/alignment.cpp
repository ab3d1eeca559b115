// alignment.cpp: how a component that is being moved keeps in line with another one.
#include "edit/alignment.h"

namespace kdx {

ComponentAlignment componentAlignment;

namespace {

// Where the line lies that is to be the same for both.
std::int64_t LineOf(const Component* component, AlignmentSide side) {
  switch (side) {
    case AlignmentSide::Top: return component->BoxY2;
    case AlignmentSide::Bottom: return component->BoxY1;
    case AlignmentSide::Left: return component->BoxX1;
    case AlignmentSide::Right: return component->BoxX2;
    case AlignmentSide::Horizontal: return (std::int64_t{component->BoxY1} + component->BoxY2) / 2;
    case AlignmentSide::Vertical: return (std::int64_t{component->BoxX1} + component->BoxX2) / 2;
  }
  return 0;
}

}  // namespace

void SetAlignToMasterMode(const Component* component, AlignmentSide side) {
  ComponentAlignment& a = componentAlignment;
  if (!a.Master || !component || a.Master == component) return;
  Alignment = side;
  a.AlignX = side == AlignmentSide::Left || side == AlignmentSide::Right || side == AlignmentSide::Vertical;
  a.AlignY = !a.AlignX;
  std::int64_t way = LineOf(a.Master, side) - LineOf(component, side);
  way += a.AlignX ? ShiftIntoArea(component->BoxX1 + way, component->BoxX2 + way)
                  : ShiftIntoArea(component->BoxY1 + way, component->BoxY2 + way);
  (a.AlignX ? a.AlignedX : a.AlignedY) = ToLength((a.AlignX ? component->X : component->Y) + way);
}

}  // namespace kdx
