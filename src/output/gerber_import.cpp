// gerber_import.cpp: a film is a row of blocks that end with "*"; between two "%" stand its format and apertures.
#include "output/gerber_import.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <cstdint>
#include <map>
#include <optional>
#include <span>
#include <string_view>
#include <utility>
#include <vector>

#include "boarddb/layers.h"
#include "common/file_names.h"
#include "common/lengths.h"
#include "common/messages.h"
#include "common/progress.h"
#include "common/strings.h"
#include "common/texts.h"
#include "common/units.h"
#include "common/value_scope.h"
#include "geometry/arc_points.h"
#include "geometry/arcs.h"
#include "output/aperture_files.h"
#include "output/aperture_table.h"
#include "output/gerber_import_copper.h"
#include "output/gerber_import_macros.h"
#include "output/gerber_numbers.h"
#include "output/output_layers.h"
#include "platform/io_result.h"

namespace kdx {

namespace {

constexpr std::string_view blanks = " \t\r\n";

struct Film {
  std::string name;
  int layer;
  std::string text;
};

// The whole number that stands behind the first `letter`.
std::optional<std::int64_t> NumberBehind(std::string_view block, char letter) {
  const std::size_t at = block.find(letter);
  if (at == block.npos) return std::nullopt;
  const char *begin = block.data() + at + 1, *const end = block.data() + block.size();
  if (begin != end && *begin == '+') ++begin;
  std::int64_t number = 0;
  const auto [stop, error] = std::from_chars(begin, end, number);
  if (error == std::errc::result_out_of_range) return *begin == '-' ? -maxCoordinate : maxCoordinate;
  return number;
}

std::vector<double> Numbers(std::string_view text, char separator) {
  std::vector<double> numbers;
  while (!text.empty()) {
    const std::string_view piece = text.substr(0, text.find(separator));
    numbers.push_back(ParseNumber(piece).value_or(0));
    text.remove_prefix(std::min(piece.size() + 1, text.size()));
  }
  return numbers;
}

// Commands that lay what the film shows elsewhere, or otherwise, than its points and apertures say. Most films have
// them in the form that changes nothing.
bool ChangesFilm(std::string_view block) {
  for (const char* command : {"AB", "ASAY", "IPNEG", "LMX", "LMY"})
    if (block.starts_with(command)) return true;
  constexpr std::string_view digits = "+-.0123456789";
  static constexpr std::pair<std::string_view, double> unchanged[] = {{"IR", 0}, {"LR", 0}, {"LS", 1},
                                                                      {"MI", 0}, {"OF", 0}, {"SF", 1}};
  for (const auto& [command, value] : unchanged)
    for (std::size_t at = 0; block.starts_with(command) && (at = block.find_first_of(digits, at)) != block.npos;) {
      const std::size_t end = std::min(block.find_first_not_of(digits, at), block.size());
      if (ParseNumber(block.substr(at, end - at)) != value) return true;
      at = end;
    }
  return false;
}

class FilmReader {
 public:
  // Every point of the film is moved by `shift`.
  FilmReader(const Film& film, WorldPoint shift)
      : text_(film.text), layer_(film.layer), decimals_(GetGerberDecimals()), shift_(shift), position_(shift) {
    aperture_.SizeX = aperture_.SizeY = Mil(1);
    SetDisplayImperial(true);
  }

  // The film's own ones go before them.
  void TakeApertures(const std::vector<ApertureEntry>& list) {
    for (const ApertureEntry& entry : list) apertures_.emplace(entry.DCode, entry);
  }

  void Read() {
    SetProgressTotal(static_cast<int>(std::count(text_.begin(), text_.end(), '*')) + 1);
    ReadBlocks();
  }

  bool HasClearAreas() const { return hasClearAreas_; }
  bool HasRepeats() const { return hasRepeats_; }
  bool HasHairlines() const { return hasHairlines_; }
  bool IsChanged() const { return isChanged_; }

  // How far the film reaches below 0. Adds nothing to the board.
  WorldPoint Measure() {
    isMeasuring_ = true;
    ReadBlocks();
    return lowest_;
  }

 private:
  struct MacroFlash {
    WorldPoint centre;  // of the pad, from the point of the flash
    Real rotation = 0;
    std::vector<std::vector<WorldPoint>> areas;  // in place of a pad
    bool hasClearAreas = false;                  // in these
  };

