// menu.cpp: makes the toolkit's menus from the table: the bar of the frame and menus at the pointer.
#include "platform/menu.h"

#include <QApplication>
#include <QCursor>
#include <QKeyEvent>
#include <QMainWindow>
#include <QMenu>
#include <QMenuBar>
#include <QPointer>
#include <map>

#include "platform/dialog_scripts.h"
#include "platform/event_loop.h"
#include "platform/widgets.h"
#include "platform/windows.h"

namespace kdx {
namespace {

// Turns tables of entries into toolkit menus, for the bar and for popups, and reports choices by
// number. Bar sets are built on first use and kept; a popup lives for one call. Opening an
// outermost command menu asks `events` for the state of its entries and lists the open windows
// anew. Choices from the bar go through RunChosen, which posts them to the event loop, while
// popups return the number to their caller. SetMenuEvents supplies the callbacks that the menus
// look up when they need them.
constexpr int arrangeIcons = 1003;  // the list of open windows follows this entry

MenuEvents events;

// The toolkit shows what follows a tab in the column for shortcuts. It is text only and binds no
// key.
QString EntryText(const std::string& text, const std::string& key) {
  return ToToolkit(key.empty() ? text : text + '\t' + key);
}

// A menu whose entries tell their numbers.
class Menu : public QMenu {
 public:
  // Keeps a reference to `entries`, so the table must outlive the menu. Each entry adds exactly
  // one action, be it separator, command or submenu; Update relies on that order.
  Menu(const std::vector<MenuEntry>& entries, std::function<void(int)> chosen, bool commands, QWidget* parent = nullptr)
      : QMenu(parent), table_(entries), commands_(commands) {
    for (const MenuEntry& entry : entries) {
      if (entry.text.empty()) {
        addSeparator();
      } else if (entry.number) {
        QAction* action = addAction(EntryText(entry.text, entry.key));
        action->setData(entry.number);
        connect(action, &QAction::triggered, [chosen, number = entry.number] { chosen(number); });
        hasWindows_ |= commands && entry.number == arrangeIcons;
      } else {
        auto* inside = new Menu(entry.entries, chosen, commands, this);
        inside->setTitle(ToToolkit(entry.text));
        addMenu(inside);
      }
    }
    if (!commands) return;
    connect(this, &QMenu::hovered, [](QAction* action) { Call(events.highlighted, action->data().toInt()); });
    connect(this, &QMenu::aboutToHide, [] { Call(events.highlighted, 0); });
    // Submenus leave this to the outermost menu, whose Update goes down into them.
    if (!qobject_cast<QMenu*>(parent)) connect(this, &QMenu::aboutToShow, [this] { Open(); });
  }

  // Asks for the states of all its entries.
  void Open() {
    if (!commands_) return;
    Call(events.opening);
    Update();
  }

  // Searches depth first. Separators, submenus and listed windows carry no number and read as 0,
  // so only numbers other than 0 make sense here.
  QAction* Find(int number) const {
    for (QAction* action : actions()) {
      if (action->data().toInt() == number) return action;
      if (auto* inside = dynamic_cast<Menu*>(action->menu()))
        if (QAction* found = inside->Find(number)) return found;
    }
    return nullptr;
  }

 protected:
  // Entries without a letter of their own, such as layers, are found by the first one of their text.
  void keyPressEvent(QKeyEvent* event) override {
    const QString text = event->text();
    const bool isPlain = !text.isEmpty() && text[0].isLetterOrNumber() && !(event->modifiers() & ~Qt::ShiftModifier);
    // Alt with the Alt key itself stands for no letter, so that the comparison below fails for
    // other keys.
    const QKeySequence own(Qt::ALT | (isPlain ? Qt::Key(text[0].toUpper().unicode()) : Qt::Key_Alt));
    QList<QAction*> found;
    for (QAction* action : actions()) {
      if (QKeySequence::mnemonic(action->text()) == own) return QMenu::keyPressEvent(event);
      if (isPlain && action->isEnabled() && action->text().startsWith(text, Qt::CaseInsensitive))
        found.push_back(action);
    }
    if (found.isEmpty()) return QMenu::keyPressEvent(event);
    // Without an active match indexOf gives -1 and the first one is marked. With three matches,
    // repeated typing goes 0, 1, 2 and back to 0.
    setActiveAction(found[(found.indexOf(activeAction()) + 1) % found.size()]);
    if (found.size() > 1) return;
    // A single match is chosen at once, as if Enter had been pressed on it.
    QKeyEvent enter(QEvent::KeyPress, Qt::Key_Return, Qt::NoModifier);
    QMenu::keyPressEvent(&enter);
  }

