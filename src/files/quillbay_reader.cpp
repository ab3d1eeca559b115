// quillbay_reader.cpp: reads board files of the earlier layout program, a line of numbers for each record.
#include <charconv>
#include <unordered_set>
#include <vector>

#include "boarddb/component.h"
#include "boarddb/connection.h"
#include "boarddb/constructors.h"
#include "boarddb/designator_index.h"
#include "boarddb/extents.h"
#include "boarddb/net.h"
#include "boarddb/settings.h"
#include "boarddb/templates.h"
#include "boarddb/walks.h"
#include "common/kept_names.h"
#include "common/messages.h"
#include "common/progress.h"
#include "common/strings.h"
#include "common/units.h"
#include "files/board_loader.h"
#include "files/legal_codes.h"
#include "files/quillbay_board.h"
#include "files/quillbay_codes.h"
#include "files/record_numbers.h"
#include "files/rotations.h"
#include "geometry/stroke_text.h"
#include "platform/text_file.h"

namespace kdx {
namespace {

// The numbers of a line. What isn't there reads as 0.
class Values {
 public:
  // Splits at blanks and tabs. Each word keeps its place even if it is no number: "10 x 12.5"
  // gives 10, 0 and 12, because from_chars stops at the first character that doesn't fit and
  // leaves the 0 when nothing fits or the number is too large.
  explicit Values(std::string_view line) {
    while (!line.empty()) {
      // At trailing blanks the search finds nothing and returns npos; the smaller value, the size,
      // then empties the line and ends the loop.
      line.remove_prefix(std::min(line.find_first_not_of(" \t"), line.size()));
      const std::string_view word = line.substr(0, line.find_first_of(" \t"));
      int value = 0;
      if (!word.empty()) std::from_chars(word.data(), word.data() + word.size(), value);
      if (!word.empty()) values_.push_back(value);
      line.remove_prefix(word.size());
    }
  }
  int Count() const { return int(values_.size()); }
  // Only the upper end is checked, so n must not be negative.
  int operator[](int n) const { return n < Count() ? values_[n] : 0; }
  // Multiplied as double, since a large number from the file could overflow an int before
  // HoldToBoard sees it.
  Length Mils(int n) const { return HoldToBoard(double((*this)[n]) * unitsPerMil); }

 private:
  std::vector<int> values_;
};

// In boards the angle of a mirrored text counts the other way round.
void QuillbayOrientation(int code, TextString& text) {
  SetQuillbayOrientation(text, code);
  // Code 17 is a quarter turn with the mirror bit: 90 degrees at first, 270 after this line. An
  // angle of 0 is left alone, as it would become 360.
  if (text.Mirrored && text.Rotation > 0) text.Rotation = 360 - text.Rotation;
}

// Reads the file once from top to bottom. Primitives and components go to the loader as they come,
// while film marks and nets are held back: marks until no component is open, nets until all pads
// are on the board and can be found by designator and pin.
class QuillbayReader {
 public:
  explicit QuillbayReader(TextFile& file) : file_(file) {}

  void Read() {
    // Only "PCB FILE 5" is told apart, for its hole sizes; any other first line is read in the
    // manner of version 4.
    isFile5_ = file_.ReadBytes().starts_with("PCB FILE 5");
    // A line that is no known tag is passed over, so after an unknown record the reading picks up
    // again at the next tag. ENDPCB is only noted and doesn't end the loop.
    while (!file_.AtEnd() && !OperationAborted) {
      const std::string_view line = file_.ReadBytes();
      if (line == "COMP")
        ReadComponent();
      else if (line == "NETDEF")
        ReadNet();
      else if (line == "ENDPCB")
        hasEnd_ = true;
      else
        ReadPrimitive(line, 'F');
    }
    // No component is open any more, so the loader puts the marks on the board itself.
    for (PrimitiveHeader* mark : marks_) loader_.Take(mark);
    loader_.Finish();
    // Pins are found for all nets before the first net is made, and only after the loader has
    // finished, because the designator index is built from the board.
    FindPins();
    for (size_t i = nets_.size(); i-- > 0;) MakeNet(nets_[i]);  // lists grow at their heads
  }
  bool HasEnd() const { return hasEnd_; }

 private:
  struct HeldNet {
    std::string name;
    bool isShown;
    std::vector<std::string> nodes;  // designator and pin
    std::vector<Pad*> pads;          // of each node; null when the board has none
    std::vector<Values> connections;
  };

