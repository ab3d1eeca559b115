// select_commands.h: the commands that select and deselect.
#pragma once

namespace kdx {

void SelectFreePrimsCommand();
void SelectInsideCommand();
void SelectOutsideCommand();
void SelectAllCommand();
void SelectLayerCommand();
void DeselectFreePrimsCommand();
void DeselectInsideCommand();
void DeselectOutsideCommand();
void DeselectAllCommand();
void DeselectLayerCommand();
void SelectHoleSizeCommand();
void SelectItemCommand();  // at the last click

// These go on until Escape.
void ToggleArcsCommand();
void ToggleComponentsCommand();
void ToggleFillsCommand();
void TogglePadsCommand();
void TogglePolygonsCommand();
void ToggleStringsCommand();
void ToggleTracksCommand();
void ToggleViasCommand();

}  // namespace kdx
