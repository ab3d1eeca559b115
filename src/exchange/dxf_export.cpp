// dxf_export.cpp: the primitives of the board as entities of a drawing. Lengths are inches.
#include "exchange/dxf_export.h"

#include <algorithm>
#include <array>
#include <charconv>
#include <cmath>
#include <cstdio>

#include "boarddb/board.h"
#include "boarddb/component.h"
#include "boarddb/pad.h"
#include "boarddb/statistics.h"
#include "boarddb/walks.h"
#include "common/messages.h"
#include "common/options.h"
#include "common/progress.h"
#include "common/strings.h"
#include "common/texts.h"
#include "geometry/angles.h"
#include "platform/text_file.h"

namespace kdx {

namespace {

// The layer number is the index, and layers count from 1, so place 0 stays empty: 1 gives "TL", 16
// gives "BL" and 34 gives "ML". The order must follow the layer numbers. WriteTables states the
// count of 34 as text, so a change here needs one there too.
constexpr std::array<const char*, layerCount + 1> layerNames = {
    "",   "TL", "1",  "2",  "3",  "4",  "5",  "6",  "7",  "8",  "9",  "10", "11", "12", "13", "14", "BL", "TO",
    "BO", "TP", "BP", "TS", "BS", "P1", "P2", "P3", "P4", "DG", "KO", "M1", "M2", "M3", "M4", "DD", "ML"};

// A number outside the layers of the board gets the name of the last mechanical layer, which keeps
// the index within the table.
const char* NameOf(int layer) { return layerNames[IsBoardLayer(layer) ? layer : int(LastMechanicalLayer)]; }

// A type of its own, so that Put writes six decimals. A bare double matches no Put and does not
// compile.
struct Real6 {
  double value;
};

// Readers know two bytes for a character of the code page. Umlauts and "µ" would take four.
std::string WithEscapes(std::string_view text) {
  std::string escaped;
  while (!text.empty()) {
    // The text is UTF-8: a character is its first byte and the bytes of the form 10xxxxxx behind
    // it.
    std::size_t length = 1;
    while (length < text.size() && (text[length] & 0xC0) == 0x80) ++length;
    const std::string_view character = text.substr(0, length);
    text.remove_prefix(length);
    // The escape has room for four hexadecimal digits, so characters of four bytes, whose codes
    // lie above FFFF, go out unchanged.
    if (TextLength(character) <= 2 || length > 3) {
      escaped += character;
      continue;
    }
    // The mask drops the length bits of the first byte, and each further byte adds six bits. "µ"
    // is C2 B5: 2 shifted by six, with 35 added, makes B5 and so "\U+00B5".
    int code = character[0] & (0x7F >> length);
    for (const char next : character.substr(1)) code = code << 6 | (next & 0x3F);
    char digits[12];
    std::snprintf(digits, sizeof digits, "\\U+%04X", code);
    escaped += digits;
  }
  return escaped;
}

// Turns primitives into pairs of group codes and values. The Export methods choose a form, by the
// display options where the kind has one; the WriteDxf methods below them take board units and put
// the pairs into a buffer, which Write empties into the file after each primitive. A value that is
// added later belongs to the entity begun last, so the order of calls matters.
class DxfWriter {
 public:
  explicit DxfWriter(TextFile& file) : file_(file) {}

  // The tables come first, because the entities name their layers and styles.
  void Write() {
    WriteTables();
    Lines("  0", "SECTION", "  2", "ENTITIES");
    // Wraps an exporter for the walks over the board, with a step of progress before it and a
    // flush behind it. The method pointer settles the kind, so one wrapper serves them all.
    const auto each = [this](auto write) {
      return UntilAborted([this, write](auto* primitive) {
        StepProgress();
        (this->*write)(primitive);
        Flush();
      });
    };
    const auto vias = each(&DxfWriter::ExportDxfVia);
    const auto pads = each(&DxfWriter::ExportDxfPad);
    const auto fills = each(&DxfWriter::ExportDxfFill);
    const auto arcs = each(&DxfWriter::ExportDxfArc);
    const auto tracks = each(&DxfWriter::ExportDxfTrack);
    const auto strings = each(&DxfWriter::ExportDxfString);
    ForEachVia(vias);
    ForEachPad(pads);
    ForEachFill(fills);
    ForEachArc(arcs);
    ForEachTrack(tracks);
    ForEachString(strings);
    ForEachComponent([&](Component* component) {
      // Designator and comment go out only if the component has them and shows them.
      if (component->ShowDesignator && component->Designator) strings(component->Designator);
      if (component->ShowComment && component->Comment) strings(component->Comment);
      ForEachComponentPrimitive(component, arcs, fills, pads, strings, tracks, vias);
    });
    // This is written after an abort as well; WriteDxfFile then discards the file.
    Lines("  0", "ENDSEC", "  0", "EOF");
    Flush();
  }

