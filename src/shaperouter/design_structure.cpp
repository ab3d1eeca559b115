// design_structure.cpp: rules, vias, grids, outlines, keepouts and layers.
#include <algorithm>
#include <cmath>
#include <map>
#include <numbers>
#include <utility>

#include "boarddb/board.h"
#include "boarddb/component.h"
#include "boarddb/extents.h"
#include "boarddb/net.h"
#include "boarddb/pad.h"
#include "boarddb/settings.h"
#include "boarddb/via.h"
#include "boarddb/walks.h"
#include "clearance/planes.h"
#include "clearance/record_shapes.h"
#include "common/progress.h"
#include "common/strings.h"
#include "common/units.h"
#include "shaperouter/design_writer.h"
#include "shaperouter/plane_nets.h"

namespace kdx {

namespace {

// With this ViaType the structure gets no via line at all.
constexpr int noVias = 2;

}  // namespace

bool DesignWriter::IsWritten(int layer) {
  // Inner layers appear only when they are routed or hold something; the two outer ones appear in
  // any case. Whatever names a single signal layer has to ask this first, or it may name one that
  // WriteLayers left out.
  return GetRouterSettings().LayerDirection[layer] != 0 || IsLayerUsed(layer) || layer == TopLayer ||
         layer == BottomLayer;
}

DesignWriter::DesignWriter() {
  // Gathered once, when the writer is made; later changes to the nets don't reach this set.
  ForEachNet([this](Net* net) {
    if (HasTwoPins(net)) nets_.insert(net);
  });
}

// Takes 64 bits so that callers can add and subtract lengths freely; HoldToBoard brings the result
// back into range before it is written.
std::string DesignWriter::Numbers(std::initializer_list<std::int64_t> lengths) {
  std::string text;
  for (std::int64_t length : lengths) text += FormatDesignNumber(HoldToBoard(double(length)));
  return text;
}

// Each level is indented by two blanks. The depth must therefore match the brackets still open,
// also where a caller closes some by hand.
void DesignWriter::Line(const std::string& text) {
  StepProgress();
  text_.append(2 * depth_, ' ').append(text).append("\r\n");
}
void DesignWriter::Open(const std::string& text) {
  Line(text);
  ++depth_;
}
// The depth goes down first, so that the bracket stands below the line that opened it. Pass "))"
// where one Open began two levels, as in "(boundary (path".
void DesignWriter::Close(const char* brackets) {
  --depth_;
  Line(brackets);
}

namespace {

bool HasSevenDecimals(std::string_view text) {
  // -1 means that no decimals are being counted. A point starts at 0 and any other sign ends the
  // count, so 0.0123456 is found but 0.012345 is not.
  int decimals = -1;  // none before the point
  for (const char c : text) {
    decimals = c == '.' ? 0 : IsDigit(c) && decimals >= 0 ? decimals + 1 : -1;
    if (decimals == 7) return true;
  }
  return false;
}

}  // namespace

// The order matters: the structure settles the layers and planes that the library needs, and the
// library has to define each padstack that the network and wiring name after it.
void DesignWriter::Write() {
  Open("(pcb " + PlainName(GetBoardFileName()));  // a blank or bracket would end it
  const std::size_t start = text_.size();
  WriteDesignStructure();
  WritePlacement();
  WriteLibrary();
  WriteNetwork();
  WriteWiring();
  Close();
  // The resolution depends on all the numbers, so its line is put in once they are written. The
  // search begins behind the first line, as digits in the name of the board must not count.
  const bool isFine = HasSevenDecimals(std::string_view(text_).substr(start));
  text_.insert(start, std::string("  (resolution INCH ") + (isFine ? "10000000" : "1000000") + ")\r\n");
}

void DesignWriter::WriteDesignStructure() {
  const RouterSettings& router = GetRouterSettings();
  Open("(structure");
  // These two come before the rest, since the boundary is drawn from the board's area and
  // IsWritten asks which layers are used.
  ComputeBoardExtents();
  SurveyLayerUse();
  WriteLayers();
  Open("(rule");
  Line("(width " + FormatDesignNumber(router.TrackWidth) + ")");
  WriteClearances();
  Line("(tjunction off)");
  Close();
  if (router.ViaType != noVias) WriteViaLine();
  const ShapeRouterSettings& settings = GetShapeRouterSettings();
  Line("(grid wire " + FormatDesignNumber(HoldToBoard(settings.WireGrid)) + ")");
  Line("(grid via " + FormatDesignNumber(HoldToBoard(settings.ViaGrid)) + ")");
  WriteBoundary("pcb");
  WriteBoundary("signal");
  WriteKeepouts();
  WriteCopperKeepouts();
  WritePlanes();
  Close();
}

// As far as two kinds are kept apart here. Some programs know only one distance: that is the largest.
void DesignWriter::WriteClearances() {
  // Each distance is the sum of the clearances of both kinds: 4 for wires and 6 for vias give a
  // wire_via of 10. Smd pads get the same as pins.
  const DesignRuleSettings& rules = GetDesignRuleSettings();
  const Length wire = rules.TrackClearance, via = rules.ViaClearance, pin = rules.PadClearance;
  const Length old = std::max(wire, rules.ArcClearance);  // arcs go out as wires
  const Length area = std::max({wire, rules.FillClearance, rules.TextClearance});
  const std::pair<const char*, std::int64_t> pairs[] = {
      {"wire_wire", std::int64_t{wire} + old},  {"wire_via", std::int64_t{wire} + via},
      {"wire_pin", std::int64_t{wire} + pin},   {"wire_smd", std::int64_t{wire} + pin},
      {"wire_area", std::int64_t{wire} + area}, {"via_wire", std::int64_t{via} + old},
      {"via_via", std::int64_t{via} + via},     {"via_pin", std::int64_t{via} + pin},
      {"via_smd", std::int64_t{via} + pin},     {"via_area", std::int64_t{via} + area}};
  // Types with the same distance share one line. The map also sorts the distances, so the last one
  // is the largest.
  std::map<std::int64_t, std::string> types;
  for (const auto& [type, distance] : pairs) types[distance] += std::string(" ") + type;
  // With sums of 8 and 10, a plain 10 comes first, then the types at 8 and those at 10. With one
  // distance only, the line with the types says it all.
  if (types.size() > 1) Line("(clearance " + Numbers({types.rbegin()->first}) + ")");
  for (const auto& [distance, names] : types) Line("(clearance " + Numbers({distance}) + " (type" + names + "))");
}

void DesignWriter::WriteViaLine() {
  const Length size = GetRouterSettings().ViaSize;
  // As the first stack to enter the table, the usual via gets the number 1. Both names are fetched
  // before SpareVias runs, which leaves out what is already in the table.
  const std::string usual = padstacks_.FindOrAddPadstack(PadstackEntry::RoundVia(size));
  const std::string blind = BlindBuriedViaNames(size);
  Line("(via " + usual + blind + SpareVias() + ")");
}

std::string DesignWriter::BlindBuriedViaNames(Length size) {
  const RouterSettings& router = GetRouterSettings();
  std::string names;
  // Both settings must be on. The names come with a blank in front of each, so that callers can
  // append them as they are.
  if (!router.BlindBuriedVias || !GetShapeRouterSettings().Hyb10) return names;
  // Layers go in fixed pairs, 1 with 2, 3 with 4 and so on, and a pair counts only if both of its
  // layers are routed.
  for (int layer = TopLayer; layer < BottomLayer; layer += 2)
    if (router.LayerDirection[layer] != 0 && router.LayerDirection[layer + 1] != 0)
      names += " " + padstacks_.FindOrAddPadstack(PadstackEntry::RoundVia(size, layer, layer + 1));
  return names;
}

// Each that was not named yet.
std::string DesignWriter::SpareVias() {
  std::string names;
  // Set by a stack that is already known, too: the list is then written, though perhaps without a
  // name in it.
  bool isAny = false;
  const auto add = [&](const PadstackEntry& stack) {
    isAny = true;
    bool isNew;
    const std::string name = padstacks_.FindOrAddPadstack(stack, &isNew);
    if (isNew) names += " " + name;
    return isNew;
  };
  ForEachNet([&](Net* net) {
    // The pairs are asked for only when the size is new. A size already in the table at this point
    // came from the usual via or an earlier net, and its pairs were named along with it.
    if (net->ViaSize != 0 && add(PadstackEntry::RoundVia(net->ViaSize))) names += BlindBuriedViaNames(net->ViaSize);
  });
  ForEachVia(
      [&](Via* via) { add(PadstackEntry::RoundVia(via->Diameter, GetViaFirstLayer(via), GetViaLastLayer(via))); });
  // Pads on the board itself go out as vias, hence their place among the spare ones.
  ForEachPad([&](Pad* pad) {
    if (!IsProxyPad(pad) && IsForRouter(pad->Layer)) add(StackOfBoardPad(pad));
  });
  return isAny ? " (spare" + names + ")" : std::string();
}

PadstackEntry DesignWriter::StackOfBoardPad(const Pad* pad) {
  PadstackEntry stack;
  stack.Shapes = {pad->TopShape, pad->MidShape, pad->BottomShape};
  stack.Sizes = {pad->TopSizeX, pad->TopSizeY, pad->MidSizeX, pad->MidSizeY, pad->BottomSizeX, pad->BottomSizeY};
  // The turn is rounded to quarters, and an odd number of them swaps X and Y: 60 by 40 at 90
  // degrees becomes 40 by 60, while at 180 it stays.
  if (std::lround(pad->Rotation / 90) % 2)  // vias are not turned
    for (int face : {0, 2, 4}) std::swap(stack.Sizes[face], stack.Sizes[face + 1]);
  // No face may be smaller than the hole, or the router would take the rim of the hole for free
  // room.
  for (Length& size : stack.Sizes) size = std::max(size, pad->HoleSize);
  if (pad->Layer <= BottomLayer) stack.FirstLayer = stack.LastLayer = pad->Layer;
  // Keeps pads apart that look alike but join the planes in different ways.
  stack.PlaneClass = pad->PlaneConnection;
  return stack;
}

void DesignWriter::WriteBoundary(const char* kind) {
  const WorldBox& b = CurrentBoard->BoardArea;
  Open(std::string("(boundary (path ") + kind + " " + FormatDesignNumber(Mil(10)));
  // The first corner is repeated at the end to close the path.
  for (const auto& [x, y] : {std::pair(b.X1, b.Y1), {b.X1, b.Y2}, {b.X2, b.Y2}, {b.X2, b.Y1}, {b.X1, b.Y1}})
    Line(Numbers({x, y}));
  Close("))");
}

void DesignWriter::WriteKeepout(int layer, const WorldBox& box) {
  // For KeepOutLayer and MultiLayer the name is "signal", so one line blocks all signal layers.
  Line("(keepout (rect " + DesignLayerName(layer) + Numbers({box.X1, box.Y1, box.X2, box.Y2}) + "))");
}

namespace {

// As in the circle of a rounded corner. No route would reach them if the whole circle were kept free.
bool HasPadsWithin(const Arc& arc) {
  const std::int64_t reach = std::int64_t{arc.Radius} + arc.Width;
  RegionIterator near;
  // The region is only the square around the circle and may give pads in its corners; the distance
  // below decides.
  SetRegionIteratorRect(near, ToLength(arc.X - reach), ToLength(arc.Y - reach), ToLength(arc.X + reach),
                        ToLength(arc.Y + reach), TopLayer, BottomLayer);
  bool isAny = false;
  ForEachPadInRegion(
      [&](Pad* pad) {
        isAny |= !IsProxyPad(pad) && std::hypot(double(pad->X) - arc.X, double(pad->Y) - arc.Y) < double(reach);
      },
      near);
  return isAny;
}

}  // namespace

void DesignWriter::WriteKeepouts() {
  const auto keepout = [this](const char* form, std::initializer_list<std::int64_t> numbers) {
    Line(std::string("(keepout (") + form + " signal" + Numbers(numbers) + "))");
  };
  // The rectangle around the stroke, with half the width added on all sides: from 0,0 to 100,0
  // with width 20 it runs from -10,-10 to 110,10. A slanting stroke takes up its whole box.
  const auto stroke = [&](const WorldPoint& from, const WorldPoint& to, Length width) {
    const std::int64_t half = width / 2;
    keepout("rect", {std::min(from.X, to.X) - half, std::min(from.Y, to.Y) - half, std::max(from.X, to.X) + half,
                     std::max(from.Y, to.Y) + half});
  };
  const auto track = [&](Track* t) {
    // Needed although the first walk is by layer, as the walk over the tracks of components is
    // not. The same goes for arcs.
    if (t->Layer == KeepOutLayer) stroke({t->X1, t->Y1}, {t->X2, t->Y2}, t->Width);
  };
  const auto arc = [&](Arc* a) {
    if (a->Layer != KeepOutLayer) return;
    // A circle is given by its diameter and then its centre: radius 100 and width 10 give 220. It
    // covers the inside as well, so it serves only when no pad lies there; otherwise the strokes
    // along the arc are blocked one by one.
    if (!HasPadsWithin(*a)) return keepout("circle", {2 * (std::int64_t{a->Radius} + a->Width), a->X, a->Y});
    for (const CopperStroke& along : StrokesOf(*a))
      for (std::size_t i = 1; i < along.Points.size(); ++i) stroke(along.Points[i - 1], along.Points[i], along.Width);
  };
  ForEachTrackOnLayer(track, KeepOutLayer);
  ForEachFillOnLayer([&](Fill* f) { keepout("rect", {f->X1, f->Y1, f->X2, f->Y2}); }, KeepOutLayer);
  ForEachArcOnLayer(arc, KeepOutLayer);
  ForEachPadOnLayer(
      [&](Pad* pad) {
        const Length x = pad->MidSizeX / 2, y = pad->MidSizeY / 2;
        // Only a pad as wide as it is high can go out as a circle; all others are blocked as a
        // box.
        if ((pad->MidShape == RoundShape || pad->MidShape == OctagonalShape) && pad->MidSizeX == pad->MidSizeY)
          keepout("circle", {pad->MidSizeX, pad->X, pad->Y});
        else
          keepout("rect", {pad->X - x, pad->Y - y, pad->X + x, pad->Y + y});
      },
      KeepOutLayer);
  ForEachStringOnLayer([&](TextString* s) { keepout("rect", {s->BoxX1, s->BoxY1, s->BoxX2, s->BoxY2}); }, KeepOutLayer);
  const auto keepOffHole = [this](const Pad* pad) {
    // The hole goes through layers where the pad has no copper, so it is blocked on each written
    // layer but the pad's own.
    if (!IsDrilledElsewhere(pad) || IsProxyPad(pad)) return;
    for (int layer = TopLayer; layer <= BottomLayer; ++layer)
      if (layer != pad->Layer && IsWritten(layer))
        Line("(keepout (circle " + DesignLayerName(layer) + Numbers({pad->HoleSize, pad->X, pad->Y}) + "))");
  };
  ForEachPad(keepOffHole);
  ForEachOwnedPad(keepOffHole);
  ForEachOwnedTrack(track);
  ForEachOwnedArc(arc);
}

void DesignWriter::ForEachCopperText(FunctionRef<void(TextString*)> visit) {
  const auto string = [&](TextString* text) {
    // The walks over components and their strings are not limited to a layer, so the layer is
    // checked here for all of them.
    if (IsForRouter(text->Layer)) visit(text);
  };
  ForEachSignalString(string);
  ForEachStringOnLayer(string, MultiLayer);
  ForEachComponent([&](Component* component) {
    // Either text may be null, and hidden ones leave no copper.
    for (TextString* text : {component->Designator, component->Comment})
      if (text && !IsHiddenText(text)) string(text);
  });
  ForEachOwnedString(string);
}

// Copper that belongs to no net that the router knows. It would lay tracks through areas in the wiring.
void DesignWriter::WriteCopperKeepouts() {
  const auto fill = [this](Fill* f) {
    // Fills of a polygon and fills on a net are passed over, as they are not loose copper.
    if (IsForRouter(f->Layer) && !f->Polygon && !NetOfFill(f)) WriteKeepout(f->Layer, {f->X1, f->Y1, f->X2, f->Y2});
  };
  // The room around a text has corners, that around a keepout is round.
  const auto corner = Length(std::ceil(GetDesignRuleSettings().TextClearance * (1 - std::numbers::sqrt2 / 2)));
  ForEachSignalFill(fill);
  ForEachFillOnLayer(fill, MultiLayer);
  ForEachOwnedFill(fill);
  // For a clearance of 10 the box grows by 2.93. On the diagonal, a round room of 10 then reaches
  // 2.93 + 7.07 = 10, just to the corner of the square room around the text.
  ForEachCopperText([&](TextString* text) { WriteKeepout(text->Layer, GrowBox(GetStringIndexBox(text), corner)); });
  ForEachOwnedPad([this](Pad* pad) { WriteLonePad(pad); });
}

// A pad that the images leave out is an obstacle all the same.
void DesignWriter::WriteLonePad(const Pad* pad) {
  // The conditions mirror those in WriteImage: a pad is written either there or here, so the two
  // must be changed together.
  if (!GetShapeRouterSettings().MinimizePins || GetNetOnBoard(pad) || !IsForRouter(pad->Layer)) return;
  const auto size = [&](int layer) {
    return std::pair(GetPadSizeXOnLayer(pad, layer), GetPadSizeYOnLayer(pad, layer));
  };
  const auto write = [&](int layer) {
    // A turned pad is blocked by the upright box around its corners.
    WorldBox box = noBox;
    for (const WorldPoint& corner : GetPadCorners(pad, layer))
      box = UnionBox(box, {corner.X, corner.Y, corner.X, corner.Y});
    WriteKeepout(layer, box);
  };
  if (pad->Layer != MultiLayer) return write(pad->Layer);
  // The line for MultiLayer covers all signal layers. The top and bottom get a further one only
  // where the pad has another size there.
  if (size(TopLayer) != size(MultiLayer)) write(TopLayer);
  write(MultiLayer);
  if (size(BottomLayer) != size(MultiLayer)) write(BottomLayer);
}

// Before all that names one: routers pass over what lies on a layer that they do not know yet. From top to bottom: they
// take the last one for the other side of the board, where the pads of parts there lie.
void DesignWriter::WriteLayers() {
  // This must be done before the power layers are written, as they list their nets by PlaneLayer.
  // If a net has polygons on several planes, the highest layer stays.
  for (int layer = FirstPlaneLayer; layer <= LastPlaneLayer; ++layer)
    ForEachPolygonOnLayer(
        [&](Polygon* polygon) {
          Net* const net = GetNetOnBoard(polygon);
          if (!net || net->PlaneLayer == layer) return;
          SetNetPlaneLayer(net, layer);
          MarkBoardModified();
        },
        layer);
  for (int layer = TopLayer; layer < BottomLayer; ++layer) WriteSignalLayer(layer);
  for (int layer = FirstPlaneLayer; layer <= LastPlaneLayer; ++layer) WritePowerLayer(layer);
  WriteSignalLayer(BottomLayer);
}

void DesignWriter::WriteSignalLayer(int layer) {
  // A layer that is in use but not routed is written all the same, with the direction "off".
  if (!IsWritten(layer)) return;
  const int direction = GetRouterSettings().LayerDirection[layer];
  Line("(layer " + DesignLayerName(layer) + " (type signal) (direction " + DirectionWord(direction) + "))");
}

void DesignWriter::WritePowerLayer(int layer) {
  std::string nets;
  ForEachNet([&](Net* net) {
    if (net->PlaneLayer == layer) nets += " " + pins_.NetName(net);
  });
  // A plane without nets is not written, and so must not enter planes_ either, or padstacks would
  // name a layer that the router doesn't know.
  if (nets.empty()) return;
  planes_.push_back(layer);
  Open("(layer " + DesignLayerName(layer) + " (type power)");
  Line("(use_net" + nets + "))");
  // The line above has closed the layer along with its list of nets, so only the depth is left to
  // set back.
  --depth_;
}

namespace {

bool LiesWithin(const Polygon* inner, const Polygon* outer) {
  const WorldBox a = GetOwnBox(inner), b = GetOwnBox(outer);
  // Equal boxes count as not within each other. Otherwise a polygon would lie within itself, and
  // two of the same extent each within the other. Beyond the boxes, one corner of the inner
  // polygon must lie inside the outline of the outer one.
  return a != b && b.X1 <= a.X1 && b.Y1 <= a.Y1 && a.X2 <= b.X2 && a.Y2 <= b.Y2 &&
         PointInPolygonOutline(inner->Vertices[1].X, inner->Vertices[1].Y, outer);
}

}  // namespace

// Each polygon's net has what lies within it, but for further polygons; one net may have the rest of the plane.
void DesignWriter::WritePlanes() {
  const PlaneNets nets;
  for (int layer = FirstPlaneLayer; layer <= LastPlaneLayer; ++layer) {
    std::vector<const Polygon*> polygons;
    ForEachPolygonOnLayer([&](Polygon* polygon) { polygons.push_back(polygon); }, layer);
    // Polygons that lie in no other are kept under null; they are the windows in the rest of the
    // plane.
    std::map<const Polygon*, std::vector<const Polygon*>> windows;  // by the smallest polygon around them
    for (const Polygon* polygon : polygons) {
      // A closer polygon replaces the one found so far. With C in B and B in A, C goes to B and
      // only B goes to A, so each copper area is cut out just once.
      const Polygon* around = nullptr;
      for (const Polygon* other : polygons)
        if (LiesWithin(polygon, other) && (!around || LiesWithin(other, around))) around = other;
      windows[around].push_back(polygon);
    }
    // Polygons without a net or with either hatch get no plane of their own, but they still cut a
    // window into the one around them.
    for (const Polygon* polygon : polygons)
      if (const Net* const net = GetNetOnBoard(polygon); net && !polygon->HorizontalHatch && !polygon->VerticalHatch)
        WritePlane(layer, net, polygon, windows[polygon]);
    if (const Net* const rest = nets.NetOfRest(layer)) WritePlane(layer, rest, nullptr, windows[nullptr]);
    // Done for all polygons, also those that got no plane, since the copper is parted along their
    // edges as well.
    for (const Polygon* polygon : polygons) WritePlaneEdges(polygon);
  }
}

// A via there would join both sides, or none. Routers like to take the first place where their plane begins.
void DesignWriter::WritePlaneEdges(const Polygon* polygon) {
  // Half the width of the strip along each edge, which is 1 mil wide at least even where the
  // polygon's track is finer.
  const double half = std::max(polygon->TrackWidth, Mil(1)) / 2.0;
  for (int n = 1; n <= polygon->LastVertex; ++n) {
    const WorldPoint a = polygon->Vertices[n - 1], b = polygon->Vertices[n];
    const double x = double(b.X) - a.X, y = double(b.Y) - a.Y, length = std::hypot(x, y);
    // Two equal corners give no direction, and the division below would be by zero.
    if (length == 0) continue;
    // A step at right angles to the edge: for one from 0,0 to 100,0 with half 5 it is 0,5. The
    // strip then has the corners 0,5, 100,5, 100,-5 and 0,-5, with the first repeated to close it.
    const std::int64_t asideX = std::lround(-y / length * half), asideY = std::lround(x / length * half);
    Line("(via_keepout (polygon signal " + FormatDesignNumber(0) +
         Numbers({a.X + asideX, a.Y + asideY, b.X + asideX, b.Y + asideY, b.X - asideX, b.Y - asideY, a.X - asideX,
                  a.Y - asideY, a.X + asideX, a.Y + asideY}) +
         "))");
  }
}

// A null polygon stands for the rest of the plane, whose outline is then the board's area.
void DesignWriter::WritePlane(int layer, const Net* net, const Polygon* polygon,
                              const std::vector<const Polygon*>& windows) {
  Open("(plane " + pins_.NetName(net) + " (polygon " + DesignLayerName(layer) + " " +
       FormatDesignNumber(polygon ? polygon->TrackWidth : 0));
  const auto point = [this](Length x, Length y) { Line(FormatDesignNumber(x) + " " + FormatDesignNumber(y)); };
  const auto outline = [&](const Polygon* of) {
    for (int n = 1; n <= of->LastVertex; ++n) point(of->Vertices[n].X, of->Vertices[n].Y);
  };
  const WorldBox& b = CurrentBoard->BoardArea;
  if (polygon)
    outline(polygon);
  else
    for (const auto& [x, y] : {std::pair(b.X1, b.Y1), {b.X1, b.Y2}, {b.X2, b.Y2}, {b.X2, b.Y1}, {b.X1, b.Y1}})
      point(x, y);
  // Open has begun two levels, the plane and its polygon. Without windows both end here.
  if (windows.empty()) return Close("))");
  Close();
  // The bracket just written ends only the polygon. The plane is still open, so its level is put
  // back for the windows, and the last Close ends it.
  ++depth_;
  for (const Polygon* window : windows) {
    Open("(window (polygon " + DesignLayerName(layer) + " " + FormatDesignNumber(window->TrackWidth));
    outline(window);
    Close("))");
  }
  Close();
}

}  // namespace kdx
