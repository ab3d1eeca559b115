// dialogs_test.cpp: messages, prompts, file dialogs and lists, answered as a user would.
#include <gtest/gtest.h>
#include <stdlib.h>

#include <algorithm>
#include <filesystem>

#include "common/file_dialogs.h"
#include "common/file_names.h"
#include "common/file_viewer.h"
#include "common/info_lists.h"
#include "common/messages.h"
#include "common/options.h"
#include "common/program_dialog.h"
#include "common/progress.h"
#include "common/text_lookups.h"
#include "common/units.h"
#include "common/value_prompts.h"
#include "platform/input.h"
#include "platform/io_result.h"
#include "platform/menu.h"
#include "support/files.h"
#include "support/screen.h"

namespace kdx {
namespace {

// Queues a user's answers with ScriptDialog, ScriptMenu and ExpectMessage, then calls the prompt
// that opens the dialog and checks what it returns. Answers are taken in the order they were
// scripted, each under its dialog's resource name, so a script stands before the call it answers,
// and a follow-up message after the dialog that causes it. The FileDialogs fixture supplies a
// directory of files whose names differ in case. OperationAborted, the info lists, Options and
// PATH are state that outlives a single test.
void ExpectMessage(const char* resource, const std::string& text, int button) {
  ScriptDialog(resource, [=](Dialog& dialog) {
    EXPECT_EQ(dialog.GetText(101), text);
    dialog.Click(button);
  });
}

TEST(Messages, AFileErrorIsShownOncePerOperation) {
  OperationAborted = false;
  SetIoResult(200);
  ExpectMessage("OK_STOP", "I/O Error Number :  #200", 1);
  CheckIoError();
  EXPECT_TRUE(OperationAborted);
  SetIoResult(IoFileNotFound);
  // The operation is already aborted, so this error is cleared without a message; none is scripted
  // here.
  CheckIoError();
  EXPECT_EQ(PendingIoResult(), 0);
  OperationAborted = false;
}

TEST(Messages, QuestionsReturnTheirAnswer) {
  const std::string longName = "/home/" + std::string(120, 'x') + ".PCB";
  ExpectMessage("YES_NO_CANCEL", longName + "文件存在,确认覆盖", ButtonNo);
  EXPECT_EQ(AskOverwriteFile(longName), ButtonNo);
  ScriptDialog("YES_NO", [](Dialog& dialog) {
    EXPECT_EQ(dialog.GetCaption(), "Marlix Design System");
    dialog.Click(ButtonYes);
  });
  EXPECT_TRUE(ConfirmClearConnections());
  // Enter presses the default button. The three scripts answer the three calls below in turn, and
  // each default is the answer that refuses.
  for (const char* question : {"YES_NO", "YES_NO", "YES_NO_CANCEL"})
    ScriptDialog(question, [](Dialog&) { PressKey(KeyEnter); });
  EXPECT_FALSE(ConfirmClearConnections()) << "what can't be undone is not offered";
  EXPECT_FALSE(ConfirmClearUndoForRouter());
  EXPECT_EQ(AskOverwriteChangedFile("a.pcb"), ButtonNo);
  const int beeps = CountBeeps();
  ExpectMessage("OK_STOP", "File Not Found", 1);
  ShowFileNotFoundMessage();
  EXPECT_EQ(CountBeeps(), beeps + 1);
}

// Loading a netlist stops within the tracing of one net, and must still run to its end.
TEST(Progress, AStopWaitsForTheOutermostWorkThatMustRunToItsEnd) {
  OperationAborted = false;
  {
    const StopAtEnd all;
    {
      const StopAtEnd part;
      StopWork();
      EXPECT_TRUE(IsWorkStopped());
    }
    // part has ended, but all is still alive, so the stop stays pending and does not become an
    // abort yet.
    EXPECT_FALSE(OperationAborted);
    const StopAtEnd next;
    EXPECT_TRUE(IsWorkStopped()) << "nobody is asked again";
  }
  EXPECT_TRUE(OperationAborted);
  OperationAborted = false;
}

TEST(ProgramDialogs, ValuesOutOfRangeAndTextsThatAreNone) {
  // The blank text keeps the 7 mil set before. 1 mm is about 393,700.8 units and is rounded to
  // 393,701; full-width digits and a Chinese unit are read as well.
  const struct {
    const char* typed;
    Length expected;
  } cases[] = {{"12.5 mil", Mil(12.5)}, {"1MM", 393701}, {" ", Mil(7)}, {"０．２　毫米", 78740}};
  for (const auto& c : cases) {
    Length arc = Mil(7), fill = 98425;  // 0.25mm
    ScriptDialog("SETUP_DESIGN_RULES", [&](Dialog& dialog) {
      EXPECT_EQ(dialog.GetText(102), "9.842mil");
      dialog.Type(101, c.typed);
      dialog.Click(1);
    });
    TProgramDialog dialog("SETUP_DESIGN_RULES");
    dialog.BindLength(101, arc, true, 0, Mil(1000));
    dialog.BindLength(102, fill, true, 0, Mil(1000));
    EXPECT_EQ(dialog.Run(), ButtonOk);
    EXPECT_EQ(arc, c.expected) << c.typed;
    // fill is 9.8425 mil but shown as 9.842mil. Reading the untouched text back would turn it into
    // 98,420.
    EXPECT_EQ(fill, 98425);
  }
  const Length twice = 2 * MmToUnits(0.64);  // a unit more than 1.28mm
  // 0.64 mm rounds up to 251,969 units, so twice is 503,938, while 1.28 mm is about 503,937. Since
  // the message names 1.28mm as the least, typing that must pass.
  EXPECT_EQ(FaultOfLength(MmToRealUnits(1.28), false, twice, Mil(1000)), "") << "it is named as the least";
  EXPECT_EQ(FaultOfLength(MmToRealUnits(1.27), false, twice, Mil(1000)), "From 1.28mm to 25.4mm");
  Dialog dialog("ENTER_UNIT");
  dialog.SetText(101, "50000");
  // 50000 is held at the limit of each reader, and a text that is no number gives the fallback
  // passed last.
  EXPECT_EQ(GetIntEditValue(dialog, 101, 1), 32767);
  EXPECT_EQ(GetSmallIntEditValue(dialog, 101, 1), 32000);
  dialog.SetText(101, "x");
  EXPECT_EQ(GetIntEditValue(dialog, 101, 1), 1);
}

TEST(ProgramDialogs, StayOpenWhileATextIsNoNumber) {
  Length arc = Mil(7);
  double step = 90;
  TProgramDialog rules("SETUP_DESIGN_RULES"), options("SETUP_OPTIONS");
  rules.BindLength(101, arc, true, 0, Mil(1000));
  options.BindReal(203, step, 0, 360);
  const auto correct = [](int id) {
    return [id](Dialog& dialog) {
      // A letter in the number, a value above the limits and two units: each leaves the dialog
      // open with the focus back on the field.
      for (const char* typed : {"1o", "99999999", "10 um mm"}) {
        dialog.Type(id, typed);
        dialog.Click(ButtonOk);
        EXPECT_TRUE(dialog.IsOpen() && dialog.HasFocus(id)) << typed;
      }
      dialog.Type(id, "10");
      dialog.Click(ButtonOk);
    };
  };
  ScriptDialog("SETUP_DESIGN_RULES", correct(101));
  EXPECT_EQ(rules.Run(), ButtonOk);
  EXPECT_EQ(arc, Mil(10));
  ScriptDialog("SETUP_OPTIONS", correct(203));
  EXPECT_EQ(options.Run(), ButtonOk);
  EXPECT_EQ(step, 10);
  ScriptDialog("ENTER_UNIT", correct(101));
  EXPECT_TRUE(EnterTrackWidth(arc, false));
  // The same 10 is read as millimetres here, since false is passed for the unit; the rules dialog
  // above bound its field in mil.
  EXPECT_EQ(arc, MmToUnits(10));
}

TEST(ValuePrompts, FromTheMenuOrTyped) {
  Length width = Mil(12);
  ScriptMenu("POPUP_TRACK", 10);
  EXPECT_TRUE(PopupTrackWidth(width, true));
  EXPECT_EQ(width, MmToUnits(0.25));
  ScriptMenu("POPUP_TRACK", 0);
  EXPECT_FALSE(PopupTrackWidth(width, true));
  EXPECT_EQ(width, MmToUnits(0.25));
  // Item 10 stands for 0.25 mm, so the menu marks it once the first call has set that width.
  EXPECT_EQ(GetMarkedChoice(), 10) << "the value in force";

  double grid = Mil(20);
  bool inMil = false;
  ScriptMenu("POPUP_SNAP_GRID", 14);
  ScriptDialog("ENTER_UNIT", [](Dialog& dialog) {
    EXPECT_EQ(dialog.GetText(101), "0.508mm");
    EXPECT_EQ(dialog.GetCaption(), "Enter Other Value (0.00003..25.4mm)");
    // Refused in turn: more than 25.4 mm, a blank within the number, an unknown unit. 1000 mils
    // equals the upper limit and passes, and its unit also switches inMil.
    for (const char* typed : {"2000mil", "1 000 mil", "50 mile"}) {
      dialog.Type(101, typed);
      dialog.Click(1);
      EXPECT_TRUE(dialog.IsOpen()) << typed;
    }
    dialog.Type(101, "1000 mils");
    dialog.Click(1);
  });
  EXPECT_TRUE(PopupSnapGrid(grid, inMil));
  EXPECT_EQ(grid, Mil(1000));
  EXPECT_TRUE(inMil);

  double angle = 45;
  ScriptDialog("ENTER_UNIT", [](Dialog& dialog) {
    dialog.Type(101, "-90");
    dialog.Click(1);
  });
  EXPECT_TRUE(EnterRotationAngle(angle));
  // The angle is brought into the full turn: -90 + 360 = 270.
  EXPECT_EQ(angle, 270);
  ScriptDialog("ENTER_UNIT", ButtonCancel);
  EXPECT_FALSE(EnterRotationAngle(angle));
  EXPECT_EQ(angle, 270);
}

TEST(InfoLists, SortedByNumberAndChosen) {
  ClearInfoLists();
  for (const char* line : {"C10 x", "C2", "C1", "U1", "C10A"}) AddInfoLine(line);
  SortInfoLines();
  ScriptDialog("INFO", [](Dialog& dialog) {
    EXPECT_EQ(dialog.GetEntries(101), (std::vector<std::string>{"C1", "C2", "C10 x", "C10A", "U1"}));
    EXPECT_EQ(dialog.GetChoice(101), 0);
    dialog.Choose(101, 2);
    dialog.DoubleClick(101);
  });
  // The dialog's choice counts from 0 and the result from 1, so entry 2 returns 3, and 0 is left
  // for cancel.
  EXPECT_EQ(ShowInfoDialog(), 3);
  ScriptDialog("INFO", ButtonCancel);
  EXPECT_EQ(ShowInfoDialog(), 0);
  EXPECT_TRUE(CompareDesignators("U2", "U10", DesignatorRelation::Before));
  EXPECT_TRUE(CompareDesignators("U02", "U2", DesignatorRelation::NotBefore));
}

TEST(TextLookups, Names) {
  EXPECT_EQ(GetLayerName(34), "Multi-Layer");
  EXPECT_EQ(GetRoutePassName(9), "SMD Fanout");
  EXPECT_EQ(GetApertureUseName(99), "");
}

class FileDialogs : public testing::Test {
 protected:
  void SetUp() override {
    for (const char* file : {"one.pcb", "Two.PCB", "list.PAD", "report.REP"}) WriteWholeFile(directory + file, "x");
    // A directory whose name matches *.PCB shows whether files and directories are told apart by
    // more than their names.
    MakeDirectory(directory + "sub.PCB");
    WriteWholeFile(directory + "sub.PCB/three.pcb", "x");
  }

