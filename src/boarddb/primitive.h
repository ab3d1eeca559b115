// primitive.h: the accessors of what all primitives have in common.
#pragma once

#include "boarddb/records.h"

namespace kdx {

inline bool IsLinked(const Record* record) { return record && record->Place; }
inline bool IsPrimitive(const Record* record) {
  return record->Kind <= RecordKind::Component || record->Kind == RecordKind::Polygon;
}

// Any record.
inline int GetNumber(const Record* record) { return FieldOf(record, &Record::Number); }
inline void SetNumber(Record* record, int number) { SetField(record, &Record::Number, number); }

inline Net* GetNet(const PrimitiveHeader* p) { return FieldOf(p, &PrimitiveHeader::Net); }
// The same, but null for a net that was taken off the board: its copper keeps naming it, for undo.
inline Net* GetNetOnBoard(const PrimitiveHeader* p) { return IsLinked(GetNet(p)) ? GetNet(p) : nullptr; }
void SetNet(PrimitiveHeader* p, Net* net);  // a linked primitive is found by its net from then on

void SetPrimitiveLayer(PrimitiveHeader* p, int layer);  // the field only: the primitive stays in its list
inline void SetLayerMarks(PrimitiveHeader* p, int marks) { SetField(p, &PrimitiveHeader::LayerMarks, marks); }
inline int GetPrimitiveTag(const PrimitiveHeader* p) { return FieldOf(p, &PrimitiveHeader::Tag); }
inline void SetPrimitiveTag(PrimitiveHeader* p, int tag) { SetField(p, &PrimitiveHeader::Tag, tag); }

// Nothing is both locked and unlocked.
inline bool IsUnlocked(const PrimitiveHeader* p) { return FieldOf(p, &PrimitiveHeader::Unlocked, true); }
inline bool IsLocked(const PrimitiveHeader* p) { return !FieldOf(p, &PrimitiveHeader::Unlocked, false); }
inline void SetUnlocked(PrimitiveHeader* p, bool unlocked) { SetField(p, &PrimitiveHeader::Unlocked, unlocked); }
inline void LockPrimitive(PrimitiveHeader* p) { SetUnlocked(p, false); }

inline Component* GetOwnerComponent(const PrimitiveHeader* p) { return FieldOf(p, &PrimitiveHeader::Owner); }

// The status word. Its flags are read and changed with flags.h.
enum StatusFlag : std::uint16_t {
  SelectedFlag = 0x0010,
  MarkedFlag = 0x0020,             // already visited: sweeps of many commands
  SecondEndAttachedFlag = 0x0040,  // moving: the track's second end, or the whole pad, via or arc, goes along
  FirstEndAttachedFlag = 0x0080,   // moving: the track's first end goes along
  DragHorizontalFlag = 0x0200,     // moving: how the track ran
  DragVerticalFlag = 0x0400,
  TraceMarkFlag = 0x0800,  // tracing of copper by routing and dragging
  DragDiagonalFlag = 0x1000,
  ErrorMarkFlag = 0x8000,  // breaks a design rule
};

// To be called when a status word was changed other than by its setter.
void ErrorMarkChanged(PrimitiveHeader* p);

inline int GetPrimitiveStatus(const PrimitiveHeader* p) { return FieldOf(p, &PrimitiveHeader::Status); }
inline void SetPrimitiveStatus(PrimitiveHeader* p, int status) {
  if (!p) return;
  const int changed = p->Status ^ status;
  p->Status = static_cast<std::uint16_t>(status);
  if (changed & ErrorMarkFlag) ErrorMarkChanged(p);
}

}  // namespace kdx
