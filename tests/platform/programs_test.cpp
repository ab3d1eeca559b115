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

}  // namespace
}  // namespace kdx
