// library_prompts.cpp: the names of libraries and patterns.
#include "files/commands/library_prompts.h"

#include "common/file_dialogs.h"
#include "common/messages.h"
#include "common/progress.h"

namespace kdx {

// Asks for pattern names until one is free, keeps its own old slot or may replace another, checks
// for room in a library, and writes and opens new empty libraries.
bool AskPatternName(ComponentLibrary* library, std::string& name) {
  if (!IsLibraryWritable(library)) return false;
  // Without an old name own is 0, so a name that is found in the library needs the user's consent.
  const int own = name.empty() ? 0 : FindLibraryPattern(library, name);
  std::string answer = name;
  int taken = 0;
  do {
    if (!AskNewLibraryComponentName(answer) || answer.empty()) return false;
    taken = FindLibraryPattern(library, answer);
  } while (taken && taken != own && !AskReplaceComponent());
  name = answer;
  return true;
}

bool AskNewPatternName(ComponentLibrary* library, std::string& name) {
  name.clear();
  return AskPatternName(library, name);
}

bool HasPlaceFor(ComponentLibrary* library, std::string_view name) {
  const bool hasPlace = FindLibraryPattern(library, name) || library->Image.FindFree();
  if (!hasPlace) ShowLibraryFullMessage();
  return hasPlace;
}

void CreateLibrary() {
  std::string name;
  if (!AskNewLibraryFileName(name)) return;
  const AbortAside aside;
  const bool isWritten = WriteWholeFile(name, LibraryImage().Bytes());
  CheckIoError();
  if (!isWritten) return;
  // A library that is open under this name belongs to the file just overwritten, so it is closed
  // before the new one opens.
  CloseLibrary(FindOpenLibrary(name));
  OpenLibrary(name);
}

}  // namespace kdx
