// connection_ends.h: what routing needs to know of the two pads that a connection joins.
#pragma once

#include <array>
#include <optional>

#include "boarddb/records.h"

namespace kdx {

struct ConnectionEnds {
  Net* EndNet = nullptr;
  Length EndAX = 0, EndAY = 0, EndBX = 0, EndBY = 0;
  int EndALayer = 0, EndBLayer = 0;
  std::array<std::array<Length, BottomLayer + 1>, 2> EndSizeX{}, EndSizeY{};  // [end A or B][signal layer]
};

// Ordered, a horizontal connection runs left to right and a vertical one upwards. Nothing when a node or pad is
// missing.
std::optional<ConnectionEnds> GetConnectionEnds(const Connection* connection, bool ordered = false);

// The ends between which the router looks for a way. False, with nothing changed, when a node or pad is missing.
extern ConnectionEnds connectionEnds;
bool LoadConnectionEnds(const Connection* connection);
bool LoadConnectionEndsOrdered(const Connection* connection);

void LoadRouteEnds(const Pad& a, const Pad& b);  // of any two pads
void SwapRouteEnds();                            // of the loaded connection, with all that belongs to them

}  // namespace kdx
