// outline_selection.cpp: command 240, which draws tracks around all that is selected.
#include <vector>

#include "boarddb/board.h"
#include "boarddb/flags.h"
#include "boarddb/undo.h"
#include "clearance/sweeps.h"
#include "common/messages.h"
#include "common/options.h"
#include "common/slots.h"
#include "pour/commands/polygon_commands.h"
#include "pour/pour.h"

namespace kdx {

namespace {

// Gathers the selected primitives, without the designators and comments of their owners, and pours
// outlines around them on the current layer with the current track width. An empty or refused
// selection returns before the undo group begins.
bool IsDesignatorOrComment(const PrimitiveHeader& primitive) {
  return primitive.Owner && (primitive.Owner->Designator == &primitive || primitive.Owner->Comment == &primitive);
}

}  // namespace

void OutlineSelection() {
  // Gathered beforehand, so that the walk is over when PourOutlines runs.
  std::vector<PrimitiveHeader*> selected;
  ForEachPrimitive([&](PrimitiveHeader* primitive) {
    if (IsPrimitiveSelected(primitive) && !IsDesignatorOrComment(*primitive)) selected.push_back(primitive);
  });
  if (selected.empty()) return ShowNothingSelectedMessage();
  if (!MayTakeSelected({selected.begin(), selected.end()})) return;
  BeginUndoGroup("Pour Polygon");
  PourOutlines(selected, GetCurrentLayer(), Options->CurrentTrackWidth);
  CallRedrawViewHook();
}

}  // namespace kdx
