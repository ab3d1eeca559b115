// polygon_commands.cpp: the commands that place, pour, move and delete polygons.
#include "pour/commands/polygon_commands.h"

#include <string>

#include "boarddb/constructors.h"
#include "boarddb/extents.h"
#include "boarddb/lookups.h"
#include "boarddb/recorders.h"
#include "boarddb/settings.h"
#include "pour/commands/outline_entry.h"
#include "pour/pour.h"

namespace kdx {

namespace {

std::string NameOf(const Net* net) { return net ? net->Name : std::string(); }

// The net that the pour settings name by its place in the net list.
Net* PourNet(const PolygonPourSettings& settings) {
  NumberNets();
  return settings.NetIndex > 0 ? FindNetByNumber(settings.NetIndex) : nullptr;
}

void TakePourSettings(Polygon& polygon, const PolygonPourSettings& settings) {
  polygon.RemoveDeadCopper = settings.RemoveDeadCopper;
  polygon.SurroundWithOctagons = settings.SurroundWithOctagons;
  polygon.HatchAsFills = settings.HatchAsFills;
  polygon.PourOverSameNet = settings.PourOverSameNet;
  polygon.HorizontalHatch = settings.HatchHorizontal;
  polygon.VerticalHatch = settings.HatchVertical;
  polygon.Grid = settings.GridSize;
  polygon.TrackWidth = settings.TrackWidth;
  polygon.Layer = settings.Layer;
  polygon.Net = PourNet(settings);
}

Polygon* MakePolygonFromOutline(const Polygon& outline) {
  Polygon image = outline;
  TakePourSettings(image, GetPolygonPourSettings());
  ComputePolygonBox(&image);
  Polygon* polygon = NewPolygon(image);
  AddPolygonRecorded(polygon);
  return polygon;
}

}  // namespace

void PlacePolygon() {
  PolygonPourSettings& settings = GetPolygonPourSettings();
  std::optional<Polygon> outline = EnterPolygonOutline(settings.TrackWidth);
  if (!outline) return;
  settings.Layer = outline->Layer;
  BeginUndoGroup("Place Polygon " + NameOf(PourNet(settings)));
  if (Polygon* polygon = MakePolygonFromOutline(*outline))
    PourPolygon(polygon);
  else
    FreeCornerArcs(*outline);
}

}  // namespace kdx
