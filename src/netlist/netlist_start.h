// netlist_start.h: makes the ECO log and the internal planes known to the board database.
#pragma once

namespace kdx {

void InitNetlist();  // once, at start-up

}  // namespace kdx
