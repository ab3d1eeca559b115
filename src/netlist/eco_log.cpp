// eco_log.cpp: the log of netlist changes that a board keeps beside its file.
#include "netlist/eco_log.h"

#include <algorithm>
#include <initializer_list>
#include <utility>

#include "boarddb/board.h"
#include "boarddb/component.h"
#include "boarddb/net.h"
#include "boarddb/pad.h"
#include "boarddb/settings.h"
#include "common/dates.h"
#include "common/messages.h"
#include "common/names.h"
#include "common/strings.h"
#include "common/units.h"
#include "files/board_files.h"
#include "files/rescued_list.h"
#include "platform/io_result.h"
#include "platform/text_file.h"

namespace kdx {

namespace {

// IsLog knows a log by this first line. With another text here, the logs that exist would no
// longer be taken for logs, and WriteLog would turn to a numbered file.
constexpr char lineEnd[] = "\r\n", firstLine[] = "*MARLIX-ECO*";

std::string Remark(const std::string& text) { return "*REMARK* " + text; }

// Every record begins with an empty line and the time. A line end within a name must not begin a line of its own.
std::string RecordOf(std::initializer_list<std::string> lines) {
  // Without lines, only the empty line and the time remain, which Append uses to begin a log. Each
  // line is copied, since control characters in it become blanks: "A\r\nB" is written as "A", two
  // blanks, "B".
  std::string record = lineEnd + Remark(CurrentDateText() + " " + CurrentTimeText()) + lineEnd;
  for (std::string line : lines) {
    std::ranges::replace_if(
        line, [](unsigned char c) { return c < ' '; }, ' ');
    record += line + lineEnd;
  }
  return record;
}

// Waits here until WarnOfEcoLog shows it; a later one replaces it.
std::string warning;

// Records that no disk took wait for twice as many, for another place or for the last ones: else each new one would be
// tried with all before it.
struct {
  std::string BoardName;
  std::size_t Size = 0;
} refused;

// The size is asked before the file is opened, as a new log gets the first line and a time ahead
// of the records. Closing counts too: when it fails, the records are taken as not written.
bool Append(const std::string& path, const std::string& records) {
  const IoResultAside ofWhoeverChangesTheBoard;
  const bool isNew = GetFileSize(path) == 0;
  TextFile file;
  if (!file.OpenForAppending(path, firstLine)) return false;
  if (isNew) file.Write(firstLine + (lineEnd + RecordOf({})));
  file.Write(records);
  return file.Close();
}

// An empty file passes, as a log can be begun in it. One that can't be opened for reading does
// not.
bool IsLog(const std::string& path) {
  const IoResultAside ofWhoeverChangesTheBoard;
  TextFile file;
  return GetFileSize(path) == 0 || (file.OpenForReading(path) && file.ReadLine() == firstLine);
}

// Beside the board, and not that of another board.
std::string NextFreeLog(const std::string& taken) {
  // For BOARD.ECO it tries BOARD_1.ECO, then BOARD_2.ECO. A number is passed over when a board of
  // that name exists, whose log it would be, or when the file is something else. A log found there
  // is continued.
  const SplitPath parts = SplitFileName(taken);
  for (int number = 1;; ++number) {
    const std::string name = parts.directory + parts.baseName + "_" + std::to_string(number);
    if (!FileExists(ExistingSpelling(name + ".PCB")) && IsLog(ExistingSpelling(name + ".ECO"))) return name + ".ECO";
  }
}

// False when it has to wait.
bool WriteLog(const std::string& records) {
  // Another name is tried only when the file there is no log; a log that merely refuses the
  // records keeps its place. The board gets the new name only after the records are in that file.
  std::string path = GetEcoLogPath(GetEcoFileName());
  if (Append(path, records)) return true;
  if (!IsLog(path)) {
    const std::string taken = std::exchange(path, NextFreeLog(path));
    if (Append(path, records)) {
      SetEcoFileName(ExtractFileName(path));
      warning = ExtractFileName(taken) + " is no log of this program. Changes of the netlist are logged in " +
                ExtractFileName(path);
      return true;
    }
  }
  warning = "Changes of the netlist can't be logged in " + path;
  return false;
}

// Whether there is more than remarks.
bool TellOfChanges(const std::string& records) {
  constexpr std::string_view start = "\r\n*", remark = "\r\n*REMARK*";
  // Goes from one line with a leading asterisk to the next while they are remarks. The test for
  // npos has to come first, since compare throws on a position beyond the end.
  std::size_t at = records.find(start);
  while (at != records.npos && records.compare(at, remark.size(), remark) == 0) at = records.find(start, at + 1);
  return at != records.npos;
}

// Opening and closing a board begins no log: that waits for the first change.
void WriteWaiting(bool areLast) {
  // Records stay with the board until a write succeeds, and an unnamed board keeps them all.
  std::string& records = CurrentBoard->UnwrittenEcoRecords;
  if (!IsBoardNamed()) return;
  const bool isSaid = refused.BoardName == GetBoardFileName() && records.size() >= refused.Size;
  // After a refusal at 500 bytes, the next try comes at 1000, unless these are the last records.
  if (isSaid && !areLast && records.size() < 2 * refused.Size) return;
  const std::string path = GetEcoLogPath(GetEcoFileName());
  if (!TellOfChanges(records) && (!FileExists(path) || !IsLog(path))) return;
  const std::string before = warning;
  if (WriteLog(records)) {
    records.clear();
    refused = {};
    return;
  }
  refused = {GetBoardFileName(), records.size()};
  // The failure was already told for this board, so the warning that WriteLog has just set is
  // taken back.
  if (isSaid) warning = before;
}

// While true, Log only adds to the waiting records, except for the last ones, which are tried at
// once.
bool isGathering = false;

void Log(std::initializer_list<std::string> lines, bool areLast = false) {
  if (!CurrentBoard || !IsEcoLogging() || IsPatternBoard()) return;
  CurrentBoard->UnwrittenEcoRecords += RecordOf(lines);
  if (!isGathering || areLast) WriteWaiting(areLast);
}

std::string PinText(const Pad* pad, const Component* component) {
  return GetComponentDesignatorText(component) + "." + GetPadName(pad);
}

const std::string dots(79, '.');

// Whether the log has the name that this board gives it; old files hold it with drives and directories.
bool IsNamedAfter(const std::string& log, const std::string& board) {
  return UpperCase(StoredNameBeside(log, board)) == UpperCase(ChangeFileExtension(board, "ECO"));
}

}  // namespace

// A stored name counts only with a base name and the extension .ECO in any case of letters.
// Anything else, such as the name of a board file, gives way to the board's own name with .ECO.
std::string GetEcoLogPath(const std::string& name) {
  const std::string board = GetBoardFileName(), path = StoredNameBeside(name, board);
  const SplitPath parts = SplitFileName(path);
  const bool isLog = !parts.baseName.empty() && UpperCase(parts.extension) == ".ECO";
  return isLog ? path : ExistingSpelling(ChangeFileExtension(board, "ECO"));
}

// A net with a track width of zero is logged with the router's width, in whole mils.
void EcoLogAddNode(Net* net, Pad* pad, Component* component) {
  const Length width = GetNetTrackWidth(net) ? GetNetTrackWidth(net) : GetRouterSettings().TrackWidth;
  Log({"*NET*", "*SIGNAL* " + GetNetName(net) + " " + LongToStr(UnitsToWholeMils(width)), PinText(pad, component)});
}

void EcoLogDeletePin(Pad* pad, Component* component, Net* net) {
  Log({"*DELPIN*", PinText(pad, component) + " " + GetNetName(net)});
}

void EcoLogRenameNet(const std::string& oldName, const std::string& newName) {
  Log({"*RENNET*", oldName + " " + newName});
}

void EcoLogAddPart(const std::string& designator, const std::string& pattern) {
  Log({"*PART*", designator + " " + pattern});
}

void EcoLogDeletePart(const std::string& designator, const std::string& pattern) {
  Log({"*DELPART*", designator + " " + pattern});
}

void EcoLogRenamePart(const std::string& oldDesignator, const std::string& newDesignator) {
  Log({"*RENPART*", oldDesignator + " " + newDesignator});
}

void EcoLogChangePart(const std::string& designator, const std::string& oldPattern, const std::string& newPattern) {
  Log({"*CHGPART*", designator + " " + oldPattern + " " + newPattern});
}

void EcoLogFileOpened(const std::string& fileName) {
  const std::string board = GetBoardFileName(), log = StoredNameBeside(GetEcoFileName(), board);
  // A board B.PCB that names A.ECO while A.PCB lies beside it would write into the log of A, so it
  // gets B.ECO. This must precede Log, which may write at once.
  if (!IsNamedAfter(log, board) && FileExists(ExistingSpelling(ChangeFileExtension(log, "PCB"))))
    SetEcoFileName(ChangeFileExtension(board, "ECO"));
  Log({Remark(dots), Remark("file opened: " + fileName)});
}

void EcoLogFileClosed(const std::string& savedAsName) {
  const std::string how = savedAsName.empty() ? " but NOT saved!!!" : " and saved as " + savedAsName;
  Log({Remark("file closed" + how), Remark(dots)}, true);
}

// Keeps the former state, so that the end of an inner gathering doesn't end the outer one. The
// destructor writes nothing: the records wait for WriteEcoLog or the next Log.
EcoLogGathering::EcoLogGathering() : before_(std::exchange(isGathering, true)) {}
EcoLogGathering::~EcoLogGathering() { isGathering = before_; }

void WriteEcoLog() {
  if (CurrentBoard && !CurrentBoard->UnwrittenEcoRecords.empty()) WriteWaiting(false);
}

void WarnOfEcoLog() {
  // The exchange empties the text before the message appears, so each warning is shown once.
  if (!warning.empty()) ShowInfoMessage(std::exchange(warning, {}));
}

bool SaveBoardWithLog(const std::string& name, SaveType type, bool rename) {
  Board* const board = CurrentBoard;
  const std::string log =
      IsNamedAfter(GetEcoFileName(), GetBoardFileName()) ? ChangeFileExtension(name, "ECO") : GetEcoFileName();
  // The board bears the new log name only while the file is written. The old one returns at once,
  // whether saving succeeded or not, because the closing remark of a named board still belongs in
  // the old log.
  const std::string oldLog = std::exchange(board->EcoFileName, log);  // the file holds the new one
  const bool isSaved = SaveBoardFile(name, type), wasNamed = IsBoardNamed();
  board->EcoFileName = oldLog;
  if (!isSaved) return false;
  if (wasNamed) EcoLogFileClosed(name);  // what was changed so far stands in the old log
  if (rename) {
    board->EcoFileName = log;
    SetBoardFileName(name);
    ClearBoardModified();
    UnlistFinishedBoards();
    MarkBoardNamed();
  }
  // An unnamed board can't write its log, so its closing remark comes after the renaming, and the
  // waiting records go with it into the new log.
  if (!wasNamed) EcoLogFileClosed(name);
  return true;
}

}  // namespace kdx
