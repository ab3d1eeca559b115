// place_from_file.cpp: puts components where a pick-and-place file says.
#include <algorithm>
#include <cstdint>
#include <cstdlib>
#include <optional>
#include <set>
#include <string>
#include <unordered_map>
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
#include "edit/changed_objects.h"
#include "geometry/angles.h"
#include "placer/commands/moved_components.h"
#include "placer/commands/placement_tools.h"
#include "platform/text_file.h"

namespace kdx {

namespace {

struct PlaceLine {
  std::string Designator, Pattern;
  Length X, Y;  // from the relative origin
  bool OnTop;
  double Rotation;
};

constexpr int columns = 10, shortName = 10;  // older files in the plain form have so many characters of a designator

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

// Reads both forms: they have the same columns. In the plain one designator and pattern may hold blanks, and the titles
// tell where the pattern begins; what follows it never holds any.
class PlaceReader {
 public:
  std::optional<PlaceLine> Read(const std::string& line) {
    if (const std::size_t pattern = line.find(" Pattern"); line.starts_with("Designator ") && pattern != line.npos)
      nameWidth_ = pattern + 1;
    const std::vector<std::string> cells = Split(line);
    if (cells.size() != columns) return std::nullopt;
    const auto x = ParseLength(cells[4], IsDisplayImperial()), y = ParseLength(cells[5], IsDisplayImperial());
    const auto rotation = ParseNumber(cells[9]);
    if (!x || !y || !rotation || (cells[8] != "T" && cells[8] != "B")) return std::nullopt;
    return PlaceLine{cells[0], cells[1], x->value, y->value, cells[8] == "T", *rotation};
  }

  // Whether a designator that is on no component may be the beginning of one.
  bool MayBeCut() const { return isPlain_ && nameWidth_ == shortName + 1; }

 private:
  // A spreadsheet that saves a list has its own separator.
  std::vector<std::string> Split(const std::string& line) {
    isPlain_ = false;
    for (const char separator : {',', ';', '\t'})
      if (std::vector<std::string> cells = SplitCells(line, separator); cells.size() == columns) return cells;
    isPlain_ = true;
    std::vector<std::string> cells;
    std::string_view left = line;
    while (cells.size() < columns - 2) {
      left = left.substr(0, left.find_last_not_of(" \t\r") + 1);
      if (left.empty()) return {};
      const std::size_t cell = left.find_last_of(" \t") + 1;
      cells.emplace(cells.begin(), left.substr(cell));
      left = left.substr(0, cell);
    }
    const std::string_view name = CutText(left, nameWidth_);
    cells.insert(cells.begin(), {TrimBlanks(name), TrimBlanks(left.substr(name.size()))});
    return cells;
  }

  std::size_t nameWidth_ = shortName + 1;
  bool isPlain_ = true;
};

// The components that no line has named yet. Those with the same designator take turns, in the order of the file.
class WaitingComponents {
 public:
  WaitingComponents() {
    ForEachComponent([this](Component* c) {
      const std::string name = TrimBlanks(GetComponentDesignatorText(c));
      waiting_[UpperCase(name)].push_back(c);
      if (TextLength(name) > shortName) longNames_[UpperCase(TrimBlanks(CutText(name, shortName)))].insert(name);
    });
  }

  Component* Take(const PlaceLine& place, bool mayBeCut, LeftOut& leftOut) {
    const std::string name = UpperCase(place.Designator);
    auto alike = waiting_.find(name);
    if (const auto longer = longNames_.find(name); alike == waiting_.end() && mayBeCut && longer != longNames_.end()) {
      if (longer->second.size() > 1) {
        leftOut.Add("Names that are short for several components, left where they are", place.Designator);
        return nullptr;
      }
      alike = waiting_.find(UpperCase(*longer->second.begin()));
    }
    if (name.empty() || alike == waiting_.end() || alike->second.empty()) {
      leftOut.Add("Components that the board does not have", place.Designator);
      return nullptr;
    }
    std::vector<Component*>& components = alike->second;
    if (components.size() > 1)
      leftOut.Add("Names of several components, placed in the order of the file", place.Designator);
    const auto isMeant = [&](bool ofPattern) {
      return [&, ofPattern](const Component* c) {
        return TrimBlanks(GetComponentDesignatorText(c)) == place.Designator &&
               (!ofPattern || GetComponentPattern(c) == place.Pattern);
      };
    };
    auto found = std::ranges::find_if(components, isMeant(true));
    if (found == components.end()) found = std::ranges::find_if(components, isMeant(false));
    if (found == components.end()) found = components.begin();
    Component* const component = *found;
    components.erase(found);
    return component;
  }

