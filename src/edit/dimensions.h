// dimensions.h: measures and coordinates that are drawn on the board with tracks and a text.
#pragma once

namespace kdx {

// Both go on until Escape, in one step of the history.
void PlaceDimensionCommand();
void PlaceCoordinateCommand();

}  // namespace kdx
