// lanes.cpp: rows and columns alike.
#include "router/lanes.h"

#include "boarddb/board.h"

namespace kdx {

// Lets the pattern code treat rows and columns alike: a lane turns places along and across into X
// and Y, and the ends come from the loaded connection in `connectionEnds`. MakePath only describes
// copper; LayPath commits it, and an empty path counts as not laid.
Length Lane::OriginAlong() const { return IsColumn ? GetOriginY() : GetOriginX(); }
Length Lane::OriginAcross() const { return IsColumn ? GetOriginX() : GetOriginY(); }

Length GetEndSizeAcross(int end, const Lane& lane) {
  return (lane.IsColumn ? connectionEnds.EndSizeX : connectionEnds.EndSizeY)[end][lane.Layer];
}

bool AreEndsOnLayer(int layer) {
  const auto isThere = [layer](int pad) { return pad == layer || pad == MultiLayer; };
  return isThere(connectionEnds.EndALayer) && isThere(connectionEnds.EndBLayer);
}

Path MakePath(std::initializer_list<WorldPoint> points, int layer) {
  Path path;
  // Equal neighbours give no piece, so a path between two equal points is empty.
  for (const WorldPoint* to = points.begin() + 1; to != points.end(); ++to)
    if (to[-1] != *to) path.push_back({to[-1].X, to[-1].Y, to->X, to->Y, layer});
  return path;
}

bool LayPath(const Path& path) { return !path.empty() && CommitPath(path); }

}  // namespace kdx
