// board_check.h: makes a board that was just read safe to work on.
#pragma once

#include "boarddb/records.h"

namespace kdx {

struct PadType;

// Brings the sizes and angles of a primitive that lies in a component into their range. Places are not looked at.
// Whether anything was out of range.
bool HoldMemberToRange(TextString& member);
bool HoldMemberToRange(Track& member);
bool HoldMemberToRange(Arc& member);
bool HoldMemberToRange(Fill& member);
bool HoldMemberToRange(Via& member);
bool HoldMemberToRange(Pad& member);
// The same for one that lies on the board itself, and its place.
bool HoldToRange(TextString& text);
bool HoldToRange(Track& track);
bool HoldToRange(Arc& arc);
bool HoldToRange(Fill& fill);
bool HoldToRange(Via& via);
bool HoldToRange(Pad& pad);

void HoldToRange(PadType& type);
void HoldToRange(Net& net);  // the widths that it is routed with

// Origin, location, grids, current layer and view scale of the current board.
void CheckBoardSettings();

enum CheckResult { NothingRepaired = 0, RecordsRepaired = 1, NetlistDamaged = 3 };

// Brings every field of every record into its legal range, looks for a damaged netlist and for equal pad names in a
// component, and writes what it changed into a log beside the board file, which it shows. Always runs to its end.
CheckResult CheckAndRepairBoard();

// The same without a word, for boards of other programs.
void HoldBoardToRange();

}  // namespace kdx
