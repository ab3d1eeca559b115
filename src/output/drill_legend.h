// drill_legend.h: the hole sizes of a drill drawing, and the table that lists them on it.
#pragma once

#include <vector>

#include "common/length.h"

namespace kdx {

struct DrillSizeEntry {
  Length Size;  // -1 for the last one when it collects all further sizes
  int Count;
};
extern std::vector<DrillSizeEntry> DrillSizeTable;  // the symbol of a size is that of its place, from 1

// Also sets how many sizes can have a symbol of their own, by the kind of symbols.
void ClearDrillSizeTable();
// The place of the size, which is new or counts one more hole.
int CountDrillSize(Length size);

// Draws the table at every string .LEGEND of the drill-drawing layer, from the counts. Through the registered
// procedures of the output, as any other text; symbols through DrillSymbolProc.
void DrawDrillLegends();
void DrawDrillLegend(Length x, Length y, Length height, Length lineWidth, bool mirrored);

}  // namespace kdx
