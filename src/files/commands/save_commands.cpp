// save_commands.cpp: Save, Save All, Save As and Save Copy As.
#include "files/commands/save_commands.h"

#include <utility>

#include "boarddb/board.h"
#include "boarddb/open_boards.h"
#include "common/messages.h"
#include "common/names.h"
#include "common/progress.h"
#include "common/slots.h"
#include "common/status_line.h"
#include "files/board_files.h"
#include "files/format_losses.h"
#include "files/libraries.h"
#include "files/rescued_list.h"
#include "netlist/eco_log.h"
#include "platform/files.h"

namespace kdx {

namespace {

bool SavePatternBoardToLibrary() {
  if (!SaveBoardToLibraryByName(CurrentBoard->PatternLibrary, CurrentBoard->PatternName)) return false;
  ClearBoardModified();
  MarkBoardNamed();
  CallRedrawViewHook();  // everything is selected now
  return true;
}

bool ConfirmLosses(SaveType type) {
  const std::optional<std::string> losses = ListWhatIsLost(type);
  return losses &&
         (losses->empty() || AskYesNoBox("This Format Can't Hold :\r" + *losses + "\rSave All The Same?", ButtonNo));
}

// Whether another window or program has written the board's own file since it was read or saved.
bool IsChangedByOthers(const std::string& target) {
  const FileStamp& own = CurrentBoard->Saved.Stamp;
  return own != FileStamp() && FileExists(target) && GetFileStamp(target) != own &&
         ExtractFileName(target) == ExtractFileName(GetBoardFileName());
}

bool SaveUnderNewName(bool rename) {
  if (!CurrentBoard) return false;
  if (IsPatternBoard() && SavePatternBoardToLibrary()) return true;
  const std::string target = SavedBoardFileName(GetBoardFileName());
  std::string name = FileExists(target) ? target : ChangeFileExtension(target, "pcb");
  Board* const board = CurrentBoard;
  const SavedFile own = board->Saved;
  SaveType type = FormOfBoardFile();
  const bool accepted = AskSavePcbFileName(name, type, IsChangedByOthers(target) ? target : "");
  CurrentBoard = board;  // the dialog may have let another window come to the front
  if (!accepted || !ConfirmLosses(type)) return false;
  const std::string pattern = std::exchange(board->PatternName, "");  // from now on it is a board like others
  const bool isSaved = SaveBoardWithLog(name, type, rename);
  if (!isSaved || !rename) board->PatternName = pattern;
  if (!isSaved) return false;
  if (!rename && SavedBoardFileName(name) != SavedBoardFileName(GetBoardFileName())) board->Saved = own;
  ClearStatusTexts();
  UpdateStatusLine();
  return true;
}

// Where the board came from a disk that is gone, its empty place is still there. The next one who looks would not find
// the file.
bool MayUseDirectory(const std::string& target) {
  const std::string &before = CurrentBoard->Saved.Directory, now = GetDirectoryIdentity(target);
  return before.empty() || now.empty() || now == before || FileExists(target) ||
         AskYesNoBox(
             ExtractDirectory(target) +
                 "\nis not the directory that the board came from. Its disk may be missing.\nSave there all the same?",
             ButtonNo);
}

// What stands under the board's name may be another board: one that was there before this one was ever saved, that
// differs from the file read in its extension, or that another window or program has saved there since. Or it has a
// form that only Save As writes.
bool SaveUnderPresentName(bool withRemark) {
  if (IsPatternBoard()) return SavePatternBoardToLibrary();
  const std::string name = GetBoardFileName(), target = SavedBoardFileName(name);
  if (FileExists(target) && GetFileStamp(target) != CurrentBoard->Saved.Stamp) {
    if (CurrentBoard->Saved.Stamp == FileStamp()) return SaveBoardAs();
    const int answer = IsChangedByOthers(target) ? AskOverwriteChangedFile(target) : AskOverwriteFile(target);
    if (answer == ButtonNo) return SaveBoardAs();
    if (answer != ButtonYes) return false;
  }
  if (!MayUseDirectory(FollowOpenedLink(target))) return SaveBoardAs();
  if (!SaveBoardFile(name, FormOfBoardFile())) return false;
  if (IsBoardNamed() && name != target) SetBoardFileName(target);
  ClearBoardModified();
  UnlistFinishedBoards();
  if (withRemark) EcoLogFileClosed(GetBoardFileName());
  return true;
}

}  // namespace

bool SaveBoard() {
  if (!CurrentBoard) return false;
  if (!IsBoardNamed() && !IsPatternBoard()) return SaveBoardAs();
  if (!SaveUnderPresentName(true)) return false;
  ClearStatusTexts();
  UpdateStatusLine();
  return true;
}

bool SaveBoardAs() { return SaveUnderNewName(true); }
bool SaveBoardCopyAs() { return SaveUnderNewName(false); }

void SaveAllBoards() {
  for (Board* board : std::vector<Board*>(OpenBoardList)) {
    const BoardScope scope(board);
    OperationAborted = false;                            // one that fails does not keep the others from being saved
    if (IsBoardModified()) SaveUnderPresentName(false);  // else the version before would go for nothing
  }
}

}  // namespace kdx
