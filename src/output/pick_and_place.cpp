// pick_and_place.cpp: places of components for assembly machines.
#include <algorithm>
#include <cmath>

#include "boarddb/board.h"
#include "boarddb/component.h"
#include "boarddb/lists.h"
#include "boarddb/lookups.h"
#include "boarddb/view_lengths.h"
#include "common/progress.h"
#include "common/strings.h"
#include "geometry/angles.h"
#include "netlist/nearest_points.h"
#include "output/plot_order.h"
#include "output/reports.h"

namespace kdx {

namespace {

// The middle of the pads of a component.
WorldPoint ComponentPadCentre(const Component* component) {
  // The limits start the wrong way round, so that the first pad sets all four. The result is the
  // middle of the extent and not an average: pads at 0, 10 and 100 give 50. In 64 bits the sums
  // cannot overflow.
  std::int64_t minX = maxCoordinate, minY = maxCoordinate, maxX = -maxCoordinate, maxY = -maxCoordinate;
  for (const Pad* pad = component->Pads; pad; pad = NextPad(pad)) {
    minX = std::min<std::int64_t>(minX, pad->X);
    minY = std::min<std::int64_t>(minY, pad->Y);
    maxX = std::max<std::int64_t>(maxX, pad->X);
    maxY = std::max<std::int64_t>(maxY, pad->Y);
  }
  return {static_cast<Length>((minX + maxX) / 2), static_cast<Length>((minY + maxY) / 2)};
}

// The order of the cells must match the titles in WritePickAndPlaceBody: names, middle, reference,
// first pin, side, rotation.
std::vector<std::string> CellsOf(const Component* component) {
  std::vector<std::string> cells = {GetComponentDesignatorText(component), GetComponentPattern(component)};
  const Pad* const pad = FindFirstPin(component);
  const WorldPoint reference{component->X, component->Y};
  // Without a first pin all three places are the reference point, so the row keeps its ten cells.
  for (const WorldPoint& place :
       {pad ? ComponentPadCentre(component) : reference, reference, pad ? WorldPoint{pad->X, pad->Y} : reference}) {
    cells.push_back(FormatViewLength(place.X - GetOriginX()));
    cells.push_back(FormatViewLength(place.Y - GetOriginY()));
  }
  cells.push_back(GetComponentLayer(component) == TopLayer ? "T" : "B");
  // Rounded before the angle is normalised: 359.9996 becomes 360 and then 0. The other way round
  // it could be written as 360.
  const double rotation = std::nearbyint(component->Rotation * 1000) / 1000;  // as it is written
  cells.push_back(RealToStr(std::fmod(NormaliseAngle(rotation), 360)));
  return cells;
}

// Designator and pattern from the left, numbers from the right.
std::string InColumns(const std::vector<std::string>& cells, const std::vector<int>& widths) {
  std::string line;
  for (std::size_t i = 0; i < cells.size(); ++i)
    line += i < 2 ? PadRightTo(cells[i], widths[i]) : PadLeftTo(cells[i], widths[i]);
  return line;
}

}  // namespace

void WritePickAndPlaceBody(ReportFile& report) {
  const bool quoted = report.IsCommaSeparated();
  const std::vector<std::string> titles = {
      "Designator", "Pattern", "Mid X", "Mid Y", "Ref X", "Ref Y", "Pad X", "Pad Y", quoted ? "Layer" : "TB",
      "Rotation"};
  // Sorts the components before the walk, which sets the order of the rows.
  OrderComponents();
  std::vector<std::vector<std::string>> rows;
  {
    const ProgressPhase phase("Writing Component Information", CountList(FirstComponent()));
    for (const Component* component = FirstComponent(); component; component = NextComponent(component)) {
      StepProgress();
      // A stop ends only the collecting; the rows gathered so far are still written below.
      if (OperationAborted) break;
      rows.push_back(CellsOf(component));
    }
  }
  // Least widths, one for each title. GrowColumns gets all rows before the first line is written,
  // so that titles and rows line up.
  std::vector<int> widths = {11, 14, 14, 14, 14, 14, 14, 14, 3, 14};
  GrowColumns(widths, rows);
  const auto write = [&](const std::vector<std::string>& cells) {
    report.Line(quoted ? ReportFile::Quoted(cells) : InColumns(cells, widths));
  };
  write(titles);
  report.Line(quoted ? "\"\"" : "");
  for (const std::vector<std::string>& row : rows) write(row);
  report.Line();
}

}  // namespace kdx
