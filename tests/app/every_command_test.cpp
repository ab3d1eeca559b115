// every_command_test.cpp: every command, menu entry and key leads somewhere, and every dialog opens from a command.
#include <gtest/gtest.h>

#include <algorithm>
#include <filesystem>
#include <fstream>
#include <map>
#include <regex>
#include <set>

#include "app/command_lists.h"
#include "app/file_commands.h"
#include "clearance/sweeps.h"
#include "common/texts.h"
#include "common/value_scope.h"
#include "platform/clock.h"
#include "platform/event_loop.h"
#include "platform/menu.h"
#include "router/commands/router_dialog.h"
#include "shaperouter/commands/shape_router_commands.h"
#include "support/random_answers.h"
#include "support/whole_program.h"

namespace kdx {
namespace {

void CollectNumbers(const std::vector<MenuEntry>& entries, std::set<int>& numbers) {
  for (const MenuEntry& entry : entries) {
    if (entry.number) numbers.insert(entry.number);
    CollectNumbers(entry.entries, numbers);
  }
}

TEST(EveryCommand, HasANumberOfItsOwnAHandlerAndAHelpLine) {
  constexpr int windowCommands = 1001;
  std::set<int> rows;
  for (const auto list : commandLists)
    for (const Command& command : list()) {
      EXPECT_TRUE(rows.insert(command.number).second) << command.number << " has two rows";
      EXPECT_TRUE(command.number <= lastCommand || command.number >= windowCommands)
          << command.number << " lies beyond lastCommand";
    }
  std::set<int> numbers;
  for (const char* menu : {"BoardMenu", "NoBoardMenu", "PlacerMenu", "POPUP_PLACE_TOOLS"})
    CollectNumbers(*FindMenu(menu), numbers);
  for (const int number : numbers)
    EXPECT_TRUE(number >= windowCommands || LoadResourceText(1000 + number) != "") << number;
  for (const KeyEntry& key : GetKeyEntries()) numbers.insert(key.command);
  for (int number = 1; number <= lastCommand; ++number) numbers.insert(number);
  for (const int number : numbers) EXPECT_TRUE(FindCommand(number) && FindCommand(number)->handler) << number;
}

// A person who looks at everything: presses every button of every dialog that comes up, and then cancels it.
struct CuriousPerson : WholeProgram {
  std::map<std::string, std::vector<int>> buttons;  // of each dialog
  std::map<std::string, std::vector<int>> order;    // in which they are pressed next
  std::set<std::string> seen;
  std::vector<std::pair<int, int>> objects = {{250, 200}, {400, 200}, {600, 200}, {850, 250},
                                              {300, 500}, {420, 520}, {600, 500}, {1800, 1400}};  // that are clicked
  Board* fresh = nullptr;
  std::function<void(Dialog&)> answer = [this](Dialog& dialog) { LookAt(dialog); };

  void SetUp() override {
    WholeProgram::SetUp();
    AnswerAnything();
    for (const auto& file : std::filesystem::directory_iterator(ProjectPath("resources/dialogs"))) {
      std::vector<int>& found = buttons[file.path().stem()];
      std::ifstream text(file.path());
      for (std::string word; text >> word;)
        if (int number; (word == "button" || word == "colour") && text >> number && number > ButtonCancel)
          found.push_back(number);
    }
    for (const char* name : {"SETUP_PRINTER_FINAL", "SETUP_PRINTER_COMPOSITE"})
      std::erase(buttons[name], 102);  // opens a dialog of the toolkit, which no script can answer
    runShapeRouterDialog = RunSetupCctDialog;
  }

  // Every number has a range, which holds what it is at first: its dialog stays open with what lies far beyond.
  void TypeTooLittle(Dialog& dialog) {
    for (const char* kind : {"number", "real", "length"})
      for (const int field : dialog.FieldsOf(kind)) {
        const std::string before = dialog.GetText(field), tooLittle = "-999999";
        if (!dialog.IsEnabled(field)) continue;
        dialog.Type(field, tooLittle);
        if (dialog.GetText(field) != tooLittle) continue;  // it is hidden, or corrects what is typed
        dialog.Click(ButtonOk);
        ASSERT_TRUE(dialog.IsOpen()) << dialog.GetName() << " takes " << tooLittle << " for " << field;
        EXPECT_TRUE(dialog.HasFocus(field)) << dialog.GetName() << " has another fault than " << field;
        dialog.Type(field, before + " ");  // which is looked at, unlike what was shown
      }
  }

