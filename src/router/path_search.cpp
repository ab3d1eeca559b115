// path_search.cpp: the search through the cells, the cheapest node first.
#include "router/path_search.h"

#include <algorithm>
#include <array>
#include <bit>
#include <cmath>
#include <cstdlib>
#include <limits>
#include <optional>
#include <utility>

#include "boarddb/settings.h"
#include "clearance/current_net.h"
#include "common/progress.h"
#include "router/grid_run.h"
#include "router/hug_planes.h"
#include "router/path_commit.h"
#include "router/preferred_layers.h"
#include "router/route_grid.h"
#include "router/route_run.h"
#include "router/router_copper.h"

namespace kdx {

namespace {

constexpr int startCost = 100;
constexpr int targetBonus = 1000;
constexpr int exitStepCost = 4;
constexpr int pumpEvery = 256;    // expansions
constexpr int shortSearch = 300;  // expansions
constexpr int searchWork = 1000;  // what stands around a search takes as long as so many expansions

constexpr bool IsOwn(int code) { return code == OwnCopper || code == TargetCell || code == OwnVia || code == OwnPad; }

// By the code of a cell: whether a search may enter it.
using GroundTable = std::array<bool, 256>;
constexpr GroundTable MakeGround(bool crosses) {
  GroundTable ground{};
  for (int code = 0; code < 256; ++code)
    ground[code] = code == FreeCell || IsOwn(code) || (crosses && code == Removable);
  return ground;
}
constexpr GroundTable groundAround = MakeGround(false), groundThrough = MakeGround(true);

// How much longer a move makes the way to a target, by its direction: that depends on the sides on which the target
// lies, and on which axis it is farther away.
constexpr int LengthCase(int dx, int dy) {
  const int x = dx < 0 ? -dx : dx, y = dy < 0 ? -dy : dy;
  return ((dx >= 0) + (dx > 0)) * 15 + ((dy >= 0) + (dy > 0)) * 5 + std::clamp(x - y, -2, 2) + 2;
}
constexpr std::array<MoveCosts, 45> MakeLengthGuidance() {
  std::array<MoveCosts, 45> guidance{};
  for (int dx = -3; dx <= 3; ++dx)
    for (int dy = -3; dy <= 3; ++dy)
      for (int d = 1; d <= directionCount; ++d)
        guidance[LengthCase(dx, dy)][d] = LengthCost(directionX[d], directionY[d]) +
                                          LengthCost(dx - directionX[d], dy - directionY[d]) - LengthCost(dx, dy);
  return guidance;
}
constexpr std::array<MoveCosts, 45> lengthGuidance = MakeLengthGuidance();

class Searcher {
 public:
  Searcher(PathSearch& search, OpenList& open) : s_(search), open_(open) {}
  void Run();

 private:
  void Prepare();
  std::int64_t ExpansionLimit() const;
  void MarkTargets();
  void PushStarts();
  int ApproachCost(const PadExit& exit) const;
  int LengthToTarget(int x, int y) const { return LengthCost(targetX_ - x, targetY_ - y); }
  const MoveCosts& GuidanceCosts(const SearchNode& node) const;

  void FetchCells(const SearchNode& node) const;
  void Expand(SearchNode node);
  bool PayForExit(PadExit& exit, SearchNode node);
  bool IsStartClear(const SearchNode& node);
  bool IsMoveClear(const SearchNode& node, int index) const;
  void ReachTarget(SearchNode node, int index);
  bool IsPassable(int code) const { return (*ground_)[code]; }
  int CrossingPrice(int plane, int index) const {
    const int price = gridRun.Memory[gridRun.Cells.OwnerAt(plane, index)].CrossingCost;
    return shares_ ? price * std::min(gridRun.Cells.CountRemovable(plane, index), 3) : price;
  }

  int ContestPrice(int plane, int index) const { return shares_ ? gridRun.Cells.Contested(plane)[index] : 0; }
  int PriceBetweenCells(const SearchNode& node, int index) const;

