// binary_board_writer.cpp: writes the binary board file.
#include "boarddb/flags.h"
#include "boarddb/kept_marks.h"
#include "boarddb/lists.h"
#include "boarddb/net.h"
#include "boarddb/settings.h"
#include "boarddb/walks.h"
#include "common/messages.h"
#include "common/progress.h"
#include "files/binary_board.h"
#include "files/binary_words.h"
#include "files/record_numbers.h"
#include "files/settings_walk.h"
#include "files/word_writer.h"
#include "platform/files.h"

namespace kdx {
namespace {

// The settings blocks: every field by its type.
class SettingsLines {
 public:
  explicit SettingsLines(WordWriter& words) : words_(words) {}

  // The fold writes the values from left to right, and the Put overload for the type of each one
  // picks its width. Spaced gives the same words.
  void Line(const auto&... values) { (Put(values), ...); }
  void Spaced(const auto&... values) { (Put(values), ...); }
  // Both bounds are inclusive: 1 and 3 write three entries, and a last below first writes none.
  void Entries(const auto& table, size_t first, size_t last) {
    for (size_t i = first; i <= last; ++i) Put(table[i]);
  }
  void Pens(const PlotterSettings& s) {
    for (int pen = 1; pen <= 8; ++pen) Line(s.PlotterPens[pen].PenSpeed, s.PlotterPens[pen].PenThickness);
  }
  // The size argument goes unused, since a string item carries its own length.
  void Text(const std::string& text, size_t) { words_.Text(text); }
  void RouterFiles(const RouterSettings& s) {
    words_.Text(s.ResultsFileName);
    words_.Text(s.LogFileName);
  }
  // Three words, lowest byte first: 0x336699 gives 0x99, 0x66, 0x33. The top byte is dropped.
  void Colour(std::int32_t colour) {
    for (int shift : {0, 8, 16}) words_.Word(colour >> shift & 255);
  }

 private:
  // The declared type of a setting decides its width in the file: a 32-bit integer goes out as a
  // long, narrower ones and bool as one word. Changing that type therefore changes the format.
  void Put(double value) { words_.Real(value); }
  void Put(const Floating& real) { words_.Real(real.value); }
  void Put(const TwoFlags& flags) { words_.Word(flags.Value()); }
  void Put(std::int32_t value) { words_.Long(value); }
  void Put(std::int16_t value) { words_.Word(value); }
  void Put(std::uint8_t value) { words_.Word(value); }
  void Put(bool value) { words_.Word(value); }

  WordWriter& words_;
};

// The order is that of the label arrays given to WriteTracks, which uses these values as indices
// into its groups and casts the index back.
enum class Direction { Horizontal, Vertical, Rising, Falling, Any };

// Slope counts, not the order of the ends: (0,100) to (100,0) has dx 100 and dy -100, the reverse
// has -100 and 100, and both are Falling. A track without length would come out as Horizontal;
// WriteTracks drops those first.
Direction DirectionOf(const Track& t) {
  const std::int64_t dx = std::int64_t{t.X2} - t.X1, dy = std::int64_t{t.Y2} - t.Y1;
  if (dy == 0) return Direction::Horizontal;
  if (dx == 0) return Direction::Vertical;
  return dx == dy ? Direction::Rising : dx == -dy ? Direction::Falling : Direction::Any;
}

class BinaryBoardWriter {
 public:
  void WriteBoard(const RecordCounts& counts);
  WordWriter Words;

 private:
  // Has to run before the record's own words, since a tag acts on what follows. Of three tracks in
  // a row with width 100, the first writes the tag and the others nothing. attributes_ must mirror
  // what a reader holds at this point.
  void Attribute(int attribute, std::int32_t value) {
    if (attributes_[attribute] == value) return;
    attributes_[attribute] = value;
    Words.Tag(attribute, value);
  }
  void Longs(auto... values) { (Words.Long(values), ...); }
  void WordsOf(auto... values) { (Words.Word(values), ...); }

  void Status(const PrimitiveHeader& p) { Attribute(StatusAttribute, StatusCode(p)); }
  void Layer(const PrimitiveHeader& p) { Attribute(LayerAttribute, p.Layer); }
  void Net(const PrimitiveHeader& p) { Attribute(NetAttribute, Words.Reference(LinkNumber(p.Net))); }
  void Polygon(const kdx::Polygon* polygon) { Attribute(PolygonAttribute, Words.Reference(LinkNumber(polygon))); }
  void Unlocked(const PrimitiveHeader& p) { Attribute(UnlockedAttribute, p.Unlocked); }
  void Connection(const RoutedPrimitive& p) { Words.Word(Words.Reference(CopperConnectionNumber(&p))); }
  // Selection adds 0x100 to the error mark: a selected record with mark code 3 gives 0x103.
  static int StatusCode(const PrimitiveHeader& p) {
    return (TestFlag(&p, SelectedFlag) ? 0x100 : 0) + ErrorMarkCode(&p);
  }

