// box_index.cpp: where the primitives of a board lie.
#include "boarddb/box_index.h"

#include <algorithm>
#include <new>
#include <ranges>

#include "boarddb/extents.h"
#include "boarddb/places.h"
#include "boarddb/pool.h"

namespace kdx {

namespace {

// The first square covers the board area; the smallest have a side of a fifth of an inch.
constexpr std::int64_t wholeSize = std::int64_t{1} << 30, smallestSize = std::int64_t{1} << 21;

// Some boxes take long to work out.
WorldBox BoxOfMember(PrimitiveHeader* member) {
  const BoxPlace& place = member->OfBoxes;
  return place.Square ? place.Square->Entries[place.Number - 1].Box : GetPlaceBox(member);
}

WorldBox ComponentPlace(Component* component) {
  WorldBox box{component->X, component->Y, component->X, component->Y};
  for (TextString* text : {component->Designator, component->Comment})
    if (text) box = UnionBox(box, BoxOfMember(text));
  for (const ListHead* list : component->AllLists())
    for (Record* record = list->First; record; record = record->Next)
      box = UnionBox(box, BoxOfMember(static_cast<PrimitiveHeader*>(record)));
  return box;
}

// A square along one axis. Halves of it are halved in turn, so that a square has two of each axis: what is too long for
// one of them stands in a strip, and long lines beside each other keep apart.
struct Side {
  std::int64_t Start = 0, Size = wholeSize;

