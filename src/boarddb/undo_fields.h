// undo_fields.h: what recorded changes do to the fields of records. For the replay in undo_apply.cpp.
#pragma once

#include <string>

#include "boarddb/undo_changes.h"

namespace kdx {

void ShiftFirstPoint(Record* record, Length dx, Length dy);
void ShiftSecondPoint(Record* record, Length dx, Length dy);
void SwapRecordEnds(Record* record, bool x);  // their X, or their Y
void ExchangeRecordText(Record* record, std::string& text);
void ExchangeRoutedState(UndoRecord& record);
void SetRecordReference(UndoOp op, Record* record, Record* value);

}  // namespace kdx
