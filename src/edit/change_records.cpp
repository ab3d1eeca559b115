// change_records.cpp: changed images back to their records, one or a hundred thousand.
#include "edit/change_records.h"

#include <algorithm>
#include <functional>
#include <unordered_set>
#include <utility>
#include <vector>

#include "boarddb/arc.h"
#include "boarddb/board.h"
#include "boarddb/copies.h"
#include "boarddb/extents.h"
#include "boarddb/lists.h"
#include "boarddb/pad.h"
#include "boarddb/places.h"
#include "boarddb/polygon.h"
#include "boarddb/undo.h"
#include "boarddb/walks.h"
#include "clearance/sweeps.h"
#include "common/cursor.h"
#include "common/messages.h"
#include "common/options.h"
#include "netlist/designators.h"

namespace kdx {

namespace {

// Follows from the values that the user has changed.
void PutInOrder(PrimitiveHeader&) {}
// CompleteCircle gets the angles as they were entered, before they are normalized.
void PutInOrder(Arc& arc) {
  CompleteCircle(arc);
  NormalizeArcAngles(&arc);
}
void PutInOrder(TextString& text) { ComputeStringBox(text); }
// The code depends on the layer too, so it is brought in order even if only the layer was changed.
void PutInOrder(Pad& pad) {
  pad.PlaneConnection = static_cast<std::uint8_t>(NormalizePadPlaneCode(pad.PlaneConnection, pad.Layer));
}
// Keeps X1 <= X2 and Y1 <= Y2: corners typed as 500 and 200 become 200 and 500.
void PutInOrder(Fill& fill) {
  if (fill.X1 > fill.X2) std::swap(fill.X1, fill.X2);
  if (fill.Y1 > fill.Y2) std::swap(fill.Y1, fill.Y2);
}

// What makes a piece reach further.
void TakeSizes(PrimitiveHeader&, const PrimitiveHeader&) {}
void TakeSizes(Track& to, const Track& from) { to.Width = from.Width; }
void TakeSizes(Via& to, const Via& from) { to.Diameter = from.Diameter; }
// The angles belong here as well, because they decide which parts of the circle count towards its
// extent.
void TakeSizes(Arc& to, const Arc& from) {
  to.Radius = from.Radius;
  to.Width = from.Width;
  to.StartAngle = from.StartAngle;
  to.EndAngle = from.EndAngle;
}
void TakeSizes(Pad& to, const Pad& from) {
  for (const auto size : {&Pad::TopSizeX, &Pad::TopSizeY, &Pad::MidSizeX, &Pad::MidSizeY, &Pad::BottomSizeX,
                          &Pad::BottomSizeY, &Pad::HoleSize})
    to.*size = from.*size;
}

// Moves the piece by what its index box lacks, separately in X and Y. A piece inside gets a shift
// of 0.
template <class T>
void ShiftOntoBoard(T& image) {
  const WorldBox box = GetIndexBox(&image);
  image.X = ToLength(image.X + ShiftIntoArea(box.X1, box.X2));
  image.Y = ToLength(image.Y + ShiftIntoArea(box.Y1, box.Y2));
}
void ShiftOntoBoard(Fill&) {}  // its corners are on the board
void ShiftOntoBoard(Track& track) {
  // Half the width and one more: for a width of 10, coordinates are held between 6 and
  // maxCoordinate - 6. Each is clamped by itself, so the track may change its length or direction.
  const Length margin = track.Width / 2 + 1;
  for (Length* end : {&track.X1, &track.Y1, &track.X2, &track.Y2})
    *end = std::clamp(*end, margin, maxCoordinate - margin);
}

// A component lies on the board with all its members, or it would be moved when its file is opened. A size that leads
// beyond the edge is not taken, and a place at the edge is as near to it as the piece allows. False then.
template <class T>
bool KeepOnBoard(const T* record, T& now) {
  const auto isOutside = [](const T& image) {
    const WorldBox box = GetIndexBox(&image);
    return ShiftIntoArea(box.X1, box.X2) || ShiftIntoArea(box.Y1, box.Y2);
  };
  // Free objects and a component's own texts are not held to the board here.
  if (!record->Owner || IsOwnText(record) || !isOutside(now)) return true;
  // First only the sizes go back to those of the record. The piece is moved only if that isn't
  // enough, as when its place was changed too. PutInOrder follows both steps, since derived values
  // depend on what they alter.
  TakeSizes(now, *record);
  PutInOrder(now);
  if (!isOutside(now)) return false;
  ShiftOntoBoard(now);
  PutInOrder(now);
  return false;
}

// The designator of a component is changed as such, and not to one that is taken.
void KeepDesignatorInOrder(TextString* text, TextString& now) {
  if (!text->Owner || text != text->Owner->Designator || now.Text == text->Text) return;
  if (IsDesignatorFree(now.Text, text->Owner)) return RenameComponent(text->Owner, now.Text);
  // The old text returns in place of a taken one. The box was computed for the refused text and
  // must be computed again.
  now.Text = text->Text;
  ComputeStringBox(now);
}

void ReaddToList(Track* track) { ReaddTrackRecorded(track); }
void ReaddToList(Fill* fill) { ReaddFillRecorded(fill); }
void ReaddToList(Via* via) { ReaddVia(via); }
void ReaddToList(Pad* pad) { ReaddPad(pad); }
void ReaddToList(Arc* arc) { ReaddArc(arc); }
void ReaddToList(TextString* text) { ReaddString(text); }

// Tells whether the record must be put into its list anew: a track for any moved end or another
// layer, a via for another X only, the rest for another layer.
template <class T>
bool BelongsElsewhere(const T& a, const T& b) {
  if constexpr (std::is_same_v<T, Track>)
    if (a.X1 != b.X1 || a.Y1 != b.Y1 || a.X2 != b.X2 || a.Y2 != b.Y2) return true;
  if constexpr (std::is_same_v<T, Via>) return a.X != b.X;
  return a.Layer != b.Layer;
}

// "Different" means objects outside any component, not those of another one. For a free object,
// "same" also means the free ones.
bool IsInScope(const PrimitiveHeader* candidate, const Component* owner) {
  switch (ChangeDialogData.ModeOf(MembershipMatchBox)) {
    case MatchSame: return candidate->Owner == owner;
    case MatchDifferent: return !candidate->Owner;
    default: return true;
  }
}

bool IsProxy(const PrimitiveHeader* primitive) {
  return primitive->Kind == RecordKind::Pad && IsProxyPad(static_cast<const Pad*>(primitive));
}

// What will have other values.
template <class T>
void FindMatching(const T& before, const T& now, std::vector<PrimitiveHeader*>& found) {
  // The kind is tested first, as the casts below rely on it. Results are appended, so
  // ChangeMatching can call this twice with the same vector. Pieces of linked polygons are left
  // out.
  ForEachPrimitive([&](PrimitiveHeader* candidate) {
    if (candidate->Kind != before.Kind || IsProxy(candidate) || !IsInScope(candidate, before.Owner)) return;
    if (IsLinked(PolygonOf(candidate)) || !MatchesEdited(*static_cast<T*>(candidate), before)) return;
    T image = *static_cast<T*>(candidate);
    if (CopyTicked(image, now)) found.push_back(candidate);
  });
}

template <class T>
bool CopyTo(T* record, const T& now) {
  // Starts from the record's own values, so whatever isn't ticked stays as it is.
  T image = *record;
  CopyTicked(image, now);
  return StoreChanges(record, image);
}

// An arc with what it has in common with a track.
Arc ArcLike(const Track& track) {
  Arc arc;
  static_cast<RoutedPrimitive&>(arc) = track;
  arc.Width = track.Width;
  return arc;
}

}  // namespace

// The order matters. The image is completed, then held to the board, then its designator settled,
// and only then is it recorded and stored. `before` is taken after a possible renaming. `now` is
// corrected in place for the caller, and false means that it had to be altered to stay on the
// board.
template <class T>
bool StoreChanges(T* record, T& now) {
  PutInOrder(now);
  const bool fits = KeepOnBoard(record, now);
  if constexpr (std::is_same_v<T, TextString>) KeepDesignatorInOrder(record, now);
  const T before = *record;
  RecordChanges(record, now, before);
  StorePrimitive(record, now);
  // Only free objects in a list are put there anew; members of a component are not, nor is an
  // object still at the cursor.
  if (!record->Owner && IsLinked(record) && BelongsElsewhere(now, before)) ReaddToList(record);
  return fits;
}

// Collects first, asks once, then stores each object through StoreChanges. False means that
// nothing was changed because the question was not agreed to.
template <class T>
bool ChangeMatching(const T& before, const T& now) {
  std::vector<PrimitiveHeader*> found;
  FindMatching(before, now, found);
  // With this option a change of tracks reaches arcs too, compared and changed through an arc made
  // from the track's shared values.
  if constexpr (std::is_same_v<T, Track>)
    if (Options->ArcsInTrackEdit) FindMatching(ArcLike(before), ArcLike(now), found);
  if (!MayChangeAll(found)) return false;
  const BusyCursor busy;
  int keptOnBoard = 0;
  {
    ChangedArea changed;
    for (PrimitiveHeader* record : found) {
      changed.Add(record);
      bool fits = true;
      // The kind decides the cast, as `found` may hold tracks and arcs side by side.
      if (record->Kind == before.Kind)
        fits = CopyTo(static_cast<T*>(record), now);
      else if constexpr (std::is_same_v<T, Track>)
        fits = CopyTo(static_cast<Arc*>(record), ArcLike(now));
      if (!fits) ++keptOnBoard;
      changed.Add(record);
    }
  }
  // Done after all pieces are stored and once for each component: fifty changed pads of one
  // component lead to one computation.
  std::unordered_set<Component*> owners;
  for (const PrimitiveHeader* record : found)
    if (record->Owner && owners.insert(record->Owner).second) ComputeComponentBox(record->Owner);
  if (HasStepChanges()) MarkBoardModified();
  if (keptOnBoard > 0) ShowKeptOnBoardMessage(keptOnBoard);
  return true;
}

bool MayChangeAll(std::span<PrimitiveHeader* const> others) {
  // Passes the total and how many of them aren't shown: ten objects with three not shown give 10
  // and 3.
  return AskGlobalChange(others.size(), std::size_t(std::ranges::count_if(others, std::not_fn(IsShown))));
}

// Both templates have their bodies in this file, so each kind that other files use must be listed.
template bool StoreChanges(Track*, Track&);
template bool StoreChanges(Fill*, Fill&);
template bool StoreChanges(Via*, Via&);
template bool StoreChanges(Pad*, Pad&);
template bool StoreChanges(Arc*, Arc&);
template bool StoreChanges(TextString*, TextString&);
template bool ChangeMatching(const Track&, const Track&);
template bool ChangeMatching(const Fill&, const Fill&);
template bool ChangeMatching(const Via&, const Via&);
template bool ChangeMatching(const Pad&, const Pad&);
template bool ChangeMatching(const Arc&, const Arc&);
template bool ChangeMatching(const TextString&, const TextString&);

}  // namespace kdx