 private:
  void Update() {
    const QList<QAction*> all = actions();
    // Entry i of the table is action i of the menu. The list of windows comes behind them and
    // shifts nothing.
    for (size_t i = 0; i < table_.size(); ++i) {
      if (auto* inside = dynamic_cast<Menu*>(all[int(i)]->menu())) inside->Update();
      if (!table_[i].number) continue;
      const CommandState state = events.state ? events.state(table_[i].number) : CommandState();
      all[int(i)]->setEnabled(state.enabled);
      all[int(i)]->setCheckable(state.checked);
      all[int(i)]->setChecked(state.checked);
      all[int(i)]->setText(EntryText(state.text.empty() ? table_[i].text : state.text, table_[i].key));
    }
    if (hasWindows_) ListWindows();
  }

  void ListWindows() {
    // Deleting an action also takes it out of the menu. The list is built again at each opening,
    // as windows may have come, gone or changed their titles.
    for (QAction* action : windows_) delete action;
    windows_.clear();
    if (BoardWindow::All().empty()) return;
    windows_.push_back(addSeparator());
    for (BoardWindow* window : BoardWindow::All()) {
      // A single & would mark the next letter as the shortcut: "R&D" must become "R&&D".
      QString title = ToToolkit(window->GetTitle()).replace('&', "&&");
      // The separator is already in the list, so the first window gets 1. From the tenth on there
      // is no digit to press.
      const int place = int(windows_.size());
      if (place < 10) title.prepend(QString("&%1 ").arg(place));
      QAction* action = addAction(title);
      action->setCheckable(true);
      action->setChecked(window == BoardWindow::Active());
      // Holds the number and not the pointer: the window may be closed before the posted call
      // runs.
      connect(action, &QAction::triggered, [number = window->GetNumber()] {
        PostWhenFree([number] {
          if (BoardWindow* open = BoardWindow::Find(number)) open->Activate();
        });
      });
      windows_.push_back(action);
    }
  }

