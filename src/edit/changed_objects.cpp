// changed_objects.cpp: records and draws what a command has placed or changed.
#include "edit/changed_objects.h"

#include "boarddb/board.h"
#include "boarddb/recorders.h"
#include "boarddb/slots.h"
#include "boarddb/undo.h"
#include "common/progress.h"
#include "common/slots.h"

namespace kdx {

void FinishPlacing(PrimitiveHeader* primitive) {
  RecordCreated(primitive->Kind, primitive);
  FinishChange(primitive);
}

void FinishChange(PrimitiveHeader* primitive) {
  RedrawRecord(primitive);
  if (HasStepChanges()) MarkBoardModified();
}

bool TakeBackStoppedWork() {
  if (!OperationAborted) return false;
  const AbortAside whole;
  AbandonUndoGroup();
  CallRedrawViewHook();
  return true;
}

}  // namespace kdx
