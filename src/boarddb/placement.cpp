// placement.cpp: copies of where and how objects lie.
#include "boarddb/placement.h"

#include <cstring>
#include <new>

#include "boarddb/board.h"
#include "boarddb/extents.h"
#include "boarddb/undo_changes.h"

namespace kdx {

namespace {

// What a placement holds of each kind, in this order.
template <typename Visitor>
void VisitPlacement(Record* record, Visitor& v) {
  switch (record->Kind) {
    case RecordKind::Pad: {
      auto& pad = static_cast<Pad&>(*record);
      v.Points(pad.X, pad.Y);
      v.Values(pad.Layer, pad.Rotation, pad.TopShape, pad.BottomShape, pad.TopSizeX, pad.TopSizeY, pad.BottomSizeX,
               pad.BottomSizeY);
      break;
    }
    case RecordKind::Track: {
      auto& track = static_cast<Track&>(*record);
      v.Points(track.X1, track.Y1, track.X2, track.Y2);
      v.Values(track.Layer);
      break;
    }
    case RecordKind::Via: {
      auto& via = static_cast<Via&>(*record);
      v.Points(via.X, via.Y);
      v.Values(via.DrillPair);
      break;
    }
    case RecordKind::String: {
      auto& text = static_cast<TextString&>(*record);
      v.Points(text.X, text.Y, text.BoxX1, text.BoxY1, text.BoxX2, text.BoxY2);
      v.Values(text.Layer, text.Rotation, text.Mirrored);
      break;
    }
    case RecordKind::Fill: {
      auto& fill = static_cast<Fill&>(*record);
      v.Points(fill.X1, fill.Y1, fill.X2, fill.Y2);
      v.Values(fill.Layer);
      break;
    }
    case RecordKind::Arc: {
      auto& arc = static_cast<Arc&>(*record);
      v.Points(arc.X, arc.Y, arc.StartX, arc.StartY, arc.EndX, arc.EndY);
      v.Values(arc.Layer, arc.StartAngle, arc.EndAngle);
      break;
    }
    case RecordKind::Component: {
      auto& part = static_cast<Component&>(*record);
      v.Points(part.X, part.Y, part.BoxX1, part.BoxY1, part.BoxX2, part.BoxY2);
      v.Values(part.Layer, part.Rotation);
      break;
    }
    case RecordKind::Polygon: {
      auto& polygon = static_cast<Polygon&>(*record);
      v.Points(polygon.BoxX1, polygon.BoxY1, polygon.BoxX2, polygon.BoxY2);
      v.Values(polygon.Layer, polygon.LastVertex);
      for (int i = 0; i < maxVertices; ++i) v.Points(polygon.Vertices[i].X, polygon.Vertices[i].Y);
      break;
    }
    default: break;
  }
}

struct Measure {
  std::size_t size = 0;
  void Points(auto&... values) { size += (sizeof(values) + ...); }
  void Values(auto&... values) { size += (sizeof(values) + ...); }
};

struct Copy {
  std::byte* to;
  void Put(const auto& value) {
    std::memcpy(to, &value, sizeof value);
    to += sizeof value;
  }
  void Points(auto&... values) { (Put(values), ...); }
  void Values(auto&... values) { (Put(values), ...); }
};

// Exchanges values with those of the record.
struct Exchange {
  std::byte* with;
  WorldPoint shift;  // of the board since they were copied
  void Swap(auto& value) {
    const auto before = value;
    std::memcpy(&value, with, sizeof value);
    std::memcpy(with, &before, sizeof before);
    with += sizeof value;
  }
  void Points() {}
  void Points(Length& x, Length& y, auto&... others) {
    Values(x, y);
    x = ToLength(std::int64_t{x} + shift.X);
    y = ToLength(std::int64_t{y} + shift.Y);
    Points(others...);
  }
  void Values(auto&... values) { (Swap(values), ...); }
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

void RecordPlacement(RecordKind kind, Record* primitive, Placement before) {
  if (!primitive) return;
  UndoRecord record(kind, UndoOp::Placed, primitive);
  try {
    if (CopyPlacement(kind, primitive).Values == before.Values) return;
    record.Place = new Placement(std::move(before));
  } catch (const std::bad_alloc&) {  // the command goes on without this record
    return;
  }
  for (Record* member : record.Place->Members) KeepRecord(member);
  AppendUndoRecord(record);
}

}  // namespace kdx