 private:
  // --- Lines of the file

  void Put(const char* text) { buffer_ += text; }
  void Put(const std::string& text) { buffer_ += text; }
  void Put(Real6 real) {
    char digits[40];
    // What would round to zero becomes a plain 0. Otherwise -0.0000004 would come out as
    // "-0.000000".
    const double value = std::abs(real.value) < 0.0000005 ? 0 : real.value;
    buffer_.append(digits, std::to_chars(digits, digits + sizeof digits, value, std::chars_format::fixed, 6).ptr);
  }
  // Each value becomes a line. Codes and values alternate, so a call needs an even number of them;
  // one too few would shift all pairs behind it.
  template <class... Values>
  void Lines(const Values&... values) {
    ((Put(values), buffer_ += "\r\n"), ...);
  }
  void Flush() {
    if (buffer_.empty()) return;
    file_.Write(buffer_);
    buffer_.clear();
  }
  // An inch has 10,000,000 units, so the sixth decimal stands for ten units. With the origin at
  // 10,000,000, an X of 25,000,000 is written as 1.500000.
  static Real6 Inches(double units) { return {units / 1e7}; }
  // Places count from the origin of the board.
  static Real6 X(double units) { return Inches(units - GetOriginX()); }
  static Real6 Y(double units) { return Inches(units - GetOriginY()); }

  void WriteTables() {
    Lines("  0", "SECTION", "  2", "HEADER", "  9", "$ACADVER", "  1", "AC1009", "  9", "$DWGCODEPAGE", "  3",
          "ANSI_936", "  0", "ENDSEC");
    Lines("  0", "SECTION", "  2", "TABLES", "  0", "TABLE", "  2", "LAYER", " 70", "     34");
    // The colour number of a layer is its layer number.
    for (int layer = 1; layer <= layerCount; ++layer)
      Lines("  0", "LAYER", "  2", layerNames[layer], " 70", "     0", " 62", "     " + std::to_string(layer), "  6",
            "CONTINUOUS");
    Lines("  0", "ENDTAB", "  0", "TABLE", "  2", "STYLE", " 70", "     2");
    // ExportDxfString refers to the style "M" for mirrored strings.
    for (bool mirrored : {false, true})
      Lines("  0", "STYLE", "  2", mirrored ? "M" : "STANDARD", " 70", mirrored ? "    64" : "     0", " 40", "0.0",
            " 41", "1.0", " 50", "0.0", " 71", mirrored ? "     2" : "     0", " 42", "0.2", "  3", "TXT");
    Lines("  0", "ENDTAB", "  0", "ENDSEC");
  }

  // --- Entities

