// defaults_file.cpp: the file as a whole: its keys, the places of the windows and the list of open boards.
#include "app/defaults_file.h"

#include <algorithm>
#include <cstdlib>
#include <map>

#include "app/defaults_keys.h"
#include "app/file_commands.h"
#include "app/help_commands.h"
#include "boarddb/board.h"
#include "boarddb/open_boards.h"
#include "boarddb/settings.h"
#include "common/file_names.h"
#include "common/messages.h"
#include "common/options.h"
#include "common/progress.h"
#include "files/libraries.h"
#include "platform/files.h"
#include "platform/io_result.h"
#include "platform/peers.h"
#include "platform/text_file.h"
#include "platform/windows.h"

namespace kdx {

namespace {

constexpr std::string_view oldVersionLines[] = {"DEFAULT FILE Version 1.02", "DEFAULT FILE Version 1.12"};
constexpr std::string_view boardListKey = "[Current Boards List]";

std::string OwnVersionLine() { return "DEFAULT FILE " + GetVersionText(); }

// Left, top, right and bottom.
struct Edges {
  int left = 0, top = 0, right = 0, bottom = 0;
  explicit Edges(const WindowPlace& place = {})
      : left(place.x), top(place.y), right(place.x + place.width), bottom(place.y + place.height) {}
  WindowPlace Place() const {
    const auto held = [](std::int64_t pixels) { return int(std::clamp<std::int64_t>(pixels, -100'000, 100'000)); };
    return {held(left), held(top), held(std::int64_t{right} - left), held(std::int64_t{bottom} - top)};
  }
};

// 0 normal, 1 maximised, 2 minimised.
int StateCode(WindowPlace::State state) {
  return state == WindowPlace::Maximised ? 1 : state == WindowPlace::Minimised ? 2 : 0;
}
WindowPlace::State StateOf(int code) {
  return code == 1 ? WindowPlace::Maximised : code == 2 ? WindowPlace::Minimised : WindowPlace::Normal;
}

// Each library that is opened goes to the front, so the first one stands last.
void ReadWriteOpenLibraryList(DefaultsValues& values) {
  std::size_t count = OpenLibraries.size();
  values.Line(count);
  if (!values.Reading())
    for (auto library = OpenLibraries.rbegin(); library != OpenLibraries.rend(); ++library)
      values.Text(library->FileName);
  for (std::string name = "-"; values.Reading() && count > 0 && !name.empty(); --count) {
    name.clear();
    values.Text(name);
    const auto open = std::find_if(OpenLibraries.begin(), OpenLibraries.end(),
                                   [found = FindOpenLibrary(name)](auto& one) { return &one == found; });
    if (open != OpenLibraries.end())
      OpenLibraries.splice(OpenLibraries.begin(), OpenLibraries, open);
    else
      OpenLibrary(name);
  }
}

PixelBox savedArea;  // of the frame, when the file was written

const DefaultsKey frameKeys[] = {
    {"[Recent Library List]", ReadWriteOpenLibraryList},
    {"[Frame Rect]",
     [](DefaultsValues& v) {
       const WindowPlace place = GetFramePlace();
       Edges edges(place);
       int state = StateCode(place.state);
       v.Line(edges.left, edges.top, edges.right, edges.bottom, state);
       if (!v.Reading()) return;
       WindowPlace wanted = edges.Place();
       if (state == StateCode(WindowPlace::Maximised)) wanted.state = WindowPlace::Maximised;
       SetFramePlace(wanted);
     }},
    {"[Client Rect]",
     [](DefaultsValues& v) {
       PixelBox area = GetFrameArea();
       v.Line(area.left, area.top, area.right, area.bottom);
       if (v.Reading()) savedArea = area;  // the frame lays out its area itself
     }},
    {"[Status Window]",
     [](DefaultsValues& v) {
       bool shown = IsStatusBarShown();
       v.Line(shown);
       if (v.Reading()) ShowStatusBar(shown);
     }},
    {"[Ribbon Window]",
     [](DefaultsValues& v) {
       bool shown = IsToolBoxShown();
       v.Line(shown);
       if (v.Reading()) ShowToolBox(shown);
     }},
};

// In the order of the file.
std::vector<std::span<const DefaultsKey>> WrittenKeys() {
  return {frameKeys,           ListBoardKeys(),  ListShapeRouterKeys(), ListOptionKeys(),
          ListPrintPlotKeys(), ListGerberKeys(), ListRunKeys()};
}

using KeyTable = std::map<std::string_view, void (*)(DefaultsValues&)>;

const KeyTable& AllKeys() {
  static const KeyTable keys = [] {
    KeyTable table;
    auto lists = WrittenKeys();
    lists.push_back(ListEarlierKeys());
    for (const auto& list : lists)
      for (const DefaultsKey& key : list) table[key.name] = key.values;
    return table;
  }();
  return keys;
}

bool IsKeyLine(std::string_view line) { return line == boardListKey || AllKeys().count(line); }

struct ListedBoard {
  std::string fileName;
  WindowPlace place;
  WorldBox view{};
};

// The one in front comes first, since the first is opened last.
std::vector<ListedBoard> ListOpenBoards() {
  std::vector<Board*> open = OpenBoardList;
  std::stable_partition(open.begin(), open.end(), [](const Board* board) { return board == CurrentBoard; });
  std::vector<ListedBoard> boards;
  for (const Board* board : open)
    if (const BoardWindow* window = BoardWindow::Find(board->Window);
        window && board->FileName.find_first_of("\r\n") == std::string::npos)
      boards.push_back({board->FileName, window->GetPlace(), board->ViewRect});
  return boards;
}

void WriteBoardList(TextFile& file, const std::vector<ListedBoard>& boards) {
  file.WriteLine(std::to_string(boards.size()));
  for (const ListedBoard& board : boards) {
    file.WriteLine(board.fileName);
    Edges edges(board.place);
    int state = StateCode(board.place.state);
    WorldBox view = board.view;
    DefaultsValues values;
    values.Line(edges.left, edges.top, edges.right, edges.bottom, state, view.X1, view.Y1, view.X2, view.Y2);
    for (const std::string& line : values.GetWritten()) file.WriteLine(line);
  }
}

// The list ends with the file, whatever its count says.
std::vector<ListedBoard> ReadBoardList(const std::vector<std::string>& lines, std::size_t next, bool& damaged) {
  const PixelBox area = GetFrameArea();
  const auto within = [](int& edge, int limit, int beyond) {
    if (edge > limit) edge = beyond;
    if (edge < 0) edge = beyond;
  };
  // What filled the frame does so on another screen, too.
  const auto follow = [](int& edge, std::int64_t saved, int now) {
    constexpr int margin = 4;  // pixels, around new windows
    if (std::abs(saved - edge) <= margin) edge = int(now + edge - saved);
  };
  std::vector<ListedBoard> boards;
  int count = 0;
  DefaultsValues first(lines, next, false, IsKeyLine);
  first.Line(count);
  damaged |= first.IsDamaged();
  while (next + 1 < lines.size()) {
    ListedBoard& board = boards.emplace_back();
    board.fileName = lines[next++];
    Edges edges;
    int state = 0;
    WorldBox& view = board.view;
    DefaultsValues values(lines, next, false, IsKeyLine);
    values.Line(edges.left, edges.top, edges.right, edges.bottom, state, view.X1, view.Y1, view.X2, view.Y2);
    damaged |= values.IsDamaged();
    follow(edges.right, savedArea.right, area.right);
    follow(edges.bottom, savedArea.bottom, area.bottom);
    within(edges.left, area.right, 0);
    within(edges.top, area.bottom, 0);
    within(edges.right, area.right, area.right);
    within(edges.bottom, area.bottom, area.bottom);
    board.place = edges.Place();
    board.place.state = StateOf(state);
  }
  damaged |= count != static_cast<int>(boards.size());
  return boards;
}

// What this program has in the list of the file: the boards that it opened again, then those it has written. Programs
// that run side by side end in any order: each replaces its own and leaves what the others have there.
std::vector<std::string> ownListed;

std::vector<ListedBoard> ReadBoardsOfOthers() {
  TextFile file(TextEncoding::Utf8);
  if (!file.OpenForReading(GetIniFileName())) return {};
  const std::vector<std::string> lines = file.ReadLines();
  const auto key = std::ranges::find(lines, boardListKey);
  if (key == lines.end()) return {};
  bool damaged = false;
  std::vector<ListedBoard> boards = ReadBoardList(lines, key - lines.begin() + 1, damaged);
  for (const std::string& name : ownListed)
    if (const auto own = std::ranges::find(boards, name, &ListedBoard::fileName); own != boards.end())
      boards.erase(own);  // once: another program may have had the same board
  return boards;
}

std::vector<std::string> NamesOf(const std::vector<ListedBoard>& boards) {
  std::vector<std::string> names;
  for (const ListedBoard& board : boards) names.push_back(board.fileName);
  return names;
}

// Those whose files are gone are passed over. Opened from the last to the first, they lie as they did. Where several
// programs had one board, the last of them stands first.
void ReopenBoards(const std::vector<ListedBoard>& boards) {
  for (auto listed = boards.rbegin(); listed != boards.rend(); ++listed) {
    const ListedBoard& board = *listed;
    if (&*std::ranges::find(boards, board.fileName, &ListedBoard::fileName) != &board) continue;
    OperationAborted = false;  // one that doesn't open keeps no other from opening
    if (FileExists(board.fileName) && !FindOpenBoard(board.fileName))
      OpenBoardFile(board.fileName, board.place, board.view);
  }
}

}  // namespace

void ReadDefaultsFile() {
  const std::string name = GetIniFileName();
  TextFile file(TextEncoding::Utf8);
  if (!FileExists(name)) return;
  if (!file.OpenForReading(name)) return CheckIoError();
  const bool isLastLineWhole = file.IsLastLineWhole();
  std::vector<std::string> lines = file.ReadLines();
  file.Close();
  CheckIoError();

  const std::string versionLine = lines.empty() ? "" : lines[0];
  const bool old = std::count(std::begin(oldVersionLines), std::end(oldVersionLines), versionLine);
  // Every file of this version ends with the boards. The end of a shorter one may be half a value.
  const bool isCutOff = !std::count(lines.begin(), lines.end(), boardListKey);
  if (isCutOff && !isLastLineWhole && !lines.empty()) lines.pop_back();
  bool damaged = isCutOff && (lines.size() < 2 || versionLine == OwnVersionLine());
  std::vector<ListedBoard> boards;
  for (std::size_t next = 1; next < lines.size();) {
    const std::string& line = lines[next++];
    if (line == boardListKey) {
      boards = ReadBoardList(lines, next, damaged);
      break;
    }
    const auto key = AllKeys().find(line);
    if (key == AllKeys().end()) continue;
    DefaultsValues values(lines, next, old, IsKeyLine);
    key->second(values);
    damaged |= values.IsDamaged();
  }
  CheckSettingsBlocks();
  if (damaged) ShowStopMessage(GetMessageText(124) + "\r" + name);
  if (CountPeers("kdx") > 0) boards.clear();  // the program that runs already has them
  ownListed = NamesOf(boards);
  ReopenBoards(boards);
}

void WriteDefaultsFile() {
  if (!Options->SaveDefaultsOnExit) return;
  if (CurrentBoard) Options->SavedViewSettings = *CurrentBoard;
  const ChangeLock lock(GetIniFileName());
  std::vector<ListedBoard> boards = ListOpenBoards();
  std::vector<ListedBoard> others = ReadBoardsOfOthers();
  ownListed = NamesOf(boards);
  std::ranges::move(others, std::back_inserter(boards));
  TextFile file(TextEncoding::Utf8);
  TakeIoResult();
  if (file.Create(FollowLinks(GetIniFileName()))) {
    file.WriteLine(OwnVersionLine());
    for (const auto& list : WrittenKeys())
      for (const DefaultsKey& key : list) {
        file.WriteLine(key.name);
        DefaultsValues values;
        key.values(values);
        for (const std::string& line : values.GetWritten()) file.WriteLine(line);
      }
    file.WriteLine(boardListKey);
    WriteBoardList(file, boards);
  }
  file.Close();
  TakeIoResult();
}

}  // namespace kdx
