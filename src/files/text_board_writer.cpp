// text_board_writer.cpp: writes the text board file.
#include <algorithm>
#include <cmath>
#include <optional>

#include "boarddb/flags.h"
#include "boarddb/kept_marks.h"
#include "boarddb/lists.h"
#include "boarddb/net.h"
#include "boarddb/pad.h"
#include "boarddb/walks.h"
#include "common/messages.h"
#include "common/progress.h"
#include "files/format_losses.h"
#include "files/record_numbers.h"
#include "files/text_board.h"
#include "files/text_fields.h"
#include "files/text_settings.h"

namespace kdx {
namespace {

// PrimitivesOnly has the heading and the fields of 2.70 but writes only selected records, with 0
// for their links and without polygons, nets and settings.
enum class Form { Version270, Version110, PrimitivesOnly };

// Writes a board in the order that the reader expects. What a value line holds and where it ends
// must match TextBoardReader, which finds fields by their position only. Links are written as
// numbers, so the records must have been numbered before WriteBoard runs.
class TextBoardWriter {
 public:
  TextBoardWriter(TextFile& file, Form form)
      : file_(file), fields_(file), form_(form), unitsPerStep_(form == Form::Version110 ? 10'000 : 10) {}

  void WriteBoard(const RecordCounts& counts);

 private:
  // Lengths in file units, cut towards zero.
  int Cut(Length length) const { return length / unitsPerStep_; }
  // Without links the records were not numbered, so the numbers they hold must not reach the file;
  // 0 is written instead.
  bool HasLinks() const { return form_ != Form::PrimitivesOnly; }
  int NetNumber(const PrimitiveHeader* p) const { return HasLinks() ? LinkNumber(p->Net) : 0; }
  int ConnectionNumber(const RoutedPrimitive* p) const { return HasLinks() ? CopperConnectionNumber(p) : 0; }
  int PolygonNumber(const Polygon* polygon) const { return HasLinks() ? LinkNumber(polygon) : 0; }
  static int Selected(const PrimitiveHeader* p) { return TestFlag(p, SelectedFlag); }
  static int Error(const PrimitiveHeader* p) { return ErrorMarkCode(p); }
  // Free primitives begin with F, those of a component with C.
  void Tag(const char* free, const char* member) { fields_.Line(inComponent_ ? member : free); }

  void Write(Arc* arc);
  void Write(Fill* fill);
  void Write(Track* track);
  void Write(Via* via);
  void Write(TextString* string);
  void Write(Pad* pad);
  void Write(Component* component);
  void Write(Polygon* polygon);
  void Write(Net* net);
  void WriteText(const TextString* string, const Component* component);
  void WriteDefaults();

  // Every record costs a step of progress and ends the work when it was stopped.
  template <typename T>
  auto Step() {
    // The selection is asked only outside components: a selected component is written with all its
    // primitives, selected or not. inComponent_ is looked at when a record comes, not when Step is
    // called.
    return [this](T* record) {
      if (OperationAborted || (form_ == Form::PrimitivesOnly && !inComponent_ && !Selected(record))) return;
      StepProgress();
      Write(record);
    };
  }

  TextFile& file_;
  FieldWriter fields_;
  const Form form_;
  const int unitsPerStep_;
  // Decides between the tags with C and those with F, and whether the selection counts. It must be
  // true from the first text of a component to its last primitive and false elsewhere.
  bool inComponent_ = false;
};

// With three decimals the ends of a very short arc can become one angle, which means a full circle.
double WrittenEndAngle(const Arc* arc) {
  // Taken modulo 360,000, so that 359.9996 and 0 count as the same angle, as they do once rounded.
  const auto thousandths = [](Real angle) { return std::lround(angle * 1000) % 360'000; };
  const bool isShort =
      std::fmod(arc->EndAngle - arc->StartAngle + 360, 360) < 1 && arc->EndAngle != arc->StartAngle + 360;
  // Start 10.0001 and end 10.0004 would both be written as 10.000; the end is moved to 10.0011 and
  // written as 10.001. A true circle, whose end is its start plus 360, is not short and stays as
  // it is.
  return isShort && thousandths(arc->StartAngle) == thousandths(arc->EndAngle) ? arc->StartAngle + 0.001
                                                                               : arc->EndAngle;
}

void TextBoardWriter::Write(Arc* arc) {
  Tag("FA", "CA");
  const int radius = std::max(Cut(arc->Radius), 1);  // one without would be read as damaged
  fields_.Line(Selected(arc), Error(arc), Cut(arc->X), Cut(arc->Y), radius, FixedReal{arc->StartAngle},
               FixedReal{WrittenEndAngle(arc)}, Cut(arc->Width), arc->Layer, NetNumber(arc), ConnectionNumber(arc));
  // A 1.10 file must not have this second line: its reader skips only one line end per arc and
  // would take these numbers for the beginning of a record.
  if (form_ != Form::Version110) fields_.Line(PolygonNumber(arc->Polygon), arc->Unlocked);
}

// A fill has a net but no connection, unlike the other copper.
void TextBoardWriter::Write(Fill* fill) {
  Tag("FF", "CF");
  fields_.Line(Selected(fill), Error(fill), Cut(fill->X1), Cut(fill->Y1), Cut(fill->X2), Cut(fill->Y2), fill->Layer,
               NetNumber(fill));
  if (form_ != Form::Version110) fields_.Line(PolygonNumber(fill->Polygon), fill->Unlocked);
}

void TextBoardWriter::Write(Track* track) {
  // A track without length is left out altogether.
  if (track->X1 == track->X2 && track->Y1 == track->Y2) return;
  Tag("FT", "CT");
  const int x1 = Cut(track->X1), y1 = Cut(track->Y1), y2 = Cut(track->Y2);
  int x2 = Cut(track->X2);
  // In whole mils, a track from 120,000 to 125,000 units has 12 at both ends, so x2 becomes 11. At
  // 0 it becomes 1.
  if (x1 == x2 && y1 == y2) x2 += x1 == 0 ? 1 : -1;  // one without length would not be read
  fields_.Line(Selected(track), Error(track), x1, y1, x2, y2, Cut(track->Width), track->Layer, track->UserPlaced,
               NetNumber(track), ConnectionNumber(track));
  if (form_ != Form::Version110) fields_.Line(PolygonNumber(track->Polygon), track->Teardrop, track->Unlocked);
}

// One line serves the three forms. A reader of 1.10 takes the first ten values and skips the rest
// of the line, so the last three do no harm there.
void TextBoardWriter::Write(Via* via) {
  Tag("FV", "CV");
  fields_.Line(Selected(via), Error(via), Cut(via->X), Cut(via->Y), Cut(via->Diameter), Cut(via->HoleSize),
               via->UserPlaced, via->DrillPair, NetNumber(via), ConnectionNumber(via), Cut(via->SolderMaskExpansion),
               Cut(via->PlaneClearance), via->Unlocked);
}

// Here too the values that 1.10 does not know stand at the end of the same line, where its reader
// skips them. The text follows on a line of its own.
void TextBoardWriter::Write(TextString* string) {
  Tag("FS", "CS");
  fields_.Line(Selected(string), Error(string), Cut(string->X), Cut(string->Y), Cut(string->Height),
               FixedReal{string->Rotation}, string->Mirrored, string->Font, string->Layer, Cut(string->BoxX1),
               Cut(string->BoxY1), Cut(string->BoxX2), Cut(string->BoxY2), Cut(string->LineWidth), string->Unlocked);
  fields_.Text(string->Text);
}

void TextBoardWriter::Write(Pad* pad) {
  // When links are written, a pad without a number is left out, since nodes name their pads by
  // number.
  if (HasLinks() && !pad->Number) return;
  const int proxyNode = HasLinks() ? ProxyNodeNumber(pad) : 0;
  Tag("FP", "CP");
  // Version 1.10 has no rotation and only one size and shape for a pad, so it gets the size as the
  // pad lies on the board. The other forms write the size of each layer group and the rotation
  // beside it.
  if (const WorldPoint size = GetSizeAsItLies(pad); form_ == Form::Version110)
    fields_.Line(Selected(pad), Error(pad), Cut(pad->X), Cut(pad->Y), Cut(size.X), Cut(size.Y), GetPadShape(pad),
                 Cut(pad->HoleSize), pad->PlaneConnection, pad->Layer, NetNumber(pad), proxyNode);
  else
    fields_.Line(Selected(pad), Error(pad), Cut(pad->X), Cut(pad->Y), Cut(pad->TopSizeX), Cut(pad->TopSizeY),
                 pad->TopShape, Cut(pad->MidSizeX), Cut(pad->MidSizeY), pad->MidShape, Cut(pad->BottomSizeX),
                 Cut(pad->BottomSizeY), pad->BottomShape, Cut(pad->HoleSize), pad->PlaneConnection, pad->Layer,
                 NetNumber(pad), proxyNode, FixedReal{pad->Rotation}, Cut(pad->SolderMaskExpansion),
                 Cut(pad->PasteMaskExpansion), Cut(pad->ReliefConductorWidth), Cut(pad->ReliefAirGap),
                 Cut(pad->PlaneClearance), pad->ReliefEntries, pad->Unlocked);
  fields_.Text(pad->Name);
}

// The reader expects two texts after the values of a component and tells them apart by their
// order. A missing one is therefore written as an empty text, or the next primitive would be read
// in its place.
void TextBoardWriter::WriteText(const TextString* string, const Component* component) {
  TextString text = string ? *string : EmptyTextOf(component);
  Write(&text);
}

void TextBoardWriter::Write(Component* component) {
  fields_.Line("COMP");
  fields_.Text(component->Pattern);
  // The lock is written twice: turned round in the seventh field, where versions before 2.70 read
  // it, and as the unlocked flag near the end, which 2.70 goes by. The rotation has six decimals
  // here, not three.
  fields_.Line(Selected(component), Error(component), Cut(component->X), Cut(component->Y), component->ShowDesignator,
               component->ShowComment, !component->Unlocked, Cut(component->BoxX1), Cut(component->BoxY1),
               Cut(component->BoxX2), Cut(component->BoxY2), FixedReal{component->Rotation, 6}, component->Unlocked,
               component->PrimitivesLocked);
  // Set before the two texts, because they too carry the tag CS.
  inComponent_ = true;
  WriteText(component->Designator, component);
  WriteText(component->Comment, component);
  ForEachComponentPrimitive(component, Step<Arc>(), Step<Fill>(), Step<Pad>(), Step<TextString>(), Step<Track>(),
                            Step<Via>());
  // Reset before the next record, or free primitives would get the tags of members and be written
  // without being selected.
  inComponent_ = false;
  fields_.Line("ENDCOMP");
}

void TextBoardWriter::Write(Polygon* polygon) {
  fields_.Line("PG");
  fields_.Line(polygon->Layer);
  fields_.Line("", NetNumber(polygon));
  fields_.Line(polygon->RemoveDeadCopper, polygon->HorizontalHatch, polygon->VerticalHatch,
               polygon->SurroundWithOctagons, polygon->HatchAsFills, polygon->PourOverSameNet);
  fields_.Line(Cut(polygon->Grid), Cut(polygon->TrackWidth));
  // The index of the last vertex, so the loops below run up to and including it.
  fields_.Line(polygon->LastVertex);
  for (int i = 0; i <= polygon->LastVertex; ++i) fields_.Line(Cut(polygon->Vertices[i].X), Cut(polygon->Vertices[i].Y));
  // One flag for each corner, in a single line, tells the reader which corners have an arc. The
  // arcs that follow must come in the same order, as they do not say to which corner they belong.
  for (int i = 0; i <= polygon->LastVertex; ++i) fields_.Led(polygon->CornerArcs[i] != nullptr);
  fields_.EndLine();
  for (int i = 0; i <= polygon->LastVertex; ++i)
    if (polygon->CornerArcs[i]) Write(polygon->CornerArcs[i]);
}

// In 1.10 the net ends with the closing brace. The other lines must be missing there, because its
// reader goes on to the next tag at once.
void TextBoardWriter::Write(Net* net) {
  fields_.Line("NETDEF");
  fields_.Text(net->Name);
  fields_.Line(Cut(net->TrackWidth), Cut(net->ViaSize), net->Topology, net->Priority);
  fields_.Line("(");
  // After a stop the loop ends early and the list stays short; Write then discards the file.
  for (NetNode* node = net->Nodes; node && !OperationAborted; AdvanceNode(node)) {
    StepProgress();
    fields_.Line("", NodeComponentNumber(node), NodePadNumber(node), "");
  }
  fields_.Line(")");
  fields_.Line("{");
  for (Connection* connection = net->Connections; connection && !OperationAborted; AdvanceConnection(connection)) {
    StepProgress();
    // A connection without a number still costs its step but is not written.
    if (!connection->Number) continue;
    fields_.Line("", LinkNumber(connection->NodeA), LinkNumber(connection->NodeB), connection->Flags,
                 connection->OrderKey, connection->RoutedBy);
  }
  fields_.Line("}");
  if (form_ == Form::Version110) return;
  fields_.Line(LinkNumber(GetNetStartNode(net)), LinkNumber(GetNetEndNode(net)), net->Class);
  fields_.Line(net->PlaneLayer, net->Colour, net->PlaneStyle);
}

// Origin, location and grids are written in database units and not cut into file steps, and
// ReadDefaults multiplies them by 1 accordingly.
void TextBoardWriter::WriteDefaults() {
  const Board& board = *CurrentBoard;
  fields_.Line("DEFAULTS");
  fields_.Line(board.OriginX, board.OriginY);
  fields_.Line(board.LocationX, board.LocationY);
  fields_.Line(board.ScrollBarsShown);
  fields_.Line(board.SnapGridImperial, board.VisibleGrid2Imperial, board.VisibleGrid1Imperial);
  fields_.Line(FloatingReal{board.VisibleGrid2}, FloatingReal{board.VisibleGrid1}, FloatingReal{board.ComponentGrid},
               FloatingReal{board.SnapGrid});
  fields_.Line(board.CurrentLayer, FixedReal{board.ZoomScale, 6});
  // The last layer is left to the line below, which may also have to carry the display unit.
  for (int layer = 1; layer < displayLayerCount; ++layer) fields_.Line(board.LayerVisible[layer]);
  const bool lastLayer = board.LayerVisible[displayLayerCount];
  // The unit is that of the snap grid unless it stands here, where older programs pass over it.
  if (board.DisplayImperial == board.SnapGridImperial)
    fields_.Line(lastLayer);
  else
    fields_.Line(lastLayer, board.DisplayImperial);
  // The flag, one blank and the name share a line. The name comes last because it may contain
  // blanks.
  fields_.Text((board.EcoLogging ? "1 " : "0 ") + board.EcoFileName);
}

// Components come before the free primitives, and nets after both. ENDPCB must be the last line,
// because the reader takes a file without it as cut off.
void TextBoardWriter::WriteBoard(const RecordCounts& counts) {
  fields_.Line(form_ == Form::Version110 ? "PCB FILE 6 VERSION 1.10" : "PCB FILE 6 VERSION 2.70");
  // Ten counts in one line, which the reader adds up to measure its progress. They are passed in
  // unchanged even if only the selection is written, so they can then be larger than what follows.
  fields_.Line(counts.Connections, counts.Tracks, counts.Nodes, counts.Nets, counts.Arcs, counts.Vias,
               counts.Components, counts.Fills, counts.Pads, counts.Strings);
  ForEachComponent(Step<Component>());
  if (form_ == Form::Version270) ForEachPolygon(Step<Polygon>());
  ForEachString(Step<TextString>());
  ForEachTrack(Step<Track>());
  ForEachFill(Step<Fill>());
  ForEachArc(Step<Arc>());
  ForEachVia(Step<Via>());
  ForEachPad(Step<Pad>());
  if (HasLinks())
    ForEachNet(UntilAborted([this](Net* net) {
      StepProgress();
      Write(net);
    }));
  if (form_ == Form::Version270) {
    WriteDefaults();
    WriteTextOptions(file_);
  }
  fields_.Line("ENDPCB");
}

// Counts and numbers the records first, then writes. Success needs both an unbroken run and a
// Close that succeeds; otherwise the new file is discarded and false is returned. A stop by the
// user takes the same way.
bool Write(const std::string& fileName, Form form, Replacement* replacement = nullptr, bool showProgress = true) {
  if (!CurrentBoard || OperationAborted) return false;
  const RecordCounts counts = CountBoardRecords();
  std::optional<ProgressPhase> phase;
  // Kept in an optional so that it lasts to the end of the function when progress is shown and is
  // not begun at all otherwise.
  if (showProgress) phase.emplace(SavingCaption(fileName, "Text"), counts.Total());
  // Must come before WriteBoard, which writes these numbers as links. The form without links does
  // not need them.
  if (form != Form::PrimitivesOnly) NumberRecordsForWriting();
  TextFile file;
  if (file.Create(fileName, replacement)) {
    TextBoardWriter(file, form).WriteBoard(counts);
    if (!OperationAborted && file.Close()) return true;
    file.Discard();
  }
  CheckIoError();
  return false;
}

}  // namespace

bool WriteTextBoardFile(const std::string& fileName, Replacement* replacement, bool showProgress) {
  return Write(fileName, Form::Version270, replacement, showProgress);
}
// Lengths are cut to whole mils, so 25,400 units become 2 mils, and polygons and settings are not
// written.
bool WriteTextBoardFile110(const std::string& fileName, Replacement* replacement) {
  return Write(fileName, Form::Version110, replacement);
}
bool WriteTextBoardPrimitivesOnly(const std::string& fileName) { return Write(fileName, Form::PrimitivesOnly); }

}  // namespace kdx
