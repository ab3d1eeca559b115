// clipboard_commands.h: the commands that copy, delete, paste and move what is selected.
#pragma once

namespace kdx {

void CopySelectionCommand();
void CutSelectionCommand();
void ClearSelectionCommand();

void PasteCommand();
void PasteOnCurrentLayerCommand();
void PasteArrayCommand();  // as set up: along a line or around a centre

void MoveSelectionCommand();
void FlipSelectionCommand();
void RotateSelectionCommand();
void ExportSelectionCommand();

}  // namespace kdx
