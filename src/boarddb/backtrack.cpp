// backtrack.cpp: the steps back of interactive track placing.
#include "boarddb/backtrack.h"

#include <new>

#include "boarddb/lists.h"
#include "boarddb/recorders.h"
#include "boarddb/slots.h"

namespace kdx {

// The newest entry is the head: Next leads to older steps, Prev to newer ones. Without memory the
// step is not kept, and the stack stays as it was.
void PushBacktrack(BacktrackEntry*& stack, BacktrackKind kind, Length x, Length y, int layer, Record* primitive) {
  auto* entry = new (std::nothrow) BacktrackEntry{stack, nullptr, kind, x, y, layer, primitive};
  if (!entry) return;
  if (stack) stack->Prev = entry;
  stack = entry;
}

void PopBacktrack(BacktrackEntry*& stack, Length& x, Length& y, int& layer) {
  BacktrackEntry* entry = stack;
  if (!entry) return;
  x = entry->X;
  y = entry->Y;
  layer = entry->Layer;
  if (Record* primitive = entry->Primitive) {
    // The primitive is undrawn while it is still on the board, then taken off its list, and
    // recorded last. It is not deleted here, as the recorder gets the pointer.
    UndrawRecord(primitive);
    RemoveRecord(primitive);
    RecordDeleted(primitive->Kind, primitive);
  }
  stack = entry->Next;
  if (stack) stack->Prev = nullptr;
  delete entry;
}

// Leaves the stack null, ready for the next push.
void FreeBacktrack(BacktrackEntry*& stack) {
  while (BacktrackEntry* entry = stack) {
    stack = entry->Next;
    delete entry;
  }
}

}  // namespace kdx