  void ReadBlocks() {
    while (!OperationAborted) {
      at_ = text_.find_first_not_of(blanks, at_);
      if (at_ == text_.npos) return;
      if (text_[at_] == '%') {
        isParameter_ = !isParameter_;
        ++at_;
        continue;
      }
      if (!isParameter_) at_ = text_.find_first_of("ADFGMXY%", at_);
      if (at_ == text_.npos) return;
      if (text_[at_] == '%') continue;
      const std::size_t end = text_.find_first_of(isParameter_ ? "*%" : "*", at_);
      if (end == text_.npos) return;  // cut off: its numbers may lack digits
      const std::string_view block = text_.substr(at_, end - at_);
      at_ = text_[end] == '*' ? end + 1 : end;
      Interpret(block);
      if (!isMeasuring_) StepProgress();
    }
  }

  void Interpret(std::string_view block) {
    if (block.starts_with("AD")) return isMeasuring_ ? void() : DefineAperture(block.substr(2));
    if (block.starts_with("AM")) return KeepMacro(block.substr(2));
    if (block.starts_with("FS")) return SetFormat(block);
    if (block.starts_with("MO")) return SetDisplayImperial(!block.starts_with("MOM"));
    if (isParameter_ && block.starts_with("LP")) isClear_ = block.starts_with("LPC");
    if (isParameter_ && block.starts_with("SR"))
      hasRepeats_ |= NumberBehind(block, 'X').value_or(1) > 1 || NumberBehind(block, 'Y').value_or(1) > 1;
    if (isParameter_) isChanged_ |= ChangesFilm(block);
    if (isParameter_ && block.starts_with("AB")) FollowGroup(NumberBehind(block, 'D'));
    const bool isComment = block.starts_with('G') && NumberBehind(block, 'G') == 4;
    if (isParameter_ || isComment || groups_ > 0 || block.find('A') != block.npos || block.size() < 2) return;
    Plot(block);
  }

  // --- Format and apertures

  void SetFormat(std::string_view block) {
    std::size_t at = block.find('X');
    if (at == block.npos) at = block.find('Y');
    if (at == block.npos) return;
    std::size_t end = at + 1;
    while (end < block.size() && IsDigit(block[end])) ++end;
    if (end <= at + 1) return;
    decimals_ = block[end - 1] - '0';
    isIncremental_ = block.size() > 3 && block[3] == 'I';
    // Numbers without the zeros at their end count from the left.
    digits_ = block.size() > 2 && block[2] == 'T' && end == at + 3 ? block[at + 1] - '0' + decimals_ : 0;
  }

  // What stands up to the closing "%".
  void KeepMacro(std::string_view name) {
    const std::size_t end = std::min(text_.find('%', at_), text_.size());
    const std::size_t start = std::min(text_.find_first_not_of(blanks, at_), end);
    macros_[name] = text_.substr(start, end - start);
    at_ = end;
  }

  // What stands between its head and its end would be an aperture. Its flashes show nothing.
  void FollowGroup(std::optional<std::int64_t> dCode) {
    groups_ = std::max(groups_ + (dCode ? 1 : -1), 0);
    if (!dCode) return;
    apertures_[*dCode] = {};
    macroFlashes_[*dCode].areas = {{}};
  }

  // Films written by older versions have no D before the number, and sizes in inches whatever their unit.
  void DefineAperture(std::string_view text) {
    const bool isOld = !text.starts_with('D');
    if (!isOld) text.remove_prefix(1);
    std::int64_t dCode = 0;
    const auto [stop, error] = std::from_chars(text.data(), text.data() + text.size(), dCode);
    if (error != std::errc() || dCode < 0) return;
    text.remove_prefix(stop - text.data());
    const std::string_view name = text.substr(0, text.find(','));
    text.remove_prefix(std::min(name.size() + 1, text.size()));

    ApertureEntry& entry = apertures_[dCode];
    entry = {.SizeX = textFileStep, .SizeY = textFileStep};
    entry.DCode = static_cast<std::int16_t>(dCode);
    macroFlashes_.erase(dCode);
    ShapeAperture(entry, dCode, name, Numbers(text, 'X'), isOld);
    // The table takes what it lacks. What it has is the user's, whose films are drawn with it; not every number finds a
    // place there.
    if (entry.DCode == dCode && !GetApertureByDCode(entry.DCode) && ApertureTable.size() < apertureLimit)
      ApertureTable.push_back(entry);
  }

