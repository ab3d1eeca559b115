// undo_fields.h: what recorded changes do to the fields of records. For the replay in undo_apply.cpp.
#pragma once

#include <string>

#include "boarddb/undo_changes.h"

namespace kdx {

// Where the record lies, its sizes and all that is kept as differences: as the change left it, or taken back. The
// record may also be a copy of the changed one.
void ChangeShape(const UndoRecord& change, Record* record, bool takeBack);
void ExchangeRecordText(Record* record, std::string& text);
void ExchangeRoutedState(UndoRecord& record);
void SetRecordReference(UndoOp op, Record* record, Record* value);

}  // namespace kdx
