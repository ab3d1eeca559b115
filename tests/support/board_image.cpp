// board_image.cpp: everything that a board holds, as text.
#include "support/board_image.h"

#include <iomanip>
#include <sstream>

#include "boarddb/net.h"
#include "boarddb/walks.h"

using namespace kdx;

namespace {

class Writer {
 public:
  Writer() { out_ << std::setprecision(17); }

  void Put(const char* name, const auto& value) { out_ << ' ' << name << '=' << +value; }
  void Put(const char* name, const std::string& value) { out_ << ' ' << name << "='" << value << '\''; }
  void Point(const char* name, Length x, Length y) { out_ << ' ' << name << "=(" << x << ',' << y << ')'; }
  std::string Text() const { return out_.str(); }

 private:
  std::ostringstream out_;
};

void PutHeader(Writer& w, const PrimitiveHeader& p, const LinkText& link) {
  w.Put("status", p.Status & 0x8010);
  w.Put("layer", p.Layer);
  w.Put("unlocked", p.Unlocked);
  w.Put("net", link(p.Net));
  w.Put("owner", link(p.Owner));
}

}  // namespace

std::string DescribeRecord(const Record* record, const LinkText& link) {
  Writer w;
  switch (record->Kind) {
    case RecordKind::Pad: {
      const auto& p = static_cast<const Pad&>(*record);
      w.Put("pad", p.Name);
      PutHeader(w, p, link);
      w.Point("at", p.X, p.Y);
      w.Point("top", p.TopSizeX, p.TopSizeY);
      w.Point("mid", p.MidSizeX, p.MidSizeY);
      w.Point("bottom", p.BottomSizeX, p.BottomSizeY);
      w.Put("hole", p.HoleSize);
      w.Put("shapes", p.TopShape * 100 + p.MidShape * 10 + p.BottomShape);
      w.Put("plane", p.PlaneConnection);
      w.Put("rotation", p.Rotation);
      w.Point("masks", p.SolderMaskExpansion, p.PasteMaskExpansion);
      w.Point("relief", p.ReliefConductorWidth, p.ReliefAirGap);
      w.Put("entries", p.ReliefEntries);
      w.Put("clearance", p.PlaneClearance);
      w.Put("proxy", link(p.ProxyNode));
      break;
    }
    case RecordKind::Track: {
      const auto& p = static_cast<const Track&>(*record);
      w.Put("track", p.Width);
      PutHeader(w, p, link);
      w.Point("from", p.X1, p.Y1);
      w.Point("to", p.X2, p.Y2);
      w.Put("connection", link(p.Connection));
      w.Put("polygon", link(p.Polygon));
      w.Put("user", p.UserPlaced);
      w.Put("teardrop", p.Teardrop);
      break;
    }
    case RecordKind::Via: {
      const auto& p = static_cast<const Via&>(*record);
      w.Put("via", p.Diameter);
      PutHeader(w, p, link);
      w.Point("at", p.X, p.Y);
      w.Put("hole", p.HoleSize);
      w.Put("pair", p.DrillPair);
      w.Point("mask", p.SolderMaskExpansion, p.PlaneClearance);
      w.Put("connection", link(p.Connection));
      w.Put("user", p.UserPlaced);
      break;
    }
    case RecordKind::String: {
      const auto& p = static_cast<const TextString&>(*record);
      w.Put("text", p.Text);
      PutHeader(w, p, link);
      w.Point("at", p.X, p.Y);
      w.Point("box", p.BoxX1, p.BoxY1);
      w.Point("to", p.BoxX2, p.BoxY2);
      w.Point("height", p.Height, p.LineWidth);
      w.Put("rotation", p.Rotation);
      w.Put("font", p.Font);
      w.Put("mirrored", p.Mirrored);
      break;
    }
    case RecordKind::Fill: {
      const auto& p = static_cast<const Fill&>(*record);
      w.Put("fill", 0);
      PutHeader(w, p, link);
      w.Point("from", p.X1, p.Y1);
      w.Point("to", p.X2, p.Y2);
      w.Put("polygon", link(p.Polygon));
      break;
    }
    case RecordKind::Arc: {
      const auto& p = static_cast<const Arc&>(*record);
      w.Put("arc", p.Radius);
      PutHeader(w, p, link);
      w.Point("centre", p.X, p.Y);
      w.Put("width", p.Width);
      w.Put("start", p.StartAngle);
      w.Put("end", p.EndAngle);
      w.Point("from", p.StartX, p.StartY);
      w.Point("to", p.EndX, p.EndY);
      w.Put("connection", link(p.Connection));
      w.Put("polygon", link(p.Polygon));
      break;
    }
    case RecordKind::Component: {
      const auto& p = static_cast<const Component&>(*record);
      w.Put("component", p.Pattern);
      PutHeader(w, p, link);
      w.Point("at", p.X, p.Y);
      w.Point("box", p.BoxX1, p.BoxY1);
      w.Point("to", p.BoxX2, p.BoxY2);
      w.Put("rotation", p.Rotation);
      w.Put("shown", p.ShowDesignator * 2 + p.ShowComment);
      w.Put("primitivesLocked", p.PrimitivesLocked);
      w.Put("designator", link(p.Designator));
      w.Put("comment", link(p.Comment));
      break;
    }
    case RecordKind::Connection: {
      const auto& p = static_cast<const Connection&>(*record);
      w.Put("connection", p.Flags);
      w.Put("by", p.RoutedBy);
      w.Put("a", link(p.NodeA));
      w.Put("b", link(p.NodeB));
      break;
    }
    case RecordKind::Node: {
      const auto& p = static_cast<const NetNode&>(*record);
      w.Put("node", link(p.Pad));
      w.Put("component", link(p.Component));
      break;
    }
    case RecordKind::Net: {
      const auto& p = static_cast<const Net&>(*record);
      w.Put("net", p.Name);
      w.Point("widths", p.TrackWidth, p.ViaSize);
      w.Put("topology", p.Topology);
      w.Put("priority", p.Priority);
      w.Put("class", p.Class);
      w.Point("plane", p.PlaneLayer, p.PlaneStyle);
      w.Put("colour", p.Colour);
      w.Put("start", link(GetNetStartNode(&p)));
      w.Put("end", link(GetNetEndNode(&p)));
      break;
    }
    case RecordKind::Polygon: {
      const auto& p = static_cast<const Polygon&>(*record);
      w.Put("polygon", p.LastVertex);
      PutHeader(w, p, link);
      w.Put("options", p.RemoveDeadCopper + p.SurroundWithOctagons * 2 + p.HatchAsFills * 4 + p.PourOverSameNet * 8 +
                           p.HorizontalHatch * 16 + p.VerticalHatch * 32);
      w.Point("grid", p.Grid, p.TrackWidth);
      w.Point("box", p.BoxX1, p.BoxY1);
      w.Point("to", p.BoxX2, p.BoxY2);
      for (int i = 0; i <= p.LastVertex; ++i) {
        w.Point("vertex", p.Vertices[i].X, p.Vertices[i].Y);
        if (p.CornerArcs[i]) w.Put("corner", DescribeRecord(p.CornerArcs[i], link));
      }
      break;
    }
    default: break;
  }
  return w.Text();
}

