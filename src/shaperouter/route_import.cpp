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
#include "boarddb/designator_index.h"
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
#include "clearance/planes.h"
#include "clearance/record_shapes.h"
#include "clearance/sweeps.h"
#include "common/messages.h"
#include "common/progress.h"
#include "common/strings.h"
#include "common/units.h"
#include "files/board_check.h"
#include "netlist/joined_copper.h"
#include "netlist/net_parts.h"
#include "netlist/net_topology.h"
#include "netlist/redundant_copper.h"
#include "platform/files.h"
#include "platform/utf8.h"
#include "pour/pour.h"
#include "router/route_run.h"
#include "shaperouter/bracket_lists.h"
#include "shaperouter/design_names.h"
#include "shaperouter/old_copper.h"
#include "shaperouter/plane_nets.h"

namespace kdx {

namespace {

// Brings the routes of an outside router onto the board in two passes over the text. Survey only
// compares names with the board and settles whether the file is a session; Read depends on that
// and then changes the board. Read first takes off the replaceable copper, then makes tracks that
// wait until a connect record, a new net or the end of the file settles their connection. Last
// come plane ties, connections, fresh pours and a check of the tracks left without a stated
// connection.
int LayerFromName(std::string_view name) {
  static const std::map<std::string, int, std::less<>> layers = [] {
    std::map<std::string, int, std::less<>> known;
    for (int layer = TopLayer; layer <= BottomLayer; ++layer) known[DesignLayerName(layer)] = layer;
    return known;
  }();
  const auto found = layers.find(name);
  return found == layers.end() ? int(MultiLayer) : found->second;
}

// Keeps the state of one import. Call Survey before Read, because isSession_ is set only while
// surveying, and use an object for a single Read, since old copper, waiting wires and named pins
// pile up in it.
class RouteReader {
 public:
  explicit RouteReader(std::string_view text) : text_(text) { LearnNames(PinReferences()); }

  // Adds to the known names and forgets none, so a second call with other references widens what
  // matches. On equal keys emplace keeps the earlier entry.
  void LearnNames(const PinReferences& references) {
    ForEachComponent([&](Component* component) { parts_.insert(references.PartName(component)); });
    ForEachOwnedPad(
        [&](Pad* pad) { references_.insert(references.PartName(pad->Owner) + "-" + references.PinName(pad)); });
    ForEachNet([&](Net* net) {
      nets_.emplace(references.NetName(net), net);
      std::map<std::string, NetNode*> cut;  // some routers know only the first 8 characters of designators
      ForEachNodeInList(
          [&](NetNode* node) {
            const Pad* pad = GetNodeRealPad(node);
            if (!pad || !pad->Owner) return;
            pins_.emplace(std::pair(net, references.ReferenceOf(node)), node);
            const std::string designator(CutText(references.PartName(pad->Owner), cutDesignatorLength));
            const auto [known, isNew] = cut.emplace(designator + "-" + MakeSafeName(pad->Name), node);
            // Two pins of the net that share a shortened reference make it ambiguous. The null
            // keeps the reference known to the board but out of pins_, so no wire is joined to the
            // wrong pin.
            if (!isNew) known->second = nullptr;
          },
          net->Nodes);
      for (const auto& [reference, node] : cut) {
        references_.insert(reference);
        if (node) pins_.emplace(std::pair(net, reference), node);
      }
    });
  }

  // What can be said before anything is taken off the board.
  RouteImport Survey(RouteStrangers& strangers) {
    const RouteImport found = LookThrough(strangers);
    if (found != RouteImport::OtherBoard) return found;
    // The second look runs only after names failed to match, and accepts both the first spelling
    // and this one.
    LearnNames(PinReferences(PinReferences::Any));  // as designs once had them, and routers from elsewhere
    return LookThrough(strangers);
  }

