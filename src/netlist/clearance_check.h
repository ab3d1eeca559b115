// clearance_check.h: tests copper against the design rules as it is edited, and the whole board on demand.
// What lies too near to something of another net gets the error mark, recorded for undo, and so does what it is too
// near to. While LiveClearanceCheck is off, only the last three below do anything.
#pragma once

#include <span>

#include "boarddb/records.h"

namespace kdx {

void CheckClearance(PrimitiveHeader* primitive);  // of any kind; an outline of a pour has none of its own
void CheckTrackClearance(Track* track);
void CheckViaClearance(Via* via);
void CheckPadClearance(Pad* pad);
void CheckFillClearance(Fill* fill);
void CheckArcClearance(Arc* arc);
void CheckStringClearance(TextString* string);
void CheckComponentClearance(Component* component);  // all its own primitives and its texts

// After a move: these also test again whatever is marked, so that marks go where a violation has gone.
void CheckViaClearanceAndRecheck(Via* via);
void CheckPadClearanceAndRecheck(Pad* pad);
void CheckFillClearanceAndRecheck(Fill* fill);
void CheckArcClearanceAndRecheck(Arc* arc);
void CheckStringClearanceAndRecheck(TextString* string);
void CheckComponentClearanceAndRecheck(Component* component);

void RecheckMarkedPrimitives();
// After a deletion: those within reach of a rectangle, given by any two corners.
void RecheckMarkedInRect(Length x1, Length y1, Length x2, Length y2);
void RecheckMarkedNear(std::span<const WorldBox> boxes);  // or of several places

// After a change of rules or nets: asks, then runs the check of the whole board.
void AskAndRunClearanceCheck();

void RunClearanceCheck();   // command 66
void ClearDrcErrorMarks();  // command 271
void ClearDrcScratch();     // the numbers and tags that checks leave on primitives

}  // namespace kdx
