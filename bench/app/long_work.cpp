// long_work.cpp: what keeps a person waiting who has 5,000 parts on the board, and 10,000, with the ground poured and
// without: whole commands, from the file that they ask for to the end of their step. With "every" it goes through all
// commands on the poured board; look for what is MISSED there.
#include <array>
#include <cstdlib>
#include <filesystem>
#include <set>
#include <string>
#include <string_view>
#include <vector>

#include "app/command_table.h"
#include "app/dispatcher.h"
#include "app/file_commands.h"
#include "app/main_frame.h"
#include "app/standard_files.h"
#include "boarddb/board.h"
#include "boarddb/component.h"
#include "boarddb/open_boards.h"
#include "boarddb/recorders.h"
#include "boarddb/settings.h"
#include "boarddb/undo.h"
#include "boarddb/walks.h"
#include "common/options.h"
#include "edit/select_commands.h"
#include "exchange/dxf_export.h"
#include "exchange/foreign_boards.h"
#include "files/board_files.h"
#include "netlist/netlist_output.h"
#include "output/gerber_run.h"
#include "output/plot_shapes.h"
#include "platform/dialog.h"
#include "platform/event_loop.h"
#include "platform/input.h"
#include "pour/pour.h"
#include "support/hand.h"
#include "support/poured_board.h"
#include "support/waits.h"
#include "view/point_input.h"
#include "view/view_transform.h"

using namespace kdx;

namespace {

// The board twice, a netlist, a drawing and a film of it, in the present directory.
void MakeFiles(int parts, bool isPoured) {
  constexpr int columns = 100;
  std::filesystem::remove("board.ECO");  // of the last run, which was longer than any netlist
  Board* const board = MakeGroundedBoard(columns, parts / columns);
  WriteNetlistFile("board.NET");
  WriteDxfFile("board.DXF");
  GetOutputSettings().PlotLayers[TopLayer] = true;
  GetPhotoplotSettings().FilmSizeX = GetPhotoplotSettings().FilmSizeY = maxCoordinate;
  GetPhotoplotSettings().EmbeddedApertures = true;
  CreateApertureListFromShapes();
  WriteGerberFiles("board");
  for (const int layer : {TopLayer, BottomLayer}) {
    if (!isPoured) break;
    Polygon* const polygon = MakeGroundPlane(layer);
    BeginUndoGroup("Pour");
    AddPolygonRecorded(polygon);
    PourPolygon(polygon);
    CompleteUndoGroup();
  }
  if (!SaveBoardFile(std::filesystem::current_path() / "board.PCB", SaveText)) std::exit(1);  // too large for the other
  std::filesystem::copy_file("board.PCB", "other.PCB", std::filesystem::copy_options::overwrite_existing);
  FreeBoard(board);
}

// Says yes to everything, and clicks on the first chip where a command wants a point.
class Person {
 public:
  explicit Person(const std::vector<std::string>& dialogs) : dialogs_(dialogs) {}
  ~Person() { CloseBoards(); }

  void Run(int command, Waits& waits, const char* what, double limit, bool onSelection = false) {
    if (!IsFresh()) OpenAnew();
    if (onSelection) SelectAllCommand();
    for (const std::string& name : dialogs_)
      for (int times = 0; times < 20; ++times) ScriptDialog(name, Answer);
    const int timer = StartTimer(0, [this, next = 0]() mutable {
      if (IsInPointerLoop() && WaitingInput().empty()) Point(next++);
    });
    waits.Take(what, limit, [=] { StartCommand(command); });
    StopTimer(timer);
    WaitingInput().clear();
    TakeUnusedScripts();
  }

 private:
  bool IsFresh() const { return fresh_ && CurrentBoard == fresh_ && !fresh_->Modified && OpenBoardList.size() == 1; }
  static void CloseBoards() {
    constexpr int closeAll = 108;
    for (Board* board : OpenBoardList) board->Modified = false;
    if (CurrentBoard) StartCommand(closeAll);
  }
  void OpenAnew() {
    CloseBoards();
    if (!OpenBoardFile(std::filesystem::current_path() / "board.PCB")) std::exit(1);
    GetRouterSettings().ResultsFileName.clear();
    fresh_ = CurrentBoard;
    fresh_->Modified = false;
  }

  // What is written gets a name of its own.
  static std::string NameFor(const Dialog& dialog) {
    const std::string offered = dialog.GetText(100);
    if (dialog.GetName() != "FILE_OPEN") return "made" + std::filesystem::path(offered).extension().string();
    if (offered.ends_with("PCB")) return "other.PCB";
    return offered.ends_with("G??") ? "board.GTL" : "board" + std::filesystem::path(offered).extension().string();
  }

