// board_files.cpp: opening and saving board files.
#include "files/board_files.h"

#include <new>
#include <optional>

#include "boarddb/board.h"
#include "boarddb/extents.h"
#include "boarddb/settings.h"
#include "boarddb/walks.h"
#include "common/file_at_fault.h"
#include "common/file_names.h"
#include "common/messages.h"
#include "common/progress.h"
#include "common/slots.h"
#include "common/strings.h"
#include "common/value_scope.h"
#include "files/binary_board.h"
#include "files/board_check.h"
#include "files/board_formats.h"
#include "files/quillbay_board.h"
#include "files/text_board.h"

namespace kdx {

namespace {

// Every writer gets the same Replacement: it carries the backup's name in, and SaveBoardFile takes
// the new file's stamp from it afterwards. SaveText has no case of its own and goes through the
// default.
bool WriteBoardFileOfType(const std::string& fileName, SaveType type, Replacement& replacement) {
  switch (type) {
    case SaveBinary: return WriteBinaryBoardFile(fileName, &replacement);
    case SaveOldText: return WriteTextBoardFile110(fileName, &replacement);
    case SaveQuillbay: return WriteQuillbayBoardFile(fileName, &replacement);
    default: return WriteTextBoardFile(fileName, &replacement);
  }
}

// Both tests rely on the order of BoardFormat: a new format has to stand inside its run there. The
// run of binary formats begins with OldBinaryFormat7, so the two old ones count as binary too.
bool IsText(BoardFormat format) { return format >= TextFormat100 && format <= NewestTextFormat; }
bool IsBinary(BoardFormat format) { return format >= OldBinaryFormat7 && format <= NewestBinaryFormat; }

// The stamp is taken before anything is read, so a file that changes during the load keeps its
// earlier stamp here.
LoadResult Load(const std::string& fileName, bool& hasBoardRecord) {
  const std::optional<FileStamp> stamp = GetFileStamp(fileName);
  const BoardFormat format = DetectBoardFileFormat(fileName);
  // No message here: DetectBoardFileFormat has already shown one, for an unreadable file as well
  // as for an unknown one.
  if (format == UnknownFormat) return LoadFailed;
  const BoardReader& reader = GetBoardReader(format);
  // A format can be recognised and still have no reader, as TangoFormat has none until
  // SetBoardReader is called. Calling the empty std::function would throw.
  if (!reader.Read) return ShowUnknownBoardFormatMessage(), LoadFailed;
  // What was read from another form has no file of its own yet: saving it would change what others read.
  if (stamp && (IsText(format) || IsBinary(format))) CurrentBoard->Saved.Stamp = *stamp;
  SetClearancesOfEarlierFiles();
  // An abort counts as a failure even where the reader returned true, since the board may then
  // hold only a part of the file.
  if (!reader.Read(fileName, format, hasBoardRecord) || OperationAborted) return LoadFailed;
  CurrentBoard->Saved.IsText = IsText(format);
  if (!hasBoardRecord) ShowSignalLayersInUse();
  CurrentBoard->Saved.Name = fileName;
  // Needs Saved.Name from the line before: FollowOpenedLink follows a link only for the path that
  // the board was opened under.
  CurrentBoard->Saved.Directory = GetDirectoryIdentity(FollowOpenedLink(fileName));
  CheckBoardSettings();
  int net = 0;
  ForEachNet([&](Net* each) { each->Number = ++net; });  // as the pour settings name them
  PumpMessages();                                        // the last of it takes as long as much of the reading
  // The cast works because the values agree: NothingRepaired 0 is Loaded, RecordsRepaired 1 is
  // LoadedAndRepaired and NetlistDamaged 3 is LoadedWithDamagedNetlist. The 2 between them is
  // LoadFailed, which the check doesn't return. Change both enums together.
  const LoadResult result = reader.BringsIntoRange ? Loaded : static_cast<LoadResult>(CheckAndRepairBoard());
  PumpMessages();
  return OperationAborted ? LoadFailed : result;
}

}  // namespace

LoadResult LoadBoardFile(const std::string& fileName, bool& hasBoardRecord) {
  hasBoardRecord = false;
  // Cleared before and after the load: an abort left over from earlier would fail this one, and an
  // abort of this one would stop whatever runs next.
  OperationAborted = false;
  const ValueScope named(fileAtFault, fileName);
  const ProgressPhase phase("Loading " + fileName);
  LoadResult result = LoadFailed;
  try {
    result = Load(fileName, hasBoardRecord);
  } catch (const std::bad_alloc&) {  // half a board must not stay open under the name of a whole one
    // `result` is still LoadFailed here, because the exception came before the assignment.
    ReportOutOfMemory();
  }
  OperationAborted = false;
  if (result != LoadFailed) UpdateStatusLine();
  return result;
}

std::string SavedBoardFileName(const std::string& fileName) {
  const bool hasDirectory = fileName.find('/') != std::string::npos;
  const std::string path = hasDirectory ? fileName : GetFileDialogDirectory() + fileName;
  // Of a.pcb and a.PCB in one directory, each is saved as itself.
  if (UpperCase(SplitFileName(path).extension) == ".PCB") return FileExists(path) ? path : ExistingSpelling(path);
  // Another extension gives way: amp.txt becomes amp.PCB, or amp.pcb where ExistingSpelling finds
  // the file spelt like that.
  return ExistingSpelling(ChangeFileExtension(path, "PCB"));
}

std::string FollowOpenedLink(const std::string& path) {
  // The paths are compared as text, so the name has to be spelt as it was when the board was
  // opened or last saved.
  if (path != CurrentBoard->Saved.Name) return path;
  const std::string target = FollowLinks(path);
  return UpperCase(SplitFileName(target).extension) == ".PCB" ? target : path;
}

bool SaveBoardFile(const std::string& fileName, SaveType type) {
  if (!CurrentBoard) return false;
  if (IsPatternBoard()) {
    ShowStopMessage("A library pattern is saved in its library");
    return false;
  }
  // The board remembers `name`, but `target` is what gets written. With the link's own name in
  // Saved, the next save compares equal and follows the link again.
  const std::string name = SavedBoardFileName(fileName), target = FollowOpenedLink(name);
  if (IsReadOnlyFile(target)) {
    ShowReadOnlyFileMessage(FindReadOnlyPart(target));
    return false;
  }
  // The backup is named after the target, so it lies beside the real file and not beside the link.
  Replacement replacement{.keepOldAs = ExistingSpelling(ChangeFileExtension(target, "BAK"))};
  // Returning before Saved is touched leaves the board with its earlier name, stamp and form.
  if (!WriteBoardFileOfType(target, type, replacement)) return false;
  const bool isOwnForm = type == SaveBinary || type == SaveText;
  // The old text and Quillbay forms get an empty stamp but still count as text, so FormOfBoardFile
  // answers SaveText after them.
  CurrentBoard->Saved = {name, GetDirectoryIdentity(target), isOwnForm ? replacement.stamp : FileStamp(),
                         type != SaveBinary};
  return true;
}

SaveType FormOfBoardFile() { return CurrentBoard->Saved.IsText ? SaveText : SaveBinary; }

}  // namespace kdx
