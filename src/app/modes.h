// modes.h: the program's modes: variables that make shared routines behave otherwise for a while.
#pragma once

namespace kdx {

// Every outermost command begins and ends like this, whatever an earlier one left behind. Code that sets a mode does so
// through its scope object, which puts it back on every way out.
void PutModesAtRest();

}  // namespace kdx
