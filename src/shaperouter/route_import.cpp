// route_import.cpp: reads wires, vias and what they join, net by net. A wire waits for the record that says which pins
// it joins.
#include "shaperouter/route_import.h"

#include <array>
#include <map>
#include <optional>
#include <unordered_map>
#include <unordered_set>
#include <vector>

#include "boarddb/connection.h"
#include "boarddb/constructors.h"
#include "boarddb/lists.h"
#include "boarddb/net.h"
#include "boarddb/pad.h"
#include "boarddb/recorders.h"
#include "boarddb/settings.h"
#include "boarddb/templates.h"
#include "boarddb/track.h"
#include "boarddb/undo.h"
#include "boarddb/via.h"
#include "boarddb/walks.h"
#include "common/messages.h"
#include "common/progress.h"
#include "common/strings.h"
#include "common/units.h"
#include "netlist/net_parts.h"
#include "platform/files.h"
#include "shaperouter/design_names.h"

namespace kdx {

namespace {

constexpr int shapeRouter = 8;  // who routed a connection

int LayerFromName(std::string_view name) {
  static const std::map<std::string, int, std::less<>> layers = [] {
    std::map<std::string, int, std::less<>> known;
    for (int layer = TopLayer; layer <= BottomLayer; ++layer) known[DesignLayerName(layer)] = layer;
    return known;
  }();
  const auto found = layers.find(name);
  return found == layers.end() ? int(MultiLayer) : found->second;
}

// Words, and the brackets that close lists; those that open them say nothing. A record begins with a word of its own.
class Tokens {
 public:
  explicit Tokens(std::string_view text) : text_(text) {}

  bool IsAtEnd() const { return at_ >= text_.size(); }
  std::string_view Next() {
    while (!IsAtEnd() && (IsBlank(text_[at_]) || text_[at_] == '(')) Advance();
    if (IsAtEnd()) return {};
    const std::size_t start = at_;
    if (text_[at_] == ')') return text_.substr(at_++, 1);
    while (!IsAtEnd() && !IsBlank(text_[at_]) && text_[at_] != ')') ++at_;
    return text_.substr(start, at_ - start);
  }
  std::string_view Peek() {
    const std::size_t at = at_;
    const std::string_view token = Next();
    at_ = at;
    return token;
  }
  void SkipLine() {
    while (!IsAtEnd() && text_[at_] != '\n') ++at_;
  }

 private:
  static bool IsBlank(char c) { return c == ' ' || c == '\t' || c == '\r' || c == '\n'; }
  void Advance() {
    if (text_[at_++] == '\n') StepProgress();
  }
  std::string_view text_;
  std::size_t at_ = 0;
};

class RouteReader {
 public:
  explicit RouteReader(std::string_view text) : tokens_(text) {
    const PinReferences references;
    ForEachNet([&](Net* net) {
      nets_.emplace(MakeSafeName(net->Name), net);
      ForEachNodeInList(
          [&](NetNode* node) {
            const Pad* pad = GetNodeRealPad(node);
            if (!pad || !pad->Owner) return;
            pins_.emplace(std::pair(net, references.ReferenceOf(node)), node);
            const std::string designator(
                CutText(MakeSafeName(pad->Owner->Designator ? pad->Owner->Designator->Text : ""), 8));
            pins_.emplace(std::pair(net, designator + "-" + std::string(CutText(MakeSafeName(pad->Name), 4))), node);
          },
          net->Nodes);
    });
  }

  bool Read() {
    while (!tokens_.IsAtEnd() && !OperationAborted) {
      const std::string_view token = tokens_.Next();
      if (token == "resolution")
        ReadResolution();
      else if (token == "padstack")
        ReadPadstack();
      else if (token == "rule")
        SkipList();
      else if (token == "Net" || token == "net")
        ReadNet();
      else if (token == "wire")
        ReadWire();
      else if (token == "via")
        ReadVia();
      else if (token == "connect")
        ReadConnect();
      else if (token != ")")
        tokens_.SkipLine();
    }
    AddLoose(previousWire_);
    AddLoose(pending_);
    ForEachNet([this](Net* net) { FinishNet(net); });
    return !isUnmatched_;
  }

 private:
  struct Stack {
    std::optional<int> First, Second;
    Length Size = 0;
  };

  double Number() {
    const auto number = ParseWholeNumber(tokens_.Next());
    return number ? *number : 0;
  }
  Length Coordinate() { return HoldToBoard(Number() * scale_ * unitsPerMil); }
  // To the bracket that ends the list which is being read.
  void SkipList() {
    int depth = 1;
    while (depth > 0 && !tokens_.IsAtEnd()) {
      const std::string_view line = tokens_.Next();
      depth -= line == ")";
    }
  }

  void ReadResolution() {
    scale_ = tokens_.Next() == "INCH" ? 1000 : 1;
    if (const double count = Number(); count > 0) scale_ /= count;
    tokens_.SkipLine();
  }

  static int StackNumber(std::string_view name) {
    const auto number = name.size() > 1 ? ParseWholeNumber(name.substr(1)) : std::nullopt;
    return number.value_or(0);
  }

