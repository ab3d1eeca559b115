// transform.h: the one transform by which whole records are moved, turned and mirrored.
// A caller sets the parts that it relies on, then applies it to records by kind. Undo is the caller's: placement.h.
#pragma once

#include <optional>

#include "boarddb/records.h"

namespace kdx {

// Mirrors and turns about the centre, then shifts.
struct GlobalTransform {
  Length OffsetX = 0, OffsetY = 0;
  Length CenterX = 0, CenterY = 0;
  bool Mirror = false;  // X becomes its opposite as seen from the centre
  Real Angle = 0;       // [0, 360], counter-clockwise
};

void SetTransformOffset(Length dx, Length dy);
void SetTransformCenter(Length x, Length y);
void SetTransformRotation(Real angle, bool mirror);
Real GetTransformRotation();

WorldPoint TransformPoint(Length x, Length y);

// These change a record where it is. Tracks and vias on the board are then to be put on their lists again: ReaddTrack,
// ReaddVia, RebucketTracksAndVias.
void TransformTrack(Track* track);
void TransformVia(Via* via);
void TransformFill(Fill* fill);
void TransformArc(Arc* arc);
void TransformPad(Pad* pad);
void TransformString(TextString* string);
void TransformComponent(Component* component);  // with its texts and its own primitives
void TransformPolygon(Polygon* polygon);
void TransformRecord(Record* record);  // by its kind

// To the other side of the board, mirrored about the vertical line through x. The rotation stays as it is.
void FlipComponentAbout(Component* component, Length x, Length y);
void FlipComponentAboutCenter(Component* component);  // of its box
void FlipComponentAboutReference(Component* component);
void MoveComponentTo(Component* component, Length x, Length y);  // its reference point
void RotateComponentBy(Component* component, Real angle, Length centerX, Length centerY, bool mirror);

// Applies the transform, as the caller has set it, to all that is selected, and has it painted. While `UndoRecordingOn`
// is set this is an undo group of its own.
void RotateSelection();

// Applies it to everything on the board, its origin, location and view included, and to what Undo may bring back.
// The history stays valid after a shift.
void RelocateBoard();
void MoveBoardBy(Length dx, Length dy, bool zoomAfter = false);

// While it lives, the board lies on whole steps of `grid` with its lower left corner about eleven steps from the
// coordinate origin, as the placers and routers need it. Afterwards every coordinate is as it was. Does nothing with a
// grid that is not finite or below 10 units.
class BoardSnapScope {
 public:
  explicit BoardSnapScope(double grid);
  ~BoardSnapScope();
  BoardSnapScope(const BoardSnapScope&) = delete;
  BoardSnapScope& operator=(const BoardSnapScope&) = delete;

  bool IsSnapped() const { return snapped_; }

 private:
  bool snapped_;
  WorldPoint shift_;
};

// What the scope does; nothing when the grid is refused. The shift goes to RestoreBoardPosition.
std::optional<WorldPoint> SnapBoardToPlacementGrid(double grid);
void RestoreBoardPosition(WorldPoint shift);

}  // namespace kdx
