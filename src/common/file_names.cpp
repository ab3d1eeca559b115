// file_names.cpp: searches for files.
#include "common/file_names.h"

#include <cstdlib>
#include <string_view>

namespace kdx {
namespace {

// Nobody knows what lies in a directory that is closed to this user: only the name as given counts as there.
bool TakeIfThere(std::string& name, const std::string& candidate) {
  const std::string found = ExistingSpelling(candidate);
  if (!FileExists(found) || (candidate != name && !GetFileStamp(found))) return false;
  name = found;
  return true;
}

}  // namespace

std::string DefaultPcbExtension(const std::string& name) {
  return name.size() <= 3 || name.ends_with("$$$") ? ChangeFileExtension(name, "PCB") : name;
}

std::string ProgramDirectoryFile(const std::string& name) { return ProgramDirectory() + ExtractFileName(name); }

// Tries the entries of PATH in their order and stops at the first hit. Only the last component of
// `name` is looked for, and `name` keeps its value when nothing is found.
bool SearchOnPath(std::string& name) {
  const char* variable = std::getenv("PATH");
  std::string_view path = variable ? variable : "";
  const std::string file = ExtractFileName(name);
  while (!path.empty() && !file.empty()) {
    const std::string_view directory = path.substr(0, path.find(':'));
    // Takes the colon off too. The last entry has none, so the minimum keeps the cut within the
    // text: "/bin:/usr" loses 5 characters, then 4.
    path.remove_prefix(std::min(directory.size() + 1, path.size()));
    // Empty and relative entries are passed over, since they would depend on the current
    // directory.
    if (directory.starts_with('/') && TakeIfThere(name, AbsolutePath(std::string(directory) + "/" + file))) return true;
  }
  return false;
}

bool LocateFile(std::string& name) { return !name.empty() && (TakeIfThere(name, name) || LocateInstalledFile(name)); }

bool LocateInstalledFile(std::string& name) {
  // A failed try leaves `name` alone, so the next place is still searched for the name as it was
  // given.
  return TakeIfThere(name, ProgramDirectoryFile(name)) || TakeIfThere(name, DataDirectory() + ExtractFileName(name)) ||
         SearchOnPath(name);
}

std::string GetIniFileName() { return ExistingSpelling(ConfigurationDirectory() + "KDX.INI"); }

}  // namespace kdx
