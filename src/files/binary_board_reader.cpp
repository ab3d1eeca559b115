// binary_board_reader.cpp: reads all versions of the binary board file.
#include <algorithm>
#include <cmath>
#include <limits>
#include <optional>
#include <type_traits>

#include "boarddb/arc.h"
#include "boarddb/component.h"
#include "boarddb/constructors.h"
#include "boarddb/extents.h"
#include "boarddb/kept_marks.h"
#include "boarddb/net.h"
#include "boarddb/settings.h"
#include "boarddb/templates.h"
#include "common/kept_names.h"
#include "common/messages.h"
#include "common/names.h"
#include "common/progress.h"
#include "common/strings.h"
#include "common/value_scope.h"
#include "files/binary_board.h"
#include "files/binary_words.h"
#include "files/board_check.h"
#include "files/board_loader.h"
#include "files/legal_codes.h"
#include "files/rotations.h"
#include "files/settings_walk.h"
#include "files/word_reader.h"
#include "geometry/angles.h"
#include "geometry/stroke_text.h"
#include "platform/files.h"

namespace kdx {
namespace {

using Next = WordReader::Next;

// The values equal the version numbers that callers pass, 0 to 8, and Has compares them by size.
// So their order has to stay the order of the formats, and V270 has to stay equal to
// newestBinaryVersion.
enum BinaryVersion { V110, V200, V210, V220, V230, V240, V250, V260, V270 };

// The settings blocks: every field by its type. What was there before stays when the file has no more.
class SettingsLines {
 public:
  explicit SettingsLines(WordReader& words) : words_(words) {}

  // The fold over the comma takes the values from left to right, so the order of the arguments is
  // the order in the file. The type of each field picks the Take that reads it, so a changed field
  // type changes what is read from the file.
  void Line(auto&&... values) { (Take(values), ...); }
  void Spaced(auto&... values) { (Take(values), ...); }
  // `last` is included: 1 and 8 read eight entries.
  void Entries(auto& table, size_t first, size_t last) {
    for (size_t i = first; i <= last; ++i) Take(table[i]);
  }
  void Pens(PlotterSettings& s) {
    for (int pen = 1; pen <= 8; ++pen) Line(s.PlotterPens[pen].PenSpeed, s.PlotterPens[pen].PenThickness);
  }
  void Text(std::string& text, size_t length) { Store(text, words_.Text(length)); }
  void RouterFiles(RouterSettings& s) {
    Text(s.ResultsFileName, settingsNameLength);
    Text(s.LogFileName, settingsNameLength);
  }
  // Three words hold one byte each, the lowest first; higher bits are masked off. 255, 128, 0
  // gives 255 + 128 * 256 = 33023.
  void Colour(std::int32_t& colour) {
    std::int32_t value = 0;
    for (int shift : {0, 8, 16}) value |= (words_.Word() & 255) << shift;
    Store(colour, value);
  }

 private:
  // The argument has been read before IsGood is asked, so a read that fails in this very field
  // leaves the field's earlier value.
  template <typename Value>
  void Store(Value& value, auto&& read) {
    if (words_.IsGood()) value = static_cast<Value>(read);
  }
  void Take(double& value) { Store(value, words_.Real()); }
  void Take(Floating& real) { Store(real.value, words_.Real()); }
  void Take(TwoFlags& flags) {
    if (const int value = words_.Word(); words_.IsGood()) flags.Set(value);
  }
  void Take(std::int32_t& value) { Store(value, words_.Long()); }
  // The cast to a narrower field keeps only the low bits: a word of 300 becomes 44 in a field of
  // eight bits.
  void Take(std::int16_t& value) { Store(value, words_.Word()); }
  void Take(std::uint8_t& value) { Store(value, words_.Word()); }
  void Take(bool& value) { Store(value, words_.Word() != 0); }

