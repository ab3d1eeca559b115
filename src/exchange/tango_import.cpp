// tango_import.cpp: reads a stream of words. The text is gone through three times, for records name each other before
// they come: components and nets, then pads, then all the rest.
#include <charconv>
#include <map>
#include <optional>
#include <unordered_map>
#include <unordered_set>

#include "boarddb/board.h"
#include "boarddb/component.h"
#include "boarddb/connection.h"
#include "boarddb/copies.h"
#include "boarddb/extents.h"
#include "boarddb/net.h"
#include "boarddb/templates.h"
#include "common/kept_names.h"
#include "common/left_out.h"
#include "common/messages.h"
#include "common/progress.h"
#include "common/strings.h"
#include "common/text_lookups.h"
#include "exchange/foreign_boards.h"
#include "exchange/foreign_names.h"
#include "exchange/foreign_records.h"
#include "exchange/outline_to_fills.h"
#include "geometry/angles.h"
#include "netlist/net_topology.h"
#include "platform/files.h"

namespace kdx {
namespace {

// Imports a Tango board, whose records are a keyword and then fields in a fixed order. TangoReader
// moves one position, at_, through the text, and the method of a record takes its words one after
// the other, so a word without use has to be skipped explicitly. The first pass fills components_
// and nets_ by their numbers in the file, the second enters the nodes of pads in nodes_ by
// position, and the third finds owners, nets and the ends of connections through these.
// ImportTango then completes and orders the connections and finishes the board.
constexpr int connectionLayer = 15;  // its lines are no copper when they have a net

// The number in the file is the index, from 0: 0 gives 1 and 4 gives 2. Negative numbers and those
// past the end of the table give 15.
int MapTangoLayer(int layer) {
  constexpr std::int16_t layers[] = {1, 16, 23, 24, 2, 3, 4, 5, 17, 18, 21, 22, 29, 30, 31, 14, 33, 28, 32, 6, 7, 8, 9};
  return layer >= 0 && layer < int(std::size(layers)) ? layers[layer] : 15;
}

class TangoReader {
 public:
  explicit TangoReader(std::string_view text) : text_(text) {}

  void Read() {
    // `read` tells whether it took the record. If not, the rest of the line is skipped; if so,
    // reading goes on right after its last word, which allows a record to span several lines.
    const auto pass = [this](auto read) {
      at_ = 0;
      while (at_ < text_.size() && !OperationAborted) {
        const std::string keyword = ReadTangoToken();
        if (!read(keyword)) SkipTangoLine();
      }
    };
    pass([this](const std::string& keyword) {
      if (keyword == "COMP") return ReadTangoComponent(), true;
      return keyword == "NET" && (ReadTangoNet(), true);
    });
    // Stands after the first pass, when all components and nets have been named, and before other
    // records refer to them.
    names_.TellApart();
    // Pads need a pass of their own, because lines on the connection layer look for nodes at their
    // ends, and a pad may come after its line.
    pass([this](const std::string& keyword) { return keyword == "PAD" && (ReadTangoPad(), true); });
    pass([this](const std::string& keyword) {
      if (keyword == "VIA") return ReadTangoVia(), true;
      if (keyword == "ARC") return ReadTangoArc(), true;
      if (keyword == "LINE" || keyword == "TR") return ReadTangoLine(), true;
      if (keyword == "TEXT" || keyword == "STR") return ReadTangoText(), true;
      if (keyword == "POLY") return ReadTangoPoly(), true;
      return keyword == "FILL" && (ReadTangoFill(), true);
    });
    if (OperationAborted) return;
    // Components and nets stand at the end: of a file that was cut off their pads and tracks may be all there is.
    const bool hasEnd = text_.ends_with('\n') || text_.ends_with('\x1A');
    // Without a line end the last record may be incomplete, so the user is shown it and decides. A
    // no leads to a message only; what was read stays.
    if (!hasEnd && !AskIsLastLineWhole(GetBoardFileName(), text_.substr(text_.rfind('\n') + 1)))
      ShowFileCorruptionMessage();
    if (!notThere_.IsEmpty()) ShowStopMessage(notThere_.Text());
  }

 private:
  static bool IsBlank(char c) { return c == '\0' || c == '\n' || c == '\r' || c == '\t' || c == ' '; }

