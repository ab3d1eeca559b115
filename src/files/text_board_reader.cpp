// text_board_reader.cpp: reads all versions of the text board file.
#include <algorithm>
#include <limits>
#include <optional>
#include <utility>

#include "boarddb/arc.h"
#include "boarddb/component.h"
#include "boarddb/constructors.h"
#include "boarddb/extents.h"
#include "boarddb/kept_marks.h"
#include "boarddb/net.h"
#include "boarddb/settings.h"
#include "boarddb/templates.h"
#include "boarddb/walks.h"
#include "common/file_at_fault.h"
#include "common/kept_names.h"
#include "common/messages.h"
#include "common/names.h"
#include "common/progress.h"
#include "common/status_line.h"
#include "common/strings.h"
#include "common/value_scope.h"
#include "files/board_loader.h"
#include "files/legal_codes.h"
#include "files/record_numbers.h"
#include "files/rotations.h"
#include "files/text_board.h"
#include "files/text_fields.h"
#include "files/text_settings.h"
#include "files/whole_millimetres.h"
#include "geometry/angles.h"
#include "geometry/stroke_text.h"
#include "platform/io_result.h"

namespace kdx {
namespace {

// The order counts: versions are compared with < and >=, and a value serves as the index of its
// caption, so a new version goes at the end.
enum TextVersion { V100, V110, V200, V210, V220, V230, V240, V250, V260, V270 };

// Reads the file one tag line after the other. A record's fields go into a copy of its template,
// and the board record is made from that copy once the fields are read. Net, connection and
// polygon are only numbers in the file, and may name records that come further down; the loader
// takes them along with the record and is told by Finish that nothing more follows.
class TextBoardReader {
 public:
  // Files before 2.00 hold whole mils, and a mil is 10,000 database units. Later files hold steps
  // of 10 units, so 2540 in them is 25,400 units or 2.54 mils.
  TextBoardReader(TextFile& file, int version)
      : file_(file), fields_(file), version_(version), unitsPerStep_(version < V200 ? 10'000 : 10) {}

  void ReadRecords();

  bool HasBoardRecord = false;
  bool HasEnd = false;            // the file was not cut off
  std::optional<size_t> Unknown;  // where the first line stands that should begin a record, and begins none
  std::string Lost;               // what that costs a component, as ", U1-5" for a pad

 private:
  // The product is formed as a double because it can exceed 32 bits: 300,000 mils times 10,000 is
  // 3,000,000,000.
  Length ReadLength() { return HoldToBoard(double(fields_.Integer()) * unitsPerStep_); }
  // The fold over the comma runs from left to right, so the arguments must stand in the order of
  // the file.
  template <typename... Lengths>
  void ReadLengths(Lengths&... lengths) {
    ((lengths = ReadLength()), ...);
  }
  int ReadLayer() { return LegalCode(CodeField::Layer, fields_.Integer()); }
  Real ReadRotation() {
    return NormaliseTurn(fields_.Real());  // 360 is a little less, written with three decimals
  }

  // Every record begins with its selected flag and its error mark, and costs a step of progress.
  void BeginRecord(PrimitiveHeader& image);
  // The record of an image whose fields were read; null when the file ended in it or memory is exhausted.
  template <typename T>
  T* Make(T* (*construct)(const T&), const T& image);

  // Answers true as soon as the tag is known, even if no record could be made, because its lines
  // are then used up. On false nothing has been read beyond the tag.
  bool ReadPrimitive(std::string_view tag, char place);
  void ReadTrack();
  void ReadVia();
  void ReadFill();
  void ReadPad();
  Arc* ReadArc(LinkNumbers& numbers);
  TextString* ReadString();
  void ReadComponent();
  void ReadPolygon();
  void ReadNet();
  void ReadNodes();
  void ReadConnections();
  bool ListGoesOn(char end);
  // The settings may hold more than this version knows; a record that is passed over is missing.
  void PassOver(std::string_view line, size_t position) {
    // Only the first such line is kept, for the message at the end. Blank lines do not count, and
    // once DEFAULTS has been read nothing is noted any more.
    if (!HasBoardRecord && !Unknown && !TrimBlanks(line).empty()) Unknown = position;
  }
  // No other record has as many in a line.
  bool HasValuesOfPad(std::string_view line) const {
    // Before 2.50 a pad has 12 values and so 11 blanks between them. In 2.70 it has 26 values,
    // while a via with 13 and a string with 15 stay below the limit of 20.
    return std::ranges::count(line, ' ') >= (version_ < V270 ? 11 : 20);
  }
  void ReadDefaults();
  void ReadEcoLog();

  TextFile& file_;
  // Reads from the same file as file_, so both share one position and their calls can be mixed.
  FieldReader fields_;
  const int version_;
  const int unitsPerStep_;
  BoardLoader loader_;
};

// The flags are added to those the template brings. Any value but 0 selects the record.
void TextBoardReader::BeginRecord(PrimitiveHeader& image) {
  StepProgress();
  if (fields_.Integer()) image.Status |= SelectedFlag;
  image.Status |= ErrorMarkOf(fields_.Integer());
}

template <typename T>
T* TextBoardReader::Make(T* (*construct)(const T&), const T& image) {
  // Whether the fields are complete is asked here, so the last field of the record must have been
  // read before the call.
  return MakeRecordRead(construct, image, fields_.Complete());
}

// In 2.70 the polygon number and the flags behind it stand on a second line. The fields are read
// on across the line end, and the one SkipLine comes after the last of them. A number that the
// version lacks keeps its default.
void TextBoardReader::ReadTrack() {
  Track image = TrackTemplate;
  LinkNumbers numbers;
  BeginRecord(image);
  ReadLengths(image.X1, image.Y1, image.X2, image.Y2, image.Width);
  image.Layer = ReadLayer();
  image.UserPlaced = fields_.Flag();
  numbers.Net = fields_.Integer();
  numbers.Connection = fields_.Integer();
  if (version_ >= V200) numbers.Polygon = fields_.Integer();
  if (version_ >= V270) {
    image.Teardrop = fields_.Flag();
    image.Unlocked = fields_.Flag();
  }
  loader_.Take(Make(NewTrack, image), numbers);
  fields_.SkipLine();
}

void TextBoardReader::ReadVia() {
  Via image = ViaTemplate;
  LinkNumbers numbers;
  BeginRecord(image);
  ReadLengths(image.X, image.Y, image.Diameter, image.HoleSize);
  image.UserPlaced = fields_.Flag();
  // Only the low byte counts, so 257 is taken as 1 before the code is checked.
  image.DrillPair = LegalCode(CodeField::DrillPair, fields_.Integer() & 255);
  numbers.Net = fields_.Integer();
  numbers.Connection = fields_.Integer();
  // Files before 2.70 do not carry these two, so they become 5 and 20 mils whatever the template
  // holds. In 2.70 the values of the file replace them.
  image.SolderMaskExpansion = Mil(5);
  image.PlaneClearance = Mil(20);
  if (version_ >= V270) {
    ReadLengths(image.SolderMaskExpansion, image.PlaneClearance);
    image.Unlocked = fields_.Flag();
  }
  loader_.Take(Make(NewVia, image), numbers);
  fields_.SkipLine();
}

void TextBoardReader::ReadFill() {
  Fill image = FillTemplate;
  LinkNumbers numbers;
  BeginRecord(image);
  ReadLengths(image.X1, image.Y1, image.X2, image.Y2);
  image.Layer = ReadLayer();
  numbers.Net = fields_.Integer();
  // Fills have a polygon number only from 2.10 on, one version later than tracks and arcs. Reading
  // it in a 2.00 file would take a value from the next line.
  if (version_ >= V210) numbers.Polygon = fields_.Integer();
  if (version_ >= V270) image.Unlocked = fields_.Flag();
  loader_.Take(Make(NewFill, image), numbers);
  fields_.SkipLine();
}

// The arc is returned and not given to the loader, because the caller decides whether it is a
// primitive of its own or the corner of a polygon. The result can be null.
Arc* TextBoardReader::ReadArc(LinkNumbers& numbers) {
  Arc image = ArcTemplate;
  BeginRecord(image);
  ReadLengths(image.X, image.Y, image.Radius);
  image.StartAngle = fields_.Real();
  image.EndAngle = fields_.Real();
  image.Width = ReadLength();
  image.Layer = ReadLayer();
  numbers.Net = fields_.Integer();
  numbers.Connection = fields_.Integer();
  if (version_ >= V200) numbers.Polygon = fields_.Integer();
  if (version_ >= V270) image.Unlocked = fields_.Flag();
  Arc* arc = Make(NewArc, image);
  NormalizeArcAngles(arc);
  fields_.SkipLine();
  return arc;
}

// The string is returned and not given to the loader, because the designator and the comment of a
// component are read here too and belong to the component.
TextString* TextBoardReader::ReadString() {
  TextString image = StringTemplate;
  BeginRecord(image);
  ReadLengths(image.X, image.Y, image.Height);
  image.Rotation = ReadRotation();
  image.Mirrored = fields_.Flag();
  image.Font = LegalCode(CodeField::Font, fields_.Integer());
  image.Layer = ReadLayer();
  if (version_ >= V270) {
    for (int i = 0; i < 4; ++i) fields_.Integer();  // the box is measured anew
    image.LineWidth = ReadLength();
    image.Unlocked = fields_.Flag();
  } else {
    const Length width = StringStrokeWidth(image.Height);
    // The width is worked out from the height and brought to what the file could have expressed:
    // whole mils before 2.00, later a multiple of 10 units, so that 84,667 becomes 84,660.
    image.LineWidth = version_ < V200 ? Mil(UnitsToWholeMils(width)) : width / unitsPerStep_ * unitsPerStep_;
  }
  fields_.SkipLine();
  // The text has a line of its own below the values. The rest of the value line must be skipped
  // first, or that rest would be read as the text.
  image.Text = fields_.Text(254);
  return Make(NewString, image);
}

void TextBoardReader::ReadPad() {
  Pad image = PadTemplate;
  LinkNumbers numbers;
  const auto readShape = [this](CodeField field) { return LegalCode(field, fields_.Integer() & 255); };
  BeginRecord(image);
  ReadLengths(image.X, image.Y, image.TopSizeX, image.TopSizeY);
  image.TopShape = readShape(CodeField::TopShape);
  // From 2.50 on a pad has a size and a shape for top, middle and bottom. Older files give one of
  // each, which then holds for all three.
  if (version_ >= V250) {
    ReadLengths(image.MidSizeX, image.MidSizeY);
    image.MidShape = readShape(CodeField::MidShape);
    ReadLengths(image.BottomSizeX, image.BottomSizeY);
    image.BottomShape = readShape(CodeField::BottomShape);
  } else {
    image.MidSizeX = image.BottomSizeX = image.TopSizeX;
    image.MidSizeY = image.BottomSizeY = image.TopSizeY;
    image.MidShape = image.BottomShape = image.TopShape;
  }
  image.HoleSize = ReadLength();
  image.PlaneConnection = LegalCode(CodeField::PlaneConnection, fields_.Integer() & 255);
  image.Layer = ReadLayer();
  numbers.Net = fields_.Integer();
  numbers.ProxyNode = fields_.Integer();
  // Stands in for the field that files before 2.70 lack; the next block overwrites it in 2.70.
  image.SolderMaskExpansion = Mil(5);
  if (version_ >= V270) {
    image.Rotation = ReadRotation();
    ReadLengths(image.SolderMaskExpansion, image.PasteMaskExpansion, image.ReliefConductorWidth, image.ReliefAirGap,
                image.PlaneClearance);
    image.ReliefEntries = static_cast<std::int16_t>(fields_.Integer());
    image.Unlocked = fields_.Flag();
  }
  // As with strings, the name is on the next line, so the record can be made only after this line
  // is left and the name is read.
  fields_.SkipLine();
  image.Name = fields_.Text(padNameLength);
  if (image.TopShape == ProxyShape) image.Name.clear();
  loader_.Take(Make(NewPad, image), numbers);
}

// A tag such as "FT": the place, F or C, and the kind.
bool TextBoardReader::ReadPrimitive(std::string_view tag, char place) {
  // The place must fit: a tag with C outside a component, or with F inside one, is not taken as a
  // primitive.
  if (tag.size() != 2 || tag[0] != place) return false;
  LinkNumbers numbers;
  switch (tag[1]) {
    case 'T': ReadTrack(); return true;
    case 'P': ReadPad(); return true;
    case 'V': ReadVia(); return true;
    case 'F': ReadFill(); return true;
    case 'S': loader_.Take(ReadString()); return true;
    case 'A':
      if (Arc* arc = ReadArc(numbers)) loader_.Take(arc, numbers);
      return true;
    default: return false;
  }
}

// The pattern name comes first, on its own line, then the values, then the two texts, designator
// before comment, and then the primitives up to ENDCOMP. The tags of the two texts are skipped
// unread, so the texts are known by their order alone.
void TextBoardReader::ReadComponent() {
  Component image = ComponentTemplate;
  image.Pattern = fields_.Text(patternNameLength);
  BeginRecord(image);
  ReadLengths(image.X, image.Y);
  image.ShowDesignator = fields_.Flag();
  image.ShowComment = fields_.Flag();
  // This field says locked, so it is turned round. Files of 2.70 carry the unlocked flag as well,
  // which is read further down and wins.
  image.Unlocked = !fields_.Flag();
  if (version_ >= V270) {
    for (int i = 0; i < 4; ++i) fields_.Integer();  // the box is measured anew
    image.Rotation = ReadRotation();
    image.Unlocked = fields_.Flag();
    image.PrimitivesLocked = fields_.Flag();
  }
  fields_.SkipLine();
  Component* component = Make(NewComponent, image);
  if (!component) return;
  fields_.SkipLine();  // the tags of the two texts
  SetComponentDesignator(component, ReadString());
  fields_.SkipLine();
  SetComponentComment(component, ReadString());

  loader_.BeginComponent(component);
  // Follows the lines below an unknown tag to find out whether it was a pad: first the line of
  // values, then the name. This serves only the message about what was lost.
  enum { Elsewhere, BelowUnknownTag, BelowValuesOfPad } place = Elsewhere;
  while (!file_.AtEnd() && !OperationAborted && !PendingIoResult()) {
    const size_t position = file_.Position();
    const std::string_view tag = file_.ReadBytes();
    if (tag == "ENDCOMP") break;
    // The place is reset at every line, so only lines that follow one another directly lead from
    // one state to the next.
    const auto above = std::exchange(place, Elsewhere);
    if (ReadPrimitive(tag, 'C')) continue;
    PassOver(tag, position);
    // True only if PassOver has just noted this very line, the first unknown one. In component U1,
    // Lost then becomes ", U1". If a line with the values of a pad follows and then the line "5",
    // it ends as ", U1-5".
    if (Unknown == position) {
      Lost = ", " + GetComponentDesignatorText(component);
      place = BelowUnknownTag;
    } else if (above == BelowUnknownTag && HasValuesOfPad(tag)) {
      place = BelowValuesOfPad;
    } else if (above == BelowValuesOfPad) {
      Lost.append("-").append(tag);
    }
  }
  // Reached after ENDCOMP, at the end of the file and after a stop alike, so BeginComponent has
  // its counterpart in each case.
  loader_.EndComponent();
}

void TextBoardReader::ReadPolygon() {
  StepProgress();
  Polygon image;
  LinkNumbers numbers;
  image.Layer = ReadLayer();
  numbers.Net = fields_.Integer();
  image.RemoveDeadCopper = fields_.Flag();
  image.HorizontalHatch = fields_.Flag();
  image.VerticalHatch = fields_.Flag();
  image.SurroundWithOctagons = fields_.Flag();
  if (version_ >= V220) image.HatchAsFills = fields_.Flag();
  // Before 2.60 there is no such field and the answer is true. The || then leaves Flag uncalled,
  // so no value of the next field is used up.
  image.PourOverSameNet = version_ < V260 || fields_.Flag();
  ReadLengths(image.Grid, image.TrackWidth);
  // A grid or track width of zero or less is replaced by 20 and 10 mils.
  if (image.Grid <= 0) image.Grid = Mil(20);
  if (image.TrackWidth <= 0) image.TrackWidth = Mil(10);

  // What lies behind the last vertex that a polygon can hold is read and dropped.
  const int lastVertex = fields_.Integer();
  // This is the index of the last vertex, not the count: 3 means four vertices. It is limited
  // before it is narrowed to 16 bits.
  image.LastVertex = static_cast<std::int16_t>(std::min(lastVertex, maxVertices - 1));
  // A count that is too large ends with the file, because Complete then turns false.
  for (int i = 0; i <= lastVertex && fields_.Complete(); ++i) {
    // Braces evaluate from left to right, so X is read before Y. Arguments in parentheses would
    // not promise that.
    const WorldPoint vertex{ReadLength(), ReadLength()};
    if (i < maxVertices) image.Vertices[i] = vertex;
  }
  std::vector<bool> hasArc;
  for (int i = 0; i <= lastVertex && fields_.Complete(); ++i) hasArc.push_back(fields_.Flag());
  fields_.SkipLine();
  // The arcs of the marked corners follow in the order of the vertices. They are read even behind
  // maxVertices, because their FA lines would otherwise be taken for free arcs.
  for (size_t i = 0; i < hasArc.size() && fields_.Complete() && !OperationAborted; ++i) {
    if (!hasArc[i]) continue;
    LinkNumbers arcNumbers;
    fields_.SkipLine();  // its tag
    Arc* arc = ReadArc(arcNumbers);
    loader_.TakeCorner(image, static_cast<int>(i), arc, arcNumbers);
  }
  // A negative last vertex means that there are no vertices, and no polygon is made.
  Polygon* polygon = fields_.Complete() && lastVertex >= 0 ? NewPolygon(image) : nullptr;
  KeepReplacedCodes(polygon);
  // The loader is told of a polygon that was not made, since copper names its polygon by number.
  if (!polygon) return loader_.SkipPolygon();
  // The file holds no box for a polygon, so it is worked out from what was read.
  ComputePolygonBox(polygon);
  loader_.Take(polygon, numbers);
}

// Whether another value comes before the line that ends the list.
bool TextBoardReader::ListGoesOn(char end) {
  // Blanks and line ends are skipped as unsigned characters, so that bytes above 127 do not count
  // as negative and thus as blanks. The next character is only looked at, so a value stays whole
  // for Integer. The closing line is used up here and not by the caller.
  if (!fields_.Complete() || OperationAborted) return false;
  while (!file_.AtEnd() && static_cast<unsigned char>(file_.PeekCharacter()) <= ' ') file_.ReadCharacter();
  if (!file_.AtEnd() && file_.PeekCharacter() != end) return true;
  fields_.SkipLine();
  return false;
}

void TextBoardReader::ReadNodes() {
  fields_.SkipLine();  // "("
  while (ListGoesOn(')')) {
    StepProgress();
    const int component = fields_.Integer();
    const int pad = fields_.Integer();
    // Both numbers are read before the node is made. If it cannot be made, the position in the
    // list is still right.
    NetNode* node = fields_.Complete() ? NewNode() : nullptr;
    if (node) loader_.Take(node, component, pad);
  }
}

void TextBoardReader::ReadConnections() {
  fields_.SkipLine();  // "{"
  while (ListGoesOn('}')) {
    StepProgress();
    const int nodeA = fields_.Integer();
    const int nodeB = fields_.Integer();
    const int flags = fields_.Integer();
    const int orderKey = fields_.Integer();
    const int routedBy = fields_.Integer();
    Connection* connection = fields_.Complete() ? NewConnection() : nullptr;
    // The five values are already used up, so leaving out this connection does not disturb the
    // next one.
    if (!connection) continue;
    connection->Flags = static_cast<std::uint8_t>(flags);
    connection->OrderKey = static_cast<std::int16_t>(orderKey);
    connection->RoutedBy = static_cast<std::uint8_t>(routedBy);
    loader_.Take(connection, nodeA, nodeB);
  }
}

// The net is made first and filled directly, without an image. Its lines grow with the version:
// widths and topology from 1.10, start and end node from 2.10, class from 2.20, plane layer from
// 2.30, colour and plane style from 2.70.
void TextBoardReader::ReadNet() {
  StepProgress();
  Net* net = NewNet();
  if (!net) return;
  SetNetName(net, fields_.Text(netNameLength));
  loader_.BeginNet(net);
  if (version_ >= V110) {
    ReadLengths(net->TrackWidth, net->ViaSize);
    net->Topology = LegalTopology(fields_.Integer() & 255);
    net->Priority = LegalPriority(fields_.Integer() & 255);
    fields_.SkipLine();
  }
  ReadNodes();
  ReadConnections();
  // Zero stands for no node, which is what files before 2.10 give.
  int startNode = 0, endNode = 0;
  if (version_ >= V210) {
    startNode = fields_.Integer();
    endNode = fields_.Integer();
    if (version_ >= V220) net->Class = static_cast<std::int16_t>(fields_.Integer());
    fields_.SkipLine();
  }
  if (version_ >= V230) {
    net->PlaneLayer = LegalPlaneLayer(fields_.Integer());
    if (version_ >= V270) {
      const int colour = fields_.Integer();
      if (fields_.Complete()) net->Colour = colour;
      net->PlaneStyle = static_cast<std::uint8_t>(fields_.Integer());
    }
    fields_.SkipLine();
  }
  // Start and end are numbers of nodes, so they are handed over only after the nodes have been
  // read.
  loader_.EndNet(startNode, endNode);
}

void TextBoardReader::ReadDefaults() {
  // These are database units, in old files mils.
  const int unitsPerValue = version_ < V200 ? 10'000 : 1;
  // Worked out in 64 bits, because mils times 10,000 can exceed 32 bits.
  const auto readPlace = [&] { return std::int64_t(fields_.Integer()) * unitsPerValue; };
  // The value is read as the argument, before the body asks whether the fields are complete. In a
  // file that is cut off here, the settings not reached keep what they had.
  const auto store = [this](auto set, auto value) {
    if (fields_.Complete()) set(value);
  };
  store([](std::int64_t x) { SetOriginX(ToLength(x)); }, readPlace());
  store([](std::int64_t y) { SetOriginY(ToLength(y)); }, readPlace());
  store(SetLocationX, readPlace());
  store(SetLocationY, readPlace());
  store([](bool shown) { shown ? SetScrollBarsShown() : ClearScrollBarsShown(); }, fields_.Flag());
  store(SetSnapGridImperial, fields_.Flag());
  store(SetVisibleGrid2Imperial, fields_.Flag());
  store(SetVisibleGrid1Imperial, fields_.Flag());
  // The order is that of the file: the second visible grid comes before the first.
  for (auto setGrid : {SetVisibleGrid2, SetVisibleGrid1, SetComponentGrid, SetSnapGrid})
    store(setGrid, fields_.Real() * unitsPerValue);
  store(SetCurrentLayer, LegalCode(CodeField::Layer, fields_.Integer()));
  KeepReplacedCodes(nullptr);
  const double scale = fields_.Real();
  // Version 1.0 holds the inverse of the scale in quarters: 8 becomes 4 / 8 = 0.5. Zero is passed
  // on as it is, to avoid dividing by it.
  store(SetZoomScale, version_ == V100 && scale != 0 ? 4.0 / scale : scale);
  for (int layer = 1; layer <= displayLayerCount; ++layer) {
    const bool visible = fields_.Flag();
    if (fields_.Complete()) SetLayerVisible(layer, visible);
  }
  while (file_.PeekCharacter() == ' ') file_.ReadCharacter();
  // The unit is optional, so it is only looked at. If the line ends after the last layer, the
  // display unit is not set here.
  if (const char unit = file_.PeekCharacter(); unit == '0' || unit == '1') SetDisplayImperial(unit == '1');
  fields_.SkipLine();
  ReadEcoLog();
}

// Files before 2.20 say nothing about the log: it is switched on and named after the board, with
// the extension ECO.
void TextBoardReader::ReadEcoLog() {
  if (version_ < V220) {
    SetEcoLogging(true);
    SetEcoFileName(ChangeFileExtension(GetBoardFileName(), "ECO"));
    return;
  }
  const bool logging = fields_.Flag();
  if (!file_.AtLineEnd()) file_.ReadCharacter();  // the blank between them
  // The name goes to the end of the line and may contain blanks, so it is read as text without a
  // limit.
  const std::string name = fields_.Text(std::numeric_limits<size_t>::max());
  if (!fields_.Complete()) return;
  SetEcoLogging(logging);
  SetEcoFileName(name);
}

void TextBoardReader::ReadRecords() {
  while (!file_.AtEnd() && !OperationAborted) {
    const size_t position = file_.Position();
    const std::string_view line = file_.ReadBytes();
    // Nothing is left to do here, because the call has read the primitive.
    if (ReadPrimitive(line, 'F')) {
    } else if (line == "PG") {
      ReadPolygon();
    } else if (line == "COMP") {
      ReadComponent();
    } else if (line == "DEFAULTS") {
      ReadDefaults();
      HasBoardRecord = true;
    } else if (line == "OPTIONS") {
      ReadTextOptions(file_);
    } else if (line == "ENDPCB") {
      // Reading goes on to the end of the file; this only records that the end mark was there.
      HasEnd = true;
    } else if (UpperCase(line).find("NETDEF") != std::string::npos) {
      // NETDEF may stand anywhere in the line and in any case, while the other tags must match
      // exactly.
      ReadNet();
    } else {
      PassOver(line, position);
    }
    // An error is reported after the record in which it arose, not only at the end.
    if (PendingIoResult()) CheckIoError();
  }
  loader_.Finish();
}

// The records of a file of version 1.0, which has no counts.
int CountRecords(TextFile& file) {
  // Counts what will cost a step of progress. Between brackets each line is a node or a
  // connection, so "(", three lines and ")" add 3. Elsewhere the tags count; a two-letter text
  // that begins with F or C counts too, which only makes the progress less exact.
  int count = 0;
  bool inList = false;
  while (!file.AtEnd()) {
    const std::string_view line = file.ReadBytes();
    if (line == "(" || line == "{") {
      inList = true;
    } else if (line == ")" || line == "}") {
      inList = false;
    } else {
      count += inList || line == "COMP" || line == "NETDEF" || (line.size() == 2 && (line[0] == 'F' || line[0] == 'C'));
    }
  }
  // The reading proper starts again from the first line.
  file.Rewind();
  return count;
}

// The counts of the second line serve the progress only.
int ReadCounts(TextFile& file) {
  std::int64_t total = 0;
  // Negative counts are taken as 0. The sum has 64 bits, since ten large counts can exceed an int,
  // and is then held to the largest int.
  for (int i = 0; i < 10; ++i) total += std::max(file.ReadInteger(), 0);
  file.SkipLine();
  return static_cast<int>(std::min<std::int64_t>(total, std::numeric_limits<int>::max()));
}

}  // namespace

TextBoardResult ReadTextBoardFile(const std::string& fileName, int textVersion, bool offersRotations) {
  static constexpr const char* captions[] = {" (Text)",     " (Text 1.1)", " (Text 2.0)", " (Text 2.1)", " (Text 2.2)",
                                             " (Text 2.3)", " (Text 2.4)", " (Text 2.5)", " (Text 2.6)", " (Text)"};
  static_assert(std::size(captions) == newestTextVersion + 1);
  // A number outside the range takes the nearest version: -1 is read as 1.0 and 12 as the newest.
  const int version = std::clamp<int>(textVersion, V100, newestTextVersion);
  ForgetReplacedCodes();
  TextFile file;
  if (!file.OpenForReading(fileName)) {
    ReportUnreadableFile();
    return {};
  }
  if (version == V100) SetStatusMessage("Scanning " + fileName + " (Text 1.0)");
  const int scanned = version == V100 ? CountRecords(file) : 0;
  file.SkipLine();
  // ReadCounts also moves past the second line. Version 1.0 has no such line, so there it must not
  // be called, or the first record would be lost.
  const ProgressPhase phase("Loading " + fileName + captions[version], version == V100 ? scanned : ReadCounts(file));

  TextBoardReader reader(file, version);
  reader.ReadRecords();
  if (version >= V200 && !IsDisplayImperial()) RestoreWholeMillimetres();
  // The boxes in the file were skipped, so they are measured once the components have their
  // primitives.
  ForEachComponent(ComputeComponentBox);
  CheckSettingsBlocks();
  if (version < V270 && offersRotations) OfferRotationUpdate();
  // Comes after the steps that change the board, so that loading alone does not count as a change
  // by the user.
  ClearBoardModified();
  const bool isCut = !OperationAborted && !reader.HasEnd;
  if (isCut || (!OperationAborted && reader.Unknown)) {
    // Names the first unknown line, or the end of the file if it was only cut off. The name holds
    // as long as the message is shown.
    const ValueScope named(fileAtFault, file.NameLineAt(reader.Unknown.value_or(file.Size())) + reader.Lost);
    ShowFileCorruptionMessage();
    CurrentBoard->Saved.Stamp = {};  // what is missing may still be saved from the file: it is not replaced unasked
  }
  if (isCut && CountBoardRecords().Total() == 0) return {};  // an empty board must not take the place of the file
  return {!OperationAborted, reader.HasBoardRecord};
}

}  // namespace kdx
