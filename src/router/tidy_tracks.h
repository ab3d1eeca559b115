// tidy_tracks.h: the last touch on what a run has laid.
#pragma once

#include <set>

#include "boarddb/records.h"
#include "common/function_ref.h"
#include "router/track_lines.h"

namespace kdx {

// Knows the tracks and vias that are there when it is made, and leaves them as they are, also while the board is moved.
class TrackTidier {
 public:
  explicit TrackTidier(kdx::Net* only = nullptr);  // looks at no other net

  // Opens loops, and leads wires that run at odd angles, mostly from a pad to the grid, over bends of 45 degrees where
  // there is room.
  void Tidy() const;

 private:
  static PlaceOfTrack PlaceOf(const RoutedPrimitive* copper);

  void ForEachRouted(FunctionRef<void(RoutedPrimitive*)> found) const;

  kdx::Net* const only_;
  std::multiset<PlaceOfTrack> before_;  // copies may have taken their places
};

}  // namespace kdx