  // With `hasStrangers`, what led to the pins of parts that are gone leads nowhere now.
  RouteImport Read(bool hasStrangers) {
    // Must come first: it fills old_ for Take, and leaves on the board just the copper that
    // IsThere has to compare with.
    RemoveRoutedCopper();
    BracketLists lists(text_);
    while (lists.Find() && !OperationAborted) ReadRecord(lists);
    // No connect record can follow any more, so both waiting wires become loose. This has to
    // happen before the loop over the nets, where TieToPlane changes net_, under which AddLoose
    // files them.
    AddLoose(previousWire_);
    AddLoose(pending_);
    if (OperationAborted) return RouteImport::Aborted;
    ForEachNet([this](Net* net) {
      // Ties come before FinishNet, so that the parts of the net are joined with the plane
      // contacts already in place.
      TieToPlane(net);
      FinishNet(net);
    });
    if (hasStrangers)
      for (auto& [net, copper] : loose_) {
        if (net) RemoveDeadEnds(net, copper);
        // Pieces no longer linked after the dead ends went are dropped from the list, or
        // JoinsNothing would judge copper that is off the board.
        std::erase_if(copper, [](const PrimitiveHeader* piece) { return !IsLinked(piece); });
      }
    // Pouring waits until the routes, vias and contacts are there, as the pours have to go around
    // them.
    if (OperationAborted || !PourAnew()) return RouteImport::Aborted;
    for (const auto& [net, copper] : loose_)
      if (JoinsNothing(net, copper)) return RouteImport::Unmatched;
    return RouteImport::Done;
  }

 private:
  RouteImport LookThrough(RouteStrangers& strangers) {
    strangers = {};
    std::unordered_set<std::string> named;
    const auto look = [&](const char* kind, const std::string& name, const auto& known) {
      // The kind is part of the key, so a net and a component of the same name count as two, while
      // repeats of one name count once.
      if (name.empty() || !named.insert(kind + name).second) return;
      if (!known.contains(name)) strangers.Names.push_back(kind + name);
    };
    BracketLists lists(text_);
    bool isAnyRoute = false, isNetKnown = false, isAnyRouteKnown = false;
    for (bool isFirst = true; lists.Find(); isFirst = false) {
      const std::string word = lists.Next();
      if (isFirst && word == "pcb") return RouteImport::NoRoutes;  // a design
      if (isFirst) isSession_ = word == "session";
      isAnyRoute |= word == "wire" || IsNet(word);
      if (IsNet(word)) {
        const std::string net = Name(lists);
        look("net ", net, nets_);
        isNetKnown = nets_.contains(net);
      }
      // In a session the wires stand in their net, elsewhere the net in its wire.
      isAnyRouteKnown |= isNetKnown && (isSession_ ? word == "wire" || word == "via" : IsNet(word));
      if (word == "place") look("component ", Name(lists), parts_);
      if (word == "terminal") look("pin ", PinOfTerminal(lists), references_);
    }
    if (!isAnyRoute) return RouteImport::NoRoutes;
    // Lists still open at the end of the text mean that its tail is missing.
    if (lists.Depth() > 0) return RouteImport::CutOff;
    // Strangers must be fewer than half of the distinct names: 4 of 10 are few, 5 of 10 are not.
    // At least one route of a known net is needed as well.
    strangers.AreFew = isAnyRouteKnown && 2 * strangers.Names.size() < named.size();
    return strangers.Names.empty() ? RouteImport::Done : RouteImport::OtherBoard;
  }

  void RemoveRoutedCopper() {
    ForEachConnection([](Connection* connection) { RestoreConnectionEnds(connection); });
    const auto remove = [this](auto* copper) {
      if (StaysUnderRoutes(copper)) return;
      // Kept before it is removed, so that the record outlives its removal and Take can return it
      // later.
      old_.Add(copper);
      RemoveRecorded(copper);
    };
    ForEachSignalTrack(remove);
    ForEachVia(remove);
  }

