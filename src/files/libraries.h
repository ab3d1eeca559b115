// libraries.h: the open component libraries and the patterns in them.
#pragma once

#include <list>
#include <optional>
#include <string>
#include <string_view>

#include "boarddb/pattern.h"
#include "files/library_image.h"
#include "platform/files.h"

namespace kdx {

struct ComponentLibrary {
  std::string FileName;
  LibraryImage Image;              // as the file was when it was last read or written
  std::optional<FileStamp> Stamp;  // of that file, with its size: two changes may follow each other quickly
  int64_t Size = 0;
  bool IsReadable = true;  // else another program took the file away or damaged it
};

// They are asked for a pattern from first to last; a newly opened one goes to the front.
extern std::list<ComponentLibrary> OpenLibraries;

// --- Patterns

// The primitives of the first pattern of this name, looked up exactly, then whatever the case; nothing when no library
// has it or it can't be read. Errors of files have been reported; the abort flag is as before.
std::optional<PatternLists> LoadLibraryPattern(std::string_view name);
// For a name that may be longer than what libraries keep; it becomes the name that the pattern has there.
std::optional<PatternLists> LoadPatternByWholeName(std::string& name);
std::optional<PatternLists> LoadPatternFromLibrary(ComponentLibrary* library, std::string_view name);
// For many patterns in a row: what is lost is left to `ReportLostPatterns`.
std::optional<PatternLists> ReadPatternFromLibrary(ComponentLibrary* library, std::string_view name);
void ReportLostPatterns(const std::string& fileName, const std::string& names);  // if there are any

std::string NameInLibraries(std::string_view name);  // as they spell what the user typed in another case
int FindLibraryPattern(ComponentLibrary* library, std::string_view name);  // its place in the directory, 0 without one
bool ListLibraryPatterns(ComponentLibrary* library);                       // into the info list, sorted
bool DeleteLibraryPattern(ComponentLibrary* library, std::string_view name);
// Replaces another pattern that has the new name.
bool RenameLibraryPattern(ComponentLibrary* library, std::string_view oldName, std::string_view newName);

// The whole current board as one pattern, with places relative to its origin; replaces the one of that name. True only
// when it is in the file. Everything on the board is selected afterwards.
bool SaveBoardAsLibraryPattern(ComponentLibrary* library, std::string_view name);
bool SaveBoardToLibraryByName(const std::string& libraryName, std::string_view patternName);
// Every component of the current board whose pattern the library doesn't have, as it would lie on the top side without
// rotation. Asks first. Whether anything was stored.
bool AddBoardComponentsToLibrary(ComponentLibrary* library);

// --- Libraries

// Null when the file can't be found, is no library or is open already.
ComponentLibrary* OpenLibrary(const std::string& fileName);
ComponentLibrary* FindOpenLibrary(const std::string& fileName);  // also under another name of the same file
void CloseLibrary(ComponentLibrary* library);
bool IsAnyLibraryOpen();                            // shows a message when none is
bool IsLibraryWritable(ComponentLibrary* library);  // shows a message when it isn't

}  // namespace kdx
