// outline.h: the outline of a polygon that is poured: its edges, where scan lines cross it, and what lies inside.
#pragma once

#include <array>
#include <vector>

#include "boarddb/records.h"
#include "common/function_ref.h"
#include "geometry/arcs.h"

namespace kdx {

struct OutlineEdge {
  WorldPoint From, To;            // in the direction of travel
  const kdx::Arc* Arc = nullptr;  // null for a straight edge
};

enum class ScanDirection { Horizontal, Vertical };

class PourOutline {
 public:
  explicit PourOutline(const Polygon& polygon);  // which must live as long

  const std::vector<OutlineEdge>& GetEdges() const { return edges_; }
  const WorldBox& GetBox() const { return box_; }  // covers the arcs

  // Within 1 unit of an edge counts as inside.
  bool PointInOutline(Length x, Length y) const;

  // Hands over what lies inside of every line on a multiple of the grid: `line` is its Y, or X of a vertical one, and
  // the span runs along it. Ends at the abort flag.
  using SpanVisitor = FunctionRef<void(Length line, Length from, Length to)>;
  void ForEachScanSpan(ScanDirection direction, Length grid, SpanVisitor visit) const;

 private:
  // A piece of the outline that a scan line crosses once at most: when Low < line <= High.
  struct Part {
    Length Low = 0, High = 0, LowPlace = 0, HighPlace = 0;
    Real CentreAcross = 0, CentreAlong = 0, Radius = 0;
    int Side = 0;  // of the centre, where the arc runs; 0 for a straight part
    Length PlaceAt(Length line) const;
  };

  void AddEdge(const OutlineEdge& edge);
  void AddParts(const OutlineEdge& edge);
  void AddPart(WorldPoint from, WorldPoint to, const kdx::Arc* arc, Real middle);

  const Polygon& polygon_;
  std::vector<OutlineEdge> edges_;
  std::array<std::vector<Part>, 2> parts_;  // by direction, sorted by Low
  WorldBox box_;
};

}  // namespace kdx
