// place_from_file.cpp: puts components where a pick-and-place file says.
#include <algorithm>
#include <cstdint>
#include <cstdlib>
#include <iterator>
#include <optional>
#include <sstream>
#include <string>
#include <unordered_map>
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
#include "common/left_out.h"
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

// What stands between quotation marks is one cell; two of them in it are a mark of its own.
std::vector<std::string> SplitCells(std::string_view line, char separator) {
  std::vector<std::string> cells(1);
  bool isQuoted = false;
  for (std::size_t i = 0; i < line.size(); ++i) {
    if (line[i] == '"' && (!isQuoted || !line.substr(i + 1).starts_with('"')))
      isQuoted = !isQuoted;
    else if (line[i] == separator && !isQuoted)
      cells.emplace_back();
    else
      cells.back() += line[line[i] == '"' ? i++ : i];
  }
  return cells;
}

// Both forms have the same columns, and a spreadsheet that saves one has its own separator. In the plain one designator
// and pattern may hold blanks; the others never do.
std::vector<std::string> SplitLine(const std::string& line) {
  for (const char separator : {',', ';', '\t'})
    if (std::vector<std::string> cells = SplitCells(line, separator); cells.size() == columns) return cells;
  std::istringstream words(line);
  std::vector<std::string> cells{std::istream_iterator<std::string>(words), {}};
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
    ForEachComponent([this](Component* c) {
      const std::string name = GetComponentDesignatorText(c);
      waiting_[BeginningOf(name)].emplace_back(name, c);
    });
  }

  Component* Take(const std::string& designator) {
    const auto place = waiting_.find(BeginningOf(designator));
    if (designator.empty() || place == waiting_.end()) return nullptr;
    Named& alike = place->second;
    if (Component* found = TakeFirst(alike, [&](const std::string& name) { return name == designator; })) return found;
    const std::string upper = UpperCase(designator);
    if (Component* found = TakeFirst(alike, [&](const std::string& name) { return UpperCase(name) == upper; }))
      return found;
    return TakeFirst(alike, [&](const std::string& name) {
      return TextLength(name) > shortName && TrimBlanks(CutText(name, shortName)) == designator;
    });
  }

 private:
  using Named = std::vector<std::pair<std::string, Component*>>;

  static std::string BeginningOf(const std::string& name) { return UpperCase(TrimBlanks(CutText(name, shortName))); }

  template <class Matches>
  static Component* TakeFirst(Named& alike, Matches matches) {
    const auto found = std::find_if(alike.begin(), alike.end(), [&](const auto& each) { return matches(each.first); });
    if (found == alike.end()) return nullptr;
    Component* const component = found->second;
    alike.erase(found);
    return component;
  }

  std::unordered_map<std::string, Named> waiting_;  // by what the plain form leaves of their names
};

// The titles are followed by an empty line, which may have the marks of cells.
bool HasWords(const std::string& line) { return line.find_first_not_of(" \t,;\"") != std::string::npos; }

}  // namespace

void PlaceComponentsFromFile() {
  std::string name = "*.PIK";
  if (!AskExistingFileName("", name, "PIK", 0)) return;
  TextFile file(TextEncoding::CodePageOrUtf8);
  if (!file.OpenForReading(name)) return ReportUnreadableFile();
  const bool isLastLineWhole = file.IsLastLineWhole();
  const std::vector<std::string> lines = file.ReadLines();
  // Half a line may hold a whole place with another angle.
  const auto isPlace = [](const std::string& line) { return ReadPlace(line).has_value(); };
  if (!isLastLineWhole && !lines.empty() && !lines.back().ends_with('"') && std::ranges::any_of(lines, isPlace))
    return ShowStopMessage("File of Places Breaks Off in Line " + LongToStr(std::int64_t(lines.size())) + "\r" + name);
  int places = 0;
  bool isListBegun = false;
  LeftOut leftOut;
  {
    const BusyCursor busy;
    const ProgressPhase phase("Placing components", CountList(FirstComponent()));
    BeginUndoGroup("Place From File");
    MovedComponents moved;
    WaitingComponents waiting;
    for (int number = 1; number <= int(lines.size()) && !OperationAborted; ++number) {
      const std::string& line = lines[number - 1];
      const auto place = ReadPlace(line);
      if (!place) {
        if (isListBegun && HasWords(line)) leftOut.Add("Lines that could not be read", LongToStr(number));
        isListBegun |= UpperCase(line).find("DESIGNATOR") != std::string::npos;
        continue;
      }
      isListBegun = true;
      ++places;
      StepProgress();
      Component* const component = waiting.Take(place->Designator);
      if (!component || IsLocked(component)) {
        leftOut.Add(component ? "Locked components, left where they are" : "Components that the board does not have",
                    place->Designator);
        continue;
      }
      moved.Place(component, [&](Component* c) {
        if ((GetComponentLayer(c) == TopLayer) != place->OnTop) FlipComponentAboutReference(c);
        const double turn = NormaliseAngle(place->Rotation - c->Rotation);
        // Files hold three decimals; what is finer would only move pads by a hair.
        if (turn >= 0.001 && turn <= 359.999)
          RotateComponentBy(c, place->OnTop ? turn : NormaliseAngle(-turn), c->X, c->Y, false);
        const Length x = HoldToBoard(double(GetOriginX()) + place->X), y = HoldToBoard(double(GetOriginY()) + place->Y);
        if (std::abs(x - c->X) > textFileStep || std::abs(y - c->Y) > textFileStep) MoveComponentTo(c, x, y);
      });
    }
  }
  if (places == 0) return ShowStopMessage("No Places Found In " + name);
  if (!leftOut.IsEmpty()) ShowInfoMessage(leftOut.Text());
}

}  // namespace kdx