  void ShapeAperture(ApertureEntry& entry, std::int64_t dCode, std::string_view name, std::vector<double> numbers,
                     bool isOld) {
    const auto size = [&](double value) {
      return std::max(isOld || IsDisplayImperial() ? MilsToUnits(value * 1000) : MmToUnits(value), textFileStep);
    };
    numbers.resize(std::max<std::size_t>(numbers.size(), 2));
    const auto macro = macros_.find(name);
    if (name == "C" || name == "P") {
      const bool isOctagon = name == "P" && numbers[1] == 8;
      // The film gives the size from corner to corner.
      entry.SizeX = entry.SizeY = size(isOctagon && !isOld ? numbers[0] * CosDegrees(22.5) : numbers[0]);
      entry.Shape = isOctagon ? OctagonalShape : RoundShape;
    } else if (name == "O" || name == "R") {
      entry.SizeX = size(numbers[0]);
      entry.SizeY = size(numbers[1]);
      entry.Shape = name == "R" ? RectangularShape : RoundShape;
    } else if (macro != macros_.end() && macro->second.starts_with("7,")) {
      std::vector<double> relief = Numbers(macro->second.substr(0, macro->second.find('*')), ',');
      relief.resize(std::max<std::size_t>(relief.size(), 6));
      const double outer = relief[3], inner = relief[4];
      entry.SizeX = entry.SizeY = size(inner);
      entry.ReliefGap = size(isOld ? outer - inner : (outer - inner) / 2);
      entry.ReliefWidth = size(relief[5]);
      entry.ReliefEntries = 4;
      entry.Shape = ReliefShape;
    } else if (macro != macros_.end()) {
      DefineMacroAperture(entry, macroFlashes_[dCode], BuildMacro(macro->second, std::move(numbers)));
    }
  }

  void DefineMacroAperture(ApertureEntry& entry, MacroFlash& flash, const std::vector<FilmArea>& areas) {
    const auto units = [](double value) { return IsDisplayImperial() ? MilsToUnits(value * 1000) : MmToUnits(value); };
    const auto point = [&](Point p) { return WorldPoint{units(p.X), units(p.Y)}; };
    entry.Shape = RoundShape;
    if (const std::optional<PadForm> pad = FindPadForm(areas)) {
      entry.SizeX = std::max(units(pad->sizeX), textFileStep);
      entry.SizeY = std::max(units(pad->sizeY), textFileStep);
      entry.Shape = static_cast<std::int16_t>(pad->shape);
      flash.centre = point(pad->centre);
      flash.rotation = pad->rotation;
      return;
    }
    for (const auto& [outline, isClear] : areas) {
      flash.hasClearAreas |= isClear;
      if (isClear) continue;
      flash.areas.emplace_back();
      for (const Point& corner : outline) flash.areas.back().push_back(point(corner));
    }
  }

  // --- Light

  std::optional<Length> LengthBehind(std::string_view block, char letter) const {
    const std::optional<std::int64_t> number = NumberBehind(block, letter);
    if (!number) return std::nullopt;
    int decimals = decimals_;
    if (digits_) {
      std::size_t at = block.find(letter) + 1;
      if (at < block.size() && !IsDigit(block[at])) ++at;
      int written = 0;
      while (at < block.size() && IsDigit(block[at])) ++at, ++written;
      decimals -= std::max(digits_ - written, 0);
    }
    const double value = double(*number) / std::pow(10.0, decimals);
    return IsDisplayImperial() ? MilsToUnits(value * 1000) : MmToUnits(value);
  }

  void Note(WorldPoint point) { lowest_ = {std::min(lowest_.X, point.X), std::min(lowest_.Y, point.Y)}; }

