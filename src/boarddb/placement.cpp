// placement.cpp: copies of where and how objects lie.
#include "boarddb/placement.h"

#include <cstring>
#include <utility>

#include "boarddb/board.h"
#include "boarddb/extents.h"
#include "boarddb/fields.h"
#include "boarddb/lists.h"
#include "boarddb/places.h"
#include "boarddb/slots.h"
#include "boarddb/undo_changes.h"
#include "common/progress.h"

namespace kdx {

namespace {

// Saves where a record and its members lie as one run of bytes, and compares, swaps or puts back
// that state. VisitPlacement passes the placement fields to a visitor in a fixed order, and the
// visitors below measure, copy, compare, restore or exchange them. The bytes carry no field names,
// so whoever reads them must walk the same fields in the same order. CopyPlacement writes a Head,
// the member pointers, and then the values. RecordPlacement hands such a copy to the undo history
// or, if that fails, puts it back. Head keeps the shift of the board, so that older coordinates
// can be brought up to date.
void VisitPlacement(Record* record, auto& visitor) {
  VisitRecord(*record, [&]<typename T>(T& whole) {
    ForEachField<T>([&](auto field) {
      if constexpr (field.isPlacement) visitor.Visit(field(whole), field.role);
    });
    if constexpr (std::is_same_v<T, Polygon>) {
      visitor.Visit(whole.LastVertex, FieldRole::Value);
      // Goes through maxVertices and not only to LastVertex, so that the number of bytes stays the
      // same when LastVertex has changed since the copy.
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

// After the first difference nothing more is compared, but `with` still advances. Reals are
// compared by their bytes, so 0 and -0 differ.
struct Comparison {
  const std::byte* with;
  bool isSame = true;
  void Visit(auto& value, FieldRole) {
    isSame = isSame && std::memcmp(with, &value, sizeof value) == 0;
    with += sizeof value;
  }
};

struct Restore {
  const std::byte* from;
  WorldPoint shift;  // of the board since they were copied
  void Visit(auto& value, FieldRole role) {
    std::memcpy(&value, from, sizeof value);
    from += sizeof value;
    // Only values of type Length move with the board. An X saved as 1000 comes back as 1200 if the
    // board has been shifted by 200 since; angles and layers come back as they were.
    if constexpr (std::is_same_v<decltype(value), Length&>) value = ToLength(std::int64_t{value} + ShiftOf(role));
  }
  Length ShiftOf(FieldRole role) const {
    if (role == FieldRole::X || role == FieldRole::OutlineX) return shift.X;
    return role == FieldRole::Y || role == FieldRole::OutlineY ? shift.Y : 0;
  }
};

struct Exchange {
  std::byte* with;
  WorldPoint shift;
  void Visit(auto& value, FieldRole role) {
    const auto before = value;
    // Reads the saved value before the next line overwrites it. What goes into the placement is
    // unshifted, which fits the new BoardShift that ExchangePlacement writes in its head.
    Restore{with, shift}.Visit(value, role);
    std::memcpy(with, &before, sizeof before);
    with += sizeof value;
  }
};

// CopyPlacement calls this twice, first to count and measure and then to write, so the order and
// the choice of members must be the same in both passes. Missing texts and corner arcs are left
// out and not counted.
void VisitMembers(Record* record, auto visit) {
  if (record->Kind == RecordKind::Component) {
    const auto& component = static_cast<Component&>(*record);
    for (Record* text : {component.Designator, component.Comment})
      if (text) visit(text);
    for (const ListHead* list : component.AllLists())
      for (Record* member = list->First; member; member = member->Next) visit(member);
  } else if (record->Kind == RecordKind::Polygon) {
    const auto& polygon = static_cast<const Polygon&>(*record);
    for (int i = 0; i <= polygon.LastVertex; ++i)
      if (polygon.CornerArcs[i]) visit(polygon.CornerArcs[i]);
  }
}

// Copies the bytes out, since a value inside a placement need not be aligned for its type.
template <typename T>
T Read(const std::byte* from) {
  T value;
  std::memcpy(&value, from, sizeof value);
  return value;
}

// What a placement begins with. The members come next, then the values of the record and of each member.
struct Head {
  WorldPoint BoardShift;  // how far the whole board had been moved by then
  std::uint32_t MemberCount;
};

// The values start behind the pointers, so the Head must be written before this is called.
const std::byte* ValuesOf(const std::byte* placement) {
  return placement + sizeof(Head) + Read<Head>(placement).MemberCount * sizeof(Record*);
}
std::byte* ValuesOf(std::byte* placement) {
  return const_cast<std::byte*>(ValuesOf(static_cast<const std::byte*>(placement)));
}

// Without a current board the shift counts as zero.
WorldPoint BoardShift() { return CurrentBoard ? CurrentBoard->Shift : WorldPoint(); }

WorldPoint ShiftSince(WorldPoint then) {
  const WorldPoint now = BoardShift();
  return {ToLength(std::int64_t{now.X} - then.X), ToLength(std::int64_t{now.Y} - then.Y)};
}

}  // namespace

// Goes by the saved pointers, not by the lists as they are now, so members added or reordered
// since do not put the values out of step. The records pointed to must still exist.
void ForEachPlacedMember(const std::byte* placement, FunctionRef<void(Record*)> visit) {
  const std::byte* member = placement + sizeof(Head);
  for (std::uint32_t left = Read<Head>(placement).MemberCount; left > 0; --left, member += sizeof(Record*))
    visit(Read<Record*>(member));
}

void CopyPlacement(Record* primitive, Placement& to) {
  // A null primitive leaves the placement empty, which RecordPlacement and RestorePlacement take
  // as nothing to do. Clearing keeps the memory for the next use.
  to.clear();
  if (!primitive) return;
  Head head{BoardShift(), 0};
  Measure measure;
  VisitPlacement(primitive, measure);
  VisitMembers(primitive, [&](Record* member) {
    ++head.MemberCount;
    VisitPlacement(member, measure);
  });
  // Sized once, after measuring; the pointers into the data taken below would not survive another
  // growth.
  to.resize(sizeof head + head.MemberCount * sizeof(Record*) + measure.size);
  std::memcpy(to.data(), &head, sizeof head);
  std::byte* place = to.data() + sizeof head;
  Copy copy{ValuesOf(to.data())};
  VisitPlacement(primitive, copy);
  VisitMembers(primitive, [&](Record* member) {
    std::memcpy(place, &member, sizeof member);
    place += sizeof member;
    VisitPlacement(member, copy);
  });
}

Placement CopyPlacement(RecordKind, Record* primitive) {
  Placement placement;
  CopyPlacement(primitive, placement);
  return placement;
}

// Afterwards the placement holds the state that the primitive had before the call, so a second
// call brings that back. One Exchange runs through the record and then its members, in the order
// in which they were saved.
void ExchangePlacement(Record* primitive, std::byte* placement) {
  Head head = Read<Head>(placement);
  const WorldPoint shift = ShiftSince(head.BoardShift);
  head.BoardShift = BoardShift();
  std::memcpy(placement, &head, sizeof head);
  Exchange exchange{ValuesOf(placement), shift};
  const bool hasMoved = shift != WorldPoint();
  VisitPlacement(primitive, exchange);
  ShapeChanged(static_cast<PrimitiveHeader*>(primitive));
  ForEachPlacedMember(placement, [&](Record* member) {
    VisitPlacement(member, exchange);
    ShapeChanged(static_cast<PrimitiveHeader*>(member));
    // Boxes are rounded, and that depends on where they lie.
    if (hasMoved && member->Kind == RecordKind::String) UpdateStringBox(static_cast<TextString*>(member));
  });
  // If the board has not moved, the exchanged boxes are exact and stay. Otherwise the strings are
  // measured anew, and a component's box comes last, after those of its texts.
  if (!hasMoved) return;
  if (primitive->Kind == RecordKind::String) UpdateStringBox(static_cast<TextString*>(primitive));
  if (primitive->Kind == RecordKind::Component) ComputeComponentBox(static_cast<Component*>(primitive));
}

// Takes the placement by value because the exchange overwrites it; the caller's own copy stays as
// it was.
void RestorePlacement(RecordKind, Record* primitive, Placement before) {
  if (primitive && !before.empty()) ExchangePlacement(primitive, before.data());
}

void RestoreCopies(Record* primitive, const std::byte* before, FunctionRef<Record*(Record*)> copyOf) {
  Restore restore{ValuesOf(before), ShiftSince(Read<Head>(before).BoardShift)};
  const auto visit = [&](Record* record) {
    // When there is no copy of a record, its values are measured and skipped, so that the next
    // record still finds its own.
    if (Record* const copy = copyOf(record)) return VisitPlacement(copy, restore);
    Measure measure;
    VisitPlacement(record, measure);
    restore.from += measure.size;
  };
  visit(primitive);
  ForEachPlacedMember(before, visit);
}

namespace {

// Members added since the copy are not noticed, as only the saved ones are compared.
bool LiesAsIn(const Placement& placement, Record* primitive) {
  Comparison comparison{ValuesOf(placement.data())};
  VisitPlacement(primitive, comparison);
  ForEachPlacedMember(placement.data(), [&](Record* member) { VisitPlacement(member, comparison); });
  return comparison.isSame;
}

// Takes no memory.
void PutBack(PrimitiveHeader* primitive, const Placement& before) {
  // Taken before the change, so that both the place it leaves and the one it returns to are
  // redrawn.
  const WorldBox left = GetPictureBox(primitive);
  // Each record serves as its own copy, so the values go back into the same records and `before`
  // stays unchanged.
  RestoreCopies(primitive, before.data(), [](Record* record) { return record; });
  ShapeChanged(primitive);
  ForEachPlacedMember(before.data(), [](Record* member) { ShapeChanged(static_cast<PrimitiveHeader*>(member)); });
  if (HasLostItsLength(primitive)) AddAsItStands(primitive);
  if (IsOnList(primitive) && !primitive->Owner) PutInPlace(primitive);
  RedrawArea(UnionBox(left, GetPictureBox(primitive)));
}

}  // namespace

void RecordPlacement(RecordKind, Record* primitive, const Placement& before) {
  // A primitive that lies as before gets no entry in the history.
  if (!primitive || before.empty() || LiesAsIn(before, primitive)) return;
  if (AppendPlacement(primitive, before)) return;
  PutBack(static_cast<PrimitiveHeader*>(primitive), before);
  ReportOutOfMemory();
}

}  // namespace kdx
