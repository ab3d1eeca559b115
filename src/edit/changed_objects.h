// changed_objects.h: what follows when a command has placed or changed an object, the same for all commands.
#pragma once

#include "boarddb/records.h"

namespace kdx {

// For a primitive that was just added to the board, with its net and connection set: records it as created, draws it
// and marks the board modified.
void FinishPlacing(PrimitiveHeader* primitive);

// For an object whose change is recorded already: draws it and marks the board modified.
void FinishChange(PrimitiveHeader* primitive);

// Whether the user has stopped the work of the command. All that its step has done is taken back then.
bool TakeBackStoppedWork();

}  // namespace kdx
