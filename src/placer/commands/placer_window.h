// placer_window.h: shows the statistical placer at work, in a window of its own beside the board's.
#pragma once

namespace kdx {

void RunStatisticalPlacement();  // of command 285, when the settings choose it

// For the placer's window on top.
void ReoptimizePlacementCommand();          // command 14
void ClosePlacerWindowCommand();            // command 15
void TogglePlacerViewCommand(int command);  // commands 23 to 27
void UpdateBoardFromPlacerCommand();        // command 28

}  // namespace kdx
