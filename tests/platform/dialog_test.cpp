// dialog_test.cpp: dialogs and menus as a user works with them.
#include "platform/dialog.h"

#include <gtest/gtest.h>

#include <filesystem>
#include <set>
#include <utility>

#include "platform/dialog_format.h"
#include "platform/menu.h"
#include "platform/resources.h"
#include "support/files.h"
#include "support/screen.h"

namespace kdx {
namespace {

// Works dialogs and menus through scripts that stand in for the user. A test calls StartScreen,
// registers a script under the name of a dialog or menu, and then opens it; Run carries out the
// script and returns the button that ended the dialog. Complaints about scripts and controls go to
// the shared hook whenScriptFails, which two tests replace for a while. The resource test needs no
// screen: it reads the dialog files and gathers control numbers through nested items.
void CollectNumbers(const std::vector<DialogItem>& items, std::multiset<int>& numbers) {
  for (const DialogItem& item : items) {
    // Items with number 0 are left out, so any number of them may share it.
    if (item.number) numbers.insert(item.number);
    CollectNumbers(item.beside, numbers);
    CollectNumbers(item.inside, numbers);
  }
}

TEST(Dialogs, EveryResourceIsReadAndHasEachNumberOnce) {
  int count = 0;
  for (const auto& entry : std::filesystem::directory_iterator(ProjectPath("resources/dialogs"))) {
    const std::string name = entry.path().filename().string();
    // The directory gives the names, but the text comes from FindResource; a file it doesn't find
    // is read as "?".
    const DialogForm form = ReadDialogForm(FindResource("dialogs/" + name).value_or("?"));
    for (const std::string& line : form.faults) ADD_FAILURE() << name << ": " << line;
    std::multiset<int> numbers;
    CollectNumbers(form.items, numbers);
    for (int number : numbers) EXPECT_EQ(numbers.count(number), 1u) << name << ": " << number;
    ++count;
  }
  // An empty directory would otherwise pass without a single check.
  EXPECT_GT(count, 0);
}

TEST(Dialogs, TheProgramHearsTheUserOnly) {
  StartScreen();
  ScriptDialog("ENTER_UCASE_STR", [](Dialog& dialog) {
    // Letters become capitals and the limit of 7 counts a Chinese character as two: U1 is 2, with
    // 顶层 6, with A 7, so the b is dropped.
    dialog.Type(101, "u1顶层ab");
    EXPECT_EQ(dialog.GetText(101), "U1顶层A");
    dialog.Click(1);
  });
  Dialog dialog("ENTER_UCASE_STR");
  int changes = 0;
  dialog.SetTextLimit(101, 7);
  dialog.OnChange(101, [&] { ++changes; });
  dialog.SetText(101, "C1");
  // Setting the text from the program must not call the handler; the typing in the script then
  // counts as one change.
  EXPECT_EQ(changes, 0);
  EXPECT_EQ(dialog.Run(), ButtonOk);
  EXPECT_EQ(changes, 1);
  ScriptDialog("ENTER_UCASE_STR", [](Dialog& full) {
    // The dialog still holds its 7 units from the first run, so an X typed at the start finds no
    // room and must not push out the last letter.
    full.SetFocus(101);
    PressKey(KeyHome);
    PressKey('X');
    PressKey('X', Alt);  // no control has that letter
    full.Click(1);
  });
  dialog.Run();
  EXPECT_EQ(dialog.GetText(101), "U1顶层A");
}

TEST(Dialogs, EnterMeansOkAtOnce) {
  StartScreen();
  // One is wider than the screen and scrolls, the other one begins with a button.
  for (const auto& [name, first] : {std::pair{"SETUP_CCT", 120}, std::pair{"SETUP_PHOTOPLOTTER", 121}}) {
    // The copy in the capture is needed because a structured binding can't be captured by
    // reference or by name in C++17.
    ScriptDialog(name, [first = first](Dialog& dialog) {
      EXPECT_TRUE(dialog.HasFocus(first));
      PressKey(KeyEnter);
    });
    EXPECT_EQ(Dialog(name).Run(), ButtonOk);
  }
}

TEST(Dialogs, TheLetterOfOkIsItsOwn) {
  StartScreen();
  ScriptDialog("SETUP_LAYERS", [](Dialog&) { PressKey('O'); });  // "all off" would have it, too
  EXPECT_EQ(Dialog("SETUP_LAYERS").Run(), ButtonOk);
}

TEST(Dialogs, AControlThatIsMissingIsAComplaint) {
  StartScreen();
  int complaints = 0;
  const auto before = std::exchange(whenScriptFails, [&](const std::string&) { ++complaints; });
  Dialog dialog("ENTER_UCASE_STR");
  dialog.SetText(101, "it has this one");
  EXPECT_EQ(complaints, 0);
  dialog.SetText(999, "but not this");
  // Control 101 exists but holds text and can't be checked, so this is a complaint too: one here
  // and three for 999 make 4.
  dialog.SetChecked(101, true);
  dialog.SetEntries(999, {"a"});
  dialog.OnClick(999, [] {});
  // The counting hook refers to a local variable, so it must not outlive this test.
  whenScriptFails = before;
  EXPECT_EQ(complaints, 4);
}

TEST(Dialogs, ButtonsEscapeAndTheExpandedForm) {
  StartScreen();
  ScriptDialog("YES_NO", ButtonNo);
  EXPECT_EQ(Dialog("YES_NO").Run(), ButtonNo);
  ScriptDialog("YES_NO", [](Dialog&) { PressKey(KeyEscape); });
  // Escape gives ButtonCancel even where the user is asked for yes or no.
  EXPECT_EQ(Dialog("YES_NO").Run(), ButtonCancel);
  ScriptDialog("YES_NO", [](Dialog&) { PressKey(KeyEnter); });
  EXPECT_EQ(Dialog("YES_NO").Run(), ButtonYes);
  ScriptDialog("YES_NO", [](Dialog&) { PressKey('N'); });
  EXPECT_EQ(Dialog("YES_NO").Run(), ButtonNo);

  ScriptDialog("CHANGE_TRACK", [](Dialog& dialog) {
    EXPECT_FALSE(dialog.IsExpanded());
    dialog.Click(501);
    EXPECT_FALSE(dialog.IsEnabled(501));
    dialog.Choose(215, "任意");
    dialog.Click(402);
    dialog.Click(ButtonOk);
  });
  Dialog dialog("CHANGE_TRACK");
  EXPECT_EQ(dialog.Run(), ButtonOk);
  // GetChecked gives the position in the list, counted from 0, so 402 is 1. The values can still
  // be read after Run has closed the dialog.
  EXPECT_EQ(dialog.GetChecked({401, 402}), 1);
  EXPECT_EQ(dialog.GetChoice(215), 2);
}

TEST(Dialogs, TabGoesToTheChosenRadioButton) {
  StartScreen();
  ScriptDialog("SETUP_ANNOTATE", [](Dialog& dialog) {
    EXPECT_TRUE(dialog.HasFocus(104));
    for (int i = 0; i < 3; ++i) PressKey(KeyTab);
    // Space chooses the radio button that has the focus, so position 3 at the end, which is 104,
    // shows that Tab led to no other one.
    PressKey(KeySpace);  // it would choose another one
    dialog.Click(ButtonOk);
  });
  Dialog dialog("SETUP_ANNOTATE");
  for (int id = 101; id <= 105; ++id) dialog.SetChecked(id, id == 104);
  EXPECT_EQ(dialog.Run(), ButtonOk);
  EXPECT_EQ(dialog.GetChecked({101, 102, 103, 104, 105}), 3);
}

TEST(Dialogs, OneThatNobodyAnswersFailsItsTest) {
  StartScreen();
  std::vector<std::string> complaints;
  const auto usual = std::exchange(whenScriptFails, [&](const std::string& text) { complaints.push_back(text); });
  Dialog dialog("YES_NO");
  dialog.SetText(101, "继续吗?");
  EXPECT_EQ(dialog.Run(), ButtonCancel);
  // This run makes two complaints: control 77 can't be clicked, and the script then ends with the
  // dialog still open. Run returns ButtonCancel instead of waiting forever.
  ScriptDialog("YES_NO", [](Dialog& open) { open.Click(77); });
  EXPECT_EQ(dialog.Run(), ButtonCancel);
  whenScriptFails = usual;
  EXPECT_EQ(complaints,
            (std::vector<std::string>{"YES_NO has no script: 继续吗?", "YES_NO: control 77 can't be clicked",
                                      "YES_NO stays open: 继续吗?"}));
}

TEST(Dialogs, AStatusWindowHearsItsUserWhileTheProgramWorks) {
  StartScreen();
  HeldInput held;
  Dialog status("ROUTE_STATUS");
  bool stopped = false;
  status.OnClick(ButtonCancel, [&] { stopped = true; });
  status.Show();
  Settle();
  status.SetText(101, "12");
  PostKey(KeyEscape);
  // PostKey only queues the key and PollInput delivers it. The bound of three ends the loop even
  // if the handler is never called.
  for (int i = 0; i < 3 && !stopped; ++i) PollInput();
  EXPECT_TRUE(stopped);
  // Cancel only calls the handler here; the window stays until the program closes it.
  EXPECT_TRUE(status.IsOpen());
  status.Close();
  EXPECT_FALSE(status.IsOpen());
}

class Menus : public testing::Test {
 protected:
  void SetUp() override {
    StartScreen();
    // A static is initialised once, so all tests of this fixture share one frame, while handlers
    // and menu bar are set anew for each.
    static bool open = (OpenFrame("KDX", {}), true);
    (void)open;
    SetMenuEvents({.opening = [this] { ++openings; },
                   .state =
                       [](int command) {
                         return CommandState{command != 107, command == 114, command == 99 ? "&Undo Move" : ""};
                       },
                   .highlighted = {},
                   .chosen = [this](int command) { chosen.push_back(command); }});
    ShowMenuBar("BoardMenu");
  }
  // The handlers hold this, and each test has its own fixture object, so they must go before it
  // does.
  void TearDown() override { SetMenuEvents({}); }
  int openings = 0;
  std::vector<int> chosen;
};

TEST_F(Menus, BarShowsStatesAndRunsCommandsAfterClosing) {
  EXPECT_FALSE(ChooseMenuCommand(107));
  EXPECT_FALSE(ChooseMenuCommand(302));  // only without a board
  EXPECT_TRUE(ChooseMenuCommand(504));   // in a submenu
  // Choosing only queues the command; it reaches the handler in Settle, once the menu has closed.
  EXPECT_TRUE(chosen.empty());
  Settle();
  EXPECT_EQ(chosen, std::vector<int>{504});
  EXPECT_EQ(openings, 2);
  EXPECT_TRUE(GetShownState(114).checked);
  EXPECT_EQ(GetShownState(99).text, "&Undo Move");
  ShowMenuBar("NoBoardMenu");
  EXPECT_TRUE(ChooseMenuCommand(302));
  Settle();
}

TEST_F(Menus, AtThePointer) {
  ScriptMenu("POPUP_TRACK", 10);
  // A popup returns the chosen command to its caller, or 0 for none, and doesn't go through the
  // chosen handler, which is why that list stays empty to the end.
  EXPECT_EQ(OpenPopupMenu("POPUP_TRACK"), 10);
  EXPECT_EQ(GetMenuEntryText("POPUP_TRACK", 10), "0.25 mm");
  EXPECT_EQ(GetMenuEntryText("POPUP_FONT", 2), "Sans Serif");
  EXPECT_EQ(GetMenuEntryText("POPUP_FONT", 9), "");
  ScriptMenu("POPUP_EDIT", 0);
  EXPECT_EQ(OpenPopupMenu("POPUP_EDIT"), 0);
  ScriptMenu("BoardMenu 0", 110);
  EXPECT_EQ(OpenMenuBarPopup(0), 110);
  EXPECT_EQ(OpenPopupMenu("POPUP_NONE"), 0);
  EXPECT_TRUE(chosen.empty());
}

TEST(MenuTable, KeysAndChoiceLists) {
  EXPECT_TRUE(IsChoiceList("POPUP_LAYERS"));
  EXPECT_FALSE(IsChoiceList("POPUP_ZOOM"));
  EXPECT_EQ(GetChoiceTexts("POPUP_LAYERS").size(), 34u);
  EXPECT_EQ(GetKeyEntries().front().command, 284);
}

}  // namespace
}  // namespace kdx
