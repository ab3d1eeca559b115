// route_origin.cpp: lays the route grid through the pads.
#include "router/route_origin.h"

#include <algorithm>
#include <cmath>
#include <vector>

#include "boarddb/board.h"
#include "boarddb/settings.h"
#include "boarddb/walks.h"

namespace kdx {

namespace {

constexpr double sameLine = 0.01;  // grid steps

// How far beyond the lines of the present grid most of the places lie, in units; 0 when no other line holds more.
Length FindCommonOffset(const std::vector<Length>& places, Length origin) {
  const double grid = GetRouterSettings().RouteGrid;
  std::vector<double> offsets;  // in grid steps, from 0 to 1
  for (const Length place : places) {
    const double steps = (double(place) - origin) / grid;
    offsets.push_back(steps - std::floor(steps + sameLine / 2));
  }
  std::sort(offsets.begin(), offsets.end());
  const auto countFrom = [&](double from) {
    return std::upper_bound(offsets.begin(), offsets.end(), from + sameLine) -
           std::lower_bound(offsets.begin(), offsets.end(), from);
  };
  auto most = countFrom(-sameLine / 2);
  double best = 0;
  for (const double offset : offsets)
    if (const auto count = countFrom(offset); count > most) {
      most = count;
      best = offset;
    }
  return ToLength(best * grid);
}

}  // namespace

RouteOriginScope::RouteOriginScope() : before_{GetOriginX(), GetOriginY()}, location_(GetLocationXY()) {
  std::vector<Length> xs, ys;
  ForEachOwnedPad([&](Pad* pad) {
    xs.push_back(pad->X);
    ys.push_back(pad->Y);
  });
  SetOrigin(before_.X + FindCommonOffset(xs, before_.X), before_.Y + FindCommonOffset(ys, before_.Y));
}

RouteOriginScope::~RouteOriginScope() {
  SetOrigin(before_.X, before_.Y);
  SetLocationX(location_.X);
  SetLocationY(location_.Y);
}

}  // namespace kdx