  void ReadPadstack() {
    Stack& stack = stacks_[StackNumber(tokens_.Next())];
    tokens_.SkipLine();
    while (tokens_.Peek() == "shape") {
      tokens_.Next();
      tokens_.Next();
      const int layer = LayerFromName(tokens_.Next());
      (stack.First ? stack.Second : stack.First) = layer;
      stack.Size = Coordinate();
      tokens_.SkipLine();
    }
    tokens_.SkipLine();
  }

  void ReadNet() {
    AddLoose(previousWire_);
    Flush();
    const auto found = nets_.find(std::string(DecodeText(tokens_.Next())));
    tokens_.SkipLine();
    net_ = found == nets_.end() ? nullptr : found->second;
    while (Connection* connection = FirstNetConnection(net_)) {
      RemoveConnection(connection);
      RecordDeleted(RecordKind::Connection, connection);
    }
  }

  void ReadWire() {
    AddLoose(previousWire_);
    previousWire_ = std::exchange(pending_, {});
    if (tokens_.Next() != "path") return tokens_.SkipLine();
    Track track = TrackTemplate;
    track.Layer = static_cast<std::int16_t>(LayerFromName(tokens_.Next()));
    track.Width = std::max(Coordinate(), 1);
    track.UserPlaced = false;
    std::vector<WorldPoint> points;
    while (!tokens_.IsAtEnd() && tokens_.Peek() != ")") {
      const Length x = Coordinate();
      if (tokens_.IsAtEnd() || tokens_.Peek() == ")") break;
      points.push_back({x, Coordinate()});
    }
    tokens_.Next();
    for (std::size_t n = 1; n < points.size(); ++n) {
      track.X1 = points[n - 1].X;
      track.Y1 = points[n - 1].Y;
      track.X2 = points[n].X;
      track.Y2 = points[n].Y;
      // A step that was drawn as two sides of a slanted one.
      if (n > 1 && track.X1 != track.X2 && track.Y1 != track.Y2 &&
          (track.X2 == points[n - 2].X || track.Y2 == points[n - 2].Y)) {
        track.X1 = points[n - 2].X;
        track.Y1 = points[n - 2].Y;
      }
      if (Track* made = NewTrack(track)) pending_.push_back(made);
    }
  }

  void Add(Track* track, Connection* connection) {
    SetNet(track, net_);
    if (connection) SetCopperConnection(track, connection);
    AddTrackRecorded(track);
    ends_.emplace(std::tuple(int(track->Layer), track->X1, track->Y1), connection);
    ends_.emplace(std::tuple(int(track->Layer), track->X2, track->Y2), connection);
  }
  void AddLoose(std::vector<Track*>& tracks) {
    isUnmatched_ |= !tracks.empty();
    for (Track* track : std::exchange(tracks, {})) Add(track, nullptr);
  }
  void Flush() {
    isUnmatched_ |= !pending_.empty() && !connection_;
    for (Track* track : std::exchange(pending_, {})) Add(track, connection_);
    connection_ = nullptr;
    savedNode_ = nullptr;
  }

  void ReadVia() {
    Via via = ViaTemplate;
    via.DrillPair = 0;
    const auto stack = stacks_.find(StackNumber(tokens_.Next()));
    via.X = Coordinate();
    via.Y = Coordinate();
    via.HoleSize = GetRouterSettings().ViaHole;
    std::string_view token = tokens_.Peek();
    while (token == "attr" || token == "net" || token == "type") {
      SkipList();
      token = tokens_.Peek();
    }
    Via* made = NewVia(via);
    if (!made) return tokens_.SkipLine();
    if (stack != stacks_.end() && stack->second.Size > 0) {
      made->Diameter = stack->second.Size;
      if (stack->second.First && stack->second.Second)
        SetViaLayerPair(made, *stack->second.First, *stack->second.Second);
    }
    SetNet(made, net_);
    if (token == "contact") {
      tokens_.Next();
      PlaceContact(*made, tokens_.Next());
      FreeVia(made);
    } else {
      const auto end = ends_.find(std::tuple(GetViaFirstLayer(made), made->X, made->Y));
      if (end != ends_.end() && end->second) SetCopperConnection(made, end->second);
      AddViaRecorded(made);
    }
    tokens_.SkipLine();
  }

  // A pad that touches a plane; one from an earlier run is left alone.
  void PlaceContact(const Via& via, std::string_view plane) {
    Pad pad = PadTemplate;
    for (int number = 0; number < 4; ++number)
      if (plane == DesignLayerName(FirstPlaneLayer + number) || number == 3) {
        pad.PlaneConnection = static_cast<std::uint8_t>(3 * number + 1);
        break;
      }
    bool isThere = false;
    ForEachPadInRect(
        [&](Pad* other) {
          isThere |= other->X == via.X && other->Y == via.Y && other->Net == net_ &&
                     other->PlaneConnection == pad.PlaneConnection;
        },
        via.X, via.Y, via.X, via.Y, MultiLayer);
    if (isThere) return;
    pad.X = via.X;
    pad.Y = via.Y;
    pad.HoleSize = via.HoleSize;
    pad.Layer = MultiLayer;
    pad.TopShape = pad.MidShape = pad.BottomShape = RoundShape;
    pad.TopSizeX = pad.TopSizeY = pad.MidSizeX = pad.MidSizeY = pad.BottomSizeX = pad.BottomSizeY = via.Diameter;
    Pad* made = NewPad(pad);
    if (!made) return;
    SetNet(made, net_);
    AddPadRecorded(made);
  }

