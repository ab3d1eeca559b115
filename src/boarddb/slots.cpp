// slots.cpp: what the board database asks of the folders above it.
#include "boarddb/slots.h"

namespace kdx {

BoardSlots boardSlots;

void RedrawRecord(Record* record) {
  if (record && boardSlots.Redraw) boardSlots.Redraw(record);
}

void UndrawRecord(Record* record) {
  if (record && boardSlots.Undraw) boardSlots.Undraw(record);
}

void RedrawArea(const WorldBox& box) {
  if (boardSlots.RedrawBox) boardSlots.RedrawBox(box);
}

}  // namespace kdx
