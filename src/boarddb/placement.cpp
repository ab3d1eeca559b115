// placement.cpp: copies of where and how objects lie.
#include "boarddb/placement.h"

#include <cstring>
#include <new>

#include "boarddb/board.h"
#include "boarddb/extents.h"
#include "boarddb/fields.h"
#include "boarddb/undo_changes.h"
#include "common/progress.h"

namespace kdx {

namespace {

void VisitPlacement(Record* record, auto& visitor) {
  VisitRecord(*record, [&]<typename T>(T& whole) {
    ForEachField<T>([&](auto field) {
      if constexpr (field.isPlacement) visitor.Visit(field(whole), field.role);
    });
    if constexpr (std::is_same_v<T, Polygon>) {
      visitor.Visit(whole.LastVertex, FieldRole::Value);
      for (int i = 0; i < maxVertices; ++i) {
        visitor.Visit(whole.Vertices[i].X, FieldRole::X);
        visitor.Visit(whole.Vertices[i].Y, FieldRole::Y);
      }
    }
  });
}

struct Measure {
  std::size_t size = 0;
  void Visit(auto& value, FieldRole) { size += sizeof value; }
};

struct Copy {
  std::byte* to;
  void Visit(auto& value, FieldRole) {
    std::memcpy(to, &value, sizeof value);
    to += sizeof value;
  }
};

struct Comparison {
  const std::byte* with;
  bool isSame = true;
  void Visit(auto& value, FieldRole) {
    isSame = isSame && std::memcmp(with, &value, sizeof value) == 0;
    with += sizeof value;
  }
};

// Exchanges values with those of the record.
struct Exchange {
  std::byte* with;
  WorldPoint shift;  // of the board since they were copied
  void Visit(auto& value, FieldRole role) {
    const auto before = value;
    std::memcpy(&value, with, sizeof value);
    std::memcpy(with, &before, sizeof before);
    with += sizeof value;
    if constexpr (std::is_same_v<decltype(value), Length&>) value = ToLength(std::int64_t{value} + ShiftOf(role));
  }
  Length ShiftOf(FieldRole role) const {
    if (role == FieldRole::X || role == FieldRole::OutlineX) return shift.X;
    return role == FieldRole::Y || role == FieldRole::OutlineY ? shift.Y : 0;
  }
};

std::vector<Record*> MembersOf(Record* record) {
  std::vector<Record*> members;
  if (record->Kind == RecordKind::Component) {
    const auto& component = static_cast<Component&>(*record);
    for (Record* text : {component.Designator, component.Comment})
      if (text) members.push_back(text);
    for (const ListHead* list : component.AllLists())
      for (Record* member = list->First; member; member = member->Next) members.push_back(member);
  } else if (record->Kind == RecordKind::Polygon) {
    const auto& polygon = static_cast<const Polygon&>(*record);
    for (int i = 0; i <= polygon.LastVertex; ++i)
      if (polygon.CornerArcs[i]) members.push_back(polygon.CornerArcs[i]);
  }
  return members;
}

WorldPoint BoardShift() { return CurrentBoard ? CurrentBoard->Shift : WorldPoint(); }

WorldPoint ShiftSince(const Placement& placement) {
  const WorldPoint now = BoardShift(), then = placement.BoardShift;
  return {ToLength(std::int64_t{now.X} - then.X), ToLength(std::int64_t{now.Y} - then.Y)};
}

}  // namespace

Placement CopyPlacement(RecordKind, Record* primitive) {
  Placement placement;
  if (!primitive) return placement;
  placement.BoardShift = BoardShift();
  placement.Members = MembersOf(primitive);
  Measure measure;
  VisitPlacement(primitive, measure);
  for (Record* member : placement.Members) VisitPlacement(member, measure);
  placement.Values.resize(measure.size);
  Copy copy{placement.Values.data()};
  VisitPlacement(primitive, copy);
  for (Record* member : placement.Members) VisitPlacement(member, copy);
  return placement;
}

void ExchangePlacement(Record* primitive, Placement& placement) {
  if (!primitive || placement.Values.empty()) return;
  const WorldPoint shift = ShiftSince(placement);
  placement.BoardShift = BoardShift();
  Exchange exchange{placement.Values.data(), shift};
  VisitPlacement(primitive, exchange);
  ShapeChanged(static_cast<PrimitiveHeader*>(primitive));
  for (Record* member : placement.Members) {
    VisitPlacement(member, exchange);
    ShapeChanged(static_cast<PrimitiveHeader*>(member));
  }
  if (shift == WorldPoint()) return;
  // Boxes are rounded, and that depends on where they lie.
  for (Record* member : placement.Members)
    if (member->Kind == RecordKind::String) UpdateStringBox(static_cast<TextString*>(member));
  if (primitive->Kind == RecordKind::String) UpdateStringBox(static_cast<TextString*>(primitive));
  if (primitive->Kind == RecordKind::Component) ComputeComponentBox(static_cast<Component*>(primitive));
}

void RestorePlacement(RecordKind, Record* primitive, Placement before) { ExchangePlacement(primitive, before); }

void RestoreMembers(Record* primitive, const Placement& before, FunctionRef<Record*(Record*)> standIn) {
  Placement own = before;
  const auto sizeOf = [](Record* record) {
    Measure measure;
    VisitPlacement(record, measure);
    return measure.size;
  };
  Exchange exchange{own.Values.data() + sizeOf(primitive), ShiftSince(own)};
  for (Record* member : own.Members) {
    if (Record* const copy = standIn(member))
      VisitPlacement(copy, exchange);
    else
      exchange.with += sizeOf(member);
  }
}

namespace {

bool LiesAsIn(const Placement& placement, Record* primitive) {
  Comparison comparison{placement.Values.data()};
  VisitPlacement(primitive, comparison);
  for (Record* member : placement.Members) VisitPlacement(member, comparison);
  return comparison.isSame;
}

}  // namespace

void RecordPlacement(RecordKind kind, Record* primitive, Placement before) {
  if (!primitive || LiesAsIn(before, primitive)) return;
  UndoRecord record(kind, UndoOp::Placed, primitive);
  try {
    record.Place = new Placement(std::move(before));
  } catch (const std::bad_alloc&) {
    return ReportOutOfMemory();
  }
  for (Record* member : record.Place->Members) KeepRecord(member);
  AppendUndoRecord(record);
}

}  // namespace kdx
