// tidy_tracks.h: the last touch on the copper of the grid router, when all of it is joined.
#pragma once

#include <set>

#include "boarddb/records.h"
#include "router/track_lines.h"

namespace kdx {

// Knows the tracks and vias that are there when it is made, and leaves them as they are.
class TrackTidier {
 public:
  TrackTidier();

  // Opens loops, and leads wires that run at odd angles, mostly from a pad to the grid, over bends of 45 degrees where
  // there is room.
  void Tidy() const;

 private:
  static PlaceOfTrack PlaceOf(const RoutedPrimitive* copper);
  bool IsNew(const RoutedPrimitive* copper) const { return !before_.contains(PlaceOf(copper)); }

  std::set<PlaceOfTrack> before_;  // copies may have taken their places
};

}  // namespace kdx
