// label_places.h: finds places for the designators and comments of the components on the board.
#pragma once

namespace kdx {

// Moves the texts that components show beside them: upright, and where there is room, off pads, vias, other texts and
// other components. Those of locked components stay where they read well already; locked texts always do.
void PlaceLabels();

}  // namespace kdx