  // Whether the track's middle line runs along pieces that stay, one behind the other, or over fills. One that only
  // runs over the edge of another piece may be what joins it.
  bool IsThere(const Track& track) const {
    CopperPieces pieces;
    // Pads and vias do not count as cover: a track that ends on them is what connects them.
    const auto mayLieUnder = [&](const PrimitiveHeader* copper) {
      return copper->Net == net_ && copper->Kind != RecordKind::Pad && copper->Kind != RecordKind::Via &&
             StaysUnderRoutes(copper);
    };
    if (net_) ForEachTouching(&track, track.Layer, mayLieUnder, [&](CopperPiece piece) { pieces.push_back(piece); });
    const double x = double(track.X2) - track.X1, y = double(track.Y2) - track.Y1;
    // Off by the tolerance along both axes, a point is about 1.41 times as far away, which 1.5
    // covers.
    const double reach = 1.5 * Tolerance();  // aslant it may be off by more than along the axes
    const auto isCovered = [&](double part) {
      const ClearanceShape probe = CircleShape(track.X1 + part * x, track.Y1 + part * y, reach, track.Layer);
      const auto touchesFineLine = [&](auto line) {
        // Works on a copy, thinned to its middle line, so that a wide track beside the new one
        // does not pass for cover.
        line.Width = 1;
        return PrimitiveTouchesShape(&line, probe);
      };
      return std::ranges::any_of(pieces, [&](const CopperPiece& piece) {
        if (piece.Record->Kind == RecordKind::Track) return touchesFineLine(*static_cast<const Track*>(piece.Record));
        if (piece.Record->Kind == RecordKind::Arc) return touchesFineLine(*static_cast<const Arc*>(piece.Record));
        return PrimitiveTouchesShape(piece.Record, probe);
      });
    };
    std::vector<double> parts{0, 0.5, 1};  // and where a piece ends
    const auto add = [&](Length endX, Length endY) {
      // Projects the end onto the track as a share of its length: on a track from (0, 0) to (100,
      // 0), an end at (40, 3) gives 0.4. A track of no length gives 0 / 0, which fails both
      // comparisons and adds nothing.
      const double part = ((double(endX) - track.X1) * x + (double(endY) - track.Y1) * y) / (x * x + y * y);
      if (part > 0 && part < 1) parts.push_back(part);
    };
    for (const CopperPiece& piece : pieces)
      if (const auto* under = static_cast<const Track*>(piece.Record); under->Kind == RecordKind::Track)
        add(under->X1, under->Y1), add(under->X2, under->Y2);
    std::ranges::sort(parts);
    // Probes each share and the middle between neighbours, since cover can change where a piece
    // ends. Shares 0, 0.4, 0.5 and 1 are also probed at 0.2, 0.45 and 0.75.
    for (std::size_t n = 0; n < parts.size(); ++n)
      if (!isCovered(parts[n]) || (n > 0 && !isCovered((parts[n - 1] + parts[n]) / 2))) return false;
    return true;
  }
  bool IsThere(const Via& via) const {
    const auto isSame = [&](const PrimitiveHeader* copper) {
      if (copper->Net != net_ || copper->Kind != RecordKind::Via || !StaysUnderRoutes(copper)) return false;
      const auto* other = static_cast<const Via*>(copper);
      return std::abs(other->X - via.X) <= Mil(1) && std::abs(other->Y - via.Y) <= Mil(1);
    };
    bool isThere = false;
    if (net_) ForEachTouching(&via, TopLayer, isSame, [&](CopperPiece) { isThere = true; });
    return isThere;
  }

  // How far copper may be off when it comes back: half a unit of the file, and what routers round themselves.
  Length Tolerance() const { return HoldToBoard(std::min(scale_ / 2, 0.5) * unitsPerMil) + Mil(0.1); }
  Length Snapped(Length size, std::initializer_list<Length> usual) const {
    // The first usual size within the tolerance wins, and zero counts as not set. If the tolerance
    // is 0.15 mil, a width of 9.9 mil becomes a usual 10, so rounding does not leave odd widths on
    // the board.
    for (const Length known : usual)
      if (known > 0 && std::abs(size - known) <= Tolerance()) return known;
    return size;
  }

  // What was poured lay around the old routes.
  static bool PourAnew() {
    // The polygons are gathered first, so that the walk over the board is finished before pouring
    // changes its copper.
    std::vector<Polygon*> polygons;
    ForEachPolygon([&](Polygon* polygon) {
      if (LiesOnCopper(polygon)) polygons.push_back(polygon);
    });
    // Stops at the first polygon that fails; Read then reports Aborted.
    return std::ranges::all_of(polygons, PourPolygonAnew);
  }

