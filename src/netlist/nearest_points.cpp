// nearest_points.cpp: finds the nearest of many points while points come and go.
#include "netlist/nearest_points.h"

#include <algorithm>
#include <numeric>

namespace kdx {

namespace {

// Builds one tree over all the points and never reshapes it afterwards: points come and go by
// their rank alone. Build gives each branch the box around its points, Add writes a rank into a
// leaf and carries the lowest one up to the root, and Find goes down from the root, passing over
// branches that hold nothing added or cannot beat the best leaf so far. A point whose leaf has
// noRank counts as absent.
std::int64_t Outside(Length value, Length low, Length high) {
  return std::max({std::int64_t{0}, std::int64_t{low} - value, std::int64_t{value} - high});
}

}  // namespace

NearestPoints::NearestPoints(std::vector<WorldPoint> points) : points_(std::move(points)), leafOf_(points_.size()) {
  // Rounded up to a power of two, so that 5 points get 8 leaves and 16 places; place 0 stays
  // unused. Without points the root keeps noRank, and Find answers -1.
  std::size_t leaves = 1;
  while (leaves < points_.size()) leaves *= 2;
  tree_.resize(2 * leaves);
  pointAt_.resize(2 * leaves);
  std::vector<int> order(points_.size());
  std::iota(order.begin(), order.end(), 0);
  if (!order.empty()) Build(1, order.data(), order.data() + order.size());
}

// Halves the points across the longer side of their box.
void NearestPoints::Build(int branch, int* first, int* last) {
  WorldBox box{points_[*first].X, points_[*first].Y, points_[*first].X, points_[*first].Y};
  for (const int* point = first; point < last; ++point) {
    const auto [x, y] = points_[*point];
    box = {std::min(box.X1, x), std::min(box.Y1, y), std::max(box.X2, x), std::max(box.Y2, y)};
  }
  tree_[branch].Box = box;
  if (last - first == 1) {
    leafOf_[*first] = branch;
    pointAt_[branch] = *first;
    return;
  }
  // The first half gets the odd point, 3 splitting into 2 and 1, so neither half is empty and the
  // depth stays within the array.
  int* const middle = first + (last - first + 1) / 2;
  const auto axis = std::int64_t{box.X2} - box.X1 >= std::int64_t{box.Y2} - box.Y1 ? &WorldPoint::X : &WorldPoint::Y;
  std::nth_element(first, middle, last, [&](int a, int b) { return points_[a].*axis < points_[b].*axis; });
  Build(2 * branch, first, middle);
  Build(2 * branch + 1, middle, last);
}

void NearestPoints::Add(int point, int rank) {
  int branch = leafOf_[point];
  tree_[branch].Rank = rank;
  while (branch /= 2) tree_[branch].Rank = std::min(tree_[2 * branch].Rank, tree_[2 * branch + 1].Rank);
}

int NearestPoints::Find(WorldPoint from, AxisDistance distance) const {
  struct Candidate {
    std::int64_t Distance;
    int Rank, Branch;
    bool operator<(const Candidate& other) const {
      return Distance != other.Distance ? Distance < other.Distance : Rank < other.Rank;
    }
  };
  const auto at = [&](int branch) -> Candidate {
    const auto& [box, rank] = tree_[branch];
    return {distance(Outside(from.X, box.X1, box.X2), Outside(from.Y, box.Y1, box.Y2)), rank, branch};
  };
  Candidate best{std::numeric_limits<std::int64_t>::max(), noRank, 0};
  std::vector<Candidate> open;
  if (tree_[1].Rank != noRank) open.push_back(at(1));
  while (!open.empty()) {
    const Candidate next = open.back();
    open.pop_back();
    // The distance to a box and the lowest rank below it are bounds for all points inside, so a
    // branch that is no better than the best leaf can be dropped whole.
    if (!(next < best)) continue;
    const int branch = next.Branch;
    // Inner branches have 0 in pointAt_, and the leaf of point 0 is another branch, so they fail
    // this test.
    if (leafOf_[pointAt_[branch]] == branch) {
      best = next;
      continue;
    }
    Candidate near = at(2 * branch), far = at(2 * branch + 1);
    if (far < near) std::swap(near, far);
    // The nearer half is pushed last and so looked at first, which lets its result rule out the
    // other.
    for (const Candidate& half : {far, near})
      if (half.Rank != noRank && half < best) open.push_back(half);
  }
  return best.Branch ? pointAt_[best.Branch] : -1;
}

}  // namespace kdx
