// undo_fields.h: what recorded changes do to the fields of records. For the replay in undo_apply.cpp.
#pragma once

#include <string>

#include "boarddb/undo_changes.h"

namespace kdx {

void AddToField(UndoOp op, Record* record, int difference);  // the field that the operation changes in its kind
void ShiftFirstPoint(Record* record, Length dx, Length dy);
void ShiftSecondPoint(Record* record, Length dx, Length dy);
void SwapRecordEnds(Record* record, bool x);  // their X, or their Y
// A turn about the object's own position; a component turns about its reference point, backwards in reverse order.
void TurnRecord(Record* record, Real from, Real to, bool mirror, bool takeBack);
void ChangeRecordAngle(Record* record, Real from, Real to, bool endAngle);
void ExchangeRecordText(Record* record, std::string& text);
void ExchangeRoutedState(UndoRecord& record);
void SetRecordReference(UndoOp op, Record* record, Record* value);

}  // namespace kdx