  // Whether some of this copper leads from no pad of its net to another.
  static bool JoinsNothing(Net* net, const std::vector<PrimitiveHeader*>& copper) {
    if (!net) return true;
    CopperPieces pieces;
    ForEachNodeInList(
        [&](NetNode* node) {
          if (node->Pad && !IsProxyPad(node->Pad)) pieces.emplace_back(node->Pad);
        },
        net->Nodes);
    // The pads stand in front of this index. They take part in the joining, but only the copper
    // behind them is judged.
    const std::size_t pads = pieces.size();
    for (PrimitiveHeader* piece : copper) AddPieces(piece, pieces);
    JoinedCopper joined(net);
    joined.Separate(pieces);
    std::unordered_set<int> parts;
    return std::any_of(pieces.begin() + pads, pieces.end(), [&](const CopperPiece& piece) {
      const int part = joined.PartOf(piece);
      // The insert lets each part be counted once, however many pieces it has. A part with fewer
      // than two pads joins nothing.
      return parts.insert(part).second && joined.PadsOf(part).size() < 2;
    });
  }

  // First keeps the layer of the first shape, and Second is overwritten by each later one, so it
  // ends as the last. Size comes from round shapes; at zero, ReadVia falls back to the via size of
  // the settings.
  struct Stack {
    std::optional<int> First, Second;
    Length Size = 0;
  };

  static bool IsNet(std::string_view word) { return word == "Net" || word == "net"; }
  static std::string Name(BracketLists& lists) { return MakeSafeName(lists.Next()); }
  static std::string PinOfTerminal(BracketLists& lists, bool* isWire = nullptr) {  // empty when it is none
    std::string kind = lists.Next();
    // An empty word means that the kind stands in a list of its own, as in (terminal (pin R1-1)),
    // so that list is entered.
    if (kind.empty() && lists.FindWithin(lists.Depth())) kind = lists.Next();
    if (isWire) *isWire |= kind == "wire";
    return kind == "pin" || kind == "smd" ? Name(lists) : std::string();
  }

  // Nets, and lists that say nothing themselves, hold further records.
  void ReadRecord(BracketLists& lists) {
    // Taken before a reader goes deeper, so that Leave can skip what the reader left over. A net
    // returns without Leave, which lets the main loop find the wires inside it; a rule is skipped
    // whole, so its lists are not taken for records.
    const int depth = lists.Depth();
    const std::string word = lists.Next();
    if (IsNet(word)) return BeginNet(Name(lists));
    if (word == "resolution")
      ReadResolution(lists);
    else if (word == "padstack")
      ReadPadstack(lists);
    else if (word == "wire")
      ReadWire(lists);
    else if (word == "via")
      ReadVia(lists);
    else if (word == "connect")
      ReadConnect(lists);
    else if (word != "rule")
      return;
    lists.Leave(depth);
  }

  Length Scaled(const std::string& word) const {
    // Uses the scale of the last resolution record, so sizes and places read before that record
    // count in mils. A word that is no number gives 0.
    return HoldToBoard(ParseNumber(word).value_or(0) * scale_ * unitsPerMil);
  }
  std::optional<WorldPoint> Point(BracketLists& lists) const {
    const std::string x = lists.Next(), y = lists.Next();
    // An empty second word ends the callers' loops, and a single number left over is dropped.
    if (y.empty()) return std::nullopt;
    return WorldPoint{ClampToArea(Scaled(x)), ClampToArea(Scaled(y))};
  }

  void ReadResolution(BracketLists& lists) {
    static const std::map<std::string, double, std::less<>> units = {
        {"INCH", 1000}, {"MM", 1 / 0.0254}, {"CM", 10 / 0.0254}, {"UM", 0.001 / 0.0254}};
    const auto unit = units.find(UpperCase(lists.Next()));
    // Units not in the table count as mils. With MM and 1000, a unit is 39.37 / 1000 mils, so
    // 25400 in the file is 1000 mils; a count that is missing or not positive leaves the unit
    // undivided.
    scale_ = unit == units.end() ? 1 : unit->second;
    if (const double count = ParseNumber(lists.Next()).value_or(0); count > 0) scale_ /= count;
  }