  void WriteDxfLine(const char* layer, double x1, double y1, double x2, double y2) {
    Lines("  0", "LINE", "  8", layer, " 10", X(x1), " 20", Y(y1), " 11", X(x2), " 21", Y(y2));
  }
  // Group 39 extends the line just written, so nothing may come between the two. ReadDxfFile takes
  // it as the width.
  void WriteDxfThickLine(const char* layer, double x1, double y1, double x2, double y2, double width) {
    WriteDxfLine(layer, x1, y1, x2, y2);
    Lines(" 39", Inches(width));
  }
  // Angles are degrees, counter-clockwise from start to end.
  void WriteDxfArc(const char* layer, double x, double y, double radius, double start, double end) {
    Lines("  0", "ARC", "  8", layer, " 10", X(x), " 20", Y(y), " 40", Inches(radius), " 50", Real6{start}, " 51",
          Real6{end});
  }
  void WriteDxfCircle(const char* layer, double x, double y, double radius) {
    Lines("  0   ", "CIRCLE", "  8   ", layer, " 10", X(x), " 20", Y(y), " 40", Inches(radius));
  }
  // Corners go in a zigzag, not around: the third lies next to the first and the fourth next to
  // the second. Given around, a rectangle would become a bow tie.
  void WriteDxfSolid(const char* layer, const std::array<double, 8>& xy) {
    Lines("  0", "SOLID", "  8", layer, " 10", X(xy[0]), " 20", Y(xy[1]), " 11", X(xy[2]), " 21", Y(xy[3]), " 12",
          X(xy[4]), " 22", Y(xy[5]), " 13", X(xy[6]), " 23", Y(xy[7]));
  }
  void WriteDxfRectSolid(const char* layer, double x1, double y1, double x2, double y2) {
    WriteDxfSolid(layer, {x1, y2, x1, y1, x2, y2, x2, y1});
  }
  // The caller adds the vertices and must close with SEQEND.
  void BeginPolyline(const char* layer, double width) {
    Lines("  0", "POLYLINE", "  8", layer, " 66", "     1", " 40", Inches(width), " 41", Inches(width));
  }
  void Vertex(const char* layer, double x, double y) { Lines("  0", "VERTEX", "  8", layer, " 10", X(x), " 20", Y(y)); }
  void WriteDxfWideArc(const char* layer, const Arc* arc, double start, double end) {
    // Drops empty parts, such as the second one of an arc that ends at 0.
    if (end <= start) return;
    const auto at = [&](double angle) {
      const double radians = angle * M_PI / 180;
      return std::pair(arc->X + arc->Radius * std::cos(radians), arc->Y + arc->Radius * std::sin(radians));
    };
    BeginPolyline(layer, arc->Width);
    Vertex(layer, at(start).first, at(start).second);
    // The bulge is the tangent of a quarter of the sweep, about 0.414 for 90 degrees and about 1
    // for 180. It belongs to the vertex before it, where the segment begins.
    Lines(" 42", Real6{std::tan((end - start) * 0.017451666666666667 / 4)});
    Vertex(layer, at(end).first, at(end).second);
    Lines("  0", "SEQEND", "  8", layer);
  }
  // Two half circles, from left to right and back. The radius runs to the middle of the stroke, so
  // the ring covers half the width to either side.
  void WriteDxfDonut(const char* layer, double x, double y, double radius, double width) {
    BeginPolyline(layer, width);
    Vertex(layer, x - radius, y);
    Lines(" 42", "1.0");
    Vertex(layer, x + radius, y);
    Lines(" 42", "1.0");
    Vertex(layer, x - radius, y);
    Lines("  0", "SEQEND", "  8", layer);
  }

  // --- Primitives

  void ExportDxfTrack(Track* track) {
    const char* layer = NameOf(track->Layer);
    if (Options->DisplayModeTracks == DisplayFinal)
      WriteDxfThickLine(layer, track->X1, track->Y1, track->X2, track->Y2, track->Width);
    else
      WriteDxfLine(layer, track->X1, track->Y1, track->X2, track->Y2);
  }

  void ExportDxfArc(Arc* arc) {
    const char* layer = NameOf(arc->Layer);
    const double start = arc->StartAngle, end = arc->EndAngle;
    // Equal angles mean a whole circle. This must be settled before the parts below, where they
    // would give an empty one.
    const bool full = start == end || end - start == 360;
    if (Options->DisplayModeArcs != DisplayFinal)
      return full ? WriteDxfCircle(layer, arc->X, arc->Y, arc->Radius)
                  : WriteDxfArc(layer, arc->X, arc->Y, arc->Radius, start, end);
    // Splits what exceeds half a circle: 10 to 270 becomes 10 to 190 and 190 to 270. A whole
    // circle in one piece would have both vertices in the same place.
    const auto part = [&](double from, double to) {
      if (to - from > 180) {
        WriteDxfWideArc(layer, arc, from, from + 180);
        from += 180;
      }
      WriteDxfWideArc(layer, arc, from, to);
    };
    if (full) return part(0, 360);
    if (start <= end) return part(start, end);
    // The arc passes 0 degrees: 300 to 90 becomes 300 to 360 and 0 to 90.
    part(start, 360);
    part(0, end);
  }

