// file_dialogs.h: asks for the names of files. False is Cancel and leaves the name.
#pragma once

#include <string>
#include <string_view>

#include "common/kept_names.h"
#include "common/value_prompts.h"

namespace kdx {

// `name` is a mask as "*.PCB", or the name to start with.
bool ExecFileOpenDialog(std::string& name, std::string_view prompt);

// Asks until the file is there. Without a prompt the label, else the kind of file is the caption.
bool AskExistingFileName(std::string_view label, std::string& name, const std::string& extension, int promptId);
bool AskProgramToRun(std::string& name);  // the dialog lists what this user may run
// Asks until the file is new or may be overwritten. The name gets `extension`. `changedFile` is one that somebody else
// has written since it was read: the question says so.
bool AskSaveFileName(std::string& name, const std::string& extension, int promptId,
                     const std::string& changedFile = "");

enum SaveType { SaveBinary, SaveText, SaveQuillbay, SaveOldText };
// `type` is the one that is offered first.
bool AskSavePcbFileName(std::string& name, SaveType& type, const std::string& changedFile);

std::string FromHome(const std::string& path);  // with the user's home in place of a "~" at its start

// Where the last file dialog was or the last board was opened, at first where the program was started. With "/" at its
// end.
const std::string& GetFileDialogDirectory();
void SetFileDialogDirectory(const std::string& directory);

// --- Files to read

inline bool AskPadTypeFileToLoad(std::string& name) { return AskExistingFileName("", name, "PAD", 199); }
inline bool AskApertureFileToLoad(std::string& name) { return AskExistingFileName("", name, "APT", 192); }
inline bool AskPadTypeFileToMerge(std::string& name) { return AskExistingFileName("", name, "PAD", 220); }
inline bool AskBoardFileToOpen(std::string& name) { return AskExistingFileName("", name, "PCB", 200); }
inline bool AskNetlistFileToLoad(std::string& name) { return AskExistingFileName("", name, "NET", 198); }
inline bool AskLibraryFileToOpen(std::string& name) { return AskExistingFileName("", name, "LIB", 196); }

// --- Files to write

inline bool AskBetaSoftFileName(std::string& name) { return AskSaveFileName(name, "inp", 0); }
inline bool AskHyperLynxFileName(std::string& name) { return AskSaveFileName(name, "hyp", 0); }
inline bool AskDesignFileName(std::string& name) { return AskSaveFileName(name, "dsn", 0); }
inline bool AskPadTypeFileToSave(std::string& name, const std::string& changedFile) {
  return AskSaveFileName(name, "PAD", 359, changedFile);
}
inline bool AskApertureFileToSave(std::string& name) { return AskSaveFileName(name, "APT", 346); }
inline bool AskDrillFileName(std::string& name) { return AskSaveFileName(name, "DRL", 235); }
inline bool AskDumpFileName(std::string& name) { return AskSaveFileName(name, "DMP", 352); }
inline bool AskDrcReportFileName(std::string& name) { return AskSaveFileName(name, "DRC", 351); }
inline bool AskBomFileName(std::string& name) { return AskSaveFileName(name, "BOM", 350); }
inline bool AskReportFileName(std::string& name) { return AskSaveFileName(name, "REP", 358); }
inline bool AskStatisticsFileName(std::string& name) { return AskSaveFileName(name, "REP", 365); }
inline bool AskNetsReportFileName(std::string& name) { return AskSaveFileName(name, "REP", 358); }
inline bool AskCommandListFileToSave(std::string& name) { return AskSaveFileName(name, "PDL", 0); }
inline bool AskPickAndPlaceFileName(std::string& name) { return AskSaveFileName(name, "PIK", 0); }
inline bool AskNetlistFileToSave(std::string& name) { return AskSaveFileName(name, "NET", 356); }
inline bool AskPlotterFileName(std::string& name) { return AskSaveFileName(name, "PLT", 317); }
inline bool AskBackAnnotationFileName(std::string& name) { return AskSaveFileName(name, "WAS", 366); }
inline bool AskPhotoplotFileName(std::string& name) { return AskSaveFileName(name, "", 353); }
inline bool AskExportSelectionFileName(std::string& name) { return AskSaveFileName(name, "PCB", 349); }
inline bool AskRouterResultsFileName(std::string& name) { return AskSaveFileName(name, "PCB", 364); }
inline bool AskAutoPlaceResultsFileName(std::string& name) { return AskSaveFileName(name, "PCB", 361); }
inline bool AskLogFileName(std::string& name) { return AskSaveFileName(name, "LOG", 363); }
inline bool AskNetlistReportFileName(std::string& name) { return AskSaveFileName(name, "REP", 357); }
inline bool AskDxfFileName(std::string& name) { return AskSaveFileName(name, "DXF", 112); }
inline bool AskNewLibraryFileName(std::string& name) { return AskSaveFileName(name, "LIB", 252); }

// --- Names of things on the board and in libraries

inline bool AskPinNumberToJump(std::string& text) { return EnterNameById(text, 172, 2 * longestTypedName, 0); }
inline bool AskNewLibraryComponentName(std::string& text) { return EnterNameById(text, 1, 12, 0); }
inline bool AskCommentText(std::string& text) { return EnterTextById(text, 145, 32, 1); }
inline bool AskStringText(std::string& text) { return EnterTextById(text, 146, 254, 1); }
inline bool AskPadTypeName(std::string& text) { return EnterNameById(text, 301, 10, 0); }
inline bool AskNewPadTypeName(std::string& text) { return EnterNameById(text, 253, 10, 0); }
inline bool AskPadTypeToMerge(std::string& text) { return EnterNameById(text, 300, 10, 0); }

}  // namespace kdx
