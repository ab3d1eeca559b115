// statistical_placer.h: places components by simulated annealing, on a copy of the placement.
#pragma once

#include <algorithm>
#include <functional>
#include <random>
#include <string>
#include <vector>

#include "boarddb/board.h"
#include "placer/box_raster.h"
#include "placer/placed_unit.h"

namespace kdx {

class StatisticalPlacer {
 public:
  struct Pin {
    Length DX, DY;  // from the middle of the component
    int Net;        // -1: none that counts
  };
  struct Part {
    kdx::Component* Component;  // stays in memory
    std::string Designator;
    Length X, Y, Width, Height;          // the middle and the extent of its box, with the clearance around it
    Length RefDX, RefDY;                 // from the middle to the reference point
    Real Rotation;                       // when it was taken
    int QuarterTurns = 0;                // since then
    bool IsMovable, IsOnTop, IsThrough;  // the last: some of its pads are on the other side, too
    bool HasPlace = true;                // false: there is no room for it
    bool IsBypassCap = false;
    int Leader = -1;  // the part that it serves and is to stand near to
    std::vector<int> Followers;
    std::vector<Pin> Pins;

    WorldBox Box() const { return {X - Width / 2, Y - Height / 2, X + Width / 2, Y + Height / 2}; }
  };
  struct Terms {
    double Connections = 0, Crowding = 0, Leaders = 0, Overlaps = 0;  // Leaders: the way to them
    double Total() const { return Connections + Crowding + Leaders + Overlaps; }
  };

  // Of the whole run and of its present level; change of the cost and its chance of the last move.
  struct Counters {
    long Moves = 0, Accepted = 0, LevelMoves = 0, LevelAccepted = 0;
    double Change = 0, Probability = 1;
  };

  // Placements with the same seed are the same, too.
  explicit StatisticalPlacer(unsigned seed = 0) : seed_(seed), random_(seed + 1) {}
  ~StatisticalPlacer();
  StatisticalPlacer(const StatisticalPlacer&) = delete;
  StatisticalPlacer& operator=(const StatisticalPlacer&) = delete;

  // Takes the current board as it is. False when nothing can be moved.
  bool Build();
  // The whole schedule. `afterMove` answers whether to go on; the parts never lie on one another afterwards as long as
  // there is room. False when it was stopped.
  bool Run(const std::function<bool()>& afterMove);
  // Once more through all parts, taking better places only.
  bool Reoptimize(const std::function<bool()>& afterMove);

  const std::vector<Part>& Parts() const { return parts_; }
  const std::vector<std::vector<std::pair<int, int>>>& Nets() const { return nets_; }  // part and pin
  const std::vector<WorldBox>& Keepouts() const { return keepouts_; }
  const WorldBox& Area() const { return area_; }
  const Terms& Cost() const { return cost_; }
  double Done() const { return done_; }  // share of the whole run: 1 only at its end
  const Counters& Counts() const { return counts_; }
  int CountOverlaps() const;  // pairs
  double Temperature() const { return temperature_; }

  // Where the reference point of a part is to lie on the board as it lies now.
  WorldPoint PlaceOf(const Part& part) const;
  // How many quarter turns it lacks on the board, whatever was undone there.
  static int TurnsLeft(const Part& part, const Component* component);

 private:
  struct Box {
    Length X1, Y1, X2, Y2;
    bool IsOld = false;  // to be measured
  };
  bool RunOnce(const std::function<bool()>& afterMove, double share);
  bool RunLevel(const std::function<bool()>& afterMove);
  bool Refine(const std::function<bool()>& afterMove, bool farAround);
  bool TryMove();
  bool Shift(int part);
  bool Swap(int part);
  bool Turn(int part, int turns);
  bool Accepts(double delta);
  bool IsLegal(const Part& part, Length x, Length y, Length width, Length height) const;
  void SnapToGrid(const Part& part, Length& x, Length& y) const;

  double LeaderCost(const Part& part) const;
  void AddTo(Terms& cost, int part, int sign);  // crowding, leaders and overlaps of one part with all others
  void MeasureNet(int net);
  void ChangePart(int part, Length x, Length y, int turns);
  void MeasureAll();
  void FindLeaders();
  int Random(int below) { return below > 0 ? int(random_() % unsigned(below)) : 0; }
  double Uniform() { return double(random_()) / 4294967296.0; }

  std::vector<Part> parts_;
  std::vector<Part> start_, best_;  // as they lay before the first run, and after the best one
  std::vector<std::vector<std::pair<int, int>>> nets_;
  std::vector<Box> netBoxes_;
  std::vector<WorldBox> keepouts_;
  MovingBoxes boxes_{{}, 0};       // of the parts
  BoxRaster fixed_{{}};            // keepouts, and the parts that don't move, by their numbers
  std::vector<PlacedUnit> units_;  // the parts as they were taken
  std::vector<PlacedUnit::Land> texts_, freeTexts_;
  WorldBox area_;
  WorldPoint shift_{};  // of the board when it was taken
  Length grid_ = 1;
  bool mayTurn_ = true;
  Terms cost_;
  double done_ = 0;
  Counters counts_;
  bool wasAccepted_ = false;  // the last move
  double temperature_ = 100000, window_ = 1;
  const unsigned seed_;
  std::mt19937 random_;
};

}  // namespace kdx
