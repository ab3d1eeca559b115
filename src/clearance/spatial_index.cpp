// spatial_index.cpp: asks the board, or a tree of boxes, what is near.
#include "clearance/spatial_index.h"

#include <algorithm>
#include <cmath>

#include "boarddb/board.h"
#include "boarddb/component.h"
#include "boarddb/extents.h"
#include "boarddb/fetch.h"
#include "boarddb/found_records.h"
#include "clearance/record_shapes.h"
#include "common/progress.h"

namespace kdx {

SpatialIndex::SpatialIndex(std::span<PrimitiveHeader* const> pieces, int layer) {
  for (PrimitiveHeader* piece : pieces)
    if (piece->Layer == layer || piece->Kind == RecordKind::Via) pieces_.push_back({GetIndexBox(piece), piece});
  // Part 1 is the root, so that part p can have 2p and 2p + 1 as its halves. Without pieces no
  // boxes exist at all. The boxes are taken once here; a record moved later is still found at its
  // old place.
  if (!pieces_.empty()) Arrange(1, pieces_, 0);
}

// Cuts the pieces in the middle by one side of their boxes after the other, and answers the box of them all.
WorldBox SpatialIndex::Arrange(std::size_t part, std::span<Piece> pieces, int side) {
  if (part >= boxes_.size()) boxes_.resize(2 * part);
  if (pieces.size() == 1) return boxes_[part] = pieces[0].Box;
  // Only large parts stop for messages: 40,000 pieces do so three times, once for the whole and
  // once for each half of 20,000.
  if (pieces.size() > 10'000) PumpMessages();
  static constexpr Length WorldBox::*sides[] = {&WorldBox::X1, &WorldBox::Y1, &WorldBox::X2, &WorldBox::Y2};
  const std::size_t middle = pieces.size() / 2;
  // Full sorting is not needed; it is enough that no piece before the middle has a greater side
  // than one after it.
  std::ranges::nth_element(pieces, pieces.begin() + middle, {},
                           [=](const Piece& piece) { return piece.Box.*sides[side]; });
  const WorldBox first = Arrange(2 * part, pieces.first(middle), (side + 1) % 4);
  const WorldBox second = Arrange(2 * part + 1, pieces.subspan(middle), (side + 1) % 4);
  return boxes_[part] = UnionBox(first, second);
}

void SpatialIndex::QueryPart(std::size_t part, std::span<const Piece> pieces, const WorldBox& box,
                             HitList& hits) const {
  // The test for no pieces comes first, because an empty index has no box to look at.
  if (pieces.empty() || !BoxesOverlap(boxes_[part], box)) return;
  if (pieces.size() == 1) return hits.push_back(pieces[0].Primitive);
  // The cut must be the same as in Arrange, or the part numbers would lead to the boxes of other
  // pieces. Five pieces split into two and three in both.
  const std::size_t middle = pieces.size() / 2;
  QueryPart(2 * part, pieces.first(middle), box, hits);
  QueryPart(2 * part + 1, pieces.subspan(middle), box, hits);
}

namespace {

HitList SearchBoard(const WorldBox& box, LayerSpan layers, bool withKeepOut, const Net* unwanted) {
  HitList hits;
  if (!CurrentBoard) return hits;
  BoxIndex& boxes = CurrentBoard->Pools.Boxes;
  const auto add = [&](PrimitiveHeader* primitive) {
    FetchRecord(primitive);
    hits.push_back(primitive);
  };
  const auto isWanted = [&](int layer) {
    return (layer >= layers.First && layer <= layers.Last) || layer == MultiLayer ||
           (layer == KeepOutLayer && withKeepOut);
  };
  for (const RecordKind kind :
       {RecordKind::Pad, RecordKind::Track, RecordKind::Arc, RecordKind::Fill, RecordKind::String}) {
    // Pads and strings are asked for without the unwanted net, so they are found whatever net is
    // passed in.
    const Net* const passed = kind == RecordKind::Pad || kind == RecordKind::String ? nullptr : unwanted;
    for (int layer = layers.First; layer <= layers.Last; ++layer) boxes.Search(kind, layer, box, add, passed);
    if (withKeepOut) boxes.Search(kind, KeepOutLayer, box, add);
    boxes.Search(kind, MultiLayer, box, add, passed);
  }
  // Pads on the remaining layers still count if their hole goes through. Leaving out the wanted
  // layers keeps a pad from being added twice.
  for (int layer = 1; layer <= layerCount; ++layer)
    if (!isWanted(layer))
      boxes.Search(RecordKind::Pad, layer, box, [&](PrimitiveHeader* pad) {
        if (IsDrilledElsewhere(pad)) add(pad);
      });
  // No layer is tested for vias, so a blind one that ends short of the layers asked for can be
  // among the hits.
  boxes.Search(RecordKind::Via, 0, box, add);
  boxes.Search(RecordKind::Component, 0, box, [&](PrimitiveHeader* primitive) {
    const Component* component = static_cast<Component*>(primitive);
    // These texts are reached through the box of their component, so each is tested again for its
    // own layer and box.
    for (TextString* text : {component->Designator, component->Comment})
      if (text && isWanted(text->Layer) && !IsHiddenText(text) && BoxesOverlap(GetIndexBox(text), box)) add(text);
  });
  std::erase_if(hits, [](const PrimitiveHeader* primitive) { return !IsOnBoard(primitive); });
  return hits;
}

}  // namespace

HitList QueryIndexWithShape(const ClearanceShape& shape, bool withKeepOut, Length margin, const SpatialIndex* among,
                            const Net* unwanted) {
  const bool everywhere = shape.Layer == KeepOutLayer || shape.Layer == MultiLayer;
  if (!everywhere && !IsSignalLayer(shape.Layer)) return {};
  // Rounding outwards keeps the box from losing an edge: 10.4 to 20.2 becomes 10 to 21 before the
  // margin is added.
  const WorldBox box = GrowBox({ToLength(std::floor(shape.BoxX1)), ToLength(std::floor(shape.BoxY1)),
                                ToLength(std::ceil(shape.BoxX2)), ToLength(std::ceil(shape.BoxY2))},
                               margin);
  if (!among) {
    const LayerSpan layers = everywhere ? LayerSpan{TopLayer, BottomLayer} : LayerSpan{shape.Layer, shape.Layer};
    return SearchBoard(box, layers, everywhere || withKeepOut, unwanted);
  }
  HitList hits;
  // A given index is asked by box alone: `withKeepOut` and `unwanted` have no effect here, and the
  // layer is the one it was built for.
  among->Query(box, hits);
  return hits;
}

}  // namespace kdx
