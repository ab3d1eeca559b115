// delete_commands.cpp: the commands that delete single objects.
#include "edit/delete_commands.h"

#include "common/progress.h"
#include "common/texts.h"
#include "edit/component_choice.h"
#include "edit/deleting.h"
#include "edit/prompts.h"
#include "platform/input.h"

namespace kdx {
namespace {

template <class T>
void DeleteAtClick(void (*find)(), T*& picked, void (*deleteIt)(T*)) {
  find();
  picked ? deleteIt(picked) : Beep();
}

template <class T>
void DeleteUntilEscape(bool (*prompt)(), T*& picked, void (*deleteIt)(T*)) {
  while (!OperationAborted && prompt()) deleteIt(picked);
}

bool PromptItemToDelete(PickCode& code) {
  if (!GetLocation(GetMessageText(383), NoTabAction)) return false;
  code = PickItemForMove();
  return true;
}

}  // namespace

void DeleteTrackCommand() { DeleteAtClick(FindTrackAtClick, PickedTrack, DeleteTrack); }
void DeleteViaCommand() { DeleteAtClick(FindViaAtClick, PickedVia, DeleteVia); }
void DeletePadCommand() { DeleteAtClick(FindBoardPadAtClick, PickedPad, DeletePad); }
void DeleteFillCommand() { DeleteAtClick(FindFillAtClick, PickedFill, DeleteFill); }
void DeleteStringCommand() { DeleteAtClick(FindFreeStringAtClick, PickedString, DeleteString); }
void DeleteArcCommand() { DeleteAtClick(FindArcAtClick, PickedArc, DeleteArc); }
void DeleteComponentCommand() { DeleteAtClick(FindComponentAtClick, PickedComponent, DeleteComponent); }
void DeleteItemCommand() { DeleteByPickCode(PickItemForMove()); }

void DeleteTracksCommand() { DeleteUntilEscape(PromptSelectTrack, PickedTrack, DeleteTrack); }
void DeleteViasCommand() { DeleteUntilEscape(PromptSelectVia, PickedVia, DeleteVia); }
void DeletePadsCommand() { DeleteUntilEscape(PromptSelectBoardPad, PickedPad, DeletePad); }
void DeleteFillsCommand() { DeleteUntilEscape(PromptSelectFill, PickedFill, DeleteFill); }
void DeleteStringsCommand() { DeleteUntilEscape(PromptSelectString, PickedString, DeleteString); }
void DeleteArcsCommand() { DeleteUntilEscape(PromptSelectArc, PickedArc, DeleteArc); }
void DeleteComponentsCommand() { DeleteUntilEscape(PromptSelectComponent, PickedComponent, DeleteComponent); }

void DeleteItemsCommand() {
  for (PickCode code; !OperationAborted && PromptItemToDelete(code);) DeleteByPickCode(code);
}

}  // namespace kdx
