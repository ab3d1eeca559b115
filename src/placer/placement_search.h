// placement_search.h: moves components, one after the other, to where their connections are shortest.
#pragma once

#include <array>
#include <numeric>
#include <optional>
#include <random>
#include <span>
#include <utility>
#include <vector>

#include "common/function_ref.h"
#include "placer/box_raster.h"
#include "placer/placed_unit.h"
#include "placer/range_distances.h"

namespace kdx {

class TrialRoutes;

// What share of the board no unit and no obstacle takes.
double MeasureFreeRoom(const PlacementTask& task, std::span<const PlacedUnit> units);

enum class Arrangement {
  Quick,
  Thorough,      // where there is little room
  Roomy,         // with room for the tracks between them
  AroundOthers,  // the same, and what has a place stays about there
};

// Which units are drawn to their pins.
enum class Drawn {
  Nobody,
  Crystals,  // and what else belongs to a chip with two pins
  All,       // supply capacitors, too
};

// Units that lie on others, or outside, wait at first and are placed again as soon as there is room.
class PlacementSearch {
 public:
  // The units must outlive the search.
  PlacementSearch(const PlacementTask& task, std::span<PlacedUnit> units, unsigned seed);

  bool HasWork() const { return !movable_.empty(); }

  // Each of these stops as soon as `goesOn` says so.

  // Takes this share of the units off, all that lie around one of them, and places them anew: large ones rather first,
  // each where it is best among those already there.
  void PlaceAnew(double share, FunctionRef<bool()> goesOn);
  // Lets all units find an order among them first, wherever they were, and then gives each the nearest free place.
  void Arrange(Arrangement how, FunctionRef<bool()> goesOn);
  // So many times, places a few neighbours anew.
  void Explore(int steps, FunctionRef<bool()> goesOn);
  // Moves units, one after the other, to better places.
  void Improve(FunctionRef<bool()> goesOn);

  // Changes places at random until connections are short and the escapes of fine pins are free, whatever the routes.
  // All units have places.
  void Shorten(FunctionRef<bool()> goesOn);

  // Whatever the routes. All units have places.
  void DrawIn(Drawn which, FunctionRef<bool()> goesOn);

  // Moves units so that their connections are routed with less copper, fewer vias and fewer conflicts. All units have
  // places, and the routes are those of these units. The heat is what a change may cost, `work` says how long.
  void Untangle(TrialRoutes& routes, double fromHeat, double toHeat, std::int64_t work, FunctionRef<bool()> goesOn);
  double CostWith(const TrialRoutes& routes) const;  // and what no route tells

  // What waits for a place counts before all else.
  struct Cost {
    double AreaWaiting, Rest;
    auto operator<=>(const Cost&) const = default;
  };
  Cost Total();  // Rest: the length of all connections, and crowding, where there is room to spare

 private:
  using Pin = PlacedUnit::Pin;
  using Numbers = std::vector<int>;  // of units, or of nets
  static constexpr int quarterTurns = 4;

  struct Unit {
    PlacedUnit& Own;
    Numbers Nets = {};       // that count
    Numbers Followers = {};  // the supply capacitors that stand around it
    bool OnlyLargeNets = false, IsFine = false;
    std::array<std::vector<Pin>, quarterTurns> Pins = {};
    std::array<std::vector<WorldBox>, quarterTurns> Holes = {};
    std::array<std::vector<PlacedUnit::Land>, quarterTurns> Lands = {};
    std::array<WorldBox, quarterTurns> Body = {}, Slant = {};
    std::array<WorldBox, quarterTurns> Room = {};    // with that for tracks
    std::array<WorldBox, quarterTurns> Escape = {};  // of fine pins: where their tracks spread, and their vias stand
    std::vector<std::pair<int, Length>> Lanes = {};  // other units, and half the room that the tracks between them need
    WorldBox BodyNow() const { return ShiftBox(Body[Own.Turn], Own.At); }
  };

  // Many boxes, eight of which are compared at a time.
  class BoxList {
   public:
    void Clear();
    void Add(const WorldBox& box);
    void Set(int n, const WorldBox& box);
    void FillUp();  // with boxes that meet nothing
    bool IsEmpty() const { return x1_.empty(); }
    double OverlapWith(const WorldBox& box) const;

   private:
    static constexpr std::size_t atOnce = 8;
    std::vector<float> x1_, y1_, x2_, y2_;
  };

  // Where the pins of a unit lead, and what is around it.
  struct Surroundings {
    struct Link {
      int Pin, First, Count;  // First: of its places
      WorldBox Around;        // all of these
    };
    std::vector<Link> Links;
    std::vector<WorldPoint> Places;
    BoxList Rooms, Escapes;
    BoxList Lands;  // when the unit itself has fine pins
    std::vector<std::pair<WorldBox, Length>> Lanes;
  };

  // Where a unit lay before a trial.
  struct Place {
    int Unit;
    WorldPoint At;
    int Turn;
    bool HasPlace;
  };

