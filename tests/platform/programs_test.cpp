// programs_test.cpp: what the desktop's opener answers.
#include "platform/programs.h"

#include <gtest/gtest.h>

#include <cstdlib>
#include <filesystem>
#include <fstream>

#include "support/files.h"

namespace kdx {
namespace {

TEST(Programs, AnOpenerWithoutAProgramForTheFileHasFailed) {
  const std::string directory = TestPath("openers"), oldPath = std::getenv("PATH");
  std::filesystem::create_directories(directory);
  setenv("PATH", directory.c_str(), 1);
  for (const int code : {0, 3}) {
    for (const char* name : {"/xdg-open", "/gio"}) {
      std::ofstream(directory + name) << "#!/bin/sh\nexit " << code << "\n";
      std::filesystem::permissions(directory + name, std::filesystem::perms::owner_all);
    }
    EXPECT_EQ(OpenWithDesktop("report.txt"), code == 0);
  }
  setenv("PATH", oldPath.c_str(), 1);
}

TEST(Programs, FilesAreNamedByPathsAndAddresses) {
  EXPECT_EQ(FileOfArgument("file:///home/me/my%20%E6%9D%BF%FF.pcb"), "/home/me/my \xE6\x9D\xBF\xFF.pcb");
  EXPECT_EQ(FileOfArgument("file://host/a.pcb"), "/a.pcb");
  for (const char* path : {"100%25.pcb", "file:", "file://", "./file:///a.pcb"}) EXPECT_EQ(FileOfArgument(path), path);
}

}  // namespace
}  // namespace kdx
