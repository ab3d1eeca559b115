// drill_files.cpp: holes by size and place, their coordinates as the drills read them, and the tape of older machines.
#include "output/drill_files.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <cstdlib>
#include <map>
#include <vector>

#include "boarddb/board.h"
#include "boarddb/walks.h"
#include "common/dates.h"
#include "common/file_names.h"
#include "common/lengths.h"
#include "common/messages.h"
#include "common/names.h"
#include "common/progress.h"
#include "common/strings.h"
#include "common/text_lookups.h"
#include "common/texts.h"
#include "common/units.h"
#include "geometry/box_pairs.h"
#include "geometry/distances.h"
#include "platform/files.h"
#include "platform/text_file.h"

namespace kdx {

std::function<void(WorldPoint)> drillHoleWritten;

namespace {

constexpr int drillPairs = 9, largestTool = 1000;  // whole mils
constexpr Length cellSize = 15'624'843;
constexpr int cells = 65;
constexpr std::size_t largestOrderedCell = 1000;

struct Hole {
  WorldPoint Place;  // on the board
  Length Size;
  int Pair;
  int Tool;  // its size in whole mils
  int Cell;  // on the way that the drill takes
};

// It serves all holes of so many whole mils. In millimetres it is as wide as the widest of them: 0.8 mm are not 31 mil.
struct Tool {
  int Number = 0;
  Length Size = 0;
};

// Up one column of cells, down the next one.
int CellOnTheWay(WorldPoint place) {
  const int x = std::clamp(place.X / cellSize, 0, cells - 1), y = std::clamp(place.Y / cellSize, 0, cells - 1);
  return x * cells + (x % 2 ? cells - 1 - y : y);
}

// Vias, free pads, then those of components, as they stand in their lists. A via without a hole joins nothing, which
// the report tells.
std::vector<Hole> CollectHoles() {
  std::vector<Hole> holes;
  const auto add = [&](WorldPoint place, Length size, int pair, WorldPoint cell) {
    holes.push_back({place, size, pair, static_cast<int>(UnitsToWholeMils(size)), CellOnTheWay(cell)});
  };
  const auto addPad = [&](const Pad* pad, WorldPoint cell) {
    if (pad->HoleSize > 0) add({pad->X, pad->Y}, pad->HoleSize, 0, cell);
  };
  ForEachVia([&](Via* via) { add({via->X, via->Y}, via->HoleSize, via->DrillPair, {via->X, via->Y}); });
  ForEachPad([&](Pad* pad) { addPad(pad, {pad->X, pad->Y}); });
  ForEachComponent([&](Component* component) {
    const WorldPoint cell{component->X, component->Y};
    ForEachPadInList([&](Pad* pad) { addPad(pad, cell); }, component->Pads);
    ForEachViaInList([&](Via* via) { add({via->X, via->Y}, via->HoleSize, via->DrillPair, cell); }, component->Vias);
  });
  return holes;
}

// The code of tape punches.
char TapeCode(char c) {
  static const std::map<char, int> codes = [] {
    std::map<char, int> table;
    const auto row = [&](std::string_view characters, std::initializer_list<int> values) {
      auto value = values.begin();
      for (char character : characters) table[character] = *value++;
    };
    row(" %+,-./", {0x10, 0x0B, 0x70, 0x3B, 0x40, 0x6B, 0x31});
    row("0123456789", {0x20, 0x01, 0x02, 0x13, 0x04, 0x15, 0x16, 0x07, 0x08, 0x19});
    row("ABCDEFGHI", {0x61, 0x62, 0x73, 0x64, 0x75, 0x76, 0x67, 0x68, 0x79});
    row("JKLMNOPQR", {0x51, 0x52, 0x43, 0x54, 0x45, 0x46, 0x57, 0x58, 0x49});
    row("STUVWXYZ", {0x32, 0x23, 0x34, 0x25, 0x26, 0x37, 0x38, 0x29});
    return table;
  }();
  const auto code = codes.find(c);
  return static_cast<char>(code == codes.end() ? 0 : code->second);
}

class DrillRun {
 public:
  DrillRun(const std::string& reportName, std::vector<Hole> holes)
      : reportName_(reportName), holes_(std::move(holes)), inMil_(AreFilesInMil()) {}

