// board_specification.cpp: size, density, layers, vias and holes of the board.
#include <cmath>
#include <map>

#include "boarddb/board.h"
#include "boarddb/extents.h"
#include "boarddb/pad.h"
#include "boarddb/settings.h"
#include "boarddb/statistics.h"
#include "boarddb/via.h"
#include "boarddb/view_lengths.h"
#include "boarddb/walks.h"
#include "common/lengths.h"
#include "common/strings.h"
#include "common/text_lookups.h"
#include "common/units.h"
#include "output/reports.h"

namespace kdx {

namespace {

// Writes the body of the board specification: a summary, then tables of layers, drill pairs and
// hole sizes, in the order WriteSpecificationBody calls them. The parts take their counts from the
// board themselves and share nothing but the report, so none depends on the result of another. The
// three tables gather rows while adding up totals, and close with WriteWithTotals. Imperial or
// metric output follows the display setting.
std::string Number(std::int64_t value) { return LongToStr(value); }

std::string RouteDirectionText(int layer) {
  if (!IsSignalLayer(layer)) return "-";
  static const char* const texts[] = {"Not used", "Horizontal", "Vertical", "Single"};
  // The stored direction is the index itself, so the texts must keep the order of the values 0 to
  // 3.
  return texts[GetRouterSettings().LayerDirection[layer]];
}

// In inches, or in millimetres on a grid.
double DensityDimension(std::int64_t mils) {
  // Metric sides are rounded to the nearest 0.025 mm: 101 mils are 2.5654 mm, or 102.616 steps,
  // which become 103 steps and 2.575 mm.
  return IsDisplayImperial() ? mils * 0.001 : std::nearbyint(mils * 0.0254 / 0.025) * 0.025;
}

void WriteSummary(ReportFile& report) {
  const WorldBox board = MeasureBoard();
  const std::int64_t width = UnitsToWholeMils(board.X2) - UnitsToWholeMils(board.X1);
  const std::int64_t height = UnitsToWholeMils(board.Y2) - UnitsToWholeMils(board.Y1);
  const bool imperial = IsDisplayImperial();
  const auto entry = [&](const std::string& label, const std::string& value) {
    const int column = ColumnTitle("Equivalent 14 pin components ", 30);
    report.Line(report.IsCommaSeparated() ? ReportFile::Quoted({label, value}) : PadRightTo(label, column) + value);
  };
  const auto side = [](std::int64_t mils) {
    // The factor turns mils into inches and millimetres into metres, as the labels "sq in" and "sq
    // m" need: 2500 mils print as 2.5 or as 0.0635.
    return FormatViewRealLengthNoUnit(MilsToUnits(static_cast<double>(mils)) * 0.001);
  };
  entry("Size of board ", side(width) + " x " + side(height) + (imperial ? " sq in" : " sq m"));
  int pads = 0;
  for (int layer : {int(MultiLayer), int(BottomLayer), int(TopLayer)}) pads += CountPadsOnLayer(layer, false);
  // Area per pad times 14. A board of 2 by 3 inches with 84 pads gives 6 * 14 / 84 = 1 square inch
  // for a 14 pin component. Without pads the result is 0, which avoids a division by zero.
  const double density = pads ? DensityDimension(width) * DensityDimension(height) * 14 / pads : 0;
  entry("Equivalent 14 pin components ", RealToStr(density) + (imperial ? " sq in" : " sq mm") + "/14 pin component");
  entry("Components on board ", Number(CountComponents()));
  report.Line();
}

void WriteLayers(ReportFile& report) {
  constexpr std::size_t kinds = 5;
  ReportTable table(
      report,
      {{"Layer", 20, false}, {"Route", 10}, {"Pads", 8}, {"Tracks", 8}, {"Fills", 8}, {"Arcs", 8}, {"Text", 8}});
  std::array<int, kinds> totals{};
  for (int layer = 1; layer <= layerCount; ++layer) {
    std::array<int, kinds> counts{};
    for (bool ofBoard : {true, false}) {
      // The index of a kind is also its column, so this order must stay that of the titles from
      // "Pads" to "Text". Both values of ofBoard are added into the same count.
      counts[0] += CountPadsOnLayer(layer, ofBoard);
      counts[1] += CountTracksOnLayer(layer, ofBoard);
      counts[2] += CountFillsOnLayer(layer, ofBoard);
      counts[3] += CountArcsOnLayer(layer, ofBoard);
      counts[4] += CountStringsOnLayer(layer, ofBoard);
    }
    // A layer with nothing on it gets no row, and the totals lose nothing by it.
    if (counts == std::array<int, kinds>{}) continue;
    const std::string route = RouteDirectionText(layer);
    std::vector<std::string> cells = {GetLayerName(layer),
                                      IsSignalLayer(layer) || report.IsCommaSeparated() ? route : PadRightTo(route, 4)};
    for (std::size_t i = 0; i < kinds; ++i) {
      cells.push_back(Number(counts[i]));
      totals[i] += counts[i];
    }
    table.Row(cells);
  }
  // Totals start at the second column: seven columns take six cells here, and the empty one falls
  // under "Route".
  std::vector<std::string> cells = {""};
  for (int total : totals) cells.push_back(Number(total));
  table.WriteWithTotals(cells);
  report.Line();
  report.Line();
}

void WriteDrillPairs(ReportFile& report) {
  ReportTable table(report, {{"Layer Pair", 30, false}, {"Vias", 8}});
  int total = 0;
  for (int pair = 0; pair <= 8; ++pair) {
    const int vias = CountViasOfDrillPair(pair, true) + CountViasOfDrillPair(pair, false);
    // Pairs without vias are left out, so an unused pair doesn't show as a row of zero.
    if (!vias) continue;
    table.Row({GetLayerName(DrillPairFirstLayer(pair)) + " - " + GetLayerName(DrillPairLastLayer(pair)), Number(vias)});
    total += vias;
  }
  table.WriteWithTotals({Number(total)});
  report.Line();
  report.Line();
}

void WriteHoleSizes(ReportFile& report) {
  struct Count {
    int Pads = 0, Vias = 0;
  };
  // Sizes are compared in file steps, so lengths that differ by less than a step can fall into one
  // row. That row shows the length that was met first, because the map keeps its first key. The
  // rows come out from the smallest size to the largest.
  const auto isSmaller = [](Length a, Length b) { return InFileSteps(a) < InFileSteps(b); };
  std::map<Length, Count, decltype(isSmaller)> sizes(isSmaller);
  const auto pad = [&](Pad* p) {
    // Proxy pads are passed over before the map is touched, since indexing it would already create
    // a row for their size.
    if (!IsProxyPad(p)) ++sizes[p->HoleSize].Pads;
  };
  const auto via = [&](Via* v) { ++sizes[v->HoleSize].Vias; };
  ForEachPad(pad);
  // Owned pads and vias are walked separately from the others; leaving out either walk would make
  // the counts too low.
  ForEachOwnedPad(pad);
  ForEachVia(via);
  ForEachOwnedVia(via);
  ReportTable table(report, {{"Hole Size", 22, false}, {"Pads", 8}, {"Vias", 8}});
  Count total;
  for (const auto& [size, count] : sizes) {
    // The size is given in the display unit first and in the other one in brackets.
    const bool inMil = IsDisplayImperial();
    table.Row({FormatLengthIn(size, inMil) + " (" + FormatLengthIn(size, !inMil) + ")", Number(count.Pads),
               Number(count.Vias)});
    total.Pads += count.Pads;
    total.Vias += count.Vias;
  }
  table.WriteWithTotals({Number(total.Pads), Number(total.Vias)});
}

}  // namespace

void WriteSpecificationBody(ReportFile& report) {
  report.Line();
  WriteSummary(report);
  WriteLayers(report);
  WriteDrillPairs(report);
  WriteHoleSizes(report);
}

}  // namespace kdx
