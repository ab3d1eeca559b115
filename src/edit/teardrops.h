// teardrops.h: widens the joints between tracks and the selected pads and vias, and takes that away again.
#pragma once

namespace kdx {

void AddTeardropsCommand();
void RemoveTeardropsCommand();

}  // namespace kdx
