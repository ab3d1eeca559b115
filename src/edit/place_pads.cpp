// place_pads.cpp: placing free pads with the mouse.
#include "edit/place_pads.h"

#include <memory>
#include <string>
#include <vector>

#include "boarddb/board.h"
#include "boarddb/constructors.h"
#include "boarddb/pad.h"
#include "boarddb/templates.h"
#include "boarddb/undo.h"
#include "clearance/current_net.h"
#include "common/commands.h"
#include "common/kept_names.h"
#include "common/messages.h"
#include "common/names.h"
#include "common/strings.h"
#include "edit/change_items.h"
#include "edit/changed_objects.h"
#include "edit/follow_cursor.h"
#include "edit/net_choice.h"
#include "files/pad_types.h"
#include "view/location.h"
#include "view/painter.h"

namespace kdx {

namespace {

// Places free pads and numbers them. MakeNextPad builds the pad from the defaults or the current
// pad type, depending on TabPopsDialog; DragNewPad moves it with the cursor, and CreatePad adds it
// to the board and steps the start value on. The names used are recorded with their undo steps, so
// that MakeNextPad can first take back those of undone pads.
constexpr int padLibrary = 228;  // a command

// The pad defaults have no size until a pad type or a dialog gives them one.
Pad SizedDefaults() {
  Pad pad = PadDefaults;
  // A size above that of the template shows that the defaults have been given one; otherwise the
  // current via lends its size and hole.
  if (pad.TopSizeX > PadTemplate.TopSizeX) return pad;
  pad.TopSizeX = pad.TopSizeY = pad.MidSizeX = pad.MidSizeY = pad.BottomSizeX = pad.BottomSizeY =
      Options->CurrentViaSize;
  pad.HoleSize = Options->CurrentViaHole;
  pad.Layer = MultiLayer;
  return pad;
}

Pad PadOfCurrentType() {
  Pad pad = PadTemplate;
  TakePadType(pad, GetCurrentPadType());
  return pad;
}

void PutAtLocation(Pad& pad) {
  pad.X = GetLocationX();
  pad.Y = GetLocationY();
  // A pad on a single layer follows the current layer, even when that changes during the drag; a
  // Multi-Layer pad stays as it is.
  if (pad.Layer != MultiLayer) pad.Layer = static_cast<std::int16_t>(GetCurrentLayer());
}

// The steps that placed the last pads, and the names that these took.
struct PlacedName {
  // Weak, so that this record doesn't keep a step alive that the undo lists have dropped.
  std::weak_ptr<UndoChanges> Step;
  std::string Name, Next;
};
std::vector<PlacedName> placedNames;

// Whether Undo has taken the step back, and Redo has not brought it again.
bool IsUndone(const std::shared_ptr<UndoChanges>& step) {
  for (const UndoGroup* top : {GetUndoGroups(), GetRedoGroups()})
    for (const UndoGroup* group = top; group; group = group->Next)
      if (group->Changes == step) return !group->Done;
  // A step found in neither list counts as not undone, so its name stays taken.
  return false;
}

// The names of pads that were taken back are free again, unless the user has chosen another one since.
void TakeNamesBack() {
  // Goes back from the newest record. After pads 1 and 2 the start value is 3; with both undone,
  // the record of 2 makes it 2, and that of 1 makes it 1. If the user has typed 7 meanwhile, no
  // Next matches and 7 stays.
  while (!placedNames.empty() && placedNames.back().Next == Options->PlacePadStartValue) {
    const std::shared_ptr<UndoChanges> step = placedNames.back().Step.lock();
    if (!step || !IsUndone(step)) return;
    Options->PlacePadStartValue = placedNames.back().Name;
    placedNames.pop_back();
  }
}

Pad MakeNextPad() {
  TakeNamesBack();
  Pad pad = Options->TabPopsDialog ? SizedDefaults() : PadOfCurrentType();
  pad.Name = CutText(Options->PlacePadStartValue, padNameLength);
  pad.PlaneConnection = 0;
  pad.Net = nullptr;
  pad.Status = 0;
  PutAtLocation(pad);
  return pad;
}

void ChangeNextPad() {
  if (!Options->TabPopsDialog) return SendCommand(padLibrary);
  PadDefaults = SizedDefaults();
  PadDefaults.Name = Options->PlacePadStartValue;
  if (ChangeDefaults(PadDefaults)) Options->PlacePadStartValue = PadDefaults.Name;
}

}  // namespace

bool DragNewPad(Pad& pad) {
  const MessageScope message;
  SetStatusMessage(GetMessageText(313));
  pad = MakeNextPad();
  // Kept equal to the pad at the cursor here and in each callback, so that the dialog on Tab
  // starts from what is shown.
  PadDefaults = pad;
  // Half the largest size on any of the three layers: widths of 60, 50 and 80 keep the centre 40
  // from the edge.
  const Length marginX = std::max({pad.TopSizeX, pad.MidSizeX, pad.BottomSizeX}) / 2;
  const Length marginY = std::max({pad.TopSizeY, pad.MidSizeY, pad.BottomSizeY}) / 2;
  MovingFigure figure([&] { HighlightPad(&pad); });
  return FollowCursor(figure, {marginX, marginY, maxCoordinate - marginX, maxCoordinate - marginY}, [&](int key) {
    if (key == KeyTab) {
      ChangeNextPad();
      // Built anew, because Tab may have changed the defaults, the pad type or the start value.
      pad = MakeNextPad();
    }
    if (key == KeySpace) SetPadRotation(&pad, pad.Rotation + GetRotationStep());
    PutAtLocation(pad);
    PadDefaults = pad;
  });
}

void CreatePad(const Pad& image) {
  BeginUndoGroup("Place Pad");
  const CurrentNetScope netBefore;
  SetCurrentNet(GetNetUnderCursor(image.Layer != MultiLayer));
  Pad* const pad = NewPadAndAdd(image);
  if (!pad) return;
  SetNet(pad, GetCurrentNet());
  FinishPlacing(pad);
  // Done only once the pad exists, so that a failed creation uses up no name.
  Options->PlacePadStartValue = CutText(IncrementDesignator(pad->Name, Options->PlacePadIncrement), padNameLength);
  // Comes after the new start value is set, since TakeNamesBack compares Next with it.
  placedNames.push_back({GetUndoGroups()->Changes, pad->Name, Options->PlacePadStartValue});
}

void PlaceFreePadsCommand() {
  if (GetCurrentPadType().Name.empty()) return ShowNoPadTypesMessage();
  BeginUndoGroup("Place Free Pads");
  for (Pad pad; !OperationAborted && DragNewPad(pad);) CreatePad(pad);
}

void PlacePadCommand() {
  // A pad type is needed only when the pad is built from one; with dialogs on, the defaults serve
  // instead.
  if (!Options->TabPopsDialog && GetCurrentPadType().Name.empty()) return ShowNoPadTypesMessage();
  // There is no drag here: MakeNextPad reads the location at once, so it must be on the grid
  // before.
  SnapLocationToGrid();
  CreatePad(MakeNextPad());
}

}  // namespace kdx
