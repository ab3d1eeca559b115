// deleting.cpp: takes objects off the board, with the question before and the checks after it.
#include "edit/deleting.h"

#include <algorithm>
#include <string>
#include <vector>

#include "boarddb/board.h"
#include "boarddb/component.h"
#include "boarddb/extents.h"
#include "boarddb/pad.h"
#include "boarddb/polygon.h"
#include "boarddb/recorders.h"
#include "clearance/sweeps.h"
#include "common/cursor.h"
#include "common/messages.h"
#include "common/progress.h"
#include "common/value_prompts.h"
#include "edit/follow_cursor.h"
#include "edit/picking.h"
#include "edit/polygon_items.h"
#include "netlist/leaving_nets.h"
#include "platform/input.h"
#include "view/painter.h"

namespace kdx {
namespace {

// Takes single objects, or all that pass a test, off the board. Single primitives go through
// Delete, which refuses poured and locked ones, begins an undo group, asks, and then removes,
// repaints and marks the board modified. The designator and comment of a component are hidden
// instead. The matching functions do without the question, the lock test and the painting. On both
// ways pads leave their nets before their records go.
bool MayDelete(const PrimitiveHeader* primitive) {
  if (!Options->ConfirmDelete) return true;
  const MovingFigure highlight([primitive] { HighlightRecord(primitive); });
  return ConfirmDeleteIfEnabled(ButtonYes) == ButtonYes;
}

// A pad leaves its net while its record is still on the board. RemovePadsFromNets works on lots,
// hence the array of one.
void TakeOffBoard(PrimitiveHeader* primitive) {
  if (primitive->Kind == RecordKind::Pad) {
    Pad* const pads[] = {static_cast<Pad*>(primitive)};
    RemovePadsFromNets(pads);
  }
  RemoveRecorded(primitive);
}

// The refusals come before the undo group and the question. The owner is fetched before the
// removal, because its box is computed again afterwards without the primitive; a free primitive
// has no owner and skips that.
void Delete(PrimitiveHeader* primitive, std::string_view undoGroup) {
  if (IsLinked(PolygonOf(primitive))) return Beep();  // it goes with its polygon
  Component* const owner = GetOwnerComponent(primitive);
  if (ArePrimitivesLocked(owner)) return ShowComponentPrimitivesLockedMessage();
  BeginUndoGroup(undoGroup);
  if (!MayDelete(primitive)) return;
  ChangedArea changed;  // painted at its end, without the record
  changed.Add(primitive);
  FollowPicked(primitive);
  TakeOffBoard(primitive);
  MarkBoardModified();
  if (owner) ComputeComponentBox(owner);
}

// The designator or comment of a component.
void HideText(TextString* text) {
  Component* const component = text->Owner;
  ChangedArea().Add(text);
  MarkBoardModified();
  FollowPicked(text);
  // DeleteString lets only these two texts through, so what is not the designator is the comment.
  if (text == component->Designator) {
    // Recorded before the hiding, while ShowDesignator still has its old value for the history.
    RecordShowDesignatorChange(component, false, component->ShowDesignator);
    HideDesignator(component);
  } else {
    RecordShowCommentChange(component, false, component->ShowComment);
    HideComment(component);
  }
}

// Each until memory for the history runs out: the rest could not come back.
template <class T>
void DeleteMatching(Predicate<T> test) {
  const auto visit = [&](PrimitiveHeader* primitive) {
    if (test(static_cast<T*>(primitive))) TakeOffBoard(primitive);
  };
  // The walk is limited to T::ownKind, which makes the cast in `visit` valid.
  ForEachFreePrimitive(UntilAborted(visit), T::ownKind);
}

}  // namespace

// Null passes silently here, as in the functions below; DeleteAtClick gives the beep.
void DeleteTrack(Track* track) {
  if (track) Delete(track, "Delete Track");
}
void DeleteVia(Via* via) {
  if (via) Delete(via, "Delete Via");
}
void DeletePad(Pad* pad) {
  if (pad && !IsProxyPad(pad)) Delete(pad, "Delete Pad");
}
void DeleteFill(Fill* fill) {
  if (fill) Delete(fill, "Delete Fill");
}
void DeleteArc(Arc* arc) {
  if (arc) Delete(arc, "Delete Arc");
}

// An ordinary string takes the common way through Delete. The designator and comment do not, so
// the lock test and the undo group are repeated for them. A string "R1" gives the step "Delete
// String R1".
void DeleteString(TextString* string) {
  if (!string) return;
  const std::string undoGroup = "Delete String " + string->Text;
  const Component* const owner = string->Owner;
  if (!owner || (string != owner->Designator && string != owner->Comment)) return Delete(string, undoGroup);
  if (ArePrimitivesLocked(owner)) return ShowComponentPrimitivesLockedMessage();
  BeginUndoGroup(undoGroup);
  if (MayDelete(string)) HideText(string);
}

// Locked primitives do not stop this, as the whole component goes. `changed` is declared after
// `busy` and so ends first: the area is painted while the busy cursor still shows.
void DeleteComponent(Component* component) {
  if (!component) return;
  BeginUndoGroup("Delete " + GetComponentDesignatorText(component));
  if (!MayDelete(component)) return;
  const BusyCursor busy;
  ChangedArea changed;
  changed.Add(component);
  RemoveComponentFromNets(component);
  RemoveRecorded(component);
  MarkBoardModified();
}

// The last case treats each kind not named above it as an arc, so a new kind needs a case of its
// own.
void DeleteItem(PrimitiveHeader* item) {
  if (!item) return Beep();
  switch (item->Kind) {
    case RecordKind::Pad: return DeletePad(static_cast<Pad*>(item));
    case RecordKind::String: return DeleteString(static_cast<TextString*>(item));
    case RecordKind::Component: return DeleteComponent(static_cast<Component*>(item));
    case RecordKind::Track: return DeleteTrack(static_cast<Track*>(item));
    case RecordKind::Via: return DeleteVia(static_cast<Via*>(item));
    case RecordKind::Fill: return DeleteFill(static_cast<Fill*>(item));
    case RecordKind::Polygon:
      if (MayDelete(item)) polygonItemSlots.Delete(static_cast<Polygon*>(item));
      return;
    default: return DeleteArc(static_cast<Arc*>(item));
  }
}

void DeleteMatchingTracks(Predicate<Track> test) { DeleteMatching(test); }
void DeleteMatchingVias(Predicate<Via> test) { DeleteMatching(test); }
void DeleteMatchingArcs(Predicate<Arc> test) { DeleteMatching(test); }
void DeleteMatchingFills(Predicate<Fill> test) { DeleteMatching(test); }
void DeleteMatchingStrings(Predicate<TextString> test) { DeleteMatching(test); }

// All leave the nets together: what remains of a net is put together once.
void DeleteMatchingPads(Predicate<Pad> test) {
  // Collected first, because the nets are left in one call while all these pads are still on the
  // board.
  std::vector<Pad*> pads;
  ForEachPad([&](Pad* pad) {
    if (!IsProxyPad(pad) && test(pad)) pads.push_back(pad);
  });
  RemovePadsFromNets(pads);
  std::ranges::for_each(pads, UntilAborted(RemoveRecorded));
}

// The test runs on each component before anything is removed, so its answers do not depend on
// earlier removals. The pads of all chosen components are gathered for one call, where
// DeleteComponent leaves the nets for one component at a time.
void DeleteMatchingComponents(Predicate<Component> test) {
  std::vector<Component*> components;
  std::vector<Pad*> pads;
  ForEachComponent([&](Component* component) {
    if (!test(component)) return;
    components.push_back(component);
    for (Pad* pad = FirstComponentPad(component); pad; AdvancePad(pad)) pads.push_back(pad);
  });
  RemovePadsFromNets(pads);
  std::ranges::for_each(components, UntilAborted(RemoveRecorded));
}

}  // namespace kdx
