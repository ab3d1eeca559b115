// drill_files.cpp: holes by size and place, the way from one to the next, and the report.
#include "output/drill_files.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <cstdlib>
#include <map>
#include <span>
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
#include "output/drill_program.h"
#include "platform/files.h"
#include "platform/text_file.h"

namespace kdx {

// Turns the holes of the board into drill files, one text and one tape file for each layer pair in
// use, and a report. DrillRun collects the holes, and NumberTools sorts them by pair, tool and
// cell; the writing methods rely on that order, as they cut the list into runs of equal values.
// Counts and travel add up from tool to pair to the whole. A function in this slot gets the board
// position of each hole written.
std::function<void(WorldPoint)> drillHoleWritten;

namespace {

constexpr int drillPairs = 9, largestTool = 1000;  // whole mils
constexpr Length cellSize = 15'624'843;
constexpr int cells = 65;
// OrderCell compares each hole with all that remain, about 500,000 distances for 1000 holes.
// Fuller cells keep the order of the lists.
constexpr std::size_t largestOrderedCell = 1000;

struct Hole {
  WorldPoint Place;  // on the board
  Length Size;
  int Pair;
  int Tool;  // its size in whole mils
  int Cell;  // on the way that the drill takes
};

struct Tally {
  int Holes = 0;
  double Travel = 0;

  void Add(const Tally& other) {
    Holes += other.Holes;
    Travel += other.Travel;
  }
};

// Up one column of cells, down the next one.
int CellOnTheWay(WorldPoint place) {
  // Places outside the grid fall into its border cells.
  const int x = std::clamp(place.X / cellSize, 0, cells - 1), y = std::clamp(place.Y / cellSize, 0, cells - 1);
  // Column 0 ends at its top with cell 64, and the top of column 1 is cell 65, so the way goes on
  // next door instead of jumping back to the bottom.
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
    // Holes of pads belong to pair 0.
    if (pad->HoleSize > 0) add({pad->X, pad->Y}, pad->HoleSize, 0, cell);
  };
  ForEachVia([&](Via* via) { add({via->X, via->Y}, via->HoleSize, via->DrillPair, {via->X, via->Y}); });
  ForEachPad([&](Pad* pad) { addPad(pad, {pad->X, pad->Y}); });
  ForEachComponent([&](Component* component) {
    // All holes of a component get the cell of its reference place, so within one tool they are
    // not split up by the grid.
    const WorldPoint cell{component->X, component->Y};
    ForEachPadInList([&](Pad* pad) { addPad(pad, cell); }, component->Pads);
    ForEachViaInList([&](Via* via) { add({via->X, via->Y}, via->HoleSize, via->DrillPair, cell); }, component->Vias);
  });
  return holes;
}

class DrillRun {
 public:
  // Members are initialised in the order of their declaration: holes_ has to stay ahead of inMil_,
  // because AreFilesInMil looks through the holes.
  DrillRun(const std::string& reportName, TextFile& report)
      : reportName_(reportName), report_(report), holes_(CollectHoles()), inMil_(AreFilesInMil()) {}

