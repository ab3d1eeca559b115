// change_commands.cpp: lets the user point at objects and opens their dialogs.
#include "edit/change_commands.h"

#include <string>

#include "boarddb/component.h"
#include "boarddb/pad.h"
#include "boarddb/text_string.h"
#include "boarddb/undo.h"
#include "common/progress.h"
#include "common/texts.h"
#include "edit/change_component.h"
#include "edit/change_items.h"
#include "edit/component_choice.h"
#include "edit/picking.h"
#include "edit/prompts.h"
#include "platform/input.h"

namespace kdx {

namespace {

template <class T>
void ChangeAtClick(void (*find)(), T*& picked, const std::string& undoGroup, void (*change)()) {
  find();
  if (!picked) return;
  BeginUndoGroup(undoGroup);
  change();
}

template <class T>
void ChangeUntilEscape(bool (*prompt)(), T*& picked, const std::string& undoGroup, void (*change)()) {
  while (!OperationAborted && prompt())
    if (picked) {
      BeginUndoGroup(undoGroup);
      change();
    }
}

void ChangePickedItem() {
  const PickCode item = PickItemForChange();
  if (item == PickCode::Nothing) return;
  BeginUndoGroup("Change Item");
  switch (item) {
    case PickCode::TrackEnd:
    case PickCode::Track: return ChangeTrack();
    case PickCode::Fill: return ChangeFill();
    case PickCode::Pad: return ChangePad();
    case PickCode::Via: return ChangeVia();
    case PickCode::String: return ChangeString();
    case PickCode::Arc: return ChangeArc();
    case PickCode::Component: return ChangeComponent();
    case PickCode::Nothing: return;
  }
}

}  // namespace

void ChangeTrackCommand() { ChangeAtClick(FindTrackAtClick, PickedTrack, "Change Track", ChangeTrack); }
void ChangeViaCommand() { ChangeAtClick(FindViaAtClick, PickedVia, "Change Via", ChangeVia); }
void ChangeFillCommand() { ChangeAtClick(FindFillAtClick, PickedFill, "Change Fill", ChangeFill); }
void ChangeArcCommand() { ChangeAtClick(FindArcAtClick, PickedArc, "Change Arc", ChangeArc); }
void ChangeStringCommand() { ChangeAtClick(FindFreeStringAtClick, PickedString, "Change String", ChangeString); }
void ChangeComponentCommand() {
  ChangeAtClick(FindComponentAtClick, PickedComponent, "Change Component", ChangeComponent);
}
void ChangeItemCommand() { ChangePickedItem(); }

void ChangePadCommand() {
  FindAnyPadAtClick();
  if (!PickedPad) return;
  const Component* owner = GetOwnerComponent(PickedPad);
  BeginUndoGroup("Change Pad " + (owner ? GetComponentDesignatorText(owner) + "-" : "") + PickedPad->Name);
  ChangePad();
}

void ChangeTracksCommand() { ChangeUntilEscape(PromptSelectTrack, PickedTrack, "Change Track", ChangeTrack); }
void ChangeViasCommand() { ChangeUntilEscape(PromptSelectVia, PickedVia, "Change Via", ChangeVia); }
void ChangeFillsCommand() { ChangeUntilEscape(PromptSelectFill, PickedFill, "Change Fill", ChangeFill); }
void ChangeArcsCommand() { ChangeUntilEscape(PromptSelectArc, PickedArc, "Change Arc", ChangeArc); }

void ChangePadsCommand() {
  ChangeUntilEscape([] { return PromptSelectPad(); }, PickedPad, "Change Pad", ChangePad);
}

void ChangeStringsCommand() {
  while (!OperationAborted && PromptSelectString())
    if (PickedString) {
      BeginUndoGroup("Change String \"" + PickedString->Text + "\"");
      ChangeString();
    }
}

void ChangeComponentsCommand() {
  while (!OperationAborted && PromptSelectComponent())
    if (PickedComponent) {
      BeginUndoGroup("Change " + GetComponentDesignatorText(PickedComponent));
      ChangeComponent();
    }
}

void ChangeItemsCommand() {
  while (!OperationAborted && GetLocation(GetMessageText(382), NoTabAction)) ChangePickedItem();
}

}  // namespace kdx
