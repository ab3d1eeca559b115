// changed_objects.cpp: records, draws and checks what a command has placed, and draws what it has changed.
#include "edit/changed_objects.h"

#include "boarddb/board.h"
#include "boarddb/recorders.h"
#include "boarddb/slots.h"
#include "netlist/clearance_check.h"

namespace kdx {

void FinishPlacing(PrimitiveHeader* primitive) {
  RecordCreated(primitive->Kind, primitive);
  RedrawRecord(primitive);
  CheckClearance(primitive);
  MarkBoardModified();
}

void FinishChange(PrimitiveHeader* primitive) {
  RedrawRecord(primitive);
  MarkBoardModified();
}

}  // namespace kdx
