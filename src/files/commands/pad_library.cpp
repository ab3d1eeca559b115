// pad_library.cpp: lists the pad types; the chosen one is the current one when the dialog closes.
#include "files/commands/pad_library.h"

#include <algorithm>

#include "common/file_dialogs.h"
#include "common/messages.h"
#include "common/options.h"
#include "common/program_dialog.h"
#include "common/slots.h"
#include "common/strings.h"
#include "common/units.h"
#include "edit/change_tables.h"
#include "files/pad_types.h"

namespace kdx {
namespace {

// Shows PadTypeTable as a list and lets the buttons change the table and the types in it. A
// button's method gets the chosen row and returns the row to choose next, and Fill then rebuilds
// the list from the table. Rows count from 0 and CurrentPadType from 1, so row -1, no choice, goes
// with type 0, no type. A row is good only until the table changes, which is why the methods hand
// back a new one. At the end of the program MayLeavePadTypes offers to save the types.
enum Control {
  TypeList = 101,
  NewButton,
  DeleteButton,
  RenameButton,
  LoadButton,
  SaveButton,
  MergeButton,
  ClearButton,
  EditButton,
  IncrementEdit = 201,
  StartEdit,
};

// A type that another one has the name of, or none at all, keeps its old name.
void EditType(PadType& type) {
  const std::string oldName = type.Name;
  ChangePadTypeRecord(type);
  type.Name = TrimBlanks(type.Name);
  // The type is itself in the table and matches its own name, so only a count above 1 means that
  // another one has it. A type that is not in the table yet would slip through.
  const bool isTaken = type.Name != oldName && std::count_if(PadTypeTable.begin(), PadTypeTable.end(),
                                                             [&](const PadType& t) { return t.Name == type.Name; }) > 1;
  if (isTaken) ShowPadTypeNameUsedMessage();
  if (isTaken || type.Name.empty()) type.Name = oldName;
}

class PadLibraryDialog : public TProgramDialog {
 public:
  PadLibraryDialog() : TProgramDialog("PAD_LIBRARY") {
    BindText(IncrementEdit, Options->PlacePadIncrement, 4);
    BindText(StartEdit, Options->PlacePadStartValue, 4);
    On(NewButton, &PadLibraryDialog::AddType);
    On(DeleteButton, &PadLibraryDialog::DeleteType);
    On(RenameButton, &PadLibraryDialog::RenameType);
    On(LoadButton, &PadLibraryDialog::LoadTypes);
    On(SaveButton, &PadLibraryDialog::SaveTypes);
    On(MergeButton, &PadLibraryDialog::MergeTypes);
    On(ClearButton, &PadLibraryDialog::ClearTypes);
    On(EditButton, &PadLibraryDialog::EditChosen);
    OnDoubleClick(TypeList, [this] { Click(EditButton); });
    OnChange(TypeList, [this] { EnableOfChosen(); });
    // With CurrentPadType 1 row 0 is chosen, with 0 none.
    Fill(CurrentPadType - 1);
  }

 protected:
  bool Accept(int) override {
    // Without a chosen row the current type stays as it is.
    if (const int chosen = GetChoice(TypeList); chosen >= 0) MakeCurrent(chosen);
    return true;
  }

 private:
  // Each returns the row that is to be chosen afterwards.
  void On(int button, int (PadLibraryDialog::*use)(int chosen)) {
    // The row is read at the click, before the method runs, since Fill replaces the entries.
    OnClick(button, [this, use] { Fill((this->*use)(GetChoice(TypeList))); });
  }

  void Fill(int chosen) {
    std::vector<std::string> names;
    for (const PadType& type : PadTypeTable) names.push_back(type.Name);
    SetEntries(TypeList, names);
    // Keeps the row inside the new list: row 5 of 3 names becomes 2, and in an empty list it
    // becomes -1.
    SetChoice(TypeList, std::min(chosen, static_cast<int>(names.size()) - 1));
    EnableOfChosen();
  }

  void EnableOfChosen() { EnableByChoice(TypeList, {DeleteButton, EditButton}); }

  static void MakeCurrent(int row) {
    CurrentPadType = row + 1;
    ApplyCurrentPadType();
    UpdateStatusLine();
  }