  Values ReadValues() {
    StepProgress();
    return Values(file_.ReadBytes());
  }
  static bool IsLayerKnown(int code) { return code >= 0 && code < int(quillbayLayers.size()); }
  // False for a layer that the program doesn't know; its record is passed over.
  static bool TakeLayer(PrimitiveHeader& image, int code) {
    if (IsLayerKnown(code)) image.Layer = static_cast<std::int16_t>(LegalCode(CodeField::Layer, quillbayLayers[code]));
    return IsLayerKnown(code);
  }
  template <typename T>
  void Take(T* (*construct)(const T&), const T& image) {
    loader_.Take(MakeRecordRead(construct, image, !OperationAborted));
  }

  // The first letter of a tag tells where the record stands, F on the board and C inside COMP, and
  // the second tells its kind: FF is a fill on the board, CF one of a component. A tag for the
  // other place is passed over.
  void ReadPrimitive(std::string_view tag, char place) {
    if (tag.size() != 2 || tag[0] != place) return;
    switch (tag[1]) {
      case 'P': return ReadPad();
      case 'T': return ReadTrack();
      case 'A': return ReadArc();
      case 'V': return ReadVia();
      case 'F': return ReadFill();
      case 'S': {
        const Values values = ReadValues();
        // Read before the layer is judged, or the text of a string that is passed over would be
        // taken for the next tag.
        const std::string text = file_.ReadLine();
        if (IsLayerKnown(values[5])) loader_.Take(MakeString(values, text));
        return;
      }
      default: return;
    }
  }

  void ReadPad() {
    const Values v = ReadValues();
    Pad pad = PadTemplate;
    // The name has a line of its own, which must be used up even when the layer is unknown.
    pad.Name = CutText(file_.ReadLine(), padNameLength);
    if (!TakeLayer(pad, v[7])) return;
    pad.X = v.Mils(0);
    pad.Y = v.Mils(1);
    const int shape = v[4];
    if (shape == 5 || shape == 6) return shape == 5 ? TakeCross(v) : TakeTarget(v);
    pad.TopSizeX = pad.MidSizeX = pad.BottomSizeX = v.Mils(2);
    // Shapes 1 and 3 have one size for both directions, so 60 by 100 becomes 60 by 60. Shape 4
    // keeps both and becomes a round shape of 60 by 100.
    pad.TopSizeY = pad.MidSizeY = pad.BottomSizeY = v.Mils(shape == 1 || shape == 3 ? 2 : 3);
    pad.TopShape = pad.MidShape = pad.BottomShape =
        static_cast<std::int16_t>(shape == 4 ? int(RoundShape) : LegalCode(CodeField::TopShape, shape));
    // Version 5 gets a fixed hole of 32 mils in pads through all layers and none in the others;
    // the sixth number counts only in version 4.
    pad.HoleSize = isFile5_ ? (pad.Layer == MultiLayer ? Mil(32) : 0) : v.Mils(5);
    // A missing number reads as 0 and is raised to 1, the first code in use. The table undoes
    // planeCodes of the writer: 6 becomes 3 here, and 3 is written as 6.
    pad.PlaneConnection = quillbayPlaneConnections[std::clamp(v[6], 1, 7)];
    Take(NewPad, pad);
  }

  // Marks for the film, which are no pads here. They lie on the board, also those of components.
  void TakeCross(const Values& v) {
    // Halved in whole mils, so a size of 61 gives arms of 30 on either side.
    const Length half = MilsToUnits(v[2] / 2);
    for (bool upright : {false, true}) {
      Track track = TrackTemplate;
      track.Layer = FirstMechanicalLayer;
      track.Width = Mil(12);
      track.X1 = HoldToBoard(double(v.Mils(0)) - (upright ? 0 : half));
      track.X2 = HoldToBoard(double(v.Mils(0)) + (upright ? 0 : half));
      track.Y1 = HoldToBoard(double(v.Mils(1)) - (upright ? half : 0));
      track.Y2 = HoldToBoard(double(v.Mils(1)) + (upright ? half : 0));
      marks_.push_back(NewTrack(track));
    }
  }
  void TakeTarget(const Values& v) {
    // Circles lie 70 mils apart and stay within half the size: 300 / 140 gives two, with radii of
    // 70 and 140, and a size below 140 gives none. The upper limit keeps a wild number in the file
    // from filling the board with arcs.
    constexpr int step = 70, mostCircles = 1000;
    for (int n = 1; n <= std::min(v[2] / (2 * step), mostCircles); ++n) {
      Arc arc = ArcTemplate;
      arc.Layer = FirstMechanicalLayer;
      arc.Width = Mil(35);
      arc.X = v.Mils(0);
      arc.Y = v.Mils(1);
      arc.Radius = Mil(n * step);
      arc.StartAngle = 0;
      arc.EndAngle = 360;
      marks_.push_back(NewArc(arc));
    }
  }

