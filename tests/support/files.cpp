// files.cpp: the directory of the running test.
#include "support/files.h"

#include <cstdlib>
#include <filesystem>

namespace kdx {

namespace {
// Holds the one directory of the running test: TestPath makes it at the first request, and
// RemoveTestDirectory deletes it and clears the name, so that the next request makes a new one.
std::string directory;
}

std::string TestPath(const std::string& name) {
  if (directory.empty()) {
    char made[] = "/tmp/kdx-test-XXXXXX";
    directory = std::string(mkdtemp(made)) + "/";
  }
  return directory + name;
}

void RemoveTestDirectory() {
  if (directory.empty()) return;
  // Without write and search rights on the directory its entries could not be removed.
  std::filesystem::permissions(directory, std::filesystem::perms::owner_all);
  std::filesystem::remove_all(directory);
  directory.clear();
}

std::string ProjectPath(const std::string& name) { return KDX_ROOT "/" + name; }

}  // namespace kdx
