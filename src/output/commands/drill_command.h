// drill_command.h: drill files of the current board.
#pragma once

namespace kdx {

void GenerateNcDrillFiles();  // command 218

}  // namespace kdx