  bool Run(TextFile& report) {
    report_ = &report;
    const TimeOfDay start = GetCurrentTime();
    const bool any = NumberTools();
    if (any) {
      WriteHeader();
      const ProgressPhase phase(LoadResourceText(144) + reportName_, static_cast<int>(holes_.size()));
      int pair = 0;
      while (pair < drillPairs && (!pairUsed_[pair] || WritePair(pair))) ++pair;
      OperationAborted = false;
      if (pair < drillPairs) TellMissingFiles(pair);
      if (pairsWritten_ > 1) {
        Rule();
        WriteTotals(allHoles_, allTravel_);
      }
      ListDuplicates();
      ListOverlaps();
    }
    ListUndrilled();
    ListOlderFiles();
    if (any) {
      report_->WriteLine();
      report_->WriteLine("Total Processing Time : " + FormatTime(ElapsedTimeOfDay(start, GetCurrentTime())));
    }
    return any;
  }

 private:
  // Three digits before the point are not enough for larger boards in millimetres.
  bool AreFilesInMil() const {
    if (IsDisplayImperial()) return true;
    const Length farthest = MmToUnits(1000);
    return std::any_of(holes_.begin(), holes_.end(), [=](const Hole& hole) {
      const WorldPoint p = Relative(hole);
      return std::abs(p.X) >= farthest || std::abs(p.Y) >= farthest;
    });
  }

  static WorldPoint Relative(const Hole& hole) { return {hole.Place.X - GetOriginX(), hole.Place.Y - GetOriginY()}; }
  static bool IsDrilled(const Hole& hole) { return hole.Tool >= 1 && hole.Tool <= largestTool; }

  bool NumberTools() {
    std::stable_sort(holes_.begin(), holes_.end(), [](const Hole& a, const Hole& b) {
      return std::tie(a.Pair, a.Tool, a.Cell) < std::tie(b.Pair, b.Tool, b.Cell);
    });
    for (const Hole& hole : holes_) {
      if (!IsDrilled(hole)) continue;
      Tool& tool = tools_[hole.Tool];
      tool.Size = inMil_ ? Mil(hole.Tool) : std::max(tool.Size, hole.Size);
      pairUsed_[hole.Pair] = true;
    }
    int number = 0;
    for (auto& [mils, tool] : tools_) tool.Number = ++number;
    return number > 0;
  }

  std::string AsciiName(int pair) const {
    return ChangeFileExtension(reportName_, pair ? "TX" + std::to_string(pair) : "TXT");
  }
  std::string TapeName(int pair) const {
    return ChangeFileExtension(reportName_, pair ? "DR" + std::to_string(pair) : "DRL");
  }

  // From this pair on.
  void TellMissingFiles(int pair) {
    std::string missing = isAsciiWritten_ ? "" : ExtractFileName(AsciiName(pair)) + ", ";
    missing += ExtractFileName(TapeName(pair));
    while (++pair < drillPairs)
      if (pairUsed_[pair]) missing += ", " + ExtractFileName(AsciiName(pair)) + ", " + ExtractFileName(TapeName(pair));
    const std::string text = "NC Drill stopped. Files not written : " + missing;
    report_->WriteLine();
    report_->WriteLine(text);
    ShowStopMessage(text);
  }

  // False when its files could not be completed; those that were there stay.
  bool WritePair(int pair) {
    const std::string asciiName = AsciiName(pair), tapeName = TapeName(pair);
    isAsciiWritten_ = false;
    TextFile ascii;
    FileWriter tape;
    ascii_ = &ascii;
    tape_ = &tape;
    if (!ascii.Create(asciiName) || !tape.Open(tapeName)) {
      CheckIoError();
      return false;
    }
    SetProgressCaption(LoadResourceText(144) + asciiName);

    const auto first = std::find_if(holes_.begin(), holes_.end(),
                                    [=](const Hole& hole) { return hole.Pair == pair && IsDrilled(hole); });
    const auto last =
        std::find_if(first, holes_.end(), [=](const Hole& hole) { return hole.Pair != pair || !IsDrilled(hole); });
    if (inMil_) Write("M72");
    Write("M48");
    Write(inMil_ ? "INCH,LZ" : "METRIC,LZ");
    if (!inMil_) Write("M71");  // some programs complain when it comes before the form of the numbers
    for (auto hole = first; hole != last; ++hole)
      if (hole == first || hole->Tool != (hole - 1)->Tool)
        Write("T" + std::to_string(tools_[hole->Tool].Number) + "F00S00C" + Diameter(tools_[hole->Tool].Size));
    Write("%");
    WritePairHeader(pair, asciiName, tapeName);

    fileHoles_ = 0;
    fileTravel_ = 0;
    for (auto hole = first; hole != last && !OperationAborted;) {
      const auto end = std::find_if(hole, last, [=](const Hole& other) { return other.Tool != hole->Tool; });
      WriteTool(&*hole, &*hole + (end - hole));
      hole = end;
    }
    Write("M30");
    if (OperationAborted) {
      ascii.Discard();
      tape.Discard();
      return false;
    }
    isAsciiWritten_ = ascii.Close();
    const bool written = isAsciiWritten_ && tape.Close();
    CheckIoError();
    if (!written) return false;
    ++pairsWritten_;
    allHoles_ += fileHoles_;
    allTravel_ += fileTravel_;
    Rule();
    WriteTotals(fileHoles_, fileTravel_);
    return true;
  }