  void ReadPadstack(BracketLists& lists) {
    const int depth = lists.Depth();
    Stack& stack = stacks_[lists.Next()];
    while (lists.FindWithin(depth)) {
      // The form is (shape (circle layer size)): the inner list is one level deeper than the
      // shape, hence depth + 1. Shapes other than circles give a layer but no size.
      if (lists.Next() != "shape" || !lists.FindWithin(depth + 1)) continue;
      const bool isRound = lists.Next() == "circle";
      (stack.First ? stack.Second : stack.First) = LayerFromName(lists.Next());
      if (isRound) stack.Size = Scaled(lists.Next());
    }
  }

  // A net may come more than once.
  void BeginNet(const std::string& name) {
    // What still waits belongs to the net before, so it has to be added before net_ changes.
    AddLoose(previousWire_);
    Flush();
    const auto found = nets_.find(name);
    net_ = found == nets_.end() ? nullptr : found->second;
    isStranger_ = !net_ && !name.empty();
    // Connections are cleared only when a net first begins. On a later visit they may be those
    // that ConnectNodes made for routes already read.
    if (!begun_.insert(net_).second) return;
    while (Connection* connection = FirstNetConnection(net_)) RemoveRecorded(connection);
  }

  void ReadWire(BracketLists& lists) {
    const int depth = lists.Depth();
    Track track = TrackTemplate;
    track.UserPlaced = false;
    track.Unlocked = true;
    std::vector<WorldPoint> points;
    while (lists.FindWithin(depth)) {
      const std::string word = lists.Next();
      // The net may stand after the path, so points are only gathered in this loop and become
      // tracks once the net is known.
      if (IsNet(word)) BeginNet(Name(lists));
      if (word != "path") continue;
      track.Layer = static_cast<std::int16_t>(LayerFromName(lists.Next()));
      track.Width = Scaled(lists.Next());
      HoldToRange(track);
      while (const auto point = Point(lists)) points.push_back(*point);
    }
    // Wires move up by one: what waited in previousWire_ goes loose, pending_ takes its place, and
    // this wire fills pending_. Thus a connect record can still claim the latest two.
    AddLoose(previousWire_);
    previousWire_ = std::exchange(pending_, {});
    if (isStranger_ || (isSession_ && !net_)) return;  // copper of no net has stayed
    track.Width = Snapped(track.Width, {net_ ? net_->TrackWidth : 0, GetRouterSettings().TrackWidth});
    WorldPoint start{};  // of the step before
    for (std::size_t n = 1; n < points.size(); ++n) {
      // For points (0, 0), (50, 0) and (0, 30), the last step would run aslant from (50, 0). As
      // (0, 0) lies straight below the end, the second track starts there instead. The check on n
      // keeps the blank start of the first step out of this.
      const WorldPoint before = std::exchange(start, points[n - 1]), end = points[n];
      const auto isStraight = [](WorldPoint a, WorldPoint b) { return a.X == b.X || a.Y == b.Y; };
      // In other files than sessions a branch begins where the step before it did; the way back is left out.
      if (!isSession_ && n > 1 && isStraight(before, start) && !isStraight(start, end) && isStraight(before, end))
        start = before;
      track.X1 = start.X;
      track.Y1 = start.Y;
      track.X2 = end.X;
      track.Y2 = end.Y;
      // Old copper is asked for before IsThere, and is copied in place of the track as read, so
      // its exact ends and width come back instead of rounded ones.
      const auto* old = static_cast<const Track*>(old_.Take(&track, net_, Tolerance()));
      if (!old && IsThere(track)) continue;
      Track* made = NewTrack(old ? *old : track);
      if (!made) continue;
      if (old) made->Teardrop = old->Teardrop;
      pending_.push_back(made);
    }
  }