  void Plot(std::string_view block) {
    const auto x = LengthBehind(block, 'X'), y = LengthBehind(block, 'Y');
    const auto i = LengthBehind(block, 'I'), j = LengthBehind(block, 'J');
    const auto dCode = NumberBehind(block, 'D');
    const WorldPoint zero = isIncremental_ ? position_ : shift_;
    const WorldPoint to{x ? HoldToBoard(double(*x) + zero.X) : position_.X,
                        y ? HoldToBoard(double(*y) + zero.Y) : position_.Y};
    if (dCode) isExposed_ = dCode == 1, isFlashing_ = dCode == 3;
    if (dCode && (*dCode < 1 || *dCode > 3)) SelectAperture(*dCode);
    const bool isCircular = FollowCode(NumberBehind(block, 'G').value_or(0), i || j);
    const bool isFlash = isFlashing_ && (dCode || x || y);  // old films name the code only once

    if (isMeasuring_) {
      if (isExposed_) Note(position_);
      if (isExposed_ || isFlash) Note(to);
      position_ = to;
    } else if (isClear_ && (isExposed_ || isFlash)) {
      hasClearAreas_ = true;
      position_ = to;
    } else {
      hasHairlines_ |= !dCode_ && !isRegion_ && (isFlash || (isExposed_ && (x || y)));
      if (x || y || i || j)
        GoTo(to, isCircular, i.value_or(0), j.value_or(0));  // a full circle may have only its centre
      if (isFlash) Flash();
    }
  }

  // Whether the block draws an arc.
  bool FollowCode(std::int64_t code, bool hasCentre) {
    switch (code) {
      case 1: return false;
      case 2:
      case 20:
      case 21: isClockwise_ = true; return true;
      case 3:
      case 30:
      case 31: isClockwise_ = false; return true;
      case 36: isRegion_ = true; break;
      case 37: FinishRegion(), isRegion_ = false; break;
      case 70: SetDisplayImperial(true); break;
      case 71: SetDisplayImperial(false); break;
      case 74: isMultiQuadrant_ = false; break;
      case 75: isMultiQuadrant_ = true; break;
      case 90: isIncremental_ = false; break;
      case 91: isIncremental_ = true; break;
      default: break;
    }
    return hasCentre;
  }

  void GoTo(WorldPoint to, bool isCircular, Length i, Length j) {
    if (isExposed_ && isCircular) return DrawArc(to, i, j);
    const WorldPoint from = std::exchange(position_, to);
    if (!isExposed_)
      FinishRegion();
    else if (isRegion_)
      FollowOutline(from, to);
    else
      AddFilmStroke(aperture_, layer_, from, to);
  }

  void Flash() {
    const auto macro = macroFlashes_.find(dCode_);
    if (macro == macroFlashes_.end()) return AddFilmFlash(aperture_, layer_, position_);
    const MacroFlash& flash = macro->second;
    hasClearAreas_ |= flash.hasClearAreas;
    const auto place = [&](WorldPoint p) {
      return WorldPoint{HoldToBoard(double(position_.X) + p.X), HoldToBoard(double(position_.Y) + p.Y)};
    };
    if (flash.areas.empty()) return AddFilmFlash(aperture_, layer_, place(flash.centre), flash.rotation);
    for (std::vector<WorldPoint> area : flash.areas) {
      std::transform(area.begin(), area.end(), area.begin(), place);
      AddFilmRegion(layer_, area);
    }
  }

  // --- Filled areas

  void FollowOutline(WorldPoint from, WorldPoint to) {
    if (outline_.empty()) outline_.push_back(from);
    outline_.push_back(to);
  }

  // In straight pieces.
  void FollowArc(WorldPoint from, WorldPoint to, WorldPoint centre, Length radius) {
    const Real start = AngleOfPoint(from.X, from.Y, centre.X, centre.Y);
    Real sweep = AngleOfPoint(to.X, to.Y, centre.X, centre.Y) - start;
    if (isClockwise_ && sweep >= 0) sweep -= 360;
    if (!isClockwise_ && sweep <= 0) sweep += 360;
    const std::vector<Point> points =
        PointsAlongArc({Real(centre.X), Real(centre.Y)}, radius, start, sweep, 0.2 * unitsPerMil);
    for (std::size_t i = 1; i < points.size(); ++i) {
      const WorldPoint next = i + 1 == points.size() ? to : WorldPoint{ToLength(points[i].X), ToLength(points[i].Y)};
      isRegion_ ? FollowOutline(from, next) : AddFilmStroke(aperture_, layer_, from, next);
      from = next;
    }
  }