  void LookAt(Dialog& dialog) {
    const std::string name = dialog.GetName();
    if (seen.insert(name).second && name != "COLOR_SELECT") TypeTooLittle(dialog);  // of colours the lowest bits count
    if (!dialog.IsOpen()) return;
    if (name == "FILE_OPEN" && dialog.GetText(100) == "*.NET") dialog.Type(100, "dusk.net");
    // The netlist is that of another board.
    if (name == "YES_NO" && dialog.GetText(101).ends_with("all the same?")) return dialog.Click(ButtonYes);
    // Some buttons end the dialog: each time that the command shows it another one comes first.
    const std::vector<int> pressed = order[name];
    if (!pressed.empty()) std::ranges::rotate(order[name], order[name].begin() + 1);
    for (const int button : pressed)
      if (dialog.IsOpen() && dialog.IsEnabled(button)) dialog.Click(button);
    const bool leadsOn = name == "FILE_OPEN" || name == "GET_SAVE_AS_FILENAME" || name == "SETUP_NETLIST_LOAD";
    if (dialog.IsOpen()) leadsOn ? dialog.Click(ButtonOk) : dialog.End(ButtonCancel);
  }

  static void CloseAll() {
    StartCommand(15);  // a placer keeps its board open
    Settle();
    for (Board* board : OpenBoardList) board->Modified = false;
    StartCommand(108);
    Settle();
  }

  void BeginAnew() {
    CloseAll();
    StartCommand(110);
    Settle();
    window = BoardWindow::Find(CurrentBoard->Window);
    ZoomToArea(0, 0, Mil(2000), Mil(1500));
    // One of each kind, and a component with a net, where nothing else lies.
    PlaceTrack(Mil(200), Mil(200), Mil(300), Mil(200));
    PlaceVia(Mil(400), Mil(200));
    PlacePad(Mil(600), Mil(200));
    PlaceFill({Mil(800), Mil(200), Mil(900), Mil(300)});
    PlaceArc(Mil(200), Mil(500), Mil(100), 0, 360, Mil(10));
    PlaceString(Mil(400), Mil(500), "text");
    Component* component = NameComponent(PlaceComponent(Mil(600), Mil(500), 2), "X99");
    component->Pads->PlaneConnection = 1;
    PlaceNet("NET99", {component->Pads, NextPad(component->Pads)});
    CurrentBoard->Modified = false;
    fresh = CurrentBoard;
  }
  // No command has changed the board, and none has opened or closed one.
  bool IsFresh() const { return fresh && CurrentBoard == fresh && !fresh->Modified && OpenBoardList.size() == 1; }

