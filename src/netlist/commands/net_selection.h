// net_selection.h: the commands that select by what is connected, off the grid or locked.
#pragma once

namespace kdx {

void HighlightConnectionCommand();  // copper as far as the first pads
void SelectPhysicalNetCommand();    // and beyond them
void ToggleNetSelectionCommand();
void SelectOffGridPadsCommand();
void SelectLockedCommand();

}  // namespace kdx
