// place_from_file.cpp: puts components where a pick-and-place file says.
#include <cmath>
#include <optional>
#include <string>
#include <vector>

#include "boarddb/board.h"
#include "boarddb/component.h"
#include "boarddb/lookups.h"
#include "boarddb/transform.h"
#include "boarddb/undo.h"
#include "boarddb/walks.h"
#include "common/cursor.h"
#include "common/file_dialogs.h"
#include "common/lengths.h"
#include "common/messages.h"
#include "common/progress.h"
#include "common/strings.h"
#include "geometry/angles.h"
#include "placer/commands/moved_components.h"
#include "placer/commands/placement_tools.h"
#include "platform/text_file.h"

namespace kdx {

namespace {

struct PlaceLine {
  std::string Designator;
  Length X, Y;  // from the relative origin
  bool OnTop;
  double Rotation;
};

// Both forms have the same ten columns; in the plain one, texts end at a blank.
std::vector<std::string> SplitLine(const std::string& line) {
  std::vector<std::string> cells;
  const bool quoted = line.starts_with('"');
  for (std::size_t at = 0; at < line.size();) {
    at = line.find_first_not_of(quoted ? "," : " ", at);
    if (at == std::string::npos) break;
    const bool inQuotes = quoted && line[at] == '"';
    const std::size_t start = at + inQuotes, end = std::min(line.find(inQuotes ? '"'
                                                                      : quoted ? ','
                                                                               : ' ',
                                                                      start),
                                                            line.size());
    cells.push_back(line.substr(start, end - start));
    at = end + inQuotes;
  }
  return cells;
}

std::optional<PlaceLine> ReadPlace(const std::string& line) {
  std::vector<std::string> cells = SplitLine(line);
  if (cells.size() == 9) cells.insert(cells.begin() + 1, "");  // without a pattern
  if (cells.size() != 10) return std::nullopt;
  const auto x = ParseLength(cells[4], IsDisplayImperial()), y = ParseLength(cells[5], IsDisplayImperial());
  const auto rotation = ParseNumber(cells[9]);
  if (!x || !y || !rotation || (cells[8] != "T" && cells[8] != "B")) return std::nullopt;
  return PlaceLine{cells[0], x->value, y->value, cells[8] == "T", *rotation};
}

Component* FindNamed(const std::string& designator) {
  if (Component* found = FindComponentByDesignator(designator)) return found;
  Component* match = nullptr;  // the plain form cuts names to 10 characters
  ForEachComponent([&](Component* component) {
    if (!match && TextLength(designator) == 10 && CutText(GetComponentDesignatorText(component), 10) == designator)
      match = component;
  });
  return match;
}

}  // namespace

void PlaceComponentsFromFile() {
  std::string name = "*.PIK";
  if (!AskExistingFileName("", name, "PIK", 0)) return;
  TextFile file;
  if (!file.OpenForReading(name)) return ReportUnreadableFile();
  int passedOver = 0;
  {
    const BusyCursor busy;
    const ProgressPhase phase("Placing components", 100);
    BeginUndoGroup("Place From File");
    MovedComponents moved;
    while (!file.AtEnd()) {
      const auto place = ReadPlace(file.ReadLine());
      if (!place) continue;
      Component* const component = FindNamed(place->Designator);
      if (!component || IsLocked(component)) {
        ++passedOver;
        continue;
      }
      moved.Place(component, [&](Component* c) {
        if ((GetComponentLayer(c) == TopLayer) != place->OnTop) FlipComponentAboutReference(c);
        const double turn = NormaliseAngle(place->Rotation - c->Rotation);
        if (turn != 0) RotateComponentBy(c, place->OnTop ? turn : NormaliseAngle(-turn), c->X, c->Y, false);
        MoveComponentTo(c, GetOriginX() + place->X, GetOriginY() + place->Y);
      });
    }
  }
  if (passedOver) ShowInfoMessage("Components Passed Over : " + LongToStr(passedOver));
}

}  // namespace kdx
