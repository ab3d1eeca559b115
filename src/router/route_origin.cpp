// route_origin.cpp: lays the route grid between and through the pads.
#include "router/route_origin.h"

#include <algorithm>
#include <cmath>
#include <map>
#include <tuple>
#include <vector>

#include "boarddb/board.h"
#include "boarddb/connection.h"
#include "boarddb/settings.h"
#include "boarddb/walks.h"
#include "clearance/current_net.h"
#include "router/pad_exits.h"
#include "router/route_run.h"
#include "router/router_copper.h"

namespace kdx {

namespace {

constexpr double sameLine = 0.01;  // grid steps
constexpr int triedOffsets = 20;   // in a grid step
constexpr int padsForGap = 8;

// A pad as the lines across one axis meet it.
struct PadPlace {
  int layer;
  Length row, middle, half;
};

double StepsFrom(Length origin, double place) { return (place - origin) / GetRouterSettings().RouteGrid; }

// How far beyond the lines of the present grid most of the pads lie, in grid steps; 0 when no other line holds more.
double FindCommonOffset(const std::vector<PadPlace>& pads, Length origin) {
  std::vector<double> offsets;  // from 0 to 1
  for (const PadPlace& pad : pads) {
    const double steps = StepsFrom(origin, pad.middle);
    offsets.push_back(steps - std::floor(steps + sameLine / 2));
  }
  std::sort(offsets.begin(), offsets.end());
  const auto from = [&](double low) { return std::lower_bound(offsets.begin(), offsets.end(), low); };
  const auto countFrom = [&](double low) { return from(low + sameLine) - from(low); };
  auto most = countFrom(-sameLine / 2);
  double best = 0;
  for (const double offset : offsets)
    if (const auto count = countFrom(offset); count > most) {
      most = count;
      // Where many lie there, right on the middle one: a few may lie a hair's breadth beside the others.
      best = 4 * count > std::ssize(offsets) ? *(from(offset) + count / 2) : offset;
    }
  return best;
}

// Where the middle of a track can pass between two pads of a row, in grid steps. Wide gaps have a line on any grid.
struct Gap {
  double low, high;
};

std::vector<Gap> FindNarrowGaps(std::vector<PadPlace> pads, Length origin) {
  const auto key = [](const PadPlace& pad) { return std::tie(pad.layer, pad.row, pad.middle); };
  std::sort(pads.begin(), pads.end(), [&](const PadPlace& a, const PadPlace& b) { return key(a) < key(b); });
  std::vector<Gap> gaps;
  const double past = ClearanceToPad();
  for (std::size_t i = 1; i < pads.size(); ++i) {
    const PadPlace &a = pads[i - 1], &b = pads[i];
    if (a.layer != b.layer || a.row != b.row) continue;
    const Gap gap{StepsFrom(origin, a.middle + a.half + past), StepsFrom(origin, b.middle - b.half - past)};
    if (gap.high >= gap.low && gap.high - gap.low < 1) gaps.push_back(gap);
  }
  return gaps;
}

// A gap may serve many tracks and a pad on the grid straightens a few: lines leave the pads only for a good many gaps.
Length FindBestOffset(const std::vector<PadPlace>& pads, Length origin) {
  const std::vector<Gap> gaps = FindNarrowGaps(pads, origin);
  const auto rate = [&](double offset) {
    const auto open = std::count_if(gaps.begin(), gaps.end(),
                                    [&](const Gap& gap) { return std::floor(gap.high - offset) >= gap.low - offset; });
    const auto met = std::count_if(pads.begin(), pads.end(), [&](const PadPlace& pad) {
      const double steps = StepsFrom(origin, pad.middle) - offset;
      return std::abs(steps - std::nearbyint(steps)) < sameLine;
    });
    return padsForGap * open + met;
  };
  const double common = FindCommonOffset(pads, origin);
  double best = common;
  auto most = rate(common) + static_cast<std::ptrdiff_t>(pads.size()) / 4;
  for (int i = 1; i < triedOffsets; ++i) {
    const double offset = common + double(i) / triedOffsets;
    if (const auto rating = rate(offset); rating > most) {
      most = rating;
      best = offset;
    }
  }
  return ToLength(best * GetRouterSettings().RouteGrid);
}

// One whose tracks are as wide as those of most connections.
Net* FindCommonNet() {
  std::map<Length, int> connections;  // by their width
  int most = 0;
  Net* common = nullptr;
  ForEachConnection([&](Connection* connection) {
    SetCurrentConnection(connection);
    const int count = ++connections[NetTrackWidth()];
    if (count <= most) return;
    most = count;
    common = GetConnectionNet(connection);
  });
  return common;
}

}  // namespace

RouteOriginScope::RouteOriginScope() : before_{GetOriginX(), GetOriginY()}, location_(GetLocationXY()) {
  SetCurrentNet(routeRun.CommonNet = FindCommonNet());  // the gaps are measured for its tracks
  std::vector<PadPlace> alongX, alongY;
  ForEachOwnedPad([&](Pad* pad) {
    const PadSides sides = GetPadSides(pad, pad->Layer == MultiLayer ? int{TopLayer} : pad->Layer);
    alongX.push_back({pad->Layer, pad->Y, pad->X, sides.X / 2});
    alongY.push_back({pad->Layer, pad->X, pad->Y, sides.Y / 2});
  });
  SetOrigin(before_.X + FindBestOffset(alongX, before_.X), before_.Y + FindBestOffset(alongY, before_.Y));
  SetCurrentNet(nullptr);
}

RouteOriginScope::~RouteOriginScope() {
  SetOrigin(before_.X, before_.Y);
  SetLocationX(location_.X);
  SetLocationY(location_.Y);
}

}  // namespace kdx
