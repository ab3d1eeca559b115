// gerber_import_film.cpp: a film is a row of blocks that end with "*"; between two "%" stand its format and apertures.
#include "output/gerber_import_film.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <cstdint>
#include <optional>
#include <utility>

#include "boarddb/board.h"
#include "common/lengths.h"
#include "common/progress.h"
#include "common/strings.h"
#include "common/units.h"
#include "geometry/arc_points.h"
#include "geometry/arcs.h"
#include "output/gerber_import_apertures.h"
#include "output/gerber_import_copper.h"
#include "output/gerber_numbers.h"

namespace kdx {

namespace {

// Walks through the text of a film once, either to add what it shows to the board or to find its
// lowest point. ReadBlocks cuts out the blocks, Interpret handles the parameters, and Plot turns
// the others into moves, strokes, arcs, flashes and outlines. Unit, format, aperture, position and
// light stay in force from block to block, so blocks must be read in their order. The lowest point
// is measured first, because the shift that it yields is needed to add the film.
constexpr std::string_view blanks = " \t\r\n";

// The whole number that stands behind the first `letter`.
std::optional<std::int64_t> NumberBehind(std::string_view block, char letter) {
  const std::size_t at = block.find(letter);
  if (at == block.npos) return std::nullopt;
  const char *begin = block.data() + at + 1, *const end = block.data() + block.size();
  // from_chars takes a minus but no plus.
  if (begin != end && *begin == '+') ++begin;
  std::int64_t number = 0;
  const auto [stop, error] = std::from_chars(begin, end, number);
  // A number with too many digits is held at the limit. A letter without digits gives 0.
  if (error == std::errc::result_out_of_range) return *begin == '-' ? -maxCoordinate : maxCoordinate;
  return number;
}

// Commands that lay what the film shows elsewhere, or otherwise, than its points and apertures say. Most films have
// them in the form that changes nothing.
bool ChangesFilm(std::string_view block) {
  for (const char* command : {"AB", "ASAY", "IPNEG", "LMX", "LMY"})
    if (block.starts_with(command)) return true;
  constexpr std::string_view digits = "+-.0123456789";
  // The value with which each command changes nothing. Every number in the block must equal it:
  // "SFA1B1" passes, "OFA0B0.5" doesn't.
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

// Good for one pass, since at_ and the state are not set back. It keeps views of the text, which
// must outlive it.
class FilmReader {
 public:
  // Until the film names its unit, it is the inch, and until it chooses an aperture, that is a hairline.
  FilmReader(std::string_view text, int layer, WorldPoint shift, const std::vector<ApertureEntry>& list)
      : text_(text), layer_(layer), decimals_(GetGerberDecimals()), shift_(shift), apertures_(list), position_(shift) {
    aperture_.SizeX = aperture_.SizeY = Mil(1);
  }

  FilmFindings Read() {
    // An estimate: the "*" within macros are counted, too, but are not read as blocks.
    SetProgressTotal(static_cast<int>(std::count(text_.begin(), text_.end(), '*')) + 1);
    ReadBlocks();
    return found_;
  }

  WorldPoint Measure() {
    isMeasuring_ = true;
    ReadBlocks();
    return lowest_;
  }

 private:
  void ReadBlocks() {
    while (!OperationAborted) {
      at_ = text_.find_first_not_of(blanks, at_);
      if (at_ == text_.npos) return;
      if (text_[at_] == '%') {
        isParameter_ = !isParameter_;
        ++at_;
        continue;
      }
      // Skips what can't begin a block, such as line numbers: "N10G01X5*" is read from the G.
      if (!isParameter_) at_ = text_.find_first_of("ADFGMXY%", at_);
      if (at_ == text_.npos) return;
      if (text_[at_] == '%') continue;
      const std::size_t end = text_.find_first_of(isParameter_ ? "*%" : "*", at_);
      if (end == text_.npos) return;  // cut off: its numbers may lack digits
      const std::string_view block = text_.substr(at_, end - at_);
      // A "%" is left in place, so that the next round sees it and switches isParameter_.
      at_ = text_[end] == '*' ? end + 1 : end;
      Interpret(block);
      isMeasuring_ ? PumpMessages() : StepProgress();
    }
  }

  void Interpret(std::string_view block) {
    // Sizes are converted at once, so the unit must stand before the definitions. Measuring needs
    // no apertures.
    if (block.starts_with("AD")) return isMeasuring_ ? void() : apertures_.Define(block.substr(2), found_.inInches);
    // Done when measuring, too, since it also steps over the macro's body, whose lines would
    // otherwise be read as blocks.
    if (block.starts_with("AM")) return KeepMacro(block.substr(2));
    if (block.starts_with("FS")) return SetFormat(block);
    if (block.starts_with("MO")) {
      found_.inInches = !block.starts_with("MOM");
      return;
    }
    if (isParameter_ && block.starts_with("LP")) isClear_ = block.starts_with("LPC");
    // "SRX2Y3" repeats; "SRX1Y1" and a bare "SR", which ends a repetition, don't.
    if (isParameter_ && block.starts_with("SR"))
      found_.hasRepeats |= NumberBehind(block, 'X').value_or(1) > 1 || NumberBehind(block, 'Y').value_or(1) > 1;
    if (isParameter_) found_.isChanged |= ChangesFilm(block);
    if (isParameter_ && block.starts_with("AB")) FollowGroup(NumberBehind(block, 'D'));
    const bool isComment = block.starts_with('G') && NumberBehind(block, 'G') == 4;
    // The text of a comment may hold an X or a D that would be taken for a point, and what stands
    // in a group isn't shown where it stands.
    if (isParameter_ || isComment || groups_ > 0 || block.find('A') != block.npos || block.size() < 2) return;
    Plot(block);
  }

  // --- Format and apertures

  void SetFormat(std::string_view block) {
    // "FSLAX24Y24" gives 4 decimals. With T in place of L, digits_ becomes 6 as well. The format
    // of X serves for Y, and without digits the format before stays.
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
    apertures_.KeepMacro(name, text_.substr(start, end - start));
    // Stops at the "%", which ReadBlocks must still see.
    at_ = end;
  }

  // What stands between its head and its end would be an aperture. Its flashes show nothing.
  void FollowGroup(std::optional<std::int64_t> dCode) {
    // Groups may be nested. An end without a head leaves the count at 0.
    groups_ = std::max(groups_ + (dCode ? 1 : -1), 0);
    if (dCode) apertures_.DefineBlank(*dCode);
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
      // With 4 decimals and 6 digits, "X015" lacks 3 zeros: 1 decimal is left, and 15 means 1.5.
      // With digits_ at 0, "X15000" gives the same. A sign isn't counted as a digit.
      decimals -= std::max(digits_ - written, 0);
    }
    const double value = double(*number) / std::pow(10.0, decimals);
    return found_.inInches ? MilsToUnits(value * 1000) : MmToUnits(value);
  }

  void Note(WorldPoint point) { lowest_ = {std::min(lowest_.X, point.X), std::min(lowest_.Y, point.Y)}; }

  void Plot(std::string_view block) {
    const auto x = LengthBehind(block, 'X'), y = LengthBehind(block, 'Y');
    const auto i = LengthBehind(block, 'I'), j = LengthBehind(block, 'J');
    const auto dCode = NumberBehind(block, 'D');
    // An incremental number counts from the last point, others from the shifted origin.
    const WorldPoint zero = isIncremental_ ? position_ : shift_;
    const WorldPoint to{x ? HoldToBoard(double(*x) + zero.X) : position_.X,
                        y ? HoldToBoard(double(*y) + zero.Y) : position_.Y};
    // A block without a D-code keeps light and flashing as they were. One that chooses an aperture
    // ends both.
    if (dCode) isExposed_ = dCode == 1, isFlashing_ = dCode == 3;
    if (dCode && (*dCode < 1 || *dCode > 3)) SelectAperture(*dCode);
    const bool isCircular = FollowCode(NumberBehind(block, 'G').value_or(0), i || j);
    const bool isFlash = isFlashing_ && (dCode || x || y);  // old films name the code only once

    if (isMeasuring_) {
      // A stroke begins where a move without light ended, and that point has not been noted yet.
      // Moves alone don't count, as they show nothing.
      if (isExposed_) Note(position_);
      if (isExposed_ || isFlash) Note(to);
      position_ = to;
    } else if (isClear_ && (isExposed_ || isFlash)) {
      // Nothing is drawn, but the position must follow for the blocks behind.
      found_.hasClearAreas = true;
      position_ = to;
    } else {
      // Outlines of regions need no aperture.
      found_.hasHairlines |= !dCode_ && !isRegion_ && (isFlash || (isExposed_ && (x || y)));
      if (x || y || i || j)
        GoTo(to, isCircular, i.value_or(0), j.value_or(0));  // a full circle may have only its centre
      // After GoTo, because the flash falls on the new position_.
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
      // The last outline must be filled before the mode ends.
      case 37: FinishRegion(), isRegion_ = false; break;
      case 70: found_.inInches = true; break;
      case 71: found_.inInches = false; break;
      case 74: isMultiQuadrant_ = false; break;
      case 75: isMultiQuadrant_ = true; break;
      case 90: isIncremental_ = false; break;
      case 91: isIncremental_ = true; break;
      default: break;
    }
    // A centre makes an arc even when its code isn't repeated; the direction is then that of the
    // last arc code.
    return hasCentre;
  }

  void GoTo(WorldPoint to, bool isCircular, Length i, Length j) {
    // Without light an arc is a mere move to its end, which closes an outline as other moves do.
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
    const MacroFlash* const flash = apertures_.FindMacroFlash(dCode_);
    if (!flash) return AddFilmFlash(aperture_, layer_, position_);
    found_.hasClearAreas |= flash->hasClearAreas;
    const auto place = [&](WorldPoint p) {
      return WorldPoint{HoldToBoard(double(position_.X) + p.X), HoldToBoard(double(position_.Y) + p.Y)};
    };
    // The macro was recognised as a pad, whose centre may lie beside the point of the flash.
    if (flash->areas.empty()) return AddFilmFlash(aperture_, layer_, place(flash->centre), flash->rotation);
    // A copy, since the outline is moved into place and the next flash needs the original.
    for (std::vector<WorldPoint> area : flash->areas) {
      std::transform(area.begin(), area.end(), area.begin(), place);
      AddFilmRegion(layer_, area);
    }
  }

  // --- Filled areas

  void FollowOutline(WorldPoint from, WorldPoint to) {
    // Only the first piece adds its start. Three sides of a triangle give four points, the last
    // equal to the first.
    if (outline_.empty()) outline_.push_back(from);
    outline_.push_back(to);
  }

  // In straight pieces.
  void FollowArc(WorldPoint from, WorldPoint to, WorldPoint centre, Length radius) {
    const Real start = AngleOfPoint(from.X, from.Y, centre.X, centre.Y);
    Real sweep = AngleOfPoint(to.X, to.Y, centre.X, centre.Y) - start;
    // Brings the sweep into the direction of the arc: counterclockwise from 350 to 10 degrees,
    // -340 becomes 20. Equal ends give a full circle.
    if (isClockwise_ && sweep >= 0) sweep -= 360;
    if (!isClockwise_ && sweep <= 0) sweep += 360;
    const std::vector<Point> points =
        PointsAlongArc({Real(centre.X), Real(centre.Y)}, radius, start, sweep, 0.2 * unitsPerMil);
    for (std::size_t i = 1; i < points.size(); ++i) {
      // The last piece ends at `to` itself, so that rounding leaves no gap before the next stroke.
      const WorldPoint next = i + 1 == points.size() ? to : WorldPoint{ToLength(points[i].X), ToLength(points[i].Y)};
      isRegion_ ? FollowOutline(from, next) : AddFilmStroke(aperture_, layer_, from, next);
      from = next;
    }
  }

  void FinishRegion() {
    // Fewer than three points enclose nothing.
    if (outline_.size() > 2) AddFilmRegion(layer_, outline_);
    outline_.clear();
  }

  void SelectAperture(std::int64_t dCode) {
    const ApertureEntry* const entry = apertures_.Find(dCode);
    // An unknown number leaves the aperture that was chosen before.
    if (!entry) return;
    aperture_ = *entry;
    dCode_ = dCode;
  }

  void DrawArc(WorldPoint to, Length i, Length j) {
    if (!isMultiQuadrant_) {
      // The numbers have no signs: the quarter that holds both ends gives them.
      const bool isRight = to.X > position_.X, isAbove = to.Y > position_.Y;
      // Counterclockwise from (100, 0) to (0, 100) with I100J0, the end lies left and above: i
      // becomes -100, and the centre is (0, 0).
      i = isAbove == isClockwise_ ? std::abs(i) : -std::abs(i);
      j = isRight == isClockwise_ ? -std::abs(j) : std::abs(j);
    }
    const WorldPoint centre{ToLength(std::int64_t{position_.X} + i), ToLength(std::int64_t{position_.Y} + j)};
    const Length radius = ToLength(std::hypot(double(i), double(j)));
    if (radius == 0) return;
    const WorldPoint from = std::exchange(position_, to);
    if (isRegion_) return FollowArc(from, to, centre, radius);
    // Equal ends mean a full circle only in multi-quadrant mode. Otherwise an arc stays within a
    // quarter, and this one is a dot.
    if (from.X == to.X && from.Y == to.Y) {
      if (isMultiQuadrant_) return AddFilmArc(aperture_.SizeX, layer_, centre, radius, 0, 360);
      return AddFilmStroke(aperture_, layer_, from, to);
    }
    // That of a flat arc lies far from it, and a board keeps none beyond its edge.
    if (centre.X != ClampToArea(centre.X) || centre.Y != ClampToArea(centre.Y))
      return FollowArc(from, to, centre, radius);
    Real start = AngleOfPoint(from.X, from.Y, centre.X, centre.Y), end = AngleOfPoint(to.X, to.Y, centre.X, centre.Y);
    // Arcs of the board run counterclockwise.
    if (isClockwise_) std::swap(start, end);
    // An arc from 270 degrees to 0 must end at 360, not below its start.
    if (end == 0) end = 360;
    // Ends that differ but lie at the same angle are drawn as a full circle.
    if (start == end) start = 0, end = 360;
    AddFilmArc(aperture_.SizeX, layer_, centre, radius, start, end);
  }

  const std::string_view text_;
  std::size_t at_ = 0;
  bool isParameter_ = false;  // between two "%"
  const int layer_;
  int decimals_;
  int digits_ = 0;  // of a whole number, when zeros are left out at its end
  const WorldPoint shift_;
  FilmApertures apertures_;
  FilmFindings found_;
  bool isMeasuring_ = false;
  WorldPoint lowest_;
  std::vector<WorldPoint> outline_;  // of the area that is being filled
  ApertureEntry aperture_;
  std::int64_t dCode_ = 0;  // of the aperture; 0 before one was chosen
  WorldPoint position_;
  bool isExposed_ = false, isFlashing_ = false, isClockwise_ = false, isMultiQuadrant_ = false;
  bool isRegion_ = false, isIncremental_ = false, isClear_ = false;
  int groups_ = 0;  // that are open
};

}  // namespace

FilmFindings AddFilm(std::string_view film, int layer, WorldPoint shift, const std::vector<ApertureEntry>& list) {
  return FilmReader(film, layer, shift, list).Read();
}

// Layer 0 and an empty list will do, as measuring adds nothing to the board.
WorldPoint MeasureFilm(std::string_view film, WorldPoint origin) { return FilmReader(film, 0, origin, {}).Measure(); }

}  // namespace kdx
