// gerber_import_regions.cpp: filled areas, as rectangles that lie within them.
#include <algorithm>
#include <cmath>
#include <functional>
#include <iterator>
#include <utility>
#include <vector>

#include "common/progress.h"
#include "output/gerber_import_copper.h"

namespace kdx {

namespace {

// Rectangles reach into the next row, so that areas hold together, and stay 2 mils at most behind a slanted edge. An
// area that is higher than any board has higher rows.
constexpr double leastRowStep = 2 * unitsPerMil, longEdge = 25 * unitsPerMil, mostRows = 10'000;

struct Edge {
  WorldPoint low, high;
  double At(double y) const { return low.X + (y - low.Y) / (double(high.Y) - low.Y) * (double(high.X) - low.X); }
};

struct Span {
  Length left, right;
  bool operator==(const Span&) const = default;
};
using Spans = std::vector<Span>;

// What lies within the outline all the way from `bottom` to `top`, when no edge ends between them.
Spans SpansBetween(const std::vector<Edge>& edges, double bottom, double top) {
  struct Crossing {
    double atBottom, atTop;
    bool operator==(const Crossing&) const = default;
  };
  std::vector<Crossing> crossings;
  for (const Edge& edge : edges)
    if (edge.low.Y <= bottom && edge.high.Y >= top) crossings.push_back({edge.At(bottom), edge.At(top)});
  std::sort(crossings.begin(), crossings.end(),
            [](const Crossing& a, const Crossing& b) { return a.atBottom + a.atTop < b.atBottom + b.atTop; });
  Spans spans;
  for (std::size_t first = 0, last; first + 1 < crossings.size(); first = last + 1) {
    last = first + 1;
    // Two equal edges are the way from the outline to a hole in it, and back.
    while (last + 2 < crossings.size() && crossings[last] == crossings[last + 1]) last += 2;
    const Span span{ToLength(std::ceil(std::max(crossings[first].atBottom, crossings[first].atTop))),
                    ToLength(std::floor(std::min(crossings[last].atBottom, crossings[last].atTop)))};
    if (span.left < span.right) spans.push_back(span);
  }
  return spans;
}

Spans CommonSpans(const Spans& a, const Spans& b) {
  Spans common;
  for (std::size_t i = 0, j = 0; i < a.size() && j < b.size(); a[i].right < b[j].right ? ++i : ++j) {
    const Span span{std::max(a[i].left, b[j].left), std::min(a[i].right, b[j].right)};
    if (span.left < span.right) common.push_back(span);
  }
  return common;
}

// An outline, ready to be gone through from below.
struct Slices {
  explicit Slices(const std::vector<WorldPoint>& outline);

  std::vector<Edge> edges;     // the lowest last
  std::vector<Length> levels;  // where edges end
  std::vector<double> rows;    // their lower sides
  double highest = 0, rowHeight = 0;
};

Slices::Slices(const std::vector<WorldPoint>& outline) {
  if (outline.empty()) return;
  const auto [low, high] = std::ranges::minmax(outline, {}, &WorldPoint::Y);
  const double rowStep = std::max(leastRowStep, (double(high.Y) - low.Y) / mostRows);
  rowHeight = 1.25 * rowStep;
  std::vector<double> levelEdges;  // a row ends and one begins at each long one
  for (std::size_t i = 0; i < outline.size(); ++i) {
    const WorldPoint &a = outline[i], &b = outline[(i + 1) % outline.size()];
    levels.push_back(a.Y);
    if (a.Y != b.Y)
      edges.push_back(a.Y < b.Y ? Edge{a, b} : Edge{b, a});
    else if (std::abs(double(a.X) - b.X) > longEdge)
      levelEdges.insert(levelEdges.end(), {a.Y - rowHeight, double(a.Y)});
  }
  if (edges.empty()) return;
  std::ranges::sort(levels);
  std::ranges::sort(edges, std::greater(), [](const Edge& edge) { return edge.low.Y; });

  highest = levels.back();
  const double lowest = levels.front(), last = std::max(lowest, highest - rowHeight);
  for (double row = lowest; row < last; row += rowStep) rows.push_back(row);
  rows.push_back(last);
  std::ranges::copy_if(levelEdges, std::back_inserter(rows), [=](double row) { return row >= lowest && row <= last; });
  std::ranges::sort(rows);
  rows.erase(std::unique(rows.begin(), rows.end()), rows.end());
}

// What lies within the outline over the whole height of a row, whose edges are given.
Spans SpansOfRow(const std::vector<Edge>& edges, const std::vector<Length>& levels, double bottom, double top) {
  Spans spans{{-maxCoordinate, maxCoordinate}};
  auto level = std::ranges::upper_bound(levels, bottom);
  for (double from = bottom; from < top && !spans.empty();) {
    while (level != levels.end() && *level <= from) ++level;
    const double to = level == levels.end() ? top : std::min<double>(*level, top);
    spans = CommonSpans(spans, SpansBetween(edges, from, to));
    from = to;
  }
  return spans;
}

struct OpenFill {
  Span span;
  Length bottom, top;
};

// The fills that reach up to the top of this row. Those that go on in it are taken from `open`.
std::vector<OpenFill> GoOn(std::vector<OpenFill>& open, const Spans& spans, double bottom, double top) {
  std::vector<OpenFill> next;
  for (const Span& span : spans) {
    const auto same = std::ranges::find(open, span, &OpenFill::span);
    next.push_back({span, same == open.end() ? ToLength(bottom) : same->bottom, ToLength(top)});
    if (same != open.end()) open.erase(same);
  }
  return next;
}

}  // namespace

void AddFilmRegion(int layer, const std::vector<WorldPoint>& outline) {
  Slices slices(outline);
  std::vector<Edge> edges;  // that cross the present row
  std::vector<OpenFill> open;
  const auto close = [&](const OpenFill& fill) {
    AddFilmFill(layer, {fill.span.left, fill.bottom, fill.span.right, fill.top});
  };
  for (const double bottom : slices.rows) {
    PumpMessages();
    if (OperationAborted) return;
    const double top = std::min(bottom + slices.rowHeight, slices.highest);
    for (; !slices.edges.empty() && slices.edges.back().low.Y < top; slices.edges.pop_back())
      edges.push_back(slices.edges.back());
    std::erase_if(edges, [=](const Edge& edge) { return edge.high.Y <= bottom; });
    std::vector<OpenFill> next = GoOn(open, SpansOfRow(edges, slices.levels, bottom, top), bottom, top);
    std::ranges::for_each(open, close);
    open = std::move(next);
  }
  std::ranges::for_each(open, close);
}

}  // namespace kdx
