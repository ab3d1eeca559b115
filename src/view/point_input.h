// point_input.h: how commands ask for points. A command calls TrackCursor again and again, draws its rubber band after
// each step and looks at the key, until that is Enter or Escape.
#pragma once

#include <functional>

#include "common/length.h"
#include "geometry/types.h"
#include "platform/input.h"

namespace kdx {

// Waits until the location has moved, a key of the commands was pressed or a button clicked. The location follows the
// pointer within the box, on the snap grid; zooming, layer steps and settings typed meanwhile are carried out.
// Returns the key: 0 without one (also after a command that ran), KeyEnter for a left click and KeyEscape for a right
// one, else KeySpace, KeyTab, KeyBackspace, KeyInsert, KeyDelete or one of the letters A B C H N P R S T V X Y, and L
// while components are being aligned.
int TrackCursor(Length minX = 0, Length minY = 0, Length maxX = maxCoordinate, Length maxY = maxCoordinate);
int WaitForEnterOrEscape();

bool IsInPointerLoop();
extern std::function<void()> whenPointIsAsked;  // the frame greys its menus
WorldPoint GetLastMoveDelta();                  // of the location, by the last TrackCursor

// What the user pointed at with the last click or Enter, or when the running command was started (PlaceMeant).
extern WorldPoint LastClick;

// Set while components are aligned to a master: the key L belongs to that command then.
extern bool AlignmentMasterSet;

}  // namespace kdx
