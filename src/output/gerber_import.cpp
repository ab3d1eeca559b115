// gerber_import.cpp: finds the films that belong together, and moves them onto the board.
#include "output/gerber_import.h"

#include <algorithm>
#include <cstdint>
#include <optional>
#include <span>
#include <utility>
#include <vector>

#include "boarddb/layers.h"
#include "common/file_names.h"
#include "common/lengths.h"
#include "common/messages.h"
#include "common/progress.h"
#include "common/strings.h"
#include "common/texts.h"
#include "common/value_scope.h"
#include "output/aperture_files.h"
#include "output/gerber_import_film.h"
#include "output/output_layers.h"
#include "platform/io_result.h"

namespace kdx {

namespace {

struct Film {
  std::string name;
  int layer;
  std::string text;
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
    const WorldPoint point = MeasureFilm(film.text, origin);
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
  const FilmFindings found = AddFilm(film.text, film.layer, shift, ReadListBeside(film.name));
  SetDisplayImperial(found.inInches);
  const std::string name = ExtractFileName(film.name);
  if (found.hasHairlines)
    ShowStopMessage("The sizes of the film's apertures are not known. Load their list first : " + name);
  if (found.hasClearAreas) ShowStopMessage("Clear areas of the film are not read : " + name);
  if (found.isChanged)
    ShowStopMessage("The film reverses, turns, scales, moves or groups what it shows. That is not read : " + name);
  if (found.hasRepeats) ShowStopMessage("Repeated areas of the film are read only once : " + name);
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
