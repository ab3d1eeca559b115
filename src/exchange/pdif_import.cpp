// pdif_import.cpp: the frame of a PDIF file, its settings, and what follows when everything was read.
#include "exchange/pdif_import.h"

#include <algorithm>
#include <optional>
#include <unordered_set>

#include "boarddb/connection.h"
#include "boarddb/extents.h"
#include "boarddb/net.h"
#include "boarddb/via.h"
#include "clearance/current_net.h"
#include "clearance/sweeps.h"
#include "clearance/touch_search.h"
#include "common/messages.h"
#include "common/options.h"
#include "common/text_lookups.h"
#include "exchange/foreign_boards.h"
#include "exchange/foreign_records.h"
#include "exchange/outline_to_fills.h"
#include "files/board_check.h"
#include "netlist/net_topology.h"
#include "platform/files.h"

namespace kdx {

// Recognises and imports a PDIF board. ImportPdif runs a PdifReader over the file, whose Read goes
// down the nested blocks with ForEachBlock and hands the words it knows to their own readers.
// Attributes in square brackets are taken on the way and stay in attributes_ for what is read
// next. Vias with pad stacks, pads that need net nodes, and polygons wait in lists until the last
// block has ended; only then does Read finish them, since the settings they need may stand
// anywhere. OperationAborted ends the reading at every level, and ImportPdif turns it into a false
// result.
PdifReader::Attributes::Attributes() : Width(Mil(1)), TextHeight(Mil(60)) {}

// Until the block that is being read ends. What `read` leaves of a block is passed over.
void PdifReader::ForEachBlock(FunctionRef<void(const std::string& word)> read) {
  while (text_.GoesOn()) {
    const char bracket = text_.NextBracket();
    if (bracket == '[') ReadGroup();
    if (bracket == '}' || bracket == '\0') return;
    if (bracket != '{') continue;
    const std::string word = text_.Key();
    const int depth = text_.Depth();
    read(word);
    // The depth was taken with the opening bracket of this block counted, so one less is the level
    // outside. If `read` ran a ForEachBlock of its own, the closing bracket is taken already and
    // nothing moves here.
    text_.LeaveTo(depth - 1);
  }
}

// What does not parse as a number counts as 0. The factor is that of the moment, so a length that
// comes before DBGRID is taken in mils.
Length PdifReader::ReadLength() { return HoldToBoard(text_.Number().value_or(0) * unit_); }

int PdifReader::LayerOfName(std::string_view name) const {
  const auto found =
      std::find_if(layers_.begin(), layers_.end(), [&](const PdifLayer& layer) { return layer.Name == name; });
  // A name that LYRSTR did not list ends up on the top overlay instead of failing.
  return found == layers_.end() ? int(TopOverlayLayer) : found->MappedLayer;
}

// An attribute between brackets; it holds until the next one.
void PdifReader::ReadGroup() {
  const std::string word = text_.Key();
  if (word == "WD") {
    attributes_.Width = ReadLength();
    // A width of 0 or less would leave lines without a body, so 10 mil stands in for it.
    if (attributes_.Width <= 0) attributes_.Width = Mil(10);
  } else if (word == "TS") {
    attributes_.TextHeight = ReadLength();
  } else if (word == "LY") {
    attributes_.Layer = LayerOfName(text_.String());
    if (IsBoardLayer(attributes_.Layer)) SetLayerVisible(attributes_.Layer, true);
  } else if (word == "TJ") {
    // The two blanks make sure that both characters exist, even for an empty string. "LB" gives L
    // across and B upward.
    const std::string places = UpperCase(text_.String()) + "  ";
    attributes_.Horizontal = places[0];
    attributes_.Vertical = places[1];
  } else if (word == "TR") {
    const int turn = text_.Integer();
    // 1 to 3 are quarter turns, so 2 becomes 180; any other number is taken as degrees.
    attributes_.Rotation = turn >= 1 && turn <= 3 ? turn * 90 : turn;
  } else if (word == "TM") {
    attributes_.Mirror = text_.String().starts_with('Y');
  }
  // Needed for words that are not known too: the values stop before the closing bracket, and the
  // group has to be left behind as a whole.
  text_.SkipGroup();
}

void PdifReader::ReadEnvironment() {
  ForEachBlock([&](const std::string& word) {
    if (word == "LYRSTR") {
      layers_.clear();
      while (text_.HasValue() && layers_.size() < 257) {
        const std::string name = text_.String();
        text_.Integer();
        // The place in layers_ is the number by which SSYMTBL names a layer, so entries must not
        // be dropped or sorted.
        layers_.push_back({name, PdifDefaultLayer(name)});
      }
      // Cancelling sets the common flag, which makes GoesOn false and so ends all the loops over
      // blocks.
      if (!RunPdifLayersDialog(layers_)) OperationAborted = true;
    }
    // A missing value, or one below 1, counts as 1; a factor of 0 would draw all lengths together
    // into one point.
    if (word == "DBGRID") unit_ = double(unitsPerMil) * std::max(text_.Integer(1), 1);
    if (word != "SSYMTBL") return;
    while (text_.HasValue()) {
      const int number = text_.Integer(-1);
      const bool isThrough = text_.Integer() == -1;
      const int first = text_.Integer(-1), last = text_.Integer(-1);
      // Tested only after all four numbers of the row were taken; otherwise the next row would
      // begin in the middle of this one.
      if (number < 0 || number >= int(padStacks_.size())) continue;
      PdifPadStack& stack = padStacks_[number];
      // Without a valid entry the stack keeps the layer it had. This is also the case for all rows
      // when SSYMTBL comes before LYRSTR, as layers_ is still empty then.
      const auto layerOf = [&](int entry, int old) {
        return entry >= 0 && entry < int(layers_.size()) ? layers_[entry].MappedLayer : old;
      };
      stack.FirstLayer = isThrough ? 1 : layerOf(first, stack.FirstLayer);
      stack.LastLayer = isThrough ? 16 : layerOf(last, stack.LastLayer);
    }
  });
}

// Goes through the same blocks twice, by way of a copy of the reading position: first for the pad
// definitions alone, then for all that may refer to them.
void PdifReader::ReadDetail() {
  const PdifText start = text_;
  const Attributes attributes = attributes_;
  ForEachBlock([&](const std::string& word) {
    if (word == "PAD_DEF") ReadPadDefinitions();
  });
  text_ = start;  // the others use the pads, wherever these stand
  // The first pass has taken the attribute groups as well, so the second one must begin with the
  // values that held before it.
  attributes_ = attributes;
  ForEachBlock([&](const std::string& word) {
    if (word == "ANNOTATE") ReadGraphics(false);
    if (word == "NET_DEF") ReadNets();
    if (word != "SUBCOMP") return;
    ForEachBlock([&](const std::string& kind) {
      if (kind == "COMP_DEF") ReadDefinition();
      if (kind == "I") ReadInstance();
    });
  });
}

// The result only tells whether the text began as a PDIF component. A file that was cut off, or a
// cancelled dialog, still gives true and shows in OperationAborted.
bool PdifReader::Read() {
  unit_ = unitsPerMil;
  while (text_.NextBracket() != '{')
    if (!text_.GoesOn()) return false;
  if (text_.Key() != "COMPONENT") return false;
  text_.Word();
  // Counted from the level found here and not from 0, as stray closing brackets before the first
  // block are passed over but change the depth.
  const int outside = text_.Depth() - 1;
  ForEachBlock([&](const std::string& word) {
    if (word == "DETAIL") ReadDetail();
    if (word == "ENVIRONMENT") ReadEnvironment();
    if (word == "SYMBOL") ReadSymbol();
  });
  names_.TellApart();
  if (!notMade_.IsEmpty() && !OperationAborted) ShowStopMessage(notMade_.Text());
  if (text_.Depth() != outside && !OperationAborted) {  // it was cut off
    ShowFileCorruptionMessage();
    OperationAborted = true;
  }

  // Done after the last block, because the layers of a pad stack come from ENVIRONMENT, which may
  // follow the vias.
  for (const auto& [via, number] : viaStacks_) {
    if (number < 0 || number >= int(padStacks_.size())) continue;
    const PdifPadStack& stack = padStacks_[number];
    // Sizes start at -1 in a pad stack, so a via keeps its own diameter or hole where the stack
    // states none.
    if (stack.Mid.X > 0) SetViaDiameter(via, stack.Mid.X);
    if (stack.HoleSize > 0) SetViaHoleSize(via, stack.HoleSize);
    SetViaLayerPair(via, stack.FirstLayer, stack.LastLayer);
    ReaddVia(via);
  }
  if (!OperationAborted) {
    // Before the ordering below, which needs the nodes and connections made here.
    SetUpNetlist(AskConvertNetlist());
    ForEachNet(OrderNetConnections);
  }
  const ProgressPhase phase("Calculating polygons", int(polygons_.size()));
  for (Polygon* polygon : polygons_) PolygonToCopper(polygon);
  return true;
}

namespace {

// What lies where the first via, track or arc of a net begins; nothing without one.
std::optional<HitList> ProbeFirstCopper(Net* net) {
  const PrimitiveHeader* first = nullptr;
  ForEachPrimitiveOfNet(net, [&](PrimitiveHeader* p) {
    const bool isCopper = p->Kind == RecordKind::Via || p->Kind == RecordKind::Track || p->Kind == RecordKind::Arc;
    // Only the first match in the walk is kept; the test of the layer leaves out tracks and arcs
    // that are no copper.
    if (!first && isCopper && p->Layer <= BottomLayer) first = p;
  });
  if (!first) return std::nullopt;
  constexpr TouchModes modes{.DrawTouched = false};
  if (first->Kind == RecordKind::Via) {
    const auto* via = static_cast<const Via*>(first);
    return ProbePoint(via->X, via->Y, GetViaFirstLayer(via), modes);
  }
  if (first->Kind == RecordKind::Arc) {
    const auto* arc = static_cast<const Arc*>(first);
    return ProbePoint(arc->StartX, arc->StartY, arc->Layer, modes);
  }
  const auto* track = static_cast<const Track*>(first);
  return ProbePoint(track->X1, track->Y1, track->Layer, modes);
}

}  // namespace

// Nodes come from the lists of the components. With `convert` a net has them only where copper joins it.
void PdifReader::SetUpNetlist(bool convert) {
  std::unordered_map<Net*, std::vector<Pad*>> pads;
  for (Pad* pad : nodePads_) pads[pad->Net].push_back(pad);
  // A pad leaves withoutNode when it gets its node, so it can't get a second one. `claimed` holds
  // the pads that a net has settled on, and no later net can take these.
  std::unordered_set<const Pad*> claimed, withoutNode(nodePads_.begin(), nodePads_.end());
  {
    const ProgressPhase phase("Setting up Net List", int(pads.size()));
    ForEachNet([&](Net* net) {
      if (OperationAborted) return;
      StepProgress();
      std::vector<Pad*> own = pads[net];
      // An earlier net may have touched this pad with its copper and taken it over in SetNet
      // below. The list was made before that, so the pad's present net decides.
      std::erase_if(own, [&](const Pad* pad) { return pad->Net != net; });  // another one has claimed it
      if (convert) {
        const std::optional<HitList> hits = ProbeFirstCopper(net);
        if (!hits) return;
        for (PrimitiveHeader* hit : *hits)
          if (hit->Kind == RecordKind::Pad && hit->Net != net && claimed.insert(static_cast<Pad*>(hit)).second)
            own.push_back(static_cast<Pad*>(hit));
      }
      for (Pad* pad : own) {
        claimed.insert(pad);
        SetNet(pad, net);
        // Only pads from nodePads_ are in the set. A free pad that the copper touched gets the
        // net, but no node.
        NetNode* node = withoutNode.erase(pad) ? NewNode() : nullptr;
        if (!node) continue;
        SetNodePad(node, pad);
        SetNodeComponent(node, pad->Owner);
        LinkNode(node);
      }
      NetNode* first = net->Nodes;
      NetNode* second = first ? static_cast<NetNode*>(first->Next) : nullptr;
      // Exactly two nodes can be joined in only one way, so this is done at once. Nets with fewer
      // or more get no connection here.
      Connection* connection = second && !second->Next ? NewConnection() : nullptr;
      if (!connection) return;
      SetConnectionNodeA(connection, first);
      SetConnectionNodeB(connection, second);
      AddConnection(connection);
      ShowConnection(connection);
    });
  }
  DeselectAll();
}

std::vector<WorldPoint> PdifReader::OutlineOf(const Polygon& polygon) {
  std::vector<WorldPoint> outline;
  // The vertex at LastVertex is left out: with LastVertex 4 the outline has vertices 0 to 3, and
  // who draws it must close it.
  for (int n = 0; n < polygon.LastVertex; ++n) outline.push_back(polygon.Vertices[n]);
  return outline;
}

// A rectangle is one fill; any other polygon stays one, with the copper that the file shows.
void PdifReader::PolygonToCopper(Polygon* polygon) {
  StepProgress();
  SetCurrentLayer(polygon->Layer);
  SetCurrentNet(polygon->Net);
  const ValueScope width(Options->CurrentTrackWidth, polygon->Grid);
  const std::vector<WorldPoint> outline = OutlineOf(*polygon);
  if (!IsRectangularOutline(outline)) {
    SetCurrentPolygon(polygon);
    for (std::size_t n = 0; n < outline.size(); ++n) {
      // The remainder closes the outline: of four corners, the last track runs from corner 3 to
      // corner 0.
      const WorldPoint &from = outline[n], &to = outline[(n + 1) % outline.size()];
      Track* track = NewDefaultTrack(from.X, from.Y, to.X, to.Y);
      if (!track) continue;
      SetNet(track, polygon->Net);
      track->Polygon = polygon;
    }
    AddPolygon(polygon);
  }
  ComputePolygonBox(polygon);
  Options->CurrentTrackWidth = ToLength(double(polygon->Grid) + 4);
  for (PrimitiveHeader* made : OutlineToFills(outline)) SetNet(made, polygon->Net);
  // Cleared only after the fills were made; left set, both would carry over to what is created
  // next.
  SetCurrentPolygon(nullptr);
  SetCurrentNet(nullptr);
}

bool IsPdifText(const std::string& fileName) {
  const std::optional<std::string> text = ReadWholeFile(fileName);
  PdifText words(text ? std::string_view(*text).substr(0, 20000) : std::string_view());
  // Stricter than Read, which passes over other brackets: here the first one must open the
  // component block, within the first 20000 characters.
  return text && words.NextBracket() == '{' && words.Key() == "COMPONENT";
}

bool ImportPdif(const std::string& fileName) {
  const std::optional<std::string> text = ReadWholeFile(fileName);
  if (!text) {
    ReportUnreadableFile();
    return false;
  }
  // NextBracket makes one step for each opening bracket, hence the count.
  const ProgressPhase phase(GetLoadingCaption() + fileName + " (PDIF)",
                            int(std::count(text->begin(), text->end(), '{')));
  const int layer = GetCurrentLayer();
  const CurrentNetScope net;
  // The reader keeps a view of the text and no copy. Within one statement the decoded text lives
  // as long as the reader does.
  const bool isWhole = PdifReader(DecodeText(*text)).Read();
  SetCurrentLayer(layer);
  if (!isWhole && !OperationAborted) {
    ShowErrorMessage(24);
    OperationAborted = true;
  }
  if (OperationAborted) return false;
  MoveIntoBoardArea();
  HoldBoardToRange();
  ClearBoardModified();
  return true;
}

}  // namespace kdx