  void ExportDxfVia(Via* via) {
    // In final mode a stroke as wide as the via's radius runs at half that radius. It reaches from
    // the centre to the rim, which makes a full disc without a hole.
    const Length half = via->Diameter / 2;
    if (Options->DisplayModeVias == DisplayFinal)
      WriteDxfDonut("ML", via->X, via->Y, half / 2, half);
    else
      WriteDxfCircle("ML", via->X, via->Y, half);
  }

  void ExportDxfPad(Pad* pad) {
    // A pad of a single layer is written once, a multi-layer pad three times, with the shape and
    // size of each place.
    if (pad->Layer != MultiLayer)
      return PadShape(pad, NameOf(pad->Layer), GetPadShape(pad), GetPadSizeX(pad), GetPadSizeY(pad));
    PadShape(pad, "TL", pad->TopShape, pad->TopSizeX, pad->TopSizeY);
    PadShape(pad, "ML", pad->MidShape, pad->MidSizeX, pad->MidSizeY);
    PadShape(pad, "BL", pad->BottomShape, pad->BottomSizeX, pad->BottomSizeY);
  }
  // Sizes are halved here, as the shapes are built around the centre. Shapes other than these
  // three write nothing.
  void PadShape(const Pad* pad, const char* layer, int shape, Length sizeX, Length sizeY) {
    const double halfX = sizeX / 2, halfY = sizeY / 2;
    if (shape == RectangularShape)
      WritePadSolid(pad, layer, {{{-halfX, halfY}, {-halfX, -halfY}, {halfX, halfY}, {halfX, -halfY}}});
    if (shape == RoundShape) WriteDxfRoundPad(pad, layer, halfX, halfY);
    if (shape == OctagonalShape) WriteDxfOctagon(pad, layer, halfX, halfY);
  }

  // A place that is given from the centre of the pad, before its turn.
  static Point OnPad(const Pad* pad, Point p) {
    // Turns counter-clockwise, then moves to the pad: at 90 degrees, (10, 0) lands 10 above the
    // centre.
    const Real cosine = CosDegrees(pad->Rotation), sine = SinDegrees(pad->Rotation);
    return {pad->X + cosine * p.X - sine * p.Y, pad->Y + sine * p.X + cosine * p.Y};
  }
  void WritePadLine(const Pad* pad, const char* layer, Point start, Point end) {
    const Point from = OnPad(pad, start), to = OnPad(pad, end);
    WriteDxfLine(layer, from.X, from.Y, to.X, to.Y);
  }
  void WritePadSolid(const Pad* pad, const char* layer, const std::array<Point, 4>& corners) {
    std::array<double, 8> xy;
    for (std::size_t i = 0; i < 4; ++i) {
      const Point corner = OnPad(pad, corners[i]);
      xy[2 * i] = corner.X;
      xy[2 * i + 1] = corner.Y;
    }
    WriteDxfSolid(layer, xy);
  }

  void WriteDxfRoundPad(const Pad* pad, const char* layer, double halfX, double halfY) {
    const bool alongX = halfX > halfY;
    // The centres of the round ends lie dx or dy from the middle. A pad of 100 by 60 has radius 30
    // and dx 20, so its line is 40 long and 60 wide. For a circle both are 0 and the line has no
    // length.
    const double radius = std::min(halfX, halfY), dx = alongX ? halfX - halfY : 0, dy = alongX ? 0 : halfY - halfX;
    if (Options->DisplayModePads == DisplayFinal) {
      WritePadLine(pad, layer, {-dx, -dy}, {dx, dy});
      return Lines(" 39", Inches(2 * radius));
    }
    const auto halfCircle = [&](Point centre, double start) {
      const Point at = OnPad(pad, centre);
      // Rotation can carry the start past 360, so it is wrapped, and the end is taken half a turn
      // away on the side that stays within 360.
      start = std::fmod(start + pad->Rotation, 360);
      WriteDxfArc(layer, at.X, at.Y, radius, start, start > 180 ? start - 180 : start + 180);
    };
    // Along X, these are the left half from 90 and the right half from 270; otherwise the lower
    // one from 180 and the upper one from 0.
    halfCircle({-dx, -dy}, alongX ? 90 : 180);
    halfCircle({dx, dy}, alongX ? 270 : 0);
    // A circle has no straight sides.
    if (halfX == halfY) return;
    for (double side : {-radius, radius})
      alongX ? WritePadLine(pad, layer, {-dx, side}, {dx, side}) : WritePadLine(pad, layer, {side, -dy}, {side, dy});
  }