  int AddType(int chosen) {
    // True means that there is no going on, and the old choice stays.
    if (CheckPadTypeSpace()) return chosen;
    PadType type;
    do {
      if (!AskPadTypeName(type.Name)) return chosen;
      type.Name = TrimBlanks(type.Name);
      if (PadTypeExists(type.Name)) ShowPadTypeNameUsedMessage();
    } while (type.Name.empty() || PadTypeExists(type.Name));
    type.TopSizeX = type.MidSizeX = type.BottomSizeX = type.TopSizeY = type.MidSizeY = type.BottomSizeY = Mil(50);
    type.HoleSize = Mil(30);
    PadTypeTable.push_back(type);
    // The type goes into the table first because EditType counts the names there. It stays in the
    // table however the editing ends.
    EditType(PadTypeTable.back());
    return static_cast<int>(PadTypeTable.size()) - 1;
  }

  int DeleteType(int chosen) {
    if (chosen < 0 || ConfirmDeleteIfEnabled(ButtonNo) != ButtonYes) return chosen;
    PadTypeTable.erase(PadTypeTable.begin() + chosen);
    // The next type moves up into the freed row. After the last of 5 rows, row 4, the choice is
    // row 3; after the only one it is -1.
    const int next = std::min(chosen, static_cast<int>(PadTypeTable.size()) - 1);
    // Done at once and not left to Accept, because the erasing has shifted the rows that
    // CurrentPadType counts.
    MakeCurrent(next);
    return next;
  }

  int RenameType(int chosen) {
    if (CheckPadTypesLoaded() || chosen < 0) return chosen;
    PadType& type = PadTypeTable[std::size_t(chosen)];
    std::string name = type.Name;
    while (AskNewPadTypeName(name)) {
      name = TrimBlanks(name);
      // An empty or unchanged name ends the renaming quietly; a name in use is offered again for
      // correction.
      if (name.empty() || name == type.Name) break;
      if (!PadTypeExists(name)) {
        type.Name = name;
        break;
      }
      ShowPadTypeNameUsedMessage();
    }
    // The current type is applied again, so that the status line follows the change.
    if (chosen + 1 == CurrentPadType) MakeCurrent(chosen);
    return chosen;
  }

  int EditChosen(int chosen) {
    if (chosen < 0) return chosen;
    EditType(PadTypeTable[std::size_t(chosen)]);
    if (chosen + 1 == CurrentPadType) MakeCurrent(chosen);
    return chosen;
  }

  int LoadTypes(int chosen) {
    std::string name;
    if (!AskPadTypeFileToLoad(name) || !ConfirmLoadPadTypeFile()) return chosen;
    LoadPadTypeFile(name);
    UpdateStatusLine();
    // The old row belonged to the table before loading, so the choice follows the current type
    // instead.
    return CurrentPadType - 1;
  }

  int SaveTypes(int chosen) {
    std::string name = PadTypeFile;  // KDX.PAD from the start, which is read again the next time
    if (!CheckPadTypesLoaded() && AskPadTypeFileToSave(name, ReplacedPadTypeFile())) SavePadTypeFile(name);
    return chosen;
  }

  int MergeTypes(int chosen) {
    std::string file, name;
    if (!CheckPadTypeSpace() && AskPadTypeFileToMerge(file) && AskPadTypeToMerge(name)) MergePadType(file, name);
    return chosen;
  }

  int ClearTypes(int chosen) {
    if (CheckPadTypesLoaded() || !ConfirmClearPadTypes()) return chosen;
    PadTypeTable.clear();
    MakeCurrent(-1);
    return -1;
  }
};

}  // namespace

void RunPadLibraryDialog() { PadLibraryDialog().Run(); }

bool MayLeavePadTypes() {
  std::string name = PadTypeFile;
  const int answer = AskSaveChanges(name.empty() ? "KDX.PAD" : name);
  // No lets the program end without saving; any answer but Yes and No keeps it running.
  if (answer != ButtonYes) return answer == ButtonNo;
  // Types without a file need a name first. A named file is written at once unless
  // ReplacedPadTypeFile reports one, which takes the user's consent.
  const bool isNamed = name.empty() ? AskPadTypeFileToSave(name, "")
                                    : ReplacedPadTypeFile().empty() || AskOverwriteChangedFile(name) == ButtonYes;
  // A failed save also returns false, so the program doesn't end and lose the types.
  return isNamed && SavePadTypeFile(name);
}

}  // namespace kdx
