// plot_shapes.h: the distinct shapes that films flash or draw, and which aperture serves each.
#pragma once

#include <cstdint>
#include <optional>
#include <vector>

#include "boarddb/records.h"
#include "output/aperture_table.h"

namespace kdx {

// What an aperture is looked up by.
struct ShapeKey {
  bool Draw = false;  // a stroke width; else flashed
  int Shape = RoundShape;
  Length SizeX = 0, SizeY = 0;
  Length ReliefWidth = 0, ReliefGap = 0;
  int ReliefEntries = 0;

  bool operator==(const ShapeKey&) const = default;
};

enum MatchState : std::uint8_t {
  NotMatched = 0,
  OwnAperture = 1,
  StrokeAlongY = 2,
  StrokeAlongX = 3,
  FilledRectangle = 4,
  FilledRound = 5,
  FilledOctagon = 6,
  NoAperture = 10,
};

struct PlotShape : ShapeKey {
  Length MinSize = 0;
  kdx::MatchState MatchState = NotMatched;
  int DCode = -1;
  int SecondDCode = -1;  // a round one that fills the inside
};

extern std::vector<PlotShape> ShapeList;

// --- The shapes of records, for the list and for the films alike. Nothing where nothing is drawn.

ShapeKey RoundStroke(Length width);
std::optional<ShapeKey> GetFillShape(const Fill* fill);
std::optional<ShapeKey> GetPadPlotShape(const Pad* pad, int layer);
std::optional<ShapeKey> GetViaPlotShape(const Via* via, int layer);
Length GetStringPenWidth(const TextString* string);
extern Length ThinnestStringStroke;  // no text is drawn with a thinner one

void ShowShapeOnStatusLine(const ShapeKey& key);  // the one that the run is at

// --- The list

// All shapes of the board, whatever the films. `forCreation`: fills count with the square that draws them.
void CollectPlotShapes(bool forCreation);
int FindPlotShape(const ShapeKey& key);  // -1 when there is none; prefers the wanted kind to the other one

// --- Matching

void MatchShapesToApertures();

struct DrillApertures {
  int GuideDCode = 0, DrawingDCode = 0;
  bool GuideHasHole = false;
};
extern DrillApertures drillApertures;  // 0 where there is none, or no hole

// Writes what found no aperture into a file beside the board, and tells it. False when all did.
bool WriteMatchReport();

// A new table for what is on the board.
void CreateApertureListFromShapes();

}  // namespace kdx