  WordReader& words_;
};

// Boxes are measured anew, for other programs have other fonts. But reals lose a little on their way through a file: a
// box that differs only by that stays as it was written.
template <typename Boxed>
void KeepBox(Boxed* record, const WorldBox& written) {
  // Up to 2 units on each side count as loss: 1000 and 1002 are near, 1000 and 1003 are not. The
  // parameters have 64 bits so that the difference of edges far apart doesn't overflow.
  const auto near = [](std::int64_t a, std::int64_t b) { return std::abs(a - b) <= 2; };
  if (!record) return;
  const WorldBox own = GetOwnBox(record);
  if (near(own.X1, written.X1) && near(own.Y1, written.Y1) && near(own.X2, written.X2) && near(own.Y2, written.Y2))
    SetOwnBox(record, written);
}

// ReadHeader has to run before ReadSections, for both read on from the same place in words_. Each
// record is built as an image from its template, the current attributes and its own data, then
// constructed by Make and handed to loader_ with the numbers of what it is linked to.
class BinaryBoardReader {
 public:
  BinaryBoardReader(std::string_view bytes, int version) : words_(bytes), version_(version) {}

  int ReadHeader();  // the number of records that it announces
  void ReadSections();
  bool IsGood() const { return words_.IsGood(); }

  bool HasBoardRecord = false;
  bool HasDamagedRecords = false;  // they were brought into range

 private:
  bool Has(int since) const { return version_ >= since; }
  bool Flag() { return words_.Word() != 0; }
  // The word is consumed whether its code is legal or not, so the reader keeps its place.
  int Code(CodeField field) { return LegalCode(field, words_.Word()); }

  // Old files hold whole mils in one word.
  Length Coordinate() { return version_ == V110 ? Mil(words_.Word()) : HoldToBoard(words_.Long()); }
  // Attributes have the same units as coordinates: whole mils in 1.10, board units later, which
  // are held to the board's range.
  Length LengthOf(int attribute) const {
    return version_ == V110 ? Mil(attributes_[attribute]) : HoldToBoard(attributes_[attribute]);
  }
  // X2 is read before the last Coordinate call, so the words are taken in the order X1, Y1, X2,
  // Y2.
  WorldBox Box() {
    const Length x1 = Coordinate(), y1 = Coordinate(), x2 = Coordinate();
    return {x1, y1, x2, Coordinate()};
  }

  // The low byte is the error mark, anything from 256 up means selected: 259 is selected with the
  // mark of 3, and 3 is the mark alone.
  static std::uint16_t StatusOf(int code) { return (code >= 256 ? SelectedFlag : 0) | ErrorMarkOf(code & 255); }

  bool RecordFollows();
  void BeginRecord(PrimitiveHeader& image);
  // Only the low 16 bits count, so an attribute of -1 gives 65535. The values are those of the
  // moment: a later RecordFollows may change them.
  LinkNumbers Links() const {
    return {.Net = attributes_[NetAttribute] & 0xFFFF, .Polygon = attributes_[PolygonAttribute] & 0xFFFF};
  }
  template <typename T>
  T* Make(T* (*construct)(const T&), T image);

  bool ReadPrimitives(std::string_view label);
  void ReadTrack(char direction);
  Arc* ReadArc(LinkNumbers& numbers);
  void ReadFill();
  void ReadVia();
  void ReadPad();
  TextString* ReadString();
  void ReadPolygon();
  void ReadComponent();
  void ReadNet();
  void ReadNodes();
  void ReadConnections();
  void ReadBoardRecord();

