// connection_order.h: in which order the router takes the connections.
#pragma once

#include "boarddb/records.h"

namespace kdx {

// Rates the parked connections by how crowded it is around them and sorts their list: by the priority of the net, then
// the most crowded ones first. Notes density and order key in each.
void RateConnectionsByDensity();

}  // namespace kdx