  const std::vector<MenuEntry>& table_;
  bool commands_;
  bool hasWindows_ = false;
  std::vector<QAction*> windows_;
};

// The three sets of menus live as long as the program: a command may exchange them while its own menu closes.
struct Bar {
  std::string name;
  bool enabled = true;
  std::map<std::string, std::vector<Menu*>> sets;
} bar;

QMenuBar* BarWidget() { return FrameWidget() ? FrameWidget()->menuBar() : nullptr; }

std::function<void(int)> chosenAtWork;

// With a bar of work, the command that owns it is still running. PostWhenFree would hold the
// choice back until its HeldInput is gone, so PostCall is used.
void RunChosen(int command) {
  if (chosenAtWork)
    PostCall([command] { Call(chosenAtWork, command); });
  else
    PostWhenFree([command] { Call(events.chosen, command); });
}

// After Escape the bar would keep the keyboard.
void LeaveMenuBar() {
  if (!QApplication::activePopupWidget() && BarWidget() && BarWidget()->hasFocus()) FocusFrame();
}

const std::vector<Menu*>& SetOfBar(const std::string& name) {
  // An unknown name leaves an empty set, and the table is looked up again next time. The frame
  // owns the menus as their parent.
  std::vector<Menu*>& set = bar.sets[name];
  if (!set.empty()) return set;
  if (const std::vector<MenuEntry>* table = FindMenu(name))
    for (const MenuEntry& entry : *table) {
      set.push_back(new Menu(entry.entries, RunChosen, true, FrameWidget()));
      set.back()->setTitle(ToToolkit(entry.text));
      // Posted, because the menu is still closing at this moment and the bar may yet open the next
      // one.
      QObject::connect(set.back(), &QMenu::aboutToHide, [] { PostCall(LeaveMenuBar); });
    }
  return set;
}

int markedChoice = 0;

int OpenAtPointer(const std::vector<MenuEntry>& entries, bool commands, const std::string& name, int present = 0) {
  NeedApplication();
  int chosen = 0;
  Menu menu(
      entries, [&chosen](int number) { chosen = number; }, commands);
  markedChoice = 0;
  // Command menus take their check marks from the states instead, so `present` counts for choice
  // lists alone.
  if (QAction* const marked = commands || !present ? nullptr : menu.Find(present)) {
    marked->setCheckable(true);
    marked->setChecked(true);
    markedChoice = present;
  }
  // A script replaces the user: 0 dismisses the menu, another number must name an enabled entry.
  // Otherwise a complaint is made and 0 comes back.
  if (const std::optional<int> scripted = TakeMenuScript(name)) {
    menu.Open();
    QAction* action = *scripted ? menu.Find(*scripted) : nullptr;
    if (*scripted && (!action || !action->isEnabled()))
      ComplainAboutScript(name + ": entry " + std::to_string(*scripted) + " can't be chosen");
    else if (action)
      chosen = *scripted;
    return chosen;
  }
  menu.exec(QCursor::pos());
  return chosen;
}

Menu* MenuOfCommand(int command) {
  for (Menu* menu : SetOfBar(bar.name))
    if (menu->Find(command)) return menu;
  return nullptr;
}

}  // namespace

void SetMenuEvents(MenuEvents value) { events = std::move(value); }

void ShowMenuBar(std::string_view name) {
  QMenuBar* widget = BarWidget();
  if (!widget || bar.name == name) return;
  bar.name = name;
  // Takes the menus out of the bar without deleting them; they stay in their set for the next
  // time.
  widget->clear();
  for (Menu* menu : SetOfBar(bar.name)) widget->addMenu(menu);
  // The new set may have been shown last under another setting.
  EnableMenuBar(bar.enabled);
}

std::string GetMenuBarName() { return bar.name; }

// The menus alone: a maximised board window has its own buttons in the bar.
void EnableMenuBar(bool enable) {
  bar.enabled = enable;
  for (const Menu* menu : SetOfBar(bar.name)) menu->menuAction()->setEnabled(enable);
}

WorkMenuBar::WorkMenuBar(std::string_view name, std::function<void(int command)> chosen) {
  ShowMenuBar(name);
  EnableMenuBar(true);
  chosenAtWork = std::move(chosen);
}
// Ends the special routing only; the menus shown stay until the next ShowMenuBar.
WorkMenuBar::~WorkMenuBar() { chosenAtWork = nullptr; }
bool IsMenuBarOfWork() { return chosenAtWork != nullptr; }

int OpenPopupMenu(std::string_view name, int present) {
  const std::vector<MenuEntry>* entries = FindMenu(name);
  return entries ? OpenAtPointer(*entries, !IsChoiceList(name), std::string(name), present) : 0;
}

int OpenMenuBarPopup(int place) {
  const std::vector<MenuEntry>* entries = FindMenu(bar.name);
  if (!entries || place < 0 || place >= int(entries->size())) return 0;
  // The script name is the bar's name and the place, such as "X 2" for the third menu of a bar
  // "X".
  return OpenAtPointer((*entries)[size_t(place)].entries, true, bar.name + " " + std::to_string(place));
}

int GetMarkedChoice() { return markedChoice; }

bool ChooseMenuCommand(int command) {
  Menu* menu = MenuOfCommand(command);
  if (!menu || !bar.enabled) return false;
  // Brings the states up to date, as a user opening the menu would, before the entry is tested.
  menu->Open();
  QAction* action = menu->Find(command);
  if (!action->isEnabled()) return false;
  // Runs into RunChosen, so true means that the command was posted, not that it has run.
  action->trigger();
  return true;
}

CommandState GetShownState(int command) {
  Menu* menu = MenuOfCommand(command);
  if (!menu) return {.enabled = false, .checked = false, .text = ""};
  menu->Open();
  const QAction* action = menu->Find(command);
  // Cuts off the shortcut that EntryText appended: "Open\tF3" gives "Open".
  return {action->isEnabled(), action->isChecked(), FromToolkit(action->text().section('\t', 0, 0))};
}

}  // namespace kdx
