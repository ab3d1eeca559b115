// component_copper.cpp: collects and moves the copper that a component takes along.
#include "edit/component_copper.h"

#include <algorithm>
#include <cstdlib>
#include <map>

#include "boarddb/component.h"
#include "boarddb/extents.h"
#include "boarddb/flags.h"
#include "boarddb/pad.h"
#include "boarddb/polygon.h"
#include "boarddb/track.h"
#include "boarddb/transform.h"
#include "boarddb/via.h"
#include "boarddb/walks.h"
#include "clearance/record_shapes.h"
#include "common/cursor.h"
#include "common/options.h"
#include "geometry/distances.h"

namespace kdx {

namespace {

// These flags do two jobs: they name an end of a track, and set on a track they say that this end
// is attached. A track with both set moves whole, one with a single flag is stretched.
constexpr StatusFlag trackEnds[] = {FirstEndAttachedFlag, SecondEndAttachedFlag};

StatusFlag OtherEnd(StatusFlag end) {
  return end == FirstEndAttachedFlag ? SecondEndAttachedFlag : FirstEndAttachedFlag;
}

WorldPoint EndOf(Track* track, StatusFlag end) { return GetPartLocation({track, end}); }

bool IsInBox(WorldPoint at, const WorldBox& box) { return PointInBox(at.X, at.Y, box); }

// The copper around the end of a track or arc.
ClearanceShape EndShape(WorldPoint at, const PrimitiveHeader* primitive) {
  // Anything that is not an arc is read as a track, so other kinds must not be passed.
  const Length width = primitive->Kind == RecordKind::Arc ? static_cast<const Arc*>(primitive)->Width
                                                          : static_cast<const Track*>(primitive)->Width;
  return CircleShape(at.X, at.Y, width / 2.0, primitive->Layer);
}

// A hole without copper around it belongs to the board, also where a component was dropped on it.
bool IsBareHole(const Pad* pad) {
  // A hole of 60 in a pad of 60 by 50 is bare, in one of 60 by 70 it is not: the larger side
  // decides.
  return pad->HoleSize > 0 && pad->HoleSize >= std::max(GetPadMaxSizeX(pad), GetPadMaxSizeY(pad));
}

// The pads of the component that is moved.
class ComponentPads {
 public:
  // The box and the pads' index boxes are taken once, so the object is good for one collection
  // before the component moves. It points to the pads without owning them.
  explicit ComponentPads(const Component* component) : box_(GetOwnBox(component)) {
    for (const Pad* pad = FirstComponentPad(component); pad; pad = NextPad(pad))
      pads_.emplace_back(GetPadIndexBox(pad), pad);
  }
  const WorldBox& Box() const { return box_; }

  bool Touch(WorldPoint at, const PrimitiveHeader* primitive) const {  // an end of a track or arc
    const ClearanceShape end = EndShape(at, primitive);
    return std::ranges::any_of(pads_, [&](const auto& entry) {
      // The box test is cheap and spares most exact ones. The radius is cut to a whole number, and
      // the 1 makes up for the lost fraction: 12.5 grows the box by 13. Overlapping copper is
      // enough, the end need not be at the pad's centre.
      return IsInBox(at, GrowBox(entry.first, std::int64_t(end.R) + 1)) && PadTouchesShape(entry.second, end);
    });
  }

  // Such a via joins a pad with tracks on other layers.
  bool HaveInside(const Via* via) const {
    return std::ranges::any_of(pads_, [via](const auto& entry) {
      const auto& [padBox, pad] = entry;
      // A multilayer pad is tested on the via's first layer; a pad on a single layer must lie
      // within the via's span. The circle of radius 1 stands for the via's centre, so a via that
      // merely overlaps the pad's edge does not count.
      const int layer = pad->Layer == MultiLayer ? GetViaFirstLayer(via) : pad->Layer;
      return IsInBox({via->X, via->Y}, padBox) && layer >= GetViaFirstLayer(via) && layer <= GetViaLastLayer(via) &&
             PadTouchesShape(pad, CircleShape(via->X, via->Y, 1, layer));
    });
  }

