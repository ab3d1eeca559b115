// drill_symbols.cpp: the eight figures, each also with a smaller copy inside, and the texts.
#include "output/drill_symbols.h"

#include <cmath>
#include <string>
#include <vector>

#include "boarddb/board.h"
#include "boarddb/settings.h"
#include "common/lengths.h"
#include "geometry/stroke_text.h"
#include "output/drill_legend.h"

namespace kdx {

namespace {

// Draws the mark of one hole as plain lines or a circle, handed to two callbacks of the caller.
// DrawDrillMark chooses by the output settings between the size as text, a letter and a figure;
// figures are closed outlines scaled from small corner lists. The index is a place in
// DrillSizeTable, counted from 1, so the sizes must have been counted before marks are drawn.
struct Corner {
  int x, y;  // in quarters of the figure: 2 is its edge
};

// Figures are numbered from 1, one more than their place in the list below.
constexpr int figureCount = 8, circleFigure = 2;

// The circle's empty list only holds its place, so that the figures after it keep their numbers.
const std::vector<Corner> figures[figureCount] = {
    {{-2, -2}, {-2, 2}, {2, 2}, {2, -2}},  // square
    {},                                    // circle
    {{0, -2}, {-2, 2}, {2, 2}},            // triangle
    {{0, -2}, {1, -1}, {2, -1}, {1, 0}, {2, 1}, {1, 1}, {0, 2}, {-1, 1}, {-2, 1}, {-1, 0}, {-2, -1}, {-1, -1}},
    {{-2, -2}, {-1, 0}, {-2, 2}, {0, 1}, {2, 2}, {1, 0}, {2, -2}, {0, -1}},  // star
    {{-1, -1},
     {-1, -2},
     {1, -2},
     {1, -1},
     {2, -1},
     {2, 1},
     {1, 1},
     {1, 2},
     {-1, 2},
     {-1, 1},
     {-2, 1},
     {-2, -1}},  // plus
    {{-2, -2},
     {-1, -2},
     {0, -1},
     {1, -2},
     {2, -2},
     {2, -1},
     {1, 0},
     {2, 1},
     {2, 2},
     {1, 2},
     {0, 1},
     {-1, 2},
     {-2, 2},
     {-2, 1},
     {-1, 0},
     {-2, -1}},                          // saltire
    {{-2, 0}, {0, 2}, {2, 0}, {0, -2}},  // diamond
};

// The radius of two quarters makes the circle as wide as the square.
void DrawFigure(Length x, Length y, int figure, Length quarter, DrillLine line, DrillCircle circle) {
  if (figure == circleFigure) return circle(x, y, 2 * quarter);
  const std::vector<Corner>& corners = figures[figure - 1];
  for (std::size_t i = 0; i < corners.size(); ++i) {
    // The remainder leads from the last corner back to the first, which closes the outline.
    const Corner from = corners[i], to = corners[(i + 1) % corners.size()];
    line(x + from.x * quarter, y + from.y * quarter, x + to.x * quarter, y + to.y * quarter);
  }
}

void DrawText(Length x, Length y, const std::string& text, bool mirrored, DrillLine line) {
  const Length height = GetOutputSettings().DrillDrawingSymbolSize;
  // Takes each character to be as wide as the text is high: four characters at height 100 start
  // 200 to the left of the hole, or to the right when mirrored.
  const Length half = ToLength(std::int64_t{height} * std::int64_t(text.size()) / 2);
  DrawStrokeText(text, ToLength(std::int64_t{x} + (mirrored ? half : -half)), y - height / 2, height,
                 StringStrokeWidth(height), 0, mirrored, 1,
                 [&](Length x1, Length y1, Length x2, Length y2, Length) { line(x1, y1, x2, y2); });
}

}  // namespace

void DrawDrillMark(Length x, Length y, int index, bool mirrored, DrillLine line, DrillCircle circle) {
  const OutputSettings& settings = GetOutputSettings();
  // An index without an entry draws nothing, and the size lookup below relies on this check.
  if (index < 1 || index > static_cast<int>(DrillSizeTable.size())) return;
  if (settings.SymbolKind == 1)
    return DrawText(x, y, WithoutUnit(FormatLengthIn(DrillSizeTable[index - 1].Size, IsDisplayImperial())), mirrored,
                    line);
  // Index 1 gives A and 26 gives Z, which is as many sizes as the table holds for this kind.
  if (settings.SymbolKind == 2)
    return DrawText(x, y, std::string(1, static_cast<char>('A' + index - 1)), mirrored, line);
  // Figures repeat after eight: index 11 is figure 3 again, the triangle, told apart by the
  // smaller copy inside.
  const int figure = (index - 1) % figureCount + 1;
  // The division drops the remainder: a size of 500,000 gives quarters of 10 mils, and 6 for the
  // inner copy, while anything below 50,000 shrinks the figure to a point.
  const int mils = settings.DrillDrawingSymbolSize / 50'000;
  DrawFigure(x, y, figure, mils * unitsPerMil, line, circle);
  if (index > figureCount) DrawFigure(x, y, figure, int(std::nearbyint(mils * 0.6)) * unitsPerMil, line, circle);
}

}  // namespace kdx
