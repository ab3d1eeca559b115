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

void ShowStatus(Real startAngle, bool alsoEnd) {
  std::string text = NetNameOrNoNet(GetCurrentNet()) + ", Radius : " + FormatViewLength(ArcDefaults.Radius) +
                     ", Start Angle : " + FormatFixed(startAngle, 0);
  if (alsoEnd) text += ", End Angle : " + FormatFixed(ArcDefaults.EndAngle, 0);
  SetStatusMessage(text);
}

void TakeCurrentValues(Track& radius) {
  radius.Layer = ArcDefaults.Layer = static_cast<std::int16_t>(GetCurrentLayer());
  ArcDefaults.Width = Options->CurrentTrackWidth;
}

// Lets the user draw the arc; false on Escape.
bool DragArc(ArcStart start) {
  const WorldPoint first = GetLocationXY();
  Arc& arc = ArcDefaults;
  Track radius;  // from the fixed point to the cursor
  radius.Width = Mil(1);
  const auto setLine = [&](WorldPoint from) {
    radius.X1 = from.X;
    radius.Y1 = from.Y;
    radius.X2 = GetLocationX();
    radius.Y2 = GetLocationY();
  };
  const auto setRadius = [&] {
    const WorldPoint at = GetLocationXY(), centre = start == ArcStart::Centre ? first : at;
    TakeCurrentValues(radius);
    setLine(first);
    arc.X = centre.X;
    arc.Y = centre.Y;
    arc.Radius = ToLength(
        std::nearbyint(std::clamp(Distance(first.X, first.Y, at.X, at.Y), GetSnapGrid(), double(maxArcRadius))));
    ShowStatus(AngleOf(start == ArcStart::Centre ? at : first), false);
  };
  arc.StartAngle = 0;
  arc.EndAngle = 360;
  setRadius();
  arc.Radius = 0;

  const MessageScope message;
  MovingFigure figure([&] {
    HighlightArc(&arc);
    HighlightTrack(&radius);
  });
  const Length margin = arc.Width / 2;
  const WorldBox range{margin, margin, maxCoordinate - margin, maxCoordinate - margin};
  const auto chooseRadius = [&](int key) {
    if (key == KeyTab) Options->TabPopsDialog ? void(ChangeDefaults(arc)) : TrackWidthPopupCommand();
    setRadius();
  };
  if (!FollowCursor(figure, range, chooseRadius)) return false;

  if (start == ArcStart::Centre) SetCurrentNet(GetNetUnderCursor(true));
  const Real fixed = AngleOf(start == ArcStart::Centre ? GetLocationXY() : first);
  bool movesStart = false;
  const auto chooseAngle = [&](int key) {
    if (key == KeyTab && Options->TabPopsDialog) ChangeDefaults(arc);
    if (key == KeySpace) movesStart = !movesStart;
    TakeCurrentValues(radius);
    setLine({arc.X, arc.Y});
    const Real moving = AngleOf(GetLocationXY());
    arc.StartAngle = movesStart ? moving : fixed;
    arc.EndAngle = movesStart ? fixed : moving;
    ShowStatus(arc.StartAngle, true);
  };
  figure.Around([&] {
    if (start == ArcStart::Edge) SetLocationAndScroll(first.X, first.Y);
    chooseAngle(0);
  });
  return FollowCursor(figure, range, chooseAngle);
}

void RepeatPlacing(std::string_view step, bool (*prompt)(), ArcStart start) {
  BeginUndoGroup(step);
  while (!OperationAborted && prompt()) PlaceArc(start);
}

}  // namespace

void PlaceArc(ArcStart start) {
  BeginUndoGroup("Place Arc");
  const CurrentNetScope netBefore;
  ArcDefaults.Status = 0;
  SetCurrentNet(start == ArcStart::Edge ? GetNetUnderCursor(true) : nullptr);
  if (!DragArc(start)) return;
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