  void FinishRegion() {
    if (outline_.size() > 2) AddFilmRegion(layer_, outline_);
    outline_.clear();
  }

  void SelectAperture(std::int64_t dCode) {
    const auto own = apertures_.find(dCode);
    const ApertureEntry* entry = own != apertures_.end() ? &own->second
                                 : dCode == static_cast<std::int16_t>(dCode)
                                     ? GetApertureByDCode(static_cast<int>(dCode))
                                     : nullptr;
    if (!entry) return;
    aperture_ = *entry;
    dCode_ = dCode;
  }

  void DrawArc(WorldPoint to, Length i, Length j) {
    if (!isMultiQuadrant_) {
      // The numbers have no signs: the quarter that holds both ends gives them.
      const bool isRight = to.X > position_.X, isAbove = to.Y > position_.Y;
      i = isAbove == isClockwise_ ? std::abs(i) : -std::abs(i);
      j = isRight == isClockwise_ ? -std::abs(j) : std::abs(j);
    }
    const WorldPoint centre{ToLength(std::int64_t{position_.X} + i), ToLength(std::int64_t{position_.Y} + j)};
    const Length radius = ToLength(std::hypot(double(i), double(j)));
    if (radius == 0) return;
    const WorldPoint from = std::exchange(position_, to);
    if (isRegion_) return FollowArc(from, to, centre, radius);
    if (from.X == to.X && from.Y == to.Y) {
      if (isMultiQuadrant_) return AddFilmArc(aperture_.SizeX, layer_, centre, radius, 0, 360);
      return AddFilmStroke(aperture_, layer_, from, to);
    }
    // That of a flat arc lies far from it, and a board keeps none beyond its edge.
    if (centre.X != ClampToArea(centre.X) || centre.Y != ClampToArea(centre.Y))
      return FollowArc(from, to, centre, radius);
    Real start = AngleOfPoint(from.X, from.Y, centre.X, centre.Y), end = AngleOfPoint(to.X, to.Y, centre.X, centre.Y);
    if (isClockwise_) std::swap(start, end);
    if (end == 0) end = 360;
    if (start == end) start = 0, end = 360;
    AddFilmArc(aperture_.SizeX, layer_, centre, radius, start, end);
  }

