// dxf_import.cpp: reads the group codes and values of a drawing in pairs. Lengths are inches unless its header says
// otherwise.
#include "exchange/dxf_import.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <map>
#include <optional>
#include <string_view>
#include <tuple>
#include <utility>
#include <vector>

#include "boarddb/arc.h"
#include "boarddb/board.h"
#include "boarddb/constructors.h"
#include "boarddb/extents.h"
#include "boarddb/recorders.h"
#include "boarddb/templates.h"
#include "common/function_ref.h"
#include "common/length.h"
#include "common/lengths.h"
#include "common/messages.h"
#include "common/progress.h"
#include "common/strings.h"
#include "common/text_lookups.h"
#include "common/units.h"
#include "files/board_check.h"
#include "geometry/angles.h"
#include "geometry/arc_points.h"
#include "geometry/arcs.h"
#include "geometry/stroke_text.h"
#include "platform/files.h"
#include "platform/utf8.h"

namespace kdx {

namespace {

std::string Utf8(int code) {
  const auto last = [](int bits) { return static_cast<char>(0x80 | (bits & 63)); };
  if (code < 0x80) return {static_cast<char>(code)};
  if (code < 0x800) return {static_cast<char>(0xC0 | code >> 6), last(code)};
  return {static_cast<char>(0xE0 | code >> 12), last(code >> 6), last(code)};
}

// Characters of today's programs may stand as "\U+7535".
std::string WithoutEscapes(std::string_view text) {
  std::string plain;
  while (!text.empty()) {
    const std::string_view digits = text.starts_with("\\U+") ? text.substr(3, 4) : std::string_view();
    int code = 0;
    const char* const end = std::from_chars(digits.data(), digits.data() + digits.size(), code, 16).ptr;
    const bool isHalf = code >= 0xD800 && code < 0xE000;
    if (digits.size() == 4 && end == digits.data() + 4 && !isHalf) {
      plain += Utf8(code);
      text.remove_prefix(7);
    } else {
      plain += text[0];
      text.remove_prefix(1);
    }
  }
  for (char& c : plain)
    if (static_cast<unsigned char>(c) < ' ') c = ' ';
  return plain;
}

// The values of one entity, by their group codes.
class Groups {
 public:
  explicit Groups(double unit = 1) : unit_(unit) {}
  void Set(const std::string& code, std::string value) { values_[code] = std::move(value); }
  void Forget(std::initializer_list<const char*> codes) {
    for (const char* code : codes) values_.erase(code);
  }
  bool Has(const char* code) const { return values_.count(code); }
  std::string Text(const char* code) const {
    const auto value = values_.find(code);
    return value == values_.end() ? std::string() : value->second;
  }
  double Real(const char* code, double without = 0) const {
    if (!Has(code)) return without;
    std::string text = Text(code);
    if (const std::size_t comma = text.find(','); comma != std::string::npos) text[comma] = '.';
    const auto number = ParseNumber(text);
    return number && std::isfinite(*number) ? *number : 0;
  }
  bool Flag(const char* code, int bit) const {
    return static_cast<std::int64_t>(std::clamp(Real(code), -1e9, 1e9)) & bit;
  }
  // As fine as drawings are written; in tenths of a mil, what is metric would leave its grid.
  double Units(const char* code, double without = 0) const {
    return Has(code) ? std::nearbyint(Real(code) * unit_ * 1'000'000) * 10 : without;
  }
  // Whether the entity is given as seen from below. Programs write what was mirrored so: its X count to the left.
  bool IsFromBelow() const { return Real("230") < 0; }
  double X(const char* code) const { return IsFromBelow() ? -Units(code) : Units(code); }

 private:
  std::map<std::string, std::string> values_;
  double unit_;  // of lengths, in inches
};

class DxfReader {
 public:
  enum Purpose { Measure, Place };
  DxfReader(std::string_view text, Purpose purpose) : text_(text), isUtf8_(IsUtf8(text)), purpose_(purpose) {}

  void Read() {
    while (!AtEnd()) {
      const std::string line = Next();
      if (line == "HEADER") ReadHeader();
      if (line == "TABLES" || line == "BLOCKS")
        while (!AtEnd() && Next() != "ENDSEC") {
        }
      if (line == "ENTITIES") ReadEntities();
    }
  }

  DxfLeftOut LeftOut;
  Point Lowest;  // what reaches furthest below 0

