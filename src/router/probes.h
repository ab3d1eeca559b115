// probes.h: lines that run out of a pad and step aside around what stands in their way.
#pragma once

#include <optional>

#include "router/lanes.h"

namespace kdx {

// How far a probe may leave its first line.
inline constexpr Length largestSideStep = 500 * unitsPerMil;

// The way that a probe has come: level, upright and slanting runs, each from the end of the one before.
struct ProbeList {
  static constexpr std::size_t capacity = 100;

  int Layer = 0;
  Path Segments;

  WorldPoint Start;
  WorldPoint End() const { return Segments.empty() ? Start : WorldPoint{Segments.back().X2, Segments.back().Y2}; }
};

// One more run, or a longer last one when it goes on in the same direction. False when the list is full.
bool AddProbeSegment(ProbeList& list, WorldPoint to);

// From a point along a lane to the place `end`; aside first towards `target`, a place across the lane. Ends early where
// it can't step aside. `avoided`: the place of the extra obstacle (router_copper.h), if there is one.
ProbeList RunProbe(const Lane& lane, WorldPoint start, Length end, Length target,
                   std::optional<WorldPoint> avoided = std::nullopt);

// Where two probes cross: the last place, counted along the first one.
std::optional<WorldPoint> IntersectProbeLists(const ProbeList& a, const ProbeList& b);

// Where a probe first comes to a place along its lane.
std::optional<WorldPoint> FindPointOnProbe(const ProbeList& list, const Lane& lane, Length along);

// From the start of a probe to a point on it; a run without length when that is the start itself.
Path ConnectPadToPoint(const ProbeList& list, WorldPoint point);

}  // namespace kdx
