// design_wiring.cpp: which pins each net joins, and the copper that is there.

#include "boarddb/component.h"
#include "boarddb/net.h"
#include "boarddb/pad.h"
#include "boarddb/settings.h"
#include "boarddb/via.h"
#include "boarddb/walks.h"
#include "common/strings.h"
#include "geometry/stroke_text.h"
#include "netlist/joined_copper.h"
#include "shaperouter/design_writer.h"
#include "shaperouter/old_copper.h"

namespace kdx {

// Writes two sections of the design text: the nets with their pins and rules, and the copper
// already on the board. Both build on the shared text_ and depth_ through Open, Line and Close,
// take pin and net names from pins_, and look up or add via and pad shapes in padstacks_ as they
// go. The set nets_ decides which nets count: a net outside it gets no entry, and its copper is
// written without a net. WriteWiring walks the board and hands each primitive to the writer of its
// kind, and most of the copper ends in WriteWire.
void DesignWriter::WriteNetwork() {
  Open("(network");
  ForEachNet([this](Net* net) {
    if (nets_.count(net)) WriteNet(net);
  });
  Close();
}

// The opening line is put together by hand because the pins follow on it, so depth_ is raised here
// without Open. The last Close takes it back and ends the net's bracket.
void DesignWriter::WriteNet(Net* net) {
  std::string line = Indent() + "(net " + pins_.NetName(net) + " (pins";
  ++depth_;
  int pinsOnLine = 0;
  ForEachNodeInList(
      [&](NetNode* node) {
        if (!node->Pad || IsProxyPad(node->Pad)) return;
        const std::string reference = pins_.ReferenceOf(node);
        if (reference.empty()) return;
        // The count restarts at 0 with the pin that opens a new line, so the first line holds
        // seven pins and later full ones eight: the breaks come before pins 8, 16 and 24.
        if (++pinsOnLine > 7) {
          pinsOnLine = 0;
          line += "\r\n" + Indent();
        }
        line += " " + reference;
      },
      net->Nodes);
  text_ += line + ")\r\n";
  if (net->TrackWidth != 0) {
    Open("(rule");
    Line(" (width " + FormatDesignNumber(net->TrackWidth) + ")");
    Close();
  }
  const ShapeRouterSettings& settings = GetShapeRouterSettings();
  if (settings.Adv10) {
    Open("(circuit ");
    if (net->ViaSize != 0) {
      // The lookup adds the padstack if it is new, so naming a via here also puts it in the table.
      const std::string name = padstacks_.FindOrAddPadstack(PadstackEntry::RoundVia(net->ViaSize));
      Line("(use_via  " + name + BlindBuriedViaNames(net->ViaSize) + ")");
    }
    // A higher Priority gives a lower number: 0 gives 240, 1 gives 200 and 3 gives 120.
    Line("(priority " + LongToStr(240 - 40 * net->Priority) + ")");
    Close();
  }
  // Connections go out as pairs of pins just when ReorderNets is off and the net's PlaneLayer is
  // MultiLayer. A pair needs a reference at both ends, and two different ones.
  if (net->PlaneLayer == MultiLayer && !settings.ReorderNets)
    ForEachConnectionInList(
        [&](Connection* connection) {
          const std::string a = pins_.ReferenceOf(connection->NodeA), b = pins_.ReferenceOf(connection->NodeB);
          if (!a.empty() && !b.empty() && a != b) Line("(fromto " + a + " " + b + ")");
        },
        net->Connections);
  // A missing start or end node gives an empty reference, and then its clause is left out.
  for (const auto& [word, node] : {std::pair("(source ", GetNetStartNode(net)), {"(terminator ", GetNetEndNode(net)}})
    if (const std::string reference = node ? pins_.ReferenceOf(node) : std::string(); !reference.empty())
      Line(word + reference + ")");
  Close();
}

// The same test as in WriteNetwork, so that copper names no net which that section leaves out.
std::string DesignWriter::NetPart(const Net* net) const {
  return nets_.count(net) ? " (net " + pins_.NetName(net) + ")" : std::string();
}

std::string DesignWriter::TypePart(const PrimitiveHeader* primitive) {
  return StaysUnderRoutes(primitive) ? " (type protect)" : " (type normal)";
}

// On all layers there is no wire: it is on each of them.
void DesignWriter::WriteWire(int layer, const CopperStroke& stroke, const std::string& end) {
  std::string points;
  for (const WorldPoint& point : stroke.Points) points += Numbers({point.X, point.Y});
  const int first = layer == MultiLayer ? int(TopLayer) : layer, last = layer == MultiLayer ? int(BottomLayer) : layer;
  // A single layer is taken as given, for the callers have checked it; just the spread over all
  // layers has to skip those that are not written.
  for (int on = first; on <= last; ++on)
    if (layer != MultiLayer || IsWritten(on))
      Line("(wire (path " + DesignLayerName(on) + Numbers({stroke.Width}) + points + ")" + end + ")");
}

// What polygons have poured stays here: they pour anew when the routes come back.
void DesignWriter::WriteTrack(Track* track) {
  if (!IsForRouter(track->Layer) || track->Layer == KeepOutLayer || track->Polygon) return;
  WriteWire(track->Layer, {track->Width, {{track->X1, track->Y1}, {track->X2, track->Y2}}},
            NetPart(track->Net) + TypePart(track));
}

void DesignWriter::WriteVia(Via* via) {
  const std::string name =
      padstacks_.FindOrAddPadstack(PadstackEntry::RoundVia(via->Diameter, GetViaFirstLayer(via), GetViaLastLayer(via)));
  Line("(via " + name + Numbers({via->X, via->Y}) + NetPart(via->Net) + TypePart(via) + ")");
}

// A pad of the board itself goes out as a via with a padstack made for it. Pads of components do
// not come here: WriteWiring gives their walk an empty visitor.
void DesignWriter::WriteBoardPad(Pad* pad) {
  if (IsProxyPad(pad) || !IsForRouter(pad->Layer)) return;
  Line("(via " + padstacks_.FindOrAddPadstack(StackOfBoardPad(pad)) + Numbers({pad->X, pad->Y}) + NetPart(pad->Net) +
       TypePart(pad) + ")");
}

// The arc becomes strokes, each a wire of its own with the same net and type.
void DesignWriter::WriteArc(Arc* arc) {
  if (!IsForRouter(arc->Layer) || arc->Layer == KeepOutLayer || arc->Polygon) return;
  for (const CopperStroke& stroke : StrokesOf(*arc)) WriteWire(arc->Layer, stroke, NetPart(arc->Net) + TypePart(arc));
}

// The area says what it joins, the wires in it what it keeps off.
void DesignWriter::WriteFill(Fill* fill) {
  if (!IsForRouter(fill->Layer) || fill->Layer == KeepOutLayer || fill->Polygon) return;
  const Net* const net = NetOfFill(fill);
  const std::string end = NetPart(net) + TypePart(fill);
  if (net)
    Line("(wire (rect " + DesignLayerName(fill->Layer) + Numbers({fill->X1, fill->Y1, fill->X2, fill->Y2}) + ")" + end +
         ")");
  for (const CopperStroke& stroke : StrokesOf(*fill)) WriteWire(fill->Layer, stroke, end);
}

// Beside its keepout, which not every router heeds.
void DesignWriter::WriteText(const TextString* text) {
  if (text->Layer == KeepOutLayer) return;
  DrawStrokeText(text->Text, text->X, text->Y, text->Height, text->LineWidth, text->Rotation, text->Mirrored,
                 text->Font, [&](Length x1, Length y1, Length x2, Length y2, Length width) {
                   // A stroke without length is dropped. Text carries no net, so its wires end in
                   // the type alone.
                   if (x1 != x2 || y1 != y2) WriteWire(text->Layer, {width, {{x1, y1}, {x2, y2}}}, TypePart(text));
                 });
}

// That of a pad which it touches where it has none: parts have pads made of both.
const Net* DesignWriter::NetOfFill(const Fill* fill) const {
  if (fill->Layer == KeepOutLayer) return nullptr;
  // A net of its own settles the matter even when it is outside nets_: the result is then null,
  // and touching pads are not asked.
  if (const Net* const own = GetNetOnBoard(fill)) return nets_.count(own) ? own : nullptr;
  const Net* net = nullptr;
  const auto isPinOfNet = [this](const PrimitiveHeader* near) {
    return near->Kind == RecordKind::Pad && nets_.count(near->Net);
  };
  // Each touching pad overwrites the last, so among pads of several nets the one visited last
  // decides.
  ForEachTouching(fill, isPinOfNet, [&](CopperPiece pad) { net = pad.Record->Net; });
  return net;
}

void DesignWriter::WriteWiring() {
  const auto track = [this](Track* t) { WriteTrack(t); };
  const auto via = [this](Via* v) { WriteVia(v); };
  const auto fill = [this](Fill* f) { WriteFill(f); };
  const auto arc = [this](Arc* a) { WriteArc(a); };
  Open("(wiring");
  ForEachSignalTrack(track);
  ForEachTrackOnLayer(track, MultiLayer);
  ForEachPad([this](Pad* pad) { WriteBoardPad(pad); });
  ForEachSignalFill(fill);
  ForEachFillOnLayer(fill, MultiLayer);
  ForEachSignalArc(arc);
  ForEachArcOnLayer(arc, MultiLayer);
  ForEachVia(via);
  // The walks above take MultiLayer apart from the signal layers; copper inside components comes
  // here, through the same visitors.
  ForEachComponent([&](Component* component) {
    ForEachComponentPrimitive(
        component, arc, fill, [](Pad*) {}, [](TextString*) {}, track, via);
  });
  ForEachCopperText([this](const TextString* text) { WriteText(text); });
  Close();
}

}  // namespace kdx
