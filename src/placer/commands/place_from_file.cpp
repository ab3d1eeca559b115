// place_from_file.cpp: puts components where a pick-and-place file says.
#include <algorithm>
#include <optional>
#include <string>
#include <utility>
#include <vector>

#include "boarddb/board.h"
#include "boarddb/component.h"
#include "boarddb/lists.h"
#include "boarddb/transform.h"
#include "boarddb/undo.h"
#include "boarddb/walks.h"
#include "common/cursor.h"
#include "common/file_dialogs.h"
#include "common/lengths.h"
#include "common/messages.h"
#include "common/progress.h"
#include "common/strings.h"
#include "common/units.h"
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

constexpr int columns = 10, shortName = 10;  // the plain form cuts designators to so many characters

std::vector<std::string> SplitAt(const std::string& text, const std::string& separator) {
  std::vector<std::string> cells;
  for (std::size_t at = 0; at <= text.size();) {
    const std::size_t end = std::min(text.find(separator, at), text.size());
    cells.push_back(text.substr(at, end - at));
    at = end + separator.size();
  }
  return cells;
}

// Both forms have the same columns. In the plain one designator and pattern may hold blanks; the others never do.
std::vector<std::string> SplitLine(const std::string& line) {
  if (line.size() > 1 && line.starts_with('"') && line.ends_with('"'))
    return SplitAt(line.substr(1, line.size() - 2), "\",\"");
  std::vector<std::string> cells = SplitAt(line, " ");
  std::erase(cells, "");
  if (cells.size() < columns - 2) return {};
  cells.erase(cells.begin(), cells.end() - (columns - 2));
  cells.insert(cells.begin(), {TrimBlanks(CutText(line, shortName)), ""});
  return cells;
}

std::optional<PlaceLine> ReadPlace(const std::string& line) {
  const std::vector<std::string> cells = SplitLine(line);
  if (cells.size() != columns) return std::nullopt;
  const auto x = ParseLength(cells[4], IsDisplayImperial()), y = ParseLength(cells[5], IsDisplayImperial());
  const auto rotation = ParseNumber(cells[9]);
  if (!x || !y || !rotation || (cells[8] != "T" && cells[8] != "B")) return std::nullopt;
  return PlaceLine{cells[0], x->value, y->value, cells[8] == "T", *rotation};
}

// The components that no line has named yet. Those with the same designator take turns, in the order of the file.
class WaitingComponents {
 public:
  WaitingComponents() {
    ForEachComponent([this](Component* c) { waiting_.emplace_back(GetComponentDesignatorText(c), c); });
  }

  Component* Take(const std::string& designator) {
    if (designator.empty()) return nullptr;
    if (Component* found = TakeFirst([&](const std::string& name) { return name == designator; })) return found;
    const std::string upper = UpperCase(designator);
    if (Component* found = TakeFirst([&](const std::string& name) { return UpperCase(name) == upper; })) return found;
    return TakeFirst([&](const std::string& name) {
      return TextLength(name) > shortName && TrimBlanks(CutText(name, shortName)) == designator;
    });
  }

 private:
  template <class Matches>
  Component* TakeFirst(Matches matches) {
    const auto found =
        std::find_if(waiting_.begin(), waiting_.end(), [&](const auto& each) { return matches(each.first); });
    if (found == waiting_.end()) return nullptr;
    Component* const component = found->second;
    waiting_.erase(found);
    return component;
  }

  std::vector<std::pair<std::string, Component*>> waiting_;
};

}  // namespace

void PlaceComponentsFromFile() {
  std::string name = "*.PIK";
  if (!AskExistingFileName("", name, "PIK", 0)) return;
  TextFile file;
  if (!file.OpenForReading(name)) return ReportUnreadableFile();
  int passedOver = 0;
  {
    const BusyCursor busy;
    const ProgressPhase phase("Placing components", CountList(FirstComponent()));
    BeginUndoGroup("Place From File");
    MovedComponents moved;
    WaitingComponents waiting;
    while (!file.AtEnd() && !OperationAborted) {
      const auto place = ReadPlace(file.ReadLine());
      if (!place) continue;
      StepProgress();
      Component* const component = waiting.Take(place->Designator);
      if (!component || IsLocked(component)) {
        ++passedOver;
        continue;
      }
      moved.Place(component, [&](Component* c) {
        if ((GetComponentLayer(c) == TopLayer) != place->OnTop) FlipComponentAboutReference(c);
        const double turn = NormaliseAngle(place->Rotation - c->Rotation);
        // Files hold three decimals; what is finer would only move pads by a hair.
        if (turn >= 0.001 && turn <= 359.999)
          RotateComponentBy(c, place->OnTop ? turn : NormaliseAngle(-turn), c->X, c->Y, false);
        MoveComponentTo(c, HoldToBoard(double(GetOriginX()) + place->X), HoldToBoard(double(GetOriginY()) + place->Y));
      });
    }
  }
  if (passedOver) ShowInfoMessage("Components Passed Over : " + LongToStr(passedOver));
}

}  // namespace kdx
