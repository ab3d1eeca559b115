// change_items.cpp: from a picked object through its dialog and back to the board.
#include "edit/change_items.h"

#include "boarddb/board.h"
#include "boarddb/extents.h"
#include "boarddb/net.h"
#include "boarddb/pad.h"
#include "boarddb/polygon.h"
#include "boarddb/templates.h"
#include "boarddb/undo.h"
#include "clearance/sweeps.h"
#include "common/messages.h"
#include "common/options.h"
#include "common/slots.h"
#include "edit/change_records.h"
#include "edit/changed_objects.h"
#include "edit/edit_in_dialog.h"
#include "edit/picking.h"
#include "edit/polygon_items.h"
#include "netlist/clearance_check.h"
#include "view/layer_steps.h"

namespace kdx {

namespace {

// Takes a track, fill, arc, via, pad or string through its dialog, or the defaults that the next
// one is placed with. Change keeps an untouched image and edits a second one; StoreAndDraw puts
// that back, and the pair then drives the change of all matching objects. If it is handed the
// defaults themselves, ChangeDefaults takes over, which loads the current width, size and layer
// before the dialog and writes them back after OK. These overloads let the templates pick the
// right dialog by type.
bool EditInDialog(Track& image, const Track*) { return EditTrackInDialog(image); }
bool EditInDialog(Fill& image, const Fill*) { return EditFillInDialog(image); }
bool EditInDialog(Arc& image, const Arc*) { return EditArcInDialog(image); }
bool EditInDialog(Via& image, const Via*) { return EditViaInDialog(image); }
bool EditInDialog(Pad& image, const Pad*) { return EditPadInDialog(image); }
bool EditInDialog(TextString& image, const TextString* text) {
  // The record's own address is compared, since the image is a copy with another address.
  return EditStringInDialog(image, image.Owner && text == image.Owner->Designator);
}

template <class T>
void ChangeAllThatMatch(const T& before, const T& now) {
  if (ChangeMatching(before, now)) AskAndRunClearanceCheck();
}

// In a step of its own: that of the last command is done, and a running one goes on in its own.
template <class T>
void ChangeAllLikeDefaults(const T& before, const T& now) {
  const UndoGroup* const running = GetUndoGroups();
  // Kept so that a group with the same name can be begun after the change. Without a group the
  // name is empty.
  const std::string name = running ? running->Description : "";
  BeginUndoGroup("Change All Matching");
  ChangeAllThatMatch(before, now);
  BeginUndoGroup(name);
}

template <class T>
void StoreAndDraw(T* record, T& now) {
  // Without an owner and in no list, the object isn't part of the board yet, so FinishChange is
  // left out for it.
  const bool hangsAtCursor = !record->Owner && !IsLinked(record);
  bool fits;
  {
    ChangedArea changed;
    // Added before and after storing, so that both the old and the new extent are covered.
    changed.Add(record);
    fits = StoreChanges(record, now);
    changed.Add(record);
  }
  if (record->Owner) ComputeComponentBox(record->Owner);
  if (!hangsAtCursor) FinishChange(record);
  if (!fits) ShowKeptOnBoardMessage(1);
}

template <class T>
void Change(T* record, T& defaults) {
  // Compared by address and before anything else, as the defaults are no object on the board.
  if (record == &defaults) {
    ChangeDefaults(defaults);
    return;
  }
  if (!record) return;
  // A piece of a linked polygon is not changed by itself: the polygon's own command takes over.
  if (Polygon* const polygon = PolygonOf(record); IsLinked(polygon)) return polygonItemSlots.Change(polygon);
  CaptionNetName = GetNetName(GetNetOnBoard(record));
  const T before = *record;
  T now = before;
  const bool allMatching = EditInDialog(now, record);
  if (!ChangeDialogAccepted) return;
  // `now` may come back corrected. If a size was refused at the edge of the board, the matching
  // objects get the corrected image and not what was typed.
  StoreAndDraw(record, now);
  FollowPicked(record);
  if (allMatching) ChangeAllThatMatch(before, now);
}

// The current values as references, so that they can be taken and given.
template <class Visit>
void WithCurrentValues(Track& track, Visit visit) {
  visit(track.Width, Options->CurrentTrackWidth);
}
template <class Visit>
void WithCurrentValues(Arc& arc, Visit visit) {
  // Arcs share the current width with tracks, so a width chosen for one is the current one for the
  // other.
  visit(arc.Width, Options->CurrentTrackWidth);
}
template <class Visit>
void WithCurrentValues(Via& via, Visit visit) {
  visit(via.Diameter, Options->CurrentViaSize);
  visit(via.HoleSize, Options->CurrentViaHole);
}
template <class Visit>
void WithCurrentValues(TextString& text, Visit visit) {
  visit(text.Height, Options->CurrentStringHeight);
  visit(text.Font, Options->CurrentFont);
}
// Pads and fills end up here, having no current values. The overloads above fit their types better
// and win for the rest.
template <class Visit>
void WithCurrentValues(PrimitiveHeader&, Visit) {}

// A via never takes the current layer, and a pad only if it isn't on MultiLayer.
bool FollowsCurrentLayer(const PrimitiveHeader& defaults) {
  return defaults.Kind != RecordKind::Via && (defaults.Kind != RecordKind::Pad || defaults.Layer != MultiLayer);
}

}  // namespace

template <class T>
bool ChangeDefaults(T& defaults) {
  if (FollowsCurrentLayer(defaults)) defaults.Layer = static_cast<std::int16_t>(GetCurrentLayer());
  // Loaded before `before` is taken, so that it equals what the dialog shows and only the user's
  // own changes count as differences. The cast bridges fields and options of different types.
  WithCurrentValues(defaults,
                    [](auto& value, auto& current) { value = static_cast<std::decay_t<decltype(value)>>(current); });
  CaptionNetName.clear();
  const T before = defaults;
  T now = before;
  const ValueScope subject(ChangeDialogSubject, DialogSubject::New);
  const bool allMatching = EditInDialog(now, &defaults);
  // Copied from the global, which belongs to the last dialog, whichever that is by the end.
  const bool accepted = ChangeDialogAccepted;
  if (accepted) {
    defaults = now;
    defaults.Net = nullptr;  // of this board, and the next object may be placed on another one
    defaults.Status = 0;
    WithCurrentValues(defaults, [](auto& value, auto& current) { current = value; });
    if (FollowsCurrentLayer(defaults) && defaults.Layer != GetCurrentLayer()) {
      ShowLayer(defaults.Layer);
      ChangeCurrentLayer(defaults.Layer);
    }
    UpdateStatusLine();
    // Uses `now` and not the defaults, whose net has been cleared above.
    if (allMatching) ChangeAllLikeDefaults(before, now);
  }
  return accepted;
}

// The template's body is here and the header only declares it, so a new kind needs its own line.
template bool ChangeDefaults(Track&);
template bool ChangeDefaults(Fill&);
template bool ChangeDefaults(Arc&);
template bool ChangeDefaults(Via&);
template bool ChangeDefaults(Pad&);
template bool ChangeDefaults(TextString&);

void ChangeTrack(Track* track) { Change(track, TrackDefaults); }
void ChangeVia(Via* via) { Change(via, ViaDefaults); }
void ChangeFill(Fill* fill) { Change(fill, FillDefaults); }
void ChangeArc(Arc* arc) { Change(arc, ArcDefaults); }
void ChangeString(TextString* text) { Change(text, StringDefaults); }
void ChangePad(Pad* pad) {
  // A proxy pad opens no dialog. FindMatching leaves such pads out as well.
  if (!IsProxyPad(pad)) Change(pad, PadDefaults);
}

}  // namespace kdx
