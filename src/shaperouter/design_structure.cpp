// design_structure.cpp: rules, vias, grids, outlines, keepouts and layers.
#include <algorithm>
#include <cmath>
#include <utility>

#include "boarddb/board.h"
#include "boarddb/extents.h"
#include "boarddb/net.h"
#include "boarddb/pad.h"
#include "boarddb/settings.h"
#include "boarddb/via.h"
#include "boarddb/walks.h"
#include "clearance/record_shapes.h"
#include "common/progress.h"
#include "common/strings.h"
#include "common/units.h"
#include "shaperouter/design_writer.h"

namespace kdx {

namespace {

constexpr int noVias = 2;

bool IsWritten(int layer) {
  return GetRouterSettings().LayerDirection[layer] != 0 || IsLayerUsed(layer) || layer == TopLayer ||
         layer == BottomLayer;
}

}  // namespace

DesignWriter::DesignWriter() {
  ForEachNet([this](Net* net) {
    if (HasTwoPins(net)) nets_.insert(net);
  });
}

std::string DesignWriter::Numbers(std::initializer_list<std::int64_t> lengths) {
  std::string text;
  for (std::int64_t length : lengths) text += FormatDesignNumber(HoldToBoard(double(length)));
  return text;
}

void DesignWriter::Line(const std::string& text) {
  StepProgress();
  text_.append(2 * depth_, ' ').append(text).append("\r\n");
}
void DesignWriter::Open(const std::string& text) {
  Line(text);
  ++depth_;
}
void DesignWriter::Close(const char* brackets) {
  --depth_;
  Line(brackets);
}

void DesignWriter::Write() {
  Open("(pcb " + MakeSafeName(GetBoardFileName()));  // a blank or bracket would end it
  Line("(resolution INCH 1000000)");
  WriteDesignStructure();
  WritePlacement();
  WriteLibrary();
  WriteNetwork();
  WriteWiring();
  Close();
}

void DesignWriter::WriteDesignStructure() {
  const RouterSettings& router = GetRouterSettings();
  const DesignRuleSettings& rules = GetDesignRuleSettings();
  Open("(structure");
  Open("(rule");
  Line("(width " + FormatDesignNumber(router.TrackWidth) + ")");
  Line("(clearance " +
       Numbers({std::max(rules.PadClearance, rules.ViaClearance) + std::int64_t{rules.TrackClearance}}) +
       " (type wire_wire wire_via wire_pin wire_smd wire_area via_wire via_via via_pin via_smd via_area))");
  Line("(tjunction off)");
  Close();
  if (router.ViaType != noVias) WriteViaLine();
  const ShapeRouterSettings& settings = GetShapeRouterSettings();
  Line("(grid wire " + FormatDesignNumber(HoldToBoard(settings.WireGrid)) + ")");
  Line("(grid via " + FormatDesignNumber(HoldToBoard(settings.ViaGrid)) + ")");
  ComputeBoardExtents();
  WriteBoundary("pcb");
  WriteBoundary("signal");
  SurveyLayerUse();
  WriteKeepouts();
  WriteLayers();
  WritePlanes();
  Close();
}

void DesignWriter::WriteViaLine() {
  const Length size = GetRouterSettings().ViaSize;
  const std::string usual = padstacks_.FindOrAddPadstack(PadstackEntry::RoundVia(size));
  const std::string blind = BlindBuriedViaNames(size);
  Line("(via " + usual + blind + SpareVias() + ")");
}

std::string DesignWriter::BlindBuriedViaNames(Length size) {
  const RouterSettings& router = GetRouterSettings();
  std::string names;
  if (!router.BlindBuriedVias || !GetShapeRouterSettings().Hyb10) return names;
  for (int layer = TopLayer; layer < BottomLayer; layer += 2)
    if (router.LayerDirection[layer] != 0 && router.LayerDirection[layer + 1] != 0)
      names += " " + padstacks_.FindOrAddPadstack(PadstackEntry::RoundVia(size, layer, layer + 1));
  return names;
}

// Each that was not named yet.
std::string DesignWriter::SpareVias() {
  std::string names;
  bool isAny = false;
  const auto add = [&](const PadstackEntry& stack) {
    isAny = true;
    bool isNew;
    const std::string name = padstacks_.FindOrAddPadstack(stack, &isNew);
    if (isNew) names += " " + name;
    return isNew;
  };
  ForEachNet([&](Net* net) {
    if (net->ViaSize != 0 && add(PadstackEntry::RoundVia(net->ViaSize))) names += BlindBuriedViaNames(net->ViaSize);
  });
  ForEachVia(
      [&](Via* via) { add(PadstackEntry::RoundVia(via->Diameter, GetViaFirstLayer(via), GetViaLastLayer(via))); });
  ForEachPad([&](Pad* pad) {
    if (!IsProxyPad(pad) && IsForRouter(pad->Layer)) add(StackOfBoardPad(pad));
  });
  return isAny ? " (spare" + names + ")" : std::string();
}

PadstackEntry DesignWriter::StackOfBoardPad(const Pad* pad) {
  PadstackEntry stack;
  stack.Shapes = {pad->TopShape, pad->MidShape, pad->BottomShape};
  stack.Sizes = {pad->TopSizeX, pad->TopSizeY, pad->MidSizeX, pad->MidSizeY, pad->BottomSizeX, pad->BottomSizeY};
  if (std::lround(pad->Rotation / 90) % 2)  // vias are not turned
    for (int face : {0, 2, 4}) std::swap(stack.Sizes[face], stack.Sizes[face + 1]);
  for (Length& size : stack.Sizes) size = std::max(size, pad->HoleSize);
  if (pad->Layer <= BottomLayer) stack.FirstLayer = stack.LastLayer = pad->Layer;
  stack.PlaneClass = pad->PlaneConnection;
  return stack;
}

void DesignWriter::WriteBoundary(const char* kind) {
  const WorldBox& b = CurrentBoard->BoardArea;
  Open(std::string("(boundary (path ") + kind + " " + FormatDesignNumber(Mil(10)));
  for (const auto& [x, y] : {std::pair(b.X1, b.Y1), {b.X1, b.Y2}, {b.X2, b.Y2}, {b.X2, b.Y1}, {b.X1, b.Y1}})
    Line(Numbers({x, y}));
  Close("))");
}

void DesignWriter::WriteKeepouts() {
  const auto keepout = [this](const char* form, std::initializer_list<std::int64_t> numbers) {
    Line(std::string("(keepout (") + form + " signal" + Numbers(numbers) + "))");
  };
  ForEachTrackOnLayer(
      [&](Track* t) {
        const Length half = t->Width / 2;
        keepout("rect", {std::int64_t{std::min(t->X1, t->X2)} - half, std::int64_t{std::min(t->Y1, t->Y2)} - half,
                         std::int64_t{std::max(t->X1, t->X2)} + half, std::int64_t{std::max(t->Y1, t->Y2)} + half});
      },
      KeepOutLayer);
  ForEachFillOnLayer([&](Fill* f) { keepout("rect", {f->X1, f->Y1, f->X2, f->Y2}); }, KeepOutLayer);
  ForEachArcOnLayer(
      [&](Arc* arc) {
        keepout("circle", {2 * (std::int64_t{arc->Radius} + arc->Width), arc->X, arc->Y});
      },
      KeepOutLayer);
  ForEachPadOnLayer(
      [&](Pad* pad) {
        const Length x = pad->MidSizeX / 2, y = pad->MidSizeY / 2;
        if ((pad->MidShape == RoundShape || pad->MidShape == OctagonalShape) && pad->MidSizeX == pad->MidSizeY)
          keepout("circle", {pad->MidSizeX, pad->X, pad->Y});
        else
          keepout("rect", {pad->X - x, pad->Y - y, pad->X + x, pad->Y + y});
      },
      KeepOutLayer);
  ForEachStringOnLayer([&](TextString* s) { keepout("rect", {s->BoxX1, s->BoxY1, s->BoxX2, s->BoxY2}); }, KeepOutLayer);
  const auto keepOffHole = [this](const Pad* pad) {
    if (!IsDrilledElsewhere(pad) || IsProxyPad(pad)) return;
    for (int layer = TopLayer; layer <= BottomLayer; ++layer)
      if (layer != pad->Layer && IsWritten(layer))
        Line("(keepout (circle " + DesignLayerName(layer) + Numbers({pad->HoleSize, pad->X, pad->Y}) + "))");
  };
  ForEachPad(keepOffHole);
  ForEachOwnedPad(keepOffHole);
}

void DesignWriter::WriteLayers() {
  for (int layer = TopLayer; layer <= BottomLayer; ++layer) {
    if (!IsWritten(layer)) continue;
    const int direction = GetRouterSettings().LayerDirection[layer];
    Line("(layer " + DesignLayerName(layer) + " (type signal) (direction " + DirectionWord(direction) + "))");
  }
  for (int layer = FirstPlaneLayer; layer <= LastPlaneLayer; ++layer)
    ForEachPolygonOnLayer(
        [&](Polygon* polygon) {
          Net* const net = GetNetOnBoard(polygon);
          if (!net || net->PlaneLayer == layer) return;
          SetNetPlaneLayer(net, layer);
          MarkBoardModified();
        },
        layer);
  for (int layer = FirstPlaneLayer; layer <= LastPlaneLayer; ++layer) {
    std::string nets;
    ForEachNet([&](Net* net) {
      if (net->PlaneLayer == layer) nets += " " + pins_.NetName(net);
    });
    if (nets.empty()) continue;
    Open("(layer " + DesignLayerName(layer) + " (type power)");
    Line("(use_net" + nets + "))");
    --depth_;
  }
}

void DesignWriter::WritePlanes() {
  for (int layer = FirstPlaneLayer; layer <= LastPlaneLayer; ++layer)
    ForEachPolygonOnLayer(
        [&](Polygon* polygon) {
          const Net* const net = GetNetOnBoard(polygon);
          if (!net || polygon->HorizontalHatch || polygon->VerticalHatch) return;
          Open("(plane " + pins_.NetName(net) + " (polygon " + DesignLayerName(layer) + " " +
               FormatDesignNumber(polygon->TrackWidth));
          for (int n = 1; n <= polygon->LastVertex; ++n)
            Line(FormatDesignNumber(polygon->Vertices[n].X) + " " + FormatDesignNumber(polygon->Vertices[n].Y));
          Close("))");
        },
        layer);
}

}  // namespace kdx
