// standard_files.cpp: finds KDX.LIB, or makes it.
#include "app/standard_files.h"

#include "common/file_names.h"
#include "files/libraries.h"
#include "files/library_drawing.h"
#include "platform/resources.h"

namespace kdx {
namespace {

// Where the user's own file is when there is none that the program finds.
bool LocateOrMake(std::string& name, bool (*make)(const std::string& name)) {
  if (LocateFile(name)) return true;
  name = ExistingSpelling(ConfigurationDirectory() + name);
  if (FileExists(name) || make(name)) return true;
  ClearIoResult();  // without a place for files of his own the user starts without
  return false;
}

bool MakeLibrary(const std::string& name) {
  const std::optional<LibraryImage> library = DrawLibrary(FindResource("patterns.txt").value_or(""));
  return library && WriteWholeFile(name, library->Bytes());
}

}  // namespace

void OpenStandardFiles() {
  std::string library = "KDX.LIB";
  if (LocateOrMake(library, MakeLibrary)) OpenLibrary(library);
}

}  // namespace kdx
