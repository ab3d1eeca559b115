// placement_search.h: moves components, one after the other, to where their connections are shortest.
#pragma once

#include <array>
#include <random>
#include <span>
#include <utility>
#include <vector>

#include "common/function_ref.h"
#include "placer/placed_unit.h"

namespace kdx {

class PlacementSearch {
 public:
  // The units must outlive the search.
  PlacementSearch(const PlacementTask& task, std::span<PlacedUnit> units, unsigned seed);

  bool HasWork() const { return !movable_.empty(); }

  // Takes this share of the units off, all that lie around one of them, and places them anew: large ones rather first,
  // each where it is best among those already there. False when one finds no room, or `goesOn` ended it.
  bool PlaceAnew(double share, FunctionRef<bool()> goesOn);
  // Takes better places only. False when `goesOn` ended it.
  bool Improve(FunctionRef<bool()> goesOn);

  double TotalCost();  // the length of all connections, and what pads on texts weigh

 private:
  using Pin = PlacedUnit::Pin;
  static constexpr int quarterTurns = 4;

  struct Unit {
    PlacedUnit& Own;
    bool OnlyLargeNets = false, IsFine = false;
    std::array<std::vector<Pin>, quarterTurns> Pins = {};
    std::array<std::vector<WorldBox>, quarterTurns> Boxes = {};
    std::array<std::vector<PlacedUnit::Land>, quarterTurns> Lands = {};  // when there are texts
    std::array<WorldBox, quarterTurns> Box = {};                         // around them
    std::array<WorldBox, quarterTurns> Room = {};                        // with that for tracks
    std::vector<std::pair<int, Length>> Lanes = {};  // other units, and half the room that the tracks between them need
    bool IsAside = false;                            // while it waits for its place
    WorldBox BoxNow() const { return ShiftBox(Box[Own.Turn], Own.At); }
  };

  // Many boxes, eight of which are compared at a time.
  class BoxList {
   public:
    void Clear();
    void Add(const WorldBox& box);
    void FillUp();  // with boxes that meet nothing
    double OverlapWith(const WorldBox& box) const;

   private:
    static constexpr std::size_t atOnce = 8;
    std::vector<float> x1_, y1_, x2_, y2_;
  };

  // Where the pins of a unit lead, and what is around it.
  struct Surroundings {
    struct Link {
      int Pin, First, Count;  // First: of its places
    };
    std::vector<Link> Links;
    std::vector<WorldPoint> Places;
    BoxList Rooms;
    std::vector<std::pair<WorldBox, Length>> Lanes;
  };

  void TakeUnit(PlacedUnit& source);
  void FindLanes();
  bool IsLarge(int net) const;
  bool Fits(int index, WorldPoint at, int turn) const;
  void Look(int index);  // fills `around_`
  double LengthAt(int index, WorldPoint at, int turn, double limit) const;
  double CrowdingAt(int index, WorldPoint at, int turn) const;
  double CostOfTextsAt(int index, WorldPoint at, int turn) const;
  void MoveUnit(int index, bool takesAnyPlace);
  WorldPoint FindWantedPlace();
  void FindNeighbours(int index, WorldPoint wanted);
  Length SnapUp(Length value) const;
  Length SnapDown(Length value) const;

  const PlacementTask task_;
  std::mt19937 random_;
  std::vector<Unit> units_;
  std::vector<int> movable_;
  std::vector<std::vector<int>> owners_;  // the units on each net

  Surroundings around_;  // of the unit that is looked at
  std::vector<std::pair<Length, WorldBox>> neighbours_;
  std::vector<Length> xs_, ys_;
};

}  // namespace kdx
