// commands_changing.cpp: the commands of selecting, changing and deleting, one a line.
#include "app/command_lists.h"
#include "boarddb/board.h"
#include "boarddb/undo.h"
#include "clearance/sweeps.h"
#include "edit/change_commands.h"
#include "edit/clipboard_commands.h"
#include "edit/delete_commands.h"
#include "edit/select_commands.h"
#include "netlist/clearance_check.h"

namespace kdx {

// Hands out a fixed table in which each row ties a command number to a name, the conditions for
// running it and the procedure to run. IndexCommands in command_table.cpp copies the rows into
// slots by number, so FindCommand reaches them directly and the order of the rows within the table
// has no effect. Gaps in the numbering do no harm, because a slot that stays empty is reported as
// nil. Two rows with the same number would still compile, and the later one would silently win.
std::span<const Command> ChangingCommands() {
  // Rows 98 and 99 replay first and fetch the groups afterwards, because the comma operator
  // finishes its left side before the right. Each passes the groups of the opposite direction:
  // Redo the undo groups, Undo the redo groups. Flags combine as bits: 39 has Interactive |
  // NeedsClipboard, 1 | 64 = 65, so it also greys the menus while it runs, whereas 40 has 64 alone
  // and leaves them usable. Rows 71 and 175 do nothing, yet their handler is not empty, so they
  // are not greyed for want of one.
  static const Command commands[] = {
      {29, "CopySelectionCommand", Interactive, CopySelectionCommand},
      {30, "CutSelectionCommand", Interactive, CutSelectionCommand},
      {31, "SelectFreePrimsCommand", Interactive, SelectFreePrimsCommand},
      {32, "SelectInsideCommand", Interactive, SelectInsideCommand},
      {33, "SelectOutsideCommand", Interactive, SelectOutsideCommand},
      {34, "SelectAllCommand", Interactive, SelectAllCommand},
      {35, "SelectLayerCommand", Interactive, SelectLayerCommand},
      {36, "ClearSelectionCommand", Interactive, ClearSelectionCommand},
      {37, "FlipSelectionCommand", Interactive, FlipSelectionCommand},
      {38, "MoveSelectionCommand", Interactive, MoveSelectionCommand},
      {39, "PasteCommand", Interactive | NeedsClipboard, PasteCommand},
      {40, "PasteOnCurrentLayerCommand", NeedsClipboard, PasteOnCurrentLayerCommand},
      {41, "RotateSelectionCommand", Interactive, RotateSelectionCommand},
      {42, "DeselectFreePrimsCommand", 0, DeselectFreePrimsCommand},
      {43, "DeselectInsideCommand", 0, DeselectInsideCommand},
      {44, "DeselectOutsideCommand", 0, DeselectOutsideCommand},
      {45, "DeselectAllCommand", 0, DeselectAllCommand},
      {46, "DeselectLayerCommand", 0, DeselectLayerCommand},
      {47, "ExportSelectionCommand", Interactive, ExportSelectionCommand},
      {50, "ChangeArcsCommand", Interactive, ChangeArcsCommand},
      {51, "ChangeComponentsCommand", Interactive | NeedsComponent, ChangeComponentsCommand},
      {52, "ChangeFillsCommand", Interactive, ChangeFillsCommand},
      {53, "ChangePadsCommand", Interactive, ChangePadsCommand},
      {54, "ChangeArcCommand", Interactive, ChangeArcCommand},
      {55, "ChangeComponentCommand", Interactive | NeedsComponent, ChangeComponentCommand},
      {56, "ChangeFillCommand", Interactive, ChangeFillCommand},
      {57, "ChangePadCommand", Interactive, ChangePadCommand},
      {58, "ChangeStringCommand", Interactive, ChangeStringCommand},
      {59, "ChangeItemCommand", Interactive, ChangeItemCommand},
      {60, "ChangeTrackCommand", Interactive, ChangeTrackCommand},
      {61, "ChangeViaCommand", Interactive, ChangeViaCommand},
      {62, "ChangeStringsCommand", Interactive, ChangeStringsCommand},
      {63, "ChangeItemsCommand", Interactive, ChangeItemsCommand},
      {64, "ChangeTracksCommand", Interactive, ChangeTracksCommand},
      {65, "ChangeViasCommand", Interactive, ChangeViasCommand},
      {71, "DoNothing", Interactive, DoNothing},
      {73, "DeleteArcsCommand", Interactive, DeleteArcsCommand},
      {74, "DeleteComponentsCommand", Interactive | NeedsComponent, DeleteComponentsCommand},
      {75, "DeleteFillsCommand", Interactive, DeleteFillsCommand},
      {76, "DeletePadsCommand", Interactive, DeletePadsCommand},
      {78, "DeleteStringsCommand", Interactive, DeleteStringsCommand},
      {79, "DeleteTracksCommand", Interactive, DeleteTracksCommand},
      {80, "DeleteViasCommand", Interactive, DeleteViasCommand},
      {82, "DeleteArcCommand", Interactive, DeleteArcCommand},
      {83, "DeleteComponentCommand", Interactive | NeedsComponent, DeleteComponentCommand},
      {84, "DeleteFillCommand", Interactive, DeleteFillCommand},
      {85, "DeletePadCommand", Interactive, DeletePadCommand},
      {86, "DeleteStringCommand", Interactive, DeleteStringCommand},
      {87, "DeleteItemCommand", Interactive, DeleteItemCommand},
      {88, "DeleteTrackCommand", Interactive, DeleteTrackCommand},
      {89, "DeleteViaCommand", Interactive, DeleteViaCommand},
      {90, "DeleteItemsCommand", Interactive, DeleteItemsCommand},
      {98, "Redo", Interactive, [] { Redo(), CheckReplayedStep(GetUndoGroups()); }},
      {99, "Undo", Interactive, [] { Undo(), CheckReplayedStep(GetRedoGroups()); }},
      {175, "DoNothing", 0, DoNothing},
      {272, "DeselectAllAndRedraw", Interactive, DeselectAllAndRedraw},
      {311, "SelectHoleSizeCommand", 0, SelectHoleSizeCommand},
      {313, "SelectItemCommand", 0, SelectItemCommand},
      {521, "ToggleArcsCommand", Interactive, ToggleArcsCommand},
      {522, "ToggleComponentsCommand", Interactive | NeedsComponent, ToggleComponentsCommand},
      {523, "ToggleFillsCommand", Interactive, ToggleFillsCommand},
      {524, "TogglePadsCommand", Interactive, TogglePadsCommand},
      {525, "TogglePolygonsCommand", 0, TogglePolygonsCommand},
      {526, "ToggleStringsCommand", Interactive, ToggleStringsCommand},
      {527, "ToggleTracksCommand", Interactive, ToggleTracksCommand},
      {528, "ToggleViasCommand", Interactive, ToggleViasCommand},
  };
  // The array is static, so the span stays valid after the return; a span over an ordinary local
  // array would dangle. The index holds copies, so ReplaceCommand changes what FindCommand finds
  // and leaves this table as it is.
  return commands;
}

}  // namespace kdx
