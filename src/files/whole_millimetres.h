// whole_millimetres.h: metric boards as they were before a text file cut their lengths off.
#pragma once

namespace kdx {

// Gives the records of the current board back the whole micrometres of which text files keep 1/1000 mil: 6 mm came as
// 5.99999.
void RestoreWholeMillimetres();

}  // namespace kdx
