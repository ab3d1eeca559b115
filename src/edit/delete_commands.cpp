// delete_commands.cpp: the commands that delete single objects.
#include "edit/delete_commands.h"

#include "common/progress.h"
#include "common/texts.h"
#include "edit/component_choice.h"
#include "edit/deleting.h"
#include "edit/picking.h"
#include "edit/prompts.h"
#include "platform/input.h"

namespace kdx {
namespace {

// Pairs a finder or a prompt for one kind of object with the function that takes that kind off the
// board. The singular commands look once at the cursor and beep when nothing is found; the plural
// ones ask again after each deletion until the prompt returns false or the operation is aborted. T
// is deduced from both arguments, so a finder and a deleter of different kinds do not compile
// together. The item commands stand apart: their pick can be of several kinds, which DeleteItem
// sorts out.
template <class T>
void DeleteAtClick(T* (*find)(), void (*deleteIt)(T*)) {
  T* const found = find();
  found ? deleteIt(found) : Beep();
}

// The abort flag is tested before each prompt, so a deletion that aborts asks nothing more.
template <class T>
void DeleteUntilEscape(bool (*prompt)(T*&), void (*deleteIt)(T*)) {
  for (T* found = nullptr; !OperationAborted && prompt(found);) deleteIt(found);
}

}  // namespace

void DeleteTrackCommand() { DeleteAtClick(FindTrackAtClick, DeleteTrack); }
void DeleteViaCommand() { DeleteAtClick(FindViaAtClick, DeleteVia); }
void DeletePadCommand() { DeleteAtClick(FindBoardPadAtClick, DeletePad); }
void DeleteFillCommand() { DeleteAtClick(FindFillAtClick, DeleteFill); }
void DeleteStringCommand() { DeleteAtClick(FindFreeStringAtClick, DeleteString); }
void DeleteArcCommand() { DeleteAtClick(FindArcAtClick, DeleteArc); }
void DeleteComponentCommand() { DeleteAtClick(FindComponentAtClick, DeleteComponent); }
void DeleteItemCommand() { DeleteItem(PickItemForDelete()); }

void DeleteTracksCommand() { DeleteUntilEscape(PromptSelectTrack, DeleteTrack); }
void DeleteViasCommand() { DeleteUntilEscape(PromptSelectVia, DeleteVia); }
void DeletePadsCommand() { DeleteUntilEscape(PromptSelectBoardPad, DeletePad); }
void DeleteFillsCommand() { DeleteUntilEscape(PromptSelectFill, DeleteFill); }
void DeleteStringsCommand() { DeleteUntilEscape(PromptSelectString, DeleteString); }
void DeleteArcsCommand() { DeleteUntilEscape(PromptSelectArc, DeleteArc); }
void DeleteComponentsCommand() { DeleteUntilEscape(PromptSelectComponent, DeleteComponent); }

// A click that picks nothing only makes DeleteItem beep; the loop goes on.
void DeleteItemsCommand() {
  while (!OperationAborted && GetLocation(GetMessageText(383), NoTabAction)) DeleteItem(PickItemForDelete());
}

}  // namespace kdx
