// touch_search.cpp: walks from copper to the copper that touches it, with a list of pieces still to look around.
#include "clearance/touch_search.h"

#include <map>
#include <optional>
#include <set>
#include <unordered_map>
#include <unordered_set>
#include <utility>

#include "boarddb/flags.h"
#include "boarddb/recorders.h"
#include "boarddb/walks.h"
#include "clearance/planes.h"
#include "clearance/record_shapes.h"
#include "clearance/sweeps.h"
#include "common/progress.h"

namespace kdx {

namespace {

// Which pads the internal planes join, and where drills stand in their way. Made when a search first needs it.
class PlaneTable {
 public:
  // Gathers drills by place and pads by plane region. Pads and vias without a hole are left out of
  // both.
  PlaneTable() {
    const auto addPad = [this](Pad* pad) {
      if (pad->HoleSize == 0) return;
      drills_[Place(pad->X, pad->Y)] |= Bit(PlaneLayerOfCode(pad->PlaneConnection));
      if (const auto region = FindRegionOfPad(*pad)) pads_[*region].push_back(pad);
    };
    ForEachOwnedPad(addPad);
    ForEachPad(addPad);
    ForEachVia([this](Via* via) {
      if (via->HoleSize != 0) drills_[Place(via->X, via->Y)] |= viaBit;
    });
  }

  // A drill that has nothing to do with the plane stands in the middle of the pad.
  bool IsCutOff(const Pad& pad) const {
    const auto drill = drills_.find(Place(pad.X, pad.Y));
    // Masks out the pad's own plane; a bit that is left comes from another drill at the same
    // place. A pad on the first plane has the value 2: alone, 2 & ~2 is 0, but with a via 0x82 &
    // ~2 leaves 0x80.
    return drill != drills_.end() && (drill->second & ~Bit(PlaneLayerOfCode(pad.PlaneConnection)));
  }
  const std::vector<Pad*>& PadsOf(const PlaneRegion& region) { return pads_[region]; }

 private:
  // Must stay clear of the plane bits: bit 0 stands for no plane, and the first six planes take
  // bits 1 to 6.
  static constexpr int viaBit = 0x80;
  static int Bit(int plane) { return 1 << (plane ? plane - FirstPlaneLayer + 1 : 0); }
  static std::uint64_t Place(Length x, Length y) {
    // The casts keep a negative y from spreading its sign into the half of x: (1, -1) gives
    // 0x00000001FFFFFFFF.
    return std::uint64_t{static_cast<std::uint32_t>(x)} << 32 | static_cast<std::uint32_t>(y);
  }

  std::unordered_map<std::uint64_t, int> drills_;
  std::map<PlaneRegion, std::vector<Pad*>> pads_;
};

// One bit for a signal layer, as 4 for layer 3; sixteen bits for MultiLayer; none for other
// layers.
int LayerMark(int layer) { return IsSignalLayer(layer) ? 1 << (layer - 1) : layer == MultiLayer ? 0xFFFF : 0; }

// Whether the search was here before. Tracks, arcs and fills on layer 34 are looked at once for each signal layer.
bool IsTraced(const PrimitiveHeader& primitive, int layer) {
  if (!IsPrimitiveSelected(&primitive)) return false;
  if (primitive.Kind == RecordKind::Pad || primitive.Kind == RecordKind::Via) return true;
  const int mark = LayerMark(layer);
  // With marks 0x0005, of layers 1 and 3, a meeting on layer 2 needs 0x0002 and so is not yet
  // traced.
  return primitive.Layer != MultiLayer || (primitive.LayerMarks & mark) == mark;
}

// A breadth-first walk. LookAround finds what lies near a shape, Touch tests it, Accept selects
// it, and its layers join the list that Finish works through. The selection flag doubles as the
// mark of what was visited, which keeps loops of copper from running forever. Callers look around
// the starting shapes at depth 0, then call Finish once, as it moves the result out.
class TouchSearch {
 public:
  explicit TouchSearch(const TouchModes& modes) : modes_(modes) {}

  void LookAround(const ClearanceShape& shape, int depth) {
    if (OperationAborted) {
      touched_.Overflow = true;
      return;
    }
    ClearanceShape wanted = shape;
    if (!IsSignalLayer(shape.Layer)) wanted.Layer = MultiLayer;  // from an overlay, too, a pad through the board is met
    const HitList near = QueryIndexWithShape(wanted, false, 0, modes_.Among);
    // Pads go first: where the search ends at pads, TouchPad notes the tracks that leave them, and
    // Touch must know these before it comes to the tracks in the same list.
    for (const bool pads : {true, false})
      for (PrimitiveHeader* primitive : near)
        if ((primitive->Kind == RecordKind::Pad) == pads) Touch(primitive, shape, depth);
  }

  TouchedCopper Finish() {
    for (std::size_t next = 0; next < pieces_.size() && !OperationAborted; ++next) {
      PumpMessages();
      // A copy, and a loop by index, because looking around appends to the list and may move its
      // elements.
      const Piece piece = pieces_[next];
      // The first pieces found have depth 1, so a limit of 0 takes them but looks around none of
      // them.
      if (modes_.DepthLimit && piece.depth > *modes_.DepthLimit)
        touched_.Overflow = true;
      else
        LookAround(BuildShape(piece.primitive, piece.layer), piece.depth);
    }
    return std::move(touched_);
  }

