// net_joining.h: nets that become one.
#pragma once

#include <string>
#include <vector>

#include "boarddb/records.h"

namespace kdx {

// All that the one has goes to the other; the one stays on the board, empty. Recorded; the connections of the other are
// to be ordered afterwards.
void JoinNets(Net* from, Net* to);

// Nets of one name become the eldest of them. Recorded. Answers their names.
std::vector<std::string> JoinNetsOfOneName();

// The same for a board that was opened: earlier versions made two nets of one name. The user is told; the history does
// not know of it.
void JoinNetsLeftApart();

}  // namespace kdx