  // Blanks between words include line ends, but no word goes beyond its line, not even a quoted
  // one whose closing quotation mark is missing. At the end of the text the word is empty.
  std::string ReadTangoToken() {
    StepProgress();
    while (at_ < text_.size() && IsBlank(text_[at_])) ++at_;
    std::string token;
    const bool isQuoted = at_ < text_.size() && text_[at_] == '"';
    at_ += isQuoted;
    bool isEscape = false;
    while (at_ < text_.size() && text_[at_] != '\n' && text_[at_] != '\r') {
      const char c = text_[at_];
      if (!isQuoted && IsBlank(c)) break;
      ++at_;
      if (isQuoted && c == '"') {
        if (!isEscape) break;
        // The backslash was added in the round before and gives way to the quotation mark it
        // announced: "A\"B" between quotes becomes A"B.
        token.pop_back();
      }
      isEscape = c == '\\';
      token += c;
    }
    if (!isQuoted && token.size() > 1 && token.back() == '"') token.pop_back();
    return std::string(CutText(token, 80));
  }
  int ReadTangoNumber() {
    const std::string token = ReadTangoToken();
    int number = 0;
    const auto end = std::from_chars(token.data(), token.data() + token.size(), number);
    // The whole word must be a number: "12A" gives 0, and so do an empty word and a value too
    // large for int. Callers take 0 as no reference.
    return end.ptr == token.data() + token.size() ? number : 0;
  }
  double ReadReal() { return ParseNumber(ReadTangoToken()).value_or(0); }
  Length ReadMils() { return MilsToUnits(ReadReal()); }
  void SkipWords(int count) {
    while (count-- > 0) ReadTangoToken();
  }
  // Without a further line end this goes to the end of the text: size - 1, plus 1. The text must
  // not be empty, or the subtraction would wrap around.
  void SkipTangoLine() { at_ = std::min(text_.find('\n', at_), text_.size() - 1) + 1; }

  Component* ReadOwner() {
    const int number = ReadTangoNumber();
    const auto found = components_.find(number);
    if (found != components_.end()) return found->second;
    // 0 means that there is no component and is no error. A number that is not known is reported,
    // and the record is placed without an owner.
    if (number) notThere_.Add("Components that the file names by number and does not have", LongToStr(number));
    return nullptr;
  }
  Net* ReadNet() {
    const int number = ReadTangoNumber();
    const auto found = nets_.find(number);
    if (found != nets_.end()) return found->second;
    // Nets that were passed over on purpose are not reported as missing.
    if (number && !passedOver_.contains(number))
      notThere_.Add("Nets that the file names by number and does not have", LongToStr(number));
    return nullptr;
  }
  // The net, the component and a word without use end most records.
  template <typename T>
  void Place(T* (*construct)(const T&), const T& image) {
    // All closing words are taken before anything is made, so the position is right even when
    // nothing can be placed.
    Net* net = ReadNet();
    Component* owner = ReadOwner();
    SkipWords(1);
    if (T* record = OperationAborted ? nullptr : PlaceForeign(construct, image, owner)) SetNet(record, net);
  }

  void ReadTangoComponent() {
    TextString designator = StringTemplate, comment = StringTemplate;
    designator.Text = ReadTangoToken();
    SkipWords(1);
    comment.Text = ReadTangoToken();
    Component image = ComponentTemplate;
    const std::string pattern = ReadTangoToken();
    SkipWords(1);
    image.X = ReadMils();
    image.Y = ReadMils();
    SkipWords(4);
    const int number = ReadTangoNumber();
    SkipWords(1);
    Component* component = OperationAborted ? nullptr : NewComponentAndAdd(image);
    if (!component) return;
    names_.SetPattern(component, pattern);
    // Both texts start at the component with standard sizes. A later .REFDES or .TYPE text may
    // give them their real place and look.
    for (TextString* text : {&designator, &comment}) {
      text->X = image.X;
      text->Y = image.Y;
      text->Layer = TopOverlayLayer;
      text->Height = Mil(60);
      text->LineWidth = Mil(10);
    }
    SetComponentDesignator(component, NewString(designator));
    SetComponentComment(component, NewString(comment));
    ShowComment(component);
    ShowDesignator(component);
    component->Unlocked = false;
    // ReadOwner takes 0 as no component, so a component with this number must not be entered.
    if (number != 0) components_[number] = component;
  }

  void ReadTangoNet() {
    const std::string name = ReadTangoToken();
    const int number = ReadTangoNumber();
    SkipWords(3);
    // The word is read before the flag is tested. Any word but NP makes no net, and the number is
    // kept so that ReadNet can stay silent about it.
    if (ReadTangoToken() != "NP" || OperationAborted) return void(passedOver_.insert(number));
    Net* net = names_.NewNet(name);
    if (net && number != 0) nets_[number] = net;
  }

