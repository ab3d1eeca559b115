// lanes.h: rows and columns alike: places along a run and across it.
#pragma once

#include "boarddb/connection_ends.h"
#include "router/path_commit.h"

namespace kdx {

struct Lane {
  int Layer = 0;
  bool IsColumn = false;

  WorldPoint At(Length along, Length across) const {
    return IsColumn ? WorldPoint{across, along} : WorldPoint{along, across};
  }
  Length Along(WorldPoint point) const { return IsColumn ? point.Y : point.X; }
  Length Across(WorldPoint point) const { return IsColumn ? point.X : point.Y; }
  Length OriginAlong() const;
  Length OriginAcross() const;
};

inline WorldPoint EndA() { return {connectionEnds.EndAX, connectionEnds.EndAY}; }
inline WorldPoint EndB() { return {connectionEnds.EndBX, connectionEnds.EndBY}; }

// A pad's size across the lane; end 0 is A, 1 is B.
Length GetEndSizeAcross(int end, const Lane& lane);

// Whether both pads of the loaded connection can be left on a layer.
bool AreEndsOnLayer(int layer);

// A path through these points on one layer. It is laid when there is room for all of it.
Path MakePath(std::initializer_list<WorldPoint> points, int layer);
bool LayPath(const Path& path);

}  // namespace kdx
