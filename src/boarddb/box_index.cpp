// box_index.cpp: where the primitives of a board lie.
#include "boarddb/box_index.h"

#include <algorithm>
#include <new>

#include "boarddb/extents.h"
#include "boarddb/pool.h"

namespace kdx {

namespace {

// The squares of the first level cover the board area; the smallest have a side of a tenth of an inch.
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

int PartAt(WorldPoint corner, std::int64_t half, const WorldBox& box) {
  return (box.X1 >= corner.X + half ? 1 : 0) + (box.Y1 >= corner.Y + half ? 2 : 0);
}

WorldPoint CornerOfPart(WorldPoint corner, std::int64_t half, int part) {
  return {static_cast<Length>(corner.X + (part & 1 ? half : 0)), static_cast<Length>(corner.Y + (part & 2 ? half : 0))};
}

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
  const std::int64_t extent = std::max(std::int64_t{box.X2} - box.X1, std::int64_t{box.Y2} - box.Y1);
  if (box.X1 < 0 || box.Y1 < 0 || box.X1 >= wholeSize || box.Y1 >= wholeSize) return *square;
  WorldPoint corner;
  for (std::int64_t half = wholeSize / 2; half >= smallestSize && half >= extent; half /= 2) {
    const int part = PartAt(corner, half, box);
    if (!square->Parts[part]) {
      try {
        square->Parts[part] = &squares_.emplace_back();
      } catch (const std::bad_alloc&) {
        break;  // a larger square holds it as well
      }
    }
    square = square->Parts[part];
    square->Reach = UnionBox(square->Reach, box);
    corner = CornerOfPart(corner, half, part);
  }
  return *square;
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