  void WriteDxfOctagon(const Pad* pad, const char* layer, double halfX, double halfY) {
    // The corners lose a quarter of the shorter side. A pad of 100 by 60 has cut 15, x 35 and y
    // 15.
    const double cut = std::min(halfX, halfY) / 2, x = halfX - cut, y = halfY - cut;
    if (Options->DisplayModePads != DisplayFinal) {
      const std::array<Point, 8> corners = {
          {{-halfX, -y}, {-x, -halfY}, {x, -halfY}, {halfX, -y}, {halfX, y}, {x, halfY}, {-x, halfY}, {-halfX, y}}};
      // These corners go around the pad; the remainder joins the last to the first.
      for (std::size_t i = 0; i < 8; ++i) WritePadLine(pad, layer, corners[i], corners[(i + 1) % 8]);
      return;
    }
    // A solid has four corners, so the octagon takes a band and two trapezoids. At 100 by 60 the
    // band is 100 by 30, and each trapezoid narrows from 100 to 70.
    if (halfX >= halfY) {
      WritePadSolid(pad, layer, {{{-halfX, y}, {-halfX, -y}, {halfX, y}, {halfX, -y}}});
      for (double side : {1.0, -1.0})
        WritePadSolid(pad, layer, {{{-halfX, side * y}, {halfX, side * y}, {-x, side * halfY}, {x, side * halfY}}});
    } else {
      // The same for a tall pad, with an upright band and the trapezoids left and right.
      WritePadSolid(pad, layer, {{{-x, halfY}, {-x, -halfY}, {x, halfY}, {x, -halfY}}});
      for (double side : {1.0, -1.0})
        WritePadSolid(pad, layer, {{{side * x, -halfY}, {side * x, halfY}, {side * halfX, -y}, {side * halfX, y}}});
    }
  }

  // Fills are solid whatever the display options say. Sorting makes the order of the stored
  // corners irrelevant.
  void ExportDxfFill(Fill* fill) {
    WriteDxfRectSolid(NameOf(fill->Layer), std::min(fill->X1, fill->X2), std::min(fill->Y1, fill->Y2),
                      std::max(fill->X1, fill->X2), std::max(fill->Y1, fill->Y2));
  }

  void ExportDxfString(TextString* string) {
    // Cut before escaping, since an escape takes seven bytes and a later cut could split one.
    std::string text(CutText(string->Text, 80));
    // A line break inside the text would upset the pairs of the file. Without the cast, bytes of
    // UTF-8 would be negative where char is signed, and become spaces.
    std::replace_if(
        text.begin(), text.end(), [](char c) { return static_cast<unsigned char>(c) < ' '; }, ' ');
    Lines("  0", "TEXT", "  8", NameOf(string->Layer), " 10", X(string->X), " 20", Y(string->Y), " 40",
          Inches(0.9 * string->Height), " 1", WithEscapes(text));
    // These pairs still belong to the text entity above. Without them a reader takes no rotation
    // and the standard style.
    if (string->Rotation != 0) Lines(" 50", FormatFixed(string->Rotation, 3));
    if (string->Mirrored) Lines(" 7", "M", " 71", "     2");
  }

  TextFile& file_;
  // Holds the pairs not yet in the file. Nothing flushes it on destruction, so Write must do so at
  // its end.
  std::string buffer_;
};

}  // namespace

bool WriteDxfFile(const std::string& fileName) {
  TextFile file;
  if (file.Create(fileName)) {
    // Must run before the progress phase, which takes its number of steps from these counts.
    CountBoardStatistics();
    const BoardStatistics& s = boardStatistics;
    // Each primitive is one step. The two for each component leave room for its designator and
    // comment; hidden ones use none.
    const ProgressPhase phase(LoadResourceText(143) + " " + fileName,
                              s.Arcs + s.Fills + s.Pads + s.Strings + s.Tracks + s.Vias + 2 * s.Components);
    DxfWriter(file).Write();
  }
  // Asked before closing, so that a drawing cut short does not count as written.
  if (OperationAborted) {
    file.Discard();
    return false;
  }
  // Also reached when the file could not be created.
  return CloseWrittenFile(file);
}

}  // namespace kdx
