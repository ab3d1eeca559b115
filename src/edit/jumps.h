// jumps.h: the commands that take the cursor to a named place. They also work while another command waits for a point.
#pragma once

#include "common/length.h"

namespace kdx {

void JumpToAbsoluteOriginCommand();
void JumpToCurrentOriginCommand();
void JumpToLocationCommand();
void JumpToComponentCommand();
void JumpToNetCommand();  // to the nearest pad of the net
void JumpToPadCommand();
void JumpToStringCommand();

// Each call goes on to the next one; after the last one it beeps and the round begins anew.
void JumpToSelectionCommand();
void JumpToErrorCommand();

// Asks for a place as seen from the relative origin. False on Cancel.
bool AskJumpLocation(Length& x, Length& y);

}  // namespace kdx
