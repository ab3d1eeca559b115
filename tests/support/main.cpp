// main.cpp: runs the tests of one folder. With KDX_HASTE=1000 whatever happens only now and then happens at every
// occasion, as on the slowest machine.
#include <gtest/gtest.h>

#include <cstdlib>
#include <utility>

#include "common/progress.h"
#include "platform/clock.h"
#include "platform/dialog.h"
#include "support/files.h"

namespace {

// A test has settings of its own: the program of whoever runs it is to find no trace of it, also when it is stopped. A
// script that no dialog or menu asked for fails its test, as a dialog without a script does.
class AroundTest : public testing::EmptyTestEventListener {
  void OnTestStart(const testing::TestInfo&) override { setenv("XDG_CONFIG_HOME", kdx::TestPath("config").c_str(), 1); }
  void OnTestEnd(const testing::TestInfo&) override {
    kdx::RemoveTestDirectory();
    for (const std::string& name : kdx::TakeUnusedScripts()) ADD_FAILURE() << name << " was not shown";
    if (std::exchange(kdx::OperationAborted, false)) ADD_FAILURE() << "The abort flag is left set";
  }
};

}  // namespace

// The font library keeps what it has read until the process ends.
extern "C" const char* __lsan_default_suppressions() { return "leak:libfontconfig\n"; }

int main(int argc, char** argv) {
  testing::InitGoogleTest(&argc, argv);
  testing::UnitTest::GetInstance()->listeners().Append(new AroundTest);
  kdx::whenScriptFails = [](const std::string& complaint) { ADD_FAILURE() << complaint; };
  if (const char* const value = std::getenv("KDX_HASTE")) kdx::haste = std::atoi(value);
  return RUN_ALL_TESTS();
}