  void Try(int command) {
    order = buttons;  // whatever others have shown, which depends on how fast the machine is
    for (const auto& [name, unused] : buttons)
      for (int times = 0; times < 3; ++times) ScriptDialog(name, [this](Dialog& dialog) { answer(dialog); });
    auto next = std::begin(objects);
    const int timer = StartTimer(1, [&] {
      if (!IsCommandWaiting() || !WaitingInput().empty()) return;
      next == std::end(objects) ? GiveKey(KeyEscape) : PostClick(*window, At(next->first, next->second));
      if (next != std::end(objects)) ++next;
    });
    StartCommand(command);
    Settle();
    StopTimer(timer);
    TakeUnusedScripts();
  }
};

const std::set<int> leaveTheProgram{109, 112, 113, 283, 301, 305};

TEST_F(CuriousPerson, FindsEveryDialog) {
  for (int command = 1; command <= lastCommand; ++command) {
    if (leaveTheProgram.contains(command)) continue;
    if (!IsFresh()) BeginAnew();
    SCOPED_TRACE(command);
    const SettingsBlocks before = GetSettingsBlocks();
    Try(command);
    constexpr int routeAll = 277;  // notes the names of its files
    EXPECT_TRUE(!IsFresh() || GetSettingsBlocks() == before || command == routeAll) << "Cancel keeps something";
  }
  // Nothing asks with OK and Cancel, and this printer has colours. The others belong to work that takes longer than
  // here, to foreign files, to memory that runs out, and to a desktop without a program for texts.
  seen.insert({"OK_CANCEL", "GRAY_MAP", "GERBER_STATUS", "PRINT_CANCEL", "ROUTE_STATUS", "PADS_LAYERS", "PDIF_LAYERS",
               "MEMORY_MONITOR_WARNING", "SHOW_FILE"});
  for (const auto& [name, unused] : buttons) EXPECT_TRUE(seen.contains(name)) << name;
}

// Who turns back at the first question has the board as it was, and selected what was.
TEST_F(CuriousPerson, MayTurnBack) {
  bool isAsked = false;
  answer = [&](Dialog& dialog) {
    isAsked = true;
    dialog.End(ButtonCancel);
  };
  for (int command = 1; command <= lastCommand; ++command) {
    if (leaveTheProgram.contains(command)) continue;
    if (!IsFresh()) BeginAnew();
    StartCommand(34);
    const BoardImage before = TakeBoardImage();
    isAsked = false;
    for (const auto& [name, unused] : buttons)
      for (int times = 0; times < 3; ++times) ScriptDialog(name, [this](Dialog& dialog) { answer(dialog); });
    const int timer = StartTimer(1, [&] {
      if (!IsCommandWaiting() || !WaitingInput().empty()) return;
      isAsked = true;
      GiveKey(KeyEscape);
    });
    StartCommand(command);
    Settle();
    StopTimer(timer);
    TakeUnusedScripts();
    const std::string change = isAsked && CurrentBoard == fresh ? CompareBoards(before, TakeBoardImage()) : "";
    EXPECT_EQ(change, "") << command << ' ' << FindCommand(command)->name;
  }
}

// What is changed and not marked so is lost without a question when the board is closed. Each command is tried by
// somebody who takes up whatever its dialogs offer.
TEST_F(CuriousPerson, IsAskedAboutWhateverWouldBeLost) {
  RandomAnswers determined;
  answer = [&](Dialog& dialog) { determined.Answer(dialog); };
  const auto describe = [] {  // what is selected, and which connections are shown, is nobody's work
    static const std::regex looks(" (Status|Flags)=[0-9]+");
    return std::regex_replace(DescribeBoardInOrder(), looks, "");
  };
  const std::set<int> noteWhatTheyUsed{277, 503, 504};  // files and a printer
  for (int command = 1; command <= lastCommand; ++command) {
    if (leaveTheProgram.contains(command)) continue;
    if (!IsFresh()) BeginAnew();
    const std::string before = describe();
    const SettingsBlocks settings = GetSettingsBlocks();
    determined.random.seed(unsigned(command));
    Try(command);
    if (IsBoardNamed()) fresh = nullptr;  // some save what they have done
    if (!IsFresh()) continue;
    SCOPED_TRACE(FindCommand(command)->name);
    EXPECT_EQ(before, describe()) << command;
    EXPECT_TRUE(GetSettingsBlocks() == settings || noteWhatTheyUsed.contains(command)) << command;
  }
}

// Whatever works on the selection asks before it takes along what nobody sees. With No, everything is as it would be
// had nothing been selected.
TEST_F(CuriousPerson, LeavesWhatIsHiddenAlone) {
  std::set<int> asked;
  int running = 0;
  answer = [&](Dialog& dialog) {
    const std::string name = dialog.GetName();
    if (name == "YES_NO") {
      const bool isAboutHidden = dialog.GetText(101).starts_with("Hidden: ");
      if (isAboutHidden) asked.insert(running);
      return dialog.Click(isAboutHidden ? ButtonNo : ButtonYes);
    }
    if (name != "ENTER_UNIT") return dialog.End(ButtonCancel);
    dialog.Type(101, "90");
    dialog.Click(ButtonOk);
    if (dialog.IsOpen()) dialog.End(ButtonCancel);
  };
  const auto changes = [&](int command, bool selected) {
    if (!IsFresh()) BeginAnew();
    SetCurrentLayer(KeepOutLayer);  // always shown
    for (int layer = 1; layer <= layerCount; ++layer) SetLayerVisible(layer, false);
    StartCommand(34);
    DeselectAll();
    const std::string before = DescribeBoardInOrder();
    if (selected) StartCommand(34);
    running = command;
    Try(command);
    if (CurrentBoard != fresh) return false;
    DeselectAll();
    const bool isChanged = DescribeBoardInOrder() != before;
    if (isChanged) fresh = nullptr;
    CurrentBoard->Modified = false;
    return isChanged;
  };
  for (int command = 1; command <= lastCommand; ++command)
    if (!leaveTheProgram.contains(command) && changes(command, true) && changes(command, true)) {  // on a new board
      EXPECT_TRUE(changes(command, false)) << command << " changes what is hidden";
    }
  for (const int command : {4, 9, 29, 30, 36, 37, 38, 41, 47, 240, 255, 261, 263, 264, 276, 530, 532})
    EXPECT_TRUE(asked.contains(command)) << command;
}

// A click means what is seen there. On a board that is hidden it moves, changes and deletes nothing.
TEST_F(CuriousPerson, ClicksOnNothingThatIsHidden) {
  answer = [](Dialog& dialog) { dialog.End(ButtonCancel); };
  const auto look = [] {
    static const std::regex marks(" Status=[0-9]+");  // copper that was placed there may lie too close
    BoardImage image;
    for (const auto& [record, text] : TakeBoardImage())
      if (record->Kind <= RecordKind::Component) image[record] = std::regex_replace(text, marks, "");
    return image;
  };
  constexpr int placeVias = 237;  // there is one via at a place: a hidden one gets the new size
  for (int command = 1; command <= lastCommand; ++command) {
    if (leaveTheProgram.contains(command) || command == placeVias) continue;
    if (!IsFresh()) BeginAnew();
    SetCurrentLayer(KeepOutLayer);  // always shown
    for (int layer = 1; layer <= displayLayerCount; ++layer) SetLayerVisible(layer, false);
    const BoardImage before = look();
    Try(command);
    if (CurrentBoard != fresh) continue;
    BoardImage after = look();
    std::erase_if(after, [&](const auto& entry) { return !before.contains(entry.first); });  // what was placed
    EXPECT_EQ(CompareBoards(before, after), "") << command << ' ' << FindCommand(command)->name;
  }
}

// Copper of a polygon stays together: all of it is moved, changed or deleted, or none.
TEST_F(CuriousPerson, TakesNoPieceOutOfAPour) {
  answer = [](Dialog& dialog) { dialog.End(ButtonCancel); };
  objects = {{1250, 1000}, {1250, 1050}, {1300, 1150}, {1100, 1200}, {1250, 1100}, {1700, 1300}};
  for (int command = 1; command <= lastCommand; ++command) {
    if (leaveTheProgram.contains(command)) continue;
    BeginAnew();
    Polygon* const polygon = PlacePolygon({Mil(1000), Mil(900), Mil(1500), Mil(1300)}, TopLayer);
    std::vector<PrimitiveHeader*> pieces;
    for (const int y : {1000, 1050, 1100}) {
      Track* const track = PlaceTrack(Mil(1100), Mil(y), Mil(1400), Mil(y));
      SetTrackPolygon(track, polygon);
      pieces.push_back(track);
    }
    Arc* const arc = PlaceArc(Mil(1250), Mil(1150), Mil(50), 0, 360, Mil(10));
    arc->Polygon = polygon;
    Fill* const fill = PlaceFill({Mil(1050), Mil(1180), Mil(1150), Mil(1250)});
    fill->Polygon = polygon;
    pieces.insert(pieces.end(), {arc, fill});
    const BoardImage before = TakeBoardImage();
    Try(command);
    if (CurrentBoard != fresh) continue;
    const BoardImage after = TakeBoardImage();
    const auto stays = std::ranges::count_if(pieces, [&](const PrimitiveHeader* piece) {
      return after.contains(piece) && after.at(piece) == before.at(piece);
    });
    EXPECT_TRUE(stays == 0 || stays == std::ssize(pieces))
        << command << ' ' << FindCommand(command)->name << " leaves " << stays << " of " << pieces.size();
  }
}

// Long work and long repaints let events in now and then, here at every occasion. What is half done then shows, and
// must not stay.
TEST_F(CuriousPerson, SeesWhatARepaintShows) {
  const ValueScope hurried(haste, std::int64_t{1000});
  answer = [](Dialog& dialog) {
    for (const int button : {ButtonYes, ButtonOk})
      if (dialog.IsOpen() && dialog.HasControl(button)) dialog.Click(button);
    if (dialog.IsOpen()) dialog.End(ButtonCancel);
  };
  std::set<std::string> known;
  for (int command = 1; command <= lastCommand; ++command) {
    const char* const name = FindCommand(command)->name;
    constexpr int densityMap = 97;  // is seen until a repaint
    if (leaveTheProgram.contains(command) || command == densityMap || !known.insert(name).second) continue;
    if (!IsFresh()) BeginAnew();
    StartCommand(34);
    RefreshCommand();
    const int layer = GetCurrentLayer();
    Try(command);
    SCOPED_TRACE(name);
    // Another layer comes on top with the next repaint only.
    if (CurrentBoard == fresh && GetCurrentLayer() == layer) ExpectFreshPicture();
  }
}

#ifdef __SANITIZE_ADDRESS__  // it counts to the byte what is in use
extern "C" std::size_t __sanitizer_get_current_allocated_bytes();

// The program lives for days. What a command takes for itself the first times it may keep, but not more each time.
TEST_F(CuriousPerson, FindsNoCommandThatHoldsOnToMemory) {
  const auto grows = [&](int command) {
    CloseAll();
    const std::size_t before = __sanitizer_get_current_allocated_bytes();
    BeginAnew();
    Try(command);
    CloseAll();
    return __sanitizer_get_current_allocated_bytes() > before;
  };
  std::set<std::string> known;
  for (int command = 1; command <= lastCommand; ++command) {
    const char* const name = FindCommand(command)->name;
    if (leaveTheProgram.contains(command) || !known.insert(name).second) continue;
    constexpr int patience = 40;
    int runs = 0;
    while (runs < patience && grows(command)) ++runs;
    EXPECT_LT(runs, patience) << command << ' ' << name << " keeps some memory at each run";
  }
}
#endif

}  // namespace
}  // namespace kdx