  Connection* Connect(NetNode* a, NetNode* b) {
    Connection* connection = NewConnection();
    if (!connection) return nullptr;
    SetConnectionNodeA(connection, a);
    SetConnectionNodeB(connection, b);
    AddConnection(connection);
    RecordCreated(RecordKind::Connection, connection);
    return connection;
  }

  void ReadConnect() {
    std::vector<NetNode*> found;
    bool isWire = false;
    while (tokens_.Peek() == "terminal") {
      tokens_.Next();
      const std::string_view kind = tokens_.Next();
      isWire |= kind == "wire";
      if (kind == "pin" || kind == "smd") {
        const auto node = pins_.find(std::pair(net_, std::string(DecodeText(tokens_.Next()))));
        if (node != pins_.end()) {
          if (found.size() < 2) found.push_back(node->second);
          named_.insert(GetNodeRealPad(node->second));
        }
      }
      for (int lists = 2; lists > 0; --lists) {
        while (!tokens_.IsAtEnd() && tokens_.Next() != ")") {
        }
      }
    }
    if (!isWire && found.size() == 2) {
      AddLoose(previousWire_);
      connection_ = Connect(found[0], found[1]);
      Flush();
    } else if (!isWire && found.size() == 1) {
      NetNode* const saved = std::exchange(savedNode_, found[0]);
      if (saved && GetNodeNet(saved) == GetNodeNet(found[0]) && saved != found[0]) {
        connection_ = Connect(saved, found[0]);
        for (Track* track : std::exchange(previousWire_, {})) Add(track, connection_);
        Flush();
      } else if (saved) {
        AddLoose(previousWire_);
      }
    }
    pending_.insert(pending_.end(), previousWire_.begin(), previousWire_.end());
    previousWire_.clear();
    if (isWire) Flush();
  }

  void FinishNet(Net* net) {
    JoinNetParts(net);
    ForEachConnectionInList(
        [this](Connection* connection) {
          const bool isRouted =
              named_.count(GetConnectionRealPadA(connection)) && named_.count(GetConnectionRealPadB(connection));
          isRouted ? SetConnectionRouted(connection, shapeRouter) : ClearConnectionRouted(connection);
        },
        net->Connections);
  }

  struct PairHash {
    std::size_t operator()(const std::pair<Net*, std::string>& key) const {
      return std::hash<Net*>()(key.first) * 31 + std::hash<std::string>()(key.second);
    }
  };

  Tokens tokens_;
  double scale_ = 1;  // mils in one unit of the file
  std::unordered_map<std::string, Net*> nets_;
  std::unordered_map<std::pair<Net*, std::string>, NetNode*, PairHash> pins_;
  std::map<int, Stack> stacks_;
  std::map<std::tuple<int, Length, Length>, Connection*> ends_;
  std::unordered_set<const Pad*> named_;  // by the file, as ends of routes
  Net* net_ = nullptr;
  std::vector<Track*> pending_, previousWire_;
  Connection* connection_ = nullptr;
  NetNode* savedNode_ = nullptr;
  bool isUnmatched_ = false;
};

bool HasRoutes(std::string_view text) {
  for (Tokens tokens(text); !tokens.IsAtEnd(); tokens.SkipLine()) {
    const std::string_view first = tokens.Next();
    if (first == "Net" || first == "net" || first == "wire") return true;
  }
  return false;
}

void RemoveRoutedCopper() {
  ForEachConnection([](Connection* connection) { RestoreConnectionEnds(connection); });
  const auto remove = [](auto* copper) {
    if (!copper->Net) return;
    RemoveRecord(copper);
    RecordDeleted(copper->Kind, copper);
  };
  ForEachSignalTrack(remove);
  ForEachVia(remove);
}

}  // namespace

RouteImport ReadRouteFile(const std::string& fileName) {
  const std::optional<std::string> text = ReadWholeFile(fileName);
  if (!text) {
    ReportUnreadableFile();
    return RouteImport::Unreadable;
  }
  if (!HasRoutes(*text)) return RouteImport::NoRoutes;
  const ProgressPhase phase("Loading " + fileName + " (Shape Based Routes)",
                            int(std::count(text->begin(), text->end(), '\n')), true);
  const UndoRecordingScope recording;
  const AbortAside whole;
  RemoveRoutedCopper();
  return RouteReader(*text).Read() ? RouteImport::Done : RouteImport::Unmatched;
}

}  // namespace kdx
