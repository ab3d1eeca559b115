// place_arcs.cpp: placing arcs with the mouse. The arc at the cursor is ArcDefaults, so that the next one is like it.
#include "edit/place_arcs.h"

#include <cmath>

#include "boarddb/arc.h"
#include "boarddb/constructors.h"
#include "boarddb/templates.h"
#include "boarddb/undo.h"
#include "boarddb/view_lengths.h"
#include "clearance/current_net.h"
#include "common/strings.h"
#include "edit/change_items.h"
#include "edit/changed_objects.h"
#include "edit/follow_cursor.h"
#include "edit/net_choice.h"
#include "edit/prompts.h"
#include "edit/setting_popups.h"
#include "geometry/angles.h"
#include "geometry/distances.h"
#include "view/location.h"
#include "view/painter.h"

namespace kdx {

namespace {

// In whole degrees, seen from the centre of the arc.
Real AngleOf(WorldPoint point) { return std::nearbyint(AngleOfPoint(point.X, point.Y, ArcDefaults.X, ArcDefaults.Y)); }

// The start angle comes as an argument, while radius and end angle are read from ArcDefaults: as
// long as the radius is being chosen, the arc is drawn as a full circle from 0 to 360, and the
// angle worth showing is that of the point on it.
void ShowStatus(Real startAngle, bool alsoEnd) {
  std::string text = NetNameOrNoNet(GetCurrentNet()) + ", Radius : " + FormatViewLength(ArcDefaults.Radius) +
                     ", Start Angle : " + FormatFixed(startAngle, 0);
  if (alsoEnd) text += ", End Angle : " + FormatFixed(ArcDefaults.EndAngle, 0);
  SetStatusMessage(text);
}

// Lets the user draw the arc: its radius from a fixed point, then one of its angles.
class ArcDrag {
 public:
  explicit ArcDrag(ArcStart start) : byCentre_(start == ArcStart::Centre) { radius_.Width = Mil(1); }
  bool Run();  // false on Escape

 private:
  void SetRadius();
  void ChooseRadius(int key);
  void ChooseAngle(int key);
  void TakeCurrentValues();
  void DrawRadiusFrom(WorldPoint point);

