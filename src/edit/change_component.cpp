// change_component.cpp: from a component through its dialogs and back to the board.
#include "edit/change_component.h"

#include <vector>

#include "boarddb/board.h"
#include "boarddb/component.h"
#include "boarddb/copies.h"
#include "boarddb/extents.h"
#include "boarddb/text_string.h"
#include "boarddb/transform.h"
#include "boarddb/undo.h"
#include "boarddb/view_lengths.h"
#include "boarddb/walks.h"
#include "clearance/sweeps.h"
#include "common/cursor.h"
#include "common/messages.h"
#include "edit/change_records.h"
#include "edit/changed_objects.h"
#include "edit/edit_in_dialog.h"
#include "files/component_place.h"
#include "files/libraries.h"
#include "files/pattern_replacement.h"
#include "netlist/clearance_check.h"
#include "netlist/designators.h"

namespace kdx {

namespace {

// Turns what the user sets in a component's dialog into changes of the board. ChangeComponent
// takes an image of the component, has a copy of it edited and stores the difference; the pair of
// old and new image then tells ChangeMatchingComponents which others to change and how. Both go
// through StoreComponentChanges, so undo records, texts, turning and patterns are handled alike,
// and they share one PatternRun, so a pattern that failed on the edited component is not tried
// again. ChangeMatchingTexts does the same for designators or comments alone, with StoreText at
// its core.
constexpr int patternUpdateBox = 335;  // its tick alone has the others take their own patterns from the library anew

// Exchanges the patterns of one command. What stands in the way is said once; a pattern that doesn't fit the edited
// component is not given to the others either.
class PatternRun {
 public:
  bool forOthers = false;

  // Once stopped_ is set, later calls do nothing. Missing pads stop the run only while forOthers
  // is false, that is for the edited component; among the others just the one that doesn't fit is
  // passed over. If the third of ten others lacks pads, the message comes once and the remaining
  // seven are still tried.
  void Replace(Component* component, const std::string& pattern) {
    if (stopped_) return;
    switch (ReplaceComponentPattern(component, pattern)) {
      case PatternChange::Done: return;
      case PatternChange::NotInLibrary: stopped_ = true; return ShowComponentNotInLibraryMessage();
      case PatternChange::PadsMissing:
        if (!std::exchange(mismatchReported_, true)) ShowComponentMismatchMessage();
        stopped_ = !forOthers;
    }
  }