 private:
  bool AtEnd() const { return at_ >= text_.size() || OperationAborted; }
  // Lines are held to 80 characters; a text may need more as long as its characters are escaped.
  std::string Next(std::size_t longest = 80) {
    StepProgress();
    const std::size_t end = std::min(text_.find('\n', at_), text_.size());
    const std::string_view line(text_.data() + at_, end - at_);
    at_ = std::min(end + 1, text_.size());
    const std::size_t first = line.find_first_not_of(' '), last = line.find_last_not_of(" \r");
    const std::string trimmed(first == std::string_view::npos || last == std::string_view::npos || last < first
                                  ? std::string_view()
                                  : line.substr(first, last - first + 1));
    if (trimmed.size() <= longest && std::all_of(trimmed.begin(), trimmed.end(), [](char c) { return !(c & 0x80); }))
      return trimmed;
    return std::string(CutText(isUtf8_ ? trimmed : isWestern_ ? FromWestern(trimmed) : DecodeText(trimmed), longest));
  }

  static std::string FromWestern(std::string_view text) {
    constexpr std::u16string_view signs = u"€ ‚ƒ„…†‡ˆ‰Š‹Œ Ž  ‘’“”•–—˜™š›œ žŸ";  // from 0x80 on; letters follow
    std::string decoded;
    for (const unsigned char c : text) decoded += Utf8(c >= 0x80 && c < 0x80 + signs.size() ? signs[c - 0x80] : c);
    return decoded;
  }

  void ReadHeader() {
    std::map<std::string, std::string> variables;
    while (!AtEnd()) {
      const std::string name = Next();
      if (name == "ENDSEC") break;
      if (!name.starts_with('$')) continue;
      Next();  // the group code
      variables[name] = Next();
    }
    isWestern_ = UpperCase(variables["$DWGCODEPAGE"]) == "ANSI_1252";
    // Inches, feet, millimetres, centimetres, metres, mils and micrometres; older drawings only say whether they are
    // metric.
    static const std::map<std::string, double> units = {
        {"1", 1}, {"2", 12}, {"4", 1 / 25.4}, {"5", 1 / 2.54}, {"6", 1000 / 25.4}, {"9", 0.001}, {"13", 0.001 / 25.4}};
    if (const auto known = units.find(variables["$INSUNITS"]); known != units.end())
      unit_ = known->second;
    else if (variables["$MEASUREMENT"] == "1")
      unit_ = 1 / 25.4;
  }

  // Up to the next group code 0; what follows that is the name of the next entity. `atPoint` is called where one of
  // several points begins.
  Groups ReadGroups(FunctionRef<void(Groups&)> atPoint = [](Groups&) {}) {
    Groups groups(unit_);
    while (!AtEnd()) {
      const std::string code = Next();
      if (code == "0") break;
      std::string value = Next(code == "1" ? 1000 : 80);
      if (code == "8") layerName_ = value;
      if (code == "10") atPoint(groups);
      groups.Set(code, std::move(value));
    }
    return groups;
  }

  void ReadEntities() {
    while (!AtEnd() && Next() != "0") {
    }
    while (!AtEnd()) {
      const std::string name = Next();
      if (name == "ENDSEC") break;
      if (name == "LWPOLYLINE") {
        ImportDxfLightPolyline();
        continue;
      }
      const Groups groups = ReadGroups();
      if (IsOfSheet(groups)) continue;
      const auto known = imports.find(name);
      if (known == imports.end())
        CountNotKnown(name);
      else if (known->second)
        (this->*known->second)(groups);
    }
    EndPolyline();
  }

  using Import = void (DxfReader::*)(const Groups&);
  static const std::map<std::string_view, Import> imports;  // by the names of entities

  // The frame around the drawing, on the sheet that it is printed on: it has a scale of its own.
  static bool IsOfSheet(const Groups& g) { return g.Flag("67", 1); }

  void CountNotKnown(const std::string& name) {
    auto& counts = LeftOut.NotKnown;
    ++counts[counts.size() < 10 || counts.count(name) ? name : "..."];  // a damaged file has any number of names
  }

  // A line without a width, as other programs draw most, would leave no copper.
  static double WidthOf(const Groups& groups, const char* code = "39", double without = Mil(1)) {
    const double width = groups.Units(code);
    return width > 0 ? width : without;
  }

