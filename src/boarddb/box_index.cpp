// box_index.cpp: where the primitives of a board lie.
#include "boarddb/box_index.h"

#include <algorithm>
#include <new>

#include "boarddb/extents.h"
#include "boarddb/pool.h"

namespace kdx {

namespace {

// The first square covers the board area; the smallest have a side of a tenth of an inch.
constexpr std::int64_t wholeSize = std::int64_t{1} << 30, smallestSize = std::int64_t{1} << 20;

WorldBox ComponentPlace(Component* component) {
  WorldBox box{component->X, component->Y, component->X, component->Y};
  for (TextString* text : {component->Designator, component->Comment})
    if (text) box = UnionBox(box, GetPlaceBox(text));
  for (const ListHead* list : component->AllLists())
    for (Record* record = list->First; record; record = record->Next)
      box = UnionBox(box, GetPlaceBox(static_cast<PrimitiveHeader*>(record)));
  return box;
}

// Where boxes that take long to work out are kept.
WorldBox* KeptBox(PrimitiveHeader* primitive) {
  switch (primitive->Kind) {
    case RecordKind::Pad: return &static_cast<Pad*>(primitive)->Box;
    case RecordKind::Arc: return &static_cast<Arc*>(primitive)->Box;
    case RecordKind::Component: return &static_cast<Component*>(primitive)->Box;
    default: return nullptr;
  }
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
  WorldBox* kept = KeptBox(primitive);
  if (kept && primitive->BoxKnown) return *kept;
  const bool isComponent = primitive->Kind == RecordKind::Component;
  const WorldBox box = isComponent ? ComponentPlace(static_cast<Component*>(primitive)) : OwnPlace(primitive);
  if (kept) *kept = box;
  return box;
}

void BoxIndex::Add(PrimitiveHeader* primitive) {
  if (primitive->OfSquare.Here || primitive->Kind > RecordKind::Component) return;
  primitive->BoxKnown = false;
  JoinChain(waiting_, primitive, &PrimitiveHeader::OfSquare);
}

void BoxIndex::Remove(PrimitiveHeader* primitive) {
  LeaveChain(primitive, &PrimitiveHeader::OfSquare);
  primitive->BoxKnown = false;
}

void BoxIndex::Clear() {
  waiting_ = nullptr;
  trees_ = {};
  squares_.clear();
}

BoxIndex::Square& BoxIndex::SquareFor(RecordKind kind, int layer, const WorldBox& box) {
  Square* square = &trees_[static_cast<std::size_t>(kind)][layer];
  square->Reach = UnionBox(square->Reach, box);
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
    square->Reach = UnionBox(square->Reach, box);
  }
}

void BoxIndex::PlaceWaiting() {
  while (PrimitiveHeader* primitive = waiting_) {
    LeaveChain(primitive, &PrimitiveHeader::OfSquare);
    const WorldBox box = GetPlaceBox(primitive);
    primitive->BoxKnown = true;
    JoinChain(SquareFor(primitive->Kind, TreeLayer(primitive), box).First, primitive, &PrimitiveHeader::OfSquare);
  }
}

void BoxIndex::SearchWithin(const Square& square, const WorldBox& box, FunctionRef<void(PrimitiveHeader*)> found) {
  for (PrimitiveHeader* primitive = square.First; primitive; primitive = primitive->OfSquare.Next)
    if (BoxesOverlap(GetPlaceBox(primitive), box)) found(primitive);
  for (const Square* part : square.Parts)
    if (part) SearchSquare(*part, box, found);
}

void ForgetBox(PrimitiveHeader* primitive) {
  primitive->BoxKnown = false;
  if (!primitive->OfSquare.Here) return;
  BoxIndex::Remove(primitive);
  PoolsOf(primitive).Boxes.Add(primitive);
}

}  // namespace kdx
