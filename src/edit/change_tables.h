// change_tables.h: changes entries of the program's tables in their dialogs, and what the user wants changed with them.
#pragma once

#include "files/pad_types.h"
#include "output/aperture_table.h"

namespace kdx {

void ChangePadTypeRecord(PadType& type);             // one of PadTypeTable
void ChangeApertureRecord(ApertureEntry& aperture);  // one of ApertureTable

}  // namespace kdx
