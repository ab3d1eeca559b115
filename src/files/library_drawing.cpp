// library_drawing.cpp: turns lines such as "pads 1-4 round 60 60 32 0 0 0 -100" into primitives.
#include "files/library_drawing.h"

#include <string>
#include <vector>

#include "boarddb/templates.h"
#include "common/strings.h"
#include "common/units.h"
#include "files/pattern_records.h"
#include "platform/resources.h"

namespace kdx {
namespace {

// Builds a library from text, line by line. A line that starts in the first column opens a pattern
// of that name, and an indented one adds primitives to it. Draw passes indented lines to DrawLine,
// which gathers their numbers in numbers_ and writes tracks, arcs or pads to writer_. A pattern
// reaches the library only when the next one begins or the text ends. One bad line, or a full
// library, makes the whole result nothing.
constexpr Length overlayWidth = Mil(8);

// An object draws one text, as its library is moved out at the end. The unit, the name and the
// writer last from line to line, while numbers_ holds those of the current line alone.
class LibraryDrawing {
 public:
  std::optional<LibraryImage> Draw(std::string_view text) {
    while (!text.empty()) {
      const std::string_view line = TakeLine(text);
      // A '#' counts as a remark in the first column only; behind a space it would be an unknown
      // command and end the drawing.
      if (line.empty() || line[0] == '#') continue;
      // The unit holds until the next such line, across patterns too.
      if (line == "mil" || line == "mm")
        unit_ = line == "mm" ? unitsPerMm : unitsPerMil;
      else if (line[0] != ' ')
        Begin(line);
      else if (!DrawLine(line))
        return std::nullopt;
    }
    // No further name follows the last pattern, so it is stored here.
    Begin("");
    if (isFull_) return std::nullopt;
    return std::move(library_);
  }

 private:
  // Stores the pattern before it.
  void Begin(std::string_view name) {
    // A name without primitives stores nothing. When a name comes twice, Store puts the later
    // pattern in place of the earlier one.
    if (writer_.Count() > 0) isFull_ |= !library_.Store(name_, writer_.Count(), writer_.Body());
    writer_ = PatternWriter(WorldPoint());
    name_ = name;
  }

  bool DrawLine(std::string_view line) {
    const std::string_view command = TakeWord(line);
    // Pads come before TakeNumbers because their first two words, names and shape, are no numbers.
    if (command == "pads") return DrawPads(line);
    if (!TakeNumbers(line)) return false;
    if (command == "line") return DrawPolyline();
    if (command == "box" && numbers_.size() == 4) {
      const std::vector<double> n = numbers_;
      // Two opposite corners become a closed outline of five points: "box 0 0 100 50" runs 0 0,
      // 100 0, 100 50, 0 50 and back to 0 0.
      numbers_ = {n[0], n[1], n[2], n[1], n[2], n[3], n[0], n[3], n[0], n[1]};
      return DrawPolyline();
    }
    if (command == "slot" && numbers_.size() == 5) {
      DrawTrack(0, Units(4), FirstMechanicalLayer);
      return true;
    }
    if (command != "arc" || numbers_.size() != 5) return false;
    Arc arc = ArcTemplate;
    arc.X = Units(0);
    arc.Y = Units(1);
    arc.Radius = Units(2);
    // Angles are taken as they stand; the unit applies to lengths alone.
    arc.StartAngle = numbers_[3];
    arc.EndAngle = numbers_[4];
    arc.Width = overlayWidth;
    arc.Layer = TopOverlayLayer;
    writer_.Write(&arc);
    return true;
  }

  bool DrawPolyline() {
    // Each point starts a track to the next, so six numbers give two tracks. An odd or too short
    // list is refused only afterwards, which does no harm as the whole drawing is then dropped.
    for (size_t i = 0; i + 3 < numbers_.size(); i += 2) DrawTrack(i, overlayWidth, TopOverlayLayer);
    return numbers_.size() >= 4 && numbers_.size() % 2 == 0;
  }

