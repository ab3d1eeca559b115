// aperture_library.cpp: every button changes the table at once; closing keeps what was entered for new tables.
#include "output/commands/aperture_library.h"

#include <algorithm>

#include "boarddb/board.h"
#include "boarddb/settings.h"
#include "common/commands.h"
#include "common/cursor.h"
#include "common/file_dialogs.h"
#include "common/file_names.h"
#include "common/messages.h"
#include "common/program_dialog.h"
#include "common/progress.h"
#include "common/strings.h"
#include "common/text_lookups.h"
#include "edit/change_tables.h"
#include "output/aperture_files.h"
#include "output/aperture_table.h"
#include "output/gerber_numbers.h"

namespace kdx {

namespace {

// Shows the aperture table as a list and lets its buttons change it. A click passes the chosen row
// to a handler, which works on the shared ApertureTable and returns the row to choose next; Fill
// then builds the list again. Rows stand in table order, so a row number is also an index into the
// table, and -1 means that none is chosen. Table changes take effect at once, while the three
// photoplot settings pass through the functions given to Bind. After the dialog,
// ShowApertureLibraryDialog marks the board as modified if the settings differ from the copy it
// took before.
enum Control {
  ApertureList = 101,
  NewButton,
  DeleteButton,
  RenumberButton,
  LoadButton,
  SaveButton,
  ClearButton = 108,
  EditButton,
  CreateButton,
  ReliefBox = 112,
  FlashBox,
  LargestEdit = 201,
};

constexpr int createCommand = 67, dCodePrompt = 77;

std::string Describe(const ApertureEntry& entry) {
  const auto length = [](Length value) {
    return FormatFixed(IsDisplayImperial() ? UnitsToMils(value) : UnitsToMm(value), GetDisplayDecimals());
  };
  // The number is filled up to three digits, so 10 shows as D010. Lengths are in the display unit.
  return "D" + PadLeftWith(LongToStr(entry.DCode), '0', 3) + " " + GetApertureShapeName(entry.Shape) + " " +
         GetApertureUseName(entry.Use) + " X:" + length(entry.SizeX) + " Y:" + length(entry.SizeY) +
         " H:" + length(entry.HoleSize);
}

// Asks until the number is free, or `own`. 0 on Cancel.
int AskDCode(int own) {
  for (int dCode = own;;) {
    // dCode keeps what was entered, so a refused number is offered again for correction. Entering
    // 0 counts as Cancel, which is why 0 can stand for "no number yet" in `own`.
    if (!EnterIntegerById(dCode, 0, lastDCode, dCodePrompt) || dCode == 0) return 0;
    if (dCode == own || !IsDCodeReservedOrUsed(dCode)) return dCode;
    ShowDCodeUsedMessage();
  }
}

class TApertureLibraryDialog : public TProgramDialog {
 public:
  TApertureLibraryDialog() : TProgramDialog("APERTURE_LIBRARY") {
    On(NewButton, &TApertureLibraryDialog::AddAperture);
    On(DeleteButton, &TApertureLibraryDialog::DeleteAperture);
    On(RenumberButton, &TApertureLibraryDialog::Renumber);
    On(LoadButton, &TApertureLibraryDialog::Load);
    On(SaveButton, &TApertureLibraryDialog::Save);
    On(ClearButton, &TApertureLibraryDialog::Clear);
    On(EditButton, &TApertureLibraryDialog::EditChosen);
    On(CreateButton, &TApertureLibraryDialog::CreateFromBoard);
    // A double click goes through the button, so it takes the same path as a click on it, with the
    // list filled again afterwards.
    OnDoubleClick(ApertureList, [this] { Click(EditButton); });
    OnChange(ApertureList, [this] { EnableOfChosen(); });
    LimitLength(LargestEdit, IsDisplayImperial(), 0, maxCoordinate);
    Bind(
        [this] {
          SetLengthEditValue(*this, LargestEdit, GetPhotoplotSettings().LargestAperture, IsDisplayImperial());
          SetChecked(ReliefBox, GetPhotoplotSettings().GenerateReliefApertures);
          SetChecked(FlashBox, GetPhotoplotSettings().FlashPadShapes);
        },
        [this] { StoreSettings(); });
    Fill(0);
  }

 private:
  // Each returns the row that is to be chosen afterwards.
  void On(int button, int (TApertureLibraryDialog::*use)(int chosen)) {
    // The choice is read before the handler runs, and the list is filled again even if the handler
    // changed nothing. A new handler must therefore return a row in every case.
    OnClick(button, [this, use] { Fill((this->*use)(GetChoice(ApertureList))); });
  }

