// regrouping.h: what still finds no way is routed together with what lies around it, in one order after another.
#pragma once

namespace kdx {

// The work is bounded, the same on every machine: boards on which searches are short get most out of it.
void RegroupOpenConnections(bool isGridFine);

}  // namespace kdx
