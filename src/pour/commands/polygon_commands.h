// polygon_commands.h: the commands that place, pour, move and delete polygons.
#pragma once

namespace kdx {

void PlacePolygon();  // command 229

}  // namespace kdx