  void Fill(int chosen) {
    std::vector<std::string> lines;
    for (const ApertureEntry& entry : ApertureTable) lines.push_back(Describe(entry));
    SetEntries(ApertureList, lines);
    // The wanted row is cut to the last one. Deleting row 4 of rows 0 to 4 returns 4, but four
    // lines are left, so row 3 is chosen. An empty table gives -1.
    SetChoice(ApertureList, std::min(chosen, static_cast<int>(lines.size()) - 1));
    EnableOfChosen();
  }

  void EnableOfChosen() { EnableByChoice(ApertureList, {DeleteButton, EditButton}); }

  void StoreSettings() {
    PhotoplotSettings& settings = GetPhotoplotSettings();
    settings.LargestAperture = GetLengthEditValue(*this, LargestEdit, settings.LargestAperture, IsDisplayImperial());
    settings.GenerateReliefApertures = IsChecked(ReliefBox);
    settings.FlashPadShapes = IsChecked(FlashBox);
  }

  int AddAperture(int chosen) {
    ClearApertureFullMessage();
    if (ApertureTableFull()) return chosen;
    ApertureEntry entry;
    entry.DCode = static_cast<std::int16_t>(AskDCode(0));
    // Nothing is in the table yet, so a cancelled number leaves no half-made aperture behind.
    if (!entry.DCode) return chosen;
    // A new aperture starts at 50 by 50 mils.
    entry.SizeX = entry.SizeY = 50 * unitsPerMil;
    entry.ReliefEntries = 0;
    ApertureTable.push_back(entry);
    // The editor gets the element in the table, not the local entry, so the entry must be appended
    // first.
    ChangeApertureRecord(ApertureTable.back());
    return static_cast<int>(ApertureTable.size()) - 1;
  }

  int DeleteAperture(int chosen) {
    // The row is tested before the question is asked. After the erase the same index names the
    // next aperture, and Fill corrects it if the last one went.
    if (chosen >= 0 && ConfirmDeleteIfEnabled(ButtonNo) == ButtonYes)
      ApertureTable.erase(ApertureTable.begin() + chosen);
    return chosen;
  }

  int Renumber(int chosen) {
    if (ApertureTableEmpty() || chosen < 0) return chosen;
    // The aperture's own number is accepted although it is in use, and 0 from a cancelled question
    // leaves the number as it was.
    if (const int dCode = AskDCode(ApertureTable[chosen].DCode))
      ApertureTable[chosen].DCode = static_cast<std::int16_t>(dCode);
    return chosen;
  }

  int EditChosen(int chosen) {
    if (chosen >= 0) ChangeApertureRecord(ApertureTable[chosen]);
    return chosen;
  }

  int Load(int chosen) {
    std::string name;
    if (!AskApertureFileToLoad(name)) return chosen;
    LoadApertureFile(name);
    // An aborted load doesn't change the remembered file name. The list is filled again in either
    // case and goes to its first row.
    if (!OperationAborted) GetPhotoplotSettings().ApertureFileName = name;
    return 0;
  }

  int Save(int chosen) {
    std::string name = GetPhotoplotSettings().ApertureFileName;
    if (ApertureTableEmpty() || !AskApertureFileToSave(name)) return chosen;
    // A read-only file is reported and not written. The name is remembered after a successful save
    // only, so the settings don't point to a file that never came about.
    if (IsReadOnlyFile(name))
      ShowReadOnlyFileMessage(name);
    else if (SaveApertureFile(name))
      GetPhotoplotSettings().ApertureFileName = name;
    return chosen;
  }

  int Clear(int chosen) {
    if (ApertureTableEmpty() || !ConfirmClearApertures()) return chosen;
    ClearApertureTable();
    return -1;
  }

  int CreateFromBoard(int chosen) {
    if (!MayEnd(CreateButton)) return chosen;  // as the button OK takes the settings
    const BusyCursor busy;
    // An empty name marks the table as created rather than loaded; DescribeApertures in the
    // photoplotter's dialog shows it that way.
    GetPhotoplotSettings().ApertureFileName.clear();
    SendCommand(createCommand);
    return 0;
  }
};

}  // namespace

void ShowApertureLibraryDialog() {
  // This must be a copy, since the dialog writes into the very object that is compared afterwards.
  const PhotoplotSettings before = GetPhotoplotSettings();
  TApertureLibraryDialog().Run();
  if (GetPhotoplotSettings() != before) MarkBoardModified();
}

}  // namespace kdx
