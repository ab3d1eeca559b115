// close_routes.h: routes a whole placement as closely as the rules allow, and tells how much of it stays open.
#pragma once

#include <cstdint>
#include <span>
#include <utility>
#include <vector>

#include "common/function_ref.h"
#include "placer/placed_unit.h"

namespace kdx {

// Two nodes lie in the width of a track with its clearance, and real distances count: from pads, between tracks, and
// around vias. So it sees fine pins that are shut in, and where no via fits, which trial routes don't. But it takes ten
// times as long, and follows no changes.
class CloseRoutes {
 public:
  // Whether the board is small enough for it.
  static bool Suit(const PlacementTask& task);

  // The task must outlive the routes, and all units must have places. Each number gives a grid that lies differently.
  CloseRoutes(const PlacementTask& task, std::span<const PlacedUnit> units, int grid);

  // How many connections find no way between the others.
  int CountOpen(FunctionRef<bool()> goesOn);

 private:
  using Land = PlacedUnit::Land;
  using Nodes = std::vector<int>;
  struct Node {
    int Owner;                    // a net, nobody or everybody
    int Cost;                     // of the present search
    int ToGoal = -1;              // what is left from here on; -1: this is no goal
    int Taken = 0, ViaTaken = 0;  // the last time that a net was counted here
    std::uint16_t Used = 0;       // so many nets are too near for a track
    std::uint16_t ViaUsed = 0;    // for a via
    std::uint16_t Dearer = 0;
    std::uint8_t Before = 0;  // the move that leads here
    bool IsOwn = false;       // the net that is routed runs here
  };
  struct Exit {
    int At, Cost;
    Nodes Run;  // from the middle of the land
  };
  struct Site {
    Land At;
    WorldPoint Middle;
    std::vector<Exit> Exits = {};
  };
  struct Way {
    int From, To;           // sites
    Nodes Path = {};        // none: it is open
    bool IsShutIn = false;  // whatever others do
  };
  struct Net {
    std::vector<int> Sites = {};
    std::vector<Way> Ways = {};
    double Length = 0;
  };

  int PlaceAt(int x, int y) const { return y * columns_ + x; }
  int NodeAt(int place, int layer) const { return place * layers_ + layer; }
  int PlaceOf(int node) const { return node / layers_; }
  int LayerOf(int node) const { return node % layers_; }
  bool IsVia(int from, int to) const { return from != to && PlaceOf(from) == PlaceOf(to); }
  bool Has(const Land& land, int layer) const { return land.Side == 0 || layer == (land.Side == 1 ? 0 : layers_ - 1); }
  std::pair<double, double> GridPlaceOf(WorldPoint point) const;
  int NearestColumn(double x) const;  // within the margin
  int NearestRow(double y) const;
  bool IsNear(const Land& land, double x, double y, double reach) const;
  template <class Visit>
  void ForEachPlaceNear(const Land& land, double reach, const Visit& visit) const;
  Nodes OffsetsWithin(double reach) const;

  void TakeOutline();
  void Block(const Land& land);
  void FindExits(int number);
  void OrderWays(Net& net) const;

  void Use(const Net& net, int sign);
  int CountConflicts(const Way& way) const;  // while its net is in use
  void MakeSharedDearer(const Way& way);
  void MarkOwn(const Net& net, bool isOwn);
  bool RouteAnew(int net);
  void RouteLeft();
  int PriceOf(const Exit& exit) const;  // -1: it is taken
  void FindWay(Way& way, int net);
  Nodes TraceBack(const Way& way, int goal) const;

  const PlacementTask& task_;
  const double pitch_;
  const int margin_, layers_;  // nodes around the board, where nothing runs
  const double originX_, originY_;
  const int columns_, rows_;
  const double slack_;
  std::vector<Node> nodes_;
  std::vector<int> viaOwners_;  // of places
  Nodes betweenTracks_, trackToVia_, betweenVias_;
  std::vector<Site> sites_;
  std::vector<Net> nets_;
  int price_ = 0;         // of a node, for each net that is near
  bool isShared_ = true;  // tracks may run too near to others
  int take_ = 0;
  Nodes reached_;
  std::vector<std::vector<std::pair<int, int>>> open_;  // costs and nodes, by what the whole way costs at least
};

}  // namespace kdx
