// gerber_import_apertures.cpp: reads the definitions of apertures in a film.
#include "output/gerber_import_apertures.h"

#include <algorithm>
#include <charconv>
#include <optional>
#include <utility>

#include "common/lengths.h"
#include "common/strings.h"
#include "common/units.h"
#include "geometry/angles.h"
#include "output/gerber_import_macros.h"

namespace kdx {

namespace {

// Turns the text of an aperture definition into an ApertureEntry, and for many macros also into a
// MacroFlash. Define lets Parse split the text and SetShape choose the form, stores the result
// under its D-code and offers a copy to the program's table. A macro is looked up at that moment,
// so KeepMacro must have taken it before a definition names it. Find and FindMacroFlash then serve
// the reader of the film, the film's own apertures first.
std::vector<double> Numbers(std::string_view text, char separator) {
  std::vector<double> numbers;
  while (!text.empty()) {
    const std::string_view piece = text.substr(0, text.find(separator));
    // A piece that is no number becomes 0, so that those behind it keep their places. A separator
    // at the very end adds no piece.
    numbers.push_back(ParseNumber(piece).value_or(0));
    text.remove_prefix(std::min(piece.size() + 1, text.size()));
  }
  return numbers;
}

// Outer and inner are diameters, in the unit of the macro.
struct ReliefSizes {
  double outer, inner, spoke;
  int spokes;
};

// A macro that is a thermal relief: four spokes are a form of the format, two are written as a bar across a ring.
std::optional<ReliefSizes> ParseRelief(std::string macro) {
  // "1,1,0.08,0,0*1,0,0.06,0,0*21,0,0.08,0.01,0,0,45*" becomes one list of 17 numbers: a disc of
  // 0.08, a clear one of 0.06 and a clear bar 0.01 wide, turned by 45 degrees. That gives outer
  // 0.08, inner 0.06 and spoke 0.01.
  std::erase_if(macro, [](char c) { return static_cast<unsigned char>(c) <= ' '; });
  std::ranges::replace(macro, '*', ',');
  std::vector<double> n = Numbers(macro, ',');
  // Lets the fixed places below be read in a short macro, too. A longer one has further parts and
  // is no two-spoke relief.
  n.resize(std::max<std::size_t>(n.size(), 17));
  if (macro.starts_with("7,")) return ReliefSizes{n[3], n[4], n[5], 4};
  const bool isRing = macro.starts_with("1,1,") && n[5] == 1 && n[6] == 0, isBar = n[10] == 21 && n[11] == 0;
  if (!isRing || !isBar || n[16] != 45 || n.size() > 17) return std::nullopt;
  return ReliefSizes{n[2], n[7], n[13], 2};
}

Length FilmLength(double value, bool inInches) { return inInches ? MilsToUnits(value * 1000) : MmToUnits(value); }

void SetMacroShape(ApertureEntry& entry, MacroFlash& flash, const std::vector<FilmArea>& areas, bool inInches) {
  const auto point = [=](Point p) { return WorldPoint{FilmLength(p.X, inInches), FilmLength(p.Y, inInches)}; };
  entry.Shape = RoundShape;
  // A macro that looks like a pad gets its sizes in the entry and leaves `areas` empty, by which a
  // flash knows it. Otherwise the outlines go to `areas`, and the entry keeps the smallest size.
  if (const std::optional<PadForm> pad = FindPadForm(areas)) {
    entry.SizeX = std::max(FilmLength(pad->sizeX, inInches), textFileStep);
    entry.SizeY = std::max(FilmLength(pad->sizeY, inInches), textFileStep);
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

}  // namespace

FilmApertures::FilmApertures(const std::vector<ApertureEntry>& list) {
  // Of two entries with the same D-code the first stays.
  for (const ApertureEntry& entry : list) entries_.emplace(entry.DCode, entry);
}

// Films written by older versions have no D before the number, and sizes in inches whatever their unit.
std::optional<FilmApertures::Definition> FilmApertures::Parse(std::string_view text) {
  const bool isOld = !text.starts_with('D');
  if (!isOld) text.remove_prefix(1);
  std::int64_t dCode = 0;
  const auto [stop, error] = std::from_chars(text.data(), text.data() + text.size(), dCode);
  if (error != std::errc() || dCode < 0) return std::nullopt;
  text.remove_prefix(stop - text.data());
  // "D11R,0.06X0.04" gives D-code 11, shape "R" and the numbers 0.06 and 0.04.
  const std::string_view shape = text.substr(0, text.find(','));
  text.remove_prefix(std::min(shape.size() + 1, text.size()));
  return Definition{dCode, shape, Numbers(text, 'X'), isOld};
}

void FilmApertures::Define(std::string_view text, bool inInches) {
  const std::optional<Definition> definition = Parse(text);
  if (!definition) return;
  const std::int64_t dCode = definition->dCode;
  ApertureEntry& entry = entries_[dCode];
  entry = {.SizeX = textFileStep, .SizeY = textFileStep};
  // 70000 becomes 4464 here. The comparison with dCode below then keeps the entry out of the
  // table, while entries_ still holds it under its full number.
  entry.DCode = static_cast<std::int16_t>(dCode);
  // A second definition replaces the first altogether. A macro flash left behind would be drawn in
  // place of the new shape.
  macroFlashes_.erase(dCode);
  SetShape(entry, *definition, inInches);
  // The table takes what it lacks. What it has is the user's, whose films are drawn with it; not every number finds a
  // place there.
  if (entry.DCode == dCode && !GetApertureByDCode(entry.DCode) && ApertureTable.size() < apertureLimit)
    ApertureTable.push_back(entry);
}

void FilmApertures::DefineBlank(std::int64_t dCode) {
  entries_[dCode] = {};
  // One outline without points: `areas` isn't empty, so that the flash isn't taken for a pad.
  macroFlashes_[dCode].areas = {{}};
}

void FilmApertures::SetShape(ApertureEntry& entry, const Definition& definition, bool inInches) {
  const auto& [dCode, shape, given, isOld] = definition;
  const auto size = [&, isOld = isOld](double value) {
    return std::max(FilmLength(value, isOld || inInches), textFileStep);
  };
  std::vector<double> numbers = given;
  // A circle may give its diameter only; the second number is then 0.
  numbers.resize(std::max<std::size_t>(numbers.size(), 2));
  const auto macro = macros_.find(shape);
  if (shape == "C" || shape == "P") {
    // Polygons with another number of corners become round. An octagon of 0.1 from corner to
    // corner measures 0.0924 between its flat sides.
    const bool isOctagon = shape == "P" && numbers[1] == 8;
    // The film gives the size from corner to corner.
    entry.SizeX = entry.SizeY = size(isOctagon && !isOld ? numbers[0] * CosDegrees(22.5) : numbers[0]);
    entry.Shape = isOctagon ? OctagonalShape : RoundShape;
  } else if (shape == "O" || shape == "R") {
    entry.SizeX = size(numbers[0]);
    entry.SizeY = size(numbers[1]);
    entry.Shape = shape == "R" ? RectangularShape : RoundShape;
  } else if (const auto relief = macro != macros_.end() ? ParseRelief(std::string(macro->second)) : std::nullopt) {
    entry.SizeX = entry.SizeY = size(relief->inner);
    // Outer 0.08 and inner 0.06 inches leave a gap of 10 mils on each side.
    entry.ReliefGap = size(isOld ? relief->outer - relief->inner : (relief->outer - relief->inner) / 2);
    entry.ReliefWidth = size(relief->spoke);
    entry.ReliefEntries = static_cast<std::int16_t>(relief->spokes);
    entry.Shape = ReliefShape;
  } else if (macro != macros_.end()) {
    // Only here does a macro get a MacroFlash. A relief has none, and its flash is drawn from the
    // entry.
    SetMacroShape(entry, macroFlashes_[dCode], BuildMacro(macro->second, std::move(numbers)), inInches);
  }
}

const ApertureEntry* FilmApertures::Find(std::int64_t dCode) const {
  const auto own = entries_.find(dCode);
  if (own != entries_.end()) return &own->second;
  // Cut to an int, 4294967306 would find aperture 10.
  const bool fitsTable = dCode == static_cast<std::int16_t>(dCode);
  return fitsTable ? GetApertureByDCode(static_cast<int>(dCode)) : nullptr;
}

const MacroFlash* FilmApertures::FindMacroFlash(std::int64_t dCode) const {
  const auto found = macroFlashes_.find(dCode);
  return found == macroFlashes_.end() ? nullptr : &found->second;
}

}  // namespace kdx