 private:
  struct Piece {
    PrimitiveHeader* primitive;
    int layer, depth;
  };

  void Touch(PrimitiveHeader* primitive, const ClearanceShape& shape, int depth) {
    if (IsTraced(*primitive, shape.Layer) || IsPassedOver(primitive)) return;
    switch (primitive->Kind) {
      case RecordKind::Pad: TouchPad(static_cast<Pad*>(primitive), shape, depth); return;
      case RecordKind::Via:
        if (!PrimitiveTouchesShape(primitive, shape)) return;
        Accept(primitive);
        FollowLayers(primitive, depth);
        return;
      case RecordKind::Track:
      case RecordKind::Arc:
      case RecordKind::Fill: {
        if (!IsSignalLayer(primitive->Layer) && primitive->Layer != MultiLayer) return;
        if (!PrimitiveTouchesShape(primitive, shape)) return;
        if (depth > 0 && primitive->Kind == RecordKind::Track && leaving_.contains(primitive)) return;
        const int layer = primitive->Layer == MultiLayer ? shape.Layer : primitive->Layer;
        // Old marks count only while the piece is selected; otherwise they are left from an
        // earlier search and the marks start at 0. This must be read before Accept selects it.
        const int marks = IsPrimitiveSelected(primitive) ? primitive->LayerMarks : 0;
        if (primitive->Layer == MultiLayer) SetLayerMarks(primitive, marks | LayerMark(layer));
        Accept(primitive);
        pieces_.push_back({primitive, layer, depth + 1});
        return;
      }
      default: return;
    }
  }

  void TouchPad(Pad* pad, const ClearanceShape& shape, int depth) {
    ClearanceShape own;
    if (pad->TopShape == ProxyShape || !PadTouchesShape(pad, shape, bareCopper, &own)) return;
    Accept(pad);
    if (!modes_.FollowContacts) return NoteLeavingTracks(own);
    FollowLayers(pad, depth);
    JoinPlane(pad, depth);
  }

  void JoinPlane(Pad* from, int depth) {
    const auto region = modes_.PassOverPlanes ? std::nullopt : FindRegionOfPad(*from);
    if (!region || joined_.contains(*region)) return;
    if (!planes_) planes_.emplace();
    if (planes_->IsCutOff(*from)) return;
    // Noted only after the cut-off test, so that a pad without contact does not use the region up
    // for a later pad that has it.
    joined_.insert(*region);
    for (Pad* pad : planes_->PadsOf(*region)) {
      if (IsPrimitiveSelected(pad) || IsPassedOver(pad) || planes_->IsCutOff(*pad)) continue;
      if (modes_.PlaneTag && pad->Tag && pad->Tag != *modes_.PlaneTag) continue;
      Accept(pad);
      FollowLayers(pad, depth);
    }
  }

  bool IsPassedOver(const PrimitiveHeader* primitive) const { return modes_.PassOverHidden && !IsShown(primitive); }

  // Where the search ends at pads, tracks that lead away from them are not taken, but for those at its start.
  void NoteLeavingTracks(const ClearanceShape& pad) {
    for (const PrimitiveHeader* near : QueryIndexWithShape(pad, false, 0, modes_.Among))
      if (near->Kind == RecordKind::Track && PrimitiveTouchesShape(near, pad)) leaving_.insert(near);
  }

  void FollowLayers(PrimitiveHeader* primitive, int depth) {
    const LayerSpan layers = GetShapeLayers(primitive);
    // All layers of a via or pad are queued at the same depth, so passing through it costs one
    // step whatever its span.
    for (int layer = layers.First; layer <= layers.Last; ++layer) pieces_.push_back({primitive, layer, depth + 1});
  }

  void Accept(PrimitiveHeader* primitive) {
    if (IsPrimitiveSelected(primitive)) return;  // on another layer
    if (UndoRecordingOn) RecordSelected(primitive->Kind, primitive);
    SelectPrimitive(primitive);
    touched_.push_back(primitive);
    if (modes_.DrawTouched) changed_.Add(primitive);
  }

  const TouchModes modes_;
  std::vector<Piece> pieces_;
  std::unordered_set<const PrimitiveHeader*> leaving_;  // pads that were reached
  std::optional<PlaneTable> planes_;
  std::set<PlaneRegion> joined_;
  TouchedCopper touched_;
  // Painted when the search object is destroyed; stays empty unless DrawTouched is set.
  ChangedArea changed_;
};

}  // namespace

TouchedCopper TouchSearchShape(const ClearanceShape& shape, const TouchModes& modes) {
  TouchSearch search(modes);
  search.LookAround(shape, 0);
  return search.Finish();
}

TouchedCopper TouchSearchFromPad(Pad* pad, const TouchModes& modes) {
  TouchSearch search(modes);
  const LayerSpan layers = GetShapeLayers(pad);
  for (int layer = layers.First; layer <= layers.Last; ++layer) search.LookAround(BuildPadShape(pad, layer), 0);
  return search.Finish();
}

TouchedCopper ProbePoint(Length x, Length y, int layer, const TouchModes& modes) {
  const Real px = x, py = y;
  return TouchSearchShape(RectangleShape({px - 4, py - 4, px + 4, py + 4}, layer), modes);
}

void DeselectTouched(const HitList& touched) {
  // What was selected before a search is not in its list and so stays selected.
  for (PrimitiveHeader* primitive : touched) DeselectPrimitive(primitive);
}

}  // namespace kdx