  static void Answer(Dialog& dialog) {
    for (const char* asksForFile : {"FILE_OPEN", "GET_SAVE_AS_FILENAME", "SAVE_PCB_FILE_AS"})
      if (dialog.GetName() == asksForFile) dialog.Type(100, NameFor(dialog));
    for (const int button : {ButtonYes, ButtonOk})
      if (dialog.IsOpen() && dialog.HasControl(button) && dialog.IsEnabled(button)) dialog.Click(button);
    if (dialog.IsOpen()) dialog.End(ButtonCancel);
  }

  // At a pad, at the chip, and beside it; then Escape, as often as it takes.
  static void Point(int turn) {
    const Component* const chip = FirstComponent();
    BoardWindow* const window = BoardWindow::Find(CurrentBoard->Window);
    if (turn >= 3 || !chip || !window) return WaitingInput().push_back(KeyStroke(KeyEscape));
    const std::array places{WorldPoint{chip->Pads->X, chip->Pads->Y}, WorldPoint{chip->X, chip->Y},
                            WorldPoint{chip->X + Mil(500), chip->Y + Mil(500)}};
    const Pixel at = WorldToScreenPoint(places[turn].X, places[turn].Y);
    MovePointer(*window, at);
    for (InputEvent event : {MouseMove(at.x, at.y), MouseClick(at.x, at.y)}) {
      event.window = window;
      WaitingInput().push_back(event);
    }
  }

  const std::vector<std::string>& dialogs_;
  Board* fresh_ = nullptr;
};

struct Work {
  int Command;
  const char* What;
  double Limit;  // seconds
  bool OnSelection = false;
};
constexpr Work works[] = {{207, "load the netlist again", 4}, {201, "clear the netlist", 3},
                          {202, "compare two netlists", 0.5}, {178, "make a netlist of the copper", 3},
                          {140, "import a drawing", 4},       {119, "import a film", 2},
                          {111, "open another board", 1},     {116, "save the board", 1},
                          {21, "spread them", 3, true},       {18, "expand them", 3, true},
                          {507, "shove parts aside", 0.5},    {251, "new designators", 1},
                          {532, "unroute all parts", 2, true}};

// They leave the program, start others, or route until somebody stops them.
const std::set<int> notTried{5, 109, 112, 113, 249, 276, 277, 278, 281, 283, 285, 301, 305};

}  // namespace

int main(int argc, char** argv) {
  const bool isEvery = argc > 1 && std::string_view(argv[1]) == "every";
  const std::filesystem::path scratch = std::filesystem::temp_directory_path() / "kdx-bench-long-work";
  std::vector<std::string> dialogs;
  for (const auto& file : std::filesystem::directory_iterator("resources/dialogs"))
    dialogs.push_back(file.path().stem());
  std::filesystem::create_directories(scratch);
  for (const char* name : {"HOME", "XDG_CONFIG_HOME"}) setenv(name, scratch.c_str(), 1);
  for (const char* name : {"KDX_COM1", "KDX_COM2", "KDX_COM3", "KDX_COM4"}) setenv(name, "none", 1);
  StartApplication(argc, argv);
  whenScriptFails = [](const std::string&) {};  // whatever is asked more often counts as cancelled
  RegisterForeignBoards();
  OpenMainFrame();
  Options->AsciiEditorName = Options->CsvEditorName = "";
  std::filesystem::current_path(scratch);
  OpenStandardFiles();

  const auto goTo = [&](int parts, bool isPoured) {
    const std::filesystem::path place = scratch / (std::to_string(parts) + (isPoured ? "-poured" : ""));
    std::filesystem::create_directories(place);
    std::filesystem::current_path(place);
  };
  for (const bool isPoured : {false, true})
    for (const int parts : {5000, 10000}) {
      goTo(parts, isPoured);
      MakeFiles(parts, isPoured);
    }
  bool kept = true;
  if (isEvery) {
    goTo(5000, true);
    Waits waits;
    Person person(dialogs);
    for (const bool onSelection : {false, true})
      for (int command = 1; command <= lastCommand; ++command)
        if (!notTried.contains(command)) person.Run(command, waits, FindCommand(command)->name, 0.5, onSelection);
    kept = Waits::Report(waits, waits);
  } else {
    for (const bool isPoured : {false, true}) {
      std::puts(isPoured ? "With the ground poured on both sides" : "5,000 parts");
      Waits waits[2];
      for (const int times : {1, 2}) {
        goTo(5000 * times, isPoured);
        Person person(dialogs);
        for (const Work& work : works)
          person.Run(work.Command, waits[times - 1], work.What, work.Limit, work.OnSelection);
      }
      kept &= Waits::Report(waits[0], waits[1]);
    }
  }
  std::fflush(stdout);
  std::_Exit(kept ? 0 : 1);  // windows are still open
}