  // The casts to 32 bits keep the sign bits of a negative y from running into the half that holds
  // x.
  static std::uint64_t PlaceKey(Length x, Length y) { return std::uint64_t(std::uint32_t(x)) << 32 | std::uint32_t(y); }
  void Add(Track* track, Connection* connection) {
    SetNet(track, net_);
    if (connection) SetCopperConnection(track, connection);
    AddTrackRecorded(track);
    // Noted so that a via placed later at this end can take over the connection. The first entry
    // at a place stays, even when it is null from a loose track.
    ends_[track->Layer].emplace(PlaceKey(track->X1, track->Y1), connection);
    ends_[track->Layer].emplace(PlaceKey(track->X2, track->Y2), connection);
  }
  void AddLoose(std::vector<Track*>& tracks) {
    // The list is emptied as the loop takes it over, so no track is added twice.
    for (Track* track : std::exchange(tracks, {})) {
      loose_[net_].push_back(track);
      Add(track, nullptr);
    }
  }
  void Flush() {
    // Without a connection the wires go loose, and the loop below finds nothing left.
    // previousWire_ is not touched, so callers settle it themselves.
    if (!connection_) AddLoose(pending_);
    for (Track* track : std::exchange(pending_, {})) Add(track, connection_);
    connection_ = nullptr;
    savedNode_ = nullptr;
  }

  void ReadVia(BracketLists& lists) {
    const int depth = lists.Depth();
    const auto stack = stacks_.find(lists.Next());
    // Places are collected first and used after the inner lists, because those may still name the
    // net or a plane contact.
    std::vector<WorldPoint> places;
    while (const auto place = Point(lists)) places.push_back(*place);
    std::optional<std::string> plane;
    while (lists.FindWithin(depth)) {
      const std::string word = lists.Next();
      if (IsNet(word)) BeginNet(Name(lists));
      if (word == "contact") plane = lists.Next();
    }
    if (isStranger_) return;
    const RouterSettings& router = GetRouterSettings();
    Via image = ViaTemplate;
    image.DrillPair = 0;
    image.Unlocked = true;
    const bool isKnown = stack != stacks_.end() && stack->second.Size > 0;
    // A padstack that is unknown or has no round shape gives the via size of the settings.
    image.Diameter = isKnown ? Snapped(stack->second.Size, {net_ ? net_->ViaSize : 0, router.ViaSize}) : router.ViaSize;
    if (isKnown && stack->second.Second) SetViaLayerPair(&image, *stack->second.First, *stack->second.Second);
    image.HoleSize = router.ViaHole;
    HoldToRange(image);
    // A hole must stay smaller than its via: with a diameter of 20 and a hole of 28, the hole
    // becomes 10.
    if (image.HoleSize >= image.Diameter) image.HoleSize = image.Diameter / 2;
    for (const WorldPoint place : places) {
      image.X = place.X;
      image.Y = place.Y;
      plane ? PlaceContact(image, PlaneOfName(*plane)) : PlaceVia(image);
    }
  }

  static int PlaneOfName(std::string_view name) {
    int plane = FirstPlaneLayer;
    while (plane < LastPlaneLayer && name != DesignLayerName(plane)) ++plane;
    return plane;
  }
  void PlaceVia(const Via& image) {
    if ((isSession_ && !net_) || IsFreePadAt(image, 0) || IsThere(image)) return;
    // An old via is taken back even over the net's own plane, and is not made a contact here.
    // TieToPlane decides on it later, from oldVias_.
    const auto* old = static_cast<const Via*>(old_.Take(&image, net_, Tolerance()));
    // Sessions do not say that the router took a via for joined to the plane of its net.
    if (!old && isSession_ && image.DrillPair == 0)
      if (const auto region = planes_.RegionAt(image.X, image.Y, image.HoleSize, net_))
        return PlaceContact(image, region->first);
    Via* via = NewVia(old ? *old : image);
    if (!via) return;
    SetNet(via, net_);
    // The connection comes from a track that ends at this very place on the via's first layer.
    // Tracks that still wait are not in ends_ yet, so they give none.
    const auto& ends = ends_[GetViaFirstLayer(via)];
    const auto end = ends.find(PlaceKey(via->X, via->Y));
    if (end != ends.end() && end->second) SetCopperConnection(via, end->second);
    AddViaRecorded(via);
    if (old) oldVias_[net_].push_back(via);
  }