  // Its ends are the four numbers from this one on.
  void DrawTrack(size_t first, Length width, int layer) {
    Track track = TrackTemplate;
    track.X1 = Units(first);
    track.Y1 = Units(first + 1);
    track.X2 = Units(first + 2);
    track.Y2 = Units(first + 3);
    track.Width = width;
    track.Layer = static_cast<std::int16_t>(layer);
    writer_.Write(&track);
  }

  // The numbers are width, height, hole, x and y of the first pad, and optionally the step in x
  // and y. "pads 1-4 round 60 60 32 0 0 0 -100" puts four pads at y 0, -100, -200 and -300.
  bool DrawPads(std::string_view line) {
    const std::string names(TakeWord(line));
    const std::string_view shape = TakeWord(line);
    if (!TakeNumbers(line) || (numbers_.size() != 5 && numbers_.size() != 7)) return false;
    // With five numbers the two steps become 0.
    numbers_.resize(7);
    Pad pad = PadTemplate;
    pad.TopShape = shape == "rect" ? RectangularShape : shape == "oct" ? OctagonalShape : RoundShape;
    pad.MidShape = pad.BottomShape = pad.TopShape;
    pad.TopSizeX = pad.MidSizeX = pad.BottomSizeX = Units(0);
    pad.TopSizeY = pad.MidSizeY = pad.BottomSizeY = Units(1);
    pad.HoleSize = Units(2);
    // A pad with a hole goes through all layers, one without lies on the top layer.
    pad.Layer = pad.HoleSize > 0 ? MultiLayer : TopLayer;
    int count = 0;
    for (const std::string& name : NamesOf(names)) {
      pad.Name = name;
      // Each place is worked out from the first pad and not from the one before, so rounding
      // doesn't add up along a row.
      pad.X = ToLength((numbers_[3] + count * numbers_[5]) * unit_);
      pad.Y = ToLength((numbers_[4] + count * numbers_[6]) * unit_);
      writer_.Write(&pad);
      ++count;
    }
    return count > 0;
  }

  // "A", "1-8" or every second one, "1-7/2".
  static std::vector<std::string> NamesOf(const std::string& names) {
    const size_t dash = names.find('-'), slash = std::min(names.find('/'), names.size());
    if (dash == names.npos) return {names};
    // "1-7/2" gives 1, 3, 5 and 7. A range that runs downwards, or a step that can't be read,
    // gives no names, and DrawPads then refuses the line.
    const int first = StrToInt(names.substr(0, dash)).value_or(0);
    const int last = StrToInt(names.substr(dash + 1, slash - dash - 1)).value_or(0);
    const int step = slash < names.size() ? StrToInt(names.substr(slash + 1)).value_or(0) : 1;
    std::vector<std::string> all;
    for (int n = first; n <= last && step > 0; n += step) all.push_back(LongToStr(n));
    return all;
  }

  // Cuts the next word off the front of the caller's line; an empty word means that the line is
  // used up.
  static std::string_view TakeWord(std::string_view& line) {
    line.remove_prefix(std::min(line.find_first_not_of(' '), line.size()));
    const std::string_view word = line.substr(0, line.find(' '));
    line.remove_prefix(word.size());
    return word;
  }

  bool TakeNumbers(std::string_view line) {
    numbers_.clear();
    for (std::string_view word = TakeWord(line); !word.empty(); word = TakeWord(line)) {
      const std::optional<double> number = ParseNumber(word);
      if (!number) return false;
      numbers_.push_back(*number);
    }
    return true;
  }

  // The place isn't checked: callers count numbers_ first.
  Length Units(size_t place) const { return ToLength(numbers_[place] * unit_); }

  LibraryImage library_;
  PatternWriter writer_{WorldPoint()};
  std::string name_;
  double unit_ = unitsPerMil;
  std::vector<double> numbers_;
  bool isFull_ = false;
};

}  // namespace

std::optional<LibraryImage> DrawLibrary(std::string_view text) { return LibraryDrawing().Draw(text); }

}  // namespace kdx
