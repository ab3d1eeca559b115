// optimize_commands.h: the commands that join the pads of nets anew, by the topology of each net.
#pragma once

namespace kdx {

void OptimizeNetCommand();
void OptimizeComponentNetsCommand();
void OptimizeAllNetsCommand();  // those with shown connections

}  // namespace kdx
