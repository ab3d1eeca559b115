// print_shapes.h: shapes of the board on the sheet being printed: at its scale, mirrored as the output is.
#pragma once

#include <array>

#include "boarddb/settings_blocks.h"
#include "geometry/types.h"
#include "platform/printing.h"

namespace kdx {

// Where the board lies on the sheet. Valid during a run.
struct PrintPage {
  PrintSurface* Surface = nullptr;
  double PrintXScale = 1, PrintYScale = 1;    // mils of the sheet to one of the board
  Length PrintOffsetX = 0, PrintOffsetY = 0;  // the point of the board that lies in the sheet's corner
  WorldBox PrintWindow;                       // what lies wholly outside is passed over
  LayerColours PrintColourTable{};            // by display layer
};
extern PrintPage printPage;

// Of all that follows. Layer -1 is the white of the paper.
void SetPrintColour(int layer);

bool PrintBoxVisible(Length x1, Length y1, Length x2, Length y2);
bool PrintSegmentVisible(Length x1, Length y1, Length x2, Length y2, Length width);
inline bool PrintCircleOutside(Length x, Length y, Length radiusX, Length radiusY) {
  return !PrintBoxVisible(x - radiusX, y - radiusY, x + radiusX, y + radiusY);
}

void PrintThickLine(Length x1, Length y1, Length x2, Length y2, Length width);
inline void PrintThinLine(Length x1, Length y1, Length x2, Length y2) { PrintThickLine(x1, y1, x2, y2, 0); }
void PrintTrackOutline(Length x1, Length y1, Length x2, Length y2, Length width);

// Angles in degrees, counter-clockwise; equal ones are a full circle.
void PrintThickArc(Length x, Length y, Real startAngle, Real endAngle, Length radius, Length width);
void PrintArcOutline(Length x, Length y, Real startAngle, Real endAngle, Length radius, Length width);

// Filled, or an outline of 1 mil.
void PrintFillRect(Length x1, Length y1, Length x2, Length y2, bool filled);
void PrintQuad(const std::array<WorldPoint, 4>& corners, bool filled);
void PrintOctagon(Length x, Length y, Length halfX, Length halfY, Real rotation, bool filled);
void PrintRound(Length x, Length y, Length halfX, Length halfY, bool filled);  // a circle or an oblong

}  // namespace kdx