  void ReadTrack() {
    const Values v = ReadValues();
    Track track = TrackTemplate;
    if (!TakeLayer(track, v[5])) return;
    track.X1 = v.Mils(0);
    track.Y1 = v.Mils(1);
    track.X2 = v.Mils(2);
    track.Y2 = v.Mils(3);
    track.Width = v.Mils(4);
    // In a line of only six numbers this reads as 0, so the track counts as not placed by the
    // user.
    track.UserPlaced = v[6] != 0;
    Take(NewTrack, track);
  }

  void ReadArc() {
    const Values v = ReadValues();
    Arc arc = ArcTemplate;
    if (!TakeLayer(arc, v[5])) return;
    arc.X = v.Mils(0);
    arc.Y = v.Mils(1);
    arc.Radius = v.Mils(2);
    arc.Width = v.Mils(4);
    // One record may make two arcs from the same image: mask 10 gives 90 to 180 and 270 to 360.
    ForEachQuillbayArc(v[3], [&](int start, int end) {
      arc.StartAngle = start;
      arc.EndAngle = end;
      Take(NewArc, arc);
    });
  }

  void ReadVia() {
    const Values v = ReadValues();
    Via via = ViaTemplate;
    via.X = v.Mils(0);
    via.Y = v.Mils(1);
    via.Diameter = v.Mils(2);
    via.HoleSize = isFile5_ ? Mil(32) : v.Mils(3);
    // Here a missing number leaves the value of the template, unlike in tracks.
    if (v.Count() > 4) via.UserPlaced = v[4] != 0;
    Take(NewVia, via);
  }

  void ReadFill() {
    const Values v = ReadValues();
    Fill fill = FillTemplate;
    if (!TakeLayer(fill, v[4])) return;
    fill.X1 = v.Mils(0);
    fill.Y1 = v.Mils(1);
    fill.X2 = v.Mils(2);
    fill.Y2 = v.Mils(3);
    Take(NewFill, fill);
  }

  // Makes the string whatever its layer, since a component needs both its texts; for strings that
  // stand alone, ReadPrimitive checks the layer before it calls.
  TextString* MakeString(const Values& v, const std::string& text) {
    TextString image = StringTemplate;
    if (!TakeLayer(image, v[5])) image.Layer = TopOverlayLayer;  // a component keeps its name
    image.X = v.Mils(0);
    image.Y = v.Mils(1);
    image.Height = v.Mils(2);
    QuillbayOrientation(v[3], image);
    image.Font = 1;
    // Worked out from the height and rounded to whole mils; the fifth number of the record isn't
    // used.
    image.LineWidth = Mil(UnitsToWholeMils(StringStrokeWidth(image.Height)));
    image.Text = CutText(text, 254);
    return MakeRecordRead(NewString, image, !OperationAborted);
  }

  void ReadComponent() {
    const std::string designator = TrimBlanks(file_.ReadLine());
    Component image = ComponentTemplate;
    image.Pattern = CutText(file_.ReadLine(), patternNameLength);
    const std::string comment = TrimBlanks(file_.ReadLine());
    // The three are initialised from left to right, which is the order of their lines: the
    // comment's place comes before the designator's, although the texts come the other way round.
    const Values commentValues = ReadValues(), designatorValues = ReadValues(), v = ReadValues();
    image.X = v.Mils(0);
    image.Y = v.Mils(1);
    image.ShowDesignator = v[2] == 1;
    image.ShowComment = v[3] == 1;
    // The fifth number is 2 for a locked component; one without that number is locked too.
    image.Unlocked = v.Count() > 4 && v[4] != 2;
    Component* component = MakeRecordRead(NewComponent, image, !file_.AtEnd() && !OperationAborted);
    // The records that follow are then read by the main loop, which passes over tags beginning
    // with C.
    if (!component) return;
    SetComponentDesignator(component, MakeString(designatorValues, designator));
    SetComponentComment(component, MakeString(commentValues, comment));
    loader_.BeginComponent(component);
    while (!file_.AtEnd() && !OperationAborted) {
      const std::string_view line = file_.ReadBytes();
      if (line == "ENDCOMP") break;
      ReadPrimitive(line, 'C');
    }
    // Also reached when the file ends or the user stops before ENDCOMP, so the loader isn't left
    // with an open component.
    loader_.EndComponent();
  }

