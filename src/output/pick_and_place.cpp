// pick_and_place.cpp: places of components for assembly machines.
#include <algorithm>
#include <cmath>

#include "boarddb/board.h"
#include "boarddb/component.h"
#include "boarddb/lists.h"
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
  std::int64_t minX = maxCoordinate, minY = maxCoordinate, maxX = -maxCoordinate, maxY = -maxCoordinate;
  for (const Pad* pad = component->Pads; pad; pad = NextPad(pad)) {
    minX = std::min<std::int64_t>(minX, pad->X);
    minY = std::min<std::int64_t>(minY, pad->Y);
    maxX = std::max<std::int64_t>(maxX, pad->X);
    maxY = std::max<std::int64_t>(maxY, pad->Y);
  }
  return {static_cast<Length>((minX + maxX) / 2), static_cast<Length>((minY + maxY) / 2)};
}

std::vector<std::string> CellsOf(const Component* component) {
  std::vector<std::string> cells = {GetComponentDesignatorText(component), GetComponentPattern(component)};
  const Pad* const pad = component->Pads;
  const WorldPoint reference{component->X, component->Y};
  for (const WorldPoint& place :
       {pad ? ComponentPadCentre(component) : reference, reference, pad ? WorldPoint{pad->X, pad->Y} : reference}) {
    cells.push_back(FormatViewLength(place.X - GetOriginX()));
    cells.push_back(FormatViewLength(place.Y - GetOriginY()));
  }
  cells.push_back(GetComponentLayer(component) == TopLayer ? "T" : "B");
  const double rotation = std::nearbyint(component->Rotation * 1000) / 1000;  // as it is written
  cells.push_back(RealToStr(std::fmod(NormaliseAngle(rotation), 360)));
  return cells;
}

std::string InColumns(const std::vector<std::string>& cells) {
  std::string line = PadTo(cells[0], 10) + " " + PadRightTo(cells[1], 14);
  for (std::size_t i = 2; i < cells.size(); ++i) line += PadLeftTo(cells[i], i == 8 ? 3 : 14);
  return line;
}

}  // namespace

void WritePickAndPlaceBody(ReportFile& report) {
  const bool quoted = report.IsCommaSeparated();
  const std::vector<std::string> titles = {
      "Designator", "Pattern", "Mid X", "Mid Y", "Ref X", "Ref Y", "Pad X", "Pad Y", quoted ? "Layer" : "TB",
      "Rotation"};
  report.Line(quoted ? ReportFile::Quoted(titles) : InColumns(titles));
  report.Line(quoted ? "\"\"" : "");
  OrderComponents();
  {
    const ProgressPhase phase("Writing Component Information", CountList(FirstComponent()));
    for (const Component* component = FirstComponent(); component; component = NextComponent(component)) {
      StepProgress();
      if (OperationAborted) break;
      const std::vector<std::string> cells = CellsOf(component);
      report.Line(quoted ? ReportFile::Quoted(cells) : InColumns(cells));
    }
  }
  report.Line();
}

}  // namespace kdx
