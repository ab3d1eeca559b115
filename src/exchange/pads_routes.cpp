// pads_routes.cpp: the nets, their connections, and the way that each has been routed.
#include "boarddb/connection.h"
#include "boarddb/net.h"
#include "boarddb/templates.h"
#include "boarddb/via.h"
#include "common/messages.h"
#include "common/options.h"
#include "exchange/foreign_records.h"
#include "exchange/pads_import.h"

namespace kdx {

namespace {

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
    if (!net) return {};
    net->TrackWidth = line.Distance();
    char state = 'U';
    while (text_.GoesOn()) {
      PadsLine connection = text_.Line();
      if (!connection.HasMore()) break;
      ReadConnection(net, connection, state);
    }
  }
  return {};
}

NetNode* PadsReader::NodeOf(Net* net, std::string_view componentAndPin) {
  const std::string name = DecodeText(componentAndPin);
  const std::size_t cut = std::min(name.find('.'), name.size());
  const auto pin = pins_.find(UpperCase(name.substr(0, cut)) + name.substr(cut));
  Pad* const pad = pin == pins_.end() ? nullptr : pin->second;
  if (!pad || (pad->Net && pad->Net != net)) {
    TellMissing("Component Or Pin : " + name);
    return nullptr;
  }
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
    state == 'R' ? MarkConnectionRouted(connection, foreignRouter) : MarkConnectionUnrouted(connection);
  }
  ReadPath(net, connection, state);
}

void PadsReader::ReadPath(Net* net, Connection* connection, char state) {
  std::optional<WorldPoint> previous;
  int previousLevel = 0, previousLayer = BottomLayer;
  Length width = Options->CurrentTrackWidth;
  while (text_.GoesOn()) {
    PadsLine line = text_.Line();
    if (!line.HasMore()) return;
    WorldPoint at;
    at.X = HoldToBoard(double(line.Distance()) + Origin.X);
    at.Y = HoldToBoard(double(line.Distance()) + Origin.Y);
    const std::string code = UpperCase(line.Word());
    if (const Length given = line.Distance(); given > 0) width = given;
    const std::size_t digits = std::min(code.find_first_of("0123456789"), code.size());
    const auto number = ParseWholeNumber(std::string_view(code).substr(digits));
    const int level = digits < code.size() && number ? *number : -1;  // -1: none was given
    const int layer = level == -1 ? int(BottomLayer) : LayerOfLevel(level);

    if (previous && state != 'U') {
      if (state == 'P' && previousLevel == 0) {
        MoveConnectionEndTo(previous->X, previous->Y, previousLayer, net, connection, true);
        MoveConnectionEndTo(at.X, at.Y, previousLayer, net, connection, false);
      } else {
        Track track = TrackTemplate;
        track.X1 = previous->X;
        track.Y1 = previous->Y;
        track.X2 = at.X;
        track.Y2 = at.Y;
        track.Width = std::max(width, 1);
        track.Layer = static_cast<std::int16_t>(previousLayer);
        track.UserPlaced = true;
        if (Track* made = PlaceForeign(NewTrack, track)) {
          SetNet(made, net);
          SetCopperConnection(made, connection);
        }
      }
      // Level 0 stands for a way that isn't routed: it needs no via, unless one is named.
      const bool isVia = (level != 0 && previousLevel != 0) || digits > 0;
      if (level != endLevel && layer != previousLayer && isVia)
        PlaceVia(at, net, connection, code.starts_with('B'), previousLayer, layer);
    }
    if (level == endLevel) return;
    previous = at;
    previousLevel = level;
    previousLayer = layer;
  }
}

void PadsReader::PlaceVia(WorldPoint at, Net* net, Connection* connection, bool isBuried, int layerA, int layerB) {
  Via image = ViaTemplate;
  image.X = at.X;
  image.Y = at.Y;
  image.Diameter = Options->CurrentViaSize;
  image.HoleSize = Options->CurrentViaHole;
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
  const auto [first, last] = std::minmax(layerA, layerB);
  ViasMadeThrough += GetViaFirstLayer(via) != first || GetViaLastLayer(via) != last;
}

}  // namespace kdx
