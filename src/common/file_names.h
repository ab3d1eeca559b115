// file_names.h: where files are found, and the names that the program gives them.
#pragma once

#include <string>

#include "common/names.h"
#include "platform/files.h"  // FileExists, GetFileSize, DeleteFileIfExists, SplitFileName

namespace kdx {

// Whether this user may not write the file or its directory.
inline bool IsReadOnlyFile(const std::string& name) { return FileExists(name) && !IsWritable(name); }

std::string DefaultPcbExtension(const std::string& name);  // for names that end with "$$$" or have none

// Looks for a file as given, beside the program, in its data directory and on PATH, whatever the case of its
// last component. `name` takes the name found.
bool LocateFile(std::string& name);
// The same without the name as given, for files of the program's own: where it was started, somebody else's may lie.
bool LocateInstalledFile(std::string& name);
bool SearchOnPath(std::string& name);
std::string ProgramDirectoryFile(const std::string& name);

std::string GetIniFileName();  // the defaults file

}  // namespace kdx
