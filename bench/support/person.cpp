// person.cpp: somebody who uses the whole program.
#include "support/person.h"

#include <array>
#include <cstdlib>
#include <filesystem>

#include "app/dispatcher.h"
#include "app/file_commands.h"
#include "app/main_frame.h"
#include "app/standard_files.h"
#include "boarddb/component.h"
#include "boarddb/open_boards.h"
#include "boarddb/recorders.h"
#include "boarddb/settings.h"
#include "boarddb/undo.h"
#include "boarddb/walks.h"
#include "common/options.h"
#include "exchange/dxf_export.h"
#include "exchange/foreign_boards.h"
#include "files/board_files.h"
#include "netlist/netlist_output.h"
#include "output/gerber_run.h"
#include "output/plot_shapes.h"
#include "platform/clock.h"
#include "platform/dialog.h"
#include "platform/event_loop.h"
#include "platform/input.h"
#include "pour/pour.h"
#include "support/hand.h"
#include "support/poured_board.h"
#include "view/point_input.h"
#include "view/view_transform.h"

namespace kdx {

namespace {

// Runs commands of the program with nobody at the screen. StartProgram prepares a scratch
// directory and opens the frame, MakeFiles writes boards and other files there, and a Person then
// opens one of these boards and runs commands on it. While a command runs, Answer deals with its
// dialogs and two timers put clicks and Escape into the input queue. The files are found by bare
// names in the present directory, so StartProgram comes first and MakeFiles before TakeFreshBoard.
std::vector<std::string> dialogs;  // their names

}  // namespace

std::string StartProgram(int& argc, char** argv, const char* name) {
  // The path is relative to the directory the program was started from, so the names are read
  // before current_path moves to the scratch directory below.
  for (const auto& file : std::filesystem::directory_iterator("resources/dialogs"))
    dialogs.push_back(file.path().stem());
  const std::filesystem::path scratch = std::filesystem::temp_directory_path() / name;
  std::filesystem::create_directories(scratch);
  // Set before StartApplication, so that settings are looked up in the scratch directory and not
  // in the user's home.
  for (const char* place : {"HOME", "XDG_CONFIG_HOME"}) setenv(place, scratch.c_str(), 1);
  for (const char* port : {"KDX_COM1", "KDX_COM2", "KDX_COM3", "KDX_COM4"}) setenv(port, "none", 1);
  StartApplication(argc, argv);
  whenScriptFails = [](const std::string&) {};  // whatever is asked more often counts as cancelled
  RegisterForeignBoards();
  OpenMainFrame();
  Options->AsciiEditorName = Options->CsvEditorName = "";
  std::filesystem::current_path(scratch);
  OpenStandardFiles();
  return scratch;
}

void MakeFiles(int parts, bool isPoured) {
  constexpr int columns = 100;
  std::filesystem::remove("board.ECO");  // of the last run, which was longer than any netlist
  // The division drops a remainder: 250 parts give 2 rows and so 200 chips, and fewer than 100
  // parts give no row at all.
  Board* const board = MakeGroundedBoard(columns, parts / columns);
  WriteNetlistFile("board.NET");
  WriteDxfFile("board.DXF");
  GetOutputSettings().PlotLayers[TopLayer] = true;
  GetPhotoplotSettings().FilmSizeX = GetPhotoplotSettings().FilmSizeY = maxCoordinate;
  GetPhotoplotSettings().EmbeddedApertures = true;
  CreateApertureListFromShapes();
  WriteGerberFiles("board");
  // Pouring comes after the netlist, drawing and film are written, so isPoured makes a difference
  // to the two board files only.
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

namespace {

void CloseBoards() {
  constexpr int closeAll = 108;
  // With the mark cleared first, closing has no reason to ask whether changes are to be saved.
  for (Board* board : OpenBoardList) board->Modified = false;
  if (CurrentBoard) StartCommand(closeAll);
}

// What is written gets a name of its own.
std::string NameFor(const Dialog& dialog) {
  const std::string offered = dialog.GetText(100);
  // An offer of "board.PCB" becomes "made.PCB" when saving, so what MakeFiles wrote is not
  // overwritten. When opening, "*.PCB" leads to the copy other.PCB, and "*.NET" to board.NET.
  if (dialog.GetName() != "FILE_OPEN") return "made" + std::filesystem::path(offered).extension().string();
  if (offered.ends_with("PCB")) return "other.PCB";
  return offered.ends_with("G??") ? "board.GTL" : "board" + std::filesystem::path(offered).extension().string();
}

void Answer(Dialog& dialog) {
  for (const char* asksForFile : {"FILE_OPEN", "GET_SAVE_AS_FILENAME", "SAVE_PCB_FILE_AS"})
    if (dialog.GetName() == asksForFile) dialog.Type(100, NameFor(dialog));
  // The name has been typed by now, since a click may end the dialog. Yes is tried before OK, each
  // only while the dialog is still open; one that neither could end is cancelled, so that the
  // command goes on.
  for (const int button : {ButtonYes, ButtonOk})
    if (dialog.IsOpen() && dialog.HasControl(button) && dialog.IsEnabled(button)) dialog.Click(button);
  if (dialog.IsOpen()) dialog.End(ButtonCancel);
}

// At a pad, at the chip, and beside it; then Escape, as often as it takes.
void PointAt(int turn) {
  const Component* const chip = FirstComponent();
  BoardWindow* const window = BoardWindow::Find(CurrentBoard->Window);
  // Turns 0 to 2 are indices into places below, so this test also keeps the index in range.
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

}  // namespace

Person::~Person() { CloseBoards(); }

void Person::TakeFreshBoard() {
  // A command may have freed the board, so fresh_ is followed only once it is known to equal
  // CurrentBoard. A second open board also forces a new start.
  if (fresh_ && CurrentBoard == fresh_ && !fresh_->Modified && OpenBoardList.size() == 1) return;
  CloseBoards();
  if (!OpenBoardFile(std::filesystem::current_path() / "board.PCB")) std::exit(1);
  GetRouterSettings().ResultsFileName.clear();
  fresh_ = CurrentBoard;
  fresh_->Modified = false;
}

double Person::Run(int command, double escapeAfter) {
  // A command may show the same dialog repeatedly, hence several answers for each name. Those left
  // over are taken away at the end, or they would pile up from run to run.
  for (const std::string& name : dialogs)
    for (int times = 0; times < 20; ++times) ScriptDialog(name, Answer);
  const int timer = StartTimer(0, [next = 0]() mutable {
    // The next point waits until the pointer loop has used up the last one, so each turn is seen
    // by itself.
    if (IsInPointerLoop() && WaitingInput().empty()) PointAt(next++);
  });
  const std::int64_t start = SteadyMilliseconds();
  std::int64_t stopped = 0, next = 0;
  const int escape = StartTimer(0, [&] {
    const std::int64_t now = SteadyMilliseconds();
    if (double(now - start) < 1000 * escapeAfter || now < next) return;
    // Only the first Escape sets the time that counts. With escapeAfter 2 and a command that ends
    // after 4.5 seconds, Escapes come at about 2, 3 and 4 seconds, and the answer is 2.5.
    if (stopped == 0) stopped = now;
    next = now + 1000;  // one that comes amid a repaint belongs to what was before
    WaitingInput().push_back(KeyStroke(KeyEscape));
  });
  StartCommand(command);
  const std::int64_t end = SteadyMilliseconds();
  // This timer refers to local variables of Run, so it has to stop before they go.
  StopTimer(escape);
  StopTimer(timer);
  // A click or Escape that was not used would otherwise reach the next command.
  WaitingInput().clear();
  TakeUnusedScripts();
  return stopped > 0 ? double(end - stopped) / 1000 : 0;
}

}  // namespace kdx
