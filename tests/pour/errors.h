// errors.h: what the check of the whole board finds on the current board.
#pragma once

#include "boarddb/walks.h"
#include "netlist/clearance_check.h"

namespace kdx {

inline int CountErrors() {
  RunClearanceCheck();
  int errors = 0;
  ForEachPrimitiveInError([&](PrimitiveHeader*) { ++errors; });
  return errors;
}

}  // namespace kdx
