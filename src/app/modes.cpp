// modes.cpp: the values of all modes between commands.
#include "app/modes.h"

#include "boarddb/board.h"
#include "boarddb/undo.h"
#include "clearance/current_net.h"
#include "edit/prompts.h"
#include "view/draw_state.h"
#include "view/point_input.h"

namespace kdx {

void PutModesAtRest() {
  UndoRecordingOn = false;
  SetCurrentNet(nullptr);
  SetCurrentPolygon(nullptr);
  AlignMode = AlignmentMasterSet = false;
  ResetDrawState();
  ClearWorkInProgress();
}

}  // namespace kdx