  // Expects the name, the shown flag, the nodes between round brackets and the connections between
  // braces. The net is only held here, as its pins may belong to components further down in the
  // file.
  void ReadNet() {
    HeldNet net;
    net.name = CutText(file_.ReadLine(), netNameLength);
    net.isShown = ReadValues()[0] == 1;
    const auto readList = [this](std::string_view end, auto take) {
      while (!file_.AtEnd() && !OperationAborted) {
        const std::string line = file_.ReadLine();
        if (TrimBlanks(line) == end) return;
        StepProgress();
        take(line);
      }
    };
    readList(")", [&](const std::string& line) {
      if (TrimBlanks(line) != "(") net.nodes.push_back(line);
    });
    // Without the opening brace the net is dropped, nodes included, and the line just read is used
    // up.
    if (TrimBlanks(file_.ReadLine()) != "{") return;
    readList("}", [&](const std::string& line) { net.connections.emplace_back(line); });
    nets_.push_back(std::move(net));
  }

  void FindPins() {
    BuildDesignatorIndex();
    // Shared by all nets, so a pad goes to one node line at most, even when several nets name it.
    std::unordered_set<const Pad*> taken;
    for (HeldNet& net : nets_)
      for (std::string& text : net.nodes) {
        const ResolvedNode found = ResolveNetNode(text);
        Pad* pad = found.Pad;
        while (pad && (taken.count(pad) || pad->Name != found.Pad->Name)) AdvancePad(pad);  // many may have one name
        if (pad) taken.insert(pad);
        // A pin that wasn't found is kept as null, so that the numbers in the connections still
        // meet the right entries.
        net.pads.push_back(pad);
      }
    FreeDesignatorIndex();
  }

  // Connections count the lines of the nodes, also of those that aren't found.
  static void MakeNet(const HeldNet& held) {
    const bool hasPads = std::any_of(held.pads.begin(), held.pads.end(), [](const Pad* pad) { return pad; });
    // A net none of whose pins was found isn't made, nor is any after an abort.
    Net* const net = hasPads && !OperationAborted ? NewNetAndAdd() : nullptr;
    if (!net) return;
    SetNetName(net, held.name);
    SetNetPlaneLayer(net, MultiLayer);
    std::vector<NetNode*> nodes(held.pads.size());
    for (size_t i = nodes.size(); i-- > 0;) {
      Pad* const pad = held.pads[i];
      NetNode* const node = pad ? NewNode() : nullptr;
      if (!node) continue;
      SetNet(pad, net);
      SetNodePad(node, pad);
      SetNodeComponent(node, pad->Owner);
      LinkNode(node);
      nodes[i] = node;
    }
    for (size_t i = held.connections.size(); i-- > 0;) {
      const Values& v = held.connections[i];
      // Nodes are numbered from 1 in the file. A number out of range, or one of a pin that wasn't
      // found, gives null, and the connection is left out.
      const auto nodeOf = [&](int n) { return n >= 1 && n <= int(nodes.size()) ? nodes[n - 1] : nullptr; };
      NetNode *nodeA = nodeOf(v[0]), *nodeB = nodeOf(v[1]);
      Connection* connection = nodeA && nodeB ? NewConnection() : nullptr;
      if (!connection) continue;
      SetConnectionNodeA(connection, nodeA);
      SetConnectionNodeB(connection, nodeB);
      AddConnection(connection);
      // The routed mark is the last number, however long the line is. Both nodes were found, so
      // there are at least two numbers and the index can't be negative.
      if (v[v.Count() - 1] == 1) MarkConnectionRouted(connection, 0);
      SetConnectionFlag(connection, ShownFlag, held.isShown);
    }
  }

  TextFile& file_;
  bool isFile5_ = false;
  bool hasEnd_ = false;  // the file was not cut off
  BoardLoader loader_;
  std::vector<PrimitiveHeader*> marks_;
  std::vector<HeldNet> nets_;
};

}  // namespace

bool ReadQuillbayBoardFile(const std::string& fileName, bool offersRotations) {
  ForgetReplacedCodes();
  TextFile file;
  if (!file.OpenForReading(fileName)) {
    ReportUnreadableFile();
    return false;
  }
  // The length of the phase is an estimate of one step for 30 bytes, as the number of records
  // isn't known yet.
  const ProgressPhase phase("Loading " + fileName + " (Quillbay)", int(file.Size() / 30));
  QuillbayReader reader(file);
  reader.Read();
  ForEachComponent(ComputeComponentBox);
  CheckSettingsBlocks();
  if (offersRotations) OfferRotationUpdate();
  // Comes after the steps that may still change the board, so that loading alone doesn't leave it
  // marked as modified.
  ClearBoardModified();
  const bool isCut = !OperationAborted && !reader.HasEnd();
  if (isCut) ShowFileCorruptionMessage();
  // A file without ENDPCB still counts as read when it gave at least one record; the user has had
  // the message by then.
  return !OperationAborted && (!isCut || CountBoardRecords().Total() > 0);
}

}  // namespace kdx
