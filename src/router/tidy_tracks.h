// tidy_tracks.h: the last touch on the copper of the grid router, when all of it is joined.
#pragma once

#include <set>
#include <tuple>

#include "boarddb/records.h"

namespace kdx {

// Knows the tracks that are there when it is made, and leaves them as they are.
class TrackTidier {
 public:
  TrackTidier();

  // Takes tiny loops away, and leads tracks at odd angles, mostly those from a pad to the grid, over a bend of 45
  // degrees where there is room.
  void Tidy() const;

 private:
  using Place = std::tuple<const kdx::Net*, int, Length, Length, Length, Length>;
  static Place PlaceOf(const Track* track);
  bool IsNew(const Track* track) const { return !before_.contains(PlaceOf(track)); }
  void RemoveTinyLoops() const;
  void LeadOverBend(Track* track) const;

  std::set<Place> before_;  // copies may have taken their places
};

}  // namespace kdx
