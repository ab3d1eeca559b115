// dialog_scripts.cpp: answers of tests to dialogs and menus, and the actions of a user that they consist of.
#include "platform/dialog_scripts.h"

#include <QAbstractButton>
#include <QComboBox>
#include <QCoreApplication>
#include <QDialog>
#include <QLineEdit>
#include <QListView>
#include <QTimer>
#include <algorithm>
#include <deque>
#include <map>

#include "platform/dialog.h"
#include "platform/dialog_parts.h"
#include "platform/menu.h"
#include "platform/widgets.h"

namespace kdx {

// Lets tests stand in for the user: scripts wait in queues by the name of their dialog or menu,
// and each opening takes the oldest one. RunScriptOf runs a dialog's script from the event loop,
// where it acts through Click, Type, Choose and DoubleClick. These go through Reach, which
// complains about controls that are disabled or hidden. Setting whenScriptFails also makes missing
// scripts a complaint; while it is empty, complaints vanish and a dialog without a script is left
// alone.
std::function<void(const std::string&)> whenScriptFails;

namespace {

std::map<std::string, std::deque<DialogScript>>& DialogScripts() {
  static std::map<std::string, std::deque<DialogScript>> scripts;
  return scripts;
}

std::map<std::string, std::deque<int>>& MenuScripts() {
  static std::map<std::string, std::deque<int>> scripts;
  return scripts;
}

// A queue is erased with its last script, so a name that is found has at least one and front() is
// valid.
template <class Script>
std::optional<Script> Take(std::map<std::string, std::deque<Script>>& scripts, const std::string& name) {
  const auto found = scripts.find(name);
  if (found == scripts.end()) return std::nullopt;
  Script script = std::move(found->second.front());
  found->second.pop_front();
  if (found->second.empty()) scripts.erase(found);
  return script;
}

// A name comes once for each script still waiting: three left for one dialog give its name three
// times. The queues are empty afterwards.
template <class Script>
void TakeNames(std::map<std::string, std::deque<Script>>& scripts, std::vector<std::string>& names) {
  for (const auto& [name, waiting] : scripts) names.insert(names.end(), waiting.size(), name);
  scripts.clear();
}

// The control, when a user could reach it.
Control* Reach(Dialog& dialog, int id, const char* action) {
  Control* control = dialog.GetParts().Find(id);
  // isVisibleTo asks whether the control would show if the window did, so a window not yet on the
  // screen does not count against it.
  if (control && control->widget->isEnabled() && control->widget->isVisibleTo(dialog.GetParts().window.get()))
    return control;
  ComplainAboutScript(dialog.GetName() + ": control " + std::to_string(id) + " can't be " + action);
  return nullptr;
}

}  // namespace

void ComplainAboutScript(const std::string& complaint) {
  if (whenScriptFails) whenScriptFails(complaint);
}

void ScriptDialog(std::string_view name, DialogScript script) {
  DialogScripts()[std::string(name)].push_back(std::move(script));
}

void ScriptDialog(std::string_view name, int button) {
  ScriptDialog(name, [button](Dialog& dialog) {
    // A dialog may lack a cancel button and still be cancelled, so this ends it directly instead
    // of complaining about the control.
    if (button == ButtonCancel && !dialog.HasControl(ButtonCancel))
      dialog.End(ButtonCancel);
    else
      dialog.Click(button);
  });
}

void ScriptMenu(std::string_view name, int number) { MenuScripts()[std::string(name)].push_back(number); }

std::vector<std::string> TakeUnusedScripts() {
  std::vector<std::string> names;
  TakeNames(DialogScripts(), names);
  TakeNames(MenuScripts(), names);
  return names;
}

void RunScriptOf(Dialog& dialog) {
  // Taken now, not when the timer fires, so that a dialog of the same name opened meanwhile gets
  // the next script.
  std::optional<DialogScript> script = Take(DialogScripts(), dialog.GetName());
  if (!script && !whenScriptFails) return;
  // The window is the timer's context: if it is destroyed first, the call never comes.
  QTimer::singleShot(0, dialog.GetParts().window.get(), [&dialog, script] {
    // A copy, because the script may close the dialog; the name then tells whether it is still
    // open before it is touched again.
    const std::string name = dialog.GetName();
    for (int turns = 0; turns < 20 && !dialog.GetParts().window->isActiveWindow(); ++turns)
      QCoreApplication::processEvents();  // until it has the focus
    if (script) (*script)(dialog);
    if (!FindOpenDialog(name)) return;
    const std::string text = dialog.GetText(101).empty() ? dialog.GetCaption() : dialog.GetText(101);
    ComplainAboutScript(name + (script ? " stays open: " : " has no script: ") + text);
    // A dialog left open would keep the test waiting. If End does not close it, the window itself
    // is told to finish.
    dialog.End(ButtonCancel);
    if (dialog.IsOpen()) dialog.GetParts().window->done(ButtonCancel);
  });
}

std::optional<int> TakeMenuScript(const std::string& name) {
  const std::optional<int> number = Take(MenuScripts(), name);
  // In tests a menu without a script counts as closed without a choice, so nothing waits for a
  // user.
  if (number || !whenScriptFails) return number;
  ComplainAboutScript(name + " has no script");
  return 0;
}

void Dialog::Click(int id) {
  if (Control* control = Reach(*this, id, "clicked"))
    if (auto* button = qobject_cast<QAbstractButton*>(control->widget)) button->click();
}

void Dialog::Type(int id, std::string_view text) {
  if (Control* control = Reach(*this, id, "typed into")) {
    if (auto* edit = qobject_cast<QLineEdit*>(control->widget)) {
      edit->setFocus();
      // With everything selected, insert replaces the old text instead of adding to it, and checks
      // the result against the field's validator as setText would not.
      edit->selectAll();
      edit->insert(ToToolkit(text));
    }
  }
}

void Dialog::Choose(int id, int place) {
  Control* control = Reach(*this, id, "chosen from");
  if (!control) return;
  // Places count from 0: with three entries, 0 to 2 are valid.
  if (place < 0 || place >= int(GetEntries(id).size()))
    return ComplainAboutScript(GetName() + ": control " + std::to_string(id) + " has no such entry");
  control->widget->setFocus();
  if (auto* combo = qobject_cast<QComboBox*>(control->widget)) combo->setCurrentIndex(place);
  if (auto* list = qobject_cast<QListView*>(control->widget)) list->setCurrentIndex(list->model()->index(place, 0));
}

void Dialog::Choose(int id, std::string_view entry) {
  const std::vector<std::string> entries = GetEntries(id);
  const auto found = std::find(entries.begin(), entries.end(), entry);
  // An entry that is not there becomes place -1, which the other Choose reports. Of equal entries
  // the first is chosen.
  Choose(id, found == entries.end() ? -1 : int(found - entries.begin()));
}

void Dialog::DoubleClick(int id) {
  // Calls the handler directly, without a mouse event; a control without one does nothing.
  if (Control* control = Reach(*this, id, "double clicked"))
    if (control->doubleClick) control->doubleClick();
}

}  // namespace kdx
