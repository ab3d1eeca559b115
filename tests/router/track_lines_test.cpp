// track_lines_test.cpp: how much track is left of what lies on each other.
#include "router/track_lines.h"

#include <gtest/gtest.h>

#include <numbers>

#include "geometry/types.h"

namespace kdx {
namespace {

TEST(TrackLines, WhatLiesOnEachOtherCountsOnce) {
  struct Line {
    std::vector<WorldPoint> ends;  // of tracks in both directions, two for each
    double length;
  };
  const Line lines[] = {
      {{{0, 0}, {1000, 0}, {1500, 0}, {500, 0}}, 1500},                                 // over each other's ends
      {{{0, 0}, {0, 1000}, {0, 200}, {0, 400}, {0, 900}, {0, 1100}}, 1100},             // one within the first
      {{{0, 0}, {100, 0}, {500, 0}, {700, 0}, {100, 0}, {200, 0}}, 400},                // apart
      {{{0, 1000}, {1000, 0}, {500, 500}, {2000, -1000}}, 2000 * std::numbers::sqrt2},  // falling
  };
  for (const Line& each : lines) {
    std::optional<LineOfTracks> line;
    std::vector<SpanOnLine> spans;
    for (std::size_t i = 0; i < each.ends.size(); i += 2) {
      Track track{};
      track.X1 = each.ends[i].X, track.Y1 = each.ends[i].Y;
      track.X2 = each.ends[i + 1].X, track.Y2 = each.ends[i + 1].Y;
      if (line) {
        EXPECT_EQ(LineOf(&track), line);
      }
      line = LineOf(&track);
      spans.push_back(GetSpanOnLine(&track));
    }
    ASSERT_TRUE(line);
    EXPECT_NEAR(MeasureCover(*line, spans), each.length, 0.01) << &each - lines;
  }
}

}  // namespace
}  // namespace kdx