  // What a place costs (placement_costs.cpp)
  void TakeTurns(Unit& unit);
  void FindLanes();
  bool IsLarge(int net) const;
  bool Follows(const Unit& unit, const Unit& leader) const { return unit.Own.Leader == int(&leader - units_.data()); }
  bool BelongsToChip(const Unit& unit) const;
  bool IsAtCoarsePin(int tie) const;  // of what belongs to the chip: it shuts no other pin in
  bool IsDrawnTo(const Unit& unit, const Unit& leader) const;
  static constexpr std::size_t usuallyAround = 100;          // units; on a small board all of them
  void Look(int index, std::size_t around = usuallyAround);  // fills `around_`
  void FindNearby(int index, std::size_t around);
  void NoteBodies();  // before any `Fits`
  void NoteAllMoved() {
    moved_.resize(units_.size());
    std::iota(moved_.begin(), moved_.end(), 0);
  }
  double LengthAt(int index, WorldPoint at, int turn, double limit) const;
  double CrowdingAt(int index, WorldPoint at, int turn, double limit) const;
  double CoveringAt(int index, WorldPoint at, int turn) const;  // of texts
  double LengthOf(int net) const;
  double CostBesideRoutes() const;    // of supply capacitors far from their pins, and of covered texts
  Cost CostOf(const Numbers& units);  // with all that is around them
  bool FitsOnBoard(int index, WorldPoint at, int turn) const;  // whatever units lie there
  bool Meets(int index, WorldPoint at, int turn, const Unit& other) const;
  bool Fits(int index, WorldPoint at, int turn) const;  // for the unit that was looked at
  void BoundLength(int index, int turn);                // fills `farX_` and `farY_`

  class Annealing;
  void PutNear(int index);

  // Which places are tried (placement_search.cpp)
  void MoveUnit(int index);
  bool FindBetterPlace(int index, double& best, bool everywhere);
  WorldPoint FindWantedPlace();
  void FindNeighbours(int index, WorldPoint wanted, bool everywhere);
  void SortBySize(Numbers& units) const;
  void PlaceAll(const Numbers& units, FunctionRef<bool()> goesOn);
  void PlaceWaiting(FunctionRef<bool()> goesOn);
  void MakeRoom(int index, FunctionRef<bool()> goesOn);
  void TryAnew(const Numbers& units, FunctionRef<bool()> goesOn);
  Numbers PickNeighbours();
  std::vector<Place> PlacesOf(const Numbers& units) const;
  void PutBack(const std::vector<Place>& places);

  // Changes at random (placement_untangling.cpp). Each answers where the units were before; nothing when none has
  // moved.
  using Places = std::vector<Place>;
  double BlockingOf(const Places& units) const;  // of the escapes of fine pins: by these units, and of their own
  double BlockingOfAll() const;
  double TakenOfEscape(const Unit& fine, const Unit& other) const;
  Numbers NetsOf(const Places& units) const;
  Places PlacesNow(const Places& units) const;
  Places ChangeAny(const Numbers& units);  // one of them
  double CrowdingOf(const Places& units);  // as they lie now
  Places TurnAny(int index);
  Places Nudge(int index);
  Places SwapWithLike(int index);
  std::optional<int> FindTurnTo(int index, int other) const;
  Places PushIn(int index);
  Places PushToPin(int index);
  Places PushTo(int index, WorldPoint at, int turn);
  static WorldPoint PinOn(int net, const Unit& unit, int turn);  // the first one
  bool GoAside(int index, const WorldBox& box, WorldPoint vacated);
  Places MoveIfFree(int index, WorldPoint at, int turn);
  bool IsFree(int index, WorldPoint at, int turn) const;
  WorldPoint CentredAt(int index, WorldPoint middle, int turn) const;
  WorldPoint AnyNear(WorldPoint place, int steps);
  WorldPoint SnapNearest(double x, double y) const;
  Length SnapUp(Length value) const;
  Length SnapDown(Length value) const;

  const PlacementTask task_;
  std::mt19937 random_;
  std::vector<Unit> units_;
  Numbers movable_;
  std::vector<Numbers> owners_;  // the units on each net
  double roomToSpare_ = 0;       // 1 on an empty board, 0 on a full one: so much does crowding count
  Drawn drawn_ = Drawn::Nobody;  // these may stand in the room for the tracks of their chip
  int firstTie_ = 0;             // from there on, nets only tie a supply capacitor to its pin

  std::array<WorldBox, 4> beyondEdges_;  // of the board
  BoxRaster obstacles_;                  // and texts, which are numbered
  std::array<BoxList, 2> freeTexts_;     // on each side, when there is room to spare
  Surroundings around_;                  // of the unit that is looked at
  Numbers nearby_;                       // the units that may matter to it
  Numbers seen_;                         // the last look that found each unit
  int looks_ = 0;
  MovingBoxes bodies_;  // of all units
  Numbers moved_;       // those that are not noted there: whoever moves a unit adds it
  std::vector<std::pair<Length, WorldBox>> neighbours_;
  std::vector<Length> xs_, ys_;
  RangeDistances farX_, farY_;  // their sum is at most the length of its connections
};

}  // namespace kdx