  std::string_view text_;
  std::size_t at_ = 0;
  bool isParameter_ = false;  // between two "%"
  int layer_, decimals_;
  int digits_ = 0;  // of a whole number, when zeros are left out at its end
  WorldPoint shift_;
  bool isMeasuring_ = false;
  WorldPoint lowest_;
  std::map<std::string_view, std::string_view> macros_;
  std::map<std::int64_t, ApertureEntry> apertures_;  // of the film and of the list beside it, by D-code
  std::map<std::int64_t, MacroFlash> macroFlashes_;  // likewise
  std::vector<WorldPoint> outline_;                  // of the area that is being filled
  std::int64_t dCode_ = 0;                           // of the aperture
  ApertureEntry aperture_;
  WorldPoint position_;
  bool isExposed_ = false, isFlashing_ = false, isClockwise_ = false, isMultiQuadrant_ = false;
  bool isRegion_ = false, isIncremental_ = false, isClear_ = false, hasClearAreas_ = false, hasRepeats_ = false;
  bool hasHairlines_ = false;  // for want of apertures
  bool isChanged_ = false;     // by commands that are not read
  int groups_ = 0;             // that are open
};

std::optional<Film> LoadFilm(const std::string& name, int layer) {
  if (!layer || OperationAborted || !FileExists(name)) return std::nullopt;
  std::optional<std::string> text = ReadWholeFile(name);
  if (text) return Film{name, layer, std::move(*text)};
  ReportUnreadableFile();
  return std::nullopt;
}

// Many programs lay their films below or left of 0, where a board can't be. Such films are moved, all by the same whole
// steps, so that films read one by one lie upon each other, too. Their points count from the board's origin.
WorldPoint ShiftOntoBoard(std::span<const Film> films) {
  constexpr std::int64_t step = 20'000 * std::int64_t{unitsPerMil};
  const WorldPoint origin{GetOriginX(), GetOriginY()};
  WorldPoint lowest;
  for (const Film& film : films) {
    const WorldPoint point = FilmReader(film, origin).Measure();
    lowest = {std::min(lowest.X, point.X), std::min(lowest.Y, point.Y)};
  }
  const auto shift = [](Length below) { return ToLength((step - 1 - below) / step * step); };
  return {ToLength(std::int64_t{origin.X} + shift(lowest.X)), ToLength(std::int64_t{origin.Y} + shift(lowest.Y))};
}

// Films that don't define their apertures have a list of them beside them.
std::vector<ApertureEntry> ReadListBeside(const std::string& film) {
  const SplitPath path = SplitFileName(film);
  const std::string extension = UpperCase(path.extension);
  if (!extension.starts_with(".G") && !extension.starts_with(".P")) return {};
  const std::string list = ExistingSpelling(path.directory + path.baseName + ".A" + extension.substr(2));
  if (!FileExists(list)) return {};
  const ValueScope table(ApertureTable, {});  // it is the user's
  LoadApertureFile(list);
  return ApertureTable;
}

void ReadFilm(const Film& film, WorldPoint shift) {
  SetLayerVisible(film.layer, true);
  const ProgressPhase phase(LoadResourceText(190) + " " + film.name);
  FilmReader reader(film, shift);
  reader.TakeApertures(ReadListBeside(film.name));
  reader.Read();
  const std::string name = ExtractFileName(film.name);
  if (reader.HasHairlines())
    ShowStopMessage("The sizes of the film's apertures are not known. Load their list first : " + name);
  if (reader.HasClearAreas()) ShowStopMessage("Clear areas of the film are not read : " + name);
  if (reader.IsChanged())
    ShowStopMessage("The film reverses, turns, scales, moves or groups what it shows. That is not read : " + name);
  if (reader.HasRepeats()) ShowStopMessage("Repeated areas of the film are read only once : " + name);
}

// The films of one board are often read one by one. Their names begin alike.
std::vector<Film> LoadFilmsLike(const Film& film) {
  const auto stem = [](const std::string& name) {
    const std::string baseName = SplitFileName(name).baseName;
    return baseName.substr(0, baseName.rfind('-'));
  };
  std::vector<Film> films{film};
  const std::string directory = SplitFileName(film.name).directory;
  const auto entries = ListDirectory(directory.empty() ? "." : directory);
  for (const DirectoryEntry& entry : entries.value_or(std::vector<DirectoryEntry>{})) {
    const std::string extension = UpperCase(SplitFileName(entry.name).extension);
    if (entry.isDirectory || extension.size() != 4 || extension[1] != 'G' || stem(entry.name) != stem(film.name))
      continue;
    const IoResultAside aside;  // one that can't be read is not asked for
    std::optional<std::string> text = ReadWholeFile(directory + entry.name);
    const bool isText = text && text->find('\0') == text->npos;  // and no picture
    if (isText) films.push_back({entry.name, film.layer, std::move(*text)});
  }
  return films;
}

}  // namespace

void ReadGerberFile(const std::string& name, int layer) {
  const std::optional<Film> film = LoadFilm(name, layer);
  if (film) ReadFilm(*film, ShiftOntoBoard(LoadFilmsLike(*film)));
}

void ReadGerberFiles(const std::string& name, void (*firstRead)()) {
  const SplitPath parts = SplitFileName(name);
  std::vector<Film> films;
  const auto load = [&](const std::string& extension, int layer) {
    const std::string path = ExistingSpelling(parts.directory + parts.baseName + "." + extension);
    if (std::optional<Film> film = LoadFilm(path, layer)) films.push_back(std::move(*film));
  };
  for (int code = 1; code < static_cast<int>(GerberLayerCodes.size()); ++code)
    load(std::string("G").append(GerberLayerCodes[code]), OutputCodeToLayer(code));
  load("DDR", DrillDrawingLayer);
  load("DGD", DrillDrawingLayer);

  const WorldPoint shift = ShiftOntoBoard(films);
  for (const Film& film : films) {
    if (OperationAborted) return;
    ReadFilm(film, shift);
    if (&film == films.data()) firstRead();
  }
}

}  // namespace kdx
