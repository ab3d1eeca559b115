// refused_files_test.cpp: the disk is full, or the folder may not be written: whoever wants a file is told why there is
// none, and what was there is whole.
#include <unistd.h>

#include <filesystem>

#include "files/board_files.h"
#include "platform/clock.h"
#include "support/whole_program.h"

namespace kdx {
namespace {

namespace fs = std::filesystem;

struct RefusedFiles : WholeProgram {
  std::string messages;
  std::vector<std::string> dialogs;

  void SetUp() override {
    WholeProgram::SetUp();
    AnswerAnything();
    for (const auto& file : fs::directory_iterator(ProjectPath("resources/dialogs")))
      dialogs.push_back(file.path().stem());
  }

  static std::map<std::string, std::string> TakeFiles() {
    std::map<std::string, std::string> files;
    for (const auto& entry : fs::directory_iterator(TestPath()))
      if (entry.is_regular_file()) files[entry.path()] = ReadBytes(entry.path());
    return files;
  }

  // Agrees to everything.
  void Answer(Dialog& dialog) {
    if (dialog.GetName() == "OK_STOP") messages += dialog.GetText(101) + '\n';
    for (const int button : {ButtonYes, ButtonOk})
      if (dialog.IsOpen() && dialog.HasControl(button)) dialog.Click(button);
    if (dialog.IsOpen()) dialog.End(ButtonCancel);
  }

  void Run(int command) {
    messages.clear();
    MarkBoardModified();
    for (const std::string& name : dialogs)
      for (int times = 0; times < 3; ++times) ScriptDialog(name, [this](Dialog& dialog) { Answer(dialog); });
    StartCommand(command);
    Settle();
    TakeUnusedScripts();
  }

  // Root may write anywhere: it plays somebody else.
  void RunInForeignFolder(int command) {
    constexpr uid_t root = 0, somebody = 65534;
    const uid_t self = geteuid();
    fs::permissions(TestPath(), fs::perms(0555));
    if (self == root) {
      ASSERT_EQ(setresuid(somebody, somebody, root), 0);
    }
    Run(command);
    if (self == root) {
      ASSERT_EQ(setresuid(root, root, root), 0);
    }
    fs::permissions(TestPath(), fs::perms(0755));
  }
};

TEST_F(RefusedFiles, AreNamedAndTheOldOnesStay) {
  PlaceTrack(Mil(200), Mil(200), Mil(300), Mil(200));
  PlaceVia(Mil(400), Mil(200));
  Component* const component = NameComponent(PlaceComponent(Mil(600), Mil(500), 2), "X99");
  PlaceNet("NET99", {component->Pads, NextPad(component->Pads)});
  ASSERT_TRUE(SaveBoardFile(TestPath("dusk.PCB"), SaveText));
  SetBoardFileName(TestPath("dusk.PCB"));
  MarkBoardNamed();
  ApertureTable.emplace_back();
  // Exports, saved boards, lists, the rule check, drill files, films, reports, routes and prints.
  for (const int command : {104, 105, 106, 114, 115, 142, 203, 218, 221, 265, 267, 277, 309, 504}) {
    SCOPED_TRACE(command);
    Run(command);
    const auto before = TakeFiles();
    {
      const FullDisk disk(20);
      Run(command);
    }
    EXPECT_NE(messages.find("dusk"), messages.npos) << messages;
    EXPECT_NE(messages.find("File too large"), messages.npos) << messages;
    EXPECT_EQ(TakeFiles(), before);
    RunInForeignFolder(command);
    EXPECT_NE(messages.find(TestPath()), messages.npos) << messages;
    EXPECT_EQ(TakeFiles(), before);
  }
}

}  // namespace
}  // namespace kdx