  // Whether what covers this box is to be placed. While the drawing is measured, nothing is.
  bool IsPlaced(const RealBox& box) {
    if (purpose_ == Measure) {
      if (std::min(box.X1, box.Y1) >= -maxCoordinate) Lowest = {std::min(Lowest.X, box.X1), std::min(Lowest.Y, box.Y1)};
      return false;
    }
    const bool isOnBoard = PlaceX(box.X1) >= 0 && PlaceY(box.Y1) >= 0 && box.X2 + GetOriginX() <= maxCoordinate &&
                           box.Y2 + GetOriginY() <= maxCoordinate;
    LeftOut.OutOfRange += !isOnBoard;
    return isOnBoard;
  }
  static Length PlaceX(double x) { return ToLength(x + GetOriginX()); }
  static Length PlaceY(double y) { return ToLength(y + GetOriginY()); }

  void AddImportedTrack(double x1, double y1, double x2, double y2, double width) {
    if (!IsPlaced(NormaliseBox(RealBox{x1, y1, x2, y2}))) return;
    Track image = TrackTemplate;
    image.X1 = PlaceX(x1);
    image.Y1 = PlaceY(y1);
    image.X2 = PlaceX(x2);
    image.Y2 = PlaceY(y2);
    image.Width = ToLength(width);
    image.Layer = static_cast<std::int16_t>(GetCurrentLayer());
    HoldMemberToRange(image);
    if (Track* track = NewTrack(image)) AddTrackRecorded(track);
  }

  void AddImportedArc(double x, double y, double radius, double width, double start, double end) {
    const bool isArc = std::max({std::abs(radius), std::abs(x), std::abs(y)}) <= largestRadius;
    if (!IsPlaced(isArc ? GetArcBoundingBox(x, y, std::abs(radius), start, end) : noPlace)) return;
    // The centre of a flat arc lies far from it, and files keep none beyond the board.
    if (std::abs(radius) > maxArcRadius || PlaceX(x) != ClampToArea(PlaceX(x)) || PlaceY(y) != ClampToArea(PlaceY(y))) {
      const double sweep = NormaliseAngle(end - start);
      const std::vector<Point> points =
          PointsAlongArc({x, y}, std::abs(radius), start, sweep > 0 ? sweep : 360, 0.2 * unitsPerMil);
      for (std::size_t i = 1; i < points.size(); ++i)
        AddImportedTrack(points[i - 1].X, points[i - 1].Y, points[i].X, points[i].Y, width);
      return;
    }
    Arc image = ArcTemplate;
    image.X = PlaceX(x);
    image.Y = PlaceY(y);
    image.Radius = ToLength(std::abs(radius));
    image.Width = ToLength(width);
    image.StartAngle = start;
    image.EndAngle = end;
    image.Layer = static_cast<std::int16_t>(GetCurrentLayer());
    HoldMemberToRange(image);
    if (Arc* arc = NewArc(image)) AddArcRecorded(arc);
  }

  void ImportDxfLine(const Groups& g) {
    const double x1 = g.Units("10"), y1 = g.Units("20"), x2 = g.Units("11"), y2 = g.Units("21");
    if (layerName_ == "DONUTS")
      AddImportedArc((x1 + x2) / 2, (y1 + y2) / 2, std::abs(x2 - x1) / 2, WidthOf(g), 0, 360);
    else
      AddImportedTrack(x1 == x2 && y1 == y2 ? x1 + textFileStep : x1, y1, x2, y2, WidthOf(g));
  }

  void ImportDxfCircle(const Groups& g) { AddImportedArc(g.X("10"), g.Units("20"), g.Units("40"), WidthOf(g), 0, 360); }

  void ImportDxfArc(const Groups& g) {
    double start = g.Real("50"), end = g.Real("51");
    if (g.IsFromBelow()) std::tie(start, end) = std::pair(NormaliseAngle(180 - end), NormaliseAngle(180 - start));
    AddImportedArc(g.X("10"), g.Units("20"), g.Units("40"), WidthOf(g), start, end);
  }

  void ImportDxfTrace(const Groups& g) {
    const auto middle = [](double a, double b) { return (a + b) / 2; };
    AddImportedTrack(middle(g.X("10"), g.X("11")), middle(g.Units("20"), g.Units("21")), middle(g.X("12"), g.X("13")),
                     middle(g.Units("22"), g.Units("23")), WidthOf(g));
  }

