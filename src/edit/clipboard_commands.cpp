// clipboard_commands.cpp: copying, deleting and pasting what is selected.
#include "edit/clipboard_commands.h"

#include <cmath>

#include "boarddb/board.h"
#include "boarddb/flags.h"
#include "boarddb/recorders.h"
#include "clearance/sweeps.h"
#include "common/cursor.h"
#include "common/messages.h"
#include "common/progress.h"
#include "common/value_prompts.h"
#include "edit/changed_objects.h"
#include "edit/deleting.h"
#include "edit/paste_outline.h"
#include "edit/prompts.h"
#include "edit/selection.h"
#include "edit/turned_polygons.h"
#include "geometry/angles.h"
#include "platform/input.h"

namespace kdx {
namespace {

void ClearSelection() {
  if (ConfirmDeleteIfEnabled(ButtonYes) != ButtonYes) return;
  const BusyCursor busy;
  BeginUndoGroup("Delete");
  ChangedArea changed;
  bool any = false;
  // Serves both as the filter of the deleting calls and as a plain test below. It adds the area
  // while the object still exists, and the assignment in its return also notes that something was
  // found.
  const auto isSelected = [&](PrimitiveHeader* primitive) {
    if (!IsSelectedWhole(primitive)) return false;
    changed.Add(primitive);
    return any = true;
  };
  DeleteMatchingTracks(isSelected);
  DeleteMatchingVias(isSelected);
  DeleteMatchingPads(isSelected);
  DeleteMatchingFills(isSelected);
  DeleteMatchingArcs(isSelected);
  DeleteMatchingStrings(isSelected);
  DeleteMatchingComponents(isSelected);
  // What is left are the open ends of connections, which stay with these.
  ForEachPad([&](Pad* pad) {
    if (isSelected(pad)) DeselectPlain(pad);
  });
  ForEachPolygon(UntilAborted([&](Polygon* polygon) {
    if (isSelected(polygon)) RemoveRecorded(polygon);
  }));
  if (any) MarkBoardModified();
  PumpMessages();
  TakeBackStoppedWork();
}

// An empty selection makes CopySelection succeed with an empty clipboard, hence the second check.
// True means that copies are held, which cutting relies on before it deletes.
bool CopyWhatIsSelected() {
  if (!MayTakeSelection() || !CopySelection()) return false;
  if (!ClipboardHasData()) ShowNothingSelectedMessage();
  return ClipboardHasData();
}

void Paste(std::string_view undoGroup, int layer) {
  if (!ClipboardHasData()) return Beep();
  const auto place = PlacePasteOutline(GetClipboardExtents(), GetClipboardReference());
  if (!place) return;
  if (!ClipboardFitsOnBoard(*place)) return Beep();
  // Begun only after the place is chosen and found to fit, so a cancelled paste leaves the undo
  // steps and the selection alone.
  BeginUndoGroup(undoGroup);
  DeselectAllRecorded();  // the copies alone are selected: what follows is meant for them
  const BusyCursor busy;
  PasteRun run(layer);
  run.PasteObjects(*place);
  if (!OperationAborted) run.JoinNewPins();
  if (TakeBackStoppedWork()) return;
  // Comes after the check for a stop, as the copies are gone when the work was taken back.
  PourTurnedPolygons(place->Angle);
}

// Where the reference point of each item of an array comes to lie.
class PasteArray {
 public:
  PasteArray(WorldPoint start, WorldPoint centre) : start_(start), centre_(centre) {}

  PastePlace PlaceOf(int item) const {
    const OptionsRecord& o = *Options;
    // The whole distance is rounded, not each step, so errors don't add up: with a spacing of 2.5,
    // item 4 lies 10 from the start, not 8.
    if (!o.ArrayCircular)
      return {{ToLength(start_.X + std::nearbyint(item * o.ArraySpacingX)),
               ToLength(start_.Y + std::nearbyint(item * o.ArraySpacingY))}};
    // Item 0 stays at the start point. With 100 degrees a step, item 4 comes to 400, which fmod
    // brings down to 40.
    const Real angle = NormaliseAngle(std::fmod(item * o.ArrayAngle, 360));
    const WorldPoint turned = MirrorThenRotatePoint(start_.X - centre_.X, start_.Y - centre_.Y, angle, false);
    // Without ArrayRotateItems the items still move round the centre but keep their own
    // orientation.
    return {{ToLength(std::int64_t{centre_.X} + turned.X), ToLength(std::int64_t{centre_.Y} + turned.Y)},
            o.ArrayRotateItems ? angle : 0};
  }

 private:
  const WorldPoint start_, centre_;
};

}  // namespace

void CopySelectionCommand() { CopyWhatIsSelected(); }

void CutSelectionCommand() {
  // Nothing is deleted unless the copy was made. Declining the deletion afterwards still leaves
  // the new copies in the clipboard.
  if (CopyWhatIsSelected()) ClearSelection();
}

void ClearSelectionCommand() {
  if (!ComputeSelectionExtents()) return ShowNothingSelectedMessage();
  if (MayTakeSelection()) ClearSelection();
}
void PasteCommand() { Paste("Paste", 0); }
void PasteOnCurrentLayerCommand() { Paste("Paste on Current", GetCurrentLayer()); }

void PasteArrayCommand() {
  if (!ClipboardHasData()) return ShowStopMessage("The Clipboard Is Empty. Copy First What The Array Shall Repeat.");
  WorldPoint centre;
  if (Options->ArrayCircular) {
    if (!PromptCircularArrayCentre()) return;
    // Read before the next prompt, because the start point is taken from the same location.
    centre = GetLocationXY();
  }
  if (!PromptArrayStart()) return;
  const PasteArray array(GetLocationXY(), centre);
  BeginUndoGroup("Paste Array");
  DeselectAllRecorded();
  const BusyCursor busy;
  // One run serves all items, so that they share the nets it finds or makes and each sees the
  // designators given to earlier ones.
  PasteRun run;
  int leftOut = 0;
  for (int item = 0; item < Options->ArrayCount && !OperationAborted; ++item) {
    const PastePlace place = array.PlaceOf(item);
    // A left out item still uses up its index: R1 with an increment of 1 gives R2 and R4 when the
    // second of three items doesn't fit and those names are free.
    ClipboardFitsOnBoard(place) ? run.PasteObjects(place, item + 1) : void(++leftOut);
    PumpMessages();
  }
  if (!OperationAborted) run.JoinNewPins();
  if (TakeBackStoppedWork()) return;
  if (Options->ArrayCircular && Options->ArrayRotateItems) PourTurnedPolygons(Options->ArrayAngle);
  if (leftOut > 0)
    ShowInfoMessage("Items of the array beyond the edge of the drawing area, left out : " + std::to_string(leftOut));
}

}  // namespace kdx