  void PushMoves(const SearchNode& node);
  bool MeetsCandidate(const SearchNode& node, const std::uint8_t* cell, const MoveCosts& costs);
  void PushLayerChanges(const SearchNode& node);
  void PushOnLayer(const SearchNode& node, int layer, int cost, bool isNewVia, bool isBlind = false);
  std::optional<int> ThroughViaPrice(int x, int y) const;
  bool BlindViaFits(int x, int y, int layerA, int layerB) const;
  int HugCost(const SearchNode& node, int x, int y, int direction) const;
  void Push(int x, int y, int cost, int layer, int arrival, int vias, bool own, bool isBlindVia = false);
  void SetCell(int layer, int index, std::uint8_t code);

  // Where the other end is shut in, a search would look at all the rest of the board before it gave up. So the cells
  // that lead to the target are looked for as well, until they meet those that the search has reached.
  bool SpreadFromTarget();  // by one cell; false when there is none left, and no way
  bool LeadsOn(int layer, int index) const;
  void SpreadTo(int x, int y, int layer);

  PathSearch& s_;
  OpenList& open_;
  int targetX_ = 0, targetY_ = 0;
  bool crosses_ = false, shares_ = false;
  const GroundTable* ground_ = nullptr;
  bool isWide_ = false;               // the track is wider than those that the map was drawn for
  int wideVia_ = 0, blindReach_ = 0;  // cells around a via
  std::array<std::uint8_t*, BottomLayer + 1> codes_{};
  std::array<CellMap::ReachedCell*, BottomLayer + 1> reached_{};
  std::array<int, BottomLayer + 1> directionCode_{}, paired_{};
  std::array<int, directionCount + 1> offset_{};  // from a cell to its neighbours
  MoveCosts sharedStep_{};                        // what a move along own copper does not add to the length
  std::vector<int> layers_;                       // the routing layers
  struct Cell {
    int x, y, layer;
  };
  std::vector<Cell> behind_;  // cells that lead to the target, the first `spread_` of them with what lies around them
  std::size_t spread_ = 0;
  bool hasMet_ = false;
};

void Searcher::Prepare() {
  for (int layer = TopLayer; layer <= BottomLayer; ++layer) {
    directionCode_[layer] = GetRouterSettings().LayerDirection[layer];
    codes_[layer] = gridRun.Cells.Codes(layer);
    reached_[layer] = gridRun.Cells.Reached(layer);
    if (!codes_[layer]) continue;
    layers_.push_back(layer);
    paired_[layer] = PairedLayer(layer);
  }
  for (int d = 1; d <= directionCount; ++d) {
    offset_[d] = directionX[d] + directionY[d] * gridRun.Cells.Width();
    if (gridRun.Costs.CountsLength) sharedStep_[d] = LengthCost(directionX[d], directionY[d]);
  }
  targetX_ = BoardToCell(s_.TargetPlace.X);
  targetY_ = BoardToCell(s_.TargetPlace.Y);
  shares_ = s_.Mode == RipUpMode::Share;
  crosses_ = shares_ || s_.Mode == RipUpMode::Cross;
  ground_ = crosses_ ? &groundThrough : &groundAround;
  isWide_ = NetTrackWidth() > gridRun.Sizes.TrackWidth;
  const double grid = GetRouterSettings().RouteGrid;
  wideVia_ = static_cast<int>(std::ceil((NetViaSize() - gridRun.Sizes.ViaSize) / (2 * grid)));
  const DesignRuleSettings& rules = GetDesignRuleSettings();
  const double track = gridRun.Sizes.TrackWidth / 2 + rules.TrackClearance;
  blindReach_ = std::max(0, static_cast<int>(std::ceil((NetViaSize() / 2 + rules.ViaClearance - track) / grid)));
  gridRun.Searches += 2;  // the number before is that of the cells that lead to the target
  gridRun.Work += searchWork;
  open_.Reset();
  s_.End = SearchEnd::Searching;
}

void Searcher::SetCell(int layer, int index, std::uint8_t code) {
  std::uint8_t& cell = codes_[layer][index];
  gridRun.Touched.push_back({index, static_cast<std::int16_t>(layer), cell});
  cell = code;
}

void Searcher::MarkTargets() {
  for (const PadExit& exit : s_.TargetExits) {
    if (!codes_[exit.Layer] || !gridRun.Cells.Has(exit.X, exit.Y)) continue;
    const int index = gridRun.Cells.IndexOf(exit.X, exit.Y);
    if (IsPassable(codes_[exit.Layer][index])) SetCell(exit.Layer, index, TargetCell);
  }
}

// The run from the pad costs its length, and by the side of the target what moves there would cost.
int Searcher::ApproachCost(const PadExit& exit) const {
  const int startX = BoardToCell(s_.StartPlace.X), startY = BoardToCell(s_.StartPlace.Y);
  if (gridRun.Costs.CountsLength)
    return exit.Steps * LengthCost(1, 0) + LengthToTarget(exit.X, exit.Y) - LengthToTarget(startX, startY);
  const auto axis = [](int from, int to, int target) {
    const int nearer = std::abs(target - from) - std::abs(target - to);
    return nearer >= 0 ? nearer * (gridRun.Costs.TowardTarget - 2) : -nearer * gridRun.Costs.AwayFromTarget;
  };
  return axis(startX, exit.X, targetX_) + axis(startY, exit.Y, targetY_) + exitStepCost * exit.Steps;
}

void Searcher::PushStarts() {
  const int preferred = GetPreferredLayer(*s_.StartPad, *s_.TargetPad);
  for (const PadExit& exit : s_.StartExits) {
    if (!codes_[exit.Layer] || !gridRun.Cells.Has(exit.X, exit.Y)) continue;
    const int index = gridRun.Cells.IndexOf(exit.X, exit.Y), code = codes_[exit.Layer][index];
    if (!IsPassable(code)) continue;
    int cost = startCost + ApproachCost(exit) - (exit.Layer == preferred ? preferredLayerBonus : 0);
    if (code == Removable) cost += CrossingPrice(exit.Layer, index);
    if (code == TargetCell) cost -= targetBonus;  // as for all that reach one, or a via beside it would be cheaper
    Push(exit.X, exit.Y, cost, exit.Layer, StartMark, 0, true);
  }
}

std::int64_t Searcher::ExpansionLimit() const {
  const auto side = [](std::int64_t distance) {
    const std::int64_t grid = std::max<std::int64_t>(std::llrint(GetRouterSettings().RouteGrid / unitsPerMil), 1);
    return std::max<std::int64_t>(500, std::abs(distance) / unitsPerMil) / grid;
  };
  const std::int64_t limit = side(std::int64_t{s_.StartPad->X} - s_.TargetPad->X) *
                             side(std::int64_t{s_.StartPad->Y} - s_.TargetPad->Y) *
                             static_cast<std::int64_t>(layers_.size()) * (CountRoutedPercent() / 30 + 1) *
                             std::max(1, routeRun.PassRun) * s_.LimitFactor;
  return std::min<std::int64_t>(limit, std::numeric_limits<std::int32_t>::max());
}

// For the next expansion: it would else wait for them.
void Searcher::FetchCells(const SearchNode& node) const {
  const int index = gridRun.Cells.IndexOf(node.X, node.Y), width = gridRun.Cells.Width();
  for (const int row : {index - width, index, index + width}) {
    __builtin_prefetch(codes_[node.Layer] + row);
    __builtin_prefetch(reached_[node.Layer] + row);
  }
}

// The search has been there, or the cell is free and new.
bool Searcher::LeadsOn(int layer, int index) const {
  const std::uint32_t search = reached_[layer][index].Search;
  return search == gridRun.Searches || (search != gridRun.Searches - 1 && IsPassable(codes_[layer][index]));
}

void Searcher::SpreadTo(int x, int y, int layer) {
  const int index = gridRun.Cells.IndexOf(x, y);
  if (!LeadsOn(layer, index)) return;
  std::uint32_t& search = reached_[layer][index].Search;
  hasMet_ |= search == gridRun.Searches;
  if (hasMet_) return;
  search = gridRun.Searches - 1;
  behind_.push_back({x, y, layer});
}

bool Searcher::SpreadFromTarget() {
  if (behind_.empty())
    for (PadExit& exit : s_.TargetExits)
      if (codes_[exit.Layer] && gridRun.Cells.Has(exit.X, exit.Y) && IsExitClear(exit, crosses_))
        SpreadTo(exit.X, exit.Y, exit.Layer);
  if (spread_ == behind_.size()) {  // a start whose turn has not come yet may lie among them
    hasMet_ |= std::ranges::any_of(s_.StartExits, [&](const PadExit& exit) {
      return exit.State != PadExit::Taken && codes_[exit.Layer] && gridRun.Cells.Has(exit.X, exit.Y) &&
             reached_[exit.Layer][gridRun.Cells.IndexOf(exit.X, exit.Y)].Search == gridRun.Searches - 1;
    });
    return hasMet_;
  }
  ++gridRun.Work;
  const Cell at = behind_[spread_++];
  const int index = gridRun.Cells.IndexOf(at.x, at.y);
  SearchNode move{.X = at.x, .Y = at.y, .Layer = static_cast<std::uint8_t>(at.layer)};
  for (int d = 1; d <= directionCount; ++d) {
    move.Arrival = static_cast<std::uint8_t>(oppositeOf[d]);  // the search would come from there
    if (LeadsOn(at.layer, index + offset_[d]) && IsMoveClear(move, index))
      SpreadTo(at.x + directionX[d], at.y + directionY[d], at.layer);
  }
  const auto hasOwnHole = [&](int layer) { return codes_[layer][index] == OwnPad || codes_[layer][index] == OwnVia; };
  if (routeRun.LayerPartner[at.layer] || ThroughViaPrice(at.x, at.y) || std::ranges::any_of(layers_, hasOwnHole))
    for (const int layer : layers_)
      if (layer != at.layer) SpreadTo(at.x, at.y, layer);
  return true;
}

void Searcher::Run() {
  Prepare();
  MarkTargets();
  PushStarts();
  const std::int64_t limit = ExpansionLimit();
  const int leastCost = startCost - LengthToTarget(BoardToCell(s_.StartPlace.X), BoardToCell(s_.StartPlace.Y));
  SearchNode node;
  for (std::int64_t count = 1; s_.End == SearchEnd::Searching && !OperationAborted; ++count) {
    if (count % pumpEvery == 0) PumpMessages();
    if (open_.PopBest(node) && node.Cost - leastCost <= s_.MostCost) {
      if (const SearchNode* next = open_.PeekNext()) FetchCells(*next);
      Expand(node);
      ++gridRun.Work;
      const bool mayBeShutIn = s_.Mode == RipUpMode::Leave && count > shortSearch && !hasMet_;
      if (mayBeShutIn && s_.End == SearchEnd::Searching && !SpreadFromTarget()) s_.End = SearchEnd::Exhausted;
    } else {
      s_.End = SearchEnd::Exhausted;
    }
    if (s_.End == SearchEnd::Searching && count >= limit) s_.End = SearchEnd::Limit;
  }
}

// The run between pad and grid is tested when it is wanted. One that displaces others comes again when its turn has
// come. Whether it can be taken now.
bool Searcher::PayForExit(PadExit& exit, SearchNode node) {
  if (!IsExitClear(exit, crosses_)) return false;
  if (exit.Price == 0) return true;
  node.Cost += std::exchange(exit.Price, 0);
  open_.Insert(node);
  return false;
}

bool Searcher::IsStartClear(const SearchNode& node) {
  if (node.Arrival != StartMark) return true;
  PadExit* const exit = FindExit(s_.StartExits, node.X, node.Y, node.Layer);
  return exit && PayForExit(*exit, node);
}

PathSegment MoveTo(const SearchNode& node) {
  return {CellToBoard(node.X - directionX[node.Arrival]), CellToBoard(node.Y - directionY[node.Arrival]),
          CellToBoard(node.X), CellToBoard(node.Y), node.Layer};
}

// Between two free cells there can still be something in the way, above all for a wide track.
bool Searcher::IsMoveClear(const SearchNode& node, int index) const {
  const int d = node.Arrival;
  if (d > directionCount) return true;
  std::uint8_t& tight = gridRun.Cells.TightMoves(node.Layer)[index];
  const int bit = 1 << (d - 1);
  if (!isWide_ && !(tight & bit)) return true;
  const RoomForRun room =
      isWide_ ? FindRoom(MoveTo(node), crosses_) : gridRun.Moves.FindRoom(node.Layer, index, d, MoveTo(node), crosses_);
  if (room == RoomForRun::Free) tight &= ~bit;
  return room != RoomForRun::Taken;
}

// Two routes that slant across each other need no cell in common.
int Searcher::PriceBetweenCells(const SearchNode& node, int index) const {
  const int d = node.Arrival;
  if (!shares_ || d > directionCount || codes_[node.Layer][index] == Removable ||
      !(gridRun.Cells.TightMoves(node.Layer)[index] >> (d - 1) & 1))
    return 0;
  std::vector<Connection*> crossed;
  FindDisplaced({MoveTo(node)}, crossed);
  int price = 0;
  for (const Connection* connection : crossed) price += MemoryOf(connection).CrossingCost;
  return price;
}

// Where the run to the pad can't be taken, the cell is one like others.
void Searcher::ReachTarget(SearchNode node, int index) {
  PadExit* const exit = FindExit(s_.TargetExits, node.X, node.Y, node.Layer);
  if (exit && PayForExit(*exit, node)) {
    s_.End = SearchEnd::Found;
    s_.Found = node;
  } else if (!exit || exit->State == PadExit::Taken) {
    SetCell(node.Layer, index, FreeCell);
    node.Cost += targetBonus;
    open_.Insert(node);
  }
}

void Searcher::Expand(SearchNode node) {
  const int index = gridRun.Cells.IndexOf(node.X, node.Y), code = codes_[node.Layer][index];
  if (!IsPassable(code) || !IsStartClear(node)) return;
  if (code == TargetCell) return ReachTarget(node, index);
  SetCell(node.Layer, index, node.Arrival);
  PushMoves(node);
  if (s_.End == SearchEnd::Searching) PushLayerChanges(node);
}

// What leads each move towards the target: by which side it goes, or how much longer it makes the whole way at least.
const MoveCosts& Searcher::GuidanceCosts(const SearchNode& node) const {
  const int dx = targetX_ - node.X, dy = targetY_ - node.Y;
  if (gridRun.Costs.CountsLength) return lengthGuidance[LengthCase(dx, dy)];
  const auto side = [](int distance) { return (distance >= 0) + (distance > 0); };
  return gridRun.Tables.TargetSide[side(dx)][side(dy)];
}

// For the modes that look for copper to be ripped up. Whether the search ends here.
bool Searcher::MeetsCandidate(const SearchNode& node, const std::uint8_t* cell, const MoveCosts& costs) {
  if (crosses_ || s_.Mode == RipUpMode::Leave) return false;
  for (int d = 1; d <= directionCount; ++d) {
    if (cell[offset_[d]] != Removable) continue;
    const int x = node.X + directionX[d], y = node.Y + directionY[d];
    if (s_.Mode == RipUpMode::Collect)
      gridRun.Candidates.CollectCandidate(x, y, node.Layer, costs[d]);
    else if (gridRun.Candidates.AcceptCandidate(x, y, node.Layer, costs[d]))
      return true;
  }
  return false;
}

void Searcher::PushMoves(const SearchNode& node) {
  const int index = gridRun.Cells.IndexOf(node.X, node.Y);
  const std::uint8_t* const cell = codes_[node.Layer] + index;
  const CellMap::ReachedCell* const reached = reached_[node.Layer] + index;
  const MoveCosts& bends = gridRun.Tables.Bend[node.Arrival <= directionCount ? node.Arrival : 0];
  const MoveCosts& directions = gridRun.Tables.LayerDirection[directionCode_[node.Layer]];
  const MoveCosts& guidance = GuidanceCosts(node);
  MoveCosts costs;
  for (int d = 0; d <= directionCount; ++d) costs[d] = node.Cost + bends[d] + directions[d] + guidance[d];
  if (MeetsCandidate(node, cell, costs)) {
    s_.End = SearchEnd::Candidate;
    return;
  }
  const int leaving = node.OnOwnCopper ? -gridRun.Habits.OwnCopperTerm : 0;
  // The directions as bits: to ask all of them costs less than a branch that the processor guesses wrong.
  unsigned open = 0, special = 0, better = 0;
  for (int d = 1; d <= directionCount; ++d) {
    const std::uint8_t code = cell[offset_[d]];
    const CellMap::ReachedCell before = reached[offset_[d]];
    open |= unsigned{(*ground_)[code]} << d;
    special |= unsigned{code != FreeCell} << d;  // enterable at a price of its own
    better |= (unsigned{before.Search != gridRun.Searches} | unsigned{before.Cost > costs[d] + leaving}) << d;
  }
  if (!gridRun.Habits.HuggingMode) open &= better | special;
  while (open) {
    const int d = std::bit_width(open) - 1;
    open -= 1u << d;
    const int code = cell[offset_[d]], x = node.X + directionX[d], y = node.Y + directionY[d];
    int cost = costs[d] + leaving;
    bool own = false;
    if (code == TargetCell) {
      cost -= targetBonus;
    } else if (IsOwn(code)) {
      own = true;
      cost = node.OnOwnCopper ? node.Cost + guidance[d] - sharedStep_[d] : costs[d] + gridRun.Habits.OwnCopperTerm;
    } else if (code != FreeCell) {
      cost += CrossingPrice(node.Layer, index + offset_[d]);
    }
    if (gridRun.Habits.HuggingMode) cost += HugCost(node, x, y, d);
    cost += ContestPrice(node.Layer, index + offset_[d]);
    Push(x, y, cost, node.Layer, d, node.ViaCount, own);
  }
}

int Searcher::HugCost(const SearchNode& node, int x, int y, int d) const {
  const int weight = gridRun.Habits.HugWeight;
  const int nearer = ReadHugCount(node.Layer, x, y) - ReadHugCount(node.Layer, node.X, node.Y);
  if (gridRun.Habits.HuggingMode == 2) return 4 * weight * nearer;
  const int code = gridRun.Cells.Read(node.Layer, x, y);
  if (code == OwnCopper || code == OwnVia || nearer == 0) return 0;
  if (nearer < 0) return -nearer * weight;
  int cost = -gridRun.Habits.HugOffset - weight * nearer - gridRun.Costs.BendCost / 2;
  if (directionX[d] && (targetX_ - node.X) * directionX[d] <= 0) cost -= gridRun.Costs.AwayFromTarget;
  if (directionY[d] && (targetY_ - node.Y) * directionY[d] <= 0) cost -= gridRun.Costs.AwayFromTarget;
  if (IsDiagonal(d)) cost -= gridRun.Costs.DiagonalCost;
  const bool isLate = routeRun.Pass == SmoothingPass && routeRun.PassRun > 0;
  const int direction = directionCode_[node.Layer];
  const bool isAcross = (direction == 1 && directionY[d]) || (direction == 2 && directionX[d]);
  return isAcross && !isLate ? cost - gridRun.Costs.AcrossLayerDirection : cost;
}

void Searcher::PushOnLayer(const SearchNode& node, int layer, int cost, bool isNewVia, bool isBlind) {
  const int index = gridRun.Cells.IndexOf(node.X, node.Y), code = codes_[layer][index];
  if (!IsPassable(code)) return;
  if (isNewVia && node.OnOwnCopper != IsOwn(code))
    cost += node.OnOwnCopper ? -gridRun.Habits.OwnCopperTerm : gridRun.Habits.OwnCopperTerm;
  if (code == Removable) cost += CrossingPrice(layer, index);
  if (code == TargetCell) cost -= targetBonus;
  cost += ContestPrice(layer, index) + (isNewVia ? ContestPrice(viaPlane, index) : 0);
  if (gridRun.Habits.HuggingMode == 1) cost += gridRun.Habits.HugWeight * ReadHugCount(node.Layer, node.X, node.Y);
  Push(node.X, node.Y, cost, layer, LayerChange + node.Layer, node.ViaCount + isNewVia, !isNewVia, isBlind);
}

// 0 where there is room for a new via, nothing where there is none.
std::optional<int> Searcher::ThroughViaPrice(int x, int y) const {
  int price = 0;
  for (int cellY = y - wideVia_; cellY <= y + wideVia_; ++cellY)
    for (int cellX = x - wideVia_; cellX <= x + wideVia_; ++cellX) {
      const int code = gridRun.Cells.Read(viaPlane, cellX, cellY);
      if (code == FreeCell) continue;
      if (!crosses_ || code != Removable) return std::nullopt;
      price = std::max(price, CrossingPrice(viaPlane, gridRun.Cells.IndexOf(cellX, cellY)));
    }
  return price;
}

bool Searcher::BlindViaFits(int x, int y, int layerA, int layerB) const {
  for (const int layer : {layerA, layerB})
    for (int cellY = y - blindReach_; cellY <= y + blindReach_; ++cellY)
      for (int cellX = x - blindReach_; cellX <= x + blindReach_; ++cellX) {
        const int code = gridRun.Cells.Read(layer, cellX, cellY);
        if (code == Blocked || code == Removable) return false;
      }
  const Length atX = CellToBoard(x), atY = CellToBoard(y);
  return IsViaClear(atX, atY, layerA) && IsViaClear(atX, atY, layerB) && !MeetsOtherHole(atX, atY);
}

void Searcher::PushLayerChanges(const SearchNode& node) {
  const int index = gridRun.Cells.IndexOf(node.X, node.Y);
  const auto hasOwnHole = [&](int layer) {
    // The search has marked the cell that it stands on.
    const int code = layer == node.Layer ? gridRun.Touched.back().before : codes_[layer][index];
    return code == OwnPad || code == OwnVia;
  };
  if (std::any_of(layers_.begin(), layers_.end(), hasOwnHole)) {
    for (const int layer : layers_)
      if (layer != node.Layer) PushOnLayer(node, layer, node.Cost, false);
    return;
  }
  if (node.ViaCount >= s_.MaxVias) return;
  const int paired = paired_[node.Layer];
  if (const std::optional<int> price = ThroughViaPrice(node.X, node.Y)) {
    for (const int layer : layers_)
      if (layer != node.Layer)
        PushOnLayer(node, layer,
                    node.Cost + *price + (layer == paired ? gridRun.Costs.PairViaCostBase : gridRun.Costs.ViaCostBase),
                    true);
  } else if (routeRun.LayerPartner[node.Layer]) {
    PushOnLayer(node, paired, node.Cost + gridRun.Costs.PairViaCostBase, true, true);
  }
}

void Searcher::Push(int x, int y, int cost, int layer, int arrival, int vias, bool own, bool isBlindVia) {
  // A dearer way to the same cell is not followed.
  const int index = gridRun.Cells.IndexOf(x, y);
  CellMap::ReachedCell& reached = reached_[layer][index];
  if (reached.Search == gridRun.Searches && reached.Cost <= cost) return;
  if (isBlindVia && !BlindViaFits(x, y, arrival - LayerChange, layer)) return;
  SearchNode node;
  node.Cost = cost;
  node.X = x;
  node.Y = y;
  node.Layer = static_cast<std::uint8_t>(layer);
  node.Arrival = static_cast<std::uint8_t>(arrival);
  node.ViaCount = static_cast<std::uint8_t>(vias);
  node.OnOwnCopper = own;
  if (!IsMoveClear(node, index)) return;
  node.Cost += PriceBetweenCells(node, index);
  if (reached.Search == gridRun.Searches && reached.Cost <= node.Cost) return;
  // Whether a start can be taken is known later: until then it must not keep others from the cell.
  if (arrival != StartMark) reached = {gridRun.Searches, node.Cost};
  open_.Insert(node);
}

}  // namespace

int NextRoutingLayer(int layer) {
  for (int next = layer % BottomLayer + 1; next != layer; next = next % BottomLayer + 1)
    if (IsRoutingLayer(next)) return next;
  return layer;
}

int PairedLayer(int layer) {
  const int partner = routeRun.LayerPartner[layer];
  return partner ? partner : NextRoutingLayer(layer);
}

void SearchConnection(PathSearch& search) {
  static OpenList open;
  Searcher(search, open).Run();
}

void CleanTouchedCells() {
  for (auto touched = gridRun.Touched.rbegin(); touched != gridRun.Touched.rend(); ++touched)
    gridRun.Cells.Codes(touched->plane)[touched->index] = touched->before;
  gridRun.Touched.clear();
}

}  // namespace kdx
