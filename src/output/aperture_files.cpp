// aperture_files.cpp: reads and writes lists of apertures.
#include "output/aperture_files.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <optional>
#include <string_view>
#include <utility>

#include "boarddb/board.h"
#include "boarddb/settings.h"
#include "common/file_at_fault.h"
#include "common/messages.h"
#include "common/strings.h"
#include "common/value_scope.h"
#include "output/aperture_table.h"
#include "platform/text_file.h"

namespace kdx {

namespace {

// Turns lists of apertures in text into entries of ApertureTable and back, and writes the entries
// as Gerber definitions for a film. TakeField shortens the line with each field it cuts off, so
// ParseAperture has to ask for them in the order of the file. Writing looks up words by the stored
// numbers, so the order of both word tables matters. In a film, reliefs become macros, which stand
// before the definitions that name them.
struct ShapeWord {
  std::string_view word;
  int shape;
};

// The first one of a shape is written.
constexpr ShapeWord shapeWords[] = {{"ROUNDED", RoundShape},       {"RECTANGULAR", RectangularShape},
                                    {"OCTAGONAL", OctagonalShape}, {"RELIEF", ReliefShape},
                                    {"SQUARE", RectangularShape},  {"CIRCULAR", RoundShape},
                                    {"MOIRE", RoundShape},         {"TARGET", RoundShape},
                                    {"ROUNDRECT", RoundShape}};
constexpr std::array<std::string_view, 3> useWords = {"MULTI", "LINE", "FLASH"};

// --- Reading

std::string TakeField(std::string_view& line) {
  // A run of separators counts as one, so columns may be padded, but a field can't be left blank
  // between two commas. The minus is among them, so a sign in front of a number is dropped.
  constexpr std::string_view separators = " \t,-\\";
  const std::size_t start = std::min(line.find_first_not_of(separators), line.size());
  const std::size_t end = std::min(line.find_first_of(separators, start), line.size());
  const std::string field = UpperCase(line.substr(start, end - start));
  line.remove_prefix(end);
  return field;
}

std::optional<Length> TakeMils(std::string_view& line) {
  const std::optional<double> mils = ParseNumber(TakeField(line));
  return mils ? std::optional(MilsToUnits(*mils)) : std::nullopt;
}

std::optional<ApertureEntry> ParseAperture(std::string_view line) {
  ApertureEntry entry;
  // Without a readable number the D-code is 0. That lies below firstDCode, so GetUsableApertures
  // passes the entry over.
  entry.DCode = static_cast<std::int16_t>(StrToInt(TakeField(line).substr(1)).value_or(0));
  const std::string shape = TakeField(line);
  const auto word = std::find_if(std::begin(shapeWords), std::end(shapeWords),
                                 [&](const ShapeWord& known) { return known.word == shape; });
  const auto sizeX = TakeMils(line), sizeY = TakeMils(line), hole = TakeMils(line);
  const std::string use = TakeField(line);
  const auto known = use.empty() ? useWords.begin() : std::find(useWords.begin(), useWords.end(), use);
  if (word == std::end(shapeWords) || !sizeX || !sizeY || !hole || known == useWords.end()) return std::nullopt;
  entry.Shape = static_cast<std::int16_t>(word->shape);
  entry.SizeX = *sizeX;
  entry.SizeY = *sizeY;
  entry.HoleSize = *hole;
  entry.Use = static_cast<std::uint8_t>(known - useWords.begin() + 1);
  entry.ReliefEntries = 0;
  if (entry.Shape != ReliefShape) return entry;
  // These values stand behind the use, so a relief needs its use written out: otherwise its width
  // would be read as the use.
  const auto width = TakeMils(line), gap = TakeMils(line);
  const std::string entriesText = TakeField(line);
  const std::optional<int> entries = StrToInt(entriesText);
  if (!width || !gap || entriesText.empty() || !entries) return std::nullopt;
  entry.ReliefWidth = *width;
  entry.ReliefGap = *gap;
  entry.ReliefEntries = static_cast<std::int16_t>(*entries);
  return entry;
}

// --- Definitions in a film

// In the unit of the film.
std::string FilmSize(double units) {
  return FormatFixed(IsDisplayImperial() ? units / unitsPerMil / 1000 : units / unitsPerMm, 6);
}

std::string Definition(const ApertureEntry& entry, const std::string& macro) {
  const auto byX = [](double size) { return "X" + FilmSize(size); };
  const std::string hole = entry.HoleSize > 0 ? byX(entry.HoleSize) : "";
  const std::string sizes = FilmSize(entry.SizeX) + byX(entry.SizeY) + hole;
  const bool isSymmetric = entry.SizeX == entry.SizeY;
  if (entry.Shape == ReliefShape) return macro;
  if (entry.Shape == RectangularShape) return "R," + sizes;
  // The rectangles are gone by now, so round and octagonal apertures with two sizes both become
  // obrounds.
  if (!isSymmetric) return "O," + sizes;
  if (entry.Shape == RoundShape) return "C," + FilmSize(entry.SizeX) + hole;
  // The polygon form takes the diameter through the corners, while SizeX is measured between flat
  // sides: 50 mils become 50 / 0.9239, about 54.1.
  const double acrossCorners = entry.SizeX / std::cos(std::atan(1.0) / 2);  // 22.5 degrees: flat sides along the axes
  return "P," + FilmSize(acrossCorners) + "X8X22.5" + hole;
}

// The thermal form of the format always has four spokes. Two are a bar across a ring.
std::string ReliefMacro(const ApertureEntry& entry) {
  // The gap lies around the pad on both sides: a size of 60 with a gap of 10 gives a ring from 60
  // to 80 across.
  const std::string outer = FilmSize(entry.SizeX + 2.0 * entry.ReliefGap), inner = FilmSize(entry.SizeX),
                    spoke = FilmSize(entry.ReliefWidth);
  if (entry.ReliefEntries != 2) return "7,0,0," + outer + "," + inner + "," + spoke + ",45*\r\n";
  // The order counts: the outer disc is exposed first, then the inner disc and the bar at 45
  // degrees clear what lies under them.
  return "1,1," + outer + ",0,0*\r\n1,0," + inner + ",0,0*\r\n21,0," + outer + "," + spoke + ",0,0,45*\r\n";
}

}  // namespace

void LoadApertureFile(const std::string& name) {
  TextFile file;
  if (!file.OpenForReading(name)) return ReportUnreadableFile();
  bool hasAny = false;
  for (int number = 1; !file.AtEnd(); ++number) {
    const std::string line = TrimBlanks(file.ReadLine());
    if (line.empty() || line[0] != 'D') continue;
    const std::optional<ApertureEntry> entry = ParseAperture(line);
    // The old table goes at the first good aperture, not before, so a file with none, or with a
    // bad first one, leaves it as it was. After a bad line further on, the apertures read up to
    // there remain.
    if (entry && !std::exchange(hasAny, true)) ClearApertureTable();
    if (!entry) {
      const ValueScope place(fileAtFault, name + "\rLine " + LongToStr(number));
      return ShowBadApertureFileMessage();
    }
    if (ApertureTableFull()) break;
    ApertureTable.push_back(*entry);
  }
  if (!hasAny) ShowStopMessage("No Apertures Found In " + name);
}

std::string ApertureListText() {
  std::string text;
  const auto mils = [](Length size) { return FixedText(UnitsToMils(size), 12, 3); };
  for (const ApertureEntry& entry : ApertureTable) {
    // Shape values count from 1 and the first four words stand in their order, so the index finds
    // the word.
    text += "D" + PadRightTo(LongToStr(entry.DCode), 5) + PadRightTo(shapeWords[entry.Shape - 1].word, 13);
    text += mils(entry.SizeX) + mils(entry.SizeY) + mils(entry.HoleSize) + " ";
    text += useWords[entry.Use - 1];
    if (entry.Shape == ReliefShape)
      text += mils(entry.ReliefWidth) + mils(entry.ReliefGap) + " " + LongToStr(entry.ReliefEntries);
    text += "\r\n";
  }
  return text;
}

bool SaveApertureFile(const std::string& name) {
  const bool isWritten = WriteWholeFile(name, ApertureListText());
  CheckIoError();
  return isWritten;
}

std::string EmbeddedApertures() {
  std::string macros, definitions;
  for (const ApertureEntry* entry : GetUsableApertures()) {
    // The number is the place in the table, counted from 1. The subtraction works because
    // GetUsableApertures returns pointers into ApertureTable itself.
    const std::string macro = "THD" + LongToStr(entry - ApertureTable.data() + 1);
    if (entry->Shape == ReliefShape) macros += "%AM" + macro + "*\r\n" + ReliefMacro(*entry) + "%\r\n";
    definitions += "%ADD" + LongToStr(entry->DCode) + Definition(*entry, macro) + "*%\r\n";
  }
  return macros + definitions;
}

void WarnNonSymmetricalOctagons() {
  if (!GetPhotoplotSettings().EmbeddedApertures) return;
  for (const ApertureEntry* entry : GetUsableApertures())
    if (entry->Shape == OctagonalShape && entry->SizeX != entry->SizeY)
      return ShowStopMessage("Non-Symmetrical Octagonal Apertures will be Embedded as Rounded Rectangles");
}

}  // namespace kdx