  bool Run() {
    const TimeOfDay start = GetCurrentTime();
    const bool any = NumberTools();
    if (any) {
      WriteHeader();
      const ProgressPhase phase(LoadResourceText(144) + reportName_, static_cast<int>(holes_.size()));
      // The loop passes over unused pairs and stops at the first one that could not be completed,
      // so a number below drillPairs afterwards means that files are missing.
      int pair = 0;
      while (pair < drillPairs && (!pairUsed_[pair] || WritePair(pair))) ++pair;
      // An abort ends the drill files, not the report: totals and lists still follow.
      OperationAborted = false;
      if (pair < drillPairs) TellMissingFiles(pair);
      // With a single pair these totals would repeat its own.
      if (pairsWritten_ > 1) {
        Rule();
        WriteTotals(all_);
      }
      ListDuplicates();
      ListOverlaps();
    }
    ListUndrilled();
    ListOlderFiles();
    if (any) {
      report_.WriteLine();
      report_.WriteLine("Total Processing Time : " + FormatTime(ElapsedTimeOfDay(start, GetCurrentTime())));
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
    // The sort is stable, so holes equal in all three keep the order of the lists.
    std::stable_sort(holes_.begin(), holes_.end(), [](const Hole& a, const Hole& b) {
      return std::tie(a.Pair, a.Tool, a.Cell) < std::tie(b.Pair, b.Tool, b.Cell);
    });
    for (const Hole& hole : holes_) {
      if (!IsDrilled(hole)) continue;
      DrillTool& tool = tools_[hole.Tool];
      tool.Size = inMil_ ? Mil(hole.Tool) : std::max(tool.Size, hole.Size);
      pairUsed_[hole.Pair] = true;
    }
    int number = 0;
    // Numbered by ascending size over all pairs together: 20, 28 and 40 mil become 1, 2 and 3. A
    // pair without 28 mil holes uses T1 and T3.
    for (auto& [mils, tool] : tools_) tool.Number = ++number;
    return number > 0;
  }

  std::string TextName(int pair) const {
    // Pair 0 gets TXT and DRL, pair 3 gets TX3 and DR3.
    return ChangeFileExtension(reportName_, pair ? "TX" + std::to_string(pair) : "TXT");
  }
  std::string TapeName(int pair) const {
    return ChangeFileExtension(reportName_, pair ? "DR" + std::to_string(pair) : "DRL");
  }

  // From this pair on.
  void TellMissingFiles(int pair) {
    // The text file of the pair that stopped may be complete although its tape is not; then only
    // the tape is named.
    std::string missing = isTextWritten_ ? "" : ExtractFileName(TextName(pair)) + ", ";
    missing += ExtractFileName(TapeName(pair));
    while (++pair < drillPairs)
      if (pairUsed_[pair]) missing += ", " + ExtractFileName(TextName(pair)) + ", " + ExtractFileName(TapeName(pair));
    const std::string text = "NC Drill stopped. Files not written : " + missing;
    report_.WriteLine();
    report_.WriteLine(text);
    ShowStopMessage(text);
  }

  // False when its files could not be completed; those that were there stay.
  bool WritePair(int pair) {
    const std::string textName = TextName(pair), tapeName = TapeName(pair);
    // Reset before Create, or a failure there would leave the answer of the pair before.
    isTextWritten_ = false;
    DrillProgram program(inMil_);
    if (!program.Create(textName, tapeName)) {
      CheckIoError();
      return false;
    }
    SetProgressCaption(LoadResourceText(144) + textName);
    WritePairHeader(pair, textName, tapeName);

    const auto isDrilledHere = [=](const Hole& hole) { return hole.Pair == pair && IsDrilled(hole); };
    // Within a pair, holes too small for a tool are sorted to the front and those too large to the
    // end, so the drilled ones form one unbroken run.
    const auto first = std::ranges::find_if(holes_, isDrilledHere);
    const std::span<Hole> holes(first, std::find_if_not(first, holes_.end(), isDrilledHere));
    program.Begin(ToolsFor(holes));
    Tally tally;
    for (std::size_t done = 0; done < holes.size() && !OperationAborted;) {
      const std::span<Hole> alike = FirstAlike(holes.subspan(done), &Hole::Tool);
      tally.Add(WriteTool(program, alike));
      done += alike.size();
    }
    program.End();
    // Neither file has been closed as complete here and isTextWritten_ is still false, so both are
    // named as missing.
    if (OperationAborted) return false;
    isTextWritten_ = program.CloseText();
    // The tape is closed only after the text has succeeded.
    const bool written = isTextWritten_ && program.CloseTape();
    CheckIoError();
    if (!written) return false;
    ++pairsWritten_;
    all_.Add(tally);
    Rule();
    WriteTotals(tally);
    return true;
  }

  // Those at the start that have this in common.
  static std::span<Hole> FirstAlike(std::span<Hole> holes, int Hole::*field) {
    // Compares with the first hole, so the span must not be empty; the loops that call this make
    // sure of it.
    const auto end = std::ranges::find_if(holes, [&](const Hole& hole) { return hole.*field != holes[0].*field; });
    return {holes.begin(), end};
  }

  std::vector<DrillTool> ToolsFor(std::span<const Hole> holes) const {
    std::vector<DrillTool> tools;
    for (const Hole& hole : holes) {
      const DrillTool& tool = tools_.at(hole.Tool);
      // Equal tools lie side by side, so a look at the last entry is enough to list each once.
      if (tools.empty() || tools.back().Number != tool.Number) tools.push_back(tool);
    }
    return tools;
  }

  Tally WriteTool(DrillProgram& program, std::span<Hole> holes) {
    const DrillTool& tool = tools_.at(holes[0].Tool);
    program.SelectTool(tool.Number);
    // Each tool starts from the origin, and its travel includes the way from there to its first
    // hole.
    last_ = {0, 0};
    Tally tally;
    for (std::size_t done = 0; done < holes.size() && !OperationAborted;) {
      const std::span<Hole> cell = FirstAlike(holes.subspan(done), &Hole::Cell);
      // Must happen just before this cell is written: the order starts from last_, which WriteHole
      // moves along.
      if (cell.size() <= largestOrderedCell) OrderCell(cell);
      for (const Hole& hole : cell) WriteHole(program, hole, tally);
      done += cell.size();
    }
    report_.WriteLine(PadRightTo("T" + std::to_string(tool.Number), 10) +
                      PadRightTo(InBothUnits([&](bool inMil) { return FormatLengthIn(tool.Size, inMil); }), 25) +
                      PadRightTo(LongToStr(tally.Holes), 10) + Travel(tally.Travel));
    return tally;
  }

  // From the last hole on to the nearest one.
  void OrderCell(std::span<Hole> holes) const {
    WorldPoint at = last_;
    for (auto next = holes.begin(); next != holes.end(); ++next) {
      const auto distance = [&](const Hole& hole) {
        const WorldPoint place = Relative(hole);
        return ManhattanDistance(place.X, place.Y, at.X, at.Y);
      };
      const auto nearest = std::ranges::min_element(next, holes.end(), {}, distance);
      // Brings the nearest hole to the front and moves those before it back by one, in their old
      // order. With distances 5, 9 and 2, the third goes first, and the search is repeated from
      // there.
      std::rotate(next, nearest, nearest + 1);
      at = Relative(*next);
    }
  }

  void WriteHole(DrillProgram& program, const Hole& hole, Tally& tally) {
    const WorldPoint place = Relative(hole);
    StepProgress();
    // A refused hole is listed as a duplicate; it adds neither to the count nor to the travel, and
    // last_ stays where it was.
    if (!program.Drill(place)) {
      duplicates_.push_back(place);
      return;
    }
    // This one gets the place on the board; the files and the report use places relative to the
    // origin.
    if (drillHoleWritten) drillHoleWritten(hole.Place);
    tally.Add({1, std::nearbyint(Distance(place.X, place.Y, last_.X, last_.Y))});
    last_ = place;
  }

  // --- The report

  void Rule() { report_.WriteLine(RepeatChar('-', 75)); }

  void WriteHeader() {
    Rule();
    report_.WriteLine(LoadResourceText(237) + " " + GetBoardFileName() + "   " + CurrentDateText() + "  " +
                      CurrentTimeText());
    Rule();
    report_.WriteLine();
  }

  void WritePairHeader(int pair, const std::string& textName, const std::string& tapeName) {
    report_.WriteLine();
    report_.WriteLine();
    report_.WriteLine("Layer Pair : " + GetLayerPairName(pair + 1));
    report_.WriteLine("ASCII File : " + textName);
    report_.WriteLine("EIA File   : " + tapeName);
    report_.WriteLine();
    report_.WriteLine(LoadResourceText(236));
    Rule();
  }

  template <class Format>
  static std::string InBothUnits(Format format) {
    const bool inMil = IsDisplayImperial();
    // The unit of the display comes first, the other one in brackets.
    return format(inMil) + " (" + format(!inMil) + ")";
  }
  static std::string Travel(double units) {
    return InBothUnits([=](bool inInches) {
      // 1000 mils give 1.000 Inch and 25.400 mm.
      const double mils = units / unitsPerMil;
      return inInches ? FormatFixed(mils / 1000, 3) + " Inch" : FormatFixed(mils * 0.0254, 3) + " mm";
    });
  }
  void WriteTotals(const Tally& tally) {
    report_.WriteLine(PadRightTo(LoadResourceText(408), 10) + RepeatChar(' ', 25) +
                      PadRightTo(LongToStr(tally.Holes), 10) + Travel(tally.Travel));
  }

  void ListDuplicates() {
    if (duplicates_.empty()) return;
    report_.WriteLine();
    report_.WriteLine("Two holes at same point : " + LongToStr(static_cast<std::int64_t>(duplicates_.size())));
    report_.WriteLine("-----------------------");
    for (const WorldPoint& place : duplicates_) report_.WriteLine(Place(place));
  }
  // A drill that slips into another hole breaks. Within each other they do no harm.
  void ListOverlaps() {
    std::vector<NumberedBox> boxes;
    for (int i = 0; i < int(holes_.size()); ++i) {
      const auto [x, y] = holes_[i].Place;
      // Holes can touch only if the squares around them do, so just those pairs are measured. The
      // numbers are positions in holes_, whose order must not change until the list is written.
      boxes.push_back({GrowBox({x, y, x, y}, holes_[i].Size / 2), i});
    }
    std::vector<std::pair<int, int>> overlaps;
    ForEachBoxPair(boxes, [&](int i, int k) {
      const Hole &a = holes_[i], &b = holes_[k];
      const Real apart = Distance(a.Place.X, a.Place.Y, b.Place.X, b.Place.Y);
      // Pair 0 can meet the holes of every pair; two other pairs are not compared with each other.
      const bool canMeet = a.Pair == b.Pair || a.Pair == 0 || b.Pair == 0;
      // Sizes are diameters, so twice the distance is compared. Holes of 40 and 30 mil with
      // centres 20 mil apart are listed, as 40 is less than 70 and more than 11. At 5 mil the 10
      // is not more than 11, and the small hole counts as lying inside the large one.
      if (canMeet && IsDrilled(a) && IsDrilled(b) && 2 * apart < Real(a.Size) + b.Size &&
          2 * apart > std::abs(Real(a.Size) - b.Size) + unitsPerMil)
        overlaps.push_back(std::minmax(i, k));
    });
    if (overlaps.empty()) return;
    // Sorted, the list follows the order of holes_ and not that in which the pairs were found.
    std::ranges::sort(overlaps);
    report_.WriteLine();
    report_.WriteLine("Holes that overlap : " + LongToStr(static_cast<std::int64_t>(overlaps.size())));
    report_.WriteLine("------------------");
    for (const auto& [i, k] : overlaps)
      report_.WriteLine(Place(Relative(holes_[i])) + " and " + Place(Relative(holes_[k])));
  }
  static std::string Place(WorldPoint place) {
    return FormatLengthIn(place.X, IsDisplayImperial()) + "," + FormatLengthIn(place.Y, IsDisplayImperial());
  }

  void ListUndrilled() {
    // Holes below 1 or above 1000 whole mils have no tool. Vias without a hole turn up here too.
    const auto count = std::count_if(holes_.begin(), holes_.end(), [](const Hole& hole) { return !IsDrilled(hole); });
    if (!count) return;
    report_.WriteLine();
    report_.WriteLine("Holes not drilled : " + LongToStr(count));
    for (const Hole& hole : holes_)
      if (!IsDrilled(hole))
        report_.WriteLine(Place(Relative(hole)) + "," + FormatLengthIn(hole.Size, IsDisplayImperial()));
  }

  // Of pairs that have no holes any more.
  void ListOlderFiles() {
    std::string names;
    for (int pair = 0; pair < drillPairs; ++pair)
      for (const std::string& name : {TextName(pair), TapeName(pair)})
        if (!pairUsed_[pair] && FileExists(name)) names += (names.empty() ? "" : ", ") + ExtractFileName(name);
    if (names.empty()) return;
    report_.WriteLine();
    report_.WriteLine("Files of an earlier run, not written now : " + names);
  }

  const std::string reportName_;
  TextFile& report_;
  std::vector<Hole> holes_;  // by pair, tool and cell
  const bool inMil_;
  // By whole mils: each serves all holes of so many. In millimetres it is as wide as the widest of them: 0.8 mm are not
  // 31 mil.
  std::map<int, DrillTool> tools_;
  std::array<bool, drillPairs> pairUsed_{};
  bool isTextWritten_ = false;  // of the last pair
  // Relative to the origin, like the places given to the drill program.
  WorldPoint last_;
  std::vector<WorldPoint> duplicates_;
  int pairsWritten_ = 0;
  Tally all_;
};

}  // namespace

bool WriteDrillFiles(const std::string& reportName) {
  TextFile report(TextEncoding::Utf8);
  if (!report.Create(reportName)) {
    CheckIoError();
    return false;
  }
  // True as soon as there was a hole to drill, even if the files of some pair could not be
  // completed.
  const bool any = DrillRun(reportName, report).Run();
  CloseWrittenFile(report);
  return any;
}

}  // namespace kdx
