// net_wires.h: what a run has laid for one net, as wires between the places where other copper of the net meets them.
#pragma once

#include <array>
#include <map>
#include <set>
#include <utility>
#include <vector>

#include "boarddb/records.h"
#include "common/joined_numbers.h"
#include "router/copper_meetings.h"

namespace kdx {

// On one layer, from one such place to the next.
struct Wire {
  std::vector<WorldPoint> Points;
  kdx::Connection* Connection;
  Length Width;
  int Layer;
  std::array<std::vector<WorldPoint>, 2> Others;  // where the wires lead that meet this one at its ends
  std::vector<int> Stretches;
};

class NetWires {
 public:
  // Whatever else the net has stays as it is.
  NetWires(Net* net, const std::vector<Track*>& tracks, const std::vector<Via*>& vias);

  // Of several ways between two places the longest ones go; so does what ends in the air.
  void OpenLoops();
  std::vector<Wire> FindWires() const;
  void Redraw(const Wire& wire, const std::vector<WorldPoint>& points);
  void Apply() const;  // to the board

 private:
  // Of a track, between two meetings; or new.
  struct Stretch {
    std::array<WorldPoint, 2> Ends;
    std::array<int, 2> Spots;
    kdx::Connection* Connection;
    Length Width;
    int Layer;
    int Track = -1;
    bool IsGone = false;
  };
  struct Chain {
    std::vector<int> Stretches;
    std::array<int, 2> Spots;
  };
  struct Cut;

  void AddRun(const CopperMeeting& meeting, int one, int other);
  void CutTrack(int number, std::vector<Cut> cuts);
  std::vector<std::vector<int>> FindStretchesAtSpots() const;
  std::vector<Chain> FindChains() const;
  using EndsByX = std::multimap<Length, std::pair<WorldPoint, int>>;  // places and layers
  EndsByX EndsOfStretches() const;
  bool IsViaNeeded(int number, const EndsByX& ends) const;
  bool IsOneWire(const Stretch& one, const Stretch& next, int spot) const;

  std::vector<Track*> tracks_;
  std::vector<Via*> vias_;
  std::vector<std::set<int>> fixedAtVia_;  // what each via is joined to that stays
  JoinedNumbers spots_;                    // first those of the vias
  std::vector<bool> isAnchored_, hasVia_;  // each spot: whether something leads there that stays
  std::vector<Stretch> stretches_;         // those of a track one after the other
};

}  // namespace kdx
