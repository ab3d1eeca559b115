// board_check.h: makes a board that was just read safe to work on.
#pragma once

#include "boarddb/records.h"

namespace kdx {

struct PadType;

// Brings the sizes and angles of a primitive that lies in a component into their range. Places are not looked at.
void HoldMemberToRange(TextString& member);
void HoldMemberToRange(Track& member);
void HoldMemberToRange(Arc& member);
void HoldMemberToRange(Fill& member);
void HoldMemberToRange(Via& member);
void HoldMemberToRange(Pad& member);
// The same for one that lies on the board itself, and its place.
void HoldToRange(Track& track);
void HoldToRange(Arc& arc);
void HoldToRange(Fill& fill);
void HoldToRange(Via& via);
void HoldToRange(Pad& pad);

void HoldToRange(PadType& type);
void HoldToRange(Net& net);  // the widths that it is routed with

// Origin, location, grids, current layer and view scale of the current board.
void CheckBoardSettings();

enum CheckResult { NothingRepaired = 0, RecordsRepaired = 1, NetlistDamaged = 3 };

// Brings every field of every record into its legal range, looks for a damaged netlist and for equal pad names in a
// component, and writes what it changed into a log beside the board file, which it shows. Always runs to its end.
CheckResult CheckAndRepairBoard();

// The same without a word, for boards of other programs. Whether a record had to be repaired.
bool HoldBoardToRange();

}  // namespace kdx
