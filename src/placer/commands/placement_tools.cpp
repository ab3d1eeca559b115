// placement_tools.cpp: aligning, spacing and shoving of components.
#include "placer/commands/placement_tools.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <iterator>
#include <string>
#include <utility>
#include <vector>

#include "boarddb/board.h"
#include "boarddb/component.h"
#include "boarddb/flags.h"
#include "boarddb/lists.h"
#include "boarddb/pad.h"
#include "boarddb/settings.h"
#include "boarddb/undo.h"
#include "boarddb/walks.h"
#include "clearance/record_shapes.h"
#include "clearance/sweeps.h"
#include "common/cursor.h"
#include "common/messages.h"
#include "common/slots.h"
#include "common/units.h"
#include "common/value_scope.h"
#include "edit/alignment.h"
#include "edit/component_choice.h"
#include "edit/move_component.h"
#include "edit/setting_popups.h"
#include "geometry/distances.h"
#include "netlist/component_clearance.h"
#include "placer/cluster_placer.h"
#include "placer/commands/moved_components.h"
#include "placer/commands/placer_window.h"
#include "placer/free_positions.h"
#include "placer/placed_unit.h"
#include "view/point_input.h"

namespace kdx {

namespace {

using Components = std::vector<Component*>;

// What differs between left and right, and bottom and top.
struct Axis {
  // Pointers to members: box.*axis.Low reads X1 or Y1, so that one routine serves both directions.
  Length WorldBox::*Low;
  Length WorldBox::*High;
  bool Horizontal;
};
constexpr Axis alongX{&WorldBox::X1, &WorldBox::X2, true}, alongY{&WorldBox::Y1, &WorldBox::Y2, false};

Length LowOf(const Component* c, const Axis& axis) { return GetOwnBox(c).*axis.Low; }
Length HighOf(const Component* c, const Axis& axis) { return GetOwnBox(c).*axis.High; }

void MoveAlong(MovedComponents& moved, Component* c, const Axis& axis, Length by) {
  moved.MoveTo(c, c->X + (axis.Horizontal ? by : 0), c->Y + (axis.Horizontal ? 0 : by));
}

// Locked components are dropped quietly as long as an unlocked one is selected too; the message
// about them comes when nothing else is left. A refusal by MayTakeSelected also empties the list,
// so callers need to test for emptiness alone.
Components SelectedComponents() {
  Components selected;
  bool isAnyLocked = false;
  ForEachComponent([&](Component* component) {
    if (!IsPrimitiveSelected(component)) return;
    IsLocked(component) ? void(isAnyLocked = true) : selected.push_back(component);
  });
  if (selected.empty()) isAnyLocked ? ShowComponentLockedMessage() : ShowNoneSelectedMessage("Components");
  if (!MayTakeSelected({selected.begin(), selected.end()})) selected.clear();
  return selected;
}

// The number of pads decides whether the clearance of large or of small components counts.
Length ClearanceOf(const Component* component) {
  return GetPlacementClearance(CountList(component->Pads) >= largePartFrom);
}
// Each component brings half of its clearance: 20 mil beside 10 mil gives a gap of 15 mil.
Length GapBetween(const Component* a, const Component* b) { return ClearanceOf(a) / 2 + ClearanceOf(b) / 2; }

// How far the reference point moves to come onto the nearest line of the grid from there on, up or down.
Length ToGridLine(const Component* c, const Axis& axis, Length by, int direction) {
  const Length origin = axis.Horizontal ? GetOriginX() : GetOriginY(), from = axis.Horizontal ? c->X : c->Y;
  const double lines = (double(from) + by - origin) / GetExactPlacementGrid();
  const double line = direction > 0 ? std::ceil(lines) : direction < 0 ? std::floor(lines) : std::nearbyint(lines);
  return ToLength(origin + line * GetExactPlacementGrid()) - from;
}

void Align(const char* name, const Axis& axis, Length (*edge)(const Component*, const Axis&)) {
  const Components selected = SelectedComponents();
  if (selected.empty()) return;
  Component* master = nullptr;
  if (!PromptSelectMasterComponent(master) || !master) return;
  // The edge function chooses what is lined up: low edge, high edge or middle. The result is not
  // put onto the placement grid.
  const Length line = edge(master, axis);
  BeginUndoGroup(name);
  MovedComponents moved;
  for (Component* component : selected)
    if (component != master) MoveAlong(moved, component, axis, line - edge(component, axis));
}
// Halving before adding keeps the sum of two large coordinates within the range of Length.
Length MiddleOf(const Component* c, const Axis& axis) { return LowOf(c, axis) / 2 + HighOf(c, axis) / 2; }

Components InOrder(const Axis& axis) {
  Components selected = SelectedComponents();
  // Components with equal low edges keep the order of the walk, so the result does not depend on
  // the sort.
  std::stable_sort(selected.begin(), selected.end(),
                   [&](const Component* a, const Component* b) { return LowOf(a, axis) < LowOf(b, axis); });
  return selected;
}

// If the least gaps fit between the outer edges, both end components stay and the inner ones share
// the room. Three components of 100 between 0 and 600 leave 300, so the gaps are 150 and the
// second starts at 250, before snapping. Otherwise only the first stays, and the others follow it
// at their least gaps, the last one included.
void Spread(const char* name, const Axis& axis) {
  const Components row = InOrder(axis);
  if (row.size() < 2) return;
  // Room turns negative when the components overlap by more than the free space, which then counts
  // as not fitting.
  std::int64_t room = std::int64_t{HighOf(row.back(), axis)} - LowOf(row.front(), axis), wanted = 0;
  for (std::size_t i = 0; i < row.size(); ++i) {
    room -= HighOf(row[i], axis) - LowOf(row[i], axis);
    if (i) wanted += GapBetween(row[i - 1], row[i]);
  }
  const bool fits = room >= wanted;
  BeginUndoGroup(name);
  MovedComponents moved;
  double edge = HighOf(row.front(), axis);
  for (std::size_t i = 1; i + (fits ? 1 : 0) < row.size(); ++i) {
    const Length gap = fits ? Length(room / std::int64_t(row.size() - 1)) : GapBetween(row[i - 1], row[i]);
    const Length size = HighOf(row[i], axis) - LowOf(row[i], axis);
    const Length by = ToLength(edge + gap) - LowOf(row[i], axis);
    // Measured from the neighbour as it lies now, already moved. The nearest grid line may fall
    // short of this, and then the next line upwards from it is taken.
    const Length least = HighOf(row[i - 1], axis) + GapBetween(row[i - 1], row[i]) - LowOf(row[i], axis);
    Length snapped = ToGridLine(row[i], axis, by, 0);
    if (snapped < least) snapped = ToGridLine(row[i], axis, least, 1);
    MoveAlong(moved, row[i], axis, snapped);
    // When the row fits, the edge runs on without the snapping, so that rounding does not add up
    // along the row. When it is packed, the next one must start from where this one really ended.
    edge = fits ? edge + gap + size : HighOf(row[i], axis);
  }
}

// The first component stays and the one at index i moves by i grid steps, so each gap changes by
// about one step: with a grid of 25 the second goes 25 and the third 50.
void ChangeGaps(const char* name, const Axis& axis, int direction) {
  const Components row = InOrder(axis);
  if (row.size() < 2) return;
  BeginUndoGroup(name);
  MovedComponents moved;
  for (std::size_t i = 1; i < row.size(); ++i) {
    Length by = ToGridLine(row[i], axis, direction * Length(i) * GetPlacementGrid(), 0);
    if (direction < 0) {
      const Length least = HighOf(row[i - 1], axis) + GapBetween(row[i - 1], row[i]) - LowOf(row[i], axis);
      // Contracting stops at the least gap. The bound of 0 keeps a component that is too near
      // already where it is, instead of pushing it outwards.
      if (by < least) by = std::min(ToGridLine(row[i], axis, least, 1), 0);
    }
    MoveAlong(moved, row[i], axis, by);
  }
}

// 0: it takes room on both sides of the board.
int SideTakenBy(const Component* component) {
  // One pad on copper whose side differs from that of the component is enough to make it count for
  // both.
  const int side = SideOfComponent(component);
  for (const Pad* pad = FirstComponentPad(component); pad; pad = NextPad(pad))
    if (LiesOnCopper(pad) && SideOfPad(pad) != side) return 0;
  return side;
}

struct Shoved {
  Component* Own;
  WorldBox Box;
  int Side;
};

// The whole gap is added to one box alone, so any overlap with the other, ungrown box means that
// the two are nearer than the gap.
WorldBox RoomBeside(const Shoved& one, const Shoved& other) { return GrowBox(one.Box, GapBetween(one.Own, other.Own)); }
bool AreTooNear(const Shoved& one, const Shoved& other) {
  return ShareSide(one.Side, other.Side) && OverlapOf(RoomBeside(one, other), other.Box) > 0;
}

// How far it must go in that direction until it is clear of all of these.
Length WayOut(const Shoved& from, const std::vector<Shoved>& staying, const Axis& axis, int direction) {
  // Every way is counted from the starting box, not added to the last one. Say the box spans 0 to
  // 100 with its reference point at 0, the obstacle grown by its gap spans 40 to 160, and the grid
  // is 25 from 0: upwards it needs 160 and goes 175, downwards it needs -60 and goes -75. The new
  // place may touch another obstacle, so the list is run through until a pass changes nothing.
  Length way = 0;
  Shoved now = from;
  for (bool isClear = false; !isClear;) {
    isClear = true;
    for (const Shoved& each : staying) {
      if (!AreTooNear(each, now)) continue;
      const WorldBox room = RoomBeside(each, from);
      const Length least = direction > 0 ? room.*axis.High - from.Box.*axis.Low : room.*axis.Low - from.Box.*axis.High;
      const Length further = ToGridLine(from.Own, axis, least, direction);
      // A way that comes out the same again counts as clear, or the loop would never end.
      if (further == way) continue;
      way = further;
      now.Box = ShiftBox(from.Box, {axis.Horizontal ? way : 0, axis.Horizontal ? 0 : way});
      isClear = false;
    }
  }
  return way;
}

// One that leads over the edge of the board area is the last choice.
std::pair<const Axis*, Length> ShortestWayOut(const Shoved& from, const std::vector<Shoved>& staying) {
  std::pair<const Axis*, Length> shortest;
  std::int64_t least = INT64_MAX;
  for (const Axis* axis : {&alongX, &alongY})
    for (const int direction : {1, -1}) {
      const std::int64_t way = WayOut(from, staying, *axis, direction);
      const bool leaves = ShiftIntoArea(from.Box.*axis->Low + way, from.Box.*axis->High + way) != 0;
      const std::int64_t length = std::abs(way) + (leaves ? std::int64_t{2} * maxCoordinate : 0);
      // On a tie the earlier try wins: along X before along Y, and upwards in the coordinate
      // before downwards.
      if (length >= least) continue;
      least = length;
      shortest = {axis, Length(way)};
    }
  return shortest;
}

// What is nearer than its clearance moves away, and pushes others in the next wave. It comes to lie neither on what has
// found its place nor on a locked component, unless it lies there already.
void ShoveFrom(Component* centre) {
  BeginUndoGroup("Shove " + GetComponentDesignatorText(centre));
  MovedComponents moved;
  const auto take = [](Component* component) {
    return Shoved{component, GetOwnBox(component), SideTakenBy(component)};
  };
  // Settled serves as both queue and obstacle list: the entries from first to end are the present
  // wave, and what they push is appended behind them as the next one. ShoveDepth limits the waves,
  // so components further out may remain too near.
  std::vector<Shoved> waiting, locked, settled = {take(centre)};
  ForEachComponent([&](Component* component) {
    if (component != centre) (IsLocked(component) ? locked : waiting).push_back(take(component));
  });
  std::size_t first = 0;  // of the wave
  for (int depth = 0; depth < ShoveDepth && first < settled.size(); ++depth) {
    const std::size_t end = settled.size();
    for (; first < end; ++first)
      std::erase_if(waiting, [&](const Shoved& other) {
        // Settled is indexed anew each time because the push_back below may move its storage.
        if (!AreTooNear(settled[first], other)) return false;
        std::vector<Shoved> staying = settled;
        // A locked component that the pushed one is too near to already is left out as an
        // obstacle, so it does not determine the way.
        std::ranges::copy_if(locked, std::back_inserter(staying),
                             [&](const Shoved& each) { return !AreTooNear(each, other); });
        const auto [axis, way] = ShortestWayOut(other, staying);
        MoveAlong(moved, other.Own, *axis, way);
        // The box is taken again after the move, because MovedComponents may have shifted the
        // component back onto the board.
        settled.push_back(take(other.Own));
        return true;
      });
  }
}

}  // namespace

void AlignLeftCommand() { Align("Align Left", alongX, LowOf); }
void AlignRightCommand() { Align("Align Right", alongX, HighOf); }
void AlignTopCommand() { Align("ALIGN Top", alongY, HighOf); }
void AlignBottomCommand() { Align("Align Bottom", alongY, LowOf); }
// Horizontal names the row that results: the middles are made equal along Y. Vertical is the
// reverse.
void CenterHorizontalCommand() { Align("Center Horizontal", alongY, MiddleOf); }
void CenterVerticalCommand() { Align("Center Vertical", alongX, MiddleOf); }

void SpreadHorizontalCommand() { Spread("Spread Horizontal", alongX); }
void SpreadVerticalCommand() { Spread("Spread Vertical", alongY); }
void ExpandHorizontalCommand() { ChangeGaps("Expand Horizontal", alongX, 1); }
void ExpandVerticalCommand() { ChangeGaps("Expand Vertical", alongY, 1); }
void ContractHorizontalCommand() { ChangeGaps("Contract Horizontal", alongX, -1); }
void ContractVerticalCommand() { ChangeGaps("Contract Vertical", alongY, -1); }

void AlignComponentsCommand() {
  Component* master = nullptr;
  if (!PromptSelectMasterComponent(master) || !master) return;
  // The master is shared through this global while the user picks and moves one component after
  // another. The align mode must be set on each before MoveComponent runs.
  const ValueScope alignment(componentAlignment, ComponentAlignment{.Master = master});
  const ValueScope key(AlignmentMasterSet, true), recording(UndoRecordingOn, true);
  for (Component* component = nullptr; PromptSelectComponentToAlign(component);) {
    if (!component || component == master) continue;
    if (IsLocked(component)) {
      ShowComponentLockedMessage();
      continue;
    }
    SetAlignToMasterMode(component, Alignment);
    // The step is renamed only when MoveComponent reports success; otherwise the description of an
    // earlier step would be overwritten.
    if (MoveComponent(component)) GetUndoGroups()->Description = "Align to " + GetComponentDesignatorText(master);
  }
}

void ShoveComponentsCommand() {
  // Each pick opens its own undo step in ShoveFrom, so shoves are undone one at a time.
  for (Component* component = nullptr; PromptSelectComponent(component);)
    if (component) ShoveFrom(component);
}

namespace {

void PlaceLocally() {
  const BusyCursor busy;
  const auto withoutRoom = RunClusterPlacer();
  // No result means that nothing was placed, so neither redraw nor report follows. An empty list
  // is a result and goes on to the check for components that are too near.
  if (!withoutRoom) return;
  CallRedrawViewHook();
  ShowFaultsOfPlacementMessage(*withoutRoom, NameMovableTooNear());
}

}  // namespace

void LocalPlacementCommand() {
  std::size_t count = 0;
  // Locked components are not counted, so the question names the number that the placer may move.
  ForEachComponent([&](const Component* component) { count += !IsLocked(component); });
  if (AskMoveComponents(count)) PlaceLocally();
}

// The setting chosen in the dialog decides between the two placers; this way the local one starts
// without the question about the number of components.
void AutoPlaceCommand() { GetPlacementSettings().GlobalPlacement ? RunStatisticalPlacement() : PlaceLocally(); }

}  // namespace kdx