 private:
  std::unordered_map<std::string, std::vector<Component*>> waiting_;  // by their names in capitals
  std::unordered_map<std::string, std::set<std::string>> longNames_;  // by what older files have of them
};

// The titles are followed by an empty line, which may have the marks of cells.
bool HasWords(const std::string& line) { return line.find_first_not_of(" \t,;\"") != std::string::npos; }

// Nothing after a message.
std::optional<std::vector<std::string>> ReadLinesOfPlaces(const std::string& name) {
  TextFile file(TextEncoding::CodePageOrUtf8);
  if (!file.OpenForReading(name)) return ReportUnreadableFile(), std::nullopt;
  const bool isLastLineWhole = file.IsLastLineWhole();
  std::vector<std::string> lines = file.ReadLines();
  if (isLastLineWhole || lines.empty() || lines.back().ends_with('"')) return lines;
  PlaceReader reader;
  bool hasPlaces = false, endsInPlace = false;
  for (const std::string& line : lines) hasPlaces |= endsInPlace = reader.Read(line).has_value();
  // Half a line may hold a whole place with another angle.
  if (endsInPlace ? AskIsLastLineWhole(name, lines.back()) : !hasPlaces) return lines;
  ShowStopMessage("File of Places Breaks Off in Line " + LongToStr(std::int64_t(lines.size())) + "\r" + name);
  return std::nullopt;
}

}  // namespace

void PlaceComponentsFromFile() {
  std::string name = "*.PIK";
  if (!AskExistingFileName("", name, "PIK", 0)) return;
  const auto lines = ReadLinesOfPlaces(name);
  if (!lines) return;
  int places = 0;
  bool isListBegun = false;
  LeftOut leftOut;
  {
    const BusyCursor busy;
    const ProgressPhase phase("Placing components", CountList(FirstComponent()));
    BeginUndoGroup("Place From File");
    MovedComponents moved;
    PlaceReader reader;
    WaitingComponents waiting;
    for (int number = 1; number <= int(lines->size()) && !OperationAborted; ++number) {
      const std::string& line = (*lines)[number - 1];
      const auto place = reader.Read(line);
      if (!place) {
        if (isListBegun && HasWords(line)) leftOut.Add("Lines that could not be read", LongToStr(number));
        isListBegun |= UpperCase(line).find("DESIGNATOR") != std::string::npos;
        continue;
      }
      isListBegun = true;
      ++places;
      StepProgress();
      Component* const component = waiting.Take(*place, reader.MayBeCut(), leftOut);
      if (!component) continue;
      if (IsLocked(component)) {
        leftOut.Add("Locked components, left where they are", place->Designator);
        continue;
      }
      const double x = double(GetOriginX()) + place->X, y = double(GetOriginY()) + place->Y;
      const auto isThere = [&] {
        return std::abs(x - component->X) <= textFileStep && std::abs(y - component->Y) <= textFileStep;
      };
      moved.Place(component, [&](Component* c) {
        if ((GetComponentLayer(c) == TopLayer) != place->OnTop) FlipComponentAboutReference(c);
        const double turn = NormaliseAngle(place->Rotation - c->Rotation);
        // Files hold three decimals; what is finer would only move pads by a hair.
        if (turn >= 0.001 && turn <= 359.999)
          RotateComponentBy(c, place->OnTop ? turn : NormaliseAngle(-turn), c->X, c->Y, false);
        if (!isThere()) MoveComponentTo(c, HoldToBoard(x), HoldToBoard(y));
      });
      if (!isThere()) leftOut.Add("Places beyond the edge of the drawing area, kept within it", place->Designator);
    }
  }
  if (TakeBackStoppedWork()) return;
  if (places == 0) return ShowStopMessage("No Places Found In " + name);
  if (!leftOut.IsEmpty()) ShowInfoMessage(leftOut.Text());
}

}  // namespace kdx
