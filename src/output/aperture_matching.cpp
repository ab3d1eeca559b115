// aperture_matching.cpp: finds an aperture for each shape, or makes one.
#include <algorithm>

#include "boarddb/board.h"
#include "boarddb/settings.h"
#include "boarddb/statistics.h"
#include "common/dates.h"
#include "common/file_names.h"
#include "common/lengths.h"
#include "common/messages.h"
#include "common/progress.h"
#include "common/strings.h"
#include "common/text_lookups.h"
#include "output/plot_shapes.h"
#include "platform/text_file.h"

namespace kdx {

// Gives plot shapes the D-codes that will put them on the film, or makes a new aperture table out
// of the shapes. MatchShapesToApertures tries one way after another on a shape and leaves the
// outcome in the shape itself; the drill apertures come last, into drillApertures.
// WriteMatchReport reads both, so it has to run after the matching. CreateApertureListFromShapes
// replaces the table, so D-codes matched before it no longer hold.
DrillApertures drillApertures;

namespace {

constexpr Length smallestFillAperture = 4 * unitsPerMil;

ApertureEntry AsAperture(const ShapeKey& key) {
  ApertureEntry entry;
  entry.Shape = static_cast<std::int16_t>(key.Shape);
  entry.SizeX = key.SizeX;
  entry.SizeY = key.SizeY;
  entry.ReliefWidth = key.ReliefWidth;
  entry.ReliefGap = key.ReliefGap;
  entry.ReliefEntries = static_cast<std::int16_t>(key.ReliefEntries);
  return entry;
}

// Null leaves the shape untouched and gives false, so attempts can be chained with || and the
// first hit stands.
bool Match(PlotShape& shape, MatchState state, const ApertureEntry* aperture) {
  if (!aperture) return false;
  shape.MatchState = state;
  shape.DCode = aperture->DCode;
  return true;
}

const ApertureEntry* Largest(int shape, Length smallest, Length largest) {
  return FindLargestApertureInRange(shape, smallest, largest, DrawOnly);
}

// A round aperture for the inside, when it saves strokes.
void AddInnerAperture(PlotShape& shape, Length smallest) {
  const ApertureEntry* round = Largest(RoundShape, smallest, shape.MinSize - 10 * unitsPerMil);
  if (round) shape.SecondDCode = round->DCode;
}

bool FillRelief(PlotShape& shape, ApertureTolerance tolerance) {
  ApertureEntry stroke;
  stroke.Shape = RoundShape;
  // A stroke as wide as the gap is tried first. For a gap of 10 mils, the fallback is the largest
  // round aperture from 4 to 8 mils.
  stroke.SizeX = stroke.SizeY = shape.ReliefGap;
  return Match(shape, FilledRound, FindNearestAperture(stroke, DrawOnly, tolerance)) ||
         Match(shape, FilledRound, Largest(RoundShape, smallestFillAperture, shape.ReliefGap - 2 * unitsPerMil));
}

bool FillRound(PlotShape& shape) {
  // For a size of 60 mils `half` is 32, and the tries are 16 to 32 mils, 4 to 32 and 4 to 58. At
  // 200 mils the cap of 80 sets in: 51 to 80, 4 to 80 and 4 to 198. Under 4 mils the first and
  // third range are empty, and the second shrinks to `half` itself.
  const Length half = shape.MinSize / 2 + 2 * unitsPerMil, largest = std::min<Length>(80 * unitsPerMil, half);
  return Match(shape, FilledRound, Largest(RoundShape, std::max(smallestFillAperture, half / 2), largest)) ||
         Match(shape, FilledRound, Largest(RoundShape, std::min(smallestFillAperture, half), largest)) ||
         Match(shape, FilledRound, Largest(RoundShape, smallestFillAperture, shape.MinSize - 2 * unitsPerMil));
}

bool FillRectangle(PlotShape& shape) {
  const Length size = shape.MinSize;
  // At 100 mils, squares from 27 to 100 are tried first and need no second aperture. If just a 10
  // mil square turns up after that, a round one of more than 20 and up to 90 mils is sought for
  // the inside.
  if (Match(shape, FilledRectangle, Largest(RectangularShape, size / 4 + 2 * unitsPerMil, size))) return true;
  const ApertureEntry* aperture = Largest(RectangularShape, smallestFillAperture, size);
  if (!Match(shape, FilledRectangle, aperture)) return false;
  // Doubled in 64 bits, so that a large size can't overflow before ToLength gets it.
  AddInnerAperture(shape, std::max(smallestFillAperture, ToLength(2 * std::int64_t{aperture->SizeX} + 1)));
  return true;
}

bool FillOctagon(PlotShape& shape) {
  // At 80 mils the first tries are round 4 to 20, octagonal 42 to 80 and square 32 to 40. Under 16
  // mils the range of the squares is empty, because three eighths plus 2 mils is more than half.
  const Length size = shape.MinSize, half = ToLength(size * 0.5), eighths = ToLength(size * 0.375) + 2 * unitsPerMil;
  // Most programs take the strokes of an octagonal aperture for round ones, as wide as its corners.
  if (Match(shape, FilledOctagon, Largest(RoundShape, smallestFillAperture, size / 4)) ||
      Match(shape, FilledOctagon, Largest(OctagonalShape, std::min(size, size / 2 + 2 * unitsPerMil), size)) ||
      Match(shape, FilledOctagon, Largest(RectangularShape, eighths, half)))
    return true;
  const ApertureEntry* aperture = Largest(RectangularShape, smallestFillAperture, half);
  if (!aperture) aperture = Largest(OctagonalShape, smallestFillAperture, half);
  if (!Match(shape, FilledOctagon, aperture)) return false;
  AddInnerAperture(shape, std::max<Length>(ToLength(2 * std::int64_t{aperture->SizeX}), 10 * unitsPerMil));
  return true;
}

bool FillWithStrokes(PlotShape& shape, ApertureTolerance tolerance) {
  switch (shape.Shape) {
    case ReliefShape: return FillRelief(shape, tolerance);
    case RectangularShape: return FillRectangle(shape);
    case OctagonalShape: return FillOctagon(shape);
    default: return FillRound(shape);
  }
}

void MatchShape(PlotShape& shape, ApertureTolerance tolerance) {
  shape.DCode = shape.SecondDCode = -1;
  const int use = shape.Draw ? DrawOnly : FlashOnly;
  const auto along = [&](auto find) -> const ApertureEntry* {
    // A 20 by 60 mil shape can be a single stroke along Y with a 20 mil aperture. Even a flashed
    // shape needs an aperture that may draw here, whatever `use` says.
    const bool canStroke = shape.Shape == RoundShape || shape.Shape == RectangularShape;
    return canStroke ? find(shape.SizeX, shape.SizeY, shape.Shape, DrawOnly, tolerance) : nullptr;
  };
  const ApertureEntry* const own = FindNearestAperture(AsAperture(shape), use, tolerance);
  const ApertureEntry *const alongY = along(FindNearestAlongX), *const alongX = along(FindNearestAlongY);
  // One with a hole leaves the middle open, which strokes of others don't.
  const auto whole = [](const ApertureEntry* found) { return found && !found->HoleSize ? found : nullptr; };
  // FindBest ranks apertures with holes last, so a hole in `own` means that no closed one fits.
  // Filling with several strokes therefore comes between the closed apertures and those with
  // holes. Evaluation stops at the first hit, whose state and D-code stay in the shape.
  if (Match(shape, OwnAperture, whole(own)) || Match(shape, StrokeAlongY, whole(alongY)) ||
      Match(shape, StrokeAlongX, whole(alongX)) || FillWithStrokes(shape, tolerance) ||
      Match(shape, OwnAperture, own) || Match(shape, StrokeAlongY, alongY) || Match(shape, StrokeAlongX, alongX))
    return;
  shape.MatchState = NoAperture;
}

void ChooseDrillApertures() {
  drillApertures = {};
  if (!boardStatistics.Holes) return;
  const int withHole = SmallestApertureWithHole();
  drillApertures.DrawingDCode = SmallestRoundApertureDCode(DrawOnly);
  drillApertures.GuideHasHole = withHole > 0;
  // Without a holed aperture the guide shares the one of the drawing. If that is missing too, both
  // are 0 and WriteMatchReport counts two failures.
  drillApertures.GuideDCode = withHole > 0 ? withHole : drillApertures.DrawingDCode;
}

}  // namespace

void MatchShapesToApertures() {
  const PhotoplotSettings& settings = GetPhotoplotSettings();
  const ProgressPhase phase(GetMessageText(214), static_cast<int>(ShapeList.size()));
  for (PlotShape& shape : ShapeList) {
    // The remaining shapes keep their earlier values and drillApertures isn't renewed, so the
    // results of an aborted run are incomplete.
    if (OperationAborted) return;
    ShowShapeOnStatusLine(shape);
    MatchShape(shape, {settings.TolerancePlus, settings.ToleranceMinus});
    StepProgress();
  }
  ChooseDrillApertures();
}

// True means that something has no aperture, not that the report was written; it is also returned
// when closing the file fails.
bool WriteMatchReport() {
  const auto failed = [](const PlotShape& shape) { return shape.MatchState == NoAperture; };
  const bool noGuide = boardStatistics.Holes && !drillApertures.GuideDCode;
  const bool noDrawing = boardStatistics.Holes && !drillApertures.DrawingDCode;
  const auto count = std::count_if(ShapeList.begin(), ShapeList.end(), failed) + noGuide + noDrawing;
  if (!count) return false;

  const std::string name = ChangeFileExtension(GetBoardFileName(), "MAT");
  const auto length = [](Length value) { return FormatLengthIn(value, IsDisplayImperial()); };
  TextFile file(TextEncoding::Utf8);
  file.Create(name);
  file.WriteLine(LoadResourceText(148) + GetBoardFileName());
  file.WriteLine(LoadResourceText(149));
  file.WriteLine("Date : " + CurrentDateText() + "   Time : " + CurrentTimeText());
  file.WriteLine();
  for (const PlotShape& shape : ShapeList)
    if (failed(shape))
      file.WriteLine(LoadResourceText(150) + GetApertureShapeName(shape.Shape) + " " + length(shape.SizeX) + " x " +
                     length(shape.SizeY));
  if (noGuide) file.WriteLine("Failed to find aperture for Drill Guide creation");
  if (noDrawing) file.WriteLine("Failed to find aperture for Drill Drawing creation");
  file.WriteLine();
  file.WriteLine(LoadResourceText(151) + LongToStr(count));
  if (CloseWrittenFile(file))
    ShowStopMessage(LoadResourceText(152) + name +
                    "\rNo film was written. A new aperture table from the board has them all");
  return true;
}

void CreateApertureListFromShapes() {
  ClearApertureFullMessage();
  ThinnestStringStroke = 0;
  CollectPlotShapes(true);
  ClearApertureTable();
  const PhotoplotSettings& settings = GetPhotoplotSettings();
  for (const PlotShape& shape : ShapeList) {
    // A relief that is too large for an aperture is drawn in strokes as wide as its gap.
    ShapeKey key = shape;
    // This has to happen before AddApertureIfNew, which would shrink the relief and still store it
    // as a relief.
    if (shape.Shape == ReliefShape && shape.SizeX > settings.LargestAperture) key = RoundStroke(shape.ReliefGap);
    ApertureEntry entry = AsAperture(key);
    // The number follows the size of the table, so a shape that adds nothing leaves no gap: after
    // three entries the next is D13.
    entry.DCode = static_cast<std::int16_t>(10 + ApertureTable.size());
    AddApertureIfNew(entry, settings.FlashPadShapes && !key.Draw);
  }
  SortApertureTable();
  ClearApertureFullMessage();
}

}  // namespace kdx