BoardImage TakeBoardImage() {
  BoardImage image;
  const LinkText address = [](const Record* record) {
    return record ? std::to_string(reinterpret_cast<std::uintptr_t>(record)) : std::string();
  };
  std::string place;
  const auto take = [&](Record* record) {
    const std::string text = place + DescribeRecord(record, address);
    const bool twice = !image.emplace(record, text).second;
    if (twice) image[record] += " in two lists";
  };
  for (int layer = 1; layer <= layerCount; ++layer) {
    place = "on layer " + std::to_string(layer) + ':';
    ForEachTrackOnLayer(take, layer);
    ForEachPadOnLayer(take, layer);
    ForEachArcOnLayer(take, layer);
    ForEachFillOnLayer(take, layer);
    ForEachStringOnLayer(take, layer);
    ForEachPolygonOnLayer(take, layer);
  }
  place = "on the board:";
  ForEachVia(take);
  ForEachComponent([&](Component* component) {
    place = "on the board:";
    take(component);
    place = "in component " + address(component) + ':';
    for (TextString* text : {component->Designator, component->Comment})
      if (text) take(text);
    ForEachComponentPrimitive(component, take);
  });
  ForEachNet([&](Net* net) {
    place = "on the board:";
    take(net);
    place = "in net " + address(net) + ':';
    ForEachNodeInList(take, net->Nodes);
    ForEachConnectionInList(take, net->Connections);
    ForEachPrimitiveOfNet(net, [&](PrimitiveHeader* copper) { image[copper] += " of net " + address(net); });
  });
  // Tracks and vias of the board must also be found where they lie.
  for (auto& [record, text] : image) {
    if (record->Kind != RecordKind::Track && record->Kind != RecordKind::Via) continue;
    if (static_cast<const PrimitiveHeader*>(record)->Owner) continue;
    bool found = false;
    const auto look = [&found, record = record](const Record* near) { found |= near == record; };
    if (record->Kind == RecordKind::Track) {
      const auto& track = static_cast<const Track&>(*record);
      ForEachTrackInRect(look, track.X1, track.Y1, track.X1, track.Y1, track.Layer);
    } else {
      const auto& via = static_cast<const Via&>(*record);
      ForEachViaInXRange(look, via.X, via.Y, via.X, via.Y, via.Layer);
    }
    if (!found) text += " in the wrong bucket";
  }
  return image;
}

std::string CompareBoards(const BoardImage& expected, const BoardImage& found) {
  std::string report;
  int lines = 0;
  const auto add = [&](const std::string& line) {
    if (++lines <= 6) report += line + '\n';
  };
  for (const auto& [record, text] : expected) {
    const auto other = found.find(record);
    if (other == found.end())
      add("missing: " + text);
    else if (other->second != text)
      add("expected: " + text + "\n   found: " + other->second);
  }
  for (const auto& [record, text] : found)
    if (!expected.contains(record)) add("too much: " + text);
  return report;
}

std::string DescribeBoardInOrder() {
  std::map<const Record*, std::string> names;
  const auto name = [&names](const char* kind) {
    return [&names, kind, number = 0](Record* record) mutable { names[record] = kind + std::to_string(++number); };
  };
  ForEachComponent(name("component "));
  ForEachNet(name("net "));
  ForEachPolygon(name("polygon "));
  ForEachNode(name("node "));
  ForEachConnection(name("connection "));
  ForEachPad(name("pad "));
  ForEachOwnedPad(name("member pad "));
  const LinkText link = [&](const Record* record) {
    const auto found = names.find(record);
    return found == names.end() ? std::string() : found->second;
  };
  std::string text;
  const auto put = [&](Record* record) { text += DescribeRecord(record, link) + '\n'; };
  ForEachComponent([&](Component* component) {
    put(component);
    for (TextString* string : {component->Designator, component->Comment})
      if (string) put(string);
    ForEachComponentPrimitive(component, put);
  });
  ForEachPolygon(put);
  ForEachString(put);
  ForEachTrack(put);
  ForEachFill(put);
  ForEachArc(put);
  ForEachVia(put);
  ForEachPad(put);
  ForEachNet([&](Net* net) {
    put(net);
    ForEachNodeInList(put, net->Nodes);
    ForEachConnectionInList(put, net->Connections);
  });
  return text;
}