  std::string Diameter(Length size) const {
    return FormatFixed(inMil_ ? UnitsToMils(size) / 1000 : UnitsToMm(size), 3);
  }

  void WriteTool(Hole* first, Hole* last) {
    const auto [tool, size] = tools_[first->Tool];
    Write((tool < 10 ? "T0" : "T") + std::to_string(tool));
    last_ = {0, 0};
    toolHoles_ = 0;
    toolTravel_ = 0;
    for (Hole* cell = first; cell != last && !OperationAborted;) {
      Hole* const end = std::find_if(cell, last, [=](const Hole& hole) { return hole.Cell != cell->Cell; });
      if (static_cast<std::size_t>(end - cell) <= largestOrderedCell) OrderCell(cell, end);
      for (; cell != end; ++cell) WriteHole(*cell);
    }
    fileTravel_ += toolTravel_;
    report_->WriteLine(PadRightTo("T" + std::to_string(tool), 10) +
                       PadRightTo(InBothUnits([size = size](bool inMil) { return FormatLengthIn(size, inMil); }), 25) +
                       PadRightTo(LongToStr(toolHoles_), 10) + Travel(toolTravel_));
  }

  // From the last hole on to the nearest one.
  void OrderCell(Hole* first, Hole* last) const {
    WorldPoint at = last_;
    for (; first != last; ++first) {
      Hole* nearest = first;
      std::int64_t best = std::numeric_limits<std::int64_t>::max();
      for (Hole* hole = first; hole != last; ++hole) {
        const WorldPoint p = Relative(*hole);
        if (const std::int64_t distance = ManhattanDistance(p.X, p.Y, at.X, at.Y); distance < best) {
          best = distance;
          nearest = hole;
        }
      }
      std::rotate(first, nearest, nearest + 1);
      at = Relative(*first);
    }
  }

  void WriteHole(const Hole& hole) {
    const WorldPoint place = Relative(hole);
    const std::string x = "X" + Coordinate(place.X), y = "Y" + Coordinate(place.Y);
    const bool first = toolHoles_ == 0;
    StepProgress();
    // For the drill they are where they are written.
    const bool sameX = !first && x == lastX_, sameY = !first && y == lastY_;
    if (sameX && sameY) {
      duplicates_.push_back(place);
      return;
    }
    Write((sameX ? "" : x) + (sameY ? "" : y));
    lastX_ = x;
    lastY_ = y;
    if (drillHoleWritten) drillHoleWritten(hole.Place);
    toolTravel_ += std::nearbyint(Distance(place.X, place.Y, last_.X, last_.Y));
    ++toolHoles_;
    ++fileHoles_;
    last_ = place;
  }

  // All leading digits, no trailing zeros.
  std::string Coordinate(Length value) const {
    const double magnitude = std::abs(static_cast<double>(value));
    const auto number =
        static_cast<std::int64_t>(std::nearbyint(inMil_ ? magnitude / unitsPerMil : magnitude / unitsPerMil * 25.4));
    if (number == 0) return "0";
    std::string digits = PadLeftWith(LongToStr(number), '0', inMil_ ? 5 : 6);
    digits.erase(digits.find_last_not_of('0') + 1);
    return (value < 0 ? "-" : "") + digits;
  }

  void Write(const std::string& line) {
    ascii_->WriteLine(line);
    std::string punched;
    for (char c : line)
      if (const char code = TapeCode(c)) punched += code;
    tape_->Write(punched + '\x80');
  }

  // --- The report

  void Rule() { report_->WriteLine(RepeatChar('-', 75)); }

  void WriteHeader() {
    Rule();
    report_->WriteLine(LoadResourceText(237) + " " + GetBoardFileName() + "   " + CurrentDateText() + "  " +
                       CurrentTimeText());
    Rule();
    report_->WriteLine();
  }

  void WritePairHeader(int pair, const std::string& asciiName, const std::string& tapeName) {
    report_->WriteLine();
    report_->WriteLine();
    report_->WriteLine("Layer Pair : " + GetLayerPairName(pair + 1));
    report_->WriteLine("ASCII File : " + asciiName);
    report_->WriteLine("EIA File   : " + tapeName);
    report_->WriteLine();
    report_->WriteLine(LoadResourceText(236));
    Rule();
  }