  void ImportDxfSolid(const Groups& g) {
    const bool isTriangle = !g.Has("13");  // its last corner may be left out
    const double x[] = {g.X("10"), g.X("11"), g.X("12"), g.X(isTriangle ? "12" : "13")};
    const double y[] = {g.Units("20"), g.Units("21"), g.Units("22"), g.Units(isTriangle ? "22" : "23")};
    const auto isRectangle = [](const double* across, const double* along) {
      return across[0] == across[1] && across[2] == across[3] &&
             std::minmax(along[0], along[1]) == std::minmax(along[2], along[3]);
    };
    if (isRectangle(x, y) || isRectangle(y, x)) {
      const auto [minX, maxX] = std::minmax_element(std::begin(x), std::end(x));
      const auto [minY, maxY] = std::minmax_element(std::begin(y), std::end(y));
      if (!IsPlaced({*minX, *minY, *maxX, *maxY})) return;
      Fill image = FillTemplate;
      image.X1 = PlaceX(*minX);
      image.Y1 = PlaceY(*minY);
      image.X2 = PlaceX(*maxX);
      image.Y2 = PlaceY(*maxY);
      if (image.X1 == image.X2 || image.Y1 == image.Y2) return;  // nothing to see
      image.Layer = static_cast<std::int16_t>(GetCurrentLayer());
      if (Fill* fill = NewFill(image)) AddFillRecorded(fill);
      return;
    }
    constexpr int outline[] = {0, 1, 3, 2, 0};
    for (int i = 0; i < 4; ++i)
      AddImportedTrack(x[outline[i]], y[outline[i]], x[outline[i + 1]], y[outline[i + 1]], Mil(1));
  }

  void ImportDxfPoint(const Groups& g) {
    constexpr Length arm = Mil(25), width = 10;
    const double x = g.Units("10"), y = g.Units("20");
    AddImportedTrack(x - arm, y - arm, x + arm, y + arm, width);
    AddImportedTrack(x - arm, y + arm, x + arm, y - arm, width);
    AddImportedArc(x, y, arm, width, 0, 360);
  }

  void ImportDxfText(const Groups& g) {
    const double x = g.X("10"), y = g.Units("20");
    TextString image = StringTemplate;
    image.Height = ToLength(g.Units("40", StringTemplate.Height));
    image.Text = CutText(WithoutEscapes(g.Text("1")), 80);
    image.Rotation = NormaliseAngle(g.IsFromBelow() ? -g.Real("50") : g.Real("50"));
    image.Mirrored = g.Flag("71", 2) != g.IsFromBelow();
    image.X = image.Y = maxCoordinate / 2;  // where it has room to be measured
    HoldMemberToRange(image);
    image.LineWidth = StringStrokeWidth(image.Height);
    image.Layer = static_cast<std::int16_t>(GetCurrentLayer());
    if (purpose_ == Measure) {
      ComputeStringBox(image);
      const auto reach = [&](Length end, Length start) { return std::min(0.0, double(end) - start + image.LineWidth); };
      IsPlaced({x + reach(image.BoxX1, image.X), y + reach(image.BoxY1, image.Y), x, y});
      return;
    }
    if (!IsPlaced({x, y, x, y})) return;
    image.X = PlaceX(x);
    image.Y = PlaceY(y);
    if (TextString* string = NewString(image)) {
      UpdateStringBox(string);
      AddStringRecorded(string);
    }
  }

  // --- Polylines. Width and bulge belong to the segment that begins at their vertex.

  struct Vertex {
    double X, Y, Width, Bulge;
  };

  void BeginPolyline(const Groups& g, const char* widthCode) {
    EndPolyline();  // that of a damaged file
    polylineWidth_ = WidthOf(g, widthCode);
    isClosed_ = g.Flag("70", 1);
    isFromBelow_ = g.IsFromBelow();
    inPolyline_ = true;
  }
  void EndPolyline() {
    inPolyline_ = false;
    std::vector<Vertex> vertices = std::exchange(vertices_, {});
    if (isClosed_ && !vertices.empty()) vertices.push_back(vertices[0]);
    if (isFromBelow_)
      for (Vertex& vertex : vertices) vertex.X = -vertex.X, vertex.Bulge = -vertex.Bulge;
    for (std::size_t i = 1; i < vertices.size(); ++i) AddSegment(vertices[i - 1], vertices[i]);
  }

  void ImportDxfPolyline(const Groups& g) { BeginPolyline(g, "40"); }
  void ImportDxfPolylineEnd(const Groups&) { EndPolyline(); }

  // The form of today's programs: one entity that holds all vertices.
  void ImportDxfLightPolyline() {
    bool hasBegun = false;
    const Groups last = ReadGroups([&](Groups& g) {
      hasBegun ? ImportDxfVertex(g) : BeginPolyline(g, "43");
      hasBegun = true;
      g.Forget({"39", "40", "42"});
    });
    if (hasBegun) ImportDxfVertex(last);
    if (IsOfSheet(last)) vertices_.clear();
    isFromBelow_ = last.IsFromBelow();  // stands behind the vertices
    EndPolyline();
  }

