// place_components.h: placing components from the open libraries.
#pragma once

namespace kdx {

// Asks for a pattern, then places one component of it after the other. Whether any was placed.
bool PlaceComponent();

void PlaceComponentsCommand();  // pattern after pattern
void PlaceComponentCommand();

}  // namespace kdx
