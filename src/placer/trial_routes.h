// trial_routes.h: routes the connections of a placement roughly, and follows its changes.
#pragma once

#include <cstdint>
#include <span>
#include <utility>
#include <vector>

#include "common/function_ref.h"
#include "placer/placed_unit.h"

namespace kdx {

// On a grid as wide as a track with its clearance: each node has room for one. Connections may share nodes at first,
// but the more of them want one, the dearer it gets; what they share in the end is what a router will hardly solve.
class TrialRoutes {
 public:
  static double CountNodes(const PlacementTask& task);

  // Both must outlive the routes, and all units must have places.
  TrialRoutes(const PlacementTask& task, std::span<const PlacedUnit> units);

  // False when `goesOn` ended it.
  bool RouteAll(FunctionRef<bool()> goesOn);

  // Units have moved: their connections are routed anew, and those that they lie upon.
  void Follow();
  // The units that moved last are back where they were: so are the routes.
  void TakeBack();

  double Cost() const;                         // as so much length of connections
  std::int64_t Work() const { return work_; }  // so far, in nodes that were reached

 private:
  using Land = PlacedUnit::Land;
  struct Node {
    int Owner;  // a net, nobody or everybody
    float FromOwner;
    int Own = 0;  // the last search whose net had copper here
    int Goal = 0;
    int Taken = 0;
    int Cost, Before;  // of the present search
    std::int16_t Used = 0, Dearer = 0;
  };
  struct ViaPlace {
    int Owner;
    int Own = 0, Taken = 0;
    int Used = 0;  // nodes around it, on all layers
  };
  struct Spot {
    int X, Y, Layer;
    bool operator==(const Spot&) const = default;
  };
  struct Way {
    int From, To;             // lands
    std::vector<Spot> Spots;  // none: there is no way
  };
  struct Net {
    std::vector<int> Lands;
    std::vector<Way> Ways;
  };
  struct Seen {
    WorldPoint At;
    int Turn;
    bool HasPlace;
    bool operator==(const Seen&) const = default;
  };
  struct End {
    int Cost;
    Spot At;
  };

  std::size_t PlaceAt(int x, int y) const { return std::size_t(y) * columns_ + x; }
  Node& At(const Spot& s) { return nodes_[s.Layer * plane_ + PlaceAt(s.X, s.Y)]; }
  const Node& At(const Spot& s) const { return nodes_[s.Layer * plane_ + PlaceAt(s.X, s.Y)]; }
  bool Has(const Land& land, int layer) const {
    return land.Side == 0 || (land.Side == 1 ? layer == 0 : layer == layers_ - 1);
  }
  float DistanceTo(const Land& land, int x, int y) const;
  template <class Visit>
  void ForEachPlaceIn(const WorldBox& box, const Visit& visit) const;
  template <class Visit>
  void ForEachSpotOn(const Land& land, const Visit& visit) const;
  template <class Visit>
  static void ForEachVia(const Way& way, const Visit& visit);

  void Block(const Land& land);
  std::vector<int> TakeMoved();   // answers the lands
  std::vector<int> BlockMoved();  // the same
  void OrderWays(Net& net);
  bool IsClear(const Way& way, int net) const;
  bool IsShared(const Way& way) const;
  void Use(const Spot& spot, int sign);
  void Take(const Net& net, int sign);
  template <class Drops>
  void DropWays(int net, const Drops& drops);
  void Save(int net);
  void RouteOpen(int net);
  void FindWay(Way& way, int net);

  const PlacementTask& task_;
  const std::span<const PlacedUnit> units_;
  const int layers_, columns_, rows_;
  const std::size_t plane_;
  const float reach_, viaReach_;  // of a land

  std::vector<Seen> seen_;
  std::vector<Land> lands_;
  std::vector<int> firstLand_;  // of each unit
  std::vector<Net> nets_;
  std::vector<std::pair<int, Net>> saved_;  // as they were before the last change
  std::vector<char> isSaved_;

  std::vector<int> outline_, viaOutline_;  // owners on the empty board
  std::vector<Node> nodes_;
  std::vector<ViaPlace> vias_;
  std::vector<Node*> reached_;
  std::vector<std::vector<End>> open_;  // by what the whole way costs at least
  int search_ = 0, goal_ = 0, take_ = 0;
  int price_ = 0;  // of a node, for each net that is there already
  std::int64_t work_ = 0;
  int length_ = 0, viaCount_ = 0, shared_ = 0;
};

}  // namespace kdx
