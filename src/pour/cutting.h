// cutting.h: cuts the pieces of a pour where they cross its rings and its outline, and keeps what is clear of
// obstacles.
#pragma once

#include "pour/obstacles.h"
#include "pour/outline.h"
#include "pour/pieces.h"

namespace kdx {

class PourCutter {
 public:
  // `borders` are what the pieces are cut at, on one layer; all three must outlive the cutter. Without an outline
  // nothing is tested for lying inside.
  PourCutter(PourPieces& borders, const PourObstacles& obstacles, const PourOutline* outline, PieceStyle style);

  // One progress step for each piece. `insideTest`: what lies outside the outline goes, too.
  std::vector<Track> CutTrackList(const std::vector<Track>& list, bool insideTest) const;
  std::vector<Track> CutHatchList(const std::vector<Track>& list, Length shortest) const;
  std::vector<Arc> CutArcList(const std::vector<Arc>& list, bool insideTest) const;

 private:
  void CutTrackPiece(const Track& track, bool insideTest, PieceStyle style, std::vector<Track>& kept) const;
  void CutArcPiece(const Arc& arc, bool insideTest, std::vector<Arc>& kept) const;
  HitList FindBorders(const ClearanceShape& shape) const { return QueryIndexWithShape(shape, false, 0, &borders_); }

  const SpatialIndex borders_;
  const PourObstacles& obstacles_;
  const PourOutline* outline_;
  const PieceStyle style_;
};

}  // namespace kdx
