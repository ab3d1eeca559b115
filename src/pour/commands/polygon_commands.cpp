// polygon_commands.cpp: the commands that place, pour, move and delete polygons.
#include "pour/commands/polygon_commands.h"

#include <string>

#include "boarddb/board.h"
#include "boarddb/constructors.h"
#include "boarddb/extents.h"
#include "boarddb/lookups.h"
#include "boarddb/pattern.h"
#include "boarddb/polygon.h"
#include "boarddb/recorders.h"
#include "boarddb/settings.h"
#include "boarddb/slots.h"
#include "boarddb/transform.h"
#include "common/progress.h"
#include "edit/follow_cursor.h"
#include "edit/picking.h"
#include "edit/polygon_items.h"
#include "edit/prompts.h"
#include "edit/selection.h"
#include "pour/commands/outline_entry.h"
#include "pour/commands/outline_figure.h"
#include "pour/commands/polygon_dialogs.h"
#include "pour/pour.h"
#include "view/point_input.h"

namespace kdx {

namespace {

// Places, repours, moves and deletes polygons, each time in an undo group named after the net. The
// picking commands and the polygonItemSlots share the same three functions. Repouring and moving
// work on a duplicate, which RepourPolygon pours in place of the old polygon after the settings
// dialog, or frees. The pour settings are one shared record: filled from the polygon before the
// dialog, read into the duplicate after it.
std::string NameOf(const Net* net) { return net ? net->Name : std::string(); }

// The net that the pour settings name by its place in the net list.
Net* PourNet(const PolygonPourSettings& settings) {
  // The settings hold only a number, so the nets are numbered before it is looked up. 0 stands for
  // no net.
  NumberNets();
  return settings.NetIndex > 0 ? FindNetByNumber(settings.NetIndex) : nullptr;
}

void TakePourSettings(Polygon& polygon, const PolygonPourSettings& settings) {
  polygon.RemoveDeadCopper = settings.RemoveDeadCopper;
  polygon.SurroundWithOctagons = settings.SurroundWithOctagons;
  polygon.HatchAsFills = settings.HatchAsFills;
  polygon.PourOverSameNet = settings.PourOverSameNet;
  polygon.HorizontalHatch = settings.HatchHorizontal;
  polygon.VerticalHatch = settings.HatchVertical;
  polygon.Grid = settings.GridSize;
  polygon.TrackWidth = settings.TrackWidth;
  polygon.Layer = settings.Layer;
  // The corner arcs have a layer of their own, which must follow that of the polygon.
  SetPolygonArcsLayer(&polygon, polygon.Layer);
  polygon.Net = PourNet(settings);
}

PolygonPourSettings PourSettingsOf(const Polygon& polygon) {
  PolygonPourSettings settings;
  settings.RemoveDeadCopper = polygon.RemoveDeadCopper;
  settings.SurroundWithOctagons = polygon.SurroundWithOctagons;
  settings.HatchAsFills = polygon.HatchAsFills;
  settings.PourOverSameNet = polygon.PourOverSameNet;
  settings.HatchHorizontal = polygon.HorizontalHatch;
  settings.HatchVertical = polygon.VerticalHatch;
  settings.GridSize = polygon.Grid;
  settings.TrackWidth = polygon.TrackWidth;
  settings.Layer = polygon.Layer;
  const Net* net = GetPolygonNet(&polygon);
  NumberNets();
  // Number is read only after NumberNets. A net that is not linked gives 0, which PourNet turns
  // back into no net.
  settings.NetIndex = IsLinked(net) ? net->Number : 0;
  settings.ConnectToNet = settings.NetIndex != 0;
  return settings;
}

void FreePolygonWithArcs(Polygon* polygon) {
  FreeCornerArcs(*polygon);
  FreePolygon(polygon);
}

Polygon* MakePolygonFromOutline(const Polygon& outline) {
  Polygon image = outline;
  TakePourSettings(image, GetPolygonPourSettings());
  ComputePolygonBox(&image);
  Polygon* polygon = NewPolygon(image);
  AddPolygonRecorded(polygon);
  MarkBoardModified();
  return polygon;
}

void ForEachPickedPolygon(void (*act)(Polygon*)) {
  // The prompt may succeed without a polygon; then it simply asks again.
  for (Polygon* polygon = nullptr; !OperationAborted && PromptSelectPolygon(polygon);)
    if (polygon) act(polygon);
}

void BeginStep(const char* step, const Polygon* polygon) { BeginUndoGroup(step + NameOf(GetNetOnBoard(polygon))); }

// Lets the copy follow the cursor until Enter (true) or Escape.
bool DragPolygon(Polygon* copy) {
  const MoveScope moving;
  MovingFigure figure([copy] { DrawOutlineFigure(*copy); });
  for (;;) {
    // Worked out anew for each step, because moving and turning the copy changes its box.
    const int key = TrackCursorWithin(CursorRangeOf(GetOwnBox(copy)));
    figure.Around([&] {
      // First the copy catches up with the cursor, without turning. Only then may a key turn it
      // about the cursor's place, with an offset of 0 so that the movement is not applied twice.
      SetTransformOffset(GetLastMoveDelta().X, GetLastMoveDelta().Y);
      SetTransformCenter(0, 0);
      SetTransformRotation(0, false);
      TransformPolygon(copy);
      if (key != KeySpace && key != 'X' && key != 'Y') return;
      SetTransformOffset(0, 0);
      SetTransformCenter(GetLocationX(), GetLocationY());
      // Space turns by 90 degrees. X mirrors; Y mirrors and turns by 180, which together make a
      // mirroring in the other axis.
      SetTransformRotation(key == KeySpace ? 90 : key == 'Y' ? 180 : 0, key != KeySpace);
      TransformPolygon(copy);
    });
    if (IsEnterOrEscape(key)) return key == KeyEnter;
  }
}

}  // namespace

// Needs an open undo group, which it abandons when the dialog is cancelled or the pour fails. It
// takes over `changed`: in those cases the duplicate is freed with its arcs, so a caller must not
// touch it after false. A null `changed` gives false at once.
bool RepourPolygon(Polygon* polygon, Polygon* changed) {
  if (!changed) return false;
  PolygonPourSettings& settings = GetPolygonPourSettings();
  const PolygonPourSettings before = settings;
  // Taken before the first change, so that a cancelled dialog does not leave the board marked as
  // modified.
  const bool modified = CurrentBoard->Modified, sinceBackup = CurrentBoard->ModifiedSinceBackup;
  SelectPolygonWithUndo(polygon);
  // `settings` refers to the shared record, so this fills the dialog with the values of this
  // polygon. After success the chosen values stay for the next polygon; otherwise `before` is put
  // back.
  settings = PourSettingsOf(*polygon);
  bool poured = RunPolygonSettingsDialog();
  if (poured) {
    TakePourSettings(*changed, settings);
    ComputePolygonBox(changed);
    poured = PourPolygon(changed, polygon);
  }
  if (!poured) {
    settings = before;
    AbandonUndoGroup();
    CurrentBoard->Modified = modified;
    CurrentBoard->ModifiedSinceBackup = sinceBackup;
    RedrawArea(GrowBox(GetOwnBox(polygon), polygon->TrackWidth));
    FreePolygonWithArcs(changed);
    return false;
  }
  MakeLayerCurrent(changed->Layer);
  return true;
}

namespace {

void ChangePolygon(Polygon* polygon) {
  BeginStep("Repour Polygon ", polygon);
  RepourPolygon(polygon, DuplicatePolygon(polygon));
}

void DeletePolygon(Polygon* polygon) {
  BeginStep("Delete Polygon ", polygon);
  FollowPicked(polygon);
  RemovePolygonWithCopper(polygon);
}

void MovePolygon(Polygon* polygon) {
  BeginStep("Move Polygon ", polygon);
  Polygon* copy = DuplicatePolygon(polygon);
  if (!copy) return;
  PickedLayerScope layer(polygon);
  // Only the copy has moved so far, so on Escape it is enough to free that.
  if (!DragPolygon(copy)) return FreePolygonWithArcs(copy);
  if (RepourPolygon(polygon, copy)) layer.Keep();
}

}  // namespace

void InitPolygonItems() { polygonItemSlots = {ChangePolygon, MovePolygon, DeletePolygon}; }

void RepourPolygonCommand() { ForEachPickedPolygon(ChangePolygon); }
void DeletePolygonsCommand() { ForEachPickedPolygon(DeletePolygon); }
void MovePolygonsCommand() { ForEachPickedPolygon(MovePolygon); }

void PlacePolygon() {
  PolygonPourSettings& settings = GetPolygonPourSettings();
  std::optional<Polygon> outline = EnterPolygonOutline(settings.TrackWidth);
  if (!outline) return;
  // The layer that was current at the end of the entry counts, not the remembered one. It must be
  // set before MakePolygonFromOutline, which copies the settings over the outline's own layer.
  settings.Layer = outline->Layer;
  BeginUndoGroup("Place Polygon " + NameOf(PourNet(settings)));
  if (Polygon* polygon = MakePolygonFromOutline(*outline))
    PourPolygon(polygon);
  else
    FreeCornerArcs(*outline);
}

}  // namespace kdx
