// gerber_import.cpp: takes a film apart into blocks, and follows the light over it.
#include "output/gerber_import.h"

#include <algorithm>
#include <cmath>
#include <map>
#include <numbers>
#include <optional>
#include <string_view>
#include <vector>

#include "boarddb/board.h"
#include "boarddb/constructors.h"
#include "boarddb/recorders.h"
#include "boarddb/templates.h"
#include "common/messages.h"
#include "common/progress.h"
#include "common/strings.h"
#include "common/texts.h"
#include "common/units.h"
#include "geometry/angles.h"
#include "output/aperture_table.h"
#include "output/gerber_numbers.h"
#include "platform/files.h"

namespace kdx {

namespace {

constexpr int mostDecimals = 9;

struct Block {
  std::string text;  // without blanks and line ends
  bool isParameter;  // between two "%"
};

std::vector<Block> SplitBlocks(std::string_view film) {
  std::vector<Block> blocks;
  Block block{"", false};
  const auto end = [&] {
    if (!block.text.empty()) blocks.push_back(block);
    block.text.clear();
  };
  for (const char c : film) {
    if (c == '*' || c == '%') end();
    if (c == '%') block.isParameter = !block.isParameter;
    if (c != '*' && c != '%' && static_cast<unsigned char>(c) > ' ') block.text += c;
  }
  end();
  return blocks;
}

// The whole number behind the first `letter`.
std::optional<std::int64_t> NumberBehind(std::string_view block, char letter) {
  std::size_t at = block.find(letter);
  if (at == std::string_view::npos) return std::nullopt;
  bool isNegative = false;
  std::int64_t value = 0;
  for (++at; at < block.size() && (IsDigit(block[at]) || block[at] == '-' || block[at] == '+'); ++at) {
    if (IsDigit(block[at]))
      value = std::min<std::int64_t>(value * 10 + (block[at] - '0'), 1'000'000'000'000'000);
    else
      isNegative = block[at] == '-';
  }
  return isNegative ? -value : value;
}

std::vector<double> SplitNumbers(std::string_view text, char separator) {
  std::vector<double> numbers;
  while (!text.empty()) {
    const std::size_t end = std::min(text.find(separator), text.size());
    numbers.push_back(ParseNumber(text.substr(0, end)).value_or(0));
    text.remove_prefix(std::min(end + 1, text.size()));
  }
  return numbers;
}

class FilmReader {
 public:
  explicit FilmReader(int layer) : layer_(static_cast<std::int16_t>(layer)) {
    aperture_.SizeX = aperture_.SizeY = unitsPerMil;
  }

  void Read(const Block& block) {
    const std::string_view text = block.text;
    const std::string_view kind = text.substr(0, 2);
    if (kind == "MO") return ReadUnit(text);
    if (!block.isParameter) {
      if (text.substr(0, 3) != "G04") Follow(text);
      return;
    }
    if (kind == "FS")
      ReadFormat(text);
    else if (kind == "AM")
      macro_ = text.substr(2);
    else if (kind == "AD")
      DefineAperture(text.substr(2));
    else if (text[0] == '7' && !macro_.empty())
      macros_[macro_] = text;
  }

 private:
  // --- Parameters

  void ReadUnit(std::string_view text) {
    if (text.substr(0, 3) == "MOM" || text.substr(0, 3) == "MOI") SetDisplayImperial(text[2] == 'I');
  }

  void ReadFormat(std::string_view text) {
    std::optional<std::int64_t> digits = NumberBehind(text, 'X');
    if (!digits) digits = NumberBehind(text, 'Y');
    if (digits) decimals_ = static_cast<int>(std::abs(*digits) % 10);
  }

  // "D10C,0.05": the code, the template, its sizes.
  void DefineAperture(std::string_view text) {
    const bool isOwnOldForm = text.empty() || text[0] != 'D';  // in inches, whatever the film
    if (!isOwnOldForm) text.remove_prefix(1);
    const std::size_t codeEnd = std::min(text.find_first_not_of("0123456789"), text.size());
    const std::optional<int> dCode = StrToInt(text.substr(0, codeEnd));
    text.remove_prefix(codeEnd);
    if (!codeEnd || !dCode || text.empty()) return;
    const std::size_t comma = std::min(text.find(','), text.size());
    const std::string name(text.substr(0, comma));
    const std::vector<double> sizes = SplitNumbers(text.substr(std::min(comma + 1, text.size())), 'X');

    const bool inMil = isOwnOldForm || IsDisplayImperial();
    const auto length = [&](double size) { return inMil ? MilsToUnits(size * 1000) : MmToUnits(size); };
    const auto size = [&](std::size_t place) { return place < sizes.size() ? sizes[place] : 0; };
    ApertureEntry entry;
    entry.DCode = static_cast<std::int16_t>(*dCode);
    entry.ReliefEntries = 4;
    entry.SizeX = entry.SizeY = length(size(0));
    if (name == "O" || name == "R") entry.SizeY = length(size(1));
    if (name == "R") entry.Shape = RectangularShape;
    if (name == "P" && size(1) == 8) {
      entry.Shape = OctagonalShape;
      if (size(2) != 0) entry.SizeX = entry.SizeY = length(size(0) * std::cos(std::numbers::pi / 8));
    }
    if (const auto macro = macros_.find(name); macro != macros_.end()) {
      const std::vector<double> values = SplitNumbers(macro->second, ',');
      if (values.size() < 6) return;
      entry.Shape = ReliefShape;
      entry.SizeX = entry.SizeY = length(values[4]);
      entry.ReliefGap = length((values[3] - values[4]) / (isOwnOldForm ? 1 : 2));
      entry.ReliefWidth = length(values[5]);
    }
    Store(entry);
  }

  static void Store(const ApertureEntry& entry) {
    const auto known = std::find_if(ApertureTable.begin(), ApertureTable.end(),
                                    [&](const ApertureEntry& other) { return other.DCode == entry.DCode; });
    if (known != ApertureTable.end())
      *known = entry;
    else if (ApertureTable.size() < apertureLimit)
      ApertureTable.push_back(entry);
  }

  // --- The way of the light

  Length ToUnits(std::int64_t value) const {
    const double size = double(value) / std::pow(10.0, std::min(decimals_, mostDecimals));
    return IsDisplayImperial() ? MilsToUnits(size * 1000) : MmToUnits(size);
  }

  void Follow(std::string_view text) {
    const auto x = NumberBehind(text, 'X'), y = NumberBehind(text, 'Y'), i = NumberBehind(text, 'I'),
               j = NumberBehind(text, 'J'), d = NumberBehind(text, 'D'), g = NumberBehind(text, 'G');
    const bool isFlash = d == 3;
    if (d == 1) isExposed_ = true;
    if (d && d != 1) isExposed_ = false;
    if (d && *d >= firstDCode && *d <= lastDCode)
      if (const ApertureEntry* selected = GetApertureByDCode(static_cast<int>(*d))) aperture_ = *selected;
    if (g == 2 || g == 20 || g == 21) isClockwise_ = true;
    if (g == 3 || g == 30 || g == 31) isClockwise_ = false;
    if (g == 74 || g == 75) isMultiQuadrant_ = g == 75;

    const WorldPoint to{x ? ToUnits(*x) : at_.X, y ? ToUnits(*y) : at_.Y};
    if (i || j) {
      if (isExposed_) DrawArc(to, i ? ToUnits(*i) : 0, j ? ToUnits(*j) : 0);
    } else if (isExposed_ && (x || y)) {
      DrawSegment(to);
    }
    at_ = to;
    if (isFlash) Flash();
  }

  void DrawSegment(WorldPoint to) {
    const bool isUpright = to.X == at_.X || to.Y == at_.Y;
    if (aperture_.Shape == RectangularShape && isUpright) {
      Fill image = FillTemplate;
      image.X1 = ToLength(std::int64_t{std::min(at_.X, to.X)} - aperture_.SizeX / 2);
      image.Y1 = ToLength(std::int64_t{std::min(at_.Y, to.Y)} - aperture_.SizeY / 2);
      image.X2 = ToLength(std::int64_t{std::max(at_.X, to.X)} + aperture_.SizeX / 2);
      image.Y2 = ToLength(std::int64_t{std::max(at_.Y, to.Y)} + aperture_.SizeY / 2);
      image.Layer = layer_;
      if (Fill* fill = NewFill(image)) AddFillRecorded(fill);
      return;
    }
    Track image = TrackTemplate;
    image.X1 = at_.X;
    image.Y1 = at_.Y;
    image.X2 = to.X;
    image.Y2 = to.Y;
    image.Width = std::max(aperture_.SizeX, 1);
    image.Layer = layer_;
    if (Track* track = NewTrack(image)) AddTrackRecorded(track);
  }

  void AddRing(WorldPoint centre, Length radius, Length width, Real start, Real end) {
    Arc image = ArcTemplate;
    image.X = centre.X;
    image.Y = centre.Y;
    image.Radius = radius;
    image.Width = std::max(width, 1);
    image.StartAngle = start;
    image.EndAngle = end;
    image.Layer = layer_;
    if (Arc* arc = NewArc(image)) AddArcRecorded(arc);
  }

  // With a single quadrant the offsets have no sign: it follows from where the arc leads.
  WorldPoint CentreOf(WorldPoint to, Length i, Length j) const {
    if (!isMultiQuadrant_) {
      const bool isRight = to.X > at_.X, isAbove = to.Y > at_.Y;
      i = std::abs(i) * (isAbove == isClockwise_ ? 1 : -1);
      j = std::abs(j) * (isRight == isClockwise_ ? -1 : 1);
    }
    return {ToLength(std::int64_t{at_.X} + i), ToLength(std::int64_t{at_.Y} + j)};
  }

  void DrawArc(WorldPoint to, Length i, Length j) {
    const WorldPoint centre = CentreOf(to, i, j);
    const Length radius = ToLength(std::hypot(double(i), double(j)));
    if (!radius) return;
    Real start = AngleOfPoint(at_.X, at_.Y, centre.X, centre.Y), end = AngleOfPoint(to.X, to.Y, centre.X, centre.Y);
    if (isClockwise_) std::swap(start, end);
    if (end == 0) end = 360;
    if (at_.X == to.X && at_.Y == to.Y) {
      if (!isMultiQuadrant_) return;  // no arc at all
      start = 0, end = 360;
    }
    AddRing(centre, radius, aperture_.SizeX, start, end);
  }

  void Flash() {
    if (aperture_.Shape == ReliefShape) return FlashRelief();
    Pad image = PadTemplate;
    image.X = at_.X;
    image.Y = at_.Y;
    image.TopSizeX = image.MidSizeX = image.BottomSizeX = aperture_.SizeX;
    image.TopSizeY = image.MidSizeY = image.BottomSizeY = aperture_.SizeY;
    image.TopShape = image.MidShape = image.BottomShape = aperture_.Shape;
    image.HoleSize = 0;
    image.Layer = layer_;
    // It opens no mask on other layers.
    const Length closed = -std::max(aperture_.SizeX, aperture_.SizeY) / 2;
    const bool isPaste = layer_ == TopPasteLayer || layer_ == BottomPasteLayer;
    const bool isMask = layer_ == TopSolderLayer || layer_ == BottomSolderLayer;
    image.PasteMaskExpansion = isPaste ? 0 : closed;
    image.SolderMaskExpansion = isMask ? 0 : closed;
    if (Pad* pad = NewPad(image)) AddPadRecorded(pad);
  }

  void FlashRelief() {
    const Length inner = std::min(aperture_.SizeX, aperture_.SizeY), gap = aperture_.ReliefGap;
    if (!gap && !aperture_.ReliefWidth && !aperture_.ReliefEntries)
      return AddRing(at_, std::max(0, inner / 2 - 5), 10 * unitsPerMil, 0, 360);
    const Length radius = gap / 2 + inner / 2;
    if (radius <= 0) return;
    const double halfSpoke = std::atan((gap + aperture_.ReliefWidth) / 2.0 / radius) * 180 / std::numbers::pi;
    const Real half = std::nearbyint(halfSpoke + 0.5), sector = aperture_.ReliefEntries == 4 ? 90 : 180;
    if (2 * half >= sector) return;
    for (Real spoke = 45; spoke < 360; spoke += sector)
      AddRing(at_, radius, gap, NormaliseAngle(spoke + half), NormaliseAngle(spoke + sector - half));
  }

  std::int16_t layer_;
  ApertureEntry aperture_;
  WorldPoint at_{0, 0};
  int decimals_ = GetGerberDecimals();
  bool isExposed_ = false, isClockwise_ = false, isMultiQuadrant_ = false;
  std::string macro_;
  std::map<std::string, std::string, std::less<>> macros_;
};

}  // namespace

bool ReadGerberFile(const std::string& name) {
  const std::optional<std::string> film = ReadWholeFile(name);
  if (!film) {
    ReportUnreadableFile();
    return false;
  }
  SetDisplayImperial(true);
  SetLayerVisible(GetCurrentLayer(), true);
  const std::vector<Block> blocks = SplitBlocks(*film);
  const ProgressPhase phase(GetMessageText(190) + " " + name, static_cast<int>(blocks.size()));
  FilmReader reader(GetCurrentLayer());
  for (const Block& block : blocks) {
    if (OperationAborted) return false;
    reader.Read(block);
    StepProgress();
  }
  return true;
}

}  // namespace kdx
