// change_commands.cpp: lets the user point at objects and opens their dialogs.
#include "edit/change_commands.h"

#include <string>

#include "boarddb/component.h"
#include "boarddb/undo.h"
#include "common/progress.h"
#include "common/texts.h"
#include "edit/change_component.h"
#include "edit/change_items.h"
#include "edit/component_choice.h"
#include "edit/picking.h"
#include "edit/polygon_items.h"
#include "edit/prompts.h"
#include "platform/input.h"

namespace kdx {

namespace {

// Finds an object by the last click or by prompting, opens an undo group and hands the object to
// its change dialog. The commands for one object go through this template, and those that ask
// again until Escape go through ChangeUntilEscape; both take the finder and the change function as
// plain function pointers of the same record type. The undo group is opened only once an object is
// found, so a miss leaves no empty step. Pads and items of mixed kinds have code of their own, for
// the name of the step and the choice of the dialog.
template <class T>
void ChangeAtClick(T* (*find)(), const std::string& undoGroup, void (*change)(T*)) {
  T* const found = find();
  if (!found) return;
  BeginUndoGroup(undoGroup);
  change(found);
}

// `nameOf` names the step of the history.
template <class T, class Name>
void ChangeUntilEscape(bool (*prompt)(T*&), Name nameOf, void (*change)(T*)) {
  // A prompt that returns true with a null pointer hit nothing, and the loop asks again.
  for (T* found = nullptr; !OperationAborted && prompt(found);)
    if (found) {
      // Each object gets its own undo group, so the changes can be undone one at a time. The name
      // is made before the change and therefore shows the old text or designator.
      BeginUndoGroup(nameOf(found));
      change(found);
    }
}

template <class T>
void ChangeUntilEscape(bool (*prompt)(T*&), const char* undoGroup, void (*change)(T*)) {
  // Wraps the fixed name in a function that ignores the object, so that there is one loop for both
  // forms. A string literal fits both overloads, and this one wins as the more specialised.
  ChangeUntilEscape(
      prompt, [=](const T*) { return undoGroup; }, change);
}

}  // namespace

void ChangeTrackCommand() { ChangeAtClick(FindTrackAtClick, "Change Track", ChangeTrack); }
void ChangeViaCommand() { ChangeAtClick(FindViaAtClick, "Change Via", ChangeVia); }
void ChangeFillCommand() { ChangeAtClick(FindFillAtClick, "Change Fill", ChangeFill); }
void ChangeArcCommand() { ChangeAtClick(FindArcAtClick, "Change Arc", ChangeArc); }
void ChangeStringCommand() { ChangeAtClick(FindFreeStringAtClick, "Change String", ChangeString); }
void ChangeComponentCommand() { ChangeAtClick(FindComponentAtClick, "Change Component", ChangeComponent); }

void ChangeItemCommand() {
  PrimitiveHeader* const item = PickItemForChange();
  if (!item) return;
  BeginUndoGroup("Change Item");
  // Kind decides which record the header belongs to, and each cast relies on it.
  switch (item->Kind) {
    case RecordKind::Track: return ChangeTrack(static_cast<Track*>(item));
    case RecordKind::Fill: return ChangeFill(static_cast<Fill*>(item));
    case RecordKind::Pad: return ChangePad(static_cast<Pad*>(item));
    case RecordKind::Via: return ChangeVia(static_cast<Via*>(item));
    case RecordKind::String: return ChangeString(static_cast<TextString*>(item));
    case RecordKind::Component: return ChangeComponent(static_cast<Component*>(item));
    // Polygons are reached through a table of functions instead of a direct call.
    case RecordKind::Polygon: return polygonItemSlots.Change(static_cast<Polygon*>(item));
    // Whatever has no case above is treated as an arc, so a new kind that PickItemForChange can
    // return needs its own case.
    default: return ChangeArc(static_cast<Arc*>(item));
  }
}

void ChangePadCommand() {
  Pad* const pad = FindAnyPadAtClick();
  if (!pad) return;
  const Component* owner = GetOwnerComponent(pad);
  // A pad of a component is named with its designator, as in "Change Pad U1-3"; a free pad has no
  // owner and gives "Change Pad 3".
  BeginUndoGroup("Change Pad " + (owner ? GetComponentDesignatorText(owner) + "-" : "") + pad->Name);
  ChangePad(pad);
}

void ChangeTracksCommand() { ChangeUntilEscape(PromptSelectTrack, "Change Track", ChangeTrack); }
void ChangeViasCommand() { ChangeUntilEscape(PromptSelectVia, "Change Via", ChangeVia); }
void ChangeFillsCommand() { ChangeUntilEscape(PromptSelectFill, "Change Fill", ChangeFill); }
void ChangeArcsCommand() { ChangeUntilEscape(PromptSelectArc, "Change Arc", ChangeArc); }

void ChangePadsCommand() {
  // The lambda gives the prompt the exact signature that the loop takes. The type has to be named,
  // because it cannot be deduced from a lambda for a function pointer parameter.
  ChangeUntilEscape<Pad>([](Pad*& pad) { return PromptSelectPad(pad); }, "Change Pad", ChangePad);
}

void ChangeStringsCommand() {
  const auto nameOf = [](const TextString* text) { return "Change String \"" + text->Text + "\""; };
  ChangeUntilEscape(PromptSelectString, nameOf, ChangeString);
}

void ChangeComponentsCommand() {
  const auto nameOf = [](const Component* component) { return "Change " + GetComponentDesignatorText(component); };
  ChangeUntilEscape(PromptSelectComponent, nameOf, ChangeComponent);
}

// Each round asks for a place and then runs the command for a single item there, so a miss only
// leads to the next question and each item has its own undo step.
void ChangeItemsCommand() {
  while (!OperationAborted && GetLocation(GetMessageText(382), NoTabAction)) ChangeItemCommand();
}

}  // namespace kdx
