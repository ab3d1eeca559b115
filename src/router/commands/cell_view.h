// cell_view.h: shows the cells of the grid router on the board while it works.
#pragma once

namespace kdx {

// A taken cell is a dot in the colour of its layer, brighter where its copper may be ripped up.
void ToggleCellView();

}  // namespace kdx
