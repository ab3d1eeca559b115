// messages.h: what the program tells and asks. Every message and question has its routine.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "common/texts.h"
#include "platform/dialog.h"  // the numbers of the buttons

namespace kdx {

class TextFile;

// --- Texts by number (texts.txt) or literal

void ShowStopMessage(std::string_view text, std::string_view caption = {});
void ShowInfoMessage(std::string_view text);
void ShowErrorMessage(int id, std::string_view help = {});  // with a beep
void ShowFinishedMessage(int id);                           // the same, but as good news

// These return the button. The one that is offered is the one that Enter presses, and whoever types on may do so
// without reading: never one that loses what Undo doesn't bring back.
int AskYesNo(int id, int offered);
int AskYesNoCancel(int id, int offered);
int AskOkCancel(int id);
int AskYesNoWithSuffix(int id, std::string_view text, int offered);        // text `id`, then `text`
int AskYesNoCancelWithPrefix(int id, std::string_view text, int offered);  // `text`, then text `id`
bool AskYesNoBox(std::string_view question, int offered);                  // under the program's name; true on Yes

// --- File errors

// Takes the result of the last file operation. A failure is shown, once per operation, and sets OperationAborted.
void CheckIoError();
void ReportUnreadableFile();  // the same after a file that didn't open for reading
// Ends a file that was written, or did not open for that, and checks. Whether it is in its place.
bool CloseWrittenFile(TextFile& file);
void ShowIoErrorNumberMessage(std::string_view numberText);
void ShowReadOnlyFileMessage(std::string_view fileName);

// --- Questions that return the button

inline int AskOverwriteFile(std::string_view fileName) { return AskYesNoCancelWithPrefix(64, fileName, ButtonNo); }
inline int AskOverwriteChangedFile(std::string_view fileName) {
  return AskOverwriteFile(std::string(fileName) +
                          "\rhas been changed by another window or program since it was opened.\r");
}
inline int AskSaveChanges(std::string_view fileName) { return AskYesNoCancelWithPrefix(348, fileName, ButtonYes); }
inline int AskConvertLibrary() { return AskYesNo(54, ButtonYes); }
inline int AskExplodeComponent() { return AskYesNoCancel(56, ButtonYes); }

// --- Questions that are true on Yes

inline bool ConfirmAbort() { return AskYesNo(40, ButtonYes) == ButtonYes; }
inline bool ConfirmAbortAutoPlace() { return AskYesNo(44, ButtonYes) == ButtonYes; }
inline bool ConfirmClearPadTypes() { return AskYesNo(65, ButtonNo) == ButtonYes; }
inline bool ConfirmClearApertures() { return AskYesNo(42, ButtonNo) == ButtonYes; }
inline bool ConfirmDeleteFromLibrary() { return AskYesNo(55, ButtonNo) == ButtonYes; }
inline bool ConfirmRename() { return AskYesNo(57, ButtonYes) == ButtonYes; }
inline bool ConfirmSaveToLibrary() { return AskYesNo(52, ButtonYes) == ButtonYes; }
inline bool ConfirmLoadPadTypeFile() { return AskYesNo(66, ButtonNo) == ButtonYes; }
inline bool ConfirmReloadNetlist() { return AskYesNo(247, ButtonYes) == ButtonYes; }
inline bool ConfirmClearUndoForRouter() { return AskYesNo(33, ButtonNo) == ButtonYes; }
// The backup takes the place of an open board, or comes back to one that was lost.
inline bool AskRestoreBackup(std::string_view fileName, bool replacesBoard) {
  return AskYesNoWithSuffix(76, fileName, replacesBoard ? ButtonNo : ButtonYes) == ButtonYes;
}
inline bool AskLoadPlotterPaper() { return AskOkCancel(63) == ButtonOk; }
// Whether so many more objects are to be changed, of which some are hidden. Asks only with the option
// ConfirmGlobalChange, and not about none.
bool AskGlobalChange(std::size_t objects, std::size_t hidden = 0);

// Whether a command may go on with what is selected and hidden, too.
bool AskTakeHidden(int hidden, int selected);

inline bool AskClearanceCheck() { return AskYesNoBox("Do You Want a Clearance Check?", ButtonYes); }
inline bool AskRecalculateRotations() {
  return AskYesNoBox("Recalculate Selected Component Rotations from Current Libraries?", ButtonYes);
}
inline bool AskUpdateRotations() {
  return AskYesNoBox("This File Has No Component Rotation Values. Update Now from Current Libraries?", ButtonYes);
}
// Of a file whose last line has no end: it may be half of one, or somebody has written it by hand.
bool AskIsLastLineWhole(std::string_view fileName, std::string_view line);
inline bool AskCreateNet() { return AskYesNoBox("Net not found. Would you like to create a new net?", ButtonYes); }
inline bool AskConvertNetlist() { return AskYesNoBox("Convert Netlist information to Marlix style?", ButtonYes); }
inline bool AskReplaceComponent() {
  return AskYesNoBox("Component name is already used. Replace existing component?", ButtonNo);
}
inline bool ConfirmClearConnections() {
  return AskYesNoBox(
      "Remove the netlist, with all nets of this board? This will "
      "PERMANENTLY clear connection information. Autoroute Manual will not be able to re-route existing routes.",
      ButtonNo);
}

// --- Messages

inline void ShowNoPlotterPensMessage() { ShowErrorMessage(290); }
inline void ShowFilmTooSmallMessage() { ShowErrorMessage(142); }
inline void ShowNothingToPlotMessage() { ShowErrorMessage(292); }
inline void ShowPadTypeNotFoundMessage() { ShowErrorMessage(303); }
inline void ShowNoPadTypesMessage() { ShowErrorMessage(274); }
inline void ShowNoAperturesMessage() { ShowErrorMessage(257); }
inline void ShowNoHolesMessage() { ShowErrorMessage(266); }
inline void ShowNoPadTypeSpaceMessage() { ShowErrorMessage(275); }
inline void ShowNoApertureSpaceMessage(std::string_view help) { ShowErrorMessage(258, help); }
inline void ShowPadTypeNameUsedMessage() { ShowErrorMessage(302); }
inline void ShowDCodeUsedMessage() { ShowErrorMessage(78); }
inline void ShowBadPadTypeFileMessage() { ShowErrorMessage(23); }
inline void ShowBadApertureFileMessage() { ShowErrorMessage(17); }
inline void ShowNoSelectionForLibraryMessage() { ShowErrorMessage(270); }
inline void ShowComponentNotInLibraryMessage() { ShowErrorMessage(262); }
inline void ShowComponentNotFoundMessage() { ShowErrorMessage(260); }
inline void ShowPadNotFoundMessage() { ShowErrorMessage(273); }
inline void ShowStringNotFoundMessage() { ShowErrorMessage(280); }
inline void ShowNoComponentsPlacedMessage() { ShowErrorMessage(261); }
inline void ShowEmptyRectangleMessage() { ShowErrorMessage(418); }
inline void ShowOutOfMemoryMessage() { ShowErrorMessage(271); }
inline void ShowDesignatorUsedMessage() { ShowErrorMessage(39); }
inline void ShowNetNameNotFoundMessage() { ShowErrorMessage(241); }
inline void ShowNoLibrariesMessage() { ShowErrorMessage(184); }
inline void ShowLibraryFullMessage() { ShowErrorMessage(187); }
inline void ShowUnknownLibraryFormatMessage() { ShowErrorMessage(22); }
inline void ShowUnknownBoardFormatMessage() { ShowErrorMessage(24); }
inline void ShowNothingSelectedMessage() { ShowErrorMessage(259); }
void ShowNoneSelectedMessage(std::string_view kind);  // in the plural: others may be selected
inline void ShowNoNetsMessage() { ShowErrorMessage(272); }
inline void ShowNoPinsSelectedMessage() { ShowErrorMessage(265); }
inline void ShowNoPowerPlanePinsMessage() { ShowErrorMessage(277); }
inline void ShowNoKeepOutOutlineMessage() { ShowErrorMessage(267); }
inline void ShowFileNotFoundMessage() { ShowErrorMessage(126); }
void ShowPathNotFoundMessage(std::string_view path = {});
inline void ShowTooManyFilesMessage() { ShowErrorMessage(407); }
inline void ShowInvalidFileAccessMessage() { ShowErrorMessage(168); }
inline void ShowInvalidDriveMessage() { ShowErrorMessage(167); }
inline void ShowFileNotOpenMessage() { ShowErrorMessage(127); }
inline void ShowDiskReadErrorMessage() { ShowErrorMessage(18); }
inline void ShowDiskWriteErrorMessage() { ShowErrorMessage(20); }
inline void ShowFileCorruptionMessage() { ShowErrorMessage(124); }
inline void ShowWriteProtectedMessage() { ShowErrorMessage(416); }
inline void ShowDriveNotReadyMessage() { ShowErrorMessage(106); }
inline void ShowDiskSeekErrorMessage() { ShowErrorMessage(19); }
inline void ShowSectorNotFoundMessage() { ShowErrorMessage(372); }
inline void ShowPhotoplotFinishedMessage() { ShowFinishedMessage(307); }
void ShowDrcFinishedMessage(int errors);
inline void ShowNoPrinterMessage() { ShowErrorMessage(289); }
inline void ShowAutoPlaceFinishedMessage() { ShowFinishedMessage(312); }
inline void ShowNoUnlockedComponentsMessage() { ShowErrorMessage(281); }
inline void ShowComponentMismatchMessage() { ShowErrorMessage(75); }
// After placing. Nothing when all have found places, and the design rule check finds none too near to another.
void ShowFaultsOfPlacementMessage(const std::vector<std::string>& withoutRoom, const std::vector<std::string>& tooNear);
// After a change whose values led beyond the area in which a board may lie.
void ShowKeptOnBoardMessage(int objects, std::string_view place = {});
void ShowDuplicateNodesMessage(std::string_view netName);
void ShowNetExistsMessage(std::string_view netName);

inline void ShowProtectedFileMessage() {
  ShowStopMessage("Attempted to Write or Delete a protected file or directory");
}
inline void ShowUnmatchedComponentsMessage() {
  ShowStopMessage("Components Still Selected Had No Match in Current Libraries");
}
inline void ShowComponentPrimitivesLockedMessage() { ShowStopMessage("Component's Primitives are Locked"); }
inline void ShowPrimitiveLockedMessage() { ShowStopMessage("Primitive is \"Locked\""); }
inline void ShowSelectionLockedMessage() {
  ShowStopMessage("The Selection Contains \"Locked\" Components Or Primitives");
}
inline void ShowComponentLockedMessage() { ShowStopMessage("Component is \"Locked\""); }
inline void ShowIntegrityRecoverMessage() {
  ShowStopMessage("Data Integrity Error. Attempting to Recover. If Successful, Save as TEXT and Reload");
}
inline void ShowIntegrityBinaryMessage() {
  ShowStopMessage("Data Integrity Error. Binary File May not Reload Later. Save as TEXT");
}
inline void ShowFreePadsNetlistMessage() { ShowStopMessage("Free Pads can't be added to a netlist"); }

// Under a caption of their own.
void ShowUnmatchedShapeRoutesMessage();
void ShowConnectionBrokenMessage();     // after this and the next,
void ShowNoConnectionInTrackMessage();  // the caller draws the crosshair again

}  // namespace kdx