  bool HalfHolds(Length from, Length to) const {
    return Size / 2 >= smallestSize && Size / 2 >= std::int64_t{to} - from;
  }
  // Goes on to the half in which something begins: 0 or 1.
  int Halve(Length from) {
    Size /= 2;
    if (from < Start + Size) return 0;
    Start += Size;
    return 1;
  }
};

int TreeLayer(const PrimitiveHeader* primitive) {
  if (primitive->Kind == RecordKind::Via || primitive->Kind == RecordKind::Component) return 0;
  return IsBoardLayer(primitive->Layer) ? primitive->Layer : 0;
}

// Searches look a bucket further around: only what is painted beyond that counts.
WorldBox OwnPlace(const PrimitiveHeader* primitive) {
  if (primitive->Kind != RecordKind::Pad && primitive->Kind != RecordKind::Via && primitive->Kind != RecordKind::String)
    return GetIndexBox(primitive);
  return UnionBox(GetIndexBox(primitive), GrowBox(GetPaintedBox(primitive), -bucketSize));
}

}  // namespace

WorldBox GetPlaceBox(PrimitiveHeader* primitive) {
  return primitive->Kind == RecordKind::Component ? ComponentPlace(static_cast<Component*>(primitive))
                                                  : OwnPlace(primitive);
}

namespace {

constexpr WorldBox nowhere{maxCoordinate, maxCoordinate, -maxCoordinate, -maxCoordinate};

// The others stay: to number them anew would mean to look for them all over the memory.
void LeaveSquare(BoxPlace& place) {
  BoxSquare& square = *place.Square;
  square.Entries[place.Number - 1] = {nowhere, nullptr};
  ++square.Gone;
  for (; !square.Entries.empty() && !square.Entries.back().Primitive; --square.Gone) square.Entries.pop_back();
  --square.Tree->InTree;
}

void CloseGaps(BoxSquare& square) {
  std::erase_if(square.Entries, [](const BoxSquare::Entry& entry) { return !entry.Primitive; });
  std::uint32_t number = 0;
  for (const BoxSquare::Entry& entry : square.Entries) entry.Primitive->OfBoxes.Number = ++number;
  square.Gone = 0;
}

void CloseGaps(std::vector<PrimitiveHeader*>& waiting) {
  std::erase(waiting, nullptr);
  std::uint32_t number = 0;
  for (PrimitiveHeader* primitive : waiting) primitive->OfBoxes.Number = ++number;
}

// Of a tree in which nothing stands any more: what comes next may lie elsewhere.
void ForgetReach(BoxSquare& square) {
  if (square.Reach == nowhere) return;
  square.Reach = nowhere;
  for (BoxSquare* part : square.Parts)
    if (part) ForgetReach(*part);
}

}  // namespace

// Twice as many as there are: gaps are closed only when as many have gone.
void BoxIndex::MakeRoom(std::size_t more) {
  room_ += more;
  if (waiting_.capacity() < 2 * room_) waiting_.reserve(4 * room_);
}

void BoxIndex::Add(PrimitiveHeader* primitive) {
  BoxPlace& place = primitive->OfBoxes;
  if (place.Number || primitive->Kind > RecordKind::Component) return;
  if (waiting_.size() == waiting_.capacity()) CloseGaps(waiting_);
  waiting_.push_back(primitive);
  place.Number = static_cast<std::uint32_t>(waiting_.size());
}

void BoxIndex::Remove(PrimitiveHeader* primitive) {
  BoxPlace& place = primitive->OfBoxes;
  if (place.Square) {
    LeaveSquare(place);
  } else if (place.Number) {
    waiting_[place.Number - 1] = nullptr;
    while (!waiting_.empty() && !waiting_.back()) waiting_.pop_back();
  }
  place.Square = nullptr;
  place.Number = 0;
}

void BoxIndex::Clear() {
  waiting_ = {};
  room_ = 0;
  trees_ = {};
  squares_.clear();
}

namespace {

void Admit(BoxSquare& square, const PrimitiveHeader* primitive, const WorldBox& box) {
  const bool isFirst = square.Reach == nowhere;
  square.OnlyNet = isFirst || square.OnlyNet == primitive->Net ? primitive->Net : nullptr;
  square.Reach = UnionBox(square.Reach, box);
}

}  // namespace

BoxSquare& BoxIndex::SquareFor(const PrimitiveHeader* primitive, const WorldBox& box) {
  BoxSquare* const tree = &trees_[static_cast<std::size_t>(primitive->Kind)][TreeLayer(primitive)];
  BoxSquare* square = tree->Tree = tree;
  if (tree->InTree == 0) ForgetReach(*tree);
  Admit(*square, primitive, box);
  if (box.X1 < 0 || box.Y1 < 0 || box.X1 >= wholeSize || box.Y1 >= wholeSize) return *square;
  for (Side x, y;;) {
    const bool fitsX = x.HalfHolds(box.X1, box.X2), fitsY = y.HalfHolds(box.Y1, box.Y2);
    if (!fitsX && !fitsY) return *square;
    const int part = fitsX && (!fitsY || x.Size >= y.Size) ? x.Halve(box.X1) : 2 + y.Halve(box.Y1);
    if (!square->Parts[part]) {
      try {
        square->Parts[part] = &squares_.emplace_back();
      } catch (const std::bad_alloc&) {
        return *square;  // a larger square holds it as well
      }
    }
    square = square->Parts[part];
    square->Tree = tree;
    Admit(*square, primitive, box);
  }
}

void BoxIndex::PlaceWaiting() {
  for (; !waiting_.empty(); waiting_.pop_back()) {
    FetchAhead(std::views::reverse(waiting_), 0);
    PrimitiveHeader* const primitive = waiting_.back();
    if (!primitive) continue;
    const WorldBox box = GetPlaceBox(primitive);
    BoxSquare& square = SquareFor(primitive, box);
    if (2 * square.Gone > square.Entries.size()) CloseGaps(square);
    square.Entries.push_back({box, primitive});
    ++square.Tree->InTree;
    primitive->OfBoxes.Square = &square;
    primitive->OfBoxes.Number = static_cast<std::uint32_t>(square.Entries.size());
  }
}

void BoxIndex::SearchSquare(const BoxSquare& square, const WorldBox& box, FunctionRef<void(PrimitiveHeader*)> found,
                            const Net* unwanted) {
  for (const BoxSquare* here = &square; here;) {
    for (const BoxSquare::Entry& entry : here->Entries)
      if (BoxesOverlap(entry.Box, box) && entry.Primitive) found(entry.Primitive);
    const BoxSquare* next = nullptr;
    for (const BoxSquare* part : here->Parts) {
      if (!part || !IsSearched(*part, box, unwanted)) continue;
      if (next) SearchSquare(*next, box, found, unwanted);
      next = part;
    }
    here = next;
  }
}

void ForgetBox(PrimitiveHeader* primitive) {
  BoxIndex& boxes = PoolsOf(primitive).Boxes;
  boxes.Remove(primitive);
  boxes.Add(primitive);
}

}  // namespace kdx
