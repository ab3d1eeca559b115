// drag_set.h: what moves with the cursor, and the copper that hangs on it. All that is off the board for the time of
// the drag.
#pragma once

#include <string_view>
#include <vector>

#include "boarddb/flags.h"
#include "boarddb/placement.h"
#include "common/function_ref.h"
#include "edit/moving_connections.h"

namespace kdx {

struct DraggedItem {
  PrimitiveHeader* Primitive = nullptr;
  Placement Before;
};

// An end of a track or a whole primitive. The flag marks the primitive while it is in the set.
struct DraggedPart {
  PrimitiveHeader* Primitive = nullptr;
  StatusFlag Flag = SecondEndAttachedFlag;
};

// That of the running move.
struct DragSet {
  std::vector<DraggedItem> Items;
  std::vector<DraggedPart> Parts;
  MovingConnections Connections;  // of the pads among them
};
extern DragSet dragSet;

// False for the copper of polygons, and of components whose primitives are locked.
bool CanGoAlong(const PrimitiveHeader* primitive);

// These choose what goes along; nothing is taken twice.
void Attach(PrimitiveHeader* primitive, StatusFlag part = SecondEndAttachedFlag);
// What ends or is centred at the point, on the given layer, or on all signal layers where a via or pad joins them. With
// an arc comes what hangs on its other end.
void CollectAttachedAt(Length x, Length y, int layer);
void DetachFrom(std::size_t part);  // all that was chosen since there were so many parts

void TakeAttachedOffBoard();  // all that was chosen, off the picture, too
WorldPoint GetPartLocation(const DraggedPart& part);
void TranslatePart(const DraggedPart& part, Length dx, Length dy);
void TranslateDragSet(Length dx, Length dy);
void HighlightDragSet();

void RecordDragMoves();       // puts everything down where it lies now: on the board, in the history, and checked
void RestoreDragPositions();  // puts everything back as it was

// Ends a drag on every way out: what was not put down is put back.
class DragSetScope {
 public:
  DragSetScope() = default;
  ~DragSetScope() { RestoreDragPositions(); }
  DragSetScope(const DragSetScope&) = delete;
  DragSetScope& operator=(const DragSetScope&) = delete;
};

// The common course of a move, in a step of the history: nothing when the primitive is locked. `drag` chooses what goes
// along and lets it follow the cursor, on its own layer; true when it is to be put down.
void RunMove(PrimitiveHeader* moved, std::string_view step, FunctionRef<bool()> drag);

}  // namespace kdx
