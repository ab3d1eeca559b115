// teardrops.cpp: widens the joints between tracks and pads with fans of tracks.
#include "edit/teardrops.h"

#include <algorithm>
#include <cmath>
#include <optional>
#include <vector>

#include "boarddb/board.h"
#include "boarddb/constructors.h"
#include "boarddb/flags.h"
#include "boarddb/pad.h"
#include "boarddb/recorders.h"
#include "boarddb/track.h"
#include "boarddb/via.h"
#include "boarddb/walks.h"
#include "clearance/clearance_search.h"
#include "clearance/sweeps.h"
#include "common/messages.h"
#include "common/progress.h"
#include "common/slots.h"
#include "edit/changed_objects.h"
#include "edit/selection.h"
#include "geometry/intersections.h"

namespace kdx {
namespace {

// A pad, or a via as a round pad, with the layers on which tracks can leave it.
struct Joint {
  kdx::Pad Pad;
  int FirstLayer, LastLayer;
};

bool MayTakeSelectedJoints() {
  std::vector<const PrimitiveHeader*> selected;
  ForEachPrimitive([&](const PrimitiveHeader* primitive) {
    const bool isJoint = primitive->Kind == RecordKind::Pad || primitive->Kind == RecordKind::Via;
    if (isJoint && IsPrimitiveSelected(primitive)) selected.push_back(primitive);
  });
  return MayTakeSelected(selected);
}

// What is selected. All tracks are deselected, and with `deselect` the pads and vias, too.
std::vector<Joint> CollectJoints(bool deselect) {
  std::vector<Joint> joints;
  const auto addPad = [&](Pad* pad) {
    if (!IsPrimitiveSelected(pad) || IsProxyPad(pad)) return;
    const bool all = pad->Layer == MultiLayer;
    if (all || IsSignalLayer(pad->Layer))
      joints.push_back({*pad, all ? int{TopLayer} : pad->Layer, all ? int{BottomLayer} : pad->Layer});
    if (deselect) DeselectPlain(pad);
  };
  const auto addVia = [&](Via* via) {
    if (!IsPrimitiveSelected(via)) return;
    joints.push_back({MakePadOfVia(*via), GetViaFirstLayer(via), GetViaLastLayer(via)});
    if (deselect) DeselectPlain(via);
  };
  ForEachPad(addPad);
  ForEachOwnedPad(addPad);
  ForEachVia(addVia);
  ForEachOwnedVia(addVia);
  ForEachTrack(DeselectPlain);
  ForEachOwnedTrack(DeselectPlain);
  return joints;
}

// Calls `visit` for the tracks of each layer that touch the pad there.
template <class Visit>
void ForEachTouchingTrack(const Joint& joint, Visit visit) {
  for (int layer = joint.FirstLayer; layer <= joint.LastLayer && !OperationAborted; ++layer) {
    const ClearanceShape shape = BuildPadShape(&joint.Pad, layer);
    HitList hits = QueryIndexWithShape(shape, false);
    std::erase_if(hits, [&](const PrimitiveHeader* hit) {
      return hit->Kind != RecordKind::Track || hit->Layer != layer || !PrimitiveTouchesShape(hit, shape);
    });
    for (PrimitiveHeader* hit : hits)
      if (!OperationAborted) visit(static_cast<Track*>(hit));
  }
}

// A fan that is made again would lie on the one that is there.
bool LiesThere(const Track* track) {
  const WorldPoint from{track->X1, track->Y1}, to{track->X2, track->Y2};
  return std::ranges::any_of(QueryIndexWithShape(BuildTrackShape(track), false), [&](const PrimitiveHeader* hit) {
    if (hit->Kind != RecordKind::Track || hit->Layer != track->Layer) return false;
    const auto* other = static_cast<const Track*>(hit);
    const WorldPoint first{other->X1, other->Y1}, second{other->X2, other->Y2};
    return other->Width == track->Width && ((first == from && second == to) || (first == to && second == from));
  });
}

Point Rounded(Real x, Real y) { return {std::nearbyint(x), std::nearbyint(y)}; }
Real DistanceOf(Point a, Point b) { return Distance(a.X, a.Y, b.X, b.Y); }

// The fans at one pad for one track that leaves it.
class Teardrop {
 public:
  Teardrop(const Pad& pad, const Track& track)
      : pad_(pad),
        track_(track),
        centre_{Real(pad.X), Real(pad.Y)},
        half_(track.Width / 2),
        padRadius_(GetPadMinSizeOnLayer(&pad, track.Layer) / 2) {}

  // From a point in the pad towards a far one on the track.
  void Build(Point from, Point to) {
    const std::optional<Point> exit = FindPadExit(from, to);
    if (!exit || half_ <= 0) return;
    const Point attach = FindAttachPoint(*exit);
    for (int widths = 3; widths >= 1; --widths) {
      const bool made = MakeTracks(attach, FindTip(from, to, *exit, widths));
      if (made && IsClear()) return Finish(from, attach);
      for (Track* track : tracks_) FreeTrack(track);
      tracks_.clear();
      if (OperationAborted) return;
    }
  }

 private:
  std::optional<Point> FindPadExit(Point from, Point to) const {
    const auto corners = GetPadCorners(&pad_, track_.Layer);
    for (std::size_t i = 0; i < corners.size(); ++i) {
      const WorldPoint &a = corners[i], &b = corners[(i + 1) % corners.size()];
      if (const auto exit =
              SegmentIntersectionPoint({from.X, from.Y, to.X, to.Y}, {Real(a.X), Real(a.Y), Real(b.X), Real(b.Y)}))
        return exit;
    }
    return {};
  }