  // The centres must agree exactly. This is how an open end of a connection is recognised as lying
  // on a pad of the component.
  bool HaveOneAt(Length x, Length y) const {
    return std::ranges::any_of(pads_, [=](const auto& entry) { return entry.second->X == x && entry.second->Y == y; });
  }

 private:
  const WorldBox box_;
  std::vector<std::pair<WorldBox, const Pad*>> pads_;
};

// Whether copper that stays touches the shape, other than at one of these anchors, which stay, too.
bool HoldsOn(const ClearanceShape& shape, const std::vector<ClearanceShape>& anchors) {
  bool found = false;
  const auto look = [&](const PrimitiveHeader* p) {
    // Copper that is already attached moves as well and cannot be torn off. Poured copper and
    // proxy pads do not count as a hold either.
    if (found || TestFlag(p, FirstEndAttachedFlag) || TestFlag(p, SecondEndAttachedFlag)) return;
    if (IsPoured(p) || (p->Kind == RecordKind::Pad && IsProxyPad(static_cast<const Pad*>(p)))) return;
    // Copper that also touches an anchor keeps its contact there after the move, so it is no
    // reason to hold the joint.
    found = PrimitiveTouchesShape(p, shape) && std::ranges::none_of(anchors, [&](const ClearanceShape& anchor) {
              return PrimitiveTouchesShape(p, anchor);
            });
  };
  RegionIterator near;
  SetRegionIteratorRect(near, ToLength(shape.BoxX1), ToLength(shape.BoxY1), ToLength(shape.BoxX2),
                        ToLength(shape.BoxY2), TopLayer, BottomLayer);
  ForEachTrackInRegion(look, near);
  ForEachArcInRegion(look, near);
  ForEachViaInRegion(look, near);
  ForEachPadInRegion(look, near);
  ForEachFillInRegion(look, near);
  return found;
}

// Recorded before the drag bends anything. Later steps read these flags instead of the
// coordinates, which may no longer show the original direction.
void MarkDirection(Track* track) {
  if (IsTrackVertical(track)) SetFlag(track, DragVerticalFlag);
  if (IsTrackHorizontal(track)) SetFlag(track, DragHorizontalFlag);
  if (IsTrackRisingDiagonal(track) || IsTrackFallingDiagonal(track)) SetFlag(track, DragDiagonalFlag);
}

bool IsDragOrthogonal(const Track* track) {
  return TestFlag(track, DragHorizontalFlag) || TestFlag(track, DragVerticalFlag);
}

}  // namespace

// From (0,0) to (100,30) the offset is wider than high. With the first track orthogonal the joint
// is (70,0), 70 across and then 45 degrees up; otherwise it is (30,30), the diagonal first. The
// sign turns the diagonal towards b: to (100,-30) the first joint is again (70,0). The differences
// are 64 bits wide so that distant points do not overflow.
WorldPoint OrthogonalJoint(WorldPoint a, WorldPoint b, bool aOrthogonal) {
  const std::int64_t dx = std::int64_t{b.X} - a.X, dy = std::int64_t{b.Y} - a.Y;
  const int sign = (dx < 0) == (dy < 0) ? 1 : -1;
  // For equal offsets the vertical case is taken, and one track shrinks to nothing: from (0,0) to
  // (50,50) the joint is a itself when the first is orthogonal, else b.
  const bool lies = std::abs(dy) < std::abs(dx);  // the horizontal or vertical one of the two
  if (aOrthogonal)
    return lies ? WorldPoint{ToLength(b.X - sign * dy), a.Y} : WorldPoint{a.X, ToLength(b.Y - sign * dx)};
  return lies ? WorldPoint{ToLength(a.X + sign * dy), b.Y} : WorldPoint{b.X, ToLength(a.Y + sign * dx)};
}

// Collects in stages that build on each other: the copper at the component, then for both ends of
// its tracks what hangs there, and last the directions. With DragNothing it stays empty, and the
// later calls have nothing to move.
ComponentCopper::ComponentCopper(const Component* component) {
  if (Options->DragTracksMode == DragNothing) return;
  const BusyCursor busy;
  // Must come before the attaching, as Stays looks up these nets. A pad without a net enters null,
  // and then locked copper without a net may go along, too.
  for (const Pad* pad = FirstComponentPad(component); pad; pad = NextPad(pad)) nets_.insert(GetNetOnBoard(pad));
  AttachTracks(component);
  AttachMeetingEnds();
  // The parts up to here follow the component's transform. What the joints add comes behind them,
  // so this count separates the two groups, and the order of the parts must not change.
  attached_ = dragSet.Parts.size();
  TakeAttachedOffBoard();
  // The joints add items to the same list. The count is fixed first, so tracks collected there get
  // no joints of their own and the drag reaches no further than what hangs on the attached tracks.
  // Indexing stays valid while the list grows.
  const std::size_t items = dragSet.Items.size();
  for (std::size_t i = 0; i < items; ++i)
    if (PrimitiveHeader* const item = dragSet.Items[i].Primitive; item->Kind == RecordKind::Track)
      for (const StatusFlag end : trackEnds) AddTrackEnd(static_cast<Track*>(item), end);
  for (const auto& [at, layer] : ends_) AddJoint(Joint(at), layer);
  // Once more, now for what the joints have added.
  TakeAttachedOffBoard();
  for (const DraggedItem& item : dragSet.Items)
    if (item.Primitive->Kind == RecordKind::Track) MarkDirection(static_cast<Track*>(item.Primitive));
}

// Poured copper never stays by this rule, even when it is locked.
bool ComponentCopper::Stays(const PrimitiveHeader* copper) const {
  return IsLocked(copper) && !IsPoured(copper) && !nets_.contains(GetNetOnBoard(copper));
}

// Whether an end lies on a pad, beside the centre of a via, or on copper that stays; or a via or an arc there does.
bool ComponentCopper::IsHeld(WorldPoint at, const PrimitiveHeader* primitive) const {
  // Gathers what is joined at the end: itself, a via centred on it and arcs that touch it. Staying
  // copper is then looked for at each of these shapes, so the list must be complete before that
  // second round.
  std::vector<ClearanceShape> joined{EndShape(at, primitive)};
  const ClearanceShape end = joined.front();
  const int layer = primitive->Layer;
  RegionIterator near;
  SetRegionIteratorRect(near, at.X, at.Y, at.X, at.Y, TopLayer, BottomLayer);
  bool held = false;
  const auto pad = [&](const Pad* p) {
    // A pad that is already attached moves too and does not hold the end.
    const bool stays = !IsProxyPad(p) && !TestFlag(p, SecondEndAttachedFlag);
    held = held || (stays && PadTouchesShape(p, end));
  };
  const auto via = [&](const Via* v) {
    const bool reaches = layer >= GetViaFirstLayer(v) && layer <= GetViaLastLayer(v);
    const Real distance = Distance(at.X, at.Y, v->X, v->Y);
    // A via hit off its centre holds the end: with a diameter of 50, a distance of 10 holds and 25
    // does not. At distance 0 the via belongs to the joint and is tested for what it touches
    // itself.
    held = held || (reaches && distance > 0 && distance < v->Diameter / 2.0);
    if (reaches && distance == 0) joined.push_back(BuildViaShape(v));
  };
  const auto arc = [&](const Arc* a) {
    if (a != primitive && !IsPoured(a) && PrimitiveTouchesShape(a, end)) joined.push_back(BuildArcShape(a));
  };
  const auto copper = [&](const PrimitiveHeader* p) {
    held = held || (p != primitive && Stays(p) && std::ranges::any_of(joined, [p](const ClearanceShape& shape) {
                      return PrimitiveTouchesShape(p, shape);
                    }));
  };
  ForEachPadInRegion(pad, near);
  ForEachViaInRegion(via, near);
  ForEachArcInRegion(arc, near);
  if (held) return true;
  ForEachTrackInRegion(copper, near);
  ForEachArcInRegion(copper, near);
  ForEachViaInRegion(copper, near);
  return held;
}

// Tracks and free pads are attached directly. Arcs and vias are not: the places where they meet
// the component are noted in ends_, and AddJoint collects there later.
void ComponentCopper::AttachTracks(const Component* component) {
  const ComponentPads pads(component);
  const WorldBox& box = pads.Box();
  const bool underneath = Options->DragTracksMode == DragTracksUnderneath;
  const auto canBeAttached = [&](const PrimitiveHeader* p) {
    return CanGoAlong(p) && !Stays(p) && (IsSignalLayer(p->Layer) || p->Layer == MultiLayer);
  };
  const auto goesAlong = [&](WorldPoint end, const PrimitiveHeader* p) {
    // In the underneath mode an end inside the component's box is enough unless something else
    // holds it there. Otherwise the end must touch a pad of the component, and what else lies
    // there is not asked.
    return underneath ? IsInBox(end, box) && !IsHeld(end, p) : pads.Touch(end, p);
  };
  const auto track = [&](Track* t) {
    if (!canBeAttached(t)) return;
    // The ends are tested separately, so a track between two pads of the component gets both
    // attached and moves without stretching.
    for (const StatusFlag end : trackEnds)
      if (goesAlong(EndOf(t, end), t)) Attach(t, end);
  };
  const auto arc = [&](const Arc* a) {
    if (!canBeAttached(a)) return;
    for (const WorldPoint end : {WorldPoint{a->StartX, a->StartY}, WorldPoint{a->EndX, a->EndY}})
      if (goesAlong(end, a)) ends_.emplace_back(end, a->Layer);
  };
  const auto via = [&](const Via* v) {
    if (CanGoAlong(v) && !Stays(v) && pads.HaveInside(v))
      ends_.emplace_back(WorldPoint{v->X, v->Y}, GetViaFirstLayer(v));
  };
  const auto pad = [&](Pad* p) {
    // The open ends of connections follow their copper, unless that is a pad of the component.
    if (p->Owner || IsLocked(p) || IsBareHole(p) || (IsProxyPad(p) && !pads.HaveOneAt(p->X, p->Y))) return;
    const Net* const net = GetNetOnBoard(p);
    // Outside the underneath mode a free pad of a net foreign to the component stays. A pad
    // without a net is not barred by this.
    if (!underneath && net && !nets_.contains(net)) return;
    if (IsInBox({p->X, p->Y}, box)) Attach(p);
  };
  RegionIterator near;
  SetRegionIteratorRect(near, box.X1, box.Y1, box.X2, box.Y2, TopLayer, BottomLayer);
  // Pads come first: IsHeld passes over attached ones, and a track ending on a free pad under the
  // component would otherwise count as held by it.
  ForEachPadInRegion(pad, near);
  ForEachTrackInRegion(track, near);
  ForEachArcInRegion(arc, near);
  ForEachViaInRegion(via, near);
}

// Two tracks between pads of the component that meet on their way go along whole.
void ComponentCopper::AttachMeetingEnds() {
  // Keeps the first loose end seen at each position. When a second one arrives at the same point,
  // both are attached: tracks from two pads that meet at (50,80) then carry their corner along
  // instead of being stretched to it.
  std::map<std::pair<Length, Length>, DraggedPart> ends;
  for (const DraggedItem& item : dragSet.Items) {
    if (item.Primitive->Kind != RecordKind::Track) continue;
    for (const StatusFlag end : trackEnds) {
      if (TestFlag(item.Primitive, end)) continue;
      const DraggedPart part{item.Primitive, end};
      const WorldPoint at = GetPartLocation(part);
      // A held end cannot be moved, so it is no candidate for a meeting.
      if (IsHeld(at, part.Primitive)) continue;
      const auto [other, isFirst] = ends.try_emplace({at.X, at.Y}, part);
      if (isFirst) continue;
      Attach(part.Primitive, part.Flag);
      Attach(other->second.Primitive, other->second.Flag);
    }
  }
}

void ComponentCopper::AddTrackEnd(Track* track, StatusFlag end) {
  Joint joint(EndOf(track, end));
  joint.Leader = track;
  joint.End = end;
  // An end attached to the component follows it in any case, so whether something holds it is
  // asked just for the far end.
  joint.Held = !TestFlag(track, end) && IsHeld(joint.At, track);
  AddJoint(joint, track->Layer);
}

void ComponentCopper::AddJoint(Joint joint, int layer) {
  // What is collected for this joint is appended, so it fills the parts from First up to but not
  // including Last.
  joint.First = dragSet.Parts.size();
  if (!joint.Held) CollectAttachedAt(joint.At.X, joint.At.Y, layer);
  const auto stays = [this](const DraggedPart& part) { return Stays(part.Primitive); };
  const bool stayingIsJoined =
      std::any_of(dragSet.Parts.begin() + std::ptrdiff_t(joint.First), dragSet.Parts.end(), stays);
  const bool isFarEnd = joint.Leader && !TestFlag(joint.Leader, joint.End);
  // A near end is given up when copper that must stay was collected there. A far end is also given
  // up when moving it would tear other copper off.
  if (stayingIsJoined || (isFarEnd && !joint.Held && TearsOff(joint))) {
    // Drops what this joint has collected, so its range ends up empty. AdjustFarEnds skips held
    // joints, and a far end then stays in place while its track stretches.
    DetachFrom(joint.First);
    joint.Held = true;
  }
  joint.Last = dragSet.Parts.size();
  joints_.push_back(joint);
}

// Whether other copper hangs on the joint or on what goes along with it, elsewhere than at the ends that stay.
bool ComponentCopper::TearsOff(const Joint& joint) {
  // The joint's end and everything collected there count as moving. A collected track with a fixed
  // other end has an anchor there, since it will stretch and not leave that point.
  std::vector<ClearanceShape> moving{EndShape(joint.At, joint.Leader)}, anchors;
  for (std::size_t i = joint.First; i < dragSet.Parts.size(); ++i) {
    const auto [primitive, end] = dragSet.Parts[i];
    const LayerSpan layers = GetShapeLayers(primitive);
    // A via or multilayer pad may be held on any of its layers, so a shape is built for each.
    for (int layer = layers.First; layer <= layers.Last; ++layer) moving.push_back(BuildShape(primitive, layer));
    if (primitive->Kind == RecordKind::Track && !TestFlag(primitive, OtherEnd(end)))
      anchors.push_back(EndShape(GetPartLocation({primitive, OtherEnd(end)}), primitive));
  }
  return std::ranges::any_of(moving, [&](const ClearanceShape& shape) { return HoldsOn(shape, anchors); });
}

// Works on present positions, so repeated calls add up. It must run before AdjustFarEnds, which
// reads the new near ends from the tracks.
void ComponentCopper::TransformAttached() {
  for (std::size_t i = 0; i < attached_; ++i) {
    const WorldPoint at = GetPartLocation(dragSet.Parts[i]), to = TransformPoint(at.X, at.Y);
    TranslatePart(dragSet.Parts[i], to.X - at.X, to.Y - at.Y);
  }
  // Joints without a track have nowhere to read their position from, so they are transformed here.
  // The others are read back in AdjustFarEnds.
  for (Joint& joint : joints_)
    if (!joint.Leader) joint.At = TransformPoint(joint.At.X, joint.At.Y);
}

WorldBox ComponentCopper::GetAttachedBox() const {
  WorldBox box = noBox;
  // Widths are not included: the box spans the points that are attached, starting from noBox.
  for (std::size_t i = 0; i < attached_; ++i) {
    const WorldPoint at = GetPartLocation(dragSet.Parts[i]);
    box = UnionBox(box, {at.X, at.Y, at.X, at.Y});
  }
  return box;
}

// The first track that goes on from the joint in the other direction to a point that stays.
const Track* ComponentCopper::FindFollower(const Joint& joint, bool diagonal) const {
  for (std::size_t i = joint.First; i < joint.Last; ++i) {
    const DraggedPart& part = dragSet.Parts[i];
    // A track whose other end is attached too has no fixed point to bend towards.
    if (part.Primitive->Kind != RecordKind::Track || TestFlag(part.Primitive, OtherEnd(part.Flag))) continue;
    // The collected copper may include tracks that start elsewhere, for instance at an arc's other
    // end; the corner can be formed just with one that begins exactly here.
    if (GetPartLocation(part) != EndOf(joint.Leader, joint.End)) continue;
    const auto* track = static_cast<const Track*>(part.Primitive);
    if (diagonal ? TestFlag(track, DragDiagonalFlag) : IsDragOrthogonal(track)) return track;
  }
  return nullptr;
}

// Finds where the far end has to go so that directions survive. A track that is neither orthogonal
// nor diagonal leaves its far end in place and changes its angle.
WorldPoint ComponentCopper::FarEndOf(const Joint& joint, WorldPoint shift) const {
  WorldPoint end = EndOf(joint.Leader, joint.End);
  const bool orthogonal = IsDragOrthogonal(joint.Leader);
  if (!orthogonal && !TestFlag(joint.Leader, DragDiagonalFlag)) return end;
  // An orthogonal track looks for a diagonal follower and the reverse. The corner is then computed
  // anew between the near end, already moved, and the follower's fixed end: (0,0) and (100,30)
  // with a horizontal leader give (70,0).
  if (const Track* follower = FindFollower(joint, orthogonal)) {
    const bool first = TestFlag(follower, FirstEndAttachedFlag);
    const WorldPoint fixed = first ? WorldPoint{follower->X2, follower->Y2} : WorldPoint{follower->X1, follower->Y1};
    const WorldPoint at = OrthogonalJoint(EndOf(joint.Leader, OtherEnd(joint.End)), fixed, orthogonal);
    return {ClampToArea(at.X), ClampToArea(at.Y)};
  }
  // Without a follower a horizontal track gives way in Y alone: a shift of (5,20) takes its end
  // from (100,40) to (100,60). The shift is added to the present position, so it must be the step
  // since the last call and not the total. A diagonal track keeps its end and tilts.
  if (TestFlag(joint.Leader, DragHorizontalFlag)) end.Y = ClampToArea(std::int64_t{end.Y} + shift.Y);
  if (TestFlag(joint.Leader, DragVerticalFlag)) end.X = ClampToArea(std::int64_t{end.X} + shift.X);
  return end;
}

void ComponentCopper::AdjustFarEnds(WorldPoint shift) {
  for (Joint& joint : joints_) {
    if (joint.Held) continue;
    // For an end at the component this is already the new place, set by TransformAttached; a far
    // end is still at its old one and is moved next.
    if (joint.Leader) joint.At = EndOf(joint.Leader, joint.End);
    if (joint.Leader && !TestFlag(joint.Leader, joint.End)) {
      const WorldPoint to = FarEndOf(joint, shift);
      TranslatePart({joint.Leader, joint.End}, to.X - joint.At.X, to.Y - joint.At.Y);
      joint.At = to;
    }
    // The way is counted from the start of the drag, and the parts get what is still lacking: with
    // 30 now and 20 already done they move by 10. Together with Moved this keeps them in step with
    // the joint over many calls.
    const WorldPoint way{joint.At.X - joint.Start.X, joint.At.Y - joint.Start.Y};
    for (std::size_t i = joint.First; i < joint.Last; ++i)
      TranslatePart(dragSet.Parts[i], way.X - joint.Moved.X, way.Y - joint.Moved.Y);
    joint.Moved = way;
  }
}

}  // namespace kdx
