// clearance_check.h: tests copper against the design rules as it is edited, and the whole board on demand.
// What lies too near to something of another net gets the error mark, recorded for undo, and so does what it is too
// near to; also pads that are on the wrong plane or cut off from their net (net_faults.h).
#pragma once

#include <set>
#include <string_view>
#include <vector>

#include "boarddb/primitive.h"

namespace kdx {

class StepChanges;
struct ClearanceModes;
struct UndoGroup;

// These do nothing while LiveClearanceCheck is off.
// At the end of each step of the history: afterwards the marks are those of the whole check. No command has to see to
// it. `nets` are those whose connections the step may have changed.
void CheckStep(const StepChanges& step, const std::set<Net*>& nets);
void CheckReplayedStep(UndoGroup* replayed);  // by Undo or Redo, which know nothing of later marks
// After steps that are not recorded. With `done`, which says what stands all the same, it may be stopped.
void CheckAllClearances(std::string_view done = {});
void LeaveUnchecked(std::string_view done);       // when it was stopped already
void CheckClearance(PrimitiveHeader* primitive);  // amid a step, of what has come or gone: for the user to see at once

// After a change of rules or of many objects: asks, then runs the check of the whole board. What it marks belongs to
// the present step: one Undo takes back the change, also where the marks are old ones that nobody had looked for.
void AskAndRunClearanceCheck();

// Whether the error marks are all that the board needs: it was new or a check has looked at all of it, and at each
// change since.
bool IsBoardChecked();
void NoteBoardChecked(bool checked);

void RunClearanceCheck();  // command 66
inline constexpr std::string_view checkStoppedText = "The check was stopped. What it has not looked at may hold errors";
void ClearDrcErrorMarks();  // command 271

// What all checks go by, on the nets of the board: which copper they test, and what it may touch.
bool IsClearanceTested(const PrimitiveHeader* primitive);
ClearanceModes GetClearanceModes(const PrimitiveHeader* primitive);
// Of what bears the error mark, components included: whether the clearance check would set it, too.
std::vector<PrimitiveHeader*> FindConfirmedMarks(const std::vector<PrimitiveHeader*>& marked);
void ClearDrcScratch();  // the numbers and tags that checks leave on primitives

}  // namespace kdx
