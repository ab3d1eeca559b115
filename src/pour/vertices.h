// vertices.h: changes of a polygon's outline, corner by corner. The last vertex always equals the first one.
#pragma once

#include "boarddb/records.h"

namespace kdx {

// In an outline drawn or changed here, the closing one included.
inline constexpr int mostVertices = maxVertices - 1;

int NearestVertex(const Polygon& polygon, Length x, Length y);  // 0..LastVertex - 1
int NearestEdge(const Polygon& polygon, Length x, Length y);    // edge i ends at vertex i, 1..LastVertex

// An edge with an arc keeps it, turned and scaled with its chord.
void MoveVertex(Polygon& polygon, int vertex, WorldPoint to);

// These answer false, and change nothing, where the outline has no room, or would have no area.
bool InsertVertex(Polygon& polygon, int edge, WorldPoint point);  // its number is then that of the edge
bool DeleteVertex(Polygon& polygon, int vertex);
bool RoundCorner(Polygon& polygon, int vertex);  // with an arc that touches both edges

void StraightenEdge(Polygon& polygon, int edge);

}  // namespace kdx
