// design_wiring.cpp: which pins each net joins, and the copper that is there.

#include "boarddb/component.h"
#include "boarddb/extents.h"
#include "boarddb/net.h"
#include "boarddb/pad.h"
#include "boarddb/settings.h"
#include "boarddb/via.h"
#include "boarddb/walks.h"
#include "common/strings.h"
#include "shaperouter/design_writer.h"

namespace kdx {

void DesignWriter::WriteNetwork() {
  Open("(network");
  ForEachNet([this](Net* net) {
    if (nets_.count(net)) WriteNet(net);
  });
  Close();
}

void DesignWriter::WriteNet(Net* net) {
  std::string line = Indent() + "(net " + pins_.NetName(net) + " (pins";
  ++depth_;
  int pinsOnLine = 0;
  ForEachNodeInList(
      [&](NetNode* node) {
        if (!node->Pad || IsProxyPad(node->Pad)) return;
        const std::string reference = pins_.ReferenceOf(node);
        if (reference.empty()) return;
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
      const std::string name = padstacks_.FindOrAddPadstack(PadstackEntry::RoundVia(net->ViaSize));
      Line("(use_via  " + name + BlindBuriedViaNames(net->ViaSize) + ")");
    }
    Line("(priority " + LongToStr(240 - 40 * net->Priority) + ")");
    Close();
  }
  if (net->PlaneLayer == MultiLayer && !settings.ReorderNets)
    ForEachConnectionInList(
        [&](Connection* connection) {
          const std::string a = pins_.ReferenceOf(connection->NodeA), b = pins_.ReferenceOf(connection->NodeB);
          if (!a.empty() && !b.empty() && a != b) Line("(fromto " + a + " " + b + ")");
        },
        net->Connections);
  for (const auto& [word, node] : {std::pair("(source ", GetNetStartNode(net)), {"(terminator ", GetNetEndNode(net)}})
    if (const std::string reference = node ? pins_.ReferenceOf(node) : std::string(); !reference.empty())
      Line(word + reference + ")");
  Close();
}

std::string DesignWriter::NetPart(const PrimitiveHeader* primitive) const {
  return nets_.count(primitive->Net) ? " (net " + pins_.NetName(primitive->Net) + ")" : std::string();
}

std::string DesignWriter::TypePart(const PrimitiveHeader* primitive, const Connection* connection) const {
  const bool isProtected =
      protectAll_ || !primitive->Unlocked || (!IsLinked(connection) && GetShapeRouterSettings().ProtectPreRoutes);
  return isProtected ? " (type protect)" : " (type normal)";
}

void DesignWriter::WriteTrack(Track* track) {
  if (!IsForRouter(track->Layer)) return;
  Line("(wire (path " + DesignLayerName(track->Layer) +
       Numbers({track->Width, track->X1, track->Y1, track->X2, track->Y2}) + ")" + NetPart(track) +
       TypePart(track, track->Connection) + ")");
}

void DesignWriter::WriteVia(Via* via) {
  const std::string name =
      padstacks_.FindOrAddPadstack(PadstackEntry::RoundVia(via->Diameter, GetViaFirstLayer(via), GetViaLastLayer(via)));
  Line("(via " + name + Numbers({via->X, via->Y}) + NetPart(via) + TypePart(via, via->Connection) + ")");
}

void DesignWriter::WriteBoardPad(Pad* pad) {
  if (IsProxyPad(pad) || !IsForRouter(pad->Layer)) return;
  Line("(via " + padstacks_.FindOrAddPadstack(StackOfBoardPad(pad)) + Numbers({pad->X, pad->Y}) + NetPart(pad) +
       TypePart(pad, nullptr) + ")");
}

void DesignWriter::WriteRectangle(const PrimitiveHeader* primitive, std::initializer_list<std::int64_t> corners) {
  if (!IsForRouter(primitive->Layer)) return;
  Line("(wire (rect " + DesignLayerName(primitive->Layer) + Numbers(corners) + ")" + NetPart(primitive) +
       TypePart(primitive, nullptr) + ")");
}

// A pad that the images leave out is an obstacle all the same.
void DesignWriter::WriteLonePad(const Pad* pad) {
  if (!GetShapeRouterSettings().MinimizePins || GetNetOnBoard(pad) || !IsForRouter(pad->Layer)) return;
  const auto size = [&](int layer) {
    return std::pair(GetPadSizeXOnLayer(pad, layer), GetPadSizeYOnLayer(pad, layer));
  };
  const auto write = [&](int layer) {
    WorldBox box = noBox;
    for (const WorldPoint& corner : GetPadCorners(pad, layer))
      box = UnionBox(box, {corner.X, corner.Y, corner.X, corner.Y});
    Line("(wire (rect " + DesignLayerName(layer) + Numbers({box.X1, box.Y1, box.X2, box.Y2}) + ") (type protect))");
  };
  if (pad->Layer != MultiLayer) return write(pad->Layer);
  if (size(TopLayer) != size(MultiLayer)) write(TopLayer);
  write(MultiLayer);
  if (size(BottomLayer) != size(MultiLayer)) write(BottomLayer);
}

void DesignWriter::WriteWiring() {
  const auto track = [this](Track* t) { WriteTrack(t); };
  const auto via = [this](Via* v) { WriteVia(v); };
  const auto pad = [this](Pad* p) { WriteBoardPad(p); };
  const auto lonePad = [this](Pad* p) { WriteLonePad(p); };
  const auto fill = [this](Fill* f) { WriteRectangle(f, {f->X1, f->Y1, f->X2, f->Y2}); };
  const auto string = [this](TextString* s) { WriteRectangle(s, {s->BoxX1, s->BoxY1, s->BoxX2, s->BoxY2}); };
  const auto arc = [this](Arc* a) {
    const std::int64_t reach = std::int64_t{a->Radius} + a->Width;
    WriteRectangle(a, {a->X - reach, a->Y - reach, a->X + reach, a->Y + reach});
  };
  Open("(wiring");
  ForEachSignalTrack(track);
  ForEachPad(pad);
  ForEachSignalFill(fill);
  ForEachSignalString(string);
  ForEachSignalArc(arc);
  ForEachVia(via);
  protectAll_ = true;
  ForEachComponent([&](Component* component) {
    for (TextString* text : {component->Designator, component->Comment})
      if (text && !IsHiddenText(text)) string(text);
    ForEachComponentPrimitive(component, arc, fill, lonePad, string, track, via);
  });
  Close();
}

}  // namespace kdx
