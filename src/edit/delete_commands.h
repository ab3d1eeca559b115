// delete_commands.h: the commands that delete single objects.
#pragma once

namespace kdx {

// What lies at the cursor; a beep when there is nothing.
void DeleteTrackCommand();
void DeleteViaCommand();
void DeletePadCommand();
void DeleteFillCommand();
void DeleteStringCommand();
void DeleteArcCommand();
void DeleteComponentCommand();
void DeleteItemCommand();

// What the user clicks, until Escape.
void DeleteTracksCommand();
void DeleteViasCommand();
void DeletePadsCommand();
void DeleteFillsCommand();
void DeleteStringsCommand();
void DeleteArcsCommand();
void DeleteComponentsCommand();
void DeleteItemsCommand();

}  // namespace kdx
