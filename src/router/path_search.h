// path_search.h: looks for the cheapest way from one pad to another through the cell map.
#pragma once

#include <cstdint>
#include <limits>
#include <vector>

#include "boarddb/records.h"
#include "router/open_list.h"
#include "router/pad_exits.h"

namespace kdx {

// How the search meets copper that may be ripped up.
enum class RipUpMode {
  Leave,    // it is an obstacle
  Collect,  // and its cells go into the tree of candidates
  Choose,   // and the search ends at the first cell that the tree knows
  Cross,    // it may be crossed, at a price
  Share,    // and it stays: what several connections wanted before has a price of its own
};

enum class SearchEnd { Searching, Found, Limit, Exhausted, Candidate };

struct PathSearch {
  Pad *StartPad = nullptr, *TargetPad = nullptr;
  std::vector<PadExit> StartExits, TargetExits;
  WorldPoint StartPlace{}, TargetPlace{};  // of the pads, or of what is joined to them and lies nearer to the other end
  RipUpMode Mode = RipUpMode::Leave;
  int LimitFactor = 1;  // how many times as far as usual the search may go
  int MaxVias = 0;
  int MostCost = std::numeric_limits<int>::max();  // of the whole way, where its length counts

  SearchEnd End = SearchEnd::Searching;
  SearchNode Found;  // the node on the target; the marks in the map lead back from it
};

// The marks of a search stay in the map for the way back, until CleanTouchedCells takes them away.
struct TouchedCell {
  std::int32_t index;
  std::int16_t plane;
  std::uint8_t before;
};
void SearchConnection(PathSearch& search);
void CleanTouchedCells();

int NextRoutingLayer(int layer);  // after 16 comes 1
// The layer that a via from this one prefers: its blind or buried partner, else the next routing layer.
int PairedLayer(int layer);

}  // namespace kdx