  void ImportDxfVertex(const Groups& g) {
    if (!inPolyline_ || g.Flag("70", 16)) return;  // in a damaged file; guides a curve from outside
    vertices_.push_back(
        {g.Units("10"), g.Units("20"), WidthOf(g, "40", WidthOf(g, "39", polylineWidth_)), g.Real("42")});
    isRing_ = layerName_ == "DONUTS";
  }

  void AddSegment(const Vertex& from, const Vertex& to) {
    if (isRing_) {
      for (double start : {0.0, 180.0})
        AddImportedArc((from.X + to.X) / 2, (from.Y + to.Y) / 2, std::abs(to.X - from.X) / 2, from.Width, start,
                       start + 180);
      return;
    }
    const double chord = std::hypot(to.X - from.X, to.Y - from.Y), half = 2 * std::atan(from.Bulge);
    const double radius = chord / 2 / std::sin(half);  // with the sign of the bulge
    if (from.Bulge == 0 || chord == 0 || !(std::abs(radius) <= largestRadius))
      return AddImportedTrack(from.X, from.Y, to.X, to.Y, from.Width);
    // The centre lies on the left of the way for a counter-clockwise turn of less than half a circle.
    const double along = radius * std::cos(half) / chord;
    const double x = (from.X + to.X) / 2 - (to.Y - from.Y) * along, y = (from.Y + to.Y) / 2 + (to.X - from.X) * along;
    const auto direction = [&](const Vertex& v) { return NormaliseAngle(std::atan2(v.Y - y, v.X - x) * 180 / M_PI); };
    const double start = direction(from), end = direction(to);
    from.Bulge > 0 ? AddImportedArc(x, y, radius, from.Width, start, end)
                   : AddImportedArc(x, y, radius, from.Width, end, start);
  }

  static constexpr double largestRadius = 10.0 * maxCoordinate;  // flatter arcs are straight
  static constexpr RealBox noPlace{HUGE_VAL, HUGE_VAL, HUGE_VAL, HUGE_VAL};

  const std::string_view text_;
  const bool isUtf8_;
  bool isWestern_ = false;  // Latin letters with accents, a byte each
  const Purpose purpose_;
  std::size_t at_ = 0;
  double unit_ = 1;  // of lengths, in inches
  std::string layerName_;
  double polylineWidth_ = Mil(1);
  bool inPolyline_ = false, isClosed_ = false, isFromBelow_ = false;
  bool isRing_ = false;  // every segment of the polyline stands for one
  std::vector<Vertex> vertices_;
};

const std::map<std::string_view, DxfReader::Import> DxfReader::imports = {
    {"POLYLINE", &DxfReader::ImportDxfPolyline},
    {"VERTEX", &DxfReader::ImportDxfVertex},
    {"SEQEND", &DxfReader::ImportDxfPolylineEnd},
    {"LINE", &DxfReader::ImportDxfLine},
    {"CIRCLE", &DxfReader::ImportDxfCircle},
    {"ARC", &DxfReader::ImportDxfArc},
    {"TRACE", &DxfReader::ImportDxfTrace},
    {"SOLID", &DxfReader::ImportDxfSolid},
    {"POINT", &DxfReader::ImportDxfPoint},
    {"TEXT", &DxfReader::ImportDxfText},
    {"VIEWPORT", nullptr},  // shows nothing of its own
};

// In whole inches, so that what is on the grid stays on it. The ends of an arc may lie a little below 0.
Length OriginAbove(double lowest) {
  constexpr Length inch = Mil(1000);
  return lowest <= -1 ? ToLength((std::floor(-lowest / inch) + 1) * inch) : 0;
}

}  // namespace

std::optional<DxfLeftOut> ReadDxfFile(const std::string& fileName) {
  const std::optional<std::string> text = ReadWholeFile(fileName);
  if (!text) {
    ReportUnreadableFile();
    return std::nullopt;
  }
  const int lines = static_cast<int>(std::count(text->begin(), text->end(), '\n')) + 1;
  const ProgressPhase phase(GetLoadingCaption() + fileName + " (DXF)", 2 * lines);
  if (GetOriginX() == 0 && GetOriginY() == 0) {
    DxfReader measure(*text, DxfReader::Measure);
    measure.Read();
    MoveOriginRecorded(OriginAbove(measure.Lowest.X), OriginAbove(measure.Lowest.Y));
  }
  DxfReader reader(*text, DxfReader::Place);
  reader.Read();
  return reader.LeftOut;
}

}  // namespace kdx