  void Write(const Track& track, Direction direction);
  void Write(const Arc& arc);
  void Write(const Fill& fill);
  void Write(const Via& via);
  void Write(const Pad& pad);
  void Write(const TextString& string);
  void Write(const kdx::Polygon& polygon);
  void Write(const Component& component);
  void Write(const kdx::Net& net);
  template <typename Walk>
  void WriteTracks(const char* const (&labels)[5], Walk walk);
  void WriteBoardRecord();

  // Nothing more is written after a stop, nor when the file can't hold the board.
  bool IsOver() const { return OperationAborted || !Words.IsReadable(); }

  // Every record costs a step of progress.
  template <typename T>
  auto Each() {
    // The closure can't end the walk, so after a stop the walk runs on and the remaining records
    // are passed over. It holds this and must not outlive the writer.
    return [this](T* record) {
      if (IsOver()) return;
      StepProgress();
      Write(*record);
    };
  }

  // With Unlocked at 1 and the others at 0, a leading unlocked record needs no tag for it, while a
  // locked one writes 0.
  BinaryAttributes attributes_ = StartAttributes();
};

// The label of the group has already told the reader the direction, so coordinates that follow
// from it are left out: three longs for a straight or diagonal track, four for others.
void BinaryBoardWriter::Write(const Track& track, Direction direction) {
  Unlocked(track);
  Attribute(TrackWidthAttribute, track.Width);
  Layer(track);
  Attribute(TrackUserPlacedAttribute, track.UserPlaced);
  Status(track);
  Net(track);
  Polygon(track.Polygon);
  // Left to right and upwards, as readers keep it; the members of components may run the other way.
  const bool swap = track.X2 < track.X1 || (track.X1 == track.X2 && track.Y2 < track.Y1);
  Length x1 = track.X1, y1 = track.Y1, x2 = track.X2, y2 = track.Y2;
  if (swap && direction != Direction::Any) {
    std::swap(x1, x2);
    std::swap(y1, y2);
  }
  switch (direction) {
    case Direction::Horizontal: Longs(x1, x2, y1); break;
    case Direction::Vertical: Longs(x1, y1, y2); break;
    case Direction::Any: Longs(x1, y1, x2, y2); break;
    // Rising and Falling differ by label alone: y2 is y1 plus or minus the span, which the swap
    // keeps positive. A falling track from (100,0) to (0,100) gives 0, 100, 100.
    default: Longs(x1, y1, ToLength(std::int64_t{x2} - x1));
  }
  Connection(track);
  Words.Word(track.Teardrop);
}

void BinaryBoardWriter::Write(const Arc& arc) {
  Unlocked(arc);
  Status(arc);
  Layer(arc);
  Net(arc);
  Polygon(arc.Polygon);
  Longs(arc.X, arc.Y, arc.Radius);
  Words.Real(arc.StartAngle);
  Words.Real(arc.EndAngle == 0 ? 360 : arc.EndAngle);  // as readers keep it
  Words.Long(arc.Width);
  Connection(arc);
}

void BinaryBoardWriter::Write(const Fill& fill) {
  Unlocked(fill);
  Status(fill);
  Layer(fill);
  Net(fill);
  Polygon(fill.Polygon);
  Longs(fill.X1, fill.Y1, fill.X2, fill.Y2);
}

// Layer isn't called, as a via has a drill pair instead; the layer in force stays for the records
// after it.
void BinaryBoardWriter::Write(const Via& via) {
  Unlocked(via);
  Attribute(ViaDiameterAttribute, via.Diameter);
  Attribute(ViaHoleAttribute, via.HoleSize);
  Attribute(ViaUserPlacedAttribute, via.UserPlaced);
  Attribute(DrillPairAttribute, via.DrillPair);
  Status(via);
  Net(via);
  Longs(via.X, via.Y, via.SolderMaskExpansion, via.PlaneClearance);
  Connection(via);
}

void BinaryBoardWriter::Write(const Pad& pad) {
  // Leaves before an attribute changes, so a pad without a number puts nothing at all in the
  // stream.
  if (!pad.Number) return;
  Unlocked(pad);
  Attribute(TopSizeXAttribute, pad.TopSizeX);
  Attribute(TopSizeYAttribute, pad.TopSizeY);
  Attribute(MidSizeXAttribute, pad.MidSizeX);
  Attribute(MidSizeYAttribute, pad.MidSizeY);
  Attribute(BottomSizeXAttribute, pad.BottomSizeX);
  Attribute(BottomSizeYAttribute, pad.BottomSizeY);
  Attribute(PadHoleAttribute, pad.HoleSize);
  Layer(pad);
  Attribute(PlaneConnectionAttribute, pad.PlaneConnection);
  // The place is an attribute here, unlike in other records: a row of pads with the same Y writes
  // Y once and then X alone.
  Attribute(PadXAttribute, pad.X);
  Attribute(PadYAttribute, pad.Y);
  Status(pad);
  Net(pad);
  Attribute(ProxyNodeLowAttribute, Words.Reference(ProxyNodeNumber(&pad)));
  // Starts at 0 and is set to 0 here, so no tag for it reaches the file.
  Attribute(ProxyNodeHighAttribute, 0);
  WordsOf(pad.TopShape, pad.MidShape, pad.BottomShape);
  Words.Real(pad.Rotation);
  Longs(pad.SolderMaskExpansion, pad.PasteMaskExpansion, pad.ReliefConductorWidth, pad.ReliefAirGap,
        pad.PlaneClearance);
  Words.Word(pad.ReliefEntries);
  Words.Text(pad.Name);
}

void BinaryBoardWriter::Write(const TextString& string) {
  Unlocked(string);
  Status(string);
  Layer(string);
  Attribute(StringHeightAttribute, string.Height);
  Attribute(StringLineWidthAttribute, string.LineWidth);
  Attribute(StringMirroredAttribute, string.Mirrored);
  Attribute(StringFontAttribute, string.Font);
  Longs(string.X, string.Y);
  Words.Real(string.Rotation);
  Longs(string.BoxX1, string.BoxY1, string.BoxX2, string.BoxY2);
  Words.Text(string.Text);
}

void BinaryBoardWriter::Write(const kdx::Polygon& polygon) {
  Layer(polygon);
  Net(polygon);
  WordsOf(polygon.RemoveDeadCopper, polygon.HorizontalHatch, polygon.VerticalHatch, polygon.SurroundWithOctagons,
          polygon.HatchAsFills, polygon.PourOverSameNet);
  Longs(polygon.Grid, polygon.TrackWidth);
  // An index, not a count: 4 means five vertices. The flags after the coordinates tell a reader
  // how many arcs follow and at which corners.
  Words.Word(polygon.LastVertex);
  for (int i = 0; i <= polygon.LastVertex; ++i) Longs(polygon.Vertices[i].X, polygon.Vertices[i].Y);
  for (int i = 0; i <= polygon.LastVertex; ++i) Words.Word(polygon.CornerArcs[i] != nullptr);
  for (int i = 0; i <= polygon.LastVertex; ++i)
    if (polygon.CornerArcs[i]) Write(*polygon.CornerArcs[i]);
}

template <typename Walk>
void BinaryBoardWriter::WriteTracks(const char* const (&labels)[5], Walk walk) {
  // The walk yields tracks in list order while the file wants them by direction, hence the groups.
  // Within a group the list order stays.
  std::array<std::vector<const Track*>, 5> tracks;
  walk([&](Track* track) {
    if (track->X1 != track->X2 || track->Y1 != track->Y2)
      tracks[static_cast<size_t>(DirectionOf(*track))].push_back(track);
  });
  for (size_t i = 0; i < tracks.size(); ++i) {
    Words.Text(labels[i]);
    for (const Track* track : tracks[i]) {
      StepProgress();
      if (IsOver()) return;
      Write(*track, static_cast<Direction>(i));
    }
  }
}

void BinaryBoardWriter::Write(const Component& component) {
  Words.Text("M");
  Words.Text(component.Pattern);
  Words.Word(StatusCode(component));
  Longs(component.X, component.Y, component.BoxX1, component.BoxY1, component.BoxX2, component.BoxY2);
  // Older programs read the lock from the third word.
  WordsOf(component.ShowDesignator, component.ShowComment, !component.Unlocked, component.Unlocked,
          component.PrimitivesLocked);
  Words.Real(component.Rotation);
  // Two strings are written in each case, with a substitute for a null one, so that a reader can
  // rely on the position.
  for (const TextString* text : {component.Designator, component.Comment})
    Write(text ? *text : EmptyTextOf(&component));
  Words.Text("a");
  ForEachArcInList(Each<Arc>(), component.Arcs);
  Words.Text("f");
  ForEachFillInList(Each<Fill>(), component.Fills);
  Words.Text("p");
  ForEachPadInList(Each<Pad>(), component.Pads);
  Words.Text("x");
  ForEachStringInList(Each<TextString>(), component.Strings);
  WriteTracks({"th", "tv", "t+", "t-", "tn"}, [&](auto take) { ForEachTrackInList(take, component.Tracks); });
  Words.Text("v");
  ForEachViaInList(Each<Via>(), component.Vias);
  Words.Text("E");
}

void BinaryBoardWriter::Write(const kdx::Net& net) {
  Words.Text("N");
  Words.Text(net.Name);
  Longs(net.TrackWidth, net.ViaSize);
  WordsOf(net.Topology, net.Priority);
  // Brackets enclose lists whose length isn't written: the closing one is what ends them.
  Words.Text("(");
  for (const NetNode* node = net.Nodes; node; node = NextNode(node)) {
    StepProgress();
    WordsOf(Words.Reference(NodeComponentNumber(node)), Words.Reference(NodePadNumber(node)));
  }
  Words.Text(")");
  Words.Text("{");
  for (const kdx::Connection* connection = net.Connections; connection; connection = NextConnection(connection)) {
    StepProgress();
    // A connection without a number still takes its step of progress but is left out, as is a pad
    // without one.
    if (connection->Number)
      WordsOf(Words.Reference(LinkNumber(connection->NodeA)), Words.Reference(LinkNumber(connection->NodeB)),
              connection->Flags, connection->RoutedBy);
  }
  Words.Text("}");
  WordsOf(Words.Reference(LinkNumber(GetNetStartNode(&net))), Words.Reference(LinkNumber(GetNetEndNode(&net))),
          net.Class, net.PlaneLayer);
  Words.Long(net.Colour);
  Words.Word(net.PlaneStyle);
}

// Needs an open board: CurrentBoard must not be null.
void BinaryBoardWriter::WriteBoardRecord() {
  const Board& board = *CurrentBoard;
  Words.Text("D");
  Longs(board.OriginX, board.OriginY, board.LocationX, board.LocationY);
  WordsOf(board.ScrollBarsShown, board.SnapGridImperial, board.DisplayImperial, board.VisibleGrid2Imperial,
          board.VisibleGrid1Imperial);
  for (double grid : {board.VisibleGrid2, board.VisibleGrid1, board.ComponentGrid, board.SnapGrid}) Words.Real(grid);
  Words.Word(board.CurrentLayer);
  Words.Real(board.ZoomScale);
  for (int layer = 1; layer <= displayLayerCount; ++layer) Words.Word(board.LayerVisible[layer]);
  Words.Word(board.EcoLogging);
  Words.Text(board.EcoFileName);
}

// The sequence of counts and sections is the format itself. After a stop the walks add no records,
// but the board record and the settings are still written, so it is for the caller to discard the
// result.
void BinaryBoardWriter::WriteBoard(const RecordCounts& counts) {
  Words.Text("PCB FILE 9 VERSION 2.70");
  Longs(counts.Connections, counts.Tracks, counts.Nodes, counts.Nets, counts.Arcs, counts.Vias, counts.Components,
        counts.Fills, counts.Pads, counts.Strings);
  ForEachComponent(Each<Component>());
  Words.Text("G");
  ForEachPolygon(Each<kdx::Polygon>());
  Words.Text("X");
  ForEachString(Each<TextString>());
  WriteTracks({"TH", "TV", "T+", "T-", "TN"}, [](auto take) { ForEachTrack(take); });
  Words.Text("F");
  ForEachFill(Each<Fill>());
  Words.Text("A");
  ForEachArc(Each<Arc>());
  Words.Text("V");
  ForEachVia(Each<Via>());
  Words.Text("P");
  ForEachPad(Each<Pad>());
  ForEachNet(Each<kdx::Net>());
  WriteBoardRecord();
  Words.Text("O");
  SettingsLines settings(Words);
  WalkSettings(settings, GetSettingsBlocks());
  Words.Text("Z");
}

bool Encode(const RecordCounts& counts, std::string& bytes) {
  // Comes first, as the writer looks up the numbers of nets, polygons, nodes and connections.
  NumberRecordsForWriting();
  BinaryBoardWriter writer;
  writer.WriteBoard(counts);
  // Finish goes before IsReadable, so that the answer covers the finished stream. The bytes are
  // handed over even when the answer is false.
  bytes = writer.Words.Finish();
  return writer.Words.IsReadable();
}

}  // namespace

bool EncodeBinaryBoard(std::string& bytes) { return Encode(CountBoardRecords(), bytes); }

bool WriteBinaryBoardFile(const std::string& fileName, Replacement* replacement) {
  if (!CurrentBoard || OperationAborted) return false;
  const RecordCounts counts = CountBoardRecords();
  const ProgressPhase phase(SavingCaption(fileName, "Binary"), counts.Total());
  std::string bytes;
  const bool isReadable = Encode(counts, bytes);
  // A stop is tested first, because the bytes are incomplete then and the user needs no message
  // about integrity.
  if (OperationAborted) return false;
  if (!isReadable) {
    ShowIntegrityBinaryMessage();
    return false;
  }
  // The file is touched for the first time here, so a stop or a board that doesn't fit leaves an
  // earlier file as it was.
  if (WriteWholeFile(fileName, bytes, replacement)) return true;
  CheckIoError();
  return false;
}

}  // namespace kdx
