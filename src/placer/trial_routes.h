// trial_routes.h: routes the connections of a placement roughly, and follows its changes.
#pragma once

#include <cstdint>
#include <memory>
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

  // Both must outlive the routes, and all units must have places. Each number gives a grid that lies differently: what
  // just fits on one may not on the next.
  TrialRoutes(const PlacementTask& task, std::span<const PlacedUnit> units, int grid = 0);

  // False when `goesOn` ended it.
  bool RouteAll(FunctionRef<bool()> goesOn);

  // Units have moved: their connections are routed anew, and those that they lie upon. False as soon as all routes
  // together cost more than `most`; then the units must go back.
  bool Follow(double most);
  // The units that moved last are back where they were: so are the routes.
  void TakeBack();

  double Cost() const;                         // as so much length of connections
  int Shared() const { return shared_; }       // nodes
  std::int64_t Work() const { return work_; }  // so far, in nodes that were reached

 private:
  using Land = PlacedUnit::Land;
  struct Node {
    int Cost;   // of the present search
    int Owner;  // a net, nobody or everybody
    std::int16_t Used = 0;
    std::uint8_t Dearer = 0;
    std::uint8_t Before;  // the side or the layer that the way comes from
    bool IsOwn = false;   // the net that is routed has copper here
    bool IsGoal = false;
  };
  struct ViaPlace {
    int Owner;
    std::int16_t Used = 0;  // this place and its neighbours to the left and right, on all layers
    bool IsOwn = false;
  };
  using Spots = std::vector<int>;  // nodes
  struct Route {
    Spots Nodes;
    mutable int Seen = 0;
  };
  struct Way {
    int From, To;                       // lands
    std::shared_ptr<const Route> Path;  // nil: there is no way
    double Straight;
  };
  struct Net {
    std::vector<int> Lands;
    std::vector<Way> Ways;
  };
  struct Near {
    int Place;
    float Distance;
  };
  struct Site {
    Land At;
    WorldPoint Middle = {};
    WorldBox Area = {};             // with all places around it
    Spots On = {};                  // the nearest one when none lies on it
    std::vector<Near> Around = {};  // places that it may take, or keep from vias
  };
  struct OldOwner {
    int Node, Owner;
    float FromOwner;
  };
  struct Pose {
    WorldPoint At;
    int Turn;
    bool operator==(const Pose&) const = default;
  };
  struct End {
    int Cost, Node;
  };

  // Nodes of one place stand together, one for each layer.
  int PlaceAt(int x, int y) const { return (y << rowShift_) + x; }
  int PlaceOf(int node) const { return node >> layerShift_; }
  int LayerOf(int node) const { return node & ((1 << layerShift_) - 1); }
  int NodeAt(int place, int layer) const { return (place << layerShift_) + layer; }
  bool Has(const Land& land, int layer) const {
    return land.Side == 0 || (land.Side == 1 ? layer == 0 : layer == layers_ - 1);
  }
  float DistanceTo(const Land& land, int x, int y) const;
  template <class Visit>
  void ForEachPlaceIn(const WorldBox& box, const Visit& visit) const;
  template <class Visit>
  void ForEachNodeAround(int place, const Visit& visit) const;
  template <class Visit>
  void ForEachVia(const Spots& nodes, const Visit& visit) const;

  Site SiteOf(const Land& land) const;
  void Measure(Site& site) const;
  template <class Takes>
  void Block(const Site& site, const Takes& takes);
  void TakeMoved();
  void BlockMoved();
  std::vector<Way> OrderWays(const Net& net);
  bool IsClear(const Spots& nodes, int net) const;
  bool IsShared(const Spots& nodes) const;
  void MakeSharedDearer(const Net& net);
  void Use(int node, int sign);
  template <class Changes>
  void Take(const Net& net, int sign, const Changes& changes);
  void Take(const Net& net, int sign);
  void Replace(Net& net, std::vector<Way> ways);
  template <class Drops>
  void DropWays(int net, const Drops& drops);
  void Save(int net);
  double LeastCost(const Way& way) const;
  double CountSavings(const Net& net) const;
  void RouteOpen(int net);
  void FindWay(Way& way, int net);

  const PlacementTask& task_;
  const std::span<const PlacedUnit> units_;
  const WorldPoint origin_;
  const int layers_, columns_, rows_;
  int layerShift_ = 0, rowShift_ = 0;
  const float reach_, viaReach_;  // of a land

  std::vector<Pose> poses_;
  std::vector<Site> sites_;     // of all lands
  std::vector<int> firstLand_;  // of each unit
  std::vector<Net> nets_;

  // What was before the last change.
  std::vector<std::pair<int, Pose>> oldPoses_;
  std::vector<std::pair<int, Site>> oldSites_;
  std::vector<std::pair<int, std::vector<Way>>> oldWays_;
  std::vector<char> isSaved_;  // the ways of a net
  std::vector<OldOwner> oldOwners_;
  std::vector<std::pair<int, int>> oldViaOwners_;  // of places

  std::vector<int> outline_, viaOutline_;  // owners on the empty board
  std::vector<Node> nodes_;
  std::vector<float> fromOwner_;
  std::vector<int> taken_, viaTaken_, cleared_;
  std::vector<ViaPlace> vias_;
  std::vector<int> reached_;
  std::vector<std::vector<End>> open_;  // by what the whole way costs at least
  int take_ = 0, seen_ = 0, clear_ = 0;
  int price_ = 0;  // of a node, for each net that is there already
  std::int64_t work_ = 0;
  double straight_ = 0;  // the length of all ways if nothing were in between
  int length_ = 0, viaCount_ = 0, shared_ = 0;
};

}  // namespace kdx
