// tidy_tracks.h: the last touch on the copper of the grid router, when all of it is joined.
#pragma once

namespace kdx {

// Takes tiny loops away, and leads tracks at odd angles, mostly those from a pad to the grid, over a bend of 45 degrees
// where there is room.
void TidyRoutedTracks();

}  // namespace kdx