  template <class Format>
  static std::string InBothUnits(Format format) {
    const bool inMil = IsDisplayImperial();
    return format(inMil) + " (" + format(!inMil) + ")";
  }
  static std::string Travel(double units) {
    return InBothUnits([=](bool inInches) {
      const double mils = units / unitsPerMil;
      return inInches ? FormatFixed(mils / 1000, 3) + " Inch" : FormatFixed(mils * 0.0254, 3) + " mm";
    });
  }
  void WriteTotals(int holes, double travel) {
    report_->WriteLine(PadRightTo(LoadResourceText(408), 10) + RepeatChar(' ', 25) + PadRightTo(LongToStr(holes), 10) +
                       Travel(travel));
  }

  void ListDuplicates() {
    if (duplicates_.empty()) return;
    report_->WriteLine();
    report_->WriteLine("Two holes at same point : " + LongToStr(static_cast<std::int64_t>(duplicates_.size())));
    report_->WriteLine("-----------------------");
    for (const WorldPoint& place : duplicates_) report_->WriteLine(Place(place));
  }
  // A drill that slips into another hole breaks. Within each other they do no harm.
  void ListOverlaps() {
    std::vector<WorldBox> boxes;
    for (const Hole& hole : holes_)
      boxes.push_back(GrowBox({hole.Place.X, hole.Place.Y, hole.Place.X, hole.Place.Y}, hole.Size / 2));
    std::vector<std::pair<int, int>> overlaps;
    ForEachBoxPair(boxes, [&](int i, int k) {
      const Hole &a = holes_[i], &b = holes_[k];
      const Real apart = Distance(a.Place.X, a.Place.Y, b.Place.X, b.Place.Y);
      const bool canMeet = a.Pair == b.Pair || a.Pair == 0 || b.Pair == 0;
      if (canMeet && IsDrilled(a) && IsDrilled(b) && 2 * apart < Real(a.Size) + b.Size &&
          2 * apart > std::abs(Real(a.Size) - b.Size) + unitsPerMil)
        overlaps.push_back(std::minmax(i, k));
    });
    if (overlaps.empty()) return;
    std::ranges::sort(overlaps);
    report_->WriteLine();
    report_->WriteLine("Holes that overlap : " + LongToStr(static_cast<std::int64_t>(overlaps.size())));
    report_->WriteLine("------------------");
    for (const auto& [i, k] : overlaps)
      report_->WriteLine(Place(Relative(holes_[i])) + " and " + Place(Relative(holes_[k])));
  }
  static std::string Place(WorldPoint place) {
    return LongToStr(UnitsToWholeMils(place.X)) + "," + LongToStr(UnitsToWholeMils(place.Y));
  }

  void ListUndrilled() {
    const auto count = std::count_if(holes_.begin(), holes_.end(), [](const Hole& hole) { return !IsDrilled(hole); });
    if (!count) return;
    report_->WriteLine();
    report_->WriteLine("Holes not drilled : " + LongToStr(count));
    for (const Hole& hole : holes_)
      if (!IsDrilled(hole))
        report_->WriteLine(Place(Relative(hole)) + "," + FormatLengthIn(hole.Size, IsDisplayImperial()));
  }

  // Of pairs that have no holes any more.
  void ListOlderFiles() {
    std::string names;
    for (int pair = 0; pair < drillPairs; ++pair)
      for (const std::string& name : {AsciiName(pair), TapeName(pair)})
        if (!pairUsed_[pair] && FileExists(name)) names += (names.empty() ? "" : ", ") + ExtractFileName(name);
    if (names.empty()) return;
    report_->WriteLine();
    report_->WriteLine("Files of an earlier run, not written now : " + names);
  }

  const std::string reportName_;
  std::vector<Hole> holes_;  // by pair, tool and cell
  const bool inMil_;
  std::map<int, Tool> tools_;  // by whole mils
  std::array<bool, drillPairs> pairUsed_{};
  bool isAsciiWritten_ = false;  // of the last pair
  TextFile *report_ = nullptr, *ascii_ = nullptr;
  FileWriter* tape_ = nullptr;
  WorldPoint last_;
  std::string lastX_, lastY_;  // as written
  std::vector<WorldPoint> duplicates_;
  int toolHoles_ = 0, fileHoles_ = 0, allHoles_ = 0, pairsWritten_ = 0;
  double toolTravel_ = 0, fileTravel_ = 0, allTravel_ = 0;
};

}  // namespace

bool WriteDrillFiles(const std::string& reportName) {
  TextFile report(TextEncoding::Utf8);
  if (!report.Create(reportName)) {
    CheckIoError();
    return false;
  }
  const bool any = DrillRun(reportName, CollectHoles()).Run(report);
  CloseWrittenFile(report);
  return any;
}

}  // namespace kdx
