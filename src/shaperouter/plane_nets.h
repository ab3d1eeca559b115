// plane_nets.h: whose the parts of an internal plane are, as the outside router is told.
#pragma once

#include "boarddb/records.h"

namespace kdx {

// Outside all polygons: the only net that has this plane but no polygon there. Null when there is none, or several.
const Net* NetOfPlaneRest(int plane);

}  // namespace kdx
