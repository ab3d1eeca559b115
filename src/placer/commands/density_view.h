// density_view.h: shows how crowded the board is.
#pragma once

namespace kdx {

// Paints the density over the board, until it is drawn anew.
void ShowDensityMapCommand();

}  // namespace kdx
