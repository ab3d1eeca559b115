// drill_legend.cpp: counts hole sizes and lays out their table.
#include "output/drill_legend.h"

#include <algorithm>
#include <cmath>

#include "boarddb/extents.h"
#include "boarddb/settings.h"
#include "common/lengths.h"
#include "common/strings.h"
#include "output/output_layers.h"
#include "output/plot_lists.h"

namespace kdx {

// Holes are tallied by size in one shared table, and a size's place there, counted from 1, picks
// its symbol. CountDrillSize builds the table hole by hole; DrawDrillLegends then turns it into
// rows of count, symbol and size, sent through the output procedures. Counting must therefore be
// finished before drawing. Entries must keep their places once counted, so the drawing sorts a
// list of places and not the table.
std::vector<DrillSizeEntry> DrillSizeTable;

namespace {

// Cast to unsigned, this becomes the largest value, which puts the collecting entry last in the
// sorted legend.
constexpr Length overflowSize = -1;

// One place for each symbol there is: 26 letters, or eight figures in two forms, which makes 16.
std::size_t Capacity() {
  const int kind = GetOutputSettings().SymbolKind;
  return kind == 1 ? 256 : kind == 2 ? 26 : 16;
}

// Places on a legend: lengths are multiples of 1/64 of its text height.
struct Legend {
  Length x, height, lineWidth;
  bool mirrored;

  // Mirrored, offsets run back from 1900: at height 64, an offset of 200 lands at x + 1700 instead
  // of x + 200.
  Length X(int along) const {
    const auto scaled = [&](double n) { return std::int64_t(std::nearbyint(n * height / 64)); };
    return ToLength(mirrored ? x + scaled(1900) - scaled(along) : x + scaled(along));
  }

  void Write(int along, std::int64_t y, const std::string& text) const {
    TextString string;
    string.Layer = DrillDrawingLayer;
    string.X = X(along);
    string.Y = ToLength(y);
    string.Height = height;
    string.LineWidth = lineWidth;
    string.Font = 2;
    string.Mirrored = mirrored;
    string.Text = text;
    ComputeStringBox(string);
    OutputString(&string);
  }
};

}  // namespace

void ClearDrillSizeTable() { DrillSizeTable.clear(); }

// Sizes are compared in file steps, so two that are equal there share an entry, which keeps the
// size that came first.
int CountDrillSize(Length size) {
  const auto found = std::find_if(DrillSizeTable.begin(), DrillSizeTable.end(), [&](const DrillSizeEntry& entry) {
    return InFileSteps(entry.Size) == InFileSteps(size);
  });
  if (found != DrillSizeTable.end()) {
    ++found->Count;
    return static_cast<int>(found - DrillSizeTable.begin()) + 1;
  }
  // In a full table the last entry gives up its own size: with 16 places, the 17th size turns
  // entry 16 into the collecting one, with the old count plus one. Holes already counted there
  // keep index 16 and so share its symbol.
  if (DrillSizeTable.size() < Capacity())
    DrillSizeTable.push_back({size, 1});
  else
    DrillSizeTable.back() = {overflowSize, DrillSizeTable.back().Count + 1};
  return static_cast<int>(DrillSizeTable.size());
}

void DrawDrillLegend(Length x, Length y, Length height, Length lineWidth, bool mirrored) {
  const Legend legend{x, height, lineWidth, mirrored};
  std::vector<int> rows;  // by size, what collects the rest at the end
  for (int i = 0; i < static_cast<int>(DrillSizeTable.size()); ++i) rows.push_back(i);
  std::stable_sort(rows.begin(), rows.end(), [](int a, int b) {
    return static_cast<std::uint32_t>(DrillSizeTable[a].Size) < static_cast<std::uint32_t>(DrillSizeTable[b].Size);
  });
  std::int64_t row = y, total = 0;
  for (const int place : rows) {
    const DrillSizeEntry& entry = DrillSizeTable[place];
    row += 2 * std::int64_t{height};
    total += entry.Count;
    legend.Write(200, row, LongToStr(entry.Count));
    // The index comes from the place before sorting, so the row shows the same symbol as the
    // holes.
    if (GetOutputProcs().DrillSymbolProc)
      GetOutputProcs().DrillSymbolProc(legend.X(0), ToLength(row + height / 2), place + 1);
    if (entry.Size == overflowSize) {
      legend.Write(700, row, "Multiple");
    } else {
      legend.Write(700, row, FormatLengthIn(entry.Size, true));
      legend.Write(1400, row, FormatLengthIn(entry.Size, false));
    }
  }
  // The total is known only after the loop, yet goes on the line at y, which the rows left free by
  // stepping two heights first.
  legend.Write(200, y, LongToStr(total));
  legend.Write(700, y, "Total");
}

void DrawDrillLegends() {
  for (const TextString* string : PlotLists[DrillDrawingLayer].Strings)
    if (UpperCase(TrimBlanks(string->Text)) == ".LEGEND")
      DrawDrillLegend(string->X, string->Y, string->Height, string->LineWidth, string->Mirrored);
}

}  // namespace kdx