  // The end of the pad's axis, or its centre, that is nearest to where the track leaves.
  Point FindAttachPoint(Point exit) const {
    const int layer = track_.Layer;
    Point best{Real(GetPadAxisX2(layer, &pad_)), Real(GetPadAxisY2(layer, &pad_))};
    for (const Point other : {Point{Real(GetPadAxisX1(layer, &pad_)), Real(GetPadAxisY1(layer, &pad_))}, centre_})
      if (DistanceOf(other, exit) < DistanceOf(best, exit)) best = other;
    return best;
  }

  // So many track widths beyond the pad's edge, or the track's far end where it is too short.
  Point FindTip(Point from, Point to, Point exit, int widths) const {
    const Real along = (DistanceOf(from, exit) + Real(widths) * track_.Width) / DistanceOf(from, to);
    return along < 1 ? Rounded(from.X + along * (to.X - from.X), from.Y + along * (to.Y - from.Y)) : to;
  }

  bool MakeTracks(Point attach, Point tip) {
    // From the pad's edge inwards, each next to the one before, until they reach the track.
    for (Length radius = padRadius_ - half_; radius > half_; radius -= 2 * half_) {
      Point a, b;
      if (TangentPoints(tip, attach, radius, a, b) && (!MakeTeardropTrack(a, tip) || !MakeTeardropTrack(b, tip)))
        return false;
    }
    return MakeTeardropTrack(attach, tip);
  }

  bool MakeTeardropTrack(Point from, Point to) {
    Track image = track_;
    image.X1 = ToLength(std::nearbyint(from.X));
    image.Y1 = ToLength(std::nearbyint(from.Y));
    image.X2 = ToLength(to.X);
    image.Y2 = ToLength(to.Y);
    Track* const track = NewTrack(image);
    if (!track) return false;
    SetNet(track, track_.Net);
    SetTrackConnection(track, track_.Connection);
    track->Polygon = track_.Polygon;
    track->Status = 0;
    ClearTrackUserPlaced(track);
    SetTrackTeardrop(track, true);
    tracks_.push_back(track);
    return true;
  }

  bool IsClear() const {
    return std::none_of(tracks_.begin(), tracks_.end(), [](const Track* track) {
      return FindClearanceViolation(BuildTrackShape(track, LoadRuleClearances()), {.Net = GetNetOnBoard(track)});
    });
  }

  void Finish(Point from, Point attach) {
    // The track in the middle would lie on the one that leaves.
    if (DistanceOf(from, centre_) == 0 && DistanceOf(attach, centre_) == 0) {
      FreeTrack(tracks_.back());
      tracks_.pop_back();
    }
    for (Track* track : tracks_) {
      if (LiesThere(track)) {
        FreeTrack(track);
        continue;
      }
      AddTrack(track);
      RecordCreated(RecordKind::Track, track);
      MarkBoardModified();
    }
    tracks_.clear();
  }

  const Pad& pad_;
  const Track track_;
  const Point centre_;
  const Length half_, padRadius_;
  std::vector<Track*> tracks_;
};

void AddTeardropForTrack(const Pad& pad, const Track& track) {
  const Point first{Real(track.X1), Real(track.Y1)}, second{Real(track.X2), Real(track.Y2)};
  const ClearanceShape shape = BuildPadShape(&pad, track.Layer);
  const bool firstInside = PointInShape(shape, first.X, first.Y);
  const bool secondInside = PointInShape(shape, second.X, second.Y);
  if (firstInside && secondInside) return;
  Teardrop teardrop(pad, track);
  if (firstInside) return teardrop.Build(first, second);
  if (secondInside) return teardrop.Build(second, first);
  const Point centre{Real(pad.X), Real(pad.Y)};
  if (PointToSegmentDistance(centre.X, centre.Y, first.X, first.Y, second.X, second.Y) > track.Width / 2) return;
  teardrop.Build(centre, first);
  teardrop.Build(centre, second);
}

// Does `work` with every joint.
template <class Work>
void ForEachJoint(std::string_view caption, const std::vector<Joint>& joints, Work work) {
  if (joints.empty()) return ShowNoneSelectedMessage("Pads Or Vias On Copper");
  const SelectionAside aside;  // so that everything is an obstacle
  const ProgressPhase phase(caption, int(joints.size()));
  for (const Joint& joint : joints) {
    if (OperationAborted) return;
    StepProgress();
    work(joint);
  }
}

}  // namespace

void AddTeardropsCommand() {
  if (!MayTakeSelectedJoints()) return;
  BeginUndoGroup("Add Teardrops");
  ForEachJoint("Adding Teardrops", CollectJoints(true), [](const Joint& joint) {
    ForEachTouchingTrack(joint, [&](const Track* track) {
      if (!IsTrackTeardrop(track)) AddTeardropForTrack(joint.Pad, *track);
    });
  });
  if (!TakeBackStoppedWork()) CallRedrawViewHook();
}

void RemoveTeardropsCommand() {
  if (!MayTakeSelectedJoints()) return;
  BeginUndoGroup("Remove Teardrops");
  ForEachJoint("Removing Teardrops", CollectJoints(false), [](const Joint& joint) {
    ForEachTouchingTrack(joint, [&](Track* track) {
      if (!IsTrackTeardrop(track) || track->Owner) return;
      RemoveRecorded(track);
      MarkBoardModified();
    });
  });
  if (!TakeBackStoppedWork()) CallRedrawViewHook();
}

}  // namespace kdx
