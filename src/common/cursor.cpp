// cursor.cpp: sets the mouse cursor and counts the busy periods.
#include "common/cursor.h"

#include "common/options.h"
#include "platform/input.h"

namespace kdx {

namespace {
// Shows a cursor and keeps its kind in Options. Nested BusyCursor objects share a depth count, so
// only the outermost saves and restores.
constexpr int arrow = 0, hourglass = 4;
int busyDepth = 0;
int kindBefore = 0;
bool workBefore = false;
}  // namespace

void SetCursorKind(int kind) {
  Options->CursorKind = kind;
  ShowCursorKind(kind);
}

int GetCursorKind() { return Options->CursorKind; }

BusyCursor::BusyCursor() {
  if (busyDepth++ == 0) {
    // An hourglass is not saved, or it would stay after the work.
    kindBefore = GetCursorKind() == hourglass ? arrow : GetCursorKind();
    workBefore = Options->WorkInProgress;
  }
  SetCursorKind(hourglass);
  Options->WorkInProgress = true;
}

BusyCursor::~BusyCursor() {
  if (--busyDepth > 0) return;
  SetCursorKind(kindBefore);
  Options->WorkInProgress = workBefore;
}

}  // namespace kdx
