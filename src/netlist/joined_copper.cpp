// joined_copper.cpp: traces the copper of a net from piece to piece.
#include "netlist/joined_copper.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "boarddb/board.h"
#include "boarddb/found_records.h"
#include "boarddb/pad.h"
#include "boarddb/walks.h"
#include "clearance/planes.h"
#include "clearance/record_shapes.h"

namespace kdx {

bool IsJoiningCopper(const PrimitiveHeader* primitive) {
  switch (primitive->Kind) {
    case RecordKind::Via: return true;
    case RecordKind::Pad:
      if (IsProxyPad(static_cast<const Pad*>(primitive))) return false;
      [[fallthrough]];
    case RecordKind::Track:
    case RecordKind::Arc:
    case RecordKind::Fill: return IsSignalLayer(primitive->Layer) || primitive->Layer == MultiLayer;
    default: return false;
  }
}

void ForEachTouching(const PrimitiveHeader* piece, FunctionRef<void(PrimitiveHeader*)> found) {
  if (!CurrentBoard) return;
  BoxIndex& boxes = CurrentBoard->Pools.Boxes;
  const LayerSpan layers = GetShapeLayers(piece);
  for (int layer = layers.First; layer <= layers.Last; ++layer) {
    const ClearanceShape shape = BuildShape(piece, layer);
    const WorldBox box{ToLength(std::floor(shape.BoxX1)), ToLength(std::floor(shape.BoxY1)),
                       ToLength(std::ceil(shape.BoxX2)), ToLength(std::ceil(shape.BoxY2))};
    const auto test = [&](PrimitiveHeader* near) {
      if (near != piece && IsJoiningCopper(near) && IsOnBoard(near) && PrimitiveTouchesShape(near, shape)) found(near);
    };
    const bool everywhere = layer == MultiLayer;
    for (const RecordKind kind : {RecordKind::Pad, RecordKind::Track, RecordKind::Arc, RecordKind::Fill}) {
      for (int other = everywhere ? TopLayer : layer; other <= (everywhere ? BottomLayer : layer); ++other)
        boxes.Search(kind, other, box, test);
      boxes.Search(kind, MultiLayer, box, test);
    }
    boxes.Search(RecordKind::Via, 0, box, test);
  }
}

bool JoinedCopper::Joins(const PrimitiveHeader* piece) const {
  if (!IsJoiningCopper(piece) || (without_ && without_->contains(piece))) return false;
  const Net* const net = GetNetOnBoard(piece);
  return net ? net == net_ : piece->Kind != RecordKind::Pad;
}

bool JoinedCopper::AreJoined(PrimitiveHeader* a, PrimitiveHeader* b) {
  for (;;) {
    const int partA = PartOf(a), partB = PartOf(b);
    if (partA == partB) return true;
    if (IsWhole(partA) || IsWhole(partB)) return false;
    LookAround(parts_[partA].Size <= parts_[partB].Size ? partA : partB);
  }
}

int JoinedCopper::WholePartOf(PrimitiveHeader* piece) {
  for (;;) {
    const int part = PartOf(piece);
    if (IsWhole(part)) return part;
    LookAround(part);
  }
}

Pad* JoinedCopper::AnyPadOf(PrimitiveHeader* piece) {
  for (;;) {
    const int part = PartOf(piece);
    if (!parts_[part].Pads.empty()) return parts_[part].Pads[0];
    if (IsWhole(part)) return nullptr;
    LookAround(part);
  }
}

int JoinedCopper::PartOf(PrimitiveHeader* piece) {
  const auto [found, isNew] = places_.try_emplace(piece, static_cast<int>(parts_.size()));
  if (isNew) {
    Part& part = parts_.emplace_back(found->second);
    part.Open.push_back(piece);
    if (piece->Kind == RecordKind::Pad) part.Pads.push_back(static_cast<Pad*>(piece));
  }
  int part = found->second;
  while (parts_[part].Parent != part) part = parts_[part].Parent = parts_[parts_[part].Parent].Parent;
  return part;
}

void JoinedCopper::LookAround(int part) {
  PrimitiveHeader* const piece = parts_[part].Open[parts_[part].Next++];
  if (piece->Kind == RecordKind::Polygon) return JoinRegion(piece);
  if (!IsJoiningCopper(piece)) return;
  ForEachTouching(piece, [&](PrimitiveHeader* other) {
    if (Joins(other)) Join(piece, other);
  });
  if (piece->Kind != RecordKind::Pad) return;
  if (PrimitiveHeader* const region = RegionOf(static_cast<Pad*>(piece))) Join(piece, region);
}

void JoinedCopper::Join(PrimitiveHeader* a, PrimitiveHeader* b) {
  int larger = PartOf(a), smaller = PartOf(b);
  if (larger == smaller) return;
  if (parts_[larger].Size < parts_[smaller].Size) std::swap(larger, smaller);
  Part &to = parts_[larger], &from = parts_[smaller];
  from.Parent = larger;
  to.Size += from.Size;
  to.Open.insert(to.Open.end(), from.Open.begin() + std::ptrdiff_t(from.Next), from.Open.end());
  to.Pads.insert(to.Pads.end(), from.Pads.begin(), from.Pads.end());
  from.Open = {};
  from.Pads = {};
}

PrimitiveHeader* JoinedCopper::RegionOf(const Pad* pad) {
  const int plane = PlaneLayerOfCode(pad->PlaneConnection);
  if (!plane) return nullptr;
  if (Polygon* const polygon = FindPlaneRegion(pad->X, pad->Y, plane)) return polygon;
  return &planes_[plane - FirstPlaneLayer];
}

void JoinedCopper::JoinRegion(PrimitiveHeader* region) {
  if (tied_.empty())
    ForEachPrimitiveOfNet(net_, [this](PrimitiveHeader* own) {
      if (own->Kind != RecordKind::Pad || !Joins(own)) return;
      if (PrimitiveHeader* const other = RegionOf(static_cast<Pad*>(own)))
        tied_[other].push_back(static_cast<Pad*>(own));
    });
  for (Pad* pad : std::exchange(tied_[region], {})) Join(region, pad);
}

}  // namespace kdx