  static void Type(const char* resource, const std::string& name) {
    ScriptDialog(resource, [name](Dialog& dialog) {
      dialog.Type(100, name);
      dialog.Click(1);
    });
  }
  const std::string directory = TestPath();
};

TEST_F(FileDialogs, ListFilesWhateverTheirCaseAndFollowDirectories) {
  std::string name = directory + "*.PCB";
  ScriptDialog("FILE_OPEN", [this](Dialog& dialog) {
    EXPECT_EQ(dialog.GetCaption(), "装入PCB文件名");
    EXPECT_EQ(dialog.GetEntries(102), (std::vector<std::string>{"one.pcb", "Two.PCB"}));
    EXPECT_EQ(dialog.GetEntries(103), (std::vector<std::string>{"..", "sub.PCB"}));
    dialog.Type(100, "");
    EXPECT_FALSE(dialog.IsEnabled(1));
    dialog.Choose(103, 1);
    // With a directory chosen, the button enters it and the dialog stays open; a directory that
    // doesn't exist, typed below, leaves the current one in place.
    dialog.Click(1);
    EXPECT_EQ(dialog.GetText(101), directory + "sub.PCB/");
    dialog.Type(100, "nowhere/*.PCB");
    dialog.Click(1);
    EXPECT_EQ(dialog.GetText(101), directory + "sub.PCB/");
    dialog.Choose(102, 0);
    dialog.DoubleClick(102);
  });
  EXPECT_TRUE(AskBoardFileToOpen(name));
  EXPECT_EQ(name, directory + "sub.PCB/three.pcb");
  EXPECT_EQ(GetFileDialogDirectory(), directory + "sub.PCB/");
}

TEST_F(FileDialogs, OpenNamesThatAreNoUtf8) {
  for (const std::string file : {"b\xFCro.pcb", "\xB0\xE5.pcb"}) {
    WriteWholeFile(directory + file, "x");
    std::string name = directory + "*.PCB";
    ScriptDialog("FILE_OPEN", [&](Dialog& dialog) {
      const std::vector<std::string> files = dialog.GetEntries(102);
      // The bytes are not valid UTF-8 and must come back unchanged; otherwise find gives a
      // position past the last entry.
      dialog.Choose(102, int(std::ranges::find(files, file) - files.begin()));
      dialog.Click(1);
    });
    EXPECT_TRUE(AskBoardFileToOpen(name));
    EXPECT_EQ(name, directory + file);
    DeleteFileIfExists(directory + file);
  }
}

TEST_F(FileDialogs, AskAgainUntilTheFileIsThere) {
  std::string name = directory;
  Type("FILE_OPEN", "missing");
  // The extension is added before the file is looked for, and the failed name brings the dialog
  // back for the second script.
  ExpectMessage("OK_STOP", "File Not Found\r" + directory + "missing.PAD", 1);
  Type("FILE_OPEN", "LIST");
  EXPECT_TRUE(AskPadTypeFileToLoad(name));
  EXPECT_EQ(name, directory + "list.PAD");
}

TEST_F(FileDialogs, OfferWhatCanBeRun) {
  std::filesystem::permissions(directory + "list.PAD", std::filesystem::perms::owner_all);
  std::string name;
  ScriptDialog("FILE_OPEN", [this](Dialog& dialog) {
    dialog.Type(100, directory);
    dialog.Click(1);
    EXPECT_EQ(dialog.GetEntries(102), std::vector<std::string>{"list.PAD"});
    dialog.Choose(102, 0);
    dialog.Click(1);
  });
  EXPECT_TRUE(AskProgramToRun(name));
  EXPECT_EQ(name, directory + "list.PAD");
}

TEST_F(FileDialogs, SavingAsksBeforeItOverwrites) {
  std::string name = directory;
  // report.txt becomes report.REP, which exists, so the question follows, and No brings the dialog
  // back. In new.v2.txt just the last extension is replaced, and no such file exists, so nothing
  // is asked.
  Type("GET_SAVE_AS_FILENAME", "report.txt");
  ScriptDialog("YES_NO_CANCEL", ButtonNo);
  Type("GET_SAVE_AS_FILENAME", "new.v2.txt");
  EXPECT_TRUE(AskReportFileName(name));
  EXPECT_EQ(name, directory + "new.v2.REP");
  Type("GET_SAVE_AS_FILENAME", "report");
  ScriptDialog("YES_NO_CANCEL", ButtonCancel);
  EXPECT_FALSE(AskReportFileName(name));
  EXPECT_EQ(name, directory + "new.v2.REP");

  SaveType type = SaveText;
  ScriptDialog("SAVE_PCB_FILE_AS", [](Dialog& dialog) {
    EXPECT_TRUE(dialog.IsChecked(112)) << "the form that the file has";
    dialog.Type(100, ".pcb");
    dialog.Click(1);
    EXPECT_TRUE(dialog.IsOpen()) << "a file without a name";
    dialog.Type(100, "board");
    dialog.Choose(103, "sub.PCB");
    EXPECT_EQ(dialog.GetText(100), "sub.PCB/board");
    dialog.DoubleClick(103);
    EXPECT_EQ(dialog.GetText(100), "board");
    dialog.Click(1);
  });
  EXPECT_TRUE(AskSavePcbFileName(name, type, ""));
  EXPECT_EQ(type, SaveText);
  EXPECT_EQ(name, directory + "sub.PCB/board.PCB");
}

TEST_F(FileDialogs, TheNameOfferedIsTheOneWritten) {
  for (const auto& [start, offered] : {std::pair("boardR.pcb", "boardR.PCB"), {"ONE.PCB", "one.pcb"}}) {
    std::string name = directory + start;
    // ONE.PCB exists as one.pcb, so the spelling on disk is offered and the overwrite question
    // comes. boardR.PCB is new, and a question scripted for it would be left over.
    const bool isThere = FileExists(directory + offered);
    ScriptDialog("GET_SAVE_AS_FILENAME", [offered](Dialog& dialog) {
      EXPECT_EQ(dialog.GetText(100), offered);
      dialog.Click(1);
    });
    if (isThere) ScriptDialog("YES_NO_CANCEL", ButtonYes);
    EXPECT_TRUE(AskRouterResultsFileName(name));
    EXPECT_EQ(name, directory + offered);
  }
}

TEST_F(FileDialogs, TheNameIsTheOneThatWasTyped) {
  const std::string deep = directory + std::string(120, 'a') + "/" + std::string(120, 'b') + "/";
  MakeDirectory(deep);
  // The .2 of rev 1.2 is not taken for an extension, so .PCB is added; .pcb is kept as typed and
  // .BAK is replaced. The deep path checks names of more than 240 characters.
  const struct {
    std::string typed, saved;
  } cases[] = {
      {"rev 1.2", directory + "rev 1.2.PCB"},
      {"rev 1.2.pcb", directory + "rev 1.2.pcb"},
      {"old.BAK", directory + "old.PCB"},
      {deep + "board", deep + "board.PCB"},
  };
  for (const auto& [typed, saved] : cases) {
    std::string name = directory;
    SaveType type = SaveBinary;
    Type("SAVE_PCB_FILE_AS", typed);
    EXPECT_TRUE(AskSavePcbFileName(name, type, ""));
    EXPECT_EQ(name, saved);
  }
  std::string name = directory;
  ScriptDialog("GET_SAVE_AS_FILENAME", [](Dialog& dialog) {
    dialog.Type(100, "nowhere/board");
    dialog.Click(1);
    // After the message the dialog is still open, so the script has to cancel it for the call to
    // return.
    dialog.Click(2);
  });
  ExpectMessage("OK_STOP", "Path Not Found\r" + directory + "nowhere/", 1);
  EXPECT_FALSE(AskReportFileName(name));
}

TEST_F(FileDialogs, AReportIsShownWhereNoProgramShowsIt) {
  // Copied, because setenv may invalidate the pointer that getenv returned.
  const std::string path = getenv("PATH");
  setenv("PATH", "", 1);
  Options->AsciiEditorName = "none";
  WriteWholeFile(directory + "a.REP", "C1  电源\r\n");
  ScriptDialog("SHOW_FILE", [](Dialog& dialog) {
    EXPECT_EQ(dialog.GetText(101), "C1  电源\n");
    dialog.Click(ButtonOk);
  });
  LaunchFileViewer(directory + "a.REP");
  *Options = {};
  setenv("PATH", path.c_str(), 1);
}

TEST_F(FileDialogs, FilesAreLocatedOnThePath) {
  setenv("PATH", (directory + ":/bin").c_str(), 1);
  // The directory part of the name is dropped, and the search along PATH ignores case.
  std::string name = "KDX/ONE.PCB";
  EXPECT_TRUE(LocateFile(name));
  EXPECT_EQ(name, directory + "one.pcb");
  name = "none.pcb";
  EXPECT_FALSE(LocateFile(name));
  EXPECT_EQ(DefaultPcbExtension("/a.b/BOARD.$$$"), "/a.b/BOARD.PCB");
}

}  // namespace
}  // namespace kdx