  // Pins that were not tied, and vias that were there before, stay so unless the plane joins something only there.
  void TieToPlane(Net* net) {
    if (!isSession_ || !IsPlaneLayer(net->PlaneLayer) || !HasTwoPins(net)) return;
    // PlaceContact puts its pad on net_ and looks for free pads of that net, so it has to be set
    // first.
    net_ = net;
    for (PrimitiveHeader* hole : planes_.FindMissingTies(net, oldVias_[net])) {
      if (hole->Kind == RecordKind::Via) {
        // The contact is made before the via goes, since its place and sizes are read from the
        // via.
        PlaceContact(*static_cast<Via*>(hole), net->PlaneLayer);
        RemoveRecorded(static_cast<Via*>(hole));
      } else {
        auto* const pad = static_cast<Pad*>(hole);
        const int code = ReliefCodeOfPlane(net->PlaneLayer);
        // Recorded while the pad still has its old code, which the undo record needs.
        RecordPlaneConnectionChange(RecordKind::Pad, pad, code, pad->PlaneConnection);
        SetPadPlaneConnection(pad, code);
      }
    }
  }

  // The design gives free pads as vias, and places to the mil. With a plane, only a pad that touches it.
  bool IsFreePadAt(const Via& via, int plane) const {
    bool isThere = false;
    ForEachPadInRect(
        [&](Pad* pad) {
          // Plane 0 accepts a pad with any plane connection. For other planes the pad must be
          // connected to that very plane.
          isThere |= std::abs(pad->X - via.X) <= Mil(1) && std::abs(pad->Y - via.Y) <= Mil(1) && pad->Net == net_ &&
                     !IsProxyPad(pad) && (plane == 0 || PlaneLayerOfCode(pad->PlaneConnection) == plane);
        },
        via.X - Mil(1), via.Y - Mil(1), via.X + Mil(1), via.Y + Mil(1), MultiLayer);
    return isThere;
  }

  void PlaceContact(const Via& via, int plane) {
    // A free pad already tied to this plane does the job, so no second one is put on top of it.
    if (IsFreePadAt(via, plane)) return;
    Pad pad = PadTemplate;
    pad.PlaneConnection = static_cast<std::uint8_t>(ReliefCodeOfPlane(plane));
    pad.X = via.X;
    pad.Y = via.Y;
    pad.HoleSize = via.HoleSize;
    pad.Layer = MultiLayer;
    pad.TopShape = pad.MidShape = pad.BottomShape = RoundShape;
    // The pad takes the via's diameter on top, middle and bottom, and so covers the same round
    // area as the via would.
    pad.TopSizeX = pad.TopSizeY = pad.MidSizeX = pad.MidSizeY = pad.BottomSizeX = pad.BottomSizeY = via.Diameter;
    Pad* made = NewPad(pad);
    if (!made) return;
    SetNet(made, net_);
    AddPadRecorded(made);
  }

  // Says what the waiting wires join. Two pins settle pending_ at once. A single pin is saved, and
  // a second single pin of the same net closes the route: wire, pin A, wire, pin B gives both
  // wires the connection from A to B. A terminal on a wire, or on a pin unknown to the board,
  // leaves the wires loose.
  void ReadConnect(BracketLists& lists) {
    const int depth = lists.Depth();
    std::vector<NetNode*> found;
    bool isWire = false;
    while (lists.FindWithin(depth)) {
      if (lists.Next() != "terminal") continue;
      const std::string pin = PinOfTerminal(lists, &isWire);
      isWire |= !pin.empty() && !references_.contains(pin);  // of a pin that is gone a wire is left
      // Looked up together with the net, so a pin that lies on another net is not found.
      const auto node = pins_.find(std::pair(net_, pin));
      if (node == pins_.end()) continue;
      if (found.size() < 2) found.push_back(node->second);
      // Noted even for pins past the second, which make no connection here but count in FinishNet.
      named_.insert(GetNodeRealPad(node->second));
    }
    if (!isWire && found.size() == 2) {
      // The wire before this one is not part of the two-pin route and must not get its connection.
      AddLoose(previousWire_);
      connection_ = ConnectNodes(found[0], found[1]);
      Flush();
    } else if (!isWire && found.size() == 1) {
      NetNode* const saved = std::exchange(savedNode_, found[0]);
      if (saved && GetNodeNet(saved) == GetNodeNet(found[0]) && saved != found[0]) {
        connection_ = ConnectNodes(saved, found[0]);
        for (Track* track : std::exchange(previousWire_, {})) Add(track, connection_);
        Flush();
      } else if (saved) {
        // The saved pin has no partner in the new one, so the earlier wire goes loose; the new pin
        // stays saved for the next record.
        AddLoose(previousWire_);
      }
    }
    // What no branch used goes on waiting in pending_, so the next wire moves it to previousWire_
    // and a later single pin can still claim it.
    pending_.insert(pending_.end(), previousWire_.begin(), previousWire_.end());
    previousWire_.clear();
    if (isWire) Flush();
  }

