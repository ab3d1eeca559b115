// board_check.h: makes a board that was just read safe to work on.
#pragma once

#include "boarddb/records.h"

namespace kdx {

struct PadType;

// Bring the sizes and angles of a primitive into their range, and its place when it lies on the board itself. Whether
// anything was out of range.
bool HoldToRange(TextString& text, bool isFree = true);
bool HoldToRange(Track& track, bool isFree = true);
bool HoldToRange(Arc& arc, bool isFree = true);
bool HoldToRange(Fill& fill, bool isFree = true);
bool HoldToRange(Via& via, bool isFree = true);
bool HoldToRange(Pad& pad, bool isFree = true);

// The same for one that lies in a component.
template <typename T>
requires requires(T& member) { HoldToRange(member, false); }
bool HoldMemberToRange(T& member) { return HoldToRange(member, false); }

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
