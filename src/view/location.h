// location.h: the location of the board, the grid that it keeps to, and the pointer that leads it.
#pragma once

#include <string>

#include "geometry/types.h"
#include "platform/canvas.h"

namespace kdx {

// Where the pointer is on the board. After the program has moved it, that is the exact point, not the middle of a
// pixel, until the mouse moves or the view changes.
WorldPoint MouseToWorld();
WorldPoint MouseToWorld(Pixel pointer);
// What the user points at: the pointer's own place, not that on the grid, where the location follows it; else the
// location.
WorldPoint PlaceMeant();
WorldPoint PlaceMeantBy(Pixel pointer);
void MovePointerToLocation();
// After a change of the view that keeps the location: near the edge of the board area it no longer lies under the
// pointer. One outside the view, on a menu or a tool, stays there.
void TakePointerAlong();

void SetLocationFromMouse();  // snapped and shown
void FollowPointer();         // the same where the location keeps to the pointer: after a change of the view
// The pointer follows these.
void SetLocationAndScroll(Length x, Length y);          // centres the view on a point out of sight
void SetExactLocation(Length x, Length y);              // the same; the grid leaves this place as it is
void MoveLocationBy(std::int64_t dx, std::int64_t dy);  // by just that; snapped at the edge of the board area alone

// The commands of the arrow keys: a step of the snap grid, or ten.
void MoveLocationUp();
void MoveLocationDown();
void MoveLocationLeft();
void MoveLocationRight();
void MoveLocationFarUp();
void MoveLocationFarDown();
void MoveLocationFarLeft();
void MoveLocationFarRight();

// The nearest multiple of the snap grid to a distance from the relative origin; halves away from it.
double RoundToSnapGrid(Length distance);
void SnapLocationToGrid();  // a location out of sight comes back into the view
std::string LocationText();
void ShowLocation();  // on the status bar and by the crosshair
void SnapAndShowLocation();
std::string FormatSnappedCoordinate(Length distance);

}  // namespace kdx