  void FinishNet(Net* net) {
    // Comes before the marking, so that connections made by the joining are looked at too.
    JoinNetParts(net);
    ForEachConnectionInList(
        [this](Connection* connection) {
          const bool isRouted =
              named_.count(GetConnectionRealPadA(connection)) && named_.count(GetConnectionRealPadB(connection));
          // Marked as routed only when the file named the pads at both ends.
          if (isRouted) SetConnectionRouted(connection, OutsideRouterPass);
        },
        net->Connections);
  }

  // The standard library has no hash for pairs, so the net's hash is mixed with that of the
  // reference.
  struct PairHash {
    std::size_t operator()(const std::pair<Net*, std::string>& key) const {
      return std::hash<Net*>()(key.first) * 31 + std::hash<std::string>()(key.second);
    }
  };

  // Only a view: the caller's text must outlive the reader.
  std::string_view text_;
  double scale_ = 1;        // mils in one unit of the file
  bool isSession_ = false;  // of a router that names no contacts with planes
  std::unordered_map<std::string, Net*> nets_;
  std::unordered_set<std::string> parts_, references_;  // all of the board
  std::unordered_map<std::pair<Net*, std::string>, NetNode*, PairHash> pins_;
  std::unordered_map<std::string, Stack> stacks_;
  // The layer number is the index, hence one more entry than MultiLayer.
  std::array<std::unordered_map<std::uint64_t, Connection*>, MultiLayer + 1> ends_;  // of tracks, by layer and place
  std::unordered_set<const Pad*> named_;                                             // by the file, as ends of routes
  OldCopper old_;
  Net* net_ = nullptr;
  bool isStranger_ = false;  // the file is at a net that the board does not have
  std::unordered_set<const Net*> begun_;
  // Made but not yet on the board: they get there through Add, which needs net_ to be still the
  // net they were read under.
  std::vector<Track*> pending_, previousWire_;
  Connection* connection_ = nullptr;
  // The pin of a connect record that named just one, until a partner comes or Flush clears it.
  NetNode* savedNode_ = nullptr;
  std::unordered_map<Net*, std::vector<Via*>> oldVias_;  // that have come back
  // Built with the reader, before copper is taken off, and not updated afterwards.
  const PlaneNets planes_;
  std::unordered_map<Net*, std::vector<PrimitiveHeader*>>
      loose_;  // tracks of which the file does not say what they join
};

}  // namespace

RouteImport ReadRouteFile(const std::string& fileName, RouteStrangers* strangers, bool mayTakeRest) {
  std::optional<std::string> text = ReadWholeFile(fileName);
  if (!text) {
    ReportUnreadableFile();
    return RouteImport::Unreadable;
  }
  if (!IsUtf8(*text)) text = DecodeText(*text);
  // The reader looks into this text, so decoding has to be finished first and the text must not
  // change from here on.
  RouteReader reader(*text);
  RouteStrangers unknown;
  const RouteImport found = reader.Survey(unknown);
  // Read before unknown is moved to the caller in the next step.
  const bool takesRest = found == RouteImport::OtherBoard && mayTakeRest && unknown.AreFew;
  if (strangers) *strangers = std::move(unknown);
  // Up to here the board is unchanged, so these results need no undo.
  if (found != RouteImport::Done && !takesRest) return found;
  const ProgressPhase phase("Loading  " + fileName + " (Shape Based Routes)",
                            int(std::count(text->begin(), text->end(), '\n')), true);
  const UndoRecordingScope recording;
  BeginUndoGroup("Import Shape Based Routes");
  DeselectAll();
  const RouteImport result = reader.Read(takesRest);
  // Only an abort gives up the group. After Unmatched the imported copper stays, and the undo
  // group with it.
  if (result == RouteImport::Aborted) AbandonUndoGroup();
  return result;
}

}  // namespace kdx
