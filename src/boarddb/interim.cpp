// interim.cpp: what waits for the history that is being built.
#include "boarddb/board.h"
#include "boarddb/undo.h"

namespace kdx {

void ClearUndoStack() {}
void ClearRedoStack() {}

}  // namespace kdx
