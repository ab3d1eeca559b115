// messages.cpp: runs the message dialogs and turns file errors into messages.
#include "common/messages.h"

#include "common/file_at_fault.h"
#include "common/left_out.h"
#include "common/options.h"
#include "common/progress.h"
#include "common/strings.h"
#include "common/value_scope.h"
#include "platform/event_loop.h"
#include "platform/input.h"
#include "platform/io_result.h"
#include "platform/text_file.h"

namespace kdx {

// Runs the message dialogs and turns the results of file operations into messages. The dialogs all
// run through ExecMessage, which returns the button that ended them. The routines share
// fileAtFault: while it is not empty, ShowStopMessage puts it on a line of its own below the text,
// and a ValueScope sets it for the length of one message. CheckIoError takes the pending result,
// picks the message from ioMessages by its code and sets OperationAborted, which keeps further
// failures of the same operation silent.
std::string fileAtFault;

namespace {

constexpr const char* programName = "Marlix Design System";

// An empty caption and an `offered` of 0 leave what the dialog resource itself has set.
int ExecMessage(std::string_view resourceName, std::string_view text, std::string_view caption = {}, int offered = 0) {
  int button;
  {
    // The inner block ends the dialog's life before RepaintWindows runs; the button has to outlive
    // it and is declared outside.
    Dialog dialog(resourceName);
    dialog.SetText(101, text);
    if (!caption.empty()) dialog.SetCaption(caption);
    if (offered) dialog.SetFocus(offered);
    button = dialog.Run();
  }
  RepaintWindows();  // what the dialog covered, before the caller works on
  return button;
}

struct IoMessage {
  int code;
  void (*show)();
};
// ShowPathNotFoundMessage has a parameter, though with a default, so its address doesn't fit
// `show` and a lambda calls it. Of the two overloads of ShowFileNotFoundMessage, the type of
// `show` picks the one without parameters.
constexpr IoMessage ioMessages[] = {
    {2, ShowFileNotFoundMessage},     {3, [] { ShowPathNotFoundMessage(); }}, {4, ShowTooManyFilesMessage},
    {5, ShowProtectedFileMessage},    {12, ShowInvalidFileAccessMessage},     {15, ShowInvalidDriveMessage},
    {100, ShowDiskReadErrorMessage},  {101, ShowDiskWriteErrorMessage},       {103, ShowFileNotOpenMessage},
    {106, ShowFileCorruptionMessage}, {150, ShowWriteProtectedMessage},       {152, ShowDriveNotReadyMessage},
    {156, ShowDiskSeekErrorMessage},  {158, ShowSectorNotFoundMessage},
};

void ShowIoMessage(int code, const std::string& about) {
  // Without a name of its own the message keeps the file that a caller may have set further out.
  const ValueScope shown(fileAtFault, about.empty() ? fileAtFault : about);
  for (const IoMessage& message : ioMessages)
    if (message.code == code) return message.show();
  // A code that the table lacks is shown as a number: 7 becomes text 412 and " #7".
  ShowIoErrorNumberMessage(LongToStr(code));
}

}  // namespace

// Since the file is added here, a stop message names it whenever it is shown inside a scope that
// sets fileAtFault, whichever routine asked for it.
void ShowStopMessage(std::string_view text, std::string_view caption) {
  ExecMessage("OK_STOP", std::string(text) + (fileAtFault.empty() ? "" : '\r' + fileAtFault), caption);
}
void ShowInfoMessage(std::string_view text) { ExecMessage("OK_INFO", text); }

// The help gets a line of its own between the text and the file at fault.
void ShowErrorMessage(int id, std::string_view help) {
  Beep();
  ShowStopMessage(LoadResourceText(id) + (help.empty() ? "" : "\r" + std::string(help)));
}

void ShowFinishedMessage(int id) {
  Beep();
  ShowInfoMessage(LoadResourceText(id));
}

void ShowDrcFinishedMessage(int errors) {
  Beep();
  ShowInfoMessage(LoadResourceText(93) + "\r" + (errors ? "Errors : " + std::to_string(errors) : "No Errors"));
}

int AskYesNo(int id, int offered) { return ExecMessage("YES_NO", LoadResourceText(id), {}, offered); }
int AskYesNoCancel(int id, int offered) { return ExecMessage("YES_NO_CANCEL", LoadResourceText(id), {}, offered); }
int AskOkCancel(int id) { return ExecMessage("OK_CANCEL", LoadResourceText(id)); }

int AskYesNoWithSuffix(int id, std::string_view text, int offered) {
  return ExecMessage("YES_NO", LoadResourceText(id) + std::string(text), {}, offered);
}

int AskYesNoCancelWithPrefix(int id, std::string_view text, int offered) {
  return ExecMessage("YES_NO_CANCEL", std::string(text) + LoadResourceText(id), {}, offered);
}

// Any button but Yes counts as No.
bool AskYesNoBox(std::string_view question, int offered) {
  return ExecMessage("YES_NO", question, programName, offered) == ButtonYes;
}

// The result is taken even when OperationAborted is already set, so a failure that isn't shown
// does not stay behind for the next check. The name it is about is fetched before that.
void CheckIoError() {
  const std::string about = WhatIoResultIsAbout();
  const int code = TakeIoResult();
  if (OperationAborted || code == 0) return;
  ShowIoMessage(code, about);
  OperationAborted = true;
}

void ReportUnreadableFile() {
  const std::string about = WhatIoResultIsAbout();
  const int code = TakeIoResult();
  // Called when a file is known not to have opened, so even a result of 0 has to become a failure.
  // It is put back together with its name, and CheckIoError then shows it and aborts as usual.
  SetIoResult(code == 0 || code == IoAccessDenied ? IoNotOpen : code, about);  // access is denied to writers only
  CheckIoError();
}

// Closing comes before the check, so that a failure on closing is reported too.
bool CloseWrittenFile(TextFile& file) {
  const bool isWritten = file.Close();
  CheckIoError();
  return isWritten;
}

void ShowIoErrorNumberMessage(std::string_view numberText) {
  ShowStopMessage(LoadResourceText(412) + " #" + std::string(numberText));
}

void ShowReadOnlyFileMessage(std::string_view fileName) {
  Beep();
  ShowStopMessage(LoadResourceText(336) + '\n' + std::string(fileName));
}

void ShowFileNotFoundMessage(const std::string& path) {
  const ValueScope missing(fileAtFault, path);
  // This calls the overload without parameters, which finds the path in fileAtFault; `missing`
  // must live until it returns.
  ShowFileNotFoundMessage();
}

void ShowPathNotFoundMessage(std::string_view path) {
  const ValueScope shown(fileAtFault, path.empty() ? fileAtFault : std::string(path));
  ShowErrorMessage(304);
}

// Both lists share one message, each on its own line. U1 and U2 without room give "No Room on the
// Board for U1 U2"; the line break is added only when both parts are there.
void ShowFaultsOfPlacementMessage(const std::vector<std::string>& withoutRoom,
                                  const std::vector<std::string>& tooNear) {
  if (withoutRoom.empty() && tooNear.empty()) return;
  std::string text = withoutRoom.empty() ? "" : "No Room on the Board for";
  for (const std::string& designator : withoutRoom) text += " " + designator;
  LeftOut near;
  for (const std::string& designator : tooNear) near.Add("Too near to others for the design rule check", designator);
  if (!near.IsEmpty()) text += (text.empty() ? "" : "\r") + near.Text();
  Beep();
  ShowStopMessage(text);
}

void ShowDuplicateNodesMessage(std::string_view netName) {
  Beep();
  ShowStopMessage(LoadResourceText(111) + std::string(netName));
}

void ShowNetExistsMessage(std::string_view netName) {
  Beep();
  ShowStopMessage("Net \"" + std::string(netName) + "\" already exists!");
}

bool AskGlobalChange(std::size_t objects, std::size_t hidden) {
  // Without objects the answer is false, with the option off it is true, and in neither case is
  // anything asked.
  if (objects == 0 || !Options->ConfirmGlobalChange) return objects > 0;
  // The blank at the start is needed, as this goes straight behind text 147. 5 objects with 2
  // hidden give " of 5 More Objects, 2 of Them Hidden".
  std::string reach = " of " + std::to_string(objects) + (objects == 1 ? " More Object" : " More Objects");
  if (hidden > 0) reach += ", " + std::to_string(hidden) + " of Them Hidden";
  return AskYesNoWithSuffix(147, reach, ButtonYes) == ButtonYes;
}

void ShowNoneSelectedMessage(std::string_view kind) {
  ShowStopMessage("No " + std::string(kind) + " Have Been Selected");
}

// No is offered, so that pressing Enter unread doesn't change objects that the user can't see.
bool AskTakeHidden(int hidden, int selected) {
  return AskYesNoBox(
      "Hidden: " + LongToStr(hidden) + " of " + LongToStr(selected) + " selected objects. Go on with all of them?",
      ButtonNo);
}

bool AskIsLastLineWhole(std::string_view fileName, std::string_view line) {
  return AskYesNoBox(
      "The last line of this file has no end. If the file was cut off, half of the line is missing. "
      "Is it whole?\r\r" +
          std::string(line) + "\r\r" + std::string(fileName),
      ButtonNo);
}

void ShowKeptOnBoardMessage(int objects, std::string_view place) {
  // Neither form ends in a full stop, because the place may still follow; the stop is added last.
  const std::string what = objects == 1 ? "That reaches beyond the edge of the drawing area. The object stays within it"
                                        : "That leads " + LongToStr(objects) +
                                              " objects beyond the edge of the drawing area. They stay within it";
  ShowInfoMessage(what + (place.empty() ? "" : ", at " + std::string(place)) + ".");
}

// This and the next two call ExecMessage directly for the sake of the caption, so fileAtFault is
// not added to them.
void ShowUnmatchedShapeRoutesMessage() {
  ExecMessage("OK_STOP", "Not all primitives were successfully matched to connections", "Shape Based Load");
}

void ShowConnectionBrokenMessage() {
  ExecMessage("OK_INFO", "The Connection is Already Broken Elsewhere", programName);
}

void ShowNoConnectionInTrackMessage() { ExecMessage("OK_INFO", "No Connection Information in Track", programName); }

}  // namespace kdx
