// connection_ends.cpp: the two pads that a connection joins, as routing sees them.
#include "boarddb/connection_ends.h"

#include <utility>

#include "boarddb/board.h"
#include "boarddb/connection.h"

namespace kdx {

// Routing works on a copy of both ends of a connection: positions, layers and pad sizes per layer,
// with index 0 for end A and 1 for end B. The Load functions fill this shared copy, which does not
// follow later changes of the pads.
ConnectionEnds connectionEnds;

namespace {

// As the pad lies on the board.
void CopySizes(ConnectionEnds& ends, int end, const Pad& pad) {
  // Only these two angles exchange the sizes: a pad of 60 by 20 turned by 90 is stored as 20 by
  // 60. Other angles keep them as they are.
  const bool isUpright = pad.Rotation == 90 || pad.Rotation == 270;
  for (int layer = TopLayer; layer <= BottomLayer; ++layer) {
    const bool top = layer == TopLayer, bottom = layer == BottomLayer;
    Length& x = ends.EndSizeX[end][layer] = top ? pad.TopSizeX : bottom ? pad.BottomSizeX : pad.MidSizeX;
    Length& y = ends.EndSizeY[end][layer] = top ? pad.TopSizeY : bottom ? pad.BottomSizeY : pad.MidSizeY;
    if (isUpright) std::swap(x, y);
  }
}

ConnectionEnds EndsAt(const Pad& a, const Pad& b) {
  ConnectionEnds ends{a.Net, a.X, a.Y, b.X, b.Y, a.Layer, b.Layer, {}, {}};
  CopySizes(ends, 0, a);
  CopySizes(ends, 1, b);
  return ends;
}

// The net stays, as one value serves both ends.
void Swap(ConnectionEnds& e) {
  std::swap(e.EndAX, e.EndBX);
  std::swap(e.EndAY, e.EndBY);
  std::swap(e.EndALayer, e.EndBLayer);
  std::swap(e.EndSizeX[0], e.EndSizeX[1]);
  std::swap(e.EndSizeY[0], e.EndSizeY[1]);
}

}  // namespace

std::optional<ConnectionEnds> GetConnectionEnds(const Connection* connection, bool ordered) {
  const Pad* a = GetConnectionPadA(connection);
  const Pad* b = GetConnectionPadB(connection);
  if (!a || !b) return {};
  ConnectionEnds e = EndsAt(*a, *b);
  // Only ends in one row or column are ordered, the smaller coordinate first: A at (500, 100) and
  // B at (200, 100) change places. Slanted pairs keep their order.
  if (ordered && ((e.EndAY == e.EndBY && e.EndBX < e.EndAX) || (e.EndAX == e.EndBX && e.EndBY < e.EndAY))) Swap(e);
  return e;
}

void LoadRouteEnds(const Pad& a, const Pad& b) { connectionEnds = EndsAt(a, b); }
void SwapRouteEnds() { Swap(connectionEnds); }

namespace {

bool Load(const std::optional<ConnectionEnds>& ends) {
  // When a pad is missing, the ends loaded before stay, so callers must heed the result.
  if (ends) connectionEnds = *ends;
  return ends.has_value();
}

}  // namespace

bool LoadConnectionEnds(const Connection* connection) { return Load(GetConnectionEnds(connection)); }
bool LoadConnectionEndsOrdered(const Connection* connection) { return Load(GetConnectionEnds(connection, true)); }

}  // namespace kdx
