// connection_ends.cpp: the two pads that a connection joins, as routing sees them.
#include "boarddb/connection_ends.h"

#include <utility>

#include "boarddb/board.h"
#include "boarddb/connection.h"
#include "boarddb/settings.h"

namespace kdx {

ConnectionEnds connectionEnds;

namespace {

// As the pad lies on the board.
void CopySizes(int end, const Pad& pad) {
  const bool isUpright = pad.Rotation == 90 || pad.Rotation == 270;
  for (int layer = TopLayer; layer <= BottomLayer; ++layer) {
    const bool top = layer == TopLayer, bottom = layer == BottomLayer;
    Length& x = connectionEnds.EndSizeX[end][layer] = top ? pad.TopSizeX : bottom ? pad.BottomSizeX : pad.MidSizeX;
    Length& y = connectionEnds.EndSizeY[end][layer] = top ? pad.TopSizeY : bottom ? pad.BottomSizeY : pad.MidSizeY;
    if (isUpright) std::swap(x, y);
  }
}

}  // namespace

void LoadRouteEnds(const Pad& a, const Pad& b) {
  connectionEnds = {a.Net, a.X, a.Y, b.X, b.Y, a.Layer, b.Layer, {}, {}};
  CopySizes(0, a);
  CopySizes(1, b);
}

void SwapRouteEnds() {
  ConnectionEnds& e = connectionEnds;
  std::swap(e.EndAX, e.EndBX);
  std::swap(e.EndAY, e.EndBY);
  std::swap(e.EndALayer, e.EndBLayer);
  std::swap(e.EndSizeX[0], e.EndSizeX[1]);
  std::swap(e.EndSizeY[0], e.EndSizeY[1]);
}

bool LoadConnectionEndsWith(const Connection* connection, bool ordered, bool snapped) {
  const Pad* a = GetConnectionPadA(connection);
  const Pad* b = GetConnectionPadB(connection);
  if (!a || !b) return false;
  LoadRouteEnds(*a, *b);
  ConnectionEnds& e = connectionEnds;
  if (ordered && ((e.EndAY == e.EndBY && e.EndBX < e.EndAX) || (e.EndAX == e.EndBX && e.EndBY < e.EndAY)))
    SwapRouteEnds();
  if (snapped) {
    const double grid = GetSettingsBlocks().Router.RouteGrid;
    e.EndAX = NearestOnGrid(e.EndAX, GetOriginX(), grid);
    e.EndAY = NearestOnGrid(e.EndAY, GetOriginY(), grid);
    e.EndBX = NearestOnGrid(e.EndBX, GetOriginX(), grid);
    e.EndBY = NearestOnGrid(e.EndBY, GetOriginY(), grid);
  }
  return true;
}

bool LoadConnectionEnds(const Connection* connection) { return LoadConnectionEndsWith(connection, false, false); }
bool LoadConnectionEndsOrdered(const Connection* connection) { return LoadConnectionEndsWith(connection, true, false); }
bool LoadConnectionEndsSnapped(const Connection* connection) { return LoadConnectionEndsWith(connection, true, true); }

}  // namespace kdx
