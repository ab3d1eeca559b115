// cross_reference.h: which pattern a part type has when a netlist names none that a library holds.
#pragma once

#include <string>

namespace kdx {

void LoadCrossReference();                     // reads KDX.XRF where it is found; without it the table is empty
bool LookupCrossReference(std::string& name);  // a part type becomes its pattern; false when it is not known
void FreeCrossReference();

}  // namespace kdx
