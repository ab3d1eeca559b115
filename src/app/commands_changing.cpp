// commands_changing.cpp: the commands of selecting, changing and deleting, one a line. A line without a handler waits
// for it.
#include "app/command_lists.h"
#include "boarddb/undo.h"
#include "clearance/sweeps.h"
#include "edit/change_commands.h"
#include "edit/select_commands.h"

namespace kdx {

std::span<const Command> ChangingCommands() {
  static const Command commands[] = {
      {29, "CopySelectionCommand", Interactive},
      {30, "CutSelectionCommand", Interactive},
      {31, "SelectFreePrimsCommand", Interactive, SelectFreePrimsCommand},
      {32, "SelectInsideCommand", Interactive, SelectInsideCommand},
      {33, "SelectOutsideCommand", Interactive, SelectOutsideCommand},
      {34, "SelectAllCommand", Interactive, SelectAllCommand},
      {35, "SelectLayerCommand", Interactive, SelectLayerCommand},
      {36, "ClearSelectionCommand", Interactive},
      {37, "FlipSelectionCommand", Interactive},
      {38, "MoveSelectionCommand", Interactive},
      {39, "PasteCommand", Interactive},
      {40, "PasteOnCurrentLayerCommand"},
      {41, "RotateSelectionCommand", Interactive},
      {42, "DeselectFreePrimsCommand", 0, DeselectFreePrimsCommand},
      {43, "DeselectInsideCommand", 0, DeselectInsideCommand},
      {44, "DeselectOutsideCommand", 0, DeselectOutsideCommand},
      {45, "DeselectAllCommand", 0, DeselectAllCommand},
      {46, "DeselectLayerCommand", 0, DeselectLayerCommand},
      {47, "ExportSelectionCommand", Interactive},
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
      {73, "DeleteArcsCommand", Interactive},
      {74, "DeleteComponentsCommand", Interactive | NeedsComponent},
      {75, "DeleteFillsCommand", Interactive},
      {76, "DeletePadsCommand", Interactive},
      {78, "DeleteStringsCommand", Interactive},
      {79, "DeleteTracksCommand", Interactive},
      {80, "DeleteViasCommand", Interactive},
      {82, "DeleteArcCommand", Interactive},
      {83, "DeleteComponentCommand", Interactive | NeedsComponent},
      {84, "DeleteFillCommand", Interactive},
      {85, "DeletePadCommand", Interactive},
      {86, "DeleteStringCommand", Interactive},
      {87, "DeleteItemCommand", Interactive},
      {88, "DeleteTrackCommand", Interactive},
      {89, "DeleteViaCommand", Interactive},
      {90, "DeleteItemsCommand", Interactive},
      {98, "Redo", Interactive, Redo},
      {99, "Undo", Interactive, Undo},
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
  return commands;
}

}  // namespace kdx
