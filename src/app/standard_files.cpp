// standard_files.cpp: finds KDX.LIB and KDX.PAD, or makes them.
#include "app/standard_files.h"

#include "common/file_names.h"
#include "common/messages.h"
#include "files/libraries.h"
#include "files/library_drawing.h"
#include "files/pad_types.h"
#include "platform/resources.h"

namespace kdx {
namespace {

// Where the user's own file is when there is none that the program finds.
bool LocateOrMake(std::string& name, bool (*make)(const std::string& name)) {
  if (LocateInstalledFile(name)) return true;
  name = ExistingSpelling(ConfigurationDirectory() + name);
  if (FileExists(name) || make(name)) return true;
  CheckIoError();  // without a place for files of his own the user starts without
  return false;
}

bool MakeLibrary(const std::string& name) {
  const std::optional<LibraryImage> library = DrawLibrary(FindResource("patterns.txt").value_or(""));
  return library && WriteWholeFile(name, library->Bytes());
}

bool MakePadTypes(const std::string& name) { return WriteWholeFile(name, FindResource("padtypes.txt").value_or("")); }

}  // namespace

void OpenStandardFiles() {
  std::string padTypes = "KDX.PAD", library = "KDX.LIB";
  if (LocateOrMake(padTypes, MakePadTypes)) LoadPadTypeFile(padTypes);
  if (LocateOrMake(library, MakeLibrary)) OpenLibrary(library);
}

}  // namespace kdx
