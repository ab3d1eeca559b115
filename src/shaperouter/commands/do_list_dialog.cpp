// do_list_dialog.cpp: the list of commands, and the dialog for the options of each kind.
#include "shaperouter/commands/do_list_dialog.h"

#include <algorithm>
#include <map>
#include <string>

#include "boarddb/board.h"
#include "boarddb/settings.h"
#include "common/file_dialogs.h"
#include "common/file_names.h"
#include "common/messages.h"
#include "common/program_dialog.h"
#include "common/strings.h"
#include "platform/text_file.h"
#include "shaperouter/do_commands.h"

namespace kdx {

namespace {

// Lets the user put together DoCommandList, which the dialog changes directly and not as a copy. A
// kind of command with options is edited in a dialog of its own, built from the list of its
// options. Add and Edit both pass through KindTemplate, which holds one record for each kind as
// long as the program runs.
constexpr int listBox = 99, editButton = 4, deleteButton = 5, loadButton = 6, saveButton = 7, addButtons = 10;

// What the dialog of each kind showed last; a new command begins with it.
DoCommandItem& KindTemplate(int kind) {
  static std::map<int, DoCommandItem> templates;
  // An entry that is there stays as it is; only a kind asked for the first time gets the new
  // record.
  return templates.try_emplace(kind, NewCommandRecord(kind)).first->second;
}

// The controls are numbered from 101 in the order of the options, so the third option belongs to
// control 103. The order in the dialog resource and in Options must stay the same. The bindings
// hold references into Options, so the command must outlive the dialog and its options must not be
// moved meanwhile.
class TCommandDialog : public TProgramDialog {
 public:
  explicit TCommandDialog(DoCommandItem& command) : TProgramDialog(GetDoKind(command.Kind).Dialog) {
    for (std::size_t n = 0; n < command.Options.size(); ++n) {
      DoOption& option = command.Options[n];
      const int id = 101 + int(n);
      switch (option.Type) {
        case DoOptionType::Flag:
          Bind([=, this, &option] { SetChecked(id, option.Number != 0); },
               [=, this, &option] { option.Number = IsChecked(id); });
          break;
        case DoOptionType::Choice:
          Bind([=, this, &option] { SetChoice(id, int(option.Number)); },
               [=, this, &option] { option.Number = std::max(GetChoice(id), 0); });
          break;
        case DoOptionType::Integer:
          LimitNumber(id, -32000, 32000);
          Bind([=, this, &option] { SetIntEditValue(*this, id, int(option.Number)); },
               [=, this, &option] { option.Number = GetSmallIntEditValue(*this, id, int(option.Number)); });
          break;
        case DoOptionType::Real: BindReal(id, option.Number, -32000, 32000); break;
        case DoOptionType::Text: BindText(id, option.Text); break;
      }
    }
  }
};

// Works on a copy, so that only OK changes the template.
bool EditCommandTemplate(int kind) {
  DoCommandItem edited = KindTemplate(kind);
  if (TCommandDialog(edited).Run() != ButtonOk) return false;
  KindTemplate(kind) = edited;
  return true;
}

class TAdvDoDialog : public TProgramDialog {
 public:
  TAdvDoDialog() : TProgramDialog("ADV_DO") {
    // The button for a kind has the number 10 + kind: kind 3 is added by control 13.
    for (int kind = 1; kind <= lastDoKind; ++kind) OnClick(addButtons + kind, [this, kind] { Add(kind); });
    OnClick(editButton, [this] { Edit(); });
    OnDoubleClick(listBox, [this] { Edit(); });
    OnClick(deleteButton, [this] { Delete(); });
    OnClick(loadButton, [this] { Load(); });
    OnClick(saveButton, [this] { Save(); });
  }

 protected:
  void Opening() override {
    TProgramDialog::Opening();
    // The setup dialog writes these flags before it opens this one, so they hold what is ticked
    // there now.
    const ShapeRouterSettings& settings = GetShapeRouterSettings();
    SetEnabled(18, settings.Adv10);
    for (int id : {57, 60}) SetEnabled(id, settings.Hyb10);
    for (int id : {30, 35, 49}) SetEnabled(id, settings.Dfm10);
    Refresh(0);
  }

 private:
  int Position() const {  // that of a new command; behind the last one without a choice
    const int chosen = GetChoice(listBox);
    return chosen < 0 ? int(DoCommandList.size()) : chosen;
  }
  void Refresh(int chosen) {
    std::vector<std::string> names;
    for (const DoCommandItem& command : DoCommandList) names.push_back(command.Name);
    SetEntries(listBox, names);
    // A place behind the last command clears the choice, and Position then means the end.
    SetChoice(listBox, chosen < int(names.size()) ? chosen : -1);
  }

  void Add(int kind) {
    // A kind without a dialog has nothing to ask and goes in as a fresh record.
    const bool hasOptions = GetDoKind(kind).Dialog;
    if ((hasOptions && !EditCommandTemplate(kind)) || DoCommandList.size() >= mostDoCommands) return;
    const int at = Position();
    DoCommandList.insert(DoCommandList.begin() + at, hasOptions ? KindTemplate(kind) : NewCommandRecord(kind));
    // The command that was chosen has moved down by one and stays chosen, so several new ones line
    // up before it in the order they are added. Without a choice the next one goes to the end
    // again.
    Refresh(at + 1);
  }
  void Edit() {
    const int at = GetChoice(listBox);
    if (at < 0 || DoCommandList[at].Options.empty()) return;
    DoCommandItem& command = DoCommandList[at];
    // The dialog shows the template, so the options of this command must go there first. They stay
    // there after Cancel too, and the next new command of this kind begins with them.
    KindTemplate(command.Kind).Options = command.Options;
    if (EditCommandTemplate(command.Kind)) command.Options = KindTemplate(command.Kind).Options;
  }
  void Delete() {
    if (DoCommandList.empty()) return;
    // Without a choice the last command goes: of three, Position gives 3, which is cut to 2.
    const int at = std::min(Position(), int(DoCommandList.size()) - 1);
    DoCommandList.erase(DoCommandList.begin() + at);
    Refresh(at);
  }
  void Load() {
    std::string name = ChangeFileExtension(GetBoardFileName(), "PDL");
    if (!AskExistingFileName("Marlix Do List File", name, "PDL", 0)) return;
    TextFile file;
    if (!file.OpenForReading(name)) return ReportUnreadableFile();
    const std::vector<std::string> lines = file.ReadLines();
    std::span<const std::string> left = lines;
    // Read aside first, so that a file that is refused leaves the present list as it was.
    std::vector<DoCommandItem> read;
    // More commands than the first line says would be lost.
    if (!ReadDoCommandList(left, read) ||
        !std::ranges::all_of(left, [](auto& line) { return TrimBlanks(line).empty(); }))
      return ShowStopMessage("This is no whole list of commands\r" + name);
    DoCommandList = std::move(read);
    Refresh(0);
  }
  void Save() {
    std::string name = ChangeFileExtension(GetBoardFileName(), "PDL");
    if (!AskCommandListFileToSave(name)) return;
    TextFile file;
    if (file.Create(name))
      for (const std::string& line : WriteDoCommandList(DoCommandList)) file.WriteLine(line);
    CloseWrittenFile(file);
  }
};

}  // namespace

void RunAdvDoDialog() { TAdvDoDialog().Run(); }

}  // namespace kdx
