// clearance_check.h: tests copper against the design rules as it is edited, and the whole board on demand.
// What lies too near to something of another net gets the error mark, recorded for undo, and so does what it is too
// near to. While LiveClearanceCheck is off, only the last three below do anything.
#pragma once

#include "boarddb/records.h"

namespace kdx {

class StepChanges;

// At the end of each step of the history: tests what it has changed, and what was marked around it. No command has to
// see to that; those that place one thing after the other check each at once, for the user to see.
void CheckStep(const StepChanges& step);

void CheckClearance(PrimitiveHeader* primitive);  // of any kind; an outline of a pour has none of its own
void RecheckMarkedPrimitives();

// After a change of rules or nets: asks, then runs the check of the whole board.
void AskAndRunClearanceCheck();

void RunClearanceCheck();   // command 66
void ClearDrcErrorMarks();  // command 271
void ClearDrcScratch();     // the numbers and tags that checks leave on primitives

}  // namespace kdx
