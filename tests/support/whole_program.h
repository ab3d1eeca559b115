// whole_program.h: the program as a newcomer finds it, with its library and pad types, in a directory of the test's own
// that holds the netlist dusk.net.
#pragma once

#include <filesystem>

#include "app/standard_files.h"
#include "files/libraries.h"
#include "files/pad_types.h"
#include "output/aperture_table.h"
#include "platform/dialog.h"
#include "support/editing.h"
#include "support/files.h"

namespace kdx {

struct WholeProgram : Editing {
  void SetUp() override {
    Editing::SetUp();
    start_ = std::filesystem::current_path();
    std::filesystem::copy_file(ProjectPath("examples/dusk/dusk.net"), TestPath("dusk.net"));
    std::filesystem::current_path(TestPath());
    OpenStandardFiles();
    Options->AsciiEditorName = Options->CsvEditorName = "";  // reports open no program
  }
  void TearDown() override {
    if (complaint_) {
      TakeUnusedScripts();
      whenScriptFails = complaint_;
    }
    PadTypeTable.clear();  // else the program asks at its end whether what was changed is to be saved
    Editing::TearDown();
    OpenLibraries.clear();
    ClearApertureTable();
    std::filesystem::current_path(start_);
  }

  // For tests that answer whatever may come: what they leave open is cancelled, what does not come is no fault.
  void AnswerAnything() {
    complaint_ = std::exchange(whenScriptFails, [](const std::string&) {});
  }

 private:
  std::function<void(const std::string&)> complaint_;
  std::filesystem::path start_;
};

}  // namespace kdx
