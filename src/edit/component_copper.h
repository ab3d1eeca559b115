// component_copper.h: the copper that a moved component takes along: tracks that end at it, and what hangs on their
// other ends.
#pragma once

#include <set>
#include <vector>

#include "edit/drag_set.h"

namespace kdx {

// Part of the drag set.
class ComponentCopper {
 public:
  // The option DragTracksMode says which tracks end at the component. It is off the board already.
  explicit ComponentCopper(const Component* component);

  // What is attached to the component itself gets the present transform (transform.h).
  void TransformAttached();
  WorldBox GetAttachedBox() const;  // of its ends and centres; noBox when there are none

  // Brings the rest after it, once the component has been shifted by so much. Horizontal, vertical and 45 degree tracks
  // keep their direction where they can.
  void AdjustFarEnds(WorldPoint shift);

 private:
  // An end of an attached track, and what hangs on it. Without a track it is a point of the component where an arc
  // ends or a via lies.
  struct Joint {
    Track* Leader = nullptr;
    StatusFlag End = FirstEndAttachedFlag;
    bool Held = false;                // stays, or something would be torn off
    WorldPoint Start;                 // where it was when the drag began
    WorldPoint At;                    // where it is now
    WorldPoint Moved;                 // how far the others have come since
    std::size_t First = 0, Last = 0;  // these, in the parts of the drag set

    explicit Joint(WorldPoint at) : Start(at), At(at) {}
  };

  // Locked copper of nets that the component has no pad of stays, whatever hangs on it.
  bool Stays(const PrimitiveHeader* copper) const;
  bool IsHeld(WorldPoint at, const PrimitiveHeader* primitive) const;

  void AttachTracks(const Component* component);
  void AttachMeetingEnds();
  void AddTrackEnd(Track* track, StatusFlag end);
  void AddJoint(Joint joint, int layer);
  static bool TearsOff(const Joint& joint);
  const Track* FindFollower(const Joint& joint, bool diagonal) const;
  WorldPoint FarEndOf(const Joint& joint, WorldPoint shift) const;

  std::set<const Net*> nets_;  // of the component's pads; null for those without
  std::size_t attached_ = 0;   // so many parts of the drag set are attached to the component itself
  std::vector<Joint> joints_;
  std::vector<std::pair<WorldPoint, int>> ends_;  // of arcs at the component, and vias in its pads, with their layers
};

// Where a track from `a` and one to `b` meet that run at 45 degrees to each other: the first one horizontal or
// vertical, or else the second.
WorldPoint OrthogonalJoint(WorldPoint a, WorldPoint b, bool aOrthogonal);

}  // namespace kdx