  // Creates the pad and, if it has both a net and an owner, its node. A free pad keeps the net but
  // gets no node, so no connection can end on it.
  void ReadTangoPad() {
    Pad pad = PadTemplate;
    pad.TopShape = pad.MidShape = pad.BottomShape = ReadTangoToken() == "SQ" ? RectangularShape : RoundShape;
    pad.TopSizeX = pad.MidSizeX = pad.BottomSizeX = ReadMils();
    pad.TopSizeY = pad.MidSizeY = pad.BottomSizeY = ReadMils();
    pad.HoleSize = ReadMils();
    const std::string layer = ReadTangoToken(), plane = ReadTangoToken();
    pad.Layer = layer == "TL" ? TopLayer : layer == "BL" ? BottomLayer : MultiLayer;
    pad.PlaneConnection = plane == "GT" ? 1 : plane == "GD" ? 2 : plane == "PT" ? 4 : plane == "PD" ? 5 : 0;
    pad.Name = CutText(ReadTangoToken(), padNameLength);
    pad.X = ReadMils();
    pad.Y = ReadMils();
    Net* net = ReadNet();
    Component* owner = ReadOwner();
    SkipWords(1);
    Pad* made = OperationAborted ? nullptr : PlaceForeign(NewPad, pad, owner);
    if (!made || !net) return;
    SetNet(made, net);
    NetNode* node = owner ? NewNode() : nullptr;
    if (!node) return;
    SetNodePad(node, made);
    SetNodeComponent(node, owner);
    LinkNode(node);
    // Entered under the place of the finished pad. When two pads of a net share a place, the later
    // one replaces the earlier.
    nodes_[net][{made->X, made->Y}] = node;
  }

  void ReadTangoLine() {
    Track track = TrackTemplate;
    track.Width = ReadMils();
    const int layer = ReadTangoNumber();
    track.Layer = static_cast<std::int16_t>(MapTangoLayer(layer));
    track.X1 = ReadMils();
    track.Y1 = ReadMils();
    track.X2 = ReadMils();
    track.Y2 = ReadMils();
    track.UserPlaced = true;
    // Looks ahead at the net number and goes back, as Place or ReadNet below must read the same
    // word again.
    const size_t before = at_;
    const bool hasNet = ReadTangoNumber() != 0;
    at_ = before;
    // The number from the file is compared, not the mapped layer. On this layer a line without a
    // net is still placed as a track.
    if (layer != connectionLayer || !hasNet) return Place(NewTrack, track);
    Net* net = ReadNet();
    // The owner and the closing word, which Place would have taken.
    SkipWords(2);
    if (!net) return;
    const auto& nodes = nodes_[net];
    const auto a = nodes.find({track.X1, track.Y1}), b = nodes.find({track.X2, track.Y2});
    // Both ends must match the place of a pad of this net exactly, and the pads must differ. A
    // line that fails this is left out without a message.
    const bool isConnection = a != nodes.end() && b != nodes.end() && a != b;
    Connection* connection = isConnection && !OperationAborted ? NewConnection() : nullptr;
    if (!connection) return;
    SetConnectionNodeA(connection, a->second);
    SetConnectionNodeB(connection, b->second);
    AddConnection(connection);
  }

  void ReadTangoFill() {
    Fill fill = FillTemplate;
    fill.Layer = static_cast<std::int16_t>(MapTangoLayer(ReadTangoNumber()));
    fill.X1 = ReadMils();
    fill.Y1 = ReadMils();
    fill.X2 = ReadMils();
    fill.Y2 = ReadMils();
    Place(NewFill, fill);
  }

  void ReadTangoPoly() {
    const int layer = MapTangoLayer(ReadTangoNumber()), count = ReadTangoNumber();
    Net* net = ReadNet();
    Component* owner = ReadOwner();
    SkipWords(1);
    std::vector<WorldPoint> outline;
    while (int(outline.size()) < count) {
      // Each corner is announced by its own keyword. If one is missing the polygon is given up,
      // and nothing has been created by then.
      if (ReadTangoToken() != "PNT") return;
      // Declarators are evaluated from left to right, so x is read before y. As two arguments of a
      // function call, the reads would have no fixed order.
      const Length x = ReadMils(), y = ReadMils();
      outline.push_back({x, y});
    }
    if (OperationAborted) return;
    const int current = GetCurrentLayer();
    // FillOutline is given no layer, so the current one is set for it and put back afterwards.
    SetCurrentLayer(layer);
    FillOutline(outline, Mil(2), net, owner);
    SetCurrentLayer(current);
  }

