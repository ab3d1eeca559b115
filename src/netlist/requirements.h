// requirements.h: what a command needs of the board, told to the user when it is missing.
#pragma once

#include "boarddb/board.h"
#include "common/messages.h"

namespace kdx {

inline bool RequireNetsLoaded() {
  if (BoardHasNets()) return true;
  ShowNoNetsMessage();
  return false;
}

}  // namespace kdx
