// joined_copper.cpp: traces the copper of a net from piece to piece.
#include "netlist/joined_copper.h"

#include <algorithm>
#include <cmath>
#include <cstdint>
#include <map>
#include <optional>
#include <utility>

#include "boarddb/board.h"
#include "boarddb/extents.h"
#include "boarddb/found_records.h"
#include "boarddb/pad.h"
#include "boarddb/walks.h"
#include "clearance/planes.h"
#include "clearance/record_shapes.h"
#include "common/progress.h"
#include "geometry/box_groups.h"

namespace kdx {

// Finds which pieces of a net's copper hang together, by numbering them and merging the numbers in
// a union-find forest as touches are found. PartOf numbers a piece; LookAround takes the next open
// piece of a part, searches for what touches it and hands each find to Join. AreJoined, Separate
// and AnyPadOf repeat this until their question is settled. After much such work LookAroundAll
// groups everything by boxes instead. FindWay searches on its own and leaves the parts alone.
// Answers hold for an unchanged board, since parts and tied pads are kept.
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

// Pads and vias lead through the board.
bool IsInOnePiece(const PrimitiveHeader* record) {
  return record->Layer != MultiLayer || record->Kind == RecordKind::Pad || record->Kind == RecordKind::Via;
}

namespace {

bool DoTouch(const CopperPiece& a, const CopperPiece& b) {
  // A piece without a layer of its own is tried on each layer that its shape has; one touch on a
  // layer that b shares is enough.
  const LayerSpan layers = a.Layer ? LayerSpan{a.Layer, a.Layer} : GetShapeLayers(a.Record);
  for (int layer = layers.First; layer <= layers.Last; ++layer)
    if ((!b.Layer || b.Layer == layer || layer == MultiLayer) &&
        PrimitiveTouchesShape(b.Record, BuildShape(a.Record, layer)))
      return true;
  return false;
}

// What a piece covers of its box for certain. Where such parts of two overlap nobody has to look closer, at records
// that lie elsewhere.
enum class Cover : std::uint8_t {
  Unknown,
  Whole,       // most pads of chips
  AllButEnds,  // the round ones of tracks along an axis: most of a pour
};

Cover CoverOf(const PrimitiveHeader* record) {
  if (record->Kind == RecordKind::Track) {
    const auto& track = *static_cast<const Track*>(record);
    return track.X1 == track.X2 || track.Y1 == track.Y2 ? Cover::AllButEnds : Cover::Unknown;
  }
  if (record->Kind != RecordKind::Pad || record->Layer == MultiLayer) return Cover::Unknown;
  const auto& pad = *static_cast<const Pad*>(record);
  const bool isUpright =
      std::fmod(pad.Rotation, 90) == 0 && pad.Rotation >= 0 && pad.Rotation < 360;  // as its box says
  const bool isBox = isUpright && GetPadShape(&pad) == RectangularShape;
  return isBox && pad.HoleSize == 0 ? Cover::Whole : Cover::Unknown;
}

constexpr Length rounding = 1;  // of halves of odd sizes

// An index box of -5..105 by -5..5 comes here grown to -6..106 by -6..6. As a track along X it
// loses 6 at either end and 2 at either side, which leaves 0..100 by -4..4. For Unknown the box is
// inside out and overlaps nothing, so the exact test decides.
WorldBox CoveredPart(const WorldBox& box, Cover cover) {
  if (cover == Cover::Unknown) return {maxCoordinate, maxCoordinate, -maxCoordinate, -maxCoordinate};
  const Length width = box.X2 - box.X1, height = box.Y2 - box.Y1;
  Length x = 2 * rounding, y = 2 * rounding;
  if (cover == Cover::AllButEnds) (width > height ? x : y) = std::min(width, height) / 2;
  return {box.X1 + x, box.Y1 + y, box.X2 - x, box.Y2 - y};
}

// MultiLayer for what leads through the board.
int LayerOfPiece(const CopperPiece& piece) {
  if (piece.Record->Kind == RecordKind::Via) return MultiLayer;
  return piece.Layer ? piece.Layer : piece.Record->Layer;
}

bool LeadsThroughBoard(const CopperPiece& piece) { return piece.Record && LayerOfPiece(piece) == MultiLayer; }

std::optional<CopperPiece> RegionOf(const Pad* pad) {
  const auto region = FindRegionOfPad(*pad);
  if (!region) return std::nullopt;
  return CopperPiece(const_cast<Polygon*>(region->second), region->first);
}

// Each layer for itself: the lines of pours on both sides cross everywhere.
JoinedNumbers GroupTouching(const CopperPieces& pieces) {
  std::map<int, std::vector<NumberedBox>> layers;
  std::vector<Cover> covers;
  covers.reserve(pieces.size());
  for (const CopperPiece& piece : pieces) {
    const WorldBox box = GrowBox(GetIndexBox(piece.Record), rounding);
    layers[LayerOfPiece(piece)].push_back({box, int(covers.size())});
    covers.push_back(CoverOf(piece.Record));
  }
  // What leads through the board is compared on every other layer in use. If there is no other,
  // the emptied MultiLayer entry stays, so that the loop below still runs once for these pieces.
  const std::vector<NumberedBox> onAll = std::exchange(layers[MultiLayer], {});
  if (layers.size() > 1) layers.erase(MultiLayer);
  JoinedNumbers groups(int(pieces.size()));
  int questions = 0;
  for (auto& [layer, boxes] : layers) {
    boxes.insert(boxes.end(), onAll.begin(), onAll.end());
    PumpFollowUp();
    JoinTouching(groups, boxes, [&](const NumberedBox& a, const NumberedBox& b) {
      if (++questions % 1024 == 0) PumpFollowUp();
      // The boxes are cheap and can only confirm a touch; where they do not overlap, the shapes
      // are compared.
      return BoxesOverlap(CoveredPart(a.Box, covers[a.Number]), CoveredPart(b.Box, covers[b.Number])) ||
             DoTouch(pieces[a.Number], pieces[b.Number]);
    });
  }
  return groups;
}

}  // namespace

void AddPieces(PrimitiveHeader* record, CopperPieces& pieces) {
  if (IsInOnePiece(record)) return pieces.emplace_back(record), void();
  for (int layer = TopLayer; layer <= BottomLayer; ++layer) pieces.emplace_back(record, layer);
}

void ForEachTouching(const PrimitiveHeader* record, int layer, JoiningTest mayJoin,
                     FunctionRef<void(CopperPiece)> found) {
  if (!CurrentBoard) return;
  BoxIndex& boxes = CurrentBoard->Pools.Boxes;
  const ClearanceShape shape = BuildShape(record, layer);
  // Rounded outwards, so that the search in whole units misses nothing at the edges.
  const WorldBox box{ToLength(std::floor(shape.BoxX1)), ToLength(std::floor(shape.BoxY1)),
                     ToLength(std::ceil(shape.BoxX2)), ToLength(std::ceil(shape.BoxY2))};
  const bool everywhere = layer == MultiLayer;
  const int first = everywhere ? TopLayer : layer, last = everywhere ? BottomLayer : layer;
  const auto test = [&](PrimitiveHeader* near) {
    if (near == record || !mayJoin(near) || !IsOnBoard(near) || !PrimitiveTouchesShape(near, shape)) return;
    if (IsInOnePiece(near)) return found(near);
    // A track, arc or fill for all layers is reported as one piece for each layer searched,
    // because its layers are not joined to each other by themselves.
    for (int common = first; common <= last; ++common) found({near, common});
  };
  for (const RecordKind kind : {RecordKind::Pad, RecordKind::Track, RecordKind::Arc, RecordKind::Fill}) {
    for (int other = first; other <= last; ++other) boxes.Search(kind, other, box, test);
    boxes.Search(kind, MultiLayer, box, test);
  }
  boxes.Search(RecordKind::Via, 0, box, test);
}

void ForEachTouching(const PrimitiveHeader* record, JoiningTest mayJoin, FunctionRef<void(CopperPiece)> found) {
  // What spans several layers can be found once on each of them, so whoever is called must bear
  // the same piece repeatedly.
  const LayerSpan layers = GetShapeLayers(record);
  for (int layer = layers.First; layer <= layers.Last; ++layer) ForEachTouching(record, layer, mayJoin, found);
}

bool JoinedCopper::Joins(const PrimitiveHeader* record) const {
  if (!IsJoiningCopper(record) || (without_ && without_->contains(record))) return false;
  const Net* const net = GetNetOnBoard(record);
  // Copper of another net is refused, and so is a pad without a net; a track or via without one
  // may carry the net on.
  return net ? net == net_ : record->Kind != RecordKind::Pad;
}

void JoinedCopper::ForEachNeighbour(const PrimitiveHeader* record, FunctionRef<void(CopperPiece)> found) const {
  const auto joins = [this](const PrimitiveHeader* near) { return Joins(near); };
  ForEachTouching(record, joins, found);
  if (record->Kind != RecordKind::Pad) return;
  if (const auto region = RegionOf(static_cast<const Pad*>(record))) found(*region);
}

bool JoinedCopper::AreJoined(CopperPiece a, CopperPiece b, Efforts& efforts) {
  for (;;) {
    // Asked anew each turn, because a look may have merged either part into another. Each look
    // uses up an open piece, so the loop ends: either both numbers agree, or one part has nothing
    // left to find and the other lies outside it.
    const int partA = PartOf(a), partB = PartOf(b);
    if (partA == partB) return true;
    if (IsWhole(partA) || IsWhole(partB)) return false;
    const int before = effort_;
    const bool isA = efforts.OnA <= efforts.OnB;
    LookAround(isA ? partA : partB);
    (isA ? efforts.OnA : efforts.OnB) += effort_ - before;
  }
}

void JoinedCopper::Separate(const CopperPieces& pieces) {
  // The one part that may stay open. If a piece is not joined to it, one of the two is whole: if
  // that is the rest, the piece takes its place; otherwise the piece is settled and the rest
  // stays.
  std::optional<CopperPiece> rest;
  Efforts efforts;
  for (const CopperPiece& piece : pieces)
    if (!rest || (!AreJoined(*rest, piece, efforts) && IsWhole(PartOf(*rest)))) rest = piece;
}

Pad* JoinedCopper::AnyPadOf(CopperPiece piece) {
  for (;;) {
    const int part = PartOf(piece);
    if (const int pad = parts_[part].AnyPad; pad != none) return static_cast<Pad*>(pieces_[pad].Record);
    if (IsWhole(part)) return nullptr;
    LookAround(part);
  }
}

std::vector<Pad*> JoinedCopper::PadsOf(int part) const {
  std::vector<Pad*> pads;
  // Needs the number of a root, since AnyPad is kept up to date only there. The ring is followed
  // once around from that pad.
  const int first = parts_[part].AnyPad;
  for (int pad = first; pad != none; pad = parts_[pad].NextPad == first ? none : parts_[pad].NextPad)
    pads.push_back(static_cast<Pad*>(pieces_[pad].Record));
  return pads;
}

int JoinedCopper::PartOf(CopperPiece piece) {
  const int number = pieces_.Of(piece);
  // Parts and pieces share their numbers: a number not below the size of parts_ is new, and its
  // part is appended at just that index. It starts open, with itself as the only piece to look
  // around.
  if (number < static_cast<int>(parts_.size())) return RootOf(number);
  Part& part = parts_.emplace_back();
  part.Parent = part.FirstOpen = part.LastOpen = part.NextPad = number;
  if (piece.Record && piece.Record->Kind == RecordKind::Pad && FindNodeOfPad(static_cast<Pad*>(piece.Record)))
    part.AnyPad = number;
  return number;
}

// Hangs pieces higher on the way up, which keeps later walks short: with 5 under 3 and 3 under the
// root 1, asking for 5 puts it directly under 1.
int JoinedCopper::RootOf(int part) {
  while (parts_[part].Parent != part) part = parts_[part].Parent = parts_[parts_[part].Parent].Parent;
  return part;
}

void JoinedCopper::ForEachJoined(CopperPiece piece, FunctionRef<void(CopperPiece)> found) {
  // A region has no record to touch anything with, so its pads are what it joins. A piece with a
  // layer must be searched on that layer alone, or it would join copper through the board.
  if (IsPlaneLayer(piece.Layer)) {
    for (Pad* pad : PadsOnRegion(piece)) found(pad);
  } else if (piece.Layer) {
    const auto joins = [this](const PrimitiveHeader* near) { return Joins(near); };
    ForEachTouching(piece.Record, piece.Layer, joins, found);
  } else if (IsJoiningCopper(piece.Record)) {
    ForEachNeighbour(piece.Record, found);
  }
}

void JoinedCopper::LookAroundFirst(CopperPiece piece) {
  const int part = PartOf(piece);
  // In a part of one piece the open piece is this one; in a larger part LookAround might take
  // another.
  if (parts_[part].Size == 1 && !IsWhole(part)) LookAround(part);
}

void JoinedCopper::LookAround(int part) {
  constexpr int look = 50, many = 20'000;  // pieces met; a look takes as long as to meet so many
  // Looks that meet nothing cost 50 each, so 400 of them reach the limit and the next one takes
  // all copper together. That happens once; pieces first asked about later are looked around
  // singly.
  if (effort_ >= many && !hasLookedAround_) return LookAroundAll(false);
  effort_ += look;
  // The part must be a root and not whole, or there is no first open piece. It leaves the queue
  // before the search, as Join may relink the queue while pieces are found.
  const int next = parts_[part].FirstOpen;
  parts_[part].FirstOpen = parts_[next].NextOpen;
  ForEachJoined(pieces_[next], [&](CopperPiece other) {
    ++effort_;
    part = Join(part, PartOf(other));
  });
}

void JoinedCopper::LookAroundAll(bool forPads) {
  // A run for pads does not count, so that a full one can still follow.
  hasLookedAround_ = !forPads;
  CopperPieces pieces;
  std::vector<int> known;  // of them, from now on
  const auto add = [&](PrimitiveHeader* record) {
    if (!Joins(record)) return;
    int next = int(pieces.size());
    AddPieces(record, pieces);
    // For pads alone, tracks and the like still help to form the groups but get no number here.
    if (!forPads || record->Kind == RecordKind::Pad)
      for (; next < int(pieces.size()); ++next) known.push_back(next);
  };
  ForEachPrimitiveOfNet(net_, add);
  ForEachPrimitiveWithoutNet(add);
  PumpFollowUp();
  // Joined by numbers that lie close together, and only at the end as parts.
  const JoinedNumbers groups = GroupTouching(pieces);
  PumpFollowUp();
  pieces_.Reserve(pieces_.Count() + int(known.size()));
  parts_.reserve(pieces_.Count() + known.size());
  std::vector<int> parts(pieces.size(), none);  // of each group
  for (const int piece : known) {
    // Holds the first part met in its group; later pieces of the group are joined to it. RootOf is
    // needed because that part may since have been merged into another.
    int& part = parts[groups.GroupOf(piece)];
    part = part == none ? PartOf(pieces[piece]) : Join(RootOf(part), PartOf(pieces[piece]));
  }
  // Grouping by touch knows nothing of planes, so pads tied to the same region are brought
  // together here, through the region's own piece.
  for (const int piece : known)
    if (pieces[piece].Record->Kind == RecordKind::Pad)
      if (const auto region = RegionOf(static_cast<Pad*>(pieces[piece].Record)))
        Join(PartOf(*region), PartOf(pieces[piece]));
  // Empties every queue, so that the parts known by now count as whole. A piece numbered later
  // starts open again.
  for (Part& part : parts_) part.FirstOpen = none;
}

int JoinedCopper::Join(int a, int b) {
  if (a == b) return a;
  // Both must be roots. The smaller goes under the larger, which keeps the trees flat; callers
  // have to go on with the number returned.
  if (parts_[a].Size < parts_[b].Size) std::swap(a, b);
  Part &to = parts_[a], &from = parts_[b];
  from.Parent = a;
  to.Size += from.Size;
  if (!IsWhole(b)) {
    if (IsWhole(a)) {
      // LastOpen of a whole part is out of date, so both ends of the queue are taken over.
      to.FirstOpen = from.FirstOpen;
      to.LastOpen = from.LastOpen;
    } else if (from.Size == 1 && LeadsThroughBoard(pieces_[b])) {  // the shortest way to far parts
      // Put in front: with 4 and 7 waiting, a lone via 9 makes it 9, 4, 7, while a track on one
      // layer would make it 4, 7, 9.
      parts_[from.LastOpen].NextOpen = std::exchange(to.FirstOpen, from.FirstOpen);
    } else {
      parts_[to.LastOpen].NextOpen = from.FirstOpen;
      to.LastOpen = from.LastOpen;
    }
  }
  // Exchanging one successor in each of two rings makes them one: 1-2-1 and 5-5 become 1-5-2-1.
  // Within a single ring it would split it, which the test for equal parts at the top rules out.
  if (to.AnyPad == none)
    to.AnyPad = from.AnyPad;
  else if (from.AnyPad != none)
    std::swap(parts_[to.AnyPad].NextPad, parts_[from.AnyPad].NextPad);
  return a;
}

const std::vector<Pad*>& JoinedCopper::PadsOnRegion(CopperPiece region) {
  // Filled for all regions on the first question. A region without pads gets an empty entry below,
  // so even then the net is not walked again.
  if (tied_.empty())
    ForEachPrimitiveOfNet(net_, [this](PrimitiveHeader* own) {
      if (own->Kind != RecordKind::Pad || !Joins(own)) return;
      if (const auto other = RegionOf(static_cast<Pad*>(own))) tied_[*other].push_back(static_cast<Pad*>(own));
    });
  return tied_[region];
}

CopperPieces JoinedCopper::FindWay(CopperPiece from, CopperPiece to) {
  // Searched breadth first from the far end, so each entry names the next piece towards it and the
  // way can be read off forwards. If both ends are the same piece, the way is that piece alone.
  std::unordered_map<CopperPiece, CopperPiece, CopperPiece::Hash> next{{to, to}};
  CopperPieces open{to};
  for (std::size_t i = 0; i < open.size() && !next.contains(from); ++i) {
    // A copy, because open may move in memory while pieces are added to it.
    const CopperPiece piece = open[i];
    ForEachJoined(piece, [&](CopperPiece near) {
      if (next.try_emplace(near, piece).second) open.push_back(near);
    });
  }
  if (!next.contains(from)) return {};
  CopperPieces way{from};
  while (way.back() != to) way.push_back(next.at(way.back()));
  return way;
}

}  // namespace kdx
