// print_items.h: how each kind of record is printed.
#pragma once

#include "boarddb/records.h"

namespace kdx {

// Registers them for the layers of the output. Composite sheets draw each kind as the plotter settings say.
void SetPrintProcs(bool composite);

void PrintConnectionItem(Connection* connection);

}  // namespace kdx
