// changed_objects.cpp: records, draws and checks what a command has placed or changed.
#include "edit/changed_objects.h"

#include <array>

#include "boarddb/board.h"
#include "boarddb/extents.h"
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

void FinishChange(PrimitiveHeader* primitive, const WorldBox& before) {
  RedrawRecord(primitive);
  CheckClearance(primitive);
  const bool isComponent = primitive->Kind == RecordKind::Component;
  const WorldBox now = isComponent ? GetOwnBox(static_cast<Component*>(primitive)) : GetIndexBox(primitive);
  RecheckMarkedNear(std::array{before, now});
  MarkBoardModified();
}

}  // namespace kdx
