// change_commands.h: the Change commands. Each object is a step of the history.
#pragma once

namespace kdx {

// At the last click.
void ChangeTrackCommand();
void ChangeViaCommand();
void ChangePadCommand();
void ChangeFillCommand();
void ChangeArcCommand();
void ChangeStringCommand();
void ChangeComponentCommand();
void ChangeItemCommand();  // whatever lies there; also the double click

// One after the other, until Escape.
void ChangeTracksCommand();
void ChangeViasCommand();
void ChangePadsCommand();
void ChangeFillsCommand();
void ChangeArcsCommand();
void ChangeStringsCommand();
void ChangeComponentsCommand();
void ChangeItemsCommand();

}  // namespace kdx
