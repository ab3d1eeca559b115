// includes_test.cpp: keeps the folders in order: none includes a folder that stands above it.
#include <gtest/gtest.h>

#include <algorithm>
#include <filesystem>
#include <fstream>
#include <map>
#include <regex>
#include <set>

#include "support/files.h"

namespace {

namespace fs = std::filesystem;

// The position in this list is the storey, so the order is the rule itself: geometry at 2 may
// include common at 1, but not boarddb at 3.
const std::vector<std::string> ground = {"platform", "common", "geometry", "boarddb", "clearance"};
const std::vector<std::string> engines = {"files",  "netlist",     "pour",   "router",
                                          "placer", "shaperouter", "output", "exchange"};

// The storey of a file: engines share one, their commands/ stand between edit/ and app/.
int Storey(const std::string& path) {
  // A path without a slash is taken whole, so a file that lies directly in src/ normally ends at
  // -1 and fails the test.
  std::string folder = path.substr(0, path.find('/'));
  if (auto it = std::find(ground.begin(), ground.end(), folder); it != ground.end()) return it - ground.begin();
  if (std::count(engines.begin(), engines.end(), folder)) return path.find("/commands/") == std::string::npos ? 10 : 13;
  if (folder == "view") return 11;
  if (folder == "edit") return 12;
  return folder == "app" ? 14 : -1;
}

// Depth-first search for a way from `at` back to `from`. Each folder is entered once, which ends
// the search even when it meets a circle that doesn't lead through `from`.
bool ReachesItself(const std::map<std::string, std::set<std::string>>& uses, const std::string& from,
                   const std::string& at, std::set<std::string>& seen) {
  auto next = uses.find(at);
  if (next == uses.end()) return false;
  for (const std::string& folder : next->second)
    if (folder == from || (seen.insert(folder).second && ReachesItself(uses, from, folder, seen))) return true;
  return false;
}

TEST(Includes, NoStepUpwards) {
  const fs::path root = kdx::ProjectPath("src");
  const std::regex include("^\\s*#include \"([^\"]+)\"");
  // Standard headers such as <vector> don't match, as they have no .h; <QString> and <unistd.h>
  // do.
  const std::regex outside("^\\s*#include <(Q[A-Za-z]+|(?!sanitizer/).*\\.h)>");  // of the toolkit or the system
  std::map<std::string, std::set<std::string>> engineUses;
  int files = 0;
  for (const auto& entry : fs::recursive_directory_iterator(root)) {
    if (entry.path().extension() != ".h" && entry.path().extension() != ".cpp") continue;
    ++files;
    const std::string path = fs::relative(entry.path(), root).string();
    const int storey = Storey(path);
    EXPECT_GE(storey, 0) << path << " is in no known folder";
    std::ifstream in(entry.path());
    std::smatch match;
    for (std::string line; std::getline(in, line);) {
      if (std::regex_search(line, match, outside)) {
        EXPECT_TRUE(storey == 0 && entry.path().extension() == ".cpp") << path << " includes " << match[1];
      }
      if (!std::regex_search(line, match, include)) continue;
      const std::string target = match[1];
      EXPECT_TRUE(fs::exists(root / target)) << path << " includes " << target << ", not named from src/";
      // Equal storeys pass, so engines may include each other; the circles this could allow are
      // looked for after the loop.
      EXPECT_LE(Storey(target), storey) << path << " includes " << target;
      // Only plain engine files count as users here, since those under commands/ stand at 13.
      if (storey == 10 && Storey(target) == 10 && target.substr(0, target.find('/')) != path.substr(0, path.find('/')))
        engineUses[path.substr(0, path.find('/'))].insert(target.substr(0, target.find('/')));
    }
  }
  // Without this, an empty source folder would pass.
  EXPECT_GT(files, 0);
  for (const auto& [engine, used] : engineUses) {
    std::set<std::string> seen;
    EXPECT_FALSE(ReachesItself(engineUses, engine, engine, seen)) << engine << "/ needs itself through other engines";
  }
}

}  // namespace
