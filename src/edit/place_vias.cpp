// place_vias.cpp: placing vias with the mouse. The via at the cursor is ViaDefaults.
#include "edit/place_vias.h"

#include "boarddb/constructors.h"
#include "boarddb/extents.h"
#include "boarddb/recorders.h"
#include "boarddb/slots.h"
#include "boarddb/templates.h"
#include "boarddb/via.h"
#include "clearance/current_net.h"
#include "common/texts.h"
#include "edit/change_items.h"
#include "edit/changed_objects.h"
#include "edit/follow_cursor.h"
#include "edit/net_choice.h"
#include "edit/picking.h"
#include "edit/setting_popups.h"
#include "view/layer_steps.h"
#include "view/location.h"
#include "view/painter.h"

namespace kdx {

namespace {

// Drags ViaDefaults along with the cursor as a picture of the next via and creates a real one at
// each click. The current sizes in Options are copied into the picture at each step and into the
// new via again, so they win over what the template holds. Where a via already lies at the
// location, that one is resized instead.
void TakeCurrentValues(Via* via) {
  SetViaDiameter(via, Options->CurrentViaSize);
  SetViaHoleSize(via, Options->CurrentViaHole);
  Options->BlindVias ? SetViaDrillPairOfLayer(via, GetCurrentLayer()) : MakeViaThroughHole(via);
}

void ResizeVia(Via* via) {
  const Via before = *via;
  // The old area is marked before the sizes change, as the box of a smaller via would not cover
  // what was drawn.
  RedrawArea(GetViaIndexBox(via));
  TakeCurrentValues(via);
  RecordSizeChange(RecordKind::Via, via, via->Diameter, before.Diameter);
  RecordHoleSizeChange(RecordKind::Via, via, via->HoleSize, before.HoleSize);
  RecordDrillPairChange(via, via->DrillPair, before.DrillPair);
  ComputeComponentBox(via->Owner);
  FinishChange(via);
}

void ChangeNextVia() {
  if (!Options->TabPopsDialog) return ViaPopupCommand();
  if (!ChangeDefaults(ViaDefaults)) return;
  const int first = GetViaFirstLayer(&ViaDefaults);
  // When the chosen drill pair does not span the current layer, the layer has to follow: with
  // blind vias, TakeCurrentValues derives the pair from it and would undo the choice.
  if (GetCurrentLayer() >= first && GetCurrentLayer() <= GetViaLastLayer(&ViaDefaults)) return;
  ShowLayer(first);
  MakeLayerCurrent(first);
}

}  // namespace

bool DragNewVia() {
  const MessageScope message;
  SetStatusMessage(GetMessageText(316));
  const auto follow = [](int key) {
    if (key == KeyTab) ChangeNextVia();
    ViaDefaults.X = GetLocationX();
    ViaDefaults.Y = GetLocationY();
    TakeCurrentValues(&ViaDefaults);
  };
  ViaDefaults.Status = 0;
  // Gives the figure its place and size before it is first shown, and the diameter from which the
  // margin is taken.
  follow(0);
  MovingFigure figure([] { HighlightVia(&ViaDefaults); });
  const Length margin = ViaDefaults.Diameter / 2;
  return FollowCursor(figure, {margin, margin, maxCoordinate - margin, maxCoordinate - margin}, follow);
}

void CreateViaAtLocation() {
  BeginUndoGroup("Place Via");
  const CurrentNetScope netBefore;
  SetCurrentNet(GetNetUnderCursor(false));
  if (Via* const there = FindViaAt(GetLocationX(), GetLocationY())) return ResizeVia(there);
  // Must come after the search for a via, whose own hole would otherwise cause a beep instead of
  // the resize.
  if (MeetsHole(GetLocationX(), GetLocationY(), Options->CurrentViaHole)) return Beep();
  Via* const via = NewDefaultVia(GetLocationX(), GetLocationY());
  if (!via) return;
  SetPrimitiveStatus(via, 0);
  TakeCurrentValues(via);
  SetNet(via, GetCurrentNet());
  FinishPlacing(via);
}

void PlaceViasCommand() {
  BeginUndoGroup("Place Vias");
  while (!OperationAborted && DragNewVia()) CreateViaAtLocation();
}

void PlaceViaCommand() {
  SnapLocationToGrid();
  CreateViaAtLocation();
}

}  // namespace kdx