  void ReadTangoArc() {
    Arc arc = ArcTemplate;
    arc.Radius = ReadMils();
    const double start = ReadReal(), sweep = ReadReal();
    // A negative sweep swaps the ends: start 90 with sweep -90 gives 0 to 90. A sweep of 0 stands
    // for the full circle, which would otherwise shrink to nothing.
    arc.StartAngle = sweep == 0 ? 0 : NormaliseAngle(std::min(start, start + sweep));  // clockwise below 0
    arc.EndAngle = sweep == 0 ? 360 : NormaliseAngle(std::max(start, start + sweep));
    arc.Width = ReadMils();
    arc.Layer = static_cast<std::int16_t>(MapTangoLayer(ReadTangoNumber()));
    arc.X = ReadMils();
    arc.Y = ReadMils();
    Place(NewArc, arc);
  }

  void ReadTangoVia() {
    Via via = ViaTemplate;
    SkipWords(1);
    via.Diameter = ReadMils();
    via.HoleSize = ReadMils();
    SkipWords(1);
    via.X = ReadMils();
    via.Y = ReadMils();
    via.DrillPair = 0;
    via.UserPlaced = true;
    Place(NewVia, via);
  }

  void ReadTangoText() {
    TextString text = StringTemplate;
    text.Text = ReadTangoToken();
    text.Height = ReadMils();
    const int code = ReadTangoNumber();
    text.Mirrored = code > 3;
    // The lower two bits are quarter turns, and codes above 3 are mirrored: 6 is mirrored and
    // turned by 180 degrees.
    text.Rotation = (code & 3) * 90;
    SkipWords(1);
    text.Layer = static_cast<std::int16_t>(MapTangoLayer(ReadTangoNumber()));
    text.X = ReadMils();
    text.Y = ReadMils();
    SkipWords(4);
    Component* owner = ReadOwner();
    const bool isHidden = ReadTangoNumber() != 0;
    text.Font = 1;
    text.LineWidth = ForeignStrokeWidth(text.Height);
    if (OperationAborted) return;
    // The two names stand for the texts a component already has. Only with an owner are they
    // replaced; without one the name itself is placed as plain text.
    const bool isComment = text.Text == ".TYPE";
    TextString* own = owner && isComment                ? owner->Comment
                      : owner && text.Text == ".REFDES" ? owner->Designator
                                                        : nullptr;
    if (!own) {
      PlaceForeign(NewString, text, owner);
      return;
    }
    // The image takes over the words and the owner first, because StorePrimitive then puts it in
    // place of the component's text. Without this the text would read .TYPE or .REFDES.
    text.Text = own->Text;
    text.Owner = owner;
    StorePrimitive(own, text);
    isComment ? (isHidden ? HideComment(owner) : ShowComment(owner))
              : (isHidden ? HideDesignator(owner) : ShowDesignator(owner));
  }

  std::string_view text_;
  size_t at_ = 0;
  ForeignNames names_;
  std::unordered_map<int, Component*> components_;
  std::unordered_map<int, Net*> nets_;
  std::unordered_set<int> passedOver_;  // nets that are no part of the netlist
  LeftOut notThere_;
  std::unordered_map<const Net*, std::map<std::pair<Length, Length>, NetNode*>> nodes_;  // by the places of their pads
};

}  // namespace

bool ImportTango(const std::string& fileName) {
  const std::optional<std::string> text = ReadWholeFile(fileName);
  if (!text) {
    ReportUnreadableFile();
    return false;
  }
  // The limit is applied before the conversion, so that even a huge file gives a count that fits
  // an int.
  const ProgressPhase phase(GetLoadingCaption() + fileName + " (Tango)",
                            int(std::min<size_t>(text->size(), 1 << 30) / 2));
  // Read would ask about the last line of an empty text, since that has no line end.
  if (!text->empty()) TangoReader(DecodeText(*text)).Read();
  // Only now are all pads and the connections from the file in place, so that what is missing can
  // be told from what is there.
  ForEachNet([](Net* net) {
    CompleteNetConnections(net);
    OrderNetConnections(net);
  });
  return FinishForeignBoard();
}

}  // namespace kdx