  WordReader words_;
  const int version_;
  // A record is preceded only by the attributes that differ from the record before. They are not
  // reset between sections, so a tag that is skipped or misread spoils the records after it too.
  BinaryAttributes attributes_ = StartAttributes();
  BoardLoader loader_;
  bool isMember_ = false;  // of a component, which may reach over the edge of the board, or of a polygon
  // The boxes as the file has them, kept until loader_.Finish has run; only then are the
  // components measured and compared.
  std::vector<std::pair<Component*, WorldBox>> componentBoxes_;
};

// Ten counts are added up in 64 bits, since they could exceed an int together, and the sum is cut
// to the largest int. A negative count adds nothing: 5, -3 and 7 make 12. The total serves the
// progress display alone; the sections end by their labels, not by these counts.
int BinaryBoardReader::ReadHeader() {
  // The opening text is passed over without being compared, for the version comes from the caller.
  words_.Bytes();
  std::int64_t total = 0;
  for (int i = 0; i < 10; ++i) total += std::max(version_ == V110 ? words_.LongLowWordFirst() : words_.Long(), 0);
  return static_cast<int>(std::min<std::int64_t>(total, std::numeric_limits<int>::max()));
}

// Takes the attributes that changed. A section ends where the next label comes.
bool BinaryBoardReader::RecordFollows() {
  while (words_.IsGood()) {
    const Next next = words_.Peek();
    // Data means that a record starts here; a label or the end of the file closes the section.
    if (next != Next::Tag) return next == Next::Data;
    const WordReader::Attribute attribute = words_.Tag(version_ == V110);
    attributes_[attribute.number] = attribute.value;
    // One pad size stands for all three layers: a PadSizeX of 60 sets the top, middle and bottom X
    // sizes to 60, and a later tag for one layer overrides it there. The sum needs each Y
    // attribute to be as far from its X attribute as PadSizeY is from PadSizeX.
    if (attribute.number == PadSizeXAttribute || attribute.number == PadSizeYAttribute)
      for (int size : {TopSizeXAttribute, MidSizeXAttribute, BottomSizeXAttribute})
        attributes_[size + attribute.number - PadSizeXAttribute] = attribute.value;
  }
  return false;
}

// Uses only attributes, no data words, so it can come before the coordinates are read. The image
// must already be a copy of its template, for Kind decides about the layer and Status is added to.
void BinaryBoardReader::BeginRecord(PrimitiveHeader& image) {
  StepProgress();
  image.Status |= StatusOf(attributes_[StatusAttribute] & 0xFFFF);
  image.Unlocked = attributes_[UnlockedAttribute] != 0;
  if (image.Kind == RecordKind::Via) return;  // on no layer
  // A track's layer is in the low seven bits, so 129 means layer 1; other kinds pass the value
  // whole.
  image.Layer = static_cast<std::int16_t>(LegalCode(CodeField::Layer, image.Kind == RecordKind::Track
                                                                          ? attributes_[LayerAttribute] & 127
                                                                          : attributes_[LayerAttribute]));
}

// The |= evaluates its right side even when damage was found before, so HoldToRange still corrects
// every later record. Components are left out here, and members of a component or polygon are not
// held to the edge of the board.
template <typename T>
T* BinaryBoardReader::Make(T* (*construct)(const T&), T image) {
  // Older boards are checked as a whole afterwards.
  if constexpr (!std::is_same_v<T, Component>)
    if (Has(V200)) HasDamagedRecords |= HoldToRange(image, !isMember_);
  // The answer can be null, so callers have to test it before they use its fields.
  T* const record = MakeRecordRead(construct, image, words_.IsGood());
  HasDamagedRecords |= Has(V200) && HasReplacedCodes(record);
  return record;
}

// The second letter of the label tells which coordinates the file leaves out. Reading one too many
// or too few would shift everything behind it.
void BinaryBoardReader::ReadTrack(char direction) {
  Track image = TrackTemplate;
  BeginRecord(image);
  image.Width = LengthOf(TrackWidthAttribute);
  image.UserPlaced = attributes_[TrackUserPlacedAttribute] != 0;
  image.X1 = Coordinate();
  if (direction == 'H') {
    // A horizontal track has three values: X1, X2 and the Y that both ends share.
    image.X2 = Coordinate();
    image.Y1 = image.Y2 = Coordinate();
  } else {
    image.Y1 = Coordinate();
    const Length next = Coordinate();
    // For '+' and '-' the third value is the distance along X, and Y goes up or down by as much:
    // 100, 200, 50 ends at (150, 250) for '+' and at (150, 150) for '-'. The sum is formed as a
    // double so that it can't overflow before HoldToBoard limits it.
    image.X2 = direction == 'V' ? image.X1 : direction == 'N' ? next : HoldToBoard(double(image.X1) + next);
    image.Y2 = direction == 'V'   ? next
               : direction == 'N' ? Coordinate()
                                  : HoldToBoard(direction == '+' ? double(image.Y1) + next : double(image.Y1) - next);
  }
  LinkNumbers numbers = Links();
  numbers.Connection = words_.Number();
  // Where Has is false, Flag isn't called and no word is consumed. The same form guards other
  // fields that came with later versions.
  image.Teardrop = Has(V270) && Flag();
  loader_.Take(Make(NewTrack, image), numbers);
}

// Doesn't hand the arc to loader_ itself, because ReadPolygon gives its arcs to TakeCorner
// instead. The link numbers go back to the caller through `numbers`.
Arc* BinaryBoardReader::ReadArc(LinkNumbers& numbers) {
  Arc image = ArcTemplate;
  BeginRecord(image);
  image.X = Coordinate();
  image.Y = Coordinate();
  image.Radius = Coordinate();
  image.StartAngle = words_.Real();
  image.EndAngle = words_.Real();
  // An arc has its width among its data, whereas a track takes it from an attribute.
  image.Width = Coordinate();
  numbers = Links();
  numbers.Connection = words_.Number();
  Arc* arc = Make(NewArc, image);
  NormalizeArcAngles(arc);
  return arc;
}

void BinaryBoardReader::ReadFill() {
  Fill image = FillTemplate;
  BeginRecord(image);
  image.X1 = Coordinate();
  image.Y1 = Coordinate();
  image.X2 = Coordinate();
  image.Y2 = Coordinate();
  loader_.Take(Make(NewFill, image), Links());
}

void BinaryBoardReader::ReadVia() {
  Via image = ViaTemplate;
  BeginRecord(image);
  image.Diameter = LengthOf(ViaDiameterAttribute);
  image.HoleSize = LengthOf(ViaHoleAttribute);
  image.UserPlaced = attributes_[ViaUserPlacedAttribute] != 0;
  image.DrillPair = static_cast<std::uint8_t>(LegalCode(CodeField::DrillPair, attributes_[DrillPairAttribute]));
  image.X = Coordinate();
  image.Y = Coordinate();
  // Files before 2.70 have no words for these two, so they get 5 and 20 mils; reading them anyway
  // would swallow the connection number.
  image.SolderMaskExpansion = Has(V270) ? Coordinate() : Mil(5);
  image.PlaneClearance = Has(V270) ? Coordinate() : Mil(20);
  LinkNumbers numbers = Links();
  numbers.Connection = words_.Number();
  loader_.Take(Make(NewVia, image), numbers);
}

void BinaryBoardReader::ReadPad() {
  Pad image = PadTemplate;
  BeginRecord(image);
  // Even the position is an attribute, so pads in a row need only the coordinate that changes. The
  // data begin with the shape.
  image.X = LengthOf(PadXAttribute);
  image.Y = LengthOf(PadYAttribute);
  image.TopSizeX = LengthOf(TopSizeXAttribute);
  image.TopSizeY = LengthOf(TopSizeYAttribute);
  image.MidSizeX = LengthOf(MidSizeXAttribute);
  image.MidSizeY = LengthOf(MidSizeYAttribute);
  image.BottomSizeX = LengthOf(BottomSizeXAttribute);
  image.BottomSizeY = LengthOf(BottomSizeYAttribute);
  image.HoleSize = LengthOf(PadHoleAttribute);
  image.PlaneConnection =
      static_cast<std::uint8_t>(LegalCode(CodeField::PlaneConnection, attributes_[PlaneConnectionAttribute]));
  image.TopShape = static_cast<std::int16_t>(Code(CodeField::TopShape));
  // Before 2.50 one shape word holds for all three layers.
  image.MidShape = Has(V250) ? static_cast<std::int16_t>(Code(CodeField::MidShape)) : image.TopShape;
  image.BottomShape = Has(V250) ? static_cast<std::int16_t>(Code(CodeField::BottomShape)) : image.TopShape;
  // The value for older files; 2.70 overwrites it below. The other fields of that block keep the
  // template's values in older files.
  image.SolderMaskExpansion = Mil(5);
  if (Has(V270)) {
    image.Rotation = NormaliseTurn(words_.Real());
    image.SolderMaskExpansion = Coordinate();
    image.PasteMaskExpansion = Coordinate();
    image.ReliefConductorWidth = Coordinate();
    image.ReliefAirGap = Coordinate();
    image.PlaneClearance = Coordinate();
    image.ReliefEntries = static_cast<std::int16_t>(words_.Word());
  }
  image.Name = words_.Text(padNameLength);
  // The name is read in any case to keep the reader's place, then dropped for proxy pads.
  if (image.TopShape == ProxyShape) image.Name.clear();
  LinkNumbers numbers = Links();
  numbers.ProxyNode = attributes_[ProxyNodeLowAttribute] & 0xFFFF;
  loader_.Take(Make(NewPad, image), numbers);
}

TextString* BinaryBoardReader::ReadString() {
  TextString image = StringTemplate;
  BeginRecord(image);
  image.Height = LengthOf(StringHeightAttribute);
  image.Mirrored = attributes_[StringMirroredAttribute] != 0;
  image.Font = static_cast<std::int16_t>(LegalCode(CodeField::Font, attributes_[StringFontAttribute]));
  image.X = Coordinate();
  image.Y = Coordinate();
  image.Rotation = NormaliseTurn(words_.Real());
  // Stands between rotation and text in the file, so it has to be read here although it is only
  // used at the end.
  const WorldBox box = Box();
  image.Text = words_.Text(254);
  // Before 2.70 the line width isn't in the file and follows from the height; for 1.10 it is also
  // rounded to whole mils.
  const Length width = Has(V270) ? LengthOf(StringLineWidthAttribute) : StringStrokeWidth(image.Height);
  image.LineWidth = version_ == V110 ? Mil(UnitsToWholeMils(width)) : width;
  TextString* string = Make(NewString, image);
  KeepBox(string, box);
  return string;
}

void BinaryBoardReader::ReadPolygon() {
  Polygon image;
  BeginRecord(image);
  // Status and lock that BeginRecord took from the attributes are not used for polygons; it is
  // called for the layer and the progress.
  image.Status = 0;
  image.Unlocked = true;
  // Taken before the corner arcs are read, because their tags change attributes_.
  const LinkNumbers numbers{.Net = Links().Net};
  image.RemoveDeadCopper = Flag();
  image.HorizontalHatch = Flag();
  image.VerticalHatch = Flag();
  image.SurroundWithOctagons = Flag();
  image.HatchAsFills = Has(V220) && Flag();
  // Older polygons pour over their own net; the word exists only from 2.60 on.
  image.PourOverSameNet = !Has(V260) || Flag();
  image.Grid = Coordinate();
  image.TrackWidth = Coordinate();
  if (image.Grid <= 0) image.Grid = Mil(20);
  if (image.TrackWidth <= 0) image.TrackWidth = Mil(10);

  // What lies behind the last vertex that a polygon can hold is read and dropped.
  const int lastVertex = words_.Word();
  // An index, not a count: four vertices give 3. A negative one reads no vertices and leads to
  // SkipPolygon below.
  image.LastVertex = static_cast<std::int16_t>(std::min(lastVertex, maxVertices - 1));
  for (int i = 0; i <= lastVertex && words_.IsGood(); ++i) {
    const Length x = Coordinate(), y = Coordinate();
    if (i < maxVertices) image.Vertices[i] = {x, y};
  }
  std::vector<int> arcs;  // the vertices with one
  if (Has(V220))
    for (int i = 0; i <= lastVertex && words_.IsGood(); ++i)
      if (Flag()) arcs.push_back(i);
  KeepReplacedCodes(nullptr);
  const ValueScope members(isMember_, true);
  for (int vertex : arcs) {
    LinkNumbers arcNumbers;
    // A set flag promises an arc record, so a missing one means that the file is damaged. Arcs of
    // dropped vertices are read as well, to keep the place.
    if (!RecordFollows()) words_.Fail();
    Arc* arc = ReadArc(arcNumbers);
    loader_.TakeCorner(image, vertex, arc, arcNumbers);
  }
  // Nothing is constructed from a polygon cut short or without vertices, but the loader is still
  // told that one was passed over.
  Polygon* polygon = words_.IsGood() && lastVertex >= 0 ? NewPolygon(image) : nullptr;
  if (!polygon) return loader_.SkipPolygon();
  ComputePolygonBox(polygon);
  loader_.Take(polygon, numbers);
}

// A section of primitives; the label of a component's own ones is in small letters.
bool BinaryBoardReader::ReadPrimitives(std::string_view label) {
  const std::string kind = UpperCase(label);
  // Answers true for a known label even when its section is empty; an unknown label answers false
  // and consumes nothing.
  const auto readAll = [this](auto read) {
    while (RecordFollows()) read();
    return true;
  };
  if (kind.size() == 2 && kind[0] == 'T' && std::string_view("HV+-N").find(kind[1]) != std::string::npos)
    return readAll([&] { ReadTrack(kind[1]); });
  if (kind.size() != 1) return false;
  switch (kind[0]) {
    case 'A':
      return readAll([this] {
        LinkNumbers numbers;
        if (Arc* arc = ReadArc(numbers)) loader_.Take(arc, numbers);
      });
    case 'F': return readAll([this] { ReadFill(); });
    case 'V': return readAll([this] { ReadVia(); });
    case 'P': return readAll([this] { ReadPad(); });
    case 'X': return readAll([this] { loader_.Take(ReadString()); });
    default: return false;
  }
}

// Components don't use the attributes: status and position are in their own data. Then follow
// exactly two strings, designator and comment, and sections of primitives up to the label "E".
void BinaryBoardReader::ReadComponent() {
  StepProgress();
  Component image = ComponentTemplate;
  image.Pattern = words_.Text(patternNameLength);
  image.Status = StatusOf(words_.Number());
  image.X = Coordinate();
  image.Y = Coordinate();
  const WorldBox box = Box();
  image.ShowDesignator = Flag();
  image.ShowComment = Flag();
  // This word means locked, hence the negation: 1 gives Unlocked false. From 2.70 on a second word
  // with the direct meaning follows and wins, but the first is still there to be read.
  image.Unlocked = !Flag();
  if (Has(V270)) {
    image.Unlocked = Flag();
    image.PrimitivesLocked = Flag();
    image.Rotation = NormaliseTurn(words_.Real());
  }
  Component* component = Make(NewComponent, image);
  if (!component) return;
  // Holds until the function returns, so the two strings and all primitives of the component count
  // as members.
  const ValueScope members(isMember_, true);
  for (auto setText : {SetComponentDesignator, SetComponentComment}) {
    if (!RecordFollows()) words_.Fail();
    setText(component, ReadString());
  }

  componentBoxes_.emplace_back(component, box);
  // What loader_ takes between BeginComponent and EndComponent belongs to this component, so no
  // return may come between the two.
  loader_.BeginComponent(component);
  while (words_.IsGood()) {
    const std::string_view label = words_.Bytes();
    if (label == "E") break;
    ReadPrimitives(label);
  }
  loader_.EndComponent();
}

void BinaryBoardReader::ReadNodes() {
  words_.Bytes();  // "("
  while (words_.IsGood() && words_.Peek() == Next::Data) {
    StepProgress();
    const int component = words_.Number(), pad = words_.Number();
    // The numbers are read before the node is made, so when none can be made only this node is
    // lost and reading goes on at the next.
    NetNode* node = words_.IsGood() ? NewNode() : nullptr;
    if (node) loader_.Take(node, component, pad);
  }
  words_.Bytes();  // ")"
}

void BinaryBoardReader::ReadConnections() {
  words_.Bytes();  // "{"
  while (words_.IsGood() && words_.Peek() == Next::Data) {
    StepProgress();
    const int nodeA = words_.Number(), nodeB = words_.Number(), flags = words_.Word();
    // Files of 1.10 have one more word here, which is dropped.
    if (version_ == V110) words_.Word();
    const int routedBy = words_.Word();
    Connection* connection = words_.IsGood() ? NewConnection() : nullptr;
    if (!connection) continue;
    connection->Flags = static_cast<std::uint8_t>(flags);
    connection->RoutedBy = static_cast<std::uint8_t>(routedBy);
    loader_.Take(connection, nodeA, nodeB);
  }
  words_.Bytes();  // "}"
}

void BinaryBoardReader::ReadNet() {
  StepProgress();
  Net* net = NewNet();
  if (!net) return;
  SetNetName(net, words_.Text(netNameLength));
  net->TrackWidth = Coordinate();
  net->ViaSize = Coordinate();
  if (Has(V200)) HoldToRange(*net);
  net->Topology = static_cast<std::uint8_t>(LegalTopology(words_.Word()));
  net->Priority = static_cast<std::uint8_t>(LegalPriority(words_.Word()));
  loader_.BeginNet(net);
  ReadNodes();
  ReadConnections();
  // Before 2.10 the file doesn't name the ends of the net, and nodes 1 and 2 are taken.
  const int startNode = Has(V210) ? words_.Number() : 1, endNode = Has(V210) ? words_.Number() : 2;
  // The class comes before the plane layer though it was added in a later version; the order is
  // that of the file.
  if (Has(V240)) net->Class = static_cast<std::int16_t>(words_.Word());
  if (Has(V230)) net->PlaneLayer = static_cast<std::int16_t>(LegalPlaneLayer(words_.Word()));
  if (Has(V270)) {
    net->Colour = words_.Long();
    net->PlaneStyle = static_cast<std::uint8_t>(words_.Word());
  }
  loader_.EndNet(startNode, endNode);
}

void BinaryBoardReader::ReadBoardRecord() {
  // The value is read before the call, so after a failed read the setter isn't called and the
  // board keeps what it had.
  const auto store = [this](auto set, auto value) {
    if (words_.IsGood()) set(value);
  };
  const auto readGrid = [this] { return version_ == V110 ? Mil(words_.Word()) : words_.Real(); };
  store(SetOriginX, Coordinate());
  store(SetOriginY, Coordinate());
  store(SetLocationX, Coordinate());
  store(SetLocationY, Coordinate());
  store([](bool shown) { shown ? SetScrollBarsShown() : ClearScrollBarsShown(); }, Flag());
  // 1.10 has no word for the display units. The setting from before the grid units are stored is
  // set again.
  const bool displayImperial = IsDisplayImperial();
  store(SetSnapGridImperial, Flag());
  store(SetDisplayImperial, Has(V200) ? Flag() : displayImperial);
  store(SetVisibleGrid2Imperial, Flag());
  store(SetVisibleGrid1Imperial, Flag());
  for (auto setGrid : {SetVisibleGrid2, SetVisibleGrid1, SetComponentGrid, SetSnapGrid}) store(setGrid, readGrid());
  store(SetCurrentLayer, Code(CodeField::Layer));
  KeepReplacedCodes(nullptr);
  store(SetZoomScale, words_.Real());
  for (int layer = 1; layer <= displayLayerCount; ++layer) {
    const bool visible = Flag();
    if (words_.IsGood()) SetLayerVisible(layer, visible);
  }
  if (Has(V240)) {
    // From 2.40 on logging and file name are in the file; for older boards logging is switched on,
    // with a file named after the board.
    store(SetEcoLogging, Flag());
    store(SetEcoFileName, words_.Text(std::numeric_limits<size_t>::max()));
  } else {
    SetEcoLogging(true);
    SetEcoFileName(ChangeFileExtension(GetBoardFileName(), "ECO"));
  }
}

void BinaryBoardReader::ReadSections() {
  // From 2.70 on the label "Z" has to appear, so a file cut off between two sections is noticed;
  // older files have no such mark.
  bool isComplete = version_ < V270;
  while (words_.IsGood() && words_.Peek() != Next::End) {
    const std::string_view label = words_.Bytes();
    if (label == "M") {
      ReadComponent();
    } else if (label == "N") {
      ReadNet();
    } else if (label == "G") {
      while (RecordFollows()) ReadPolygon();
    } else if (label == "D") {
      ReadBoardRecord();
      HasBoardRecord = true;
    } else if (label == "O") {
      // Shares words_, so the sections after the settings go on where WalkSettings stopped.
      SettingsLines settings(words_);
      WalkSettings(settings, GetSettingsBlocks());
    } else if (label == "Z") {
      isComplete = true;
    } else {
      ReadPrimitives(label);
    }
  }
  // Without the closing label, or with something other than the end word at the end, the whole
  // read counts as failed. Finish runs all the same.
  if (words_.IsGood() && (!isComplete || !words_.IsAtEndWord())) words_.Fail();
  loader_.Finish();
  for (const auto& [component, box] : componentBoxes_) {
    ComputeComponentBox(component);
    KeepBox(component, box);
  }
}

}  // namespace

BinaryBoardResult ReadBinaryBoardFile(const std::string& fileName, int binaryVersion) {
  static constexpr const char* captions[] = {" (Binary 1.1)", " (Binary 2.0)", " (Binary 2.1)",
                                             " (Binary 2.2)", " (Binary 2.3)", " (Binary 2.4)",
                                             " (Binary 2.5)", " (Binary 2.6)", " (Binary)"};
  static_assert(std::size(captions) == newestBinaryVersion + 1);
  // Out of range numbers go to the nearest version: -1 reads as 0 and 12 as 8. This also keeps the
  // index into captions valid.
  const int version = std::clamp<int>(binaryVersion, V110, newestBinaryVersion);
  // Has to precede the reading, so that codes replaced in an earlier file don't count against this
  // one.
  ForgetReplacedCodes();
  const std::optional<std::string> bytes = ReadWholeFile(fileName);
  if (!bytes) {
    ReportUnreadableFile();
    return {};
  }
  const ProgressPhase phase("Loading " + fileName + captions[version]);
  BinaryBoardReader reader(*bytes, version);
  SetProgressTotal(reader.ReadHeader());
  reader.ReadSections();
  CheckSettingsBlocks();
  // Pads and components have a rotation in the file only from 2.70 on.
  if (version < V270 && reader.IsGood()) OfferRotationUpdate();
  if (reader.IsGood() && reader.HasDamagedRecords) {
    ShowFileCorruptionMessage();
    CurrentBoard->Saved.Stamp = {};  // the file is not replaced unasked
  }
  // Comes last, so that what loading and correcting did to the board doesn't count as unsaved
  // changes.
  ClearBoardModified();
  return {reader.IsGood(), reader.HasBoardRecord};
}

}  // namespace kdx