 private:
  bool stopped_ = false;
  bool mismatchReported_ = false;
};

// Expects the designator or the comment of its owner, or null, which is ignored. A designator is
// renamed first and `before` is taken after that, so RecordChanges compares with the text as
// RenameComponent left it. `now` is a copy, so computing its box leaves the caller's image alone.
void StoreText(TextString* text, ComponentText now) {
  if (!text) return;
  Component* owner = text->Owner;
  if (text == owner->Designator) RenameComponent(owner, now.Text);
  const ComponentText before(*text, *owner);
  ComputeStringBox(now);
  RecordChanges(text, now, before);
  StorePrimitive(text, now);
  (text == owner->Comment ? owner->ShowComment : owner->ShowDesignator) = now.Shown;
}

// The primitives are turned by the difference, and backwards unless the component is on the top
// layer: from 90 to 0 is -90 there and +90 elsewhere. Hence a flip must come before this. Without
// primitives only the stored angle changes.
void Turn(Component* component, Real rotation, bool withPrimitives) {
  if (rotation == component->Rotation) return;
  const Real turn = rotation - component->Rotation;
  const auto [x, y] = MiddleOf(GetOwnBox(component));
  if (withPrimitives)
    RotateComponentBy(component, GetComponentLayer(component) == TopLayer ? turn : -turn, x, y, false);
  SetComponentRotation(component, rotation);
}

// The texts come first, and `before` is taken after them. The caller adds the component to a
// ChangedArea before and after this call.
void StoreComponentChanges(Component* component, const ComponentImage& now, PatternRun& patterns) {
  StoreText(component->Designator, now.DesignatorImage);
  StoreText(component->Comment, now.CommentImage);
  const ComponentImage before(*component);
  RecordChanges(component, now, before);
  // Compared first, so that an unchanged tick leaves the selection of the members alone.
  if (IsPrimitiveSelected(&now) != IsPrimitiveSelected(component))
    IsPrimitiveSelected(&now) ? SelectComponentWithMembers(component) : DeselectComponentWithMembers(component);
  component->Unlocked = now.Unlocked;
  component->PrimitivesLocked = now.PrimitivesLocked;

  // Copied before the flip, the turn and the move, because RecordPlacement below needs the old
  // placement once all of them are done.
  const Placement placement = CopyPlacement(RecordKind::Component, component);
  if (now.Layer != before.Layer) FlipComponentAboutCenter(component);
  Turn(component, now.Rotation, !now.KeepPrimitivesOnRotate);
  // Last: both others go about the middle, and what was typed holds.
  if (now.X != before.X || now.Y != before.Y) MoveComponentTo(component, now.X, now.Y);
  // A component whose placement wasn't changed is not shifted, even if it was stored for another
  // value.
  if (now.X != before.X || now.Y != before.Y || now.Layer != before.Layer || now.Rotation != before.Rotation)
    ShiftOntoBoard(component);
  ComputeComponentBox(component);
  RecordPlacement(RecordKind::Component, component, placement);
  // Also runs with an unchanged name when a fresh copy from the library is wanted. The component
  // is in its final place by now.
  if (now.UpdatePatternFromLibrary || now.Pattern != before.Pattern) patterns.Replace(component, now.Pattern);
}

// All but the edited component, which has its values already. Whether any has changed.
bool ChangeMatchingComponents(const ComponentImage& before, const ComponentImage& now, const Component* edited,
                              PatternRun& patterns) {
  const bool updatePatterns = ChangeDialogData.FlagOf(patternUpdateBox);
  std::vector<PrimitiveHeader*> matching;
  ForEachComponent([&](Component* candidate) {
    if (candidate == edited || !MatchesMatchName(GetStringText(candidate->Designator))) return;
    ComponentImage image(*candidate);
    // This image only serves as a test and is dropped. With updatePatterns a component counts even
    // if no ticked value would differ.
    if (MatchesEdited(image, before) && (updatePatterns || CopyTicked(image, now))) matching.push_back(candidate);
  });
  // All are collected before the first is changed, as the question needs their number.
  if (!MayChangeAll(matching)) return false;
  const BusyCursor busy;
  patterns.forOthers = true;
  ChangedArea changed;
  for (PrimitiveHeader* record : matching) {
    auto* const component = static_cast<Component*>(record);
    ComponentImage image(*component);
    CopyTicked(image, now);
    // These two values are set directly and not left to the copy boxes.
    image.UpdatePatternFromLibrary = updatePatterns;
    image.KeepPrimitivesOnRotate = now.KeepPrimitivesOnRotate;
    changed.Add(component);
    StoreComponentChanges(component, image, patterns);
    changed.Add(component);
  }
  return true;
}

}  // namespace

// Null is ignored. The images `before` and `now` outlive the storing, since the component itself
// has its new values when the others are compared.
void ChangeComponent(Component* component) {
  if (!component) return;
  CaptionNetName.clear();
  const ComponentImage before(*component);
  ComponentImage now = before;
  const bool allMatching = EditComponentInDialog(now);
  if (!ChangeDialogAccepted) return;
  if (now.Pattern != before.Pattern) now.Pattern = NameInLibraries(now.Pattern);
  PatternRun patterns;
  {
    ChangedArea changed;
    changed.Add(component);
    StoreComponentChanges(component, now, patterns);
    changed.Add(component);
  }
  FinishChange(component);
  // ShiftOntoBoard may have moved the component away from what was typed. The message gives the
  // place it got, measured from the origin.
  const bool isTyped = now.X != before.X || now.Y != before.Y;
  if (isTyped && (component->X != now.X || component->Y != now.Y))
    ShowKeptOnBoardMessage(
        1, FormatViewLength(component->X - GetOriginX()) + ", " + FormatViewLength(component->Y - GetOriginY()));
  if (allMatching && ChangeMatchingComponents(before, now, component, patterns)) AskAndRunClearanceCheck();
}

// `which` selects the member, designator or comment, that is changed in each component. Components
// without that text are skipped, as is the owner of the edited one.
void ChangeMatchingTexts(const ComponentText& before, const ComponentText& now, TextString* Component::*which) {
  std::vector<PrimitiveHeader*> matching;
  ForEachComponent([&](Component* component) {
    TextString* const text = component->*which;
    if (!text || component == before.Owner) return;
    ComponentText image(*text, *component);
    if (MatchesEdited(image, before) && CopyTicked(image, now)) matching.push_back(text);
  });
  if (!MayChangeAll(matching)) return;
  const BusyCursor busy;
  ChangedArea changed;
  for (PrimitiveHeader* record : matching) {
    auto* const text = static_cast<TextString*>(record);
    ComponentText image(*text, *text->Owner);
    CopyTicked(image, now);
    // The whole component is added, before and after, and not just its text.
    changed.Add(text->Owner);
    StoreText(text, image);
    changed.Add(text->Owner);
  }
  if (HasStepChanges()) MarkBoardModified();
}

}  // namespace kdx