  const bool byCentre_;  // the fixed point is the centre, else it lies on the arc
  const WorldPoint first_ = GetLocationXY();
  Arc& arc_ = ArcDefaults;
  Track radius_;  // to the cursor
  Real fixedAngle_ = 0;
  bool movesStart_ = false;
};

// Two rounds of FollowCursor share one figure: the first sets the radius on a full circle, the
// second opens the circle to an arc. Escape in either gives false, and PlaceArc then creates
// nothing.
bool ArcDrag::Run() {
  arc_.StartAngle = 0;
  arc_.EndAngle = 360;
  SetRadius();
  // SetRadius has filled in layer, width, centre and status, but never goes below the snap grid.
  // Zero makes the circle start from nothing until the first callback sets a real radius.
  arc_.Radius = 0;
  const MessageScope message;
  MovingFigure figure([this] {
    HighlightArc(&arc_);
    HighlightTrack(&radius_);
  });
  // Needs the width that SetRadius has just taken over, so it must come after that call. It limits
  // the cursor, not the outline of the circle.
  const Length margin = arc_.Width / 2;
  const WorldBox range{margin, margin, maxCoordinate - margin, maxCoordinate - margin};
  if (!FollowCursor(figure, range, [this](int key) { ChooseRadius(key); })) return false;

  // With the centre fixed, it is the second point that lies on the arc, so the net is picked
  // there. For an arc by its edge, PlaceArc has already picked it at the first point.
  if (byCentre_) SetCurrentNet(GetNetUnderCursor(true));
  fixedAngle_ = AngleOf(byCentre_ ? GetLocationXY() : first_);
  figure.Around([this] {
    // The cursor now stands at the centre, where it has no angle. Back at the first point it lies
    // on the arc, so that the second round starts there, with both angles equal.
    if (!byCentre_) SetLocationAndScroll(first_.X, first_.Y);
    ChooseAngle(0);
  });
  return FollowCursor(figure, range, [this](int key) { ChooseAngle(key); });
}

// Runs on each callback of the first round. By centre, the arc stays and grows towards the cursor;
// by edge, the centre moves with the cursor and the circle keeps passing through the first point.
void ArcDrag::SetRadius() {
  const WorldPoint at = GetLocationXY(), centre = byCentre_ ? first_ : at;
  TakeCurrentValues();
  DrawRadiusFrom(first_);
  // The centre must be in place before ShowStatus below, as AngleOf measures from ArcDefaults,
  // which is this same arc.
  arc_.X = centre.X;
  arc_.Y = centre.Y;
  // With a snap grid of 20, a distance of 5 gives a radius of 20, and one of 50.4 gives 50.
  const Real radius = std::clamp(Distance(first_.X, first_.Y, at.X, at.Y), GetSnapGrid(), double(maxArcRadius));
  arc_.Radius = ToLength(std::nearbyint(radius));
  ShowStatus(AngleOf(byCentre_ ? at : first_), false);
}

void ArcDrag::ChooseRadius(int key) {
  // Either way SetRadius follows, so that layer, width, centre and radius are written anew after
  // the user's change.
  if (key == KeyTab) Options->TabPopsDialog ? void(ChangeDefaults(arc_)) : TrackWidthPopupCommand();
  SetRadius();
}

void ArcDrag::ChooseAngle(int key) {
  if (key == KeyTab && Options->TabPopsDialog) ChangeDefaults(arc_);
  // Space swaps the moving end. With the fixed angle at 90 and the cursor at 180, the arc runs
  // from 90 to 180; after Space it runs from 180 to 90, which is the rest of the circle.
  if (key == KeySpace) movesStart_ = !movesStart_;
  TakeCurrentValues();
  DrawRadiusFrom({arc_.X, arc_.Y});
  const Real moving = AngleOf(GetLocationXY());
  arc_.StartAngle = movesStart_ ? moving : fixedAngle_;
  arc_.EndAngle = movesStart_ ? fixedAngle_ : moving;
  ShowStatus(arc_.StartAngle, true);
}

void ArcDrag::TakeCurrentValues() {
  radius_.Layer = arc_.Layer = static_cast<std::int16_t>(GetCurrentLayer());
  arc_.Width = Options->CurrentTrackWidth;
}

void ArcDrag::DrawRadiusFrom(WorldPoint point) {
  radius_.X1 = point.X;
  radius_.Y1 = point.Y;
  radius_.X2 = GetLocationX();
  radius_.Y2 = GetLocationY();
}

void RepeatPlacing(std::string_view step, bool (*prompt)(), ArcStart start) {
  // PlaceArc doesn't report an Escape, so one pressed during the drag leads back to the prompt;
  // the loop ends when the prompt itself gives false or the operation is aborted.
  BeginUndoGroup(step);
  while (!OperationAborted && prompt()) PlaceArc(start);
}

}  // namespace

void PlaceArc(ArcStart start) {
  BeginUndoGroup("Place Arc");
  const CurrentNetScope netBefore;
  ArcDefaults.Status = 0;
  SetCurrentNet(start == ArcStart::Edge ? GetNetUnderCursor(true) : nullptr);
  if (!ArcDrag(start).Run()) return;
  Arc* const arc = NewArcAndAdd(ArcDefaults);
  if (!arc) return;
  SetPrimitiveStatus(arc, 0);
  SetNet(arc, GetCurrentNet());
  SetArcConnection(arc, GetCurrentConnection());
  FinishPlacing(arc);
}

void PlaceArcsByCenterCommand() { RepeatPlacing("Place Arcs by Center", PromptArcCentre, ArcStart::Centre); }
void PlaceArcsByEdgeCommand() { RepeatPlacing("Place Arcs By Edge", PromptArcEdge, ArcStart::Edge); }
void PlaceArcByCenterCommand() { PlaceArc(ArcStart::Centre); }
void PlaceArcByEdgeCommand() { PlaceArc(ArcStart::Edge); }

}  // namespace kdx
