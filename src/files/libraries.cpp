// libraries.cpp: keeps the open libraries, reads patterns from them and changes their directories.
#include "files/libraries.h"

#include "common/cursor.h"
#include "common/file_at_fault.h"
#include "common/file_dialogs.h"
#include "common/file_names.h"
#include "common/info_lists.h"
#include "common/kept_names.h"
#include "common/messages.h"
#include "common/progress.h"
#include "common/value_scope.h"
#include "files/library_changes.h"
#include "files/library_conversion.h"
#include "files/pattern_records.h"
#include "platform/files.h"
#include "platform/io_result.h"

namespace kdx {

// A std::list, since callers hold pointers to its elements: opening or closing one library leaves
// the addresses of the others valid.
std::list<ComponentLibrary> OpenLibraries;

namespace {

std::optional<LibraryImage> ReadLibraryFile(const std::string& fileName) {
  std::optional<std::string> bytes = ReadWholeFile(fileName);
  if (!bytes) {
    ReportUnreadableFile();
    return std::nullopt;
  }
  std::optional<LibraryImage> image = LibraryImage::Parse(std::move(*bytes));
  // Names the file for the message below and puts the former name back on return.
  const ValueScope named(fileAtFault, fileName);
  if (!image) ShowUnknownLibraryFormatMessage();
  return image;
}

// A library of an older format becomes a new file, if the user wants that, and `name` its name. False when that was
// needed and didn't come about.
bool ConvertOldLibrary(std::string& name) {
  const std::optional<std::string> bytes = ReadWholeFile(name);
  const OldLibraryFormat format = OldFormatOf(bytes.value_or(""));
  // A file that can't be read, or is not of an old format, passes with its name unchanged. The
  // pending error is taken away here, because OpenLibrary reads the file again and reports it
  // then.
  if (!bytes || format == OldLibraryFormat::None) return TakeIoResult(), true;
  if (AskConvertLibrary() != ButtonYes) return false;
  std::string newName;
  // Asks again until the answer is another file, so the old library is not overwritten by its own
  // conversion.
  while (true) {
    if (!AskNewLibraryFileName(newName)) return false;
    if (!IsSameFile(newName, name)) break;
    ShowProtectedFileMessage();
  }
  const auto convert = format == OldLibraryFormat::Pcb4 ? ConvertPcb4Library : ConvertLibraryFormat10;
  if (!convert(name, newName)) return false;
  name = AbsolutePath(newName);
  return true;
}

// What the file holds now; null, reported once, when that is no library any more.
const LibraryImage* GetImage(ComponentLibrary& library, bool reportAgain = false) {
  // The stamp is taken before the file is read. If another program writes in between, the stored
  // stamp is too old and the next call reads again.
  const std::optional<FileStamp> stamp = GetFileStamp(library.FileName);
  const int64_t size = GetFileSize(library.FileName);
  // With an unchanged stamp and size the image in memory is used. `reportAgain` forces another
  // read of a library known to be unreadable, so that the user sees the message again.
  if (stamp != library.Stamp || size != library.Size || (reportAgain && !library.IsReadable)) {
    // Stored even if the read then fails: this is what keeps a damaged file from being reported on
    // every lookup.
    library.Stamp = stamp;
    library.Size = size;
    std::optional<LibraryImage> image = ReadLibraryFile(library.FileName);
    library.IsReadable = image.has_value();
    if (image) library.Image = std::move(*image);
  }
  // The pointer leads into the library itself and its content lasts until the next reread or
  // change.
  return library.IsReadable ? &library.Image : nullptr;
}

}  // namespace

std::optional<PatternLists> ReadPatternFromLibrary(ComponentLibrary* library, std::string_view name) {
  if (!library) return std::nullopt;
  const BusyCursor busy;
  const AbortAside aside;
  const LibraryImage* image = GetImage(*library);
  // Entries count from 1, so 0 stands for no library image as well as for no such pattern.
  const int entry = image ? image->Find(name) : 0;
  PatternLists lists;
  if (!entry || !ReadPattern(image->BodyOf(entry), image->PrimitiveCountOf(entry), lists)) return std::nullopt;
  return lists;
}

std::optional<PatternLists> LoadPatternFromLibrary(ComponentLibrary* library, std::string_view name) {
  std::optional<PatternLists> lists = ReadPatternFromLibrary(library, name);
  const AbortAside aside;
  const ValueScope named(fileAtFault, library ? library->FileName + '\r' + std::string(name) : std::string());
  // The read leaves its I/O error pending; it is reported here, while file and pattern are named
  // for the message.
  CheckIoError();
  return lists;
}

void ReportLostPatterns(const std::string& fileName, const std::string& names) {
  // Clears the error left by the reads even when no pattern was lost, so that a later check
  // doesn't report it.
  TakeIoResult();
  if (names.empty()) return;
  const ValueScope named(fileAtFault, fileName + '\r' + std::string(CutText(names, 500)));
  ShowFileCorruptionMessage();
}

std::optional<PatternLists> LoadLibraryPattern(std::string_view name) {
  // A library that has the pattern but fails to read it doesn't end the search; the next one is
  // tried.
  for (ComponentLibrary& library : OpenLibraries)
    if (std::optional<PatternLists> lists = LoadPatternFromLibrary(&library, name)) return lists;
  return std::nullopt;
}

std::optional<PatternLists> LoadPatternByWholeName(std::string& name) {
  std::string found;
  std::optional<PatternLists> lists = FindByWholeName(name, patternNameLength, [&](const std::string& form) {
    found = form;
    return LoadLibraryPattern(form);
  });
  // The caller's name changes only on success, to the form under which the pattern was found.
  if (lists) name = found;
  return lists;
}

int FindLibraryPattern(ComponentLibrary* library, std::string_view name) {
  if (!library) return 0;
  const AbortAside aside;
  const LibraryImage* image = GetImage(*library);
  return image ? image->Find(name) : 0;
}

std::string NameInLibraries(std::string_view name) {
  // FindLibraryPattern has just brought the image up to date, so the entry can be used on it
  // directly.
  for (ComponentLibrary& library : OpenLibraries)
    if (const int entry = FindLibraryPattern(&library, name)) return library.Image.NameOf(entry);
  return std::string(name);
}

bool ListLibraryPatterns(ComponentLibrary* library) {
  ClearInfoLists();
  if (!library) return false;
  const AbortAside aside;
  const LibraryImage* image = GetImage(*library);
  if (!image) return false;
  // The directory may have unused entries between used ones, so it is walked to its capacity and
  // not to a count of patterns.
  for (int entry = 1; entry <= image->Capacity(); ++entry)
    if (image->IsUsed(entry)) AddInfoLine(image->NameOf(entry));
  SortInfoLines();
  return true;
}

bool ChangeLibrary(ComponentLibrary& library, FunctionRef<bool(LibraryImage&)> change) {
  const BusyCursor busy;
  const AbortAside aside;
  // The lock is taken before the file is read and held until it is written, so the change builds
  // on the content that it replaces.
  const ChangeLock lock(library.FileName);
  library.Stamp.reset();  // two changes may follow each other within a tick of the clock
  const LibraryImage* old = GetImage(library, true);
  if (!old) return false;
  // The change is made on a copy. If it is refused or the write fails, the image in memory still
  // shows what was read.
  LibraryImage image = *old;
  if (!change(image)) return false;
  // Links are followed so that the file they lead to is written, rather than the link being
  // replaced by a file.
  const bool isWritten = WriteWholeFile(FollowLinks(library.FileName), image.Bytes());
  CheckIoError();
  if (!isWritten) return false;
  library.Image = std::move(image);
  // Stamp and size are renewed after the write, else the next lookup would take our own change for
  // a foreign one and read again.
  library.Stamp = GetFileStamp(library.FileName);
  library.Size = GetFileSize(library.FileName);
  return true;
}

bool DeleteLibraryPattern(ComponentLibrary* library, std::string_view name) {
  return IsLibraryWritable(library) && ChangeLibrary(*library, [&](LibraryImage& image) {
           const int entry = image.Find(name);
           if (entry) image.Remove(entry);
           // Without such a pattern this is false, and ChangeLibrary leaves the file unwritten.
           return entry != 0;
         });
}

bool RenameLibraryPattern(ComponentLibrary* library, std::string_view oldName, std::string_view newName) {
  return IsLibraryWritable(library) && ChangeLibrary(*library, [&](LibraryImage& image) {
           const int entry = image.Find(oldName), other = image.Find(newName);
           if (!entry) return false;
           // The lookup ignores case if need be, so renaming "dip8" to "DIP8" can find the same
           // entry twice. Removing it would delete the very pattern that is to be renamed.
           if (other && other != entry) image.Remove(other);
           image.Rename(entry, newName);
           return true;
         });
}

ComponentLibrary* OpenLibrary(const std::string& fileName) {
  std::string name = fileName;
  if (!LocateFile(name)) return nullptr;
  name = AbsolutePath(name);
  if (FindOpenLibrary(name)) return nullptr;
  const AbortAside aside;
  // Looked up a second time because a conversion changes the name, and the new file may belong to
  // a library that is open.
  if (!ConvertOldLibrary(name) || FindOpenLibrary(name)) return nullptr;
  const std::optional<FileStamp> stamp = GetFileStamp(name);
  std::optional<LibraryImage> image = ReadLibraryFile(name);
  if (!image) return nullptr;
  // The size comes from the bytes that were read, not from the file as it is now, so a change
  // since then shows up as a difference in GetImage.
  const auto size = static_cast<int64_t>(image->Bytes().size());
  OpenLibraries.push_front({name, std::move(*image), stamp, size});
  return &OpenLibraries.front();
}

ComponentLibrary* FindOpenLibrary(const std::string& fileName) {
  // Equal names are settled without asking the system; IsSameFile then catches other names of the
  // same file.
  for (ComponentLibrary& library : OpenLibraries)
    if (library.FileName == fileName || IsSameFile(library.FileName, fileName)) return &library;
  return nullptr;
}

void CloseLibrary(ComponentLibrary* library) {
  // Compared by address, so null or an already closed library removes nothing. The pointer is
  // invalid afterwards.
  OpenLibraries.remove_if([library](const ComponentLibrary& open) { return &open == library; });
}

bool IsAnyLibraryOpen() {
  if (OpenLibraries.empty()) ShowNoLibrariesMessage();
  return !OpenLibraries.empty();
}

bool IsLibraryWritable(ComponentLibrary* library) {
  if (!library) return false;
  if (IsWritable(library->FileName)) return true;
  ShowReadOnlyFileMessage(library->FileName);
  return false;
}

}  // namespace kdx
