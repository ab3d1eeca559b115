// pads_routes.cpp: the nets, their connections, and the way that each has been routed.
#include "boarddb/connection.h"
#include "boarddb/net.h"
#include "boarddb/templates.h"
#include "boarddb/via.h"
#include "common/options.h"
#include "exchange/foreign_records.h"
#include "exchange/pads_import.h"

namespace kdx {

namespace {

// A corner of endLevel closes its path in ReadPath and gets no via.
constexpr int endLevel = 31, foreignRouter = 99;

}  // namespace

// The section goes on to the end of the file.
std::string PadsReader::ReadRoutes() {
  while (text_.GoesOn()) {
    const std::string word = UpperCase(text_.Word());
    if (word.find("*END*") != std::string::npos) return word;
    if (word.find("*SIG") == std::string::npos) {
      text_.Line();
      continue;
    }
    const std::string name = text_.Word();
    PadsLine line = text_.Line();
    Net* net = names_.NetOf(name);
    // Without a net the rest of the file is left unread.
    if (!net) return {};
    net->TrackWidth = line.Distance();
    // Passed by reference through the connections of one signal: a connection that names no state
    // takes that of the one before it, and each signal starts again as unrouted.
    char state = 'U';
    while (text_.GoesOn() && !text_.IsAtStar()) {
      PadsLine connection = text_.Line();
      if (connection.HasMore()) ReadConnection(net, connection, state);
    }
  }
  return {};
}

// "U1.7" is cut into "U1" and ".7", and only the first goes into capitals, as in the keys of
// PlacePads. A name without a dot matches nothing, since every key has one, and is reported.
NetNode* PadsReader::NodeOf(Net* net, std::string_view componentAndPin) {
  const std::string name = DecodeText(componentAndPin);
  const std::size_t cut = std::min(name.find('.'), name.size());
  const auto pin = pins_.find(UpperCase(name.substr(0, cut)) + name.substr(cut));
  Pad* const pad = pin == pins_.end() ? nullptr : pin->second;
  if (!pad || (pad->Net && pad->Net != net)) {
    NotMade.Add("Pins of nets that no component has, or that are in another net", name);
    return nullptr;
  }
  // One node for each net and pad, shared by all connections that meet there. If NewNode fails,
  // the entry stays null and the next call tries again.
  NetNode*& node = nodes_[{net, pad}];
  if (node) return node;
  node = NewNode();
  if (!node) return nullptr;
  SetNet(pad, net);
  SetNodePad(node, pad);
  SetNodeComponent(node, pad->Owner);
  LinkNode(node);
  return node;
}

// Copper between pins of which one is missing stays without a connection.
void PadsReader::ReadConnection(Net* net, PadsLine line, char& state) {
  NetNode* a = NodeOf(net, line.Word());
  NetNode* b = NodeOf(net, line.Word());
  const std::string word = UpperCase(line.Word());
  if (word.starts_with('R') || word.starts_with('P') || word.starts_with('U')) state = word[0];
  Connection* connection = a && b ? NewConnection() : nullptr;
  if (connection) {
    SetConnectionNodeA(connection, a);
    SetConnectionNodeB(connection, b);
    AddConnection(connection);
    // Only 'R' counts as routed; a way in state 'P' keeps its connection as unrouted, though its
    // finished stretches become tracks.
    state == 'R' ? MarkConnectionRouted(connection, foreignRouter) : MarkConnectionUnrouted(connection);
  }
  // Called even without a connection, as the corners that follow have to be used up; ReadRoutes
  // would otherwise take them for connections.
  ReadPath(net, connection, state);
}

// The code is a level with or without letters in front: "2" is level 2, and "B2" is the same level
// with a buried via named. Without digits there is no level, and the corner counts as on the
// bottom layer.
PadsReader::Corner PadsReader::ReadCorner(PadsLine& line, Length& width) const {
  Corner corner;
  corner.At.X = HoldToBoard(double(line.Distance()) + Origin.X);
  corner.At.Y = HoldToBoard(double(line.Distance()) + Origin.Y);
  const std::string code = UpperCase(line.Word());
  if (const Length given = line.Distance(); given > 0) width = given;
  const std::size_t digits = std::min(code.find_first_of("0123456789"), code.size());
  const auto level = ParseWholeNumber(std::string_view(code).substr(digits));
  if (digits < code.size() && level) corner.Level = *level;
  corner.Layer = corner.Level == Corner::noLevel ? int(BottomLayer) : LayerOfLevel(corner.Level);
  corner.NamesVia = digits > 0;
  corner.IsBuried = code.starts_with('B');
  return corner;
}

// Reads up to a blank line, a corner of endLevel or the next star. In state 'U' the corners are
// read but nothing is placed.
void PadsReader::ReadPath(Net* net, Connection* connection, char state) {
  std::optional<Corner> from;
  Length width = Options->CurrentTrackWidth;
  while (text_.GoesOn() && !text_.IsAtStar()) {
    PadsLine line = text_.Line();
    if (!line.HasMore()) return;
    const Corner to = ReadCorner(line, width);
    if (from && state != 'U') {
      // In a partly routed way, a stretch that begins at level 0 is the open part: the ends of the
      // connection move to its corners and no track is made.
      if (state == 'P' && from->Level == 0) {
        MoveConnectionEndTo(from->At.X, from->At.Y, from->Layer, net, connection, true);
        MoveConnectionEndTo(to.At.X, to.At.Y, from->Layer, net, connection, false);
      } else {
        PlaceTrack(*from, to, width, net, connection);
      }
      // Level 0 stands for a way that isn't routed: it needs no via, unless one is named.
      const bool isVia = (to.Level != 0 && from->Level != 0) || to.NamesVia;
      // The way goes on from this corner on the corner's own layer, so a change from level 1 to
      // level 2 needs its via here, provided the two give different layers.
      if (to.Level != endLevel && to.Layer != from->Layer && isVia)
        PlaceVia(to.At, net, connection, to.IsBuried, from->Layer, to.Layer);
    }
    if (to.Level == endLevel) return;
    from = to;
  }
}

// The track lies on the layer of the corner it starts from. The connection is null for copper
// whose pins were not both found.
void PadsReader::PlaceTrack(const Corner& from, const Corner& to, Length width, Net* net, Connection* connection) {
  Track image = TrackTemplate;
  image.X1 = from.At.X;
  image.Y1 = from.At.Y;
  image.X2 = to.At.X;
  image.Y2 = to.At.Y;
  image.Width = std::max(width, 1);
  image.Layer = static_cast<std::int16_t>(from.Layer);
  image.UserPlaced = true;
  Track* const track = PlaceForeign(NewTrack, image);
  if (!track) return;
  SetNet(track, net);
  SetCopperConnection(track, connection);
}

void PadsReader::PlaceVia(WorldPoint at, Net* net, Connection* connection, bool isBuried, int layerA, int layerB) {
  Via image = ViaTemplate;
  image.X = at.X;
  image.Y = at.Y;
  image.Diameter = Options->CurrentViaSize;
  image.HoleSize = Options->CurrentViaHole;
  // The file can describe its vias as decals of these names; the first pad stack then replaces the
  // sizes from the options.
  const PadsDecal* decal = FindDecal(isBuried ? "BURIEDVIA" : "STANDARDVIA");
  if (decal && !decal->PadStacks.empty()) {
    image.Diameter = std::max(decal->PadStacks.front().Top.Size, 1);
    image.HoleSize = decal->PadStacks.front().Drill;
  }
  Via* via = PlaceForeign(NewVia, image);
  if (!via) return;
  SetNet(via, net);
  SetCopperConnection(via, connection);
  if (!isBuried) return;
  SetViaLayerPair(via, layerA, layerB);
  // A way may go up or down: layers 3 and 2 are sorted to 2 and 3 before they are compared with
  // what the via really spans. A via with another span adds one to the count.
  const auto [first, last] = std::minmax(layerA, layerB);
  ViasMadeThrough += GetViaFirstLayer(via) != first || GetViaLastLayer(via) != last;
}

}  // namespace kdx
