// backtrack.h: the steps back of interactive track placing.
#pragma once

#include "boarddb/records.h"

namespace kdx {

enum BacktrackKind : std::uint8_t { BacktrackTrack = 0, BacktrackVia = 1, BacktrackArc = 2, BacktrackPad = 4 };

struct BacktrackEntry {
  BacktrackEntry* Next = nullptr;
  BacktrackEntry* Prev = nullptr;
  BacktrackKind Kind = BacktrackTrack;
  Length X = 0, Y = 0;  // where to return to
  int Layer = 0;
  Record* Primitive = nullptr;  // placed from that point; null for none
};

void PushBacktrack(BacktrackEntry*& stack, BacktrackKind kind, Length x, Length y, int layer, Record* primitive);
// Takes the last primitive off the board, recorded, and gives point and layer back. An empty stack leaves them alone.
void PopBacktrack(BacktrackEntry*& stack, Length& x, Length& y, int& layer);
void FreeBacktrack(BacktrackEntry*& stack);  // the entries, not the primitives

}  // namespace kdx
